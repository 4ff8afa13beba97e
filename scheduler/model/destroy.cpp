/*
 * Takes objects out of a project in a cascade. A destroy method detaches the object from what
 * lists it, clears statements and solutions through release, destroys the usages that depend on
 * it, in an order that suits its kind, and ends in remove, which notifies, unlists and deletes.
 * The dependants are found from the links that point at the object. The init methods empty the
 * whole project kind by kind and leave the predefined classes and the active profile in place.
 */
#include "scheduler/model/IQXSession.h"
#include "scheduler/model/TQXAutoUpdate.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/model/references.h"

#include <set>

// Each kind is destroyed in the same way: whatever lists the object lets it go, whatever makes no sense without it is
// destroyed first, each with its own notifications, and then the object itself. Any pointer that is left, such as those
// of working copies, becomes null by itself.

namespace {

// Statements that name the object go; one with a list of objects only loses this one.
void releaseStatements(const TQXObject& object) {
    struct Mention {
        TQXStatement* statement;
        TQXArg* arg;

        // Sorting by compound, statement and argument gives a fixed order of notifications,
        // whatever the order of the links, and puts the arguments of one statement side by side.
        auto place() const {
            return std::tuple(placeInProject(*statement->owner), statement->getSerial(), arg->getSerial());
        }
    };
    std::vector<Mention> mentions;
    for (TQXArg* arg : referring(object, &TQXArg::object))
        if (arg->getType() == artObject) mentions.push_back({static_cast<TQXStatement*>(arg->owner.get()), arg});
    std::sort(mentions.begin(), mentions.end(),
              [](const Mention& a, const Mention& b) { return a.place() < b.place(); });

    // Kept only for comparison, as the statement is gone by then. If a job order names the same
    // job as first and second, it yields two neighbouring mentions; the first destroys the
    // statement and the second, whose pointers are dead, is skipped.
    const TQXStatement* destroyed = nullptr;
    for (const auto& [statement, arg] : mentions) {
        if (statement == destroyed) continue;
        if (statement->baseClass->getType() == stList) {
            statement->destroyArg(*arg);
        } else {
            static_cast<TQXCompound&>(*statement->owner).destroyStatement(*statement);
            destroyed = statement;
        }
    }
}

// Solutions lose what they hold about the object, and the uses of it.
void releaseSolutions(const TQXObject& object) {
    // Gathered before anything changes, because forgetting and deleting alter the links being
    // walked. The sets keep a holder with several links from being handled twice.
    std::set<TQXSolution*> solutions;
    std::set<TQXResourceUsage*> records;
    for (TQXReference* reference = object.links.first(); reference; reference = reference->next) {
        TQXObject& holder = static_cast<TQXLinkBase*>(reference)->holder;
        if (auto* solution = dynamic_cast<TQXSolution*>(&holder)) solutions.insert(solution);
        // Only records owned by a solution and aimed at the object itself count; usages with other
        // owners are left to the destroy methods.
        auto* record = dynamic_cast<TQXResourceUsage*>(&holder);
        if (record && record->target.target == &object && dynamic_cast<TQXSolution*>(record->owner.get()))
            records.insert(record);
    }
    for (TQXSolution* solution : solutions) solution->forget(object);
    for (TQXResourceUsage* record : records) delete record;
}

} // namespace

void TQXProject::release(TQXObject& object) {
    releaseStatements(object);
    releaseSolutions(object);
}

void TQXProject::releaseVariable(TQXVariable& variable) {
    release(variable);
    // A usage goes only if its type says that it takes its amount from the variable; one set to a
    // plain value stays, even if it still points here. The same holds for quantities below.
    for (TQXDiscreteUsage* usage : referring(variable, &TQXDiscreteUsage::variable))
        if (usage->getType() == dutVariable) destroy(*usage);
    for (TQXQuantityUsage* usage : referring(variable, &TQXQuantityUsage::variable))
        if (usage->getType() == qutVariable) destroy(*usage);
    // No type is checked for the volume, so each usage that refers to the variable goes.
    for (TQXResourceUsage* usage : referring(variable, &TQXResourceUsage::volume)) destroy(*usage);
}

void TQXProject::releaseConsumption(TQXStruct& item) {
    for (TQXQuantityUsage* usage : referring(item, &TQXQuantityUsage::consumer)) destroy(*usage);
}

void TQXProject::releaseSlots(TQXStruct& item) {
    // Slots are variables too, and usages or statements of other objects may name them; the slots
    // themselves are not removed here.
    for (TQXSlot* slot : item.slots.all()) releaseVariable(*slot);
}

template <class I, class T>
void TQXProject::remove(List<I, T>& list, T& object) {
    // Listeners are told first, while the object is still listed and intact.
    session.sendNotification(&object, atDestroy, nullptr);
    list.remove(object);
    delete &object;
}

void TQXProject::destroy(TQXJob& job) {
    // Parents are copied to a vector and the main job is moved to its end, the rest keeping their
    // order: main, A, B are detached as A, B, main.
    std::vector<TQXJob*> parents = listing(job, &TQXJob::jobs);
    std::stable_partition(parents.begin(), parents.end(),
                          [&](const TQXJob* parent) { return parent != mainJob.get(); });
    for (TQXJob* parent : parents) parent->detachJob(job);
    release(job);
    for (TQXDiscreteUsage* usage : referring(job, &TQXDiscreteUsage::job)) destroy(*usage);
    releaseConsumption(job);
    for (TQXResourceUsage* usage : referring(job, &TQXResourceUsage::job)) destroy(*usage);
    releaseSlots(job);
    remove(jobs, job);
}

void TQXProject::destroy(TQXDiscrete& discrete) {
    for (TQXDiscreteUsage* usage : referring(discrete, &TQXDiscreteUsage::discrete)) destroy(*usage);
    release(discrete);
    releaseConsumption(discrete);
    releaseSlots(discrete);
    remove(discretes, discrete);
}

void TQXProject::destroy(TQXDiscreteUsage& usage) {
    for (TQXJob* job : listing(usage, &TQXJob::discretes)) job->detachDiscrete(usage);
    usage.setDiscrete(nullptr);
    release(usage);
    remove(discreteUsages, usage);
}

void TQXProject::destroy(TQXQuantity& quantity) {
    for (TQXQuantityUsage* usage : referring(quantity, &TQXQuantityUsage::quantity)) destroy(*usage);
    release(quantity);
    releaseConsumption(quantity);
    releaseSlots(quantity);
    remove(quantities, quantity);
}

void TQXProject::destroy(TQXQuantityUsage& usage) {
    for (TQXStruct* consumer : listing(usage, &TQXStruct::quantities)) consumer->detachQuantity(usage);
    release(usage);
    remove(quantityUsages, usage);
}

void TQXProject::destroy(TQXResource& resource) {
    // The pools stay, only without this resource; usages aimed at a pool as a whole are not
    // touched here.
    for (TQXResourcePool* pool : listing(resource, &TQXResourcePool::resources)) pool->detachResource(resource);
    release(resource);
    releaseConsumption(resource);
    for (TQXResourceUsage* usage : referring<TQXResourceUsage>(resource, &TQXResourceUsage::target)) destroy(*usage);
    releaseSlots(resource);
    remove(resources, resource);
}

void TQXProject::destroy(TQXResourcePool& pool) {
    for (TQXResourceUsage* usage : referring<TQXResourceUsage>(pool, &TQXResourceUsage::target)) destroy(*usage);
    release(pool);
    remove(resourcePools, pool);
}

void TQXProject::destroy(TQXResourceUsage& usage) {
    for (TQXJob* job : listing(usage, &TQXJob::resources)) job->detachResource(usage);
    usage.setResource(static_cast<IQXResource*>(nullptr));
    release(usage);
    remove(resourceUsages, usage);
}

void TQXProject::destroy(TQXVariable& variable) {
    releaseVariable(variable);
    remove(variables, variable);
}

void TQXProject::destroyStruct(TQXStruct& item) {
    switch (item.getObjectType()) {
    case otJob:
        return destroy(static_cast<TQXJob&>(item));
    case otDiscrete:
        return destroy(static_cast<TQXDiscrete&>(item));
    case otQuantity:
        return destroy(static_cast<TQXQuantity&>(item));
    // Anything else is taken for a resource, so callers must pass one of the four kinds.
    default:
        return destroy(static_cast<TQXResource&>(item));
    }
}

void TQXProject::destroy(TQXClass& item) {
    // Instances in the project are destroyed with their class, while the working copies found
    // below are moved to the standard class of the same kind.
    for (TQXStruct* instance : referring(item, &TQXStruct::baseClass)) destroyStruct(*instance);
    item.initSlots();
    ClassList& classes = *classesOf(item.getObjectType());
    TQXClass& standard = *classes.pick(item.getBaseClass());
    for (TQXStruct* copy : referring(item, &TQXStruct::baseClass, true)) copy->rebase(standard);
    for (TQXClassSlot* slot : item.slots.all()) delSlot(*slot);
    release(item);
    remove(classes, item);
}

void TQXProject::destroy(TQXStatementClass& item) {
    // Must come before the class is deleted, because releaseStatements reads the base class of a
    // statement.
    for (TQXStatement* statement : referring(item, &TQXStatement::baseClass))
        static_cast<TQXCompound&>(*statement->owner).destroyStatement(*statement);
    // Working copies of its statements stay usable as texts.
    TQXStatementClass& text = *constraintClasses.pick(idFreeHandCC);
    for (TQXStatement* copy : referring(item, &TQXStatement::baseClass, true)) copy->baseClass = &text;
    release(item);
    remove(constraintClasses, item);
}

void TQXProject::destroy(TQXSolution& solution) {
    release(solution);
    remove(solutions, solution);
}

void TQXProject::destroy(TQXProfile& profile) {
    release(profile);
    remove(profiles, profile);
}

bool TQXProject::mayGo(const TQXObject& object) const {
    // Both sides are compared as IQXObject pointers, since the active profile is known only by its
    // interface.
    return !object.isPredefined() && static_cast<const IQXObject*>(&object) != getActiveProfile();
}

bool TQXProject::destroyClass(const IQXClass& item) {
    // Null for a type that is not a class kind, which makes the result false.
    ClassList* classes = classesOf(item.getObjectType());
    return classes && destroyIn(*classes, item);
}

// The standard classes stay, as every project has them.
void TQXProject::initClasses() {
    for (ClassList* classes : {&jobClasses, &discreteClasses, &quantityClasses, &resourceClasses}) {
        destroyAll(*classes);
        for (TQXClass* standard : classes->all()) {
            standard->initStatements();
            standard->initSlots();
            standard->initValues();
        }
    }
}

void TQXProject::initProfiles() {
    destroyAll(profiles);
    // The active profile outlives destroyAll, so it is reset in place.
    if (IQXProfile* active = getActiveProfile()) active->init();
}

// Usages first: then the rest has little left to take along.
void TQXProject::init() {
    TQXAutoUpdate update(*this);
    initProfiles();
    initSolutions();
    initStatements();
    initQuantityUsages();
    initDiscreteUsages();
    initResourceUsages();
    initQuantities();
    initDiscretes();
    initResourcePools();
    initResources();
    initJobs();
    initVariables();
    // Classes follow the structs built on them, so few or no instances are left to destroy along
    // with a class.
    initClasses();
    initConstraintClasses();
}
