/*
 * Solves components in their order and redraws dependent curves when the geometry they come from
 * has moved. Place and Move both work in rounds: a component takes its redrawn curves, is solved,
 * and carries along the groups that its curves hang on. The rounds share placements_, which says
 * where components lie in the drawing, and isOutdated_, which says whose curves must be drawn
 * again. Many calls test a result as a truth value, so DPKDone has to be zero.
 */
#include "solver/core/DPKSBDependency.h"

#include "solver/core/DPKConstraintModel.h"
#include "solver/core/DPKGeometryModel.h"
#include "solver/core/DPKIntModel.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int mostRounds = 30;

// The frame of the drawing stays where it is; what isn't tied to it stays as near as it can to where it was.
Geo2DMotion placementOf(DPKCluster& cluster) {
    // The frame's motion says where the frame lies in the cluster, so the inverse brings it home:
    // if it lies 5 to the right there, the cluster goes 5 to the left.
    DPKValues frame;
    if (const DPKCluster* drawing = cluster.Context()->GetFrameCluster())
        if (cluster.GetObjectValues(drawing, &frame)) return Geo2DInverseMotion(&frame.motion);
    return cluster.GetReferenceFrame();
}

} // namespace

DPKSBDependency::DPKSBDependency(std::vector<Component> components)
    : components_(std::move(components)),
      placements_(components_.size()),
      followers_(components_.size()),
      isOutdated_(components_.size()) {
    // Numbers come in rising order, so a look at the last entry keeps followers unique: sources
    // {0, 1, 0} of component 2 enter 2 just once in followers_[0]. A component with a source of
    // its own follows itself, which followOwnSources needs.
    for (std::size_t i = 0; i < components_.size(); ++i)
        for (const int source : components_[i].sources)
            if (source >= 0 && (followers_[source].empty() || followers_[source].back() != i))
                followers_[source].push_back(i);
}

std::vector<DPKCluster*> DPKSBDependency::PlainClusters() const {
    std::vector<DPKCluster*> clusters;
    for (const Component& component : components_)
        if (component.dependencies.empty()) clusters.push_back(component.cluster);
    return clusters;
}

// Sources, groups and followers go by number, so they stay good; only the pointer changes.
void DPKSBDependency::ReplaceCluster(DPKCluster* old, DPKCluster* replacement) {
    if (old == replacement) return;
    old->ReplaceBy(replacement);
    for (Component& component : components_)
        if (component.cluster == old) component.cluster = replacement;
}

int DPKSBDependency::Place(DPKCluster& cluster) {
    isOutdated_.assign(components_.size(), true);
    int result = placeOnce(cluster);
    // A round may end with DPKDone and yet leave some cluster unsolved. Only then does another
    // follow, up to 30 in all with the first.
    for (int round = 1; round < mostRounds && result == DPKDone && !areAllSolved(); ++round)
        result = placeOnce(cluster);
    return result;
}

bool DPKSBDependency::areAllSolved() const {
    return std::all_of(components_.begin(), components_.end(),
                       [](const Component& component) { return component.cluster->IsSolved(); });
}

int DPKSBDependency::placeOnce(DPKCluster& cluster) {
    std::vector<char> isNew(components_.size());
    int result = DPKDone;
    for (std::size_t i = 0; i < components_.size(); ++i) {
        const Component& component = components_[i];
        // Only earlier components can be marked here, as the flags from this one on are still 0.
        // Sources in the component itself are left to followOwnSources.
        isNew[i] = !component.cluster->IsSolved() || isAnySourceIn(component, isNew);
        if (isNew[i] && !component.dependencies.empty())
            if (const int refused = refreshCurves(i)) return refused;
        const int solved = solve(i);
        // An unsolved component spoils the result but not the round, so the others still get their
        // places. Other codes end it at once, before any placement is written.
        if (solved != DPKDone && solved != DPKNotSolved) return solved;
        if (solved == DPKNotSolved) result = solved;
        if (isNew[i]) carryGroups(i); // what was carried before lies where it was carried to
        if (solved == DPKDone && isNew[i]) component.cluster->UpdateMembers(placements_[i]);
    }
    writePlacements(cluster);
    return result;
}

int DPKSBDependency::solve(std::size_t number) {
    DPKCluster& cluster = *components_[number].cluster;
    const int result = cluster.Solve();
    if (result != DPKDone && result != DPKNotSolved) return result; // parts of it may have no place yet
    placements_[number] = placementOf(cluster);
    return result == DPKDone ? followOwnSources(number) : result;
}

// A rigid set may hold some of a curve's points and what touches the curve: where it goes, the curve changes. They are
// solved in turns, each of which leaves less to do, until both rest.
int DPKSBDependency::followOwnSources(std::size_t number) {
    constexpr int mostTurns = 50;
    DPKCluster& cluster = *components_[number].cluster;
    // Each turn puts the sources where the cluster has them, draws the curves anew and solves
    // again, until no source moves beyond the tolerance.
    for (int turn = 0; turn < mostTurns; ++turn) {
        if (!moveOwnSources(number)) return DPKDone;
        // This marks the component itself too, since it is its own follower; otherwise
        // refreshCurves would leave its curves as they were.
        outdateFollowers(number);
        cluster.UpdateMembers(placements_[number]);
        if (const int refused = refreshCurves(number)) return refused;
        if (const int result = cluster.Solve()) return result;
        placements_[number] = placementOf(cluster);
    }
    return DPKNotSolved;
}

// False when they stay where they are, or there are none.
bool DPKSBDependency::moveOwnSources(std::size_t number) {
    const Component& component = components_[number];
    bool isAnyMoved = false;
    // There is no early exit, since each own source has to reach its solved place, not just the
    // first that moved.
    for (std::size_t i = 0; i < component.dependencies.size(); ++i)
        if (component.sources[i] == static_cast<int>(number))
            isAnyMoved |= takeSolvedSource(*component.dependencies[i], component.sources[i]);
    return isAnyMoved;
}

bool DPKSBDependency::isAnySourceIn(const Component& component, const std::vector<char>& marked) {
    return std::any_of(component.sources.begin(), component.sources.end(),
                       [&](int source) { return source >= 0 && marked[source]; });
}

// Where its curves have gone, the components go that they hang on.
void DPKSBDependency::carryGroups(std::size_t number) {
    outdateFollowers(number);
    const Component& component = components_[number];
    for (const Hanging& hanging : component.hanging) {
        DPKValues moved;
        if (!component.cluster->GetObjectValues(hanging.body, &moved)) continue;
        // Now it leads from the body's own frame into the drawing. The components of the group
        // make the same move on top of their placements: one shifted by 1 and carried by 3 ends up
        // at 4.
        Geo2DComposeMotion(&moved.motion, &placements_[number]);
        for (const int other : hanging.group) {
            Geo2DComposeMotion(&placements_[other], &moved.motion);
            outdateFollowers(other);
        }
    }
}

void DPKSBDependency::writePlacements(DPKCluster& cluster) const {
    for (std::size_t i = 0; i < components_.size(); ++i)
        cluster.SubclusterValues(cluster.SubclusterIndexOf(components_[i].cluster)) = placements_[i];
}

void DPKSBDependency::outdateFollowers(std::size_t number) {
    for (const std::size_t follower : followers_[number]) isOutdated_[follower] = true;
}

// Who is joined to several curves looks at all of them, so those that come later are drawn as well.
int DPKSBDependency::refreshCurves(std::size_t number) {
    // All sources must come before this component, so that they have a place: for number 3, a
    // later component with sources {0, 2} is drawn now, and one with source 3 waits. The frame's
    // -1 passes as well.
    const auto isDrawable = [number](const Component& later) {
        return std::all_of(later.sources.begin(), later.sources.end(),
                           [number](int source) { return source < static_cast<int>(number); });
    };
    for (std::size_t i = components_.size() - 1; i > number; --i)
        if (isOutdated_[i] && isDrawable(components_[i])) drawCurves(i);
    if (isOutdated_[number]) drawCurves(number);
    // This runs even when nothing was redrawn above. The first constraint that refuses ends the
    // call before the cluster is notified.
    for (DPKGeometryModel* curve : curvesOf(components_[number]))
        for (int i = 0; i < curve->GetConstraintCount(); ++i)
            if (const int refused = curve->GetConstraintModel(i).InitFromGeometry()) return refused;
    for (const Hanging& hanging : components_[number].hanging) hanging.body->NotifyChanged();
    components_[number].cluster->NotifyChanged();
    return DPKDone;
}

std::vector<DPKGeometryModel*> DPKSBDependency::curvesOf(const Component& component) {
    std::vector<DPKGeometryModel*> curves;
    for (const DPKIntDependency* dependency : component.dependencies)
        if (std::find(curves.begin(), curves.end(), dependency->DependentObject()) == curves.end())
            curves.push_back(dependency->DependentObject());
    return curves;
}

void DPKSBDependency::drawCurves(std::size_t number) {
    isOutdated_[number] = false;
    const Component& component = components_[number];
    // Own sources are left out, as moveOwnSources puts those in place.
    for (std::size_t i = 0; i < component.dependencies.size(); ++i)
        if (component.sources[i] >= 0 && component.sources[i] != static_cast<int>(number))
            takeSolvedSource(*component.dependencies[i], component.sources[i]);
    for (DPKGeometryModel* curve : curvesOf(component)) {
        Geo2DMotion motion;
        curve->GetMotion(motion);
        curve->SetMoved();
    }
}

// The geometry that a curve depends on goes where its component has it. True when that is elsewhere.
bool DPKSBDependency::takeSolvedSource(const DPKIntDependency& dependency, int component) {
    DPKGeometryModel& source = *dependency.SourceObject();
    const DPKCluster& cluster = *components_[component].cluster;
    // If the cluster doesn't hold one of the parts, the source counts as not moved.
    for (int i = 0; i < source.GetIntObjectCount(); ++i) {
        DPKIntGeoObject* part = source.GetIntObject(i, true);
        DPKValues values;
        if (!cluster.GetObjectValues(part, &values)) return false;
        part->Transform(&values, placements_[component]);
        part->SetValues(values);
    }
    const DPKIntModel& context = *cluster.Context();
    // Only this answer is returned. A shift within the tolerance doesn't count as a move, so the
    // turns in followOwnSources can come to rest.
    const bool isMoved = source.UpdateFromSolution(context.LinearTolerance(), context.AngularTolerance());
    source.UpdateFromSolution(0, 0); // how a curve runs depends on the last digits as well
    if (isMoved) source.SetMoved();
    return isMoved;
}

// In later rounds, what is dragged stays under the hand.
int DPKSBDependency::Move(DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects, const Geo2DMotion& motion) {
    for (std::size_t i = 0; i < components_.size(); ++i) placements_[i] = placementOf(*components_[i].cluster);
    // Unlike in Place, nothing is outdated at first: curves are redrawn only once the drag has
    // moved a source.
    isOutdated_.assign(components_.size(), false);
    int result = moveOnce(cluster, objects, motion, true);
    for (int round = 1; round < mostRounds && result == DPKDone && !areAllSolved(); ++round)
        result = moveOnce(cluster, objects, {}, false);
    // Even after a refusal, the placements reached so far are written.
    writePlacements(cluster);
    return result;
}

// Component by component, as in a solve: curves whose control points have moved are made anew and go with them, so they
// aren't dragged themselves.
int DPKSBDependency::moveOnce(const DPKCluster& cluster, std::span<DPKIntGeoObject* const> objects,
                              const Geo2DMotion& motion, bool isFirst) {
    std::vector<char> isNew(components_.size());
    for (std::size_t i = 0; i < components_.size(); ++i) {
        const Component& component = components_[i];
        DPKCluster& part = *component.cluster;
        const bool isRedrawn = isAnySourceIn(component, isNew);
        if (isRedrawn) {
            if (const int refused = refreshCurves(i)) return refused;
            // Here DPKNotSolved ends the round as well, where placeOnce would go on.
            if (const int refused = solve(i)) return refused;
            carryGroups(i);
            part.UpdateMembers(placements_[i]);
        }
        std::vector<DPKIntGeoObject*> moved;
        for (DPKIntGeoObject* object : objects) {
            const auto holds = [&](const Hanging& hanging) { return hanging.body->ContainsObject(object); };
            if (cluster.MemberHolding(object) != &part) continue;
            if (!isRedrawn || std::none_of(component.hanging.begin(), component.hanging.end(), holds))
                moved.push_back(object);
        }
        // The first round moves components that hold dragged objects, solved or not; later rounds
        // take up what is still unsolved. A redrawn component counts as new even when nothing more
        // is due, so that its followers are redrawn too.
        const bool isDue = isFirst ? !moved.empty() : !part.IsSolved();
        isNew[i] = isRedrawn || isDue;
        if (!isDue) continue;
        if (moved.empty()) {
            if (const int refused = solve(i)) return refused;
        } else {
            part.PrepareSolve(); // from where it lies in the drawing
            if (const int refused = part.MoveObjects(moved, motion)) return refused;
            // After PrepareSolve the part is solved from its place in the drawing, so without the
            // frame it needs no further motion. With the frame, the inverse brings it back as in
            // placementOf.
            DPKValues frame;
            placements_[i] = part.GetObjectValues(cluster.Context()->GetFrameCluster(), &frame)
                                 ? Geo2DInverseMotion(&frame.motion)
                                 : Geo2DMotion{};
            if (const int refused = followOwnSources(i)) return refused;
        }
        carryGroups(i);
        part.UpdateMembers(placements_[i]);
    }
    return DPKDone;
}
