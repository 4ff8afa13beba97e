#pragma once

#include "scheduler/base/TExtension.h"
#include "scheduler/model/TQXParam.h"
#include "scheduler/model/types.h"

// A store of projects as a plug-in. Each session gets its project from the provider and gives it back at its end.
class IQXDataProvider : public TExtension {
public:
    virtual int getID() const = 0;
    virtual const dstring& getName() const = 0;
    virtual const dstring& getDescr() const = 0;
    virtual TQXProviderType getType() const = 0;
    virtual int getFlags() const = 0;
    virtual bool canCreate() const = 0;
    virtual bool canRead() const = 0;
    virtual bool canWrite() const = 0;

    // Templates, of which each session takes a copy.
    virtual const IQXParams& getDefaultParams() const = 0;

    virtual IQXProject& createProject(IQXSession& session) = 0;
    virtual void destroyProject(IQXProject& project) = 0;
};
