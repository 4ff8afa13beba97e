// Handles, data, iteration and removal of objects.

#include "solver/api/DPKAuxilary.h"
#include "solver/api/tests/support/Sketch.h"

#include <algorithm>

namespace {

// Checks how objects are handled by the API: which handle a new one gets, which input is refused,
// how objects are walked through and what goes when one is removed. The helpers create objects
// through the general DPKCreateObject, and the tests then ask the library about them by handle.
// Handle 0 stands for no object: a refused creation returns it and a walk ends with it. Several
// tests expect handles by number, so the order in which they create things matters.
class Objects : public Sketch {
protected:
    // The default handle 0 leaves the choice to the library; another number asks for that very
    // handle. Sizes and pointers come from the same vectors, so an empty one is passed as a count
    // of 0.
    DPKHandle Create(int32_t kind, const std::vector<DPKHandle>& references, const std::vector<double>& reals = {},
                     const std::vector<int32_t>& integers = {}, DPKHandle handle = 0) {
        return DPKCreateObject(context, kind, handle, int32_t(reals.size()), reals.data(), int32_t(references.size()),
                               references.data(), int32_t(integers.size()), integers.data());
    }
    DPKHandle Segment(DPKHandle start, DPKHandle end) { return Create(DPK_SEGMENT, {start, end}, {}, {0}); }
    // Points first, then the segments that join them.
    std::vector<DPKHandle> Chain(int points) {
        // Points alternate between y = 0 and y = 1, so neighbouring segments never lie on one
        // line. Chain(3) gives (0,0), (1,1), (2,0) at indices 0 to 2, then the segments 0-1 and
        // 1-2 at 3 and 4. The tests below rely on these indices.
        std::vector<DPKHandle> parts;
        for (int i = 0; i < points; ++i) parts.push_back(Point(i, i % 2));
        for (int i = 0; i + 1 < points; ++i) parts.push_back(Segment(parts[i], parts[i + 1]));
        return parts;
    }
    // Type 0 is what the library answers for a handle that names nothing.
    bool Exists(DPKHandle object) { return DPKGetObjectType(context, object) != 0; }
};

TEST_F(Objects, LowestFreeHandleIsTaken) {
    std::vector<DPKHandle> points(2500);
    std::generate(points.begin(), points.end(), [this] { return Point(1, 2); });
    for (std::size_t i = 0; i < points.size(); ++i) ASSERT_EQ(points[i], i + 1);
    // Removed in another order than they are expected back, so that handing out the last freed or
    // the first freed handle would fail. Only when the gaps at 7, 40 and 2000 are filled does the
    // count go on to 2501.
    for (const DPKHandle removed : {40u, 7u, 2000u}) EXPECT_EQ(DPKRemoveObject(context, removed), DPK_OK);
    for (const DPKHandle expected : {7u, 40u, 2000u, 2501u}) EXPECT_EQ(Point(0, 0), expected);
}

TEST_F(Objects, ChosenHandlesAreKept) {
    EXPECT_EQ(Create(DPK_POINT, {}, {1, 2}, {}, 7), 7u);
    EXPECT_EQ(Point(0, 0), 1u);
    EXPECT_EQ(Create(DPK_POINT, {}, {1, 2}, {}, 5000), 5000u);
    EXPECT_EQ(Create(DPK_POINT, {}, {3, 4}, {}, 7), 0u) << "a used handle isn't overwritten";
    // Still 1 and not 3: the refused creation left the data of the first object under this handle
    // as it was.
    EXPECT_EQ(X(7), 1);
    EXPECT_EQ(Create(DPK_DISTANCE, {1, 1}, {1, 2}, {}, 9), 0u);
    EXPECT_EQ(Create(DPK_POINT, {}, {1, 2}, {}, 0xffffffffu), 0u) << "no table of that size";
    // Point 1 exists and 7 was chosen by hand, so the gap is 2 to 6. After that 7 is skipped, and
    // 8 comes long before 5001, though 5000 is the highest in use.
    for (DPKHandle next = 2; next < 7; ++next) EXPECT_EQ(Point(0, 0), next);
    EXPECT_EQ(Point(0, 0), 8u);
}

TEST_F(Objects, InvalidHandlesAndIndicesAreRefused) {
    // These take handles 1 to 3, so 99 names nothing in the loop below.
    const DPKHandle point = Point(1, 2), distance = DPKCreateDistance(context, 1, point, Point(0, 0));
    for (const DPKHandle invalid : {0u, 99u, 0xffffffffu}) {
        // A value no call here would write, so that the check further down shows that a failed
        // read leaves the caller's variable alone.
        double value = 17;
        EXPECT_EQ(DPKGetObjectType(context, invalid), 0);
        EXPECT_EQ(DPKGetObjectUserData(context, invalid), nullptr);
        EXPECT_EQ(DPKSetObjectUserData(context, invalid, this), DPK_INVALID_HANDLE);
        EXPECT_EQ(DPKGetObjectParamCount(context, invalid), -1);
        EXPECT_EQ(DPKGetObjectParamValue(context, invalid, 0, &value), DPK_INVALID_HANDLE);
        EXPECT_EQ(value, 17);
        EXPECT_EQ(DPKGetObjectRefCount(context, invalid), -1);
        EXPECT_EQ(DPKGetObjectRef(context, invalid, 0), 0u);
        EXPECT_EQ(DPKGetObjectIntCount(context, invalid), -1);
        EXPECT_EQ(DPKGetObjectInt(context, invalid, 0), -1);
        EXPECT_EQ(DPKGetObjectState(context, invalid), 0u);
        EXPECT_EQ(Edit(invalid, 0, 1), DPK_INVALID_HANDLE);
        EXPECT_EQ(DPKObjectModified(context, invalid), DPK_INVALID_HANDLE);
        EXPECT_EQ(DPKRemoveObject(context, invalid), DPK_INVALID_HANDLE);
        EXPECT_EQ(DPKCreateFixation(context, invalid), 0u);
        EXPECT_EQ(DPKCreateDistance(context, 1, point, invalid), 0u);
        EXPECT_EQ(DPKCreateRigidSet(context, 1, &invalid), 0u);
        EXPECT_EQ(DPKGetNextObject(context, DPK_ANY_OBJECT, 0, invalid), 0u);
    }
    double value = 17;
    // A point has parameters 0 and 1, so 2 is the first index past its end.
    EXPECT_EQ(DPKGetObjectParamValue(context, point, 2, &value), DPK_INVALID_INDEX);
    EXPECT_EQ(value, 17);
    EXPECT_EQ(Edit(point, 2, 1), DPK_INVALID_INDEX);
    // A rigid set may be empty. It has no parameters, so even index 0 is out of range, and the
    // answer speaks of the index since the handle is valid.
    EXPECT_EQ(Edit(RigidSet({}), 0, 1), DPK_INVALID_INDEX);
    // Handle and index are right here and only the value is bad, which gives a different code from
    // the two above.
    EXPECT_EQ(Edit(point, 0, std::nan("")), DPK_REFUSED);
    EXPECT_EQ(Point(std::nan(""), 0), 0u);
    // Counts are asked last, so they also show that none of the refused calls changed the objects:
    // the distance still refers to two points, and a point to nothing.
    EXPECT_EQ(DPKGetObjectRefCount(context, distance), 2);
    EXPECT_EQ(DPKGetObjectRefCount(context, point), 0);
}

TEST_F(Objects, DataMustFitTheKind) {
    // All three are valid, so each refusal below comes from the way they are combined or from the
    // data beside them.
    const DPKHandle a = Point(0, 0), b = Point(1, 0), line = Line(0, 0, 1, 0);
    EXPECT_EQ(Create(DPK_CONCENTRIC, {a, b, a, b}), 0u);
    EXPECT_EQ(Create(DPK_CURVE_DEPENDENCY, {a}, {1}), 0u);
    EXPECT_EQ(Create(DPK_POINT, {}, {1}), 0u);
    EXPECT_EQ(Create(DPK_SEGMENT, {a, line}, {}, {0}), 0u);
    EXPECT_EQ(Create(DPK_POLYLINE, {a, b}, {}, {0}), 0u);
    EXPECT_EQ(Create(DPK_POLYLINE, {a, b, line}, {}, {0}), 0u);
    // Made only now, as the polyline needs a segment that joins its points. It runs from a to b,
    // which is the order the polyline must name them in.
    const DPKHandle segment = Segment(a, b);
    EXPECT_NE(segment, 0u);
    EXPECT_EQ(Create(DPK_POLYLINE, {b, a, segment}, {}, {0}), 0u) << "the segment runs the other way";
    EXPECT_NE(Create(DPK_POLYLINE, {a, b, segment}, {}, {0}), 0u);
    const double frame[2] = {1, 0};
    EXPECT_EQ(DPKCreateCurve(context, frame, frame), 0u) << "nobody would answer for the curve";
    for (const int32_t kind : {0, 1, 2, 11, 0x1000000, 0x1000016, -5}) EXPECT_EQ(Create(kind, {}), 0u);
}

TEST_F(Objects, IterationByKindAndState) {
    const DPKHandle a = Point(0, 0), line = Line(0, 0, 1, 0), b = Point(3, 0);
    const DPKHandle distance = DPKCreateDistance(context, 5, a, b);
    // Walks with First and Next until handle 0 and checks each time that the count for the same
    // filter and mask agrees with the walk. A mask of 0 lets objects of every state through.
    const auto collect = [this](int32_t filter, uint32_t mask) {
        std::vector<DPKHandle> found;
        for (DPKHandle h = DPKGetFirstObject(context, filter, mask); h; h = DPKGetNextObject(context, filter, mask, h))
            found.push_back(h);
        EXPECT_EQ(DPKGetObjectCount(context, filter, mask), int32_t(found.size()));
        return found;
    };
    using Handles = std::vector<DPKHandle>;
    // Results come in the order of handles, which is the order of creation here, so the line
    // stands between the two points.
    EXPECT_EQ(collect(DPK_ANY_OBJECT, 0), (Handles{a, line, b, distance}));
    EXPECT_EQ(collect(DPK_ANY_GEOMETRY, 0), (Handles{a, line, b}));
    EXPECT_EQ(collect(DPK_ANY_CONSTRAINT, 0), (Handles{distance}));
    EXPECT_EQ(collect(DPK_POINT, 0), (Handles{a, b}));
    EXPECT_EQ(collect(DPK_FIXATION, 0), Handles());
    EXPECT_EQ(collect(12345, 0), Handles());
    // The object to go on from must itself pass the filter. The line is no point, so the walk
    // ends, although b comes after it.
    EXPECT_EQ(DPKGetNextObject(context, DPK_POINT, 0, line), 0u);
    ExpectSolved();
    // The points were drawn 3 apart and had to come to 5, so states are only worth asking for
    // after this solve. The line is tied to nothing and must not count as changed. Which of the
    // points moved is left open, hence only a check that some did.
    EXPECT_EQ(collect(DPK_ANY_CONSTRAINT, DPK_STATE_SATISFIED), (Handles{distance}));
    EXPECT_EQ(collect(DPK_LINE, DPK_STATE_CHANGED), Handles());
    EXPECT_FALSE(collect(DPK_POINT, DPK_STATE_CHANGED).empty());
}

TEST_F(Objects, RemovalTakesWhatCannotBeWithoutTheObject) {
    const std::vector<DPKHandle> chain = Chain(3);
    // Chain(3) holds three points and two segments, which makes the five references counted below.
    const DPKHandle polyline = Create(DPK_POLYLINE, chain, {}, {3});
    const DPKHandle apart = Point(9, 9), distance = DPKCreateDistance(context, 1, chain[1], apart);
    const DPKHandle set = RigidSet({chain[1], apart});
    ASSERT_NE(polyline, 0u);
    EXPECT_EQ(DPKGetObjectRefCount(context, polyline), 5);

    EXPECT_EQ(DPKRemoveObject(context, chain[1]), DPK_OK);
    EXPECT_TRUE(Exists(chain[0]) && Exists(chain[2]) && Exists(apart) && Exists(set));
    // chain[3] and chain[4] both end in the removed point, the polyline needs all its parts and
    // the distance needs both its ends. A rigid set can do with fewer members, so it stays and its
    // count falls from 2 to 1.
    EXPECT_FALSE(Exists(chain[1]) || Exists(chain[3]) || Exists(chain[4]) || Exists(polyline) || Exists(distance));
    EXPECT_EQ(DPKGetObjectRefCount(context, set), 1);
    ExpectSolved();

    EXPECT_EQ(DPKRemoveObject(context, set), DPK_OK);
    EXPECT_TRUE(Exists(apart));
    // A segment leaves its end points behind when it goes, unlike a polyline, as the next test
    // shows.
    const DPKHandle segment = Segment(chain[0], chain[2]);
    EXPECT_EQ(DPKRemoveObject(context, segment), DPK_OK);
    EXPECT_TRUE(Exists(chain[0]) && Exists(chain[2]));
}

TEST_F(Objects, PolylineTakesItsPartsAlong) {
    const std::vector<DPKHandle> chain = Chain(4);
    const DPKHandle polyline = Create(DPK_POLYLINE, chain, {}, {0});
    ExpectSolved();
    EXPECT_EQ(DPKRemoveObject(context, polyline), DPK_OK);
    // Four points, three segments and the polyline itself, all gone with one call.
    EXPECT_EQ(DPKGetObjectCount(context, DPK_ANY_OBJECT, 0), 0);
}

TEST_F(Objects, UserDataStartsEmptyForGeometryAndMarkedForConstraints) {
    const DPKHandle point = Point(0, 0), fixation = DPKCreateFixation(context, point);
    EXPECT_EQ(DPKGetObjectUserData(context, point), nullptr);
    // The mark is the number -1 cast to a pointer, so comparing with null doesn't tell whether a
    // constraint has been given user data.
    EXPECT_EQ(reinterpret_cast<std::intptr_t>(DPKGetObjectUserData(context, fixation)), -1);
    EXPECT_EQ(DPKSetObjectUserData(context, point, this), DPK_OK);
    EXPECT_EQ(DPKGetObjectUserData(context, point), this);
}

// What a program passes that didn't look whether its file was there.
TEST_F(Objects, NothingIsNoContextAndNoPlace) {
    const double place[] = {1, 2};
    // A real object, so in the calls below that name it, only the missing context can be the cause
    // of the refusal.
    const DPKHandle point = Point(1, 2);
    EXPECT_EQ(DPKCreatePoint(nullptr, place), 0u);
    EXPECT_EQ(DPKCreateObject(nullptr, DPK_POINT, 0, 2, place, 0, nullptr, 0, nullptr), 0u);
    EXPECT_EQ(DPKCreateDistance(nullptr, 1, 1, 2), 0u);
    EXPECT_EQ(DPKCreateCurveParabola(nullptr, 1, place, place, 0, 1), 0u);
    EXPECT_EQ(DPKCreateRigidSet(nullptr, 1, &point), 0u);
    EXPECT_EQ(DPKApplyChanges(nullptr), DPK_REFUSED);
    EXPECT_EQ(DPKMoveObjects(nullptr, 1, &point, 1, 1), DPK_REFUSED);
    // Calls that name one object answer a missing context with an invalid handle; those on the
    // whole context above answer that they refuse.
    EXPECT_EQ(DPKModifyObjectParamValue(nullptr, point, 0, 1), DPK_INVALID_HANDLE);
    EXPECT_EQ(DPKRemoveObject(nullptr, point), DPK_INVALID_HANDLE);
    EXPECT_EQ(DPKGetObjectCount(nullptr, DPK_ANY_OBJECT, 0), 0);
    EXPECT_EQ(DPKGetObjectType(nullptr, point), 0);
    EXPECT_EQ(DPKGetStatus(nullptr), 0u);
    EXPECT_EQ(DPKSaveContextToFile(nullptr, "none.dkx"), DPK_REFUSED);
    EXPECT_EQ(DPKGetContextBuffer(nullptr, nullptr), nullptr);
    // Removing nothing counts as done, so a caller may clean up without checking first.
    EXPECT_EQ(DPKRemoveContext(nullptr), DPK_OK);

    EXPECT_EQ(DPKCreatePoint(context, nullptr), 0u);
    EXPECT_EQ(DPKCreateLine(context, place, nullptr), 0u);
    EXPECT_EQ(DPKCreateCircle(context, nullptr, 1), 0u);
    EXPECT_EQ(DPKCreateEllipse(context, place, nullptr, 2, 1), 0u);
    EXPECT_EQ(DPKCreateCurveParabola(context, 1, place, nullptr, 0, 1), 0u);
    EXPECT_EQ(DPKGetObjectParamValue(context, point, 0, nullptr), DPK_REFUSED);
    EXPECT_EQ(DPKSaveContextToFile(context, nullptr), DPK_REFUSED);
    EXPECT_EQ(DPKLoadContextFromFile(nullptr, nullptr), nullptr);
    // The second argument may be null if there is a context; the buffer is still returned.
    EXPECT_NE(DPKGetContextBuffer(context, nullptr), nullptr);
    // Only the point from the start is there: no refused creation left a half-made object behind.
    EXPECT_EQ(DPKGetObjectCount(context, DPK_ANY_OBJECT, 0), 1);
}

TEST_F(Objects, VersionAndPrecision) {
    // Cleared first, so the numbers below can only come from the call. They have to be changed
    // here whenever the library's version changes.
    DPKVersion version{};
    DPKGetVersion(&version);
    EXPECT_EQ(version.major, 1);
    EXPECT_EQ(version.minor, 1);
    EXPECT_EQ(version.build, 270);
    EXPECT_EQ(DPKGetPrecision(context), 1e-6);
    EXPECT_EQ(DPKSetPrecision(context, 1e-8), DPK_OK);
    EXPECT_EQ(DPKGetPrecision(context), 1e-8);
}

} // namespace
