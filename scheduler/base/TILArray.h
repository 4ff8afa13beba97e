#pragma once

#include <algorithm>
#include <utility>
#include <vector>

// How a list copies an element it owns.
template <class T>
struct Clone {
    T* operator()(const T& item) const { return new T(item); }
};

// Pointers in the order in which they were added, with a current position that the holder's searches, removals and
// insertions share. Reading by index, walking with `for` and indexOf leave the position alone, so several readers
// never disturb each other.
template <class Pointer>
class TDLArray;

template <class T>
class TDLArray<T*> {
public:
    int getCount() const { return int(items_.size()); }
    T* getAt(int i) const { return i >= 0 && i < getCount() ? items_[i] : nullptr; }
    auto begin() const { return items_.begin(); }
    auto end() const { return items_.end(); }

    int getPosition() const { return position_; }
    void setPosition(int i) { position_ = i; }
    T* getCurrent() const { return getAt(position_); }

    bool isOwning() const { return owns_; }
    void setOwning(bool owns) { owns_ = owns; }

    void append(T* item) { items_.push_back(item); }
    void insert(int i, T* item) { items_.insert(items_.begin() + i, item); }

    // Puts the item behind the current one and makes it the current one.
    void insertNext(T* item) {
        position_ = std::clamp(position_ + 1, 0, getCount());
        insert(position_, item);
    }

    // Takes an item out and returns it; whoever removes an owned item deletes it. Null when there is none.
    T* removeAt(int i) {
        T* item = getAt(i);
        if (item) items_.erase(items_.begin() + i);
        return item;
    }
    T* removeCurrent() { return removeAt(position_); }

    // The first item for which the predicate holds, now the current one; null, and the position behind the last
    // item, when there is none.
    template <class Predicate>
    T* search(Predicate matches) {
        position_ = indexOf(matches);
        if (position_ < 0) position_ = getCount();
        return getCurrent();
    }

    // The same without moving the position: the index, or -1.
    template <class Predicate>
    int indexOf(Predicate matches) const {
        for (int i = 0; i < getCount(); ++i)
            if (matches(*items_[i])) return i;
        return -1;
    }

    // Empties the list; deletes the items when asked, whoever owns them.
    void clear(bool deleteItems) {
        const std::vector<T*> items = std::exchange(items_, {});
        position_ = 0;
        if (deleteItems)
            for (T* item : items) delete item;
    }
    void clear() { clear(owns_); }

protected:
    TDLArray() = default;
    ~TDLArray() = default;

    std::vector<T*> items_;
    int position_ = 0;
    bool owns_ = true;
};

// Adds ownership: an owning list deletes its items and copies them with the policy; another shares the pointers.
template <class T, class Copy>
class TIHLArray : public TDLArray<T*> {
public:
    TIHLArray() = default;
    TIHLArray(const TIHLArray& other) {
        this->owns_ = other.owns_;
        this->items_.reserve(other.items_.size());
        for (T* item : other.items_) this->items_.push_back(this->owns_ ? Copy()(*item) : item);
    }
    TIHLArray(TIHLArray&& other) noexcept { swap(other); }
    TIHLArray& operator=(TIHLArray other) noexcept {
        swap(other);
        return *this;
    }
    ~TIHLArray() { this->clear(); }

private:
    void swap(TIHLArray& other) noexcept {
        std::swap(this->items_, other.items_);
        std::swap(this->position_, other.position_);
        std::swap(this->owns_, other.owns_);
    }
};

// The owning pointer list of the project model and the plug-ins.
template <class T>
class TILArray : public TIHLArray<T, Clone<T>> {};
