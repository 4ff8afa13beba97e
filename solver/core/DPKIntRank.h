// Finds which of some internal constraints and equations follow from others, as DPKGCRank does, where everything lies
// now. What is fixed has no freedom, and a rigid set has those of a body.
#pragma once

#include "solver/core/DPKCluster.h"
#include "solver/core/DPKGCRank.h"

#include <unordered_map>

class DPKIntLinesAngle;
class DPKIntPointsDistance;

class DPKIntRank {
public:
    // Of the objects that they speak of, only some may be free.
    using IsFree = std::function<bool(const DPKIntObject& object)>;
    DPKIntRank(const DPKIntModel& model, std::span<DPKIntGenericConstraint* const> constraints, const IsFree& isFree);
    // Where something still misses, what is parallel by its angles doesn't look so. So the lines are taken to have the
    // directions that the known angles give them.
    void TurnLinesByAngles();

    // A condition that a constraint brings. Most bring one; an angle whose sine and cosine are unknown brings two, and
    // so do points that have to be in one place.
    struct Condition {
        const DPKIntGenericConstraint* constraint;
        int part;
    };
    struct Term {
        Condition condition;
        double factor;
    };
    // As many independent sums of conditions as there are that say nothing, each with its largest factor 1.
    std::vector<std::vector<Term>> FindSums();

private:
    enum class Kind : char { Point, Line, Value, Body };
    struct Object {
        Kind kind;
        Geo2DPoint pivot; // about which a line or body turns: near what it has to do with
        double turned = 0;
    };
    // Where a point or line lies, and what moves it.
    struct Place {
        int object; // -1 for the frame
        Kind kind;
        Geo2DPoint point; // of a line, some point on it
        Geo2DDirection normal;
        Geo2DPoint pivot;
    };
    using Slopes = DPKGCRank::Slopes;
    class Row;

    const DPKCluster* bodyOf(const DPKIntGeoObject& object) const;
    int numberOf(const DPKIntObject& object) const;
    void enter(const DPKIntGenericConstraint& constraint, const IsFree& isFree);
    bool areInOnePlace(const DPKIntPointsDistance& distance) const;
    bool asksForOnePlace(const DPKIntPointsDistance& distance) const;
    void enter(const DPKIntObject& object, Kind kind, const Geo2DPoint& pivot);
    void enter(const DPKIntGeoObject& object, const Geo2DPoint& near, const IsFree& isFree);
    bool enterUnknowns(const DPKIntGenericConstraint& constraint, const IsFree& isFree);
    Place placeOf(const DPKIntGeoObject& object, const std::vector<double>* ways) const;
    double valueOf(const DPKIntVariable& variable, const std::vector<double>* ways) const;
    void evaluate(const Condition& condition, const std::vector<double>* ways, std::vector<Slopes>& slopes) const;
    void evaluate(const DPKIntEngConstraint& equation, const std::vector<double>* ways, Row& row) const;
    void evaluate(const DPKIntPointsDistance& distance, int part, const std::vector<double>* ways, Row& row) const;
    void evaluate(const DPKIntLinesAngle& angle, int part, const std::vector<double>* ways, Row& row) const;

    const DPKIntModel& model_;
    DPKGCRank rank_;
    std::unordered_map<const DPKIntObject*, int> numbers_;
    std::vector<Object> objects_;
    std::vector<Condition> conditions_;
};
