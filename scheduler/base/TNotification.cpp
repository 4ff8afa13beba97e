/*
 * Delivers notifications to registered handlers, at once or later. send() walks the handlers in
 * order of their ids and fires each event directly, unless the handler is locked, in which case a
 * clone waits in that handler's queue until unlock() or check() delivers it or flush() drops it.
 * Disabled handlers are passed over. Events run while the manager's section is held, so another
 * thread that sends or registers waits for them to end.
 */
#include "scheduler/base/TNotification.h"

#include <algorithm>
#include <mutex>
#include <utility>

using Guard = std::lock_guard<XPCriticalSection>;

TNotificationHandler::TNotificationHandler(const TNotificationHandler& other) : exempt_(other.exempt_) {
    *this = other;
}

TNotificationHandler& TNotificationHandler::operator=(const TNotificationHandler& other) {
    if (this == &other) return *this;
    manager_ = other.manager_;
    id_ = other.id_;
    exempt_ = other.exempt_;
    locked_ = other.locked_.load();
    disabled_ = other.disabled_.load();
    queue_.clear();
    for (const auto& notification : other.queue_) queue_.emplace_back(notification->clone());
    return *this;
}

int TNotificationHandler::getLevel() const { return manager_ ? manager_->getLevel() : 0; }

void TNotificationHandler::fireEvent(const TNotification& notification) const {
    onBeforeEvent();
    onEvent(notification);
    onAfterEvent();
}

TNotificationManager::TNotificationManager(const TNotificationManager& other) { *this = other; }

TNotificationManager& TNotificationManager::operator=(const TNotificationManager& other) {
    if (this == &other) return *this;
    // The copies are made under the other's section and swapped in under this one's, so the
    // assignment does not hold both at once.
    std::vector<Handler> copies;
    {
        const Guard guard(other.section_);
        for (const Handler& handler : other.handlers_)
            copies.push_back(std::make_shared<TNotificationHandler>(*handler));
        nextId_ = other.nextId_;
        level_ = other.level_.load();
    }
    for (const Handler& handler : copies) handler->manager_ = this;
    const Guard guard(section_);
    handlers_.swap(copies);
    return *this;
}

int TNotificationManager::registerHandler(TNotificationHandler* handler) {
    const Guard guard(section_);
    handler->manager_ = this;
    handler->id_ = nextId_++;
    // The manager owns the handler from here on, so the caller must not delete it. Ids only grow,
    // so appending keeps the list sorted, as the binary search in handlerFrom() needs.
    handlers_.emplace_back(handler);
    return handler->id_;
}

void TNotificationManager::unregisterHandler(int id) {
    Handler removed; // deleted without the lock, or when its event ends
    const Guard guard(section_);
    const auto found =
        std::find_if(handlers_.begin(), handlers_.end(), [id](const Handler& h) { return h->id_ == id; });
    if (found == handlers_.end()) return;
    removed = std::move(*found);
    handlers_.erase(found);
}

const TNotificationHandler* TNotificationManager::findHandler(int id) const {
    const Handler handler = handlerFrom(id);
    // handlerFrom() may return the next handler instead, hence the second look at the id.
    return handler && handler->id_ == id ? handler.get() : nullptr;
}

// The handler with that id or the next one. Walking by ids stands handlers that come and go meanwhile.
TNotificationManager::Handler TNotificationManager::handlerFrom(int id) const {
    const auto found = std::lower_bound(handlers_.begin(), handlers_.end(), id,
                                        [](const Handler& h, int wanted) { return h->id_ < wanted; });
    return found == handlers_.end() ? nullptr : *found;
}

void TNotificationManager::send(const TNotification& notification) {
    const Guard guard(section_);
    // Counts the running sends, nested ones included; the destructor takes the count back even
    // when a handler throws.
    struct Level {
        std::atomic<int>& count;
        explicit Level(std::atomic<int>& running) : count(running) { ++count; }
        ~Level() { --count; }
    } const level(level_);

    // The local pointer keeps a handler alive that unregisters itself in its event. With the ids
    // 1, 2 and 5, the search for 3 then still finds 5.
    for (Handler handler = handlerFrom(0); handler; handler = handlerFrom(handler->id_ + 1)) {
        // Tested before the lock, so a disabled handler misses the notification for good.
        if (handler->disabled_) continue;
        if (handler->locked_)
            handler->queue_.emplace_back(notification.clone());
        else
            handler->fireEvent(notification);
    }
}

template <class Action>
void TNotificationManager::forSelected(int id, bool all, Action action) {
    // An id names one handler, exempt or not, and an unknown id does nothing; -1 means the whole
    // list, without the exempt ones unless all is set.
    if (id != -1) {
        const Handler handler = handlerFrom(id);
        if (handler && handler->id_ == id) action(*handler);
        return;
    }
    for (Handler handler = handlerFrom(0); handler; handler = handlerFrom(handler->id_ + 1))
        if (all || !handler->exempt_) action(*handler);
}

// Each notification leaves the queue before it is fired, so a handler that checks again gets the next one.
void TNotificationManager::deliverQueue(TNotificationHandler& handler) {
    while (!handler.queue_.empty()) {
        const std::unique_ptr<TNotification> notification = std::move(handler.queue_.front());
        handler.queue_.pop_front();
        notification->queued_ = true;
        handler.fireEvent(*notification);
    }
}

void TNotificationManager::lock(int id, bool all) {
    forSelected(id, all, [](TNotificationHandler& handler) { handler.locked_ = true; });
}

void TNotificationManager::unlock(int id, bool all) {
    const Guard guard(section_);
    forSelected(id, all, [this](TNotificationHandler& handler) {
        // Cleared first, so what is sent during the delivery is fired directly instead of joining
        // the queue.
        handler.locked_ = false;
        deliverQueue(handler);
    });
}

void TNotificationManager::check(int id, bool all) {
    const Guard guard(section_);
    forSelected(id, all, [this](TNotificationHandler& handler) { deliverQueue(handler); });
}

void TNotificationManager::flush(int id, bool all) {
    const Guard guard(section_);
    forSelected(id, all, [](TNotificationHandler& handler) { handler.queue_.clear(); });
}

void TNotificationManager::disable(int id, bool all) {
    // What already waits in the queue stays there and can still be delivered.
    forSelected(id, all, [](TNotificationHandler& handler) { handler.disabled_ = true; });
}

void TNotificationManager::enable(int id, bool all) {
    forSelected(id, all, [](TNotificationHandler& handler) { handler.disabled_ = false; });
}
