#pragma once

#include <memory>
#include <utility>
#include <vector>

// Cells addressed by number: the fields of a text row, the columns of a database row. A cell may be missing (null).
// The array owns its cells unless told otherwise.
template <class T>
class TDArray {
public:
    TDArray() = default;
    TDArray(const TDArray& other) : owns_(other.owns_) {
        cells_.reserve(other.cells_.size());
        for (T* cell : other.cells_) cells_.push_back(owns_ && cell ? new T(*cell) : cell);
    }
    TDArray(TDArray&& other) noexcept : cells_(std::exchange(other.cells_, {})), owns_(other.owns_) {}
    TDArray& operator=(TDArray other) noexcept {
        std::swap(cells_, other.cells_);
        std::swap(owns_, other.owns_);
        return *this;
    }
    ~TDArray() { clear(); }

    int getLast() const { return int(cells_.size()) - 1; } // -1 when empty
    int getCount() const { return int(cells_.size()); }
    bool isOwning() const { return owns_; }
    void setOwning(bool owns) { owns_ = owns; }

    // Null outside the array.
    T* getAt(int i) const { return i >= 0 && i < getCount() ? cells_[i] : nullptr; }

    // Puts the cell in place of the one that was there; cells skipped on the way are missing.
    void setAt(int i, T* cell) {
        if (i >= getCount()) cells_.resize(i + 1);
        if (owns_ && cells_[i] != cell) delete cells_[i];
        cells_[i] = cell;
    }

    // The cell itself, made on demand together with the missing ones right before it.
    T& operator[](int i) {
        for (int missing = getCount(); missing <= i; ++missing) cells_.push_back(nullptr);
        for (int k = i; k >= 0 && !cells_[k]; --k) cells_[k] = new T();
        return *cells_[i];
    }

    void append(T* cell) { cells_.push_back(cell); }

    void clear() {
        if (owns_)
            for (T* cell : cells_) delete cell;
        cells_.clear();
    }

    auto begin() const { return cells_.begin(); }
    auto end() const { return cells_.end(); }

private:
    std::vector<T*> cells_;
    bool owns_ = true;
};
