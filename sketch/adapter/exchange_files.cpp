// Saving the solver's model, and new shapes for a loaded one.

#include "sketch/adapter/OCDPKSolver.h"

#include <Standard_Failure.hxx>

#include <algorithm>
#include <cmath>

// Saves the context alone; the shapes have to be made anew on loading.
int OCDPKSolver::SaveToFile(const char* path) { return DPKSaveContextToFile(context_, path) == DPK_OK; }

int OCDPKSolver::LoadFromFile(const char* path) {
    const DPKContext loaded = DPKLoadContextFromFile(path, AnswerCurveRequest);
    // Taken before the check, so that the curves of a failed load are dropped with this vector.
    std::vector<std::unique_ptr<OCDPKCurve>> curves = TakeLoadedCurves();
    if (!loaded) return 0;

    // The old model goes only once the new one is there; a failed load leaves everything as it
    // was.
    DPKRemoveContext(context_);
    context_ = loaded;
    DPKSetAbortCallback(context_, abortCallback_, abortData_);
    // These tables are keyed by handles and shapes of the removed context, so they must be empty
    // before the walk fills them.
    handles_.clear();
    records_.clear();
    dependencies_.clear();
    moved_.clear();
    ClearChanged();
    for (DPKHandle object = GetFirstGeometry(); object; object = GetNextGeometry()) {
        // The address in the user data tells which curve belongs to the object. Curves already
        // moved out are null and skipped.
        const auto curve = std::find_if(curves.begin(), curves.end(), [&](const auto& each) {
            return each && each.get() == DPKGetObjectUserData(context_, object);
        });
        // Comes before AddLoadedShape, because MakeLoadedShape finds the curve through the record.
        if (curve != curves.end()) records_[object].curve = std::move(*curve);
        AddLoadedShape(object);
    }
    return 1;
}

void OCDPKSolver::AddLoadedShape(DPKHandle object) {
    TopoDS_Shape shape;
    try {
        shape = MakeLoadedShape(object);
    } catch (const Standard_Failure&) {
        // Values that make no shape: the object stays in the solver without one.
    }
    if (!shape.IsNull()) AddRecord(object, shape);
}

TopoDS_Shape OCDPKSolver::MakeLoadedShape(DPKHandle object) {
    const auto param = [&](uint32_t index) { return DPKGetObjectParam(context_, object, index); };
    const int count = DPKGetObjectParamCount(context_, object);
    // One unusable value gives a null shape, before any geometry is built from it.
    for (int i = 0; i < count; ++i)
        if (!std::isfinite(param(i)) || !IsUsableValue(param(i))) return {};

    switch (DPKGetObjectType(context_, object)) {
    case DPK_POINT:
        return MakeVertex(Place(object), face_);
    case DPK_LINE:
        return MakeLineEdge(Place(object), gp_Dir2d(param(2), param(3)), face_);
    case DPK_CIRCLE:
        // A full turn, since the solver has no ends for it.
        return MakeCircleEdge(Place(object), param(2), 0, 2 * pi, face_);
    case DPK_ELLIPSE: {
        double major = param(4), minor = param(5), angle = std::atan2(param(3), param(2));
        // Must come before the edge is made, which needs the larger radius as major.
        NormaliseEllipseRadii(major, minor, angle);
        return MakeEllipseArcEdge(Place(object), major, minor, angle, 0, 2 * pi, face_);
    }
    default: {
        const Record* record = Find(object);
        return record && record->curve ? record->curve->MakeEdge(context_, object, face_) : TopoDS_Edge();
    }
    }
}
