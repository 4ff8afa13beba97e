#pragma once
#include "interval/boxarith/Box.h"
#include "interval/boxarith/boxarith.h"
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// The tree of a model, as calls and texts build it: variables, numbers, operations, loops, definitions and their calls.
//
// Nodes only refer to nodes that existed before them (a block or a loop takes in later ones, but never itself), so the
// tree has no cycles but through calls. One node may stand in several places. Everything is checked when it is built;
// unfolding (Unfolding.h) then turns the tree into rules. Trees may be very deep: they are walked with own stacks.
namespace interval {

using Handle = std::uint32_t; // of a node, by its place; 0: none

enum class Type : std::uint8_t {
    statement, // holds or not, but can't be part of an expression: the call of a definition, a native statement
    boolean,
    whole,
    real,
    set,
};

// Codes that models know besides those of boxarith::Operation.
enum Code : std::uint32_t {
    codeEqual = 9,
    codeNotEqual,
    codeLess,
    codeLessEqual,
    codeGreater,
    codeGreaterEqual,
    codeTie,
    codeAnd,
    codeOr,
    codeImplies,
    codeNot,
    codeIn,
    codeRange = 48, // a..b
    codeGather,     // {a, b, c..d}
};
constexpr std::uint32_t codeOf(boxarith::Operation operation) { return static_cast<std::uint32_t>(operation); }

enum class Native : std::uint32_t { precedence, noOverlap, capacity, poolUses, stock };
// The arguments that stand for one task.
enum TaskArgument : std::size_t { taskStart, taskDuration, taskFinish, taskUsed, taskAmount, taskSize };

struct Node {
    enum Kind : std::uint8_t {
        block,      // arguments: statements
        variable,   // arguments: the ranges of an array, low and high in turn; code: the kind, where types don't tell
        number,     // an interval; the variable part of a model if its ends differ
        operation,  // code, arguments
        aggregate,  // code: how the values of the body combine; arguments: variable, first, step, last
        element,    // arguments: array, indexes
        definition, // arguments: parameters
        call,       // code: the definition; arguments
        native,     // code: a Native; arguments as its creation orders them
    };

    Kind kind = block;
    Type type = Type::statement;
    bool bound = false; // the variable of a loop or a parameter: it has no value of its own
    bool waits = false; // for other rules: somewhere it multiplies unknown values, or asks for a real variable
    std::uint32_t code = 0;
    Handle scope = 0;          // where it is declared: a block, a loop or a definition
    Handle body = 0;           // of a loop or a definition
    std::uint32_t payload = 0; // the place of its name or number
    std::uint32_t uses = 0;    // how often it is an argument
    std::vector<Handle> arguments;
};

class Model {
public:
    Model();

    Handle mainBlock() const { return 1; }
    bool exists(Handle node) const { return node > 0 && node < nodes.size(); }
    const Node& operator[](Handle node) const { return nodes[node]; }
    std::size_t size() const { return nodes.size(); }
    const std::string& name(Handle node) const { return names[nodes[node].payload]; }
    boxarith::Reals number(Handle node) const { return numbers[nodes[node].payload]; }
    bool isArray(Handle node) const { return nodes[node].kind == Node::variable && !nodes[node].arguments.empty(); }
    bool isScope(Handle node) const;

    // Each answers the new node, or 0 with `problem` set.
    Handle addVariable(Handle scope, std::string_view name, Type type, std::uint32_t code = 0);
    Handle addDefinition(Handle scope, std::string_view name);
    Handle addCall(Handle definition);
    Handle addNumber(boxarith::Reals value, Type type);
    Handle addOperation(std::uint32_t code, std::span<const Handle> operands);
    Handle addAggregate(Handle scope, std::uint32_t code);
    Handle addElement(Handle array);
    // All arguments are whole numbers, but those at the places in `reals`, in order, may be real.
    Handle addNative(Native statement, std::vector<Handle> arguments, std::span<const std::size_t> reals = {});

    // Appends an argument; to a loop that has all of its own, a part of its body. False: it doesn't fit there.
    bool addArgument(Handle node, Handle argument);

    // The first of that name that the scope itself declares; 0: none.
    Handle findWithin(Handle scope, std::string_view name);

    // What only the finished tree shows: missing arguments, unknown ranges, definitions that call themselves.
    bool checkNode(Handle node);
    bool check();

    // Drops everything that was built since the mark. Only the main block may have taken it in.
    struct Mark {
        std::size_t nodes, names, numbers;
    };
    Mark mark() const { return {nodes.size(), names.size(), numbers.size()}; }
    void returnTo(const Mark& mark);

    std::string problem; // why the last step failed

private:
    struct Place {
        Handle scope;
        std::string name;
        bool operator==(const Place&) const = default;
    };
    struct PlaceHash {
        std::size_t operator()(const Place& place) const;
    };

    Handle add(Node node);
    Handle fail(std::string why);
    std::optional<Type> resultOf(std::uint32_t code, std::span<const Handle> operands);
    bool isWholeSet(Handle node) const;
    bool fits(const Node& node, Handle argument) const;
    bool isKnown(Handle expression) const;
    bool checkRecursion();

    std::vector<Node> nodes;
    std::vector<std::string> names;
    std::vector<boxarith::Reals> numbers;
    std::unordered_map<Place, Handle, PlaceHash> places;
    std::size_t indexed = 0; // nodes before this one are in `places`
    std::size_t checked = 0; // and these have passed `check`
};

bool isNumeric(Type type);             // booleans count as 0 and 1
bool isLogic(std::uint32_t code);      // and, or, implies, not
bool isComparison(std::uint32_t code); // from equal to tie
std::string nameOfOperation(std::uint32_t code);
std::uint32_t functionNamed(std::string_view name); // 0: none

} // namespace interval
