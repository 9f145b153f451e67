#pragma once

#include "interface/ZTK2Records.h"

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

/** What holds for a model of interface or card. A new model is a row in `models`, its two numbers above, and its
    class in the engine. */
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
        desktop = 1,    ///< at most one of these at a time
        sixDSPs = 2,    ///< able to run with two; also faster clocked, and with a presence flag
        outputMute = 4, ///< its outputs are muted while it starts
        unmixed = 8,    ///< no mixer of the engine runs on it
        rackSystem = 16 ///< part of a system whose units have fixed places and a mixer of their own
    };

    /** The mixer that the driver runs on an interface. Cards without inputs have no buses. */
    struct Mixer
    {
        int32_t type;
        uint32_t numInputs;
        uint32_t numBuses;
        int32_t lastPreampInput;
    };

    /** The number of a card with that many DSPs; 0 is any other number of them. */
    struct Card
    {
        uint32_t numDSPs;
        int number;
    };

    eZTK2DeviceType type;
    eMixerTypeId mixerTypeId;
    Bus bus;
    uint32_t traits;
    Mixer mixer;
    Card cards[3];

    constexpr bool IsInterface() const { return mixer.numBuses != 0; }
    constexpr bool Has (Traits trait) const { return (traits & trait) != 0; }

    /** Interfaces whose audio firmware streams, links peer to peer and has a version of its own. */
    constexpr bool Streams() const { return IsInterface() && bus == thunderbolt; }

    constexpr bool IsCard (int number) const
    {
        for (const auto& card : cards)
            if (card.number == number && number != 0)
                return true;
        return false;
    }
};

namespace ZTK2Models
{
// clang-format off
inline constexpr ZTK2Model models[] = {
    // reported as           the engine's model      bus                      traits                                         the driver's mixer   cards
    { kZTK2FirewireCard,     kMixerTypeNone,         ZTK2Model::firewire,     0,                                             { 0, 0, 0, -1 },     { { 4, 10 }, { 2, 9 } } },
    { kZTK2CorvaneFirewire,  kMixerTypeCorvane,      ZTK2Model::firewire,     0,                                             { 0, 32, 7, 3 },     { { 4, 7 }, { 2, 6 } } },
    { kZTK2Vantaro,          kMixerTypeNone,         ZTK2Model::thunderbolt,  0,                                             { 0, 0, 0, -1 },     { { 4, 17 }, { 8, 18 } } },
    { kZTK2Corvane,          kMixerTypeCorvane,      ZTK2Model::thunderbolt,  0,                                             { 0, 32, 7, 3 },     { { 4, 7 }, { 2, 6 } } },
    { kZTK2C16Firewire,      kMixerTypeC16,          ZTK2Model::firewire,     0,                                             { 1, 32, 7, -1 },    { { 0, 13 } } },
    { kZTK2C16,              kMixerTypeC16,          ZTK2Model::thunderbolt,  0,                                             { 1, 32, 7, -1 },    { { 0, 13 } } },
    { kZTK2Brevlin,          kMixerTypeBrevlin,      ZTK2Model::thunderbolt,  ZTK2Model::desktop,                            { 2, 32, 7, 1 },     { { 2, 14 }, { 0, 15 } } },
    { kZTK2BrevlinFirewire,  kMixerTypeBrevlin,      ZTK2Model::firewire,     ZTK2Model::unmixed,                            { 2, 32, 7, 1 },     { { 2, 14 }, { 0, 15 } } },
    { kZTK2VeskFirewire,     kMixerTypeVesk,         ZTK2Model::firewire,     ZTK2Model::unmixed | ZTK2Model::rackSystem,     { 3, 24, 1, -1 },    { { 0, 16 } } },
    { kZTK2Vesk,             kMixerTypeVesk,         ZTK2Model::thunderbolt,  ZTK2Model::unmixed | ZTK2Model::rackSystem,     { 3, 24, 1, -1 },    { { 0, 16 } } },
    { kZTK2CorvaneBlack,     kMixerTypeCorvaneBlack, ZTK2Model::thunderbolt,  0,                                             { 4, 32, 7, 3 },     { { 4, 19 }, { 2, 20 } } },
    { kZTK2C16Black,         kMixerTypeC16Black,     ZTK2Model::thunderbolt,  0,                                             { 5, 32, 7, -1 },    { { 0, 21 } } },
    { kZTK2Dastrel,          kMixerTypeDastrel,      ZTK2Model::thunderbolt,  0,                                             { 6, 32, 7, 7 },     { { 0, 24 } } },
    { kZTK2BrevlinBlack,     kMixerTypeBrevlin,      ZTK2Model::thunderbolt,  0,                                             { 7, 32, 7, 1 },     { { 2, 22 }, { 0, 23 } } },
    { kZTK2BrevlinUSB,       kMixerTypeBrevlin,      ZTK2Model::usb,          0,                                             { 2, 32, 7, 1 },     { { 0, 25 } } },
    { kZTK2PcieCard,         kMixerTypeNone,         ZTK2Model::pcie,         0,                                             { 0, 0, 0, -1 },     { { 4, 26 }, { 8, 27 } } },
    { kZTK2Kelmoor,          kMixerTypeKelmoor,      ZTK2Model::thunderbolt,  ZTK2Model::desktop,                            { 8, 32, 7, 1 },     { { 4, 30 }, { 2, 29 }, { 0, 28 } } },
    { kZTK2Fennick,          kMixerTypeFennick,      ZTK2Model::thunderbolt,  ZTK2Model::desktop | ZTK2Model::outputMute,    { 9, 32, 7, 1 },     { { 0, 31 } } },
    { kZTK2Talvik2,          kMixerTypeTalvik2,      ZTK2Model::thunderbolt,  ZTK2Model::sixDSPs,                            { 10, 32, 7, 1 },    { { 0, 33 } } },
    { kZTK2Talvik4,          kMixerTypeTalvik4,      ZTK2Model::thunderbolt,  ZTK2Model::sixDSPs,                            { 11, 32, 7, 3 },    { { 0, 34 } } },
    { kZTK2Talvik8,          kMixerTypeTalvik8,      ZTK2Model::thunderbolt,  ZTK2Model::sixDSPs,                            { 12, 32, 7, 7 },    { { 0, 35 } } },
    { kZTK2Talvik16,         kMixerTypeTalvik16,     ZTK2Model::thunderbolt,  ZTK2Model::sixDSPs,                            { 13, 32, 7, -1 },   { { 0, 36 } } },
    { kZTK2Vantaro3,         kMixerTypeNone,         ZTK2Model::thunderbolt,  0,                                             { 0, 0, 0, -1 },     { { 4, 37 }, { 8, 38 } } },
    { kZTK2Halmir,           kMixerTypeHalmir,       ZTK2Model::thunderbolt,  ZTK2Model::desktop,                            { 15, 32, 7, 1 },    { { 1, 39 }, { 2, 40 }, { 4, 41 } } },
    { kZTK2Orsena,           kMixerTypeOrsena,       ZTK2Model::thunderbolt,  ZTK2Model::desktop,                            { 14, 32, 7, 3 },    { { 0, 42 } } },
    { kZTK2Jorvex,           kMixerTypeJorvex,       ZTK2Model::usb,          0,                                             { 9, 32, 7, 1 },     { { 0, 43 } } },
    { kZTK2CorvaneDovra,     kMixerTypeCorvaneDovra, ZTK2Model::thunderbolt,  ZTK2Model::desktop | ZTK2Model::outputMute,    { 9, 32, 7, 1 },     { { 0, 32 } } },
};
// clang-format on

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

/** Whether the engine's mixer can run on a card of that number, when it hangs on that bus. */
constexpr bool IsMixedOn (int card, ZTK2Model::Bus bus)
{
    for (const auto& model : models)
        if (model.IsInterface() && ! model.Has (ZTK2Model::unmixed) && model.bus == bus
            && model.IsCard (card))
            return true;
    return false;
}

/** Whether mixers of that model belong to a rack system. */
constexpr bool IsRackSystem (int mixerTypeId)
{
    for (const auto& model : models)
        if (model.mixerTypeId == mixerTypeId && model.Has (ZTK2Model::rackSystem))
            return true;
    return false;
}

/** The engine's model behind the number of a card. */
constexpr eMixerTypeId MixerTypeOfCard (int card)
{
    for (const auto& model : models)
        if (model.IsCard (card))
            return model.mixerTypeId;
    return kMixerTypeNone;
}
} // namespace ZTK2Models
