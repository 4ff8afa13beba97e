/*
 * Keeps what was stated about a variable apart from what a solution says, and moves values between
 * the two and the solver's model. Create declares the variable and stores its handle, and Init
 * then writes the stated range through the kind's own Write, so Create has to come first. Reading
 * goes through Solved, which yields the entry in the shown solution's table, or null when the
 * stated value counts. Reset drops the handle but not the stated value, so the next generation can
 * declare the variable again from it.
 */
#include "scheduler/engine/QXEVariable.h"
#include "scheduler/base/TError.h"
#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/Values.h"

#include <algorithm>
#include <cctype>
#include <limits>

namespace {

// A double holds each int exactly, so clamping to these bounds loses nothing.
constexpr double smallest = std::numeric_limits<int>::min(), largest = std::numeric_limits<int>::max();

} // namespace

// Clamps before the cast, because casting a double beyond the int range is undefined. The cast
// cuts towards zero: 2.9 gives 2, -2.9 gives -2 and 1e12 gives 2147483647. The argument order
// matters for NaN: max(smallest, value) then returns smallest, while the swapped call would pass
// the NaN on to the cast.
int Truncated(double value) { return int(std::min(std::max(smallest, value), largest)); }

QXEVariable::QXEVariable(const char* name, QXEScheduler* scheduler)
    : QXENamedObject(name, scheduler), solverName_(GetName()) {
    if (scheduler) scheduler->variables.push_back(this);
}

// A copy takes over the name and whether a value was stated, but starts with handle 0 and not
// abandoned. It therefore has to be declared by its own Create and never shares a place in the
// model with the original.
QXEVariable::QXEVariable(const QXEVariable& other)
    : QXENamedObject(other), solverName_(other.solverName_), stated_(other.stated_) {
    if (GetScheduler()) GetScheduler()->variables.push_back(this);
}

QXEVariable::~QXEVariable() {
    if (Detaches()) RemoveLast(GetScheduler()->variables, this);
}

const char* QXEVariable::GetTypeStr() const {
    switch (Kind()) {
    case kind_boolean:
        return "bool";
    case kind_real:
        return "real";
    case kind_set:
        return "set";
    default:
        return "int";
    }
}

// SolverWord leaves an empty text empty, so a variable without a name falls back on its number: id
// 7 gives "Var7".
std::string QXEVariable::GenerateName() const {
    return solverName_.empty() ? "Var" + std::to_string(GetId()) : SolverWord(solverName_);
}

std::string SolverWord(std::string text) {
    // The cast is needed because isalnum is undefined for negative chars. The test against 127
    // also turns down letters that a locale may add, so each byte of a UTF-8 umlaut becomes its
    // own '_'.
    for (char& c : text)
        if (!std::isalnum(static_cast<unsigned char>(c)) || static_cast<unsigned char>(c) > 127) c = '_';
    return text;
}

// Returns 0 on success and 1 when the solver gave no handle. A second call does nothing until
// Reset has cleared the handle. It needs a scheduler.
int QXEVariable::Create() {
    if (handle_) return 0;
    const unsigned model = GetScheduler()->GetUir();
    const unsigned scope = uir_get_scope(model, uir_get_main_system(model));
    handle_ = uir_scope_create_var(model, scope, GenerateName().c_str(), Kind());
    return handle_ ? 0 : 1;
}

void QXEVariable::Init() {
    if (IsConstant() || !handle_) return;
    if (uir_value* place = uir_get_value(GetScheduler()->GetUir(), handle_)) Write(place);
}

// Notes which solution is shown right now, for Solved to compare. A value stated while solution 3
// is shown hides solution 3 for this variable, but solution 4 shows its own value again.
void QXEVariable::Stated() {
    stated_ = true;
    if (GetScheduler()) solution_ = GetScheduler()->ShownNumber();
}

const uir_value* QXEVariable::Solved() const {
    const QXEScheduler* scheduler = GetScheduler();
    // Constants stop here too: their handle stands for a literal, and their value is the stated
    // one.
    if (!handle_ || !scheduler || !scheduler->Shown() || IsConstant()) return nullptr;
    if (stated_ && solution_ == scheduler->ShownNumber()) return nullptr;
    return uir_get_value_from_tbl(scheduler->GetUir(), handle_, scheduler->Shown());
}

// ---- booleans

void QXEBoolVariable::SetValue(unsigned truth) {
    truth_ = truth;
    Stated();
}

void QXEBoolVariable::GetValue(unsigned& truth) {
    const uir_value* solved = Solved();
    truth = solved ? uir_addr_get_bool(solved) : truth_;
}

void QXEBoolVariable::Write(uir_value* place) const { uir_addr_set_bool(place, truth_); }

// ---- integers

void QXEIntVariable::Reset() {
    QXEVariable::Reset();
    // Bounds that the last generation found may not hold for the next model, so only the stated
    // range survives.
    found_ = QXEIntVariable::everything;
}

void QXEIntVariable::SetValue(double low, double high) {
    // Refuses only ranges that lie wholly beyond the ints; others are cut to fit, so 1.2 to 3.9 is
    // kept as 1 to 3. The margin of 1 lets in 2147483647.5, which still truncates to the largest
    // int.
    if (low < largest + 1 && high > smallest - 1) return SetValue(Truncated(low), Truncated(high));
    enum { tooSmall = 2, tooLarge };
    // An ordered range that was refused lies entirely on one side, so the sign of its upper end
    // tells which.
    setLastError("ITYPES", high > 0 ? tooLarge : tooSmall);
}

void QXEIntVariable::SetValue(int low, int high) {
    value_ = {low, high};
    Stated();
}

boxarith::int_ival QXEIntVariable::Range() {
    if (const uir_value* solved = Solved()) return uir_addr_get_int(solved);
    // Without a solution both sources count: stated 0 to 100 and found 10 to 200 give 10 to 100.
    // If they don't overlap, low ends up above high.
    return {std::max(value_.low, found_.low), std::min(value_.high, found_.high)};
}

void QXEIntVariable::GetValue(int& low, int& high) {
    const boxarith::int_ival range = Range();
    low = range.low;
    high = range.high;
}

void QXEIntVariable::GetValue(double& low, double& high) {
    const boxarith::int_ival range = Range();
    low = range.low;
    high = range.high;
}

// Can only tighten: 0 to 50 followed by 10 to 80 leaves 10 to 50.
void QXEIntVariable::Narrow(int low, int high) { found_ = {std::max(found_.low, low), std::min(found_.high, high)}; }

void QXEIntVariable::Write(uir_value* place) const {
    const int bound = GetScheduler()->GetIntBound();
    // Reads the stated and found ranges and not Range(), so a shown solution doesn't leak into the
    // next model. A variable that nobody stated gets -bound to bound.
    uir_addr_set_int(place, std::max({value_.low, found_.low, -bound}), std::min({value_.high, found_.high, bound}));
}

// ---- reals

void QXERealVariable::SetValue(double low, double high) {
    value_ = {low, high};
    Stated();
}

void QXERealVariable::GetValue(double& low, double& high) {
    const uir_value* solved = Solved();
    const boxarith::real_ival value = solved ? uir_addr_get_real(solved) : value_;
    low = value.low;
    high = value.high;
}

void QXERealVariable::GetValue(int& low, int& high) {
    double from, to;
    GetValue(from, to);
    low = Truncated(from);
    high = Truncated(to);
}

void QXERealVariable::Write(uir_value* place) const {
    const double bound = GetScheduler()->GetRealBound();
    const auto [low, high] = Meant(value_);
    uir_addr_set_real(place, {std::max(low, -bound), std::min(high, bound)});
}

// ---- sets

void QXESetVariable::SetValue(int low, int high) {
    value_ = {};
    AddValues(low, high);
}

void QXESetVariable::AddValues(int low, int high) {
    // A reversed range adds nothing but still counts as stated, so SetValue(5, 1) states the empty
    // set, which differs from a set that was never stated.
    if (low <= high) value_.add(low, high);
    Stated();
}

void QXESetVariable::GetValue(int& low, int& high) {
    const uir_value* solved = Solved();
    // The solution comes first, then the stated elements, then the model's bound for sets. Without
    // any of these, low and high stay as the caller left them. Gaps between elements don't show in
    // the result.
    const boxarith::set* elements = solved ? uir_addr_get_set(solved) : IsStated() ? &value_ : nullptr;
    if (elements) {
        low = elements->low;
        high = elements->high;
    } else if (GetScheduler()) {
        const boxarith::int_ival bound = uir_get_set_bound(GetScheduler()->GetUir());
        low = bound.low;
        high = bound.high;
    }
}

void QXESetVariable::Write(uir_value* place) const {
    // An unstated set leaves the solver's own initial value in place; writing value_ would fix it
    // to the empty set.
    if (IsStated()) uir_addr_set_set(place, &value_);
}

// ---- constants

int QXEIntConstant::Create() {
    const boxarith::int_ival value = Range();
    // A literal takes its value on creation, which is why Init passes over constants.
    if (!handle_) handle_ = uir_create_literal_int(GetScheduler()->GetUir(), value.low, value.high);
    return handle_ ? 0 : 1;
}

int QXERealConstant::Create() {
    double low, high;
    GetValue(low, high);
    if (!handle_) handle_ = uir_create_literal_real(GetScheduler()->GetUir(), {low, high});
    return handle_ ? 0 : 1;
}

// ---- factories

IQXEBoolVariable& IQXEBoolVariable::create(const char* name, IQXEScheduler* scheduler) {
    // The object comes from new and leaves as a reference, so it lives until somebody deletes it.
    // Its constructor enters it in the scheduler's list.
    return *new QXEBoolVariable(name, Unwrap<QXEScheduler>(scheduler));
}

IQXEIntVariable& IQXEIntVariable::create(const char* name, IQXEScheduler* scheduler) {
    return *new QXEIntVariable(name, Unwrap<QXEScheduler>(scheduler));
}

IQXERealVariable& IQXERealVariable::create(const char* name, IQXEScheduler* scheduler) {
    return *new QXERealVariable(name, Unwrap<QXEScheduler>(scheduler));
}

IQXEIntConstant& IQXEIntConstant::create(int value, IQXEScheduler* scheduler) {
    return *new QXEIntConstant(value, Unwrap<QXEScheduler>(scheduler));
}

IQXERealConstant& IQXERealConstant::create(double value, IQXEScheduler* scheduler) {
    return *new QXERealConstant(value, Unwrap<QXEScheduler>(scheduler));
}
