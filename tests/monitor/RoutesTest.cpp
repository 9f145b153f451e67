/*
 * Drives the list of routes and the popover of route presets with a simulated hand, then checks
 * the outcome. prepare() fills the mixer's model with one unit, eight channels and six input
 * routes, so the tests share one starting state. Where a change needs time, runFor lets it pass.
 * getNames() reads the routes back from the mixer and not from the screen, so a name counts once
 * it has reached the model.
 */
#include "monitor/MonitorFixture.h"
#include "monitor/Rack_RoutePresetsPopover.h"
#include "monitor/Rack_RoutesListBox.h"
#include "widgets/Rack_CalloutBox.h"
#include "widgets/Rack_EditText.h"
#include "widgets/Rack_Popover.h"

/** The computer's inputs 1 to 6, and twelve channels that the unit could give them. */
class Routes : public MonitorFixture
{
protected:
    static constexpr long long unit = 77;

    void prepare() override
    {
        MonitorFixture::prepare();
        juce::StringArray channels;
        for (int i = 0; i < 12; ++i)
            channels.add ("\"" + juce::String (i) + R"(": {"properties": {"Type": {"value": "asioinput"}}})");
        console.GetMixerPaths()->ParseDeviceRoutes (
            0, kAreaInput, juce::JSON::parse ("{\"children\": {" + channels.joinIntoString (", ") + "}}"));
        mixer.deviceHwID.Set (0, unit, false);
        // Channel 2 gets another type below and channel 3 has no name, so a cascade from the first
        // route, which sits on channel 1, goes on with 4, 5, 6 and 7.
        const char* const names[] = { "ADAT 5", "ADAT 6", "RESERVED 1", "",
                                      "ADAT 7", "ADAT 8", "S/PDIF L",   "S/PDIF R" };
        for (int i = 0; i < 8; ++i)
        {
            const ZTClnt_Place place{ { 0, kAreaInput }, i };
            mixer.deviceRouteName.Set (place, names[i], false);
            mixer.deviceRouteType.Set (place, i == 2 ? "LLMDisk" : "ADAT", false);
            mixer.deviceRouteIndex.Set (place, i, false);
            mixer.deviceRouteActive.Set (place, true, false);
        }
        for (int i = 0; i < 6; ++i)
        {
            const ZTClnt_Channel route (kAreaInput, i);
            mixer.routeName.Set (route, "old " + juce::String (i + 1), false);
            mixer.routeHwID.Set (route, unit, false);
            mixer.routeType.Set (route, "ADAT", false);
            mixer.routeIndex.Set (route, i == 0 ? 1 : 0, false);
        }
        mixer.numRoutes.Set (kAreaInput, 6, false);
    }

    juce::String getNames()
    {
        juce::StringArray names;
        for (int i = 0; i < 6; ++i)
            names.add (mixer.GetRouteName (kAreaInput, i));
        return names.joinIntoString (", ");
    }
};

TEST_F (Routes, OneDragGivesTheRoutesTheChannelsThatFollow)
{
    auto& list = show<Rack_RoutesListBox> (640, 250);
    takePicture (list, "routes");
    list.SetCascade (true);

    hand->drag (list, { 20, 20 }, { 0, 160 });
    // The drag ends on the fifth row: routes 2 to 5 take channels 4 to 7, while the dragged route
    // and the sixth keep their names.
    EXPECT_EQ (getNames(), "old 1, ADAT 7, ADAT 8, S/PDIF L, S/PDIF R, old 6");
    EXPECT_EQ (mixer.GetRouteIndex (kAreaInput, 4), 7);
    EXPECT_FALSE (mixer.GetUndoRecording());

    hand->drag (list, { 340, 20 }, { 0, 160 });
    EXPECT_EQ (getNames(), "old 1, ADAT 7, ADAT 8, S/PDIF L, S/PDIF R, old 6") << "there are no outputs";
}

TEST_F (Routes, ACascadeTakesTheListAlongToRowsThatDidNotShow)
{
    auto& list = show<Rack_RoutesListBox> (640, 80);
    list.SetCascade (true);
    hand->moveTo (list, { 20, 20 });
    hand->press();
    // The pointer waits below the lower edge, at 100 of 80, with the button still down. The list
    // has to scroll during that second for the cascade to reach the fifth row.
    hand->moveTo (list, { 20, 100 });
    runFor (1000);
    hand->release();
    EXPECT_EQ (getNames(), "old 1, ADAT 7, ADAT 8, S/PDIF L, S/PDIF R, old 6");
}

TEST_F (Routes, AClickOpensTheChannelsThatTheRouteCanHave)
{
    auto& list = show<Rack_RoutesListBox> (640, 250);
    hand->click (list, { 100, 60 });
    runFor (300);
    EXPECT_NE (dynamic_cast<Rack_CalloutBox*> (juce::Component::getCurrentlyModalComponent()), nullptr);
    // A callout left open would stay modal beyond this test.
    Rack_Popover::CloseAll (window.get());
    runFor (50);
}

TEST_F (Routes, WhatIsTypedBelongsToItsRouteWhenTheListScrolls)
{
    auto& list = show<Rack_RoutesListBox> (640, 80);
    hand->click (list, { 260, 20 });
    runFor (50);
    // Ctrl+A selects the old name, so the typing replaces it.
    hand->type (juce::KeyPress ('a', juce::ModifierKeys::ctrlModifier, 0));
    hand->type ("drums");
    // No return key is pressed, so scrolling has to end the edit. A list box reuses its row
    // components for other rows, and the text must not land on the route that a component shows
    // next.
    list.scrollToEnsureRowIsOnscreen (5);
    runFor (50);
    EXPECT_EQ (getNames(), "drums, old 2, old 3, old 4, old 5, old 6");
}

TEST_F (Routes, NamesHaveTheColourOfTheirUnitsPlaceInTheList)
{
    auto& list = show<Rack_RoutesListBox> (640, 250);
    // Gives the info ID of the first visible name field in the first row. Without such a field the
    // result is "no name", which can't pass for the empty ID expected below.
    const auto findColour = [&]
    {
        for (auto* child : list.getComponentForRowNumber (0)->getChildren())
            if (const auto* name = dynamic_cast<Rack_EditText*> (child); name != nullptr && name->isVisible())
                return name->GetButtonInfoID();
        return juce::String ("no name");
    };
    EXPECT_EQ (findColour(), "Core-Audio-Text-Edit-Field-A");
    mixer.deviceHwID.Set (0, unit + 1, false);
    runFor (50);
    EXPECT_EQ (findColour(), "") << "another unit has the place";
    mixer.deviceHwID.Set (0, unit, false);
    runFor (50);
    EXPECT_EQ (findColour(), "Core-Audio-Text-Edit-Field-A");
}

TEST_F (Routes, PresetsDoNotDifferInCapitalsAlone)
{
    mixer.ParseRoutePresets (juce::JSON::parse (R"(["Live", "live 2"])"));
    mixer.ioMapPreset.Set ("live 2", false);
    auto& popover = show<Rack_RoutePresetsPopover> (210, 360, nullptr);
    EXPECT_EQ (popover.getHeight(), 360);
    takePicture (popover, "route-presets");

    hand->click (find (popover, "RENAME"));
    runFor (250);
    hand->type ("LIVE");
    runFor (50);
    takePicture (popover, "route-presets-rename");
    // The search is within the panel because the popover has a RENAME button of its own. "LIVE"
    // equals the existing "Live" but for capitals, so the panel's button must stay disabled.
    for (auto* child : popover.getChildren())
        if (auto* panel = dynamic_cast<Rack_RoutePresetOperations*> (child))
            EXPECT_FALSE (find (*panel, "RENAME").isEnabled());
}

TEST_F (Routes, DeletingThePresetInUseLeavesRoomForTheButtonsOfTheNext)
{
    mixer.ParseRoutePresets (juce::JSON::parse (R"(["Live", "Studio"])"));
    mixer.ioMapPreset.Set ("Studio", false);
    auto& popover = show<Rack_RoutePresetsPopover> (210, 360, nullptr);

    // The list shrinks first and the name in use is cleared 40 ms later, so for a while the
    // popover's current preset is one that the list no longer has.
    mixer.ParseRoutePresets (juce::JSON::parse (R"(["Live"])"));
    runFor (40);
    mixer.ioMapPreset.Set ("", false);
    runFor (300);
    EXPECT_EQ (popover.getHeight(), 360);
    EXPECT_TRUE (find (popover, "DELETE").isVisible());
}
