// The file manager starts the program anew for each file; the one that runs already opens it.

#include "scheduler/ui/tests/support/Program.h"

#include <QProcess>

namespace {

class SecondStart : public Program {
protected:
    static void SetUpTestSuite() {
        // Set before the program is set up, and inherited by the processes started below, so that
        // they look for each other in the test's folder.
        qputenv("XDG_RUNTIME_DIR", folder().path().toUtf8());
        Program::SetUpTestSuite();
        ASSERT_FALSE(app().HandOver()) << "this is the first one";
    }
    static QString storedWorkspace() {
        // Marked as unmodified, so that closing the workspace needn't ask about it.
        newProject().SetModified(false);
        EXPECT_TRUE(app().getWorkspace()->OnSaveDocument(file("day.qxw")));
        app().closeWorkspace();
        settle();
        return file("day.qxw");
    }
};

TEST_F(SecondStart, TheRunningProgramOpensTheFile) {
    const QString path = storedWorkspace();
    QProcess second;
    second.start("./qxui", {path});
    // qWaitFor() keeps the event loop running, without which this program couldn't answer the
    // second one.
    ASSERT_TRUE(QTest::qWaitFor([&] { return second.state() == QProcess::NotRunning; }, 20'000));
    EXPECT_EQ(second.exitCode(), 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return app().getWorkspace() != nullptr; }));
    EXPECT_EQ(app().getWorkspace()->GetPathName(), path);
}

TEST_F(SecondStart, AProgramThatDoesntAnswerKeepsNoFileFromOpening) {
    const QString path = storedWorkspace();
    QProcess second;
    second.start("./qxui", {path});
    EXPECT_FALSE(second.waitForFinished(6000)) << "it opens the file itself"; // meanwhile nothing answers here
    // Now events are handled again. A request that has waited since must not open the file here as
    // well.
    QTest::qWait(300);
    EXPECT_FALSE(app().getWorkspace()) << "two programs have it open";
    second.kill();
    second.waitForFinished();
}

} // namespace
