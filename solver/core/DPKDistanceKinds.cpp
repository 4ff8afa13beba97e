// The distances between the kinds of external objects.
#include "solver/core/DPKCluster.h"
#include "solver/core/DPKCommonPerp.h"
#include "solver/core/DPKDistance.h"
#include "solver/core/DPKIntPointsDistance.h"

#include <cmath>
#include <utility>

namespace {

// These are what GetObjectKind answers. Point and Line agree with the internal kinds of the same
// numbers. Parameter 2 is the radius for a circle only; for a line it belongs to the direction.
enum ExternalKind { Point = 3, Line = 4, Circle = 5, Segment = 9 };
constexpr int radiusParam = 2;

// Points that were made one share the place of their representative, so that is the place to read.
// The sign tells the side of the line.
double signedDistance(const DPKIntPoint* point, const DPKIntLine* line) {
    return Geo2DPointLineDistance(&point->Representative()->Place(), &line->Place());
}

// Points that coincide don't tell on which side of each other they belong: when they are to part, they go back to where
// they came from.
class PartingPoints {
public:
    PartingPoints(DPKIntModel& model, uint32_t first, uint32_t second)
        : model_(model), first_(first), second_(second) {}

    // Call it with the distance that is wanted next, before solving. It either remembers the
    // present direction or, if the points lie together and a new distance other than 0 is wanted,
    // moves one of them a little along the remembered direction.
    void Expect(double distance) {
        DPKIntPoint &first = point(first_), &second = point(second_);
        if (&first == &second) { // made one by another constraint
            // With 0 remembered, the next distance other than 0 counts as new once the points are
            // two again.
            expected_ = 0;
            return;
        }
        const Geo2DPoint way = second.Place() - first.Place();
        const double apart = std::hypot(way.x, way.y), little = 10 * model_.LinearTolerance();
        // Stores the distance in every case, so the same value asked for again doesn't push a
        // second time.
        const bool isNew = std::exchange(expected_, distance) != distance;
        constexpr double pushes = 4; // by other lengths that grow again, too
        // A push leaves the points only one little apart, which is too near to be taken for a
        // direction of the drawing. With a tolerance of 0.001, little is 0.01 and way_ is renewed
        // from 0.04 on.
        if (apart >= pushes * little) {
            way_ = {way.x / apart, way.y / apart};
        } else if (isNew && distance != 0) {
            // The second point gives way, or the first one in the opposite direction if the second
            // is in a rigid set. If both are, neither moves. While way_ is still 0, the point
            // lands exactly on the other.
            if (!model_.IsInRigidSet(second_))
                second.SetValues(Geo2DPoint{first.Place().x + little * way_.x, first.Place().y + little * way_.y});
            else if (!model_.IsInRigidSet(first_))
                first.SetValues(Geo2DPoint{second.Place().x - little * way_.x, second.Place().y - little * way_.y});
        }
    }

private:
    // Looked up at each call, since the representative changes when points become one or part.
    DPKIntPoint& point(uint32_t handle) const { return *model_.GetIntPointOf(handle)->Representative(); }

    DPKIntModel& model_;
    uint32_t first_, second_;
    Geo2DPoint way_; // from the first to the second, when they were apart; 0 if they never were
    double expected_ = 0;
};

class DPKPointsDistance : public DPKDistance {
public:
    using DPKDistance::DPKDistance;

    // The variable is the distance itself, so the value needs no conversion.
    void Expect(double value) override { parting_.Expect(value); }

    bool IsSatisfied(double tolerance, double, double value) const override {
        return std::abs(distanceOfPlaces() - value) <= tolerance;
    }

protected:
    int build() override {
        // A length has no sign. The circle below leaves its helper variable free, because there a
        // negative one means the far side.
        Variable()->SetNonNegative(true);
        return enter(distance_.emplace(point(first_), point(second_), Variable()));
    }
    double measure() override {
        return Geo2DPointsDistance(&point(first_)->Representative()->Place(),
                                   &point(second_)->Representative()->Place());
    }

private:
    DPKIntPoint* point(uint32_t handle) const { return context_->GetIntPointOf(handle); }

    DPKInPlace<DPKIntPointsDistance> distance_;
    // The members of the base class are ready before this one, so it may be made from them here.
    PartingPoints parting_{*context_, first_, second_};
};

class DPKPointLineSegmentDistance : public DPKDistance {
public:
    using DPKDistance::DPKDistance;

    bool IsSatisfied(double tolerance, double, double value) const override {
        // The value carries a side. For a line from (0, 0) along x, the point (2, -3) has the
        // offset -3, which satisfies -3 but not 3.
        return !isLine(second_) || std::abs(rayOf(second_).OffsetOf(pointOf(first_)) - value) <= tolerance;
    }

protected:
    int build() override {
        return enter(distance_.emplace(context_->GetIntPointOf(first_), context_->GetIntLineOf(second_), Variable()));
    }
    double measure() override {
        return signedDistance(context_->GetIntPointOf(first_), context_->GetIntLineOf(second_));
    }

private:
    DPKInPlace<DPKIntPointLineDistance> distance_;
};

// From the circle outwards: w = r + v, with w the distance from the centre. A value below -r means the far side.
class DPKPointCircleDistance : public DPKDistance {
public:
    using DPKDistance::DPKDistance;

    bool IsSatisfied(double tolerance, double, double value) const override {
        const double fromCentre = distanceOfPlaces();
        // With radius 5 and value -8 the point belongs 3 from the centre, as |5 - 8| = 3.
        return std::abs(fromCentre - std::abs(context_->GetObjectParam(second_, radiusParam) + value)) <= tolerance;
    }
    // Gives w the sign of r + v before solving, then adapts the variable so that the equation
    // still holds. With radius 5, w = 7 and an expected -8, r + v is -3: w becomes -7 and the
    // variable -12, and -7 = 5 - 12. The solver thus starts on the branch where the result lies.
    void Expect(double value) override {
        const double radius = context_->GetIntRadiusOf(second_)->Value();
        parting_.Expect(radius + value);
        if (fromCentre_->DefaultActive()) return;
        fromCentre_->SetValue(std::copysign(fromCentre_->Value(), radius + value));
        SetValue(fromCentre_->Value() - radius);
    }
    // A point that is kept in the centre is nowhere else.
    double LeastValue() const override {
        // At -r the sum r + v is 0 and the point is in the centre.
        return fromCentre_->DefaultActive() ? DPKDistance::LeastValue() : -context_->GetIntRadiusOf(second_)->Value();
    }

protected:
    int build() override {
        // Each pair is a factor and the index of a variable in the list given below: w - r - v =
        // 0.
        static const DPKEquationForm form = DPKSumForm({{1, 0}, {-1, 1}, {-1, 2}});
        context_->AddIntVariable(fromCentre_.emplace(context_, 0.0, false));
        // When this fails, the constraint is already noted, and takeDown will remove it.
        if (const int result = enter(distance_.emplace(context_->GetIntPointOf(first_),
                                                       context_->GetIntPointOf(second_), fromCentre_.get())))
            return result;
        return enter(equation_.emplace(
            context_, std::vector{fromCentre_.get(), context_->GetIntRadiusOf(second_), Variable()}, form));
    }
    double measure() override {
        const double distance = Geo2DPointsDistance(&context_->GetIntPointOf(first_)->Representative()->Place(),
                                                    &context_->GetIntPointOf(second_)->Representative()->Place());
        // A measured distance is never negative, so measuring brings w back to the near side.
        // Setting it along with the result keeps the equation true.
        if (!fromCentre_->DefaultActive()) fromCentre_->SetValue(distance);
        return distance - context_->GetIntRadiusOf(second_)->Value();
    }

private:
    DPKInPlace<DPKIntVariable> fromCentre_;
    DPKInPlace<DPKIntPointsDistance> distance_;
    DPKInPlace<DPKIntEngConstraint> equation_;
    PartingPoints parting_{*context_, first_, second_};
};

// On the side of the line where the centre is drawn: w = s*(r + v), with w its signed distance and s the sign of that.
class DPKCircleLineSegmentDistance : public DPKDistance {
public:
    using DPKDistance::DPKDistance;

    bool IsSatisfied(double tolerance, double, double value) const override {
        if (!isLine(second_)) return true;
        const double fromCentre = std::abs(rayOf(second_).OffsetOf(pointOf(first_)));
        // Both sides lose their sign, so this holds on either side of the line.
        return std::abs(fromCentre - std::abs(context_->GetObjectParam(first_, radiusParam) + value)) <= tolerance;
    }
    bool KeepsSide() const override { return true; }
    void Expect(double value) override {
        // Keeps the centre on its side. Normally s is the sign of w, but below the least value r +
        // v is negative and s has to turn. With radius 5, w = 3 and value -8, s becomes -1, and -1
        // * (5 - 8) = 3 is still positive.
        equation_->Give((fromCentre_->Value() < 0) == (value >= LeastValue()) ? -1 : 1);
    }
    double LeastValue() const override { return -context_->GetIntRadiusOf(first_)->Value(); }

protected:
    int build() override {
        // Index 3 comes after the three variables and stands for s. It starts as 1, and the
        // measuring that follows a successful build gives the real sign.
        static const DPKEquationForm form = DPKSumForm({{1, 0}, {-1, 1, 3}, {-1, 2, 3}});
        context_->AddIntVariable(fromCentre_.emplace(context_, 0.0, false));
        if (const int result = enter(
                distance_.emplace(context_->GetIntPointOf(first_), context_->GetIntLineOf(second_), fromCentre_.get())))
            return result;
        return enter(equation_.emplace(
            context_, std::vector{fromCentre_.get(), context_->GetIntRadiusOf(first_), Variable()}, form, 1));
    }
    double measure() override {
        const double distance = signedDistance(context_->GetIntPointOf(first_), context_->GetIntLineOf(second_));
        fromCentre_->SetValue(distance);
        // With w = -7 and radius 5, s is -1 and the result 2, and -7 = -1 * (5 + 2). A centre on
        // the line counts as positive.
        equation_->Give(distance < 0 ? -1 : 1);
        return std::abs(distance) - context_->GetIntRadiusOf(first_)->Value();
    }

private:
    DPKInPlace<DPKIntVariable> fromCentre_;
    DPKInPlace<DPKIntPointLineDistance> distance_;
    DPKInPlace<DPKIntEngConstraint> equation_;
};

// Two circles have a distance when they are concentric: the difference of their radii.
class DPKCirclesDistance : public DPKDistance {
public:
    using DPKDistance::DPKDistance;

    // The other order turns the sign: radii 3 and 5 give 2, but 5 and 3 give -2.
    bool IsDirected() const override { return true; }

    bool IsSatisfied(double tolerance, double, double value) const override {
        const double difference =
            context_->GetObjectParam(second_, radiusParam) - context_->GetObjectParam(first_, radiusParam);
        // Equal differences aren't enough; the centres must coincide too.
        return distanceOfPlaces() <= tolerance && std::abs(difference - value) <= tolerance;
    }

protected:
    int build() override {
        static const DPKEquationForm form = DPKSumForm({{-1, 0}, {1, 1}, {-1, 2}});
        // The centres are made one first. If that is refused, there is no equation, and takeDown
        // only has to let the incidence go.
        incidence_.emplace(context_, context_->GetIntPointOf(first_), context_->GetIntPointOf(second_));
        if (const int result = incidence_->Apply()) return result;
        return enter(equation_.emplace(
            context_, std::vector{context_->GetIntRadiusOf(first_), context_->GetIntRadiusOf(second_), Variable()},
            form));
    }
    void takeDown() override {
        // The equation leaves the model before the incidence is let go. Release reads incidence()
        // before it comes here, as it is null afterwards.
        DPKDistance::takeDown();
        incidence_.reset();
    }
    DPKIntIncidencePointPoint* incidence() const override { return incidence_.get(); }
    double measure() override {
        return context_->GetIntRadiusOf(second_)->Value() - context_->GetIntRadiusOf(first_)->Value();
    }

private:
    DPKInPlace<DPKIntIncidencePointPoint> incidence_;
    DPKInPlace<DPKIntEngConstraint> equation_;
};

// Two lines have a distance when they are parallel: that of the second from the first, measured at an auxiliary point
// where the second crosses the direction that both have in common.
class DPKLinesSegmentsDistance : public DPKDistance {
public:
    using DPKDistance::DPKDistance;
    // The destructor of the base couldn't reach this override, and the perpendicular would keep a
    // pointer to point_. After an ordinary Release there is nothing left to do.
    ~DPKLinesSegmentsDistance() override { takeDown(); }

    bool IsDirected() const override { return true; }

    bool IsSatisfied(double linearTolerance, double angularTolerance, double value) const override {
        // For a segment only the direction is compared. This goes through the shared
        // perpendicular, so it needs a user.
        if (!isLine(first_) || !isLine(second_)) return perpendicular_->AreParallel(angularTolerance);
        const Ray first = rayOf(first_), second = rayOf(second_);
        const double turn = std::asin(std::clamp(first.dx * second.dy - first.dy * second.dx, -1.0, 1.0));
        // The sine alone doesn't tell opposite directions from equal ones, so both pass. A first
        // line from (0, 0) along x and a second through (4, 3) along -x have turn 0 and offset 3.
        return std::abs(turn) <= angularTolerance && std::abs(first.OffsetOf(second.start) - value) <= linearTolerance;
    }

    void SetStateFlags(int flags) override {
        if (!point_) return;
        perpendicular_->SetLineFlags(flags);
        point_->SetStateFlags(flags);
    }

protected:
    int build() override {
        perpendicular_ = context_->CommonPerps().Find(first_, second_);
        if (!perpendicular_) perpendicular_ = context_->CommonPerps().Create(first_, second_);
        // Free contradicts nobody, so this fails only when the perpendicular can't be built. It
        // then has no users, Detach does nothing, and takeDown removes the entry.
        if (const int result = perpendicular_->Attach(DPKCommonPerp::Free)) return result;

        DPKIntLine* first = context_->GetIntLineOf(first_);
        DPKIntLine* second = context_->GetIntLineOf(second_);
        point_.emplace(context_)->SetAuxiliary();
        // Needs the shared line that Attach built, and gives the point its place before the model
        // gets it.
        perpendicular_->Cross(*point_, *second);
        context_->AddIntGeoObject(point_.get());
        // Two ties fix the point on the second line and on the shared one; the third constraint
        // measures it from the first line.
        int result = enter(ties_[0].emplace(point_.get(), second, 0.0));
        if (!result) result = enter(ties_[1].emplace(point_.get(), perpendicular_->SharedLine(), 0.0));
        if (!result) result = enter(distance_.emplace(point_.get(), first, Variable()));
        return result;
    }

    // The order matters: first the constraints, which refer to the point and the shared line, then
    // the crossing, which holds a pointer to the point, then the point. Detach comes last, as it
    // may end the shared line. Running it twice does no harm.
    void takeDown() override {
        DPKDistance::takeDown();
        if (point_) {
            perpendicular_->Uncross(*point_);
            context_->RemoveIntGeoObject(point_.get());
        }
        point_.reset();
        if (!perpendicular_) return;
        perpendicular_->Detach(DPKCommonPerp::Free);
        if (!perpendicular_->HasUsers()) context_->CommonPerps().Remove(perpendicular_);
        perpendicular_ = nullptr;
    }

    double measure() override {
        // Puts the point where the lines cross now; otherwise the old place would be measured.
        perpendicular_->Follow();
        return signedDistance(point_.get(), context_->GetIntLineOf(first_));
    }

private:
    DPKCommonPerp* perpendicular_ = nullptr;
    DPKInPlace<DPKIntPoint> point_;
    DPKInPlace<DPKIntPointLineDistance> ties_[2]; // of the point to its place
    DPKInPlace<DPKIntPointLineDistance> distance_;
};

template <class Distance>
std::unique_ptr<DPKDistance> make(DPKIntModel* context, uint32_t first, uint32_t second) {
    return std::make_unique<Distance>(context, first, second);
}

struct PairOfKinds {
    int first, second;
    std::unique_ptr<DPKDistance> (*make)(DPKIntModel*, uint32_t, uint32_t);
};

// Each combination stands here once; Create tries it both ways round. The order within an entry is
// the one that the class expects of first_ and second_.
constexpr PairOfKinds pairs[] = {
    {Point, Point, make<DPKPointsDistance>},       {Point, Line, make<DPKPointLineSegmentDistance>},
    {Point, Circle, make<DPKPointCircleDistance>}, {Circle, Line, make<DPKCircleLineSegmentDistance>},
    {Circle, Circle, make<DPKCirclesDistance>},    {Line, Line, make<DPKLinesSegmentsDistance>},
};

} // namespace

// May swap the two: a line and a point come out with the point as First(). Two of the same kind
// keep their order, on which the directed distances rely.
std::unique_ptr<DPKDistance> DPKDistance::Create(DPKIntModel* context, uint32_t first, uint32_t second) {
    const auto kindOf = [context](uint32_t handle) {
        const int kind = context->GetObjectKind(handle);
        return kind == Segment ? Line : kind; // a segment is measured by the line that carries it
    };
    for (const PairOfKinds& pair : pairs) {
        if (kindOf(first) == pair.first && kindOf(second) == pair.second) return pair.make(context, first, second);
        if (kindOf(first) == pair.second && kindOf(second) == pair.first) return pair.make(context, second, first);
    }
    return nullptr;
}

// --- the ones that exist --------------------------------------------------------------------------------------------

DPKDistance* DPKIntModel::FindDistanceEntity(uint32_t first, uint32_t second) const {
    // The exact order has precedence. The reverse one serves only if the distance is the same both
    // ways.
    if (const auto found = distances_.find({first, second}); found != distances_.end()) return found->second.get();
    const auto found = distances_.find({second, first});
    return found != distances_.end() && !found->second->IsDirected() ? found->second.get() : nullptr;
}

DPKDistance* DPKIntModel::CreateDistanceEntity(uint32_t first, uint32_t second) {
    std::unique_ptr<DPKDistance> distance = DPKDistance::Create(this, first, second);
    if (!distance) return nullptr;
    // The key comes from the entity and not from the arguments, as Create may have swapped them.
    // RemoveDistanceEntity builds the same key.
    return (distances_[{distance->First(), distance->Second()}] = std::move(distance)).get();
}

// Destroys the entity along with its entry.
void DPKIntModel::RemoveDistanceEntity(DPKDistance* distance) {
    distances_.erase({distance->First(), distance->Second()});
}
