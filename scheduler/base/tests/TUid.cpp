/*
 * Checks identifiers of 16 bytes, of which there are two kinds: named ones, made from four given
 * numbers, and unique ones, which are generated. The tests cover their texts, their bytes in
 * memory and their order, and make sure that generated ones don't repeat, not even in a child
 * process.
 */
#include "scheduler/base/TUid.h"

#include "scheduler/base/TIValueFormat.h"

#include <cstring>
#include <gtest/gtest.h>
#include <set>
#include <sys/wait.h>
#include <unistd.h>

TEST(TUid, NamedIdentifiers) {
    const TUid id(1, 1, 0, 1);
    const char* text = "{00000001-0001-3000-8000-000000000001}";
    EXPECT_EQ(id.asString(), text);
    EXPECT_EQ(TUid(text), id);
    EXPECT_EQ(dstring(id), text);
    EXPECT_TRUE(id.isNamed());
    // The top digit of the third group is taken by the 3 of named identifiers, so only the lower
    // twelve bits of 0x1234 remain.
    EXPECT_EQ(TUid(5, 22, 0x1234, 1).getType3(), 0x234);
    EXPECT_EQ(TUid(5, 22, 0x1234, 1).getType2(), 22);
    EXPECT_EQ(id.getSpace(), 0u);

    const TUid::uid_t stored = TUid(0x01020304, 0x0506, 0, 0xA0B0C0D0);
    // The first three fields are stored with their lowest byte first, the last number in the order
    // it is written.
    const unsigned char bytes[] = {4, 3, 2, 1, 6, 5, 0, 0x30, 0x80, 0, 0, 0, 0xA0, 0xB0, 0xC0, 0xD0};
    EXPECT_EQ(std::memcmp(&stored, bytes, 16), 0);
}

TEST(TUid, Texts) {
    // The last text is one digit short. The identifier starts with a value to show that a failed
    // reading clears it.
    for (const char* nil : {"", "0", "{0}", "{00000001-0001-3000-8000-00000000001}"}) {
        TUid id(1, 1, 0, 1);
        EXPECT_FALSE(id.asString(nil));
        EXPECT_TRUE(id.isEmpty());
    }
    EXPECT_TRUE(TUid(static_cast<const char*>(nullptr)).isEmpty());
    EXPECT_EQ(TUid().asString(), "{0}");
    const TIValueFormat database(false, "'", "", "'");
    EXPECT_EQ(TUid().asString(&database), "'00000000000000000000000000000000'");

    TUid id;
    id.generateUnique();
    EXPECT_EQ(TUid(id.asString(&database), &database), id);
    EXPECT_EQ(TUid(id.asString().upper()), id);
}

TEST(TUid, UniqueIdentifiers) {
    std::set<TUid> all;
    for (int i = 0; i < 1000; ++i) {
        TUid id;
        id.generateUnique();
        EXPECT_FALSE(id.isNamed());
        // Position 15 follows the brace, eight digits, a hyphen, four digits and another hyphen.
        // It holds the digit that is 3 in named identifiers.
        EXPECT_EQ(id.asString()[15], '4');
        all.insert(id);
    }
    EXPECT_EQ(all.size(), 1000u);
    // The order goes by number: compared byte by byte, 256 would come first because its lowest
    // byte is 0.
    EXPECT_LT(TUid(1, 9, 9, 9), TUid(256, 0, 0, 0));
}

TEST(TUid, AChildProcessMakesIdentifiersOfItsOwn) {
    const auto make = [] {
        TUid id;
        id.generateUnique();
        return id;
    };
    // Starts the generator before the fork, so that the child inherits whatever state it keeps.
    make();
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    if (const pid_t child = fork(); child == 0) {
        const TUid id = make();
        // Ends the child at once, so it neither returns into the test run nor runs exit handlers.
        _exit(write(ends[1], &id, sizeof id) != sizeof id);
    } else {
        const TUid own = make();
        TUid others;
        ASSERT_EQ(read(ends[0], &others, sizeof others), ssize_t(sizeof others));
        waitpid(child, nullptr, 0);
        EXPECT_NE(own, others);
    }
    for (const int end : ends) close(end);
}
