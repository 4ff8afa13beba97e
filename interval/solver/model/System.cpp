/*
 * Keeps the table of values, the model and the core in step. A slot number is the common index:
 * slots, the table's values, the first values and the core's variables are parallel lists, so
 * whatever adds a slot must extend the table too. unfold() checks the model and places its
 * variables, core() builds or rebuilds the core when it is asked for, read() hands the table's
 * values to the search, and store() or newTable() brings the core's bounds back as table values.
 */
#include "interval/solver/model/System.h"
#include "interval/solver/core/reals.h"
#include "interval/solver/model/Unfolding.h"
#include <algorithm>

namespace interval {

using boxarith::Reals;

System::System() : values(std::make_unique<uir_table>()) { values->current = true; }

void System::onAbort(bool (*request)(void*), void* data) {
    requested = request;
    abortData = data;
}

bool System::unfold(const boxarith::env& e) {
    environment = e;
    if (!model.check()) {
        error = model.problem;
        return false;
    }
    placeVariables();
    built.reset();
    unfolded = true;
    return true;
}

// ---- places in the tables

void System::placeVariables() {
    // Goes on where the last call ended, so nodes added since then get their places without moving
    // the older ones.
    for (std::size_t handle = slotOfNode.size(); handle < model.size(); ++handle) {
        slotOfNode.push_back(-1);
        const Node& node = model[handle];
        const bool inMain = node.scope == model.mainBlock() && !node.bound && node.arguments.empty();
        if (node.kind == Node::variable && inMain) {
            slotOfNode[handle] = static_cast<int>(slots.size());
            slots.push_back({static_cast<Handle>(handle), 0});
            values->append(node.type, environment);
        } else if (node.kind == Node::element && !placeElement(handle)) {
            // Without the pop, the next call would start behind this element and it would keep -1
            // for good.
            slotOfNode.pop_back(); // its indexes are still to come
            return;
        }
    }
}

// False: it is not complete yet.
bool System::placeElement(Handle handle) {
    const Node& node = model[handle];
    const Handle array = node.arguments[0];
    const std::vector<Handle>& ranges = model[array].arguments;
    if (node.arguments.size() - 1 != ranges.size() / 2 || ranges.empty()) return false;
    if (model[array].scope != model.mainBlock()) return true;
    Value place = 0;
    for (std::size_t i = 1; i < node.arguments.size(); ++i) {
        const Node& index = model[node.arguments[i]];
        // An index that is not one known number gives the element no slot of its own here. True
        // still counts it as settled, with -1 as its slot.
        if (index.kind != Node::number) return true;
        const double low = model.number(ranges[2 * i - 2]).low, high = model.number(ranges[2 * i - 1]).low;
        const Reals at = model.number(node.arguments[i]);
        if (!at.fixed() || at.low < low || at.low > high) return true;
        // Counts row by row. With ranges 1..3 and 0..4, the indexes 2 and 3 give 0 * 3 + 1 = 1 and
        // then 1 * 5 + 3 = 8. Unfolding::finishElement numbers places the same way, and both must
        // agree.
        place = place * static_cast<Value>(high - low + 1) + static_cast<Value>(at.low - low);
    }
    // Two nodes that name the same element share one slot.
    const auto [found, created] = slotOfElement.try_emplace({array, place}, static_cast<int>(slots.size()));
    slotOfNode[handle] = found->second;
    if (created) {
        slots.push_back({array, place});
        values->append(node.type, environment);
    }
    return true;
}

int System::slotOf(Handle node) {
    if (node >= slotOfNode.size()) placeVariables();
    return node < slotOfNode.size() ? slotOfNode[node] : -1;
}

void System::setTable(uir_table* table) {
    if (table == values.get() || table == nullptr) return;
    values.reset(table);
    values->current = true;
    // The table may have been made before later slots were added, so it is filled up to the
    // present number.
    for (std::size_t i = values->values.size(); i < slots.size(); ++i)
        values->append(model[slots[i].node].type, environment);
    // Numbers count as given from now on. Sets do not, because outgrown() answers true for a
    // written set and would force a new core.
    for (uir_value& value : values->values) value.written = value.type != Type::set;
}

// ---- the core

Core* System::core() {
    if (!unfolded) return nullptr;
    if (!built || outgrown()) build();
    return built.get();
}

// Narrower values fit the core, wider ones do not: after a first 0..10, the value 2..8 fits and
// 2..12 asks for another core. Empty bounds do not count as outside.
bool System::outgrown() const {
    for (std::size_t i = 0; i < first.size(); ++i) {
        const uir_value& value = values->values[i];
        if (!value.written) continue;
        if (value.type == Type::set) return true;
        const bool outside = value.bounds.low < first[i].bounds.low || value.bounds.high > first[i].bounds.high;
        if (outside && !value.bounds.empty()) return true;
    }
    return false;
}

void System::build() {
    built = std::make_unique<Core>();
    ++version;
    built->onStopRequest([this] { return abortRequested(); });
    Unfolding unfolding(model, *built, [this] { return abortRequested(); });

    variables.assign(slots.size(), -1);
    first.resize(slots.size());
    for (std::size_t i = 0; i < slots.size(); ++i) {
        const uir_value& value = values->values[i];
        if (value.written || !first[i].given) first[i].bounds = value.bounds;
        first[i].given |= value.written;
        if (value.type == Type::set) {
            unfolding.place(slots[i].node, *value.elements, first[i].given);
            continue;
        }
        Given given = givenAt(i);
        if (first[i].bounds.empty()) given = {-1, -valueLimit, valueLimit, false}; // the methods report it
        const Kind kind = value.type == Type::boolean ? Kind::boolean
                          : value.type == Type::real  ? Kind::real
                                                      : Kind::integer;
        variables[i] = built->newVariable(given.low, given.high, kind);
        if (model.isArray(slots[i].node))
            unfolding.place(slots[i].node, slots[i].element, variables[i]);
        else
            unfolding.place(slots[i].node, variables[i]);
    }
    // A stopped run leaves a core with part of the rules. Dropping it makes core() return null now
    // and build afresh at the next call.
    if (!unfolding.run()) {
        built.reset();
        return;
    }
    for (const auto& [element, x] : unfolding.elements()) {
        // Elements that first came up during unfolding, through indexes not known before, get
        // slots now. The four parallel lists have to grow together here.
        if (!slotOfElement.try_emplace(element, static_cast<int>(slots.size())).second) continue;
        slots.push_back({element.first, element.second});
        values->append(model[element.first].type, environment);
        first.push_back({values->values.back().bounds});
        variables.push_back(x);
    }
    wholes = unfolding.wholes();
    for (std::size_t i = 0; i < slots.size(); ++i) {
        uir_value& value = values->values[i];
        if (value.type != Type::set) continue;
        *value.elements = unfolding.setOf(slots[i].node);
        // Otherwise outgrown() would take the set for a new value and each call of core() would
        // build again.
        value.written = false;
    }
}

// ---- values, as the search sees them

Variable System::variableOf(unsigned handle) const {
    // Being const, this places no new nodes; a handle that has no place yet gives -1, as a set
    // does.
    const int slot = handle < slotOfNode.size() ? slotOfNode[handle] : -1;
    return slot >= 0 && slot < static_cast<int>(variables.size()) ? variables[slot] : -1;
}

Variable System::wholeOf(Variable real) const {
    const auto found = wholes.find(real);
    return found == wholes.end() ? -1 : found->second;
}

Given System::givenAt(std::size_t slot) const {
    const uir_value& value = values->values[slot];
    const Variable x = variables[slot];
    // The core counts reals in whole-numbered cells, so the bounds are turned into the cells that
    // hold them.
    if (value.type == Type::real) return {x, cellOf(value.bounds.low), cellOf(value.bounds.high), value.written};
    return {x, static_cast<Value>(value.bounds.low), static_cast<Value>(value.bounds.high), value.written};
}

void System::read(std::vector<Given>& given) const {
    given.clear();
    for (std::size_t i = 0; i < variables.size(); ++i)
        if (variables[i] >= 0) given.push_back(givenAt(i));
}

void System::write(uir_value& value, Value low, Value high) const {
    value.written = false;
    if (value.type != Type::real) {
        value.bounds = {static_cast<double>(low), static_cast<double>(high)};
        return;
    }
    const double bound = environment.real_bound;
    // From the lower edge of the first cell to the upper edge of the last, cut to the bound that
    // the environment sets for reals.
    value.bounds = {std::max(cellLow(low), -bound), std::min(cellHigh(high), bound)};
}

void System::store() {
    for (std::size_t i = 0; i < variables.size(); ++i)
        if (variables[i] >= 0) write(values->values[i], built->low(variables[i]), built->high(variables[i]));
}

// Both lists are indexed by core variable, not by slot. The caller owns the table returned.
uir_table* System::newTable(const std::vector<Value>& low, const std::vector<Value>& high) const {
    auto table = std::make_unique<uir_table>(*values);
    for (std::size_t i = 0; i < variables.size(); ++i)
        if (variables[i] >= 0) write(table->values[i], low[variables[i]], high[variables[i]]);
    return table.release();
}

} // namespace interval
