/*
 * Calculates the project of a session and stores what comes out as solutions in that project. An
 * EngineModel built from the session first narrows the values; if that ends well, the ranges left
 * are stored as a refined solution, and findSolutions goes on to search for schedules. How it
 * ended stays in the session's outcome, which also gives the result of both calls. A solution can
 * then be written back into the project, or into a copy of it in a new session.
 */
#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/model/TQXAutoUpdate.h"
#include "scheduler/session/EngineModel.h"
#include "scheduler/session/TQXProvider.h"
#include "scheduler/session/TQXSession.h"

#include <chrono>

namespace {

// Interrupts a search that takes its time, once it has a schedule to show; the search goes on as if nothing had been.
class Interruption : public TQXAbortProc {
public:
    Interruption(const EngineModel& model, TQXAbortProc* other, bool isAwaited)
        : isAwaited(isAwaited), model_(model), other_(other) {}

    bool isAbortRequested() override {
        // The window's wish counts at any time, the preview's under three conditions. With a first
        // schedule after 200 ms the search is interrupted at the first check past 500 ms; with one
        // after 800 ms, at the next check.
        return isStopped() || (isAwaited && model_.hasBestSoFar() && Clock::now() > time_);
    }
    bool isStopped() const { return other_ && other_->isAbortRequested(); }

    // Cleared by the first answer or the preview, whichever comes first, so that a search is
    // interrupted for a preview once at most.
    bool isAwaited;

private:
    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::milliseconds patience{500};

    const EngineModel& model_;
    TQXAbortProc* const other_; // of the window
    // Patience counts from construction, by a clock that doesn't jump when the system time is set.
    const Clock::time_point time_ = Clock::now() + patience;
};

} // namespace

// A window learns of a solution when it is complete.
IQXSolution& TQXSession::storeSolution(EngineModel& model, bool refined, const char* name) {
    const HeldNotifications held(*this);
    IQXSolution& solution = project->createSolution(refined);
    if (name) solution.setName(name);
    model.read(solution);
    sendNotification(&solution, atChange, nullptr);
    return solution;
}

bool TQXSession::calculate() {
    const TQXAutoUpdate update(*project);
    project->initSolutions();
    nameCounters[otSolution] = 1;
    EngineModel model(*this);
    outcome = model.calculate(false);
    // A contradictory or stopped calculation leaves no solution behind.
    if (outcome.end == TQXOutcome::End::Done) storeSolution(model, true);
    return bool(outcome);
}

bool TQXSession::findSolutions(bool exact) {
    const TQXAutoUpdate update(*project);
    project->initSolutions();
    nameCounters[otSolution] = 1;
    EngineModel model(*this);
    outcome = model.calculate(exact);
    if (outcome.end == TQXOutcome::End::Done) {
        storeSolution(model, true);
        // Narrowing without a contradiction doesn't prove that a schedule exists, so the search
        // may still turn the end into Contradictory.
        outcome.end = findSchedules(model);
    }
    return bool(outcome);
}

TQXOutcome::End TQXSession::findSchedules(EngineModel& model) {
    using End = TQXOutcome::End;
    Interruption interruption(model, getAbortProc(), previews);
    // The model now refers to a local object: no search may run on it once this function has
    // returned.
    model.setAbortProc(&interruption);
    const IQXProfile* profile = project->getActiveProfile();
    const int most = profile ? profile->getMaxSolutions() : 1;
    for (int found = 0;;) {
        switch (model.skipToNextSolution()) {
        case ssFound:
            interruption.isAwaited = false;
            model.takeCurrent();
            storeSolution(model, false);
            // Tested for equality after counting: a limit of 3 ends with the third schedule, while
            // 0 is never met, so the search goes on until another case ends it.
            if (++found == most) return End::Done;
            break;
        case ssNone:
            // An exhausted search is a success if it gave anything before.
            return found > 0 ? End::Done : End::Contradictory;
        case ssAborted:
            // Tells the two reasons for an abort apart. If the window asked for it, or no schedule
            // can be taken, this is a real stop.
            if (interruption.isAwaited && !interruption.isStopped() && model.takeBestSoFar()) {
                outcome.preview = storeSolution(model, false, "Preview").getID();
                nameCounters[otSolution] = 1; // the answers are counted on their own
                interruption.isAwaited = false;
                // Leaves the switch alone; the loop then asks the same model for its next
                // solution.
                break;
            }
            // The best schedule met on the way to the first answer is worth keeping.
            if (found == 0 && model.takeBestSoFar()) storeSolution(model, false);
            return End::Stopped;
        case ssNotStarted:
            // Nothing was searched, so nothing is proved either way.
            return End::Undecided;
        case ssNoResult:
            return End::Contradictory;
        }
    }
}

// The new usage gets the identifier of the recorded one and refers to the same resources, not to
// copies of them.
static void copyUsage(const IQXResourceUsage& from, IQXResourceUsage& to) {
    to.setID(from.getID());
    for (const IQXProperty& property : from.getProperties()) to.addProperty(property.getName(), property.getValue());
    if (!from.getName().isEmpty()) to.setName(from.getName());
    to.setDescr(from.getDescr());
    to.setExclusive(from.isExclusive());
    to.setQuantity(from.getQuantity());
    to.setArbitrary(from.isArbitrary());
    // A usage needs either a pool or a single resource, and setResource is overloaded for the two.
    // For null both casts fail and nothing is set.
    auto* target = const_cast<IQXComponent*>(from.getResource());
    if (auto* pool = dynamic_cast<IQXResourcePool*>(target)) to.setResource(pool);
    if (auto* resource = dynamic_cast<IQXResource*>(target)) to.setResource(resource);
    to.setPower(const_cast<IQXClassSlot*>(from.getPower()));
    to.setVolume(const_cast<IQXVariable*>(from.getVolume()));
    for (const IQXResource& chosen : from.getResources()) to.attachResource(const_cast<IQXResource&>(chosen));
}

// Makes a solution the content of the project: values first, then the resource usages of the jobs,
// which are replaced as a whole.
void TQXSession::chooseSolution(IQXSolution& solution) {
    const TQXAutoUpdate update(*project);
    for (IQXSolutionValue& value : solution.getObjects()) {
        IQXObject* object = value.getObject();
        if (auto* variable = dynamic_cast<IQXVariable*>(object)) {
            variable->setValue(value.getValue());
        } else if (auto* discrete = dynamic_cast<IQXDiscreteUsage*>(object)) {
            // Usages of another type have no single value to take over.
            if (discrete->getType() == dutValue) discrete->setConsumptionValue(value.getValue());
        } else if (auto* quantity = dynamic_cast<IQXQuantityUsage*>(object)) {
            if (quantity->getType() == qutValue) quantity->setConsumptionValue(value.getValue());
        }
    }
    for (IQXSolutionUsage& record : solution.getUsages()) {
        IQXJob* job = record.getJob();
        if (!job) continue;
        // Backwards, as destroying a usage shortens the list being walked.
        for (int i = job->getResources().getCount(); i-- > 0;)
            project->destroyResourceUsage(*job->getResources().getAt(i));
        for (const IQXResourceUsage& usage : record.getUsages()) {
            IQXResourceUsage& made = project->createResourceUsage();
            copyUsage(usage, made);
            job->attachResource(made);
        }
    }
    // Has to come last: the solution read above is among those cleared here, so the caller's
    // reference is of no use afterwards.
    project->initSolutions();
}

IQXSession& TQXSession::createSolution(const IQXSolution& solution) {
    auto& copy = dynamic_cast<TQXSession&>(provider.createSession());
    copy.setName(name);
    copy.calculateDiscreteRanges(isCalculatedDiscreteRanges());
    copy.calculatePoolRanges(isCalculatedPoolRanges());
    copy.calculateResourceRanges(isCalculatedResourceRanges());
    copy.copyProject(*project, project->getSolutions().find(solution.getID())); // others may be many
    // Looked up again by identifier, because the copy has objects of its own. The choice changes
    // the copy and leaves this project as it is.
    if (IQXSolution* chosen = copy.getProject().getSolutions().find(solution.getID())) copy.chooseSolution(*chosen);
    return copy;
}
