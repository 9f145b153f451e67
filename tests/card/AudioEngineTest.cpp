/*
 * Runs an audio engine on simulated hardware whose position advances by one step per query and
 * whose hundredth query answers something strange. A test first sets that answer, then calls run,
 * which gives the engine a program's stream, waits for more than 200 queries and takes the stream
 * away again. The outcome is read from the stream's head or from the loudest sample the hardware
 * was given. The counters are atomic because the test polls them while the engine is at work.
 */
#include "driver/kernel/IOAudioEngine.h"
#include "interface/ZTK2Records.h"
#include "support/Eventually.h"
#include <algorithm>
#include <gtest/gtest.h>

namespace
{
constexpr uint32_t kFrames = 8192, kStep = 64, kRate = 44100;
constexpr float kSound = 0.25f;

/** Hardware that moves a little each time the engine looks, whatever the machine is busy with, and once does something odd. */
class OddHardware final : public IOAudioEngine
{
public:
    OddHardware()
    {
        setSampleRate (kRate);
        setNumSampleFramesPerBuffer (kFrames);
        setSampleOffset (8);
        for (const uint32_t direction : { uint32_t (kZTK2Output), uint32_t (kZTK2Input) })
        {
            const auto channel = std::make_shared<IOAudioStream> (direction);
            channel->setFormats (1, { kRate }, kRate);
            setStream (channel);
        }
    }

    const char* className() const override { return "OddHardware"; }

    static constexpr uint32_t kOddLook = 100;
    // Has to be set before run: the hundredth query calls it, and an empty std::function would
    // throw.
    std::function<uint32_t (uint32_t position)> oddPosition;
    std::atomic<uint32_t> numLooks{ 0 }, position{ 0 };
    std::atomic<float> loudest{ 0 };

private:
    ZTKernelReturn performAudioEngineStart() override { return kIOReturnSuccess; }
    ZTKernelReturn performAudioEngineStop() override { return kIOReturnSuccess; }
    uint32_t getCurrentSampleFrame() override
    {
        position = position + kStep;
        // The odd answer isn't kept unless the function sets position itself: after 6400 the next
        // query says 6464.
        return ++numLooks == kOddLook ? oddPosition (position) : position.load();
    }
    void clipOutputSamples (const float* mixBuffer, uint32_t firstFrame, uint32_t numFrames) override
    {
        const float* const samples = mixBuffer + firstFrame;
        loudest = std::max (loudest.load(), *std::max_element (samples, samples + numFrames));
    }
    void convertInputSamples (float* destination, uint32_t, uint32_t numFrames) override
    {
        std::fill_n (destination, numFrames, 0.0f);
    }
    void eraseOutputSamples (float* mixBuffer, uint32_t firstFrame, uint32_t numFrames) override
    {
        std::fill_n (mixBuffer + firstFrame, numFrames, 0.0f);
    }
};

/** A program's stream on that hardware, until some time after the odd moment. */
class AudioEngineTest : public testing::Test
{
protected:
    void run (uint32_t direction)
    {
        stream = IOAudioProgramStream::create ({ direction, 1, 4 * kStep, kFrames });
        auto* const samples = reinterpret_cast<float*> (stream->memory->address() + kZTK2AudioHeadSize);
        std::fill_n (samples, stream->ringFrames, kSound);
        head().end = UINT64_MAX;
        head().run = 1;
        ASSERT_TRUE (hardware->addStream (stream));
        EXPECT_TRUE (eventually ([&] { return hardware->numLooks > 2 * OddHardware::kOddLook; }));
        head().run = 0;
        hardware->removeStream (stream);
    }

    ZTK2AudioStreamHead& head()
    {
        return *reinterpret_cast<ZTK2AudioStreamHead*> (stream->memory->address());
    }

    const std::shared_ptr<OddHardware> hardware = std::make_shared<OddHardware>();
    std::shared_ptr<IOAudioProgramStream> stream;
};
} // namespace

/** An interface that takes over from one that was pulled out tells an old position while its registers are in use. */
TEST_F (AudioEngineTest, ATakeGoesOnWhereAnotherInterfaceIsBehind)
{
    // Answers 5760 instead of 6400. Taken for a wrap, the step back would count a round of 8192
    // frames too many.
    hardware->oddPosition = [] (uint32_t position) { return position - 10 * kStep; };
    run (kZTK2Input);
    EXPECT_NEAR (double (head().position), kFrames + hardware->position, 4 * kStep);
    EXPECT_EQ (head().interruptions, 0u);
}

TEST_F (AudioEngineTest, SoundIsNotAddedToThatOfTheLastRoundAfterALongAbsence)
{
    hardware->oddPosition = [this] (uint32_t)
    {
        // Three quarters of a round are 6144 frames or 139 ms, and 6400 + 6144 wraps to 4352. If
        // sound of the last round were still there, 0.25 would be added to 0.25 and loudest would
        // show 0.5.
        constexpr uint32_t away = kFrames * 3 / 4;
        std::this_thread::sleep_for (std::chrono::milliseconds (1000 * away / kRate));
        return hardware->position = (hardware->position + away) % kFrames;
    };
    run (kZTK2Output);
    EXPECT_EQ (hardware->loudest, kSound);
}
