#include "commands/UndoSteps.h"

namespace
{
class PasteTest : public UndoSteps
{
};

TEST_F (PasteTest, APastedChannelKeepsItsSocket)
{
    a.SetFloat (kPropFaderLevel, -7);
    a.SetBool (kPropMute, true);
    b.SetFloat (kPropFaderLevel, 0);
    a.SetString (kPropName, "Voice");
    b.SetString (kPropName, "Bass");
    a.SetFloat (kPropGain, 25);
    b.SetFloat (kPropGain, 33);
    const int socket = b.GetInt (kPropFWSynchIn);

    EXPECT_EQ (post ("PasteChannel", { { "channelPaths", juce::Array<juce::var>{ pathOf (b) } } }), -4);
    EXPECT_EQ (post ("CopyChannel", { { "channelPath", pathOf (a) } }), 0);
    EXPECT_EQ (post ("PasteChannel", { { "channelPaths", juce::Array<juce::var>{ pathOf (b) } } }), 0);
    EXPECT_EQ (b.GetFloat (kPropFaderLevel), -7);
    EXPECT_TRUE (b.GetBool (kPropMute));
    EXPECT_EQ (b.GetInt (kPropFWSynchIn), socket);
    EXPECT_EQ (b.GetString (kPropName), "Bass");
    EXPECT_EQ (b.GetFloat (kPropGain), 33);

    stepBack();
    EXPECT_EQ (b.GetFloat (kPropFaderLevel), 0);
    EXPECT_FALSE (b.GetBool (kPropMute));

    juce::Array<juce::var> manyTimes;
    manyTimes.insertMultiple (0, pathOf (b), 1000);
    const int before = state();
    EXPECT_EQ (post ("PasteChannel", { { "channelPaths", manyTimes } }), 0);
    EXPECT_EQ (state(), before + 1);

    b.SetFloat (kPropFaderLevel, 0);
    ASSERT_EQ (post ("ToXML", { { "path", pathOf (a) } }), 0);
    EXPECT_EQ (post ("FromXML", { { "path", pathOf (b) }, { "xml", result["xml"] } }), 0);
    EXPECT_EQ (b.GetFloat (kPropFaderLevel), -7);
    EXPECT_EQ (b.GetInt (kPropFWSynchIn), socket);
}

TEST_F (PasteTest, AClientPastesWhatItHasCopiedItself)
{
    const auto paste = [this]
    {
        return post ("PasteChannel",
                     { { "channelPaths", juce::Array<juce::var>{ pathOf (Input (*mixer, 4)) } } });
    };
    const auto pasted = [this] { return Input (*mixer, 4).GetFloat (kPropFaderLevel); };
    fade (nullptr, a, { -7 });
    fade (nullptr, b, { -9 });

    ask (console, [&] { post ("CopyChannel", { { "channelPath", pathOf (a) } }); });
    ask (tablet, [&] { post ("CopyChannel", { { "channelPath", pathOf (b) } }); });
    ask (console, [&] { EXPECT_EQ (paste(), 0); });
    EXPECT_EQ (pasted(), -7);
    ask (std::make_shared<ZTSrv_Client>(), [&] { EXPECT_EQ (paste(), 0); });
    EXPECT_EQ (pasted(), -9) << "a script, which has copied with another connection, gets the last copy";
}

TEST_F (PasteTest, WhatAPasteLeavesAloneStaysInAnOpenStepWhenThePasteIsUndone)
{
    const auto name = a.GetString (kPropName);
    const int start = state();
    post ("CopyChannel", { { "channelPath", pathOf (b) } });
    ask (tablet,
         [&] {
             post ("PasteChannel", { { "channelPaths", juce::Array<juce::var>{ pathOf (a) } } });
         });
    record (console, true);
    ask (console,
         [&]
         {
             a.SetString (kPropName, "Kick");
             a.SetBool (kPropTalkbackEnabled, true);
             a.SetBool (kPropIsolate, true);
         });
    ask (tablet, [&] { stepBack(); });
    record (console, false);

    ASSERT_TRUE (stepBackTo (start));
    EXPECT_EQ (a.GetString (kPropName), name);
    EXPECT_FALSE (a.GetBool (kPropTalkbackEnabled) || a.GetBool (kPropIsolate));
}

TEST_F (PasteTest, PastingOverAPairCanBeUndoneOnBothChannels)
{
    a.SetBool (kPropStereo, true);
    b.SetFloat (kPropFaderLevel, -42);
    ASSERT_EQ (post ("CopyChannel", { { "channelPath", pathOf (Input (*mixer, 2)) } }), 0);
    const juce::Array<juce::var> pair{ pathOf (b), pathOf (a) };
    ASSERT_EQ (post ("PasteChannel", { { "channelPaths", pair } }), 0);
    ASSERT_NE (b.GetFloat (kPropFaderLevel), -42);

    stepBack();
    for (auto* channel : { &a, &b })
        EXPECT_EQ (channel->GetFloat (kPropFaderLevel), -42);
}

TEST_F (PasteTest, APastedMixLeavesTheSidesOfAPairWhereTheyAre)
{
    auto& pair = Input (*mixer, 2);
    pair.SetBool (kPropStereo, true);
    a.SetFloat (kPropPan, 0.25f);
    for (const auto& [from, to] : { std::pair (&a, &pair), { &pair, &a } })
    {
        ASSERT_EQ (post ("CopyChannel", { { "channelPath", pathOf (*from) } }), 0);
        ASSERT_EQ (post ("PasteChannel", { { "channelPaths", juce::Array<juce::var>{ pathOf (*to) } } }), 0);
        EXPECT_EQ (a.GetFloat (kPropPan), 0.25f);
        EXPECT_EQ (pair.GetFloat (kPropPan), -1);
        EXPECT_EQ (pair.GetFloat (kPropPan2), 1);
    }
}

TEST_F (PasteTest, APastedMixBringsWhatItsNewChannelCanHave)
{
    auto &corvane = AddMixer (kMixerTypeCorvane), &another = AddMixer (kMixerTypeCorvane);
    auto &source = Input (corvane, 0), &neighbour = Input (corvane, 1), &elsewhere = Input (another, 0);
    source.SetInt (kPropOutputDestination, 9);
    neighbour.SetInt (kPropOutputDestination, 12);
    auto &pair = Input (another, 2), &line = Input (another, 6);
    pair.SetBool (kPropStereo, true);
    source.SetBool (kPropPhaseInvert, true);

    ASSERT_EQ (post ("CopyChannel", { { "channelPath", pathOf (source) } }), 0);
    const juce::Array<juce::var> targets{ pathOf (neighbour), pathOf (elsewhere), pathOf (pair),
                                          pathOf (line) };
    ASSERT_EQ (post ("PasteChannel", { { "channelPaths", targets } }), 0);
    EXPECT_EQ (neighbour.GetInt (kPropOutputDestination), 12);
    EXPECT_EQ (elsewhere.GetInt (kPropOutputDestination), 9);
    EXPECT_EQ (pair.GetInt (kPropOutputDestination), -1) << "no pair begins with a second output";
    EXPECT_TRUE (pair.GetBool (kPropPhaseInvert));
    EXPECT_FALSE (line.GetBool (kPropPhaseInvert)) << "it has no switch for that";
}
} // namespace
