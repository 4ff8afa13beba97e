/*
 * Makes a text field for each parameter of a session that is a text or a file, and writes them
 * back on OK. The constructor pairs each field with its parameter in rows_, which OnOK() goes
 * through twice: once to check, once to store. The parameters belong to the session, so it has to
 * outlive the dialog.
 */
#include "scheduler/ui/dialogs/QXUITuneSessionDlg.h"

#include "scheduler/model/IQXVM.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/dialogs/knownPlaces.h"
#include "scheduler/ui/dialogs/providerDialogs.h"

#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

QXUITuneSessionDlg::QXUITuneSessionDlg(IQXSession& session, bool forSave, QWidget* parent)
    : CScrollDialog(QStringLiteral("Provider's parameters"), parent), session_(session) {
    auto* form = new QFormLayout(content());
    form->setRowWrapPolicy(QFormLayout::WrapAllRows);
    IQXParams& params = session.getParams();
    const IQXParams& defaults = session.getProvider().getDefaultParams();
    for (int i = 0; i < params.getCount(); ++i) {
        IQXParam* param = params.getAt(i);
        if (param->getType() != patText && param->getType() != patFile) continue;
        auto* field = new QLineEdit(param->getType() == patText ? toQString(param->getValue()) : QString());
        field->setMinimumWidth(fontMetrics().averageCharWidth() * 80);
        field->setPlaceholderText(toQString(param->getDescr()));
        rows_.push_back({param, field});

        auto* line = new QHBoxLayout;
        line->addWidget(field);
        if (param->getType() == patFile) {
            // The defaults are looked up by the same index, so both lists must have the same
            // order. A file's default value serves as the extension to ask for.
            const IQXParam* standard = defaults.getAt(i);
            const QString extension = standard ? toQString(standard->getValue()) : QString();
            auto* browse = new QPushButton(QStringLiteral("Browse..."));
            connect(browse, &QPushButton::clicked, this, [field, extension, forSave] {
                const QString path = askProjectFile(extension, forSave, field->text());
                // An empty path leaves the field as it was.
                if (!path.isEmpty()) field->setText(path);
            });
            line->addWidget(browse);
        }
        auto* label = new QLabel(toQString(param->getName()));
        // Needed because the row holds a layout: the form sets a buddy by itself only for a label
        // text with a single widget.
        label->setBuddy(field);
        form->addRow(label, line);
    }
    // Without rows there is no first field to fill or focus.
    if (rows_.empty()) return;
    // Who opens a project mostly finds it where the last one was.
    QLineEdit& first = *rows_.front().field;
    if (!forSave && first.text().isEmpty() && session.getProvider().getType() == prtDatabase) {
        first.setText(getLastDatabase());
        // Selected, so that typing replaces the suggestion.
        first.selectAll();
    }
    first.setFocus();
}

// Everything is checked before anything is written.
void QXUITuneSessionDlg::OnOK() {
    for (const Row& row : rows_) {
        const dstring value = toDstring(row.field->text());
        const QString name = toQString(row.param->getName());
        // An empty required value gets its own message, before the parameter's check. arg() fills
        // both places in one pass, so a "%2" in the name stays as it is; trimmed() drops the space
        // left by an empty description.
        if (row.param->isRequired() && value.isEmpty())
            Refuse(
                row.field,
                QStringLiteral("Enter a value for \"%1\". %2").arg(name, toQString(row.param->getDescr())).trimmed());
        if (row.param->checkValue(value)) continue;
        // When no reason is given, the message at least names the parameter.
        const QString reason = takeRefusal();
        Refuse(row.field, reason.isEmpty() ? QStringLiteral("\"%1\" doesn't take this value.").arg(name) : reason);
    }
    // Reached only if Refuse() wasn't called, as the loop above relies on it to leave the method.
    // The place is remembered last, with the new values already in the session.
    for (const Row& row : rows_) row.param->setValue(toDstring(row.field->text()));
    rememberPlace(session_);
}
