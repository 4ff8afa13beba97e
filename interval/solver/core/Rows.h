#pragma once
#include <cstddef>
#include <span>
#include <vector>

// Many short lists that seldom grow, by number, one behind the other in one piece of memory: who walks lists that are
// close meets them in the cache, where a vector for each would cost two misses.
namespace interval {

template <class T>
class Rows {
public:
    void addRow() { begin.push_back(begin.back()); }
    void add(int row, const T& item) { added.push_back({row, item}); } // at the end of its row, from `settle` on

    void settle() {
        if (added.empty()) return;
        std::vector<int> places(begin.size());
        for (std::size_t row = 0; row + 1 < begin.size(); ++row) places[row + 1] = begin[row + 1] - begin[row];
        for (const auto& [row, item] : added) ++places[row + 1];
        for (std::size_t row = 1; row < places.size(); ++row) places[row] += places[row - 1];
        std::vector<T> all(items.size() + added.size());
        std::vector<int> next = places;
        for (std::size_t row = 0; row + 1 < begin.size(); ++row)
            for (int i = begin[row]; i < begin[row + 1]; ++i) all[next[row]++] = items[i];
        for (const auto& [row, item] : added) all[next[row]++] = item;
        begin = std::move(places);
        items = std::move(all);
        added.clear();
    }

    std::span<const T> operator[](int row) const { return {items.data() + begin[row], items.data() + begin[row + 1]}; }

private:
    std::vector<int> begin{0}; // by row, and the end of the last
    std::vector<T> items;
    std::vector<std::pair<int, T>> added;
};

} // namespace interval
