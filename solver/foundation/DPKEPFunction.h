#pragma once

#include <vector>

// A number in an equation: a variable of the problem, or a value that is known.
struct EPOperand {
    int variable = -1; // -1: known
    double value = 0.0;

    static EPOperand Free(int variable) { return {variable, 0.0}; }
    static EPOperand Known(double value) { return {-1, value}; }

    bool IsFree() const { return variable >= 0; }
    double At(const double* x) const { return variable < 0 ? value : x[variable]; }
    void Fix(int which, double known) {
        if (variable >= 0 && variable == which) *this = Known(known);
    }
    EPOperand Substitute(const int* renumbering, const char* fixed, const double* values) const {
        if (variable < 0) return *this;
        return fixed[variable] ? Known(values[variable]) : Free(renumbering[variable]);
    }
};

// One entry of a matrix of second derivatives.
struct EPEntry {
    int row, column;
    double value;
};

// A scalar function of the numbered variables of one problem, as the numerical solver sees it: the solver looks for
// the place where all functions of the problem are 0. Everything a function does costs time in the number of its own
// variables, never in the size of the problem.
class DPKEPFunction {
public:
    virtual ~DPKEPFunction() = default;

    // Appends the variables the function depends on, each once.
    virtual void CollectVariables(std::vector<int>& variables) const = 0;
    virtual double Value(const double* x) const = 0;
    // Whether a negative value is as good as 0.
    virtual bool IsLimit() const { return false; }
    // gradient[i] += factor * df/dx_i for the function's own variables.
    virtual void AddGradient(const double* x, double factor, double* gradient) const = 0;
    // Appends factor * d2f/(dx_i dx_j), both (i, j) and (j, i); several entries for one place add up.
    virtual void AddHessian(const double* x, double factor, std::vector<EPEntry>& entries) const = 0;
};
