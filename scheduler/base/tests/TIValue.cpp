/*
 * Checks a value that can hold one of eight types, from text and numbers to intervals and
 * identifiers. The tests cover the conversions between the types, the marks for undefined and
 * null, changes of type, and the two stored forms, hexadecimal text and raw memory. everyWay puts
 * the results of all getters into one line, so a table row can state every conversion of a value,
 * and oneOfEachType supplies the values for the round trips.
 */
#include "scheduler/base/TIValue.h"

#include "scheduler/base/TIValueFormat.h"

#include <gtest/gtest.h>
#include <sstream>
#include <vector>

namespace {

// Open integer intervals reach from minus this number to plus this number, so the lowest int,
// which is one less, is not a bound.
constexpr int whole = 2147483647;
const TUid id(5, 22, 0, 1);

// All getters of a value in one text: boolean, four states, integer, interval, real, real interval, identifier.
std::string everyWay(const TIValue& v) {
    std::ostringstream out;
    const TIInt integers = v.asIInt();
    const TIReal reals = v.asIReal();
    out << v.asBool() << ' ' << v.asIBool() << ' ' << v.asInt() << " [" << integers.lo << ' ' << integers.hi << "] "
        << v.asReal() << " [" << reals.lo << ' ' << reals.hi << "] " << (v.asUid() == id) << ' ' << v.asString();
    return out.str();
}

std::vector<TIValue> oneOfEachType() {
    return {TIValue("text", TIValue::ttString),
            TIValue(true),
            TIValue(ibTrue),
            TIValue(-7),
            TIValue(iint(2, 9)),
            TIValue(2.5),
            TIValue(ireal(1.7, 4.2)),
            TIValue(id)};
}

} // namespace

TEST(TIValue, EveryConversion) {
    struct Row {
        TIValue value;
        const char* all;
    };
    // A single number taken from an interval is its lower bound, and reals lose their fraction:
    // 1.7 to 4.2 gives 1 as integer and [1 4] as integer interval. The four-state getter passes
    // other integers on, such as 12 or -7. Undefined and null values read alike, as 0 or the whole
    // range, so only the marks tell them apart.
    const Row rows[] = {
        {TIValue("12.5", TIValue::ttString), "1 12 12 [12 12] 12.5 [12.5 12.5] 0 12.5"},
        {TIValue("[1, 3]", TIValue::ttString), "0 0 1 [1 3] 1 [1 3] 0 [1, 3]"},
        {TIValue(id.asString(), TIValue::ttString), nullptr},
        {TIValue(true), "1 1 1 [1 1] 1 [1 1] 0 true"},
        {TIValue(ibUndefined), "1 2 2 [0 1] 2 [0 1] 0 undef"},
        {TIValue(-7), "1 -7 -7 [-7 -7] -7 [-7 -7] 0 -7"},
        {TIValue(iint(2, 9)), "1 2 2 [2 9] 2 [2 9] 0 2, 9"},
        {TIValue(2.5), "1 2 2 [2 2] 2.5 [2.5 2.5] 0 2.5"},
        {TIValue(ireal(1.7, 4.2)), "1 1 1 [1 4] 1.7 [1.7 4.2] 0 1.7, 4.2"},
        {TIValue(id), "0 0 0 [0 0] 0 [0 0] 1 {00000005-0016-3000-8000-000000000001}"},
        {TIValue(), "0 2 0 [-2147483647 2147483647] 0 [-1e+19 1e+19] 0 "},
        {TIValue::null(), "0 2 0 [-2147483647 2147483647] 0 [-1e+19 1e+19] 0 "},
    };
    for (const Row& row : rows) {
        if (row.all)
            EXPECT_EQ(everyWay(row.value), row.all);
        else
            EXPECT_EQ(row.value.asUid(), id);
    }
}

TEST(TIValue, Marks) {
    TIValue value;
    EXPECT_TRUE(value.isUndefined());
    EXPECT_EQ(value.getType(), TIValue::ttIReal);
    EXPECT_EQ(value.asHexString(), "\\1");
    value.setNull();
    EXPECT_TRUE(value.isNull());
    EXPECT_FALSE(value.isUndefined());
    // Assigning a number removes the mark and changes the type as well.
    value.asInt(3);
    EXPECT_FALSE(value.isNull());
    EXPECT_EQ(value.getType(), TIValue::ttInt);

    TIValue null(TIValue::ttInt), undefined(TIValue::ttInt);
    null.setNull();
    // Null and undefined differ even within one type, and a null integer is not the general null
    // either.
    EXPECT_NE(null, TIValue::null());
    EXPECT_NE(null, undefined);
    EXPECT_EQ(undefined, TIValue(TIValue::ttInt));
}

TEST(TIValue, ChangingTheType) {
    TIValue zero(0), three(3);
    // A zero counts as no value when the type changes and becomes undefined, while 3 is carried
    // over as 3.0.
    zero.setType(TIValue::ttReal);
    EXPECT_TRUE(zero.isUndefined());
    EXPECT_EQ(zero.getType(), TIValue::ttReal);
    three.setType(TIValue::ttReal);
    EXPECT_EQ(three, TIValue(3.0));

    TIValue integer(9);
    // Unlike an assignment, set keeps the type of the target: the lower bound 1.7 becomes the
    // integer 1, and null only sets the mark.
    EXPECT_EQ(integer.set(TIValue(ireal(1.7, 4.2))), TIValue(1));
    EXPECT_TRUE(integer.set(TIValue::null()).isNull());
    EXPECT_EQ(integer.getType(), TIValue::ttInt);

    TIValueFormat brackets;
    brackets.brackets = true;
    TIValue text("", TIValue::ttString);
    // The text is composed with the format that belongs to the source value, hence the brackets.
    EXPECT_EQ(text.set(TIValue(ireal(1.7, 4.2), &brackets)).asString(), "[1.7, 4.2]");
}

TEST(TIValue, OneBoundAtATime) {
    TIValue value(TIValue::ttIInt);
    // The value starts as the whole range, so setting the lower bound to 5 leaves the upper one at
    // its limit. The second call must then keep the 5.
    value.asString("5", TIValue::ttIInt, vbLower);
    EXPECT_EQ(value, TIValue(iint(5, whole)));
    value.asString("8", TIValue::ttIInt, vbUpper);
    EXPECT_EQ(value, TIValue(iint(5, 8)));
}

TEST(TIValue, FilesAndRecordsLoseNothing) {
    std::vector<TIValue> values = oneOfEachType();
    for (int type = 0; type < 8; ++type) {
        values.emplace_back(TIValue::TType(type));
        values.emplace_back(TIValue::TType(type)).setNull();
    }
    std::vector<char> record(4096);
    char* end = record.data();
    for (const TIValue& value : values) {
        TIValue read;
        // The hexadecimal text needs the type from outside, whereas a record in memory is read
        // back below without being told it.
        read.asHexString(value.asHexString(), value.getType());
        EXPECT_EQ(read, value) << value.asHexString();
        char* next = value.copyToMem(end);
        // The values lie back to back, so a wrong size would shift every value behind it.
        EXPECT_EQ(next - end, value.getMemSize());
        end = next;
    }
    const char* p = record.data();
    for (const TIValue& value : values) {
        TIValue read;
        p = read.copyFromMem(p);
        EXPECT_EQ(read, value);
    }
    EXPECT_EQ(p, end);

    TIValue(5).copyToMem(record.data());
    // Fixes the layout of a record: four bytes each, the lowest first. The length is given because
    // the text contains zeros.
    EXPECT_EQ(std::string(record.data(), 8), std::string("\3\0\0\0\5\0\0\0", 8));
}

TEST(TIValue, Tests) {
    EXPECT_FALSE(TIValue(ibUndefined).isExact());
    // Bounds that differ this little count as one number.
    EXPECT_TRUE(TIValue(ireal(1, 1.00001)).isExact());
    EXPECT_FALSE(TIValue(iint(1, 2)).isExact());
    EXPECT_TRUE(TIValue(iint(-whole, whole)).isEmpty());
    EXPECT_TRUE(TIValue(TUid()).isEmpty());
    EXPECT_FALSE(TIValue(TIBool(7)).isValid());
    TIValue large(3e19);
    EXPECT_FALSE(large.isValid());
    // check brings a value that is too large back to the limit, here from 3e19 to 1e19.
    large.check();
    EXPECT_EQ(large.asReal(), 1e19);
}
