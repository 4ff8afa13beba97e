/*
 * Keeps a variable equal to a sum of products of whole variables. postPolynomial hands the core
 * one statement that holds the sum in two forms, one computing in Value and one in 128 bits.
 * Propagation estimates with sizeOf how large the numbers may get and passes the work to the
 * smaller form that has room; where neither has, settle waits until all variables are fixed. The
 * size found at level 0 stays with the statement, and explanations and inequalities go by it. For
 * linear reasoning, the statement also offers rows and planes that enclose its products under the
 * present bounds.
 */
#include "interval/solver/model/Polynomial.h"
#include "interval/solver/model/ProductSum.h"
#include "interval/solver/model/remainders.h"

namespace interval {

namespace {

using products::ProductSum;
using Wide = __int128;

class PolynomialValue final : public InequalityStatement {
public:
    PolynomialValue(const WholeSum& sum, Variable value, bool isImplied)
        : sum(sum), value(value), narrow(sum, value), wide(sum, value) {
        this->isImplied = isImplied;
        const std::size_t parts = sum.parts.size() + sum.products.size();
        // Grows with the square of the number of terms: x*y + z has two, so 4 * 2 * 2 = 16.
        cost = static_cast<int>(4 * parts * parts);
    }

    bool propagate(Core& core) override;
    void explain(const Core& core, Literal needed, int before, int note, Literals& because) const override;
    void addPresentRows(const Core& core, std::vector<Inequality>& rows) const override;
    void addPlanes(const Core& core, std::vector<Plane>& planes) const override;
    void addFactors(std::vector<Variable>& factors) const override {
        if (isImplied) return;
        for (const Product& product : sum.products)
            for (const Variable x : product.variables)
                if (x != 0) factors.push_back(x);
    }
    std::optional<Inequality> inequalityOf(const Core& core, Side moved, int position, int) const override {
        // Neither form has room for the numbers then. The choice goes by `size` and not by the
        // present bounds, because the position asked for may be an earlier one with wider bounds.
        if (size == Size::unbounded) return {};
        return size == Size::narrow ? narrow.inequalityOf(core, moved, position)
                                    : wide.inequalityOf(core, moved, position);
    }

private:
    enum class Size { narrow, wide, unbounded };

    const WholeSum sum;
    const Variable value;
    ProductSum<Value> narrow;
    ProductSum<Wide> wide;
    Size size = Size::unbounded; // for good; present bounds may leave smaller numbers
    bool hasRemainders = false;  // that allow the value

    bool isPlainProduct(const Core& core) const;
    std::optional<Plane> planeBelow(const Core& core, int sign) const;
    Size sizeNow(const Core& core) const;
    bool settle(Core& core);
};

// Of all numbers that are computed within the present bounds.
PolynomialValue::Size PolynomialValue::sizeNow(const Core& core) const {
    constexpr double reserve = 4 * mostFactors; // for slopes and neighbouring points
    const double largest = reserve * sizeOf(core, sum);
    // The limits stay some bits below what 64 and 128 bits with a sign can hold. An estimate that
    // overflows to infinity fails both comparisons and ends as unbounded.
    return largest < 0x1p60 ? Size::narrow : largest < 0x1p124 ? Size::wide : Size::unbounded;
}

bool PolynomialValue::propagate(Core& core) {
    // The flag comes last in the condition, so it is set only once the value is fixed at level 0,
    // and the remainders are looked at a single time. A failure there needs no reasons, since
    // nothing was assumed. A value at the limit may stand for anything beyond it, so its
    // remainders say nothing.
    if (core.level() == 0 && core.fixed(value) && !std::exchange(hasRemainders, true)) {
        const Value wanted = core.low(value);
        if (std::abs(wanted) < valueLimit && !remaindersAllow(core, sum, wanted)) return core.fail({});
    }
    // Bounds at level 0 hold everywhere below it, so a size found here is enough for the whole
    // search. It is looked at again until it is narrow, as tighter bounds may allow smaller
    // numbers.
    if (size != Size::narrow && core.level() == 0) size = sizeNow(core);
    // Deeper down, present bounds may do with a smaller form than `size`. That holds for this call
    // alone and must not be stored: after going back, the numbers may be large again.
    const Size now = size == Size::narrow ? size : sizeNow(core);
    if (now == Size::narrow) return narrow.propagate(core, *this);
    return now == Size::wide ? wide.propagate(core, *this) : settle(core);
}

// x*y, and its value is neither of them, nor ever beyond the range of numbers.
bool PolynomialValue::isPlainProduct(const Core& core) const {
    if (sum.products.size() != 1 || !sum.parts.empty() || sum.constant != 0) return false;
    const auto& [factor, factors] = sum.products[0];
    // An empty third place leaves two factors, and these may be the same variable, as in x*x. The
    // bound of a high side is the negated upper bound, so both comparisons ask that the value
    // stays inside the limits.
    return factor == 1 && factors[2] == 0 && value != 0 && value != factors[0] && value != factors[1] &&
           core.rootBound(lowSide(value)) > -valueLimit && core.rootBound(highSide(value)) > -valueLimit;
}

// (x - lowest x) * (y - lowest y) >= 0, and the same at the other corners: four planes, two below x*y and two above.
void PolynomialValue::addPresentRows(const Core& core, std::vector<Inequality>& rows) const {
    if (!isPlainProduct(core)) return;
    const Variable x = sum.products[0].variables[0], y = sum.products[0].variables[1];
    if (core.fixed(x) && core.fixed(y)) return;
    for (const Side sideOfX : {lowSide(x), highSide(x)})
        for (const Side sideOfY : {lowSide(y), highSide(y)}) {
            // Odd sides are the upper ones and hold negated bounds; a and b are the plain numbers
            // of the corner.
            const Value a = sideOfX & 1 ? -core.bound(sideOfX) : core.bound(sideOfX);
            const Value b = sideOfY & 1 ? -core.bound(sideOfY) : core.bound(sideOfY);
            const Value sign = (sideOfX & 1) == (sideOfY & 1) ? 1 : -1; // x*y - a*y - b*x + a*b >= 0, or <= 0
            // The parts add up to at most the limit. With x in 1..3 and y in 2..5, the corner 1, 2
            // gives -value + y + 2*x <= 2, and the corner 1, 5 gives value - y - 5*x <= -5. The
            // limit is multiplied in 128 bits, as a * b may not fit a Value.
            Inequality row{{{-sign, value}}, __int128{a} * b * sign, {}};
            // For a square both terms fall on the same variable, so they are joined into one part,
            // which vanishes for opposite ends such as -3 and 3.
            if (x == y) {
                if (a + b != 0) row.parts.push_back({sign * (a + b), x});
            } else {
                if (a != 0) row.parts.push_back({sign * a, y});
                if (b != 0) row.parts.push_back({sign * b, x});
            }
            // The row holds only while x and y keep to this corner's bounds. Those that are
            // tighter than at the root become its conditions; without them the row would be taken
            // as true everywhere.
            for (const Side side : {sideOfX, sideOfY})
                if (core.bound(side) > core.rootBound(side)) row.conditions.push_back({side, core.bound(side)});
            rows.push_back(std::move(row));
        }
}

void PolynomialValue::addPlanes(const Core& core, std::vector<Plane>& planes) const {
    if (isImplied) return;
    for (const int sign : {1, -1})
        if (std::optional<Plane> plane = planeBelow(core, sign)) planes.push_back(std::move(*plane));
}

// Below sign * sum, which is no more than the value allows. Of the four planes around x*y two lie below it, and
// half-way between them is one that is close to it everywhere. None: three open factors have no such plane.
std::optional<Statement::Plane> PolynomialValue::planeBelow(const Core& core, int sign) const {
    const Value most = sign > 0 ? core.high(value) : -core.low(value);
    // An open end of the value limits nothing.
    if (most >= valueLimit) return {};
    Plane plane{{}, static_cast<double>(most) - sign * static_cast<double>(sum.constant)};
    for (const Summand& part : sum.parts) plane.add(part.variable, sign * static_cast<double>(part.factor));
    for (const Product& product : sum.products) {
        double factor = sign * static_cast<double>(product.factor);
        std::vector<Variable> open;
        for (const Variable x : product.variables) {
            if (x == 0) break;
            // Fixed at present is enough: the variable goes into the factor, and the plane is one
            // for the present bounds only.
            if (core.fixed(x))
                factor *= static_cast<double>(core.low(x));
            else
                open.push_back(x);
        }
        if (open.size() > 2) return {};
        if (open.empty()) plane.limit -= factor;
        if (open.size() == 1) plane.add(open[0], factor);
        if (open.size() < 2) continue;
        const auto lowX = static_cast<double>(core.low(open[0])), highX = static_cast<double>(core.high(open[0]));
        const auto lowY = static_cast<double>(core.low(open[1])), highY = static_cast<double>(core.high(open[1]));
        // With x in 0..2, y in 0..4 and factor 1, the planes below x*y are 0 and 4*x + 2*y - 8.
        // Half-way lies 2*x + y - 4: slopes 2 and 1 go to the plane, and 4 to its limit. A
        // negative factor turns the product over, so the limit takes the other two corners; the
        // slopes are the same.
        plane.add(open[0], factor * (lowY + highY) / 2);
        plane.add(open[1], factor * (lowX + highX) / 2);
        plane.limit += factor * (factor > 0 ? lowX * lowY + highX * highY : lowX * highY + highX * lowY) / 2;
    }
    return plane;
}

void PolynomialValue::explain(const Core& core, Literal needed, int before, int note, Literals& because) const {
    // Goes by `size` even if propagation used the smaller form: an explanation tries bounds as
    // weak as those of the root, where the smaller form might overflow.
    if (size == Size::narrow)
        narrow.explain(core, needed, before, because);
    else if (size == Size::wide)
        wide.explain(core, needed, before, because);
    else
        Statement::explain(core, needed, before, note, because);
}

// Numbers far beyond 128 bits say nothing before all are known. Then their sum either lies far beyond, too, or what is
// left of it in 128 bits is exact.
bool PolynomialValue::settle(Core& core) {
    long double about = static_cast<long double>(sum.constant);
    // Unsigned numbers wrap around without harm, so large terms may cancel: 2^130 - 2^130 + 7
    // still leaves 7. The floating sum beside it tells whether the true result is small enough for
    // that to count.
    auto exact = static_cast<unsigned __int128>(Wide{sum.constant});
    const auto add = [&](Value factor, std::span<const Variable> variables) {
        auto near = static_cast<long double>(factor);
        auto product = static_cast<unsigned __int128>(Wide{factor});
        for (const Variable x : variables) {
            if (x == 0) break;
            if (!core.fixed(x)) return false;
            near *= static_cast<long double>(core.low(x));
            product *= static_cast<unsigned __int128>(Wide{core.low(x)});
        }
        about += near;
        exact += product;
        return true;
    };
    // An open variable is no failure: there is nothing to conclude yet, and a later call starts
    // afresh.
    for (const Summand& part : sum.parts)
        if (!add(part.factor, {&part.variable, 1})) return true;
    for (const Product& product : sum.products)
        if (!add(product.factor, product.variables)) return true;
    Wide result = static_cast<Wide>(exact);
    // Here the wrapped number means nothing, and the sign of the estimate picks the limit. The
    // threshold is below 2^127, which leaves room for rounding.
    if (std::fabs(about) > 0x1p125L) result = about > 0 ? valueLimit : -valueLimit;
    const Value known = limited(result);
    return core.set(atLeast(value, known), *this) && core.set(atMost(value, known), *this);
}

} // namespace

double sizeOf(const Core& core, const WholeSum& sum) {
    const auto size = [](Value v) { return std::fabs(static_cast<double>(v)); };
    // One more than the furthest bound, so a variable fixed at zero does not wipe out its product.
    // For 2*x*y with x in -3..2 and y in 0..4 this gives 2 * 4 * 5 = 40, where 24 is the most it
    // reaches.
    const auto largest = [&](Variable x) { return std::max(size(core.low(x)), size(core.high(x))) + 1; };
    double total = size(sum.constant);
    for (const Summand& part : sum.parts) total += size(part.factor) * largest(part.variable);
    for (const Product& product : sum.products) {
        double one = size(product.factor);
        for (const Variable x : product.variables)
            if (x != 0) one *= largest(x);
        total += one;
    }
    return total;
}

bool isPolynomial(const WholeSum& sum) {
    std::vector<Variable> all;
    for (const Product& product : sum.products)
        all.insert(all.end(), product.variables.begin(), product.variables.end());
    for (const Summand& part : sum.parts) all.push_back(part.variable);
    std::sort(all.begin(), all.end());
    all.erase(std::unique(all.begin(), all.end()), all.end());
    // Unused places of products hold 0, which sorts to the front and is not counted: x*y + x
    // leaves 0, x and y, so two variables. The limit matters because ProductSum keeps arrays with
    // a fixed number of places.
    return all.size() - (!all.empty() && all[0] == 0) <= products::mostVariables;
}

void postPolynomial(Core& core, const WholeSum& sum, Variable value, bool isImplied) {
    std::vector<Side> watched{lowSide(value), highSide(value)};
    const auto watch = [&](Variable x) {
        // Sides are entered in pairs, so finding the low one is enough to know that both are
        // there. A variable that occurs in several terms, or is the value itself, is watched once.
        if (x != 0 && std::find(watched.begin(), watched.end(), lowSide(x)) == watched.end())
            watched.insert(watched.end(), {lowSide(x), highSide(x)});
    };
    for (const Product& product : sum.products)
        for (const Variable x : product.variables) watch(x);
    for (const Summand& part : sum.parts) watch(part.variable);
    core.post(std::make_unique<PolynomialValue>(sum, value, isImplied), watched);
}

} // namespace interval
