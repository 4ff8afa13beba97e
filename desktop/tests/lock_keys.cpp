/*
 * Checks that the panes of the main window show the lock keys as the X server has them, whatever
 * key events the window itself gets.
 */
#include "desktop/Application.h"
#include "desktop/MainFrame.h"
#include "desktop/tests/support/XServer.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

#include <X11/XKBlib.h>

using namespace desktop;

TEST(LockKeys, ShowAsTheDisplayHasThem) {
    // Declared before the application, which needs a display to connect to, and so destroyed after
    // it.
    const XServer server;
    const QTemporaryDir folder;
    QSettings::setPath(QSettings::IniFormat, QSettings::UserScope, folder.path());
    int argc = 1;
    char name[] = "program", *argv[] = {name, nullptr};
    Application app(argc, argv, "Tests", "Program", 4);
    app.SetMainFrame(std::make_unique<MainFrame>());
    MainFrame& frame = *app.GetMainFrame();
    frame.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&frame));
    EXPECT_EQ(frame.GetPaneText(CapsLockPane), "");

    Display* display = app.nativeInterface<QNativeInterface::QX11Application>()->display();
    constexpr unsigned numLock = Mod2Mask;
    // Switches both locks on in the server itself, without a key event.
    XkbLockModifiers(display, XkbUseCoreKbd, LockMask | numLock, LockMask | numLock);
    // Reaches the frame through Qt alone and leaves the server's locks as they are; it only gives
    // the frame an occasion to look.
    QTest::keyClick(&frame, Qt::Key_CapsLock);
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame.GetPaneText(CapsLockPane) == "CAP"; }));
    EXPECT_EQ(frame.GetPaneText(NumLockPane), "NUM");
    EXPECT_EQ(frame.GetPaneText(ScrollLockPane), "");
}
