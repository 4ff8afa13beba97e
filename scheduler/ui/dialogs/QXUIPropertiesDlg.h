#pragma once
// The name and all slots of a job, resource, quantity or discrete, or the values that a solution has for them.

#include "scheduler/ui/dialogs/CScrollDialog.h"
#include "scheduler/ui/dialogs/valueRows.h"

#include <vector>

class NameField;

class QXUIPropertiesDlg : public CScrollDialog {
public:
    // With a solution, or read-only, OK writes nothing. The row of the slot with that index gets the focus; -1: the
    // name.
    QXUIPropertiesDlg(IQXStruct& edited, QXUISession& session, const IQXSolution* solution, int focusSlot,
                      bool readOnly, QWidget* parent = nullptr);

protected:
    void OnOK() override;

private:
    IQXStruct& edited_;
    NameField* name_;
    std::vector<ValueRow*> rows_; // one a slot
};
