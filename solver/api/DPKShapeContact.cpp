/*
 * Gives a constraint the unknowns and equations by which it touches an ellipse or a curve at a
 * place that the solver may move. Create chooses the class by the kind of shape. Build hands the
 * variables and equations to the caller, while the contact keeps plain pointers to the variables.
 * MoveTo then gives them start values that agree with each other, and after the solve TakeSolution
 * reads the parameter back. The equations of a curve call back into the contact while they are
 * solved, so it must outlive them, and MoveTo must have set range and speed before.
 */
#include "solver/api/DPKShapeContact.h"

#include "solver/api/DPKExtCurve.h"
#include "solver/api/DPKExtEllipse.h"
#include "solver/api/DPKExtRigidSet.h"
#include "solver/foundation/DPKEPBlackBox.h"
#include "solver/foundation/DPKEPComposite.h"
#include "solver/foundation/DPKEPPolynomial.h"

#include <algorithm>
#include <cmath>
#include <limits>

// A term is a factor followed by positions in `variables`, whose values it multiplies: {{1, 0},
// {-1, 1, 2}} over {x, a, cos} asks that x - a*cos = 0.
std::unique_ptr<DPKIntEngConstraint> DPKMakeEquation(DPKExtContext& context,
                                                     const std::vector<DPKIntVariable*>& variables,
                                                     std::initializer_list<DPKTerm> terms) {
    return std::make_unique<DPKIntEngConstraint>(&context, variables, DPKSumForm(terms));
}

namespace {

// Touched at the angle with the cosine and sine that are its unknowns: x = a*cos, y = b*sin.
class EllipseContact final : public DPKShapeContact {
public:
    EllipseContact(DPKExtContext& context, DPKExtEllipse& ellipse)
        : DPKShapeContact(context, ellipse), ellipse_(ellipse) {}

    // Closed, since -pi and pi are the same place; atan2 in solvedParameter answers within the
    // same bounds.
    Range GetRange() const override { return {-Geo2DPi, Geo2DPi, true, false}; }
    Point Evaluate(double angle) const override {
        // These are the radii that the equations of Build use, so after MoveTo the new x and y
        // satisfy them.
        return at(angle, ellipse_.GetMajorRadiusVariable()->Value(), ellipse_.GetMinorRadiusVariable()->Value());
    }
    Point EvaluateExternal(double angle) const override {
        return at(angle, ellipse_.GetMajorRadius(), ellipse_.GetMinorRadius());
    }

    // The second flag has no use here, because an ellipse has no ends that the place could leave.
    Model Build(bool withDerivative, bool) override {
        Model model;
        DPKIntVariable *a = ellipse_.GetMajorRadiusVariable(), *b = ellipse_.GetMinorRadiusVariable();
        cos_ = newVariable(model);
        sin_ = newVariable(model);
        x_ = newVariable(model);
        y_ = newVariable(model);
        const auto add = [&](const std::vector<DPKIntVariable*>& variables, std::initializer_list<DPKTerm> terms) {
            model.equations.push_back(DPKMakeEquation(context_, variables, terms));
        };
        // Keeps the two unknowns the cosine and sine of one angle: 0.6 and 0.8 give 0.36 + 0.64 -
        // 1 = 0. Without it x and y could leave the ellipse.
        add({cos_, sin_}, {{1, 0, 0}, {1, 1, 1}, {-1}});
        add({x_, a, cos_}, {{1, 0}, {-1, 1, 2}});
        add({y_, b, sin_}, {{1, 0}, {-1, 1, 2}});
        // An earlier dx_ and dy_ are not cleared here, so ForgetUnknowns has to come before a
        // second Build that does without the derivative.
        if (!withDerivative) return model;
        dx_ = newVariable(model);
        dy_ = newVariable(model);
        // The factor is +1 because the derivative of a*cos is -a*sin: dx + a*sin = 0.
        add({dx_, a, sin_}, {{1, 0}, {1, 1, 2}});
        add({dy_, b, cos_}, {{1, 0}, {-1, 1, 2}});
        return model;
    }

    std::vector<DPKIntVariable*> ParameterVariables() const override { return {cos_, sin_}; }
    void MoveTo(double angle) override {
        cos_->SetValue(std::cos(angle));
        sin_->SetValue(std::sin(angle));
        put(Evaluate(angle));
    }
    bool IsAngle() const override { return true; }

private:
    double solvedParameter() const override { return std::atan2(sin_->Value(), cos_->Value()); }

    static Point at(double angle, double a, double b) {
        const double cos = std::cos(angle), sin = std::sin(angle);
        return {a * cos, b * sin, -a * sin, b * cos};
    }

    DPKExtEllipse& ellipse_;
    DPKIntVariable* cos_ = nullptr;
    DPKIntVariable* sin_ = nullptr;
};

// The application evaluates the curve, by a parameter that may run through it at any speed. The unknown is therefore
// the way along the curve, the parameter times its usual speed: steps along the curve count as much as steps beside it.
//
// Where the curve has ends, a slack w keeps the place between them: with the ways a and b to the ends, a*b = (a+b)*w^2.
class CurveContact final : public DPKShapeContact {
public:
    CurveContact(DPKExtContext& context, DPKExtFrameShape& curve) : DPKShapeContact(context, curve) {}

    // Asks the application at each call and puts the two bounds in order, so 5 and 2 become the
    // range from 2 to 5. The equations use the copy that MoveTo keeps.
    Range GetRange() const override {
        double first, last;
        int32_t hasEnds;
        context_.RequestCurveRange(shape_.GetHandle(), first, last, hasEnds);
        return {std::min(first, last), std::max(first, last), false, hasEnds != 0};
    }
    Point Evaluate(double parameter) const override {
        double values[4];
        context_.RequestPointAndTangent(shape_.GetHandle(), parameter, values);
        return {values[0], values[1], values[2], values[3]};
    }
    Point EvaluateExternal(double parameter) const override { return Evaluate(parameter); }

    Model Build(bool withDerivative, bool isKeptInside) override {
        Model model;
        way_ = newVariable(model);
        // A slack from an earlier Build belongs to that model, and ParameterVariables would still
        // hand it out.
        slack_ = nullptr;
        if (GetRange().hasEnds && !isKeptInside) {
            slack_ = newVariable(model);
            DPKEPPolynomial square(2);
            square.AddTerm(Exactness, 0, 0);
            model.equations.push_back(equate(square, slack_, Room));
        }
        // Selectors 0 and 1 stand for x and y, 2 and 3 for their derivatives; each gets the
        // equation value - asked(way) = 0.
        const auto addComponent = [&](int selector) {
            DPKIntVariable* value = newVariable(model);
            DPKEPPolynomial itself(2);
            itself.AddLinearTerm(1, 0);
            model.equations.push_back(equate(itself, value, selector));
            return value;
        };
        x_ = addComponent(0);
        y_ = addComponent(1);
        if (!withDerivative) return model;
        dx_ = addComponent(2);
        dy_ = addComponent(3);
        return model;
    }

    std::vector<DPKIntVariable*> ParameterVariables() const override {
        return slack_ ? std::vector{way_, slack_} : std::vector{way_};
    }
    void MoveTo(double parameter) override {
        // Range and speed come first: the way, the room and the answers to the equations are all
        // reckoned from them.
        range_ = GetRange();
        takeSpeed();
        // A parameter beyond an end is put on it: with the range 0 to 10 and speed 3, the
        // parameter 12 gives the way 30.
        const double inside = std::clamp(parameter, range_.first, range_.last), way = inside * speed_;
        way_->SetValue(way);
        if (slack_) {
            // An exact end would hold the place there: nothing tells the slack which way to go.
            const double least = IsFree() ? 1e-10 * (range_.last - range_.first) * speed_ : 0;
            // Solves the slack equation for w: with ways from 0 to 10 and the place at 2, the room
            // is 2*8/10 = 1.6 and w about 1.265. A held place need not move, so its slack may be
            // 0.
            slack_->SetValue(std::sqrt(std::max(room(way, 0), least)));
        }
        const Point point = Evaluate(inside);
        // The unknown is the way and not the parameter, so by the chain rule the derivatives are
        // divided by the speed.
        put({point.x, point.y, point.dx / speed_, point.dy / speed_});
    }
    bool IsAngle() const override { return false; }

private:
    // What the equations ask for beside the values of the curve: a*b/(a+b). At an end, where the slack is 0, the solver
    // comes nearer by small steps only and has to be told not to stop at its tolerance.
    static constexpr int Room = 100;
    // Stands on both sides of the slack equation, so the solution is the same but what is missing
    // counts a hundredfold.
    static constexpr double Exactness = 100;
    // Added to a selector, it asks for one derivative more: 0 is x, 2 its first and 4 its second
    // derivative, while 100, 102 and 104 are the room and its derivatives.
    static constexpr int NextDerivative = 2; // of selectors
    static constexpr double Rounding = 1e-14;

    double solvedParameter() const override { return parameterAt(way_->Value()); }
    double parameterAt(double way) const { return std::clamp(way / speed_, range_.first, range_.last); }

    // Ways that others remember keep their meaning as long as the curve has about the same size.
    void takeSpeed() {
        // The length is that of eight chords, which is enough for a usual speed. With the range 0
        // to 1 and length 30 the speed is 30; at length 50 it stays, at 70 it becomes 70, since 30
        // is less than half of that.
        constexpr int steps = 8;
        double length = 0;
        Point last = Evaluate(range_.first);
        for (int i = 1; i <= steps; ++i) {
            const Point next = Evaluate(range_.first + (range_.last - range_.first) * i / steps);
            length += std::hypot(next.x - last.x, next.y - last.y);
            last = next;
        }
        const double usual = length / (range_.last - range_.first);
        const bool isUsable = std::isfinite(usual) && usual > 0;
        // An empty range gives 0/0 and a curve shrunk to a point gives 0. Then the earlier speed
        // stays, or 1 at first, so that nobody divides by 0.
        if (!isUsable && speed_ == 0) speed_ = 1;
        if (isUsable && (speed_ < usual / 2 || speed_ > 2 * usual)) speed_ = usual;
    }

    // With ways from 0 to 10 and the place at 2, the value is 1.6, the first derivative (8 - 2)/10
    // = 0.6 and the second -0.2. Beyond an end the value is negative, and no real slack has such a
    // square.
    double room(double way, int derivative) const {
        const double before = way - range_.first * speed_, behind = range_.last * speed_ - way;
        const double length = before + behind;
        if (!(length > 0)) return 0;
        return derivative == 0 ? before * behind / length : derivative == 1 ? (behind - before) / length : -2 / length;
    }

    // That the form over the variable equals what the selector asks of the curve.
    std::unique_ptr<DPKIntEngConstraint> equate(const DPKEPEquation& form, DPKIntVariable* variable, int selector) {
        DPKEPBlackBox asked(2);
        asked.SetFunction(1, answer, this, 0, selector);
        // The solver may try ways beyond the ends; `answer` deals with them itself.
        asked.SetRange(-std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity());
        auto equal = std::make_shared<DPKEPComposite>(2);
        equal->AddTerm(1, form);
        equal->AddTerm(-1, asked);
        // The order counts: the forms speak of the variable at position 0, and the curve is asked
        // with the way at position 1.
        return std::make_unique<DPKIntEngConstraint>(&context_, std::vector{variable, way_}, equal);
    }
    static void answer(void* contact, int, double way, double* value, int selector) {
        const auto& self = *static_cast<const CurveContact*>(contact);
        if (selector >= Room) {
            *value = Exactness * self.room(way, (selector - Room) / NextDerivative);
            return;
        }
        const int derivative = selector / NextDerivative;
        // With the range 0 to 10 and speed 3, the way 33 is asked at the parameter 10 and lies 3
        // beyond.
        const double inside = self.parameterAt(way), beyond = way - inside * self.speed_;
        self.context_.RequestCurveValue(self.shape_.GetHandle(), inside, value, selector);
        for (int i = 0; i < derivative; ++i) *value /= self.speed_;
        // Dividing by the speed and multiplying again may miss the way by a rounding error, which
        // doesn't count as beyond.
        if (std::abs(beyond) <= Rounding * std::abs(way)) return;
        // Beyond its ends the curve goes on straight.
        if (derivative > 1) *value = 0;
        // On the straight part the first derivative is that of the end, which is already in the
        // value.
        if (derivative > 0) return;
        double slope;
        self.context_.RequestCurveValue(self.shape_.GetHandle(), inside, &slope, selector + NextDerivative);
        *value += beyond * slope / self.speed_;
    }

    Range range_{};
    double speed_ = 0; // of the place by the parameter
    DPKIntVariable* way_ = nullptr;
    DPKIntVariable* slack_ = nullptr;
};

} // namespace

std::unique_ptr<DPKShapeContact> DPKShapeContact::Create(DPKExtContext& context, DPKExtFrameShape& shape) {
    if (shape.GetKind() == DPK_ELLIPSE)
        return std::make_unique<EllipseContact>(context, static_cast<DPKExtEllipse&>(shape));
    return std::make_unique<CurveContact>(context, shape);
}

bool DPKShapeContact::IsShapeHeld() const {
    if (shape_.GetKind() == DPK_CURVE && static_cast<const DPKExtCurve&>(shape_).IsDependent()) return true;
    const auto& sets = shape_.GetRigidSets();
    return std::find(sets.begin(), sets.end(), &context_.DefaultRigidSet()) != sets.end();
}

// The plain pointer stays valid when the vector grows or the model is handed on, because only the
// owning pointers move.
DPKIntVariable* DPKShapeContact::newVariable(Model& model) const {
    model.variables.push_back(std::make_unique<DPKIntVariable>(&context_, 0.0, false));
    model.variables.back()->SetDerived();
    return model.variables.back().get();
}

// All values are set before anybody is told, so that nobody who reacts sees a new x beside an old
// y.
void DPKShapeContact::put(const Point& point) {
    x_->SetValue(point.x);
    y_->SetValue(point.y);
    if (dx_) {
        dx_->SetValue(point.dx);
        dy_->SetValue(point.dy);
    }
    for (DPKIntVariable* variable : {x_, y_, dx_, dy_})
        if (variable) variable->NotifyChanged();
    for (DPKIntVariable* variable : ParameterVariables()) variable->NotifyChanged();
}

// Needs unknowns that still exist: ForgetUnknowns doesn't clear the pointers that
// ParameterVariables hands out.
void DPKShapeContact::PreferToStay(bool stays) {
    constexpr int contactTag = 5; // it gives way before radii do
    for (DPKIntVariable* variable : ParameterVariables()) variable->SetTag(stays ? contactTag : 0);
}

bool DPKShapeContact::TakeSolution(double tolerance) {
    if (!HasUnknowns()) return false;
    const double solved = solvedParameter();
    const bool changed = std::abs(solved - parameter_) > tolerance;
    // Stored even when the change is within the tolerance, which decides the answer only.
    parameter_ = solved;
    return changed;
}
