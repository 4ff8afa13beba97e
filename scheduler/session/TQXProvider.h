/*
 * Puts sessions on top of a data provider: questions about identity, type, abilities and default
 * parameters are passed straight on to it, while the sessions are kept here. They are made and
 * ended through this class, and the destructor ends those that are left.
 */
#pragma once

#include "scheduler/model/IQXDataProvider.h"
#include "scheduler/model/IQXVM.h"
#include "scheduler/model/TQXContainer.h"
#include "scheduler/session/TQXSession.h"

class TQXVM;

// A data provider with the sessions that were opened through it.
class TQXProvider : public IQXProvider {
public:
    TQXProvider(IQXDataProvider& dataProvider, TQXVM& vm) : dataProvider(dataProvider), vm(vm) {}
    // Runs while the members still exist. Within a destructor the call reaches this class's
    // initSessions, even if a derived class overrides it.
    ~TQXProvider() override { initSessions(); }
    TQXProvider(const TQXProvider&) = delete;
    TQXProvider& operator=(const TQXProvider&) = delete;

    int getID() const override { return dataProvider.getID(); }
    const dstring& getName() const override { return dataProvider.getName(); }
    const dstring& getDescr() const override { return dataProvider.getDescr(); }
    TQXProviderType getType() override { return dataProvider.getType(); }
    int getFlags() const override { return dataProvider.getFlags(); }
    bool canCreate() const override { return dataProvider.canCreate(); }
    bool canRead() const override { return dataProvider.canRead(); }
    bool canWrite() const override { return dataProvider.canWrite(); }
    const IQXParams& getDefaultParams() const override { return dataProvider.getDefaultParams(); }
    const IQXSessions& getSessions() const override { return sessions; }
    IQXSessions& getSessions() override { return sessions; }
    IQXSession& createSession() override;
    bool destroySession(const IQXSession& session) override;
    void initSessions() override;

    IQXDataProvider& getDataProvider() { return dataProvider; }
    bool mayOpenPlace(const IQXSession& session) const;

private:
    // Both references are borrowed, so the data provider and the machine must outlive this object.
    IQXDataProvider& dataProvider;
    TQXVM& vm;
    TQXContainer<IQXSession, TQXSession> sessions;
};
