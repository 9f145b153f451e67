#pragma once

#include "driver/card/DriverHost.h"
#include "driver/kernel/LocalUserClient.h"
#include "driver/pcie/PcieRegisters.h"
#include <cstring>
#include <gtest/gtest.h>

constexpr uint64_t kCorvaneID = 0x00A1B2C3;

/** A program that has opened the driver. */
class Program
{
public:
    explicit Program (
        std::unique_ptr<ZTUserClient> connection = OpenLocalUserClient (kZTK2SystemServiceClass))
        : client (std::move (connection))
    {
        if (client != nullptr)
            client->call (kZTK2SelOpen, nullptr, 0, nullptr, nullptr);
    }

    /** The reply's bytes; empty when the call is refused. */
    std::vector<uint8_t> call (uint32_t selector, const void* input, size_t inputSize, size_t capacity)
    {
        std::vector<uint8_t> output (capacity, 0xEE);
        size_t length = capacity;
        result = client->call (selector, input, inputSize, output.data(), &length);
        output.resize (length);
        return output;
    }

    /** The reply's words. */
    std::vector<uint32_t> words (uint32_t selector, const std::vector<uint32_t>& input, size_t capacity)
    {
        const auto bytes = call (selector, input.data(), input.size() * 4, capacity);
        std::vector<uint32_t> reply (bytes.size() / 4);
        std::copy_n (bytes.begin(), reply.size() * 4, reinterpret_cast<uint8_t*> (reply.data()));
        return reply;
    }

    int32_t status (uint32_t selector, const std::vector<uint32_t>& input, size_t capacity = 4)
    {
        const auto reply = words (selector, input, capacity);
        return ! reply.empty() ? int32_t (reply[0]) : INT32_MIN;
    }

    std::unique_ptr<ZTUserClient> client;
    ZTKernelReturn result = kIOReturnSuccess;
};

/** One effect with two inputs, two outputs and a block of 64 words. */
inline ZTK2PluginAllocInfo stereoEffect (uint32_t load = 1000, uint32_t blockLength = 64)
{
    ZTK2PluginAllocInfo info{};
    info.recordSize = sizeof (info);
    info.numBlocks = 1;
    info.blocks[0] = { kResourceDM, blockLength, kZTK2NoLocation, 0 };
    info.numInputs = info.numOutputs = 2;
    info.load = load;
    info.chainID = -1;
    info.synchInput2 = kZTK2NoSynchInput;
    info.dspMask = ~uint64_t (0);
    return info;
}

/** A driver, and after every test a look at whether a card touched memory that was not its own. */
class DriverTest : public testing::Test
{
protected:
    void TearDown() override
    {
        EXPECT_EQ (IOPCIDevice::dmaFaultCount(), 0u);
        EXPECT_FALSE (ZTKernelConsole::contains ("in an interrupt"));
    }

    using Words = std::vector<uint32_t>;
    using Trace = std::vector<std::pair<uint32_t, Words>>;

    /** Waits until the card has taken everything from its rings, and returns it. */
    static Trace traceOf (VirtualCard& card)
    {
        for (uint32_t dsp = 0; dsp < card.model().numDSPs(); ++dsp)
            while (card.peek (PcieRingBase (dsp) + kRingConsumer)
                   != card.peek (PcieRingBase (dsp) + kRingProducer))
                std::this_thread::sleep_for (std::chrono::microseconds (100));
        Trace trace;
        for (const auto& entry : card.takeTrace())
            trace.emplace_back (entry.dsp, entry.words);
        return trace;
    }

    DriverHost host;
};

/** With one unit online. */
class CorvaneTest : public DriverTest
{
protected:
    void SetUp() override
    {
        card = host.plug (CardModel::corvane(), kCorvaneID);
        ASSERT_NE (card, nullptr);
        bringUpTrace = traceOf (*card);
    }

    std::shared_ptr<VirtualCard> card;
    Trace bringUpTrace;
};
