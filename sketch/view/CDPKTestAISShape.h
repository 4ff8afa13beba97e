#pragma once
// Everything that a sketch shows is a presentation: it builds its drawing once from the geometry as it is. When that
// changes, the view makes a new presentation.

#include "sketch/view/CDPKTestGraphic2dDimensionBox.h"

#include <TopoDS_Shape.hxx>

#include <utility>
#include <vector>

class CDPKTestDoc;

class CDPKTestAISShape {
public:
    virtual ~CDPKTestAISShape() = default;
    CDPKTestAISShape(const CDPKTestAISShape&) = delete;
    CDPKTestAISShape& operator=(const CDPKTestAISShape&) = delete;

    void Update();
    // Previews keep theirs.
    void SetColor(int color);
    const CDPKTestGraphic2dDimensionBox& GetBox() const { return box_; }

protected:
    // How a preview of a tool looks, and which of its shapes are only drawn.
    CDPKTestAISShape(bool isPreview, bool isDashed) : isPreview(isPreview), isDashed_(isDashed) {}
    virtual void Compute(CDPKTestGraphic2dDimensionBox& box) const = 0;

    const bool isPreview;

private:
    friend class ISession2D_InteractiveContext;

    CDPKTestGraphic2dDimensionBox box_;
    int color_ = White;
    bool isDashed_;
    std::size_t place_ = 0; // in the context
    bool isSelected_ = false;
    bool isOnTop_ = false;
};

// The symbol of a constraint on these shapes. A constraint whose geometry gives no symbol shows nothing.
class CDPKTestAISConstraint : public CDPKTestAISShape {
public:
    CDPKTestAISConstraint(const CDPKTestDoc& document, std::vector<TopoDS_Shape> shapes, double value)
        : CDPKTestAISShape(false, false), document(document), shapes(std::move(shapes)), value(value) {}

protected:
    const CDPKTestDoc& document;
    const std::vector<TopoDS_Shape> shapes;
    const double value;

private:
    virtual void Draw(CDPKTestGraphic2dDimensionBox& box) const = 0;
    void Compute(CDPKTestGraphic2dDimensionBox& box) const final {
        box.isSymbol = true;
        Draw(box);
    }
};
