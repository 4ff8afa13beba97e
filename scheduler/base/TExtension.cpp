#include "scheduler/base/TExtension.h"

#include "scheduler/base/paths.h"

#include <atomic>

namespace {

constexpr int protocolVersion = 2;
std::atomic<int> nextIndex = 0; // of all registries

// A loaded library, freed again unless it is kept.
class Library {
public:
    explicit Library(const dstring& file) : handle_(XPLoadLibrary(file)) {}
    ~Library() { XPFreeLibrary(handle_); }
    Library(const Library&) = delete;
    Library& operator=(const Library&) = delete;

    template <class Function>
    Function* find(const char* name) const {
        return reinterpret_cast<Function*>(XPGetAddress(handle_, name));
    }
    LibraryHandle keep() { return std::exchange(handle_, nullptr); }

private:
    LibraryHandle handle_;
};

} // namespace

void TExtensionRegistry::loadExtension(const dstring& file, const TExtensionData* data) {
    Library library(file);
    const auto getSpecVersion = library.find<int()>("getSpecVersion");
    if (!getSpecVersion || getSpecVersion() != protocolVersion) return;
    const auto getExtension = library.find<TExtension*(const TExtensionData*)>("getExtension");
    TExtension* extension = getExtension ? getExtension(data) : nullptr;
    if (!extension) return;

    extensions_.insertSorted(extension);
    extension->index = nextIndex++;
    extension->file = file;
    if (extension->onLoad()) {
        extension->loaded = true;
        extension->handle = library.keep();
        return;
    }

    // What stays is a description. The object is found by its address: many plug-ins share the nil identifier.
    const int place = extensions_.indexOf([extension](const TExtension& other) { return &other == extension; });
    extensions_.removeAt(place);
    extensions_.insert(place, new TExtension(*extension));
    delete extension; // while its library is still there
}

void TExtensionRegistry::loadExtensions(const dstring& folder, const dstring& prefix, const TExtensionData* data) {
    TFileNames files;
    files.findFiles(folder, prefix + "*.so", false);
    for (const dstring& file : files) loadExtension(file, data); // in the order of their names
}

void TExtensionRegistry::unloadExtensions() {
    extensions_.sort(TIndexCompare<TExtension>());
    for (int i = extensions_.getCount() - 1; i >= 0; --i) {
        TExtension* extension = extensions_.getAt(i);
        if (!extension->loaded || !extension->onUnload()) continue;
        const LibraryHandle handle = extension->handle;
        delete extensions_.removeAt(i);
        XPFreeLibrary(handle);
    }
}
