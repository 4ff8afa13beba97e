#pragma once
// What a window shows of the model. A hint tells of an object's end when its address is all that is left of it, so that
// is kept beside the pointer.

#include "scheduler/model/IQXObject.h"

template <class T>
class ShownObject {
public:
    ShownObject(T* object = nullptr) : object_(object), address_(object) {}

    operator T*() const { return object_; }
    T* operator->() const { return object_; }

    bool is(const IQXObject* other) const { return address_ && address_ == other; }
    // When it is the old one, the other is shown from now on.
    void exchange(const IQXObject* old, IQXObject* now) {
        if (is(old)) *this = dynamic_cast<T*>(now);
    }

private:
    T* object_;
    const IQXObject* address_;
};
