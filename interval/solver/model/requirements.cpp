// Taking apart what must hold.
#include "interval/solver/model/Unfolding.h"
#include "interval/solver/statements/statements.h"
#include <algorithm>

namespace interval {

namespace {

std::uint32_t inverse(std::uint32_t comparison) {
    switch (comparison) {
    case codeNotEqual:
        return codeEqual;
    case codeLess:
        return codeGreaterEqual;
    case codeLessEqual:
        return codeGreater;
    case codeGreater:
        return codeLessEqual;
    case codeGreaterEqual:
        return codeLess;
    // codeEqual and codeTie both end up here, so the opposite of either is codeNotEqual.
    default:
        return codeNotEqual;
    }
}

} // namespace

// Only lines the nodes up as tasks, without unfolding them yet. They are pushed last to first, so
// that taking tasks from the back meets them in their written order.
void Unfolding::requireAll(const std::vector<Handle>& nodes, const TurnPointer& turn, Literal condition, bool truth) {
    for (std::size_t i = nodes.size(); i-- > 0;) {
        Task task;
        task.node = nodes[i];
        task.turn = turn;
        task.condition = condition;
        task.truth = truth;
        tasks.push_back(std::move(task));
    }
}

void Unfolding::requireDefined(const Literals& defined, Literal condition) {
    for (const Literal l : defined) rules.truths.require(l, condition);
}

// Splits what must hold into smaller requirements where each part has to hold by itself, or hands
// it to a method that does. Whatever leaves the switch by a break is evaluated to one literal, and
// that or its negation is required.
void Unfolding::require(Task task) {
    const Node& node = model[task.node];
    switch (node.kind) {
    case Node::call:
        return requireCall(task);
    case Node::native:
        return requireNative(task);
    case Node::aggregate:
        // An aggregate with codeAnd that must hold asks the same of each turn, and so does one
        // with another code that must fail. The other two cases need just one fitting turn and
        // can't be split like this.
        if ((node.code == codeAnd) == task.truth) return requireTurn(std::move(task));
        break;
    case Node::operation:
        if (isLogic(node.code)) return requireLogic(task);
        if (isComparison(node.code)) return requireComparison(task);
        // Only membership that must hold splits into two bounds. Its opposite is a choice: x is
        // outside 3..5 if it is below 3 or above 5.
        if (node.code == codeIn && task.truth) return requireMembership(task);
        break;
    default:
        break;
    }
    const Literal truth = evaluate(task.node, task.turn, nullptr, nullptr).truth;
    rules.truths.require(task.truth ? truth : ~truth, task.condition);
}

// Unfolds one turn per visit and puts itself back with the range moved on, so a long range never
// has the tasks of all its turns waiting at once. An empty range requires nothing.
void Unfolding::requireTurn(Task task) {
    const Node& node = model[task.node];
    if (!task.looping) {
        task.looping = true;
        task.range = rangeOf(node, task.turn);
    }
    if (!task.range.goesOn()) return;
    // Tasks of the body keep this turn after the method returns. The emplace below wouldn't
    // replace a value that is already there, so each round needs a turn of its own.
    const TurnPointer turn = enter(task.node, task.turn);
    turn->values.emplace(node.arguments[0], WholeSum{{}, task.range.at});
    task.range.at += task.range.step;
    // Copied first, because the task is moved away below. It goes back before the body's tasks are
    // pushed, so these lie behind it and come first when tasks are taken from the back.
    const Literal condition = task.condition;
    const bool truth = task.truth;
    tasks.push_back(std::move(task));
    requireAll(model[node.body].arguments, turn, condition, truth);
}

void Unfolding::requireLogic(const Task& task) {
    const Node& node = model[task.node];
    const std::vector<Handle>& operands = node.arguments;
    if (node.code == codeNot) return requireAll(operands, task.turn, task.condition, !task.truth);
    if ((node.code == codeAnd && task.truth) || (node.code == codeOr && !task.truth))
        return requireAll(operands, task.turn, task.condition, task.truth);
    // An implication fails in one way only: its first operand holds and its second doesn't.
    if (node.code == codeImplies && !task.truth) {
        requireAll({operands[0]}, task.turn, task.condition, true);
        return requireAll({operands[1]}, task.turn, task.condition, false);
    }

    // One of several must hold.
    std::vector<Choice> choices;
    if (node.code == codeImplies)
        choices = {{operands[0], false}, {operands[1], true}};
    else
        for (const Part& part : flatten(task.node)) choices.push_back({part.node, task.truth});
    const bool plain = std::none_of(choices.begin(), choices.end(), [this](const Choice& choice) {
        const Node& part = model[choice.node];
        return part.kind == Node::aggregate || (part.kind == Node::operation && isLogic(part.code));
    });
    // The simpler forms below have no place for a condition and would give nested logic a truth of
    // its own. requireOneOf puts the condition into its clause and takes nested parts apart.
    if (task.condition.exists() || !plain) return requireOneOf(choices, task);

    // Of two comparisons, the second under the condition that the first fails.
    if (choices.size() == 2) {
        // The first choice is evaluated to a literal, the second is required as it stands. So a
        // leaf goes first, which spares the comparison a truth of its own.
        const bool single = isLeaf(choices[1].node) && !isLeaf(choices[0].node);
        if (single) std::swap(choices[0], choices[1]);
        const Literal first = evaluate(choices[0].node, task.turn, nullptr, nullptr).truth;
        // This holds when the first choice fails. For "b implies y = 5" the first choice is that b
        // is false, so the condition is b itself, and y = 5 is required under it.
        const Literal condition = choices[0].truth ? ~first : first;
        if (core.isFalse(condition)) return;
        // If the first choice fails for certain, the second is required without a condition, which
        // lets requireComparison tie its two sides directly.
        return requireAll({choices[1].node}, task.turn, core.isTrue(condition) ? noLiteral : condition,
                          choices[1].truth);
    }
    Literals any;
    for (const Choice& choice : choices) {
        const Literal truth = evaluate(choice.node, task.turn, nullptr, nullptr).truth;
        any.push_back(choice.truth ? truth : ~truth);
    }
    core.addClause(std::move(any));
}

// Each choice has to hold whenever its boolean does, and one of these must. Nothing is said about choices that aren't
// taken: "these jobs overlap" as the opposite of "one comes before the other" would push them second by second.
void Unfolding::requireOneOf(const std::vector<Choice>& choices, const Task& task) {
    Literals any;
    // If the condition fails, this literal alone fulfils the clause, and none of the choices has
    // to hold.
    if (task.condition.exists()) any.push_back(~task.condition);
    for (const Choice& choice : choices) {
        if (isLeaf(choice.node)) {
            const Literal truth = evaluate(choice.node, task.turn, nullptr, nullptr).truth;
            any.push_back(choice.truth ? truth : ~truth);
            continue;
        }
        // With condition c, a leaf p and a comparison q, the clause is "not c, or p, or b" with a
        // new boolean b, and q is required under b. The condition c needn't be repeated there,
        // since b is free to be false when c is.
        any.push_back(holds(core.newBoolean()));
        requireAll({choice.node}, task.turn, any.back(), choice.truth);
    }
    core.addClause(std::move(any));
}

void Unfolding::requireComparison(const Task& task) {
    const Node& node = model[task.node];
    const Handle left = node.arguments[0], right = node.arguments[1];
    if (model[left].type == Type::set) {
        const Literal truth = evaluate(task.node, task.turn, nullptr, nullptr).truth;
        return rules.truths.require(task.truth ? truth : ~truth, task.condition);
    }
    // Only a comparison that holds unconditionally may hand one side to the evaluation of the
    // other. Under a condition, or for the opposite, that would tie them where they may differ.
    const bool always = !task.condition.exists() && task.truth;
    Literals defined;
    Literals* const collected = always ? nullptr : &defined;

    // In "x = expression" the expression needs no variable of its own.
    Operand a, b;
    const bool equality = node.code == codeEqual || node.code == codeTie;
    // The leaf has to be evaluated first, as its operand is what the other side is given. In "x =
    // 2*y" that is the left one, so the usual order is turned round.
    const bool turned = isLeaf(left) && !isLeaf(right);
    if (turned) {
        a = evaluate(left, task.turn, nullptr, nullptr);
        b = evaluate(right, task.turn, always && equality && a.type == model[right].type ? &a : nullptr, collected);
    } else {
        b = evaluate(right, task.turn, nullptr, collected);
        const bool usable = isLeaf(right) && always && equality && b.type == model[left].type;
        a = evaluate(left, task.turn, usable ? &b : nullptr, collected);
    }
    if (task.truth) {
        requireDefined(defined, task.condition);
        return rules.requireComparison(node.code, std::move(a), std::move(b), task.condition);
    }
    if (defined.empty()) return rules.requireComparison(inverse(node.code), std::move(a), std::move(b), task.condition);
    // What must fail is the collected literals and the comparison taken together. So it is enough
    // if one of those literals is false; requiring the inverse comparison would rule that case
    // out.
    defined.push_back(rules.compare(node.code, std::move(a), std::move(b)));
    rules.truths.require(~rules.truths.all(std::move(defined)), task.condition);
}

void Unfolding::requireMembership(const Task& task) {
    const Handle x = model[task.node].arguments[0], elements = model[task.node].arguments[1];
    const Node& set = model[elements];
    const auto isNumber = [&](Handle node) { return model[node].kind == Node::number && model.number(node).fixed(); };
    const bool range = set.kind == Node::operation && set.code == codeRange;
    // A number whose bounds differ doesn't count as listed, and the set is then evaluated as a
    // whole. A node without arguments passes this test too and goes to setOf.
    const bool listed = !range && std::all_of(set.arguments.begin(), set.arguments.end(), isNumber);
    if (!listed && !range)
        return rules.truths.require(evaluate(task.node, task.turn, nullptr, nullptr).truth, task.condition);

    Literals defined;
    Literals* const collected = task.condition.exists() ? &defined : nullptr;
    Operand value = evaluate(x, task.turn, nullptr, collected);
    if (listed) {
        requireDefined(defined, task.condition);
        return rules.requireIn(std::move(value), *setOf(elements, task.turn), task.condition);
    }
    Operand low = evaluate(set.arguments[0], task.turn, nullptr, collected);
    Operand high = evaluate(set.arguments[1], task.turn, nullptr, collected);
    requireDefined(defined, task.condition);
    // A range becomes two comparisons under the same condition, so its ends may be expressions: x
    // in a..b is x >= a and x <= b. The value is needed twice, hence moved only in the second.
    rules.requireComparison(codeGreaterEqual, value, std::move(low), task.condition);
    rules.requireComparison(codeLessEqual, std::move(value), std::move(high), task.condition);
}

void Unfolding::requireCall(const Task& task) {
    const Node& node = model[task.node];
    const Node& definition = model[node.code];
    const TurnPointer turn = enter(node.code, task.turn);
    Literals defined;
    for (std::size_t i = 0; i < node.arguments.size(); ++i) {
        const Handle parameter = definition.arguments[i];
        // Arguments are evaluated in the caller's turn, but stored under the parameters in the new
        // one. The body then finds each argument as one finished operand, however often it uses
        // the parameter.
        Operand value = evaluate(node.arguments[i], task.turn, nullptr, task.condition.exists() ? &defined : nullptr);
        // The body relies on the declared type of its parameter, so the operand is converted
        // before it is stored.
        if (model[parameter].type == Type::whole) value = rules.whole(std::move(value));
        if (model[parameter].type == Type::real) value = rules.real(std::move(value));
        turn->values.emplace(parameter, std::move(value));
    }
    requireDefined(defined, task.condition);
    requireAll(model[definition.body].arguments, turn, task.condition, true);
}

} // namespace interval
