/*
 * Stores a component's name and description and controls how the name may change. setName asks the
 * session whether a name is allowed, or has it repaired while a project loads; setNextName fetches
 * a fresh one. Each of these paths ends in storeName, which calls rekey after writing the name.
 */
#include "scheduler/model/TQXComponent.h"

#include "scheduler/model/IQXSession.h"
#include "scheduler/model/TQXProject.h"

TQXComponent& TQXComponent::operator=(const TQXComponent& other) {
    if (this == &other) return *this;
    TQXObject::operator=(other);
    descr = other.descr;
    autoNamed = other.autoNamed;
    rename(other.name);
    return *this;
}

void TQXComponent::rename(const dstring& text) {
    const dstring before = name;
    storeName(text);
    // followName needs the old name, so it is called only for a real change: a first name, an
    // unchanged one or a temporary copy is passed over.
    if (project && !isTemporary() && !before.isEmpty() && !(before == text))
        project->getSession().followName(*this, before);
}

void TQXComponent::setNextName() {
    if (!autoNamed || !project || project->getSession().isLoading()) return;
    dstring next;
    project->getSession().getNextName(next, getObjectType(), getOwner());
    storeName(next);
}

bool TQXComponent::setName(const dstring& text) {
    // An empty name goes on even if the text is empty too, so it still has to pass the check
    // below.
    if (!name.isEmpty() && name == text) return true;
    if (!project) {
        storeName(text);
        return true;
    }

    const IQXSession& session = project->getSession();
    if (session.isLoading()) {
        dstring repaired;
        session.findNextName(repaired, getObjectType(), text, getOwner());
        // Loading refuses no name. A repaired one differs from what was read, so the project
        // counts as modified.
        if (!(repaired == text)) project->setModified(true);
        storeName(repaired);
    } else {
        if (!session.checkName(getObjectType(), text, getOwner())) return false;
        rename(text);
    }
    sendNotification(atRename);
    return true;
}

bool TQXComponent::setDescr(const dstring& text) {
    descr = text;
    return true;
}

void TQXComponent::storeName(const dstring& text) {
    name = text;
    rekey();
}

void TQXComponent::storeTexts(const dstring& newName, const dstring& newDescr) {
    descr = newDescr;
    storeName(newName);
}
