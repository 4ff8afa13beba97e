/*
 * Builds a dialog row by row, runs it, and on OK hands the changed values to the model. The
 * constructor adds the name, beginGroup() and add() the rest, and run() comes last. Each row pairs
 * its fields with a function that stores the value, so OnOK() needn't know what kind of object is
 * edited. The functions at the end fill such a dialog for one kind of object each and return
 * whether it was accepted.
 */
#include "scheduler/ui/dialogs/QXUIPropertiesDlg.h"

#include "scheduler/ui/dialogs/editors.h"
#include "scheduler/ui/dialogs/fields.h"

#include <QFormLayout>
#include <QGroupBox>

QXUIPropertiesDlg::QXUIPropertiesDlg(const QString& title, IQXComponent* named, QXUISession& session)
    : CScrollDialog(title), session_(session), form_(new QFormLayout(content())) {
    if (!named) return;
    name_ = new NameField(*named);
    form_->addRow(QStringLiteral("&Name"), name_);
}

ValueRow* QXUIPropertiesDlg::add(const QString& label, const TIValue& value, TQXVariableKind kind, Store store,
                                 TimeRole role) {
    // Rows keep the order of the add() calls, and run() takes an index in that order for the
    // focus. The returned pointer doesn't point into rows_, so it stays good when more rows are
    // added.
    rows_.push_back({addValueRow(*form_, label, value, kind, session_.getTime(), role), std::move(store)});
    return rows_.back().fields;
}

ValueRow* QXUIPropertiesDlg::add(IQXVariable& variable, const IQXSolution* solution) {
    // The variable is held by reference and has to outlive the dialog.
    rows_.push_back({addVariableRow(*form_, variable, solution, session_.getTime()),
                     [&variable](const TIValue& value) { return variable.setValue(value); }});
    return rows_.back().fields;
}

void QXUIPropertiesDlg::beginGroup(const QString& title) {
    auto* group = new QGroupBox(title);
    form_->addRow(group);
    // Later rows go into the frame, and nothing leads back out of it: a second call would put its
    // frame inside this one.
    form_ = new QFormLayout(group);
}

bool QXUIPropertiesDlg::run(bool readOnly, int focusRow) {
    setReadOnly(readOnly);
    // An index out of range, such as the default -1, falls back to the name, then to the first
    // row. With neither, no focus is set.
    QWidget* first = focusRow >= 0 && focusRow < int(rows_.size()) ? rows_[std::size_t(focusRow)].fields->getField()
                     : name_                                       ? static_cast<QWidget*>(name_)
                     : rows_.empty()                               ? nullptr
                                                                   : rows_.front().fields->getField();
    if (first) first->setFocus(Qt::TabFocusReason); // selects the text
    return exec() == Accepted;
}

void QXUIPropertiesDlg::OnOK() {
    // The order matters: the name is checked and every row read before the first store, so that
    // bad input is found while the model is still unchanged.
    if (name_) name_->check();
    std::vector<std::optional<TIValue>> values;
    for (const Row& row : rows_) values.push_back(row.fields->read());
    if (name_) name_->store();
    for (std::size_t i = 0; i < values.size(); ++i) {
        // A row without a value has nothing to store. The indices match because values was filled
        // from rows_ in order.
        if (!values[i] || rows_[i].store(*values[i])) continue;
        showRefusal();
        Refuse(rows_[i].fields->getField(), {});
    }
}

bool runStructProperties(IQXStruct& edited, QXUISession& session, const IQXSolution* solution, int focusSlot,
                         bool readOnly) {
    QXUIPropertiesDlg dialog(nameOf(&edited.getBaseClass()), &edited, session);
    // One row for each slot, in order, which is what lets focusSlot serve as a row index.
    for (IQXSlot& slot : edited.getSlots()) dialog.add(slot, solution);
    // Values shown from a solution are only for looking at, whatever readOnly says.
    return dialog.run(readOnly || solution, focusSlot);
}

bool runClassProperties(IQXClass& edited, QXUISession& session, bool readOnly) {
    QXUIPropertiesDlg dialog(QStringLiteral("Properties"), &edited, session);
    if (edited.getSlots().getCount() > 0) dialog.beginGroup(QStringLiteral("Default values"));
    for (IQXClassSlot& slot : edited.getSlots()) {
        ValueRow* row = dialog.add(slot);
        // Locks this row alone; a predefined class locks the whole dialog below.
        if (slot.isPredefined()) makeReadOnly(*row);
    }
    return dialog.run(readOnly || edited.isPredefined());
}

static void addParameterRow(QXUIPropertiesDlg& dialog, IQXParameter& parameter) {
    dialog.add(nameOf(&parameter), parameter.getValue(), vkCommon,
               [&parameter](const TIValue& value) { return parameter.setValue(value); });
}

bool runStatementClassProperties(IQXStatementClass& edited, QXUISession& session, bool readOnly) {
    QXUIPropertiesDlg dialog(QStringLiteral("Properties"), &edited, session);
    bool hasValues = false;
    for (IQXParameter& parameter : edited.getParameters()) {
        if (parameter.getType() != ptValue) continue;
        // The frame is opened at the first parameter that has a value, so a class without any gets
        // no empty frame.
        if (!hasValues) dialog.beginGroup(QStringLiteral("Default values"));
        hasValues = true;
        addParameterRow(dialog, parameter);
    }
    return dialog.run(readOnly || edited.isPredefined());
}

bool runParameterValue(IQXParameter& edited, QXUISession& session, bool readOnly) {
    QXUIPropertiesDlg dialog(QStringLiteral("Default parameter value"), nullptr, session);
    addParameterRow(dialog, edited);
    return dialog.run(readOnly);
}

bool runVariableValue(IQXVariable& edited, QXUISession& session, const IQXSolution* solution, bool readOnly) {
    QXUIPropertiesDlg dialog(QStringLiteral("Value"), nullptr, session);
    dialog.add(edited, solution);
    // There is no name here, so the single row gets the focus.
    return dialog.run(readOnly || solution);
}
