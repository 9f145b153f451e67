/*
 * Decides at the end of a press, by its length, whether the switch stays on. A long press calls
 * the given function at once and, without a connection, leaves behind an object that calls it
 * again when the mixer is back.
 */
#include "monitor/Rack_LatchingPress.h"
#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Window.h"

namespace
{
/** Waits for the connection, also when the switch and its window have gone by then. */
class SwitchOffLater : private Rack_MixerListener, private juce::DeletedAtShutdown
{
public:
    SwitchOffLater (Rack_Application& application, MxClnt_Mixer& m, std::function<void()> function)
        : Rack_MixerListener (application), mixer (m), switchOff (std::move (function))
    {
    }

private:
    void RegisterMixerCallbackMethods() override { RegisterMixerCallback (kOnlineMixerChanged); }
    void VerifyMixerCallbacks() override {}

    void OnlineMixerChanged() override
    {
        if (! mixer.IsConnected())
            return;
        // Owns itself from here on: the function still runs inside the living object, which is
        // then deleted. If the connection doesn't come back, JUCE deletes it at shutdown.
        const std::unique_ptr<SwitchOffLater> done (this);
        switchOff();
    }

    MxClnt_Mixer& mixer;
    const std::function<void()> switchOff;
};
} // namespace

Rack_LatchingPress::Rack_LatchingPress (Rack_Window& window, juce::Component& control, float latchSeconds,
                                        std::function<void()> switchOff)
    : gesture (window, control,
               [&application = window.GetApplication(), &client = *window.GetMixerClient(),
                &mixer = *window.GetMixer(), latchSeconds, switchOff = std::move (switchOff),
                pressed = juce::Time::getMillisecondCounterHiRes()]
               {
                   // With a latch time of 0.3 a release after 250 or exactly 300 ms leaves the
                   // switch on, one after 301 ms turns it off. The start time was captured when
                   // the press was made.
                   if (juce::Time::getMillisecondCounterHiRes() - pressed <= latchSeconds * 1000.0)
                       return;
                   switchOff();
                   // The function has run once already, so it must bear a second call.
                   if (! client.IsConnected())
                       new SwitchOffLater (application, mixer, switchOff);
               })
{
}
