// Rigid sets and fixations: bodies that keep their shape, hinges between them, sets in sets.

#include "solver/api/tests/support/Sketch.h"

namespace {

// Checks that members of a rigid set keep their places relative to each other while the solver
// moves and turns them together. A typical test starts from a known shape, pulls on it with
// distances from fixed points, solves, and measures the shape again; others edit or remove objects
// between two solves, or look at what the set calls accept. The two helpers pass a single member
// as an array of one and hand back the solver's result code.
class RigidSets : public Sketch {
protected:
    int Add(DPKHandle set, DPKHandle member) { return DPKAddObjectsToRigidSet(context, set, 1, &member); }
    int Remove(DPKHandle set, DPKHandle member) { return DPKRemoveObjectsFromRigidSet(context, set, 1, &member); }
};

TEST_F(RigidSets, KeepsTheShapeOfMembersOfEveryKind) {
    const DPKHandle a = Point(1, 0), b = Point(3, 1), line = Line(0, 2, 1, 0.5), circle = Circle(4, 4, 1.5),
                    ellipse = Ellipse(6, 0, 1, 2, 2, 1);
    RigidSet({a, b, line, circle, ellipse});
    const DPKHandle anchor = FixedPoint(10, 10);
    DPKCreateDistance(context, 2, anchor, a);
    // The body must travel: a starts about 13.5 from the anchor and b about 11.4. Both distances
    // fit, as a and b are about 2.24 apart, between 3 - 2 and 3 + 2.
    DPKCreateDistance(context, 3, anchor, b);
    const auto shape = [&] {
        const double turn =
            std::atan2(Param(line, 3), Param(line, 2)) - std::atan2(Param(ellipse, 3), Param(ellipse, 2));
        // None of these values changes when the body shifts or turns as a whole. The angle goes in
        // as cosine and sine because a difference of atan2 results can jump by a full turn.
        return std::vector{Distance(a, b),       Distance(a, circle), Distance(b, circle), Distance(b, ellipse),
                           Distance(a, ellipse), Offset(a, line),     Offset(b, line),     Param(circle, 2),
                           Param(ellipse, 4),    Param(ellipse, 5),   std::cos(turn),      std::sin(turn)};
    };
    const auto before = shape();
    ExpectSolved();
    EXPECT_NEAR(Distance(anchor, a), 2, 2e-6);
    EXPECT_NEAR(Distance(anchor, b), 3, 2e-6);
    const auto after = shape();
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 5e-6) << i;
}

TEST_F(RigidSets, TwoBodiesTurnOnTheirHinge) {
    const DPKHandle hinge = Point(0, 0), a = Point(4, 0), b = Point(0, 3);
    RigidSet({hinge, a});
    RigidSet({hinge, b});
    // The points start 5 apart. With arms of 4 and 3, anything from 1 to 7 can be reached by
    // turning on the shared hinge, so both shapes can stay.
    DPKCreateDistance(context, 3.5, a, b);
    ExpectSolved();
    EXPECT_NEAR(Distance(hinge, a), 4, 5e-6);
    EXPECT_NEAR(Distance(hinge, b), 3, 5e-6);
    EXPECT_NEAR(Distance(a, b), 3.5, 2e-6);
}

TEST_F(RigidSets, BodyWithOneFixedMemberTurns) {
    const DPKHandle pivot = FixedPoint(1, 1), tip = Point(5, 1), target = FixedPoint(1, 8);
    RigidSet({pivot, tip});
    DPKCreateDistance(context, 4, tip, target);
    ExpectSolved();
    ExpectAt(pivot, 1, 1, 1e-9);
    EXPECT_NEAR(Distance(pivot, tip), 4, 5e-6);
    EXPECT_NEAR(Distance(target, tip), 4, 2e-6);
}

TEST_F(RigidSets, SetsInSets) {
    const DPKHandle a = Point(0, 0), b = Point(2, 0), c = Point(2, 2);
    const DPKHandle inner = RigidSet({a, b}), outer = RigidSet({inner, c});
    // The outer set holds the inner one already, so this would close a circle.
    EXPECT_EQ(Add(inner, outer), DPK_REFUSED);
    EXPECT_EQ(Add(inner, inner), DPK_REFUSED);
    EXPECT_EQ(Add(outer, inner), DPK_REFUSED) << "it belongs to a set already";
    const DPKHandle anchor = FixedPoint(5, 5);
    DPKCreateDistance(context, 1, anchor, c);
    DPKCreateDistance(context, 3, anchor, a);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 2, 5e-6);
    EXPECT_NEAR(Distance(b, c), 2, 5e-6);
    EXPECT_NEAR(Distance(a, c), std::sqrt(8.0), 5e-6);
    EXPECT_NEAR(Distance(anchor, a), 3, 2e-6);
}

TEST_F(RigidSets, MembersAreFreeAgainWhenTheyLeave) {
    const DPKHandle a = FixedPoint(0, 0), b = Point(2, 0);
    const DPKHandle set = RigidSet({a, b});
    // Contradicts the set, which holds the points 2 apart; the solve still succeeds because both
    // ends lie in one set and the distance is absorbed.
    const DPKHandle distance = DPKCreateDistance(context, 5, a, b);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 2, 1e-6) << "left to the set";
    EXPECT_EQ(DPKGetObjectState(context, distance) & DPK_STATE_ABSORBED, uint32_t{DPK_STATE_ABSORBED});

    EXPECT_EQ(Remove(set, distance), DPK_OK) << "no member: nothing happens";
    EXPECT_EQ(Remove(set, b), DPK_OK);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 5, 2e-6);
    ExpectAt(a, 0, 0, 1e-9);
}

TEST_F(RigidSets, EndOfAFixationLeavesTheObjectToItsSet) {
    const DPKHandle a = Point(0, 0), b = Point(2, 0), anchor = FixedPoint(0, 5);
    RigidSet({a, b});
    const DPKHandle fixation = DPKCreateFixation(context, a), twice = DPKCreateFixation(context, a);
    const DPKHandle distance = DPKCreateDistance(context, 5, anchor, a);
    ExpectSolved();
    DPKRemoveObject(context, twice);
    Edit(distance, 0, 4);
    // The other fixation still holds a, 5 from the fixed anchor, so a distance of 4 can't be met
    // and success isn't expected.
    Solve();
    ExpectAt(a, 0, 0, 1e-9);
    DPKRemoveObject(context, fixation);
    ExpectSolved();
    EXPECT_NEAR(Distance(anchor, a), 4, 2e-6);
    EXPECT_NEAR(Distance(a, b), 2, 5e-6);
}

TEST_F(RigidSets, EditedMemberGivesTheSetANewShape) {
    const DPKHandle a = Point(0, 0), b = Point(2, 0);
    RigidSet({a, b});
    const DPKHandle anchor = FixedPoint(0, 9), distance = DPKCreateDistance(context, 9, anchor, a);
    ExpectSolved();
    Edit(b, 0, 3);
    ExpectSolved();
    // Makes the set move after the edit: its members must then stay 3 apart, not the 2 they began
    // with.
    Edit(distance, 0, 5);
    ExpectSolved();
    EXPECT_NEAR(Distance(a, b), 3, 5e-6);
}

// Angles are measured to the line as it is now, be it fixed or in a set that turns.
TEST_F(RigidSets, AnglesHoldAfterAMemberWasTurnedByHand) {
    const DPKHandle fixed = Line(0, 0, 1, 0), free = Line(3, 1, 1, 0.4), member = Line(20, 0, 1, 0);
    DPKCreateFixation(context, fixed);
    DPKCreateAngle(context, 0.5, fixed, free);
    RigidSet({member, Point(20, 5)});
    DPKCreateAngleOX(context, 0.5, member);
    ExpectSolved();
    Edit(fixed, 3, 1); // its direction is (1, 1) then
    // Turns the member away from its solved angle of 0.5, so the next solve has to turn the whole
    // set back.
    Edit(member, 3, -1);
    ExpectSolved();
    const auto angleOf = [this](DPKHandle line) { return std::atan2(Param(line, 3), Param(line, 2)); };
    EXPECT_NEAR(angleOf(free), std::atan(1.0) + 0.5, 2e-6);
    EXPECT_NEAR(angleOf(member), 0.5, 2e-6);
}

// The radius that a constraint would give stays without effect, also on which side others touch.
TEST_F(RigidSets, CirclesTouchAMemberAsItIs) {
    const DPKHandle member = Circle(0, 0, 1), other = Circle(2.5, 0, 1);
    RigidSet({member, Line(0, 5, 1, 0)});
    DPKCreateRadius(context, 5, member);
    DPKCreateRadius(context, 1, other);
    DPKCreateTangency(context, member, other);
    ExpectSolved();
    // Touching from outside with radii 1 and 1 gives 2. Had the radius of 5 counted, the other
    // circle would have started inside, to touch with centres 4 apart.
    EXPECT_NEAR(Distance(member, other), 2, 2e-6);
}

TEST_F(RigidSets, ReferencesAreTheMembers) {
    const DPKHandle a = Point(0, 0), b = Point(2, 0), set = RigidSet({a});
    EXPECT_EQ(Add(set, b), DPK_OK);
    EXPECT_EQ(Add(set, b), DPK_OK) << "a second time changes nothing";
    EXPECT_EQ(DPKGetObjectRefCount(context, set), 2);
    EXPECT_EQ(DPKGetObjectRef(context, set, 1), b);
    EXPECT_EQ(DPKGetObjectRef(context, set, 2), 0u);
    const DPKHandle members[] = {Point(5, 5), DPKCreateFixation(context, a)};
    // One object that can't join, the fixation, gets the whole call refused, so the good point
    // beside it stays out too and the count remains 2.
    EXPECT_EQ(DPKAddObjectsToRigidSet(context, set, 2, members), DPK_REFUSED);
    EXPECT_EQ(DPKGetObjectRefCount(context, set), 2);
    EXPECT_EQ(Add(a, b), DPK_REFUSED) << "no set";
    ExpectSolved();
}

} // namespace
