#pragma once

#include "scheduler/base/TIValue.h"
#include "scheduler/base/dstring.h"
#include "scheduler/model/IQXObject.h"
#include "scheduler/model/TQXContainer.h"
#include "scheduler/model/TQXReference.h"

#include <cstdint>

class TQXProject;

class TQXProperty : public IQXProperty {
public:
    TQXProperty() = default;
    explicit TQXProperty(const dstring& name) : name(name) {}

    const dstring& getName() const override { return name; }
    const TIValue& getValue() const override { return value; }
    TIValue& getValue() override { return value; }

private:
    dstring name;
    TIValue value;
};

// What all model objects share. An object knows the places that point to it: the links of other objects and its places
// in lists. When it is destroyed all of them are emptied, so nothing is ever left pointing to it.
class TQXObject : public virtual IQXObject {
public:
    // Without a project an object is silent.
    explicit TQXObject(TQXProject* project);

    // A copy has the identifier of its source, until registerID gives it one of its own. Assignment keeps the owner and
    // the temporary flag.
    TQXObject(const TQXObject& other);
    TQXObject& operator=(const TQXObject& other);
    ~TQXObject() override;

    // The same object, not one like it.
    bool operator==(const TQXObject& other) const { return this == &other; }

    const IQXObject* getOwner() const override { return owner.get(); }
    IQXObject* getOwner() override { return owner.get(); }
    void setID(const TUid& id) override;
    TUid getID() const override { return id; }
    bool isPredefined() const override { return predefined; }
    bool isTemporary() const override;
    void setObjectType(TQXObjectType type) override { objectType = type; }
    TQXObjectType getObjectType() const override { return objectType; }
    void beginUpdate() override { sendNotification(atBeginUpdate); }
    void endUpdate() override { sendNotification(atEndUpdate); }

    const IQXContainer<IQXProperty>& getProperties() const override { return properties; }
    IQXContainer<IQXProperty>& getProperties() override { return properties; }
    const TIValue* findProperty(const dstring& name) const override;
    TIValue* findProperty(const dstring& name) override;
    TIValue& addProperty(const dstring& name, const TIValue& value) override;
    TIValue& addProperty(const dstring& name) override;
    bool delProperty(const dstring& name) override;
    void initProperties() override { properties.clear(true); }

    void setHandle(IQXEObject* object) override { handle = object; }
    IQXEObject* getHandle() const override { return handle; }

    void registerID();
    void setOwner(TQXObject* object) { owner = object; }
    void setTemporary() { temporary = true; }
    void setPredefined(const TUid& id);

    // The name by which lists find the object; empty for objects without one.
    virtual const dstring& getStoredName() const { return dstring::empty(); }

    // Tells the session, unless the object is temporary or without project.
    void sendNotification(TQXActionType action, const IQXObject* other = nullptr) const {
        sendNotification(this, action, other);
    }
    void sendNotification(const IQXObject* object, TQXActionType action, const IQXObject* other) const;

    TQXProject* getProject() const { return project; }

    // Rises with every object made: the order of creation.
    std::uint64_t getSerial() const { return serial; }

    TQXLink<TQXObject> owner;
    TQXReferences links;  // the links (TQXLink) that point here
    TQXReferences places; // its places in lists (TQXObjectList)

protected:
    // The identifier or name has changed: the lists must find the object under the new one.
    void rekey();

    const TIValueFormat* getFormat() const { return format; }

    TQXProject* project;
    bool predefined = false;

private:
    int propertyIndex(const dstring& name) const;

    TQXObjectType objectType = otNone;
    TUid id;
    bool temporary = false;
    const TIValueFormat* format;
    TQXContainer<IQXProperty, TQXProperty> properties;
    IQXEObject* handle = nullptr;
    std::uint64_t serial;
};

// What the clone of every kind answers: a copy that is changed, taken over or not, and then destroyed.
template <class T>
T& makeWorkingCopy(const T& object) {
    auto* copy = new T(object);
    copy->setTemporary();
    return *copy;
}

// The object behind an interface. Only objects of this model can take part in it; another one ends the call with
// std::bad_cast.
template <class T, class I>
T& implementation(I& object) {
    return dynamic_cast<T&>(object);
}
template <class T, class I>
T* implementation(I* object) {
    return object ? &dynamic_cast<T&>(*object) : nullptr;
}
