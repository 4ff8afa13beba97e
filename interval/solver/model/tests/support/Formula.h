#pragma once
#include <cstdint>
#include <optional>
#include <random>
#include <string>
#include <vector>

// A random formula over a few variables that can be worked out for given values, built by calls, or written as text.
// It is the judge of what the solver answers, and shares nothing with it.

struct Formula {
    using Values = std::vector<std::int64_t>;

    enum Kind { number, variable, truthVariable, operation, membership, element, loop };
    Kind kind = number;
    unsigned code = 0;
    std::int64_t value = 0; // of a number; the place of a variable; how many elements the array x has
    std::vector<Formula> parts;
    std::vector<std::int64_t> elements; // of a set, in pairs: runs; the range of a loop

    // Numbers are elements of an array in texts: x[1], x[2]. Loops and indexes that are worked out stand in texts only.

    bool isTruth() const;

    // Whole numbers; truths are 0 and 1. None: undefined. The smallest truth around an undefined term is false.
    std::optional<std::int64_t> at(const Values& values) const;

    unsigned build(unsigned model, const std::vector<unsigned>& variables) const;
    std::string text(const std::vector<std::string>& names) const;
};

class FormulaSource {
public:
    // Numbers come first among the variables, then truths.
    FormulaSource(unsigned seed, int numbers, int truths, bool withLoops = false)
        : random(seed), numbers(numbers), truths(truths), withLoops(withLoops) {}

    Formula truth(int depth);
    Formula term(int depth);
    int between(int low, int high) { return std::uniform_int_distribution<int>(low, high)(random); }

private:
    Formula operation(unsigned code, std::vector<Formula> parts);

    std::mt19937 random;
    int numbers, truths;
    bool withLoops;
    int counters = 0; // of the loops around: they stand behind all other variables

    Formula loop(unsigned code, int depth);
};
