// Solves the components of a model whose curves depend on other geometry, one after the other.
//
// The application computes such a curve from control points, and the curve then hangs on them rigidly. So before a
// component with dependent curves is solved, the geometry they depend on takes its solved values and the application is
// asked where the curves now lie. In the solve the curves that hang on one group of components form one rigid body;
// where it goes, the group goes as well. A group that is tied to the frame of the drawing can't: its curves stay.
//
// What is joined to a curve in one of its points is solved with the points. How the curve runs there shows afterwards,
// so all is solved in rounds until nothing changes any more.
#pragma once

#include "solver/core/DPKCluster.h"

class DPKSBDependency final : public DPKStaticBuffer {
public:
    // Curves that hang on the same group of earlier components.
    struct Hanging {
        DPKCluster* body;       // holds their internal objects, and the frame when the group is tied to it
        std::vector<int> group; // by place in the order; empty when it is tied to the frame
    };
    struct Component {
        DPKCluster* cluster;
        std::vector<DPKIntDependency*> dependencies; // of the curves in it
        std::vector<int> sources;                    // the component of each, -1 for the frame
        std::vector<Hanging> hanging;
    };

    // In the order of solving. Their clusters are the sub-clusters of the block's cluster.
    explicit DPKSBDependency(std::vector<Component> components);

    // The components without dependent curves can be taken apart further; the result then takes their place.
    std::vector<DPKCluster*> PlainClusters() const;
    void ReplaceCluster(DPKCluster* old, DPKCluster* replacement);

    int Place(DPKCluster& cluster) override;
    int Move(DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects, const Geo2DMotion& motion) override;

private:
    bool areAllSolved() const;
    int placeOnce(DPKCluster& cluster);
    int moveOnce(const DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects, const Geo2DMotion& motion,
                 bool isFirst);
    int solve(std::size_t component);
    int followOwnSources(std::size_t component);
    bool moveOwnSources(std::size_t component);
    void outdateFollowers(std::size_t component);
    static bool isAnySourceIn(const Component& component, const std::vector<char>& marked);
    int refreshCurves(std::size_t component);
    static std::vector<DPKGeometryModel*> curvesOf(const Component& component);
    void drawCurves(std::size_t component);
    void carryGroups(std::size_t component);
    void writePlacements(DPKCluster& cluster) const;
    bool takeSolvedSource(const DPKIntDependency& dependency, int component);

    std::vector<Component> components_;
    std::vector<Geo2DMotion> placements_;             // from the frame of each component into the drawing
    std::vector<std::vector<std::size_t>> followers_; // of each component, those whose curves depend on it
    std::vector<char> isOutdated_;                    // where curves have to be drawn anew, since their sources moved
};
