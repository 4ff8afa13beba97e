#pragma once
// The parameters of a data provider, one row each.

#include "scheduler/model/model.h"
#include "scheduler/ui/dialogs/CScrollDialog.h"

#include <vector>

class QLineEdit;

class QXUITuneSessionDlg : public CScrollDialog {
public:
    QXUITuneSessionDlg(IQXSession& session, bool forSave, QWidget* parent = nullptr);

protected:
    void OnOK() override;

private:
    struct Row {
        IQXParam* param;
        QLineEdit* field;
    };
    IQXSession& session_;
    std::vector<Row> rows_;
};
