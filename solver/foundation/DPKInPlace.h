// An object that lies within its owner but is made later, or never. It is used like a std::unique_ptr, and spares the
// block of memory.
#pragma once

#include <optional>
#include <utility>

template <class Object>
class DPKInPlace {
public:
    template <class... Arguments>
    Object* emplace(Arguments&&... arguments) {
        return &object_.emplace(std::forward<Arguments>(arguments)...);
    }
    void reset() { object_.reset(); }

    Object* get() const { return object_ ? &*object_ : nullptr; }
    Object& operator*() const { return *object_; }
    Object* operator->() const { return &*object_; }
    explicit operator bool() const { return object_.has_value(); }

private:
    mutable std::optional<Object> object_;
};
