/*
 * Checks two kinds of strings: dstring, which grows as needed and shares its block with its copies
 * until one of them changes, and fstring, which has a fixed capacity and cuts what doesn't fit.
 * The tests concentrate on shared blocks, on texts that lie inside the string being changed, and
 * on limits such as null pointers, negative lengths and characters of several bytes.
 */
#include "scheduler/base/dstring.h"

#include "scheduler/base/fstring.h"

#include <gtest/gtest.h>
#include <sstream>

TEST(dstring, ChangingACopyLeavesTheOther) {
    const dstring a = "abc";
    dstring b = a;
    // The constant access matters: the other str allows writing, as used below, and so has to give
    // b a block of its own.
    EXPECT_EQ(std::as_const(b).str(), a.str()); // one block
    b += "x";
    EXPECT_EQ(a, "abc");
    EXPECT_EQ(b, "abcx");
    b = a;
    b[0] = 'X';
    b.str()[1] = 'Y';
    EXPECT_EQ(a, "abc");
    EXPECT_EQ(b, "XYc");
}

TEST(dstring, TextsFromInsideTheStringItself) {
    const dstring original = "0123456789abc";
    dstring s = original;
    // Adding a string to itself with += changes nothing, whether given as object or by its start.
    // A pointer further inside is added as usual: 13 characters plus the 10 from index 3 on.
    s += s;
    EXPECT_EQ(s, original);
    s += s.str();
    EXPECT_EQ(s, original);
    s += s.str() + 3;
    EXPECT_EQ(s, "0123456789abc3456789abc");
    // The source lies in the very block that is being replaced, so it must be read before that
    // block is given up.
    s = s.str() + 13;
    EXPECT_EQ(s, "3456789abc");
    s = s;
    EXPECT_EQ(s + s, "3456789abc3456789abc");
    EXPECT_EQ(s + s.str(), "3456789abc3456789abc");
}

TEST(dstring, GrowsAndShrinksAtEveryLength) {
    dstring grown;
    std::string expected;
    // Growing by single characters passes every length at which the storage may have to change.
    for (int i = 0; i < 9000; ++i) {
        grown += char('a' + i % 26);
        expected += char('a' + i % 26);
        ASSERT_EQ(grown.view(), expected);
    }
    for (unsigned n = 9000; n > 0; n -= 7) {
        grown.len(n);
        ASSERT_EQ(grown.view(), std::string_view(expected).substr(0, n));
        // n is unsigned and arrives at 5, from where subtracting 7 would wrap around to a huge
        // number instead of ending the loop.
        if (n < 7) break;
    }
}

TEST(dstring, Construction) {
    EXPECT_EQ(dstring(0), "0");
    // Written as a difference because 2147483648 alone doesn't fit an int.
    EXPECT_EQ(dstring(-2147483647 - 1), "-2147483648");
    EXPECT_EQ(dstring(4294967295u), "4294967295");
    EXPECT_EQ(dstring('\0'), "");
    EXPECT_EQ(dstring(static_cast<const char*>(nullptr)), "");
    EXPECT_EQ(dstring("abcdef", 3), "abc");
    EXPECT_EQ(dstring("ab", 5), "ab");
    EXPECT_EQ(dstring("abc", -1), "");
    EXPECT_TRUE(dstring() == static_cast<const char*>(nullptr));
}

TEST(dstring, Order) {
    EXPECT_GT(dstring("abc"), "ab");
    EXPECT_GE(dstring("ab"), dstring("ab"));
    EXPECT_FALSE(dstring("ab") > dstring("abc"));
    // Bytes count as unsigned; as a negative char this letter would come before z.
    EXPECT_GT(dstring("\xE0"), "z");
}

TEST(dstring, FindAndCut) {
    struct Cut {
        int from, to;
        const char* result;
    };
    // The end is not included: 1 to 3 gives bc. An end of -1 means the rest of the text, and a
    // start below 0 or an end too far is moved to the limit.
    for (const Cut& cut : {Cut{2, -1, "cdef"}, Cut{4, 2, ""}, Cut{-3, 100, "abcdef"}, Cut{1, 3, "bc"}, Cut{0, -5, ""}})
        EXPECT_EQ(dstring("abcdef").subString(cut.from, cut.to), cut.result) << cut.from << ' ' << cut.to;

    const dstring abc = "abc";
    EXPECT_EQ(abc.find("B", false), 1);
    EXPECT_EQ(abc.find('B', false), 1);
    EXPECT_EQ(abc.find("B"), -1);
    EXPECT_EQ(abc.find(""), 0);
    EXPECT_EQ(dstring().find(""), -1);
    // The result counts bytes, not letters: ö and ß take two each, which makes 8.
    EXPECT_EQ(dstring("Größe ÄNDERN").find("ändern", false), 8);
}

TEST(dstring, TrimKeepsLettersOfEveryLanguage) {
    EXPECT_EQ(dstring(" \t\xC4rger\xE9\r\n").trim(), "\xC4rger\xE9");
    EXPECT_EQ(dstring("  проект ").trim(), "проект");
    EXPECT_EQ(dstring("  ").trim(), "");
    EXPECT_EQ(dstring(" a b ").trimLeft(), "a b ");
    EXPECT_EQ(dstring(" a b ").trimRight(), " a b");
}

// getToken treats a run of any of the delimiters as one gap, whereas getLine splits at the whole
// delimiter and keeps empty pieces. The token carries the place from call to call.
std::string pieces(const dstring& text, const dstring& delimiters, bool skipRuns) {
    std::string all;
    dstring::token t;
    while (skipRuns ? text.getToken(t, delimiters) : text.getLine(t, delimiters)) (all += t.value.view()) += '|';
    return all;
}

TEST(dstring, Pieces) {
    EXPECT_EQ(pieces("a\n\nb", "\n", false), "a||b|");
    EXPECT_EQ(pieces("x\n", "\n", false), "x|");
    EXPECT_EQ(pieces("a\r\nb\r\n", "\r\n", false), "a|b|");
    EXPECT_EQ(pieces("", "\n", false), "");
    EXPECT_EQ(pieces("  a,b  ", " ,", true), "a|b|");
    EXPECT_EQ(pieces("a b", "", true), "a b|");
}

TEST(dstring, LinesOfAStream) {
    const std::string longLine(100000, 'x');
    std::istringstream in(longLine + "\n\nlast");
    dstring line;
    ASSERT_TRUE(line.getLine(in));
    EXPECT_EQ(line.view(), longLine);
    line = "kept ";
    ASSERT_TRUE(line.getLine(in));
    // getLine adds to the string instead of replacing it, so an empty line counts as read but
    // changes nothing.
    EXPECT_EQ(line, "kept ");
    ASSERT_TRUE(line.getLine(in));
    EXPECT_EQ(line, "kept last");
    EXPECT_FALSE(line.getLine(in));
}

TEST(fstring, CutsAtItsCapacity) {
    using Size = fstring::fsize;
    // The capacity includes the closing zero, which leaves room for three characters. Size keeps
    // it apart from a number to be written, as with 7u below.
    fstring four(Size(4));
    four = "abcdef";
    EXPECT_EQ(four, "abc");
    four += 'd';
    EXPECT_EQ(four, "abc");
    four = "a\u20AC"; // a character of three bytes doesn't fit behind the letter
    EXPECT_EQ(four, "a");
    // The given size is only a minimum: a longer source keeps its own capacity or its full text.
    EXPECT_EQ(fstring(fstring(Size(200)), Size(10)).capacity(), 200u);
    EXPECT_EQ(fstring(7u), "7");
    EXPECT_EQ(fstring(dstring("abcdef"), Size(2)), "abcdef");
    EXPECT_FALSE(fstring() == static_cast<const char*>(nullptr));
    four = "ab";
    // As with dstring, adding the string to itself does nothing; mere cutting would give aba. The
    // sum below is not bound to the capacity of four.
    four += four;
    EXPECT_EQ(four, "ab");
    EXPECT_EQ(four + "cdefgh" + four, "abcdefghab");
}
