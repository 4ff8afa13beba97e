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
constexpr double close = 1e-6; // to a limit or a whole number: there

double inDouble(const Core& core, Side side, Value bound) {
    return core.kind(variableOf(side)) == Kind::real ? cellLow(bound) : static_cast<double>(bound);
}

constexpr std::size_t most = 100, mostOnce = 1000; // rows: each question costs up to their square
constexpr std::size_t mostAdded = 100;             // around products

// Those that tell one variable's limit cost little.
std::size_t countSums(const std::vector<RealRow>& rows) {
    return std::count_if(rows.begin(), rows.end(), [](const auto& row) { return row.sum.parts.size() > 1; });
}

bool isPresent(const Core& core, const RealRow& row) {
    return std::all_of(row.conditions.begin(), row.conditions.end(), [&](Literal l) { return core.isTrue(l); });
}

// A real variable that stands in one equation only is given by it; then others may stand in one of the rest, and so on.
// Of several, that counts which has the least to do with other rows.
void findFollowing(Core& core, const std::vector<RealRow>& rows) {
    std::vector<const WholeSum*> equations;
    std::unordered_map<Variable, int> uses, equationUses;
    for (const RealRow& row : rows) {
        const bool isEquation = row.relation == RealSum::Relation::equal && row.conditions.empty();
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
void dropDefinitions(const Core& core, std::vector<RealRow>& rows) {
    std::unordered_map<Variable, int> uses;
    for (const RealRow& row : rows)
        for (const Summand& part : row.sum.parts) ++uses[part.variable];
    const auto isOwn = [&](const Summand& part) {
        return uses[part.variable] == 1 && core.kind(part.variable) == Kind::real;
    };
    const auto isDefinition = [&](const RealRow& row) {
        if (std::none_of(row.sum.parts.begin(), row.sum.parts.end(), isOwn)) return false;
        for (const Summand& part : row.sum.parts) --uses[part.variable];
        return true;
    };
    int chain = 20; // of definitions by others, at most
    while (std::erase_if(rows, isDefinition) > 0 && --chain > 0) continue;
}

// What always holds between whole numbers in these rows, then what holds for those that it brings in, and so on.
void addWholeRows(const Core& core, std::vector<RealRow>& rows) {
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
    for (const RealRow& row : rows) learn(row.sum);
    const auto isKnown = [&](const Summand& part) { return known.contains(part.variable); };
    for (std::size_t before = 0; before != rows.size();) {
        before = rows.size();
        std::erase_if(others, [&](const Inequality& row) {
            if (rows.size() >= most || std::none_of(row.parts.begin(), row.parts.end(), isKnown)) return false;
            rows.push_back({{row.parts, -static_cast<Value>(row.limit)}, RealSum::Relation::atMost, {}});
            learn(rows.back().sum);
            return true;
        });
    }
}

} // namespace

void RealSystem::post(Core& core, std::vector<RealRow> rows, const std::vector<RealProduct>& products) {
    findFollowing(core, rows);
    if (countSums(rows) > most) dropDefinitions(core, rows);
    if (countSums(rows) <= most) postAll(core, rows, products);

    // What always holds is asked once: so it may be more.
    std::erase_if(rows, [](const RealRow& row) { return !row.conditions.empty(); });
    if (rows.size() > mostOnce) return;
    if (!rows.empty()) addWholeRows(core, rows);
    if (rows.size() > 1) core.post(std::unique_ptr<Statement>(new RealSystem(core, std::move(rows), {})), {});
}

// Where the search has to decide reals, they are asked whenever anything else is decided: then they lead it to a point.
void RealSystem::postAll(Core& core, const std::vector<RealRow>& rows, const std::vector<RealProduct>& products) {
    std::unique_ptr<RealSystem> system(new RealSystem(core, rows, products));
    const bool leads = system->lead(core);
    std::vector<Side> watched;
    for (const RealRow& row : rows)
        for (const Literal condition : row.conditions) watched.push_back(condition.side);
    for (const Variable x : system->variables)
        if (leads && core.kind(x) != Kind::real) watched.insert(watched.end(), {lowSide(x), highSide(x)});
    if (leads) // the narrower the factors, the more is known of their products
        for (const RealProduct& product : products)
            for (const Place& factor : {product.x, product.y})
                watched.insert(watched.end(), {factor.term.side, opposite(factor.term.side)});
    if (leads || !watched.empty()) core.post(std::move(system), watched);
}

RealSystem::RealSystem(const Core& core, std::vector<RealRow> given, std::vector<RealProduct> among)
    : rows(std::move(given)), givenRows(rows.size()), products(std::move(among)) {
    const std::vector<std::vector<Summand>> sums = sumsByPlaces();
    for (const RealProduct& product : products)
        for (const Place& place : {product.x, product.y, product.z}) placeOf(variableOf(place.term.side));
    limits.resize(variables.size() + rows.size());
    simplex.emplace(static_cast<int>(variables.size()), sums);
    chooseUnit(core);
    isImplied = true; // by the sums and products one by one
    rank = Rank::sets;
    restsAfterRun = true;
    cost = static_cast<int>(limits.size() * rows.size());
}

int RealSystem::placeOf(Variable x) {
    const auto [place, isNew] = places.try_emplace(x, static_cast<int>(variables.size()));
    if (isNew) variables.push_back(x);
    return place->second;
}

std::vector<Summand> RealSystem::byPlaces(std::vector<Summand> parts) {
    for (Summand& part : parts) part.variable = placeOf(part.variable);
    return parts;
}

std::vector<std::vector<Summand>> RealSystem::sumsByPlaces() {
    std::vector<std::vector<Summand>> sums;
    for (const RealRow& row : rows) sums.push_back(byPlaces(row.sum.parts));
    return sums;
}

// False: there is no real to lead the search to, or they are too many.
bool RealSystem::lead(const Core& core) {
    constexpr std::size_t mostVariables = 200;
    const auto isFree = [&core](Variable x) { return core.kind(x) == Kind::real && !core.isFollowing(x); };
    if (variables.size() > mostVariables || std::none_of(variables.begin(), variables.end(), isFree)) return false;
    leader.emplace(static_cast<int>(variables.size()), sumsByPlaces());
    return true;
}

// As many as leave room for all numbers.
void RealSystem::chooseUnit(const Core& core) {
    double largest = 1;
    for (const Variable x : variables)
        for (const Side side : {lowSide(x), highSide(x)})
            if (const double bound = std::fabs(inDouble(core, side, core.bound(side)));
                bound <= static_cast<double>(farthest / fewestUnits))
                largest = std::max(largest, bound);
    for (const RealRow& row : rows) largest = std::max(largest, std::fabs(static_cast<double>(row.sum.constant)));
    for (unit = mostUnits; unit > fewestUnits && largest * static_cast<double>(unit) > farthest;) unit /= 2;
}

// A lower bound, or that of the negative, in units. That of the objective is no row's: it counts as it is.
Value RealSystem::lowInUnits(const Core& core, Side side, Value bound) const {
    const Value part = side == highSide(core.minimised()) ? 1 : rough;
    const double units =
        std::floor(inDouble(core, side, bound) * static_cast<double>(unit / part)) * static_cast<double>(part);
    if (units < -static_cast<double>(farthest)) return unlimited.low;
    return units > static_cast<double>(farthest) ? farthest : static_cast<Value>(units);
}

void RealSystem::readLimits(const Core& core, bool withReals) {
    const auto low = [&](Side side) {
        const Variable x = variableOf(side);
        const bool isPresent = withReals || core.kind(x) != Kind::real || x == core.minimised();
        return lowInUnits(core, side, isPresent ? core.bound(side) : core.rootBound(side));
    };
    for (std::size_t i = 0; i < variables.size(); ++i)
        limits[i] = {low(lowSide(variables[i])), -low(highSide(variables[i]))};
    for (std::size_t i = 0; i < rows.size(); ++i) {
        Simplex::Span& span = limits[variables.size() + i] = unlimited;
        if (!isPresent(core, rows[i])) continue;
        span.high = -rows[i].sum.constant * unit - (rows[i].relation == RealSum::Relation::below);
        if (rows[i].relation == RealSum::Relation::equal) span.low = span.high;
    }
}

bool RealSystem::propagate(Core& core) {
    if (!simplex && !leader) return true;
    readLimits(core, true);
    if (simplex && !askExactly()) return core.fail(reason(core));
    if (!leader) return true;
    constexpr int mostRounds = 20;
    for (int round = 0;; ++round) {
        // Bounds of reals mostly follow from these rows, and are no good reason: the next conflict would lie just
        // beside.
        for (const bool withReals : {false, true}) {
            readLimits(core, withReals);
            if (findPoint()) continue;
            if (spare()) return core.fail(reason(core));
            if (withReals) return true; // nobody knows
        }
        const std::vector<double> point = bestPoint(core);
        if (round < mostRounds && encloseProducts(core, point)) continue;
        proposePoint(core, point);
        return true;
    }
}

// False: they can't hold.
bool RealSystem::askExactly() {
    const Simplex::Answer answer = simplex->ask(limits, false);
    if (answer == Simplex::Answer::unknown) simplex.reset();
    if (answer != Simplex::Answer::impossible) return true;
    proof = simplex->proof();
    proof.resize(limits.size()); // it doesn't know of products
    return !spare();
}

// False: there is none, as far as doubles tell.
bool RealSystem::findPoint() {
    std::vector<RoundedSimplex::Span> spans;
    const auto inOnes = [this](Value limit) { return RoundedSimplex::endAt(limit) / static_cast<double>(unit); };
    for (const auto& [low, high] : limits) spans.push_back({inOnes(low), inOnes(high)});
    for (std::size_t i = 0; i < rows.size(); ++i)
        if (rows[i].relation == RealSum::Relation::below) spans[variables.size() + i].high -= inOnes(rough);
    if (leader->ask(std::move(spans))) return true;
    constexpr int few = 40, many = 56;
    proof = leader->proof(few);
    if (!spare()) proof = leader->proof(many);
    return false;
}

bool RealSystem::minimise(Core& core, Variable real) {
    if (!leader || !places.contains(real)) return leader.has_value();
    if (objectives.insert(real).second) core.watch(*this, highSide(real));
    return true;
}

std::vector<double> RealSystem::bestPoint(const Core& core) {
    const auto objective = places.find(core.minimised());
    if (objective != places.end()) leader->minimise(objective->second);
    return leader->point();
}

// Adds what the point breaks of the sums around products; false: there is none.
bool RealSystem::encloseProducts(const Core& core, const std::vector<double>& point) {
    const std::size_t before = rows.size();
    const int bits = 30 - std::ilogb(static_cast<double>(unit)) / 2; // constants are counted in units
    for (const RealProduct& product : products)
        for (RealRow& row : product.rowsAgainst(
                 core, [&](Variable x) { return point[places.at(x)]; }, bits))
            rows.push_back(std::move(row));
    for (std::size_t i = before; i < rows.size(); ++i) leader->add(byPlaces(rows[i].sum.parts));
    if (rows.size() > givenRows + mostAdded) dropRows(core);
    limits.resize(variables.size() + rows.size());
    return rows.size() != before;
}

// Of the added ones only the newest stay that hold here.
void RealSystem::dropRows(const Core& core) {
    const auto added = rows.begin() + static_cast<std::ptrdiff_t>(givenRows);
    rows.erase(std::remove_if(added, rows.end(), [&](const RealRow& row) { return !isPresent(core, row); }),
               rows.end());
    if (const std::size_t kept = givenRows + mostAdded / 2; rows.size() > kept)
        rows.erase(added, added + static_cast<std::ptrdiff_t>(rows.size() - kept));
    leader.emplace(static_cast<int>(variables.size()), sumsByPlaces());
}

// Where products lie farthest from the point.
Literal RealSystem::splitProduct(const Core& core, const std::vector<double>& point) const {
    const auto at = [&](Variable x) { return point[places.at(x)]; };
    Literal part;
    double farthest = 0;
    for (const RealProduct& product : products) {
        const double missing = std::fabs(product.missingAt(at));
        if (missing <= farthest) continue;
        if (const Literal l = product.split(core, at); l.exists()) {
            part = l;
            farthest = missing;
        }
    }
    return part;
}

// The best point where all rows hold. Where a condition is still open, that comes first: the row holds there, or it
// needn't.
void RealSystem::proposePoint(Core& core, const std::vector<double>& point) {
    for (std::size_t i = 0; i < givenRows; ++i) {
        if (rows[i].conditions.empty()) continue;
        const Literal condition = rows[i].conditions[0]; // the only one
        if (core.isTrue(condition) || core.isFalse(condition)) continue;
        const double beyond = point[variables.size() + i] + static_cast<double>(rows[i].sum.constant);
        const bool holds = rows[i].relation == RealSum::Relation::equal ? std::fabs(beyond) < close : beyond < close;
        return core.propose({holds ? condition : ~condition});
    }
    if (const Literal rounded = roundWhole(core, point); rounded.exists()) return core.propose({rounded});
    if (const Literal part = splitProduct(core, point); part.exists()) return core.propose({part});
    Literals wholes, reals, following; // the last is decided first
    for (std::size_t i = 0; i < variables.size(); ++i) {
        const Variable x = variables[i];
        const bool isReal = core.kind(x) == Kind::real;
        const Value value = isReal ? cellOf(point[i]) : std::llround(point[i]);
        const bool isGiven = core.isFollowing(x) || x == core.minimised();
        Literals& way = !isReal ? wholes : isGiven ? following : reals;
        way.insert(way.end(), {atMost(x, value), atLeast(x, value)});
    }
    following.insert(following.end(), reals.begin(), reals.end());
    following.insert(following.end(), wholes.begin(), wholes.end());
    core.propose(std::move(following), products.empty());
}

// A whole number that isn't one at the point: that which is nearest to one goes there. None: all are.
Literal RealSystem::roundWhole(const Core& core, const std::vector<double>& point) const {
    Literal rounded;
    double shortest = 1;
    for (std::size_t i = 0; i < variables.size(); ++i) {
        const Variable x = variables[i];
        const Value whole = std::llround(point[i]);
        const double way = static_cast<double>(whole) - point[i], size = std::fabs(way);
        if (core.kind(x) == Kind::real || core.fixed(x) || size < close || size >= shortest) continue;
        shortest = size;
        rounded = way > 0 ? atLeast(x, whole) : atMost(x, whole);
    }
    return rounded;
}

// How much more than 0 the combination is at least; none: it is no proof. "Below" was asked as "a unit less": now it
// counts as what it is, any distance. And nothing ends where it is unlimited.
std::optional<__int128> RealSystem::spare() const {
    __int128 least = 0;
    bool isMore = false;
    for (std::size_t i = 0; i < limits.size(); ++i) {
        const Value factor = proof[i];
        if (factor == 0) continue;
        Value limit = factor > 0 ? limits[i].low : limits[i].high;
        if (std::abs(limit) == valueLimit) return {};
        if (factor < 0 && i >= variables.size() && rows[i - variables.size()].relation == RealSum::Relation::below) {
            ++limit;
            isMore = true;
        }
        least += __int128{factor} * limit;
    }
    if (!isMore) --least;
    return least < 0 ? std::nullopt : std::optional(least);
}

// The root's bounds will do where they make little difference: after a proof with rounded numbers nearly all variables
// have a factor.
Literals RealSystem::reason(const Core& core) const {
    const __int128 share = *spare() / static_cast<__int128>(limits.size());
    Literals because;
    for (std::size_t i = 0; i < limits.size(); ++i) {
        const Value factor = proof[i];
        if (factor == 0) continue;
        if (i >= variables.size()) {
            const Literals& conditions = rows[i - variables.size()].conditions;
            because.insert(because.end(), conditions.begin(), conditions.end());
            continue;
        }
        const Side side = factor > 0 ? lowSide(variables[i]) : highSide(variables[i]);
        if (core.bound(side) == core.rootBound(side)) continue;
        const Value limit = factor > 0 ? limits[i].low : -limits[i].high;
        const Value atRoot = lowInUnits(core, side, core.rootBound(side));
        const bool counts = atRoot == unlimited.low || std::abs(factor) * __int128{limit - atRoot} > share;
        if (counts) because.push_back({side, core.bound(side)});
    }
    return because;
}

} // namespace interval
