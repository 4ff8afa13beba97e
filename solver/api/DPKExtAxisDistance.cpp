/*
 * Keeps the difference of two points' x or y coordinates at a signed value. Each point's
 * coordinate becomes a variable tied to a frame axis, and one equation joins both with the value.
 */
#include "solver/api/DPKExtAxisDistance.h"

#include "solver/api/DPKExtGeoObject.h"

#include <cmath>

int DPKExtAxisDistance::Translate() {
    // A coordinate is the distance from the other axis.
    DPKIntLine* axis = GetKind() == DPK_HORIZONTAL_DISTANCE ? context_.FrameLineY() : context_.FrameLineX();
    for (int i = 0; i < 2; ++i) {
        Enter(coordinates_[i].emplace(&context_, 0.0, false));
        Enter(places_[i].emplace(Argument(i)->GetIntPoint(), axis, coordinates_[i].get()));
    }
    // Second coordinate minus first minus value is zero: 10 and 25 fit 15, not -15.
    static const DPKEquationForm form = DPKSumForm({{-1, 0}, {1, 1}, {-1, 2}});
    Enter(equation_.emplace(&context_, std::vector{coordinates_[0].get(), coordinates_[1].get()}, form, Value()));
    // The variables were created at 0.0 and have to start from the drawing.
    InitFromGeometry();
    return RegisterOwned();
}

int DPKExtAxisDistance::InitFromGeometry() {
    for (const auto& place : places_) place->TakeDrawnValue();
    return DPKDone;
}

bool DPKExtAxisDistance::IsSatisfied(double linearTolerance, double) {
    const int coordinate = GetKind() == DPK_HORIZONTAL_DISTANCE ? 0 : 1;
    return std::abs(Argument(1)->GetParam(coordinate) - Argument(0)->GetParam(coordinate) - Value()) <= linearTolerance;
}

int DPKExtAxisDistance::ApplyValue(double value) {
    equation_->Give(value);
    return DPKDone;
}
