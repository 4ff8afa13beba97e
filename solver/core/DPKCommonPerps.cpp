/*
 * Holds the perpendiculars of a model by pair of handles and gives them a point to pass through. A
 * pair is stored in the order that Create was given; Find tries both orders, and Remove takes the
 * stored one from the object itself. Seat and Unseat belong together, around the time that the
 * model is taken apart.
 */
#include "solver/core/DPKCommonPerps.h"

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKCommonPerp.h"
#include "solver/core/DPKIntPointLineDistance.h"

#include <algorithm>
#include <unordered_map>

DPKCommonPerps::DPKCommonPerps(DPKIntModel& model) : model_(model) {}
DPKCommonPerps::~DPKCommonPerps() = default;

DPKCommonPerp* DPKCommonPerps::Find(uint32_t first, uint32_t second) const {
    for (const Pair& pair : {Pair{first, second}, Pair{second, first}})
        if (const auto found = all_.find(pair); found != all_.end()) return found->second.get();
    return nullptr;
}

// Ask Find first: creating the same pair again destroys the object that others may still point to.
DPKCommonPerp* DPKCommonPerps::Create(uint32_t first, uint32_t second) {
    return (all_[{first, second}] = std::make_unique<DPKCommonPerp>(&model_, first, second)).get();
}

bool DPKCommonPerps::MayAnyBeSurplus() const {
    return std::any_of(all_.begin(), all_.end(), [](const auto& entry) { return entry.second->MayBeSurplus(); });
}

void DPKCommonPerps::Follow() {
    for (const auto& [pair, perpendicular] : all_) perpendicular->FollowEdits();
}

// The oldest point that has a distance from one of the two lines. What lies in the frame connects nothing, so a line
// there doesn't lend its points.
void DPKCommonPerps::Seat(DPKCluster& frame) {
    if (all_.empty()) return;
    std::unordered_map<const DPKIntLine*, DPKIntPoint*> points;
    for (const DPKIntConstraint* constraint : model_.ModelCluster()->GeoConstraints()) {
        if (constraint->GetKind() != DPKIntKindPointLineDistance || constraint->StateFlags()) continue;
        const auto& distance = static_cast<const DPKIntPointLineDistance&>(*constraint);
        // Auxiliary points are passed over because pivots and crossing points are placed by the
        // perpendicular itself and can't hold it. try_emplace keeps the first point found for a
        // line.
        if (!distance.Point()->IsAuxiliary()) points.try_emplace(distance.Line(), distance.Point());
    }
    const auto pointOf = [&](uint32_t handle) {
        const DPKIntLine* line = model_.GetIntLineOf(handle);
        const auto found = points.find(line);
        return found == points.end() || frame.HasMember(line) ? nullptr : found->second;
    };
    for (const auto& [pair, perpendicular] : all_) {
        DPKIntPoint* point = pointOf(pair.first);
        perpendicular->Seat(point ? point : pointOf(pair.second), frame);
    }
    // Seating may have moved pivots and added them to the frame, so the values are stored after
    // the loop.
    frame.StoreCurrentValues();
}

void DPKCommonPerps::Unseat() {
    for (const auto& [pair, perpendicular] : all_) perpendicular->Unseat();
}

// Destroys the object, so the pointer is dead afterwards.
void DPKCommonPerps::Remove(DPKCommonPerp* perpendicular) {
    all_.erase({perpendicular->First(), perpendicular->Second()});
}
