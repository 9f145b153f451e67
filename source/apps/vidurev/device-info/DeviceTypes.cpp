#include "device-info/DeviceTypes.h"

#include "interface/ZTK2Models.h"

#include <algorithm>

namespace
{
/** Cards without a device type of their own are known by the generation of their FPGA, which is the product that their
    firmware is made for. Here are those that no model of today has. */
constexpr struct
{
    uint32_t generation;
    int cardType;
} oldCards[] = { { 1, 1 }, { 2, 3 }, { 3, 4 }, { 4, 2 }, { 10, 12 } };

/** Models that have always told their type. */
constexpr uint32_t generationsWithType[] = { 14, 21, 22, 24, 25, 26, 30 };

/** One generation was built in two variants, told apart by a character of the serial text. */
constexpr uint32_t generationWithVariants = 3;
constexpr int cardTypeOfVariant5 = 5;
constexpr int variantCharacter = 91 - (int) offsetof (ZTK2DeviceInfo, serial);

int CardTypeByGeneration (const ZTK2DeviceInfo& info)
{
    const auto word = info.fpgaRevision;
    const auto generation = DeviceTypes::IsNewStyleFPGAWord (word) ? (word >> 24) & 0x7F : word >> 28;

    if (generation == generationWithVariants && info.serial[variantCharacter] == '5')
        return cardTypeOfVariant5;

    for (const auto& card : oldCards)
        if (card.generation == generation)
            return card.cardType;
    const auto hasType =
        std::find (std::begin (generationsWithType), std::end (generationsWithType), generation)
        != std::end (generationsWithType);
    const auto* card = hasType ? nullptr : ZTK2Models::FindCardOfFirmware (generation);
    return card != nullptr ? card->number : 0;
}
} // namespace

namespace DeviceTypes
{
bool IsAudioInterface (ZTK2DeviceType type) { return ZTK2Models::IsInterface (type); }

int ConnectionMode (ZTK2DeviceType type)
{
    const auto* model = ZTK2Models::Find (type);
    if (model == nullptr || ! model->IsInterface())
        return 0;
    return model->bus == ZTK2Model::firewire ? 1 : model->bus == ZTK2Model::thunderbolt ? 2 : 0;
}

int CardType (const ZTK2DeviceInfo& info)
{
    const auto* model = ZTK2Models::Find (info.type);
    if (model == nullptr)
        return CardTypeByGeneration (info);

    if (const auto* card = model->FindCard (info.numDSPs))
        return card->number;
    return model->Has (ZTK2Model::anyEdition) ? model->LastCard().number : 0;
}

bool IsNewStyleFPGAWord (uint32_t word) { return (word & 0x60) == 0x20; }

uint32_t FPGAVersionNumber (uint32_t word)
{
    return word & (IsNewStyleFPGAWord (word) ? 0x00FFFFFF : 0x0FFFFFFF);
}
} // namespace DeviceTypes
