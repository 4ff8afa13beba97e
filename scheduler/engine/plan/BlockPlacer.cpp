/*
 * Places the blocks of a plan one by one, each as early as links, people, crews, stocks and open
 * holds allow. A run begins with GoForward or GoBackward, then Clear, then Place for each block.
 * Place lets FirstFit look for a time and ChoosePeople for the people until both agree, and only
 * then does Take book everything. Going backward uses the same code on mirrored time, where a
 * start is the distance from the end of the plan back to the block's start. That run takes over
 * the teams and stretches of the forward run, which therefore has to come first.
 */
#include "scheduler/engine/plan/BlockPlacer.h"

#include <algorithm>
#include <limits>

namespace {

// Moving a block by the shift of a delayed stay can end a little below `never`, so everything from
// half of it on counts as no time at all.
constexpr ProjectPlan::Time tooLate = ProjectPlan::never / 2;

} // namespace

void BlockPlacer::GoForward(Preference preference, const std::vector<int>& choices) {
    backward_ = false;
    // Who did the work in an earlier plan: FollowsTeam and Rate prefer the same people again.
    // Empty leaves the choice open.
    before_ = choices;
    now_.preference = preference;
    teams_.assign(plan_.blocks.size(), -1);
}

void BlockPlacer::GoBackward(std::vector<Time> latest, Time end) {
    backward_ = true;
    end_ = end;
    latest_ = std::move(latest);
}

void BlockPlacer::NoteOwnStarts(const std::vector<int>& order, const std::vector<Time>& starts) {
    ownStarts_.resize(plan_.people.size());
    for (std::vector<Time>& own : ownStarts_) own.clear();
    // Collects for each person the starts of the work that only they can do. Take counts through
    // this list with nextOwn, so the order given here should be the one in which the blocks are
    // placed.
    for (const int b : order)
        for (const ProjectPlan::PeopleUse& use : plan_.blocks[b].people)
            if (use.firstChoice < 0) ownStarts_[plan_.groups[use.group][0]].push_back(starts[b] + use.delay);
}

void BlockPlacer::Clear() {
    now_.starts.assign(plan_.blocks.size(), ProjectPlan::never);
    now_.choices.assign(plan_.choices.size(), 0);
    // Going backward needs the stretches of blocks that aren't placed yet, so they survive from
    // the forward run.
    if (!backward_) now_.stretches.assign(plan_.blocks.size(), 0);
    std::vector<Person>& people = people_.Reset(plan_.people.size());
    for (std::size_t i = 0; i < people.size(); ++i) {
        people[i].alone.Clear();
        people[i].sharing.Clear();
        people[i].ownWork = plan_.people[i].ownWork;
        people[i].nextOwn = 0;
    }
    std::vector<CrewTimes>& crews = crews_.Reset(plan_.crews.size());
    for (std::size_t i = 0; i < crews.size(); ++i) crews[i].Reset(plan_.crews[i]);
    std::vector<StockLevels>& stocks = stocks_.Reset(plan_.stocks.size());
    for (std::size_t i = 0; i < stocks.size(); ++i) stocks[i].Reset(plan_.stocks[i]);
    held_.Reset(0);
    held_.Reset(plan_.holds.size());
}

void BlockPlacer::NoteChanges(bool notes) {
    people_.Note(notes);
    crews_.Note(notes);
    stocks_.Note(notes);
    held_.Note(notes);
}

void BlockPlacer::Unplace(std::span<const int> knot) {
    // The starts aren't noted like the four lists below, so the knot has to name the blocks to
    // forget. Choices and stretches stay until the blocks are placed again.
    for (const int b : knot) now_.starts[b] = ProjectPlan::never;
    people_.GoBack();
    crews_.GoBack();
    stocks_.GoBack();
    held_.GoBack();
}

bool BlockPlacer::Place(int b, Time earliest) {
    block_ = &plan_.blocks[b];
    earliest_ = earliest;
    work_ += 10 + 20 * long(block_->crews.size());
    if (!block_->teams.empty() && !backward_) ChooseTeam(b);
    // ChooseTeam tries several teams and leaves the last one in use, so the chosen one must be set
    // again.
    UseTeam(b, teams_[b]);
    Time start = EarliestStart(b);
    // Each step can only move the start later, and the loop ends when the people accept the time
    // unchanged. If that fails, nothing has been booked.
    for (Time before = -ProjectPlan::never; before != start;) {
        start = FirstFit(start);
        if (start >= tooLate) return false;
        before = start;
        start = ChoosePeople(start);
    }
    Take(b, start);
    return true;
}

void BlockPlacer::UseTeam(int b, int team) {
    teams_[b] = team;
    team_ = team < 0 ? nullptr : &plan_.blocks[b].teams[team];
    teamStay_ = {0, block_->length};
    stretch_ = team_ ? team_->stretch : 0;
    now_.stretches[b] = stretch_;
}

// The team that did it before, or the one that is done first.
void BlockPlacer::ChooseTeam(int b) {
    const std::vector<ProjectPlan::Team>& teams = block_->teams;
    int best = -1;
    Time earliest = ProjectPlan::never;
    for (int i = 0; i < int(teams.size()); ++i) {
        // A team that already did the work wins at once, without comparing times.
        if (FollowsTeam(teams[i])) {
            teams_[b] = i;
            return;
        }
        UseTeam(b, i);
        // The block's own length is the same for all teams and is left out. A start at 10 with a
        // stretch of 4 loses to one at 12 with a stretch of 1, as 14 is later than 13.
        const Time finish = FirstFit(EarliestStart(b)) + stretch_;
        // The first team is taken in any case, so there is a valid one even when none fits. On a
        // tie the earlier in the list stays.
        if (best >= 0 && finish >= earliest) continue;
        best = i;
        earliest = finish;
    }
    teams_[b] = best;
}

bool BlockPlacer::FollowsTeam(const ProjectPlan::Team& team) const {
    return !before_.empty() &&
           std::all_of(team.members.begin(), team.members.end(),
                       [this](const ProjectPlan::Member& member) { return before_[member.choice] == member.place; });
}

// ---- when

ProjectPlan::Time BlockPlacer::BeginOf(const ProjectPlan::Stay& stay, Time start) const {
    // Backward, a stay begins where it really ends. With the block's start 20 before the end, a
    // delay of 2 and a length of 5, it covers 13 to 18 in mirrored time.
    return backward_ ? start - stay.delay - LengthOf(stay) : start + stay.delay;
}

ProjectPlan::Time BlockPlacer::EarliestStart(int b) const {
    Time start =
        backward_ ? std::max(block_->length + stretch_, end_ - latest_[b]) : std::max(block_->earliest, earliest_);
    for (const ProjectPlan::Link& link : LinksBefore(*block_)) {
        // Neighbours without a place don't bind yet.
        if (now_.starts[link.block] == ProjectPlan::never) continue;
        // Lags are given without stretches. A link from an end grows by the stretch of the block
        // that really comes first, and one to an end shrinks by that of the second; going
        // backward, the block being placed is the first.
        const Time first = backward_ ? stretch_ : now_.stretches[link.block];
        const Time second = backward_ ? now_.stretches[link.block] : stretch_;
        start = std::max(start,
                         now_.starts[link.block] + link.lag + (link.fromEnd ? first : 0) - (link.toEnd ? second : 0));
    }
    return start;
}

ProjectPlan::Time BlockPlacer::FirstFit(Time start) {
    // Looks at the need in the stay's own time and moves the whole block by the same amount.
    const auto moveTo = [&](const ProjectPlan::Stay& stay, auto firstFree) {
        const Time begin = BeginOf(stay, start);
        start += firstFree(begin) - begin;
    };
    // Moving for one need can spoil another that was already met, so the round is repeated until
    // nothing moves.
    for (Time before = -ProjectPlan::never; before != start && start < tooLate;) {
        before = start;
        for (const ProjectPlan::PeopleUse& use : block_->people)
            if (!use.byTeam) moveTo(use, [&](Time begin) { return FirstFree(use, begin, LengthOf(use)); });
        if (team_)
            for (const ProjectPlan::Member& member : team_->members)
                if (member.person >= 0)
                    moveTo(teamStay_, [&](Time begin) {
                        return FirstFree(member.person, member.exclusive, begin, LengthOf(teamStay_));
                    });
        for (const ProjectPlan::CrewUse& use : block_->crews)
            moveTo(use, [&](Time begin) { return crews_[use.crew].FirstFree(begin, LengthOf(use), use.amount); });
        // It isn't known yet when a hold will close, so its people and crews must be free with no
        // end in sight.
        for (const int hold : Opening(*block_)) {
            for (const ProjectPlan::PeopleUse& use : plan_.holds[hold].people)
                start = FirstFree(use, start, ProjectPlan::never);
            for (const ProjectPlan::CrewUse& use : plan_.holds[hold].crews)
                start = crews_[use.crew].FirstFree(start, ProjectPlan::never, use.amount);
        }
        // Stocks are looked at only going forward.
        if (!backward_) start = FirstStocked(block_->stocks, start);
    }
    return start;
}

// What one of them takes, the next doesn't find. What they give each other, they needn't find.
ProjectPlan::Time BlockPlacer::FirstStocked(const std::vector<ProjectPlan::StockUse>& uses, Time start) {
    std::vector<std::pair<int, StockLevels>> before; // by stock
    Time fit = start;
    for (std::size_t i = 0; i < uses.size(); ++i) {
        ProjectPlan::StockUse use = uses[i];
        // The block's own part needn't come out of the stock.
        use.amount -= use.own;
        if (use.amount <= 0) continue;
        const Time begin = BeginOf(use, start);
        fit += stocks_[use.stock].FirstFit(begin, LengthOf(use), use.amount, use.taking) - begin;
        // As soon as one use has to wait, the others are pointless at this time; the caller asks
        // again with the later one.
        if (fit != start || i + 1 == uses.size()) break;
        // Booked for the moment, so that the next use sees what is left.
        before.emplace_back(use.stock, stocks_[use.stock]);
        TakeFromStock(use, start);
    }
    // Goes from the back, so that for a stock used twice the oldest copy is put back last.
    for (; !before.empty(); before.pop_back()) stocks_.Change(before.back().first) = std::move(before.back().second);
    return fit;
}

void BlockPlacer::TakeFromStock(const ProjectPlan::StockUse& use, Time start) {
    stocks_.Change(use.stock).Take(BeginOf(use, start), LengthOf(use), use.amount, use.taking);
}

// When so many of the group are free.
ProjectPlan::Time BlockPlacer::FirstFree(const ProjectPlan::PeopleUse& use, Time begin, Time duration) {
    const std::vector<int>& group = plan_.groups[use.group];
    work_ += long(group.size());
    if (group.size() == 1) return FirstFree(group[0], use.exclusive, begin, duration);
    if (use.count > int(group.size())) return ProjectPlan::never;
    if (use.count == 1) {
        Time first = ProjectPlan::never;
        // First only people who can still finish their own work are considered; anyone else is
        // taken only when none of them will do.
        if (KeepsOwnWork()) first = FirstFreeInTime(group, use.exclusive, begin, duration);
        if (first < ProjectPlan::never) return first;
        for (std::size_t i = 0; i < group.size() && first > begin; ++i)
            first = std::min(first, FirstFree(group[i], use.exclusive, begin, duration));
        return first;
    }
    free_.clear();
    int atOnce = 0;
    for (const int person : group) {
        free_.push_back(FirstFree(person, use.exclusive, begin, duration));
        if (free_.back() == begin && ++atOnce == use.count) return begin;
    }
    // The time at which enough people have had their first gap: for two out of 3, 9 and 5 that is
    // 5. Someone free at 3 may be busy again by then, so this is only the next time to try, and
    // FirstFit asks again.
    std::nth_element(free_.begin(), free_.begin() + use.count - 1, free_.end());
    return free_[use.count - 1];
}

ProjectPlan::Time BlockPlacer::FirstFree(int person, bool exclusive, Time begin, Time duration) const {
    const BusyTimes &alone = people_[person].alone, &sharing = people_[person].sharing;
    begin = alone.FirstFree(begin, duration);
    // Shared work clashes only with exclusive work, while exclusive work clashes with both kinds.
    if (!exclusive || sharing.IsEmpty()) return begin;
    // Goes back and forth between the two lists, always later, until one time suits both.
    for (;;) {
        const Time later = sharing.FirstFree(begin, duration);
        if (later == begin) return begin;
        begin = alone.FirstFree(later, duration);
        if (begin == later) return begin;
    }
}

// Only of those who could still do all their own work behind it.
ProjectPlan::Time BlockPlacer::FirstFreeInTime(const std::vector<int>& group, bool exclusive, Time begin,
                                               Time duration) const {
    Time first = ProjectPlan::never;
    for (std::size_t i = 0; i < group.size() && first > begin; ++i)
        if (const Time time = FirstFree(group[i], exclusive, begin, duration);
            time < first && EndsInTime(group[i], time + duration))
            first = time;
    return first;
}

// ---- who

// Chooses who works from `start` on. When that can't be, answers a later time worth trying.
ProjectPlan::Time BlockPlacer::ChoosePeople(Time start) {
    chosen_.clear();
    // The team comes first, so that the uses below don't pick its members a second time.
    if (team_)
        for (const ProjectPlan::Member& member : team_->members)
            chosen_.push_back({&teamStay_, member.person, member.exclusive, member.choice, member.place, -1});
    for (const ProjectPlan::PeopleUse& use : block_->people)
        if (!use.byTeam && !ChooseFor(use, start, -1)) return NextChange(start);
    for (const int hold : Opening(*block_))
        for (const ProjectPlan::PeopleUse& use : plan_.holds[hold].people)
            if (!ChooseFor(use, start, hold)) return ProjectPlan::never;
    if (backward_) return start;
    // People chosen here may take from stocks themselves, which FirstFit couldn't know. Work with
    // a fixed person and people of holds add nothing.
    taken_ = block_->stocks;
    for (const Chosen& chosen : chosen_) {
        if (chosen.choice < 0 || chosen.person < 0 || chosen.hold >= 0) continue;
        for (const auto& [stock, amount, taking] : plan_.people[chosen.person].takings)
            taken_.push_back({*chosen.stay, stock, amount, taking, 0});
    }
    // Without such additions FirstFit has already checked the stocks for this time.
    return taken_.size() > block_->stocks.size() ? FirstStocked(taken_, start) : start;
}

// False: another use of the same block has taken those that are free.
bool BlockPlacer::ChooseFor(const ProjectPlan::PeopleUse& use, Time start, int hold) {
    const std::vector<int>& group = plan_.groups[use.group];
    // Only one person can do it and no choice has to be recorded. FirstFit has already seen to it
    // that they are free.
    if (group.size() == 1 && use.firstChoice < 0) {
        if (block_->people.size() > 1 && IsChosen(group[0], use, hold)) return false;
        chosen_.push_back({&use, group[0], use.exclusive, -1, 0, hold});
        return true;
    }
    const Time begin = hold < 0 ? BeginOf(use, start) : start, duration = hold < 0 ? LengthOf(use) : ProjectPlan::never;
    work_ += 2 * long(group.size());
    candidates_.clear();
    for (std::size_t i = 0; i < group.size(); ++i)
        if (FirstFree(group[i], use.exclusive, begin, duration) == begin && !IsChosen(group[i], use, hold))
            candidates_.push_back(Rate(use, int(i), begin));
    if (int(candidates_.size()) < use.count) return false;
    // Only the best `count` need sorting; smaller ratings are better.
    std::partial_sort(candidates_.begin(), candidates_.begin() + use.count, candidates_.end());
    for (int i = 0; i < use.count; ++i) {
        const int place = candidates_[i].place;
        const int choice = use.firstChoice < 0 ? -1 : use.firstChoice + i;
        // Places count from 1, because Clear leaves 0 in a choice that isn't made.
        chosen_.push_back({&use, group[place], use.exclusive, choice, place + 1, hold});
    }
    return true;
}

// For something else in the same block, at the same time.
bool BlockPlacer::IsChosen(int person, const ProjectPlan::Stay& stay, int hold) const {
    return std::any_of(chosen_.begin(), chosen_.end(), [&](const Chosen& other) {
        // One person may serve two uses of a block when one ends before the other begins, such as
        // 0 to 3 and 3 to 5. Holds have no known end, so with them nothing is apart.
        const bool isApart = hold < 0 && other.hold < 0 &&
                             (other.stay->delay + LengthOf(*other.stay) <= stay.delay ||
                              stay.delay + LengthOf(stay) <= other.stay->delay);
        return other.person == person && (other.stay == &stay || !isApart);
    });
}

BlockPlacer::Candidate BlockPlacer::Rate(const ProjectPlan::PeopleUse& use, int place, Time begin) {
    // Whoever did this work before goes ahead of all others.
    for (int i = 0; !before_.empty() && use.firstChoice >= 0 && i < use.count; ++i)
        if (before_[use.firstChoice + i] == place + 1) return {-ProjectPlan::never, 0, place};
    const int number = plan_.groups[use.group][place];
    const Person& person = people_[number];
    if (KeepsOwnWork() && !EndsInTime(number, begin + use.duration)) return {ProjectPlan::never, 0, place};
    if (!backward_ && person.nextOwn < ownStarts_[number].size()) {
        // Work from 10 for 6 would run 3 into own work that is due at 13. Such people are ranked
        // behind those without a conflict, by how far they overrun.
        const Time tooLong = begin + use.duration - ownStarts_[number][person.nextOwn];
        if (tooLong > 0) return {ProjectPlan::never, tooLong, place};
    }
    // Someone who hasn't worked yet has waited since time 0.
    const Time last = person.alone.LastEnd(begin), waited = last == -ProjectPlan::never ? begin : begin - last;
    switch (now_.preference) {
    case Preference::ownWork:
    case Preference::inTime:
        // Those with the least own work left come first, and the shorter wait decides between
        // equals.
        return {person.ownWork, waited, place};
    case Preference::waiting:
        return {waited, person.ownWork, place};
    default:
        // Adds up both measures and lets chance decide between equals, so repeated runs can
        // differ.
        return {person.ownWork + waited, dice_.Below(std::numeric_limits<int>::max()), place};
    }
}

// When the next one of those who could work is done with something else.
ProjectPlan::Time BlockPlacer::NextChange(Time start) const {
    Time next = ProjectPlan::never;
    for (const ProjectPlan::PeopleUse& use : block_->people) {
        const Time begin = BeginOf(use, start);
        for (const int person : plan_.groups[use.group])
            for (const BusyTimes* times : {&people_[person].alone, &people_[person].sharing})
                if (const Time end = times->NextEnd(begin); end < ProjectPlan::never)
                    next = std::min(next, start + end - begin);
    }
    return next;
}

void BlockPlacer::Take(int b, Time start) {
    now_.starts[b] = start;
    for (const Chosen& chosen : chosen_) {
        if (chosen.choice >= 0) now_.choices[chosen.choice] = chosen.place;
        // Only noted here; Open books the people of a hold, and so it has to run after this loop.
        if (chosen.hold >= 0) held_.Change(chosen.hold).people.push_back(chosen.person);
        if (chosen.person < 0 || chosen.hold >= 0) continue;
        Person& person = people_.Change(chosen.person);
        const Time begin = BeginOf(*chosen.stay, start), duration = LengthOf(*chosen.stay);
        (chosen.exclusive ? person.alone : person.sharing).Take(begin, begin + duration);
        // No choice means the person's own work: less of it is left, and the next entry in their
        // list of own starts becomes due.
        if (chosen.choice < 0) {
            person.ownWork -= chosen.stay->duration;
            ++person.nextOwn;
        }
    }
    for (const ProjectPlan::CrewUse& use : block_->crews) {
        const Time begin = BeginOf(use, start);
        crews_.Change(use.crew).Take(begin, begin + LengthOf(use), use.amount);
    }
    // Opening goes first, because Close reads the begin that Open writes.
    for (const int hold : Opening(*block_)) Open(hold, start);
    for (const int hold : Closing(*block_)) Close(hold, start);
    if (backward_) return;
    // ChoosePeople filled this list for the same start, with what the chosen people take included.
    for (const ProjectPlan::StockUse& use : taken_) TakeFromStock(use, start);
}

// ---- what parents hold

// Nobody knows yet for how long.
void BlockPlacer::Open(int hold, Time begin) {
    held_.Change(hold).begin = begin;
    // Reserved without a real end until Close cuts it back.
    for (const int person : held_[hold].people) people_.Change(person).alone.Take(begin, begin + ProjectPlan::never);
    for (const ProjectPlan::CrewUse& use : plan_.holds[hold].crews)
        crews_.Change(use.crew).Take(begin, begin + ProjectPlan::never, use.amount);
}

// The parent needn't begin before the first of its sub-jobs.
void BlockPlacer::Close(int number, Time end) {
    const ProjectPlan::Hold& hold = plan_.holds[number];
    const Time begin = held_[number].begin;
    Time first = begin;
    if (!backward_ && hold.mayMove) {
        // Opened at 4, with sub-jobs starting at 7 and 9 and an end at 15, the hold shrinks to 7
        // until 15, and the parent's start moves to 7.
        first = end;
        for (const auto& [block, delay] : hold.starts) first = std::min(first, now_.starts[block] + delay);
        now_.starts[hold.first] = first;
    }
    for (const int person : held_[number].people) people_.Change(person).alone.Shorten(begin, first, end);
    for (const ProjectPlan::CrewUse& use : hold.crews) {
        // Gives back the unused time before the first sub-job and after the end. The far end must
        // be the same as in Open, or part of the amount would stay booked.
        crews_.Change(use.crew).Take(begin, first, -use.amount);
        crews_.Change(use.crew).Take(end, begin + ProjectPlan::never, -use.amount);
    }
}
