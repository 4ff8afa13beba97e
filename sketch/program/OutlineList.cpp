#include "sketch/program/OutlineList.h"

#include "desktop/Application.h"
#include "desktop/Texts.h"
#include "desktop/View.h"
#include "desktop/menus.h"
#include "sketch/app/texts.h"
#include "sketch/program/context_menu.h"
#include "sketch/program/icons.h"
#include "sketch/program/program_commands.h"

#include <QContextMenuEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyleOption>
#include <QToolTip>

#include <algorithm>

namespace {

constexpr int iconSize = 16;
constexpr int gap = 4;
constexpr double keyStep = 1024; // between children that have no order of their own

// Children with a number stand in its order, the others in that of the document.
void SortByKey(std::vector<TDF_Label>& children) {
    std::vector<std::pair<double, TDF_Label>> keyed;
    double running = 0, key = 0;
    for (const TDF_Label& child : children) {
        if (!GetLabelShape(child).IsNull()) {
            const std::optional<double> own = GetLabelReal(child);
            key = own.value_or(running);
            if (!own) running += keyStep;
        }
        keyed.emplace_back(key, child);
    }
    std::stable_sort(keyed.begin(), keyed.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    std::transform(keyed.begin(), keyed.end(), children.begin(), [](const auto& each) { return each.second; });
}

} // namespace

// Lines --------------------------------------------------------------------------------------------------------------

OutlineList::OutlineList(desktop::View& view) : QAbstractScrollArea(&view), view_(view) {
    setFocusPolicy(Qt::StrongFocus);
    setFrameShape(QFrame::NoFrame);
    viewport()->setBackgroundRole(QPalette::Base);
    viewport()->setAutoFillBackground(true);
}

CDPKTestDoc& OutlineList::GetSketch() const { return *static_cast<CDPKTestDoc*>(view_.GetDocument()); }

void OutlineList::SetSketch(CDPKTestDoc* sketch) {
    sketch_ = sketch;
    followed_ = {};
    // Undo and Redo keep the labels, and what is open with them; another file's are others.
    const TDocStd_Document* data = sketch ? sketch->GetData().get() : data_;
    if (std::exchange(data_, data) != data) open_.clear();
    NoteChange();
}

void OutlineList::NoteChange() {
    widest_ = 0;
    linesAreValid_ = false;
    lines_.clear(); // their labels may be gone
    viewport()->update();
}

// Its text is read whenever it is painted; only parts that are shown may be others now.
void OutlineList::NoteChangeOf(const TDF_Label& label) {
    if (open_.contains(label)) NoteChange();
    widest_ = 0;
    viewport()->update();
}

const std::vector<OutlineList::Line>& OutlineList::GetLines() {
    if (!linesAreValid_) ReadLines();
    return lines_;
}

void OutlineList::ReadLines() {
    linesAreValid_ = true;
    if (!sketch_) return;
    std::vector<TDF_Label> geometry, constraints;
    for (const TDF_Label& label : CollectChildLabels(sketch_->GetSketchLabel()))
        (GetLabelConstraint(label).IsNull() ? geometry : constraints).push_back(label);
    AddBranch(OutlineKind::Geometry, geometry);
    AddBranch(OutlineKind::Constraints, constraints);
    current_ = std::clamp(current_, 0, static_cast<int>(lines_.size()) - 1);
    anchor_ = std::clamp(anchor_, 0, static_cast<int>(lines_.size()) - 1);
    UpdateScrollBars();
}

void OutlineList::AddBranch(OutlineKind kind, const std::vector<TDF_Label>& children) {
    const bool isClosed = closedBranches_.contains(static_cast<int>(kind));
    lines_.push_back({{}, kind, 0, children.empty() ? Branch::None : isClosed ? Branch::Closed : Branch::Open});
    if (!isClosed) AddLines({}, children, 1);
}

void OutlineList::AddLines(const TDF_Label& parent, std::vector<TDF_Label> children, int depth) {
    if (!parent.IsNull()) SortByKey(children);
    for (const TDF_Label& child : children) {
        std::vector<TDF_Label> parts = CollectChildLabels(child);
        const bool isOpen = !parts.empty() && open_.contains(child);
        lines_.push_back({child, OutlineKind::Geometry, depth,
                          parts.empty() ? Branch::None
                          : isOpen      ? Branch::Open
                                        : Branch::Closed});
        if (isOpen) AddLines(child, std::move(parts), depth + 1);
    }
}

QString OutlineList::GetText(int line) {
    const Line& shown = GetLines()[line];
    if (shown.label.IsNull())
        return desktop::GetText(shown.branchKind == OutlineKind::Geometry ? GeometryText : ConstraintsText);
    return DescribeLine(*sketch_, shown.label).text;
}

void OutlineList::Open(int line) {
    if (GetLines()[line].branch != Branch::Closed) return;
    if (lines_[line].label.IsNull())
        closedBranches_.erase(static_cast<int>(lines_[line].branchKind));
    else
        open_.insert(lines_[line].label);
    NoteChange();
}

void OutlineList::Close(int line) {
    if (GetLines()[line].branch != Branch::Open) return;
    if (lines_[line].label.IsNull())
        closedBranches_.insert(static_cast<int>(lines_[line].branchKind));
    else
        open_.erase(lines_[line].label);
    NoteChange();
}

int OutlineList::GetCurrentLine() {
    const std::vector<Line>& lines = GetLines();
    const auto selected =
        std::find_if(lines.begin(), lines.end(), [this](const Line& line) { return IsSelected(line); });
    if (selected != lines.end()) current_ = static_cast<int>(selected - lines.begin());
    return current_;
}

bool OutlineList::HasSeveralSelected() {
    const std::vector<Line>& lines = GetLines();
    return std::count_if(lines.begin(), lines.end(), [this](const Line& line) { return IsSelected(line); }) > 1;
}

// Selection ----------------------------------------------------------------------------------------------------------

bool OutlineList::IsSelected(const Line& line) const {
    return !line.label.IsNull() && sketch_->IsLabelSelected(line.label);
}

void OutlineList::Select(const Line& line) {
    if (!line.label.IsNull()) GetSketch().SelectLabel(line.label, &view_);
}

void OutlineList::GoTo(int line, Qt::KeyboardModifiers modifiers) {
    if (GetLines().empty()) return;
    WalkTo(line);
    const bool joins = modifiers & Qt::ControlModifier;
    if (!joins) GetSketch().ClearSelection();
    if (modifiers & Qt::ShiftModifier) {
        for (int i = std::min(anchor_, current_); i <= std::max(anchor_, current_); ++i) Select(lines_[i]);
        return;
    }
    anchor_ = current_;
    const Line& there = lines_[current_];
    if (joins && IsSelected(there))
        GetSketch().DeselectLabel(there.label, &view_);
    else
        Select(there);
}

void OutlineList::WalkTo(int line) {
    if (GetLines().empty()) return;
    current_ = std::clamp(line, 0, static_cast<int>(lines_.size()) - 1);
    ScrollTo(current_);
    viewport()->update();
}

// Of many that are selected at once, to the first.
void OutlineList::Follow(const TDF_Label& selectedElsewhere) {
    if (!followed_.IsNull()) return;
    followed_ = selectedElsewhere;
    const auto follow = [this] {
        const TDF_Label label = std::exchange(followed_, {});
        if (label.IsNull() || !isVisible()) return; // its sketch or its window has just closed
        const std::vector<Line>& lines = GetLines();
        const auto line =
            std::find_if(lines.begin(), lines.end(), [&](const Line& each) { return each.label == label; });
        if (line == lines.end()) return;
        current_ = anchor_ = static_cast<int>(line - lines.begin());
        ScrollTo(current_);
    };
    QMetaObject::invokeMethod(this, follow, Qt::QueuedConnection);
}

void OutlineList::OpenOrGoDown() {
    const int line = GetCurrentLine();
    const Branch branch = lines_[line].branch;
    if (branch == Branch::Closed) Open(line);
    if (branch == Branch::Open) GoTo(line + 1, {});
}

void OutlineList::CloseOrGoUp() {
    const int line = GetCurrentLine(), depth = lines_[line].depth;
    if (lines_[line].branch == Branch::Open) return Close(line);
    int parent = line;
    while (parent > 0 && lines_[parent].depth >= depth) --parent;
    if (lines_[parent].depth < depth) GoTo(parent, {});
}

// Events -------------------------------------------------------------------------------------------------------------

int OutlineList::LineHeight() const { return std::max(iconSize, fontMetrics().height()) + gap; }

int OutlineList::TextLeft(const Line& line) const { return (line.depth + 1) * (iconSize + gap) + iconSize + 2 * gap; }

QRect OutlineList::GetLineRect(int line) {
    GetLines();
    return {0, line * LineHeight() - verticalScrollBar()->value(), viewport()->width(), LineHeight()};
}

QRect OutlineList::GetBoxRect(int line) {
    const int left = GetLines()[line].depth * (iconSize + gap) - horizontalScrollBar()->value();
    return {left, GetLineRect(line).top(), iconSize + gap, LineHeight()};
}

int OutlineList::LineAt(const QPoint& place) {
    const int line = (place.y() + verticalScrollBar()->value()) / LineHeight();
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
    verticalScrollBar()->setRange(0,
                                  std::max(0, static_cast<int>(lines_.size()) * LineHeight() - viewport()->height()));
    horizontalScrollBar()->setPageStep(viewport()->width());
    horizontalScrollBar()->setSingleStep(iconSize);
    horizontalScrollBar()->setRange(0, std::max(0, widest_ - viewport()->width()));
}

// A scroll bar that appears doesn't cover the line where the keys are.
void OutlineList::resizeEvent(QResizeEvent* event) {
    UpdateScrollBars();
    const int bottom = (current_ + 1) * LineHeight() - verticalScrollBar()->value();
    if (bottom > viewport()->height() && bottom <= event->oldSize().height()) ScrollTo(current_);
}

// The line itself only where it doesn't fit.
QString OutlineList::GetTip(int line) {
    const QString text = GetText(line);
    const int left = TextLeft(lines_[line]) - horizontalScrollBar()->value();
    const bool fits = left >= 0 && left + fontMetrics().horizontalAdvance(text) <= viewport()->width();
    const TDF_Label& label = lines_[line].label;
    const QStringList whole = label.IsNull() ? QStringList(text) : DescribeWhole(*sketch_, label);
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
    for (int i = verticalScrollBar()->value() / LineHeight(); i < count; ++i) {
        if (GetLineRect(i).top() > viewport()->height()) break;
        PaintLine(painter, i);
    }
    if (widest_ != widestBefore)
        QMetaObject::invokeMethod(
            this, [this] { UpdateScrollBars(); }, Qt::QueuedConnection);
}

void OutlineList::PaintLine(QPainter& painter, int number) {
    const Line& line = lines_[number];
    const QRect place = GetLineRect(number);
    const bool isSelected = IsSelected(line);
    if (isSelected) painter.fillRect(place, palette().highlight());
    if (line.branch != Branch::None) {
        QStyleOption box;
        box.initFrom(this);
        box.rect = GetBoxRect(number);
        box.state |= QStyle::State_Children;
        if (line.branch == Branch::Open) box.state |= QStyle::State_Open;
        style()->drawPrimitive(QStyle::PE_IndicatorBranch, &box, &painter, this);
    }

    const OutlineText text =
        line.label.IsNull() ? OutlineText{GetText(number), line.branchKind} : DescribeLine(*sketch_, line.label);
    const int left = TextLeft(line) - horizontalScrollBar()->value();
    const QRect icon(left - iconSize - gap, place.top() + (place.height() - iconSize) / 2, iconSize, iconSize);
    KindIcon(text.kind).paint(&painter, icon, Qt::AlignCenter, isSelected ? QIcon::Selected : QIcon::Normal);
    painter.setPen(palette().color(isSelected ? QPalette::HighlightedText : QPalette::Text));
    painter.drawText(QRect(left, place.top(), INT_MAX / 2, place.height()), Qt::AlignVCenter | Qt::AlignLeft,
                     text.text);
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
        if (sketch_ && event->modifiers() == Qt::NoModifier) GetSketch().ClearSelection();
        return;
    }
    if (lines_[line].branch != Branch::None && GetBoxRect(line).contains(event->position().toPoint())) {
        if (lines_[line].branch == Branch::Open)
            Close(line);
        else
            Open(line);
        return;
    }
    // A menu on a selected line is for all that is selected.
    if (event->button() == Qt::LeftButton || !IsSelected(lines_[line])) GoTo(line, event->modifiers());
}

void OutlineList::mouseDoubleClickEvent(QMouseEvent* event) {
    const int line = LineAt(event->position().toPoint());
    const bool onBox = line >= 0 && GetBoxRect(line).contains(event->position().toPoint());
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
    const int page = std::max(1, viewport()->height() / LineHeight() - 1);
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
    const bool isOneLetter = typed_.count(letter) == typed_.size();
    const QString& wanted = isOneLetter ? letter : typed_;
    const int count = static_cast<int>(GetLines().size()), first = current_ + isOneLetter;
    for (int i = 0; i < count; ++i) {
        const int line = (first + i) % count;
        if (GetText(line).startsWith(wanted, Qt::CaseInsensitive)) return GoTo(line, {});
    }
}

void OutlineList::contextMenuEvent(QContextMenuEvent* event) {
    if (!sketch_) return;
    QPoint place = event->globalPos();
    if (event->reason() == QContextMenuEvent::Keyboard)
        place = viewport()->mapToGlobal(GetLineRect(GetCurrentLine()).intersected(viewport()->rect()).center());
    ShowContextMenu(GetSketch(), place);
}

void OutlineList::focusInEvent(QFocusEvent*) { viewport()->update(); }
void OutlineList::focusOutEvent(QFocusEvent*) { viewport()->update(); }
