#include "solver/foundation/DPKEPSystem.h"

#include <algorithm>
#include <cmath>
#include <utility>

DPKEPSystem::DPKEPSystem(unsigned variableCount)
    : x_(variableCount),
      known_(variableCount),
      nonNegative_(variableCount),
      dependences_(variableCount),
      byVariable_(variableCount) {}

bool DPKEPSystem::AddDirection(int cos, int sin) {
    if (cos == sin || known_[cos] || known_[sin] || dependences_[cos].turn >= 0 || dependences_[sin].turn >= 0)
        return false;
    int turn = UnknownCount();
    unknowns_.push_back({.cos = cos, .sin = sin});
    dependences_[cos] = {.turn = turn, .a = 1.0};
    dependences_[sin] = {.turn = turn, .b = 1.0};
    return true;
}

bool DPKEPSystem::IsDirection(int cos, int sin) const {
    if (known_[cos] && known_[sin]) return true;
    int turn = dependences_[cos].turn;
    return turn >= 0 && (unknowns_[turn].cos == cos ? unknowns_[turn].sin == sin
                                                    : unknowns_[turn].cos == sin && unknowns_[turn].sin == cos);
}

void DPKEPSystem::Carry(int variable, int cos) {
    if (!known_[variable] && dependences_[variable].turn < 0) dependences_[variable].turn = dependences_[cos].turn;
}

void DPKEPSystem::Finish() {
    const int variables = static_cast<int>(x_.size());
    for (int i = 0; i < variables; ++i) {
        bool isDirection = dependences_[i].turn >= 0 &&
                           (unknowns_[dependences_[i].turn].cos == i || unknowns_[dependences_[i].turn].sin == i);
        if (known_[i] || isDirection) continue;
        dependences_[i].own = UnknownCount();
        unknowns_.push_back({.variable = i});
    }
    byUnknown_.assign(unknowns_.size(), 0.0);

    DPKLists variableUnknowns;
    for (const Dependence& d : dependences_) {
        if (d.own >= 0) variableUnknowns.Open().push_back(d.own);
        if (d.turn >= 0) variableUnknowns.Open().push_back(d.turn);
        variableUnknowns.Close();
    }
    unknownVariables_.Transpose(variableUnknowns, UnknownCount());

    equationVariables_.Clear();
    equationUnknowns_.Clear();
    std::vector<int> seenBy(unknowns_.size(), -1);
    for (int e = 0; e < EquationCount(); ++e) {
        functions_[e]->CollectVariables(equationVariables_.Open());
        equationVariables_.Close();
        for (int v : equationVariables_[e])
            for (int u : variableUnknowns[v])
                if (seenBy[u] != e) {
                    seenBy[u] = e;
                    equationUnknowns_.Open().push_back(u);
                }
        equationUnknowns_.Close();
    }
    unknownEquations_.Transpose(equationUnknowns_, UnknownCount());
}

void DPKEPSystem::SetLever(int variable, int cos, double a, double b) {
    Dependence& d = dependences_[variable];
    if (d.own < 0 || d.turn < 0) return;
    bool swapped = unknowns_[d.turn].cos != cos;
    d.a = swapped ? b : a;
    d.b = swapped ? a : b;
}

std::pair<double, double> DPKEPSystem::LeverOf(int variable, int cos) const {
    const Dependence& d = dependences_[variable];
    const bool isSwapped = d.turn >= 0 && unknowns_[d.turn].cos != cos;
    return isSwapped ? std::pair(d.b, d.a) : std::pair(d.a, d.b);
}

void DPKEPSystem::SetRadius(int cos, double radius) {
    constexpr double leastRadius = 1e-6; // what lies in one place has none but for rounding
    if (dependences_[cos].turn >= 0 && radius > leastRadius && std::isfinite(radius))
        unknowns_[dependences_[cos].turn].radius = radius;
}

void DPKEPSystem::SetLoose(int cos, bool isLoose) {
    if (dependences_[cos].turn >= 0) unknowns_[dependences_[cos].turn].isLoose = isLoose;
}

int DPKEPSystem::PlainVariable(int unknown) const {
    const int variable = unknowns_[unknown].variable;
    return variable >= 0 && dependences_[variable].turn < 0 ? variable : -1;
}

double DPKEPSystem::LooseTurn(int unknown, const std::vector<double>& valuesBefore) const {
    const Unknown& u = unknowns_[unknown];
    return u.isLoose ? std::hypot(x_[u.cos] - valuesBefore[u.cos], x_[u.sin] - valuesBefore[u.sin]) : 0;
}

bool DPKEPSystem::IsAnyLengthLost(const std::vector<double>& valuesBefore) const {
    constexpr double allButLost = 0.1;
    for (std::size_t i = 0; i < x_.size(); ++i)
        if (nonNegative_[i] && !known_[i] && std::fabs(x_[i]) < allButLost * std::fabs(valuesBefore[i])) return true;
    return false;
}

int DPKEPSystem::UnknownOf(int variable) const {
    const Dependence& d = dependences_[variable];
    return d.own >= 0 ? d.own : d.turn;
}

void DPKEPSystem::SetTag(int variable, int tag) {
    int unknown = UnknownOf(variable);
    if (unknown >= 0) unknowns_[unknown].tag = std::max(unknowns_[unknown].tag, tag);
}

void DPKEPSystem::SetDerived(int variable) {
    if (const int unknown = UnknownOf(variable); unknown >= 0) unknowns_[unknown].isDerived = true;
}

void DPKEPSystem::SetValues(const double* values) {
    std::copy(values, values + x_.size(), x_.begin());
    for (const Unknown& u : unknowns_) {
        if (u.variable >= 0) {
            if (nonNegative_[u.variable]) x_[u.variable] = std::fabs(x_[u.variable]);
            continue;
        }
        double length = std::hypot(x_[u.cos], x_[u.sin]);
        bool usable = length > 0.0 && std::isfinite(length);
        x_[u.cos] = usable ? x_[u.cos] / length : 1.0;
        x_[u.sin] = usable ? x_[u.sin] / length : 0.0;
    }
}

void DPKEPSystem::Move(int unknown, double step) {
    const Unknown& u = unknowns_[unknown];
    if (u.variable >= 0) {
        double& x = x_[u.variable];
        x += step;
        if (nonNegative_[u.variable]) x = std::fabs(x);
        return;
    }
    double angle = step / u.radius, c = x_[u.cos], s = x_[u.sin];
    double newC = c * std::cos(angle) - s * std::sin(angle), newS = s * std::cos(angle) + c * std::sin(angle);
    double length = std::hypot(newC, newS); // many small turns would otherwise wear the length away
    newC /= length;
    newS /= length;
    for (int v : VariablesOf(unknown)) {
        if (v == u.cos || v == u.sin) continue;
        x_[v] += dependences_[v].a * (newC - c) + dependences_[v].b * (newS - s);
    }
    x_[u.cos] = newC;
    x_[u.sin] = newS;
}

void DPKEPSystem::PutBack(std::span<const int> unknowns, const std::vector<double>& values) {
    for (int u : unknowns)
        for (int v : VariablesOf(u)) x_[v] = values[v];
}

// How fast a variable changes with the unknown that turns it.
double DPKEPSystem::Rate(const Dependence& d) const {
    const Unknown& u = unknowns_[d.turn];
    return (d.b * x_[u.cos] - d.a * x_[u.sin]) / u.radius;
}

double DPKEPSystem::Residual(int equation) const {
    double value = functions_[equation]->Value(x_.data());
    return std::isfinite(value) ? value : HUGE_VAL;
}

void DPKEPSystem::Slopes(int equation, double* slopes) {
    functions_[equation]->AddGradient(x_.data(), 1.0, byVariable_.data());
    for (int v : equationVariables_[equation]) {
        double slope = std::exchange(byVariable_[v], 0.0);
        const Dependence& d = dependences_[v];
        if (d.own >= 0) byUnknown_[d.own] += slope;
        if (d.turn >= 0) byUnknown_[d.turn] += slope * Rate(d);
    }
    for (int u : equationUnknowns_[equation]) *slopes++ = std::exchange(byUnknown_[u], 0.0);
}

// With x(u) the variables as functions of the unknowns, d2f/du2 = x'^T (d2f/dx2) x' + (df/dx) x''.
void DPKEPSystem::AddCurvature(int equation, double factor, std::vector<EPEntry>& entries) {
    std::vector<EPEntry> byVariables;
    functions_[equation]->AddHessian(x_.data(), factor, byVariables);
    for (const EPEntry& e : byVariables) {
        const Dependence &p = dependences_[e.row], &q = dependences_[e.column];
        if (p.own >= 0 && q.own >= 0) entries.push_back({p.own, q.own, e.value});
        if (p.own >= 0 && q.turn >= 0) entries.push_back({p.own, q.turn, e.value * Rate(q)});
        if (p.turn >= 0 && q.own >= 0) entries.push_back({p.turn, q.own, e.value * Rate(p)});
        if (p.turn >= 0 && q.turn >= 0) entries.push_back({p.turn, q.turn, e.value * Rate(p) * Rate(q)});
    }
    functions_[equation]->AddGradient(x_.data(), factor, byVariable_.data());
    for (int v : equationVariables_[equation]) {
        double slope = std::exchange(byVariable_[v], 0.0);
        const Dependence& d = dependences_[v];
        if (d.turn < 0 || slope == 0.0) continue;
        const Unknown& u = unknowns_[d.turn];
        double bend = -(d.a * x_[u.cos] + d.b * x_[u.sin]) / (u.radius * u.radius);
        entries.push_back({d.turn, d.turn, slope * bend});
    }
}
