// Solving an assembly; building, the steps and the layout of the parts have files of their own.
#include "solver/core/DPKGCAssembly.h"

#include <algorithm>

using Relation = DPKGCFigure::Relation;

DPKGCAssembly::Result DPKGCAssembly::Solve(std::span<const DPKPlace> drawn) {
    begin(drawn);
    for (Step& step : steps_) settle(step, place(step));
    return SolveAsBuilt();
}

DPKGCAssembly::Result DPKGCAssembly::SolveAsBuilt() {
    layOut();
    if (!joints_.empty()) hangUp();
    return result_;
}

DPKPlace DPKGCAssembly::Place(int object) const {
    DPKPlace place = solvedValue(object);
    DPKGCFigure::Transform(place, figure_.isLine[object], Geo2DMotion{origin_.x, origin_.y, 1, 0});
    return place;
}

std::vector<DPKPlace> DPKGCAssembly::Places() const {
    std::vector<DPKPlace> places(givenObjects_);
    for (int i = 0; i < givenObjects_; ++i) places[i] = Place(i);
    return places;
}

void DPKGCAssembly::begin(std::span<const DPKPlace> drawn) {
    const int objects = figure_.ObjectCount();
    origin_ = {};
    int points = 0;
    for (int i = 0; i < givenObjects_; ++i) {
        if (figure_.isLine[i]) continue;
        origin_.x += drawn[i].point.x;
        origin_.y += drawn[i].point.y;
        ++points;
    }
    if (points)
        origin_ = {origin_.x / points, origin_.y / points};
    else if (!figure_.pivots.empty())
        origin_ = figure_.pivots.front().point;
    const Geo2DMotion toOrigin{-origin_.x, -origin_.y, 1, 0};
    drawn_.resize(objects);
    for (int i = 0; i < objects; ++i) {
        drawn_[i] = drawn[i < givenObjects_ ? i : original_[i - givenObjects_]];
        DPKGCFigure::Transform(drawn_[i], figure_.isLine[i], toOrigin);
    }
    double squares = 0;
    for (int i = 0; i < givenObjects_; ++i)
        if (const Geo2DPoint& p = drawn_[i].point; !figure_.isLine[i]) squares += p.x * p.x + p.y * p.y;
    spacing_ = points ? std::sqrt(squares) / points : 0;
    measureLines();

    value_ = drawn_;
    frames_.clear();
    frames_.reserve(objects);
    frameOf_.assign(objects, -1);
    result_ = Solved;
    // Rigid sets begin with all their objects.
    for (int i = 0; i < objects; ++i) {
        if (first_[i] == i) continue;
        DPKGCFit& fit = frame(first_[i]).fit;
        if (figure_.isLine[i])
            fit.AddLine(drawn_[i].line, drawn_[i].line, spreadOf(i));
        else
            fit.AddPoint(drawn_[i].point, drawn_[i].point, weightOf(i));
    }
    // One of lines alone is found again by the middle of one of them.
    for (const DPKGCFigure::Membership& member : figure_.memberships) {
        DPKGCFit& fit = frame(first_[member.object]).fit;
        const Geo2DPoint middle = middleOf(member.object);
        if (fit.count == 0) fit.AddPoint(middle, middle);
    }
    for (std::size_t i = 0; i < figure_.constraints.size(); ++i)
        if (angleLinks_[i] >= 0) directions_.SetTurn(angleLinks_[i], figure_.constraints[i].value);
}

void DPKGCAssembly::measureLines() {
    pointsOnLines_.assign(figure_.ObjectCount(), {});
    const auto add = [this](int line, const Geo2DPoint& point) { pointsOnLines_[line].Add(drawn_[line].line, point); };
    for (const DPKGCFigure::Constraint& distance : figure_.constraints)
        if (distance.relation == Relation::PointLineDistance) add(distance.b, drawn_[distance.a].point);
    for (const DPKGCFigure::Pivot& pivot : figure_.pivots) add(pivot.line, pivot.point - origin_);
}

double DPKGCAssembly::spreadOf(int line) const {
    // A line is longer than the way between points that lie close together on it.
    constexpr double share = 0.3;
    return weightOf(line) * std::max(pointsOnLines_[line].Spread() + share * spacing_ * spacing_, 1e-9);
}

DPKPlace DPKGCAssembly::at(int object, int frame) const {
    DPKPlace value = value_[object];
    for (int body = home_[object]; body != frame; body = above_[body])
        DPKGCFigure::Transform(value, figure_.isLine[object], frames_[frameOf_[body]].motion);
    return value;
}

DPKGCAssembly::Frame& DPKGCAssembly::frame(int body) {
    if (frameOf_[body] < 0) {
        frames_.push_back(frameOfObject(body));
        frameOf_[body] = static_cast<int>(frames_.size()) - 1;
    }
    return frames_[frameOf_[body]];
}

DPKGCAssembly::Frame DPKGCAssembly::frameOfObject(int object) const {
    Frame frame{{}, headingAngle(object), {}};
    if (figure_.isLine[object])
        frame.fit.AddLine(drawn_[object].line, drawn_[object].line, spreadOf(object));
    else
        frame.fit.AddPoint(drawn_[object].point, drawn_[object].point, weightOf(object));
    return frame;
}

double DPKGCAssembly::headingAngle(int body) const {
    if (frameOf_[body] >= 0) return frames_[frameOf_[body]].angle;
    const int heading = heading_[body];
    return heading >= 0 && figure_.isLine[heading] ? Geo2DAngleOf(drawn_[heading].line) : 0;
}

int DPKGCAssembly::top(int object) const {
    int body = home_[object];
    while (above_[body] >= 0) body = above_[body];
    return body;
}

DPKPlace DPKGCAssembly::solvedValue(int object) const {
    DPKPlace value = value_[object];
    for (int body = home_[object]; body >= 0; body = above_[body])
        DPKGCFigure::Transform(value, figure_.isLine[object], frames_[frameOf_[body]].motion);
    return value;
}

double DPKGCAssembly::frameTurn(int body, int inFrameOf) const {
    return headingAngle(inFrameOf) + directions_.Turn(heading_[inFrameOf], heading_[body]) - headingAngle(body);
}

Geo2DMotion DPKGCAssembly::fit(int body) const {
    if (body == held_ || frameOf_[body] < 0) return {}; // an object alone has the drawing for its frame
    const DPKGCFit& sums = frames_[frameOf_[body]].fit;
    return sums.count == 0 ? Geo2DMotion{} : sums.Motion({});
}

Geo2DMotion DPKGCAssembly::BodyMotion(int body) const {
    for (const DPKGCFigure::Membership& member : figure_.memberships) {
        if (member.body != body) continue;
        Geo2DMotion motion;
        motion.tx = -origin_.x, motion.ty = -origin_.y;
        for (int frame = first_[member.object]; frame >= 0; frame = above_[frame])
            Geo2DComposeMotion(&motion, &frames_[frameOf_[frame]].motion);
        const Geo2DMotion back{origin_.x, origin_.y, 1, 0};
        return Geo2DComposed(motion, back);
    }
    return {};
}
