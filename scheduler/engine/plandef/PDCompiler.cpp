/*
 * Turns a text into a list of steps, with operands ahead of their operation. The reader calls the
 * methods here as it recognises names, values, loops and statements. While steps are appended,
 * `values_` holds the types of the values that they will leave: operands are popped and checked,
 * and the type of the result is pushed. A loop or function notes its first step in `loops_`, so
 * that its jump can be filled in once its end is known. A mistake in the text is thrown as a
 * PDError and ends the translation.
 */
#include "scheduler/engine/plandef/PDCompiler.h"

#include "scheduler/engine/QXEScheduler.h"

#include <charconv>

namespace {

dstring textOf(const PDToken& token) { return dstring(token.text.data(), int(token.text.size())); }

// A bool counts as a number, so true + 1 passes; popNumbers takes it for an int.
bool isNumber(int type) { return type == ptBool || type == ptInt || type == ptReal; }

const char* typeName(int type) {
    // Looked up by type, so the order has to follow the values of ptBool to ptSet. An object has
    // no entry here; misfit deals with it beforehand.
    static const char* const names[] = {"", "bool", "int", "real", "set"};
    return names[type];
}

template <class Number>
bool readNumber(const PDToken& token, Number& number) {
    const char* end = token.text.data() + token.text.size();
    const auto [behind, error] = std::from_chars(token.text.data(), end, number);
    // The whole token has to be used up: 12x is no number, nor is one too large for the type.
    return error == std::errc{} && behind == end;
}

bool isKind(const QXEObject* object, int kind) {
    switch (kind) {
    case pdJob:
        return dynamic_cast<const QXEJob*>(object);
    case pdResource:
        return dynamic_cast<const QXEResource*>(object);
    case pdQuantityResource:
        return dynamic_cast<const QXEQuantityResource*>(object);
    case pdDiscreteResource:
        return dynamic_cast<const QXEDiscreteResource*>(object);
    case pdClass:
        return dynamic_cast<const QXEClass*>(object);
    case pdVariable:
        return dynamic_cast<const QXEVariable*>(object);
    case pdResourcePool:
        return dynamic_cast<const QXEResourcePool*>(object);
    default:
        return object != nullptr;
    }
}

} // namespace

PDProgram PDCompiler::compile() {
    read();
    // The program is moved out, so a compiler serves for one text only.
    return std::move(program_);
}

PDStep& PDCompiler::step(PDStep::Kind kind, const PDToken& token) {
    // Fill in the step before making the next one, as appending may move those already there.
    PDStep& step = program_.steps.emplace_back();
    step.kind = kind;
    step.line = token.line;
    step.name = token.text;
    return step;
}

PDCompiler::Value PDCompiler::pop() {
    // There has to be a value: whoever pops relies on the operands having been pushed before.
    const Value value = values_.back();
    values_.pop_back();
    return value;
}

// ---- names

QXEObject* PDCompiler::findObject(const PDToken& name, int kind) {
    int asked = kind; // callers may write there
    auto* found = Unwrap<QXEObject>(find_.find(textOf(name), asked));
    // Callers cast the result statically to the class of the kind they asked for, so an object of
    // another class must not get through.
    return isKind(found, kind) ? found : nullptr;
}

// Stored texts name objects by their identifiers; people know them by their names.
PDError PDCompiler::mistake(int code, const PDToken& token) {
    // The first object with a name of its own decides; if there is none, the message shows the
    // text as written.
    for (const int kind : {pdAny, pdVariable, pdResourcePool, pdClass})
        if (const auto* found = dynamic_cast<const QXENamedObject*>(findObject(token, kind)))
            if (!found->GetName().empty()) return {code, token.line, found->GetName(), {}};
    return {code, token.line, std::string(token.text), {}};
}

void PDCompiler::variable(PDToken& name) {
    auto* found = static_cast<QXEVariable*>(findObject(name, pdVariable));
    if (!found) throw mistake(pmeVariable, name);
    useVariable(*found, name);
}

void PDCompiler::useVariable(QXEVariable& variable, const PDToken& name) {
    step(PDStep::variable, name).object = &variable;
    push(int(variable.Kind()), name);
}

void PDCompiler::useSlot(const PDLocal& owner, QXEVariable& slot, const PDToken& name) {
    // Which object the local stands for isn't known until the program runs. So the step keeps the
    // slot found through the class, together with the local's place.
    PDStep& made = step(PDStep::slot, name);
    made.object = &slot;
    made.place = owner.index;
    push(int(slot.Kind()), name);
}

void PDCompiler::member(PDToken& owner, PDToken& member, const PDLocal* local) {
    int kind = pdMember;
    // A local is looked up through its class, anything else by its own name. A local without a
    // class has no members and ends in the error below.
    const PDToken* named = local ? local->className : &owner;
    auto* found = named ? Unwrap<QXEVariable>(find_.findMember(textOf(*named), textOf(member), kind)) : nullptr;
    if (!found) {
        PDError error = mistake(pmeMember, owner);
        error.extra = member.text;
        throw error;
    }
    local ? useSlot(*local, *found, member) : useVariable(*found, member);
}

void PDCompiler::objectClass(PDToken& name) {
    const auto* found = static_cast<const QXEClass*>(findObject(name, pdClass));
    if (!found) throw mistake(pmeClass, name);
    // The key is the address of the token, not its text. Locals and parameters find their class
    // again through the same token, so it must not move meanwhile.
    classes_[&name] = found;
}

void PDCompiler::argument(PDToken& name, const PDParameter& parameter) {
    if (parameter.type != ptObject) {
        // A name that exists, but as something other than a variable, is an argument of the wrong
        // type. Without this test, variable() would report it as unknown.
        const auto isObject = [&](int kind) { return findObject(name, kind) != nullptr; };
        if (parameter.isDeclared && !isObject(pdVariable) && (isObject(pdAny) || isObject(pdResourcePool)))
            throw misfit(name, parameter);
        return variable(name);
    }
    QXEObject* found = findObject(name, parameter.kind);
    // Asking for any kind doesn't settle it for pools and variables, so they are tried by their
    // own kinds.
    if (parameter.kind == pdAny)
        for (const int kind : {pdResourcePool, pdVariable})
            if (!found) found = findObject(name, kind);
    // The name is known but belongs to a job where something else is wanted, for which the
    // parameter has its own message.
    if (!found && findObject(name, pdJob)) throw mistake(parameter.jobMessage, name);
    if (!found) throw mistake(pmeArgument, name);
    if (parameter.className) {
        const auto* object = dynamic_cast<const QXEStructObject*>(found);
        checkClass(object ? object->GetClass() : nullptr, parameter, name);
    }
    step(PDStep::given, name).object = found;
    push(ptObject, name);
}

void PDCompiler::checkClass(const QXEClass* given, const PDParameter& parameter, const PDToken& name) {
    // It has to be the very same class. An object without a class gives null, which matches none,
    // as objectClass keeps only classes that were found.
    if (given != classes_.at(parameter.className)) throw misfit(name, parameter);
}

PDError PDCompiler::misfit(const PDToken& name, const PDParameter& parameter) {
    // Where an object of any class will do, there is no expected type to name in the message.
    if (parameter.type == ptObject && !parameter.className) return mistake(pmeArgument, name);
    PDError error = mistake(pmeArgumentType, name);
    error.extra = parameter.className ? classes_.at(parameter.className)->GetName() : typeName(parameter.type);
    return error;
}

// An object in place of a value means its slot of the same name.
void PDCompiler::local(const PDLocal& local, const PDToken& name) {
    if (local.type == ptObject) {
        QXEVariable* slot = classes_.at(local.className)->GetSlot(std::string(name.text).c_str());
        if (!slot) throw mistake(pmeVariable, name);
        return useSlot(local, *slot, name);
    }
    step(PDStep::local, name).place = local.index;
    push(local.type, name);
}

void PDCompiler::localArgument(const PDLocal& given, const PDParameter& parameter, const PDToken& name) {
    if (parameter.type != ptObject) {
        const bool isObject = given.type == ptObject;
        // An object can stand for a value if its class has a slot with the name of the local. If
        // not, a declared function reports the wrong type, and for others local() reports an
        // unknown variable.
        const bool hasValue = !isObject || classes_.at(given.className)->GetSlot(std::string(name.text).c_str());
        if (parameter.isDeclared && !hasValue) throw misfit(name, parameter);
        return local(given, name);
    }
    if (given.type != ptObject) throw misfit(name, parameter);
    if (parameter.className) checkClass(classes_.at(given.className), parameter, name);
    // Here the object itself is passed on, not its slot as in local().
    step(PDStep::local, name).place = given.index;
    push(ptObject, name);
}

// ---- values

void PDCompiler::literal(const PDToken& token) {
    if (token.word == PDWord::truth) {
        step(PDStep::truth, token).code = token.code;
        return push(ptBool, token);
    }
    int whole = 0;
    // A whole number too large for an int isn't refused: 3000000000 fails here and is read as a
    // real below.
    if (token.word == PDWord::integer && readNumber(token, whole)) {
        step(PDStep::whole, token).code = whole;
        return push(ptInt, token);
    }
    double real = 0;
    if (!readNumber(token, real) || real >= boxarith::first_infinite_real) refuse(pmeNumber, token);
    step(PDStep::real, token).number = real;
    push(ptReal, token);
}

void PDCompiler::interval(const PDToken& low, const PDToken& high) {
    PDStep& made = step(PDStep::interval, low);
    for (const auto& [token, number] : {std::pair{&low, &made.code}, std::pair{&high, &made.count}})
        if (!readNumber(*token, *number)) refuse(pmeNumber, *token);
    // The token of the low bound goes along, since set() knows an interval by it.
    push(ptSet, low);
}

void PDCompiler::set(int elements, const PDToken& token) {
    for (int i = 0; i < elements; ++i) {
        const Value element = pop();
        // Elements are numbers or intervals. Any other set has a token that is no integer, and so
        // is refused.
        const bool isInterval = element.type == ptSet && element.token->word == PDWord::integer;
        if (!isInterval && !isNumber(element.type)) refuse(pmeOperands, token);
    }
    step(PDStep::gather, token).count = elements;
    push(ptSet, token);
}

int PDCompiler::popNumbers(int count, const PDToken& token, bool& mayBeWhole) {
    // One real operand makes the result real. It may be whole only if each real operand may be;
    // whole operands don't matter, so an int and a doubtful real give a doubtful real.
    int type = ptInt;
    mayBeWhole = true;
    for (int i = 0; i < count; ++i) {
        const Value value = pop();
        if (!isNumber(value.type)) refuse(pmeOperands, token);
        if (value.type == ptReal) {
            type = ptReal;
            mayBeWhole = mayBeWhole && value.mayBeWhole;
        }
    }
    return type;
}

void PDCompiler::operation(int code, int operands, const PDToken& token) {
    // Looks at the operands without removing them, so it has to be called before they are dropped
    // or popped.
    const auto has = [&](int type) { // all operands
        for (int i = 1; i <= operands; ++i)
            if (values_[values_.size() - std::size_t(i)].type != type) return false;
        return true;
    };
    const auto finish = [&](PDStep::Kind kind, int type, bool mayBeWhole = false) {
        PDStep& made = step(kind, token);
        made.code = code;
        made.count = operands;
        push(type, token, mayBeWhole);
    };
    const auto drop = [&] { values_.resize(values_.size() - std::size_t(operands)); };
    const bool isLogic = code == op_and || code == op_or || code == op_implies || code == op_not;
    const bool isEquality = code == op_equal || code == op_not_equal;

    // Equality is for sets only if both sides are sets. A set compared with a number gets as far
    // as popNumbers and is refused there.
    if (token.word == PDWord::difference || (isEquality && has(ptSet))) {
        if (!has(ptSet)) refuse(pmeOperands, token);
        drop();
        return isEquality ? finish(PDStep::compareSets, ptBool) : finish(PDStep::difference, ptSet);
    }
    if (isLogic) {
        if (!has(ptBool)) refuse(pmeOperands, token);
        drop();
        return finish(PDStep::operation, ptBool);
    }
    if (code == op_in) {
        // The set was pushed last, so it is popped first, and the number after it.
        if (pop().type != ptSet || !isNumber(pop().type)) refuse(pmeOperands, token);
        return finish(PDStep::in, ptBool);
    }
    bool mayBeWhole = false;
    const int type = popNumbers(operands, token, mayBeWhole);
    // Relies on the codes of the comparisons lying next to each other, from op_equal to
    // op_greater_equal.
    if (code >= int(op_equal) && code <= int(op_greater_equal)) return finish(PDStep::operation, ptBool);
    if (type == ptReal && mayBeWhole && (code == op_divide || code == op_power)) {
        makeReal(token);
        mayBeWhole = false;
    }
    finish(PDStep::operation, type, mayBeWhole);
}

// 7 / 2 is no whole number: so the solver has to see that the operands are real.
void PDCompiler::makeReal(const PDToken& token) {
    // These steps follow those of the operands, so they add 0.0 to the last one: a / b becomes a /
    // (b + 0.0).
    step(PDStep::real, token).number = 0;
    PDStep& sum = step(PDStep::operation, token);
    sum.code = op_plus;
    sum.count = 2;
}

void PDCompiler::call(const PDFunction& function, int arguments, const PDToken& name) {
    int type = function.type, code = function.code;
    bool mayBeWhole = false;
    PDStep::Kind kind = PDStep::builtIn;
    switch (function.kind) {
    case PDFunction::extreme:
    case PDFunction::solver:
        kind = function.kind == PDFunction::extreme ? PDStep::chain : PDStep::operation;
        if (kind == PDStep::operation) code = int(uir_parse_get_intrinsic_func(std::string(name.text).c_str()));
        // These take any count of numbers, so there are no parameters to compare with.
        popNumbers(arguments, name, mayBeWhole);
        break;
    case PDFunction::declared:
        kind = PDStep::call;
        [[fallthrough]];
    default:
        // The last argument lies on top, so the parameters are gone through backwards: 2, 1, 0 for
        // three.
        for (std::size_t i = std::size_t(arguments); i-- > 0;) checkArgument(pop(), function.parameters[i]);
    }
    PDStep& made = step(kind, name);
    made.code = code;
    made.count = arguments;
    // A real result is marked as one that may be whole, so that dividing by it leads to makeReal.
    push(type, name, true);
}

void PDCompiler::checkArgument(const Value& value, const PDParameter& parameter) {
    // Nothing is converted: an int isn't taken for a real.
    if (value.type != parameter.type) throw misfit(*value.token, parameter);
}

// ---- loops

void PDCompiler::keepPlace(const PDLocal& local) {
    // A place with index 4 needs five places. Locals of functions aren't counted here.
    if (!inFunction()) program_.places = std::max(program_.places, local.index + 1);
}

void PDCompiler::beginMembers(int members, int owners, const PDLocal& variable) {
    for (int i = 0; i < owners; ++i)
        if (const Value owner = pop(); owner.type != ptObject) throw mistake(pmeArgument, *owner.token);
    // Noted before the step is made, so that it is the number of the loop's own first step.
    loops_.push_back(int(program_.steps.size()));
    PDStep& made = step(PDStep::members, *variable.className);
    made.code = members;
    made.count = owners;
    made.place = variable.index;
    keepPlace(variable);
}

void PDCompiler::beginRange(const PDToken& low, const PDToken& high, const PDLocal& variable) {
    loops_.push_back(int(program_.steps.size()));
    PDStep& made = step(PDStep::range, low);
    for (const auto& [token, number] : {std::pair{&low, &made.code}, std::pair{&high, &made.count}})
        if (!readNumber(*token, *number)) refuse(pmeNumber, *token);
    made.place = variable.index;
    keepPlace(variable);
}

void PDCompiler::endEach(int aggregate, const PDToken& token) {
    const bool isLogic = aggregate == paAll || aggregate == paExists;
    int type = ptBool;
    bool mayBeWhole = false;
    if (!isLogic)
        type = popNumbers(1, token, mayBeWhole);
    else if (pop().type != ptBool)
        refuse(pmeOperands, token);
    // The start leads to the closing step, and that one back to the start. If a loop starts at
    // step 4 and its body is 5 to 7, step 8 closes it: 4 jumps to 8 and 8 to 4.
    program_.steps[std::size_t(loops_.back())].jump = int(program_.steps.size());
    PDStep& made = step(PDStep::next, token);
    made.code = aggregate;
    made.jump = loops_.back();
    loops_.pop_back();
    push(type, token, mayBeWhole);
}

// ---- statements

void PDCompiler::declaration(const PDLocal& variable, bool initialised, const PDToken& name) {
    keepPlace(variable);
    // The steps of an initial value are already there, so it waits while the variable is declared
    // and is tied to it afterwards.
    PDStep& made = step(PDStep::declare, name);
    made.code = variable.type;
    made.place = variable.index;
    if (!initialised) return;
    const int type = pop().type;
    // A set goes only with a set; bool, int and real may be mixed.
    if ((type == ptSet) != (variable.type == ptSet)) refuse(pmeOperands, name);
    PDStep& tie = step(PDStep::tie, name);
    tie.code = variable.type;
    tie.place = variable.index;
}

void PDCompiler::statement(const PDToken& first) {
    if (pop().type != ptBool) refuse(pmeNotBoolean, first);
    step(PDStep::require, first);
}

void PDCompiler::beginFunction(const PDFunction& function, const PDLocal& result, const PDToken& name) {
    loops_.push_back(int(program_.steps.size()));
    step(PDStep::function, name);
    // The function starts with the step after the one just made, the first of its body.
    program_.functions.push_back(
        {int(program_.steps.size()), result.index, function.type, int(function.parameters.size())});
}

void PDCompiler::endFunction(const PDToken& name) {
    step(PDStep::finish, name);
    // Set after the finishing step, so that the jump leads past the whole body, unlike that of a
    // loop, which leads to its closing step.
    program_.steps[std::size_t(loops_.back())].jump = int(program_.steps.size());
    loops_.pop_back();
}
