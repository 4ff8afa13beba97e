#pragma once
// A small plan that takes a moment to solve, and the wait for its schedules.

#include "scheduler/ui/tests/support/Program.h"

// Three jobs that one resource does one after the other.
inline void addShop(QXUISession& session) {
    IQXProject& project = *session.getProject();
    IQXResource& resource = project.createResource(nullptr);
    resource.setName("Lathe");
    for (const auto& [name, duration] : {std::pair("Cut", 3), {"Drill", 2}, {"Polish", 4}}) {
        IQXJob& job = project.createJob(nullptr);
        job.setName(name);
        job.getSlots().getAt(durationSlot)->setValue(TIValue(duration));
        job.attachResource(resource, true, nullptr, nullptr);
    }
    project.getMainJob().getSlots().getAt(finishSlot)->setValue(TIValue(TIInt{0, 9}));
}

inline void waitForSearch(QXUISession& session) {
    ASSERT_TRUE(QTest::qWaitFor([&] { return !session.isSearching(); }, 30000));
}
