/*
 * Finds where sums that push one another's bounds come to rest, without following the pushes round
 * and round. The constructor sets up one equation for each side and eliminates once; after that
 * each side costs two substitutions, whose result becomes whole weights for the rows. The rows
 * added up with these weights are held against the core's bounds of that moment, which gives a
 * higher bound or a conflict, with reasons. An empty matrix means that it was given up: then
 * raising changes nothing and returns true. Sides and rows are held by reference and must outlive
 * the object.
 */
#include "interval/solver/core/BalancedSums.h"
#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <utility>

namespace interval {

namespace {

using Wide = __int128;

// Weights and factors and bounds, all multiplied and added up, stay within 128 bits.
constexpr double largestWeight = 0x1p45;
// A weighted factor times a bound stays within 2^(45+20+40) = 2^105, a weighted limit within
// 2^(60+45), so millions of them can be added up.
constexpr Value largestFactor = Value{1} << 20, largestBound = Value{1} << 40, largestLimit = Value{1} << 60;

bool isSmall(const Inequality& row) {
    return row.limit <= largestLimit && row.limit >= -largestLimit &&
           std::all_of(row.parts.begin(), row.parts.end(),
                       [](const Summand& part) { return std::abs(part.factor) <= largestFactor; });
}

} // namespace

BalancedSums::BalancedSums(Core& core, const std::vector<Side>& sides, const std::vector<Inequality>& rows)
    : core(core), sides(sides), rows(rows) {
    if (!std::all_of(rows.begin(), rows.end(), isSmall)) return;
    fill();
    eliminate();
}

// By side and row: what is left of the side with such weights of the rows.
void BalancedSums::fill() {
    std::map<Side, std::size_t> places;
    for (std::size_t i = 0; i < sides.size(); ++i) places[sides[i]] = i;
    // A column holds what one row does to all sides. With y >= x + 3 and 3x >= 2y, the low sides
    // of y and x give the lines (1, -2) and (-1, 3). For y the weights are 3 and 1: x cancels out
    // and y >= 9 is left.
    factors.assign(sides.size(), std::vector<double>(sides.size()));
    for (std::size_t i = 0; i < sides.size(); ++i) {
        if (rows[i].parts.empty()) factors[i][i] = 1; // no row, no weight
        for (const auto& [factor, x] : rows[i].parts) {
            const Side side = factor > 0 ? lowSide(x) : highSide(x);
            const auto size = static_cast<double>(std::abs(factor));
            if (side == opposite(sides[i]))
                factors[i][i] += size;
            else if (const auto place = places.find(side); place != places.end() && !rows[place->second].parts.empty())
                factors[place->second][i] -= size;
        }
    }
}

void BalancedSums::eliminate() {
    constexpr double nothing = 1e-14; // in place of 0: weights as large as doubles allow are as good as a circle's
    const std::size_t size = sides.size();
    order.resize(size);
    std::iota(order.begin(), order.end(), 0);
    for (std::size_t column = 0; column < size; ++column) {
        if (core.stopped()) return factors.clear();
        std::size_t largest = column;
        for (std::size_t row = column; row < size; ++row)
            if (std::fabs(factors[row][column]) > std::fabs(factors[largest][column])) largest = row;
        // The whole line moves, with the multipliers stored left of the diagonal; `order` lets the
        // right-hand side follow.
        std::swap(factors[column], factors[largest]);
        std::swap(order[column], order[largest]);
        double& pivot = factors[column][column];
        // A circle without loss, such as y >= x + 3 and x >= y, ends in a pivot of 0. Solved for
        // x, both weights then come to about 1e14 and scale to the same number, so nothing is left
        // but 0 <= -3 times that: a conflict.
        if (std::fabs(pivot) < nothing) pivot = nothing;
        for (std::size_t row = column + 1; row < size; ++row) {
            if (factors[row][column] == 0) continue;
            const double factor = factors[row][column] /= pivot;
            for (std::size_t i = column + 1; i < size; ++i) factors[row][i] -= factor * factors[column][i];
        }
    }
}

// So that 1 is left of this side, and 0 of the others.
std::vector<double> BalancedSums::solve(std::size_t place) const {
    const std::size_t size = sides.size();
    std::vector<double> x(size);
    for (std::size_t row = 0; row < size; ++row) {
        x[row] = order[row] == place;
        for (std::size_t i = 0; i < row; ++i) x[row] -= factors[row][i] * x[i];
    }
    for (std::size_t row = size; row-- > 0;) {
        for (std::size_t i = row + 1; i < size; ++i) x[row] -= factors[row][i] * x[i];
        x[row] /= factors[row][row];
    }
    return x;
}

// The largest one is `largestWeight`. None: they would have to differ in sign; where all are negative, their opposites
// tell as much.
std::vector<Value> BalancedSums::weightsFor(std::size_t place) const {
    const std::vector<double> exact = solve(place);
    const double largest =
        *std::max_element(exact.begin(), exact.end(), [](double a, double b) { return std::fabs(a) < std::fabs(b); });
    std::vector<Value> weights;
    for (const double weight : exact) {
        const double share = weight / largest;
        // Slightly negative shares are taken for rounding errors and become 0. Written this way
        // round, the test also turns away NaN.
        if (!(share > -1e-6)) return {};
        weights.push_back(static_cast<Value>(std::max(share, 0.0) * largestWeight));
    }
    return weights;
}

bool BalancedSums::raise() const {
    for (std::size_t i = 0; i < sides.size() && !factors.empty() && !core.stopped(); ++i)
        if (!raise(i)) return false;
    return true;
}

bool BalancedSums::raise(std::size_t place) const {
    const std::vector<Value> weights = weightsFor(place);
    std::map<Variable, Wide> sum;
    Wide excess = 0; // of what the sum comes to at least over what it may be
    Literals because;
    for (std::size_t i = 0; i < weights.size(); ++i) {
        if (weights[i] == 0) continue;
        for (const auto& [factor, x] : rows[i].parts) sum[x] += Wide{factor} * weights[i];
        excess -= rows[i].limit * weights[i];
        because.insert(because.end(), rows[i].conditions.begin(), rows[i].conditions.end());
    }

    const Side raised = sides[place];
    // If the sum doesn't limit this side, `own` is 0: its variable then stays in the sum like the
    // others, and only a conflict can be found.
    Wide own = sum[variableOf(raised)]; // what moving it makes up for
    if (raised & 1) own = -own;
    own = std::max<Wide>(-own, 0);
    if (own > 0) sum.erase(variableOf(raised));
    // What cancelled out must go, as its size of 0 would be a divisor below.
    std::erase_if(sum, [](const auto& part) { return part.second == 0; });
    const auto sideOf = [](const auto& part) { return part.second > 0 ? lowSide(part.first) : highSide(part.first); };
    const auto sizeOf = [](const auto& part) { return part.second < 0 ? -part.second : part.second; };
    for (const auto& part : sum) {
        const Value bound = core.bound(sideOf(part));
        if (std::abs(bound) > largestBound) return true;
        excess += sizeOf(part) * bound;
    }
    // Division cuts towards 0, so only a positive remainder adds one: 7 / 2 gives 4, -7 / 2 gives
    // -3.
    const Wide least = own == 0 ? 0 : excess / own + (excess % own > 0); // rounded up
    const Wide needed = std::clamp<Wide>(least, -valueLimit, valueLimit);
    if (own == 0 ? excess <= 0 : needed <= core.bound(raised)) return true;

    // By how much the excess may shrink with the same outcome: for an excess of 8 and `own` 2, 4
    // is needed, and as 7 still gives 4, 1 is to spare.
    Wide spare = own == 0 ? excess - 1 : excess - own * (needed - 1) - 1;
    for (const auto& part : sum) { // so far bounds may fall
        const Side side = sideOf(part);
        const Value bound = core.bound(side), root = core.rootBound(side);
        const Value fall = static_cast<Value>(std::min<Wide>(spare / sizeOf(part), bound - root));
        spare -= fall * sizeOf(part);
        if (bound - fall > root) because.push_back({side, bound - fall});
    }
    return own == 0 ? core.fail(because) : core.set({raised, static_cast<Value>(needed)}, because);
}

} // namespace interval
