// How the listener mix-ins find what they listen to.

#include "window/Rack_Application.h"
#include "window/Rack_MIDI.h"
#include "window/Rack_MIDIListener.h"
#include "window/Rack_PathListener.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Window.h"

#include <typeindex>

Rack_PreferencesListener::Rack_PreferencesListener (Rack_Application& app)
{
    // Registering in the constructor means that a derived class needs no call of its own to hear
    // of preferences.
    AddBroadcaster (app.GetPreferences());
}
Rack_PreferencesListener::Rack_PreferencesListener (Rack_Window& window)
    : Rack_PreferencesListener (window.GetApplication())
{
}

Rack_MIDIListener::Rack_MIDIListener (Rack_Application& app) { AddBroadcaster (app.GetMIDI()); }
Rack_MIDIListener::Rack_MIDIListener (Rack_Window& window) : Rack_MIDIListener (window.GetApplication()) {}

Rack_SelectionListener::Rack_SelectionListener (Rack_Window& window)
{
    // The selection comes from the window's objects, whereas the preferences and the MIDI input
    // above come from the application.
    AddBroadcaster (&window.GetObjects().selection);
}

Rack_PathListener::Rack_PathListener (Rack_Application& app)
    : Rack_ApplicationRef (app), ZTClnt_PathListener (app)
{
}
Rack_PathListener::Rack_PathListener (Rack_Window& window) : Rack_PathListener (window.GetApplication()) {}

Rack_MixerListener::Rack_MixerListener (Rack_Application& app) : MxClnt_Listener (app) {}
Rack_MixerListener::Rack_MixerListener (Rack_Window& window) : Rack_MixerListener (window.GetApplication()) {}

void Rack_MixerListener::VerifyMixerCallbacks()
{
    static std::set<std::type_index> verified;
    // The set is shared by all instances, and typeid of *this gives the class of the whole object.
    // A second object of the same class therefore finds its type listed and skips the test. Inside
    // a base constructor the derived class wouldn't be known yet.
    if (verified.insert (typeid (*this)).second)
        TestCallbacks();
}
