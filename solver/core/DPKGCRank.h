// Finds which conditions on a figure follow from the others, near the place where the figure is now.
//
// Each condition is a row of slopes: how fast it changes with the freedoms of the objects that it speaks of. One that
// follows from others is a sum of their rows. Three steps find all such sums:
//
// 1. Peeling. An object whose rows are independent by its own freedoms alone can always make up for them, so neither it
//    nor they take part in any sum. It goes, and leaves its neighbours with fewer rows. Usually everything goes like
//    that, in linear time. Where nothing can, the youngest row of an object with too many is set aside.
// 2. Expressing. Each row that was set aside is cancelled object by object, in the order of peeling, by the rows that
//    went with the object. If anything is left, it is a condition of its own; if not, a sum is found.
// 3. Bending. Some sums hold only in a special position, such as three points that 3 + 4 = 7 stretches into a line:
//    their conditions don't follow from each other, they just touch. So the figure is moved a little in ways that keep
//    all rows, and a sum counts only if it stays 0 to second order. Of several that bend, their differences may not.
//
// Rows are numbered in the order in which they are added, the youngest last. Nothing is solved, and no matrix larger
// than the number of the sums is made.
#pragma once

#include <functional>
#include <span>
#include <vector>

class DPKGCRank {
public:
    static constexpr int MostFreedoms = 3;
    // How a condition changes with the freedoms of one object.
    struct Slopes {
        int object;
        double along[MostFreedoms] = {};
    };
    struct Term {
        int row;
        double factor;
    };
    using Sum = std::vector<Term>; // sum of factor * row = 0, the largest factor being 1

    // Answers the object's number.
    int AddObject(int freedoms);
    void AddRow(std::span<const Slopes> slopes);

    // The slopes of a row after the freedoms have been moved by these ways; those of an object begin at FirstFreedom.
    using Evaluate = std::function<void(int row, const std::vector<double>& ways, std::vector<Slopes>& slopes)>;
    int FirstFreedom(int object) const { return firstFreedom_[object]; }
    // As many independent sums as there are.
    std::vector<Sum> FindSums(const Evaluate& evaluate);

private:
    // The rows that went with an object, as axes in its freedoms: row i = sum of lower[i][j] * axis j over j <= i.
    struct Pivots {
        int count = 0, freedoms = 0;
        int rows[MostFreedoms];
        double axes[MostFreedoms][MostFreedoms], lower[MostFreedoms][MostFreedoms];

        // False when the row depends on those before, but for a small rest.
        bool Add(int row, const double* slopes, double leastRest);
        // slopes = sum of factors[i] * row i, and what is left of them.
        void Express(double* slopes, double* factors) const;
        // Brings a way to where each row i has the value wanted[i], by the shortest change.
        void Follow(const double* wanted, double* way) const;
    };
    class Peeling;
    class Reduction;

    std::span<const Slopes> row(int number) const {
        return {slopes_.data() + rowStarts_[number], slopes_.data() + rowStarts_[number + 1]};
    }
    int freedoms(int object) const { return firstFreedom_[object + 1] - firstFreedom_[object]; }
    void scale();
    std::vector<Sum> dropBending(const std::vector<Sum>& sums, const Evaluate& evaluate) const;
    std::vector<double> findMotion(int seed) const;
    static void turnAway(std::vector<double>& motion, const std::vector<double>& other);
    double bendOf(const Sum& sum, const std::vector<double>& motion, const Evaluate& evaluate,
                  std::vector<double>& ways) const;

    std::vector<int> firstFreedom_{0};
    std::vector<Slopes> slopes_;
    std::vector<int> rowStarts_{0};
    std::vector<double> columnScales_, rowScales_;
    std::vector<Pivots> pivots_; // by object
    std::vector<int> sequence_;  // of peeling
};
