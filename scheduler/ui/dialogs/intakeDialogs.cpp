// When a consumable resource is replenished, and by how much.

#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/EntryList.h"
#include "scheduler/ui/dialogs/QXUIPropertiesDlg.h"
#include "scheduler/ui/dialogs/editors.h"

#include <QVBoxLayout>

// Both setters write into the break as they are called and refuse nothing. A caller that made the
// break for this dialog must remove it after Cancel, as onAdd() does.
bool runIntakePoint(IQXBreak& edited, QXUISession& session) {
    QXUIPropertiesDlg dialog(QStringLiteral("Intake point"), nullptr, session);
    const auto setTime = [&edited](const TIValue& value) {
        edited.setTime(value);
        return true;
    };
    dialog.add(desktop::GetText(txTimePoint), edited.getTime(), vkTime, setTime, TimeRole::Start);
    dialog.add(desktop::GetText(txIncrement), edited.getAddition(), vkVolume, [&edited](const TIValue& value) {
        edited.setAddition(value);
        return true;
    });
    return dialog.run(false);
}

namespace {

// Every change is made at once: the caller gives a copy, if Cancel shall undo them.
class IntakeList : public EntryList {
public:
    IntakeList(IQXQuantity& edited, QXUISession& session)
        : EntryList({desktop::GetText(txTimePoint), desktop::GetText(txIncrement)}),
          edited_(edited),
          session_(session) {
        fill(-1);
    }

protected:
    // The dialog needs an existing break to work on, so one is added first and taken out again on
    // Cancel.
    void onAdd() override {
        IQXBreak& made = edited_.addBreak();
        if (!runIntakePoint(made, session_)) {
            edited_.delBreak(made);
            return;
        }
        // What was left blank may be anything, and is listed so.
        const int ever = session_.getTime().getIntInf();
        const double much = session_.getTime().getRealInf();
        if (made.getTime().isUndefined()) made.setTime(TIValue(TIInt{-ever, ever}));
        if (made.getAddition().isUndefined()) made.setAddition(TIValue(TIReal{-much, much}));
        fill(edited_.getBreaks().getCount() - 1);
    }
    void onRemove(int row) override {
        edited_.delBreak(*edited_.getBreaks().getAt(row));
        // Stays at the same position where possible. Removing row 2 of three leaves two, so min(2,
        // 1) gives row 1; removing the sole row gives -1, as there is nothing left to select.
        fill(std::min(row, edited_.getBreaks().getCount() - 1));
    }
    void onEdit(int row) override {
        if (runIntakePoint(*edited_.getBreaks().getAt(row), session_)) fill(row);
    }

private:
    // Rebuilds all rows in the order of getBreaks(). The other methods rely on this, as they use a
    // row number directly as a position in that container; so it has to run after a break is added
    // or removed.
    void fill(int selected) {
        const TIValueFormat& format = session_.getSession()->getFormat();
        std::vector<Row> rows;
        for (const IQXBreak& each : edited_.getBreaks())
            rows.push_back({{session_.getTime().timeIntervalText(each.getTime(), vkTime, true),
                             toQString(each.getAddition().asString(vbBoth, &format))}});
        setRows(rows, selected);
    }

    IQXQuantity& edited_;
    QXUISession& session_;
};

// Has no OnOK() of its own: the list has already written to the quantity by then, and OK or Cancel
// merely decides what runIntake() returns.
class QXUIIntakeDlg : public CScrollDialog {
public:
    QXUIIntakeDlg(IQXQuantity& edited, QXUISession& session, bool readOnly)
        : CScrollDialog(desktop::GetText(txIntakeOf) + nameOf(&edited)) {
        auto* list = new IntakeList(edited, session);
        list->giveLetters();
        list->setMinimumWidth(fontMetrics().averageCharWidth() * 72); // two dates and an interval
        auto* layout = new QVBoxLayout(content());
        layout->setContentsMargins({});
        layout->addWidget(list);
        setReadOnly(readOnly);
        list->setReadOnly(readOnly);
        list->setFocus();
    }
};

} // namespace

// False doesn't mean that the quantity is unchanged, since points may have been added, edited or
// removed before Cancel.
bool runIntake(IQXQuantity& edited, QXUISession& session, bool readOnly) {
    return QXUIIntakeDlg(edited, session, readOnly).exec() == QDialog::Accepted;
}
