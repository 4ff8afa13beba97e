/*
 * Gives the panes their common frame: a widget cut into header, body and footer, with strips
 * painted here and the body by the derived pane. The selection isn't kept here but read from the
 * frame's row list, which getSelectedObject has brought up to date first. Strip heights come from
 * outside through setStrips, while a resize only asks the grid to lay out the row. Cursor marks,
 * focus changes and printing are handed on to the frame, the grid and RowsPrint.
 */
#include "scheduler/ui/views/QXView.h"

#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/menus.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/views/PaneGrid.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"
#include "scheduler/ui/views/RowsPrint.h"

#include <QCoreApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>

QXView::QXView(QXUIMultiViewFrm& frame, PaneKind kind)
    : frame_(frame), horizontalBar_(new QScrollBar(Qt::Horizontal, this)), kind_(kind) {
    // The bar must not take the focus from the pane, whose keys and commands depend on it.
    horizontalBar_->setFocusPolicy(Qt::NoFocus);
    horizontalBar_->hide();
    // Without tracking, Qt reports mouse moves only while a button is down, and the cursor marks
    // would stand still.
    setMouseTracking(true);
    setMinimumSize(30, 20);
    // The lambdas look the selection up when they are called, so nothing has to be registered
    // again when another row is selected.
    addObjectCommands(*this, [this](int) { return getSelection(); });
    OnCommand(
        cmdProperties,
        [this] { editing::editProperties(*getSession(), getSelectedObject(), getSolution(), isSeenFromResource()); },
        [this](desktop::CommandState& state) { state.Enable(getSelection().has_value()); });
}

IQXSolution* QXView::getSolution() const { return frame_.getSolution(); }

IQXObject* QXView::getSelectedObject() const {
    // Has to come before the list is read: until then a row may stand for a destroyed object and
    // the selected index may be out of date.
    frame_.bringUpToDate();
    return frame_.getRows(kind_).getObject(frame_.getRows(kind_).getSelected());
}

// Colours ------------------------------------------------------------------------------------------------------------

QColor QXView::getGridColor() const {
    const QColor base = palette().color(QPalette::Base), text = palette().color(QPalette::Text);
    // Seven parts background and one part text, for each channel: 255 and 0 give 255 * 7 / 8 =
    // 223, a light grey on white. It follows the palette, so dark themes get a slightly lighter
    // line instead.
    const auto mix = [](int a, int b) { return (a * 7 + b) / 8; };
    return {mix(base.red(), text.red()), mix(base.green(), text.green()), mix(base.blue(), text.blue())};
}

// Strips -------------------------------------------------------------------------------------------------------------

void QXView::setStrips(int header, int footer) {
    header_ = header;
    footer_ = footer;
    horizontalBar_->setVisible(footer > 0 && needsHorizontalBar());
    // Comes before getBody, because a derived pane can change verticalBarWidth_ here, and the
    // horizontal bar must end where the body does.
    layoutContent();
    const QRect body = getBody();
    // QRect::bottom() is the last line inside, hence the + 1 to start right below the body.
    horizontalBar_->setGeometry(0, body.bottom() + 1, body.width(), footer);
    update();
}

// Never negative in size, even if the strips are higher than the pane. With a height of 100, a
// header of 40 and a footer of 15 the body starts at 40 and is 45 high.
QRect QXView::getBody() const {
    return {0, header_, std::max(width() - verticalBarWidth_, 0), std::max(height() - header_ - footer_, 0)};
}

// Lays out the whole row and not just this pane, since neighbours share the heights of header and
// footer.
void QXView::resizeEvent(QResizeEvent*) { frame_.getGrid().layoutRow(kind_); }

void QXView::paintHeader(QPainter& painter, const QRect& strip) {
    painter.fillRect(strip, palette().button());
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawLine(strip.bottomLeft(), strip.bottomRight());
}

void QXView::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    const QRect body = getBody();
    if (header_ > 0 && event->rect().top() < header_) paintHeader(painter, {0, 0, width(), header_});
    if (footer_ > 0) {
        const QRect strip(0, height() - footer_, width(), footer_);
        painter.fillRect(strip, palette().button());
        painter.setPen(palette().color(QPalette::Mid));
        painter.drawLine(strip.topLeft(), strip.topRight());
    }
    if (!body.isEmpty() && event->rect().intersects(body)) {
        // Set only after the strips are painted; it keeps rows that are cut off at the edge from
        // running into them.
        painter.setClipRect(body);
        paintBody(painter);
    }
}

// Shift only says which way. A scroll bar would take it for whole pages, which lose the place.
void QXView::scrollSideways(const QWheelEvent& event) {
    QWheelEvent plain(event.position(), event.globalPosition(), event.pixelDelta(), event.angleDelta(), event.buttons(),
                      Qt::NoModifier, event.phase(), event.inverted());
    // sendEvent delivers before it returns, so the event can live on the stack.
    QCoreApplication::sendEvent(horizontalBar_, &plain);
}

// Printing -----------------------------------------------------------------------------------------------------------

static PaneKind rowsOf(PaneKind kind) { return kind == DiagramRow ? ResourcesRow : kind; }

int QXView::GetPageCount(QPrinter& printer) {
    // The temporary RowsPrint switches the panes to paper while it lives and back in its
    // destructor. Without a project there is nothing to divide, hence 0 pages.
    return IsPrintable() ? RowsPrint(frame_, rowsOf(kind_), printer).countPages() : 0;
}

void QXView::OnPrint(QPainter& painter, QPrinter& printer, int page) {
    // The division into pages is worked out anew for each page, so no state is kept between calls.
    // The pages agree as long as rows, axis and printer stay the same.
    RowsPrint(frame_, rowsOf(kind_), printer).print(painter, page);
}

// Cursor marks -------------------------------------------------------------------------------------------------------

void QXView::mouseMoveEvent(QMouseEvent* event) {
    const bool inside = getBody().contains(event->pos());
    // Each direction is reported on its own: a pane that marks only levels sends -1 for x, and
    // outside the body both are -1.
    frame_.markCursor(marksTime() && inside ? event->pos().x() : -1, marksLevel() && inside ? event->pos().y() : -1);
}

void QXView::leaveEvent(QEvent*) { frame_.markCursor(-1, -1); }

bool QXView::focusNextPrevChild(bool next) {
    // Tab moves between panes instead of child widgets; returning true tells Qt that the focus
    // change is dealt with.
    frame_.getGrid().goToPane(next ? 1 : -1);
    return true;
}

// Menu and commands --------------------------------------------------------------------------------------------------

void QXView::showMenu(const IQXObject* object, const QPoint& screenPosition) {
    std::vector<desktop::MenuEntry> entries;
    if (kind_ == JobsRow)
        entries = {{"Add &Job...", cmdDocumentAddJob, {}}};
    else if (kind_ == ResourcesRow)
        entries = {{"Add &Resource...", cmdDocumentAddResource, {}},
                   {"Add &Discrete Resource...", cmdDocumentAddDiscrete, {}},
                   {"Add &Consumable Resource...", cmdDocumentAddQuantity, {}}};
    if (kind_ != DiagramRow && marksTime()) {
        entries.push_back({});
        entries.push_back({"C&omparison", cmdComparison, {}});
    }
    if (object) {
        // The empty entry goes between two groups only, so a diagram's menu, which has no first
        // group, doesn't begin with one.
        if (!entries.empty()) entries.push_back({});
        for (const desktop::MenuEntry& entry : objectMenu(object->getObjectType()))
            if (entry.command != cmdDetach) entries.push_back(entry); // rows don't tell which parent is meant
    }
    if (!entries.empty()) desktop::ShowPopup(entries, screenPosition);
}

std::optional<SelectedObject> QXView::getSelection() const {
    QXUISession* session = getSession();
    IQXObject* object = session && session->getProject() ? getSelectedObject() : nullptr;
    if (!object) return {};
    const RowList& rows = frame_.getRows(kind_);
    // Read after getSelectedObject, which may have renumbered the rows. The row adds the context,
    // that is the resource chosen from a pool.
    const QXUIViewsObject* row = rows.getAt(rows.getSelected());
    return SelectedObject{*session, *object, getSolution(), row ? row->context : nullptr};
}

// Below a quantity a consumption is seen from that side, as all usages in the resources' rows are.
bool QXView::isSeenFromResource() const {
    const RowList& rows = frame_.getRows(kind_);
    int row = rows.getSelected();
    const IQXObject* object = rows.getObject(row);
    if (!object) return false;
    // Resource and discrete usages are told apart by the pane alone. A quantity usage needs its
    // top row, as it can stand below its consumer as well as below the quantity, even within the
    // resources' rows.
    if (object->getObjectType() != otQuantityUsage)
        return kind_ != JobsRow &&
               (object->getObjectType() == otResourceUsage || object->getObjectType() == otDiscreteUsage);
    while (row > 0 && rows.getAt(row)->level > 0) --row;
    return rows.getObject(row) && rows.getObject(row)->getObjectType() == otQuantity;
}
