/*
 * Gathers bodies into pieces connected by ties or a shared direction, and later moves whole pieces
 * so that the copies of a cut point meet again. Construction records the pieces, the joints
 * between originals and copies, and up to two reference points for each body. HangUp picks
 * starting pieces by preference and walks the joints breadth first; each piece it newly reaches is
 * turned and shifted onto the one already in place. The motions go into the frames of the bodies,
 * so later steps of the walk see the moved points.
 */
#include "solver/core/DPKGCHanging.h"

#include <algorithm>
#include <numeric>
#include <tuple>
#include <utility>

DPKGroups DPKGCHanging::Connect(const DPKGCBodies& bodies, const std::vector<int>& topBodies,
                                const std::vector<int>& ties, int without) {
    const auto directionOf = [&](int body) {
        return bodies.heading[body] < 0 ? -1 : bodies.directions.Root(bodies.heading[body]);
    };
    // Leaving out the whole direction class lets bodies that hang together through it alone come
    // apart.
    const int leftOut = without >= 0 ? directionOf(without) : -1;
    DPKGroups connected(bodies.figure.ObjectCount());
    std::vector<int> firstOfDirection(bodies.figure.ObjectCount(), -1);
    for (int body : topBodies) {
        const int direction = directionOf(body);
        if (direction < 0 || direction == leftOut) continue;
        if (firstOfDirection[direction] < 0) firstOfDirection[direction] = body;
        connected.Join(firstOfDirection[direction], body);
    }
    for (int number : ties) {
        const DPKGCFigure::Constraint& tie = bodies.figure.constraints[number];
        const int a = bodies.Top(tie.a), b = bodies.Top(tie.b);
        if (a != without && b != without) connected.Join(a, b);
    }
    return connected;
}

DPKGCHanging::DPKGCHanging(DPKGCBodies& bodies, const std::vector<int>& topBodies, const std::vector<int>& ties,
                           double tolerance)
    : bodies_(bodies), tolerance_(tolerance), pieceOfBody_(bodies.figure.ObjectCount(), -1) {
    const DPKGroups connected = Connect(bodies, topBodies, ties, -1);
    for (int body : topBodies) {
        // One array serves two lookups: the group's representative is itself a body of the piece,
        // so the number stored for it while grouping is also its own entry.
        int& piece = pieceOfBody_[connected.Find(body)];
        if (piece < 0) {
            piece = static_cast<int>(pieces_.size());
            pieces_.emplace_back();
        }
        pieceOfBody_[body] = piece;
        pieces_[piece].bodies.push_back(body);
    }
    notePoints();
    for (std::size_t i = 0; i < bodies.original.size(); ++i) {
        // Copy i has the number givenObjects + i. A point with several copies gets one joint for
        // each, all from the original, and both pieces list it.
        const Joint joint{{bodies.original[i], bodies.givenObjects + static_cast<int>(i)}};
        for (int object : joint.objects) pieces_[pieceOf(object)].joints.push_back(static_cast<int>(joints_.size()));
        joints_.push_back(joint);
    }
}

// Of each piece the number of its points, and of each body the first one with the point farthest from it. A copy counts
// where its original stands.
void DPKGCHanging::notePoints() {
    firstPoints_.assign(bodies_.figure.ObjectCount(), {-1, -1});
    const std::vector<DPKPlace>& drawn = bodies_.drawn;
    const auto note = [&](int object) {
        const int body = bodies_.Top(object);
        ++pieces_[pieceOfBody_[body]].points;
        auto& [first, farthest] = firstPoints_[body];
        const auto wayTo = [&](int other) {
            return other < 0 ? 0 : Geo2DPointsDistance(&drawn[first].point, &drawn[other].point);
        };
        // Without a farthest point the way to it counts as 0, so the first point clearly apart
        // from the first one is accepted.
        if (first < 0)
            first = object;
        else if (areApart(drawn[first].point, drawn[object].point) && wayTo(object) > wayTo(farthest))
            farthest = object;
    };
    const int copies = static_cast<int>(bodies_.original.size());
    for (int i = 0, copy = 0; i < bodies_.givenObjects; ++i) {
        if (!bodies_.isAuxiliary[i]) {
            if (bodies_.figure.isLine[i])
                pieces_[pieceOf(i)].hasLines = true;
            else
                note(i);
        }
        // The copies are passed once along with the objects, which needs original in ascending
        // order. With 8 given objects and original {2, 2, 5}, copies 8 and 9 are noted after
        // object 2 and copy 10 after object 5.
        for (; copy < copies && bodies_.original[copy] == i; ++copy) note(bodies_.givenObjects + copy);
    }
}

void DPKGCHanging::HangUp(const std::vector<char>& surplus) {
    std::vector<char> placed(pieces_.size(), 0);
    std::vector<int> open;
    // A start that an earlier walk has placed is skipped; the others stay where they were laid out
    // and begin a walk of their own.
    for (int start : orderPieces(surplus)) {
        if (std::exchange(placed[start], true)) continue;
        open.assign(1, start);
        for (std::size_t next = 0; next < open.size(); ++next)
            for (int number : pieces_[open[next]].joints) {
                const auto& ends = joints_[number].objects;
                const bool firstIsHere = pieceOf(ends[0]) == open[next];
                const int here = ends[!firstIsHere], there = ends[firstIsHere];
                // A piece moves once, by the first joint that reaches it. Joints back to a placed
                // piece, or within one piece, change nothing.
                if (std::exchange(placed[pieceOf(there)], true)) continue;
                open.push_back(pieceOf(there));
                hangOn(here, there);
            }
    }
}

// What is held comes first, then the largest of those that needn't change.
std::vector<int> DPKGCHanging::orderPieces(const std::vector<char>& surplus) const {
    const std::vector<DPKGCFigure::Constraint>& constraints = bodies_.figure.constraints;
    std::vector<char> changes(pieces_.size(), 0);
    for (std::size_t i = 0; i < constraints.size(); ++i) {
        const int a = constraints[i].a, b = constraints[i].b;
        if (surplus[i]) continue;
        const double missing = DPKGCFigure::Residual(constraints[i], bodies_.drawn[a], bodies_.drawn[b]);
        // The negated comparison also marks the piece when the residual is not a number.
        if (!(std::abs(missing) <= 10 * tolerance_)) changes[pieceOf(a)] = true;
    }
    const int held = bodies_.held >= 0 ? pieceOfBody_[bodies_.held] : -1;
    std::vector<int> order(pieces_.size());
    std::iota(order.begin(), order.end(), 0);
    // False sorts before true, and the negated count puts more points first. A held piece with 3
    // points precedes an unchanged one with 7, which precedes a changed one with 9; equals keep
    // their order.
    std::stable_sort(order.begin(), order.end(), [&](int a, int b) {
        return std::tuple(a != held, changes[a], -pieces_[a].points) <
               std::tuple(b != held, changes[b], -pieces_[b].points);
    });
    return order;
}

// What hinges on what is held turns no more than it must. What hinges on another piece follows its turn, so that the
// angle between them stays; the first two points of each tell how they are turned, but lines have a say where they
// belong to it.
void DPKGCHanging::hangOn(int here, int there) {
    const bool isHeld = bodies_.held >= 0 && pieceOf(here) == pieceOfBody_[bodies_.held];
    const Piece& piece = pieces_[pieceOf(there)];
    // If the body here has turned by 10 degrees and the one there by 4, the piece turns by 10 - 4
    // = 6 and ends up turned by 10 as well. With lines, the fit of the whole piece replaces the
    // -4.
    const double turn =
        (isHeld ? 0 : directionChange(bodies_.Top(here))) +
        (isHeld || piece.hasLines ? turnAbout(there, pieceOf(there)) : -directionChange(bodies_.Top(there)));
    const Geo2DMotion motion =
        Geo2DMotionThrough(Geo2DDirectionOf(turn), bodies_.Solved(there).point, bodies_.Solved(here).point);
    // One common motion for all bodies of the piece keeps the distances and angles between them.
    for (int body : piece.bodies) Geo2DComposeMotion(&bodies_.FrameOf(body).motion, &motion);
}

// Each body's sums are carried through its motion first, so that they add up in one frame. The
// hinge is matched with its drawn place just to find the angle; hangOn does the shifting.
double DPKGCHanging::turnAbout(int hinge, int piece) const {
    DPKGCFit fit;
    for (int body : pieces_[piece].bodies) {
        const DPKGCBodies::Frame& frame = bodies_.frames[bodies_.frameNumber[body]];
        fit.Add(frame.fit, frame.motion);
    }
    return fit.TurnAbout(bodies_.Solved(hinge).point, bodies_.drawn[hinge].point);
}

// By how much a body is turned against the drawing.
double DPKGCHanging::directionChange(int body) const {
    const auto& [a, b] = firstPoints_[body];
    if (body == bodies_.held || a < 0) return 0;
    const Geo2DMotion& motion = bodies_.frames[bodies_.frameNumber[body]].motion;
    // A single point shows no direction, so a body with a heading answers with the angle of its
    // motion and a mere point with 0.
    if (b < 0) return bodies_.heading[body] < 0 ? 0 : std::atan2(motion.sin, motion.cos);
    const Geo2DPoint drawn = bodies_.drawn[b].point - bodies_.drawn[a].point;
    const Geo2DPoint solved = bodies_.Solved(b).point - bodies_.Solved(a).point;
    if (!areApart(drawn, {}) || !areApart(solved, {})) return 0;
    // Cross and dot product give the signed angle from drawn to solved: from (1, 0) to (0, 1) it
    // is atan2(1, 0), a quarter turn counterclockwise.
    return std::atan2(drawn.x * solved.y - drawn.y * solved.x, drawn.x * solved.x + drawn.y * solved.y);
}
