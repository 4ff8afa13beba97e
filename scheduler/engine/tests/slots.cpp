/*
 * Pins the number of operations between two members of the engine's interfaces, so adding or
 * removing one between them fails the test.
 */
#include "scheduler/base/tests/support/slots.h"
#include "scheduler/engine/engine.h"

#include <gtest/gtest.h>

TEST(Slots, OperationsKeepTheirPlaces) {
    EXPECT_EQ(countOperations(&IQXEScheduler::QXIGetStandardJobClass, &IQXEScheduler::SetAbortProc), 29);
    EXPECT_EQ(countOperations(&IQXEStruct::QXIAddSlot, &IQXEStruct::CheckFHC), 5);
    EXPECT_EQ(countOperations(static_cast<void (IQXEJob::*)(int)>(&IQXEJob::SetStartValue), &IQXEJob::ForEachResource),
              20);
}
