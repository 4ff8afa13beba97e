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

// The project in memory. A data provider derives from it and replaces load and save.
//
// Its code stands in four files: TQXProject.cpp makes objects, propagate.cpp passes changes of classes on to what was
// made from them, destroy.cpp takes objects out with all that cannot be without them, find.cpp looks them up.
class TQXProject : public TQXCompound, public virtual IQXProject {
public:
    explicit TQXProject(IQXSession& session);
    ~TQXProject() override;

    IQXSession& getSession() const { return session; }

    const IQXJob& getMainJob() const override { return *mainJob; }
    IQXJob& getMainJob() override { return *mainJob; }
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
    const IQXObjectContainer<IQXClass>& getJobClasses() const override { return jobClasses; }
    IQXObjectContainer<IQXClass>& getJobClasses() override { return jobClasses; }
    const IQXObjectContainer<IQXClass>& getDiscreteClasses() const override { return discreteClasses; }
    IQXObjectContainer<IQXClass>& getDiscreteClasses() override { return discreteClasses; }
    const IQXObjectContainer<IQXClass>& getQuantityClasses() const override { return quantityClasses; }
    IQXObjectContainer<IQXClass>& getQuantityClasses() override { return quantityClasses; }
    const IQXObjectContainer<IQXClass>& getResourceClasses() const override { return resourceClasses; }
    IQXObjectContainer<IQXClass>& getResourceClasses() override { return resourceClasses; }
    const IQXObjectContainer<IQXStatementClass>& getConstraintClasses(const IQXCompound& compound) const override;
    const IQXObjectContainer<IQXStatementClass>& getConstraintClasses() const override { return constraintClasses; }
    IQXObjectContainer<IQXStatementClass>& getConstraintClasses() override { return constraintClasses; }
    const IQXObjectContainer<IQXStatementClass>& getGoalClasses() const override { return goalClasses; }
    const IQXEnum& getVariableKinds() const override { return variableKinds; }
    const IQXContainer<IQXEnumValue>& getVariableTypes(TQXVariableKind kind) const override;
    const IQXEnum& getVariableTypes() const override { return variableTypes; }
    const IQXEnum& getConsumptionTypes() const override { return consumptionTypes; }
    const IQXObjectContainer<IQXSolution>& getSolutions() const override { return solutions; }
    IQXObjectContainer<IQXSolution>& getSolutions() override { return solutions; }
    void setActiveProfile(IQXProfile& profile) override;
    const IQXProfile* getActiveProfile() const override;
    IQXProfile* getActiveProfile() override;
    const IQXObjectContainer<IQXProfile>& getProfiles() const override { return profiles; }
    IQXObjectContainer<IQXProfile>& getProfiles() override { return profiles; }
    IQXJob& createJob(IQXClass* jobClass) override;
    bool destroyJob(const IQXJob& job) override;
    void initJobs() override;
    IQXDiscrete& createDiscrete(IQXClass* discreteClass) override;
    bool destroyDiscrete(const IQXDiscrete& discrete) override;
    void initDiscretes() override;
    IQXDiscreteUsage& createDiscreteUsage() override;
    bool destroyDiscreteUsage(const IQXDiscreteUsage& usage) override;
    void initDiscreteUsages() override;
    IQXQuantity& createQuantity(IQXClass* quantityClass) override;
    bool destroyQuantity(const IQXQuantity& quantity) override;
    void initQuantities() override;
    IQXQuantityUsage& createQuantityUsage(TQXConsumptionType type) override;
    bool destroyQuantityUsage(const IQXQuantityUsage& usage) override;
    void initQuantityUsages() override;
    IQXResource& createResource(IQXClass* resourceClass) override;
    bool destroyResource(const IQXResource& resource) override;
    void initResources() override;
    IQXResourcePool& createResourcePool() override;
    bool destroyResourcePool(const IQXResourcePool& pool) override;
    void initResourcePools() override;
    IQXResourceUsage& createResourceUsage() override;
    bool destroyResourceUsage(const IQXResourceUsage& usage) override;
    void initResourceUsages() override;
    IQXVariable& createVariable(TQXVariableKind kind, TQXVariableType type) override;
    IQXVariable& createVariable() override;
    bool destroyVariable(const IQXVariable& variable) override;
    void initVariables() override;
    IQXClass& createClass(const IQXClass& baseClass) override;
    IQXClass* createClass(const TUid& baseClass) override;
    bool destroyClass(const IQXClass& item) override;
    void initClasses() override;
    IQXStatementClass& createConstraintClass() override;
    bool destroyConstraintClass(const IQXStatementClass& item) override;
    void initConstraintClasses() override;
    IQXSolution& createSolution(bool refined) override;
    bool destroySolution(const IQXSolution& solution) override;
    void initSolutions() override;
    IQXProfile& createProfile() override;
    bool destroyProfile(const IQXProfile& profile) override;
    void initProfiles() override;
    void createPredefinedObjects() override;
    void init() override;
    bool load(const IQXParams&) override { return true; }
    bool save(const IQXParams&) override { return true; }
    void setModified(bool on) override { modified = on; }
    bool isModified() const override { return modified; }
    bool haveObject(TQXObjectType type, const dstring& name, const IQXObject* scope) const override;
    const IQXObject* findObject(TQXObjectType type, const TUid& id) const override;
    IQXObject* findObject(TQXObjectType type, const TUid& id) override;
    const IQXClass* findClass(const dstring& name) const override;
    IQXClass* findClass(const dstring& name) override;
    const IQXClass* findClass(const TUid& id) const override;
    IQXClass* findClass(const TUid& id) override;
    const IQXClass* findJobClass(const dstring& name) const override;
    IQXClass* findJobClass(const dstring& name) override;
    const IQXClass* findJobClass(const TUid& id) const override;
    IQXClass* findJobClass(const TUid& id) override;
    const IQXClass* findDiscreteClass(const dstring& name) const override;
    IQXClass* findDiscreteClass(const dstring& name) override;
    const IQXClass* findDiscreteClass(const TUid& id) const override;
    IQXClass* findDiscreteClass(const TUid& id) override;
    const IQXClass* findQuantityClass(const dstring& name) const override;
    IQXClass* findQuantityClass(const dstring& name) override;
    const IQXClass* findQuantityClass(const TUid& id) const override;
    IQXClass* findQuantityClass(const TUid& id) override;
    const IQXClass* findResourceClass(const dstring& name) const override;
    IQXClass* findResourceClass(const dstring& name) override;
    const IQXClass* findResourceClass(const TUid& id) const override;
    IQXClass* findResourceClass(const TUid& id) override;
    const IQXStruct* findStruct(const dstring& name) const override;
    IQXStruct* findStruct(const dstring& name) override;
    const IQXStruct* findStruct(const TUid& id) const override;
    IQXStruct* findStruct(const TUid& id) override;
    const IQXJob* findJob(const dstring& name) const override;
    IQXJob* findJob(const dstring& name) override;
    const IQXJob* findJob(const TUid& id) const override;
    IQXJob* findJob(const TUid& id) override;
    const IQXDiscrete* findDiscrete(const dstring& name) const override;
    IQXDiscrete* findDiscrete(const dstring& name) override;
    const IQXDiscrete* findDiscrete(const TUid& id) const override;
    IQXDiscrete* findDiscrete(const TUid& id) override;
    const IQXDiscreteUsage* findDiscreteUsage(const TUid& id) const override;
    IQXDiscreteUsage* findDiscreteUsage(const TUid& id) override;
    const IQXQuantity* findQuantity(const dstring& name) const override;
    IQXQuantity* findQuantity(const dstring& name) override;
    const IQXQuantity* findQuantity(const TUid& id) const override;
    IQXQuantity* findQuantity(const TUid& id) override;
    const IQXQuantityUsage* findQuantityUsage(const TUid& id) const override;
    IQXQuantityUsage* findQuantityUsage(const TUid& id) override;
    const IQXResource* findResource(const dstring& name) const override;
    IQXResource* findResource(const dstring& name) override;
    const IQXResource* findResource(const TUid& id) const override;
    IQXResource* findResource(const TUid& id) override;
    const IQXResourcePool* findResourcePool(const dstring& name) const override;
    IQXResourcePool* findResourcePool(const dstring& name) override;
    const IQXResourcePool* findResourcePool(const TUid& id) const override;
    IQXResourcePool* findResourcePool(const TUid& id) override;
    const IQXResourceUsage* findResourceUsage(const TUid& id) const override;
    IQXResourceUsage* findResourceUsage(const TUid& id) override;
    const IQXClassSlot* findClassSlot(const dstring& className, const dstring& slotName) const override;
    IQXClassSlot* findClassSlot(const dstring& className, const dstring& slotName) override;
    const IQXClassSlot* findClassSlot(const IQXClass& owner, const dstring& name) const override;
    IQXClassSlot* findClassSlot(IQXClass& owner, const dstring& name) const override;
    const IQXClassSlot* findClassSlot(const TUid& classID, const TUid& slotID) const override;
    IQXClassSlot* findClassSlot(const TUid& classID, const TUid& slotID) override;
    const IQXClassSlot* findClassSlot(const IQXClass& owner, const TUid& id) const override;
    IQXClassSlot* findClassSlot(IQXClass& owner, const TUid& id) const override;
    const IQXSlot* findSlot(const dstring& structName, const dstring& slotName) const override;
    IQXSlot* findSlot(const dstring& structName, const dstring& slotName) override;
    const IQXSlot* findSlot(const IQXStruct& owner, const dstring& name) const override;
    IQXSlot* findSlot(IQXStruct& owner, const dstring& name) const override;
    const IQXSlot* findSlot(const TUid& structID, const TUid& classSlotID) const override;
    IQXSlot* findSlot(const TUid& structID, const TUid& classSlotID) override;
    const IQXSlot* findSlot(const IQXStruct& owner, const TUid& id) const override;
    IQXSlot* findSlot(IQXStruct& owner, const TUid& id) const override;
    const IQXVariable* findVariable(const dstring& name) const override;
    IQXVariable* findVariable(const dstring& name) override;
    const IQXVariable* findVariable(const dstring& ownerName, const dstring& variableName) const override;
    IQXVariable* findVariable(const dstring& ownerName, const dstring& variableName) override;
    const IQXVariable* findVariable(const TUid& id) const override;
    IQXVariable* findVariable(const TUid& id) override;
    const IQXVariable* findVariable(const TUid& ownerID, const TUid& variableID) const override;
    IQXVariable* findVariable(const TUid& ownerID, const TUid& variableID) override;
    const IQXStatementClass* findStatementClass(const dstring& name) const override;
    IQXStatementClass* findStatementClass(const dstring& name) override;
    const IQXStatementClass* findStatementClass(const TUid& id) const override;
    IQXStatementClass* findStatementClass(const TUid& id) override;
    const IQXStatement* findStatement(const dstring& name) const override;
    IQXStatement* findStatement(const dstring& name) override;
    const IQXStatement* findStatement(const IQXCompound& owner, const dstring& name) const override;
    IQXStatement* findStatement(IQXCompound& owner, const dstring& name) const override;
    const IQXStatement* findStatement(const IQXCompound& owner, const TUid& id) const override;
    IQXStatement* findStatement(IQXCompound& owner, const TUid& id) const override;
    std::vector<IQXStatement*> findStatements(const TUid& statementClass) override;
    const IQXParameter* findParameter(const IQXStatementClass& owner, const dstring& name) const override;
    IQXParameter* findParameter(IQXStatementClass& owner, const dstring& name) const override;
    const IQXParameter* findParameter(const IQXStatementClass& owner, const TUid& id) const override;
    IQXParameter* findParameter(IQXStatementClass& owner, const TUid& id) const override;
    const IQXStatement* findConstraint(const dstring& name) const override;
    IQXStatement* findConstraint(const dstring& name) override;
    const IQXStatement* findGoal(const dstring& name) const override;
    IQXStatement* findGoal(const dstring& name) override;

    // Changes of a class reach its structs, those of a statement class the project's own statements.
    void addSlot(TQXClass& item, TQXClassSlot& slot);
    void delSlot(TQXClassSlot& slot);
    void changeSlot(TQXClassSlot& slot, TQXActionType action);
    void changeSlotType(TQXClassSlot& slot, TQXVariableType type);
    void addParameter(TQXStatementClass& item, TQXParameter& parameter);
    void delParameter(TQXStatementClass& item, TQXParameter& parameter);
    void changeParameter(TQXParameter& parameter, TQXActionType action);
    void changeParameterType(TQXParameter& parameter, TQXParameterType type);

    // Destroys whatever makes no sense without that variable: a project's own, or a slot of a struct or class.
    void releaseVariable(TQXVariable& variable);

    // Lists of the project, in the order of creation. What is often looked up by name is indexed by it.
    template <class I, class T>
    struct List : TQXObjectContainer<I, T> {
        explicit List(TQXObject* project, bool named = true) : TQXObjectContainer<I, T>(project, List::owning, named) {}
    };

    // Every statement of every compound, by name. It is made before anything that holds statements.
    TQXObjectContainer<IQXStatement, TQXStatement> allStatements{this, allStatements.referring, true};

    List<IQXJob, TQXJob> jobs{this};
    List<IQXDiscrete, TQXDiscrete> discretes{this};
    List<IQXDiscreteUsage, TQXDiscreteUsage> discreteUsages{this, false};
    List<IQXQuantity, TQXQuantity> quantities{this};
    List<IQXQuantityUsage, TQXQuantityUsage> quantityUsages{this, false};
    List<IQXResource, TQXResource> resources{this};
    List<IQXResourcePool, TQXResourcePool> resourcePools{this};
    List<IQXResourceUsage, TQXResourceUsage> resourceUsages{this, false};
    List<IQXVariable, TQXVariable> variables{this};
    List<IQXClass, TQXClass> jobClasses{this};
    List<IQXClass, TQXClass> discreteClasses{this};
    List<IQXClass, TQXClass> quantityClasses{this};
    List<IQXClass, TQXClass> resourceClasses{this};
    List<IQXStatementClass, TQXStatementClass> constraintClasses{this};
    List<IQXStatementClass, TQXStatementClass> classConstraintClasses{this};
    List<IQXStatementClass, TQXStatementClass> structConstraintClasses{this};
    List<IQXStatementClass, TQXStatementClass> statementClassConstraintClasses{this};
    List<IQXStatementClass, TQXStatementClass> goalClasses{this};
    List<IQXSolution, TQXSolution> solutions{this};
    List<IQXProfile, TQXProfile> profiles{this};
    std::unique_ptr<TQXJob> mainJob; // in no list of the project

private:
    using ClassList = List<IQXClass, TQXClass>;

    ClassList* classesOf(int type);
    template <class I, class T>
    T& create(List<I, T>& list, T* object);

    // Take an object out with all that refers to it. Only some classes and the active profile may refuse.
    void destroy(TQXJob& job);
    void destroy(TQXDiscrete& discrete);
    void destroy(TQXDiscreteUsage& usage);
    void destroy(TQXQuantity& quantity);
    void destroy(TQXQuantityUsage& usage);
    void destroy(TQXResource& resource);
    void destroy(TQXResourcePool& pool);
    void destroy(TQXResourceUsage& usage);
    void destroy(TQXVariable& variable);
    bool destroy(TQXClass& item);
    bool destroy(TQXStatementClass& item);
    void destroy(TQXSolution& solution);
    bool destroy(TQXProfile& profile);
    template <class I, class T>
    bool destroyIn(List<I, T>& list, const I& object);
    template <class I, class T>
    void destroyAll(List<I, T>& list);
    template <class I, class T>
    void remove(List<I, T>& list, T& object);
    void destroyStruct(TQXStruct& item);
    void releaseConsumption(TQXStruct& item);
    void releaseSlots(TQXStruct& item);
    void release(TQXObject& object);

    template <class Key>
    TQXClass* lookForClass(const Key& key) const;
    template <class Key>
    TQXJob* lookForJob(const Key& key) const;
    template <class Key>
    TQXStruct* lookForStruct(const Key& key) const;
    template <class Key>
    TQXStatementClass* lookForStatementClass(const Key& key) const;
    TQXObject* lookForObject(TQXObjectType type, const TUid& id) const;
    template <class Key>
    TQXClassSlot* lookForClassSlot(const Key& owner, const Key& key) const;
    TQXSlot* lookForSlot(const dstring& owner, const dstring& name) const;
    TQXSlot* lookForSlot(const TUid& owner, const TUid& classSlot) const;
    TQXVariable* lookForVariable(const dstring& owner, const dstring& name) const;
    TQXVariable* lookForVariable(const TUid& owner, const TUid& id) const;
    TQXStatement* lookForStatement(const dstring& name, bool goal) const;
    TQXStatement* lookForStatement(const dstring& name) const;

    IQXSession& session;
    bool modified = false;
    TQXLink<TQXProfile> activeProfile{*this};
    TQXEnum variableKinds{etVariableKind};
    TQXEnum variableTypes{etVariableType};
    TQXEnum consumptionTypes{etConsumptionType};
};

// Where a compound stands when all those of a project are visited.
enum class TQXCompoundOrder : int {
    project,
    jobClass,
    discreteClass,
    quantityClass,
    resourceClass,
    mainJob,
    job,
    discrete,
    quantity,
    resource,
    profile,
    other,
};
TQXCompoundOrder orderOf(const TQXObject& compound);
