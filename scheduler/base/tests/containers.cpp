/*
 * Checks the lists that hold pointers to their items and the map that keeps keys with values.
 * Counted counts its living objects, so an item that is deleted too rarely or too often shows in
 * the number. The tests follow ownership through copies, the current position of a list, binary
 * search, cells filled at any index, and the order of keys in the map.
 */
#include "scheduler/base/TDArray.h"
#include "scheduler/base/TILOArray.h"
#include "scheduler/base/TSDMap.h"
#include "scheduler/base/dstring.h"

#include <gtest/gtest.h>
#include <string>

namespace {

struct Counted {
    // Shared by all tests, so each one that checks it expects it back at 0 at its end.
    static inline int alive = 0;
    int value;
    explicit Counted(int v = 0) : value(v) { ++alive; }
    Counted(const Counted& other) : value(other.value) { ++alive; }
    ~Counted() { --alive; }
    bool operator==(const Counted& other) const { return value == other.value; }
    bool operator<(const Counted& other) const { return value < other.value; }
};

// An empty cell is written as a dash, so gaps show in the compared text.
template <class List>
std::string valuesOf(const List& list) {
    std::string all;
    for (const Counted* item : list) all += item ? std::to_string(item->value) + " " : "- ";
    return all;
}

} // namespace

TEST(Containers, OwningListDeletesAndCopiesItsItems) {
    {
        TILArray<Counted> list;
        for (int i = 0; i < 20; ++i) list.append(new Counted(i));
        TILArray<Counted> copy = list;
        EXPECT_EQ(Counted::alive, 40);
        // The 20 items copied before have to be deleted here, otherwise 60 would be alive.
        copy = list;
        EXPECT_EQ(Counted::alive, 40);

        TILArray<Counted> references;
        // A list that doesn't own its items copies only the pointers, and so does its copy, so
        // both must leave the deletion to the first list.
        references.setOwning(false);
        references.append(list.getAt(3));
        TILArray<Counted> shared = references;
        EXPECT_EQ(shared.getAt(0), list.getAt(3));
    }
    EXPECT_EQ(Counted::alive, 0);
}

TEST(Containers, PositionOfAList) {
    TILArray<Counted> list;
    for (int value : {1, 2, 3}) list.append(new Counted(value));
    const auto is = [](int value) { return [value](const Counted& item) { return item.value == value; }; };
    EXPECT_EQ(list.search(is(2)), list.getAt(1));
    // The search above moved the position to 1, while indexOf works on a constant list and leaves
    // it there.
    EXPECT_EQ(std::as_const(list).indexOf(is(3)), 2);
    EXPECT_EQ(list.getPosition(), 1);
    // The removed item passes to the caller, who has to delete it.
    delete list.removeCurrent();
    EXPECT_EQ(valuesOf(list), "1 3 ");
    list.insertNext(new Counted(4));
    EXPECT_EQ(list.getPosition(), 2);
    EXPECT_EQ(list.search(is(9)), nullptr);
    // A search without result leaves the position behind the last item, where there is nothing to
    // remove.
    EXPECT_EQ(list.getPosition(), 3);
    EXPECT_EQ(list.removeCurrent(), nullptr);
    EXPECT_EQ(list.getAt(-1), nullptr);
}

TEST(Containers, BinarySearch) {
    TILOArray<Counted> sorted;
    for (int value : {5, 1, 3}) sorted.insertSorted(new Counted(value));
    EXPECT_EQ(valuesOf(sorted), "1 3 5 ");
    struct Row {
        int value, index;
        bool found;
    };
    // If a value is missing, the index is the place where it would be inserted: 4 belongs between
    // 3 and 5, at index 2, and 6 behind all three, at index 3.
    for (const Row& row : {Row{3, 1, true}, Row{4, 2, false}, Row{0, 0, false}, Row{6, 3, false}}) {
        const auto place = sorted.locate(Counted(row.value));
        EXPECT_EQ(place.index, row.index) << row.value;
        EXPECT_EQ(place.found, row.found) << row.value;
    }
}

TEST(Containers, CellsAtAnyIndex) {
    {
        TDArray<Counted> cells;
        // The cells before index 2 are created empty.
        cells.setAt(2, new Counted(2));
        EXPECT_EQ(valuesOf(cells), "- - 2 ");
        cells.setAt(2, new Counted(3));
        // Access by index creates objects, for the skipped cell 3 as well, which therefore shows 0
        // and not a dash. The older empty cells stay empty.
        cells[4].value = 4;
        EXPECT_EQ(valuesOf(cells), "- - 3 0 4 ");
        EXPECT_EQ(cells.getLast(), 4);
        EXPECT_EQ(cells.getAt(5), nullptr);
        const TDArray<Counted> copy = cells;
        EXPECT_EQ(valuesOf(copy), "- - 3 0 4 ");
    }
    EXPECT_EQ(Counted::alive, 0);
}

TEST(Containers, MapKeepsItsOrderAndFindsTheFirst) {
    TSDMap<dstring, int> sorted;
    // A new key goes to its sorted place with a count of 0, so the second a raises the existing
    // count to 2.
    for (const char* key : {"m", "a", "z", "a"}) ++sorted[key];
    std::string keys;
    for (const auto& [key, count] : sorted) keys += key.str() + std::to_string(count);
    EXPECT_EQ(keys, "a2m1z1");

    TSDMap<dstring, int> records;
    int number = 0;
    // append neither sorts nor looks for an equal key. Finding and removing both take the first
    // match, so 50 gives 1, then 3, then nothing.
    for (const char* key : {"50", "10", "50", "20"}) records.append(key, ++number);
    TSDMap<dstring, int> copy = records;
    EXPECT_EQ(*copy.find("50"), 1);
    EXPECT_TRUE(copy.remove("50"));
    EXPECT_EQ(*copy.find("50"), 3);
    EXPECT_TRUE(copy.remove("50"));
    EXPECT_FALSE(copy.remove("50"));
    EXPECT_EQ(copy.find("50"), nullptr);
    EXPECT_EQ(copy.getCount(), 2);
    EXPECT_EQ(records.begin()->value, 1);
}

TEST(Containers, ManyNamesInAMap) {
    constexpr int count = 100000;
    // 7919 has no common divisor with 100000, so each name occurs exactly once, but in scattered
    // order: 13 gives 2947.
    const auto name = [](int i) { return "name " + dstring(int(i * 7919LL % count)); };
    TSDMap<dstring, int> map;
    for (int i = 0; i < count; ++i) map[name(i)] = i;
    ASSERT_EQ(map.getCount(), count);
    for (int i = 0; i < count; ++i) ASSERT_EQ(*map.find(name(i)), i);
    for (int i = 0; i < count; ++i) ASSERT_TRUE(map.remove(name(i)));
    EXPECT_EQ(map.getCount(), 0);
}
