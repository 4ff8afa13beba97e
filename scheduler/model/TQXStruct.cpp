/*
 * Makes structs from a class, with one slot for each class slot, and follows the class when it
 * gains or loses one. A slot has its own value but reads its name, description, kind and type
 * through the link to the class slot. The struct owns its slots, while the quantity usages in its
 * list are merely referred to. Slots are matched by link in findSlot, by identifier in rebase and
 * by position in copyStruct.
 */
#include "scheduler/model/TQXStruct.h"

#include "scheduler/model/TQXProject.h"

TQXSlot::TQXSlot(TQXProject* project, TQXClassSlot& baseSlot, TQXStruct& owner)
    : TQXVariable(project, baseSlot.getKind(), baseSlot.getType()), baseSlot(*this, &baseSlot) {
    setOwner(&owner);
    setObjectType(otSlot);
    value = baseSlot.getValue();
    // The slot shares the identifier of its class slot, so slots of different structs can have the
    // same one; getStructID tells them apart. rebase relies on this match.
    setID(baseSlot.getID());
}

TQXSlot::TQXSlot(const TQXSlot& other) : TQXVariable(other), baseSlot(*this, other.baseSlot.get()) {}

TUid TQXSlot::getStructID() const { return owner->getID(); }
// This and the next getters dereference the link unchecked, so a slot must not be left without a
// class slot.
TQXVariableKind TQXSlot::getKind() const { return baseSlot->getKind(); }
TQXVariableType TQXSlot::getType() const { return baseSlot->getType(); }
const dstring& TQXSlot::getName() const { return baseSlot->getName(); }
const dstring& TQXSlot::getDescr() const { return baseSlot->getDescr(); }
const IQXStruct& TQXSlot::getStruct() const { return static_cast<const TQXStruct&>(*owner); }
IQXStruct& TQXSlot::getStruct() { return static_cast<TQXStruct&>(*owner); }
const IQXClassSlot& TQXSlot::getBaseSlot() const { return *baseSlot; }
IQXClassSlot& TQXSlot::getBaseSlot() { return *baseSlot; }

TQXStruct::TQXStruct(TQXProject* project, TQXClass& baseClass)
    : TQXCompound(project),
      baseClass(*this, &baseClass),
      slots(this, slots.owning),
      quantities(this, quantities.referring) {
    setObjectType(otStruct);
    for (int i = 0; i < baseClass.slots.size(); ++i) slots.append(*new TQXSlot(project, *baseClass.slots.at(i), *this));
}

TQXStruct::TQXStruct(const TQXStruct& other)
    : TQXCompound(other),
      baseClass(*this, other.baseClass.get()),
      slots(this, slots.owning),
      quantities(this, quantities.referring) {
    slots.copy(other.slots);
    // Both structs then refer to the same usages, whereas the slots above are copied.
    quantities.share(other.quantities);
}

TQXStruct::~TQXStruct() = default;

const IQXClass& TQXStruct::getBaseClass() const { return *baseClass; }
IQXClass& TQXStruct::getBaseClass() { return *baseClass; }

// The project creates the usage and the struct only lists it. The notification waits until struct,
// quantity and consumption are set, so listeners see a complete usage.
IQXQuantityUsage& TQXStruct::attachQuantity(IQXQuantity& quantity, const TIValue& consumption,
                                            TQXConsumptionType type) {
    IQXQuantityUsage& usage = project->createQuantityUsage(type);
    quantities.append(implementation<TQXQuantityUsage>(usage));
    usage.setStruct(this);
    usage.setQuantity(&quantity);
    usage.setConsumptionValue(consumption);
    sendNotification(atAttach, &usage);
    return usage;
}

// Same steps, but the consumption comes from a variable instead of a given value.
IQXQuantityUsage& TQXStruct::attachQuantity(IQXQuantity& quantity, const IQXVariable& consumption,
                                            TQXConsumptionType type) {
    IQXQuantityUsage& usage = project->createQuantityUsage(type);
    quantities.append(implementation<TQXQuantityUsage>(usage));
    usage.setStruct(this);
    usage.setQuantity(&quantity);
    usage.setConsumptionVariable(consumption);
    sendNotification(atAttach, &usage);
    return usage;
}

// Takes a usage that exists already and sets just its struct; quantity and consumption are left as
// they are.
void TQXStruct::attachQuantity(IQXQuantityUsage& usage) {
    quantities.append(implementation<TQXQuantityUsage>(usage));
    usage.setStruct(this);
    sendNotification(atAttach, &usage);
}

void TQXStruct::detachQuantity(const IQXQuantityUsage& usage) {
    const auto& own = implementation<const TQXQuantityUsage>(usage);
    // A usage that is not in the list is ignored without a notification.
    if (quantities.indexOf(own) < 0) return;
    sendNotification(atDetach, &usage);
    quantities.remove(own);
}

void TQXStruct::addSlot(TQXClassSlot& classSlot) {
    auto* slot = new TQXSlot(project, classSlot, *this);
    slots.append(*slot);
    sendNotification(slot, atCreate, nullptr);
    sendNotification(atAttach, slot);
}

void TQXStruct::delSlot(TQXClassSlot& classSlot) {
    TQXSlot* slot = findSlot(classSlot);
    if (!slot) return;
    // Done first, while the slot is still whole and in the struct. A temporary struct skips it.
    if (!isTemporary()) project->releaseVariable(*slot);
    sendNotification(slot, atDestroy, nullptr);
    sendNotification(atDetach, slot);
    slots.remove(*slot);
    delete slot;
}

TQXSlot* TQXStruct::findSlot(const TQXClassSlot& classSlot) const {
    for (int i = 0; i < slots.size(); ++i)
        if (slots.at(i)->baseSlot.get() == &classSlot) return slots.at(i);
    return nullptr;
}

void TQXStruct::rebase(TQXClass& standard) {
    baseClass = &standard;
    for (TQXSlot* slot : slots.all()) {
        // The lookup by identifier finds the slot of the standard class that corresponds to the
        // old one; a slot without a counterpart gets an empty link.
        slot->baseSlot = standard.slots.at(standard.slots.indexOf(slot->getID()));
        if (!slot->baseSlot) delete slot;
    }
}

bool TQXStruct::copyStruct(const TQXStruct& other) {
    if (this == &other) return false;
    TQXCompound::operator=(other);
    // Pairs slots by position up to the shorter list: with 3 slots here and 5 in the other,
    // positions 0 to 2 are copied. The base class and the quantities are not changed.
    for (int i = 0; i < std::min(slots.size(), other.slots.size()); ++i)
        slots.at(i)->setValue(other.slots.at(i)->getValue());
    sendNotification(atCopy);
    return true;
}
