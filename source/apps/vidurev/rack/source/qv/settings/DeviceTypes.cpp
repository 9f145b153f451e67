#include "settings/DeviceTypes.h"

#include "paint/Rack_Images.h"

namespace
{
/** Compact units: a mixer takes one of them at most. */
const std::set<int> desktopTypes{ 2, 7, 8, 13, 14, 15, 16 };

constexpr int corvane = 0, corvane16 = 1, tarnwell = 3, dovraUSB = 15;

const std::array<const void*, DeviceTypes::count>& pictures()
{
    using namespace Rack_Resources;
    static const std::array<const void*, DeviceTypes::count> all{
        device_icon_corvane_png,        device_icon_corvane_16_png,        device_icon_corvane_brisa_png,
        device_icon_tarnwell_png,       device_icon_corvane_8_png,         device_icon_corvane_8p_png,
        device_icon_corvane_16mkii_png, device_icon_corvane_brisa_mk2_png, device_icon_kestrix_png,
        device_icon_corvane_r6_png,     device_icon_corvane_r8_png,        device_icon_corvane_r8p_png,
        device_icon_corvane_r16_png,    device_icon_corvane_brisa_x_png,   device_icon_corvane_r4_png,
        device_icon_corvane_dovra_png,  device_icon_corvane_dovra_png
    };
    return all;
}
} // namespace

juce::Image* DeviceTypes::getPicture (int type)
{
    return type >= 0 && type < count ? Rack_Images::getImage (pictures()[(size_t) type], 1.0f) : nullptr;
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
    const auto nameOf = [] (int type) { return MxClnt_Mixer::GetDeviceTypeString (type); };
    std::set<int> excluded{ tarnwell, dovraUSB };

    for (const int type : desktopTypes)
        if (std::count (present.begin(), present.end(), nameOf (type)) != 0)
            excluded.insert (desktopTypes.begin(), desktopTypes.end());

    if (byFireWire)
    {
        // Only the type that is there already.
        for (int type = 0; type < count; ++type)
            if (type != corvane && type != corvane16)
                excluded.insert (type);
        if (! present.empty() && present.front() == nameOf (corvane))
            excluded.insert (corvane16);
        if (! present.empty() && present.front() == nameOf (corvane16))
            excluded.insert (corvane);
    }
    return excluded;
}
