// The PERT chart: what it shows of a project, where its layouters put the boxes, and how one works with it.

#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/pert/CPERTChartView.h"
#include "scheduler/ui/pert/CPERTTamrel.h"
#include "scheduler/ui/tests/support/Program.h"

#include <QGraphicsView>
#include <QPainter>
#include <QPrinter>
#include <QScrollBar>

namespace {

// Checks the PERT chart at two levels. The layout test builds plain graphs of equal boxes with
// graphOf(), in which a pair of indices puts one job into another or after it, and compares the
// corners that layOut() computes. The other tests use the fixture: they fill a project, call
// open() to get its chart, and then send mouse events, keys and commands to it. Changes to the
// project reach the diagram through settle(), so a test calls it before it looks at boxes or links
// again.
PERTGraph graphOf(int jobs, std::vector<std::pair<int, int>> nested, std::vector<std::pair<int, int>> orders) {
    PERTGraph graph(std::size_t(jobs),
                    PERTNode{.place = QRect(0, 0, 120, 80), .nested = {}, .followers = {}, .joined = {}});
    for (const auto& [outer, inner] : nested) graph[std::size_t(outer)].nested.push_back(inner);
    for (const auto& [first, second] : orders) graph[std::size_t(first)].followers.push_back(second);
    return graph;
}

// The corners keep the order of the nodes, so they can be compared with a plain list.
std::vector<QPoint> placesOf(const PERTGraph& graph) {
    std::vector<QPoint> places;
    for (const PERTNode& node : graph) places.push_back(node.place.topLeft());
    return places;
}

class PERT : public Program {
protected:
    void SetUp() override {
        // The base class comes first, because newProject() needs the program that it sets up.
        Program::SetUp();
        session = &newProject();
        project = session->getProject();
    }
    void TearDown() override {
        // Up to four questions can be answered with No while the base class ends the program, so
        // the answers must be there before it is called.
        boxes->answers.assign(4, desktop::BoxAnswer::No);
        Program::TearDown();
    }
    void open(IQXJob* root = nullptr) {
        settle();
        session->openPERT(nullptr, root);
        settle();
        // Relies on openPERT() having added its window at the end of the list. A second call of
        // open() lets chart point to the newer view.
        chart = static_cast<CPERTChartView*>(session->GetFrames().back()->GetActiveView());
        session->GetFrames().back()->showMaximized();
        settle();
    }
    IQXStatement& order(IQXJob& first, IQXJob& second) {
        IQXStatement& statement = *project->addStatement(idJobOrderCC);
        auto& args = statement.getArgs();
        args.getAt(firstJobArg)->setObject(&first);
        args.getAt(secondJobArg)->setObject(&second);
        return statement;
    }
    std::vector<const CPERTLink*> linksBetween(const IQXObject& first, const IQXObject& second) {
        std::vector<const CPERTLink*> found;
        // The direction counts: a link from B to A is not found when asked for A and B. The
        // diagram owns the links, so the pointers are good until it changes.
        for (const auto& link : chart->getDiagram().getLinks())
            if (link->first.getObject() == &first && link->second.getObject() == &second) found.push_back(link.get());
        return found;
    }
    // Where a point of the chart lies on the screen
    QPoint place(const QPointF& point) {
        // The canvas is the viewport of the graphics view. mapFromScene() gives viewport
        // coordinates, which is what mouse events sent to the canvas need.
        auto* canvas = static_cast<QGraphicsView*>(chart->getCanvas()->parentWidget());
        return canvas->mapFromScene(point);
    }
    QPoint captionOf(const IQXObject& object) {
        // A point 40 to the right of and 8 below the corner of the box, where it can be clicked or
        // gripped. The object must have a box, and after moving or scrolling the point has to be
        // asked for again.
        return place(chart->getDiagram().findBox(&object)->getRect().topLeft() + QPoint(40, 8));
    }
    void click(const QPoint& at) { QTest::mouseClick(chart->getCanvas(), Qt::LeftButton, {}, at); }

    QXUISession* session = nullptr;
    IQXProject* project = nullptr;
    CPERTChartView* chart = nullptr;
};

} // namespace

TEST(PERTLayouts, PlacesFollowFromTheLinks) {
    PERTGraph samples = graphOf(6, {}, {});
    layOut(samples, 0);
    // Five boxes stand in a row, 200 apart, and the sixth begins the next row, 100 further down.
    EXPECT_EQ(placesOf(samples),
              (std::vector<QPoint>{{10, 10}, {210, 10}, {410, 10}, {610, 10}, {810, 10}, {10, 110}}));

    // A root with two jobs, of which the first holds two more
    PERTGraph hierarchy = graphOf(5, {{0, 1}, {0, 2}, {1, 3}, {1, 4}}, {});
    layOut(hierarchy, 1);
    // The boxes without nested jobs stand 170 apart, at 15, 185 and 355. Job 1 is centred over its
    // two at (15 + 185) / 2 = 100, the root over the whole width at (15 + 355) / 2 = 185.
    EXPECT_EQ(placesOf(hierarchy), (std::vector<QPoint>{{185, 10}, {100, 110}, {355, 110}, {15, 210}, {185, 210}}));

    // 1 before 2 before 3 before 4, and 1 before 4; circles that leave the longest chain alone
    PERTGraph chain = graphOf(5, {}, {{1, 2}, {2, 3}, {3, 4}, {1, 4}, {4, 2}, {3, 3}});
    layOut(chain, 2);
    // Columns are 155 apart, and the longest way decides: job 4 follows 1 directly, but also 3, so
    // it stands at 15 + 3 * 155 = 480. Job 0 has no orders and stays in the first column.
    const int columns[] = {15, 15, 170, 325, 480};
    for (std::size_t i = 0; i < chain.size(); ++i) EXPECT_EQ(chain[i].place.left(), columns[i]) << i;

    PERTGraph unordered = graphOf(3, {{0, 1}, {0, 2}}, {});
    PERTGraph nested = unordered;
    layOut(unordered, 2);
    layOut(nested, 1);
    EXPECT_EQ(placesOf(unordered), placesOf(nested)) << "without orders the hierarchy decides";

    // Deep and in circles: it ends, and no two boxes overlap.
    constexpr int count = 20'000;
    PERTGraph deep(count, PERTNode{.place = QRect(0, 0, 120, 80), .nested = {}, .followers = {}, .joined = {}});
    // The last box leads back to the first, so the whole graph is one circle. Cut open there, it
    // is a chain with a column for each box, and the last one lies at 15 + 155 * 19999 = 3099860.
    for (int i = 0; i < count; ++i) deep[std::size_t(i)].followers = {(i + 1) % count};
    layOut(deep, 2);
    EXPECT_EQ(deep.back().place.left(), 15 + 155 * (count - 1));
}

TEST_F(PERT, ShowsWhatIsNestedAndWhatFollows) {
    IQXJob &a = addJob(*session, "A", 1), &b = addJob(*session, "B", 2), &shared = addJob(*session, "Shared", 3);
    a.attachJob(shared);
    b.attachJob(shared);
    order(a, b);
    IQXStatement& apart = *project->addStatement(idUnsimultCC);
    for (IQXJob* job : {&a, &b}) apart.addArg()->setObject(job);
    open();

    EXPECT_EQ(chart->getDiagram().getBoxes().size(), 5u) << "main job, three jobs and a junction";
    // Shared is nested in A and B and is also shown under the main job, so it has one box with
    // three links leading to it.
    for (const IQXJob* outer : {&a, &b, &project->getMainJob()})
        EXPECT_EQ(linksBetween(*outer, shared).size(), 1u) << outer->getName();
    EXPECT_EQ(linksBetween(a, b).size(), 1u);
    EXPECT_EQ(linksBetween(apart, a).size(), 1u);

    // Links between two boxes lie side by side, whichever way they lead.
    order(a, b);
    order(b, a);
    settle();
    std::vector<QLineF> lines;
    for (const auto* link : linksBetween(a, b)) lines.push_back(link->getLine());
    for (const auto* link : linksBetween(b, a)) lines.push_back(link->getLine());
    ASSERT_EQ(lines.size(), 3u);
    // Two links lead from A to B and one leads back. Each pair of them is compared by the distance
    // of the midpoints, which works for lines in any direction.
    for (std::size_t i = 0; i < 3; ++i)
        for (std::size_t j = 0; j < i; ++j) {
            const QPointF aside = lines[i].center() - lines[j].center();
            EXPECT_GT(std::hypot(aside.x(), aside.y()), 5);
        }

    // The addresses are taken while the objects exist. Later they serve just to ask for a box that
    // should be gone.
    const IQXObject *goneJob = &a, *goneJunction = &apart;
    project->destroyJob(a);
    settle();
    EXPECT_EQ(chart->getDiagram().findBox(goneJob), nullptr);
    EXPECT_EQ(linksBetween(b, shared).size(), 1u);
    // Argument 0 was the one for A. Without it B is the last job that the junction is linked to.
    apart.delArg(*apart.getArgs().getAt(0));
    project->destroyJob(b);
    settle();
    EXPECT_EQ(chart->getDiagram().findBox(goneJunction), nullptr) << "a junction goes with its last link";
}

TEST_F(PERT, BoxesAreDraggedAndWalked) {
    IQXJob &a = addJob(*session, "A", 1), &b = addJob(*session, "B", 2), &c = addJob(*session, "C", 2);
    order(a, b);
    order(b, c);
    open();
    CPERTVertex& box = *chart->getDiagram().findBox(&b);
    const QPoint before = box.getRect().topLeft(), grip = captionOf(b);
    QTest::mousePress(chart->getCanvas(), Qt::LeftButton, {}, grip);
    QTest::mouseMove(chart->getCanvas(), grip + QPoint(20, 30));
    // Both moves are measured from where the button went down: the box ends 40 and 60 away, not at
    // the sum of the two moves.
    QTest::mouseMove(chart->getCanvas(), grip + QPoint(40, 60));
    QTest::mouseRelease(chart->getCanvas(), Qt::LeftButton, {}, grip + QPoint(40, 60));
    EXPECT_EQ(box.getRect().topLeft(), before + QPoint(40, 60));
    const QLineF line = linksBetween(a, b).front()->getLine();
    EXPECT_TRUE(QRectF(box.getRect()).contains(line.p2())) << "the link followed";

    const QPoint dropped = captionOf(b);
    QTest::mousePress(chart->getCanvas(), Qt::LeftButton, {}, dropped);
    QTest::mouseMove(chart->getCanvas(), dropped + QPoint(30, 30));
    EXPECT_NE(box.getRect().topLeft(), before + QPoint(40, 60));
    QTest::keyClick(chart->getCanvas()->parentWidget(), Qt::Key_Escape);
    // The button is still down after Escape, but moving and releasing the mouse must no longer
    // move the box.
    QTest::mouseMove(chart->getCanvas(), dropped + QPoint(50, 50));
    QTest::mouseRelease(chart->getCanvas(), Qt::LeftButton, {}, dropped + QPoint(50, 50));
    EXPECT_EQ(box.getRect().topLeft(), before + QPoint(40, 60)) << "Escape takes it back";

    // Past the edge the chart scrolls, by no more than that at a time.
    const QPoint outside(chart->getCanvas()->width() + 50, captionOf(b).y()), shift = outside - captionOf(b);
    const QPoint inside = box.getRect().topLeft();
    QTest::mousePress(chart->getCanvas(), Qt::LeftButton, {}, captionOf(b));
    QTest::mouseMove(chart->getCanvas(), outside);
    QTest::mouseRelease(chart->getCanvas(), Qt::LeftButton, {}, outside);
    // The box follows the mouse by shift and gains what the chart scrolled meanwhile. So it goes
    // further than shift, but less than twice as far.
    EXPECT_GT(box.getRect().left(), inside.x() + shift.x());
    EXPECT_LT(box.getRect().left(), inside.x() + 2 * shift.x());
    box.moveTo(inside);

    QWidget* canvas = chart->getCanvas()->parentWidget();
    // C follows B, so Right leads along the order to C and Left leads back to B.
    QTest::keyClick(canvas, Qt::Key_Right);
    EXPECT_EQ(chart->getFocusedBox(), chart->getDiagram().findBox(&c));
    QTest::keyClick(canvas, Qt::Key_Left);
    EXPECT_EQ(chart->getFocusedBox(), &box);

    // "Move": the arrow keys move the box, Escape takes it back.
    const QPoint start = box.getRect().topLeft();
    ASSERT_TRUE(app().Execute(cmdMoveBox));
    QTest::keyClick(canvas, Qt::Key_Down);
    EXPECT_EQ(box.getRect().topLeft(), start + QPoint(0, 10));
    QTest::keyClick(canvas, Qt::Key_Escape);
    EXPECT_EQ(box.getRect().topLeft(), start);

    // A job that is deleted while its box moves leaves nothing to take back.
    ASSERT_TRUE(app().Execute(cmdMoveBox));
    // The answer for the question that Delete asks. The box being moved disappears with its job,
    // so the next Escape finds nothing to put back and no box has the focus.
    boxes->answers = {desktop::BoxAnswer::Yes};
    QTest::keyClick(canvas, Qt::Key_Delete);
    settle();
    EXPECT_EQ(project->getJobs().getCount(), 2);
    QTest::keyClick(canvas, Qt::Key_Escape);
    EXPECT_EQ(chart->getFocusedBox(), nullptr);
    // With no box focused, an arrow key begins at the first box of the diagram.
    QTest::keyClick(canvas, Qt::Key_Down);
    EXPECT_EQ(chart->getFocusedBox(), chart->getDiagram().getBoxes().front().get()) << "without the mouse";
}

TEST_F(PERT, BoxesStayWhereTheyWerePutWhenACalendarIsSaved) {
    IQXJob& job = addJob(*session, "Weld", 2);
    IQXJob& next = addJob(*session, "Paint", 1);
    order(job, next);
    open();
    QXUICalendar calendar;
    calendar.workingDays.fill(true);
    // Given in minutes: 8 * 60 = 480 to 17 * 60 = 1020.
    calendar.workingHours = {{8 * 60, 17 * 60}};
    calendar.touch();
    ASSERT_TRUE(calendar.OnSaveDocument(file("week.cld")));
    ASSERT_TRUE(session->setCalendarUsage({true, file("week.cld"), plainDate({2026, 1, 5}), tuHour, 5}));
    settle();
    CPERTVertex& box = *chart->getDiagram().findBox(&job);
    EXPECT_FALSE(box.getRect().intersects(chart->getDiagram().findBox(&next)->getRect())) << "dates need more room";

    const QPoint place(40, 900);
    // Puts the box where no layouter would be expected to leave it, so that a new layout after
    // reloading the calendar would show.
    chart->moveBox(box, place);
    session->reloadCalendar();
    settle();
    EXPECT_EQ(box.getRect().topLeft(), place);
}

TEST_F(PERT, NewBoxesStandBesideTheOthers) {
    for (const char* name : {"A", "B", "C"}) addJob(*session, name, 1);
    open();
    const auto standClear = [&] {
        for (const auto& one : chart->getDiagram().getBoxes())
            for (const auto& other : chart->getDiagram().getBoxes())
                if (one != other && one->getRect().intersects(other->getRect())) return false;
        return true;
    };
    for (const int more : {2, 30}) {
        // i % 3 is 0 for every third job, which gets the long name: one of the first 2, and 10 of
        // the 30. Boxes of different widths make overlaps more likely if a fixed step were used.
        for (int i = 0; i < more; ++i) addJob(*session, i % 3 ? "Short" : "AJobWithALongNameForAWideBox", 1);
        settle();
        // The main job has a box too, but is not counted among the jobs.
        EXPECT_EQ(chart->getDiagram().getBoxes().size(), std::size_t(project->getJobs().getCount()) + 1);
        EXPECT_TRUE(standClear());
    }
    for (int layouter = 0; layouter < layouterCount; ++layouter) {
        // The commands of the layouters have consecutive numbers in the order of the table.
        ASSERT_TRUE(app().Execute(cmdFirstLayouter + layouter));
        EXPECT_TRUE(standClear()) << layouters[layouter].name;
    }

    // The key stays where it is while the chart is scrolled.
    CPERTTamrel* key = nullptr;
    for (auto* child : chart->getCanvas()->findChildren<QWidget*>())
        if (!key) key = dynamic_cast<CPERTTamrel*>(child);
    ASSERT_TRUE(key);
    const QPoint before = key->pos();
    QScrollBar& bar = *qobject_cast<QGraphicsView*>(chart->getCanvas()->parentWidget())->horizontalScrollBar();
    bar.setValue(bar.maximum());
    // Makes sure that the chart was wide enough to scroll, since otherwise an unchanged position
    // would prove nothing.
    EXPECT_GT(bar.value(), 0);
    EXPECT_EQ(key->pos(), before);
}

TEST_F(PERT, GoesInAndOutAndBack) {
    IQXJob &outer = addJob(*session, "Outer", 1), &inner = addJob(*session, "Inner", 2),
           &core = addJob(*session, "Core", 1);
    outer.attachJob(inner);
    inner.attachJob(core);
    open();
    click(captionOf(outer));
    EXPECT_FALSE(app().Query(cmdFirstLevelUp).enabled);
    ASSERT_TRUE(app().Execute(cmdSubdiagram));
    EXPECT_EQ(chart->getRoot(), &outer);
    EXPECT_EQ(chart->getDiagram().getBoxes().size(), 3u);
    EXPECT_TRUE(session->GetFrames().back()->windowTitle().startsWith("Outer"));
    click(captionOf(inner));
    ASSERT_TRUE(app().Execute(cmdSubdiagram));
    // Going up keeps the way ahead, so Next leads to Inner again. Two steps back from there pass
    // Outer and reach the main job, where the way back ends.
    ASSERT_TRUE(app().Execute(cmdFirstLevelUp));
    EXPECT_EQ(chart->getRoot(), &outer);
    ASSERT_TRUE(app().Execute(cmdNext));
    EXPECT_EQ(chart->getRoot(), &inner);
    ASSERT_TRUE(app().Execute(cmdBack));
    ASSERT_TRUE(app().Execute(cmdBack));
    EXPECT_EQ(chart->getRoot(), &project->getMainJob());
    EXPECT_FALSE(app().Query(cmdBack).enabled);

    // A job that is gone is gone from the way back and forth, too.
    project->destroyJob(outer);
    settle();
    // Outer was between the main job and Inner. With it gone, one step leads straight to Inner.
    ASSERT_TRUE(app().Execute(cmdNext));
    EXPECT_EQ(chart->getRoot(), &inner);

    // Nor does the way back lead from a chart to itself.
    IQXJob &one = addJob(*session, "One", 1), &two = addJob(*session, "Two", 1);
    // The way is now main job, Inner, One, Two, Inner. Without One and Two, Inner would stand
    // there twice in a row, and Back would seem to do nothing. The two must become one, so that a
    // single step reaches the main job.
    for (IQXJob* root : {&one, &two, &inner}) chart->showSubdiagram(root);
    project->destroyJob(one);
    project->destroyJob(two);
    settle();
    ASSERT_TRUE(app().Execute(cmdBack));
    EXPECT_EQ(chart->getRoot(), &project->getMainJob());
    // Returns to Inner, because the last check needs a chart whose root is about to be destroyed.
    ASSERT_TRUE(app().Execute(cmdNext));

    // A schedule's chart tells which one it shows.
    session->openPERT(&project->createSolution(false));
    EXPECT_NE(session->GetFrames().back()->windowTitle(), session->GetFrames().front()->windowTitle());
    project->initSolutions();
    settle();

    // Counted after the schedules were reset and the windows have settled, so the difference below
    // comes from destroying Inner.
    const std::size_t windows = session->GetFrames().size();
    project->destroyJob(inner);
    settle();
    EXPECT_EQ(session->GetFrames().size(), windows - 1) << "a chart closes with its root";
}

TEST_F(PERT, HidesWhatIsNestedAndClassesOfLinks) {
    IQXJob &outer = addJob(*session, "Outer", 1), &inner = addJob(*session, "Inner", 2);
    outer.attachJob(inner);
    IQXStatement& follows = order(outer, inner);
    open(&outer);
    click(captionOf(outer));
    // The key works as a switch: the first press hides what is nested in the clicked box, the
    // second shows it again. The box stays in the diagram meanwhile and is just invisible.
    QTest::keyClick(chart->getCanvas()->parentWidget(), Qt::Key_Plus);
    EXPECT_FALSE(chart->getDiagram().findBox(&inner)->isVisible());
    QTest::keyClick(chart->getCanvas()->parentWidget(), Qt::Key_Plus);
    EXPECT_TRUE(chart->getDiagram().findBox(&inner)->isVisible());

    const auto isOrderShown = [&] {
        for (const auto& link : chart->getDiagram().getLinks())
            if (link->object == &follows) return link->isVisible();
        return false;
    };
    EXPECT_TRUE(isOrderShown());
    ASSERT_TRUE(app().Execute(cmdFirstLinkClass + 1)); // after "Attached job"
    EXPECT_FALSE(isOrderShown());
    ASSERT_TRUE(app().Execute(cmdFirstLinkClass + 1));
    EXPECT_TRUE(isOrderShown());

    QPrinter printer;
    printer.setOutputFileName(file("chart.pdf"));
    EXPECT_EQ(chart->GetPageCount(printer), 1);
    const auto pageAt = [&](int dotsPerInch, int number = 1) {
        QImage page(printer.pageRect(QPrinter::DevicePixel).size().toSize(), QImage::Format_RGB32);
        // Converts dots per inch to dots per metre: 100 gives 1000000 / 254 = 3937. The image
        // keeps its size in pixels and merely claims another resolution, so the drawings at 100
        // and 1200 must be equal.
        page.setDotsPerMeterX(dotsPerInch * 10000 / 254);
        page.setDotsPerMeterY(dotsPerInch * 10000 / 254);
        page.fill(Qt::white);
        QPainter painter(&page);
        chart->OnPrint(painter, printer, number);
        painter.end();
        return page;
    };
    const auto countInked = [](const QImage& page) {
        int inked = 0;
        // Looks at every third pixel in both directions, which is a ninth of the page.
        for (int y = 0; y < page.height(); y += 3)
            for (int x = 0; x < page.width(); x += 3) inked += page.pixelColor(x, y) != Qt::white;
        return inked;
    };
    const QImage page = pageAt(100);
    // At least one in 50 of the examined pixels must be coloured. A page of 900 by 900 has 90000
    // of them, so more than 1800 are needed.
    EXPECT_GT(countInked(page), page.width() * page.height() / 9 / 50);
    EXPECT_TRUE(page == pageAt(1200)) << "texts fit their boxes on every printer";

    // A long plan is too small to read on one page.
    IQXJob* last = &outer;
    for (int i = 0; i < 30; ++i) {
        IQXJob& next = addJob(*session, ("Step" + std::to_string(i)).c_str(), 2);
        // Each step follows the one before it, which makes a chain that begins at Outer and grows
        // in one direction.
        order(*last, next);
        last = &next;
    }
    open();
    const int pages = chart->GetPageCount(printer);
    EXPECT_GT(pages, 2);
    // The last page is checked as well, so the page count must not include an empty one at the
    // end.
    for (const int number : {1, pages}) EXPECT_GT(countInked(pageAt(100, number)), 0) << number << " of " << pages;
}

TEST_F(PERT, OwnClassesOfConstraintsHaveTheirLinks) {
    IQXStatementClass& own = project->createConstraintClass();
    own.setName("TogetherOnly");
    own.addParameter(ptObject).setSubType(otJob);
    IQXStatement& statement = project->addStatement(own);
    IQXJob& job = addJob(*session, "Job", 1);
    statement.getArgs().getAt(0)->setObject(&job);
    open();
    ASSERT_EQ(linksBetween(statement, job).size(), 1u);
    EXPECT_EQ(linksBetween(statement, job).front()->linkClass.name, "TogetherOnly");
    own.setName("Renamed");
    settle();
    EXPECT_EQ(linksBetween(statement, job).front()->linkClass.name, "Renamed");
    // The statement goes with its class, and its junction with it, which leaves the boxes of the
    // main job and of Job. The reference to the statement must not be used from here on.
    project->destroyConstraintClass(own);
    settle();
    EXPECT_EQ(chart->getDiagram().getBoxes().size(), 2u);
    EXPECT_FALSE(app().Query(cmdFirstLinkClass + 4).checked) << "the class left the key";
}

TEST_F(PERT, LinksAreChosenAndDeleted) {
    IQXJob &a = addJob(*session, "A", 1), &b = addJob(*session, "B", 2), &c = addJob(*session, "C", 2);
    order(a, b);
    IQXStatement& apart = *project->addStatement(idUnsimultCC);
    for (IQXJob* job : {&a, &b, &c}) apart.addArg()->setObject(job);
    b.attachJob(c);
    open();

    const auto choose = [&](const IQXObject& first, const IQXObject& second) {
        const auto links = linksBetween(first, second);
        // A click in the middle of a line is unambiguous as long as there is one link between the
        // two, hence the check.
        ASSERT_EQ(links.size(), 1u);
        click(place(links.front()->getLine().pointAt(0.5)));
    };
    choose(apart, c);
    ASSERT_TRUE(app().Execute(cmdDeleteStatement));
    settle();
    // A link from a junction stands for one argument, so deleting it takes C out and leaves A and
    // B in the constraint.
    EXPECT_EQ(apart.getArgs().getCount(), 2) << "one job left the constraint";

    choose(a, b);
    // This link is an order and not a nesting, so there is nothing to detach, but its statement
    // can be deleted.
    EXPECT_FALSE(app().Query(cmdDetachLinkedJob).enabled);
    ASSERT_TRUE(app().Execute(cmdDeleteStatement));
    settle();
    EXPECT_TRUE(linksBetween(a, b).empty());

    ASSERT_TRUE(app().Execute(cmdFirstLayouter + 1));
    choose(b, c);
    ASSERT_TRUE(app().Execute(cmdDetachLinkedJob));
    settle();
    EXPECT_EQ(b.getJobs().getCount(), 0);

    // A job's box grows with its texts, and becomes wider at its side, as far as they need.
    CPERTVertex& box = *chart->getDiagram().findBox(&a);
    const int shortest = box.getRect().width();
    ASSERT_TRUE(a.setName("AJobWithQuiteALongNameThatNeedsMoreRoomThanOthers"));
    settle();
    EXPECT_GT(box.getRect().width(), shortest + 30);
    chart->moveBox(box, {0, 300}); // where no other one lies on it
    const QRect before = box.getRect();
    // The grip for the width is near the right edge: 5 inside it and 40 below the top, away from
    // the caption, which would move the box.
    const QPoint side = place(before.topRight() + QPoint(-5, 40));
    QTest::mousePress(chart->getCanvas(), Qt::LeftButton, {}, side);
    QTest::mouseMove(chart->getCanvas(), side + QPoint(10, 0));
    QTest::mouseMove(chart->getCanvas(), side + QPoint(30, 0));
    QTest::mouseRelease(chart->getCanvas(), Qt::LeftButton, {}, side + QPoint(30, 0));
    EXPECT_EQ(box.getRect().width(), before.width() + 30);
    EXPECT_EQ(box.getRect().topLeft(), before.topLeft());
}
