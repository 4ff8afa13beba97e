#include "solver/api/DPKShapeContact.h"

#include "solver/api/DPKExtEllipse.h"
#include "solver/foundation/DPKEPBlackBox.h"
#include "solver/foundation/DPKEPComposite.h"
#include "solver/foundation/DPKEPPolynomial.h"

#include <algorithm>
#include <cmath>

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

    Range GetRange() const override { return {-Geo2DPi, Geo2DPi, true, false}; }
    Point Evaluate(double angle) const override {
        return at(angle, ellipse_.GetMajorRadiusVariable()->Value(), ellipse_.GetMinorRadiusVariable()->Value());
    }
    Point EvaluateExternal(double angle) const override {
        return at(angle, ellipse_.GetMajorRadius(), ellipse_.GetMinorRadius());
    }

    Model Build(bool withDerivative) override {
        Model model;
        DPKIntVariable *a = ellipse_.GetMajorRadiusVariable(), *b = ellipse_.GetMinorRadiusVariable();
        cos_ = newVariable(model);
        sin_ = newVariable(model);
        x_ = newVariable(model);
        y_ = newVariable(model);
        const auto add = [&](const std::vector<DPKIntVariable*>& variables, std::initializer_list<DPKTerm> terms) {
            model.equations.push_back(DPKMakeEquation(context_, variables, terms));
        };
        add({cos_, sin_}, {{1, 0, 0}, {1, 1, 1}, {-1}});
        add({x_, a, cos_}, {{1, 0}, {-1, 1, 2}});
        add({y_, b, sin_}, {{1, 0}, {-1, 1, 2}});
        if (!withDerivative) return model;
        dx_ = newVariable(model);
        dy_ = newVariable(model);
        add({dx_, a, sin_}, {{1, 0}, {1, 1, 2}});
        add({dy_, b, cos_}, {{1, 0}, {-1, 1, 2}});
        return model;
    }

    std::vector<DPKIntVariable*> ParameterVariables() const override { return {cos_, sin_}; }
    void MoveTo(double angle) override {
        cos_->SetValue(std::cos(angle));
        sin_->SetValue(std::sin(angle));
        DPKShapeContact::MoveTo(angle);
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

// The application evaluates the curve. Where the curve has ends, a slack w keeps the parameter between them:
// (t - first)*(t - last) + w^2 = 0.
class CurveContact final : public DPKShapeContact {
public:
    CurveContact(DPKExtContext& context, DPKExtFrameShape& curve) : DPKShapeContact(context, curve) {}

    Range GetRange() const override {
        double first, last;
        int32_t hasEnds;
        context_.RequestCurveRange(shape_.GetHandle(), first, last, hasEnds);
        return {first, last, false, hasEnds != 0};
    }
    Point Evaluate(double parameter) const override {
        double values[4];
        context_.RequestPointAndTangent(shape_.GetHandle(), parameter, values);
        return {values[0], values[1], values[2], values[3]};
    }
    Point EvaluateExternal(double parameter) const override { return Evaluate(parameter); }

    Model Build(bool withDerivative) override {
        Model model;
        range_ = GetRange();
        t_ = newVariable(model);
        if (range_.hasEnds) {
            slack_ = newVariable(model);
            model.equations.push_back(DPKMakeEquation(
                context_, {t_, slack_},
                {{1, 0, 0}, {-(range_.first + range_.last), 0}, {range_.first * range_.last}, {1, 1, 1}}));
        }
        const auto addComponent = [&](int selector) {
            DPKIntVariable* value = newVariable(model);
            DPKEPPolynomial itself(2);
            itself.AddLinearTerm(1, 0);
            DPKEPBlackBox component(2);
            component.SetFunction(1, evaluateComponent, &context_, static_cast<int>(shape_.GetHandle()), selector);
            component.SetRange(range_.first, range_.last);
            auto equal = std::make_shared<DPKEPComposite>(2);
            equal->AddTerm(1, itself);
            equal->AddTerm(-1, component);
            model.equations.push_back(std::make_unique<DPKIntEngConstraint>(&context_, std::vector{value, t_}, equal));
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
        return slack_ ? std::vector{t_, slack_} : std::vector{t_};
    }
    void MoveTo(double parameter) override {
        const double inside = std::clamp(parameter, range_.first, range_.last);
        t_->SetValue(inside);
        if (slack_) {
            // An exact end would hold the parameter there: nothing tells the slack which way to go.
            const double room = std::max((inside - range_.first) * (range_.last - inside), 0.0);
            const double width = range_.last - range_.first;
            slack_->SetValue(std::max(std::sqrt(room), IsFree() ? 1e-3 * width : 0.0));
        }
        DPKShapeContact::MoveTo(inside);
    }
    bool IsAngle() const override { return false; }

private:
    double solvedParameter() const override { return t_->Value(); }

    static void evaluateComponent(void* context, int curve, double parameter, double* value, int selector) {
        static_cast<DPKExtContext*>(context)->RequestCurveValue(static_cast<DPKHandle>(curve), parameter, value,
                                                                selector);
    }

    Range range_{};
    DPKIntVariable* t_ = nullptr;
    DPKIntVariable* slack_ = nullptr;
};

} // namespace

std::unique_ptr<DPKShapeContact> DPKShapeContact::Create(DPKExtContext& context, DPKExtFrameShape& shape) {
    if (shape.GetKind() == DPK_ELLIPSE)
        return std::make_unique<EllipseContact>(context, static_cast<DPKExtEllipse&>(shape));
    return std::make_unique<CurveContact>(context, shape);
}

DPKIntVariable* DPKShapeContact::newVariable(Model& model) const {
    model.variables.push_back(std::make_unique<DPKIntVariable>(&context_, 0.0, false));
    return model.variables.back().get();
}

void DPKShapeContact::MoveTo(double parameter) {
    const Point point = Evaluate(parameter);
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

bool DPKShapeContact::TakeSolution(double tolerance) {
    const double solved = solvedParameter();
    const bool changed = std::abs(solved - parameter_) > tolerance;
    parameter_ = solved;
    return changed;
}
