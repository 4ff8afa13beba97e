#pragma once

#include "scheduler/model/IQXObject.h"

// A model object with a name and a description.
class IQXComponent : public virtual IQXObject {
public:
    // Takes the next free generated name of its kind; nothing while the session loads.
    virtual void setNextName() = 0;

    // False, with the last error set and the name unchanged, when the session refuses the name. While the session
    // loads, a name that is taken or invalid is replaced by the nearest free one instead.
    virtual bool setName(const dstring& name) = 0;
    virtual const dstring& getName() const = 0;

    virtual bool setDescr(const dstring& descr) = 0;
    virtual const dstring& getDescr() const = 0;
};
