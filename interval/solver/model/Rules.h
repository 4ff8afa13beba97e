#pragma once
#include "interval/solver/model/Operand.h"
#include <map>
#include <memory_resource>
#include <optional>
#include <unordered_map>

// Brings sums, comparisons and operations over them into a core, each in the form that propagates best: a bound, a
// clause, a precedence, a linear sum, and only then a statement of its own. What was asked before is not made twice.
namespace interval {

class Substitution;

class Rules {
public:
    explicit Rules(Core& core) : core(core) {}

    // Once all is stated.
    void finish();

    // ---- values
    WholeSum whole(Operand operand);
    RealTerms real(Operand operand);
    void add(WholeSum& sum, WholeSum other, bool negative) const;
    void add(RealTerms& sum, RealTerms other, bool negative) const;
    bool scale(WholeSum& sum, Value factor) const; // false: beyond the range of numbers, nothing changed
    Term termOf(WholeSum sum);
    Place placeOf(RealTerms sum);

    // x op y as a new value, or as `wanted` when there is one. `defined` gets the literal that says whether it has a
    // value at all; null: it must have one.
    Operand apply(boxarith::Operation operation, Operand x, Operand y, const Operand* wanted, Literals* defined);
    // The largest or smallest of several, at least one.
    Operand extreme(std::vector<Operand> operands, bool largest, const Operand* wanted);
    Operand element(std::vector<Term> elements, Type type, Term index, const Operand* wanted);

    // ---- truths. `wanted` becomes the answer where that saves a new boolean; the caller makes both equal.
    Literal compare(std::uint32_t code, Operand a, Operand b, Literal wanted = noLiteral);
    Literal all(Literals literals, Literal wanted = noLiteral);
    Literal any(Literals literals, Literal wanted = noLiteral);
    Literal same(Literal a, Literal b);
    // A real is in a set when it lies within a run of it.
    Literal isIn(const Operand& x, const boxarith::set& elements);

    // ---- requirements, whenever the condition holds
    void require(Literal truth, Literal condition);
    void requireComparison(std::uint32_t code, Operand a, Operand b, Literal condition);
    void requireIn(const Operand& x, const boxarith::set& elements, Literal condition);

private:
    using Key = std::pmr::vector<Value>;
    struct KeyHash {
        std::size_t operator()(const Key& key) const;
    };

    void normalise(WholeSum& sum) const;
    void normaliseProducts(WholeSum& sum) const;
    bool isBeyond(const Product& product) const;
    void normalise(RealTerms& sum) const;
    std::optional<WholeSum> reduced(const WholeSum& sum) const;
    std::optional<WholeSum> expand(const WholeSum& x, const WholeSum& y) const;
    WholeSum factorOf(WholeSum sum);
    void join(WholeSum& sum);
    WholeSum openedProducts(Term t) const;
    void keepFactors(const WholeSum& zero);
    WholeSum multiplesAsOne(WholeSum sum);
    void limit(WholeSum sum, Literal condition);
    void settleExtremes();
    void shortenLimits(const Substitution& known);
    void postAsWhole(const WholeSum& sum, Variable value, bool isImplied);
    void postValue(WholeSum sum, Variable value, bool isImplied);
    void postSubstituted(WholeSum sum, Variable value, const Substitution& known);
    void postGrouped(const WholeSum& zero);
    void postLinear(const WholeSum& sum, Variable value);
    void postFactored(const WholeSum& sum, Variable value);
    void tieSign(const WholeSum& sum, Variable value);

    struct Scaled { // sum / scale
        WholeSum sum;
        Value scale;
    };
    void rememberWhole(const RealTerms& zero);
    RealTerms inWhole(const RealTerms& sum) const;
    std::optional<Scaled> scaledParts(const RealTerms& sum) const;
    std::optional<Scaled> scaledSum(const Operand& operand);
    std::optional<std::vector<Operand>> scaledAlike(const std::vector<Operand>& operands, Value& scale);
    std::optional<WholeSum> wholeSum(const RealTerms& sum, RealSum::Relation relation) const;
    std::optional<RealTerms> wholeResult(boxarith::Operation operation, const RealTerms& x, const RealTerms& y,
                                         Literals* defined);
    RealTerms divided(Operand whole, Value scale);
    void joinWhole(RealTerms& sum);

    static void allowRounding(RealTerms& sum, RealSum::Relation relation);
    boxarith::Ints range(const WholeSum& sum) const;
    Literal atMostZero(WholeSum sum, Literal wanted);
    Literal atMostZero(RealTerms sum, Literal wanted);
    Literal boundLiteral(const RealPart& part, boxarith::Reals constant) const;
    void requireAtMostZero(WholeSum sum, Literal condition);
    void requireAtMostZero(RealTerms sum, RealSum::Relation relation, Literal condition);
    void requireZero(WholeSum sum, Literal condition);
    bool isBit(Term term) const;
    bool isBit(const WholeSum& sum) const;

    void leaveUndefined(Literals* defined);
    std::optional<WholeSum> multiply(boxarith::Operation operation, WholeSum& x, WholeSum& y);
    std::optional<Term> recall(const Key& key, Literals* defined);
    Operand applyWhole(boxarith::Operation operation, WholeSum x, WholeSum y, const Operand* wanted, Literals* defined);
    void requireRemainder(Term x, Value divisor, Term remainder);
    Operand applyReal(boxarith::Operation operation, RealTerms x, RealTerms y, bool toWhole, const Operand* wanted,
                      Literals* defined);
    Term resultTerm(boxarith::Ints range, const Operand* wanted);
    Place resultPlace(boxarith::Reals range, const Operand* wanted);
    Place realPlace(Place place);

    struct Pending { // value = sum
        WholeSum sum;
        Variable value;
    };
    struct Limit { // sum <= 0
        WholeSum sum;
        Literal condition;
    };

    Core& core;
    std::vector<Limit> limits;                          // those of several variables, up to some number
    std::vector<WholeSum> zeros;                        // linear ones with factors
    std::vector<Pending> pending;                       // sums with products, and their variables
    std::map<Key, Variable> polynomials;                // the same by what they consist of
    std::unordered_map<Variable, WholeSum> joined;      // and by variable
    std::unordered_map<Variable, RealTerms> wholeReals; // real variables that are sums of whole ones
    std::pmr::monotonic_buffer_resource memory;         // of hundreds of thousands of keys: gone in one step
    std::pmr::unordered_map<Key, Literal, KeyHash> truths{&memory}; // comparisons and conjunctions that have a boolean
    std::pmr::unordered_map<Key, Term, KeyHash> terms{&memory};     // operations and sums that have a variable
};

} // namespace interval
