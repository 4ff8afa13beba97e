/*
 * Stores the content of a project in one owning list per kind and answers the searches over it. A
 * search for one kind goes straight to its list, while classes, structs and statement classes may
 * lie in several, which are tried in a fixed order until one has a match. The main job stands
 * beside the lists, so job and struct searches go through anyJob to include it. Statements sit in
 * their compounds and are reached either through a given owner or through the index allStatements.
 * A search that finds nothing gives null, and callers have to test for it.
 */
#pragma once

#include "scheduler/model/IQXProject.h"
#include "scheduler/model/TQXClass.h"
#include "scheduler/model/TQXDiscrete.h"
#include "scheduler/model/TQXJob.h"
#include "scheduler/model/TQXProfile.h"
#include "scheduler/model/TQXQuantity.h"
#include "scheduler/model/TQXResource.h"
#include "scheduler/model/TQXSolution.h"
#include "scheduler/model/TQXStatement.h"
#include "scheduler/model/TQXStatementClass.h"

#include <memory>

// What a project holds, in the order of creation, and how it is found there. A finder comes in two forms, for a project
// to read and for one to change; both look in the same way, by a list's pick or one of the functions at the end.
class TQXProjectLists : public TQXCompound, public virtual IQXProject {
public:
    // There is no project above this one to pass on, so the base starts with null until the
    // derived constructor fills it in.
    TQXProjectLists() : TQXCompound(nullptr) {}

    // Dereferences without a test, so it may be called only once createPredefinedObjects has made
    // the main job.
    const IQXJob& getMainJob() const override { return *mainJob; }
    IQXJob& getMainJob() override { return *mainJob; }
    // The main job is not among these. Whoever walks all jobs has to take getMainJob as well.
    const IQXObjectContainer<IQXJob>& getJobs() const override { return jobs; }
    IQXObjectContainer<IQXJob>& getJobs() override { return jobs; }
    const IQXObjectContainer<IQXDiscrete>& getDiscretes() const override { return discretes; }
    IQXObjectContainer<IQXDiscrete>& getDiscretes() override { return discretes; }
    const IQXObjectContainer<IQXDiscreteUsage>& getDiscreteUsages() const override { return discreteUsages; }
    IQXObjectContainer<IQXDiscreteUsage>& getDiscreteUsages() override { return discreteUsages; }
    const IQXObjectContainer<IQXQuantity>& getQuantities() const override { return quantities; }
    IQXObjectContainer<IQXQuantity>& getQuantities() override { return quantities; }
    const IQXObjectContainer<IQXQuantityUsage>& getQuantityUsages() const override { return quantityUsages; }
    IQXObjectContainer<IQXQuantityUsage>& getQuantityUsages() override { return quantityUsages; }
    const IQXObjectContainer<IQXResource>& getResources() const override { return resources; }
    IQXObjectContainer<IQXResource>& getResources() override { return resources; }
    const IQXObjectContainer<IQXResourcePool>& getResourcePools() const override { return resourcePools; }
    IQXObjectContainer<IQXResourcePool>& getResourcePools() override { return resourcePools; }
    const IQXObjectContainer<IQXResourceUsage>& getResourceUsages() const override { return resourceUsages; }
    IQXObjectContainer<IQXResourceUsage>& getResourceUsages() override { return resourceUsages; }
    const IQXObjectContainer<IQXVariable>& getVariables() const override { return variables; }
    IQXObjectContainer<IQXVariable>& getVariables() override { return variables; }
    // The four class lists share one element type, so the compiler cannot tell a job class from a
    // resource class. Only the list a class stands in, and its object type, keep them apart.
    const IQXObjectContainer<IQXClass>& getJobClasses() const override { return jobClasses; }
    IQXObjectContainer<IQXClass>& getJobClasses() override { return jobClasses; }
    const IQXObjectContainer<IQXClass>& getDiscreteClasses() const override { return discreteClasses; }
    IQXObjectContainer<IQXClass>& getDiscreteClasses() override { return discreteClasses; }
    const IQXObjectContainer<IQXClass>& getQuantityClasses() const override { return quantityClasses; }
    IQXObjectContainer<IQXClass>& getQuantityClasses() override { return quantityClasses; }
    const IQXObjectContainer<IQXClass>& getResourceClasses() const override { return resourceClasses; }
    IQXObjectContainer<IQXClass>& getResourceClasses() override { return resourceClasses; }
    // The same list that the overload with a compound gives for the project itself; classes,
    // structs and statement classes have lists of their own there.
    const IQXObjectContainer<IQXStatementClass>& getConstraintClasses() const override { return constraintClasses; }
    IQXObjectContainer<IQXStatementClass>& getConstraintClasses() override { return constraintClasses; }
    // Offered for reading only, with no changing form as the lists above have. In TQXProject only
    // createPredefinedObjects fills it.
    const IQXObjectContainer<IQXStatementClass>& getGoalClasses() const override { return goalClasses; }
    // The enums are members, so these references stay valid as long as the project does.
    const IQXEnum& getVariableKinds() const override { return variableKinds; }
    const IQXEnum& getVariableTypes() const override { return variableTypes; }
    const IQXEnum& getConsumptionTypes() const override { return consumptionTypes; }
    const IQXObjectContainer<IQXSolution>& getSolutions() const override { return solutions; }
    IQXObjectContainer<IQXSolution>& getSolutions() override { return solutions; }
    const IQXObjectContainer<IQXProfile>& getProfiles() const override { return profiles; }
    IQXObjectContainer<IQXProfile>& getProfiles() override { return profiles; }
    const IQXObjectContainer<IQXStatementClass>& getConstraintClasses(const IQXCompound& compound) const override;
    const IQXContainer<IQXEnumValue>& getVariableTypes(TQXVariableKind kind) const override;

    // The scope is the owner of a slot, class slot or parameter and is ignored for other types, so
    // null will do for those.
    bool haveObject(TQXObjectType type, const dstring& name, const IQXObject* scope) const override;
    // Limited to the types that anyObject has a case for. For a variable or statement class use
    // the finder of that kind, since this one gives null.
    const IQXObject* findObject(TQXObjectType type, const TUid& id) const override { return anyObject(type, id); }
    IQXObject* findObject(TQXObjectType type, const TUid& id) override { return anyObject(type, id); }
    // Searches all four kinds of class and stops at the first match. The finders for a single kind
    // look in their own list only, so they can return a class that this one passes over in favour
    // of another of the same name.
    const IQXClass* findClass(const dstring& name) const override { return anyClass(name); }
    IQXClass* findClass(const dstring& name) override { return anyClass(name); }
    const IQXClass* findClass(const TUid& id) const override { return anyClass(id); }
    IQXClass* findClass(const TUid& id) override { return anyClass(id); }
    const IQXClass* findJobClass(const dstring& name) const override { return jobClasses.pick(name); }
    IQXClass* findJobClass(const dstring& name) override { return jobClasses.pick(name); }
    const IQXClass* findJobClass(const TUid& id) const override { return jobClasses.pick(id); }
    IQXClass* findJobClass(const TUid& id) override { return jobClasses.pick(id); }
    const IQXClass* findDiscreteClass(const dstring& name) const override { return discreteClasses.pick(name); }
    IQXClass* findDiscreteClass(const dstring& name) override { return discreteClasses.pick(name); }
    const IQXClass* findDiscreteClass(const TUid& id) const override { return discreteClasses.pick(id); }
    IQXClass* findDiscreteClass(const TUid& id) override { return discreteClasses.pick(id); }
    const IQXClass* findQuantityClass(const dstring& name) const override { return quantityClasses.pick(name); }
    IQXClass* findQuantityClass(const dstring& name) override { return quantityClasses.pick(name); }
    const IQXClass* findQuantityClass(const TUid& id) const override { return quantityClasses.pick(id); }
    IQXClass* findQuantityClass(const TUid& id) override { return quantityClasses.pick(id); }
    const IQXClass* findResourceClass(const dstring& name) const override { return resourceClasses.pick(name); }
    IQXClass* findResourceClass(const dstring& name) override { return resourceClasses.pick(name); }
    const IQXClass* findResourceClass(const TUid& id) const override { return resourceClasses.pick(id); }
    IQXClass* findResourceClass(const TUid& id) override { return resourceClasses.pick(id); }
    // Jobs, discretes, quantities and resources all count as structs here, and the main job is
    // included.
    const IQXStruct* findStruct(const dstring& name) const override { return anyStruct(name); }
    IQXStruct* findStruct(const dstring& name) override { return anyStruct(name); }
    const IQXStruct* findStruct(const TUid& id) const override { return anyStruct(id); }
    IQXStruct* findStruct(const TUid& id) override { return anyStruct(id); }
    // Finds the main job too, although getJobs does not list it.
    const IQXJob* findJob(const dstring& name) const override { return anyJob(name); }
    IQXJob* findJob(const dstring& name) override { return anyJob(name); }
    const IQXJob* findJob(const TUid& id) const override { return anyJob(id); }
    IQXJob* findJob(const TUid& id) override { return anyJob(id); }
    const IQXDiscrete* findDiscrete(const dstring& name) const override { return discretes.pick(name); }
    IQXDiscrete* findDiscrete(const dstring& name) override { return discretes.pick(name); }
    const IQXDiscrete* findDiscrete(const TUid& id) const override { return discretes.pick(id); }
    IQXDiscrete* findDiscrete(const TUid& id) override { return discretes.pick(id); }
    // Usages are found by id only; their lists are made without an index by name.
    const IQXDiscreteUsage* findDiscreteUsage(const TUid& id) const override { return discreteUsages.pick(id); }
    IQXDiscreteUsage* findDiscreteUsage(const TUid& id) override { return discreteUsages.pick(id); }
    const IQXQuantity* findQuantity(const dstring& name) const override { return quantities.pick(name); }
    IQXQuantity* findQuantity(const dstring& name) override { return quantities.pick(name); }
    const IQXQuantity* findQuantity(const TUid& id) const override { return quantities.pick(id); }
    IQXQuantity* findQuantity(const TUid& id) override { return quantities.pick(id); }
    const IQXQuantityUsage* findQuantityUsage(const TUid& id) const override { return quantityUsages.pick(id); }
    IQXQuantityUsage* findQuantityUsage(const TUid& id) override { return quantityUsages.pick(id); }
    const IQXResource* findResource(const dstring& name) const override { return resources.pick(name); }
    IQXResource* findResource(const dstring& name) override { return resources.pick(name); }
    const IQXResource* findResource(const TUid& id) const override { return resources.pick(id); }
    IQXResource* findResource(const TUid& id) override { return resources.pick(id); }
    const IQXResourcePool* findResourcePool(const dstring& name) const override { return resourcePools.pick(name); }
    IQXResourcePool* findResourcePool(const dstring& name) override { return resourcePools.pick(name); }
    const IQXResourcePool* findResourcePool(const TUid& id) const override { return resourcePools.pick(id); }
    IQXResourcePool* findResourcePool(const TUid& id) override { return resourcePools.pick(id); }
    const IQXResourceUsage* findResourceUsage(const TUid& id) const override { return resourceUsages.pick(id); }
    IQXResourceUsage* findResourceUsage(const TUid& id) override { return resourceUsages.pick(id); }
    // Null does not tell whether the class or its slot is missing. If that matters, look up the
    // class first.
    const IQXClassSlot* findClassSlot(const dstring& className, const dstring& slotName) const override {
        return anyClassSlot(className, slotName);
    }
    IQXClassSlot* findClassSlot(const dstring& className, const dstring& slotName) override {
        return anyClassSlot(className, slotName);
    }
    // The owner is given, so no search for it takes place, and another class with the same name
    // cannot get in the way.
    const IQXClassSlot* findClassSlot(const IQXClass& owner, const dstring& name) const override {
        return implementation<const TQXClass>(owner).slots.pick(name);
    }
    // Const although the slot may be changed: the right to change it comes from the owner passed
    // in, not from the project.
    IQXClassSlot* findClassSlot(IQXClass& owner, const dstring& name) const override {
        return implementation<const TQXClass>(owner).slots.pick(name);
    }
    const IQXClassSlot* findClassSlot(const TUid& classID, const TUid& slotID) const override {
        return anyClassSlot(classID, slotID);
    }
    IQXClassSlot* findClassSlot(const TUid& classID, const TUid& slotID) override {
        return anyClassSlot(classID, slotID);
    }
    // The interface of the container can search by id, so no step down to the implementing class
    // is needed, unlike in the search by name.
    const IQXClassSlot* findClassSlot(const IQXClass& owner, const TUid& id) const override {
        return owner.getSlots().find(id);
    }
    IQXClassSlot* findClassSlot(IQXClass& owner, const TUid& id) const override { return owner.getSlots().find(id); }
    const IQXSlot* findSlot(const dstring& structName, const dstring& slotName) const override {
        return anySlot(structName, slotName);
    }
    IQXSlot* findSlot(const dstring& structName, const dstring& slotName) override {
        return anySlot(structName, slotName);
    }
    const IQXSlot* findSlot(const IQXStruct& owner, const dstring& name) const override {
        return implementation<const TQXStruct>(owner).slots.pick(name);
    }
    IQXSlot* findSlot(IQXStruct& owner, const dstring& name) const override {
        return implementation<const TQXStruct>(owner).slots.pick(name);
    }
    // The second id is that of the class slot which the wanted slot is based on. One class slot id
    // thus leads to the matching slot in each struct of the class, depending on the struct given.
    const IQXSlot* findSlot(const TUid& structID, const TUid& classSlotID) const override {
        return anySlot(structID, classSlotID);
    }
    IQXSlot* findSlot(const TUid& structID, const TUid& classSlotID) override { return anySlot(structID, classSlotID); }
    // Hands the id straight to the container of the owner's slots and does not compare class slots
    // as the form with two ids does.
    const IQXSlot* findSlot(const IQXStruct& owner, const TUid& id) const override { return owner.getSlots().find(id); }
    IQXSlot* findSlot(IQXStruct& owner, const TUid& id) const override { return owner.getSlots().find(id); }
    // Sees only the project's own variables. Slots are variables as well, but need the form with
    // an owner.
    const IQXVariable* findVariable(const dstring& name) const override { return variables.pick(name); }
    IQXVariable* findVariable(const dstring& name) override { return variables.pick(name); }
    // An empty owner name stands for the project itself, so this form covers own variables, class
    // slots and slots alike.
    const IQXVariable* findVariable(const dstring& ownerName, const dstring& variableName) const override {
        return anyVariable(ownerName, variableName);
    }
    IQXVariable* findVariable(const dstring& ownerName, const dstring& variableName) override {
        return anyVariable(ownerName, variableName);
    }
    const IQXVariable* findVariable(const TUid& id) const override { return variables.pick(id); }
    IQXVariable* findVariable(const TUid& id) override { return variables.pick(id); }
    const IQXVariable* findVariable(const TUid& ownerID, const TUid& variableID) const override {
        return anyVariable(ownerID, variableID);
    }
    IQXVariable* findVariable(const TUid& ownerID, const TUid& variableID) override {
        return anyVariable(ownerID, variableID);
    }
    // Constraint classes of every sort and goal classes are searched together; on equal names a
    // constraint class is returned before a goal class.
    const IQXStatementClass* findStatementClass(const dstring& name) const override { return anyStatementClass(name); }
    IQXStatementClass* findStatementClass(const dstring& name) override { return anyStatementClass(name); }
    const IQXStatementClass* findStatementClass(const TUid& id) const override { return anyStatementClass(id); }
    IQXStatementClass* findStatementClass(const TUid& id) override { return anyStatementClass(id); }
    // A constraint is preferred to a goal of the same name. Statements of the main job and of
    // statement classes are left out.
    const IQXStatement* findStatement(const dstring& name) const override { return anyStatement(name); }
    IQXStatement* findStatement(const dstring& name) override { return anyStatement(name); }
    // Looks in this one compound only, and so also reaches what the search without an owner skips,
    // such as a statement of the main job.
    const IQXStatement* findStatement(const IQXCompound& owner, const dstring& name) const override {
        return implementation<const TQXCompound>(owner).statements.pick(name);
    }
    IQXStatement* findStatement(IQXCompound& owner, const dstring& name) const override {
        return implementation<const TQXCompound>(owner).statements.pick(name);
    }
    const IQXStatement* findStatement(const IQXCompound& owner, const TUid& id) const override {
        return owner.getStatements().find(id);
    }
    IQXStatement* findStatement(IQXCompound& owner, const TUid& id) const override {
        return owner.getStatements().find(id);
    }
    // Parameters have no search across the project; the statement class that owns them must be at
    // hand.
    const IQXParameter* findParameter(const IQXStatementClass& owner, const dstring& name) const override {
        return implementation<const TQXStatementClass>(owner).parameters.pick(name);
    }
    IQXParameter* findParameter(IQXStatementClass& owner, const dstring& name) const override {
        return implementation<const TQXStatementClass>(owner).parameters.pick(name);
    }
    const IQXParameter* findParameter(const IQXStatementClass& owner, const TUid& id) const override {
        return owner.getParameters().find(id);
    }
    IQXParameter* findParameter(IQXStatementClass& owner, const TUid& id) const override {
        return owner.getParameters().find(id);
    }
    // Names may repeat between compounds. The match returned is the one whose owner comes first in
    // the project, not the one created first.
    const IQXStatement* findConstraint(const dstring& name) const override { return anyConstraint(name); }
    IQXStatement* findConstraint(const dstring& name) override { return anyConstraint(name); }
    const IQXStatement* findGoal(const dstring& name) const override { return anyGoal(name); }
    IQXStatement* findGoal(const dstring& name) override { return anyGoal(name); }
    // An unknown class id gives an empty result, the same as a class without statements. The
    // pointers lead to the project's own statements, so they must not be deleted by the caller.
    std::vector<IQXStatement*> findStatements(const TUid& statementClass) override;

    // What is often looked up by name is indexed by it.
    template <class I, class T>
    struct List : TQXObjectContainer<I, T> {
        // Owning sets these lists apart from allStatements, which only refers to objects held
        // elsewhere. The lists receive a pointer to the project while it is still being built,
        // before TQXProject's constructor has run.
        explicit List(TQXObject* project, bool named = true) : TQXObjectContainer<I, T>(project, List::owning, named) {}
    };

    // Every statement of every compound, by name. It is made before anything that holds statements.
    TQXObjectContainer<IQXStatement, TQXStatement> allStatements{this, allStatements.referring, true};

    // Members are destroyed in reverse order, so the objects in these lists, together with their
    // statements, go while the index allStatements above still exists. Keep the lists below it.
    List<IQXJob, TQXJob> jobs{this};
    List<IQXDiscrete, TQXDiscrete> discretes{this};
    // False leaves out the index by name, here and in the other two lists of usages, as there is
    // no finder by name for them.
    List<IQXDiscreteUsage, TQXDiscreteUsage> discreteUsages{this, false};
    List<IQXQuantity, TQXQuantity> quantities{this};
    List<IQXQuantityUsage, TQXQuantityUsage> quantityUsages{this, false};
    List<IQXResource, TQXResource> resources{this};
    List<IQXResourcePool, TQXResourcePool> resourcePools{this};
    List<IQXResourceUsage, TQXResourceUsage> resourceUsages{this, false};
    // Only variables of the project itself; slots are kept by their class or struct.
    List<IQXVariable, TQXVariable> variables{this};
    List<IQXClass, TQXClass> jobClasses{this};
    List<IQXClass, TQXClass> discreteClasses{this};
    List<IQXClass, TQXClass> quantityClasses{this};
    List<IQXClass, TQXClass> resourceClasses{this};
    // This list and the four below share one element type and differ in what their statements
    // apply to. getConstraintClasses with a compound chooses among the first four; goalClasses has
    // its own getter.
    List<IQXStatementClass, TQXStatementClass> constraintClasses{this};
    List<IQXStatementClass, TQXStatementClass> classConstraintClasses{this};
    List<IQXStatementClass, TQXStatementClass> structConstraintClasses{this};
    List<IQXStatementClass, TQXStatementClass> statementClassConstraintClasses{this};
    List<IQXStatementClass, TQXStatementClass> goalClasses{this};
    List<IQXSolution, TQXSolution> solutions{this};
    // Order matters here, since the profile at position 0 is used when none is active.
    List<IQXProfile, TQXProfile> profiles{this};
    // Null until createPredefinedObjects runs, and tested there as the sign that it has run. Being
    // declared after the lists, it is destroyed before them.
    std::unique_ptr<TQXJob> mainJob; // in no list of the project

private:
    // The object that the first of several lists has under the key.
    template <class T, class Key, class... Lists>
    static T* pickFirst(const Key& key, const Lists&... lists) {
        // The fold stops at the first list whose pick is not null, so later lists are not
        // searched. The assignment keeps the pointer, where the bare fold would yield only true or
        // false. With a key present in the second and third of three lists, the object of the
        // second is returned. T has to be a common base of what the lists hold.
        T* found = nullptr;
        ((found = lists.pick(key)) || ...);
        return found;
    }

    template <class Key>
    TQXClass* anyClass(const Key& key) const {
        // The order decides between equal names: job, discrete, quantity, then resource classes. A
        // change of it would change which class findClass returns.
        return pickFirst<TQXClass>(key, jobClasses, discreteClasses, quantityClasses, resourceClasses);
    }
    template <class Key>
    TQXStatementClass* anyStatementClass(const Key& key) const {
        // Goal classes come last, so any constraint class with the same key goes before them.
        return pickFirst<TQXStatementClass>(key, constraintClasses, classConstraintClasses, structConstraintClasses,
                                            statementClassConstraintClasses, goalClasses);
    }
    TQXJob* anyJob(const dstring& name) const; // or the main job
    TQXJob* anyJob(const TUid& id) const;
    template <class Key>
    TQXStruct* anyStruct(const Key& key) const {
        // Jobs are asked apart from the other lists because the main job is in none of them. A job
        // therefore hides a discrete, quantity or resource of the same name. Key can only be a
        // name or an id, the two forms anyJob has.
        if (TQXJob* job = anyJob(key)) return job;
        return pickFirst<TQXStruct>(key, discretes, quantities, resources);
    }
    template <class Key>
    TQXClassSlot* anyClassSlot(const Key& owner, const Key& key) const {
        // Both keys have the same type, so class and slot are given either by name or by id, never
        // mixed.
        const TQXClass* item = anyClass(owner);
        return item ? item->slots.pick(key) : nullptr;
    }
    // Not one template like anyClassSlot, since the two forms compare different things: this one
    // the slot's own name, the other the id of its class slot.
    TQXSlot* anySlot(const dstring& owner, const dstring& name) const;
    TQXSlot* anySlot(const TUid& owner, const TUid& classSlot) const;
    TQXVariable* anyVariable(const dstring& owner, const dstring& name) const;
    TQXVariable* anyVariable(const TUid& owner, const TUid& id) const;
    // The test is given the owner of a statement, not the statement. The body stands in
    // TQXProjectLists.cpp, so only that file can instantiate it.
    template <class Counts>
    TQXStatement* firstStatement(const dstring& name, Counts counts) const;
    TQXStatement* anyConstraint(const dstring& name) const;
    TQXStatement* anyGoal(const dstring& name) const;
    TQXStatement* anyStatement(const dstring& name) const;
    // Const, yet it returns an object open to change: a const project does not make the objects
    // behind its pointers const. The const finders put the const back by their return type, and so
    // one function serves both forms.
    TQXObject* anyObject(TQXObjectType type, const TUid& id) const;

    // Its values carry value lists of their own, from which getVariableTypes takes the types that
    // belong to one kind.
    TQXEnum variableKinds{etVariableKind};
    TQXEnum variableTypes{etVariableType};
    TQXEnum consumptionTypes{etConsumptionType};
};
