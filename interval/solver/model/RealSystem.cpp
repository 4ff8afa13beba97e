#include "interval/solver/model/RealSystem.h"
#include "interval/solver/core/AllSums.h"
#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <unordered_map>

namespace interval {

namespace {

// Variables are counted in small parts of 1: so "below" can be a unit less. Bounds are taken roughly, many units wider,
// or one would stand in for the row that says it exactly.
constexpr Value fewestUnits = Value{1} << 20, mostUnits = Value{1} << 30, rough = Value{1} << 10;
constexpr Value farthest = Value{1} << 50; // so that sums of such bounds stay far from what counts as unlimited
constexpr Simplex::Span unlimited{-valueLimit, valueLimit};

double boundOf(const Core& core, Side side) {
    const bool isReal = core.kind(variableOf(side)) == Kind::real;
    return isReal ? cellLow(core.bound(side)) : static_cast<double>(core.bound(side));
}

constexpr std::size_t most = 100, mostOnce = 1000; // rows: each question costs up to their square

// A real variable that stands in one equation only is given by it; then others may stand in one of the rest, and so on.
// Of several, that counts which has the least to do with other rows.
void findFollowing(Core& core, const std::vector<RealSystem::Row>& rows) {
    std::vector<const WholeSum*> equations;
    std::unordered_map<Variable, int> uses, equationUses;
    for (const RealSystem::Row& row : rows) {
        const bool isEquation = row.relation == RealSum::Relation::equal && !row.condition.exists();
        if (isEquation) equations.push_back(&row.sum);
        for (const Summand& part : row.sum.parts) {
            ++uses[part.variable];
            equationUses[part.variable] += isEquation;
        }
    }
    const auto givesOne = [&](const WholeSum* equation) {
        Variable given = -1;
        for (const auto& [factor, x] : equation->parts)
            if (core.kind(x) == Kind::real && equationUses[x] == 1 && (given < 0 || uses[x] <= uses[given])) given = x;
        if (given < 0) return false;
        core.letFollow(given);
        for (const Summand& part : equation->parts) --equationUses[part.variable];
        return true;
    };
    int chain = 20; // at most
    while (std::erase_if(equations, givesOne) > 0 && --chain > 0) continue;
}

// A real variable that no other row has takes what its row leaves it: so the row says little about others. Without it,
// another one may have such a variable.
void dropDefinitions(const Core& core, std::vector<RealSystem::Row>& rows) {
    std::unordered_map<Variable, int> uses;
    for (const RealSystem::Row& row : rows)
        for (const Summand& part : row.sum.parts) ++uses[part.variable];
    const auto isOwn = [&](const Summand& part) {
        return uses[part.variable] == 1 && core.kind(part.variable) == Kind::real;
    };
    const auto isDefinition = [&](const RealSystem::Row& row) {
        if (std::none_of(row.sum.parts.begin(), row.sum.parts.end(), isOwn)) return false;
        for (const Summand& part : row.sum.parts) --uses[part.variable];
        return true;
    };
    int chain = 20; // of definitions by others, at most
    while (std::erase_if(rows, isDefinition) > 0 && --chain > 0) continue;
}

// What always holds between whole numbers in these rows, then what holds for those that it brings in, and so on.
void addWholeRows(const Core& core, std::vector<RealSystem::Row>& rows) {
    std::vector<Inequality> others = ordersOf(core), sums = sumsOf(core);
    std::move(sums.begin(), sums.end(), std::back_inserter(others));
    std::erase_if(others, [](const Inequality& row) {
        const auto isLarge = [](const Summand& part) { return std::abs(part.factor) > largestFactor; };
        return !row.conditions.empty() || row.limit > largestFactor || row.limit < -largestFactor ||
               std::any_of(row.parts.begin(), row.parts.end(), isLarge);
    });
    std::set<Variable> known;
    const auto learn = [&](const WholeSum& sum) {
        for (const Summand& part : sum.parts) known.insert(part.variable);
    };
    for (const RealSystem::Row& row : rows) learn(row.sum);
    const auto isKnown = [&](const Summand& part) { return known.contains(part.variable); };
    for (std::size_t before = 0; before != rows.size();) {
        before = rows.size();
        std::erase_if(others, [&](const Inequality& row) {
            if (rows.size() >= most || std::none_of(row.parts.begin(), row.parts.end(), isKnown)) return false;
            rows.push_back({{row.parts, -static_cast<Value>(row.limit)}, RealSum::Relation::atMost, noLiteral});
            learn(rows.back().sum);
            return true;
        });
    }
}

} // namespace

void RealSystem::post(Core& core, std::vector<Row> rows) {
    findFollowing(core, rows);
    if (rows.size() > most) dropDefinitions(core, rows);
    if (rows.size() <= most) postAll(core, rows);

    // What always holds is asked once: so it may be more.
    std::erase_if(rows, [](const Row& row) { return row.condition.exists(); });
    if (rows.size() > mostOnce) return;
    if (!rows.empty()) addWholeRows(core, rows);
    if (rows.size() > 1) core.post(std::unique_ptr<Statement>(new RealSystem(core, std::move(rows))), {});
}

// Where the search has to decide reals, they are asked whenever anything else is decided: then they lead it to a point.
void RealSystem::postAll(Core& core, const std::vector<Row>& rows) {
    constexpr std::size_t mostVariables = 200;
    std::unique_ptr<RealSystem> system(new RealSystem(core, rows));
    const auto isFree = [&core](Variable x) { return core.kind(x) == Kind::real && !core.isFollowing(x); };
    const std::vector<Variable>& all = system->variables;
    system->leads = all.size() <= mostVariables && std::any_of(all.begin(), all.end(), isFree);
    std::vector<Side> watched;
    for (const Row& row : rows)
        if (row.condition.exists()) watched.push_back(row.condition.side);
    for (const Variable x : all)
        if (system->leads && core.kind(x) != Kind::real) watched.insert(watched.end(), {lowSide(x), highSide(x)});
    if (system->leads || !watched.empty()) core.post(std::move(system), watched);
}

RealSystem::RealSystem(const Core& core, std::vector<Row> given) : rows(std::move(given)) {
    std::map<Variable, int> places;
    std::vector<std::vector<Summand>> sums;
    for (const Row& row : rows) {
        sums.push_back(row.sum.parts);
        for (Summand& part : sums.back()) {
            const auto [place, isNew] = places.try_emplace(part.variable, static_cast<int>(variables.size()));
            if (isNew) variables.push_back(part.variable);
            part.variable = place->second;
        }
    }
    limits.resize(variables.size() + rows.size());
    simplex.emplace(static_cast<int>(variables.size()), sums);
    chooseUnit(core);
    rank = Rank::sets;
    restsAfterRun = true;
    cost = static_cast<int>(limits.size() * rows.size());
}

// As many as leave room for all numbers.
void RealSystem::chooseUnit(const Core& core) {
    double largest = 1;
    for (const Variable x : variables)
        for (const Side side : {lowSide(x), highSide(x)})
            if (const double bound = std::fabs(boundOf(core, side));
                bound <= static_cast<double>(farthest / fewestUnits))
                largest = std::max(largest, bound);
    for (const Row& row : rows) largest = std::max(largest, std::fabs(static_cast<double>(row.sum.constant)));
    for (unit = mostUnits; unit > fewestUnits && largest * static_cast<double>(unit) > farthest;) unit /= 2;
}

// A lower bound, or that of the negative, in units. That of the objective is no row's: it counts as it is.
Value RealSystem::lowInUnits(const Core& core, Side side) const {
    const Value part = side == highSide(core.minimised()) ? 1 : rough;
    const double units = std::floor(boundOf(core, side) * static_cast<double>(unit / part)) * static_cast<double>(part);
    if (units < -static_cast<double>(farthest)) return unlimited.low;
    return units > static_cast<double>(farthest) ? farthest : static_cast<Value>(units);
}

void RealSystem::readLimits(const Core& core) {
    for (std::size_t i = 0; i < variables.size(); ++i)
        limits[i] = {lowInUnits(core, lowSide(variables[i])), -lowInUnits(core, highSide(variables[i]))};
    for (std::size_t i = 0; i < rows.size(); ++i) {
        Simplex::Span& span = limits[variables.size() + i] = unlimited;
        const auto& [sum, relation, condition] = rows[i];
        if (condition.exists() && !core.isTrue(condition)) continue;
        span.high = -sum.constant * unit - (relation == RealSum::Relation::below);
        if (relation == RealSum::Relation::equal) span.low = span.high;
    }
}

bool RealSystem::propagate(Core& core) {
    if (!simplex) return true;
    readLimits(core);
    const Simplex::Answer answer = simplex->ask(limits, false);
    if (answer == Simplex::Answer::unknown) simplex.reset();
    if (answer == Simplex::Answer::possible && leads) proposePoint(core);
    return answer != Simplex::Answer::impossible || !isProof() || core.fail(reason(core));
}

bool RealSystem::minimise(Core& core, Variable real) {
    if (leads && objectives.insert(real).second) core.watch(*this, highSide(real));
    return leads;
}

// A point where all rows hold. Where a condition is still open, that comes first: the row holds there, or it needn't.
void RealSystem::proposePoint(Core& core) {
    std::vector<double> point = simplex->fractions();
    const auto objective = std::find(variables.begin(), variables.end(), core.minimised());
    if (objective != variables.end()) { // its limit was rounded up
        Simplex::Span& limit = limits[static_cast<std::size_t>(objective - variables.begin())];
        limit.high = std::max(limit.low, limit.high - 2);
        const Simplex::Answer answer = simplex->ask(limits, false);
        if (answer == Simplex::Answer::possible) point = simplex->fractions();
        if (answer == Simplex::Answer::unknown) simplex.reset();
    }
    for (std::size_t i = 0; i < rows.size(); ++i) {
        const Literal condition = rows[i].condition;
        if (!condition.exists() || core.isTrue(condition) || core.isFalse(condition)) continue;
        const double sum = point[variables.size() + i], limit = static_cast<double>(-rows[i].sum.constant * unit);
        const bool holds = rows[i].relation == RealSum::Relation::equal ? sum == limit : sum <= limit;
        return core.propose({holds ? condition : ~condition});
    }
    Literals way;
    for (std::size_t i = 0; i < variables.size(); ++i) {
        if (core.kind(variables[i]) != Kind::real) continue;
        const Value value = cellOf(point[i] / static_cast<double>(unit));
        way.insert(core.isFollowing(variables[i]) ? way.begin() : way.end(),
                   {atMost(variables[i], value), atLeast(variables[i], value)});
    }
    core.propose(std::move(way));
}

// "Below" was asked as "a unit less": now it counts as what it is, any distance. And nothing ends where it is
// unlimited.
bool RealSystem::isProof() const {
    __int128 least = 0; // of a combination that is 0
    bool isMore = false;
    for (std::size_t i = 0; i < limits.size(); ++i) {
        const Value factor = simplex->proof()[i];
        if (factor == 0) continue;
        Value limit = factor > 0 ? limits[i].low : limits[i].high;
        if (std::abs(limit) == valueLimit) return false;
        if (factor < 0 && i >= variables.size() && rows[i - variables.size()].relation == RealSum::Relation::below) {
            ++limit;
            isMore = true;
        }
        least += __int128{factor} * limit;
    }
    return least > 0 || (least == 0 && isMore);
}

Literals RealSystem::reason(const Core& core) const {
    Literals because;
    for (std::size_t i = 0; i < limits.size(); ++i) {
        const Value factor = simplex->proof()[i];
        if (factor == 0) continue;
        if (i >= variables.size()) {
            const Literal condition = rows[i - variables.size()].condition;
            if (condition.exists()) because.push_back(condition);
            continue;
        }
        const Side side = factor > 0 ? lowSide(variables[i]) : highSide(variables[i]);
        if (core.bound(side) > core.rootBound(side)) because.push_back({side, core.bound(side)});
    }
    return because;
}

} // namespace interval
