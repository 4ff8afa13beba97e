/*
 * Works through a compiled program step by step and writes a flat list of terms, with loops
 * unrolled and each call replaced by the body of its function. Operands wait on values_, whose
 * entries name a term, a set in sets_ or an object of the model; a step takes its operands from
 * there and leaves its result. Loops and calls put a frame on frames_ and steer by setting at_, so
 * nesting in the text does not use the C++ stack. standFor() has to come before run(), and run()
 * gives its result away, so one expansion serves for one run.
 */
#include "scheduler/engine/plandef/PDExpansion.h"

#include "scheduler/engine/QXEScheduler.h"
#include "scheduler/engine/plandef/PDReader.h"

#include <algorithm>
#include <unordered_map>

namespace {

// What a model of today's sizes takes a few seconds and less than two gigabytes for.
constexpr std::size_t mostTerms = 10'000'000, mostVariables = 500'000;
constexpr std::size_t deepest = 10'000; // of calls and loops within each other
// Work is counted in terms and loop turns, see count().
constexpr std::size_t workBetweenPolls = 4'096;

// endTurn() takes the aggregate as the index, so the order here has to follow the enum.
constexpr unsigned joining[] = {op_and, op_or, op_plus, op_times, op_minimum, op_maximum}; // by PDAggregate

// Cuts the runs of b out of each run of a. Both must be ascending. With a = 1..10 and b = 3..4,
// 8..12, the first hole leaves 1..2 and moves `from` to 5, the second leaves 5..7 and moves it to
// 13, behind the run.
boxarith::set difference(const boxarith::set& a, const boxarith::set& b) {
    boxarith::set left;
    for (const boxarith::int_ival& run : a.runs) {
        // 64 bits, because a hole may end at the greatest int and `from` then goes one further.
        std::int64_t from = run.low;
        for (const boxarith::int_ival& hole : b.runs) {
            if (hole.high < from) continue;
            // The holes ascend, so the later ones lie behind this run too.
            if (hole.low > run.high) break;
            if (hole.low > from) left.add(int(from), hole.low - 1);
            from = std::int64_t(hole.high) + 1;
        }
        if (from <= run.high) left.add(int(from), run.high);
    }
    return left;
}

} // namespace

// Keeps references only: program and scheduler must outlive the expansion. The locals of the
// outermost scope exist from the start, so functions get their base behind them.
PDExpansion::PDExpansion(const PDProgram& program, QXEScheduler& scheduler)
    : program_(program), scheduler_(scheduler), locals_(std::size_t(program.places)) {}

// Slots are paired by position, so the object needs at least as many as its class. push() makes
// the exchange whenever a step names a slot of the class.
void PDExpansion::standFor(const QXEStruct& owner, const QXEStruct& object) {
    for (std::size_t i = 0; i < owner.GetSlots().size(); ++i) slots_[owner.GetSlots()[i]] = object.GetSlots()[i];
}

PDStatements PDExpansion::run() {
    while (std::size_t(at_) < program_.steps.size()) {
        // at_ moves on before the step runs: jumps can simply overwrite it, call() saves it as the
        // place to return to, and refuse() and beginLoop() subtract one to get the present step.
        const PDStep& step = program_.steps[std::size_t(at_++)];
        run(step);
    }
    return std::move(made_);
}

// Reports the line of the present step, with the object's name if it has one, else the name in the
// step.
void PDExpansion::refuse(int code, const QXEObject* object) const {
    const PDStep& step = program_.steps[std::size_t(at_ - 1)];
    const auto* named = dynamic_cast<const QXENamedObject*>(object);
    throw PDError{code, step.line, named ? named->GetName() : std::string(step.name), {}};
}

// ---- values

void PDExpansion::count() {
    // Loop turns count as well as terms, so a long loop that makes no terms can still be stopped.
    if (++work_ % workBetweenPolls == 0 && scheduler_.RunAbortProc()) throw PDStopped();
    // Endless recursion ends here too: call() declares a result for each call, which leads to this
    // check with the new frame already on the stack.
    if (made_.terms.size() > mostTerms || made_.variables.size() > mostVariables || frames_.size() > deepest)
        refuse(pmeTooLarge);
}

// Gives the place of the new term. Operands are made first, so an operation refers to smaller
// places than its own.
int PDExpansion::term(PDTerm term) {
    count();
    made_.terms.push_back(term);
    return int(made_.terms.size()) - 1;
}

// The term refers to the variable by its place in made_.variables.
int PDExpansion::declared(PDVariable variable) {
    made_.variables.push_back(std::move(variable));
    return term(PDTerm(PDTerm::declared, int(made_.variables.size()) - 1));
}

// The value holds a place in sets_, not a term; isSet tells the two apart.
void PDExpansion::pushSet(Set set) {
    sets_.push_back(std::move(set));
    values_.push_back({int(sets_.size()) - 1, nullptr, true});
}

// Each set on the stack is one of its own, so that long formulas grow in place.
PDExpansion::Set PDExpansion::popSet() { return std::move(sets_[std::size_t(pop().term)]); }

PDExpansion::Value PDExpansion::pop() {
    const Value value = values_.back();
    values_.pop_back();
    return value;
}

PDExpansion::Value& PDExpansion::local(int place) {
    // Places below `outer` are shared with the outermost scope, the others count from the base of
    // the present call. With outer 3 and base 10, place 2 stays 2 and place 5 becomes 12.
    const int index = place < scope_.outer ? place : scope_.base + place - scope_.outer;
    // A call brings only its result and arguments; loop variables and declared ones get their room
    // here. The growth may move all locals, so don't keep a reference across another call of
    // local().
    if (std::size_t(index) >= locals_.size()) locals_.resize(std::size_t(index) + 1);
    return locals_[std::size_t(index)];
}

void PDExpansion::run(const PDStep& step) {
    switch (step.kind) {
    case PDStep::interval:
        return pushSet(Set::of(step.code, step.count));
    case PDStep::gather:
        return gather(step.count);
    case PDStep::difference:
        return except();
    case PDStep::builtIn:
        return push(builtIn(step));
    case PDStep::call:
        return call(step);
    case PDStep::members:
    case PDStep::range:
        return beginLoop(step);
    case PDStep::next:
        return endTurn(step);
    case PDStep::declare:
        local(step.place) = declare(step.name, step.code);
        return;
    // The value may be a set, hence variableOf() on both sides: the solver needs one term for
    // each.
    case PDStep::tie: {
        const int value = variableOf(pop()), variable = variableOf(local(step.place));
        return made_.required.push_back(apply(op_tie, variable, value));
    }
    case PDStep::require:
        return made_.required.push_back(pop().term);
    // Reached from above, the body of a function is jumped over. Only call() enters it.
    case PDStep::function:
        at_ = step.jump;
        return;
    case PDStep::finish:
        return finish();
    case PDStep::operation:
    case PDStep::chain:
    case PDStep::in:
    case PDStep::compareSets:
        return push(result(step));
    default:
        return pushOperand(step);
    }
}

void PDExpansion::pushOperand(const PDStep& step) {
    switch (step.kind) {
    case PDStep::whole:
        return push(whole(step.code));
    case PDStep::real: {
        PDTerm number(PDTerm::real);
        number.number = step.number;
        return push(term(number));
    }
    // Each run of the step makes a new nameless variable, so two unknown truths are independent of
    // each other.
    case PDStep::truth: // 2: nobody knows
        return push(step.code == 2 ? declared({"", ptBool, nullptr}) : truth(step.code == 1));
    case PDStep::variable:
        return push(static_cast<QXEVariable*>(step.object));
    // A set is copied to a place of its own, because popSet() moves it out and the local may be
    // read again. Terms don't change and can be shared.
    case PDStep::local: {
        const Value value = local(step.place);
        return value.isSet ? pushSet(Set(sets_[std::size_t(value.term)])) : values_.push_back(value);
    }
    case PDStep::slot:
        return useSlot(step);
    default: // an object that is given
        return values_.push_back({-1, step.object, false});
    }
}

// Of an operation; its operands leave the stack.
int PDExpansion::result(const PDStep& step) {
    const unsigned code = unsigned(step.code);
    if (step.kind == PDStep::in) {
        const Set set = popSet();
        return isIn(pop().term, set);
    }
    if (step.kind == PDStep::compareSets) {
        // The right operand was pushed last and comes off first; the same goes for all operations
        // here.
        const int b = variableOf(pop()), a = variableOf(pop());
        return apply(code, a, b);
    }
    if (step.kind == PDStep::operation) {
        const int b = step.count > 1 ? pop().term : -1, a = pop().term;
        return apply(code, a, b);
    }
    // Joins from left to right: a, b, c become (a b) c with two operations, and a single value
    // stays as it is. The count must be at least 1, else the result would be -1, which is no term.
    const std::size_t first = values_.size() - std::size_t(step.count);
    int chain = -1;
    for (std::size_t i = first; i < values_.size(); ++i) chain = join(code, chain, values_[i].term);
    values_.resize(first);
    return chain;
}

PDExpansion::Value PDExpansion::declare(std::string_view name, int type) {
    const int term = declared({std::string(name), type, nullptr});
    if (type != ptSet) return {term, nullptr, false};
    // Values of type set point into sets_, so the variable is wrapped as a formula with one part.
    sets_.push_back(Set::of(term));
    return {int(sets_.size()) - 1, nullptr, true};
}

void PDExpansion::push(QXEVariable* variable) {
    // Outside the text of a class slots_ is empty and the variable stays itself.
    if (const auto slot = slots_.find(variable); slot != slots_.end()) variable = slot->second;
    PDTerm made(PDTerm::variable);
    made.variableObject = variable;
    const int place = term(made);
    variable->Kind() == kind_set ? pushSet(Set::of(place)) : push(place);
}

// ---- objects of other classes than a loop or parameter names

void PDExpansion::useSlot(const PDStep& step) {
    // The step names a slot of some class, but the object in the local may be of another one. The
    // slot is looked up by name and must have the same kind; if there is none, the object's turn
    // is dropped instead of an error being raised.
    QXEObject* object = local(step.place).object;
    const auto* named = static_cast<const QXEVariable*>(step.object);
    const auto* owner = dynamic_cast<const QXEStruct*>(object);
    QXEVariable* slot = owner ? owner->GetSlot(named->GetName().c_str()) : nullptr;
    if (slot && slot->Kind() == named->Kind()) return push(slot);
    passOver(object);
}

// The turn of the loop that brought the object ends here, and leaves nothing behind.
void PDExpansion::passOver(const QXEObject* object) {
    // Looks outwards from the innermost frame for the loop whose present member is this object.
    // Calls and inner loops on the way belong to that turn and are given up with it.
    while (!frames_.empty()) {
        Frame& loop = frames_.back();
        if (loop.isLoop && !loop.members.empty() && loop.members[std::size_t(loop.at)].object == object) {
            // Only ever shrinks; the second argument is there because PDTerm has no default
            // constructor. The loop's total and the conditions of its members were made before the
            // mark, so they survive.
            made_.terms.resize(loop.mark.terms, PDTerm(PDTerm::whole));
            made_.required.resize(loop.mark.required);
            made_.variables.resize(loop.mark.variables);
            sets_.resize(loop.mark.sets);
            values_.resize(loop.mark.values);
            locals_.resize(loop.mark.locals);
            // The turn may have been left from within a call, whose scope is gone now.
            scope_ = loop.scope;
            return nextTurn();
        }
        frames_.pop_back();
    }
    // The object came from no loop, for example because the text names it directly, so there is no
    // turn to drop.
    refuse(pmeMember, object);
}

// ---- sets

PDExpansion::Set PDExpansion::Set::of(int low, int high) {
    // With low above high the set is known and empty; gather() starts from of(1, 0) for that
    // reason.
    Set set{{{Part::known}}};
    if (low <= high) set.parts[0].elements.add(low, high);
    return set;
}

// Numbers and intervals. What is not known yet stays an element to compare with.
void PDExpansion::gather(int count) {
    const std::size_t first = values_.size() - std::size_t(count);
    Set set = Set::of(1, 0);
    for (std::size_t i = first; i < values_.size(); ++i) {
        const Value value = values_[i];
        if (value.isSet) {
            for (const boxarith::int_ival& run : sets_[std::size_t(value.term)].parts[0].elements.runs)
                set.parts[0].elements.add(run.low, run.high);
            continue;
        }
        const PDTerm& element = made_.terms[std::size_t(value.term)];
        auto* variable =
            element.kind == PDTerm::variable ? dynamic_cast<QXEIntVariable*>(element.variableObject) : nullptr;
        // An integer variable whose range is a single value counts as that number: 7..7 adds 7 to
        // the known part. For other terms the range 0..1 makes the test fail, so that their kind
        // decides.
        if (const boxarith::int_ival range = variable ? variable->Range() : boxarith::int_ival{0, 1};
            range.low == range.high)
            set.parts[0].elements.add(range.low, range.high);
        else if (element.kind == PDTerm::whole)
            set.parts[0].elements.add(element.a, element.a);
        else {
            // The operator stands behind its operand: {3, x} becomes known {3}, element x, either.
            set.parts.push_back({Set::Part::element, value.term});
            set.parts.push_back({Set::Part::either});
        }
    }
    values_.resize(first);
    pushSet(std::move(set));
}

void PDExpansion::except() {
    Set b = popSet(), a = popSet();
    // Two known sets are subtracted at once, which keeps the result a single known part that
    // variableOf() accepts. Otherwise the parts of b and an `except` go behind those of a.
    if (a.isKnown() && b.isKnown())
        a.parts[0].elements = difference(a.parts[0].elements, b.parts[0].elements);
    else {
        std::move(b.parts.begin(), b.parts.end(), std::back_inserter(a.parts));
        a.parts.push_back({Set::Part::except});
    }
    pushSet(std::move(a));
}

// Evaluates the formula with a stack of truths: sets push one, operators join the upper two. For n
// in {3, x} without the set variable s this gives n = 3, n = x, their `or`, n in s, its `not`, and
// the `and` of both.
int PDExpansion::isIn(int number, const Set& set) {
    std::vector<int> truths;
    const auto combine = [&](unsigned code, bool negate) {
        const int b = negate ? apply(op_not, truths.back()) : truths.back();
        truths.pop_back();
        truths.back() = apply(code, truths.back(), b);
    };
    for (const Set::Part& part : set.parts) {
        const auto& runs = part.elements.runs;
        switch (part.kind) {
        // Takes the simplest form the runs allow: no run is false, several need a listed set, a
        // single number is an equality, and 3..8 becomes n >= 3 and n <= 8.
        case Set::Part::known:
            if (runs.empty())
                truths.push_back(truth(false));
            else if (runs.size() > 1)
                truths.push_back(apply(op_in, number, known(part.elements)));
            else if (runs[0].low == runs[0].high)
                truths.push_back(apply(op_equal, number, whole(runs[0].low)));
            else {
                const int above = apply(op_greater_equal, number, whole(runs[0].low));
                truths.push_back(apply(op_and, above, apply(op_less_equal, number, whole(runs[0].high))));
            }
            break;
        case Set::Part::variable:
            truths.push_back(apply(op_in, number, part.term));
            break;
        case Set::Part::element:
            truths.push_back(apply(op_equal, number, part.term));
            break;
        case Set::Part::either:
            combine(op_or, false);
            break;
        case Set::Part::except:
            combine(op_and, true);
            break;
        }
    }
    // Each operator takes away one truth, so exactly one is left.
    return truths[0];
}

// The solver gets a known set as a nameless variable with fixed elements. Each use makes another
// one, which counts towards mostVariables.
int PDExpansion::known(const boxarith::set& elements) {
    return declared({"", ptSet, std::make_shared<const boxarith::set>(elements)});
}

// The term that stands for a value where the solver compares it.
int PDExpansion::variableOf(const Value& value) {
    if (!value.isSet) return value.term;
    const Set& set = sets_[std::size_t(value.term)];
    if (set.isKnown()) return known(set.parts[0].elements);
    if (set.parts.size() > 1) refuse(pmeOperands); // the solver compares known sets only
    // A single part that isn't known must be a set variable, since gather() puts a known part
    // before its elements.
    return set.parts[0].term;
}

// ---- calls

void PDExpansion::call(const PDStep& step) {
    const PDProgram::Function& function = program_.functions[std::size_t(step.code)];
    // The arguments are the top `count` values, in the order of the parameters.
    const std::size_t base = locals_.size(), count = std::size_t(step.count);
    frames_.push_back({at_, scope_, false});
    // The result takes the first place of the new scope and the arguments follow. With outer 4 and
    // base 9, place 4 is the result at 9 and place 5 the first argument at 10.
    locals_.push_back(declare(step.name, function.type));
    locals_.insert(locals_.end(), values_.end() - std::ptrdiff_t(count), values_.end());
    values_.resize(values_.size() - count);
    scope_ = {function.outer, int(base)};
    at_ = function.begin;
}

void PDExpansion::finish() {
    // The result has to be read first, while the scope still is that of the function.
    values_.push_back(local(scope_.outer));
    locals_.resize(std::size_t(scope_.base));
    scope_ = frames_.back().scope;
    at_ = frames_.back().step;
    frames_.pop_back();
}

template <class Object>
const Object& PDExpansion::object(const Value& value) const {
    // Numbers and sets carry no object, so they are refused here just like objects of the wrong
    // class.
    const auto* found = dynamic_cast<const Object*>(value.object);
    if (!found) refuse(pmeArgument, value.object);
    return *found;
}

int PDExpansion::builtIn(const PDStep& step) {
    const Value third = step.count > 2 ? pop() : Value{}, second = pop(), first = pop();
    switch (step.code) {
    case pbNumRequired: {
        const auto& job = object<QXEJob>(first);
        const auto& pool = object<QXEResourcePool>(second);
        int units = 0;
        // A job may use the same pool several times; the units add up, and without any usage the
        // answer is 0.
        for (const QXEPoolUsage* usage : job.GetPoolUsages())
            if (usage->GetPool() == &pool) units += int(usage->GetUnits());
        return whole(units);
    }
    case pbDemand:
        return demand(object<QXEJob>(first), object<QXEDiscreteResource>(second));
    case pbConsumption:
    case pbConsumptionPerTime: {
        const auto kind = step.code == pbConsumption ? PDTerm::consumption : PDTerm::consumptionPerTime;
        // Only the numbers of job and stock are kept, because usages that come later must count
        // too.
        const int job = int(object<QXEJob>(first).GetId()), stock = int(object<QXEQuantityResource>(second).GetId());
        return term(PDTerm(kind, job, stock));
    }
    case pbEq:
        return truth(first.object == second.object);
    case pbHasResource:
        // Indices in a pool start at 1; 0 means that it doesn't have the resource.
        return truth(object<QXEResourcePool>(first).IndexOfResource(&object<QXEResource>(second)) > 0);
    case pbIsSubjob: {
        const std::vector<QXEJob*>& subjobs = object<QXEJob>(first).GetSubjobs();
        // Relies on the subjobs being sorted by QXEOrder.
        return truth(std::binary_search(subjobs.begin(), subjobs.end(), &object<QXEJob>(second), QXEOrder{}));
    }
    case pbIsChosen:
        return isChosen(object<QXEJob>(first), object<QXEResource>(second), &object<QXEResourcePool>(third));
    // True if each usage of this pool by the job stays idle, and also if there is no such usage.
    case pbVoidAssignment: {
        int idle = -1;
        for (QXEPoolUsage* usage : object<QXEJob>(first).GetPoolUsages()) {
            if (usage->GetPool() != &object<QXEResourcePool>(second)) continue;
            idle = join(op_and, idle, term(PDTerm(PDTerm::idle, int(usage->GetId()))));
        }
        return idle < 0 ? truth(true) : idle;
    }
    default: // IsAssigned
        const auto& job = object<QXEJob>(first);
        const auto& resource = object<QXEResource>(second);
        // A resource that the job uses directly needs no decision by the solver. Otherwise any of
        // the job's pools may supply it.
        return job.Uses(&resource) ? truth(true) : isChosen(job, resource, nullptr);
    }
}

int PDExpansion::demand(const QXEJob& job, const QXEDiscreteResource& resource) {
    // The amounts are variables, so the sum is a chain of terms; a job that doesn't use the
    // resource demands 0.
    int sum = -1;
    for (const QXEDiscreteResourceUsage* usage : resource.GetUsages()) {
        if (usage->GetJob() != &job) continue;
        PDTerm amount(PDTerm::variable);
        amount.variableObject = usage->GetAmount();
        sum = join(op_plus, sum, term(amount));
    }
    return sum < 0 ? whole(0) : sum;
}

// From that pool; null: from any.
int PDExpansion::isChosen(const QXEJob& job, const QXEResource& resource, const QXEResourcePool* pool) {
    int any = -1;
    for (QXEPoolUsage* usage : job.GetPoolUsages()) {
        // Usages that can't supply the resource make no term. If none is left, the answer is
        // plainly false.
        if (usage->GetPool()->IndexOfResource(&resource) == 0 || (pool && usage->GetPool() != pool)) continue;
        any = join(op_or, any, term(PDTerm(PDTerm::chosen, int(usage->GetId()), int(resource.GetId()))));
    }
    return any < 0 ? truth(false) : any;
}

// ---- loops

void PDExpansion::beginLoop(const PDStep& step) {
    // at_ is already one further; nextTurn() needs the step of the loop itself for its jump and
    // place.
    Frame loop{at_ - 1, scope_, true};
    if (step.kind == PDStep::members) {
        loop.members = members(step);
        loop.last = std::int64_t(loop.members.size()) - 1;
        loop.at = -1;
    } else {
        // Starts one before the first number, because nextTurn() counts up first. In 64 bits
        // neither this nor the step behind the last number overflows. For 1..3 `at` goes from 0 to
        // 4, with three turns; 5..4 has none.
        loop.at = std::int64_t(step.code) - 1;
        loop.last = step.count;
    }
    frames_.push_back(std::move(loop));
    nextTurn();
}

// Everything that belongs to one of the owners, once.
std::vector<PDExpansion::Member> PDExpansion::members(const PDStep& step) {
    std::vector<Member> members;
    std::unordered_map<const QXEObject*, std::size_t> places;
    const auto add = [&](QXEObject* object, int condition = -1) {
        // Members keep the order in which they first appear.
        const auto [place, isNew] = places.emplace(object, members.size());
        if (isNew) return members.push_back({object, condition});
        int& old = members[place->second].condition;
        // An object that is a member without condition stays so, whatever else is found. Two
        // conditions become their `or`: a resource in two pools is a member if either usage
        // chooses it.
        old = old < 0 || condition < 0 ? -1 : apply(op_or, old, condition);
    };
    const std::size_t first = values_.size() - std::size_t(step.count);
    for (std::size_t i = first; i < values_.size(); ++i) {
        const Value& owner = values_[i];
        switch (step.code) {
        case pmSubjobs:
            for (QXEJob* job : object<QXEJob>(owner).GetSubjobs()) add(job);
            break;
        case pmResources:
            for (QXEResource* resource : object<QXEResourcePool>(owner).GetResources()) add(resource);
            break;
        case pmAssignedResources:
            // Resources used directly are certain members; those of a pool are members only if the
            // solver chooses them from it.
            for (const auto& usage : object<QXEJob>(owner).GetResourceUsages()) add(usage->resource);
            for (const QXEPoolUsage* usage : object<QXEJob>(owner).GetPoolUsages())
                for (QXEResource* resource : usage->GetPool()->GetResources())
                    add(resource, isChosen(object<QXEJob>(owner), *resource, usage->GetPool()));
            break;
        default:
            if (dynamic_cast<const QXEJob*>(owner.object)) refuse(pmeJobConsumes, owner.object);
            for (const QXEQuantityResourceUsage* usage : object<QXEResource>(owner).GetQuantityUsages())
                add(usage->GetResource());
        }
    }
    values_.resize(first);
    return members;
}

void PDExpansion::nextTurn() {
    count();
    Frame& loop = frames_.back();
    const PDStep& begin = program_.steps[std::size_t(loop.step)];
    if (++loop.at > loop.last) {
        const PDStep& end = program_.steps[std::size_t(begin.jump)];
        // Copied, because the frame goes before the total is pushed.
        const int total = loop.total;
        frames_.pop_back();
        at_ = begin.jump + 1;
        // No total means that there was no turn, or that all were passed over.
        return push(total < 0 ? nothing(end.code) : total);
    }
    at_ = loop.step + 1;
    if (begin.kind == PDStep::range) {
        // No mark is needed: passOver() looks only for loops with members.
        local(begin.place) = {whole(int(loop.at)), nullptr, false};
        return;
    }
    local(begin.place) = {-1, loop.members[std::size_t(loop.at)].object, false};
    // Taken after the local is set, so that its place is among those kept.
    loop.mark = {made_.terms.size(), made_.required.size(), made_.variables.size(),
                 sets_.size(),       values_.size(),        locals_.size()};
}

void PDExpansion::endTurn(const PDStep& step) {
    // The body leaves exactly one value for its turn.
    int value = pop().term;
    Frame& loop = frames_.back();
    if (!loop.members.empty())
        if (const int condition = loop.members[std::size_t(loop.at)].condition; condition >= 0)
            value = ifMember(step.code, condition, value);
    // The first value becomes the total itself, without an operation.
    loop.total = join(joining[step.code], loop.total, value);
    nextTurn();
}

// What the aggregate of no values is: it changes nothing when it joins others.
int PDExpansion::nothing(int aggregate) {
    // True for `all`, false for `exists`, 0 for a sum, 1 for a product. A minimum starts at the
    // greatest bound of the scheduler and a maximum at its negative, so any value within the
    // bounds replaces it.
    switch (aggregate) {
    case paAll:
    case paExists:
        return truth(aggregate == paAll);
    case paSum:
    case paProduct:
        return whole(aggregate == paProduct);
    default:
        return whole(aggregate == paMinimum ? scheduler_.GetIntBound() : -scheduler_.GetIntBound());
    }
}

// The value where the condition holds, else nothing.
int PDExpansion::ifMember(int aggregate, int condition, int value) {
    // An implication, since a member that isn't one must not make `all` false.
    if (aggregate == paAll) return apply(op_implies, condition, value);
    if (aggregate == paExists) return apply(op_and, condition, value);
    if (aggregate == paSum) return apply(op_times, condition, value);
    // Product, minimum and maximum can't use 0 for an absent member, so the value is measured from
    // the neutral one. For a product with value 5, 1 + c * (5 - 1) is 5 if the condition c is 1,
    // and 1 if it is 0.
    const int none = nothing(aggregate);
    return apply(op_plus, none, apply(op_times, condition, apply(op_minus, value, none)));
}
