#include "scheduler/base/tests/plugins/Journal.h"

#ifndef PLUGIN_VERSION
#define PLUGIN_VERSION 2
#endif
#ifndef PLUGIN_LOADS
#define PLUGIN_LOADS true
#endif
#ifndef PLUGIN_UNLOADS
#define PLUGIN_UNLOADS true
#endif
#ifndef PLUGIN_OBJECT
#define PLUGIN_OBJECT true
#endif

namespace {

class Plugin : public TExtension {
public:
    explicit Plugin(std::vector<std::string>& journal) : journal_(journal) { name = PLUGIN_NAME; }
    ~Plugin() override { write("deleted"); }
    bool onLoad() override { return write("loads"), PLUGIN_LOADS; }
    bool onUnload() override { return write("unloads"), PLUGIN_UNLOADS; }

private:
    std::vector<std::string>& journal_;
    void write(const char* event) { journal_.push_back(PLUGIN_NAME " " + std::string(event)); }
};

} // namespace

extern "C" int getSpecVersion() { return PLUGIN_VERSION; }
extern "C" TExtension* getExtension(const TExtensionData* data) {
    return PLUGIN_OBJECT ? new Plugin(*data->journal) : nullptr;
}
