/*
 * Builds the classes of a project and keeps their slots. A constant table describes the standard
 * classes; one constructor builds a class from its table entry, another derives a new class by
 * copying the slots and statements of an existing one. Added and removed slots, and changes of a
 * slot's type or name, are passed on to the project. destroySlot refuses predefined slots, and
 * initValues relies on that, because it looks them up by identifier and uses them unchecked.
 */
#include "scheduler/model/TQXClass.h"

#include "scheduler/model/IQXSession.h"
#include "scheduler/model/TQXProject.h"
#include "scheduler/model/TQXUid.h"

namespace {

// One row becomes one predefined slot. The starting value is not stored here, because it depends
// on the limits of the session; startValue works it out.
struct StandardSlot {
    TUid id;
    const char* name;
    TQXVariableKind kind;
    TQXVariableType type;
    const char* descr;
};

struct StandardClass {
    TUid id;
    TQXObjectType type;
    const char* name;
    const char* descr;
    std::vector<StandardSlot> slots;
};

// Built at the first call and kept until the program ends. The order of the rows counts: it
// becomes the order of the slots, and TQXClass::copy pairs slots by position.
const std::vector<StandardClass>& standardClasses() {
    static const std::vector<StandardClass> classes = {
        {idStandardJC,
         otJobClass,
         "StdJobClass",
         "Standard job class with Start/Finish/Duration slots",
         {{idStandardJC_StartSlot, "Start", vkTime, vtIntervalInteger, "Interval job start value"},
          {idStandardJC_FinishSlot, "Finish", vkTime, vtIntervalInteger, "Interval job finish value"},
          {idStandardJC_DurationSlot, "Duration", vkDuration, vtIntervalInteger, "Interval job duration value"}}},
        {idStandardRC, otResourceClass, "StdResClass", "Standard resource class without slots", {}},
        {idStandardQC,
         otQuantityClass,
         "StdCResClass",
         "Standard consumable resource class with Quantity slots",
         {{idStandardQC_InitialQuantitySlot, "InitialQuantity", vkVolume, vtIntervalReal,
           "Interval consumable resource initial quantity value"},
          {idStandardQC_QuantitySlot, "Quantity", vkVolume, vtIntervalReal,
           "Interval consumable resource quantity value"},
          {idStandardQC_ConsumptionSlot, "Consumption", vkVolume, vtIntervalReal,
           "Interval consumable resource consumption"}}},
        {idStandardDC,
         otDiscreteClass,
         "StdDResClass",
         "Standard discrete resource class with Capacity slot",
         {{idStandardDC_CapacitySlot, "Capacity", vkVolume, vtIntervalInteger, "Interval discrete resource capacity"}}},
    };
    return classes;
}

// Slots start open upwards, but a discrete resource has room for one.
TIValue startValue(const StandardClass& item, const StandardSlot& slot, const IQXSession& session) {
    // This test must come first: Capacity is an interval integer too and would otherwise start as
    // 0 to getIntInf() instead of 1.
    if (item.type == otDiscreteClass) return TIValue(iint(1));
    if (slot.type == vtIntervalInteger) return TIValue(iint(0, session.getIntInf()));
    return TIValue(ireal(0.0, session.getRealInf()));
}

} // namespace

TQXClassSlot::TQXClassSlot(TQXProject* project, TQXVariableKind kind, TQXVariableType type, TQXClass& owner)
    : TQXVariable(project, kind, type) {
    // getClass casts the owner to TQXClass without a check, so the owner must be set here and be a
    // class.
    setOwner(&owner);
    setObjectType(otClassSlot);
}

const IQXClass& TQXClassSlot::getClass() const { return static_cast<const TQXClass&>(*owner); }
IQXClass& TQXClassSlot::getClass() { return static_cast<TQXClass&>(*owner); }

// Announces the copy, which assign does not. TQXClass::copy therefore calls assign for its slots
// and sends a single atCopy for the whole class.
IQXVariable& TQXClassSlot::copy(const IQXVariable& other) {
    const auto& source = implementation<const TQXVariable>(other);
    if (this == &source) return *this;
    assign(source);
    sendNotification(atCopy);
    return *this;
}

void TQXClassSlot::assign(const TQXVariable& other) {
    // Remembered before the assignment overwrites it. The project is called only when the type
    // really differs, say from interval integer to interval real.
    const TQXVariableType before = getType();
    TQXVariable::operator=(other);
    if (getType() != before) project->changeSlotType(*this, getType());
}

// Unlike assign, this calls the project even when the type stays the same.
void TQXClassSlot::setType(TQXVariableType type) {
    TQXVariable::setType(type);
    project->changeSlotType(*this, type);
}

bool TQXClassSlot::setName(const dstring& name) {
    // A refused name ends here, before the project hears of it.
    if (!TQXVariable::setName(name)) return false;
    project->changeSlot(*this, atRename);
    return true;
}

void TQXClassSlot::makePredefined(const TUid& id, const dstring& name, const dstring& descr) {
    setPredefined(id);
    storeTexts(name, descr);
}

TQXClass::TQXClass(TQXProject* project, const TUid& id)
    : TQXCompound(project), slots(this, slots.owning), baseClass(id) {
    // Must come before initValues, which finds its table entry through getID().
    setPredefined(id);
    for (const StandardClass& item : standardClasses()) {
        if (item.id != id) continue;
        setObjectType(item.type);
        storeTexts(item.name, item.descr);
        for (const StandardSlot& slot : item.slots) {
            auto* own = new TQXClassSlot(project, slot.kind, slot.type, *this);
            own->makePredefined(slot.id, slot.name, slot.descr);
            slots.append(*own);
        }
    }
    // Has to wait until the slots are appended, since it looks up each of them. An identifier
    // outside the table leaves the class without slots, and this does nothing.
    initValues();
}

// Takes over the other's baseClass, not its identifier, so a class derived from a class derived
// from StdJobClass still answers idStandardJC.
TQXClass::TQXClass(TQXProject* project, const TQXClass& base)
    : TQXCompound(project), slots(this, slots.owning), baseClass(base.baseClass) {
    setObjectType(base.getObjectType());
    slots.copy(base.slots);
    statements.copy(base.statements);
    for (TQXStatement* statement : statements.all()) statement->makeDistinct();
}

// The statements come with the base's copy constructor; only the slots are left to copy here.
TQXClass::TQXClass(const TQXClass& other) : TQXCompound(other), slots(this, slots.owning), baseClass(other.baseClass) {
    slots.copy(other.slots);
}

TQXClass::~TQXClass() = default;

IQXClass& TQXClass::copy(const IQXClass& other) {
    const auto& source = implementation<const TQXClass>(other);
    if (this == &source) return *this;
    TQXCompound::operator=(source);
    baseClass = source.baseClass;
    // Pairs slots by position and stops at the shorter list: with 3 slots here and 5 in the
    // source, the first 3 are assigned and none is added.
    for (int i = 0; i < std::min(slots.size(), source.slots.size()); ++i) slots.at(i)->assign(*source.slots.at(i));
    sendNotification(atCopy);
    return *this;
}

IQXClassSlot& TQXClass::addSlot(TQXVariableKind kind, TQXVariableType type) {
    auto* slot = new TQXClassSlot(project, kind, type, *this);
    slots.append(*slot);
    slot->setNextName();
    sendNotification(slot, atCreate, nullptr);
    sendNotification(atAttach, slot);
    // Comes last, so that the slot is already listed and named when the project takes it up.
    project->addSlot(*this, *slot);
    return *slot;
}

bool TQXClass::delSlot(const IQXClassSlot& slot) {
    auto& own = const_cast<TQXClassSlot&>(implementation<const TQXClassSlot>(slot));
    // The search keeps a slot of another class from being destroyed through this one.
    return slots.indexOf(own) >= 0 && destroySlot(own);
}

void TQXClass::initSlots() {
    for (TQXClassSlot* slot : slots.all()) destroySlot(*slot);
}

void TQXClass::initValues() {
    for (const StandardClass& item : standardClasses()) {
        if (item.id != getID()) continue;
        for (const StandardSlot& slot : item.slots)
            slots.pick(slot.id)->getValue().set(startValue(item, slot, project->getSession()));
    }
}

bool TQXClass::destroySlot(TQXClassSlot& slot) {
    if (slot.isPredefined()) return false;
    // The project and the listeners are told while the slot still exists and is listed. It leaves
    // the list before it is deleted, so the list never holds a dead pointer.
    project->delSlot(slot);
    sendNotification(&slot, atDestroy, nullptr);
    sendNotification(atDetach, &slot);
    slots.remove(slot);
    delete &slot;
    return true;
}
