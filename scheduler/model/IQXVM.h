#pragma once

#include "scheduler/model/IQXContainer.h"
#include "scheduler/model/types.h"

#include <functional>

class IQXProvider;
using IQXProviders = IQXContainer<IQXProvider>;
using IQXSessions = IQXContainer<IQXSession>;

// A data provider as the session layer shows it, with the sessions that work through it.
class IQXProvider {
public:
    virtual ~IQXProvider() = default;

    virtual int getID() const = 0;
    virtual const dstring& getName() const = 0;
    virtual const dstring& getDescr() const = 0;
    virtual TQXProviderType getType() = 0;
    virtual int getFlags() const = 0;
    virtual bool canCreate() const = 0;
    virtual bool canRead() const = 0;
    virtual bool canWrite() const = 0;
    virtual const IQXParams& getDefaultParams() const = 0;

    virtual const IQXSessions& getSessions() const = 0;
    virtual IQXSessions& getSessions() = 0;
    virtual IQXSession& createSession() = 0;
    virtual bool destroySession(const IQXSession& session) = 0;
    virtual void initSessions() = 0;
};

// The root of the session layer: it loads the providers and opens sessions.
class IQXVM {
public:
    virtual ~IQXVM() = default;

    static IQXVM& create();
    static void destroy(IQXVM& vm);

    // Of all plug-ins qx*.so of the folder (base/TExtension.h), those that store projects.
    virtual void initProviders(const dstring& folder) = 0;
    virtual void finiProviders() = 0;
    virtual const IQXProviders& getProviders() const = 0;
    virtual IQXProviders& getProviders() = 0;
    virtual const IQXSessions& getSessions() const = 0;
    virtual IQXSessions& getSessions() = 0;

    // Null when no provider has that id, all the required flags (TQXProviderFlags) and none of the excluded ones.
    virtual const IQXProvider* findProvider(int id, int required, int excluded) const = 0;
    virtual IQXProvider* findProvider(int id, int required, int excluded) = 0;

    // A session for that session file, not loaded yet; null when its provider is missing.
    virtual IQXSession* openSession(const dstring& path) = 0;
    virtual bool destroySession(const IQXSession& session) = 0;
    virtual void initSessions() = 0;

    // Asked before a session opens the place that its parameters name; when the answer is no, it doesn't load.
    virtual void setPlaceQuestion(std::function<bool(const IQXSession&)> question) = 0;
};
