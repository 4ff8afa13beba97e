// Takes a model apart so that every curve that the application computes from other geometry is solved after that
// geometry: into components that no constraint joins, in an order that follows the dependencies (DPKSBDependency).
//
// The frame of the drawing joins nothing: what is only tied to it can be solved one after the other.
#pragma once

#include "solver/core/DPKIntDecomposer.h"
#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKSBDependency.h"
#include "solver/foundation/DPKGroups.h"

#include <map>
#include <unordered_map>

class DPKIntDependencyAnalyzer final : public DPKIntDecomposer {
public:
    explicit DPKIntDependencyAnalyzer(DPKCluster* model) : DPKIntDecomposer(model) {}

    // DPKFailed when no curve depends on anything: the model stays in one piece. DPKRejected when a curve depends on
    // itself, be it by way of constraints or of other curves.
    int Run() override;

private:
    struct Component {
        std::vector<DPKIntDependency*> dependencies; // of the curves in it
        std::vector<int> sources;                    // their components, -1 for the frame
        std::vector<int> successors;
        DPKCluster* cluster;
        bool touchesFrame = false;
    };

    void findComponents();
    void join(const DPKIntGenericConstraint& constraint, std::span<DPKIntGeoObject* const> ends);
    int numberOf(const DPKIntObject* object);
    int componentOf(const DPKIntObject* object) const; // -1 for the frame and what lies in it
    bool findSources();
    bool findOrder();
    void findFrameTies();
    DPKSBDependency::Component arrange(int component);
    std::map<int, DPKCluster*> hangCurves(int number);
    void fillClusters();
    DPKCluster* frame() const { return input_->Context()->GetFrameCluster(); }

    DPKGroups joined_;
    std::unordered_map<const DPKIntObject*, int> numbers_; // members of the model and unknowns
    std::unordered_map<int, int> componentOfSet_;
    std::vector<Component> components_;
    std::vector<int> order_;
    std::vector<int> placeInOrder_; // of each component
    // Components that are held together, by the frame or by curves that hang on them. The frame's own number is behind
    // those of the components.
    DPKGroups groups_;
    int frameNumber_ = 0;
    std::unordered_map<const DPKIntObject*, DPKCluster*> hangs_; // internal objects of curves: the body that holds them
};
