// All kinds of windows at once, while their project is changed, stored elsewhere and closed; and the road from an empty
// program to a job's properties by keyboard.

#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/tests/support/Program.h"

#include "scheduler/model/TQXUid.h"

#include <QDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QMimeData>
#include <QProgressBar>
#include <QTimer>

#include <fstream>

namespace {

// Drives the program through commands, keys and drops, and checks what its windows, project and
// files hold afterwards. A test that expects a dialog calls whenOpen first; the callback then runs
// in the event loop of the open dialog, while the command that opened it is still waiting. File
// boxes and questions take their replies from boxes->files and boxes->answers, and their messages
// collect in boxes->said. The default provider decides where saveProject goes, so the tests that
// change it set it back to fileProvider.
class Windows : public Program {
protected:
    // Runs when a dialog or menu has opened; then the command that opened it goes on.
    template <class Widget, class Action>
    static void whenOpen(Action action) {
        // A delay of zero only queues the callback. It must be queued before the dialog opens, as
        // the call that opens it comes back only when the dialog is closed. The action is copied,
        // because this function has returned by the time it runs.
        QTimer::singleShot(0, qApp, [action] {
            // Qt keeps the active popup and the active modal window apart, so a menu is asked for
            // differently from a dialog.
            auto* opened = dynamic_cast<Widget*>(std::is_same_v<Widget, QMenu> ? QApplication::activePopupWidget()
                                                                               : QApplication::activeModalWidget());
            ASSERT_TRUE(opened);
            // While a progress window is in front, the callback queues itself again until another
            // dialog has taken its place. If none comes, the check above fails.
            if (opened->template findChild<QProgressBar*>()) return whenOpen<Widget>(action); // one that ends by itself
            action(*opened);
        });
    }
    // A window manager would give the main window its focus back when a dialog closes.
    static void focusTree() {
        app().getFrame()->activateWindow();
        // Activation is up to the window system and takes time, and the tree gets the keyboard
        // only in an active window.
        ASSERT_TRUE(QTest::qWaitForWindowActive(app().getFrame()));
        tree().setFocus();
    }
    static QLineEdit& focusedField(QDialog& dialog) {
        // The dialog remembers its own focus child, so this works even if the dialog isn't the
        // active window.
        auto* field = dynamic_cast<QLineEdit*>(dialog.focusWidget());
        EXPECT_TRUE(field);
        return *field;
    }
};

} // namespace

TEST_F(Windows, LeadFromNothingToAJobsProperties) {
    ASSERT_TRUE(app().Execute(cmdNewProject));
    QXUISession& session = *app().getActiveProject();
    whenOpen<QDialog>([](QDialog& dialog) {
        // Typing replaces a name the dialog may propose, instead of adding to it.
        focusedField(dialog).selectAll();
        QTest::keyClicks(&focusedField(dialog), "Weld");
        QTest::keyClick(&dialog, Qt::Key_Return);
    });
    ASSERT_TRUE(app().Execute(cmdAddJob));
    ASSERT_EQ(session.getProject()->getJobs().getCount(), 1);
    EXPECT_FALSE(items("Weld").isEmpty());

    whenOpen<QDialog>([](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Escape); });
    // Starts from an unmodified session, so that a mark left behind by the cancelled job would
    // show.
    session.SetModified(false);
    ASSERT_TRUE(app().Execute(cmdAddJob));
    EXPECT_FALSE(session.IsModified());
    EXPECT_EQ(session.getProject()->getJobs().getCount(), 1) << "Cancel takes the new job back";

    // The tree's job, whatever window is in front.
    focusTree();
    tree().setCurrentItem(items("Weld").front());
    whenOpen<QDialog>([](QDialog& dialog) {
        EXPECT_EQ(focusedField(dialog).text(), "Weld");
        // No selectAll this time: the name becomes Solder only if the dialog opens with the old
        // one selected.
        QTest::keyClicks(&focusedField(dialog), "Solder");
        QTest::keyClick(&dialog, Qt::Key_Return);
    });
    QTest::keyClick(&tree(), Qt::Key_Return, Qt::AltModifier);
    settle();
    EXPECT_FALSE(items("Solder").isEmpty());

    focusTree();
    // A popup at the keyboard's request offers what fits the item.
    whenOpen<QMenu>([](QMenu& menu) {
        QStringList enabled;
        for (const QAction* action : menu.actions())
            if (action->isEnabled() && !action->isSeparator()) enabled << action->text();
        // Action texts keep the ampersand of their access key, so it belongs to the names compared
        // here.
        EXPECT_TRUE(enabled.contains("&Delete"));
        EXPECT_FALSE(enabled.contains("D&etach"));
        menu.close();
    });
    // The position is left at zero, not that of the item, so the menu has to go by the tree's
    // current item.
    QContextMenuEvent request(QContextMenuEvent::Keyboard, {}, {});
    QApplication::sendEvent(&tree(), &request);
}

TEST_F(Windows, OutliveEverythingTheyShow) {
    QXUISession& session = newProject();
    // Asked for at each use instead of being kept as a reference, so it follows whatever project
    // the session has at that moment, also after it was stored elsewhere.
    const auto project = [&]() -> IQXProject& { return *session.getProject(); };
    IQXResource& crane = project().createResource(nullptr);
    IQXDiscrete& power = project().createDiscrete(nullptr);
    power.getSlots().getAt(0)->setValue(TIValue(10));
    // Gives the windows something of each kind to show: jobs 0 to 2 share the crane, and all six
    // use the power.
    for (int i = 0; i < 6; ++i) {
        IQXJob& job = project().createJob(nullptr);
        job.getSlots().getAt(durationSlot)->setValue(TIValue(2));
        if (i < 3) job.attachResource(crane, true, nullptr, nullptr);
        job.attachDiscrete(power, TIValue(2));
    }
    project().getJobs().getAt(4)->attachJob(*project().getJobs().getAt(5));
    auto& order = project().addStatement(idJobOrderCC)->getArgs();
    order.getAt(0)->setObject(project().getJobs().getAt(0));
    order.getAt(4)->setObject(project().getJobs().getAt(1));
    // Bounds the search but leaves room: six jobs of 2 take 12 even one after another, well within
    // 30.
    project().getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 30}));
    session.startSearch(true);
    // The search goes on while the event loop runs, so the test has to wait for it before it looks
    // at the solutions.
    ASSERT_TRUE(QTest::qWaitFor([&] { return !session.isSearching(); }, 30000));
    ASSERT_GE(session.getSolutions().size(), 2u) << boxes->said.join('|').toStdString();

    const auto openAll = [&] {
        session.openMultiview();
        session.openPERT();
        // A second diagram for a single job, the one that job 5 was attached to.
        session.openPERT(nullptr, project().getJobs().getAt(4));
        session.openDescription(*project().getJobs().getAt(0));
        editing::editStatement(session, *project().addStatement(idPlandefCC));
        if (!session.getSolutions().empty()) {
            session.openMultiview(session.getSolutions().back());
            session.openPERT(session.getSolutions().back());
        }
        // The recursive match also finds items below the top level, so their branches are open and
        // drawn too.
        for (QTreeWidgetItem* item : tree().findItems("*", Qt::MatchWildcard | Qt::MatchRecursive))
            item->setExpanded(true);
        // The picture is thrown away. Grabbing it makes the windows paint now, even where nothing
        // on the screen would ask for it.
        app().getFrame()->grab();
        settle();
    };
    openAll();
    boxes->files = {file("windows.qxp")};
    ASSERT_TRUE(session.saveProject(true));
    // Painted again after the project got its new place, when a window that kept something of the
    // old one would touch it.
    app().getFrame()->grab();
    settle();

    project().getJobs().getAt(1)->setName("Renamed");
    project().getResources().getAt(0)->setName("Lifter");
    app().getFrame()->grab();
    // Two Yes for each of the five deletions below, should they ask.
    boxes->answers.assign(10, desktop::BoxAnswer::Yes);
    // The index drops by two each round, so of six jobs 5, 3 and 1 go and 4, 2 and 0 stay for the
    // windows to show. Going from the back keeps the lower indexes valid.
    for (int i = project().getJobs().getCount(); i-- > 0; i -= 1) {
        EXPECT_TRUE(editing::destroyObject(session, *project().getJobs().getAt(i)));
        // Painted straight after the deletion, before queued updates had a turn: a window still
        // holding on to the job would be caught here.
        app().getFrame()->grab();
    }
    EXPECT_TRUE(editing::destroyObject(session, *project().getResources().getAt(0)));
    EXPECT_TRUE(editing::destroyObject(session, *project().getDiscretes().getAt(0)));
    settle();
    app().getFrame()->grab();
    // The deletions may have left no solutions, and back() needs at least one.
    if (!session.getSolutions().empty()) session.chooseSolution(*session.getSolutions().back());
    settle();
    // Nobody waits for this search, so the document is closed while it has only just begun.
    session.startSearch(true);
    app().getFrame()->grab();
    session.OnCloseDocument();
    settle();
    EXPECT_TRUE(app().getFrame()->GetFrames().empty());
}

TEST_F(Windows, OpenFilesThatWereDropped) {
    QXUISession& session = newProject();
    // One job is enough to recognise the project by at the end.
    session.getProject()->createJob(nullptr);
    boxes->files = {file("dropped.qxp")};
    ASSERT_TRUE(session.saveProject(true));
    ASSERT_TRUE(session.OnSaveDocument(file("dropped.qxs")));
    // With nothing open, an active project can only come from the drop.
    app().closeWorkspace();
    settle();

    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(file("dropped.qxs"))});
    QDragEnterEvent enter({10, 10}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    // Enter comes before drop, as in a real drag, since the frame decides on entering whether it
    // takes the files.
    QApplication::sendEvent(app().getFrame(), &enter);
    QDropEvent drop({10, 10}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QApplication::sendEvent(app().getFrame(), &drop);
    settle();
    ASSERT_TRUE(app().getActiveProject());
    EXPECT_EQ(app().getActiveProject()->getProject()->getJobs().getCount(), 1);
}

TEST_F(Windows, SaveIntoADatabaseAndRefuseWhatDoesntBelongThere) {
    QXUISession& session = newProject();
    addJob(session, "Weld", 2);
    app().setDefaultProviderId(databaseProvider);
    // One dialog gets three attempts. The first two are refused, each with one more message, and
    // it stays open; the third ends it.
    whenOpen<QDialog>([this](QDialog& dialog) {
        EXPECT_TRUE(focusedField(dialog).placeholderText().contains("Driver="));
        QTest::keyClick(&dialog, Qt::Key_Return);
        EXPECT_EQ(boxes->said.size(), 1) << "an empty field";
        QTest::keyClicks(&focusedField(dialog), "DSN=plans;PWD=secret");
        QTest::keyClick(&dialog, Qt::Key_Return);
        EXPECT_EQ(boxes->said.size(), 2) << "a password";
        EXPECT_TRUE(dialog.isVisible());
        focusedField(dialog).setText("Driver=SQLite3;Database=" + file("plans.db"));
        QTest::keyClick(&dialog, Qt::Key_Return);
    });
    // The result is kept until the default provider is restored, because a failed ASSERT leaves
    // the test at once.
    const bool saved = session.saveProject(true);
    app().setDefaultProviderId(fileProvider);
    ASSERT_TRUE(saved) << boxes->said.join('|').toStdString();

    // Without a default the user chooses the provider first; the main window has the focus again after both dialogs.
    app().setDefaultProviderId(-1);
    focusTree();
    // Each callback is queued inside the dialog before it, just ahead of the key that leads on.
    // Queued all at once, they would meet the first dialog.
    whenOpen<QDialog>([](QDialog& providers) {
        whenOpen<QDialog>([](QDialog& parameters) {
            // SQLite creates a missing file but not a missing folder, so this place fails and the
            // user is asked again.
            const QString wrong = "Driver=SQLite3;Database=" + file("missing/others.db");
            focusedField(parameters).setText(wrong);
            // The text is captured by value, because the next dialog may open after this callback
            // has returned and its local is gone.
            whenOpen<QDialog>([wrong](QDialog& again) {
                EXPECT_EQ(focusedField(again).text(), wrong);
                focusedField(again).setText("Driver=SQLite3;Database=" + file("others.db"));
                QTest::keyClick(&again, Qt::Key_Return);
            });
            QTest::keyClick(&parameters, Qt::Key_Return);
        });
        // Home goes to the first provider, whichever was current when the list opened.
        QTest::keyClick(providers.findChild<QListWidget*>(), Qt::Key_Home);
        QTest::keyClick(&providers, Qt::Key_Return);
    });
    EXPECT_TRUE(session.saveProject(true)) << boxes->said.join('|').toStdString();
    app().setDefaultProviderId(fileProvider);
    EXPECT_TRUE(QTest::qWaitForWindowActive(app().getFrame()));

    boxes->files = {file("database.qxw")};
    // No path is given, so the name comes from boxes->files. Only the workspace goes into a file;
    // the project has to come back from the database.
    ASSERT_TRUE(app().getWorkspace()->DoSave({}));
    app().closeWorkspace();
    settle();
    ASSERT_TRUE(app().OpenDocumentFile(file("database.qxw")));
    ASSERT_TRUE(app().getActiveProject());
    EXPECT_TRUE(app().getActiveProject()->getProject()->findJob("Weld"));

    // Opening lets one correct the place, too.
    app().closeWorkspace();
    settle();
    app().setDefaultProviderId(databaseProvider);
    whenOpen<QDialog>([](QDialog& parameters) {
        // Selected text shows both that the last place is proposed and that typing would replace
        // it.
        EXPECT_TRUE(focusedField(parameters).selectedText().contains(file("others.db"))) << "the one used last";
        focusedField(parameters).setText("Driver=SQLite3;Database=" + file("missing/plans.db"));
        whenOpen<QDialog>([](QDialog& again) {
            focusedField(again).setText("Driver=SQLite3;Database=" + file("plans.db"));
            QTest::keyClick(&again, Qt::Key_Return);
        });
        QTest::keyClick(&parameters, Qt::Key_Return);
    });
    // Success is judged by the active project, after the default provider is back in place.
    app().Execute(cmdOpenProject);
    app().setDefaultProviderId(fileProvider);
    ASSERT_TRUE(app().getActiveProject()) << boxes->said.join('|').toStdString();
    EXPECT_TRUE(app().getActiveProject()->getProject()->findJob("Weld"));
}

TEST_F(Windows, AFileForOtherProgramsIsNoPlaceForAProject) {
    QXUISession& session = newProject();
    addJob(session, "Weld", 2);
    const auto save = [&](int provider, const char* name) {
        app().setDefaultProviderId(provider);
        boxes->files = {file(name)};
        const bool saved = session.saveProject(false);
        app().setDefaultProviderId(fileProvider);
        return saved;
    };
    EXPECT_FALSE(save(exchangeProvider, "plan.mpx")) << "whoever closes it would lose what is left out";
    // The export is written all the same. It just doesn't count as saving, so the session stays
    // modified and saveProject returns false.
    EXPECT_TRUE(session.IsModified() && QFile::exists(file("plan.mpx")));
    ASSERT_EQ(boxes->said.size(), 1);
    EXPECT_TRUE(boxes->said[0].contains("left out"));

    // The export didn't become the project's place, so saving without true still takes a name from
    // boxes->files.
    EXPECT_TRUE(save(fileProvider, "plan.qxp"));
    app().setDefaultProviderId(exchangeProvider);
    boxes->files = {file("other.mpx")};
    // The same kind of export succeeds now, since plan.qxp holds everything. It remains a copy:
    // the project's place is still plan.qxp.
    EXPECT_TRUE(session.saveProject(true));
    app().setDefaultProviderId(fileProvider);
    EXPECT_TRUE(session.isStoredIn(file("plan.qxp")));

    // A plan of another program can go back there, but nobody overwrites it unawares.
    app().closeWorkspace();
    settle();
    ASSERT_TRUE(app().OpenDocumentFile(file("plan.mpx")));
    QXUISession& plan = *app().getActiveProject();
    ASSERT_TRUE(plan.isStoredIn(file("plan.mpx")));
    EXPECT_FALSE(plan.IsModified()) << "who only looks isn't asked to save";
    addJob(plan, "Polish", 1);
    using enum desktop::BoxAnswer;
    boxes->said.clear();
    // Round one is asked twice and fails at the second question. Round two is asked twice and
    // saves; the new job then makes the plan modified again. Round three is only asked whether to
    // save, as the loss was accepted before: 2 + 2 + 1 = 5 messages.
    for (const bool agrees : {false, true, true}) {
        boxes->answers = {Yes, agrees ? Yes : No}; // it shall be saved, and what is left out is lost
        EXPECT_EQ(plan.SaveModified(), agrees);
        EXPECT_EQ(plan.IsModified(), !agrees);
        if (agrees) addJob(plan, "Grind", 1);
    }
    EXPECT_EQ(boxes->said.size(), 5) << "asked until the answer is yes: " << boxes->said.join('|').toStdString();
}

TEST_F(Windows, DumpTheWholeModel) {
    QXUISession& session = newProject();
    addJob(session, "Weld", 2);
    const QString before = QDir::currentPath();
    // The dump goes into the current folder, so that is moved to the test's own folder for the
    // moment.
    QDir::setCurrent(folder().path());
    ASSERT_TRUE(app().Execute(cmdDumpModel));
    QDir::setCurrent(before);
    std::ifstream in(file("tree.h").toStdString());
    int depth = 0, lines = 0;
    bool hasJob = false;
    for (std::string line; std::getline(in, line); ++lines) {
        const bool opens = line.ends_with("> {"), closes = line.find("} // ") != line.npos;
        // A closing line stands at the level of its opening line, so the depth falls before the
        // indent is checked and rises after it. An opening line at depth 1 is indented by 2, its
        // content by 4, and its closing line by 2 again. An empty line fails, having no first
        // character to find.
        if (closes) --depth;
        ASSERT_EQ(line.find_first_not_of(' '), std::size_t(2 * depth)) << line;
        if (opens) ++depth;
        hasJob = hasJob || line.ends_with("Name: \"Weld\"");
    }
    EXPECT_EQ(depth, 0);
    EXPECT_TRUE(hasJob);
    // Guards against a dump that is well formed but holds only a small part of the model. A file
    // that couldn't be read gives 0 lines and fails as well.
    EXPECT_GT(lines, 300);
}
