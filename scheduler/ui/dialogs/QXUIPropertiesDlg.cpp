#include "scheduler/ui/dialogs/QXUIPropertiesDlg.h"

#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/dialogs/fields.h"

#include <QApplication>
#include <QFormLayout>

QXUIPropertiesDlg::QXUIPropertiesDlg(IQXStruct& edited, QXUISession& session, const IQXSolution* solution,
                                     int focusSlot, bool readOnly, QWidget* parent)
    : CScrollDialog(nameOf(&edited.getBaseClass()), parent), edited_(edited), name_(new NameField(edited)) {
    auto* form = new QFormLayout(content());
    form->addRow(QStringLiteral("&Name"), name_);
    for (const IQXSlot& slot : edited.getSlots()) {
        const TIValue* found = solution ? solution->findObject(slot) : nullptr;
        rows_.push_back(addVariableRow(*form, slot, found ? *found : slot.getValue(), session));
    }
    setReadOnly(readOnly || solution);
    if (focusSlot >= 0 && focusSlot < int(rows_.size()))
        rows_[std::size_t(focusSlot)]->setFocus();
    else
        name_->setFocus();
}

void QXUIPropertiesDlg::OnOK() {
    name_->check();
    std::vector<std::optional<TIValue>> values;
    for (const ValueRow* row : rows_) values.push_back(row->read());
    name_->store();
    for (std::size_t i = 0; i < values.size(); ++i)
        if (values[i] && !edited_.getSlots().getAt(int(i))->setValue(*values[i])) {
            showRefusal();
            Refuse(rows_[i], {});
        }
}

bool runStructProperties(IQXStruct& edited, QXUISession& session, const IQXSolution* solution, int focusSlot,
                         bool readOnly) {
    return QXUIPropertiesDlg(edited, session, solution, focusSlot, readOnly, QApplication::activeWindow()).exec() ==
           QDialog::Accepted;
}
