// What plug-ins that a console elsewhere shows cost the engine, beside a client that asks for the same values at the
// same pace. The plug-ins ask for variables of their DSPs, as meters do, while somebody turns a parameter of each.

#include "client/MxClnt_Client.h"
#include "plugins/Rack_ProxyInstance.h"
#include "ProcessorTime.h"
#include "shared/ZTPlugInLoader.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"
#include "support/HiddenDisplay.h"
#include "support/InstalledPlugIns.h"
#include "support/ToolkitLoop.h"
#include "window/Rack_Application.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

#include <atomic>
#include <thread>

namespace
{
// The bare client must ask for as much as the mirrors do, so both measurements share these
// numbers.
constexpr int numPlugIns = 16, numVariables = 16, numParameters = 4;
constexpr int tickMs = 46; // of a mirror at 44.1 kHz
constexpr int seconds = 5, rounds = 3;
const char* const plugIn = "ZTK Editor";

std::string effectPath (int input) { return "/devices/0/inputs/" + std::to_string (input) + "/effects/0"; }

/** Does something at a steady pace, on a thread of its own, until it is deleted. */
class Steadily
{
public:
    // Keeps its own copy of the work, but whatever that work refers to must outlive this object.
    // The work runs on the new thread, beside the caller.
    template <typename Work>
    Steadily (int periodMs, Work&& work)
        : thread (
            [this, periodMs, work]
            {
                // The step counts up from 0, so that work can alternate between values.
                for (int step = 0; ! isOver; ++step)
                {
                    work (step);
                    // The pause is added to the time that the work takes, so the real period is
                    // somewhat longer than the one given. With 0 the work itself has to do the
                    // waiting.
                    std::this_thread::sleep_for (std::chrono::milliseconds (periodMs));
                }
            })
    {
    }
    // Waits for the current step and its pause to end, after which nothing touches what the work
    // refers to.
    ~Steadily()
    {
        isOver = true;
        thread.join();
    }

private:
    // Declared before the thread, since members are initialised in this order and the thread reads
    // it as soon as it starts.
    std::atomic<bool> isOver{ false };
    std::thread thread;
};

/** Processor milliseconds a second of the engine, while the console runs. */
double measureEngine (EngineProcess& engine)
{
    // Half a second for the new load to settle before the first reading.
    runFor (500);
    const auto before = processorTime (engine.id());
    runFor (1000 * seconds);
    // Processor seconds become milliseconds for each second of the run: 0.25 s used within 5 s
    // give 50.
    return 1000 * (processorTime (engine.id()) - before) / seconds;
}

// Loads a mirror for each plug-in in the engine and measures while the message loop runs. The
// mirrors are deleted on return, so they don't weigh on the bare client's turn.
double measureMirrors (EngineProcess& engine, Rack_Window& window)
{
    std::vector<std::unique_ptr<Rack_ProxyInstance>> mirrors;
    for (int input = 0; input < numPlugIns; ++input)
    {
        mirrors.push_back (std::make_unique<Rack_ProxyInstance> (
            window, plugIn, ZTPlugInLoader::lent->create (plugIn), kAreaInput, input, 0));
        // Set on each mirror's own log, to the number of variables that the bare client asks for
        // in a single request.
        InstalledPlugIns::logOf (mirrors.back()->GetMirror()).variablesWanted = numVariables;
    }
    const auto load = measureEngine (engine);
    const auto blocks = InstalledPlugIns::logOf (mirrors.back()->GetMirror()).blocks;
    // Guards against a low figure from mirrors that stood still. In 5 s about 108 ticks of 46 ms
    // fit, and fewer than half of them, 54, bring the warning. Only the last mirror is looked at,
    // and the figure is returned all the same.
    if (blocks < 1000 * seconds / tickMs / 2)
        std::printf ("The mirrors hardly ran: %d blocks.\n", blocks);
    return load;
}

// Does by hand what the mirrors do, without any plug-ins: it subscribes to the same kind of values
// and asks for the variables of each plug-in at the mirrors' pace.
double measureBareClient (EngineProcess& engine)
{
    // Builds the list "0,1,2" and so on up to 15.
    std::string variables = "0";
    for (int number = 1; number < numVariables; ++number)
        variables += "," + std::to_string (number);

    MixerClient client (engine.getPort());
    client.send ("subscribe mode=multi");
    for (int input = 0; input < numPlugIns; ++input)
    {
        for (int parameter = 0; parameter < numParameters; ++parameter)
            client.send ("subscribe " + effectPath (input) + "/parameters/" + std::to_string (parameter)
                         + "/NormalizedValue/value");
        client.send ("subscribe " + effectPath (input) + "/VendorSpecific/value");
    }

    // Answers are taken on one thread while requests go out on another, so a slow answer doesn't
    // hold up the pace. Both threads are declared after the client and thus end before it is
    // destroyed.
    const Steadily reading (0, [&] (int) { client.next (100); });
    const Steadily asking (tickMs,
                           [&] (int)
                           {
                               for (int input = 0; input < numPlugIns; ++input)
                               {
                                   client.send ("get " + effectPath (input)
                                                + "/VendorSpecific/value?ints=" + variables);
                                   // Sent once for each plug-in, so a tick brings 16 requests of
                                   // either kind.
                                   client.send ("post /GetMidiBuffers {}");
                               }
                           });
    return measureEngine (engine);
}

void run (EngineProcess& engine, Rack_Application& console)
{
    MixerClient hand (engine.getPort());
    // Puts the plug-in into the first slot of each input. The name goes in quotation marks because
    // the value is sent as a string.
    for (int input = 0; input < numPlugIns; ++input)
        hand.set (effectPath (input) + "/EffectName", "\"" + std::string (plugIn) + "\"");

    console.GetMixerClient()->initialize();
    if (! runUntil ([&] { return console.GetWindowMgr()->IsClientLoaded(); }))
    {
        std::printf ("The console didn't reach the engine.\n");
        return;
    }

    Rack_Window window (console);
    // Runs through all rounds, also while the idle load is measured, so the cost of setting the
    // parameters cancels out. From here on only this thread uses that client. The two values
    // alternate, so each step is a real change.
    const Steadily turning (50,
                            [&] (int step)
                            {
                                for (int input = 0; input < numPlugIns; ++input)
                                    hand.set (effectPath (input) + "/parameters/1/NormalizedValue",
                                              step % 2 == 0 ? "0.25" : "0.75");
                            });
    for (int round = 0; round < rounds; ++round)
    {
        // Measured anew in each round, so that a slow drift of the engine's load doesn't end up in
        // the difference.
        const auto idle = measureEngine (engine);
        const auto mirrors = measureMirrors (engine, window) - idle;
        const auto bare = measureBareClient (engine) - idle;
        std::printf (
            "%d mirrors %7.1f ms of the engine a second   bare client %7.1f ms   x %5.2f   under 2 times\n",
            numPlugIns, mirrors, bare, mirrors / bare);
        std::fflush (stdout);
    }
}
} // namespace

int main()
{
    const InstalledPlugIns installed ({ plugIn });
    DriverProcess driver;
    EngineProcess engine;
    // Evaluated from left to right: without a display neither the driver nor the engine is
    // started.
    if (! HiddenDisplay::get().isRunning() || ! driver.start() || ! engine.start())
    {
        std::fprintf (stderr, "The programs didn't start.\n");
        return 1;
    }

    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    juce::ScopedJuceInitialiser_GUI toolkit;
    // Creates each instance from the installed folder by name. It refers to that folder, which is
    // declared earlier and so outlives the loader.
    ZTPlugInLoader loader{ [&] (const juce::String& name)
                           {
                               juce::String error;
                               return ZTPlugInInstance::Create (
                                   installed.folder().getChildFile (name + ".vst"), 44100, 512, error);
                           },
                           [] (ZTPlugInInstance& instance, const juce::MemoryBlock& state)
                           { instance.setStateInformation (state.getData(), (int) state.getSize()); } };
    // The mirrors get their instances through this pointer, so it must be set before the run, and
    // the loader must stay as long as they do.
    ZTPlugInLoader::lent = &loader;

    Rack_Application console;
    console.InitialiseRack (false);
    run (engine, console);
    // By now the window and the mirrors are gone, as they live inside the run.
    console.ShutdownRack();
}
