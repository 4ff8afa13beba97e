#include "solver/api/constraint_classes.h"

#include "solver/api/DPKExtDistance.h"
#include "solver/api/DPKExtFixation.h"

namespace {

template <typename Class>
std::unique_ptr<DPKExtConstraint> Make(DPKExtContext& context, const DPKObjectData& data) {
    return std::make_unique<Class>(context, data);
}

constexpr DPKConstraintClass classes[] = {
    {DPK_FIXATION, DPKKinds::Any, 0, 0, Make<DPKExtFixation>},
    {DPK_DISTANCE, DPKKinds::Any, DPKKinds::Any, 0, Make<DPKExtDistance>},
};

} // namespace

std::span<const DPKConstraintClass> DPKConstraintClasses() { return classes; }
