// A file or an object that is open already comes to the front: a second window of it would overwrite the first one.

#include "scheduler/ui/session/QXUICalendar.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/tests/support/Program.h"

#include <QMimeData>
#include <QPlainTextEdit>

namespace {

// Opens, saves, appends and drops files and objects that may be open already, and then counts
// windows and compares the active one with the first. Files are named through boxes->files before
// a command asks for one, and storedProject() uses this to give a new project its file. The tests
// also check what must survive: unsaved changes, typed texts, the list of recent files and the
// project that is open when the user cancels.
class OpenOnce : public Program {
protected:
    // A project in a file of its own, alone in its workspace.
    static QXUISession& storedProject(Answers& boxes, const char* name) {
        QXUISession& session = newProject();
        boxes.files = {file(name)};
        // EXPECT and not ASSERT, because a function that returns a value cannot use the ASSERT
        // macros.
        EXPECT_TRUE(session.saveProject(true));
        return session;
    }
    static int countWindows() { return int(app().getFrame()->GetFrames().size()); }
    // Files from the file manager, let go over that widget
    static void drop(QWidget& widget, const QString& path) {
        QMimeData data;
        data.setUrls({QUrl::fromLocalFile(path)});
        QDragEnterEvent enter({10, 10}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        // Events can start out as accepted. Ignoring this one first means that isAccepted()
        // reports the answer of a receiver.
        enter.ignore();
        QApplication::sendEvent(&widget, &enter);
        EXPECT_TRUE(enter.isAccepted());
        QDropEvent dropped({10, 10}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        // sendEvent() returns after the event was handled, so the data may live on the stack.
        QApplication::sendEvent(&widget, &dropped);
        settle();
    }
};

} // namespace

TEST_F(OpenOnce, CalendarsAndProjects) {
    QXUICalendar week;
    week.workingDays[0] = true;
    ASSERT_TRUE(week.OnSaveDocument(file("week.cld")));
    boxes->files = {file("week.cld")};
    ASSERT_TRUE(app().Execute(cmdOpenCalendar));
    desktop::ChildFrame* const first = app().getActiveFrame();
    ASSERT_TRUE(app().Execute(cmdNewCalendar));
    ASSERT_EQ(countWindows(), 2);
    // The new calendar is in front by now, so opening the first file again has to change the
    // active window while the count stays at 2.
    ASSERT_TRUE(app().Execute(cmdOpenCalendar));
    EXPECT_EQ(countWindows(), 2);
    EXPECT_EQ(app().getActiveFrame(), first);
    app().getCalendarTemplate().CloseAllDocuments();
    settle();

    const QXUISession& session = storedProject(*boxes, "plan.qxp");
    const auto openInWorkspace = [] {
        // The command waits in a modal dialog, so the key that answers it must be queued before
        // the command runs.
        QTimer::singleShot(0, [] { // "Add to current workspace"
            QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_Return);
        });
        app().Execute(cmdOpenProject);
    };
    const auto openByFile = [] { EXPECT_TRUE(app().OpenDocumentFile(file("plan.qxp"))); };
    for (const auto& openAgain : std::initializer_list<std::function<void()>>{openInWorkspace, openByFile}) {
        openAgain();
        settle();
        EXPECT_EQ(app().getWorkspace()->getSessions().size(), 1u);
        EXPECT_EQ(countWindows(), 1);
        EXPECT_EQ(app().getActiveProject(), &session);
    }

    // Nor does another project take its file.
    QXUISession& second = addProject();
    // Cleared so that the count below covers just the message about the refused file.
    boxes->said.clear();
    EXPECT_FALSE(second.saveProject(true));
    EXPECT_EQ(boxes->said.size(), 1);
    boxes->files = {file("other.qxp")};
    EXPECT_TRUE(second.saveProject(true));
}

TEST_F(OpenOnce, AProjectIsAppendedAsItsWindowsShowIt) {
    // The job is added after the project was saved, so the file does not contain it. If appending
    // read the file, the target would stay empty.
    addJob(storedProject(*boxes, "source.qxp"), "Unsaved", 2);
    QXUISession& target = addProject();
    boxes->files = {file("source.qxp")};
    target.appendProject(nullptr);
    ASSERT_EQ(target.getProject()->getJobs().getCount(), 1);
    EXPECT_EQ(target.getProject()->getJobs().getAt(0)->getName(), "Unsaved");

    QXUISession& source = *app().getWorkspace()->getSessions().front();
    source.appendProject(nullptr);
    ASSERT_EQ(source.getProject()->getJobs().getCount(), 2) << "to itself";
    // The name is taken already when a project is appended to itself, so the copy gets a number.
    EXPECT_EQ(source.getProject()->getJobs().getAt(1)->getName(), "Unsaved2");
}

TEST_F(OpenOnce, TextsOfAnObject) {
    QXUISession& session = newProject();
    IQXJob& job = addJob(session, "Weld", 2);
    session.openDescription(job);
    desktop::ChildFrame* const first = app().getActiveFrame();
    QTest::keyClicks(QApplication::focusWidget(), "thin sheets");
    // Brings another window to the front, so that opening the description again has something to
    // change.
    session.openPERT();
    session.openDescription(job);
    EXPECT_EQ(app().getActiveFrame(), first);
    QTest::keyClicks(QApplication::focusWidget(), " only");
    first->close();
    settle();
    // Both pieces of text are there because the second opening went on in the same editor. The job
    // is asked after its window has closed.
    EXPECT_EQ(job.getDescr(), "thin sheets only");

    // A schedule's own description can be changed, what is said of a job in it only read.
    IQXSolution& solution = session.getProject()->createSolution(false);
    for (const auto& [name, readOnly] : {std::pair(nameOf(&solution), false), {"Weld", true}}) {
        // The schedule was created just now, and its item can be looked up once the tree has been
        // refreshed.
        tree().refreshNow();
        QTreeWidgetItem* item = items(nameOf(&solution).toUtf8().constData()).front();
        if (readOnly) item = open(open(item, "Jobs"), "Weld");
        ASSERT_TRUE(item);
        tree().setCurrentItem(item);
        tree().setFocus();
        ASSERT_TRUE(app().Execute(cmdDescription));
        const auto* text = app().getActiveFrame()->findChild<QPlainTextEdit*>();
        ASSERT_TRUE(text);
        EXPECT_EQ(text->isReadOnly(), readOnly) << name.toStdString();
    }
}

TEST_F(OpenOnce, AProjectsOwnFileJoinsTheWorkspaceWhereverItIsDropped) {
    addJob(storedProject(*boxes, "plan.qxp"), "Weld", 2);
    // storedProject() saved the file before Weld was added. Without saving again, the reopened
    // project would have no job.
    app().getActiveProject()->saveProject(false);
    app().closeWorkspace();
    settle();
    ASSERT_TRUE(app().OpenDocumentFile(file("plan.qxp")));
    EXPECT_EQ(app().getActiveProject()->getProject()->getJobs().getCount(), 1);

    QXUICalendar week;
    week.workingDays[0] = true;
    ASSERT_TRUE(week.OnSaveDocument(file("drop.cld")));
    app().getActiveProject()->openPERT();
    drop(*QApplication::focusWidget(), file("drop.cld"));
    EXPECT_TRUE(app().getCalendarTemplate().FindDocument(file("drop.cld")));
    app().getCalendarTemplate().CloseAllDocuments();
    settle();
    app().getActiveProject()->openDescription(app().getActiveProject()->getProject()->getMainJob());
    auto* text = app().getActiveFrame()->findChild<QPlainTextEdit*>();
    // A text editor can take a dropped file as text to insert. The file must be opened instead,
    // and the text must stay empty.
    drop(*text->viewport(), file("drop.cld"));
    EXPECT_TRUE(app().getCalendarTemplate().FindDocument(file("drop.cld")));
    EXPECT_TRUE(text->toPlainText().isEmpty());
    app().getCalendarTemplate().CloseAllDocuments();
}

TEST_F(OpenOnce, CancelLeavesARecentFileInItsList) {
    newProject();
    boxes->files = {file("recent.qxw")};
    ASSERT_TRUE(app().getWorkspace()->DoSave({}));
    app().closeWorkspace();
    settle();
    // Leaves unsaved work behind, so that opening the workspace has to ask and Cancel can stop it.
    addJob(newProject(), "Weld", 2);
    boxes->answers = {desktop::BoxAnswer::Cancel};
    EXPECT_FALSE(app().OpenDocumentFile(file("recent.qxw")));
    EXPECT_TRUE(app().GetProfile().RecentFiles().contains(file("recent.qxw")));
    EXPECT_TRUE(app().getActiveProject());
}
