/*
 * Checks the rules by which an input channel stores its properties and passes them on. A set may
 * be limited, refused, turned into a second property such as the fader position, shared with the
 * other half of a stereo pair, or spread to the other channels and mixers by flags. Listeners and
 * the XML state are checked against what was stored in the end. The tests set a property at one
 * channel and read it at another, so the order of the steps within a test matters.
 */
#include "mixer/TestEngine.h"

using namespace DMixer;

// Two neighbouring inputs: once linked, first is the left and second the right channel. The mixer
// has to be declared before them, as both are looked up in it during construction.
class Inputs : public TestEngine
{
protected:
    CMxMixer& mixer = AddMixer (kMixerTypeKelmoor);
    CMxInput& first = Input (mixer, 0);
    CMxInput& second = Input (mixer, 1);
};

TEST_F (Inputs, ComeFromTheFactorySession)
{
    EXPECT_EQ (mixer.NumChildrenOfType (kAuxBus), 2);
    EXPECT_GT (mixer.NumChildrenOfType (kInput), 10);
    EXPECT_EQ (first.GetString (kPropName), "ANALOG 1");
    EXPECT_TRUE (first.SupportsPreamp());
    EXPECT_EQ (first.GetFloat (kPropGain), 10.0f);
    EXPECT_EQ (first.NumChildrenOfType (kSend), 6);
    EXPECT_EQ (first.NumChildrenOfType (kPreamp), 1);
    EXPECT_TRUE (first.GetBool (kPropActive));
}

TEST_F (Inputs, LevelsAndPositionsFollowEachOther)
{
    // In the range tested here a dB is 1/55 of the fader's way: 0 dB is at 43/55 = 0.7818, -6 dB
    // at 37/55 = 0.6727, and the top at 12 dB.
    first.SetFloat (kPropFaderLevelTapered, 0.7818182f);
    EXPECT_NEAR (first.GetFloat (kPropFaderLevel), 0, 1e-4);
    first.SetFloat (kPropHP1SendLevel, -6);
    EXPECT_NEAR (first.GetFloat (kPropHP1SendLevelTapered), 0.6727273, 1e-6);

    first.SetFloat (kPropGain, 5); // below the lowest gain of a preamp
    // The gain is limited to 10 to 65 dB without an error, and its position follows the limited
    // value: 10 dB is 0 and 65 dB is 1.
    EXPECT_EQ (first.GetFloat (kPropGain), 10.0f);
    EXPECT_EQ (first.GetFloat (kPropGainTapered), 0.0f);
    first.SetFloat (kPropGainTapered, 1);
    EXPECT_EQ (first.GetFloat (kPropGain), 65.0f);
}

TEST_F (Inputs, LinkingCopiesAndUnlinkingResets)
{
    first.SetFloat (kPropFaderLevel, -10);
    second.SetBool (kPropMute, true);
    first.SetFloat (kPropGain, 31);
    first.SetBool (kPropLowCut, true);
    first.SetBool (kPropPhaseInvert, true);
    // Linking makes the left channel the model: the right one takes over its preamp settings and
    // fader and is no longer active by itself. The two pans go fully left and right.
    first.SetBool (kPropStereo, true);
    EXPECT_EQ (second.GetFloat (kPropGain), 31.0f);
    EXPECT_TRUE (second.GetBool (kPropLowCut));
    EXPECT_TRUE (second.GetBool (kPropPhaseInvert));
    EXPECT_TRUE (second.IsStereo());
    EXPECT_FALSE (second.GetBool (kPropActive));
    EXPECT_EQ (second.GetFloat (kPropFaderLevel), -10.0f);
    EXPECT_EQ (first.GetFloat (kPropPan), -1.0f);
    EXPECT_EQ (first.GetFloat (kPropPan2), 1.0f);

    second.SetBool (kPropStereo, false); // the left channel takes the pair apart
    EXPECT_FALSE (first.IsStereo());
    EXPECT_TRUE (second.GetBool (kPropActive));
    // After unlinking, the right channel gets neither the pair's -10 dB nor its own old mute back
    // but starts from 0 dB and unmuted. The left one keeps its fader, and only its pan returns to
    // the centre.
    EXPECT_EQ (second.GetFloat (kPropFaderLevel), 0.0f);
    EXPECT_FALSE (second.GetBool (kPropMute));
    EXPECT_EQ (first.GetFloat (kPropFaderLevel), -10.0f);
    EXPECT_EQ (first.GetFloat (kPropPan), 0.0f);
}

/** One of them may be a ribbon microphone. */
TEST_F (Inputs, APairHasPhantomPowerWhenBothMicrophonesHadIt)
{
    // Eight rounds: each mix of the two switches, linked once from either side. Each round ends
    // unlinked, so the next can set the switches one by one again.
    for (const bool left : { false, true })
        for (const bool right : { false, true })
            for (auto* asked : { &first, &second })
            {
                first.SetBool (kProp48VEnable, left);
                second.SetBool (kProp48VEnable, right);
                asked->SetBool (kPropStereo, true);
                // Only true and true gives true. Were one side enough, linking would put voltage
                // on a microphone that had none before.
                for (auto* channel : { &first, &second })
                    EXPECT_EQ (channel->GetBool (kProp48VEnable), left && right) << left << right;

                asked->SetBool (kProp48VEnable, true); // one press is for both
                EXPECT_TRUE (first.GetBool (kProp48VEnable) && second.GetBool (kProp48VEnable));
                asked->SetBool (kPropStereo, false);
                // The right channel must not keep the power that it got as half of a pair.
                EXPECT_FALSE (second.GetBool (kProp48VEnable));
            }
}

TEST_F (Inputs, WhatIsSetAtTheRightChannelIsSetAtThePair)
{
    int heard = 0;
    std::uint64_t id;
    const auto listen = [] (Property, const PropValue&, void* context, CMxObject*) -> Status
    {
        ++*static_cast<int*> (context);
        return kStatusOk;
    };
    second.SetPropertyChangeCallback (kPropStereo, listen, &heard, id);
    // The link was made at the left channel, yet a listener at the right one has to hear of it,
    // and just once.
    first.SetBool (kPropStereo, true);
    EXPECT_EQ (heard, 1);
    // One table of floats serves all types: integers and switches are converted below. Each
    // property goes back to its default within its round, so that, for example, the IO type does
    // not affect the gain that is tried next.
    const std::pair<Property, float> values[] = {
        { kPropIOType, kIOLine }, { kPropGain, 31 },
        { kPropPad, 1 },          { kPropLowCut, 1 },
        { kPropPhaseInvert, 1 },  { kPropImpedance, 3 },
        { kPropFaderLevel, -7 },  { kPropMute, 1 },
        { kPropSolo, 1 },         { kPropPan, 0.5f },
        { kPropPan2, -0.25f },    { kPropHP3SendLevel, -3 },
        { kPropAux1Bypass, 1 },   { kPropDelayCompGroup, 2 },
        { kPropIsolate, 1 },      { kPropDirectOutputMonitorMixEnable, 0 }
    };
    for (const auto& [property, value] : values)
    {
        const bool isFloat = g_PropertyDescriptions[property].type == kPTFloat;
        const auto wanted = isFloat ? PropValue::FromFloat (value) : PropValue::FromInt ((int) value);
        // The sum reads integers and switches alike, as long as the getter of the wrong type gives
        // 0. The copy p is there because C++17 lambdas cannot capture a structured binding by
        // reference.
        const auto read = [&, p = property] (CMxInput& input)
        { return isFloat ? input.GetFloat (p) : (float) (input.GetInt (p) + input.GetBool (p)); };
        EXPECT_EQ (second.Set (property, wanted), kStatusOk);
        EXPECT_EQ (read (first), value) << PropertyToCStr (property);
        EXPECT_EQ (read (second), value) << PropertyToCStr (property);

        heard = 0;
        second.SetPropertyChangeCallback (property, listen, &heard, id);
        // The way back is tested from the left: a reset there must reach listeners at the right. A
        // table value equal to its default might leave nothing to hear.
        first.Set (property, {}, kSetDefault);
        EXPECT_GT (heard, 0) << PropertyToCStr (property);
    }

    // Some properties stay separate within a pair. A shared latency would let the right channel's
    // 0 wipe out the 64 of the left.
    second.SetString (kPropName, "Overhead right");
    EXPECT_NE (first.GetString (kPropName), "Overhead right");
    first.SetInt (kPropLatency, 64);
    second.SetInt (kPropLatency, 0); // it has no plug-ins
    EXPECT_EQ (first.GetInt (kPropLatency), 64);
}

TEST_F (Inputs, TheRightChannelOfAPairHasTheNextOutput)
{
    auto& corvane = AddMixer (kMixerTypeCorvane);
    auto &left = Input (corvane, 0), &right = Input (corvane, 1);
    left.SetBool (kPropStereo, true);
    // A pair starts at an even output, whichever half is asked: 15 at the right becomes 14 for the
    // left and 15 for the right. -1 has no neighbour and stands for both.
    for (const auto& [asked, output, ofLeft] :
         { std::tuple (&left, 8, 8), { &right, 12, 12 }, { &right, 15, 14 }, { &right, -1, -1 } })
    {
        EXPECT_EQ (asked->SetInt (kPropOutputDestination, output), kStatusOk);
        EXPECT_EQ (left.GetInt (kPropOutputDestination), ofLeft);
        EXPECT_EQ (right.GetInt (kPropOutputDestination), ofLeft == -1 ? -1 : ofLeft + 1);
    }

    // Older sessions have pairs whose halves differ.
    left.SetInt (kPropOutputDestination, 8);
    auto half = right.ToXml();
    for (const auto& [property, text] :
         { std::pair (kPropOutputDestination, "14"), { kPropDirectOutputMonitorMixEnable, "0" } })
        half->getChildByAttribute ("id", PropertyToCStr (property))->getFirstChildElement()->setText (text);
    // The saved half says 14 and off, but in a linked pair the left channel decides: its 8 makes
    // the right one 9, and the switch stays on.
    EXPECT_EQ (right.FromXml (*half, false, 0), kStatusOk);
    EXPECT_EQ (right.GetInt (kPropOutputDestination), 9);
    EXPECT_TRUE (right.GetBool (kPropDirectOutputMonitorMixEnable));
}

TEST_F (Inputs, AnInstrumentIsLinkedWithNobody)
{
    auto& corvane = AddMixer (kMixerTypeCorvane);
    auto &guitar = Input (corvane, 0), &microphone = Input (corvane, 1);
    microphone.SetFloat (kPropGain, 40);
    guitar.SetBool (kPropHiZ, true);
    for (auto* asked : { &guitar, &microphone })
    {
        // Asking for the link is no error, but nothing happens, whichever of the two has the
        // instrument. The gain of 40 checked below shows that nothing was copied before the link
        // was refused.
        EXPECT_EQ (asked->SetBool (kPropStereo, true), kStatusOk);
        EXPECT_FALSE (guitar.IsStereo() || microphone.IsStereo());
    }
    EXPECT_EQ (microphone.GetFloat (kPropGain), 40.0f);
}

TEST_F (Inputs, ChangesForAllReachEveryUnitOnce)
{
    auto& other = Input (AddMixer (kMixerTypeKelmoor), 3);
    other.SetFloat (kPropFaderLevelTapered, 0.95f);
    first.SetFloat (kPropFaderLevelTapered, 0.5f);
    second.SetFloat (kPropFaderLevelTapered, 0.3f);

    // The relative change is the step from 0.5 to 0.6, not the new position: 0.3 becomes 0.4, and
    // 0.95 in the other mixer stops at 1.0, which is 12 dB.
    first.SetFloat (kPropFaderLevelTapered, 0.6f, kSetOthersToo | kSetRelative);
    EXPECT_NEAR (second.GetFloat (kPropFaderLevelTapered), 0.4, 1e-6);
    EXPECT_EQ (other.GetFloat (kPropFaderLevelTapered), 1.0f);
    EXPECT_EQ (other.GetFloat (kPropFaderLevel), 12.0f);

    first.SetFloat (kPropFaderLevel, -20, kSetOthersToo); // levels in dB are for one channel
    EXPECT_NEAR (second.GetFloat (kPropFaderLevelTapered), 0.4, 1e-6);

    Input (mixer, 2).SetBool (kPropStereo, true);
    Input (mixer, 2).SetFloat (kPropFaderLevelTapered, 0.5f);
    second.SetFloat (kPropFaderLevelTapered, 0.5f, kSetOthersToo | kSetRelative);
    // The step is 0.4 to 0.5, so the pair goes from 0.5 to 0.6. Were both halves moved on their
    // own, it would be counted twice and end at 0.7.
    EXPECT_NEAR (Input (mixer, 2).GetFloat (kPropFaderLevelTapered), 0.6, 1e-6) << "as one channel";
}

TEST_F (Inputs, UnlinkingAllPairsLeavesSingleChannelsAlone)
{
    auto& pair = Input (mixer, 2);
    pair.SetBool (kPropStereo, true);
    first.SetFloat (kPropPan, 0.5f);
    second.SetFloat (kPropFaderLevel, -10);
    // Unlinking resets pan and fader, so single channels must be left out or they would lose 0.5
    // and -10. The second round asks a single channel when no pair is left here.
    for (auto* asked : { &pair, &first })
    {
        asked->SetBool (kPropStereo, false, kSetOthersToo);
        EXPECT_FALSE (pair.IsStereo());
        EXPECT_EQ (first.GetFloat (kPropPan), 0.5f);
        EXPECT_EQ (second.GetFloat (kPropFaderLevel), -10.0f);
    }
    first.SetBool (kPropStereo, true, kSetOthersToo);
    EXPECT_TRUE (pair.IsStereo());
}

TEST_F (Inputs, ListenersHearWhatWasStored)
{
    // Used only to name the last input if the search by type finds no talkback microphone.
    auto& talkback = Input (mixer, static_cast<unsigned> (mixer.NumChildrenOfType (kInput) - 1));
    CMxInput* mic = nullptr;
    for (unsigned i = 0; i < static_cast<unsigned> (mixer.NumChildrenOfType (kInput)); ++i)
        if (Input (mixer, i).GetIOType() == kIOTalkbackMic)
            mic = &Input (mixer, i);
    ASSERT_NE (mic, nullptr) << talkback.GetString (kPropName);

    // Starts at -1 so that a call with 0 differs from no call at all.
    int heard = -1;
    std::uint64_t id;
    const auto listen = [] (Property, const PropValue& value, void* context, CMxObject*) -> Status
    {
        *static_cast<int*> (context) = value.GetInt();
        return kStatusOk;
    };
    mic->SetPropertyChangeCallback (kPropSolo, listen, &heard, id);
    EXPECT_EQ (mic->SetBool (kPropSolo, true), kStatusOk);
    // The set is accepted, yet the listener reads 0 and not the 1 that was asked for.
    EXPECT_EQ (heard, 0);

    // Unlike a gain, which is limited, an output or group out of range is refused with an error.
    EXPECT_EQ (first.SetInt (kPropOutputDestination, 24), kStatusOutOfRange);
    EXPECT_EQ (first.SetInt (kPropDelayCompGroup, 32), kStatusOutOfRange);
}

TEST_F (Inputs, StateSurvivesASession)
{
    first.SetFloat (kPropGain, 33);
    first.SetFloat (kPropHP2SendLevel, -3);
    first.SetBool (kPropLowCut, true);
    first.SetBool (kPropSoloSafe, true);
    const auto saved = first.ToXml();

    auto& fresh = Input (AddMixer (kMixerTypeKelmoor), 0);
    // Switched on beforehand to show that loading turns it off, though it was on when saved;
    // otherwise a plain default would pass, too.
    fresh.SetBool (kPropSoloSafe, true);
    EXPECT_EQ (fresh.FromXml (*saved, false, 0), kStatusOk);
    EXPECT_EQ (fresh.GetFloat (kPropGain), 33.0f);
    EXPECT_EQ (fresh.GetFloat (kPropHP2SendLevel), -3.0f);
    EXPECT_TRUE (fresh.GetBool (kPropLowCut));
    EXPECT_FALSE (fresh.GetBool (kPropSoloSafe));
    // The position has to follow the loaded gain: 33 dB is above the lowest 10 dB, so it cannot be
    // 0.
    EXPECT_GT (fresh.GetFloat (kPropGainTapered), 0.0f);
}
