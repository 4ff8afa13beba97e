/*
 * Measures how soon the scheduler finds a first schedule, and how short a schedule it finds in
 * limited time. A derived plan fills the scheduler and offers bound(). For each seed timePlans
 * makes two plans, one for first() and one for shortest(), as both generate the model and then
 * search in it. Both also restart the timer that the scheduler asks whether to abort, so
 * generation uses up part of the limit.
 */
#pragma once

#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/engine/engine.h"
#include "scheduler/engine/tests/support/ObjectNames.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <random>
#include <string>
#include <vector>

// Of the processor, so that other programs don't count.
inline double seconds() { return double(std::clock()) / CLOCKS_PER_SEC; }

struct Timer : TQXAbortProc {
    double start = seconds(), limit = 1;
    bool isAbortRequested() override { return seconds() > start + limit; }
};

// A plan whose search is timed from the beginning of the generation on. Others fill it, and tell a lower bound.
class TimedPlan {
public:
    explicit TimedPlan(unsigned seed) : random_(seed) { s.SetAbortProc(&timer); }
    // This runs before the members are destroyed, so the timer still exists while the scheduler
    // goes.
    ~TimedPlan() { IQXEScheduler::destroy(s); }
    TimedPlan(const TimedPlan&) = delete;
    TimedPlan& operator=(const TimedPlan&) = delete;

    // Both ends can come up: pick(0, 2) takes a remainder of 3 and gives 0, 1 or 2. `low` must not
    // exceed `high`. The standard fixes the numbers of mt19937 but not those of its distributions,
    // so this way a seed means the same numbers with any library.
    int pick(int low, int high) { return low + int(random_() % unsigned(high - low + 1)); }

    // Seconds to the first schedule without a goal; -1: none.
    double first() {
        timer.start = seconds();
        const bool found = prepare() && s.SkipToNextSolution() == ssFound;
        return found ? seconds() - timer.start : -1;
    }
    // The length that was found in the time; -1: none.
    int shortest(bool& proven) {
        IQXEMinimizeJobDuration::create(s.QXIGetMainJob(), &s);
        timer.start = seconds();
        if (!prepare()) return -1;
        // With a goal, a solution found here is proven to be the best; a search that was cut short
        // may still have a best one so far. If prepare() fails, `proven` isn't written, so the
        // caller has to set it first.
        proven = s.SkipToNextSolution() == ssFound;
        if (proven)
            s.GetCurrentSolution();
        else if (!s.GetBestSoFarSolution())
            return -1;
        int length, high;
        s.QXIGetMainJob()->GetFinishValue(length, high);
        return length;
    }

    Timer timer;

protected:
    IQXEScheduler& s = IQXEScheduler::create("Project");
    std::mt19937 random_;
    ObjectNames names_;
    std::string text_; // calls objects by these names

    bool prepare() {
        if (s.PreGenerate()) return false;
        PDParseError error;
        if (!PDParse(text_.c_str(), names_, &s, &error)) {
            std::printf("error %d in line %d of:\n%s\n", error.code, error.line, text_.c_str());
            return false;
        }
        // Anything but 0 is a failure, and || stops at the first, so no step runs after one that
        // failed.
        return !(s.Generate() || s.PostGenerate() || s.Calculate());
    }
};

struct TimedOptions {
    double limit = 1;
    int plans = 0;
    unsigned seed = 0; // of the first plan
    bool each = false; // is printed
    std::vector<int> jobs{};
    std::vector<std::string> names{}; // of kinds; none: all

    void read(int count, char** arguments) {
        for (int i = 1; i < count; ++i) take(arguments[i]);
    }
    bool wants(const char* name) const {
        return names.empty() || std::find(names.begin(), names.end(), name) != names.end();
    }

private:
    void take(const std::string& argument) {
        // For "limit=2.5" this is "2.5". Without a '=', npos + 1 is 0 and the value is the whole
        // argument, which then isn't used as a number.
        const std::string value = argument.substr(argument.find('=') + 1);
        if (argument.starts_with("limit="))
            limit = std::stod(value);
        else if (argument.starts_with("plans="))
            plans = std::stoi(value);
        else if (argument.starts_with("seed="))
            seed = unsigned(std::stoul(value));
        else if (argument.starts_with("jobs="))
            jobs.push_back(std::stoi(value));
        else if (argument == "each")
            each = true;
        else
            names.push_back(argument);
    }
};

// When the first schedule is there, and how far the best is above the bound after some time. `make(seed)` gives a
// pointer to a plan.
template <class Make>
void timePlans(const std::string& name, int plans, const TimedOptions& options, const Make& make) {
    double slowest = 0, sum = 0, worst = 0;
    int withoutFirst = 0, without = 0, proven = 0;
    for (int i = 0; i < plans; ++i) {
        const unsigned seed = options.seed + unsigned(i);
        const auto alone = make(seed);
        // The first schedule has 10 seconds, whatever options.limit says.
        alone->timer.limit = 10;
        const double first = alone->first();
        // A failure is -1 and can't raise `slowest`, so it is counted here and the summary says
        // NOT ALL.
        withoutFirst += first < 0;
        slowest = std::max(slowest, first);

        const auto plan = make(seed);
        plan->timer.limit = options.limit;
        bool isProven = false;
        const int length = plan->shortest(isProven);
        const double bound = double(plan->bound());
        without += length < 0;
        proven += isProven;
        // A proven length counts as 0 % even if it is above the bound, which may be lower than any
        // schedule can reach. Otherwise 110 against 100 gives 10 %. The bound must not be 0.
        const double above = isProven || length < 0 ? 0 : 100 * (length - bound) / bound;
        sum += above;
        worst = std::max(worst, above);
        if (options.each)
            std::printf("  seed %6u: first schedule after %.3f s, length %d, bound %.0f, %s after %.3f s\n", seed,
                        first, length, bound, isProven ? "proven" : "open", seconds() - plan->timer.start);
        std::fflush(stdout);
    }
    // Plans without a schedule don't count in the mean: of three plans, one without and two with
    // 10 % and 0 % give 10 / 2 = 5 %.
    std::printf(
        "%s, %2d plans: first schedule within %.3f s%s, proven %d, above the bound %.2f %%, at most %.2f %%%s\n",
        name.c_str(), plans, slowest, withoutFirst ? " (NOT ALL)" : "", proven, sum / std::max(1, plans - without),
        worst, without ? " (NOT ALL)" : "");
    std::fflush(stdout);
}
