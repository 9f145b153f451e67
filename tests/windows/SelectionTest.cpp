/*
 * Checks which channels, page and sends a window's Rack_Selection keeps in view, and that it
 * follows them when the mixer's units change. The fixture opens one window wide enough for eight
 * strips, and the tests reckon with that number. read() plays a whole new connection to the mixer,
 * in which channel numbers may come to mean other channels. History and saved entries have to
 * survive that too.
 */
#include "support/MixerTree.h"
#include "windows/Console.h"

namespace
{
/** A console window with eight strips in view. */
class Selection : public testing::Test
{
protected:
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";

        console = std::make_unique<Console>();
        console->setInputs (16);
        window = console->GetWindowMgr()->NewWindow();
        // Widens the window by 96 pixels at a time until eight strips fit. The bound on the width
        // ends the loop if they never do, and the assertion after it reports that.
        for (int width = 500; window->GetChannelsPerGroup() != 8 && width < 1900; width += 96)
            window->setSize (width, 850);
        ASSERT_EQ (window->GetChannelsPerGroup(), 8);
    }

    Rack_Selection& get() { return *window->GetSelection(); }

    static constexpr long long a = 0x00A1B2C3, b = 0x00A1B2C4;

    /** The mixer has these units now, with 16 inputs each; some may be away. */
    void read (std::initializer_list<long long> units, const std::set<long long>& away = {})
    {
        // The place in the list is the unit's index, and each unit has 16 inputs: with { b, a }, b
        // has channels 0 to 15 and a has 16 to 31.
        auto& mixer = *console->GetMixer();
        auto devices = std::make_unique<juce::DynamicObject>();
        for (int i = 0; i < static_cast<int> (units.size()); ++i)
        {
            devices->setProperty (
                juce::String (i),
                MixerTree::node ("device", { { "inputs", MixerTree::repeat ("input", 16) } }));
            mixer.deviceHwID.Set (i, units.begin()[i], false);
            mixer.deviceOnline.Set (i, away.count (units.begin()[i]) == 0, false);
        }
        console->GetWindowMgr()->ClientConnected();
        // Units are forgotten before the new tree is parsed and taken only after the inputs are
        // counted anew. The selection is told of a change in between, while the numbers are
        // already new, and must still find its channels.
        mixer.ForgetUnits();
        console->GetMixerPaths()->Parse (
            MixerTree::node ("root", { { "devices", MixerTree::branch (devices.release()) } }));
        console->setInputs (16 * static_cast<int> (units.size()));
        window->GetSelection()->SelectionChanged(); // the old numbers now name other channels
        mixer.TakeUnits();
        console->GetWindowMgr()->ClientLoaded();
    }

    std::unique_ptr<Console> console;
    Rack_Window* window = nullptr;
};
} // namespace

TEST_F (Selection, KeepsItsPlaceAmongTheStripsInView)
{
    // Of 16 inputs, 8 fit, so the last possible left one is 16 - 8 = 8.
    EXPECT_EQ (get().GetMaxLeftDisplayChannel(), 8);
    EXPECT_EQ (get().GetRightDisplayChannel(), 7);

    get().SetChannel (2);
    get().SetLeftDisplayChannel (12);
    // 12 is cut to 8. The selected channel keeps its place in view, two strips from the left, and
    // so becomes 8 + 2 = 10.
    EXPECT_EQ (get().GetLeftDisplayChannel(), 8);
    EXPECT_EQ (get().GetChannel(), 10);

    get().SetRightDisplayChannel (11);
    EXPECT_EQ (get().GetLeftDisplayChannel(), 4);
}

TEST_F (Selection, TreatsAPairAsOneStrip)
{
    // Channels 2 and 3 are a pair and take one strip, so eight strips from 0 reach channel 8 and
    // not 7. Selecting 3 selects the pair by its first channel, and a step goes past both.
    console->setInputs (16, { 2 });
    get().SetLeftDisplayChannel (0);
    EXPECT_EQ (get().GetRightDisplayChannel(), 8);

    get().SetChannel (3);
    EXPECT_EQ (get().GetChannel(), 2);
    get().SelectNextChannel();
    EXPECT_EQ (get().GetChannel(), 4);
    get().SelectPreviousChannel();
    EXPECT_EQ (get().GetChannel(), 2);
}

TEST_F (Selection, RemembersWhereTheUserWas)
{
    window->SetPage (kPageVidurev);
    window->ShowVidurevDisplay (kVidurevDisplayInserts);
    window->SetPage (kPageSettings);

    get().Back();
    EXPECT_EQ (get().GetPage(), kPageVidurev);
    EXPECT_EQ (get().GetVidurevDisplay(), kVidurevDisplayInserts);
    get().Back();
    // This is the start of the history. The third step back has nowhere to go, so a single step
    // forward leads to the inserts again.
    EXPECT_EQ (get().GetVidurevDisplay(), kVidurevDisplayOverview);
    get().Back();
    get().Forward();
    EXPECT_EQ (get().GetVidurevDisplay(), kVidurevDisplayInserts);

    // a new page drops what lay ahead
    window->ShowVidurevDisplay (kVidurevDisplaySends);
    get().Forward();
    EXPECT_EQ (get().GetPage(), kPageVidurev);
    EXPECT_EQ (get().GetVidurevDisplay(), kVidurevDisplaySends);
}

TEST_F (Selection, AlwaysShowsAMixOrASend)
{
    get().SetShowSend (2, true);
    get().SetShowSend (1, false); // isn't shown anyway
    EXPECT_TRUE (get().ShowSend (2));

    get().SetShowMainWithSends (false);
    get().SetShowSend (2, false);
    // Without the main mix, send 2 is the last thing shown, so hiding it is refused. Choosing send
    // 3 then takes its place.
    EXPECT_TRUE (get().ShowSend (2));
    get().SetShowSend (3, true);
    EXPECT_FALSE (get().ShowSend (2));
}

TEST_F (Selection, DamagedEntriesLeaveItUsable)
{
    get().LoadProperties (
        juce::JSON::parse (R"({"pageSelection": 9, "vidurevDisplay": 5, "selectedChannel": -7,
        "selectedChannelArea": 99, "leftDisplayChannel": 2000000000, "selectedInsert": "x"})"));
    EXPECT_EQ (get().GetPage(), kPageVidurev);
    EXPECT_EQ (get().GetVidurevDisplay(), kVidurevDisplayOverview);
    EXPECT_EQ (get().GetChannelArea(), kAreaInput);
    EXPECT_EQ (get().GetChannel(), 0);
    // Nonsense falls back to 0 here; it isn't cut to the limit of 8, as SetLeftDisplayChannel does
    // with a number that is too high.
    EXPECT_EQ (get().GetLeftDisplayChannel(), 0);
    EXPECT_TRUE (get().ShowSend (0));
}

/** Numbers move when units come, go or change places. */
TEST_F (Selection, StaysWithItsChannels)
{
    // first is the number of b's first channel. The test follows b's input 6, with b's input 4 at
    // the left.
    const auto expectAt = [this] (int first, const char* when)
    {
        EXPECT_EQ (get().GetChannel(), first + 6) << when;
        EXPECT_EQ (get().GetLeftDisplayChannel(), first + 4) << when;
    };

    // The left edge is set before the channel, because moving it takes the selected channel along.
    // 20 and 22 are b's inputs 4 and 6, as b starts at 16.
    read ({ a, b });
    get().SetLeftDisplayChannel (20);
    get().SetChannel (22);
    window->SetPage (kPageSettings);
    window->SetPage (kPageVidurev);
    read ({ b, a });
    expectAt (0, "the units have changed places");
    get().SetChannel (5);
    get().Back();
    // The step in the history was made when this channel was number 22; going back has to turn it
    // into 6.
    expectAt (0, "back to where the user was");
    // Copies of a var share their object, so what is saved into entry is in saved as well.
    const juce::var saved (new juce::DynamicObject());
    auto entry = saved;
    get().SaveProperties (entry);

    read ({ a });
    EXPECT_FALSE (get().HasLostChannel()) << "another one is selected, as its own is gone";
    get().LoadProperties (saved);
    EXPECT_FALSE (get().HasLostChannel()) << "this is no window of a channel";
    read ({ a, b });
    // b was at 0 when the entry was saved and is at 16 now, so the entry must name the unit and
    // not just a number.
    expectAt (16, "as it was saved");
}

TEST_F (Selection, ShowsAUnitThatHasComeWhereAnotherOneIsAway)
{
    read ({ a });
    get().SetLeftDisplayChannel (4);
    read ({ a }, { a });
    EXPECT_EQ (get().GetLeftDisplayChannel(), 4) << "the cable may only be loose";
    read ({ a, b }, { a });
    // b is new and present, so the view moves to its first channel, 16, away from the unit that is
    // gone.
    EXPECT_EQ (get().GetLeftDisplayChannel(), 16);
    get().SetLeftDisplayChannel (2);
    read ({ a, b }, { a });
    EXPECT_EQ (get().GetLeftDisplayChannel(), 2) << "nobody has come: the user looks at what is away";
    get().SetLeftDisplayChannel (18);
    read ({ a, b });
    EXPECT_EQ (get().GetLeftDisplayChannel(), 18) << "what is at the left is there";
}
