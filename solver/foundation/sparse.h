#pragma once

// Its own checks cost a twentieth of a drag step.
#define EIGEN_NO_DEBUG
#include <Eigen/SparseCholesky>

#include <utility>
#include <vector>

using SparseMatrix = Eigen::SparseMatrix<double>;
using Vector = Eigen::VectorXd;

// Has a factorisation analyse a matrix only when the places of its entries have changed.
class SparsePattern {
public:
    template <class Factorisation>
    void Analyse(Factorisation& factorisation, const SparseMatrix& m) {
        std::vector<int> outer(m.outerIndexPtr(), m.outerIndexPtr() + m.outerSize() + 1);
        std::vector<int> inner(m.innerIndexPtr(), m.innerIndexPtr() + m.nonZeros());
        if (outer == outer_ && inner == inner_) return;
        factorisation.analyzePattern(m);
        outer_ = std::move(outer);
        inner_ = std::move(inner);
    }

private:
    std::vector<int> outer_, inner_;
};
