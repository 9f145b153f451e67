#include "device-info/DeviceTypes.h"

#include "interface/ZTK2Models.h"

namespace
{
/** Cards without a device type of their own are known by the generation of their FPGA. */
constexpr struct
{
    uint32_t generation;
    int cardType;
} cardTypesByGeneration[] = {
    { 1, 1 },   { 2, 3 },   { 3, 4 },   { 4, 2 },   { 6, 9 },   { 7, 10 },  { 8, 6 },   { 9, 7 },
    { 10, 12 }, { 11, 13 }, { 12, 15 }, { 13, 14 }, { 16, 17 }, { 17, 18 }, { 18, 20 }, { 19, 19 },
    { 20, 21 }, { 23, 24 }, { 27, 28 }, { 28, 29 }, { 29, 30 }, { 31, 42 }, { 32, 33 }, { 33, 34 },
    { 34, 35 }, { 35, 36 }, { 36, 37 }, { 37, 38 }, { 38, 39 }, { 39, 40 }, { 40, 41 }, { 41, 43 },
};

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

    for (const auto& row : cardTypesByGeneration)
        if (row.generation == generation)
            return row.cardType;
    return 0;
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

    for (const auto& card : model->cards)
        if (card.numDSPs == 0 || card.numDSPs == info.numDSPs)
            return card.number;
    return 0;
}

bool IsNewStyleFPGAWord (uint32_t word) { return (word & 0x60) == 0x20; }

uint32_t FPGAVersionNumber (uint32_t word)
{
    return word & (IsNewStyleFPGAWord (word) ? 0x00FFFFFF : 0x0FFFFFFF);
}
} // namespace DeviceTypes
