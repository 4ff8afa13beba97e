#pragma once
// A tool: turns mouse positions and clicks into the shapes of a new or moved object.
//
// A tool never writes the document. It keeps a list of preview shapes, the result first and what is only drawn after
// it; once Click says that the tool has finished, the document makes labels of the result shapes, or puts the first one
// in the place of the moved shape.

#include <TDF_Label.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shape.hxx>
#include <gp_Pnt2d.hxx>

#include <QString>

#include <memory>
#include <vector>

struct PreviewShape {
    TopoDS_Shape shape;
    bool auxiliary; // only drawn: centre marks, axes, foci
};

class CDPKTestDraggingShape {
public:
    CDPKTestDraggingShape(const TDF_Label& sketch, const TopoDS_Face& face) : face_(face), sketch_(sketch) {}
    virtual ~CDPKTestDraggingShape() = default;
    CDPKTestDraggingShape(const CDPKTestDraggingShape&) = delete;
    CDPKTestDraggingShape& operator=(const CDPKTestDraggingShape&) = delete;

    // True when the preview was rebuilt.
    virtual bool MouseMove(double x, double y) = 0;
    // Goes one step on; true when the tool has finished.
    virtual bool Click() = 0;
    virtual int GetPromptId() const = 0;
    // The ends of the result are objects of their own.
    virtual bool CreatesEndVertices() const { return false; }
    // Null when the tool creates.
    virtual TopoDS_Shape GetMovedShape() const { return {}; }
    // The parts of the moved shape that move with it.
    virtual std::vector<TopoDS_Shape> GetPreviewShapes() const { return {}; }
    // For each label made from the preview shape at that index.
    virtual void ContextCommand(const TDF_Label& /*created*/, int /*index*/) {}
    virtual bool IsRebuildingSpline() const { return false; }
    // How far the mouse has come from where it grabbed the shape.
    virtual gp_XY GetDragPoint(double /*x*/, double /*y*/) const { return {0, 0}; }

    // New objects go below this label.
    const TDF_Label& GetSketchLabel() const { return sketch_; }
    const std::vector<PreviewShape>& GetPreview() const { return preview_; }
    void AddPreview(const TopoDS_Shape& shape, bool auxiliary = false) { preview_.push_back({shape, auxiliary}); }
    void ClearPreview() { preview_.clear(); }
    void ReplacePreview(std::size_t index, const TopoDS_Shape& shape) { preview_[index].shape = shape; }

protected:
    TopoDS_Face face_;

private:
    TDF_Label sketch_;
    std::vector<PreviewShape> preview_;
};

// A tool at work, and what it drags.
struct LiveTool {
    std::unique_ptr<CDPKTestDraggingShape> tool;
    TDF_Label label; // of the dragged object; null in tools that create
    QString name;
};
