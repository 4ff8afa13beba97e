#pragma once
// The outline of a sketch on the screen: its lines can be read, selected, opened and found by mouse and keys. The
// selection is the document's own.

#include "sketch/program/OutlineLines.h"

#include <QAbstractScrollArea>
#include <QElapsedTimer>

class OutlineList : public QAbstractScrollArea {
public:
    explicit OutlineList(desktop::View& view);

    const std::vector<OutlineLine>& GetLines();
    QString GetText(int line) { return lines_.Describe(line).text; }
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
    bool IsSelected(const OutlineLine& line) const;
    void Select(const OutlineLine& line);
    int LineAt(const QPoint& place);
    int LineHeight() const;
    int TextLeft(const OutlineLine& line) const;
    QString GetTip(int line);
    void PaintLine(QPainter& painter, int number);
    void ScrollTo(int line);
    void UpdateScrollBars();
    bool IsSearching() const;
    void Search(const QString& letter);

    desktop::View& view_;
    OutlineLines lines_;
    int current_ = 0;
    int anchor_ = 0;     // where a range of lines begins
    TDF_Label followed_; // once all that waits is done
    int widest_ = 0;
    QString typed_; // to find a line
    QElapsedTimer sinceLetter_;
};
