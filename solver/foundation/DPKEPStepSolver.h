#pragma once

#include <memory>
#include <vector>

// The linear equations J*d = b of one Newton step, row by row.
struct EPRows {
    int columns = 0;
    std::vector<int> starts{0}, column;
    std::vector<double> value;

    int Count() const { return static_cast<int>(starts.size()) - 1; }
    void Clear(int newColumns) {
        columns = newColumns;
        starts.assign(1, 0);
        column.clear();
        value.clear();
    }
};

// Finds the shortest step that satisfies linear equations, or comes nearest to them when they contradict each other.
// Which way depends on the size and shape:
//   - up to some 20 unknowns and independent equations: dense elimination, or, with fewer equations than unknowns,
//     orthogonal rows; otherwise the singular value decomposition by Jacobi's rotations;
//   - more unknowns and as many equations: sparse elimination;
//   - everything else: d = J'y with (J*J')y = b, rows scaled to length 1. That squares the condition, so the answer
//     is refined. J*J' is full where many equations share one unknown; then [I J'; J 0] is factorised instead.
// The analysis of a sparse pattern is kept for the next call with the same pattern.
class DPKEPStepSolver {
public:
    DPKEPStepSolver();
    ~DPKEPStepSolver();

    // Unknowns with a mark in `held` don't move. False when there is no finite answer.
    bool Solve(const EPRows& rows, const std::vector<double>& b, const char* held, std::vector<double>& d);
    // The same rows and marks with another right side, by the factors that were kept. False where there are none: small
    // ones are soon solved anew.
    bool SolveAgain(const EPRows& rows, const std::vector<double>& b, std::vector<double>& d);
    // The largest error of J*d = b that the last solve has left, for rows of length 1.
    double Error(const EPRows& rows, const std::vector<double>& b, const std::vector<double>& d) const;

private:
    struct Sparse;

    bool Eliminate(int n, std::vector<double>& d);
    bool Orthogonalise(int rows, int columns, std::vector<double>& d);
    void LeastSquares(int rows, int columns, std::vector<double>& d);

    std::vector<double> matrix_, right_, rotated_, turned_; // of the dense ways
    std::vector<double> scales_, scaled_;                   // of the sparse rows, and their entries
    std::unique_ptr<Sparse> sparse_;
    bool isKept_ = false; // the last factorisation, for SolveAgain
};
