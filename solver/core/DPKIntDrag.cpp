/*
 * Keeps what the steps of one drag share, so that a problem posed anew can go on where an equal
 * one left off. Begin empties the memories, homes and openings of the drag before; after that
 * Remember hands each numeric problem the memory that belongs to it. The step of the hand and the
 * forgetting of a step go to all memories, not only to the one in use.
 */
#include "solver/core/DPKIntDrag.h"

#include "solver/core/DPKIntPoint.h"
#include "solver/core/DPKIntVariable.h"
#include "solver/foundation/DPKNumericProblem.h"

#include <algorithm>
#include <cmath>
#include <utility>

DPKIntDrag::DPKIntDrag() = default;
DPKIntDrag::~DPKIntDrag() = default;

void DPKIntDrag::Begin(uint64_t number) {
    memories_.clear();
    openings_.clear();
    homes_.clear();
    valuesAtHome_.clear();
    hand_ = {};
    number_ = number;
}

void DPKIntDrag::Remember(const DPKCluster& cluster, std::size_t reach, const std::vector<int>& order,
                          DPKNumericProblem& problem) {
    // Equal cluster, reach, order and variable count find the same memory again; a difference in
    // one of them starts a new one. SetHand reaches only memories that exist already, so a new one
    // has to be given the current step here.
    std::shared_ptr<DPKEPDragMemory>& memory = memories_[{&cluster, reach, order, problem.VariableCount()}];
    if (!memory) memory = std::make_shared<DPKEPDragMemory>();
    memory->SetHand(hand_);
    problem.RememberIn(memory);
}

DPKValues& DPKIntDrag::HomeOf(const DPKIntGeoObject& object) {
    // try_emplace keeps the first entry: later calls return the place of the first call, however
    // far the object has moved since.
    return homes_.try_emplace(&object, object.Values()).first->second;
}

double& DPKIntDrag::HomeOf(const DPKIntVariable& variable) {
    return valuesAtHome_.try_emplace(&variable, variable.Value()).first->second;
}

void DPKIntDrag::SetHand(DPKEPDragMemory::HandStep hand) {
    hand_ = std::move(hand);
    for (const auto& [problem, memory] : memories_) memory->SetHand(hand_);
}

bool DPKIntDrag::KeepOpen(const std::vector<Opening>& openings) {
    const std::size_t before = openings_.size();
    // The centre alone identifies an arc; a second opening with the same centre is dropped, even
    // if its ends or its angle differ. The number rises only when something was added, so it tells
    // whether the list is still the same.
    for (const Opening& opening : openings)
        if (std::ranges::find(openings_, opening.centre, &Opening::centre) == openings_.end())
            openings_.push_back(opening);
    if (openings_.size() == before) return false;
    ++openingsNumber_;
    return true;
}

void DPKIntDrag::LetGoOfOpened() {
    constexpr double byFar = 1.5;
    const auto isOpened = [](const Opening& arc) {
        const Geo2DPoint from = arc.from->Place() - arc.centre->Place(), to = arc.to->Place() - arc.centre->Place();
        const double angle = std::atan2(from.x * to.y - from.y * to.x, from.x * to.x + from.y * to.y);
        // Multiplying by least removes the sign of the way round. With least = -0.1, an angle of
        // -0.2 gives 0.02 > 0.015 and the arc is let go, while +0.2 gives -0.02 and it stays.
        return angle * arc.least > byFar * arc.least * arc.least;
    };
    if (std::erase_if(openings_, isOpened) > 0) ++openingsNumber_;
}

void DPKIntDrag::LetGoOfAll() {
    openings_.clear();
    ++openingsNumber_;
}

void DPKIntDrag::ForgetStep() {
    for (const auto& [problem, memory] : memories_) memory->ForgetStep();
}

DPKValues DPKIntDrag::TargetOf(const DPKIntGeoObject& object, const Geo2DMotion& motion) const {
    if (const auto target = targets_.find(&object); target != targets_.end()) return target->second;
    DPKValues moved = object.Values();
    object.Transform(&moved, motion);
    return moved;
}
