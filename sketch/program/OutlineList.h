#pragma once
// The lines of the outline.
//
// They are read from the document when they are next needed after a change, and the selection is the document's own, so
// there is nothing that could get out of step. Branches are closed until somebody opens them.

#include "sketch/app/CDPKTestDoc.h"
#include "sketch/program/outline_texts.h"

#include <QAbstractScrollArea>
#include <QElapsedTimer>
#include <QPointer>

#include <unordered_set>

class OutlineList : public QAbstractScrollArea {
public:
    explicit OutlineList(desktop::View& view);

    enum class Branch { None, Closed, Open };
    struct Line {
        TDF_Label label; // null: one of the two main branches
        OutlineKind branchKind = OutlineKind::Geometry;
        int depth = 0;
        Branch branch = Branch::None;
    };
    const std::vector<Line>& GetLines();
    QString GetText(int line);
    QRect GetBoxRect(int line); // of the sign that opens the branch
    QRect GetLineRect(int line);

    void SetSketch(CDPKTestDoc* sketch); // null: there is nothing to show
    void NoteChange();
    void NoteChangeOf(const TDF_Label& label);
    void Open(int line);
    void Close(int line);
    // The first selected one, wherever it was selected; else where the keys are.
    int GetCurrentLine();
    bool HasSeveralSelected();
    // The lines between the current and this one join the selection, or this one alone is selected.
    void GoTo(int line, Qt::KeyboardModifiers modifiers);
    // The keys are there now, and the selection stays.
    void WalkTo(int line);
    // Its line, if there is one, comes into sight, and the keys go on from there.
    void Follow(const TDF_Label& selectedElsewhere);
    void OpenOrGoDown();
    void CloseOrGoUp();

protected:
    bool viewportEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    CDPKTestDoc& GetSketch() const;
    void ReadLines();
    void AddBranch(OutlineKind kind, const std::vector<TDF_Label>& children);
    void AddLines(const TDF_Label& parent, std::vector<TDF_Label> children, int depth);
    bool IsSelected(const Line& line) const;
    void Select(const Line& line);
    int LineAt(const QPoint& place);
    int LineHeight() const;
    int TextLeft(const Line& line) const;
    QString GetTip(int line);
    void PaintLine(QPainter& painter, int number);
    void ScrollTo(int line);
    void UpdateScrollBars();
    bool IsSearching() const;
    void Search(const QString& letter);

    desktop::View& view_;
    QPointer<CDPKTestDoc> sketch_;
    std::vector<Line> lines_;
    bool linesAreValid_ = false;
    const TDocStd_Document* data_ = nullptr; // to which the open labels belong
    std::unordered_set<TDF_Label, LabelHash> open_;
    std::unordered_set<int> closedBranches_; // kinds
    int current_ = 0;
    int anchor_ = 0;     // where a range of lines begins
    TDF_Label followed_; // once all that waits is done
    int widest_ = 0;
    QString typed_; // to find a line
    QElapsedTimer sinceLetter_;
};
