// A planner's day: projects, tree, searches, saving and opening again.

#include "scheduler/ui/tests/support/Program.h"
#include "desktop/Archive.h"
#include "desktop/commands.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/session/editing.h"

#include <QBuffer>
#include <QDialog>
#include <QDir>
#include <QDockWidget>
#include <QFile>
#include <QScrollBar>
#include <QTimer>
#include <QToolBar>

using desktop::Archive;
using desktop::BoxAnswer;

namespace {

// Three jobs that one resource does one after the other.
void addShop(QXUISession& session) {
    IQXProject& project = *session.getProject();
    IQXResource& resource = project.createResource(nullptr);
    resource.setName("Lathe");
    for (const auto& [name, duration] : {std::pair("Cut", 3), {"Drill", 2}, {"Polish", 4}}) {
        IQXJob& job = project.createJob(nullptr);
        job.setName(name);
        job.getSlots().getAt(durationSlot)->setValue(TIValue(duration));
        job.attachResource(resource, true, nullptr, nullptr);
    }
    project.getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 9}));
}

void waitForSearch(QXUISession& session) {
    ASSERT_TRUE(QTest::qWaitFor([&] { return !session.isSearching(); }, 30000));
}

QByteArray contentOf(const QString& path) {
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    return file.readAll();
}

void store(const QString& path, const QByteArray& content) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
}

} // namespace

TEST_F(Program, PlansSavesAndOpensAgain) {
    ASSERT_TRUE(app().Execute(cmdNewProject));
    QXUISession& session = *app().getActiveProject();
    EXPECT_FALSE(session.IsModified());
    addShop(session);
    ASSERT_TRUE(app().Execute(cmdExactSolutions));
    EXPECT_TRUE(session.isSearching());
    EXPECT_FALSE(app().Query(cmdAddJob).enabled);
    waitForSearch(session);
    ASSERT_GE(session.getSolutions().size(), 2u);
    QTest::qWait(50); // a bar may appear in front of it
    const QTreeWidgetItem* found = items(session.getSolutions().back()->getName().str()).front();
    const QPoint place = tree().visualItemRect(found).center();
    EXPECT_TRUE(tree().viewport()->rect().contains(place)) << "found, but out of sight";
    QTest::mouseClick(tree().viewport(), Qt::LeftButton, {}, place);
    QTest::mouseDClick(tree().viewport(), Qt::LeftButton, {}, place);
    EXPECT_EQ(app().getActiveFrame()->GetTitleDetail(), ", " + toQString(session.getSolutions().back()->getName()));
    session.chooseSolution(*session.getSolutions().back());
    const std::string before = TQXDump::of(*session.getProject());

    // A project in memory needs a place; so does the workspace.
    boxes->answers = {BoxAnswer::Yes, BoxAnswer::Yes};
    boxes->files = {file("day.qxp"), file("day.qxw")};
    ASSERT_TRUE(app().Execute(cmdCloseWorkspace));
    settle();
    EXPECT_EQ(app().getWorkspace(), nullptr);
    EXPECT_EQ(boxes->said.size(), 2) << boxes->said.join('|').toStdString();

    ASSERT_TRUE(app().OpenDocumentFile(file("day.qxw")));
    ASSERT_EQ(app().getWorkspace()->getSessions().size(), 1u);
    EXPECT_EQ(TQXDump::of(*app().getActiveProject()->getProject()), before);
    EXPECT_FALSE(app().getActiveProject()->IsModified());
    EXPECT_FALSE(app().getWorkspace()->IsModified());
    EXPECT_FALSE(items("Polish").isEmpty());
    ASSERT_EQ(app().getFrame()->GetFrames().size(), 1u);
    EXPECT_TRUE(app().getActiveFrame()->isMaximized());
}

TEST_F(Program, CancelKeepsAnUnsavedProject) {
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
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame.windowTitle() == "Scheduler - " + name; }));
    session.getProject()->getMainJob().setName("Bridge");
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame.windowTitle() == "Scheduler - Bridge"; }));
    app().getActiveFrame()->showMaximized();
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame.windowTitle() == "Scheduler - [Bridge[*]]"; }));
    EXPECT_TRUE(frame.isWindowModified());
    for (desktop::ChildFrame* each : frame.GetFrames()) each->close();
    EXPECT_TRUE(QTest::qWaitFor([&] { return frame.windowTitle() == "Scheduler"; }))
        << frame.windowTitle().toStdString();

    for (const QToolBar* bar : frame.findChildren<QToolBar*>())
        for (const QAction* button : bar->actions())
            EXPECT_TRUE(button->isSeparator() || !button->text().isEmpty()) << bar->windowTitle().toStdString();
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

    boxes->files = {file("no/such/folder.qxp")};
    EXPECT_FALSE(session.saveProject(true));
    ASSERT_EQ(boxes->said.size(), 1);
    EXPECT_GT(boxes->said.front().count('\n'), 0) << "the reason is missing";
    EXPECT_EQ(tree().getSelectedObject(), &cut);

    boxes->files = {file("elsewhere.qxp")};
    app().getWorkspace()->SetModified(false);
    session.getSession()->getFormat().setAbsoluteDigits(2);
    ASSERT_TRUE(session.saveProject(true));
    EXPECT_EQ(session.getSession()->getFormat().getAbsoluteDigits(), 2);
    EXPECT_TRUE(app().getWorkspace()->IsModified());
    EXPECT_FALSE(session.IsModified());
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
    const std::pair<const char*, desktop::Document*> files[] = {{"shared.cld", &calendar}, {"shared.qxw", &workspace}};
    for (const auto& [name, document] : files) {
        SCOPED_TRACE(name);
        boxes->files = {file(name)};
        ASSERT_TRUE(document->DoFileSave());
        ASSERT_TRUE(document->DoFileSave()) << "its own save";
        EXPECT_TRUE(boxes->said.isEmpty()) << boxes->said.join('|').toStdString();
        store(file(name), "theirs");
        QFile theirs(file(name));
        ASSERT_TRUE(theirs.open(QFile::ReadWrite));
        ASSERT_TRUE(theirs.setFileTime(QDateTime::currentDateTime().addSecs(9), QFile::FileModificationTime));
        boxes->answers = {BoxAnswer::No, BoxAnswer::Yes};
        EXPECT_FALSE(document->DoFileSave());
        EXPECT_EQ(theirs.readAll(), "theirs");
        EXPECT_TRUE(document->DoFileSave());
        EXPECT_TRUE(document->DoFileSave());
        EXPECT_EQ(boxes->said.size(), 2);
        boxes->said.clear();
    }
    calendar.OnCloseDocument();
}

TEST_F(Program, ProjectsAndCalendarsLeaveAPlaceThatIsGone) {
    QDir(folder().path()).mkdir("stick");
    auto& calendar = static_cast<QXUICalendar&>(*app().getCalendarTemplate().OpenDocumentFile());
    auto& other = static_cast<QXUICalendar&>(*app().getCalendarTemplate().OpenDocumentFile());
    QXUISession& first = newProject();
    QTimer::singleShot(0,
                       [] { static_cast<QDialog*>(QApplication::activeModalWidget())->accept(); }); // in this workspace
    QXUISession& second = newProject();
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
    app().setDefaultProviderId(exchangeProvider);
    boxes->files = {file("theirs.mpx"), file("own.qxp"), file("both.qxw")};
    QXUISession& draft = newProject();
    ASSERT_TRUE(draft.saveProject(true));
    draft.SetModified(false);
    app().closeWorkspace();
    app().setDefaultProviderId(fileProvider);

    ASSERT_TRUE(app().OpenDocumentFile(file("theirs.mpx")));
    QXUISession& theirs = *app().getActiveProject();
    QTimer::singleShot(0,
                       [] { static_cast<QDialog*>(QApplication::activeModalWidget())->accept(); }); // in this workspace
    QXUISession& own = newProject();
    for (QXUISession* project : {&theirs, &own}) addJob(*project, "Polish", 1);
    boxes->answers = {BoxAnswer::No}; // their file would lose something
    ASSERT_TRUE(app().Execute(cmdSaveAll));
    EXPECT_TRUE(theirs.IsModified());
    EXPECT_FALSE(own.IsModified());
    EXPECT_FALSE(app().getWorkspace()->IsModified());
    theirs.SetModified(false);
}

// Workspace files ---------------------------------------------------------------------------------------------------

namespace {

struct Record {
    int provider;
    QString title;
    QString path;
};

QByteArray workspaceFile(int version, const std::vector<Record>& records) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    Archive archive(buffer, Archive::Mode::Store);
    archive.WriteBytes("SCHD");
    archive.WriteInt(version);
    archive.WriteInt(int(records.size()));
    if (version == 5) archive.WriteInt(77);
    for (const Record& record : records) {
        if (version < 4) archive.WriteInt(99);
        archive.WriteInt(0);
        archive.WriteText({});
        archive.WriteDate(plainDate({2024, 3, 1}));
        archive.WriteInt(tuHour);
        archive.WriteInt(7);
        if (version >= 2) archive.WriteText(record.title.toUtf8());
        if (version >= 3) {
            archive.WriteInt(2);
            archive.WriteInt(3);
        }
        archive.WriteInt(record.provider);
        archive.WriteText("Some provider");
        archive.WriteInt(record.path.isEmpty() ? 0 : 1);
        if (record.path.isEmpty()) continue;
        archive.WriteText("FileName");
        archive.WriteInt(1);
        archive.WriteText(record.path.toUtf8());
    }
    return buffer.data();
}

} // namespace

TEST_F(Program, OpensWorkspacesOfAllVersions) {
    for (int version = 1; version <= 6; ++version) {
        SCOPED_TRACE(version);
        const QString path = file("old.qxw");
        store(path, workspaceFile(version, {{memoryProvider, "First", {}}, {memoryProvider, "Second", {}}}));
        ASSERT_TRUE(app().OpenDocumentFile(path));
        const auto& sessions = app().getWorkspace()->getSessions();
        ASSERT_EQ(sessions.size(), 2u);
        EXPECT_EQ(sessions[0]->GetTitle(), version == 1 ? "Noname" : "First");
        EXPECT_EQ(app().getActiveProject(), app().getActiveFrame()->GetDocument()) << "commands go to what is in front";
        EXPECT_EQ(sessions[0]->getTime().getUsage().unit, tuHour);
        EXPECT_EQ(sessions[0]->getTime().getUsage().horizonYears, 7);
        if (version >= 3) {
            EXPECT_EQ(sessions[0]->getSession()->getFormat().getAbsoluteDigits(), 2);
        }
        app().closeWorkspace();
        settle();
    }
    store(file("new.qxw"), workspaceFile(7, {}));
    EXPECT_FALSE(app().OpenDocumentFile(file("new.qxw")));
    EXPECT_EQ(boxes->said, QStringList(desktop::GetText(txWorkspaceTooNew)));
}

TEST_F(Program, LeavesOutProjectsThatDontOpen) {
    store(file("part.qxw"),
          workspaceFile(
              6, {{77, "Gone", "..\\x.qxp"}, {fileProvider, "Missing", "no\\such.qxp"}, {memoryProvider, "Here", {}}}));
    ASSERT_TRUE(app().OpenDocumentFile(file("part.qxw")));
    ASSERT_EQ(app().getWorkspace()->getSessions().size(), 1u);
    EXPECT_EQ(app().getActiveProject()->GetTitle(), "Here");
    EXPECT_TRUE(app().getWorkspace()->IsModified());
    ASSERT_EQ(boxes->said.size(), 2);
    EXPECT_TRUE(boxes->said[0].endsWith("Some provider"));
    EXPECT_TRUE(boxes->said[1].startsWith("Missing") && boxes->said[1].contains("such.qxp"))
        << boxes->said[1].toStdString();
}

TEST_F(Program, ProjectsOutOfReachStayInTheirWorkspace) {
    boxes->files = {file("away.qxp"), file("trip.qxw")};
    QXUISession& session = newProject();
    session.getProject()->getMainJob().setName("Roof");
    ASSERT_TRUE(session.saveProject(true));
    session.getSession()->getFormat().setAbsoluteDigits(7);
    ASSERT_TRUE(app().getWorkspace()->DoSave({}));

    const auto openWorkspace = [&] {
        app().closeWorkspace();
        settle();
        return app().OpenDocumentFile(file("trip.qxw")) != nullptr;
    };
    const auto count = [] { return app().getWorkspace()->getSessions().size(); };
    ASSERT_TRUE(QFile::rename(file("away.qxp"), file("else.qxp")));
    ASSERT_TRUE(openWorkspace());
    EXPECT_EQ(count(), 0u);
    boxes->answers = {BoxAnswer::No};
    app().getWorkspace()->DoFileSave();
    EXPECT_TRUE(boxes->said.back().contains("Roof")) << boxes->said.back().toStdString();
    ASSERT_TRUE(QFile::rename(file("else.qxp"), file("away.qxp")));
    ASSERT_TRUE(openWorkspace());
    ASSERT_EQ(count(), 1u);
    EXPECT_EQ(app().getActiveProject()->getSession()->getFormat().getAbsoluteDigits(), 7);

    ASSERT_TRUE(QFile::remove(file("away.qxp")));
    ASSERT_TRUE(openWorkspace());
    boxes->answers = {BoxAnswer::Yes};
    app().getWorkspace()->DoFileSave();
    boxes->said.clear();
    ASSERT_TRUE(openWorkspace());
    EXPECT_TRUE(boxes->said.isEmpty()) << "it was taken out";
}

TEST_F(Program, AFileWithTwoNamesIsOneProject) {
    boxes->files = {file("named.qxp")};
    ASSERT_TRUE(newProject().saveProject(true));
    ASSERT_TRUE(QFile::link(file("named.qxp"), file("linked.qxp")));
    app().closeWorkspace();
    store(file("names.qxw"), workspaceFile(6, {{fileProvider, "A", "named.qxp"}, {fileProvider, "A", "linked.qxp"}}));
    ASSERT_TRUE(app().OpenDocumentFile(file("names.qxw")));
    EXPECT_EQ(app().getWorkspace()->getSessions().size(), 1u);
    boxes->said.clear();
    app().getWorkspace()->DoFileSave();
    EXPECT_TRUE(boxes->said.isEmpty()) << "it isn't missing: " << boxes->said.join('|').toStdString();
}

TEST_F(Program, WhatSomebodyElseSavesWhileAWorkspaceLoadsIsNotReplacedUnasked) {
    struct Colleague : Answers {
        desktop::BoxAnswer Show(const QString& text, desktop::BoxIcon icon, desktop::BoxButtons buttons) override {
            QFile shared(Program::file("slow.qxw"));
            EXPECT_TRUE(shared.open(QFile::ReadWrite));
            EXPECT_TRUE(shared.setFileTime(QDateTime::currentDateTime().addSecs(9), QFile::FileModificationTime));
            return Answers::Show(text, icon, buttons);
        }
    };
    store(file("slow.qxw"), workspaceFile(6, {{77, "Gone", "x.qxp"}}));
    auto colleague = std::make_unique<Colleague>();
    Answers& asked = *colleague;
    desktop::InstallBoxes(std::move(colleague));
    ASSERT_TRUE(app().OpenDocumentFile(file("slow.qxw"))); // says that a provider is missing
    ASSERT_EQ(asked.said.size(), 1);
    app().getWorkspace()->DoFileSave();
    EXPECT_TRUE(asked.said[1].contains("Somebody else")) << asked.said.join('|').toStdString();
}

TEST_F(Program, SurvivesDamagedWorkspaces) {
    const QByteArray whole = workspaceFile(6, {{memoryProvider, "First", {}}, {memoryProvider, "Second", {}}});
    const QString path = file("damaged.qxw");
    for (int length = 0; length < whole.size(); length += 3) {
        store(path, whole.left(length));
        EXPECT_FALSE(app().OpenDocumentFile(path)) << length;
        EXPECT_EQ(app().getWorkspace(), nullptr);
    }
    for (int place = 4; place < whole.size(); place += 5) {
        QByteArray changed = whole;
        changed[place] = char(changed[place] ^ 0x81);
        store(path, changed);
        app().OpenDocumentFile(path);
        app().closeWorkspace();
        settle();
    }
}

TEST_F(Program, WhatIsNoWorkspaceLeavesTheOpenOne) {
    boxes->files = {file("shed.qxp"), file("shed.qxp")};
    newProject().getProject()->getMainJob().setName("Shed");
    ASSERT_TRUE(app().getActiveProject()->DoFileSave());
    app().closeWorkspace();

    ASSERT_TRUE(app().Execute(desktop::FileNew));
    const QXUIDoc* workspace = app().getWorkspace();
    store(file("note.qxw"), "Monday: paint");
    for (const char* name : {"gone.qxw", "note.qxw"}) {
        EXPECT_FALSE(app().OpenDocumentFile(file(name)));
        EXPECT_EQ(app().getWorkspace(), workspace) << name;
    }
    ASSERT_TRUE(app().Execute(desktop::FileOpen)); // and chooses a project there
    EXPECT_EQ(app().getWorkspace(), workspace);
    ASSERT_TRUE(app().getActiveProject());
    EXPECT_EQ(app().getActiveProject()->GetTitle(), "Shed");
}

TEST_F(Program, ProjectsMoveWithTheirWorkspace) {
    QDir().mkpath(file("a/plans"));
    QDir().mkpath(file("a/Data"));
    QXUISession& session = newProject();
    addShop(session);
    QXUICalendar calendar;
    calendar.workingDays.fill(true);
    calendar.workingHours = {{8 * 60, 17 * 60}};
    ASSERT_TRUE(calendar.OnSaveDocument(file("a/plans/office.cld")));
    const QString typed = QDir::current().relativeFilePath(file("a/plans/office.cld"));
    ASSERT_TRUE(session.setCalendarUsage({true, typed, plainDate({2026, 1, 5}), tuHour, 5}));
    boxes->files = {file("a/Data/shop.qxp"), file("a/plans/shop.qxw")};
    ASSERT_TRUE(session.saveProject(false));
    boxes->answers = {BoxAnswer::Cancel};
    EXPECT_FALSE(app().getWorkspace()->SaveModified());
    EXPECT_TRUE(boxes->said.back().endsWith("calendar usage of " + session.GetTitle() + '.'));
    ASSERT_TRUE(app().getWorkspace()->DoSave({}));
    EXPECT_TRUE(contentOf(file("a/plans/shop.qxw")).contains("..\\Data\\shop.qxp"));
    app().closeWorkspace();
    settle();
    ASSERT_TRUE(QDir().rename(file("a"), file("b")));
    const QString workspace = file("b/plans/shop.qxw"), there = file("b/plans/office.cld"), away = file("away.cld");
    ASSERT_TRUE(app().OpenDocumentFile(workspace));
    EXPECT_EQ(app().getActiveProject()->getProject()->getJobs().getCount(), 3);
    EXPECT_TRUE(app().getActiveProject()->getTime().usesCalendar());

    // A calendar that is out of reach for a day isn't forgotten.
    const auto openAgain = [&] {
        app().closeWorkspace();
        settle();
        return app().OpenDocumentFile(workspace) && app().getActiveProject()->getTime().usesCalendar();
    };
    ASSERT_TRUE(QFile::rename(there, away));
    EXPECT_FALSE(openAgain());
    ASSERT_TRUE(app().getWorkspace()->DoSave(workspace));
    ASSERT_TRUE(QFile::rename(away, there));
    EXPECT_TRUE(openAgain());
}

// The tree ----------------------------------------------------------------------------------------------------------

TEST_F(Program, TreeKeepsStepWithTheModel) {
    QXUISession& session = newProject();
    IQXJob &first = addJob(session, "First", 1), &second = addJob(session, "Second", 1),
           &inner = addJob(session, "Inner", 1);
    first.attachJob(inner);
    second.attachJob(inner);
    for (const char* parent : {"First", "Second"}) {
        QTreeWidgetItem* nested = open(items(parent).front(), "Nested Jobs");
        ASSERT_TRUE(nested);
        nested->setExpanded(true);
    }
    ASSERT_EQ(items("Inner").size(), 3);

    // Another job in front of it moves nothing that is open or selected.
    QTreeWidgetItem* selected = items("Inner").front(); // below First
    tree().setCurrentItem(selected);
    selected->setExpanded(true);
    first.attachJob(addJob(session, "Other", 1));
    session.getProject()->createResource(nullptr);
    settle();
    EXPECT_EQ(tree().currentItem(), selected);
    EXPECT_TRUE(selected->isExpanded());
    inner.setName("Core");
    EXPECT_EQ(items("Core").size(), 3);

    tree().setFocus();
    EXPECT_TRUE(app().Query(cmdDetach).enabled);
    QTest::keyClick(&tree(), Qt::Key_Delete);
    EXPECT_TRUE(items("Core").isEmpty());
    EXPECT_EQ(session.getProject()->getJobs().getCount(), 3);

    tree().setCurrentItem(items("First").front());
    EXPECT_FALSE(app().Query(cmdDetach).enabled);
    tree().setCurrentItem(items("StdJobClass").front());
    EXPECT_FALSE(app().Query(cmdDelete).enabled);
}

TEST_F(Program, TreeDoesntScrollAway) {
    QXUISession& session = newProject();
    for (int i = 0; i < 100; ++i) session.getProject()->createJob(nullptr);
    settle();
    QTreeWidgetItem* read = items("Job60").front();
    tree().scrollToItem(read, QAbstractItemView::PositionAtTop);
    ASSERT_EQ(tree().itemAt(0, 0), read);
    for (const char* name : {"Job10", "Job11", "Job12"})
        editing::destroyObject(session, *session.getProject()->findJob(name));
    settle();
    EXPECT_EQ(tree().itemAt(0, 0), read);

    auto* other = static_cast<QXUISession*>(app().getMultiviewTemplate().CreateNewDocument());
    IQXSession& added = app().getVM().findProvider(memoryProvider, 0, 0)->createSession();
    ASSERT_TRUE(added.load());
    other->adopt(added);
    settle();
    const QRect place = tree().visualItemRect(items(other->GetTitle().toUtf8()).front());
    EXPECT_TRUE(tree().viewport()->rect().contains(place.center())) << "another project comes into sight";
}

TEST_F(Program, BranchesStayOpenWhenMuchGoesAtOnce) {
    QXUISession& session = newProject();
    IQXProject& project = *session.getProject();
    IQXResource& crew = project.createResource(nullptr);
    crew.setName("Crew");
    for (int i = 0; i < 100; ++i) project.createJob(nullptr).attachResource(crew, true, nullptr, nullptr);
    QTreeWidgetItem* assignments = open(items("Crew").front(), "Assignments");
    ASSERT_TRUE(assignments);
    assignments->setExpanded(true);
    ASSERT_EQ(assignments->childCount(), 100);
    QTreeWidgetItem* read = items("Job60").front();
    read->setExpanded(true);
    tree().scrollToItem(read, QAbstractItemView::PositionAtTop);

    const auto dismissAll = [&] {
        for (IQXJob& job : project.getJobs()) project.destroyResourceUsage(*job.getResources().getAt(0));
        settle();
        EXPECT_EQ(assignments->childCount(), 0);
        EXPECT_TRUE(read->isExpanded());
    };
    dismissAll();
    EXPECT_EQ(tree().itemAt(0, 0), read);

    for (IQXJob& job : project.getJobs()) job.attachResource(crew, true, nullptr, nullptr);
    settle();
    assignments->setExpanded(true);
    tree().scrollToItem(assignments->child(3), QAbstractItemView::PositionAtTop);
    const int line = tree().verticalScrollBar()->value();
    dismissAll();
    EXPECT_EQ(tree().verticalScrollBar()->value(), std::min(line, tree().verticalScrollBar()->maximum()));
}

// Searches ----------------------------------------------------------------------------------------------------------

namespace {

// Finds schedules until somebody stops it.
void addEndlessSearch(QXUISession& session) {
    IQXProject& project = *session.getProject();
    for (int i = 0; i < 12; ++i) project.createJob(nullptr).getSlots().getAt(durationSlot)->setValue(TIValue(1));
    project.getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 50}));
    IQXProfile& profile = project.createProfile();
    profile.setMaxSolutions(1'000'000'000);
    project.setActiveProfile(profile);
}

} // namespace

TEST_F(Program, OneProjectSearchesTheOtherStaysUsable) {
    QXUISession& searching = newProject();
    addEndlessSearch(searching);
    boxes->answers = {BoxAnswer::Ok};
    app().getWorkspace()->setActive(&searching);
    ASSERT_TRUE(app().Execute(cmdExactSolutions));
    IQXJob& job = *searching.getProject()->getJobs().getAt(0);

    EXPECT_FALSE(editing::destroyObject(searching, job));
    EXPECT_EQ(boxes->said.size(), 1);
    EXPECT_FALSE(app().Query(cmdExactSolutions).enabled);
    EXPECT_FALSE(app().Query(cmdSaveAll).enabled);
    EXPECT_FALSE(app().Query(cmdDumpModel).enabled);
    EXPECT_TRUE(app().Query(cmdStopSearch).enabled);
    tree().setFocus();
    tree().setCurrentItem(items("Job1").front());
    EXPECT_FALSE(app().Query(cmdDelete).enabled);
    EXPECT_TRUE(app().Query(cmdProperties).enabled);

    // Found schedules arrive while it runs.
    EXPECT_TRUE(QTest::qWaitFor([&] { return searching.getSolutions().size() > 2; }, 20'000));
    EXPECT_EQ(tree().currentItem()->text(0), "Job1");
    const QRect first = tree().visualItemRect(items("Solution1").front());
    EXPECT_TRUE(tree().viewport()->rect().intersects(first)) << "found, but out of sight";

    auto* other = static_cast<QXUISession*>(app().getMultiviewTemplate().CreateNewDocument());
    IQXSession& session = app().getVM().findProvider(memoryProvider, 0, 0)->createSession();
    ASSERT_TRUE(session.load());
    other->adopt(session);
    EXPECT_TRUE(app().Query(cmdAddJob).enabled);
    addShop(*other);
    other->startSearch(true);
    waitForSearch(*other);
    EXPECT_GE(other->getSolutions().size(), 2u);
    EXPECT_TRUE(searching.isSearching());

    app().getWorkspace()->setActive(&searching);
    ASSERT_TRUE(app().Execute(cmdStopSearch));
    EXPECT_FALSE(searching.isSearching());
    EXPECT_TRUE(app().Query(cmdAddJob).enabled);

    searching.startSearch(false);
    EXPECT_TRUE(searching.isSearching());
    searching.OnCloseDocument();
    settle();
    EXPECT_EQ(app().getWorkspace()->getSessions(), std::vector<QXUISession*>{other});
}

TEST_F(Program, TheActiveProjectComesUpWhenItsMenuIsUsed) {
    QXUISession& first = newProject();
    auto* active = static_cast<QXUISession*>(app().getMultiviewTemplate().CreateNewDocument());
    IQXSession& session = app().getVM().findProvider(memoryProvider, 0, 0)->createSession();
    ASSERT_TRUE(session.load());
    active->adopt(session);
    active->openMultiview();
    first.comeUp();
    ASSERT_EQ(app().getActiveFrame()->GetDocument(), &first);
    for (const bool inTree : {false, true}) {
        first.comeUp();
        if (inTree) tree().setFocus();
        ASSERT_TRUE(app().Execute(cmdRefine));
        EXPECT_EQ(app().getActiveFrame()->GetDocument(), active);
        EXPECT_EQ(tree().hasFocus(), inTree);
        waitForSearch(*active);
    }
}

TEST_F(Program, RefinesAndSaysWhenValuesContradict) {
    QXUISession& session = newProject();
    addShop(session);
    session.refine();
    waitForSearch(session);
    EXPECT_EQ(boxes->said, QStringList(desktop::GetText(txRefined)));
    EXPECT_FALSE(items("Solutions").isEmpty()) << "a count of schedules, though none was looked for";
    session.getProject()->getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 5}));
    for (const bool searches : {false, true}) {
        boxes->said.clear();
        searches ? session.startSearch(true) : session.refine();
        waitForSearch(session);
        ASSERT_EQ(boxes->said.size(), 1);
        EXPECT_TRUE(boxes->said[0].startsWith(desktop::GetText(txContradictory)));
        for (const char* reason : {"Finish 0 - 5", "Lathe", "Polish: Duration 4"})
            EXPECT_TRUE(boxes->said[0].contains(reason)) << boxes->said[0].toStdString();
    }

    // A stock alone says nothing: who takes from it?
    IQXProject& project = *session.getProject();
    project.getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 9}));
    IQXQuantity& oil = project.createQuantity(nullptr);
    oil.setName("Oil");
    oil.getSlots().getAt(0)->setValue(TIValue(ireal(5)));
    IQXQuantityUsage& usage = project.createQuantityUsage(ctAllAtStart);
    usage.setQuantity(&oil);
    usage.setConsumptionValue(TIValue(ireal(7)));
    project.getJobs().getAt(0)->attachQuantity(usage);
    oil.addBreak(TIValue(iint(8)), TIValue(ireal(1)));
    session.refine();
    waitForSearch(session);
    const QString taker = nameOf(project.getJobs().getAt(0));
    EXPECT_TRUE(boxes->said.back().contains("Oil: InitialQuantity 5, Intake 1 at 8, Consumption by " + taker + " 7"))
        << boxes->said.back().toStdString();
    usage.setConsumptionType(ctPerTime);
    session.refine();
    waitForSearch(session);
    EXPECT_TRUE(boxes->said.back().contains(taker + " 7 per time unit")) << boxes->said.back().toStdString();
    project.destroyQuantity(oil);

    // Nor does one see why two jobs can't lie apart, unless one belongs to the other.
    IQXJob &outer = addJob(session, "Finishing", 3), &inner = addJob(session, "Varnish", 1);
    outer.attachJob(inner);
    outer.getSlots().getAt(startSlot)->setValue(TIValue(iint(0)));
    inner.getSlots().getAt(startSlot)->setValue(TIValue(iint(5)));
    session.refine();
    waitForSearch(session);
    EXPECT_TRUE(boxes->said.back().contains("Varnish: nested in Finishing, Start 5"))
        << boxes->said.back().toStdString();
    IQXStatement& late = *project.addStatement(idPlandefCC);
    ASSERT_TRUE(late.setModel("Finishing.Start >= Varnish.Start + 2;", true));
    project.destroyJob(outer);
    project.destroyJob(inner);

    // A text that can't be used is left out, and the user told.
    session.getProject()->addStatement(idPlandefCC)->setModel("nonsense", true);
    session.refine();
    waitForSearch(session);
    EXPECT_TRUE(boxes->said.back().startsWith(desktop::GetText(txRefined)));
    EXPECT_TRUE(boxes->said.back().contains("left out")) << boxes->said.back().toStdString();
    EXPECT_TRUE(boxes->said.back().contains("(deleted) >= (deleted) + 2")) << boxes->said.back().toStdString();
}

TEST_F(Program, TellsTheDeadlineThatALongChainMisses) {
    constexpr int count = 20;
    QXUISession& session = newProject();
    for (int i = 0; i < count; ++i) {
        IQXJob& job = addJob(session, ("Step" + std::to_string(i)).c_str(), 1);
        if (i == 0) continue;
        auto& args = session.getProject()->addStatement(idJobOrderCC)->getArgs();
        args.getAt(firstJobArg)->setObject(session.getProject()->getJobs().getAt(i - 1));
        args.getAt(secondJobArg)->setObject(&job);
    }
    session.getProject()->findJob("Step19")->getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, count - 1}));
    session.refine();
    waitForSearch(session);
    EXPECT_TRUE(boxes->said.back().contains("Step19: Finish 0 - 19")) << boxes->said.back().toStdString();
}

TEST_F(Program, NothingIsOfferedToStopBehindTheBoxOfAnEndedSearch) {
    struct Watcher : Answers {
        desktop::BoxAnswer Show(const QString& text, desktop::BoxIcon icon, desktop::BoxButtons buttons) override {
            wasOffered = isStopOffered();
            return Answers::Show(text, icon, buttons);
        }
        static bool isStopOffered() {
            for (const QAction* button : app().getFrame()->findChildren<QAction*>())
                if (button->data() == cmdStopSearch && button->parent()->inherits("QToolBar"))
                    return button->isEnabled();
            throw std::logic_error("no such button");
        }
        std::optional<bool> wasOffered;
    };
    auto installed = std::make_unique<Watcher>();
    Watcher& watcher = *installed;
    boxes = installed.get();
    desktop::InstallBoxes(std::move(installed));
    QXUISession& session = newProject();
    addShop(session);
    session.refine();
    app().getFrame()->UpdateToolBars();
    EXPECT_TRUE(Watcher::isStopOffered());
    waitForSearch(session);
    EXPECT_EQ(watcher.wasOffered, false);
}

TEST_F(Program, AnOldScheduleUndoesNoLaterChangesUnasked) {
    QXUISession& session = newProject();
    addShop(session);
    IQXProject& project = *session.getProject();
    IQXDiscrete& workers = project.createDiscrete(nullptr);
    workers.getSlots().getAt(0)->setValue(TIValue(TIInt{3, 3}));
    IQXDiscreteUsage& work = project.findJob("Cut")->attachDiscrete(workers, TIValue(TIInt{1, 1}));
    session.startSearch(true);
    waitForSearch(session);
    const IQXSlot& duration = *project.findJob("Cut")->getSlots().getAt(durationSlot);
    project.findJob("Cut")->getSlots().getAt(durationSlot)->setValue(TIValue(5));
    project.findJob("Drill")->attachResource(project.createResource(nullptr), true, nullptr, nullptr);
    project.findJob("Polish")->getResources().getAt(0)->setExclusive(false);
    work.setConsumptionValue(TIValue(TIInt{2, 2}));
    for (const BoxAnswer answer : {BoxAnswer::No, BoxAnswer::Yes}) {
        boxes->said.clear();
        boxes->answers = {answer};
        session.chooseSolution(*session.getSolutions().back());
        ASSERT_EQ(boxes->said.size(), 1);
        for (const char* change : {"Cut.Duration 5", "what Drill uses", "what Cut uses", "what Polish uses"})
            EXPECT_TRUE(boxes->said[0].contains(QStringLiteral("\n\u2022 %1\n").arg(change)))
                << boxes->said[0].toStdString();
        EXPECT_EQ(duration.getValue().asInt(), answer == BoxAnswer::No ? 5 : 3);
    }
}

TEST_F(Program, OpenTimesStayOpenWhenValuesAreRefinedAndConfirmed) {
    QXUISession& session = newProject();
    const IQXJob& job = addJob(session, "Weld", 3);
    addJob(session, "Polish", 4);
    for (int round = 0; round < 2; ++round) {
        session.refine();
        waitForSearch(session);
        session.chooseSolution(*session.getSolutions().front());
        EXPECT_EQ(session.getTime().getValueText(*job.getSlots().getAt(startSlot), nullptr), "0 - INF");
    }
}

TEST_F(Program, TheTreeStaysWhereItIsReadAndShowsOnlyWhatThereIs) {
    newProject();
    EXPECT_EQ(tree().horizontalScrollBar()->maximum(), 0) << "as wide as what every project has";
    tree().setFocus();
    tree().setCurrentItem(items("UnsimultaneousJobs").front());
    QTest::keyClick(&tree(), Qt::Key_Plus, Qt::KeypadModifier);
    EXPECT_EQ(tree().currentItem()->childCount(), 0);

    auto& bar = *dynamic_cast<QDockWidget*>(tree().parentWidget());
    app().getFrame()->resizeDocks({&bar}, {120}, Qt::Horizontal);
    settle();
    QTreeWidgetItem* item = items("Constraint Classes").front();
    ASSERT_GT(tree().horizontalScrollBar()->maximum(), 0);
    QTest::mouseClick(tree().viewport(), Qt::LeftButton, {}, QPoint(90, tree().visualItemRect(item).center().y()));
    EXPECT_EQ(tree().currentItem(), item);
    EXPECT_EQ(tree().horizontalScrollBar()->value(), 0);
}

TEST_F(Program, MakesAProjectOfASolution) {
    QXUISession& session = newProject();
    addShop(session);
    session.startSearch(true);
    waitForSearch(session);
    ASSERT_GE(session.getSolutions().size(), 2u);
    session.getSession()->getFormat().setAbsoluteDigits(7);
    session.openSolutionAsProject(*session.getSolutions().back());
    QXUISession& made = *app().getActiveProject();
    ASSERT_NE(&made, &session);
    EXPECT_TRUE(made.GetTitle().startsWith(session.GetTitle() + "_"));
    EXPECT_TRUE(made.IsModified());
    EXPECT_EQ(made.getSession()->getFormat().getAbsoluteDigits(), 7);
    EXPECT_TRUE(made.getProject()->getJobs().getAt(0)->getSlots().getAt(startSlot)->getValue().isExact());
    boxes->files = {file("made.qxp")};
    EXPECT_TRUE(made.saveProject(false));
    EXPECT_TRUE(QFile::exists(file("made.qxp")));
}
