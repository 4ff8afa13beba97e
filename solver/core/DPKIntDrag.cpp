#include "solver/core/DPKIntDrag.h"

#include "solver/core/DPKIntGeoObject.h"
#include "solver/foundation/DPKEPDragMemory.h"
#include "solver/foundation/DPKNumericProblem.h"

DPKIntDrag::DPKIntDrag() = default;
DPKIntDrag::~DPKIntDrag() = default;

void DPKIntDrag::Begin(uint64_t number) {
    memories_.clear();
    handWay_ = std::numeric_limits<double>::infinity();
    number_ = number;
}

void DPKIntDrag::Remember(const DPKCluster& cluster, std::size_t reach, const std::vector<int>& order,
                          DPKNumericProblem& problem) {
    std::shared_ptr<DPKEPDragMemory>& memory = memories_[{&cluster, reach, order, problem.VariableCount()}];
    if (!memory) memory = std::make_shared<DPKEPDragMemory>();
    memory->SetHandWay(handWay_);
    problem.RememberIn(memory);
}

void DPKIntDrag::SetTargets(Targets targets, double handWay) {
    targets_ = std::move(targets);
    handWay_ = handWay;
    for (const auto& [problem, memory] : memories_) memory->SetHandWay(handWay);
}

void DPKIntDrag::ForgetWay() {
    for (const auto& [problem, memory] : memories_) memory->ForgetWay();
}

DPKValues DPKIntDrag::TargetOf(const DPKIntGeoObject& object, const Geo2DMotion& motion) const {
    if (const auto target = targets_.find(&object); target != targets_.end()) return target->second;
    DPKValues moved = object.Values();
    object.Transform(&moved, motion);
    return moved;
}
