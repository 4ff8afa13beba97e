/*
 * Turns a text into nodes of a Model in one pass over its tokens. Statements open and close
 * entries on a stack of blocks. Expressions are read by operator precedence, with one stack for
 * the operators and brackets still waiting and one for the nodes already made. The current scope
 * moves along with loops and definitions, so that names are looked up from the inside outwards. A
 * failure anywhere is thrown with its place in the text, and the entry function turns it into
 * false, a message and a model set back to its mark.
 */
#include "interval/solver/text/Parser.h"
#include "interval/solver/text/Scanner.h"
#include <algorithm>
#include <array>
#include <optional>
#include <stdexcept>

namespace interval {

using boxarith::Operation;

namespace {

// A higher number binds tighter. Minus lies between product and power, so -a^2 is -(a^2) but -a*b
// is (-a)*b. 'not a = b' negates the comparison, while 'not a and b' negates only a. A sum takes
// the products behind it but stops at a plus: sum(i in 1..3) a*b + c adds c once. 'all' and
// 'exists' reach as far as their bracket or expression does.
enum Precedence {
    anything = 0,
    reaching = 1, // all, exists
    equivalence = 5,
    negation = 40,
    comparison = 60,
    product = 75, // sum, prod, min, max
    minusSign = 90,
};

struct Binary {
    std::string_view sign;
    std::uint32_t code;
    int precedence;
};

constexpr std::array binaries{
    Binary{"<->", codeEqual, equivalence},
    Binary{"->", codeImplies, 10},
    Binary{"or", codeOr, 20},
    Binary{"|", codeOr, 20},
    Binary{"and", codeAnd, 30},
    Binary{"&", codeAnd, 30},
    Binary{"=", codeEqual, comparison},
    Binary{"!=", codeNotEqual, comparison},
    Binary{"<", codeLess, comparison},
    Binary{"<=", codeLessEqual, comparison},
    Binary{">", codeGreater, comparison},
    Binary{">=", codeGreaterEqual, comparison},
    Binary{"in", codeIn, comparison},
    Binary{"..", codeRange, 65},
    Binary{"+", codeOf(Operation::plus), 70},
    Binary{"-", codeOf(Operation::minus), 70},
    Binary{"*", codeOf(Operation::times), 80},
    Binary{"/", codeOf(Operation::divide), 80},
    Binary{"^", codeOf(Operation::power), 95},
};

struct Aggregate {
    std::string_view word;
    std::uint32_t code;
    int precedence;
};

constexpr std::array aggregates{
    Aggregate{"all", codeAnd, reaching},
    Aggregate{"exists", codeOr, reaching},
    Aggregate{"sum", codeOf(Operation::plus), product},
    Aggregate{"prod", codeOf(Operation::times), product},
    Aggregate{"min", codeOf(Operation::minimum), product},
    Aggregate{"max", codeOf(Operation::maximum), product},
};

const Binary* binaryOf(const Token& token) {
    const auto found =
        std::find_if(binaries.begin(), binaries.end(), [&](const Binary& b) { return token.is(b.sign); });
    return found == binaries.end() ? nullptr : &*found;
}

const Aggregate* aggregateOf(const Token& token) {
    const auto found =
        std::find_if(aggregates.begin(), aggregates.end(), [&](const Aggregate& a) { return token.is(a.word); });
    return found == aggregates.end() ? nullptr : &*found;
}

std::optional<Type> typeOf(const Token& token) {
    if (token.is("bool")) return Type::boolean;
    if (token.is("int")) return Type::whole;
    if (token.is("real")) return Type::real;
    if (token.is("set")) return Type::set;
    return std::nullopt;
}

// Expressions are read with a stack of operators and open brackets, statements with a stack of open blocks: the depth
// of a text costs memory only.
class Parser {
public:
    Parser(Model& model, std::string_view text) : model(model), text(text), tokens(scan(text)) {}

    void run();

private:
    struct Item {
        // The order counts: kinds before `group` are operators that reduce may apply, those from
        // `group` on are open brackets that stop it.
        enum Kind { binary, prefix, aggregate, group, function, call, index, list, range };
        Kind kind;
        int precedence;
        std::uint32_t code;
        // Set where the node exists before its operands are read, as for aggregate, index and
        // call; otherwise 0, and the node is made from `code` at the end.
        Handle node;
        std::size_t base; // operands before this bracket
        // Where a failure is reported. For a range it is the loop variable, whose name is taken
        // from here.
        const Token* token;
    };

    struct Block {
        Handle takes;              // the statements
        Handle scope;              // behind it
        std::vector<Handle> loops; // to be added where it stands, from the outer to the inner one
        bool single;               // takes one statement without braces
    };

    [[noreturn]] void fail(const Token& at, const std::string& why) const {
        throw std::runtime_error(placeIn(text, at) + ": " + why);
    }
    // The model answers 0 when it refuses to make a node and leaves the reason in `problem`.
    Handle made(Handle node, const Token& at) const {
        if (node == 0) fail(at, model.problem);
        return node;
    }
    void add(Handle node, Handle argument, const Token& at) {
        if (!model.addArgument(node, argument)) fail(at, model.problem);
    }

    const Token& next() const { return tokens[position]; }
    // Stays on the last token when asked for more than there are, so looking ahead needs no check.
    const Token& ahead(std::size_t count) const { return tokens[std::min(position + count, tokens.size() - 1)]; }
    // The last token is returned but never passed, so next() is valid even after the end was
    // taken.
    const Token& take() { return tokens[position + 1 < tokens.size() ? position++ : position]; }
    bool skip(std::string_view word) { return next().is(word) && (take(), true); }
    void expect(std::string_view word);
    std::string named(const Token& token) const;
    const Token& takeName();

    static bool ends(const Token& token) { return token.is(";") || token.is("}") || token.kind == Token::end; }
    void statement();
    void endStatement();
    void closeBlock();
    void definition();
    void loop();
    void declaration(Type type);
    void requireInSet(Handle variable, Handle elements, const Token& at);
    double number();

    Handle expression(int weakest);
    void operand();
    void name();
    bool binaryOperator(int weakest);
    bool separator();
    void reduce(int precedence);
    void apply(const Item& item);
    void close(const Token& bracket);
    void beginRange(std::uint32_t code, int precedence);
    void endRange(const Item& item);
    Handle lookUp(const Token& token);
    Handle addLoop(std::uint32_t code, const Token& variable, Handle range, const Token& at);

    Model& model;
    const std::string_view text;
    const std::vector<Token> tokens;
    std::size_t position = 0;
    Handle scope = 0;
    std::vector<Block> blocks;
    std::unordered_map<std::string_view, Handle> declared; // by this text, in the main block

    // Both stacks belong to the one expression being read. Expression clears them, so it must not
    // be called while another one is under way.
    std::vector<Item> items;
    std::vector<Handle> operands;
    // Tells a sign's two uses apart: '-' is a prefix while this is true and a binary operator
    // while it is false.
    bool operandExpected = true;
};

std::string Parser::named(const Token& token) const {
    if (token.kind == Token::end) return "the end of the text";
    return "'" + std::string(token.text) + "'";
}

void Parser::expect(std::string_view word) {
    if (!skip(word)) fail(next(), "expected '" + std::string(word) + "' before " + named(next()));
}

const Token& Parser::takeName() {
    if (next().kind != Token::name) fail(next(), "expected a name before " + named(next()));
    return take();
}

// ---- statements

void Parser::run() {
    scope = model.mainBlock();
    // The main block is never closed: it isn't single, and a '}' closes a block only while there
    // is more than one. Loops over single blocks therefore end here at the latest.
    blocks.push_back({scope, scope, {}, false});
    while (next().kind != Token::end) statement();
    if (blocks.size() > 1) fail(next(), "a '}' or a statement is missing");
    if (!model.check()) fail(next(), model.problem);
}

void Parser::statement() {
    // A '}' directly after a loop header without braces isn't taken here. It falls through to
    // expression, which reports the lacking statement.
    if (next().is("}") && blocks.size() > 1 && !blocks.back().single) {
        take();
        closeBlock();
        // The closed block may itself have been the one statement of loops around it, as in for
        // (...) for (...) { }, so these close as well.
        skip(";");
        while (blocks.back().single) closeBlock();
        return;
    }
    if (next().is("model")) return definition();
    if (next().is("for")) return loop();
    if (const auto type = typeOf(next())) {
        take();
        declaration(*type);
    } else if (!next().is(";")) {
        const Token& start = next();
        const Handle made = expression(anything);
        // Checked before the node is added, so that stray text behind an expression is reported
        // first and not as a problem of the node.
        if (!ends(next())) expect(";");
        add(blocks.back().takes, made, start);
    }
    endStatement();
}

void Parser::endStatement() {
    // A '}' or the end of the text also ends a statement, but stays for the caller; only a ';' is
    // taken.
    if (!ends(next())) expect(";");
    skip(";");
    while (blocks.back().single) closeBlock();
}

void Parser::closeBlock() {
    // Taken off the stack first, so that blocks.back() is the enclosing block when the outermost
    // loop is added.
    const Block block = std::move(blocks.back());
    blocks.pop_back();
    scope = block.scope;
    // From the inner loop to the outer one, so each is complete when it is added. With loops i and
    // j, j goes into the body of i, then i into the enclosing block. A definition has no loops
    // here and adds nothing.
    for (std::size_t i = block.loops.size(); i-- > 0;)
        add(i == 0 ? blocks.back().takes : model[block.loops[i - 1]].body, block.loops[i], next());
}

void Parser::definition() {
    take();
    const Token& name = takeName();
    const Handle outside = scope;
    const Handle made = model.addDefinition(scope, name.text);
    expect("(");
    for (bool more = !next().is(")"); more; more = skip(",")) {
        const auto type = typeOf(next());
        if (!type) fail(next(), "expected bool, int, real or set before " + named(next()));
        take();
        const Token& parameter = takeName();
        add(made, model.addVariable(made, parameter.text, *type), parameter);
    }
    expect(")");
    expect("{");
    // Entered before the body is read, so a call to itself is found by its name and gets its own
    // message in name().
    if (scope == model.mainBlock()) declared[name.text] = made;
    scope = made;
    blocks.push_back({model[made].body, outside, {}, false});
}

void Parser::loop() {
    take();
    expect("(");
    // Keeps the scope from before the header, since `scope` moves into each new loop below.
    Block block{0, scope, {}, false};
    do {
        const Token& variable = takeName();
        expect("in");
        const Token& start = next();
        // Read within the loops made so far, so a later range may use an earlier variable: for (i
        // in 1..9, j in i..9).
        const Handle range = expression(comparison);
        block.loops.push_back(addLoop(codeAnd, variable, range, start));
        scope = block.loops.back();
    } while (skip(","));
    expect(")");
    // The scope is now the innermost loop, whose body takes the statements.
    block.takes = model[scope].body;
    block.single = !skip("{");
    blocks.push_back(std::move(block));
}

// Makes a loop in the current scope from a range node, of which only the two bounds are used. Its
// arguments are, in this order, the variable, the first value, the step 1 and the last value; what
// it repeats is added later by the caller. The current scope isn't changed here.
Handle Parser::addLoop(std::uint32_t code, const Token& variable, Handle range, const Token& at) {
    if (model[range].kind != Node::operation || model[range].code != codeRange)
        fail(at, "'" + std::string(variable.text) + "' needs a range, as in 1..9");
    const Handle first = model[range].arguments[0], last = model[range].arguments[1];
    const Handle loop = model.addAggregate(scope, code);
    for (const Handle argument :
         {model.addVariable(loop, variable.text, Type::whole), first, model.addNumber({1, 1}, Type::whole), last})
        add(loop, argument, at);
    if (!model.checkNode(loop)) fail(at, model.problem);
    return loop;
}

// Bounds of an array have to be literal whole numbers with at most one minus sign, not
// expressions.
double Parser::number() {
    const bool negative = skip("-");
    if (next().kind != Token::whole) fail(next(), "expected a whole number before " + named(next()));
    return negative ? -take().value : take().value;
}

void Parser::declaration(Type type) {
    do {
        const Token& name = takeName();
        const bool main = scope == model.mainBlock();
        // Only names that this text has put into the main block count here. One that the model had
        // before may be declared again, and lookUp then prefers the new one.
        if (main && declared.contains(name.text)) fail(name, named(name) + " is declared twice");
        const Handle variable = model.addVariable(scope, name.text, type);
        if (skip("[")) {
            do {
                const Token& start = next();
                const double first = number();
                expect("..");
                const double last = number();
                // Equal bounds are fine: 3..3 has one element.
                if (last < first) fail(start, "the range has no element");
                // Each range adds two arguments, first and last, so a[1..3, 0..4] holds 1, 3, 0,
                // 4. requireInSet steps through them in pairs.
                add(variable, model.addNumber({first, first}, Type::whole), start);
                add(variable, model.addNumber({last, last}, Type::whole), start);
            } while (skip(","));
            expect("]");
        }
        if (main) declared[name.text] = variable;
        if (skip("in")) {
            const Token& start = next();
            // Reading stops at operators no tighter than a comparison. In 'int x in 1..9 = y' the
            // range is read whole, as '..' binds tighter, and the '=' is left for the step below.
            requireInSet(variable, expression(comparison), start);
        }
        if (next().is("=")) {
            const Token& sign = take();
            // The variable can already be looked up here, so its own name is known on the right
            // side.
            const Handle sides[] = {variable, expression(anything)};
            add(blocks.back().takes, made(model.addOperation(codeTie, sides), sign), sign);
        }
    } while (skip(","));
}

// Of an array every element: a loop for each of its ranges.
void Parser::requireInSet(Handle variable, Handle elements, const Token& at) {
    const std::vector<Handle> ranges = model[variable].arguments;
    std::vector<Handle> loops;
    Handle place = variable;
    // For a[1..3, 0..4] this makes a loop over 1..3, within it one over 0..4, and in that the
    // statement that the element at both counters is in the set. A plain variable gets the
    // statement alone.
    if (!ranges.empty()) {
        place = made(model.addElement(variable), at);
        for (std::size_t i = 0; i < ranges.size(); i += 2) {
            const Handle loop = model.addAggregate(loops.empty() ? scope : loops.back(), codeAnd);
            const Handle counter = model.addVariable(loop, "", Type::whole);
            for (const Handle argument : {counter, ranges[i], model.addNumber({1, 1}, Type::whole), ranges[i + 1]})
                add(loop, argument, at);
            add(place, counter, at);
            loops.push_back(loop);
        }
    }
    const Handle sides[] = {place, elements};
    Handle statement = made(model.addOperation(codeIn, sides), at);
    // Wraps from the inside out: each loop takes what was made last and becomes the statement for
    // the next one. Without loops the statement stays as it is.
    for (std::size_t i = loops.size(); i-- > 0; statement = loops[i]) add(loops[i], statement, at);
    add(blocks.back().takes, statement, at);
}

// ---- expressions

// Reads up to an operator that binds no tighter than `weakest`, or to whatever can't go on an expression.
Handle Parser::expression(int weakest) {
    items.clear();
    operands.clear();
    operandExpected = true;
    // A range moves the scope into its loop, so the scope from before is put back at the end.
    const Handle outside = scope;
    for (;;) {
        // Operands and operators alternate. After an operand, only a binary operator or a
        // separator of a bracket opened in this expression goes on; a ',' or ')' of the
        // surrounding statement ends it.
        if (operandExpected)
            operand();
        else if (!binaryOperator(weakest) && !separator())
            break;
    }
    reduce(anything);
    // The remaining operators have just been applied, so what is left on the stack is a bracket
    // that was never closed.
    if (!items.empty()) fail(next(), "expected ')' or ',' before " + named(next()));
    scope = outside;
    return operands.back();
}

// Goes from the current scope outwards to the main block, so an inner name hides an outer one. In
// the main block, names from this text come before those the model already had.
Handle Parser::lookUp(const Token& token) {
    Handle found = 0;
    for (Handle at = scope; at != model.mainBlock() && found == 0; at = model[at].scope)
        found = model.findWithin(at, token.text);
    if (const auto own = declared.find(token.text); found == 0 && own != declared.end()) found = own->second;
    if (found == 0) found = model.findWithin(model.mainBlock(), token.text);
    if (found == 0) fail(token, named(token) + " is not declared");
    return found;
}

void Parser::operand() {
    const Token& token = take();
    const auto open = [&](Item::Kind kind, std::uint32_t code = 0) {
        items.push_back({kind, anything, code, 0, operands.size(), &token});
    };
    operandExpected = false;
    if (token.kind == Token::whole || token.kind == Token::real) {
        const Type type = token.kind == Token::real ? Type::real : Type::whole;
        operands.push_back(model.addNumber({token.value, token.value}, type));
    } else if (token.is("true") || token.is("false")) {
        const double value = token.is("true");
        operands.push_back(model.addNumber({value, value}, Type::boolean));
    } else if (token.is("not") || token.is("!")) {
        // A prefix is pushed without applying anything, because its own operand is still to come.
        // In 2^-3 the minus lies above the power and is applied first.
        items.push_back({Item::prefix, negation, codeNot, 0, 0, &token});
        operandExpected = true;
    } else if (token.is("-")) {
        items.push_back({Item::prefix, minusSign, codeOf(Operation::minus), 0, 0, &token});
        operandExpected = true;
    } else if (token.is("+")) {
        // A plus sign changes nothing, so it leaves no item behind.
        operandExpected = true;
    } else if (token.is("(")) {
        open(Item::group);
        operandExpected = true;
    } else if (token.is("{")) {
        open(Item::list, codeGather);
        // An empty list has to be closed at once, as the main loop would ask for an operand before
        // the '}'.
        if (next().is("}"))
            close(take());
        else
            operandExpected = true;
    } else if (token.kind == Token::name && !binaryOf(token)) {
        // Gives the token back, as name() takes it itself.
        --position;
        name();
    } else {
        fail(token, "expected an expression before " + named(token));
    }
}

void Parser::name() {
    const Token& token = take();
    const auto open = [&](Item::Kind kind, std::uint32_t code, Handle node) {
        items.push_back({kind, anything, code, node, operands.size(), &token});
        operandExpected = true;
    };
    if (!next().is("(") && !next().is("[")) {
        operands.push_back(lookUp(token));
        return;
    }
    const Aggregate* aggregate = aggregateOf(token);
    // Three tokens decide: min(i in 1..3) a[i] runs over a range, while min(a, b) is a plain
    // function.
    if (aggregate != nullptr && ahead(1).kind == Token::name && ahead(2).is("in")) {
        take();
        return beginRange(aggregate->code, aggregate->precedence);
    }
    if (next().is("[")) {
        open(Item::index, 0, made(model.addElement(lookUp(token)), token));
        take();
        return;
    }
    // 'all' and 'exists' have no form as a plain function, so without a range they end here.
    if (aggregate != nullptr && aggregate->precedence != product) fail(next(), "expected a range, as in (i in 1..9)");
    std::uint32_t code = functionNamed(token.text);
    if (token.is("min") || token.is("max")) code = aggregate->code;
    if (code != 0) {
        open(Item::function, code, 0);
    } else {
        const Handle called = lookUp(token);
        // Walks the definitions and loops around the call. This also catches a call from a
        // definition nested in the one it calls.
        for (Handle at = scope; at != model.mainBlock(); at = model[at].scope)
            if (at == called) fail(token, "a model may not call itself");
        open(Item::call, 0, made(model.addCall(called), token));
    }
    take();
    // Without arguments the bracket closes at once, since otherwise an operand would be expected.
    if (next().is(")")) close(take());
}

void Parser::beginRange(std::uint32_t code, int precedence) {
    const Token& variable = takeName();
    expect("in");
    items.push_back({Item::range, precedence, code, 0, operands.size(), &variable});
    operandExpected = true;
}

// The loop that a range has introduced takes the operand behind it.
void Parser::endRange(const Item& range) {
    // The bounds are the operand on top. They go into the loop and leave the stack, and an
    // aggregate item waits in their place for the body. The scope moves into the loop, so that the
    // body and any further range can use the variable.
    const Handle loop = addLoop(range.code, *range.token, operands.back(), *range.token);
    operands.pop_back();
    items.push_back({Item::aggregate, range.precedence, range.code, loop, 0, range.token});
    scope = loop;
    operandExpected = true;
}

bool Parser::binaryOperator(int weakest) {
    const Binary* found = binaryOf(next());
    if (found == nullptr) return false;
    const auto bracket = [](const Item& item) { return item.kind >= Item::group; };
    // The limit holds only outside brackets: in (a = b) the '=' is read whatever the limit is.
    if (found->precedence <= weakest && std::none_of(items.begin(), items.end(), bracket)) return false;
    // Operators of the same precedence are applied first, so they group from the left: a - b - c
    // is (a - b) - c, and 2^3^2 is (2^3)^2. For a comparison the limit is one higher, 61, which
    // leaves an earlier comparison on the stack to be found below.
    reduce(found->precedence + (found->precedence == comparison));
    if (found->precedence == comparison && !items.empty() && items.back().kind == Item::binary &&
        items.back().precedence == comparison)
        fail(next(), "comparisons don't chain; write 'a < b and b < c', or use parentheses");
    items.push_back({Item::binary, found->precedence, found->code, 0, 0, &take()});
    operandExpected = true;
    return true;
}

// A comma or a closing bracket of this expression.
bool Parser::separator() {
    const Token& token = next();
    if (!token.is(",") && !token.is(")") && !token.is("]") && !token.is("}")) return false;
    const auto bracket = [](const Item& item) { return item.kind >= Item::group; };
    // Without an open bracket the token belongs to the statement, such as the ')' of a loop
    // header.
    if (std::none_of(items.begin(), items.end(), bracket)) return false;
    // Brings the innermost bracket to the top of the stack, where close() and the lines below look
    // for it.
    reduce(anything);
    take();
    if (!token.is(",")) {
        close(token);
        return true;
    }
    const Item item = items.back();
    if (item.kind == Item::group) fail(token, "expected ')' before ','");
    // A comma ends one range and begins the next with the same operator: sum(i in 1..3, j in 1..i)
    // becomes a sum over i whose body is a sum over j.
    if (item.kind == Item::range) {
        items.pop_back();
        endRange(item);
        beginRange(item.code, item.precedence);
    }
    operandExpected = true;
    return true;
}

// Applies the operators that bind at least so tight, back to the last open bracket.
void Parser::reduce(int precedence) {
    while (!items.empty() && items.back().kind < Item::group && items.back().precedence >= precedence) {
        const Item item = items.back();
        items.pop_back();
        apply(item);
    }
}

void Parser::apply(const Item& item) {
    if (item.kind == Item::aggregate) {
        // The top operand is the complete body. The loop takes it and stands in its place, and the
        // scope goes back to the one around the loop.
        add(item.node, operands.back(), *item.token);
        operands.back() = item.node;
        scope = model[item.node].scope;
        return;
    }
    // Minus has one code for both uses; the count of operands makes the difference.
    const std::size_t count = item.kind == Item::binary ? 2 : 1;
    const Handle result = model.addOperation(item.code, std::span(operands).last(count));
    operands.resize(operands.size() - count);
    operands.push_back(made(result, *item.token));
}

void Parser::close(const Token& bracket) {
    const Item item = items.back();
    items.pop_back();
    const std::string_view wanted = item.kind == Item::index ? "]" : item.kind == Item::list ? "}" : ")";
    if (!bracket.is(wanted)) fail(bracket, "expected '" + std::string(wanted) + "' before " + named(bracket));
    operandExpected = false;
    // The operand between the parentheses simply stays on the stack.
    if (item.kind == Item::group) return;
    // The body is still to come, so endRange sets operandExpected back to true.
    if (item.kind == Item::range) return endRange(item);

    // All operands above the bracket's base are its arguments, in the order they were written.
    const std::vector<Handle> arguments(operands.begin() + item.base, operands.end());
    operands.resize(item.base);
    Handle result = item.node;
    if (item.node != 0) {
        for (const Handle argument : arguments) add(item.node, argument, *item.token);
        // Only now are all arguments there, so the node can be checked as a whole.
        if (!model.checkNode(item.node)) fail(*item.token, model.problem);
    } else if (item.code == codeOf(Operation::minimum) || item.code == codeOf(Operation::maximum)) {
        if (arguments.empty()) fail(*item.token, named(*item.token) + " needs an argument");
        // Built from pairs: min(a, b, c) becomes min(min(a, b), c), and a single argument is its
        // own result.
        result = arguments[0];
        for (std::size_t i = 1; i < arguments.size(); ++i) {
            const Handle pair[] = {result, arguments[i]};
            result = made(model.addOperation(item.code, pair), *item.token);
        }
    } else {
        result = made(model.addOperation(item.code, arguments), *item.token);
    }
    operands.push_back(result);
}

} // namespace

bool parse(Model& model, std::string_view text) {
    // Taken before anything is added, so that a failure late in the text also removes the nodes of
    // the statements before it.
    const Model::Mark before = model.mark();
    try {
        Parser(model, text).run();
        return true;
    } catch (const std::runtime_error& error) {
        model.returnTo(before);
        model.problem = error.what();
        return false;
    }
}

} // namespace interval
