// What the graph clustering works on: the points, lines and constraints of one component as numbered flat arrays.
//
// Objects that a rigid set holds together carry the number of its body. At most one body is held: the global frame with
// everything that is fixed.
#pragma once

#include "solver/core/DPKValues.h"

#include <vector>

struct DPKGCFigure {
    enum class Relation : unsigned char {
        PointsDistance,    // a and b points
        PointLineDistance, // a the point, b the line; signed
        LinesAngle,        // from the normal of a to that of b
    };
    struct Constraint {
        double value;
        int a;
        int b;
        Relation relation;
        bool isAuxiliary = false; // an angle that only serves other constraints

        int Other(int object) const { return object == a ? b : a; }
    };
    struct Membership {
        int object;
        int body;
    };

    std::vector<char> isLine;    // for each object
    std::vector<DPKPlace> drawn; // where each object lies now
    std::vector<Constraint> constraints;
    std::vector<Membership> memberships; // an object may be in several bodies: they hinge on it
    int bodyCount = 0;
    int heldBody = -1;
    // What isn't drawn: nothing hinges on it, and it doesn't count how far it goes.
    std::vector<int> auxiliary;
    // Where lines were drawn: they turn there when no point lies on them.
    struct Pivot {
        int line;
        Geo2DPoint point;
    };
    std::vector<Pivot> pivots;

    int ObjectCount() const { return static_cast<int>(isLine.size()); }
    int AddPoint(double x, double y);
    int AddLine(const Geo2DLine& line);
    void Add(Relation relation, int a, int b, double value) { constraints.push_back({value, a, b, relation}); }

    static void Transform(DPKPlace& value, bool isLine, const Geo2DMotion& motion) {
        if (isLine)
            Geo2DApplyToLine(&value.line, &motion);
        else
            Geo2DApplyToPoint(&value.point, &motion);
    }
    // By how much the values miss a constraint, with its sign.
    static double Residual(const Constraint& constraint, const DPKPlace& a, const DPKPlace& b);
};
