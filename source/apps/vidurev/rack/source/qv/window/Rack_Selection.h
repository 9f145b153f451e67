#pragma once

#include "client/MxClnt_ChannelKey.h"
#include "client/ZTBroadcaster.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_PreferencesListener.h"
#include "window/Rack_Refs.h"
#include "window/Rack_SelectionListener.h"

#include <map>
#include <set>

/** What one window shows: its page, the selected channel and insert, the strips in view, and how the user came there.
    Every change is told to the window's Rack_SelectionListeners.

    Pairs of channels are one strip, and one selection: that of the left channel.

    Channels are remembered by their keys, too. When the mixer has been read anew, their numbers follow.
*/
class Rack_Selection : public Rack_Refs,
                       public ZTBroadcaster,
                       public Rack_PreferencesListener,
                       public Rack_MixerListener
{
public:
    explicit Rack_Selection (Rack_Window&);

    //==================================================================================================================
    EPage GetPage() const { return page; }
    /** Only stores it: Rack_Window::SetPage() also shows it. */
    void SetPage (EPage);

    EVidurevDisplay GetVidurevDisplay() const { return vidurevDisplay; }
    void SetVidurevDisplay (EVidurevDisplay);
    EChannelDisplay GetChannelDisplay() const { return channelDisplay; }
    void SetChannelDisplay (EChannelDisplay);
    ESettingsDisplay GetSettingsDisplay() const { return settingsDisplay; }
    void SetSettingsDisplay (ESettingsDisplay);
    void SetGainsDisplay (EGainsDisplay);
    void SetInfoDisplay (EInfoDisplay);

    bool IsPlugInPage (EPage p) const { return p == kPagePlugIn; }
    bool PlugInDisplayed() const { return page == kPagePlugIn; }
    bool ChannelStripDisplayed() const;

    //==================================================================================================================
    EChannelArea GetChannelArea() const { return channelArea; }
    void SetChannelArea (EChannelArea);
    int GetChannel() const { return channel; }
    void SetChannel (int);
    int GetInsert() const { return insert; }
    void SetInsert (int);
    void SelectNextChannel();
    void SelectPreviousChannel();

    /** The inputs at the edges of the strips in view. */
    int GetLeftDisplayChannel() const { return leftDisplayChannel; }
    int GetRightDisplayChannel();
    /** The last one that still fills the view. */
    int GetMaxLeftDisplayChannel();
    /** Both keep the selected strip at its place in the view. */
    void SetLeftDisplayChannel (int);
    void SetRightDisplayChannel (int);
    void ValidateLeftDisplayChannel();
    bool IsInDisplayChannelRange (int channel);
    /** How many strips lie left of the view. */
    int GetFirstBackgroundIndex();

    /** In channel widths, while the view is dragged. */
    float GetScrollOffset() const { return scrollOffset; }
    void SetScrollOffset (float);

    //==================================================================================================================
    EVidurevOperation GetVidurevOperation();
    void SetVidurevOperation (EVidurevOperation);
    bool IsInCopyPasteMode();
    bool IsInMoveMode();
    bool IsInIsolateMode();
    void EnterShowHideInputs();
    void ExitShowHideInputs();
    void ToggleShowHideInputs();

    /** Counts how long an operation has been shown, in flashes. */
    int GetVidurevDisplayCount() const { return vidurevDisplayCount; }
    void IncVidurevDisplayCount();
    void ClearVidurevDisplayCount() { vidurevDisplayCount = 0; }
    void EnableVidurevDisplayCount (bool);

    /** While one exists, the operation stays as it is and its time doesn't run, in all windows. */
    class StPreserveVidurevOperation
    {
    public:
        explicit StPreserveVidurevOperation (Rack_Selection&);
        ~StPreserveVidurevOperation();

        static inline bool sValue = false;

    private:
        Rack_Selection& selection;
        const bool oldValue, countWasEnabled;

        JUCE_DECLARE_NON_COPYABLE (StPreserveVidurevOperation)
    };

    /** What the channel selectors keep while something is copied. */
    struct CopyState
    {
        int sourceChannel = 0, value = 0;
        bool isSourceSet = false, isPasteReady = false;
    };
    CopyState copyState;

    //==================================================================================================================
    bool ShowAuxSection() const { return showAuxSection; }
    void SetShowAuxSection (bool);
    bool ShowControlRoom() const { return showControlRoom; }
    void SetShowControlRoom (bool);

    /** At most one send is shown. */
    bool ShowSend (int send) const;
    void SetShowSend (int send, bool show);
    int GetNumSendsShown() const;
    bool ShowMainWithSends() const { return showMainWithSends; }
    void SetShowMainWithSends (bool);
    bool ShowMainWithAllSends() const { return showMainWithAllSends; }
    void SetShowMainWithAllSends (bool);

    int GetDisplayedDelayGroup() const { return displayedDelayGroup; }
    void SetDisplayedDelayGroup (int);
    int GetNumDisplayedDelayGroups() const { return numDisplayedDelayGroups; }
    void SetNumDisplayedDelayGroups (int);

    //==================================================================================================================
    void CaptureHistory();
    /** Both do nothing in devoted windows. */
    void Back();
    void Forward();

    /** Into and out of the window's entry in the preferences. Loading tells nobody. */
    void SaveProperties (juce::var& entry) const;
    void LoadProperties (const juce::var& entry);
    /** Finds the channels again, whose numbers may have changed. */
    void FollowChannels();
    /** Whether what is shown is a channel of a unit that has been removed. To be asked before the channels are followed.
     */
    bool HasLostChannel();
    /** Brings loaded numbers within what the mixer has, and shows a unit that has come where one has gone. */
    void ClientLoaded();

    /** Tells every listener, after the view has been kept within the channels. */
    void SelectionChanged();

    //==================================================================================================================
    void preferenceChanged (ERackPreference) override;
    void RegisterMixerCallbackMethods() override;
    void StereoChannelChanged (EChannelArea, int channel) override;
    void ActiveChannelChanged (EChannelArea, int channel) override;
    void SessionChanged() override;

private:
    struct CParams
    {
        EPage page;
        EVidurevDisplay vidurevDisplay;
        EChannelDisplay channelDisplay;
        EChannelArea channelArea;
        int channel, insert;
        MxClnt_ChannelKey key; ///< of the channel

        bool operator== (const CParams&) const;
    };

    using Notification = void (Rack_SelectionListener::*)();
    void tell (Notification);
    template <typename Value>
    void change (Value& field, Value newValue, Notification);

    bool ShouldCaptureHistory (const CParams&);
    void DoHistoryIndex (int);
    void noteKeys();
    void follow (const MxClnt_ChannelKey&, int& channelNumber);
    void showUnitsThatHaveCome();
    bool isCounted (int input);
    int afterStrip (int input);
    int leftOfPair (int input);
    int getLastIndex (EChannelArea);

    EPage page = kPageVidurev;
    EVidurevDisplay vidurevDisplay = kVidurevDisplayOverview;
    EChannelDisplay channelDisplay = kChannelDisplayStrip;
    ESettingsDisplay settingsDisplay = kSettingsHardware;
    EGainsDisplay gainsDisplay = EGainsDisplay (2);
    EInfoDisplay infoDisplay = EInfoDisplay (0);
    EVidurevOperation vidurevOperation = kVidurevOperationNone;

    EChannelArea channelArea = kAreaInput;
    int channel = 0, insert = 0, leftDisplayChannel = 0;
    MxClnt_ChannelKey channelKey, leftDisplayKey;
    std::set<long long> unitsThere; ///< when the mixer was last read
    float scrollOffset = 0.0f;

    int vidurevDisplayCount = 0;
    bool vidurevDisplayCountEnabled = true;

    int displayedDelayGroup = 0, numDisplayedDelayGroups = 1;
    bool showAuxSection = false, showControlRoom = false;
    std::map<int, bool> sendsShowing;
    bool showMainWithSends = true, showMainWithAllSends = false;

    bool captureHistory = true;
    std::vector<CParams> history;
    int historyIndex = 0;
};
