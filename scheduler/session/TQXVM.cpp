/*
 * Turns the plug-ins of a folder into providers and leads the opening and closing of sessions
 * through them. A file names its provider by number; that provider makes the session and owns it,
 * while the list here merely refers to it. Both lists change together under the one mutex of this
 * object, which the providers lock themselves.
 */
#include "scheduler/session/TQXVM.h"

#include "scheduler/base/TFileStorage.h"
#include "scheduler/base/files.h"

#include <memory>

IQXVM& IQXVM::create() { return *new TQXVM; }
void IQXVM::destroy(IQXVM& vm) { delete &vm; }

// Plug-ins that store no projects are nobody's business here, and those of another folder may be listed already.
void TQXVM::initProviders(const dstring& folder) {
    registry.loadExtensions(folder, "qx");
    for (TExtension* extension : registry.getExtensions()) {
        auto* dataProvider = dynamic_cast<IQXDataProvider*>(extension);
        if (dataProvider && !isListed(*dataProvider)) providers.append(new TQXProvider(*dataProvider, *this));
    }
}

bool TQXVM::isListed(const IQXDataProvider& dataProvider) const {
    for (int i = 0; i < providers.getCount(); ++i)
        if (&providers.at(i)->getDataProvider() == &dataProvider) return true;
    return false;
}

void TQXVM::finiProviders() {
    // Providers hold references into their plug-ins, so they have to go before the plug-ins are
    // unloaded.
    providers.clear(true);
    registry.unloadExtensions();
}

const IQXProvider* TQXVM::findProvider(int id, int required, int excluded) const {
    for (const IQXProvider& provider : providers) {
        const int flags = provider.getFlags();
        // All required bits must be set and no excluded one: with required 3, flags of 1 fail, as
        // 1 & 3 is 1. Zeros for both accept any flags, and the first match wins.
        if (provider.getID() == id && (flags & required) == required && !(flags & excluded)) return &provider;
    }
    return nullptr;
}

IQXProvider* TQXVM::findProvider(int id, int required, int excluded) {
    // Without as_const this overload would call itself without end.
    return const_cast<IQXProvider*>(std::as_const(*this).findProvider(id, required, excluded));
}

// 0, which no provider has, for a file that can't be read or names none.
static int readProviderID(const dstring& path) {
    std::istringstream file = openText(path);
    if (!file) return 0;
    TFileStorage storage;
    storage.load(file);
    const TFSLines* lines = storage.find("PROVIDER");
    return lines ? TFSIniSection(*lines).getInt("ID", 0) : 0;
}

IQXSession* TQXVM::openSession(const dstring& path) {
    IQXProvider* provider = findProvider(readProviderID(path), 0, 0);
    if (!provider) return nullptr;
    IQXSession& session = provider->createSession();
    session.setName(path);
    return &session;
}

bool TQXVM::destroySession(const IQXSession& session) {
    {
        // The block ends the lock before the provider is called, which locks the same mutex; a
        // std::mutex can't be locked twice by one thread.
        const std::lock_guard lock(sessionsMutex);
        if (sessions.indexOf(&session) < 0) return false; // it may be gone already
    }
    return const_cast<IQXProvider&>(session.getProvider()).destroySession(session);
}

void TQXVM::initSessions() {
    for (IQXProvider& provider : providers) provider.initSessions();
}

void TQXVM::removeSession(const TQXSession& session) {
    // Takes no lock of its own, as TQXProvider::destroySession calls it with the mutex held.
    if (const int place = sessions.indexOf(&session); place >= 0) sessions.remove(place);
}

bool TQXProvider::mayOpenPlace(const IQXSession& session) const { return vm.mayOpenPlace(session); }

IQXSession& TQXProvider::createSession() {
    // Built before the lock is taken, so that other threads don't wait for it.
    auto made = std::make_unique<TQXSession>(*this, getDefaultParams());
    const std::lock_guard lock(vm.getSessionsMutex());
    vm.addSession(*made);
    return sessions.append(made.release());
}

bool TQXProvider::destroySession(const IQXSession& session) {
    // Stands above the lock because locals end in reverse order.
    std::unique_ptr<TQXSession> gone;
    const std::lock_guard lock(vm.getSessionsMutex()); // released first: the end of a session takes its time
    const int place = sessions.indexOf(&session);
    if (place < 0) return false;
    gone.reset(sessions.remove(place));
    vm.removeSession(*gone);
    return true;
}

void TQXProvider::initSessions() {
    while (sessions.getCount() > 0) destroySession(*sessions.getAt(sessions.getCount() - 1));
}
