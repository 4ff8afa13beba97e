/*
 * Each plan grows from a hidden schedule: jobs are drawn one by one and put on the people who are
 * free earliest, and their hours are noted. Statements about orders, phases, stocks, dates and the
 * like are then drawn so that these noted hours fulfil them. Statements about a single job are
 * made while it is added; the others follow when all jobs are there, as they read the finished
 * list. The hours never reach the engine as a solution, only as limits derived from them. The main
 * function times the search over a row of seeds, first without a goal and then for the shortest
 * schedule.
 */
#include "scheduler/engine/bench/TimedPlan.h"

#include <map>

// Unusual mixtures of all that can be said about a plan. Each is made around a schedule that is then forgotten, and
// everything said is true of that: so there is a schedule, and whoever plans may expect one at once.
//
//     bench_scheduler_engine_mixtures [kind of statement...] [jobs=N] [limit=SECONDS] [plans=N] [seed=FIRST] [each]
//
// Without kinds, each plan has some of them; else these. Plans have 30 to 300 jobs, or so many. `each` prints every
// plan.
namespace {

// The hidden schedule counts in hours throughout; times are multiplied by unit_ only where they
// are handed to the engine or written into a text.
constexpr int day = 8; // hours

class Mixture : public TimedPlan {
public:
    // The order matters: people must exist before jobs choose among them, and has_ must be filled
    // before the first job, as addJob asks it. With no kinds named, each is in the plan with a
    // chance of one in three. With kinds named nothing is drawn here, so the same seed then gives
    // other jobs.
    Mixture(unsigned seed, int count, const TimedOptions& options) : TimedPlan(seed), unit_(units[seed % 3]) {
        makePeople(count);
        for (const auto& [name, say] : statements()) {
            has_[name] = options.names.empty() ? pick(0, 2) == 0 : options.wants(name);
            if (has_[name]) kinds += std::string(kinds.empty() ? "" : " ") + name;
        }
        for (int i = 0; i < count; ++i) addJob();
        // Only now is the list of jobs complete. The statements take references and pointers into
        // it, which stay valid because it no longer grows.
        for (const auto& [name, say] : statements())
            if (has_[name]) (this->*say)();
    }

    // Seconds to the first schedule, or to the end of the search for the shortest; -1: none.
    double find(bool hasGoal) {
        // With a goal, the time counts whether or not the shortest length was proven.
        if (!hasGoal) return first();
        bool isProven = false;
        return shortest(isProven) < 0 ? -1 : seconds() - timer.start;
    }

    std::string kinds; // of statements

private:
    static constexpr int units[] = {1, 60, 3600};
    struct Job {
        std::string name;
        IQXEJob* job;
        // The place in the hidden schedule. Every later statement is checked against these two
        // hours or derived from them.
        int start, finish; // in hours
        std::vector<int> people;
    };
    using Say = void (Mixture::*)();

    const int unit_;
    std::map<std::string, bool> has_;
    std::vector<IQXEResource*> people_, machines_;
    // The hour from which each person or machine is free in the hidden schedule. Machine m has the
    // index people_.size() + m.
    std::vector<int> free_, speeds_;
    // Runs parallel to pools_: skills_[i] has the indexes of the people in pools_[i].
    std::vector<std::vector<int>> skills_;
    std::vector<IQXEResourcePool*> pools_;
    std::vector<Job> jobs_;

    // The order of this table is also the order in which random numbers are drawn, so moving a row
    // changes the plans of all seeds that use it.
    static std::vector<std::pair<const char*, Say>> statements() {
        return {{"open", &Mixture::nothing},     {"speeds", &Mixture::nothing},   {"teams", &Mixture::nothing},
                {"sharing", &Mixture::nothing},  {"lacking", &Mixture::nothing},  {"machines", &Mixture::nothing},
                {"orders", &Mixture::addOrders}, {"phases", &Mixture::addPhases}, {"halls", &Mixture::addHalls},
                {"crews", &Mixture::addCrew},    {"stocks", &Mixture::addStock},  {"absences", &Mixture::addAbsences},
                {"dates", &Mixture::addDates},   {"apart", &Mixture::addApart},   {"conveyors", &Mixture::addConveyor},
                {"texts", &Mixture::addTexts}};
    }
    void nothing() {} // said with each job

    // True with a chance of one in `all` if the plan has this kind. Without the kind no random
    // number is drawn.
    bool isOneOf(const char* kind, int all) { return has_[kind] && pick(1, all) == 1; }
    Job& anyJob() { return jobs_[pick(0, int(jobs_.size()) - 1)]; }
    int end() const {
        int last = 0;
        for (const Job& job : jobs_) last = std::max(last, job.finish);
        return last;
    }

    void makePeople(int count) {
        IQXEResourceClass& person = IQXEResourceClass::create("Person", &s);
        person.QXIAddSlot(&IQXEIntVariable::create("Speed", &s));
        // 30 jobs get 3 people and 2 machines, 300 jobs get 20 people and 7 machines.
        const int people = std::clamp(count / 15, 3, 20);
        for (int i = 0; i < people; ++i) {
            people_.push_back(&IQXEResource::create("Person", &s, &person));
            speeds_.push_back(pick(1, 3));
            people_.back()->QXIGetSlot("Speed")->SetValue(speeds_.back());
        }
        for (int i = 0; i <= people / 3; ++i) machines_.push_back(&IQXEResource::create("Machine", &s, nullptr));
        free_.resize(people_.size() + machines_.size()); // first the people
        // Person p surely belongs to pool p % 3, and to each other pool with a chance of one in
        // four. As there are at least three people, no pool is empty, which addJob relies on.
        for (int i = 0; i < 3; ++i) {
            pools_.push_back(&IQXEResourcePool::create(&s));
            skills_.emplace_back();
            for (int p = 0; p < people; ++p)
                if (p % 3 == i || pick(0, 3) == 0) {
                    pools_.back()->QXIAddResource(*people_[p]);
                    skills_.back().push_back(p);
                }
        }
    }

    // Extends the hidden schedule by one job and tells the engine what the job needs, but not when
    // it takes place.
    void addJob() {
        const std::string name = "J" + std::to_string(jobs_.size() + 1);
        IQXEJob& job = IQXEJob::create(name.c_str(), &s, nullptr);
        names_.names[name] = &job;
        const int skill = pick(0, 2);
        std::vector<int> people = skills_[skill];
        // Those who are free first come to the front, so that cutting the list below keeps them.
        std::sort(people.begin(), people.end(), [this](int a, int b) { return free_[a] < free_[b]; });
        const int count = people.size() > 1 && isOneOf("teams", 4) ? 2 : 1;
        people.resize(count);
        const int duration = pick(1, 8);
        IQXEIntVariable* volume = nullptr;
        if (isOneOf("speeds", 3)) {
            int speed = 0;
            for (const int person : people) speed += speeds_[person];
            volume = &IQXEIntVariable::create("Volume", &s);
            // The work is what these people do together in the hidden duration. Speeds 2 and 3 for
            // 4 hours in units of 60 give 5 * 4 * 60 = 1200, which at speed 5 is again 240 units.
            // No duration is set for such a job.
            volume->SetValue(speed * duration * unit_);
        } else if (isOneOf("open", 3)) {
            // The range has to include the hidden duration: with 5 hours and the picks 2 and 3 it
            // is 3 to 8. The lower end stays at one hour or more.
            job.SetDurationValue(std::max(1, duration - pick(0, 2)) * unit_, (duration + pick(0, 4)) * unit_);
        } else {
            job.SetDurationValue(duration * unit_);
        }
        // In the hidden schedule nobody has two jobs at once, so it fits whether or not the job
        // wants its people alone.
        const bool isAlone = !isOneOf("sharing", 3);
        if (count == 1 && pick(0, 3) == 0)
            job.QXIAttachResource(people_[people[0]], "", isAlone, "Speed", volume);
        else
            job.QXIAttachPool(pools_[skill], count, isAlone, volume || !isOneOf("lacking", 3), "Speed", volume);
        if (isOneOf("machines", 3)) {
            // The machine joins the list under its index in free_, so that the lines below wait
            // for it and occupy it like a person.
            people.push_back(pick(int(people_.size()), int(free_.size()) - 1));
            job.QXIAttachResource(machines_[people.back() - people_.size()], "", true, nullptr, nullptr);
        }
        // The job begins when the last of its people and its machine is free. If they are free at
        // 3 and 7 and it takes 4 hours, it begins at 7 and all are free again at 11.
        int start = 0;
        for (const int person : people) start = std::max(start, free_[person]);
        for (const int person : people) free_[person] = start + duration;
        jobs_.push_back({name, &job, start, start + duration, people});
    }

    // Makes as many attempts as there are jobs. Pairs that are the same job, run backwards or lie
    // more than 24 hours apart are passed over, so there are usually fewer orders than jobs.
    void addOrders() {
        for (std::size_t i = 0; i < jobs_.size(); ++i) {
            const Job &one = anyJob(), &other = anyJob();
            if (&one == &other) continue;
            const auto ends = JobSlotsPair(pick(0, 3));
            const int from = ends == jspStartStart || ends == jspStartFinish ? one.start : one.finish;
            const int to = ends == jspStartStart || ends == jspFinishStart ? other.start : other.finish;
            if (to < from || to - from > 3 * day) continue;
            // Each kind is drawn to fit the true distance. With a lag of 5 the distance is exactly
            // 5, or at most 5 to 13, or at least -1 to 4. The last stops at lag - 1 so that it
            // also holds as a strict relation; with a lag of 0 only -1 is left.
            const int kind = pick(0, 9), lag = to - from;
            if (kind == 0)
                IQXEConstraintJobOrder::create(one.job, other.job, ends, rtEqual, lag * unit_, &s);
            else if (kind < 3)
                IQXEConstraintJobOrder::create(one.job, other.job, ends, rtGreaterEqual, (lag + pick(0, day)) * unit_,
                                               &s);
            else
                IQXEConstraintJobOrder::create(one.job, other.job, ends, pick(0, 1) ? rtLessEqual : rtLess,
                                               pick(-1, std::max(-1, lag - 1)) * unit_, &s);
        }
    }

    // Of these sub-jobs, so many of ten have the parent begin and end with them, and then the outermost do.
    IQXEJob& addParent(const std::vector<int>& jobs, int tight) {
        // The number is the count of names so far. Each parent adds one, so no name comes twice.
        const std::string name = "Phase" + std::to_string(names_.names.size());
        IQXEJob& parent = IQXEJob::create(name.c_str(), &s, nullptr);
        names_.names[name] = &parent;
        const auto [first, last] = spanOf(jobs);
        for (const int job : jobs) {
            // If tight is 0, no sub-job is bound to the parent's ends. If it is 5, the outermost
            // are and about half of the rest; if it is 10, all are.
            const bool isOutermost = jobs_[job].start == first || jobs_[job].finish == last;
            parent.QXIAddSubjob(jobs_[job].job, tight > 0 && (isOutermost || pick(0, 9) < tight));
        }
        return parent;
    }
    // Sorts the jobs by start, cuts the row into runs of 2 to 8 and keeps about half of them. No
    // job is in two groups of one call; the last run may be a single job.
    std::vector<std::vector<int>> someTogether() { // jobs that begin about the same time
        std::vector<int> order;
        for (std::size_t i = 0; i < jobs_.size(); ++i) order.push_back(int(i));
        std::sort(order.begin(), order.end(), [this](int a, int b) { return jobs_[a].start < jobs_[b].start; });
        std::vector<std::vector<int>> groups;
        for (std::size_t first = 0; first < order.size();) {
            const std::size_t end = std::min(order.size(), first + std::size_t(pick(2, 8)));
            if (pick(0, 1)) groups.emplace_back(order.begin() + int(first), order.begin() + int(end));
            first = end;
        }
        return groups;
    }
    // The first start and the last finish of these jobs; the list must not be empty.
    std::pair<int, int> spanOf(const std::vector<int>& jobs) const {
        std::pair<int, int> span{jobs_[jobs[0]].start, 0};
        for (const int job : jobs)
            span = {std::min(span.first, jobs_[job].start), std::max(span.second, jobs_[job].finish)};
        return span;
    }

    void addPhases() {
        IQXEJob* before = nullptr;
        int end = 0;
        for (const std::vector<int>& jobs : someTogether()) {
            IQXEJob& phase = addParent(jobs, pick(0, 2) * 5);
            const auto [first, last] = spanOf(jobs);
            // The limit is at least the hidden length, with up to a day to spare.
            if (pick(0, 1)) phase.SetDurationValue(0, (last - first + pick(0, day)) * unit_);
            // Groups are sorted by start, not by finish, so the order of the finishes is stated
            // only where the hidden schedule keeps it.
            if (before && end <= last && pick(0, 1))
                IQXEConstraintJobOrder::create(before, &phase, jspFinishFinish, rtLessEqual, 0, &s);
            before = &phase;
            end = last;
        }
    }

    void addHalls() {
        IQXEResourcePool& halls = IQXEResourcePool::create(&s);
        std::vector<std::pair<int, int>> spans;
        for (const std::vector<int>& jobs : someTogether()) {
            addParent(jobs, 10).QXIAttachPool(&halls, 1, true, true, nullptr, nullptr);
            spans.push_back(spanOf(jobs));
        }
        // The halls can be counted only when all spans are known, so they enter the pool after the
        // jobs have been given it. There are as many as the hidden schedule uses at its busiest
        // time.
        for (int left = most(spans, std::vector<int>(spans.size(), 1)); left > 0; --left)
            halls.QXIAddResource(IQXEResource::create("Hall", &s, nullptr));
    }
    // That is taken at once.
    static int most(const std::vector<std::pair<int, int>>& spans, const std::vector<int>& amounts) {
        // The sum can only rise where a span begins, so looking at the beginnings is enough. Ends
        // don't count: for the spans 0-4, 2-6 and 4-8 with amounts 2, 3 and 1, the sums are 2, 5
        // and 4, and the answer is 5. Without spans it is 1.
        int most = 1;
        for (const auto& [time, end] : spans) {
            int now = 0;
            for (std::size_t i = 0; i < spans.size(); ++i)
                if (spans[i].first <= time && time < spans[i].second) now += amounts[i];
            most = std::max(most, now);
        }
        return most;
    }

    void addCrew() {
        IQXEDiscreteResource& crew = IQXEDiscreteResource::create("Crew", &s, nullptr);
        std::vector<std::pair<int, int>> spans;
        std::vector<int> amounts;
        for (const Job& job : jobs_) {
            if (pick(0, 2)) continue;
            const int amount = pick(1, 5);
            spans.push_back({job.start, job.finish});
            amounts.push_back(amount);
            job.job->QXIAttachDiscreteResource(
                &IQXEDiscreteResourceUsage::create("", &crew, amount, amount + pick(0, 1), &s));
        }
        // The smaller amount of each usage is enough for the hidden schedule, so the capacity is
        // measured by those.
        const int capacity = most(spans, amounts) + pick(0, 2);
        crew.SetCapacityValue(capacity, capacity);
    }

    // Each day brings what is needed in it, and sometimes a little more.
    void addStock() {
        IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
        std::map<int, int> needed;
        for (const Job& job : jobs_) {
            if (pick(0, 2)) continue;
            const auto type = ConsumptionType(pick(0, 2));
            const int amount = pick(1, 5);
            const int time = type == consumedAtFinish ? job.finish : job.start;
            // A rate per hour is spread over the units of an hour: 3 per hour in units of 60 is
            // 0.05 per unit, and over 4 hours again 12, which is what the next line adds.
            const double each = type == consumedPerTime ? double(amount) / unit_ : amount;
            // What a job uses over time is booked in full on the day it begins, so it is there
            // even if the job runs into the next day.
            needed[time / day] += (type == consumedPerTime ? amount * (job.finish - job.start) : amount) + pick(0, 1);
            job.job->QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &stock, each, each, type, &s));
        }
        // Day 0 has no delivery; its need is the initial quantity, zero if no job uses anything
        // that day. Later days get theirs at their first hour, before any job of that day can take
        // it.
        stock.SetInitialQuantityValue(needed[0], needed[0]);
        for (const auto& [date, amount] : needed)
            if (date > 0) stock.AddBreak(date * day * unit_, date * day * unit_, amount, amount);
    }

    void addAbsences() {
        for (std::size_t i = 0; i < people_.size(); ++i) {
            if (pick(0, 1)) continue;
            IQXEJob& absence = IQXEJob::create("Away", &s, nullptr);
            absence.SetDurationValue(day * unit_);
            // After the last job free_ has the end of each person's work, so an absence from then
            // on can't meet a job of the hidden schedule.
            absence.SetStartValue((free_[i] + pick(0, day)) * unit_);
            absence.QXIAttachResource(people_[i], "", true, nullptr, nullptr);
        }
    }

    void addDates() {
        for (const Job& job : jobs_) {
            if (pick(0, 2)) continue;
            // Either an earliest start up to 16 hours before the hidden one, but not below 0, or a
            // latest finish up to 24 hours after it.
            if (pick(0, 1))
                job.job->SetStartValue(std::max(0, job.start - pick(0, 2 * day)) * unit_, s.GetIntBound());
            else
                job.job->SetFinishValue(0, (job.finish + pick(0, 3 * day)) * unit_);
        }
    }

    void addApart() {
        IQXEJobPool& pool = IQXEJobPool::create(&s);
        std::vector<const Job*> chosen;
        for (const Job& job : jobs_) {
            // A job qualifies if it overlaps none of those chosen before; one may begin at the
            // hour another ends. The first always qualifies.
            const bool isApart = std::all_of(chosen.begin(), chosen.end(), [&](const Job* other) {
                return other->finish <= job.start || job.finish <= other->start;
            });
            if (!isApart || pick(0, 2) == 0) continue;
            chosen.push_back(&job);
            pool.QXIAddJob(*job.job);
        }
        IQXEConstraintUnsimultJobs::create(&pool, &s);
    }

    void addConveyor() {
        IQXEJobPool& pool = IQXEJobPool::create(&s);
        // Lets in only one job for each starting hour. The count goes up only for jobs that were
        // picked, so one left out doesn't block the next.
        std::map<int, int> starts;
        for (const Job& job : jobs_)
            if (pick(0, 1) && starts[job.start]++ == 0) pool.QXIAddJob(*job.job);
        IQXEConstraintConveyorJobs::create(&pool, &s);
    }

    void addTexts() {
        const auto time = [this](int hours) { return std::to_string(hours * unit_); };
        for (int left = pick(1, 8); left > 0; --left) {
            const Job &one = anyJob(), &other = anyJob();
            const int date = pick(0, end()), apart = std::abs(one.start - other.start);
            // All six are written with the hidden hours and one is taken. Where a statement could
            // be false, its opposite is used: with starts 9 and 5 and the date 7, "one <= 7 or
            // other >= 7" fails, so it becomes "one > 7 or other < 7". In the last, if both finish
            // after the date, their sum does too.
            const std::string statements[] = {
                one.start <= date || other.start >= date
                    ? one.name + ".Start <= " + time(date) + " or " + other.name + ".Start >= " + time(date)
                    : one.name + ".Start > " + time(date) + " or " + other.name + ".Start < " + time(date),
                "abs(" + one.name + ".Start - " + other.name + ".Start) <= " + time(apart + pick(0, day)),
                one.name + ".Start != " + time(date == one.start ? date + 1 : date),
                "mod(" + one.name + ".Start, " + time(day) + ") <= " + time(one.start % day + pick(0, 2)),
                "max(" + one.name + ".Finish, " + other.name +
                    ".Finish) <= " + time(std::max(one.finish, other.finish) + pick(0, day)),
                one.finish <= date || other.finish <= date
                    ? one.name + ".Finish > " + time(date) + " -> " + other.name + ".Finish <= " + time(date)
                    : one.name + ".Finish + " + other.name + ".Finish > " + time(date),
            };
            text_ += statements[pick(0, int(std::size(statements)) - 1)] + ";\n";
        }
    }
};

} // namespace

int main(int count, char** arguments) {
    TimedOptions options{.plans = 100};
    options.read(count, arguments);
    // Both rounds use the same seeds, so their results are about the same plans.
    for (const bool hasGoal : {false, true}) {
        int without = 0;
        double slowest = 0, sum = 0;
        for (int i = 0; i < options.plans; ++i) {
            const unsigned seed = options.seed + unsigned(i);
            // The sizes are scattered over 30 to 300: seed 1 gives 30 + 97 = 127, seed 3 gives 30
            // + 291 % 271 = 50. Only the first number given with jobs= is used.
            const int jobs = options.jobs.empty() ? 30 + int(seed * 97 % 271) : options.jobs[0];
            Mixture plan(seed, jobs, options);
            plan.timer.limit = options.limit;
            const double time = plan.find(hasGoal);
            if (time < 0) ++without;
            slowest = std::max(slowest, time);
            // A failure comes as -1 and must not shorten the sum; the average below divides by the
            // successes only, or by 1 if there are none.
            sum += std::max(0.0, time);
            if (options.each || time < 0)
                std::printf("  seed %6u, %3d jobs: %s after %.3f s (%s)\n", seed, jobs,
                            time < 0 ? "no schedule" : "found", seconds() - plan.timer.start, plan.kinds.c_str());
            std::fflush(stdout);
        }
        std::printf("%s: %d of %d plans have no schedule; the others one after %.3f s, at most %.3f s\n",
                    hasGoal ? "shortest" : "without a goal", without, options.plans,
                    sum / std::max(1, options.plans - without), slowest);
        std::fflush(stdout);
    }
}
