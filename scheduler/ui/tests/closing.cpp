// How the program begins with a file, and ends in the middle of a search.

#include "scheduler/ui/tests/support/Program.h"

using desktop::BoxAnswer;

// Saves a project and its workspace, starts the program again from the workspace file and then
// closes the main window twice while a search runs. Message boxes and file dialogs are answered
// from queues, so the answers must be filled in before the step that asks.
TEST_F(Program, StartsWithAFileAndClosesDuringASearch) {
    QXUISession& made = newProject();
    made.getProject()->getMainJob().setDescr("Two lines of text");
    // The files are taken in the order of the two saves below, the project first and the workspace
    // second.
    boxes->files = {file("data.qxp"), file("start.qxw")};
    ASSERT_TRUE(made.saveProject(true));
    ASSERT_TRUE(app().getWorkspace()->DoSave({}));
    app().closeWorkspace();
    settle();

    // The path begins with a slash and is no switch.
    ASSERT_TRUE(app().start({"-Descriptions", file("start.qxw")}));
    ASSERT_TRUE(app().getActiveProject());
    QStringList titles;
    for (desktop::ChildFrame* frame : app().getFrame()->GetFrames()) titles << frame->windowTitle();
    EXPECT_EQ(titles.size(), 2);
    EXPECT_TRUE(titles.contains("Description of " + app().getActiveProject()->GetTitle() + "[*]"))
        << titles.join('|').toStdString();

    QXUISession& session = *app().getActiveProject();
    // Twelve jobs of length 1 and an end anywhere from 0 to 50 allow so many schedules that the
    // search is still busy when the window closes.
    for (int i = 0; i < 12; ++i)
        session.getProject()->createJob(nullptr).getSlots().getAt(durationSlot)->setValue(TIValue(1));
    session.getProject()->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 50}));
    IQXProfile& profile = session.getProject()->createProfile();
    profile.setMaxSolutions(1'000'000'000);
    session.getProject()->setActiveProfile(profile);
    session.startSearch(true);
    ASSERT_TRUE(QTest::qWaitFor([&] { return session.getSolutions().size() > 2; }, 20'000));

    boxes->answers = {BoxAnswer::Cancel};
    EXPECT_FALSE(app().getFrame()->close());
    EXPECT_TRUE(session.isSearching());
    // "Yes" stops the search and saves what it found.
    boxes->answers = {BoxAnswer::Yes, BoxAnswer::No};
    EXPECT_TRUE(app().getFrame()->close());
    settle();
    EXPECT_EQ(app().getWorkspace(), nullptr);
    QFile saved(file("data.qxp"));
    ASSERT_TRUE(saved.open(QIODevice::ReadOnly));
    // The jobs were added after the first save, so this name can only come from the save on
    // closing.
    EXPECT_TRUE(saved.readAll().contains("Job12"));
}
