#pragma once
// Offers every kind of constraint that suits the selected objects, and creates it with the value that the geometry has
// at that moment. The order of the objects matters for some kinds, so they can be moved in their list.

#include "sketch/app/CDPKTestDoc.h"

#include <QPointer>
#include <QTimer>
#include <QWidget>

class QLabel;
class QListWidget;
class QPushButton;
class QRadioButton;
class QToolButton;

class CDPKTestConstrDlgBar : public QWidget, private SelectionListener {
public:
    CDPKTestConstrDlgBar();
    ~CDPKTestConstrDlgBar() override;

    void AttachDocument(CDPKTestDoc& sketch);
    void ClearDocument();
    // Follows the selection at once instead of when the program is idle.
    void Refresh();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void LabelSelected(const TDF_Label& label) override;
    void LabelDeselected(const TDF_Label& label) override;
    void SelectionCleared() override;
    void NameChanged() override;

    QWidget* MakeKinds();
    void LayOut(QWidget* kinds);
    void NoteChange();
    void ShowKeys(bool on);
    void ReturnToSketch();
    void RefreshList();
    void RefreshButtons();
    void MoveObject(int by);
    std::vector<std::vector<TDF_Label>> CollectUntied(const CDPKTestConstrProp& type) const;
    void CreateConstraint();
    const CDPKTestConstrProp* GetChecked() const;

    struct Button {
        const CDPKTestConstrProp* type;
        QRadioButton* radio;
    };
    std::vector<Button> buttons_;
    // What was checked last, and is again as soon as the selection suits it: many corners are joined in a row.
    const CDPKTestConstrProp* wanted_ = nullptr;
    QLabel* listLabel_;
    QListWidget* list_;
    QLabel* sortLabel_;
    QToolButton* up_;
    QToolButton* down_;
    QPushButton* create_;
    // Texts with their keys, which belong to the menus while the focus is elsewhere.
    std::vector<std::pair<QWidget*, QString>> texts_;
    QPointer<CDPKTestDoc> sketch_;
    std::vector<TDF_Label> objects_;
    bool listIsValid_ = true;
    QTimer refresh_; // once for many changes
};
