/*
 * Lets tests work a project's window as a user does: they add jobs, turn a row and a time into a
 * point, then look at the pixel there or send mouse events to it. The fixture opens a new project
 * and maximizes its first frame before each test, and the helpers share that session, project and
 * frame. Points depend on the scroll position, the cell width and the row height of the moment, so
 * they hold only until the layout changes.
 */
#pragma once
// A window of a project with its panes, and somebody who looks at their pixels and uses the mouse.

#include "scheduler/ui/tests/support/DialogUser.h"
#include "scheduler/ui/views/PaneGrid.h"
#include "scheduler/ui/views/QXUIChartsView.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"
#include "scheduler/ui/views/QXUITableView.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QMouseEvent>

inline const QColor barBody(128, 128, 255), barBand(0, 0, 255), background(255, 255, 255);

class Multiview : public Program {
protected:
    void SetUp() override {
        Program::SetUp();
        session = &newProject();
        project = session->getProject();
        frame = static_cast<QXUIMultiViewFrm*>(session->GetFrames().front());
        frame->showMaximized();
        settle();
    }
    void TearDown() override {
        // Queued before the base class closes things, so that up to four questions are answered
        // with No.
        boxes->answers.assign(4, desktop::BoxAnswer::No);
        Program::TearDown();
    }

    IQXJob& addTimed(const char* name, TIInt start, TIInt finish, TIInt duration) {
        IQXJob& job = addJob(*session, name, 0);
        // Slot 2 holds the duration, 0 the start and 1 the finish; the duration is set first.
        for (const auto& [slot, value] : {std::pair(2, duration), {0, start}, {1, finish}})
            job.getSlots().getAt(slot)->setValue(TIValue(value));
        return job;
    }
    // 23 a day, seven days a week.
    bool countHours() {
        QXUICalendar calendar;
        calendar.workingDays.fill(true);
        calendar.workingHours = {{0, 23 * 60}};
        calendar.touch();
        // The project refers to the calendar by its file, so it has to be saved first; if that
        // fails, the project is left as it was.
        return calendar.OnSaveDocument(file("always.cld")) &&
               session->setCalendarUsage({true, file("always.cld"), plainDate({2026, 1, 5}), tuHour, 5});
    }
    template <class View>
    View& pane(PaneKind kind) {
        // One class of view serves several panes, so both the type and the kind must match.
        for (desktop::View* view : frame->GetViews())
            if (auto* found = dynamic_cast<View*>(view); found && found->getPaneKind() == kind) return *found;
        throw std::runtime_error("no such pane");
    }
    QXUITableView& table(PaneKind kind = JobsRow) { return pane<QXUITableView>(kind); }
    QXUIChartsView& chart(PaneKind kind = JobsRow) { return pane<QXUIChartsView>(kind); }
    int rowOf(const IQXObject& object, PaneKind kind = JobsRow) {
        // Rows may lag behind changes to the project, so they are brought up to date before the
        // search; -1 means that no row shows the object.
        frame->bringUpToDate();
        const RowList& rows = frame->getRows(kind);
        for (int row = 0; row < rows.getCount(); ++row)
            if (rows.getObject(row) == &object) return row;
        return -1;
    }
    // The middle of that time's cell, at a share of the row's height.
    QPoint at(int row, double time, double height = 0.5, PaneKind kind = JobsRow) {
        const RowList& rows = frame->getRows(kind);
        // With the axis at 10 and cells 20 wide, time 12 gives (12 - 10 + 0.5) * 20 = 50, the
        // middle of the third cell. Rows count from the topmost visible one.
        return {int((time - double(frame->getAxis().position) + 0.5) * frame->getAxis().cellWidth),
                chart(kind).getBody().top() + int((row - rows.getTop() + height) * frame->getRowHeight())};
    }
    static QColor pixel(QWidget& widget, const QPoint& place) { return widget.grab().toImage().pixelColor(place); }
    static void move(QWidget& widget, const QPoint& to, Qt::MouseButtons buttons = Qt::NoButton) {
        QMouseEvent event(QEvent::MouseMove, to, widget.mapToGlobal(to), Qt::NoButton, buttons, Qt::NoModifier);
        QApplication::sendEvent(&widget, &event);
    }
    void drag(QWidget& widget, const QPoint& from, const QPoint& to, bool drop = true) {
        move(widget, from);
        QTest::mousePress(&widget, Qt::LeftButton, {}, from);
        // A stop halfway gives the widget more than one move with the button down. Without the
        // drop, the button stays pressed, so a test can look at the drag in progress.
        move(widget, (from + to) / 2, Qt::LeftButton);
        move(widget, to, Qt::LeftButton);
        if (drop) QTest::mouseRelease(&widget, Qt::LeftButton, {}, to);
    }
    static std::string text(const IQXJob& job, int slot) {
        return job.getSlots().getAt(slot)->getValue().asString().str();
    }
    // The entries of the menu that a right click there opens
    static QStringList menuAt(QWidget& widget, const QPoint& place) {
        QStringList entries;
        // Set up before the click because the menu runs its own event loop: the timer fires in
        // there, reads the entries and closes the menu, which lets the call below return.
        QTimer::singleShot(0, [&] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            if (!menu) return;
            for (const QAction* action : menu->actions())
                if (action->isEnabled()) entries << action->text();
            menu->close();
        });
        QTest::mouseClick(&widget, Qt::RightButton, {}, place);
        // QTest's click sends no context menu event, so it is sent by hand.
        QContextMenuEvent event(QContextMenuEvent::Mouse, place, widget.mapToGlobal(place));
        QApplication::sendEvent(&widget, &event);
        return entries;
    }
    QLineEdit* editor() {
        // Editors may exist without being shown; only a visible one counts, and null means that no
        // cell is being edited.
        for (auto* found : table().findChildren<QLineEdit*>())
            if (found->isVisible()) return found;
        return nullptr;
    }

    QXUISession* session = nullptr;
    IQXProject* project = nullptr;
    QXUIMultiViewFrm* frame = nullptr;
};
