#pragma once
// A sketch as it is drawn, kept until something of it changes: what goes with the pointer is drawn over it at once.

#include "sketch/view/paint.h"

#include <QPixmap>

class SketchPicture {
public:
    SketchPicture(const ViewMapping& view, const Grid& grid) : view_(view), grid_(grid) {}

    // The part in sight, the grid or the background is another now.
    void Forget() { isValid_ = false; }
    const QPixmap& Draw(const ISession2D_InteractiveContext& context, double pixelRatio);

    QColor background = matraGray;

private:
    const ViewMapping& view_;
    const Grid& grid_;
    QPixmap picture_;
    unsigned revision_ = 0; // of the context
    bool isValid_ = false;
};
