#include "strips/Rack_ChannelStripSection.h"

#include "client/MxClnt_Mixer.h"
#include "window/ShowAt.h"

Rack_ChannelStripSection::Rack_ChannelStripSection (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window)
{
}

void Rack_ChannelStripSection::SetChannelInfo (EChannelArea area, int channel)
{
    const auto isStereo = GetMixer()->IsStereo (area, channel);
    if (IsOwnChannel (area, channel) && isStereo == wasStereo)
        return;

    channelArea = area;
    channelIndex = channel;
    wasStereo = isStereo;
    updateChannel();
}

bool Rack_ChannelStripSection::IsStereo() { return GetMixer()->IsStereo (kAreaInput, channelIndex); }

void Rack_ChannelStripSection::GetHeights (std::vector<int>& heights) { heights.push_back (40); }

void Rack_ChannelStripSection::AddChannelStripSection (Rack_ChannelStripSection* section)
{
    std::vector<int> heights;
    section->GetHeights (heights);
    stack.add (std::move (heights), section->HasFlexibleHeight(), section->CanFlexSmaller());
    sections.push_back (section);
}

void Rack_ChannelStripSection::AddChannelStripPriority (Rack_ChannelStripSection* section)
{
    priorities.push_back (section);
}

void Rack_ChannelStripSection::resized()
{
    stack.cells.clear();
    sections.clear();
    priorities.clear();
    GetChannelStripSections();
    GetChannelStripPriorities();
    ComputeChannelStripHeights();
    ResizeChannelStripSections();
}

void Rack_ChannelStripSection::ComputeChannelStripHeights()
{
    for (const auto* section : priorities)
        if (const auto found = std::find (sections.begin(), sections.end(), section); found != sections.end())
            stack.grow (static_cast<size_t> (found - sections.begin()), getHeight() - reservedHeight);
}

void Rack_ChannelStripSection::ResizeChannelStripSections()
{
    stack.settle (getHeight() - reservedHeight);

    auto bottom = getHeight();
    for (auto i = sections.size(); i-- > 0;)
    {
        const auto height = stack.cells[i].height;
        bottom -= height;
        ShowAt (*sections[i], { 0, bottom, getWidth(), height });
    }
}

void Rack_ChannelStripSection::mouseWheelMove (const juce::MouseEvent& event,
                                               const juce::MouseWheelDetails& wheel)
{
    if (auto* parent = getParentComponent())
        parent->mouseWheelMove (event.getEventRelativeTo (parent), wheel);
}
