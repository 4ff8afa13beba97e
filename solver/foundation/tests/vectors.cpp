// The vector templates: growing by steps, empty slots, deletion on request, and the sorted searches.
#include "solver/foundation/CVectorImp.h"
#include "solver/foundation/DPKShortList.h"
#include "solver/foundation/ICVectorImp.h"
#include "solver/foundation/ISVectorImp.h"
#include "solver/foundation/SVectorImp.h"

#include <gtest/gtest.h>

#include <memory>
#include <random>
#include <string>

namespace {

// Adds to a counter when it dies, if it was given one, so that tests can see who was deleted.
struct Item {
    int rank = 0;
    int* deaths = nullptr;
    ~Item() {
        if (deaths) ++*deaths;
    }
};

using Sorted = ISVectorImp<Item, ItemsByKey<&Item::rank>>;

TEST(CVector, GrowsByWholeSteps) {
    struct Case {
        unsigned capacity, step;
        std::vector<unsigned> capacities; // after each append
    };
    // Starting at 1 with step 3, the capacity goes 1, 4, 4, 4, 7. Step 0 forbids growing: the
    // append that doesn't fit returns 0 and the capacity stays.
    const Case cases[] = {{5, 5, {5, 5, 5, 5, 5, 10}}, {1, 3, {1, 4, 4, 4, 7}}, {2, 0, {2, 2, 2}}, {0, 0, {0}}};
    for (const Case& c : cases) {
        CVectorImp<int> v(c.capacity, c.step);
        for (unsigned i = 0; i < c.capacities.size(); ++i) {
            int fits = c.step > 0 || i < c.capacity;
            EXPECT_EQ(v.append(int(i)), fits);
            EXPECT_EQ(v.capacity(), c.capacities[i]);
        }
    }
}

TEST(CVector, AppendsAnItemOfItsOwnWhileGrowing) {
    CVectorImp<std::string> v(1, 1);
    v.append("a text that is too long to be kept inside the string itself");
    // With step 1 the memory is replaced again and again while the argument still refers into it.
    // The old block may not go before the copy is made; the long text has memory of its own, so a
    // copy from a dead string would show.
    for (int i = 0; i < 20; ++i) v.append(v[0]);
    EXPECT_EQ(v[20], v[0]);
}

TEST(CVector, RemovesRanges) {
    CVectorImp<int> v(5, 5);
    for (int i = 0; i < 5; ++i) v.append(i);
    // A count that reaches past the end is cut off there. A start past the end, or an item that
    // isn't there, gives 0.
    EXPECT_EQ(v.removeRange(2, 10), 1);
    EXPECT_EQ(std::vector<int>(v.begin(), v.end()), (std::vector<int>{0, 1}));
    EXPECT_EQ(v.removeRange(7, 1), 0);
    EXPECT_EQ(v.remove(9), 0);
    EXPECT_EQ(v.find(9), v.capacity() + 1);
}

TEST(ICVector, LeavesEmptySlotsThatWalksPassOver) {
    Item item;
    ICVectorImp<Item> v(5, 5);
    // Slot 8 lies beyond the capacity of 5, so one step is added. The length counts up to the last
    // used slot, empty ones included: 8 + 1 = 9.
    EXPECT_EQ(v.insertAt(&item, 8), 1);
    EXPECT_EQ(v.capacity(), 10u);
    EXPECT_EQ(v.length(), 9u);
    int calls = 0;
    v.forEachAll([&](Item*, void*) { ++calls; });
    for (ICVectorIteratorImp<Item> i(v); i.more(); i.next()) ++calls;
    // One call from forEachAll and one from the iterator, each for the single item.
    EXPECT_EQ(calls, 2);
}

TEST(ICVector, AppendNeverOverwritesWhatAPartialClearLeft) {
    Item items[9];
    ICVectorImp<Item> v(5, 5);
    for (int i = 0; i < 5; ++i) v.append(&items[i]);
    // The length drops to 0 although slots 3 and 4 are still taken. Three free slots lie before
    // them, so the fourth append has to pass over both and land in slot 5.
    v.clearRange(0, 3, 0);
    EXPECT_EQ(v.length(), 0u);
    for (int i = 5; i < 9; ++i) v.append(&items[i]);
    EXPECT_EQ(v[3], &items[3]);
    EXPECT_EQ(v[4], &items[4]);
    EXPECT_EQ(v[5], &items[8]);
}

TEST(ICVector, DeletesOnlyWhenTold) {
    int deaths = 0;
    {
        ICVectorImp<Item> v(2, 2);
        std::unique_ptr<Item> kept(new Item{1, &deaths});
        v.append(kept.get());
        v.append(new Item{2, &deaths});
        v.append(new Item{3, &deaths});
        // The second argument asks for deletion. Item 2 dies here and item 3 in clear(1); item 1
        // is merely taken out and dies with its unique_ptr at the end of the block.
        EXPECT_EQ(v.remove(v[1], 1), 1);
        EXPECT_EQ(deaths, 1);
        EXPECT_EQ(v.remove(kept.get()), 1);
        EXPECT_EQ(deaths, 1);
        v.clear(1);
        EXPECT_EQ(deaths, 2);
    }
    EXPECT_EQ(deaths, 3);
}

TEST(SVector, FindsNeighbours) {
    SVectorImp<unsigned> v(4, 4);
    // Sorted, this is 1, 3, 3, 5. The second argument of findFloor picks the first (1) or the last
    // (0) of equal items.
    for (unsigned x : {3u, 5u, 1u, 3u}) v.insert(x);
    const unsigned none = v.absent();
    EXPECT_EQ(v.findFirstEqual(3), 1u);
    EXPECT_EQ(v.findFloor(4, 1), 1u);
    EXPECT_EQ(v.findFloor(4, 0), 2u);
    EXPECT_EQ(v.findCeiling(4), 3u);
    EXPECT_EQ(v.findCeiling(6), none);
    EXPECT_EQ(v.findFloor(0), none);
    // An item that is there already counts as success, yet nothing is added.
    EXPECT_EQ(v.insertUnique(3), 1);
    EXPECT_EQ(v.length(), 4u);
}

TEST(ISVector, KeepsOrderAndFindsEveryItemAmongEqualKeys) {
    std::mt19937 random(1);
    std::vector<Item> items(300);
    Sorted v(1, 3);
    for (Item& item : items) {
        item.rank = int(random() % 20);
        v.insert(&item);
    }
    for (unsigned i = 1; i < v.length(); ++i) {
        EXPECT_LE(v[i - 1]->rank, v[i]->rank);
        if (v[i - 1]->rank == v[i]->rank) {
            // The items lie in one array and were inserted from front to back, so addresses tell
            // the order of insertion.
            EXPECT_LT(v[i - 1], v[i]);
        } // equal ranks in the order they came
    }
    for (Item& item : items) {
        // Some fifteen items share each rank, and find has to return this very one, not just one
        // of equal rank.
        EXPECT_EQ(v[v.find(&item)], &item);
        EXPECT_EQ(v.remove(&item), 1);
        EXPECT_EQ(v.find(&item), v.absent());
    }
}

// Across the place where it leaves its owner's memory, and back.
TEST(DPKShortList, HoldsWhatAVectorHolds) {
    std::mt19937 random(2);
    DPKShortList<int, 2> list;
    std::vector<int> expected;
    for (int i = 0; i < 2000; ++i) {
        const int item = int(random() % 6);
        if (random() % 2) {
            list.push_back(item);
            expected.push_back(item);
        } else {
            // remove takes the last of equal items. The base of a reverse iterator lies one place
            // behind its item, hence the next.
            const auto youngest = std::find(expected.rbegin(), expected.rend(), item);
            EXPECT_EQ(list.remove(item), youngest != expected.rend());
            if (youngest != expected.rend()) expected.erase(std::next(youngest).base());
        }
        ASSERT_TRUE(std::equal(list.begin(), list.end(), expected.begin(), expected.end()));
    }
    expected.assign(9, 4);
    list.assign(expected.begin(), expected.end());
    ASSERT_TRUE(std::equal(list.begin(), list.end(), expected.begin(), expected.end()));
}

} // namespace
