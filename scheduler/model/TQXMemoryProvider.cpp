/*
 * Fills in the provider's identity, creates projects on the heap and exports the C functions
 * through which a host obtains the provider.
 */
#include "scheduler/model/TQXMemoryProvider.h"

#include "scheduler/model/TQXProject.h"

#include <new>

TQXMemoryProvider::TQXMemoryProvider() {
    id = memoryProvider;
    name = "Memory Provider";
    descr = "Provider which holds all data in memory structs";
}

IQXProject& TQXMemoryProvider::createProject(IQXSession& session) { return *new TQXProject(session); }

extern "C" int getSpecVersion() { return 2; }
// A failed allocation of the provider gives null instead of std::bad_alloc.
extern "C" TExtension* getExtension(const TExtensionData*) { return new (std::nothrow) TQXMemoryProvider; }
