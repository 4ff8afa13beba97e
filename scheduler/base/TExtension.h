#pragma once

#include "scheduler/base/TILOArray.h"
#include "scheduler/base/TUid.h"
#include "scheduler/base/dstring.h"

#include <vector>

// The object through which a plug-in takes part. A plug-in library exports two functions with C linkage:
//
//     int getSpecVersion();                             // must return 2
//     TExtension* getExtension(const TExtensionData*);  // a new object, owned by the registry, or null
//
// A library that can't be loaded is passed over; with LD_DEBUG=libs the program tells why.
class TExtension {
public:
    TExtension() = default;
    TExtension(const TExtension&) = default;
    TExtension& operator=(const TExtension&) = default;
    virtual ~TExtension() = default;
    virtual bool operator==(const TExtension& other) const { return uid == other.uid; }
    virtual bool operator<(const TExtension& other) const { return uid < other.uid; }
    virtual bool onLoad() { return true; }   // false: the library is unloaded again, its description stays
    virtual bool onUnload() { return true; } // false: the plug-in stays loaded

    const TUid& getUid() const { return uid; }
    const dstring& getName() const { return name; }
    const dstring& getDescr() const { return descr; }
    const dstring& getError() const { return error; }
    const dstring& getFile() const { return file; }
    int getIndex() const { return index; } // running number in the order of loading
    LibraryHandle getHandle() const { return handle; }
    bool isLoaded() const { return loaded; }

protected:
    int version = 0;
    TUid uid;
    dstring name;
    dstring descr;
    dstring error;
    std::vector<TUid> records;

private:
    friend class TExtensionRegistry;
    dstring file;
    int index = 0;
    LibraryHandle handle = nullptr;
    bool loaded = false;
};

struct TExtensionData; // passed through to each plug-in

// Loads plug-ins and keeps their objects in the order of their identifiers.
class TExtensionRegistry {
public:
    void loadExtension(const dstring& file, const TExtensionData* data = nullptr);
    void loadExtensions(const dstring& folder, const dstring& prefix, const TExtensionData* data = nullptr);
    void unloadExtensions(); // in the reverse order of loading

    TILOArray<TExtension>& getExtensions() { return extensions_; }
    const TILOArray<TExtension>& getExtensions() const { return extensions_; }

private:
    TILOArray<TExtension> extensions_;
};
