#pragma once

#include "driver/DriverFixture.h"
#include "library/CZTK2PlugIn.h"
#include "library/ZTK2PluginSupport.h"
#include "support/PrivateHome.h"
#include <cstring>
#include <functional>
#include <numeric>

using Words = std::vector<uint32_t>;

/** An effect with two inputs, two outputs and blocks of these lengths. */
inline ZTK2PluginAllocInfo effect (std::vector<uint32_t> blockLengths = { 32 }, uint32_t load = 500)
{
    ZTK2PluginAllocInfo info{};
    info.recordSize = sizeof (info);
    info.numBlocks = uint32_t (blockLengths.size());
    for (size_t b = 0; b < blockLengths.size(); ++b)
        info.blocks[b] = { kResourceDM, blockLengths[b], b == 0 ? kZTK2NoLocation : uint32_t (b + 8), 0 };
    info.numInputs = info.numOutputs = 2;
    info.load = load;
    info.pluginID = 77;
    info.synchInput2 = kZTK2NoSynchInput;
    return info;
}

struct PlugInReleaser
{
    void operator() (IZTK2PlugIn* plugIn) const { plugIn->Release(); }
};
using PlugInPtr = std::unique_ptr<IZTK2PlugIn, PlugInReleaser>;

inline PlugInPtr makePlugIn (const ZTK2PluginAllocInfo& info)
{
    ZTK2Status status = 1;
    PlugInPtr plugIn (CreateZTK2PlugIn2 (7, &info, &status));
    EXPECT_EQ (status, 0);
    return plugIn;
}

/** Stereo audio for one call and what comes back. */
struct Exchange
{
    explicit Exchange (uint32_t frames) : in{ Samples (frames), Samples (frames) }, out{ in[0], in[1] } {}

    /** Sends the numbers from `first` on, the right side negated. */
    ZTK2Status process (IZTK2PlugIn& plugIn, float first)
    {
        std::iota (in[0].begin(), in[0].end(), first);
        std::transform (in[0].begin(), in[0].end(), in[1].begin(), std::negate<>());
        const float* const inputs[] = { in[0].data(), in[1].data() };
        float* const outputs[] = { out[0].data(), out[1].data() };
        return plugIn.Process (inputs, outputs, uint32_t (in[0].size()), 0, &subPlug);
    }

    using Samples = std::vector<float>;
    Samples in[2], out[2];
    int32_t subPlug = 0;
};

/** Plug-ins on the driver and a card, all in this process. */
class PlugInTest : public CorvaneTest
{
protected:
    void SetUp() override
    {
        CorvaneTest::SetUp();
        ZTUserClient::setOpener ([] (const std::string& service) { return OpenLocalUserClient (service); });
    }
    void TearDown() override
    {
        ZTUserClient::setOpener (nullptr);
        CorvaneTest::TearDown();
    }

    PrivateHome home;
};
