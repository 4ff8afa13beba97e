#include "solver/api/DPKExtAxisDistance.h"

#include "solver/api/DPKExtGeoObject.h"
#include "solver/core/DPKIntPointLineDistance.h"

#include <cmath>

int DPKExtAxisDistance::Translate() {
    // A coordinate is the distance from the other axis.
    DPKIntLine* axis = GetKind() == DPK_HORIZONTAL_DISTANCE ? context_.FrameLineY() : context_.FrameLineX();
    valueVariable_ = Own(std::make_unique<DPKIntVariable>(&context_, Value(), true));
    for (int i = 0; i < 2; ++i) {
        DPKIntVariable* coordinate = Own(std::make_unique<DPKIntVariable>(&context_, 0.0, false));
        places_[i] = Own(std::make_unique<DPKIntPointLineDistance>(Argument(i)->GetIntPoint(), axis, coordinate));
    }
    OwnLinearEquation({{-1, places_[0]->Variable(0)}, {1, places_[1]->Variable(0)}, {-1, valueVariable_}});
    InitFromGeometry();
    return RegisterOwned();
}

int DPKExtAxisDistance::InitFromGeometry() {
    for (DPKIntConstraint* place : places_) place->TakeDrawnValue();
    return DPKDone;
}

bool DPKExtAxisDistance::IsSatisfied(double linearTolerance, double) {
    const int coordinate = GetKind() == DPK_HORIZONTAL_DISTANCE ? 0 : 1;
    return std::abs(Argument(1)->GetParam(coordinate) - Argument(0)->GetParam(coordinate) - Value()) <= linearTolerance;
}

int DPKExtAxisDistance::ApplyValue(double value) {
    valueVariable_->SetValue(value);
    valueVariable_->NotifyChanged();
    return DPKDone;
}
