/*
 * Turns the identification words of a card into a device type, a DSP count and a product name. The
 * top bit of the FPGA revision picks the path: old cards are looked up by the model number in that
 * same word, newer ones by the family in their descriptor, and two families by serial number.
 * identify() stores its results in the record, while name() decodes the raw fields again. They
 * share the serial number: identify() blanks one that it cannot use, and name() then finds no
 * model for it either.
 */
#include "driver/pcie/PcieModels.h"

#include "driver/common/CZTLogger.h"
#include "driver/pcie/PcieRegisters.h"
#include "interface/ZTK2Models.h"
#include <cstring>

#define ZTLOG_FILE 0x13
#define ZTLOG_FACILITY kZTK2FacPcieDevice

namespace
{
using namespace PcieCard;

/** Families whose model follows from the serial number, and what they are without one that is known. */
constexpr uint32_t kFamilySerial1 = 15;
constexpr uint32_t kFamilySerial2 = 17;
constexpr ZTK2DeviceType kUnknownOfFamily1 = 28, kUnknownOfFamily2 = 22;

constexpr uint32_t kFamilyOldVantaro = 2;

constexpr uint32_t kAnyCount = 0;
constexpr const char* kUnrecognized = "Unrecognized ZTK-2 Device";

/** Cards whose names are not made of the model's. */
struct FamilyName
{
    uint32_t family;
    uint32_t numDSPs; // kAnyCount ends the family's rows
    const char* name;
};
// The first matching row wins, so a row for any count has to follow the exact ones. Family 1 with
// 4 DSPs is the VIER and with 3 gets the plain name; family 3 with 4 DSPs matches no row and goes
// on to the model table.
constexpr FamilyName familyNames[] = {
    { 1, 2, "Corvane Thunderbolt - ZWO" },
    { 1, 4, "Corvane Thunderbolt - VIER" },
    { 1, kAnyCount, "Corvane Thunderbolt" },
    { 3, 8, "Zentara Audio ZTK-2 Acht" },
    { 4, 4, "Zentara Audio Corvane 16 Thunderbolt" },
    { 6, 4, "Tarnwell Thunderbolt" },
    { 7, 4, "ZTK-2 Vantaro Thunderbolt - VIER" },
    { 7, 8, "ZTK-2 Vantaro Thunderbolt - ACHT" },
    { 7, kAnyCount, kUnrecognized },
    { 10, kAnyCount, kUnrecognized },
    { 18, 4, "ZTK-2 Vantaro Thunderbolt 3 - VIER" },
    { 18, 8, "ZTK-2 Vantaro Thunderbolt 3 - ACHT" },
    { 18, kAnyCount, "Unrecognized ZTK-2 Vantaro Thunderbolt 3" },
};

struct OldModel
{
    uint32_t numDSPs;
    const char* name;
};
// The position in the table is the model number. Row 0 has no name.
constexpr OldModel oldModels[] = { { 0, nullptr },
                                   { 1, "Zentara Audio ZTK-2 EINS" },
                                   { 2, "Zentara Audio ZTK-2 ZWO" },
                                   { 4, "Zentara Audio ZTK-2 VIER" },
                                   { 1, "Zentara Audio ZTK-2 EINS/Laptop" } };

bool namedBySerial (uint32_t cardFamily)
{
    return cardFamily == kFamilySerial1 || cardFamily == kFamilySerial2;
}

const ZTK2Model* findBySerial (const char* serial)
{
    // Characters 4 to 7 of the serial number decide. Models without a serial are passed over, or a
    // blanked number could match them.
    for (const auto& model : ZTK2Models::models)
        if (model.identity.serial[0] != 0 && std::memcmp (serial + 4, model.identity.serial, 4) == 0)
            return &model;
    return nullptr;
}

const ZTK2Model* findByFamily (uint32_t cardFamily)
{
    for (const auto& model : ZTK2Models::models)
        if (model.identity.family == cardFamily && cardFamily != 0)
            return &model;
    return nullptr;
}

ZTK2DeviceType typeOfFamily (uint32_t cardFamily)
{
    if (cardFamily == kFamilyOffline)
        return -1;
    if (cardFamily == kFamilyOldVantaro)
        return kZTK2Vantaro;
    const auto* model = findByFamily (cardFamily);
    return model != nullptr ? model->type : 0;
}

ZTK2DeviceType typeBySerial (PcieCardInfo& card, ZTK2DeviceType unknown)
{
    const char first = card.serial[4];
    // A zero may pass, as it matches no model anyway. Any other character that is not a digit
    // clears the whole field, which also keeps it out of later lookups.
    if (first != 0 && (first < '0' || first > '9'))
    {
        ZTLOG (2, uint8_t (first));
        std::memset (card.serial, 0, sizeof (card.serial));
    }
    if (const auto* model = findBySerial (card.serial))
        return model->type;
    ZTLOG (2, unknown);
    return unknown;
}

std::string nameOfModel (const ZTK2Model& model, uint32_t numDSPs)
{
    // The edition depends on the DSP count; a count for which the model has no card gives the
    // unrecognized form of the name.
    if (const auto* edition = model.FindCard (numDSPs))
        return std::string ("Zentara Audio ") + model.name + edition->edition;
    return std::string ("Unrecognized ") + model.name + (model.Has (ZTK2Model::desktop) ? "" : " Device");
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
    // As an example, the descriptor 0x00F00430 holds family 15, revision 3 and 4 DSPs.
    const uint32_t cardFamily = family (card.descriptor);
    card.type = typeOfFamily (cardFamily);
    if (cardFamily == kFamilyOffline)
        ZTLOG (1, card.descriptor);
    if (namedBySerial (cardFamily))
        card.type = typeBySerial (card, cardFamily == kFamilySerial1 ? kUnknownOfFamily1 : kUnknownOfFamily2);
    card.revision = PcieCard::revision (card.descriptor);
    card.numDSPs = PcieCard::numDSPs (card.descriptor);
    // A count above eight is recorded as none, which keeps the field within kMaxDSPs.
    if (card.numDSPs > kMaxDSPs)
        card.numDSPs = 0;
}

std::string PcieModels::name (const PcieCardInfo& card)
{
    if (! isNewFormat (card.fpgaRevision))
    {
        const uint32_t model = oldModel (card.fpgaRevision);
        // Row 0 is kept out because a std::string cannot be made from its null name.
        return model >= 1 && model < std::size (oldModels) ? oldModels[model].name : kUnrecognized;
    }
    const uint32_t cardFamily = family (card.descriptor), count = PcieCard::numDSPs (card.descriptor);
    if (namedBySerial (cardFamily))
    {
        const auto* model = findBySerial (card.serial);
        return model != nullptr ? nameOfModel (*model, count)
                                : "Zentara Audio Corvane: Unknown serial number";
    }
    for (const FamilyName& entry : familyNames)
        if (entry.family == cardFamily && (entry.numDSPs == kAnyCount || entry.numDSPs == count))
            return entry.name;
    const auto* model = findByFamily (cardFamily);
    return model != nullptr ? nameOfModel (*model, count) : kUnrecognized;
}

uint32_t PcieModels::numDSPsOfOldCard (uint32_t fpgaRevision)
{
    // The revision 0x20000000 is model 2 and has 2 DSPs. With the top bit clear the model can be
    // as high as 7, so 5 to 7 fall outside the table and give 0.
    const uint32_t model = oldModel (fpgaRevision);
    return model < std::size (oldModels) ? oldModels[model].numDSPs : 0;
}
