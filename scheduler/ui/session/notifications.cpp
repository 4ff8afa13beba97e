// What the model reports, passed on to the windows and the program.

#include "scheduler/ui/session/QXUISession.h"

#include <QApplication>
#include <QTimer>

#include <algorithm>

// The model calls this with the session as an untyped pointer. A notification is dropped when
// there is no session or object, or while ignoring_ is set; otherwise the member overload below
// does the work.
void QXUISession::onNotification(TQXActionType action, const IQXObject* object, TQXObjectType, const IQXObject* other,
                                 TQXObjectType, void* document) {
    auto* session = static_cast<QXUISession*>(document);
    if (!session || !object || session->ignoring_) return;
    // They belong to the session's own project, which its windows change.
    session->onNotification(action, const_cast<IQXObject&>(*object), const_cast<IQXObject*>(other));
}

// Turns a model action into hints for the windows. Only the two update brackets leave early.
// Whatever else arrives reaches the end and marks the document as modified, even if no hint was
// sent, as with an attachment that has no other object.
void QXUISession::onNotification(TQXActionType action, IQXObject& object, IQXObject* other) {
    switch (action) {
    case atBeginUpdate:
    case atEndUpdate:
        return;
    case atCreate:
        // The session notes a new solution before the windows hear of it, so that a window
        // reacting to the hint finds the session up to date.
        if (auto* solution = dynamic_cast<IQXSolution*>(&object)) noteCreatedSolution(*solution);
        tell({News::Created, object});
        break;
    case atDestroy:
        tellDestroyed(object);
        break;
    case atRename:
        tell({News::Renamed, object});
        break;
    case atCopy:
    case atChange: // a slot's value is a property of what it belongs to
        // A slot's change is told as a change of its owner, so windows need no case for slots
        // here. A slot without an owner gives a null pointer and no hint.
        if (IQXObject* changed = object.getObjectType() == otSlot ? object.getOwner() : &object)
            tell({News::Changed, *changed});
        break;
    case atAttach:
    case atDetach:
        if (other) tell({action == atAttach ? News::Attached : News::Detached, object, other});
        break;
    }
    // The title depends on the main job, so it is renewed only when that very object was renamed
    // or copied into.
    if ((action == atRename || action == atCopy) && &object == &getProject()->getMainJob()) updateTitle();
    SetModified();
}

// The object is still whole. What it contains ends with it and has no notification of its own.
void QXUISession::tellDestroyed(IQXObject& object) {
    // Goes down before it tells about the object itself, so a window forgets the parts while their
    // container is still there. A compound with two statements of one argument each gives five
    // hints: argument, statement, argument, statement, compound. The casts need the complete
    // object, so this has to run before its destructor does.
    if (auto* compound = dynamic_cast<IQXCompound*>(&object))
        for (IQXStatement& statement : compound->getStatements()) tellDestroyed(statement);
    if (auto* item = dynamic_cast<IQXClass*>(&object))
        for (IQXClassSlot& slot : item->getSlots()) tellDestroyed(slot);
    if (auto* item = dynamic_cast<IQXStatementClass*>(&object))
        for (IQXParameter& parameter : item->getParameters()) tellDestroyed(parameter);
    if (auto* statement = dynamic_cast<IQXStatement*>(&object))
        for (IQXArg& arg : statement->getArgs()) tellDestroyed(arg);
    // The list holds plain pointers. The entry goes before the hint, so that no window that looks
    // through the list in answer to it meets the dying solution.
    if (object.getObjectType() == otSolution) std::erase(solutions_, dynamic_cast<IQXSolution*>(&object));
    tell({News::Destroyed, object});
}

// Another session ---------------------------------------------------------------------------------------------------

namespace {

// Pairs each object with the one of the same identifier. Both lists usually have one order.
template <class I, class Action>
void forEachPair(IQXContainer<I>& before, IQXContainer<I>& now, Action action) {
    // Tries the same position first and searches by identifier only if that fails. With 1, 2, 3
    // before and 1, 3 now, 1 pairs by position, 2 finds no partner and is skipped, and 3 is found
    // by its identifier. The test for null relies on getAt giving null beyond the end of the
    // shorter list.
    for (int i = 0; i < before.getCount(); ++i) {
        I* old = before.getAt(i);
        I* same = now.getAt(i);
        if (!same || same->getID() != old->getID()) {
            // Only an object container can search by identifier. In another kind of container an
            // object whose position doesn't match stays without a partner.
            auto* byId = dynamic_cast<IQXObjectContainer<I>*>(&now);
            same = byId ? byId->find(old->getID()) : nullptr;
        }
        if (same) action(*old, *same);
    }
}

// Pairs the solutions, then the usages inside their groups, by position alone. Where the counts
// differ, the shorter list sets the limit and the surplus gets no hint: of three groups against
// two, the third is left out.
template <class Action>
void replaceSolution(IQXSolution& old, IQXSolution& other, Action replace) {
    replace(old, other);
    for (int i = 0; i < std::min(old.getUsages().getCount(), other.getUsages().getCount()); ++i) {
        auto &from = old.getUsages().getAt(i)->getUsages(), &to = other.getUsages().getAt(i)->getUsages();
        for (int j = 0; j < std::min(from.getCount(), to.getCount()); ++j) replace(*from.getAt(j), *to.getAt(j));
    }
}

} // namespace

static constexpr int untilNextLook = 300; // milliseconds

// Puts an answer in the place of a preview and destroys the preview. It takes an identifier, not a
// pointer, because it may run again later, when the preview may have been destroyed by something
// else; the lookup then gives null and the method ends.
void QXUISession::dropPreview(const TUid& id) {
    if (!session_ || isSearching()) return; // it is gone, too
    IQXSolution* const preview = getProject()->getSolutions().find(id);
    // An answer is the first listed solution that is neither the preview nor refined. Without one
    // the preview stays, since the windows would have nothing to show instead.
    const auto isAnswer = [&](const IQXSolution* each) { return each != preview && !each->isRefined(); };
    const auto answer = std::find_if(solutions_.begin(), solutions_.end(), isAnswer);
    const bool isInUse = QApplication::activeModalWidget() || QApplication::activePopupWidget();
    if (!preview || answer == solutions_.end()) return;
    // An open dialog or menu may still hold the preview, so this looks again after 300
    // milliseconds, as often as needed. With this as the timer's context, Qt drops the call if the
    // session is destroyed in the meantime.
    if (isInUse) return QTimer::singleShot(untilNextLook, this, [this, id] { dropPreview(id); });
    // The order matters: windows must have moved to the answer and been refreshed before the
    // preview is destroyed, or they would keep pointers to a dead object.
    replaceSolution(*preview, **answer, [&](IQXObject& old, IQXObject& other) { tell({News::Replaced, old, &other}); });
    refreshViews();
    getProject()->destroySolution(*preview);
}

// Moves the windows from the objects of one project to their counterparts in another, with one
// Replaced hint per pair. Both projects have to be alive throughout, since identifiers and
// contents are read from both. An object without a counterpart gets no hint. A new kind of object
// in the model needs a line here, too.
void QXUISession::remapObjects(IQXProject& before, IQXProject& now) {
    const auto replace = [&](IQXObject& old, IQXObject& other) { tell({News::Replaced, old, &other}); };
    const auto replaceAll = [&](auto& from, auto& to) {
        forEachPair(from, to, [&](auto& old, auto& other) { replace(old, other); });
    };
    // Statements are paired by identifier, but their arguments by position, up to the shorter
    // list.
    const auto replaceStatements = [&](IQXCompound& from, IQXCompound& to) {
        forEachPair(from.getStatements(), to.getStatements(), [&](IQXStatement& old, IQXStatement& other) {
            replace(old, other);
            // Arguments have no identifiers that last.
            for (int i = 0; i < std::min(old.getArgs().getCount(), other.getArgs().getCount()); ++i)
                replace(*old.getArgs().getAt(i), *other.getArgs().getAt(i));
        });
    };
    const auto replaceCompounds = [&](auto& from, auto& to) {
        forEachPair(from, to, [&](auto& old, auto& other) {
            replace(old, other);
            replaceStatements(old, other);
        });
    };
    // Slots go through the general pairing, and a class also has statements of its own, as jobs
    // and resources do.
    const auto replaceClasses = [&](auto& from, auto& to) {
        forEachPair(from, to, [&](IQXClass& old, IQXClass& other) {
            replace(old, other);
            replaceAll(old.getSlots(), other.getSlots());
            replaceStatements(old, other);
        });
    };

    // The main job has no list to be paired in, so it is replaced directly, whatever the
    // identifiers are.
    replace(before.getMainJob(), now.getMainJob());
    replaceStatements(before.getMainJob(), now.getMainJob());
    replaceCompounds(before.getJobs(), now.getJobs());
    replaceCompounds(before.getResources(), now.getResources());
    replaceCompounds(before.getQuantities(), now.getQuantities());
    replaceCompounds(before.getDiscretes(), now.getDiscretes());
    replaceAll(before.getResourcePools(), now.getResourcePools());
    replaceAll(before.getResourceUsages(), now.getResourceUsages());
    replaceAll(before.getDiscreteUsages(), now.getDiscreteUsages());
    replaceAll(before.getQuantityUsages(), now.getQuantityUsages());
    // The project is a compound itself; these are the statements that belong to it directly.
    replaceStatements(before, now);
    replaceCompounds(before.getProfiles(), now.getProfiles());
    replaceAll(before.getVariables(), now.getVariables());
    replaceClasses(before.getJobClasses(), now.getJobClasses());
    replaceClasses(before.getResourceClasses(), now.getResourceClasses());
    replaceClasses(before.getDiscreteClasses(), now.getDiscreteClasses());
    replaceClasses(before.getQuantityClasses(), now.getQuantityClasses());
    forEachPair(before.getConstraintClasses(), now.getConstraintClasses(),
                [&](IQXStatementClass& old, IQXStatementClass& other) {
                    replace(old, other);
                    replaceAll(old.getParameters(), other.getParameters());
                    replaceStatements(old, other);
                });
    forEachPair(before.getSolutions(), now.getSolutions(),
                [&](IQXSolution& old, IQXSolution& other) { replaceSolution(old, other, replace); });
    // Refreshing waits until the last pair has been told, so that no window is refreshed while
    // half of its objects are still the old ones.
    refreshViews();
}
