/*
 * Carries out the searches that need more than one pick from one list. The functions starting with
 * any give null when nothing matches, and the public finders pass that on. Owners are resolved
 * first and their slots second, so a slot search can fail at either step with the same result.
 * Statements go another way: they are found by name in the shared index allStatements and then
 * sifted by the kind of compound that owns them. None of this changes the project.
 */
#include "scheduler/model/references.h"

// Which statement classes fit depends on the kind of compound that is to hold the statement. A job
// gets structConstraintClasses; the project itself has type otProject and so falls through to
// constraintClasses.
const IQXObjectContainer<IQXStatementClass>& TQXProjectLists::getConstraintClasses(const IQXCompound& compound) const {
    switch (compound.getObjectType()) {
    case otClass:
    case otJobClass:
    case otResourceClass:
    case otQuantityClass:
    case otDiscreteClass:
        return classConstraintClasses;
    case otJob:
    case otResource:
    case otStruct:
    case otQuantity:
    case otDiscrete:
        return structConstraintClasses;
    case otStatementClass:
    case otConstraintClass:
        return statementClassConstraintClasses;
    default:
        return constraintClasses;
    }
}

const IQXContainer<IQXEnumValue>& TQXProjectLists::getVariableTypes(TQXVariableKind kind) const {
    // The kind serves as a position among the enum's values, so their order has to match it. Where
    // there is no value at that position, the types of vkCommon are given.
    const IQXEnumValue* value = variableKinds.getValues().getAt(kind);
    return (value ? value : variableKinds.getValues().getAt(vkCommon))->getValues();
}

// Types without a case give null even if the project holds an object with that id; variables,
// statements, solutions and profiles are among them.
TQXObject* TQXProjectLists::anyObject(TQXObjectType type, const TUid& id) const {
    switch (type) {
    case otJobClass:
        return jobClasses.pick(id);
    case otResourceClass:
        return resourceClasses.pick(id);
    case otQuantityClass:
        return quantityClasses.pick(id);
    case otDiscreteClass:
        return discreteClasses.pick(id);
    case otJob:
        return anyJob(id);
    case otResource:
        return resources.pick(id);
    case otResourcePool:
        return resourcePools.pick(id);
    case otResourceUsage:
        return resourceUsages.pick(id);
    case otQuantity:
        return quantities.pick(id);
    case otQuantityUsage:
        return quantityUsages.pick(id);
    case otDiscrete:
        return discretes.pick(id);
    case otDiscreteUsage:
        return discreteUsages.pick(id);
    default:
        return nullptr;
    }
}

// The main job is in no list, so it is asked first and wins over a listed job of the same name. It
// may still be null before the predefined objects are made.
TQXJob* TQXProjectLists::anyJob(const dstring& name) const {
    return mainJob && mainJob->getName() == name ? mainJob.get() : jobs.pick(name);
}

TQXJob* TQXProjectLists::anyJob(const TUid& id) const {
    return mainJob && mainJob->getID() == id ? mainJob.get() : jobs.pick(id);
}

TQXSlot* TQXProjectLists::anySlot(const dstring& owner, const dstring& name) const {
    const TQXStruct* item = anyStruct(owner);
    return item ? item->slots.pick(name) : nullptr;
}

// The second id is that of the class slot, not of the slot itself, so the slots are compared one
// by one through baseSlot.
TQXSlot* TQXProjectLists::anySlot(const TUid& owner, const TUid& classSlot) const {
    const TQXStruct* item = anyStruct(owner);
    if (!item) return nullptr;
    for (TQXSlot* slot : item->slots.all())
        if (slot->baseSlot->getID() == classSlot) return slot;
    return nullptr;
}

// An empty owner means the project's own variables. By name a class is tried before a struct, so
// when both have that name and a slot so called, the class's slot is returned.
TQXVariable* TQXProjectLists::anyVariable(const dstring& owner, const dstring& name) const {
    if (owner.isEmpty()) return variables.pick(name);
    if (TQXVariable* slot = anyClassSlot(owner, name)) return slot;
    return anySlot(owner, name);
}

// By id the order is the reverse: struct first, then class.
TQXVariable* TQXProjectLists::anyVariable(const TUid& owner, const TUid& id) const {
    if (owner.isEmpty()) return variables.pick(id);
    if (TQXVariable* slot = anySlot(owner, id)) return slot;
    return anyClassSlot(owner, id);
}

// Of several statements of that name that count, the one in the compound that comes first in the project.
template <class Counts>
TQXStatement* TQXProjectLists::firstStatement(const dstring& name, Counts counts) const {
    // Pairs compare by the owner's place first and by the serial only within one owner. If the
    // places were 2 and 5 with serials 9 and 1, (2, 9) would come before (5, 1).
    const auto place = [](const TQXStatement& statement) {
        return std::pair(placeInProject(*statement.owner), statement.getSerial());
    };
    TQXStatement* first = nullptr;
    for (TQXObject* object : allStatements.findAll(name)) {
        auto& statement = static_cast<TQXStatement&>(*object);
        if (counts(*statement.owner) && (!first || place(statement) < place(*first))) first = &statement;
    }
    return first;
}

// Statements of the main job, of profiles and of statement classes do not count as constraints
// here.
TQXStatement* TQXProjectLists::anyConstraint(const dstring& name) const {
    return firstStatement(name, [this](const TQXObject& owner) {
        return &owner != mainJob.get() && !dynamic_cast<const TQXProfile*>(&owner) &&
               !dynamic_cast<const TQXStatementClass*>(&owner);
    });
}

TQXStatement* TQXProjectLists::anyGoal(const dstring& name) const {
    return firstStatement(name, [](const TQXObject& owner) { return owner.getObjectType() == otProfile; });
}

// A constraint hides a goal of the same name, whichever comes first in the project.
TQXStatement* TQXProjectLists::anyStatement(const dstring& name) const {
    TQXStatement* constraint = anyConstraint(name);
    return constraint ? constraint : anyGoal(name);
}

std::vector<IQXStatement*> TQXProjectLists::findStatements(const TUid& statementClass) {
    const TQXStatementClass* item = anyStatementClass(statementClass);
    if (!item) return {};
    const std::vector<TQXStatement*> found = referring(*item, &TQXStatement::baseClass);
    // The two vector types do not convert into each other; building from the iterators turns each
    // pointer into one to the interface.
    return {found.begin(), found.end()};
}

// Names are checked per family, not per exact type: asking for otJobClass also finds a resource
// class of that name. The scope matters only for slots, class slots and parameters, where a null
// or unfitting scope gives false.
bool TQXProjectLists::haveObject(TQXObjectType type, const dstring& name, const IQXObject* scope) const {
    switch (type) {
    case otClass:
    case otJobClass:
    case otResourceClass:
    case otQuantityClass:
    case otDiscreteClass:
        return anyClass(name);
    case otJob:
    case otResource:
    case otStruct:
    case otQuantity:
    case otDiscrete:
        return anyStruct(name);
    case otResourcePool:
        return resourcePools.pick(name);
    case otVariable:
        return variables.pick(name);
    case otStatement:
    case otConstraint:
    case otGoal:
        // Wider than anyStatement, as it also sees statements of the main job and of statement
        // classes.
        return allStatements.pick(name);
    case otSolution:
        return solutions.pick(name);
    case otProfile:
        return profiles.pick(name);
    case otStatementClass:
    case otConstraintClass:
    case otGoalClass:
        return anyStatementClass(name);
    case otSlot: {
        const auto* owner = dynamic_cast<const TQXStruct*>(scope);
        return owner && owner->slots.pick(name);
    }
    case otClassSlot: {
        const auto* owner = dynamic_cast<const TQXClass*>(scope);
        return owner && owner->slots.pick(name);
    }
    case otParameter: {
        const auto* owner = dynamic_cast<const TQXStatementClass*>(scope);
        return owner && owner->parameters.pick(name);
    }
    default:
        return false;
    }
}
