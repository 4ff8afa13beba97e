/*
 * Builds a model as one growing table of nodes that refer to each other by index, with names and
 * numbers in tables beside it. Operations get their type from their operands when they are added,
 * while loops, calls, definitions, arrays and elements receive their arguments one by one through
 * addArgument(). What depends on the full count of arguments is left to check(), which has to run
 * after they are given. A refusal leaves its reason in the problem text, and returnTo() cuts the
 * tables back to an earlier state.
 */
#include "interval/solver/model/Model.h"
#include <algorithm>
#include <array>

namespace interval {

using boxarith::Operation;

namespace {

struct Function {
    std::string_view name;
    Operation operation;
};

constexpr std::array functions{
    Function{"abs", Operation::absolute}, Function{"mod", Operation::modulo}, Function{"floor", Operation::floor},
    Function{"ceil", Operation::ceil},    Function{"sqrt", Operation::sqrt},  Function{"exp", Operation::exp},
    Function{"log", Operation::log},      Function{"sin", Operation::sin},    Function{"cos", Operation::cos},
    Function{"tan", Operation::tan},      Function{"asin", Operation::asin},  Function{"acos", Operation::acos},
    Function{"atan", Operation::atan},
};

// Indexed by code and filled at compile time, so a code beyond the 52 places wouldn't compile.
// Codes without a symbol stay empty, which resultOf() takes for no operation.
constexpr std::array<std::string_view, 52> symbols = [] {
    std::array<std::string_view, 52> result{};
    result[codeOf(Operation::plus)] = "+";
    result[codeOf(Operation::times)] = "*";
    result[codeOf(Operation::divide)] = "/";
    result[codeOf(Operation::minus)] = "-";
    result[codeOf(Operation::power)] = "^";
    result[codeEqual] = result[codeTie] = "=";
    result[codeNotEqual] = "!=";
    result[codeLess] = "<";
    result[codeLessEqual] = "<=";
    result[codeGreater] = ">";
    result[codeGreaterEqual] = ">=";
    result[codeAnd] = "and";
    result[codeOr] = "or";
    result[codeImplies] = "->";
    result[codeNot] = "not";
    result[codeIn] = "in";
    result[codeOf(Operation::positive)] = "positive";
    result[codeOf(Operation::minimum)] = "min";
    result[codeOf(Operation::maximum)] = "max";
    result[codeRange] = "..";
    result[codeGather] = "{}";
    return result;
}();

// Relies on the order of the enumeration: plus to power and absolute to atan must stay unbroken
// runs, with nothing else put between them.
bool isArithmetic(std::uint32_t code) {
    const auto operation = static_cast<Operation>(code);
    return (operation >= Operation::plus && operation <= Operation::power) || operation == Operation::positive ||
           operation == Operation::minimum || operation == Operation::maximum ||
           (operation >= Operation::absolute && operation <= Operation::atan);
}

} // namespace

bool isNumeric(Type type) { return type == Type::boolean || type == Type::whole || type == Type::real; }

bool isLogic(std::uint32_t code) { return code >= codeAnd && code <= codeNot; }

bool isComparison(std::uint32_t code) { return code >= codeEqual && code <= codeTie; }

std::string nameOfOperation(std::uint32_t code) {
    // Codes below 52 are answered from the table even when their entry is empty, so a function is
    // found by the search below only if its code is 52 or more.
    if (code < symbols.size()) return std::string(symbols[code]);
    for (const Function& f : functions)
        if (codeOf(f.operation) == code) return std::string(f.name);
    return "";
}

std::uint32_t functionNamed(std::string_view name) {
    // 0 tells the caller that no function has this name.
    for (const Function& f : functions)
        if (f.name == name) return codeOf(f.operation);
    return 0;
}

std::size_t Model::PlaceHash::operator()(const Place& place) const {
    return std::hash<std::string>()(place.name) * 31 + place.scope;
}

// Entry 0 of each table is taken from the start, so that handle 0 can mean none. The first node
// that is added gets handle 2.
Model::Model() : nodes(2), names(1), numbers(1) {}

// A handle is the node's index, so it stays valid while the table grows, which a reference into it
// does not. The arguments must be handles of the table, as they are used as indexes unchecked.
Handle Model::add(Node node) {
    for (const Handle argument : node.arguments) ++nodes[argument].uses; // 0 takes the count of left out ones
    nodes.push_back(std::move(node));
    return static_cast<Handle>(nodes.size() - 1);
}

// The 0 serves both kinds of caller: as a handle it is no node, and in the checks it turns into
// false. A later failure replaces the text of an earlier one.
Handle Model::fail(std::string why) {
    problem = std::move(why);
    return 0;
}

bool Model::isScope(Handle node) const {
    if (!exists(node)) return false;
    return node == mainBlock() || nodes[node].kind == Node::definition || nodes[node].kind == Node::aggregate;
}

Handle Model::addVariable(Handle scope, std::string_view name, Type type, std::uint32_t code) {
    if (!isScope(scope)) return fail("a variable needs a scope");
    names.emplace_back(name);
    Node node;
    node.kind = Node::variable;
    node.type = type;
    node.code = code;
    node.scope = scope;
    // The payload of a variable is the place of its name, and that of a number the place of its
    // value; which table it points into depends on the node's kind.
    node.payload = static_cast<std::uint32_t>(names.size() - 1);
    return add(std::move(node));
}

Handle Model::addDefinition(Handle scope, std::string_view name) {
    // Made as a variable first, to get the scope test, the name and the place in the scope; its
    // kind is changed once the body exists.
    const Handle definition = addVariable(scope, name, Type::statement);
    if (definition == 0) return 0;
    const Handle body = add({});
    nodes[definition].kind = Node::definition;
    nodes[definition].body = body;
    // The body points back to its owner. addArgument() follows this link to learn what the block
    // may hold.
    nodes[body].scope = definition;
    return definition;
}

Handle Model::addCall(Handle definition) {
    if (!exists(definition) || nodes[definition].kind != Node::definition) return fail("only a model can be called");
    Node node;
    node.kind = Node::call;
    // For a call the code is the handle of the called definition, not an operation. It isn't among
    // the arguments, so it doesn't count as a use.
    node.code = definition;
    return add(std::move(node));
}

Handle Model::addNumber(boxarith::Reals value, Type type) {
    numbers.push_back(value);
    Node node;
    node.kind = Node::number;
    node.type = type;
    node.payload = static_cast<std::uint32_t>(numbers.size() - 1);
    return add(std::move(node));
}

Handle Model::addOperation(std::uint32_t code, std::span<const Handle> operands) {
    // The operands are checked before anything is added, so a refused operation leaves the table
    // as it was.
    const auto result = resultOf(code, operands);
    if (!result) return 0;
    Node node;
    node.kind = Node::operation;
    node.type = *result;
    node.code = code;
    node.arguments.assign(operands.begin(), operands.end());
    const auto isOpen = [this](Handle operand) { return nodes[operand].kind != Node::number; };
    const auto waits = [this](Handle operand) {
        const Node& node = nodes[operand];
        return node.waits || (node.kind == Node::variable && node.type == Type::real);
    };
    const bool isPower = code == codeOf(boxarith::Operation::power);
    const bool isProduct = isPower || code == codeOf(boxarith::Operation::times);
    // Waiting is passed up from operands and starts at real variables and at products of unknowns.
    // 3 * x has one open factor, and 1 > 1 fails; x * y has two, and 2 > 1 holds. For a power one
    // open operand is enough: x ^ 2 gives 1 > 0.
    node.waits = std::any_of(operands.begin(), operands.end(), waits) ||
                 (isProduct && std::count_if(operands.begin(), operands.end(), isOpen) > !isPower);
    return add(std::move(node));
}

Handle Model::addAggregate(Handle scope, std::uint32_t code) {
    if (!isScope(scope)) return fail("a loop needs a scope");
    Node node;
    node.kind = Node::aggregate;
    // Only a first guess. addArgument() turns it into real or statement when the body calls for
    // it, so the body should be filled before the loop is used as an operand, whose type is read
    // just once.
    node.type = isLogic(code) ? Type::boolean : Type::whole;
    node.code = code;
    node.scope = scope;
    const Handle aggregate = add(std::move(node));
    const Handle body = add({});
    nodes[aggregate].body = body;
    nodes[body].scope = aggregate;
    return aggregate;
}

Handle Model::addElement(Handle array) {
    if (!exists(array) || nodes[array].kind != Node::variable) return fail("only an array has elements");
    Node node;
    node.kind = Node::element;
    node.type = nodes[array].type;
    // The array itself is argument 0 and the indexes follow it, which is why checkNode() counts
    // one less.
    node.arguments = {array};
    return add(std::move(node));
}

Handle Model::addNative(Native statement, std::vector<Handle> arguments, std::span<const std::size_t> reals) {
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        // 0 marks an argument that was left out; it is accepted at every position.
        if (arguments[i] == 0) continue;
        const Type type = exists(arguments[i]) ? nodes[arguments[i]].type : Type::statement;
        // The positions that may be real must come in ascending order, or the binary search misses
        // some.
        const bool mayBeReal = std::binary_search(reals.begin(), reals.end(), i);
        if (type != Type::whole && type != Type::boolean && (type != Type::real || !mayBeReal))
            return fail("times and amounts are whole numbers");
    }
    Node node;
    node.kind = Node::native;
    node.code = static_cast<std::uint32_t>(statement);
    node.arguments = std::move(arguments);
    return add(std::move(node));
}

// Sets are made of whole numbers; only a range that a real may lie in has other ends.
bool Model::isWholeSet(Handle handle) const {
    // One level is enough, since resultOf() lets a gathered set hold only whole numbers and sets
    // that pass this same test.
    const Node& node = nodes[handle];
    const auto real = [this](Handle end) { return nodes[end].type == Type::real; };
    return node.type == Type::set && std::none_of(node.arguments.begin(), node.arguments.end(), real);
}

// Works out the type of an operation's result, or fails with a reason that names the operation.
// The operands are first summed up in a few flags, then each family of codes is decided in turn.
std::optional<Type> Model::resultOf(std::uint32_t code, std::span<const Handle> operands) {
    const std::string name = nameOfOperation(code);
    const auto refuse = [&](const std::string& why) {
        fail("'" + name + "' " + why);
        return std::nullopt;
    };
    if (name.empty()) return refuse("is no operation");

    // All start as true and each operand can only take them away. So they also hold for no
    // operands at all, and code below must look at the count before it reads an operand.
    bool whole = true, numeric = true, boolean = true, logical = true, sets = true;
    for (const Handle operand : operands) {
        if (!exists(operand)) return refuse("lacks an operand");
        // An array as a whole has no value; only its elements can take part.
        if (isArray(operand)) return refuse("needs an element of the array '" + this->name(operand) + "'");
        const Type type = nodes[operand].type;
        numeric &= isNumeric(type);
        whole &= type == Type::whole || type == Type::boolean;
        boolean &= type == Type::boolean;
        logical &= type == Type::boolean || type == Type::statement;
        sets &= isWholeSet(operand);
    }
    const Type last = operands.empty() ? Type::statement : nodes[operands.back()].type;

    const bool function = code >= codeOf(Operation::absolute);
    const auto operation = static_cast<Operation>(code);
    // Among the functions modulo alone takes two operands. The minimum and maximum have two as
    // well, and positive has one.
    const bool single =
        code == codeNot || operation == Operation::positive || (function && operation != Operation::modulo);
    const std::size_t expected = single ? 1 : 2;
    const bool negation = operation == Operation::minus && operands.size() == 1;
    // Decided before the operands are counted, as a set may have any number of members, even none.
    if (code == codeGather) {
        for (const Handle operand : operands)
            if (nodes[operand].type != Type::whole && !isWholeSet(operand)) return refuse("holds whole numbers");
        return Type::set;
    }
    if (operands.size() != expected && !negation)
        return refuse("takes " + std::string(single ? "one operand" : "two operands"));

    if (isLogic(code)) {
        if (boolean) return Type::boolean;
        // A call has no truth value that could be negated or chosen between, so it may stand only
        // where it is simply demanded: in a conjunction or after a condition. b -> call is a
        // statement, while call -> b and a call under or are refused.
        const bool placed = code == codeAnd || (code == codeImplies && nodes[operands[0]].type == Type::boolean);
        if (logical && placed) return Type::statement; // a call under a condition
        return refuse(logical ? "can't take the call of a model" : "needs statements, not numbers");
    }
    if (code == codeRange) return numeric ? std::optional(Type::set) : refuse("needs numbers");
    if (code == codeIn) {
        if (last != Type::set || !isNumeric(nodes[operands[0]].type)) return refuse("needs a number and a set");
        return Type::boolean;
    }
    if (isComparison(code)) {
        // Sets can be equal or not, but have no order.
        const bool equality = code == codeEqual || code == codeNotEqual || code == codeTie;
        if (numeric || (sets && equality)) return Type::boolean;
        return refuse("can't compare these");
    }
    if (!isArithmetic(code) || !numeric) return refuse("needs numbers");
    // These give a whole number even for a real operand, so they come before the general rule,
    // which would make the result real.
    if (operation == Operation::floor || operation == Operation::ceil) return Type::whole;
    // Booleans count as whole here, so an operation that keeps whole numbers whole gives a whole
    // result for them, not a boolean.
    return whole && boxarith::keeps_whole(operation) ? Type::whole : Type::real;
}

bool Model::fits(const Node& node, Handle argument) const {
    const Node& given = nodes[argument];
    // The number of arguments already there is the position of the new one, so the order of the
    // calls decides what each argument means.
    const std::size_t place = node.arguments.size();
    switch (node.kind) {
    case Node::block:
        return true;
    case Node::aggregate:
        return place == 0 ? given.kind == Node::variable && given.type == Type::whole && !isArray(argument)
                          : given.type == Type::whole;
    case Node::definition:
        return given.kind == Node::variable && !isArray(argument);
    case Node::element:
        return given.type == Type::whole || given.type == Type::boolean;
    case Node::variable:
        // The arguments of an array are plain whole numbers, two for each index that it takes.
        return given.kind == Node::number && given.type == Type::whole;
    case Node::call: {
        const Node& definition = nodes[node.code];
        if (place >= definition.arguments.size() || isArray(argument)) return false;
        const Type wanted = nodes[definition.arguments[place]].type;
        // A parameter takes what can be widened to it: a real one also whole numbers and booleans,
        // a whole one also booleans. The other types must match exactly, and a set must be one of
        // whole numbers.
        if (wanted == Type::real) return isNumeric(given.type);
        if (wanted == Type::whole) return given.type == Type::whole || given.type == Type::boolean;
        return wanted == Type::set ? isWholeSet(argument) : given.type == wanted;
    }
    default:
        // The remaining kinds get all they need when they are added.
        return false;
    }
}

bool Model::addArgument(Handle node, Handle argument) {
    constexpr std::size_t range = 4; // variable, first, step, last
    if (!exists(node) || !exists(argument)) return false;
    // Once the range is complete, whatever follows belongs to the body, so a caller can keep
    // passing the loop's own handle.
    if (nodes[node].kind == Node::aggregate && nodes[node].arguments.size() == range) node = nodes[node].body;

    Node& target = nodes[node];
    if (target.kind == Node::block) {
        const Node& owner = nodes[target.scope];
        if (isArray(argument) || nodes[argument].kind == Node::definition) {
            problem = "'" + name(argument) + "' alone is no statement";
            return false;
        }
        // Tells a loop that computes a number from one that joins statements. The main block has
        // no loop around it and always takes statements.
        const bool computes = node != mainBlock() && owner.kind == Node::aggregate && !isLogic(owner.code);
        const Type type = nodes[argument].type;
        if (computes ? !isNumeric(type) : type != Type::boolean && type != Type::statement) {
            problem = computes ? "the body needs a number" : "a statement holds or not; this is no statement";
            return false;
        }
        // One real term makes the whole result real; later whole terms don't turn it back.
        if (computes && type == Type::real) nodes[target.scope].type = Type::real;
        if (type == Type::statement && owner.kind == Node::aggregate) nodes[target.scope].type = Type::statement;
    } else if (!fits(target, argument)) {
        problem = "the argument does not fit";
        if (target.kind == Node::call) {
            const Node& definition = nodes[target.code];
            const std::size_t place = target.arguments.size(), count = definition.arguments.size();
            problem = "'" + name(target.code) + "' takes " + std::to_string(count) + " arguments";
            if (place < count)
                problem = "'" + name(definition.arguments[place]) + "' of '" + name(target.code) +
                          "' needs another type of argument";
        }
        return false;
    }
    if ((target.kind == Node::aggregate && target.arguments.empty()) || target.kind == Node::definition) {
        // The first argument of a loop and all parameters of a definition belong to that node from
        // now on. isKnown() relies on the scope set here to tell loop variables from parameters.
        nodes[argument].bound = true;
        nodes[argument].scope = node;
    }
    target.arguments.push_back(argument);
    ++nodes[argument].uses;
    return true;
}

Handle Model::findWithin(Handle scope, std::string_view name) {
    // Takes in only the nodes added since the last search, so the table isn't walked again for
    // each name. Unnamed nodes are skipped, and of two equal names in one scope the earlier is
    // kept.
    for (; indexed < nodes.size(); ++indexed) {
        const Node& node = nodes[indexed];
        if (node.kind != Node::variable && node.kind != Node::definition) continue;
        const std::string& own = names[node.payload];
        if (!own.empty()) places.try_emplace({node.scope, own}, static_cast<Handle>(indexed));
    }
    // Only this very scope is searched; 0 says that the name isn't in it.
    const auto found = places.find({scope, std::string(name)});
    return found == places.end() ? 0 : found->second;
}

void Model::returnTo(const Mark& mark) {
    // Handles grow with time, so every handle from the mark on belongs to something newer and has
    // to go.
    std::erase_if(places, [&](const auto& place) { return place.second >= mark.nodes; });
    // Must happen before the nodes are cut off, while their arguments can still be read. If node
    // 10 goes and used node 4, which stays, node 4 loses one use; arguments that go as well need
    // no count.
    for (std::size_t i = mark.nodes; i < nodes.size(); ++i)
        for (const Handle argument : nodes[i].arguments)
            if (argument < mark.nodes) --nodes[argument].uses;
    std::vector<Handle>& statements = nodes[mainBlock()].arguments;
    while (!statements.empty() && statements.back() >= mark.nodes) statements.pop_back();
    nodes.resize(mark.nodes);
    names.resize(mark.names);
    numbers.resize(mark.numbers);
    // Both counters are pulled back too. Otherwise new nodes that get the freed handles would
    // never be found by name or checked.
    indexed = std::min(indexed, nodes.size());
    checked = std::min(checked, nodes.size());
}

// Whether an expression has one value in each turn of the loops around it.
bool Model::isKnown(Handle expression) const {
    std::vector<Handle> open{expression};
    while (!open.empty()) {
        const Node& node = nodes[open.back()];
        open.pop_back();
        // A parameter is bound as well, but its scope is a definition and not a loop; it has no
        // known value here and makes the answer false.
        const bool loops = node.kind == Node::variable && node.bound && nodes[node.scope].kind == Node::aggregate;
        const bool fixed = node.kind == Node::number && numbers[node.payload].fixed();
        if (node.kind == Node::operation)
            open.insert(open.end(), node.arguments.begin(), node.arguments.end());
        else if (!loops && !fixed)
            return false;
    }
    return true;
}

// Tests what can't be judged while arguments are still being added: whether there are enough of
// them, and whether a loop's range is known.
bool Model::checkNode(Handle handle) {
    const Node& node = nodes[handle];
    const std::size_t count = node.arguments.size();
    if (node.kind == Node::call && count != nodes[node.code].arguments.size())
        return fail("'" + name(node.code) + "' takes " + std::to_string(nodes[node.code].arguments.size()) +
                    " arguments, not " + std::to_string(count));
    if (node.kind == Node::aggregate) {
        if (count != 4) return fail("a loop needs a variable, a first number, a step and a last number");
        // Argument 0 is the loop's own variable; only first, step and last are tested.
        for (int i = 1; i < 4; ++i)
            if (!isKnown(node.arguments[i])) return fail("the range of a loop must be made of numbers");
    }
    if (node.kind == Node::element) {
        const Node& array = nodes[node.arguments[0]];
        // An array with four bounds takes two indexes, so its element must have three arguments:
        // the array and the two. A variable without bounds is no array and has no elements.
        if (array.arguments.empty() || count - 1 != array.arguments.size() / 2)
            return fail("'" + name(node.arguments[0]) + "' takes " + std::to_string(array.arguments.size() / 2) +
                        " indexes, not " + std::to_string(count - 1));
    }
    return true;
}

// Searches depth first from each definition for a way back to a node that is still open. The path
// is kept in a vector instead of the call stack, so deeply nested expressions can't exhaust it.
bool Model::checkRecursion() {
    enum Mark : char { unseen, open, done };
    std::vector<Mark> marks(nodes.size(), unseen);
    std::vector<Handle> path; // nodes that are open, each under the one that led to it, and those still to come
    for (Handle start = 1; start < nodes.size(); ++start) {
        if (nodes[start].kind != Node::definition || marks[start] != unseen) continue;
        path = {start};
        while (!path.empty()) {
            const Handle at = path.back();
            // Met again at the end of the path, a node has all that it led to behind it and is
            // done. A node that was put there twice before its first visit also ends here.
            if (marks[at] != unseen) {
                marks[at] = done;
                path.pop_back();
                continue;
            }
            marks[at] = open;
            const Node& node = nodes[at];
            const auto visit = [&](Handle next) {
                if (next == 0 || marks[next] == done) return true;
                if (marks[next] == open) return false;
                path.push_back(next);
                return true;
            };
            // The answer is dropped on purpose of the rule: only a step into a body or a called
            // definition counts as recursion. An argument that is still open is just not added
            // again.
            for (const Handle argument : node.arguments) visit(argument);
            if (!visit(node.body) || (node.kind == Node::call && !visit(node.code)))
                return fail("a model may not call itself");
        }
    }
    return true;
}

bool Model::check() {
    // Nodes that passed before aren't looked at again, so a node needs its arguments before the
    // first check that covers it.
    for (std::size_t i = checked; i < nodes.size(); ++i)
        if (!checkNode(static_cast<Handle>(i))) return false;
    // A new call can close a circle through old definitions, so this search covers the whole
    // table, but is left out when nothing was added.
    if (checked < nodes.size() && !checkRecursion()) return false;
    // Reached only on success; after a failure the same nodes are checked again next time.
    checked = nodes.size();
    return true;
}

} // namespace interval
