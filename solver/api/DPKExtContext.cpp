#include "solver/api/DPKExtContext.h"

#include "solver/api/DPKArcs.h"
#include "solver/api/DPKDecomposition.h"
#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/core/DPKIntFigures.h"
#include "solver/core/DPKIntLine.h"

#include <cstdlib>

namespace {

// A switch is on as soon as its variable is defined, whatever the value.
bool IsDefined(const char* variable) { return std::getenv(variable) != nullptr; }

} // namespace

DPKExtContext::DPKExtContext(double linearTolerance, double angularTolerance, DPKRequestCallback callback)
    : DPKIntModel(linearTolerance, angularTolerance),
      journal_(linearTolerance, angularTolerance),
      requestCallback_(callback) {
    defaultRigidSet_ = std::make_unique<DPKExtRigidSet>(*this, DPKObjectData{});
    defaultRigidSet_->Translate();
    SetFramePoint(defaultRigidSet_->GetFramePoint());

    DPKSolveOptions& options = Options();
    options.vDecomposition = !IsDefined("DPKNOVD");
    options.geoComponenting = !IsDefined("DPKNOWD");
    options.simplification = !IsDefined("DPKNOSMPL");
    options.agClustering = IsDefined("DPKAGD");
    options.retryFailed = IsDefined("DPKRE");
    options.strictRigidParts = !IsDefined("DPKNOSHR");
    options.weakRigidParts = !IsDefined("DPKNOWHR");
    if (const char* mode = std::getenv("DPKThread")) solveMode_ = std::atoi(mode);
}

// What refers to other objects goes before them: clusters, then constraints, then geometry and what the model lists.
DPKExtContext::~DPKExtContext() {
    decomposition_.reset();
    std::vector<std::unique_ptr<DPKExtObject>> constraints, geometry;
    for (DPKHandle handle = objects_.End(); handle-- > 1;)
        if (DPKExtObject* object = GetObject(handle))
            (object->IsConstraint() ? constraints : geometry).emplace_back(object);
    for (const auto& constraint : constraints) constraint->ReleaseInternal();
    constraints.clear();
}

DPKCluster& DPKExtContext::root() const { return decomposition_->Root(); }

void DPKExtContext::changeStructure() {
    decomposition_.reset();
    figures_.reset();
    forgetSurplus();
    SetPending(DPKPending::Structure | DPKPending::Values);
}

uint32_t DPKExtObject::GetState() const { return context_.records_[handle_].state; }
void DPKExtObject::SetState(uint32_t state) { context_.records_[handle_].state = state; }

DPKIntLine* DPKExtContext::FrameLineX() const { return defaultRigidSet_->GetFrameLineX(); }
DPKIntLine* DPKExtContext::FrameLineY() const { return defaultRigidSet_->GetFrameLineY(); }

DPKAbortCallback DPKExtContext::SetAbortCallback(DPKAbortCallback callback, void* userValue) {
    SetAbort(callback, userValue);
    return std::exchange(abortCallback_, callback);
}
