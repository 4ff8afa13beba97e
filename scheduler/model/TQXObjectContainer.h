#pragma once

#include "scheduler/model/IQXContainer.h"
#include "scheduler/model/TQXObjectList.h"

// A list of model objects behind IQXObjectContainer. An owning one destroys its objects at its end and makes copies of
// another's objects; a referring one only shares them.
template <class I, class T>
class TQXObjectContainer : public virtual IQXObjectContainer<I>, public TQXObjectList {
public:
    enum Ownership : bool { referring, owning };

    TQXObjectContainer(TQXObject* holder, Ownership ownership, bool named = false)
        : TQXObjectList(holder, ownership, named) {}

    int getCount() const override { return size(); }
    const I* getAt(int index) const override { return at(index); }
    I* getAt(int index) override { return at(index); }
    void clear(bool deleteElements) override { TQXObjectList::clear(deleteElements); }

    const I* find(const TUid& id) const override { return pick(id); }
    I* find(const TUid& id) override { return pick(id); }
    const I* locate(const TUid& id) const override { return pick(id); }
    I* locate(const TUid& id) override { return pick(id); }
    const I* getPrev(const TUid& id) const override { return neighbour(id, -1); }
    I* getPrev(const TUid& id) override { return neighbour(id, -1); }
    const I* getNext(const TUid& id) const override { return neighbour(id, 1); }
    I* getNext(const TUid& id) override { return neighbour(id, 1); }

    T* at(int index) const { return static_cast<T*>(TQXObjectList::at(index)); }
    T* pick(const TUid& id) const { return at(indexOf(id)); }
    T* pick(const dstring& name) const { return static_cast<T*>(TQXObjectList::find(name)); }

    // The objects as they are now, for walks that change the list.
    std::vector<T*> all() const {
        std::vector<T*> objects;
        objects.reserve(size());
        for (int i = 0; i < size(); ++i) objects.push_back(at(i));
        return objects;
    }

    // Replaces the objects by the other's own (referring) or by copies of them that belong to the holder (owning).
    void share(const TQXObjectContainer& other) {
        if (this == &other) return;
        TQXObjectList::clear(false);
        for (T* object : other.all()) append(*object);
    }
    void copy(const TQXObjectContainer& other) {
        if (this == &other) return;
        TQXObjectList::clear(true);
        for (T* object : other.all()) {
            T* own = new T(*object);
            own->setOwner(getHolder());
            append(*own);
        }
    }

private:
    T* neighbour(const TUid& id, int step) const {
        const int position = indexOf(id);
        return position < 0 ? nullptr : at(position + step);
    }
};
