#include "strips/Rack_ChannelStripsContainer.h"

#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"

Rack_ChannelStripsContainer::Rack_ChannelStripsContainer (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window), strips (window)
{
    addAndMakeVisible (strips);
}

void Rack_ChannelStripsContainer::resized()
{
    GetSelection()->ValidateLeftDisplayChannel();
    strips.setSize (strips.getWidth(), getHeight());
    // Whoever hears of a change first: the row's places have to be the new ones.
    strips.UpdateLayout();
    scrollTo (strips.GetChannelLocation (GetSelection()->GetLeftDisplayChannel()));
}

void Rack_ChannelStripsContainer::ScrollOffsetChanged()
{
    const auto offset = GetWindow()->GetChannelWidth() * GetSelection()->GetScrollOffset();
    scrollTo (strips.GetChannelLocation (GetSelection()->GetLeftDisplayChannel())
              + static_cast<int> (offset));
}

void Rack_ChannelStripsContainer::scrollTo (int x)
{
    const auto furthest = std::max (0, strips.getWidth() - getWidth());
    strips.setTopLeftPosition (-juce::jlimit (0, furthest, x), 0);
}

void Rack_ChannelStripsContainer::paint (juce::Graphics& g)
{
    if (strips.getWidth() < getWidth())
        Rack_Background ("Channel-Top")
            .PaintBackground (g, getLocalBounds().withLeft (strips.getWidth()), 1.0f);
}

void Rack_ChannelStripsContainer::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefShowOfflineDevices)
        resized();
}

void Rack_ChannelStripsContainer::RegisterMixerCallbackMethods()
{
    for (const auto selector :
         { kDeviceOnlineChanged, kChannelShownChanged, kStereoChannelChanged, kActiveChannelChanged })
        RegisterMixerCallback (selector);
}

void Rack_ChannelStripsContainer::ChannelShownChanged (EChannelArea area, int)
{
    if (area == kAreaInput)
        resized();
}
