#include "driver/card/CardMixer.h"

#include "driver/card/VirtualCard.h"
#include "driver/pcie/PcieMixerRegisters.h"
#include "driver/pcie/PcieRegisters.h"
#include "interface/ZTK2MixerWords.h"
#include <algorithm>
#include <cmath>
#include <cstring>

namespace
{
constexpr uint32_t kNumWords = 40;
constexpr uint32_t kFirstVirtualInput = 24;
constexpr uint32_t kTemperature = 41; // degrees
constexpr uint32_t kClockReported = 1u << 30;
constexpr uint32_t kClockLocked = 1u << 31;
constexpr auto kReadbackInterval = std::chrono::milliseconds (8);

/** The front panel: these readback words show what is set. */
struct Echo
{
    uint32_t word;
    uint32_t setting;
};
constexpr Echo echoes[] = { { kZTK2ReadSwitches, 0 },
                            { kZTK2ReadMonitor, 2 },
                            { kZTK2ReadGains, 3 },
                            { kZTK2ReadSwitches2, 12 },
                            { kZTK2ReadUnit, 13 },
                            { kZTK2ReadGains2, 14 },
                            { kZTK2ReadGainKnobs, 17 },
                            { kZTK2ReadOutputKnobs, 18 },
                            { kZTK2ReadCleanOutputKnobs, 19 },
                            { kZTK2ReadGainKnobs + kZTK2KnobWordsOfNextInputs, 25 },
                            { kZTK2ReadOutputKnobs + kZTK2KnobWordsOfNextInputs, 26 },
                            { kZTK2ReadCleanOutputKnobs + kZTK2KnobWordsOfNextInputs, 27 },
                            { kZTK2ReadSelectedKnobs, 23 },
                            { kZTK2ReadSelectedKnobs2, 31 } };

void setBits (DeviceMixerSettings::Words& words, uint32_t word, uint32_t mask, uint32_t value)
{
    words.values[word] = (words.values[word] & ~mask) | (value & mask);
    words.known[word] |= mask;
}

/** Left in the high half, right in the low one. */
uint32_t levelWord (float left, float right, uint32_t fullScale)
{
    const auto level = [fullScale] (float peak)
    { return uint32_t (std::min (peak, 1.0f) * float (fullScale) + 0.5f); };
    return level (left) << 16 | level (right);
}
} // namespace

CardMixer::CardMixer (VirtualCard& ownerCard) : card (ownerCard) {}

bool CardMixer::run (Clock::time_point now)
{
    const std::lock_guard<std::mutex> held (lock);
    const bool isBusy = takeSettings (now);
    if (now - lastReadback >= kReadbackInterval && card.get (kRegMixerWindow + kMixerReadbackReady) == 0)
    {
        writeReadback (now);
        lastReadback = now;
    }
    return isBusy;
}

void CardMixer::CommandsBefore::note (const VirtualCard& card)
{
    for (uint32_t dsp = 0; dsp < card.model().numDSPs(); ++dsp)
    {
        last[dsp] = card.get (PcieRingBase (dsp) + kRingProducer);
        left[dsp] = kNumRingEntries;
    }
}

bool CardMixer::CommandsBefore::areDone (const VirtualCard& card)
{
    bool result = true;
    for (uint32_t dsp = 0; dsp < card.model().numDSPs(); ++dsp)
    {
        const uint32_t distance =
            (last[dsp] - card.get (PcieRingBase (dsp) + kRingConsumer)) & (kNumRingEntries - 1);
        left[dsp] = distance < left[dsp] ? distance : 0; // it grows when the card is past them
        result &= left[dsp] == 0;
    }
    return result;
}

/** Settings count as taken when they are heard, and so is everything that was sent before them. */
bool CardMixer::takeSettings (Clock::time_point now)
{
    constexpr auto longestCommand = std::chrono::milliseconds (50); // a DSP that hangs holds up no other part
    const uint32_t hostSequence = card.get (kRegMixerWindow + kMixerHostSequence);
    const bool isNew = hostSequence != card.get (kRegMixerWindow + kMixerConsumedSequence);
    if (isNew && hostSequence != announcedSequence)
    {
        announcedSequence = hostSequence;
        announcedAt = now;
        commandsBefore.note (card);
        isApplied = false;
    }
    if (! isApplied && now - announcedAt >= settingsDelay
        && (commandsBefore.areDone (card) || now - announcedAt >= longestCommand))
    {
        applySettings();
        isApplied = true;
    }
    publishFactors();
    if (isNew && isApplied && sound.hasReached (appliedWith))
        card.set (kRegMixerWindow + kMixerConsumedSequence, hostSequence);
    return isNew;
}

void CardMixer::applySettings()
{
    for (uint32_t word = 0; word < kNumSettings; ++word)
    {
        const uint32_t low = card.get (kRegMixerWindow + PcieMixerSetting (word));
        const uint32_t high = card.get (kRegMixerWindow + PcieMixerSetting (word) + 4);
        const uint32_t mask = low >> 16 | (high & 0xFFFF0000);
        const uint32_t value = (low & 0xFFFF) | high << 16;
        setBits (settings.words, word, mask, value);
    }
    isChanged = true;
    appliedWith = numPublished + 1;
}

void CardMixer::publishFactors()
{
    const uint32_t sampleRate = card.audioSide().sampleRate();
    if (! isChanged && sampleRate == settings.sampleRate)
        return;
    settings.sampleRate = sampleRate;
    auto factors = std::make_unique<CardFactors> (card.model(), settings);
    factors->number = ++numPublished;
    published.publish (std::move (factors));
    isChanged = false;
}

void CardMixer::writeReadback (Clock::time_point now)
{
    uint32_t words[kNumWords] = {};
    for (const Echo& echo : echoes)
        words[echo.word] = settings.words.values[echo.setting];
    words[kZTK2ReadUnit] |= kClockReported | kClockLocked;

    const auto pair = [this] (uint32_t input, uint32_t fullScale)
    { return levelWord (sound.takeInputPeak (input), sound.takeInputPeak (input + 1), fullScale); };
    for (const CardSignal socket : card.model().inputSockets)
        if (socket.index % 2 == 0)
            words[ZTK2InputLevelWord (socket.index)] = pair (socket.index, kZTK2InputFullScale);
    for (uint32_t input = kFirstVirtualInput; input < kNumInputs; input += 2)
        words[ZTK2InputLevelWord (input)] = pair (input, kZTK2InputFullScale);
    words[kZTK2ReadTemperature] = (words[kZTK2ReadTemperature] & ~0xFF00u) | kTemperature << 8;
    const auto speakers = [this] (uint32_t first) {
        return levelWord (sound.takeMonitorPeak (first), sound.takeMonitorPeak (first + 1),
                          kZTK2BusFullScale);
    };
    words[kZTK2ReadMonitorLevel] = speakers (0);
    for (uint32_t pair = 0; pair < CardFactor::kNumSpeakerLines / 2; ++pair)
        words[kZTK2ReadSurroundLevels + pair] = speakers (2 + 2 * pair);
    words[kZTK2ReadAux1Level] = pair (CardBuses::auxReturns[0], kZTK2BusFullScale);
    words[kZTK2ReadAux2Level] = pair (CardBuses::auxReturns[1], kZTK2BusFullScale);

    const auto checkWord = [&words]
    {
        uint32_t check = 0;
        for (uint32_t i = 0; i < kNumWords - 2; ++i)
            check ^= words[i];
        return check;
    };
    // Blocks whose check words read all ones count as missing.
    if (checkWord() == 0 || checkWord() == 0xFFFFFFFF)
        words[kZTK2ReadUnused] ^= 1;
    words[kZTK2ReadCheck] = checkWord();
    words[kZTK2ReadCheckInverse] = ~words[kZTK2ReadCheck];
    for (uint32_t i = 0; i < kNumWords; ++i)
        card.set (kRegMixerWindow + kMixerReadback + 4 * i, words[i]);
    card.set (kRegMixerWindow + kMixerReadbackReady, 1);
}

// ---- what is set ----

template <class Change>
void CardMixer::change (Change&& apply)
{
    const std::lock_guard<std::mutex> held (lock);
    apply();
    isChanged = true;
}

void CardMixer::setTestTone (uint32_t input, double decibels)
{
    if (input < kNumInputs)
        change (
            [&]
            { settings.inputs[input].testTone = float (std::min (std::pow (10.0, decibels / 20), 1.0)); });
}

void CardMixer::clearTestTone (uint32_t input)
{
    if (input < kNumInputs)
        change ([&] { settings.inputs[input].testTone = CardSettings::Input().testTone; });
}

void CardMixer::turnPanel (uint32_t setting, uint32_t mask, uint32_t value)
{
    if (setting < kNumSettings)
        change ([&] { setBits (settings.words, setting, mask, value); });
}

void CardMixer::setSettingsDelay (std::chrono::milliseconds delay)
{
    const std::lock_guard<std::mutex> held (lock);
    settingsDelay = delay;
}

void CardMixer::setBusEnabled (uint32_t bus, bool enabled)
{
    if (bus < kNumBuses)
        change ([&] { settings.busEnabled[bus] = enabled; });
}

namespace
{
float toFloat (uint32_t bits)
{
    float value;
    std::memcpy (&value, &bits, sizeof (value));
    return value;
}
} // namespace

void CardMixer::setLevel (uint32_t dsp, uint32_t input, uint32_t bus, uint32_t side, uint32_t levelBits)
{
    const float level = toFloat (levelBits);
    if (dsp == 0 && input < kNumInputs && bus < kNumBuses && side < 2 && std::isfinite (level))
        change ([&] { settings.inputs[input].levels[bus][side] = level; });
}

/** Where a strip goes on, only its own DSP is told. */
void CardMixer::setInputParam (uint32_t dsp, uint32_t input, uint32_t kind, uint32_t value)
{
    constexpr uint32_t scale = 5, route = 7, span = 8, spanTarget = 0x3F;
    if (input >= kNumInputs)
        return;
    CardSettings::Input& set = settings.inputs[input];
    if (kind == span)
        change ([&] { set.span = value & spanTarget; });
    else if (dsp == 0 && kind == route)
        change ([&] { set.route = value; });
    else if (dsp == 0 && kind == scale && std::isfinite (toFloat (value)))
        change ([&] { set.scale = toFloat (value); });
}
