#include "strips/Rack_ChannelStrips.h"

#include "client/MxClnt_Mixer.h"
#include "window/Rack_Window.h"
#include "window/ShowAt.h"

Rack_ChannelStrips::Rack_ChannelStrips (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window)
{
    CreateChannelStrips();
}

Rack_ChannelStrip& Rack_ChannelStrips::CreateChannelStrip (int input)
{
    if (static_cast<size_t> (input) == strips.size())
        addChildComponent (*strips.emplace_back (std::make_unique<Rack_ChannelStrip> (*GetWindow())));
    return *strips[static_cast<size_t> (input)];
}

void Rack_ChannelStrips::CreateChannelStrips()
{
    for (int input = 0; input < GetMixer()->GetNumInputs(); ++input)
        CreateChannelStrip (input).SetChannelInfo (kAreaInput, input);
    UpdateLayout();
}

void Rack_ChannelStrips::UpdateLayout()
{
    // The row gives itself its width at the end, which brings it here once more.
    if (isLayingOut)
        return;
    const juce::ScopedValueSetter<bool> guard (isLayingOut, true);

    const auto count = std::min (static_cast<int> (strips.size()), GetMixer()->GetNumInputs());
    locations.assign (static_cast<size_t> (std::max (0, count)), 0);

    auto x = 0.0f;
    auto right = getWidth();
    for (int input = 0; input < static_cast<int> (strips.size()); ++input)
    {
        auto& strip = CreateChannelStrip (input);
        const auto isShown = input < count && GetWindow()->IsShowing (kAreaInput, input)
                             && ! IsTalkbackChannel (kAreaInput, input);
        if (input < count)
            locations[static_cast<size_t> (input)] = static_cast<int> (x + 0.5f);
        if (! isShown)
        {
            strip.setVisible (false);
            continue;
        }

        const auto left = static_cast<int> (x + 0.5f);
        x += GetWindow()->GetChannelWidth();
        right = static_cast<int> (x + 0.5f);
        ShowAt (strip, { left, 0, right - left, getHeight() });
    }
    setSize (right, getHeight());
}

int Rack_ChannelStrips::GetChannelLocation (int input) const
{
    return juce::isPositiveAndBelow (input, static_cast<int> (locations.size()))
               ? locations[static_cast<size_t> (input)]
               : 0;
}

bool Rack_ChannelStrips::ShowInsertOperations()
{
    return ! strips.empty() && strips.front()->ShowInsertOperations();
}

void Rack_ChannelStrips::resized() { UpdateLayout(); }

void Rack_ChannelStrips::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefShowOfflineDevices)
        UpdateLayout();
}

void Rack_ChannelStrips::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kActiveChannelChanged, kChannelShownChanged, kChannelHiddenChanged,
                                 kDeviceOnlineChanged, kHasTalkbackChanged })
        RegisterMixerCallback (selector);
}

void Rack_ChannelStrips::ActiveChannelChanged (EChannelArea area, int)
{
    if (area == kAreaInput)
        UpdateLayout();
}

void Rack_ChannelStrips::ChannelShownChanged (EChannelArea area, int channel)
{
    ActiveChannelChanged (area, channel);
}
void Rack_ChannelStrips::ChannelHiddenChanged (EChannelArea area, int channel)
{
    ActiveChannelChanged (area, channel);
}
