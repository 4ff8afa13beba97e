/*
 * Adds to the lists of TQXProjectLists the operations that change them. An object enters through
 * create and leaves through destroyIn, which first checks that it is in the expected list and that
 * mayGo lets it go, and then calls the destroy overload for its type. The init functions run the
 * same check on a whole list, so a list need not be empty afterwards. Classes are the special
 * case, as they are spread over four lists chosen by classesOf.
 */
#pragma once

#include "scheduler/model/TQXProjectLists.h"

// The project in memory. A data provider derives from it and replaces load and save.
//
// Its code stands in three files: TQXProject.cpp makes objects, propagate.cpp passes changes of classes on to what was
// made from them, destroy.cpp takes objects out with all that cannot be without them.
class TQXProject : public TQXProjectLists {
public:
    explicit TQXProject(IQXSession& session);
    ~TQXProject() override;

    // The session is no part of the project's own state, so even a const project hands it out for
    // change.
    IQXSession& getSession() const { return session; }

    void setActiveProfile(IQXProfile& profile) override;
    const IQXProfile* getActiveProfile() const override;
    IQXProfile* getActiveProfile() override;
    // Null asks for the standard class, here and in the creators of discretes, quantities and
    // resources.
    IQXJob& createJob(IQXClass* jobClass) override;
    // False means that nothing was destroyed. That is the answer for the main job, which is in no
    // list.
    bool destroyJob(const IQXJob& job) override { return destroyIn(jobs, job); }
    // The main job outlasts this for the same reason, so jobs can be created again straight
    // afterwards.
    void initJobs() override { destroyAll(jobs); }
    IQXDiscrete& createDiscrete(IQXClass* discreteClass) override;
    bool destroyDiscrete(const IQXDiscrete& discrete) override { return destroyIn(discretes, discrete); }
    void initDiscretes() override { destroyAll(discretes); }
    IQXDiscreteUsage& createDiscreteUsage() override;
    bool destroyDiscreteUsage(const IQXDiscreteUsage& usage) override { return destroyIn(discreteUsages, usage); }
    void initDiscreteUsages() override { destroyAll(discreteUsages); }
    IQXQuantity& createQuantity(IQXClass* quantityClass) override;
    bool destroyQuantity(const IQXQuantity& quantity) override { return destroyIn(quantities, quantity); }
    void initQuantities() override { destroyAll(quantities); }
    IQXQuantityUsage& createQuantityUsage(TQXConsumptionType type) override;
    bool destroyQuantityUsage(const IQXQuantityUsage& usage) override { return destroyIn(quantityUsages, usage); }
    void initQuantityUsages() override { destroyAll(quantityUsages); }
    IQXResource& createResource(IQXClass* resourceClass) override;
    bool destroyResource(const IQXResource& resource) override { return destroyIn(resources, resource); }
    void initResources() override { destroyAll(resources); }
    IQXResourcePool& createResourcePool() override;
    bool destroyResourcePool(const IQXResourcePool& pool) override { return destroyIn(resourcePools, pool); }
    void initResourcePools() override { destroyAll(resourcePools); }
    IQXResourceUsage& createResourceUsage() override;
    bool destroyResourceUsage(const IQXResourceUsage& usage) override { return destroyIn(resourceUsages, usage); }
    void initResourceUsages() override { destroyAll(resourceUsages); }
    IQXVariable& createVariable(TQXVariableKind kind, TQXVariableType type) override;
    IQXVariable& createVariable() override;
    bool destroyVariable(const IQXVariable& variable) override { return destroyIn(variables, variable); }
    void initVariables() override { destroyAll(variables); }
    IQXClass& createClass(const IQXClass& baseClass) override;
    IQXClass* createClass(const TUid& baseClass) override;
    // Classes lie in four lists by kind, so there is no single list to name here as the neighbours
    // do.
    bool destroyClass(const IQXClass& item) override;
    void initClasses() override;
    IQXStatementClass& createConstraintClass() override;
    // Only constraintClasses is searched. A goal class, or a constraint class meant for classes,
    // structs or statement classes, lies in another list and gets false.
    bool destroyConstraintClass(const IQXStatementClass& item) override { return destroyIn(constraintClasses, item); }
    void initConstraintClasses() override { destroyAll(constraintClasses); }
    IQXSolution& createSolution(bool refined) override;
    bool destroySolution(const IQXSolution& solution) override { return destroyIn(solutions, solution); }
    void initSolutions() override { destroyAll(solutions); }
    IQXProfile& createProfile() override;
    bool destroyProfile(const IQXProfile& profile) override { return destroyIn(profiles, profile); }
    void initProfiles() override;
    void createPredefinedObjects() override;
    void init() override;
    bool load(const IQXParams&) override { return true; }
    bool save(const IQXParams&) override { return true; }
    // Just stores the flag. create and destroyIn do not set it themselves.
    void setModified(bool on) override { modified = on; }
    bool isModified() const override { return modified; }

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

private:
    using ClassList = List<IQXClass, TQXClass>;

    ClassList* classesOf(int type);
    // The body stands in TQXProject.cpp, so other source files cannot instantiate it.
    template <class I, class T>
    T& create(List<I, T>& list, T* object);

    // Predefined objects and the active profile stay.
    bool mayGo(const TQXObject& object) const;
    template <class I, class T>
    bool destroyIn(List<I, T>& list, const I& object) {
        // Callers hand over a const interface, but destroying has to change the object, hence the
        // cast. The exact type T is also what selects the destroy overload below.
        auto& own = const_cast<T&>(implementation<const T>(object));
        // The place in the list is tested first, so an object of another project or another list
        // is refused before mayGo is asked.
        if (list.indexOf(own) < 0 || !mayGo(own)) return false;
        destroy(own);
        return true;
    }
    template <class I, class T>
    void destroyAll(List<I, T>& list) {
        // The index counts the objects that were refused. It stands still after a destruction,
        // because the next object has moved into the freed place. With A, B, C where B must stay:
        // A goes, B is now at 0 and is refused, the index becomes 1, C at 1 goes, and the size of
        // 1 ends the loop. The size is read anew each round since the list shrinks meanwhile.
        for (int staying = 0; staying < list.size();)
            if (!destroyIn(list, *list.getAt(staying))) ++staying;
    }

    // Take an object out with all that refers to it.
    void destroy(TQXJob& job);
    void destroy(TQXDiscrete& discrete);
    void destroy(TQXDiscreteUsage& usage);
    void destroy(TQXQuantity& quantity);
    void destroy(TQXQuantityUsage& usage);
    void destroy(TQXResource& resource);
    void destroy(TQXResourcePool& pool);
    void destroy(TQXResourceUsage& usage);
    void destroy(TQXVariable& variable);
    void destroy(TQXClass& item);
    void destroy(TQXStatementClass& item);
    void destroy(TQXSolution& solution);
    void destroy(TQXProfile& profile);
    void destroyStruct(TQXStruct& item);
    template <class I, class T>
    void remove(List<I, T>& list, T& object);
    void releaseConsumption(TQXStruct& item);
    void releaseSlots(TQXStruct& item);
    void release(TQXObject& object);

    // Held by reference, so the session has to outlive the project.
    IQXSession& session;
    bool modified = false;
    // Not set until createPredefinedObjects or setActiveProfile does so; getActiveProfile falls
    // back on the first profile until then.
    TQXLink<TQXProfile> activeProfile{*this};
};
