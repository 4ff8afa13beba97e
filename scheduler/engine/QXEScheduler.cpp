/*
 * Takes a calculation from its registered objects to its solutions. PreGenerate discards the old
 * model and lets jobs and resources prepare, Generate creates the solver's variables and then the
 * statements about them, and PostGenerate adds the free-hand calls and unfolds the model. After
 * that SkipToNextSolution can search. The calls must come in this order: two flags record how far
 * the generation got, and a change to the objects takes the permission to search back. A solution
 * is shown through one table of values, which is replaced as a whole.
 */
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/base/TError.h"
#include "scheduler/base/TQXAbortProc.h"
#include "scheduler/engine/ResourceUses.h"
#include "scheduler/engine/SolutionSearch.h"
#include "scheduler/engine/nodes.h"

#include <algorithm>
#include <cstdio>

// The scheduler passes itself to objects while it is still being built. The lists and flags that
// registration touches are declared before the pointers to these objects, so they exist by then;
// keep that order. The base gets no scheduler, as the scheduler isn't an object of its own
// register.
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
    // The search and the model go while the objects and the environment that they work with still
    // exist.
    CloseModel();
    closing_ = true;
    for (QXEObject* object : objects_) delete object;
    boxarith::env_destroy(env_);
}

// ---- the register

unsigned QXEScheduler::Register(QXEObject* object) {
    objects_.push_back(object);
    NoteChange();
    // The number is the place plus 1, so the first object gets 1 and 0 can't belong to an object.
    return unsigned(objects_.size());
}

// Can run repeatedly, since handles are set to 0 or null as they are freed. The search goes before
// the model that it works on and before orders_, to which it may hold a pointer.
void QXEScheduler::CloseModel() {
    isGenerated_ = false;
    search_.reset();
    if (shown_) uir_free_val_tbl(std::exchange(shown_, nullptr));
    // The number moves even if no table was shown, so a value remembered under the old number is
    // recognised as stale.
    ++shownNumber_;
    objectives_.clear();
    orders_.Clear();
    if (uir_) uir_destroy(std::exchange(uir_, 0));
}

void QXEScheduler::ResetModel() {
    CloseModel();
    // Closes a generation that was broken off, so that made_ also covers the objects of an
    // unfinished one.
    EndGeneration();
    // Backwards, so that later objects go before the earlier ones that they may refer to.
    for (std::size_t i = made_.end; i > made_.begin; --i) delete objects_[i - 1];
    // Numbers of the caller's objects must not move. If places 10 to 13 were made and nothing
    // followed, the list shrinks to 10. If the caller has added one at place 14, it keeps its
    // number 15 and the gap stays.
    if (made_.end == objects_.size()) objects_.resize(made_.begin);
    made_ = {};
    for (QXEObject* object : objects_)
        if (object) object->Reset();
}

// Whatever is created from now on belongs to the caller.
int QXEScheduler::EndGeneration(int answer) {
    // The end is recorded once; later calls leave it as it is and just pass the answer through.
    if (std::exchange(generating_, false)) made_.end = objects_.size();
    return answer;
}

// The search before it goes: it looks into the model as it was unfolded last.
bool QXEScheduler::Unfold() {
    search_.reset();
    return uir_unfold(uir_, env_) == 0;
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
        // A text that can be read may still fail when the model is unfolded, so both steps must
        // succeed. This ends a search that is under way.
        if (Unfold()) return 0;
        refusal = Refusal();
    }
    setLastError(dstring(refusal.c_str()), errWarning);
    return 1;
}

std::string QXEScheduler::TryFHC(const char* text, IQXEStruct* owner, const char* name) {
    if (owner) return Unwrap<QXEStruct>(owner)->TryFHC(name, text);
    return uir_ && text ? Parse(text) : std::string();
}

int QXEScheduler::CheckFHC(const char* text) { return Check(text ? text : ""); }

void QXEScheduler::Print(std::ostream& stream) { uir_print(uir_, stream); }

// ---- stopping

void QXEScheduler::SetAbortProc(TQXAbortProc* abortProc) { abortProc_ = abortProc; }
bool QXEScheduler::RunAbortProc() const {
    // A request during the patience is put off: it counts if it still stands when the time is
    // over.
    const bool stops = abortProc_ && abortProc_->isAbortRequested() && std::chrono::steady_clock::now() > patience_;
    // Kept until a search asks for it, so a stop noticed deep inside the solver isn't lost.
    wasStopped_ = wasStopped_ || stops;
    return stops;
}

// ---- generation

int QXEScheduler::PreGenerate() {
    ResetModel();
    slv_init();
    uir_ = uir_create();
    if (!uir_) return 1;
    uir_set_abort(
        uir_, [](void* scheduler) { return static_cast<QXEScheduler*>(scheduler)->RunAbortProc(); }, this);
    // Set after the reset and before the first PreGenerate of a job, so that the objects of this
    // generation, and not the caller's, go with the next reset.
    made_ = {objects_.size(), objects_.size()};
    generating_ = true;
    for (QXEJob* job : jobs) job->PreGenerate();
    if (RunAbortProc()) return EndGeneration(1);
    for (QXEResource* resource : resources) resource->PreGenerate();
    return RunAbortProc() ? EndGeneration(1) : 0;
}

int QXEScheduler::GenerateVariables() {
    if (!uir_) return 1;
    for (QXEVariable* variable : variables)
        if (const int answer = variable->Create()) return answer;
    return 0;
}

int QXEScheduler::Generate() {
    if (!generating_) return 1; // what PreGenerate made is no longer what there is
    // The statements below refer to variables by their handles, so the variables come first.
    if (const int answer = GenerateVariables()) return EndGeneration(answer);
    const auto generate = [this](const auto& objects) {
        for (auto* object : objects) object->Generate(uir_);
        return RunAbortProc();
    };
    // The question whether to stop comes after each group, and the first yes skips the remaining
    // ones.
    if (RunAbortProc() || generate(constraints) || generate(jobs) || generate(resources) || generate(pools) ||
        generate(discretes) || generate(quantities))
        return EndGeneration(1);
    GenerateResourceUses(*this, uir_);
    for (QXEGoal* goal : goals)
        if (const unsigned objective = goal->Generate(uir_)) objectives_.push_back(objective);
    const Nodes nodes{uir_};
    nothing_ = nodes.whole(nodes.number(0));
    return uir_get_error(uir_) ? EndGeneration(1) : 0; // a statement may not fit its variables
}

int QXEScheduler::PostGenerate() {
    // A finished generation may be completed again, but one that broke off must start anew with
    // PreGenerate.
    if (!generating_ && !isGenerated_) return 1;
    const auto generate = [this](const auto& objects) {
        for (auto* object : objects) object->GenerateFHCs();
        return RunAbortProc();
    };
    const bool stopped = generate(jobs) || generate(resources) || generate(discretes) || generate(quantities);
    EndGeneration();
    if (stopped || !Unfold()) return 1;
    for (QXEVariable* variable : variables) variable->Init();
    // Comes last, because objects registered along the way take the flag back.
    isGenerated_ = true;
    return 0;
}

// ---- solutions

int QXEScheduler::Calculate() {
    if (!uir_ || RunAbortProc()) return 1;
    // The search doesn't survive, since propagation works on the same model.
    search_.reset();
    return Propagate(uir_, env_) && !RunAbortProc() ? 0 : 1;
}

// Takes over the table and frees the one before. The new number tells readers that values they
// remember are out of date.
void QXEScheduler::Show(uir_table* table) {
    if (shown_) uir_free_val_tbl(shown_);
    shown_ = table;
    ++shownNumber_;
}

void QXEScheduler::GetCurrentSolution() {
    if (uir_) Show(uir_clone_val_tbl(uir_));
}

bool QXEScheduler::HasBestSoFarSolution() const { return search_ && search_->HasBest(); }

bool QXEScheduler::GetBestSoFarSolution() {
    if (!HasBestSoFarSolution()) return false;
    // A copy, so that the search keeps its own best solution when the shown table is freed.
    Show(search_->CopyOfBest());
    return true;
}

int QXEScheduler::GetChoicePoints() { return search_ ? search_->Steps() : 0; }

SolutionState QXEScheduler::SkipToNextSolution() {
    // After a change to the objects an existing search is refused here too, not just a new one.
    if (!isGenerated_) return ssNotStarted;
    if (!search_) search_ = MakeSearch();
    return search_ ? search_->Next() : ssNotStarted;
}

// Null: narrowed solutions are asked for, and there is nothing that they decide. (It may have one answer only.)
std::unique_ptr<SolutionSearch> QXEScheduler::MakeSearch() {
    SearchTask task(*this, objectives_);
    task.nothing = nothing_;
    task.stops = [this] { return RunAbortProc(); };
    // Reading the flag clears it, so one stop is reported once.
    task.wasStopped = [this] { return std::exchange(wasStopped_, false); };
    task.holdStops = [this](std::chrono::milliseconds time) { patience_ = std::chrono::steady_clock::now() + time; };
    if (option_ == soNarrowed) {
        if (objectives_.empty() && orders_.IsEmpty() && task.choices.empty()) return nullptr;
        // The search gets a pointer to the scheduler's own orders, which is why CloseModel drops
        // the search before it clears them.
        task.orders = &orders_;
    }
    return std::make_unique<SolutionSearch>(std::move(task));
}

IQXEScheduler& IQXEScheduler::create(const char* name) { return *new QXEScheduler(name); }
