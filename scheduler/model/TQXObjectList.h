#pragma once

#include "scheduler/base/TUid.h"
#include "scheduler/model/TQXReference.h"

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

class dstring;

// The list of model objects inside every container of the model: objects in the order in which they were added, found
// by identifier, by name and by address. Several may share an identifier or a name; the first one counts.
//
// A long list keeps an index by identifier and, when asked to, one by name. Objects report changes of either to the
// lists they are in, and leave all lists when they are destroyed. Reading changes nothing, so any number of threads may
// read one list.
class TQXObjectList {
public:
    // The place of one object in a list. Orders rise along the list; the keys are those under which it is indexed.
    struct Place : TQXReference {
        TQXObjectList* list;
        std::uint64_t order;
        std::size_t idKey = 0;
        std::size_t nameKey = 0;
    };

    TQXObjectList(TQXObject* holder, bool owning, bool named);
    ~TQXObjectList();
    TQXObjectList(const TQXObjectList&) = delete;
    TQXObjectList& operator=(const TQXObjectList&) = delete;

    TQXObject* getHolder() const { return holder; }
    int size() const { return static_cast<int>(items.size() - head); }
    TQXObject* at(int position) const {
        return position >= 0 && position < size() ? items[head + position]->target : nullptr;
    }

    // Positions; -1 when there is none.
    int indexOf(const TUid& id) const;
    int indexOf(const TQXObject& wanted) const;

    TQXObject* find(const dstring& name) const;
    std::vector<TQXObject*> findAll(const dstring& name) const;

    void append(TQXObject& object);

    // Take an object out without destroying it: at a position, or where it stands first (false when nowhere).
    TQXObject& remove(int position);
    bool remove(const TQXObject& object);

    // Empties the list; with true its objects are destroyed.
    void clear(bool destroyObjects);

    void forget(Place& place); // its object is being destroyed
    void rekey(Place& place);  // its object has another identifier or name

private:
    using Keys = std::map<std::pair<std::size_t, std::uint64_t>, Place*>;
    struct Index {
        Keys ids;
        Keys names;
    };

    template <class IsWanted>
    int search(const TUid& id, IsWanted isWanted) const;
    int positionOf(const Place& place) const;
    void enter(Place& place);
    void leave(Place& place);
    void takeOut(int position);

    TQXObject* holder;
    std::vector<Place*> items; // from head on; what is before has been removed
    std::size_t head = 0;
    std::uint64_t nextOrder = 0;
    std::unique_ptr<Index> index;
    bool owning;
    bool named;
};
