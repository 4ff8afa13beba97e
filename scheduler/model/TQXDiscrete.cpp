/*
 * Connects discretes with the usages that consume them. setDiscrete keeps both sides in step, the
 * link in the usage and the list in the discrete. A usage takes its consumption from a value or a
 * variable, whichever was set last.
 */
#include "scheduler/model/TQXDiscrete.h"

#include "scheduler/model/TQXProject.h"

TQXDiscrete::TQXDiscrete(TQXProject* project, TQXClass& discreteClass)
    : TQXStruct(project, discreteClass), usages(this, usages.referring) {
    setObjectType(otDiscrete);
}

TQXDiscrete::TQXDiscrete(const TQXDiscrete& other) : TQXStruct(other), usages(this, usages.referring) {
    // The copy lists the same usage objects; their own links still lead to the original.
    usages.share(other.usages);
}

TQXDiscrete::~TQXDiscrete() = default;

IQXDiscrete& TQXDiscrete::copy(const IQXDiscrete& other) {
    if (copyStruct(implementation<const TQXDiscrete>(other))) sendNotification(atCopy);
    return *this;
}

TQXDiscreteUsage::TQXDiscreteUsage(TQXProject* project, TQXJob* job)
    : TQXComponent(project, false), discrete(*this), variable(*this), job(*this, job), value(iint(0), getFormat()) {
    setObjectType(otDiscreteUsage);
}

void TQXDiscreteUsage::setDiscrete(IQXDiscrete* newDiscrete) {
    auto* next = dynamic_cast<TQXDiscrete*>(newDiscrete);
    // Setting the same discrete again, or null over null, changes nothing and notifies nobody.
    if (next == discrete.get()) return;
    // The old discrete must drop the usage before the link is overwritten, since only the link
    // leads to it.
    if (discrete) discrete->usages.remove(*this);
    discrete = next;
    if (next) next->usages.append(*this);
    sendNotification(atChange);
}

void TQXDiscreteUsage::setConsumptionVariable(const IQXVariable& newVariable) {
    type = dutVariable;
    variable = const_cast<TQXVariable*>(implementation<const TQXVariable>(&newVariable));
    sendNotification(atChange);
}

// The variable link stays as it was; type alone tells which of the two counts.
void TQXDiscreteUsage::setConsumptionValue(const TIValue& newValue) {
    type = dutValue;
    value.set(newValue);
    sendNotification(atChange);
}

// Sets the link only; entering the usage in the job's list is up to TQXJob.
void TQXDiscreteUsage::setJob(IQXJob* newJob) { job = implementation<TQXJob>(newJob); }
const IQXJob* TQXDiscreteUsage::getJob() const { return job.get(); }
IQXJob* TQXDiscreteUsage::getJob() { return job.get(); }
