// A solving block: places the members of one cluster by other means than the general numerical solve. It may keep
// whatever doesn't change between solves, and belongs to its cluster.
//
// It reads constraint values, the members' own values (as drawn, which decide sides) and, inside a sub-cluster, the
// places from DPKCluster::GetObjectValues of that sub-cluster. It writes where each member lies in the cluster's own
// frame to DPKCluster::GeoObjectValues and SubclusterValues.
#pragma once

#include <span>

class DPKCluster;
class DPKIntGeoObject;
class DPKIntObject;
struct Geo2DMotion;

class DPKStaticBuffer {
public:
    virtual ~DPKStaticBuffer() = default;

    // DPKDone when every constraint of the cluster holds; DPKFailed, DPKNotSolved, DPKNoRealSolution, or DPKStopped:
    // solve numerically instead.
    virtual int Place(DPKCluster& cluster) = 0;
    // The geometry as drawn is the solution.
    virtual int Prepare(DPKCluster& cluster);
    // As DPKCluster::MoveObjects; DPKStopped: do it numerically instead.
    virtual int Move(DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects, const Geo2DMotion& motion);
    // A constraint or a member of the cluster has a new value. Place follows sooner or later.
    virtual void Changed(DPKCluster& cluster, DPKIntObject& object);
};
