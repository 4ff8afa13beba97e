/*
 * Tests texts in a small constraint language against a scheduling engine: what they mean, which
 * faults they report and which schedules then come out best. A test builds a model through the
 * helpers of NamedProject, whose name table lets a text refer to jobs, resources and variables. It
 * then calls PreGenerate, usually before the text is read, and compares the solutions with numbers
 * worked out by hand. Workshop is a richer model shared by the tests of built-in functions and of
 * error reports. Later tests turn to goals, generation after changes, deleted objects and
 * aborting.
 */
#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/engine/tests/support/NamedProject.h"

#include <algorithm>
#include <climits>
#include <set>
#include <tuple>

namespace {

TEST(PlandefProjects, AJobWaitsForAllSubjobsOfAnother) {
    NamedProject p(1000);
    p.names["Job"] = p.s.QXIGetStandardJobClass();
    IQXEJob& build = p.job("Build", 0);
    build.SetDurationValue(0, INT_MAX);
    // The parts share no resource, so they may overlap, and only the longer one counts: it
    // finishes at 5, Test may start at 7 and ends at 11.
    for (const int duration : {3, 5}) build.QXIAddSubjob(&p.job("Part" + std::to_string(duration), duration), false);
    p.job("Test", 4);
    p.s.PreGenerate();
    EXPECT_EQ(p.read("for Job part in Subjobs(Build) all Test.Start >= part.Finish + 2;").code, 0);
    EXPECT_EQ(p.shortest(), 5 + 2 + 4);
}

TEST(PlandefProjects, AResourceOfAPoolCanBeForbidden) {
    for (const bool forbidden : {false, true}) {
        NamedProject p(1000);
        p.names["Job"] = p.s.QXIGetStandardJobClass();
        p.names["Project"] = p.s.QXIGetMainJob();
        IQXEResourcePool& machines = p.pool("Machines", {&p.resource("Fast"), &p.resource("Slow")});
        for (const char* name : {"A", "B"}) p.job(name, 5).QXIAttachPool(&machines, 1, true, true, nullptr, nullptr);
        p.s.PreGenerate();
        // Project is the main job, so the loop reaches both A and B. Without Slow they must follow
        // each other on Fast, which takes 10 instead of 5.
        if (forbidden) p.read("for Job j in Subjobs(Project) all not IsChosen(j, Slow, Machines);");
        EXPECT_EQ(p.shortest(), forbidden ? 10 : 5);
    }
}

// One job of every kind of use, and one that uses nothing.
struct Workshop : NamedProject {
    // These members are set up after the base, whose s they need, and before the constructor body,
    // which already enters paid and odd in the name table.
    IQXEIntVariable &x = integer("x", -1000, 1000), &units = integer("units", 2, 2);
    IQXEResourceClass& paid = IQXEResourceClass::create("Paid", &s);
    IQXEResourceClass& odd = IQXEResourceClass::create("Odd", &s);

    Workshop() : NamedProject(100) {
        names.insert({{"Job", s.QXIGetStandardJobClass()},
                      {"Stock", s.QXIGetStandardQuantityResourceClass()},
                      {"Paid", &paid},
                      {"Odd", &odd},
                      {"Project", s.QXIGetMainJob()}});
        odd.QXIAddSlot(&IQXEIntVariable::create("Age", &s)); // in front of the slot that both have
        paid.QXIAddSlot(&IQXEIntVariable::create("Wage", &s));
        odd.QXIAddSlot(&IQXEIntVariable::create("Wage", &s));
        auto& machine = resource("Machine");
        auto& ann = worker("Ann", paid, 10);
        auto& bob = worker("Bob", odd, 20);
        auto& eve = worker("Eve", paid, 40);
        auto& crew = pool("Crew", {&ann, &bob, &machine});
        pool("Others", {&eve});
        auto& steel = object<IQXEQuantityResource>("Steel", (IQXEQuantityResourceClass*)nullptr);
        auto& power = object<IQXEQuantityResource>("Power", (IQXEQuantityResourceClass*)nullptr);
        for (auto* stock : {&steel, &power}) stock->SetInitialQuantityValue(500, 500);
        auto& tools = object<IQXEDiscreteResource>("Tools", (IQXEDiscreteResourceClass*)nullptr);
        tools.SetCapacityValue(5, 5);
        // This usage belongs to Eve and not to a job. Busy employs her, so Busy is expected to
        // consume 1 of Power without having a usage of Power itself.
        eve.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &power, 1, 1, consumedAtStart, &s));

        auto& busy = job("Busy", 4);
        busy.SetStartValue(0);
        busy.QXIAttachResource(&eve, "", true, nullptr, nullptr);
        // One of three members is chosen, so Ann, Bob and Machine each give a different schedule.
        // Texts that depend on the choice therefore expect up to three values of x.
        busy.QXIAttachPool(&crew, 1, true, true, nullptr, nullptr);
        busy.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &tools, &units, &s));
        // The amount is per unit of time: 3 for a duration of 4 makes a consumption of 12, while
        // the rate stays 3.
        busy.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &steel, 3, 3, consumedPerTime, &s));
        auto& part = job("Part", 1);
        part.SetStartValue(0);
        busy.QXIAddSubjob(&part, false);
        job("Idle", 0).SetStartValue(0);
    }

    // Gives a resource the wage, which its class must have as a slot. The age is set only where
    // the class has that slot too, so Bob becomes 20 + 7 = 27 and the others have none.
    IQXEResource& worker(const char* name, IQXEResourceClass& workerClass, int wage) {
        IQXEResource& made = resource(name, &workerClass);
        made.QXIGetSlot("Wage")->SetValue(wage);
        if (IQXEVariable* age = made.QXIGetSlot("Age")) age->SetValue(wage + 7);
        return made;
    }
};

// Checks the built-in functions and loops by letting x take their value. Yes-or-no results are
// weighted with 1, 2 and 4, so that one number tells which of them held: 5 means the first and the
// third.
TEST(PlandefProjects, BuiltInsTellWhatTheModelHas) {
    // Subjobs(Project) includes Part: Busy gives 1 + 4, Idle 0 and Part 0 + 1, together 6.
    // Subjobs(Busy, Project) counts Part once though both have it, hence 3. A loop over Paid also
    // takes Bob, whose class is Odd but who has a Wage: 10 + 20 = 30 for Crew. The recursive
    // all_in adds 4 for Busy and 1 for Part, and ends there because Part has no subjobs.
    const std::pair<const char*, std::vector<int>> texts[] = {
        // all values of x in the solutions
        {"x = NumRequired(Busy, Crew);", {1}},
        {"x = NumRequired(Idle, Crew) + NumRequired(Busy, Others);", {0}},
        {"x = Demand(Busy, Tools);", {2}},
        {"x = Demand(Idle, Tools);", {0}},
        {"x = Consumption(Busy, Steel);", {12}},
        {"x = ConsumptionPerTime(Busy, Steel);", {3}},
        {"x = Consumption(Idle, Steel) + ConsumptionPerTime(Idle, Steel);", {0}},
        {"x = Consumption(Busy, Power);", {1}},
        {"x = Eq(Busy, Busy) + 2 * Eq(Busy, Idle) + 4 * Eq(Crew, Crew);", {5}},
        {"x = HasResource(Crew, Bob) + 2 * HasResource(Others, Bob);", {1}},
        {"x = IsSubjob(Busy, Part) + 2 * IsSubjob(Part, Busy);", {1}},
        {"HasResource(Others, Bob); x = 1;", {}},
        {"IsSubjob(Part, Busy); x = 1;", {}},
        {"Eq(Busy, Part); x = 1;", {}},
        {"x = IsChosen(Busy, Ann, Crew) + 2 * IsChosen(Busy, Bob, Crew) + 4 * IsChosen(Busy, Machine, Crew);",
         {1, 2, 4}},
        {"x = IsChosen(Idle, Ann, Crew) + IsChosen(Busy, Eve, Crew);", {0}},
        {"x = VoidAssignment(Idle, Crew) + 2 * VoidAssignment(Busy, Crew);", {1}},
        {"x = IsAssigned(Busy, Eve) + 2 * IsAssigned(Busy, Ann) + 4 * IsAssigned(Idle, Ann);", {1, 3}},

        {"x = for Job j in Subjobs(Busy) sum j.Duration;", {1}},
        {"x = for Job j in Subjobs(Project) sum NumRequired(j, Crew) + j.Duration;", {6}},
        {"x = for Job j in Subjobs(Idle) sum 1;", {0}},
        {"x = for Job j in Subjobs(Busy, Project) sum 1;", {3}},
        {"x = for Job j in Subjobs(Project) sum for Job k in Subjobs(j) sum IsSubjob(j, k) * k.Duration;", {1}},
        {"x = for Paid p in Resources(Crew) sum p.Wage;", {30}},
        {"x = for Odd p in Resources(Crew) sum p.Age;", {27}},
        {"x = for Paid p in Resources(Crew) max p.Wage * (for Odd o in Resources(Crew) sum o.Age);", {540}},
        {"x = for Paid p in AssignedResources(Busy) sum p.Wage;", {40, 50, 60}},
        {"x = for Paid p in AssignedResources(Busy) min p.Wage;", {10, 20, 40}},
        {"x = for Paid p in AssignedResources(Busy) max p.Wage;", {40}},
        {"x = for Paid p in AssignedResources(Busy) prod 2;", {4}},
        {"x = 1; for Paid p in AssignedResources(Busy) all p.Wage > 10; IsAssigned(Busy, Ann);", {}},
        {"x = 1; for Paid p in AssignedResources(Busy) exists p.Wage = 20; not IsAssigned(Busy, Bob);", {}},
        {"x = for Stock q in ConsumedResources(Eve) sum q.InitialQuantity;", {500}},
        {"x in {units, 5};", {2, 5}},
        {"x = for Paid p in Resources(Others) sum for Stock q in ConsumedResources(p) sum 1;", {1}},

        {"int constraint cost(Paid p, int hours) { cost = p.Wage * hours; };"
         "x = cost(Ann, 3) + for Paid q in Resources(Crew) sum cost(q, 1);",
         {60}},
        {"int constraint all_in(Job j) { all_in = j.Duration + for Job k in Subjobs(j) sum all_in(k); };"
         "x = all_in(Busy);",
         {5}},
    };
    for (const auto& [text, expected] : texts) {
        // What a text says stays in the model, so each text needs a workshop of its own. Otherwise
        // the demands on x would contradict each other.
        Workshop w;
        w.s.PreGenerate();
        const PDParseError error = w.read(text);
        // Texts with an empty list are correct too. They contradict the model, which must show as
        // a lack of solutions and not as an error.
        EXPECT_EQ(error.code, 0) << text;
        std::vector<int> found;
        for (const std::vector<int>& solution : w.solutions({&w.x})) found.push_back(solution[0]);
        // Vectors are compared, so order and repetition matter. A value that is the same for all
        // three choices from Crew is expected just once.
        EXPECT_EQ(found, expected) << text;
    }
}

// Two jobs at different times may have the same worker, who counts once then.
TEST(PlandefProjects, ResourcesOfSeveralJobsCountOnce) {
    Workshop w;
    IQXEResourcePool& pair = w.pool("Pair", {&w.worker("Sue", w.paid, 1), &w.worker("Tom", w.paid, 2)});
    // With a length of 1 the two jobs cannot overlap, so one member of Pair can serve both.
    for (const int start : {10, 20}) {
        IQXEJob& job = w.job("At" + std::to_string(start), 1);
        job.SetStartValue(start);
        job.QXIAttachPool(&pair, 1, true, true, nullptr, nullptr);
    }
    w.s.PreGenerate();
    EXPECT_EQ(w.read("x = for Paid p in AssignedResources(At10, At20) sum p.Wage;").code, 0);
    std::set<int> found;
    for (const std::vector<int>& solution : w.solutions({&w.x})) found.insert(solution[0]);
    // Sue for both gives 1, Tom for both gives 2, and one of each gives 3. If a worker counted
    // once per job, the first two would be 2 and 4.
    EXPECT_EQ(found, (std::set{1, 2, 3}));
}

// Also what comes with the resource that it gets from a pool.
TEST(PlandefProjects, AJobNeedsTheSumOfAllItsUsages) {
    Workshop w;
    auto& fuel = w.object<IQXEQuantityResource>("Fuel", (IQXEQuantityResourceClass*)nullptr);
    fuel.SetInitialQuantityValue(500, 500);
    // Makes a new usage on each call, so no two attachments share one. The lambda holds fuel and w
    // by reference and must not outlive them.
    const auto take = [&](double amount, ConsumptionType type) {
        return &IQXEQuantityResourceUsage::create("", &fuel, amount, amount, type, &w.s);
    };
    IQXEResource &van = w.resource("Van"), &truck = w.resource("Truck");
    van.QXIAttachQuantityResource(take(1, consumedAtStart));
    truck.QXIAttachQuantityResource(take(2, consumedAtStart));
    IQXEJob& drive = w.job("Drive", 2);
    drive.SetStartValue(0);
    drive.QXIAttachPool(&w.pool("Cars", {&van, &truck}), 1, true, true, nullptr, nullptr);
    drive.QXIAttachQuantityResource(take(10, consumedAtStart));
    drive.QXIAttachQuantityResource(take(30, consumedPerTime));
    auto& seats = w.object<IQXEDiscreteResource>("Seats", (IQXEDiscreteResourceClass*)nullptr);
    seats.SetCapacityValue(5, 5);
    for (int i = 0; i < 2; ++i)
        drive.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &seats, &w.units, &w.s));
    w.s.PreGenerate();
    // The last two statements are conditions and not results: if the rate were not 30 or the
    // demand not 2 + 2, no solution would be left and the set below would be empty.
    EXPECT_EQ(
        w.read("x = Consumption(Drive, Fuel); ConsumptionPerTime(Drive, Fuel) = 30; Demand(Drive, Seats) = 4;").code,
        0);
    std::set<int> found;
    for (const std::vector<int>& solution : w.solutions({&w.x})) found.insert(solution[0]);
    // 10 at the start, 30 for each of 2 units of time, and 1 for the van or 2 for the truck: 71 or
    // 72.
    EXPECT_EQ(found, (std::set{71, 72}));
}

// Reads many faulty texts into one and the same workshop. Each must report its code, its place and
// the words concerned, and must also take back the correct statements that came before the fault.
TEST(PlandefProjects, WhatIsWrongIsToldAndChangesNothing) {
    // A null name means that only code and line are compared. A null extra beside a name demands
    // that the error has no extra either.
    struct Case {
        const char* text;
        int code;
        const char *name, *extra;
    };
    // Each text has a correct first line and its fault in the second, which is why a single line
    // number serves for them all. The cases near the end that expect 10060 are well formed but
    // would take too many steps: a sum over 2,000,000,000 numbers, 100000 * 100000 pairs, and a
    // function that calls itself without end.
    const Case cases[] = {
        {"x > 5;\ny > ;", 10045, "y", nullptr},
        {"x > 5;\nx > ;", 10000, "parse error", nullptr},
        {"x = 1;\nx + 1;", 10040, "x", nullptr},
        {"x = 1;\nx + 1 2;", 10000, "parse error", nullptr},
        {"x = 1;\nBusy;", 10045, "Busy", nullptr},
        {"x = 1;\nwhat(x);", 10041, "what", nullptr},
        {"x = 1;\nsum(x);", 10041, "sum", nullptr},
        {"x = 1;\nBusy.Colour = 1;", 10042, "Busy", "Colour"},
        {"x = 1;\nfor int i in <1..2> all i.Start = 1;", 10042, "i", "Start"},
        {"x = 1;\nDemand(Busy, Steel) = 1;", 10048, "Steel", nullptr},
        {"x = 1;\nDemand(Busy, x + 1) = 1;", 10048, "+", nullptr},
        {"x = 1;\nfor Job j in Subjobs(Crew) all true;", 10048, "Crew", nullptr},
        {"x = 1;\nfor Stock q in ConsumedResources(Busy) all true;", 10050, "Busy", nullptr},
        {"x = 1;\nfor Jobs j in Subjobs(Busy) all true;", 10051, "Jobs", nullptr},
        {"bool constraint f(int a) { f = (a > 1); };\nf(1, 2);", 10053, "f", nullptr},
        {"x = 1;\nmod(x) = 1;", 10053, "mod", nullptr},
        {"x = 1;\nIsSubjob(Busy, Busy, Busy);", 10053, "IsSubjob", nullptr},
        {"bool constraint f(int a) { f = (a > 1); };\nf(1.5);", 10054, "1.5", "int"},
        {"bool constraint f(Paid a) { f = (a.Wage > 1); };\nf(Bob);", 10054, "Bob", "Paid"},
        {"bool constraint f(int a) { f = (a > 1); };\nf(Busy);", 10054, "Busy", "int"},
        {"bool constraint f(int a) { f = (a > 1); };\nfor Job j in Subjobs(Busy) all f(j);", 10054, "j", "int"},
        {"bool constraint f(int a) { f = (a > 1); };\nf(none);", 10045, "none", nullptr},
        {"bool constraint f(Paid a) { f = (a.Wage > 1); };\nf(x);", 10054, "x", "Paid"},
        {"bool constraint f(Paid a) { f = (a.Wage > 1); };\nf(x + 1);", 10054, "+", "Paid"},
        {"bool constraint f(Paid a) { f = (a.Wage > 1); };\nf(none);", 10048, "none", nullptr},
        {"x = 1;\nx # 3;", 10021, nullptr, nullptr},
        {"x = 1;\nnot x;", 10061, "not", nullptr},
        {"x = 1;\nx = {1};", 10061, "=", nullptr},
        {"x = 1;\nx in <1..99999999999>;", 10000, "parse error", nullptr},
        {"x = 1;\nfor int i in <1..99999999999> all true;", 10022, "99999999999", nullptr},
        {"x = 1;\nx <= 99999999999999999999999999999999999999999999999999999999999999999999999999999;", 10022, nullptr,
         nullptr},
        {"x = 1;\nfor int i in <1..2000000000> sum i = x;", 10060, nullptr, nullptr},
        {"x = 1;\nfor int i in <1..100000> all for int j in <1..100000> all x > i * j;", 10060, nullptr, nullptr},
        {"x = 1;\nint constraint f(int a) { f = f(a + 1); }; x = f(1);", 10060, nullptr, nullptr},
    };
    // Made once and outside the loop on purpose: if a failed text left something behind, it would
    // pile up here and show in the count of solutions at the end.
    Workshop w;
    w.s.PreGenerate();
    for (const Case& c : cases) {
        const PDParseError error = w.read(c.text);
        EXPECT_EQ(error.code, c.code) << c.text;
        EXPECT_EQ(error.line, 2) << c.text;
        if (c.name) {
            EXPECT_STREQ(error.text, c.name) << c.text;
            // EXPECT_STREQ takes two null pointers as equal, and a null pointer as different from
            // an empty string.
            EXPECT_STREQ(error.extra, c.extra) << c.text;
        }
    }
    // PDParse returns true when the text has a fault. The pointer for the error may be null, and
    // the fault must still be noticed.
    EXPECT_TRUE(PDParse("x = 1; x > ;", w, &w.s, nullptr)) << "nobody asks for errors";
    w.x.SetValue(6, 8);
    // The values 6, 7 and 8 remain. Had a single x = 1 from the texts above stayed in the model,
    // there would be no solution.
    EXPECT_EQ(w.solutions({&w.x}).size(), 3u) << "none of it is in the model";
}

// A name lookup may claim the wrong kind for an object. The reader must go by what the object is,
// so Steel is refused as something to demand even though the lookup calls it a job.
TEST(PlandefProjects, WhateverBearsTheNameCountsOnlyAsWhatWasAskedFor) {
    struct : Workshop {
        IQXEObject* find(const dstring& name, int& kind) override {
            // Says job whatever the name stands for, even if nothing is found.
            kind = pdJob;
            const auto found = names.find(name.str());
            return found == names.end() ? nullptr : found->second;
        }
    } w;
    w.s.PreGenerate();
    const PDParseError error = w.read("Demand(Busy,\nSteel) = 1;");
    EXPECT_EQ(error.code, 10048);
    // The name at fault stands after the line break, so the error must give the line of the
    // argument and not that of the call.
    EXPECT_EQ(error.line, 2);
    // The refused text must not keep the next one from being read.
    EXPECT_EQ(w.read("x = 7;").code, 0);
}

// A text can be read for a class, and then holds for each of its objects with that object's own
// slot values, or for a single object. The class text is read before any job of the class exists,
// so it must also reach jobs created later.
TEST(PlandefProjects, TextsOfAClassHoldForEachObject) {
    NamedProject p(100);
    IQXEJobClass& welding = IQXEJobClass::create("Welding", &p.s);
    IQXEIntVariable& seams = p.integer("Seams", 0, 9);
    welding.QXIAddSlot(&seams);
    // Duration here is the slot of the class. In the text it stands for the duration of whichever
    // job the text is applied to.
    p.names["Duration"] = welding.QXIGetSlot("Duration");
    EXPECT_EQ(p.read("int each = 2; Duration = each * Seams + 1;", &welding).code, 0);
    // The unknown x comes after a correct statement. If Duration = Seams stayed, it would clash
    // with the first text: 1 against 3 for the job with one seam.
    EXPECT_EQ(p.read("Duration = Seams;;; x;", &welding).code, 10045);
    std::vector<IQXEJob*> jobs;
    for (const int count : {1, 4}) {
        jobs.push_back(&IQXEJob::create("", &p.s, &welding));
        jobs.back()->QXIGetSlot("Seams")->SetValue(count);
    }
    p.s.PreGenerate();
    // Start now means the variable of the second job, and the text is read for that job alone.
    p.names["Start"] = jobs[1]->QXIGetStart();
    EXPECT_EQ(p.read("Start >= 20;", jobs[1]).code, 0);
    ASSERT_TRUE(p.calculate());
    int low, high;
    jobs[0]->GetDurationValue(low, high);
    // Twice the seams and one more: 2 * 1 + 1 = 3 here, and 2 * 4 + 1 = 9 for the other job.
    EXPECT_EQ(std::pair(low, high), std::pair(3, 3));
    jobs[1]->GetDurationValue(low, high);
    EXPECT_EQ(std::pair(low, high), std::pair(9, 9));
    jobs[1]->GetStartValue(low, high);
    EXPECT_EQ(low, 20);
}

// Each job may last for up to 8 hours, in a project of 12. No goal may be approached second by second.
TEST(PlandefProjects, GoalsOnOpenDurationsAreReachedAtOnce) {
    constexpr int hour = 3600;
    struct Case {
        const char* text;
        double most, mostForTwo; // when one works at a time, or two
    };
    // With one job at a time the durations share the 12 hours. With two resources, one takes a job
    // of 8 hours and the other splits its 12 between two jobs, which makes 20. In the third text B
    // takes no time and finishes at 0, so that A can have its full 8 hours either way.
    const Case cases[] = {
        {"total = A.Duration + B.Duration + C.Duration;", 12 * hour, 20 * hour},
        {"total = 1.2 * A.Duration + 1.2 * B.Duration + 1.2 * C.Duration;", 1.2 * 12 * hour, 1.2 * 20 * hour},
        {"total = 0.5 * A.Duration - 1.5 * B.Finish + 0.25;", 0.5 * 8 * hour + 0.25, 0.5 * 8 * hour + 0.25},
        {"total <= A.Duration - C.Duration; total < 0;", -1e-4, -1e-4},
    };
    enum class By { machine, crew, people };
    // The three ways differ in what limits the jobs. A single machine and a crew of 3 of which
    // each job needs 2 both allow one job at a time, and people allows two.
    for (const By by : {By::machine, By::crew, By::people})
        for (const auto& [text, most, mostForTwo] : cases) {
            SCOPED_TRACE(text);
            NamedProject p(12 * hour);
            IQXEResource &machine = p.resource("Machine"), &other = p.resource("Other");
            IQXEResourcePool& people = p.pool("People", {&machine, &other});
            IQXEDiscreteResource& crew = p.object<IQXEDiscreteResource>("Crew", (IQXEDiscreteResourceClass*)nullptr);
            crew.SetCapacityValue(3, 3);
            for (const char* name : {"A", "B", "C"}) {
                IQXEJob& job = p.job(name, 0);
                job.SetDurationValue(0, 8 * hour);
                if (by == By::machine) job.QXIAttachResource(&machine, "", true, nullptr, nullptr);
                if (by == By::crew)
                    job.QXIAttachDiscreteResource(&IQXEDiscreteResourceUsage::create("", &crew, 2, 2, &p.s));
                if (by == By::people) job.QXIAttachPool(&people, 1, true, true, nullptr, nullptr);
            }
            IQXERealVariable& total = IQXERealVariable::create("total", &p.s);
            // Opens the variable to the full range of reals, so that only the text and the
            // durations limit the goal.
            total.SetValue(-p.s.GetRealBound(), p.s.GetRealBound());
            p.names["total"] = &total;
            IQXEMaximize::create(&total, &p.s);
            p.s.PreGenerate();
            ASSERT_EQ(p.read(text).code, 0);
            ASSERT_TRUE(p.findSolution());
            double low = 0, high = 0;
            total.GetValue(low, high);
            EXPECT_NEAR(high, by == By::people ? mostForTwo : most, 1e-3);
        }
}

// Whoever looks back at the best one in between doesn't lose the others.
TEST(PlandefProjects, AllSchedulesOfTheLeastCostAreListed) {
    NamedProject p(6);
    IQXEJob &late = p.job("Late", 1), &a = p.job("A", 1), &b = p.job("B", 3);
    IQXERealVariable& cost = p.real("cost");
    IQXEMinimize::create(&cost, &p.s);
    IQXEMaximize::create(late.QXIGetFinish(), &p.s);
    p.s.PreGenerate();
    ASSERT_EQ(p.read("cost = 7.3 - 0.1 * Late.Start;").code, 0);
    ASSERT_TRUE(p.calculate());
    std::set<std::pair<int, int>> starts;
    SolutionState state;
    while ((state = p.s.SkipToNextSolution()) == ssFound) {
        // Brings the values of the solution just found into the variables, and must come before
        // the starts are read. The call at the end of the loop switches to the best one, and the
        // search has to go on from where it was all the same.
        p.s.GetCurrentSolution();
        std::pair<int, int> both;
        int high = 0;
        a.GetStartValue(both.first, high);
        b.GetStartValue(both.second, high);
        starts.insert(both);
        EXPECT_TRUE(p.s.GetBestSoFarSolution());
    }
    // The search must end because nothing is left, and not for another reason that also ends the
    // loop.
    EXPECT_EQ(state, ssNone);
    // A lasts 1 and can start at 0 to 5, B lasts 3 and can start at 0 to 3. The set drops
    // repetitions, so 24 different pairs must have come up.
    EXPECT_EQ(starts.size(), 6u * 4u);
}

// Twelve jobs can follow each other in millions of ways. The best is known: who costs most for each hour of work comes
// first.
TEST(PlandefProjects, TheLeastSumOfWeightedFinishesIsProven) {
    constexpr int hour = 3600;
    const std::pair<int, int> jobs[] = {{3, 2}, {1, 4}, {5, 1}, {2, 5}, {4, 4}, {6, 3},
                                        {1, 1}, {2, 3}, {5, 5}, {3, 4}, {6, 1}, {4, 2}}; // hours, and weight
    NamedProject p(100 * hour);
    IQXEResource& machine = p.resource("Machine");
    std::string text = "cost = 0";
    std::vector<std::pair<int, int>> order(std::begin(jobs), std::end(jobs));
    for (const auto& [hours, weight] : jobs) {
        // The letter follows from the number of names so far. It differs from job to job because
        // job() enters each name in the table.
        const std::string name(1, char('A' + p.names.size()));
        p.job(name, hours * hour).QXIAttachResource(&machine, "", true, nullptr, nullptr);
        text += " + " + std::to_string(weight) + " * " + name + ".Finish";
    }
    // Compares weight per hour by multiplying crosswise, which avoids rounding. Jobs with the same
    // ratio may come in either order without changing the sum.
    std::sort(order.begin(), order.end(), [](auto a, auto b) { return a.second * b.first > b.second * a.first; });
    int now = 0, least = 0;
    // The inner assignment moves the clock to the finish of the job, which is then weighted. The
    // first job has 1 hour and weight 4 and adds 4 * 3600, the second finishes after 3 hours and
    // adds 5 * 3 * 3600. In the end least is 480 * 3600 = 1728000.
    for (const auto& [hours, weight] : order) least += weight * (now += hours * hour);
    IQXEIntVariable& cost = p.integer("cost", 0, 1'000'000'000);
    IQXEMinimize::create(&cost, &p.s);
    p.s.PreGenerate();
    ASSERT_EQ(p.read(text + ";").code, 0);
    ASSERT_TRUE(p.findSolution());
    EXPECT_EQ(p.valueOf(cost), least);
}

// The first goal settles when Early starts, and with it the phase. The others begin later, and are best done in the
// order C, B, D, where they cost 4 * 4 + 5 * 8 + 2 * 2.
TEST(PlandefProjects, WhoeverIsSettledCanBeginAPhase) {
    NamedProject p(40);
    IQXEJob& phase = p.job("Phase", 0);
    phase.SetDurationValue(0, 40);
    phase.QXIAddSubjob(&p.job("Early", 6), true);
    IQXEResource& machine = p.resource("Machine");
    for (const auto& [name, duration] : {std::pair("B", 4), std::pair("C", 3), std::pair("D", 2)}) {
        IQXEJob& job = p.job(name, duration);
        // None of the three can start at 0, so only Early can let the phase begin there and bring
        // the first goal to 0.
        job.SetStartValue(1, 20);
        job.QXIAttachResource(&machine, "", true, nullptr, nullptr);
        phase.QXIAddSubjob(&job, true);
    }
    IQXEIntVariable &early = p.integer("early", 0, 100), &cost = p.integer("cost", 0, 1000);
    // The order of creation matters: early is the first goal, and cost is only improved among
    // schedules that keep early at its least.
    for (IQXEIntVariable* goal : {&early, &cost}) IQXEMinimize::create(goal, &p.s);
    p.s.PreGenerate();
    ASSERT_EQ(p.read("early = Early.Start + Phase.Start; Early.Start + 1 <= D.Start;"
                     "cost = 5 * B.Finish + 4 * C.Finish + 2 * abs(D.Start - 6);")
                  .code,
              0);
    // C runs from 1 to 4, B from 4 to 8 and D starts at 8, which costs 16 + 40 + 4 = 60. With B
    // before C it would be 25 + 32 + 4 = 61, so the better order wins by just 1.
    EXPECT_EQ(p.solutions({&early, &cost}), (std::vector<std::vector<int>>{{0, 60}}));
}

// One begins with A, which has its date. So B keeps its wish, and C waits a day: that suits Two.
TEST(PlandefProjects, AFixedJobCanBeginAPhase) {
    NamedProject p(40);
    IQXEResourcePool& people = p.pool("People", {&p.resource("X"), &p.resource("Y")});
    IQXEJob &one = p.job("One", 0), &two = p.job("Two", 0);
    // The first entry spells out std::tuple because the type of the list is deduced from it. The
    // braces after it have no type of their own.
    for (const auto& [phase, name, duration] : {std::tuple(&one, "A", 4), {&one, "B", 2}, {&two, "C", 1}}) {
        IQXEJob& job = p.job(name, duration);
        job.QXIAttachPool(&people, 1, true, true, nullptr, nullptr);
        phase->SetDurationValue(0, 40);
        phase->QXIAddSubjob(&job, true);
    }
    dynamic_cast<IQXEJob*>(p.names["A"])->SetStartValue(0);
    IQXEIntVariable& cost = p.integer("cost", 0, 1000);
    IQXEMinimize::create(&cost, &p.s);
    p.s.PreGenerate();
    ASSERT_EQ(
        p.read("cost = 2 * abs(B.Start - 3) + 2 * abs(C.Start - 3) + abs(One.Start - 2) + abs(Two.Start - 4);").code,
        0);
    // A holds one of the two people until 4, and with it One begins at 0, which costs 2. B takes
    // the other at 3. C can then start at 4 for another 2, which is where Two wants to begin.
    EXPECT_EQ(p.solutions({&cost}), std::vector<std::vector<int>>{{4}});
}

// All get their wishes: C would lose 5 for each minute that the phase ends earlier. It begins with F, beside the hour.
TEST(PlandefProjects, APhaseCanBeginBesideTheHour) {
    NamedProject p(2400);
    IQXEResource &x = p.resource("X"), &y = p.resource("Y");
    IQXEJob &phase = p.job("Phase", 0), &f = p.job("F", 60);
    phase.SetDurationValue(0, 2400);
    // With its start fixed at 39, F is the earliest job of the phase and runs until 99, before
    // anything else wants X or Y.
    f.SetStartValue(39);
    f.QXIAttachPool(&p.pool("People", {&x, &y}), 1, true, true, nullptr, nullptr);
    phase.QXIAddSubjob(&f, true);
    // D uses X as well but stays outside the phase, so it has no say in when the phase begins or
    // ends.
    for (const auto& [name, duration, machine] : {std::tuple("A", 60, &x), {"B", 60, &y}, {"C", 300, &y}}) {
        IQXEJob& job = p.job(name, duration);
        job.QXIAttachResource(machine, "", true, nullptr, nullptr);
        phase.QXIAddSubjob(&job, true);
    }
    p.job("D", 60).QXIAttachResource(&x, "", true, nullptr, nullptr);
    IQXEIntVariable& cost = p.integer("cost", 0, 100'000);
    IQXEMinimize::create(&cost, &p.s);
    p.s.PreGenerate();
    ASSERT_EQ(p.read("cost = 4 * abs(A.Start - 480) + 2 * abs(B.Start - 240) + 5 * abs(C.Start - 780) +"
                     "abs(D.Start - 240) + 2 * max(0, Phase.Finish - 300) + abs(Phase.Start - 480);")
                  .code,
              0);
    ASSERT_TRUE(p.findSolution());
    // C runs from 780 to 1080, which costs 2 * 780 = 1560 for the late finish. The phase begins at
    // 39 and not at 480, which adds 441, so the least is 2001. Moving C earlier saves 2 for each
    // minute and costs 5.
    EXPECT_EQ(p.valueOf(cost), 2 * (1080 - 300) + 480 - 39);
}

// A lasts long enough to begin the phase in time, though all its jobs want to be late. So only D waits for A, three
// days, and C for B, one.
TEST(PlandefProjects, AJobMayLastLongerToBeginItsPhase) {
    NamedProject p(40);
    IQXEResource &x = p.resource("X"), &y = p.resource("Y");
    IQXEJob& phase = p.job("Phase", 0);
    phase.SetDurationValue(0, 40);
    for (const auto& [name, duration, machine] : {std::tuple("A", 2, &x), {"B", 4, &y}, {"C", 2, &y}, {"D", 3, &x}}) {
        IQXEJob& job = p.job(name, duration);
        job.QXIAttachResource(machine, "", true, nullptr, nullptr);
        // The comparison goes through std::string because name is a character pointer, and
        // comparing pointers would not compare the text.
        if (name != std::string("D")) phase.QXIAddSubjob(&job, true);
    }
    // To finish at 9 as it wishes and begin between 2 and 4, A must last 5 to 7, which this range
    // permits.
    dynamic_cast<IQXEJob*>(p.names["A"])->SetDurationValue(2, 7);
    IQXEIntVariable& cost = p.integer("cost", 0, 1000);
    IQXEMinimize::create(&cost, &p.s);
    p.s.PreGenerate();
    ASSERT_EQ(p.read("cost = 3 * abs(A.Finish - 9) + 2 * abs(B.Start - 7) + 2 * abs(C.Start - 10) + abs(D.Start - 6) +"
                     "5 * max(0, 2 - Phase.Start); Phase.Start <= 4;")
                  .code,
              0);
    // D wants 6 but gets X only at 9, which costs 3. C wants 10 but B holds Y until 11, which
    // costs 2.
    EXPECT_EQ(p.solutions({&cost}), std::vector<std::vector<int>>{{5}});
}

// What a chosen machine takes from a stock is made by the generation, and goes with the next one.
TEST(PlandefProjects, ATextKnowsWhatIsConsumedWheneverItIsRead) {
    // The limit is read once before the first generation and once after a calculation. Both times
    // it must survive the second generation, which replaces the usages that the first one made.
    for (const bool isReadBefore : {true, false}) {
        NamedProject p(3);
        IQXEQuantityResource& fuel = p.object<IQXEQuantityResource>("Fuel", (IQXEQuantityResourceClass*)nullptr);
        fuel.SetInitialQuantityValue(100, 100);
        IQXEResource &old = p.resource("Old"), &modern = p.resource("Modern");
        old.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &fuel, 2, 2, consumedPerTime, &p.s));
        modern.QXIAttachQuantityResource(&IQXEQuantityResourceUsage::create("", &fuel, 1, 1, consumedPerTime, &p.s));
        IQXEJob& job = p.job("Drive", 3);
        job.QXIAttachPool(&p.pool("Machines", {&old, &modern}), 1, true, true, "", nullptr);
        IQXEBoolVariable& isOld = p.boolean("isOld");
        const auto read = [&] { EXPECT_EQ(p.read("Consumption(Drive, Fuel) <= 3;").code, 0); };
        if (isReadBefore) read();
        p.s.PreGenerate();
        EXPECT_TRUE(p.calculate());
        if (!isReadBefore) read();
        p.s.PreGenerate();
        EXPECT_EQ(p.read("isOld = IsAssigned(Drive, Old);").code, 0);
        // Old would need 2 * 3 = 6 and breaks the limit of 3, Modern needs 1 * 3 = 3 and just
        // meets it. So the job must go to Modern.
        EXPECT_EQ(p.solutions({&isOld}), std::vector<std::vector<int>>{{0}});
    }
}

TEST(PlandefProjects, ADeletedJobIsAssignedToNobody) {
    NamedProject p(9);
    IQXEResource& truck = p.resource("Truck");
    IQXEJob &other = p.job("Other", 8), &job = p.job("Drive", 3);
    job.QXIAttachPool(&p.pool("Machines", {&truck}), 1, true, true, "", nullptr);
    // The second statement is true whatever happens. It is there to refer to the job and its pool
    // a second time, and must not get in the way once the job is gone.
    EXPECT_EQ(p.read("IsAssigned(Drive, Truck) -> Other.Start = 1; VoidAssignment(Drive, Machines) -> true;").code, 0);
    // Generates anew on each call, so that the result reflects the model as it is then, with or
    // without the job.
    const auto earliest = [&] {
        p.s.PreGenerate();
        EXPECT_TRUE(p.calculate());
        int low = 0, high = 0;
        other.GetStartValue(low, high);
        return low;
    };
    EXPECT_EQ(earliest(), 1);
    IQXEObject::destroy(job);
    // While Drive existed it had to take the only truck, so Other had to start at 1. Without the
    // job the condition is false, and Other can start at 0 again.
    EXPECT_EQ(earliest(), 0);
}

TEST(PlandefProjects, ADeletedJobMakesNoSolutionsDiffer) {
    NamedProject p(9);
    // Fixes the end of the project, so that solutions cannot differ by it.
    p.s.QXIGetMainJob()->SetFinishValue(9);
    p.job("Kept", 8);
    IQXEObject::destroy(p.job("Deleted", 1));
    p.s.PreGenerate();
    ASSERT_TRUE(p.calculate());
    int solutions = 0;
    while (solutions < 10 && p.s.SkipToNextSolution() == ssFound) ++solutions;
    // Kept lasts 8 of 9 and can start at 0 or 1. Start values left over from the deleted job would
    // multiply these two, and the limit of ten in the loop keeps such a run short.
    EXPECT_EQ(solutions, 2);
}

TEST(PlandefProjects, WhatHasNoEndIsNotLookedForLong) {
    NamedProject p(10);
    IQXERealVariable& open = IQXERealVariable::create("open", &p.s);
    // Nothing but the bound of the engine limits the variable from below, so the goal could sink
    // almost without end. A solution must be found nevertheless.
    open.SetValue(-p.s.GetRealBound(), 7.0);
    IQXEMinimize::create(&open, &p.s);
    p.s.PreGenerate();
    EXPECT_TRUE(p.findSolution());
}

TEST(PlandefProjects, ARealWithoutLowerEndIsNextToZero) {
    // A real that is free to choose takes the value nearest to zero within its range: 0 where 0 is
    // allowed, and -5 where the upper end lies below it.
    for (const auto& [text, value] : {std::pair{"free = free;", 0.0}, {"free <= 5.0;", 0.0}, {"free <= -5.0;", -5.0}}) {
        NamedProject p(3);
        p.job("A", 1);
        IQXERealVariable& free = p.real("free");
        p.s.PreGenerate();
        EXPECT_EQ(p.read(text).code, 0);
        ASSERT_TRUE(p.findSolution());
        double low = 0, high = 0;
        free.GetValue(low, high);
        EXPECT_EQ(std::pair(low, high), std::pair(value, value)) << text;
    }
}

// Aborting is no fault of the text: PDParse returns false and the code stays 0. What had been read
// until then must be taken back as with an error.
TEST(PlandefProjects, LongWorkCanBeStopped) {
    struct Impatient : TQXAbortProc {
        // Says no twice and yes from the third call on. A count of exactly 3 therefore shows that
        // nobody asks again after the first yes.
        bool isAbortRequested() override { return ++asked > 2; }
        int asked = 0;
    } impatient;
    NamedProject p;
    IQXEIntVariable& x = p.integer("x", 1, 2);
    p.s.PreGenerate();
    p.s.SetAbortProc(&impatient);
    PDParseError error;
    EXPECT_FALSE(PDParse("x = 1; for int i in <1..1000000> all x < i;", p, &p.s, &error));
    EXPECT_EQ(error.code, 0);
    EXPECT_EQ(impatient.asked, 3);
    // The object would go on saying yes, so it has to be removed before the search for solutions.
    p.s.SetAbortProc(nullptr);
    // Both 1 and 2 are still possible. If x = 1 had stayed only one would be left, and x < 1 from
    // the first round of the loop would leave none.
    EXPECT_EQ(p.solutions({&x}).size(), 2u);
}

} // namespace
