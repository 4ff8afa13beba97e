#pragma once
// What moves along when a label is dragged, each with its tool: what is held together by rigid sets, the points of a
// spline, the edge at a dragged end.

#include "sketch/adapter/shapes.h"
#include "sketch/app/CDPKTestDoc.h"

#include <TDF_LabelMap.hxx>

#include <vector>

class DraggedParts {
public:
    // The document, and where the pointer grabs.
    DraggedParts(CDPKTestDoc& document, const gp_XY& grabbed);

    // Several: the label is dragged together with others.
    void Add(const TDF_Label& label, bool several) { Add(label, several, Origin::Selected); }

    std::vector<LiveTool> TakeTools() { return std::move(tools_); }
    // Solver objects to move in a drag under constraints.
    std::vector<DPKHandle> TakeMovedHandles() { return std::move(movedHandles_); }

private:
    using Tool = std::unique_ptr<CDPKTestDraggingShape>;
    // How a label came into the drag.
    enum class Origin { Selected, InRigidSet, OfSpline };

    void Add(const TDF_Label& label, bool several, Origin origin);
    void AddEdge(const TDF_Label& label, const TopoDS_Shape& edge);
    void AddEnd(const TDF_Label& label, bool several);
    void AddMovedEnd(const TDF_Label& edge, const TopoDS_Shape& shape, const std::vector<TDF_Label>& labels,
                     const TDF_Label& moved, bool several);
    void AddSplinePoints(const TDF_Label& spline, const TopoDS_Shape& shape, const std::vector<TDF_Label>& labels,
                         const TDF_Label& picked, bool several);

    bool IsHeld(const TDF_Label& label) const { return held_.Contains(label); }
    // The tool shows one label; in a drag under constraints the solver moves another, or several.
    void Hold(const TDF_Label& shown, const TDF_Label& moved, Tool tool);
    void MoveInSolver(const TDF_Label& label);

    Tool Translate(const TopoDS_Shape& shape) const;
    Tool Follow(const TopoDS_Shape& vertex) const;

    CDPKTestDoc& document_;
    const TDF_Label sketch_;
    const TopoDS_Face face_;
    const bool constrained_;
    const double x_, y_;
    TDF_LabelMap sets_, held_; // that are in the drag already
    std::vector<LiveTool> tools_;
    std::vector<DPKHandle> movedHandles_;
};
