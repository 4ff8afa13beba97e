#pragma once
#include "interval/solver/model/Operations.h"
#include <functional>
#include <map>

// Turns the tree of a model into rules of a core.
//
// What must hold is taken apart from the top: conjunctions into their parts, implications into conditions, loops into
// their turns, calls into the body of the definition with the arguments in place of the parameters. Only what lies
// below "or", "not", a comparison of truths or arithmetic gets booleans of its own, which then say exactly whether it
// holds. Both walks keep their own stacks, so no tree is too deep. Loops may be long: `stop` is asked now and then.
namespace interval {

class Unfolding {
public:
    Unfolding(const Model& model, Core& core, std::function<bool()> stop);

    // Variables of the main block stand for these; all of them are told before `run`.
    void place(Handle variable, Variable x);
    void place(Handle array, Value element, Variable x);
    void place(Handle variable, boxarith::set elements, bool known);

    // False: stopped.
    bool run();

    const std::unordered_map<Variable, Variable>& wholes() const { return itsWholes; } // see Rules::wholeOf
    const boxarith::set& setOf(Handle variable) const { return *sets.at(variable).elements; }
    // Those of the main block's arrays that the model uses, by array and place.
    const std::map<std::pair<Handle, Value>, Variable>& elements() const { return main->elements; }

private:
    // One turn of a loop or one call: what its variables stand for.
    struct Turn {
        Handle scope;
        std::shared_ptr<Turn> outer;
        std::unordered_map<Handle, Operand> values;
        std::map<std::pair<Handle, Value>, Variable> elements;
        std::unordered_map<Handle, std::pair<Operand, Literals>> known; // expressions that stand in several places
    };
    using TurnPointer = std::shared_ptr<Turn>;

    struct Range {
        Value at = 0, step = 1, last = -1;
        bool goesOn() const { return step > 0 ? at <= last : at >= last; }
    };

    // Something that must hold (or fail), still to be taken apart.
    struct Task {
        Handle node;
        TurnPointer turn;
        Literal condition;
        bool truth = true;
        bool looping = false; // a loop that has begun
        Range range;
        TurnPointer inner;
    };

    struct Part {
        Handle node;
        bool negative;
    };

    // An expression whose operands are being worked out.
    struct Frame {
        Handle node;
        TurnPointer turn, inner;
        std::vector<Part> parts;
        std::size_t next = 0;
        std::vector<Operand> values;
        Literals defined; // what its terms need to have a value
        Range range;
    };

    struct SetVariable {
        std::shared_ptr<const boxarith::set> elements;
        bool known;
    };

    // `defined` gets what must hold for the value to exist; null: it must exist.
    Operand evaluate(Handle node, const TurnPointer& turn, const Operand* wanted, Literals* defined);
    void need(const Literals& needed, Literals* defined);
    Operand leaf(Handle node, const TurnPointer& turn);
    bool isLeaf(Handle node) const;
    bool absorbs(Handle node) const;
    Frame open(Handle node, const TurnPointer& turn);
    bool nextTurn(Frame& loop);
    std::vector<Part> flatten(Handle node) const;
    Operand finish(Frame& frame, const Operand* wanted, Literals* defined);
    Operand combine(std::uint32_t code, std::vector<Operand> values, const Operand* wanted, Literals* defined);
    Operand sum(const Frame& frame, std::vector<Operand> values);
    Operand finishElement(Frame& frame, const Operand* wanted, Literals* defined);
    Literal finishMembership(Frame& frame);
    Variable elementOf(Handle array, Value place, const TurnPointer& turn);

    bool tellsReal(Handle statement) const;
    void unfold(const std::vector<Handle>& statements);
    void require(Task task);
    struct Choice {
        Handle node;
        bool truth;
    };
    void requireLogic(const Task& task);
    void requireOneOf(const std::vector<Choice>& choices, const Task& task);
    void requireComparison(const Task& task);
    void requireMembership(const Task& task);
    void requireCall(const Task& task);
    void requireTurn(Task task);
    class NativeReader;
    void requireNative(const Task& task);
    void requireAll(const std::vector<Handle>& nodes, const TurnPointer& turn, Literal condition, bool truth);
    void requireDefined(const Literals& defined, Literal condition);

    Range rangeOf(const Node& loop, const TurnPointer& turn);
    Value numberOf(Handle node, const TurnPointer& turn);
    std::shared_ptr<const boxarith::set> setOf(Handle node, const TurnPointer& turn);
    TurnPointer enter(Handle scope, const TurnPointer& outer) const;
    void settleSets();
    void poll();

    struct Stopped {};

    const Model& model;
    Core& core;
    Rules rules;
    std::unordered_map<Variable, Variable> itsWholes; // by real variable
    Operations operations;
    std::function<bool()> stop;
    unsigned polls = 0;
    std::vector<Variable> variables; // by handle, of the main block
    std::unordered_map<Handle, SetVariable> sets;
    TurnPointer main;
    std::vector<Task> tasks;
};

} // namespace interval
