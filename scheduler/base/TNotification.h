#pragma once

#include "scheduler/base/XPCriticalSection.h"

#include <atomic>
#include <deque>
#include <memory>
#include <vector>

class TNotificationManager;

// News that handlers receive. Derived classes carry what happened and clone themselves.
class TNotification {
public:
    virtual ~TNotification() = default;
    virtual TNotification* clone() const { return new TNotification(*this); }

    bool isQueued() const { return queued_; } // it comes from a handler's queue, not from a running send

private:
    friend class TNotificationManager;
    bool queued_ = false;
};

// Receives notifications at once, or, while it is locked, keeps copies in a queue until somebody checks or unlocks
// it. A disabled handler gets and keeps nothing.
class TNotificationHandler {
public:
    explicit TNotificationHandler(bool exempt = false) : exempt_(exempt) {}
    TNotificationHandler(const TNotificationHandler& other);
    TNotificationHandler& operator=(const TNotificationHandler& other);
    virtual ~TNotificationHandler() = default;
    virtual void onBeforeEvent() const {}
    virtual void onEvent(const TNotification&) const {}
    virtual void onAfterEvent() const {}

    int getLevel() const; // the number of sends running

private:
    friend class TNotificationManager;

    const TNotificationManager* manager_ = nullptr;
    int id_ = 0;
    bool exempt_; // left out of operations on all handlers
    std::atomic<bool> locked_ = false;
    std::atomic<bool> disabled_ = false;
    std::deque<std::unique_ptr<TNotification>> queue_;

    void fireEvent(const TNotification& notification) const;
};

// Owns the handlers. A worker thread may send while the window locks its handlers and checks them from a timer;
// one recursive lock keeps deliveries apart, and a handler may send, check or unregister from within its event.
class TNotificationManager {
public:
    TNotificationManager() = default;
    TNotificationManager(const TNotificationManager& other);
    TNotificationManager& operator=(const TNotificationManager& other);

    int registerHandler(TNotificationHandler* handler); // takes ownership; returns the handler's id
    void unregisterHandler(int id);
    void send(const TNotification& notification);
    int getLevel() const { return level_; }

    // For the handler with that id; -1 means every handler, the exempt ones only when `all` is set.
    void lock(int id, bool all = false);   // queue from now on
    void unlock(int id, bool all = false); // deliver the queue, then at once again
    void check(int id, bool all = false);  // deliver the queue
    void flush(int id, bool all = false);  // drop the queue
    void disable(int id, bool all = false);
    void enable(int id, bool all = false);

protected:
    const TNotificationHandler* findHandler(int id) const;

private:
    using Handler = std::shared_ptr<TNotificationHandler>; // kept alive while it handles an event

    std::vector<Handler> handlers_; // in the order of their ids
    mutable XPCriticalSection section_;
    int nextId_ = 0;
    std::atomic<int> level_ = 0;

    Handler handlerFrom(int id) const;
    template <class Action>
    void forSelected(int id, bool all, Action action);
    void deliverQueue(TNotificationHandler& handler);
};
