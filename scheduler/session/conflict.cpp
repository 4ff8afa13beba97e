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

bool hasOwnValues(const IQXStruct& item) {
    for (const IQXSlot& slot : item.getSlots())
        if (slot.getValue() != slot.getBaseSlot().getValue()) return true;
    return false;
}

class Conflict {
public:
    Conflict(TQXSession& session, bool exact)
        : session_(session), exact_(exact), deadline_(patience, session.getAbortProc()) {}

    Objects find() {
        const IQXProject& project = session_.getProject();
        forEachStruct(project, [this](const IQXStruct& item) {
            if (!dynamic_cast<const IQXJob*>(&item) || hasOwnValues(item)) suspects_.push_back(&item);
        });
        for (const IQXResourcePool& pool : project.getResourcePools()) suspects_.push_back(&pool);
        forEachConstrained(project, [this](const IQXCompound& compound) {
            for (const IQXStatement& statement : compound.getStatements()) suspects_.push_back(&statement);
        });
        smallest_ = suspects_;
        searches_ = !isContradictory(suspects_); // otherwise narrowing the values shows it, which is faster
        Objects kept;
        Objects found = blame(kept, true, suspects_);
        if (!std::exchange(searches_, true)) found = blame(kept, true, found); // a search may need fewer to show it
        if (!isOver_) return found;
        const auto isOther = [this](const IQXObject* suspect) {
            return std::find(smallest_.begin(), smallest_.end(), suspect) == smallest_.end();
        };
        std::erase_if(suspects_, isOther); // keeps their order
        return suspects_;
    }

private:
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
        EngineModel::Objects without(suspects_.begin(), suspects_.end());
        for (const IQXObject* object : kept) without.erase(object);
        EngineModel model(session_, std::move(without));
        const TQXOutcome::End end = model.calculate(exact_).end;
        if (end != TQXOutcome::End::Done || !searches_) return end == TQXOutcome::End::Contradictory;
        Deadline soon(searchPatience, &deadline_); // what isn't refuted by then may hold
        model.setAbortProc(&soon);
        const SolutionState state = model.skipToNextSolution();
        return state == ssNone || state == ssNoResult;
    }

    TQXSession& session_;
    const bool exact_;
    Deadline deadline_;
    Objects suspects_;
    Objects smallest_; // that can't hold together, so far
    bool searches_ = false;
    bool isOver_ = false;
};

} // namespace

std::vector<const IQXObject*> TQXSession::findConflict(bool exact) { return Conflict(*this, exact).find(); }
