#pragma once
#include "interval/solver/core/RoundedSimplex.h"
#include "interval/solver/core/Simplex.h"
#include "interval/solver/model/RealProduct.h"
#include <map>
#include <set>

// Sums of reals taken together: x >= y + 0.1 and y >= x + 0.1 can't both hold.
//
// One after the other they push their bounds on for ever, and splitting finds a new piece each time. Added up they are
// impossible at once, whatever x and y are. In whole numbers, so that nothing is rounded: decimals stand for what they
// say, and x < y < x is refuted though the accuracy sees no difference. Asked whenever another condition holds.
//
// It also leads to solutions: bounds and halves come near the best mixture of ten things only slice by slice, while the
// best point that keeps to all sums is known at once. That is looked for in doubles, with all whole numbers and reals
// anywhere within their limits; a refutation on the way counts only if it is one in whole numbers, too.
namespace interval {

class RealSystem final : public Statement {
public:
    // Once all is stated: what is known of the whole numbers among them counts, too.
    static void post(Core& core, std::vector<RealRow> rows, const std::vector<RealProduct>& products);

    bool propagate(Core& core) override;
    bool minimise(Core& core, Variable real) override;

private:
    RealSystem(const Core& core, std::vector<RealRow> rows, std::vector<RealProduct> products);

    std::vector<RealRow> rows; // behind the given ones those around products
    std::size_t givenRows;
    std::vector<RealProduct> products;
    std::vector<Variable> variables;
    std::map<Variable, int> places;
    Value unit = 1;                    // so many are 1
    std::vector<Simplex::Span> limits; // of the variables, then of the sums
    std::optional<Simplex> simplex;    // none: the numbers grew too large
    std::vector<Value> proof;          // of the last contradiction
    // Leads the search to values of reals that follow from nothing else; mostly none.
    std::optional<RoundedSimplex> leader;
    std::set<Variable> objectives; // that it watches

    static void postAll(Core& core, const std::vector<RealRow>& rows, const std::vector<RealProduct>& products);
    int placeOf(Variable x);
    std::vector<Summand> byPlaces(std::vector<Summand> parts);
    std::vector<std::vector<Summand>> sumsByPlaces();
    bool lead(const Core& core);
    void chooseUnit(const Core& core);
    Value lowInUnits(const Core& core, Side side, Value bound) const;
    void readLimits(const Core& core, bool withReals);
    bool askExactly();
    bool findPoint();
    std::vector<double> bestPoint(const Core& core);
    bool encloseProducts(const Core& core, const std::vector<double>& point);
    void dropRows(const Core& core);
    void proposePoint(Core& core, const std::vector<double>& point);
    Literal splitProduct(const Core& core, const std::vector<double>& point) const;
    Literal roundWhole(const Core& core, const std::vector<double>& point) const;
    std::optional<__int128> spare() const;
    Literals reason(const Core& core) const;
};

} // namespace interval
