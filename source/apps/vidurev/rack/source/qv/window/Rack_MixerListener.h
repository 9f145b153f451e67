#pragma once

#include "client/MxClnt_Listener.h"

class Rack_Application;
class Rack_Window;

/** Hears of changes in the mixer. Name them in RegisterMixerCallbackMethods(), which is called at the next change after
    the construction. */
class Rack_MixerListener : public MxClnt_Listener
{
public:
    explicit Rack_MixerListener (Rack_Application&);
    explicit Rack_MixerListener (Rack_Window&);

    /** Calls TestCallbacks() once for each class: a test does so, the program never. */
    void VerifyMixerCallbacks() override;
};
