/*
 * Draws random formulas as trees, works them out with saturating 64-bit arithmetic, and turns the
 * same tree into solver nodes or text. FormulaSource goes down from truth or term with a falling
 * depth and leaves a Formula whose parts hold the operands. Evaluation, building and text share
 * one numbering of places: numbers first, then truths, then the counters of the loops around. The
 * random engine and the count of open loops belong to the source, so the order of the draws
 * decides which formula comes out.
 */
#include "interval/solver/model/tests/support/Formula.h"
#include "interval/solver/solver.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace {

unsigned function(const char* name) { return uir_parse_get_intrinsic_func(name); }

// A result held between -limit and limit can be negated or lose its sign without overflowing 64
// bits.
constexpr std::int64_t limit = (std::int64_t{1} << 62) - 1;

// What lies beyond the limit counts as the limit.
std::int64_t limited(__int128 value) { return static_cast<std::int64_t>(std::clamp<__int128>(value, -limit, limit)); }

// A negative exponent has a value only for the bases 1 and -1: (-1)^-3 is -1. Zero to the power 0
// is 1.
std::optional<std::int64_t> power(std::int64_t base, std::int64_t exponent) {
    if (exponent < 0 && std::abs(base) != 1) return std::nullopt;
    if (base == 0) return exponent == 0;
    if (std::abs(base) == 1) return exponent % 2 == 0 ? 1 : base;
    // The bases left here are at least 2 in size, and 2^62 is one past the limit. Adding the
    // remainder keeps the exponent odd or even: (-2)^101 takes 63 turns and ends at -limit,
    // (-2)^100 takes 62 and ends at limit.
    exponent = std::min(exponent, 62 + exponent % 2); // by then the limit is reached; more only changes the sign
    std::int64_t result = 1;
    for (; exponent > 0; --exponent) result = limited(__int128{result} * base);
    return result;
}

std::optional<std::int64_t> combine(unsigned code, std::int64_t x, std::int64_t y) {
    // The codes of abs and mod are looked up at run time, so they can't be cases of the switch.
    if (code == function("abs")) return std::abs(x);
    // Brings the result into 0..|y|-1 for either sign: -7 mod 3 gives -1 + 3 = 2, and 7 mod -3
    // gives (1 + 3) % 3 = 1.
    if (code == function("mod")) return y == 0 ? std::nullopt : std::optional((x % y + std::abs(y)) % std::abs(y));
    switch (code) {
    case op_plus:
        return limited(__int128{x} + y);
    case op_times:
        return limited(__int128{x} * y);
    case op_divide:
        // Only a division without remainder has a value: 6 / 2 is 3, 7 / 2 is undefined.
        return y != 0 && x % y == 0 ? std::optional(x / y) : std::nullopt;
    case op_minus:
        return limited(__int128{x} - y);
    case op_power:
        return power(x, y);
    case op_equal:
    case op_tie:
        return x == y;
    case op_not_equal:
        return x != y;
    case op_less:
        return x < y;
    case op_less_equal:
        return x <= y;
    case op_greater:
        return x > y;
    case op_greater_equal:
        return x >= y;
    case op_and:
        return x && y;
    case op_or:
        return x || y;
    case op_implies:
        return !x || y;
    case op_not:
        return !x;
    case op_positive_part:
        return std::max<std::int64_t>(x, 0);
    case op_minimum:
        return std::min(x, y);
    case op_maximum:
        return std::max(x, y);
    default:
        std::abort();
    }
}

// The code is the index, so the table has to follow the numbering of the operators. Whatever is
// written as a call, such as min or abs, must be sorted out before. "not " ends in a blank because
// its operand follows directly.
std::string sign(unsigned code) {
    static const std::array<const char*, 20> signs{"",   "",  "",   "",  "+",  "*", "/",   "-",  "^",  "=",
                                                   "!=", "<", "<=", ">", ">=", "=", "and", "or", "->", "not "};
    return signs[code];
}

} // namespace

bool Formula::isTruth() const {
    if (kind == loop) return code == op_and || code == op_or;
    // Relies on the operators numbered from op_equal to op_not being those that give truths.
    return kind == truthVariable || kind == membership || (kind == operation && code >= op_equal && code <= op_not);
}

std::optional<std::int64_t> Formula::at(const Values& values) const {
    if (kind == number) return value;
    if (kind == variable || kind == truthVariable) return values[value];
    if (kind == loop) {
        // The counter gets a new place at the end. That place is the one the body refers to only
        // if values holds exactly the numbers, the truths and the counters of the loops around.
        Values inner = values;
        inner.push_back(0);
        std::optional<std::int64_t> result;
        // These are the results of an empty range. Minimum and maximum have no neutral value, so
        // without a turn they stay undefined.
        if (code == op_and || code == op_times) result = 1;
        if (code == op_or || code == op_plus) result = 0;
        for (std::int64_t i = elements[0]; i <= elements[1]; ++i) {
            inner.back() = i;
            const auto turn = parts[0].at(inner);
            if (!turn) return std::nullopt;
            const bool first = i == elements[0] && (code == op_minimum || code == op_maximum);
            result = first ? turn : combine(code, *result, *turn);
            if (!result) return std::nullopt;
        }
        return result;
    }
    const auto a = parts[0].at(values);
    // Indexes count from 1, and numbers stand first in values. With three numbers, index 3 reads
    // values[2], while 0 and 4 are undefined.
    if (kind == element) return a && *a >= 1 && *a <= value ? std::optional(values[*a - 1]) : std::nullopt;
    if (kind == membership) {
        for (std::size_t i = 0; i < elements.size(); i += 2)
            if (a && *a >= elements[i] && *a <= elements[i + 1]) return 1;
        return 0;
    }
    const auto b = parts.size() > 1 ? parts[1].at(values) : 0;
    // An undefined operand stops at the nearest truth: in not (1 / 0 = 1) the comparison becomes
    // 0, and the not around it gives 1.
    if (!a || !b) return isTruth() ? std::optional<std::int64_t>(0) : std::nullopt;
    // Negation shares its code with subtraction. With the 0 put in for the missing operand,
    // combine would return a unchanged.
    return parts.size() == 1 && code == op_minus ? std::optional(-*a) : combine(code, *a, *b);
}

unsigned Formula::build(unsigned model, const std::vector<unsigned>& variables) const {
    if (kind == number) return uir_create_literal_int(model, static_cast<int>(value), static_cast<int>(value));
    if (kind == variable || kind == truthVariable) return variables[value];
    const unsigned a = parts[0].build(model, variables);
    if (kind == membership) { // one comparison for each end
        // Zero means that no run has been joined yet. The set {1..2, 5} becomes (a >= 1 and a <=
        // 2) or (a >= 5 and a <= 5), all on the same node a.
        unsigned any = 0;
        for (std::size_t i = 0; i < elements.size(); i += 2) {
            const auto end = [&](int k) {
                const int value = static_cast<int>(elements[i + k]);
                return uir_create_literal_int(model, value, value);
            };
            const unsigned run =
                uir_create_binary_op(model, op_and, uir_create_binary_op(model, op_greater_equal, a, end(0)),
                                     uir_create_binary_op(model, op_less_equal, a, end(1)));
            any = any ? uir_create_binary_op(model, op_or, any, run) : run;
        }
        return any;
    }
    if (parts.size() == 1) return uir_create_unary_op(model, code, a);
    return uir_create_binary_op(model, code, a, parts[1].build(model, variables));
}

std::string Formula::text(const std::vector<std::string>& names) const {
    if (kind == number) return value < 0 ? "(" + std::to_string(value) + ")" : std::to_string(value);
    const auto nameOf = [&](std::size_t place) {
        // Places behind the given names are loop counters, i0 for the outermost, so names must
        // cover all numbers and truths.
        return place < names.size() ? names[place] : "i" + std::to_string(place - names.size());
    };
    if (kind == variable || kind == truthVariable) return nameOf(value);
    if (kind == element) return "x[" + parts[0].text(names) + "]";
    if (kind == loop) {
        const char* word = code == op_and       ? "all"
                           : code == op_or      ? "exists"
                           : code == op_plus    ? "sum"
                           : code == op_times   ? "prod"
                           : code == op_minimum ? "min"
                                                : "max";
        return "(" + std::string(word) + " (" + nameOf(value) + " in " + std::to_string(elements[0]) + ".." +
               std::to_string(elements[1]) + ") " + parts[0].text(names) + ")";
    }
    const std::string a = parts[0].text(names);
    if (kind == membership) {
        std::string list;
        for (std::size_t i = 0; i < elements.size(); i += 2) {
            const std::string low = std::to_string(elements[i]), high = std::to_string(elements[i + 1]);
            list += (list.empty() ? "" : ", ") + (low == high ? low : low + ".." + high);
        }
        return "(" + a + " in {" + list + "})";
    }
    // Codes written as calls are handled before sign is asked, here and further down.
    if (code == op_positive_part) return "max(" + a + ", 0)";
    if (code == function("abs")) return "abs(" + a + ")";
    if (parts.size() == 1) return "(" + sign(code) + a + ")";
    const std::string b = parts[1].text(names);
    if (code == function("mod")) return "mod(" + a + ", " + b + ")";
    if (code == op_minimum) return "min(" + a + ", " + b + ")";
    if (code == op_maximum) return "max(" + a + ", " + b + ")";
    return "(" + a + " " + sign(code) + " " + b + ")";
}

// Callers pass the parts as braced lists, which C++ evaluates from left to right. The operands are
// therefore drawn in a fixed order, and a seed gives the same formula again.
Formula FormulaSource::operation(unsigned code, std::vector<Formula> parts) {
    Formula result;
    result.kind = Formula::operation;
    result.code = code;
    result.parts = std::move(parts);
    return result;
}

// The counter of a loop is one more variable within its body.
Formula FormulaSource::loop(unsigned code, int depth) {
    Formula result;
    result.kind = Formula::loop;
    result.code = code;
    // The place is taken before the body is drawn, so that the body can use the counter, and given
    // back after it. Otherwise later terms could name a counter that at has not added.
    result.value = numbers + truths + counters++;
    // Ranges have up to three turns, such as 2..4, and one in four is empty, such as 2..1.
    const int low = between(-1, 2);
    result.elements = {low, low + between(-1, 2)};
    result.parts = {code == op_and || code == op_or ? truth(depth - 1) : term(depth - 1)};
    --counters;
    return result;
}

// The depth falls with each level, which ends the recursion. From depth 1 down only a truth
// variable or a comparison is left, and the comparison may ask for terms of depth -1, which term
// treats like 0.
Formula FormulaSource::truth(int depth) {
    Formula result;
    if (withLoops && depth > 1 && between(0, 5) == 0) return loop(between(0, 1) ? op_and : op_or, depth);
    if (truths > 0 && (depth == 0 || between(0, 5) == 0)) {
        result.kind = Formula::truthVariable;
        result.value = numbers + between(0, truths - 1);
        return result;
    }
    const int choice = depth <= 1 ? 9 : between(0, 9);
    if (choice == 0) return operation(op_not, {truth(depth - 1)});
    if (choice <= 5) {
        constexpr unsigned codes[] = {op_and, op_or, op_implies, op_equal, op_not_equal};
        return operation(codes[choice - 1], {truth(depth - 1), truth(depth - 1)});
    }
    if (choice == 6) {
        result.kind = Formula::membership;
        result.parts = {term(depth - 1)};
        // Runs rise and don't overlap, but they can touch: after -4..-2 a step of 1 starts the
        // next at -1.
        for (int low = between(-4, 2), i = between(1, 3); i > 0; --i) {
            const int high = low + between(0, 2);
            result.elements.insert(result.elements.end(), {low, high});
            low = high + between(1, 3);
        }
        return result;
    }
    // Takes the codes from op_equal to op_tie as an unbroken range of comparisons.
    const unsigned code = static_cast<unsigned>(between(op_equal, op_tie));
    return operation(code, {term(depth - 1), term(depth - 1)});
}

// Needs at least one number among the variables, since a leaf is drawn from 0..numbers - 1.
Formula FormulaSource::term(int depth) {
    Formula result;
    if (counters > 0 && between(0, 3) == 0) {
        result.kind = Formula::variable;
        result.value = numbers + truths + between(0, counters - 1);
        return result;
    }
    if (withLoops && depth > 0 && between(0, 5) == 0) {
        constexpr unsigned codes[] = {op_plus, op_times, op_minimum, op_maximum};
        if (between(0, 1)) return loop(codes[between(0, 3)], depth);
        result.kind = Formula::element;
        result.value = numbers;
        result.parts = {term(depth - 1)};
        return result;
    }
    if (depth <= 0 || between(0, 3) == 0) {
        if (between(0, 3) == 0) {
            result.value = between(-4, 4);
            return result;
        }
        result.kind = Formula::variable;
        result.value = between(0, numbers - 1);
        return result;
    }
    switch (between(0, 13)) {
    case 0:
    case 1:
        return operation(op_plus, {term(depth - 1), term(depth - 1)});
    case 2:
        return operation(op_minus, {term(depth - 1), term(depth - 1)});
    case 3:
        return operation(op_minus, {term(depth - 1)});
    case 4:
    case 5:
        return operation(op_times, {term(depth - 1), term(depth - 1)});
    case 6:
        return operation(op_divide, {term(depth - 1), term(depth - 1)});
    case 7:
        // Depth 0 keeps the exponent to a single number, variable or counter.
        return operation(op_power, {term(depth - 1), term(0)});
    case 8:
        return operation(function("mod"), {term(depth - 1), term(depth - 1)});
    case 9:
        return operation(op_minimum, {term(depth - 1), term(depth - 1)});
    case 10:
        return operation(op_maximum, {term(depth - 1), term(depth - 1)});
    case 11:
        return operation(function("abs"), {term(depth - 1)});
    case 12:
        return operation(op_positive_part, {term(depth - 1)});
    default:
        return operation(op_plus, {term(depth - 1), truth(depth - 1)}); // truths count as 0 and 1
    }
}
