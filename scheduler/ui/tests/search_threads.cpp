// A search runs while every window repaints and the tree is open.

#include "scheduler/model/tests/support/HardShop.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/tests/support/DialogUser.h"
#include "scheduler/ui/tests/support/shop.h"

#include <random>

// The search must go on for a while, so the project is made easy to solve in very many ways.
// Meanwhile the windows and the opened tree keep reading it.
TEST_F(Program, WindowsRepaintDuringASearch) {
    QXUISession& session = newProject();
    IQXProject& project = *session.getProject();
    IQXResource& resource = project.createResource(nullptr);
    IQXDiscrete& discrete = project.createDiscrete(nullptr);
    IQXResourcePool& pool = project.createResourcePool();
    pool.attachResource(resource);
    pool.attachResource(project.createResource(nullptr));
    for (int i = 0; i < 6; ++i) {
        IQXJob& job = project.createJob(nullptr);
        job.getSlots().getAt(durationSlot)->setValue(TIValue(1));
        // Jobs 1, 3 and 5 need the resource itself, jobs 0, 2 and 4 one of the pool, to which the
        // same resource belongs. The two groups therefore compete for it.
        if (i % 2)
            job.attachResource(resource, true, nullptr, nullptr);
        else
            job.attachResource(pool, 1, true, false, nullptr, nullptr);
        job.attachDiscrete(discrete, TIValue(1));
    }
    discrete.getSlots().getAt(0)->setValue(TIValue(4));
    // Six jobs of length 1 would fit into 20 even one after another, which leaves room for a great
    // many plans.
    project.getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 20}));
    IQXProfile& profile = project.createProfile();
    // A limit this high keeps the search from ending after a few solutions. The profile counts
    // only once it is the active one, so this comes before the start.
    profile.setMaxSolutions(1'000'000);
    project.setActiveProfile(profile);

    session.openPERT();
    session.openDescription(project.getMainJob());
    settle();
    const auto openAll = [&](const char* text) {
        for (QTreeWidgetItem* item : items(text)) {
            item->setExpanded(true);
            for (int i = 0; i < item->childCount(); ++i) item->child(i)->setExpanded(true);
        }
    };
    session.startSearch(true);
    ASSERT_TRUE(session.isSearching());
    QElapsedTimer clock;
    clock.start();
    bool openedSolution = false;
    while (clock.elapsed() < 4000 && session.isSearching()) {
        // Done again in every pass, because items may come or be replaced while the search runs.
        for (const char* text : {"Job1", "Resource1", "ResourcePool1", "DiscreteResource1"}) openAll(text);
        // update() only asks for a repaint. The painting happens while qWait below handles events.
        for (QWidget* widget : QApplication::allWidgets()) widget->update();
        if (!openedSolution && session.getSolutions().size() > 1) {
            session.openMultiview(session.getSolutions().back());
            openedSolution = true;
        }
        QTest::qWait(20);
    }
    // Fails if no second solution arrived within the loop, since then no window of a solution was
    // ever repainted during the search.
    EXPECT_TRUE(openedSolution);
    session.stopSearch();
    EXPECT_FALSE(session.isSearching());
}

TEST_F(Program, AProjectClosesWhileItsContradictionIsExplained) {
    // The waits let the closing fall into different moments of the search and the explanation.
    // Even 0 gives one repaint and one round of events, as the loop tests its condition at the
    // end.
    for (const int wait : {0, 20, 100, 400}) {
        QXUISession& session = newProject();
        IQXProject& project = *session.getProject();
        fillHardShop(project);
        // This bound sets the project apart from the one in the next test, which has an answer.
        project.getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 99}));
        session.startSearch(true);
        ASSERT_TRUE(session.isSearching());
        QElapsedTimer clock;
        clock.start();
        do {
            for (QWidget* widget : QApplication::allWidgets()) widget->update();
            settle();
        } while (clock.elapsed() < wait);
        // The copy is taken right before closing, so any message that closing itself brings makes
        // the lists differ.
        const QStringList said = boxes->said; // the explanation, where it came sooner
        app().closeWorkspace();
        EXPECT_EQ(app().getWorkspace(), nullptr);
        EXPECT_EQ(boxes->said, said) << "nobody asks any more";
    }
}

TEST_F(Program, TheWindowOfAPreviewShowsTheAnswerInTheEnd) {
    QXUISession& session = newProject();
    fillHardShop(*session.getProject());
    session.startSearch(true);
    // The first solution holds the refined values, the second is the preview. The search still
    // runs at that point, which the next line makes sure of.
    ASSERT_TRUE(QTest::qWaitFor([&] { return session.getSolutions().size() == 2; }, 60'000)) << "also when all is slow";
    EXPECT_TRUE(session.isSearching());
    session.openMultiview(session.getSolutions().back());
    settle();
    const auto title = [] { return app().getActiveFrame()->windowTitle(); };
    EXPECT_TRUE(title().contains("Preview"));
    // The search ends while a dialog is open. The window has to keep its preview until the dialog
    // is gone, and only then may it change to the answer.
    const auto stopInDialog = [&](QDialog&) {
        session.stopSearch();
        EXPECT_TRUE(title().contains("Preview")) << "the dialog may be about it";
    };
    withDialog([&] { editing::editProperties(session, session.getProject()->getJobs().getAt(0)); }, stopInDialog);
    EXPECT_TRUE(QTest::qWaitFor([&] { return title().contains("Solution1"); }));
    // Still two: the answer takes the place of the preview and isn't added to it.
    EXPECT_EQ(session.getSolutions().size(), 2u) << "the refined values and the answer";
    EXPECT_EQ(items("Solution1").size(), 1u);
    EXPECT_TRUE(items("Preview").empty());
}

// A user who can't decide.
TEST_F(Program, SearchesStartStopAndCloseInAnyOrder) {
    // No seed is given, so the generator yields the same choices in each run. Only the timing of
    // the searches differs.
    std::mt19937 random;
    const auto any = [&](std::size_t count) { return random() % count; };
    newProject();
    for (int step = 0; step < 150; ++step) {
        // Filled up to three before each step, so the index any(3) below is valid even after a
        // project was closed.
        while (app().getProjects().size() < 3) {
            QXUISession& added = addProject();
            any(2) ? addShop(added) : fillHardShop(*added.getProject());
            added.openMultiview();
        }
        QXUISession& project = *app().getProjects()[any(3)];
        switch (any(8)) {
        case 0:
            // The project may be in the middle of a search. It isn't touched again in this step,
            // and the next pass makes a new one.
            project.OnCloseDocument();
            break;
        case 1:
            project.stopSearch();
            break;
        case 2:
            project.refine();
            break;
        case 3:
        case 4:
            project.startSearch(any(2));
            break;
        case 5:
            if (!project.getSolutions().empty()) project.openMultiview(project.getSolutions().back());
            break;
        default:
            // Between 0 and 29 ms, in which searches get on and their results reach the windows.
            QTest::qWait(int(any(30)));
        }
    }
    // Nothing stops the other searches here. A fresh project must still be solved as usual,
    // whatever the steps before have left running.
    QXUISession& last = addProject();
    addShop(last);
    last.startSearch(true);
    waitForSearch(last);
    EXPECT_EQ(last.getSolutions().size(), 2u);
}
