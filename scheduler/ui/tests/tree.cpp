// The tree keeps step with the model, and stays where somebody reads it.

#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/tests/support/shop.h"

#include <QDockWidget>
#include <QScrollBar>

TEST_F(Program, TreeKeepsStepWithTheModel) {
    QXUISession& session = newProject();
    IQXJob &first = addJob(session, "First", 1), &second = addJob(session, "Second", 1),
           &inner = addJob(session, "Inner", 1);
    first.attachJob(inner);
    second.attachJob(inner);
    for (const char* parent : {"First", "Second"}) {
        // Opening the branch makes its items. Until then items() may not find Inner below the
        // parents.
        QTreeWidgetItem* nested = open(items(parent).front(), "Nested Jobs");
        ASSERT_TRUE(nested);
        nested->setExpanded(true);
    }
    // Once in the list of jobs and once below each of its two parents.
    ASSERT_EQ(items("Inner").size(), 3);

    // Another job in front of it moves nothing that is open or selected.
    QTreeWidgetItem* selected = items("Inner").front(); // below First
    tree().setCurrentItem(selected);
    selected->setExpanded(true);
    first.attachJob(addJob(session, "Other", 1));
    session.getProject()->createResource(nullptr);
    settle();
    // The same item, not a new one with the same text, so the tree is updated in place.
    EXPECT_EQ(tree().currentItem(), selected);
    EXPECT_TRUE(selected->isExpanded());
    inner.setName("Core");
    EXPECT_EQ(items("Core").size(), 3);

    tree().setFocus();
    EXPECT_TRUE(app().Query(cmdDetach).enabled);
    QTest::keyClick(&tree(), Qt::Key_Delete);
    EXPECT_TRUE(items("Core").isEmpty());
    // Of First, Second, Core and Other three remain: the key destroys the job itself and doesn't
    // just detach it from First.
    EXPECT_EQ(session.getProject()->getJobs().getCount(), 3);

    // In the list of jobs it has no parent job to be detached from.
    tree().setCurrentItem(items("First").front());
    EXPECT_FALSE(app().Query(cmdDetach).enabled);
    tree().setCurrentItem(items("StdJobClass").front());
    EXPECT_FALSE(app().Query(cmdDelete).enabled);
}

// Commands mean what is selected where the focus is, and only that stands out.
TEST_F(Program, TreeIsPaleWithoutTheFocus) {
    QXUISession& session = newProject();
    addJob(session, "First", 1);
    settle();
    QTreeWidgetItem* selected = items("First").front();
    tree().setCurrentItem(selected);
    // Reads one pixel near the right end of the line, which the short text doesn't reach.
    const auto colourBehind = [&] {
        const QRect line = tree().visualItemRect(selected);
        return tree().viewport()->grab(line).toImage().pixelColor(line.width() - 2, line.height() / 2);
    };
    tree().setFocus();
    const int strong = colourBehind().lightness(), paper = tree().palette().color(QPalette::Base).lightness();
    ASSERT_TRUE(app().Execute(cmdFocusJobsTable));
    const int pale = colourBehind().lightness();
    // Compares distances from the paper, so it holds for light and dark palettes alike.
    EXPECT_LT(std::abs(pale - paper), std::abs(strong - paper));
    EXPECT_NE(pale, paper);
}

TEST_F(Program, TreeDoesntScrollAway) {
    QXUISession& session = newProject();
    for (int i = 0; i < 100; ++i) session.getProject()->createJob(nullptr);
    settle();
    QTreeWidgetItem* read = items("Job60").front();
    tree().scrollToItem(read, QAbstractItemView::PositionAtTop);
    ASSERT_EQ(tree().itemAt(0, 0), read);
    // Three lines above the one being read go away. With an unchanged scroll value Job63 would be
    // on top.
    for (const char* name : {"Job10", "Job11", "Job12"})
        editing::destroyObject(session, *session.getProject()->findJob(name));
    settle();
    EXPECT_EQ(tree().itemAt(0, 0), read);

    const QXUISession& other = addProject();
    settle();
    const QRect place = tree().visualItemRect(items(other.GetTitle().toUtf8()).front());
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

    // Removes every usage before the tree gets to act, so it meets a hundred removals at once.
    // Each job must have a usage when this is called.
    const auto dismissAll = [&] {
        for (IQXJob& job : project.getJobs()) project.destroyResourceUsage(*job.getResources().getAt(0));
        settle();
        EXPECT_EQ(assignments->childCount(), 0);
        EXPECT_TRUE(read->isExpanded());
    };
    dismissAll();
    EXPECT_EQ(tree().itemAt(0, 0), read);

    // The branch has lost its items, so it is filled and expanded again. This time the line at the
    // top is an assignment that disappears itself.
    for (IQXJob& job : project.getJobs()) job.attachResource(crew, true, nullptr, nullptr);
    settle();
    assignments->setExpanded(true);
    tree().scrollToItem(assignments->child(3), QAbstractItemView::PositionAtTop);
    const int line = tree().verticalScrollBar()->value();
    dismissAll();
    // With no line left to hold on to, the scroll value stays, cut to the new maximum: 50 with a
    // maximum of 30 becomes 30.
    EXPECT_EQ(tree().verticalScrollBar()->value(), std::min(line, tree().verticalScrollBar()->maximum()));
}

TEST_F(Program, TheTreeStaysWhereItIsReadAndShowsOnlyWhatThereIs) {
    newProject();
    EXPECT_EQ(tree().horizontalScrollBar()->maximum(), 0) << "as wide as what every project has";
    tree().setFocus();
    tree().setCurrentItem(items("UnsimultaneousJobs").front());
    // The plus key expands an item; one with nothing below it must stay empty.
    QTest::keyClick(&tree(), Qt::Key_Plus, Qt::KeypadModifier);
    EXPECT_EQ(tree().currentItem()->childCount(), 0);

    auto& bar = *dynamic_cast<QDockWidget*>(tree().parentWidget());
    // So narrow that the tree has to scroll sideways; otherwise the last check would hold by
    // itself.
    app().getFrame()->resizeDocks({&bar}, {120}, Qt::Horizontal);
    settle();
    QTreeWidgetItem* item = items("Constraint Classes").front();
    ASSERT_GT(tree().horizontalScrollBar()->maximum(), 0);
    // The click lies inside the 120 pixels that are shown. Selecting the item mustn't move the
    // tree sideways.
    QTest::mouseClick(tree().viewport(), Qt::LeftButton, {}, QPoint(90, tree().visualItemRect(item).center().y()));
    EXPECT_EQ(tree().currentItem(), item);
    EXPECT_EQ(tree().horizontalScrollBar()->value(), 0);
}
