/*
 * Answers queries about a data provider from protected fields that a derived constructor fills in,
 * and disposes of projects handed back to it.
 */
#pragma once

#include "scheduler/model/IQXDataProvider.h"
#include "scheduler/model/IQXProject.h"

// What all data providers share. A provider's constructor fills in what it is.
class TQXDataProvider : public IQXDataProvider {
public:
    int getID() const override { return id; }
    const dstring& getName() const override { return name; }
    const dstring& getDescr() const override { return descr; }
    TQXProviderType getType() const override { return type; }
    int getFlags() const override { return flags; }
    bool canCreate() const override { return flags & pfCreate; }
    bool canRead() const override { return flags & pfRead; }
    bool canWrite() const override { return flags & pfWrite; }
    const IQXParams& getDefaultParams() const override { return defaultParams; }
    // Deletes the project, so it must have been created with new and no reference to it may be
    // used afterwards.
    void destroyProject(IQXProject& project) override { delete &project; }

protected:
    int id = 0;
    TQXProviderType type = prtMemory;
    // Bits that are tested one by one: pfCreate | pfRead lets canCreate and canRead hold but not
    // canWrite. The initial 0 permits nothing.
    int flags = 0;
    TQXParams defaultParams;
};
