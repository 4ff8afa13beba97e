#include "interval/solver/model/remainders.h"
#include <map>

namespace interval {

namespace {

int remainder(Value number, int divisor) {
    const int rest = static_cast<int>(number % divisor);
    return rest < 0 ? rest + divisor : rest;
}

class Remainders {
public:
    Remainders(const Core& core, const WholeSum& polynomial, int divisor) : core(core), sum(polynomial), by(divisor) {
        for (const Summand& part : sum.parts) places.try_emplace(part.variable, 0);
        for (const Product& product : sum.products)
            for (const Variable x : product.variables)
                if (x != 0) places.try_emplace(x, 0);
        for (auto& [x, rest] : places)
            if (core.fixed(x))
                rest = remainder(core.low(x), by);
            else
                open.push_back(&rest);
    }

    // True also where there are too many to try.
    bool contain(Value value) {
        constexpr int most = 5000;
        int count = 1;
        for (std::size_t i = 0; i < open.size(); ++i)
            if ((count *= by) > most) return true;
        const int wanted = remainder(value, by);
        while (count-- > 0) {
            if (now() == wanted) return true;
            for (std::size_t i = 0; i < open.size() && ++*open[i] == by; ++i) *open[i] = 0;
        }
        return false;
    }

private:
    const Core& core;
    const WholeSum& sum;
    const int by;
    std::map<Variable, int> places; // each variable's remainder
    std::vector<int*> open;

    int now() const {
        int total = remainder(sum.constant, by);
        for (const Summand& part : sum.parts) total += remainder(part.factor, by) * places.at(part.variable);
        for (const Product& product : sum.products) {
            int one = remainder(product.factor, by);
            for (const Variable x : product.variables)
                if (x != 0) one = one * places.at(x) % by;
            total += one;
        }
        return total % by;
    }
};

} // namespace

bool remaindersAllow(const Core& core, const WholeSum& polynomial, Value value) {
    constexpr int divisors[] = {16, 9, 5, 7, 11, 13};
    return std::all_of(std::begin(divisors), std::end(divisors),
                       [&](int divisor) { return Remainders(core, polynomial, divisor).contain(value); });
}

} // namespace interval
