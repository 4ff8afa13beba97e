/*
 * Declares a discrete and its usage, the record that ties a job to a discrete and states how much
 * is consumed. The usage links to the discrete, the job and perhaps a variable, while the discrete
 * lists the usages that point to it.
 */
#pragma once

#include "scheduler/model/IQXDiscrete.h"
#include "scheduler/model/TQXStruct.h"

class TQXDiscreteUsage;
class TQXJob;

class TQXDiscrete : public TQXStruct, public virtual IQXDiscrete {
public:
    TQXDiscrete(TQXProject* project, TQXClass& discreteClass);
    TQXDiscrete(const TQXDiscrete& other);
    ~TQXDiscrete() override;

    IQXDiscrete& clone() const override { return makeWorkingCopy(*this); }
    // Deletes the object itself, so it is meant for heap objects such as those from clone.
    void destroy() const override { delete this; }
    IQXDiscrete& copy(const IQXDiscrete& other) override;
    const IQXObjectContainer<IQXDiscreteUsage>& getDiscreteUsages() const override { return usages; }
    IQXObjectContainer<IQXDiscreteUsage>& getDiscreteUsages() override { return usages; }

    TQXObjectContainer<IQXDiscreteUsage, TQXDiscreteUsage> usages; // those whose discrete this is
};

class TQXDiscreteUsage : public TQXComponent, public virtual IQXDiscreteUsage {
public:
    TQXDiscreteUsage(TQXProject* project, TQXJob* job);

    TQXDiscreteUsageType getType() const override { return type; }
    void setDiscrete(IQXDiscrete* newDiscrete) override;
    const IQXDiscrete* getDiscrete() const override { return discrete.get(); }
    IQXDiscrete* getDiscrete() override { return discrete.get(); }
    void setConsumptionVariable(const IQXVariable& newVariable) override;
    // May still return a variable set earlier although a value now counts, so ask getType first.
    const IQXVariable* getConsumptionVariable() const override { return variable.get(); }
    void setConsumptionValue(const TIValue& newValue) override;
    const TIValue& getConsumptionValue() const override { return value; }
    TIValue& getConsumptionValue() override { return value; }
    void setJob(IQXJob* newJob) override;
    const IQXJob* getJob() const override;
    IQXJob* getJob() override;

    // Change it through setDiscrete: writing the link directly would leave the usages lists of the
    // old and new discrete as they were.
    TQXLink<TQXDiscrete> discrete;
    TQXLink<TQXVariable> variable;
    TQXLink<TQXJob> job;

private:
    // A new usage consumes the value 0 until a setter says otherwise.
    TQXDiscreteUsageType type = dutValue;
    TIValue value;
};
