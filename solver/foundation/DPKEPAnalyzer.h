#pragma once

#include "solver/foundation/DPKEPPolynomial.h"

#include <memory>
#include <set>
#include <vector>

// Finds out what equations say without iterating: it removes, one after another, constant equations, linear equations
// in one or two variables, and sums of squares that can only be 0 term by term. Each time the variable's value or
// expression goes into the equations that mention it, which may make them simple in turn. Only those are looked at
// again, lowest number first, so long chains take linear time.
class DPKEPAnalyzer {
public:
    enum Result { PartlyDetermined = 0, NothingDetermined = 1, Inconsistent = 4, AllDetermined = 8 };

    DPKEPAnalyzer(unsigned variableCount, double tolerance);
    void AddEquation(const DPKEPEquation& equation);

    // `values` are what variables keep that no equation mentions.
    Result Run(const double* values);
    // After the run: the variables that have only one value left, and that value in `values`.
    std::vector<int> DeterminedVariables(double* values) const;

private:
    enum class Finding { Nothing, Acted, Contradiction };
    struct Elimination {
        std::vector<int> variables;
        DPKEPPolynomial value; // of all of them, may still mention other variables
    };

    Finding Examine(int equation);
    Finding CheckConstant(int equation, double constant);
    Finding SolveForOne(int equation, DPKEPPolynomial& p, int variable);
    Finding SolveForTwo(int equation, DPKEPPolynomial& p, int first, int second);
    Finding SplitSquares(int equation, DPKEPPolynomial& p, const std::vector<int>& variables);
    void Remove(int equation) { active_[equation] = 0; }
    void Fix(int variable, double value);
    void Replace(int variable, double factor, int other, double constant);

    unsigned n_;
    double tolerance_;
    std::vector<DPKEPEquation::Ptr> equations_;
    std::vector<char> active_, mustStay_, eliminated_;
    std::vector<std::vector<int>> users_; // equations that mention a variable; removed ones may still be listed
    std::set<int> changed_;               // to be examined
    std::vector<Elimination> eliminations_;
};
