/*
 * Manages a chain in which segment i joins points i and i + 1, and ends_[i] holds the two
 * constraints that keep those points on the segment's line. The three lists stay parallel: there
 * is one segment fewer than points, and one entry of ends_ for each segment. Inserting or removing
 * a point takes out the segments it breaks, changes the points, then joins the new neighbours. The
 * polyline attaches itself to its parts as a dependent, and detaches before it removes one.
 */
#include "solver/api/DPKExtPolyline.h"

#include "solver/api/DPKExtPoint.h"
#include "solver/api/DPKExtSegment.h"
#include "solver/core/DPKIntPointLineDistance.h"

DPKExtPolyline::DPKExtPolyline(DPKExtContext& context, const DPKObjectData& data)
    : DPKExtGeoObject(context, DPK_POLYLINE, nullptr), data_(data.integers[0]) {
    // Of 5 references, 5 / 2 + 1 = 3 are points and the remaining 2 are segments.
    const std::size_t points = data.references.size() / 2 + 1;
    points_.assign(data.references.begin(), data.references.begin() + points);
    segments_.assign(data.references.begin() + points, data.references.end());
}

DPKExtPolyline::~DPKExtPolyline() = default;

bool DPKExtPolyline::IsChain(const DPKExtContext& context, std::span<const DPKHandle> references) {
    // n points need n - 1 segments, 2n - 1 references in all, so an even number, 0 included, can't
    // be a chain.
    if (references.size() % 2 == 0) return false;
    const std::size_t points = references.size() / 2 + 1;
    for (std::size_t i = 0; i < points; ++i)
        if (context.GetObjectKind(references[i]) != DPK_POINT) return false;
    for (std::size_t i = 0; i + 1 < points; ++i) {
        const DPKHandle segment = references[points + i];
        // The direction counts: a segment that runs from point i + 1 to point i is turned down.
        if (context.GetObjectKind(segment) != DPK_SEGMENT || context.GetObject(segment)->GetRef(0) != references[i] ||
            context.GetObject(segment)->GetRef(1) != references[i + 1])
            return false;
    }
    return true;
}

DPKExtPoint& DPKExtPolyline::GetPoint(int index) const {
    return static_cast<DPKExtPoint&>(*context_.GetObject(points_[index]));
}

DPKExtSegment& DPKExtPolyline::GetSegment(int index) const {
    return static_cast<DPKExtSegment&>(*context_.GetObject(segments_[index]));
}

DPKHandle DPKExtPolyline::GetRef(int index) const {
    const int points = GetPointCount();
    if (index < 0 || index >= GetRefCount()) return 0;
    return index < points ? points_[index] : segments_[index - points];
}

int DPKExtPolyline::Translate() {
    for (const DPKHandle point : points_) context_.GetGeoObject(point)->AttachDependent(*this);
    for (int i = 0; i < static_cast<int>(segments_.size()); ++i) {
        GetSegment(i).AttachDependent(*this);
        ends_.push_back(holdEnds(i));
    }
    return DPKDone;
}

void DPKExtPolyline::ReleaseInternal() {
    // The constraints refer to the points and the segments' lines, so they leave the model before
    // the polyline lets go of its parts.
    for (const Incidences& ends : ends_) releaseEnds(ends);
    for (const DPKHandle segment : segments_) context_.GetGeoObject(segment)->DetachDependent(*this);
    for (const DPKHandle point : points_) context_.GetGeoObject(point)->DetachDependent(*this);
}

bool DPKExtPolyline::UpdateFromSolution(double linearTolerance, double angularTolerance) {
    bool changed = false;
    for (int i = 0; i < GetPointCount(); ++i)
        changed |= GetPoint(i).UpdateFromSolution(linearTolerance, angularTolerance);
    return changed;
}

// Only the points are moved, here and in RotateAbout, because the segments refer to these same
// points.
void DPKExtPolyline::MoveBy(double dx, double dy) {
    for (int i = 0; i < GetPointCount(); ++i) GetPoint(i).MoveBy(dx, dy);
}

void DPKExtPolyline::RotateAbout(double x, double y, double angle) {
    for (int i = 0; i < GetPointCount(); ++i) GetPoint(i).RotateAbout(x, y, angle);
}

DPKIntGeoObject* DPKExtPolyline::GetIntObject(int index, bool resolve) const {
    const int segments = static_cast<int>(segments_.size());
    if (index < 0 || index >= GetIntObjectCount()) return nullptr;
    // With 3 points and 2 segments, indices 0 and 1 are lines and 2 to 4 are points. GetIntPlace
    // must keep the same order, as a rigid set pairs the two by index.
    return index < segments ? GetSegment(index).GetIntLine() : GetPoint(index - segments).GetIntObject(0, resolve);
}

DPKValues DPKExtPolyline::GetIntPlace(int index) const {
    const int segments = static_cast<int>(segments_.size());
    if (index < segments) return GetSegment(index).GetLinePlace();
    return GetPoint(index - segments).GetIntPlace(0);
}

void DPKExtPolyline::LeaveFreeSegments(bool left) const {
    for (int i = 0; i < static_cast<int>(segments_.size()); ++i) {
        const DPKExtSegment& segment = GetSegment(i);
        // Only leaving is selective. On the way back every segment is restored, so one that
        // stopped being free in the meantime isn't left out.
        if (left && !segment.IsFree()) continue;
        segment.GetIntLine()->SetStateFlags(left);
        for (const auto& end : ends_[i]) end->SetStateFlags(left);
    }
}

// --- changing the chain ----------------------------------------------------------------------------------------------

DPKExtPolyline::Incidences DPKExtPolyline::holdEnds(int segment) {
    DPKExtSegment& joined = GetSegment(segment);
    Incidences ends;
    for (int i = 0; i < 2; ++i) {
        // A distance of 0 puts the end on the line. The segment must already be in segments_ and
        // have its internal line.
        ends[i] =
            std::make_unique<DPKIntPointLineDistance>(joined.GetEndPoint(i).GetIntPoint(), joined.GetIntLine(), 0.0);
        context_.AddIntConstraint(ends[i].get());
    }
    return ends;
}

void DPKExtPolyline::releaseEnds(const Incidences& ends) {
    for (const auto& end : ends) {
        // Takes the constraints out of the model but doesn't destroy them; that happens when their
        // entry in ends_ goes.
        context_.RemoveIntConstraint(end.get());
        end->Unlink();
    }
}

// A new segment between two neighbours that have none.
void DPKExtPolyline::joinPoints(int segment) {
    // Both neighbours must already stand next to each other in points_.
    const DPKHandle ends[] = {points_[segment], points_[segment + 1]};
    const int32_t orientation[] = {0};
    const DPKHandle handle = context_.AddHandle(
        std::make_unique<DPKExtSegment>(context_, DPKObjectData{DPK_SEGMENT, {}, ends, orientation}));
    // holdEnds finds the segment by its index, so the handle has to be in the list before the
    // constraints are built.
    segments_.insert(segments_.begin() + segment, handle);
    context_.GetGeoObject(handle)->AttachDependent(*this);
    ends_.insert(ends_.begin() + segment, holdEnds(segment));
}

// Lets go of the segment before it is removed, so that it doesn't take the polyline with it.
void DPKExtPolyline::removeSegment(int segment) {
    // Kept as a copy, because the list entry is erased before the object itself is removed.
    const DPKHandle handle = segments_[segment];
    releaseEnds(ends_[segment]);
    ends_.erase(ends_.begin() + segment);
    segments_.erase(segments_.begin() + segment);
    context_.GetGeoObject(handle)->DetachDependent(*this);
    context_.RemoveObject(handle);
}

DPKHandle DPKExtPolyline::InsertPoint(int index, double x, double y, void* userData) {
    const int count = GetPointCount();
    if (index < 0 || index > count) return 0;
    const double place[] = {x, y};
    const DPKHandle handle =
        context_.AddHandle(std::make_unique<DPKExtPoint>(context_, DPKObjectData{DPK_POINT, place, {}, {}}));
    context_.GetObject(handle)->SetUserData(userData);
    context_.GetGeoObject(handle)->AttachDependent(*this);

    // Inside the chain, the segment that spans the gap has to go; at index 0 or count the chain
    // only grows at that end.
    if (index > 0 && index < count) removeSegment(index - 1);
    points_.insert(points_.begin() + index, handle);
    // The lower segment goes in first. Inserting at 1 into A, B leaves no segments; A to N fills
    // place 0, and only then is place 1 valid for N to B.
    if (index > 0) joinPoints(index - 1);
    if (index < count) joinPoints(index);
    return handle;
}

int DPKExtPolyline::RemovePoint(int index) {
    const int count = GetPointCount();
    if (index < 0 || index >= count) return DPK_INVALID_INDEX;
    if (count <= 2) return DPK_REFUSED;
    // The later segment goes first, so that erasing it doesn't shift the index of the earlier one.
    // Both go before the point that they refer to.
    if (index < count - 1) removeSegment(index);
    if (index > 0) removeSegment(index - 1);
    const DPKHandle handle = points_[index];
    points_.erase(points_.begin() + index);
    context_.GetGeoObject(handle)->DetachDependent(*this);
    context_.RemoveObject(handle);
    // Removing B from A, B, C joins A to C as segment 0. An end point leaves no gap to close.
    if (index > 0 && index < count - 1) joinPoints(index - 1);
    return DPK_OK;
}
