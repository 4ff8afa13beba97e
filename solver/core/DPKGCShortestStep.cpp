/*
 * Finds the shortest step that cancels the residuals of linear equations, as far as these are
 * independent. Begin clears the factors and they are filled in before Solve. There decompose
 * reflects the unknowns until equation k needs only the first k + 1, so that Solve can go through
 * them in turn and then reflect the result back. Solve overwrites the factors, so each system
 * needs a new Begin.
 */
#include "solver/core/DPKGCShortestStep.h"

#include <algorithm>
#include <cmath>
#include <numeric>

static constexpr double RankThreshold = 1e-7;

void DPKGCShortestStep::Begin(int equations, int unknowns) {
    equations_ = equations;
    unknowns_ = unknowns;
    factors_.assign(static_cast<std::size_t>(equations) * unknowns, 0.0);
}

// step must come in with unknowns_ zeros: entries from the rank on are read without being set, and
// at 0 they keep the step shortest. For 3x + 4y with residual 10, -10 / -5 = 2 is turned back into
// (-1.2, -1.6).
int DPKGCShortestStep::Solve(const std::vector<double>& residuals, std::vector<double>& step) {
    decompose();
    const int rank = static_cast<int>(reflections_.size());
    // Along the new axes each equation needs one more unknown than those before it.
    for (int k = 0; k < rank; ++k) {
        const double* factors = row(k);
        double value = -residuals[order_[k]];
        for (int i = 0; i < k; ++i) value -= factors[i] * step[i];
        step[k] = value / factors[k];
    }
    // Back to the old axes.
    for (int k = rank - 1; k >= 0; --k) {
        const double* pivot = row(k);
        double product = reflections_[k] * step[k];
        for (int i = k + 1; i < unknowns_; ++i) product += pivot[i] * step[i];
        product /= -pivot[k] * reflections_[k];
        step[k] -= product * reflections_[k];
        for (int i = k + 1; i < unknowns_; ++i) step[i] -= product * pivot[i];
    }
    return rank;
}

void DPKGCShortestStep::decompose() {
    order_.resize(equations_);
    std::iota(order_.begin(), order_.end(), 0);
    added_.assign(equations_, 0.0);
    double longest = 0;
    for (int equation = 0; equation < equations_; ++equation) {
        const double* factors = row(equation);
        for (int i = 0; i < unknowns_; ++i) added_[equation] += factors[i] * factors[i];
        longest = std::max(longest, added_[equation]);
    }

    reflections_.clear();
    for (int k = 0; k < std::min(equations_, unknowns_); ++k) {
        takeNext(k);
        double* pivot = row(k);
        double length = 0;
        for (int i = k; i < unknowns_; ++i) length += pivot[i] * pivot[i];
        // Both sides are squared lengths, hence the squared threshold. If all factors are 0, this
        // ends with rank 0.
        if (length <= RankThreshold * RankThreshold * longest) break;
        length = std::sqrt(length);
        // The sign opposite to pivot[k] keeps first away from 0. For (3, 4), diagonal is -5 and
        // first is 8; the 4 stays in the row as part of the reflection, which Solve needs.
        const double diagonal = pivot[k] > 0 ? -length : length;
        const double first = pivot[k] - diagonal;
        for (int equation = k + 1; equation < equations_; ++equation) {
            double* other = row(equation);
            double product = first * other[k];
            for (int i = k + 1; i < unknowns_; ++i) product += pivot[i] * other[i];
            product /= -diagonal * first;
            other[k] -= product * first;
            for (int i = k + 1; i < unknowns_; ++i) other[i] -= product * pivot[i];
            added_[equation] = 0;
            for (int i = k + 1; i < unknowns_; ++i) added_[equation] += other[i] * other[i];
        }
        reflections_.push_back(first);
        pivot[k] = diagonal;
    }
}

// Swaps the one that adds the most into this place.
void DPKGCShortestStep::takeNext(int equation) {
    // The residuals stay in place; order_ tells Solve which one belongs to a swapped row.
    const int best = static_cast<int>(std::max_element(added_.begin() + equation, added_.end()) - added_.begin());
    if (best == equation) return;
    std::swap(added_[equation], added_[best]);
    std::swap(order_[equation], order_[best]);
    std::swap_ranges(row(equation), row(equation) + unknowns_, row(best));
}
