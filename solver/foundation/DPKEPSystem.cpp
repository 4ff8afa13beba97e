/*
 * Holds the values of all variables and translates between them and the unknowns: steps along
 * unknowns become new values, and derivatives by variables become derivatives by unknowns.
 * Directions, turned variables and definitions are declared first; Finish() then numbers the
 * remaining unknowns and builds the lists on which the rest relies. After SetValues() or Move()
 * with Follow(), residuals, slopes and curvature can be read. The derivatives are gathered in
 * byVariable_ and byUnknown_, which have to be all 0 again when a method returns, or the next
 * equation would inherit slopes.
 */
#include "solver/foundation/DPKEPSystem.h"

#include <algorithm>
#include <cmath>
#include <utility>

DPKEPSystem::DPKEPSystem(unsigned variableCount)
    : x_(variableCount),
      known_(variableCount),
      nonNegative_(variableCount),
      dependences_(variableCount),
      definitionOf_(variableCount, -1),
      isNeeded_(variableCount),
      byVariable_(variableCount) {}

bool DPKEPSystem::AddDirection(int cos, int sin) {
    if (cos == sin || known_[cos] || known_[sin] || dependences_[cos].turn >= 0 || dependences_[sin].turn >= 0)
        return false;
    int turn = UnknownCount();
    unknowns_.push_back({.cos = cos, .sin = sin});
    // With a = 1 for the cosine and b = 1 for the sine, Rate() needs no special case for the
    // direction's own two variables.
    dependences_[cos] = {.turn = turn, .a = 1.0};
    dependences_[sin] = {.turn = turn, .b = 1.0};
    return true;
}

bool DPKEPSystem::AddTurned(int variable, int cos, double a, double b) {
    const int turn = dependences_[cos].turn;
    if (turn < 0 || known_[variable] || dependences_[variable].turn >= 0) return false;
    dependences_[variable] = {.turn = turn, .a = a, .b = b, .isTurned = true};
    return true;
}

bool DPKEPSystem::IsDirection(int cos, int sin) const {
    if (known_[cos] && known_[sin]) return true;
    int turn = dependences_[cos].turn;
    // Two turned variables count as one direction as soon as they turn with the same unknown;
    // their factors are not compared.
    if (dependences_[cos].isTurned) return dependences_[sin].isTurned && dependences_[sin].turn == turn;
    return turn >= 0 && (unknowns_[turn].cos == cos ? unknowns_[turn].sin == sin
                                                    : unknowns_[turn].cos == sin && unknowns_[turn].sin == cos);
}

void DPKEPSystem::Carry(int variable, int cos) {
    if (known_[variable] || definitionOf_[variable] >= 0 || dependences_[cos].isTurned) return;
    // The first direction stays; a later call for another changes nothing. The factors a and b are
    // still 0, so the turn doesn't move the variable until SetLever() gives them.
    if (dependences_[variable].turn < 0) dependences_[variable].turn = dependences_[cos].turn;
}

bool DPKEPSystem::Define(int variable, const DPKEPFunction* function, double slope, bool isPlace) {
    const auto isFree = [this](int v) { return !known_[v] && dependences_[v].turn < 0 && definitionOf_[v] < 0; };
    // A variable that an earlier definition needs is refused. So each definition uses only
    // variables defined before it: there are no circles, and one pass in ascending order brings
    // all up to date.
    if (!isFree(variable) || isNeeded_[variable] || nonNegative_[variable] || slope == 0) return false;
    std::vector<int> others;
    function->CollectVariables(others);
    for (int other : others) isNeeded_[other] = 1;
    definitionOf_[variable] = DefinitionCount();
    definitions_.push_back({variable, function, slope, isPlace});
    return true;
}

// Goes from functions to all that they depend on.
class DPKEPSystem::Tracing {
public:
    // Of each function a row: the variables where it ends, the definitions in between, and the unknowns.
    struct Rows {
        DPKLists &variables, &definitions, &unknowns;
    };

    Tracing(const DPKEPSystem& system, const DPKLists& variableUnknowns)
        : system_(system),
          variableUnknowns_(variableUnknowns),
          metBy_(system.definitions_.empty() ? 0 : system.x_.size(), -1),
          reachedBy_(system.unknowns_.size(), -1) {}

    void Add(const DPKEPFunction& function, const Rows& rows) {
        std::vector<int>& variables = rows.variables.Open();
        const std::size_t first = variables.size();
        function.CollectVariables(variables);
        if (!system_.definitions_.empty()) Resolve(variables, first, rows.definitions.Open());
        for (std::size_t i = first; i < variables.size(); ++i)
            for (int unknown : variableUnknowns_[variables[i]])
                if (std::exchange(reachedBy_[unknown], number_) != number_) rows.unknowns.Open().push_back(unknown);
        for (DPKLists* lists : {&rows.variables, &rows.definitions, &rows.unknowns}) lists->Close();
        ++number_;
    }

private:
    // What is defined by others makes way for them.
    void Resolve(std::vector<int>& variables, std::size_t first, std::vector<int>& definitions) {
        // The last entry takes the place of one that is removed, and i stays where it is so that
        // this entry is looked at too. Variables that a definition brings in are appended and
        // resolved in the same loop, through any depth of definitions. One met before is dropped,
        // which also ends the search at a defined variable that its own function names again.
        for (std::size_t i = first; i < variables.size();) {
            const int variable = variables[i], definition = system_.definitionOf_[variable];
            const bool isNew = std::exchange(metBy_[variable], number_) != number_;
            if (isNew && definition < 0) {
                ++i;
                continue;
            }
            variables[i] = variables.back();
            variables.pop_back();
            if (!isNew) continue;
            definitions.push_back(definition);
            system_.definitions_[definition].function->CollectVariables(variables);
        }
    }

    const DPKEPSystem& system_;
    const DPKLists& variableUnknowns_;
    int number_ = 0;                     // of the function
    std::vector<int> metBy_, reachedBy_; // the last function that came to a variable, to an unknown
};

// Variables that neither turn with a direction nor follow others are unknowns themselves.
void DPKEPSystem::AddOwnUnknowns() {
    for (int i = 0; i < static_cast<int>(x_.size()); ++i) {
        // A carried variable has a turn as well but is neither cosine nor sine of it, so it still
        // gets an unknown of its own for its shift.
        bool isDirection = dependences_[i].turn >= 0 &&
                           (unknowns_[dependences_[i].turn].cos == i || unknowns_[dependences_[i].turn].sin == i);
        if (known_[i] || isDirection || dependences_[i].isTurned || definitionOf_[i] >= 0) continue;
        dependences_[i].own = UnknownCount();
        unknowns_.push_back({.variable = i});
    }
}

void DPKEPSystem::Finish() {
    // Has to come first: the lists below are sized by the number of unknowns, which is final only
    // now.
    AddOwnUnknowns();
    byUnknown_.assign(unknowns_.size(), 0.0);

    DPKLists variableUnknowns;
    // Each variable closes a row, even an empty one, so that row numbers remain variable numbers.
    // Known and defined variables have empty rows.
    for (const Dependence& d : dependences_) {
        if (d.own >= 0) variableUnknowns.Open().push_back(d.own);
        if (d.turn >= 0) variableUnknowns.Open().push_back(d.turn);
        variableUnknowns.Close();
    }
    unknownVariables_.Transpose(variableUnknowns, UnknownCount());

    Tracing tracing(*this, variableUnknowns);
    for (DPKLists* lists : {&equationVariables_, &equationDefinitions_, &equationUnknowns_}) lists->Clear();
    for (const DPKEPFunction* function : functions_)
        tracing.Add(*function, {equationVariables_, equationDefinitions_, equationUnknowns_});
    unknownEquations_.Transpose(equationUnknowns_, UnknownCount());

    DPKLists definitionUnknowns;
    for (DPKLists* lists : {&definitionVariables_, &definitionDefinitions_}) lists->Clear();
    for (const Definition& definition : definitions_)
        tracing.Add(*definition.function, {definitionVariables_, definitionDefinitions_, definitionUnknowns});
    unknownDefinitions_.Transpose(definitionUnknowns, UnknownCount());

    if (definitions_.empty()) return;
    // PassOn() walks these rows backwards and needs them ascending, but tracing lists definitions
    // in the order in which it met them.
    equationDefinitions_.SortRows();
    definitionDefinitions_.SortRows();
}

void DPKEPSystem::SetLever(int variable, int cos, double a, double b) {
    Dependence& d = dependences_[variable];
    // A variable has its own unknown only after Finish(); before that, this does nothing.
    if (d.own < 0 || d.turn < 0) return;
    // The unknown may have stored the pair the other way round. Then the caller's cosine is its
    // sine, and a = 2, b = 3 are kept as a = 3, b = 2.
    bool swapped = unknowns_[d.turn].cos != cos;
    d.a = swapped ? b : a;
    d.b = swapped ? a : b;
}

void DPKEPSystem::SetRadius(int cos, double radius) {
    constexpr double leastRadius = 1e-6; // what lies in one place has none but for rounding
    if (dependences_[cos].turn >= 0 && !dependences_[cos].isTurned && radius > leastRadius && std::isfinite(radius))
        unknowns_[dependences_[cos].turn].radius = radius;
}

void DPKEPSystem::SetLine(int cos, double reach, bool isLoose) {
    if (dependences_[cos].turn < 0 || dependences_[cos].isTurned) return;
    unknowns_[dependences_[cos].turn].reach = reach;
    unknowns_[dependences_[cos].turn].isLoose = isLoose;
}

int DPKEPSystem::PlainVariable(int unknown) const {
    const int variable = unknowns_[unknown].variable;
    return variable >= 0 && dependences_[variable].turn < 0 ? variable : -1;
}

double DPKEPSystem::LooseTurn(int unknown, const std::vector<double>& valuesBefore) const {
    const Unknown& u = unknowns_[unknown];
    // Only SetLine() makes an unknown loose, and only a direction, so the indices are never -1
    // here. A quarter turn gives about 1.41, a half turn 2.
    return u.isLoose ? std::hypot(x_[u.cos] - valuesBefore[u.cos], x_[u.sin] - valuesBefore[u.sin]) : 0;
}

double DPKEPSystem::Swing(int unknown, const std::vector<double>& valuesBefore) const {
    const Unknown& u = unknowns_[unknown];
    return u.reach > 0 ? u.reach * std::hypot(x_[u.cos] - valuesBefore[u.cos], x_[u.sin] - valuesBefore[u.sin]) : 0;
}

bool DPKEPSystem::IsAnyLengthLost(const std::vector<double>& valuesBefore) const {
    constexpr double allButLost = 0.1;
    // A length that went from 5 to 0.4 is lost, as 0.4 < 0.5. One that was 0 before never counts,
    // since nothing is less than 0 here.
    for (std::size_t i = 0; i < x_.size(); ++i)
        if (nonNegative_[i] && !known_[i] && std::fabs(x_[i]) < allButLost * std::fabs(valuesBefore[i])) return true;
    return false;
}

int DPKEPSystem::UnknownOf(int variable) const {
    const Dependence& d = dependences_[variable];
    // For a carried variable this is its shift, not the direction that carries it. Known and
    // defined variables give -1.
    return d.own >= 0 ? d.own : d.turn;
}

void DPKEPSystem::SetTag(int variable, int tag) {
    int unknown = UnknownOf(variable);
    // Several variables can share one direction; the largest of their tags stays.
    if (unknown >= 0) unknowns_[unknown].tag = std::max(unknowns_[unknown].tag, tag);
}

void DPKEPSystem::SetDerived(int variable) {
    if (const int unknown = UnknownOf(variable); unknown >= 0) unknowns_[unknown].isDerived = true;
}

void DPKEPSystem::SetResting(int x, int y) {
    const int first = UnknownOf(x), second = UnknownOf(y);
    // Either both coordinates are linked or neither: a point of which one coordinate is known,
    // defined or carried has no partner to rest with.
    if (first < 0 || second < 0 || PlainVariable(first) != x || PlainVariable(second) != y) return;
    unknowns_[first].restsWith = second;
    unknowns_[second].restsWith = first;
}

void DPKEPSystem::SetValues(const double* values) {
    std::copy(values, values + x_.size(), x_.begin());
    for (const Unknown& u : unknowns_) {
        if (u.variable >= 0) {
            if (nonNegative_[u.variable]) x_[u.variable] = std::fabs(x_[u.variable]);
            continue;
        }
        double length = std::hypot(x_[u.cos], x_[u.sin]);
        // The pair (3, 4) becomes (0.6, 0.8). One without a usable length becomes (1, 0), so that
        // no division by 0 spreads into the values.
        bool usable = length > 0.0 && std::isfinite(length);
        x_[u.cos] = usable ? x_[u.cos] / length : 1.0;
        x_[u.sin] = usable ? x_[u.sin] / length : 0.0;
    }
    // Only now have the directions length 1. The values given for turned variables are
    // overwritten, and definitions come last because they may use any of these.
    for (std::size_t v = 0; v < x_.size(); ++v)
        if (const Dependence& d = dependences_[v]; d.isTurned)
            x_[v] = d.a * x_[unknowns_[d.turn].cos] + d.b * x_[unknowns_[d.turn].sin];
    Follow();
}

void DPKEPSystem::Follow() {
    for (int d = 0; d < DefinitionCount(); ++d) Follow(d);
}

void DPKEPSystem::Follow(int definition) {
    const auto& [variable, function, slope, isPlace] = definitions_[definition];
    // The function is linear in this variable, so its value at 0 is all the rest of it. With slope
    // 2 and a rest of -6 the variable becomes 3. Without the 0, its old value would count too.
    x_[variable] = 0;
    x_[variable] = -function->Value(x_.data()) / slope;
}

void DPKEPSystem::Move(int unknown, double step) {
    const Unknown& u = unknowns_[unknown];
    if (u.variable >= 0) {
        double& x = x_[u.variable];
        x += step;
        // A length that would fall below 0 is reflected: 0.2 with a step of -0.5 becomes 0.3. So
        // the opposite step doesn't always undo a move; PutBack() does.
        if (nonNegative_[u.variable]) x = std::fabs(x);
        return;
    }
    // Steps of a direction are measured as lengths at its radius: with radius 5, a step of 0.1
    // turns by 0.02 radians.
    double angle = step / u.radius, c = x_[u.cos], s = x_[u.sin];
    double newC = c * std::cos(angle) - s * std::sin(angle), newS = s * std::cos(angle) + c * std::sin(angle);
    double length = std::sqrt(newC * newC + newS * newS); // many small turns would otherwise wear the length away
    newC /= length;
    newS /= length;
    for (int v : VariablesOf(unknown)) {
        if (v == u.cos || v == u.sin) continue;
        // Adding only the change keeps the shift that a carried variable has by its own unknown.
        x_[v] += dependences_[v].a * (newC - c) + dependences_[v].b * (newS - s);
    }
    x_[u.cos] = newC;
    x_[u.sin] = newS;
}

void DPKEPSystem::PutBack(std::span<const int> unknowns, const std::vector<double>& values) {
    for (int u : unknowns) {
        // A variable that two unknowns move goes back entirely, even if only one of them is given.
        for (int v : VariablesOf(u)) x_[v] = values[v];
        for (int d : DefinitionsOf(u)) x_[DefinedBy(d)] = values[DefinedBy(d)];
    }
}

double DPKEPSystem::FarthestWay(std::span<const int> unknowns, const std::vector<double>& valuesBefore) const {
    double farthest = 0;
    const auto count = [&](int variable) {
        farthest = std::max(farthest, std::fabs(x_[variable] - valuesBefore[variable]));
    };
    for (const int unknown : unknowns) {
        // Carried variables and directions are not counted themselves, only through the places
        // that they define. These must have followed before.
        if (const int variable = PlainVariable(unknown); variable >= 0) count(variable);
        for (const int definition : DefinitionsOf(unknown))
            if (IsPlace(definition)) count(DefinedBy(definition));
    }
    return farthest;
}

// How fast a variable changes with the unknown that turns it.
double DPKEPSystem::Rate(const Dependence& d) const {
    const Unknown& u = unknowns_[d.turn];
    // The derivative of a*cos + b*sin by the angle, divided by the radius because steps are
    // lengths. For a = 1, b = 0, sine 0.8 and radius 2 it is -0.4.
    return (d.b * x_[u.cos] - d.a * x_[u.sin]) / u.radius;
}

double DPKEPSystem::Residual(int equation) const {
    const double value = functions_[equation]->Value(x_.data());
    // A limit that isn't pressed holds at -3 and counts as 0; at 2 it counts as 2. Once pressed,
    // -3 is an error like any other.
    if (value < 0 && isOneSided_[equation]) return 0;
    return std::isfinite(value) ? value : HUGE_VAL;
}

// Slopes along defined variables become slopes along those that define them. Calls visit(definition, factor) with what
// its function thereby counts.
template <class Visit>
void DPKEPSystem::PassOn(std::span<const int> definitions, const Visit& visit) {
    // Later definitions may lean on earlier ones, so the slope along a defined variable is
    // complete only when all behind it have been passed on.
    for (auto d = definitions.rbegin(); d != definitions.rend(); ++d) {
        const auto& [variable, function, slope, isPlace] = definitions_[*d];
        // Where the function stays 0, the variable changes by -1 / slope times what the other
        // variables add to it. A slope of 6 along a variable defined with slope 2 gives the factor
        // -3.
        const double factor = -byVariable_[variable] / slope;
        if (factor != 0) function->AddGradient(x_.data(), factor, byVariable_.data());
        // The function's gradient has a part along the variable itself, which cancels this slope
        // but for rounding. Setting it to 0 leaves no remainder for the next equation.
        byVariable_[variable] = 0;
        visit(*function, factor);
    }
}

void DPKEPSystem::Slopes(int equation, double* slopes) {
    if (isOneSided_[equation] && Residual(equation) == 0) {
        std::fill_n(slopes, equationUnknowns_[equation].size(), 0.0);
        return;
    }
    functions_[equation]->AddGradient(x_.data(), 1.0, byVariable_.data());
    PassOn(equationDefinitions_[equation], [](const DPKEPFunction&, double) {});
    for (int v : equationVariables_[equation]) {
        // Taking the slope out clears the entry and also lets a variable that is listed twice
        // count once.
        double slope = std::exchange(byVariable_[v], 0.0);
        const Dependence& d = dependences_[v];
        if (d.own >= 0) byUnknown_[d.own] += slope;
        if (d.turn >= 0) byUnknown_[d.turn] += slope * Rate(d);
    }
    for (int u : equationUnknowns_[equation]) *slopes++ = std::exchange(byUnknown_[u], 0.0);
}

// How fast a variable changes with the unknowns.
void DPKEPSystem::CollectRates(int variable, Rates& rates) {
    const Dependence& d = dependences_[variable];
    if (d.own >= 0) rates.push_back({d.own, 1});
    if (d.turn >= 0) rates.push_back({d.turn, Rate(d)});
    const int definition = definitionOf_[variable];
    if (definition < 0) return;
    // Starting with slope 1 along the variable itself, PassOn() leaves its derivatives along the
    // variables where the definition ends. These are not defined themselves, so the recursion
    // below goes only one level deep.
    byVariable_[variable] = 1;
    PassOn(definitionDefinitions_[definition], [](const DPKEPFunction&, double) {});
    for (int v : definitionVariables_[definition]) {
        const double slope = std::exchange(byVariable_[v], 0.0);
        const std::size_t first = rates.size();
        CollectRates(v, rates);
        for (std::size_t i = first; i < rates.size(); ++i) rates[i].second *= slope;
    }
}

// With x(u) the variables as functions of the unknowns, d2f/du2 = x'^T (d2f/dx2) x' + (df/dx) x''.
void DPKEPSystem::AddCurvature(int equation, double factor, std::vector<EPEntry>& entries) {
    bending_.clear();
    functions_[equation]->AddHessian(x_.data(), factor, bending_);
    functions_[equation]->AddGradient(x_.data(), factor, byVariable_.data());
    // A definition that bends adds its own second derivatives, weighted by the factor with which
    // the slope is passed on through it.
    PassOn(equationDefinitions_[equation],
           [&](const DPKEPFunction& definition, double part) { definition.AddHessian(x_.data(), part, bending_); });
    for (int v : equationVariables_[equation]) {
        double slope = std::exchange(byVariable_[v], 0.0);
        const Dependence& d = dependences_[v];
        if (d.turn < 0) continue;
        const Unknown& u = unknowns_[d.turn];
        // The second derivative of a*cos + b*sin by the angle is its negative; the radius enters
        // squared. For a = 1, b = 0, cosine 0.6 and radius 2 this is -0.15. Shifts are linear and
        // add nothing.
        double bend = -(d.a * x_[u.cos] + d.b * x_[u.sin]) / (u.radius * u.radius);
        entries.push_back({d.turn, d.turn, slope * bend});
    }
    // Has to follow the loop above, which empties byVariable_: CollectRates() uses the same list
    // and would mix in slopes that are left there.
    for (const EPEntry& e : bending_) {
        rowRates_.clear();
        columnRates_.clear();
        CollectRates(e.row, rowRates_);
        CollectRates(e.column, columnRates_);
        // The same pair of unknowns can appear in several entries; their sum is the derivative.
        for (const auto& [row, a] : rowRates_)
            for (const auto& [column, b] : columnRates_) entries.push_back({row, column, e.value * a * b});
    }
}
