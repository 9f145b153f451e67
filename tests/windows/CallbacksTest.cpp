// A view that overrides a callback has to register for it: else it stays as it is, and nothing says why.

#include "inserts/Rack_DSPSpanning.h"
#include "windows/Console.h"

#include <typeindex>

namespace
{
using Types = std::set<std::type_index>;

/** A listener to the mixer whose class has not been tested yet, or null. */
MxClnt_Listener* nextListener (MxClnt_Mixer& mixer, Types& tested)
{
    for (auto* each : mixer.getListeners())
        if (auto* listener = dynamic_cast<MxClnt_Listener*> (each))
            if (tested.insert (typeid (*listener)).second)
                return listener;
    return nullptr;
}

/** Lets what was to happen after a while find the console gone. */
void runPendingCalls()
{
    bool isLast = false;
    juce::Timer::callAfterDelay (50, [&] { isLast = true; });
    EXPECT_TRUE (runUntil ([&] { return isLast; }));
}
} // namespace

TEST (Callbacks, AreRegisteredByEveryView)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    {
        Console console;
        console.setInputs (4);
        auto& mixer = *console.GetMixer();

        Types tested{ typeid (Rack_DSPSpanning) }; // looks like a fader, and hears nothing of a gain
        for (const auto page :
             { kPageVidurev, kPageChannel, kPageSettings, kPageControlRoom, kPageSnapshots })
        {
            ASSERT_NE (console.GetWindowMgr()->OpenDevotedWindow (page, true), nullptr);
            // They register with the next change.
            mixer.SetGain (kAreaOutput, 0, 1 - mixer.GetGain (kAreaOutput, 0));
            while (auto* listener = nextListener (mixer, tested))
                EXPECT_EQ (listener->TestCallbacks(), 0) << typeid (*listener).name();
        }
        EXPECT_GT (tested.size(), 50u) << "some pages have no views";
    }
    runPendingCalls();
}
