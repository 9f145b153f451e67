#pragma once

#include "interface/ZTK2Models.h"
#include <string>
#include <vector>

/** A signal of a card's mixer: one of its inputs or outputs, by the numbers that its driver has for them. */
struct CardSignal
{
    static constexpr uint32_t kNumInputs = 32, kNumOutputs = 32;
    static constexpr uint32_t kCount = kNumInputs + kNumOutputs;

    static constexpr CardSignal input (uint32_t number) { return { uint8_t (number) }; }
    static constexpr CardSignal output (uint32_t number) { return { uint8_t (kNumInputs + number) }; }
    static constexpr CardSignal none() { return { uint8_t (kCount) }; }

    constexpr bool exists() const { return index < kCount; }
    constexpr bool operator== (CardSignal other) const { return index == other.index; }
    constexpr bool operator!= (CardSignal other) const { return index != other.index; }

    uint8_t index = kCount; // inputs first
};

/** What makes one kind of card different from another. */
struct CardModel
{
    /** A channel between programs and the card, and what of the mixer it leads to or comes from. */
    struct Channel
    {
        uint16_t id;
        CardSignal signal;
    };

    /** The line outputs that can take the place of the monitors. */
    static constexpr uint32_t kNumAlternates = 2;

    /** What is to be known of it by its type alone. */
    explicit CardModel (ZTK2DeviceType deviceType);

    std::string name;
    ZTK2DeviceType type;
    uint16_t deviceID = 2;
    uint16_t subsystem = 2;
    uint32_t fpgaRevision = 0x81090020;
    uint32_t descriptor;
    std::string serial = "ZTA0202400001700";
    uint32_t firmwareVersion = 0x090D0014;
    std::vector<Channel> inputChannels;  ///< that programs record
    std::vector<Channel> outputChannels; ///< that programs play
    std::vector<CardSignal> inputSockets, outputSockets;
    std::vector<CardSignal> silentAtHighRates;
    CardSignal talkback = CardSignal::none();        ///< its own microphone
    uint32_t alternates[kNumAlternates] = { 8, 10 }; ///< the left output of each pair
    bool canBypassMonitorGain = false;               ///< the monitors at full level then
    bool hasMonitorReferences = false;               ///< +4 dBu and -10 dBV; others have 20 and 14 dBu

    uint32_t numDSPs() const { return descriptor >> 8 & 0xFF; }

    /** What a card goes by that nobody gives another. Each model has its own, or the mixer would wait for the one before. */
    uint64_t hardwareID() const { return 0x00A1B2C3 + 0x100 * (uint64_t (type) - kZTK2Corvane); }

    /** The driver's mixer on it. */
    const ZTK2Model::Mixer& mixer() const { return ZTK2Models::Find (type)->mixer; }
    bool hasPreamp (uint32_t input) const { return int32_t (input) <= mixer().lastPreampInput; }

    /** The interface with 4 DSPs. */
    static CardModel corvane();

    /** The model that people call by this name, or that the driver reports as that type; null when there is none. */
    static const CardModel* find (const std::string& name);
    static const CardModel* find (ZTK2DeviceType type);
};
