/*
 * Gives model objects a name and a description, with a checked way to change the name, setName,
 * and an unchecked one, storeName, for callers that vouch for the text themselves.
 */
#pragma once

#include "scheduler/model/IQXComponent.h"
#include "scheduler/model/TQXObject.h"

class TQXComponent : public TQXObject, public virtual IQXComponent {
public:
    // Usages are not named automatically.
    explicit TQXComponent(TQXProject* project, bool autoNamed = true) : TQXObject(project), autoNamed(autoNamed) {}
    TQXComponent(const TQXComponent& other) = default;
    TQXComponent& operator=(const TQXComponent& other);

    void setNextName() override;
    bool setName(const dstring& name) override;
    const dstring& getName() const override { return name; }
    bool setDescr(const dstring& text) override;
    const dstring& getDescr() const override { return descr; }

    const dstring& getStoredName() const override { return name; }

    // Stores the name as it is: no check, no notification.
    void storeName(const dstring& text);
    void storeTexts(const dstring& newName, const dstring& newDescr);

private:
    void rename(const dstring& text);

    // After construction it is written only by storeName, so that rekey follows each change.
    dstring name;
    dstring descr;
    // While false, setNextName does nothing; TQXDiscreteUsage is built that way.
    bool autoNamed;
};
