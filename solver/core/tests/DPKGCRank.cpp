/*
 * Compares the number of sums that DPKGCRank finds, rows that follow from others, with answers
 * known by other means. StraightSystem has slopes that are the same everywhere, so plain
 * elimination gives the number to expect. Points has distances whose slopes change as points move,
 * where a row may depend on others at one place alone. Both add all objects first, then the rows,
 * and then call FindSums with a function that works out a row's slopes.
 */
#include "solver/core/DPKGCRank.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <random>

namespace {

using Slopes = DPKGCRank::Slopes;

// Conditions that are straight: their slopes are the same everywhere.
struct StraightSystem {
    std::vector<int> freedoms; // by object
    std::vector<std::vector<Slopes>> rows;

    std::vector<std::vector<double>> Matrix() const {
        // The column where each object starts, with the full width at the end: freedoms 2, 1 and 3
        // give 0, 2, 3 and 6.
        std::vector<int> first{0};
        for (const int count : freedoms) first.push_back(first.back() + count);
        std::vector<std::vector<double>> matrix;
        for (const auto& row : rows) {
            matrix.emplace_back(first.back());
            for (const Slopes& slopes : row)
                for (int k = 0; k < freedoms[slopes.object]; ++k)
                    matrix.back()[first[slopes.object] + k] = slopes.along[k];
        }
        return matrix;
    }
    // By elimination on the whole matrix.
    int Rank() const {
        std::vector<std::vector<double>> matrix = Matrix();
        std::size_t rank = 0;
        // rank is also the row where the next pivot goes. It is checked against the number of rows
        // first, so front() isn't called on an empty matrix.
        for (std::size_t column = 0; rank < matrix.size() && column < matrix.front().size(); ++column) {
            std::size_t largest = rank;
            for (std::size_t i = rank; i < matrix.size(); ++i)
                if (std::abs(matrix[i][column]) > std::abs(matrix[largest][column])) largest = i;
            if (std::abs(matrix[largest][column]) < 1e-9) continue;
            std::swap(matrix[rank], matrix[largest]);
            for (std::size_t i = rank + 1; i < matrix.size(); ++i) {
                const double times = matrix[i][column] / matrix[rank][column];
                for (std::size_t k = column; k < matrix[i].size(); ++k) matrix[i][k] -= times * matrix[rank][k];
            }
            ++rank;
        }
        return static_cast<int>(rank);
    }
    std::vector<DPKGCRank::Sum> FindSums() const {
        DPKGCRank rank;
        for (const int count : freedoms) rank.AddObject(count);
        for (const auto& row : rows) rank.AddRow(row);
        // The argument for the places is ignored, as the slopes don't depend on it.
        return rank.FindSums([this](int row, const auto&, std::vector<Slopes>& slopes) { slopes = rows[row]; });
    }
};

// Sparse, as drawings are, with some rows that are made of others.
StraightSystem RandomSystem(unsigned seed) {
    std::mt19937 random(seed);
    const auto below = [&](int count) { return std::uniform_int_distribution<int>(0, count - 1)(random); };
    const auto slope = [&] { return std::uniform_real_distribution<double>(-2, 2)(random); };
    StraightSystem system;
    for (int i = 3 + below(20); i > 0; --i) system.freedoms.push_back(1 + below(3));
    const int objects = static_cast<int>(system.freedoms.size());
    for (int i = below(2 * objects); i > 0; --i) {
        // Keyed by object, so one that is drawn twice keeps a single entry with its latest slopes.
        std::map<int, Slopes> row;
        for (int k = 1 + below(3); k > 0; --k) {
            const int object = below(objects);
            // Three slopes are written whatever the object's freedoms; Matrix() reads just as many
            // as it has.
            row[object] = {object, {slope(), slope(), slope()}};
        }
        system.rows.emplace_back();
        for (const auto& [object, slopes] : row) system.rows.back().push_back(slopes);
    }
    for (int i = below(4); i > 0 && !system.rows.empty(); --i) {
        std::map<int, Slopes> sum;
        for (int k = 1 + below(3); k > 0; --k) {
            const double factor = slope();
            for (const Slopes& part : system.rows[below(static_cast<int>(system.rows.size()))]) {
                // An object starts at zero slopes when it first comes up, and later parts add to
                // it. The sum is complete before its row is appended, because appending can move
                // the rows that are being read.
                Slopes& total = sum.try_emplace(part.object, Slopes{part.object}).first->second;
                for (int f = 0; f < 3; ++f) total.along[f] += factor * part.along[f];
            }
        }
        system.rows.emplace_back();
        for (const auto& [object, slopes] : sum) system.rows.back().push_back(slopes);
    }
    return system;
}

TEST(DPKGCRank, FindsAsManySumsAsTheRankLeaves) {
    for (unsigned seed = 0; seed < 2000; ++seed) {
        const StraightSystem system = RandomSystem(seed);
        // The number of rows is random and may be 0, which leaves nothing to compare.
        if (system.rows.empty()) continue;
        ASSERT_EQ(system.FindSums().size(), system.rows.size() - system.Rank()) << seed;
    }
}

// Points on the x axis, whose distances are given.
struct Points {
    std::vector<double> places;
    std::vector<std::pair<int, int>> distances;

    std::size_t CountSums() const {
        DPKGCRank rank;
        for (std::size_t i = 0; i < places.size(); ++i) rank.AddObject(2);
        const auto evaluate = [&](int row, const std::vector<double>& ways, std::vector<Slopes>& slopes) {
            const auto [a, b] = distances[row];
            // ways holds two shifts for each point, x and then y, which are added to the drawn
            // gap. With all of them 0, as for AddRow below, y is 0 and the slopes are those on the
            // axis.
            const double x = places[b] - places[a] + ways[2 * b] - ways[2 * a], y = ways[2 * b + 1] - ways[2 * a + 1];
            const double length = std::hypot(x, y);
            slopes = {{a, {-x / length, -y / length}}, {b, {x / length, y / length}}};
        };
        std::vector<Slopes> slopes;
        for (int row = 0; row < static_cast<int>(distances.size()); ++row) {
            evaluate(row, std::vector<double>(2 * places.size()), slopes);
            rank.AddRow(slopes);
        }
        return rank.FindSums(evaluate).size();
    }
};

// On the axis the slopes across it are all 0, so three lengths between three points have rank 2
// there and seem to hold a sum. Once the points leave the axis the three are independent, so none
// may be counted. A side given twice has equal slopes wherever the points are, and remains a sum.
TEST(DPKGCRank, WhatOnlyTouchesIsIndependent) {
    EXPECT_EQ((Points{{0, 3, 7}, {{0, 1}, {1, 2}, {0, 2}}}.CountSums()), 0u) << "a triangle that happens to be flat";
    EXPECT_EQ((Points{{0, 3, 7}, {{0, 1}, {1, 2}, {0, 2}, {0, 2}}}.CountSums()), 1u)
        << "one of its sides is given twice";
    // Two flat triangles with no point in common: having several such places at once must not
    // produce a sum either.
    EXPECT_EQ((Points{{0, 3, 7, 20, 22, 25}, {{0, 1}, {1, 2}, {0, 2}, {3, 4}, {4, 5}, {3, 5}}}.CountSums()), 0u);
}

} // namespace
