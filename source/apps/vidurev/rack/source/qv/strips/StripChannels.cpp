#include "strips/StripChannels.h"

#include "client/MxClnt_Mixer.h"
#include "strips/Rack_ChannelStripSection.h"
#include "window/Rack_Window.h"
#include "window/SectionUnderMouse.h"

std::vector<int> StripChannels::others (Rack_Window& window, EChannelArea area, int channel)
{
    std::vector<int> found;
    if (window.IsTalkbackChannel (area, channel))
        return found;

    auto& mixer = *window.GetMixer();
    const bool hasPairs = GetOwnerArea (area) == kAreaInput;
    for (int i = 0; i < mixer.GetNumChannels (area); ++i)
        if (i != channel && ! window.IsTalkbackChannel (area, i)
            && ! (hasPairs && mixer.IsRightChannel (kAreaInput, i)))
            found.push_back (i);
    return found;
}

std::vector<int> StripChannels::between (Rack_Window& window, EChannelArea area, int from, int to)
{
    const auto owner = GetOwnerArea (area);
    const auto [first, last] = std::minmax (from, to);

    std::vector<int> found;
    for (int i = first; i <= last; ++i)
        if (i == from || (window.IsShowing (owner, i) && ! window.IsTalkbackChannel (area, i)))
            found.push_back (i);
    return found;
}

std::optional<int> StripChannels::underMouse (juce::Component& from, const juce::MouseEvent& event,
                                              EChannelArea area)
{
    const auto owner = GetOwnerArea (area);
    for (auto* section = SectionUnderMouse<Rack_ChannelStripSection> (from, event); section != nullptr;
         section = section->findParentComponentOfClass<Rack_ChannelStripSection>())
        if (GetOwnerArea (section->GetChannelArea()) == owner && section->GetChannel() >= 0)
            return section->GetChannel();
    return {};
}
