#include "scheduler/engine/plan/ListSchedule.h"

#include <algorithm>
#include <limits>

namespace {

constexpr ProjectPlan::Time tooLate = ProjectPlan::never / 2;

} // namespace

void ListSchedule::Begin(const std::vector<Time>& keys, Preference preference, const std::vector<int>& choices,
                         bool tiesKnots) {
    backward_ = false;
    before_ = choices;
    now_.preference = preference;
    pushed_.assign(plan_.blocks.size(), 0);
    teams_.assign(plan_.blocks.size(), -1);
    isTied_.assign(plan_.knots.size(), tiesKnots);
    NoteOwnStarts(InOrder(keys), keys);
}

bool ListSchedule::Run(std::vector<Time> keys, Preference preference, const std::vector<int>& choices) {
    constexpr int mostRounds = 30;
    constexpr std::size_t many = 1000;
    // Tied knots make a schedule at once, but leave gaps; without them one out of many rounds is better, or none is
    // one. In a large plan that takes too long.
    const bool ties = dice_.Below(2) || (plan_.holds.empty() && plan_.blocks.size() > many);
    const int patience = ties ? 0 : mostRounds / 3;
    Begin(keys, preference, choices, ties);
    for (int round = 0; round < mostRounds; ++round) {
        if (!PlaceAll(InOrder(keys))) return false;
        MoveTightEnds();
        if (PushLater(round >= patience)) continue;
        Measure();
        return true;
    }
    return false;
}

bool ListSchedule::RunBackward(std::vector<Time> keys, std::vector<Time> latest, Time end) {
    backward_ = true;
    end_ = end;
    latest_ = std::move(latest);
    return PlaceAll(InOrder(std::move(keys)));
}

bool ListSchedule::RunLate(std::vector<Time> keys, Preference preference) {
    Begin(keys, preference, {}, false);
    if (!PlaceAll(InOrder(keys))) return false;
    Measure();
    std::vector<Time> latest;
    for (const ProjectPlan::Block& block : plan_.blocks) latest.push_back(block.latest);
    const Time end = now_.length;
    const auto pushBack = [&](const std::vector<Time>& starts) {
        for (std::size_t b = 0; b < keys.size(); ++b)
            keys[b] = -(starts[b] + plan_.blocks[b].length + now_.stretches[b]);
        if (!RunBackward(keys, latest, end)) return false;
        for (Time& start : now_.starts) start = end - start;
        return true;
    };
    if (!pushBack(now_.starts)) return false;
    return plan_.knots.empty() || pushBack(StartsInKnots());
}

// Not earlier than what is placed behind them allows.
std::vector<ListSchedule::Time> ListSchedule::StartsInKnots() const {
    constexpr int rounds = 3; // mostly enough
    std::vector<Time> starts = now_.starts;
    for (int round = 0; round < rounds; ++round)
        for (const std::vector<int>& knot : plan_.knots)
            for (const int b : knot)
                for (const ProjectPlan::Link& link : plan_.blocks[b].before)
                    starts[b] = std::max(starts[b], starts[link.block] + link.lag);
    return starts;
}

bool ListSchedule::Take(Schedule schedule) {
    now_ = std::move(schedule);
    pushed_.assign(plan_.blocks.size(), 0);
    MoveTightEnds();
    if (PushLater(false)) return false;
    Measure();
    return true;
}

// Blocks come behind those that they wait for, whatever their keys are. Those that can't move, like a person's
// holidays, come before all others.
std::vector<int> ListSchedule::InOrder(std::vector<Time> keys) const {
    std::vector<int> order = plan_.order;
    if (backward_) std::reverse(order.begin(), order.end());
    std::vector<std::pair<Time, int>> byKey;
    for (std::size_t i = 0; i < order.size(); ++i) {
        const int b = order[i];
        const ProjectPlan::Block& block = plan_.blocks[b];
        const bool hasChoice = std::any_of(block.people.begin(), block.people.end(),
                                           [](const ProjectPlan::PeopleUse& use) { return use.firstChoice >= 0; });
        if (block.earliest == block.latest && !hasChoice) keys[b] = -ProjectPlan::never;
        for (const ProjectPlan::Link& link : backward_ ? plan_.blocks[b].after : plan_.blocks[b].before)
            if (link.orders) keys[b] = std::max(keys[b], keys[link.block]);
        if (!IsTied(b)) continue;
        const std::vector<int>& knot = plan_.knots[plan_.blocks[b].knot];
        if (b == (backward_ ? knot.front() : knot.back()))
            KeepTogether({&order[i] + 1 - knot.size(), knot.size()}, keys);
    }
    for (std::size_t i = 0; i < order.size(); ++i) byKey.push_back({keys[order[i]], int(i)});
    std::sort(byKey.begin(), byKey.end());
    std::vector<int> sorted;
    for (const auto& [key, place] : byKey) sorted.push_back(order[place]);
    return sorted;
}

// A knot comes when its first block should, in the order of its keys.
void ListSchedule::KeepTogether(std::span<int> knot, std::vector<Time>& keys) const {
    std::stable_sort(knot.begin(), knot.end(), [&](int a, int b) { return keys[a] < keys[b]; });
    Time together = keys[knot.front()];
    for (const int b : knot)
        for (const ProjectPlan::Link& link : backward_ ? plan_.blocks[b].after : plan_.blocks[b].before)
            if (link.orders && plan_.blocks[link.block].knot != plan_.blocks[b].knot)
                together = std::max(together, keys[link.block]);
    for (const int b : knot) keys[b] = together;
}

void ListSchedule::NoteOwnStarts(const std::vector<int>& order, const std::vector<Time>& starts) {
    ownStarts_.resize(plan_.people.size());
    for (std::vector<Time>& own : ownStarts_) own.clear();
    for (const int b : order)
        for (const ProjectPlan::PeopleUse& use : plan_.blocks[b].people)
            if (use.firstChoice < 0) ownStarts_[plan_.groups[use.group][0]].push_back(starts[b] + use.delay);
}

void ListSchedule::Clear() {
    now_.starts.assign(plan_.blocks.size(), ProjectPlan::never);
    now_.choices.assign(plan_.choices.size(), 0);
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

// What a parent holds may keep others from beginning until it is done: these are tried again then. A parent that holds
// something and waits for one that can't have it would never be done: so it begins only when nothing outside has to
// come first, or when there is no other way.
bool ListSchedule::PlaceAll(std::vector<int> order) {
    constexpr int asksAfter = 256;
    Clear();
    int tried = 0;
    bool isPatient = true;
    for (std::vector<int> waiting; !order.empty(); order.swap(waiting)) {
        waiting.clear();
        for (std::size_t i = 0; i < order.size();) {
            if (++tried % asksAfter == 0 && stops_()) return false;
            const std::span<const int> next = NextOf({&order[i], order.size() - i});
            const bool isPlaced = next.size() > 1 ? PlaceKnot(next, isPatient) : PlaceOne(next[0], isPatient);
            if (!isPlaced) waiting.insert(waiting.end(), next.begin(), next.end());
            i += next.size();
            isPatient = isPatient || isPlaced; // one way out is enough
        }
        const bool isStuck = waiting.size() == order.size();
        if (!waiting.empty() && (plan_.holds.empty() || (isStuck && !isPatient))) return false;
        isPatient = !isStuck;
    }
    return true;
}

// One block, or all that is tied to it.
std::span<const int> ListSchedule::NextOf(std::span<const int> order) const {
    std::size_t count = 1;
    while (IsTied(order[0]) && count < order.size() && plan_.blocks[order[count]].knot == plan_.blocks[order[0]].knot)
        ++count;
    return order.first(count);
}

// As early as they can all follow each other in time. Where they hardly ever can, whoever comes too early stays there.
bool ListSchedule::PlaceKnot(std::span<const int> knot, bool isPatient) {
    constexpr int mostRounds = 100;
    NoteChanges(true);
    const auto place = [&](int b) { return PlaceOne(b, isPatient); };
    bool isPlaced = true;
    for (int round = 1; isPlaced; ++round) {
        isPlaced = std::all_of(knot.begin(), knot.end(), place);
        bool isPushed = false;
        for (const int b : knot) isPushed |= isPlaced && !backward_ && PushBefore(b);
        if (isPlaced && (!isPushed || round == mostRounds)) break;
        Unplace(knot);
    }
    NoteChanges(false);
    return isPlaced;
}

void ListSchedule::NoteChanges(bool notes) {
    people_.Note(notes);
    crews_.Note(notes);
    stocks_.Note(notes);
    held_.Note(notes);
}

void ListSchedule::Unplace(std::span<const int> knot) {
    for (const int b : knot) now_.starts[b] = ProjectPlan::never;
    people_.GoBack();
    crews_.GoBack();
    stocks_.GoBack();
    held_.GoBack();
}

bool ListSchedule::IsReady(int b, bool isPatient) const {
    if (plan_.holds.empty()) return true;
    const auto isPlaced = [this](int other) { return now_.starts[other] != ProjectPlan::never; };
    const ProjectPlan::Block& block = plan_.blocks[b];
    for (const ProjectPlan::Link& link : backward_ ? block.after : block.before)
        if (link.orders && !isPlaced(link.block)) return false;
    for (const int hold : backward_ ? block.holdsTo : block.holdsFrom) {
        const std::vector<int>& first = backward_ ? plan_.holds[hold].after : plan_.holds[hold].before;
        if (isPatient && !std::all_of(first.begin(), first.end(), isPlaced)) return false;
    }
    return true;
}

// ---- one block

bool ListSchedule::Place(int b) {
    block_ = &plan_.blocks[b];
    work_ += 10 + 20 * long(block_->crews.size());
    if (!block_->teams.empty() && !backward_) ChooseTeam(b);
    UseTeam(b, teams_[b]);
    Time start = EarliestStart(b);
    for (Time before = -ProjectPlan::never; before != start;) {
        start = FirstFit(start);
        if (start >= tooLate) return false;
        before = start;
        start = ChoosePeople(start);
    }
    Take(b, start);
    return true;
}

void ListSchedule::UseTeam(int b, int team) {
    teams_[b] = team;
    team_ = team < 0 ? nullptr : &plan_.blocks[b].teams[team];
    teamStay_ = {0, block_->length};
    stretch_ = team_ ? team_->stretch : 0;
    now_.stretches[b] = stretch_;
}

// The team that did it before, or the one that is done first.
void ListSchedule::ChooseTeam(int b) {
    const std::vector<ProjectPlan::Team>& teams = block_->teams;
    int best = -1;
    Time earliest = ProjectPlan::never;
    for (int i = 0; i < int(teams.size()); ++i) {
        if (FollowsTeam(teams[i])) {
            teams_[b] = i;
            return;
        }
        UseTeam(b, i);
        const Time finish = FirstFit(EarliestStart(b)) + stretch_;
        if (best >= 0 && finish >= earliest) continue;
        best = i;
        earliest = finish;
    }
    teams_[b] = best;
}

bool ListSchedule::FollowsTeam(const ProjectPlan::Team& team) const {
    return !before_.empty() &&
           std::all_of(team.members.begin(), team.members.end(),
                       [this](const ProjectPlan::Member& member) { return before_[member.choice] == member.place; });
}

// ---- when

ProjectPlan::Time ListSchedule::BeginOf(const ProjectPlan::Stay& stay, Time start) const {
    return backward_ ? start - stay.delay - LengthOf(stay) : start + stay.delay;
}

ProjectPlan::Time ListSchedule::EarliestStart(int b) const {
    Time start =
        backward_ ? std::max(block_->length + stretch_, end_ - latest_[b]) : std::max(block_->earliest, pushed_[b]);
    for (const ProjectPlan::Link& link : backward_ ? block_->after : block_->before) {
        if (now_.starts[link.block] == ProjectPlan::never) continue;
        const Time first = backward_ ? stretch_ : now_.stretches[link.block];
        const Time second = backward_ ? now_.stretches[link.block] : stretch_;
        start = std::max(start,
                         now_.starts[link.block] + link.lag + (link.fromEnd ? first : 0) - (link.toEnd ? second : 0));
    }
    return start;
}

ProjectPlan::Time ListSchedule::FirstFit(Time start) {
    const auto moveTo = [&](const ProjectPlan::Stay& stay, auto firstFree) {
        const Time begin = BeginOf(stay, start);
        start += firstFree(begin) - begin;
    };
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
        for (const int hold : Opening()) {
            for (const ProjectPlan::PeopleUse& use : plan_.holds[hold].people)
                start = FirstFree(use, start, ProjectPlan::never);
            for (const ProjectPlan::CrewUse& use : plan_.holds[hold].crews)
                start = crews_[use.crew].FirstFree(start, ProjectPlan::never, use.amount);
        }
        if (backward_) continue;
        for (const ProjectPlan::StockUse& use : block_->stocks)
            moveTo(use, [&](Time begin) {
                return stocks_[use.stock].FirstFit(begin, LengthOf(use), use.amount, use.taking);
            });
    }
    return start;
}

// When so many of the group are free.
ProjectPlan::Time ListSchedule::FirstFree(const ProjectPlan::PeopleUse& use, Time begin, Time duration) {
    const std::vector<int>& group = plan_.groups[use.group];
    work_ += long(group.size());
    if (group.size() == 1) return FirstFree(group[0], use.exclusive, begin, duration);
    if (use.count > int(group.size())) return ProjectPlan::never;
    if (use.count == 1) {
        Time first = ProjectPlan::never;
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
    std::nth_element(free_.begin(), free_.begin() + use.count - 1, free_.end());
    return free_[use.count - 1];
}

ProjectPlan::Time ListSchedule::FirstFree(int person, bool exclusive, Time begin, Time duration) const {
    const BusyTimes &alone = people_[person].alone, &sharing = people_[person].sharing;
    begin = alone.FirstFree(begin, duration);
    if (!exclusive || sharing.IsEmpty()) return begin;
    for (;;) {
        const Time later = sharing.FirstFree(begin, duration);
        if (later == begin) return begin;
        begin = alone.FirstFree(later, duration);
        if (begin == later) return begin;
    }
}

// Only of those who could still do all their own work behind it.
ProjectPlan::Time ListSchedule::FirstFreeInTime(const std::vector<int>& group, bool exclusive, Time begin,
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
ProjectPlan::Time ListSchedule::ChoosePeople(Time start) {
    chosen_.clear();
    if (team_)
        for (const ProjectPlan::Member& member : team_->members)
            chosen_.push_back({&teamStay_, member.person, member.exclusive, member.choice, member.place, -1});
    for (const ProjectPlan::PeopleUse& use : block_->people)
        if (!use.byTeam && !ChooseFor(use, start, -1)) return NextChange(start);
    for (const int hold : Opening())
        for (const ProjectPlan::PeopleUse& use : plan_.holds[hold].people)
            if (!ChooseFor(use, start, hold)) return ProjectPlan::never;
    if (backward_) return start;
    for (const Chosen& chosen : chosen_) {
        if (chosen.choice < 0 || chosen.person < 0 || chosen.hold >= 0) continue;
        for (const ProjectPlan::StockTaking& taking : plan_.people[chosen.person].takings) {
            const Time begin = BeginOf(*chosen.stay, start);
            const Time fit =
                stocks_[taking.stock].FirstFit(begin, LengthOf(*chosen.stay), taking.amount, taking.taking);
            if (fit != begin) return start + fit - begin;
        }
    }
    return start;
}

// False: another use of the same block has taken those that are free.
bool ListSchedule::ChooseFor(const ProjectPlan::PeopleUse& use, Time start, int hold) {
    const std::vector<int>& group = plan_.groups[use.group];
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
    std::partial_sort(candidates_.begin(), candidates_.begin() + use.count, candidates_.end());
    for (int i = 0; i < use.count; ++i) {
        const int place = candidates_[i].place;
        const int choice = use.firstChoice < 0 ? -1 : use.firstChoice + i;
        chosen_.push_back({&use, group[place], use.exclusive, choice, place + 1, hold});
    }
    return true;
}

// For something else in the same block, at the same time.
bool ListSchedule::IsChosen(int person, const ProjectPlan::Stay& stay, int hold) const {
    return std::any_of(chosen_.begin(), chosen_.end(), [&](const Chosen& other) {
        const bool isApart = hold < 0 && other.hold < 0 &&
                             (other.stay->delay + LengthOf(*other.stay) <= stay.delay ||
                              stay.delay + LengthOf(stay) <= other.stay->delay);
        return other.person == person && (other.stay == &stay || !isApart);
    });
}

ListSchedule::Candidate ListSchedule::Rate(const ProjectPlan::PeopleUse& use, int place, Time begin) {
    for (int i = 0; !before_.empty() && use.firstChoice >= 0 && i < use.count; ++i)
        if (before_[use.firstChoice + i] == place + 1) return {-ProjectPlan::never, 0, place};
    const int number = plan_.groups[use.group][place];
    const Person& person = people_[number];
    if (KeepsOwnWork() && !EndsInTime(number, begin + use.duration)) return {ProjectPlan::never, 0, place};
    if (!backward_ && person.nextOwn < ownStarts_[number].size()) {
        const Time tooLong = begin + use.duration - ownStarts_[number][person.nextOwn];
        if (tooLong > 0) return {ProjectPlan::never, tooLong, place};
    }
    const Time last = person.alone.LastEnd(begin), waited = last == -ProjectPlan::never ? begin : begin - last;
    switch (now_.preference) {
    case Preference::ownWork:
    case Preference::inTime:
        return {person.ownWork, waited, place};
    case Preference::waiting:
        return {waited, person.ownWork, place};
    default:
        return {person.ownWork + waited, dice_.Below(std::numeric_limits<int>::max()), place};
    }
}

// When the next one of those who could work is done with something else.
ProjectPlan::Time ListSchedule::NextChange(Time start) const {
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

void ListSchedule::Take(int b, Time start) {
    now_.starts[b] = start;
    for (const Chosen& chosen : chosen_) {
        if (chosen.choice >= 0) now_.choices[chosen.choice] = chosen.place;
        if (chosen.hold >= 0) held_.Change(chosen.hold).people.push_back(chosen.person);
        if (chosen.person < 0 || chosen.hold >= 0) continue;
        Person& person = people_.Change(chosen.person);
        const Time begin = BeginOf(*chosen.stay, start), duration = LengthOf(*chosen.stay);
        (chosen.exclusive ? person.alone : person.sharing).Take(begin, begin + duration);
        if (chosen.choice < 0) {
            person.ownWork -= chosen.stay->duration;
            ++person.nextOwn;
        }
        if (chosen.choice < 0 || backward_) continue;
        for (const ProjectPlan::StockTaking& taking : plan_.people[chosen.person].takings)
            stocks_.Change(taking.stock).Take(begin, duration, taking.amount, taking.taking);
    }
    for (const ProjectPlan::CrewUse& use : block_->crews) {
        const Time begin = BeginOf(use, start);
        crews_.Change(use.crew).Take(begin, begin + LengthOf(use), use.amount);
    }
    for (const int hold : Opening()) Open(hold, start);
    for (const int hold : Closing()) Close(hold, start);
    if (backward_) return;
    for (const ProjectPlan::StockUse& use : block_->stocks)
        stocks_.Change(use.stock).Take(BeginOf(use, start), LengthOf(use), use.amount, use.taking);
}

// ---- what parents hold

// Nobody knows yet for how long.
void ListSchedule::Open(int hold, Time begin) {
    held_.Change(hold).begin = begin;
    for (const int person : held_[hold].people) people_.Change(person).alone.Take(begin, begin + ProjectPlan::never);
    for (const ProjectPlan::CrewUse& use : plan_.holds[hold].crews)
        crews_.Change(use.crew).Take(begin, begin + ProjectPlan::never, use.amount);
}

// The parent needn't begin before the first of its sub-jobs.
void ListSchedule::Close(int number, Time end) {
    const ProjectPlan::Hold& hold = plan_.holds[number];
    const Time begin = held_[number].begin;
    Time first = begin;
    if (!backward_ && hold.mayMove) {
        first = end;
        for (const auto& [block, delay] : hold.starts) first = std::min(first, now_.starts[block] + delay);
        now_.starts[hold.first] = first;
    }
    for (const int person : held_[number].people) people_.Change(person).alone.Shorten(begin, first, end);
    for (const ProjectPlan::CrewUse& use : hold.crews) {
        crews_.Change(use.crew).Take(begin, first, -use.amount);
        crews_.Change(use.crew).Take(end, begin + ProjectPlan::never, -use.amount);
    }
}

// ---- what the list couldn't see

// An end of a parent that is an end of its sub-jobs goes where theirs are.
void ListSchedule::MoveTightEnds() {
    for (const ProjectPlan::TightEnd& tight : plan_.tightEnds) {
        const auto timeOf = [&](const ProjectPlan::Place& place) {
            return now_.starts[place.block] + place.delay + (tight.isFinish ? now_.stretches[place.block] : 0);
        };
        const auto later = [&](const ProjectPlan::Place& a, const ProjectPlan::Place& b) {
            return timeOf(a) < timeOf(b);
        };
        if (!tight.isFinish) {
            const Time first = timeOf(*std::min_element(tight.moments.begin(), tight.moments.end(), later));
            const ProjectPlan::Block& block = plan_.blocks[tight.end.block];
            const bool isFree = block.people.empty() && block.crews.empty() && block.stocks.empty();
            Time& start = isFree ? now_.starts[tight.end.block] : pushed_[tight.end.block];
            start = std::max(start, first - tight.end.delay);
            continue;
        }
        const ProjectPlan::Place& last = *std::max_element(tight.moments.begin(), tight.moments.end(), later);
        const Time missing = now_.starts[tight.end.block] + tight.end.delay - timeOf(last);
        if (missing > 0) pushed_[last.block] = std::max(pushed_[last.block], now_.starts[last.block] + missing);
    }
}

// True: some block has to begin later than it did.
bool ListSchedule::PushLater(bool ties) {
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b) PushBefore(int(b));
    bool isPushed = false;
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b) {
        if (pushed_[b] <= now_.starts[b]) continue;
        isPushed = true;
        const int knot = plan_.blocks[b].knot;
        if (!ties || knot < 0 || isTied_[knot]) continue;
        isTied_[knot] = true;
        for (const int tied : plan_.knots[knot]) pushed_[tied] = 0;
    }
    return isPushed;
}

// True: one that has to wait for this block came too early, and is pushed behind it.
bool ListSchedule::PushBefore(int b) {
    bool isPushed = false;
    for (const ProjectPlan::Link& link : plan_.blocks[b].after) {
        const Time start = now_.starts[b] + link.lag + (link.fromEnd ? now_.stretches[b] : 0) -
                           (link.toEnd ? now_.stretches[link.block] : 0);
        if (now_.starts[link.block] >= start) continue;
        pushed_[link.block] = std::max(pushed_[link.block], start);
        isPushed = true;
    }
    return isPushed;
}

void ListSchedule::Measure() {
    now_.lateness = now_.length = now_.excess = 0;
    now_.loss = 0;
    for (const ProjectPlan::Loss& loss : plan_.losses)
        now_.loss += loss.weight * double(std::max<Time>(0, now_.starts[loss.block] - plan_.blocks[loss.block].wanted));
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b) {
        now_.lateness += std::max<Time>(0, now_.starts[b] - plan_.blocks[b].latest);
        const Time end = now_.starts[b] + plan_.blocks[b].length + now_.stretches[b];
        now_.length = std::max(now_.length, end);
        now_.excess += std::clamp<Time>(end - aim_, 0, plan_.blocks[b].length);
    }
}
