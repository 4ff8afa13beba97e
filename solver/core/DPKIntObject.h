// Root of the internal model: what the solver itself solves. Every external object owns a few internal points, lines
// and variables and the internal constraints between them.
//
// Clusters hold internal objects without owning them. Each object notes the clusters that hold it and its place there,
// so that entering, leaving and looking up cost the same in a cluster of ten objects and of ten thousand.
#pragma once

#include "solver/core/DPKCoreConstants.h"
#include "solver/foundation/DPKShortList.h"

#include <cstdint>

class DPKCluster;
class DPKIntModel;
class DPKMemberListBase;

// Where an object stands in a list of a cluster.
struct DPKMembership {
    uint32_t list; // its number
    int slot;
};

class DPKIntObject {
public:
    virtual ~DPKIntObject(); // leaves every cluster
    DPKIntObject(const DPKIntObject&) = delete;
    DPKIntObject& operator=(const DPKIntObject&) = delete;

    virtual DPKIntKind GetKind() const = 0;
    // Its value changed: whatever was solved with it has to be solved again.
    virtual void NotifyChanged() = 0;
    // Leaves the lists of the objects it speaks of; the destructor does it too.
    virtual void Unlink() {}

    DPKIntModel* Context() const { return context_; }
    // Counts the objects of a context in the order they were made: the order of every sorted result.
    uint32_t Number() const { return number_; }

    // The clusters that hold it, in the order it joined them.
    int ClusterCount() const { return static_cast<int>(memberships_.size()); }
    DPKCluster* Cluster(int index) const;

    // The rigid-set mark: non-zero while a rigid set holds the object, so that the root cluster leaves it out.
    int StateFlags() const { return stateFlags_; }
    void SetStateFlags(int flags) { stateFlags_ = flags; }

    // By which DPKIntFigures finds its figure.
    uint32_t FigureNumber() const { return figureNumber_; }
    void SetFigureNumber(uint32_t number) { figureNumber_ = number; }

    // Asks memory for it, without waiting.
    void Prefetch() const {
        constexpr int lineSize = 64;
        __builtin_prefetch(this);
        __builtin_prefetch(reinterpret_cast<const char*>(this) + lineSize);
    }

protected:
    explicit DPKIntObject(DPKIntModel* context);

private:
    friend class DPKMemberListBase;

    DPKIntModel* context_;
    DPKShortList<DPKMembership, 2> memberships_; // nearly always the model and the cluster that solves it
    uint32_t number_;
    int stateFlags_ = 0;
    uint32_t figureNumber_ = 0;
};

// What the lists of a cluster have in common (DPKMemberList). The model numbers them, since a number takes half the
// room of a pointer, and a drawing notes hundreds of thousands.
class DPKMemberListBase {
public:
    explicit DPKMemberListBase(DPKCluster* cluster);
    DPKMemberListBase(const DPKMemberListBase&) = delete;
    DPKMemberListBase& operator=(const DPKMemberListBase&) = delete;

    DPKCluster* Cluster() const { return cluster_; }

protected:
    ~DPKMemberListBase();

    int slotOf(const DPKIntObject* item) const {
        for (const auto& membership : item->memberships_)
            if (membership.list == number_) return membership.slot;
        return -1;
    }
    void enter(DPKIntObject* item, int slot) { item->memberships_.push_back({number_, slot}); }
    void leave(DPKIntObject* item);
    void move(DPKIntObject* item, int slot) const;

private:
    friend class DPKIntObject;
    // The item that stands there is gone.
    virtual void Forget(int slot) = 0;

    DPKCluster* cluster_;
    uint32_t number_;
};
