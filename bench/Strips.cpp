// What channel strips cost on a screen, with 64 inputs, and how far the mixer is behind a hand that moves the faders of four
// units with Alt; each figure beside its yardstick, which is measured in the same run. It wants a display; without one it
// says so.

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "ConsoleOnScreen.h"
#include "paint/Rack_FastPaintManager.h"
#include "strips/Rack_ChannelStripsContainer.h"
#include "strips/StripChannels.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"
#include "support/PrivateHome.h"
#include "window/Rack_DoToAllHelper.h"
#include "window/Rack_Selection.h"

#include <sys/wait.h>

namespace
{
// One pulse is measured and multiplied by 33, which gives the cost of a second of movement.
constexpr int inputs = 64, pulsesPerSecond = 33;

/** Copies pictures of its places at each pulse, as the least that a row of meters can do. */
struct PlainPictures : juce::Component
{
    void add (juce::Rectangle<int> place)
    {
        // The vector holds pointers, so this reference and the child component stay valid when it
        // grows.
        auto& picture = *pictures.emplace_back (std::make_unique<juce::ImageComponent>());
        picture.setImage (juce::Image (juce::Image::RGB, place.getWidth(), place.getHeight(), true));
        picture.setBounds (place);
        // Opaque, so that nothing behind the picture has to be drawn and only the copy is counted.
        picture.setOpaque (true);
        addAndMakeVisible (picture);
    }

    std::vector<std::unique_ptr<juce::ImageComponent>> pictures;
};

void show (juce::Component& component, juce::Component& place)
{
    // Gives the component the bounds of another one, so that both cover the same pixels. With the
    // same component twice, as for the row, it changes nothing.
    component.setBounds (place.getBounds());
    component.addToDesktop (juce::ComponentPeer::windowIsTemporary);
    component.setVisible (true);
}

// Collects depth first, a parent before its children. A hidden component is left out with all that
// it contains, and the search goes on inside a match.
template <typename Kind>
void findAll (juce::Component& parent, std::vector<Kind*>& found)
{
    for (auto* child : parent.getChildren())
    {
        if (! child->isVisible())
            continue;
        if (auto* wanted = dynamic_cast<Kind*> (child))
            found.push_back (wanted);
        findAll (*child, found);
    }
}

/** Moves a fader up and down for a second, others with it, and returns the milliseconds from the release until the mixer has
    carried out all of it. */
double dragFor (Rack_Application& console, Rack_Window& window, bool withOthers)
{
    // 60 steps of 16 ms make 960 ms of dragging.
    constexpr int pictures = 60, pictureMs = 16;
    auto& mixer = *console.GetMixer();
    // Sets the modifier keys as if Alt were held. The plain drag sets none, which also clears the
    // Alt of the drag before it.
    juce::ModifierKeys::currentModifiers =
        juce::ModifierKeys (withOthers ? juce::ModifierKeys::altModifier : 0);

    Rack_DoToAllHelper hand (window);
    // Empty for a plain drag, so that both kinds go through the same calls and differ only in
    // their followers.
    const auto others = withOthers ? StripChannels::others (window, kAreaInput, 0) : std::vector<int>();
    hand.StartMouseGesture();
    // Reads the gains before the loop moves anything, so the followers' offsets come from where
    // the faders stood at the start.
    StripChannels::noteOffsets (hand, kAreaInput, 0, others, kTaperInputFader,
                                [&] (int channel) { return mixer.GetGain (kAreaInput, channel); });
    for (int picture = 0; picture < pictures; ++picture)
    {
        // Rises evenly from 0.4 to 0.4 + 0.005 * 59 = 0.695.
        const auto position = 0.4f + 0.005f * (float) picture;
        mixer.SetGain (kAreaInput, 0, position);
        hand.MoveFollowers (others, position,
                            [&] (int channel, float value) { mixer.SetGain (kAreaInput, channel, value); });
        // Lets messages through between the steps, at about the pace of a screen.
        runMessagesFor (pictureMs);
    }

    // The clock starts before the gesture ends, so whatever that call does counts too.
    const auto release = juce::Time::getMillisecondCounterHiRes();
    bool isDone = false;
    hand.EndMouseGesture();
    console.GetMixerClient()->callWhenCaughtUp ([&] { isDone = true; });
    // The callback writes to a local variable, so this must not return before it has run. Messages
    // go on meanwhile, and the wait is accurate to about a millisecond.
    while (! isDone)
        runMessagesFor (1);
    return juce::Time::getMillisecondCounterHiRes() - release;
}

/** In a process of its own: the console below has no mixer behind it. */
int measureAltDrag()
{
    constexpr int units = 4, rounds = 9;
    const PrivateHome home;
    DriverProcess driver (units);
    EngineProcess engine;
    // The engine is started only once the driver runs. Both are local, so they go away when this
    // function returns, the engine first.
    if (! driver.start() || ! engine.start())
    {
        std::fprintf (stderr, "The programs did not start; the drag was not measured.\n");
        return 1;
    }

    ::setenv ("ZT_MIXER_SERVER", ("127.0.0.1:" + std::to_string (engine.getPort())).c_str(), 1);
    return runWithConsole (0,
                           [&] (Rack_Application& console, Rack_Window& window)
                           {
                               console.GetMixerClient()->initialize();
                               auto& mixer = *console.GetMixer();
                               // All four units have to be there, since the Alt drag is meant to
                               // move the faders of each.
                               while (! mixer.IsConnected() || mixer.GetNumDevices() < units)
                                   runMessagesFor (100);
                               runMessagesFor (2000);

                               std::vector<double> plain, together;
                               // The two kinds take turns, so that a slow spell of the machine
                               // falls on both and not on one alone.
                               for (int round = 0; round < rounds; ++round)
                               {
                                   plain.push_back (dragFor (console, window, false));
                                   together.push_back (dragFor (console, window, true));
                               }
                               // Sorted so that index 4 of the nine rounds is the median.
                               std::sort (plain.begin(), plain.end());
                               std::sort (together.begin(), together.end());
                               std::printf ("%d faders\n", mixer.GetNumInputs());
                               report ("release of an Alt drag to its end", together[rounds / 2],
                                       "release of a plain drag", plain[rounds / 2], "aim: 33 ms more");
                           });
}
} // namespace

int main()
{
    // Forks before the parent has made a toolkit or a window, so the child starts without either.
    // The parent waits, so the drag and the drawing do not compete for the processor.
    if (const auto child = ::fork(); child == 0)
        return measureAltDrag();
    else
        ::waitpid (child, nullptr, 0);

    return runWithConsole (
        inputs,
        [] (Rack_Application& console, Rack_Window& window)
        {
            auto& mixer = *console.GetMixer();
            Rack_ChannelStripsContainer row (window);
            row.setBounds (0, 0, 1600, 900);
            show (row, row);

            std::vector<Rack_Meter*> meters;
            findAll (row, meters);
            PlainPictures plain;
            // Takes only meters that lie wholly within the row, with their places in the row's
            // coordinates. The plain component gets the same bounds, so the pictures have the same
            // sizes and places.
            for (auto* meter : meters)
                if (const auto place = row.getLocalArea (meter, meter->getLocalBounds());
                    row.getLocalBounds().contains (place))
                    plain.add (place);
            show (plain, row);
            row.toFront (false);

            const auto copied = measure (plain, 60,
                                         [&] (int)
                                         {
                                             // Repaints each picture by itself, so that only their
                                             // places need drawing and not the whole window.
                                             for (const auto& picture : plain.pictures)
                                                 picture->repaint();
                                         });
            const auto pulse =
                measure (row, 60,
                         [&] (int round)
                         {
                             // All 64 inputs jump between -3 and -50, so every meter has something
                             // new to draw at each pulse. The levels have to be stored before the
                             // repaint below.
                             for (int input = 0; input < inputs; ++input)
                                 mixer.meterLevel.store ({ { kAreaInput, input }, 0 },
                                                         round % 2 == 0 ? -3.0f : -50.0f);
                             Rack_FastPaintManager::GetInstance()->RepaintFastComponents (&row);
                         });
            report ("a second of moving meters", pulse * pulsesPerSecond, "copied pictures of their size",
                    copied * pulsesPerSecond, "aim: 2");

            // The yardstick for the fader and for the scrolling.
            const auto whole = measure (row, 15, [&] (int) { row.repaint(); });
            // A different position each round, for instance 0.5 in round 30.
            const auto step = measure (
                row, 60, [&] (int round) { mixer.SetGain (kAreaInput, 2, static_cast<float> (round) / 60); });
            report ("a step of a fader", step, "a full repaint", whole, "aim: 0.1");

            // Starts one strip on, as round 0 already asks for channel 1, and goes one further
            // each round.
            const auto scroll = measure (
                row, 15, [&] (int round) { window.GetSelection()->SetLeftDisplayChannel (round + 1); });
            report ("the row goes on by one strip", scroll, "a full repaint", whole, "aim: 2");
        });
}
