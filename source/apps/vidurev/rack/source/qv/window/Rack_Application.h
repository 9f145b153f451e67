#pragma once

#include "client/ZTClnt_Application.h"
#include "window/Rack_ApplicationRef.h"
#include "window/Rack_PreferencesListener.h"

class Rack_ApplicationObjects;
class ZTSettingsFile;

/** The console's side of the program: its data, its windows and its preferences. It speaks with the mixer over the
    network only, and needs no display until a window is asked for. */
class Rack_Application : public ZTClnt_Application,
                         public Rack_PreferencesListener,
                         public Rack_ApplicationRef
{
public:
    Rack_Application();
    ~Rack_Application() override;

    void InitialiseRack (bool showWindows);
    /** Saves the preferences first, and ends what is open: menus, popovers, windows. */
    void ShutdownRack();

    /** The saved windows, or a new one. */
    void ShowRackWindows();
    Rack_Window* ShowRackVidurev();
    Rack_Window* ShowRackSettings();
    Rack_Window* NewRackWindow();
    void CloseRackWindows();

    /** Called on every movement of the mouse. */
    void RackTrackMouse();

    /** True when the key has done its work. */
    bool QuitKeyCommand();
    virtual bool CanQuit() { return true; }
    void askToQuit (Rack_Window&);

    bool SupportsMultipleWindows() const { return true; }
    virtual juce::String getWindowName() { return "Vidurev"; }
    virtual bool canGoFullScreen() { return false; }
    /** Whether it runs on another computer than its mixer, and without settings of its own. */
    virtual bool IsRemoteApplication() { return false; }
    /** No window of the console is in view any more. */
    virtual void LastRackWindowClosed() {}

    /** The channels that the console hides, or a void value as long as it knows none. */
    juce::var GetHiddenChannels();

    void GetRackPreferenceFileOptions (juce::PropertiesFile::Options&);
    juce::File GetRackPreferenceFile();
    void LoadRackProperties();
    /** In the background: the disk may give no answer. Does nothing before the start has ended. */
    void SaveRackProperties();
    /** Returns when they are written, for the end of the program. */
    void SaveRackPropertiesNow();

    //==================================================================================================================
    void ClientConnected (ZTClnt_Client*) override;
    void ClientLoaded (ZTClnt_Client*) override;
    ZTClnt_Client* GetZTClient (int index) override;
    juce::String GetZTNetworkID() override;
    void preferenceChanged (ERackPreference) override;

    Rack_ApplicationObjects& GetObjects() const { return *objects; }

private:
    void ConnectToMixer();

    Rack_ApplicationObjects* objects = nullptr; ///< set while they are being made: they ask for each other
    std::unique_ptr<Rack_ApplicationObjects> ownedObjects;
    std::unique_ptr<ZTSettingsFile> properties;
    bool initialised = false;

    JUCE_DECLARE_NON_COPYABLE (Rack_Application)
};

/** Puts away all windows that are in view, and brings exactly these back. */
void ShowHideAllWindows (bool show);
