// Refining values and searching for schedules, and what becomes of these.

#include "desktop/Application.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/MainFrame.h"
#include "desktop/View.h"
#include "scheduler/model/visit.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/common/usages.h"
#include "scheduler/ui/session/ProjectHost.h"
#include "scheduler/ui/session/QXUISession.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <tuple>

// With discrete resources the engine needs to know how far the plan can reach.
bool QXUISession::hasFinishEstimate() const {
    const IQXProject& project = *getProject();
    if (project.getDiscreteUsages().getCount() == 0) return true;
    // The finish may be a range, and only its upper bound has to be finite: 0 to infinity is
    // refused with a box, 0 to 200 passes.
    const IQXSlot* finish = project.getMainJob().getSlots().getAt(finishSlot);
    if (finish && !time_.isPlusInf(finish->getValue().asIInt().hi)) return true;
    showText(txFinishMissing, QStringLiteral("\nThat is the later time beside Finish in Project > Properties."));
    return false;
}

void QXUISession::startSearch(bool exact) {
    start(exact ? ProjectSearch::Work::Exact : ProjectSearch::Work::Subdefinite);
}
void QXUISession::refine() { start(ProjectSearch::Work::Refine); }
void QXUISession::stopSearch() {
    if (isSearching()) search_.stop();
}

// Shared path of refining and both kinds of search. Whatever can refuse comes before
// destroySolutions, so a refused start leaves the old solutions in place.
void QXUISession::start(ProjectSearch::Work work) {
    if (!session_ || !mayChange()) return;
    // Must precede hasFinishEstimate: a finish still being edited has to be in the project before
    // it is checked.
    tell(News::CommitEdits);
    if (!hasFinishEstimate()) return;
    // Windows may still show the old solutions, so these end on this thread.
    destroySolutions();
    desktop::Application::Get().GetMainFrame()->SetPrompt(); // it may tell what another project's search found
    search_.start(*session_, work);
    if (isSearching()) tell(News::Search);
}

void QXUISession::onSearchTick() {
    // The size is taken before the notifications are handled, as these can add solutions. Entry 0
    // holds the refined values and entry 1 the first schedule, which is revealed once, when the
    // count passes from below 2 to 2 or more. A tick that goes from 0 to 3 still shows entry 1.
    const std::size_t before = solutions_.size();
    session_->checkNotifications(handler_);
    host_.showProgress();
    // Behind the refined values, the first schedule comes into sight while the search goes on.
    if (before < 2 && solutions_.size() >= 2) host_.reveal(*solutions_[1]);
}

namespace {

// Constraints that the calculation had to do without, named as in the tips of the tree.
QString leftOutText(const std::vector<TQXOutcome::LeftOut>& leftOut, const IQXProject& project) {
    QStringList lines;
    for (const auto& [id, name, reason] : leftOut) {
        // The name from the outcome serves only when no owner in the project has a statement with
        // this id.
        QString shown = toQString(name);
        // The init-capture is needed because lambdas in C++17 can't capture a structured binding
        // itself.
        forEachConstrained(project, [&, &id = id](const IQXCompound& owner) {
            if (const IQXStatement* statement = owner.getStatements().find(id)) shown = formatStatement(*statement);
        });
        lines << shown + QStringLiteral("\n    ") + toQString(reason).trimmed();
    }
    return listText("These constraints can't be used and were left out:", lines);
}

bool hasOwnValue(const IQXSlot& slot) { return slot.getValue() != slot.getBaseSlot().getValue(); }

using Conflict = std::vector<const IQXObject*>;

// "Polish: nested in Finishing, Start 4, Duration 3": an object with the values that its class doesn't give it. A stock
// also has what is delivered and what is taken from it.
QString valuesText(const IQXStruct& item, const Conflict& conflict, IQXProject& project, const ProjectTime& time) {
    QStringList values;
    if (const auto* job = dynamic_cast<const IQXJob*>(&item))
        for (const IQXObject* other : conflict) {
            const auto* outer = dynamic_cast<const IQXJob*>(other);
            // Only enclosing jobs that belong to the conflict are named, and the main job is left
            // out even then.
            if (outer && !outer->isMainJob() && outer->isDirectSubjob(*job))
                values << QStringLiteral("nested in ") + nameOf(outer);
        }
    for (const IQXSlot& slot : item.getSlots())
        if (hasOwnValue(slot)) values << nameOf(&slot) + QLatin1Char(' ') + time.getValueText(slot, nullptr);
    if (const auto* stock = dynamic_cast<const IQXQuantity*>(&item)) {
        const auto amountText = [&](const TIValue& amount) {
            return QLatin1Char(' ') + toQString(amount.asString(vbBoth, time.getFormat()));
        };
        for (const IQXBreak& intake : stock->getBreaks())
            values << QStringLiteral("Intake") + amountText(intake.getAddition()) + QStringLiteral(" at ") +
                          time.timeIntervalText(intake.getTime(), vkTime, true);
        // Walks the usages in the whole project, whether or not their users are in the conflict,
        // since each of them draws on the stock.
        forEachQuantityUsage(*stock, project, [&](const IQXQuantityUsage& usage, ItemKind) {
            const IQXVariable* variable = usage.getConsumptionVariable();
            // The variable's name replaces the amount only if the type says so and a variable is
            // really set; otherwise the consumption value is shown.
            const bool isVariable = usage.getType() == qutVariable && variable;
            const bool isPerTime = usage.getConsumptionType() == ctPerTime;
            values << formatQuantityUsage(usage, true) +
                          (isVariable ? QLatin1Char(' ') + variableName(*variable)
                                      : amountText(usage.getConsumptionValue())) +
                          (isPerTime ? QStringLiteral(" per time unit") : QString());
        });
    }
    const QString separator = values.isEmpty() ? QString() : QStringLiteral(": ");
    return nameOf(&item) + separator + values.join(QStringLiteral(", "));
}

// Either start or finish is enough; a job with only a duration of its own isn't moved to the
// front.
bool hasDates(const IQXObject* object) {
    const auto* job = dynamic_cast<const IQXJob*>(object);
    return job && (hasOwnValue(*job->getSlots().getAt(startSlot)) || hasOwnValue(*job->getSlots().getAt(finishSlot)));
}

// Dates come first: not all is shown when many jobs stand in each other's way.
QString conflictText(Conflict conflict, IQXProject& project, const ProjectTime& time) {
    // Stable, so both groups keep their order within themselves. The conflict comes by value, so
    // the list in the outcome stays as it was.
    std::stable_partition(conflict.begin(), conflict.end(), hasDates);
    QStringList lines;
    for (const IQXObject* object : conflict) {
        if (const auto* statement = dynamic_cast<const IQXStatement*>(object))
            lines << formatStatement(*statement);
        else if (const auto* item = dynamic_cast<const IQXStruct*>(object))
            lines << valuesText(*item, conflict, project, time);
        else
            lines << nameOf(dynamic_cast<const IQXComponent*>(object));
    }
    return listText("These can't hold together, so one of them needs more room:", lines);
}

// For the status bar, after a search
QString resultOf(const ProjectSearch::Outcome& outcome, const QString& progress) {
    // Tested first: a search that found schedules reports them however it ended, even when it was
    // stopped.
    if (outcome.found > 0) return progress + QStringLiteral(". A double click in the tree opens a schedule");
    if (outcome.result.end == TQXOutcome::End::Undecided)
        return QStringLiteral("there is nothing to search for; Refine says all");
    return QStringLiteral("no schedule was found");
}

} // namespace

// Listeners and toolbars are brought up to date before any box opens, since a box holds up the
// rest of this method until it is answered.
void QXUISession::onSearchEnded(const ProjectSearch::Outcome& outcome) {
    using End = TQXOutcome::End;
    const auto& [end, reason, leftOut, preview] = outcome.result;
    const bool refined = outcome.work == ProjectSearch::Work::Refine;
    if (refined) search_.forgetProgress(); // it leaves no schedules to count
    // Goes out even while ignoring_ is set, and after forgetProgress, so that listeners see no
    // count left over from a refinement.
    tell(News::Search);
    if (ignoring_) return;
    desktop::Application::Get().GetMainFrame()->UpdateToolBars(); // behind a box they would still offer to stop
    dropPreview(preview);

    const QString omissions = leftOutText(leftOut, *getProject());
    if (end == End::Failed) {
        const QString title = QStringLiteral("The calculation of %1 ended early: ").arg(GetTitle());
        desktop::ShowBox(title + toQString(reason) + omissions, desktop::BoxIcon::Error);
        return;
    }
    if (!refined)
        desktop::Application::Get().GetMainFrame()->SetPrompt(GetTitle() + QStringLiteral(": ") +
                                                              resultOf(outcome, getProgressText()));
    // Nobody should look for what was found.
    if (!solutions_.empty()) host_.reveal(*solutions_.back());
    // Who stopped it knows, so there is no beep and no box; the prompt and the reveal above have
    // still happened.
    if (end == End::Stopped) return;
    QApplication::beep();
    // Tested before refined, as refining can end in a contradiction too and then needs the
    // conflict rather than the text for refined values.
    if (end == End::Contradictory) // who waited for a schedule shouldn't have to look for the reason
        showText(txContradictory, conflictText(outcome.conflict, *getProject(), time_) + omissions,
                 desktop::BoxIcon::Information);
    else if (refined)
        showText(txRefined, omissions, desktop::BoxIcon::Information);
    else if (!omissions.isEmpty())
        desktop::ShowBox(QStringLiteral("The search of %1 has ended.").arg(GetTitle()) + omissions);
}

// The order of creation is kept, and onSearchTick and onSearchEnded rely on it for the first
// schedule and the latest solution. Solutions made while no search runs enter the list but not the
// count.
void QXUISession::noteCreatedSolution(IQXSolution& solution) {
    solutions_.push_back(&solution);
    if (isSearching()) search_.countSolution();
}

// Neither the tree nor the status bar counts schedules that are gone.
void QXUISession::forgetSearch() {
    // The prompt is cleared only if there was progress to forget, so a message about something
    // else survives.
    if (search_.forgetProgress()) desktop::Application::Get().GetMainFrame()->SetPrompt();
}

// Solutions ---------------------------------------------------------------------------------------------------------

void QXUISession::destroySolutions() {
    if (!session_ || !mayChange()) return;
    const TQXAutoUpdate update(*getProject());
    forgetSearch();
    getProject()->initSolutions();
}

namespace {

// Whether a search may have made one value of the other.
bool canNarrowTo(const TIValue& own, const TIValue& found) {
    // Reals pass with a margin that grows with the found value: 1e-6 up to a size of 1, and 0.005
    // for 5000. Without it, rounding in the calculation would look like a change.
    constexpr double tolerance = 1e-6;
    // Holds when narrow lies inside wide. An own range of 2 to 6 can become 4; once somebody
    // changes it to 5 to 6 it can't, and the solution counts as outdated.
    const auto isWithin = [](auto wide, auto narrow, double by) {
        return narrow.lo >= wide.lo - by && narrow.hi <= wide.hi + by;
    };
    switch (own.getType()) {
    case TIValue::ttInt:
    case TIValue::ttIInt:
        return isWithin(own.asIInt(), found.asIInt(), 0);
    case TIValue::ttReal:
    case TIValue::ttIReal:
        return isWithin(own.asIReal(), found.asIReal(), tolerance * std::max(1.0, std::abs(found.asReal())));
    case TIValue::ttIBool:
        return own.asIBool() == ibUndefined || own.asIBool() == found.asIBool();
    default:
        return own == found;
    }
}

// What a job uses, and how.
auto usagesOf(const IQXObjectContainer<IQXResourceUsage>& usages) {
    // A set makes the comparison independent of the order of the usages. Resources, slots and
    // variables are compared by address, and the ID keeps two otherwise equal usages apart.
    std::set<std::tuple<TUid, const IQXComponent*, int, bool, bool, const IQXClassSlot*, const IQXVariable*>> all;
    for (const IQXResourceUsage& usage : usages)
        all.emplace(usage.getID(), usage.getResource(), usage.getQuantity(), usage.isExclusive(), usage.isArbitrary(),
                    usage.getPower(), usage.getVolume());
    return all;
}

// What somebody has changed since the solution was found, and who confirms it would lose.
QStringList changedSince(const IQXSolution& solution, const ProjectTime& time) {
    QStringList changes;
    const auto addUser = [&](const IQXComponent* user) { changes << QStringLiteral("what %1 uses").arg(nameOf(user)); };
    for (const IQXSolutionValue& value : solution.getObjects()) {
        const IQXObject* object = value.getObject();
        // Compares what the project says now with what the solution found, so merely widening a
        // range isn't a change.
        const auto isChanged = [&](const TIValue& own) { return !canNarrowTo(own, value.getValue()); };
        if (const auto* variable = dynamic_cast<const IQXVariable*>(object)) {
            if (isChanged(variable->getValue()))
                changes << variableName(*variable) + QLatin1Char(' ') + time.getValueText(*variable, nullptr);
        } else if (const auto* discrete = dynamic_cast<const IQXDiscreteUsage*>(object)) {
            if (discrete->getType() == dutValue && isChanged(discrete->getConsumptionValue()))
                addUser(discrete->getJob());
        } else if (const auto* quantity = dynamic_cast<const IQXQuantityUsage*>(object)) {
            if (quantity->getType() == qutValue && isChanged(quantity->getConsumptionValue()))
                addUser(quantity->getStruct());
        }
    }
    for (const IQXSolutionUsage& record : solution.getUsages())
        if (const IQXJob* job = record.getJob())
            if (usagesOf(job->getResources()) != usagesOf(record.getUsages())) addUser(job);
    // A job with several changed usages was added once for each of them.
    changes.removeDuplicates();
    return changes;
}

} // namespace

void QXUISession::chooseSolution(IQXSolution& solution) {
    if (!mayChange()) return;
    // Empty when nothing has changed; then the box is skipped and the solution confirmed at once.
    const QString lost = listText("Confirming it would undo:", changedSince(solution, time_));
    const QString question =
        QStringLiteral("%1 was found before the project was changed.%2\n\nConfirm it all the same?");
    // Both texts go in with one arg call, so a %2 within a solution's name isn't mistaken for the
    // place of the list.
    if (!lost.isEmpty() && desktop::ShowBox(question.arg(nameOf(&solution), lost), desktop::BoxIcon::Warning,
                                            desktop::BoxButtons::YesNo) != desktop::BoxAnswer::Yes)
        return;
    const desktop::WaitCursor waiting;
    forgetSearch();
    session_->chooseSolution(solution);
}

void QXUISession::openSolutionAsProject(IQXSolution& solution) {
    if (!mayChange()) return;
    const desktop::WaitCursor waiting;
    auto* made = static_cast<QXUISession*>(host_.getMultiviewTemplate().CreateNewDocument());
    IQXSession& session = session_->createSolution(solution);
    // A plan "House" with a solution "S1" becomes "House_S1". A refused name is reported but
    // doesn't stop the opening.
    const dstring name = getProject()->getMainJob().getName() + "_" + solution.getName();
    if (!session.getProject().getMainJob().setName(name)) showRefusal();
    session.getFormat() = session_->getFormat();
    // The mark and the calendar usage are set before adopt, and openMultiview comes last, when
    // name, format and time are in place.
    made->unplaced_ = true;
    made->time_.restoreUsage(time_.getUsage());
    made->adopt(session);
    made->SetModified();
    made->openMultiview();
}
