/*
 * Turns constraints and equations into rows of slopes, from which DPKGCRank finds the sums that
 * say nothing. The constructor enters the conditions and numbers the free objects they speak of; a
 * rigid set is one object for all it holds. TurnLinesByAngles may then correct the directions of
 * lines and bodies, and has to run before FindSums, which evaluates with them. The slopes are
 * taken where things lie now, and again at displaced places when the rank asks for it. Objects
 * share their numbers with the rank, and rows share theirs with the conditions.
 */
#include "solver/core/DPKIntRank.h"

#include "solver/core/DPKIntLinesAngle.h"
#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPointLineDistance.h"
#include "solver/core/DPKIntPointsDistance.h"

#include <algorithm>

namespace {

// The number of what was never entered: the frame, what isFree refuses, and known values. Such
// things get no slopes.
constexpr int Fixed = -1;

// Whether the value is an unknown itself instead of a given one.
bool isMeasured(const DPKIntGenericConstraint& constraint) {
    return constraint.VariableCount() && !constraint.Variable(0)->DefaultActive();
}

// The way a point at p moves when it turns about the origin: (1, 0) goes towards (0, 1).
Geo2DPoint leftOf(const Geo2DPoint& p) { return {-p.y, p.x}; }
Geo2DPoint directionOf(const Geo2DDirection& normal) { return {-normal.sin, normal.cos}; }
double product(const Geo2DPoint& a, const Geo2DPoint& b) { return a.x * b.x + a.y * b.y; }
// The distance counts along the normal, so going back by it along the normal ends on the line.
Geo2DPoint footOn(const Geo2DLine& line, const Geo2DPoint& point) {
    const double off = Geo2DPointLineDistance(&point, &line);
    return {point.x - off * line.cos, point.y - off * line.sin};
}

} // namespace

// --- slopes ----------------------------------------------------------------------------------------------------------

// Collects the slopes of a condition, each object once.
class DPKIntRank::Row {
public:
    // The vector belongs to the caller and is emptied here, so one can serve for many conditions.
    explicit Row(std::vector<Slopes>& slopes) : slopes_(slopes) { slopes_.clear(); }

    // How the condition changes with a value,
    void AddValue(int object, double slope) {
        // Slopes of the same object add up. For two points of one body the shifts of a distance
        // cancel this way, as they should.
        if (object != Fixed) along(object)[0] += slope;
    }
    // with the place of a point, of a line too if it's in a body,
    void AddShift(const Place& place, const Geo2DPoint& slope) {
        if (place.object == Fixed) return;
        double* freedoms = along(place.object);
        freedoms[0] += slope.x;
        freedoms[1] += slope.y;
        // A turn moves the point at right angles to its arm, by the length of the arm. With the
        // point 2 to the right of the pivot and a slope of (0, 1), leftOf gives (0, 2) and the
        // turn a slope of 2.
        if (place.kind == Kind::Body) freedoms[2] += product(slope, leftOf(place.point - place.pivot));
    }
    // with the offset of a line
    void AddOffset(const Place& line, double slope) {
        if (line.object == Fixed) return;
        double* freedoms = along(line.object);
        // A line by itself has its turn as freedom 0 and its offset as freedom 1. A body has two
        // shifts and then its turn, and the offset of its line changes by the part of the shift
        // along the normal.
        if (line.kind == Kind::Line) return void(freedoms[1] += slope);
        freedoms[0] += slope * line.normal.cos;
        freedoms[1] += slope * line.normal.sin;
    }
    // and with its turn about the pivot.
    void AddTurn(const Place& line, double slope) {
        if (line.object != Fixed) along(line.object)[line.kind == Kind::Line ? 0 : 2] += slope;
    }

private:
    // The pointer holds only until the next new object, which may move the vector, so it has to be
    // used at once.
    double* along(int object) {
        for (Slopes& slopes : slopes_)
            if (slopes.object == object) return slopes.along;
        slopes_.push_back({object});
        return slopes_.back().along;
    }

    std::vector<Slopes>& slopes_;
};

void DPKIntRank::evaluate(const Condition& condition, const std::vector<double>* ways,
                          std::vector<Slopes>& slopes) const {
    // Kinds without a case of their own go on below as the distance of a point from a line, with
    // the point as object 0 and the line as object 1.
    Row row(slopes);
    switch (condition.constraint->GetKind()) {
    case DPKIntKindEquation:
        return evaluate(static_cast<const DPKIntEngConstraint&>(*condition.constraint), ways, row);
    case DPKIntKindPointsDistance:
        return evaluate(static_cast<const DPKIntPointsDistance&>(*condition.constraint), condition.part, ways, row);
    case DPKIntKindLinesAngle:
        return evaluate(static_cast<const DPKIntLinesAngle&>(*condition.constraint), condition.part, ways, row);
    default:
        break;
    }
    const auto& distance = static_cast<const DPKIntPointLineDistance&>(*condition.constraint);
    const Place point = placeOf(*distance.GeoObject(0), ways), line = placeOf(*distance.GeoObject(1), ways);
    row.AddShift(point, {line.normal.cos, line.normal.sin});
    row.AddOffset(line, -1);
    // Turning the line turns its normal into directionOf(normal), so the distance changes by the
    // point's place along that direction. With the normal (0, 1) and the point 2 to the right of
    // the pivot the slope is -2: the line rises towards the point.
    row.AddTurn(line, product(directionOf(line.normal), point.point - line.pivot));
    for (int i = 0; i < distance.VariableCount(); ++i) row.AddValue(numberOf(*distance.Variable(i)), -1);
}

void DPKIntRank::evaluate(const DPKIntEngConstraint& equation, const std::vector<double>* ways, Row& row) const {
    static thread_local std::vector<double> values; // called for every equation again and again
    // Gives the vector its size; the loop then puts in the values as displaced by ways.
    equation.ReadValues(values);
    for (int i = 0; i < equation.VariableCount(); ++i) values[i] = valueOf(*equation.Variable(i), ways);
    for (int i = 0; i < equation.VariableCount(); ++i)
        row.AddValue(numberOf(*equation.Variable(i)), equation.Form().Derivative(i, values.data()));
}

void DPKIntRank::evaluate(const DPKIntPointsDistance& distance, int part, const std::vector<double>* ways,
                          Row& row) const {
    const Place a = placeOf(*distance.GeoObject(0), ways), b = placeOf(*distance.GeoObject(1), ways);
    const Geo2DPoint apart = b.point - a.point;
    if (const DPKIntLine* tangent = distance.FootLine()) { // as it is solved
        const Place line = placeOf(*tangent, ways);
        const Geo2DPoint along = directionOf(line.normal);
        // The condition is that b - a has no part along the line. The variable of the distance has
        // no share in it, so it gets no slope.
        row.AddShift(a, {-along.x, -along.y});
        row.AddShift(b, along);
        // A turn takes the direction of the line into the opposite of its normal, hence the minus.
        row.AddTurn(line, -(apart.x * line.normal.cos + apart.y * line.normal.sin));
        return;
    }
    const DPKIntVariable& value = *distance.Variable(0);
    const double length = std::hypot(apart.x, apart.y);
    // Points that nearly coincide give no usable direction, and dividing by their length would
    // fail, so the x axis stands in.
    Geo2DPoint along = length > 1e-9 ? Geo2DPoint{apart.x / length, apart.y / length} : Geo2DPoint{1, 0};
    // Part 0 asks for equal x, part 1 for equal y.
    if (asksForOnePlace(distance)) along = part == 0 ? Geo2DPoint{1, 0} : Geo2DPoint{0, 1};
    row.AddShift(a, {-along.x, -along.y});
    row.AddShift(b, along);
    // The length is compared with the absolute value. For a value of -5 that falls as the value
    // grows, so the slope changes its sign.
    row.AddValue(numberOf(value), valueOf(value, ways) < 0 ? 1 : -1);
}

void DPKIntRank::evaluate(const DPKIntLinesAngle& angle, int part, const std::vector<double>* ways, Row& row) const {
    const Place a = placeOf(*angle.GeoObject(0), ways), b = placeOf(*angle.GeoObject(1), ways);
    // A known angle is compared as it is: it grows as b turns and falls as a turns.
    double slope = 1;
    if (angle.VariableCount() && !angle.Variable(0)->DefaultActive()) { // its sine, then its cosine
        const double cosine = a.normal.cos * b.normal.cos + a.normal.sin * b.normal.sin;
        const double sine = a.normal.cos * b.normal.sin - a.normal.sin * b.normal.cos;
        // Part 0 is the sine, which changes by the cosine, and part 1 the cosine, which changes by
        // minus the sine. At a right angle the slopes are 0 and -1, so one part still sees the
        // turn when the other doesn't.
        slope = part == 0 ? cosine : -sine;
        row.AddValue(numberOf(*angle.Variable(part)), -1);
    }
    row.AddTurn(a, -slope);
    row.AddTurn(b, slope);
}

// --- where things are ------------------------------------------------------------------------------------------------

// Of the rigid sets that hold an object the frame counts, else the first: it is tied to the others by constraints.
const DPKCluster* DPKIntRank::bodyOf(const DPKIntGeoObject& object) const {
    if (!object.StateFlags()) return nullptr;
    const DPKCluster* first = nullptr;
    for (int i = 0; i < object.ClusterCount(); ++i) {
        const DPKCluster* cluster = object.Cluster(i);
        if (cluster->State() != DPKClusterRigidSet) continue;
        if (cluster == model_.GetFrameCluster()) return cluster;
        if (!first) first = cluster;
    }
    return first;
}

int DPKIntRank::numberOf(const DPKIntObject& object) const {
    const auto known = numbers_.find(&object);
    return known == numbers_.end() ? Fixed : known->second;
}

// Without ways this is the present place, with any turn from TurnLinesByAngles. With ways each
// freedom of the object is moved by its entry: first the turn about the pivot, then the shift.
// This has to agree with the freedoms that Row fills in.
DPKIntRank::Place DPKIntRank::placeOf(const DPKIntGeoObject& object, const std::vector<double>* ways) const {
    const DPKCluster* body = bodyOf(object);
    // An object in a rigid set goes by the number of the set, so it shares pivot and freedoms with
    // everything else in it.
    const int number = numberOf(body ? static_cast<const DPKIntObject&>(*body) : object);
    const bool isLine = object.GetKind() == DPKIntKindLine;
    // For something fixed the kind is only a filler: Row looks at the number first and leaves
    // before it reads the kind.
    Place place{number, number == Fixed ? Kind::Body : objects_[number].kind, {}, {}, {}};
    if (number != Fixed) place.pivot = objects_[number].pivot;
    if (isLine) {
        place.normal = object.Values().line;
        place.point = footOn(object.Values().line, place.pivot);
    } else {
        place.point = object.Values().point;
    }
    if (number == Fixed) return place;

    const double* way = ways ? &(*ways)[rank_.FirstFreedom(number)] : nullptr;
    double turn = objects_[number].turned;
    if (way && place.kind == Kind::Line) turn += way[0];
    if (way && place.kind == Kind::Body) turn += way[2];
    if (turn != 0) {
        // Going from the pivot to the pivot, the motion is a pure turn about it.
        const Geo2DMotion motion = Geo2DMotionThrough(Geo2DDirectionOf(turn), place.pivot, place.pivot);
        Geo2DApplyToPoint(&place.point, &motion);
        place.normal = {place.normal.cos * motion.cos - place.normal.sin * motion.sin,
                        place.normal.sin * motion.cos + place.normal.cos * motion.sin};
    }
    if (!way) return place;
    // A line moves along its normal as already turned.
    const Geo2DPoint shift = place.kind == Kind::Line ? Geo2DPoint{way[1] * place.normal.cos, way[1] * place.normal.sin}
                                                      : Geo2DPoint{way[0], way[1]};
    place.point = {place.point.x + shift.x, place.point.y + shift.y};
    // The pivot of a body goes along with its shift. That of a line stays, since its offset is
    // measured from there.
    if (place.kind == Kind::Body) place.pivot = {place.pivot.x + shift.x, place.pivot.y + shift.y};
    return place;
}

// A value has a single freedom, which is added to what it is now; a fixed one stays as it is.
double DPKIntRank::valueOf(const DPKIntVariable& variable, const std::vector<double>* ways) const {
    const int number = numberOf(variable);
    return variable.Value() + (ways && number != Fixed ? (*ways)[rank_.FirstFreedom(number)] : 0);
}

// --- reading the model -----------------------------------------------------------------------------------------------

DPKIntRank::DPKIntRank(const DPKIntModel& model, std::span<DPKIntGenericConstraint* const> constraints,
                       const IsFree& isFree)
    : model_(model) {
    numbers_.reserve(constraints.size());
    for (const DPKIntGenericConstraint* constraint : constraints) enter(*constraint, isFree);
}

// What a rigid set holds by itself says nothing, unless it measures a value.
void DPKIntRank::enter(const DPKIntGenericConstraint& constraint, const IsFree& isFree) {
    // Before anything can return, because this also numbers the unknowns. A flagged constraint is
    // kept only when it has some.
    const bool hasUnknowns = enterUnknowns(constraint, isFree);
    if (constraint.StateFlags() && !hasUnknowns) return;
    const DPKIntPointsDistance* distance = constraint.GetKind() == DPKIntKindPointsDistance
                                               ? static_cast<const DPKIntPointsDistance*>(&constraint)
                                               : nullptr;
    const bool isOnePlace = distance && asksForOnePlace(*distance);
    // What is measured between points in one place grows whichever way they part: that has no slope.
    if (distance && !isOnePlace && !distance->FootLine() && isMeasured(*distance) && areInOnePlace(*distance)) return;
    // Entered even if all its objects turn out to be fixed; its row then has no slopes.
    conditions_.push_back({&constraint, 0});
    if (constraint.GetKind() == DPKIntKindEquation) return;
    const auto& relation = static_cast<const DPKIntConstraint&>(constraint);
    const DPKIntGeoObject &a = *relation.GeoObject(0), &b = *relation.GeoObject(1);
    const auto placeOf = [](const DPKIntGeoObject& object) {
        return object.GetKind() == DPKIntKindPoint ? object.Values().point
                                                   : static_cast<const DPKIntLine&>(object).DrawnAt();
    };
    enter(a, placeOf(a), isFree);
    // Next to a point, the second object gets its pivot near that point, which keeps the arm
    // short. Otherwise it goes by where it is drawn itself.
    enter(b, placeOf(a.GetKind() == DPKIntKindPoint ? a : b), isFree);
    // The second part of what evaluate tells apart: the cosine of an unknown angle, or the y of
    // points in one place.
    if ((constraint.GetKind() == DPKIntKindLinesAngle && isMeasured(constraint)) || isOnePlace)
        conditions_.push_back({&constraint, 1});
}

bool DPKIntRank::areInOnePlace(const DPKIntPointsDistance& distance) const {
    return Geo2DPointsDistance(&distance.Point(0)->Place(), &distance.Point(1)->Place()) <= model_.LinearTolerance();
}

// A distance of 0 is two conditions, whether it is known or an equation gives it.
bool DPKIntRank::asksForOnePlace(const DPKIntPointsDistance& distance) const {
    const DPKIntVariable& value = *distance.Variable(0);
    if (value.DefaultActive()) return value.Value() == 0;
    // An equation with this variable alone settles the value. One with other variables may leave
    // it room to change, so it doesn't count.
    return areInOnePlace(distance) && std::any_of(value.EngConstraints().begin(), value.EngConstraints().end(),
                                                  [](const auto* equation) { return equation->VariableCount() == 1; });
}

void DPKIntRank::enter(const DPKIntObject& object, Kind kind, const Geo2DPoint& pivot) {
    // The first constraint that speaks of an object decides its pivot; later ones change nothing.
    if (!numbers_.try_emplace(&object, static_cast<int>(objects_.size())).second) return;
    // In the order of Kind, which has to stay the same: point, line, value, body.
    constexpr int freedoms[] = {2, 2, 1, 3};
    // The rank and objects_ grow together, so that a number means the same object in both.
    rank_.AddObject(freedoms[static_cast<int>(kind)]);
    objects_.push_back({kind, pivot});
}

void DPKIntRank::enter(const DPKIntGeoObject& object, const Geo2DPoint& near, const IsFree& isFree) {
    const DPKCluster* body = bodyOf(object);
    // The second test matters when the model has no frame cluster: an object outside any body
    // would otherwise equal it as null and count as fixed.
    if (body == model_.GetFrameCluster() && body) return;
    // For an object in a body it is the body that has to be free.
    if (!isFree(body ? static_cast<const DPKIntObject&>(*body) : object)) return;
    if (body)
        enter(*body, Kind::Body, near);
    else if (object.GetKind() == DPKIntKindLine)
        enter(object, Kind::Line, footOn(object.Values().line, near));
    else
        enter(object, Kind::Point, object.Values().point);
}

bool DPKIntRank::enterUnknowns(const DPKIntGenericConstraint& constraint, const IsFree& isFree) {
    bool isAny = false;
    for (int i = 0; i < constraint.VariableCount(); ++i) {
        if (constraint.Variable(i)->DefaultActive() || constraint.Variable(i)->StateFlags()) continue;
        // Counted before isFree is asked: a constraint measures something even when its unknown
        // may not move here.
        isAny = true;
        if (isFree(*constraint.Variable(i))) enter(*constraint.Variable(i), Kind::Value, {});
    }
    return isAny;
}

// From the frame, or else any line, along the known angles.
void DPKIntRank::TurnLinesByAngles() {
    struct Tie {
        int to;
        double turn;
    };
    // One place more than there are objects, at the end, stands for everything fixed.
    const int frame = static_cast<int>(objects_.size());
    std::vector<std::vector<Tie>> ties(frame + 1);
    for (const auto& [constraint, part] : conditions_) {
        if (constraint->GetKind() != DPKIntKindLinesAngle || constraint->StateFlags() ||
            !constraint->AreVariablesActive())
            continue;
        const auto& angle = static_cast<const DPKIntConstraint&>(*constraint);
        // The turns are stored only at the end, so no tie is measured from a direction changed on
        // the way.
        const Place a = placeOf(*angle.GeoObject(0), nullptr), b = placeOf(*angle.GeoObject(1), nullptr);
        // By how much b has to be turned more than a.
        const double missed = Geo2DFoldAngle(angle.Value() - Geo2DDirectionsAngle(&a.normal, &b.normal));
        const int first = a.object == Fixed ? frame : a.object, second = b.object == Fixed ? frame : b.object;
        // Entered both ways, so the walk can start at either end. If b should stand at 1.57 from a
        // but is drawn at 1.55, b has to turn 0.02 more than a, and a 0.02 less than b.
        ties[first].push_back({second, missed});
        ties[second].push_back({first, -missed});
    }
    std::vector<double> turns(frame + 1);
    std::vector<char> isKnown(frame + 1);
    std::vector<int> open;
    // The frame comes first, so what is tied to it turns to suit what can't move. In a group
    // without such a tie the object with the highest number keeps its direction and the others
    // follow.
    for (int start = frame; start >= 0; --start) {
        if (isKnown[start]) continue;
        isKnown[start] = true;
        open.assign(1, start);
        while (!open.empty()) {
            const int from = open.back();
            open.pop_back();
            for (const Tie& tie : ties[from]) {
                // The first way to an object decides its turn. Another tie that closes a ring is
                // not compared with it.
                if (std::exchange(isKnown[tie.to], true)) continue;
                turns[tie.to] = turns[from] + tie.turn;
                open.push_back(tie.to);
            }
        }
    }
    for (int i = 0; i < frame; ++i) objects_[i].turned = turns[i];
}

std::vector<std::vector<DPKIntRank::Term>> DPKIntRank::FindSums() {
    std::vector<Slopes> slopes;
    // One row for each condition in the same order, so a row number is an index into conditions_.
    // The function below and the translation of the sums rely on that.
    for (const Condition& condition : conditions_) {
        evaluate(condition, nullptr, slopes);
        rank_.AddRow(slopes);
    }
    // Lets the rank ask for a row's slopes after a displacement, with ways holding one entry for
    // each freedom.
    const auto evaluateThere = [this](int row, const std::vector<double>& ways, std::vector<Slopes>& slopesThere) {
        evaluate(conditions_[row], &ways, slopesThere);
    };
    std::vector<std::vector<Term>> sums;
    for (const DPKGCRank::Sum& sum : rank_.FindSums(evaluateThere)) {
        sums.emplace_back();
        for (const auto& [row, factor] : sum) sums.back().push_back({conditions_[row], factor});
    }
    return sums;
}
