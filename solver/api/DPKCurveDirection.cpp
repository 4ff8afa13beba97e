/*
 * Holds a curve to its tangent in one of the points it is drawn through, by a linear equation on
 * where the neighbouring points lie. The constructor picks the neighbours, Build makes the
 * constraints for them, and Follow measures the turn that is left and renews the numbers in the
 * equation. Build has to come before Follow, which uses the lines and variables that Build noted,
 * and both make sense only when IsThere holds. The order of the neighbours is shared by the
 * places, the slopes and the variables.
 */
#include "solver/api/DPKCurveDirection.h"

#include "solver/api/DPKExtCurve.h"
#include "solver/api/contact_search.h"
#include "solver/foundation/DPKEPPolynomial.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr std::size_t mostNeighbours = 3;
// Both sides of the equation are multiplied by this. A turn that is wrong by 1e-6 then shows as an
// error of 3e-5.
constexpr double exactness = 30; // the solver isn't to stop at its tolerance
constexpr double mostTurn = 0.3; // in one round: so points go around the joint, not straight to the tangent

std::vector<const DPKExtGeoObject*> SourcesOf(const DPKShapeContact& shape) {
    // Other shapes give an empty list. DPKPlaceBeside then falls back on the point's own place,
    // and the constructor finds no neighbours.
    if (shape.Shape().GetKind() != DPK_CURVE) return {};
    return static_cast<const DPKExtCurve&>(shape.Shape()).CollectSources();
}

// Each slope with its distance, behind them the number that is given.
DPKEquationForm MakeSum(int products) {
    // Two neighbours make four products: slopes stand at 0, 2, 4 and 6, distances at 1, 3, 5 and
    // 7, and the given number at 8.
    auto sum = std::make_shared<DPKEPPolynomial>(2 * products + 1);
    for (int i = 0; i < products; ++i) sum->AddTerm(1, 2 * i, 2 * i + 1);
    sum->AddTerm(-1, 2 * products, -1);
    return sum;
}

} // namespace

Geo2DPoint DPKPlaceBeside(const DPKShapeContact& shape, const DPKIntPoint& point) {
    for (const DPKExtGeoObject* source : SourcesOf(shape))
        if (source->GetIntPoint()->Representative() == point.Representative())
            return {source->GetParam(0), source->GetParam(1)};
    return point.Representative()->Place();
}

double DPKParameterBeside(const DPKShapeContact& shape, const DPKIntPoint& point) {
    DPKContactPartner partner;
    partner.centre = DPKPlaceBeside(shape, point);
    return DPKFindContact(shape, partner).first;
}

DPKCurveDirection::DPKCurveDirection(DPKExtContext& context, const DPKShapeContact& curve, const DPKIntPoint* joint)
    : context_(context), curve_(curve), joint_(joint) {
    if (!joint) return;
    const std::vector<const DPKExtGeoObject*> sources = SourcesOf(curve);
    const auto isJoint = [joint](const DPKExtGeoObject* source) {
        return source->GetIntPoint()->Representative() == joint->Representative();
    };
    if (std::ranges::none_of(sources, isJoint)) return;
    const double at = DPKParameterBeside(curve, *joint);
    for (const DPKExtGeoObject* source : sources) {
        if (isJoint(source)) continue;
        DPKIntPoint* point = source->GetIntPoint();
        // A source at the joint's own parameter lies on neither side of it and is dropped.
        if (const double way = DPKParameterBeside(curve, *point) - at; way != 0) neighbours_.push_back({point, way});
    }
    // The first sorting is for the cut to the nearest, the second restores the order of the curve,
    // on which directionBy relies. From -0.6, -0.1, 0.2 and 0.5 the cut drops -0.6 and leaves
    // -0.1, 0.2, 0.5.
    std::ranges::sort(neighbours_, {}, [](const Neighbour& each) { return std::abs(each.parameter); });
    neighbours_.resize(std::min(neighbours_.size(), mostNeighbours));
    std::ranges::sort(neighbours_, {}, &Neighbour::parameter);
}

DPKCurveDirection::Model DPKCurveDirection::Build(DPKIntLine* tangent, DPKIntLine* across) {
    tangent_ = tangent;
    across_ = across;
    Model model;
    std::vector<DPKIntVariable*> variables;
    const auto add = [&](bool isKnown) {
        model.variables.push_back(std::make_unique<DPKIntVariable>(&context_, 0.0, isKnown));
        if (!isKnown) model.variables.back()->SetDerived();
        variables.push_back(model.variables.back().get());
        return variables.back();
    };
    for (Neighbour& neighbour : neighbours_)
        for (const int i : {0, 1}) {
            // The slope has to be added before the distance, as MakeSum expects them in turns.
            // Slopes are known numbers that Follow sets; the distances are unknowns. The zero that
            // a slope starts with is what IsNew looks for.
            neighbour.slopes[i] = add(true);
            model.distances.push_back(
                std::make_unique<DPKIntPointLineDistance>(neighbour.point, i == 0 ? tangent : across, add(false)));
        }
    model.equation =
        std::make_unique<DPKIntEngConstraint>(&context_, variables, MakeSum(static_cast<int>(variables.size()) / 2));
    equation_ = model.equation.get();
    return model;
}

void DPKCurveDirection::Follow() {
    const DPKContactPlace place = DPKPlaceOf(curve_, DPKParameterBeside(curve_, *joint_));
    const Geo2DLine &tangent = tangent_->Place(), &across = across_->Place();
    // Reversing the derivative changes the sign of both parts, so it doesn't matter which way the
    // parameter grows. A derivative of zero gives no finite turn, and the last equation stays.
    const double turn =
        std::atan((place.dx * tangent.cos + place.dy * tangent.sin) / (place.dx * across.cos + place.dy * across.sin));
    if (!std::isfinite(turn) || (!IsNew() && std::abs(turn) < 0.3 * context_.AngularTolerance())) return;

    Places places;
    for (const Neighbour& neighbour : neighbours_) {
        const Geo2DPoint& point = neighbour.point->Representative()->Place();
        places.push_back({Geo2DPointLineDistance(&point, &tangent), Geo2DPointLineDistance(&point, &across)});
    }
    const Places slopes = slopesAt(places);
    // The distances are to change the turn by its own negative: the slopes times the new distances
    // must equal the slopes times the present ones less the turn. A turn of 0.5 is reduced by 0.3
    // in this round.
    double sum = -std::clamp(turn, -mostTurn, mostTurn);
    for (std::size_t i = 0; i < places.size(); ++i)
        for (const int j : {0, 1}) {
            if (!std::isfinite(slopes[i][j])) return; // points on one spot
            neighbours_[i].slopes[j]->SetValue(exactness * slopes[i][j]);
            neighbours_[i].slopes[j]->NotifyChanged();
            sum += slopes[i][j] * places[i][j];
        }
    equation_->Give(exactness * sum);
}

// How the curve turns in the joint when a point goes away from the tangent, or from the line across.
DPKCurveDirection::Places DPKCurveDirection::slopesAt(Places places) const {
    double size = 0;
    for (const auto& [aside, along] : places) size = std::max(size, std::hypot(aside, along));
    // The step follows the farthest neighbour, so the slopes don't depend on the scale of the
    // drawing: at a distance of 20 it is 2e-4.
    const double step = 1e-5 * size;
    Places slopes = places;
    for (std::size_t i = 0; i < places.size(); ++i)
        for (const int j : {0, 1}) {
            const double here = places[i][j];
            places[i][j] = here + step;
            const Distances ahead = directionBy(places);
            places[i][j] = here - step;
            const Distances behind = directionBy(places);
            places[i][j] = here;
            // Places hold the part aside first, so going from (0, 1) to (0.01, 1) gives a positive
            // 0.01, in the same sense as the turn in Follow. The angle between the two directions
            // doesn't depend on their lengths.
            const double cross = ahead[0] * behind[1] - ahead[1] * behind[0];
            slopes[i][j] = std::atan2(cross, ahead[0] * behind[0] + ahead[1] * behind[1]) / (2 * step);
        }
    return slopes;
}

// The direction in the joint, of any length.
DPKCurveDirection::Distances DPKCurveDirection::directionBy(const Places& places) const {
    const std::size_t count = places.size();
    const auto joint = static_cast<std::size_t>( // it stands before this one
        std::ranges::count_if(neighbours_, [](const Neighbour& each) { return each.parameter < 0; }));
    const auto between = [](const Distances& a, const Distances& b) { return std::hypot(a[0] - b[0], a[1] - b[1]); };
    // Signed ways from the joint, which is the origin here, summed from point to point outwards on
    // either side. Neighbours at -1, 1 and 3 along the tangent get just these ways.
    std::vector<double> ways(count);
    for (std::size_t i = joint; i < count; ++i)
        ways[i] = i == joint ? between(places[i], {}) : ways[i - 1] + between(places[i], places[i - 1]);
    for (std::size_t i = joint; i-- > 0;)
        ways[i] = i + 1 == joint ? -between(places[i], {}) : ways[i + 1] - between(places[i], places[i + 1]);

    Distances direction{};
    for (std::size_t i = 0; i < count; ++i) {
        // The weight is the derivative at the joint of the Lagrange polynomial that is 1 at this
        // point and 0 at the others and the joint. Ways of -1 and 1 give weights of -0.5 and 0.5,
        // half the difference of the two places. The joint needs no term, as its place is zero.
        double weight = 1 / ways[i];
        for (std::size_t j = 0; j < count; ++j)
            if (j != i) weight *= ways[j] / (ways[j] - ways[i]);
        for (const int k : {0, 1}) direction[k] += weight * places[i][k];
    }
    return direction;
}
