// Channel strips on a display of their own, and a hand that works on them.

#include "paint/Rack_LookAndFeelMgr.h"
#include "shared/CMxTaper.h"
#include "strips/Rack_AuxSection.h"
#include "strips/Rack_ChannelHeader.h"
#include "strips/Rack_ChannelNamePopover.h"
#include "strips/Rack_ChannelStripsContainer.h"
#include "strips/Rack_MeterBridge.h"
#include "strips/Rack_PreampChannelStrip.h"
#include "strips/Rack_SignalPresent.h"
#include "strips/Rack_TalkbackSection.h"
#include "support/ConsoleOnScreen.h"

class StripsOnScreen : public ConsoleOnScreen
{
protected:
    // The mixer is filled before the row is built. Each input starts at a gain of 0.5, which many
    // tests below take as the place of the cap and as proof that nothing has moved.
    void prepare() override
    {
        makeMixer (16);
        for (int i = 0; i < 16; ++i)
        {
            mixer.SetSupportsPan (kAreaInput, i, true);
            mixer.SetGain (kAreaInput, i, 0.5f);
        }
        row = std::make_unique<Rack_ChannelStripsContainer> (*window);
        show (*row, { 50, 50, 960, 740 });
    }

    // The row was built on the window, so it has to go before the base class takes its things
    // down.
    void TearDown() override
    {
        row = nullptr;
        ConsoleOnScreen::TearDown();
    }

    using ConsoleOnScreen::find;

    /** The visible one of that channel. */
    template <typename Section>
    Section* find (juce::Component& parent, int channel)
    {
        // Searches depth first and passes over hidden components with all that is below them. The
        // parent itself isn't tested. The result is null when nothing fits, and most callers use
        // it without a check.
        for (auto* child : parent.getChildren())
        {
            if (! child->isVisible())
                continue;
            auto* section = dynamic_cast<Section*> (child);
            if (section != nullptr && section->GetChannel() == channel)
                return section;
            if (auto* below = find<Section> (*child, channel))
                return below;
        }
        return nullptr;
    }

    Rack_Fader& getFader (int channel)
    {
        return find<Rack_Fader> (*find<Rack_FaderAndMeters> (*row, channel));
    }

    /** The middle of its cap. */
    static juce::Point<int> capOf (Rack_Fader& fader, float position)
    {
        // GetFaderTop gives the upper edge, and half of the cap's 40 pixels lead to its middle.
        // The default geometry has to match that of the fader on screen, or the hand misses the
        // cap.
        const FaderGeometry geometry;
        return { fader.getWidth() / 2,
                 juce::roundToInt (geometry.GetFaderTop (position, fader.getHeight())) + 20 };
    }

    std::unique_ptr<Rack_ChannelStripsContainer> row;
};

TEST_F (StripsOnScreen, AFaderFollowsThePointerAndNobodyElse)
{
    auto& fader = getFader (0);
    const auto travel = FaderGeometry().travel (fader.getHeight());
    const auto cap = capOf (fader, 0.5f);
    takePicture (*row, "strips");

    // The press lands 60 below the cap's middle, well outside its half height of 20, so the drag
    // must not take hold of it.
    hand->drag (fader, { cap.x, cap.y + 60 }, { 0, -40 });
    EXPECT_EQ (mixer.GetGain (kAreaInput, 0), 0.5f) << "a press beside the cap moves nothing";

    hand->moveTo (fader, cap);
    hand->press();
    hand->moveTo (fader, cap.translated (0, 40));
    EXPECT_TRUE (mixer.GetUndoRecording());
    EXPECT_NEAR (mixer.GetGain (kAreaInput, 0), 0.5f - 40 / travel, 0.01);
    // The mixer is changed from elsewhere while the hand still holds the cap. The fader has to go
    // on showing the hand's position, not 0.9.
    mixer.SetGain (kAreaInput, 0, 0.9f);
    EXPECT_NEAR (fader.GetFaderValue (0), 0.5f - 40 / travel, 0.01) << "another console moves it";
    // The pointer goes far beyond the top, and the gain must stop at 1.
    hand->moveTo (fader, cap.translated (0, -400));
    EXPECT_EQ (mixer.GetGain (kAreaInput, 0), 1);
    hand->release();
    EXPECT_FALSE (mixer.GetUndoRecording());
    EXPECT_EQ (mixer.GetGain (kAreaInput, 1), 0.5f);
}

TEST_F (StripsOnScreen, AltMovesAllFadersByTheSameDecibels)
{
    // The table of tapers is static and has to be filled before one is taken from it. Get leads
    // from decibels to a position and GetInverse back.
    CMxTaper::InitializeStandardTapers();
    const auto& taper = CMxTaper::sFaderTapers.at (3);
    const auto levelOf = [&] (int channel) { return taper.GetInverse (mixer.GetGain (kAreaInput, channel)); };
    mixer.SetGain (kAreaInput, 1, taper.Get (-20));
    mixer.SetGain (kAreaInput, 0, taper.Get (-10));

    // Alt is down before the press and up only after the release, so the whole drag counts as one
    // with Alt. The rise above -9 proves that something moved at all; the distance of 10 dB must
    // remain, though equal decibels are unequal ways on the scale.
    hand->hold ("Alt_L", true);
    hand->drag (getFader (0), capOf (getFader (0), taper.Get (-10)), { 0, -20 });
    hand->hold ("Alt_L", false);
    EXPECT_GT (levelOf (0), -9);
    EXPECT_NEAR (levelOf (0) - levelOf (1), 10, 0.05);
}

TEST_F (StripsOnScreen, AltBeginsAnotherUndoStepInARunOfTheWheel)
{
    struct Steps : Rack_Refs, Rack_MixerListener
    {
        explicit Steps (Rack_Window& w) : Rack_Refs (w), Rack_MixerListener (w) {}
        void RegisterMixerCallbackMethods() override { RegisterMixerCallback (kUndoRecordingChanged); }
        // The callback comes when recording begins and when it ends, so only those calls are
        // counted that find it running.
        void UndoRecordingChanged() override { begun += GetMixer()->GetUndoRecording() ? 1 : 0; }
        int begun = 0;
    } steps (*window);

    auto& fader = getFader (0);
    hand->turnWheel (fader, 1);
    hand->turnWheel (fader, 1);
    EXPECT_EQ (steps.begun, 1);
    // Two turns without Alt made one step. With Alt the wheel moves all faders, so the next turns
    // must not join that step, but again share one between them.
    hand->hold ("Alt_L", true);
    hand->turnWheel (fader, 1);
    hand->turnWheel (fader, 1);
    hand->hold ("Alt_L", false);
    EXPECT_EQ (steps.begun, 2);
}

TEST_F (StripsOnScreen, AltTurnsThePansOfTheSameKind)
{
    // Inputs 4 and 5 become a pair, which has two pans. Its pan is of another kind than that of a
    // single channel and must stay where it is.
    mixer.SetStereo (kAreaInput, 4, true, false);
    const std::pair<int, float> before[] = { { 0, -0.5f }, { 1, 0.4f }, { 2, -1.0f }, { 4, -1.0f } };
    for (const auto& [input, pan] : before)
        mixer.SetPan (kAreaInput, input, 0, pan);

    hand->hold ("Alt_L", true);
    hand->drag (find<Rack_Knob> (*find<Rack_Pans> (*row, 0)), { 100, 0 });
    hand->hold ("Alt_L", false);
    // Input 0 began at -0.5, so adding 0.5 gives the way it was turned. More than 0.65 makes sure
    // that input 1, from 0.4, would pass 1 and is held there, while input 2 moves by the full
    // amount from -1.
    const auto turned = mixer.GetPan (kAreaInput, 0, 0) + 0.5f;
    EXPECT_GT (turned, 0.65f);
    EXPECT_NEAR (mixer.GetPan (kAreaInput, 1, 0), std::min (1.0f, 0.4f + turned), 0.001);
    EXPECT_NEAR (mixer.GetPan (kAreaInput, 2, 0), turned - 1, 0.001);
    EXPECT_EQ (mixer.GetPan (kAreaInput, 4, 0), -1) << "a stereo channel has two";
}

TEST_F (StripsOnScreen, ASwipeSetsWhatItPassesAndNoHiddenChannel)
{
    mixer.SetChannelIsShown (kAreaInput, 2, false);
    runFor (50);
    auto& solo = find<Rack_TextButton> (*find<Rack_SoloAndMute> (*row, 0));
    // Strips are 96 wide, so the swipe ends three strips further and passes four buttons. With
    // channel 2 hidden these belong to 0, 1, 3 and 4.
    hand->drag (solo, { 3 * 96, 0 });
    std::vector<int> soloed;
    for (int i = 0; i < 16; ++i)
        if (mixer.GetSolo (i))
            soloed.push_back (i);
    EXPECT_EQ (soloed, (std::vector<int>{ 0, 1, 3, 4 }));
}

TEST_F (StripsOnScreen, ANameTypedBeforeLinkingBelongsToThePair)
{
    Rack_ChannelNamePopover popover (*window, kAreaInput, 0, nullptr);
    popover.addToDesktop (juce::ComponentPeer::windowIsTemporary);
    popover.setVisible (true);
    runFor (50);
    auto* editor = find<Rack_EditText> (popover).GetCurrentTextEditor();
    ASSERT_NE (editor, nullptr);
    // The text is put into the open editor and not confirmed. The click on the link has to store
    // it first, so that the pair gets the name and it isn't lost.
    editor->setText ("Overheads");

    constexpr juce::Point<int> link (188, 80);
    hand->click (popover, link);
    runFor (50);
    EXPECT_TRUE (mixer.IsStereo (kAreaInput, 0));
    EXPECT_EQ (mixer.GetChannelName (kAreaInput, 0), "Overheads");
}

TEST_F (StripsOnScreen, WhenAChannelIsHiddenItsNameStaysWithItAndTheFieldMovesOn)
{
    auto* plate = find<Rack_ChannelStripLabel> (*row, 2);
    Rack_ChannelNamePopover popover (*window, kAreaInput, 2, plate);
    popover.addToDesktop (juce::ComponentPeer::windowIsTemporary);
    popover.setVisible (true);
    runFor (50);
    find<Rack_EditText> (popover).GetCurrentTextEditor()->setText ("Overheads");

    // Hiding the channel closes its place while unconfirmed text is in the field. The text must go
    // to channel 2, and the popover then shows channel 1 without carrying the text over.
    mixer.SetChannelIsShown (kAreaInput, 2, false);
    runFor (300);
    EXPECT_EQ (mixer.GetChannelName (kAreaInput, 2), "Overheads");
    EXPECT_EQ (find<Rack_EditText> (popover).GetText(), mixer.GetChannelName (kAreaInput, 1));
}

TEST_F (StripsOnScreen, AGestureEndsWithItsStrip)
{
    auto& fader = getFader (1);
    hand->moveTo (fader, capOf (fader, 0.5f));
    hand->press();
    EXPECT_TRUE (mixer.GetUndoRecording());
    // The loop doesn't run before the next check, so hiding the strip has to end the recording at
    // once. The release that follows comes without a strip and must not change the gain.
    mixer.SetChannelIsShown (kAreaInput, 1, false);
    EXPECT_FALSE (mixer.GetUndoRecording()) << "or all later changes were one step";
    hand->moveTo (*row);
    hand->release();
    EXPECT_EQ (mixer.GetGain (kAreaInput, 1), 0.5f);
}

TEST_F (StripsOnScreen, AHandKeepsItsFaderWhenTheStripsMove)
{
    auto& fader = getFader (1);
    hand->moveTo (fader, capOf (fader, 0.5f));
    hand->press();
    // With channel 0 gone, the strip of channel 1 moves to the left under the hand, and the new
    // size lays the row out again. The same fader object must stay with the gesture, as the next
    // move is aimed at it.
    mixer.SetChannelIsShown (kAreaInput, 0, false);
    row->setSize (960, 700);
    EXPECT_TRUE (mixer.GetUndoRecording());
    hand->moveTo (fader, capOf (fader, 0.2f));
    EXPECT_TRUE (runUntil ([this] { return mixer.GetGain (kAreaInput, 1) < 0.4f; }));
    hand->release();
    EXPECT_FALSE (mixer.GetUndoRecording());
}

TEST_F (StripsOnScreen, TheRowHasAStripForEachShownInput)
{
    mixer.SetStereo (kAreaInput, 2, true, false);
    mixer.SetActive (kAreaInput, 3, false);
    mixer.SetChannelIsShown (kAreaInput, 8, false);
    auto& strips = find<Rack_ChannelStrips> (*row);
    // A pair takes one strip, so input 4 stands at 3 * 96 = 288. An input without a strip gives
    // the place of the next one: hidden input 8 shares 672 with input 9. Fourteen strips remain of
    // sixteen inputs.
    const std::pair<int, int> places[] = { { 2, 192 }, { 3, 288 }, { 4, 288 },
                                           { 8, 672 }, { 9, 672 }, { 15, 1248 } };
    for (const auto& [input, x] : places)
        EXPECT_EQ (strips.GetChannelLocation (input), x) << input;
    EXPECT_EQ (strips.getWidth(), 14 * 96);

    // The last channel can't come to the left edge, as the row would end too early, so the strips
    // stop when their right edges meet. The offset counts in strips: one whole and a half give 96
    // + 48.
    window->GetSelection()->SetLeftDisplayChannel (15);
    EXPECT_EQ (strips.getRight(), row->getWidth()) << "no further than to its end";
    window->GetSelection()->SetLeftDisplayChannel (1);
    window->GetSelection()->SetScrollOffset (0.5f);
    EXPECT_EQ (strips.getX(), -(96 + 48));
}

TEST_F (StripsOnScreen, ManySmallRepaintsGiveThePictureOfALargeOne)
{
    const auto whole = row->createComponentSnapshot (row->getLocalBounds());
    // Each piece gets a Graphics of its own, clipped to 7 by 23 pixels, as when small areas are
    // repainted one by one. The pieces cut through plates and knobs at many places, so one left
    // out because it is partly covered shows as a difference in brightness.
    juce::Image pieces (juce::Image::ARGB, row->getWidth(), row->getHeight(), true);
    for (int y = 0; y < row->getHeight(); y += 23)
        for (int x = 0; x < row->getWidth(); x += 7)
        {
            juce::Graphics g (pieces);
            if (g.reduceClipRegion (x, y, 7, 23))
                row->paintEntireComponent (g, true);
        }

    float most = 0; // stretched pictures are rounded differently at the edge of each piece
    for (int y = 0; y < row->getHeight(); ++y)
        for (int x = 0; x < row->getWidth(); ++x)
            most = std::max (most, std::abs (whole.getPixelAt (x, y).getPerceivedBrightness()
                                             - pieces.getPixelAt (x, y).getPerceivedBrightness()));
    EXPECT_LT (most, 0.06f) << "what hides a plate in part may not keep it from being painted";
}

/** The unit has 48 gains: in between nothing is heard. */
TEST_F (StripsOnScreen, EachArrowKeyTurnsAPreampToItsNextGain)
{
    Rack_PreampChannelStrip preamp (*window);
    preamp.SetChannelInfo (kAreaInput, 0);
    preamp.setSize (96, 100);
    Rack_Knob* gain = nullptr;
    for (auto* child : preamp.getChildren())
        if (auto* knob = dynamic_cast<Rack_Knob*> (child))
            gain = knob;
    ASSERT_NE (gain, nullptr);
    for (int step = 1; step <= 3; ++step)
    {
        // The key goes straight to the knob, so the keyboard focus plays no part. The new gain may
        // reach the mixer later, which is why each step waits for its own value, such as 2 / 48
        // after the second key, before the next key comes.
        gain->keyPressed (juce::KeyPress (juce::KeyPress::upKey));
        EXPECT_TRUE (
            runUntil ([&] { return std::abs (mixer.GetPreampGain (0) - (float) step / 48) < 0.001f; }, 2000))
            << mixer.GetPreampGain (0);
    }
}

TEST_F (StripsOnScreen, AMeterOutlivesALevelThatIsNoNumber)
{
    Rack_Meter meter (*window, "Mono-Input-Meter", true);
    meter.setSize (meter.GetInfoWidth(), 200);
    meter.SetChannelInfo (kAreaInput, 0, 0);
    // Sets a level and runs one pulse. The result tells whether the meter has something new to
    // paint.
    const auto changesAt = [&] (float level)
    {
        mixer.meterLevel.Set ({ { kAreaInput, 0 }, 0 }, level, false);
        return meter.CacheFastPaintData();
    };
    EXPECT_TRUE (changesAt (-20));
    // An infinite level must not enter the smoothing, as no later step would lead back from it.
    // The meter instead goes on towards -20, so there is still a change; after enough pulses it
    // stands still, and -6 moves it again.
    EXPECT_TRUE (changesAt (std::numeric_limits<float>::infinity())) << "it goes on to the last level";
    for (int i = 0; i < 20; ++i)
        changesAt (-20);
    EXPECT_FALSE (changesAt (-20));
    EXPECT_TRUE (changesAt (-6));
}

TEST_F (StripsOnScreen, AMeterOfAnotherHeightIsRightAtOnce)
{
    Rack_Meter meter (*window, "Mono-Input-Meter", true);
    meter.setSize (meter.GetInfoWidth(), 200);
    meter.SetChannelInfo (kAreaInput, 0, 0);
    mixer.meterLevel.Set ({ { kAreaInput, 0 }, 0 }, -20, false);
    for (int i = 0; i < 100; ++i) // until it stands still
        meter.CacheFastPaintData();

    // The stored picture data belong to the old height. Painting at the new one has to work them
    // out again, so that the pulse after it finds no change.
    meter.setSize (meter.getWidth(), 300);
    meter.createComponentSnapshot (meter.getLocalBounds());
    EXPECT_FALSE (meter.CacheFastPaintData()) << "the next pulse would paint it anew";
}

/** As when another window is dragged over it while a band plays. */
TEST_F (StripsOnScreen, APartOfAMeterThatIsPaintedFitsTheRest)
{
    Rack_Meter bar (*window, "Mono-Input-Meter", true);
    bar.setSize (bar.GetInfoWidth(), 200);
    Rack_SignalPresent light (*window, "Signal-Present");
    light.setSize (light.GetMeterInfo()->width, light.GetMeterInfo()->height);
    for (Rack_Meter* const meter : { &bar, static_cast<Rack_Meter*> (&light) })
    {
        meter->SetChannelInfo (kAreaInput, 0, 0);
        mixer.meterLevel.Set ({ { kAreaInput, 0 }, 0 }, -6, false);
        mixer.meterLevel.Set ({ { kAreaInput, 1 }, 0 }, -60, false);
        for (int i = 0; i < 20; ++i) // until it stands still
            meter->CacheFastPaintData();
        // Adds up the brightness down the middle column, with the top quarter left out. That makes
        // each snapshot a partial repaint, like the one an uncovered window gets.
        const auto brightness = [&]
        {
            const auto part = meter->createComponentSnapshot (
                meter->getLocalBounds().withTrimmedTop (meter->getHeight() / 4));
            float sum = 0;
            for (int y = 0; y < part.getHeight(); ++y)
                sum += part.getPixelAt (part.getWidth() / 2, y).getPerceivedBrightness();
            return sum;
        };
        const auto loud = brightness();

        // The level falls but no pulse follows, so a partial repaint must still use the level
        // already on screen. Otherwise the part wouldn't fit the rest. A change of channel is
        // different: the old level must not be shown any longer.
        mixer.meterLevel.Set ({ { kAreaInput, 0 }, 0 }, -50, false);
        EXPECT_EQ (brightness(), loud);
        meter->SetChannelInfo (kAreaInput, 1, 0);
        EXPECT_LT (brightness(), loud) << "another channel's levels";
    }
}

TEST_F (StripsOnScreen, LittleAndMuchAreNoTrouble)
{
    mixer.SetChannelName (kAreaInput, 0, juce::String::repeatedString ("Overhead ", 1100), false);
    takePicture (*row, "long-name");
    // Heights of 0 and 30 are less than the cap alone, so a fader has no way to travel; the last
    // is far more than the screen needs.
    for (const auto height : { 0, 30, 300, 4000 })
        row->setSize (960, height);

    // The console is loaded again with zeros while the row exists, and the selection is told to
    // report a change. The strip that is left must then offer no overview of sends.
    MixerTree::load (console, 0, 0, 0);
    window->GetSelection()->SelectionChanged();
    takePicture (*row, "no-sends");
    EXPECT_FALSE (find<Rack_ChannelStrip> (*row, 0)->ShowSendsOverview());
}

TEST_F (StripsOnScreen, EveryCallbackIsRegistered)
{
    // TestCallbacks must return 0 for each listener. The gain of an output is changed before each
    // check, since registering waits for a change; the name only tells in a failure which listener
    // it was.
    const auto check = [&] (const char* name, MxClnt_Listener& listener)
    {
        mixer.SetGain (kAreaOutput, 0,
                       1 - mixer.GetGain (kAreaOutput, 0)); // listeners register with the next change
        EXPECT_EQ (listener.TestCallbacks(), 0) << name;
    };

    check ("strip", *find<Rack_ChannelStrip> (*row, 0));
    check ("main part", *find<Rack_MainChannelStrip> (*row, 0));
    check ("fader and meters", *find<Rack_FaderAndMeters> (*row, 0));
    check ("fader", getFader (0));
    check ("pans", *find<Rack_Pans> (*row, 0));
    check ("solo", *find<Rack_SoloAndMute> (*row, 0));
    check ("label", *find<Rack_ChannelStripLabel> (*row, 0));
    check ("row", find<Rack_ChannelStrips> (*row));
    check ("container", *row);

    // These are not part of the row and are built directly on the window, so their callbacks are
    // checked without a place on screen.
    Rack_SendChannelStrip send (*window);
    Rack_MonoAndMute mono (*window);
    Rack_PreAndPost post (*window);
    Rack_AuxSection auxes (*window);
    Rack_TalkbackSection talkback (*window);
    Rack_ChannelHeader header (*window);
    Rack_ChannelNamePopover name (*window, kAreaInput, 0, nullptr);
    Rack_MeterBridge bridge (*window, false, true, true);
    Rack_PreampChannelStrip preamp (*window);
    check ("send", send);
    check ("mono", mono);
    check ("post", post);
    check ("auxes", auxes);
    check ("talkback", talkback);
    check ("header", header);
    check ("name", name);
    check ("bridge", bridge);
    check ("preamp", preamp);
}
