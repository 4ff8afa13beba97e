#pragma once

#include "solver/api/DPKExtGeoObject.h"
#include "solver/core/DPKIntLine.h"
#include "solver/foundation/DPKInPlace.h"

class DPKExtPoint;

// The part of a line between two points. References: start, end. Integer: 0 when the carrying line's normal is the
// direction from start to end turned a quarter turn counter-clockwise, else it is turned clockwise.
//
// Constraints work on the carrying line. By itself nothing ties that to the end points; a polyline does so for its
// segments. Those that nothing else speaks of aren't solved: they follow their ends.
class DPKExtSegment final : public DPKExtGeoObject {
public:
    DPKExtSegment(DPKExtContext& context, const DPKObjectData& data);

    DPKExtPoint& GetEndPoint(int index) const;
    // Whether it only joins two points of a polyline.
    bool IsFree() const;

    int Translate() override;
    void ReleaseInternal() override;
    // The points report their changes themselves; the segment only notes which way its line runs now.
    bool UpdateFromSolution(double linearTolerance, double angularTolerance) override;
    int GetRefCount() const override { return 2; }
    DPKHandle GetRef(int index) const override { return index == 0 || index == 1 ? ends_[index] : 0; }
    int GetIntCount() const override { return 1; }
    int32_t GetInt(int index) const override { return index == 0 ? orientation_ : -1; }
    void MoveBy(double dx, double dy) override;
    void RotateAbout(double x, double y, double angle) override;
    DPKIntLine* GetIntLine() const override { return line_.get(); }
    // Where the end points put the carrying line.
    Geo2DLine GetLinePlace() const;
    // Puts the line of a polyline's segment where its end points are now; true when it wasn't there.
    bool FollowEnds();

private:
    Geo2DPoint solvedEnd(int index) const;
    Geo2DLine lineThrough(const Geo2DPoint& start, const Geo2DPoint& end) const;

    DPKHandle ends_[2];
    int32_t orientation_;
    DPKInPlace<DPKIntLine> line_;
};
