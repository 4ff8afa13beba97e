/*
 * Creates and changes parabolas and hyperbolas as curve objects that carry their own shape instead
 * of asking the application. The public functions turn null pointers away, build the shape and
 * pass it with its frame to Create or Modify. They also write the journal: a creation after it was
 * tried, because the entry takes the handle, and a change before it is tried, so that a refused
 * one is recorded as well.
 */
#include "solver/api/DPKAuxilary.h"

#include "solver/api/DPKAnalyticCurve.h"
#include "solver/api/DPKExtCurve.h"

#include <memory>

namespace {

using Frame = DPKScriptJournal::Frame;
using Object = DPKScriptJournal::Object;

DPKHandle Create(DPKContext context, DPKAnalyticCurve shape, const double location[2], const double direction[2]) {
    const double frame[] = {location[0], location[1], direction[0], direction[1]};
    // Both tests come before the curve is made, so a refusal leaves nothing behind in the context.
    // The shape is attached before the context takes over the curve.
    if (!shape.IsValid() || !DPKAreUsable(frame)) return 0;
    auto curve = std::make_unique<DPKExtCurve>(*context, DPKObjectData{DPK_CURVE, frame, {}, {}});
    curve->SetShape(std::make_unique<DPKAnalyticCurve>(shape));
    return context->AddHandle(std::move(curve));
}

int32_t Modify(DPKContext context, DPKHandle handle, DPKAnalyticCurve shape, const double location[2],
               const double direction[2]) {
    // The cast below isn't checked at run time, so this test is what makes it valid.
    if (context->GetObjectKind(handle) != DPK_CURVE) return DPK_INVALID_HANDLE;
    const double frame[] = {location[0], location[1], direction[0], direction[1]};
    if (!shape.IsValid() || !DPKAreUsable(frame)) return DPK_REFUSED;
    static_cast<DPKExtCurve*>(context->GetObject(handle))->SetShape(std::make_unique<DPKAnalyticCurve>(shape));
    // The order is that of the parameter numbers: location x and y are 0 and 1, direction x and y
    // are 2 and 3.
    for (uint32_t i = 0; i < 4; ++i)
        if (const int refused = context->ModifyParam(handle, i, frame[i])) return refused;
    return context->ObjectModified(handle);
}

} // namespace

DPKHandle DPKCreateCurveParabola(DPKContext context, double focalLength, const double location[2],
                                 const double direction[2], double first, double last) {
    // The arrays are read in Create and the journal is reached through the context, so null has to
    // stop here, unrecorded.
    if (!context || !location || !direction) return 0;
    const DPKHandle created =
        Create(context, DPKAnalyticCurve::Parabola(focalLength, first, last), location, direction);
    return context->Journal().Create(created, "DPKCreateCurveParabola", focalLength, Frame{location, direction}, first,
                                     last);
}

DPKHandle DPKCreateCurveHyperbola(DPKContext context, double focalDistance, double eccentricity,
                                  const double location[2], const double direction[2], double first, double last) {
    if (!context || !location || !direction) return 0;
    // The two numbers fix both radii: a focal distance of 5 and an eccentricity of 1.25 give a = 5
    // / 1.25 = 4 and b = 3.
    const DPKHandle created =
        Create(context, DPKAnalyticCurve::Hyperbola(focalDistance, eccentricity, first, last), location, direction);
    return context->Journal().Create(created, "DPKCreateCurveHyperbola", focalDistance, eccentricity,
                                     Frame{location, direction}, first, last);
}

int32_t DPKModifyCurveParabola(DPKContext context, DPKHandle curve, double focalLength, const double location[2],
                               const double direction[2], double first, double last) {
    if (!context || !location || !direction) return DPK_REFUSED;
    context->Journal().Call("DPKModifyCurveParabola", Object{curve}, focalLength, Frame{location, direction}, first,
                            last);
    return Modify(context, curve, DPKAnalyticCurve::Parabola(focalLength, first, last), location, direction);
}

int32_t DPKModifyCurveHyperbola(DPKContext context, DPKHandle curve, double focalDistance, double eccentricity,
                                const double location[2], const double direction[2], double first, double last) {
    if (!context || !location || !direction) return DPK_REFUSED;
    context->Journal().Call("DPKModifyCurveHyperbola", Object{curve}, focalDistance, eccentricity,
                            Frame{location, direction}, first, last);
    return Modify(context, curve, DPKAnalyticCurve::Hyperbola(focalDistance, eccentricity, first, last), location,
                  direction);
}
