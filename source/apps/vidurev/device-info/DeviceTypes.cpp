#include "device-info/DeviceTypes.h"

namespace
{
constexpr uint32_t anyNumber = 0;

struct CardTypeRow
{
    ZTK2DeviceType type;
    uint32_t numDSPs; // anyNumber matches the rest
    int cardType;
};

constexpr CardTypeRow cardTypes[] = {
    { 2, 4, 10 },          { 2, 2, 9 },           { 3, 4, 7 },           { 3, 2, 6 },
    { 5, 4, 7 },           { 5, 2, 6 },           { 4, 4, 17 },          { 4, 8, 18 },
    { 6, anyNumber, 13 },  { 7, anyNumber, 13 },  { 8, 2, 14 },          { 8, anyNumber, 15 },
    { 9, 2, 14 },          { 9, anyNumber, 15 },  { 10, anyNumber, 16 }, { 11, anyNumber, 16 },
    { 12, 4, 19 },         { 12, 2, 20 },         { 13, anyNumber, 21 }, { 14, anyNumber, 24 },
    { 15, 2, 22 },         { 15, anyNumber, 23 }, { 16, anyNumber, 25 }, { 17, 4, 26 },
    { 17, 8, 27 },         { 18, 4, 30 },         { 18, 2, 29 },         { 18, anyNumber, 28 },
    { 19, anyNumber, 31 }, { 20, anyNumber, 33 }, { 21, anyNumber, 34 }, { 22, anyNumber, 35 },
    { 23, anyNumber, 36 }, { 24, 4, 37 },         { 24, 8, 38 },         { 25, 1, 39 },
    { 25, 2, 40 },         { 25, 4, 41 },         { 26, anyNumber, 42 }, { 27, anyNumber, 43 },
    { 28, anyNumber, 32 },
};
constexpr ZTK2DeviceType lastTypeWithCardType = 28;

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

constexpr int kFirewire = 1;
constexpr int kThunderbolt = 2;

/** Indexed by device type. */
constexpr int connectionModes[] = { 0,
                                    0,
                                    0,
                                    kFirewire,
                                    0,
                                    kThunderbolt,
                                    kFirewire,
                                    kThunderbolt,
                                    kThunderbolt,
                                    kFirewire,
                                    kFirewire,
                                    kThunderbolt,
                                    kThunderbolt,
                                    kThunderbolt,
                                    kThunderbolt,
                                    kThunderbolt,
                                    0,
                                    0,
                                    kThunderbolt,
                                    kThunderbolt,
                                    kThunderbolt,
                                    kThunderbolt,
                                    kThunderbolt,
                                    kThunderbolt,
                                    0,
                                    kThunderbolt,
                                    kThunderbolt,
                                    0,
                                    kThunderbolt };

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
bool IsAudioInterface (ZTK2DeviceType type)
{
    return type == 3 || (type >= 5 && type <= 16) || (type >= 18 && type <= 23) || (type >= 25 && type <= 28);
}

int ConnectionMode (ZTK2DeviceType type)
{
    return type >= 0 && type < (ZTK2DeviceType) std::size (connectionModes) ? connectionModes[type] : 0;
}

int CardType (const ZTK2DeviceInfo& info)
{
    if (info.type <= 1 || info.type > lastTypeWithCardType)
        return CardTypeByGeneration (info);

    for (const auto& row : cardTypes)
        if (row.type == info.type && (row.numDSPs == anyNumber || row.numDSPs == info.numDSPs))
            return row.cardType;
    return 0;
}

bool IsNewStyleFPGAWord (uint32_t word) { return (word & 0x60) == 0x20; }

uint32_t FPGAVersionNumber (uint32_t word)
{
    return word & (IsNewStyleFPGAWord (word) ? 0x00FFFFFF : 0x0FFFFFFF);
}
} // namespace DeviceTypes
