#pragma once

#include "driver/card/CardLowCut.h"
#include "driver/card/CardMemory.h"
#include "interface/ZTK2PluginWords.h"
#include <array>
#include <vector>

/** A program as the driver describes it in a DSP's memory. */
struct CardProgram
{
    static constexpr uint32_t kNumParameters = 8;

    uint32_t id = 0;
    uint32_t block = 0; ///< the address of its first one
    uint32_t flags = 0; ///< PlugInFlags
    std::array<float, kNumParameters> parameters{};

    bool operator== (const CardProgram& other) const
    {
        return id == other.id && block == other.block && flags == other.flags
               && parameters == other.parameters;
    }

    static CardProgram read (const CardMemory&, uint32_t id, uint32_t block);
};

/** The programs that a sound passes one after the other. */
struct CardChain
{
    static constexpr uint32_t kMaxPrograms = 16;

    std::vector<CardProgram> programs;

    /** Behind a preamp of the unit, which has done its share already. */
    bool isInStrip = false;
    uint32_t owner = 0; ///< the inputs that it is for: a pair has a chain of its own

    bool operator== (const CardChain& other) const
    {
        return programs == other.programs && isInStrip == other.isInStrip && owner == other.owner;
    }

    static CardChain read (const CardMemory&, uint32_t head);
};

/** What the sample plug-ins do to one channel of a sound. Every other program passes it as it is. */
class CardChainSound
{
public:
    static constexpr uint32_t kMaxFrames = 1024;

    /** In seconds. A snapshot that changes the inserts of all strips has them back within 60 ms. On a computer that is much
        too busy it can take more than one, and nothing tells before whether a chain comes back. */
    static constexpr double kLongestReload = 2;

    /** In place. `recorded` receives the sound as it is behind the program that has the record point; without one it is
        left alone. A chain that is loaded anew is gone for a moment: until it is back, all goes on as it was. The sound of
        another one fades in, so nothing is louder on the way than before or after. At most kMaxFrames at once. */
    void run (const CardChain&, float* samples, uint32_t numFrames, uint32_t sampleRate,
              float* recorded = nullptr);

    /** Begins anew, with the chain's settings from the first frame on. `sample` is the sound in which it begins: for a low
        cut it has always been there. */
    void start (const CardChain&, float sample = 0);

    /** Whether it has nothing left to do, not even for programs that have gone. */
    bool isIdle() const { return current.count == 0 && fadingFrames == 0; }

private:
    /** By what the sound counts as it is, and behind a low cut. */
    struct Shares
    {
        float straight = 1, cut = 0;
        bool operator== (const Shares& other) const { return straight == other.straight && cut == other.cut; }
    };
    struct Treatment
    {
        Shares shares;
        double cutHertz = 75, seconds = 0.005;
    };
    struct Place
    {
        CardProgram program;
        Treatment wanted;
        double seconds = 0; ///< for the way there
        Shares now, target;
        uint32_t movingFrames = 0;
        CardLowCut lowCut;

        bool passes() const { return movingFrames == 0 && now == Shares(); }
        bool isRecordPoint() const { return (program.flags & kFlagASIOSend) != 0; }
        void set (const CardProgram&, bool isInStrip);
        void treat (float* samples, uint32_t numFrames, uint32_t sampleRate);
    };

    /** Programs at work, in their order. */
    struct Row
    {
        std::array<Place, CardChain::kMaxPrograms> places;
        uint32_t count = 0, owner = 0;

        void run (float* samples, uint32_t numFrames, uint32_t sampleRate, float* recorded);
    };
    using Origins = std::array<uint32_t, CardChain::kMaxPrograms>;

    static Treatment treatmentOf (const CardProgram&, bool isInStrip);
    Origins findOrigins (const CardChain&, uint32_t count) const;
    void follow (const CardChain&, uint32_t sampleRate);

    Row current, former;
    uint32_t fadingFrames = 0; ///< as long as the former one is heard
    uint32_t framesWithoutChain = 0;
};
