#include "scheduler/base/intervals.h"

#include "scheduler/base/TError.h"
#include "scheduler/base/TIValueFormat.h"

#include <cmath>
#include <gtest/gtest.h>
#include <locale.h>

namespace {

constexpr int whole = 2147483647;

TIValueFormat withDigits(int relative, int absolute, bool scaled = false) {
    TIValueFormat format;
    format.setRelativeDigits(relative);
    format.setAbsoluteDigits(absolute);
    format.scaledAbsolute = scaled;
    return format;
}

} // namespace

TEST(Intervals, RealTexts) {
    const TIValueFormat usual;
    const TIValueFormat absolute = withDigits(-1, 4);
    const TIValueFormat tenths = withDigits(-1, 1);
    const TIValueFormat relative = withDigits(2, -1);
    const TIValueFormat scaled = withDigits(-1, 3, true);
    const TIValueFormat full = withDigits(-1, -1);
    struct Row {
        double value;
        const TIValueFormat& format;
        TIValueRound round;
        const char* text;
    };
    const Row rows[] = {
        {3.14159265, usual, vrNearest, "3.142"},
        {12345.678, usual, vrNearest, "12346"},
        {3.14159265, absolute, vrNearest, "3.1416"},
        {3.14159265, absolute, vrDown, "3.1415"},
        {-3.14159265, absolute, vrDown, "-3.1416"},
        {-3.14159265, absolute, vrUp, "-3.1415"},
        {0.3, tenths, vrDown, "0.3"}, // already a multiple of the step
        {0.3, tenths, vrUp, "0.3"},
        {0.7, absolute, vrDown, "0.7"},
        {1234.5, relative, vrDown, "1230"},
        {1234.5, relative, vrUp, "1240"},
        {1234.5678, scaled, vrNearest, "1235"},
        {-0.00001, usual, vrNearest, "0"},
        {0, usual, vrUp, "0"},
        {1.0 / 3, full, vrNearest, "0.3333333333333"},
        {1e15, full, vrNearest, "1e+15"},
        {1e19, usual, vrNearest, "1e19"},
        {-1e19, usual, vrNearest, "-1e19"},
        {HUGE_VAL, usual, vrNearest, "1e19"},
    };
    for (const Row& row : rows) EXPECT_EQ(r2s(row.value, &row.format, row.round), row.text) << row.value;
}

TEST(Intervals, IntegerTexts) {
    struct Row {
        int value;
        TIValueRound round;
        const char* text;
    };
    const Row rows[] = {
        {123456789, vrNearest, "123460000"},   {123456789, vrDown, "123450000"},     {-123456789, vrDown, "-123460000"},
        {10000, vrNearest, "10000"},           {whole, vrNearest, "1e19"},           {-whole, vrNearest, "-1e19"},
        {2147483642, vrNearest, "2147500000"}, {-2147483642, vrDown, "-2147500000"}, {0, vrUp, "0"},
    };
    for (const Row& row : rows) EXPECT_EQ(i2s(row.value, nullptr, row.round), row.text);
}

TEST(Intervals, IntervalTexts) {
    TIValueFormat brackets;
    brackets.brackets = true;
    EXPECT_EQ(ii2s(iint(5, 5)), "5");
    EXPECT_EQ(ii2s(iint(2, 7)), "2, 7");
    EXPECT_EQ(ii2s(iint(2, 7), &brackets), "[2, 7]");
    EXPECT_EQ(ii2s(iint(2, 7), nullptr, vbLower), "2");
    EXPECT_EQ(ii2s(iint(2, 7), nullptr, vbUpper), "7");
    EXPECT_EQ(ii2s(iint(2, 7), nullptr, TIValueBound(5)), "");
    EXPECT_EQ(ii2s(iint(-whole, whole)), "-1e19, 1e19");
    EXPECT_EQ(ii2s(iint(123456, 123456789)), "123450, 123460000"); // outwards
    EXPECT_EQ(ir2s(ireal(1, 1.00001)), "1");
    EXPECT_EQ(ir2s(ireal(1.00004, 2.00004)), "1, 2.001");
}

TEST(Intervals, ReadingIntervals) {
    struct Row {
        const char* text;
        double lo, hi;
    };
    const Row rows[] = {
        {"[1, 3]", 1, 3},
        {"2.5", 2.5, 2.5},
        {" +7 days", 7, 7},
        {"-.5e1", -5, -5},
        {"[1", 1, 1e19},
        {"[1 , 3 ]", 1, 3},
        {"[-1e19, 1e19]", -1e19, 1e19},
        {"later", -1e19, 1e19},
        {"nan", -1e19, 1e19},
        {"inf", -1e19, 1e19},
        {"-infinity", -1e19, 1e19},
        {"", -1e19, 1e19},
        {".", -1e19, 1e19},
        {"[, 5]", -1e19, 1e19},
        {"0x1F", 0, 0},
    };
    for (const Row& row : rows) {
        const TIReal read = s2ir(row.text);
        EXPECT_EQ(read.lo, row.lo) << row.text;
        EXPECT_EQ(read.hi, row.hi) << row.text;
    }
    EXPECT_EQ(s2i("99999999999"), whole);
    EXPECT_EQ(s2i("nothing"), 0);
    EXPECT_FALSE(s2b("true"));
    EXPECT_TRUE(s2b("1"));
}

TEST(Intervals, NumbersIgnoreTheLocale) {
    const std::string old = setlocale(LC_ALL, nullptr);
    for (const char* name : {"de_DE.UTF-8", "fr_FR.UTF-8", "ru_RU.UTF-8"}) setlocale(LC_ALL, name);
    EXPECT_EQ(r2s(2.5), "2.5");
    EXPECT_EQ(s2r("2.5"), 2.5);
    setlocale(LC_ALL, old.c_str());
}

TEST(Intervals, Conversions) {
    EXPECT_EQ(r2i(2.9), 2);
    EXPECT_EQ(r2i(-2.9), -2);
    EXPECT_EQ(r2i(1e19), whole);
    EXPECT_EQ(r2i(-3e9), -whole);
    EXPECT_EQ(r2i(std::nan("")), 0);
    EXPECT_EQ(i2r(-whole), -1e19);
    EXPECT_EQ(ii2i(iint(-whole, whole)), 0);
    EXPECT_EQ(ib2ii(ibUndefined).hi, 1);
    EXPECT_EQ(ib2ii(ibContradictory).lo, 1);
}

TEST(Intervals, HexadecimalKeepsEveryBit) {
    EXPECT_EQ(i2h(255), "000000FF");
    EXPECT_EQ(r2h(1.0), "3FF0000000000000");
    EXPECT_EQ(ir2h(ireal(1)), "3FF0000000000000 3FF0000000000000");
    EXPECT_EQ(ib2h(ibUndefined), "02");
    for (double value : {0.1, -1e300, 5e-324, 1e19}) EXPECT_EQ(h2r(r2h(value)), value);
    for (int value : {0, -1, whole, -whole - 1}) EXPECT_EQ(h2i(i2h(value)), value);
    const TIInt read = h2ii(ii2h(iint(-5, 7)));
    EXPECT_EQ(read.lo, -5);
    EXPECT_EQ(read.hi, 7);
    EXPECT_EQ(h2ir("3FF00000").hi, 0); // a cut text
}

TEST(Intervals, ValidityPostsItsReason) {
    const auto reason = [](bool isValid) {
        const TErrorPtr error = getLastError();
        EXPECT_EQ(isValid, error == nullptr);
        return error ? error->messageId : 0;
    };
    TIValueFormat small;
    small.intInfinity = 100;
    EXPECT_EQ(reason(isValid(ireal(2, 1))), 1);
    EXPECT_EQ(reason(isValid(ireal(1, 2e19))), 5);
    EXPECT_EQ(reason(isValid(ireal(-2e19, 1))), 4);
    EXPECT_EQ(reason(isValid(iint(-101, 5), &small)), 2);
    EXPECT_EQ(reason(isValid(101, &small)), 3);
    EXPECT_EQ(reason(isValid(iint(1, 2))), 0);
}
