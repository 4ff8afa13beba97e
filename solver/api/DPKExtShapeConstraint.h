#pragma once

#include "solver/api/DPKExtConstraint.h"
#include "solver/api/DPKShapeContact.h"

// A constraint that touches ellipses or curves. For each of them, in the order of the references, it has a real
// parameter, the place of contact, and an integer, its mode (DPKShapeContact).
class DPKExtShapeConstraint : public DPKExtCompoundConstraint {
public:
    DPKExtShapeConstraint(DPKExtContext& context, const DPKObjectData& data);

    int Translate() final;
    bool UpdateFromSolution(double linearTolerance, double angularTolerance) override;
    int InitFromGeometry() final;
    // What the application can't tell counts as satisfied.
    bool IsSatisfied(double linearTolerance, double angularTolerance) final;

    int GetParamCount() const override { return static_cast<int>(contacts_.size()); }
    double GetParam(int index) const override;
    int SetParam(int index, double value) override;
    int GetIntCount() const override { return GetParamCount(); }
    int32_t GetInt(int index) const override;
    int SetInt(int index, int32_t value) override;
    bool KeepsSide() const override; // where it touches

protected:
    // Builds what ties the contacts to the rest. False when an argument is missing or doesn't fit.
    virtual bool build() = 0;
    void ForgetParts() override;

    // Puts every variable and auxiliary object where the drawing suggests it; where the stored parameters say when the
    // objects touch there already.
    virtual void findContact(bool isInPlace) = 0;
    // Gives all that follows from the places of contact its values.
    int followContact();
    virtual bool holds(double linearTolerance, double angularTolerance) const = 0;

    DPKShapeContact& contact(int index) const { return *contacts_[index]; }
    // Whether the constraint holds as it is stored.
    bool isInPlace() const;
    // The contact's unknowns are those of this point, and with a derivative, those of a line that touches the shape
    // there; or, across, of a line at right angles to it. The line goes on pointing the way it does in the drawing, so
    // that the shape stays on its side of the line.
    void tie(DPKShapeContact& contact, DPKIntPoint* point);
    // The contact is the place of the shape that is nearest to a point.
    void tieBeside(DPKShapeContact& contact, DPKIntPoint* point);
    void tieLine(DPKShapeContact& contact, DPKIntLine* line, bool across);

    // As the application sees it: the place, and the unit direction of the shape there.
    struct Touch {
        Geo2DPoint point;
        double dx, dy;
    };
    Touch touchOf(const DPKShapeContact& contact) const;

private:
    // A line's direction (c, s) in the shape's frame is that of the derivative (x', y'), or the opposite one: with the
    // speed v, c*v = x' and s*v = y', or both with the other sign. Across, (-y', x') takes the place of (x', y').
    struct Sense {
        const DPKShapeContact* contact;
        bool isAcross;
        DPKIntVariable *cosine, *sine, *speed; // the speed is never negative
        DPKIntEngConstraint* equations[2];
    };
    void takeSense(const Sense& sense);

    std::vector<std::unique_ptr<DPKShapeContact>> contacts_;
    std::vector<DPKIntConstraint*> ties_; // their values are unknowns that follow the drawing
    std::vector<Sense> senses_;
};
