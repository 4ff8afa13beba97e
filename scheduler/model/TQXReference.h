#pragma once

#include <atomic>

class TQXObject;

// A place that points to a model object and that the object knows of. So an object can tell at once who refers to it,
// and when it goes, no place is left pointing to it.
struct TQXReference {
    TQXObject* target = nullptr;
    TQXReference* previous = nullptr;
    TQXReference* next = nullptr;
};

// The places that point to one object. Adding and removing may happen on several threads: a search files its schedules
// while the window makes working copies.
class TQXReferences {
public:
    TQXReference* first() const { return head; }
    void add(TQXReference& reference);
    void remove(TQXReference& reference);

private:
    TQXReference* head = nullptr;
    std::atomic_flag busy;
};

// A pointer from one model object, the holder, to another. It becomes null when the target is destroyed.
class TQXLinkBase : public TQXReference {
public:
    explicit TQXLinkBase(TQXObject& holder) : holder(holder) {}
    ~TQXLinkBase() { point(nullptr); }
    TQXLinkBase(const TQXLinkBase&) = delete;
    TQXLinkBase& operator=(const TQXLinkBase&) = delete;

    void point(TQXObject* object);

    TQXObject& holder;
};

template <class T>
class TQXLink : public TQXLinkBase {
public:
    explicit TQXLink(TQXObject& holder, T* object = nullptr) : TQXLinkBase(holder) { point(object); }
    TQXLink& operator=(T* object) {
        point(object);
        return *this;
    }

    T* get() const { return static_cast<T*>(target); }
    T& operator*() const { return *get(); }
    T* operator->() const { return get(); }
    explicit operator bool() const { return target; }
};
