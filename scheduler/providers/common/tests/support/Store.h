/*
 * Opens a project through the extension entry point of whichever provider is linked in, and saves
 * or loads it at one place, handed over as the first session parameter. The provider is declared
 * before the session, so it outlives the session made from it.
 */
#pragma once

#include "scheduler/model/tests/support/StandInSession.h"

#include <memory>
#include <string>

extern "C" TExtension* getExtension(const TExtensionData*);

// A project of the provider that the program links, at a place.
struct Store {
    explicit Store(const std::string& place)
        : provider(static_cast<IQXDataProvider*>(getExtension(nullptr))), session(provider.get()) {
        auto* param = new TQXParam;
        param->value = place.c_str();
        session.params.append(param);
    }

    IQXProject& project() { return session.getProject(); }
    bool save() { return project().save(session.params); }
    bool load() {
        session.loading = true;
        const bool done = project().load(session.params);
        session.loading = false;
        return done;
    }
    std::string dump() { return TQXDump::of(project()); }

    std::unique_ptr<IQXDataProvider> provider;
    StandInSession session;
};
