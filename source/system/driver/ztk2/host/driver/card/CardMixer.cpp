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
constexpr uint32_t kInputFullScale = 65535;
constexpr uint32_t kBusFullScale = 4095;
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
} // namespace

CardMixer::CardMixer (VirtualCard& ownerCard) : card (ownerCard)
{
    std::fill (std::begin (busEnabled), std::end (busEnabled), true);
    std::fill (std::begin (automaticLevel), std::end (automaticLevel), true);
}

void CardMixer::run (Clock::time_point now)
{
    const std::lock_guard<std::mutex> held (lock);
    const uint32_t hostSequence = card.get (kRegMixerWindow + kMixerHostSequence);
    if (hostSequence != card.get (kRegMixerWindow + kMixerConsumedSequence))
    {
        if (hostSequence != announcedSequence)
        {
            announcedSequence = hostSequence;
            announcedAt = now;
        }
        if (now - announcedAt >= settingsDelay)
        {
            applySettings();
            card.set (kRegMixerWindow + kMixerConsumedSequence, hostSequence);
        }
    }
    if (now - lastReadback >= kReadbackInterval && card.get (kRegMixerWindow + kMixerReadbackReady) == 0)
    {
        writeReadback (now);
        lastReadback = now;
    }
}

void CardMixer::applySettings()
{
    for (uint32_t word = 0; word < kNumSettings; ++word)
    {
        const uint32_t low = card.get (kRegMixerWindow + PcieMixerSetting (word));
        const uint32_t high = card.get (kRegMixerWindow + PcieMixerSetting (word) + 4);
        const uint32_t mask = low >> 16 | (high & 0xFFFF0000);
        const uint32_t value = (low & 0xFFFF) | high << 16;
        settings[word] = (settings[word] & ~mask) | (value & mask);
    }
}

void CardMixer::writeReadback (Clock::time_point now)
{
    uint32_t words[kNumWords] = {};
    for (const Echo& echo : echoes)
        words[echo.word] = settings[echo.setting];
    words[kZTK2ReadUnit] |= kClockReported | kClockLocked;

    for (uint32_t input = 0; input < kNumInputs; ++input)
    {
        const auto level = uint32_t (toneLevel (input, now) * kInputFullScale);
        words[ZTK2InputLevelWord (input)] |= input % 2 == 0 ? level << 16 : level;
    }
    words[kZTK2ReadTemperature] = (words[kZTK2ReadTemperature] & ~0xFF00u) | kTemperature << 8;
    words[kZTK2ReadMonitorLevel] = busLevels (0, now);
    words[kZTK2ReadAux1Level] = busLevels (1, now);
    words[kZTK2ReadAux2Level] = busLevels (2, now);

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

/** Left in the high half, right in the low one. */
uint32_t CardMixer::busLevels (uint32_t bus, Clock::time_point now) const
{
    uint32_t result = 0;
    for (uint32_t side = 0; side < 2; ++side)
    {
        double sum = 0;
        for (uint32_t input = 0; input < kNumInputs && busEnabled[bus]; ++input)
            sum += toneLevel (input, now) * std::abs (levels[input][bus][side]);
        const auto level = uint32_t (std::min (sum, 1.0) * kBusFullScale);
        result |= side == 0 ? level << 16 : level;
    }
    return result;
}

double CardMixer::inputLevel (uint32_t input, Clock::time_point now) const
{
    const std::lock_guard<std::mutex> held (lock);
    return toneLevel (input, now);
}

double CardMixer::toneLevel (uint32_t input, Clock::time_point now) const
{
    if (! automaticLevel[input])
        return fixedLevel[input];
    const double seconds = std::chrono::duration<double> (now - start).count();
    const double decibels = -30 + 15 * std::sin (seconds * (1.5 + 0.1 * input) + input);
    return std::pow (10.0, decibels / 20);
}

void CardMixer::setInputLevel (uint32_t input, bool automatic, double decibels)
{
    const std::lock_guard<std::mutex> held (lock);
    if (input >= kNumInputs)
        return;
    automaticLevel[input] = automatic;
    fixedLevel[input] = std::min (std::pow (10.0, decibels / 20), 1.0);
}

void CardMixer::turnPanel (uint32_t setting, uint32_t mask, uint32_t value)
{
    const std::lock_guard<std::mutex> held (lock);
    if (setting < kNumSettings)
        settings[setting] = (settings[setting] & ~mask) | (value & mask);
}

void CardMixer::setSettingsDelay (std::chrono::milliseconds delay)
{
    const std::lock_guard<std::mutex> held (lock);
    settingsDelay = delay;
}

void CardMixer::setBusEnabled (uint32_t bus, bool enabled)
{
    const std::lock_guard<std::mutex> held (lock);
    if (bus < kNumBuses)
        busEnabled[bus] = enabled;
}

void CardMixer::setLevel (uint32_t dsp, uint32_t input, uint32_t bus, uint32_t side, uint32_t levelBits)
{
    const std::lock_guard<std::mutex> held (lock);
    float level;
    std::memcpy (&level, &levelBits, sizeof (level));
    if (dsp == 0 && input < kNumInputs && bus < kNumBuses && side < 2 && std::isfinite (level))
        levels[input][bus][side] = level;
}
