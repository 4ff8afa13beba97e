#pragma once

#include "solver/api/DPKExtGeoObject.h"

#include <memory>
#include <vector>

class DPKExtPoint;
class DPKExtSegment;
class DPKIntPointLineDistance;

// A chain of points joined by segments, which are objects of their own. References: the points in order, then the
// segments in order. Integer: any, for the application.
//
// The polyline keeps both ends of each segment on the segment's line. It removes its parts when it is removed itself;
// when a part is removed from outside, the polyline goes and the other parts stay.
class DPKExtPolyline final : public DPKExtGeoObject {
public:
    // An odd number of references: points first, then the segments that join them.
    DPKExtPolyline(DPKExtContext& context, const DPKObjectData& data);
    ~DPKExtPolyline() override;
    // Whether such references make a chain.
    static bool IsChain(const DPKExtContext& context, std::span<const DPKHandle> references);

    int GetPointCount() const { return static_cast<int>(points_.size()); }
    DPKExtPoint& GetPoint(int index) const;
    DPKExtSegment& GetSegment(int index) const;
    // Free segments and what ties them to their ends stay out of the model for now; or all come back.
    void LeaveFreeSegments(bool left) const;
    // Puts a new point at a place of the chain, with the segments that join it. Answers its handle, 0 for an index
    // above the point count.
    DPKHandle InsertPoint(int index, double x, double y, void* userData);
    // Joins the neighbours instead. DPK_INVALID_INDEX, or DPK_REFUSED when only two points are left.
    int RemovePoint(int index);

    int Translate() override;
    void ReleaseInternal() override;
    bool UpdateFromSolution(double linearTolerance, double angularTolerance) override;
    int GetRefCount() const override { return static_cast<int>(points_.size() + segments_.size()); }
    DPKHandle GetRef(int index) const override;
    int GetIntCount() const override { return 1; }
    int32_t GetInt(int index) const override { return index == 0 ? data_ : -1; }
    void MoveBy(double dx, double dy) override;
    void RotateAbout(double x, double y, double angle) override;
    // The segments' lines, then the points.
    int GetIntObjectCount() const override { return GetRefCount(); }
    DPKIntGeoObject* GetIntObject(int index, bool resolve) const override;
    DPKValues GetIntPlace(int index) const override;

private:
    using Incidences = std::array<std::unique_ptr<DPKIntPointLineDistance>, 2>;

    Incidences holdEnds(int segment);
    void releaseEnds(const Incidences& ends);
    void joinPoints(int segment);
    void removeSegment(int segment);

    std::vector<DPKHandle> points_;
    std::vector<DPKHandle> segments_;
    std::vector<Incidences> ends_; // of each segment on its line
    int32_t data_;
};
