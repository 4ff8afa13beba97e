#pragma once

#include "scheduler/base/dstring.h"

#include <array>
#include <compare>
#include <cstdint>

// What the scheduler asks of the operating system, apart from files (paths.h, files.h) and boxes (boxes.h).
// Failures show as null handles, false and empty texts.

// Loaded libraries.
using LibraryHandle = void*;
LibraryHandle XPLoadLibrary(const dstring& name);
void* XPGetAddress(LibraryHandle library, const dstring& name); // only what this very library defines
bool XPFreeLibrary(LibraryHandle library);

// 100-nanosecond steps since 1 January 1601 UTC, the lowest byte first.
void XPGetCurrentTime(unsigned char* eightBytes);

// The address of the first network adapter; the bytes stay as they are when there is none.
void XPGetMacAddress(unsigned char* sixBytes);

// Priority of the whole process. Raising it may fail for lack of rights.
enum XPPriority : int {
    ppIdle = 0x40,
    ppBelowNormal = 0x4000,
    ppNormal = 0x20,
    ppAboveNormal = 0x8000,
    ppHigh = 0x80,
    ppRealtime = 0x100,
    ppUnknown = 255
};
bool XPSetPriority(XPPriority priority);
XPPriority XPGetPriority();
int XPGetProcessId();

// A login name, by default of whoever runs the process; empty when the system doesn't know it.
dstring XPGetUserName();
dstring XPGetUserName(unsigned id);

// Universally unique identifiers, stored with the lowest byte of each number first.
struct XPUuid {
    std::uint32_t field1 = 0;
    std::uint16_t field2 = 0;
    std::uint16_t field3 = 0;
    std::array<std::uint8_t, 8> bytes{};

    friend constexpr bool operator==(const XPUuid&, const XPUuid&) = default;
    friend constexpr auto operator<=>(const XPUuid&, const XPUuid&) = default;
};
static_assert(sizeof(XPUuid) == 16);

void XPUuidCreate(XPUuid* id); // at random, version 4
void XPUuidCreateNil(XPUuid* id);
void XPUuidToString(const XPUuid* id, char* out);    // 36 characters and a terminator
bool XPUuidFromString(const char* text, XPUuid* id); // false, and the record as it was, when malformed
int XPUuidCompare(const XPUuid* a, const XPUuid* b); // -1, 0 or 1
bool XPUuidEqual(const XPUuid* a, const XPUuid* b);
bool XPUuidIsNil(const XPUuid* id);
