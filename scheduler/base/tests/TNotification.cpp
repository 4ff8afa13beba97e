/*
 * Sends numbered notifications through a manager and compares what the handlers heard as one text.
 * A locked handler gets its notifications into a queue, from which they are delivered later, and a
 * disabled one misses them. Listener can also run a function after noting a number, which lets a
 * test call the manager from within a delivery.
 */
#include "scheduler/base/TNotification.h"

#include <functional>
#include <gtest/gtest.h>
#include <string>

namespace {

struct News : TNotification {
    int number;
    explicit News(int n) : number(n) {}
    // Copies the whole News, number included. The tests send temporaries, which are gone by the
    // time a queue is delivered.
    News* clone() const override { return new News(*this); }
};

// Writes down each notification, those from the queue with a "q".
struct Listener : TNotificationHandler {
    // Belongs to the test, which declares it before the manager so that it lives longer.
    std::string& heard;
    std::function<void(const News&)> then;
    explicit Listener(std::string& text, bool exempt = false) : TNotificationHandler(exempt), heard(text) {}
    void onEvent(const TNotification& notification) const override {
        const News& news = dynamic_cast<const News&>(notification);
        heard += (news.isQueued() ? "q" : "") + std::to_string(news.number) + " ";
        if (then) then(news);
    }
};

} // namespace

TEST(TNotification, LockedHandlersQueue) {
    std::string heard;
    TNotificationManager manager;
    const int id = manager.registerHandler(new Listener(heard));
    manager.lock(id);
    for (int i : {1, 2, 3}) manager.send(News(i));
    EXPECT_EQ(heard, "");
    manager.check(id);
    EXPECT_EQ(heard, "q1 q2 q3 ");
    manager.send(News(4));
    // Here -1 means all handlers. The flush drops 4 unheard, 5 waits in the queue until unlock
    // delivers it, and 6 arrives directly. 7 is lost for good, as enabling doesn't bring it back.
    manager.flush(-1);
    manager.send(News(5));
    manager.unlock(-1);
    manager.send(News(6));
    manager.disable(id);
    manager.send(News(7));
    manager.enable(id);
    manager.unlock(id);
    EXPECT_EQ(heard, "q1 q2 q3 q5 6 ");
}

TEST(TNotification, ExemptHandlers) {
    std::string exempt, usual;
    TNotificationManager manager;
    manager.registerHandler(new Listener(exempt, true));
    manager.registerHandler(new Listener(usual));
    // With false the lock passes over exempt handlers, so 1 still reaches one of them. With true
    // it holds them too, and 2 reaches nobody.
    manager.lock(-1, false);
    manager.send(News(1));
    manager.lock(-1, true);
    manager.send(News(2));
    EXPECT_EQ(exempt, "1 ");
    EXPECT_EQ(usual, "");
}

TEST(TNotification, HandlersMayActWithinTheirEvent) {
    std::string heard, others;
    TNotificationManager manager;
    auto* listener = new Listener(heard);
    const int id = manager.registerHandler(listener);
    manager.registerHandler(new Listener(others));
    int level = 0;
    listener->then = [&](const News& news) {
        level = std::max(level, listener->getLevel());
        // Only the first number sends another, otherwise this would never end. The second delivery
        // runs inside the first, which gives level 2.
        if (news.number == 1) manager.send(News(2));
    };
    manager.send(News(1));
    EXPECT_EQ(heard, "1 2 ");
    EXPECT_EQ(level, 2);
    EXPECT_EQ(manager.getLevel(), 0);

    // Checking again from within a delivery gives the next one, not the same.
    heard.clear();
    // An entry has to leave the queue before its delivery, or this call would deliver 3 again
    // without end.
    listener->then = [&](const News&) { manager.check(id); };
    manager.lock(id);
    for (int i : {3, 4}) manager.send(News(i));
    manager.check(id);
    EXPECT_EQ(heard, "q3 q4 ");

    // A handler that leaves doesn't take the turn of the next one.
    manager.unlock(id);
    others.clear();
    listener->then = [&](const News&) { manager.unregisterHandler(id); };
    manager.send(News(5));
    EXPECT_EQ(others, "5 ");
    // Numbers 0 and 1 were given before, and the one that was freed is not used again.
    EXPECT_EQ(manager.registerHandler(new Listener(heard)), 2);
}
