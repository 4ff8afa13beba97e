/*
 * Fixes a radius at a value or makes two radii equal, each by one equation on the radius variables
 * that the geometry owns; judging reads the application's parameters instead.
 */
#include "solver/api/DPKExtRadius.h"

#include "solver/api/DPKExtEllipse.h"

#include <cmath>

int DPKExtRadius::Translate() {
    DPKIntVariable* radius = nullptr;
    if (GetKind() == DPK_GIVEN_RADIUS) {
        radius = Argument(0)->GetRadiusVariable();
    } else {
        const auto& ellipse = static_cast<const DPKExtEllipse&>(*Argument(0));
        radius =
            GetKind() == DPK_GIVEN_MAJOR_RADIUS ? ellipse.GetMajorRadiusVariable() : ellipse.GetMinorRadiusVariable();
    }
    Enter(equation_.emplace(&context_, std::vector{radius}, DPKEqualForm(), Value()));
    return RegisterOwned();
}

bool DPKExtRadius::IsSatisfied(double linearTolerance, double) {
    // A circle has its radius at parameter 2, an ellipse its major radius at 4 and its minor
    // radius at 5.
    const int param = GetKind() == DPK_GIVEN_RADIUS ? 2 : GetKind() == DPK_GIVEN_MAJOR_RADIUS ? 4 : 5;
    return std::abs(Argument(0)->GetParam(param) - Value()) <= linearTolerance;
}

int DPKExtRadius::ApplyValue(double value) {
    // The equation stays in place and only gets a new constant, so Translate must have built it.
    equation_->Give(value);
    return DPKDone;
}

int DPKExtEqualRadius::Translate() {
    // The same circle given twice is equal already; no equation is entered.
    if (Argument(0) != Argument(1))
        Enter(equation_.emplace(&context_,
                                std::vector{Argument(0)->GetRadiusVariable(), Argument(1)->GetRadiusVariable()},
                                DPKEqualForm()));
    return RegisterOwned();
}

bool DPKExtEqualRadius::IsSatisfied(double linearTolerance, double) {
    constexpr int radius = 2;
    return std::abs(Argument(0)->GetParam(radius) - Argument(1)->GetParam(radius)) <= linearTolerance;
}
