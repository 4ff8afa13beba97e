#pragma once

class DPKIntGenericConstraint;
class DPKIntIncidencePointPoint;

// An external constraint as the core sees it: the user of shared distances and directions, which notes the internal
// constraints that realise it.
class DPKConstraintModel {
public:
    virtual void AddIntConstraint(DPKIntGenericConstraint* constraint) = 0;
    virtual void RemoveIntConstraint(DPKIntGenericConstraint* constraint) = 0;
    virtual void AddIncidence(DPKIntIncidencePointPoint* incidence) = 0;
    virtual void RemoveIncidence(DPKIntIncidencePointPoint* incidence) = 0;
    // Brings the internal model after the external geometry and the constraint's own value.
    virtual int InitFromGeometry() = 0;

protected:
    ~DPKConstraintModel() = default;
};
