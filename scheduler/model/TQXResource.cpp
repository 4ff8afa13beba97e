/*
 * Keeps resources, pools and usages in step. A usage stands in the list of its target and, if that
 * is a pool, also in the list of each resource of the pool, so a resource can tell its usages
 * without searching the pools. retarget() moves a usage between these lists, while attaching,
 * detaching and copying move the pool's usages as its resources change. Temporary objects stay out
 * of this. Power slots are worked out from the classes whenever they are asked for.
 */
#include "scheduler/model/TQXResource.h"

#include "scheduler/model/TQXProject.h"

#include <algorithm>

namespace {

// Asking for power slots that are already listed changes nothing, so several threads may ask at once.
void refresh(TQXPowerSlots& listed, const std::vector<TQXClassSlot*>& slots) {
    // The order counts too: with A, B listed and B, A asked for, the list is refilled.
    if (listed.all() == slots) return;
    listed.TQXObjectList::clear(false);
    for (TQXClassSlot* slot : slots) listed.append(*slot);
}

} // namespace

TQXResource::TQXResource(TQXProject* project, TQXClass& resourceClass)
    : TQXStruct(project, resourceClass), usages(this, usages.referring), powerSlots(this, powerSlots.referring) {
    setObjectType(otResource);
}

TQXResource::TQXResource(const TQXResource& other)
    : TQXStruct(other), usages(this, usages.referring), powerSlots(this, powerSlots.referring) {
    // The copy refers to the same usages as the original. Its power slots start out empty, as
    // getPowerSlots() fills them when asked.
    usages.share(other.usages);
}

TQXResource::~TQXResource() = default;

IQXResource& TQXResource::copy(const IQXResource& other) {
    // The usages stay as they are, because they tell who uses this resource and not what it is
    // like.
    if (copyStruct(implementation<const TQXResource>(other))) sendNotification(atCopy);
    return *this;
}

IQXObjectContainer<IQXClassSlot>& TQXResource::getPowerSlots() {
    refresh(powerSlots, findPowerSlots());
    return powerSlots;
}

std::vector<TQXClassSlot*> TQXResource::findPowerSlots() const {
    // A copy of the class's list, so that the filter below takes nothing away from the class.
    std::vector<TQXClassSlot*> found = baseClass->slots.all();
    std::erase_if(found, [](const TQXClassSlot* slot) { return slot->getKind() != vkPower; });
    return found;
}

TQXResourcePool::TQXResourcePool(TQXProject* project)
    : TQXComponent(project),
      resources(this, resources.referring),
      usages(this, usages.referring),
      powerSlots(this, powerSlots.referring) {
    setObjectType(otResourcePool);
}

TQXResourcePool::TQXResourcePool(const TQXResourcePool& other)
    : TQXComponent(other),
      resources(this, resources.referring),
      usages(this, usages.referring),
      powerSlots(this, powerSlots.referring) {
    resources.share(other.resources);
    usages.share(other.usages);
}

TQXResourcePool::~TQXResourcePool() = default;

// The usages stay those of this pool; the resources that come and go gain and lose them.
IQXResourcePool& TQXResourcePool::copy(const IQXResourcePool& other) {
    const auto& source = implementation<const TQXResourcePool>(other);
    if (this == &source) return *this;
    TQXComponent::operator=(source);
    // Starts as all resources of the source. Those that this pool already has are struck out, and
    // what remains is new. With A, B here and B, C in the source, A loses the pool's usages, B is
    // left alone and C gains them.
    std::vector<TQXResource*> joining = source.resources.all();
    for (TQXResource* resource : resources.all()) {
        const auto staying = std::find(joining.begin(), joining.end(), resource);
        if (staying == joining.end())
            leaveUsages(*resource);
        else
            joining.erase(staying);
    }
    for (TQXResource* resource : joining) enterUsages(*resource);
    // This has to come after both loops, since they compare the old resources with the new ones.
    resources.share(source.resources);
    sendNotification(atCopy);
    return *this;
}

void TQXResourcePool::attachResource(IQXResource& resource) {
    auto& own = implementation<TQXResource>(resource);
    resources.append(own);
    enterUsages(own);
    sendNotification(atAttach, &resource);
}

void TQXResourcePool::detachResource(const IQXResource& resource) {
    auto& own = const_cast<TQXResource&>(implementation<const TQXResource>(resource));
    // A resource that is not in the pool is passed over without a notification.
    if (resources.indexOf(own) < 0) return;
    leaveUsages(own);
    // Sent while the resource is still in the pool, so a listener to atDetach finds it there, just
    // as one to atAttach does.
    sendNotification(atDetach, &resource);
    resources.remove(own);
}

// Goes through detachResource() for each resource, so that each one loses the pool's usages and is
// reported.
void TQXResourcePool::initResources() {
    while (resources.size() > 0) detachResource(*resources.at(0));
}

void TQXResourcePool::enterUsages(TQXResource& resource) {
    if (isTemporary()) return;
    for (int i = 0; i < usages.size(); ++i) resource.usages.append(*usages.at(i));
}

void TQXResourcePool::leaveUsages(TQXResource& resource) {
    if (isTemporary()) return;
    for (int i = 0; i < usages.size(); ++i) resource.usages.remove(*usages.at(i));
}

// The power slots of the first resource that the classes of all the others have too.
IQXObjectContainer<IQXClassSlot>& TQXResourcePool::getPowerSlots() {
    std::vector<TQXClassSlot*> common;
    // A pool without resources has no power slots.
    if (resources.size() > 0) common = resources.at(0)->findPowerSlots();
    for (int i = 1; i < resources.size() && !common.empty(); ++i) {
        const TQXClass& other = *resources.at(i)->baseClass;
        // Slots are matched by ID, as each class has slot objects of its own. If the first
        // resource has the IDs 1 and 2 and the second one 2 and 3, the slot with ID 2 remains, and
        // it is the one from the first resource's class.
        std::erase_if(common, [&](const TQXClassSlot* slot) { return other.slots.indexOf(slot->getID()) < 0; });
    }
    refresh(powerSlots, common);
    return powerSlots;
}

TQXResourceUsage::TQXResourceUsage(TQXProject* project, TQXJob* job)
    : TQXComponent(project, false),
      target(*this),
      power(*this),
      volume(*this),
      job(*this, job),
      resources(this, resources.referring) {
    setObjectType(otResourceUsage);
}

// The target is linked directly and not through retarget(), so the copy is not entered in the
// target's lists of usages. The resources chosen so far are taken over as well.
TQXResourceUsage::TQXResourceUsage(const TQXResourceUsage& other)
    : TQXComponent(other),
      target(*this, other.target.get()),
      power(*this, other.power.get()),
      volume(*this, other.volume.get()),
      job(*this, other.job.get()),
      resources(this, resources.referring),
      type(other.type),
      exclusive(other.exclusive),
      quantity(other.quantity),
      arbitrary(other.arbitrary) {
    resources.share(other.resources);
}

TQXResourceUsage::~TQXResourceUsage() = default;

void TQXResourceUsage::setResource(IQXResourcePool* pool) { retarget(rutPool, implementation<TQXResourcePool>(pool)); }

void TQXResourceUsage::setResource(IQXResource* resource) {
    retarget(rutResource, implementation<TQXResource>(resource));
}

void TQXResourceUsage::retarget(TQXResourceUsageType newType, TQXComponent* newTarget) {
    // The same target again changes nothing and sends nothing. This holds for null too: clearing a
    // usage that has no target leaves even its type as it was.
    if (newTarget == target.get()) return;
    // The lists are asked for twice, because they follow from the current target: here those of
    // the old one, which this usage leaves, and after the switch those of the new one, which it
    // joins.
    for (auto* list : listsOfTarget()) list->remove(*this);
    type = newType;
    target = newTarget;
    // A count set for a pool does not outlive the change to a single resource. A change to a pool
    // keeps the count.
    if (type == rutResource) quantity = 0;
    for (auto* list : listsOfTarget()) list->append(*this);
    sendNotification(atChange);
}

std::vector<TQXObjectContainer<IQXResourceUsage, TQXResourceUsage>*> TQXResourceUsage::listsOfTarget() const {
    std::vector<TQXObjectContainer<IQXResourceUsage, TQXResourceUsage>*> lists;
    // The records of a schedule stand in no list but their own.
    if (!project || !target || isTemporary()) return lists;
    // For a pool of three resources this gives four lists: the pool's own and one for each
    // resource.
    if (auto* pool = dynamic_cast<TQXResourcePool*>(target.get())) {
        lists.push_back(&pool->usages);
        for (TQXResource* resource : pool->resources.all()) lists.push_back(&resource->usages);
    } else {
        // setResource() takes pools and resources only, so a target that is no pool is a resource.
        lists.push_back(&static_cast<TQXResource&>(*target).usages);
    }
    return lists;
}

void TQXResourceUsage::setPower(IQXClassSlot* slot) {
    power = implementation<TQXClassSlot>(slot);
    sendNotification(atChange);
}

const IQXClassSlot* TQXResourceUsage::getPower() const { return power.get(); }
IQXClassSlot* TQXResourceUsage::getPower() { return power.get(); }

void TQXResourceUsage::setVolume(IQXVariable* variable) {
    volume = implementation<TQXVariable>(variable);
    sendNotification(atChange);
}

void TQXResourceUsage::attachResource(IQXResource& resource) {
    resources.append(implementation<TQXResource>(resource));
}

void TQXResourceUsage::detachResource(const IQXResource& resource) {
    resources.remove(implementation<const TQXResource>(resource));
}

void TQXResourceUsage::setJob(IQXJob* newJob) { job = implementation<TQXJob>(newJob); }
const IQXJob* TQXResourceUsage::getJob() const { return job.get(); }
IQXJob* TQXResourceUsage::getJob() { return job.get(); }
