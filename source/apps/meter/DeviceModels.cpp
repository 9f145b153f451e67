// Names and pictures of all units, by the number that the driver's information has for them.

#include "meter/DeviceModels.h"

#include "interface/ZTK2Models.h"
#include "look/ZTKPictures.h"
#include "meter/ZTKMeter.h"

namespace
{
struct Unit
{
    juce::String name, picture;
};

/** Cards of the first generation, which report no type. */
constexpr struct
{
    int cardType;
    const char *name, *picture;
} oldCards[] = {
    { 1, "ZTK-2 EINS", "eins" }, { 2, "ZTK-2 EINS/Laptop", "laptop" }, { 3, "ZTK-2 ZWO", "zwo" },
    { 4, "ZTK-2 VIER", "vier" }, { 5, "ZTK-2 VIER/Laptop", "eins" },   { 12, "ZTK-2 ACHT", "acht" },
};

/** Without a name for an unknown one. */
Unit find (int cardType)
{
    for (const auto& card : oldCards)
        if (card.cardType == cardType)
            return { card.name, card.picture };
    if (const auto* model = ZTK2Models::FindModelOfCard (cardType))
        return { juce::String (model->name) + model->FindCardOfNumber (cardType)->edition, model->picture };
    return {};
}
} // namespace

juce::String GetDeviceModelName (int cardType) { return find (cardType).name; }

void GetNameAndImageForZTK2Device (int cardType, juce::String& name, juce::Image& image)
{
    const auto unit = find (cardType);
    name = unit.name.isNotEmpty() ? unit.name : "Unknown ZTK Device";
    if (unit.picture.isNotEmpty())
        image = ZTKPictures::image ("unit_" + unit.picture);
}
