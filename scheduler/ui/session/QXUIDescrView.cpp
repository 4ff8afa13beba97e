/*
 * Shows the description of a component as plain text and writes it back on commit(). The modified
 * flag decides whether there is anything to store.
 */
#include "scheduler/ui/session/QXUIDescrView.h"

#include "scheduler/ui/common/text.h"
#include "scheduler/ui/common/usages.h"

#include <QPlainTextEdit>

void QXUIDescrView::OnInitialUpdate() {
    const WindowSubject& subject = getSession()->getSubject();
    if (auto* component = dynamic_cast<IQXComponent*>(subject.object))
        show(*subject.object, toQString(component->getDescr()), subject.readOnly);
}

void QXUIDescrView::commit() {
    auto* component = dynamic_cast<IQXComponent*>(object());
    if (!component || isReadOnly() || !edit().document()->isModified()) return;
    component->setDescr(toDstring(edit().toPlainText()));
    // Cleared so that a second commit() doesn't store the same text and mark the session again.
    edit().document()->setModified(false);
    getSession()->SetModified();
}

void QXUIDescrView::updateTitle() {
    // The plain name stands unless the object is an assignment or a consumption, whose texts
    // replace it.
    QString name = nameOf(dynamic_cast<const IQXComponent*>(object()));
    if (auto* usage = dynamic_cast<const IQXResourceUsage*>(object()))
        name =
            desktop::GetText(txAssignment) + QStringLiteral(" \"%1\"").arg(formatResourceUsage(*usage, nullptr, false));
    else if (auto* consumption = dynamic_cast<const IQXQuantityUsage*>(object()))
        name = formatQuantityUsage(*consumption, false);
    setTitle(desktop::GetText(txDescriptionOf) + name);
}
