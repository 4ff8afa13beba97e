#include "solver/api/DPKCurveDirection.h"

#include "solver/api/DPKExtCurve.h"
#include "solver/api/contact_search.h"
#include "solver/foundation/DPKEPPolynomial.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr std::size_t mostNeighbours = 3;
constexpr double exactness = 30;  // the solver isn't to stop at its tolerance
constexpr double smallTurn = 0.1; // by larger ones, the derivatives lead astray: the parameters stay as they are
constexpr double stuckTurn = 0.3; // but where such a turn hardly shrinks by that, the derivatives serve up to here

std::vector<const DPKExtGeoObject*> SourcesOf(const DPKShapeContact& shape) {
    if (shape.Shape().GetKind() != DPK_CURVE) return {};
    return static_cast<const DPKExtCurve&>(shape.Shape()).CollectSources();
}

// Each slope with its distance, behind them the number that is given.
DPKEquationForm MakeSum(int products) {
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
        if (const double way = DPKParameterBeside(curve, *point) - at; way != 0) neighbours_.push_back({point, way});
    }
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
    const Geo2DLine& tangent = tangent_->Place();
    const double turn = (place.dx * tangent.cos + place.dy * tangent.sin) / std::hypot(place.dx, place.dy);
    if (!std::isfinite(turn) || (!IsNew() && std::abs(turn) < 0.3 * context_.AngularTolerance())) return;

    Places places;
    double size = 0;
    for (const Neighbour& neighbour : neighbours_) {
        const Geo2DPoint& point = neighbour.point->Representative()->Place();
        places.push_back({Geo2DPointLineDistance(&point, &tangent), Geo2DPointLineDistance(&point, &across_->Place())});
        size = std::max(size, std::hypot(places.back()[0], places.back()[1]));
    }
    const double step = 1e-5 * size;
    const double last = std::exchange(turn_, std::abs(turn));
    const bool isStuck = last > smallTurn && turn_ > last / 2;
    const bool isNear = turn_ < (isStuck ? stuckTurn : smallTurn);
    const std::vector<double> weights = weigh(places);
    double sum = 0;
    for (std::size_t i = 0; i < places.size(); ++i)
        for (const int j : {0, 1}) {
            double slope = j == 0 ? weights[i] : 0;
            if (isNear) {
                const double now = std::exchange(places[i][j], places[i][j] + step), ahead = turnBy(places);
                places[i][j] = now - step;
                slope = (ahead - turnBy(places)) / (2 * step);
                places[i][j] = now;
            }
            if (!std::isfinite(slope)) return; // points on one spot
            neighbours_[i].slopes[j]->SetValue(exactness * slope);
            neighbours_[i].slopes[j]->NotifyChanged();
            sum += slope * places[i][j];
        }
    equation_->Give(exactness * (sum - turn));
}

// The direction in the joint is the sum of the places by these, and has the length 1.
std::vector<double> DPKCurveDirection::weigh(const Places& places) const {
    const std::size_t count = places.size();
    const auto joint = static_cast<std::size_t>( // it stands before this one
        std::ranges::count_if(neighbours_, [](const Neighbour& each) { return each.parameter < 0; }));
    const auto between = [](const std::array<double, 2>& a, const std::array<double, 2>& b) {
        return std::hypot(a[0] - b[0], a[1] - b[1]);
    };
    std::vector<double> ways(count), weights(count);
    for (std::size_t i = joint; i < count; ++i)
        ways[i] = i == joint ? between(places[i], {}) : ways[i - 1] + between(places[i], places[i - 1]);
    for (std::size_t i = joint; i-- > 0;)
        ways[i] = i + 1 == joint ? -between(places[i], {}) : ways[i + 1] - between(places[i], places[i + 1]);

    std::array<double, 2> direction{};
    for (std::size_t i = 0; i < count; ++i) {
        weights[i] = 1 / ways[i];
        for (std::size_t j = 0; j < count; ++j)
            if (j != i) weights[i] *= ways[j] / (ways[j] - ways[i]);
        for (const int k : {0, 1}) direction[k] += weights[i] * places[i][k];
    }
    for (double& weight : weights) weight /= std::hypot(direction[0], direction[1]);
    return weights;
}

// The sine of the turn from the tangent.
double DPKCurveDirection::turnBy(const Places& places) const {
    const std::vector<double> weights = weigh(places);
    double turn = 0;
    for (std::size_t i = 0; i < places.size(); ++i) turn += weights[i] * places[i][0];
    return turn;
}
