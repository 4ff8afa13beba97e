#include "scheduler/base/TError.h"
#include "scheduler/base/TNotification.h"
#include "scheduler/base/dstring.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>
#include <vector>

TEST(Sharing, TwoThreadsCopyAndChangeTheSameNames) {
    std::vector<dstring> names;
    for (int i = 0; i < 50; ++i) names.push_back("a name that is long enough to be shared " + dstring(i));
    const auto work = [](std::vector<dstring> own) {
        for (int round = 0; round < 2000; ++round) {
            std::vector<dstring> copies = own;
            for (dstring& copy : copies) copy += 'x';
            copies = own;
            own[round % own.size()] = copies[(round + 1) % own.size()];
        }
    };
    std::thread search(work, names);
    std::thread window(work, names);
    search.join();
    window.join();
    for (int i = 0; i < 50; ++i) EXPECT_EQ(names[i], "a name that is long enough to be shared " + dstring(i));
}

namespace {

struct News : TNotification {
    dstring text;
    explicit News(const dstring& t) : text(t) {}
    News* clone() const override { return new News(*this); }
};

struct Counter : TNotificationHandler {
    std::atomic<int>& heard;
    explicit Counter(std::atomic<int>& count) : heard(count) {}
    void onEvent(const TNotification& notification) const override {
        if (dynamic_cast<const News&>(notification).text == "found") ++heard;
    }
};

} // namespace

TEST(Sharing, AWorkerSendsWhileTheWindowChecks) {
    constexpr int count = 5000;
    std::atomic<int> heard = 0;
    std::atomic<bool> done = false;
    TNotificationManager manager;
    const int id = manager.registerHandler(new Counter(heard));
    manager.lock(id);
    std::thread worker([&] {
        const News news("found");
        for (int i = 0; i < count; ++i) manager.send(news);
        done = true;
    });
    while (!done) {
        manager.check(id);
        manager.unlock(id);
        manager.lock(id);
        const int other = manager.registerHandler(new TNotificationHandler());
        manager.unregisterHandler(other);
    }
    worker.join();
    manager.unlock(id);
    EXPECT_EQ(heard, count);
}

TEST(Sharing, ErrorsAndMessages) {
    std::atomic<bool> done = false;
    std::thread worker([&] {
        for (int i = 0; i < 5000; ++i) setLastError("QXVM", i);
        done = true;
    });
    while (!done) {
        const TErrorPtr error = getLastError();
        EXPECT_TRUE(!error || error->module == "QXVM");
        loadMessage("QXVM", 1);
        loadMessages("");
    }
    worker.join();
}

TEST(Sharing, CriticalSectionCountsItsEntries) {
    XPCriticalSection section;
    std::atomic<bool> entered = false;
    section.enter();
    section.enter();
    std::thread other([&] {
        section.leave(); // has not entered
        section.enter();
        entered = true;
        section.leave();
    });
    section.leave();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_FALSE(entered);
    section.leave();
    other.join();
    EXPECT_TRUE(entered);
    section.leave();
    section.enter();
    section.leave();
}
