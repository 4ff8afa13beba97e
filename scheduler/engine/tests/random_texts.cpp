/*
 * Builds random sentences together with C++ functions of the same meaning, and compares the
 * schedules the engine finds with those the functions leave of a full list. A Phrase carries text
 * and function side by side, and Speaker extends both in one step so that they can't drift apart.
 * Letters resolves the names in a text to jobs of the engine or to the variable cost. The function
 * generate takes a scheduler from PreGenerate through parsing to Calculate, and solutions are
 * asked for only if it returns true. The later tests pass fixed texts with known answers through
 * the same helpers.
 */
#include "scheduler/engine/tests/support/SmallProject.h"

#include <functional>
#include <random>

// Random statements of the modelling language about the jobs of small models: the solver and C++ have to understand
// them alike.
namespace {

using namespace small;

struct Phrase {
    std::string text;
    std::function<double(const Schedule&)> value; // of a condition: 0 or 1
};

// The seed and the order of the draws fix every text: one more pick anywhere changes all that
// follows for that seed. Phrases are therefore drawn in separate declarators, which C++
// initializes in order, and not as arguments of one call, whose order is open.
class Speaker {
public:
    Speaker(unsigned seed, std::size_t jobs) : random_(seed), jobs_(int(jobs)) {}

    // Depth falls by one with each nesting and 0 forces a comparison, so the recursion ends. Above
    // 0 a third of the draws are comparisons too; of the rest a quarter become "not", and the
    // others join two conditions.
    Phrase condition(int depth) {
        if (depth == 0 || pick(0, 2) == 0) return comparison();
        const Phrase a = condition(depth - 1);
        if (pick(0, 3) == 0) return {"not (" + a.text + ")", [a](const Schedule& s) { return double(!a.value(s)); }};
        const Phrase b = condition(depth - 1);
        switch (pick(0, 2)) {
        case 0:
            return join(a, "and", b, [](double x, double y) { return double(x && y); });
        case 1:
            return join(a, "or", b, [](double x, double y) { return double(x || y); });
        default:
            // An implication is false only for a true x and a false y.
            return join(a, "->", b, [](double x, double y) { return double(!x || y); });
        }
    }

    // Each text returned here is closed in itself: a name, a number, a call or something in
    // brackets. So callers can put "/ 4.0" or "in {...}" behind it without changing what binds to
    // what.
    Phrase number(int depth) {
        if (depth == 0 || pick(0, 1) == 0) return time();
        // Both are drawn before the form is chosen; abs, the quarter and the 1.5 form leave b
        // unused.
        const Phrase a = number(depth - 1), b = number(depth - 1);
        switch (pick(0, 6)) {
        case 5:
            // Values are doubles, so 3 / 4 is 0.75 here, as the 4.0 in the text asks for. Quarters
            // and halves of small whole times have exact doubles, which is why comparison can use
            // == without a tolerance.
            return {"(" + a.text + " / 4.0)", [=](const Schedule& s) { return a.value(s) / 4; }};
        case 6:
            return {"(1.5 * " + a.text + " - 0.5)", [=](const Schedule& s) { return 1.5 * a.value(s) - 0.5; }};
        case 0:
            return join(a, "+", b, [](double x, double y) { return x + y; });
        case 1:
            return join(a, "-", b, [](double x, double y) { return x - y; });
        case 2:
            return join(a, "*", b, [](double x, double y) { return x * y; });
        case 3:
            return {"min(" + a.text + ", " + b.text + ")",
                    [=](const Schedule& s) { return std::min(a.value(s), b.value(s)); }};
        default:
            return {"abs(" + a.text + ")", [=](const Schedule& s) { return std::abs(a.value(s)); }};
        }
    }

private:
    using Operation = double (*)(double, double);

    std::mt19937 random_;
    const int jobs_;

    // Both ends are included: pick(0, 2) gives 0, 1 or 2. It needs high >= low, otherwise the
    // divisor can become 0; so time needs a model with at least one job. The plain remainder is
    // used because the standard fixes the numbers of mt19937 but not those of its distributions.
    int pick(int low, int high) { return low + int(random_() % unsigned(high - low + 1)); }

    // Brackets around both operands and the whole make the result independent of the language's
    // precedence. The function captures copies of a and b, so it stays valid after the phrases it
    // was made of are gone. Operation is a plain pointer, so only lambdas without captures fit.
    static Phrase join(const Phrase& a, const char* word, const Phrase& b, Operation operation) {
        return {"((" + a.text + ") " + word + " (" + b.text + "))",
                [=](const Schedule& s) { return operation(a.value(s), b.value(s)); }};
    }

    Phrase comparison() {
        const Phrase a = number(2), b = number(1);
        switch (pick(0, 5)) {
        case 0:
            return join(a, "=", b, [](double x, double y) { return double(x == y); });
        case 1:
            return join(a, "!=", b, [](double x, double y) { return double(x != y); });
        case 2:
            return join(a, "<", b, [](double x, double y) { return double(x < y); });
        case 3:
            return join(a, ">=", b, [](double x, double y) { return double(x >= y); });
        default: {
            const int low = pick(0, 3), high = low + pick(0, 2), other = pick(0, 7);
            const std::string set = std::to_string(low) + ".." + std::to_string(high) + ", " + std::to_string(other);
            // Neighbouring whole numbers form one run, and a real value between them belongs to
            // the set. With "2..3, 4" last becomes 4 and 3.5 is inside; with "2..3, 5" last stays
            // 3, so 5 is inside through the final test but 4.5 isn't.
            const int first = other == low - 1 ? other : low, last = other == high + 1 ? other : high; // of the run
            return {a.text + " in {" + set + "}", [=](const Schedule& s) {
                        const double value = a.value(s);
                        return double((value >= first && value <= last) || value == other);
                    }};
        }
        }
    }

    Phrase time() {
        const std::size_t job = std::size_t(pick(0, jobs_ - 1));
        // The first job is A, the second B; Letters::jobOf turns the letter back into the same
        // index.
        const std::string name(1, char('A' + job));
        switch (pick(0, 3)) {
        case 0:
            return {name + ".Start", [=](const Schedule& s) { return s.start[job]; }};
        case 1:
            return {name + ".Finish", [=](const Schedule& s) { return s.finish[job]; }};
        case 2:
            return {name + ".Duration", [=](const Schedule& s) { return s.finish[job] - s.start[job]; }};
        default: {
            const int number = pick(0, 6);
            return {std::to_string(number), [=](const Schedule&) { return double(number); }};
        }
        }
    }
};

struct Letters : QXEFindObject { // name the jobs
    Project& project;
    // Stays null unless a test sets it, which has to happen before generate parses a text that
    // mentions cost.
    IQXEVariable* cost = nullptr;
    explicit Letters(Project& project) : project(project) {}

    IQXEJob* jobOf(const dstring& name) {
        const std::string letter = name.str();
        // A name that isn't one character long gets the first place beyond the jobs and so yields
        // null. A character before 'A' gives a negative difference, which wraps to a huge place
        // and is refused by the same comparison.
        const std::size_t place = letter.size() == 1 ? std::size_t(letter[0] - 'A') : project.jobs.size();
        return place < project.jobs.size() ? project.jobs[place] : nullptr;
    }
    IQXEObject* find(const dstring& name, int& kind) override {
        if (kind == pdVariable) return name.str() == std::string("cost") ? cost : nullptr;
        return kind == pdAny || kind == pdJob ? jobOf(name) : nullptr;
    }
    IQXEObject* findMember(const dstring& owner, const dstring& member, int&) override {
        // "A.Start" arrives as owner "A" and member "Start": the job is found first and then asked
        // for its slot of that name.
        IQXEJob* job = jobOf(owner);
        return job ? job->QXIGetSlot(member.str()) : nullptr;
    }
};

// False: no schedule can agree with the text.
bool generate(Letters& letters, const std::string& text) {
    IQXEScheduler& s = letters.project.s;
    PDParseError error;
    EXPECT_EQ(s.PreGenerate(), 0);
    EXPECT_TRUE(PDParse(text.c_str(), letters, &s, &error)) << error.code;
    // Each step returns 0 on success, and the first that doesn't ends the chain, so the later ones
    // aren't run. A text that can't be parsed fails the test above instead of counting as
    // impossible.
    return !(s.Generate() || s.PostGenerate() || s.Calculate());
}

TEST(RandomTexts, MeanWhatTheySay) {
    constexpr unsigned models = 1000;
    constexpr std::size_t mostSchedules = 1000;
    for (unsigned seed = 0; seed < models; ++seed) {
        Model m = randomModel(seed, 2, 3);
        // The expected set holds every schedule that fits, not just the best, so no goal may
        // remain.
        m.goals.clear();
        Speaker speaker(seed, m.jobs.size());
        const Phrase first = speaker.condition(2), second = speaker.condition(1);
        const std::string text = first.text + "; " + second.text + ";";
        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + describe(m) + text);
        std::set<Schedule> schedules = allSchedules(m);
        std::erase_if(schedules, [&](const Schedule& s) { return !first.value(s) || !second.value(s); });
        if (schedules.size() > mostSchedules) continue;
        // Multisets, because two schedules may read alike after asRead and a schedule found twice
        // has to show as an error.
        std::multiset<Schedule> expected, found;
        for (const Schedule& schedule : schedules) expected.insert(asRead(schedule));

        Project engine(m);
        Letters letters(engine);
        const bool possible = generate(letters, text);
        // Going on while the sizes are equal lets one surplus schedule in: with 3 expected the
        // loop can stop at 4, and the comparison below fails instead of the search running on. If
        // generate refuses the text, found stays empty and must match an empty expectation.
        while (possible && found.size() <= expected.size() && engine.s.SkipToNextSolution() == ssFound) {
            engine.s.GetCurrentSolution();
            found.insert(engine.read());
        }
        ASSERT_EQ(found, expected);
    }
}

// All schedules of the least cost, which counts by real rates.
TEST(RandomTexts, SayWhatIsToBeCheap) {
    constexpr unsigned models = 600;
    for (unsigned seed = 0; seed < models; ++seed) {
        Model m = randomModel(seed, 2, 3);
        m.goals.clear();
        std::set<Schedule> schedules = allSchedules(m);
        if (schedules.empty()) continue;
        Speaker speaker(seed, m.jobs.size());
        const Phrase a = speaker.number(1), b = speaker.number(1);
        const auto costOf = [&](const Schedule& s) { return 12.5 * a.value(s) - 0.7 * b.value(s); };
        const std::string text = "cost = 12.5 * " + a.text + " - 0.7 * " + b.text + ";";
        SCOPED_TRACE("seed " + std::to_string(seed) + "\n" + describe(m) + text);
        double least = costOf(*schedules.begin());
        for (const Schedule& schedule : schedules) least = std::min(least, costOf(schedule));
        // The tolerance only absorbs rounding. For whole times a and b are multiples of 0.25, so
        // costs are multiples of 0.025 (12.5 * 0.25 = 125 * 0.025 and 0.7 * 0.25 = 7 * 0.025), and
        // two different costs lie further apart than 0.01.
        std::erase_if(schedules, [&](const Schedule& s) { return costOf(s) > least + 0.01; });
        std::multiset<Schedule> expected, found;
        for (const Schedule& schedule : schedules) expected.insert(asRead(schedule));

        Project engine(m);
        Letters letters(engine);
        letters.cost = &IQXERealVariable::create("cost", &engine.s);
        IQXEMinimize::create(letters.cost, &engine.s);
        // The text only defines cost, so with at least one schedule in the list it can't be
        // impossible.
        ASSERT_TRUE(generate(letters, text));
        while (found.size() <= expected.size() && engine.s.SkipToNextSolution() == ssFound) {
            engine.s.GetCurrentSolution();
            found.insert(engine.read());
            double low = 0, high = 0;
            letters.cost->GetValue(low, high);
            ASSERT_EQ(low, high);
            ASSERT_NEAR(low, least, 1e-9);
        }
        ASSERT_EQ(found, expected);
    }
}

// Jobs of hours, counted in seconds: no text may take the search from second to second.
TEST(RandomTexts, AreSettledAtOnceInSeconds) {
    constexpr int hour = 3600;
    struct Case {
        const char* text;
        bool isPossible;
    };
    // Some answers by hand: 77760000 is 7200 * 10800. The product 5 is met when B starts one
    // second and C five seconds before A. For 144.01, a start of 720 gives 144 and 721 already
    // 144.4. For 1200.5, B.Start is 2401, as A would need 3601.5. As 72001 and 72002 have no
    // common factor, A.Start would have to be a multiple of 72002, beyond the horizon of 72000.
    // And 36000 ^ 4 * 18000 is about 3e22, where 64 bits end near 1.8e19.
    const Case cases[] = {
        {"A.Start * B.Finish = 77760000; C.Start > 0;", true},
        {"A.Start * B.Finish = 77760013;", false}, // a prime
        {"(A.Start - B.Start) * (A.Start - C.Start) = 5;", true},
        {"A.Finish * A.Finish + B.Finish * B.Finish = 40000003;", false}, // leaves 3 of 4
        {"3600 * A.Start * B.Start = 7200 * C.Start + 1;", false},
        {"C.Finish * B.Finish - B.Start * B.Start = -5; C.Start >= B.Start;", false},
        {"B.Start * (1 - C.Start) = A.Start; B.Start > A.Start; C.Start = 0;", false},
        {"abs(A.Finish) - A.Finish * B.Start >= 6 + A.Finish;", false},
        {"A.Start + B.Finish - 0.5 = C.Start;", false},
        {"max(4, C.Start + B.Finish - 0.5) = A.Start + A.Finish;", false},
        {"2 * A.Start = 6 * B.Start - 4 * C.Start + 1;", false},
        {"0.1 * A.Start + 0.2 * B.Start = 0.3 * C.Start; A.Start > C.Start;", true},
        {"(A.Start / 60.0) ^ 2 = 144.01;", false},
        {"max(A.Start / 3.0, B.Start / 2.0) = 1200.5;", true},
        {"A.Start ^ 4 = B.Start ^ 4; A.Start > B.Start;", false},
        {"A.Start * A.Start * C.Finish < B.Start * B.Start * C.Finish; A.Start > B.Start;", false},
        {"min(C.Finish, B.Finish) - min(A.Start, B.Start) >= C.Finish + 7; A.Start >= B.Finish;", false},
        {"(A.Start + 0.125) * (B.Start + 0.125) = C.Start;", false}, // 64 * C.Start is even
        {"A.Finish * B.Start + 2 = C.Finish * A.Finish;", false},
        {"min(A.Finish, A.Start) * (A.Finish - A.Start) < A.Duration * A.Start;", false},
        {"(72001 * A.Start = 72002 * B.Start and A.Start > 0) or C.Start < 0;", false},
        {"max(2 * C.Start - 5, 4 * A.Start - 1) = 2 * A.Start * B.Start; C.Start > 0; A.Start > 2;",
         false}, // odd, even
        // Reals that are sums of times.
        {"real r = A.Start + min(B.Start, 7200); r != max(r, 0);", false},
        {"real r = C.Start / 4.0; B.Start = 4 * r; B.Start > C.Start;", false},
        {"real r = A.Start; B.Start - C.Start + 1.5 = r / 5.0;", false},
        {"real r = A.Start - B.Start; abs(r) + 2.5 = r;", false},
        {"A.Start != A.Start * 3.0 / 3.0;", false},
        {"real r = B.Duration; r / 5.0 * 5 > r;", false},
        // Far beyond 64 bits.
        {"(100 * A.Start ^ 2) ^ 2 = (100 * C.Duration ^ 2) ^ 2; A.Start = 7200;", true},
        {"(100 * A.Start ^ 2) ^ 2 = (100 * C.Duration ^ 2) ^ 2; A.Start > 7200;", false},
        {"A.Start >= 36000; A.Finish * A.Finish * A.Finish * A.Finish * 18000 = 5;", false},
        {"A.Start >= 36000; A.Finish * A.Finish * A.Finish * A.Finish * A.Finish > 5;", true},
        {"A.Start >= 36000; A.Start ^ 4 - A.Start * A.Start * A.Start * A.Start = 0;", true},
        {"A.Start >= 36000; A.Finish * A.Finish * A.Finish * A.Finish = 0.25 * B.Start + 1;", false},
        {"A.Start >= 36000; min(A.Start * B.Finish * C.Finish * A.Finish * A.Finish, 7) = 7;", true},
    };
    for (const auto& [text, isPossible] : cases) {
        SCOPED_TRACE(text);
        Model m;
        m.horizon = 20 * hour;
        m.jobs = {{hour, 2 * hour}, {hour, hour}, {2 * hour, 2 * hour}};
        Project engine(m);
        Letters letters(engine);
        const bool possible = generate(letters, text);
        // Impossible may show in either place: generate refuses the text, or the search ends
        // without a schedule.
        EXPECT_EQ(possible && engine.s.SkipToNextSolution() == ssFound, isPossible);
    }
}

// A schedule that is tried first has B earlier than the sum allows, which only shows once all starts have to differ.
TEST(RandomTexts, RefuteWhatIsTriedFirst) {
    Model m;
    m.horizon = 5;
    m.jobs = {{1, 1}, {0, 0}, {2, 2}, {2, 2}};
    m.conveyors = {{0, 1, 2, 3}};
    m.goals = {{-1, 1}};
    Project engine(m);
    Letters letters(engine);
    // B takes no time, so this says 4 * B.Start = A.Start + C.Start + D.Start + 1. B.Start = 1
    // needs the others to add up to 3, which three different starts other than 1 can't. B.Start =
    // 2 needs 7 = 0 + 3 + 4; only A can start at 4 within the horizon, so the length is 5.
    const char* text = "3 * B.Start + B.Finish - D.Start = C.Start + A.Finish;";
    ASSERT_TRUE(generate(letters, text));
    ASSERT_EQ(engine.s.SkipToNextSolution(), ssFound);
    engine.s.GetCurrentSolution();
    EXPECT_EQ(engine.read().length, 5);
}

// A date and a length add up: it isn't the same when all comes later.
TEST(RandomTexts, WantDatesToBeEarlyBesideALength) {
    constexpr int hour = 3600;
    Model supplied, phase;
    supplied.jobs = {{2 * hour, 2 * hour}, {2 * hour, 3 * hour}};
    supplied.orders = {{1, 0, jspStartStart, rtGreaterEqual, hour}};
    supplied.capacity = 4;
    supplied.crew = {{0, 4}, {1, 2}};
    supplied.initial = 2 * hour;
    supplied.intakes = {{6 * hour, 2 * hour}};
    supplied.takings = {{2, consumedPerTime, 0}, {-2 * hour, consumedAtFinish, 1}};
    phase.jobs = {
        {2 * hour, 4 * hour, 4, true}, {0, 2 * hour}, {2 * hour, 2 * hour}, {hour, 3 * hour, 4, true}, {0, 2 * hour}};
    phase.capacity = 3;
    phase.crew = {{0, 2}, {2, 1}, {3, 1}};
    struct Case {
        Model m;
        const char* text;
        int least;
    };
    const Case cases[] = {
        {supplied, "cost = A.Finish - B.Duration;", 4 * hour},
        {phase,
         "min(A.Finish, C.Duration) <= abs(C.Duration - B.Start) -> abs(E.Start - A.Start) <= max(0, D.Finish - "
         "E.Finish); cost = A.Start + (E.Finish - E.Start);",
         2 * hour},
    };
    for (const auto& [given, text, least] : cases) {
        SCOPED_TRACE(text);
        Model m = given;
        // The horizon lies far beyond the least costs, so late dates stay open to the search.
        m.horizon = 100 * hour;
        Project engine(m);
        Letters letters(engine);
        letters.cost = &IQXEIntVariable::create("cost", &engine.s);
        IQXEMinimize::create(letters.cost, &engine.s);
        ASSERT_TRUE(generate(letters, text));
        // Only the first solution is looked at, so it already has to be one of least cost.
        ASSERT_EQ(engine.s.SkipToNextSolution(), ssFound);
        engine.s.GetCurrentSolution();
        int low, high;
        letters.cost->GetValue(low, high);
        EXPECT_EQ(low, least);
    }
}

// Over a week in seconds bounds can move for longer than anybody waits: what hasn't come to rest is no schedule.
TEST(RandomTexts, HoldInEveryScheduleOfAWeek) {
    constexpr int day = 86400;
    Model m;
    m.horizon = 7 * day;
    m.jobs = {{3 * day, 3 * day}, {0, 0}, {2 * day, 2 * day}};
    Project engine(m);
    Letters letters(engine);
    // The first condition puts B.Start more than a day after C.Start, as C lasts two days.
    // B.Finish equals B.Start, so the second can only hold through a C.Start after B.Start:
    // together they contradict each other.
    const char* text = "B.Start + 86400 > C.Finish; B.Start < max(C.Start, B.Finish);"; // so C starts later
    const bool possible = generate(letters, text);
    EXPECT_FALSE(possible && engine.s.SkipToNextSolution() == ssFound);
}

// In a plan of minutes without an end: whether a job fits into its hours is known before any search from day to day.
TEST(RandomTexts, KnowWhichHoursExcludeEachOther) {
    for (const bool isPossible : {false, true}) {
        Model m;
        m.horizon = 2'000'000'000;
        m.jobs = {{480, 480}};
        Project engine(m);
        Letters letters(engine);
        const std::string until = isPossible ? "840" : "540";
        // A start of 240 to 900 gives a finish of 720 to 1380, within the same day. Up to 540
        // nothing fits; up to 840 the starts from 240 to 360 do.
        const std::string text = "mod(A.Start, 1440) in {240..900}; mod(A.Finish, 1440) in {180.." + until + "};";
        // No solution is asked for: generate alone has to tell the two apart.
        EXPECT_EQ(generate(letters, text), isPossible);
    }
}

} // namespace
