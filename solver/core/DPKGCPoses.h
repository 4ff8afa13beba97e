// Moves rigid bodies until the constraints between them hold, by as little as possible.
//
// The unknowns are shifts and turns. Bodies whose directions are tied to each other share one turn, so angles need no
// equation; a single line shifts along its normal only. Newton's method on the distances themselves (not their squares)
// takes in each iteration the smallest step, measured by how far the points of the bodies travel. It starts where the
// bodies lie, so parts that already fit don't move, and others find the nearest figure.
#pragma once

#include "solver/core/DPKGCFigure.h"
#include "solver/core/DPKGCShortestStep.h"
#include "solver/foundation/DPKEPStepSolver.h"

#include <vector>

class DPKGCPoses {
public:
    enum Freedom : char { Held, AlongNormal, Free };

    struct Body {
        Geo2DMotion pose;  // from the body's frame into the common one
        Geo2DPoint centre; // what it turns about, in the common frame
        Freedom freedom;
        int turnGroup;         // bodies that turn together; -1 for one that doesn't turn
        double weight;         // how many points a shift moves
        double inertia;        // what a turn moves: squared distances from the centre
        Geo2DDirection normal; // for AlongNormal, in the body's frame
    };

    void Clear();
    int AddBody(const Body& body);
    // The objects are given in the frames of their bodies.
    void AddConstraint(DPKGCFigure::Relation relation, double value, int bodyA, const DPKPlace& a, int bodyB,
                       const DPKPlace& b);

    // True when every constraint holds to rounding.
    bool Solve();
    // Whether the constraints leave no freedom to the bodies that aren't held; good after Solve.
    bool IsDetermined() const { return rank_ == columnCount_; }
    const Geo2DMotion& Pose(int body) const { return bodies_[body].pose; }

private:
    struct Row {
        DPKGCFigure::Relation relation;
        double value;
        int bodies[2];
        DPKPlace ends[2];
    };

    void numberColumns();
    double linearise(bool withDerivatives);
    void findStep();
    void findSmallStep();
    void findLargeStep();
    void move();

    std::vector<Body> bodies_;
    std::vector<Row> rows_;
    std::vector<int> shiftColumn_, turnColumn_; // by body, by turn group; -1 for none
    std::vector<double> scale_;                 // by column
    int columnCount_ = 0;
    int rank_ = 0;

    // One row of the Jacobian touches at most six columns.
    struct Entry {
        int column;
        double value;
    };
    std::vector<Entry> entries_;
    std::vector<int> entryStart_;
    std::vector<double> residuals_, step_;

    DPKGCShortestStep shortestStep_; // of small groups
    // Of large groups
    DPKEPStepSolver stepSolver_;
    EPRows sparseRows_;
    std::vector<double> missing_;
};
