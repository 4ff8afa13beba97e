#pragma once

#include "scheduler/model/IQXComponent.h"

// A named, typed value: a variable of the project, the slot of a class, or the slot of a struct.
class IQXVariable : public virtual IQXComponent {
public:
    // A temporary copy, to be released with destroy.
    virtual IQXVariable& clone() const = 0;
    virtual void destroy() const = 0;
    virtual IQXVariable& copy(const IQXVariable& other) = 0;

    // The struct that a slot belongs to; nil for any other variable.
    virtual TUid getStructID() const = 0;

    virtual void setKind(TQXVariableKind kind, TQXVariableType type) = 0;
    virtual TQXVariableKind getKind() const = 0;

    // The value is converted; an empty or zero one becomes undefined.
    virtual void setType(TQXVariableType type) = 0;
    virtual TQXVariableType getType() const = 0;

    // The value is converted to the variable's type.
    virtual bool setValue(const TIValue& value) = 0;
    virtual const TIValue& getValue() const = 0;
    virtual TIValue& getValue() = 0;
};

// A slot that a class gives to each of its structs, with the value they start with.
class IQXClassSlot : public virtual IQXVariable {
public:
    virtual const IQXClass& getClass() const = 0;
    virtual IQXClass& getClass() = 0;
};

// The slot of a struct. It bears the identifier of its class slot, so it is unique only within the struct, and reads
// its name, description, kind and type from there.
class IQXSlot : public virtual IQXVariable {
public:
    virtual const IQXStruct& getStruct() const = 0;
    virtual IQXStruct& getStruct() = 0;
    virtual const IQXClassSlot& getBaseSlot() const = 0;
    virtual IQXClassSlot& getBaseSlot() = 0;
};
