/*
 * Reads a text by operator precedence and reports what it finds through virtual methods, operands
 * before their operator. at_ moves over a token list that is complete from the start, and a token
 * taken gets its layout at the same time. expression() alternates between operand(), which reads
 * up to one operand, and goesOn(), which finishes waiting operators and closes brackets on open_.
 * locals_ and functions_ hold the names in sight. Mistakes of grammar throw a PDError, but
 * refuse() may return, so whoever calls it must leave a state in which reading can go on.
 */
#include "scheduler/engine/plandef/PDReader.h"

#include "interval/solver/solver.h"
#include "scheduler/engine/PDParse.h"

#include <algorithm>

namespace {

constexpr std::size_t deepest = 10'000;

const PDParameter anyObject{ptObject, pdAny, nullptr}, job{ptObject, pdJob, nullptr},
    resource{ptObject, pdResource, nullptr}, discrete{ptObject, pdDiscreteResource, nullptr},
    stock{ptObject, pdQuantityResource, nullptr}, pool{ptObject, pdResourcePool, nullptr},
    number{ptUnknown, pdVariable, nullptr};

const PDFunction builtIns[] = {
    {PDFunction::builtIn, pbNumRequired, "NumRequired", ptInt, {job, pool}},
    {PDFunction::builtIn, pbDemand, "Demand", ptInt, {job, discrete}},
    {PDFunction::builtIn, pbConsumption, "Consumption", ptReal, {job, stock}},
    {PDFunction::builtIn, pbConsumptionPerTime, "ConsumptionPerTime", ptReal, {job, stock}},
    {PDFunction::builtIn, pbEq, "Eq", ptBool, {anyObject, anyObject}},
    {PDFunction::builtIn, pbHasResource, "HasResource", ptBool, {pool, resource}},
    {PDFunction::builtIn, pbIsSubjob, "IsSubjob", ptBool, {job, job}},
    {PDFunction::builtIn, pbIsChosen, "IsChosen", ptBool, {job, resource, pool}},
    {PDFunction::builtIn, pbVoidAssignment, "VoidAssignment", ptBool, {job, pool}},
    {PDFunction::builtIn, pbIsAssigned, "IsAssigned", ptBool, {job, resource}},
};

// Whose members an iterator runs over, by PDMembers.
const PDParameter owners[] = {job, pool, job, {ptObject, pdResource, nullptr, pmeJobConsumes}};

unsigned solverFunction(std::string_view name) { return uir_parse_get_intrinsic_func(std::string(name).c_str()); }

} // namespace

// ---- tokens

const PDToken& PDReader::next(std::size_t distance) const {
    // Looking past the end answers the last token again. The scanner makes that one an end or a
    // mistake, and take() is never asked for either, so at_ can't leave the list.
    return tokens_[std::min(at_ + distance, tokens_.size() - 1)];
}

PDToken& PDReader::take(PDWord word, PDLayout layout) {
    if (next().word != word) refuseSyntax();
    PDToken& token = tokens_[at_++];
    token.layout = layout;
    return token;
}

bool PDReader::takeIf(PDWord word, PDLayout layout) {
    if (next().word != word) return false;
    take(word, layout);
    return true;
}

void PDReader::refuseSyntax(const char* text) const {
    const PDToken& token = next();
    if (token.word == PDWord::mistake) throw PDError{token.code, token.line, {}, {}};
    throw PDError{pmeSyntax, token.line, text, {}};
}

// ---- statements

void PDReader::read() {
    if (next().word == PDWord::end) return;
    statements(PDWord::end);
    tokens_[at_ - 1].layout = PDLayout::tight;
}

// The end is looked for only behind a semicolon, so there is at least one statement: a function
// body of `{}` is a mistake of grammar, while `{;}` passes.
void PDReader::statements(PDWord end) {
    do {
        statement();
        take(PDWord::semicolon, PDLayout::lineBehind);
    } while (next().word != end);
}

void PDReader::statement() {
    if (next().word == PDWord::semicolon) return;
    if (next().word != PDWord::type) {
        const PDToken& first = next();
        expression();
        if (next().word != PDWord::semicolon) refuseSyntax(); // before anybody asks whether it is a condition
        return statement(first);
    }
    const int type = take(PDWord::type, PDLayout::spaceBehind).code;
    if (takeIf(PDWord::constraint, PDLayout::spaceBehind)) return function(type);
    declarators(type);
}

// A variable is known behind its declaration: in `int x = x + 1;` the second x is another one.
void PDReader::declarators(int type) {
    do {
        const PDToken& name = take(PDWord::identifier);
        // Functions are searched in full, variables only from scope_ on: inside a function a
        // variable may take the name of an outer one, and findLocal() then meets the inner one
        // first.
        const auto isSame = [&](const auto& other) { return other.name == name.text; };
        if (std::any_of(functions_.begin(), functions_.end(), isSame))
            refuse(pmeVariableIsFunction, name);
        else if (std::any_of(locals_.begin() + std::ptrdiff_t(scope_), locals_.end(), isSame))
            refuse(pmeSameVariable, name);
        const bool initialised = takeIf(PDWord::equal, PDLayout::spaces);
        if (initialised) expression();
        declaration(declare(name, type), initialised, name);
    } while (takeIf(PDWord::comma, PDLayout::spaceBehind));
}

// The result is a local with the function's name. It is declared first, so it stands at `outside`
// with the parameters right behind it. In the body the bare name means this result, while the name
// with a bracket is a call, even of the function itself, because functions_ has it before the body
// is read.
void PDReader::function(int type) {
    const PDToken& name = take(PDWord::identifier);
    // Thrown rather than refused: scope_ and inFunction_ describe a single function, so the end of
    // an inner one would reset them while the outer one is still being read.
    if (inFunction_) throw errorAt(pmeNestedFunction, name);
    const auto isSame = [&](const auto& other) { return other.name == name.text; };
    if (std::any_of(functions_.begin(), functions_.end(), isSame))
        refuse(pmeSameFunction, name);
    else if (std::any_of(locals_.begin(), locals_.end(), isSame))
        refuse(pmeFunctionIsVariable, name);

    const std::size_t outside = locals_.size();
    scope_ = outside;
    inFunction_ = true;
    declare(name, type);
    functions_.push_back(functionHead(type, name));
    // The result is fetched by its index because declaring the parameters may have moved the
    // vector, and a reference from declare() would dangle.
    beginFunction(functions_.back(), locals_[outside], name);
    take(PDWord::openBrace, PDLayout::lineBehind);
    statements(PDWord::closeBrace);
    take(PDWord::closeBrace);
    endFunction(name);
    inFunction_ = false;
    scope_ = 0;
    locals_.resize(outside);
}

PDFunction PDReader::functionHead(int type, const PDToken& name) {
    PDFunction function{PDFunction::declared, int(functions_.size()), name.text, type, {}};
    take(PDWord::openBracket);
    if (next().word != PDWord::closeBracket) do
            function.parameters.push_back(parameter());
        while (takeIf(PDWord::comma, PDLayout::spaceBehind));
    take(PDWord::closeBracket, PDLayout::lineBehind);
    return function;
}

PDParameter PDReader::parameter() {
    const bool isObject = next().word == PDWord::identifier;
    PDToken& type = take(isObject ? PDWord::identifier : PDWord::type, PDLayout::spaceBehind);
    const PDToken& name = take(PDWord::identifier);
    for (std::size_t i = scope_; i < locals_.size(); ++i)
        if (locals_[i].name == name.text) refuse(pmeSameParameter, name);
    if (isObject) objectClass(type);
    const PDLocal& made = declare(name, isObject ? ptObject : type.code, isObject ? &type : nullptr);
    return {made.type, isObject ? pdAny : pdVariable, made.className, pmeArgument, true};
}

// The index is the place in locals_, so after three locals the next one gets 3. A name that is
// refused is declared all the same, and later uses of it still find a local.
const PDLocal& PDReader::declare(const PDToken& name, int type, const PDToken* className) {
    if (type != ptObject && solverFunction(name.text)) refuse(pmeSolverName, name);
    locals_.push_back({name.text, type, className, int(locals_.size())});
    return locals_.back();
}

const PDLocal* PDReader::findLocal(std::string_view name) const {
    const auto found = std::find_if(locals_.rbegin(), locals_.rend(), [&](const auto& l) { return l.name == name; });
    return found == locals_.rend() ? nullptr : &*found;
}

// ---- expressions

const PDReader::Operator* PDReader::binary(PDWord word) {
    // `chains` says whether operators of one level may follow each other without brackets. Where
    // they may, they group from the left, powers too: `2 ^ 3 ^ 2` is read as (2 ^ 3) ^ 2, which is
    // 64. `a < b < c` is a mistake of grammar.
    static constexpr Operator operators[] = {
        {PDWord::implies, Level::implication, op_implies, true},
        {PDWord::either, Level::disjunction, op_or, true},
        {PDWord::both, Level::conjunction, op_and, true},
        {PDWord::difference, Level::difference, 0, true},
        {PDWord::less, Level::relation, op_less, false},
        {PDWord::greater, Level::relation, op_greater, false},
        {PDWord::lessEqual, Level::relation, op_less_equal, false},
        {PDWord::greaterEqual, Level::relation, op_greater_equal, false},
        {PDWord::notEqual, Level::relation, op_not_equal, false},
        {PDWord::equal, Level::equality, op_equal, false},
        {PDWord::in, Level::membership, op_in, false},
        {PDWord::plus, Level::sum, op_plus, true},
        {PDWord::minus, Level::sum, op_minus, true},
        {PDWord::times, Level::product, op_times, true},
        {PDWord::divide, Level::product, op_divide, true},
        {PDWord::power, Level::power, op_power, true},
    };
    const auto* found =
        std::find_if(std::begin(operators), std::end(operators), [&](auto& o) { return o.word == word; });
    return found == std::end(operators) ? nullptr : found;
}

void PDReader::push(Open open) {
    if (open_.size() + 1 >= deepest) refuseSyntax("parser stack overflow");
    open_.push_back(std::move(open));
}

void PDReader::expression() {
    const std::size_t bottom = open_.size();
    do {
        while (!operand()) {
        }
    } while (goesOn(bottom));
}

// Reads an operand, or (then false) what stands before one.
bool PDReader::operand() {
    const PDToken& token = next();
    const auto prefix = [&](Level level, int code, PDLayout layout) {
        // It starts with no operands read, whereas goesOn() starts with one. As reduce() reports
        // one more than that, `-a` arrives with 1 operand and `a - b` with 2. A plus sign before
        // an operand is dropped there without a report.
        push({Open::operation, level, code, 0, at_});
        take(token.word, layout);
        return false;
    };
    switch (token.word) {
    case PDWord::identifier:
        return identifier();
    case PDWord::aggregate:
        if (next(1).word != PDWord::openBracket) refuseSyntax();
        return openCall(take(PDWord::aggregate));
    case PDWord::each:
        return each();
    case PDWord::negation:
        return prefix(Level::negation, op_not, PDLayout::spaces);
    case PDWord::minus:
        return prefix(Level::sign, op_minus, PDLayout::tight);
    case PDWord::plus:
        return prefix(Level::sign, op_plus, PDLayout::tight);
    case PDWord::openBracket:
        push({Open::bracket, Level::bracket, 0, 0, at_});
        take(PDWord::openBracket);
        return false;
    case PDWord::openBrace:
        push({Open::set, Level::bracket, 0, 0, at_});
        take(PDWord::openBrace);
        if (next().word != PDWord::closeBrace) return false;
        open_.pop_back();
        set(0, take(PDWord::closeBrace));
        return true;
    case PDWord::integer:
        // Numbers with dots between them are an interval only as a whole element directly inside
        // braces. `{1..5, 9}` reports an interval and a literal, then a set of 2 elements, not 6.
        if (!open_.empty() && open_.back().kind == Open::set && next(1).word == PDWord::range) {
            const PDToken& low = take(PDWord::integer);
            take(PDWord::range);
            interval(low, take(PDWord::integer));
            if (next().word != PDWord::comma && next().word != PDWord::closeBrace) refuseSyntax();
            return true;
        }
        [[fallthrough]];
    case PDWord::real:
    case PDWord::truth:
        literal(take(token.word));
        return true;
    default:
        refuseSyntax();
    }
}

bool PDReader::identifier() {
    PDToken& name = take(PDWord::identifier);
    if (next().word == PDWord::openBracket) return openCall(name);
    const PDLocal* found = findLocal(name.text);
    if (takeIf(PDWord::dot)) {
        member(name, take(PDWord::identifier), found);
        return true;
    }
    // A name is an argument only if it is the whole of one. In `f(x)` it is reported together with
    // the parameter it meets; in `f(x + 1)` or `f((x))` it is read like a name in any other
    // expression.
    const bool isArgument = !open_.empty() && (open_.back().kind == Open::call || open_.back().kind == Open::members) &&
                            (next().word == PDWord::comma || next().word == PDWord::closeBracket);
    if (isArgument)
        found ? localArgument(*found, nextParameter(), name) : argument(name, nextParameter());
    else
        found ? local(*found, name) : variable(name);
    return true;
}

// Behind an operand: whether another one follows.
bool PDReader::goesOn(std::size_t bottom) {
    if (next().word == PDWord::mistake) refuseSyntax(); // before anybody asks whether the operand will do
    for (;;) {
        // In `2 + 3 * 4` the waiting sum is weaker than the product, so `*` finishes nothing, and
        // at the end the product is reported before the sum. In `2 * 3 + 4` the `+` first finishes
        // the product, which becomes its first operand.
        if (const Operator* found = binary(next().word)) {
            reduce(bottom, found->level, found->chains);
            push({Open::operation, found->level, found->code, 1, at_});
            take(found->word, PDLayout::spaces);
            return true;
        }
        reduce(bottom, Level::end, true);
        if (open_.size() == bottom) return false;
        Open& open = open_.back();
        ++open.operands;
        if (open.kind != Open::bracket && takeIf(PDWord::comma, PDLayout::spaceBehind)) return true;
        if (close()) return true;
    }
}

// Finishes what holds its operands together more strongly than the operator that follows.
void PDReader::reduce(std::size_t bottom, Level level, bool chains) {
    // Stops at the first weaker entry, even if stronger ones wait below it. In `2 * for int i in
    // <1..3> sum i + 1` the `+` finds the sum on top and stays inside it, so the text means 2 * (2
    // + 3 + 4), which is 18.
    while (open_.size() > bottom && open_.back().level != Level::bracket && open_.back().level >= level) {
        const Open& open = open_.back();
        if (open.level == level && !chains) refuseSyntax();
        const PDToken& token = tokens_[open.token];
        if (open.kind == Open::aggregate) {
            // The iteration variable is the last local at this point: inside an expression only
            // loops declare anything, and inner loops end before outer ones.
            endEach(open.code, token);
            locals_.pop_back();
        } else if (open.operands > 0 || open.code != op_plus)
            operation(open.code, open.operands + 1, token);
        open_.pop_back();
    }
}

// Closes a bracket; whether an operand follows.
bool PDReader::close() {
    const Open open = open_.back();
    take(open.kind == Open::set ? PDWord::closeBrace : PDWord::closeBracket);
    open_.pop_back();
    const PDToken& token = tokens_[open.token];
    if (open.kind == Open::set) set(open.operands, token);
    if (open.kind == Open::call) finishCall(open);
    if (open.kind != Open::members) return false;

    tokens_[at_ - 1].layout = PDLayout::lineBehind;
    if (open.operands == 0) refuse(pmeArgumentCount, token);
    // open.token is the word for the members, so in `for Class variable in Members(` the variable
    // stands two tokens before it and the class three. The variable is declared only now, behind
    // the owners, so an owner of the same name means something outside the loop.
    const PDToken &className = tokens_[open.token - 3], &variable = tokens_[open.token - 2];
    aggregate(variable, ptObject, &className);
    beginMembers(open.code, open.operands, locals_.back());
    return true;
}

// ---- functions

bool PDReader::openCall(PDToken& name) {
    // The function is looked up before its arguments because nextParameter() needs it for them.
    // The pointer stays valid since functions_ grows only when a function's head has been read,
    // never while a call is open.
    push({Open::call, Level::bracket, 0, 0, at_ - 1, &findFunction(name)});
    take(PDWord::openBracket);
    return next().word == PDWord::closeBracket && !close();
}

// The order decides: a name of the solver or of the language goes before a declared function. An
// unknown name isn't refused here but gets the kind `unknown`, so that its arguments are still
// read before finishCall() refuses it.
const PDFunction& PDReader::findFunction(const PDToken& name) const {
    static const PDFunction unknown, solver{PDFunction::solver, 0, {}, ptReal, {}},
        extremes[] = {{PDFunction::extreme, op_minimum, "min", ptReal, {}},
                      {PDFunction::extreme, op_maximum, "max", ptReal, {}}};
    if (name.word == PDWord::aggregate)
        return name.code == paMinimum ? extremes[0] : name.code == paMaximum ? extremes[1] : unknown;
    if (solverFunction(name.text)) return solver;
    const auto isNamed = [&](const PDFunction& function) { return function.name == name.text; };
    if (const auto* found = std::find_if(std::begin(builtIns), std::end(builtIns), isNamed);
        found != std::end(builtIns))
        return *found;
    const auto found = std::find_if(functions_.begin(), functions_.end(), isNamed);
    return found == functions_.end() ? unknown : *found;
}

// `operands` counts the arguments finished so far, which makes it the place of the one being read.
// Surplus arguments get anyObject, so reading reaches the bracket, where finishCall() compares the
// counts.
const PDParameter& PDReader::nextParameter() const {
    const Open& open = open_.back();
    if (open.kind == Open::members) return owners[open.code];
    const PDFunction& function = *open.function;
    if (function.kind == PDFunction::solver || function.kind == PDFunction::extreme) return number;
    const std::size_t place = std::size_t(open.operands);
    return place < function.parameters.size() ? function.parameters[place] : anyObject; // one too many
}

void PDReader::finishCall(const Open& open) {
    const PDToken& name = tokens_[open.token];
    const PDFunction& function = *open.function;
    const int count = open.operands;
    if (function.kind == PDFunction::unknown) return refuse(pmeFunction, name);
    // min and max take one argument or more, `mod` two, the solver's other functions one, and the
    // rest as many as they have parameters.
    const bool fits = function.kind == PDFunction::extreme  ? count > 0
                      : function.kind == PDFunction::solver ? count == (name.text == "mod" ? 2 : 1)
                                                            : count == int(function.parameters.size());
    fits ? call(function, count, name) : refuse(pmeArgumentCount, name);
}

// ---- iterators

// for Class variable in Members(owner) sum ...
// for int variable in <1..9> sum ...
bool PDReader::each() {
    take(PDWord::each, PDLayout::spaceBehind);
    if (next().word == PDWord::identifier) {
        objectClass(take(PDWord::identifier, PDLayout::spaceBehind));
        take(PDWord::identifier);
        take(PDWord::in, PDLayout::spaces);
        push({Open::members, Level::bracket, next().code, 0, at_});
        take(PDWord::members);
        take(PDWord::openBracket);
        return next().word == PDWord::closeBracket && !close();
    }
    // Only int can run over a range, and its bounds are bare whole numbers: `<-1..3>` is refused,
    // as the minus is a token of its own.
    if (next().code != ptInt) refuseSyntax();
    take(PDWord::type, PDLayout::spaceBehind);
    const PDToken& variable = take(PDWord::identifier);
    take(PDWord::in, PDLayout::spaces);
    take(PDWord::less);
    const PDToken& low = take(PDWord::integer);
    take(PDWord::range);
    const PDToken& high = take(PDWord::integer);
    take(PDWord::greater, PDLayout::lineBehind);
    aggregate(variable, ptInt, nullptr);
    beginRange(low, high, locals_.back());
    return false;
}

// The level decides how far the body reaches: `sum x = 3` compares the finished sum, while `all x
// = 3` has the comparison in its body. The variable must be the last local on return, because the
// callers pass on locals_.back().
void PDReader::aggregate(const PDToken& variable, int type, const PDToken* className) {
    const int code = next().code;
    const bool takesAll = code == paAll || code == paExists;
    push({Open::aggregate, takesAll ? Level::everything : Level::aggregation, code, 0, at_});
    take(PDWord::aggregate, PDLayout::spaceBehind);
    declare(variable, type, className);
}
