#pragma once

#include "scheduler/model/IQXStruct.h"
#include "scheduler/model/TQXCompound.h"
#include "scheduler/model/TQXVariable.h"

class TQXClass;
class TQXClassSlot;
class TQXQuantityUsage;
class TQXStruct;

// The slot's own name, description, kind and type are hidden by those of the class slot.
class TQXSlot : public TQXVariable, public virtual IQXSlot {
public:
    TQXSlot(TQXProject* project, TQXClassSlot& baseSlot, TQXStruct& owner);
    TQXSlot(const TQXSlot& other);

    TUid getStructID() const override;
    TQXVariableKind getKind() const override;
    TQXVariableType getType() const override;
    const dstring& getName() const override;
    const dstring& getDescr() const override;
    const dstring& getStoredName() const override { return getName(); }
    const IQXStruct& getStruct() const override;
    IQXStruct& getStruct() override;
    const IQXClassSlot& getBaseSlot() const override;
    IQXClassSlot& getBaseSlot() override;

    TQXLink<TQXClassSlot> baseSlot;
};

class TQXStruct : public TQXCompound, public virtual IQXStruct {
public:
    // With one slot for each slot of the class.
    TQXStruct(TQXProject* project, TQXClass& baseClass);
    TQXStruct(const TQXStruct& other);
    ~TQXStruct() override;

    const IQXClass& getBaseClass() const override;
    IQXClass& getBaseClass() override;
    const IQXObjectContainer<IQXSlot>& getSlots() const override { return slots; }
    IQXObjectContainer<IQXSlot>& getSlots() override { return slots; }
    const IQXObjectContainer<IQXQuantityUsage>& getQuantities() const override { return quantities; }
    IQXObjectContainer<IQXQuantityUsage>& getQuantities() override { return quantities; }
    IQXQuantityUsage& attachQuantity(IQXQuantity& quantity, const TIValue& consumption,
                                     TQXConsumptionType type) override;
    IQXQuantityUsage& attachQuantity(IQXQuantity& quantity, const IQXVariable& consumption,
                                     TQXConsumptionType type) override;
    void attachQuantity(IQXQuantityUsage& usage) override;
    void detachQuantity(const IQXQuantityUsage& usage) override;

    // The class has a new slot, or loses one.
    void addSlot(TQXClassSlot& classSlot);
    void delSlot(TQXClassSlot& classSlot);

    TQXSlot* findSlot(const TQXClassSlot& classSlot) const;

    // A working copy outlives its class: it goes on as a struct of the standard class, with the slots of that.
    void rebase(TQXClass& standard);

    TQXLink<TQXClass> baseClass;
    TQXObjectContainer<IQXSlot, TQXSlot> slots;
    TQXObjectContainer<IQXQuantityUsage, TQXQuantityUsage> quantities;

protected:
    // Takes the other's name, description, properties and the values of the slots that both have. False, and nothing
    // done, when it is this struct.
    bool copyStruct(const TQXStruct& other);
};
