/*
 * Draws the inputs that the window displays as one row of meters, marks the group on screen and
 * moves that group by mouse, wheel or keys. Mouse positions become places in the row, and places
 * become channels through the list from getDisplayedChannels. Moves end in the shared selection,
 * whose SelectionChanged callback then updates the arrows and repaints. Changes to the set of
 * channels go through a short timer that rebuilds the meters. The menu's commands identify a
 * device by its hardware ID, which is turned into an index again when a command runs.
 */
#include "inserts/Rack_MainMeterBridge.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "paint/Rack_ContextLookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "plugins/Rack_VidurevEditor.h"
#include "settings/RemoveDevice.h"
#include "widgets/Rack_GetStringDialog.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Window.h"
#include "window/ZTKeys.h"

namespace
{
constexpr int kMargin = 9; ///< left and right of the channels

enum EMenuItem
{
    // Counts from 1 because a menu dismissed without a choice returns 0, which handleMenuItem
    // ignores.
    kShowDeviceNames = 1,
    kHideDeviceNames,
    kIdentify,
    kRename,
    kDelete,
    kShowOfflineDevices
};
} // namespace

Rack_MainMeterBridge::Rack_MainMeterBridge (Rack_Window& window)
    : Rack_SelectionListener (window), Rack_PathListener (window), Rack_MixerListener (window),
      Rack_PreferencesListener (window), Rack_WindowRef (window), meters (window, true, false, false)
{
    // The IDs count from 1: index 0 uses "Device1-Swatch" and index 3 uses "Device4-Swatch".
    for (size_t i = 0; i < deviceSwatches.size(); ++i)
        deviceSwatches[i].SetBackgroundInfoID ("Device" + juce::String (i + 1) + "-Swatch");

    leftButton.SetButtonInfoID ("Meter-Bridge-Left");
    rightButton.SetButtonInfoID ("Meter-Bridge-Right");
    for (auto* button : { &leftButton, &rightButton })
    {
        // Added without being shown: resized() decides between the arrows and the meters.
        addChildComponent (button);
        button->addListener (this);
    }
    addAndMakeVisible (meters);

    setWantsKeyboardFocus (true);
    GetKeyboardFocus()->Attach (kFocusMeterBridge, this);
    setComponentID ("Group Navigation");
    resetPaths();
}

Rack_MainMeterBridge::~Rack_MainMeterBridge() = default;

//======================================================================================================================
std::vector<int> Rack_MainMeterBridge::getDisplayedChannels()
{
    // The list is in ascending order, which the binary search in findPlace depends on.
    std::vector<int> displayed;
    for (int input = 0; input < GetMixer()->GetNumChannels (kAreaInput); ++input)
        if (GetWindow()->IsShowing (kAreaInput, input) && ! IsTalkbackChannel (kAreaInput, input))
            displayed.push_back (input);
    return displayed;
}

// The space between the margins is shared out evenly: 1018 pixels and 40 channels give (1018 - 18)
// / 40 = 25 pixels. Counting at least one channel avoids a division by zero.
float Rack_MainMeterBridge::getChannelWidth()
{
    return static_cast<float> (getWidth() - 2 * kMargin)
           / static_cast<float> (juce::jmax (1, GetWindow()->GetTotalDisplayChannels()));
}

// It is the width of a whole group that counts. At half a pixel per channel a group of 8 is 4
// pixels wide and the arrows take over; at one pixel it is 8 and the meters stay.
bool Rack_MainMeterBridge::CanScroll()
{
    return getChannelWidth() * static_cast<float> (GetWindow()->GetChannelsPerGroup()) > 5.0f;
}

int Rack_MainMeterBridge::pixelToPlace (int x)
{
    // With channels of 25 pixels, x = 60 gives (60 - 9) / 25 = 2.04, so place 2. A point in the
    // left margin counts as the first place and one beyond the end as the last. A bridge no wider
    // than its margins has no positive width, and gives place 0.
    const float width = getChannelWidth();
    const int place = width > 0 ? static_cast<int> (static_cast<float> (x - kMargin) / width) : 0;
    return juce::jlimit (0, juce::jmax (1, GetWindow()->GetTotalDisplayChannels()) - 1, place);
}

int Rack_MainMeterBridge::pixelToChannel (int x)
{
    const auto displayed = getDisplayedChannels();
    const auto place = static_cast<size_t> (pixelToPlace (x));
    // The place is limited by the window's count, not by the size of this list, so it is checked
    // before use. Channel 0 stands in when there is no such entry.
    return place < displayed.size() ? displayed[place] : 0;
}

/** How many displayed channels lie left of that one. */
int Rack_MainMeterBridge::findPlace (const std::vector<int>& displayed, int channel)
{
    // A channel that isn't displayed gets the place of the next one that is. In {0, 1, 4, 5}, both
    // 3 and 4 give 2, while 9 gives 4, the size of the list, so a caller must not use the result
    // as an index unchecked.
    return static_cast<int> (std::lower_bound (displayed.begin(), displayed.end(), channel)
                             - displayed.begin());
}

//======================================================================================================================
void Rack_MainMeterBridge::resized()
{
    // With several devices the meters end at 11 + 19 = 30, clear of the coloured line that
    // PaintDevice draws at 32. A single device has no such line, so they may reach 34.
    const bool oneDevice = GetMixer()->GetNumDevices() == 1;
    meters.setBounds (kMargin, 11, getWidth() - 2 * kMargin, oneDevice ? 23 : 19);

    const int half = getWidth() / 2;
    leftButton.setBounds (0, 0, half, getHeight());
    rightButton.setBounds (half, 0, half, getHeight());

    // The meters and the arrows exclude each other. This depends on the number of channels as well
    // as the size, which is why createMeters calls resized() again.
    const bool canScroll = CanScroll();
    meters.setVisible (canScroll && meters.CanShowMeters());
    leftButton.setVisible (! canScroll);
    rightButton.setVisible (! canScroll);
}

void Rack_MainMeterBridge::paint (juce::Graphics& g)
{
    background.PaintBackground (g, getLocalBounds(), 1.0f);
    panel.PaintBackground (g, getLocalBounds().reduced (4), 1.0f);

    // The highlight comes first so that device lines and names lie on top of it. The meters are a
    // child component and are painted after all of this.
    if (CanScroll() && GetMixer()->GetNumInputs() > 0)
    {
        paintHighlight (g);
        paintDevices (g);
    }
    Rack_KeyboardFocus::PaintFocus (g, this, getLocalBounds(), "Meter-Bridge-Keyboard-Focus");
}

void Rack_MainMeterBridge::paintHighlight (juce::Graphics& g)
{
    const float width = getChannelWidth();
    const float groupWidth = width * static_cast<float> (GetWindow()->GetChannelsPerGroup());
    // Nothing is marked when the group fills about the whole bridge. With channels of 100 pixels
    // and groups of 8, a bridge of 818 stays under 800 + 50 and gets no highlight; with a ninth
    // channel it is 918 wide and gets one.
    if (static_cast<float> (getWidth()) <= groupWidth + 0.5f * width)
        return;

    const int place = findPlace (getDisplayedChannels(), GetSelection()->GetLeftDisplayChannel());
    // The farthest position at which the highlight still ends at the right margin.
    const float last = static_cast<float> (getWidth() - 2 * kMargin) - groupWidth;
    // The scroll offset is in channels and may be a fraction, so the highlight follows a drag
    // smoothly. Place 3 with an offset of 0.5 and channels of 25 pixels gives 87.5, before the
    // margin is added.
    const float x = juce::jmin (
        last, juce::jmax (0.0f, (GetSelection()->GetScrollOffset() + static_cast<float> (place)) * width));
    highlight.PaintBackground (g, { static_cast<int> (x + kMargin), 9, static_cast<int> (groupWidth), 27 },
                               1.0f);
}

// Neighbouring channels of the same device are gathered into one run, painted when the device
// changes. With 25 pixels per channel and devices 0, 0, 1, device 0 gets 9 to 59 and device 1 gets
// 59 to 84.
void Rack_MainMeterBridge::paintDevices (juce::Graphics& g)
{
    const float width = getChannelWidth();
    float left = kMargin, right = kMargin;
    int device = -1;

    for (const int channel : getDisplayedChannels())
    {
        const int channelDevice = GetMixerPaths()->GetDeviceForInput (channel);
        if (channelDevice != device)
        {
            // Still false at the first channel, so the initial -1 is not painted as a device.
            if (right > left)
                PaintDevice (g, device, left, right);
            device = channelDevice;
            left = right;
        }
        right += width;
    }
    // No change of device follows the last run, so it is painted here. Without displayed channels,
    // left and right are equal and nothing is drawn.
    if (right > left)
        PaintDevice (g, device, left, right);
}

void Rack_MainMeterBridge::PaintDevice (juce::Graphics& g, int device, float left, float right)
{
    auto* mixer = GetMixer();
    const bool isOnline = mixer->IsDeviceOnline (device);
    const int x = static_cast<int> (left), width = static_cast<int> (right - left);

    if (mixer->GetNumDevices() > 1)
    {
        // The range check keeps the index inside the four swatches. A fifth device, index 4,
        // shares the offline swatch with those that are offline.
        const bool hasOwnColour = isOnline && juce::isPositiveAndBelow (device, (int) deviceSwatches.size());
        auto& swatch = hasOwnColour ? deviceSwatches[(size_t) device] : offlineSwatch;
        // Four pixels less on either side leave a gap between the lines of neighbouring devices.
        swatch.PaintBackground (
            g, { static_cast<int> (left + 4), 32, static_cast<int> (right - left - 8), 2 }, 1.0f);
    }

    if (GetPreferences()->GetMeterBridgeShows() == kMeterBridgeShowDeviceNames)
        if (const auto* font = Rack_LookAndFeelMgr::Get()->GetFontInfo ("Device-Label"))
        {
            g.setFont (font->GetFont (GetLocalizationMgr()->GetLanguage()));
            g.setColour (isOnline ? font->colorOn : font->colorOff);
            GetRackLookAndFeel()->drawText (g, mixer->GetDeviceName (device), x, 36, width, 16,
                                            juce::Justification::centred, 1);
        }

    // The line marks where a device begins; device 0 gets none.
    if (device != 0)
        separator.PaintBackground (g, { static_cast<int> (left - 1), 0, 2, getHeight() }, 1.0f);
}

//======================================================================================================================
void Rack_MainMeterBridge::mouseDown (const juce::MouseEvent& event)
{
    if (ZTKeys::isPopupClick (event))
        return showPopupMenu (event.x);

    // Stays off until mouseUp turns it on again, which happens after a double click as well.
    GetSelection()->EnableVidurevDisplayCount (false);
    if (event.getNumberOfClicks() > 1)
        return;

    const int channel = pixelToChannel (event.x);
    auto& editor = *GetVidurevEditor();
    // The editor's range shrinks to the pressed channel and the last shown insert. The number of
    // inserts is taken from input 0: if it has 8, the index is 7.
    editor.startChannel = editor.endChannel = channel;
    editor.startInsert = editor.endInsert = GetMixer()->GetNumInserts (kAreaInput, 0, kShownInserts) - 1;

    // The order matters: the group is moved first, and its new left channel is then noted as the
    // start of the drag. mouseSelect finds the mouse still at pressPlace, so it selects the
    // channel without moving the group again.
    bringIntoGroup (channel);
    pressChannel = GetSelection()->GetLeftDisplayChannel();
    pressPlace = pixelToPlace (event.x);
    mouseSelect (event.x);
}

void Rack_MainMeterBridge::mouseDrag (const juce::MouseEvent& event)
{
    // A drag just sets an offset, in channels: 50 pixels at 25 per channel are 2.0. The left
    // channel itself doesn't change until the button is released.
    if (! ZTKeys::isPopupClick (event) && event.getNumberOfClicks() == 1)
        GetSelection()->SetScrollOffset (static_cast<float> (event.getDistanceFromDragStartX())
                                         / getChannelWidth());
}

void Rack_MainMeterBridge::mouseUp (const juce::MouseEvent& event)
{
    // The offset is cleared before mouseSelect moves the group for real; otherwise the distance
    // would count twice.
    GetSelection()->SetScrollOffset (0.0f);
    if (ZTKeys::isPopupClick (event))
        return;
    if (event.getNumberOfClicks() == 1)
        mouseSelect (event.x);
    GetSelection()->EnableVidurevDisplayCount (true);
}

/** Looking at other channels leaves an armed modifier armed. */
void Rack_MainMeterBridge::scrollTo (int channel)
{
    const Rack_Selection::StPreserveVidurevOperation preserve (*GetSelection());
    GetSelection()->SetLeftDisplayChannel (channel);
}

/** The channel becomes the first or the last of the group on screen, unless it is there already. */
void Rack_MainMeterBridge::bringIntoGroup (int channel)
{
    // With groups of 8 and place 8 at the left, a click on place 5 makes 5 the first. A click on
    // place 20 makes 20 - 8 + 1 = 13 the first, so that 20 is the last. Comparing places rather
    // than channel numbers keeps this right when some channels are hidden.
    const auto displayed = getDisplayedChannels();
    const int place = findPlace (displayed, channel);
    const int first = findPlace (displayed, GetSelection()->GetLeftDisplayChannel());
    const int groupSize = juce::jmax (1, GetWindow()->GetChannelsPerGroup());

    if (place < first)
        scrollTo (channel);
    else if (place >= first + groupSize)
        scrollTo (displayed[(size_t) (place - groupSize + 1)]);
}

/** Moves the group as far as the mouse has gone since the press, and selects the channel under it. */
void Rack_MainMeterBridge::mouseSelect (int x)
{
    const auto displayed = getDisplayedChannels();
    const int last = findPlace (displayed, GetSelection()->GetMaxLeftDisplayChannel());
    // If the group began at place 2 and the mouse went from place 5 to place 8, the group now
    // begins at 2 + 8 - 5 = 5. The limits keep it from running past either end.
    const int place =
        juce::jlimit (0, last, findPlace (displayed, pressChannel) + pixelToPlace (x) - pressPlace);

    // Lives to the end of the method, so it covers the change of channel and the refresh as well
    // as the scrolling.
    const Rack_Selection::StPreserveVidurevOperation preserve (*GetSelection());
    GetSelection()->SetLeftDisplayChannel ((size_t) place < displayed.size() ? displayed[(size_t) place] : 0);
    repaint();
    SetChannel (pixelToChannel (x));
    GetWindow()->RefreshPage();
}

void Rack_MainMeterBridge::mouseWheelMove (const juce::MouseEvent& event,
                                           const juce::MouseWheelDetails& wheel)
{
    // The display server reports only vertical wheels; with shift they count as horizontal.
    const float delta = ZTKeys::hasShift (event.mods) && wheel.deltaX == 0.0f ? wheel.deltaY : wheel.deltaX;
    // Small movements add up, as the fraction stays in wheelPosition between events. Two deltas of
    // 0.03 add 0.6 each: starting from 0, the first moves nothing, and the second reaches 1.2 and
    // moves by 0 - 1 = -1, one channel to the left.
    const int before = static_cast<int> (wheelPosition);
    wheelPosition += delta * 20.0f;
    if (const int moved = before - static_cast<int> (wheelPosition); moved != 0)
        scrollTo (GetSelection()->GetLeftDisplayChannel() + moved);
}

//======================================================================================================================
void Rack_MainMeterBridge::previousGroup()
{
    // The channel before the group becomes its right end: if 8 to 15 are on screen, 7 does. At
    // channel 0 this would ask for -1, so the left button is disabled there and keyPressed stops
    // earlier.
    const Rack_Selection::StPreserveVidurevOperation preserve (*GetSelection());
    GetSelection()->SetRightDisplayChannel (GetSelection()->GetLeftDisplayChannel() - 1);
}

void Rack_MainMeterBridge::nextGroup()
{
    const int last = GetSelection()->GetMaxLeftDisplayChannel();
    // Starts just past the right end and skips inputs that aren't showing: after 15, with 16 and
    // 17 hidden, it goes to 18. The search stops at the last possible left channel, so it can't
    // run on without end.
    int channel = GetSelection()->GetRightDisplayChannel() + 1;
    while (channel < last && ! GetWindow()->IsShowing (kAreaInput, channel))
        ++channel;
    scrollTo (juce::jmin (channel, last));
}

// The arrow keys come through here too, so keys and clicks have the same effect. Whatever isn't
// the left button counts as the right one.
void Rack_MainMeterBridge::buttonClicked (juce::Button* button)
{
    if (button == &leftButton)
        previousGroup();
    else
        nextGroup();
    GetWindow()->RefreshPage();
    GetWindow()->SelectKeyboardFocus (kFocusMeterBridge);
}

void Rack_MainMeterBridge::updateButtons()
{
    const int left = GetSelection()->GetLeftDisplayChannel();
    leftButton.setEnabled (left > 0);
    rightButton.setEnabled (left < GetSelection()->GetMaxLeftDisplayChannel());
}

bool Rack_MainMeterBridge::keyPressed (const juce::KeyPress& key)
{
    // False means that the key wasn't used, which lets JUCE offer it to the parent components.
    if (! ZTKeys::isNone (key.getModifiers()))
        return false;

    if (key.isKeyCode (juce::KeyPress::leftKey))
    {
        // At the far left the key is passed on instead of being used up. The right key is used
        // even at the other end.
        if (GetSelection()->GetLeftDisplayChannel() == 0)
            return false;
        buttonClicked (&leftButton);
    }
    else if (key.isKeyCode (juce::KeyPress::rightKey))
        buttonClicked (&rightButton);
    else if (key.isKeyCode (juce::KeyPress::downKey))
        GetWindow()->SelectKeyboardFocus (kFocusChannelStrips);
    else if (key.isKeyCode (juce::KeyPress::returnKey))
    {
        if (! GetWindow()->IsDevoted())
            GetWindow()->SetPage (kPageVidurev);
    }
    else
        return false;
    return true;
}

//======================================================================================================================
void Rack_MainMeterBridge::showPopupMenu (int x)
{
    auto* mixer = GetMixer();
    const int device = GetMixerPaths()->GetDeviceForInput (pixelToChannel (x));
    const bool isOnline = mixer->IsDeviceOnline (device);
    const bool showsNames = GetPreferences()->GetMeterBridgeShows() != kMeterBridgeHideDeviceNames;

    juce::PopupMenu menu;
    menu.setLookAndFeel (GetRackContextLookAndFeel());
    if (showsNames)
        menu.addItem (kHideDeviceNames, "Hide Device Names");
    else
        menu.addItem (kShowDeviceNames, "Show Device Names");
    // With no device online, the item for offline devices is left out.
    if (mixer->IsADeviceOnline())
        menu.addItem (kShowOfflineDevices, GetPreferences()->GetShowOfflineDevices()
                                               ? "Hide Offline Devices"
                                               : "Show Offline Devices");
    menu.addSeparator();
    // Identifying and renaming need a device that is online, and renaming also needs the names to
    // be shown. Deleting is for an offline device, as long as it isn't the sole one.
    if (isOnline)
        menu.addItem (kIdentify, "Identify");
    if (isOnline && showsNames)
        menu.addItem (kRename, "Rename");
    if (! isOnline && mixer->GetNumDevices() > 1)
        menu.addItem (kDelete, "Delete " + mixer->GetDeviceName (device));

    // A strip 10 pixels wide around the mouse, as high as the bridge, so the menu opens beside the
    // click without covering the bridge's full width.
    const auto target = localAreaToGlobal (juce::Rectangle<int> (x - 5, 0, 10, getHeight()));
    // The units may change their order while the menu is open.
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetScreenArea (target),
                        [safe = SafePointer (this), hwID = mixer->GetDeviceHwID (device)] (int item)
                        {
                            // The menu is asynchronous, so the bridge may be deleted before an
                            // item is chosen; the safe pointer is null then.
                            if (safe != nullptr)
                                safe->handleMenuItem (item, hwID);
                        });
}

void Rack_MainMeterBridge::handleMenuItem (int item, long long deviceHwID)
{
    auto* preferences = GetPreferences();
    // Looked up now, since the index may have changed since the menu opened. It is negative if the
    // device is gone, and identifying or deleting then does nothing.
    const int device = GetMixer()->GetDeviceIndexFromHwID (deviceHwID);

    switch (item)
    {
        case kShowDeviceNames:
            return preferences->SetMeterBridgeShows (kMeterBridgeShowDeviceNames);
        case kHideDeviceNames:
            return preferences->SetMeterBridgeShows (kMeterBridgeHideDeviceNames);
        case kShowOfflineDevices:
            return preferences->SetShowOfflineDevices (! preferences->GetShowOfflineDevices());
        case kRename:
            return renameDevice (deviceHwID);
        case kIdentify:
            if (device >= 0)
                GetMixer()->IdentifyDevice (device);
            return;
        case kDelete:
            if (device >= 0)
                RemoveDevice (*GetWindow(), device);
            return;
        default:
            return;
    }
}

void Rack_MainMeterBridge::renameDevice (long long deviceHwID)
{
    const int device = GetMixer()->GetDeviceIndexFromHwID (deviceHwID);
    if (device < 0)
        return;

    // The bridge may be deleted while the dialog is open, so no member may be touched after it
    // until this has been checked.
    const SafePointer<Rack_MainMeterBridge> alive (this);
    auto name = GetMixer()->GetDeviceName (device);
    if (! Rack_GetStringDialog::get (GetWindow(), "RENAME DEVICE", "NAME", name) || alive == nullptr)
        return;

    // The index from before the dialog may be out of date, so it is looked up a second time. If
    // the device has gone, the new name is dropped.
    if (const int renamed = GetMixer()->GetDeviceIndexFromHwID (deviceHwID); renamed >= 0)
        GetMixer()->SetDeviceName (renamed, name);
    repaint();
}

//======================================================================================================================
void Rack_MainMeterBridge::createMeters()
{
    meters.CreateMeters (GetMixer()->HasRawInputMeters() ? kAreaInputGain : kAreaInput);
    meters.resized();
    // Whether there are meters to show may have changed, so the choice between them and the arrows
    // is made again.
    resized();
}

void Rack_MainMeterBridge::resetPaths()
{
    removePaths();
    createMeters();
}

/** Several changes at a time, such as those of a whole unit, are one rebuild. */
void Rack_MainMeterBridge::startTimerRepaint()
{
    // Starting a timer that is already running begins its 20 milliseconds anew, so the rebuild
    // waits until the changes pause.
    if (isVisible())
        startTimer (20);
}

void Rack_MainMeterBridge::timerCallback()
{
    // JUCE timers repeat, so without this the meters would be rebuilt every 20 milliseconds.
    stopTimer();
    resetPaths();
    repaint();
}

void Rack_MainMeterBridge::SelectionChanged()
{
    updateButtons();
    repaint();
}

void Rack_MainMeterBridge::VidurevOperationChanged()
{
    // Rebuilds at once rather than through the timer, and leaves the paths as they are.
    createMeters();
    repaint();
}

void Rack_MainMeterBridge::preferenceChanged (ERackPreference preference)
{
    // Offline devices change which channels have a place, which takes a rebuild; the names are
    // just painted.
    if (preference == kRackPrefShowOfflineDevices)
        startTimerRepaint();
    else if (preference == kRackPrefMeterBridgeShows)
        repaint();
}

void Rack_MainMeterBridge::RegisterMixerCallbackMethods()
{
    // The six selectors correspond to the six callback methods below.
    for (auto selector : { kStereoChannelChanged, kActiveChannelChanged, kDeviceOnlineChanged,
                           kDeviceNameChanged, kChannelShownChanged, kChannelHiddenChanged })
        RegisterMixerCallback (selector);
}

void Rack_MainMeterBridge::VerifyMixerCallbacks()
{
    // A static local is initialised once, so the test runs a single time however many bridges
    // exist.
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_MainMeterBridge::StereoChannelChanged (EChannelArea, int) { startTimerRepaint(); }
void Rack_MainMeterBridge::ActiveChannelChanged (EChannelArea, int) { startTimerRepaint(); }
void Rack_MainMeterBridge::DeviceOnlineChanged (int)
{
    // Shows the device's new state at once, without waiting for the rebuild.
    repaint();
    startTimerRepaint(); // the channels of units that aren't there may be hidden
}

void Rack_MainMeterBridge::DeviceNameChanged (int) { repaint(); }

void Rack_MainMeterBridge::ChannelShownChanged (EChannelArea area, int)
{
    // Channels of other areas have no place here, so showing or hiding them needs no rebuild.
    if (area == kAreaInput)
        startTimerRepaint();
}

void Rack_MainMeterBridge::ChannelHiddenChanged (EChannelArea area, int channel)
{
    ChannelShownChanged (area, channel);
}
