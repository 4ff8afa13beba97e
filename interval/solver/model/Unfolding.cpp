/*
 * Translates the model's statements into variables and rules of the core. The owner first places
 * its variables, elements and sets, then calls run(), which settles the sets, works through the
 * statements and finishes the rules. Terms are worked out by evaluate() with a stack of frames:
 * open() lists a term's parts, nextTurn() repeats them for loops, and finish() joins their values.
 * A Turn holds what belongs to one pass through a scope, namely local values, array elements and
 * shared results, and its outer pointers lead to the surrounding scopes.
 */
#include "interval/solver/model/Unfolding.h"
#include "interval/solver/model/sums.h"
#include <algorithm>

namespace interval {

using boxarith::Operation;

namespace {

constexpr Value openWhole = 2147483646; // local variables that nothing bounds

Operand number(Value value) { return WholeSum{{}, value}; }

bool isOperation(const Node& node, Operation operation) {
    return node.kind == Node::operation && node.code == codeOf(operation);
}

// Operations whose operands may as well be those of their operands.
bool joins(std::uint32_t outer, std::uint32_t inner) {
    // Plus and minus mix because flatten() keeps a sign for each part; the other operations join
    // just their own kind.
    const auto sums = [](std::uint32_t code) {
        return code == codeOf(Operation::plus) || code == codeOf(Operation::minus);
    };
    if (sums(outer)) return sums(inner);
    return outer == inner && (outer == codeAnd || outer == codeOr || outer == codeOf(Operation::times) ||
                              outer == codeOf(Operation::minimum) || outer == codeOf(Operation::maximum));
}

} // namespace

Unfolding::Unfolding(const Model& model, Core& core, std::function<bool()> stop)
    : model(model),
      core(core),
      rules(core),
      operations(core, rules),
      stop(std::move(stop)),
      variables(model.size(), -1),
      main(std::make_shared<Turn>()) {
    main->scope = model.mainBlock();
}

void Unfolding::place(Handle variable, Variable x) { variables[variable] = x; }

void Unfolding::place(Handle array, Value element, Variable x) { main->elements[{array, element}] = x; }

void Unfolding::place(Handle variable, boxarith::set elements, bool known) {
    sets[variable] = {std::make_shared<const boxarith::set>(std::move(elements)), known};
}

void Unfolding::poll() {
    // The stop function is asked at one call in 64, to keep polling cheap. The exception unwinds
    // from any depth to run(), which then answers false.
    if (++polls % 64 == 0 && stop && stop()) throw Stopped();
}

bool Unfolding::run() {
    try {
        settleSets();
        // Products come last: by then the other rules have bounded what they multiply. So do real variables, and first
        // what they are: the rest then looks through them.
        std::vector<Handle> statements = model[model.mainBlock()].arguments;
        // The order within both groups is kept, so the same model unfolds in the same way each
        // time.
        const auto late = std::stable_partition(statements.begin(), statements.end(),
                                                [this](Handle node) { return !model[node].waits; });
        unfold({statements.begin(), late});
        if (late != statements.end()) {
            // Carries the consequences of the earlier rules into the bounds before the late
            // statements read them.
            core.propagate();
            std::stable_partition(late, statements.end(), [this](Handle node) { return tellsReal(node); });
            unfold({late, statements.end()});
        }
        for (const Variable x : variables)
            if (x >= 0 && core.kind(x) == Kind::real)
                if (const Variable whole = rules.wholeOf(x); whole >= 0) itsWholes.emplace(x, whole);
        rules.finish();
        return true;
    } catch (const Stopped&) {
        return false;
    }
}

// r = ..., or the other way round.
bool Unfolding::tellsReal(Handle handle) const {
    const Node& node = model[handle];
    const auto isRealVariable = [this](Handle side) {
        return model[side].kind == Node::variable && model[side].type == Type::real;
    };
    return node.kind == Node::operation && (node.code == codeEqual || node.code == codeTie) &&
           std::any_of(node.arguments.begin(), node.arguments.end(), isRealVariable);
}

void Unfolding::unfold(const std::vector<Handle>& statements) {
    requireAll(statements, main, noLiteral, true);
    while (!tasks.empty()) {
        poll();
        // Moved out before the pop, which destroys the entry in the list.
        Task task = std::move(tasks.back());
        tasks.pop_back();
        require(std::move(task));
    }
}

// ---- turns of loops and calls

Unfolding::TurnPointer Unfolding::enter(Handle scope, const TurnPointer& from) const {
    auto turn = std::make_shared<Turn>();
    turn->scope = scope;
    turn->outer = from;
    // A definition that stands in the main block but is called from a loop gets the main turn as
    // its surroundings, so the counter of that loop is not visible in it.
    if (model[scope].kind == Node::definition) // it sees what stood around its declaration, not around the call
        while (turn->outer->scope != model[scope].scope && turn->outer->outer) turn->outer = turn->outer->outer;
    return turn;
}

Unfolding::Range Unfolding::rangeOf(const Node& loop, const TurnPointer& turn) {
    const Range range{numberOf(loop.arguments[1], turn), numberOf(loop.arguments[2], turn),
                      numberOf(loop.arguments[3], turn)};
    // A step of 0 would leave the counter where it is for ever.
    return range.step == 0 ? Range{} : range;
}

Value Unfolding::numberOf(Handle node, const TurnPointer& turn) {
    // The node has to come out as a plain number, since variable parts of the sum are not looked
    // at. Loop counters do, because nextTurn() enters them as numbers. Whatever the value needs to
    // exist is required at once.
    const WholeSum sum = rules.whole(evaluate(node, turn, nullptr, nullptr));
    return sum.constant;
}

// ---- sets: known when unfolding starts, or through an equality with a known one

void Unfolding::settleSets() {
    std::vector<const Node*> equalities;
    for (const Handle statement : model[model.mainBlock()].arguments) {
        const Node& node = model[statement];
        const bool equality = node.kind == Node::operation && (node.code == codeEqual || node.code == codeTie);
        if (equality && model[node.arguments[0]].type == Type::set) equalities.push_back(&node);
    }
    // Repeats because the equalities may stand in an unhelpful order. For b = a followed by a =
    // 1..3, the first pass settles a and the second one b. It ends because each change makes one
    // more set known.
    for (bool changed = true; changed;) {
        changed = false;
        for (const Node* equality : equalities)
            for (int i = 0; i < 2; ++i) {
                const Handle unknown = equality->arguments[i], other = equality->arguments[1 - i];
                const auto target = sets.find(unknown), source = sets.find(other);
                if (target == sets.end() || target->second.known) continue;
                if (source != sets.end() && !source->second.known) continue;
                target->second = {setOf(other, main), true};
                changed = true;
            }
    }
}

std::shared_ptr<const boxarith::set> Unfolding::setOf(Handle handle, const TurnPointer& turn) {
    const Node& node = model[handle];
    if (node.kind == Node::variable) {
        if (const auto found = sets.find(handle); found != sets.end()) return found->second.elements;
        // Local sets, such as one belonging to a surrounding turn, are looked up from the inside
        // outwards. One that is found nowhere may hold any number within the open range.
        for (const Turn* at = turn.get(); at != nullptr; at = at->outer.get())
            if (const auto found = at->values.find(handle); found != at->values.end()) return found->second.elements;
        auto all = std::make_shared<boxarith::set>();
        all->add(-openWhole, openWhole);
        return all;
    }
    auto result = std::make_shared<boxarith::set>();
    const auto add = [&](Handle first, Handle last) {
        // Both ends are held within the open range, so that they fit into an int below.
        const Value low = std::max(numberOf(first, turn), -openWhole), high = std::min(numberOf(last, turn), openWhole);
        result->add(static_cast<int>(std::min(low, openWhole)), static_cast<int>(std::max(high, -openWhole)));
    };
    if (node.code == codeRange)
        add(node.arguments[0], node.arguments[1]);
    else
        for (const Handle element : node.arguments) {
            const Node& part = model[element];
            if (part.type == Type::set)
                add(part.arguments[0], part.arguments[1]);
            else
                add(element, element);
        }
    return result;
}

// ---- expressions

bool Unfolding::isLeaf(Handle node) const {
    return model[node].kind == Node::variable || model[node].kind == Node::number || model[node].type == Type::set;
}

// The smallest statements around a term: without a value for the term they are false.
bool Unfolding::absorbs(Handle handle) const {
    const Node& node = model[handle];
    return node.type == Type::boolean &&
           (node.kind == Node::element || (node.kind == Node::operation && !isLogic(node.code)));
}

Operand Unfolding::leaf(Handle handle, const TurnPointer& turn) {
    const Node& node = model[handle];
    if (node.type == Type::set) return setOf(handle, turn);
    const auto value = [](Variable x, Type type) -> Operand {
        if (type == Type::boolean) return holds(x);
        if (type == Type::real) return RealTerms{{{{1, 1}, {term(x), false}}}, {0, 0}};
        return WholeSum{{{1, x}}, 0};
    };
    if (node.kind == Node::variable && variables[handle] >= 0) return value(variables[handle], node.type);

    // An interval written as a number is one unknown for the whole model, so its variable is kept
    // in the main turn, whichever turn asks first.
    Turn* place = main.get(); // where an interval of numbers keeps its unknown value
    if (node.kind == Node::variable)
        for (place = turn.get(); place->scope != node.scope && place->outer;) place = place->outer.get();
    // Loop counters are found here as well as local variables that were asked for before.
    if (const auto known = place->values.find(handle); known != place->values.end()) return known->second;

    boxarith::Reals range{-openWhole, openWhole};
    if (node.type == Type::boolean) range = {0, 1};
    if (node.kind == Node::number)
        range = model.number(handle);
    else if (node.type == Type::real)
        range = {cellLow(-realInfinity), cellHigh(realInfinity)};
    if (node.kind == Node::number && range.fixed()) {
        if (node.type == Type::real) return RealTerms{{}, range, roundingOf(range.low)};
        if (node.type == Type::boolean) return range.low != 0 ? always : never;
        return number(static_cast<Value>(range.low));
    }
    Variable x;
    if (node.type == Type::real)
        x = core.newVariable(cellOf(range.low), cellOf(range.high), Kind::real);
    else
        x = core.newVariable(static_cast<Value>(range.low), static_cast<Value>(range.high),
                             node.type == Type::boolean ? Kind::boolean : Kind::integer);
    // Kept in the turn, so that the next use gets the same core variable.
    return place->values.emplace(handle, value(x, node.type)).first->second;
}

std::vector<Unfolding::Part> Unfolding::flatten(Handle root) const {
    std::vector<Part> parts, waiting{{root, false}};
    while (!waiting.empty()) {
        const Part part = waiting.back();
        waiting.pop_back();
        const Node& node = model[part.node];
        // What stands in several places is worked out once, as a whole.
        const bool inner = node.kind == Node::operation && node.uses <= 1 && joins(model[root].code, node.code);
        if (part.node != root && !inner) {
            parts.push_back(part);
            continue;
        }
        // Pushed last to first, so that the parts come off the stack in the order in which they
        // are written. finish() relies on that for operations such as a division.
        for (std::size_t i = node.arguments.size(); i-- > 0;) {
            // Signs flip once per minus on the way down. In a - (b - c), the inner term is
            // negative, so b stays negative and c turns positive: a - b + c. A minus with a single
            // operand negates that one.
            const bool subtracted = isOperation(node, Operation::minus) && (i == 1 || node.arguments.size() == 1);
            waiting.push_back({node.arguments[i], part.negative != subtracted});
        }
    }
    return parts;
}

Unfolding::Frame Unfolding::open(Handle handle, const TurnPointer& turn) {
    const Node& node = model[handle];
    Frame frame{handle, turn, nullptr, {}, 0, {}, {}, {}};
    const auto add = [&](const std::vector<Handle>& nodes) {
        for (const Handle argument : nodes) frame.parts.push_back({argument, false});
    };
    if (node.kind == Node::aggregate) {
        add(model[node.body].arguments);
        frame.next = frame.parts.size(); // the first turn is still to come
        frame.range = rangeOf(node, turn);
    } else if (node.kind == Node::element) {
        // The array itself is no part; finishElement() reads it from the node.
        add({node.arguments.begin() + 1, node.arguments.end()});
    } else if (node.code == codeIn && model[node.arguments[1]].kind == Node::operation) {
        // The value comes first, then two ends for a range and one entry for a single element. For
        // x in {1, 4..6} the parts are x, 1, 4, 6, and finishMembership() counts through them in
        // just this order.
        frame.parts.push_back({node.arguments[0], false});
        const Node& set = model[node.arguments[1]];
        if (set.code == codeRange)
            add(set.arguments);
        else
            for (const Handle element : set.arguments)
                if (model[element].code == codeRange && model[element].kind == Node::operation)
                    add(model[element].arguments);
                else
                    add({element});
    } else {
        frame.parts = flatten(handle);
    }
    return frame;
}

bool Unfolding::nextTurn(Frame& loop) {
    if (model[loop.node].kind != Node::aggregate || !loop.range.goesOn()) return false;
    // Each pass gets a fresh turn, so results that depend on the counter are not mixed up with
    // those of the pass before. The values stay in the frame, where those of all passes gather
    // until finish() joins them.
    loop.inner = enter(loop.node, loop.turn);
    loop.inner->values.emplace(model[loop.node].arguments[0], number(loop.range.at));
    loop.range.at += loop.range.step;
    loop.next = 0;
    return true;
}

// Asks for what a value needs to exist, or leaves that to whoever collects it.
void Unfolding::need(const Literals& needed, Literals* defined) {
    if (defined == nullptr) return requireDefined(needed, noLiteral);
    defined->insert(defined->end(), needed.begin(), needed.end());
}

Operand Unfolding::evaluate(Handle root, const TurnPointer& rootTurn, const Operand* wanted, Literals* defined) {
    if (isLeaf(root)) return leaf(root, rootTurn);
    // Results are shared within one turn. Their conditions have to be passed on again, because
    // this use may stand in another statement than the first.
    if (const auto known = rootTurn->known.find(root); known != rootTurn->known.end()) {
        need(known->second.second, defined);
        return known->second.first;
    }
    std::vector<Frame> frames;
    // Counts the open frames that turn a missing value into false.
    int absorbing = 0;
    const auto push = [&](Handle node, const TurnPointer& turn) {
        frames.push_back(open(node, turn));
        absorbing += absorbs(node);
    };
    // With no statement around the term and no list from the caller, nothing could take up a
    // condition, so it becomes a requirement of the model.
    const auto collector = [&](Frame& frame) { // none: it must exist
        return defined == nullptr && absorbing == 0 ? nullptr : &frame.defined;
    };
    push(root, rootTurn);
    for (;;) {
        poll();
        Frame& frame = frames.back();
        if (frame.next < frame.parts.size()) {
            const Handle node = frame.parts[frame.next++].node;
            // A copy, because push() may move the frames and leave a reference into one dangling.
            const TurnPointer turn = frame.inner ? frame.inner : frame.turn;
            if (isLeaf(node)) {
                frame.values.push_back(leaf(node, turn));
            } else if (const auto known = turn->known.find(node); known != turn->known.end()) {
                frame.values.push_back(known->second.first);
                need(known->second.second, collector(frame));
            } else {
                push(node, turn);
            }
            continue;
        }
        if (nextTurn(frame)) continue;

        const bool last = frames.size() == 1, absorbed = absorbs(frame.node);
        // What the caller wants is the value of the root, so inner frames do not get it. The count
        // of absorbing frames must still include this one, hence it is lowered afterwards.
        Operand value = finish(frame, last ? wanted : nullptr, collector(frame));
        // The conditions are part of the statement's truth by now. Passing them on would demand
        // them of the surroundings too.
        if (absorbed) frame.defined.clear();
        absorbing -= absorbed;
        // Stored with its conditions and under the turn it was worked out in, so a term inside a
        // loop is worked out again for the next pass.
        if (model[frame.node].uses > 1) frame.turn->known.try_emplace(frame.node, value, frame.defined);
        const Literals needed = std::move(frame.defined);
        frames.pop_back();
        if (last) {
            need(needed, defined);
            return value;
        }
        need(needed, &frames.back().defined);
        frames.back().values.push_back(std::move(value));
    }
}

Operand Unfolding::sum(const Frame& frame, std::vector<Operand> values) {
    // One real operand makes the whole sum real.
    const bool real = std::any_of(values.begin(), values.end(), [](const Operand& v) { return v.type == Type::real; });
    WholeSum whole;
    RealTerms terms;
    for (std::size_t i = 0; i < values.size(); ++i) {
        // A loop over two parts gives the values 0 and 1 in its first pass and 2 and 3 in its
        // second; value 3 takes the sign of part 3 % 2 = 1.
        const bool negative = frame.parts[i % frame.parts.size()].negative; // loops come round to the same parts
        if (real)
            add(terms, rules.real(std::move(values[i])), negative);
        else
            add(whole, rules.whole(std::move(values[i])), negative);
    }
    return real ? Operand(std::move(terms)) : Operand(std::move(whole));
}

Operand Unfolding::combine(std::uint32_t code, std::vector<Operand> values, const Operand* wanted, Literals* defined) {
    // A wanted value that is not boolean is of no use to the logic operations.
    const Literal hint = wanted != nullptr && wanted->type == Type::boolean ? wanted->truth : noLiteral;
    const auto truths = [&] {
        Literals literals;
        for (const Operand& value : values) literals.push_back(value.truth);
        return literals;
    };
    switch (code) {
    case codeAnd:
        return rules.truths.all(truths(), hint);
    case codeOr:
        return rules.truths.any(truths(), hint);
    case codeNot:
        return ~values[0].truth;
    case codeImplies:
        return rules.truths.any({~values[0].truth, values[1].truth}, hint);
    default:
        break;
    }
    const auto operation = static_cast<Operation>(code);
    if (operation == Operation::minimum || operation == Operation::maximum) {
        if (!values.empty()) return operations.extreme(std::move(values), operation == Operation::maximum, wanted);
        // A loop without turns has no smallest value. Inside a statement this makes the statement
        // false, elsewhere it makes the model impossible; the 0 returned below just fills the
        // place.
        if (defined != nullptr)
            defined->push_back(never); // the smallest of nothing
        else
            rules.truths.require(never, noLiteral);
        return number(0);
    }
    if (operation == Operation::times) {
        // Starting from 1 gives the empty product its value. For x * y * z the steps are 1 * x, x
        // * y and (x * y) * z, and just the last one may use the wanted value, since the others
        // are intermediate.
        Operand product = number(1);
        for (std::size_t i = 0; i < values.size(); ++i)
            product = operations.apply(operation, std::move(product), std::move(values[i]),
                                       i + 1 == values.size() ? wanted : nullptr, defined);
        return product;
    }
    // Operations with one operand get 0 as their second.
    if (values.size() == 1) values.push_back(number(0));
    return operations.apply(operation, std::move(values[0]), std::move(values[1]), wanted, defined);
}

Operand Unfolding::finish(Frame& frame, const Operand* wanted, Literals* defined) {
    const Node& node = model[frame.node];
    if (node.kind == Node::element) return finishElement(frame, wanted, defined);
    if (node.code == codeOf(Operation::plus) || node.code == codeOf(Operation::minus))
        return sum(frame, std::move(frame.values));
    if (!absorbs(frame.node)) return combine(node.code, std::move(frame.values), wanted, defined);

    // With conditions, the answer is the comparison and the conditions together, so the comparison
    // alone must not be made equal to what is wanted.
    const Literal hint = wanted != nullptr && frame.defined.empty() ? wanted->truth : noLiteral;
    Literal truth;
    if (node.code == codeIn) {
        truth = finishMembership(frame);
    } else if (frame.values[0].type == Type::set) {
        const bool equal = *frame.values[0].elements == *frame.values[1].elements;
        // Sets are known by now, so this is settled without a rule: equal sets give always, or
        // never where the code asks for a difference.
        truth = equal == (node.code != codeNotEqual) ? always : never;
    } else {
        truth = rules.compare(node.code, std::move(frame.values[0]), std::move(frame.values[1]), hint);
    }
    if (frame.defined.empty()) return truth;
    frame.defined.push_back(truth);
    return rules.truths.all(frame.defined);
}

Literal Unfolding::finishMembership(Frame& frame) {
    std::vector<Operand>& values = frame.values;
    const Node& set = model[model[frame.node].arguments[1]];
    if (set.kind == Node::variable) return rules.isIn(std::move(values[0]), *values[1].elements);
    // Walks through the values in the order in which open() listed them. The first is copied for
    // each comparison, as it is needed again, while the others are used once and moved.
    std::size_t next = 1;
    const auto between = [&] {
        const Literal above = rules.compare(codeGreaterEqual, values[0], std::move(values[next]));
        const Literal below = rules.compare(codeLessEqual, values[0], std::move(values[next + 1]));
        next += 2;
        return rules.truths.all({above, below});
    };
    if (set.code == codeRange) return between();
    Literals any;
    for (const Handle element : set.arguments)
        any.push_back(model[element].type == Type::set
                          ? between()
                          : rules.compare(codeEqual, values[0], std::move(values[next++])));
    return rules.truths.any(std::move(any));
}

Variable Unfolding::elementOf(Handle array, Value place, const TurnPointer& turn) {
    const Node& node = model[array];
    // Elements belong to the turn that declares the array, so a local array has its own in each
    // turn. Those that were placed before run() are found in the main turn; others are made at
    // their first use.
    Turn* owner = turn.get();
    while (owner->scope != node.scope && owner->outer) owner = owner->outer.get();
    const auto [found, created] = owner->elements.try_emplace({array, place}, -1);
    if (created) {
        if (node.type == Type::boolean)
            found->second = core.newBoolean();
        else if (node.type == Type::real)
            found->second = core.newVariable(-realInfinity, realInfinity, Kind::real);
        else
            found->second = core.newVariable(-openWhole, openWhole);
    }
    return found->second;
}

Operand Unfolding::finishElement(Frame& frame, const Operand* wanted, Literals* defined) {
    const Node& node = model[frame.node];
    const Handle array = node.arguments[0];
    const std::vector<Handle>& ranges = model[array].arguments;
    const auto end = [&](std::size_t i) { return static_cast<Value>(model.number(ranges[i]).low); };

    // The place in the array as one number, and whether every index is within its range.
    WholeSum flat;
    Literals within;
    for (std::size_t i = 0; i < frame.values.size(); ++i) {
        const Value low = end(2 * i), high = end(2 * i + 1);
        const WholeSum index = rules.whole(std::move(frame.values[i]));
        within.push_back(rules.compare(codeGreaterEqual, index, number(low)));
        within.push_back(rules.compare(codeLessEqual, index, number(high)));
        WholeSum shifted = index;
        shifted.constant -= low;
        // With ranges 1..3 and 0..4 and indexes i and j, the sum goes from i - 1 to 5i - 5 and
        // then to 5i + j - 5. For i = 2 and j = 3 that is 8, the place that System::placeElement
        // works out.
        scale(flat, high - low + 1);
        add(flat, std::move(shifted), false);
    }
    const Literal inside = rules.truths.all(within);
    const bool statement = node.type == Type::boolean;
    // Where the value must exist, the limits become requirements one by one. Otherwise they go
    // along as a condition, unless they hold anyway.
    if (defined == nullptr && !statement)
        for (const Literal l : within) rules.truths.require(l, noLiteral);
    else if (inside != always)
        frame.defined.push_back(inside);
    if (core.isFalse(inside)) return statement ? Operand(never) : number(0);

    Term index = rules.termOf(std::move(flat));
    Value size = 1;
    for (std::size_t i = 0; i < ranges.size(); i += 2) size *= end(i + 1) - end(i) + 1;
    if (!core.isTrue(inside)) { // outside any element will do
        // The computed index may leave the array, so a second one that cannot takes its place.
        // While the indexes are inside, the two precedences make both equal; outside, the third
        // one holds it at 0 rather than leaving it free.
        const Term place = term(core.newVariable(0, size - 1));
        core.addPrecedence(place, 0, index, inside);
        core.addPrecedence(index, 0, place, inside);
        core.addPrecedence(place, 0, core.constant(0), ~inside);
        index = place;
    }
    // Just the elements that the index can still reach are made. If it lies within 5..8, the list
    // has four entries and starts at place 5, which is why the index is shifted by -5 below.
    const Value first = std::max<Value>(core.low(index), 0), last = std::min(core.high(index), size - 1);
    std::vector<Term> elements;
    for (Value i = first; i <= last; ++i) {
        poll();
        elements.push_back(term(elementOf(array, i, frame.turn)));
    }
    if (elements.empty()) return number(0); // the required range has already failed
    Operand found = operations.element(std::move(elements), node.type, index + -first, wanted);
    if (!statement) return found;
    // For a boolean element, being inside is part of its truth, so outside the array it is false.
    frame.defined.push_back(found.truth);
    return rules.truths.all(frame.defined);
}

} // namespace interval
