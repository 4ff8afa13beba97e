/*
 * Implements identity, properties, notifications and back references for the model's objects. Each
 * object heads two intrusive chains, one of the links that point to it and one of its places in
 * lists. TQXLinkBase and TQXObjectList enter themselves there; the destructor walks both chains to
 * detach everything, and rekey walks the places so that list indexes follow a changed identifier.
 */
#include "scheduler/model/TQXObject.h"

#include "scheduler/model/IQXSession.h"
#include "scheduler/model/TQXObjectList.h"
#include "scheduler/model/TQXProject.h"

#include <thread>

namespace {

// The counter is shared by all projects and threads; the first object gets 1, and no number is
// given twice.
std::uint64_t nextSerial() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
}

const TIValueFormat* formatOf(TQXProject* project) { return project ? &project->getSession().getFormat() : nullptr; }

// Held for a few instructions only, so waiting in a loop is cheapest.
class Busy {
public:
    explicit Busy(std::atomic_flag& flag) : flag(flag) {
        while (flag.test_and_set(std::memory_order_acquire)) std::this_thread::yield();
    }
    ~Busy() { flag.clear(std::memory_order_release); }

private:
    std::atomic_flag& flag;
};

} // namespace

// New references go to the front, so the chain runs from the newest to the oldest. The flag guards
// only the chain's pointers, not the object.
void TQXReferences::add(TQXReference& reference) {
    Busy guard(busy);
    reference.previous = nullptr;
    reference.next = head;
    if (head) head->previous = &reference;
    head = &reference;
}

// Without a predecessor the reference is the head, so the head moves on. The reference keeps its
// own stale pointers and must really be in this chain.
void TQXReferences::remove(TQXReference& reference) {
    Busy guard(busy);
    (reference.previous ? reference.previous->next : head) = reference.next;
    if (reference.next) reference.next->previous = reference.previous;
}

// Leaves the old target's chain before joining the new one, since a link has just one pair of
// chain pointers. Null only detaches.
void TQXLinkBase::point(TQXObject* object) {
    if (target == object) return;
    if (target) target->links.remove(*this);
    target = object;
    if (target) target->links.add(*this);
}

TQXObject::TQXObject(TQXProject* project)
    : owner(*this), project(project), format(formatOf(project)), serial(nextSerial()) {
    id.generateUnique();
}

// Links and places start empty, because those who point to the source do not point to the copy.
// The serial is new as well.
TQXObject::TQXObject(const TQXObject& other)
    : IQXObject(),
      owner(*this, other.owner.get()),
      project(other.project),
      predefined(other.predefined),
      objectType(other.objectType),
      id(other.id),
      temporary(other.temporary),
      format(other.format),
      properties(other.properties),
      handle(other.handle),
      serial(nextSerial()) {}

TQXObject& TQXObject::operator=(const TQXObject& other) {
    if (this == &other) return *this;
    project = other.project;
    objectType = other.objectType;
    predefined = other.predefined;
    format = other.format;
    properties = other.properties;
    handle = other.handle;
    // Goes through setID rather than a plain assignment, so that lists holding this object index
    // it under the new identifier.
    setID(other.id);
    return *this;
}

// Both loops take the first entry until none is left; point(nullptr) removes the link from the
// chain, which is what moves the first loop on.
TQXObject::~TQXObject() {
    while (links.first()) static_cast<TQXLinkBase*>(links.first())->point(nullptr);
    while (TQXReference* reference = places.first()) {
        auto* place = static_cast<TQXObjectList::Place*>(reference);
        // Must come before forget, which deletes the place.
        places.remove(*place);
        place->list->forget(*place);
    }
}

void TQXObject::setID(const TUid& newID) {
    id = newID;
    rekey();
}

void TQXObject::registerID() {
    TUid fresh;
    fresh.generateUnique();
    setID(fresh);
}

void TQXObject::setPredefined(const TUid& fixedID) {
    setID(fixedID);
    predefined = true;
}

// Asks up the chain of owners, so everything below a temporary object is temporary too.
bool TQXObject::isTemporary() const { return temporary || (owner && owner->isTemporary()); }

const TIValue* TQXObject::findProperty(const dstring& name) const {
    const TQXProperty* property = properties.at(propertyIndex(name));
    return property ? &property->getValue() : nullptr;
}

TIValue* TQXObject::findProperty(const dstring& name) {
    TQXProperty* property = properties.at(propertyIndex(name));
    return property ? &property->getValue() : nullptr;
}

// An existing property of that name is overwritten, not doubled.
TIValue& TQXObject::addProperty(const dstring& name, const TIValue& value) { return addProperty(name) = value; }

TIValue& TQXObject::addProperty(const dstring& name) {
    if (TIValue* value = findProperty(name)) return *value;
    return properties.append(new TQXProperty(name)).getValue();
}

bool TQXObject::delProperty(const dstring& name) {
    const int index = propertyIndex(name);
    if (index < 0) return false;
    delete properties.remove(index);
    return true;
}

int TQXObject::propertyIndex(const dstring& name) const {
    for (int i = 0; i < properties.getCount(); ++i)
        if (properties.at(i)->getName() == name) return i;
    return -1;
}

void TQXObject::sendNotification(const IQXObject* object, TQXActionType action, const IQXObject* other) const {
    if (project && !isTemporary()) project->getSession().sendNotification(object, action, other);
}

void TQXObject::rekey() {
    for (TQXReference* place = places.first(); place; place = place->next) {
        auto* at = static_cast<TQXObjectList::Place*>(place);
        at->list->rekey(*at);
    }
}
