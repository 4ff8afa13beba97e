#include "solver/foundation/DPKNumericProblem.h"

#include "solver/foundation/DPKEPAnalyzer.h"
#include "solver/foundation/DPKEPFront.h"
#include "solver/foundation/DPKEPLinesAngle.h"
#include "solver/foundation/DPKEPObjectiveSolver.h"
#include "solver/foundation/DPKEPOpening.h"
#include "solver/foundation/DPKEPPointsDistance.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <utility>

namespace {
constexpr double MostJump = 3;          // of a step that begins elsewhere, by the way of the hand
constexpr double MostFollowing = 3.5;   // of what goes on moving after a hand that it can't reach, by the same way
constexpr double MostLeap = 5;          // of what catches up with it or is brought home, by the same way
constexpr double Shorter = 0.8;         // the part of that to which a leap is shortened
constexpr int MostShorter = 3;          // how often
constexpr double Visible = 0.01;        // of progress, by the way of the hand or the size of the figure
constexpr unsigned ManyVariables = 600; // beyond, a hand waits when a step is solved several times
} // namespace

struct DPKNumericProblem::Numerics {
    Numerics(unsigned variableCount) : system(variableCount) {}

    DPKEPSystem system;
    std::vector<std::unique_ptr<DPKEPFunction>> functions; // that only the system needs
    std::vector<int> places;                               // variables that are coordinates of points, or lengths
    std::unique_ptr<DPKEPFront> front;                     // one of the two
    std::unique_ptr<DPKEPObjectiveSolver> objectiveSolver;
};

DPKNumericProblem::DPKNumericProblem(unsigned capacity, double precision, AbortCallback abort, void* userData)
    : capacity_(capacity),
      precision_(precision),
      abort_(abort),
      userData_(userData),
      nonNegative_(capacity),
      fixed_(capacity),
      determined_(capacity),
      derived_(capacity),
      isResting_(capacity),
      axes_(capacity),
      tags_(capacity),
      start_(capacity),
      fixedValues_(capacity),
      solution_(capacity),
      targetOf_(capacity),
      memory_(std::make_shared<DPKEPDragMemory>()) {}

DPKNumericProblem::~DPKNumericProblem() = default;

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

void DPKNumericProblem::SetResting(EPPointIndices point) {
    if (!AreVariables({point.x, point.y})) return;
    isResting_[point.x] = isResting_[point.y] = true;
    restingPoints_.push_back(point);
    Changed();
}

void DPKNumericProblem::SetDerived(int index) {
    if (!AreVariables({index})) return;
    derived_[index] = isAnyDerived_ = true;
    Changed();
}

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

void DPKNumericProblem::AddEquation(std::unique_ptr<DPKEPFunction> equation) {
    equations_.push_back(std::move(equation));
    Changed();
}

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

int DPKNumericProblem::AddPointsDistanceEquation(EPPointIndices a, EPPointIndices b, EPOperand distance) {
    if (!AreVariables({a.x, a.y, b.x, b.y}) || (distance.IsFree() && !AreVariables({distance.variable}))) return 1;
    NotePoint(a);
    NotePoint(b);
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
    DPKEPPolynomial* p = NewPolynomial();
    p->AddTerm(1.0, line.cos, point.x);
    p->AddTerm(1.0, line.sin, point.y);
    p->AddLinearTerm(-1.0, line.dist);
    addOperand(*p, -1.0, distance);
    NotePoint(point);
    pointsOnLines_.push_back({line, point});
    return 0;
}

int DPKNumericProblem::AddFootEquation(EPPointIndices a, EPPointIndices b, EPLineIndices line) {
    if (!AreVariables({a.x, a.y, b.x, b.y, line.sin, line.cos})) return 1;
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
    isAnyKeptOpen_ = true;
    return 0;
}

int DPKNumericProblem::AddLinesAngleEquations(EPLineIndices first, EPLineIndices second, EPOperand sine,
                                              EPOperand cosine) {
    if (!AreVariables({first.sin, first.cos, second.sin, second.cos}) ||
        (sine.IsFree() && !AreVariables({sine.variable})) || (cosine.IsFree() && !AreVariables({cosine.variable})))
        return 1;
    angles_.push_back({first.cos, first.sin, second.cos, second.sin, cosine, sine});
    Changed();
    return 0;
}

int DPKNumericProblem::FixVariable(int index, double value) {
    if (!AreVariables({index})) return 1;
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

int DPKNumericProblem::AddUnitNormEquation(int i, int j) {
    if (!AreVariables({i, j})) return 1;
    DPKEPPolynomial* p = NewPolynomial();
    p->AddTerm(1.0, i, i);
    p->AddTerm(1.0, j, j);
    p->AddConstant(-1.0);
    return 0;
}

int DPKNumericProblem::AddLine(EPLineIndices line, double x, double y) {
    if (const int refused = AddUnitNormEquation(line.sin, line.cos)) return refused;
    lines_.push_back({line, x, y});
    return 0;
}

int DPKNumericProblem::AddBody(EPMotionIndices frame, double x, double y) {
    if (const int refused = AddUnitNormEquation(frame.sin, frame.cos)) return refused;
    bodies_.push_back({frame, x, y});
    return 0;
}

int DPKNumericProblem::AddLinePlacement(EPLineIndices line, double cos, double sin, double dist,
                                        EPMotionIndices frame) {
    if (!AreVariables({line.sin, line.cos, line.dist, frame.x, frame.y, frame.sin, frame.cos})) return 1;
    placedLines_.push_back({frame, line, cos, sin, dist});
    Changed();
    return 0;
}

int DPKNumericProblem::AddPointPlacement(EPPointIndices point, double x, double y, EPMotionIndices frame) {
    if (!AreVariables({point.x, point.y, frame.x, frame.y, frame.sin, frame.cos})) return 1;
    placedPoints_.push_back({frame, point, x, y});
    Changed();
    return 0;
}

void DPKNumericProblem::Changed() {
    solving_.reset();
    dragging_.reset();
}

// The system of all equations, not yet finished: more functions may be added.
std::unique_ptr<DPKNumericProblem::Numerics> DPKNumericProblem::Build() const {
    auto numerics = std::make_unique<Numerics>(used_);
    DPKEPSystem& system = numerics->system;
    std::vector<Angle> angles = angles_;
    for (unsigned i = 0; i < used_; ++i) {
        if (fixed_[i]) system.SetKnown(i);
        if (nonNegative_[i]) system.SetNonNegative(i);
    }
    PlaceInBodies(*numerics, angles);
    // An equation that makes two variables a direction has done its work with that.
    std::vector<int> variables;
    for (const auto& equation : equations_) {
        auto* p = dynamic_cast<const DPKEPPolynomial*>(equation.get());
        variables.clear();
        if (p && p->Terms().size() == 3) p->CollectVariables(variables);
        bool isNorm = variables.size() == 2 && p->IsUnitNorm(variables[0], variables[1]);
        if (isNorm && system.AddDirection(variables[0], variables[1])) continue;
        bool isKnown = isNorm && fixed_[variables[0]];
        if (isNorm && !isKnown && system.IsDirection(variables[0], variables[1])) continue;
        Add(system, *equation);
    }
    AddAngles(*numerics, angles);
    for (const PointOnLine& p : pointsOnLines_) system.Carry(p.line.dist, p.line.cos);
    for (const Line& l : lines_) system.Carry(l.line.dist, l.line.cos);
    for (const Body& body : bodies_) {
        system.Carry(body.frame.x, body.frame.cos);
        system.Carry(body.frame.y, body.frame.cos);
    }
    return numerics;
}

// What lies in a body follows it. Whatever is known already, lies in two bodies, or had better stay, tells where the
// body goes instead.
void DPKNumericProblem::PlaceInBodies(Numerics& numerics, std::vector<Angle>& angles) const {
    DPKEPSystem& system = numerics.system;
    const auto place = [&](int variable, std::initializer_list<DPKEPPolynomial::Term> terms, bool isPlace) {
        auto function = std::make_unique<DPKEPPolynomial>(used_);
        function->Reserve(static_cast<unsigned>(terms.size()) + 1);
        function->AddLinearTerm(-1.0, variable);
        for (const auto& [i, j, c] : terms) function->AddTerm(c, i, j);
        if (tags_[variable] > 0 || isResting_[variable] || !system.Define(variable, function.get(), -1.0, isPlace))
            system.AddFunction(function.get());
        numerics.functions.push_back(std::move(function));
    };
    for (const Body& body : bodies_) system.AddDirection(body.frame.cos, body.frame.sin);
    for (const auto& [frame, line, cos, sin, dist] : placedLines_) {
        if (!system.AddTurned(line.cos, frame.cos, cos, -sin) || !system.AddTurned(line.sin, frame.cos, sin, cos))
            angles.push_back({frame.cos, frame.sin, line.cos, line.sin, EPOperand::Known(cos), EPOperand::Known(sin)});
        place(line.dist, {{frame.x, line.cos, 1.0}, {frame.y, line.sin, 1.0}, {-1, -1, dist}}, false);
    }
    for (const auto& [frame, point, x, y] : placedPoints_) {
        place(point.x, {{frame.cos, -1, x}, {frame.sin, -1, -y}, {frame.x, -1, 1.0}}, true);
        place(point.y, {{frame.sin, -1, x}, {frame.cos, -1, y}, {frame.y, -1, 1.0}}, true);
    }
}

void DPKNumericProblem::AddAngles(Numerics& numerics, const std::vector<Angle>& angles) const {
    DPKEPSystem& system = numerics.system;
    const auto add = [&](std::unique_ptr<DPKEPFunction> function) {
        numerics.functions.push_back(std::move(function));
        Add(system, *numerics.functions.back());
    };
    for (const Angle& a : angles) {
        bool angleIsWhole =
            a.cos.IsFree() == a.sin.IsFree() && (!a.cos.IsFree() || system.IsDirection(a.cos.variable, a.sin.variable));
        if (angleIsWhole && system.IsDirection(a.cos1, a.sin1) && system.IsDirection(a.cos2, a.sin2)) {
            add(std::make_unique<DPKEPLinesAngle>(
                DPKEPLinesAngle::Direction{EPOperand::Free(a.cos1), EPOperand::Free(a.sin1)},
                DPKEPLinesAngle::Direction{EPOperand::Free(a.cos2), EPOperand::Free(a.sin2)},
                DPKEPLinesAngle::Direction{a.cos, a.sin}));
            continue;
        }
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
            if (!derived_[variable]) continue;
            const DPKEPEquation::Ptr slope = equation->DerivativeEquation(variable);
            std::vector<int> others;
            if (slope) slope->CollectVariables(others);
            if (slope && others.empty() && system.Define(variable, equation, slope->Value(nullptr), false)) return;
        }
    }
    system.AddFunction(&function);
}

std::vector<DPKNumericProblem::Middle> DPKNumericProblem::SetValues(Numerics& numerics) {
    for (unsigned i = 0; i < used_; ++i)
        if (fixed_[i]) start_[i] = fixedValues_[i];
    numerics.system.SetValues(start_.data());
    return SetLevers(numerics);
}

// The middle of some points, and how far from it they lie in the root mean square.
struct DPKNumericProblem::Middle {
    double count = 0, x = 0, y = 0, squares = 0;

    void Add(double px, double py) {
        count += 1;
        // Running means: sums of squares would lose all digits far from the origin.
        double dx = px - x, dy = py - y;
        x += dx / count;
        y += dy / count;
        squares += dx * (px - x) + dy * (py - y);
    }
    double Radius() const { return count > 0 ? std::sqrt(squares / count) : 0.0; }
    // How far apart they lie from each other, about.
    double Spacing() const { return count > 0 ? std::sqrt(squares) / count : 0.0; }
};

// Where a rigid body turns with the least ways for what lies in it. Its points may go nowhere; a line slides along
// itself for free, so the places where something is measured from it count only across it. Its foot seen from the
// origin may be far away, and a turn about that would throw the body off.
class DPKNumericProblem::Pivot {
public:
    explicit Pivot(const Middle& points) : points_(points), xx_(points.count), yy_(points.count) {}

    // A line along (dx, dy), and the middle of the places on it, which is (x, y) in the frame of the body. It counts
    // double, so that two lines at right angles say as much as if these places were their points.
    void Add(const Middle& places, double x, double y, double dx, double dy) {
        const double weight = 2 * places.count, off = (x - points_.x) * dx + (y - points_.y) * dy;
        xx_ += weight * dx * dx;
        xy_ += weight * dx * dy;
        yy_ += weight * dy * dy;
        x_ += weight * off * dx;
        y_ += weight * off * dy;
        squares_ += places.squares + weight * off * off;
        count_ += places.count;
    }
    Middle Find() const {
        const double determinant = xx_ * yy_ - xy_ * xy_;
        const double x = (yy_ * x_ - xy_ * y_) / determinant, y = (xx_ * y_ - xy_ * x_) / determinant;
        const double squares = points_.squares + squares_ - x * x_ - y * y_;
        return {points_.count + count_, points_.x + x, points_.y + y, std::max(squares, 0.0)};
    }

private:
    Middle points_;
    // The sums of the least squares, seen from the middle of the points.
    double xx_, xy_ = 0, yy_, x_ = 0, y_ = 0, squares_ = 0, count_ = 0;
};

std::vector<DPKNumericProblem::Middle> DPKNumericProblem::FindMiddlesOfBodies(const std::vector<double>& x,
                                                                              const std::vector<Middle>& lines) const {
    std::vector<Middle> middles(placedPoints_.empty() && placedLines_.empty() ? 0 : used_);
    for (const PlacedPoint& p : placedPoints_)
        if (!derived_[p.point.x]) middles[p.frame.cos].Add(p.x, p.y);
    if (placedLines_.empty()) return middles;
    // Without a point of its own, the middle of the body decides along its lines.
    constexpr double slight = 1e-3;
    for (const PlacedLine& p : placedLines_)
        if (middles[p.frame.cos].count == 0) middles[p.frame.cos].count = slight;
    for (const auto& [frame, bodyX, bodyY] : bodies_)
        if (Middle& middle = middles[frame.cos]; middle.count == slight) middle.x = bodyX, middle.y = bodyY;

    std::vector<Pivot> pivots(middles.begin(), middles.end());
    for (const PlacedLine& p : placedLines_) {
        const Middle& places = lines[p.line.dist];
        const double c = x[p.frame.cos], s = x[p.frame.sin];
        const double dx = places.x - x[p.frame.x], dy = places.y - x[p.frame.y];
        pivots[p.frame.cos].Add(places, dx * c + dy * s, dy * c - dx * s, -p.sin, p.cos);
    }
    for (const PlacedLine& p : placedLines_) middles[p.frame.cos] = pivots[p.frame.cos].Find();
    return middles;
}

// Lines turn about the middle of their own points or where they were drawn, bodies with all that they hold about
// theirs. Answers where each line turns, by its distance.
std::vector<DPKNumericProblem::Middle> DPKNumericProblem::SetLevers(Numerics& numerics) const {
    DPKEPSystem& system = numerics.system;
    const std::vector<double>& x = system.Values();

    // Lines are long, though the points on one may lie close together: their turns would be cheap by that, and it would
    // swing round to spare one of them a short way.
    constexpr double spacings = 4;
    std::vector<Middle> lines(used_);
    Middle all;
    for (const PointOnLine& p : pointsOnLines_) {
        lines[p.line.dist].Add(x[p.point.x], x[p.point.y]);
        all.Add(x[p.point.x], x[p.point.y]);
    }
    for (const Line& l : lines_) all.Add(l.x, l.y);
    const double reach = spacings * all.Spacing();

    constexpr double samePlace = 1e-6;
    for (const Line& l : lines_) system.SetLine(l.line.cos, reach, lines[l.line.dist].Radius() < samePlace);
    for (const Body& body : bodies_) system.SetLine(body.frame.cos, reach, false); // it may hold such a line
    for (const auto& [line, point] : pointsOnLines_) {
        const Middle& m = lines[line.dist];
        system.SetLever(line.dist, line.cos, m.x, m.y);
        system.SetRadius(line.cos, std::max(m.Radius(), reach));
    }

    const std::vector<Middle> bodies = FindMiddlesOfBodies(x, lines);
    for (const PlacedLine& p : placedLines_) {
        const Middle& m = bodies[p.frame.cos];
        const double c = x[p.frame.cos], s = x[p.frame.sin];
        lines[p.line.dist] = {};
        lines[p.line.dist].Add(m.x * c - m.y * s + x[p.frame.x], m.x * s + m.y * c + x[p.frame.y]);
    }
    for (const auto& [line, drawnX, drawnY] : lines_) {
        Middle& m = lines[line.dist];
        if (m.count == 0) {
            const double c = x[line.cos], s = x[line.sin], d = x[line.dist], along = drawnY * c - drawnX * s;
            m.Add(c * d - s * along, s * d + c * along);
        }
        system.SetLever(line.dist, line.cos, m.x, m.y);
    }

    // Shifts are straight, turns bend: where a body may as well do one as the other, steps of shifts come true.
    constexpr double stiffness = 10;
    std::vector<double> squares(used_); // of what the parts of a body add
    for (const PlacedPoint& p : placedPoints_)
        if (!derived_[p.point.x]) squares[p.frame.cos] += std::pow(bodies[p.frame.cos].Radius(), 2);
    for (const PlacedLine& p : placedLines_)
        squares[p.frame.cos] += std::pow(std::max(bodies[p.frame.cos].Radius(), reach), 2);
    for (const auto& [frame, middleX, middleY] : bodies_) {
        const Middle& m = bodies[frame.cos];
        system.SetLever(frame.x, frame.cos, -m.x, m.y);
        system.SetLever(frame.y, frame.cos, -m.y, -m.x);
        system.SetRadius(frame.cos, std::sqrt(std::pow(stiffness * m.Radius(), 2) + squares[frame.cos]));
    }
    return lines;
}

DPKNumericProblem::Result DPKNumericProblem::Finish(const Numerics& numerics, int result) {
    if (result == DPKEPFront::Aborted) {
        solution_ = start_;
        return Aborted;
    }
    std::copy(numerics.system.Values().begin(), numerics.system.Values().end(), solution_.begin());
    return result == DPKEPFront::Solved ? Solved : NotConverged;
}

DPKEPFront& DPKNumericProblem::PrepareSolving() {
    if (!solving_) {
        solving_ = Build();
        solving_->system.Finish();
        for (unsigned i = 0; i < used_; ++i) solving_->system.SetTag(i, tags_[i]);
        solving_->front = std::make_unique<DPKEPFront>(solving_->system, abort_, userData_);
        solving_->front->SetTolerance(precision_);
    }
    SetValues(*solving_);
    return *solving_->front;
}

DPKNumericProblem::Result DPKNumericProblem::Solve() {
    DPKEPFront& front = PrepareSolving();
    return Finish(*solving_, front.Solve());
}

DPKNumericProblem::Result DPKNumericProblem::SolveBriefly() {
    DPKEPFront& front = PrepareSolving();
    return Finish(*solving_, front.SolveBriefly());
}

DPKNumericProblem::AnalysisResult DPKNumericProblem::SolveByAnalyzer() {
    DPKEPAnalyzer analyzer(used_, precision_);
    for (const auto& equation : equations_)
        if (auto* e = dynamic_cast<const DPKEPEquation*>(equation.get())) analyzer.AddEquation(*e);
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
    return static_cast<AnalysisResult>(result);
}

void DPKNumericProblem::SetTarget(int index, double target) {
    if (!AreVariables({index})) return;
    if (DPKEPTarget* known = targetOf_[index]) return known->SetTarget(target);
    targets_.push_back(std::make_unique<DPKEPTarget>(index, target));
    targetOf_[index] = targets_.back().get();
    dragging_.reset();
}

// Lines that are dragged with points, such as the axes of an ellipse, are wanted where what lies on them is. A line
// that is dragged alone has to turn when a point on it can't follow: it is drawn by its foot seen from the origin.
void DPKNumericProblem::FindTargetsOfLines() {
    constexpr std::size_t ofALine = 3;
    wantedLines_.clear();
    for (const Line& line : lines_)
        if (targetOf_[line.line.dist] && targetOf_[line.line.cos] && targetOf_[line.line.sin])
            wantedLines_.push_back(line.line);
    if (targets_.size() == ofALine * wantedLines_.size()) wantedLines_.clear();
    for (const EPLineIndices& line : wantedLines_)
        targetOf_[line.dist]->SetDirection(targetOf_[line.cos], targetOf_[line.sin]);
}

void DPKNumericProblem::BuildDragging() {
    FindTargetsOfLines();
    dragging_ = Build();
    DPKEPSystem& system = dragging_->system;
    for (const auto& t : targets_) system.AddFunction(t.get());
    system.Finish();
    for (unsigned i = 0; i < used_; ++i) {
        system.SetTag(i, tags_[i]);
        if (derived_[i]) system.SetDerived(i);
    }
    for (const EPPointIndices& point : restingPoints_) system.SetResting(point.x, point.y);
    for (int unknown = 0; unknown < system.UnknownCount(); ++unknown)
        if (const int variable = system.PlainVariable(unknown); variable >= 0 && !system.IsDerived(unknown))
            dragging_->places.push_back(variable);
    for (int definition = 0; definition < system.DefinitionCount(); ++definition)
        if (system.IsPlace(definition)) dragging_->places.push_back(system.DefinedBy(definition));
    dragging_->objectiveSolver =
        std::make_unique<DPKEPObjectiveSolver>(system, static_cast<int>(targets_.size()), abort_, userData_);
    dragging_->objectiveSolver->SetTolerance(precision_);
}

DPKEPObjectiveSolver& DPKNumericProblem::PrepareDragging() {
    const std::vector<Middle> lines = SetValues(*dragging_);
    for (const EPLineIndices& line : wantedLines_)
        targetOf_[line.dist]->SetPlace({lines[line.dist].x, lines[line.dist].y});
    return *dragging_->objectiveSolver;
}

// Bodies are seen from frames that may be others than when the values were noted: each goes where its parts lie.
void DPKNumericProblem::FitBodies(std::vector<double>& values) const {
    using Complex = std::complex<double>; // a motion turns by one and shifts by another
    struct Fit {
        Middle own, placed;
        Complex turn;
        double xx = 0, xy = 0, yy = 0;
        Complex shift; // the right sides of the normal equations
    };
    std::vector<Fit> fits(bodies_.empty() ? 0 : used_); // by the cosine of the frame
    for (unsigned i = 0; i < used_; ++i)
        if (fixed_[i]) values[i] = fixedValues_[i];
    const auto at = [&](const EPPointIndices& point) { return Complex(values[point.x], values[point.y]); };
    const auto normalOf = [&](const EPLineIndices& line) { return Complex(values[line.cos], values[line.sin]); };
    for (const PlacedPoint& p : placedPoints_) {
        if (derived_[p.point.x]) continue;
        fits[p.frame.cos].own.Add(p.x, p.y);
        fits[p.frame.cos].placed.Add(values[p.point.x], values[p.point.y]);
    }
    for (const PlacedPoint& p : placedPoints_) {
        if (derived_[p.point.x]) continue;
        Fit& fit = fits[p.frame.cos];
        fit.turn +=
            (at(p.point) - Complex(fit.placed.x, fit.placed.y)) * std::conj(Complex(p.x - fit.own.x, p.y - fit.own.y));
    }
    for (const PlacedLine& p : placedLines_)
        fits[p.frame.cos].turn += normalOf(p.line) * std::conj(Complex(p.cos, p.sin));
    for (const Body& body : bodies_)
        if (Complex& turn = fits[body.frame.cos].turn; std::abs(turn) > 0) turn /= std::abs(turn);

    for (const PlacedPoint& p : placedPoints_) {
        if (derived_[p.point.x]) continue;
        Fit& fit = fits[p.frame.cos];
        fit.xx += 1;
        fit.yy += 1;
        fit.shift += at(p.point) - fit.turn * Complex(p.x, p.y);
    }
    for (const PlacedLine& p : placedLines_) {
        Fit& fit = fits[p.frame.cos];
        const Complex normal = normalOf(p.line);
        fit.xx += normal.real() * normal.real();
        fit.xy += normal.real() * normal.imag();
        fit.yy += normal.imag() * normal.imag();
        fit.shift += normal * (values[p.line.dist] - p.dist);
    }
    for (const auto& [frame, middleX, middleY] : bodies_) {
        const auto& [own, placed, turn, xx, xy, yy, shift] = fits[frame.cos];
        const double determinant = xx * yy - xy * xy;
        constexpr double parallel = 1e-9;
        if (turn == Complex() || determinant < parallel) continue; // one line says too little
        values[frame.cos] = turn.real();
        values[frame.sin] = turn.imag();
        values[frame.x] = (yy * shift.real() - xy * shift.imag()) / determinant;
        values[frame.y] = (xx * shift.imag() - xy * shift.real()) / determinant;
    }
}

DPKNumericProblem::Result DPKNumericProblem::SolveWithObjective() {
    return Drag([](DPKEPObjectiveSolver& solver) { return solver.Solve(); });
}

DPKNumericProblem::Result DPKNumericProblem::ReachTargets() {
    return Drag([](DPKEPObjectiveSolver& solver) { return solver.Reach(); });
}

DPKNumericProblem::Result DPKNumericProblem::ReachGently() {
    return Drag([this](DPKEPObjectiveSolver& solver) {
        if (isAnyKeptOpen_) return ReachInParts(); // at once, it may come out on the other side of an arc
        const int result = solver.ReachGently();
        return result == DPKEPFront::NotConverged && used_ <= ManyVariables ? ReachInParts() : result;
    });
}

// One step of a drag, from where things lie or from where they lay when the hand was here before (DPKEPDragMemory). On
// the way home, what lags behind is brought along. Of a large drawing, only who is home brings all else there: a hand
// would wait for the second solve.
//
// Whatever would leap goes a part of its way, and the next steps go on with it.
class DPKNumericProblem::DragStep {
public:
    DragStep(DPKNumericProblem& problem, const DragSolver& solve)
        : problem_(problem),
          memory_(*problem.memory_),
          solve_(solve),
          drawn_(problem.start_),
          handWay_(memory_.HandWay()),
          isHome_(memory_.IsHome(problem.precision_)) {}

    Result Run() {
        const std::vector<double>* known = memory_.Recall();
        if (known && problem_.WayBetween(*known, drawn_) <= MostJump * handWay_)
            if (const Result result = solveFrom(remembered(*known), MostFollowing); result != NotConverged)
                return result;
        const Result result = followHand();
        return result == Solved ? comeHome() : result;
    }

private:
    Result solveFrom(const std::vector<double>& values, double mostFollowing);
    Result followHand();
    Result comeHome();
    bool lagsBehind(const std::vector<double>& there) const;
    double wayOfOthers(std::vector<double> values) const;
    bool leavesHand(const std::vector<double>& found, double missing, const std::vector<double>& there) const;

    std::vector<double> remembered(std::vector<double> values) const {
        problem_.FitBodies(values);
        return values;
    }
    double wayGone() const { return problem_.WayBetween(problem_.solution_, drawn_); }

    DPKNumericProblem& problem_;
    const DPKEPDragMemory& memory_;
    const DragSolver& solve_;
    const std::vector<double> drawn_;
    const double handWay_;
    const bool isHome_;
};

DPKNumericProblem::Result DPKNumericProblem::Drag(const DragSolver& solve) {
    if (!dragging_) BuildDragging();
    BeginStep();
    return DragStep(*this, solve).Run();
}

DPKNumericProblem::Result DPKNumericProblem::DragStep::solveFrom(const std::vector<double>& values,
                                                                 double mostFollowing) {
    problem_.start_ = values;
    DPKEPObjectiveSolver& solver = *problem_.dragging_->objectiveSolver;
    solver.SetMostWay(mostFollowing * handWay_);
    solver.SetLeastGain(Visible * std::min(handWay_, problem_.SizeOf(values)));
    solver.LetPointsRest(values == drawn_); // who comes home may move all
    return problem_.Finish(*problem_.dragging_, solve_(problem_.PrepareDragging()));
}

// Where what is held was left behind and can come along again, it catches up with the hand, but not at once.
DPKNumericProblem::Result DPKNumericProblem::DragStep::followHand() {
    const Result result = solveFrom(drawn_, MostFollowing);
    const double mostLeap = MostLeap * handWay_;
    if (result != Solved || isHome_ || wayGone() <= mostLeap) return result;

    constexpr double catchingUp = 1.5; // by the way of the hand
    const Aim aim = problem_.AimOfStep();
    const double leastShare = catchingUp * handWay_ / aim.Length();
    const std::vector<double> found = problem_.solution_;
    Result shorter = Solved;
    double share = 1;
    for (int tries = 0; tries < MostShorter && share > leastShare && wayGone() > mostLeap; ++tries) {
        share = std::max(share * Shorter * mostLeap / wayGone(), leastShare);
        problem_.AimAt(aim, share);
        shorter = solveFrom(drawn_, MostFollowing);
        if (shorter != Solved) break;
    }
    problem_.AimAt(aim, 1);
    if (shorter == Aborted) return Aborted;
    if (shorter == NotConverged) problem_.solution_ = found;
    return Solved;
}

bool DPKNumericProblem::DragStep::lagsBehind(const std::vector<double>& there) const {
    return problem_.used_ <= ManyVariables && wayOfOthers(problem_.solution_) > wayOfOthers(there) + handWay_;
}

// From home, without what is held: that has the hand to follow.
double DPKNumericProblem::DragStep::wayOfOthers(std::vector<double> values) const {
    const std::vector<double>& home = memory_.Home();
    for (const auto& target : problem_.targets_) values[target->Variable()] = home[target->Variable()];
    return problem_.WayBetween(home, values);
}

// After the hand was followed. Where coming home leads to nothing better, that remains.
DPKNumericProblem::Result DPKNumericProblem::DragStep::comeHome() {
    std::vector<double> there = memory_.Homewards(drawn_);
    if (there.empty() || !(isHome_ || lagsBehind(there))) return Solved;
    const std::vector<double> found = problem_.solution_;
    const double missing = problem_.MissingWay();

    there = remembered(std::move(there));
    double share = 1;
    if (const double part = MostFollowing * handWay_ / problem_.WayBetween(there, drawn_); !isHome_ && part < 1)
        share = std::max(part, memory_.ShareOfWayHome());
    const double mostLeap = isHome_ ? HUGE_VAL : std::max(MostLeap * handWay_, wayGone());
    bool leaps = true;
    for (int tries = 0; leaps && tries < MostShorter; ++tries) {
        std::vector<double> nearer = there;
        for (std::size_t i = 0; share < 1 && i < nearer.size(); ++i) nearer[i] = std::lerp(drawn_[i], there[i], share);
        constexpr double hardly = 0.3; // it would go back to where it comes from
        const Result result = solveFrom(nearer, hardly);
        if (result == Aborted) return Aborted;
        if (result == NotConverged) break;
        leaps = wayGone() > mostLeap;
        share *= Shorter * mostLeap / wayGone();
    }
    if (leaps || leavesHand(found, missing, there)) {
        problem_.start_ = drawn_;
        problem_.solution_ = found;
    }
    return Solved;
}

// What is held stays with the hand, unless others would be late: by the way of the hand from home, and by where they
// were when it first was as far away.
bool DPKNumericProblem::DragStep::leavesHand(const std::vector<double>& found, double missing,
                                             const std::vector<double>& there) const {
    constexpr double lateForHand = 1.5, lateForWay = 1.2;
    const std::vector<double>& home = memory_.Home();
    const double left = problem_.WayBetween(home, found);
    if (left > lateForHand * memory_.WayFromHome() && left > lateForWay * problem_.WayBetween(home, there))
        return false;
    constexpr double behind = 3; // by the way of the hand, where it wasn't reached anyway
    const bool wasReached = missing <= problem_.precision_;
    return problem_.MissingWay() > (wasReached ? problem_.precision_ : missing + behind * handWay_);
}

void DPKNumericProblem::NoteStep() { memory_->NoteStep(solution_); }

void DPKNumericProblem::BeginStep() {
    const std::vector<double>& home = home_.empty() ? start_ : home_;
    if (!isMemoryShared_) memory_->SetHand(HandAtTargets(memory_->HasBegun() ? memory_->Home() : home));
    if (!memory_->HasBegun())
        memory_->BeginDrag(home);
    else if (!home_.empty()) // an earlier problem had the same home, but may have seen bodies from elsewhere
        memory_->SetHome(home);
    home_.clear();
}

// A hand that nobody tells of holds what has targets.
DPKEPDragMemory::HandStep DPKNumericProblem::HandAtTargets(const std::vector<double>& home) const {
    DPKEPDragMemory::HandStep hand;
    double squares = 0;
    for (const auto& target : targets_) {
        const int variable = target->Variable();
        hand.from.push_back(start_[variable] - home[variable]);
        hand.to.push_back(target->Target() - home[variable]);
        squares += std::pow(target->Target() - start_[variable], 2);
    }
    hand.way = std::sqrt(squares);
    return hand;
}

void DPKNumericProblem::NotePoint(EPPointIndices point) {
    axes_[point.x] = Axis::X;
    axes_[point.y] = Axis::Y;
}

// Of the figure, from its first point to the last along an axis.
double DPKNumericProblem::SizeOf(const std::vector<double>& values) const {
    double size = 0;
    for (const Axis axis : {Axis::X, Axis::Y}) {
        double least = HUGE_VAL, most = -HUGE_VAL;
        for (unsigned i = 0; i < used_; ++i) {
            if (axes_[i] != axis) continue;
            least = std::min(least, values[i]);
            most = std::max(most, values[i]);
        }
        size = std::max(size, most - least);
    }
    return size;
}

// The farthest that a point goes, or a length changes.
double DPKNumericProblem::WayBetween(const std::vector<double>& one, const std::vector<double>& other) const {
    double farthest = 0;
    for (int variable : dragging_->places) farthest = std::max(farthest, std::fabs(one[variable] - other[variable]));
    return farthest;
}

DPKNumericProblem::Aim DPKNumericProblem::AimOfStep() const {
    Aim aim;
    for (const auto& target : targets_) {
        aim.from.push_back(start_[target->Variable()]);
        aim.to.push_back(target->Target());
    }
    return aim;
}

double DPKNumericProblem::Aim::Length() const {
    double farthest = 0;
    for (std::size_t i = 0; i < to.size(); ++i) farthest = std::max(farthest, std::fabs(to[i] - from[i]));
    return farthest;
}

void DPKNumericProblem::AimAt(const Aim& aim, double share) {
    for (std::size_t i = 0; i < targets_.size(); ++i) targets_[i]->SetTarget(std::lerp(aim.from[i], aim.to[i], share));
}

// Things turn on a long way: where it is too much for Newton's method at once, it can often be gone in parts.
int DPKNumericProblem::ReachInParts() {
    constexpr int mostParts = 12, mostFailures = 3;
    const Aim aim = AimOfStep();
    double gone = 0, part = 0.25;
    int result = DPKEPFront::NotConverged;
    for (int tried = 0, failed = 0; tried < mostParts && failed < mostFailures && gone < 1; ++tried) {
        const double next = std::min(gone + part, 1.0);
        AimAt(aim, next);
        result = dragging_->objectiveSolver->ReachGently();
        if (result == DPKEPFront::Aborted) break;
        if (result == DPKEPFront::Solved) {
            gone = next;
            part *= 2;
            SetLevers(*dragging_);
        } else {
            part /= 4;
            ++failed;
        }
    }
    AimAt(aim, 1);
    return result == DPKEPFront::Solved && gone < 1 ? int{DPKEPFront::NotConverged} : result;
}

bool DPKNumericProblem::AreTargetsMet() const { return MissingWay() <= precision_; }

double DPKNumericProblem::MissingWay() const {
    double farthest = 0;
    for (const auto& target : targets_) farthest = std::max(farthest, std::fabs(target->Value(solution_.data())));
    return farthest;
}
