// How long the list of the I/O routes takes to open and to scroll, beside a plain list of as many rows of text.

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "monitor/Rack_RoutesListBox.h"
#include "support/HiddenDisplay.h"
#include "support/PrivateHome.h"
#include "window/Rack_Application.h"
#include "window/Rack_Window.h"

#include <ctime>

namespace
{
// Both lists get the same size and number of rows, so the difference lies in the rows themselves.
constexpr int numRoutes = 128, width = 640, height = 560, steps = 100;

struct PlainList : juce::ListBox, juce::ListBoxModel
{
    PlainList()
    {
        setModel (this);
        setRowHeight (40);
        updateContent();
    }
    // The base classes are destroyed in reverse order, the model before the list. Without this the
    // list would for a moment point to a model that is gone.
    ~PlainList() override { setModel (nullptr); }

    int getNumRows() override { return numRoutes; }
    void paintListBoxItem (int row, juce::Graphics& g, int w, int h, bool) override
    {
        g.setColour (juce::Colours::white);
        g.drawText ("Route " + juce::String (row + 1), 0, 0, w, h, juce::Justification::centred);
    }
};

/** The processor's milliseconds from the making of a list to its last picture. */
template <typename MakeList>
double measure (MakeList&& makeList)
{
    // Counts the processor time of the whole process, so pauses for other programs don't matter.
    const auto start = std::clock();
    const auto list = makeList();
    list->setSize (width, height);
    juce::Image picture (juce::Image::ARGB, width, height, true);
    // Draws 101 pictures, from position 0.0 at the top to 1.0 at the end.
    for (int i = 0; i <= steps; ++i)
    {
        list->setVerticalPosition ((double) i / steps);
        juce::Graphics g (picture);
        list->paintEntireComponent (g, true);
    }
    // Computed before the list is destroyed, so taking it down isn't included.
    return (std::clock() - start) * 1000.0 / CLOCKS_PER_SEC;
}

void fill (Rack_Application& console)
{
    auto& mixer = *console.GetMixer();
    juce::StringArray channels;
    // TYPE is a placeholder that is replaced below, so that one text serves inputs and outputs.
    for (int i = 0; i < numRoutes; ++i)
        channels.add ("\"" + juce::String (i) + R"(": {"properties": {"Type": {"value": "TYPE"}}})");
    console.GetMixerPaths()->Parse (
        juce::JSON::parse (R"({"properties": {"Type": {"value": "root"}}, "children":
        {"devices": {"children": {"0": {"properties": {"Type": {"value": "device"}}}}}}})"));
    // The routes below carry the same 77 and so name this device as theirs.
    mixer.deviceHwID.Set (0, 77, false);
    mixer.deviceName.Set (0, "Corvane", false);
    for (const auto& [area, type] :
         { std::make_pair (kAreaInput, "asioinput"), std::make_pair (kAreaOutput, "asiooutput") })
    {
        console.GetMixerPaths()->ParseDeviceRoutes (
            0, area,
            juce::JSON::parse ("{\"children\": {" + channels.joinIntoString (", ").replace ("TYPE", type)
                               + "}}"));
        for (int i = 0; i < numRoutes; ++i)
        {
            const ZTClnt_Place place{ { 0, area }, i };
            const ZTClnt_Channel route (area, i);
            mixer.deviceRouteName.Set (place, "LINE " + juce::String (i + 1), false);
            mixer.deviceRouteType.Set (place, "Line", false);
            mixer.deviceRouteIndex.Set (place, i, false);
            mixer.routeName.Set (route, "Route " + juce::String (i + 1), false);
            mixer.routeType.Set (route, "Line", false);
            mixer.routeIndex.Set (route, i, false);
            mixer.routeHwID.Set (route, 77, false);
        }
        // Set last, when all the routes it counts have been filled in.
        mixer.numRoutes.Set (area, numRoutes, false);
    }
}
} // namespace

int main()
{
    // Without an application the toolkit doesn't get on with the window system.
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    const PrivateHome home;
    HiddenDisplay::get();
    const juce::ScopedJuceInitialiser_GUI toolkit;
    Rack_Application console;
    console.InitialiseRack (false);
    // The data must be there before the window and the lists are made from it.
    fill (console);
    {
        Rack_Window window (console);
        const auto plain = [] { return std::make_unique<PlainList>(); };
        const auto routes = [&] { return std::make_unique<Rack_RoutesListBox> (window); };
        // One round of each with the result thrown away, so that what is loaded once, such as
        // fonts, doesn't burden the first figures.
        measure (plain);
        measure (routes);
        for (int i = 0; i < 3; ++i)
            std::printf ("plain list %.0f ms, routes %.0f ms\n", measure (plain), measure (routes));
    }
    // Comes after the block, so that the window is gone before the console it refers to shuts
    // down.
    console.ShutdownRack();
}
