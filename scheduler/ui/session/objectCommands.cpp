/*
 * Keeps one table of commands, each with the state of the session it needs, a test of the selected
 * object and the action itself, and enters the table into a window. Both when a command's state is
 * asked for and when it is run, the window's finder is asked again for the object, and the same
 * test decides. The actions rely on this: they use the results of casts without a check, because
 * the test of the same entry has already found them not to be null. Changes go through the editing
 * functions or the session, and nothing is remembered here between calls.
 */
#include "scheduler/ui/session/objectCommands.h"

#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/usages.h"
#include "scheduler/ui/session/editing.h"

namespace {

using At = const SelectedObject&;

// When a command is offered: most change the project, which a search or the window of a schedule forbids.
enum class When { MayChange, InProject, Always };

// The functions are plain pointers, so an entry can't capture anything and gets what it needs from
// its argument. Call run only after fits has said yes to the same object.
struct ObjectCommand {
    int command;
    When when;
    bool (*fits)(At);
    void (*run)(At);
};

// Other than the main job, which is the project itself.
IQXJob* ownJob(At at) {
    auto* job = at.as<IQXJob>();
    return job && !job->isMainJob() ? job : nullptr;
}

// Who can use up a quantity: a resource, a discrete or a job other than the main one. For anything
// else ownJob gives null.
IQXStruct* consumer(At at) {
    if (at.as<IQXResource>() || at.as<IQXDiscrete>()) return at.as<IQXStruct>();
    return ownJob(at);
}

// The main job is a struct as well, so jobs have to be asked about first; otherwise the project
// itself could be deleted as one.
bool isOwnStruct(At at) { return at.as<IQXJob>() ? ownJob(at) != nullptr : at.as<IQXStruct>() != nullptr; }
bool isUsage(At at) { return at.as<IQXResourceUsage>() || at.as<IQXQuantityUsage>() || at.as<IQXDiscreteUsage>(); }

// For a usage of a pool the resource that the solution chose comes first. Without a choice, as in
// the project's own values, it is what the usage names. The result is null for an object that is
// no usage, and the test of the properties command rests on that.
IQXObject* usedBy(At at) {
    if (auto* usage = at.as<IQXResourceUsage>())
        return usage->getType() == rutPool && at.chosen ? at.chosen : usage->getResource();
    if (auto* usage = at.as<IQXQuantityUsage>()) return usage->getQuantity();
    auto* usage = at.as<IQXDiscreteUsage>();
    return usage ? usage->getDiscrete() : nullptr;
}

// A quantity usage gives null here, because its consumer need not be a job; consumerOf covers it.
IQXJob* jobOf(At at) {
    if (auto* usage = at.as<IQXResourceUsage>()) return usage->getJob();
    auto* usage = at.as<IQXDiscreteUsage>();
    return usage ? usage->getJob() : nullptr;
}

IQXStruct* consumerOf(At at) {
    auto* usage = at.as<IQXQuantityUsage>();
    return usage ? usage->getStruct() : nullptr;
}

// Whether somebody is left who doesn't use it yet. A job that does has one of its usages, so there are seldom many jobs
// to look at.
bool canInvolve(At at) {
    const IQXProject& project = *at.session.getProject();
    const auto anyJob = [&](auto isFree) {
        for (const IQXJob& job : project.getJobs())
            if (isFree(job)) return true;
        return false;
    };
    // One job that isn't attached yet is enough, and the search stops there. A project without
    // jobs has nobody to involve, so the command is off.
    if (const auto* resource = at.as<IQXResource>())
        return anyJob([&](const IQXJob& job) { return !job.isAttached(*resource); });
    if (const auto* discrete = at.as<IQXDiscrete>())
        return anyJob([&](const IQXJob& job) { return !isDiscreteUsedByJob(*discrete, job, nullptr); });
    // For a quantity it is enough that some possible consumer exists. Unlike above, nobody checks
    // whether they use it already.
    return at.as<IQXQuantity>() &&
           project.getJobs().getCount() + project.getResources().getCount() + project.getDiscretes().getCount() > 0;
}

// The consumer is passed as null, since only the thing to be used is known here. At most one of
// the casts is expected to fit.
void involve(At at) {
    if (auto* resource = at.as<IQXResource>()) editing::addResourceUsage(at.session, nullptr, resource);
    if (auto* discrete = at.as<IQXDiscrete>()) editing::addDiscreteUsage(at.session, nullptr, discrete);
    if (auto* quantity = at.as<IQXQuantity>()) editing::addQuantityUsage(at.session, nullptr, quantity);
}

// Commands point to their entries for as long as the window lives, which works because the table
// has static storage.
const ObjectCommand commands[] = {
    {cmdAssignResource, When::MayChange,
     [](At at) {
         // Pools count as well: with no resources and one pool the sum is 1, and the command is
         // offered.
         const IQXProject& project = *at.session.getProject();
         return ownJob(at) && project.getResources().getCount() + project.getResourcePools().getCount() > 0;
     },
     [](At at) { editing::addResourceUsage(at.session, ownJob(at)); }},
    {cmdAssignDiscrete, When::MayChange,
     [](At at) { return ownJob(at) && at.session.getProject()->getDiscretes().getCount() > 0; },
     [](At at) { editing::addDiscreteUsage(at.session, ownJob(at)); }},
    {cmdConsumeResource, When::MayChange,
     [](At at) { return consumer(at) && at.session.getProject()->getQuantities().getCount() > 0; },
     [](At at) { editing::addQuantityUsage(at.session, consumer(at)); }},
    {cmdInvolve, When::MayChange, canInvolve, involve},
    {cmdIntake, When::MayChange, [](At at) { return at.as<IQXQuantity>() != nullptr; },
     [](At at) { editing::editIntake(at.session, *at.as<IQXQuantity>()); }},
    {cmdDismiss, When::MayChange, isUsage, [](At at) { editing::destroyObject(at.session, at.object); }},

    {cmdManageNestedJobs, When::InProject,
     [](At at) { return ownJob(at) && at.session.getProject()->getJobs().getCount() > 1; },
     [](At at) { editing::manageNestedJobs(at.session, *ownJob(at)); }},
    {cmdAppendProjectIntoJob, When::MayChange, [](At at) { return at.as<IQXJob>() != nullptr; },
     [](At at) { at.session.appendProject(at.as<IQXJob>()); }},
    {cmdAddInnerConstraint, When::MayChange,
     [](At at) {
         // Predefined classes take no constraints of the user. The main job is neither an own
         // struct nor a class, so it fails both tests.
         const bool isOwnClass = (at.as<IQXClass>() || at.as<IQXStatementClass>()) && !at.object.isPredefined();
         return isOwnStruct(at) || isOwnClass;
     },
     [](At at) { editing::addConstraint(at.session, *at.as<IQXCompound>()); }},

    {cmdJobProperties, When::Always, [](At at) { return jobOf(at) != nullptr; },
     [](At at) { editing::editProperties(at.session, jobOf(at), at.solution); }},
    {cmdConsumerProperties, When::Always, [](At at) { return consumerOf(at) != nullptr; },
     [](At at) { editing::editProperties(at.session, consumerOf(at), at.solution); }},
    {cmdResourceProperties, When::Always, [](At at) { return usedBy(at) != nullptr; },
     [](At at) { editing::editProperties(at.session, usedBy(at), at.solution); }},
    {cmdDescription, When::Always, [](At at) { return at.as<IQXComponent>() != nullptr; },
     [](At at) { at.session.openDescription(at.object, at.solution != nullptr); }},

    {cmdJobPERT, When::Always,
     [](At at) {
         const auto* job = at.as<IQXJob>();
         // A job without nested jobs has no chart to show, while a solution has one whatever it
         // contains.
         return at.as<IQXSolution>() || (job && job->getJobs().getCount() > 0);
     },
     [](At at) { at.session.openPERT(at.solution, at.as<IQXJob>()); }},
    {cmdDelete, When::MayChange, [](At at) { return isOwnStruct(at) || at.as<IQXResourcePool>(); },
     [](At at) { editing::destroyObject(at.session, at.object); }},
};

// Puts the general conditions before the entry's own test, which may therefore use the project
// without checking for null.
bool isOffered(const ObjectCommand& command, const std::optional<SelectedObject>& at) {
    if (!at || !at->session.getProject()) return false;
    // In a window that shows a solution only the entries marked Always remain. A search is milder
    // and takes away only MayChange, so managing nested jobs stays available during a search, but
    // not in a schedule.
    if (at->solution && command.when != When::Always) return false;
    if (at->session.isSearching() && command.when == When::MayChange) return false;
    return command.fits(*at);
}

} // namespace

void addObjectCommands(desktop::CommandTarget& window, const FindSelected& find) {
    // The finder is copied into both functions, because the caller's own may be gone when they are
    // called. The entry is captured by reference into the table.
    for (const ObjectCommand& each : commands)
        window.OnCommand(
            each.command,
            [&each, find] {
                // The test is repeated here, since the selection may have changed or a search may
                // have begun after the state was last asked for.
                if (const auto at = find(each.command); isOffered(each, at)) each.run(*at);
            },
            [&each, find](desktop::CommandState& state) { state.Enable(isOffered(each, find(each.command))); });
}
