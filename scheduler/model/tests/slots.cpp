/*
 * Counts the operations from a first to a last one in five interfaces, so that one added or
 * removed in between fails the test.
 */
#include "scheduler/base/tests/support/slots.h"
#include "scheduler/model/IQXVM.h"
#include "scheduler/model/TQXDataProvider.h"
#include "scheduler/model/model.h"

#include <gtest/gtest.h>

TEST(Slots, OperationsKeepTheirPlaces) {
    using MainJob = const IQXJob& (IQXProject::*)() const;
    using Goal = IQXStatement* (IQXProject::*)(const dstring&);
    // The casts choose one overload each, since the bare name of an overloaded member does not say
    // which is meant.
    EXPECT_EQ(countOperations(MainJob(&IQXProject::getMainJob), Goal(&IQXProject::findGoal)), 185);
    using Provider = const IQXProvider& (IQXSession::*)() const;
    EXPECT_EQ(countOperations(Provider(&IQXSession::getProvider), &IQXSession::appendFrom), 54);
    EXPECT_EQ(countOperations(&IQXVM::initProviders, &IQXVM::initSessions), 11);
    EXPECT_EQ(countOperations(&IQXProvider::getID, &IQXProvider::initSessions), 14);
    EXPECT_EQ(countOperations(&IQXDataProvider::getID, &IQXDataProvider::destroyProject), 11);
}
