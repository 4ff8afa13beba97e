/*
 * Adds two radius variables to the frame of point and axes; they are registered after the frame,
 * taken out before it, and exchanged with parameters 4 and 5.
 */
#include "solver/api/DPKExtEllipse.h"

int DPKExtEllipse::Translate() {
    majorRadius_ = MakeRadius(GetMajorRadius());
    minorRadius_ = MakeRadius(GetMinorRadius());
    if (const int refused = DPKExtFrameShape::Translate()) return refused;
    if (const int refused = context_.AddIntVariable(majorRadius_.get())) return refused;
    return context_.AddIntVariable(minorRadius_.get());
}

void DPKExtEllipse::ReleaseInternal() {
    context_.RemoveIntVariable(majorRadius_.get());
    context_.RemoveIntVariable(minorRadius_.get());
    DPKExtFrameShape::ReleaseInternal();
}

bool DPKExtEllipse::UpdateFromSolution(double linearTolerance, double angularTolerance) {
    // Frame and radii are taken before the results are joined: with the calls inside the || the
    // first change would skip the rest, and later radii would keep their old values.
    const bool frameChanged = TakeFrame(linearTolerance, 0.1 * linearTolerance, 0.1 * angularTolerance);
    const bool majorChanged = TakeSize(MajorRadius, *majorRadius_, 0.1 * linearTolerance);
    const bool minorChanged = TakeSize(MinorRadius, *minorRadius_, 0.1 * linearTolerance);
    return frameChanged || majorChanged || minorChanged;
}

void DPKExtEllipse::ApplyParam(int index) {
    // Parameters 0 to 3 are the frame, which is placed as a whole. A radius goes straight to its
    // variable, the value first and then the notice.
    if (index != MajorRadius && index != MinorRadius) return PlaceIntObjects();
    DPKIntVariable& radius = index == MajorRadius ? *majorRadius_ : *minorRadius_;
    radius.SetValue(GetParam(index));
    radius.NotifyChanged();
}

std::unique_ptr<DPKIntVariable> DPKExtEllipse::MakeRadius(double value) const {
    auto radius = std::make_unique<DPKIntVariable>(&context_, value, false);
    radius->SetTag(RadiusTag);
    radius->SetNonNegative(true);
    return radius;
}
