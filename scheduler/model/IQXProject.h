#pragma once

#include "scheduler/model/IQXCompound.h"

#include <vector>

// Everything that one session plans with. The project makes every model object, owns it, finds it again, and before it
// destroys one it removes whatever refers to it. Lists keep the order of creation; look-ups take the first match and
// answer null when there is none.
//
// Libraries that were built apart call an operation by its place, so new ones come last.
class IQXProject : public virtual IQXCompound {
public:
    // The root of all jobs. It is not in the list of jobs.
    virtual const IQXJob& getMainJob() const = 0;
    virtual IQXJob& getMainJob() = 0;

    virtual const IQXObjectContainer<IQXJob>& getJobs() const = 0;
    virtual IQXObjectContainer<IQXJob>& getJobs() = 0;
    virtual const IQXObjectContainer<IQXDiscrete>& getDiscretes() const = 0;
    virtual IQXObjectContainer<IQXDiscrete>& getDiscretes() = 0;
    virtual const IQXObjectContainer<IQXDiscreteUsage>& getDiscreteUsages() const = 0;
    virtual IQXObjectContainer<IQXDiscreteUsage>& getDiscreteUsages() = 0;
    virtual const IQXObjectContainer<IQXQuantity>& getQuantities() const = 0;
    virtual IQXObjectContainer<IQXQuantity>& getQuantities() = 0;
    virtual const IQXObjectContainer<IQXQuantityUsage>& getQuantityUsages() const = 0;
    virtual IQXObjectContainer<IQXQuantityUsage>& getQuantityUsages() = 0;
    virtual const IQXObjectContainer<IQXResource>& getResources() const = 0;
    virtual IQXObjectContainer<IQXResource>& getResources() = 0;
    virtual const IQXObjectContainer<IQXResourcePool>& getResourcePools() const = 0;
    virtual IQXObjectContainer<IQXResourcePool>& getResourcePools() = 0;
    virtual const IQXObjectContainer<IQXResourceUsage>& getResourceUsages() const = 0;
    virtual IQXObjectContainer<IQXResourceUsage>& getResourceUsages() = 0;
    virtual const IQXObjectContainer<IQXVariable>& getVariables() const = 0;
    virtual IQXObjectContainer<IQXVariable>& getVariables() = 0;
    virtual const IQXObjectContainer<IQXClass>& getJobClasses() const = 0;
    virtual IQXObjectContainer<IQXClass>& getJobClasses() = 0;
    virtual const IQXObjectContainer<IQXClass>& getDiscreteClasses() const = 0;
    virtual IQXObjectContainer<IQXClass>& getDiscreteClasses() = 0;
    virtual const IQXObjectContainer<IQXClass>& getQuantityClasses() const = 0;
    virtual IQXObjectContainer<IQXClass>& getQuantityClasses() = 0;
    virtual const IQXObjectContainer<IQXClass>& getResourceClasses() const = 0;
    virtual IQXObjectContainer<IQXClass>& getResourceClasses() = 0;

    // The statement classes that a compound can choose from, and those of the project itself.
    virtual const IQXObjectContainer<IQXStatementClass>& getConstraintClasses(const IQXCompound& compound) const = 0;
    virtual const IQXObjectContainer<IQXStatementClass>& getConstraintClasses() const = 0;
    virtual IQXObjectContainer<IQXStatementClass>& getConstraintClasses() = 0;
    virtual const IQXObjectContainer<IQXStatementClass>& getGoalClasses() const = 0;

    virtual const IQXEnum& getVariableKinds() const = 0;
    virtual const IQXContainer<IQXEnumValue>& getVariableTypes(TQXVariableKind kind) const = 0; // those the kind admits
    virtual const IQXEnum& getVariableTypes() const = 0;
    virtual const IQXEnum& getConsumptionTypes() const = 0;

    virtual const IQXObjectContainer<IQXSolution>& getSolutions() const = 0;
    virtual IQXObjectContainer<IQXSolution>& getSolutions() = 0;

    virtual void setActiveProfile(IQXProfile& profile) = 0;
    virtual const IQXProfile* getActiveProfile() const = 0; // null only while the project has no profile
    virtual IQXProfile* getActiveProfile() = 0;
    virtual const IQXObjectContainer<IQXProfile>& getProfiles() const = 0;
    virtual IQXObjectContainer<IQXProfile>& getProfiles() = 0;

    // Creating gives a generated name. A null class means the standard one. Destroying answers false, and does nothing,
    // for an object that is not in the project or may not go; each init destroys all of a kind that may go.
    virtual IQXJob& createJob(IQXClass* jobClass) = 0;
    virtual bool destroyJob(const IQXJob& job) = 0;
    virtual void initJobs() = 0;
    virtual IQXDiscrete& createDiscrete(IQXClass* discreteClass) = 0;
    virtual bool destroyDiscrete(const IQXDiscrete& discrete) = 0;
    virtual void initDiscretes() = 0;
    virtual IQXDiscreteUsage& createDiscreteUsage() = 0;
    virtual bool destroyDiscreteUsage(const IQXDiscreteUsage& usage) = 0;
    virtual void initDiscreteUsages() = 0;
    virtual IQXQuantity& createQuantity(IQXClass* quantityClass) = 0;
    virtual bool destroyQuantity(const IQXQuantity& quantity) = 0;
    virtual void initQuantities() = 0;
    virtual IQXQuantityUsage& createQuantityUsage(TQXConsumptionType type) = 0;
    virtual bool destroyQuantityUsage(const IQXQuantityUsage& usage) = 0;
    virtual void initQuantityUsages() = 0;
    virtual IQXResource& createResource(IQXClass* resourceClass) = 0;
    virtual bool destroyResource(const IQXResource& resource) = 0;
    virtual void initResources() = 0;
    virtual IQXResourcePool& createResourcePool() = 0;
    virtual bool destroyResourcePool(const IQXResourcePool& pool) = 0;
    virtual void initResourcePools() = 0;
    virtual IQXResourceUsage& createResourceUsage() = 0;
    virtual bool destroyResourceUsage(const IQXResourceUsage& usage) = 0;
    virtual void initResourceUsages() = 0;
    virtual IQXVariable& createVariable(TQXVariableKind kind, TQXVariableType type) = 0;
    virtual IQXVariable& createVariable() = 0;
    virtual bool destroyVariable(const IQXVariable& variable) = 0;
    virtual void initVariables() = 0;
    virtual IQXClass& createClass(const IQXClass& baseClass) = 0;
    virtual IQXClass* createClass(const TUid& baseClass) = 0; // null when there is no such class
    virtual bool destroyClass(const IQXClass& item) = 0;
    virtual void initClasses() = 0;
    virtual IQXStatementClass& createConstraintClass() = 0;
    virtual bool destroyConstraintClass(const IQXStatementClass& item) = 0;
    virtual void initConstraintClasses() = 0;
    virtual IQXSolution& createSolution(bool refined) = 0;
    virtual bool destroySolution(const IQXSolution& solution) = 0;
    virtual void initSolutions() = 0;
    virtual IQXProfile& createProfile() = 0;
    virtual bool destroyProfile(const IQXProfile& profile) = 0;
    virtual void initProfiles() = 0;

    // What every project starts with; the session asks for it once, before anything else.
    virtual void createPredefinedObjects() = 0;

    // Empties the project down to its predefined objects, the main job and the active profile.
    virtual void init() = 0;

    virtual bool load(const IQXParams& params) = 0;
    virtual bool save(const IQXParams& params) = 0;
    // Set by a load that changed what was stored, as one of an older version does; otherwise by who edits the project.
    virtual void setModified(bool modified) = 0;
    virtual bool isModified() const = 0;

    // Whether the name is taken for objects of that type. The scope is the owner of what is to be named: slots and
    // parameters are unique within theirs, everything else within the project.
    virtual bool haveObject(TQXObjectType type, const dstring& name, const IQXObject* scope) const = 0;

    virtual const IQXObject* findObject(TQXObjectType type, const TUid& id) const = 0;
    virtual IQXObject* findObject(TQXObjectType type, const TUid& id) = 0;
    virtual const IQXClass* findClass(const dstring& name) const = 0;
    virtual IQXClass* findClass(const dstring& name) = 0;
    virtual const IQXClass* findClass(const TUid& id) const = 0;
    virtual IQXClass* findClass(const TUid& id) = 0;
    virtual const IQXClass* findJobClass(const dstring& name) const = 0;
    virtual IQXClass* findJobClass(const dstring& name) = 0;
    virtual const IQXClass* findJobClass(const TUid& id) const = 0;
    virtual IQXClass* findJobClass(const TUid& id) = 0;
    virtual const IQXClass* findDiscreteClass(const dstring& name) const = 0;
    virtual IQXClass* findDiscreteClass(const dstring& name) = 0;
    virtual const IQXClass* findDiscreteClass(const TUid& id) const = 0;
    virtual IQXClass* findDiscreteClass(const TUid& id) = 0;
    virtual const IQXClass* findQuantityClass(const dstring& name) const = 0;
    virtual IQXClass* findQuantityClass(const dstring& name) = 0;
    virtual const IQXClass* findQuantityClass(const TUid& id) const = 0;
    virtual IQXClass* findQuantityClass(const TUid& id) = 0;
    virtual const IQXClass* findResourceClass(const dstring& name) const = 0;
    virtual IQXClass* findResourceClass(const dstring& name) = 0;
    virtual const IQXClass* findResourceClass(const TUid& id) const = 0;
    virtual IQXClass* findResourceClass(const TUid& id) = 0;
    virtual const IQXStruct* findStruct(const dstring& name) const = 0;
    virtual IQXStruct* findStruct(const dstring& name) = 0;
    virtual const IQXStruct* findStruct(const TUid& id) const = 0;
    virtual IQXStruct* findStruct(const TUid& id) = 0;
    virtual const IQXJob* findJob(const dstring& name) const = 0;
    virtual IQXJob* findJob(const dstring& name) = 0;
    virtual const IQXJob* findJob(const TUid& id) const = 0;
    virtual IQXJob* findJob(const TUid& id) = 0;
    virtual const IQXDiscrete* findDiscrete(const dstring& name) const = 0;
    virtual IQXDiscrete* findDiscrete(const dstring& name) = 0;
    virtual const IQXDiscrete* findDiscrete(const TUid& id) const = 0;
    virtual IQXDiscrete* findDiscrete(const TUid& id) = 0;
    virtual const IQXDiscreteUsage* findDiscreteUsage(const TUid& id) const = 0;
    virtual IQXDiscreteUsage* findDiscreteUsage(const TUid& id) = 0;
    virtual const IQXQuantity* findQuantity(const dstring& name) const = 0;
    virtual IQXQuantity* findQuantity(const dstring& name) = 0;
    virtual const IQXQuantity* findQuantity(const TUid& id) const = 0;
    virtual IQXQuantity* findQuantity(const TUid& id) = 0;
    virtual const IQXQuantityUsage* findQuantityUsage(const TUid& id) const = 0;
    virtual IQXQuantityUsage* findQuantityUsage(const TUid& id) = 0;
    virtual const IQXResource* findResource(const dstring& name) const = 0;
    virtual IQXResource* findResource(const dstring& name) = 0;
    virtual const IQXResource* findResource(const TUid& id) const = 0;
    virtual IQXResource* findResource(const TUid& id) = 0;
    virtual const IQXResourcePool* findResourcePool(const dstring& name) const = 0;
    virtual IQXResourcePool* findResourcePool(const dstring& name) = 0;
    virtual const IQXResourcePool* findResourcePool(const TUid& id) const = 0;
    virtual IQXResourcePool* findResourcePool(const TUid& id) = 0;
    virtual const IQXResourceUsage* findResourceUsage(const TUid& id) const = 0;
    virtual IQXResourceUsage* findResourceUsage(const TUid& id) = 0;

    virtual const IQXClassSlot* findClassSlot(const dstring& className, const dstring& slotName) const = 0;
    virtual IQXClassSlot* findClassSlot(const dstring& className, const dstring& slotName) = 0;
    virtual const IQXClassSlot* findClassSlot(const IQXClass& owner, const dstring& name) const = 0;
    virtual IQXClassSlot* findClassSlot(IQXClass& owner, const dstring& name) const = 0;
    virtual const IQXClassSlot* findClassSlot(const TUid& classID, const TUid& slotID) const = 0;
    virtual IQXClassSlot* findClassSlot(const TUid& classID, const TUid& slotID) = 0;
    virtual const IQXClassSlot* findClassSlot(const IQXClass& owner, const TUid& id) const = 0;
    virtual IQXClassSlot* findClassSlot(IQXClass& owner, const TUid& id) const = 0;

    // With two identifiers the second is that of the class slot, since stores name a slot so.
    virtual const IQXSlot* findSlot(const dstring& structName, const dstring& slotName) const = 0;
    virtual IQXSlot* findSlot(const dstring& structName, const dstring& slotName) = 0;
    virtual const IQXSlot* findSlot(const IQXStruct& owner, const dstring& name) const = 0;
    virtual IQXSlot* findSlot(IQXStruct& owner, const dstring& name) const = 0;
    virtual const IQXSlot* findSlot(const TUid& structID, const TUid& classSlotID) const = 0;
    virtual IQXSlot* findSlot(const TUid& structID, const TUid& classSlotID) = 0;
    virtual const IQXSlot* findSlot(const IQXStruct& owner, const TUid& id) const = 0;
    virtual IQXSlot* findSlot(IQXStruct& owner, const TUid& id) const = 0;

    // With an owner: a slot of a struct or class; an empty owner means the variables of the project. By names the class
    // is tried before the struct, by identifiers after it.
    virtual const IQXVariable* findVariable(const dstring& name) const = 0;
    virtual IQXVariable* findVariable(const dstring& name) = 0;
    virtual const IQXVariable* findVariable(const dstring& ownerName, const dstring& variableName) const = 0;
    virtual IQXVariable* findVariable(const dstring& ownerName, const dstring& variableName) = 0;
    virtual const IQXVariable* findVariable(const TUid& id) const = 0;
    virtual IQXVariable* findVariable(const TUid& id) = 0;
    virtual const IQXVariable* findVariable(const TUid& ownerID, const TUid& variableID) const = 0;
    virtual IQXVariable* findVariable(const TUid& ownerID, const TUid& variableID) = 0;

    virtual const IQXStatementClass* findStatementClass(const dstring& name) const = 0;
    virtual IQXStatementClass* findStatementClass(const dstring& name) = 0;
    virtual const IQXStatementClass* findStatementClass(const TUid& id) const = 0;
    virtual IQXStatementClass* findStatementClass(const TUid& id) = 0;
    virtual const IQXStatement* findStatement(const dstring& name) const = 0;
    virtual IQXStatement* findStatement(const dstring& name) = 0;
    virtual const IQXStatement* findStatement(const IQXCompound& owner, const dstring& name) const = 0;
    virtual IQXStatement* findStatement(IQXCompound& owner, const dstring& name) const = 0;
    virtual const IQXStatement* findStatement(const IQXCompound& owner, const TUid& id) const = 0;
    virtual IQXStatement* findStatement(IQXCompound& owner, const TUid& id) const = 0;
    virtual const IQXParameter* findParameter(const IQXStatementClass& owner, const dstring& name) const = 0;
    virtual IQXParameter* findParameter(IQXStatementClass& owner, const dstring& name) const = 0;
    virtual const IQXParameter* findParameter(const IQXStatementClass& owner, const TUid& id) const = 0;
    virtual IQXParameter* findParameter(IQXStatementClass& owner, const TUid& id) const = 0;

    // Goals are the statements of profiles, constraints those of everything else but the main job.
    virtual const IQXStatement* findConstraint(const dstring& name) const = 0;
    virtual IQXStatement* findConstraint(const dstring& name) = 0;
    virtual const IQXStatement* findGoal(const dstring& name) const = 0;
    virtual IQXStatement* findGoal(const dstring& name) = 0;

    // The statements of a class, wherever they stand.
    virtual std::vector<IQXStatement*> findStatements(const TUid& statementClass) = 0;
};
