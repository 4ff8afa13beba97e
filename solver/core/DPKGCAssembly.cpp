/*
 * Takes a figure apart into rigid parts once, keeps the merges as steps, and replays these for
 * later drawings and values. A solve resets the bodies, replays the steps in the order they were
 * found, lays the parts onto the drawing, moves the tied groups and hangs up hinged parts last.
 * All of this writes motions into the shared frames of the bodies. The queries at the end read
 * those frames, so they need a solve first.
 */
#include "solver/core/DPKGCAssembly.h"

#include "solver/core/DPKGCBuilder.h"
#include "solver/core/DPKGCSurplus.h"

#include <utility>

// surplus_ is sized from bodies_.figure and not from the parameter, which has been moved from by
// then; this relies on bodies_ being declared first.
DPKGCAssembly::DPKGCAssembly(DPKGCFigure figure, double tolerance, Options options)
    : bodies_(std::move(figure), options.cutHinges),
      tolerance_(tolerance),
      surplus_(bodies_.figure.constraints.size()),
      merging_(bodies_, tolerance) {
    takeApart(options);
    // When every constraint found its use in placing something, none can be surplus.
    if (maySurplusHide_ && options.findParts) {
        const DPKGCSurplus surplus(bodies_.figure);
        for (std::size_t i = 0; i < surplus_.size() && surplus.IsAnySurplus(); ++i)
            surplus_[i] = surplus.IsSurplus(static_cast<int>(i));
        if (surplus.IsAnySurplus()) takeApart(options);
    }
    // Build reads the drawing from here, so takeApart can't run after this. Later solves are
    // handed theirs.
    bodies_.figure.drawn = {};
}

void DPKGCAssembly::takeApart(const Options& options) {
    merging_.Clear();
    DPKGCBuilder builder(bodies_, merging_, surplus_, options.closedForms);
    builder.Build(options.findParts);
    // Or-ed, so that a second look doesn't wipe out what the first one found.
    maySurplusHide_ |= builder.MaySurplusHide();
    steps_ = builder.TakeSteps();
    topBodies_ = builder.TakeTopBodies();
    collectGroups(builder.Ties());
    hanging_.reset();
    if (!bodies_.original.empty()) hanging_.emplace(bodies_, topBodies_, builder.Ties(), tolerance_);
}

// What hangs together by the held body alone can be solved apart.
void DPKGCAssembly::collectGroups(const std::vector<int>& ties) {
    const DPKGroups movable = DPKGCHanging::Connect(bodies_, topBodies_, ties, bodies_.held);
    std::vector<int> groupOf(bodies_.figure.ObjectCount(), -1);
    std::vector<std::vector<int>> tiesOf, bodiesOf;
    for (int number : ties) {
        const DPKGCFigure::Constraint& tie = bodies_.figure.constraints[number];
        const int a = bodies_.Top(tie.a), b = bodies_.Top(tie.b);
        // The held body joins no group, so a tie to it counts for its other end: with 0 held, a
        // tie between 0 and 5 goes to the group of 5. The builder has dropped ties within one
        // body, so the end taken is a movable one.
        int& group = groupOf[movable.Find(a == bodies_.held ? b : a)];
        if (group < 0) {
            group = static_cast<int>(tiesOf.size());
            tiesOf.emplace_back();
        }
        tiesOf[group].push_back(number);
    }
    bodiesOf.resize(tiesOf.size());
    for (int body : topBodies_)
        if (const int group = groupOf[movable.Find(body)]; group >= 0 && body != bodies_.held)
            bodiesOf[group].push_back(body);
    groups_.clear();
    for (std::size_t i = 0; i < tiesOf.size(); ++i)
        groups_.push_back(merging_.MakeGroup(std::move(bodiesOf[i]), tiesOf[i], bodies_.held));
}

// --- solving ---------------------------------------------------------------------------------------------------------

DPKGCAssembly::Result DPKGCAssembly::Solve(std::span<const DPKPlace> drawn) {
    bodies_.Begin(drawn);
    merging_.Begin();
    for (DPKGCMerging::Step& step : steps_) merging_.Replay(step);
    return SolveAsBuilt();
}

// Needs the frames of finished merges: the builder leaves them behind at construction, Solve makes
// them by replay.
DPKGCAssembly::Result DPKGCAssembly::SolveAsBuilt() {
    layOut();
    for (const DPKGCMerging::Group& group : groups_) merging_.LayOut(group);
    if (hanging_) hanging_->HangUp(surplus_);
    switch (merging_.Outcome()) {
    case DPKGCMerging::Placement::Done:
        return Solved;
    case DPKGCMerging::Placement::NotConverged:
        return NotConverged;
    default:
        return Impossible;
    }
}

// Each part is laid onto the drawing, where it fits best.
void DPKGCAssembly::layOut() {
    const std::vector<Geo2DPoint> turns = findTurns();
    for (int body : topBodies_) {
        Geo2DMotion& motion = bodies_.FrameOf(body).motion;
        if (body == bodies_.held) {
            motion = {};
            continue;
        }
        double turn = 0;
        if (const int heading = bodies_.heading[body]; heading >= 0) {
            const Geo2DPoint& ofDirection = turns[bodies_.directions.Root(heading)];
            // Say the class direction lies at 30 degrees, the heading 60 further on, and at 50 in
            // the body's own frame: the body turns by 30 + (60 - 50) = 40. A sum of zero length
            // gives atan2(0, 0) = 0, so the turn stays defined.
            turn = std::atan2(ofDirection.y, ofDirection.x) + turnFromDirection(body);
        }
        const Geo2DDirection direction = Geo2DDirectionOf(turn);
        if (bodies_.size[body] == 1 && bodies_.figure.isLine[body]) {
            const Geo2DPoint middle = bodies_.MiddleOf(body);
            motion = Geo2DMotionThrough(direction, middle, middle);
        } else {
            motion = bodies_.FrameOf(body).fit.MotionWith(direction);
        }
    }
}

// Bodies whose directions are tied find their turn together. The direction of a class is that of its root.
std::vector<Geo2DPoint> DPKGCAssembly::findTurns() {
    std::vector<Geo2DPoint> turns(bodies_.figure.ObjectCount());
    const auto ofDirection = [&](int body) -> Geo2DPoint& {
        return turns[bodies_.directions.Root(bodies_.heading[body])];
    };
    for (int body : topBodies_) {
        if (bodies_.heading[body] < 0 || body == bodies_.held) continue;
        const Geo2DPoint turn = bodies_.FrameOf(body).fit.Turn();
        const Geo2DDirection own = Geo2DDirectionOf(-turnFromDirection(body));
        // Turns are added as vectors, so 350 and 10 degrees meet at 0 and not at 180. Each is
        // first turned back to the class direction: a best turn of 40 with 10 from
        // turnFromDirection counts as 30.
        Geo2DPoint& sum = ofDirection(body);
        sum.x += turn.x * own.cos - turn.y * own.sin;
        sum.y += turn.y * own.cos + turn.x * own.sin;
    }
    // The held body doesn't turn, so its direction replaces the sum of the others. This must
    // follow the loop.
    if (bodies_.held >= 0 && bodies_.heading[bodies_.held] >= 0) {
        const Geo2DDirection fixed = Geo2DDirectionOf(-turnFromDirection(bodies_.held));
        ofDirection(bodies_.held) = {fixed.cos, fixed.sin};
    }
    return turns;
}

double DPKGCAssembly::turnFromDirection(int body) const {
    const int heading = bodies_.heading[body];
    return bodies_.directions.Turn(bodies_.directions.Root(heading), heading) - bodies_.HeadingAngle(body);
}

// --- the solution ----------------------------------------------------------------------------------------------------

DPKPlace DPKGCAssembly::Place(int object) const {
    DPKPlace place = bodies_.Solved(object);
    DPKGCFigure::Transform(place, bodies_.figure.isLine[object], Geo2DMotion{bodies_.origin.x, bodies_.origin.y, 1, 0});
    return place;
}

std::vector<DPKPlace> DPKGCAssembly::Places() const {
    std::vector<DPKPlace> places(bodies_.givenObjects);
    for (int i = 0; i < bodies_.givenObjects; ++i) places[i] = Place(i);
    return places;
}

// One member is enough, as the members of a rigid body start in the same frame. The motion leads
// to the origin, up through the frames and back again; a body without members gets the default
// motion.
Geo2DMotion DPKGCAssembly::BodyMotion(int body) const {
    const Geo2DPoint& origin = bodies_.origin;
    for (const DPKGCFigure::Membership& member : bodies_.figure.memberships) {
        if (member.body != body) continue;
        Geo2DMotion motion;
        motion.tx = -origin.x, motion.ty = -origin.y;
        for (int frame = bodies_.first[member.object]; frame >= 0; frame = bodies_.above[frame])
            Geo2DComposeMotion(&motion, &bodies_.frames[bodies_.frameNumber[frame]].motion);
        return Geo2DComposed(motion, Geo2DMotion{origin.x, origin.y, 1, 0});
    }
    return {};
}
