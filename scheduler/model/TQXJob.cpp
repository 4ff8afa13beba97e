/*
 * Keeps the hierarchy of jobs and the usages that tie a job to discretes and resources. Sub-jobs
 * are listed by reference and a job may stand in several lists, so attachJob and copy ask holds,
 * which climbs through the parents, before they take one in. Where a job creates a usage, it lists
 * it, links it to itself and fills it in before sending atAttach, so listeners see it complete.
 * Detaching notifies first, while the element is still listed.
 */
#include "scheduler/model/TQXJob.h"

#include "scheduler/model/TQXProject.h"
#include "scheduler/model/TQXUid.h"

#include <unordered_set>

TQXJob::TQXJob(TQXProject* project, TQXClass& jobClass, bool main)
    : TQXStruct(project, jobClass),
      jobs(this, jobs.referring),
      discretes(this, discretes.referring),
      resources(this, resources.referring),
      main(main) {
    setObjectType(otJob);
    if (!main) return;
    storeName("MainJob");
    // Pins the first slot, Start in the standard class, to 0. The class may have no slots, hence
    // the test.
    if (slots.size() > 0) slots.at(0)->setValue(TIValue(0));
}

TQXJob::TQXJob(const TQXJob& other)
    : TQXStruct(other),
      jobs(this, jobs.referring),
      discretes(this, discretes.referring),
      resources(this, resources.referring),
      main(other.main),
      foremost(other.foremost),
      tight(other.tight) {
    jobs.share(other.jobs);
    discretes.share(other.discretes);
    resources.share(other.resources);
}

TQXJob::~TQXJob() = default;

IQXJob& TQXJob::copy(const IQXJob& other) {
    const auto& source = implementation<const TQXJob>(other);
    // When copyStruct returns false, nothing below is touched and no notification goes out.
    if (!copyStruct(source)) return *this;
    main = source.main;
    // Sub-jobs that hold this job would close a circle.
    const std::vector<TQXJob*> subjobs = source.jobs.all();
    // Empties the list only; the sub-jobs themselves live on.
    jobs.TQXObjectList::clear(false);
    // If this job is A and the source lists A, B and C, where B holds A, only C is taken.
    for (TQXJob* job : subjobs)
        if (job != this && !job->holds(*this)) jobs.append(*job);
    discretes.share(source.discretes);
    resources.share(source.resources);
    tight = source.tight;
    sendNotification(atCopy);
    return *this;
}

// What a new job of the standard class would have in its slots; slots beyond those say nothing.
bool TQXJob::isDefault() const {
    // Compares with the values the project's standard class has now, not with the built-in table,
    // so a changed starting value there changes the answer.
    const TQXClass* standard = project->jobClasses.at(project->jobClasses.indexOf(idStandardJC));
    // A job with 5 slots is judged by its first 3 when the standard class has 3.
    for (int i = 0; i < std::min(slots.size(), standard->slots.size()); ++i) {
        TIValue start = standard->slots.at(i)->getValue();
        // The constructor gives the main job 0 here, so 0 is its default. start is a copy, and the
        // class slot keeps its value.
        if (main && i == 0) start.set(TIValue(0));
        if (!slots.at(i)->getValue().isEqual(start)) return false;
    }
    return true;
}

void TQXJob::setTightSubjobs(bool on) {
    tight = on;
    sendNotification(atChange);
}

void TQXJob::attachJob(IQXJob& job) {
    auto& child = implementation<TQXJob>(job);
    // Refuses the job itself and any job above it, silently and without a notification, because
    // the hierarchy would become circular.
    if (&child == this || child.holds(*this)) return;
    jobs.append(child);
    // A child of the main job stays foremost; one attached to any other job does not.
    if (!main) child.foremost = false;
    sendNotification(atAttach, &job);
}

void TQXJob::detachJob(const IQXJob& job) {
    auto& child = const_cast<TQXJob&>(implementation<const TQXJob>(job));
    if (jobs.indexOf(child) < 0) return;
    if (!main) child.foremost = true;
    sendNotification(atDetach, &job);
    jobs.remove(child);
}

// setDiscrete also enters the usage in the discrete's own list. The setters send their own
// atChange before the atAttach at the end.
IQXDiscreteUsage& TQXJob::attachDiscrete(IQXDiscrete& discrete, const TIValue& consumption) {
    IQXDiscreteUsage& usage = project->createDiscreteUsage();
    discretes.append(implementation<TQXDiscreteUsage>(usage));
    usage.setJob(this);
    usage.setDiscrete(&discrete);
    usage.setConsumptionValue(consumption);
    sendNotification(atAttach, &usage);
    return usage;
}

// Differs from the overload above only in the consumption, which is read from a variable.
IQXDiscreteUsage& TQXJob::attachDiscrete(IQXDiscrete& discrete, const IQXVariable& consumption) {
    IQXDiscreteUsage& usage = project->createDiscreteUsage();
    discretes.append(implementation<TQXDiscreteUsage>(usage));
    usage.setJob(this);
    usage.setDiscrete(&discrete);
    usage.setConsumptionVariable(consumption);
    sendNotification(atAttach, &usage);
    return usage;
}

// Only the job link is set; discrete and consumption stay as the caller left them.
void TQXJob::attachDiscrete(IQXDiscreteUsage& usage) {
    discretes.append(implementation<TQXDiscreteUsage>(usage));
    usage.setJob(this);
    sendNotification(atAttach, &usage);
}

void TQXJob::detachDiscrete(const IQXDiscreteUsage& usage) {
    const auto& own = implementation<const TQXDiscreteUsage>(usage);
    if (discretes.indexOf(own) < 0) return;
    sendNotification(atDetach, &usage);
    // Takes the usage off this list without deleting it.
    discretes.remove(own);
}

IQXResourceUsage& TQXJob::attachResource(IQXResourcePool& pool, int quantity, bool exclusive, bool arbitrary,
                                         IQXClassSlot* power, IQXVariable* volume) {
    IQXResourceUsage& usage = project->createResourceUsage();
    resources.append(implementation<TQXResourceUsage>(usage));
    usage.setJob(this);
    usage.setResource(&pool);
    usage.setQuantity(quantity);
    usage.setExclusive(exclusive);
    usage.setArbitrary(arbitrary);
    usage.setPower(power);
    usage.setVolume(volume);
    sendNotification(atAttach, &usage);
    return usage;
}

// Quantity and arbitrary are not set here, unlike for a pool, so the usage keeps its initial ones.
IQXResourceUsage& TQXJob::attachResource(IQXResource& resource, bool exclusive, IQXClassSlot* power,
                                         IQXVariable* volume) {
    IQXResourceUsage& usage = project->createResourceUsage();
    resources.append(implementation<TQXResourceUsage>(usage));
    usage.setJob(this);
    usage.setResource(&resource);
    usage.setExclusive(exclusive);
    usage.setPower(power);
    usage.setVolume(volume);
    sendNotification(atAttach, &usage);
    return usage;
}

void TQXJob::attachResource(IQXResourceUsage& usage) {
    resources.append(implementation<TQXResourceUsage>(usage));
    usage.setJob(this);
    sendNotification(atAttach, &usage);
}

void TQXJob::detachResource(const IQXResourceUsage& usage) {
    const auto& own = implementation<const TQXResourceUsage>(usage);
    if (resources.indexOf(own) < 0) return;
    sendNotification(atDetach, &usage);
    resources.remove(own);
}

// If A lists B and B lists C, then for A isDirectSubjob(C) is false but isSubjob(C) is true.
bool TQXJob::isDirectSubjob(const IQXJob& job) const { return jobs.indexOf(implementation<const TQXJob>(job)) >= 0; }
bool TQXJob::isSubjob(const IQXJob& job) const { return holds(implementation<const TQXJob>(job)); }

// Climbs from the job through all the jobs that list it, which are few, where descending would visit the whole tree.
bool TQXJob::holds(const TQXJob& job) const {
    // Without sub-jobs there is nothing to find, which spares the climb.
    if (jobs.size() == 0) return false;
    std::vector<const TQXJob*> open = {&job};
    // A job can be reached by several ways. If B and C both list D and A lists both, the climb
    // from D meets A twice but follows it once.
    std::unordered_set<const TQXJob*> seen;
    while (!open.empty()) {
        const TQXJob* at = open.back();
        open.pop_back();
        for (TQXReference* place = at->places.first(); place; place = place->next) {
            const TQXObjectList* list = static_cast<TQXObjectList::Place*>(place)->list;
            const TQXJob* parent = dynamic_cast<const TQXJob*>(list->getHolder());
            // The job may also stand in lists that are not the sub-jobs of another job; these say
            // nothing about the hierarchy.
            if (!parent || list != &parent->jobs) continue;
            if (parent == this) return true;
            if (seen.insert(parent).second) open.push_back(parent);
        }
    }
    return false;
}

// Finds only usages that name this very resource; a usage of a pool does not count, even if the
// resource belongs to the pool.
bool TQXJob::isAttached(const IQXResource& resource) const {
    const IQXComponent* target = &resource;
    for (int i = 0; i < resources.size(); ++i)
        if (resources.at(i)->getType() == rutResource && resources.at(i)->getResource() == target) return true;
    return false;
}
