/*
 * Puts together the lower part of a channel strip from sections of which some suit only inputs,
 * aux buses or talkback. updateChannel() hands the channel to the sections, shows the fitting ones
 * and calls resized(), which stacks them from the top and leaves the rest to fader and meters.
 * Selection and mixer changes come back to updateChannel().
 */
#include "strips/Rack_MainChannelStrip.h"

#include "client/MxClnt_Mixer.h"
#include "monitor/Rack_Talkback.h"

namespace
{
constexpr auto heightWithPans = 390, heightWithoutPans = 350;
} // namespace

Rack_MainChannelStrip::Rack_MainChannelStrip (Rack_Window& window)
    : Rack_ChannelStripSection (window), pans (window), soloAndMute (window),
      talkback (*new Rack_Talkback (window)), preAndPost (window), monoAndMute (window),
      faderAndMeters (window), label (window)
{
    addAndMakeVisible (background);
    for (auto* section : std::initializer_list<juce::Component*>{ &pans, &soloAndMute, &talkback, &preAndPost,
                                                                  &monoAndMute, &faderAndMeters, &label })
        addChildComponent (section);
}

bool Rack_MainChannelStrip::hasPans() { return GetMixer()->SupportsPan (kAreaInput, GetChannel()); }

void Rack_MainChannelStrip::GetHeights (std::vector<int>& heights)
{
    // A fixed height wins; otherwise a strip without pans asks for 40 less.
    if (GetFixedHeight() != 0)
        heights.push_back (GetFixedHeight());
    else
        heights.push_back (GetChannelArea() == kAreaAux || hasPans() ? heightWithPans : heightWithoutPans);
}

void Rack_MainChannelStrip::updateChannel()
{
    const auto isAux = GetChannelArea() == kAreaAux, isTalkback = IsTalkback();
    // Talkback counts as no input here, even where its area is the input area, so it gets neither
    // pans nor solo.
    const auto isInput = ! isAux && ! isTalkback;
    background.SetBackgroundInfoID (GetChannelArea() == kAreaInput && ! isTalkback ? "Channel-Bottom"
                                                                                   : "Aux-Channel-Bottom");

    const std::pair<Rack_ChannelStripSection*, bool> shown[] = { { &pans, isInput && hasPans() },
                                                                 { &soloAndMute, isInput },
                                                                 { &talkback, isTalkback },
                                                                 { &preAndPost, isAux },
                                                                 { &monoAndMute, isAux },
                                                                 { &faderAndMeters, true },
                                                                 { &label, true } };
    for (const auto& [section, isShown] : shown)
    {
        // The hidden sections get the channel too, so none is left with an earlier one.
        section->SetChannelInfo (GetChannelArea(), GetChannel());
        section->setVisible (isShown);
    }
    // The rows depend on the kind of channel, so the layout is due even when the size is the same.
    resized();
}

void Rack_MainChannelStrip::resized()
{
    // Without a channel there is nothing to ask the mixer about pans.
    if (GetChannel() < 0)
        return;

    const auto w = getWidth(), h = getHeight();
    auto y = 0;
    if (GetChannelArea() == kAreaAux)
    {
        preAndPost.setBounds (0, 18, w, 40);
        monoAndMute.setBounds (0, 58, w, 40);
        y = faderTop;
    }
    else
    {
        talkback.setBounds (0, 18, w, 40);
        // Pans and talkback share this place, which works because updateChannel() never shows
        // both.
        pans.setBounds (0, -2, w, 70);
        // Without pans the fader starts at 48 instead of 98, and the switches above it move up
        // along with it.
        y = hasPans() ? faderTop : faderTop - 50;
        soloAndMute.setBounds (0, y - 40, w, 40);
    }

    // At lowestHeight, 262, a strip with pans leaves 124 rows here, of which the fader gets 120:
    // just enough for a cap.
    faderAndMeters.setBounds (0, y, w, h - y - nameHeight);
    label.setBounds (0, h - nameHeight, w, nameHeight);
    background.setBounds (0, 0, w, h - nameHeight);
}

void Rack_MainChannelStrip::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kSupportsFlexRoutingChanged);
    RegisterMixerCallback (kActiveChannelChanged);
}

void Rack_MainChannelStrip::SupportsFlexRoutingChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        updateChannel();
}

void Rack_MainChannelStrip::ActiveChannelChanged (EChannelArea area, int channel)
{
    SupportsFlexRoutingChanged (area, channel);
}
