/*
 * Checks what a cache of limited size keeps and drops, first with room for a number of values,
 * then with weights that a derived class counts itself through two hooks.
 */
#include "paint/ZTLRUCache.h"

#include <gtest/gtest.h>

TEST (LRUCache, KeepsWhatWasUsedLast)
{
    ZTLRUCache<int, int> cache (2);
    const auto first = std::make_shared<int> (1);
    cache.Add (1, first);
    cache.Add (2, std::make_shared<int> (2));
    EXPECT_EQ (cache.Find (1), first);
    cache.Add (1, std::make_shared<int> (9));
    EXPECT_EQ (cache.Find (1), first) << "the earlier value stays";

    // Room is for two, and 1 was found after 2 was added, so 2 has to go.
    cache.Add (3, std::make_shared<int> (3));
    EXPECT_EQ (cache.Find (2), nullptr);
    EXPECT_NE (cache.Find (1), nullptr);
    EXPECT_EQ (*cache.Clear (3), 3);
    EXPECT_EQ (cache.Clear (3), nullptr);
}

TEST (LRUCache, MayWeighItsValues)
{
    struct Weighing : ZTLRUCache<int, int>
    {
        using ZTLRUCache::ZTLRUCache;
        void ValueAdded (const int&, const int& weight) override { count += static_cast<size_t> (weight); }
        void ValueRemoved (const int&, const int& weight) override { count -= static_cast<size_t> (weight); }
    };
    Weighing cache (10);
    // 4 + 5 = 9 fits into 10; with 3 it is 12, so the oldest goes and 8 are left.
    for (const int weight : { 4, 5, 3 })
        cache.Add (weight, std::make_shared<int> (weight));
    EXPECT_EQ (cache.Find (4), nullptr);
    EXPECT_NE (cache.Find (5), nullptr);

    cache.Add (11, std::make_shared<int> (11));
    for (const int weight : { 5, 3, 11 })
        EXPECT_EQ (cache.Find (weight), nullptr) << "heavier than all that is kept";
}
