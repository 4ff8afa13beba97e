#pragma once
#include "interval/solver/model/Operand.h"
#include "interval/solver/model/quadratics.h"
#include <optional>
#include <vector>

// A polynomial with whole factors, and how low and how high it comes while each of its variables lies between two
// bounds. Variables go by their places, from 0 on.
//
// Where it only rises or only falls with a variable, its extremes lie at that variable's ends, and the others are
// looked at there. So x*y - x with x and y from 1 to 9 is at least 0; taken one after the other, its parts would allow
// -8.
//
// Number is a signed type wide enough for all that is computed.
namespace interval::products {

inline constexpr std::size_t mostVariables = 12;

template <class Number>
using Box = std::array<Span<Number>, mostVariables>;

// Variables that are open in a box.
struct Places {
    std::array<int, mostVariables> places;
    int count = 0;
    void add(int place) { places[count++] = place; }
    const int* begin() const { return places.data(); }
    const int* end() const { return places.data() + count; }
};

template <class Number>
Places openIn(const Box<Number>& box, std::size_t variables) {
    Places open;
    for (std::size_t place = 0; place < variables; ++place)
        if (!box[place].fixed()) open.add(static_cast<int>(place));
    return open;
}

// factor * x^i * y^j ...
template <class Number>
struct Monomial {
    struct Power {
        int place, exponent;
    };
    Number factor;
    int count = 0;
    std::array<Power, mostFactors> powers{};

    const Power* begin() const { return powers.data(); }
    const Power* end() const { return powers.data() + count; }
    int degree() const;
    int exponentOf(int place) const;
    void multiply(int place);
    Monomial without(int place, int exponent) const;
    Monomial within(const Box<Number>& box) const; // known variables count into the factor
};

template <class Number>
class BoxedPolynomial {
public:
    static constexpr Number beyond = Number{1} << (sizeof(Number) * 8 - 3); // no value comes so far

    BoxedPolynomial(std::vector<Monomial<Number>> monomials, Number constant, std::size_t variables);

    const std::vector<Monomial<Number>>& parts() const { return monomials; }
    Number constantPart() const { return constant; }

    Number at(const Box<Number>& point) const; // all are fixed
    // A lower bound of sign * value in the box; exact in most cases, unless more than `enough` is seen sooner.
    Number least(Box<Number> box, int sign, Number enough = beyond) const;
    // How fast it rises with a variable.
    Span<Number> slope(int place, const Box<Number>& box) const;
    // In what is open.
    bool isLinear(const Box<Number>& box) const;

private:
    std::vector<Monomial<Number>> monomials;
    std::vector<std::vector<Monomial<Number>>> slopes; // by place
    Number constant;

    std::optional<Number> leastAtCorners(const Box<Number>& box, const Places& open, int sign) const;
    Number bend(int place, const Box<Number>& box, int sign) const;
    Number leastAlong(int place, Span<Number> span, Box<Number> point, int sign) const;
};

} // namespace interval::products
