/*
 * Sorts resources into groups tied by common pools and states each group to the solver as one
 * constraint over numbered pools and their uses. Groups does the sorting with a union-find,
 * keepApart translates one group, and the resources of each stated group are then registered with
 * the scheduler as machines. A second pass over the jobs forbids a job to get the same resource
 * twice. The choice variables and tasks need their handles before this runs.
 */
#include "scheduler/engine/ResourceUses.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>
#include <map>
#include <unordered_map>

namespace {

// What is stated together: the pools that are tied by common resources, and the resources that need no pool for it.
struct Group {
    std::vector<QXEResource*> resources;
    std::vector<const QXEResourcePool*> pools;
};

// True only for a mix: one exclusive user among three counts, but three exclusive ones or none
// don't.
bool isShared(const QXEResource* resource) {
    const auto isExclusive = [](const QXEResourceUsage* usage) { return usage->exclusive; };
    const auto& users = resource->GetUsers();
    const auto alone = std::count_if(users.begin(), users.end(), isExclusive);
    return alone > 0 && alone < std::ptrdiff_t(users.size());
}

class Groups {
public:
    // All joins have to be done before a chief serves as a key, since a later join could change
    // it. Pools {A, B}, {B, C} and {D} give two groups, as B ties the first two. An empty pool
    // joins nothing and is left out.
    explicit Groups(const QXEScheduler& scheduler) {
        for (const QXEResourcePool* pool : scheduler.pools)
            for (const QXEResource* resource : pool->GetResources()) Join(resource, pool->GetResources()[0]);
        for (QXEResource* resource : scheduler.resources)
            if (resource->IsInPool() || isShared(resource))
                groups_[Chief(resource)->GetId()].resources.push_back(resource);
        for (const QXEResourcePool* pool : scheduler.pools)
            if (pool->GetResources().size() > 0) groups_[Chief(pool->GetResources()[0])->GetId()].pools.push_back(pool);
    }
    const std::map<unsigned, Group>& All() const { return groups_; }

private:
    std::unordered_map<const QXEResource*, const QXEResource*> chiefs_; // each leads to another of its group
    // Ordered by id and not by address, so that groups are stated in the same order each time.
    std::map<unsigned, Group> groups_;

    const QXEResource* Chief(const QXEResource* resource) {
        for (;;) {
            const QXEResource*& next = chiefs_.emplace(resource, resource).first->second;
            if (next == resource) return resource;
            // Shortens the path while walking it: with D to C to B to A, D afterwards leads
            // straight to B. Whatever chiefs_ leads to is itself a key, so this lookup finds an
            // entry and never inserts a null.
            next = chiefs_[next];
            resource = next;
        }
    }
    void Join(const QXEResource* a, const QXEResource* b) { chiefs_[Chief(a)] = Chief(b); }
};

// False: there is nobody to keep apart.
bool keepApart(const Group& group, unsigned model) {
    const Nodes nodes{model};
    std::unordered_map<const QXEResource*, unsigned> numbers;
    std::vector<std::vector<unsigned>> members;
    std::vector<uir_pool_use> uses;
    for (const QXEResource* resource : group.resources) numbers.emplace(resource, unsigned(numbers.size()));
    for (const QXEResourcePool* pool : group.pools) {
        // A use names its pool by position, so members.size() has to be read before this pool is
        // appended below.
        for (const QXEPoolUsage* usage : pool->GetUsages())
            for (const QXEIntVariable* choice : usage->GetVariables())
                uses.push_back(
                    {usage->GetJob()->Task(), choice->GetVarHandle(), unsigned(members.size()), !usage->IsExclusive()});
        members.emplace_back();
        for (const QXEResource* resource : pool->GetResources()) members.back().push_back(numbers.at(resource));
    }
    // A direct use is stated as a pool of one resource with the choice fixed at 1, since choices
    // count from 1.
    const unsigned itself = nodes.number(1);
    for (const QXEResource* resource : group.resources) {
        for (const QXEResourceUsage* usage : resource->GetUsers())
            uses.push_back({usage->job->Task(), itself, unsigned(members.size()), !usage->exclusive});
        members.push_back({numbers.at(resource)});
    }
    std::vector<uir_pool> pools;
    // The pools point into the vectors of members, so they are made once those are filled, and
    // members has to live until the solver's call is done.
    for (const auto& resources : members) pools.push_back({resources.data(), resources.size()});
    if (uses.size() < 2) return false;
    nodes.require(uir_create_pool_uses(model, pools.data(), pools.size(), uses.data(), uses.size()));
    return true;
}

// A job has a resource once: directly or by one of its choices. Those of one usage differ anyway.
void requireOnce(const QXEJob& job, unsigned model) {
    const Nodes nodes{model};
    const std::vector<QXEPoolUsage*>& usages = job.GetPoolUsages();
    const auto refuse = [&](unsigned chosen) { nodes.require(uir_create_unary_op(model, op_not, chosen)); };
    for (std::size_t i = 0; i < usages.size(); ++i) {
        for (const auto& direct : job.GetResourceUsages())
            if (const unsigned chosen = usages[i]->ChosenNode(model, direct->resource)) refuse(chosen);
        // Each pair comes up once. For pools {A, B} and {B, C} only B is in both, so one condition
        // arises: not both choose B.
        for (std::size_t j = i + 1; j < usages.size(); ++j)
            for (const QXEResource* resource : usages[i]->GetPool()->GetResources())
                if (usages[j]->GetPool()->IndexOfResource(resource) != 0)
                    refuse(nodes.apply(op_and, usages[i]->ChosenNode(model, resource),
                                       usages[j]->ChosenNode(model, resource)));
    }
}

} // namespace

void GenerateResourceUses(QXEScheduler& scheduler, unsigned model) {
    const Groups groups(scheduler);
    for (const auto& [chief, group] : groups.All()) {
        if (!keepApart(group, model)) continue;
        // The pointer is captured by value, because the loop variable and the groups are gone when
        // this function returns.
        for (QXEResource* resource : group.resources) scheduler.AddMachine([resource] { return resource->AllUses(); });
    }
    for (const QXEJob* job : scheduler.jobs)
        if (job->GetPoolUsages().size() + job->GetResourceUsages().size() > 1) requireOnce(*job, model);
}
