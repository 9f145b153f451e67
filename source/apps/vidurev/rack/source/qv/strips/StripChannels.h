#pragma once

#include "client/MxClnt_Types.h"
#include "window/Rack_DoToAllHelper.h"

class Rack_Window;

/** Which channels a gesture reaches that began on one strip. */
namespace StripChannels
{
/** All other channels of the area, without the talkback's; a pair is its left one. A talkback channel has no others. */
std::vector<int> others (Rack_Window&, EChannelArea, int channel);

/** Those with a strip in the window, from one to the other, both included. */
std::vector<int> between (Rack_Window&, EChannelArea, int from, int to);

/** The channel whose strip lies under the pointer, if it is one of this area's owner; none between strips. */
std::optional<int> underMouse (juce::Component& from, const juce::MouseEvent&, EChannelArea);

/** For the start of a gesture that moves the other channels too: notes how far each is from this one, when that is to be
    kept. */
template <typename ValueOf>
void noteOffsets (Rack_DoToAllHelper& gesture, EChannelArea area, int channel, const std::vector<int>& others,
                  ETaperKind kind, ValueOf&& valueOf)
{
    if (! gesture.DoToAllMaintainsOffset())
        return;

    gesture.SetValueReader (valueOf);
    gesture.SetInitialValueForDoToAll (channel, valueOf (channel), kind, area);
    for (const auto other : others)
        gesture.CalculateDoToAllOffset (other, valueOf (other), kind);
}
} // namespace StripChannels
