#pragma once
#include "interval/solver/model/Operand.h"
#include <unordered_map>

// What variables are always equal to: the finish of a job is its start and its duration, and one variable follows from
// others wherever a model states such an equality. Put into a product, that shows what cancels out.
namespace interval {

class Substitution {
public:
    // Reads the equalities of up to a few variables from the core.
    explicit Substitution(const Core& core);

    // Puts in what the sum's variables are equal to. False: nothing changed, or it became too long.
    bool apply(WholeSum& sum) const;
    // The same linear sum in fewer variables: a finish in place of a start and a duration. False: there is no such.
    bool shorten(WholeSum& linear) const;
    // Sums with factors that are 0, each in the fewest variables: what several equalities say together.
    std::vector<WholeSum> equalities() const;

private:
    using Values = std::unordered_map<Variable, WholeSum>;
    Values values;                 // sums of others; none leads back to itself
    Values twins;                  // the same for those that follow from one other
    std::vector<WholeSum> triples; // equalities with 0 of three variables, none of which has a twin here

    void add(const Core& core, WholeSum equality, Values& values);
    static bool resolve(WholeSum& linear, const Values& values);
};

} // namespace interval
