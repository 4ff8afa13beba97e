// Searches: what they tell, what goes on meanwhile, and what becomes of their schedules.

#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/tests/support/shop.h"

#include <QToolBar>

using desktop::BoxAnswer;

namespace {

// Finds schedules until somebody stops it.
void addEndlessSearch(QXUISession& session) {
    // Twelve jobs of length 1 with nothing to order them and a finish range of 0 - 50 can be laid
    // out in far more ways than the limit of a billion set below, so the search ends neither for
    // want of schedules nor at its limit while a test runs.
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
    // One answer is queued and one box is expected. The count checked below runs from the start of
    // the test, so starting the search and the refused deletion together may show no more than
    // that.
    boxes->answers = {BoxAnswer::Ok};
    // Execute() and Query() take no session; they go by the active project, which is why it is set
    // before the search is started by command and again before it is stopped.
    app().getWorkspace()->setActive(&searching);
    ASSERT_TRUE(app().Execute(cmdExactSolutions));
    IQXJob& job = *searching.getProject()->getJobs().getAt(0);

    EXPECT_FALSE(editing::destroyObject(searching, job));
    EXPECT_EQ(boxes->said.size(), 1);
    EXPECT_FALSE(app().Query(cmdExactSolutions).enabled);
    EXPECT_FALSE(app().Query(cmdSaveAll).enabled);
    EXPECT_FALSE(app().Query(cmdDumpModel).enabled);
    EXPECT_TRUE(app().Query(cmdStopSearch).enabled);
    // Delete and Properties are asked about with the focus in the tree and Job1 as its current
    // item: a running search forbids changing the job but not looking at it.
    tree().setFocus();
    tree().setCurrentItem(items("Job1").front());
    EXPECT_FALSE(app().Query(cmdDelete).enabled);
    EXPECT_TRUE(app().Query(cmdProperties).enabled);

    // Found schedules arrive while it runs.
    EXPECT_TRUE(QTest::qWaitFor([&] { return searching.getSolutions().size() > 2; }, 20'000));
    // Schedules that arrive must not move the user's place in the tree, yet the first of them has
    // to be in view, at least in part.
    EXPECT_EQ(tree().currentItem()->text(0), "Job1");
    const QRect first = tree().visualItemRect(items("Solution1").front());
    EXPECT_TRUE(tree().viewport()->rect().intersects(first)) << "found, but out of sight";

    // The first search goes on during this whole block, as its last line checks, while the second
    // project is edited and searched to its end.
    QXUISession& other = addProject();
    EXPECT_TRUE(app().Query(cmdAddJob).enabled);
    addShop(other);
    other.startSearch(true);
    waitForSearch(other);
    EXPECT_GE(other.getSolutions().size(), 2u);
    EXPECT_TRUE(searching.isSearching());

    app().getWorkspace()->setActive(&searching);
    ASSERT_TRUE(app().Execute(cmdStopSearch));
    // There is no wait between the command and this check: the search has to be over when
    // Execute() returns.
    EXPECT_FALSE(searching.isSearching());
    EXPECT_TRUE(app().Query(cmdAddJob).enabled);

    // This time the project is closed in the middle of its search. The session must be gone from
    // the workspace once settle() returns, so the test doesn't touch it afterwards.
    searching.startSearch(false);
    EXPECT_TRUE(searching.isSearching());
    searching.OnCloseDocument();
    settle();
    EXPECT_EQ(app().getWorkspace()->getSessions(), std::vector{&other});
}

TEST_F(Program, TheActiveProjectComesUpWhenItsMenuIsUsed) {
    QXUISession& first = newProject();
    QXUISession& active = addProject();
    active.openMultiview();
    // This raises the window of the first project but leaves the other one active, so the window
    // in front and the project that commands go to differ.
    first.comeUp();
    ASSERT_EQ(app().getActiveFrame()->GetDocument(), &first);
    for (const bool inTree : {false, true}) {
        // The round before has raised the active project's window, so each round has to bring the
        // first one up again.
        first.comeUp();
        if (inTree) tree().setFocus();
        ASSERT_TRUE(app().Execute(cmdRefine));
        EXPECT_EQ(app().getActiveFrame()->GetDocument(), &active);
        // The command raises a window in both rounds, but a focus that was in the tree must stay
        // there.
        EXPECT_EQ(tree().hasFocus(), inTree);
        waitForSearch(active);
    }
}

TEST_F(Program, RefinesAndSaysWhenValuesContradict) {
    QXUISession& session = newProject();
    addShop(session);
    session.refine();
    waitForSearch(session);
    EXPECT_EQ(boxes->said, QStringList(desktop::GetText(txRefined)));
    EXPECT_FALSE(items("Solutions").isEmpty()) << "a count of schedules, though none was looked for";
    // The shop doesn't fit into 0 - 5. Refining and searching must both say so in one box, and
    // name the values that clash: the finish range, the resource and a duration.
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
    // The wider range lifts the first contradiction, so what is reported next comes from the oil
    // alone.
    project.getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 9}));
    IQXQuantity& oil = project.createQuantity(nullptr);
    oil.setName("Oil");
    oil.getSlots().getAt(0)->setValue(TIValue(ireal(5)));
    IQXQuantityUsage& usage = project.createQuantityUsage(ctAllAtStart);
    usage.setQuantity(&oil);
    usage.setConsumptionValue(TIValue(ireal(7)));
    project.getJobs().getAt(0)->attachQuantity(usage);
    // The stock of 5 and this intake of 1 at time 8 make 6, which never covers the 7 that the job
    // takes at its start.
    oil.addBreak(TIValue(iint(8)), TIValue(ireal(1)));
    session.refine();
    waitForSearch(session);
    const QString taker = nameOf(project.getJobs().getAt(0));
    // From here on the boxes are no longer cleared between runs, so the checks look at the last
    // one.
    EXPECT_TRUE(boxes->said.back().contains("Oil: InitialQuantity 5, Intake 1 at 8, Consumption by " + taker + " 7"))
        << boxes->said.back().toStdString();
    // The same 7 now counts for each time unit, and the message has to word it that way.
    usage.setConsumptionType(ctPerTime);
    session.refine();
    waitForSearch(session);
    EXPECT_TRUE(boxes->said.back().contains(taker + " 7 per time unit")) << boxes->said.back().toStdString();
    // Without the oil, the following runs are free of its contradiction.
    project.destroyQuantity(oil);

    // Nor does one see why two jobs can't lie apart, unless one belongs to the other.
    IQXJob &outer = addJob(session, "Finishing", 3), &inner = addJob(session, "Varnish", 1);
    // Finishing lasts from 0 to 3, but the job nested in it starts at 5 and so can't lie within
    // it.
    outer.attachJob(inner);
    outer.getSlots().getAt(startSlot)->setValue(TIValue(iint(0)));
    inner.getSlots().getAt(startSlot)->setValue(TIValue(iint(5)));
    session.refine();
    waitForSearch(session);
    EXPECT_TRUE(boxes->said.back().contains("Varnish: nested in Finishing, Start 5"))
        << boxes->said.back().toStdString();
    // The text is accepted while both jobs exist. They are destroyed right after, which leaves a
    // statement whose two references lead nowhere, shown as "(deleted)" in the message below.
    IQXStatement& late = *project.addStatement(idPlandefCC);
    ASSERT_TRUE(late.setModel("Finishing.Start >= Varnish.Start + 2;", true));
    project.destroyJob(outer);
    project.destroyJob(inner);

    // A text that can't be used is left out, and the user told.
    session.getProject()->addStatement(idPlandefCC)->setModel("nonsense", true);
    session.refine();
    waitForSearch(session);
    // Texts that are left out don't make refining fail: the message begins as after any success
    // and lists them after that.
    EXPECT_TRUE(boxes->said.back().startsWith(desktop::GetText(txRefined)));
    EXPECT_TRUE(boxes->said.back().contains("left out")) << boxes->said.back().toStdString();
    EXPECT_TRUE(boxes->said.back().contains("(deleted) >= (deleted) + 2")) << boxes->said.back().toStdString();
}

// Twenty jobs of length 1, each after the one before, need 20 time units, and the last must finish
// by 19. The chain misses its deadline by one, and the message has to name that deadline.
TEST_F(Program, TellsTheDeadlineThatALongChainMisses) {
    constexpr int count = 20;
    QXUISession& session = newProject();
    for (int i = 0; i < count; ++i) {
        IQXJob& job = addJob(session, ("Step" + std::to_string(i)).c_str(), 1);
        if (i == 0) continue;
        auto& args = session.getProject()->addStatement(idJobOrderCC)->getArgs();
        // The predecessor is found by its index, which relies on the project starting without jobs
        // and listing them in the order they were added.
        args.getAt(firstJobArg)->setObject(session.getProject()->getJobs().getAt(i - 1));
        args.getAt(secondJobArg)->setObject(&job);
    }
    // "Step19" is the last job only while count is 20; the name here and the text expected below
    // change with it.
    session.getProject()->findJob("Step19")->getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, count - 1}));
    session.refine();
    waitForSearch(session);
    EXPECT_TRUE(boxes->said.back().contains("Step19: Finish 0 - 19")) << boxes->said.back().toStdString();
}

TEST_F(Program, NothingIsOfferedToStopBehindTheBoxOfAnEndedSearch) {
    struct Watcher : Answers {
        desktop::BoxAnswer Show(const QString& text, desktop::BoxIcon icon, desktop::BoxButtons buttons) override {
            // The state is read before the box is passed on, which is the moment when the user
            // would see the button behind it.
            wasOffered = isStopOffered();
            return Answers::Show(text, icon, buttons);
        }
        static bool isStopOffered() {
            // Other actions may carry the same command, so only one whose parent is a tool bar
            // counts.
            for (const QAction* button : app().getFrame()->findChildren<QAction*>())
                if (button->data() == cmdStopSearch && button->parent()->inherits("QToolBar"))
                    return button->isEnabled();
            throw std::logic_error("no such button");
        }
        // Empty until a box is shown, so the final comparison with false also fails if none came.
        std::optional<bool> wasOffered;
    };
    auto installed = std::make_unique<Watcher>();
    // The reference and the fixture's pointer are taken before ownership moves to InstallBoxes().
    Watcher& watcher = *installed;
    boxes = installed.get();
    desktop::InstallBoxes(std::move(installed));
    QXUISession& session = newProject();
    addShop(session);
    session.refine();
    // The buttons are refreshed by hand, and the check after it proves that Stop was on during the
    // run; otherwise its being off later would mean nothing.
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
    // Four kinds of change follow the search: a value, an added resource, whether a use is
    // exclusive, and the amount of workers taken. Taking the old schedule would undo them all, so
    // the box must list each on a line of its own.
    project.findJob("Cut")->getSlots().getAt(durationSlot)->setValue(TIValue(5));
    project.findJob("Drill")->attachResource(project.createResource(nullptr), true, nullptr, nullptr);
    project.findJob("Polish")->getResources().getAt(0)->setExclusive(false);
    work.setConsumptionValue(TIValue(TIInt{2, 2}));
    // No comes first because Yes undoes the changes. That the second box lists all four again
    // shows that No left them alone.
    for (const BoxAnswer answer : {BoxAnswer::No, BoxAnswer::Yes}) {
        boxes->said.clear();
        boxes->answers = {answer};
        session.chooseSolution(*session.getSolutions().back());
        ASSERT_EQ(boxes->said.size(), 1);
        for (const char* change : {"Cut.Duration 5", "what Drill uses", "what Cut uses", "what Polish uses"})
            EXPECT_TRUE(boxes->said[0].contains(QStringLiteral("\n\u2022 %1\n").arg(change)))
                << boxes->said[0].toStdString();
        // 5 is the later change, 3 the duration that Cut had when the schedule was found.
        EXPECT_EQ(duration.getValue().asInt(), answer == BoxAnswer::No ? 5 : 3);
    }
}

TEST_F(Program, OpenTimesStayOpenWhenValuesAreRefinedAndConfirmed) {
    QXUISession& session = newProject();
    const IQXJob& job = addJob(session, "Weld", 3);
    addJob(session, "Polish", 4);
    // Nothing limits these jobs, so their starts are open upwards. The second round would show a
    // bound that confirming the first result had left behind in the values.
    for (int round = 0; round < 2; ++round) {
        session.refine();
        waitForSearch(session);
        session.chooseSolution(*session.getSolutions().front());
        EXPECT_EQ(session.getTime().getValueText(*job.getSlots().getAt(startSlot), nullptr), "0 - INF");
    }
}

TEST_F(Program, MakesAProjectOfASolution) {
    QXUISession& session = newProject();
    addShop(session);
    session.startSearch(true);
    waitForSearch(session);
    ASSERT_GE(session.getSolutions().size(), 2u);
    // An unusual number of digits, to see that the new project takes over the format of the old
    // one.
    session.getSession()->getFormat().setAbsoluteDigits(7);
    session.openSolutionAsProject(*session.getSolutions().back());
    QXUISession& made = *app().getActiveProject();
    ASSERT_NE(&made, &session);
    EXPECT_TRUE(made.GetTitle().startsWith(session.GetTitle() + "_"));
    EXPECT_TRUE(made.IsModified());
    EXPECT_EQ(made.getSession()->getFormat().getAbsoluteDigits(), 7);
    EXPECT_TRUE(made.getProject()->getJobs().getAt(0)->getSlots().getAt(startSlot)->getValue().isExact());
    // The new project has no file yet, so saving asks for one and gets this path.
    boxes->files = {file("made.qxp")};
    EXPECT_TRUE(made.saveProject(false));
    EXPECT_TRUE(QFile::exists(file("made.qxp")));
}
