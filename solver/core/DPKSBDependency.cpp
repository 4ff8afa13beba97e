#include "solver/core/DPKSBDependency.h"

#include "solver/core/DPKIntModel.h"

#include <algorithm>

namespace {

// The frame of the drawing stays where it is; what isn't tied to it stays as near as it can to where it was.
Geo2DMotion placementOf(DPKCluster& cluster) {
    DPKValues frame;
    if (const DPKCluster* drawing = cluster.Context()->GetFrameCluster())
        if (cluster.GetObjectValues(drawing, &frame)) return Geo2DInverseMotion(&frame.motion);
    return cluster.GetReferenceFrame();
}

} // namespace

std::vector<DPKCluster*> DPKSBDependency::PlainClusters() const {
    std::vector<DPKCluster*> clusters;
    for (const Component& component : components_)
        if (component.dependencies.empty()) clusters.push_back(component.cluster);
    return clusters;
}

void DPKSBDependency::ReplaceCluster(DPKCluster* old, DPKCluster* replacement) {
    if (old == replacement) return;
    old->ReplaceBy(replacement);
    for (Component& component : components_)
        if (component.cluster == old) component.cluster = replacement;
}

int DPKSBDependency::Place(DPKCluster& cluster) {
    placements_.resize(components_.size());
    std::vector<char> isNew(components_.size());
    int result = DPKDone;
    for (std::size_t i = 0; i < components_.size(); ++i) {
        const Component& component = components_[i];
        const auto& sources = component.sources;
        isNew[i] = !component.cluster->IsSolved() || std::any_of(sources.begin(), sources.end(), [&](int source) {
            return source >= 0 && isNew[source];
        });
        if (isNew[i] && !component.dependencies.empty())
            if (const int refused = refreshCurves(component)) return refused;
        const int solved = component.cluster->Solve();
        if (solved != DPKDone && solved != DPKNotSolved) return solved;
        if (solved == DPKNotSolved) result = solved;
        placements_[i] = placementOf(*component.cluster);

        for (const Hanging& hanging : component.hanging) {
            DPKValues moved;
            if (!component.cluster->GetObjectValues(hanging.body, &moved)) continue;
            Geo2DComposeMotion(&moved.motion, &placements_[i]);
            for (const int other : hanging.group) Geo2DComposeMotion(&placements_[other], &moved.motion);
        }
    }
    for (std::size_t i = 0; i < components_.size(); ++i)
        cluster.SubclusterValues(cluster.SubclusterIndexOf(components_[i].cluster)) = placements_[i];
    return result;
}

int DPKSBDependency::refreshCurves(const Component& component) {
    const DPKIntModel& context = *component.cluster->Context();
    for (std::size_t i = 0; i < component.dependencies.size(); ++i) {
        if (!takeSolvedValues(*component.dependencies[i], component.sources[i])) continue;
        DPKGeometryModel* source = component.dependencies[i]->SourceObject();
        if (source->UpdateFromSolution(context.LinearTolerance(), context.AngularTolerance())) source->SetMoved();
    }
    std::vector<DPKGeometryModel*> curves;
    for (const DPKIntDependency* dependency : component.dependencies)
        if (std::find(curves.begin(), curves.end(), dependency->DependentObject()) == curves.end())
            curves.push_back(dependency->DependentObject());
    for (DPKGeometryModel* curve : curves) {
        Geo2DMotion motion;
        curve->GetMotion(motion);
        curve->SetMoved();
    }
    for (DPKGeometryModel* curve : curves)
        for (int i = 0; i < curve->GetConstraintCount(); ++i)
            if (const int refused = curve->GetConstraintModel(i).InitFromGeometry()) return refused;
    for (const Hanging& hanging : component.hanging) hanging.body->NotifyChanged();
    component.cluster->NotifyChanged();
    return DPKDone;
}

// The internal objects of what a curve depends on; false when the component doesn't place them.
bool DPKSBDependency::takeSolvedValues(const DPKIntDependency& dependency, int source) {
    if (source < 0) return false; // fixed in the drawing
    const DPKGeometryModel& object = *dependency.SourceObject();
    for (int i = 0; i < object.GetIntObjectCount(); ++i) {
        DPKIntGeoObject* part = object.GetIntObject(i, true);
        DPKValues values;
        if (!components_[source].cluster->GetObjectValues(part, &values)) return false;
        part->Transform(&values, placements_[source]);
        part->SetValues(values);
    }
    return true;
}

int DPKSBDependency::Move(DPKCluster&, std::span<DPKIntGeoObject* const>, const Geo2DMotion&) { return DPKFailed; }
