// The user logs off, or somebody ends the program by a signal, while something isn't saved. On a real X server, with a
// session manager.

#include "desktop/Application.h"
#include "desktop/Dialog.h"
#include "desktop/Document.h"
#include "desktop/DocumentTemplate.h"
#include "desktop/MainFrame.h"
#include "desktop/View.h"
#include "desktop/tests/support/Answers.h"
#include "desktop/tests/support/SessionManager.h"
#include "desktop/tests/support/XServer.h"

#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <thread>

using namespace desktop;

namespace {

// Each test gets an application with a visible window and one changed document, so that leaving
// has something to ask about. The X server and the session manager are made once and serve the
// whole suite.
class Leaving : public testing::Test {
protected:
    static void SetUpTestSuite() {
        server = std::make_unique<XServer>();
        manager = std::make_unique<SessionManager>();
    }
    static void TearDownTestSuite() {
        manager.reset();
        server.reset();
    }
    void SetUp() override {
        QSettings::setPath(QSettings::IniFormat, QSettings::UserScope, folder.path());
        app = std::make_unique<Application>(argc, argv, "Tests", "Program", 4);
        auto installed = std::make_unique<Answers>();
        // Kept because the ownership passes on in the next line, while the tests still set the
        // answers and read what was said.
        boxes = installed.get();
        InstallBoxes(std::move(installed));
        app->SetMainFrame(std::make_unique<MainFrame>());
        DocumentTemplate& kind = app->AddTemplate(std::make_unique<DocumentTemplate>(
            DocumentTexts::Parse("\nNote\n\nNotes (*.note)\n.note\nNote\nNote"),
            [] { return std::make_unique<Document>(); }, [] { return std::make_unique<View>(); }));
        document = kind.OpenDocumentFile();
        document->SetModified();
        app->GetMainFrame()->show();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(app->GetMainFrame()));
    }
    void TearDown() override {
        app->CloseAllDocuments();
        // Without this turn the windows would still be waiting for their deletion when the
        // application goes.
        QTest::qWait(0); // closed windows go with the next events
        InstallBoxes(nullptr);
        app.reset();
    }

    // The request waits on a thread of its own, since this one has to go on handling events for
    // the application to answer it. -1 stands for no answer yet, 1 for consent.
    bool logOff() {
        std::atomic<int> answer = -1;
        std::thread desktop([&] { answer = manager->askToLogOff(); });
        while (answer == -1) QTest::qWait(1);
        desktop.join();
        return answer == 1;
    }
    // Two seconds is the longest wait; where the window is meant to stay, all of it passes.
    bool ends() {
        return QTest::qWaitFor([&] { return !app->GetMainFrame()->isVisible(); }, 2000);
    }

    static inline int argc = 1;
    static inline char name[] = "program", *argv[] = {name, nullptr};
    static inline std::unique_ptr<XServer> server;
    static inline std::unique_ptr<SessionManager> manager;
    QTemporaryDir folder;
    std::unique_ptr<Application> app;
    Answers* boxes = nullptr;
    Document* document = nullptr;
};

TEST_F(Leaving, LoggingOffAsksOnceAndCanBeCancelled) {
    // Cancel refuses the first log-off, No agrees to the second without saving. The count of
    // questions then stays at 2 while the programs end, as consent that was given isn't asked for
    // again.
    boxes->answers = {BoxAnswer::Cancel, BoxAnswer::No};
    EXPECT_FALSE(logOff());
    EXPECT_EQ(boxes->said.size(), 1);
    EXPECT_TRUE(logOff());
    EXPECT_EQ(boxes->said.size(), 2);
    EXPECT_TRUE(app->GetMainFrame()->isVisible()) << "others may still refuse";
    manager->endPrograms();
    EXPECT_TRUE(ends());
    EXPECT_EQ(boxes->said.size(), 2);
}

TEST_F(Leaving, WorkAfterARefusedLogOffCountsAgain) {
    boxes->answers = {BoxAnswer::No, BoxAnswer::Cancel};
    EXPECT_TRUE(logOff());
    // A key typed after the consent shows that the session went on, so the close that follows has
    // to ask anew, and Cancel keeps the window.
    QTest::keyClick(app->GetMainFrame(), Qt::Key_A);
    EXPECT_FALSE(app->GetMainFrame()->close());
    EXPECT_EQ(boxes->said.size(), 2);
}

TEST_F(Leaving, ASignalClosesTheDialogAndAsks) {
    // Cancel comes first, as it leaves the window and the changed document for the second round.
    for (const BoxAnswer answer : {BoxAnswer::Cancel, BoxAnswer::No}) {
        boxes->answers = {answer};
        boxes->said.clear();
        Dialog dialog("Properties", app->GetMainFrame());
        // Goes off inside the event loop of exec, so the signal arrives while the dialog is open.
        QTimer::singleShot(100, [] { raise(SIGTERM); });
        EXPECT_EQ(dialog.exec(), QDialog::Rejected);
        EXPECT_EQ(ends(), answer == BoxAnswer::No);
        EXPECT_EQ(boxes->said.size(), 1);
    }
}

} // namespace
