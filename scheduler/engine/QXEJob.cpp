/*
 * Keeps the jobs, their nesting and what they need, and turns all of it into solver statements.
 * Attaching links a usage to both its job and its resource, and the destructors undo such links.
 * PreGenerate makes the variables for choices from pools and copies what the used resources
 * consume; Generate then states nesting, pool choices and work volumes. The free functions at the
 * end of the generation part add statements that follow from a capacity anyway, but let the solver
 * conclude sooner.
 */
#include "scheduler/engine/QXEJob.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <unordered_set>

namespace {

// Gives the job a usage that no job has yet: 1. The job has it already: 2. Another job has it: 0.
template <class Usage, class Used>
int attach(QXEJob* job, Usage* usage, Used* used) {
    if (usage->GetJob()) return usage->GetJob() == job ? 2 : 0;
    // Nothing is noted or changed unless the usage is free, so the answers 0 and 2 leave job and
    // resource as they were.
    job->NoteChange();
    usage->SetJob(job);
    used->AddUsage(usage);
    return 1;
}

} // namespace

// ---- job classes

QXEJobClass::QXEJobClass(const char* name, QXEScheduler* scheduler) : QXEClass(name, scheduler) {
    auto* start = new QXEIntVariable("Start", scheduler);
    auto* finish = new QXEIntVariable("Finish", scheduler);
    auto* duration = new QXEIntVariable("Duration", scheduler);
    for (QXEVariable* slot : {start, finish, duration}) AddSlot(slot);
    // The finish is the start plus the duration: a start of 3 and a duration of 4 give 7. With the
    // comparison below, no job finishes before it starts.
    AddConstraint(new QXEArithmExpr(finish, start, op_plus, duration, scheduler));
    AddConstraint(new QXEComparison(duration, op_greater_equal, new QXEIntConstant(0, scheduler), scheduler));
}

// ---- jobs

QXEJob::QXEJob(const char* name, QXEScheduler* scheduler, QXEJobClass* jobClass)
    : QXEStructObject(name, scheduler, jobClass ? jobClass : scheduler->GetJobClass()),
      start_(dynamic_cast<QXEIntVariable*>(GetSlot("Start"))),
      finish_(dynamic_cast<QXEIntVariable*>(GetSlot("Finish"))),
      duration_(dynamic_cast<QXEIntVariable*>(GetSlot("Duration"))) {
    scheduler->jobs.push_back(this);
    // Each job made while there is a main job goes under it, which later keeps the job between the
    // project's start and finish.
    if (QXEJob* mainJob = scheduler->GetMainJob()) mainJob->AddSubjob(this, false);
}

QXEJob::~QXEJob() {
    if (!Detaches()) return;
    RemoveLast(GetScheduler()->jobs, this);
    // This job is already off the scheduler's list, so only the others are asked to forget it.
    for (QXEJob* job : GetScheduler()->jobs) job->DetachSubjob(this);
    for (QXEJobPool* pool : GetScheduler()->jobPools) pool->QXIDelJob(*this);
    std::vector<QXEConstraint*> concerned;
    for (QXEConstraint* constraint : GetScheduler()->constraints)
        if (constraint->Release(this)) concerned.push_back(constraint);
    // Deleted after the walk and not during it, so that a constraint leaving the scheduler's list
    // cannot disturb the loop above.
    for (QXEConstraint* constraint : concerned) delete constraint;
    // The resources hold plain pointers to these usages, so they must let go before the job's
    // members are destroyed.
    for (const auto& usage : resourceUsages_) usage->resource->RemoveUser(usage.get());
    while (!poolUsages_.empty()) delete poolUsages_.back();
    while (!discreteUsages_.empty()) delete discreteUsages_.back();
    // The job keeps no list of its quantity usages, so each stock is asked for them until it has
    // none left for this job.
    for (QXEQuantityResource* stock : GetScheduler()->quantities)
        while (QXEQuantityResourceUsage* usage = stock->GetUsageByJob(this)) delete usage;
}

void QXEJob::SetStartValue(int low, int high) { start_->SetValue(low, high); }
void QXEJob::GetStartValue(int& low, int& high) { start_->GetValue(low, high); }
void QXEJob::SetFinishValue(int low, int high) { finish_->SetValue(low, high); }
void QXEJob::GetFinishValue(int& low, int& high) { finish_->GetValue(low, high); }
void QXEJob::SetDurationValue(int low, int high) { duration_->SetValue(low, high); }
void QXEJob::GetDurationValue(int& low, int& high) { duration_->GetValue(low, high); }

int QXEJob::QXIAddSubjob(IQXEJob* subjob, bool tight) { return AddSubjob(Unwrap<QXEJob>(subjob), tight); }

int QXEJob::AddSubjob(QXEJob* subjob, bool tight) {
    if (!subjob) return 0;
    // Refuses a sub-job that already contains this job, and the job itself, since Inside() begins
    // with it. If A contains B, adding A to B answers 0. This keeps the nesting free of cycles.
    const std::vector<const QXEJob*> inside = subjob->Inside();
    if (std::find(inside.begin(), inside.end(), this) != inside.end()) return 0;
    NoteChange();
    InsertInOrder(subjobs_, subjob);
    // A tight sub-job is in both lists. Adding it again as not tight does not take it out of this
    // one.
    if (tight) InsertInOrder(tightSubjobs_, subjob);
    return 1;
}

void QXEJob::ForEachSubjob(void (*function)(IQXEJob&, void*), void* data) {
    for (QXEJob* job : subjobs_) function(*job, data);
}

void QXEJob::DetachSubjob(QXEJob* job) {
    std::erase(subjobs_, job);
    std::erase(tightSubjobs_, job);
}

// ---- what the job needs

bool QXEJob::Uses(const QXEResource* resource) const {
    return std::any_of(resourceUsages_.begin(), resourceUsages_.end(),
                       [resource](const auto& usage) { return usage->resource == resource; });
}

bool QXEJob::SharesVolume(const QXEPoolUsage* usage) const {
    // Volumes are compared by address: two variables with equal values are still different
    // volumes.
    const auto shares = [usage](const QXEVariable* volume) { return volume == usage->GetVolume(); };
    return std::any_of(resourceUsages_.begin(), resourceUsages_.end(),
                       [&](const auto& other) { return shares(other->volume); }) ||
           std::any_of(poolUsages_.begin(), poolUsages_.end(),
                       [&](const QXEPoolUsage* other) { return other != usage && shares(other->GetVolume()); });
}

int QXEJob::QXIAttachResource(IQXEResource* attached, const char* name, bool exclusive, const char* powerName,
                              IQXEVariable* volume) {
    auto* resource = Unwrap<QXEResource>(attached);
    if (!resource) return 0;
    if (Uses(resource)) return 2;
    // The resource keeps the address of the usage. Holding it by unique_ptr keeps that address
    // valid when the vector grows.
    resourceUsages_.push_back(std::make_unique<QXEResourceUsage>(QXEResourceUsage{
        this, resource, name ? name : "", exclusive, powerName ? powerName : "", Unwrap<QXEVariable>(volume)}));
    resource->AddUser(resourceUsages_.back().get());
    NoteChange();
    return 1;
}

int QXEJob::QXIAttachPool(IQXEResourcePool* pool, int units, bool exclusive, bool strong, const char* powerName,
                          IQXEVariable* volume) {
    if (!pool) return 0;
    // Checked before the usage is created, so that an empty pool leaves no unattached usage
    // behind.
    if (pool->Count() == 0) return 3;
    return QXIAttachPool(&IQXEPoolUsage::create(pool, units, exclusive, strong, powerName, volume, GetScheduler()));
}

int QXEJob::QXIAttachPool(IQXEPoolUsage* attached) {
    auto* usage = Unwrap<QXEPoolUsage>(attached);
    if (!usage || !usage->GetPool()) return 0;
    if (usage->GetPool()->Count() == 0) return 3;
    const int answer = attach(this, usage, usage->GetPool());
    // GenerateSubjobs is not the only place that depends on order: pool usages too are kept
    // sorted, whatever the order of attaching.
    if (answer == 1) InsertInOrder(poolUsages_, usage);
    return answer;
}

int QXEJob::QXIAttachDiscreteResource(IQXEDiscreteResourceUsage* attached) {
    auto* usage = Unwrap<QXEDiscreteResourceUsage>(attached);
    if (!usage || !usage->GetResource()) return 0;
    const int answer = attach(this, usage, usage->GetResource());
    if (answer == 1) discreteUsages_.push_back(usage);
    return answer;
}

int QXEJob::QXIAttachQuantityResource(IQXEQuantityResourceUsage* attached) {
    auto* usage = Unwrap<QXEQuantityResourceUsage>(attached);
    // Only the stock lists the usage; the job's destructor finds it there again through
    // GetUsageByJob.
    return usage && usage->GetResource() ? attach(this, usage, usage->GetResource()) : 0;
}

void QXEJob::ForEachResource(void (*function)(IQXEResource&, void*), void* data) {
    // Direct resources come first, then those of the pool usages. Discrete and quantity resources
    // are not visited.
    for (const auto& usage : resourceUsages_) function(*usage->resource, data);
    for (QXEPoolUsage* usage : poolUsages_) usage->ForEachResource(function, data);
}

void QXEJob::DetachResource(QXEResource* resource) {
    // Destroys the usages without calling RemoveUser, so the resource must drop its own pointers
    // to them.
    std::erase_if(resourceUsages_, [resource](const auto& usage) { return usage->resource == resource; });
}

void QXEJob::DetachPoolUsage(QXEPoolUsage* usage) { std::erase(poolUsages_, usage); }
void QXEJob::DetachDiscreteUsage(QXEDiscreteResourceUsage* usage) { std::erase(discreteUsages_, usage); }

// ---- generation

uir_task QXEJob::Task() const {
    // The remaining members start at 0; a caller sets amount for a capacity or used for a job that
    // may drop out.
    return {start_->GetVarHandle(), duration_->GetVarHandle(), finish_->GetVarHandle(), 0, 0};
}

void QXEJob::PreGenerate() {
    for (const auto& usage : resourceUsages_)
        for (const QXEQuantityResourceUsage* taken : usage->resource->GetQuantityUsages())
            taken->CopyFor(this, nullptr, nullptr, nullptr);
    for (const QXEDiscreteResourceUsage* usage : discreteUsages_)
        for (const QXEQuantityResourceUsage* taken : usage->GetResource()->GetQuantityUsages())
            taken->CopyFor(this, usage->GetAmount(), nullptr, nullptr);
    // Which resource will be chosen is still open, so each one in the pool gets its own copy of
    // the consumption, tied to the usage and the resource. The variables come first because the
    // copies refer to the usage.
    for (QXEPoolUsage* usage : poolUsages_) {
        usage->GenerateVariables();
        for (const QXEResource* resource : usage->GetPool()->GetResources())
            for (const QXEQuantityResourceUsage* taken : resource->GetQuantityUsages())
                taken->CopyFor(this, nullptr, usage, resource);
    }
}

void QXEJob::Generate(unsigned model) {
    GenerateSubjobs(model);
    for (QXEPoolUsage* usage : poolUsages_) usage->GenerateAllDiff(model);
    GenerateWork(model);
}

void QXEJob::GenerateSubjobs(unsigned model) {
    const Nodes nodes{model};
    const unsigned start = start_->GetVarHandle(), finish = finish_->GetVarHandle();
    // For a phase of at most 10 the precedence below has the offset -10: its finish less 10 is no
    // later than its start. The main job gets neither this nor the comparison of durations.
    const bool isMain = this == GetScheduler()->GetMainJob();
    // What a phase of limited length means for the jobs in it follows from what is below, but the solver would see it
    // only once it knows when they start.
    if (const int longest = duration_->StatedRange().high; !isMain && longest < GetScheduler()->GetIntBound())
        nodes.require(uir_create_precedence(model, finish, -std::max(longest, -1), start, 0));
    for (const QXEJob* job : subjobs_) {
        if (!isMain)
            nodes.require(nodes.apply(op_less_equal, job->duration_->GetVarHandle(), duration_->GetVarHandle()));
        // The search needs tightSubjobs_ sorted by QXEOrder, which InsertInOrder sees to. Tight
        // sub-jobs can skip the two bounds, as the minimum and maximum below imply them.
        if (std::binary_search(tightSubjobs_.begin(), tightSubjobs_.end(), job, QXEOrder{})) continue;
        nodes.require(nodes.apply(op_less_equal, start, job->start_->GetVarHandle()));
        nodes.require(nodes.apply(op_less_equal, job->finish_->GetVarHandle(), finish));
    }
    unsigned first = 0, last = 0;
    for (const QXEJob* job : tightSubjobs_) {
        first = nodes.join(op_minimum, first, job->start_->GetVarHandle());
        last = nodes.join(op_maximum, last, job->finish_->GetVarHandle());
    }
    // Handle 0 means there was no tight sub-job. Otherwise the job spans them exactly: tight ones
    // from 2 to 5 and from 4 to 9 make it run from 2 to 9.
    if (!first) return;
    nodes.require(nodes.apply(op_equal, start, first));
    nodes.require(nodes.apply(op_equal, finish, last));
}

// For each volume of work: the powers of all resources that share in it, times the duration, are the volume. Usages
// without a power slot take no part; a resource that lacks the slot has power 0.
void QXEJob::GenerateWork(unsigned model) {
    const Nodes nodes{model};
    std::vector<std::pair<QXEVariable*, unsigned>> powers; // sums by volume
    const auto add = [&](QXEVariable* volume, unsigned power) {
        auto place = std::find_if(powers.begin(), powers.end(), [&](const auto& p) { return p.first == volume; });
        // The entry is made even for power 0, so that a volume nobody can work on is still stated,
        // as 0 equal to the volume. New entries go to the end, which keeps the order of the
        // usages.
        if (place == powers.end()) place = powers.insert(place, {volume, 0});
        if (power) place->second = nodes.join(op_plus, place->second, power);
    };
    for (const auto& usage : resourceUsages_) {
        if (!usage->volume || usage->powerName.empty()) continue;
        const QXEVariable* power = usage->resource->GetSlot(usage->powerName.c_str());
        add(usage->volume, power ? power->GetVarHandle() : 0);
    }
    for (QXEPoolUsage* usage : poolUsages_) {
        if (!usage->GetVolume() || !*usage->GetPowerName()) continue;
        add(usage->GetVolume(), 0);
        // A resource adds its power only if chosen. With a direct power of 2, a chosen one of 3
        // and a duration of 4, the volume is 20.
        for (const QXEResource* resource : usage->GetPool()->GetResources())
            if (const QXEVariable* power = resource->GetSlot(usage->GetPowerName()))
                add(usage->GetVolume(),
                    nodes.apply(op_times, usage->ChosenNode(model, resource), power->GetVarHandle()));
    }
    for (const auto& [volume, power] : powers) {
        const unsigned work = nodes.apply(op_times, power ? power : nodes.number(0), duration_->GetVarHandle());
        nodes.require(nodes.apply(op_equal, work, volume->GetVarHandle()));
        double least = 0, most = 0;
        volume->GetValue(least, most);
        // No time would mean no work, so a volume above 0 needs a duration of at least 1.
        // TakesTime reads this range later.
        if (least > 0) duration_->Narrow(1, std::numeric_limits<int>::max());
    }
}

std::vector<const QXEJob*> QXEJob::Inside() const {
    std::vector<const QXEJob*> inside{this};
    std::unordered_set<const QXEJob*> known{this};
    // The list is also the queue. It grows during the loop, so it is walked by index, and the set
    // lets in only once a job that is reached by several ways.
    for (std::size_t i = 0; i < inside.size(); ++i)
        for (const QXEJob* job : inside[i]->subjobs_)
            if (known.insert(job).second) inside.push_back(job);
    return inside;
}

bool QXEJob::TakesTime() const {
    const std::vector<const QXEJob*> inside = Inside();
    // An enclosing job lasts at least as long as each job in it, so one inner job with a duration
    // above 0 is enough.
    return std::any_of(inside.begin(), inside.end(), [](const QXEJob* job) { return job->duration_->Range().low > 0; });
}

void LimitWork(unsigned model, const std::vector<std::pair<const QXEJob*, int>>& needs, int capacity) {
    constexpr std::size_t most = 100; // jobs
    const auto isOpen = [](const auto& need) {
        const boxarith::int_ival duration = need.first->GetDuration()->Range();
        return duration.low < duration.high;
    };
    // With fixed durations the sums would tell nothing new, so at least one must be open.
    if (needs.size() < 2 || needs.size() > most || std::none_of(needs.begin(), needs.end(), isOpen)) return;
    const Nodes nodes{model};
    unsigned durations = 0, work = 0;
    std::int64_t together = 0;
    int atOnce = 0;                                                  // so many fit in, at most
    for (auto need = needs.rbegin(); need != needs.rend(); ++need) { // the smallest first
        const unsigned duration = need->first->GetDuration()->GetVarHandle();
        durations = nodes.join(op_plus, durations, duration);
        work = nodes.join(op_plus, work, nodes.apply(op_times, nodes.number(need->second), duration));
        together += need->second;
        // Taking the smallest first gives the greatest number that can run together. Needs of 3, 2
        // and 2 with a capacity of 5 add up to 2, 4 and 7, so atOnce is 2.
        atOnce += together <= capacity;
    }
    // If all fit in at once, neither limit holds anything back.
    if (together <= capacity) return;
    const unsigned length = needs[0].first->GetScheduler()->GetMainJob()->GetDuration()->GetVarHandle();
    const auto limit = [&](unsigned sum, int factor) {
        nodes.require(nodes.apply(op_less_equal, sum, nodes.apply(op_times, nodes.number(factor), length)));
    };
    // In the example the durations together are at most twice the project's length, and the
    // durations weighted by need at most five times.
    limit(durations, atOnce);
    if (needs[0].second > 1) limit(work, capacity); // else it is the same
}

void KeepMisfitsApart(unsigned model, std::vector<std::pair<const QXEJob*, int>> needs, int capacity) {
    const Nodes nodes{model};
    std::erase_if(needs, [](const auto& need) { return need.first->GetDuration()->Range().high <= 0; });
    // The steps below and LimitWork rely on the largest need coming first. Equal needs keep their
    // order.
    std::stable_sort(needs.begin(), needs.end(), [](const auto& a, const auto& b) { return a.second > b.second; });
    LimitWork(model, needs, capacity);
    const auto fit = [&](std::size_t i, std::size_t j) {
        // Added in 64 bits, as two large needs could overflow an int.
        return std::int64_t{needs[i].second} + needs[j].second <= capacity;
    };
    const auto taskOf = [&](std::size_t i) {
        const QXEJob& job = *needs[i].first;
        uir_task task = job.Task();
        // Who takes no time fits in everywhere.
        if (!job.TakesTime()) task.used = nodes.apply(op_greater, job.GetDuration()->GetVarHandle(), nodes.number(0));
        return task;
    };
    std::vector<std::vector<uir_task>> groups(1);
    std::size_t large = 0; // of these, no two fit
    // As needs fall, a job that does not fit with the one before it fits with none of the earlier
    // ones. Needs of 4, 3, 3 and 2 with a capacity of 5 give a group of three, because 3 and 2
    // fit.
    for (; large < needs.size() && (large == 0 || !fit(large - 1, large)); ++large) groups[0].push_back(taskOf(large));
    constexpr std::size_t mostPairs = 100; // of a large one and a small one
    // Two small ones fit together, so only pairs with a large one remain. The inner loop ends at
    // the first fit, as later large ones need no more: in the example 2 is paired with 4 and not
    // with 3.
    for (std::size_t i = large; i < needs.size(); ++i)
        for (std::size_t j = 0; j < large && !fit(i, j) && groups.size() <= mostPairs; ++j)
            groups.push_back({groups[0][j], taskOf(i)});
    constexpr std::size_t most = 500; // tasks: beyond, it costs more than it tells
    for (const std::vector<uir_task>& tasks : groups)
        if (tasks.size() > 1 && tasks.size() <= most)
            nodes.require(uir_create_no_overlap(model, tasks.data(), tasks.size()));
}

// ---- job pools

QXEJobPool::QXEJobPool(QXEScheduler* scheduler) : QXEObject(scheduler) {
    // Unlike a job, a pool can be made without a scheduler and is then not registered.
    if (scheduler) scheduler->jobPools.push_back(this);
}

QXEJobPool::~QXEJobPool() {
    if (Detaches()) RemoveLast(GetScheduler()->jobPools, this);
}

int QXEJobPool::QXIAddJob(const IQXEJob& job) {
    // The cast to a reference throws std::bad_cast for a job of another implementation.
    InsertInOrder(jobs_, const_cast<QXEJob*>(&dynamic_cast<const QXEJob&>(job)));
    return 1;
}

int QXEJobPool::QXIDelJob(const IQXEJob& job) {
    // Answers 0 if the job was not in the pool, which is common because a dying job asks every
    // pool of its scheduler.
    return std::erase(jobs_, &dynamic_cast<const QXEJob&>(job)) > 0 ? 1 : 0;
}

unsigned QXEJobPool::QXIIndexOfJob(IQXEJob* job) const { return PlaceOf(jobs_, Unwrap<QXEJob>(job)); }

void QXEJobPool::QXIForEach(void (*function)(IQXEJob&, void*), void* data) {
    for (QXEJob* job : jobs_) function(*job, data);
}

// ---- factories

IQXEJobClass& IQXEJobClass::create(const char* name, IQXEScheduler* scheduler) {
    return *new QXEJobClass(name, Unwrap<QXEScheduler>(scheduler));
}

IQXEJob& IQXEJob::create(const char* name, IQXEScheduler* scheduler, IQXEJobClass* jobClass) {
    return *new QXEJob(name, Unwrap<QXEScheduler>(scheduler), Unwrap<QXEJobClass>(jobClass));
}

IQXEJobPool& IQXEJobPool::create(IQXEScheduler* scheduler) { return *new QXEJobPool(Unwrap<QXEScheduler>(scheduler)); }
