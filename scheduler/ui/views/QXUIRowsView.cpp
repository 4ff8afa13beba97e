/*
 * Scrolls, paints and selects rows of equal height, leaving the drawing of a single row to
 * paintRow() in a derived class. Rows, top row and selection come from the frame: bar, wheel and
 * keys ask it for a change, and layoutContent() and onScrolled() copy the resulting top row back
 * to the bar. Press, menu and key handlers bring the frame up to date before they use a row index.
 */
#include "scheduler/ui/views/QXUIRowsView.h"

#include "desktop/Application.h"
#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QPainter>
#include <QScrollBar>
#include <QSignalBlocker>
#include <QWheelEvent>

QXUIRowsView::QXUIRowsView(QXUIMultiViewFrm& frame, PaneKind kind)
    : QXView(frame, kind), verticalBar_(new QScrollBar(Qt::Vertical, this)) {
    verticalBar_->setFocusPolicy(Qt::NoFocus);
    verticalBar_->hide();
    // Reports the user's moves. Code that sets the bar from the row list blocks this signal, or
    // the frame would be sent its own top row again.
    connect(verticalBar_, &QScrollBar::valueChanged, this, [this](int row) { frame_.setTopRow(getPaneKind(), row); });
}

const RowList& QXUIRowsView::getRows() const { return frame_.getRows(getPaneKind()); }

// A row cut off at the bottom doesn't count: 105 pixels at 20 a row give 5. At least 1, so that
// paging moves even in a tiny pane.
int QXUIRowsView::getRowsPerPage() const { return std::max(getBody().height() / frame_.getRowHeight(), 1); }

void QXUIRowsView::layoutContent() {
    const int hidden = getRows().getCount() - getRowsPerPage();
    const bool visible = ownsVerticalBar() && hidden > 0;
    verticalBarWidth_ = visible ? verticalBar_->sizeHint().width() : 0;
    const QRect body = getBody();
    verticalBar_->setGeometry(body.right() + 1, body.top(), verticalBarWidth_, body.height());
    verticalBar_->setVisible(visible);
    // Blocked before setRange(), which moves the value itself when that falls outside the new
    // range. With 30 rows and 10 to a page the range is 0 to 20, so the last page is full.
    const QSignalBlocker quiet(verticalBar_);
    verticalBar_->setRange(0, std::max(hidden, 0));
    verticalBar_->setPageStep(getRowsPerPage());
    verticalBar_->setValue(getRows().getTop());
}

void QXUIRowsView::onScrolled() {
    const QSignalBlocker quiet(verticalBar_);
    verticalBar_->setValue(getRows().getTop());
    update();
}

int QXUIRowsView::rowAt(const QPoint& position) const {
    const QRect body = getBody();
    if (!body.contains(position)) return -1;
    // With top row 10 and rows of 20 pixels, 45 pixels below the body's top is row 12.
    const int row = getRows().getTop() + (position.y() - body.top()) / frame_.getRowHeight();
    return row < getRows().getCount() ? row : -1;
}

QRect QXUIRowsView::getRowRect(int row) const {
    const QRect body = getBody();
    const int height = frame_.getRowHeight();
    return {0, body.top() + (row - getRows().getTop()) * height, body.width(), height};
}

void QXUIRowsView::paintBody(QPainter& painter) {
    const QRect body = getBody();
    painter.fillRect(body, palette().base());
    const int height = frame_.getRowHeight();
    int row = getRows().getTop();
    // Goes on below the last row, so that the grid fills the body; the test for an object skips
    // the drawing of rows there.
    for (int y = body.top(); y <= body.bottom(); y += height, ++row) {
        if (getRows().getObject(row)) {
            painter.save();
            paintRow(painter, row, {0, y, body.width(), height});
            painter.restore();
        }
        painter.setPen(getGridColor());
        painter.drawLine(0, y + height - 1, body.right(), y + height - 1);
    }
}

bool QXUIRowsView::isSelected(int row) const { return !onPaper_ && row == getRows().getSelected(); }

// Paper --------------------------------------------------------------------------------------------------------------

void QXUIRowsView::setOnPaper(bool onPaper) {
    onPaper_ = onPaper;
    setPalette(onPaper ? QPalette(Qt::lightGray, Qt::white) : QPalette());
}

// paintRow() may ask getRowRect() for its places, so the row keeps its screen coordinates and the
// painter is shifted instead: from 60 on screen to 200 on paper is a shift of 140. The clip is set
// before the shift, as place is in paper coordinates.
void QXUIRowsView::printRow(QPainter& painter, int row, const QRect& place) {
    const int top = getRowRect(row).top();
    painter.save();
    painter.setClipRect(place);
    painter.translate(place.left(), place.top() - top);
    paintRow(painter, row, {0, top, place.width(), place.height()});
    painter.setPen(getGridColor());
    painter.drawLine(0, top + place.height() - 1, place.width(), top + place.height() - 1);
    painter.restore();
}

// Mouse --------------------------------------------------------------------------------------------------------------

void QXUIRowsView::mousePressEvent(QMouseEvent* event) {
    frame_.SetActiveView(this); // also while the program is not in front
    frame_.bringUpToDate();
    const int row = rowAt(event->pos());
    if (row >= 0) frame_.selectRow(getPaneKind(), row);
}

void QXUIRowsView::mouseDoubleClickEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton && rowAt(event->pos()) >= 0)
        desktop::Application::Get().Execute(cmdProperties);
}

void QXUIRowsView::wheelEvent(QWheelEvent* event) {
    // Fine wheels turn by less than a row at a time; the bar adds that up.
    const bool sideways = event->angleDelta().x() != 0 || event->modifiers() & Qt::ShiftModifier;
    if (sideways)
        scrollSideways(*event);
    else
        frame_.scrollByWheel(getPaneKind(), event->angleDelta().y());
    event->accept();
}

void QXUIRowsView::contextMenuEvent(QContextMenuEvent* event) {
    frame_.bringUpToDate();
    // By mouse the row under the pointer counts, and outside the body nothing opens. By key the
    // selected row counts; without one the menu opens at the body's corner.
    if (event->reason() == QContextMenuEvent::Mouse) {
        if (getBody().contains(event->pos())) showMenu(getRows().getObject(rowAt(event->pos())), event->globalPos());
        return;
    }
    const int row = getRows().getSelected();
    showMenu(getRows().getObject(row), mapToGlobal(row >= 0 ? getRowRect(row).center() : getBody().topLeft()));
}

// Keys ---------------------------------------------------------------------------------------------------------------

void QXUIRowsView::keyPressEvent(QKeyEvent* event) {
    frame_.bringUpToDate();
    // A page is one row less than fits, so that one row stays in sight: with 10 fitting, Page Down
    // goes from row 4 to 13.
    const int row = getRows().getSelected(), last = getRows().getCount() - 1, page = std::max(getRowsPerPage() - 1, 1);
    int wanted;
    switch (event->key()) {
    case Qt::Key_Up:
        wanted = row - 1;
        break;
    case Qt::Key_Down:
        wanted = row + 1;
        break;
    case Qt::Key_PageUp:
        wanted = row - page;
        break;
    case Qt::Key_PageDown:
        wanted = row + page;
        break;
    case Qt::Key_Home:
        wanted = 0;
        break;
    case Qt::Key_End:
        wanted = last;
        break;
    case Qt::Key_Left:
        horizontalBar_->triggerAction(QScrollBar::SliderSingleStepSub);
        return;
    case Qt::Key_Right:
        horizontalBar_->triggerAction(QScrollBar::SliderSingleStepAdd);
        return;
    case Qt::Key_Plus:
        desktop::Application::Get().Execute(cmdOpenRow);
        return;
    case Qt::Key_Minus:
        desktop::Application::Get().Execute(cmdCloseRow);
        return;
    case Qt::Key_Return:
    case Qt::Key_Enter: // as a double click
        desktop::Application::Get().Execute(cmdProperties);
        return;
    default:
        if (event->text().isEmpty() || !event->text().front().isPrint()) return event->ignore();
        return search(event->text());
    }
    // Steps may lead past either end. An empty list is kept out, as std::clamp() needs a lower
    // bound that isn't above the upper one.
    if (last >= 0) frame_.selectRow(getPaneKind(), std::clamp(wanted, 0, last));
}

// As in any list: the next row whose name begins with what is typed, or, for one letter again and again, with that.
void QXUIRowsView::search(const QString& letter) {
    if (!sinceLetter_.isValid() || sinceLetter_.hasExpired(QApplication::keyboardInputInterval())) typed_.clear();
    sinceLetter_.start();
    typed_ += letter;
    // "aa" is one letter repeated and starts behind the selected row, so it steps through the
    // names with a. "ab" starts at the selected row, which stays if it fits the longer text.
    const bool isOneLetter = typed_.count(letter) == typed_.size();
    const QString wanted = isOneLetter ? letter : typed_;
    const int count = getRows().getCount(), first = std::max(getRows().getSelected() + isOneLetter, 0);
    // Wraps round once: from row 3 of 5 the order is 3, 4, 0, 1, 2. Without rows the loop doesn't
    // run, so nothing is divided by 0.
    for (int i = 0; i < count; ++i) {
        const int row = (first + i) % count;
        const QXUIViewsObject* record = getRows().getAt(row);
        const auto* named = record && record->level == 0 ? dynamic_cast<const IQXComponent*>(record->object) : nullptr;
        if (nameOf(named).startsWith(wanted, Qt::CaseInsensitive)) return frame_.selectRow(getPaneKind(), row);
    }
}

// The colour of the selected row may depend on the focus, as it does in tables.
void QXUIRowsView::focusInEvent(QFocusEvent*) { update(); }
void QXUIRowsView::focusOutEvent(QFocusEvent*) { update(); }
