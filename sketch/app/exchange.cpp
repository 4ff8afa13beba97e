// Files that other programs read.

#include "desktop/Application.h"
#include "desktop/Boxes.h"
#include "desktop/Texts.h"
#include "sketch/app/CDPKTestDoc.h"
#include "sketch/app/ScriptRecorder.h"
#include "sketch/app/texts.h"

#include <array>

using desktop::GetText;
using desktop::ShowBox;

static void SayDone(SketchText text, bool partsAreWhole, int splines) {
    QString message = GetText(text);
    // Each addition begins with the full stop of the sentence before it, so the last one is closed
    // below only if something was added.
    if (partsAreWhole)
        message += QStringLiteral(".\nSegments and arcs are kept as whole lines and circles, their ends as points");
    if (splines) message += QStringLiteral(".\nSplines left out: %1. Such a file keeps only their points").arg(splines);
    if (partsAreWhole || splines) message += QLatin1Char('.');
    ShowBox(message, desktop::BoxIcon::Information);
}

bool CDPKTestDoc::ExportTo(const QString& path) {
    const desktop::WaitCursor wait;
    const std::string file = path.toStdString();
    // An incremental document has a living solver that can be saved as it is. Otherwise one is
    // made for this file alone and goes away on return.
    const std::unique_ptr<SketchSolver> own = IsIncremental() ? nullptr : solving_.MakeSolver();
    const bool saved = (own ? *own : *GetSolver()).GetAdapter().SaveToFile(file.c_str());
    // The script is written even when the solver's file failed.
    if (script_) script_->SaveToFile(file);
    if (!saved) {
        ShowBox(GetText(ExportFailed));
        return false;
    }
    int splines = 0;
    bool hasEnds = false;
    for (const TDF_Label& object : CollectChildLabels(sketch_)) {
        const TopoDS_Shape shape = GetLabelShape(object);
        // A constraint has children, too, the copies of its arguments. It has no shape of its own,
        // which keeps it from counting as an object with ends.
        if (IsSplineEdge(shape, face_))
            ++splines;
        else if (!shape.IsNull() && HasAttributedChildren(object))
            hasEnds = true;
    }
    SayDone(ExportSucceeded, hasEnds, splines);
    return true;
}

bool CDPKTestDoc::ImportFrom(const QString& path) {
    const desktop::WaitCursor wait;
    const AdapterPointer imported(OCDPKCreateSolver(face_));
    if (!imported->LoadFromFile(path.toStdString().c_str())) {
        ShowBox(GetText(ImportFailed));
        return false;
    }
    // Has to be asked before anything is taken in, as it decides between HintFilled and a plain
    // redraw.
    const bool wasEmpty = CollectChildLabels(sketch_).empty();
    int lost = 0;
    // A file without geometry opens no command and leaves the sketch as it is, but still counts as
    // imported.
    if (imported->GetGeometryCount() > 0) {
        CommandScope command(*this);
        solving_.EditApart([&] { lost = TakeImported(*imported); });
        SetModified();
        command.Commit();
        Notify(wasEmpty ? HintFilled : HintRedraw);
    }
    SayDone(ImportSucceeded, false, lost);
    return true;
}

// Splines have no shape: they are left out, and what refers to them.
int CDPKTestDoc::TakeImported(DPK_SolverEx& imported) {
    // Works in passes, because later ones look up labels made by earlier ones: first geometry,
    // then rigid sets without members, then constraints, and members last. Returns the number of
    // geometries without a shape. The caller has to hold the command.
    int lost = 0;
    std::unordered_map<DPKHandle, TDF_Label> labels;
    for (DPKHandle object = imported.GetFirstGeometry(); object; object = imported.GetNextGeometry())
        if (const TopoDS_Shape* shape = imported.FindShape(object))
            labels[object] = CreateShapeLabel(sketch_, *shape, false);
        else if (imported.IsGeometry(object)) // and no rigid set
            ++lost;
    // Every set gets its label before any reference is followed, so constraints can find sets, and
    // a set can be a member of one that comes earlier.
    for (DPKHandle set = imported.GetFirstRigidSet(); set; set = imported.GetNextRigidSet())
        labels[set] = AddRigidSetLabel();

    DPKTestConstraintKind kind{};
    double value = 0;
    std::array<DPKHandle, 4> objects{};
    for (DPKHandle constraint = imported.GetFirstConstraint(); constraint; constraint = imported.GetNextConstraint()) {
        if (!imported.GetConstraintInfo(constraint, kind, value, objects[0], objects[1], objects[2], objects[3]))
            continue;
        const CDPKTestConstrProp& type = GetConstraintType(kind);
        std::vector<ConstraintArgument> arguments;
        for (int i = 0; i < type.argumentCount; ++i)
            if (const auto label = labels.find(objects[i]); label != labels.end())
                arguments.push_back({GetLabelShape(label->second), GetLabelName(label->second)});
        // If an argument was left out, the list is too short and the whole constraint is dropped.
        // A constraint of two objects, one of them a spline, is not added. No command of its own,
        // since ImportFrom has one open.
        if (static_cast<int>(arguments.size()) == type.argumentCount) AddConstraint(type, value, arguments, false);
    }
    for (DPKHandle set = imported.GetFirstRigidSet(); set; set = imported.GetNextRigidSet())
        for (int i = 0; i < imported.GetRigidSetSize(set); ++i)
            if (const auto member = labels.find(imported.GetRigidSetMember(set, i)); member != labels.end())
                AddMember(labels[set], member->second);
    return lost;
}
