/*
 * Turns the scheduler's jobs, constraints and resources into a ProjectPlan. Moments of jobs become
 * nodes in distances_; nodes at fixed distances of each other end up in one block, and looser
 * orders wait in arcs_ until they become links between blocks. The passes in Build depend on each
 * other: joining and lengthening have to be over before MakeBlocks fixes places_, which people,
 * crews and stocks then need to find their block. Sort follows, as neighbours and the measures of
 * blocks rest on its order. Along the way, Divide gathers the largest unit of time that the
 * durations and lags given to it share.
 */
#include "scheduler/engine/plan/PlanBuilder.h"
#include "scheduler/engine/Method.h"
#include "scheduler/engine/QXEConstraint.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/plan/knots.h"
#include "scheduler/engine/plan/teams.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <set>

std::optional<ProjectPlan> PlanBuilder::Build(QXEScheduler& scheduler) {
    PlanBuilder builder(scheduler);
    builder.plan_.unit = 0; // nothing is divided yet
    builder.NumberPeople();
    builder.ReadJobs();
    // Parents alone don't count as jobs, so a scheduler with nothing else gives no plan.
    if (builder.plan_.jobs == 0) return {};
    builder.ReadSubjobs();
    // The arcs so far tie sub-jobs to their parents. NoteAwaited has to leave them out, or every
    // parent with sub-jobs would seem to be awaited by them.
    const std::size_t firstArc = builder.arcs_.size();
    for (const QXEConstraint* constraint : scheduler.constraints) constraint->AddTo(builder);
    builder.NoteAwaited(firstArc);
    builder.JoinParents();
    builder.LengthenJobs();
    builder.MakeBlocks();
    builder.MakeLinks();
    for (Job& job : builder.jobs_) builder.ReadUsers(job);
    for (const auto& jobs : builder.apart_) builder.AddPerson(jobs, true);
    for (const auto& jobs : builder.different_) builder.AddPerson(jobs, false);
    builder.SpaceEmptyJobs();
    for (const QXEDiscreteResource* crew : scheduler.discretes) crew->AddTo(builder);
    // Adding up has to wait until the last crew has told its uses, since it looks at a whole block
    // at once.
    for (ProjectPlan::Block& block : builder.plan_.blocks) AddUp(block.crews);
    for (const QXEQuantityResource* stock : scheduler.quantities) stock->AddTo(builder);
    // Without a job that gives something to a stock, there is nothing to share.
    if (builder.plan_.isRefilled)
        for (ProjectPlan::Block& block : builder.plan_.blocks) ShareOut(block.stocks);
    builder.ReadTakings();
    builder.Sort();
    for (const Job& job : builder.jobs_)
        if (job.hold >= 0) builder.FindNeighbours(job);
    builder.Measure();
    // If nothing but zeros was divided, the unit is still 0 here.
    builder.plan_.unit = std::max<Time>(1, builder.plan_.unit);
    return std::move(builder.plan_);
}

boxarith::int_ival PlanBuilder::RangeOf(const QXEVariable* variable) const {
    return ::RangeOf(scheduler_.GetUir(), variable->GetVarHandle());
}

// Null for no job, for the main job and for an id beyond the table; callers use this to drop what
// concerns such jobs. The pointers stay good because jobs_ doesn't grow after ReadJobs.
const PlanBuilder::Job* PlanBuilder::Find(const QXEJob* job) const {
    const int number = job && job->GetId() < numbers_.size() ? numbers_[job->GetId()] : -1;
    return number < 0 ? nullptr : &jobs_[number];
}

// As gcd(0, t) is t, the first time sets the unit and later ones can only shrink it: 60, then 90
// gives 30. The sign of a lag doesn't matter to gcd.
void PlanBuilder::Divide(Time time) { plan_.unit = std::gcd(plan_.unit, time); }

// ---- people and jobs

void PlanBuilder::NumberPeople() {
    for (const QXEResource* resource : scheduler_.resources) {
        people_[resource] = int(plan_.people.size());
        plan_.people.emplace_back();
    }
    for (const QXEResourcePool* pool : scheduler_.pools) {
        groups_[pool] = int(plan_.groups.size());
        plan_.groups.emplace_back();
        // The group lists numbers out of people_, so the resources have to be numbered before the
        // pools.
        for (const QXEResource* resource : pool->GetResources()) plan_.groups.back().push_back(people_[resource]);
    }
}

void PlanBuilder::ReadJobs() {
    for (const QXEJob* job : scheduler_.jobs) {
        if (job == scheduler_.GetMainJob()) continue;
        // Ids may leave gaps; these keep -1, which Find reads as unknown.
        numbers_.resize(std::max<std::size_t>(numbers_.size(), job->GetId() + 1), -1);
        numbers_[job->GetId()] = int(jobs_.size());
        Job& read = jobs_.emplace_back();
        read.job = job;
        read.node = distances_.Add();
        for (const QXEPoolUsage* usage : job->GetPoolUsages()) {
            // The number of the usage's first variable among all choices; its others follow
            // directly behind.
            choices_[usage] = int(plan_.choices.size());
            for (const QXEIntVariable* choice : usage->GetVariables()) plan_.choices.push_back(choice->GetVarHandle());
        }
        if (job->IsComplex()) {
            read.isSpan = true;
            // A parent gets a second node for its finish, right behind that of its start. The rest
            // of the builder counts on finding it at node + 1.
            distances_.Add();
            continue;
        }
        ++plan_.jobs;
        ReadDuration(read);
    }
}

void PlanBuilder::ReadDuration(Job& job) {
    const boxarith::int_ival duration = RangeOf(job.job->GetDuration());
    job.shortest = duration.low;
    job.longest = duration.high;
    job.teams = FindTeams(*job.job, job.shortest, job.longest, people_, choices_);
    for (ProjectPlan::Team& team : job.teams) {
        Divide(team.stretch);
        // From here on, a stretch says how much longer than the shortest duration the team takes:
        // 90 with a shortest of 60 becomes 30.
        team.stretch -= job.shortest;
    }
    Divide(job.shortest);
}

// A plain job has no node for its finish: it lies behind the start by the shortest duration, and
// the doubt says how much later it may come. With 3 to 5 that is a delay of 3 and a doubt of 2.
// LengthenJobs changes these numbers, so moments are asked for anew rather than kept. The job must
// be known.
PlanBuilder::Moment PlanBuilder::MomentOf(End end) const {
    const Job& job = *Find(end.job);
    if (end.job->IsComplex()) return {job.node + int(end.isFinish), 0, 0, false};
    if (!end.isFinish) return {job.node, 0, 0, false};
    return {job.node, job.shortest, job.longest - job.shortest, !job.teams.empty()};
}

// ---- orders

void PlanBuilder::AddOrder(End first, Time lag, End second, bool strictly) {
    if (!Find(first.job) || !Find(second.job)) return;
    // Kept as ends of jobs rather than as nodes and times, since durations and distances may still
    // change before MakeLinks reads them.
    arcs_.push_back({first, second, lag, strictly});
    Divide(lag);
}

void PlanBuilder::AddDistance(End first, Time lag, End second) {
    if (!Find(first.job) || !Find(second.job)) return;
    const Moment a = MomentOf(first), b = MomentOf(second);
    const bool areTeams = !Find(first.job)->teams.empty() || !Find(second.job)->teams.empty(); // each has its block
    // Where a finish is open or a team decides the duration, no fixed distance can be promised
    // between the nodes. Two opposite orders say the same: the second at least the lag behind the
    // first, and the first no earlier than the lag before the second.
    if (a.doubt > 0 || b.doubt > 0 || areTeams) {
        AddOrder(first, lag, second);
        AddOrder(second, -lag, first);
        return;
    }
    // From node to node: if the first is the finish of a job of 4, the lag is 2 and the second is
    // a start, the starts are 4 + 2 - 0 = 6 apart.
    distances_.Join(a.node, b.node, a.delay + lag - b.delay);
    Divide(lag);
}

void PlanBuilder::ReadSubjobs() {
    for (const Job& parent : jobs_) {
        if (!parent.job->IsComplex()) continue;
        const End start{parent.job, false}, finish{parent.job, true};
        for (const QXEJob* sub : parent.job->GetSubjobs()) {
            AddOrder(start, 0, {sub, false});
            AddOrder({sub, true}, 0, finish);
        }
        const boxarith::int_ival stated = parent.job->GetDuration()->StatedRange();
        if (stated.low > 0) AddOrder(start, stated.low, finish);
        // A longest duration matters only if it is shorter than the time from the earliest start
        // to the latest finish. With a window of 100 and a longest of 40, the arc back says that
        // the start comes no earlier than 40 before the finish.
        const Time window = Time(RangeOf(parent.job->GetFinish()).high) - RangeOf(parent.job->GetStart()).low;
        const Time longest = RangeOf(parent.job->GetDuration()).high;
        if (longest < window) arcs_.push_back({finish, start, -longest, false});
        // The arc was added without AddOrder because that would divide by its lag. A limit that
        // only results from other ranges needn't make the unit smaller; a stated one does.
        if (longest < window && longest == stated.high) Divide(longest);
    }
}

// By the constraints, whose arcs begin there.
void PlanBuilder::NoteAwaited(std::size_t firstArc) {
    isAwaited_.resize(distances_.Count());
    waits_.resize(distances_.Count());
    for (std::size_t i = firstArc; i < arcs_.size(); ++i) {
        // For the finish of a plain job this marks the node of its start, as it has no other.
        isAwaited_[MomentOf(arcs_[i].first).node] = true;
        waits_[MomentOf(arcs_[i].second).node] = true;
    }
}

// Where sub-jobs are at fixed distances of each other, as those that follow at once, their parent is one with them.
// Whatever it needs, it needs for a known time then, which is planned much sooner.
void PlanBuilder::JoinParents() {
    std::vector<Job*> open;
    // The candidates are gathered before the first is joined, because joining changes which nodes
    // are alone, and MayBeShortest asks for that.
    for (Job& job : jobs_)
        if (!job.job->GetTightSubjobs().empty() || MayBeShortest(job)) open.push_back(&job);
    // A parent can be joined only after the parents among its sub-jobs. Going through the rest in
    // turn forwards and backwards settles both ways of nesting quickly, and a round that joins
    // none ends it.
    for (std::size_t before = open.size() + 1; open.size() < before;) { // some are inside others
        before = open.size();
        std::erase_if(open, [this](Job* parent) { return Join(*parent); });
        std::reverse(open.begin(), open.end());
    }
}

// A loose parent that needs somebody may last longer than its sub-jobs, but mostly has no reason to: nothing waits for
// its start, its finish waits for nothing else, and its own times ask for no more.
bool PlanBuilder::MayBeShortest(const Job& parent) const {
    const QXEJob& job = *parent.job;
    if (!job.IsComplex() || job.NeedsNobody()) return false;
    if (isAwaited_[parent.node] || waits_[parent.node + 1]) return false;
    if (!distances_.IsAlone(parent.node) || !distances_.IsAlone(parent.node + 1)) return false;
    // One sub-job must have to start by the parent's latest start, and one must end no sooner than
    // the parent's earliest finish; otherwise the parent's own limits ask for more than the
    // sub-jobs do. Without sub-jobs the answer is no.
    const int latest = RangeOf(job.GetStart()).high, earliest = RangeOf(job.GetFinish()).low;
    const auto begins = [&](const QXEJob* sub) { return RangeOf(sub->GetStart()).high <= latest; };
    const auto ends = [&](const QXEJob* sub) { return RangeOf(sub->GetFinish()).low >= earliest; };
    const std::vector<QXEJob*>& subs = job.GetSubjobs();
    return std::any_of(subs.begin(), subs.end(), begins) && std::any_of(subs.begin(), subs.end(), ends) &&
           job.GetDuration()->StatedRange().low <= 0;
}

// False leaves everything as it was, so the parent can be tried again later. Sub-jobs at 0 to 3
// and 3 to 8 behind a common node put the parent's start at 0 and its finish at 8, with a duration
// of exactly 8. There must be at least one sub-job, or there is no node to measure from.
bool PlanBuilder::Join(Job& parent) {
    Time first = ProjectPlan::never, last = -ProjectPlan::never;
    int from = -1; // what they are measured from
    const bool isTight = !parent.job->GetTightSubjobs().empty();
    for (const QXEJob* sub : isTight ? parent.job->GetTightSubjobs() : parent.job->GetSubjobs())
        for (const Moment& moment : {MomentOf({sub, false}), MomentOf({sub, true})}) {
            const auto [node, later] = distances_.Find(moment.node);
            if (moment.doubt > 0 || moment.isEnd || (from >= 0 && node != from)) return false;
            from = node;
            first = std::min(first, later + moment.delay);
            last = std::max(last, later + moment.delay);
        }
    distances_.Join(from, parent.node, first);
    distances_.Join(from, parent.node + 1, last);
    parent.shortest = parent.longest = last - first;
    // From now on it needs people and crews like a plain job, in its block. It still has two
    // nodes, though, as its job remains complex.
    parent.isSpan = false;
    return true;
}

// A job with an open duration can't be as short as that if it has to last until something that comes at a fixed
// distance of its start, or so much later.
void PlanBuilder::LengthenJobs() {
    constexpr int mostRounds = 10; // some have to last until others end that become longer, too
    // Found once for all rounds: they rest on starts and on moments without doubt, which
    // lengthening doesn't move.
    const std::map<std::pair<int, int>, Time> lags = FindLagsBehindOpenJobs();
    bool isLonger = true;
    for (int round = 0; isLonger && round < mostRounds; ++round) {
        isLonger = false;
        for (const Arc& arc : arcs_) {
            const Moment first = MomentOf(arc.first), second = MomentOf(arc.second);
            if (second.doubt == 0 || second.isEnd) continue;
            const auto [from, begin] = distances_.Find(first.node);
            const auto [to, start] = distances_.Find(second.node);
            // Inside a block, a moment would make the units smaller.
            const bool isLater = arc.isStrict && (plan_.unit == 1 || from != to);
            const auto lag = lags.find({second.node, first.node});
            if (from != to && lag == lags.end()) continue;
            const Time later = from == to ? begin - start : lag->second;
            // How much the shortest duration falls short. If a job of 2 to 10 has to last until
            // something 6 behind its start, 6 - 2 = 4 are missing and its shortest becomes 6. The
            // doubt caps this, so that it can't exceed the longest.
            const Time missing = later + first.delay + arc.lag + isLater - second.delay;
            if (missing <= 0) continue;
            Find(arc.second.job)->shortest += std::min(missing, second.doubt);
            isLonger = true;
        }
    }
}

// From the start of one node to that of another, at least.
std::map<std::pair<int, int>, PlanBuilder::Time> PlanBuilder::FindLagsBehindOpenJobs() const {
    std::map<std::pair<int, int>, Time> lags;
    for (const Arc& arc : arcs_) {
        const Job& job = *Find(arc.first.job);
        const Moment first = MomentOf(arc.first), second = MomentOf(arc.second);
        if (arc.first.isFinish || job.longest <= job.shortest || second.doubt > 0 || second.isEnd) continue;
        // From node to node, a finish counts back by its duration: with a lag of 5 to the finish
        // of a job of 2, that job starts at least 3 later. Of several such arcs, the greatest lag
        // holds.
        const Time later = arc.lag + arc.isStrict - second.delay;
        const auto [lag, isNew] = lags.try_emplace({first.node, second.node}, later);
        if (!isNew) lag->second = std::max(lag->second, later);
    }
    return lags;
}

void PlanBuilder::MakeBlocks() {
    // Delays count from the earliest node of a set, so none is negative: nodes at -3, 0 and 4 get
    // 0, 3 and 7. Sets joined after this would no longer show in places_.
    std::vector<Time> first(distances_.Count(), ProjectPlan::never); // of each set
    for (int node = 0; node < distances_.Count(); ++node) {
        const auto [from, later] = distances_.Find(node);
        first[from] = std::min(first[from], later);
    }
    std::vector<int> blocks(distances_.Count(), -1);
    for (int node = 0; node < distances_.Count(); ++node) {
        const auto [from, later] = distances_.Find(node);
        if (blocks[from] < 0) {
            blocks[from] = int(plan_.blocks.size());
            plan_.blocks.emplace_back();
        }
        places_.push_back({blocks[from], later - first[from]});
    }
    for (const Job& job : jobs_) LimitStarts(job);
}

void PlanBuilder::LimitStarts(const Job& job) {
    // Narrows the block until this variable keeps its range: a job 4 behind the start of its block
    // that may start from 10 to 20 leaves the block 6 to 16. The length grows to reach the latest
    // end in the block.
    const auto limit = [&](const QXEIntVariable* variable, ProjectPlan::Place place, Time length) {
        ProjectPlan::Block& block = plan_.blocks[place.block];
        const boxarith::int_ival range = RangeOf(variable);
        block.earliest = std::max(block.earliest, range.low - place.delay);
        block.latest = std::min(block.latest, range.high - place.delay);
        block.length = std::max(block.length, place.delay + length);
        plan_.moments.push_back({place, variable->GetVarHandle(), job.job->IsComplex()});
    };
    // Uses what was stated rather than the current range. A stated finish counts back by the
    // longest duration, since the job may start that early and still end in time.
    const auto state = [&](const QXEIntVariable* variable, ProjectPlan::Place place, Time delay) {
        const Time earliest = std::max<Time>(0, Time(variable->StatedRange().low) - delay);
        ProjectPlan::Block& block = plan_.blocks[place.block];
        block.stated = std::max(block.stated, earliest - place.delay);
    };
    const bool isParent = job.job->IsComplex();
    const ProjectPlan::Place start = places_[job.node], finish = places_[job.node + int(isParent)];
    // Notes the number that the job's start is about to get in moments, so it has to come before
    // limit adds it.
    if (!isParent && IsNamed(*job.job)) plan_.named.push_back(int(plan_.moments.size()));
    limit(job.job->GetStart(), start, job.shortest);
    state(job.job->GetStart(), start, 0);
    if (isParent) limit(job.job->GetFinish(), finish, 0);
    state(job.job->GetFinish(), finish, isParent ? 0 : job.longest);
    plan_.blocks[start.block].teams = job.teams;
    if (job.isSpan) ReadTightEnds(job);
}

bool PlanBuilder::IsNamed(const QXEJob& job) const {
    return !named_.empty() &&
           (named_.count(job.GetStart()) || named_.count(job.GetDuration()) || named_.count(job.GetFinish()));
}

void PlanBuilder::ReadTightEnds(const Job& parent) {
    ProjectPlan::TightEnd start{places_[parent.node], false, {}}, finish{places_[parent.node + 1], true, {}};
    for (const QXEJob* sub : parent.job->GetTightSubjobs()) {
        const Moment first = MomentOf({sub, false}), last = MomentOf({sub, true});
        const ProjectPlan::Place from = places_[first.node], to = places_[last.node];
        start.moments.push_back(from);
        finish.moments.push_back({to.block, to.delay + last.delay});
    }
    // Parents without tight sub-jobs have no such ends. The two are added together here, but Sort
    // puts them in another order.
    if (start.moments.empty()) return;
    plan_.tightEnds.push_back(std::move(start));
    plan_.tightEnds.push_back(std::move(finish));
}

void PlanBuilder::MakeLinks() {
    for (const Arc& arc : arcs_) {
        const Moment from = MomentOf(arc.first), to = MomentOf(arc.second);
        const ProjectPlan::Place first = places_[from.node], second = places_[to.node];
        // Inside a block the distance is fixed already, so a link would have nothing to decide.
        if (first.block == second.block) continue;
        // Measured between the starts of the blocks: a finish 5 behind a job at delay 2, a lag of
        // 1 and a start at delay 3 give 2 + 5 + 1 - 3 = 5. A strict order adds one more. The doubt
        // tells how much of the lag may go if the second job lasts longer.
        const Time lag = first.delay + from.delay + arc.lag - second.delay - to.delay;
        const ProjectPlan::Link link{0, lag + arc.isStrict, to.doubt, from.isEnd, to.isEnd, arc.isStrict};
        plan_.blocks[first.block].after.push_back(link);
        // Both blocks keep a copy of the link, and each copy names the block at the other side.
        plan_.blocks[first.block].after.back().block = second.block;
        plan_.blocks[second.block].before.push_back(link);
        plan_.blocks[second.block].before.back().block = first.block;
    }
}

// ---- who works

ProjectPlan::Hold& PlanBuilder::HoldOf(Job& parent) {
    // Made when a parent first needs somebody, and found again after that. The reference holds
    // only until another parent gets its hold, as the list may move when it grows.
    if (parent.hold < 0) {
        parent.hold = int(plan_.holds.size());
        plan_.holds.emplace_back();
        ProjectPlan::Hold& hold = plan_.holds.back();
        hold.first = places_[parent.node].block;
        hold.last = places_[parent.node + 1].block;
        hold.isExact = places_[parent.node].delay == 0 && places_[parent.node + 1].delay == 0;
        hold.mayMove = distances_.IsAlone(parent.node);
        plan_.blocks[hold.first].holdsFrom.push_back(parent.hold);
        plan_.blocks[hold.last].holdsTo.push_back(parent.hold);
        for (const QXEJob* sub : parent.job->GetSubjobs()) {
            const ProjectPlan::Place start = places_[Find(sub)->node];
            hold.starts.push_back({start.block, start.delay});
        }
    }
    return plan_.holds[parent.hold];
}

void PlanBuilder::AddPeopleUse(Job& job, ProjectPlan::PeopleUse use) {
    // A parent of open length has no fixed time in one block, so its needs go to its hold, which
    // reaches from block to block.
    if (job.isSpan) {
        HoldOf(job).people.push_back(use);
        return;
    }
    const ProjectPlan::Place place = places_[job.node];
    use.delay += place.delay;
    const std::vector<int>& group = plan_.groups[use.group];
    // Where there is nothing to choose, the work is sure to fall to the first in the group.
    if (use.firstChoice < 0) plan_.people[group[0]].ownWork += use.duration;
    plan_.blocks[place.block].people.push_back(use);
}

void PlanBuilder::ReadUsers(Job& job) {
    for (const auto& usage : job.job->GetResourceUsages()) {
        // The same map serves pools and single resources. A resource gets a group of its own at
        // its first use, and later jobs find that one again.
        const auto [group, isNew] = groups_.try_emplace(usage->resource, int(plan_.groups.size()));
        if (isNew) plan_.groups.push_back({people_[usage->resource]});
        AddPeopleUse(job, {{0, job.shortest}, group->second, 1, usage->exclusive});
    }
    for (const QXEPoolUsage* usage : job.job->GetPoolUsages()) {
        // A usage that isn't strong needs one person fewer: 3 units ask for 2, and a single unit
        // for nobody.
        const int count = int(usage->GetUnits()) - (usage->IsStrong() ? 0 : 1);
        if (count <= 0) continue;
        const bool isByTeam = !job.teams.empty() && usage->GetVolume() && *usage->GetPowerName();
        AddPeopleUse(
            job,
            {{0, job.shortest}, groups_[usage->GetPool()], count, usage->IsExclusive(), choices_[usage], isByTeam});
    }
}

int PlanBuilder::AddPerson() {
    plan_.groups.push_back({int(plan_.people.size())});
    plan_.people.emplace_back();
    return int(plan_.groups.size()) - 1;
}

// What keeps jobs apart is one more person that they all need: for the whole time, or only when they start.
void PlanBuilder::AddPerson(const std::vector<QXEJob*>& jobs, bool wholeJobs) {
    const int group = AddPerson();
    for (const QXEJob* job : jobs)
        if (Job* known = Find(job); known && (wholeJobs || !job->IsComplex()))
            AddPeopleUse(*known, {{0, wholeJobs ? known->shortest : 1, wholeJobs}, group, 1, true});
}

// Jobs that are kept apart and start at different times: an empty one among them takes a moment of its own.
void PlanBuilder::SpaceEmptyJobs() {
    for (const std::vector<QXEJob*>& jobs : different_) {
        const std::set<const QXEJob*> different(jobs.begin(), jobs.end());
        for (const std::vector<QXEJob*>& apart : apart_) {
            std::vector<Job*> both;
            for (const QXEJob* job : apart)
                if (different.count(job) && Find(job) && !job->IsComplex()) both.push_back(Find(job));
            const auto isEmpty = [](const Job* job) { return job->shortest == 0; };
            // One job alone has nobody to be kept from, and without an empty one the people added
            // before do the work. Otherwise a job of 0 takes 1 here, and one of 4 keeps its 4.
            if (both.size() < 2 || std::none_of(both.begin(), both.end(), isEmpty)) continue;
            const int group = AddPerson();
            for (Job* job : both)
                AddPeopleUse(*job, {{0, std::max<Time>(job->shortest, 1), !isEmpty(job)}, group, 1, true});
        }
    }
}

// ---- crews and stocks

int PlanBuilder::AddCrew(int capacity) {
    plan_.crews.push_back(capacity);
    return int(plan_.crews.size()) - 1;
}

void PlanBuilder::AddCrewUse(const QXEJob* job, int crew, int amount) {
    Job* known = Find(job);
    if (!known || amount <= 0) return;
    if (known->isSpan) {
        // The time is left at 0, since how long the parent lasts is still open.
        HoldOf(*known).crews.push_back({{0, 0}, crew, amount});
        return;
    }
    const ProjectPlan::Place place = places_[known->node];
    plan_.blocks[place.block].crews.push_back({{place.delay, known->shortest}, crew, amount});
}

// What several jobs of a block need of a crew at the same time, they need together.
void PlanBuilder::AddUp(std::vector<ProjectPlan::CrewUse>& uses) {
    if (uses.size() < 2) return;
    // Each use adds its amount where it begins and takes it back where it ends. For one crew, 2
    // from 0 to 4 and 3 from 2 to 6 become 2 until 2, then 5 until 4, then 3 until 6.
    std::map<std::pair<int, Time>, int> changes; // by crew and time
    for (const ProjectPlan::CrewUse& use : uses) {
        changes[{use.crew, use.delay}] += use.amount;
        changes[{use.crew, use.delay + use.duration}] -= use.amount;
    }
    uses.clear();
    int amount = 0;
    for (auto change = changes.begin(); change != changes.end();) {
        const auto [crew, time] = change->first;
        amount += change->second;
        // An amount above 0 means that some use of this crew has yet to end, so there is a next
        // change, and it belongs to the same crew. This is why it can be read right after stepping
        // on.
        if (++change; amount > 0) uses.push_back({{time, change->first.second - time}, crew, amount});
    }
}

void PlanBuilder::AddStock(const QXEObject* stock, std::vector<ProjectPlan::Supply> supplies) {
    std::stable_sort(supplies.begin(), supplies.end(), [](const auto& a, const auto& b) { return a.time < b.time; });
    // Quantities become totals up to that time: 5, 3 and 2 turn into 5, 8 and 10. This needs the
    // supplies in order of time.
    for (std::size_t i = 1; i < supplies.size(); ++i) supplies[i].quantity += supplies[i - 1].quantity;
    stocks_[stock] = int(plan_.stocks.size());
    plan_.stocks.push_back(std::move(supplies));
}

// False tells the caller that the job can't take from a stock here, because it is unknown or a
// parent. An amount of 0 is fine but leaves no use, and a negative one is a gift that marks the
// plan as refilled. The stock must have been added before, or at throws.
bool PlanBuilder::AddStockUse(const QXEJob* job, const QXEObject* stock, double amount, ProjectPlan::Taking taking) {
    const Job* known = Find(job);
    if (!known || job->IsComplex()) return false;
    if (amount == 0) return true;
    const ProjectPlan::Place place = places_[known->node];
    plan_.isRefilled |= amount < 0;
    plan_.blocks[place.block].stocks.push_back(
        {{place.delay, known->shortest}, stocks_.at(stock), amount, taking, known->longest - known->shortest});
    return true;
}

// What some jobs of a block give, those behind them needn't find in the stock.
void PlanBuilder::ShareOut(std::vector<ProjectPlan::StockUse>& uses) {
    using Use = ProjectPlan::StockUse;
    const auto momentsOf = [](const Use& use) { // the first and the last one
        return std::pair{use.delay + (use.taking == ProjectPlan::Taking::atFinish ? use.duration : 0),
                         use.delay + (use.taking == ProjectPlan::Taking::atStart ? 0 : use.duration)};
    };
    const auto timesOf = [](const Use& use) {
        return use.taking == ProjectPlan::Taking::evenly ? double(use.duration) : 1;
    };
    // Gifts come first, so the loop below can end at the first use that takes something. Among
    // gifts and among takers, the earlier goes first.
    std::stable_sort(uses.begin(), uses.end(), [&](const Use& a, const Use& b) {
        return std::pair(a.amount > 0, momentsOf(a)) < std::pair(b.amount > 0, momentsOf(b));
    });
    for (const Use& gift : uses) {
        if (gift.amount > 0) return;
        double left = timesOf(gift) > 0 ? -gift.amount * timesOf(gift) : 0;
        const auto [first, last] = momentsOf(gift);
        for (Use& use : uses) {
            const auto [begin, end] = momentsOf(use);
            // What the job still has to find, over its whole time. If a gift of 6 meets an even
            // taking of 2 for 5 units of time, 10 are open, 6 are shared, and own grows by 6 / 5 =
            // 1.2. Gifts themselves and even takings without length have nothing open, so there is
            // no division by zero.
            const double open = (use.amount - use.own) * timesOf(use);
            if (use.stock != gift.stock || !(open > 0) || begin < first || end < last) continue;
            const double shared = std::min(left, open);
            left -= shared;
            use.own += shared / timesOf(use);
        }
    }
}

void PlanBuilder::RaiseStock(const QXEObject* stock, double amount) {
    // As the quantities are totals, each of them has to rise: 5 and 8 raised by 2 are 7 and 10.
    for (ProjectPlan::Supply& supply : plan_.stocks[stocks_.at(stock)]) supply.quantity += amount;
}

// What resources take for those who choose them. For all others, the stocks have told already.
void PlanBuilder::ReadTakings() {
    for (const QXEResource* resource : scheduler_.resources)
        for (const QXEQuantityResourceUsage* usage : resource->GetQuantityUsages()) {
            const auto stock = stocks_.find(usage->GetResource());
            double low, high;
            usage->GetAmount()->GetValue(low, high);
            // The least amount counts, and a resource that may take nothing is left out.
            if (stock == stocks_.end() || low <= 0) continue;
            plan_.people[people_[resource]].takings.push_back(
                {stock->second, low, ProjectPlan::Taking(usage->GetType())});
        }
}

// ---- the order in which blocks can be placed

// Where they wait for each other in a circle, as those at the same time do, any one may be the first.
void PlanBuilder::Sort() {
    std::vector<ProjectPlan::Block>& blocks = plan_.blocks;
    std::vector<int>& order = plan_.order;
    std::vector<int> waitsFor(blocks.size()), &rank = ranks_;
    rank.assign(blocks.size(), -1);
    // Links with a negative lag, such as those for a longest duration, don't make a block wait.
    for (std::size_t b = 0; b < blocks.size(); ++b)
        for (const ProjectPlan::Link& link : blocks[b].before) waitsFor[b] += link.lag >= 0;
    const auto place = [&](int b) {
        rank[b] = int(order.size());
        order.push_back(b);
    };
    std::size_t next = 0;
    const auto placeFollowers = [&] {
        for (; next < order.size(); ++next)
            for (const ProjectPlan::Link& link : blocks[order[next]].after)
                if (link.lag >= 0 && --waitsFor[link.block] == 0 && rank[link.block] < 0) place(link.block);
    };
    for (int b = 0; b < int(blocks.size()); ++b)
        if (waitsFor[b] == 0) place(b);
    placeFollowers();
    for (int b = 0; b < int(blocks.size()); ++b) {
        if (rank[b] >= 0) continue;
        place(b);
        placeFollowers();
    }
    FindKnots(plan_);
    // The ranks are numbered anew from the order as it stands after FindKnots. A link orders only
    // if it leads from a lower rank to a higher one, so the ordering links can't form a circle,
    // and both copies of a link agree.
    for (std::size_t i = 0; i < order.size(); ++i) rank[order[i]] = int(i);
    for (std::size_t b = 0; b < blocks.size(); ++b) {
        for (ProjectPlan::Link& link : blocks[b].after) link.orders = link.lag >= 0 && rank[b] < rank[link.block];
        for (ProjectPlan::Link& link : blocks[b].before) link.orders = link.lag >= 0 && rank[link.block] < rank[b];
    }
    const auto fromInside = [&](const ProjectPlan::TightEnd& end) {
        // Starts get negative ranks and so come before the finishes. Starts at ranks 1 and 3 and
        // finishes at 4 and 7 are taken as 3, 1, 4, 7, from the inner ones to the outer.
        return end.isFinish ? rank[end.end.block] : -rank[end.end.block];
    };
    std::stable_sort(plan_.tightEnds.begin(), plan_.tightEnds.end(),
                     [&](const auto& a, const auto& b) { return fromInside(a) < fromInside(b); });
}

void PlanBuilder::FindNeighbours(const Job& parent) {
    ProjectPlan::Hold& hold = plan_.holds[parent.hold];
    std::set<int> inside, before, after;
    std::vector<const Job*> jobs{&parent};
    // The list grows while it is read, until the sub-jobs of sub-jobs are in it at every depth.
    for (std::size_t i = 0; i < jobs.size(); ++i) {
        inside.insert(places_[jobs[i]->node].block);
        if (jobs[i]->job->IsComplex()) inside.insert(places_[jobs[i]->node + 1].block);
        for (const QXEJob* sub : jobs[i]->job->GetSubjobs()) jobs.push_back(Find(sub));
    }
    const auto add = [&](const std::vector<ProjectPlan::Link>& links, std::set<int>& found) {
        for (const ProjectPlan::Link& link : links)
            if (link.orders && !inside.count(link.block)) found.insert(link.block);
    };
    for (const int b : inside) {
        add(plan_.blocks[b].before, before);
        add(plan_.blocks[b].after, after);
    }
    hold.before.assign(before.begin(), before.end());
    hold.after.assign(after.begin(), after.end());
    // Reads the ranks and the ordering links, so Sort must have run.
    hold.shortest = ShortestTime(hold, inside);
}

// The longest way through what is inside.
PlanBuilder::Time PlanBuilder::ShortestTime(const ProjectPlan::Hold& hold, const std::set<int>& inside) const {
    std::vector<int> order(inside.begin(), inside.end());
    std::sort(order.begin(), order.end(), [this](int a, int b) { return ranks_[a] < ranks_[b]; });
    std::unordered_map<int, Time> later{{hold.first, 0}}; // than the first block
    for (const int b : order) {
        const auto from = later.find(b);
        if (from == later.end()) continue;
        // Copied, because adding a block to the map below may make the iterator invalid.
        const Time start = from->second;
        for (const ProjectPlan::Link& link : plan_.blocks[b].after)
            if (link.orders && inside.count(link.block))
                later[link.block] = std::max(later[link.block], start + link.lag - link.isStrict - link.doubt);
    }
    return later[hold.last];
}

void PlanBuilder::Measure() {
    std::vector<ProjectPlan::Block>& blocks = plan_.blocks;
    // The head becomes the least time before the block starts, and the tail the least time from
    // its start until everything behind it is over.
    for (ProjectPlan::Block& block : blocks) {
        block.head = block.stated;
        block.tail = block.length;
    }
    // Forwards for heads and backwards for tails, so that each value is final before a neighbour
    // builds on it. A block of length 5 with a lag of 6 to one with a tail of 4 gets a tail of 10.
    for (const int b : plan_.order)
        for (const ProjectPlan::Link& link : blocks[b].after)
            if (link.orders)
                blocks[link.block].head = std::max(blocks[link.block].head, blocks[b].head + link.lag - link.doubt);
    for (auto b = plan_.order.rbegin(); b != plan_.order.rend(); ++b)
        for (const ProjectPlan::Link& link : blocks[*b].after)
            if (link.orders)
                blocks[*b].tail = std::max(blocks[*b].tail, link.lag - link.doubt + blocks[link.block].tail);
}
