// Keys as a real display reports them.

#include "desktop/tests/support/RealKeyboard.h"
#include "desktop/tests/support/XServer.h"
#include "sketch/program/tests/support/ProgramTest.h"

#include <optional>

namespace {

// Presses keypad keys through a display server of its own, so that they reach the program as real
// key events, and checks that a branch of the outline opens and closes.
class Keyboard : public ProgramTest {
protected:
    static void SetUpTestSuite() {
        // The program needs the server when it starts, so the server comes first; teardown goes
        // the other way round.
        server.emplace();
        keyboard.emplace();
        ProgramTest::SetUpTestSuite();
    }
    static void TearDownTestSuite() {
        ProgramTest::TearDownTestSuite();
        keyboard.reset();
        server.reset();
    }
    static inline std::optional<XServer> server;
    static inline std::optional<RealKeyboard> keyboard;
};

TEST_F(Keyboard, TheKeypadOpensAndClosesBranchesOfTheOutline) {
    Add(MakeSegmentEdge({0, 0}, {10, 0}, Sketch().GetSketchFace()));
    ASSERT_TRUE(QTest::qWaitForWindowActive(&Main()));
    Outline().setFocus();
    Outline().GoTo(1, {});
    ASSERT_EQ(Outline().GetLines().size(), 3u);
    keyboard->Press(RealKeyboard::KeypadPlus);
    // The key arrives through the server some time later, hence the wait.
    EXPECT_TRUE(QTest::qWaitFor([] { return Outline().GetLines().size() == 5; }));
    keyboard->Press(RealKeyboard::KeypadMinus);
    EXPECT_TRUE(QTest::qWaitFor([] { return Outline().GetLines().size() == 3; }));
}

} // namespace
