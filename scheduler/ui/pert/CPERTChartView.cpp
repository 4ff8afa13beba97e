/*
 * Shows one job as a diagram of boxes and links and keeps it in step with the model. News takes
 * effect in two stages: pointers to destroyed or replaced objects are dealt with at once, while
 * the comparison with the project waits for a timer, so that many changes lead to one pass. root_
 * is empty before the first diagram and after closing, and news is ignored then. A new root is
 * laid out afresh, a refresh only when the date pattern has changed. Printing renders the same
 * diagram in other colours.
 */
#include "scheduler/ui/pert/CPERTChartView.h"

#include "desktop/ChildFrame.h"
#include "scheduler/ui/common/text.h"
#include "scheduler/ui/pert/CPERTTamrel.h"
#include "scheduler/ui/pert/Canvas.h"

#include <QEvent>
#include <QPainter>
#include <QPrinter>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QVBoxLayout>

#include <algorithm>
#include <cmath>
#include <utility>

std::unique_ptr<desktop::View> makePERTChartView() { return std::make_unique<CPERTChartView>(); }

CPERTChartView::CPERTChartView()
    : diagram_(*this),
      canvas_(new Canvas(diagram_, this)),
      key_(new CPERTTamrel(diagram_.getLinkClasses(), canvas_->viewport())) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(canvas_);
    setFocusProxy(canvas_);
    takeLook(palette());

    canvas_->onKey = [this](QKeyEvent& event) { pressKey(event); };
    canvas_->onMenu = [this](std::optional<QPoint> clicked) { showMenu(clicked); };
    // A press on a box is left to the box. Elsewhere the box loses the focus and the link under
    // the mouse gets it; on empty ground the cast gives null, which clears the link as well.
    canvas_->onPress = [this](const QPoint& place) {
        QGraphicsItem* item = canvas_->itemAt(place);
        if (dynamic_cast<CPERTVertex*>(item)) return;
        focusBox(nullptr);
        focusLink(dynamic_cast<CPERTLink*>(item));
    };
    canvas_->onResize = [this] { key_->placeInCorner(); };
    // The key is a child of the viewport, and scrolling can carry children along, so it is told of
    // each move.
    for (const QScrollBar* bar : {canvas_->horizontalScrollBar(), canvas_->verticalScrollBar()})
        connect(bar, &QScrollBar::valueChanged, this, [this] { key_->stay(); });
    canvas_->getTip = [this](const QPoint& place) -> QString {
        QGraphicsItem* item = getSession() ? canvas_->itemAt(place) : nullptr;
        if (const auto* box = dynamic_cast<const CPERTVertex*>(item))
            return box->getTip(box->mapFromScene(canvas_->mapToScene(place)));
        const auto* link = dynamic_cast<const CPERTLink*>(item);
        return link ? link->linkClass.name : QString();
    };
    refresh_.setSingleShot(true);
    connect(&refresh_, &QTimer::timeout, this, [this] { synchronise(); });
    addCommands();
}

CPERTChartView::~CPERTChartView() {
    diagram_.removeAll(); // while the boxes have their chart
    showToolBar();
}

// Null once the frame is closed, even if the document is still there, so code that may run late
// has to test it.
QXUISession* CPERTChartView::getSession() const {
    const desktop::ChildFrame* frame = GetFrame();
    return frame && frame->IsClosed() ? nullptr : static_cast<QXUISession*>(GetDocument());
}

QWidget* CPERTChartView::getCanvas() const { return canvas_->viewport(); }

void CPERTChartView::takeLook(const QPalette& palette) {
    QFont caption = font();
    caption.setBold(true);
    look_ = {palette, font(), caption};
    diagram_.setBackgroundBrush(palette.base());
}

void CPERTChartView::changeEvent(QEvent* event) {
    if (event->type() == QEvent::PaletteChange || event->type() == QEvent::FontChange) {
        takeLook(palette());
        if (getSession())
            for (const auto& box : diagram_.getBoxes()) box->refresh();
    }
    View::changeEvent(event);
}

// Following the model ------------------------------------------------------------------------------------------------

void CPERTChartView::OnInitialUpdate() {
    const WindowSubject& subject = getSession()->getSubject();
    solution_ = subject.solution;
    // An object that is no job gives null here, and showSubdiagram then takes the project's main
    // job.
    showSubdiagram(dynamic_cast<IQXJob*>(subject.object));
}

void CPERTChartView::OnUpdate(View*, const desktop::Hint& raw) {
    const ModelHint hint = ModelHint::of(raw);
    if (!root_) return;
    if (hint.news == News::Destroyed) {
        if (root_.is(hint.object) || solution_.is(hint.object)) return closeSoon();
        // This cannot wait for the timer, because the object may be gone by then.
        removeObject(hint.object);
    } else if (hint.news == News::Replaced) {
        exchangeObject(hint.object, hint.other);
    }
    if (hint.news == News::Created && hint.type == otJob && newPlace_) createdJob_ = hint.object;
    // A running timer is not started again, so a stream of changes cannot put the refresh off.
    if (hint.news != News::CommitEdits && !refresh_.isActive()) refresh_.start();
}

void CPERTChartView::closeSoon() {
    // No refresh may follow from here on, and the focus is forgotten before the boxes and links
    // that it points to.
    refresh_.stop();
    focusedLink_ = nullptr;
    focusedBox_ = nullptr;
    diagram_.removeAll();
    root_ = nullptr;
    solution_ = nullptr;
    history_.clear();
    if (desktop::ChildFrame* frame = GetFrame()) frame->DestroySoon();
}

void CPERTChartView::removeObject(const IQXObject* object) {
    if (createdJob_ == object) createdJob_ = nullptr;
    history_.remove(object);
    diagram_.remove(object);
    if (focusedLink_ && focusedLink_->object == object) focusLink(nullptr);
}

// Whatever holds the old pointer gets the new one before the next refresh compares.
void CPERTChartView::exchangeObject(const IQXObject* old, IQXObject* now) {
    history_.exchange(old, now);
    root_.exchange(old, now);
    solution_.exchange(old, now);
    diagram_.exchange(old, now);
}

// Building -----------------------------------------------------------------------------------------------------------

void CPERTChartView::showSubdiagram(IQXJob* root) {
    IQXProject* project = getSession() ? getSession()->getProject() : nullptr;
    if (!project) return;
    root_ = root ? root : &project->getMainJob();
    // Both point into the diagram and must not outlive its contents.
    focusedBox_ = nullptr;
    focusedLink_ = nullptr;
    movedFrom_.reset();
    diagram_.removeAll();

    compare(*project);
    runLayouter();
    history_.enter(*root_);
    showTitle();
}

void CPERTChartView::showTitle() {
    const QString detail = solution_ ? QStringLiteral(", ") + nameOf(getSolution()) : QString();
    // Qt shows its mark for unsaved changes in place of [*].
    if (desktop::ChildFrame* frame = GetFrame())
        frame->setWindowTitle(nameOf(getRoot()) + detail + QStringLiteral("[*]"));
}

void CPERTChartView::compare(IQXProject& project) {
    // The view holds no focused link while the diagram compares; the link that comes back, if
    // there is one, gets the focus again.
    CPERTLink* link = diagram_.compare(project, *root_, std::exchange(focusedLink_, nullptr));
    const auto& boxes = diagram_.getBoxes();
    // Only addresses are compared, since the box may be gone already.
    const auto isFocused = [this](const auto& box) { return box.get() == focusedBox_; };
    if (std::none_of(boxes.begin(), boxes.end(), isFocused)) focusedBox_ = nullptr;
    if (link) focusLink(link);
    key_->fitSize();
}

void CPERTChartView::synchronise() {
    refresh_.stop();
    if (!root_ || !getSession() || !getSession()->getProject()) return;
    compare(*getSession()->getProject());
    diagram_.placeNew(newPlace_);
    // The pattern is empty without a calendar, so switching the calendar on or off leads to a new
    // layout too.
    if (laidOutFor_ != getTimePattern()) runLayouter();
    showTitle();
}

// Placing ------------------------------------------------------------------------------------------------------------

QString CPERTChartView::getTimePattern() const {
    const ProjectTime& time = getSession()->getTime();
    return time.usesCalendar() ? time.getDateTimePattern() : QString();
}

void CPERTChartView::runLayouter() {
    laidOutFor_ = getTimePattern();
    diagram_.layOut(layouter_);
    key_->placeInCorner();
    canvas_->horizontalScrollBar()->setValue(0);
    canvas_->verticalScrollBar()->setValue(0);
}

void CPERTChartView::moveBox(CPERTVertex& box, const QPoint& place) {
    // A move to (-5, 30) ends at (0, 30).
    box.moveTo({std::max(place.x(), 0), std::max(place.y(), 0)});
    // The diagram has to grow first, because the canvas can scroll only within it.
    diagram_.growTo(box.getRect());
    // Scrolling repeats the last mouse event, which brings the box back under the mouse and must not scroll again.
    if (scrolling_) return;
    const QScopedValueRollback scrolling(scrolling_, true);
    canvas_->ensureVisible(QRectF(box.getRect()), 0, 0);
}

// Printing -----------------------------------------------------------------------------------------------------------

namespace {

// One page for the whole chart as long as its texts can be read there, otherwise pages side by side.
struct Pages {
    // A page without size counts as one dot each way, which keeps the divisions below from
    // failing.
    Pages(const QRectF& chart, const QPrinter& printer, int screenResolution)
        : page(QPointF(), printer.pageRect(QPrinter::DevicePixel).size().expandedTo({1, 1})), chart(chart) {
        constexpr double smallest = 0.55; // of the size on the screen
        constexpr int mostInLine = 6;
        const double whole = std::min(page.width() / chart.width(), page.height() / chart.height());
        const double readable = smallest * printer.resolution() / screenResolution;
        // Take a page of 4800 by 6600 dots at 600 dpi, a screen of 96 and a chart of 4000 by 1500.
        // The whole chart would fit at 1.2, but readable is 0.55 * 600 / 96 = 3.44, which is below
        // 6 * 1.2 and so becomes the scale. That makes 3 columns and 1 row.
        scale = std::max(whole, std::min(readable, whole * mostInLine));
        // The tiny amount taken off keeps a rounding error from adding a page when the chart fits
        // exactly.
        const auto pagesFor = [&](double length, double room) { return int(std::ceil(length * scale / room - 1e-6)); };
        columns = pagesFor(chart.width(), page.width());
        rows = pagesFor(chart.height(), page.height());
    }
    QRectF getPart(int number) const { // from 1 on
        const QSizeF size = page.size() / scale;
        // With 3 columns, page 5 is column 1 of row 1, both counted from 0. A part has the size of
        // a full page even at the chart's edge, which keeps the scale the same.
        const int column = (number - 1) % columns, row = (number - 1) / columns;
        return {chart.topLeft() + QPointF(column * size.width(), row * size.height()), size};
    }

    QRectF page, chart;
    double scale; // dots for a pixel of the chart
    int columns, rows;
};

} // namespace

QRectF CPERTChartView::getPrintedArea() const {
    constexpr int margin = 10;
    QRectF area;
    for (const auto& box : diagram_.getBoxes())
        if (box->isVisible()) area |= QRectF(box->getRect());
    // The margin also gives the area a size when no box is visible, and Pages divides by that
    // size.
    return area.adjusted(-margin, -margin, margin, margin);
}

int CPERTChartView::GetPageCount(QPrinter& printer) {
    if (diagram_.getBoxes().empty()) return 0;
    // OnPrint makes its Pages from the same area and resolution, and the two must agree or parts
    // of the chart would be left out.
    const Pages pages(getPrintedArea(), printer, logicalDpiX());
    return pages.columns * pages.rows;
}

// In the colours of paper
void CPERTChartView::OnPrint(QPainter& painter, QPrinter& printer, int page) {
    // The screen uses the same look and background, so both are put back once the page is drawn.
    const PERTLook onScreen = look_;
    const QBrush background = diagram_.backgroundBrush();
    look_.palette = QPalette(Qt::lightGray, Qt::white);
    // The chart is scaled as a whole; points would be scaled to the printer once more.
    for (QFont* each : {&look_.font, &look_.captionFont}) each->setPixelSize(QFontInfo(*each).pixelSize());
    diagram_.setBackgroundBrush(Qt::white);
    const Pages pages(getPrintedArea(), printer, logicalDpiX());
    diagram_.render(&painter, pages.page, pages.getPart(page));
    look_ = onScreen;
    diagram_.setBackgroundBrush(background);
}
