// The numeric problem of one cluster.
//
// Its unknowns are the points and lines that its constraints speak of, the variables without a known value, and the
// motion of every sub-cluster that holds such a point or line: it takes part as a rigid body. One sub-cluster stays
// where it is, the one that holds the frame of the drawing or else the one that most constraints end in. So the
// problem is solved in the coordinates of the drawing, and what no constraint asks to move doesn't.
#pragma once

#include "solver/core/DPKCluster.h"

class DPKClusterProblem {
public:
    // `moved`: objects that take part although no constraint may speak of them.
    explicit DPKClusterProblem(DPKCluster& cluster, std::span<DPKIntGeoObject* const> moved = {});
    ~DPKClusterProblem();
    DPKClusterProblem(const DPKClusterProblem&) = delete;
    DPKClusterProblem& operator=(const DPKClusterProblem&) = delete;

    // A DPKResult. The solution is the best that was found.
    int Solve();
    // Among all solutions the one that has the objects nearest to `targets`.
    int SolveNearTo(std::span<const DPKValues> targets);

    // Writes the solution to the records of the cluster's members and to the variables.
    void TakeSolution();
    const std::vector<DPKIntVariable*>& Variables() const { return variables_; }

private:
    // An object inside a sub-cluster.
    struct Nested {
        DPKIntGeoObject* object;
        int body;
    };

    void gather(DPKIntGeoObject* object);
    void gather(DPKIntVariable* variable);
    void chooseAnchor();
    void declare();

    DPKCluster& cluster_;
    std::vector<DPKIntGeoObject*> moved_;
    std::vector<DPKIntGenericConstraint*> constraints_;
    std::vector<DPKIntGeoObject*> members_;
    std::vector<Nested> nested_;
    std::vector<DPKIntVariable*> variables_;
    std::vector<int> bodyUses_; // for each sub-cluster, how many of its objects take part
    int anchor_ = -1;
    std::unique_ptr<DPKNumericProblem> problem_;
};
