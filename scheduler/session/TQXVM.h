#pragma once

#include "scheduler/base/TExtension.h"
#include "scheduler/model/IQXVM.h"
#include "scheduler/model/TQXContainer.h"
#include "scheduler/session/TQXProvider.h"

#include <mutex>

// The root of the session layer: keeps the plug-ins, a provider for each that stores projects, and a list of every
// open session.
class TQXVM : public IQXVM {
public:
    TQXVM() = default;
    TQXVM(const TQXVM&) = delete;
    TQXVM& operator=(const TQXVM&) = delete;

    void initProviders(const dstring& folder) override;
    void finiProviders() override;
    const IQXProviders& getProviders() const override { return providers; }
    IQXProviders& getProviders() override { return providers; }
    const IQXSessions& getSessions() const override { return sessions; }
    IQXSessions& getSessions() override { return sessions; }
    const IQXProvider* findProvider(int id, int required, int excluded) const override;
    IQXProvider* findProvider(int id, int required, int excluded) override;
    IQXSession* openSession(const dstring& path) override;
    bool destroySession(const IQXSession& session) override;
    void initSessions() override;
    void setPlaceQuestion(std::function<bool(const IQXSession&)> question) override {
        placeQuestion = std::move(question);
    }

    bool mayOpenPlace(const IQXSession& session) const { return !placeQuestion || placeQuestion(session); }

    // For the providers, which own the sessions. These may come and go on several threads.
    void addSession(TQXSession& session) { sessions.append(&session); }
    void removeSession(const TQXSession& session);
    std::mutex& getSessionsMutex() { return sessionsMutex; }

private:
    bool isListed(const IQXDataProvider& dataProvider) const;

    std::mutex sessionsMutex;
    // Declared in this order: sessions need their provider to the end, providers their plug-in.
    TExtensionRegistry registry;
    TQXContainer<IQXSession, TQXSession> sessions{false};
    TQXContainer<IQXProvider, TQXProvider> providers;
    std::function<bool(const IQXSession&)> placeQuestion;
};
