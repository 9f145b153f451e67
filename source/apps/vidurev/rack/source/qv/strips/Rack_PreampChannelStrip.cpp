#include "strips/Rack_PreampChannelStrip.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "inserts/Rack_InsertPopover.h"
#include "inserts/Rack_InsertsOverview.h"
#include "settings/DeviceTypes.h"
#include "strips/StripChannels.h"
#include "window/Rack_Preferences.h"

namespace
{
constexpr auto largeHeight = 288;
constexpr auto plainModelStep = 0.020833; ///< of models that don't tell their number of steps
} // namespace

Rack_PreampChannelStrip::Rack_PreampChannelStrip (Rack_Window& window)
    : Rack_ChannelStripSection (window), Rack_DoToAllHelper (window), gain (window),
      phase (juce::String (juce::CharPointer_UTF8 ("\xc3\xb8")), nullptr),
      model (*new Rack_InsertsOverview (window)), faderAndMeters (window)
{
    inputCaption.SetFontInfoID ("Silk-Screen");
    gainText.SetFontInfoID ("Small-Label-Font");
    for (auto* text : { &inputCaption, &gainText })
        text->SetDimWhenDisabled (false);

    gain.setRange (0, 1, 0);
    gain.SetKnobInfoID ("Small-Green-Input");
    gain.addListener (this);
    gain.gestureStarted = [this]
    {
        StripChannels::noteOffsets (gain, GetChannelArea(), GetChannel(), getOthers(), kTaperPreampGain,
                                    [this] (int channel) { return GetMixer()->GetPreampGain (channel); });
    };

    source.SetOwner (this);
    mic.SetButtonInfoID ("Input-Mic-Big");
    line.SetButtonInfoID ("Input-Line-Big");
    hiZ.SetButtonInfoID ("Input-HiZ-Big");
    hiZ.setEnabled (false);
    focus.SetButtonInfoID ("Button-Focus");
    for (auto* button : { &mic, &line, &lowCut, &phantom, &phase, &pad, &refLevel, &srConvert, &focus })
        button->addListener (this);

    for (auto* child : std::initializer_list<juce::Component*>{
             &background, &inputCaption, &knobFocus, &gainText, &gain, &separator, &source, &mic, &line, &hiZ,
             &lowCut, &phantom, &phase, &pad, &model, &refLevel, &srConvert, &faderAndMeters, &focus })
        addChildComponent (child);
}

void Rack_PreampChannelStrip::GetHeights (std::vector<int>& heights) { heights.push_back (largeHeight); }

bool Rack_PreampChannelStrip::ShowLargePreamp() const { return getHeight() >= largeHeight; }

bool Rack_PreampChannelStrip::InTouchMode()
{
    return hasPreamp() && GetPreferences()->TouchMode() && ! ShowLargePreamp();
}

EInputConfiguration Rack_PreampChannelStrip::getConfiguration()
{
    return GetMixer()->GetInputConfiguration (GetChannel());
}

bool Rack_PreampChannelStrip::hasActiveModel()
{
    return GetMixer()->HasEffect (kAreaPreamp, GetChannel(), 0)
           && GetMixer()->GetEffectPower (kAreaPreamp, GetChannel(), 0);
}

juce::String Rack_PreampChannelStrip::getSource()
{
    return GetMixer()->GetPreampHiZ (GetChannel()) ? "Hi-Z"
                                                   : GetMixer()->GetIOType (kAreaInput, GetChannel());
}

bool Rack_PreampChannelStrip::isPGABypassed()
{
    auto& mixer = *GetMixer();
    return getSource() == "Line" && mixer.SupportsPGADisabledInLineMode (GetChannel())
           && mixer.PGADisabledInLineMode (GetChannel());
}

std::vector<int> Rack_PreampChannelStrip::getOthers()
{
    auto channels = StripChannels::others (*GetWindow(), kAreaInput, GetChannel());
    channels.erase (std::remove_if (channels.begin(), channels.end(),
                                    [this] (int channel) { return ! GetMixer()->InputHasPreamp (channel); }),
                    channels.end());
    return channels;
}

//======================================================================================================================

void Rack_PreampChannelStrip::updateChannel()
{
    if (getConfiguration() == kInputHasGain)
        faderAndMeters.SetChannelInfo (kAreaInputGain, GetChannel());
    if (hasPreamp())
        UpdatePreamp();
    else
        resized();
    UpdateKnobFocus();
}

void Rack_PreampChannelStrip::resized()
{
    const auto configuration = getConfiguration();
    const auto isPreamp = configuration == kInputHasPreamp, isLarge = isPreamp && ShowLargePreamp();

    if (isLarge)
        layOutLargePreamp();
    else if (isPreamp)
        layOutSmallPreamp();
    refLevel.setBounds (0, 0, getWidth(), 40);
    srConvert.setBounds (0, 0, getWidth(), 40);
    faderAndMeters.setBounds (getLocalBounds());
    focus.setBounds (getLocalBounds());

    for (auto* child : std::initializer_list<juce::Component*>{ &inputCaption, &gainText, &gain, &source,
                                                                &lowCut, &phantom, &pad, &phase, &model })
        child->setVisible (isPreamp);
    for (auto* child : std::initializer_list<juce::Component*>{ &mic, &line, &separator, &background })
        child->setVisible (isLarge);
    hiZ.setVisible (isLarge && GetMixer()->SupportsHiZ (GetChannel()));
    refLevel.setVisible (configuration == kInputHasPad);
    srConvert.setVisible (configuration == kInputHasSRConvert);
    faderAndMeters.setVisible (configuration == kInputHasGain);

    UpdateButtonBackgrounds();
    UpdateKnob();
    UpdateSourceButton();
    UpdateButtons();
}

void Rack_PreampChannelStrip::layOutLargePreamp()
{
    const auto w = getWidth(), middle = w / 2;
    knobFocus.setBounds (w - 16, 6, 6, 6);
    inputCaption.setBounds (0, 5, w, 16);
    gain.SetKnobBounds (0, 18, w, 46);
    gainText.setBounds (0, 64, w, 16);
    separator.setBounds (0, 78, w, 9);
    model.setBounds (0, 87, w, 50);

    const auto hasHiZ = GetMixer()->SupportsHiZ (GetChannel());
    const auto left = hasHiZ ? 12 : 18;
    const auto width = (w - 2 * left) / (hasHiZ ? 3 : 2);
    mic.setBounds (left, 137, width, 24);
    line.setBounds (left + width, 137, width, 24);
    hiZ.setBounds (left + 2 * width, 137, width, 24);

    background.setBounds (0, 0, w, 164);
    source.setBounds (middle - 40, 164, 80, 40);
    phantom.setBounds (middle - 40, 204, 40, 40);
    pad.setBounds (middle, 204, 40, 40);
    phase.setBounds (middle - 40, 244, 40, 40);
    lowCut.setBounds (middle, 244, 40, 40);
}

void Rack_PreampChannelStrip::layOutSmallPreamp()
{
    const auto w = getWidth(), middle = w / 2;
    knobFocus.setBounds (w - 18, 8, 6, 6);
    inputCaption.setBounds (3, 2, middle, 24);
    gainText.setBounds (2, 15, middle, 24);
    source.setBounds (2, 28, middle, 24);
    gain.SetKnobBounds (middle - 4, 11, middle - 10, 36);
    model.setBounds (0, 54, w, 18);

    auto x = 8;
    const auto width = (w - 16) / 4;
    for (auto* button : { &phantom, &lowCut, &phase, &pad })
    {
        button->setBounds (x, 75, width, 16);
        x += width;
    }
}

//======================================================================================================================

void Rack_PreampChannelStrip::UpdatePreamp()
{
    if (! hasPreamp())
        return;

    auto& mixer = *GetMixer();
    const auto channel = GetChannel();
    const auto show = [] (juce::Button& button, bool on)
    { button.setToggleState (on, juce::dontSendNotification); };

    gain.setEnabled (hasActiveModel() || ! isPGABypassed());
    if (hasActiveModel())
        gainText.SetButtonText (mixer.GetPreampGainCustomText (channel));
    else if (isPGABypassed())
        gainText.SetButtonText ("BYP");
    else
        gainText.SetButtonText (juce::String (mixer.GetPreampGainInDb (channel)) + " dB");

    show (lowCut, mixer.GetPreampLowCut (channel));
    show (phase, mixer.GetPreampPhase (channel));
    phantom.setEnabled (mixer.GetPreamp48VEnabled (channel));
    show (phantom, phantom.isEnabled() && mixer.GetPreamp48V (channel));
    pad.setEnabled (mixer.GetPadEnabled (kAreaPreamp, channel));
    show (pad, pad.isEnabled() && mixer.GetPad (kAreaPreamp, channel));

    model.SetChannelInfo (kAreaPreamp, channel);
    resized();
    repaint();
}

void Rack_PreampChannelStrip::UpdateKnob()
{
    const auto hasModel = hasActiveModel();
    const auto* small = hasModel ? "Small-Orange-Input" : "Small-Green-Input";
    const auto* large = hasModel ? "Large-Orange-Input" : "Large-Green-Input";
    gain.SetKnobInfoID (ShowLargePreamp() ? large : small);

    const auto steps = GetMixer()->GetPreampKnobUISteps (GetChannel());
    const auto modelStep = steps > 0 ? 1.0 / steps : plainModelStep;
    gain.setRange (0, 1, hasModel ? modelStep : 0);
    const auto unitSteps = DeviceTypes::getKnobSteps (GetDeviceType (GetChannel()));
    gain.setFineStepSize (hasModel || unitSteps == 0 ? 0 : 1.0 / unitSteps);
    gain.setExtValue (isPGABypassed() ? 1.0f : GetMixer()->GetPreampGain (GetChannel()));
}

void Rack_PreampChannelStrip::UpdateKnobFocus()
{
    knobFocus.setVisible (hasPreamp() && GetMixer()->SupportsSelectedOnFront (kAreaInput, GetChannel()));
    if (! GetMixer()->SelectedOnFront (kAreaInput, GetChannel()))
        knobFocus.SetBackgroundInfoID ("Knob-Focus-Off");
    else
        knobFocus.SetBackgroundInfoID (hasActiveModel() ? "Knob-Focus-Orange" : "Knob-Focus-Green");
}

void Rack_PreampChannelStrip::UpdateSourceButton()
{
    const auto type = getSource();
    const auto isHiZ = type == "Hi-Z", isBypassed = isPGABypassed();
    source.setEnabled (! isHiZ);

    if (! ShowLargePreamp())
    {
        source.SetButtonText ({});
        source.SetButtonInfoID (type == "Mic" ? "Input-Mic-Small"
                                : type == "Line"
                                    ? (isBypassed ? "Input-Line-PGA-Bypass-Small" : "Input-Line-Small")
                                : isHiZ ? "Input-HiZ-Small"
                                        : "Blank");
        return;
    }

    source.SetButtonText ("INPUT");
    source.SetButtonInfoID ("Switch-Large");
    mic.setToggleState (type == "Mic", juce::dontSendNotification);
    line.setToggleState (type == "Line", juce::dontSendNotification);
    line.SetButtonInfoID (isBypassed ? "Input-Line-PGA-Bypass-Big" : "Input-Line-Big");
    hiZ.setToggleState (isHiZ, juce::dontSendNotification);
    hiZ.SetButtonInfoID (isHiZ ? "Input-HiZ-Big-On" : "Input-HiZ-Big-Off");
    mic.setEnabled (! isHiZ);
    line.setEnabled (! isHiZ);
}

void Rack_PreampChannelStrip::UpdateButtons()
{
    struct Look
    {
        Rack_TextButton& button;
        const char *largeRecord, *largeText, *smallRecord;
    };
    const Look looks[] = { { phantom, "Switch-Red", "48V", "Input-48v" },
                           { lowCut, "HPF-Switch", "", "Input-HPF" },
                           { pad, "Switch", "PAD", "Input-Pad" },
                           { phase, "Phase-Switch", "\xc3\xb8", "Input-Phase" } };
    const auto isLarge = ShowLargePreamp();
    for (const auto& look : looks)
    {
        look.button.SetButtonText (isLarge ? juce::String (juce::CharPointer_UTF8 (look.largeText))
                                           : juce::String());
        look.button.SetButtonInfoID (isLarge ? look.largeRecord : look.smallRecord);
    }
}

void Rack_PreampChannelStrip::UpdateButtonBackgrounds()
{
    focus.setVisible (InTouchMode());
    repaint();
}

//======================================================================================================================

template <typename Set>
void Rack_PreampChannelStrip::setAll (Set&& set)
{
    set (GetChannel());
    if (IsDoToAll())
        for (const auto other : getOthers())
            set (other);
}

void Rack_PreampChannelStrip::buttonClicked (juce::Button* button)
{
    if (button == &source)
        return;

    auto& mixer = *GetMixer();
    const auto channel = GetChannel();
    StartMouseGesture();

    if (button == &mic)
        setSource ("Mic");
    else if (button == &line)
        setSource ("Line");
    else if (button == &phantom)
        setAll ([&, on = ! mixer.GetPreamp48V (channel)] (int i) { mixer.SetPreamp48V (i, on); });
    else if (button == &lowCut)
        setAll ([&, on = ! mixer.GetPreampLowCut (channel)] (int i) { mixer.SetPreampLowCut (i, on); });
    else if (button == &phase)
        setAll ([&, on = ! mixer.GetPreampPhase (channel)] (int i) { mixer.SetPreampPhase (i, on); });
    else if (button == &pad)
        setAll ([&, on = ! mixer.GetPad (kAreaPreamp, channel)] (int i)
                { mixer.SetPad (kAreaPreamp, i, on); });
    else if (button == &focus)
    {
        Rack_InsertPopover::show (*GetWindow(), &focus, kAnchorRight, Rack_InsertPopover::kAssignPlugIn,
                                  kAreaPreamp, channel, -1, this);
        focus.SetShowOutline (true);
    }

    EndMouseGesture();
}

void Rack_PreampChannelStrip::setSource (const juce::String& type)
{
    if (! GetMixer()->GetPreampHiZ (GetChannel()))
        GetMixer()->SetIOType (kAreaInput, GetChannel(), type);
}

void Rack_PreampChannelStrip::toggleSource()
{
    auto& mixer = *GetMixer();
    const auto* types = mixer.GetIOTypes();
    if (mixer.GetPreampHiZ (GetChannel()) || types == nullptr || types->size() < 2)
        return;

    // A source that is neither of the two stays what it is.
    const auto current = mixer.GetIOType (kAreaInput, GetChannel());
    if (current != (*types)[0] && current != (*types)[1])
        return;

    const auto next = (*types)[current == (*types)[0] ? 1 : 0];
    StartMouseGesture();
    setAll ([&] (int i) { mixer.SetIOType (kAreaInput, i, next); });
    EndMouseGesture();
}

bool Rack_PreampChannelStrip::HandleMouseDown (Rack_Button* button, const juce::MouseEvent&)
{
    if (button != &source || ! ShowLargePreamp())
        return false;

    source.setState (juce::Button::buttonDown);
    toggleSource();
    return true;
}

bool Rack_PreampChannelStrip::HandleMouseDrag (Rack_Button* button, const juce::MouseEvent&)
{
    return button == &source && ShowLargePreamp();
}

bool Rack_PreampChannelStrip::HandleMouseUp (Rack_Button* button, const juce::MouseEvent&)
{
    if (button == &source)
        source.setState (juce::Button::buttonNormal);
    return button == &source && ShowLargePreamp();
}

void Rack_PreampChannelStrip::PopoverClosed (Rack_Popover*) { focus.SetShowOutline (false); }

void Rack_PreampChannelStrip::sliderValueChanged (juce::Slider*)
{
    auto& mixer = *GetMixer();
    const auto toDefault = gain.SettingDefault();
    const auto value = juce::jlimit (0.0f, 1.0f, static_cast<float> (gain.getValue()));

    if (toDefault)
        mixer.SetDefaultPreampGain (GetChannel());
    else
        mixer.SetPreampGain (GetChannel(), value);

    if (! gain.IsDoToAll())
        return;
    if (toDefault)
        for (const auto other : getOthers())
            mixer.SetDefaultPreampGain (other);
    else
        gain.MoveFollowers (getOthers(), value,
                            [&mixer] (int other, float position)
                            { mixer.SetPreampGain (other, juce::jlimit (0.0f, 1.0f, position)); });
}

//======================================================================================================================

void Rack_PreampChannelStrip::preferenceChanged (ERackPreference preference)
{
    Rack_DoToAllHelper::preferenceChanged (preference);
    if (preference == kRackPrefTouchMode)
        resized();
}

void Rack_PreampChannelStrip::RegisterMixerCallbackMethods()
{
    for (const auto selector :
         { kInsertChanged, kPowerChanged, kPadChanged, kSRConvertChanged, kInputConfigurationChanged,
           kPreampGainChanged, kPreampGainInDbChanged, kIOTypeChanged, kHiZChanged, kPreamp48VChanged,
           kPreampLowCutChanged, kPreampPhaseChanged, kSelectedOnFrontChanged, kPreampGainCustomTextChanged,
           kPreampInputKnobStepsChanged, kDeviceOnlineChanged, kPGADisabledInLineModeChanged })
        RegisterMixerCallback (selector);
}

void Rack_PreampChannelStrip::InsertChanged (EChannelArea area, int channel, int)
{
    if (area != kAreaPreamp || channel != GetChannel())
        return;

    UpdatePreamp();
    UpdateKnobFocus();
}

void Rack_PreampChannelStrip::PowerChanged (EChannelArea area, int channel, int insert)
{
    InsertChanged (area, channel, insert);
}

void Rack_PreampChannelStrip::PadChanged (EChannelArea area, int channel)
{
    if (area == kAreaPreamp)
        PreampGainChanged (channel);
}

void Rack_PreampChannelStrip::InputConfigurationChanged (int channel)
{
    if (channel == GetChannel())
        updateChannel();
}

void Rack_PreampChannelStrip::PreampGainChanged (int channel)
{
    if (channel == GetChannel())
        UpdatePreamp();
}

void Rack_PreampChannelStrip::SRConvertChanged (int channel) { PreampGainChanged (channel); }
void Rack_PreampChannelStrip::PreampGainInDbChanged (int channel) { PreampGainChanged (channel); }
void Rack_PreampChannelStrip::IOTypeChanged (EChannelArea, int channel) { PreampGainChanged (channel); }
void Rack_PreampChannelStrip::Preamp48VChanged (int channel) { PreampGainChanged (channel); }
void Rack_PreampChannelStrip::PreampLowCutChanged (int channel) { PreampGainChanged (channel); }
void Rack_PreampChannelStrip::PreampPhaseChanged (int channel) { PreampGainChanged (channel); }
void Rack_PreampChannelStrip::PreampGainCustomTextChanged (int channel) { PreampGainChanged (channel); }
void Rack_PreampChannelStrip::PGADisabledInLineModeChanged (int channel) { PreampGainChanged (channel); }
void Rack_PreampChannelStrip::PreampInputKnobStepsChanged (int channel) { PreampGainChanged (channel); }
void Rack_PreampChannelStrip::HiZChanged (int channel) { PreampGainChanged (channel); }

void Rack_PreampChannelStrip::DeviceOnlineChanged (int device)
{
    if (device == GetMixerPaths()->GetDeviceForInput (GetChannel()))
        UpdatePreamp();
}

void Rack_PreampChannelStrip::SelectedOnFrontChanged (EChannelArea, int)
{
    UpdateKnobFocus();
    repaint();
}
