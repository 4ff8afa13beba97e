/*
 * Declares a quantity with its breaks, and the usage that says how much of a quantity a consumer
 * takes. The quantity owns the breaks in its container, whereas the usage merely links to its
 * quantity, variable and consumer, which live on their own. The amount of a usage is either a
 * variable or a fixed value, and the setter called last decides which, as getType() then reports.
 */
#pragma once

#include "scheduler/model/IQXQuantity.h"
#include "scheduler/model/TQXStruct.h"

// A pair of a whole-number time and a real addition. The setters write into the two values made by
// the constructor, so references from the getters stay good as long as the break lives.
class TQXBreak : public TQXObject, public virtual IQXBreak {
public:
    explicit TQXBreak(TQXProject* project);

    void setTime(const TIValue& value) override { time.set(value); }
    const TIValue& getTime() const override { return time; }
    TIValue& getTime() override { return time; }
    void setAddition(const TIValue& value) override { addition.set(value); }
    const TIValue& getAddition() const override { return addition; }
    TIValue& getAddition() override { return addition; }

private:
    TIValue time;
    TIValue addition;
};

class TQXQuantity : public TQXStruct, public virtual IQXQuantity {
public:
    TQXQuantity(TQXProject* project, TQXClass& quantityClass);
    TQXQuantity(const TQXQuantity& other);

    IQXQuantity& clone() const override { return makeWorkingCopy(*this); }
    // Deletes the object itself, so it must have been made with new, and nobody may touch it after
    // the call.
    void destroy() const override { delete this; }
    IQXQuantity& copy(const IQXQuantity& other) override;
    const IQXObjectContainer<IQXBreak>& getBreaks() const override { return breaks; }
    IQXObjectContainer<IQXBreak>& getBreaks() override { return breaks; }
    IQXBreak& addBreak() override;
    IQXBreak& addBreak(const TIValue& time, const TIValue& addition) override;
    bool delBreak(const IQXBreak& item) override;
    void initBreaks() override;

private:
    void destroyBreak(int position);

    TQXObjectContainer<IQXBreak, TQXBreak> breaks; // in the order in which they were added, not in that of time
};

class TQXQuantityUsage : public TQXComponent, public virtual IQXQuantityUsage {
public:
    TQXQuantityUsage(TQXProject* project, TQXConsumptionType consumptionType, TQXStruct* consumer);

    TQXQuantityUsageType getType() const override { return type; }
    void setQuantity(IQXQuantity* newQuantity) override;
    const IQXQuantity* getQuantity() const override { return quantity.get(); }
    IQXQuantity* getQuantity() override { return quantity.get(); }
    void setConsumptionType(TQXConsumptionType newType) override;
    TQXConsumptionType getConsumptionType() const override { return consumptionType; }
    void setConsumptionVariable(const IQXVariable& newVariable) override;
    const IQXVariable* getConsumptionVariable() const override { return variable.get(); }
    void setConsumptionValue(const TIValue& newValue) override;
    const TIValue& getConsumptionValue() const override { return value; }
    TIValue& getConsumptionValue() override { return value; }
    void setStruct(IQXStruct* newConsumer) override;
    const IQXStruct* getStruct() const override { return consumer.get(); }
    IQXStruct* getStruct() override { return consumer.get(); }

    // Each of these links turns null when its target is destroyed, so what the getters return has
    // to be checked for null before use.
    TQXLink<TQXQuantity> quantity;
    TQXLink<TQXVariable> variable;
    TQXLink<TQXStruct> consumer;

private:
    // A new usage thus starts with a fixed value, 0.0, until one of the consumption setters is
    // called.
    TQXQuantityUsageType type = qutValue;
    TQXConsumptionType consumptionType;
    TIValue value;
};
