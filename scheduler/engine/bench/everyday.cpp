/*
 * Makes random but repeatable plans and times the scheduler on them. A plan's constructor creates
 * resources first, then jobs that use them, and then perhaps phases, deliveries and absences. On
 * the way it books the work of pools, machines and crew and the earliest end of each job, from
 * which bound() takes its lower limit. Whoever adds something that takes up people's time has to
 * book it as well, or the limit gets less close. main chooses sizes and units and leaves the
 * timing to timePlans.
 */
#include "scheduler/engine/bench/TimedPlan.h"

#include <memory>

// Plans that people make every day: who does what and when. Jobs need somebody from a pool, or one certain person, a
// crew or a machine, come in phases and orders, and take what is delivered. From the beginning of the generation on:
// when the first schedule is there, and how far the best is above a lower bound after that many seconds.
//
//     bench_scheduler_engine_everyday [jobs=N...] [limit=SECONDS] [plans=N] [seed=FIRST] [away] [each]
//
// Other seeds make other plans; with `away` some people are away for a day, and some jobs can't begin before theirs.
// `each` prints every plan.
namespace {

class Everyday : public TimedPlan {
public:
    Everyday(unsigned seed, int count, int unit, bool away) : TimedPlan(seed), unit_(unit) {
        makeResources(count);
        for (int i = 0; i < count; ++i) addJob(i);
        if (pick(0, 1)) addPhases(count);
        if (pick(0, 1)) addDeliveries();
        // As dates come last, the random picks before them are the same with and without `away`,
        // and a seed gives the same jobs in both cases.
        if (away) addDates();
    }

    // What the work of people and machines, and orders, allow at least.
    long bound() const { return long(leastUnits()) * unit_; }

private:
    const int unit_;
    std::vector<IQXEJob*> jobs_;
    std::vector<int> durations_;
    std::vector<long> ends_; // earliest, by the orders
    std::vector<IQXEResource*> people_, machines_;
    std::vector<IQXEResourcePool*> pools_;
    IQXEDiscreteResource* crew_ = nullptr;
    // The number that can work at once, and the units of work. Pools come first, then machines,
    // then the crew; addJob finds the entries by this order.
    std::vector<std::pair<int, long>> work_; // of each pool, machine and crew

    int leastUnits() const {
        long least = 0;
        for (const long end : ends_) least = std::max(least, end);
        // Rounded up: 10 units of work for a pool of 3 take at least (10 + 2) / 3 = 4.
        for (const auto& [people, work] : work_) least = std::max(least, (work + people - 1) / people);
        return int(least);
    }

    void makeResources(int count) {
        // 100 jobs get 4 people in one pool; 1000 jobs get 40 people in 8 pools of 5.
        const int people = std::clamp(count / 25, 3, 40), pools = std::max(1, people / 5);
        for (int i = 0; i < people; ++i) people_.push_back(&IQXEResource::create("Person", &s, nullptr));
        for (int i = 0; i < pools; ++i) {
            pools_.push_back(&IQXEResourcePool::create(&s));
            // Person k belongs to pool k % pools. addJob and addDates rely on this when they book
            // the work of a certain person.
            for (int k = i; k < people; k += pools) pools_.back()->QXIAddResource(*people_[k]);
            work_.push_back({int(pools_.back()->Count()), 0});
        }
        for (int i = 0; i < people / 2; ++i) machines_.push_back(&IQXEResource::create("Machine", &s, nullptr));
        for (std::size_t i = 0; i < machines_.size(); ++i) work_.push_back({1, 0});
        crew_ = &IQXEDiscreteResource::create("Crew", &s, nullptr);
        crew_->SetCapacityValue(people, people);
        work_.push_back({people, 0});
    }

    void addJob(int number) {
        IQXEJob* job = &IQXEJob::create("Job", &s, nullptr);
        const int duration = pick(1, 8);
        job->SetDurationValue(duration * unit_);
        long start = 0;
        // About a third of the jobs wait for one or two of the 20 before them. Those have lower
        // numbers, so there can be no cycle, and their entries in ends_ exist already.
        if (number > 0 && pick(0, 2) == 0)
            for (int i = pick(1, 2); i > 0; --i) {
                const int before = pick(std::max(0, number - 20), number - 1);
                IQXEConstraintJobOrder::create(jobs_[before], job, jspFinishStart, rtLessEqual, 0, &s);
                start = std::max(start, ends_[before]);
            }
        // 0 to 5 take somebody from a pool, 6 and 7 a certain person, 8 the crew, and 9 nobody.
        const int need = pick(0, 9), pool = pick(0, int(pools_.size()) - 1);
        if (need < 6) {
            job->QXIAttachPool(pools_[pool], 1, true, true, nullptr, nullptr);
            work_[pool].second += duration;
        } else if (need < 8) {
            const int person = pick(0, int(people_.size()) - 1);
            job->QXIAttachResource(people_[person], "", true, nullptr, nullptr);
            work_[person % int(pools_.size())].second += duration;
        } else if (need < 9) {
            const int amount = pick(1, 2);
            job->QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", crew_, amount, amount, &s));
            // Two of the crew for 4 units are 8 units of work, to be shared by its whole capacity.
            work_.back().second += duration * amount;
        }
        if (!machines_.empty() && pick(0, 3) == 0) {
            const int machine = pick(0, int(machines_.size()) - 1);
            job->QXIAttachResource(machines_[machine], "", true, nullptr, nullptr);
            work_[pools_.size() + machine].second += duration;
        }
        jobs_.push_back(job);
        durations_.push_back(duration);
        ends_.push_back(start + duration);
    }

    void addPhases(int count) {
        // 100 jobs make phases of 16, which gives seven, the last with 4 jobs.
        const int size = std::max(3, count / 6);
        IQXEJob* before = nullptr;
        for (int first = 0; first < count; first += size) {
            IQXEJob* phase = &IQXEJob::create("Phase", &s, nullptr);
            for (int i = first; i < std::min(count, first + size); ++i) phase->QXIAddSubjob(jobs_[i], false);
            // A phase begins at least one unit after the one before. bound() doesn't count this,
            // so it stays a lower limit, if a less close one.
            if (before) IQXEConstraintJobOrder::create(before, phase, jspStartStart, rtLessEqual, unit_, &s);
            before = phase;
        }
    }

    void addDates() {
        constexpr int day = 8;
        // This is asked before absences are booked. With a least length of 100 units, 100 * 3 / 4
        // / 8 is 9, so dates fall between 0 and 72 units.
        const int days = std::max(1, leastUnits() * 3 / 4 / day);
        for (std::size_t i = 0; i < people_.size(); i += 3) {
            IQXEJob* absence = &IQXEJob::create("Absence", &s, nullptr);
            const int start = pick(0, days) * day * unit_;
            absence->SetDurationValue(day * unit_);
            // Equal ends fix the absence in time. It is a job that needs the person, so other jobs
            // of theirs have to go around it.
            absence->SetStartValue(start, start);
            absence->QXIAttachResource(people_[i], "", true, nullptr, nullptr);
            work_[i % pools_.size()].second += day;
        }
        for (std::size_t i = 0; i < jobs_.size(); ++i) {
            if (pick(0, 3)) continue;
            const int start = pick(0, days) * day;
            jobs_[i]->SetStartValue(start * unit_, s.GetIntBound());
            // Jobs that wait for this one keep the ends they had. The bound may thus be lower than
            // it could be, but not too high.
            ends_[i] = std::max<long>(ends_[i], start + durations_[i]);
        }
    }

    void addDeliveries() {
        IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
        int needed = 0;
        for (IQXEJob* job : jobs_) {
            if (pick(0, 4)) continue;
            const int amount = pick(1, 5);
            needed += amount;
            job->QXIAttachQuantityResource(
                &IQXEQuantityResourceUsage::create("", &stock, amount, amount, consumedAtStart, &s));
        }
        // If 20 are needed, the parts are 6, 6 and 8: the last takes the remainder, so that they
        // add up to what the jobs consume.
        stock.SetInitialQuantityValue(needed / 3, needed / 3);
        // With a least length of 40 units, the deliveries come at 10 and 20 units, and jobs that
        // need more than the initial stock have to wait for them.
        const int half = leastUnits() / 2;
        stock.AddBreak(half * unit_ / 2, half * unit_ / 2, needed / 3, needed / 3);
        stock.AddBreak(half * unit_, half * unit_, needed - 2 * (needed / 3), needed - 2 * (needed / 3));
    }
};

} // namespace

int main(int count, char** arguments) {
    constexpr int units[] = {1, 3600, 86'400}, few = 3, many = 15;
    TimedOptions options;
    options.read(count, arguments);
    // The word is read as a name like any other, and has an effect only if it is the sole one.
    const bool away = options.names == std::vector<std::string>{"away"};
    if (options.jobs.empty()) options.jobs = {10, 30, 100, 300, 1000, 3000, 10'000};
    for (const int jobs : options.jobs)
        timePlans(std::to_string(jobs) + " jobs",
                  options.plans > 0 ? options.plans
                  : jobs <= 300     ? many
                                    : few,
                  options, [&](unsigned seed) {
                      // The unit changes with the seed, so three plans in a row have each of the
                      // three units once.
                      return std::make_unique<Everyday>(seed, jobs, units[seed % std::size(units)], away);
                  });
}
