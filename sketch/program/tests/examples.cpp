// The sketches that come with the program.

#include "sketch/app/commands.h"
#include "sketch/program/tests/support/ProgramTest.h"

namespace {

// Opens the two example documents and checks that a calculation leaves the outline's text as it
// was and turns nothing red. Then drags the crank of one of them through a full turn while the
// solver follows the mouse.
class Examples : public ProgramTest {};

TEST_F(Examples, AreSolvedAndFreeOfConflicts) {
    for (const char* name : {"crank.dpk", "lever.dpk"}) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(App().OpenDocumentFile(QStringLiteral(EXAMPLES "/") + QLatin1String(name)));
        Settle();
        QStringList before, after;
        for (int i = 0; i < static_cast<int>(Outline().GetLines().size()); ++i) before << Outline().GetText(i);
        Do(CalculateCommand);
        for (int i = 0; i < static_cast<int>(Outline().GetLines().size()); ++i) after << Outline().GetText(i);
        // Joined into one text, so that a failure shows both outlines whole.
        EXPECT_EQ(before.join('\n').toStdString(), after.join('\n').toStdString());
        for (const auto& object : View().GetContext().GetDisplayed()) EXPECT_NE(object->GetBox().color, Red);
    }
}

TEST_F(Examples, TheCrankTurnsAndItsSliderFollows) {
    ASSERT_TRUE(App().OpenDocumentFile(QStringLiteral(EXAMPLES "/crank.dpk")));
    Settle();
    const auto find = [](const char* name) {
        for (const TDF_Label& label : CollectChildLabels(Sketch().GetSketchLabel()))
            if (GetLabelName(label) == QLatin1String(name)) return label;
        throw std::logic_error(name);
    };
    const TDF_Label pin = Part(find("Crank"), 1), slider = Part(find("Rod"), 1);
    const gp_Pnt2d before = At(pin);
    Do(CalculateCommand);
    EXPECT_LT(At(pin).Distance(before), 1e-6) << "it is solved";

    Do(IncrementalSolving);
    Do(MoveUnderconstrained);
    const double start = std::atan2(before.Y(), before.X());
    Press(before.X(), before.Y());
    for (int i = 1; i <= 60; ++i) {
        // Steps of 6 degrees from where the pin lies, so the first move is no jump.
        const double angle = start + i * 2 * pi / 60;
        Move(30 * std::cos(angle), 30 * std::sin(angle));
        // The rod's length and the slider's line must hold at each step: with the pin at (0, 30),
        // the slider lies at the square root of 6400 - 900, about 74.2, from the origin on the x
        // axis.
        ASSERT_NEAR(At(pin).Distance(At(slider)), 80, 1e-4);
        ASSERT_NEAR(At(slider).Y(), 0, 1e-4);
        ASSERT_LT(At(pin).Distance({30 * std::cos(angle), 30 * std::sin(angle)}), 1e-2);
    }
    Release(before.X(), before.Y());
    EXPECT_TRUE(boxes->said.empty()) << boxes->said.join("\n").toStdString();
}

} // namespace
