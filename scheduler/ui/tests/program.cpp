// A planner's day: projects are made, saved and opened again, and windows come and go.

#include "desktop/commands.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/tests/support/files.h"
#include "scheduler/ui/tests/support/shop.h"

#include <QDialog>
#include <QDir>
#include <QTimer>
#include <QToolBar>

using desktop::BoxAnswer;

// The whole way of a plan: search, pick a solution in the tree, take its values into the project,
// close with saving, open again. The text dump taken before closing is compared with one taken
// after opening, so a value lost on the way shows up there.
TEST_F(Program, PlansSavesAndOpensAgain) {
    ASSERT_TRUE(app().Execute(cmdNewProject));
    QXUISession& session = *app().getActiveProject();
    EXPECT_FALSE(session.IsModified());
    addShop(session);
    ASSERT_TRUE(app().Execute(cmdExactSolutions));
    EXPECT_TRUE(session.isSearching());
    // Adding a job is disabled as long as the search runs, so the project can't change under it.
    EXPECT_FALSE(app().Query(cmdAddJob).enabled);
    waitForSearch(session);
    ASSERT_GE(session.getSolutions().size(), 2u);
    QTest::qWait(50); // a bar may appear in front of it
    const QTreeWidgetItem* found = items(session.getSolutions().back()->getName().str()).front();
    // The click goes to a point of the viewport, not to an item. If the item were scrolled out of
    // view, the click would miss it, hence the check of the rectangle first.
    const QPoint place = tree().visualItemRect(found).center();
    EXPECT_TRUE(tree().viewport()->rect().contains(place)) << "found, but out of sight";
    QTest::mouseClick(tree().viewport(), Qt::LeftButton, {}, place);
    QTest::mouseDClick(tree().viewport(), Qt::LeftButton, {}, place);
    // The click selects the solution and the double click opens it. The title detail of the active
    // window proves that it was this solution and no other.
    EXPECT_EQ(app().getActiveFrame()->GetTitleDetail(), ", " + toQString(session.getSolutions().back()->getName()));
    session.chooseSolution(*session.getSolutions().back());
    // The dump has to come after chooseSolution, so that it holds the chosen values and the
    // comparison below covers them too.
    const std::string before = TQXDump::of(*session.getProject());

    // A project in memory needs a place; so does the workspace.
    boxes->answers = {BoxAnswer::Yes, BoxAnswer::Yes};
    // Places are handed out in the order of the questions: the project gets day.qxp first, then
    // the workspace day.qxw. Two questions are expected in all, one for each.
    boxes->files = {file("day.qxp"), file("day.qxw")};
    ASSERT_TRUE(app().Execute(cmdCloseWorkspace));
    settle();
    EXPECT_EQ(app().getWorkspace(), nullptr);
    EXPECT_EQ(boxes->said.size(), 2) << boxes->said.join('|').toStdString();

    ASSERT_TRUE(app().OpenDocumentFile(file("day.qxw")));
    ASSERT_EQ(app().getWorkspace()->getSessions().size(), 1u);
    // Closing ended the old session, so the reference from the start of the test is no longer
    // used. Everything from here on is reached through the application.
    EXPECT_EQ(TQXDump::of(*app().getActiveProject()->getProject()), before);
    EXPECT_FALSE(app().getActiveProject()->IsModified());
    EXPECT_FALSE(app().getWorkspace()->IsModified());
    EXPECT_FALSE(items("Polish").isEmpty());
    ASSERT_EQ(app().getFrame()->GetFrames().size(), 1u);
    EXPECT_TRUE(app().getActiveFrame()->isMaximized());
}

TEST_F(Program, CancelKeepsAnUnsavedProject) {
    // The answer is Yes, but no file is waiting for the question about the place. That counts as
    // cancelling, and it must stop the whole closing: the same session object stays, still
    // modified.
    QXUISession& session = newProject();
    addShop(session);
    boxes->answers = {BoxAnswer::Yes}; // and no place is chosen
    app().Execute(cmdCloseWorkspace);
    settle();
    ASSERT_NE(app().getWorkspace(), nullptr);
    EXPECT_EQ(app().getActiveProject(), &session);
    EXPECT_TRUE(session.IsModified());
}

TEST_F(Program, WindowsGoProjectsStay) {
    QXUISession& session = newProject();
    addShop(session);
    // Closing the last window of a project doesn't close the project. The shop added above is
    // unsaved, yet nothing is asked, and a new window can be opened afterwards.
    for (desktop::ChildFrame* frame : session.GetFrames()) frame->close();
    settle();
    EXPECT_TRUE(session.GetFrames().empty());
    EXPECT_TRUE(app().getFrame()->findChild<QToolBar*>("Panes")->isHidden()) << "there are no panes";
    EXPECT_TRUE(boxes->said.isEmpty());
    EXPECT_EQ(app().getWorkspace()->getSessions().size(), 1u);
    session.openMultiview();
    EXPECT_EQ(session.GetFrames().size(), 1u);
}

TEST_F(Program, FrameTellsWhatIsInFront) {
    CMainFrame& frame = *app().getFrame();
    QXUISession& session = newProject();
    session.openPERT();
    settle();
    app().getActiveFrame()->showNormal();
    const QString name = session.GetTitle();
    // The title follows with the event loop, not at once, so each check waits for it instead of
    // comparing right away.
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame.windowTitle() == "Scheduler - " + name; }));
    // The name of the main job serves as the name of the project, so renaming the job has to reach
    // the title.
    session.getProject()->getMainJob().setName("Bridge");
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame.windowTitle() == "Scheduler - Bridge"; }));
    app().getActiveFrame()->showMaximized();
    // A maximized window adds its title in brackets. The inner [*] is Qt's placeholder for the
    // modified mark: windowTitle() returns it raw, and isWindowModified() decides whether a mark
    // is drawn, so both are checked.
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame.windowTitle() == "Scheduler - [Bridge[*]]"; }));
    EXPECT_TRUE(frame.isWindowModified());
    for (desktop::ChildFrame* each : frame.GetFrames()) each->close();
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame.windowTitle() == "Scheduler"; }))
        << frame.windowTitle().toStdString();

    // A button may do without a text only if it is a separator.
    for (const QToolBar* bar : frame.findChildren<QToolBar*>())
        for (const QAction* button : bar->actions())
            EXPECT_TRUE(button->isSeparator() || !button->text().isEmpty()) << bar->windowTitle().toStdString();
    // Panes are found by object name, "pane" and the number of the pane. The positions are
    // relative to the parent widget.
    const auto placeOf = [&](int pane) { return frame.findChild<QWidget*>(QString("pane%1").arg(pane))->x(); };
    for (const int pane : std::initializer_list<int>{ProgressPane, CaretPane, desktop::CapsLockPane})
        frame.SetPaneText(pane, "shown"); // empty ones leave their room to the prompt
    settle();
    EXPECT_LT(placeOf(ProgressPane), placeOf(CaretPane));
    EXPECT_LT(placeOf(CaretPane), placeOf(desktop::CapsLockPane));
}

TEST_F(Program, SavesElsewhereAndWindowsFollow) {
    QXUISession& session = newProject();
    addShop(session);
    IQXObject& cut = *session.getProject()->getJobs().getAt(0);
    session.openDescription(cut);
    QTreeWidgetItem* item = items("Cut").front();
    tree().setCurrentItem(item);

    // A failed save must leave all as it was: one message with the reason on a further line, and
    // the tree still pointing at the same job object.
    boxes->files = {file("no/such/folder.qxp")};
    EXPECT_FALSE(session.saveProject(true));
    ASSERT_EQ(boxes->said.size(), 1);
    EXPECT_GT(boxes->said.front().count('\n'), 0) << "the reason is missing";
    EXPECT_EQ(tree().getSelectedObject(), &cut);

    boxes->files = {file("elsewhere.qxp")};
    // The flag is cleared first, so that the later check can tell that saving to a new place marks
    // the workspace as modified.
    app().getWorkspace()->SetModified(false);
    // The digits are set before saving and read afterwards through getSession() again, to see that
    // they outlast the change of place.
    session.getSession()->getFormat().setAbsoluteDigits(2);
    ASSERT_TRUE(session.saveProject(true));
    EXPECT_EQ(session.getSession()->getFormat().getAbsoluteDigits(), 2);
    EXPECT_TRUE(app().getWorkspace()->IsModified());
    EXPECT_FALSE(session.IsModified());
    // The job is fetched anew, because after saving elsewhere the session shows the stored
    // project. The reference cut belongs to the time before and isn't used any more. The tree
    // keeps its item and only exchanges the object behind it.
    IQXJob* now = session.getProject()->getJobs().getAt(0);
    EXPECT_EQ(tree().currentItem(), item);
    EXPECT_EQ(tree().getSelectedObject(), now);

    // The windows show the stored project, and it can be changed.
    now->setName("Saw");
    settle();
    EXPECT_EQ(item->text(0), "Saw");
    const auto frames = app().getFrame()->GetFrames();
    EXPECT_TRUE(
        std::any_of(frames.begin(), frames.end(), [](auto* frame) { return frame->windowTitle().contains("Saw"); }));
    // The description window was opened for this job. Once the job is destroyed, no window may
    // carry its name.
    editing::destroyObject(session, *now);
    settle();
    for (desktop::ChildFrame* frame : app().getFrame()->GetFrames()) EXPECT_FALSE(frame->windowTitle().contains("Saw"));
}

TEST_F(Program, WhoReplacesNothingIsAskedOnlyOnce) {
    boxes->files = {file("shared.qxp")};
    QXUISession& session = newProject();
    ASSERT_TRUE(session.saveProject(true));
    QFile changed(file("shared.qxp"));
    ASSERT_TRUE(changed.open(QFile::Append));
    // One more line from outside is enough to make the file differ from what the session wrote.
    // Saving to the same place then asks, and No makes it return false without a second question.
    changed.write("\n");
    changed.close();
    boxes->answers = {BoxAnswer::No};
    EXPECT_FALSE(session.saveProject(false));
    EXPECT_EQ(boxes->said.size(), 1) << boxes->said.join('|').toStdString();
}

TEST_F(Program, WhatSomebodyElseSavedMeanwhileIsNotReplacedUnasked) {
    auto& calendar = static_cast<QXUICalendar&>(*app().getCalendarTemplate().OpenDocumentFile());
    newProject();
    desktop::Document& workspace = *app().getWorkspace();
    // Calendar and workspace are different documents but go through the same steps, so one loop
    // serves both.
    const std::pair<const char*, desktop::Document*> files[] = {{"shared.cld", &calendar}, {"shared.qxw", &workspace}};
    for (const auto& [name, document] : files) {
        SCOPED_TRACE(name);
        boxes->files = {file(name)};
        ASSERT_TRUE(document->DoFileSave());
        // The first save asks for a place. The second goes to the same file and must not take the
        // program's own writing for somebody else's.
        ASSERT_TRUE(document->DoFileSave()) << "its own save";
        EXPECT_TRUE(boxes->said.isEmpty()) << boxes->said.join('|').toStdString();
        store(file(name), "theirs");
        QFile theirs(file(name));
        ASSERT_TRUE(theirs.open(QFile::ReadWrite));
        // The time is moved 9 seconds ahead, so that it differs from that of the last save even
        // where the file system keeps coarse times.
        ASSERT_TRUE(theirs.setFileTime(QDateTime::currentDateTime().addSecs(9), QFile::FileModificationTime));
        // Three saves, two questions: No leaves the strange content in place, Yes replaces it, and
        // the third save asks nothing, because the file is the document's own again.
        boxes->answers = {BoxAnswer::No, BoxAnswer::Yes};
        EXPECT_FALSE(document->DoFileSave());
        EXPECT_EQ(theirs.readAll(), "theirs");
        EXPECT_TRUE(document->DoFileSave());
        EXPECT_TRUE(document->DoFileSave());
        EXPECT_EQ(boxes->said.size(), 2);
        // The next document expects an empty list after its first two saves.
        boxes->said.clear();
    }
    calendar.OnCloseDocument();
}

TEST_F(Program, ProjectsAndCalendarsLeaveAPlaceThatIsGone) {
    QDir(folder().path()).mkdir("stick");
    auto& calendar = static_cast<QXUICalendar&>(*app().getCalendarTemplate().OpenDocumentFile());
    auto& other = static_cast<QXUICalendar&>(*app().getCalendarTemplate().OpenDocumentFile());
    QXUISession& first = newProject();
    // With a project already open, the next new one brings up a modal dialog that blocks the call.
    // The timer therefore has to be set before it, and fires inside the dialog's event loop.
    QTimer::singleShot(0,
                       [] { static_cast<QDialog*>(QApplication::activeModalWidget())->accept(); }); // in this workspace
    QXUISession& second = newProject();
    // The places are used up in this order: four on the stick by the first four saves, then
    // here.qxp for the second project and here.cld for the second calendar. && runs from left to
    // right, which keeps first before second.
    boxes->files = {file("stick/a.qxp"), file("stick/b.qxp"), file("stick/a.cld"),
                    file("stick/b.cld"), file("here.qxp"),    file("here.cld")};
    ASSERT_TRUE(first.saveProject(true) && second.saveProject(true));
    ASSERT_TRUE(calendar.DoSave({}) && other.DoSave({}));
    ASSERT_TRUE(QDir(file("stick")).removeRecursively());
    EXPECT_TRUE(second.saveProject(true)) << boxes->said.join('|').toStdString();
    EXPECT_TRUE(other.DoSave({})) << boxes->said.join('|').toStdString();
    calendar.OnCloseDocument();
    other.OnCloseDocument();
}

TEST_F(Program, SaveAllGoesOnBehindAProjectThatStaysAsItIs) {
    // The first project is saved through the exchange provider to get a file in that format. The
    // default is set back below, before the project that uses the other provider is made.
    app().setDefaultProviderId(exchangeProvider);
    boxes->files = {file("theirs.mpx"), file("own.qxp"), file("both.qxw")};
    QXUISession& draft = newProject();
    ASSERT_TRUE(draft.saveProject(true));
    // With the flag cleared, the workspace closes without a question that would use up a place
    // meant for later.
    draft.SetModified(false);
    app().closeWorkspace();
    app().setDefaultProviderId(fileProvider);

    ASSERT_TRUE(app().OpenDocumentFile(file("theirs.mpx")));
    QXUISession& theirs = *app().getActiveProject();
    QTimer::singleShot(0,
                       [] { static_cast<QDialog*>(QApplication::activeModalWidget())->accept(); }); // in this workspace
    QXUISession& own = newProject();
    for (QXUISession* project : {&theirs, &own}) addJob(*project, "Polish", 1);
    // The only answer is for the exchange file. Saving all must pass over the refused project and
    // still store the other one and the workspace, which take own.qxp and both.qxw.
    boxes->answers = {BoxAnswer::No}; // their file would lose something
    ASSERT_TRUE(app().Execute(cmdSaveAll));
    EXPECT_TRUE(theirs.IsModified());
    EXPECT_FALSE(own.IsModified());
    EXPECT_FALSE(app().getWorkspace()->IsModified());
    // The refused project is still modified here. Clearing the flag keeps the end of the test from
    // having unsaved work.
    theirs.SetModified(false);
}
