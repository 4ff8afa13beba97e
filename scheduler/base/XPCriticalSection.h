#pragma once

#include <atomic>
#include <mutex>
#include <thread>

// The scheduler's lock. A thread that has entered may enter again and leaves as often; leaving without having
// entered does nothing. It works with std::lock_guard too.
class XPCriticalSection {
public:
    explicit XPCriticalSection(bool enterNow = false);
    XPCriticalSection(const XPCriticalSection&) = delete;
    XPCriticalSection& operator=(const XPCriticalSection&) = delete;
    ~XPCriticalSection();

    void enter();
    void leave();
    void lock() { enter(); }
    void unlock() { leave(); }

private:
    std::recursive_mutex mutex_;
    std::atomic<std::thread::id> owner_{};
    int entered_ = 0; // by the owner
    bool enteredAtStart_;
};
