/*
 * Keeps objects in order of addition as heap-allocated places, each of which is in the list's
 * vector and in its object's chain of places. Short lists are scanned; beyond the limit two
 * ordered maps, keyed by hash and order, answer lookups. Every removal runs through leave, which
 * drops the index entries, and takeOut, which closes the gap in the vector. Live entries start at
 * head, so positions seen by callers are relative to it.
 */
#include "scheduler/model/TQXObjectList.h"

#include "scheduler/model/TQXObject.h"

#include <algorithm>

namespace {

// Up to this length looking at every object is faster than an index, and most lists of a project are short.
constexpr int longestWithoutIndex = 16;

std::size_t keyOf(const TUid& id) { return std::hash<TUid>()(id); }
std::size_t keyOf(const dstring& name) { return std::hash<dstring>()(name); }

} // namespace

TQXObjectList::TQXObjectList(TQXObject* holder, bool owning, bool named)
    : holder(holder), owning(owning), named(named) {}

TQXObjectList::~TQXObjectList() { clear(owning); }

// The first object with that identifier that is the wanted one.
template <class IsWanted>
int TQXObjectList::search(const TUid& id, IsWanted isWanted) const {
    if (index) {
        const std::size_t key = keyOf(id);
        // Entries with equal hash are sorted by order, so starting at order 0 meets the earliest
        // added object first. Different identifiers may share a hash, hence the test of the object
        // itself.
        for (auto at = index->ids.lower_bound({key, 0}); at != index->ids.end() && at->first.first == key; ++at)
            if (isWanted(*at->second->target)) return positionOf(*at->second);
        return -1;
    }
    for (int i = 0; i < size(); ++i)
        if (isWanted(*items[head + i]->target)) return i;
    return -1;
}

int TQXObjectList::indexOf(const TUid& id) const {
    return search(id, [&id](const TQXObject& object) { return object.getID() == id; });
}

// Searches by identifier first, then compares addresses, so a copy with the same identifier is not
// mistaken for the wanted object.
int TQXObjectList::indexOf(const TQXObject& wanted) const {
    return search(wanted.getID(), [&wanted](const TQXObject& object) { return &object == &wanted; });
}

TQXObject* TQXObjectList::find(const dstring& name) const {
    const std::vector<TQXObject*> objects = findAll(name);
    return objects.empty() ? nullptr : objects.front();
}

std::vector<TQXObject*> TQXObjectList::findAll(const dstring& name) const {
    std::vector<TQXObject*> found;
    // An empty name is never indexed, so asking for one has to take the scan below.
    if (index && named && !name.isEmpty()) {
        const std::size_t key = keyOf(name);
        for (auto at = index->names.lower_bound({key, 0}); at != index->names.end() && at->first.first == key; ++at)
            if (at->second->target->getStoredName() == name) found.push_back(at->second->target);
        return found;
    }
    for (int i = 0; i < size(); ++i)
        if (items[head + i]->target->getStoredName() == name) found.push_back(items[head + i]->target);
    return found;
}

void TQXObjectList::append(TQXObject& object) {
    auto* place = new Place;
    place->list = this;
    // Orders are never reused within a list, which keeps the vector sorted by order and the index
    // keys unique.
    place->order = nextOrder++;
    place->target = &object;
    items.push_back(place);
    object.places.add(*place);

    if (index) {
        enter(*place);
    } else if (size() > longestWithoutIndex) {
        // The 17th object triggers this: all places are entered at once. The index then stays,
        // even if the list shrinks, until clear.
        index = std::make_unique<Index>();
        for (std::size_t i = head; i < items.size(); ++i) enter(*items[i]);
    }
}

// The position must be valid, as it is not checked here. The object survives and goes back to the
// caller.
TQXObject& TQXObjectList::remove(int position) {
    Place* place = items[head + position];
    TQXObject& object = *place->target;
    leave(*place);
    takeOut(position);
    object.places.remove(*place);
    delete place;
    return object;
}

bool TQXObjectList::remove(const TQXObject& object) {
    const int position = indexOf(object);
    if (position < 0) return false;
    remove(position);
    return true;
}

// One by one from the first: destroying an object may take others out of the list, or itself a second time.
void TQXObjectList::clear(bool destroyObjects) {
    // Dropped first, so that leave has nothing to do for each removed place.
    index.reset();
    while (size() > 0) {
        TQXObject& object = remove(0);
        if (destroyObjects) delete &object;
    }
    // Slots before head may still hold pointers to deleted places.
    items.clear();
    head = 0;
}

// Called from the destructor of TQXObject, when the derived part is already gone. It therefore
// works from the order and keys stored in the place and does not ask the object for its name.
void TQXObjectList::forget(Place& place) {
    leave(place);
    takeOut(positionOf(place));
    delete &place;
}

void TQXObjectList::rekey(Place& place) {
    if (!index) return;
    // Uses the old keys still stored in the place; enter then overwrites them. The order stays, so
    // the object keeps its rank among equals.
    leave(place);
    enter(place);
}

// Binary search by order, which works because removals leave gaps but never disturb the sorting:
// with orders 0, 3, 7 the place of order 7 is at position 2.
int TQXObjectList::positionOf(const Place& place) const {
    const auto at = std::lower_bound(items.begin() + head, items.end(), place.order,
                                     [](const Place* item, std::uint64_t order) { return item->order < order; });
    return static_cast<int>(at - items.begin() - head);
}

void TQXObjectList::enter(Place& place) {
    place.idKey = keyOf(place.target->getID());
    index->ids.emplace(std::pair(place.idKey, place.order), &place);
    if (!named) return;
    // Nameless objects would only fill the index; whoever looks for one walks the list.
    const dstring& name = place.target->getStoredName();
    place.nameKey = keyOf(name);
    if (!name.isEmpty()) index->names.emplace(std::pair(place.nameKey, place.order), &place);
}

void TQXObjectList::leave(Place& place) {
    if (!index) return;
    index->ids.erase({place.idKey, place.order});
    if (named) index->names.erase({place.nameKey, place.order});
}

// Moves whichever side is shorter, so that emptying a long list from its front costs no more than from its end.
void TQXObjectList::takeOut(int position) {
    const auto begin = items.begin() + head;
    const auto at = begin + position;
    if (position >= size() / 2) {
        items.erase(at);
        return;
    }
    // Shifts the entries before the gap up by one and gives up the first slot. With ten entries
    // and position 2, entries 0 and 1 move to slots 1 and 2, and head becomes 1.
    std::move_backward(begin, at, at + 1);
    ++head;
    // Unused slots are dropped only once they outnumber half the vector: of ten slots emptied from
    // the front, the sixth removal erases six. This keeps the average cost of a removal low.
    if (head * 2 > items.size()) {
        items.erase(items.begin(), items.begin() + head);
        head = 0;
    }
}
