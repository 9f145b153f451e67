#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_Types.h"
#include "ZTToolkit.h"

class GestureLevels;
class Rack_Application;
class Rack_BlinkManager;
class Rack_EditorPlugIns;
class Rack_MIDI;
class Rack_MeterManager;
class Rack_Preferences;
class Rack_Window;
class Rack_WindowManager;
class ZTLocalizationMgr;

/** How a component reaches what exists once in the program. None of the answers is ever null. */
class Rack_ApplicationRef : public MxClnt_Application
{
public:
    explicit Rack_ApplicationRef (Rack_Application& app) : application (&app) {}
    explicit Rack_ApplicationRef (Rack_Window&);

    Rack_Application& GetApplication() const { return *application; }

    MxClnt_Mixer* GetMixer() override;
    MxClnt_Client* GetMixerClient() override;
    MxClnt_Paths* GetMixerPaths() override;
    MxClnt_Snapshots* GetMixerSnapshots() override;

    Rack_WindowManager* GetWindowMgr() const;
    Rack_MeterManager* GetMeterMgr() const;
    GestureLevels* GetGestureLevels() const;
    Rack_MIDI* GetMIDI() const;
    Rack_EditorPlugIns* GetEditor() const;
    Rack_Preferences* GetPreferences() const;
    Rack_BlinkManager* GetBlinkManager() const;
    ZTLocalizationMgr* GetLocalizationMgr() const;
    juce::ComponentAnimator* GetAnimator() const;

    /** False in areas whose channels are no inputs. */
    bool IsTalkbackChannel (EChannelArea, int channel);

private:
    Rack_Application* application;
};
