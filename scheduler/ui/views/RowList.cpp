/*
 * Keeps the flat list of rows that tables and charts show, where nested rows directly follow their
 * open top row. Changes come in two steps: follow() patches records through the index byObject_
 * and sets flags, and refresh() later rebuilds the list once from what is left. Records are held
 * by unique_ptr, so their addresses survive moves within the list, and index and selection rely on
 * that. Whatever adds or drops records must keep the index in step, as it holds bare pointers.
 */
#include "scheduler/ui/views/RowList.h"

#include "scheduler/model/model.h"
#include "scheduler/ui/common/usages.h"

#include <algorithm>
#include <map>

namespace {

// A usage, what is used, or who uses it.
bool changesNestedRows(const ModelHint& hint) {
    // For the types listed, any news counts, including plain changes, since these can alter who
    // uses what. For all others only being attached does.
    switch (hint.type) {
    case otResourceUsage:
    case otQuantityUsage:
    case otDiscreteUsage:
    case otResourcePool:
    case otSolution:
        return true;
    default:
        return hint.news == News::Attached;
    }
}

} // namespace

bool isTopRow(TQXObjectType type, PaneKind kind) {
    return kind == JobsRow ? type == otJob : type == otResource || type == otQuantity || type == otDiscrete;
}

void RowList::fill(PaneKind kind, IQXProject* project, IQXSolution* solution) {
    // Must come first, as it also resets project_ and solution_. Without a project the list then
    // stays empty.
    clear();
    kind_ = kind;
    project_ = project;
    solution_ = solution;
    if (!project) return;
    if (kind == JobsRow) {
        add(project->getMainJob(), ikProject);
        for (IQXJob& job : project->getJobs()) add(job, -1);
    } else {
        for (IQXResource& resource : project->getResources()) add(resource, -1);
        for (IQXQuantity& quantity : project->getQuantities()) add(quantity, -1);
        for (IQXDiscrete& discrete : project->getDiscretes()) add(discrete, -1);
    }
}

void RowList::clear() {
    rows_.clear();
    // The index points into the rows, so the two are emptied together.
    byObject_.clear();
    project_ = nullptr;
    solution_ = nullptr;
    selected_ = -1;
    top_ = 0;
    stale_ = nestedStale_ = false;
}

void RowList::add(IQXObject& object, int kind) {
    rows_.push_back(std::make_unique<QXUIViewsObject>(QXUIViewsObject{.object = &object, .kind = kind}));
    remember(*rows_.back());
}

void RowList::remember(QXUIViewsObject& record) {
    // A record is entered under both its object and its context, so the end of either finds it.
    // One key can have many records: a pool usage has a row for each chosen resource.
    if (record.object) byObject_.emplace(record.object, &record);
    if (record.context) byObject_.emplace(record.context, &record);
}

int RowList::countTopRows() const {
    return int(std::count_if(rows_.begin(), rows_.end(), [](const Record& record) { return record->level == 0; }));
}

const QXUIViewsObject* RowList::getAt(int row) const {
    return row >= 0 && row < getCount() ? rows_[row].get() : nullptr;
}

IQXObject* RowList::getObject(int row) const {
    const QXUIViewsObject* record = getAt(row);
    return record ? record->object : nullptr;
}

QXUIViewsObject::State RowList::getState(int row) const {
    const QXUIViewsObject* record = getAt(row);
    // Nested rows never open, which keeps the list at two levels. Rows out of range or with a
    // destroyed object count as having none.
    if (!record || !record->object || record->level > 0) return QXUIViewsObject::NoRows;
    if (record->open) return QXUIViewsObject::Open;
    return hasNested(*record->object) ? QXUIViewsObject::Closed : QXUIViewsObject::NoRows;
}

// Clamps to the list, where -1 means no selection: of 5 rows, 9 selects row 4 and -7 gives -1. In
// an empty list the result is -1 too.
void RowList::select(int row) { selected_ = row < getCount() ? std::max(row, -1) : getCount() - 1; }

void RowList::open(int row) {
    if (getState(row) != QXUIViewsObject::Closed) return;
    Records nested = makeNested(*rows_[row]->object);
    // Can be done before the insertion, because moving a unique_ptr doesn't move its record.
    for (const Record& record : nested) remember(*record);
    rows_[row]->open = true;
    // Keeps the selection on its object: with 3 rows inserted below row 2, a selected row 5
    // becomes 8.
    if (selected_ > row) selected_ += int(nested.size());
    rows_.insert(rows_.begin() + row + 1, std::make_move_iterator(nested.begin()),
                 std::make_move_iterator(nested.end()));
}

void RowList::close(int row) {
    if (getState(row) != QXUIViewsObject::Open) return;
    int end = row + 1;
    while (end < getCount() && rows_[end]->level > 0) ++end;
    rows_[row]->open = false;
    // A selection below the closed rows moves up by their number: closing row 2 with end at 6
    // removes 3 rows, so 7 becomes 4. A selection among them goes to the row being closed.
    if (selected_ >= end)
        selected_ -= end - row - 1;
    else if (selected_ > row)
        selected_ = row;
    for (int nested = row + 1; nested < end; ++nested)
        for (const IQXObject* key : {rows_[nested]->object, rows_[nested]->context}) {
            // Only the entry of this very record may go, since others can share the key, such as
            // one resource chosen for several jobs. A null context finds nothing, because
            // remember() doesn't enter it.
            const auto [first, last] = byObject_.equal_range(key);
            const auto found =
                std::find_if(first, last, [&](auto& entry) { return entry.second == rows_[nested].get(); });
            if (found != last) byObject_.erase(found);
        }
    rows_.erase(rows_.begin() + row + 1, rows_.begin() + end);
}

RowList::Records RowList::makeNested(IQXObject& object) const {
    Records rows;
    const auto add = [&](IQXObject& usage, IQXObject* context = nullptr, int kind = -1) {
        rows.push_back(std::make_unique<QXUIViewsObject>(
            QXUIViewsObject{.object = &usage, .context = context, .level = 1, .kind = kind}));
    };

    if (auto* job = dynamic_cast<IQXJob*>(&object)) {
        if (auto* usages = getJobUsages(*job, solution_))
            for (IQXResourceUsage& usage : *usages) {
                // In a schedule a pool usage becomes one row for each resource chosen, so 3 chosen
                // resources give 3 rows with the same usage and different contexts. If none is
                // chosen, the usage still gets one row.
                if (solution_ && usage.getType() == rutPool && usage.getResources().getCount() > 0)
                    for (IQXResource& resource : usage.getResources()) add(usage, &resource);
                else
                    add(usage);
            }
        for (IQXDiscreteUsage& usage : job->getDiscretes()) add(usage);
    } else if (auto* resource = dynamic_cast<IQXResource*>(&object)) {
        if (auto* usages = getResourceUsages(*resource, solution_))
            for (IQXResourceUsage& usage : *usages)
                if (usage.getJob()) add(usage, solution_ && usage.getType() == rutPool ? resource : nullptr);
    } else if (auto* quantity = dynamic_cast<IQXQuantity*>(&object)) {
        forEachQuantityUsage(*quantity, *project_,
                             [&](IQXQuantityUsage& usage, int image) { add(usage, nullptr, image); });
        // Leaves here, so that the consumer part below adds nothing to a quantity.
        return rows;
    } else if (auto* discrete = dynamic_cast<IQXDiscrete*>(&object)) {
        for (IQXDiscreteUsage& usage : discrete->getDiscreteUsages())
            if (usage.getJob() && usage.getDiscrete()) add(usage);
    }
    // Not an else branch: jobs or resources that are also consumers get their quantity usages
    // after the other rows.
    if (auto* consumer = dynamic_cast<IQXStruct*>(&object))
        for (IQXQuantityUsage& usage : consumer->getQuantities()) add(usage);
    return rows;
}

// Asked for every row at each repaint, so without making the rows.
bool RowList::hasNested(IQXObject& object) const {
    // Stops at the first usage that counts. If a branch finds none, the test for consumed
    // quantities at the end still decides, except for a quantity.
    if (auto* job = dynamic_cast<IQXJob*>(&object)) {
        const auto* usages = getJobUsages(*job, solution_);
        if ((usages && usages->getCount() > 0) || job->getDiscretes().getCount() > 0) return true;
    } else if (auto* resource = dynamic_cast<IQXResource*>(&object)) {
        if (auto* usages = getResourceUsages(*resource, solution_))
            for (const IQXResourceUsage& usage : *usages)
                if (usage.getJob()) return true;
    } else if (auto* quantity = dynamic_cast<IQXQuantity*>(&object)) {
        for (const IQXQuantityUsage& usage : project_->getQuantityUsages())
            if (usage.getQuantity() == quantity && usage.getStruct()) return true;
        return false;
    } else if (auto* discrete = dynamic_cast<IQXDiscrete*>(&object)) {
        for (const IQXDiscreteUsage& usage : discrete->getDiscreteUsages())
            if (usage.getJob()) return true;
    }
    const auto* consumer = dynamic_cast<const IQXStruct*>(&object);
    return consumer && consumer->getQuantities().getCount() > 0;
}

void RowList::exchange(const IQXObject* old, IQXObject* now) {
    const auto [first, last] = byObject_.equal_range(old);
    if (first == last) return;
    // Collected first, since erasing ends the iterators of the range and emplace may rehash the
    // table.
    std::vector<QXUIViewsObject*> records;
    for (auto entry = first; entry != last; ++entry) records.push_back(entry->second);
    byObject_.erase(first, last);
    for (QXUIViewsObject* record : records) {
        // With now null the record stays in the list as a dead row, so indices hold until
        // refresh() takes it out.
        if (record->object == old) record->object = now;
        if (record->context == old) record->context = now;
        if (now) byObject_.emplace(now, record);
    }
    stale_ = true;
}

void RowList::follow(const ModelHint& hint) {
    if (!project_) return;
    if (hint.isGone()) {
        // hint.other takes the place of the object that is gone; if it is null, the rows go dead.
        exchange(hint.object, hint.other);
    } else if (hint.news == News::Created && isTopRow(hint.type, kind_) && !solution_ &&
               !byObject_.count(hint.object)) {
        add(*hint.object, -1);
        stale_ = true;
    }
    // Only noted here, so that thousands of hints cost one new listing.
    if (changesNestedRows(hint)) stale_ = nestedStale_ = true;
}

// A top row with those below it, without what is gone.
void RowList::takeOver(std::span<Record> rows) {
    QXUIViewsObject& top = *rows_.emplace_back(std::move(rows.front()));
    // Counted with the top row included. If nothing has been added by the end, the row is marked
    // as closed, as an open one without rows below couldn't be told from it.
    const std::size_t count = rows_.size();
    if (top.open && nestedStale_)
        listAnew(*top.object, rows.subspan(1));
    else
        for (Record& row : rows.subspan(1))
            if (row->object) rows_.push_back(std::move(row));
    if (rows_.size() == count) top.open = false;
}

// What was below the object before keeps its record.
void RowList::listAnew(IQXObject& object, std::span<Record> before) {
    std::map<std::pair<IQXObject*, IQXObject*>, Record*> known;
    for (Record& row : before) known.insert({{row->object, row->context}, &row});
    for (Record& row : makeNested(object)) {
        // Extracting makes sure that an old record is moved out only once; a second row with the
        // same pair gets the new record. Dead rows have a null object and so match nothing.
        const auto same = known.extract({row->object, row->context});
        rows_.push_back(std::move(same ? *same.mapped() : row));
    }
}

void RowList::refresh() {
    if (!stale_) return;
    stale_ = false;

    // Rows that go live until the end, so that no new one has the address of one that is gone.
    Records old = std::exchange(rows_, {});
    // Bare addresses in the old order, needed because the pointers in old become null as they are
    // moved out.
    std::vector<QXUIViewsObject*> order;
    for (const Record& record : old) order.push_back(record.get());

    for (std::size_t first = 0, next = 0; first < old.size(); first = next) {
        next = first + 1;
        while (next < old.size() && old[next]->level > 0) ++next;
        // A dead top row takes its nested rows with it, even if their objects still live.
        if (old[first]->object) takeOver({&old[first], next - first});
    }
    nestedStale_ = false;

    // Built anew, as it still has entries for records that are about to die with old.
    byObject_.clear();
    std::unordered_map<const QXUIViewsObject*, int> places;
    for (int row = 0; row < getCount(); ++row) {
        remember(*rows_[row]);
        places[rows_[row].get()] = row;
    }
    // Finds the new place of the first survivor from an old row on. If rows 4 and 5 are gone and
    // row 6 now stands at 4, a selection on 4 stays 4. With no survivor further down it is the
    // last row, and -1 remains -1.
    const auto follow = [&](int row) {
        for (int i = row; i >= 0 && i < int(order.size()); ++i)
            if (const auto found = places.find(order[i]); found != places.end()) return found->second;
        return row < 0 ? -1 : getCount() - 1;
    };
    selected_ = follow(selected_);
    // Unlike the selection, the top row can't be -1, even in an empty list.
    top_ = std::max(follow(top_), 0);
}
