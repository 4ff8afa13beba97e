/*
 * Fills the box afresh through Compute, applies dashes and colour, then takes the bounds of the
 * finished drawing; previews stay yellow.
 */
#include "sketch/view/CDPKTestAISShape.h"

void CDPKTestAISShape::Update() {
    box_ = {};
    Compute(box_);
    if (isDashed_) {
        box_.type = LineType::Dashed;
        box_.width = LineWidth::Thin;
    }
    box_.color = isPreview ? int(Yellow) : color_;
    box_.UpdateBounds();
}

void CDPKTestAISShape::SetColor(int color) {
    color_ = color;
    if (!isPreview) box_.color = color;
}
