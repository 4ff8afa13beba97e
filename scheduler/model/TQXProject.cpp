/*
 * Makes the objects of a project, both those asked for one by one and the standard set it starts
 * from. The create functions build an object bound to this project and pass it to the create
 * template, which lists it, names it and reports it to the session. createPredefinedObjects goes
 * round that template and appends directly, so it sends no creation notice itself. It has to run
 * before a job is created, since createJob attaches the new job to the main job made there, and a
 * null class pointer counts on the standard classes being listed.
 */
#include "scheduler/model/TQXProject.h"

#include "scheduler/model/IQXSession.h"
#include "scheduler/model/TQXUid.h"

#include <stdexcept>

// The base was given a null project, so the project enters itself here as its own.
TQXProject::TQXProject(IQXSession& session) : session(session) {
    project = this;
    setObjectType(otProject);
    predefined = true;
}

TQXProject::~TQXProject() = default;

void TQXProject::setActiveProfile(IQXProfile& profile) { activeProfile = &implementation<TQXProfile>(profile); }

// With no active profile set, the first in the list stands in, so at least one must be there.
const IQXProfile* TQXProject::getActiveProfile() const { return activeProfile ? activeProfile.get() : profiles.at(0); }

IQXProfile* TQXProject::getActiveProfile() { return activeProfile ? activeProfile.get() : profiles.at(0); }

template <class I, class T>
T& TQXProject::create(List<I, T>& list, T* object) {
    // Listing comes first and the notice last, so whoever is told of the object finds it already
    // in its list and named.
    list.append(*object);
    object->setNextName();
    session.sendNotification(object, atCreate, nullptr);
    return *object;
}

namespace {

// The class that was asked for, else the standard one.
template <class List>
TQXClass& classFor(IQXClass* wanted, const List& classes, const TUid& standard) {
    // The result of pick is dereferenced, so the standard class must be in the list whenever null
    // is passed.
    return wanted ? implementation<TQXClass>(*wanted) : *classes.pick(standard);
}

} // namespace

IQXJob& TQXProject::createJob(IQXClass* jobClass) {
    TQXJob& job = create(jobs, new TQXJob(this, classFor(jobClass, jobClasses, idStandardJC), false));
    // The creation notice went out inside create, so a listener hears of the job before it is
    // attached to the main one.
    mainJob->attachJob(job);
    return job;
}

IQXDiscrete& TQXProject::createDiscrete(IQXClass* discreteClass) {
    return create(discretes, new TQXDiscrete(this, classFor(discreteClass, discreteClasses, idStandardDC)));
}

IQXQuantity& TQXProject::createQuantity(IQXClass* quantityClass) {
    return create(quantities, new TQXQuantity(this, classFor(quantityClass, quantityClasses, idStandardQC)));
}

IQXResource& TQXProject::createResource(IQXClass* resourceClass) {
    return create(resources, new TQXResource(this, classFor(resourceClass, resourceClasses, idStandardRC)));
}

IQXDiscreteUsage& TQXProject::createDiscreteUsage() {
    return create(discreteUsages, new TQXDiscreteUsage(this, nullptr));
}

IQXQuantityUsage& TQXProject::createQuantityUsage(TQXConsumptionType type) {
    return create(quantityUsages, new TQXQuantityUsage(this, type, nullptr));
}

IQXResourcePool& TQXProject::createResourcePool() { return create(resourcePools, new TQXResourcePool(this)); }

IQXResourceUsage& TQXProject::createResourceUsage() {
    return create(resourceUsages, new TQXResourceUsage(this, nullptr));
}

IQXVariable& TQXProject::createVariable(TQXVariableKind kind, TQXVariableType type) {
    return create(variables, new TQXVariable(this, kind, type));
}

IQXVariable& TQXProject::createVariable() { return create(variables, new TQXVariable(this)); }

IQXStatementClass& TQXProject::createConstraintClass() {
    return create(constraintClasses, new TQXStatementClass(this));
}

IQXSolution& TQXProject::createSolution(bool refined) { return create(solutions, new TQXSolution(this, refined)); }

IQXProfile& TQXProject::createProfile() { return create(profiles, new TQXProfile(this)); }

// Null for a type outside the four kinds of class. One createClass turns that into an exception,
// the other into a null result.
TQXProject::ClassList* TQXProject::classesOf(int type) {
    switch (type) {
    case otJobClass:
        return &jobClasses;
    case otResourceClass:
        return &resourceClasses;
    case otQuantityClass:
        return &quantityClasses;
    case otDiscreteClass:
        return &discreteClasses;
    default:
        return nullptr;
    }
}

IQXClass& TQXProject::createClass(const IQXClass& baseClass) {
    ClassList* classes = classesOf(baseClass.getObjectType());
    if (!classes) throw std::invalid_argument("a class of no known kind");
    // The new class joins the list its base was looked up for, so a class made from a resource
    // class is again a resource class.
    return create(*classes, new TQXClass(this, implementation<const TQXClass>(baseClass)));
}

IQXClass* TQXProject::createClass(const TUid& baseClass) {
    // The id itself carries the object type, which picks the one list to search. An id of another
    // type and an id not in the list both end in null.
    const ClassList* classes = classesOf(baseClass.getType2());
    const IQXClass* found = classes ? classes->find(baseClass) : nullptr;
    return found ? &createClass(*found) : nullptr;
}

void TQXProject::createPredefinedObjects() {
    // The main job doubles as the sign that the standard set exists, so a second call adds
    // nothing.
    if (mainJob) return;
    for (const auto& [list, id] : {std::pair<ClassList*, TUid>(&jobClasses, idStandardJC),
                                   {&discreteClasses, idStandardDC},
                                   {&quantityClasses, idStandardQC},
                                   {&resourceClasses, idStandardRC}})
        list->append(*new TQXClass(this, id));

    for (const auto& [list, id] :
         {std::pair<List<IQXStatementClass, TQXStatementClass>*, TUid>(&constraintClasses, idJobOrderCC),
          {&constraintClasses, idUnsimultCC},
          {&constraintClasses, idConveyorCC},
          {&constraintClasses, idFreeHandCC},
          {&constraintClasses, idPlandefCC},
          {&classConstraintClasses, idClassFreeHandCC},
          {&classConstraintClasses, idClassPlandefCC},
          {&structConstraintClasses, idStructFreeHandCC},
          {&structConstraintClasses, idStructPlandefCC},
          {&statementClassConstraintClasses, idUserPlandefCC},
          {&goalClasses, idMinimizeGC},
          {&goalClasses, idMaximizeGC},
          {&goalClasses, idMinimizeJobDurationGC}})
        list->append(*new TQXStatementClass(this, id));

    // Position 0 is the standard job class because the loop above appended it to a list that was
    // still empty.
    mainJob = std::make_unique<TQXJob>(this, *jobClasses.at(0), true);

    // Made by hand and not by createProfile, because it gets a fixed name instead of the next free
    // one.
    auto* profile = new TQXProfile(this);
    profiles.append(*profile);
    activeProfile = profile;
    profile->setName("DefaultProfile");
}
