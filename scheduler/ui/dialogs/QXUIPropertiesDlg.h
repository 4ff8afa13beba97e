#pragma once
// A name and some values, each with what stores it: the properties of jobs, resources, classes, variables and
// parameters. Nothing is stored before everything was found good, and only what was changed.

#include "scheduler/ui/dialogs/CScrollDialog.h"
#include "scheduler/ui/dialogs/valueRows.h"

#include <functional>
#include <vector>

class NameField;
class QFormLayout;
class QXUISession;

class QXUIPropertiesDlg : public CScrollDialog {
public:
    // Without `named` there is no field for a name.
    QXUIPropertiesDlg(const QString& title, IQXComponent* named, QXUISession& session);

    using Store = std::function<bool(const TIValue&)>; // false: the model refused
    ValueRow* add(const QString& label, const TIValue& value, TQXVariableKind kind, Store store,
                  TimeRole role = TimeRole::End);
    // With the value that the solution has for it, if any.
    ValueRow* add(IQXVariable& variable, const IQXSolution* solution = nullptr);
    // The rows added from now on stand in a frame.
    void beginGroup(const QString& title);

    // True: OK. The row with that index gets the focus, or the name, or the first one.
    bool run(bool readOnly, int focusRow = -1);

protected:
    void OnOK() override;

private:
    struct Row {
        ValueRow* fields;
        Store store;
    };
    QXUISession& session_;
    NameField* name_ = nullptr;
    QFormLayout* form_;
    std::vector<Row> rows_;
};
