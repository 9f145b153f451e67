#include "driver/card/CardDSP.h"

#include "driver/card/CardMixer.h"
#include "driver/card/VirtualCard.h"
#include "driver/pcie/PcieRegisters.h"
#include "interface/ZTK2PluginRings.h"
#include <algorithm>
#include <cmath>

namespace
{
constexpr uint32_t kMemoryEntry = 0x80000000;
constexpr uint32_t kLongLength = 0x40000000;
constexpr uint32_t kIndexMask = kNumRingEntries - 1;
using ZTK2PluginRings::kTickSize;
constexpr uint32_t kMaxStoredBlock = 1u << 20; // longer ones are firmware, which nobody reads back
constexpr uint32_t kReinitialise =
    0x20000000; // a process command's flag: the program has come from another DSP

/** What the driver may send. */
enum Code : uint32_t
{
    kLoadCode = 0x01,
    kCompactCode = 0x02,
    kReleaseCode = 0x03,
    kLoadData = 0x04,
    kMoveShared = 0x05,
    kReleaseData = 0x06,
    kWriteArray = 0x07,
    kFill = 0x08,
    kMovePrivate = 0x09,
    kProcessOne = 0x0A,
    kProcess = 0x0B,
    kReadback = 0x0C,
    kFirmware = 0x12,
    kEEPROM = 0x13,
    kSparseWrite = 0x14,
    kMemorySpecs = 0x15,
    kProcessChainOne = 0x18,
    kProcessChain = 0x19,
    kBusEnable = 0x1C,
    kLevel = 0x1D,
    kInputParam = 0x1E,
    kStripChain = 0x1F,
    kLastCode = 0x23
};

float numberOrSilence (float sample) { return std::isfinite (sample) ? sample : 0; }

/** What lies between two commands is no command when the host has written over one. */
bool isHeader (uint32_t word)
{
    const uint32_t code = word >> 16 & 0x3FFF;
    return word == 0 || (word >> 31 == 0 && code >= kLoadCode && code <= kLastCode);
}
/** Files for the flash memory have their header in an entry of its own. */
bool isFile (uint32_t header)
{
    const uint32_t code = header >> 16 & 0x3FFF;
    return code == kFirmware || code == kEEPROM;
}
} // namespace

CardDSP::CardDSP (VirtualCard& ownerCard, CardMixer& cardMixer, uint32_t dspIndex)
    : card (ownerCard), mixer (cardMixer), index (dspIndex)
{
}

// ---- rings ----

bool CardDSP::step()
{
    if (resetRequested.exchange (false))
    {
        stream.clear();
        expected = 0;
        responses.clear();
        lost = false;
    }
    const uint32_t control = card.get (kRegDMAControl);
    const bool running = (control & 1) != 0 && (control >> (index + 1) & 1) != 0;
    if (! running || frozen)
        return false;
    const bool gave = giveResponse();
    return (! lost && takeCommandEntry()) || gave;
}

namespace
{
/** Where entry n of a ring lies in the computer's memory. */
uint64_t entryAddress (const VirtualCard& card, uint32_t ring, uint32_t entry)
{
    constexpr uint32_t entriesPerPage = kRingPageSize / kRingEntrySize;
    const uint32_t page = ring + kRingPages + 8 * (entry / entriesPerPage);
    return (card.get (page) | uint64_t (card.get (page + 4)) << 32)
           + kRingEntrySize * (entry % entriesPerPage);
}
} // namespace

bool CardDSP::takeCommandEntry()
{
    const uint32_t ring = PcieRingBase (index);
    const uint32_t consumer = card.get (ring + kRingConsumer);
    if (consumer == card.get (ring + kRingProducer))
        return false;

    uint32_t entry[4] = {};
    if (card.readMemory (entryAddress (card, ring, consumer), entry, sizeof (entry)))
    {
        const uint32_t count = entry[0] & 0xFFFF;
        if ((entry[0] & kMemoryEntry) == 0)
        {
            const uint32_t inlineCount = std::min (count, 4u);
            card.trace (index, entry, inlineCount);
            feed (entry, inlineCount);
        }
        else if (count > 0)
        {
            Words words (count);
            const uint64_t address = entry[2] | uint64_t (entry[3]) << 32, end = address + words.size() * 4;
            if (card.readMemory (address, words.data(), words.size() * 4))
            {
                card.trace (index, words.data(), count);
                feed (words.data(), count);
                if (! stream.empty() && end % kRingPageSize != 0 && ! isFile (stream.front()))
                    losePlace(); // a command goes on in the next entry only where a page ends
            }
        }
    }
    card.advanceConsumer (ring, consumer, (consumer + 1) & kIndexMask, card.vectorFor (index, 0));
    return true;
}

/** An answer waits until the driver has given room for it. Its first word comes last: that is what the driver
    looks at. */
bool CardDSP::giveResponse()
{
    const uint32_t ring = PcieRingBase (index) + kRingResponse;
    const uint32_t consumer = card.get (ring + kRingConsumer);
    if (responses.empty() || consumer == card.get (ring + kRingProducer))
        return false;

    uint32_t entry[4] = {};
    if (card.readMemory (entryAddress (card, ring, consumer), entry, sizeof (entry))
        && (entry[0] & 0xFFFF) != 0)
    {
        const Words& response = responses.front();
        const uint64_t address = entry[2] | uint64_t (entry[3]) << 32;
        const size_t count = std::min<size_t> (entry[0] & 0xFFFF, response.size());
        if (count > 1)
            card.writeMemory (address + 4, response.data() + 1, (count - 1) * 4);
        card.writeMemory (address, response.data(), 4);
        responses.pop_front();
    }
    card.advanceConsumer (ring, consumer, (consumer + 1) & kIndexMask, card.vectorFor (index, 1));
    return true;
}

// ---- the stream of commands ----

void CardDSP::losePlace()
{
    lost = true;
    card.set (PcieDSPBase (index) + kDSPRegFault, kDSPFaultCorruptStream);
}

void CardDSP::feed (const uint32_t* words, uint32_t count)
{
    for (uint32_t i = 0; i < count; ++i)
    {
        stream.push_back (words[i]);
        const uint32_t header = stream.front();
        if (! isHeader (header))
            return losePlace();
        if (expected == 0)
        {
            if ((header & kLongLength) == 0)
                expected = header & 0xFFFF;
            else if (stream.size() == 2)
                expected = stream[1];
            else
                continue;
            if (expected == 0) // an empty word between commands
            {
                stream.clear();
                continue;
            }
        }
        if (stream.size() < expected)
            continue;
        execute (stream);
        stream.clear();
        expected = 0;
    }
}

void CardDSP::execute (const Words& command)
{
    const auto word = [&command] (size_t i) { return i < command.size() ? command[i] : 0; };
    const uint32_t code = command[0] >> 16 & 0x3FFF;
    switch (code)
    {
        case kLoadCode:
            loadBlock (command, true);
            break;
        case kLoadData:
            loadBlock (command, false);
            break;
        case kCompactCode:
            compactCode();
            break;
        case kReleaseCode:
        case kReleaseData:
            sharedBlocks.erase (word (1));
            break;
        case kMoveShared:
            if (const auto block = sharedBlocks.find (word (1)); block != sharedBlocks.end())
            {
                moveWords (block->second.address, word (3), block->second.size);
                block->second.address = word (3);
            }
            break;
        case kMovePrivate:
            moveWords (word (1), word (2), word (3));
            moveSounds (word (1), word (2), word (3));
            break;
        case kWriteArray:
            for (uint32_t i = 2; i < command.size(); ++i)
                write (word (1) + i - 2, command[i]);
            break;
        case kFill:
            for (uint32_t i = 0; i < std::min (word (3), kMaxStoredBlock); ++i)
                write (word (1) + i, word (2));
            break;
        case kSparseWrite:
            writeSparse (command);
            break;
        case kMemorySpecs: // pairs of an address and what lies there: where the blocks of an instance are
            for (size_t i = 1; i + 1 < command.size(); i += 2)
                write (command[i], command[i + 1]);
            break;
        case kStripChain:
            mixer.inserts().setChain (memory, word (1) & 0xFFFF, word (1) >> 16, word (2));
            break;
        case kProcessOne:
        case kProcessChainOne:
            process (command, 1, code == kProcessChainOne);
            break;
        case kProcess:
        case kProcessChain:
            process (command, 2, code == kProcessChain);
            break;
        case kReadback:
            readBack (command);
            break;
        case kFirmware:
            responses.push_back ({ 0x80040004, 0, 0, 0 });
            break;
        case kEEPROM:
            responses.push_back ({ 0x80090004, 0, word (1), word (2) });
            break;
        case kBusEnable:
            mixer.setBusEnabled (word (1), word (2) != 0);
            break;
        case kLevel:
            mixer.setLevel (index, word (1), word (2) & 0xFFFFFF, word (2) >> 24, word (3));
            break;
        case kInputParam:
            mixer.setInputParam (index, word (1), word (2), word (3));
            break;
        default:
            break; // nothing that shows outside the DSP
    }
    mixer.inserts().refresh (memory);
}

// ---- memory ----

void CardDSP::moveWords (uint32_t from, uint32_t to, uint32_t count)
{
    Words words (std::min (count, kMaxStoredBlock));
    for (uint32_t i = 0; i < words.size(); ++i)
        words[i] = read (from + i);
    for (uint32_t i = 0; i < words.size(); ++i)
        write (to + i, words[i]);
}

/** What runs for a program goes where its memory goes. */
void CardDSP::moveSounds (uint32_t from, uint32_t to, uint32_t count)
{
    const auto takeAll = [&] (uint32_t first)
    {
        std::vector<decltype (sounds)::node_type> taken;
        for (auto next = sounds.begin(); next != sounds.end();)
            if (const auto found = next++; found->first - first < count)
                taken.push_back (sounds.extract (found));
        return taken;
    };
    auto moved = takeAll (from);
    takeAll (to); // whose memory is written over
    for (auto& sound : moved)
    {
        sound.key() += to - from;
        sounds.insert (std::move (sound));
    }
}

/** {header, address, the image}: the image's second word is its id. */
void CardDSP::loadBlock (const Words& command, bool code)
{
    if (command.size() < 4)
        return;
    const uint32_t resourceID = command[3];
    const auto size = uint32_t (std::min<size_t> (command.size() - 2, kMaxStoredBlock));
    for (uint32_t i = 0; i < size; ++i)
        write (command[1] + i, command[i + 2]);
    sharedBlocks[resourceID] = { command[1], size, code };
    responses.push_back ({ 0x80070004, 0, resourceID, 0 });
}

void CardDSP::compactCode()
{
    std::vector<SharedBlock*> blocks;
    for (auto& entry : sharedBlocks)
        if (entry.second.code)
            blocks.push_back (&entry.second);
    std::sort (blocks.begin(), blocks.end(),
               [] (const SharedBlock* a, const SharedBlock* b) { return a->address < b->address; });
    uint32_t next = card.get (PcieDSPBase (index) + kDSPRegCodeStart);
    for (SharedBlock* const block : blocks)
    {
        moveWords (block->address, next, block->size);
        block->address = next;
        next += block->size;
    }
}

/** {header, first address, mask of the words after it that stay as they are, values} */
void CardDSP::writeSparse (const Words& command)
{
    if (command.size() < 4)
        return;
    uint32_t address = command[1];
    uint32_t skip = command[2];
    write (address, command[3]);
    for (size_t i = 4; i < command.size(); ++i)
    {
        for (++address; (skip & 1) != 0; skip >>= 1)
            ++address;
        skip >>= 1;
        write (address, command[i]);
    }
}

// ---- programs ----

/** In a mixer's strip it is the card's. A program that stands alone runs at its host's, if it tells that. */
uint32_t CardDSP::sampleRateOf (const CardChain& chain) const
{
    constexpr float lowest = 8000, highest = 768000;
    for (const CardProgram& program : chain.programs)
        if (const float rate = memory.readFloat (program.block + kWordSampleRate);
            rate >= lowest && rate <= highest)
            return uint32_t (std::lround (rate));
    return card.audioSide().sampleRate();
}

/** Anything may come from a host. What is no number is silence. */
void CardDSP::readInput (uint32_t address, float* samples) const
{
    for (uint32_t i = 0; i < kTickSize; ++i)
        samples[i] = numberOrSilence (memory.readFloat (address + i));
}

/** What runs for a program that has just come begins anew: whoever lay there before has left nothing. */
CardDSP::Sound& CardDSP::soundOf (const Words& command, const CardChain& chain,
                                  const float (&inputs)[2][kTickSize])
{
    const uint32_t instance = command[3];
    Sound& sound = sounds[instance];
    if (read (instance + kWordStart) != kPlugInStart)
        return sound;
    write (instance + kWordStart, 0);
    const bool isInSound = (command[1] & kReinitialise) != 0;
    for (uint32_t side = 0; side < sound.size(); ++side)
        sound[side].start (chain, isInSound ? inputs[side][0] : 0);
    return sound;
}

/** {header, flags, sequence number, instance}: one tick. The inputs lie at the start of the data memory, 64 samples each. */
void CardDSP::process (const Words& command, uint32_t numOutputs, bool isChain)
{
    if (command.size() < 4)
        return;
    const uint32_t instance = command[3];
    const uint32_t numInputs = std::clamp (read (instance + kWordInputs), 1u, 2u);
    const uint32_t inputBase = card.get (PcieDSPBase (index) + kDSPRegDMStart);
    CardChain chain;
    if (isChain)
        chain = CardChain::read (memory, instance);
    else
        chain.programs = { CardProgram::read (memory, read (instance + kWordProgram), instance) };

    float samples[2][kTickSize];
    for (uint32_t side = 0; side < 2; ++side)
        readInput (inputBase + kTickSize * std::min (side, numInputs - 1), samples[side]);
    Sound& sound = soundOf (command, chain, samples);
    const uint32_t sampleRate = sampleRateOf (chain);
    for (uint32_t output = 0; output < numOutputs; ++output)
    {
        sound[output].run (chain, samples[output], kTickSize, sampleRate);
        std::transform (samples[output], samples[output] + kTickSize, samples[output], numberOrSilence);
        Words tick (4 + kTickSize);
        tick[0] = 0x80020044;
        tick[2] = output;
        std::memcpy (&tick[4], samples[output], sizeof (samples[output]));
        responses.push_back (std::move (tick));
    }
}

/** {header, address, count, region id} */
void CardDSP::readBack (const Words& command)
{
    constexpr uint32_t maxWords = 512;
    if (command.size() < 4)
        return;
    const uint32_t count = std::min (command[2], maxWords);
    Words response{ 0x80010000 | (count + 2), command[3] };
    for (uint32_t i = 0; i < count; ++i)
        response.push_back (read (command[1] + i));
    responses.push_back (std::move (response));
}
