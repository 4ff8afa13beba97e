#pragma once

#include "scheduler/engine/IQXEVariable.h"

#include <string>

class IQXEConstraint;

// Something with named slots: variables that belong together, and constraints on them.
class IQXEStruct : public virtual IQXEObject {
public:
    // Both answer 1 when added, 2 when already there (slots: the name), 0 for null.
    virtual int QXIAddSlot(IQXEVariable* slot) = 0;
    virtual IQXEVariable* QXIGetSlot(const char* name) = 0;
    virtual int QXIAddConstraint(IQXEConstraint* constraint) = 0;

    // A free-hand constraint in the solver's own notation, with the slots as its variables. As in the
    // scheduler, AddFHC answers what the solver has against it and CheckFHC answers 0 when the solver accepts it.
    virtual std::string AddFHC(const char* name, const char* text) = 0;
    virtual int CheckFHC(const char* name, const char* text) = 0;
};

// A template: each object of the class gets slots and constraints of its own.
class IQXEClass : public virtual IQXEStruct {};

class IQXEStructObject : public virtual IQXEStruct {};
