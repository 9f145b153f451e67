/*
 * Gives classes that know only a window or the application short ways to the console's shared
 * objects. Each getter goes through the application's GetObjects at the time of the call and
 * returns the address of a member there. The caller doesn't own it and mustn't keep it beyond the
 * application's life.
 */
#include "window/Rack_ApplicationRef.h"

#include "window/Rack_Application.h"
#include "window/Rack_ApplicationObjects.h"
#include "window/Rack_Window.h"

Rack_ApplicationRef::Rack_ApplicationRef (Rack_Window& window) : application (&window.GetApplication()) {}

MxClnt_Mixer* Rack_ApplicationRef::GetMixer() { return &application->GetObjects().mixer; }
MxClnt_Client* Rack_ApplicationRef::GetMixerClient() { return &application->GetObjects().mixerClient; }
MxClnt_Paths* Rack_ApplicationRef::GetMixerPaths() { return &application->GetObjects().paths; }
MxClnt_Snapshots* Rack_ApplicationRef::GetMixerSnapshots() { return &application->GetObjects().snapshots; }

Rack_WindowManager* Rack_ApplicationRef::GetWindowMgr() const
{
    return &application->GetObjects().windowManager;
}
Rack_MeterManager* Rack_ApplicationRef::GetMeterMgr() const
{
    return &application->GetObjects().meterManager;
}
GestureLevels* Rack_ApplicationRef::GetGestureLevels() const
{
    return &application->GetObjects().gestureLevels;
}
Rack_MIDI* Rack_ApplicationRef::GetMIDI() const { return &application->GetObjects().midi; }
Rack_EditorPlugIns* Rack_ApplicationRef::GetEditor() const { return &application->GetObjects().editor; }
Rack_Preferences* Rack_ApplicationRef::GetPreferences() const
{
    return &application->GetObjects().preferences;
}
Rack_BlinkManager* Rack_ApplicationRef::GetBlinkManager() const
{
    return &application->GetObjects().blinkManager;
}
ZTLocalizationMgr* Rack_ApplicationRef::GetLocalizationMgr() const
{
    return &application->GetObjects().localizationMgr;
}
juce::ComponentAnimator* Rack_ApplicationRef::GetAnimator() const
{
    return &application->GetObjects().animator;
}

// Talkback is looked up only for input areas: the input gain itself or an area whose owner is the
// input. Channel numbers repeat between areas, so without this test channel 3 of another area
// would answer for input 3.
bool Rack_ApplicationRef::IsTalkbackChannel (EChannelArea area, int channel)
{
    const auto isInput = area == kAreaInputGain || GetOwnerArea (area) == kAreaInput;
    return isInput && GetMixer()->GetTalkbackEnabled (channel);
}
