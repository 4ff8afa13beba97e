/*
 * Turns a sparse J into a factorised J*J' with a regularised diagonal. Analyse works on the
 * pattern alone: findProducts lists which pairs of entries add up at which place, then
 * orderForElimination permutes the matrix and renumbers those places to match. Factorise refills
 * the values from that list, so it needs an Analyse that answered true, and a J of the same
 * pattern.
 */
#include "solver/foundation/DPKEPNormalEquations.h"

#include <algorithm>
#include <numeric>

// Before the first analysis starts_ is empty, but even a J without rows has one outer index, so
// the comparison fails as it must.
bool DPKEPNormalEquations::isPatternOf(const Rows& j) const {
    return std::equal(starts_.begin(), starts_.end(), j.outerIndexPtr(), j.outerIndexPtr() + j.rows() + 1) &&
           std::equal(columns_.begin(), columns_.end(), j.innerIndexPtr(), j.innerIndexPtr() + j.nonZeros());
}

bool DPKEPNormalEquations::Analyse(const Rows& j) {
    if (isPatternOf(j)) return isSparse_;
    starts_.assign(j.outerIndexPtr(), j.outerIndexPtr() + j.rows() + 1);
    columns_.assign(j.innerIndexPtr(), j.innerIndexPtr() + j.nonZeros());

    // Below, matrices carry the numbers of entries in place of values: so they can be sorted and permuted like them.
    std::vector<double> numbers(j.nonZeros());
    std::iota(numbers.begin(), numbers.end(), 0.0);
    const SparseMatrix entriesByColumn =
        Rows(j.rows(), j.cols(), j.nonZeros(), starts_.data(), columns_.data(), numbers.data());
    constexpr double mostFill = 40; // for each entry of J
    double fill = 0;                // entries of J*J', counted with repeats
    for (int c = 0; c < entriesByColumn.cols(); ++c) {
        const double used = entriesByColumn.outerIndexPtr()[c + 1] - entriesByColumn.outerIndexPtr()[c];
        // A column with n entries gives n*n products. If every column has 40, that makes 40 for
        // each entry of J, just within the limit.
        fill += used * used;
    }
    isSparse_ = fill <= mostFill * static_cast<double>(j.nonZeros());
    if (isSparse_) orderForElimination(findProducts(j, entriesByColumn));
    return isSparse_;
}

// Answers the lower half of J*J' with the numbers of its entries.
SparseMatrix DPKEPNormalEquations::findProducts(const Rows& j, const SparseMatrix& entriesByColumn) {
    const int rows = static_cast<int>(j.rows());
    products_.clear();
    diagonal_.resize(rows);
    std::vector<int> ends{0}, partners, placeBeside(rows, -1);
    for (int row = 0; row < rows; ++row) {
        const int first = ends.back();
        const auto placeOf = [&](int partner) {
            int& place = placeBeside[partner];
            // A place below first was given out in an earlier row, so the partner is new to this
            // one. That spares clearing placeBeside.
            if (place < first) {
                place = static_cast<int>(partners.size());
                partners.push_back(partner);
            }
            return place;
        };
        // Asked for in any case, so that even a row without entries has a place for the
        // regularisation.
        diagonal_[row] = placeOf(row);
        for (int entry = starts_[row]; entry < starts_[row + 1]; ++entry)
            for (SparseMatrix::InnerIterator other(entriesByColumn, columns_[entry]); other && other.row() <= row;
                 ++other)
                products_.push_back({entry, static_cast<int>(other.value()), placeOf(static_cast<int>(other.row()))});
        ends.push_back(static_cast<int>(partners.size()));
    }
    std::vector<double> places(partners.size());
    std::iota(places.begin(), places.end(), 0.0);
    return Rows(rows, rows, static_cast<int>(partners.size()), ends.data(), partners.data(), places.data());
}

void DPKEPNormalEquations::orderForElimination(const SparseMatrix& places) {
    Eigen::PermutationMatrix<Eigen::Dynamic, Eigen::Dynamic, int> inverse;
    Eigen::AMDOrdering<int>()(places.selfadjointView<Eigen::Lower>(), inverse);
    order_ = inverse.inverse();
    upper_.resize(places.rows(), places.cols());
    upper_.selfadjointView<Eigen::Upper>() = places.selfadjointView<Eigen::Lower>().twistedBy(order_);
    factorisation_.analyzePattern(upper_);

    std::vector<int> newPlaces(upper_.nonZeros());
    // upper_ still holds the old places as values: a 2 at position 5 means that place 2 is now 5.
    // Factorise overwrites them.
    for (int place = 0; place < upper_.nonZeros(); ++place)
        newPlaces[static_cast<int>(upper_.valuePtr()[place])] = place;
    for (Product& product : products_) product.place = newPlaces[product.place];
    for (int& place : diagonal_) place = newPlaces[place];
}

bool DPKEPNormalEquations::Factorise(const Rows& j, double regularisation) {
    double* values = upper_.valuePtr();
    std::fill_n(values, upper_.nonZeros(), 0.0);
    // Set before the products are added. Two equal rows (1, 0) would leave a second pivot of 1 - 1
    // = 0; with a small r here it is about 2r.
    for (const int place : diagonal_) values[place] = regularisation;
    const double* entries = j.valuePtr();
    for (const Product& p : products_) values[p.place] += entries[p.first] * entries[p.second];
    factorisation_.factorize(upper_);
    return factorisation_.info() == Eigen::Success;
}
