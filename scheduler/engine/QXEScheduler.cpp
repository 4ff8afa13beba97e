#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/base/TError.h"
#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/engine/QXEJobConstraints.h"
#include "scheduler/engine/SolutionSearch.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>

namespace {

// A stopped search may still complete the schedule that it has.
constexpr std::chrono::milliseconds lastMoment{60};

} // namespace

QXEScheduler::QXEScheduler(const char* name)
    : QXENamedObject(name, nullptr),
      env_(boxarith::env_create(1e-4)),
      jobClass_(new QXEJobClass("Standard job class", this)),
      resourceClass_(new QXEResourceClass("Standard resource class", this)),
      discreteClass_(new QXEDiscreteResourceClass("Standard discrete resource class", this)),
      quantityClass_(new QXEQuantityResourceClass("Standard quantity resource class", this)) {
    mainJob_ = new QXEJob(name, this, nullptr);
    mainJob_->SetStartValue(0);
}

// While it closes, the objects only free what is their own: nothing is taken out of lists that go anyway.
QXEScheduler::~QXEScheduler() {
    CloseModel();
    closing_ = true;
    for (QXEObject* object : objects_) delete object;
    boxarith::env_destroy(env_);
}

// ---- the register

unsigned QXEScheduler::Register(QXEObject* object) {
    objects_.push_back(object);
    return unsigned(objects_.size());
}

void QXEScheduler::CloseModel() {
    search_.reset();
    if (shown_) uir_free_val_tbl(std::exchange(shown_, nullptr));
    ++shownNumber_;
    objectives_.clear();
    machines_.clear();
    if (uir_) uir_destroy(std::exchange(uir_, 0));
}

void QXEScheduler::ResetModel() {
    CloseModel();
    if (std::exchange(generating_, false)) made_.end = objects_.size();
    for (std::size_t i = made_.end; i > made_.begin; --i) delete objects_[i - 1];
    if (made_.end == objects_.size()) objects_.resize(made_.begin);
    made_ = {};
    for (QXEObject* object : objects_)
        if (object) object->Reset();
}

// ---- texts

std::string QXEScheduler::Parse(const std::string& text, int ownLines) {
    return uir_parse_system(uir_, env_, text.c_str()) != 0 ? std::string() : Refusal(ownLines);
}

// "line 3, column 7: ..." counts from the user's first line.
std::string QXEScheduler::Refusal(int ownLines) const {
    const char* why = uir_get_error(uir_);
    std::string text = why ? why : "";
    int line = 0;
    if (ownLines > 0 && std::sscanf(text.c_str(), "line %d", &line) == 1)
        text.replace(0, text.find(','), "line " + std::to_string(line - ownLines));
    return text;
}

int QXEScheduler::Check(const std::string& text, int ownLines) {
    if (!uir_) {
        setLastError(dstring("Bad uir handle"), errError);
        return 1;
    }
    std::string refusal = Parse(text, ownLines);
    if (refusal.empty()) {
        if (uir_unfold(uir_, env_) == 0) return 0;
        refusal = Refusal();
    }
    setLastError(dstring(refusal.c_str()), errWarning);
    return 1;
}

std::string QXEScheduler::AddFHC(const char* text) { return uir_ && text ? Parse(text) : std::string(); }

int QXEScheduler::CheckFHC(const char* text) { return Check(text ? text : ""); }

void QXEScheduler::Print(std::ostream& stream) { uir_print(uir_, stream); }

// ---- stopping

void QXEScheduler::SetAbortProc(TQXAbortProc* abortProc) { abortProc_ = abortProc; }
bool QXEScheduler::RunAbortProc() const {
    return abortProc_ && abortProc_->isAbortRequested() && std::chrono::steady_clock::now() > patience_;
}

// ---- generation

int QXEScheduler::PreGenerate() {
    ResetModel();
    slv_init();
    uir_ = uir_create();
    if (!uir_) return 1;
    uir_set_abort(
        uir_, [](void* scheduler) { return static_cast<QXEScheduler*>(scheduler)->RunAbortProc(); }, this);
    made_ = {objects_.size(), objects_.size()};
    generating_ = true;
    for (QXEJob* job : jobs) job->PreGenerate();
    if (RunAbortProc()) return 1;
    for (QXEResource* resource : resources) resource->PreGenerate();
    return RunAbortProc() ? 1 : 0;
}

int QXEScheduler::GenerateVariables() {
    if (!uir_) return 1;
    for (QXEVariable* variable : variables)
        if (const int answer = variable->Create()) return answer;
    return 0;
}

int QXEScheduler::Generate() {
    if (const int answer = GenerateVariables()) return answer;
    const auto generate = [this](const auto& objects) {
        for (auto* object : objects) object->Generate(uir_);
        return RunAbortProc();
    };
    if (RunAbortProc() || generate(constraints) || generate(jobs) || generate(resources) || generate(pools) ||
        generate(discretes) || generate(quantities))
        return 1;
    for (QXEGoal* goal : goals)
        if (const unsigned objective = goal->Generate(uir_)) objectives_.push_back(objective);
    const Nodes nodes{uir_};
    nothing_ = nodes.whole(nodes.number(0));
    return uir_get_error(uir_) ? 1 : 0; // a statement may not fit its variables
}

int QXEScheduler::PostGenerate() {
    if (!uir_) return 1;
    const auto generate = [this](const auto& objects) {
        for (auto* object : objects) object->GenerateFHCs();
        return RunAbortProc();
    };
    const bool stopped = generate(jobs) || generate(resources) || generate(discretes) || generate(quantities);
    made_.end = objects_.size();
    generating_ = false;
    if (stopped || uir_unfold(uir_, env_) != 0) return 1;
    for (QXEVariable* variable : variables) variable->Init();
    return 0;
}

// ---- solutions

int QXEScheduler::Calculate() {
    if (!uir_ || RunAbortProc()) return 1;
    search_.reset();
    return Propagate(uir_, env_) && !RunAbortProc() ? 0 : 1;
}

void QXEScheduler::Show(uir_table* table) {
    if (shown_) uir_free_val_tbl(shown_);
    shown_ = table;
    ++shownNumber_;
}

void QXEScheduler::GetCurrentSolution() {
    if (uir_) Show(uir_clone_val_tbl(uir_));
}

bool QXEScheduler::GetBestSoFarSolution() {
    if (!search_ || !search_->HasBest()) return false;
    Show(search_->CopyOfBest());
    return true;
}

int QXEScheduler::GetChoicePoints() { return search_ ? search_->Steps() : 0; }

SolutionState QXEScheduler::SkipToNextSolution() {
    if (!uir_) return ssNotStarted;
    if (!search_) {
        if (option_ == soNarrowed && !HasDecisions()) return ssNotStarted;
        SearchTask task = MakeTask();
        if (!MinimisesLength()) {
            task.length = mainJob_->GetFinish()->GetVarHandle();
        } else if ((heuristics_ & hJobShop) || !Choices().empty()) { // the choice of resources is best left for later
            task.guide = ShopGuide::Find(*this);
            if (!task.guide) task.jobs = JobsToDispatch();
        }
        if (task.guide && !task.guide->shortest) patience_ = std::chrono::steady_clock::now() + lastMoment;
        search_ = std::make_unique<SolutionSearch>(std::move(task));
    }
    return search_->Next();
}

// Whether the first goal is the project's end, counted from 0.
bool QXEScheduler::MinimisesLength() const {
    const boxarith::int_ival start = RangeOf(uir_, mainJob_->GetStart()->GetVarHandle());
    return !objectives_.empty() && start == boxarith::int_ival{0, 0} &&
           (objectives_[0] == mainJob_->GetDuration()->GetVarHandle() ||
            objectives_[0] == mainJob_->GetFinish()->GetVarHandle());
}

std::vector<unsigned> QXEScheduler::Choices() const {
    std::vector<unsigned> choices;
    for (const QXEJob* job : jobs)
        for (const QXEPoolUsage* usage : job->GetPoolUsages())
            for (const QXEIntVariable* choice : usage->GetVariables()) choices.push_back(choice->GetVarHandle());
    return choices;
}

std::vector<Dispatcher::Job> QXEScheduler::JobsToDispatch() const {
    constexpr std::size_t most = 5000; // resources to try
    std::size_t tries = 0;
    std::vector<Dispatcher::Job> all;
    for (const QXEJob* job : jobs) {
        if (job->IsComplex() || job == mainJob_) continue;
        all.push_back({job->GetStart()->GetVarHandle(), job->GetFinish()->GetVarHandle(), {}});
        for (const QXEPoolUsage* usage : job->GetPoolUsages())
            for (const QXEIntVariable* choice : usage->GetVariables()) {
                all.back().choices.push_back(choice->GetVarHandle());
                tries += usage->GetPool()->GetResources().size();
            }
    }
    return tries <= most ? all : std::vector<Dispatcher::Job>{};
}

// Twice the time that all jobs take one after the other.
int QXEScheduler::AmpleLength() const {
    const auto range = [this](const QXEVariable* variable) { return RangeOf(uir_, variable->GetVarHandle()); };
    constexpr int known = 1'000'000'000; // beyond it a duration is open
    std::int64_t length = range(mainJob_->GetFinish()).low;
    for (const QXEJob* job : jobs) {
        const boxarith::int_ival duration = range(job->GetDuration());
        if (!job->IsComplex()) length += duration.high < known ? duration.high : duration.low;
    }
    return int(std::min<std::int64_t>(2 * length, GetIntBound()));
}

SearchTask QXEScheduler::MakeTask() {
    SearchTask task;
    task.model = uir_;
    task.environment = env_;
    task.objectives = objectives_;
    task.nothing = nothing_;
    task.ample = AmpleLength();
    task.schedule = Choices();
    std::vector<bool> listed;
    const auto mark = [&listed](unsigned handle) {
        if (handle >= listed.size()) listed.resize(handle + 1);
        const bool isNew = !listed[handle];
        listed[handle] = true;
        return isNew;
    };
    for (const unsigned choice : task.schedule) mark(choice);
    for (const QXEJob* job : jobs) {
        if (job->IsComplex()) continue;
        for (const QXEVariable* time : {job->GetStart(), job->GetDuration(), job->GetFinish()})
            if (mark(time->GetVarHandle())) task.schedule.push_back(time->GetVarHandle());
    }
    for (const QXEVariable* variable : variables) {
        const bool counts = variable->Kind() == kind_integer || variable->Kind() == kind_boolean;
        if ((!counts && variable->Kind() != kind_real) || variable->IsConstant() || !mark(variable->GetVarHandle()))
            continue;
        (counts ? task.others : task.reals).push_back(variable->GetVarHandle());
    }
    if (option_ == soNarrowed) task.decisions = [this] { return MakeOrders(); };
    return task;
}

bool QXEScheduler::IsOrderOpen(const uir_task& a, const uir_task& b) const {
    return RangeOf(uir_, a.finish).high > RangeOf(uir_, b.start).low &&
           RangeOf(uir_, b.finish).high > RangeOf(uir_, a.start).low;
}

// Whether there is anything that narrowed solutions decide, though it may have one answer only.
bool QXEScheduler::HasDecisions() const { return !objectives_.empty() || !machines_.empty() || !Choices().empty(); }

// A boolean that tells which of two tasks of a machine comes first.
unsigned QXEScheduler::MakeOrder(const uir_task& a, const uir_task& b) {
    const Nodes nodes{uir_};
    const unsigned aFirst = nodes.variable(kind_boolean);
    const auto mayBeEmpty = [this](const uir_task& task) { return RangeOf(uir_, task.duration).low <= 0; };
    if (!a.used && !b.used && (!mayBeEmpty(a) || !mayBeEmpty(b))) {
        const unsigned bFirst = uir_create_unary_op(uir_, op_not, aFirst);
        nodes.require(uir_create_precedence(uir_, a.finish, 0, b.start, aFirst));
        nodes.require(uir_create_precedence(uir_, b.finish, 0, a.start, bFirst));
        return aFirst;
    }
    const unsigned ab = nodes.apply(op_less_equal, a.finish, b.start),
                   ba = nodes.apply(op_less_equal, b.finish, a.start);
    const unsigned either = nodes.apply(op_and, ab, ba);
    unsigned apart = 0; // tasks that don't take part have one order only
    for (const unsigned used : {a.used, b.used})
        if (used) apart = nodes.join(op_or, apart, uir_create_unary_op(uir_, op_not, used));
    nodes.require(nodes.join(op_or, apart, nodes.apply(op_implies, aFirst, ab)));
    nodes.require(nodes.apply(op_or, aFirst, ba));
    // So have empty ones at the same moment.
    nodes.require(nodes.apply(op_implies, apart ? nodes.apply(op_or, apart, either) : either, aFirst));
    return aFirst;
}

// With the choices, the orders are the decisions that a narrowed solution makes. Nothing: stopped.
std::optional<std::vector<unsigned>> QXEScheduler::MakeOrders() {
    std::vector<unsigned> decisions = Choices();
    for (const std::vector<uir_task>& machine : machines_)
        for (std::size_t i = 0; i < machine.size(); ++i) {
            if (RunAbortProc()) return {};
            for (std::size_t j = i + 1; j < machine.size(); ++j)
                if (IsOrderOpen(machine[i], machine[j])) decisions.push_back(MakeOrder(machine[i], machine[j]));
        }
    uir_unfold(uir_, env_);
    return decisions;
}

IQXEScheduler& IQXEScheduler::create(const char* name) { return *new QXEScheduler(name); }
