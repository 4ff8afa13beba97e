// Keys as a real display reports them.

#include "desktop/tests/support/RealDisplay.h"
#include "sketch/program/tests/support/ProgramTest.h"

#include <optional>

namespace {

class Keyboard : public ProgramTest {
protected:
    static void SetUpTestSuite() {
        display.emplace();
        ProgramTest::SetUpTestSuite();
    }
    static void TearDownTestSuite() {
        ProgramTest::TearDownTestSuite();
        display.reset();
    }
    static inline std::optional<RealDisplay> display;
};

TEST_F(Keyboard, TheKeypadOpensAndClosesBranchesOfTheOutline) {
    Add(MakeSegmentEdge({0, 0}, {10, 0}, Sketch().GetSketchFace()));
    ASSERT_TRUE(QTest::qWaitForWindowActive(&Main()));
    Outline().setFocus();
    Outline().GoTo(1, {});
    ASSERT_EQ(Outline().GetLines().size(), 3u);
    display->Press(RealDisplay::KeypadPlus);
    EXPECT_TRUE(QTest::qWaitFor([] { return Outline().GetLines().size() == 5; }));
    display->Press(RealDisplay::KeypadMinus);
    EXPECT_TRUE(QTest::qWaitFor([] { return Outline().GetLines().size() == 3; }));
}

} // namespace
