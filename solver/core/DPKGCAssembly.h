// Solves a figure of points, lines, distances and angles by taking it apart into rigid parts.
//
// Built once for a figure: hinges are cut, surplus constraints set aside, and the remaining ones entered one by one
// into the flow network, which tells when a set of bodies has become rigid. Each such merge is a step that places the
// smaller bodies in the frame of the largest: a point or line by a closed form, others by a small Newton iteration.
//
// Solving replays these steps with the present values. That takes a fraction of a microsecond a step, so an edited
// value needs no bookkeeping of what depends on it. Then the parts are laid onto the drawing by best fit, the
// constraints that are left between them are solved with the least motion, and hinged parts are hung up on each other.
//
// Which of two mirror solutions is meant is read off the drawing each time. Where values admit no figure, the result
// comes as near as it can.
#pragma once

#include "solver/core/DPKGCDirections.h"
#include "solver/core/DPKGCFigure.h"
#include "solver/core/DPKGCFit.h"
#include "solver/core/DPKGCPointsOnLine.h"
#include "solver/core/DPKGCPoses.h"

#include <array>
#include <memory>
#include <span>

class DPKGCAssembly {
public:
    struct Options {
        bool cutHinges = true;   // otherwise every object belongs to one part
        bool closedForms = true; // otherwise every merge is solved by iteration
        bool findParts = true;   // otherwise everything is solved at once, surplus constraints included
    };
    // The tolerance is the deviation that counts as none.
    DPKGCAssembly(DPKGCFigure figure, double tolerance, Options options);
    ~DPKGCAssembly();

    // Whether it took more than counting to see that no constraint is surplus, or some may be.
    bool MaySurplusHide() const { return maySurplusHide_; }
    bool IsSurplus(int constraint) const { return surplus_[constraint]; }
    // The rigid part that an object belongs to, by the number of one of its objects.
    int PartOf(int object) const { return top(object); }

    enum Result { Solved, Impossible, NotConverged };
    // As the figure was drawn, with the values it had: most of that was done while it was taken apart.
    Result SolveAsBuilt();
    // New values for the next solve. `drawn` has one entry for each object of the figure given.
    void SetValue(int constraint, double value) { figure_.constraints[constraint].value = value; }
    Result Solve(std::span<const DPKPlace> drawn);

    // After a solve: where an object lies now.
    DPKPlace Place(int object) const;
    std::vector<DPKPlace> Places() const;
    // The motion that carries a rigid body from where it was drawn to where it lies now.
    Geo2DMotion BodyMotion(int body) const;

private:
    friend class DPKGCDragging;

    // How a merge places what it adds in the frame of the base.
    enum class Form : char {
        PointAtDistance, // of a point, in the direction drawn
        PointOnLine,     // nearest to where it was drawn
        PointPP,
        PointPL,
        PointLL,
        LinePP,
        LineDirected, // its direction is tied to that of the base
        ShiftPP,      // a part whose direction is tied to that of the base; P and L as for the shift
        ShiftPL,
        ShiftLL,
        Poses, // everything else
    };
    struct Step {
        Form form;
        int base;
        int moved;          // for Poses the number in poseSteps_
        int constraints[2]; // in the order of the form's letters
        int link = -1;      // of the directions: the turn that LinePP finds out
    };
    struct Moved {
        int body;
        int turnGroup; // bodies of one group have tied directions; -1 when tied to the base, or for a point
        int link;      // of the group's first body to the base
    };
    struct Tie {
        int constraint;
        int bodies[2]; // of its ends: -1 the base or the held body, else the position among the moved ones
    };
    // Bodies that are solved together.
    struct Group {
        std::vector<Moved> bodies;
        std::vector<Tie> ties;
    };
    enum class Placement { Done, Open, Impossible, NotConverged };
    // Everything that constraints and directions connect, but not hinges.
    struct Component {
        std::vector<int> bodies;
        std::vector<int> joints;
        int points = 0;
        bool hasLines = false;
    };
    struct Joint {
        int objects[2]; // copies of one point
    };

    // building
    void build();
    void enter(int constraint);
    bool merge(const std::vector<int>& bodies);
    int freedomBetween(const std::vector<int>& bodies) const;
    void grow();
    void sweep();
    int chooseBase(const std::vector<int>& bodies) const;
    Step chooseStep(const std::vector<int>& bodies, int base, const std::vector<int>& inner);
    Step posesStep(const std::vector<int>& bodies, int base, const std::vector<int>& inner);
    void groupBodies(Group& group, int base);
    void collectRest();
    DPKGroups connect(const std::vector<int>& ties, int without) const;
    void collectGroups(const std::vector<int>& ties);
    void collectComponents(const std::vector<int>& ties);
    void notePoints();

    // What moves as one: a part, a rigid set, or an object that belongs to none of them.
    struct Frame {
        Geo2DMotion motion; // into the frame above, or into the drawing
        double angle;       // of its heading, in the frame itself
        DPKGCFit fit;
    };

    // solving
    void begin(std::span<const DPKPlace> drawn);
    void measureLines();
    Geo2DPoint middleOf(int line) const { return pointsOnLines_[line].Middle(drawn_[line].line); }
    double weightOf(int object) const { return isAuxiliary_[object] ? 1e-6 : 1; }
    double spreadOf(int line) const; // the squared distances of its points from there
    Placement place(Step& step);
    Placement placePoint(const Step& step);
    Placement placeLine(Step& step);
    Placement placeShift(const Step& step);
    Placement placeGroup(Group& group, int base);
    bool startGroup(const Group& group, int base, double extraTurn);
    void tieDirections(Step& step);
    void tie(int base, int body, int& link);
    void settle(Step& step, Placement placement);
    void absorb(int base, int body);
    void layOut();
    void layOutGroup(Group& group);
    void hangUp();
    void moveComponent(int component, const Geo2DMotion& motion);

    DPKGCFigure::Constraint& constraint(int number) { return figure_.constraints[number]; }
    // Where an object lies in the frame of a body that holds it.
    DPKPlace at(int object, int frame) const;
    DPKPlace inOwnFrame(int object, int body) const { return size_[body] == 1 ? drawn_[object] : at(object, body); }
    // Objects that are placed in a larger part need no frame of their own: it is made when somebody asks for it.
    Frame& frame(int body);
    Frame frameOfObject(int object) const;
    double headingAngle(int body) const;
    int top(int object) const;
    DPKPlace solvedValue(int object) const;
    // The turn of a body's frame in that of another whose direction is tied to it.
    double frameTurn(int body, int inFrameOf) const;
    Geo2DMotion fit(int body) const;
    Geo2DMotion fitWhereTied(const Group& group, int base) const;
    void addPoseBody(int body, const Geo2DDirection& turn, const Geo2DMotion& fromDrawing, int turnGroup);
    double directionChange(int body) const;
    // Whether the way between two points has a direction.
    bool areApart(const Geo2DPoint& a, const Geo2DPoint& b) const {
        return std::hypot(a.x - b.x, a.y - b.y) > 1e3 * tolerance_;
    }
    double turnAbout(int hinge, int component) const;
    bool isViolated(const DPKGCFigure::Constraint& constraint, const DPKPlace& a, const DPKPlace& b) const;

    DPKGCFigure figure_;        // with copies of the points at hinges
    std::vector<int> original_; // of each copy
    int givenObjects_;
    double tolerance_;
    Options options_;
    std::vector<char> surplus_;
    std::vector<char> isAuxiliary_; // by object
    bool maySurplusHide_ = false;   // after a first look that takes none for surplus
    DPKGCDirections directions_;
    std::vector<int> angleLinks_; // by constraint, -1 for none

    struct Building;
    std::unique_ptr<Building> building_; // gone when it is built

    std::vector<Step> steps_;
    std::vector<Group> poseSteps_;
    std::vector<Group> groups_; // what stays movable against each other
    std::vector<Component> components_;
    std::vector<int> componentOf_; // by top body
    std::vector<Joint> joints_;
    std::vector<int> topBodies_;
    std::vector<int> first_;   // the body that an object belongs to from the start
    std::vector<int> size_;    // objects in a body
    std::vector<int> heading_; // the object whose direction tells how a body's frame is turned; -1 for a point
    std::vector<int> home_;    // the body in whose frame an object is placed
    std::vector<int> above_;   // the body that a body was merged into
    std::vector<std::array<int, 2>> firstPoints_; // of a top body, in the order of objects
    int held_ = -1;

    // One solve
    Geo2DPoint origin_;  // everything is computed near the middle of the figure
    double spacing_ = 0; // about how far apart the points were drawn
    std::vector<DPKPlace> drawn_, value_;
    std::vector<Frame> frames_;
    std::vector<int> frameOf_;                     // by body, -1 for none
    std::vector<DPKGCPointsOnLine> pointsOnLines_; // by object
    Result result_ = Solved;
    DPKGCPoses poses_;
};
