#pragma once

#include "shared/ZTLocalizationMgr.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_PathListener.h"
#include "window/Rack_RefObject.h"
#include "window/Rack_ViewState.h"

class Rack_Button;

/** Makes, shows, hides, closes, saves and restores all windows of the console.

    Closing hides a window at once; what is to go is deleted from a later turn of the message loop, since its own menu,
    dialog or key may still be at work.
*/
class Rack_WindowManager : public Rack_PathListener,
                           public Rack_RefObject,
                           public Rack_MixerListener,
                           private juce::MultiTimer
{
public:
    explicit Rack_WindowManager (Rack_Application&);
    ~Rack_WindowManager() override;

    void Initialize();
    void Shutdown();
    void SetLanguage (ZTLanguage);

    /** Windows are made from the file when something is first shown. Until then saving leaves them as they are. */
    void LoadProperties (juce::PropertiesFile&);
    void SaveProperties (juce::PropertiesFile&);

    //==================================================================================================================
    /** Waits until no dialog is open. */
    void TryShowInitialWindows();
    void ShowInitialWindows();
    void ClearInitiallyShownWindows();

    Rack_Window* NewWindow();
    Rack_Window* OpenVidurevWindow();
    /** A further console window when there is one in view. */
    Rack_Window* OpenDedicatedWindow();
    /** With keep, no other plug-in window makes room for it. Insert -1 is the whole channel. */
    Rack_Window* OpenInsertWindow (EChannelArea, int channel, int insert, bool keep);
    Rack_Window* OpenChannelWindow (EChannelArea, int channel);
    Rack_Window* OpenDevotedWindow (EPage, bool useMinimum);
    Rack_Window* OpenSettingsWindow();
    Rack_Window* OpenSnapshotsWindow() { return nullptr; }
    Rack_Window* OpenControlRoomWindow() { return nullptr; }
    Rack_Window* ShowVidurevDisplay (EVidurevDisplay);

    Rack_Window* FindVidurevWindow() const;
    Rack_Window* FindWindow (EPage, EChannelArea, int channel, int insert) const;
    const std::vector<Rack_Window*>& GetWindows() const { return windows; }

    void SetVisible (Rack_Window*, bool visible, bool toFront);

    //==================================================================================================================
    void CloseWindow (Rack_Window*, bool rememberPosition);
    /** Hides all of them, and shows the same ones next time. */
    void CloseWindows();
    void CloseOtherInsertWindows (Rack_Window*, EChannelArea, int channel, int insert);
    void PostCloseWindowMessage (Rack_Window*);
    bool ShouldRemoveOnClose (const Rack_Window*) const;
    /** Puts them away, and brings exactly these back when they are asked for again. */
    void HideWindows();
    void ShowHiddenWindows();

    //==================================================================================================================
    bool AreAnyPluginWindowsOpen() const;
    void BringAllPluginWindowsToFront();
    void ShowAllPluginWindows();
    void HideAllPluginWindows();
    void HidePluginWindowsByChannel (int device, EChannelArea, int channel);
    void CloseAllPluginWindows();
    bool TargetSinglePluginWindow() const;
    void SavePluginWindowPosition (const Rack_Window*);
    void PrintPluginWindowsOrdered() const;

    /** Between them the window of a moved insert is kept, and follows it. */
    void BeginInsertMove();
    void EndInsertMove (EChannelArea, int channel, int insert, bool keepPosition);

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

    void UpdateClientConnections();
    void WindowMoved (Rack_Window*);
    void WindowActiveStatusChanged (Rack_Window*);
    void DisplaysChanged();
    /** Marks the button under the mouse. */
    void TrackMouse();
    void SetTracking (Rack_Button*);

    //==================================================================================================================
    void ClientConnected();
    void ClientLoaded();

    void RegisterMixerCallbackMethods() override;
    void ServerConnectionChanged() override;
    void MeterPulseChanged() override;
    void ActiveChannelChanged (EChannelArea, int channel) override;
    void InsertChanged (EChannelArea, int channel, int insert) override;

    void resetPaths() override;
    void updatePath (const juce::String& path, const juce::var& value, const juce::var& parameters) override;

private:
    void timerCallback (int) override;

    std::vector<Rack_Window*> windows;
};
