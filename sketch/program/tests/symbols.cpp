// Symbols of constraints in the window.

#include "sketch/program/tests/support/ProgramTest.h"

namespace {

class Symbols : public ProgramTest {};

TEST_F(Symbols, EveryKindHasOneThatCanBePicked) {
    const std::vector<TDF_Label> constraints = FillGallery();
    for (std::size_t i = 0; i < constraints.size(); ++i) {
        SCOPED_TRACE(GetConstraintTypes()[i].GetName().toStdString());
        const CDPKTestAISShape* symbol = View().GetContext().FindLabel(constraints[i]);
        ASSERT_TRUE(symbol);
        const CDPKTestGraphic2dDimensionBox& box = symbol->GetBox();
        EXPECT_EQ(box.color, Green);

        // Somewhere on what keeps its size.
        const ViewMapping& view = View().GetMapping();
        gp_XY pixel;
        if (box.text) {
            pixel = box.text->InWindow(view).Centre();
        } else if (!box.marks.empty()) {
            pixel = box.marks.back().InWindow(view);
        } else {
            const CDPKTestGraphic2dUnscalable& part = *box.VisibleParts(view)[0];
            const gp_XY end = part.strokes.back().to * view.PixelsPerMillimetre();
            pixel = view.ToWindow(part.anchor) + gp_XY(end.X(), -end.Y());
        }
        const gp_XY place = view.ToSketch(pixel);
        Click(place.X(), place.Y());
        EXPECT_TRUE(IsLit(constraints[i]));
        EXPECT_EQ(Sketch().GetSelection().size(), 1u);
    }
}

} // namespace
