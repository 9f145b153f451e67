#include "driver/pcie/PcieModels.h"

#include "driver/common/CZTLogger.h"
#include "driver/pcie/PcieRegisters.h"
#include <cstring>

#define ZTLOG_FILE 0x13
#define ZTLOG_FACILITY kZTK2FacPcieDevice

namespace
{
using namespace PcieCard;

/** Families whose model follows from the serial number. */
constexpr uint32_t kFamilySerial1 = 15;
constexpr uint32_t kFamilySerial2 = 17;

struct FamilyType
{
    uint32_t family;
    ZTK2DeviceType type;
};
constexpr FamilyType familyTypes[] = { { 1, 5 },   { 2, 4 },   { 4, 7 },   { 5, 8 },   { 6, 11 },  { 7, 4 },
                                       { 8, 12 },  { 9, 13 },  { 10, 15 }, { 11, 14 }, { 14, 18 }, { 15, 19 },
                                       { 16, 26 }, { 17, 22 }, { 18, 24 }, { 19, 25 }, { 63, -1 } };

/** Characters 4 to 7 of the serial number. */
struct SerialModel
{
    char code[5];
    ZTK2DeviceType type;
    const char* name;
};
constexpr SerialModel serialModels[] = { { "2016", 19, "Zentara Audio Kestrix" },
                                         { "2019", 20, "Zentara Audio Corvane r6 - SECH" },
                                         { "2018", 21, "Zentara Audio Corvane r8 - SECH" },
                                         { "2017", 22, "Zentara Audio Corvane r8p - SECH" },
                                         { "2020", 23, "Zentara Audio Corvane r16 - SECH" },
                                         { "2032", 28, "Zentara Audio Corvane Dovra" } };

constexpr uint32_t kAnyCount = 0;

struct FamilyName
{
    uint32_t family;
    uint32_t numDSPs; // kAnyCount ends the family's rows
    const char* name;
};
constexpr FamilyName familyNames[] = {
    { 1, 2, "Corvane Thunderbolt - ZWO" },
    { 1, 4, "Corvane Thunderbolt - VIER" },
    { 1, kAnyCount, "Corvane Thunderbolt" },
    { 3, 8, "Zentara Audio ZTK-2 Acht" },
    { 3, kAnyCount, "Unrecognized ZTK-2 Device" },
    { 4, 4, "Zentara Audio Corvane 16 Thunderbolt" },
    { 4, kAnyCount, "Unrecognized Corvane 16 Device" },
    { 5, 1, "Zentara Audio Corvane Brisa - EINS" },
    { 5, 2, "Zentara Audio Corvane Brisa - ZWO" },
    { 5, kAnyCount, "Unrecognized Corvane Brisa" },
    { 6, 4, "Tarnwell Thunderbolt" },
    { 6, kAnyCount, "Unrecognized Tarnwell Device" },
    { 7, 4, "ZTK-2 Vantaro Thunderbolt - VIER" },
    { 7, 8, "ZTK-2 Vantaro Thunderbolt - ACHT" },
    { 7, kAnyCount, "Unrecognized ZTK-2 Device" },
    { 8, 2, "Zentara Audio Corvane 8 - ZWO" },
    { 8, 4, "Zentara Audio Corvane 8 - VIER" },
    { 8, kAnyCount, "Unrecognized Corvane 8 Device" },
    { 9, 4, "Zentara Audio Corvane 16 MkII" },
    { 9, kAnyCount, "Unrecognized Corvane 16 MkII Device" },
    { 11, 4, "Zentara Audio Corvane 8p" },
    { 11, kAnyCount, "Unrecognized Corvane 8p Device" },
    { 14, 1, "Zentara Audio Corvane Brisa MkII - EINS" },
    { 14, 2, "Zentara Audio Corvane Brisa MkII - ZWO" },
    { 14, 4, "Zentara Audio Corvane Brisa MkII - VIER" },
    { 14, kAnyCount, "Unrecognized Corvane Brisa MkII" },
    { 16, kAnyCount, "Zentara Audio Corvane r4 - VIER" },
    { 18, 4, "ZTK-2 Vantaro Thunderbolt 3 - VIER" },
    { 18, 8, "ZTK-2 Vantaro Thunderbolt 3 - ACHT" },
    { 18, kAnyCount, "Unrecognized ZTK-2 Vantaro Thunderbolt 3" },
    { 19, 1, "Zentara Audio Corvane Brisa X - EINS" },
    { 19, 2, "Zentara Audio Corvane Brisa X - ZWO" },
    { 19, 4, "Zentara Audio Corvane Brisa X - VIER" },
    { 19, kAnyCount, "Unrecognized Corvane Brisa X" },
};

struct OldModel
{
    uint32_t numDSPs;
    const char* name;
};
constexpr OldModel oldModels[] = { { 0, nullptr },
                                   { 1, "Zentara Audio ZTK-2 EINS" },
                                   { 2, "Zentara Audio ZTK-2 ZWO" },
                                   { 4, "Zentara Audio ZTK-2 VIER" },
                                   { 1, "Zentara Audio ZTK-2 EINS/Laptop" } };
constexpr const char* kUnrecognized = "Unrecognized ZTK-2 Device";

bool namedBySerial (uint32_t cardFamily)
{
    return cardFamily == kFamilySerial1 || cardFamily == kFamilySerial2;
}

const SerialModel* findSerialModel (const char* serial)
{
    for (const SerialModel& model : serialModels)
        if (std::memcmp (serial + 4, model.code, 4) == 0)
            return &model;
    return nullptr;
}

ZTK2DeviceType typeOfFamily (uint32_t cardFamily)
{
    for (const FamilyType& entry : familyTypes)
        if (entry.family == cardFamily)
            return entry.type;
    return 0;
}

ZTK2DeviceType typeBySerial (PcieCardInfo& card, ZTK2DeviceType type)
{
    const char first = card.serial[4];
    if (first != 0 && (first < '0' || first > '9'))
    {
        ZTLOG (2, uint8_t (first));
        std::memset (card.serial, 0, sizeof (card.serial));
    }
    if (const SerialModel* const model = findSerialModel (card.serial))
        return model->type;
    ZTLOG (2, type);
    return type == 19 ? 28 : type;
}
} // namespace

void PcieModels::identify (PcieCardInfo& card)
{
    if (! isNewFormat (card.fpgaRevision))
    {
        card.type = 0;
        card.revision = 0;
        card.numDSPs = numDSPsOfOldCard (card.fpgaRevision);
        return;
    }
    const uint32_t cardFamily = family (card.descriptor);
    card.type = typeOfFamily (cardFamily);
    if (cardFamily == kFamilyOffline)
        ZTLOG (1, card.descriptor);
    if (namedBySerial (cardFamily))
        card.type = typeBySerial (card, card.type);
    card.revision = PcieCard::revision (card.descriptor);
    card.numDSPs = PcieCard::numDSPs (card.descriptor);
    if (card.numDSPs > kMaxDSPs)
        card.numDSPs = 0;
}

const char* PcieModels::name (const PcieCardInfo& card)
{
    if (! isNewFormat (card.fpgaRevision))
    {
        const uint32_t model = oldModel (card.fpgaRevision);
        return model >= 1 && model < std::size (oldModels) ? oldModels[model].name : kUnrecognized;
    }
    const uint32_t cardFamily = family (card.descriptor);
    if (namedBySerial (cardFamily))
    {
        const SerialModel* const model = findSerialModel (card.serial);
        return model != nullptr ? model->name : "Zentara Audio Corvane: Unknown serial number";
    }
    for (const FamilyName& entry : familyNames)
        if (entry.family == cardFamily
            && (entry.numDSPs == kAnyCount || entry.numDSPs == PcieCard::numDSPs (card.descriptor)))
            return entry.name;
    return kUnrecognized;
}

uint32_t PcieModels::numDSPsOfOldCard (uint32_t fpgaRevision)
{
    const uint32_t model = oldModel (fpgaRevision);
    return model < std::size (oldModels) ? oldModels[model].numDSPs : 0;
}
