/*
 * Runs a Search for the least value of one objective in portions of work. Parameters come first,
 * init() builds the Search from them and from the current box, and each run() continues it and
 * turns its answer into a result code. The latest solution is kept as a table owned here. If the
 * problem's unfoldings differ from those init() saw, run() and offer() refuse until init() has
 * been called again.
 */
#include "interval/solver/search/Method.h"
#include <algorithm>

namespace interval {

namespace {
constexpr long stepsPerUnit = 1000; // of param_work; a step is some 10 nanoseconds
}

BranchAndBound::~BranchAndBound() { uir_free_val_tbl(solution); }

void BranchAndBound::setParameter(unsigned parameter, const void* value) {
    const unsigned number = *static_cast<const unsigned*>(value);
    switch (parameter) {
    case param_variable:
        chosen.push_back(number);
        break;
    case param_optimal:
        options.provesOptimum = number != 0;
        break;
    case param_objective:
        objective = number;
        break;
    case param_learning:
        options.learning = number != 0;
        break;
    case param_work:
        // 0 means no limit, and 50 means 50000 steps. The number becomes a long before it is
        // multiplied, so the product isn't cut to the width of an unsigned.
        workOfRun = number == 0 ? Search::unlimited : long{number} * stepsPerUnit;
        break;
    case param_below:
        // The ceiling can only fall. It is remembered for the next init() and passed on at once if
        // a search is under way; a real objective takes none.
        ceiling = std::min(ceiling, *static_cast<const int*>(value));
        if (search && tellsBounds) search->lookBelow(ceiling);
        break;
    }
}

int BranchAndBound::init() {
    constexpr int ready = 1;
    // Dropped first: if init() gives up below, run() finds no search and answers bound_none.
    search.reset();
    contradicted = false;
    Problem* problem = findProblem(model);
    Core* core = problem ? problem->core() : nullptr;
    if (!core) return 0;
    Variable minimised = problem->variableOf(objective);
    if (minimised < 0) return 0;
    tellsBounds = core->kind(minimised) != Kind::real;
    if (!tellsBounds) // where an hour costs 12.5, half hours are counted in place of it
        if (const Variable whole = problem->wholeOf(minimised); whole >= 0) minimised = whole;

    core->enter(nullptr);
    core->backTo(0);
    std::vector<Given> box;
    problem->read(box);
    // What the box says beyond the core's own bounds. The core has to be back at level 0 for this,
    // or bounds of an earlier descent would hide some of it.
    Literals within;
    for (const Given& given : box) {
        if (given.low > core->low(given.variable)) within.push_back(atLeast(given.variable, given.low));
        if (given.high < core->high(given.variable)) within.push_back(atMost(given.variable, given.high));
    }
    std::vector<Variable> asked;
    for (unsigned handle : chosen)
        if (const Variable x = problem->variableOf(handle); x >= 0) asked.push_back(x);
    if (chosen.empty())
        for (const Given& given : box) asked.push_back(given.variable);

    options.accuracy = accuracy();
    options.firstResult = 1;
    for (const Given& given : box) options.firstResult = std::max(options.firstResult, given.variable + 1);
    unfoldings = problem->unfoldings();
    search = std::make_unique<Search>(*core, minimised, std::move(asked), std::move(within), options);
    if (tellsBounds && ceiling < std::numeric_limits<int>::max()) search->lookBelow(ceiling);
    solutionsSeen = 0;
    return ready;
}

int BranchAndBound::run() {
    const boxarith::NearestRounding rounding;
    Problem* problem = findProblem(model);
    if (!search || !problem || problem->unfoldings() != unfoldings) return bound_none;
    const Search::Answer answer = search->next(workOfRun);
    lastWork =
        static_cast<int>(std::min<long>(search->workOfLastCall() / stepsPerUnit, std::numeric_limits<int>::max()));
    contradicted = answer == Search::Answer::none;
    // A pause brings news only if the number of solutions has grown since the last run: 4 after 3
    // does, 3 after 3 doesn't. The other answers hand over what the search has, unless there is
    // nothing.
    const bool foundMore = search->counts.solutions > std::exchange(solutionsSeen, search->counts.solutions);
    const bool hasNews = answer == Search::Answer::paused ? foundMore : !contradicted && search->hasSolution();
    // The new table is made before the old one is freed, and `solution` points to the new one by
    // then.
    if (hasNews) uir_free_val_tbl(std::exchange(solution, problem->newTable(search->low(), search->high())));
    switch (answer) {
    case Search::Answer::solution:
        return bound_found;
    case Search::Answer::paused:
        return bound_paused;
    case Search::Answer::stopped:
        return hasNews ? bound_stopped : bound_none;
    case Search::Answer::none:
        break;
    }
    return bound_none;
}

bool BranchAndBound::offer(uir_table& offered) {
    Problem* problem = findProblem(model);
    if (!search || !problem || problem->unfoldings() != unfoldings) return false;
    Search::Values values;
    for (unsigned handle : chosen) {
        const uir_value* value = uir_get_value_from_tbl(model, handle, &offered);
        const Variable x = problem->variableOf(handle);
        // Part of a solution is enough: values that are missing, real or not yet a single number
        // are left out. Only if none remains is the offer refused.
        if (!value || x < 0 || problem->core()->kind(x) == Kind::real) continue;
        if (const boxarith::int_ival range = uir_addr_get_int(value); range.low == range.high)
            values.push_back({x, range.low});
    }
    if (values.empty()) return false;
    search->offer(std::move(values));
    return true;
}

int BranchAndBound::lowerBound() const {
    constexpr Value lowest = std::numeric_limits<int>::min(), highest = std::numeric_limits<int>::max();
    // Without a search, or with a real objective, the lowest int stands for "nothing known".
    return static_cast<int>(search && tellsBounds ? std::clamp(search->lowerBound(), lowest, highest) : lowest);
}

// Parameters outlive this, so the chosen variables and the ceiling hold for the new search, too.
void BranchAndBound::restart() { init(); }

} // namespace interval
