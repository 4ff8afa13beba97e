#pragma once

#include "solver/api/DPKExtGeoObject.h"

#include <array>
#include <memory>
#include <vector>

class DPKClusterTree;

// Geometry that moves as one body. Sets can hold other sets.
//
// A set has a frame of its own, two lines and a point, which always moves with it. For each decomposition it makes one
// cluster that keeps its members in this frame. An object that another set holds already, a hinge or a fixed point, is
// tied to the frame by constraints instead.
class DPKExtRigidSet final : public DPKExtGeoObject {
public:
    DPKExtRigidSet(DPKExtContext& context, const DPKObjectData& data);
    ~DPKExtRigidSet() override;

    int Translate() override;
    void ReleaseInternal() override;
    bool UpdateFromSolution(double, double) override { return false; }
    int GetRefCount() const override { return static_cast<int>(members_.size()); }
    DPKHandle GetRef(int index) const override;
    void MoveBy(double dx, double dy) override;
    void RotateAbout(double x, double y, double angle) override;

    bool HasMember(DPKHandle handle) const;
    void AddMember(DPKExtGeoObject& object);
    // False when the object is no member.
    bool RemoveMember(DPKExtGeoObject& object);
    // True for the set itself and for every set that lies in it, at any depth.
    bool Contains(const DPKExtRigidSet& set) const;
    // Everything in the set and its nested sets that is no set itself.
    std::vector<DPKExtGeoObject*> CollectMembers() const;

    // The cluster that keeps the set's shape as its members' parameters give it. The sizes of its members are known
    // from then on.
    DPKCluster* BuildCluster(DPKClusterTree& tree);
    // The decomposition is about to be dropped.
    void ForgetCluster();

    // Whether the members moved as one body in the last solve.
    bool CheckRigidity(double linearTolerance, double angularTolerance) const;

    DPKIntLine* GetFrameLineX() const { return frameLineX_.get(); }
    DPKIntLine* GetFrameLineY() const { return frameLineY_.get(); }
    DPKIntPoint* GetFramePoint() const { return framePoint_.get(); }
    DPKCluster* GetCluster() const { return cluster_; }

private:
    std::array<DPKIntGeoObject*, 3> frame() const;
    Geo2DPoint chooseOrigin() const;
    void hold(DPKExtGeoObject& member, int index);
    void tie(const DPKExtGeoObject& member, int index);

    std::vector<DPKHandle> members_;
    std::unique_ptr<DPKIntLine> frameLineX_;
    std::unique_ptr<DPKIntLine> frameLineY_;
    std::unique_ptr<DPKIntPoint> framePoint_;
    DPKCluster* cluster_ = nullptr;
};
