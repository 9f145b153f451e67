/*
 * Stores mixer-wide settings as observable values, with thin methods around them. A setter's last
 * argument separates changes that are sent to the mixer from those that only record what was found
 * there. Lists of choices arrive through the Parse methods and are kept in the value they belong
 * to. Route changes take a shared way that first gives up the default map. A small scope guard at
 * the end groups changes into one undo step and can be nested.
 */
#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_Types.h"
#include "client/MxClnt_ValueTable.h"
#include "client/ZTClnt_Value.h"
#include "client/ZTClnt_Values.h"

/** The copy of what the mixer has once: clock, session, undo, routes, holds, loads, monitor and talkback.

    The values are public: their choices, and which of them may be chosen, are read there. The setters change the
    copy, tell the listeners and send the value to the mixer.
*/
class MxClnt_SystemData
{
public:
    using String = juce::String;
    using Route = ZTClnt_Channel; ///< area (kAreaInput or kAreaOutput), route

    // Only the reference is taken; the values below initialise themselves from it.
    explicit MxClnt_SystemData (ZTClnt_ValueOwner& o) : owner (o) {}
    virtual ~MxClnt_SystemData();

    void SetSampleRate (int rate) { sampleRate.Set (rate, true); }
    // The choices for this name come in through ParseClockSources().
    void SetClockSource (const String& source) { clockSource.Set (source, true); }
    void SetCueBusCount (int count) { cueBusCount.Set (count, true); }
    int GetCueBusCount() const { return cueBusCount.Get(); }
    void SetClipHold (const String& hold) { clipHold.Set (hold, true); }
    void SetPeakHold (const String& hold) { peakHold.Set (hold, true); }
    void SetPostFaderMetering (bool on) { postFaderMetering.Set (on, true); }
    void SetTempo (float beatsPerMinute) { tempo.Set (beatsPerMinute, true); }
    void SetDelayComp (const String& limit) { maxDelayComp.Set (limit, true); }
    void SetMADIBaseIndex (int index) { firstMADIChannelBlockIndex.Set (index, true); }
    void SetMonitorMute (bool on) { monitorMute.Set (on, true); }
    void SetMonitorMirrorsToDigital (bool on) { monitorMirrorsToDigital.Set (on, true); }
    void SetControlsMode (const String& mode) { controlsMode.Set (mode, true); }
    void SetDeviceConnectionMode (const String& mode) { deviceConnectionMode.Set (mode, true); }
    void SetMIDIInputDevice (const String& name) { midiInputDevice.Set (name, true); }
    void SetRoutesPreset (const String& name) { ioMapPreset.Set (name, true); }

    // These three compare the mode's text without regard to case, so they are false while the mode
    // is still empty.
    bool IsUsingFWDeviceConnectionMode() const { return isConnectedBy ("FW"); }
    bool IsUsingTBDeviceConnectionMode() const { return isConnectedBy ("TB"); }
    bool IsUsingUSBDeviceConnectionMode() const { return isConnectedBy ("USB"); }

    //==================================================================================================================
    // found in the mixer's tree; only the copy changes
    void SetHasMonitorSection (bool on) { hasMonitorSection.Set (on, false); }
    // Until this is called the value is -1, which is no channel.
    void SetMonitorOutputChannel (int output) { monitorOutputChannel.Set (output, false); }
    void SetHasTalkback (bool on) { hasTalkback.Set (on, false); }
    void SetTalkbackChannel (int input) { talkbackChannel.Set (input, false); }

    //==================================================================================================================
    /** The session's name without its folder. */
    String GetSessionName() const;
    // The part before the last separator; empty if the path has none.
    String GetSessionFolder() const;
    void SetSession (const String& path) { session.Set (path, true); }
    void SetModifiedSession (const String& path) { modifiedSessions.Set (path, true); }
    String GetModifiedSessionTime (const String& path) const;
    /** Loads the snapshot; what wasn't saved is gone then. */
    void SetSnapshot (const String& path);

    /** The changes between on and off are undone as one. */
    void SetUndoRecording (bool on)
    {
        // Set before the value, so whoever hears of the change already finds
        // HasAskedForUndoRecording() up to date.
        hasAskedForRecording = on;
        undoRecording.Set (on, true);
    }
    // Reads the shared state, which may also be on because of another console.
    bool GetUndoRecording() const { return undoRecording.Get(); }
    /** Whether it is this console's own doing: another one's may have ended when we hear of it. */
    bool HasAskedForUndoRecording() const { return hasAskedForRecording; }
    // Does nothing unless undoAvailable is set, which ParseUndoRedoEnable() can do from the
    // mixer's list. Redo() follows redoAvailable in the same way.
    virtual void Undo();
    virtual void Redo();

    /** Channels from 64 on can't be checked. */
    void SetSoundCheck (int channel, bool on);
    // As a signed number -1 has all 64 bits set, which switches on channels 0 to 63 in one
    // message.
    void SetSoundCheckForAll (bool on) { soundCheck.Set (on ? -1 : 0, true); }
    // False for a channel outside 0 to 63.
    bool GetSoundCheck (int channel) const;

    //==================================================================================================================
    // the driver's routes; the first change leaves the default map
    int GetNumRoutes (EChannelArea area) const { return numRoutes.Get (area); }
    // Like the other route setters it goes through setRoute(), so a different count also leaves
    // the default map.
    void SetNumRoutes (EChannelArea area, int count) { setRoute (numRoutes, area, count); }
    String GetRouteName (EChannelArea area, int route) const { return routeName.Get ({ area, route }); }
    virtual void SetRouteName (EChannelArea area, int route, const String& name)
    {
        setRoute (routeName, { area, route }, name);
    }
    String GetRouteType (EChannelArea area, int route) const { return routeType.Get ({ area, route }); }
    void SetRouteType (EChannelArea area, int route, const String& type)
    {
        setRoute (routeType, { area, route }, type);
    }
    // A 64-bit number, unlike the route's index.
    long long GetRouteHwID (EChannelArea area, int route) const { return routeHwID.Get ({ area, route }); }
    void SetRouteHwID (EChannelArea area, int route, long long hwID)
    {
        setRoute (routeHwID, { area, route }, hwID);
    }
    int GetRouteIndex (EChannelArea area, int route) const { return routeIndex.Get ({ area, route }); }
    void SetRouteIndex (EChannelArea area, int route, int index)
    {
        setRoute (routeIndex, { area, route }, index);
    }
    // Has no setter beside it; the state is read from routeActive.
    bool GetRouteActive (EChannelArea area, int route) const { return routeActive.Get ({ area, route }); }

    //==================================================================================================================
    // the mixer's answers to questions for lists of choices
    void ParseSampleRates (const juce::var& list) { sampleRate.ParseValueStrings (list); }
    void ParseClockSources (const juce::var& list) { clockSource.ParseValueStrings (list); }
    void ParseClipHolds (const juce::var& list) { clipHold.ParseValueStrings (list); }
    void ParsePeakHolds (const juce::var& list) { peakHold.ParseValueStrings (list); }
    void ParseDelayComps (const juce::var& list) { maxDelayComp.ParseValueStrings (list); }
    void ParseControlsMode (const juce::var& list) { controlsMode.ParseValueStrings (list); }
    void ParseCueBusCount (const juce::var& list) { cueBusCount.ParseValueStrings (list); }
    void ParseRoutePresets (const juce::var& list) { ioMapPreset.ParseValueStrings (list); }
    void ParseMIDIInputDevices (const juce::var& list) { midiInputDevice.ParseValueStrings (list); }
    // Names the extra field "time" to be read with the entries; GetModifiedSessionTime() looks
    // data up by the session's path.
    void ParseModifiedSessions (const juce::var& list) { modifiedSessions.ParseValueStrings (list, "time"); }
    // Expects an array of objects with "type" and "enabled". Entries without "enabled" are
    // skipped, so the former state stays, and something that isn't an array changes nothing.
    void ParseUndoRedoEnable (const juce::var& list);

private:
    // This console's own wish, kept apart from undoRecording, which the mixer may change for
    // others. It isn't sent.
    bool hasAskedForRecording = false;

    bool isConnectedBy (const char* mode) const { return deviceConnectionMode.Get().equalsIgnoreCase (mode); }

    // K and T are taken from the family, which lets callers write the key as { area, route }. The
    // new value is compared with the copy: setting a route to what it already has leaves
    // ioMapUsingDefault alone.
    template <typename K, typename T>
    void setRoute (ZTClnt_Values<K, T>& family, const K& key, const T& value)
    {
        // the map has to leave its default before a route of it changes
        if (value != family.Get (key))
            ioMapUsingDefault.Set (false, true);

        // Comes second, and also runs when the value is the same as before.
        family.Set (key, value, true);
    }

    // Must be declared before the values, since their initialisers use it and members are
    // initialised in the order of declaration.
    ZTClnt_ValueOwner& owner;

public:
    // SetSnapshot() clears this in the copy, then asks the mixer for it again.
    ZTClnt_Value<bool> dirty{ owner, kValueDirty, false };
    ZTClnt_Value<int> sampleRate{ owner, kValueSampleRate, 44100 };
    // Takes the same trailing false as undoRedo, where setting the same value again still matters.
    ZTClnt_Value<bool> sampleRateListChanged{ owner, kValueSampleRateListChanged, false, false };
    ZTClnt_Value<bool> deviceListChanged{ owner, kValueDeviceListChanged, false, false };
    ZTClnt_Value<String> controlsMode{ owner, kValueControlsMode, {} };
    ZTClnt_Value<bool> useAlternateResetKey{ owner, kValueSilent, false };
    ZTClnt_Value<String> clockSource{ owner, kValueClockSource, "Internal" };
    ZTClnt_Value<bool> clockSourceListChanged{ owner, kValueClockSourceListChanged, false, false };
    ZTClnt_Value<bool> clockLocked{ owner, kValueClockLocked, true };
    ZTClnt_Value<bool> driverRunning{ owner, kValueDriverRunning, true };
    ZTClnt_Value<bool> audioStreaming{ owner, kValueAudioStreaming, false };
    // Compared by the three IsUsing methods.
    ZTClnt_Value<String> deviceConnectionMode{ owner, kValueDeviceConnectionMode, {} };
    ZTClnt_Value<bool> ptMode{ owner, kValuePTMode, false };
    ZTClnt_Value<int> cueBusCount{ owner, kValueCueBusCount, 4 };
    ZTClnt_Value<String> clipHold{ owner, kValueClipHold, "None" };
    ZTClnt_Value<String> peakHold{ owner, kValuePeakHold, "None" };
    ZTClnt_Value<bool> postFaderMetering{ owner, kValuePostFaderMetering, false };
    ZTClnt_Value<float> tempo{ owner, kValueTempo, 120.0f };
    ZTClnt_Value<String> maxDelayComp{ owner, kValueMaxDelayComp, {} };
    ZTClnt_Value<int> firstMADIChannelBlockIndex{ owner, kValueFirstMADIChannelBlockIndex, 0 };
    ZTClnt_Value<bool> monitorMute{ owner, kValueMonitorMute, false };
    ZTClnt_Value<bool> monitorMirrorsToDigital{ owner, kValueMonitorMirrorsToDigital, false };
    ZTClnt_Value<bool> digitalMirrorAvailable{ owner, kValueDigitalMirrorAvailable, false };
    ZTClnt_Value<bool> hasMonitorSection{ owner, kValueHasMonitorSection, false };
    // -1 while no output is known.
    ZTClnt_Value<int> monitorOutputChannel{ owner, kValueMonitorOutputChannel, -1 };
    // Signed as stored; the methods that pick single bits convert it to unsigned first.
    ZTClnt_Value<long long> soundCheck{ owner, kValueSoundCheck, 0 }; ///< bit n is channel n
    ZTClnt_Value<bool> soundCheckEnable{ owner, kValueSoundCheckEnable, false };
    ZTClnt_Value<bool> hasTalkback{ owner, kValueHasTalkback, false };
    ZTClnt_Value<int> talkbackChannel{ owner, kValueTalkbackChannel, -1 };
    // Shares kValueUndoRedo with the next two, so a listener for that id should look at all three.
    ZTClnt_Value<bool> undoAvailable{ owner, kValueUndoRedo, false };
    ZTClnt_Value<bool> redoAvailable{ owner, kValueUndoRedo, false };
    ZTClnt_Value<int> undoRedo{ owner, kValueUndoRedo, 0, false }; ///< the same number may lead elsewhere
    ZTClnt_Value<bool> undoRecording{ owner, kValueUndoRecording, false };
    // Starts as true; the first differing route value turns it off and tells the mixer.
    ZTClnt_Value<bool> ioMapUsingDefault{ owner, kValueIOMapUsingDefault, true };
    ZTClnt_Value<String> ioMapPreset{ owner, kValueIOMapPreset, {} };
    ZTClnt_Value<bool> ioMapPresetDirty{ owner, kValueIOMapPresetDirty, false };
    ZTClnt_Value<String> snapshot{ owner, kValueSnapshot, {} };
    // Held apart from the current snapshot: SetSnapshot() doesn't touch it.
    ZTClnt_Value<String> primedSnapshot{ owner, kValuePrimedSnapshot, {} };
    ZTClnt_Value<String> session{ owner, kValueSession, {} };
    // Its choices are kept by session path, and their times are read through
    // GetModifiedSessionTime().
    ZTClnt_Value<String> modifiedSessions{ owner, kValueModifiedSessions, {}, false }; ///< first of a list
    ZTClnt_Value<String> midiInputDevice{ owner, kValueMidiInputDevice, {} };
    ZTClnt_Value<long long> meterPulse{ owner, kValueMeterPulse, 0 };
    ZTClnt_Value<bool> talkbackOn{ owner, kValueTalkbackOn, false };
    ZTClnt_Value<bool> talkbackInPhysicalCR{ owner, kValueTalkbackInPhysicalCR, false };
    ZTClnt_Value<bool> enable24dBMode{ owner, kValueEnable24dBMode, true };
    ZTClnt_Value<int> talkbackMaster{ owner, kValueTalkbackMaster, 1, false };
    ZTClnt_Value<String> overridingApp{ owner, kValueOverridingApp, {} };
    ZTClnt_Value<bool> hiddenChannelsInSession{ owner, kValueHiddenChannelsInSession, true };

    // Keyed by area alone, while the route families below need area and route together.
    ZTClnt_Values<EChannelArea, int> numRoutes{ owner, kValueNumRoutes, 0 };
    ZTClnt_Values<Route, String> routeName{ owner, kValueRouteName, {} };
    ZTClnt_Values<Route, String> routeType{ owner, kValueRouteType, {} };
    ZTClnt_Values<Route, long long> routeHwID{ owner, kValueRouteHwID, 0 };
    ZTClnt_Values<Route, int> routeIndex{ owner, kValueRouteIndex, 0 };
    ZTClnt_Values<Route, bool> routeActive{ owner, kValueRouteActive, true };
    // Keyed by load area, not by channel area.
    ZTClnt_Values<ELoadArea, float> totalLoad{ owner, kValueTotalLoad, 0.0f }; ///< percent
};

/** The changes made while one lives are undone as one. */
class MxClnt_StRecordUndo
{
public:
    // Remembers whether this console had already asked for recording, then asks for it. Its own
    // wish is what counts: going by GetUndoRecording() could prolong a recording that another
    // console began.
    explicit MxClnt_StRecordUndo (MxClnt_SystemData& d) : data (d), before (d.HasAskedForUndoRecording())
    {
        data.SetUndoRecording (true);
    }
    // Restores the former wish instead of just switching off. If one guard lives inside another,
    // the inner one finds true and sets true again, so recording goes on until the outer one ends
    // and sets false.
    ~MxClnt_StRecordUndo() { data.SetUndoRecording (before); }

private:
    // Must outlive the guard, whose destructor still uses it.
    MxClnt_SystemData& data;
    const bool before;

    // A copy would run the destructor a second time and could end the recording early.
    JUCE_DECLARE_NON_COPYABLE (MxClnt_StRecordUndo)
};
