/*
 * Holds the results of one schedule apart from the project: a value for each variable, slot and
 * usage, and for each job the records of the resources it uses. createValues() and createUsages()
 * set these up from the project, and records are then added job by job. linkUsages() comes last,
 * since it sorts the finished records by resource for findUsages(). When an object goes, forget()
 * removes its entries.
 */
#include "scheduler/model/TQXSolution.h"

#include "scheduler/model/IQXSession.h"
#include "scheduler/model/TQXProject.h"

TQXSolutionValue::TQXSolutionValue(TQXSolution& solution, TQXObject& object, std::unique_ptr<TIValue> value)
    : subject(solution, &object), value(std::move(value)) {}

TQXSolutionUsage::TQXSolutionUsage(TQXSolution& solution, TQXJob& job)
    : subject(solution, &job), usages(&solution, usages.owning) {}

IQXResourceUsage& TQXSolutionUsage::addUsage(const IQXResourceUsage& usage) {
    auto* record = new TQXResourceUsage(implementation<const TQXResourceUsage>(usage));
    // The copy took over the resources chosen in the original; the record starts without any, to
    // receive the solution's own choice.
    record->initResources();
    return append(*record);
}

IQXResourceUsage& TQXSolutionUsage::addUsage() { return append(*new TQXResourceUsage(nullptr, subject.get())); }

IQXResourceUsage& TQXSolutionUsage::append(TQXResourceUsage& record) {
    // Marked before anyone can set its target, so that setResource() on a record leaves the
    // project's lists of usages alone.
    record.setTemporary();
    record.setOwner(usages.getHolder());
    usages.append(record);
    return record;
}

TQXSolution::TQXSolution(TQXProject* project, bool refined) : TQXComponent(project), refined(refined) {
    setObjectType(otSolution);
}

TQXSolution::~TQXSolution() = default;

void TQXSolution::setNextName() {
    if (refined)
        storeName(project->getSession().getRefinedName());
    else
        TQXComponent::setNextName();
}

void TQXSolution::addObject(IQXObject& object, TIValue& value) {
    // Takes over the value, which must have been made with new and must not be deleted by the
    // caller.
    values.add(new TQXSolutionValue(*this, implementation<TQXObject>(object), std::unique_ptr<TIValue>(&value)));
}

IQXSolutionUsage& TQXSolution::addUsage(IQXJob& job) {
    return usages.add(new TQXSolutionUsage(*this, implementation<TQXJob>(job)));
}

IQXSolutionUsage* TQXSolution::getUsage(const IQXJob& job) { return usages.find(implementation<const TQXObject>(job)); }

const IQXSolutionUsage* TQXSolution::getUsage(const IQXJob& job) const {
    return usages.find(implementation<const TQXObject>(job));
}

// Gives null for an object without a value in this solution.
TIValue* TQXSolution::findObject(const IQXObject& object) {
    TQXSolutionValue* found = values.find(implementation<const TQXObject>(object));
    return found ? &found->getValue() : nullptr;
}

const TIValue* TQXSolution::findObject(const IQXObject& object) const {
    return const_cast<TQXSolution*>(this)->findObject(object);
}

IQXObjectContainer<IQXResourceUsage>* TQXSolution::findUsages(const IQXResource& resource) {
    const auto& own = implementation<const TQXObject>(resource);
    const auto found = byResource.find(&own);
    // The map is keyed by address, and a new resource may get the address of a destroyed one. The
    // link of the old entry is null by then, so the entry does not pass for the new resource's. A
    // resource without records gives null, not an empty list.
    if (found == byResource.end() || found->second->resource.target != &own || found->second->usages.size() == 0)
        return nullptr;
    return &found->second->usages;
}

const IQXObjectContainer<IQXResourceUsage>* TQXSolution::findUsages(const IQXResource& resource) const {
    return const_cast<TQXSolution*>(this)->findUsages(resource);
}

// Unlike the search by resource, this returns an empty list for a job that is entered but has no
// records yet. Null means that the job is not entered.
IQXObjectContainer<IQXResourceUsage>* TQXSolution::findUsages(const IQXJob& job) {
    IQXSolutionUsage* usage = getUsage(job);
    return usage ? &usage->getUsages() : nullptr;
}

const IQXObjectContainer<IQXResourceUsage>* TQXSolution::findUsages(const IQXJob& job) const {
    return const_cast<TQXSolution*>(this)->findUsages(job);
}

void TQXSolution::createValues() {
    for (TQXVariable* variable : project->variables.all()) addValue(*variable, variable->getValue());
    // The main job is handled separately from the project's list of jobs. createUsages() goes
    // through that list alone.
    addSlots(*project->mainJob);
    for (TQXJob* job : project->jobs.all()) addSlots(*job);
    for (TQXResource* resource : project->resources.all()) addSlots(*resource);
    for (TQXDiscrete* discrete : project->discretes.all()) addSlots(*discrete);
    for (TQXQuantity* quantity : project->quantities.all()) addSlots(*quantity);
    for (TQXDiscreteUsage* usage : project->discreteUsages.all()) addValue(*usage, usage->getConsumptionValue());
    for (TQXQuantityUsage* usage : project->quantityUsages.all()) addValue(*usage, usage->getConsumptionValue());
}

// Each job gets an entry without records, which addUsage() on that entry fills later.
void TQXSolution::createUsages() {
    for (TQXJob* job : project->jobs.all()) addUsage(*job);
}

void TQXSolution::linkUsages() {
    // Built anew each time. Records added or resources chosen afterwards are not found by resource
    // until this runs again.
    byResource.clear();
    for (int i = 0; i < usages.getCount(); ++i)
        for (TQXResourceUsage* record : usages.at(i)->usages.all()) {
            // A record for a pool counts for the resources chosen from it and not for the others:
            // with two chosen out of five, it is entered twice. With none chosen, it is not
            // entered at all.
            if (record->getType() == rutPool)
                for (TQXResource* resource : record->resources.all()) link(*resource, *record);
            else if (record->target)
                link(static_cast<TQXResource&>(*record->target), *record);
        }
}

// An object can be a key in any of the three collections, so all are asked; one that does not have
// it is left unchanged.
void TQXSolution::forget(const TQXObject& object) {
    values.forget(object);
    usages.forget(object);
    byResource.erase(&object);
}

TQXSolution::ResourceUsages::ResourceUsages(TQXSolution& solution, TQXResource& resource)
    : resource(solution, &resource), usages(&solution, usages.referring) {}

void TQXSolution::addValue(TQXObject& object, const TIValue& value) {
    // The solution gets a copy of its own, so changing it does not touch the value in the project.
    values.add(new TQXSolutionValue(*this, object, std::make_unique<TIValue>(value)));
}

void TQXSolution::addSlots(const TQXStruct& item) {
    for (TQXSlot* slot : item.slots.all()) addValue(*slot, slot->getValue());
}

void TQXSolution::link(TQXResource& resource, TQXResourceUsage& record) {
    // The first record of a resource finds an empty pointer here and creates the entry; later ones
    // are appended to it.
    auto& entry = byResource[&resource];
    if (!entry || entry->resource.target != &resource) entry = std::make_unique<ResourceUsages>(*this, resource);
    entry->usages.append(record);
}
