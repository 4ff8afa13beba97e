#pragma once

#include "solver/api/DPKExtFrameShape.h"
#include "solver/core/DPKIntEngConstraint.h"

#include <memory>
#include <vector>

class DPKExtEllipse;

// The place where an ellipse or a curve is touched, as part of a constraint.
//
// It is given by one parameter: the angle of an ellipse, or the parameter of a curve. The constraint knows the place by
// four unknowns in the shape's own frame, the point and its derivative by the parameter; the equations here tie them to
// the shape. Where the shape lies and what touches it is the constraint's affair.
class DPKShapeContact {
public:
    // Automatic: the place is looked for in the drawing. Given: the stored parameter is where the search starts. Held:
    // it stays there.
    enum Mode : int32_t { Automatic = 0, Given = 1, Held = 2 };

    struct Point {
        double x, y, dx, dy;
    };
    struct Range {
        double first, last;
        bool isClosed; // the end is the beginning
        bool hasEnds;  // the parameter may not leave the range
    };

    // For an ellipse or a curve.
    static std::unique_ptr<DPKShapeContact> Create(DPKExtContext& context, DPKExtFrameShape& shape);
    virtual ~DPKShapeContact() = default;

    virtual Range GetRange() const = 0;
    virtual Point Evaluate(double parameter) const = 0;
    // The same with the sizes that the application sees.
    virtual Point EvaluateExternal(double parameter) const = 0;
    DPKExtFrameShape& Shape() const { return shape_; }
    // Fixed, or where other geometry puts it.
    bool IsShapeHeld() const;

    double Parameter() const { return parameter_; }
    Mode GetMode() const { return mode_; }
    bool IsFree() const { return mode_ == Automatic; }
    void StoreParameter(double parameter) { parameter_ = parameter; }
    void StoreMode(Mode mode) { mode_ = mode; }

    // Makes the unknowns and their equations, for whoever owns them.
    struct Model {
        std::vector<std::unique_ptr<DPKIntVariable>> variables;
        std::vector<std::unique_ptr<DPKIntEngConstraint>> equations;
    };
    // With `isKeptInside`, others see to it that the place doesn't leave a curve at its ends.
    virtual Model Build(bool withDerivative, bool isKeptInside = false) = 0;
    // Without them, the place is where others put it.
    bool HasUnknowns() const { return x_ != nullptr; }
    void ForgetUnknowns() { x_ = y_ = dx_ = dy_ = nullptr; }
    // What stands still when the parameter is held.
    virtual std::vector<DPKIntVariable*> ParameterVariables() const = 0;
    // Puts the unknowns there; they are told.
    virtual void MoveTo(double parameter) = 0;
    // Then the place of contact is changed only if the others can't do without it.
    void PreferToStay(bool stays);
    // Takes the solved parameter over; true when it changed by more than the tolerance.
    bool TakeSolution(double tolerance);
    // An angle of an ellipse is compared with the angular tolerance, the parameter of a curve with the linear one.
    virtual bool IsAngle() const = 0;

    DPKIntVariable* X() const { return x_; }
    DPKIntVariable* Y() const { return y_; }
    DPKIntVariable* Dx() const { return dx_; }
    DPKIntVariable* Dy() const { return dy_; }

protected:
    DPKShapeContact(DPKExtContext& context, DPKExtFrameShape& shape) : context_(context), shape_(shape) {}

    virtual double solvedParameter() const = 0;
    DPKIntVariable* newVariable(Model& model) const;
    // Gives the unknowns of the place their values, and tells all of them.
    void put(const Point& point);

    DPKExtContext& context_;
    DPKExtFrameShape& shape_;
    DPKIntVariable* x_ = nullptr;
    DPKIntVariable* y_ = nullptr;
    DPKIntVariable* dx_ = nullptr; // null where nobody asks for the derivative
    DPKIntVariable* dy_ = nullptr;

private:
    double parameter_ = 0;
    Mode mode_ = Automatic;
};

// The equation that such a sum over the given variables is 0.
std::unique_ptr<DPKIntEngConstraint> DPKMakeEquation(DPKExtContext& context,
                                                     const std::vector<DPKIntVariable*>& variables,
                                                     std::initializer_list<DPKTerm> terms);
