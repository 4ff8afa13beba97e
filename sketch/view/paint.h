#pragma once
// Draws a sketch, for windows, pictures and tests alike.

#include "sketch/view/CDPKTestSession2DInteractiveContext.h"
#include "sketch/view/Grid.h"

#include <QColor>

class QPainter;

// On a light background, what would vanish there gets a darker shade.
QColor ShadeOf(int color, const QColor& background);
inline const QColor matraGray(0x33, 0x33, 0x33);

// Of a symbol's text, in millimetres.
double TextWidth(const std::string& text);

struct PaintedObject {
    const CDPKTestGraphic2dDimensionBox* box;
    int color;
};
void PaintObjects(QPainter& painter, const ViewMapping& view, const std::vector<PaintedObject>& objects,
                  const QColor& background);
// Background, grid and everything displayed, without what changes with the pointer.
void PaintSketch(QPainter& painter, const ViewMapping& view, const Grid& grid,
                 const ISession2D_InteractiveContext& context, const QColor& background);
// The rest: what lies on top, lights up under the pointer or is being drawn.
void PaintPassing(QPainter& painter, const ViewMapping& view, const CDPKTestSession2DInteractiveContext& context,
                  const QColor& background);
