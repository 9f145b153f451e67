#include "window/Rack_Selection.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
/** Operations that change which plug-ins there are. */
bool isEdit (EVidurevOperation operation)
{
    return operation >= kVidurevOperationRemove && operation <= kVidurevOperationPaste;
}

/** Larger numbers than any mixer has can only come from a damaged file. */
constexpr int highestIndex = 32767;

template <typename Value>
void loadNumber (const juce::var& entry, const char* key, Value& field, int lowest, int highest)
{
    if (! entry.hasProperty (key))
        return;

    const int value = entry[key];
    if (value >= lowest && value <= highest)
        field = static_cast<Value> (value);
}

void loadSwitch (const juce::var& entry, const char* key, bool& field)
{
    if (entry.hasProperty (key))
        field = entry[key];
}

void saveKey (juce::DynamicObject& entry, const char* name, const MxClnt_ChannelKey& key)
{
    if (! key.IsValid())
        return;

    const juce::DynamicObject::Ptr object (new juce::DynamicObject());
    key.save (*object);
    entry.setProperty (name, object.get());
}
} // namespace

Rack_Selection::Rack_Selection (Rack_Window& window)
    : Rack_Refs (window), Rack_PreferencesListener (window), Rack_MixerListener (window)
{
    CaptureHistory();
}

void Rack_Selection::tell (Notification notification)
{
    notify<Rack_SelectionListener> ([notification] (auto& listener) { (listener.*notification)(); });
}

template <typename Value>
void Rack_Selection::change (Value& field, Value newValue, Notification notification)
{
    if (std::exchange (field, newValue) != newValue)
        tell (notification);
}

void Rack_Selection::SelectionChanged()
{
    ValidateLeftDisplayChannel();
    noteKeys();
    tell (&Rack_SelectionListener::SelectionChanged);
}

/** While the mixer is read anew there are no keys: then numbers are those of before. */
void Rack_Selection::noteKeys()
{
    const auto note = [this] (MxClnt_ChannelKey& key, EChannelArea area, int number)
    {
        if (const auto now = GetMixer()->GetChannelKey (area, number); now.IsValid())
            key = now;
    };
    note (channelKey, channelArea, channel);
    note (leftDisplayKey, kAreaInput, leftDisplayChannel);
}

void Rack_Selection::follow (const MxClnt_ChannelKey& key, int& channelNumber)
{
    if (const auto now = GetMixer()->FindChannel (key); now >= 0)
        channelNumber = now;
}

void Rack_Selection::FollowChannels()
{
    if (channelKey.kind == GetOwnerArea (channelArea))
        follow (channelKey, channel);
    follow (leftDisplayKey, leftDisplayChannel);
    for (auto& entry : history)
        follow (entry.key, entry.channel);
}

bool Rack_Selection::HasLostChannel()
{
    return (page == kPagePlugIn || page == kPageChannel) && channelKey.IsValid()
           && GetMixer()->FindChannel (channelKey) < 0;
}

//======================================================================================================================
void Rack_Selection::SetPage (EPage newPage)
{
    const auto oldPage = std::exchange (page, newPage);

    if (newPage != kPageVidurev)
        vidurevOperation = kVidurevOperationNone;

    CaptureHistory();

    if (newPage != oldPage)
        SelectionChanged();
}

void Rack_Selection::SetVidurevDisplay (EVidurevDisplay display)
{
    const auto oldDisplay = std::exchange (vidurevDisplay, display);
    CaptureHistory();

    if (display != oldDisplay)
        tell (&Rack_SelectionListener::VidurevSelectionChanged);
}

void Rack_Selection::SetChannelDisplay (EChannelDisplay display)
{
    const auto oldDisplay = std::exchange (channelDisplay, display);
    CaptureHistory();

    if (display != oldDisplay)
        tell (&Rack_SelectionListener::ChannelDisplayChanged);
}

void Rack_Selection::SetSettingsDisplay (ESettingsDisplay display)
{
    if (std::exchange (settingsDisplay, display) != display)
        SelectionChanged();
}

void Rack_Selection::SetGainsDisplay (EGainsDisplay display)
{
    change (gainsDisplay, display, &Rack_SelectionListener::GainsDisplayChanged);
}

void Rack_Selection::SetInfoDisplay (EInfoDisplay display)
{
    change (infoDisplay, display, &Rack_SelectionListener::InfoSelectionChanged);
}

bool Rack_Selection::ChannelStripDisplayed() const
{
    return PlugInDisplayed()
           && (channelDisplay == kChannelDisplayStrip || channelDisplay == kChannelDisplayStripPresets);
}

//======================================================================================================================
int Rack_Selection::leftOfPair (int input)
{
    return input - (GetMixer()->IsRightChannel (kAreaInput, input) ? 1 : 0);
}

int Rack_Selection::afterStrip (int input)
{
    return input + (GetMixer()->IsStereo (kAreaInput, input) ? 2 : 1);
}

bool Rack_Selection::isCounted (int input)
{
    return GetWindow()->IsShowing (kAreaInput, input) && ! GetMixer()->GetTalkbackEnabled (input);
}

int Rack_Selection::getLastIndex (EChannelArea area)
{
    switch (GetOwnerArea (area))
    {
        case kAreaInput:
            return GetMixer()->GetNumInputs() - 1;
        case kAreaOutput:
            return GetMixer()->GetNumOutputs() - 1;
        case kAreaAux:
            return GetMixer()->GetNumAuxes() - 1;
        default:
            return highestIndex;
    }
}

void Rack_Selection::SetChannelArea (EChannelArea area)
{
    if (std::exchange (channelArea, area) != area)
        SelectionChanged();
}

void Rack_Selection::SetChannel (int newChannel)
{
    newChannel = juce::jmax (0, newChannel);
    if (GetOwnerArea (channelArea) == kAreaInput)
        newChannel = leftOfPair (newChannel);

    newChannel = juce::jmax (0, juce::jmin (newChannel, getLastIndex (channelArea)));
    if (std::exchange (channel, newChannel) != newChannel)
        SelectionChanged();
}

void Rack_Selection::SetInsert (int newInsert)
{
    const auto last = GetMixer()->GetNumInserts (channelArea, channel, kShownInserts) - 1;
    newInsert = juce::jmax (0, juce::jmin (newInsert, last));
    if (std::exchange (insert, newInsert) != newInsert)
        SelectionChanged();
}

void Rack_Selection::SelectNextChannel()
{
    auto next = afterStrip (channel);
    while (next < GetMixer()->GetNumInputs() && ! isCounted (next))
        next = afterStrip (next);

    if (next >= GetMixer()->GetNumInputs())
        return;

    SetChannel (next);
    if (! IsInDisplayChannelRange (channel))
        SetLeftDisplayChannel (channel);
}

void Rack_Selection::SelectPreviousChannel()
{
    auto previous = leftOfPair (channel - 1);
    while (previous >= 0 && ! isCounted (previous))
        previous = leftOfPair (previous - 1);

    if (previous < 0)
        return;

    SetChannel (previous);
    if (! IsInDisplayChannelRange (channel))
        SetRightDisplayChannel (channel);
}

//======================================================================================================================
int Rack_Selection::GetMaxLeftDisplayChannel()
{
    auto stripsLeft = GetWindow()->GetChannelsPerGroup();
    for (int c = GetMixer()->GetNumInputs() - 1; c > 0; --c)
        if (isCounted (c) && --stripsLeft < 1)
            return c;

    return 0;
}

int Rack_Selection::GetRightDisplayChannel()
{
    const auto numInputs = GetMixer()->GetNumInputs();
    auto stripsLeft = GetWindow()->GetChannelsPerGroup() - 1;
    auto c = leftDisplayChannel;
    for (; stripsLeft > 0 && c < numInputs; c = afterStrip (c))
        if (isCounted (c))
            --stripsLeft;

    return juce::jmin (c, numInputs - 1);
}

bool Rack_Selection::IsInDisplayChannelRange (int c)
{
    return c >= leftDisplayChannel && c <= GetRightDisplayChannel();
}

void Rack_Selection::SetLeftDisplayChannel (int newLeft)
{
    newLeft = juce::jlimit (0, GetMaxLeftDisplayChannel(), newLeft);
    while (newLeft > 0 && ! GetMixer()->IsActive (kAreaInput, newLeft))
        --newLeft;

    const auto stepsInView = GetWindow()->GetChannelsPerGroup() - 1;
    int place = 0;
    for (auto c = leftDisplayChannel; c < channel && place < stepsInView; c = afterStrip (c))
        ++place;

    leftDisplayChannel = newLeft;

    if (! IsInDisplayChannelRange (channel))
    {
        auto c = newLeft;
        for (; place > 0 && c != channel && c < GetMixer()->GetNumInputs(); --place)
            c = afterStrip (c);

        SetChannel (c);
    }

    SelectionChanged();
}

void Rack_Selection::SetRightDisplayChannel (int newRight)
{
    auto stripsLeft = GetWindow()->GetChannelsPerGroup();
    auto c = newRight;
    for (; c >= 0; --c)
        if (isCounted (c) && --stripsLeft < 1)
            break;

    SetLeftDisplayChannel (juce::jmax (0, c));
}

void Rack_Selection::ValidateLeftDisplayChannel()
{
    // Until then the mixer seems to have fewer channels than it has.
    if (GetWindowMgr()->IsClientLoaded())
        leftDisplayChannel = juce::jmin (leftDisplayChannel, GetMaxLeftDisplayChannel());
}

int Rack_Selection::GetFirstBackgroundIndex()
{
    int strips = 0;
    for (int c = 0; c < leftDisplayChannel; c = afterStrip (c))
        ++strips;

    return strips;
}

void Rack_Selection::SetScrollOffset (float offset)
{
    change (scrollOffset, offset, &Rack_SelectionListener::ScrollOffsetChanged);
}

//======================================================================================================================
EVidurevOperation Rack_Selection::GetVidurevOperation()
{
    if (isEdit (vidurevOperation) && GetPreferences()->GetSafeMode())
        vidurevOperation = kVidurevOperationNone;

    return vidurevOperation;
}

void Rack_Selection::SetVidurevOperation (EVidurevOperation operation)
{
    if (StPreserveVidurevOperation::sValue)
        return;

    vidurevOperation =
        isEdit (operation) && GetPreferences()->GetSafeMode() ? kVidurevOperationNone : operation;
    if (vidurevOperation != kVidurevOperationPaste)
        copyState.isSourceSet = copyState.isPasteReady = false;

    tell (&Rack_SelectionListener::VidurevOperationChanged);
}

bool Rack_Selection::IsInCopyPasteMode()
{
    const auto operation = GetVidurevOperation();
    return page == kPageVidurev
           && (operation == kVidurevOperationCopy || operation == kVidurevOperationPaste);
}

bool Rack_Selection::IsInMoveMode()
{
    return page == kPageVidurev && GetVidurevOperation() == kVidurevOperationMove;
}

bool Rack_Selection::IsInIsolateMode()
{
    return page == kPageVidurev && GetVidurevOperation() == kVidurevOperationIsolate;
}

void Rack_Selection::EnterShowHideInputs()
{
    EnableVidurevDisplayCount (false);
    SetVidurevOperation (kVidurevOperationShowHideInputs);
    tell (&Rack_SelectionListener::EnteredShowHideInputs);
}

void Rack_Selection::ExitShowHideInputs() { SetVidurevOperation (kVidurevOperationNone); }

void Rack_Selection::ToggleShowHideInputs()
{
    if (GetVidurevOperation() == kVidurevOperationShowHideInputs)
        ExitShowHideInputs();
    else
        EnterShowHideInputs();
}

void Rack_Selection::IncVidurevDisplayCount()
{
    if (vidurevDisplayCountEnabled)
        ++vidurevDisplayCount;
}

void Rack_Selection::EnableVidurevDisplayCount (bool enable)
{
    vidurevDisplayCountEnabled = enable;
    vidurevDisplayCount = 0;
}

Rack_Selection::StPreserveVidurevOperation::StPreserveVidurevOperation (Rack_Selection& s)
    : selection (s), oldValue (std::exchange (sValue, true)), countWasEnabled (s.vidurevDisplayCountEnabled)
{
    selection.EnableVidurevDisplayCount (false);
}

Rack_Selection::StPreserveVidurevOperation::~StPreserveVidurevOperation()
{
    sValue = oldValue;
    selection.EnableVidurevDisplayCount (countWasEnabled);
}

//======================================================================================================================
void Rack_Selection::SetShowAuxSection (bool show)
{
    change (showAuxSection, show, &Rack_SelectionListener::ShowAuxSectionChanged);
}

void Rack_Selection::SetShowControlRoom (bool show)
{
    change (showControlRoom, show, &Rack_SelectionListener::ShowControlRoomChanged);
}

bool Rack_Selection::ShowSend (int send) const
{
    const auto found = sendsShowing.find (send);
    return found != sendsShowing.end() && found->second;
}

int Rack_Selection::GetNumSendsShown() const
{
    return (int) std::count_if (sendsShowing.begin(), sendsShowing.end(),
                                [] (auto& entry) { return entry.second; });
}

void Rack_Selection::SetShowSend (int send, bool show)
{
    // Something must be left to see.
    if (ShowSend (send) == show || (! show && GetNumSendsShown() == 1 && ! showMainWithSends))
        return;

    sendsShowing.clear();
    sendsShowing[send] = show;
    tell (&Rack_SelectionListener::ShowSendChanged);
}

void Rack_Selection::SetShowMainWithSends (bool show)
{
    if (show || GetNumSendsShown() > 0)
        change (showMainWithSends, show, &Rack_SelectionListener::ShowMainWithSendsChanged);
}

void Rack_Selection::SetShowMainWithAllSends (bool show)
{
    change (showMainWithAllSends, show, &Rack_SelectionListener::ShowMainWithSendsChanged);
}

void Rack_Selection::SetDisplayedDelayGroup (int group)
{
    change (displayedDelayGroup, group, &Rack_SelectionListener::DisplayedDelayGroupChanged);
}

void Rack_Selection::SetNumDisplayedDelayGroups (int count)
{
    change (numDisplayedDelayGroups, count, &Rack_SelectionListener::DisplayedDelayGroupChanged);
}

//======================================================================================================================
bool Rack_Selection::CParams::operator== (const CParams& other) const
{
    const auto all = [] (const CParams& p)
    { return std::tie (p.page, p.vidurevDisplay, p.channelDisplay, p.channelArea, p.channel, p.insert); };
    return all (*this) == all (other);
}

void Rack_Selection::CaptureHistory()
{
    const CParams now{ page,
                       vidurevDisplay,
                       channelDisplay,
                       channelArea,
                       channel,
                       insert,
                       GetMixer()->GetChannelKey (channelArea, channel) };
    if (! captureHistory || ! ShouldCaptureHistory (now))
        return;

    if (! history.empty())
        history.erase (history.begin() + historyIndex + 1, history.end());

    history.push_back (now);
    historyIndex = (int) history.size() - 1;
}

bool Rack_Selection::ShouldCaptureHistory (const CParams& now)
{
    if (history.empty())
        return true;

    auto& current = history[(size_t) historyIndex];
    if (current.page == kPagePlugIn && now.page == kPagePlugIn && current.channel == now.channel)
        current = now;

    return ! (current == now);
}

void Rack_Selection::Back()
{
    if (historyIndex > 0)
        DoHistoryIndex (historyIndex - 1);
}

void Rack_Selection::Forward()
{
    if (historyIndex + 1 < (int) history.size())
        DoHistoryIndex (historyIndex + 1);
}

void Rack_Selection::DoHistoryIndex (int index)
{
    if (GetWindow()->IsDevoted())
        return;

    const auto oldPage = page;
    const auto oldDisplay = vidurevDisplay;
    const auto entry = history[(size_t) index];
    historyIndex = index;

    page = entry.page;
    vidurevDisplay = entry.vidurevDisplay;
    channelDisplay = entry.channelDisplay;
    channelArea = entry.channelArea;
    // The mixer may have fewer of them by now.
    channel = juce::jlimit (0, juce::jmax (0, getLastIndex (channelArea)), entry.channel);
    insert = entry.insert;

    {
        const juce::ScopedValueSetter<bool> replaying (captureHistory, false);
        if (page != oldPage)
        {
            GetWindow()->SetPage (page);
        }
        else if (vidurevDisplay != oldDisplay)
        {
            GetWindow()->RefreshPage();
            tell (&Rack_SelectionListener::VidurevOperationChanged);
        }
    }

    SelectionChanged();
}

//======================================================================================================================
void Rack_Selection::SaveProperties (juce::var& entry) const
{
    auto* object = entry.getDynamicObject();
    if (object == nullptr)
        return;

    object->setProperty ("selectedChannelArea", (int) channelArea);
    object->setProperty ("selectedChannel", channel);
    saveKey (*object, "selectedChannelKey", channelKey);
    object->setProperty ("selectedInsert", insert);
    object->setProperty ("leftDisplayChannel", leftDisplayChannel);
    saveKey (*object, "leftDisplayChannelKey", leftDisplayKey);
    object->setProperty ("pageSelection", (int) page);
    object->setProperty ("vidurevDisplay", (int) vidurevDisplay);
    object->setProperty ("channelDisplay", (int) channelDisplay);
    object->setProperty ("settingsDisplay", (int) settingsDisplay);
    object->setProperty ("showAuxSection", showAuxSection);
    object->setProperty ("showControlRoom", showControlRoom);
    object->setProperty ("showMainWithSends", showMainWithSends);
    object->setProperty ("showMainWithAllSends", showMainWithAllSends);

    if (GetNumSendsShown() == 0)
        return;

    juce::Array<juce::var> shown;
    for (const auto& [send, isShown] : sendsShowing)
        if (isShown)
            shown.add (send);

    object->setProperty ("sendsShowing", shown);
}

void Rack_Selection::LoadProperties (const juce::var& entry)
{
    loadNumber (entry, "selectedChannelArea", channelArea, kNoArea, kAreaEnd - 1);
    loadNumber (entry, "selectedChannel", channel, 0, highestIndex);
    channelKey = MxClnt_ChannelKey::load (entry["selectedChannelKey"]);
    loadNumber (entry, "selectedInsert", insert, 0, highestIndex);
    loadNumber (entry, "leftDisplayChannel", leftDisplayChannel, 0, highestIndex);
    leftDisplayKey = MxClnt_ChannelKey::load (entry["leftDisplayChannelKey"]);
    loadNumber (entry, "pageSelection", page, kPageVidurev, kPageLast);
    loadNumber (entry, "vidurevDisplay", vidurevDisplay, kVidurevDisplayOverview, kVidurevDisplayDelayGroups);
    loadNumber (entry, "channelDisplay", channelDisplay, kChannelDisplayInsert, kChannelDisplayChannel);
    loadNumber (entry, "settingsDisplay", settingsDisplay, kSettingsHardware, kSettingsTest);
    loadSwitch (entry, "showAuxSection", showAuxSection);
    loadSwitch (entry, "showControlRoom", showControlRoom);
    loadSwitch (entry, "showMainWithSends", showMainWithSends);
    loadSwitch (entry, "showMainWithAllSends", showMainWithAllSends);

    sendsShowing.clear();
    if (! entry.hasProperty ("sendsShowing"))
        sendsShowing[0] = true;
    else if (const auto* shown = entry["sendsShowing"].getArray())
        for (const auto& send : *shown)
            if (IsInputSendArea (GetInputSendArea (send)))
                sendsShowing[(int) send] = true;
}

void Rack_Selection::ClientLoaded()
{
    SetChannel (channel);
    SetInsert (insert);
    SelectionChanged();
    showUnitsThatHaveCome();
}

/** Strips that are there stay under the hand, and so do those of a unit that goes: its cable may only be loose. */
void Rack_Selection::showUnitsThatHaveCome()
{
    auto& mixer = *GetMixer();
    std::set<long long> now;
    for (int device = 0; device < mixer.GetNumDevices(); ++device)
        if (mixer.IsDeviceOnline (device))
            now.insert (mixer.GetDeviceOnlineHwID (device));
    const auto before = std::exchange (unitsThere, now);

    const auto deviceOf = [this] (int input) { return GetMixerPaths()->GetDeviceForInput (input); };
    if (mixer.IsDeviceOnline (deviceOf (leftDisplayChannel)))
        return;
    for (int input = 0; input < mixer.GetNumInputs(); ++input)
        if (const int device = deviceOf (input); mixer.IsDeviceOnline (device) && isCounted (input)
                                                 && before.count (mixer.GetDeviceOnlineHwID (device)) == 0)
            return SetLeftDisplayChannel (input);
}

//======================================================================================================================
void Rack_Selection::preferenceChanged (ERackPreference preference)
{
    if (preference != kRackPrefLayout)
        return;

    const auto firstTooFar = GetMixer()->GetNumInputs() - GetWindow()->GetChannelsPerGroup();
    if (leftDisplayChannel >= firstTooFar)
        SetLeftDisplayChannel (firstTooFar);

    SelectionChanged();
}

void Rack_Selection::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kSessionChanged);
    RegisterMixerCallback (kStereoChannelChanged);
    RegisterMixerCallback (kActiveChannelChanged);
}

void Rack_Selection::StereoChannelChanged (EChannelArea, int changed)
{
    if (changed < leftDisplayChannel)
        return;

    if (const auto highest = GetMaxLeftDisplayChannel(); highest < leftDisplayChannel)
        SetLeftDisplayChannel (highest);
}

void Rack_Selection::ActiveChannelChanged (EChannelArea area, int)
{
    if (area != kAreaOutput && area != kAreaAux)
        return;

    for (int send = 0; send < GetMixer()->GetNumSends (kAreaInput, 0); ++send)
    {
        if (ShowSend (send) && ! GetMixer()->IsSendActive (kAreaInput, 0, send))
        {
            SetShowSend (send, false);
            SetShowSend (0, true);
        }
    }
}

void Rack_Selection::SessionChanged()
{
    // The first values of a connection are no new session.
    if (! GetWindowMgr()->IsClientLoaded())
        return;

    GetVidurevEditor()->startChannel = GetVidurevEditor()->endChannel = 0;

    const StPreserveVidurevOperation preserved (*this);
    if (leftDisplayChannel > 0)
        SetLeftDisplayChannel (0);
}
