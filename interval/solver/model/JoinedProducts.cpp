/*
 * Gives each distinct sum of products one variable and finds it again by a key made of the sum's
 * numbers. The contents are kept by variable, so that opened() can put them back into another sum.
 */
#include "interval/solver/model/JoinedProducts.h"
#include "interval/solver/model/sums.h"

namespace interval {

Summand JoinedProducts::variableFor(WholeSum sum) {
    // The first product's sign decides: -2 * x * y + z is looked up as 2 * x * y - z and returned
    // with factor -1.
    const bool turned = sum.products[0].factor < 0; // the negative of a known one has no variable of its own
    if (turned) sum = negative(std::move(sum));
    Key key;
    for (const Product& product : sum.products) {
        key.push_back(product.factor);
        key.insert(key.end(), product.variables.begin(), product.variables.end());
    }
    for (const Summand& part : sum.parts) key.insert(key.end(), {part.factor, part.variable});
    const Value factor = turned ? -1 : 1;
    if (const Variable* value = known.find(key)) return {factor, *value};
    const boxarith::Ints box = rangeOf(core, sum);
    const Variable value = core.newVariable(box.low, box.high);
    // A copy, since the next line moves the sum away.
    sums.emplace(value, sum);
    fresh.push_back({std::move(sum), value});
    known[std::move(key)] = value;
    return {factor, value};
}

WholeSum JoinedProducts::opened(Term t) const {
    const auto found = sums.find(variableOf(t.side));
    if (found == sums.end()) return sumOf(t);
    WholeSum sum{{}, t.offset};
    add(sum, found->second, t.side & 1);
    return sum;
}

} // namespace interval
