/*
 * Shows one channel's fader with its scale and, unless it is an aux send, its meters and the level
 * in numbers. updateChannel() passes the channel on to fader and meters, decides what is visible
 * and ends in resized(), which does the layout. A new gain renews the number alone, while a stereo
 * or active change goes through updateChannel() again.
 */
#include "strips/Rack_FaderAndMeters.h"

#include "client/MxClnt_Mixer.h"
#include "strips/MeterScale.h"

namespace
{
// A gain below this reads as the infinity sign: -144 does, -143.9 itself is still a number.
constexpr auto silence = -143.9f;
constexpr auto scaleOverhang =
    20; ///< the scales reach past fader and meters, so that their end marks have room
} // namespace

Rack_FaderAndMeters::Rack_FaderAndMeters (Rack_Window& window)
    : Rack_ChannelStripSection (window), fader (window), leftMeter (window, "Mono-Input-Meter", true),
      rightMeter (window, "Right-Input-Meter", true)
{
    readout.SetFontInfoID ("Small-Label-Font");
    readout.SetDimWhenDisabled (false);
    // As a child of the well the number vanishes with it, and its bounds count from the well's
    // corner.
    meterWell.addAndMakeVisible (readout);
    meterMarks.SetMeter (&leftMeter);
    faderMarks.SetFader (&fader);
    fader.SetFaderInfoID ("Main-Input-Fader");

    // They start hidden until updateChannel() shows what the channel needs. The order is also the
    // one of painting, so the well must stay before the meters.
    for (auto* child : std::initializer_list<juce::Component*>{
             &meterWell, &meterMarks, &referenceMark, &faderMarks, &fader, &leftMeter, &rightMeter })
        addChildComponent (child);
}

void Rack_FaderAndMeters::SetShowChannelIndex (bool show)
{
    showChannelIndex = show;
    resized();
}

void Rack_FaderAndMeters::GetHeights (std::vector<int>& heights) { heights.push_back (270); }

void Rack_FaderAndMeters::updateChannel()
{
    const auto area = GetChannelArea();
    const auto channel = GetChannel();
    const auto isMain = area == kAreaInput || area == kAreaAux;
    const auto showMeters = hasMeters(), showBoth = showMeters && hasTwoMeters();

    fader.SetFaderInfoID (isMain ? "Main-Input-Fader" : "Sends-Input-Fader");
    fader.SetFaderInfo (area, channel);
    referenceMark.SetBackgroundInfoID (isMain ? "Fader-Ref-Mark-Dark" : "Fader-Ref-Mark-Light");
    leftMeter.SetChannelInfo (area, channel, 0);
    if (showBoth)
        rightMeter.SetChannelInfo (area, channel, 1);

    fader.setVisible (true);
    faderMarks.setVisible (true);
    for (auto* child :
         std::initializer_list<juce::Component*>{ &referenceMark, &meterWell, &meterMarks, &leftMeter })
        child->setVisible (showMeters);
    rightMeter.setVisible (showBoth);

    UpdateFaderValue();
    // Called even at an unchanged size, because the fader's place and the kind of meter depend on
    // the channel. It also hides the fader's scale again where a knob is shown.
    resized();
    repaint();
}

void Rack_FaderAndMeters::UpdateFaderValue()
{
    const auto gain = GetMixer()->GetGainDB (GetChannelArea(), GetChannel());
    readout.SetButtonText (gain < silence ? juce::String (juce::CharPointer_UTF8 ("\xe2\x88\x9e"))
                                          : MeterScale::toText (gain));
}

void Rack_FaderAndMeters::resized()
{
    const auto w = getWidth(), h = getHeight();

    // Without meters the fader moves to the middle: at a width of 80 it spans 20 to 60 instead of
    // 0 to 40.
    const auto faderX = hasMeters() ? 0 : w / 4;
    fader.setBounds (faderX, aboveFader, w / 2, h - aboveFader);
    referenceMark.setBounds (faderX + w / 4 - 1, fader.getBottom() - 27, referenceMark.GetInfoWidth(),
                             referenceMark.GetInfoHeight());
    faderMarks.setBounds (faderX + w / 2 - 20, fader.getY() - scaleOverhang, 21,
                          fader.getHeight() + 2 * scaleOverhang);
    faderMarks.setVisible (fader.isVisible() && ! fader.ShowKnob());
    // The scale starts 20 rows above the fader, so the slot's rows are shifted by as much. They
    // are asked for after the fader has its bounds.
    faderMarks.SetRange (fader.GetTopOfFaderSlot() + scaleOverhang,
                         fader.GetBottomOfFaderSlot() + scaleOverhang);

    meterWell.setBounds (w / 2 + 2, 6, w / 2 - 8, h - 10);
    readout.setBounds (0, meterWell.getHeight() - 19, meterWell.getWidth(), 16);

    const auto hasTwo = hasTwoMeters();
    // The record must be chosen before the width is read from it.
    leftMeter.SetMeterInfoID (hasTwo ? "Left-Input-Meter" : "Mono-Input-Meter");
    // At a height of 270 the meter ends at row 240, and the number starts at 247.
    leftMeter.setBounds (w / 2 + 7, 11, leftMeter.GetInfoWidth(), h - 41);
    rightMeter.setBounds (leftMeter.getRight(), 11, rightMeter.GetInfoWidth(), h - 41);

    const auto& last = hasTwo ? rightMeter : leftMeter;
    meterMarks.SetOffset (last.GetTopOfMeter() + scaleOverhang);
    meterMarks.setBounds (last.getRight(), last.getY() - scaleOverhang, w / 2 - 8 - last.getWidth(),
                          last.getHeight() + 2 * scaleOverhang);
}

void Rack_FaderAndMeters::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kGainDBChanged, kStereoChannelChanged, kActiveChannelChanged })
        RegisterMixerCallback (selector);
}

void Rack_FaderAndMeters::GainDBChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        UpdateFaderValue();
}

void Rack_FaderAndMeters::StereoChannelChanged (EChannelArea, int channel)
{
    if (channel == GetChannel())
        updateChannel();
}

void Rack_FaderAndMeters::ActiveChannelChanged (EChannelArea area, int channel)
{
    StereoChannelChanged (area, channel);
}
