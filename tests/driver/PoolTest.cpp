// The memory of a DSP, on paper.

#include "driver/system/CResourcePool.h"

#include <gtest/gtest.h>
#include <vector>

namespace
{
struct Pool
{
    CResourcePool pool;
    CResourcePool::Load load{ true, false };
    std::vector<CZTRef<CPrivateResource>> resources;

    /** The address, or a negative status. */
    int64_t map (uint32_t size)
    {
        resources.push_back (CZTRef<CPrivateResource>::adopt (
            new CPrivateResource ({ kResourceDM, size, kZTK2NoLocation, 0 })));
        bool mapped;
        CResourcePool::Load planned{ false, false };
        const ZTK2Status status = pool.MapResource (resources.back().get(), planned, mapped);
        return ZTSUCCEEDED (status) ? int64_t (pool.ResourceAddress (resources.back().get())) : status;
    }
};
} // namespace

TEST (PoolTest, DataArePackedFromTheTop)
{
    Pool p;
    p.pool.Initialize (nullptr, kResourceDM, 0, 1000, 100);
    EXPECT_EQ (p.map (900), kZTK2ErrNotEnoughDSPMem);
    EXPECT_EQ (p.map (899), 101);
    EXPECT_EQ (p.pool.Free(), 1u);
}

TEST (PoolTest, HolesAreClosedAndScratchGrowsIntoThem)
{
    Pool p;
    p.pool.Initialize (nullptr, kResourceDM, 0, 1000, 100);
    EXPECT_EQ (p.map (200), 800);
    EXPECT_EQ (p.map (200), 600);
    EXPECT_EQ (p.map (200), 400);
    p.pool.UnmapResource (p.resources[1].get(), true);
    EXPECT_EQ (p.pool.Free(), 500u);
    EXPECT_EQ (p.pool.ChangeScratchSize (500, p.load), kZTK2OK); // 300 words lie free at the bottom
    EXPECT_TRUE (p.load.compacted);
    EXPECT_EQ (p.pool.ResourceAddress (p.resources[2].get()), 600u);
    EXPECT_EQ (p.pool.Free(), 100u);
    EXPECT_EQ (p.pool.ChangeScratchSize (700, p.load), kZTK2ErrNotEnoughDSPMem);
    EXPECT_EQ (p.pool.ChangeScratchSize (0, p.load), kZTK2OK);
    EXPECT_EQ (p.pool.ScratchSize(), 100u);
}

/** A mixer that has ended leaves its unit at work. */
TEST (PoolTest, WhatMayBeInUseIsGivenAwayLast)
{
    Pool p;
    p.pool.Initialize (nullptr, kResourceDM, 0, 1000, 100);
    EXPECT_EQ (p.map (200), 800);
    EXPECT_EQ (p.map (200), 600);
    p.pool.UnmapResource (p.resources[0].get(), true);
    p.pool.UnmapResource (p.resources[1].get(), true);
    EXPECT_EQ (p.map (200), 400);
    EXPECT_EQ (p.map (350), 650);
    EXPECT_EQ (p.map (299), 101);
}
