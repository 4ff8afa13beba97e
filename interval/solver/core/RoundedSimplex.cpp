/*
 * Searches in doubles for a point where all variables and sums lie within their limits. Both are
 * numbered as quantities, variables first; each equation gives its own quantity as a combination
 * of the free ones, and exchange() swaps one of each. ask() keeps the free quantities within their
 * limits and moves one at a time, until no own one lies outside or one can't be brought back. The
 * equation of the latter stays in `refuted` for proof(), while point() reads the values after
 * success. Sums are held divided by their largest factor.
 */
#include "interval/solver/core/RoundedSimplex.h"
#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace interval {

namespace {
constexpr int mostExchanges = 2000, hastyExchanges = 500;
constexpr double nothing = 1e-9; // factors below it are rounding, and so are distances, as a share of the value
} // namespace

// valueLimit on either side stands for no limit. As infinity it survives the division by a sum's
// size, and a quantity can always move towards it.
double RoundedSimplex::endAt(Value limit) {
    const auto end = static_cast<double>(limit);
    return std::abs(limit) == valueLimit ? std::copysign(std::numeric_limits<double>::infinity(), end) : end;
}

// `sums` is the parameter here, while begin() reads the member, which is still empty: it only
// frees all variables. add() then appends one equation per sum.
RoundedSimplex::RoundedSimplex(int variables, std::vector<std::vector<Summand>> sums)
    : variables(variables), values(variables) {
    begin();
    for (std::vector<Summand>& sum : sums) add(std::move(sum));
}

void RoundedSimplex::add(std::vector<Summand> sum) {
    // So 4x - 2y is kept as x - 0.5y, with size 4.
    double size = 1;
    for (const Summand& part : sum) size = std::max(size, std::fabs(static_cast<double>(part.factor)));
    values.push_back(0);
    sizes.push_back(size);
    sums.push_back(std::move(sum));
    equations.push_back(equationOf(sums.size() - 1));
}

// As the other equations stand.
RoundedSimplex::Equation RoundedSimplex::equationOf(std::size_t sum) const {
    Equation result{variables + static_cast<int>(sum), std::vector<double>(free.size())};
    for (const auto& [factor, variable] : sums[sum]) {
        const double share = static_cast<double>(factor) / sizes[sum];
        const auto isOwn = [x = variable](const Equation& equation) { return equation.own == x; };
        const auto own = std::find_if(equations.begin(), equations.end(), isOwn);
        if (own == equations.end())
            result.factors[std::find(free.begin(), free.end(), variable) - free.begin()] += share;
        else
            for (std::size_t i = 0; i < free.size(); ++i) result.factors[i] += share * own->factors[i];
    }
    return result;
}

// Each sum as it stands.
void RoundedSimplex::begin() {
    equations.clear();
    free.resize(variables);
    std::iota(free.begin(), free.end(), 0);
    for (std::size_t sum = 0; sum < sums.size(); ++sum) equations.push_back(equationOf(sum));
}

// Rounding adds up from exchange to exchange: so the same variables leave the sums anew, by the largest factors.
void RoundedSimplex::renew() {
    std::vector<int> given;
    std::vector<char> isFree(values.size());
    for (const int quantity : free) isFree[quantity] = true;
    for (const Equation& equation : equations)
        if (equation.own < variables) given.push_back(equation.own);
    begin();
    for (const int variable : given) {
        const auto place = std::find(free.begin(), free.end(), variable) - free.begin();
        const auto size = [&](const Equation& equation) {
            // Only a sum that was free before may give way. Once it has, its equation belongs to a
            // variable and counts 0, so no sum is picked twice.
            return isFree[equation.own] ? std::fabs(equation.factors[place]) : 0;
        };
        const auto best = std::max_element(equations.begin(), equations.end(),
                                           [&](const auto& a, const auto& b) { return size(a) < size(b); });
        if (size(*best) > nothing) exchange(static_cast<int>(best - equations.begin()), static_cast<int>(place));
    }
    exchanges = 0;
}

bool RoundedSimplex::ask(std::vector<Span> within) {
    constexpr int many = 200;
    if (exchanges > many) renew();
    limits = std::move(within);
    for (std::size_t sum = 0; sum < sums.size(); ++sum) {
        Span& span = limits[variables + sum];
        span = {span.low / sizes[sum], span.high / sizes[sum]};
    }
    moveWithinLimits();
    for (int step = 0; step < mostExchanges; ++step) {
        const bool isHasty = step < hastyExchanges;
        // After 500 steps findOutside() and helper() both switch to the smallest number; switching
        // just one would lose the guard against circles.
        refuted = findOutside(isHasty);
        if (refuted < 0) return true;
        const int own = equations[refuted].own;
        mustRise = values[own] < limits[own].low;
        const int place = helper(equations[refuted], mustRise ? 1 : -1, isHasty);
        // Each free quantity whose factor is more than rounding stands at the limit that helps
        // most, so this equation holds the contradiction that proof() reads.
        if (place < 0) return false;
        const double limit = mustRise ? limits[own].low : limits[own].high;
        // If the own one lacks 2 and the factor is 0.5, the free one moves by 4. That may take it
        // past its own limits; since it gets an equation now, a later findOutside() sees it.
        values[free[place]] += (limit - values[own]) / equations[refuted].factors[place];
        // Exactly the limit, since this quantity is free from now on and canMove() compares
        // without tolerance.
        values[own] = limit;
        exchange(refuted, place);
        computeOwn();
    }
    // Out of steps: without a refuted equation proof() gives zeros, which prove nothing.
    refuted = -1;
    return false;
}

void RoundedSimplex::moveWithinLimits() {
    for (const int i : free) values[i] = std::clamp(values[i], limits[i].low, limits[i].high);
    computeOwn();
}

void RoundedSimplex::computeOwn() {
    for (const Equation& equation : equations) {
        double& value = values[equation.own] = 0;
        for (std::size_t i = 0; i < free.size(); ++i) value += equation.factors[i] * values[free[i]];
    }
}

// From the limits; 0 within them.
double RoundedSimplex::distance(int quantity) const {
    const double value = values[quantity];
    const double way = std::max(limits[quantity].low - value, value - limits[quantity].high);
    // At a value of 1000000, an overshoot of up to 0.001 passes.
    return way > nothing * std::max(1.0, std::fabs(value)) ? way : 0;
}

// The farthest one soon leads to an answer; the first one, together with the first that helps, never runs in a circle.
int RoundedSimplex::findOutside(bool farthest) const {
    int found = -1;
    double most = 0;
    for (std::size_t i = 0; i < equations.size(); ++i) {
        const double way = distance(equations[i].own);
        if (way <= (farthest ? most : 0)) continue;
        // The smallest quantity number counts, not the first equation, as exchanges change which
        // quantity an equation belongs to.
        if (!farthest && found >= 0 && equations[i].own > equations[found].own) continue;
        most = way;
        found = static_cast<int>(i);
    }
    return found;
}

bool RoundedSimplex::canMove(int quantity, double direction) const {
    return direction > 0 ? values[quantity] < limits[quantity].high : values[quantity] > limits[quantity].low;
}

// The place of a free quantity that can move so that the own one rises (or falls); -1: none.
int RoundedSimplex::helper(const Equation& equation, double direction, bool strongest) const {
    int found = -1;
    for (std::size_t i = 0; i < free.size(); ++i) {
        const double factor = equation.factors[i];
        // For the own one to rise on a factor of -0.5 the free one must fall, so it has to be
        // above its lower limit.
        if (std::fabs(factor) < nothing || !canMove(free[i], factor * direction)) continue;
        const bool isBetter =
            found < 0 || (strongest ? std::fabs(factor) > std::fabs(equation.factors[found]) : free[i] < free[found]);
        if (isBetter) found = static_cast<int>(i);
    }
    return found;
}

// The equation gives the value of that free quantity from now on, and its own one is free.
void RoundedSimplex::exchange(int equation, int place) {
    constexpr std::size_t factorsInStep = 10;
    ++exchanges;
    steps += static_cast<long>(equations.size() * free.size() / factorsInStep);
    Equation& changed = equations[equation];
    // From s = 2x + 3y comes x = 0.5s - 1.5y: all factors are divided by -2, then the one at
    // `place`, which now belongs to s, becomes 1/2. The factor must not be near 0, which the
    // callers see to.
    const double factor = changed.factors[place];
    for (double& each : changed.factors) each /= -factor;
    changed.factors[place] = 1 / factor;
    std::swap(changed.own, free[place]);
    for (Equation& other : equations) {
        const double share = other.factors[place];
        if (&other == &changed || share == 0) continue;
        // With x = 0.5s - 1.5y, t = 4x + y turns into 2s - 5y. The place is emptied first, since
        // it stands for s now and no longer for x.
        other.factors[place] = 0;
        for (std::size_t i = 0; i < free.size(); ++i) other.factors[i] += share * changed.factors[i];
    }
}

// Needs a point within the limits, such as ask() leaves on success; each step then stays within
// them, up to rounding.
void RoundedSimplex::minimise(int quantity) {
    for (int step = 0; step < mostExchanges; ++step)
        if (!improve(quantity, step < hastyExchanges)) return;
}

// Moves one free quantity as far as all others let it. False: none makes the quantity lower.
bool RoundedSimplex::improve(int quantity, bool fastest) {
    std::vector<double> itself(free.size());
    const std::vector<double>* factors = &itself;
    for (std::size_t i = 0; i < free.size(); ++i) itself[i] = free[i] == quantity;
    for (const Equation& equation : equations)
        if (equation.own == quantity) factors = &equation.factors;
    const int place = helper({quantity, *factors}, -1, fastest);
    if (place < 0) return false;

    const int moved = free[place];
    const double direction = (*factors)[place] > 0 ? -1 : 1;
    double way = direction > 0 ? limits[moved].high - values[moved] : values[moved] - limits[moved].low;
    int stops = -1;
    for (std::size_t i = 0; i < equations.size(); ++i) {
        const int own = equations[i].own;
        const double speed = equations[i].factors[place] * direction;
        if (std::fabs(speed) < nothing) continue;
        const double left = speed > 0 ? limits[own].high - values[own] : values[own] - limits[own].low;
        // With 2 left at speed 0.5 the move may be 4 long. Rounding can put an own value slightly
        // outside its limit; without the max the step would then go backwards.
        const double longest = std::max(left, 0.0) / std::fabs(speed);
        // On a tie the moved quantity's own limit wins, which saves an exchange; among equations
        // the smallest number does.
        if (longest > way || (longest == way && (stops < 0 || own > equations[stops].own))) continue;
        way = longest;
        stops = static_cast<int>(i);
    }
    // Nothing stops the fall, so there is no lowest value, and the point stays as it is.
    if (std::isinf(way)) return false;
    values[moved] += direction * way;
    if (stops >= 0) {
        const int own = equations[stops].own;
        values[own] = equations[stops].factors[place] * direction > 0 ? limits[own].high : limits[own].low;
        exchange(stops, place);
    }
    computeOwn();
    return true;
}

// The free quantities stand where they should; the others follow more exactly from the sums themselves.
std::vector<double> RoundedSimplex::point() const {
    constexpr int rounds = 2;
    std::vector<long double> exact(values.begin(), values.end());
    // Each round measures by how much the free sums miss their values, and passes that error
    // through the equations on to the variables that aren't free.
    for (int round = 0; round < rounds; ++round) {
        std::vector<long double> missing(values.size());
        for (std::size_t i = 0; i < sums.size(); ++i) {
            long double sum = 0;
            for (const auto [factor, variable] : sums[i]) sum += factor * exact[variable];
            missing[variables + i] = values[variables + i] - sum / sizes[i];
        }
        for (const Equation& equation : equations)
            for (std::size_t i = 0; i < free.size(); ++i)
                if (equation.own < variables) exact[equation.own] += equation.factors[i] * missing[free[i]];
    }
    // These are full sums again, no longer divided by their size.
    for (std::size_t i = 0; i < sums.size(); ++i) {
        exact[variables + i] = 0;
        for (const auto [factor, variable] : sums[i]) exact[variables + i] += factor * exact[variable];
    }
    return {exact.begin(), exact.end()};
}

// The refuted equation adds up the sums, each so many times. What this leaves of the variables is computed anew.
std::vector<Value> RoundedSimplex::proof(int places) const {
    constexpr double largest = 0x1p60;
    if (refuted < 0) return std::vector<Value>(values.size()); // none
    std::vector<double> times(sums.size());
    const double sign = mustRise ? 1 : -1;
    const auto count = [&](int quantity, double factor) {
        const int sum = quantity - variables;
        // A sum was held divided by its size, so its count must be too. Variables are skipped;
        // their factors follow from the rounded counts below.
        if (sum >= 0) times[sum] = sign * factor / sizes[sum];
    };
    const Equation& equation = equations[refuted];
    count(equation.own, 1);
    for (std::size_t i = 0; i < free.size(); ++i) count(free[i], -equation.factors[i]);

    double size = 1;
    for (std::size_t i = 0; i < sums.size(); ++i) {
        double factors = 1;
        for (const Summand& part : sums[i]) factors += std::fabs(static_cast<double>(part.factor));
        size += std::fabs(times[i]) * factors;
    }
    std::vector<Value> combination(values.size());
    if (!std::isfinite(size)) return combination;
    // `size` bounds the total of all factors, so the whole ones add up to about 2^60 at most, and
    // spare() fits into 128 bits even with the widest limits.
    const double scale = std::min(std::ldexp(1.0, places), largest / size);
    for (std::size_t i = 0; i < sums.size(); ++i) {
        const Value whole = std::llround(times[i] * scale);
        combination[variables + i] = whole;
        // Taken from the rounded counts, the variables' factors keep the total exactly zero:
        // rounding may lose the contradiction but can't invent one. For x >= 3, y <= 2, x - y <= 0
        // and 20 places, the sum gets -1048576, x 1048576 and y -1048576.
        for (const auto [factor, variable] : sums[i]) combination[variable] -= whole * factor;
    }
    return combination;
}

} // namespace interval
