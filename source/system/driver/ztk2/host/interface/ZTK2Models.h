#pragma once

#include "interface/ZTK2Records.h"

#include <array>

/** The interface models, as kPropMixerTypeId and session files number them. */
enum eMixerTypeId : int32_t
{
    kMixerTypeNone = -1,
    kMixerTypeCorvane = 0,
    kMixerTypeC16 = 1,
    kMixerTypeBrevlin = 2,
    kMixerTypeVesk = 3,
    kMixerTypeCorvaneBlack = 4,
    kMixerTypeDastrel = 5,
    kMixerTypeC16Black = 6,
    kMixerTypeKelmoor = 7,
    kMixerTypeFennick = 8,
    kMixerTypeTalvik2 = 9,
    kMixerTypeTalvik4 = 10,
    kMixerTypeTalvik8 = 11,
    kMixerTypeTalvik16 = 12,
    kMixerTypeHalmir = 13,
    kMixerTypeOrsena = 14,
    kMixerTypeJorvex = 15,
    kMixerTypeCorvaneDovra = 16,
    kMixerTypeCount
};

/** The units as the driver reports them in ZTK2DeviceInfo::type. */
enum eZTK2DeviceType : ZTK2DeviceType
{
    kZTK2FirewireCard = 2,
    kZTK2CorvaneFirewire = 3,
    kZTK2Vantaro = 4,
    kZTK2Corvane = 5,
    kZTK2C16Firewire = 6,
    kZTK2C16 = 7,
    kZTK2Brevlin = 8,
    kZTK2BrevlinFirewire = 9,
    kZTK2VeskFirewire = 10,
    kZTK2Vesk = 11,
    kZTK2CorvaneBlack = 12,
    kZTK2C16Black = 13,
    kZTK2Dastrel = 14,
    kZTK2BrevlinBlack = 15,
    kZTK2BrevlinUSB = 16,
    kZTK2PcieCard = 17,
    kZTK2Kelmoor = 18,
    kZTK2Fennick = 19,
    kZTK2Talvik2 = 20,
    kZTK2Talvik4 = 21,
    kZTK2Talvik8 = 22,
    kZTK2Talvik16 = 23,
    kZTK2Vantaro3 = 24,
    kZTK2Halmir = 25,
    kZTK2Orsena = 26,
    kZTK2Jorvex = 27,
    kZTK2CorvaneDovra = 28
};

/** What holds for a model of interface or card, for all programs. A new model is a row in `models`, its two numbers
    above, its class in the engine and its drawing. */
struct ZTK2Model
{
    enum Bus
    {
        pcie,
        firewire,
        thunderbolt,
        usb
    };

    enum Traits : uint32_t
    {
        desktop = 1,     ///< compact, with finer steps of its knobs: a mixer has one at most
        sixDSPs = 2,     ///< able to run with two; also faster clocked, and with a presence flag
        outputMute = 4,  ///< its outputs are muted while it starts
        unmixed = 8,     ///< no mixer of the engine runs on it
        rackSystem = 16, ///< part of a system whose units have fixed places and a mixer of their own
        lineCues = 32,   ///< a cue mix can leave through line outputs
        busPowered = 64, ///< it has no supply of its own that could be switched off
        anyEdition = 128 ///< one with another number of DSPs passes for the last of its cards
    };

    /** By what a card says which model it is. */
    struct Identity
    {
        uint32_t family; ///< in its descriptor
        char serial[5];  ///< in its serial number, for models that share a family
    };

    /** The mixer that the driver runs on an interface. Cards without inputs have no buses. */
    struct Mixer
    {
        int32_t type;
        uint32_t numInputs;
        uint32_t numBuses;
        int32_t lastPreampInput;
    };

    /** An edition of a model. */
    struct Card
    {
        uint32_t numDSPs; ///< 0: however many there are
        int number;
        uint32_t firmware;   ///< the product that its firmware is made for
        const char* edition; ///< behind the model's name
    };
    using Cards = std::array<Card, 3>;

    eZTK2DeviceType type;
    const char* name;
    const char* picture;
    eMixerTypeId mixerTypeId;
    Bus bus;
    uint32_t traits;
    Identity identity;
    Mixer mixer;
    Cards cards;

    constexpr bool IsInterface() const { return mixer.numBuses != 0; }
    constexpr bool Has (Traits trait) const { return (traits & trait) != 0; }

    /** Interfaces whose audio firmware streams, links peer to peer and has a version of its own. */
    constexpr bool Streams() const { return IsInterface() && bus == thunderbolt; }

    /** The edition of that number, or null. */
    constexpr const Card* FindCardOfNumber (int number) const
    {
        for (const auto& card : cards)
            if (card.number == number && number != 0)
                return &card;
        return nullptr;
    }
    constexpr bool IsCard (int number) const { return FindCardOfNumber (number) != nullptr; }

    constexpr const Card& LastCard() const
    {
        std::size_t last = cards.size() - 1;
        while (last > 0 && cards[last].number == 0)
            --last;
        return cards[last];
    }

    /** The edition with that many DSPs, or null. */
    constexpr const Card* FindCard (uint32_t numDSPs) const
    {
        for (const auto& card : cards)
            if (card.number != 0 && (card.numDSPs == 0 || card.numDSPs == numDSPs))
                return &card;
        return nullptr;
    }
};

namespace ZTK2Models
{
using M = ZTK2Model;

// Models that were built for two links are the same cards.
inline constexpr M::Cards corvane{ { { 4, 7, 9, " VIER" }, { 2, 6, 8, " ZWO" } } },
    corvane16{ { { 4, 13, 11, "" } } }, brisa{ { { 2, 14, 13, " - ZWO" }, { 1, 15, 12, " - EINS" } } },
    tarnwell{ { { 4, 16, 14, "" } } };

// clang-format off
inline constexpr ZTK2Model models[] = {
    // reported as          name                           picture                  the engine's model      bus             traits
    //     identity          the driver's mixer    cards
    { kZTK2FirewireCard,    "ZTK-2 Vantaro",               "vantaro_firewire",      kMixerTypeNone,         M::firewire,    0,
        {},               { 0, 0, 0, -1 },      { { { 4, 10, 7, " FireWire - VIER" }, { 2, 9, 6, " FireWire - ZWO" } } } },
    { kZTK2CorvaneFirewire, "Corvane",                     "corvane",               kMixerTypeCorvane,      M::firewire,    0,
        {},               { 0, 32, 7, 3 },      corvane },
    { kZTK2Vantaro,         "ZTK-2 Vantaro Thunderbolt",   "vantaro_thunderbolt",   kMixerTypeNone,         M::thunderbolt, 0,
        { 7 },            { 0, 0, 0, -1 },      { { { 4, 17, 16, " - VIER" }, { 8, 18, 17, " - ACHT" } } } },
    { kZTK2Corvane,         "Corvane",                     "corvane",               kMixerTypeCorvane,      M::thunderbolt, 0,
        { 1 },            { 0, 32, 7, 3 },      corvane },
    { kZTK2C16Firewire,     "Corvane 16",                  "corvane_16",            kMixerTypeC16,          M::firewire,    M::anyEdition,
        {},               { 1, 32, 7, -1 },     corvane16 },
    { kZTK2C16,             "Corvane 16",                  "corvane_16",            kMixerTypeC16,          M::thunderbolt, M::anyEdition,
        { 4 },            { 1, 32, 7, -1 },     corvane16 },
    { kZTK2Brevlin,         "Corvane Brisa",               "corvane_brisa",         kMixerTypeBrevlin,      M::thunderbolt, M::desktop | M::lineCues | M::anyEdition,
        { 5 },            { 2, 32, 7, 1 },      brisa },
    { kZTK2BrevlinFirewire, "Corvane Brisa",               "corvane_brisa",         kMixerTypeBrevlin,      M::firewire,    M::unmixed | M::anyEdition,
        {},               { 2, 32, 7, 1 },      brisa },
    { kZTK2VeskFirewire,    "Tarnwell",                    "tarnwell",              kMixerTypeVesk,         M::firewire,    M::unmixed | M::rackSystem | M::anyEdition,
        {},               { 3, 24, 1, -1 },     tarnwell },
    { kZTK2Vesk,            "Tarnwell",                    "tarnwell",              kMixerTypeVesk,         M::thunderbolt, M::unmixed | M::rackSystem | M::anyEdition,
        { 6 },            { 3, 24, 1, -1 },     tarnwell },
    { kZTK2CorvaneBlack,    "Corvane 8",                   "corvane_8",             kMixerTypeCorvaneBlack, M::thunderbolt, 0,
        { 8 },            { 4, 32, 7, 3 },      { { { 4, 19, 19, " - VIER" }, { 2, 20, 18, " - ZWO" } } } },
    { kZTK2C16Black,        "Corvane 16 MkII",             "corvane_16mkii",        kMixerTypeC16Black,     M::thunderbolt, M::anyEdition,
        { 9 },            { 5, 32, 7, -1 },     { { { 4, 21, 20, "" } } } },
    { kZTK2Dastrel,         "Corvane 8p",                  "corvane_8p",            kMixerTypeDastrel,      M::thunderbolt, M::anyEdition,
        { 11 },           { 6, 32, 7, 7 },      { { { 4, 24, 23, "" } } } },
    { kZTK2BrevlinBlack,    "Corvane Brisa Black",         "corvane_brisa",         kMixerTypeBrevlin,      M::thunderbolt, M::anyEdition,
        { 10 },           { 7, 32, 7, 1 },      { { { 2, 22, 22, " - ZWO" }, { 1, 23, 21, " - EINS" } } } },
    { kZTK2BrevlinUSB,      "Corvane Brisa USB",           "corvane_brisa",         kMixerTypeBrevlin,      M::usb,         0,
        {},               { 2, 32, 7, 1 },      { { { 0, 25, 24, " - ZWO" } } } },
    { kZTK2PcieCard,        "ZTK-2 Vantaro USB",           "vantaro_thunderbolt",   kMixerTypeNone,         M::pcie,        0,
        {},               { 0, 0, 0, -1 },      { { { 4, 26, 25, " - VIER" }, { 8, 27, 26, " - ACHT" } } } },
    { kZTK2Kelmoor,         "Corvane Brisa MkII",          "corvane_brisa_mk2",     kMixerTypeKelmoor,      M::thunderbolt, M::desktop | M::lineCues | M::anyEdition,
        { 14 },           { 8, 32, 7, 1 },      { { { 4, 30, 29, " - VIER" }, { 2, 29, 28, " - ZWO" }, { 1, 28, 27, " - EINS" } } } },
    { kZTK2Fennick,         "Kestrix",                     "kestrix",               kMixerTypeFennick,      M::thunderbolt, M::desktop | M::lineCues | M::outputMute | M::busPowered,
        { 0, "2016" },    { 9, 32, 7, 1 },      { { { 0, 31, 30, "" } } } },
    { kZTK2Talvik2,         "Corvane r6",                  "corvane_r6",            kMixerTypeTalvik2,      M::thunderbolt, M::sixDSPs,
        { 0, "2019" },    { 10, 32, 7, 1 },     { { { 0, 33, 32, " - SECH" } } } },
    { kZTK2Talvik4,         "Corvane r8",                  "corvane_r8",            kMixerTypeTalvik4,      M::thunderbolt, M::sixDSPs,
        { 0, "2018" },    { 11, 32, 7, 3 },     { { { 0, 34, 33, " - SECH" } } } },
    { kZTK2Talvik8,         "Corvane r8p",                 "corvane_r8p",           kMixerTypeTalvik8,      M::thunderbolt, M::sixDSPs,
        { 0, "2017" },    { 12, 32, 7, 7 },     { { { 0, 35, 34, " - SECH" } } } },
    { kZTK2Talvik16,        "Corvane r16",                 "corvane_r16",           kMixerTypeTalvik16,     M::thunderbolt, M::sixDSPs,
        { 0, "2020" },    { 13, 32, 7, -1 },    { { { 0, 36, 35, " - SECH" } } } },
    { kZTK2Vantaro3,        "ZTK-2 Vantaro Thunderbolt 3", "vantaro_thunderbolt_3", kMixerTypeNone,         M::thunderbolt, 0,
        { 18 },           { 0, 0, 0, -1 },      { { { 4, 37, 36, " - VIER" }, { 8, 38, 37, " - ACHT" } } } },
    { kZTK2Halmir,          "Corvane Brisa X",             "corvane_brisa_x",       kMixerTypeHalmir,       M::thunderbolt, M::desktop,
        { 19 },           { 15, 32, 7, 1 },     { { { 1, 39, 38, " - EINS" }, { 2, 40, 39, " - ZWO" }, { 4, 41, 40, " - VIER" } } } },
    { kZTK2Orsena,          "Corvane r4",                  "corvane_r4",            kMixerTypeOrsena,       M::thunderbolt, M::desktop,
        { 16 },           { 14, 32, 7, 3 },     { { { 0, 42, 31, " - VIER" } } } },
    { kZTK2Jorvex,          "Corvane Dovra USB",           "corvane_dovra",         kMixerTypeJorvex,       M::usb,         M::desktop | M::lineCues,
        {},               { 9, 32, 7, 1 },      { { { 0, 43, 41, "" } } } },
    { kZTK2CorvaneDovra,    "Corvane Dovra",               "corvane_dovra",         kMixerTypeCorvaneDovra, M::thunderbolt, M::desktop | M::lineCues | M::outputMute | M::busPowered,
        { 0, "2032" },    { 9, 32, 7, 1 },      { { { 0, 32, 30, "" } } } },
};
// clang-format on

/** The model behind the number of a card, or null. */
constexpr const ZTK2Model* FindModelOfCard (int card)
{
    for (const auto& model : models)
        if (model.IsCard (card))
            return &model;
    return nullptr;
}

/** The row of a reported type, or null. */
constexpr const ZTK2Model* Find (ZTK2DeviceType type)
{
    for (const auto& model : models)
        if (model.type == type)
            return &model;
    return nullptr;
}

/** Whether the type is known and its row passes the test. */
template <typename Test>
constexpr bool Is (ZTK2DeviceType type, Test&& test)
{
    const auto* model = Find (type);
    return model != nullptr && test (*model);
}

constexpr bool IsInterface (ZTK2DeviceType type)
{
    return Is (type, [] (auto& m) { return m.IsInterface(); });
}
constexpr bool Streams (ZTK2DeviceType type)
{
    return Is (type, [] (auto& m) { return m.Streams(); });
}
constexpr bool Has (ZTK2DeviceType type, ZTK2Model::Traits trait)
{
    return Is (type, [trait] (auto& m) { return m.Has (trait); });
}
constexpr bool IsOn (ZTK2DeviceType type, ZTK2Model::Bus bus)
{
    return Is (type, [bus] (auto& m) { return m.bus == bus; });
}

/** The edition that a product of the firmware is made for, or null. */
constexpr const ZTK2Model::Card* FindCardOfFirmware (uint32_t product)
{
    for (const auto& model : models)
        for (const auto& card : model.cards)
            if (card.number != 0 && card.firmware == product)
                return &card;
    return nullptr;
}

/** Whether the engine's mixer can run on a card of that number, when it hangs on that bus. */
constexpr bool IsMixedOn (int card, ZTK2Model::Bus bus)
{
    for (const auto& model : models)
        if (model.IsInterface() && ! model.Has (ZTK2Model::unmixed) && model.bus == bus
            && model.IsCard (card))
            return true;
    return false;
}

/** The row that names the mixers of a model of the engine, or null. */
constexpr const ZTK2Model* FindMixer (int mixerTypeId)
{
    for (const auto& model : models)
        if (model.mixerTypeId == mixerTypeId && mixerTypeId != kMixerTypeNone)
            return &model;
    return nullptr;
}

/** Whether one of the units behind a model of the engine passes the test. */
template <typename Test>
constexpr bool IsMixer (int mixerTypeId, Test&& test)
{
    for (const auto& model : models)
        if (model.mixerTypeId == mixerTypeId && mixerTypeId != kMixerTypeNone && test (model))
            return true;
    return false;
}

constexpr bool MixerHas (int mixerTypeId, ZTK2Model::Traits trait)
{
    return IsMixer (mixerTypeId, [trait] (auto& m) { return m.Has (trait); });
}

/** Whether mixers of that model belong to a rack system. */
constexpr bool IsRackSystem (int mixerTypeId) { return MixerHas (mixerTypeId, ZTK2Model::rackSystem); }

/** Of a preamp's gain and of the monitor knob; 0 without them. */
constexpr int KnobSteps (int mixerTypeId)
{
    return IsRackSystem (mixerTypeId) ? 0 : MixerHas (mixerTypeId, ZTK2Model::desktop) ? 54 : 48;
}

static_assert (
    []
    {
        for (const auto& model : models)
            if (Find (model.type) != &model || model.name == nullptr || model.picture == nullptr
                || model.cards[0].number == 0)
                return false;
        return true;
    }(),
    "a row of `models` has the type of another one, or lacks its name, its picture or its card");

static_assert (
    []
    {
        for (int type = 0; type < kMixerTypeCount; ++type)
            if (FindMixer (type) == nullptr)
                return false;
        return true;
    }(),
    "an eMixerTypeId has no row in `models`");

/** The engine's model behind the number of a card. */
constexpr eMixerTypeId MixerTypeOfCard (int card)
{
    const auto* model = FindModelOfCard (card);
    return model != nullptr ? model->mixerTypeId : kMixerTypeNone;
}
} // namespace ZTK2Models
