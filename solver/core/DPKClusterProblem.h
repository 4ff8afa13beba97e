// The numeric problem of one cluster.
//
// Its unknowns are the points and lines that its constraints speak of, the variables without a known value, and the
// motion of every sub-cluster that holds such a point or line: it takes part as a rigid body. The one that holds the
// frame of the drawing stays where it is, and where nothing ties a group to it, the body that most constraints of the
// group end in. So the problem is solved in the coordinates of the drawing, and what needn't move doesn't.
#pragma once

#include "solver/core/DPKCluster.h"

class DPKClusterSurroundings;

class DPKClusterProblem {
public:
    explicit DPKClusterProblem(DPKCluster& cluster);
    // For a drag. The objects take part although no constraint may speak of them.
    DPKClusterProblem(DPKCluster& cluster, std::span<DPKIntGeoObject* const> moved,
                      const DPKClusterSurroundings& around);
    ~DPKClusterProblem();
    DPKClusterProblem(const DPKClusterProblem&) = delete;
    DPKClusterProblem& operator=(const DPKClusterProblem&) = delete;

    // A DPKResult. The solution is the best that was found.
    int Solve();
    int SolveBriefly(); // gives up soon

    // --- a problem that is kept from one step of a drag to the next ---
    // Others are solved with the same objects in between: these forget the problem, and come back to it.
    void Detach();
    void Attach();
    // Begins where the drawing is now.
    void Restart();
    // Among all solutions the one that has the objects nearest to `targets`.
    int SolveNearTo(std::span<const DPKValues> targets);
    // Not solved unless they get there without moving others much farther.
    int Reach(std::span<const DPKValues> targets);
    bool AreTargetsMet() const { return problem_->AreTargetsMet(); }
    // The solution was taken: the drag goes on from there.
    void NoteStep() { problem_->NoteStep(); }

    // Writes the solution to the records of the cluster's members and to the variables. Members that take no part are
    // where they are drawn.
    void TakeSolution();
    // The same, when the records of those have been written.
    void TakeOwnSolution();
    const std::vector<DPKIntVariable*>& Variables() const { return variables_; }
    // Points and lines of the cluster itself, and the numbers of the sub-clusters, that may move.
    const std::vector<DPKIntGeoObject*>& MovingMembers() const { return movingMembers_; }
    const std::vector<int>& Bodies() const { return bodies_; }

private:
    // An object inside a sub-cluster.
    struct Nested {
        DPKIntGeoObject* object;
        int body;
    };

    void gather(DPKIntGeoObject* object);
    void gather(DPKIntVariable* variable);
    void gatherArcs();
    void gatherOutermost();
    void chooseAnchors();
    void declare(const DPKClusterSurroundings* around); // null when all may move
    void letPointsRest();
    void beginAtHome();
    void letGo();
    void setTargets(std::span<const DPKValues> targets);

    DPKCluster& cluster_;
    std::vector<DPKIntGeoObject*> moved_;
    std::vector<DPKIntGenericConstraint*> constraints_;
    std::vector<DPKIntGeoObject*> members_, movingMembers_;
    std::vector<Nested> nested_;
    std::vector<DPKIntVariable*> variables_;
    std::vector<int> bodyUses_;  // for each sub-cluster, how many of its objects take part
    std::vector<char> isAnchor_; // for each sub-cluster
    std::vector<int> bodies_;    // sub-clusters that may move
    std::unique_ptr<DPKNumericProblem> problem_;
    std::vector<int> indices_; // while detached: of members, nested objects, sub-clusters and variables
    bool isDetached_ = false;
};
