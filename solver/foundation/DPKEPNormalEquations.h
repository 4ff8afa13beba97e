#pragma once

#include "solver/foundation/sparse.h"

#include <vector>

// J*J' of a sparse J, built and factorised again and again.
//
// Newton's method asks for it with the same pattern of J step after step, in a drag hundreds of times. What follows
// from the pattern alone is found once: an order of elimination that keeps the factors sparse, and which products of
// J's entries add up to which entry of J*J'. After that only numbers are computed.
class DPKEPNormalEquations {
public:
    using Rows = Eigen::Map<const Eigen::SparseMatrix<double, Eigen::RowMajor>>;

    // False where many rows share a column: then J*J' would be much fuller than J.
    bool Analyse(const Rows& j);
    // With a little on the diagonal, so that rows may depend on each other.
    bool Factorise(const Rows& j, double regularisation);
    // (J*J')^-1 * b
    Vector Solve(const Vector& b) const { return order_.inverse() * Vector(factorisation_.solve(order_ * b)); }

private:
    struct Product {
        int first, second; // entries of J
        int place;         // among the values of J*J'
    };

    bool isPatternOf(const Rows& j) const;
    SparseMatrix findProducts(const Rows& j, const SparseMatrix& entriesByColumn);
    void orderForElimination(const SparseMatrix& places);

    std::vector<int> starts_, columns_; // of the J that was analysed
    bool isSparse_ = false;
    std::vector<Product> products_;
    std::vector<int> diagonal_; // the places of the diagonal
    Eigen::PermutationMatrix<Eigen::Dynamic, Eigen::Dynamic, int> order_;
    SparseMatrix upper_; // the upper half of J*J' in that order
    Eigen::SimplicialLDLT<SparseMatrix, Eigen::Upper, Eigen::NaturalOrdering<int>> factorisation_;
};
