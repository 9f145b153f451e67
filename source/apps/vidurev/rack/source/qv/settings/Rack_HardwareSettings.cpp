/*
 * Fills and lays out the lists that set what the whole mixer has once, above a table of units and
 * the options of the selected unit. One static table drives the lists: each entry says when its
 * list is offered, what it holds and what a choice does. Mixer callbacks run updateAll, which
 * reads every list's content afresh and ends in resized; a user's choice goes the other way, from
 * comboBoxChanged through the table into the mixer. The selected unit is kept by index and by
 * hardware id, so that ClientLoaded can find it again after a reload.
 */
#include "settings/Rack_HardwareSettings.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "monitor/Rack_CalibratePopover.h"
#include "paint/Rack_LookAndFeel.h"
#include "settings/MayInterruptAudio.h"
#include "settings/Rack_DeviceList.h"
#include "settings/Rack_DeviceOptions.h"
#include "settings/SettingsRows.h"
#include "settings/ShowChoices.h"
#include "widgets/Rack_ComboBox.h"
#include "window/AddOwned.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_WindowManager.h"

namespace
{
constexpr int highestPlainRate = 48000;
constexpr int madiBlockSize = 16, madiChannelCount = 64;
constexpr float dimmed = 0.8f;

/** What is in a list, and which line is chosen. */
struct Content
{
    std::vector<Choice> choices;
    // An id, not a position. A juce::ComboBox keeps id 0 for "nothing selected", so ids that are
    // counted out here start at 1.
    int selected = 0;
};

// A single line that is also the selected one. The two lists that use it are disabled by resized
// while no unit is online.
Content offline() { return { { { "OFFLINE", 1 } }, 1 }; }

// Id 2 means on; the choose functions compare with 2, so both sides have to change together.
Content offOn (bool on) { return { { { "OFF", 1 }, { "ON", 2 } }, on ? 2 : 1 }; }

Content texts (const std::vector<juce::String>& all, const juce::String& current, int whenMissing = 0)
{
    // An id of 0 from FindChoice counts as not found, and then whenMissing is selected; its
    // default of 0 leaves the list without a selection.
    const auto found = FindChoice (all, current);
    return { MakeChoices (all), found != 0 ? found : whenMissing };
}

// Turns a null list into an empty one, so that callers can search it and take its size without a
// test of their own.
std::vector<juce::String> orNone (const std::vector<juce::String>* list)
{
    return list != nullptr ? *list : std::vector<juce::String>();
}

/** The formats of the monitors, in the order of their numbers. */
constexpr const char* monitorFormats[] = { "STEREO (L, R)",
                                           "2.1 (L, R, SUB)",
                                           "LCR (L, R, C)",
                                           "LCRS (L, R, C, S)",
                                           "QUAD (L, R, Ls, Rs)",
                                           "5.1 (L, R, C, LFE, Ls, Rs)",
                                           "6.1 (L, R, C, LFE, Ls, Rs, Cs)",
                                           "7.1 (L, R, C, LFE, Lsr, Rsr, Lss, Rss)" };

//======================================================================================================================
Content sampleRates (MxClnt_Mixer& mixer)
{
    if (! mixer.IsADeviceOnline())
        return offline();

    // The rate itself is the id: picking 48000 hands 48000 straight to SetSampleRate. Rates that
    // can't be had now are listed too, marked by the third value.
    Content content{ {}, mixer.sampleRate.Get() };
    for (const auto& [rate, text] : mixer.sampleRate.GetValueStrings())
        content.choices.push_back ({ text, rate, mixer.sampleRate.GetValueEnabled (rate) });
    return content;
}

Content clockSources (MxClnt_Mixer& mixer)
{
    return mixer.IsADeviceOnline() ? texts (mixer.clockSource.GetPossibleValues(), mixer.clockSource.Get())
                                   : offline();
}

Content delayCompensations (MxClnt_Mixer& mixer)
{
    // Without a connection a fixed set of names fills the list instead of the mixer's values.
    // Either way id 1 is selected when the current value isn't found.
    if (! mixer.IsConnected())
        return texts ({ "OFF", "SMALL", "MEDIUM", "MEDIUM-LONG", "LONG" }, {}, 1);
    return texts (mixer.maxDelayComp.GetPossibleValues(), mixer.maxDelayComp.Get(), 1);
}

/** When the present count can't be had, the largest that can is shown. */
Content cueBusCounts (MxClnt_Mixer& mixer)
{
    Content content;
    int largest = 0;
    for (const auto count : mixer.cueBusCount.GetPossibleValues())
    {
        // Counts of 1 or less get no line, which also keeps id 0 free, as the count is used as the
        // id.
        if (count <= 1)
            continue;

        const auto isEnabled = mixer.cueBusCount.GetValueEnabled (count);
        content.choices.push_back ({ juce::String (count), count, isEnabled });
        if (isEnabled && count == mixer.GetCueBusCount())
            content.selected = count;
        if (isEnabled)
            largest = juce::jmax (largest, count);
    }
    // With the values 2, 4 and 8, where 8 is disabled, and a present count of 8, nothing was
    // selected in the loop and largest is 4, so 4 is shown. If every value is disabled, largest is
    // 0 and the list has no selection.
    if (content.selected == 0)
        content.selected = largest;
    return content;
}

Content altCounts (MxClnt_Mixer& mixer)
{
    const auto count = mixer.GetNumAltMons();
    // The id is the number of alternates plus 1: none enabled gives 1, the first gives 2, the
    // second gives 3. The second is tested first, and only if the mixer has more than one.
    Content content{ {}, count > 1 && mixer.IsAltEnabled (1) ? 3 : mixer.IsAltEnabled (0) ? 2 : 1 };
    for (int i = 0; count > 0 && i <= count; ++i)
        content.choices.push_back ({ juce::String (i), i + 1 });
    return content;
}

Content monitorModes (MxClnt_Mixer& mixer)
{
    const auto modes = orNone (mixer.surroundMonitorMode.GetPossibleValues (0));
    Content content{ {}, FindChoice (modes, mixer.GetSurroundMonitorMode (0)) };
    // The selected id comes from the mixer's own names but the texts from monitorFormats, so both
    // must be in the same order. The shorter of the two ends the list: a mode beyond the eighth
    // would get no line.
    for (size_t i = 0; i < juce::jmin (modes.size(), std::size (monitorFormats)); ++i)
        content.choices.push_back ({ monitorFormats[i], (int) i + 1 });
    return content;
}

Content madiBlocks (MxClnt_Mixer& mixer)
{
    // The mixer counts blocks from 0 and the list from 1; the choose function takes the 1 off
    // again.
    Content content{ {}, mixer.firstMADIChannelBlockIndex.Get() + 1 };
    // Above 48 kHz only the first two starting points are offered.
    const int blocks = mixer.sampleRate.Get() <= highestPlainRate ? 4 : 2;
    // Blocks start 16 channels apart but are as long as the mixer has inputs, so they may overlap.
    // With 24 inputs at 48 kHz the lines are 1 - 24, 17 - 40 and 33 - 56; the fourth would end at
    // 72, past channel 64, and is dropped.
    for (int block = 0; block < blocks; ++block)
        if (const auto last = madiBlockSize * block + mixer.GetNumInputs(); last <= madiChannelCount)
            content.choices.push_back (
                { juce::String (madiBlockSize * block + 1) + " - " + juce::String (last), block + 1 });
    return content;
}

bool isStereoMonitor (MxClnt_Mixer& mixer)
{
    // A first unit that has no surround modes counts as stereo; otherwise its mode has to be the
    // one with enum value 0.
    return ! mixer.SupportsSurroundMonitorMode (0)
           || MxClnt_DeviceData::SurroundModeNameToEnum (mixer.GetSurroundMonitorMode (0)) == 0;
}

bool isAnyWith24dB (MxClnt_Mixer& mixer, bool onlyOnline)
{
    // One matching unit is enough. With onlyOnline, a unit that supports the mode but is offline
    // doesn't count.
    for (int device = 0; device < mixer.GetNumDevices(); ++device)
        if (mixer.Supports24dBMode (device) && (! onlyOnline || mixer.IsDeviceOnline (device)))
            return true;
    return false;
}

// Looks at the first unit alone; the types of further units make no difference.
bool isMadiUnit (MxClnt_Mixer& mixer) { return mixer.GetDeviceType (0) == "Tarnwell"; }
} // namespace

//======================================================================================================================
/** One list: its caption, when it is shown, what it holds and what a choice does. */
struct Rack_HardwareSettings::Control
{
    const char* label;
    // Decides about showing only. updateAll calls getContent whatever the answer, so getContent
    // has to cope with a mixer that lacks the feature.
    bool (*isOffered) (MxClnt_Mixer&);
    Content (*getContent) (MxClnt_Mixer&);
    // Gets both the id and the text of the chosen line, because some setters take a number and
    // others a name.
    void (*choose) (MxClnt_Mixer&, int id, const juce::String& text);
};

// The entries must stand in the order of EList: lists, place and comboBoxChanged use the same
// index for the entry, its box and its enum value.
const Rack_HardwareSettings::Control Rack_HardwareSettings::controls[] = {
    { "SAMPLE RATE", [] (MxClnt_Mixer&) { return true; }, sampleRates,
      [] (MxClnt_Mixer& mixer, int id, const juce::String&) { mixer.SetSampleRate (id); } },
    { "CLOCK SOURCE", [] (MxClnt_Mixer&) { return true; }, clockSources,
      [] (MxClnt_Mixer& mixer, int, const juce::String& text) { mixer.SetClockSource (text); } },
    { "DIGITAL MIRROR", [] (MxClnt_Mixer& mixer) { return mixer.digitalMirrorAvailable.Get(); },
      [] (MxClnt_Mixer& mixer) { return offOn (mixer.monitorMirrorsToDigital.Get()); },
      [] (MxClnt_Mixer& mixer, int id, const juce::String&) { mixer.SetMonitorMirrorsToDigital (id == 2); } },
    { "INPUT DELAY COMPENSATION", [] (MxClnt_Mixer&) { return true; }, delayCompensations,
      [] (MxClnt_Mixer& mixer, int, const juce::String& text) { mixer.SetDelayComp (text); } },
    { "PT MODE", [] (MxClnt_Mixer& mixer) { return mixer.IsUsingFWDeviceConnectionMode(); },
      [] (MxClnt_Mixer& mixer) { return offOn (mixer.ptMode.Get()); },
      [] (MxClnt_Mixer& mixer, int id, const juce::String&) { mixer.ptMode.Set (id == 2, true); } },
    { "CUE BUS COUNT",
      [] (MxClnt_Mixer& mixer)
      { return mixer.IsUsingTBDeviceConnectionMode() && mixer.cueBusCount.GetPossibleValues().size() >= 4; },
      cueBusCounts, [] (MxClnt_Mixer& mixer, int id, const juce::String&) { mixer.SetCueBusCount (id); } },
    { "ALT COUNT", [] (MxClnt_Mixer& mixer) { return mixer.GetNumAltMons() >= 1 && isStereoMonitor (mixer); },
      altCounts, [] (MxClnt_Mixer& mixer, int id, const juce::String&) { mixer.SetNumAltMons (id - 1); } },
    { "FCN SWITCH ASSIGN",
      [] (MxClnt_Mixer& mixer)
      {
          // Needs support in the first unit and also a control room PGA that isn't bypassed for
          // the present monitor output channel, so a change of either can show or hide the list.
          return mixer.SupportsFuncSwitchMode (0)
                 && ! mixer.ControlRoomPGABypass (mixer.monitorOutputChannel.Get());
      },
      [] (MxClnt_Mixer& mixer)
      { return texts (orNone (mixer.funcSwitchMode.GetPossibleValues (0)), mixer.GetFuncSwitchMode (0)); },
      [] (MxClnt_Mixer& mixer, int, const juce::String& text) { mixer.SetFuncSwitchMode (0, text); } },
    { "HEADROOM", [] (MxClnt_Mixer& mixer) { return isAnyWith24dB (mixer, true); },
      [] (MxClnt_Mixer& mixer) {
          // Uses the ids of offOn: 2 stands for the higher level and is what the choose function
          // tests for.
          return Content{ { { "+20 dBu", 1 }, { "+24 dBu", 2 } }, mixer.enable24dBMode.Get() ? 2 : 1 };
      },
      [] (MxClnt_Mixer& mixer, int id, const juce::String&) { mixer.enable24dBMode.Set (id == 2, true); } },
    { "MONITOR MODE", [] (MxClnt_Mixer& mixer) { return mixer.SupportsSurroundMonitorMode (0); },
      monitorModes,
      [] (MxClnt_Mixer& mixer, int id, const juce::String&)
      {
          // The box shows a text from monitorFormats, not the mixer's name, so the id is turned
          // back into a name: id 3 sends modes[2]. The list is fetched anew and may have become
          // shorter, hence the range check, which also stops id 0.
          const auto modes = orNone (mixer.surroundMonitorMode.GetPossibleValues (0));
          if (id >= 1 && id <= (int) modes.size())
              mixer.SetSurroundMonitorMode (0, modes[(size_t) id - 1]);
      } },
    { "MADI CHANNELS", isMadiUnit, madiBlocks,
      [] (MxClnt_Mixer& mixer, int id, const juce::String&) { mixer.SetMADIBaseIndex (id - 1); } },
};

//======================================================================================================================
namespace
{
// Makes a disabled button that serves as a cover with or without text. addChildComponent leaves it
// hidden until it is needed.
juce::Component& addMessage (juce::Component& parent, const char* text)
{
    auto* message = new Rack_TextButton (text, nullptr);
    message->SetButtonInfoID ("Loading-Message");
    message->setEnabled (false);
    parent.addChildComponent (message);
    return *message;
}
} // namespace

Rack_HardwareSettings::Rack_HardwareSettings (Rack_Window& window, juce::Component& header)
    : Rack_SettingsBase (window), calibrate (*CreateButton ({})),
      titles (AddOwned<Rack_Background> (*this, "Hardware-Setup-Device-Header")),
      tableBack (AddOwned<Rack_Background> (*this, "Device-Settings-Background")),
      divider (AddOwned<Rack_Background> (*this, "Vertical-Divider")),
      devicesTitle (*CreateStaticText ("DEVICES", juce::Justification::centred, nullptr)),
      optionsTitle (*CreateStaticText ("OPTIONS", juce::Justification::centred, nullptr)),
      devices (AddOwned<Rack_DeviceList> (*this, window, *this)),
      options (AddOwned<Rack_DeviceOptions> (*this, window)), optionsView (AddOwned<juce::Viewport> (*this)),
      loadingMessage (addMessage (*this, "Loading...")), dimmer (addMessage (*this, "")),
      headerDimmer (&addMessage (header, ""))
{
    // The viewport becomes the parent of options and, because of the true, also the one that
    // deletes it.
    optionsView.setViewedComponent (&options, true);
    optionsView.setScrollBarsShown (true, false);
    optionsView.setScrollBarThickness (GetRackLookAndFeel()->getDefaultScrollbarWidth());
    optionsView.getVerticalScrollBar().setLookAndFeel (GetRackLookAndFeel());
    // Has to be done before updateAll, which writes into every box.
    for (int i = 0; i < numLists; ++i)
        lists[i] = { CreateSilkScreen (controls[i].label), CreateComboBox() };
    calibrate.SetButtonInfoID ("Switch-Open-Window-Small");
    // The button was created before the backgrounds, and juce puts later children in front of
    // earlier ones.
    calibrate.toFront (false);
    for (auto* title : { &devicesTitle, &optionsTitle })
        title->SetFontInfoID ("Settings-Section-Header-Static-Text");

    updateAll();
}

// This cover is a child of the header, not of this tab, so it has to be deleted here. If the
// header has already deleted it, the SafePointer is null and nothing happens.
Rack_HardwareSettings::~Rack_HardwareSettings() { headerDimmer.deleteAndZero(); }

void Rack_HardwareSettings::RegisterMixerCallbackMethods()
{
    // Each selector has an override in the class. The one for the device name repaints, the one
    // for the talkback master does nothing and the others call updateAll. A list that depends on
    // another mixer value needs its selector here, or it will show old content.
    for (const auto selector : { kOnlineMixerChanged,
                                 kSampleRateChanged,
                                 kSampleRateListChanged,
                                 kClockSourceChanged,
                                 kClockSourceListChanged,
                                 kAudioStreamingChanged,
                                 kDeviceConnectionModeChanged,
                                 kPTModeChanged,
                                 kDelayCompChanged,
                                 kMADIBaseIndexChanged,
                                 kMonitorMirrorsToDigitalChanged,
                                 kDigitalMirrorAvailableChanged,
                                 kAltMonTrimChanged,
                                 kAltMonEnabledChanged,
                                 kDeviceOnlineChanged,
                                 kDeviceNameChanged,
                                 kFuncSwitchModeChanged,
                                 kControlRoomPGABypassChanged,
                                 kCueBusCountChanged,
                                 kEnable24dBModeChanged,
                                 kSurroundMonitorModeChanged,
                                 kTalkbackMasterDeviceChanged })
        RegisterMixerCallback (selector);
}

void Rack_HardwareSettings::SelectionChanged()
{
    resetPaths();
    updateAll();
}

void Rack_HardwareSettings::preferenceChanged (ERackPreference preference)
{
    // Safe mode changes which lists are enabled, not what they hold, so the layout is enough.
    if (preference == kRackPrefSafeMode)
        resized();
}

void Rack_HardwareSettings::updateAll()
{
    for (int i = 0; i < numLists; ++i)
    {
        const auto content = controls[i].getContent (*GetMixer());
        ShowChoices (*lists[i].box, content.choices, content.selected);
    }
    // After units have gone, the index may lie past the end and falls back to the first unit. With
    // no units at all SelectDevice refuses 0 and the index stays.
    if (selectedDevice >= GetMixer()->GetNumDevices())
        SelectDevice (0);
    // What is offered may have changed along with the contents, so everything is placed again.
    resized();
}

void Rack_HardwareSettings::comboBoxChanged (juce::ComboBox* box)
{
    for (int i = 0; i < numLists; ++i)
    {
        if (lists[i].box != box)
            continue;

        // PT mode alone asks first. By now the box shows the new choice, so after a refusal
        // updateAll puts back what the mixer has.
        if (i == ptMode && ! MayInterruptAudio (*this, "PT MODE", "I/O configuration"))
            return updateAll();
        controls[i].choose (*GetMixer(), box->getSelectedId(), box->getText());
        return getTopLevelComponent()->repaint();
    }
}

//======================================================================================================================
void Rack_HardwareSettings::place (EList list, int x, int y)
{
    ResizeSilkScreenAndView (lists[list].label, lists[list].box, x, y,
                             controls[list].isOffered (*GetMixer()));
}

bool Rack_HardwareSettings::isOffered (EList list) { return controls[list].isOffered (*GetMixer()); }

bool Rack_HardwareSettings::hasThirdRow()
{
    return isOffered (headroom) || isOffered (monitorMode) || isOffered (madiChannels);
}

void Rack_HardwareSettings::resized()
{
    const auto width = getWidth(), height = getHeight();
    SettingsRows rows (width);
    const auto add = [&] (EList list, int itsWidth = SettingsRows::columnWidth)
    {
        const auto position = rows.add (isOffered (list), itsWidth);
        place (list, position.x, position.y);
    };

    for (const auto list : { sampleRate, clockSource, digitalMirror })
        add (list);
    rows.startRow();
    for (const auto list : { delayCompensation, ptMode, cueBusCount, altCount, functionSwitch })
        add (list);
    // Otherwise a mixer that offers none of these three lists would get a row with nothing in it.
    if (hasThirdRow())
        rows.startRow();
    add (headroom);
    add (monitorMode, 224);
    auto& mode = *lists[monitorMode].box;
    // The box is cut down to leave room for the calibrate button at its right edge. The button
    // takes its place from the box, so this must follow the add above.
    mode.setSize (100, 40);
    calibrate.setBounds (mode.getRight(), mode.getY(), 40, 40);
    calibrate.setVisible (isOffered (monitorMode));
    calibrate.setEnabled (GetMixer()->IsDeviceOnline (0));
    add (madiChannels);
    // Present only while calibration is open. In a width of 800, a popover 300 wide is put at x =
    // 250.
    if (calibration != nullptr)
        calibration->setTopLeftPosition (width / 2 - calibration->getWidth() / 2, 120);

    // Everything from here on hangs below the rows, however many there are. With top at 240 in a
    // height of 700, the units run from 280 to 700 and the options from 280 to 660.
    const int top = rows.getBottom();
    devicesTitle.setBounds (10, top, 200, 40);
    optionsTitle.setBounds (210, top, width - 220, 40);
    titles.setBounds (devicesTitle.getBounds().getUnion (optionsTitle.getBounds()));
    divider.setBounds (209, top, 2, 40);
    devices.setBounds (10, top + 40, 200, height - top - 40);
    optionsView.setBounds (210, top + 40, width - 220, height - top - 80);
    // Must come after the view has its bounds, since the options are fitted to them.
    options.FitIntoView (optionsView);
    const auto table = devices.getBounds().getUnion (optionsView.getBounds());
    tableBack.setBounds (table);

    // Safe mode, or having no unit online, locks the three lists below; the sample rate is locked
    // while audio is streaming as well.
    const auto canChange = ! GetPreferences()->GetSafeMode() && GetMixer()->IsADeviceOnline();
    lists[sampleRate].box->setEnabled (canChange && ! GetMixer()->audioStreaming.Get());
    lists[clockSource].box->setEnabled (canChange);
    lists[madiChannels].box->setEnabled (canChange);

    loadingMessage.setBounds (table);
    // The constructor gets here through updateAll, when this tab may not have a parent yet.
    if (const auto* parent = getParentComponent())
        dimmer.setBounds (getX(), getY() - 100, parent->getWidth(), parent->getHeight());
    if (headerDimmer != nullptr)
        headerDimmer->setBounds (0, 0, width, height + 20);
}

//======================================================================================================================
void Rack_HardwareSettings::buttonClicked (juce::Button* button)
{
    // A second click while the popover is open is ignored, as it would overwrite the only pointer
    // to the first one.
    if (button != &calibrate || calibration != nullptr)
        return;

    // The covers go to the front before the popover is added, so that it ends up above them.
    showCalibration (true);
    calibration = new Rack_CalibratePopover (*GetWindow(), this);
    addAndMakeVisible (calibration);
    resized();
}

void Rack_HardwareSettings::handleCommandMessage (int command)
{
    if (command != Rack_CalibratePopover::closeCommand)
        return;

    // The pointer is null before the deletion starts, so a layout during it won't touch the
    // popover. Juce delivers a posted command from the message loop, not from inside the sender's
    // call.
    delete std::exchange (calibration, nullptr);
    showCalibration (false);
}

void Rack_HardwareSettings::showCalibration (bool isOpen)
{
    // The header's cover may be gone together with the header, hence the null test.
    for (auto* component : { &dimmer, headerDimmer.getComponent() })
        if (component != nullptr)
        {
            component->setAlpha (dimmed);
            component->setVisible (isOpen);
            component->toFront (false);
        }
}

//======================================================================================================================
void Rack_HardwareSettings::SelectDevice (int index)
{
    if (index < 0 || index >= GetMixer()->GetNumDevices())
        return;

    selectedDevice = index;
    // The id is remembered next to the index because an index may mean another unit after a
    // reload.
    selectedHwID = GetMixer()->GetDeviceOnlineHwID (index);
    devices.repaint();
    options.SetDevice (index);
}

void Rack_HardwareSettings::ChangingDeviceOrder (long long hwIDToSelect)
{
    // Set before the reload is asked for, because ClientLoaded searches for this id to find the
    // unit at its new place.
    selectedHwID = hwIDToSelect;
    GetWindowMgr()->ClientConnected();
    GetMixerClient()->GetMixerInfo();
}

void Rack_HardwareSettings::ClientConnected()
{
    // Covers the table of units and options until ClientLoaded hides it again.
    loadingMessage.setVisible (true);
    loadingMessage.toFront (false);
}

void Rack_HardwareSettings::ClientLoaded()
{
    loadingMessage.setVisible (false);

    // Units may have changed places: the same one stays selected.
    int index = GetMixer()->GetNumDevices() - 1;
    // Runs from the last unit down and ends at -1 if none has the id. If the selected unit moved
    // from place 1 to place 0, index ends at 0.
    while (index >= 0 && GetMixer()->GetDeviceOnlineHwID (index) != selectedHwID)
        --index;
    // When the unit is gone, its old place is used, limited to the last one: place 2 with two
    // units left becomes 1. Without units this gives -1, which SelectDevice ignores.
    SelectDevice (index >= 0 ? index : juce::jmin (selectedDevice, GetMixer()->GetNumDevices() - 1));
    updateAll();
}
