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
    std::sort(jobs.begin(), jobs.end(), QXEOrder{});
    jobs.erase(std::unique(jobs.begin(), jobs.end()), jobs.end());
    return jobs;
}

void QXEResource::QXIForEachNonExclJob(void (*function)(IQXEJob&, void*), void* data) {
    for (QXEJob* job : Users(false)) function(*job, data);
}

void QXEResource::QXIForEachExclJob(void (*function)(IQXEJob&, void*), void* data) {
    for (QXEJob* job : Users(true)) function(*job, data);
}

// ---- generation

void QXEResource::PreGenerate() {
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

namespace {

struct User {
    const QXEJob* job;
    uir_task task;
};

// A job has a resource once: directly or by one of its choices.
void requireOnce(const Nodes& nodes, std::vector<User> users) {
    std::stable_sort(users.begin(), users.end(), [](const User& a, const User& b) { return QXEOrder{}(a.job, b.job); });
    for (std::size_t i = 0; i < users.size(); ++i)
        for (std::size_t j = i + 1; j < users.size() && users[j].job == users[i].job; ++j) {
            const unsigned a = users[i].task.used, b = users[j].task.used;
            const unsigned both = a && b ? nodes.apply(op_and, a, b) : a ? a : b;
            nodes.require(uir_create_unary_op(nodes.model, op_not, both));
        }
}

} // namespace

void QXEResource::Generate(unsigned model) {
    const Nodes nodes{model};
    std::vector<User> alone, sharing;
    const auto add = [&](const QXEJob* job, bool exclusive, unsigned used) {
        uir_task task = job->Task();
        task.used = used;
        (exclusive ? alone : sharing).push_back({job, task});
    };
    for (const QXEResourceUsage* usage : users_) add(usage->job, usage->exclusive, 0);
    for (const QXEResourcePool* pool : pools_)
        for (QXEPoolUsage* usage : pool->GetUsages())
            add(usage->GetJob(), usage->IsExclusive(), usage->ChosenNode(model, this));
    std::vector<User> all = alone;
    all.insert(all.end(), sharing.begin(), sharing.end());
    requireOnce(nodes, std::move(all));

    if (alone.empty()) return;
    std::vector<uir_task> tasks;
    for (const User& user : alone) tasks.push_back(user.task);
    if (sharing.size() == 1) tasks.push_back(sharing[0].task);
    if (tasks.size() > 1) {
        GetScheduler()->AddMachine(tasks);
        nodes.require(uir_create_no_overlap(model, tasks.data(), tasks.size()));
    }
    if (sharing.size() < 2) return;

    // The sharing users take one place each, and each of the others takes them all.
    for (const User& a : alone)
        for (const User& b : sharing) GetScheduler()->AddMachine({a.task, b.task});
    const unsigned places = nodes.number(int(sharing.size()));
    for (uir_task& task : tasks) task.amount = places;
    for (const User& user : sharing) tasks.push_back(user.task);
    nodes.require(uir_create_capacity(model, tasks.data(), tasks.size(), places));
    // Jobs that may take no time take no place either, but lie in no other's inside.
    const auto mayBeEmpty = [](const User& user) { return user.job->GetDuration()->Range().low <= 0; };
    for (const User& a : alone)
        for (const User& b : sharing) {
            if (!mayBeEmpty(a) && !mayBeEmpty(b)) continue;
            const uir_task pair[] = {a.task, b.task};
            nodes.require(uir_create_no_overlap(model, pair, 2));
        }
}

// ---- factories

IQXEResourceClass& IQXEResourceClass::create(const char* name, IQXEScheduler* scheduler) {
    return *new QXEResourceClass(name, Unwrap<QXEScheduler>(scheduler));
}

IQXEResource& IQXEResource::create(const char* name, IQXEScheduler* scheduler, IQXEResourceClass* resourceClass) {
    return *new QXEResource(name, Unwrap<QXEScheduler>(scheduler), Unwrap<QXEResourceClass>(resourceClass));
}
