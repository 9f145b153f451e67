/*
 * Takes the undo history through the work of one or several clients and checks that stepping back
 * restores what was there. A test notes state() or clears the history, changes properties through
 * ask, fade and record, and then steps back by request. Changes in an open recording don't count
 * in state() yet; they become one step when it ends. The harder tests let other clients change or
 * undo the same values meanwhile and then return to the noted state, where the first values must
 * be back.
 */
#include "commands/ExpectedSteps.h"
#include "commands/UndoSteps.h"
#include "engine/commands/StRecordUndo.h"
#include "engine/model/StDisableUndo.h"

namespace
{
class UndoTest : public UndoSteps
{
};

TEST_F (UndoTest, ClientsStepBackAndForward)
{
    a.SetFloat (kPropFaderLevel, 0);
    undo.Clear();
    const int start = state();

    EXPECT_EQ (stepBack(), DMixer::kStatusRefused);
    EXPECT_EQ (state(), start);

    // Two of the three calls change something, 0 to -3 and -3 to -6, so the history grows by 2.
    // After two steps back and one forward it stands at start + 1.
    a.SetFloat (kPropFaderLevel, -3);
    a.SetFloat (kPropFaderLevel, -3);
    a.SetFloat (kPropFaderLevel, -6);
    EXPECT_EQ (state(), start + 2) << "a change to the same value is none";

    EXPECT_EQ (stepBack(), DMixer::kStatusOk);
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -3);
    EXPECT_EQ (stepBack(), DMixer::kStatusOk);
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), 0);
    EXPECT_EQ (stepForward(), DMixer::kStatusOk);
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -3);
    EXPECT_EQ (state(), start + 1) << "undoing must not count as a change";

    a.SetFloat (kPropFaderLevel, -9);
    EXPECT_EQ (stepForward(), DMixer::kStatusRefused) << "a new change ends the way forward";
}

TEST_F (UndoTest, AllSolosComeBackWithOneStep)
{
    for (auto* input : { &a, &b })
        input->SetBool (kPropSolo, true);
    undo.Clear();

    // One request changes both channels, so a single step has to hold both.
    Root().SoloClear();
    EXPECT_FALSE (a.GetBool (kPropSolo) || b.GetBool (kPropSolo));
    stepBack();
    EXPECT_TRUE (a.GetBool (kPropSolo) && b.GetBool (kPropSolo));
}

TEST_F (UndoTest, WhatOtherChannelsFollowComesBackWithOneStep)
{
    b.SetFloat (kPropFaderLevelTapered, 0.3f);
    // kSetOthersToo carries the level over to b, whose own change before was a separate step. One
    // step back therefore leads to 0.3 and not further.
    a.SetFloat (kPropFaderLevelTapered, 0.6f, DMixer::kSetOthersToo);
    EXPECT_EQ (b.GetFloat (kPropFaderLevelTapered), 0.6f);
    stepBack();
    EXPECT_EQ (b.GetFloat (kPropFaderLevelTapered), 0.3f);
}

TEST_F (UndoTest, ARecordingIsOneStep)
{
    a.SetFloat (kPropFaderLevel, 0);
    b.SetBool (kPropMute, false);
    undo.Clear();
    const int start = state();

    Root().SetBool (kPropUndoRecording, true);
    for (const float dB : { -3.0f, -6.0f, -9.0f })
        a.SetFloat (kPropFaderLevel, dB);
    b.SetBool (kPropMute, true);
    {
        // The nested recording joins the open one: its end must not close that, and its -12
        // belongs to the same step, which goes from 0 straight to -12.
        StRecordUndo nested;
        a.SetFloat (kPropFaderLevel, -12);
    }
    Root().SetBool (kPropUndoRecording, false);
    EXPECT_EQ (state(), start + 1);

    stepBack();
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), 0) << "back to where it was before the first change";
    EXPECT_FALSE (b.GetBool (kPropMute));
    stepForward();
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -12);
    EXPECT_TRUE (b.GetBool (kPropMute));
}

TEST_F (UndoTest, PropertiesThatChangeEachOtherGoBackAndForwardInOneStep)
{
    a.SetFloat (kPropFaderLevel, 0);
    undo.Clear();

    Root().SetBool (kPropUndoRecording, true);
    // Both properties move the same fader. Going forward must end at -20, which it wouldn't if the
    // tapered 0.3 were put back last.
    a.SetFloat (kPropFaderLevel, -10);
    a.SetFloat (kPropFaderLevelTapered, 0.3f);
    a.SetFloat (kPropFaderLevel, -20);
    Root().SetBool (kPropUndoRecording, false);

    stepBack();
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), 0);
    stepForward();
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -20);
}

TEST_F (UndoTest, ARecordingGathersWhatItsOwnClientChanges)
{
    fade (nullptr, a, { 0 });
    fade (nullptr, b, { 0 });
    undo.Clear();
    const int start = state();

    record (console, true);
    fade (console, a, { -1, -2 });
    record (tablet, true); // which no longer cuts the other's drag in two
    fade (tablet, b, { -10 });
    record (tablet, false);
    EXPECT_TRUE (Root().GetBool (kPropUndoRecording)) << "the other one does";
    // This change is in nobody's recording and is a step at once. Two steps back take it and the
    // tablet's -10 away, while the console's open step isn't touched.
    fade (nullptr, b, { -20 });
    fade (console, a, { -3 });

    stepBack();
    stepBack();
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -3) << "the hand is still on it";
    EXPECT_EQ (b.GetFloat (kPropFaderLevel), 0);
    stepForward();

    // The step forward has brought b to -10. The console's step now joins behind that one, so the
    // history holds two, and it takes the place of the step to -20.
    record (console, false);
    EXPECT_FALSE (Root().GetBool (kPropUndoRecording));
    EXPECT_EQ (state(), start + 2);
    stepBack();
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), 0);
    EXPECT_EQ (b.GetFloat (kPropFaderLevel), -10);
}

TEST_F (UndoTest, ARecordingEndsWithItsClient)
{
    fade (nullptr, a, { 0 });
    record (console, true);
    fade (console, a, { -3, -4 });
    // Without the fixture's reference the client ends, and its recording must end with it. Its two
    // fades are then one finished step, and the -6 is a later one: back to -4, then to 0.
    console.reset();
    EXPECT_FALSE (Root().GetBool (kPropUndoRecording));
    fade (nullptr, a, { -6 });

    stepBack();
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -4);
    stepBack();
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), 0);
}

TEST_F (UndoTest, WhoeverGoesBackTakesBackWhatHeIsStillAt)
{
    fade (nullptr, a, { 0 });
    fade (nullptr, b, { 0 });
    b.SetBool (kPropMute, true);
    const int start = state();
    record (tablet, true);
    fade (tablet, b, { -20 });

    record (console, true);
    fade (console, a, { -3, -6 });
    ask (console, [&] { EXPECT_TRUE (undo.canUndo() && ! undo.canRedo()); });
    // Going back takes the console's whole open step, from -6 to 0. The tablet's step stays open,
    // and the mute, an older step, isn't reached.
    ask (console, [&] { EXPECT_EQ (stepBack(), DMixer::kStatusOk); });
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), 0);
    EXPECT_TRUE (b.GetBool (kPropMute)) << "that was before";
    EXPECT_EQ (b.GetFloat (kPropFaderLevel), -20) << "somebody else is at that";
    ask (console, [&] { stepForward(); });
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -6);
    ask (console, [&] { stepBack(); });

    fade (console, a, { -1, -2 }); // the hand is still on it
    // The step to -6 was undone and could be redone, but -1 and -2 have come since. Going forward
    // would overwrite them, so it is refused and the fader stays at -2.
    ask (console, [&] { EXPECT_EQ (stepForward(), DMixer::kStatusRefused) << "an old step over a new one"; });
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -2);
    fade (console, a, { -9 });
    record (console, false);
    record (tablet, false);
    ASSERT_TRUE (stepBackTo (start));
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), 0);
    EXPECT_EQ (b.GetFloat (kPropFaderLevel), 0);
    EXPECT_TRUE (b.GetBool (kPropMute));
}

/** His wheel comes to rest on its own. */
TEST_F (UndoTest, AStepThatEndsBetweenTheQuestionAndTheUndoIsTakenBack)
{
    fade (nullptr, a, { 0 });
    b.SetBool (kPropMute, true);
    record (console, true);
    fade (console, a, { -3 });
    int back = 0;
    ask (console,
         [&]
         {
             juce::var info;
             DMixer::PropValue slot (info);
             Root().GetInfo (kPropUndoRedo, slot);
             back = info["values"][0]["value"];
         });
    record (console, false);

    // With S as the state after the mute, the question during the open step gave S - 1 for back.
    // The end of the recording made the state S + 1. The old number must still mean one step back,
    // to S, which is back + 1. Taken literally, it would undo the mute as well.
    ask (console, [&] { EXPECT_EQ (Root().SetInt (kPropUndoRedo, back), DMixer::kStatusOk); });
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), 0);
    EXPECT_TRUE (b.GetBool (kPropMute));
    EXPECT_EQ (state(), back + 1);
}

/** One has the mouse in a plug-in's own editor, which is nobody's connection, and then at the console, or the other way round. */
TEST_F (UndoTest, BothHandsOfOneUserGoBackInTheirOrder)
{
    // This makes the console and the changes without a client two hands of one user, so that a
    // step back from the console takes both.
    console->isThisUser = true;
    for (const auto& [first, second] : { std::pair (console, ZTSrv_Client::Ptr()), { nullptr, console } })
        for (const bool isOpen : { true, false })
        {
            fade (nullptr, a, { 0 });
            fade (nullptr, b, { 0 });
            undo.Clear();
            ask (first, [&] { undo.BeginStep(); });
            fade (first, a, { -5 });
            ask (second, [&] { undo.BeginStep(); });
            fade (second, b, { -5, -6 });
            if (! isOpen)
                ask (second, [&] { undo.EndStep(); });

            // The later hand goes first: b returns to 0 while a stays at -5, then a follows. This
            // holds whichever hand is the client and whether or not the second step is still open.
            for (const float levelOfFirst : { -5.0f, 0.0f })
            {
                ask (console, [&] { stepBack(); });
                EXPECT_EQ (a.GetFloat (kPropFaderLevel), levelOfFirst);
                EXPECT_EQ (b.GetFloat (kPropFaderLevel), 0);
            }
            for (const auto& hand : { first, second })
                ask (hand, [&] { undo.EndStep(); });
        }
}

/** As that on a knob in the window of a plug-in, which closes when somebody else takes the plug-in back. */
TEST_F (UndoTest, AHandWhoseControlGoesWithAnUndoEndsItsStep)
{
    // Stands for the insertion of a plug-in. Its undo closes the editor, which ends the console's
    // open step in the middle of the tablet's undo.
    struct Insertion : juce::UndoableAction
    {
        bool perform() override { return true; }
        bool undo() override
        {
            closeEditor();
            return true;
        }
        std::function<void()> closeEditor;
    };
    fade (nullptr, a, { 0 });
    undo.Clear();
    auto insertion = std::make_unique<Insertion>();
    insertion->closeEditor = [&] { ask (console, [&] { undo.EndStep(); }); };
    ask (tablet, [&] { undo.AddUndoableAction (std::move (insertion)); });

    record (console, true);
    fade (console, a, { -5, -6 });
    // The console's step ends while the history is going back. It must neither get lost nor be
    // undone with the insertion: a stays at -6, and one more step leads to 0.
    ask (tablet, [&] { stepBack(); });
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -6);
    EXPECT_EQ (stepBack(), DMixer::kStatusOk);
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), 0);
}

TEST_F (UndoTest, TwoHandsOnOneFaderLeadBackToWhereItWas)
{
    fade (nullptr, a, { -12 });
    const int start = state();
    record (console, true);
    fade (console, a, { -10 });
    fade (tablet, a, { -20 }); // a step of its own
    // The tablet sets the same fader through another property, and this second step of its own is
    // undone before the console goes on to -6. The way back still has to end at -12, with a
    // tolerance for the conversion of the tapered level.
    ask (tablet, [&] { a.SetFloat (kPropFaderLevelTapered, 0.4f); });
    fade (console, a, { -5 });
    ask (tablet, [&] { stepBack(); });
    fade (console, a, { -6 });
    record (console, false);

    ASSERT_TRUE (stepBackTo (start));
    EXPECT_NEAR (a.GetFloat (kPropFaderLevel), -12, 0.001);
}

TEST_F (UndoTest, AnUndoThatIsRefusedTakesNothingFromAnOpenStep)
{
    a.SetBool (kPropMute, false);
    undo.Clear();
    const int start = state();
    a.SetBool (kPropMute, true);
    ASSERT_EQ (stepBack(), DMixer::kStatusOk);

    record (console, true);
    ask (console, [&] { a.SetBool (kPropMute, true); });
    // The mute was taken back already, and the console's open step isn't the tablet's to take. The
    // refusal must leave that step whole, so that it counts as one when it ends.
    ask (tablet, [&] { EXPECT_EQ (stepBack(), DMixer::kStatusRefused) << "there is nothing left"; });
    record (console, false);

    EXPECT_EQ (state(), start + 1);
    EXPECT_EQ (stepBack(), DMixer::kStatusOk);
    EXPECT_FALSE (a.GetBool (kPropMute));
}

TEST_F (UndoTest, TwoHandsOnWhatNeighboursShareLeadBackToWhereItWas)
{
    auto& corvane = AddMixer (kMixerTypeCorvane);
    // In each case the left and the right object show one value, so two clients can change it
    // through different objects.
    const struct
    {
        const char* name;
        DMixer::ObjectType type;
        unsigned left, right;
        DMixer::Property property;
    } cases[] = {
        { "pad of line inputs", kInput, 4, 5, kPropPad },
        { "pad of outputs", kOutput, 0, 1, kPropPad },
        { "trim of an alternate monitor", kOutput, 0, 1, kPropAltMonTrim },
    };
    for (const auto& shared : cases)
        for (const float start : { 0.0f, 1.0f })
        {
            SCOPED_TRACE (std::string (shared.name) + (start != 0 ? ", on" : ", off"));
            auto* left = corvane.FindChild (shared.type, shared.left);
            auto* right = corvane.FindChild (shared.type, shared.right);
            const auto set = [&] (CMxBase* object, float value)
            {
                if (shared.property == kPropAltMonTrim)
                    object->SetFloat (shared.property, value);
                else
                    object->SetBool (shared.property, value != 0);
            };
            const auto read = [&] (CMxBase* object)
            { return object->GetAsText (shared.property).getFloatValue(); };
            set (left, start);
            ASSERT_EQ (read (right), start);
            undo.Clear();
            const int first = state();

            record (console, true);
            // With a start of 0 the console sets 1 at the left and the tablet sets 0 at the right.
            // After the steps are undone both sides must read 0, and not the 1 in between.
            ask (console, [&] { set (left, 1 - start); });
            ASSERT_EQ (read (right), 1 - start);
            ask (tablet, [&] { set (right, start); });
            record (console, false);

            while (state() != first)
                ASSERT_EQ (stepBack(), DMixer::kStatusOk);
            EXPECT_EQ (read (left), start);
            EXPECT_EQ (read (right), start);
        }
}

TEST_F (UndoTest, HoweverManyHandsWorkAllStepsLeadBackToTheStart)
{
    const DMixer::Property properties[] = { kPropFaderLevel, kPropFaderLevelTapered, kPropMute, kPropSolo,
                                            kPropIsolate };
    // Eight values come from the two inputs, the other two are the stereo link and the IO map
    // switch. The tapered level is left out, since it is the same fader as kPropFaderLevel.
    const auto read = [&]
    {
        std::vector<float> values;
        for (auto* input : { &a, &b })
            for (const auto property : { kPropFaderLevel, kPropMute, kPropSolo, kPropIsolate })
                values.push_back (input->GetAsText (property).getFloatValue());
        for (auto* object : std::initializer_list<CMxBase*>{ &a, &Root() })
            values.push_back ((float) object->GetBool (object == &a ? kPropStereo : kPropIOMapUsingDefault));
        return values;
    };
    const ZTSrv_Client::Ptr hands[] = { console, tablet, nullptr };
    const std::function<void()> wholeChanges[] = {
        [&] { a.SetBool (kPropStereo, ! a.GetBool (kPropStereo)); },
        [&] {
            post ("CopyChannel", { { "channelPath", pathOf (a) } });
        },
        [&] {
            post ("PasteChannel", { { "channelPaths", juce::Array<juce::var>{ pathOf (b) } } });
        },
        [&] { Root().SetBool (kPropIOMapUsingDefault, ! Root().GetBool (kPropIOMapUsingDefault)); },
    };

    for (int seed = 1; seed <= 400; ++seed)
    {
        juce::Random random (seed);
        undo.Clear();
        const auto start = read();
        const int first = state();
        // This model runs beside the real history and says what an undo should give. From the
        // first act 3 on it is dropped, and the run is then checked at its end alone.
        std::optional<ExpectedSteps> steps (std::in_place); // until somebody changes a whole channel

        for (int i = 0; i < 40; ++i)
        {
            const int number = random.nextInt (3);
            const auto& hand = hands[number];
            const auto property = properties[random.nextInt (5)];
            auto& input = random.nextBool() ? a : b;
            // 0 and 1 begin and end a recording, 2 undoes, 3 picks a whole change, and 4 to 13 set
            // one property. The hand without a client has no recording here, so its 0 and 1 set a
            // property as well.
            const int act = random.nextInt (14);
            const auto before = read();
            ask (hand,
                 [&]
                 {
                     if (act <= 1 && hand != nullptr)
                         Root().SetBool (kPropUndoRecording, act == 0);
                     else if (act == 2)
                         stepBack();
                     else if (act == 3)
                         wholeChanges[random.nextInt ((int) std::size (wholeChanges))]();
                     else if (property == kPropFaderLevel)
                         input.SetFloat (property, (float) -random.nextInt (40));
                     else if (property == kPropFaderLevelTapered)
                         input.SetFloat (property, 0.1f * (float) (1 + random.nextInt (9)));
                     else
                         input.SetBool (property, random.nextBool());
                 });

            if (act == 3)
                steps.reset();
            if (! steps)
                continue;
            const auto after = read();
            if (act == 2)
            {
                const auto expected = steps->goBack (number, before);
                // The model leaves a value empty where it expects nothing particular, and such a
                // value isn't compared.
                for (size_t value = 0; value < after.size(); ++value)
                    if (expected[value])
                        EXPECT_NEAR (after[value], *expected[value], 0.01)
                            << "seed " << seed << ", act " << i << " of hand " << number << ", value "
                            << value;
            }
            else if (act <= 1 && hand != nullptr)
                act == 0 ? steps->begin (number) : steps->end (number, after);
            else
                steps->change (number, before, after);
        }

        // Open steps have to end first, so that they are part of the history that is undone.
        record (console, false);
        record (tablet, false);
        while (state() != first)
            ASSERT_EQ (stepBack(), DMixer::kStatusOk) << "seed " << seed;
        const auto end = read();
        for (size_t i = 0; i < start.size(); ++i)
            EXPECT_NEAR (start[i], end[i], 0.01) << "seed " << seed << ", value " << i;
    }
}

TEST_F (UndoTest, AFaderThatIsWhereItWasAfterAnUndoStillFollowsIt)
{
    const int start = state();
    // The tablet's move away from 0 is undone while the console holds the fader at 0. The
    // console's step began at the tapered 0.5, which belongs to no step any more, so undoing it
    // must lead to 0 and not there.
    ask (tablet, [&] { a.SetFloat (kPropFaderLevelTapered, 0.5f); });
    record (console, true);
    fade (console, a, { 0 });
    ask (tablet, [&] { stepBack(); }); // to where the console's hand is
    record (console, false);

    ASSERT_TRUE (stepBackTo (start));
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), 0);
}

TEST_F (UndoTest, AnUndoBesideANewLinkLeavesTheSecondChannelWhereItWas)
{
    a.SetFloat (kPropFaderLevel, -5);
    const int start = state();
    record (console, true);
    // b goes to -3 and returns to 0, so this fade alone changes nothing in the end. The link then
    // falls into the same open step, and the tablet's undo of a comes before that step ends. The
    // way back must not leave b with the level of a.
    fade (console, b, { -3, 0 });
    fade (tablet, a, { -16 });
    ask (console, [&] { a.SetBool (kPropStereo, true); });
    ask (tablet, [&] { stepBack(); });
    record (console, false);

    ASSERT_TRUE (stepBackTo (start));
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -5);
    EXPECT_EQ (b.GetFloat (kPropFaderLevel), 0);
}

TEST_F (UndoTest, AnUndoOfBothChannelsBesideTheirNewLinkLeadsEachBackToItsOwn)
{
    a.SetFloat (kPropFaderLevel, -5);
    const int start = state();
    record (tablet, true);
    fade (tablet, a, { -20 });
    fade (tablet, b, { -30 });
    record (tablet, false);
    record (console, true);
    ask (console, [&] { a.SetBool (kPropStereo, true); });
    // This undoes a step over both channels while they are linked and should have the same level.
    // Once the link is undone too, a must be at -5 and b at 0.
    ask (tablet, [&] { stepBack(); });
    record (console, false);

    ASSERT_TRUE (stepBackTo (start));
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -5);
    EXPECT_EQ (b.GetFloat (kPropFaderLevel), 0);
}

TEST_F (UndoTest, AnIOMapWhoseFirstChangeIsUndoneMeanwhileLeadsBackToTheStart)
{
    const auto useDefault = [] (const ZTSrv_Client::Ptr& client, bool on)
    { ask (client, [&] { Root().SetBool (kPropIOMapUsingDefault, on); }); };
    useDefault (nullptr, true);
    undo.Clear();
    const int first = state();

    useDefault (tablet, false);
    record (console, true);
    // The console's step begins at false, which the tablet has set and then takes back. Undoing
    // the console's step must not bring that false back, since the switch began at true.
    useDefault (console, true);
    ask (tablet, [&] { stepBack(); });
    record (console, false);
    while (state() != first)
        ASSERT_EQ (stepBack(), DMixer::kStatusOk);
    EXPECT_TRUE (Root().GetBool (kPropIOMapUsingDefault));
}

TEST_F (UndoTest, WhatEndsWhereItBeganIsNoStep)
{
    const int start = state();
    // Two toggles cancel out and the second recording is empty, so neither adds a step.
    record (console, true);
    ask (console, [&] { b.SetBool (kPropMute, ! b.GetBool (kPropMute)); });
    ask (console, [&] { b.SetBool (kPropMute, ! b.GetBool (kPropMute)); });
    record (console, false);
    record (console, true);
    record (console, false);
    EXPECT_EQ (state(), start);

    EXPECT_EQ (post ("AddDevice", { { "type", 0 } }), 0);
    EXPECT_EQ (state(), start);
}

TEST_F (UndoTest, WhatAChangeBringsWithItIsNoStepOfItsOwn)
{
    const int start = state();
    a.SetBool (kPropStereo, ! a.GetBool (kPropStereo));
    EXPECT_EQ (state(), start + 1);

    // This lives to the end of the test, so the fader change after it isn't recorded.
    const StDisableUndo noRecords;
    a.SetFloat (kPropFaderLevel, -20);
    EXPECT_EQ (state(), start + 1);
}

TEST_F (UndoTest, AChannelThatWasHeardNowhereIsSoAgain)
{
    a.SetBool (kPropDirectOutputMonitorMixEnable, false);
    a.SetInt (kPropOutputDestination, 9);
    stepBack();
    EXPECT_EQ (a.GetInt (kPropOutputDestination), -1);
    EXPECT_FALSE (a.GetBool (kPropDirectOutputMonitorMixEnable));
}

TEST_F (UndoTest, UnlinkingAPairBringsBothChannelsBack)
{
    a.SetBool (kPropStereo, false);
    a.SetFloat (kPropFaderLevel, -3);
    b.SetFloat (kPropFaderLevel, -10);
    b.SetBool (kPropSoloSafe, true);
    b.SetBool (kPropIsolate, true);
    a.SetBool (kPropStereo, true);
    a.SetFloat (kPropFaderLevel, -5);

    // The first step takes back the -5 of the pair, the second the link. b must then have its own
    // -10, solo safe and isolate again, not what it had as half of a pair.
    stepBack();
    stepBack();
    EXPECT_FALSE (a.GetBool (kPropStereo));
    EXPECT_TRUE (b.GetBool (kPropSoloSafe) && b.GetBool (kPropIsolate));
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), -3);
    EXPECT_EQ (b.GetFloat (kPropFaderLevel), -10);
}

TEST_F (UndoTest, APresetsNameGoesWithIt)
{
    for (const auto* name : { "Voice", "Bass" })
        EXPECT_EQ (
            post ("SaveAsPreset",
                  { { "pluginName", "Channel Strip" }, { "path", pathOf (a) }, { "presetName", name } }),
            0);
    a.SetString (kPropPreset, "Voice");
    a.SetString (kPropPreset, "Deleted meanwhile");
    EXPECT_EQ (a.GetString (kPropPreset), "Voice");
    a.SetString (kPropPreset, "Bass");
    stepBack();
    EXPECT_EQ (a.GetString (kPropPreset), "Voice");
    stepForward();
    EXPECT_EQ (a.GetString (kPropPreset), "Bass");
}

TEST_F (UndoTest, SendsCanBeCopiedAndBroughtBackInOneStep)
{
    auto* send = a.FindChild (kSend, 0);
    ASSERT_NE (send, nullptr);
    a.SetFloat (kPropFaderLevel, -7);
    send->SetFloat (kPropGain, -40);
    const int start = state();

    // The fader level of -7 replaces the send's gain of -40, and this counts as one step.
    EXPECT_EQ (post ("CopyToSends", { { "send", 0 } }), 0);
    EXPECT_EQ (send->GetFloat (kPropGain), -7);
    EXPECT_EQ (state(), start + 1);
    stepBack();
    EXPECT_EQ (send->GetFloat (kPropGain), -40);
}

TEST_F (UndoTest, AWholeChannelThatChangesUnderAHandLeadsBackToTheStart)
{
    EXPECT_EQ (
        post ("SaveAsPreset",
              { { "pluginName", "Channel Strip" }, { "path", pathOf (b) }, { "presetName", "Voice" } }),
        0);
    EXPECT_EQ (post ("CopyChannel", { { "channelPath", pathOf (b) } }), 0);

    const std::pair<const char*, std::function<void()>> changes[] = {
        { "preset", [&] { a.SetString (kPropPreset, "Voice"); } },
        { "paste",
          [&] {
              post ("PasteChannel", { { "channelPaths", juce::Array<juce::var>{ pathOf (a) } } });
          } },
        { "link", [&] { a.SetBool (kPropStereo, true); } },
    };
    for (const auto& [name, change] : changes)
        for (const bool undoneMeanwhile : { false, true })
        {
            SCOPED_TRACE (std::string (name) + (undoneMeanwhile ? ", undone meanwhile" : ""));
            a.SetBool (kPropStereo, false);
            a.SetString (kPropPreset, {});
            a.SetFloat (kPropFaderLevel, -12);
            a.SetBool (kPropSolo, false);
            undo.Clear();
            const int start = state();

            record (console, true);
            fade (console, a, { -10, -5 });
            ask (console, [&] { a.SetBool (kPropSolo, true); });
            ask (tablet, change);
            EXPECT_EQ (state(), start + 1);
            if (undoneMeanwhile)
                ask (tablet, [&] { stepBack(); });
            // The console's hand goes on after the whole channel has changed under it. Its step
            // must still know the -12 and the solo that was off, whether or not the tablet's
            // change still stands.
            fade (console, a, { -3 });
            record (console, false);

            ASSERT_TRUE (stepBackTo (start));
            EXPECT_NEAR (a.GetFloat (kPropFaderLevel), -12, 0.001);
            EXPECT_FALSE (a.GetBool (kPropSolo) || a.GetBool (kPropStereo));
        }
}

/** Two hands meet at the same value, with the change of a whole object in between. */
TEST_F (UndoTest, AValueThatSomebodyElseHasSetBackLeadsBackToTheStart)
{
    const auto set = [&] (const ZTSrv_Client::Ptr& client, float level)
    { ask (client, [&] { a.SetFloat (kPropFaderLevel, level); }); };
    b.SetFloat (kPropFaderLevel, -9);
    post ("CopyChannel", { { "channelPath", pathOf (b) } });

    const std::function<void()> hands[] = {
        [&]
        {
            // b was copied at -9, so the paste takes a from -12 to -9. The console then sets -12,
            // where its recording began, and the tablet takes the paste back. The console seems to
            // have changed nothing, but the way back must still end at -12.
            ask (tablet,
                 [&] {
                     post ("PasteChannel", { { "channelPaths", juce::Array<juce::var>{ pathOf (a) } } });
                 });
            set (console, -12);
            ask (tablet, [&] { stepBack(); });
        },
        [&]
        {
            record (tablet, true);
            set (tablet, -10);
            ask (tablet,
                 [&] { Root().SetBool (kPropIOMapUsingDefault, ! Root().GetBool (kPropIOMapUsingDefault)); });
            set (tablet, -20);
            set (console, -10);
            record (tablet, false);
        },
        [&]
        {
            ask (console, [&] { a.SetFloat (kPropFaderLevelTapered, 0.4f); });
            record (tablet, true);
            set (tablet, 3);
            ask (tablet,
                 [&] { Root().SetBool (kPropIOMapUsingDefault, ! Root().GetBool (kPropIOMapUsingDefault)); });
            record (tablet, false);
        },
    };
    for (const auto& work : hands)
    {
        a.SetFloat (kPropFaderLevel, -12);
        undo.Clear();
        const int start = state();
        record (console, true);
        work();
        record (console, false);

        ASSERT_TRUE (stepBackTo (start));
        EXPECT_NEAR (a.GetFloat (kPropFaderLevel), -12, 0.001) << "case " << &work - hands;
    }
}

/** A cue has one source, which both hands change, each at another unit. */
TEST_F (UndoTest, WhatAllUnitsShareLeadsBackToTheStart)
{
    const auto cueOf = [] (CMxMixer& unit)
    {
        for (int i = 0; i < unit.NumChildrenOfType (kOutput); ++i)
            if (auto* output = unit.FindChild (kOutput, i); output->GetInt (kPropIOType) == DMixer::kIOCue)
                return output;
        // The cast gives both returns one type, as a lambda with a deduced type needs. Null means
        // that the unit has no cue.
        return static_cast<CMxBase*> (nullptr);
    };
    auto* first = cueOf (AddMixer (kMixerTypeCorvane));
    auto* second = cueOf (AddMixer (kMixerTypeCorvane));
    ASSERT_TRUE (first != nullptr && second != nullptr);
    first->SetInt (kPropMixInSource, 0);
    undo.Clear();
    const int start = state();

    record (console, true);
    record (tablet, true);
    // The console goes from 0 to 2 at the first unit, the tablet from 2 to 3 at the second. The
    // source is shared, so the first one reads 3, and undoing both steps must lead to 0 and not
    // stop at 2.
    ask (console, [&] { first->SetInt (kPropMixInSource, 2); });
    ask (tablet, [&] { second->SetInt (kPropMixInSource, 3); });
    record (tablet, false);
    record (console, false);
    EXPECT_EQ (first->GetInt (kPropMixInSource), 3);

    ASSERT_TRUE (stepBackTo (start));
    EXPECT_EQ (first->GetInt (kPropMixInSource), 0);
}

/** Nobody's step links them then, so an undo finds a pair where there was a single microphone. */
TEST_F (UndoTest, ALinkMadeAtTheUnitGivesNoMicrophoneWhatTheOtherOneHad)
{
    const auto linkAtUnit = [this] (bool link)
    {
        // The link leaves no step this way, so the undo below meets an older change that was made
        // to a single channel.
        const StDisableUndo noStep;
        a.SetAtUnit (kPropStereo, link, true);
    };
    for (auto* had : { &a, &b })
    {
        had->SetBool (kProp48VEnable, true);
        had->SetBool (kProp48VEnable, false);
        linkAtUnit (true);
        // This takes back the switching off at one channel. The two are a pair by now, and 48 V
        // would reach both, so it has to stay off.
        stepBack();
        EXPECT_FALSE (a.GetBool (kProp48VEnable));

        a.SetBool (kProp48VEnable, true);
        a.SetBool (kProp48VEnable, false);
        stepBack();
        EXPECT_TRUE (b.GetBool (kProp48VEnable)) << "the pair itself had it";
        a.SetBool (kProp48VEnable, false);
        linkAtUnit (false);
    }
}

/** His step joins the history after the link, and is undone while that stands. */
TEST_F (UndoTest, ALinkBesideAnOpenStepGivesNobodyWhatOneChannelHad)
{
    a.SetBool (kProp48VEnable, true);
    b.SetFloat (kPropFaderLevel, 6);
    const float ofLeft = a.GetFloat (kPropFaderLevel);
    record (tablet, true);
    ask (tablet, [&] { a.SetBool (kProp48VEnable, false); });
    fade (tablet, b, { -12 });
    ask (console, [&] { a.SetBool (kPropStereo, true); });
    fade (tablet, b, { -8 });
    record (tablet, false);

    // The step began with a and b apart, so undoing it may give the pair neither the 48 V of a nor
    // the level 6 of b. Both return to their own channels when the next step undoes the link.
    stepBack();
    EXPECT_FALSE (b.GetBool (kProp48VEnable));
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), ofLeft);
    stepBack();
    EXPECT_TRUE (a.GetBool (kProp48VEnable));
    EXPECT_FALSE (b.GetBool (kProp48VEnable));
    EXPECT_EQ (b.GetFloat (kPropFaderLevel), 6);

    // A pair that has had it gets it back, however often it was linked and taken apart.
    stepForward();
    a.SetBool (kProp48VEnable, true);
    a.SetBool (kPropStereo, false);
    stepBack();
    stepBack();
    stepForward();
    EXPECT_TRUE (a.IsStereo() && b.GetBool (kProp48VEnable));
}

TEST_F (UndoTest, LinkedPreampsGoBackToTheirOwnGains)
{
    ASSERT_TRUE (a.SupportsPreamp() && b.SupportsPreamp());
    a.SetFloat (kPropGain, 30);
    b.SetFloat (kPropGain, 28);
    b.SetBool (kProp48VEnable, true);
    a.SetBool (kPropStereo, true);
    for (const auto& [property, value] : { std::pair (kPropGain, 35.0f), { kPropGainTapered, 0.5f } })
    {
        // The gain is set at the preamp of a and has to reach b as well. What gain the tapered 0.5
        // makes isn't spelled out, so it is read back into both.
        a.FindChild (kPreamp, 0)->SetFloat (property, value);
        const float both = a.GetFloat (kPropGain);
        EXPECT_EQ (b.GetFloat (kPropGain), both);

        stepBack();
        EXPECT_EQ (a.GetFloat (kPropGain), 30);
        EXPECT_EQ (b.GetFloat (kPropGain), 30) << "as the link has made it";
        stepForward();
        EXPECT_EQ (a.GetFloat (kPropGain), both);
        EXPECT_EQ (b.GetFloat (kPropGain), both);
        stepBack();
    }

    // Now the link goes, and b gets back the 28 and the 48 V that it had alone.
    stepBack();
    EXPECT_FALSE (a.GetBool (kPropStereo) || a.GetBool (kProp48VEnable));
    EXPECT_EQ (b.GetFloat (kPropGain), 28);
    EXPECT_TRUE (b.GetBool (kProp48VEnable));
}

TEST_F (UndoTest, LinkingKeepsTheDiskMonitoringForUndo)
{
    b.SetFloat (kPropLLMDiskTrimLevel, -9);
    b.SetBool (kPropLLMDiskMix, true);
    // The link is the latest step, so one undo takes back that alone and must restore the disk
    // trim and mix that b had before it.
    a.SetBool (kPropStereo, true);

    stepBack();
    EXPECT_EQ (b.GetFloat (kPropLLMDiskTrimLevel), -9);
    EXPECT_TRUE (b.GetBool (kPropLLMDiskMix));
}
} // namespace
