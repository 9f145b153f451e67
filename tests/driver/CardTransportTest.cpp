#include "driver/pcie/CPcieDSP.h"
#include "driver/pcie/PcieAudioRegisters.h"
#include "driver/pcie/PcieModels.h"
#include "DriverFixture.h"
#include "support/Eventually.h"

// ---- which card is it? ----

TEST (ModelTest, TypeAndNameFollowFromDescriptorAndSerial)
{
    struct Case
    {
        uint32_t fpga, family, numDSPs;
        const char* serial;
        ZTK2DeviceType type;
        const char* name;
    };
    const Case cases[] = {
        { 0x81090020, 1, 4, "", 5, "Corvane Thunderbolt - VIER" },
        { 0x81090020, 1, 3, "", 5, "Corvane Thunderbolt" },
        { 0x81090020, 5, 2, "", 8, "Zentara Audio Corvane Brisa - ZWO" },
        { 0x81090020, 15, 6, "ZTA02019", 20, "Zentara Audio Corvane r6 - SECH" },
        { 0x81090020, 15, 6, "ZTA02032", 28, "Zentara Audio Corvane Dovra" },
        { 0x81090020, 15, 6, "ZTA09999", 28, "Zentara Audio Corvane: Unknown serial number" },
        { 0x81090020, 17, 6, "ZTA09999", 22, "Zentara Audio Corvane: Unknown serial number" },
        { 0x81090020, 17, 6, "ZTA0x", 22, "Zentara Audio Corvane: Unknown serial number" },
        { 0x81090020, 63, 4, "", -1, "Unrecognized ZTK-2 Device" },
        { 0x30000000, 0, 0, "", 0, "Zentara Audio ZTK-2 VIER" },
    };
    for (const Case& c : cases)
    {
        PcieCardInfo card;
        card.fpgaRevision = c.fpga;
        card.descriptor = c.family << 20 | c.numDSPs << 8;
        std::memcpy (card.serial, c.serial, std::strlen (c.serial));
        PcieModels::identify (card);
        EXPECT_EQ (card.type, c.type) << c.name;
        EXPECT_EQ (PcieModels::name (card), c.name);
    }
}

/** Programs can write registers, and a card has no opinion of what they write. */
TEST (CardTest, TakesAnyValueInAnyRegister)
{
    VirtualCard card (CardModel::corvane(), 0x8001, std::make_shared<CardClock>());
    for (const uint32_t value : { 0xFFFFFFFFu, 0x80000000u, 0u })
    {
        for (uint32_t offset = 0x2000; offset < 0x2300; offset += 4)
            card.writeRegister (offset, value);
        for (uint32_t dsp = 0; dsp < card.model().numDSPs(); ++dsp)
            for (const uint32_t part : { 0u, uint32_t (kRingResponse) })
                for (const uint32_t index : { kRingConsumer, kRingProducer })
                    card.writeRegister (PcieRingBase (dsp) + part + index, value);
        card.writeRegister (kRegDMAControl, 0xFFF);
        card.writeRegister (kAudioControl, kAudioRun);
        std::this_thread::sleep_for (std::chrono::milliseconds (30));
        card.readRegister (kAudioPosition);
        card.sendMessage (0, 1, 2);
    }
}

namespace
{
CardModel sixDSPCard()
{
    CardModel model = CardModel::corvane();
    model.descriptor = 15u << 20 | 6u << 8 | 1u << 4 | 1u << 31;
    model.serial = "ZTA0201900000001";
    return model;
}
} // namespace

TEST_F (DriverTest, SixDSPCardComesUpWithAllOfThem)
{
    const auto card = host.plug (sixDSPCard(), 0x8001);
    ASSERT_NE (card, nullptr);
    Program program;
    EXPECT_EQ (program.words (kZTK2SelGetDeviceInfo, { 0 }, 168)[4], 6u);
    EXPECT_EQ (program.words (kZTK2SelGetDSPInfo, { 0, 5, 0 }, 168)[0], 0u);
}

TEST_F (DriverTest, ADesktopUnitWaitsUntilTheOtherOneHasGone)
{
    CardModel brisa = CardModel::corvane();
    brisa.descriptor = 5u << 20 | 2u << 8 | 1u << 4 | 1u << 31;
    brisa.subsystem = 7;
    Program program;
    const auto numDevices = [&program] { return program.words (kZTK2SelGetSystemInfo, {}, 64)[1]; };
    host.plug (brisa, 0x8001);
    host.plug (brisa, 0x8002);
    host.plug (brisa, 0x8003);
    EXPECT_EQ (numDevices(), 1u);
    EXPECT_TRUE (ZTKernelConsole::contains ("8002 stays off: there can be one desktop unit at a time"));
    host.unplug (0x8002);
    host.unplug (0x8001);
    EXPECT_EQ (numDevices(), 1u);
    EXPECT_EQ (program.words (kZTK2SelGetDeviceInfo, { 0 }, 168)[6], 0x8003u);
    host.unplug (0x8003);
    EXPECT_EQ (numDevices(), 0u);
}

// ---- rings ----

class RingTest : public CorvaneTest
{
protected:
    IZTK2DSP& dsp() { return *host.findService (kCorvaneID)->Device()->DSP (0); }
};

TEST_F (RingTest, MoreCommandsThanTheRingHoldsArriveInOrder)
{
    card->freeze (0, true);
    constexpr uint32_t count = 3000;
    for (uint32_t i = 0; i < count; ++i)
        ASSERT_EQ (dsp().SendCommand (0x00200002, i), kZTK2OK);
    EXPECT_EQ (card->peek (0x2024), (card->peek (0x2028) + 1023) % 1024); // full: one entry stays empty
    card->freeze (0, false);

    uint32_t next = 0;
    while (next < count)
        for (const auto& entry : traceOf (*card))
            ASSERT_EQ (entry.second, (Words{ 0x00200002, next++ }));
}

TEST_F (RingTest, ADSPThatHungForAMomentIsSeenByWhoLooksOnceASecond)
{
    Program program;
    const auto isIn = [&program] (uint32_t state) {
        return program.words (kZTK2SelGetDSPInfo, { 0, 0, 0 }, 168)[2] == state;
    };
    EXPECT_TRUE (isIn (kDSPEnabled));
    card->freeze (0, true);
    dsp().SendCommand (0x00200002, 1);
    EXPECT_TRUE (eventually ([&] { return isIn (kDSPCrashed); }));
    card->freeze (0, false);
    EXPECT_TRUE (eventually ([this] { return ! dsp().StandsStill(); }));
    EXPECT_TRUE (isIn (kDSPCrashed));
    EXPECT_TRUE (eventually ([&] { return isIn (kDSPEnabled); }));
}

TEST_F (RingTest, WhatWaitedDuringASleepIsGivenBack)
{
    const auto service = host.findService (kCorvaneID);
    card->freeze (0, true);
    const CZTDescriptorList command (CDMADescriptor::Alloc (1));
    command->SetCommand (0x00200001);
    ZTK2Status result = 1;
    command->SetCallback (
        [] (void* context, ZTK2Status status) { *static_cast<ZTK2Status*> (context) = status; }, &result);
    dsp().QueueDescriptors (command.get(), nullptr);
    EXPECT_EQ (result, 1);
    service->setPowerState (com_zentra_driver_ZTK2Pcie2::kOff);
    Program program;
    EXPECT_EQ (program.status (kZTK2SelGetDeviceInfo, { 0 }, 168), kZTK2ErrDeviceOffline);
    service->setPowerState (com_zentra_driver_ZTK2Pcie2::kOn);
    EXPECT_EQ (result, kZTK2ErrDeviceOffline);
    EXPECT_EQ (program.status (kZTK2SelGetDeviceInfo, { 0 }, 168), kZTK2OK);

    card->freeze (0, false);
    traceOf (*card);
    dsp().SendCommand (0x00200002, 5);
    EXPECT_EQ (traceOf (*card), (Trace{ { 0, { 0x00200002, 5 } } }));
}

TEST_F (RingTest, MessagesWaitInTheCardWhenTheHostIsFull)
{
    const auto sendAndWait = [this] (uint32_t code, uint32_t value, uint32_t expected)
    {
        card->sendMessage (0, code, value);
        for (int i = 0; i < 2000 && dsp().NumPendingMessages() != expected; ++i)
            std::this_thread::sleep_for (std::chrono::microseconds (500));
        EXPECT_EQ (dsp().NumPendingMessages(), expected);
    };
    for (uint32_t i = 0; i < 128; ++i)
        sendAndWait (0xF0020000, i, i + 1);
    sendAndWait (0xF0020000, 128, 128);
    sendAndWait (0xF0019999, 0, 128); // of no interest
    sendAndWait (0xF0010007, 129, 128);

    std::vector<DSPMessage> messages (200);
    uint32_t count = 0;
    while (const uint32_t read = dsp().ReadMessages (messages.data() + count, 50))
        count += read;
    ASSERT_EQ (count, 130u);
    EXPECT_EQ (messages[128].value2, 128u);
    EXPECT_EQ (messages[0].type, uint32_t (DSPMessage::kProtocolError));
    EXPECT_EQ (messages[129].type, uint32_t (DSPMessage::kFlashWriteFailed));
}

// ---- firmware and raw requests ----

TEST_F (RingTest, FirmwareIsSentPageByPage)
{
    struct Case
    {
        uint32_t size, offset;
        std::vector<size_t> pieces;
        Words header;
    };
    const Case cases[] = {
        { 5000, 4096 - 100, { 1, 25, 1024, 201 }, { 0x001204E3 } },
        { 262136, 0, {}, { 0x0012FFFF } },
        { 262140, 0, {}, { 0x40120000, 0x00010001 } },
        { 7, 0, { 1, 2 }, { 0x00120003 } },
    };
    Program program;
    for (const Case& c : cases)
    {
        const auto addressBytes = program.call (kZTK2SelAllocateSharedDMABuffer, &c.size, 4, 8);
        uint64_t address;
        Words bufferSize{ 300000 };
        std::memcpy (&address, program.call (kZTK2SelAllocateSharedDMABuffer, bufferSize.data(), 4, 8).data(),
                     8);
        const ZTK2DataBlock block{ 0, c.size, address + c.offset };
        const auto status = program.call (kZTK2SelLoadFirmware, &block, sizeof (block), 4);
        EXPECT_EQ (status, std::vector<uint8_t> (4, 0)) << c.size;
        const Trace trace = traceOf (*card);
        ASSERT_GT (trace.size(), 1u);
        const size_t first = trace.size() - (c.size + c.offset % 4096 + 4095) / 4096 - 1;
        EXPECT_EQ (trace[first].second, c.header) << c.size;
        for (size_t i = 0; i < c.pieces.size(); ++i)
            EXPECT_EQ (trace[first + i].second.size(), c.pieces[i]);
    }

    Words words{ 16000001 };
    EXPECT_TRUE (program.call (kZTK2SelAllocateSharedDMABuffer, words.data(), 4, 8).empty());
    uint64_t address;
    words = { 4096 };
    std::memcpy (&address, program.call (kZTK2SelAllocateSharedDMABuffer, words.data(), 4, 8).data(), 8);
    const auto load = [&program] (const ZTK2DataBlock& block)
    {
        int32_t status;
        std::memcpy (&status, program.call (kZTK2SelLoadFirmware, &block, sizeof (block), 4).data(), 4);
        return status;
    };
    EXPECT_EQ (load ({ 0, 4097, address }), kZTK2ErrInvalidSize);
    EXPECT_EQ (load ({ 0, 0xFFFFFFFF, address + 8 }), kZTK2ErrInvalidSize);
    EXPECT_EQ (load ({ 0, 16, 1 }), kZTK2ErrInvalidBufferOffset);
    EXPECT_EQ (load ({ 7, 16, address }), kZTK2ErrInvalidDevice);
}

TEST_F (RingTest, DeviceRequestsStayInsideTheirBuffersAndRegisters)
{
    Program program;
    const auto request = [&program] (Words arguments, size_t capacity)
    {
        arguments.insert (arguments.begin(), 0);
        return program.words (kZTK2SelDeviceRequest, arguments, capacity);
    };
    EXPECT_EQ (request ({ 0, 0x2218 }, 8), (Words{ 0, 0x81090020 }));
    EXPECT_EQ (request ({ 0, 0x12218 }, 8), (Words{ 0, 0x81090020 }));
    EXPECT_EQ (int32_t (request ({ 0, 0x2219 }, 8)[0]), kZTK2ErrInvalidArgument);
    EXPECT_EQ (int32_t (request ({ 1, 0x20000, 1 }, 8)[0]), kZTK2ErrInvalidArgument);
    EXPECT_EQ (int32_t (request ({ 99 }, 8)[0]), kZTK2ErrNotImplemented);
    EXPECT_EQ (int32_t (request ({ 2, 0x40000 }, 8)[0]), kZTK2ErrInvalidArgument);

    const uint32_t buffer = request ({ 2, 64 }, 8)[1];
    EXPECT_EQ (buffer, 257u);
    EXPECT_EQ (request ({ 3, buffer, 60, 8, 0, 11, 22 }, 8), Words{ 0 }); // clipped at the end
    EXPECT_EQ (request ({ 4, buffer, 60, 100 }, 100), (Words{ 0, 11 }));
    EXPECT_EQ (int32_t (request ({ 3, buffer, 0xFFFFFFFC, 8, 0, 1, 2 }, 8)[0]), kZTK2ErrInvalidArgument);
    EXPECT_EQ (int32_t (request ({ 7, 0, buffer, 8, 0xFFFFFFFC }, 8)[0]), kZTK2ErrInvalidBuffer);
    EXPECT_EQ (int32_t (request ({ 5, 0 }, 8)[0]), kZTK2ErrInvalidArgument); // a ring is nobody's to free
    EXPECT_EQ (request ({ 5, buffer }, 8), Words{ 0 });
    EXPECT_EQ (request ({ 15, 1, 2, 3, 4, 5, 6, 7, 8 }, 16)[0], 0u);

    // After a reset of its engine the DSP goes on.
    EXPECT_EQ (request ({ 11, 0 }, 8), Words{ 0 });
    traceOf (*card);
    EXPECT_EQ (request ({ 6, 0, 0x20, 2, 77, 0, 0 }, 8), Words{ 0 });
    EXPECT_EQ (traceOf (*card), (Trace{ { 0, { 0x00200002, 77 } } }));
}

TEST_F (CorvaneTest, BringUpTellsTheDSPsThatTheComputerIsThere)
{
    ASSERT_EQ (bringUpTrace.size(), 5u);
    uint32_t connected = 0;
    for (const auto& [dsp, words] : bringUpTrace)
        connected |= words == Words{ 0x00230002, 1 } ? 1u << dsp : 0;
    EXPECT_EQ (connected, 0xFu);
    EXPECT_EQ (CZTK2Device::dayAndTime (1704112440 - 1167609600), 0x018412F2u); // 2024-01-01 12:34
}
