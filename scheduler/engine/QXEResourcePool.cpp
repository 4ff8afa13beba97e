/*
 * Turns the choice of interchangeable resources into solver statements. A usage has one integer
 * variable per unit, whose value is the place of a resource in the pool, counted from 1, or 0 for
 * an empty unit. The pool adds limits on occupied units and on work that hold whichever resources
 * are chosen. The usage answers whether a resource is chosen, as a node while the model is built
 * and as a plain answer once the scheduler shows a solution. Places come from the order of the
 * resources, so a changed pool needs a new generation.
 */
#include "scheduler/engine/QXEResourcePool.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <string_view>

// ---- pools

QXEResourcePool::QXEResourcePool(QXEScheduler* scheduler) : QXEObject(scheduler) {
    if (scheduler) scheduler->pools.push_back(this);
}

QXEResourcePool::~QXEResourcePool() {
    // A usage that has a job takes itself out of usages_ as it is deleted, which is how the last
    // loop here comes to its end.
    if (!Detaches()) return;
    RemoveLast(GetScheduler()->pools, this);
    for (QXEResource* resource : resources_) resource->RemovePool(this);
    while (!usages_.empty()) delete usages_.back();
}

// The index counts from 0, unlike the places that IndexOfResource answers: index 0 is the resource
// at place 1.
IQXEResource* QXEResourcePool::QXIGetIthResource(unsigned index) const {
    return index < resources_.size() ? resources_[index] : nullptr;
}

int QXEResourcePool::QXIAddResource(const IQXEResource& added) {
    auto* resource = const_cast<QXEResource*>(&dynamic_cast<const QXEResource&>(added));
    // The link back to the pool is made just when the insertion reports success, so that adding a
    // resource again doesn't list the pool twice in it. An insertion in the middle moves the
    // places behind it, and earlier choices would then name other resources.
    if (InsertInOrder(resources_, resource)) resource->AddPool(this);
    NoteChange();
    return 1;
}

int QXEResourcePool::QXIDelResource(const IQXEResource& removed) {
    auto* resource = const_cast<QXEResource*>(&dynamic_cast<const QXEResource&>(removed));
    // A resource that isn't in the pool changes nothing, and a model that was generated stays
    // usable.
    if (IndexOfResource(resource) == 0) return 0;
    DelResource(resource);
    return 1;
}

void QXEResourcePool::DelResource(QXEResource* resource) {
    std::erase(resources_, resource);
    resource->RemovePool(this);
    NoteChange();
}

unsigned QXEResourcePool::IndexOfResource(const QXEResource* resource) const { return PlaceOf(resources_, resource); }

unsigned QXEResourcePool::QXIIndexOfResource(IQXEResource* resource) const {
    return IndexOfResource(Unwrap<QXEResource>(resource));
}

void QXEResourcePool::QXIForEach(void (*function)(IQXEResource&, void*), void* data) {
    for (QXEResource* resource : resources_) function(*resource, data);
}

// Counts what surely occupies the pool. A usage of 3 units counts 3 if it is strong, otherwise 2,
// because one unit may stay empty. A job that uses a resource of the pool directly and exclusively
// takes 1 for that resource.
std::vector<std::pair<const QXEJob*, int>> QXEResourcePool::Needs() const {
    std::vector<std::pair<const QXEJob*, int>> needs;
    for (const QXEPoolUsage* usage : usages_) {
        const int units = usage->FewestUnits();
        if (usage->IsExclusive() && units > 0) needs.push_back({usage->GetJob(), units});
    }
    // Without a pool usage there is nothing to add to what the resources state about their direct
    // users, so these alone give an empty list.
    if (needs.empty()) return needs;
    for (const QXEResource* resource : resources_)
        for (const QXEResourceUsage* usage : resource->GetUsers())
            if (usage->exclusive) needs.push_back({usage->job, 1});
    return needs;
}

// This follows from the resources' own statements. But it holds whoever gets which resource: the solver can plan with
// it before it chooses.
void QXEResourcePool::Generate(unsigned model) {
    // A set, because several usages may measure by the same slot, and its limit need be stated
    // once.
    std::set<std::string> slots; // that tell what a resource can do
    for (const QXEPoolUsage* usage : usages_)
        if (usage->GetVolume() && *usage->GetPowerName()) slots.insert(usage->GetPowerName());
    for (const std::string& slot : slots) GenerateWork(model, slot.c_str());
    const Nodes nodes{model};
    std::vector<uir_task> tasks;
    for (const auto& [job, units] : Needs()) {
        tasks.push_back(job->Task());
        tasks.back().amount = nodes.number(units);
    }
    if (tasks.empty()) return;
    // With 3 resources, two jobs that need 2 units each can't overlap, since 2 + 2 is more than 3.
    nodes.require(uir_create_capacity(model, tasks.data(), tasks.size(), nodes.number(int(Count()))));
    KeepMisfitsApart(model, Needs(), int(Count()));
}

// The pool can't do more work than all its resources can from the beginning to the end of the project.
void QXEResourcePool::GenerateWork(unsigned model, const char* slot) const {
    const Nodes nodes{model};
    unsigned power = 0, work = 0;
    std::vector<double> speeds; // at least, by resource
    for (const QXEResource* resource : resources_) {
        QXEVariable* own = resource->GetSlot(slot);
        double low = 0, high = 0;
        if (own) own->GetValue(low, high);
        // A negative power would lower the limit even while its resource is idle, so the
        // comparison wouldn't hold and the slot gets none.
        if (low < 0) return;
        if (own) power = nodes.join(op_plus, power, own->GetVarHandle());
        speeds.push_back(low);
    }
    if (!power) return;
    const auto addTime = [&](const QXEJob* job, double speed) { // who is busy does nothing else
        if (speed == 0) return;
        // A whole speed such as 2.0 enters as an integer node, 2.5 as a real one.
        const unsigned factor = speed == Truncated(speed) ? nodes.number(int(speed)) : nodes.real(speed);
        work = nodes.join(op_plus, work, nodes.apply(op_times, factor, job->GetDuration()->GetVarHandle()));
    };
    for (std::size_t i = 0; i < resources_.size(); ++i)
        for (const QXEResourceUsage* usage : resources_[i]->GetUsers())
            if (usage->exclusive) addTime(usage->job, speeds[i]);
    // From here on the speeds no longer belong to the resources at the same index, so the direct
    // users must be counted before. Sorted, the first ones are the least that a usage can get.
    std::sort(speeds.begin(), speeds.end());
    for (const QXEPoolUsage* usage : usages_) {
        if (!usage->IsExclusive()) continue;
        const bool isMeasured = usage->GetVolume() && usage->GetPowerName() == std::string_view(slot);
        if (isMeasured && !usage->GetJob()->SharesVolume(usage)) {
            work = nodes.join(op_plus, work, usage->GetVolume()->GetVarHandle());
        } else {
            // With speeds 1, 2 and 5 and at least 2 occupied units, the job binds a speed of 1 + 2
            // = 3 for its duration. The minimum keeps the sum inside the list if more units are
            // asked for than there are resources.
            const auto slowest = std::min(usage->FewestUnits(), int(speeds.size()));
            addTime(usage->GetJob(), std::accumulate(speeds.begin(), speeds.begin() + slowest, 0.0));
        }
    }
    const unsigned duration = GetScheduler()->GetMainJob()->GetDuration()->GetVarHandle();
    if (work) nodes.require(nodes.apply(op_less_equal, work, nodes.apply(op_times, power, duration)));
}

// ---- usages

QXEPoolUsage::QXEPoolUsage(QXEResourcePool* pool, unsigned units, bool exclusive, bool strong, const char* powerName,
                           QXEVariable* volume, QXEScheduler* scheduler)
    : QXEObject(scheduler),
      pool_(pool),
      units_(units),
      exclusive_(exclusive),
      strong_(strong),
      powerName_(powerName ? powerName : ""),
      volume_(volume) {}

QXEPoolUsage::~QXEPoolUsage() {
    if (!Detaches() || !job_) return;
    pool_->RemoveUsage(this);
    job_->DetachPoolUsage(this);
}

IQXEJob* QXEPoolUsage::QXIGetJob() const { return job_; }

void QXEPoolUsage::ForEachResource(void (*function)(IQXEResource&, void*), void* data) {
    // Without a solution the lower end of a range is just a bound, not a choice.
    if (!GetScheduler()->Shown()) return;
    for (QXEIntVariable* choice : choices_)
        if (const int place = choice->Range().low; place > 0 && unsigned(place) <= pool_->Count())
            function(*pool_->GetResources()[unsigned(place) - 1], data);
}

bool QXEPoolUsage::HasChosen(const QXEResource* resource) const {
    if (!GetScheduler()->Shown()) return false;
    const int place = int(pool_->IndexOfResource(resource));
    // A place of 0 must not be compared: a resource outside the pool would match an empty unit.
    return place > 0 && std::any_of(choices_.begin(), choices_.end(),
                                    [place](QXEIntVariable* choice) { return choice->Range().low == place; });
}

// The scheduler deletes what the generation made before it resets the other objects, so the
// pointers are dropped here without a delete. The nodes belong to a model that is gone.
void QXEPoolUsage::Reset() {
    choices_.clear();
    chosen_.clear();
}

void QXEPoolUsage::GenerateVariables() {
    for (unsigned i = 0; i < units_; ++i) {
        choices_.push_back(new QXEIntVariable("", GetScheduler()));
        // In a pool of 4 a unit ranges over 1 to 4 if the usage is strong, otherwise over 0 to 4.
        choices_.back()->SetValue(strong_ ? 1 : 0, int(pool_->Count()));
    }
}

// Two empty units are equal too: so no more than one stays empty.
void QXEPoolUsage::GenerateAllDiff(unsigned model) {
    const Nodes nodes{model};
    // FewestUnits relies on these inequalities: without them several units could be 0 together.
    for (std::size_t i = 0; i < choices_.size(); ++i)
        for (std::size_t j = i + 1; j < choices_.size(); ++j)
            nodes.require(nodes.apply(op_not_equal, choices_[i]->GetVarHandle(), choices_[j]->GetVarHandle()));
}

unsigned QXEPoolUsage::ChosenNode(unsigned model, const QXEResource* resource) {
    const unsigned place = pool_->IndexOfResource(resource);
    if (place == 0) return 0;
    // Resized before the reference is taken, which would dangle if the vector moved. An entry of 0
    // means that the node isn't made yet.
    chosen_.resize(pool_->Count());
    unsigned& node = chosen_[place - 1];
    if (node) return node;
    const Nodes nodes{model};
    const unsigned number = nodes.number(int(place));
    // A usage without units still needs a real node, as 0 would say that the resource isn't in the
    // pool. With two units and place 3 the node reads: the first is 3 or the second is 3.
    if (choices_.empty()) node = nodes.truth(false);
    for (const QXEIntVariable* choice : choices_)
        node = nodes.join(op_or, node, nodes.apply(op_equal, choice->GetVarHandle(), number));
    return node;
}

// ---- factories

IQXEResourcePool& IQXEResourcePool::create(IQXEScheduler* scheduler) {
    return *new QXEResourcePool(Unwrap<QXEScheduler>(scheduler));
}

IQXEPoolUsage& IQXEPoolUsage::create(IQXEResourcePool* pool, int units, bool exclusive, bool strong,
                                     const char* powerName, IQXEVariable* volume, IQXEScheduler* scheduler) {
    // A negative number becomes 0 before the cast, which would otherwise make a huge count of it.
    return *new QXEPoolUsage(Unwrap<QXEResourcePool>(pool), unsigned(std::max(units, 0)), exclusive, strong, powerName,
                             Unwrap<QXEVariable>(volume), Unwrap<QXEScheduler>(scheduler));
}
