/*
 * Models stocks that jobs take from or, with negative amounts, give to. Generate writes the exact
 * rules for the solver: sums for what there is and what is taken, and a stock statement where the
 * level can also rise. AddTo gives the plan a generous view of the same stock. Usages supply their
 * amounts as nodes for the model and as ranges for the plan and for readers. Those kept by a
 * resource have no job; CopyFor makes the ones that jobs hold, and these are what a stock works
 * with.
 */
#include "scheduler/engine/QXEQuantityResource.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/nodes.h"
#include "scheduler/engine/plan/PlanBuilder.h"

#include <algorithm>
#include <map>
#include <tuple>

QXEQuantityResourceClass::QXEQuantityResourceClass(const char* name, QXEScheduler* scheduler)
    : QXEClass(name, scheduler) {
    // The constructor of QXEQuantityResource finds its slots by these three names, so a name
    // changed here has to change there too.
    AddSlot(new QXERealVariable("InitialQuantity", scheduler));
    auto* quantity = new QXERealVariable("Quantity", scheduler);
    auto* consumption = new QXERealVariable("Consumption", scheduler);
    AddSlot(quantity);
    AddSlot(consumption);
    // Where nothing comes in later, Generate relies on this comparison alone to keep the stock
    // from running out.
    AddConstraint(new QXEComparison(consumption, op_less_equal, quantity, scheduler));
}

QXEBreak::QXEBreak(int timeLow, int timeHigh, double quantityLow, double quantityHigh, QXEScheduler* scheduler)
    : time_(new QXEIntVariable("", scheduler)), quantity_(new QXERealVariable("", scheduler)) {
    // Equal bounds fix a value: 10, 10, 5, 5 brings 5 at time 10. Otherwise the solver chooses
    // within the ranges.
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
    // When the scheduler closes, the other objects may be gone already, so nothing of theirs is
    // touched.
    if (!Detaches()) return;
    // The loop below ends because a dying usage takes itself out of usages_. It does so only if
    // its job is set, so a usage without a job must not get into that list.
    RemoveLast(GetScheduler()->quantities, this);
    while (!usages_.empty()) delete usages_.back();
    // Usages kept by resources and discretes have no job and so are not in usages_. They are
    // looked up here, or they would point to a dead stock. The loop runs over a copy of the list,
    // as each deletion changes the original.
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
    // The stock owns the intake. Through the unique_ptr its address stays the same when the list
    // grows, so the returned pointer lasts as long as the stock.
    breaks_.push_back(std::make_unique<QXEBreak>(timeLow, timeHigh, quantityLow, quantityHigh, GetScheduler()));
    return breaks_.back().get();
}

// A job may take from the same stock several times; this finds the usage that was added first.
QXEQuantityResourceUsage* QXEQuantityResource::GetUsageByJob(const QXEJob* job) const {
    for (QXEQuantityResourceUsage* usage : usages_)
        if (usage->GetJob() == job) return usage;
    return nullptr;
}

namespace {

bool isFixed(QXEVariable* variable) {
    double low = 0, high = 0;
    variable->GetValue(low, high);
    return low == high;
}

// What is typed goes into the model as the decimal it is, so that 0.3 is three times 0.1.
unsigned quantityNode(const Nodes& nodes, QXEVariable* variable) {
    // Whatever is still a range keeps its variable, so that the solver's choice shows in it.
    if (variable->Kind() != kind_real || !isFixed(variable)) return variable->GetVarHandle();
    double low = 0, high = 0;
    variable->GetValue(low, high);
    return nodes.real(low);
}

} // namespace

// States first that the quantity is the initial one plus all intakes, then that the consumption is
// the sum of what the usages take, and at last how the level moves over time. A stock without
// usages needs just the first.
void QXEQuantityResource::Generate(unsigned model) {
    const Nodes nodes{model};
    // Doubles only come near the decimals that limit what the solver chooses: their sums may miss each other. What was
    // chosen may have made use of that before it was confirmed.
    bool isOpen = !isFixed(initial_);
    // Open means that some summand isn't settled yet: its amount is a range, or a pool usage still
    // has to choose the resource.
    for (const auto& intake : breaks_) isOpen = isOpen || !isFixed(intake->GetQuantity());
    for (const auto* usage : usages_) isOpen = isOpen || usage->IsByChoice() || !isFixed(usage->GetAmount());
    const double accuracy = GetScheduler()->GetRealEps(), rounding = accuracy / 1000;
    const auto require = [&](QXEVariable* slot, unsigned sum) {
        double low = 0, high = 0;
        slot->GetValue(low, high);
        // A slot that is fixed or nearly so gets the wider allowance, since it can't give way
        // itself. With an accuracy of 0.001, a slot of 5 to 5 may miss the sum by 0.000002 and one
        // of 0 to 10 by 0.000001, the latter only if something is open; otherwise the equation is
        // exact.
        const double doubt = high - low <= accuracy ? 2 * rounding : isOpen ? rounding : 0;
        // The allowance is a literal with a range, added to the sum, so the equation holds for any
        // slot value within it.
        if (doubt > 0) sum = nodes.apply(op_plus, sum, uir_create_literal_real(model, {-doubt, doubt}));
        nodes.require(nodes.apply(op_equal, slot->GetVarHandle(), sum));
    };
    unsigned everything = quantityNode(nodes, initial_);
    std::vector<uir_supply> supplies;
    for (const auto& intake : breaks_) {
        // The same node serves as supply and as summand, so both statements speak of one quantity.
        supplies.push_back({intake->GetTime()->GetVarHandle(), quantityNode(nodes, intake->GetQuantity())});
        everything = nodes.apply(op_plus, everything, supplies.back().quantity);
    }
    require(quantity_, everything);
    if (usages_.empty()) return;

    // These bring nothing, they only add moments to those of the intakes.
    for (const unsigned time : FindRises(nodes)) supplies.push_back({time, nodes.number(0)});

    unsigned taken = 0;
    std::vector<uir_task> tasks;
    std::vector<unsigned> takings;
    // Gives the place in both tasks and takings, which grow together. A job that takes 2 and 3 at
    // its start gets one task with the amount 5.
    std::map<std::tuple<const QXEJob*, ConsumptionType, unsigned>, std::size_t> places;
    for (const QXEQuantityResourceUsage* usage : usages_) {
        // The sum needs the amount over the whole job, times the condition if there is one. The
        // task carries its condition itself, so below it gets the bare amount, for even taking per
        // unit of time.
        const unsigned used = usage->UsedNode(model), amount = usage->AmountNode(model, false);
        taken = nodes.join(op_plus, taken, used ? nodes.apply(op_times, used, amount) : amount);
        // What a job takes in the same way is one amount: two would each leave room for the other.
        const auto [place, isNew] = places.try_emplace({usage->GetJob(), usage->GetType(), used}, tasks.size());
        if (isNew) {
            tasks.push_back(usage->GetJob()->Task());
            tasks.back().used = used;
            takings.push_back(usage->GetType());
        }
        // Fetched only now, because push_back may have moved the tasks.
        uir_task& task = tasks[place->second];
        task.amount = nodes.join(op_plus, task.amount, usage->AmountNode(model, true));
    }
    if (supplies.empty()) return require(consumption_, taken); // the sum says it all
    const unsigned total = nodes.variable(kind_real);          // exactly what the stock gives
    nodes.require(nodes.apply(op_equal, total, taken));
    // The slot may differ from the sum by the allowance, so the stock statement gets total and not
    // consumption_.
    require(consumption_, total);
    nodes.require(uir_create_stock(model, quantityNode(nodes, initial_), supplies.data(), supplies.size(), tasks.data(),
                                   takings.data(), tasks.size(), total));
}

// Between supplies a stock only shrinks, unless jobs give to it. Then it has to suffice until it may rise: where a job
// gives something, where another one is done with taking evenly, and while something comes in evenly also wherever
// something was taken.
std::vector<unsigned> QXEQuantityResource::FindRises(const Nodes& nodes) const {
    // Judged by the most that may be given: a usage counts as giving as soon as its amount can be
    // negative.
    const auto gives = [](const QXEQuantityResourceUsage* usage) { return usage->MostGiven() > 0; };
    const auto isEven = [](const QXEQuantityResourceUsage* usage) { return usage->GetType() == consumedPerTime; };
    const auto givesEvenly = [&](const QXEQuantityResourceUsage* usage) { return gives(usage) && isEven(usage); };
    std::vector<unsigned> rises;
    if (std::none_of(usages_.begin(), usages_.end(), gives)) return rises;
    const bool comesEvenly = std::any_of(usages_.begin(), usages_.end(), givesEvenly);
    for (const QXEQuantityResourceUsage* usage : usages_) {
        // A usage that is even counts from the start here; its finish is added separately below.
        const unsigned start = usage->GetJob()->GetStart()->GetVarHandle(),
                       finish = usage->GetJob()->GetFinish()->GetVarHandle(),
                       moment = usage->GetType() == consumedAtFinish ? finish : start;
        if (gives(usage)) rises.push_back(moment);
        // If a job gives evenly from 4 to 9, its moments are 4 and 9. Another one that takes at
        // its start at 7 then adds 8, the first moment after the taking.
        if (isEven(usage))
            rises.push_back(finish);
        else if (comesEvenly)
            rises.push_back(nodes.apply(op_plus, moment, nodes.number(1)));
    }
    return rises;
}

// Takes the highest supplies at their earliest times and the lowest consumption, so the plan
// doesn't rule out what the model would allow. An intake of 2 to 4 at time 5 to 9 counts as 4 at
// time 5.
void QXEQuantityResource::AddTo(PlanBuilder& plan) const {
    double low, high;
    initial_->GetValue(low, high);
    std::vector<ProjectPlan::Supply> supplies{{0, high}};
    for (const auto& intake : breaks_) {
        intake->GetQuantity()->GetValue(low, high);
        // The initial quantity stands at time 0, and no intake counts as earlier.
        supplies.push_back({std::max(0, intake->GetTime()->Range().low), high});
    }
    plan.AddStock(this, std::move(supplies));
    // A usage by choice doesn't reach AddStockUse. For it, and for one that AddStockUse turns
    // down, the stock is raised by the most that may be given, which is 0 for a job that just
    // takes. The cast needs Taking to have the same values as ConsumptionType.
    for (const QXEQuantityResourceUsage* usage : usages_) {
        const bool isEven = usage->GetType() == consumedPerTime;
        // Both calls leave the least amount in low, but for even taking it is a rate and not a
        // total.
        isEven ? usage->GetConsumptionPerTimeValue(low, high) : usage->GetConsumptionValue(low, high);
        // What is taken by choice, the plan learns from the resource. Who may give at any time does so at once.
        if (usage->IsByChoice() || !plan.AddStockUse(usage->GetJob(), this, low, ProjectPlan::Taking(usage->GetType())))
            plan.RaiseStock(this, usage->MostGiven());
    }
}

// ---- usages

QXEQuantityResourceUsage::QXEQuantityResourceUsage(const char* name, QXEQuantityResource* resource, QXEVariable* amount,
                                                   ConsumptionType type, QXEScheduler* scheduler)
    : QXENamedObject(name, scheduler),
      resource_(resource),
      amount_(amount ? amount : new QXERealConstant(0, scheduler)),
      type_(type) {}

QXEQuantityResourceUsage::~QXEQuantityResourceUsage() {
    if (!Detaches()) return;
    // This still needs the stock, so a stock that dies deletes its usages first.
    if (job_) resource_->RemoveUsage(this);
    // A usage doesn't know which resources and discretes keep it, so all of them are asked.
    for (QXEResource* resource : GetScheduler()->resources) resource->RemoveQuantityUsage(this);
    for (QXEDiscreteResource* discrete : GetScheduler()->discretes) discrete->RemoveQuantityUsage(this);
}

void QXEQuantityResourceUsage::CopyFor(QXEJob* job, QXEVariable* units, QXEPoolUsage* pool,
                                       const QXEResource* chosen) const {
    // The copy shares the variable of the amount instead of getting its own, so all users of the
    // resource take the same amount per unit, even where the solver chooses it.
    auto* copy = new QXEQuantityResourceUsage("", resource_, amount_, type_, GetScheduler());
    copy->units_ = units;
    copy->pool_ = pool;
    copy->chosen_ = chosen;
    job->QXIAttachQuantityResource(copy);
}

// With 2 per unit of time, 3 units and a duration of 4, this gives 6 per time and 24 in all. The
// total of an even usage needs the job; for the other types perTime makes no difference.
unsigned QXEQuantityResourceUsage::AmountNode(unsigned model, bool perTime) const {
    const Nodes nodes{model};
    unsigned amount = quantityNode(nodes, amount_);
    if (units_) amount = nodes.apply(op_times, amount, units_->GetVarHandle());
    if (type_ == consumedPerTime && !perTime)
        amount = nodes.apply(op_times, amount, job_->GetDuration()->GetVarHandle());
    return amount;
}

unsigned QXEQuantityResourceUsage::UsedNode(unsigned model) const {
    return pool_ ? pool_->ChosenNode(model, chosen_) : 0;
}

namespace {

// So many times; an amount that is given is negative.
boxarith::real_ival times(const boxarith::real_ival& amount, double least, double most) {
    // The factors must not be negative. A negative bound moves outwards with the larger factor
    // where a positive one needs the smaller: -3 to 2, taken 1 to 4 times, gives -12 to 8.
    return {amount.low * (amount.low < 0 ? most : least), amount.high * (amount.high < 0 ? least : most)};
}

} // namespace

boxarith::real_ival QXEQuantityResourceUsage::Value() const {
    // What isn't chosen takes nothing, whatever its amount says.
    if (pool_ && !pool_->HasChosen(chosen_)) return {0, 0};
    boxarith::real_ival value;
    amount_->GetValue(value.low, value.high);
    if (!units_) return value;
    double low, high;
    units_->GetValue(low, high);
    return times(value, low, high);
}

// An upper limit that leaves the choice of the resource aside. An amount of -5 to -2 with up to 3
// units and a duration of up to 4, taken evenly, gives 4 * 3 * 5 = 60; an amount that can't be
// negative gives 0. Even taking needs the job to be set.
double QXEQuantityResourceUsage::MostGiven() const {
    double least = 0, most = 0, unitsLeast = 1, unitsMost = 1;
    amount_->GetValue(least, most);
    if (units_) units_->GetValue(unitsLeast, unitsMost);
    const double longest = type_ == consumedPerTime ? std::max(0, job_->GetDuration()->Range().high) : 1;
    // In this order, as infinity times zero is no number: an amount may have no limit.
    return longest * std::max(0.0, unitsMost) * std::max(0.0, -least);
}

void QXEQuantityResourceUsage::GetConsumptionValue(double& low, double& high) const {
    boxarith::real_ival value = Value();
    // A rate of 2 to 3 over a duration of 4 to 5 makes 8 to 15. Without a job there is no
    // duration, and the rate itself is returned.
    if (type_ == consumedPerTime && job_) {
        const boxarith::int_ival duration = job_->GetDuration()->Range();
        value = times(value, std::max(0, duration.low), std::max(0, duration.high));
    }
    low = value.low;
    high = value.high;
}

void QXEQuantityResourceUsage::GetConsumptionPerTimeValue(double& low, double& high) const {
    // For the other types low and high stay as the caller left them, so the type has to be checked
    // first, as AddTo does.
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
    // The range becomes a variable of its own, which the solver may settle. The other overload
    // takes a variable that others may share.
    IQXERealVariable& amount = IQXERealVariable::create("", scheduler);
    amount.SetValue(low, high);
    return create(name, resource, &amount, type, scheduler);
}

IQXEQuantityResourceUsage& IQXEQuantityResourceUsage::create(const char* name, IQXEQuantityResource* resource,
                                                             IQXEVariable* amount, ConsumptionType type,
                                                             IQXEScheduler* scheduler) {
    // Without an amount the constructor puts in a constant 0, so the usage takes nothing.
    return *new QXEQuantityResourceUsage(name, Unwrap<QXEQuantityResource>(resource), Unwrap<QXEVariable>(amount), type,
                                         Unwrap<QXEScheduler>(scheduler));
}
