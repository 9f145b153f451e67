/*
 * Shows the input stage of one channel, choosing between a preamp strip, a reference level toggle
 * and a rate conversion toggle by the mixer's input configuration. updateChannel passes the
 * channel on to the preamp, reads the toggle texts and lays out; resized decides what is visible
 * and ends with the background. Clicks only write to the mixer, and its callbacks then refresh the
 * texts, or the whole cell where the layout may change too.
 */
#include "inserts/Rack_PreampOverview.h"

#include "client/MxClnt_Mixer.h"
#include "strips/Rack_PreampChannelStrip.h"
#include "strips/StripChannels.h"
#include "window/AddOwned.h"

namespace
{
constexpr int kToggleHeight = 40;
}

Rack_PreampOverview::Rack_PreampOverview (Rack_Window& window)
    : Rack_ChannelStripSection (window), Rack_DoToAllHelper (window),
      background (AddOwned<Rack_Background> (*this, "Channel-Input-Pre-Amp")),
      preamp (AddOwned<Rack_PreampChannelStrip> (*this, window)), referenceLevel (addToggle ("REF LEVEL")),
      rateConversion (addToggle ("SR CONVERT"))
{
    // Hidden until resized knows the configuration of a channel.
    background.setVisible (false);
    preamp.setVisible (false);
}

Rack_PreampOverview::Toggle Rack_PreampOverview::addToggle (const char* title)
{
    // The struct holds references, so returning it copies no widget. The braces also fix the order
    // of creation: title, value, button.
    Toggle toggle{ AddOwned<Rack_StaticText> (*this, title), AddOwned<Rack_StaticText> (*this, ""),
                   AddOwned<Rack_TextButton> (*this, "", nullptr) };
    toggle.title.SetFontInfoID ("Silk-Screen");
    toggle.value.SetFontInfoID ("Small-Label-Font");
    toggle.button.SetBackgrounds (-1, -1, -1, -1);
    toggle.button.SetOwner (this);
    return toggle;
}

EInputConfiguration Rack_PreampOverview::getConfiguration()
{
    // Only the input area has a configuration. kInputUnknown matches none of the cases in resized
    // and updateBackground, so for other areas the cell stays empty.
    return GetChannelArea() == kAreaInput ? GetMixer()->GetInputConfiguration (GetChannel()) : kInputUnknown;
}

void Rack_PreampOverview::GetHeights (std::vector<int>& heights)
{
    // This cell's own height comes first, and the preamp appends its heights after it.
    heights.push_back (98);
    preamp.GetHeights (heights);
}

void Rack_PreampOverview::updateChannel()
{
    // Comes before resized, which through updateBackground asks the preamp whether it shows its
    // large form; the answer has to be for the new channel.
    preamp.SetChannelInfo (GetChannelArea(), GetChannel());
    updateValues();
    resized();
}

void Rack_PreampOverview::resized()
{
    const auto configuration = getConfiguration();
    preamp.setBounds (getLocalBounds());
    // The three tests compare one value, so at most one of these parts is visible. With
    // kInputHasGain none is.
    preamp.setVisible (configuration == kInputHasPreamp);
    layOut (referenceLevel, configuration == kInputHasPad);
    layOut (rateConversion, configuration == kInputHasSRConvert);
    // Has to follow layOut, because it copies the bounds of a toggle's button.
    updateBackground();
}

void Rack_PreampOverview::layOut (Toggle& toggle, bool shown)
{
    // At a height of 98 the button starts at 54 and ends at 94, leaving 4 below. The title then
    // starts at 59 and the value at 72, both over the button.
    const int top = getHeight() - kToggleHeight - 4;
    toggle.button.setBounds (0, top, getWidth(), kToggleHeight);
    toggle.title.setBounds (0, top + 5, getWidth(), 16);
    toggle.value.setBounds (0, top + 18, getWidth(), 16);
    for (auto* component :
         std::initializer_list<juce::Component*>{ &toggle.button, &toggle.title, &toggle.value })
        component->setVisible (shown);
}

void Rack_PreampOverview::updateBackground()
{
    const auto configuration = getConfiguration();
    const bool isToggle = configuration == kInputHasPad || configuration == kInputHasSRConvert;

    // A large preamp does without this background; a small one and the toggles need it.
    background.setVisible (isToggle || (configuration == kInputHasPreamp && ! preamp.ShowLargePreamp()));
    background.SetBackgroundInfoID (isToggle ? "Channel-Input-SR-Or-Pad" : "Channel-Input-Pre-Amp");
    // Both toggles get the same bounds from layOut, so the reference level's button also stands
    // for the rate conversion's.
    background.setBounds (isToggle ? referenceLevel.button.getBounds()
                                   : getLocalBounds().withTrimmedBottom (4));
}

void Rack_PreampOverview::updateValues()
{
    referenceLevel.value.SetButtonText (GetMixer()->GetPad (kAreaInput, GetChannel()) ? "+4 dBu" : "-10 dBV");
    rateConversion.value.SetButtonText (GetMixer()->GetSRConvert (GetChannel()) ? "ON" : "OFF");
}

//======================================================================================================================
void Rack_PreampOverview::buttonClicked (juce::Button* button)
{
    // Rate conversion changes on this channel alone; do-to-all applies to the reference level.
    if (button == &rateConversion.button)
        GetMixer()->SetSRConvert (GetChannel(), ! GetMixer()->GetSRConvert (GetChannel()));
    else if (button == &referenceLevel.button)
        toggleReferenceLevel();
}

void Rack_PreampOverview::toggleReferenceLevel()
{
    auto* mixer = GetMixer();
    StartMouseGesture();

    // The new state is taken from this channel and set on the others as it is, so a mixed group
    // becomes uniform. Channels that don't support a pad are passed over.
    const bool pad = ! mixer->GetPad (kAreaInput, GetChannel());
    mixer->SetPad (kAreaInput, GetChannel(), pad);
    if (IsDoToAll())
        for (const int other : StripChannels::others (*GetWindow(), kAreaInput, GetChannel()))
            if (mixer->SupportsPad (kAreaInput, other))
                mixer->SetPad (kAreaInput, other, pad);

    EndMouseGesture();
}

//======================================================================================================================
void Rack_PreampOverview::RegisterMixerCallbackMethods()
{
    for (auto selector : { kInsertChanged, kPowerChanged, kStereoChannelChanged, kActiveChannelChanged,
                           kPadChanged, kSRConvertChanged, kInputConfigurationChanged, kPreampGainChanged,
                           kPreampGainInDbChanged, kIOTypeChanged, kHiZChanged, kPreamp48VChanged,
                           kPreampLowCutChanged, kPreampPhaseChanged, kGainChanged, kSelectedOnFrontChanged })
        RegisterMixerCallback (selector);
}

void Rack_PreampOverview::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_PreampOverview::updateIfMine (int channel)
{
    // Goes through updateChannel and not just updateValues, because such a change can also alter
    // which part is shown or how large the preamp is.
    if (channel == GetChannel())
        updateChannel();
}

void Rack_PreampOverview::InsertChanged (EChannelArea area, int channel, int slot)
{
    // The preamp's model sits in slot 0 of the preamp area; changes in other areas or slots don't
    // concern this cell.
    if (area == kAreaPreamp && slot == 0)
        updateIfMine (channel);
}

void Rack_PreampOverview::PowerChanged (EChannelArea area, int channel, int slot)
{
    InsertChanged (area, channel, slot);
}

void Rack_PreampOverview::StereoChannelChanged (EChannelArea, int channel)
{
    // Only the layout is redone; the toggle texts don't depend on this.
    if (channel == GetChannel())
        resized();
}

void Rack_PreampOverview::ActiveChannelChanged (EChannelArea area, int channel)
{
    StereoChannelChanged (area, channel);
}

void Rack_PreampOverview::PadChanged (EChannelArea area, int channel)
{
    // A pad change alters a text but not the choice of part, so no layout is needed.
    if (area == kAreaInput && channel == GetChannel())
        updateValues();
}

void Rack_PreampOverview::SRConvertChanged (int channel)
{
    if (channel == GetChannel())
        updateValues();
}

void Rack_PreampOverview::InputConfigurationChanged (int channel) { updateIfMine (channel); }
void Rack_PreampOverview::PreampGainChanged (int channel) { updateIfMine (channel); }
void Rack_PreampOverview::PreampGainInDbChanged (int channel) { updateIfMine (channel); }
void Rack_PreampOverview::IOTypeChanged (EChannelArea, int channel) { updateIfMine (channel); }
void Rack_PreampOverview::HiZChanged (int channel) { updateIfMine (channel); }
void Rack_PreampOverview::Preamp48VChanged (int channel) { updateIfMine (channel); }
void Rack_PreampOverview::PreampLowCutChanged (int channel) { updateIfMine (channel); }
void Rack_PreampOverview::PreampPhaseChanged (int channel) { updateIfMine (channel); }

void Rack_PreampOverview::GainChanged (EChannelArea area, int channel)
{
    // Input gain matters only where the configuration is kInputHasGain; elsewhere its changes are
    // dropped before the channel is compared.
    if (area == kAreaInputGain && getConfiguration() == kInputHasGain)
        updateIfMine (channel);
}

void Rack_PreampOverview::SelectedOnFrontChanged (EChannelArea, int) { repaint(); }
