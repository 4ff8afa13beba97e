#pragma once

#include "solver/api/tests/support/Figure.h"

// Random figures of every kind of shape and relation, in which everything holds and nothing follows from the rest.
class FigureGenerator {
public:
    explicit FigureGenerator(unsigned seed) : random(seed) {}

    // Near a place, some Size wide.
    Figure Draw(double x, double y);
    // A part as people draw it: a closed outline of lines and arcs that touch, with some dimensions.
    Figure DrawOutline(double x, double y);
    // Adds a relation of any kind between any shapes, and moves the figure to where it holds. False, and nothing is
    // changed, when no such relation is found.
    bool AddRelation(Figure& figure);
    // The same with another value in place of that of a relation.
    bool ChangeValue(Figure& figure, std::size_t relation);
    // Makes some shapes a rigid set as they lie; false when there are too few, or others hold them already.
    bool AddRigidSet(Figure& figure);
    // A relation with a value that the figure has, whatever else it has.
    bool PickDimension(const Figure& figure, Figure::Relation& dimension);

    // Whether a hand would draw such a figure, and a small change of a value changes the figure little.
    static bool IsTame(const Figure& figure);

    int Below(int n) { return std::uniform_int_distribution<int>(0, n - 1)(random); }
    double Real(double from, double to) { return std::uniform_real_distribution<double>(from, to)(random); }

    static constexpr double Size = 6;
    std::mt19937 random;

private:
    bool pickRelation(const Figure& figure, bool isDimension, Figure::Relation& relation);
    void addShape(Figure& figure, double x, double y);
    void addPolyline(Figure& figure, double x, double y);
    void addOutline(Figure& figure, double x, double y);
};
