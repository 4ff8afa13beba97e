#include "solver/core/DPKIntHRigidification.h"

#include "solver/core/DPKClusterProblem.h"
#include "solver/core/DPKIntModel.h"
#include "solver/core/DPKIntPoint.h"
#include "solver/foundation/DPKGroups.h"

#include <algorithm>
#include <queue>

namespace {

// The reduced problem has to be this much smaller to be worth a try.
constexpr double worthwhileShare = 0.2;
constexpr std::size_t smallProblem = 200; // constraints; to move little is worth a try then, whatever it takes

} // namespace

DPKIntHRigidification::DPKIntHRigidification(DPKCluster& cluster, Free free, int rings)
    : cluster_(cluster), free_(free), rings_(rings), tree_(cluster.Context()), reduced_(tree_.NewCluster()) {
    frame_ = memberIndex(cluster.Context()->FramePoint());
}

// What was frozen is unknown again, whether it was solved or not: who takes the solution makes it known.
DPKIntHRigidification::~DPKIntHRigidification() {
    for (DPKIntVariable* variable : unknowns_) variable->SetCurrentActive(0);
}

int DPKIntHRigidification::Run() {
    cluster_.StoreCurrentValues();
    findChangingVariables();
    isHopeless_ = !findEdges();
    if (isHopeless_) return DPKFailed;
    for (const Edge& edge : edges_)
        if (edge.isViolated) largestMiss_ = std::max(largestMiss_, missOf(*edge.constraint));
    findUnknowns();
    const auto isViolated = [](const Edge& edge) { return edge.isViolated; };
    if (changing_.empty() && std::none_of(edges_.begin(), edges_.end(), isViolated)) return DPKDone;
    isFree_.assign(memberCount(), false);
    free_ == Free::Cover ? freeCover() : freeAll();
    if (free_ == Free::Near) freeNear();
    if (!isWorthwhile()) return DPKFailed;

    buildReduced();
    DPKClusterProblem problem(*reduced_);
    const int result = free_ == Free::Near ? problem.SolveBriefly() : problem.Solve();
    if (result == DPKStopped) return result;
    if (result != DPKDone) return DPKFailed;
    std::vector<double> before;
    for (const DPKIntVariable* variable : problem.Variables()) before.push_back(variable->Value());
    problem.TakeSolution();
    takeSolution();
    if (!isStretched(problem.Variables(), before)) return DPKDone;
    for (std::size_t i = 0; i < before.size(); ++i) problem.Variables()[i]->SetValue(before[i]);
    return DPKFailed;
}

bool DPKIntHRigidification::isStretched(const std::vector<DPKIntVariable*>& variables,
                                        const std::vector<double>& before) {
    constexpr double most = 2;
    const auto goesTooFar = [this](double way) { return way > most * largestMiss_; };
    for (std::size_t i = 0; i < before.size(); ++i)
        if (variables[i]->IsLength() && goesTooFar(std::abs(variables[i]->Value() - before[i]))) return true;
    const auto isFarOff = [&](const DPKIntGeoObject* object) {
        DPKValues now;
        if (!cluster_.GetObjectValues(object, &now)) return false;
        if (object->GetKind() == DPKIntKindPoint)
            return goesTooFar(Geo2DPointsDistance(&now.point, &object->Values().point));
        const double turn = std::abs(Geo2DDirectionsAngle(&now.line, &object->Values().line));
        return turn > cluster_.Context()->AngularTolerance() && goesTooFar(turn * std::max(extentOf(*object), reach_));
    };
    const auto hasFarOff = [&](const DPKCluster* cluster) {
        return std::any_of(cluster->GeoObjects().begin(), cluster->GeoObjects().end(), isFarOff);
    };
    return hasFarOff(&cluster_) || std::any_of(cluster_.Subclusters().begin(), cluster_.Subclusters().end(), hasFarOff);
}

// What an angle misses counts by how far it moves things in a figure of this size.
double DPKIntHRigidification::missOf(const DPKIntConstraint& constraint) {
    const double missed = constraint.Residual(cluster_);
    return constraint.GetKind() == DPKIntKindLinesAngle ? missed * extentOf(*constraint.GeoObject(0)) : missed;
}

double DPKIntHRigidification::extentOf(const DPKIntGeoObject& object) {
    if (extents_.empty()) measureFigures();
    return extents_[figures_.Find(memberIndex(&object))];
}

// What constraints join is one figure; the frame joins nothing.
void DPKIntHRigidification::measureFigures() {
    struct Box {
        double left = INFINITY, right = -INFINITY, low = INFINITY, high = -INFINITY;
        void Add(const Geo2DPoint& point) {
            left = std::min(left, point.x), right = std::max(right, point.x);
            low = std::min(low, point.y), high = std::max(high, point.y);
        }
        double Extent() const { return left <= right ? std::hypot(right - left, high - low) / 2 : 0; }
    };
    figures_ = DPKGroups(memberCount());
    for (const Edge& edge : edges_)
        if (edge.first != frame_ && edge.second != frame_) figures_.Join(edge.first, edge.second);
    std::vector<Box> boxes(memberCount());
    Box all;
    int points = 0;
    const auto add = [&](const DPKIntGeoObject* object, int member) {
        if (object->GetKind() != DPKIntKindPoint) return;
        boxes[figures_.Find(member)].Add(object->Values().point);
        all.Add(object->Values().point);
        ++points;
    };
    for (int i = 0; const DPKIntGeoObject* object : cluster_.GeoObjects()) add(object, i++);
    for (int i = static_cast<int>(cluster_.GeoObjects().size()); const DPKCluster* part : cluster_.Subclusters()) {
        for (const DPKIntGeoObject* object : part->GeoObjects()) add(object, i);
        ++i;
    }
    for (const Box& box : boxes) extents_.push_back(box.Extent() > 0 ? box.Extent() : 1);
    // Lines are long, though the points on one may lie close together.
    constexpr double spacings = 2;
    if (points > 0) reach_ = spacings * all.Extent() / std::sqrt(points);
}

bool DPKIntHRigidification::isWorthwhile() const {
    // A line that turns between neighbours that don't move pushes its ends far along them.
    const auto isTurned = [](const Edge& e) { return e.isViolated && e.constraint->GetKind() == DPKIntKindLinesAngle; };
    if (free_ == Free::Near && rings_ == 0 && std::any_of(edges_.begin(), edges_.end(), isTurned)) return false;
    if (free_ == Free::Near && edges_.size() <= smallProblem) return true;
    const auto topLevel = std::count_if(edges_.begin(), edges_.end(), [this](const Edge& e) { return isTopLevel(e); });
    return static_cast<double>(topLevel) <= worthwhileShare * static_cast<double>(edges_.size());
}

// --- what has to change ---------------------------------------------------------------------------------------------

// From the equations that don't hold, through every equation that shares an unknown with them.
void DPKIntHRigidification::findChangingVariables() {
    std::vector<DPKIntEngConstraint*> open;
    for (DPKIntEngConstraint* equation : cluster_.EngConstraints()) {
        if (!cluster_.Heeds(*equation)) continue;
        const double missed = equation->Residual(cluster_);
        if (missed <= equation->Tolerance()) continue;
        open.push_back(equation);
        largestMiss_ = std::max(largestMiss_, missed);
    }
    follow(std::move(open));
}

void DPKIntHRigidification::follow(std::vector<DPKIntEngConstraint*> open) {
    while (!open.empty()) {
        const DPKIntEngConstraint* equation = open.back();
        open.pop_back();
        for (int i = 0; i < equation->VariableCount(); ++i) {
            const DPKIntVariable* variable = equation->Variable(i);
            if (variable->IsActive() || !changing_.insert(variable).second) continue;
            open.insert(open.end(), variable->EngConstraints().begin(), variable->EngConstraints().end());
        }
    }
}

bool DPKIntHRigidification::isChanging(const DPKIntGenericConstraint& constraint) const {
    for (int i = 0; i < constraint.VariableCount(); ++i)
        if (changing_.contains(constraint.Variable(i))) return true;
    return false;
}

// False when so many constraints are violated that freezing can't pay.
bool DPKIntHRigidification::findEdges() {
    const auto& constraints = cluster_.GeoConstraints();
    const bool isAnyBearable = free_ == Free::Near && constraints.size() <= smallProblem;
    const double bearable = (isAnyBearable ? 1 : worthwhileShare) * static_cast<double>(constraints.size());
    int violated = 0;
    for (DPKIntConstraint* constraint : constraints) {
        if (!cluster_.Heeds(*constraint)) continue;
        const bool isViolated = isChanging(*constraint) || !constraint->CheckTolerance(cluster_);
        if (isViolated && ++violated > bearable) return false;
        edges_.push_back(
            {constraint, memberIndex(constraint->GeoObject(0)), memberIndex(constraint->GeoObject(1)), isViolated});
        if (edges_.back().first < 0 || edges_.back().second < 0) return false;
    }
    return true;
}

void DPKIntHRigidification::findUnknowns() {
    const auto collect = [this](const DPKIntGenericConstraint& constraint) {
        for (int i = 0; i < constraint.VariableCount(); ++i)
            if (!constraint.Variable(i)->IsActive()) unknowns_.push_back(constraint.Variable(i));
    };
    for (const Edge& edge : edges_) collect(*edge.constraint);
    for (const DPKIntEngConstraint* equation : cluster_.EngConstraints())
        if (cluster_.Heeds(*equation)) collect(*equation);
    std::sort(unknowns_.begin(), unknowns_.end(), [](auto* a, auto* b) { return a->Number() < b->Number(); });
    unknowns_.erase(std::unique(unknowns_.begin(), unknowns_.end()), unknowns_.end());
}

void DPKIntHRigidification::freeAll() {
    for (const Edge& edge : edges_)
        if (edge.isViolated) isFree_[edge.first] = isFree_[edge.second] = true;
}

void DPKIntHRigidification::freeNear() {
    const auto keepFrame = [this] {
        for (const Edge& edge : edges_) // an axis doesn't turn about a centre that stays
            if (edge.constraint->IsInner() && isTopLevel(edge)) isFree_[edge.first] = isFree_[edge.second] = true;
        if (frame_ >= 0) isFree_[frame_] = false;
    };
    keepFrame();
    while (freeWhatChanges()) keepFrame();
    for (int ring = 0; ring < rings_; ++ring) {
        const std::vector<char> inner = isFree_;
        for (const Edge& edge : edges_)
            if (inner[edge.first] || inner[edge.second]) isFree_[edge.first] = isFree_[edge.second] = true;
        keepFrame();
        while (freeWhatChanges()) keepFrame();
    }
}

// An unknown that is measured at a free object changes, and so does all that measures it. True when that is more.
bool DPKIntHRigidification::freeWhatChanges() {
    const std::size_t known = changing_.size();
    for (const Edge& edge : edges_) {
        if (!isTopLevel(edge)) continue;
        for (int i = 0; i < edge.constraint->VariableCount(); ++i) {
            const DPKIntVariable* variable = edge.constraint->Variable(i);
            if (!variable->IsActive() && changing_.insert(variable).second)
                follow({variable->EngConstraints().begin(), variable->EngConstraints().end()});
        }
    }
    for (const Edge& edge : edges_)
        if (!isTopLevel(edge) && isChanging(*edge.constraint)) isFree_[edge.first] = isFree_[edge.second] = true;
    return changing_.size() > known;
}

// Again and again the member with the most violated constraints that no free one touches yet; of equals the first.
void DPKIntHRigidification::freeCover() {
    std::vector<std::vector<int>> violatedOf(memberCount());
    for (int i = 0; i < static_cast<int>(edges_.size()); ++i)
        if (edges_[i].isViolated) {
            violatedOf[edges_[i].first].push_back(i);
            if (edges_[i].second != edges_[i].first) violatedOf[edges_[i].second].push_back(i);
        }
    const auto openCount = [&](int member) {
        const auto& own = violatedOf[member];
        return static_cast<int>(
            std::count_if(own.begin(), own.end(), [this](int e) { return !isTopLevel(edges_[e]); }));
    };
    std::priority_queue<std::pair<int, int>> byCount; // the count, and the member negated; counts only fall
    for (int i = 0; i < memberCount(); ++i)
        if (!violatedOf[i].empty()) byCount.push({openCount(i), -i});
    while (!byCount.empty()) {
        const auto [count, negated] = byCount.top();
        byCount.pop();
        const int now = openCount(-negated);
        if (now == count && now > 0)
            isFree_[-negated] = true;
        else if (now > 0)
            byCount.push({now, negated});
    }
}

// --- the reduced problem --------------------------------------------------------------------------------------------

void DPKIntHRigidification::buildReduced() {
    // Members that are joined by constraints which hold, and are free on neither side, form a group.
    DPKGroups joined(memberCount());
    for (const Edge& edge : edges_)
        if (!isTopLevel(edge)) joined.Join(edge.first, edge.second);
    if (free_ == Free::Near)
        for (int i = 0, held = frame_; i < memberCount(); ++i) {
            if (isFree_[i]) continue;
            if (held >= 0) joined.Join(held, i);
            held = i;
        }

    std::vector<int> sizes(memberCount());
    for (int i = 0; i < memberCount(); ++i) ++sizes[joined.Find(i)];
    std::vector<DPKCluster*> groups(memberCount());
    for (int i = 0; i < memberCount(); ++i) {
        const int root = joined.Find(i);
        if (sizes[root] > 1 && !groups[root]) {
            groups[root] = tree_.NewCluster(DPKClusterRigidSet);
            reduced_->AddMember(groups[root]);
        }
        (groups[root] ? groups[root] : reduced_)->AddMember(member(i));
    }
    for (DPKCluster* group : reduced_->Subclusters()) group->Solve();

    for (const Edge& edge : edges_)
        if (isTopLevel(edge)) reduced_->AddConstraint(edge.constraint);
    for (DPKIntEngConstraint* equation : cluster_.EngConstraints())
        if (cluster_.Heeds(*equation) && isChanging(*equation)) reduced_->AddEngConstraint(equation);
    for (DPKIntVariable* variable : unknowns_)
        if (!changing_.contains(variable)) variable->SetCurrentActive(1); // frozen as well
}

void DPKIntHRigidification::takeSolution() {
    for (int i = 0; const DPKIntGeoObject* object : cluster_.GeoObjects())
        reduced_->GetObjectValues(object, &cluster_.GeoObjectValues(i++));
    for (int i = 0; const DPKCluster* part : cluster_.Subclusters()) {
        DPKValues values;
        reduced_->GetObjectValues(part, &values);
        cluster_.SubclusterValues(i++) = values.motion;
    }
}

// --- members by number ----------------------------------------------------------------------------------------------

int DPKIntHRigidification::memberCount() const {
    return static_cast<int>(cluster_.GeoObjects().size() + cluster_.Subclusters().size());
}

int DPKIntHRigidification::memberIndex(const DPKIntGeoObject* object) const { return cluster_.MemberIndex(object); }

DPKIntGeoObject* DPKIntHRigidification::member(int index) const {
    const int objects = static_cast<int>(cluster_.GeoObjects().size());
    return index < objects ? cluster_.GeoObjects()[index] : cluster_.Subclusters()[index - objects];
}
