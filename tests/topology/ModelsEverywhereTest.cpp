#include "driver/pcie/PcieModels.h"
#include "engine/topology/MixerTypeBase.h"
#include "engine/topology/MixerTypes.h"
#include "interface/ZTK2Models.h"
#include "meter/ZTKMeter.h"
#include "paint/Rack_Images.h"
#include "settings/DeviceTypes.h"

#include <gtest/gtest.h>

namespace
{
/** What the driver takes a card for that says of itself what the model's row says. */
ZTK2DeviceType identify (const ZTK2Model& model)
{
    constexpr uint32_t newFormat = 0x81090020, familyWithSerials = 15;
    PcieCardInfo card;
    card.fpgaRevision = newFormat;
    card.descriptor = (model.identity.family != 0 ? model.identity.family : familyWithSerials) << 20;
    std::copy_n (model.identity.serial, 4, card.serial + 4);
    PcieModels::identify (card);
    return card.type;
}
} // namespace

/** A new row of `models` is told here which room doesn't know it yet. */
TEST (Models, AreKnownInEveryRoom)
{
    Rack_Images::initialize();
    const auto classes = CreateMixerTypes();
    for (const auto& model : ZTK2Models::models)
    {
        SCOPED_TRACE (model.name);
        if (model.bus == ZTK2Model::thunderbolt)
            EXPECT_EQ (identify (model), model.type) << "the driver finds another model behind its identity";

        for (const auto& card : model.cards)
            if (card.number != 0)
            {
                juce::String name;
                juce::Image picture;
                GetNameAndImageForZTK2Device (card.number, name, picture);
                EXPECT_EQ (name, juce::String (model.name) + card.edition)
                    << "another model has its card's number";
                EXPECT_TRUE (picture.isValid()) << "the meter has no picture of it";
                EXPECT_NE (card.firmware, 0u) << "no firmware is made for it";
            }

        if (model.mixerTypeId == kMixerTypeNone)
            continue;
        const auto hasClass = [&] (auto& type) { return type->GetMixerType() == model.mixerTypeId; };
        EXPECT_TRUE (model.Has (ZTK2Model::unmixed) || std::any_of (classes.begin(), classes.end(), hasClass))
            << "the engine has no class for it in CreateMixerTypes()";
        EXPECT_EQ (DeviceTypes::find (MxClnt_Mixer::GetDeviceTypeString (model.mixerTypeId)),
                   model.mixerTypeId)
            << "the console takes it for another one of the same name";
        EXPECT_NE (DeviceTypes::getPicture (model.mixerTypeId), nullptr)
            << "the console has no picture of it";
    }
}
