#pragma once

#include "plugins/Rack_VidurevEditor.h"
#include "widgets/Rack_KeyboardFocus.h"
#include "widgets/Rack_MenuBarModel.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_RefObject.h"
#include "window/Rack_Selection.h"
#include "window/Rack_WindowConstrainer.h"

class Rack_ContentRoot;

/** What exists once in each window. Its members reach one another through the window while they are being made. */
class Rack_WindowObjects : public Rack_Refs
{
public:
    explicit Rack_WindowObjects (Rack_Window&);

    Rack_Content* content = nullptr;
    Rack_Selection selection;
    Rack_VidurevEditor vidurevEditor;
    Rack_KeyboardFocus keyboardFocus;
    Rack_MenuBarModel menuBarModel;
};

/** A top-level window of the console. It shows one page at a time; a devoted one was opened for a single channel, insert
    or page. The window manager makes, shows and deletes them.

    Keys that the console doesn't know go on to the recording program.
*/
class Rack_Window : public juce::DocumentWindow,
                    public Rack_ApplicationRef,
                    public Rack_WindowRef,
                    public Rack_RefObject,
                    public Rack_MixerListener
{
public:
    /** It has no page until one is chosen with SetPage(). */
    explicit Rack_Window (Rack_Application&);
    ~Rack_Window() override;

    const Rack_WindowObjects& GetObjects() const { return objects; }
    Rack_WindowObjects& GetObjects() { return objects; }

    //==================================================================================================================
    void SetPage (EPage);
    void RefreshPage();
    bool IsPluginWindow() const;

    bool IsDevoted() const { return devoted; }
    void SetDevoted (bool);
    /** Whether it changes its own page where others open a further window. */
    bool UseSingleWindow() const;
    void SetUseSingleWindow (bool);
    bool CreateNewWindow() const;

    /** Shows the insert, or with -1 all inserts of the channel; answers the window that does. */
    Rack_Window* DisplayInsert (EChannelArea, int channel, int insert);
    void DisplayChannel (EChannelArea, int channel);
    void DisplaySettings();
    void ShowVidurevDisplay (EVidurevDisplay);
    void DisplayControlRoom() {}
    void DisplaySnapshots() {}
    void ScrollChannelIntoView (int channel);
    void SelectKeyboardFocus (EKeyboardFocus);
    void OpenDocumentationFolder();

    bool DoRecordToggle() { return false; }
    bool DoPlayToggle() { return false; }

    //==================================================================================================================
    /** Whether this window shows the channel's strip. */
    bool IsShowing (EChannelArea, int channel);
    /** The inputs with a strip, at least 1. */
    int GetTotalDisplayChannels();
    /** The place of an input among the strips. */
    int GetShowingChannelIndex (EChannelArea, int index);
    int GetChannelsPerGroup();
    float GetChannelWidth() const { return channelWidth; }
    /** Strips are as wide as the skin's pictures. */
    void SetChannelWidth (float) {}

    void CapturePlugInImage();
    bool ShowInsertOperations();
    void AdjustToFitPlugIns();
    void AdjustToFitChannel();

    void ClientConnected();
    void ClientLoaded();

    //==================================================================================================================
    void NewSession();
    void OpenSession();
    void SaveSession();
    void SaveSessionAs();
    void SetSession (const juce::String&);
    bool SaveDirtySession() { return true; }
    void SetMonitorSourceCue (int cue);

    void BringAllPluginWindowsToFront();
    void CloseAllPluginWindows();
    bool AreAnyPluginWindowsOpen();

    //==================================================================================================================
    void UpdateTitle();
    void UpdateAlwaysOnTop();
    /** Gives it the smallest or largest size that it may have; 0 of a limit keeps what it has. */
    void AdjustSize (bool useMinimum, bool centre);
    /** Makes a size smaller, and moves the window, until its lower right corner can be seen. */
    void FitIntoMonitor (int& width, int& height);
    /** For a new window, before it is shown. While the window manager deals with it, it seems to be elsewhere; what
        changes its size meanwhile still leaves it here. */
    void KeepPlace();
    void SetSizeInPlace (int width, int height);
    void MaximiseWindow();
    void UpdateResizeCorner();

    void SetMinSize (int width, int height);
    void SetMaxSize (int width, int height);
    void AdjustConstraints();
    Rack_WindowConstrainer& GetConstrainer() { return constrainer; }

    const juce::Rectangle<int>& GetRestoreBounds() const { return restoreBounds; }
    void SetRestoreBounds (const juce::Rectangle<int>& b) { restoreBounds = b; }

    /** The window's own part of its entry in the preferences. */
    void SaveProperties (juce::var& entry) const;
    void LoadProperties (const juce::var& entry);

    //==================================================================================================================
    bool keyPressed (const juce::KeyPress&) override;
    juce::BorderSize<int> getBorderThickness() override { return {}; }
    juce::BorderSize<int> getContentComponentBorder() override;
    void paintOverChildren (juce::Graphics&) override;
    void resized() override;
    void moved() override;
    void visibilityChanged() override;
    void broughtToFront() override;
    void parentSizeChanged() override;
    void activeWindowStatusChanged() override;
    void closeButtonPressed() override;
    void maximiseButtonPressed() override;

    void RegisterMixerCallbackMethods() override;
    void DeviceConnectionModeChanged() override;
    void ChannelShownChanged (EChannelArea, int channel) override;
    void ChannelHiddenChanged (EChannelArea, int channel) override;
    void SystemOverridingAppChanged() override;
    void SessionChanged() override;
    void SessionDirtyChanged() override;
    void StereoChannelChanged (EChannelArea, int) override;

private:
    bool leaveLineFree();
    juce::Point<int> getPlace() const;
    struct KeyTable;

    bool RawKeyPressed (const juce::KeyPress&);
    bool DeleteKeyPressed();
    bool DoHide (bool others);

    bool devoted = false, useSingleWindow = false, hasLeftLine = false;
    const float channelWidth = 96.0f;
    juce::Rectangle<int> restoreBounds;
    juce::Point<int> keptPlace;
    juce::uint32 keptSince = 0;
    Rack_WindowConstrainer constrainer;
    Rack_WindowObjects objects;
    std::unique_ptr<juce::ResizableBorderComponent> edges;

    JUCE_DECLARE_NON_COPYABLE (Rack_Window)
};
