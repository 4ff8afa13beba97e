/*
 * Holds at most one target for a variable and measures how far given values are from the targets.
 * Set() fills the list, FindLines() then ties the distance of some lines to their direction, and
 * PlaceLines() says where they turn. MissingWay() measures with those ties, while a Way compares
 * plain values.
 */
#include "solver/foundation/DPKEPTargets.h"

#include <algorithm>
#include <cmath>

bool DPKEPTargets::Set(int variable, double target) {
    if (DPKEPTarget* known = targetOf_[variable]) {
        known->SetTarget(target);
        return false;
    }
    list_.push_back(std::make_unique<DPKEPTarget>(variable, target));
    // The list owns the target on the heap, so this pointer stays good when the list grows.
    targetOf_[variable] = list_.back().get();
    return true;
}

void DPKEPTargets::FindLines(const std::vector<DPKEPFigure::Line>& lines) {
    constexpr std::size_t ofALine = 3;
    lines_.clear();
    for (const auto& [line, x, y] : lines)
        if (targetOf_[line.dist] && targetOf_[line.cos] && targetOf_[line.sin]) lines_.push_back(line);
    // One line and three targets means that the line is dragged alone: 3 == 3 * 1. With a point
    // there are five, and the line stays.
    if (list_.size() == ofALine * lines_.size()) lines_.clear();
    for (const EPLineIndices& line : lines_)
        targetOf_[line.dist]->SetDirection(targetOf_[line.cos], targetOf_[line.sin]);
}

void DPKEPTargets::PlaceLines(const std::vector<DPKEPFigure::Middle>& turns) {
    for (const EPLineIndices& line : lines_) targetOf_[line.dist]->SetPlace({turns[line.dist].x, turns[line.dist].y});
}

double DPKEPTargets::MissingWay(const Values& values) const {
    double farthest = 0;
    for (const auto& target : list_) farthest = std::max(farthest, std::fabs(target->Value(values.data())));
    return farthest;
}

DPKEPTargets::Way DPKEPTargets::WayFrom(const Values& start) const {
    Way way;
    for (const auto& target : list_) {
        way.from.push_back(start[target->Variable()]);
        way.to.push_back(target->Target());
    }
    return way;
}

double DPKEPTargets::Way::Length() const {
    double farthest = 0;
    for (std::size_t i = 0; i < to.size(); ++i) farthest = std::max(farthest, std::fabs(to[i] - from[i]));
    return farthest;
}

void DPKEPTargets::AimAt(const Way& way, double share) {
    // The way has to come from WayFrom() on the same list, as it is matched by place. From 2 to
    // 10, a share of 0.25 aims at 4.
    for (std::size_t i = 0; i < list_.size(); ++i) list_[i]->SetTarget(std::lerp(way.from[i], way.to[i], share));
}

DPKEPDragMemory::HandStep DPKEPTargets::HandFrom(const Values& start, const Values& home) const {
    DPKEPDragMemory::HandStep hand;
    double squares = 0;
    for (const auto& target : list_) {
        const int variable = target->Variable();
        hand.from.push_back(start[variable] - home[variable]);
        hand.to.push_back(target->Target() - home[variable]);
        squares += std::pow(target->Target() - start[variable], 2);
    }
    hand.way = std::sqrt(squares);
    return hand;
}
