/*
 * Draws an outline as a scrolled list of equally high lines and turns mouse and keys into
 * selecting, opening and searching. The lines are read only when needed: NoteChange() forgets
 * them, and the next GetLines() reads them again, brings current_ and anchor_ back into range and
 * sets the scroll bars. Which lines are selected is asked of the sketch; the list itself keeps
 * just the line where the keys are and the one where a range begins. GoTo() moves and selects,
 * WalkTo() only moves. What shouldn't happen in the midst of an event is queued until it is over.
 */
#include "sketch/program/OutlineList.h"

#include "desktop/Application.h"
#include "desktop/Texts.h"
#include "desktop/View.h"
#include "desktop/menus.h"
#include "sketch/program/context_menu.h"
#include "sketch/program/icons.h"
#include "sketch/program/program_commands.h"

#include <QContextMenuEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyleOption>
#include <QToolTip>

#include <algorithm>

using Branch = OutlineLine::Branch;

// In pixels, like the gap. Heights, indents and the places of box, icon and text are all derived
// from these two.
static constexpr int iconSize = 16;
static constexpr int gap = 4;

// Lines --------------------------------------------------------------------------------------------------------------

OutlineList::OutlineList(desktop::View& view) : QAbstractScrollArea(&view), view_(view) {
    setFocusPolicy(Qt::StrongFocus);
    setFrameShape(QFrame::NoFrame);
    // The viewport clears itself to the base colour before each paint, so PaintLine() fills only
    // the lines that are selected.
    viewport()->setBackgroundRole(QPalette::Base);
    viewport()->setAutoFillBackground(true);
}

// For callers that know there is a sketch, since the result is dereferenced unchecked. Where there
// may be none, lines_.GetSketch() is tested first.
CDPKTestDoc& OutlineList::GetSketch() const { return *static_cast<CDPKTestDoc*>(view_.GetDocument()); }

void OutlineList::SetSketch(CDPKTestDoc* sketch) {
    lines_.SetSketch(sketch);
    // A follow that still waits is for the old sketch. Without its label the queued call finds
    // nothing to do.
    followed_ = {};
    NoteChange();
}

void OutlineList::NoteChange() {
    // Zero lets the width shrink again; the next paint measures the lines in sight anew.
    widest_ = 0;
    lines_.Forget(); // their labels may be gone
    viewport()->update();
}

// Its text is read whenever it is painted; only parts that are shown may be others now.
void OutlineList::NoteChangeOf(const TDF_Label& label) {
    // Below an open branch the lines themselves may be others, so they are read again. For a
    // closed one or a leaf a repaint is enough.
    if (lines_.IsOpen(label)) NoteChange();
    widest_ = 0;
    viewport()->update();
}

// The scroll bars are set from in here, and UpdateScrollBars() calls back for the count. That ends
// at once, because the lines are read by then and the first test returns them.
const std::vector<OutlineLine>& OutlineList::GetLines() {
    if (lines_.AreRead()) return lines_.Get();
    const std::vector<OutlineLine>& lines = lines_.Get();
    // Without lines the upper bound below would be -1, less than the lower one, which std::clamp
    // doesn't allow.
    if (lines.empty()) return lines;
    current_ = std::clamp(current_, 0, static_cast<int>(lines.size()) - 1);
    anchor_ = std::clamp(anchor_, 0, static_cast<int>(lines.size()) - 1);
    UpdateScrollBars();
    return lines;
}

void OutlineList::Open(int line) {
    // A leaf or a branch that is already open is left alone. The index isn't checked, so it must
    // be that of an existing line.
    if (GetLines()[line].branch != Branch::Closed) return;
    lines_.Open(line);
    NoteChange();
}

void OutlineList::Close(int line) {
    if (GetLines()[line].branch != Branch::Open) return;
    lines_.Close(line);
    NoteChange();
}

int OutlineList::GetCurrentLine() {
    const std::vector<OutlineLine>& lines = GetLines();
    const auto selected =
        std::find_if(lines.begin(), lines.end(), [this](const OutlineLine& line) { return IsSelected(line); });
    // The keys move to the first selected line for good, so what follows, such as an arrow key,
    // goes on from there. With nothing selected they stay where they were.
    if (selected != lines.end()) current_ = static_cast<int>(selected - lines.begin());
    return current_;
}

bool OutlineList::HasSeveralSelected() {
    const std::vector<OutlineLine>& lines = GetLines();
    // Only what has a line counts: a selected object without one in the list is not seen here.
    return std::count_if(lines.begin(), lines.end(), [this](const OutlineLine& line) { return IsSelected(line); }) > 1;
}

// Selection ----------------------------------------------------------------------------------------------------------

bool OutlineList::IsSelected(const OutlineLine& line) const {
    // A line without a label stands for no object and never counts as selected.
    return !line.label.IsNull() && lines_.GetSketch()->IsLabelSelected(line.label);
}

void OutlineList::Select(const OutlineLine& line) {
    if (!line.label.IsNull()) GetSketch().SelectLabel(line.label, &view_);
}

void OutlineList::GoTo(int line, Qt::KeyboardModifiers modifiers) {
    if (GetLines().empty()) return;
    // This comes first because it brings the line into range; from here on current_ is used and
    // not the argument.
    WalkTo(line);
    const bool joins = modifiers & Qt::ControlModifier;
    if (!joins) GetSketch().ClearSelection();
    if (modifiers & Qt::ShiftModifier) {
        for (int i = std::min(anchor_, current_); i <= std::max(anchor_, current_); ++i) Select(GetLines()[i]);
        return;
    }
    anchor_ = current_;
    const OutlineLine& there = GetLines()[current_];
    // Only with Ctrl can the line still be selected here, as otherwise all was cleared above; a
    // second Ctrl click thus takes it out again.
    if (joins && IsSelected(there))
        GetSketch().DeselectLabel(there.label, &view_);
    else
        Select(there);
}

void OutlineList::WalkTo(int line) {
    if (GetLines().empty()) return;
    // A step beyond either end stops at the first or last line, so callers may pass current_ - 1
    // or current_ + page unchecked.
    current_ = std::clamp(line, 0, static_cast<int>(GetLines().size()) - 1);
    ScrollTo(current_);
    viewport()->update();
}

// Of many that are selected at once, to the first.
void OutlineList::Follow(const TDF_Label& selectedElsewhere) {
    // A label here means that a call is already queued, and later ones are dropped until it has
    // run.
    if (!followed_.IsNull()) return;
    followed_ = selectedElsewhere;
    const auto follow = [this] {
        // Emptied before anything else, so that the next selection can queue a call again even if
        // this one returns early.
        const TDF_Label label = std::exchange(followed_, {});
        if (label.IsNull() || !isVisible()) return; // its sketch or its window has just closed
        // Reads the lines if they were forgotten, so that the label is looked for among those of
        // now.
        GetLines();
        const int line = lines_.Find(label);
        if (line < 0) return;
        current_ = anchor_ = line;
        ScrollTo(current_);
    };
    QMetaObject::invokeMethod(this, follow, Qt::QueuedConnection);
}

void OutlineList::OpenOrGoDown() {
    const int line = GetCurrentLine();
    // Kept from before the opening. Read again after it, the branch would be open and the same key
    // would also step down.
    const Branch branch = GetLines()[line].branch;
    if (branch == Branch::Closed) Open(line);
    if (branch == Branch::Open) GoTo(line + 1, {});
}

void OutlineList::CloseOrGoUp() {
    const int line = GetCurrentLine(), depth = GetLines()[line].depth;
    if (GetLines()[line].branch == Branch::Open) return Close(line);
    int parent = line;
    while (parent > 0 && GetLines()[parent].depth >= depth) --parent;
    if (GetLines()[parent].depth < depth) GoTo(parent, {});
}

// Events -------------------------------------------------------------------------------------------------------------

int OutlineList::LineHeight() const { return std::max(iconSize, fontMetrics().height()) + gap; }

int OutlineList::TextLeft(const OutlineLine& line) const {
    // A line has a box, an icon and the text, each level 20 pixels further right. At depth 0 the
    // box takes 0 to 20, the icon 24 to 40, and the text begins at 44; at depth 1 it begins at 64.
    return (line.depth + 1) * (iconSize + gap) + iconSize + 2 * gap;
}

QRect OutlineList::GetLineRect(int line) {
    // Called for its effect: if the lines are read again, the scroll bar is set before its value
    // is used below.
    GetLines();
    return {0, line * LineHeight() - verticalScrollBar()->value(), viewport()->width(), LineHeight()};
}

QRect OutlineList::GetBoxRect(int line) {
    const int left = GetLines()[line].depth * (iconSize + gap) - horizontalScrollBar()->value();
    return {left, GetLineRect(line).top(), iconSize + gap, LineHeight()};
}

int OutlineList::LineAt(const QPoint& place) {
    const int line = (place.y() + verticalScrollBar()->value()) / LineHeight();
    // Division rounds towards zero, so a place just above the viewport could pass for a line; the
    // sign is therefore tested by itself.
    return place.y() >= 0 && line < static_cast<int>(GetLines().size()) ? line : -1;
}

void OutlineList::ScrollTo(int line) {
    const int height = LineHeight(), top = line * height, page = viewport()->height();
    QScrollBar& bar = *verticalScrollBar();
    bar.setValue(std::clamp(bar.value(), std::min(top, top + height - page), top));
}

void OutlineList::UpdateScrollBars() {
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setSingleStep(LineHeight());
    // The last line can just reach the bottom: 30 lines of 20 in a viewport of 250 scroll by up to
    // 350. Where all fits, the range is 0 to 0.
    verticalScrollBar()->setRange(
        0, std::max(0, static_cast<int>(GetLines().size()) * LineHeight() - viewport()->height()));
    horizontalScrollBar()->setPageStep(viewport()->width());
    horizontalScrollBar()->setSingleStep(iconSize);
    // The width is that of the widest line painted since the last change, not of all lines.
    horizontalScrollBar()->setRange(0, std::max(0, widest_ - viewport()->width()));
}

// A scroll bar that appears doesn't cover the line where the keys are.
void OutlineList::resizeEvent(QResizeEvent* event) {
    UpdateScrollBars();
    const int bottom = (current_ + 1) * LineHeight() - verticalScrollBar()->value();
    // Only a line whose bottom was in sight before and isn't now is fetched back. One that the
    // user had scrolled away below stays there.
    if (bottom > viewport()->height() && bottom <= event->oldSize().height()) ScrollTo(current_);
}

// The line itself only where it doesn't fit.
QString OutlineList::GetTip(int line) {
    const QString text = GetText(line);
    const int left = TextLeft(GetLines()[line]) - horizontalScrollBar()->value();
    const bool fits = left >= 0 && left + fontMetrics().horizontalAdvance(text) <= viewport()->width();
    const TDF_Label& label = GetLines()[line].label;
    const QStringList whole = label.IsNull() ? QStringList(text) : DescribeWhole(*lines_.GetSketch(), label);
    // As a number, fits is 0 or 1: it skips the first text, the line's own, when that can be read
    // in full. A line without a label that fits leaves an empty tip.
    return whole.mid(fits).join(QLatin1Char('\n'));
}

bool OutlineList::viewportEvent(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return QAbstractScrollArea::viewportEvent(event);
    const auto& help = static_cast<const QHelpEvent&>(*event);
    const int line = LineAt(help.pos());
    if (line < 0)
        QToolTip::hideText();
    else
        QToolTip::showText(help.globalPos(), desktop::PlainTip(GetTip(line)), viewport(), GetLineRect(line));
    return true;
}

void OutlineList::paintEvent(QPaintEvent*) {
    QPainter painter(viewport());
    const int count = static_cast<int>(GetLines().size()), widestBefore = widest_;
    // Begins at the first line that is at least partly in sight and stops below the viewport, so
    // the cost doesn't grow with the outline.
    for (int i = verticalScrollBar()->value() / LineHeight(); i < count; ++i) {
        if (GetLineRect(i).top() > viewport()->height()) break;
        PaintLine(painter, i);
    }
    // A wider line was found. The scroll bar gets its range after the paint, as one that appears
    // would resize the viewport in the midst of it. Once no wider line turns up, nothing more is
    // queued.
    if (widest_ != widestBefore)
        QMetaObject::invokeMethod(
            this, [this] { UpdateScrollBars(); }, Qt::QueuedConnection);
}

void OutlineList::PaintLine(QPainter& painter, int number) {
    const OutlineLine& line = GetLines()[number];
    const QRect place = GetLineRect(number);
    const bool isSelected = IsSelected(line);
    // The ground goes first, since box, icon and text are drawn over it.
    if (isSelected) painter.fillRect(place, palette().highlight());
    if (line.branch != Branch::None) {
        QStyleOption box;
        box.initFrom(this);
        box.rect = GetBoxRect(number);
        box.state |= QStyle::State_Children;
        if (line.branch == Branch::Open) box.state |= QStyle::State_Open;
        style()->drawPrimitive(QStyle::PE_IndicatorBranch, &box, &painter, this);
    }

    const OutlineText text = lines_.Describe(number);
    const int left = TextLeft(line) - horizontalScrollBar()->value();
    const QRect icon(left - iconSize - gap, place.top() + (place.height() - iconSize) / 2, iconSize, iconSize);
    KindIcon(text.kind).paint(&painter, icon, Qt::AlignCenter, isSelected ? QIcon::Selected : QIcon::Normal);
    painter.setPen(palette().color(isSelected ? QPalette::HighlightedText : QPalette::Text));
    // The width is as good as endless, so long text isn't cut at the rectangle. Half of INT_MAX
    // leaves room to add the left edge without overflow.
    painter.drawText(QRect(left, place.top(), INT_MAX / 2, place.height()), Qt::AlignVCenter | Qt::AlignLeft,
                     text.text);
    // Measured without the scrolled distance, so the result is the same wherever the list is
    // scrolled.
    widest_ = std::max(widest_, TextLeft(line) + fontMetrics().horizontalAdvance(text.text) + gap);

    if (number != current_ || !hasFocus()) return;
    QStyleOptionFocusRect focus;
    focus.initFrom(this);
    focus.rect = place;
    focus.backgroundColor = palette().color(isSelected ? QPalette::Highlight : QPalette::Base);
    style()->drawPrimitive(QStyle::PE_FrameFocusRect, &focus, &painter, this);
}

void OutlineList::mousePressEvent(QMouseEvent* event) {
    const int line = LineAt(event->position().toPoint());
    if (line < 0) {
        // With Shift or Ctrl held, a click that just misses a line doesn't lose the selection.
        if (lines_.GetSketch() && event->modifiers() == Qt::NoModifier) GetSketch().ClearSelection();
        return;
    }
    // The box opens and closes its branch without touching the selection.
    if (GetLines()[line].branch != Branch::None && GetBoxRect(line).contains(event->position().toPoint())) {
        if (GetLines()[line].branch == Branch::Open)
            Close(line);
        else
            Open(line);
        return;
    }
    // A menu on a selected line is for all that is selected.
    if (event->button() == Qt::LeftButton || !IsSelected(GetLines()[line])) GoTo(line, event->modifiers());
}

void OutlineList::mouseDoubleClickEvent(QMouseEvent* event) {
    const int line = LineAt(event->position().toPoint());
    // Asked before the press is handled, as that may open or close a branch and so change the
    // lines.
    const bool onBox = line >= 0 && GetBoxRect(line).contains(event->position().toPoint());
    // Qt sends this event in place of the second press. Passed on, two fast clicks on a box still
    // count as two.
    mousePressEvent(event);
    if (line < 0 || onBox || event->button() != Qt::LeftButton) return;
    QMetaObject::invokeMethod(
        this, [] { desktop::Application::Get().Execute(ShowProperties); }, Qt::QueuedConnection);
}

// With Ctrl alone the keys walk on and the selection stays, for the space bar to add to it.
void OutlineList::keyPressEvent(QKeyEvent* event) {
    // Not as shortcuts, which don't tell the keypad from other keys on every display.
    if (event->modifiers() == Qt::KeypadModifier && (event->key() == Qt::Key_Plus || event->key() == Qt::Key_Minus)) {
        desktop::Application::Get().Execute(event->key() == Qt::Key_Plus ? ExpandLine : CollapseLine);
        return;
    }
    // One line less than fits, so that a line of the old page stays in sight: 250 pixels with
    // lines of 20 give 12, and a step of 11. A very low viewport still moves by 1.
    const int page = std::max(1, viewport()->height() / LineHeight() - 1);
    // It is -1 without lines, which does no harm, since GoTo() and WalkTo() then return at once.
    const int last = static_cast<int>(GetLines().size()) - 1;
    const Qt::KeyboardModifiers held = event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier);
    const auto go = [&](int line) { held == Qt::ControlModifier ? WalkTo(line) : GoTo(line, held); };
    switch (event->key()) {
    case Qt::Key_Up:
        return go(current_ - 1);
    case Qt::Key_Down:
        return go(current_ + 1);
    case Qt::Key_PageUp:
        return go(current_ - page);
    case Qt::Key_PageDown:
        return go(current_ + page);
    case Qt::Key_Home:
        return go(0);
    case Qt::Key_End:
        return go(last);
    case Qt::Key_Space:
        // While a name is being typed, a space is part of it and goes on to the search.
        if (!IsSearching()) return GoTo(current_, held);
        break;
    default:
        break;
    }
    const QString letter = event->text();
    if (held == Qt::ControlModifier || letter.isEmpty() || !letter.front().isPrint())
        return QAbstractScrollArea::keyPressEvent(event);
    Search(letter);
}

bool OutlineList::IsSearching() const {
    return sinceLetter_.isValid() && !sinceLetter_.hasExpired(QApplication::keyboardInputInterval());
}

// As in any list: the next line that begins with what is typed, or, for one letter again and again, with that.
void OutlineList::Search(const QString& letter) {
    if (!IsSearching()) typed_.clear();
    sinceLetter_.start();
    typed_ += letter;
    // For "aaa" the count of "a" equals the length, so it is one letter again and again. The
    // search then starts behind the current line and walks from match to match. For "ab" it starts
    // on the current line, which stays if it fits the longer text.
    const bool isOneLetter = typed_.count(letter) == typed_.size();
    const QString& wanted = isOneLetter ? letter : typed_;
    const int count = static_cast<int>(GetLines().size()), first = current_ + isOneLetter;
    // Goes round past the end to the start, so each line is tried once, for a single letter the
    // current one last. Without lines the loop doesn't run and nothing is divided by zero.
    for (int i = 0; i < count; ++i) {
        const int line = (first + i) % count;
        if (GetText(line).startsWith(wanted, Qt::CaseInsensitive)) return GoTo(line, {});
    }
}

void OutlineList::contextMenuEvent(QContextMenuEvent* event) {
    if (!lines_.GetSketch()) return;
    QPoint place = event->globalPos();
    if (event->reason() == QContextMenuEvent::Keyboard)
        place = viewport()->mapToGlobal(GetLineRect(GetCurrentLine()).intersected(viewport()->rect()).center());
    ShowContextMenu(GetSketch(), place);
}

// The focus frame is drawn by PaintLine(), so it comes and goes only with a repaint.
void OutlineList::focusInEvent(QFocusEvent*) { viewport()->update(); }
void OutlineList::focusOutEvent(QFocusEvent*) { viewport()->update(); }
