#pragma once

#include <iterator>
#include <list>
#include <set>
#include <utility>

template <class K, class V>
struct TPair {
    K key; // stays as it is while the pair is in a map
    V value{};
};

// Pairs of key and value in an order of their own: operator[] puts a missing key where it belongs among the others,
// append puts a pair at the end, equal keys included. An index beside the pairs finds the first pair of a key in
// logarithmic time, whatever the order. References to pairs stay valid until the pair is removed.
template <class K, class V>
class TSDMap {
public:
    using Pair = TPair<K, V>;

    TSDMap() = default;
    TSDMap(const TSDMap& other) {
        for (const Pair& pair : other.pairs_) append(pair.key, pair.value);
    }
    TSDMap(TSDMap&& other) noexcept : TSDMap() { swap(other); }
    TSDMap& operator=(TSDMap other) noexcept {
        swap(other);
        return *this;
    }

    int getCount() const { return int(pairs_.size()); }
    auto begin() { return pairs_.begin(); }
    auto end() { return pairs_.end(); }
    auto begin() const { return pairs_.begin(); }
    auto end() const { return pairs_.end(); }

    // The value of the first pair with the key, or null.
    const V* find(const K& key) const {
        const auto place = index_.lower_bound(key);
        return place != index_.end() && !(key < (*place)->key) ? &(*place)->value : nullptr;
    }
    V* find(const K& key) { return const_cast<V*>(std::as_const(*this).find(key)); }

    V& operator[](const K& key) {
        if (V* value = find(key)) return *value;
        const auto next = index_.upper_bound(key);
        const auto pair = pairs_.insert(next == index_.end() ? pairs_.end() : *next, Pair{key});
        index_.insert(next, pair);
        return pair->value;
    }

    V& append(const K& key, V value = {}) {
        pairs_.push_back(Pair{key, std::move(value)});
        index_.insert(std::prev(pairs_.end()));
        return pairs_.back().value;
    }

    // Removes the first pair with the key; false when there is none.
    bool remove(const K& key) {
        const auto place = index_.lower_bound(key);
        if (place == index_.end() || key < (*place)->key) return false;
        pairs_.erase(*place);
        index_.erase(place);
        return true;
    }

    void clear() {
        index_.clear();
        pairs_.clear();
    }

private:
    using Place = typename std::list<Pair>::iterator;
    struct ByKey {
        using is_transparent = void;
        bool operator()(const Place& a, const Place& b) const { return a->key < b->key; }
        bool operator()(const Place& a, const K& b) const { return a->key < b; }
        bool operator()(const K& a, const Place& b) const { return a < b->key; }
    };

    std::list<Pair> pairs_;
    std::multiset<Place, ByKey> index_; // equal keys in the order in which they came

    void swap(TSDMap& other) noexcept {
        pairs_.swap(other.pairs_);
        index_.swap(other.index_);
    }
};
