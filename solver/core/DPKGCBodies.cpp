/*
 * Keeps where objects lie while bodies are merged, with coordinates taken from an origin near the
 * middle of the drawing. Begin resets this for a solve, and needs the body tables that the builder
 * fills first. After that a place is found by climbing from an object's home through the frames
 * above it, applying one motion at each. Each frame also gathers a fit between its own places and
 * the drawn ones, which grows as bodies are absorbed.
 */
#include "solver/core/DPKGCBodies.h"

#include "solver/core/DPKGCHinges.h"

#include <algorithm>
#include <utility>

using Relation = DPKGCFigure::Relation;

// The count is taken before the figure is moved away and before hinges add copies, so objects from
// givenObjects on are copies.
DPKGCBodies::DPKGCBodies(DPKGCFigure given, bool cutHinges) : givenObjects(given.ObjectCount()), directions(0) {
    if (cutHinges) {
        DPKGCHinges cut(std::move(given));
        figure = std::move(cut.figure);
        original = std::move(cut.original);
    } else {
        figure = std::move(given);
    }
    isAuxiliary.assign(figure.ObjectCount(), 0);
    for (const int object : figure.auxiliary) isAuxiliary[object] = true;
}

void DPKGCBodies::Begin(std::span<const DPKPlace> drawing) {
    const int objects = figure.ObjectCount();
    origin = {};
    int points = 0;
    for (int i = 0; i < givenObjects; ++i) {
        if (figure.isLine[i]) continue;
        origin.x += drawing[i].point.x;
        origin.y += drawing[i].point.y;
        ++points;
    }
    // Without points, the first pivot serves as origin, and without pivots it stays at zero.
    if (points)
        origin = {origin.x / points, origin.y / points};
    else if (!figure.pivots.empty())
        origin = figure.pivots.front().point;
    const Geo2DMotion toOrigin{-origin.x, -origin.y, 1, 0};
    drawn.resize(objects);
    for (int i = 0; i < objects; ++i) {
        drawn[i] = drawing[i < givenObjects ? i : original[i - givenObjects]];
        DPKGCFigure::Transform(drawn[i], figure.isLine[i], toOrigin);
    }
    double squares = 0;
    for (int i = 0; i < givenObjects; ++i)
        if (const Geo2DPoint& p = drawn[i].point; !figure.isLine[i]) squares += p.x * p.x + p.y * p.y;
    // For the four corners of a square with side 2, the squares sum to 8 and the spacing is 2.83 /
    // 4, about 0.7.
    spacing = points ? std::sqrt(squares) / points : 0;
    // Must come before the fits below, which weigh lines by SpreadOf and so read the spacing and
    // the points on each line.
    measureLines();

    value = drawn;
    frames.clear();
    // There is at most one frame for each object, so with this room push_back never moves the
    // frames, and references from FrameOf stay valid through the solve.
    frames.reserve(objects);
    frameNumber.assign(objects, -1);
    // Rigid sets begin with all their objects.
    for (int i = 0; i < objects; ++i) {
        // FrameOf enters the object that names the body when it makes the frame; adding it here
        // would count it twice.
        if (first[i] == i) continue;
        DPKGCFit& fit = FrameOf(first[i]).fit;
        if (figure.isLine[i])
            fit.AddLine(drawn[i].line, drawn[i].line, SpreadOf(i));
        else
            fit.AddPoint(drawn[i].point, drawn[i].point, weightOf(i));
    }
    // One of lines alone is found again by the middle of one of them.
    for (const DPKGCFigure::Membership& member : figure.memberships) {
        DPKGCFit& fit = FrameOf(first[member.object]).fit;
        const Geo2DPoint middle = MiddleOf(member.object);
        if (fit.count == 0) fit.AddPoint(middle, middle);
    }
    // Values may have changed since the last solve. Links are -1 for other relations and for
    // angles that tied nothing new.
    for (std::size_t i = 0; i < figure.constraints.size(); ++i)
        if (angleLinks[i] >= 0) directions.SetTurn(angleLinks[i], figure.constraints[i].value);
}

void DPKGCBodies::measureLines() {
    pointsOnLines.assign(figure.ObjectCount(), {});
    const auto add = [this](int line, const Geo2DPoint& point) { pointsOnLines[line].Add(drawn[line].line, point); };
    for (const DPKGCFigure::Constraint& distance : figure.constraints)
        if (distance.relation == Relation::PointLineDistance) add(distance.b, drawn[distance.a].point);
    for (const DPKGCFigure::Pivot& pivot : figure.pivots) add(pivot.line, pivot.point - origin);
}

double DPKGCBodies::SpreadOf(int line) const {
    // A line is longer than the way between points that lie close together on it.
    constexpr double share = 0.3;
    // With a spacing of 2 and no spread of its own, a line gets 0.3 * 4 = 1.2. The lower bound
    // keeps the value above zero when the points coincide.
    return weightOf(line) * std::max(pointsOnLines[line].Spread() + share * spacing * spacing, 1e-9);
}

// --- where things lie ------------------------------------------------------------------------------------------------

DPKPlace DPKGCBodies::At(int object, int frame) const {
    DPKPlace place = value[object];
    for (int body = home[object]; body != frame; body = above[body])
        DPKGCFigure::Transform(place, figure.isLine[object], frames[frameNumber[body]].motion);
    return place;
}

DPKPlace DPKGCBodies::Solved(int object) const {
    DPKPlace place = value[object];
    for (int body = home[object]; body >= 0; body = above[body])
        DPKGCFigure::Transform(place, figure.isLine[object], frames[frameNumber[body]].motion);
    return place;
}

// Starts at the home, since a lone object that was merged has a new home while its own entry in
// above stays -1.
int DPKGCBodies::Top(int object) const {
    int body = home[object];
    while (above[body] >= 0) body = above[body];
    return body;
}

// --- frames ----------------------------------------------------------------------------------------------------------

DPKGCBodies::Frame& DPKGCBodies::FrameOf(int body) {
    if (frameNumber[body] < 0) {
        frames.push_back(FrameOfObject(body));
        frameNumber[body] = static_cast<int>(frames.size()) - 1;
    }
    return frames[frameNumber[body]];
}

DPKGCBodies::Frame DPKGCBodies::FrameOfObject(int object) const {
    Frame frame{{}, HeadingAngle(object), {}};
    if (figure.isLine[object])
        frame.fit.AddLine(drawn[object].line, drawn[object].line, SpreadOf(object));
    else
        frame.fit.AddPoint(drawn[object].point, drawn[object].point, weightOf(object));
    return frame;
}

double DPKGCBodies::HeadingAngle(int body) const {
    if (frameNumber[body] >= 0) return frames[frameNumber[body]].angle;
    const int object = heading[body];
    return object >= 0 && figure.isLine[object] ? Geo2DAngleOf(drawn[object].line) : 0;
}

// Both headings must exist and be tied. With 20 degrees in the other frame, a turn of 60 between
// the headings and 50 in the body's own frame, the result is 20 + 60 - 50 = 30.
double DPKGCBodies::FrameTurn(int body, int inFrameOf) const {
    return HeadingAngle(inFrameOf) + directions.Turn(heading[inFrameOf], heading[body]) - HeadingAngle(body);
}

Geo2DMotion DPKGCBodies::Fit(int body) const {
    if (body == held || frameNumber[body] < 0) return {}; // an object alone has the drawing for its frame
    const DPKGCFit& sums = frames[frameNumber[body]].fit;
    return sums.count == 0 ? Geo2DMotion{} : sums.Motion({});
}

// A part brings its whole fit, carried over by its motion, so that motion must be set before. A
// lone object has no frame to carry over: its value must already lie in the frame of the base.
void DPKGCBodies::Absorb(int base, int body) {
    DPKGCFit& fit = FrameOf(base).fit;
    if (size[body] > 1)
        fit.Add(frames[frameNumber[body]].fit, frames[frameNumber[body]].motion);
    else if (figure.isLine[body])
        fit.AddLine(value[body].line, drawn[body].line, SpreadOf(body));
    else
        fit.AddPoint(value[body].point, drawn[body].point, weightOf(body));
}
