#pragma once

#include "client/MxClnt_ChannelKey.h"
#include "platform/app/ZTOpenDialog.h"
#include "shared/ZTLocalizationMgr.h"
#include "window/LastPress.h"
#include "window/MixerPulse.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_PathListener.h"
#include "window/Rack_RefObject.h"
#include "window/Rack_ViewState.h"

#include <map>

class Rack_Button;

/** Makes, shows, hides, closes, saves and restores all windows of the console.

    Closing hides a window at once; what is to go is deleted from a later turn of the message loop, since its own menu,
    dialog or key may still be at work. Without a display nothing opens, and the answers are null.
*/
class Rack_WindowManager : public Rack_PathListener,
                           public Rack_RefObject,
                           public Rack_MixerListener,
                           private juce::MouseListener,
                           private juce::MultiTimer
{
public:
    explicit Rack_WindowManager (Rack_Application&);
    ~Rack_WindowManager() override;

    void Initialize();
    void Shutdown();
    void SetLanguage (ZTLanguage);

    /** Windows are made from the file when something is first shown. Until then saving leaves them as they are. */
    void LoadProperties (const juce::PropertiesFile&);
    void SaveProperties (juce::PropertiesFile&);

    //==================================================================================================================
    /** Waits until no dialog is open. */
    void TryShowInitialWindows();
    void ShowInitialWindows();
    void ClearInitiallyShownWindows() { initiallyShown.clear(); }

    Rack_Window* NewWindow();
    Rack_Window* OpenVidurevWindow();
    /** A further console window when there is one in view. */
    Rack_Window* OpenDedicatedWindow();
    /** With keep, no other plug-in window makes room for it. Insert -1 is the whole channel. */
    Rack_Window* OpenInsertWindow (EChannelArea, int channel, int insert, bool keep,
                                   bool takesKeyboard = true);
    Rack_Window* OpenChannelWindow (EChannelArea, int channel);
    Rack_Window* OpenDevotedWindow (EPage, bool useMinimum);
    Rack_Window* OpenSettingsWindow() { return OpenDevotedWindow (kPageSettings, true); }
    Rack_Window* OpenSnapshotsWindow() { return nullptr; }
    Rack_Window* OpenControlRoomWindow() { return nullptr; }
    Rack_Window* ShowVidurevDisplay (EVidurevDisplay);

    Rack_Window* FindVidurevWindow() const;
    /** With kNoArea any window of the page, with channel -1 any of the area. */
    Rack_Window* FindWindow (EPage, EChannelArea, int channel, int insert) const;
    std::vector<Rack_Window*> GetWindows() const;
    /** How a window shows that insert: the strip for -1, else the plug-in, or that there is none. */
    EChannelDisplay GetDisplayOfInsert (EChannelArea, int channel, int insert);

    void SetVisible (Rack_Window*, bool visible, bool toFront);

    /** A name that somebody was typing when units came or went: the channel gets it as soon as its number is known, and its default
        one for an empty text. */
    void KeepTypedName (const MxClnt_ChannelKey&, const juce::String& name);
    /** Who is not back by then is not waited for. */
    static constexpr int longestLoadMs = 10000;

    //==================================================================================================================
    void CloseWindow (Rack_Window*, bool rememberPosition);
    /** Hides all of them, and shows the same ones next time. */
    void CloseWindows();
    void CloseOtherInsertWindows (Rack_Window*, EChannelArea, int channel, int insert);
    void PostCloseWindowMessage (Rack_Window*);
    bool ShouldRemoveOnClose (const Rack_Window*) const;

    //==================================================================================================================
    bool AreAnyPluginWindowsOpen() const { return ! plugInWindows.empty(); }
    void BringAllPluginWindowsToFront();
    void ShowAllPluginWindows() { BringAllPluginWindowsToFront(); }
    void HideAllPluginWindows();
    void HidePluginWindowsByChannel (EChannelArea, int channel);
    void CloseAllPluginWindows();
    /** Whether the next plug-in takes the place of the last one; shift turns the setting round. */
    bool TargetSinglePluginWindow() const;
    void SavePluginWindowPosition (const Rack_Window*);
    void PrintPluginWindowsOrdered() const;

    /** Between them the window of a moved insert is kept, and follows it. */
    void BeginInsertMove() { insertMove = { true, {} }; }
    void EndInsertMove (EChannelArea, int channel, int insert, bool keepPosition);

    /** Remembered: what the user has chosen, while the program is in the background too. */
    EAlwaysOnTop GetAlwaysOnTop (bool remembered) const;
    void SetAlwaysOnTop (EAlwaysOnTop);

    //==================================================================================================================
    bool AreAnyWindowsCurrentlyVisible (EPage) const;
    bool WindowIsLastVisible (const Rack_Window*, EPage) const;

    void SetDefaultBounds (Rack_Window*);
    void SetDefaultBoundsForArea (Rack_Window*, const juce::Rectangle<int>& area);
    /** Brings back within reach what no monitor shows. */
    void ValidateWindows();
    void AdjustWindows();

    /** The mixer sends no meters to a console that nobody sees. */
    void UpdateClientConnections();
    void PageChanged (Rack_Window*);
    void WindowMoved (Rack_Window*);
    void WindowActiveStatusChanged (Rack_Window*);
    void DisplaysChanged();
    /** Marks the button under the mouse. */
    void TrackMouse();
    void SetTracking (Rack_Button*);
    /** Heeds the mouse from the first call on. Before there is a window there may be no display. */
    const LastPress& GetLastPress();

    //==================================================================================================================
    /** Whether all first values of the present connection are there. */
    bool IsClientLoaded() const { return clientLoaded; }
    /** The same of any connection up to now. */
    bool WasClientLoaded() const { return wasLoaded; }
    /** Whether it was there before and can't be reached now: what the user changes would be lost. */
    bool IsMixerLost();
    void UpdateReachOfMixer();
    /** The mixer's tree is being read anew, and channels may have other numbers from now on. So menus and popovers end
        here. A drag remembers which tree it began with. */
    void ClientConnected();
    int GetTreeNumber() const { return treeNumber; }
    void ClientLoaded();

    void RegisterMixerCallbackMethods() override;
    void ServerConnectionChanged() override;
    void letMetersFall (int pulses);
    void MeterPulseChanged() override;
    void ActiveChannelChanged (EChannelArea, int channel) override;
    void InsertChanged (EChannelArea, int channel, int insert) override;

    void resetPaths() override;
    void updatePath (const juce::String& path, const juce::var& value, const juce::var& parameters) override;

private:
    using Windows = std::vector<Rack_Window*>;
    int treeNumber = 0;

    struct InsertMove
    {
        bool isMoving = false;
        std::optional<juce::Point<int>> checkedWindow; ///< where the window of a changed insert was
    };

    bool canShow();
    void makeSavedWindows();
    Rack_Window* add();
    void LoadWindowProperties (Rack_Window&, const juce::var& entry);
    juce::var SaveWindowProperties (const Rack_Window&) const;
    juce::var SaveWindows() const;
    bool CountsAsVisible (const Rack_Window&) const;
    void SaveCurrentVisibleAsInitiallyShownWindows();
    void deleteClosedWindows();
    void PlaceNewPlugInWindow (Rack_Window&);

    void timerCallback (int) override;
    int GetNextUnreservedTimerID();
    void checkForeground();
    void checkInsert (Rack_Window*);
    void RedrawAlwaysOnTopWindowsInZOrder (bool foreground);
    void RestoreAllAlwaysOnTopPluginWindowsToTopLayer();
    void SetAllAlwaysOnTopPluginWindowsToAppLayer();
    Rack_Window* GetTopmostAppLayerWindow() const;

    void hearEveryMouseMove (bool);
    void mouseMove (const juce::MouseEvent&) override { TrackMouse(); }
    void mouseExit (const juce::MouseEvent&) override { TrackMouse(); }

    void UpdateCloseWindowPath (const juce::var&);
    void UpdateOpenWindowPath (const juce::var&);
    void UpdateQuestion (const juce::var&);
    void NetworkCloseVidurevWindow();
    void NetworkClosePlugInWindow (bool all, const juce::String& path);
    /** False when there is nothing to open. */
    bool NetworkOpenPlugInWindow (bool all, const juce::String& path);
    void openAwaitedPlugIn();

    std::vector<std::unique_ptr<Rack_Window>> windows, closedWindows;
    Windows initiallyShown;
    Windows plugInWindows;      ///< those on the plug-in page, the last active one last
    Windows hiddenInBackground; ///< plug-in windows that come back with the program
    juce::var savedWindows;     ///< from the file, until they are made
    bool savedWindowsMade = false;

    EAlwaysOnTop alwaysOnTop = kAlwaysOnTopPlugIns, rememberedAlwaysOnTop = kAlwaysOnTopPlugIns;
    bool inBackground = false;
    bool orderTracking = true;
    std::optional<juce::Point<int>> lastPlugInPosition;
    juce::Point<int> cascadeOffset{ 23, 23 };
    bool targetSingleWindow = false;

    struct AwaitedPlugIn
    {
        juce::String path;
        juce::uint32 until = 0;
    };
    AwaitedPlugIn awaitedPlugIn; ///< whose window another client wants

    struct TypedName
    {
        MxClnt_ChannelKey key;
        juce::String name;
        juce::uint32 until = 0;
    };
    TypedName typedName;
    void storeTypedName();

    bool clientLoaded = false, wasLoaded = false;
    std::unique_ptr<const LastPress> lastPress;
    MixerPulse pulse{ [this] { UpdateReachOfMixer(); } };
    std::optional<bool> anyVisible; ///< as the mixer has been told
    bool adjustPending = false;
    InsertMove insertMove;
    std::optional<juce::Point<int>> placeOfMovedInsert; ///< while its window opens again
    std::map<int, Rack_RefObject::Ref> insertChecks;    ///< by timer
    juce::Component::SafePointer<juce::Component> trackedButton;
    bool hearsEveryMouseMove = false;
    ZTOpenDialog remoteQuestion; ///< tells of one that this console has caused on the mixer's screen
    std::unique_ptr<juce::TooltipWindow> tooltipWindow;
};
