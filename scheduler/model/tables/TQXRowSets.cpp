/*
 * Stores the cells of table rows in shared memory blocks and hands rows out by key. TQXRows copies
 * each text into its blocks, and a TQXRow is only a view of them. TQXRowIndex copies those views,
 * not the texts, so neither it nor the rows taken from it may be used after the row sets are
 * cleared or gone.
 */
#include "scheduler/model/tables/TQXRowSets.h"

#include <algorithm>
#include <set>

dstring TQXRow::getString(int column) const {
    const std::string_view text = getText(column);
    return {text.data(), int(text.size())};
}

// A text replaced through setText keeps its memory until clear(), since the blocks free nothing
// singly.
std::string_view TQXRows::keep(std::string_view text) {
    char* kept = static_cast<char*>(blocks.allocate(text.size(), 1));
    text.copy(kept, text.size());
    return {kept, text.size()};
}

template <class Texts>
void TQXRows::appendTexts(const Texts& cells) {
    std::string_view* kept = std::pmr::polymorphic_allocator<std::string_view>(&blocks).allocate(cells.size());
    std::transform(cells.begin(), cells.end(), kept, [this](std::string_view text) { return keep(text); });
    rows.emplace_back(std::span(kept, cells.size()));
}
template void TQXRows::appendTexts(const std::span<const std::string_view>&);
template void TQXRows::appendTexts(const std::vector<std::string>&);

void TQXRows::clear() {
    // The rows go first because they point into the blocks.
    rows.clear();
    blocks.release();
}

bool TQXRowSets::hasMainJob() const {
    const TQXRows& jobs = (*this)[tJobs];
    // With no main job named there is nothing to miss, so only a named job that is absent from the
    // table gives false.
    return common.mainJob.isEmpty() || std::any_of(jobs.begin(), jobs.end(), [this](const TQXRow& job) {
               return job.getUid(tJobs.id) == common.mainJob;
           });
}

std::size_t TQXRowIndex::Hash::operator()(const Key& key) const noexcept {
    // Hashes the raw bytes, so identifiers that compare equal must also be equal byte for byte.
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(&key), sizeof key});
}

TQXRowIndex::TQXRowIndex(const TQXRowSets& sets, const TQXTable& table, std::initializer_list<int> keyColumns) {
    const std::span<const TQXColumn> columns = table.getColumns();
    for (const TQXRow& row : sets[table]) {
        Key key;
        auto cell = key.begin();
        // Cells fill the key in the order of keyColumns, and a lookup must build its key in that
        // same order.
        for (const int column : keyColumns)
            *cell++ = columns[column].kind == ckInteger ? keyOf(row.getInt(column, 0)) : row.getUid(column);
        rows[key].push_back(row);
    }
}

TQXRowIndex::Rows TQXRowIndex::takeAll(const Key& key) {
    const auto found = rows.find(key);
    if (found == rows.end()) return {};
    Rows taken = std::move(found->second);
    rows.erase(found);
    return taken;
}

// What is left stays for the next owner with the same identifier.
template <class Column>
TQXRowIndex::Rows TQXRowIndex::takeFirsts(const Key& key, Column column) {
    const auto found = rows.find(key);
    if (found == rows.end()) return {};
    Rows taken, left;
    std::set<decltype(column(found->second.front()))> seen;
    // Order numbers 0, 1, 1, 0 give the first 0 and 1 to this call and leave 1, 0 for the next.
    for (const TQXRow& row : found->second) (seen.insert(column(row)).second ? taken : left).push_back(row);
    if (left.empty())
        rows.erase(found);
    else
        found->second = std::move(left);
    return taken;
}

TQXRowIndex::Rows TQXRowIndex::takeOrdered(const Key& key, int orderColumn) {
    const auto order = [orderColumn](const TQXRow& row) { return row.getInt(orderColumn, 0); };
    Rows taken = takeFirsts(key, order);
    std::stable_sort(taken.begin(), taken.end(), [&](const TQXRow& a, const TQXRow& b) { return order(a) < order(b); });
    return taken;
}

TQXRowIndex::Rows TQXRowIndex::takeDistinct(const Key& key, int column) {
    return takeFirsts(key, [column](const TQXRow& row) { return row.getText(column); });
}

TQXRow TQXRowIndex::takeOne(const Key& key) {
    const auto found = rows.find(key);
    if (found == rows.end()) return {};
    // There is a first row because an entry is erased as soon as its last row is taken.
    const TQXRow first = found->second.front();
    if (found->second.size() == 1)
        rows.erase(found);
    else
        found->second.erase(found->second.begin());
    return first;
}
