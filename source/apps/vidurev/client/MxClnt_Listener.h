#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_Types.h"
#include "client/ZTBroadcaster.h"
#include "ZTToolkit.h"

/** Who shows something of the mixer. For each kind of change there is a callback, such as GainChanged (area,
    channel), and its selector kGainChanged; both are listed in MxClnt_Callbacks.inc.

    A class overrides the callbacks it wants and registers their selectors in RegisterMixerCallbackMethods(),
    which is called with the next change after the construction.
*/
class MxClnt_Listener : public ZTListener
{
public:
    enum ESelector
    {
        kNoSelector = 0,
#define MX_CALLBACK(number, name, parameters, arguments) k##name = number,
#include "client/MxClnt_Callbacks.inc"
#undef MX_CALLBACK
        kNumSelectors
    };

    explicit MxClnt_Listener (MxClnt_Application&);
    ~MxClnt_Listener() override;

    /** Calls RegisterMixerCallback() for each selector that the class handles. */
    virtual void RegisterMixerCallbackMethods();
    /** For tests of a class: calls TestCallbacks(). */
    virtual void VerifyMixerCallbacks() {}

#define MX_CALLBACK(number, name, parameters, arguments)                                                     \
    virtual void name parameters { reachedDefault = k##name; }
#include "client/MxClnt_Callbacks.inc"
#undef MX_CALLBACK

    void RegisterMixerCallback (ESelector selector);

    /** Calls every callback with -1 and prints each that is registered but not overridden, or the reverse.
        Returns how many there were. */
    int TestCallbacks();
    /** Calls the callback of one selector with -1 for each number. False when there is none. */
    bool CallMethod (ESelector selector);

private:
    std::set<ESelector> registeredSelectors;
    ESelector reachedDefault = kNoSelector;
};
