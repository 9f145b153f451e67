// What the settings cost, beside a full repaint of their page: another tab, and a value of the chosen unit that changes
// elsewhere. Then how long the browser takes to open on 2,000 sessions, beside a plain list of as many texts. It wants
// a display; without one it says so.

#include "client/MxClnt_Snapshots.h"
#include "ConsoleOnScreen.h"
#include "settings/Rack_SessionsPopover.h"
#include "settings/Rack_SettingsPage.h"
#include "window/Rack_Selection.h"

namespace
{
// 20 folders of 100 sessions make the 2,000 of the report. The browser's data and the plain list
// both use these constants, so they stay equally long.
constexpr int numOutputs = 8, numFolders = 20, sessionsInEach = 100, heightOfRow = 40;

/** A unit with outputs whose level can be chosen. */
void addUnit (Rack_Application& console)
{
    using namespace MixerTree;
    // The tree describes a single device under the key "0", with 20 inputs and 8 outputs. Parsing
    // it puts the unit in place before the calls below fill in its name, state and channels.
    juce::DynamicObject::Ptr devices (new juce::DynamicObject);
    devices->setProperty ("0", node ("device", { { "inputs", repeat ("input", 20) },
                                                 { "outputs", repeat ("output", numOutputs) } }));
    console.GetMixerPaths()->Parse (node ("root", { { "devices", branch (devices.get()) } }));

    auto& mixer = *console.GetMixer();
    mixer.deviceConnectionMode.Set ("TB", false);
    mixer.deviceName.Set (0, "Corvane", false);
    mixer.deviceOnline.Set (0, true, false);
    for (int i = 0; i < numOutputs; ++i)
    {
        mixer.SetSupportsPad (kAreaOutput, i, true);
        mixer.channelName.Set ({ kAreaOutput, i }, "LINE " + juce::String (i + 1), false);
    }
}

// Builds paths from "Album 0/Song 0" to "Album 19/Song 99" and hands them over in one call.
void addSessions (Rack_Application& console)
{
    std::vector<MxClnt_File> files;
    for (int folder = 0; folder < numFolders; ++folder)
        for (int i = 0; i < sessionsInEach; ++i)
            files.emplace_back ("Album " + juce::String (folder) + "/Song " + juce::String (i), false, false);
    console.GetMixerSnapshots()->SetSessions (files);
}

// The yardstick for the browser: a list that is its own model and draws one line of text per row.
// At a height of 400 and 40 per row, about ten rows are in view.
struct PlainList : juce::ListBox, juce::ListBoxModel
{
    PlainList()
    {
        setModel (this);
        setRowHeight (heightOfRow);
        updateContent();
    }
    // The model is the second base class and is destroyed before the list box, which must not keep
    // a pointer to it.
    ~PlainList() override { setModel (nullptr); }

    int getNumRows() override { return numFolders * sessionsInEach; }
    void paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool) override
    {
        g.setColour (juce::Colours::white);
        g.drawText ("Song " + juce::String (row + 1), 0, 0, width, height, juce::Justification::centred);
    }
};

/** The milliseconds from the making of a component to its first picture in a window of its own. */
template <typename Make>
double measureOpening (Make&& make)
{
    // Each of the 25 rounds makes a new component, so none gains from a picture drawn before. The
    // component is destroyed at the end of its round, after its time has been taken.
    std::vector<double> times;
    for (int i = 0; i < 25; ++i)
    {
        juce::MessageManager::getInstance()->runDispatchLoopUntil (20); // the window before is gone
        // The clock starts before make(), so the construction counts as part of the opening.
        const auto start = juce::Time::getMillisecondCounterHiRes();
        const auto component = make();
        component->setSize (480, 400);
        component->addToDesktop (juce::ComponentPeer::windowIsTemporary);
        component->setVisible (true);
        component->repaint();
        // Draws at once, within the timed stretch, instead of waiting for the message loop to get
        // to it.
        component->getPeer()->performAnyPendingRepaintsNow();
        times.push_back (juce::Time::getMillisecondCounterHiRes() - start);
    }
    // The median: with 25 times, index 12 has twelve on either side. A single slow round does not
    // move it.
    std::nth_element (times.begin(), times.begin() + 12, times.end());
    return times[12];
}
} // namespace

int main()
{
    return runWithConsole (
        20,
        [] (Rack_Application& console, Rack_Window& window)
        {
            addUnit (console);
            addSessions (console);
            {
                // The page lives only in this block, so that its window is gone before the browser
                // is timed.
                Rack_SettingsPage page (window);
                page.setBounds (0, 0, 676, 830);
                page.addToDesktop (juce::ComponentPeer::windowIsTemporary);
                page.setVisible (true);
                juce::MessageManager::getInstance()->runDispatchLoopUntil (1000); // until it shows

                const ESettingsDisplay tabs[] = { kSettingsHardware, kSettingsIOMatrix, kSettingsDisplay,
                                                  kSettingsPlugIns, kSettingsMIDI };
                // The yardstick for both reports on this page.
                const auto whole = measure (page, 15, [&] (int) { page.repaint(); });
                // Goes round the five tabs, so that consecutive rounds show different ones: round
                // 7 picks tabs[2], the display settings.
                const auto tab = measure (
                    page, 25,
                    [&] (int round)
                    { window.GetSelection()->SetSettingsDisplay (tabs[round % (int) std::size (tabs)]); });
                report ("another tab", tab, "a full repaint", whole, "aim: 2");

                // The rounds above end on whichever tab came last; the next measurement needs the
                // hardware tab.
                window.GetSelection()->SetSettingsDisplay (kSettingsHardware);
                const auto value =
                    measure (page, 25,
                             [&] (int round) {
                                 // Odd rounds switch the pad on and even ones off, so each round
                                 // brings a change from the one before.
                                 console.GetMixer()->pad.Set ({ kAreaOutput, 3 }, round % 2 != 0, false);
                             });
                report ("a value changed elsewhere", value, "a full repaint", whole, "aim: 0.2");
            }
            report ("the browser opens on 2,000",
                    measureOpening ([&] { return std::make_unique<Rack_SessionsPopover> (window, nullptr); }),
                    "a plain list", measureOpening ([] { return std::make_unique<PlainList>(); }), "aim: 3");
        });
}
