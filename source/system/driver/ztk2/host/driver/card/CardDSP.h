#pragma once

#include "driver/card/CardPrograms.h"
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

    bool takeCommandEntry();
    bool giveResponse();
    void feed (const uint32_t* words, uint32_t count);
    void losePlace();
    void execute (const Words& command);

    void loadBlock (const Words& command, bool code);
    void compactCode();
    void moveWords (uint32_t from, uint32_t to, uint32_t count);
    void writeSparse (const Words& command);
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
    std::unordered_map<uint32_t, CardChainSound[2]> instances; // what runs for programs, by address
    std::map<uint32_t, SharedBlock> sharedBlocks;              // by resource id
};
