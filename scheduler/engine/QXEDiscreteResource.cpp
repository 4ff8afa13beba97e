/*
 * Turns resources of limited capacity, and the amounts jobs take from them, into solver statements
 * and plan entries. A usage enters its resource's list when a job takes it; Generate reads that
 * list to state the capacity, to keep apart jobs that cannot share it and to add up the needs of
 * nested jobs. AddTo walks the same list for a PlanBuilder, with plain numbers instead of solver
 * handles.
 */
#include "scheduler/engine/QXEDiscreteResource.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"
#include "scheduler/engine/plan/PlanBuilder.h"

#include <unordered_map>
#include <utility>

QXEDiscreteResourceClass::QXEDiscreteResourceClass(const char* name, QXEScheduler* scheduler)
    : QXEClass(name, scheduler) {
    AddSlot(new QXEIntVariable("Capacity", scheduler));
}

// Without a class the scheduler's own discrete class is taken. Either must give an integer slot
// named Capacity, which the methods below rely on.
QXEDiscreteResource::QXEDiscreteResource(const char* name, QXEScheduler* scheduler,
                                         QXEDiscreteResourceClass* resourceClass)
    : QXEConsumer(name, scheduler, resourceClass ? resourceClass : scheduler->GetDiscreteClass()),
      capacity_(dynamic_cast<QXEIntVariable*>(GetSlot("Capacity"))) {
    scheduler->discretes.push_back(this);
}

QXEDiscreteResource::~QXEDiscreteResource() {
    if (!Detaches()) return;
    // Each usage deleted below takes itself off usages_, and that is what ends the loop.
    RemoveLast(GetScheduler()->discretes, this);
    while (!usages_.empty()) delete usages_.back();
}

int QXEDiscreteResource::QXIAttachQuantityResource(IQXEQuantityResourceUsage* usage) {
    return AddQuantityUsage(Unwrap<QXEQuantityResourceUsage>(usage));
}

void QXEDiscreteResource::SetCapacityValue(int low, int high) { capacity_->SetValue(low, high); }
void QXEDiscreteResource::GetCapacityValue(int& low, int& high) { capacity_->GetValue(low, high); }

void QXEDiscreteResource::Generate(unsigned model) {
    if (usages_.empty()) return;
    const Nodes nodes{model};
    std::vector<uir_task> tasks;
    std::vector<std::pair<const QXEJob*, int>> needs;
    for (const QXEDiscreteResourceUsage* usage : usages_) {
        const unsigned amount = usage->GetAmount()->GetVarHandle();
        tasks.push_back(usage->GetJob()->Task());
        tasks.back().amount = usage->GetAmount()->Kind() == kind_real ? nodes.whole(amount) : amount;
        int low = 0, high = 0;
        usage->GetAmount()->GetValue(low, high);
        // An amount of 0 to 3 may turn out to be 0, so only a low end above 0 can prove that two
        // jobs do not fit together.
        if (low > 0) needs.push_back({usage->GetJob(), low});
    }
    nodes.require(uir_create_capacity(model, tasks.data(), tasks.size(), capacity_->GetVarHandle()));
    // The upper end of the capacity is taken because jobs that do not fit into it fit into no
    // smaller one either.
    KeepMisfitsApart(model, std::move(needs), capacity_->Range().high);
    LimitNested(model, tasks);
}

// While a job runs, so do those around it: whenever that is, there must be room for all of them.
void QXEDiscreteResource::LimitNested(unsigned model, const std::vector<uir_task>& tasks) const {
    struct Need {
        unsigned sum = 0; // node
        int parts = 0;
    };
    std::unordered_map<const QXEJob*, Need> needs;
    // Every user gets its entry before the summing, so that find() below passes over nested jobs
    // that do not use this resource.
    for (const QXEDiscreteResourceUsage* usage : usages_) needs[usage->GetJob()];
    const Nodes nodes{model};
    // Inside() begins with the job itself, so a job's sum holds its own amount and those of the
    // users around it. If a phase needs 2 and a job in it needs 3, the job's sum is 5 in two
    // parts, and the capacity must be at least 5.
    for (std::size_t i = 0; i < usages_.size(); ++i)
        for (const QXEJob* job : usages_[i]->GetJob()->Inside())
            if (const auto need = needs.find(job); need != needs.end()) {
                need->second.sum = nodes.join(op_plus, need->second.sum, tasks[i].amount);
                ++need->second.parts;
            }
    // The exchange empties the entry, so a job with two usages is stated once. A job that may take
    // no time is left out.
    for (const QXEDiscreteResourceUsage* usage : usages_)
        if (const Need need = std::exchange(needs[usage->GetJob()], {}); need.parts > 1 && usage->GetJob()->TakesTime())
            nodes.require(nodes.apply(op_less_equal, need.sum, capacity_->GetVarHandle()));
}

void QXEDiscreteResource::AddTo(PlanBuilder& plan) const {
    // The plan reckons with the most favourable numbers: a capacity of 2 to 4 and an amount of 1
    // to 3 give a crew of 4 and a use of 1.
    const int crew = plan.AddCrew(std::max(0, capacity_->Range().high));
    for (const QXEDiscreteResourceUsage* usage : usages_) {
        int low, high;
        usage->GetAmount()->GetValue(low, high);
        plan.AddCrewUse(usage->GetJob(), crew, low);
    }
}

// ---- usages

QXEDiscreteResourceUsage::QXEDiscreteResourceUsage(const char* name, QXEDiscreteResource* resource, QXEVariable* amount,
                                                   QXEScheduler* scheduler)
    : QXENamedObject(name, scheduler),
      resource_(resource),
      amount_(amount ? amount : new QXEIntConstant(0, scheduler)) {}

QXEDiscreteResourceUsage::~QXEDiscreteResourceUsage() {
    // Without a job the usage is on neither list, since attach() in QXEJob.cpp enters it only when
    // it sets the job.
    if (!Detaches() || !job_) return;
    resource_->RemoveUsage(this);
    job_->DetachDiscreteUsage(this);
}

void QXEDiscreteResourceUsage::GetConsumptionValue(double& low, double& high) { amount_->GetValue(low, high); }

// ---- factories

IQXEDiscreteResourceClass& IQXEDiscreteResourceClass::create(const char* name, IQXEScheduler* scheduler) {
    return *new QXEDiscreteResourceClass(name, Unwrap<QXEScheduler>(scheduler));
}

IQXEDiscreteResource& IQXEDiscreteResource::create(const char* name, IQXEScheduler* scheduler,
                                                   IQXEDiscreteResourceClass* resourceClass) {
    return *new QXEDiscreteResource(name, Unwrap<QXEScheduler>(scheduler),
                                    Unwrap<QXEDiscreteResourceClass>(resourceClass));
}

IQXEDiscreteResourceUsage& IQXEDiscreteResourceUsage::create(const char* name, IQXEDiscreteResource* resource, int low,
                                                             int high, IQXEScheduler* scheduler) {
    IQXEIntVariable& amount = IQXEIntVariable::create("", scheduler);
    amount.SetValue(low, high);
    return create(name, resource, &amount, scheduler);
}

IQXEDiscreteResourceUsage& IQXEDiscreteResourceUsage::create(const char* name, IQXEDiscreteResource* resource,
                                                             IQXEVariable* amount, IQXEScheduler* scheduler) {
    return *new QXEDiscreteResourceUsage(name, Unwrap<QXEDiscreteResource>(resource), Unwrap<QXEVariable>(amount),
                                         Unwrap<QXEScheduler>(scheduler));
}
