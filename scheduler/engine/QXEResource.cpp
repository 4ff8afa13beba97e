/*
 * Keeps track of who uses a resource, directly or through pools, and derives limits for the solver
 * from it. Before generation the direct users give a least duration for the main job; generation
 * then keeps those apart that need the resource alone. AllUses describes certain and possible uses
 * in one form for the search of task orders. Asking for the users goes by what the pools have
 * chosen, so it tells the full story only once there are choices.
 */
#include "scheduler/engine/QXEResource.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>
#include <cstdint>
#include <limits>

QXEResource::QXEResource(const char* name, QXEScheduler* scheduler, QXEResourceClass* resourceClass)
    : QXEConsumer(name, scheduler, resourceClass ? resourceClass : scheduler->GetResourceClass()) {
    scheduler->resources.push_back(this);
}

QXEResource::~QXEResource() {
    if (!Detaches()) return;
    RemoveLast(GetScheduler()->resources, this);
    // Both loops run over copies, since detaching changes the lists.
    for (const QXEResourceUsage* usage : std::vector(users_)) usage->job->DetachResource(this);
    for (QXEResourcePool* pool : std::vector(pools_)) pool->DelResource(this);
}

int QXEResource::QXIAttachQuantityResource(IQXEQuantityResourceUsage* usage) {
    return AddQuantityUsage(Unwrap<QXEQuantityResourceUsage>(usage));
}

std::vector<QXEJob*> QXEResource::Users(bool exclusive) const {
    std::vector<QXEJob*> jobs;
    for (const QXEResourceUsage* usage : users_)
        if (usage->exclusive == exclusive) jobs.push_back(usage->job);
    for (const QXEResourcePool* pool : pools_)
        for (const QXEPoolUsage* usage : pool->GetUsages())
            if (usage->IsExclusive() == exclusive && usage->HasChosen(this)) jobs.push_back(usage->GetJob());
    // A job can use the resource directly and through a pool, or through two pools. Sorting brings
    // its entries together, as unique needs, and gives the order of creation.
    std::sort(jobs.begin(), jobs.end(), QXEOrder{});
    jobs.erase(std::unique(jobs.begin(), jobs.end()), jobs.end());
    return jobs;
}

void QXEResource::QXIForEachNonExclJob(void (*function)(IQXEJob&, void*), void* data) {
    // The list is made before the first call, so the function may attach or detach jobs.
    for (QXEJob* job : Users(false)) function(*job, data);
}

void QXEResource::QXIForEachExclJob(void (*function)(IQXEJob&, void*), void* data) {
    for (QXEJob* job : Users(true)) function(*job, data);
}

// ---- generation

void QXEResource::PreGenerate() {
    // Jobs that need the resource alone overlap no other user, so their durations add up; the
    // others may run together, so just the longest counts. Alone 3 and 4, shared 5 and 2 make 3 +
    // 4 + 5 = 12. The sum is 64 bits wide and cut to the largest int at the end.
    std::int64_t alone = 0, longestShared = 0;
    for (const QXEResourceUsage* usage : users_) {
        const std::int64_t duration = std::max(0, usage->job->GetDuration()->Range().low);
        if (usage->exclusive)
            alone += duration;
        else
            longestShared = std::max(longestShared, duration);
    }
    constexpr int largest = std::numeric_limits<int>::max();
    const std::int64_t least = std::min<std::int64_t>(alone + longestShared, largest);
    GetScheduler()->GetMainJob()->GetDuration()->Narrow(int(least), largest);
}

// Those that need it alone, as a machine. Who else may use it is a matter of all pools together (ResourceUses.h).
void QXEResource::Generate(unsigned model) {
    std::vector<uir_task> tasks;
    std::vector<std::pair<const QXEJob*, int>> needs;
    for (const QXEResourceUsage* usage : users_)
        if (usage->exclusive) {
            tasks.push_back(usage->job->Task());
            needs.push_back({usage->job, 1});
        }
    // One job alone has nobody to be kept apart from.
    if (tasks.size() < 2) return;
    LimitWork(model, needs, 1);
    Nodes{model}.require(uir_create_no_overlap(model, tasks.data(), tasks.size()));
    // A machine is registered here only if its direct users are all there are and each needs it
    // alone.
    if (!IsInPool() && tasks.size() == users_.size()) GetScheduler()->AddMachine([this] { return AllUses(); });
}

TaskOrders::Machine QXEResource::AllUses() const {
    TaskOrders::Machine uses;
    for (const QXEResourceUsage* usage : users_) uses.push_back({usage->job->Task(), usage->exclusive, {}, 0});
    for (const QXEResourcePool* pool : pools_)
        for (const QXEPoolUsage* usage : pool->GetUsages()) {
            // Such a use is possible, not certain: it happens if one of the choices takes the
            // place of this resource in the pool. A direct use has no choices, so a pool usage
            // without variables has to go, or it would look certain.
            uses.push_back({usage->GetJob()->Task(), usage->IsExclusive(), {}, int(pool->IndexOfResource(this))});
            for (const QXEIntVariable* choice : usage->GetVariables())
                uses.back().choices.push_back(choice->GetVarHandle());
            if (uses.back().choices.empty()) uses.pop_back(); // no unit at all
        }
    return uses;
}

// ---- factories

IQXEResourceClass& IQXEResourceClass::create(const char* name, IQXEScheduler* scheduler) {
    return *new QXEResourceClass(name, Unwrap<QXEScheduler>(scheduler));
}

IQXEResource& IQXEResource::create(const char* name, IQXEScheduler* scheduler, IQXEResourceClass* resourceClass) {
    // Without a class of its own the resource takes the scheduler's standard one.
    return *new QXEResource(name, Unwrap<QXEScheduler>(scheduler), Unwrap<QXEResourceClass>(resourceClass));
}
