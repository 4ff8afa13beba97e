/*
 * Gives typed numbers and intervals to the parser and compares either the canonical text or the
 * code and place of the mistake. A successful parse rewrites its argument, but with true as second
 * argument, or after a mistake, the text stays as typed. Mistakes arrive through the last error,
 * whose message text comes from files loaded beforehand.
 */
#include "scheduler/base/TIValueParser.h"

#include "scheduler/base/TError.h"

#include <gtest/gtest.h>

TEST(TIValueParser, CanonicalTexts) {
    struct Row {
        const char *typed, *canonical;
    };
    // Separators between digits vanish, a missing bound becomes the limit of 1e19 with its sign,
    // and text behind a line break is dropped.
    const Row rows[] = {
        {"   ", "   "},    {"1_000.5", "1000.5"}, {"1 000", "1000"},    {"+5", "5"},
        {".5", "0.5"},     {"5.", "5.0"},         {"2E3", "2e3"},       {"-1`000.2_5e-3", "-1000.25e-3"},
        {"1, 2", "[1,2]"}, {"[,5]", "[-1e19,5]"}, {"[1,]", "[1,1e19]"}, {"[ 1 , 2 ]", "[1,2]"},
        {"\"7\"", "7"},    {"3\nrest", "3"},      {"5.e2", "5.0e2"},
    };
    for (const Row& row : rows) {
        dstring text = row.typed;
        EXPECT_TRUE(TIValueParser().parse(text, true));
        EXPECT_EQ(text, row.typed);
        EXPECT_TRUE(TIValueParser().parse(text));
        EXPECT_EQ(text, row.canonical) << row.typed;
    }
}

TEST(TIValueParser, MistakesAndTheirPlaces) {
    struct Row {
        const char* typed;
        int code;
        const char* marked;
    };
    // The mark ^ stands where something is missing, » before a character that is not allowed
    // there. Since a blank may separate digits, "[1 2]" holds one number, and the comma is missed
    // only at the bracket.
    const Row rows[] = {
        {"[1 2]", 1, "[1 2^]"}, {"[x", 2, "[^x"},        {"[1,2", 3, "[1,2^"},  {"[1,,2]", 4, "[1,^,2]"},
        {"1 x", 5, "1 »x"},     {"1._5", 6, "1.»_5"},    {".x", 7, ".^x"},      {"_1", 8, "»_1"},
        {"-x", 9, "-^x"},       {"1e5_0", 10, "1e5»_0"}, {"1__0", 11, "1_»_0"}, {"10_", 12, "10_»"},
        {"1e_5", 13, "1e»_5"},  {"1e", 14, "1e^"},       {"x", 15, "^x"},       {"1,", 9, "1,^"},
        {"1.2.3", 5, "1.2».3"},
    };
    loadMessages(TEST_DATA "/../..");
    for (const Row& row : rows) {
        dstring text = row.typed;
        EXPECT_FALSE(TIValueParser().parse(text)) << row.typed;
        EXPECT_EQ(text, row.typed);
        TErrorPtr error = getLastError();
        ASSERT_TRUE(error);
        EXPECT_EQ(error->module, "IVPARSER");
        EXPECT_EQ(error->messageId, row.code) << row.typed;
        EXPECT_EQ(error->argument, row.marked);
        // The error is handed over here, so its fields have to be checked first.
        EXPECT_GT(parseLastError(std::move(error)).find(row.marked), 0);
    }
}
