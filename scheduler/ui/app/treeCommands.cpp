// What the tree does with the selected item.

#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/app/commands.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/text.h"

#include <algorithm>
#include <initializer_list>

namespace {

bool isOneOf(ItemKind kind, std::initializer_list<ItemKind> kinds) {
    return std::find(kinds.begin(), kinds.end(), kind) != kinds.end();
}

bool isUsage(ItemKind kind) {
    return isOneOf(kind, {ikExclusivePoolUsage, ikPoolUsage, ikExclusiveUsage, ikUsage, ikConsumption, ikAssignment,
                          ikExclusiveAssignment, ikDiscreteUsage, ikDiscreteConsumes});
}

bool isClass(ItemKind kind) { return isOneOf(kind, {ikJobClass, ikResourceClass, ikQuantityClass, ikDiscreteClass}); }

} // namespace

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

void QXUITree::addUsageCommands() {
    const auto isJobPlace = [](const Selection& at) {
        return at.mayChange() && isOneOf(at.kind, {ikJob, ikUsages}) && at.as<IQXJob>();
    };
    onObject(
        cmdAssignResource, [=](const Selection& at) { return isJobPlace(at) && editing::hasResources(*at.session); },
        [](const Selection& at) { editing::addResourceUsage(*at.session, at.as<IQXJob>()); });
    onObject(
        cmdAssignDiscrete, [=](const Selection& at) { return isJobPlace(at) && editing::hasDiscretes(*at.session); },
        [](const Selection& at) { editing::addDiscreteUsage(*at.session, at.as<IQXJob>()); });
    onObject(
        cmdConsumeResource,
        [](const Selection& at) {
            return at.mayChange() && isOneOf(at.kind, {ikJob, ikResource, ikDiscrete, ikUsages}) &&
                   at.as<IQXStruct>() && at.session->getProject()->getQuantities().getCount() > 0;
        },
        [](const Selection& at) { editing::addQuantityUsage(*at.session, at.as<IQXStruct>()); });
    onObject(
        cmdInvolve,
        [](const Selection& at) {
            if (!at.mayChange() || !isOneOf(at.kind, {ikResource, ikQuantity, ikDiscrete, ikAssignments})) return false;
            if (const auto* resource = at.as<IQXResource>()) return editing::canAssignResource(*at.session, *resource);
            if (const auto* discrete = at.as<IQXDiscrete>()) return editing::canAssignDiscrete(*at.session, *discrete);
            return at.as<IQXQuantity>() && editing::hasConsumers(*at.session);
        },
        [](const Selection& at) {
            if (auto* resource = at.as<IQXResource>()) editing::addResourceUsage(*at.session, nullptr, resource);
            if (auto* discrete = at.as<IQXDiscrete>()) editing::addDiscreteUsage(*at.session, nullptr, discrete);
            if (auto* quantity = at.as<IQXQuantity>()) editing::addQuantityUsage(*at.session, nullptr, quantity);
        });
    onObject(
        cmdDismiss, [](const Selection& at) { return at.mayChange() && isUsage(at.kind); },
        [](const Selection& at) { editing::destroyObject(*at.session, *at.object); });
    onObject(
        cmdJobProperties,
        [](const Selection& at) { return isUsage(at.kind) && !dynamic_cast<IQXQuantityUsage*>(at.object); },
        [](const Selection& at) { editing::editUsageJobProperties(*at.session, *at.object, at.solution); });
    onObject(
        cmdResourceProperties, [](const Selection& at) { return isUsage(at.kind); },
        [](const Selection& at) {
            editing::editUsageResourceProperties(*at.session, *at.object, at.context, at.solution);
        });
    onObject(
        cmdConsumerProperties,
        [](const Selection& at) { return isUsage(at.kind) && dynamic_cast<IQXQuantityUsage*>(at.object); },
        [](const Selection& at) { editing::editConsumerProperties(*at.session, *at.object, at.solution); });
    onObject(
        cmdExclude, [](const Selection& at) { return at.mayChange() && at.kind == ikPoolMember; },
        [](const Selection& at) {
            auto* pool = dynamic_cast<IQXResourcePool*>(at.item->above()->node.object);
            auto* resource = at.as<IQXResource>();
            if (pool && resource) editing::detachResource(*at.session, *pool, *resource);
        });
}

void QXUITree::addObjectCommands() {
    const auto parentJob = [](const Selection& at) -> IQXJob* {
        Item* folder = at.kind == ikJob && at.item ? at.item->above() : nullptr;
        return folder && folder->node.kind == ikNestedJobs ? dynamic_cast<IQXJob*>(folder->above()->node.object)
                                                           : nullptr;
    };
    onObject(
        cmdDetach, [=](const Selection& at) { return at.mayChange() && parentJob(at); },
        [=](const Selection& at) { editing::detachJob(*at.session, *parentJob(at), *at.as<IQXJob>()); });
    onObject(
        cmdManageNestedJobs,
        [](const Selection& at) {
            return at.inProject() && isOneOf(at.kind, {ikJob, ikNestedJobs}) &&
                   at.session->getProject()->getJobs().getCount() > 1;
        },
        [](const Selection& at) { editing::manageNestedJobs(*at.session, *at.as<IQXJob>()); });
    onObject(
        cmdAppendProjectIntoJob, [](const Selection& at) { return at.mayChange() && at.kind == ikJob; },
        [](const Selection& at) { at.session->appendProject(at.as<IQXJob>()); });

    onObject(
        cmdAddInnerConstraint,
        [](const Selection& at) {
            if (!at.mayChange() || !at.owner) return false;
            const bool ofStruct = isOneOf(at.kind, {ikJob, ikResource, ikQuantity, ikDiscrete});
            const bool ofClass = isClass(at.kind) || at.kind == ikConstraintClass;
            if (!ofStruct && !ofClass && at.kind != ikInnerConstraints) return false;
            return at.as<IQXStruct>() || !at.owner->isPredefined();
        },
        [](const Selection& at) { editing::addConstraint(*at.session, *at.as<IQXCompound>()); });
    onObject(
        cmdAddSlot,
        [](const Selection& at) {
            return at.mayChange() && (isClass(at.kind) || at.kind == ikSlots) && !at.owner->isPredefined();
        },
        [](const Selection& at) { editing::addSlot(*at.session, *at.as<IQXClass>()); });
    onObject(
        cmdAddParameter,
        [](const Selection& at) {
            return at.mayChange() && isOneOf(at.kind, {ikConstraintClass, ikParameters}) && !at.owner->isPredefined();
        },
        [](const Selection& at) { editing::addParameter(*at.session, *at.as<IQXStatementClass>()); });
    onObject(
        cmdAddGoal,
        [](const Selection& at) {
            return at.mayChange() && isOneOf(at.kind, {ikProfile, ikActiveProfile});
        },
        [](const Selection& at) { editing::addGoal(*at.session, *at.as<IQXProfile>()); });
    onObject(
        cmdSetActiveProfile, [](const Selection& at) { return at.mayChange() && at.kind == ikProfile; },
        [](const Selection& at) { editing::setActiveProfile(*at.session, *at.as<IQXProfile>()); });

    onObject(
        cmdDelete,
        [](const Selection& at) {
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
            const auto* statement = at.kind == ikConstraint ? at.as<IQXStatement>() : nullptr;
            return at.mayChange() && statement && statement->getBaseClass().getType() == stFreeHand &&
                   !statement->isParsed();
        },
        [](const Selection& at) {
            dstring text;
            auto* statement = at.as<IQXStatement>();
            if (!statement->setModel(statement->getModel(text, true), true)) showRefusal();
        });
    onObject(
        cmdValue,
        [](const Selection& at) {
            if (at.kind == ikSolutionVariable) return true;
            if (at.kind == ikVariable) return !at.object->isPredefined();
            const auto* parameter = at.kind == ikParameter ? at.as<IQXParameter>() : nullptr;
            return parameter && !parameter->isPredefined() && parameter->getType() == ptValue;
        },
        [](const Selection& at) {
            if (auto* parameter = at.as<IQXParameter>()) editing::editParameterValue(*at.session, *parameter);
            if (auto* variable = at.as<IQXVariable>()) editing::editVariableValue(*at.session, *variable, at.solution);
        });
    onObject(
        cmdIntake, [](const Selection& at) { return at.mayChange() && at.kind == ikQuantity; },
        [](const Selection& at) { editing::editIntake(*at.session, *at.as<IQXQuantity>()); });

    onObject(
        cmdDescription,
        [](const Selection& at) { return at.kind == ikProject || dynamic_cast<IQXComponent*>(at.object); },
        [](const Selection& at) {
            const bool isInSolution = at.solution && at.object != at.solution;
            if (at.kind == ikProject)
                at.session->openDescription(at.session->getProject()->getMainJob());
            else
                at.session->openDescription(*at.object, isInSolution || at.object->isPredefined());
        });
    onObject(
        cmdProperties,
        [](const Selection& at) {
            if (isUsage(at.kind) || isClass(at.kind) || at.kind == ikProject) return true;
            if (at.kind == ikConstraintClass) return !at.object->isPredefined();
            return isOneOf(at.kind, {ikJob, ikConstraint, ikGoal, ikResource, ikVariable, ikPool, ikSolutionJob,
                                     ikSolutionResource, ikSolutionMainJob, ikQuantity, ikSolutionQuantity, ikProfile,
                                     ikActiveProfile, ikParameter, ikDiscrete, ikSolutionDiscrete});
        },
        [](const Selection& at) {
            const bool fromResourceSide = at.item->above() && at.item->above()->node.kind == ikAssignments;
            editing::editProperties(*at.session,
                                    at.kind == ikProject ? &at.session->getProject()->getMainJob() : at.object,
                                    at.solution, fromResourceSide);
        });
    onObject(
        cmdSave, [](const Selection& at) { return at.isIdle && at.session->IsModified(); },
        [](const Selection& at) { at.session->saveProject(false); });
}

void QXUITree::addSolutionCommands() {
    const auto isSolution = [](const Selection& at) { return at.kind == ikSolution; };
    const auto isIdleSolution = [](const Selection& at) { return at.kind == ikSolution && at.isIdle; };
    onObject(
        cmdJobPERT,
        [](const Selection& at) {
            const auto* job = isOneOf(at.kind, {ikJob, ikSolutionJob}) ? at.as<IQXJob>() : nullptr;
            return at.kind == ikSolution || (job && job->getJobs().getCount() > 0);
        },
        [](const Selection& at) { at.session->openPERT(at.solution, at.as<IQXJob>()); });
    onObject(cmdOpenSolution, isSolution, [](const Selection& at) { at.session->openMultiview(at.solution); });
    onObject(cmdConfirmSolution, isIdleSolution, [](const Selection& at) { at.session->chooseSolution(*at.solution); });
    onObject(cmdMakeProject, isIdleSolution,
             [](const Selection& at) { at.session->openSolutionAsProject(*at.solution); });
}
