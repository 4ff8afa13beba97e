#include "scheduler/engine/QXEQuantityResource.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"
#include "scheduler/engine/plan/PlanBuilder.h"

#include <algorithm>
#include <cmath>

QXEQuantityResourceClass::QXEQuantityResourceClass(const char* name, QXEScheduler* scheduler)
    : QXEClass(name, scheduler) {
    AddSlot(new QXERealVariable("InitialQuantity", scheduler));
    auto* quantity = new QXERealVariable("Quantity", scheduler);
    auto* consumption = new QXERealVariable("Consumption", scheduler);
    AddSlot(quantity);
    AddSlot(consumption);
    AddConstraint(new QXEComparison(consumption, op_less_equal, quantity, scheduler));
}

QXEBreak::QXEBreak(int timeLow, int timeHigh, double quantityLow, double quantityHigh, QXEScheduler* scheduler)
    : time_(new QXEIntVariable("", scheduler)), quantity_(new QXERealVariable("", scheduler)) {
    time_->SetValue(timeLow, timeHigh);
    quantity_->SetValue(quantityLow, quantityHigh);
}

// ---- stocks

QXEQuantityResource::QXEQuantityResource(const char* name, QXEScheduler* scheduler,
                                         QXEQuantityResourceClass* resourceClass)
    : QXEStructObject(name, scheduler, resourceClass ? resourceClass : scheduler->GetQuantityClass()),
      initial_(GetSlot("InitialQuantity")),
      quantity_(GetSlot("Quantity")),
      consumption_(GetSlot("Consumption")) {
    scheduler->quantities.push_back(this);
}

QXEQuantityResource::~QXEQuantityResource() {
    if (!Detaches()) return;
    RemoveLast(GetScheduler()->quantities, this);
    while (!usages_.empty()) delete usages_.back();
    const auto forget = [this](const auto& owners) {
        for (const auto* owner : owners)
            for (QXEQuantityResourceUsage* usage : std::vector(owner->GetQuantityUsages()))
                if (usage->GetResource() == this) delete usage;
    };
    forget(GetScheduler()->resources);
    forget(GetScheduler()->discretes);
}

void QXEQuantityResource::SetQuantityValue(double low, double high) { quantity_->SetValue(low, high); }
void QXEQuantityResource::GetQuantityValue(double& low, double& high) { quantity_->GetValue(low, high); }
void QXEQuantityResource::SetInitialQuantityValue(double low, double high) { initial_->SetValue(low, high); }
void QXEQuantityResource::GetInitialQuantityValue(double& low, double& high) { initial_->GetValue(low, high); }
void QXEQuantityResource::SetConsumptionValue(double low, double high) { consumption_->SetValue(low, high); }
void QXEQuantityResource::GetConsumptionValue(double& low, double& high) { consumption_->GetValue(low, high); }

IQXEBreak* QXEQuantityResource::AddBreak(int timeLow, int timeHigh, double quantityLow, double quantityHigh) {
    breaks_.push_back(std::make_unique<QXEBreak>(timeLow, timeHigh, quantityLow, quantityHigh, GetScheduler()));
    return breaks_.back().get();
}

QXEQuantityResourceUsage* QXEQuantityResource::GetUsageByJob(const QXEJob* job) const {
    for (QXEQuantityResourceUsage* usage : usages_)
        if (usage->GetJob() == job) return usage;
    return nullptr;
}

// The smallest power of ten that makes all quantities whole numbers, so that 0.3 is exactly three times 0.1. 0: there
// is none, as some quantity is open, negative or too fine.
int QXEQuantityResource::Scale() const {
    std::vector<double> quantities;
    const auto add = [&](QXEVariable* variable) {
        double low = 0, high = 0;
        variable->GetValue(low, high);
        const bool whole = variable->Kind() == kind_integer;
        if (low < 0 || (low != high && !whole)) return false;
        quantities.push_back(whole ? 1 : low);
        return true;
    };
    bool fixed = add(initial_);
    for (const auto& intake : breaks_) fixed = fixed && add(intake->GetQuantity());
    for (const QXEQuantityResourceUsage* usage : usages_) fixed = fixed && add(usage->GetAmount());
    if (!fixed) return 0;

    constexpr double largest = 1e9, tolerance = 1e-9;
    for (int scale = 1; scale <= 1'000'000; scale *= 10) {
        const auto isWhole = [scale](double quantity) {
            const double scaled = quantity * scale;
            return std::abs(scaled - std::round(scaled)) <= tolerance * std::max(1.0, scaled);
        };
        if (*std::max_element(quantities.begin(), quantities.end()) * scale > largest) return 0;
        if (std::all_of(quantities.begin(), quantities.end(), isWhole)) return scale;
    }
    return 0;
}

void QXEQuantityResource::Generate(unsigned model) {
    const Nodes nodes{model};
    const int scale = Scale();
    const auto quantity = [&](QXEVariable* variable) {
        if (scale == 0) return variable->GetVarHandle();
        double low, high;
        variable->GetValue(low, high);
        return nodes.number(int(std::lround(low * scale)));
    };
    const auto require = [&](QXEVariable* slot, unsigned sum) {
        if (scale > 1) sum = nodes.apply(op_divide, sum, nodes.real(scale));
        nodes.require(nodes.apply(op_equal, slot->GetVarHandle(), sum));
    };

    unsigned everything = scale == 0 ? GenerateInitial(model) : quantity(initial_);
    for (const auto& intake : breaks_) everything = nodes.apply(op_plus, everything, quantity(intake->GetQuantity()));
    require(quantity_, everything);
    if (usages_.empty()) return;

    unsigned taken = 0;
    for (const QXEQuantityResourceUsage* usage : usages_) {
        const unsigned amount = usage->AmountNode(model, scale, false), used = usage->UsedNode(model);
        taken = nodes.join(op_plus, taken, used ? nodes.apply(op_times, used, amount) : amount);
    }
    require(consumption_, taken);
    if (breaks_.empty()) return; // then the sum says it all
    if (scale == 0) return GenerateBalance(model);

    std::vector<uir_supply> supplies;
    for (const auto& intake : breaks_)
        supplies.push_back({intake->GetTime()->GetVarHandle(), quantity(intake->GetQuantity())});
    std::vector<uir_task> tasks;
    std::vector<unsigned> takings;
    for (const QXEQuantityResourceUsage* usage : usages_) {
        tasks.push_back(usage->GetJob()->Task());
        tasks.back().used = usage->UsedNode(model);
        tasks.back().amount = usage->AmountNode(model, scale, false);
        takings.push_back(usage->GetType());
    }
    nodes.require(uir_create_stock(model, quantity(initial_), supplies.data(), supplies.size(), tasks.data(),
                                   takings.data(), tasks.size()));
}

// Doubles meet decimals only nearly: 0.1 and 0.2 are more than 0.3. Where they can't be counted in whole numbers, a
// stock may hold that little more.
unsigned QXEQuantityResource::GenerateInitial(unsigned model) const {
    const unsigned rounding = uir_create_literal_real(model, {0, GetScheduler()->GetRealEps() / 1000});
    return Nodes{model}.apply(op_plus, initial_->GetVarHandle(), rounding);
}

// Open quantities: at each intake, what was taken before it is covered by the initial quantity and the earlier intakes.
void QXEQuantityResource::GenerateBalance(unsigned model) {
    const Nodes nodes{model};
    const auto time = [](const std::unique_ptr<QXEBreak>& intake) { return intake->GetTime()->GetVarHandle(); };
    for (const auto& intake : breaks_) {
        const unsigned now = time(intake);
        unsigned given = GenerateInitial(model), taken = 0;
        for (const auto& other : breaks_) {
            if (other == intake) continue;
            const unsigned earlier = nodes.apply(op_less, time(other), now);
            given = nodes.apply(op_plus, given, nodes.apply(op_times, earlier, other->GetQuantity()->GetVarHandle()));
        }
        for (const QXEQuantityResourceUsage* usage : usages_) {
            const uir_task task = usage->GetJob()->Task();
            const auto since = [&](unsigned moment) {
                return uir_create_unary_op(model, op_positive_part, nodes.apply(op_minus, now, moment));
            };
            unsigned part = 0;
            if (usage->GetType() == consumedPerTime) {
                const unsigned worked = nodes.apply(op_minus, since(task.start), since(task.finish));
                part = nodes.apply(op_times, usage->AmountNode(model, 0, true), worked);
            } else {
                const unsigned moment = usage->GetType() == consumedAtStart ? task.start : task.finish;
                part = nodes.apply(op_times, usage->AmountNode(model, 0, false), nodes.apply(op_less, moment, now));
            }
            if (const unsigned used = usage->UsedNode(model)) part = nodes.apply(op_times, used, part);
            taken = nodes.join(op_plus, taken, part);
        }
        nodes.require(nodes.apply(op_less_equal, taken, given));
    }
}

void QXEQuantityResource::AddTo(PlanBuilder& plan) const {
    double low, high;
    initial_->GetValue(low, high);
    std::vector<ProjectPlan::Supply> supplies{{0, high}};
    for (const auto& intake : breaks_) {
        intake->GetQuantity()->GetValue(low, high);
        supplies.push_back({std::max(0, intake->GetTime()->Range().low), high});
    }
    plan.AddStock(this, std::move(supplies));
    for (const QXEQuantityResourceUsage* usage : usages_) {
        const bool isEven = usage->GetType() == consumedPerTime;
        isEven ? usage->GetConsumptionPerTimeValue(low, high) : usage->GetConsumptionValue(low, high);
        plan.AddStockUse(usage->GetJob(), this, low, ProjectPlan::Taking(usage->GetType()));
    }
}

// ---- usages

QXEQuantityResourceUsage::QXEQuantityResourceUsage(const char* name, QXEQuantityResource* resource, QXEVariable* amount,
                                                   ConsumptionType type, QXEScheduler* scheduler)
    : QXENamedObject(name, scheduler), resource_(resource), amount_(amount), type_(type) {}

QXEQuantityResourceUsage::~QXEQuantityResourceUsage() {
    if (!Detaches()) return;
    if (job_) resource_->RemoveUsage(this);
    for (QXEResource* resource : GetScheduler()->resources) resource->RemoveQuantityUsage(this);
    for (QXEDiscreteResource* discrete : GetScheduler()->discretes) discrete->RemoveQuantityUsage(this);
}

void QXEQuantityResourceUsage::CopyFor(QXEJob* job, QXEVariable* units, QXEPoolUsage* pool,
                                       const QXEResource* chosen) const {
    auto* copy = new QXEQuantityResourceUsage("", resource_, amount_, type_, GetScheduler());
    copy->units_ = units;
    copy->pool_ = pool;
    copy->chosen_ = chosen;
    job->QXIAttachQuantityResource(copy);
}

unsigned QXEQuantityResourceUsage::AmountNode(unsigned model, int scale, bool perTime) const {
    const Nodes nodes{model};
    unsigned amount = amount_->GetVarHandle();
    if (scale > 0 && amount_->Kind() == kind_real) {
        double low, high;
        amount_->GetValue(low, high);
        amount = nodes.number(int(std::lround(low * scale)));
    } else if (scale > 1)
        amount = nodes.apply(op_times, amount, nodes.number(scale));
    if (units_) amount = nodes.apply(op_times, amount, units_->GetVarHandle());
    if (type_ == consumedPerTime && !perTime)
        amount = nodes.apply(op_times, amount, job_->GetDuration()->GetVarHandle());
    return amount;
}

unsigned QXEQuantityResourceUsage::UsedNode(unsigned model) const {
    return pool_ ? pool_->ChosenNode(model, chosen_) : 0;
}

boxarith::real_ival QXEQuantityResourceUsage::Value() const {
    if (pool_ && !pool_->HasChosen(chosen_)) return {0, 0};
    boxarith::real_ival value;
    amount_->GetValue(value.low, value.high);
    if (!units_) return value;
    double low, high;
    units_->GetValue(low, high);
    return {value.low * low, value.high * high};
}

void QXEQuantityResourceUsage::GetConsumptionValue(double& low, double& high) const {
    const boxarith::real_ival value = Value();
    low = value.low;
    high = value.high;
    if (type_ != consumedPerTime || !job_) return;
    const boxarith::int_ival duration = job_->GetDuration()->Range();
    low *= std::max(0, duration.low);
    high *= std::max(0, duration.high);
}

void QXEQuantityResourceUsage::GetConsumptionPerTimeValue(double& low, double& high) const {
    if (type_ != consumedPerTime) return;
    const boxarith::real_ival value = Value();
    low = value.low;
    high = value.high;
}

// ---- factories

IQXEQuantityResourceClass& IQXEQuantityResourceClass::create(const char* name, IQXEScheduler* scheduler) {
    return *new QXEQuantityResourceClass(name, Unwrap<QXEScheduler>(scheduler));
}

IQXEQuantityResource& IQXEQuantityResource::create(const char* name, IQXEScheduler* scheduler,
                                                   IQXEQuantityResourceClass* resourceClass) {
    return *new QXEQuantityResource(name, Unwrap<QXEScheduler>(scheduler),
                                    Unwrap<QXEQuantityResourceClass>(resourceClass));
}

IQXEQuantityResourceUsage& IQXEQuantityResourceUsage::create(const char* name, IQXEQuantityResource* resource,
                                                             double low, double high, ConsumptionType type,
                                                             IQXEScheduler* scheduler) {
    IQXERealVariable& amount = IQXERealVariable::create("", scheduler);
    amount.SetValue(low, high);
    return create(name, resource, &amount, type, scheduler);
}

IQXEQuantityResourceUsage& IQXEQuantityResourceUsage::create(const char* name, IQXEQuantityResource* resource,
                                                             IQXEVariable* amount, ConsumptionType type,
                                                             IQXEScheduler* scheduler) {
    return *new QXEQuantityResourceUsage(name, Unwrap<QXEQuantityResource>(resource), Unwrap<QXEVariable>(amount), type,
                                         Unwrap<QXEScheduler>(scheduler));
}
