#pragma once

#include "driver/card/CardPrograms.h"
#include "interface/ZTK2PluginRings.h"
#include <array>
#include <atomic>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

class CardMixer;
class VirtualCard;

/** One DSP with its two rings: takes commands as one stream of words, keeps a memory, and answers. Of the plug-ins'
    programs it knows the samples; all others copy their inputs to their outputs. */
class CardDSP
{
public:
    CardDSP (VirtualCard& ownerCard, CardMixer& cardMixer, uint32_t dspIndex);

    /** Takes one entry of the command ring, or gives one answer. False when there is nothing to do. */
    bool step();

    /** The driver has reset the engine, or the DSP starts again. */
    void reset() { resetRequested = true; }
    void setFrozen (bool shouldFreeze) { frozen = shouldFreeze; }

private:
    struct Command;
    using Words = std::vector<uint32_t>;

    /** A block that the driver has placed in the DSP's memory. */
    struct SharedBlock
    {
        uint32_t address;
        uint32_t size;
        bool code;
    };

    /** What runs for a program: its left and its right side. */
    using Sound = std::array<CardChainSound, 2>;

    bool takeCommandEntry();
    bool giveResponse();
    void feed (const uint32_t* words, uint32_t count);
    void losePlace();
    void execute (const Words& command);

    void loadBlock (const Words& command, bool code);
    void compactCode();
    void moveWords (uint32_t from, uint32_t to, uint32_t count);
    void moveSounds (uint32_t from, uint32_t to, uint32_t count);
    void writeSparse (const Words& command);
    uint32_t sampleRateOf (const CardChain&) const;
    void readInput (uint32_t address, float* samples) const;
    Sound& soundOf (const Words& command, const CardChain&,
                    const float (&inputs)[2][ZTK2PluginRings::kTickSize]);
    void process (const Words& command, uint32_t numOutputs, bool isChain);
    void readBack (const Words& command);

    uint32_t read (uint32_t address) const { return memory.read (address); }
    void write (uint32_t address, uint32_t value) { memory.write (address, value); }

    VirtualCard& card;
    CardMixer& mixer;
    const uint32_t index;
    std::atomic<bool> frozen{ false }, resetRequested{ false };
    bool lost = false; // its place in the stream: it takes nothing until it is reset

    // Used by the card's DMA thread only.
    Words stream;
    uint64_t expected = 0; // words of the command that is arriving; 0: its header is not there yet
    std::deque<Words> responses;
    CardMemory memory;
    std::unordered_map<uint32_t, Sound> sounds;   // by the program's address
    std::map<uint32_t, SharedBlock> sharedBlocks; // by resource id
};
