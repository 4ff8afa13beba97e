// What the tree does with the selected item.

#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/session/objectCommands.h"

#include <algorithm>
#include <initializer_list>

namespace {

// Linear search through the few kinds named at the call.
bool isOneOf(ItemKind kind, std::initializer_list<ItemKind> kinds) {
    return std::find(kinds.begin(), kinds.end(), kind) != kinds.end();
}

bool isUsage(ItemKind kind) {
    return isOneOf(kind, {ikExclusivePoolUsage, ikPoolUsage, ikExclusiveUsage, ikUsage, ikConsumption, ikAssignment,
                          ikExclusiveAssignment, ikDiscreteUsage, ikDiscreteConsumes});
}

// Leaves out ikConstraintClass: that kind takes parameters where these take slots, so the commands
// below name it separately.
bool isClass(ItemKind kind) { return isOneOf(kind, {ikJobClass, ikResourceClass, ikQuantityClass, ikDiscreteClass}); }

} // namespace

// Both handlers ask for the selection anew when they are called, so nothing is kept from the time
// of registration. Running checks just for a session and does not repeat the enabled test. An
// action therefore uses its casts on the strength of that test, and whoever loosens a test must
// look at the action beside it.
void QXUITree::onObject(int command, Test enabled, Action run) {
    OnCommand(
        command,
        [this, run = std::move(run)] {
            const Selection selected = selection();
            if (selected.session) run(selected);
        },
        [this, enabled = std::move(enabled)](desktop::CommandState& state) {
            const Selection selected = selection();
            state.Enable(selected.session && enabled(selected));
        });
}

void QXUITree::addItemCommands() {
    // A folder stands for the object above it with what its menu offers.
    addObjectCommands(*this, [this](int command) -> std::optional<SelectedObject> {
        // The selection becomes a target only if the menu of the selected item lists the command.
        // The owner is handed on and not the object, as a folder's own object is null. An empty
        // result means that the command has no target here.
        const Selection at = selection();
        const auto menu = menuOf(at);
        const auto isIt = [command](const desktop::MenuEntry& entry) { return entry.command == command; };
        if (!at.session || !at.owner || std::none_of(menu.begin(), menu.end(), isIt)) return {};
        return SelectedObject{*at.session, *at.owner, at.solution, at.context};
    });

    onObject(
        cmdDelete,
        [](const Selection& at) {
            // A folder fails here through its null object. Past this line a solution can be
            // deleted without mayChange(), which the other kinds must pass as well.
            if (!at.isIdle || !at.object || at.object->isPredefined()) return false;
            if (at.kind == ikSolution) return true;
            return at.mayChange() &&
                   (isClass(at.kind) ||
                    isOneOf(at.kind, {ikJob, ikConstraint, ikGoal, ikResource, ikVariable, ikPool, ikQuantity,
                                      ikProfile, ikDiscrete, ikConstraintClass, ikParameter}));
        },
        [](const Selection& at) { editing::destroyObject(*at.session, *at.object); });
    onObject(
        cmdCompile,
        [](const Selection& at) {
            // The statement stays null for every kind but a constraint, so the null test has to
            // come before its class and its parsed state are asked for. Only free-hand text that
            // is still unparsed qualifies.
            const auto* statement = at.kind == ikConstraint ? at.as<IQXStatement>() : nullptr;
            return at.mayChange() && statement && statement->getBaseClass().getType() == stFreeHand &&
                   !statement->isParsed();
        },
        [](const Selection& at) {
            dstring text;
            auto* statement = at.as<IQXStatement>();
            // The statement is given the model it already has, read through text. When setModel
            // returns false, the user is shown a refusal.
            if (!statement->setModel(statement->getModel(text, true), true)) showRefusal();
        });
    onObject(
        cmdValue,
        [](const Selection& at) {
            if (at.kind == ikSolutionVariable) return true;
            // A variable in a solution has passed already, predefined or not; in the project the
            // predefined ones are left out.
            if (at.kind == ikVariable) return !at.object->isPredefined();
            const auto* parameter = at.kind == ikParameter ? at.as<IQXParameter>() : nullptr;
            return parameter && !parameter->isPredefined() && parameter->getType() == ptValue;
        },
        [](const Selection& at) {
            // The type of the selected object picks the editor, and a cast that does not fit gives
            // null and is passed over. The solution goes along for a variable, since the command
            // serves those of the project and those of a solution.
            if (auto* parameter = at.as<IQXParameter>()) editing::editParameterValue(*at.session, *parameter);
            if (auto* variable = at.as<IQXVariable>()) editing::editVariableValue(*at.session, *variable, at.solution);
        });
    onObject(
        cmdDescription,
        [](const Selection& at) { return at.kind == ikProject || dynamic_cast<IQXComponent*>(at.object); },
        [](const Selection& at) {
            // The solution itself is excluded by the comparison, so only what stands inside one
            // counts. A job within a solution gives true, the solution item false.
            const bool isInSolution = at.solution && at.object != at.solution;
            if (at.kind == ikProject)
                at.session->openDescription(at.session->getProject()->getMainJob());
            else
                at.session->openDescription(*at.object, isInSolution || at.object->isPredefined());
        });
    onObject(
        cmdProperties,
        [](const Selection& at) {
            // Neither an idle session nor mayChange() is asked for, so the properties can be
            // opened while changes are barred.
            if (isUsage(at.kind) || isClass(at.kind) || at.kind == ikProject) return true;
            if (at.kind == ikConstraintClass) return !at.object->isPredefined();
            return isOneOf(at.kind, {ikJob, ikConstraint, ikGoal, ikResource, ikVariable, ikPool, ikSolutionJob,
                                     ikSolutionResource, ikSolutionMainJob, ikQuantity, ikSolutionQuantity, ikProfile,
                                     ikActiveProfile, ikParameter, ikDiscrete, ikSolutionDiscrete});
        },
        [](const Selection& at) {
            // The folder right above the item tells from which side an assignment was reached, and
            // the editor is told so. An item at the top has nothing above it, hence the first
            // test.
            const bool fromResourceSide = at.item->above() && at.item->above()->node.kind == ikAssignments;
            editing::editProperties(*at.session,
                                    at.kind == ikProject ? &at.session->getProject()->getMainJob() : at.object,
                                    at.solution, fromResourceSide);
        });
    onObject(
        cmdSave, [](const Selection& at) { return at.isIdle && at.session->IsModified(); },
        [](const Selection& at) { at.session->saveProject(false); });
}

// What belongs to the selected object, or it to another.
void QXUITree::addPartCommands() {
    onObject(
        cmdExclude, [](const Selection& at) { return at.mayChange() && at.kind == ikPoolMember; },
        [](const Selection& at) {
            // The item right above a pool member has to carry the pool. With any other object
            // there the cast gives null and nothing is detached.
            auto* pool = dynamic_cast<IQXResourcePool*>(at.item->above()->node.object);
            auto* resource = at.as<IQXResource>();
            if (pool && resource) editing::detachResource(*at.session, *pool, *resource);
        });

    // Finds the job that the selected one is nested in, two steps up: the item above must be the
    // ikNestedJobs folder, which has no object, and the item above that carries the parent. A job
    // listed elsewhere gives null, which disables the command.
    const auto parentJob = [](const Selection& at) -> IQXJob* {
        Item* folder = at.kind == ikJob && at.item ? at.item->above() : nullptr;
        return folder && folder->node.kind == ikNestedJobs ? dynamic_cast<IQXJob*>(folder->above()->node.object)
                                                           : nullptr;
    };
    // Both lambdas copy parentJob, because they are called after this function has returned.
    onObject(
        cmdDetach, [=](const Selection& at) { return at.mayChange() && parentJob(at); },
        [=](const Selection& at) { editing::detachJob(*at.session, *parentJob(at), *at.as<IQXJob>()); });
    onObject(
        cmdAddSlot,
        [](const Selection& at) {
            // The owner is tested and not the object, because on the ikSlots folder the object is
            // null and the class is the owner.
            return at.mayChange() && (isClass(at.kind) || at.kind == ikSlots) && !at.owner->isPredefined();
        },
        [](const Selection& at) { editing::addSlot(*at.session, *at.as<IQXClass>()); });
    onObject(
        cmdAddParameter,
        [](const Selection& at) {
            // As with slots, the ikParameters folder has no object, so the class is reached as the
            // owner.
            return at.mayChange() && isOneOf(at.kind, {ikConstraintClass, ikParameters}) && !at.owner->isPredefined();
        },
        [](const Selection& at) { editing::addParameter(*at.session, *at.as<IQXStatementClass>()); });
    onObject(
        cmdAddGoal,
        [](const Selection& at) {
            return at.mayChange() && isOneOf(at.kind, {ikProfile, ikActiveProfile});
        },
        [](const Selection& at) { editing::addGoal(*at.session, *at.as<IQXProfile>()); });
    // Offered on ikProfile alone, since ikActiveProfile marks the one that is active already.
    onObject(
        cmdSetActiveProfile, [](const Selection& at) { return at.mayChange() && at.kind == ikProfile; },
        [](const Selection& at) { editing::setActiveProfile(*at.session, *at.as<IQXProfile>()); });
}

void QXUITree::addSolutionCommands() {
    // A solution can be opened while the session is busy; confirming it or making a project of it
    // has to wait until the session is idle.
    const auto isSolution = [](const Selection& at) { return at.kind == ikSolution; };
    const auto isIdleSolution = [](const Selection& at) { return at.kind == ikSolution && at.isIdle; };
    onObject(cmdOpenSolution, isSolution, [](const Selection& at) { at.session->openMultiview(at.solution); });
    onObject(cmdConfirmSolution, isIdleSolution, [](const Selection& at) { at.session->chooseSolution(*at.solution); });
    onObject(cmdMakeProject, isIdleSolution,
             [](const Selection& at) { at.session->openSolutionAsProject(*at.solution); });
}
