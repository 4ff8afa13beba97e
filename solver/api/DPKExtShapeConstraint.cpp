/*
 * Ties the places of contact on ellipses and curves to the points and lines of the internal model.
 * Translate lets the derived class build the parts, registers them, activates the parameters of
 * held contacts and then sets starting values. Those come in a fixed order: findContact places the
 * contacts, and followContact derives the values of the ties and the signs of the direction
 * equations from them. After a solve, the contacts take their parameters back from their unknowns.
 */
#include "solver/api/DPKExtShapeConstraint.h"

#include "solver/core/DPKIntLinesAngle.h"
#include "solver/core/DPKIntPointLineDistance.h"

#include <algorithm>
#include <cmath>

namespace {

std::unique_ptr<DPKIntVariable> MakeDerived(DPKExtContext& context) {
    auto variable = std::make_unique<DPKIntVariable>(&context, 0.0, false);
    variable->SetDerived();
    return variable;
}

} // namespace

DPKExtShapeConstraint::DPKExtShapeConstraint(DPKExtContext& context, const DPKObjectData& data)
    : DPKExtCompoundConstraint(context, data) {
    for (int i = 0; i < GetRefCount(); ++i) {
        DPKExtGeoObject* object = Argument(i);
        if (!object || (object->GetKind() != DPK_ELLIPSE && object->GetKind() != DPK_CURVE)) continue;
        const std::size_t place = contacts_.size();
        // The contact has to be in the list before SetInt below, which checks the index against
        // the size of the list.
        contacts_.push_back(DPKShapeContact::Create(context, static_cast<DPKExtFrameShape&>(*object)));
        if (place < data.reals.size()) contacts_.back()->StoreParameter(data.reals[place]);
        // Nothing is translated yet, so this merely stores the mode; a value out of range is
        // refused and leaves the mode the contact was created with.
        if (place < data.integers.size()) SetInt(static_cast<int>(place), data.integers[place]);
    }
}

int DPKExtShapeConstraint::Translate() {
    if (!build()) return DPKFailed;
    if (const int refused = RegisterOwned()) return refused;
    for (const auto& contact : contacts_)
        if (contact->GetMode() == DPKShapeContact::Held)
            for (DPKIntVariable* variable : contact->ParameterVariables()) context_.ActivateIntVariable(variable);
    return InitFromGeometry();
}

int DPKExtShapeConstraint::InitFromGeometry() {
    // Whether the stored place will do is settled before findContact moves anything.
    findContact(isInPlace());
    return followContact();
}

int DPKExtShapeConstraint::followContact() {
    // The ties go first, because takeSense reads the cosine and sine that the angle between the
    // lines gets here.
    for (DPKIntConstraint* tie : ties_) tie->TakeDrawnValue();
    for (const Sense& sense : senses_) takeSense(sense);
    for (const auto& contact : contacts_)
        if (contact->IsFree()) contact->TakeSolution(0);
    return context_.TakeRequestFailure() ? DPKFailed : DPKDone;
}

// Where shapes run close together, a search might find another place that does as well.
bool DPKExtShapeConstraint::isInPlace() const {
    const auto hasPlace = [](const auto& contact) {
        const DPKShapeContact::Range range = contact->GetRange();
        return range.isClosed || (contact->Parameter() >= range.first && contact->Parameter() <= range.last);
    };
    // The range is checked before holds, so that an open curve isn't evaluated beyond its ends for
    // this. With a segment among the arguments, the contact is looked for anew each time.
    return ArgumentOfKind(DPK_SEGMENT) == nullptr && std::all_of(contacts_.begin(), contacts_.end(), hasPlace) &&
           holds(context_.LinearTolerance(), context_.AngularTolerance());
}

bool DPKExtShapeConstraint::UpdateFromSolution(double linearTolerance, double angularTolerance) {
    bool changed = false;
    // The results are joined without short-circuit, since each contact has to store its own
    // solution even after another one has changed.
    for (const auto& contact : contacts_)
        changed |= contact->TakeSolution(contact->IsAngle() ? angularTolerance : linearTolerance);
    return changed;
}

bool DPKExtShapeConstraint::IsSatisfied(double linearTolerance, double angularTolerance) {
    // The failure is asked for after holds has run, as it is the evaluation in there that may
    // raise it.
    const bool isSatisfied = holds(linearTolerance, angularTolerance);
    return context_.TakeRequestFailure() || isSatisfied;
}

// --- parameters and modes --------------------------------------------------------------------------------------------

double DPKExtShapeConstraint::GetParam(int index) const {
    return index >= 0 && index < GetParamCount() ? contacts_[index]->Parameter() : DPKNoValue;
}

int DPKExtShapeConstraint::SetParam(int index, double value) {
    if (index < 0 || index >= GetParamCount()) return DPK_INVALID_INDEX;
    DPKShapeContact& contact = *contacts_[index];
    if (IsTranslated() && contact.HasUnknowns()) {
        // The unknowns move first; if that fails, the value is refused before it is stored below.
        contact.MoveTo(value);
        if (context_.TakeRequestFailure()) return DPK_REFUSED;
    }
    contact.StoreParameter(value);
    return DPK_OK;
}

int32_t DPKExtShapeConstraint::GetInt(int index) const {
    return index >= 0 && index < GetIntCount() ? contacts_[index]->GetMode() : -1;
}

int DPKExtShapeConstraint::SetInt(int index, int32_t value) {
    if (index < 0 || index >= GetIntCount() || value < DPKShapeContact::Automatic || value > DPKShapeContact::Held)
        return DPK_REFUSED;
    DPKShapeContact& contact = *contacts_[index];
    const bool wasHeld = contact.GetMode() == DPKShapeContact::Held;
    contact.StoreMode(static_cast<DPKShapeContact::Mode>(value));
    if (!IsTranslated()) return DPK_OK;
    const bool isHeld = contact.GetMode() == DPKShapeContact::Held;
    // Activation follows the change between held and not held, so setting the same mode twice
    // doesn't activate the variables twice.
    if (isHeld != wasHeld)
        for (DPKIntVariable* variable : contact.ParameterVariables())
            isHeld ? context_.ActivateIntVariable(variable) : context_.DeactivateIntVariable(variable);
    return contact.IsFree() ? DPK_OK : SetParam(index, contact.Parameter());
}

bool DPKExtShapeConstraint::KeepsSide() const {
    return std::any_of(contacts_.begin(), contacts_.end(), [](const auto& contact) { return contact->IsFree(); });
}

// --- the internal model ----------------------------------------------------------------------------------------------

void DPKExtShapeConstraint::ForgetParts() {
    // Both lists hold plain pointers to parts that were handed to Own, so they are emptied before
    // the base class forgets its parts.
    ties_.clear();
    senses_.clear();
    for (const auto& contact : contacts_) contact->ForgetUnknowns();
    DPKExtCompoundConstraint::ForgetParts();
}

void DPKExtShapeConstraint::tie(DPKShapeContact& contact, DPKIntPoint* point) {
    const DPKExtFrameShape& shape = contact.Shape();
    // The distances to the second axis and to the first one are the point's x and y in the shape's
    // frame, so these two make the point coincide with the contact.
    ties_.push_back(Own(std::make_unique<DPKIntPointLineDistance>(point, shape.GetSecondAxis(), contact.X())));
    ties_.push_back(Own(std::make_unique<DPKIntPointLineDistance>(point, shape.GetIntLine(), contact.Y())));
}

// What lies between them is at right angles to the shape.
void DPKExtShapeConstraint::tieBeside(DPKShapeContact& contact, DPKIntPoint* point) {
    const DPKExtFrameShape& shape = contact.Shape();
    DPKIntVariable* x = Own(MakeDerived(context_));
    DPKIntVariable* y = Own(MakeDerived(context_));
    ties_.push_back(Own(std::make_unique<DPKIntPointLineDistance>(point, shape.GetSecondAxis(), x)));
    ties_.push_back(Own(std::make_unique<DPKIntPointLineDistance>(point, shape.GetIntLine(), y)));
    // With the contact (X, Y) and its derivative (X', Y'), the form reads (x - X) * X' + (y - Y) *
    // Y' = 0. A point at (5, 0) beside a contact at (2, 0) with derivative (0, 3) gives 3 * 0 + 0
    // * 3 = 0.
    static const DPKEquationForm form = DPKSumForm({{1, 0, 4}, {-1, 1, 4}, {1, 2, 5}, {-1, 3, 5}});
    Own(std::make_unique<DPKIntEngConstraint>(
        &context_, std::vector{x, contact.X(), y, contact.Y(), contact.Dx(), contact.Dy()}, form));
}

void DPKExtShapeConstraint::tieLine(DPKShapeContact& contact, DPKIntLine* line, bool across) {
    const auto own = [&] { return Own(MakeDerived(context_)); };
    Sense sense{&contact, across, own(), own(), own(), {}};
    // With a negative speed the same equations would hold for the opposite direction, and the line
    // could turn round during a solve.
    sense.speed->SetNonNegative(true);
    ties_.push_back(
        Own(std::make_unique<DPKIntLinesAngle>(contact.Shape().GetIntLine(), line, sense.cosine, sense.sine)));
    // Index 3 is the one given number after the three variables: part * speed - derivative * given
    // = 0. takeSense sets it to 1 or -1.
    static const DPKEquationForm form = DPKSumForm({{1, 0, 1}, {-1, 2, 3}});
    const auto equate = [&](DPKIntVariable* part, DPKIntVariable* derivative) {
        return Own(
            std::make_unique<DPKIntEngConstraint>(&context_, std::vector{part, sense.speed, derivative}, form, 1));
    };
    sense.equations[0] = equate(sense.cosine, across ? contact.Dy() : contact.Dx());
    sense.equations[1] = equate(sense.sine, across ? contact.Dx() : contact.Dy());
    senses_.push_back(sense);
}

void DPKExtShapeConstraint::takeSense(const Sense& sense) {
    const double dx = sense.contact->Dx()->Value(), dy = sense.contact->Dy()->Value();
    const double c = sense.cosine->Value(), s = sense.sine->Value();
    // This is the sign of the product of the line's direction with the derivative, or with the
    // derivative turned a quarter when across. For direction (0, -1) and derivative (0, 2) it is
    // -1, and -1 * 2 = -1 * 2 holds with speed 2.
    const double side = (sense.isAcross ? s * dx - c * dy : c * dx + s * dy) < 0 ? -1 : 1;
    sense.equations[0]->Give(sense.isAcross ? -side : side);
    sense.equations[1]->Give(side);
    sense.speed->SetValue(std::hypot(dx, dy));
    sense.speed->NotifyChanged();
}

DPKExtShapeConstraint::Touch DPKExtShapeConstraint::touchOf(const DPKShapeContact& contact) const {
    const DPKShapeContact::Point local = contact.EvaluateExternal(contact.Parameter());
    const DPKExtFrameShape& shape = contact.Shape();
    double ux, uy;
    shape.GetDirection(ux, uy);
    const double speed = std::hypot(local.dx, local.dy), scale = speed > 0 ? 1 / speed : 0;
    // Local coordinates are turned by the shape's direction and shifted to its place. With the
    // shape at (10, 0) pointing along (0, 1), local (2, 0) with derivative (0, 3) becomes the
    // point (10, 2) with direction (-1, 0). A zero derivative gives the direction (0, 0).
    return {{shape.GetParam(0) + local.x * ux - local.y * uy, shape.GetParam(1) + local.x * uy + local.y * ux},
            (local.dx * ux - local.dy * uy) * scale,
            (local.dx * uy + local.dy * ux) * scale};
}
