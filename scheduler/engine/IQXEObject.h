#pragma once

// What programs hold of the scheduling engine. Every object is made by the static create of its interface for one
// scheduler, which owns it: destroying the scheduler destroys them all. The operations of an interface stand in an
// order that libraries built apart rely on.
class IQXEObject {
public:
    virtual ~IQXEObject() = default;

    static void destroy(IQXEObject& object) { delete &object; }
};
