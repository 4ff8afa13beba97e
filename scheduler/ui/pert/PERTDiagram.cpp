/*
 * Keeps the boxes and links of the scene in step with the model, decides which of them are visible
 * and gives the boxes their places. A comparison collects the jobs, then the statements that join
 * them, and drops the boxes that it did not meet. It leaves new boxes marked, so layOut() or
 * placeNew() has to follow before the next comparison, which would take them for old ones. boxes_
 * and links_ own the items; the maps hold bare pointers into them. Graph nodes are numbered like
 * boxes_, which lets places be written back by index.
 */
#include "scheduler/ui/pert/PERTDiagram.h"

#include "scheduler/model/TQXUid.h"

#include <QGraphicsView>

#include <algorithm>
#include <utility>

PERTDiagram::PERTDiagram(CPERTChartView& chart) : chart_(chart) {
    // Links cross the whole chart: an index over places would hold each of them thousands of times.
    setItemIndexMethod(NoIndex);
}

PERTDiagram::~PERTDiagram() { removeAll(); }

CPERTVertex* PERTDiagram::findBox(const IQXObject* object) const {
    const auto found = byObject_.find(object);
    return found == byObject_.end() ? nullptr : found->second;
}

CPERTVertex* PERTDiagram::findNeighbour(const CPERTVertex* box, Direction direction) const {
    if (!box) {
        const auto first =
            std::find_if(boxes_.begin(), boxes_.end(), [](const auto& each) { return each->isVisible(); });
        return first == boxes_.end() ? nullptr : first->get();
    }
    const QRect from = box->getRect();
    CPERTVertex* best = nullptr;
    std::pair<int, int> least;
    for (const auto& other : boxes_) {
        if (other.get() == box || !other->isVisible()) continue;
        const QRect to = other->getRect();
        const int left = to.left() - from.left(), right = to.right() - from.right();
        const int top = to.top() - from.top(), bottom = to.bottom() - from.bottom();
        const bool sideways = direction == Left || direction == Right;
        // The smaller shift of the two edges counts, so a box that only reaches further on both
        // sides lies in neither direction. From a box between 100 and 240, one between 80 and 260
        // gives 20 and -20 to the left, hence -20, and is passed over.
        const int distance = direction == Left    ? std::min(-left, -right)
                             : direction == Right ? std::min(left, right)
                             : direction == Up    ? std::min(-top, -bottom)
                                                  : std::min(top, bottom);
        if (distance <= 0) continue;
        const int aside =
            sideways ? std::min(std::abs(top), std::abs(bottom)) : std::min(std::abs(left), std::abs(right));
        // Pairs compare by distance first and by the offset across only when distances are equal.
        // With equal ranks the earlier box stays.
        if (const std::pair rank(distance, aside); !best || rank < least) {
            best = other.get();
            least = rank;
        }
    }
    return best;
}

// The model ----------------------------------------------------------------------------------------------------------

void PERTDiagram::remove(const IQXObject* object) {
    if (CPERTVertex* box = findBox(object)) {
        // The box must outlive its object for now, because links still refer to it. Without an
        // entry in byObject_ the next comparison can't find it, so it stays unmarked and is erased
        // there.
        box->setObject(nullptr);
        byObject_.erase(object);
    }
}

void PERTDiagram::exchange(const IQXObject* old, IQXObject* now) {
    if (const auto found = byObject_.find(old); found != byObject_.end()) {
        CPERTVertex* box = found->second;
        byObject_.erase(found);
        byObject_[now] = box;
        box->setObject(now);
    }
    // Extracting the node changes the key without making a new entry. The link's own pointer has
    // to change as well, since compare() recognises a kept link by it.
    if (auto link = linksByObject_.extract(old)) {
        link.mapped()->object = now;
        link.key() = now;
        linksByObject_.insert(std::move(link));
    }
}

// Links go first: they refer to both of their boxes, and the boxes' own lists must be emptied
// while the boxes still exist.
void PERTDiagram::removeAll() {
    removeLinks();
    boxes_.clear();
    byObject_.clear();
}

// Boxes that this pass makes are marked by its negative number until they have a place.
CPERTVertex& PERTDiagram::wantBox(IQXObject& object) {
    if (CPERTVertex* known = findBox(&object)) {
        // A box may be wanted several times in one pass. In pass 7 an old box goes from 6 to 7,
        // but one made in this pass stays at -7 and so still counts as new.
        if (known->seen != -pass_) known->seen = pass_;
        return *known;
    }
    std::unique_ptr<CPERTVertex> made;
    if (auto* job = dynamic_cast<IQXJob*>(&object))
        made = std::make_unique<CPERTJob>(chart_, *job);
    else
        made = std::make_unique<CPERTJunction>(chart_, dynamic_cast<IQXStatement&>(object));
    made->seen = -pass_;
    addItem(made.get());
    byObject_[&object] = made.get();
    boxes_.push_back(std::move(made));
    return *boxes_.back();
}

CPERTLink* PERTDiagram::compare(IQXProject& project, IQXJob& root, const CPERTLink* kept) {
    ++pass_;
    // The identity of the kept link is copied before removeLinks() destroys it. The box addresses
    // are only compared, never followed, as those boxes may be erased below. No new box can have
    // got such an address, because the old ones live until the new ones are made.
    const IQXObject* object = kept ? kept->object : nullptr;
    const CPERTVertex *first = kept ? &kept->first : nullptr, *second = kept ? &kept->second : nullptr;
    removeLinks();
    parallels_.clear();

    collectJobs(root);
    collectStatements(project);
    std::erase_if(boxes_, [&](const auto& box) { return std::abs(box->seen) != pass_; });
    // Built again from the boxes that are left, so that no entry points to an erased one.
    byObject_.clear();
    for (const auto& box : boxes_) byObject_[box->getObject()] = box.get();
    for (const auto& box : boxes_)
        if (box->seen == pass_) box->refresh(); // new ones know their texts
    updateVisibility();
    for (const auto& link : links_)
        if (link->object == object && &link->first == first && &link->second == second) return link.get();
    return nullptr;
}

// All at once: one by one, each would look for itself among thousands at the main job.
void PERTDiagram::removeLinks() {
    for (const auto& box : boxes_) box->links.clear();
    linksByObject_.clear();
    links_.clear();
}

void PERTDiagram::collectJobs(IQXJob& root) {
    std::vector<IQXJob*> jobs{&root};
    wantBox(root);
    // The list grows during the walk, hence the index: an iterator would not survive push_back.
    // Jobs are met level by level.
    for (std::size_t i = 0; i < jobs.size(); ++i)
        for (IQXJob& nested : jobs[i]->getJobs()) {
            // Asked before wantBox() marks the job. A job nested in several others gets a link
            // from each, but its own nested jobs are walked only once, which also ends the walk
            // when nesting runs in a circle.
            const CPERTVertex* known = findBox(&nested);
            if (!known || std::abs(known->seen) != pass_) jobs.push_back(&nested);
            addLink(nullptr, classes_.attachedJobs(), *findBox(jobs[i]), wantBox(nested));
        }
}

void PERTDiagram::collectStatements(IQXProject& project) {
    classes_.dropMissing(project);
    for (const IQXStatementClass& statementClass : project.getConstraintClasses())
        if (statementClass.getType() == stFixed) classes_.classOf(statementClass);
    for (IQXStatement& statement : project.getStatements()) {
        std::vector<std::pair<IQXArg*, CPERTVertex*>> jobs;
        for (IQXArg& argument : statement.getArgs()) {
            const IQXParameter* parameter = argument.getParameter();
            if (!parameter || parameter->getType() != ptObject || parameter->getSubType() != otJob) continue;
            CPERTVertex* box = findBox(argument.getObject());
            // A box from an earlier pass may still be found although its job no longer lies below
            // the root; it is about to be erased and must not get links. The null keeps the
            // argument's position.
            jobs.push_back({&argument, box && std::abs(box->seen) == pass_ ? box : nullptr});
        }
        const bool isOrder = statement.getBaseClass().getID() == idJobOrderCC;
        // The first two job arguments are the link's ends, so gaps must still be there: with the
        // first job outside the chart, dropping it early would link the second to the third.
        if (isOrder) {
            if (jobs.size() >= 2 && jobs[0].second && jobs[1].second)
                addLink(&statement, classes_.classOf(statement.getBaseClass()), *jobs[0].second, *jobs[1].second);
            continue;
        }
        std::erase_if(jobs, [](const auto& job) { return !job.second; });
        // One job within the chart is enough for a junction; without any, none is made.
        if (jobs.empty()) continue;
        CPERTVertex& junction = wantBox(statement);
        for (const auto& [argument, box] : jobs)
            addLink(argument, classes_.classOf(statement.getBaseClass()), junction, *box);
    }
}

void PERTDiagram::addLink(IQXObject* object, PERTLinkClass& linkClass, CPERTVertex& first, CPERTVertex& second) {
    constexpr int laneWidth = 10;
    const CPERTVertex *one = &first, *other = &second;
    if (other < one) std::swap(one, other); // only to find the pair
    // Links between the same two boxes count together whichever way they run. Places 0, 1, 2, 3, 4
    // become lanes 0, -10, 10, -20, 20, spreading them to both sides of the middle.
    const int place = parallels_[one][other]++;
    const int lane = place % 2 ? -(place + 1) / 2 * laneWidth : place / 2 * laneWidth;
    links_.push_back(std::make_unique<CPERTLink>(chart_, object, linkClass, first, second, lane));
    if (object) linksByObject_[object] = links_.back().get();
    addItem(links_.back().get());
}

// A job is shown while some job around it is, and shows what is nested in it; a junction while one of its links is.
void PERTDiagram::updateVisibility() {
    // The steps depend on one another: jobs first, then junctions, which look at their jobs, then
    // links, which look at both ends. The walk starts at the first box, so that has to be the
    // root. It ignores hiddenByUser: hiding a job's box does not hide what is nested in it.
    std::unordered_map<const CPERTVertex*, bool> reached;
    std::vector<CPERTVertex*> waiting;
    const auto reach = [&](CPERTVertex* box) {
        // exchange() answers the former value, false for a box not met before, so each is queued
        // once and circles end.
        if (!std::exchange(reached[box], true)) waiting.push_back(box);
    };
    if (!boxes_.empty()) reach(boxes_.front().get());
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
        // A job nested in two others stays visible while one of them is open; only the link from
        // the closed one has to go.
        const bool collapsed = !link->object && outer && !outer->nestedShown;
        link->setVisible(link->linkClass.shown && !collapsed && link->first.isVisible() && link->second.isVisible());
    }
    // The scene's own update is forgotten when a dialog closes over it meanwhile.
    for (const QGraphicsView* view : views()) view->viewport()->update();
}

// Placing ------------------------------------------------------------------------------------------------------------

PERTGraph PERTDiagram::makeGraph() const {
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
        // For links of a junction the first end is the junction, so the jobs land in its joined
        // list. Between jobs, a link without an object means nesting and one with an object means
        // order.
        const int second = numbers[&link->second];
        (!first.isJob ? first.joined : link->object ? first.followers : first.nested).push_back(second);
    }
    return graph;
}

void PERTDiagram::layOut(int layouter) {
    PERTGraph graph = makeGraph();
    ::layOut(graph, layouter);
    QRect all;
    for (std::size_t i = 0; i < graph.size(); ++i) {
        // Hidden boxes are placed too and have room when they are shown again. Links are routed
        // only after all boxes stand.
        boxes_[i]->setPos(graph[i].place.topLeft());
        boxes_[i]->seen = pass_;
        all |= graph[i].place;
    }
    for (const auto& link : links_) link->route();
    // Leaves about a seventh more room to the right and below: an edge at 705 gives 705 / 7 * 8 =
    // 800, as the division drops the remainder.
    setSceneRect(0, 0, (all.right() + 1) / 7 * 8, (all.bottom() + 1) / 7 * 8);
}

void PERTDiagram::placeNew(std::optional<QPoint> place) {
    std::vector<int> added;
    for (std::size_t i = 0; i < boxes_.size(); ++i)
        if (boxes_[i]->seen == -pass_) added.push_back(int(i));
    PERTGraph graph;
    // The graph is needed only when places have to be found; with a given place it stays empty and
    // is not read, and all new boxes go to that one spot.
    if (!added.empty() && !place) placeAdded(graph = makeGraph(), added);
    for (const int i : added) boxes_[i]->moveTo(place ? *place : graph[i].place.topLeft());
    for (const auto& box : boxes_) {
        box->seen = pass_;
        growTo(box->getRect());
    }
}

// Boxes that leave the chart's extent enlarge it by half.
void PERTDiagram::growTo(const QRect& rect) {
    // A width of 800 grows to 1200 for a box that ends at 1000. The lower bound of 100 lets an
    // empty extent grow at all; zero times 1.5 would keep the loop running forever.
    QRectF extent = sceneRect();
    while (rect.right() > extent.right()) extent.setWidth(std::max(extent.width(), 100.0) * 1.5);
    while (rect.bottom() > extent.bottom()) extent.setHeight(std::max(extent.height(), 100.0) * 1.5);
    if (extent != sceneRect()) setSceneRect(extent);
}
