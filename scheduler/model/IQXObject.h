#pragma once

#include "scheduler/model/IQXContainer.h"
#include "scheduler/model/types.h"

// A named value that anybody may hang on a model object.
class IQXProperty {
public:
    virtual ~IQXProperty() = default;

    virtual const dstring& getName() const = 0;
    virtual const TIValue& getValue() const = 0;
    virtual TIValue& getValue() = 0;
};

// What every object of a project has: an owner, an identifier, a type code, properties and an update bracket.
// Objects are made and destroyed by their project or their owner; only the result of a clone belongs to the caller.
class IQXObject {
public:
    virtual ~IQXObject() = default;

    // Null for an object that nothing holds.
    virtual const IQXObject* getOwner() const = 0;
    virtual IQXObject* getOwner() = 0;

    virtual void setID(const TUid& id) = 0;
    virtual TUid getID() const = 0;

    // One of the fixed objects that every project has; it cannot be destroyed.
    virtual bool isPredefined() const = 0;

    // A working copy, or part of one. It notifies nobody.
    virtual bool isTemporary() const = 0;

    virtual void setObjectType(TQXObjectType type) = 0;
    virtual TQXObjectType getObjectType() const = 0;

    // Bracket a group of changes for those who listen. Prefer TQXAutoUpdate.
    virtual void beginUpdate() = 0;
    virtual void endUpdate() = 0;

    // Properties change silently. A missing one is null; adding one that is there answers the one that is there.
    virtual const IQXContainer<IQXProperty>& getProperties() const = 0;
    virtual IQXContainer<IQXProperty>& getProperties() = 0;
    virtual const TIValue* findProperty(const dstring& name) const = 0;
    virtual TIValue* findProperty(const dstring& name) = 0;
    virtual TIValue& addProperty(const dstring& name, const TIValue& value) = 0;
    virtual TIValue& addProperty(const dstring& name) = 0;
    virtual bool delProperty(const dstring& name) = 0;
    virtual void initProperties() = 0;

    // The object that stands for this one in the engine while a calculation runs, else null.
    virtual void setHandle(IQXEObject* handle) = 0;
    virtual IQXEObject* getHandle() const = 0;
};
