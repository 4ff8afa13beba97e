#pragma once

#include "scheduler/model/IQXCompound.h"
#include "scheduler/model/IQXVariable.h"

// An instance of a class, with a value for each of its slots, and the quantities that it consumes. Jobs, resources,
// quantities and discretes are structs.
class IQXStruct : public virtual IQXCompound {
public:
    virtual const IQXClass& getBaseClass() const = 0;
    virtual IQXClass& getBaseClass() = 0;

    virtual const IQXObjectContainer<IQXSlot>& getSlots() const = 0;
    virtual IQXObjectContainer<IQXSlot>& getSlots() = 0;

    virtual const IQXObjectContainer<IQXQuantityUsage>& getQuantities() const = 0;
    virtual IQXObjectContainer<IQXQuantityUsage>& getQuantities() = 0;

    // The project owns the usage; detaching leaves it there.
    virtual IQXQuantityUsage& attachQuantity(IQXQuantity& quantity, const TIValue& consumption,
                                             TQXConsumptionType type) = 0;
    virtual IQXQuantityUsage& attachQuantity(IQXQuantity& quantity, const IQXVariable& consumption,
                                             TQXConsumptionType type) = 0;
    virtual void attachQuantity(IQXQuantityUsage& usage) = 0;
    virtual void detachQuantity(const IQXQuantityUsage& usage) = 0;
};
