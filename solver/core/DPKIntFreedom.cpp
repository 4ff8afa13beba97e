/*
 * Works out what may give way in a cluster while everything else stays. DPKIntChanges gathers
 * changing unknowns as a closure over the equations that link them. DPKIntFreedom marks members as
 * free and counts along the constraints with a free end, the figure by which a caller judges
 * whether freezing pays. Grow lets the two feed each other: a free member makes unknowns change,
 * and a changing unknown frees the members its constraints tie.
 */
#include "solver/core/DPKIntFreedom.h"

#include <algorithm>
#include <queue>

// --- unknowns --------------------------------------------------------------------------------------------------------

void DPKIntChanges::enter(const DPKIntVariable& variable) {
    // An active variable counts as known, so it neither enters nor passes a change on to the
    // equations behind it.
    if (!variable.IsActive() && known_.insert(&variable).second) all_.push_back(&variable);
}

void DPKIntChanges::Add(const DPKIntVariable& variable) {
    // The list is its own queue: enter appends while the loop runs, so it goes by index and by the
    // current size. A variable that was there before adds nothing, and the loop ends at once.
    std::size_t next = all_.size();
    for (enter(variable); next < all_.size(); ++next)
        for (const DPKIntEngConstraint* equation : all_[next]->EngConstraints())
            for (int i = 0; i < equation->VariableCount(); ++i) enter(*equation->Variable(i));
}

void DPKIntChanges::Add(const DPKIntGenericConstraint& constraint) {
    for (int i = 0; i < constraint.VariableCount(); ++i) Add(*constraint.Variable(i));
}

bool DPKIntChanges::Touch(const DPKIntGenericConstraint& constraint) const {
    if (all_.empty()) return false;
    for (int i = 0; i < constraint.VariableCount(); ++i)
        if (known_.contains(constraint.Variable(i))) return true;
    return false;
}

// --- members ---------------------------------------------------------------------------------------------------------

DPKIntFreedom::DPKIntFreedom(const DPKIntTies& ties, const DPKIntChanges& changes)
    : ties_(ties), changes_(changes), isFree_(ties.MemberCount()) {}

void DPKIntFreedom::free(int member) {
    if (isFree_[member]) return;
    // Has to come before the mark is set, or no constraint of this member would count. One between
    // members 3 and 5 adds 1 when 3 becomes free and 0 when 5 follows.
    for (const int tie : ties_.Of(member)) freeTieCount_ += !IsFree(ties_[tie]);
    isFree_[member] = true;
    freeMembers_.push_back(member);
}

void DPKIntFreedom::FreeAll() {
    for (const DPKIntTies::Tie& tie : ties_.All())
        if (tie.isViolated) free(tie.first), free(tie.second);
}

// Again and again the member with the most violated constraints that no free one touches yet; of equals the first.
void DPKIntFreedom::FreeCover() {
    const auto openCount = [this](int member) {
        const std::span<const int> own = ties_.Of(member);
        return static_cast<int>(std::count_if(
            own.begin(), own.end(), [this](int tie) { return ties_[tie].isViolated && !IsFree(ties_[tie]); }));
    };
    std::priority_queue<std::pair<int, int>> byCount; // the count, and the member negated; counts only fall
    for (int i = 0; i < ties_.MemberCount(); ++i)
        if (const int count = openCount(i); count > 0) byCount.push({count, -i});
    while (!byCount.empty()) {
        const auto [count, negated] = byCount.top();
        byCount.pop();
        // The stored count may be out of date. A member stored with 3 that now has 2 goes back
        // with 2, so others with 3 come before it.
        const int now = openCount(-negated);
        if (now == count)
            free(-negated);
        else if (now > 0)
            byCount.push({now, negated});
    }
}

// --- a neighbourhood -------------------------------------------------------------------------------------------------

void DPKIntFreedom::Grow(int most) {
    if (freeMembers_.empty()) {
        for (const DPKIntTies::Tie& tie : ties_.All())
            if (tie.isViolated) freeEnds(tie);
    } else {
        // A copy, since free appends to freeMembers_: the ring has to end at the members that were
        // free before this call.
        const std::vector<int> inner = freeMembers_;
        for (const int member : inner)
            for (const int tie : ties_.Of(member)) freeEnds(ties_[tie]);
    }
    while (freeTieCount_ <= most) {
        // Both positions outlast the call, so a later ring follows only what is new. Once the
        // count exceeds `most`, the rest stays unfollowed and the choice is incomplete.
        if (followedMembers_ < freeMembers_.size())
            follow(freeMembers_[followedMembers_++]);
        else if (followedUnknowns_ < changes_.All().size())
            follow(*changes_.All()[followedUnknowns_++]);
        else
            return;
    }
}

void DPKIntFreedom::freeEnds(const DPKIntTies::Tie& tie) {
    for (const int end : {tie.first, tie.second})
        if (end != ties_.Frame()) free(end);
}

void DPKIntFreedom::follow(int freeMember) {
    for (const int index : ties_.Of(freeMember)) {
        const DPKIntTies::Tie& tie = ties_[index];
        if (tie.constraint->IsInner()) freeEnds(tie); // an axis doesn't turn about a centre that stays
        changes_.Add(*tie.constraint);
    }
}

void DPKIntFreedom::follow(const DPKIntVariable& changing) {
    // A constraint with one free end can give way there, so its other end isn't freed on this
    // account.
    for (const DPKIntConstraint* constraint : changing.Constraints())
        if (const int tie = ties_.IndexOf(*constraint); tie >= 0 && !IsFree(ties_[tie])) freeEnds(ties_[tie]);
}
