// What the model reports, passed on to tree and windows.

#include "scheduler/ui/app/CMainFrame.h"
#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUIDoc.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/session/QXUISession.h"

#include <algorithm>
#include <array>

namespace {

constexpr ViewHint none = ViewHint(0);

struct TypeHints {
    ViewHint create = none;
    ViewHint destroy = hintComponentDestroyed;
    ViewHint change = none; // or copied
    ViewHint rename = none;
};

const TypeHints& hintsOf(TQXObjectType type) {
    static const auto table = [] {
        std::array<TypeHints, objectTypeCount + 1> hints;
        const auto classHints = [](ViewHint create) {
            return TypeHints{create, hintClassDestroyed, hintClassChanged, hintClassChanged};
        };
        hints[otJobClass] = classHints(hintJobClassCreated);
        hints[otResourceClass] = classHints(hintResourceClassCreated);
        hints[otQuantityClass] = classHints(hintQuantityClassCreated);
        hints[otDiscreteClass] = classHints(hintDiscreteClassCreated);
        hints[otConstraintClass] = classHints(hintConstraintClassCreated);
        hints[otJob] = {hintJobCreated, hintJobDestroyed, hintJobChanged, hintJobChanged};
        hints[otResource] = {hintResourceCreated, hintResourceDestroyed, hintResourceChanged, hintResourceChanged};
        hints[otResourcePool] = {hintPoolCreated, hintPoolDestroyed, hintPoolChanged, hintPoolChanged};
        hints[otResourceUsage] = {none, hintResourceUsageDestroyed, hintResourceUsageChanged, hintResourceUsageChanged};
        hints[otSlot] = {hintSlotCreated, hintSlotDestroyed, none, hintSlotRenamed};
        hints[otVariable] = {hintVariableCreated, hintVariableDestroyed, hintVariableChanged, hintVariableRenamed};
        hints[otConstraint] = {hintConstraintCreated, hintConstraintDestroyed, hintConstraintChanged,
                               hintConstraintChanged};
        hints[otGoal] = {hintGoalCreated, hintGoalDestroyed, hintGoalChanged, hintGoalChanged};
        hints[otArg] = {hintArgCreated, hintArgDestroyed, hintArgChanged, hintArgChanged};
        hints[otSolution] = {none, hintSolutionDestroyed, hintSolutionChanged, none};
        hints[otClassSlot] = {hintClassSlotCreated, hintClassSlotDestroyed, none, hintClassSlotRenamed};
        hints[otQuantity] = {hintQuantityCreated, hintQuantityDestroyed, hintQuantityChanged, hintQuantityChanged};
        hints[otQuantityUsage] = {none, hintQuantityUsageDestroyed, hintQuantityUsageChanged, hintQuantityUsageChanged};
        hints[otParameter] = {hintParameterCreated, hintParameterDestroyed, none, hintParameterRenamed};
        hints[otDiscrete] = {hintDiscreteCreated, hintDiscreteDestroyed, hintDiscreteChanged, hintDiscreteChanged};
        hints[otDiscreteUsage] = {none, hintDiscreteUsageDestroyed, hintDiscreteUsageChanged, hintDiscreteUsageChanged};
        return hints;
    }();
    return table[std::size_t(std::clamp(int(type), 0, objectTypeCount))];
}

} // namespace

void QXUISession::onNotification(TQXActionType action, const IQXObject* object, TQXObjectType type,
                                 const IQXObject* other, TQXObjectType otherType, void* document) {
    auto* session = static_cast<QXUISession*>(document);
    if (!session || !object || session->ignoring_) return;
    // They belong to the session's own project, which its windows change.
    session->onNotification(action, const_cast<IQXObject&>(*object), type, const_cast<IQXObject*>(other), otherType);
}

void QXUISession::onNotification(TQXActionType action, IQXObject& object, TQXObjectType type, IQXObject* other,
                                 TQXObjectType otherType) {
    const auto send = [this](ViewHint hint, IQXObject* about) {
        if (hint != none) tell({hint, about});
    };
    switch (action) {
    case atBeginUpdate:
        send(hintBeginUpdate, &object);
        return;
    case atEndUpdate:
        send(hintEndUpdate, &object);
        return;
    case atCreate:
        if (type == otSolution) noteCreatedSolution(dynamic_cast<IQXSolution&>(object));
        send(hintsOf(type).create, &object);
        break;
    case atDestroy:
        tellDestroyed(object, type);
        break;
    case atRename:
        send(hintsOf(type).rename, &object);
        break;
    case atCopy:
    case atChange:
        if (type == otSlot) {
            // A slot's value is a property of what it belongs to.
            if (IQXObject* owner = object.getOwner()) send(hintsOf(owner->getObjectType()).change, owner);
        } else {
            send(hintsOf(type).change, &object);
        }
        break;
    case atAttach:
        if (other) tellAttached(object, type, *other, otherType);
        break;
    case atDetach:
        if (other) tellDetached(object, type, *other, otherType);
        break;
    }
    if ((action == atRename || action == atCopy) && &object == &getProject()->getMainJob()) updateTitle();
    SetModified();
    if (workspace_) workspace_->refreshTree();
}

void QXUISession::tellAttached(IQXObject& owner, TQXObjectType type, IQXObject& other, TQXObjectType otherType) {
    if (type == otJob && otherType == otJob) tell({hintJobAttached, &owner, &other});
    if (type == otJob && otherType == otResourceUsage) tell({hintResourceUsageAttached, &other});
    if (type == otJob && otherType == otQuantityUsage) tell({hintQuantityUsageChanged, &other});
    if (type == otJob && otherType == otDiscreteUsage) tell({hintDiscreteUsageAttached, &other});
    if (type == otResource || type == otDiscrete) tell({hintQuantityUsageChanged, &other});
    if (type == otResourcePool && otherType == otResource) tell({hintPoolMemberAttached, &owner, &other});
}

void QXUISession::tellDetached(IQXObject& owner, TQXObjectType type, IQXObject& other, TQXObjectType otherType) {
    if (type == otJob && otherType == otJob) tell({hintJobDetached, &owner, &other});
    if (type == otResourcePool) tell({hintPoolMemberDetached, &owner, &other});
}

// The object is still whole. What it contains ends with it and has no notification of its own.
void QXUISession::tellDestroyed(IQXObject& object, TQXObjectType type) {
    if (auto* compound = dynamic_cast<IQXCompound*>(&object))
        for (IQXStatement& statement : compound->getStatements()) tellDestroyed(statement, statement.getObjectType());
    if (auto* item = dynamic_cast<IQXClass*>(&object))
        for (IQXClassSlot& slot : item->getSlots()) tellDestroyed(slot, otClassSlot);
    if (auto* item = dynamic_cast<IQXStatementClass*>(&object))
        for (IQXParameter& parameter : item->getParameters()) tellDestroyed(parameter, otParameter);
    if (auto* statement = dynamic_cast<IQXStatement*>(&object))
        for (IQXArg& arg : statement->getArgs()) tellDestroyed(arg, otArg);
    if (type == otSolution) std::erase(solutions_, dynamic_cast<IQXSolution*>(&object));
    if (workspace_) QXUIApp::get().getFrame()->getTree().forget(object);
    tell({hintsOf(type).destroy, &object});
}

// Another session ---------------------------------------------------------------------------------------------------

namespace {

// Pairs each object with the one of the same identifier. Both lists usually have one order.
template <class I, class Action>
void forEachPair(IQXContainer<I>& before, IQXContainer<I>& now, Action action) {
    for (int i = 0; i < before.getCount(); ++i) {
        I* old = before.getAt(i);
        I* same = now.getAt(i);
        if (!same || same->getID() != old->getID()) {
            auto* byId = dynamic_cast<IQXObjectContainer<I>*>(&now);
            same = byId ? byId->find(old->getID()) : nullptr;
        }
        if (same) action(*old, *same);
    }
}

} // namespace

void QXUISession::remapObjects(IQXProject& before, IQXProject& now) {
    QHash<const IQXObject*, IQXObject*> replaced;
    const auto replace = [&](IQXObject& old, IQXObject& other, ViewHint hint) {
        replaced.insert(&old, &other);
        tell({hint, &old, &other});
    };
    const auto replaceAll = [&](auto& from, auto& to, ViewHint hint) {
        forEachPair(from, to, [&](auto& old, auto& other) { replace(old, other, hint); });
    };
    const auto replaceStatements = [&](IQXCompound& from, IQXCompound& to, ViewHint hint) {
        forEachPair(from.getStatements(), to.getStatements(), [&](IQXStatement& old, IQXStatement& other) {
            replace(old, other, hint);
            // Arguments have no identifiers that last.
            for (int i = 0; i < std::min(old.getArgs().getCount(), other.getArgs().getCount()); ++i)
                replace(*old.getArgs().getAt(i), *other.getArgs().getAt(i), hintArgReplaced);
        });
    };
    const auto replaceCompounds = [&](auto& from, auto& to, ViewHint hint) {
        forEachPair(from, to, [&](auto& old, auto& other) {
            replace(old, other, hint);
            replaceStatements(old, other, hintConstraintReplaced);
        });
    };
    const auto replaceClasses = [&](auto& from, auto& to) {
        forEachPair(from, to, [&](IQXClass& old, IQXClass& other) {
            replace(old, other, hintClassReplaced);
            replaceAll(old.getSlots(), other.getSlots(), hintClassSlotReplaced);
            replaceStatements(old, other, hintConstraintReplaced);
        });
    };

    replace(before.getMainJob(), now.getMainJob(), hintJobReplaced);
    replaceStatements(before.getMainJob(), now.getMainJob(), hintConstraintReplaced);
    replaceCompounds(before.getJobs(), now.getJobs(), hintJobReplaced);
    replaceCompounds(before.getResources(), now.getResources(), hintResourceReplaced);
    replaceCompounds(before.getQuantities(), now.getQuantities(), hintQuantityReplaced);
    replaceCompounds(before.getDiscretes(), now.getDiscretes(), hintDiscreteReplaced);
    replaceAll(before.getResourcePools(), now.getResourcePools(), hintPoolReplaced);
    replaceAll(before.getResourceUsages(), now.getResourceUsages(), hintResourceUsageReplaced);
    replaceAll(before.getDiscreteUsages(), now.getDiscreteUsages(), hintDiscreteUsageReplaced);
    replaceAll(before.getQuantityUsages(), now.getQuantityUsages(), hintQuantityUsageReplaced);
    replaceStatements(before, now, hintConstraintReplaced);
    forEachPair(before.getProfiles(), now.getProfiles(), [&](IQXProfile& old, IQXProfile& other) {
        replace(old, other, hintComponentReplaced);
        replaceStatements(old, other, hintGoalReplaced);
    });
    replaceAll(before.getVariables(), now.getVariables(), hintVariableReplaced);
    replaceClasses(before.getJobClasses(), now.getJobClasses());
    replaceClasses(before.getResourceClasses(), now.getResourceClasses());
    replaceClasses(before.getDiscreteClasses(), now.getDiscreteClasses());
    replaceClasses(before.getQuantityClasses(), now.getQuantityClasses());
    forEachPair(before.getConstraintClasses(), now.getConstraintClasses(),
                [&](IQXStatementClass& old, IQXStatementClass& other) {
                    replace(old, other, hintConstraintClassReplaced);
                    replaceAll(old.getParameters(), other.getParameters(), hintClassSlotReplaced);
                    replaceStatements(old, other, hintConstraintReplaced);
                });
    forEachPair(before.getSolutions(), now.getSolutions(), [&](IQXSolution& old, IQXSolution& other) {
        replace(old, other, hintSolutionReplaced);
        for (int i = 0; i < std::min(old.getUsages().getCount(), other.getUsages().getCount()); ++i) {
            auto &from = old.getUsages().getAt(i)->getUsages(), &to = other.getUsages().getAt(i)->getUsages();
            for (int j = 0; j < std::min(from.getCount(), to.getCount()); ++j)
                replace(*from.getAt(j), *to.getAt(j), hintResourceUsageReplaced);
        }
    });
    if (workspace_) QXUIApp::get().getFrame()->getTree().replaceObjects(replaced);
    refreshViews();
}
