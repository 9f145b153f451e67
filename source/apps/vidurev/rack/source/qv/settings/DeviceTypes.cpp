/*
 * Answers questions about unit types from ZTK2Models, with the type's number as the key. Names are
 * turned into numbers by find() first. Both forms of getExcluded() end in one loop that tests each
 * number below count, and nothing is kept between calls.
 */
#include "settings/DeviceTypes.h"

#include "interface/ZTK2Models.h"
#include "paint/Rack_Images.h"

namespace
{
/** Rack systems have fixed places, and what hangs on USB stands alone. */
bool canBeAdded (int type)
{
    return ! DeviceTypes::isRackSystem (type)
           && ZTK2Models::IsMixer (type, [] (auto& unit) { return unit.bus != ZTK2Model::usb; });
}

bool isDesktop (int type) { return ZTK2Models::MixerHas (type, ZTK2Model::desktop); }

bool isOnFireWire (int type)
{
    return ZTK2Models::IsMixer (
        type, [] (auto& unit) { return unit.bus == ZTK2Model::firewire && ! unit.Has (ZTK2Model::unmixed); });
}
} // namespace

const int DeviceTypes::count = kMixerTypeCount;

int DeviceTypes::find (const juce::String& name)
{
    // The comparison is exact, so a name in other capitals isn't found; the first match wins.
    for (int type = 0; type < count; ++type)
        if (name == MxClnt_Mixer::GetDeviceTypeString (type))
            return type;
    return kMixerTypeNone;
}

bool DeviceTypes::isRackSystem (int type) { return ZTK2Models::IsRackSystem (type); }
int DeviceTypes::getKnobSteps (int type) { return ZTK2Models::KnobSteps (type); }
bool DeviceTypes::hasLineCues (int type) { return ZTK2Models::MixerHas (type, ZTK2Model::lineCues); }

juce::Image* DeviceTypes::getPicture (int type)
{
    const auto* model = ZTK2Models::FindMixer (type);
    // A number without a model ends here, before its picture is read.
    if (model == nullptr)
        return nullptr;

    int size = 0;
    // A picture called "abc" is looked up as "device_icon_abc_png".
    const auto name = juce::String ("device_icon_") + model->picture + "_png";
    return Rack_Images::getImage (Rack_Resources::getNamedResource (name.toRawUTF8(), size), 1.0f);
}

std::set<int> DeviceTypes::getExcluded (const MxClnt_Mixer& mixer, int numDevices)
{
    std::vector<juce::String> present;
    for (int i = 0; i < numDevices; ++i)
        present.push_back (mixer.GetDeviceType (i));
    return getExcluded (present, mixer.IsUsingFWDeviceConnectionMode());
}

std::set<int> DeviceTypes::getExcluded (const std::vector<juce::String>& present, bool byFireWire)
{
    // An empty list has no front(), so it is tested first.
    const auto first = present.empty() ? int (kMixerTypeNone) : find (present.front());
    const bool hasDesktop =
        std::any_of (present.begin(), present.end(), [] (auto& name) { return isDesktop (find (name)); });

    std::set<int> excluded;
    for (int type = 0; type < count; ++type)
    {
        // There, all units are of one type.
        const bool isKeptFromFireWire = ! isOnFireWire (type) || (isOnFireWire (first) && type != first);
        // Any one of three reasons is enough. With a desktop unit present, all desktop types go.
        // By FireWire, if the first unit is of FireWire type 5, all types but 5 go; if the first
        // isn't a FireWire type, only the types that aren't on FireWire go for this reason.
        if (! canBeAdded (type) || (hasDesktop && isDesktop (type)) || (byFireWire && isKeptFromFireWire))
            excluded.insert (type);
    }
    return excluded;
}
