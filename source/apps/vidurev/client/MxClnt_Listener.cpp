/*
 * Connects a listener to the mixer's broadcasters and checks that its registrations match its
 * overrides. For that check TestCallbacks() goes through the selectors, CallMethod() turns each
 * into a call with dummy arguments, and a callback that isn't overridden leaves its selector in
 * reachedDefault.
 */
#include "client/MxClnt_Listener.h"

#include "client/MxClnt_Mixer.h"

namespace
{
/** Stands for any argument of a callback. */
struct Anything
{
    operator int() const { return -1; }
    operator EChannelArea() const { return kNoArea; }
    operator ELoadArea() const { return ELoadArea (-1); }
    operator juce::String() const { return {}; }
    operator const juce::var&() const
    {
        // Static, because the caller gets a reference that has to stay valid after the return.
        static const juce::var nothing;
        return nothing;
    }
};

// The method's signature gives the parameter types, and each cast picks the conversion of Anything
// that fits. A callback with a new type of parameter needs another conversion there.
template <typename... Parameters>
void callWithAnything (MxClnt_Listener& listener, void (MxClnt_Listener::*method) (Parameters...))
{
    (listener.*method) (static_cast<Parameters> (Anything())...);
}
} // namespace

MxClnt_Listener::MxClnt_Listener (MxClnt_Application& app) { AddBroadcaster (app.GetMixer()); }

MxClnt_Listener::~MxClnt_Listener()
{
    for (auto* broadcaster : getBroadcasters())
        if (auto* mixer = dynamic_cast<MxClnt_DataBroadcaster*> (broadcaster))
            mixer->UnRegisterListener (this);
}

void MxClnt_Listener::RegisterMixerCallback (ESelector selector)
{
    // Remembered here as well, since TestCallbacks() compares this set with what is overridden.
    registeredSelectors.insert (selector);

    for (auto* broadcaster : getBroadcasters())
        if (auto* mixer = dynamic_cast<MxClnt_DataBroadcaster*> (broadcaster))
            mixer->RegisterCallback (this, selector);
}

void MxClnt_Listener::RegisterMixerCallbackMethods()
{
    // a change can come while the class that overrides this is still being constructed
    for (auto* broadcaster : getBroadcasters())
        broadcaster->stayPending (this);
}

bool MxClnt_Listener::CallMethod (ESelector selector)
{
    switch (selector)
    {
#define MX_CALLBACK(number, name, parameters, arguments)                                                     \
    case k##name:                                                                                            \
        callWithAnything (*this, &MxClnt_Listener::name);                                                    \
        return true;
#include "client/MxClnt_Callbacks.inc"
#undef MX_CALLBACK
        default:
            return false;
    }
}

int MxClnt_Listener::TestCallbacks()
{
    int mismatches = 0;

    for (int i = 1; i < kNumSelectors; ++i)
    {
        const auto selector = static_cast<ESelector> (i);
        const auto isRegistered = registeredSelectors.count (selector) != 0;
        // Cleared before each call, so that a selector left by an earlier callback can't count for
        // this one.
        reachedDefault = kNoSelector;

        // All is well when registered and overridden agree. Registered but ending in the base
        // method gives true == false, overridden but unregistered gives false == true, and both
        // are counted.
        if (! CallMethod (selector) || isRegistered == (reachedDefault != selector))
            continue;

        ++mismatches;
        std::printf ("%d: %s\n", i,
                     isRegistered ? "The selector is registered but it is NOT overriden."
                                  : "The method is overridden but the selector is NOT registered.");
    }

    return mismatches;
}
