/*
 * Collects variables, equations, angles and figures that lie in bodies, and turns them into a
 * system that is solved, analysed or dragged. The adding methods mostly just store; Build()
 * decides later which of it becomes a direction, a definition or an equation to solve. The system
 * for solving and the one for dragging are built when first needed and kept until Changed() drops
 * them, so new start values cost no rebuilding. Solve() and Drag() both begin at start_ and leave
 * their result in solution_, but Drag() also moves start_ on for the next step.
 */
#include "solver/foundation/DPKNumericProblem.h"

#include "solver/foundation/DPKEPAnalyzer.h"
#include "solver/foundation/DPKEPDragStep.h"
#include "solver/foundation/DPKEPLinesAngle.h"
#include "solver/foundation/DPKEPOpening.h"
#include "solver/foundation/DPKEPPointsDistance.h"

#include <algorithm>
#include <cmath>
#include <utility>

DPKNumericProblem::DPKNumericProblem(unsigned capacity, double precision, AbortCallback abort, void* userData)
    : capacity_(capacity),
      precision_(precision),
      abort_(abort),
      userData_(userData),
      nonNegative_(capacity),
      fixed_(capacity),
      determined_(capacity),
      isResting_(capacity),
      tags_(capacity),
      start_(capacity),
      fixedValues_(capacity),
      solution_(capacity),
      figure_(capacity),
      targets_(capacity),
      memory_(std::make_shared<DPKEPDragMemory>()) {}

// Variables are numbered from 0 in the order of the calls, and -1 tells that the capacity is used
// up. The arrays have their full size from the constructor on, so nothing grows here.
int DPKNumericProblem::AddVariable(bool nonNegative) {
    if (used_ == capacity_) return -1;
    nonNegative_[used_] = nonNegative;
    Changed();
    return static_cast<int>(used_++);
}

void DPKNumericProblem::SetVariableTag(int index, int tag) {
    if (!AreVariables({index})) return;
    tags_[index] = tag;
    Changed();
}

// Used twice: PlaceInBodies() keeps the coordinates as unknowns instead of defining them by the
// body, and BuildDragging() tells the system of the point.
void DPKNumericProblem::SetResting(EPPointIndices point) {
    if (!AreVariables({point.x, point.y})) return;
    isResting_[point.x] = isResting_[point.y] = true;
    restingPoints_.push_back(point);
    Changed();
}

void DPKNumericProblem::SetDerived(int index) {
    if (!AreVariables({index})) return;
    figure_.isDerived[index] = isAnyDerived_ = true;
    Changed();
}

// NaN and infinity become 0. Changed() isn't needed, because start values are no part of the built
// system: they are handed over at each solving.
void DPKNumericProblem::SetStartValue(int index, double value) {
    if (AreVariables({index})) start_[index] = std::isfinite(value) ? value : 0.0;
}

double DPKNumericProblem::StartValue(int index) const { return AreVariables({index}) ? start_[index] : 0.0; }
double DPKNumericProblem::Solution(int index) const { return AreVariables({index}) ? solution_[index] : 0.0; }
bool DPKNumericProblem::IsDetermined(int index) const { return AreVariables({index}) && determined_[index]; }

bool DPKNumericProblem::AreVariables(std::initializer_list<int> indices) const {
    return std::all_of(indices.begin(), indices.end(),
                       [&](int i) { return i >= 0 && static_cast<unsigned>(i) < used_; });
}

// Built systems are given plain pointers to the equation, so it has to stay owned here while they
// are in use.
void DPKNumericProblem::AddEquation(std::unique_ptr<DPKEPFunction> equation) {
    equations_.push_back(std::move(equation));
    Changed();
}

// The polynomial is already in the list when the caller gets it, still empty. Its terms have to be
// added before the next Build().
DPKEPPolynomial* DPKNumericProblem::NewPolynomial() {
    auto polynomial = std::make_unique<DPKEPPolynomial>(capacity_);
    DPKEPPolynomial* result = polynomial.get();
    AddEquation(std::move(polynomial));
    return result;
}

namespace {

// c * operand as part of a polynomial.
void addOperand(DPKEPPolynomial& p, double c, EPOperand operand) {
    if (operand.IsFree()) {
        p.AddLinearTerm(c, operand.variable);
    } else {
        p.AddConstant(c * operand.value);
    }
}

} // namespace

// Returns 1 and adds nothing when an index is no variable, otherwise 0, like the other methods
// that add equations.
int DPKNumericProblem::AddPointsDistanceEquation(EPPointIndices a, EPPointIndices b, EPOperand distance) {
    if (!AreVariables({a.x, a.y, b.x, b.y}) || (distance.IsFree() && !AreVariables({distance.variable}))) return 1;
    figure_.NoteMeasured(a);
    figure_.NoteMeasured(b);
    if (!distance.IsFree() && std::fabs(distance.value) <= precision_) {
        // A length has no slope at 0; but points that coincide agree in x and in y.
        for (auto [i, j] : {std::pair(a.x, b.x), std::pair(a.y, b.y)}) {
            DPKEPPolynomial* p = NewPolynomial();
            p->AddLinearTerm(1.0, i);
            p->AddLinearTerm(-1.0, j);
        }
        return 0;
    }
    AddEquation(std::make_unique<DPKEPPointsDistance>(a.x, a.y, b.x, b.y, distance));
    return 0;
}

int DPKNumericProblem::AddPointLineDistanceEquation(EPPointIndices point, EPLineIndices line, EPOperand distance) {
    if (!AreVariables({point.x, point.y, line.sin, line.cos, line.dist}) ||
        (distance.IsFree() && !AreVariables({distance.variable})))
        return 1;
    // cos * x + sin * y - dist - distance = 0, so the distance has a sign. With cos 0, sin 1, dist
    // 2 and a point at y = 5 it is 3; at y = 1 it is -1.
    DPKEPPolynomial* p = NewPolynomial();
    p->AddTerm(1.0, line.cos, point.x);
    p->AddTerm(1.0, line.sin, point.y);
    p->AddLinearTerm(-1.0, line.dist);
    addOperand(*p, -1.0, distance);
    figure_.NoteMeasured(point);
    figure_.pointsOnLines.push_back({line, point});
    return 0;
}

int DPKNumericProblem::AddFootEquation(EPPointIndices a, EPPointIndices b, EPLineIndices line) {
    if (!AreVariables({a.x, a.y, b.x, b.y, line.sin, line.cos})) return 1;
    // cos * (a.y - b.y) - sin * (a.x - b.x) = 0: the way from b to a runs along (cos, sin), which
    // is square to the line. For cos 0 and sin 1 this leaves a.x = b.x. The line's distance plays
    // no part.
    DPKEPPolynomial* p = NewPolynomial();
    p->AddTerm(1.0, line.cos, a.y);
    p->AddTerm(-1.0, line.cos, b.y);
    p->AddTerm(-1.0, line.sin, a.x);
    p->AddTerm(1.0, line.sin, b.x);
    return 0;
}

int DPKNumericProblem::KeepOpen(EPPointIndices centre, EPPointIndices from, EPPointIndices to, double least,
                                double size) {
    if (!AreVariables({centre.x, centre.y, from.x, from.y, to.x, to.y})) return 1;
    AddEquation(std::make_unique<DPKEPOpening>(DPKEPOpening::Point{centre.x, centre.y},
                                               DPKEPOpening::Point{from.x, from.y}, DPKEPOpening::Point{to.x, to.y},
                                               least, size));
    return 0;
}

int DPKNumericProblem::AddLinesAngleEquations(EPLineIndices first, EPLineIndices second, EPOperand sine,
                                              EPOperand cosine) {
    if (!AreVariables({first.sin, first.cos, second.sin, second.cos}) ||
        (sine.IsFree() && !AreVariables({sine.variable})) || (cosine.IsFree() && !AreVariables({cosine.variable})))
        return 1;
    // Kept as an angle, not as equations: which form suits it depends on what is a direction, and
    // AddAngles() knows that only during Build().
    angles_.push_back({first.cos, first.sin, second.cos, second.sin, cosine, sine});
    Changed();
    return 0;
}

int DPKNumericProblem::FixVariable(int index, double value) {
    if (!AreVariables({index})) return 1;
    // If 3 is fixed and 5 comes later, the variable stays at 3 and this equation keeps a residual
    // of -2, so the contradiction shows when solving.
    if (fixed_[index]) { // a second value can only agree or contradict
        DPKEPPolynomial* p = NewPolynomial();
        p->AddLinearTerm(1.0, index);
        p->AddConstant(-value);
        return 0;
    }
    fixed_[index] = 1;
    fixedValues_[index] = value;
    Changed();
    return 0;
}

// i * i + j * j - 1 = 0. Build() recognizes this form by its three terms and may turn the pair
// into a direction.
int DPKNumericProblem::AddUnitNormEquation(int i, int j) {
    if (!AreVariables({i, j})) return 1;
    DPKEPPolynomial* p = NewPolynomial();
    p->AddTerm(1.0, i, i);
    p->AddTerm(1.0, j, j);
    p->AddConstant(-1.0);
    return 0;
}

// The line is noted for the figure only if its norm was accepted. Changed() has then been called
// on the way, by AddEquation().
int DPKNumericProblem::AddLine(EPLineIndices line, double x, double y) {
    if (const int refused = AddUnitNormEquation(line.sin, line.cos)) return refused;
    figure_.lines.push_back({line, x, y});
    return 0;
}

int DPKNumericProblem::AddBody(EPMotionIndices frame, double x, double y) {
    if (const int refused = AddUnitNormEquation(frame.sin, frame.cos)) return refused;
    figure_.bodies.push_back({frame, x, y});
    return 0;
}

int DPKNumericProblem::AddLinePlacement(EPLineIndices line, double cos, double sin, double dist,
                                        EPMotionIndices frame) {
    if (!AreVariables({line.sin, line.cos, line.dist, frame.x, frame.y, frame.sin, frame.cos})) return 1;
    figure_.placedLines.push_back({frame, line, cos, sin, dist});
    Changed();
    return 0;
}

int DPKNumericProblem::AddPointPlacement(EPPointIndices point, double x, double y, EPMotionIndices frame) {
    if (!AreVariables({point.x, point.y, frame.x, frame.y, frame.sin, frame.cos})) return 1;
    figure_.placedPoints.push_back({frame, point, x, y});
    Changed();
    return 0;
}

// Whatever alters the equations or the properties of variables has to come through here, or the
// next solving would use an outdated system. As front_ works on *system_, it is dropped before
// PrepareSolving() replaces that system.
void DPKNumericProblem::Changed() {
    front_.reset();
    dragging_.reset();
}

// The system of all equations, not yet finished: more functions may be added.
std::unique_ptr<DPKEPSystem> DPKNumericProblem::Build() const {
    auto built = std::make_unique<DPKEPSystem>(used_);
    DPKEPSystem& system = *built;
    // A copy, since PlaceInBodies() may append angles that belong to this system alone.
    std::vector<Angle> angles = angles_;
    for (unsigned i = 0; i < used_; ++i) {
        if (fixed_[i]) system.SetKnown(i);
        if (nonNegative_[i]) system.SetNonNegative(i);
    }
    // Comes before the equations, so that the frames are directions already when their norms turn
    // up in the loop below.
    PlaceInBodies(system, angles);
    // An equation that makes two variables a direction has done its work with that.
    std::vector<int> variables;
    for (const auto& equation : equations_) {
        auto* p = dynamic_cast<const DPKEPPolynomial*>(equation.get());
        variables.clear();
        if (p && p->Terms().size() == 3) p->CollectVariables(variables);
        bool isNorm = variables.size() == 2 && p->IsUnitNorm(variables[0], variables[1]);
        if (isNorm && system.AddDirection(variables[0], variables[1])) continue;
        // A norm that repeats a known direction is dropped, but not if its first variable is
        // fixed: values such as 0.6 and 0.9 break the norm, and the equation then still shows 0.36
        // + 0.81 - 1 = 0.17.
        bool isKnown = isNorm && fixed_[variables[0]];
        if (isNorm && !isKnown && system.IsDirection(variables[0], variables[1])) continue;
        Add(system, *equation);
    }
    AddAngles(system, angles);
    for (const DPKEPFigure::PointOnLine& p : figure_.pointsOnLines) system.Carry(p.line.dist, p.line.cos);
    for (const DPKEPFigure::Line& l : figure_.lines) system.Carry(l.line.dist, l.line.cos);
    for (const DPKEPFigure::Body& body : figure_.bodies) {
        system.Carry(body.frame.x, body.frame.cos);
        system.Carry(body.frame.y, body.frame.cos);
    }
    return built;
}

// What lies in a body follows it. Whatever is known already, lies in two bodies, or had better stay, tells where the
// body goes instead.
void DPKNumericProblem::PlaceInBodies(DPKEPSystem& system, std::vector<Angle>& angles) const {
    // Builds the sum of the terms minus the variable, which is 0 when the variable is in place;
    // hence the slope -1.0 for Define(). An index of -1 in a term stands for no variable, so {-1,
    // -1, dist} is a constant. The system keeps the function, as nothing else owns it.
    const auto place = [&](int variable, std::initializer_list<DPKEPPolynomial::Term> terms, bool isPlace) {
        auto function = std::make_unique<DPKEPPolynomial>(used_);
        function->Reserve(static_cast<unsigned>(terms.size()) + 1);
        function->AddLinearTerm(-1.0, variable);
        for (const auto& [i, j, c] : terms) function->AddTerm(c, i, j);
        if (tags_[variable] > 0 || isResting_[variable] || !system.Define(variable, function.get(), -1.0, isPlace))
            system.AddFunction(function.get());
        system.Keep(std::move(function));
    };
    // All frames first: the lines below are turned against them.
    for (const DPKEPFigure::Body& body : figure_.bodies) system.AddDirection(body.frame.cos, body.frame.sin);
    for (const auto& [frame, line, cos, sin, dist] : figure_.placedLines) {
        // The frame's direction turned by the line's own angle: cos = frame.cos * cos - frame.sin
        // * sin, and sin = frame.cos * sin + frame.sin * cos. If either can't be had that way, the
        // angle between frame and line is demanded instead, which covers both.
        if (!system.AddTurned(line.cos, frame.cos, cos, -sin) || !system.AddTurned(line.sin, frame.cos, sin, cos))
            angles.push_back({frame.cos, frame.sin, line.cos, line.sin, EPOperand::Known(cos), EPOperand::Known(sin)});
        place(line.dist, {{frame.x, line.cos, 1.0}, {frame.y, line.sin, 1.0}, {-1, -1, dist}}, false);
    }
    // The point is turned with the frame, then moved. For (2, 1) in a frame at (10, 5) turned by
    // 90 degrees, x = 0 * 2 - 1 * 1 + 10 = 9 and y = 1 * 2 + 0 * 1 + 5 = 7.
    for (const auto& [frame, point, x, y] : figure_.placedPoints) {
        place(point.x, {{frame.cos, -1, x}, {frame.sin, -1, -y}, {frame.x, -1, 1.0}}, true);
        place(point.y, {{frame.sin, -1, x}, {frame.cos, -1, y}, {frame.y, -1, 1.0}}, true);
    }
}

void DPKNumericProblem::AddAngles(DPKEPSystem& system, const std::vector<Angle>& angles) const {
    const auto add = [&](std::unique_ptr<DPKEPFunction> function) { Add(system, *system.Keep(std::move(function))); };
    for (const Angle& a : angles) {
        // Sine and cosine have to be both known, or both free and a direction themselves. With one
        // of each kind, the two polynomials below are used.
        bool angleIsWhole =
            a.cos.IsFree() == a.sin.IsFree() && (!a.cos.IsFree() || system.IsDirection(a.cos.variable, a.sin.variable));
        if (angleIsWhole && system.IsDirection(a.cos1, a.sin1) && system.IsDirection(a.cos2, a.sin2)) {
            add(std::make_unique<DPKEPLinesAngle>(
                DPKEPLinesAngle::Direction{EPOperand::Free(a.cos1), EPOperand::Free(a.sin1)},
                DPKEPLinesAngle::Direction{EPOperand::Free(a.cos2), EPOperand::Free(a.sin2)},
                DPKEPLinesAngle::Direction{a.cos, a.sin}));
            continue;
        }
        // The angle leads from the first line to the second: cos1 * cos2 + sin1 * sin2 is its
        // cosine, cos1 * sin2 - sin1 * cos2 its sine. From 30 to 90 degrees they give 0.5 and
        // about 0.866. Both are needed, as the cosine alone would not tell which way it turns.
        auto cosine = std::make_unique<DPKEPPolynomial>(used_), sine = std::make_unique<DPKEPPolynomial>(used_);
        cosine->AddTerm(1.0, a.cos1, a.cos2);
        cosine->AddTerm(1.0, a.sin1, a.sin2);
        addOperand(*cosine, -1.0, a.cos);
        sine->AddTerm(1.0, a.cos1, a.sin2);
        sine->AddTerm(-1.0, a.sin1, a.cos2);
        addOperand(*sine, -1.0, a.sin);
        add(std::move(cosine));
        add(std::move(sine));
    }
}

// An equation that gives a derived variable outright needn't be solved.
void DPKNumericProblem::Add(DPKEPSystem& system, const DPKEPFunction& function) const {
    const auto* equation = isAnyDerived_ ? dynamic_cast<const DPKEPEquation*>(&function) : nullptr;
    if (equation) {
        std::vector<int> variables;
        equation->CollectVariables(variables);
        for (int variable : variables) {
            if (!figure_.isDerived[variable]) continue;
            const DPKEPEquation::Ptr slope = equation->DerivativeEquation(variable);
            std::vector<int> others;
            if (slope) slope->CollectVariables(others);
            // Outright means that the slope holds no variable, which is also why Value() can do
            // without values. In 2 * v - x * y = 0 the slope of v is 2, so v can be defined; in v
            // * x - y = 0 it is x, and v can't. If Define() refuses, the next derived variable is
            // tried, and in the end the equation is solved like others.
            if (slope && others.empty() && system.Define(variable, equation, slope->Value(nullptr), false)) return;
        }
    }
    system.AddFunction(&function);
}

void DPKNumericProblem::Finish(DPKEPSystem& system) const {
    system.Finish();
    for (unsigned i = 0; i < used_; ++i) system.SetTag(i, tags_[i]);
}

// Writes into start_ itself, so a start value that was set for a fixed variable is lost.
void DPKNumericProblem::TakeFixedValues() {
    for (unsigned i = 0; i < used_; ++i)
        if (fixed_[i]) start_[i] = fixedValues_[i];
}

DPKEPFront& DPKNumericProblem::PrepareSolving() {
    // The system and its front outlive a solving; what follows this block is done each time, since
    // start values may have changed without Changed().
    if (!front_) {
        system_ = Build();
        Finish(*system_);
        front_ = std::make_unique<DPKEPFront>(*system_, abort_, userData_);
        front_->SetTolerance(precision_);
    }
    TakeFixedValues();
    system_->SetValues(start_.data());
    figure_.SetLevers(*system_);
    return *front_;
}

// After an abort the solution is the start. Values that did not converge are still handed out, so
// the caller has to look at the result. `found` may not be longer than the capacity.
DPKNumericProblem::Result DPKNumericProblem::TakeSolution(DPKEPFront::Result result, const std::vector<double>& found) {
    if (result == DPKEPFront::Aborted) {
        solution_ = start_;
        return Aborted;
    }
    std::ranges::copy(found, solution_.begin());
    return result == DPKEPFront::Solved ? Solved : NotConverged;
}

DPKNumericProblem::Result DPKNumericProblem::Solve() {
    DPKEPFront& front = PrepareSolving();
    // Measured before front.Solve(), while the system still has the start values.
    double missing = 0;
    for (int equation = 0; equation < system_->EquationCount(); ++equation)
        missing = std::max(missing, std::fabs(system_->Residual(equation)));
    const Result result = TakeSolution(front.Solve(), system_->Values());
    constexpr double far = 2; // by what was missing
    // If the largest residual was 3, a way of 7 is too far and a way of 5 is not. If nothing was
    // missing, any way at all is too far.
    const bool isFar = result == Solved && figure_.WayBetween(start_, solution_) > far * missing;
    return isFar ? ComeNearer() : result;
}

// Each of Newton's steps is the shortest, but together they may lead far off. From there, all are pulled to where they
// were drawn. Of a large drawing, that would take long; and what touches a curve might slide to where another place of
// it is nearer.
DPKNumericProblem::Result DPKNumericProblem::ComeNearer() {
    constexpr unsigned manyVariables = 300;
    // The solution that Solve() found stays as it is.
    if (used_ > manyVariables || isAnyDerived_) return Solved;
    // Targets of its own, so those of the hand in targets_ are left alone. They are declared
    // before `pull`, whose system points to them, and thus outlive it.
    DPKEPTargets drawn(capacity_);
    for (unsigned i = 0; i < used_; ++i)
        if ((figure_.IsMeasured(i) || nonNegative_[i]) && !fixed_[i]) drawn.Set(i, start_[i]);
    const std::unique_ptr<DPKEPDragging> pull = BuildDragging(drawn);
    const DPKEPFront::Result result = pull->Solve(solution_, DPKEPDragging::Aim::ComeNear);
    if (result == DPKEPFront::Aborted) return TakeSolution(result, start_);
    // The pulled solution counts only if it was solved and is really nearer to the start.
    // Otherwise the first one stands, so the result is Solved either way.
    if (result == DPKEPFront::Solved && pull->WayBetween(pull->Found(), start_) < pull->WayBetween(solution_, start_))
        std::ranges::copy(pull->Found(), solution_.begin());
    return Solved;
}

// Takes what the brief solving gives, without the check for a far solution that Solve() makes.
DPKNumericProblem::Result DPKNumericProblem::SolveBriefly() {
    const DPKEPFront::Result result = PrepareSolving().SolveBriefly();
    return TakeSolution(result, system_->Values());
}

DPKNumericProblem::AnalysisResult DPKNumericProblem::SolveByAnalyzer() {
    DPKEPAnalyzer analyzer(used_, precision_);
    for (const auto& equation : equations_)
        if (auto* e = dynamic_cast<const DPKEPEquation*>(equation.get())) analyzer.AddEquation(*e);
    // The analyzer gets fixed values as equations: 4 for variable i becomes x[i] - 4 = 0.
    for (unsigned i = 0; i < used_; ++i) {
        if (!fixed_[i]) continue;
        DPKEPPolynomial p(used_);
        p.AddLinearTerm(1.0, i);
        p.AddConstant(-fixedValues_[i]);
        analyzer.AddEquation(p);
    }
    solution_ = start_;
    int result = analyzer.Run(start_.data());
    std::fill(determined_.begin(), determined_.end(), 0);
    for (int v : analyzer.DeterminedVariables(solution_.data())) determined_[v] = 1;
    // The numbers that Run() returns have to agree with those of AnalysisResult.
    return static_cast<AnalysisResult>(result);
}

void DPKNumericProblem::SetTarget(int index, double target) {
    // A first target adds a function to the system for dragging, which must then be built anew.
    // Moving a known target changes it in place, and the system, which points to it, can stay.
    if (AreVariables({index}) && targets_.Set(index, target)) dragging_.reset();
}

std::unique_ptr<DPKEPDragging> DPKNumericProblem::BuildDragging(DPKEPTargets& targets) const {
    // Has to come before the targets are added: a target that follows a line's direction depends
    // on three variables instead of one. The targets must outlive what is returned, since its
    // system points to them.
    targets.FindLines(figure_.lines);
    std::unique_ptr<DPKEPSystem> system = Build();
    for (const auto& target : targets) system->AddFunction(target.get());
    Finish(*system);
    for (unsigned i = 0; i < used_; ++i)
        if (figure_.isDerived[i]) system->SetDerived(i);
    for (const EPPointIndices& point : restingPoints_) system->SetResting(point.x, point.y);
    return std::make_unique<DPKEPDragging>(std::move(system), figure_, targets, precision_, abort_, userData_);
}

// Tells the memory of the hand and of the home. The hand comes first and is measured from the home
// that the memory had so far, before SetHome() may replace it. `home` may refer to home_, so that
// is cleared last; a home given once serves for one step.
void DPKNumericProblem::BeginStep() {
    const std::vector<double>& home = home_.empty() ? start_ : home_;
    if (!isMemoryShared_) memory_->SetHand(targets_.HandFrom(start_, memory_->HasBegun() ? memory_->Home() : home));
    if (!memory_->HasBegun())
        memory_->BeginDrag(home);
    else if (!home_.empty()) // an earlier problem had the same home, but may have seen bodies from elsewhere
        memory_->SetHome(home);
    home_.clear();
}

DPKNumericProblem::Result DPKNumericProblem::Drag(DPKEPDragging::Aim aim) {
    if (!dragging_) dragging_ = BuildDragging(targets_);
    // Before BeginStep(), which takes the hand and perhaps the home from start_.
    TakeFixedValues();
    BeginStep();
    DPKEPDragStep step(*dragging_, *memory_, aim, start_);
    const DPKEPFront::Result result = step.Run();
    // The next step goes on from here. After an abort start_ stays, and TakeSolution() then
    // returns to it.
    if (result != DPKEPFront::Aborted) start_ = step.Start();
    return TakeSolution(result, step.Found());
}
