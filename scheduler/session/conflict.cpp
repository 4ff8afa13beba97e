// Why a project has no schedule.
//
// All its constraints and objects are suspects. Calculations with only some of them tell who is to blame, by halves, as
// in U. Junker's QuickXplain (AAAI 2004): with k to blame among n it takes some 2 k log(n / k) calculations.

#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/model/visit.h"
#include "scheduler/session/EngineModel.h"
#include "scheduler/session/TQXSession.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <unordered_map>
#include <utility>

namespace {

using Clock = std::chrono::steady_clock;
using Objects = std::vector<const IQXObject*>;

constexpr std::chrono::milliseconds patience{3000}, searchPatience{100};

class Deadline : public TQXAbortProc {
public:
    Deadline(std::chrono::milliseconds time, TQXAbortProc* other) : end_(Clock::now() + time), other_(other) {}
    bool isAbortRequested() override { return Clock::now() > end_ || (other_ && other_->isAbortRequested()); }

private:
    const Clock::time_point end_;
    TQXAbortProc* const other_;
};

// Jobs are to blame for what they say beside their classes, or for whom they need.
bool isSuspect(const IQXStruct& item) {
    const auto* job = dynamic_cast<const IQXJob*>(&item);
    if (!job || job->getResources().getCount() > 0 || job->getDiscretes().getCount() > 0) return true;
    for (const IQXSlot& slot : item.getSlots())
        if (slot.getValue() != slot.getBaseSlot().getValue()) return true;
    return false;
}

// A job of which nothing is known leaves room for everything. Calculations without such jobs are much shorter.
class NeededJobs {
public:
    NeededJobs(const IQXProject& project, int open) : open_(open) {
        for (const IQXJob& job : project.getJobs()) {
            for (const IQXJob& inner : job.getJobs()) {
                tied_.emplace(&inner, &job);
                if (job.isTightSubjobs()) tied_.emplace(&job, &inner); // which lasts as long as they do
            }
            if (isBusy(job)) busy_.push_back(&job);
        }
    }

    // Those that matter beside what is kept; nothing for all, as a text may be about any.
    std::optional<EngineModel::Objects> find(const Objects& kept) const {
        Objects open = busy_;
        for (const IQXObject* object : kept) {
            open.push_back(object);
            const auto* statement = dynamic_cast<const IQXStatement*>(object);
            if (!statement) continue;
            if (statement->getArgs().getCount() == 0) return {};
            for (const IQXArg& arg : statement->getArgs()) open.push_back(arg.getObject());
        }
        EngineModel::Objects needed;
        while (!open.empty()) {
            const IQXObject* object = open.back();
            open.pop_back();
            if (!needed.insert(object).second) continue;
            const auto [first, last] = tied_.equal_range(object);
            for (auto job = first; job != last; ++job) open.push_back(job->second);
        }
        return needed;
    }

private:
    // By what its class says, or by what it takes from a stock.
    bool isBusy(const IQXJob& job) const {
        const auto usual = [&](JobSlot slot) { return job.getSlots().getAt(slot)->getBaseSlot().getValue().asIInt(); };
        return usual(startSlot).lo > 0 || usual(startSlot).hi < open_ || usual(finishSlot).lo > 0 ||
               usual(finishSlot).hi < open_ || usual(durationSlot).lo > 0 || job.getQuantities().getCount() > 0;
    }

    const int open_;                                                   // the latest of times
    std::unordered_multimap<const IQXObject*, const IQXObject*> tied_; // from a job to those around and in it
    Objects busy_;
};

class Conflict {
public:
    Conflict(TQXSession& session, bool exact)
        : session_(session),
          exact_(exact),
          neededJobs_(session.getProject(), session.getIntInf()),
          deadline_(patience, session.getAbortProc()) {}

    Objects find() {
        findSuspects();
        smallest_ = told_;
        searches_ = !isContradictory(told_); // otherwise narrowing the values shows it, which is faster
        Objects kept;
        Objects found = blame(kept, true, dropStretches(sortByJobs()));
        if (!std::exchange(searches_, true)) found = blame(kept, true, found); // a search may need fewer to show it
        const EngineModel::Objects toBlame = isOver_ ? setOf(smallest_) : setOf(found);
        std::erase_if(told_, [&](const IQXObject* suspect) { return !toBlame.contains(suspect); });
        return told_;
    }

private:
    static EngineModel::Objects setOf(const Objects& objects) { return {objects.begin(), objects.end()}; }

    void findSuspects() {
        const IQXProject& project = session_.getProject();
        forEachStruct(project, [this](const IQXStruct& item) {
            if (isSuspect(item)) told_.push_back(&item);
        });
        for (const IQXResourcePool& pool : project.getResourcePools()) told_.push_back(&pool);
        forEachConstrained(project, [this](const IQXCompound& compound) {
            for (const IQXStatement& statement : compound.getStatements()) told_.push_back(&statement);
        });
        suspects_ = setOf(told_);
    }

    // As their jobs stand in the plan, after what all jobs share. Constraints stand beside the last of their jobs.
    Objects sortByJobs() const {
        std::unordered_map<const IQXObject*, int> places;
        for (const IQXJob& job : session_.getProject().getJobs()) places.emplace(&job, int(places.size()) + 1);
        for (const IQXObject* suspect : told_)
            if (const auto* statement = dynamic_cast<const IQXStatement*>(suspect))
                for (const IQXArg& arg : statement->getArgs())
                    places[suspect] = std::max(places[suspect], places[arg.getObject()]);
        Objects sorted = told_;
        std::stable_sort(sorted.begin(), sorted.end(),
                         [&](const IQXObject* a, const IQXObject* b) { return places[a] < places[b]; });
        return sorted;
    }

    // Mostly some jobs that stand together are to blame: long stretches beside them go at once, then ever shorter ones.
    Objects dropStretches(Objects left) {
        constexpr std::size_t shortest = 50;
        for (std::size_t length = left.size() / 2; length >= shortest; length /= 2)
            for (std::size_t end = left.size(); end > 0;) {
                const std::size_t begin = end - std::min(end, length);
                Objects others(left.begin(), left.begin() + std::ptrdiff_t(begin));
                others.insert(others.end(), left.begin() + std::ptrdiff_t(end), left.end());
                if (isContradictory(others)) left = std::move(others);
                end = begin;
            }
        return left;
    }

    // Those of the suspects that can't hold beside the ones that are kept anyhow. New ones may be to blame themselves.
    Objects blame(Objects& kept, bool hasNew, const Objects& suspects) {
        if (suspects.empty() || (hasNew && isContradictory(kept))) return {};
        if (suspects.size() == 1) return suspects;
        const auto middle = suspects.begin() + std::ptrdiff_t(suspects.size() / 2);
        const Objects first(suspects.begin(), middle), second(middle, suspects.end());
        const auto blameBeside = [&](const Objects& added, const Objects& others) {
            const std::size_t before = kept.size();
            kept.insert(kept.end(), added.begin(), added.end());
            Objects found = blame(kept, !added.empty(), others);
            kept.resize(before);
            return found;
        };
        const Objects ofSecond = blameBeside(first, second);
        Objects found = blameBeside(ofSecond, first);
        found.insert(found.end(), ofSecond.begin(), ofSecond.end());
        return found;
    }

    bool isContradictory(const Objects& kept) {
        isOver_ = isOver_ || deadline_.isAbortRequested();
        if (isOver_) return true; // the sooner it ends
        if (!refute(kept)) return false;
        if (kept.size() < smallest_.size()) smallest_ = kept;
        return true;
    }

    bool refute(const Objects& kept) {
        EngineModel model(session_, {&suspects_, setOf(kept), neededJobs_.find(kept)});
        const TQXOutcome::End end = model.calculate(exact_).end;
        if (end != TQXOutcome::End::Done || !searches_) return end == TQXOutcome::End::Contradictory;
        Deadline soon(searchPatience, &deadline_); // what isn't refuted by then may hold
        model.setAbortProc(&soon);
        const SolutionState state = model.skipToNextSolution();
        return state == ssNone || state == ssNoResult;
    }

    TQXSession& session_;
    const bool exact_;
    const NeededJobs neededJobs_;
    Deadline deadline_;
    Objects told_; // the suspects as they are told, and at last those to blame
    EngineModel::Objects suspects_;
    Objects smallest_; // that can't hold together, so far
    bool searches_ = false;
    bool isOver_ = false;
};

} // namespace

std::vector<const IQXObject*> TQXSession::findConflict(bool exact) { return Conflict(*this, exact).find(); }
