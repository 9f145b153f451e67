#include "settings/Rack_DeviceOptions.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "inserts/Rack_DSPSpanning.h"
#include "paint/Rack_FaderInfo.h"
#include "settings/RemoveDevice.h"
#include "settings/ShowChoices.h"
#include "widgets/Rack_ComboBox.h"
#include "widgets/Rack_EditText.h"
#include "widgets/Rack_StaticText.h"
#include "window/AddOwned.h"
#include "window/Rack_WindowManager.h"
#include "window/SetShown.h"

namespace
{
constexpr int step = 110, boxWidth = 100, boxHeight = 40, captionHeight = 16;
constexpr int boxesInARow = 4, rowHeight = 66;
constexpr int highestRateWithSpanning = 96000;

const std::vector<Choice> padChoices{ { "-10 dBV", 1 }, { "+4 dBu", 2 } };
const std::vector<Choice> onBypass{ { "ON", 1 }, { "BYPASS", 2 } };

juce::String backgroundFor (int device)
{
    return "Device-" + juce::String::charToString ((juce::juce_wchar) ('A' + device % 4))
           + "-Settings-Background";
}
} // namespace

Rack_StaticText& Rack_DeviceOptions::addCaption (const char* text)
{
    auto& caption = AddOwned<Rack_StaticText> (*this, text);
    caption.SetFontInfoID ("Settings-Static-Text");
    caption.SetJustification (juce::Justification::centredLeft);
    return caption;
}

Rack_ComboBox& Rack_DeviceOptions::addBox()
{
    auto& box = AddOwned<Rack_ComboBox> (*this);
    box.setJustificationType (juce::Justification::centred);
    box.addListener (this);
    return box;
}

Rack_DeviceOptions::Rack_DeviceOptions (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window), helper (window),
      nameCaption (addCaption ("DEVICE NAME")), name (AddOwned<Rack_EditText> (*this, juce::String())),
      identify (AddOwned<Rack_TextButton> (*this, "IDENTIFY", nullptr)),
      remove (AddOwned<Rack_TextButton> (*this, "REMOVE", nullptr)),
      digitalInCaption (addCaption ("DIGITAL INPUT")), digitalOutCaption (addCaption ("DIGITAL OUTPUT")),
      monitorGainCaption (addCaption ("MON OUTPUT GAIN")), monitorLevelCaption (addCaption ("MON LEVEL")),
      digitalIn (addBox()), digitalOut (addBox()), monitorGain (addBox()), monitorLevel (addBox()),
      padsCaption (addCaption ("OUTPUT REFERENCE LEVELS")), lineCaption (addCaption ("LINE INPUT GAIN")),
      pairingCaption (addCaption ("CHANNEL DSP PAIRING")), virtualCaption (addCaption ("VIRTUAL CHANNELS")),
      pairsCaption (addCaption ("DSP PAIRS")),
      spanningPanel (AddOwned<Rack_Background> (*this, "Info-Bridge-Panel")), pairs (addCaption ("")),
      virtualChannels (addCaption ("")), spanning (AddOwned<Rack_DSPSpanning> (*this, window))
{
    name.AddListener (static_cast<Rack_EditTextListener*> (this));
    for (auto* button : { &identify, &remove })
    {
        button->SetButtonInfoID ("Switch-Large");
        button->addListener (this);
    }
    for (auto* number : { &pairs, &virtualChannels })
    {
        number->SetFontInfoID ("Settings-Section-Slider-Static-Text");
        number->SetJustification (juce::Justification::centred);
    }
    spanning.SetFaderInfoID ("DSP-Spanning-Slider-Desktop");
    SetDevice (0);
}

Rack_DeviceOptions::~Rack_DeviceOptions()
{
    name.RemoveListener (static_cast<Rack_EditTextListener*> (this));
}

void Rack_DeviceOptions::RegisterMixerCallbackMethods()
{
    for (const auto selector :
         { kOnlineMixerChanged, kDeviceNameChanged, kDeviceOnlineChanged, kTOSLinkChanged,
           kTOSLinkOutputChanged, kRemoteMonControllerChanged, kPadChanged, kControlRoomPGABypassChanged,
           kPGADisabledInLineModeChanged, kStereoChannelChanged, kChannelNameChanged,
           kSurroundOutputEnabledChanged, kMaxSpansChanged, kSampleRateChanged, kHiZChanged })
        RegisterMixerCallback (selector);
}

void Rack_DeviceOptions::SetDevice (int index)
{
    device = index;
    UpdateGUI();
}

//======================================================================================================================
void Rack_DeviceOptions::deviceChanged (int changed)
{
    if (changed == device)
        UpdateGUI();
}

bool Rack_DeviceOptions::isOfDevice (EChannelArea area, int channel)
{
    const auto& paths = *GetMixerPaths();
    return (area == kAreaOutput ? paths.GetDeviceForOutput (channel) : paths.GetDeviceForInput (channel))
           == device;
}

void Rack_DeviceOptions::PadChanged (EChannelArea area, int channel)
{
    if (area == kAreaOutput && isOfDevice (area, channel))
        UpdateGUI();
}

void Rack_DeviceOptions::ControlRoomPGABypassChanged (int output) { PadChanged (kAreaOutput, output); }

void Rack_DeviceOptions::PGADisabledInLineModeChanged (int input)
{
    if (isOfDevice (kAreaInput, input))
        UpdateGUI();
}

void Rack_DeviceOptions::StereoChannelChanged (EChannelArea area, int channel)
{
    if (area == kAreaInput && GetMixer()->SupportsPGADisabledInLineMode (channel))
        PGADisabledInLineModeChanged (channel);
}

void Rack_DeviceOptions::ChannelNameChanged (EChannelArea area, int channel)
{
    StereoChannelChanged (area, channel);
}

//======================================================================================================================
void Rack_DeviceOptions::UpdateGUI()
{
    auto& mixer = *GetMixer();
    // What is typed for one unit may not become the name of another that takes its place.
    if (const auto unit = mixer.GetDeviceOnlineHwID (device); std::exchange (shownUnit, unit) != unit)
        name.SetText (mixer.GetDeviceName (device));
    SetShown (name, mixer.GetDeviceName (device));
    SetBackgroundInfoID (backgroundFor (device));

    showDigital (digitalIn, mixer.tosLink.GetPossibleValues (device), mixer.GetTOSLink (device));
    showDigital (digitalOut, mixer.tosLinkOutput.GetPossibleValues (device), mixer.GetTOSLinkOutput (device));

    const auto output = findMonitorOutput();
    ShowChoices (monitorGain, onBypass, output >= 0 && mixer.ControlRoomPGABypass (output) ? 2 : 1);

    const auto levels =
        mixer.Supports24dBMode (0) ? padChoices : std::vector<Choice>{ { "14 dBu", 1 }, { "20 dBu", 2 } };
    ShowChoices (monitorLevel, levels, mixer.GetPad (kAreaOutput, mixer.monitorOutputChannel.Get()) ? 1 : 2);

    updateSpanning();
    setGroupStates();
    resized();
    triggerAsyncUpdate();
}

void Rack_DeviceOptions::showDigital (Rack_ComboBox& box, const std::vector<juce::String>* choices,
                                      const juce::String& current)
{
    if (choices == nullptr || choices->empty() || ! GetMixer()->IsADeviceOnline())
        ShowChoices (box, { { "OFFLINE", 1 } }, 1);
    else
        ShowChoices (box, MakeChoices (*choices), FindChoice (*choices, current));
}

/** The first output of the first unit whose gain stage can be left out; -1 for none. */
int Rack_DeviceOptions::findMonitorOutput()
{
    auto& mixer = *GetMixer();
    for (int j = 0; device == 0 && j < mixer.GetNumOutputs(); ++j)
        if (isOfDevice (kAreaOutput, j) && mixer.IsMonitorOutputChannel (j)
            && mixer.SupportsControlRoomPGABypass (j))
            return j;
    return -1;
}

bool Rack_DeviceOptions::hasMonitorLevel()
{
    const auto output = GetMixer()->monitorOutputChannel.Get();
    return device == 0 && output >= 0 && isOfDevice (kAreaOutput, output)
           && GetMixer()->SupportsPad (kAreaOutput, output);
}

void Rack_DeviceOptions::updateSpanning()
{
    auto& mixer = *GetMixer();
    spanning.SetDevice (device);

    if (! mixer.SupportsDSPSpanning (device))
    {
        virtualChannels.SetButtonText (juce::String (2 - spanning.GetSelectedIndex()));
        return pairs.SetButtonText ("0");
    }

    const auto maximum = mixer.GetMaxSpans (device);
    const auto spans = mixer.IsDeviceOnline (device) && mixer.GetDSPCount (device) == 1 ? 0 : maximum;
    virtualChannels.SetButtonText (juce::String ((mixer.GetDefaultSpans (device) == 4 ? 8 : 4) - maximum));
    pairs.SetButtonText (juce::String (spans / 2));
}

//======================================================================================================================
std::vector<Rack_DeviceOptions::ChannelSwitch> Rack_DeviceOptions::listOutputPads()
{
    auto& mixer = *GetMixer();
    std::vector<ChannelSwitch> wanted;

    for (int j = 0; j < mixer.GetNumOutputs(); ++j)
    {
        if (! mixer.SupportsPad (kAreaOutput, j) || mixer.IsMonitorOutputChannel (j)
            || ! isOfDevice (kAreaOutput, j))
            continue;

        auto label = mixer.GetChannelName (kAreaOutput, j);
        if (mixer.IsStereo (kAreaOutput, j))
        {
            wanted.push_back ({ label, j, nullptr, nullptr });
            continue;
        }

        // Two mono outputs share one switch, which belongs to the second.
        const auto first = mixer.GetSurroundOutputEnabled (j),
                   second = mixer.GetSurroundOutputEnabled (j + 1);
        if (const auto number = label.getTrailingIntValue(); number != 0)
            label = first
                        ? juce::String (number + 1)
                        : juce::String (number) + (second ? juce::String() : "-" + juce::String (number + 1));
        ++j;
        if (! (first && second))
            wanted.push_back ({ label, j, nullptr, nullptr });
    }
    return wanted;
}

std::vector<Rack_DeviceOptions::ChannelSwitch> Rack_DeviceOptions::listLineInputs()
{
    auto& mixer = *GetMixer();
    std::vector<ChannelSwitch> wanted;

    for (int j = 0; j < mixer.GetNumInputs(); ++j)
        if (mixer.SupportsPGADisabledInLineMode (j) && isOfDevice (kAreaInput, j))
        {
            wanted.push_back ({ mixer.GetChannelName (kAreaInput, j), j, nullptr, nullptr });
            if (mixer.IsStereo (kAreaInput, j))
                ++j;
        }
    return wanted;
}

void Rack_DeviceOptions::handleAsyncUpdate()
{
    showGroup (outputPads, listOutputPads());
    showGroup (lineInputs, listLineInputs());
    setGroupStates();
    resized();
}

void Rack_DeviceOptions::showGroup (Group& group, std::vector<ChannelSwitch> wanted)
{
    const auto isSame = [] (const ChannelSwitch& a, const ChannelSwitch& b)
    { return a.name == b.name && a.channel == b.channel; };
    if (std::equal (group.begin(), group.end(), wanted.begin(), wanted.end(), isSame))
        return;

    for (auto& entry : wanted)
    {
        entry.label.reset (&addCaption (entry.name.toRawUTF8()));
        entry.box.reset (&addBox());
    }
    group = std::move (wanted);
}

void Rack_DeviceOptions::setGroupStates()
{
    auto& mixer = *GetMixer();
    for (auto& pad : outputPads)
        ShowChoices (*pad.box, padChoices, mixer.GetPad (kAreaOutput, pad.channel) ? 1 : 2);
    for (auto& line : lineInputs)
    {
        ShowChoices (*line.box, onBypass, mixer.PGADisabledInLineMode (line.channel) ? 2 : 1);
        line.box->setEnabled (! mixer.GetPreampHiZ (line.channel));
    }
}

//======================================================================================================================
void Rack_DeviceOptions::comboBoxChanged (juce::ComboBox* box)
{
    auto& mixer = *GetMixer();
    const auto id = box->getSelectedId();

    if (box == &digitalIn)
        return mixer.SetTOSLink (device, box->getText());
    if (box == &digitalOut)
        return mixer.SetTOSLinkOutput (device, box->getText());
    if (box == &monitorGain)
        return (void) mixer.SetControlRoomPGABypass (mixer.monitorOutputChannel.Get(), id == 2);
    if (box == &monitorLevel)
        return (void) mixer.SetPad (kAreaOutput, mixer.monitorOutputChannel.Get(), id == 1);

    for (auto* group : { &outputPads, &lineInputs })
        for (const auto& entry : *group)
            if (entry.box.get() == box)
                return group == &outputPads ? chooseFor (kAreaOutput, entry.channel, id == 1)
                                            : chooseFor (kAreaInput, entry.channel, id == 2);
}

/** Sets one channel's switch, and with the key for it those of all others too. */
void Rack_DeviceOptions::chooseFor (EChannelArea area, int channel, bool on)
{
    auto& mixer = *GetMixer();
    const auto isOutput = area == kAreaOutput;

    helper.StartMouseGesture();
    const auto count = isOutput ? mixer.GetNumOutputs() : mixer.GetNumInputs();
    for (int j = 0; j < count; ++j)
    {
        if (j != channel && (! helper.IsDoToAll() || IsTalkbackChannel (area, j)))
            continue;

        if (isOutput && mixer.SupportsPad (area, j))
            mixer.SetPad (area, j, on);
        else if (! isOutput && mixer.SupportsPGADisabledInLineMode (j))
            mixer.SetPGADisabledInLineMode (j, on);
    }
    helper.EndMouseGesture();
}

void Rack_DeviceOptions::buttonClicked (juce::Button* button)
{
    if (button == &identify)
        return GetMixer()->IdentifyDevice (device);

    RemoveDevice (*GetWindow(), device);
}

void Rack_DeviceOptions::TextWasEdited (Rack_EditText* field)
{
    GetMixer()->SetDeviceName (device, field->GetText());
}
void Rack_DeviceOptions::EscapeKeyPressed (Rack_EditText*)
{
    name.SetText (GetMixer()->GetDeviceName (device));
}

//======================================================================================================================
void Rack_DeviceOptions::resized()
{
    auto& mixer = *GetMixer();
    const auto width = getWidth();
    const auto isOnline = mixer.IsDeviceOnline (device);

    nameCaption.setBounds (10, 10, width - 10, captionHeight);
    name.setBounds (10, 26, juce::jlimit (100, 350, width - 100), boxHeight);
    name.setEnabled (isOnline);
    identify.setBounds (name.getRight(), 26, 80, boxHeight);
    identify.setVisible (isOnline);
    remove.setBounds (identify.getBounds());
    remove.setVisible (! isOnline && mixer.GetNumDevices() >= 2);

    struct
    {
        Rack_StaticText& caption;
        Rack_ComboBox& box;
        bool isShown;
    } const upper[] = { { digitalInCaption, digitalIn, mixer.SupportsTOSLink (device) },
                        { digitalOutCaption, digitalOut, mixer.SupportsTOSLinkOutput (device) },
                        { monitorGainCaption, monitorGain, findMonitorOutput() >= 0 },
                        { monitorLevelCaption, monitorLevel, hasMonitorLevel() } };
    int x = 10;
    for (const auto& control : upper)
    {
        control.caption.setVisible (control.isShown);
        control.box.setVisible (control.isShown);
        control.caption.setBounds (x, 76, boxWidth, captionHeight);
        control.box.setBounds (x, 92, boxWidth, boxHeight);
        x += control.isShown ? step : 0;
    }

    int y = x > 10 ? 142 : 76;
    y = layoutGroup (outputPads, padsCaption, y);
    y = layoutGroup (lineInputs, lineCaption, y);

    const auto canSpan =
        mixer.SupportsDSPSpanning (device) && mixer.sampleRate.Get() <= highestRateWithSpanning;
    for (juce::Component* view :
         std::initializer_list<juce::Component*>{ &pairingCaption, &virtualCaption, &pairsCaption,
                                                  &spanningPanel, &pairs, &virtualChannels, &spanning })
        view->setVisible (canSpan);

    pairingCaption.setBounds (10, y, 204, captionHeight);
    pairsCaption.setBounds (10, y + 20, 204, captionHeight);
    const auto* font = virtualCaption.GetFontInfo();
    const auto textWidth = font != nullptr ? font->GetFont().getStringWidth ("VIRTUAL CHANNELS") : 0;
    virtualCaption.setBounds (214 - textWidth, y + 20, 204, captionHeight);
    spanningPanel.setBounds (10, y + 36, 210, boxHeight);
    if (const auto* record = spanning.GetFaderInfo())
        spanning.setBounds (40, y + 56 - record->heightSlot / 2, record->widthSlot, record->heightSlot);
    pairs.setBounds (10, y + 36, 40, boxHeight);
    virtualChannels.setBounds (spanning.getWidth() + 30, y + 36, 40, boxHeight);

    contentHeight = canSpan ? spanningPanel.getBottom() + 10 : y;
    if (const auto* view = findParentComponentOfClass<juce::Viewport>())
        FitIntoView (*view);
}

void Rack_DeviceOptions::FitIntoView (const juce::Viewport& view)
{
    setSize (view.getMaximumVisibleWidth(), juce::jmax (view.getMaximumVisibleHeight(), contentHeight));
}

int Rack_DeviceOptions::layoutGroup (Group& group, Rack_StaticText& caption, int y)
{
    caption.setVisible (! group.empty());
    if (group.empty())
        return y;

    caption.setBounds (10, y, getWidth() - 10, captionHeight);
    y += 20;
    int x = 10, inRow = 0;
    for (auto& entry : group)
    {
        if (inRow == boxesInARow || (inRow > 0 && x + boxWidth >= getWidth()))
        {
            x = 10;
            inRow = 0;
            y += rowHeight;
        }
        entry.label->setBounds (x, y, boxWidth, captionHeight);
        entry.box->setBounds (x, y + captionHeight, boxWidth, boxHeight);
        x += step;
        ++inRow;
    }
    return y + rowHeight;
}
