/*
 * Draws small random plans from seeds, solves them one by one and prints for each kind how long
 * the proofs take. The constructor of the plan builds people, jobs and the extras its feature bits
 * ask for, partly as objects of the solver, partly as formulas appended to text_. Formulas speak
 * of objects by name, so what they use is entered in names_ as well. solve() then starts the
 * clock, prepares and searches, and reads back what the goals reach. Draws share one generator, so
 * that a draw put in or taken out changes whatever is drawn after it.
 */
#include "scheduler/engine/bench/TimedPlan.h"

// Small plans whose best schedule is hard to prove: their goals add up weighted starts, lateness, distances from wished
// dates, and what those who work cost. How many take more than a second until it is proven.
//
//     bench_scheduler_engine_small [kind...] [jobs=FEWEST] [plans=N] [seed=FIRST] [limit=SECONDS] [each]
//
// Plans have 5 to 12 jobs, or not so few. Odd seeds count time in seconds, the others in hours. `each` prints every
// plan with what its goals reach, so that two builds can be compared.
namespace {

// What there is beside jobs, people and a few orders.
enum Feature : unsigned {
    // Each value is a bit of its own, so that kinds can join features with | and has() can test
    // them with &.
    pairs = 1,
    open = 2,
    phases = 4,
    secondGoal = 8,
    volumes = 16,
    stocks = 32,
    absences = 64,
    orders = 128,
    texts = 256,
    sums = 512, // of finishes that equal a number, in the shortest project
    formulas = 1024,
    crews = 2048,
    conveyors = 4096,  // two of them; jobs on one start one after the other
    deliveries = 8192, // to several stocks, from which jobs take at either end or evenly
    sharing = 16384,   // of people, and teams that may lack one
    lengths = 32768,   // the shortest project counts first, or a phase that others only have to enclose
    uneven = 65536,    // seconds
    products = 131072, // of two unknown times
    modes = 262144,    // that say how long a job takes, and cost
    latest = 524288    // starts before a deadline are wanted
};

struct Kind {
    const char* name;
    // Plans of the kind have all features in `always`. Of those in `sometimes`, the constructor
    // keeps the bits that a random number has set, too, which may be none.
    unsigned always, sometimes = 0; // features
};
// Joined here because both "combined" and "mixed" draw from them.
constexpr unsigned peopleAndDates = pairs | open | phases | secondGoal | volumes | absences | orders;
// The names are what the command line is compared with. A kind with 0 for `always` can yield a
// plan without any extras for some seeds.
constexpr Kind kinds[] = {
    {"plain", 0},
    {"pairs", pairs},
    {"open", open},
    {"phases", phases},
    {"pairs-open", pairs | open},
    {"goals", secondGoal},
    {"volumes", volumes},
    {"stocks", stocks},
    {"absences", absences},
    {"orders", orders},
    {"texts", texts},
    {"combined", 0, peopleAndDates},
    {"mixed", 0, peopleAndDates | stocks | texts},
    {"sums", sums},
    {"formulas", open | formulas},
    {"crews", crews},
    {"conveyors", conveyors},
    {"deliveries", deliveries},
    {"sharing", pairs | sharing},
    {"lengths", lengths},
    {"uneven", uneven},
    {"uneven-open", uneven | open},
    {"uneven-goals", uneven | secondGoal},
    {"uneven-lengths", uneven | lengths},
    {"uneven-pairs", uneven | lengths | pairs},
    {"uneven-crews", uneven | lengths | crews},
    {"products", products, open},
    {"modes", modes},
    {"latest", latest},
    {"others", 0, crews | conveyors | deliveries | sharing | lengths | pairs | open | phases | orders},
};

// A plan is complete once it is constructed; timeKind() sets the limit of the timer after that and
// calls solve() once.
class Plan : public TimedPlan {
public:
    // The base gets the seed before features_ is drawn from random_. Kinds without `sometimes`
    // skip that draw. Seed 7 counts in seconds, with 3600 to the unit, seed 8 in hours, with 1.
    Plan(const Kind& kind, unsigned seed, int fewest)
        : TimedPlan(seed),
          unit_(seed % 2 ? 3600 : 1),
          features_(kind.always | (kind.sometimes ? unsigned(random_()) & kind.sometimes : 0)) {
        // People come first: addJob() chooses among them, and span() divides by their number.
        makePeople();
        // The draw is made even where `fewest` decides. With fewest = 10, a draw of 6 gives 10
        // jobs and a draw of 12 gives 12; with 0 the draw stands.
        const int count = std::max(fewest, pick(5, 12));
        for (int i = 0; i < count; ++i) addJob();
        addOrders();
        if (has(stocks)) addStock();
        if (has(deliveries)) addDeliveries();
        if (has(conveyors)) addConveyors();
        // From here on jobs_ holds phases behind the jobs. What is called above sees plain jobs;
        // lengths, formulas and goals below may pick a phase as well. Moving a call across this
        // line changes what it works on.
        if (has(phases)) addPhases();
        if (has(lengths)) addLength();
        if (has(absences)) addAbsences();
        if (has(texts)) addTexts();
        if (has(formulas)) addFormula();
        if (has(products)) addProducts();
        if (has(sums)) addSum();
        if (has(latest)) addLatestGoal();
        // Plans for `latest` and `sums` bring their own goal. A third of those with products get
        // no cost, so that any schedule that keeps the formulas will do.
        const bool hasNoCost = has(latest) || has(sums) || (has(products) && pick(0, 2) == 0);
        // The start of the loop sets how many goals there are: 2 gives none, 1 gives one, 0 gives
        // two.
        for (int goal = hasNoCost ? 2 : has(secondGoal) ? 0 : 1; goal < 2; ++goal) addGoal();
    }

    // What the goals reach; empty: no proven schedule in the time.
    std::vector<int> solve() {
        // The clock starts before prepare(), so its work counts, while building the plan does not.
        // timeKind() measures from the same start.
        timer.start = seconds();
        // If prepare() fails, there is no search, and the state is ssNone rather than ssAborted:
        // the plan is not counted as stopped.
        state_ = prepare() ? s.SkipToNextSolution() : ssNone;
        if (state_ != ssFound) return {};
        s.GetCurrentSolution();
        std::vector<int> reached;
        int low, high;
        // Lengths come before costs, as addLength() runs before the cost goals are made. So the
        // numbers stand in the order of the goals.
        for (IQXEJob* job : shortened_) {
            job->GetDurationValue(low, high);
            reached.push_back(low);
        }
        for (IQXEIntVariable* cost : costs_) {
            cost->GetValue(low, high);
            reached.push_back(low);
        }
        return reached;
    }
    SolutionState state() const { return state_; }

private:
    // Factor from the hours that are drawn to the times of the solver: 3600 or 1.
    const int unit_;
    const unsigned features_;
    SolutionState state_ = ssNone;
    struct Job {
        std::string name;
        IQXEJob* job;
        // False for jobs bound to one person and for phases, which get nobody attached. costOf()
        // then leaves out wages, which would be the same in all schedules.
        bool hasChoice; // of who does it
    };
    std::vector<Job> jobs_;
    std::vector<IQXEResource*> people_;
    IQXEResourcePool* pool_ = nullptr;
    // Stays null until the first addCrew().
    IQXEDiscreteResource* crew_ = nullptr;
    // A job of 5 hours for two people adds 10. Only addJob() adds to it, so span() grows until all
    // jobs are made.
    int work_ = 0;                    // of all, in hours
    std::vector<IQXEJob*> shortened_; // by the first goals
    std::vector<IQXEIntVariable*> costs_;
    // Names of the variables made by addMode(), for which addGoal() sets a price.
    std::vector<std::string> modes_;

    bool has(Feature feature) const { return features_ & feature; }
    // With 30 hours of work and 2 people it is 30 / 2 + 4 = 19 hours. It needs at least one
    // person; makePeople() makes two or more.
    int span() const { return work_ / int(people_.size()) + 4; }  // in which all can be done, more or less
    // Less than one unit, so it spoils whole hours without changing sizes much. Where time counts
    // in hours the draw can only be 0, and `uneven` shows in plans in seconds alone.
    int beside() { return has(uneven) ? pick(0, unit_ - 1) : 0; } // a whole number of units
    // A whole number of units from 0 to span(): with a span of 19 in seconds, up to 68400.
    int pickDate() { return pick(0, span()) * unit_; }
    // Needs at least one job. Two calls can give the same job, so a formula may compare a job with
    // itself.
    const Job& pickJob() { return jobs_[pick(0, int(jobs_.size()) - 1)]; }

    template <class Object, class Class>
    Object& make(const std::string& name, Class* objectClass) {
        // Entering the object under its name is what lets formulas mention it. Names have to
        // differ, as a second entry would replace the first; the numbers in J1, Phase1 and P1 see
        // to that.
        Object& made = Object::create(name.c_str(), &s, objectClass);
        names_.names[name] = &made;
        return made;
    }

    // Like make(), for variables, which have no class to pass.
    IQXEIntVariable& makeNumber(const std::string& name) {
        IQXEIntVariable& number = IQXEIntVariable::create(name.c_str(), &s);
        names_.names[name] = &number;
        return number;
    }

    void makePeople() {
        IQXEResourceClass& person = IQXEResourceClass::create("Person", &s);
        names_.names["Person"] = &person;
        // The class gets its slots before people are made from it; below, each person sets values
        // of their own in them.
        for (const char* slot : {"Wage", "Speed"}) person.QXIAddSlot(&IQXEIntVariable::create(slot, &s));
        pool_ = &IQXEResourcePool::create(&s);
        // Counts down to 1 from at least 2, so P1 and P2 exist in every plan. addFormula() relies
        // on that when it names their wages.
        for (int i = pick(2, 4); i > 0; --i) {
            people_.push_back(&make<IQXEResource>("P" + std::to_string(i), &person));
            people_.back()->QXIGetSlot("Wage")->SetValue(pick(1, 6));
            // Speeds end at 3; addJob() chooses volumes that 1, 2 and 3 divide. Another speed
            // needs another divisor there.
            people_.back()->QXIGetSlot("Speed")->SetValue(pick(1, 3));
            pool_->QXIAddResource(*people_.back());
        }
    }

    // By somebody or by a certain person.
    void addJob() {
        const std::string name = "J" + std::to_string(jobs_.size() + 1);
        IQXEJob& job = make<IQXEJob>(name, (IQXEJobClass*)nullptr);
        // With `pairs`, a third of the jobs take two people.
        const int duration = pick(1, 8), units = has(pairs) && pick(0, 2) == 0 ? 2 : 1;
        // Only jobs for one person can be bound, and one in five of them is.
        const bool isBound = units == 1 && pick(0, 4) == 0;
        work_ += duration * units;
        IQXEIntVariable* volume = nullptr;
        // At most one of modes and volumes applies to a job. What gets neither has a duration that
        // is fixed or, if open, a range.
        if (has(modes) && pick(0, 1)) {
            addMode(name, duration);
            // The range covers what the three modes can set; the rules in the text then tie each
            // mode to one value in it.
            job.SetDurationValue(duration * unit_, (duration + 2) * unit_);
        } else if (has(volumes) && pick(0, 1)) {
            constexpr int divisible = 6; // by all speeds
            volume = &IQXEIntVariable::create("Volume", &s);
            // The drawn duration is rounded up to threes: 7 gives (7 + 2) / 3 * 6 = 18 units,
            // which is 18 at speed 1, 9 at speed 2 and 6 at speed 3, without remainder.
            volume->SetValue((duration + 2) / 3 * divisible * unit_);
        } else {
            // `more` is added to both ends, so the range keeps a width of whole units: 4 hours,
            // open by 3, become 4 to 7 hours, both plus the same seconds.
            const int longest = has(open) && pick(0, 1) ? duration + pick(1, 6) : duration, more = beside();
            job.SetDurationValue(duration * unit_ + more, longest * unit_ + more);
        }
        // For the pool, both flags are true unless the plan has `sharing`; then each is false in
        // one case out of three. `volume` is null where the duration was set above.
        if (isBound)
            job.QXIAttachResource(people_[pick(0, int(people_.size()) - 1)], "", true, "Speed", volume);
        else
            job.QXIAttachPool(pool_, units, !has(sharing) || pick(0, 2), !has(sharing) || pick(0, 2), "Speed", volume);
        if (has(crews)) addCrew(job);
        jobs_.push_back({name, &job, !isBound});
    }

    // The faster, the dearer.
    void addMode(const std::string& job, int duration) {
        modes_.push_back("Mode" + job);
        makeNumber(modes_.back()).SetValue(0, 2);
        // The mode is the number of units saved against the slowest. A drawn duration of 5 gives 7
        // in mode 0, 6 in mode 1 and 5 in mode 2, which are the ends and the middle of the range
        // set in addJob().
        for (int mode = 0; mode <= 2; ++mode)
            text_ += modes_.back() + " = " + std::to_string(mode) + " -> " + job +
                     ".Duration = " + std::to_string((duration + 2 - mode) * unit_) + ";\n";
    }

    // Few of them; many with lags of all kinds where the plan is about them.
    void addOrders() {
        // A job is only ever tied to one that stands before it in jobs_, so orders cannot form a
        // circle.
        for (std::size_t i = 1; i < jobs_.size(); ++i) {
            // Leaves out half of the jobs if the plan is about orders, else three of four.
            if (pick(0, has(orders) ? 1 : 3)) continue;
            const auto ends = has(orders) ? JobSlotsPair(pick(0, 3)) : jspFinishStart;
            const int lag = has(orders) ? pick(0, 3) * unit_ : 0;
            IQXEConstraintJobOrder::create(jobs_[pick(0, int(i) - 1)].job, jobs_[i].job, ends, rtLessEqual, lag, &s);
        }
    }

    // One after the other, or each with some days for all that is done in it.
    void addPhases() {
        // Jobs are grouped as they stand in jobs_. Seven jobs with a size of 3 give J1 to J3, J4
        // to J6 and J7 alone.
        const std::size_t size = std::size_t(pick(2, 4));
        IQXEJob* before = nullptr;
        // Taken before the loop, which appends the phases to jobs_ itself. With jobs_.size() in
        // the condition, phases would be put into further phases.
        const std::size_t count = jobs_.size();
        for (std::size_t first = 0; first < count; first += size) {
            const std::string name = "Phase" + std::to_string(first / size + 1);
            IQXEJob& phase = make<IQXEJob>(name, (IQXEJobClass*)nullptr);
            for (std::size_t i = first; i < std::min(count, first + size); ++i) phase.QXIAddSubjob(jobs_[i].job, true);
            // Orders between jobs run from the front of jobs_ to its back, and so do these between
            // neighbouring phases; hence they cannot contradict each other.
            if (before && pick(0, 1))
                IQXEConstraintJobOrder::create(before, &phase, jspFinishStart, rtLessEqual, 0, &s);
            jobs_.push_back({name, &phase, false});
            before = &phase;
        }
    }

    void addStock() {
        IQXEQuantityResource& stock = IQXEQuantityResource::create("Stock", &s, nullptr);
        int needed = 0;
        // About half of the jobs take something from the stock when they start.
        for (const Job& job : jobs_) {
            if (pick(0, 1)) continue;
            const int amount = pick(1, 5);
            needed += amount;
            job.job->QXIAttachQuantityResource(
                &IQXEQuantityResourceUsage::create("", &stock, amount, amount, consumedAtStart, &s));
        }
        // Both parts add up to just what is needed: of 9, 4 are there at first and 5 come later.
        // So jobs that find too little have to wait for the delivery.
        const int first = needed / 2, delivery = pickDate();
        stock.SetInitialQuantityValue(first, first);
        stock.AddBreak(delivery, delivery, needed - first, needed - first);
    }

    void addCrew(IQXEJob& job) {
        constexpr int capacity = 5;
        // Made with the first job, before chance decides whether that job needs it, so all later
        // calls share one crew.
        if (!crew_) {
            crew_ = &IQXEDiscreteResource::create("Crew", &s, nullptr);
            crew_->SetCapacityValue(capacity, capacity);
        }
        if (pick(0, 3) == 0) return;
        // At most 4 of 5, so no job blocks the crew alone. Jobs with 2 and 3 can run side by side,
        // two with 3 each cannot.
        const int amount = pick(1, capacity - 1);
        job.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", crew_, amount, amount, &s));
    }

    void addDeliveries() {
        for (const char* name : {"Steel", "Paint"}) {
            IQXEQuantityResource& stock = IQXEQuantityResource::create(name, &s, nullptr);
            constexpr int most = 8; // of one job
            int needed = 0;
            for (const Job& job : jobs_) {
                if (pick(0, 1)) continue;
                const auto type = ConsumptionType(pick(0, 2));
                int shortest, longest;
                // Read back from the job, as it may be open; what is needed has to cover its
                // longest duration.
                job.job->GetDurationValue(shortest, longest);
                // Per time means one for each hour: in plans in seconds that is 1 / 3600 for each
                // second.
                const double amount = type == consumedPerTime ? 1.0 / unit_ : pick(1, most);
                // The division cuts off, so one more is counted: 5.5 hours as well as 5 count as
                // 6.
                needed += type == consumedPerTime ? longest / unit_ + 1 : int(amount);
                job.job->QXIAttachQuantityResource(
                    &IQXEQuantityResourceUsage::create("", &stock, amount, amount, type, &s));
            }
            // A third is there at first, and each of the two deliveries brings a third and one
            // more, which makes up for rounding: of 20 there are 6, then 7 and 7.
            stock.SetInitialQuantityValue(needed / 3, needed / 3);
            for (int i = 0; i < 2; ++i) {
                const int date = pickDate();
                stock.AddBreak(date, date, needed / 3 + 1, needed / 3 + 1);
            }
        }
    }

    void addConveyors() {
        // Jobs take turns between the two conveyors: J1, J3 and so on use one, J2, J4 and so on
        // the other.
        for (std::size_t first : {0, 1}) {
            IQXEJobPool& jobs = IQXEJobPool::create(&s);
            for (std::size_t i = first; i < jobs_.size(); i += 2) jobs.QXIAddJob(*jobs_[i].job);
            IQXEConstraintConveyorJobs::create(&jobs, &s);
        }
    }

    void addLength() {
        IQXEJob* job = s.QXIGetMainJob();
        // Shortens either the whole project or an extra job around every second entry of jobs_,
        // which may be a phase.
        if (pick(0, 1)) {
            job = &make<IQXEJob>("Whole", (IQXEJobClass*)nullptr);
            for (std::size_t i = 0; i < jobs_.size(); i += 2) job->QXIAddSubjob(jobs_[i].job, false);
        }
        shorten(job);
    }

    // Remembers the job, too, since solve() reports the durations of just those in shortened_.
    void shorten(IQXEJob* job) {
        IQXEMinimizeJobDuration::create(job, &s);
        shortened_.push_back(job);
    }

    // An absence is a job with a fixed start and duration that is bound to the person. It is in
    // neither jobs_ nor names_, so no formula or goal picks it.
    void addAbsences() {
        for (IQXEResource* person : people_) {
            IQXEJob& absence = IQXEJob::create("Absence", &s, nullptr);
            absence.SetDurationValue(pick(2, 8) * unit_);
            absence.SetStartValue(pickDate());
            absence.QXIAttachResource(person, "", true, nullptr, nullptr);
        }
    }

    void addTexts() {
        for (int i = pick(1, 3); i > 0; --i) {
            // Dates are already in the unit of the plan. A date of 0 is possible: then the
            // distance in case 1 forces both jobs to start together.
            const std::string one = pickJob().name, other = pickJob().name, date = std::to_string(pickDate());
            switch (pick(0, 3)) {
            case 0:
                text_ += one + ".Start <= " + date + " or " + other + ".Start >= " + date + ";\n";
                break;
            case 1:
                text_ += "abs(" + one + ".Start - " + other + ".Start) <= " + date + ";\n";
                break;
            case 2:
                text_ += one + ".Start != " + date + ";\n";
                break;
            case 3:
                // With a date of 10, a first job that finishes at 11 leaves the other until 20;
                // one that finishes at 10 asks nothing.
                text_ += one + ".Finish > " + date + " -> " + other + ".Finish <= 2 * " + date + ";\n";
                break;
            }
        }
    }

    // As people write them: hours of a day, shares, products, distances, prices and conditions.
    void addFormula() {
        const std::string one = pickJob().name, other = pickJob().name, third = pickJob().name;
        const std::string date = std::to_string(pickDate()), later = std::to_string(pickDate() + pickDate());
        // A day has 8 units, counted from 0: a start at 20 falls on day 2, as 20 / 8.0 is 2.5.
        // Where a job has to stay in one day, 1 is taken from its finish, so that one from 8 to 16
        // still ends on day 1.
        const std::string day = std::to_string(8 * unit_), hour = std::to_string(unit_);
        // Adds up the wages of those who get the job, which are open until people are chosen.
        const std::string wages = "(for Person p in AssignedResources(" + one + ") sum p.Wage)";
        const std::string formulas[] = {
            "mod(" + one + ".Start, " + day + ") <= " + std::to_string(4 * unit_),
            "floor(" + one + ".Start / " + day + ".0) != floor(" + other + ".Start / " + day + ".0)",
            one + ".Duration * 1.5 <= " + other + ".Duration + " + date,
            one + ".Duration = 0.25 * (" + other + ".Finish + " + date + ")",
            one + ".Start * " + other + ".Duration <= " + date + " * " + date,
            "(" + one + ".Start - " + other + ".Start) ^ 2 <= " + date + " ^ 2",
            "max(" + one + ".Finish, " + other + ".Finish) / 3.0 <= " + date,
            one + ".Finish + " + hour + " <= " + other + ".Start or " + third + ".Start >= " + date,
            "floor(" + one + ".Start / " + day + ".0) = floor((" + one + ".Finish - 1) / " + day + ".0)",
            "floor(" + one + ".Start / " + day + ".0) = floor(" + other + ".Start / " + day + ".0)",
            "max(" + one + ".Finish, " + other + ".Finish, " + third + ".Finish) - min(" + one + ".Start, " + other +
                ".Start, " + third + ".Start) <= " + later,
            one + ".Duration * " + wages + " <= 20 * " + hour,
            one + ".Duration * P1.Wage + " + other + ".Duration * P2.Wage <= 40 * " + hour,
            "2 * (" + other + ".Start - " + one + ".Finish) <= " + third + ".Duration + " + date,
            one + ".Start < " + date + " and " + other + ".Start < " + date + " -> " + third + ".Start >= " + date,
            one + ".Start + " + other + ".Start <= " + third + ".Start + " + later,
            wages + " >= 3 or " + one + ".Start >= " + date,
            "abs(" + one + ".Finish - " + other + ".Finish) >= " + hour,
            wages + " * " + hour + " <= " + other + ".Start + " + date,
        };
        // All texts are built, but one is kept. The size is taken from the array, so a new formula
        // needs no other change here.
        text_ += formulas[pick(0, int(std::size(formulas)) - 1)] + ";\n";
    }

    void addProducts() {
        for (int i = pick(1, 3); i > 0; --i) {
            const std::string one = pickJob().name, other = pickJob().name, third = pickJob().name;
            const std::string date = std::to_string(pickDate());
            // At least 4 units, whereas `date` may be 0. In the first formula that makes the limit
            // 0, and the job has to start at 0.
            const std::string later = std::to_string(pickDate() + 4 * unit_);
            // Factors are written side by side and not multiplied here: in seconds, 72000 * 43200
            // is 3110400000, too much for an int of 32 bits.
            const std::string formulas[] = {
                one + ".Start * " + other + ".Duration <= " + date + " * " + later,
                one + ".Finish * " + other + ".Finish = " + later + " * " + std::to_string(12 * unit_),
                one + ".Start * " + other + ".Start >= " + third + ".Finish * " + later,
                one + ".Start * " + other + ".Duration = " + third + ".Finish * " + later,
                "(" + one + ".Finish - " + other + ".Start) * " + third + ".Start <= " + later + " ^ 2",
                one + ".Start * " + other + ".Start = " + third + ".Finish * " + std::to_string(pick(1, 6)) + " + 1",
                one + ".Finish ^ 2 + " + other + ".Finish ^ 2 <= 2 * " + later + " ^ 2",
            };
            text_ += formulas[pick(0, int(std::size(formulas)) - 1)] + ";\n";
        }
    }

    void addSum() {
        int number = 0;
        // Goes down from index 4 at most, so there must be five jobs, which the draw in the
        // constructor ensures. From 3 the text is J4.Finish + J3.Finish + J2.Finish = number; J1
        // is left out.
        for (int i = pick(2, 4); i > 0; --i) {
            text_ += jobs_[i].name + (i > 1 ? ".Finish + " : ".Finish = ");
            // Each job adds a date of its own, and half of them some seconds, so the sum is often
            // no whole number of hours.
            number += pickDate() + 4 * unit_ + (pick(0, 1) ? pick(0, unit_ - 1) : 0);
        }
        text_ += std::to_string(number) + ";\n";
        shorten(s.QXIGetMainJob());
    }

    void addGoal() {
        // The line begun here stays open until the semicolon below; nothing else may append to
        // text_ in between. costOf() returns its part instead of appending it.
        IQXEIntVariable& cost = beginCost();
        for (const Job& job : jobs_) text_ += " + " + std::to_string(pick(1, 5)) + " * " + costOf(job);
        // Modes are 0 to 2 while other parts count time, so the price is scaled by the unit. At a
        // price of 3 in seconds, mode 2 costs 21600, as much as 6 hours.
        for (const std::string& mode : modes_) text_ += " + " + std::to_string(pick(1, 5) * unit_) + " * " + mode;
        text_ += ";\n";
        IQXEMinimize::create(&cost, &s);
    }
    void addLatestGoal() {
        constexpr int reserve = 4;
        IQXEIntVariable& sum = beginCost();
        for (const Job& job : jobs_) text_ += " + " + job.name + ".Start";
        text_ += ";\n";
        // Without a last date, later starts would always be better. A span of 19 ends the project
        // by 23 units.
        s.QXIGetMainJob()->SetFinishValue(0, (span() + reserve) * unit_);
        IQXEMaximize::create(&sum, &s);
    }
    IQXEIntVariable& beginCost() {
        // Numbered by what is there already: cost0, then cost1.
        const std::string name = "cost" + std::to_string(costs_.size());
        costs_.push_back(&makeNumber(name));
        costs_.back()->SetValue(0, s.GetIntBound());
        // The 0 lets callers add each part with a plus in front, the first one, too.
        text_ += name + " = 0";
        return *costs_.back();
    }
    std::string costOf(const Job& job) {
        // Wished dates lie in the first half of the span, so that jobs compete for the same time.
        const std::string date = std::to_string(pick(0, span() / 2) * unit_ + beside()); // all want to be early
        // Distances have two numbers and come up twice as often as the other cases. Only a job
        // with a choice can draw 4, which leads to wages.
        switch (pick(0, job.hasChoice ? 4 : 3)) {
        case 0:
            return job.name + ".Start";
        case 1:
            // Early is free: with a date of 9, a finish at 12 costs 3 and a finish at 7 costs 0.
            return "max(0, " + job.name + ".Finish - " + date + ")";
        case 2:
        case 3:
            return "abs(" + job.name + ".Start - " + date + ")";
        default:
            // Scaled by the unit, so that wages weigh alike in hours and in seconds.
            return std::to_string(unit_) + " * (for Person p in AssignedResources(" + job.name + ") sum p.Wage)";
        }
    }
};

void timeKind(const Kind& kind, int fewest, const TimedOptions& options) {
    constexpr double longest = 1;
    int over = 0, unproven = 0;
    double slowest = 0, sum = 0;
    unsigned slowestSeed = options.seed;
    for (int i = 0; i < options.plans; ++i) {
        // Any plan can be had again alone, with its printed seed and plans=1.
        const unsigned seed = options.seed + unsigned(i);
        Plan plan(kind, seed, fewest);
        plan.timer.limit = options.limit;
        const std::vector<int> reached = plan.solve();
        const double time = seconds() - plan.timer.start;
        // The comparison adds 1 or 0. A stopped plan can count here and among the unproven as
        // well.
        over += time > longest;
        unproven += plan.state() == ssAborted;
        sum += time;
        if (time > slowest) {
            slowest = time;
            slowestSeed = seed;
        }
        if (!options.each) continue;
        std::printf("  seed %6u: %.3f s,", seed, time);
        for (const int cost : reached) std::printf(" %d", cost);
        std::printf("%s\n", plan.state() == ssAborted ? " stopped" : reached.empty() ? " none" : "");
        // Shows each plan at once, while the next may take long.
        std::fflush(stdout);
    }
    std::printf("%-10s %d plans: %d over 1 s, %d stopped, %.3f s on average, at most %.2f s (seed %u)\n", kind.name,
                options.plans, over, unproven, sum / options.plans, slowest, slowestSeed);
    std::fflush(stdout);
}

} // namespace

int main(int count, char** arguments) {
    TimedOptions options{.limit = 10, .plans = 100};
    options.read(count, arguments);
    // Of several numbers of jobs only the first is used; 0 leaves the number to the draw.
    const int fewest = options.jobs.empty() ? 0 : options.jobs.front();
    for (const Kind& kind : kinds)
        if (options.wants(kind.name)) timeKind(kind, fewest, options);
}
