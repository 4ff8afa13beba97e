/*
 * Finds whole values that polynomials can't have, by looking only at what remains after a
 * division. For one divisor, each variable may leave certain remainders, and their combinations
 * are tried unless there are too many, which counts as possible: a refusal is certain, a
 * permission isn't. A single value is tested against the bounds alone, divisor by divisor. Sums
 * that must be zero together share one map of remainders, which they cut down in turn until it
 * stays the same; then the bounds move inwards to values whose remainders are left.
 */
#include "interval/solver/model/remainders.h"
#include <bitset>
#include <map>
#include <numeric>
#include <set>

namespace interval {

namespace {

// What the variables may leave when they are divided by some number.
class Remainders {
public:
    Remainders(const Core& core, int divisor) : core(core), by(divisor) {}

    // Whether the polynomial may have that value. True also where there is too much to try.
    bool allow(const WholeSum& polynomial, Value value) const;
    // Leaves out what isn't possible where the sum is zero. False: nothing is left.
    bool narrow(const WholeSum& zero);
    // Whether that left out anything since this was last asked.
    bool haveChanged() { return std::exchange(changed, false); }
    void round(Core& core) const;

private:
    // Each remainder is a bit of a Set, so no divisor may be greater than this.
    static constexpr int largest = 16;
    using Set = std::bitset<largest>;
    struct Place {
        Set possible;
        int now = 0;

        bool next(); // false: it begins anew
    };
    using Places = std::map<Variable, Place>;

    const Core& core;
    const int by;
    // Only narrow writes here; for a variable without an entry, possible goes by its bounds.
    std::map<Variable, Set> known;
    bool changed = false;

    int remainder(Value number) const {
        const int rest = static_cast<int>(number % by);
        return rest < 0 ? rest + by : rest;
    }
    Set possible(Variable x) const;
    int valueAt(const Places& places, const WholeSum& polynomial) const;
};

std::set<Variable> variablesOf(const WholeSum& polynomial) {
    std::set<Variable> all;
    for (const Summand& part : polynomial.parts) all.insert(part.variable);
    for (const Product& product : polynomial.products) all.insert(product.variables.begin(), product.variables.end());
    all.erase(0);
    return all;
}

bool Remainders::Place::next() {
    const int before = now;
    // Bits from the divisor upwards are never set, so wrapping at 16 suits smaller divisors too.
    // With 1 and 3 possible, 1 goes on to 3, and 3 returns to 1, which gives false. At least one
    // bit must be set, or this doesn't end.
    do now = (now + 1) % largest;
    while (!possible[now]);
    return now > before;
}

Remainders::Set Remainders::possible(Variable x) const {
    if (const auto place = known.find(x); place != known.end()) return place->second;
    Set all;
    // A run of as many values as the divisor leaves each remainder once, so longer ranges need no
    // more steps. By 5, the range 3 to 4 leaves 3 and 4, while 3 to 1000 leaves all five.
    for (Value value = core.low(x); value <= core.high(x) && value < core.low(x) + by; ++value)
        all.set(remainder(value));
    return all;
}

int Remainders::valueAt(const Places& places, const WholeSum& polynomial) const {
    int total = remainder(polynomial.constant);
    for (const Summand& part : polynomial.parts) total += remainder(part.factor) * places.at(part.variable).now;
    for (const Product& product : polynomial.products) {
        int one = remainder(product.factor);
        for (const Variable x : product.variables)
            if (x != 0) one = one * places.at(x).now % by;
        total += one;
    }
    return total % by;
}

bool Remainders::allow(const WholeSum& polynomial, Value value) const {
    constexpr std::size_t most = 5000;
    Places places;
    std::size_t count = 1;
    for (const Variable x : variablesOf(polynomial)) {
        Place place{possible(x)};
        if ((count *= place.possible.count()) > most) return true;
        if (!place.possible[0]) place.next();
        places.emplace(x, place);
    }
    const int wanted = remainder(value);
    for (; count > 0; --count) {
        if (valueAt(places, polynomial) == wanted) return true;
        // The places turn like the digits of a counter: one that begins anew passes the step on to
        // the next. So after count steps each combination has come once. Without variables count
        // is 1 and the constant decides.
        for (auto place = places.begin(); place != places.end() && !place->second.next();) ++place;
    }
    return false;
}

bool Remainders::narrow(const WholeSum& zero) {
    for (const Variable x : variablesOf(zero)) {
        const Set before = possible(x);
        Set left;
        for (int rest = 0; rest < by; ++rest) {
            // Assumes one remainder for x, which allow then reads through possible. With x - 2*z -
            // 1 by 8, an even x makes the total odd and never 0, so 1, 3, 5 and 7 are left.
            known[x] = Set{}.set(rest);
            left[rest] = before[rest] && allow(zero, 0);
        }
        known[x] = left;
        changed |= left != before;
        if (left.none()) return false;
    }
    return true;
}

void Remainders::round(Core& core) const {
    for (const auto& [x, rests] : known) {
        // If odd remainders by 8 are left, 4 to 10 becomes 5 to 9. These loops need a remainder
        // that is left; narrow has returned false before if there was none.
        Value low = core.low(x), high = core.high(x);
        while (!rests[remainder(low)]) ++low;
        while (!rests[remainder(high)]) --high;
        core.addClause({atLeast(x, low)});
        core.addClause({atMost(x, high)});
    }
}

// 6*x - 4*y = 0 says of remainders by 2 what 3*x - 2*y = 0 does.
void divideByFactors(WholeSum& zero) {
    // The constant counts as well: 6*x - 4*y + 3 has no common divisor and stays, so that its
    // being odd still shows. If all is zero the divisor is 0, and the return below avoids dividing
    // by it.
    Value divisor = zero.constant;
    for (const Summand& part : zero.parts) divisor = std::gcd(divisor, part.factor);
    for (const Product& product : zero.products) divisor = std::gcd(divisor, product.factor);
    if (divisor < 2) return;
    zero.constant /= divisor;
    for (Summand& part : zero.parts) part.factor /= divisor;
    for (Product& product : zero.products) product.factor /= divisor;
}

// At its limit a variable stands for all that lies beyond, and so does a constant. Many variables allow everything.
bool tellsSomething(const Core& core, const WholeSum& zero) {
    // While narrow holds one of four variables fixed, dividing by 9 leaves at most 9*9*9 = 729
    // combinations, within what allow tries.
    constexpr std::size_t most = 4;
    const std::set<Variable> all = variablesOf(zero);
    const auto isNumber = [&](Variable x) { return core.low(x) > -valueLimit && core.high(x) < valueLimit; };
    return all.size() <= most && std::abs(zero.constant) < valueLimit && std::all_of(all.begin(), all.end(), isNumber);
}

} // namespace

bool remaindersAllow(const Core& core, const WholeSum& polynomial, Value value) {
    // No two of these have a common factor, so for variables that may leave every remainder,
    // dividing by their products would tell no more.
    constexpr int divisors[] = {16, 9, 5, 7, 11, 13};
    return std::all_of(std::begin(divisors), std::end(divisors),
                       [&](int divisor) { return Remainders(core, divisor).allow(polynomial, value); });
}

bool roundByRemainders(Core& core, std::vector<WholeSum> zeros) {
    std::erase_if(zeros, [&](const WholeSum& zero) { return !tellsSomething(core, zero); });
    for (WholeSum& zero : zeros) divideByFactors(zero);
    for (const int divisor : {8, 9, 5, 7}) {
        Remainders remainders(core, divisor);
        // What one sum rules out may rule out more in another, so all are repeated until no set
        // shrinks. By 8, x*y - 2*z - 1 leaves x odd, then 3*x - 8*u leaves only 0: nothing
        // remains, and the result is false.
        do
            for (const WholeSum& zero : zeros)
                if (!remainders.narrow(zero)) return false;
        while (remainders.haveChanged());
        remainders.round(core);
    }
    return true;
}

} // namespace interval
