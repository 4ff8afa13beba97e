/*
 * Keeps a point on a shape by building the shape's contact model, tying the contact to the point,
 * and judging the gap between the two.
 */
#include "solver/api/DPKExtIncidencePointShape.h"

#include "solver/api/contact_search.h"

#include <cmath>

bool DPKExtIncidencePointShape::build() {
    const DPKExtGeoObject* point = ArgumentOfKind(DPK_POINT);
    if (!point || GetParamCount() != 1) return false;
    DPKShapeContact::Model model = contact(0).Build(false);
    for (auto& variable : model.variables) Own(std::move(variable));
    for (auto& equation : model.equations) Own(std::move(equation));
    tie(contact(0), point->GetIntPoint());
    return true;
}

void DPKExtIncidencePointShape::findContact(bool isInPlace) {
    DPKContactPartner partner;
    partner.centre = ArgumentOfKind(DPK_POINT)->GetIntPoint()->Representative()->Place();
    // In place, the contact keeps its parameter; otherwise it is searched for from where the
    // point, or the one it was merged into, now stands.
    contact(0).MoveTo(isInPlace ? contact(0).Parameter() : DPKFindContact(contact(0), partner).first);
}

bool DPKExtIncidencePointShape::holds(double linearTolerance, double) const {
    const DPKExtGeoObject& point = *ArgumentOfKind(DPK_POINT);
    const Touch touch = touchOf(contact(0));
    return std::hypot(touch.point.x - point.GetParam(0), touch.point.y - point.GetParam(1)) <= linearTolerance;
}
