/*
 * Keeps two maps that mirror each other, from a label to its handle and from a handle to its
 * labels. Add and Remove change both together, so a label is listed under one handle at a time,
 * and a handle without labels has no entry. The handle 0 must not be added, since HandleOf answers
 * it for none.
 */
#pragma once
// Which solver object stands for which label. Several labels may share one object: a point and its copies in
// constraints.

#include "solver/api/DPKPublicAPI.h"

#include <TDF_LabelMapHasher.hxx>

#include <unordered_map>
#include <vector>

struct LabelHash {
    std::size_t operator()(const TDF_Label& label) const {
        return static_cast<std::size_t>(TDF_LabelMapHasher::HashCode(label, IntegerLast()));
    }
};

class ObjectMap {
public:
    void Add(const TDF_Label& label, DPKHandle handle) {
        // A label with another handle leaves that one's list first: after Add(A, 7), Add(B, 7) and
        // Add(A, 9), LabelsOf(7) holds only B.
        if (!handles_.emplace(label, handle).second) {
            Remove(label);
            handles_.emplace(label, handle);
        }
        labels_[handle].push_back(label);
    }
    void Remove(const TDF_Label& label) {
        const auto found = handles_.find(label);
        if (found == handles_.end()) return;
        std::vector<TDF_Label>& labels = labels_[found->second];
        std::erase(labels, label);
        // The handle is read from the found entry, so that entry has to go last.
        if (labels.empty()) labels_.erase(found->second);
        handles_.erase(found);
    }
    void Clear() {
        handles_.clear();
        labels_.clear();
    }
    DPKHandle HandleOf(const TDF_Label& label) const { // 0: none
        const auto found = handles_.find(label);
        return found == handles_.end() ? 0 : found->second;
    }
    const std::vector<TDF_Label>& LabelsOf(DPKHandle handle) const {
        static const std::vector<TDF_Label> none;
        const auto found = labels_.find(handle);
        return found == labels_.end() ? none : found->second;
    }

private:
    std::unordered_map<TDF_Label, DPKHandle, LabelHash> handles_;
    std::unordered_map<DPKHandle, std::vector<TDF_Label>> labels_;
};
