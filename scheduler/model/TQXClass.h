#pragma once

#include "scheduler/model/IQXClass.h"
#include "scheduler/model/TQXCompound.h"
#include "scheduler/model/TQXVariable.h"

class TQXClass;

class TQXClassSlot : public TQXVariable, public virtual IQXClassSlot {
public:
    TQXClassSlot(TQXProject* project, TQXVariableKind kind, TQXVariableType type, TQXClass& owner);

    const IQXClass& getClass() const override;
    IQXClass& getClass() override;

    // Type and name reach the slots of all structs of the class; the value is only what new ones start with.
    IQXVariable& copy(const IQXVariable& other) override;
    void setType(TQXVariableType type) override;
    bool setName(const dstring& name) override;

    // Takes the other's contents without telling anybody of the copy.
    void assign(const TQXVariable& other);

    void makePredefined(const TUid& id, const dstring& name, const dstring& descr);
};

class TQXClass : public TQXCompound, public virtual IQXClass {
public:
    // One of the standard classes, by its fixed identifier.
    TQXClass(TQXProject* project, const TUid& id);

    // A class of its own that starts with copies of the other's slots and statements.
    TQXClass(TQXProject* project, const TQXClass& base);

    TQXClass(const TQXClass& other);
    ~TQXClass() override;

    IQXClass& clone() const override { return makeWorkingCopy(*this); }
    void destroy() const override { delete this; }
    IQXClass& copy(const IQXClass& other) override;
    TUid getBaseClass() const override { return baseClass; }
    const IQXObjectContainer<IQXClassSlot>& getSlots() const override { return slots; }
    IQXObjectContainer<IQXClassSlot>& getSlots() override { return slots; }
    IQXClassSlot& addSlot(TQXVariableKind kind, TQXVariableType type) override;
    bool delSlot(const IQXClassSlot& slot) override;
    void initSlots() override;
    void initValues(); // of the slots that a standard class has in every project

    TQXObjectContainer<IQXClassSlot, TQXClassSlot> slots;

private:
    bool destroySlot(TQXClassSlot& slot);

    TUid baseClass; // the standard class at the root of the line
};
