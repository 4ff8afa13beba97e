// A planner who does anything at any time: windows and projects stay sound. SEED and STEPS choose another day.

#include "desktop/Dialog.h"
#include "scheduler/model/TQXUid.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/pert/CPERTChartView.h"
#include "scheduler/ui/session/QXUICalendar.h"
#include "scheduler/ui/tests/support/DialogUser.h"
#include "scheduler/ui/views/PaneGrid.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"
#include "scheduler/ui/views/QXUITableView.h"

#include <QDir>

#include <random>
#include <set>

namespace {

// Numbers, expressions, infinities, an empty text, a number too large for a double and a whole
// constraint: what a field may accept is mixed with what it has to refuse.
constexpr const char* texts[] = {"5",   "9 - 3",           "INF", "-INF", "", "Job1", "x y", "1e400",
                                 "2.5", "Job1.Start > 3;", "Z"};
constexpr Qt::Key keys[] = {Qt::Key_Up,     Qt::Key_Down,   Qt::Key_Left,  Qt::Key_Right, Qt::Key_Tab,
                            Qt::Key_Return, Qt::Key_Escape, Qt::Key_Space, Qt::Key_Home,  Qt::Key_End,
                            Qt::Key_F2,     Qt::Key_Delete, Qt::Key_Plus,  Qt::Key_Minus, Qt::Key_PageDown};

// Adds a random user to the fixture: keys, mouse, tree and commands, with a hand that leaves
// whatever dialog comes up. All choices draw from one generator, which the test seeds before the
// first of them.
class RandomEvents : public Program {
protected:
    // Gives 0 to count - 1, so count must not be 0. Used as a condition, any(8) holds in 7 of 8
    // cases and !any(8) in one.
    int any(std::size_t count) { return int(random() % count); }
    template <class T, std::size_t n>
    const T& oneOf(const T (&all)[n]) {
        return all[any(n)];
    }

    int anyCommand() {
        // Seven of eight commands come from the range that includes cmdEditName. Half of the rest
        // are from FileNew up to, but not including, AppExit, which would end the run. The
        // remaining sixteenth picks a layouter or a link class.
        if (any(8)) return cmdWorkspaceBar + any(cmdEditName + 1 - cmdWorkspaceBar);
        if (any(2)) return desktop::FileNew + any(desktop::AppExit - desktop::FileNew);
        return any(2) ? cmdFirstLayouter + any(layouterCount) : cmdFirstLinkClass + any(5);
    }

    // Fills some fields of a dialog and leaves it, one way or the other.
    void leaveDialogs() {
        // An open popup takes the input before any dialog does, so it goes first.
        if (QWidget* popup = QApplication::activePopupWidget()) popup->close();
        // A key such as Return or Escape may end the dialog and delete it while this method still
        // runs. The guarded pointer becomes null then, and is asked again after each step.
        const QPointer<QDialog> dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (!dialog) return;
        if (!dynamic_cast<desktop::Dialog*>(dialog.data())) return dialog->reject(); // Qt's own
        // At most seven inputs, fewer if the dialog goes away or the focus leaves it.
        for (int i = any(8); i > 0 && dialog && dialog->isVisible(); --i) {
            QWidget* field = QApplication::focusWidget();
            if (!field || !dialog->isAncestorOf(field)) break;
            if (qobject_cast<QComboBox*>(field) && any(3)) QTest::keyClick(field, Qt::Key_Down);
            // Two of three inputs are single keys, and half of those are Tab, so that the typing
            // gets around to other fields. The third types one of the texts.
            if (any(3))
                QTest::keyClick(field, any(2) ? Qt::Key_Tab : oneOf(keys));
            else
                QTest::keyClicks(field, QString::fromLatin1(oneOf(texts)));
        }
        if (!dialog) return;
        if (any(3)) dialog->accept();
        // A dialog may refuse what was typed and stay visible after accept(). Half of the time it
        // is then rejected, otherwise it stays for the next call to try again.
        if (dialog && dialog->isVisible() && any(2)) dialog->reject();
    }

    // Something of everything, so that no day begins with empty lists
    void plan(QXUISession& session) {
        IQXProject& project = *session.getProject();
        IQXResource& crane = project.createResource(nullptr);
        IQXResourcePool& pool = project.createResourcePool();
        // The crane is both a resource of its own and a member of the pool, so jobs that need the
        // one or the other can get in each other's way.
        pool.attachResource(crane);
        pool.attachResource(project.createResource(nullptr));
        IQXDiscrete& workers = project.createDiscrete(nullptr);
        IQXQuantity& bricks = project.createQuantity(nullptr);
        IQXJob* before = nullptr;
        for (const char* name : {"Dig", "Walls", "Roof", "Paint"}) {
            IQXJob& job = addJob(session, name, 2 + any(3));
            job.attachDiscrete(workers, TIValue(1));
            if (any(2)) job.attachResource(crane, true, nullptr, nullptr);
            if (any(2)) job.attachResource(pool, 1, true, false, nullptr, nullptr);
            // Each job after the first is tied to the one before it: four jobs give three
            // statements, Dig to Walls, Walls to Roof and Roof to Paint.
            if (before) {
                auto& order = project.addStatement(idJobOrderCC)->getArgs();
                order.getAt(0)->setObject(before);
                order.getAt(4)->setObject(&job);
            }
            before = &job;
        }
        project.createQuantityUsage(ctPerTime).setQuantity(&bricks);
        project.createVariable(vkCommon, vtIntervalInteger);
        project.createConstraintClass().addParameter(ptValue);
        project.getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 40}));
        // Half of the plans end here and have no calendar.
        if (any(2)) return;
        QXUICalendar week;
        week.workingDays = {true, true, true, true, true, false, false};
        // Minutes from midnight: 8 * 60 + 30 = 510 is half past eight, and the gap from 720 to 780
        // is the noon break.
        week.workingHours = {{8 * 60 + 30, 12 * 60}, {13 * 60, 17 * 60}};
        // The project names its calendar by file, so the file has to be there before
        // setCalendarUsage. The document itself is local and ends with this method.
        ASSERT_TRUE(week.OnSaveDocument(file("c.cld")));
        const auto unit = TimeUnit(any(tuDay + 1));
        ASSERT_TRUE(session.setCalendarUsage({true, file("c.cld"), plainDate({2027, 1, 4}), unit, 5}));
    }

    void useMouse() {
        QWidget& frame = *app().getFrame();
        // The topmost 30 pixels are left out: with a height of 600, y runs from 30 to 599. The
        // frame must be higher than that, or the range would be empty.
        const QPoint place(any(std::size_t(frame.width())), 30 + any(std::size_t(frame.height()) - 30));
        QWidget* widget = frame.childAt(place);
        if (!widget || widget->window() != &frame) return;
        const QPoint at = widget->mapFrom(&frame, place);
        const Qt::MouseButton button = any(5) ? Qt::LeftButton : Qt::RightButton;
        // Handling a press or a move may delete the widget, so it is asked for before every
        // further event of the drag.
        const QPointer<QWidget> alive = widget;
        switch (any(4)) {
        case 0:
            QTest::mouseDClick(widget, Qt::LeftButton, {}, at);
            break;
        case 1:
            QTest::mousePress(widget, Qt::LeftButton, {}, at);
            // Three moves in one direction, each step up to 20 pixels sideways and 10 up or down,
            // and possibly none at all.
            for (int i = 1; i < 4 && alive; ++i) QTest::mouseMove(widget, at + i * QPoint(any(40) - 20, any(20) - 10));
            if (alive) QTest::mouseRelease(widget, Qt::LeftButton, {}, at);
            break;
        default:
            QTest::mouseClick(widget, button, {}, at);
        }
    }

    void chooseInTree() {
        QList<QTreeWidgetItem*> all;
        // The iterator also visits items below closed ones, so a choice can fall on an item that
        // isn't in sight.
        for (QTreeWidgetItemIterator i(&tree()); *i; ++i) all << *i;
        if (all.isEmpty()) return;
        QTreeWidgetItem* item = all[any(std::size_t(all.size()))];
        item->setExpanded(any(3));
        tree().setCurrentItem(item);
        tree().setFocus();
    }

    // Seeded from SEED at the start of the test. One more or one less call of any() changes all
    // choices that follow.
    std::mt19937 random;
};

// What the rows of a window say, opened like those of another one. New rows and columns stand at the end, so the order
// tells nothing.
QStringList rowsOf(QXUIMultiViewFrm& frame, const QXUIMultiViewFrm& like) {
    QStringList texts;
    for (desktop::View* view : frame.GetViews()) {
        const auto* table = dynamic_cast<const QXUITableView*>(view);
        if (!table) continue;
        const PaneKind kind = table->getPaneKind();
        const RowList &rows = frame.getRows(kind), &others = like.getRows(kind);
        // Open rows are compared by object and not by row number, because the two windows may
        // order their rows differently.
        std::set<const IQXObject*> open;
        for (int row = 0; row < others.getCount(); ++row)
            if (others.getState(row) == QXUIViewsObject::Open) open.insert(others.getObject(row));
        QString outer;
        // The count is read anew on each pass: opening a row can bring in further ones, which have
        // to be visited as well.
        for (int row = 0; row < rows.getCount(); ++row) {
            if (open.contains(rows.getObject(row)) && rows.getState(row) != QXUIViewsObject::Open)
                frame.openRow(kind, row);
            // Values count only where both windows show the table. Otherwise the column count is
            // taken as 1, and just column 0 is read.
            const bool hasValues = frame.getGrid().showsTable(kind) && like.getGrid().showsTable(kind);
            QStringList cells;
            for (int column = hasValues ? table->getColumnCount() : 1; column-- > 0;)
                if (const QString text = table->getCellText(row, column); !text.isEmpty()) cells << text;
            cells.sort();
            // The text of the last row at level 0 is put before each row below it. After sorting,
            // equal inner rows of different jobs can still be told apart.
            if (rows.getAt(row)->level == 0) outer = table->getCellText(row, 0);
            texts << outer + ": " + cells.join(" | ");
        }
    }
    texts.sort();
    return texts;
}

std::set<const void*> objectsOf(const CPERTChartView& chart) {
    // Sets of addresses: the order of boxes and links doesn't matter. Two charts can be compared
    // this way only if they show the same project.
    std::set<const void*> objects;
    for (const auto& box : chart.getDiagram().getBoxes()) objects.insert(box->getObject());
    for (const auto& link : chart.getDiagram().getLinks()) objects.insert(link->object);
    return objects;
}

// The open part of the tree, or, of a new tree, the part that was open in the old one
QStringList textsOf(QTreeWidgetItem& item, const QString& path, std::set<QString>& open, bool isNew) {
    // A path is made of positions, such as ".0.2" for the third child of the first. Expanding has
    // to come before the check below, which leaves out the children of closed items.
    if (isNew) item.setExpanded(open.contains(path));
    QStringList texts(path + ' ' + item.text(0));
    if (!item.isExpanded()) return texts;
    open.insert(path);
    for (int i = 0; i < item.childCount(); ++i)
        texts += textsOf(*item.child(i), path + '.' + QString::number(i), open, isNew);
    return texts;
}

TEST_F(RandomEvents, NothingBreaks) {
    // Without SEED this gives 0, so the usual run starts from the same seed each time.
    random.seed(unsigned(qEnvironmentVariableIntValue("SEED")));
    const int steps = qEnvironmentVariableIsSet("STEPS") ? qEnvironmentVariableIntValue("STEPS") : 1500;
    // A relative file name typed into some dialog then ends up in the folder of the test.
    QDir::setCurrent(folder().path());
    plan(newProject());
    // The context of the timers. When it is destroyed, at the end or after a failed assertion, a
    // pending call is dropped and can't use locals that are gone.
    QObject leaver;
    const std::function<void()> leave = [&] {
        // The timer is set again before the dialog is handled. If a key opens a further modal
        // dialog, this call is stuck inside it, and only the next timer can get it out.
        QTimer::singleShot(1, &leaver, leave); // a dialog may open another
        leaveDialogs();
    };
    leave();
    for (int step = 0; step < steps; ++step) {
        // Answers and files are replaced at each step, so nothing left over from an earlier
        // command reaches a later question. The chosen file need not fit the kind of document.
        boxes->answers = {desktop::BoxAnswer(any(5)), desktop::BoxAnswer(any(5))};
        boxes->files = {file(oneOf({"a.qxp", "b.qxp", "c.cld", "d.qxw"}))};
        // An earlier step may have closed the last project, and most commands would then find
        // nothing to work on.
        if (!app().getActiveProject()) plan(newProject());
        // Mouse, tree and keys get a sixth of the steps each, commands the other half.
        switch (any(6)) {
        case 0:
            useMouse();
            break;
        case 1:
            chooseInTree();
            break;
        case 2:
            if (QWidget* field = QApplication::focusWidget()) QTest::keyClick(field, oneOf(keys));
            break;
        default:
            const int command = anyCommand();
            // These three are carried out only once in eight times they are drawn, so that a day
            // isn't mostly spent on changing projects.
            const bool isRare = command == cmdNewProject || command == cmdDetachProject || command == cmdMakeProject;
            if (!isRare || !any(8)) app().Execute(command);
        }
        // Events are handled only at every tenth step, so several commands can pile up before the
        // windows catch up. Every fiftieth step also makes the frame paint itself into a picture.
        if (step % 10 == 0) settle();
        if (step % 50 == 0) app().getFrame()->grab();
    }
    for (const QString& text : boxes->said)
        EXPECT_FALSE(text.contains("taken back") || text.contains("can't be drawn")) << text.toStdString();

    // Windows and tree show what new ones show.
    settle();
    for (QXUISession* session : std::vector(app().getWorkspace()->getSessions())) {
        session->stopSearch();
        // A copy, taken before the two new windows open. They serve as the measure and must not be
        // compared with themselves.
        const std::vector<desktop::ChildFrame*> frames = session->GetFrames();
        session->openMultiview();
        auto& fresh = dynamic_cast<QXUIMultiViewFrm&>(*session->GetFrames().back());
        session->openPERT();
        const auto& chart = dynamic_cast<CPERTChartView&>(*session->GetFrames().back()->GetActiveView());
        settle();
        for (desktop::ChildFrame* frame : frames) {
            // The new windows show the project itself, so windows of a solution are passed over.
            if (auto* old = dynamic_cast<QXUIMultiViewFrm*>(frame); old && !old->getSolution()) {
                old->bringUpToDate();
                // The order matters: this opens in the new window what is open in the old one, and
                // the next call does the reverse. Only then have both the same rows open.
                const QStringList wanted = rowsOf(fresh, *old);
                EXPECT_EQ(rowsOf(*old, fresh).join('\n').toStdString(), wanted.join('\n').toStdString());
            }
            const auto* old = dynamic_cast<CPERTChartView*>(frame->GetActiveView());
            // A chart with another root shows another part of the project and can't be measured by
            // this one.
            if (old && !old->getSolution() && old->getRoot() == chart.getRoot()) {
                EXPECT_TRUE(objectsOf(*old) == objectsOf(chart));
            }
        }
    }
    tree().refreshNow();
    std::set<QString> open;
    // The first reading notes which paths are open. The tree is then built anew, and the second
    // reading opens the same paths and has to find the same texts.
    const QStringList shown = textsOf(*tree().topLevelItem(0), "", open, false);
    tree().showWorkspace(app().getWorkspace());
    EXPECT_EQ(shown.join('\n').toStdString(),
              textsOf(*tree().topLevelItem(0), "", open, true).join('\n').toStdString());

    // What is stored comes back as it was.
    for (QXUISession* session : std::vector(app().getWorkspace()->getSessions())) {
        session->destroySolutions(); // they come back with values for what was added later
        IQXProvider& files = *app().getVM().findProvider(fileProvider, 0, 0);
        IQXSession &stored = files.createSession(), &read = files.createSession();
        stored.copyFrom(*session->getSession());
        // Both sessions are pointed at the same file: one writes it, the other, still empty, reads
        // it. The dump then comes from the file and not from objects in memory.
        for (IQXSession* each : {&stored, &read}) each->getParams().getAt(0)->setValue(toDstring(file("end.qxp")));
        ASSERT_TRUE(stored.save());
        ASSERT_TRUE(read.load());
        EXPECT_EQ(TQXDump::of(read.getProject()), TQXDump::of(*session->getProject()));
        files.destroySession(stored);
        files.destroySession(read);
    }
}

} // namespace
