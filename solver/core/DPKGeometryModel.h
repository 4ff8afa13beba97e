#pragma once

class DPKConstraintModel;
class DPKIntGeoObject;
struct Geo2DMotion;

// External geometry as the core sees it, when a curve depends on other geometry.
class DPKGeometryModel {
public:
    virtual int GetIntObjectCount() const = 0;
    // With resolve, a point merged with others answers the one that stands for all of them.
    virtual DPKIntGeoObject* GetIntObject(int index, bool resolve) const = 0;
    // Takes the solved values back; true when a parameter changed by more than its threshold.
    virtual bool UpdateFromSolution(double linearTolerance, double angularTolerance) = 0;
    // Where the object's own frame lies in the model, asked anew of the application.
    virtual void GetMotion(Geo2DMotion& motion) = 0;
    // The next write-back reports the object as changed.
    virtual void SetMoved() = 0;
    virtual int GetConstraintCount() const = 0;
    virtual DPKConstraintModel& GetConstraintModel(int index) const = 0;

protected:
    ~DPKGeometryModel() = default;
};
