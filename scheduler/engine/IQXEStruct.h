#pragma once

#include "scheduler/engine/IQXEVariable.h"

class IQXEConstraint;

// Something with named slots: variables that belong together, and constraints on them.
class IQXEStruct : public virtual IQXEObject {
public:
    // Both answer 1 when added, 2 when already there (slots: the name), 0 for null.
    virtual int QXIAddSlot(IQXEVariable* slot) = 0;
    virtual IQXEVariable* QXIGetSlot(const char* name) = 0;
    virtual int QXIAddConstraint(IQXEConstraint* constraint) = 0;

    // Free-hand constraints in the solver's own notation, with the slots as their variables; otherwise as in the
    // scheduler.
    virtual void AddFHC(const char* name, const char* text) = 0;
    virtual int CheckFHC(const char* name, const char* text) = 0;
};

// A template: each object of the class gets slots and constraints of its own.
class IQXEClass : public virtual IQXEStruct {};

class IQXEStructObject : public virtual IQXEStruct {};
