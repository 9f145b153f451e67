/*
 * Holds the console's shared objects as plain members, so their order of declaration is the order
 * of making, and they are destroyed in reverse. Moving a line changes both.
 */
#pragma once

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "client/MxClnt_Snapshots.h"
#include "plugins/Rack_Editor.h"
#include "shared/ZTLocalizationMgr.h"
#include "strips/Rack_MeterManager.h"
#include "widgets/Rack_BlinkManager.h"
#include "window/GestureLevels.h"
#include "window/Rack_MIDI.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_WindowManager.h"

/** What exists once in the console, in the order in which it is made. */
class Rack_ApplicationObjects
{
public:
    /** The application finds them through `place` from the first one on. */
    Rack_ApplicationObjects (Rack_Application& application, Rack_ApplicationObjects*& place)
        : self (place = this), mixerClient (application, application), mixer (application, application),
          paths (application), snapshots (application, application), gestureLevels (application),
          midi (application), editor (application), windowManager (application)
    {
    }

private:
    /* Must stay the first member: its initialiser also sets `place`, through which the application
       finds the objects below while they are being made. */
    const Rack_ApplicationObjects* self;

public:
    /* A constructor here may use the members above its own, but not those below, which don't exist
       yet. At the end the window manager goes before the mixer and its client. */
    MxClnt_Client mixerClient;
    MxClnt_Mixer mixer;
    MxClnt_Paths paths;
    MxClnt_Snapshots snapshots;
    GestureLevels gestureLevels;
    Rack_MIDI midi;
    Rack_Editor editor;
    Rack_Preferences preferences;
    Rack_BlinkManager blinkManager;
    Rack_WindowManager windowManager;
    Rack_MeterManager meterManager;
    ZTLocalizationMgr localizationMgr;
    juce::ComponentAnimator animator;
};
