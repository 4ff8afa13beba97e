#pragma once

// What programs hold of the scheduling engine. Every object is made by the static create of its interface for one
// scheduler, which is never null and owns it: destroying the scheduler destroys them all. A class that is null stands
// for the standard one. The operations of an interface stand in an order that libraries built apart rely on.
class IQXEObject {
public:
    virtual ~IQXEObject() = default;

    static void destroy(IQXEObject& object) { delete &object; }
};
