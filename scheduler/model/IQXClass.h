#pragma once

#include "scheduler/model/IQXCompound.h"
#include "scheduler/model/IQXVariable.h"

// A kind of job, resource, quantity or discrete: the slots of each and the statements that hold for all. A class made
// from another starts as a copy of it and goes its own way from then on.
class IQXClass : public virtual IQXCompound {
public:
    // A temporary copy, to be released with destroy.
    virtual IQXClass& clone() const = 0;
    virtual void destroy() const = 0;
    virtual IQXClass& copy(const IQXClass& other) = 0;

    // The standard class at the root of the line, never a user class between.
    virtual TUid getBaseClass() const = 0;

    virtual const IQXObjectContainer<IQXClassSlot>& getSlots() const = 0;
    virtual IQXObjectContainer<IQXClassSlot>& getSlots() = 0;

    // Changes of the slots reach every struct of this very class.
    virtual IQXClassSlot& addSlot(TQXVariableKind kind, TQXVariableType type) = 0;
    virtual bool delSlot(const IQXClassSlot& slot) = 0;
    virtual void initSlots() = 0;
};
