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

std::unique_ptr<desktop::View> makePERTChartView() { return std::make_unique<CPERTChartView>(); }

CPERTChartView::CPERTChartView()
    : canvas_(new Canvas(scene_, this)), key_(new CPERTTamrel(factory_, canvas_->viewport())) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(canvas_);
    setFocusProxy(canvas_);
    takeLook(palette());

    // Links cross the whole chart: an index over places would hold each of them thousands of times.
    scene_.setItemIndexMethod(QGraphicsScene::NoIndex);
    canvas_->onKey = [this](QKeyEvent& event) { pressKey(event); };
    canvas_->onMenu = [this](const QPoint& place, bool byKeyboard) { showMenu(place, byKeyboard); };
    canvas_->onPress = [this](const QPoint& place) {
        QGraphicsItem* item = canvas_->itemAt(place);
        if (dynamic_cast<CPERTVertex*>(item)) return;
        focusBox(nullptr);
        focusLink(dynamic_cast<CPERTLink*>(item));
    };
    canvas_->onResize = [this] { key_->placeInCorner(); };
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
    clearLinks(); // before the boxes that know them
    boxes_.clear();
    showToolBar();
}

QXUISession* CPERTChartView::getSession() const {
    const desktop::ChildFrame* frame = GetFrame();
    return frame && frame->IsClosed() ? nullptr : static_cast<QXUISession*>(GetDocument());
}

QWidget* CPERTChartView::getCanvas() const { return canvas_->viewport(); }

void CPERTChartView::takeLook(const QPalette& palette) {
    QFont caption = font();
    caption.setBold(true);
    look_ = {palette, font(), caption};
    scene_.setBackgroundBrush(palette.base());
}

void CPERTChartView::changeEvent(QEvent* event) {
    if (event->type() == QEvent::PaletteChange || event->type() == QEvent::FontChange) {
        takeLook(palette());
        if (getSession())
            for (const auto& box : boxes_) box->refresh();
    }
    View::changeEvent(event);
}

// Following the model ------------------------------------------------------------------------------------------------

void CPERTChartView::OnInitialUpdate() {
    const WindowSubject& subject = getSession()->getSubject();
    solution_ = subject.solution;
    solutionKey_ = solution_;
    showSubdiagram(dynamic_cast<IQXJob*>(subject.object));
}

void CPERTChartView::OnUpdate(View*, const desktop::Hint& raw) {
    const ModelHint hint = ModelHint::of(raw);
    if (!root_) return;
    if (hint.news == News::Destroyed) {
        if (hint.object == rootKey_ || (solutionKey_ && hint.object == solutionKey_)) return closeSoon();
        removeObject(hint.object);
    } else if (hint.news == News::Replaced) {
        exchangeObject(hint.object, hint.other);
    }
    if (hint.news == News::Created && hint.type == otJob && newPlace_) createdJob_ = hint.object;
    if (hint.news != News::CommitEdits && !refresh_.isActive()) refresh_.start();
}

void CPERTChartView::closeSoon() {
    refresh_.stop();
    clearLinks();
    boxes_.clear();
    byObject_.clear();
    focusedBox_ = nullptr;
    root_ = nullptr;
    solution_ = nullptr;
    history_.clear();
    historyPlace_ = -1;
    QTimer::singleShot(0, this, [this] {
        if (desktop::ChildFrame* frame = GetFrame()) frame->Destroy();
    });
}

void CPERTChartView::removeObject(const IQXObject* object) {
    if (createdJob_ == object) createdJob_ = nullptr;
    const auto forget = [this](std::size_t place) {
        history_.erase(history_.begin() + long(place));
        if (historyPlace_ >= int(place)) --historyPlace_;
    };
    for (std::size_t i = history_.size(); i-- > 0;) {
        if (history_[i].key != object) continue;
        forget(i);
        // "Back" from a root to itself would lead nowhere.
        if (i > 0 && i < history_.size() && history_[i].key == history_[i - 1].key) forget(i);
    }
    if (CPERTVertex* box = findBox(object)) {
        box->setObject(nullptr); // the box itself goes when the chart is compared with the model
        byObject_.erase(object);
    }
    if (focusedLink_ && focusedLink_->object == object) focusLink(nullptr);
}

void CPERTChartView::exchangeObject(const IQXObject* old, IQXObject* now) {
    for (ShownRoot& root : history_)
        if (root.key == old) root = {dynamic_cast<IQXJob*>(now), now};
    if (old == rootKey_) {
        rootKey_ = now;
        root_ = dynamic_cast<IQXJob*>(now);
    }
    if (solutionKey_ && old == solutionKey_) {
        solutionKey_ = now;
        solution_ = dynamic_cast<IQXSolution*>(now);
    }
    if (const auto found = byObject_.find(old); found != byObject_.end()) {
        CPERTVertex* box = found->second;
        byObject_.erase(found);
        byObject_[now] = box;
        box->setObject(now);
    }
    if (auto link = linksByObject_.extract(old)) {
        link.mapped()->object = now;
        link.key() = now;
        linksByObject_.insert(std::move(link));
    }
}

CPERTVertex* CPERTChartView::findBox(const IQXObject* object) const {
    const auto found = byObject_.find(object);
    return found == byObject_.end() ? nullptr : found->second;
}

// Building -----------------------------------------------------------------------------------------------------------

void CPERTChartView::showSubdiagram(IQXJob* root) {
    IQXProject* project = getSession() ? getSession()->getProject() : nullptr;
    if (!project) return;
    root_ = root ? root : &project->getMainJob();
    rootKey_ = root_;
    focusedBox_ = nullptr;
    movedFrom_.reset();
    clearLinks();
    boxes_.clear();
    byObject_.clear();

    build();
    runLayouter();
    enterHistory();
    showTitle();
}

void CPERTChartView::showTitle() {
    const QString detail = solution_ ? QStringLiteral(", ") + nameOf(solution_) : QString();
    if (desktop::ChildFrame* frame = GetFrame()) frame->setWindowTitle(nameOf(root_) + detail + QStringLiteral("[*]"));
}

void CPERTChartView::enterHistory() {
    const auto holdsRoot = [&](int place) {
        return place >= 0 && place < int(history_.size()) && history_[place].key == rootKey_;
    };
    for (const int place : {historyPlace_, historyPlace_ - 1, historyPlace_ + 1})
        if (holdsRoot(place)) {
            historyPlace_ = place;
            return;
        }
    ++historyPlace_;
    history_.resize(historyPlace_);
    history_.push_back({root_, rootKey_});
}

void CPERTChartView::synchronise() {
    refresh_.stop();
    if (!root_ || !getSession() || !getSession()->getProject()) return;
    build();
    std::vector<int> added;
    for (std::size_t i = 0; i < boxes_.size(); ++i)
        if (boxes_[i]->seen == -pass_) added.push_back(int(i));
    PERTGraph graph;
    if (!added.empty() && !newPlace_) placeAdded(graph = makeGraph(), added);
    for (const int i : added) boxes_[i]->moveTo(newPlace_ ? *newPlace_ : graph[i].place.topLeft());
    for (const auto& box : boxes_) {
        box->seen = pass_;
        growTo(box->getRect());
    }
    if (laidOutFor_ != getTimePattern()) runLayouter();
    showTitle();
}

// Boxes that this pass makes are marked by its negative number until they have a place.
CPERTVertex& CPERTChartView::wantBox(IQXObject& object) {
    if (CPERTVertex* known = findBox(&object)) {
        if (known->seen != -pass_) known->seen = pass_;
        return *known;
    }
    std::unique_ptr<CPERTVertex> made;
    if (auto* job = dynamic_cast<IQXJob*>(&object))
        made = std::make_unique<CPERTJob>(*this, *job);
    else
        made = std::make_unique<CPERTJunction>(*this, dynamic_cast<IQXStatement&>(object));
    made->seen = -pass_;
    scene_.addItem(made.get());
    byObject_[&object] = made.get();
    boxes_.push_back(std::move(made));
    return *boxes_.back();
}

void CPERTChartView::build() {
    ++pass_;
    struct {
        const IQXObject* object = nullptr;
        const CPERTVertex *first = nullptr, *second = nullptr;
    } focused;
    if (focusedLink_) focused = {focusedLink_->object, &focusedLink_->first, &focusedLink_->second};
    clearLinks();
    parallels_.clear();

    collectJobs();
    collectStatements();
    std::erase_if(boxes_, [&](const std::unique_ptr<CPERTVertex>& box) {
        if (std::abs(box->seen) == pass_) return false;
        if (box.get() == focusedBox_) focusedBox_ = nullptr;
        return true;
    });
    byObject_.clear();
    for (const auto& box : boxes_) byObject_[box->getObject()] = box.get();
    for (const auto& box : boxes_)
        if (box->seen == pass_) box->refresh(); // new ones know their texts
    for (const auto& link : links_)
        if (link->object == focused.object && &link->first == focused.first && &link->second == focused.second)
            focusLink(link.get());
    key_->fitSize();
    updateVisibility();
}

// All at once: one by one, each would look for itself among thousands at the main job.
void CPERTChartView::clearLinks() {
    focusedLink_ = nullptr;
    for (const auto& box : boxes_) box->links.clear();
    linksByObject_.clear();
    links_.clear();
}

void CPERTChartView::collectJobs() {
    std::vector<IQXJob*> jobs{root_};
    wantBox(*root_);
    for (std::size_t i = 0; i < jobs.size(); ++i)
        for (IQXJob& nested : jobs[i]->getJobs()) {
            const CPERTVertex* known = findBox(&nested);
            if (!known || std::abs(known->seen) != pass_) jobs.push_back(&nested);
            addLink(nullptr, factory_.attachedJobs(), *findBox(jobs[i]), wantBox(nested));
        }
}

void CPERTChartView::collectStatements() {
    IQXProject& project = *getSession()->getProject();
    factory_.dropMissing(project);
    for (const IQXStatementClass& statementClass : project.getConstraintClasses())
        if (statementClass.getType() == stFixed) factory_.classOf(statementClass);
    for (IQXStatement& statement : project.getStatements()) {
        std::vector<std::pair<IQXArg*, CPERTVertex*>> jobs;
        for (IQXArg& argument : statement.getArgs()) {
            const IQXParameter* parameter = argument.getParameter();
            if (!parameter || parameter->getType() != ptObject || parameter->getSubType() != otJob) continue;
            CPERTVertex* box = findBox(argument.getObject());
            jobs.push_back({&argument, box && std::abs(box->seen) == pass_ ? box : nullptr});
        }
        const bool isOrder = statement.getBaseClass().getID() == idJobOrderCC;
        if (isOrder) {
            if (jobs.size() >= 2 && jobs[0].second && jobs[1].second)
                addLink(&statement, factory_.classOf(statement.getBaseClass()), *jobs[0].second, *jobs[1].second);
            continue;
        }
        std::erase_if(jobs, [](const auto& job) { return !job.second; });
        if (jobs.empty()) continue;
        CPERTVertex& junction = wantBox(statement);
        for (const auto& [argument, box] : jobs)
            addLink(argument, factory_.classOf(statement.getBaseClass()), junction, *box);
    }
}

void CPERTChartView::addLink(IQXObject* object, PERTLinkClass& linkClass, CPERTVertex& first, CPERTVertex& second) {
    constexpr int laneWidth = 10;
    const CPERTVertex *one = &first, *other = &second;
    if (other < one) std::swap(one, other); // only to find the pair
    const int place = parallels_[one][other]++;
    const int lane = place % 2 ? -(place + 1) / 2 * laneWidth : place / 2 * laneWidth;
    links_.push_back(std::make_unique<CPERTLink>(*this, object, linkClass, first, second, lane));
    if (object) linksByObject_[object] = links_.back().get();
    scene_.addItem(links_.back().get());
}

// A job is shown while some job around it is, and shows what is nested in it; a junction while one of its links is.
void CPERTChartView::updateVisibility() {
    std::unordered_map<const CPERTVertex*, bool> reached;
    std::vector<CPERTVertex*> waiting;
    const auto reach = [&](CPERTVertex* box) {
        if (!std::exchange(reached[box], true)) waiting.push_back(box);
    };
    if (!boxes_.empty()) reach(findBox(root_));
    while (!waiting.empty()) {
        const auto* job = dynamic_cast<const CPERTJob*>(waiting.back());
        waiting.pop_back();
        if (!job || !job->nestedShown) continue;
        for (const CPERTLink* link : job->links)
            if (!link->object && &link->first == job) reach(&link->second);
    }
    for (const auto& box : boxes_)
        if (dynamic_cast<const CPERTJob*>(box.get())) box->setVisible(reached[box.get()] && !box->hiddenByUser);
    for (const auto& box : boxes_) {
        if (dynamic_cast<const CPERTJob*>(box.get())) continue;
        box->setVisible(std::any_of(box->links.begin(), box->links.end(), [](const CPERTLink* link) {
            return link->linkClass.shown && link->second.isVisible();
        }));
    }
    for (const auto& link : links_) {
        const auto* outer = dynamic_cast<const CPERTJob*>(&link->first);
        const bool collapsed = !link->object && outer && !outer->nestedShown;
        link->setVisible(link->linkClass.shown && !collapsed && link->first.isVisible() && link->second.isVisible());
    }
    canvas_->viewport()->update(); // the scene's own update is forgotten when a dialog closes over it meanwhile
}

// Placing ------------------------------------------------------------------------------------------------------------

PERTGraph CPERTChartView::makeGraph() const {
    std::unordered_map<const CPERTVertex*, int> numbers;
    PERTGraph graph;
    for (const auto& box : boxes_) {
        numbers[box.get()] = int(graph.size());
        graph.push_back({.place = box->getRect(),
                         .isJob = dynamic_cast<const CPERTJob*>(box.get()) != nullptr,
                         .nested = {},
                         .followers = {},
                         .joined = {}});
    }
    for (const auto& link : links_) {
        PERTNode& first = graph[numbers[&link->first]];
        const int second = numbers[&link->second];
        (!first.isJob ? first.joined : link->object ? first.followers : first.nested).push_back(second);
    }
    return graph;
}

QString CPERTChartView::getTimePattern() const {
    const ProjectTime& time = getSession()->getTime();
    return time.usesCalendar() ? time.getDateTimePattern() : QString();
}

void CPERTChartView::runLayouter() {
    laidOutFor_ = getTimePattern();
    PERTGraph graph = makeGraph();
    layOut(graph, layouter_);
    applyLayout(graph);
    canvas_->horizontalScrollBar()->setValue(0);
    canvas_->verticalScrollBar()->setValue(0);
}

void CPERTChartView::applyLayout(const PERTGraph& graph) {
    QRect all;
    for (std::size_t i = 0; i < graph.size(); ++i) {
        boxes_[i]->setPos(graph[i].place.topLeft());
        boxes_[i]->seen = pass_;
        all |= graph[i].place;
    }
    for (const auto& link : links_) link->route();
    scene_.setSceneRect(0, 0, (all.right() + 1) / 7 * 8, (all.bottom() + 1) / 7 * 8);
    key_->placeInCorner();
}

// Boxes that leave the chart's extent enlarge it by half.
void CPERTChartView::growTo(const QRect& rect) {
    QRectF extent = scene_.sceneRect();
    while (rect.right() > extent.right()) extent.setWidth(std::max(extent.width(), 100.0) * 1.5);
    while (rect.bottom() > extent.bottom()) extent.setHeight(std::max(extent.height(), 100.0) * 1.5);
    if (extent != scene_.sceneRect()) scene_.setSceneRect(extent);
}

void CPERTChartView::moveBox(CPERTVertex& box, const QPoint& place) {
    box.moveTo({std::max(place.x(), 0), std::max(place.y(), 0)});
    growTo(box.getRect());
    // Scrolling repeats the last mouse event, which brings the box back under the mouse and must not scroll again.
    if (scrolling_) return;
    const QScopedValueRollback scrolling(scrolling_, true);
    canvas_->ensureVisible(QRectF(box.getRect()), 0, 0);
}

// Printing -----------------------------------------------------------------------------------------------------------

int CPERTChartView::GetPageCount(QPrinter&) { return boxes_.empty() ? 0 : 1; }

// The whole chart on one page, in the colours of paper.
void CPERTChartView::OnPrint(QPainter& painter, QPrinter& printer, int) {
    const PERTLook onScreen = look_;
    const QBrush background = scene_.backgroundBrush();
    look_.palette = QPalette(Qt::lightGray, Qt::white);
    // The chart is scaled as a whole; points would be scaled to the printer once more.
    for (QFont* each : {&look_.font, &look_.captionFont}) each->setPixelSize(QFontInfo(*each).pixelSize());
    scene_.setBackgroundBrush(Qt::white);
    const QRectF page(QPointF(), printer.pageRect(QPrinter::DevicePixel).size());
    QRectF chart;
    for (const auto& box : boxes_)
        if (box->isVisible()) chart |= QRectF(box->getRect());
    scene_.render(&painter, page, chart.adjusted(-10, -10, 10, 10));
    look_ = onScreen;
    scene_.setBackgroundBrush(background);
}
