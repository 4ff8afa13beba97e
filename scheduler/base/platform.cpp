#include "scheduler/base/platform.h"

#include "scheduler/base/text.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <link.h>
#include <pthread.h>
#include <pwd.h>
#include <set>
#include <string>
#include <sys/random.h>
#include <sys/resource.h>
#include <unistd.h>

namespace files = std::filesystem;

LibraryHandle XPLoadLibrary(const dstring& name) { return dlopen(name.str(), RTLD_NOW | RTLD_LOCAL); }

// A look-up also finds what the libraries it is linked with define; those don't count.
void* XPGetAddress(LibraryHandle library, const dstring& name) {
    void* address = library ? dlsym(library, name.str()) : nullptr;
    link_map* own = nullptr;
    link_map* definer = nullptr;
    Dl_info info;
    if (!address || dlinfo(library, RTLD_DI_LINKMAP, &own) != 0) return nullptr;
    if (dladdr1(address, &info, reinterpret_cast<void**>(&definer), RTLD_DL_LINKMAP) == 0) return nullptr;
    return definer == own ? address : nullptr;
}

bool XPFreeLibrary(LibraryHandle library) { return library && dlclose(library) == 0; }

dstring XPGetUserName() { return XPGetUserName(geteuid()); }

dstring XPGetUserName(unsigned id) {
    std::array<char, 4096> texts;
    passwd record;
    passwd* found = nullptr;
    getpwuid_r(id, &record, texts.data(), texts.size(), &found);
    return found ? dstring(found->pw_name) : dstring();
}

void XPGetCurrentTime(unsigned char* eightBytes) {
    using Steps = std::chrono::duration<std::uint64_t, std::ratio<1, 10'000'000>>;
    constexpr std::uint64_t from1601To1970 = 116'444'736'000'000'000;
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    std::uint64_t steps = std::chrono::duration_cast<Steps>(now).count() + from1601To1970;
    for (int i = 0; i < 8; ++i, steps >>= 8) eightBytes[i] = static_cast<unsigned char>(steps);
}

void XPGetMacAddress(unsigned char* sixBytes) {
    std::error_code error;
    std::set<files::path> adapters;
    for (files::directory_iterator i("/sys/class/net", error), end; !error && i != end; i.increment(error))
        adapters.insert(i->path());
    for (const files::path& adapter : adapters) {
        std::string address;
        std::ifstream(adapter / "address") >> address;
        if (address.size() != 17 || address == "00:00:00:00:00:00") continue;
        for (int i = 0; i < 6; ++i) sixBytes[i] = x2c(address.c_str() + 3 * i);
        return;
    }
}

namespace {

struct Niceness {
    XPPriority priority;
    int nice;
};
constexpr Niceness niceness[] = {{ppRealtime, -20}, {ppHigh, -10},       {ppAboveNormal, -5},
                                 {ppNormal, 0},     {ppBelowNormal, 10}, {ppIdle, 19}};

} // namespace

// The system keeps a priority for each thread; new threads take that of their maker.
bool XPSetPriority(XPPriority priority) {
    const auto* chosen = std::find_if(std::begin(niceness), std::end(niceness),
                                      [priority](const Niceness& n) { return n.priority == priority; });
    if (chosen == std::end(niceness)) return false;
    std::error_code error;
    bool done = true;
    for (files::directory_iterator i("/proc/self/task", error), end; !error && i != end; i.increment(error)) {
        const auto thread = id_t(leadingInt(i->path().filename().c_str()));
        if (setpriority(PRIO_PROCESS, thread, chosen->nice) != 0 && errno != ESRCH) done = false;
    }
    return done && !error;
}

XPPriority XPGetPriority() {
    errno = 0;
    const int nice = getpriority(PRIO_PROCESS, 0);
    if (nice == -1 && errno != 0) return ppUnknown;
    const auto distance = [nice](const Niceness& n) { return std::abs(n.nice - nice); };
    return std::min_element(std::begin(niceness), std::end(niceness),
                            [&](const Niceness& a, const Niceness& b) { return distance(a) < distance(b); })
        ->priority;
}

int XPGetProcessId() { return getpid(); }

// The system gives random bytes for many identifiers nearly as fast as for one. A child process begins with bytes of
// its own, or its identifiers would be those of its parent.
void XPUuidCreate(XPUuid* id) {
    static thread_local std::array<XPUuid, 16> drawn;
    static thread_local std::size_t left = 0;
    static const int atFork = pthread_atfork(nullptr, nullptr, [] { left = 0; });
    if (left == 0 || atFork != 0) {
        while (getrandom(drawn.data(), sizeof drawn, 0) != ssize_t(sizeof drawn)) {
        } // only a signal can interrupt it
        left = drawn.size();
    }
    *id = drawn[--left];
    id->field3 = std::uint16_t((id->field3 & 0x0FFF) | 0x4000);
    id->bytes[0] = std::uint8_t((id->bytes[0] & 0x3F) | 0x80);
}

void XPUuidCreateNil(XPUuid* id) { *id = {}; }

void XPUuidToString(const XPUuid* id, char* out) {
    out += std::sprintf(out, "%08x-%04x-%04x-", unsigned(id->field1), id->field2, id->field3);
    for (int i = 0; i < 8; ++i) {
        if (i == 2) *out++ = '-';
        c2x(out, id->bytes[i]);
        out += 2;
    }
    *out = 0;
}

bool XPUuidFromString(const char* text, XPUuid* id) {
    constexpr const char* form = "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx";
    if (!text || std::strlen(text) != std::strlen(form)) return false;
    for (int i = 0; form[i]; ++i)
        if (form[i] == '-' ? text[i] != '-' : !std::strchr("0123456789abcdefABCDEF", text[i])) return false;
    id->field1 = x2l(text);
    id->field2 = x2s(text + 9);
    id->field3 = x2s(text + 14);
    for (int i = 0; i < 8; ++i) id->bytes[i] = x2c(text + 19 + 2 * i + (i >= 2));
    return true;
}

int XPUuidCompare(const XPUuid* a, const XPUuid* b) { return *a == *b ? 0 : *a < *b ? -1 : 1; }
bool XPUuidEqual(const XPUuid* a, const XPUuid* b) { return *a == *b; }
bool XPUuidIsNil(const XPUuid* id) { return *id == XPUuid(); }
