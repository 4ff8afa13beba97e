// What the tree does with the selected item.

#include "scheduler/ui/app/QXUIApp.h"
#include "scheduler/ui/app/QXUITree.h"
#include "scheduler/ui/app/commands.h"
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
        cmdAssignResource, [=](const Selection& at) { return isJobPlace(at) && at.session->hasResources(); },
        [](const Selection& at) { at.session->addResourceUsage(at.as<IQXJob>()); });
    onObject(
        cmdAssignDiscrete, [=](const Selection& at) { return isJobPlace(at) && at.session->hasDiscretes(); },
        [](const Selection& at) { at.session->addDiscreteUsage(at.as<IQXJob>()); });
    onObject(
        cmdConsumeResource,
        [](const Selection& at) {
            return at.mayChange() && isOneOf(at.kind, {ikJob, ikResource, ikDiscrete, ikUsages}) &&
                   at.as<IQXStruct>() && at.session->getProject()->getQuantities().getCount() > 0;
        },
        [](const Selection& at) { at.session->addQuantityUsage(at.as<IQXStruct>()); });
    onObject(
        cmdInvolve,
        [](const Selection& at) {
            if (!at.mayChange() || !isOneOf(at.kind, {ikResource, ikQuantity, ikDiscrete, ikAssignments})) return false;
            if (const auto* resource = at.as<IQXResource>()) return at.session->canAssignResource(*resource);
            if (const auto* discrete = at.as<IQXDiscrete>()) return at.session->canAssignDiscrete(*discrete);
            return at.as<IQXQuantity>() && at.session->hasConsumers();
        },
        [](const Selection& at) {
            if (auto* resource = at.as<IQXResource>()) at.session->addResourceUsage(nullptr, resource);
            if (auto* discrete = at.as<IQXDiscrete>()) at.session->addDiscreteUsage(nullptr, discrete);
            if (auto* quantity = at.as<IQXQuantity>()) at.session->addQuantityUsage(nullptr, quantity);
        });
    onObject(
        cmdDismiss, [](const Selection& at) { return at.mayChange() && isUsage(at.kind); },
        [](const Selection& at) { at.session->destroyObject(*at.object); });
    onObject(
        cmdJobProperties,
        [](const Selection& at) { return isUsage(at.kind) && !dynamic_cast<IQXQuantityUsage*>(at.object); },
        [](const Selection& at) { at.session->editUsageJobProperties(*at.object, at.solution); });
    onObject(
        cmdResourceProperties, [](const Selection& at) { return isUsage(at.kind); },
        [](const Selection& at) { at.session->editUsageResourceProperties(*at.object, at.context, at.solution); });
    onObject(
        cmdConsumerProperties,
        [](const Selection& at) { return isUsage(at.kind) && dynamic_cast<IQXQuantityUsage*>(at.object); },
        [](const Selection& at) { at.session->editConsumerProperties(*at.object, at.solution); });
    onObject(
        cmdExclude, [](const Selection& at) { return at.mayChange() && at.kind == ikPoolMember; },
        [](const Selection& at) {
            auto* pool = dynamic_cast<IQXResourcePool*>(at.item->above()->node.object);
            auto* resource = at.as<IQXResource>();
            if (pool && resource) at.session->detachResource(*pool, *resource);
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
        [=](const Selection& at) { at.session->detachJob(*parentJob(at), *at.as<IQXJob>()); });
    onObject(
        cmdManageNestedJobs,
        [](const Selection& at) {
            return at.inProject() && isOneOf(at.kind, {ikJob, ikNestedJobs}) && at.session->getJobCount() > 1;
        },
        [](const Selection& at) { at.session->manageNestedJobs(*at.as<IQXJob>()); });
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
        [](const Selection& at) { at.session->addConstraint(*at.as<IQXCompound>()); });
    onObject(
        cmdAddSlot,
        [](const Selection& at) {
            return at.mayChange() && (isClass(at.kind) || at.kind == ikSlots) && !at.owner->isPredefined();
        },
        [](const Selection& at) { at.session->addSlot(*at.as<IQXClass>()); });
    onObject(
        cmdAddParameter,
        [](const Selection& at) {
            return at.mayChange() && isOneOf(at.kind, {ikConstraintClass, ikParameters}) && !at.owner->isPredefined();
        },
        [](const Selection& at) { at.session->addParameter(*at.as<IQXStatementClass>()); });
    onObject(
        cmdAddGoal,
        [](const Selection& at) {
            return at.mayChange() && isOneOf(at.kind, {ikProfile, ikActiveProfile});
        },
        [](const Selection& at) { at.session->addGoal(*at.as<IQXProfile>()); });
    onObject(
        cmdSetActiveProfile, [](const Selection& at) { return at.mayChange() && at.kind == ikProfile; },
        [](const Selection& at) { at.session->setActiveProfile(*at.as<IQXProfile>()); });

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
        [](const Selection& at) { at.session->destroyObject(*at.object); });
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
            if (auto* parameter = at.as<IQXParameter>()) at.session->editParameterValue(*parameter);
            if (auto* variable = at.as<IQXVariable>()) at.session->editVariableValue(*variable, at.solution);
        });
    onObject(
        cmdIntake, [](const Selection& at) { return at.mayChange() && at.kind == ikQuantity; },
        [](const Selection& at) { at.session->editIntake(*at.as<IQXQuantity>()); });

    onObject(
        cmdDescription,
        [](const Selection& at) { return at.kind == ikProject || dynamic_cast<IQXComponent*>(at.object); },
        [](const Selection& at) {
            if (at.kind == ikProject)
                at.session->openDescription(at.session->getProject()->getMainJob());
            else
                at.session->openDescription(*at.object, at.solution || at.object->isPredefined());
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
            at.session->editProperties(at.kind == ikProject ? &at.session->getProject()->getMainJob() : at.object,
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
