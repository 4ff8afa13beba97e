/*
 * Turns a plan into a constraint model and searches it for a shorter schedule, or for proof that
 * there is none. The constructor states the model once: windows, links, an order among
 * interchangeable blocks, then people, crews and stocks. All of these refer to the start variables
 * in blocks_, kept in the plan's block order. Run prepares the search when first needed, then
 * advances it by a portion of work per call, raising bound_ and keeping the latest solution in
 * starts_. Doubtful times and quantities are stated loosely, so that a lower bound found here
 * isn't too high for the plan.
 */
#include "scheduler/engine/plan/PlanProof.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <map>

namespace {

// The first keeps scaled quantities within an int; the second absorbs floating-point noise before
// rounding, in scaled units.
constexpr double largestNumber = 1e9, rounding = 1e-3; // of quantities

} // namespace

// The order of calls matters: StateLinks creates the start variables that the others use, and
// FindTwins fills the groups that StateTwins puts in order.
PlanProof::PlanProof(const ProjectPlan& plan, const Workload& workload, std::function<bool()> stops)
    : plan_(plan),
      ticks_(plan),
      stops_(std::move(stops)),
      environment_(boxarith::env_create(1e-4)),
      model_(uir_create()),
      end_(Nodes{model_}.variable(kind_integer)),
      bound_(workload.LeastLength()) {
    // The solver keeps this pointer, so the proof must stay at its address as long as the model
    // exists.
    uir_set_abort(
        model_, [](void* proof) { return static_cast<PlanProof*>(proof)->stops_(); }, this);
    StateLinks();
    FindTwins();
    StateTwins();
    if (ticks_.CountMoments()) StateMoments();
    for (const Workload::Group& group : workload.Groups()) StateGroup(group);
    for (std::size_t i = 0; i < plan.stocks.size(); ++i) StateStock(int(i));
}

PlanProof::~PlanProof() {
    // The search was made over the model and the environment, so it has to go before them.
    search_ = {};
    uir_destroy(model_);
    boxarith::env_destroy(environment_);
}

// ---- the plan as a model

void PlanProof::StateLinks() {
    const Nodes nodes{model_};
    for (const ProjectPlan::Block& block : plan_.blocks) {
        // Block b of the plan gets blocks_[b]; everything below relies on this numbering.
        blocks_.push_back(nodes.variable(kind_integer));
        nodes.require(nodes.apply(op_greater_equal, blocks_.back(), nodes.number(ticks_.At(block.earliest))));
        nodes.require(nodes.apply(op_less_equal, blocks_.back(), nodes.number(ticks_.At(block.latest))));
        nodes.require(uir_create_precedence(model_, blocks_.back(), ticks_.Of(block.length), end_, 0));
    }
    // A second loop, since a link may name a block further on in the plan, whose variable must
    // exist by then.
    for (std::size_t b = 0; b < blocks_.size(); ++b)
        for (const ProjectPlan::Link& link : plan_.blocks[b].after) {
            // Doubt is subtracted, so the link asks only for what is certain. A strict link with
            // lag 10 and doubt 2 becomes ticks_.Of(7), plus one tick if moments count.
            const int lag = ticks_.Of(link.lag - link.isStrict - link.doubt) + (link.isStrict && ticks_.CountMoments());
            nodes.require(uir_create_precedence(model_, blocks_[b], lag, blocks_[link.block], 0));
        }
    nodes.require(nodes.apply(op_greater_equal, end_, nodes.number(ticks_.At(bound_))));
}

// Twins are blocks with equal windows, lengths, needs and links: swapping their starts changes
// nothing, so one order among them is enough to search. A needless difference in the key, such as
// needs listed in another order, only misses a twin.
void PlanProof::FindTwins() {
    constexpr std::size_t most = 500; // blocks: in larger plans any order is good enough, and the fewest links are best
    if (plan_.blocks.size() > most) return;
    using Key = std::vector<std::int64_t>;
    // Sorted, so the order in which links are listed doesn't matter; the count in front keeps the
    // links before a block apart from those after it.
    const auto addLinks = [](Key& key, const std::vector<ProjectPlan::Link>& links) {
        std::vector<std::array<std::int64_t, 4>> sorted;
        for (const ProjectPlan::Link& link : links) sorted.push_back({link.block, link.lag, link.doubt, link.isStrict});
        std::sort(sorted.begin(), sorted.end());
        key.push_back(std::int64_t(sorted.size()));
        for (const auto& link : sorted) key.insert(key.end(), link.begin(), link.end());
    };
    std::map<Key, std::vector<int>> alike;
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b) {
        const ProjectPlan::Block& block = plan_.blocks[b];
        // Holds aren't part of the key, so blocks that begin or end one can't be compared by it.
        if (!block.holdsFrom.empty() || !block.holdsTo.empty()) continue;
        Key key{block.earliest, block.latest, block.length};
        for (const ProjectPlan::PeopleUse& use : block.people)
            key.insert(key.end(), {use.delay, use.duration, use.isWhole, use.group, use.count, use.exclusive});
        key.push_back(-1);
        for (const ProjectPlan::CrewUse& use : block.crews)
            key.insert(key.end(), {use.delay, use.duration, use.crew, use.amount});
        key.push_back(-1);
        // The amount goes in bit by bit, as the key holds integers and must not round two amounts
        // to the same one.
        for (const ProjectPlan::StockUse& use : block.stocks)
            key.insert(key.end(), {use.delay, use.duration, use.stock, std::bit_cast<std::int64_t>(use.amount),
                                   std::int64_t(use.taking), use.doubt});
        addLinks(key, block.before);
        addLinks(key, block.after);
        alike[std::move(key)].push_back(int(b));
    }
    for (auto& [key, blocks] : alike)
        if (blocks.size() > 1) twins_.push_back(std::move(blocks));
}

void PlanProof::StateTwins() {
    const Nodes nodes{model_};
    for (const std::vector<int>& twins : twins_) {
        // Twins have equal delays, so if their needs clash, their starts must differ by at least
        // the duration of that need. Two blocks each needing 2 people exclusively from a group of
        // 3 clash, as 4 > 3.
        Time apart = 0; // where two can't run at the same time
        const ProjectPlan::Block& block = plan_.blocks[twins[0]];
        for (const ProjectPlan::PeopleUse& use : block.people)
            if (use.exclusive && 2 * std::size_t(use.count) > plan_.groups[use.group].size())
                apart = std::max(apart, use.duration);
        // With a crew of 5, an amount of 3 clashes with its like, since 3 > 5 - 3.
        for (const ProjectPlan::CrewUse& use : block.crews)
            if (use.amount > plan_.crews[use.crew] - use.amount) apart = std::max(apart, use.duration);
        // Only neighbours are linked: the order of the rest follows from the chain. With apart at
        // 0, equal starts remain possible.
        for (std::size_t i = 1; i < twins.size(); ++i)
            nodes.require(uir_create_precedence(model_, blocks_[twins[i - 1]], ticks_.Of(apart), blocks_[twins[i]], 0));
    }
}

uir_task PlanProof::TaskOf(const Workload::Task& task) const {
    const Nodes nodes{model_};
    // Without a last block, the task lies at a fixed place within its own block.
    if (task.last < 0) return TaskOf(task.block, task, task.amount);
    // Otherwise it lasts from the start of one block to the start of another, so its duration is a
    // variable with only a lower limit.
    const unsigned duration = nodes.variable(kind_integer), amount = task.amount == 1 ? 0 : nodes.number(task.amount);
    nodes.require(nodes.apply(op_greater_equal, duration, nodes.number(ticks_.Of(task.duration))));
    return {blocks_[task.block], duration, blocks_[task.last], 0, amount};
}

uir_task PlanProof::TaskOf(int block, ProjectPlan::Stay stay, int amount) const {
    const Nodes nodes{model_};
    const auto later = [&](Time delay) {
        return delay == 0 ? blocks_[block] : nodes.apply(op_plus, blocks_[block], nodes.number(ticks_.Of(delay)));
    };
    return {later(stay.delay), nodes.number(ticks_.Of(stay.duration)), later(stay.delay + stay.duration), 0,
            amount == 1 ? 0 : nodes.number(amount)};
}

// Of people whom some jobs need only for a moment.
void PlanProof::StateMoments() {
    std::map<int, Workload::Group> groups;
    // The first pass picks the groups with some momentary need; the second collects all needs of
    // these groups, whole ones too, since a moment must not fall into another job's time either.
    for (const ProjectPlan::Block& block : plan_.blocks)
        for (const ProjectPlan::PeopleUse& use : block.people)
            if (!use.isWhole) groups[use.group].capacity = 1;
    for (std::size_t b = 0; b < blocks_.size(); ++b)
        for (const ProjectPlan::PeopleUse& use : plan_.blocks[b].people)
            if (const auto group = groups.find(use.group); group != groups.end())
                group->second.tasks.push_back({use, int(b), 1});
    for (const auto& [number, group] : groups) StateGroup(group);
}

void PlanProof::StateGroup(const Workload::Group& group) {
    if (group.tasks.size() < 2) return;
    const Nodes nodes{model_};
    std::vector<uir_task> tasks;
    for (const Workload::Task& task : group.tasks) tasks.push_back(TaskOf(task));
    // A crew's task that ends with another block's start may shrink to nothing, so it is left to
    // the capacity constraint instead of the no-overlap one.
    const auto mayBeEmpty = [&](const Workload::Task& task) { return group.isCrew && task.last >= 0; };
    if (group.capacity == 1 && std::none_of(group.tasks.begin(), group.tasks.end(), mayBeEmpty)) {
        nodes.require(uir_create_no_overlap(model_, tasks.data(), tasks.size()));
        return;
    }
    nodes.require(uir_create_capacity(model_, tasks.data(), tasks.size(), nodes.number(group.capacity)));
    StateMisfits(group.tasks, group.capacity);
}

// Tasks of which no two fit in together are apart like those of a machine. That follows from the capacity, but so the
// solver sees at once what their orders lead to.
void PlanProof::StateMisfits(std::vector<Workload::Task> needs, int capacity) {
    constexpr std::size_t most = 500; // beyond, it costs more than it tells
    // Largest first, so each new task need only be compared with the smallest one taken so far.
    // Capacity 10 and amounts 7, 6, 5, 4: 6 > 3 and 5 > 4 join, but 4 <= 5 ends the loop, and any
    // two of 7, 6 and 5 exceed 10.
    std::stable_sort(needs.begin(), needs.end(), [](const auto& a, const auto& b) { return a.amount > b.amount; });
    std::vector<uir_task> tasks;
    int smallest = capacity;
    for (const Workload::Task& need : needs) {
        if (need.last >= 0) continue; // it may take no time, and then fits in everywhere
        if (need.amount <= capacity - smallest) break;
        smallest = need.amount;
        tasks.push_back(TaskOf(need.block, need, 1));
    }
    if (tasks.size() > 1 && tasks.size() <= most)
        Nodes{model_}.require(uir_create_no_overlap(model_, tasks.data(), tasks.size()));
}

// The solver counts stocks in whole numbers: here in millionths, or coarser where the quantities are large. 0: they are
// too large, or a supply takes some away.
int PlanProof::ScaleOf(const std::vector<ProjectPlan::Supply>& supplies) {
    double largest = 0;
    for (const ProjectPlan::Supply& supply : supplies) {
        // Quantities are running totals, so a smaller one than before means that something was
        // taken away.
        if (supply.quantity < largest) return 0;
        largest = supply.quantity;
    }
    // A largest quantity of 5000 would give 5e9 in millionths, so the scale drops to 100,000,
    // giving 5e8. Above 1e9 the integer division ends at 0.
    int scale = 1'000'000;
    while (scale > 0 && largest * scale > largestNumber) scale /= 10;
    return scale;
}

// Supplies are rounded up, and what is taken down.
void PlanProof::StateStock(int stock) {
    const std::vector<ProjectPlan::Supply>& supplies = plan_.stocks[stock];
    const int scale = ScaleOf(supplies);
    if (supplies.size() < 2 || scale == 0) return; // of a single supply, each schedule takes the same
    if (plan_.isRefilled) return;                  // nobody knows by how much

    std::vector<uir_task> tasks;
    std::vector<unsigned> takings;
    for (std::size_t b = 0; b < plan_.blocks.size(); ++b)
        for (const ProjectPlan::StockUse& use : plan_.blocks[b].stocks) {
            const bool isEven = use.taking == ProjectPlan::Taking::evenly;
            // An even use gives its amount per unit of time; the solver gets it per tick.
            const double amount = use.amount * (isEven ? double(ticks_.Unit()) : 1) * scale;
            // Leaving out a use that is too large to count or too small to matter only loosens the
            // model.
            if (use.stock != stock || amount > largestNumber || amount < 1) continue;
            tasks.push_back(TaskOf(int(b), StayOf(use, supplies.back().time), int(std::floor(amount + rounding))));
            // The enumerator's number reaches the solver unchanged, so the order of
            // ProjectPlan::Taking is tied to the solver's own.
            takings.push_back(unsigned(use.taking));
        }
    if (tasks.empty()) return;

    const Nodes nodes{model_};
    // The rounding margin keeps noise from adding a whole unit: a scaled 3.0000001 stays 3 instead
    // of becoming 4.
    const auto quantity = [&](double value) { return nodes.number(int(std::ceil(value * scale - rounding))); };
    // The first supply is the opening stock; later ones are passed as increases. Totals of 4, 10
    // and 12 become 4, then 6 and 2.
    std::vector<uir_supply> later;
    for (std::size_t i = 1; i < supplies.size(); ++i)
        later.push_back(
            {nodes.number(ticks_.At(supplies[i].time)), quantity(supplies[i].quantity - supplies[i - 1].quantity)});
    nodes.require(uir_create_stock(model_, quantity(supplies[0].quantity), later.data(), later.size(), tasks.data(),
                                   takings.data(), tasks.size()));
}

// What is taken at the finish of a job that may last longer is taken as late as can be.
ProjectPlan::Stay PlanProof::StayOf(const ProjectPlan::StockUse& use, Time lastSupply) const {
    // Rounds up to a multiple of the plan's unit: with a unit of 60, 61 becomes 120.
    const auto wholeUnits = [this](Time time) { return (time + plan_.unit - 1) / plan_.unit * plan_.unit; };
    ProjectPlan::Stay stay = use;
    if (use.taking == ProjectPlan::Taking::evenly) stay.delay += ticks_.Unit();
    // Waiting beyond the last supply gains nothing, so it caps the doubt, however large. Doubt
    // 500, last supply at 130 and unit 60 give a delay of 180.
    if (use.taking == ProjectPlan::Taking::atFinish)
        stay.delay += wholeUnits(std::min(use.doubt, std::max<Time>(0, lastSupply)));
    return stay;
}

// ---- the proof

// False: stopped on the way.
bool PlanProof::Prepare() {
    constexpr int ready = 1;
    uir_unfold(model_, environment_);
    search_ = Method(meth_create_b_and_b(), model_, environment_);
    meth_set_param(search_, param_objective, &end_);
    for (const unsigned start : blocks_) meth_set_param(search_, param_variable, &start);
    // Without a ready search, search_ stays empty, and the next Run tries again.
    if (meth_init(search_) != ready) search_ = {};
    return search_ != 0;
}

// The search has more from a schedule than from its length: it looks for better ones near by.
void PlanProof::Offer(const PlanSchedule& schedule) {
    offered_ = schedule.length;
    const Table values(uir_clone_val_tbl(model_));
    std::vector<Time> starts = schedule.starts;
    // StateTwins demands ascending starts among twins, which a schedule from elsewhere needn't
    // have. Twins starting at 40 and 10 are given 10 and 40; being alike, they can trade places.
    for (const std::vector<int>& twins : twins_) {
        std::vector<Time> inOrder;
        for (const int b : twins) inOrder.push_back(starts[b]);
        std::sort(inOrder.begin(), inOrder.end());
        for (std::size_t i = 0; i < twins.size(); ++i) starts[twins[i]] = inOrder[i];
    }
    for (std::size_t b = 0; b < blocks_.size(); ++b) {
        const int start = ticks_.At(starts[b]);
        uir_addr_set_int(uir_get_value_from_tbl(model_, blocks_[b], values.get()), start, start);
    }
    meth_b_and_b_offer(search_, values.get());
}

bool PlanProof::Run(unsigned work, const PlanSchedule& best) {
    // A schedule in time may be longer than one that is late.
    const Time length = best.lateness == 0 ? best.length : ProjectPlan::never;
    // Marking the length as already offered keeps the first run from passing it on; a shorter
    // schedule is still offered later.
    if (!search_ && plan_.choices.empty()) offered_ = length; // the solver's own first schedules are better then
    if (done_ || (!search_ && !Prepare())) return done_;
    if (length < offered_) Offer(best);
    // An exclusive limit: the tick of length - 1, the longest length that still improves, remains
    // allowed.
    const int below = ticks_.At(length - 1) + 1;
    meth_set_param(search_, param_work, &work);
    meth_set_param(search_, param_below, &below);
    const int answer = meth_run(search_);
    // A run may end without a solution; starts_ then keeps the one from before.
    if (const Table solution{meth_b_and_b_get_first_solution(search_)}) {
        starts_.clear();
        for (const unsigned start : blocks_)
            starts_.push_back(
                ticks_.TimeOf(uir_addr_get_int(uir_get_value_from_tbl(model_, start, solution.get())).low));
    }
    // Finding nothing isn't enough, as the work may just have run out: the search must also have
    // shown that nothing lies below the limit.
    const bool isRefuted = answer == bound_none && meth_get_attr_int(search_, attr_inconsistent) != 0;
    done_ = answer == bound_found || isRefuted;
    // The bound never falls. A refutation lifts it to the length itself, since nothing shorter
    // exists.
    bound_ = std::max(bound_, isRefuted ? length : ticks_.TimeOf(meth_b_and_b_get_lower_bound(search_)));
    return done_;
}
