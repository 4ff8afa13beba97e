#pragma once

#include <algorithm>
#include <string>
#include <vector>

class QXEScheduler;

// What all objects of the engine are inside. Each stands in the register of its scheduler, which numbers it and deletes
// it in the end; without a scheduler its number is 0. Objects that generation makes for itself go with the next one.
class QXEObject {
public:
    explicit QXEObject(QXEScheduler* scheduler);
    QXEObject(const QXEObject& other); // the copy gets a number of its own
    QXEObject& operator=(const QXEObject&) = delete;
    virtual ~QXEObject();

    QXEScheduler* GetScheduler() const { return scheduler_; }
    unsigned GetId() const { return id_; }

    // Of what the object has to do with others.
    void NoteChange() const;

    // Forgets all that generation and solutions left, so that the model can be generated anew.
    virtual void Reset() {}

protected:
    // Whether the lists of other objects still have to be told when this one dies.
    bool Detaches() const;

private:
    QXEScheduler* scheduler_;
    unsigned id_ = 0;
};

class QXENamedObject : public QXEObject {
public:
    QXENamedObject(const char* name, QXEScheduler* scheduler) : QXEObject(scheduler), name_(name ? name : "") {}

    virtual void SetName(const char* name) { name_ = name ? name : ""; }
    const std::string& GetName() const { return name_; }

private:
    std::string name_;
};

// By the number, that is in the order of creation.
struct QXEOrder {
    bool operator()(const QXEObject* a, const QXEObject* b) const { return a->GetId() < b->GetId(); }
};

// Keeps a list in that order, each object once. False: it was there already.
template <class T>
bool InsertInOrder(std::vector<T*>& list, T* item) {
    const auto place = std::lower_bound(list.begin(), list.end(), item, QXEOrder{});
    if (place != list.end() && *place == item) return false;
    list.insert(place, item);
    return true;
}

// From 1; 0: it isn't in the list.
template <class T>
unsigned PlaceOf(const std::vector<T*>& list, const T* item) {
    const auto place = std::find(list.begin(), list.end(), item);
    return place == list.end() ? 0 : unsigned(place - list.begin()) + 1;
}
