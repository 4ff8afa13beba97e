/*
 * Shows rows as a table: column 0 has the name with a state mark and an icon, and each further
 * column stands for a slot name that is looked up in the row's own slots. Model changes mostly
 * just mark columns or widths as stale, and the next layoutContent() collects, measures and places
 * them. A click on the row already selected starts a timer, after which edit() opens an editor in
 * the cell; store() takes its text, and its closing function may go on to a neighbouring cell. The
 * editor is tied to its object by edited_, not to a row index.
 */
#include "scheduler/ui/views/QXUITableView.h"

#include "scheduler/ui/common/commands.h"
#include "scheduler/ui/common/objectImages.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/common/usages.h"
#include "scheduler/ui/session/editing.h"
#include "scheduler/ui/views/PaneGrid.h"
#include "scheduler/ui/views/QXUIInPlaceEdit.h"
#include "scheduler/ui/views/QXUIMultiViewFrm.h"
#include "scheduler/ui/views/TableColumns.h"
#include "scheduler/ui/views/cellValue.h"

#include <QApplication>
#include <QClipboard>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>

#include <set>

namespace {

constexpr int iconSize = 16, gap = 3;
constexpr int shortestName = 16;  // characters
constexpr int measuredRows = 250; // at either end: numbered names grow; wider values between them are cut

// The slots of all rows are the columns.
bool changesColumns(const ModelHint& hint, PaneKind kind) {
    // A slot's new value leaves the columns alone; a name that comes, goes or changes doesn't.
    if (hint.type == otSlot || hint.type == otClassSlot)
        return hint.news == News::Created || hint.news == News::Renamed || hint.news == News::Destroyed;
    // Nested rows have no slot columns, so only top rows that come or go count.
    return (hint.news == News::Created || hint.news == News::Destroyed) && isTopRow(hint.type, kind);
}

} // namespace

QXUITableView::QXUITableView(QXUIMultiViewFrm& frame, PaneKind kind)
    : QXUIRowsView(frame, kind),
      columns_(new TableColumns(
          kind == JobsRow ? QStringLiteral("Job Name") : QStringLiteral("Resource Name"),
          {[this](int column) { return measure(column); },
           [this] {
               frame_.getGrid().layoutRow(getPaneKind());
               frame_.getGrid().shareWidths();
           }},
          this)) {
    // Cells take their places from the header's offset, through sectionViewportPosition(), so
    // titles and cells move together. An open editor is ended here, whereas vertical scrolling
    // moves it along.
    connect(horizontalBar_, &QScrollBar::valueChanged, this, [this](int offset) {
        columns_->setOffset(offset);
        if (editor_) editor_->end(QXUIInPlaceEdit::End::Done);
        update();
    });
    clickTimer_.setSingleShot(true);
    // The row is the one selected when the time is up; the column is the one that was clicked.
    connect(&clickTimer_, &QTimer::timeout, this, [this] { edit(getRows().getSelected(), clickedColumn_); });

    // The actions below use editor_ without a test of their own, so they must run only where these
    // state functions enable them.
    const auto hasEditor = [this](desktop::CommandState& state) {
        state.Enable(editor_ && editor_->hasSelectedText());
    };
    OnCommand(
        desktop::EditCopy, [this] { editor_->copy(); }, hasEditor);
    OnCommand(
        desktop::EditCut, [this] { editor_->cut(); }, hasEditor);
    OnCommand(
        desktop::EditPaste, [this] { editor_->paste(); },
        [this](desktop::CommandState& state) {
            state.Enable(editor_ && !QApplication::clipboard()->text().isEmpty());
        });
    OnCommand(
        cmdEditName,
        [this] {
            frame_.bringUpToDate();
            edit(getRows().getSelected(), 0);
        },
        [this](desktop::CommandState& state) { state.Enable(canEdit(getRows().getSelected(), 0)); });
}

// Columns ------------------------------------------------------------------------------------------------------------

void QXUITableView::setNamesOnly(bool namesOnly) {
    if (namesOnly && editor_) editor_->end(QXUIInPlaceEdit::End::Cancel);
    namesOnly_ = namesOnly;
    // setSlots() depends on namesOnly_ too. The columns themselves change at the next
    // layoutContent().
    columnsStale_ = true;
}

int QXUITableView::getColumnCount() const { return columns_->getCount(); }
int QXUITableView::getWantedWidth() const { return columns_->getWantedWidth(); }
int QXUITableView::getWantedHeader() const { return namesOnly_ ? 0 : columns_->sizeHint().height(); }
bool QXUITableView::needsHorizontalBar() const { return columns_->length() > getBody().width(); }

bool QXUITableView::ownsVerticalBar() const { return !frame_.getGrid().showsChart(getPaneKind()); }

// Notes what is stale instead of measuring here, so that several hints before a layout cost one
// measuring.
void QXUITableView::OnUpdate(View*, const desktop::Hint& raw) {
    const ModelHint hint = ModelHint::of(raw);
    switch (hint.news) {
    case News::Calendar:
    // The same values may now read differently, so the widths change but not the columns.
    case News::Format:
        widthsStale_ = true;
        break;
    case News::CommitEdits:
        endEdit();
        break;
    case News::Search: // nothing changes until it ends
        if (editor_) editor_->end(QXUIInPlaceEdit::End::Cancel);
        break;
    default:
        if (changesColumns(hint, getPaneKind())) columnsStale_ = true;
        // Changed objects and solutions can alter the texts of cells, and with them the widths.
        if (hint.news == News::Changed && (isTopRow(hint.type, getPaneKind()) || hint.type == otSolution))
            widthsStale_ = true;
    }
    // An editor doesn't outlive its object, nor the place where that is kept.
    if (edited_ && hint.isGone() && hint.object == edited_) {
        // Cleared before the editor ends: store() returns at once without an object, so nothing
        // touches the one that is gone.
        edited_ = nullptr;
        if (editor_) editor_->end(QXUIInPlaceEdit::End::Cancel);
    }
}

// The union of the slot names of all rows, in the order of their appearance.
void QXUITableView::collectColumns() {
    std::vector<dstring> names;
    std::set<const IQXClass*> known;
    for (int row = 0; row < getRows().getCount(); ++row) {
        const auto* shown = dynamic_cast<const IQXStruct*>(getRows().getObject(row));
        // findSlot() finds nothing for nested rows either, so their slots would make empty
        // columns.
        if (!shown || getRows().getAt(row)->level > 0) continue;
        // Rows of one base class are taken to have the same slot names, so the first of them
        // stands for the others.
        if (!known.insert(&shown->getBaseClass()).second) continue;
        // Slots A, B in one class and B, C in the next give the columns A, B, C. The search is
        // linear, as a set would lose the order.
        for (const IQXSlot& slot : shown->getSlots())
            if (std::find(names.begin(), names.end(), slot.getName()) == names.end()) names.push_back(slot.getName());
    }
    columns_->setSlots(std::move(names), namesOnly_);
    columnsStale_ = false;
    // New columns have not been measured. layoutContent() tests this flag after the call, so both
    // are done in one pass.
    widthsStale_ = true;
}

int QXUITableView::measure(int column) const {
    int width = 0;
    const int rows = getRows().getCount();
    for (int row = 0; row < rows; ++row) {
        // With 1000 rows, rows 0 to 249 are read, then 750 to 999. With 400 the jump goes from 250
        // to 250, and no row is left out.
        if (row == measuredRows) row = std::max(row, rows - measuredRows);
        // Must leave at least what getTextRect() takes off, or names that were measured would
        // still be cut. For a name at level 0 this adds 34 + 9 = 43 pixels to the text, and
        // getTextRect() takes off 42 with the grid line.
        const int indent = column > 0 ? 0 : getMarkEnd() + iconSize * (getRows().getAt(row)->level + 1) + gap;
        width = std::max(width, fontMetrics().horizontalAdvance(getCellText(row, column)) + indent + 3 * gap);
    }
    return width;
}

void QXUITableView::fitNames() {
    const int width = getBody().width();
    if (namesOnly_) return columns_->showWholeNames(width);
    // Hands over the room that the mark, the icon and a name of 16 average characters need.
    columns_->fitNames(width, getMarkEnd() + iconSize + shortestName * fontMetrics().averageCharWidth());
}

void QXUITableView::layoutContent() {
    // Comes first, as it marks the widths as stale too.
    if (columnsStale_) collectColumns();
    // With names alone the flag stays set, so the values are measured once their columns are back.
    if (widthsStale_ && !namesOnly_) {
        widthsStale_ = false;
        columns_->fitValues();
    }
    QXUIRowsView::layoutContent();
    // Read after the base class has settled the width of the vertical bar.
    const QRect body = getBody();
    fitNames();
    columns_->setGeometry(0, 0, body.width(), body.top());
    columns_->setVisible(!namesOnly_);
    // After fitNames(), as the name column counts in length(): 900 pixels of columns in a body of
    // 600 give 0 to 300. If the value falls outside a smaller range, the bar moves, and its
    // handler shifts the columns and ends an open editor.
    horizontalBar_->setRange(0, std::max(columns_->length() - body.width(), 0));
    horizontalBar_->setPageStep(body.width());
    horizontalBar_->setSingleStep(20);
    // Last, when columns and offset have their final places.
    placeEditor();
}

void QXUITableView::onScrolled() {
    QXUIRowsView::onScrolled();
    placeEditor();
}

// Paper --------------------------------------------------------------------------------------------------------------

void QXUITableView::setOnPaper(bool onPaper) {
    QXUIRowsView::setOnPaper(onPaper);
    // Paper starts at the first column whatever is scrolled. The bar itself isn't moved, so its
    // value brings the old offset back afterwards.
    columns_->setOffset(onPaper ? 0 : horizontalBar_->value());
    onPaper ? columns_->showWholeNames() : fitNames();
}

// Both widths fit the paper only after setOnPaper(true), which gives names their whole width.
int QXUITableView::getWidthOnPaper() const { return namesOnly_ ? getNamesOnPaper() : columns_->length(); }
int QXUITableView::getNamesOnPaper() const { return columns_->sectionSize(0); }

void QXUITableView::printTitles(QPainter& painter, const QRect& strip) const {
    painter.save();
    painter.setClipRect(strip);
    painter.fillRect(strip, palette().button());
    painter.setPen(palette().color(QPalette::ButtonText));
    for (int column = 0; column < (namesOnly_ ? 1 : getColumnCount()); ++column) {
        // Positions without the scroll offset, counted from the strip's left edge.
        const QRect cell(strip.left() + columns_->sectionPosition(column), strip.top(), columns_->sectionSize(column),
                         strip.height());
        painter.drawText(cell.adjusted(gap, 0, -gap, 0), Qt::AlignVCenter | Qt::TextSingleLine,
                         columns_->getTitle(column));
    }
    painter.restore();
}

// -1 to the right of the last column; callers have to expect that.
int QXUITableView::columnAt(int x) const { return columns_->logicalIndexAt(x); }
int QXUITableView::getMarkEnd() const { return gap + 12; }

// One pixel less each way leaves room for the grid lines at the right and below.
QRect QXUITableView::getCellRect(int row, int column) const {
    const QRect place = getRowRect(row);
    return {columns_->sectionViewportPosition(column), place.top(), columns_->sectionSize(column) - 1,
            place.height() - 1};
}

// Cells --------------------------------------------------------------------------------------------------------------

IQXSlot* QXUITableView::findSlot(int row, int column) const {
    const QXUIViewsObject* record = getRows().getAt(row);
    auto* shown = record && record->level == 0 ? dynamic_cast<IQXStruct*>(record->object) : nullptr;
    // Column 0 is the name and has no slot, and columnAt() may have given -1. A row can also lack
    // the slot of a column, as the columns are the union over several classes; its cell is then
    // empty.
    if (!shown || column < 1 || column >= getColumnCount()) return nullptr;
    for (IQXSlot& slot : shown->getSlots())
        if (slot.getName() == columns_->getSlot(column)) return &slot;
    return nullptr;
}

QString QXUITableView::getCellText(int row, int column) const {
    const QXUIViewsObject* record = getRows().getAt(row);
    if (!record || !record->object) return {};
    if (column > 0) {
        const IQXSlot* slot = findSlot(row, column);
        return slot ? getSession()->getTime().getValueText(*slot, getSolution()) : QString();
    }
    const bool jobSide = getPaneKind() == JobsRow;
    // The results of the casts are used without a test, so the type must agree with the interface
    // behind it.
    switch (record->object->getObjectType()) {
    case otResourceUsage:
        return formatResourceUsage(*dynamic_cast<IQXResourceUsage*>(record->object), record->context, !jobSide);
    case otDiscreteUsage:
        return formatDiscreteUsage(*dynamic_cast<IQXDiscreteUsage*>(record->object), !jobSide);
    case otQuantityUsage:
        return formatQuantityUsage(*dynamic_cast<IQXQuantityUsage*>(record->object), record->kind != -1);
    default:
        return nameOf(dynamic_cast<const IQXComponent*>(record->object));
    }
}

// A kind given in the record goes first. A resource usage looks like an assignment among the
// resources and like a usage among the jobs, where pools have images of their own.
int QXUITableView::imageOf(const QXUIViewsObject& record) const {
    if (record.kind >= 0) return record.kind;
    const auto* usage = dynamic_cast<const IQXResourceUsage*>(record.object);
    if (!usage) return getObjectImage(record.object);
    if (getPaneKind() == ResourcesRow) return usage->isExclusive() ? ikExclusiveAssignment : ikAssignment;
    if (usage->getType() == rutPool) return usage->isExclusive() ? ikExclusivePoolUsage : ikPoolUsage;
    return usage->isExclusive() ? ikExclusiveUsage : ikUsage;
}

// Behind the marks of a name
QRect QXUITableView::getTextRect(int row, int column) const {
    // At level 0 the text begins 38 pixels into the cell: 15 for the mark, 16 for the icon, 4
    // between and 3 as margin. Each level adds an icon's width. Keep in step with measure().
    const int marks = column > 0 ? 0 : getMarkEnd() + iconSize * (getRows().getAt(row)->level + 1) + gap + 1;
    return getCellRect(row, column).adjusted(marks + gap, 0, -gap, 0);
}

void QXUITableView::paintRow(QPainter& painter, int row, const QRect& place) {
    // Needs an existing row; paintBody() tests for its object before it calls.
    const QXUIViewsObject& record = *getRows().getAt(row);
    // While a cell is edited the focus may be in the editor, and the row should still look active.
    const bool selected = isSelected(row), focused = hasFocus() || editor_;
    painter.setPen(palette().color(QPalette::Text));
    if (selected) {
        painter.fillRect(place, focused ? palette().highlight() : QBrush(selectionColour(palette(), false)));
        if (focused) painter.setPen(palette().color(QPalette::HighlightedText));
    }
    const int columns = namesOnly_ ? 1 : getColumnCount();
    for (int column = 0; column < columns; ++column) {
        const QRect cell = getCellRect(row, column), text = getTextRect(row, column);
        // Columns run from left to right, so nothing further on can be in sight; those scrolled
        // out at the left are just skipped.
        if (cell.left() > place.right()) break;
        if (cell.right() < 0) continue;
        if (column == 0) {
            painter.save();
            // Keeps mark and icon out of the next column when this one is narrow. Intersecting
            // keeps the clip that printRow() has set.
            painter.setClipRect(cell, Qt::IntersectClip);
            const int top = cell.top() + (cell.height() - iconSize) / 2;
            if (const auto state = getRows().getState(row); state != QXUIViewsObject::NoRows)
                rowStateImage(state).paint(&painter, cell.left() + 1, top, getMarkEnd(), iconSize);
            objectImage(imageOf(record)).paint(&painter, text.left() - gap - 1 - iconSize, top, iconSize, iconSize);
            painter.restore();
        }
        // In a narrow column the marks and margins can use up the whole cell.
        if (text.width() > 0) {
            const auto cut = column == 0 ? Qt::ElideMiddle : Qt::ElideRight; // names may differ at their ends alone
            const QString shown = fontMetrics().elidedText(getCellText(row, column), cut, text.width());
            painter.drawText(text, Qt::AlignVCenter | Qt::TextSingleLine, shown);
        }
        painter.save();
        painter.setPen(getGridColor());
        painter.drawLine(cell.right() + 1, cell.top(), cell.right() + 1, cell.bottom() + 1);
        painter.restore();
    }
}

// A text that is cut can be read under the mouse. Who goes on by a key or elsewhere didn't click to edit.
bool QXUITableView::event(QEvent* event) {
    // ShortcutOverride reaches the focused widget before a key is handled, so keys that a shortcut
    // takes also stop the timer.
    if (event->type() == QEvent::ShortcutOverride || event->type() == QEvent::FocusOut) clickTimer_.stop();
    if (event->type() == QEvent::FocusIn) {
        // The focus arrives before the press that brought it, so mousePressEvent() can tell that
        // click from one in a table already in use.
        focusedByClick_ = static_cast<QFocusEvent*>(event)->reason() == Qt::MouseFocusReason;
        QTimer::singleShot(0, this, [this] { focusedByClick_ = false; }); // it may have been on a column's title
    }
    if (event->type() != QEvent::ToolTip) return QXUIRowsView::event(event);
    frame_.bringUpToDate();
    const auto* help = static_cast<QHelpEvent*>(event);
    const int row = rowAt(help->pos()), column = columnAt(help->pos().x());
    const QString text = row >= 0 && column >= 0 ? getCellText(row, column) : QString();
    const bool isCut = !text.isEmpty() && fontMetrics().horizontalAdvance(text) > getTextRect(row, column).width();
    // An empty text hides a tip that is still open, and the rectangle makes the tip vanish when
    // the mouse leaves the cell.
    QToolTip::showText(help->globalPos(), isCut ? desktop::PlainTip(text) : QString(), this, getCellRect(row, column));
    return true;
}

// Mouse --------------------------------------------------------------------------------------------------------------

void QXUITableView::mousePressEvent(QMouseEvent* event) {
    frame_.bringUpToDate();
    clickTimer_.stop();
    const bool broughtFocus = std::exchange(focusedByClick_, false);
    // Read before the base class handles the press, as that selects the clicked row.
    const int row = rowAt(event->pos()), before = getRows().getSelected();
    QXUIRowsView::mousePressEvent(event);
    if (row < 0 || event->button() != Qt::LeftButton) return;
    const int column = columnAt(event->pos().x());
    const auto state = getRows().getState(row);
    if (column == 0 && event->pos().x() < getCellRect(row, 0).left() + getMarkEnd() &&
        state != QXUIViewsObject::NoRows) {
        state == QXUIViewsObject::Open ? frame_.closeRow(getPaneKind(), row) : frame_.openRow(getPaneKind(), row);
        return;
    }
    // Editing needs a click on a cell of the row that was already selected, in a table that
    // already had the focus.
    if (row != before || column < 0 || broughtFocus) return;
    clickedColumn_ = column;
    // Just longer than a double click may take: with 400 ms it fires after 401, so a second click
    // comes first and stops it.
    clickTimer_.start(QApplication::doubleClickInterval() + 1);
}

// What was clicked has the focus in the dialog.
void QXUITableView::mouseDoubleClickEvent(QMouseEvent* event) {
    clickTimer_.stop();
    IQXSlot* slot = findSlot(rowAt(event->pos()), columnAt(event->pos().x()));
    // On the mark the second click is one more press, so two quick clicks open and close a row.
    // Row 0 serves here, since the left edge is the same in every row.
    if (event->pos().x() < getCellRect(0, 0).left() + getMarkEnd())
        mousePressEvent(event);
    else if (!slot || event->button() != Qt::LeftButton)
        QXUIRowsView::mouseDoubleClickEvent(event);
    else if (endEdit())
        showProperties(*slot);
}

void QXUITableView::showProperties(IQXSlot& slot) {
    // The dialog gets the position among the struct's own slots, which can differ from the table's
    // column.
    int index = 0;
    for (const IQXSlot& each : slot.getStruct().getSlots()) {
        if (&each == &slot) break;
        ++index;
    }
    editing::editProperties(*getSession(), &slot.getStruct(), getSolution(), false, index);
}

// Editing ------------------------------------------------------------------------------------------------------------

bool QXUITableView::canEdit(int row, int column) const {
    const QXUIViewsObject* record = getRows().getAt(row);
    // Nested rows, values of a solution and anything during a search can't be edited.
    if (!record || !record->object || record->level > 0 || getSolution() || getSession()->isSearching()) return false;
    return column == 0 || findSlot(row, column);
}

void QXUITableView::edit(int row, int column) {
    // In this order: what the old editor stores may change what can be edited.
    if (!endEdit() || !canEdit(row, column)) return;
    IQXSlot* slot = findSlot(row, column);
    frame_.selectRow(getPaneKind(), row);
    const bool isTime = slot && (slot->getKind() == vkTime || slot->getKind() == vkDuration);
    if (isTime && getSession()->getTime().usesCalendar()) return showProperties(*slot);

    // The cell comes into sight first.
    const int left = columns_->sectionPosition(column), right = left + columns_->sectionSize(column);
    if (left < horizontalBar_->value() || right - left > getBody().width())
        horizontalBar_->setValue(left);
    else if (right > horizontalBar_->value() + getBody().width())
        horizontalBar_->setValue(right - getBody().width());

    // The object is kept, as the row's index may change while the editor is open.
    edited_ = getRows().getObject(row);
    editedColumn_ = column;
    const QString text = slot ? getSession()->getTime().getValueText(*slot, nullptr) : getCellText(row, 0);
    editor_ = new QXUIInPlaceEdit(text, getEditorRect(row, column),
                                  {[this](const QString& typed) { return store(typed); },
                                   [this, row, column](QXUIInPlaceEdit::End how) {
                                       // Cleared before going on: editNeighbour() leads back to
                                       // edit(), whose endEdit() would otherwise end this editor
                                       // again.
                                       editor_ = nullptr;
                                       edited_ = nullptr;
                                       if (!isVisible()) return;
                                       update();
                                       if (how == QXUIInPlaceEdit::End::Next) return editNeighbour(row, column, 1);
                                       if (how == QXUIInPlaceEdit::End::Previous) return editNeighbour(row, column, -1);
                                   }},
                                  this);
}

// Behind the icon of a name; out of sight while its row is.
QRect QXUITableView::getEditorRect(int row, int column) const {
    QRect cell = getCellRect(row, column);
    if (column == 0) cell.setLeft(cell.left() + getMarkEnd() + iconSize + gap);
    // Moved far up instead of hidden, since a hidden widget loses the focus.
    return cell.top() >= getBody().top() && cell.top() <= getBody().bottom() ? cell : cell.translated(0, -10000);
}

// At its own object: after a refused text another row may be selected.
void QXUITableView::placeEditor() {
    if (!editor_) return;
    int row = 0;
    while (row < getRows().getCount() && getRows().getObject(row) != edited_) ++row;
    editor_->setGeometry(getEditorRect(row, editedColumn_));
}

// True when no editor is left, so that the caller may go on.
bool QXUITableView::endEdit() { return !editor_ || editor_->end(QXUIInPlaceEdit::End::Done); }

// The next cell that can be edited, over the ends of rows and table.
void QXUITableView::editNeighbour(int row, int column, int step) {
    frame_.bringUpToDate();
    const int columns = namesOnly_ ? 1 : getColumnCount(), rows = getRows().getCount();
    // At most once round the table, ending at the cell it began with; an empty table gives no
    // tries and so no division by 0.
    for (int tries = columns * rows; tries > 0; --tries) {
        column += step;
        if (column < 0 || column >= columns) {
            column = step > 0 ? 0 : columns - 1;
            // Adding rows keeps the remainder from being negative: back from row 0 of 5 gives (0 -
            // 1 + 5) % 5 = 4.
            row = (row + step + rows) % rows;
        }
        if (canEdit(row, column)) return edit(row, column);
    }
}

bool QXUITableView::store(const QString& text) {
    // True lets the editor close, as there is nothing left to store into.
    if (!edited_) return true;
    if (editedColumn_ == 0) {
        // The bracket lasts until the result of storing is known, as it is destroyed after the
        // return value is worked out.
        const TQXAutoUpdate bracket(*edited_);
        return storeName(dynamic_cast<IQXComponent&>(*edited_), text);
    }
    // Sought again by name, so no pointer to a slot has to outlast the editing. If the slot is
    // gone, the text is dropped and the editor may close.
    for (IQXSlot& slot : dynamic_cast<IQXStruct&>(*edited_).getSlots())
        if (slot.getName() == columns_->getSlot(editedColumn_)) {
            const TQXAutoUpdate bracket(*edited_);
            return storeCellText(slot, text, getSession()->getTime());
        }
    return true;
}
