// Names and pictures of all models, by the number that the driver's information has for them.

#include "meter/DeviceModels.h"

#include "look/ZTKPictures.h"
#include "meter/ZTKMeter.h"

namespace
{
struct Model
{
    int cardType;
    const char* name;
    const char* picture;
};

constexpr Model models[] = {
    { 1, "ZTK-2 EINS", "eins" },
    { 2, "ZTK-2 EINS/Laptop", "laptop" },
    { 3, "ZTK-2 ZWO", "zwo" },
    { 4, "ZTK-2 VIER", "vier" },
    { 5, "ZTK-2 VIER/Laptop", "eins" },
    { 6, "Corvane ZWO", "corvane" },
    { 7, "Corvane VIER", "corvane" },
    { 9, "ZTK-2 Vantaro FireWire - ZWO", "vantaro_firewire" },
    { 10, "ZTK-2 Vantaro FireWire - VIER", "vantaro_firewire" },
    { 12, "ZTK-2 ACHT", "acht" },
    { 13, "Corvane 16", "corvane_16" },
    { 14, "Corvane Brisa - ZWO", "brisa" },
    { 15, "Corvane Brisa - EINS", "brisa" },
    { 16, "Tarnwell", "tarnwell" },
    { 17, "ZTK-2 Vantaro Thunderbolt - VIER", "vantaro_thunderbolt" },
    { 18, "ZTK-2 Vantaro Thunderbolt - ACHT", "vantaro_thunderbolt" },
    { 19, "Corvane 8 - VIER", "corvane_8_black" },
    { 20, "Corvane 8 - ZWO", "corvane_8_black" },
    { 21, "Corvane 16 MkII", "corvane_16_black" },
    { 22, "Corvane Brisa Black - ZWO", "brisa" },
    { 23, "Corvane Brisa Black - EINS", "brisa" },
    { 24, "Corvane 8p", "corvane_8p_black" },
    { 25, "Corvane Brisa USB - ZWO", "brisa" },
    { 26, "ZTK-2 Vantaro USB - VIER", "vantaro_thunderbolt" },
    { 27, "ZTK-2 Vantaro USB - ACHT", "vantaro_thunderbolt" },
    { 28, "Corvane Brisa MkII - EINS", "brisa_mk2" },
    { 29, "Corvane Brisa MkII - ZWO", "brisa_mk2" },
    { 30, "Corvane Brisa MkII - VIER", "brisa_mk2" },
    { 31, "Kestrix", "kestrix" },
    { 32, "Corvane Dovra", "dovra" },
    { 33, "Corvane r6 - SECH", "corvane_r6" },
    { 34, "Corvane r8 - SECH", "corvane_r8" },
    { 35, "Corvane r8p - SECH", "corvane_r8p" },
    { 36, "Corvane r16 - SECH", "corvane_r16" },
    { 37, "ZTK-2 Vantaro Thunderbolt 3 - VIER", "vantaro_thunderbolt_3" },
    { 38, "ZTK-2 Vantaro Thunderbolt 3 - ACHT", "vantaro_thunderbolt_3" },
    { 39, "Corvane Brisa X - EINS", "brisa_x" },
    { 40, "Corvane Brisa X - ZWO", "brisa_x" },
    { 41, "Corvane Brisa X - VIER", "brisa_x" },
    { 42, "Corvane r4 - VIER", "corvane_r4" },
    { 43, "Corvane Dovra USB", "dovra" },
};
const Model* find (int cardType)
{
    const auto found = std::find_if (std::begin (models), std::end (models),
                                     [&] (const Model& model) { return model.cardType == cardType; });
    return found != std::end (models) ? found : nullptr;
}
} // namespace

const char* GetDeviceModelName (int cardType)
{
    const auto* const model = find (cardType);
    return model != nullptr ? model->name : nullptr;
}

void GetNameAndImageForZTK2Device (int cardType, juce::String& name, juce::Image& image)
{
    const auto* const model = find (cardType);
    name = model != nullptr ? model->name : "Unknown ZTK Device";
    if (model != nullptr)
        image = ZTKPictures::image (juce::String ("unit_") + model->picture);
}
