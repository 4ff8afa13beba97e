/*
 * Answers searches by name or identifier over the lists of a project. The find methods are thin:
 * they pick from one list or forward to a lookFor method, which tries several lists in a fixed
 * order or first finds an owner and then searches its slots. The pick overloads hide whether the
 * key is a name or an identifier, so one template serves both. A search that fails gives null, and
 * the layers above rely on that to try the next list or to report nothing.
 */
#include "scheduler/model/references.h"

#include <tuple>

namespace {

// Goes through the position of the identifier. The callers take null to mean that the list has no
// such object, so at must give null for the position that indexOf reports on a miss.
template <class I, class T>
T* pick(const TQXObjectContainer<I, T>& list, const TUid& id) {
    return list.at(list.indexOf(id));
}

template <class I, class T>
T* pick(const TQXObjectContainer<I, T>& list, const dstring& name) {
    return list.findByName(name);
}

// The object that the first of several lists has under the key.
template <class T, class Key, class... Lists>
T* pickFirst(const Key& key, const Lists&... lists) {
    // The fold with || stops at the first list that gives an object. T is the common base of what
    // the lists hold, as their own types differ. If the second and third lists both know a name,
    // the object of the second is returned.
    T* found = nullptr;
    ((found = pick(lists, key)) || ...);
    return found;
}

} // namespace

// If several kinds of class share a name, job classes win, followed by discrete, quantity and
// resource classes. A caller that needs one kind should use its own method, such as
// findResourceClass.
template <class Key>
TQXClass* TQXProject::lookForClass(const Key& key) const {
    return pickFirst<TQXClass>(key, jobClasses, discreteClasses, quantityClasses, resourceClasses);
}

// Goal classes are tried last, after the four lists of constraint classes. For predefined classes
// the order does not matter, as constraints and goals share one sequence of numbers.
template <class Key>
TQXStatementClass* TQXProject::lookForStatementClass(const Key& key) const {
    return pickFirst<TQXStatementClass>(key, constraintClasses, classConstraintClasses, structConstraintClasses,
                                        statementClassConstraintClasses, goalClasses);
}

template <class Key>
TQXJob* TQXProject::lookForJob(const Key& key) const {
    // The main job is kept outside the list of jobs and would be missed by the search below. It is
    // checked first, and only if it exists.
    if (mainJob) {
        // Only the branch for the key type is compiled, so a name is never compared with an
        // identifier.
        if constexpr (std::is_same_v<Key, TUid>) {
            if (mainJob->getID() == key) return mainJob.get();
        } else {
            if (mainJob->getName() == key) return mainJob.get();
        }
    }
    return pick(jobs, key);
}

template <class Key>
TQXStruct* TQXProject::lookForStruct(const Key& key) const {
    // Jobs come first, the main job included, then discretes, quantities and resources.
    if (TQXJob* job = lookForJob(key)) return job;
    return pickFirst<TQXStruct>(key, discretes, quantities, resources);
}

// Finds objects that an identifier alone can name within their type. Others give null through the
// default: slots and parameters, for example, have identifiers unique only within their class, and
// statements or variables have methods of their own.
TQXObject* TQXProject::lookForObject(TQXObjectType type, const TUid& id) const {
    switch (type) {
    case otJobClass:
        return pick(jobClasses, id);
    case otResourceClass:
        return pick(resourceClasses, id);
    case otQuantityClass:
        return pick(quantityClasses, id);
    case otDiscreteClass:
        return pick(discreteClasses, id);
    case otJob:
        return lookForJob(id);
    case otResource:
        return pick(resources, id);
    case otResourcePool:
        return pick(resourcePools, id);
    case otResourceUsage:
        return pick(resourceUsages, id);
    case otQuantity:
        return pick(quantities, id);
    case otQuantityUsage:
        return pick(quantityUsages, id);
    case otDiscrete:
        return pick(discretes, id);
    case otDiscreteUsage:
        return pick(discreteUsages, id);
    default:
        return nullptr;
    }
}

// Owner and slot are given by the same sort of key, both names or both identifiers. An unknown
// class gives null.
template <class Key>
TQXClassSlot* TQXProject::lookForClassSlot(const Key& owner, const Key& key) const {
    const TQXClass* item = lookForClass(owner);
    return item ? pick(item->slots, key) : nullptr;
}

TQXSlot* TQXProject::lookForSlot(const dstring& owner, const dstring& name) const {
    const TQXStruct* item = lookForStruct(owner);
    return item ? pick(item->slots, name) : nullptr;
}

// The second key is the identifier of the slot in the class, not of the slot in the struct. For a
// job and idStandardJC_DurationSlot, the loop returns the job's slot whose base slot is number 3.
TQXSlot* TQXProject::lookForSlot(const TUid& owner, const TUid& classSlot) const {
    const TQXStruct* item = lookForStruct(owner);
    if (!item) return nullptr;
    for (TQXSlot* slot : item->slots.all())
        if (slot->baseSlot->getID() == classSlot) return slot;
    return nullptr;
}

TQXVariable* TQXProject::lookForVariable(const dstring& owner, const dstring& name) const {
    if (owner.isEmpty()) return pick(variables, name);
    // By name, a slot of a class comes before one of a struct; the overload for identifiers tries
    // the struct first. Where both owners exist, the two can give different slots.
    if (TQXVariable* slot = lookForClassSlot(owner, name)) return slot;
    return lookForSlot(owner, name);
}

TQXVariable* TQXProject::lookForVariable(const TUid& owner, const TUid& id) const {
    if (owner.isEmpty()) return pick(variables, id);
    // Goes by the identifier of the class slot, and the class search below matches the class slot
    // itself, so one pair of keys fits either sort of owner.
    if (TQXVariable* slot = lookForSlot(owner, id)) return slot;
    return lookForClassSlot(owner, id);
}

// Of several statements of that name, the one in the compound that comes first in the project.
TQXStatement* TQXProject::lookForStatement(const dstring& name, bool goal) const {
    // Tuples compare from left to right: the kind of compound decides first, then the compound's
    // serial, then the statement's. A statement with serial 9 in an earlier compound thus comes
    // before one with serial 2 in a later one.
    const auto place = [](const TQXStatement& statement) {
        const TQXObject& compound = *statement.owner;
        return std::tuple(orderOf(compound), compound.getSerial(), statement.getSerial());
    };
    TQXStatement* first = nullptr;
    for (TQXObject* object : allStatements.findAll(name)) {
        auto& statement = static_cast<TQXStatement&>(*object);
        const TQXCompoundOrder order = orderOf(*statement.owner);
        // Goals are the statements held by profiles. Constraints are those held by compounds
        // ranked before profiles, except the main job, whose statements are not reported by either
        // search.
        const bool counts = goal ? order == TQXCompoundOrder::profile
                                 : order < TQXCompoundOrder::profile && order != TQXCompoundOrder::mainJob;
        if (counts && (!first || place(statement) < place(*first))) first = &statement;
    }
    return first;
}

TQXStatement* TQXProject::lookForStatement(const dstring& name) const {
    TQXStatement* constraint = lookForStatement(name, false);
    return constraint ? constraint : lookForStatement(name, true);
}

// Tells whether a name is taken for a type of object. Types that share one group of names share a
// case: the name of an existing job counts as taken for a resource too, as both are structs. Scope
// matters only for slots and parameters.
bool TQXProject::haveObject(TQXObjectType type, const dstring& name, const IQXObject* scope) const {
    switch (type) {
    case otClass:
    case otJobClass:
    case otResourceClass:
    case otQuantityClass:
    case otDiscreteClass:
        return lookForClass(name);
    case otJob:
    case otResource:
    case otStruct:
    case otQuantity:
    case otDiscrete:
        return lookForStruct(name);
    case otResourcePool:
        return pick(resourcePools, name);
    case otVariable:
        return pick(variables, name);
    case otStatement:
    case otConstraint:
    case otGoal:
        // No filter by compound here: a statement of the main job counts as well, although
        // lookForStatement passes over it.
        return allStatements.findByName(name);
    case otSolution:
        return pick(solutions, name);
    case otProfile:
        return pick(profiles, name);
    case otStatementClass:
    case otConstraintClass:
    case otGoalClass:
        return lookForStatementClass(name);
    case otSlot: {
        // A null scope, or one that is not a struct, makes the cast give null and the answer
        // false.
        const auto* owner = dynamic_cast<const TQXStruct*>(scope);
        return owner && pick(owner->slots, name);
    }
    case otClassSlot: {
        const auto* owner = dynamic_cast<const TQXClass*>(scope);
        return owner && pick(owner->slots, name);
    }
    case otParameter: {
        const auto* owner = dynamic_cast<const TQXStatementClass*>(scope);
        return owner && pick(owner->parameters, name);
    }
    default:
        return false;
    }
}

// Both versions forward to the same const method; the const one only narrows its result to a
// read-only pointer. Most pairs below work alike.
const IQXObject* TQXProject::findObject(TQXObjectType type, const TUid& id) const { return lookForObject(type, id); }
IQXObject* TQXProject::findObject(TQXObjectType type, const TUid& id) { return lookForObject(type, id); }

const IQXClass* TQXProject::findClass(const dstring& name) const { return lookForClass(name); }
IQXClass* TQXProject::findClass(const dstring& name) { return lookForClass(name); }
const IQXClass* TQXProject::findClass(const TUid& id) const { return lookForClass(id); }
IQXClass* TQXProject::findClass(const TUid& id) { return lookForClass(id); }

// Limited to one kind, so a discrete class with the same name cannot be returned in its place.
const IQXClass* TQXProject::findJobClass(const dstring& name) const { return pick(jobClasses, name); }
IQXClass* TQXProject::findJobClass(const dstring& name) { return pick(jobClasses, name); }
const IQXClass* TQXProject::findJobClass(const TUid& id) const { return pick(jobClasses, id); }
IQXClass* TQXProject::findJobClass(const TUid& id) { return pick(jobClasses, id); }

const IQXClass* TQXProject::findDiscreteClass(const dstring& name) const { return pick(discreteClasses, name); }
IQXClass* TQXProject::findDiscreteClass(const dstring& name) { return pick(discreteClasses, name); }
const IQXClass* TQXProject::findDiscreteClass(const TUid& id) const { return pick(discreteClasses, id); }
IQXClass* TQXProject::findDiscreteClass(const TUid& id) { return pick(discreteClasses, id); }

const IQXClass* TQXProject::findQuantityClass(const dstring& name) const { return pick(quantityClasses, name); }
IQXClass* TQXProject::findQuantityClass(const dstring& name) { return pick(quantityClasses, name); }
const IQXClass* TQXProject::findQuantityClass(const TUid& id) const { return pick(quantityClasses, id); }
IQXClass* TQXProject::findQuantityClass(const TUid& id) { return pick(quantityClasses, id); }

const IQXClass* TQXProject::findResourceClass(const dstring& name) const { return pick(resourceClasses, name); }
IQXClass* TQXProject::findResourceClass(const dstring& name) { return pick(resourceClasses, name); }
const IQXClass* TQXProject::findResourceClass(const TUid& id) const { return pick(resourceClasses, id); }
IQXClass* TQXProject::findResourceClass(const TUid& id) { return pick(resourceClasses, id); }

const IQXStruct* TQXProject::findStruct(const dstring& name) const { return lookForStruct(name); }
IQXStruct* TQXProject::findStruct(const dstring& name) { return lookForStruct(name); }
const IQXStruct* TQXProject::findStruct(const TUid& id) const { return lookForStruct(id); }
IQXStruct* TQXProject::findStruct(const TUid& id) { return lookForStruct(id); }

// Goes through lookForJob instead of picking from the list, so that the main job is found too.
const IQXJob* TQXProject::findJob(const dstring& name) const { return lookForJob(name); }
IQXJob* TQXProject::findJob(const dstring& name) { return lookForJob(name); }
const IQXJob* TQXProject::findJob(const TUid& id) const { return lookForJob(id); }
IQXJob* TQXProject::findJob(const TUid& id) { return lookForJob(id); }

const IQXDiscrete* TQXProject::findDiscrete(const dstring& name) const { return pick(discretes, name); }
IQXDiscrete* TQXProject::findDiscrete(const dstring& name) { return pick(discretes, name); }
const IQXDiscrete* TQXProject::findDiscrete(const TUid& id) const { return pick(discretes, id); }
IQXDiscrete* TQXProject::findDiscrete(const TUid& id) { return pick(discretes, id); }

// Usages are found by identifier only; no search by name is offered, here or for the quantity and
// resource usages.
const IQXDiscreteUsage* TQXProject::findDiscreteUsage(const TUid& id) const { return pick(discreteUsages, id); }
IQXDiscreteUsage* TQXProject::findDiscreteUsage(const TUid& id) { return pick(discreteUsages, id); }

const IQXQuantity* TQXProject::findQuantity(const dstring& name) const { return pick(quantities, name); }
IQXQuantity* TQXProject::findQuantity(const dstring& name) { return pick(quantities, name); }
const IQXQuantity* TQXProject::findQuantity(const TUid& id) const { return pick(quantities, id); }
IQXQuantity* TQXProject::findQuantity(const TUid& id) { return pick(quantities, id); }

const IQXQuantityUsage* TQXProject::findQuantityUsage(const TUid& id) const { return pick(quantityUsages, id); }
IQXQuantityUsage* TQXProject::findQuantityUsage(const TUid& id) { return pick(quantityUsages, id); }

const IQXResource* TQXProject::findResource(const dstring& name) const { return pick(resources, name); }
IQXResource* TQXProject::findResource(const dstring& name) { return pick(resources, name); }
const IQXResource* TQXProject::findResource(const TUid& id) const { return pick(resources, id); }
IQXResource* TQXProject::findResource(const TUid& id) { return pick(resources, id); }

const IQXResourcePool* TQXProject::findResourcePool(const dstring& name) const { return pick(resourcePools, name); }
IQXResourcePool* TQXProject::findResourcePool(const dstring& name) { return pick(resourcePools, name); }
const IQXResourcePool* TQXProject::findResourcePool(const TUid& id) const { return pick(resourcePools, id); }
IQXResourcePool* TQXProject::findResourcePool(const TUid& id) { return pick(resourcePools, id); }

const IQXResourceUsage* TQXProject::findResourceUsage(const TUid& id) const { return pick(resourceUsages, id); }
IQXResourceUsage* TQXProject::findResourceUsage(const TUid& id) { return pick(resourceUsages, id); }

const IQXClassSlot* TQXProject::findClassSlot(const dstring& className, const dstring& slotName) const {
    return lookForClassSlot(className, slotName);
}
IQXClassSlot* TQXProject::findClassSlot(const dstring& className, const dstring& slotName) {
    return lookForClassSlot(className, slotName);
}
// With the owner at hand, only its own slots are searched and the lists of the project are not
// touched, so the owner need not be in them.
const IQXClassSlot* TQXProject::findClassSlot(const IQXClass& owner, const dstring& name) const {
    return pick(implementation<const TQXClass>(owner).slots, name);
}
// A const method may return a changeable slot here, because the caller already holds a changeable
// owner.
IQXClassSlot* TQXProject::findClassSlot(IQXClass& owner, const dstring& name) const {
    return pick(implementation<const TQXClass>(owner).slots, name);
}
const IQXClassSlot* TQXProject::findClassSlot(const TUid& classID, const TUid& slotID) const {
    return lookForClassSlot(classID, slotID);
}
IQXClassSlot* TQXProject::findClassSlot(const TUid& classID, const TUid& slotID) {
    return lookForClassSlot(classID, slotID);
}
const IQXClassSlot* TQXProject::findClassSlot(const IQXClass& owner, const TUid& id) const {
    return pick(implementation<const TQXClass>(owner).slots, id);
}
IQXClassSlot* TQXProject::findClassSlot(IQXClass& owner, const TUid& id) const {
    return pick(implementation<const TQXClass>(owner).slots, id);
}

const IQXSlot* TQXProject::findSlot(const dstring& structName, const dstring& slotName) const {
    return lookForSlot(structName, slotName);
}
IQXSlot* TQXProject::findSlot(const dstring& structName, const dstring& slotName) {
    return lookForSlot(structName, slotName);
}
const IQXSlot* TQXProject::findSlot(const IQXStruct& owner, const dstring& name) const {
    return pick(implementation<const TQXStruct>(owner).slots, name);
}
IQXSlot* TQXProject::findSlot(IQXStruct& owner, const dstring& name) const {
    return pick(implementation<const TQXStruct>(owner).slots, name);
}
// Takes the identifier of the class slot, unlike the overloads with an owner below, which take
// that of the slot itself.
const IQXSlot* TQXProject::findSlot(const TUid& structID, const TUid& classSlotID) const {
    return lookForSlot(structID, classSlotID);
}
IQXSlot* TQXProject::findSlot(const TUid& structID, const TUid& classSlotID) {
    return lookForSlot(structID, classSlotID);
}
const IQXSlot* TQXProject::findSlot(const IQXStruct& owner, const TUid& id) const {
    return pick(implementation<const TQXStruct>(owner).slots, id);
}
IQXSlot* TQXProject::findSlot(IQXStruct& owner, const TUid& id) const {
    return pick(implementation<const TQXStruct>(owner).slots, id);
}

// Only the project's own variables; slots need the version with an owner.
const IQXVariable* TQXProject::findVariable(const dstring& name) const { return pick(variables, name); }
IQXVariable* TQXProject::findVariable(const dstring& name) { return pick(variables, name); }
const IQXVariable* TQXProject::findVariable(const dstring& ownerName, const dstring& variableName) const {
    return lookForVariable(ownerName, variableName);
}
IQXVariable* TQXProject::findVariable(const dstring& ownerName, const dstring& variableName) {
    return lookForVariable(ownerName, variableName);
}
const IQXVariable* TQXProject::findVariable(const TUid& id) const { return pick(variables, id); }
IQXVariable* TQXProject::findVariable(const TUid& id) { return pick(variables, id); }
const IQXVariable* TQXProject::findVariable(const TUid& ownerID, const TUid& variableID) const {
    return lookForVariable(ownerID, variableID);
}
IQXVariable* TQXProject::findVariable(const TUid& ownerID, const TUid& variableID) {
    return lookForVariable(ownerID, variableID);
}

const IQXStatementClass* TQXProject::findStatementClass(const dstring& name) const {
    return lookForStatementClass(name);
}
IQXStatementClass* TQXProject::findStatementClass(const dstring& name) { return lookForStatementClass(name); }
const IQXStatementClass* TQXProject::findStatementClass(const TUid& id) const { return lookForStatementClass(id); }
IQXStatementClass* TQXProject::findStatementClass(const TUid& id) { return lookForStatementClass(id); }

const IQXStatement* TQXProject::findStatement(const dstring& name) const { return lookForStatement(name); }
IQXStatement* TQXProject::findStatement(const dstring& name) { return lookForStatement(name); }
// Limited to one compound, so statements of the same name in others do not interfere. This also
// reaches those of the main job.
const IQXStatement* TQXProject::findStatement(const IQXCompound& owner, const dstring& name) const {
    return pick(implementation<const TQXCompound>(owner).statements, name);
}
IQXStatement* TQXProject::findStatement(IQXCompound& owner, const dstring& name) const {
    return pick(implementation<const TQXCompound>(owner).statements, name);
}
const IQXStatement* TQXProject::findStatement(const IQXCompound& owner, const TUid& id) const {
    return pick(implementation<const TQXCompound>(owner).statements, id);
}
IQXStatement* TQXProject::findStatement(IQXCompound& owner, const TUid& id) const {
    return pick(implementation<const TQXCompound>(owner).statements, id);
}
std::vector<IQXStatement*> TQXProject::findStatements(const TUid& statementClass) {
    const TQXStatementClass* item = lookForStatementClass(statementClass);
    // An unknown class gives an empty result, just as one without statements does.
    if (!item) return {};
    const std::vector<TQXStatement*> found = referring(*item, &TQXStatement::baseClass);
    // Built from a range because a vector of TQXStatement pointers does not convert to one of
    // IQXStatement pointers.
    return {found.begin(), found.end()};
}

const IQXParameter* TQXProject::findParameter(const IQXStatementClass& owner, const dstring& name) const {
    return pick(implementation<const TQXStatementClass>(owner).parameters, name);
}
IQXParameter* TQXProject::findParameter(IQXStatementClass& owner, const dstring& name) const {
    return pick(implementation<const TQXStatementClass>(owner).parameters, name);
}
// The number is meaningful only together with the class: 0 is the first job of a job order and
// also the variable of a goal.
const IQXParameter* TQXProject::findParameter(const IQXStatementClass& owner, const TUid& id) const {
    return pick(implementation<const TQXStatementClass>(owner).parameters, id);
}
IQXParameter* TQXProject::findParameter(IQXStatementClass& owner, const TUid& id) const {
    return pick(implementation<const TQXStatementClass>(owner).parameters, id);
}

// Passes over goals and statements of the main job, so null does not mean that the name is free;
// haveObject tells that.
const IQXStatement* TQXProject::findConstraint(const dstring& name) const { return lookForStatement(name, false); }
IQXStatement* TQXProject::findConstraint(const dstring& name) { return lookForStatement(name, false); }

// Looks only at statements held by profiles, of which the first in project order wins.
const IQXStatement* TQXProject::findGoal(const dstring& name) const { return lookForStatement(name, true); }
IQXStatement* TQXProject::findGoal(const dstring& name) { return lookForStatement(name, true); }
