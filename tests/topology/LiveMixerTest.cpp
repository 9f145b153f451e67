/*
 * Runs mixers inside an engine and checks which channels, names and routes they report as sample
 * rate, optical ports, cue buses, surround mode and connection change. The LiveMixers tests add
 * mixers through TestEngine, set properties and then question the model behind GetTopology. The
 * OnlineMixers tests give units to the driver of a RunningEngine before they start it, then look
 * at the mixers that came online. Sample rate and connection mode are set on the root, not on a
 * mixer, so they have to be set before the question that depends on them.
 */
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeTalvikBase.h"
#include "mixer/TestEngine.h"
#include "root/RunningEngine.h"

#include <gtest/gtest.h>

using namespace DMixer;

namespace
{

/** Mixers in their factory state, without any unit. */
class LiveMixers : public TestEngine
{
protected:
    // Input and output port are set apart, so a mixer can receive one optical format while it
    // sends another.
    static CMxMixer& AddMixerWithPorts (int typeId, int opticalInput, int opticalOutput)
    {
        auto& mixer = AddMixer (typeId);
        mixer.SetInt (kPropTOSLINKType, opticalInput);
        mixer.SetInt (kPropTOSLINKOutputType, opticalOutput);
        return mixer;
    }
};

// Derives the count from the length lost when the word is removed: "'kInput'" has 8 characters
// with its quotes, so a text that gets 24 shorter held it 3 times. The word must not be empty, or
// the division would be by zero.
int countOccurrences (const juce::String& text, const juce::String& word)
{
    return (text.length() - text.replace (word, {}).length()) / word.length();
}

struct CountCase
{
    int rate;
    ObjectType direction;
    IOType type;
    int count;
};

} // namespace

TEST_F (LiveMixers, HaveTheChannelsOfTheirModelAtEachRate)
{
    // Each row is a model, its two optical port types and the counts expected with them. Model 14
    // stands here twice: with both ports at 3 its ADAT inputs halve as the rate doubles, from 8 at
    // 48 kHz to 4 at 96 kHz and 2 at 192 kHz, while with both ports at 2 it has none.
    const struct
    {
        int typeId, opticalInput, opticalOutput;
        std::vector<CountCase> counts;
    } models[] = {
        { 0,
          2,
          2,
          { { 192000, kInput, kIOAdat, 4 },
            { 192000, kInput, kIOVirtual, 0 },
            { 192000, kOutput, kIOVirtual, 8 },
            { 48000, kOutput, kIOHeadphone, 2 } } },
        { 4, 2, 2, { { 176400, kOutput, kIOVirtual, 0 }, { 48000, kOutput, kIOHeadphone, 0 } } },
        { 1,
          2,
          2,
          { { 192000, kInput, kIOLine, 16 },
            { 192000, kInput, kIODigital, 2 },
            { 48000, kInput, kIOAdat, 0 } } },
        { 14,
          3,
          3,
          { { 48000, kInput, kIOAdat, 8 },
            { 96000, kInput, kIOAdat, 4 },
            { 192000, kInput, kIOAdat, 2 },
            { 96000, kOutput, kIOAdat, 8 },
            { 192000, kOutput, kIOAdat, 4 },
            { 48000, kInput, kIODigital, 0 } } },
        { 14,
          2,
          2,
          { { 192000, kInput, kIODigital, 0 },
            { 192000, kOutput, kIODigital, 2 },
            { 48000, kInput, kIOAdat, 0 } } },
        { 5,
          3,
          2,
          { { 176400, kInput, kIOAdat, 4 },
            { 48000, kOutput, kIOAdat, 0 },
            { 48000, kOutput, kIODigital, 2 } } },
        { 7,
          3,
          3,
          { { 88200, kInput, kIOAdat, 4 },
            { 192000, kInput, kIOAdat, 2 },
            { 48000, kOutput, kIOAdat, 0 },
            { 48000, kOutput, kIODigital, 2 },
            { 48000, kInput, kIOTalkbackMic, 1 } } },
        { 2, 2, 2, { { 48000, kInput, kIOTalkbackMic, 0 }, { 48000, kInput, kIODigital, 2 } } },
        { 9,
          2,
          2,
          { { 176400, kInput, kIOAdat, 4 }, { 48000, kOutput, kIOLine, 6 }, { 48000, kInput, kIOMic, 6 } } },
    };

    for (const auto& model : models)
    {
        auto& mixer = AddMixerWithPorts (model.typeId, model.opticalInput, model.opticalOutput);
        // Each row adds a further mixer to the same engine, so the talkback master is set to the
        // order this mixer was given, not to a constant. Model 7 is then expected to count one
        // talkback input.
        mixer.SetInt (kPropTalkbackMaster, mixer.GetInt (kPropMultiUnitOrder));

        for (const auto& c : model.counts)
        {
            // The cases of a row move through several rates on one mixer, so the rate is set again
            // before each count.
            Root().SetSampleRate (c.rate);
            EXPECT_EQ (mixer.GetTopology()->ChannelCount (&mixer, c.direction, c.type), c.count)
                << "type " << model.typeId << " at " << c.rate << ", "
                << (c.direction == kInput ? "input" : "output") << " type " << c.type;
        }
    }
}

TEST_F (LiveMixers, LoseTheSecondCueToTheAlternateMonitorButNotTheFirst)
{
    auto& first = AddMixer (kMixerTypeKelmoor);
    auto& second = AddMixer (kMixerTypeKelmoor);
    const auto cuesOf = [] (CMxMixer& mixer)
    { return mixer.GetTopology()->ChannelCount (&mixer, kOutput, kIOCue); };

    // The property holds the number asked for, ChannelCount the number the mixer really offers:
    // both ask for 4, but the first mixer gets only 2.
    first.SetInt (kPropCueBusCount, 4);
    second.SetInt (kPropCueBusCount, 4);
    EXPECT_EQ (cuesOf (first), 2);
    EXPECT_EQ (cuesOf (second), 4);

    // Looks the output up by its hardware channel, so the test does not depend on the order in
    // which the outputs were created.
    for (int i = 0; i < first.NumChildrenOfType (kOutput); ++i)
    {
        auto* output = first.FindChild (kOutput, static_cast<unsigned> (i));
        if (output->GetInt (kPropSynchOut) == kSyncOutLine34)
            output->SetBool (kPropAltMonEnabled, true);
    }
    EXPECT_EQ (cuesOf (first), 1);

    // The alternate monitor is still on here. Asking for 1 gives 1 and asking for 0 gives 0, so
    // the alternate monitor sets an upper limit and does not force a cue on.
    for (const int chosen : { 1, 0 })
    {
        first.SetInt (kPropCueBusCount, chosen);
        EXPECT_EQ (cuesOf (first), chosen);
    }
}

TEST_F (LiveMixers, RouteOnlyWhatTheirOpticalPortCarries)
{
    // The two ports carry different formats, so an answer taken from the wrong direction would
    // show.
    auto& mixer = AddMixerWithPorts (kMixerTypeDastrel, kOpticalSPDIF, kOpticalADAT);
    const auto& model = *mixer.GetTopology();

    // With false as the fourth argument the answer follows the input port, which carries S/PDIF;
    // with true it follows the output port, which carries ADAT.
    EXPECT_TRUE (model.IsChannelShownForIORoute (&mixer, kIODigital, 1, false, false));
    EXPECT_FALSE (model.IsChannelShownForIORoute (&mixer, kIOAdat, 1, false, false));
    EXPECT_FALSE (model.IsChannelShownForIORoute (&mixer, kIODigital, 1, true, false));
    EXPECT_TRUE (model.IsChannelShownForIORoute (&mixer, kIOAdat, 1, true, false));
    EXPECT_FALSE (model.SupportsClockSource (2, &mixer));
    EXPECT_TRUE (model.SupportsClockSource (3, &mixer));

    unsigned inputs = 0, outputs = 0;
    model.CurrentModeASIOChannelCountMaster (&mixer, &inputs, &outputs);
    EXPECT_EQ (inputs, 24u);
    EXPECT_EQ (outputs, 48u);
}

TEST_F (LiveMixers, DescribeTheirDriverChannels)
{
    auto& mixer = AddMixerWithPorts (kMixerTypeKelmoor, kOpticalSPDIF, kOpticalADAT);
    const auto& model = *mixer.GetTopology();
    Root().SetSampleRate (48000);

    // Serves the questions that must succeed. EXPECT_EQ does not leave the lambda, so a value
    // comes back even after a wrong status; the two calls that have to fail are therefore made
    // directly further down.
    const auto ask = [&] (unsigned channel, Property property)
    {
        PropValue value;
        EXPECT_EQ (model.GetDefaultASIOChannelInfo (&mixer, kZTK2Input, channel, property, value), kStatusOk);
        return value;
    };
    EXPECT_EQ (ask (0, kPropName).GetString(), "MIC/LINE/HIZ 1");
    // A channel that the port does not carry keeps its number and only turns inactive: channel 8
    // is off, while 17 behind it is on.
    EXPECT_EQ (ask (17, kPropDriverRouteChanIndex).GetInt(), 2);
    EXPECT_TRUE (ask (17, kPropActive).GetBool());
    EXPECT_FALSE (ask (8, kPropActive).GetBool()) << "ADAT 1 behind a port that carries S/PDIF";
    // A channel number past the named ones is no error: the call still returns kStatusOk, with
    // "N/A" as the name and the channel inactive.
    EXPECT_EQ (ask (24, kPropName).GetString(), "N/A");
    EXPECT_FALSE (ask (24, kPropActive).GetBool());

    PropValue value;
    // The two refusals differ: a property this call does not answer gives kStatusUnknownProperty,
    // a null mixer gives kStatusStopRestoring.
    EXPECT_EQ (model.GetDefaultASIOChannelInfo (&mixer, kZTK2Input, 0, kPropGain, value),
               kStatusUnknownProperty);
    EXPECT_EQ (model.GetDefaultASIOChannelInfo (nullptr, kZTK2Input, 0, kPropName, value),
               kStatusStopRestoring);
}

TEST_F (LiveMixers, ListSurroundChannelsFirstInTheOrderOfTheFormat)
{
    // The tables changed below belong to the factory's own model, not to a copy. kSurroundStereo
    // comes last in the list, so they stand in the regular order again when the test ends.
    auto& model = dynamic_cast<MixerTypeTalvikBase&> (*MixerFactory::get().GetMixerType (kMixerTypeTalvik4));
    const auto& sibling = *MixerFactory::get().GetMixerType (kMixerTypeTalvik8);
    const auto firstRoutes = [] (const MixerTypeBase& type)
    {
        // Nine rows are enough: the widest format, kSurround71, fills eight, and the ninth shows
        // where the remaining outputs go on.
        int count = 0;
        const auto* rows = type.GetCurrentRouteTable (48000, 0, kZTK2Output, &count);
        juce::StringArray names;
        for (int i = 0; i < 9; ++i)
            names.add (rows[i].name);
        return names.joinIntoString (", ");
    };
    // Has to outlive formats, whose last entry keeps a pointer into this string.
    const juce::String regular ("MON L, MON R, LINE 1, LINE 2, LINE 3, LINE 4, LINE 5, LINE 6, LINE 7");

    const std::pair<int, const char*> formats[] = {
        { kSurround21, "MON L (L), MON R (R), LINE 2 (SUB), LINE 1, LINE 3, LINE 4, LINE 5, LINE 6, LINE 7" },
        { kSurroundLCRS,
          "MON L (L), MON R (R), LINE 1 (C), LINE 3 (S), LINE 2, LINE 4, LINE 5, LINE 6, LINE 7" },
        { kSurroundQuad,
          "MON L (L), MON R (R), LINE 3 (Ls), LINE 4 (Rs), LINE 1, LINE 2, LINE 5, LINE 6, LINE 7" },
        { kSurround71, "MON L (L), MON R (R), LINE 1 (C), LINE 2 (LFE), LINE 3 (Lsr), LINE 4 (Rsr), LINE 5 "
                       "(Lss), LINE 6 (Rss), LINE 7" },
        { kSurroundStereo, regular.toRawUTF8() }
    };
    for (const auto& [mode, names] : formats)
    {
        model.UpdateRouteTablesForSurroundMode (mode);
        EXPECT_EQ (firstRoutes (model), names);
        // The sibling model must keep its regular order, so the two may not share one route table.
        EXPECT_EQ (firstRoutes (sibling), regular);
    }
}

TEST_F (LiveMixers, SwitchTheOutputsOfASurroundFormatOn)
{
    auto& mixer = AddMixer (kMixerTypeTalvik2);
    const auto& model = *mixer.GetTopology();
    ASSERT_EQ (mixer.SetInt (kPropSurroundMonitorMode, kSurround21), kStatusOk);

    // Collects hardware channels, not positions. kSurround21 has three speakers, left, right and
    // sub, so exactly three outputs may be switched on.
    std::set<int> enabled;
    for (int i = 0; i < mixer.NumChildrenOfType (kOutput); ++i)
        if (auto* output = mixer.FindChild (kOutput, static_cast<unsigned> (i));
            output->GetBool (kPropSurroundOutputEnabled))
            enabled.insert (output->GetInt (kPropSynchOut));
    EXPECT_EQ (enabled, (std::set<int>{ 0, 1, 9 }));

    juce::String name;
    // Routes count from 0: behind the monitor pair, route 2 is the SUB and has a name of its own,
    // while route 3 is a plain output again and has none.
    EXPECT_TRUE (model.GetCustomDefaultRouteName (&mixer, 2, kZTK2Output, name));
    EXPECT_EQ (name, "SUB");
    EXPECT_FALSE (model.GetCustomDefaultRouteName (&mixer, 3, kZTK2Output, name));
    EXPECT_TRUE (model.IOIsInUseBySurround (&mixer, kZTK2Output, kIOLine, 1));
    EXPECT_FALSE (model.IOIsInUseBySurround (&mixer, kZTK2Output, kIOLine, 0));
}

TEST_F (LiveMixers, HoldEveryChannelOfTheirFactorySession)
{
    for (auto* type : MixerFactory::get().GetMixerTypes())
    {
        SCOPED_TRACE (type->GetMixerName());
        auto& mixer = AddMixer (type->GetMixerType());

        // The session is searched as plain text. The quotes belong to the words below, so only the
        // whole value 'kOutput' counts and not a longer name that begins with it.
        const auto session = type->GetFactoryDefaultXml();
        for (const auto& [objectType, name] :
             { std::pair (kInput, "'kInput'"), { kAuxBus, "'kAuxBus'" }, { kOutput, "'kOutput'" } })
        {
            // The right monitor channel becomes an output of its own where surround can use it.
            const int added = objectType == kOutput && type->SupportsSurroundMonitorMode (0) ? 1 : 0;
            EXPECT_EQ (mixer.NumChildrenOfType (objectType), countOccurrences (session, name) + added)
                << name;
        }
    }
}

TEST_F (LiveMixers, LoseChannelsOnFireWire)
{
    auto& mixer = AddMixer (kMixerTypeCorvane);
    const auto& model = *mixer.GetTopology();
    // The mode changes after the mixer was added, so the counts have to follow the current
    // connection and not the one at creation.
    Root().SetInt (kPropDeviceConnectionMode, 1);

    EXPECT_EQ (model.ChannelCount (&mixer, kOutput, kIOHeadphone), 0);
    EXPECT_EQ (model.ChannelCount (&mixer, kInput, kIOVirtual), 4);
    EXPECT_EQ (model.MaxCueBusCountAsMaster(), 2);
    EXPECT_EQ (model.SupportsAltMon (nullptr), 0);
}

TEST (OnlineMixers, NameTheirChannelsByUnitAndSendCuesInsteadOfJacksWhenThereAreSeveral)
{
    constexpr int kelmoorOnThunderbolt = 18, dsps = 4;
    // Puts 9 into the top byte, which gives 0x09000000.
    constexpr unsigned currentFirmware = 9u << 24;
    RunningEngine engine;
    for (const std::uint64_t id : { 0x100001, 0x100002 })
        engine.driver.AddUnit (id, kelmoorOnThunderbolt, dsps).info.firmwareVersion = currentFirmware;
    engine.Start();
    // Advances the engine in steps of 100 until both mixers are online and gives up after 100
    // steps, so a unit that never appears fails the assertion below instead of hanging the test.
    for (int waited = 0; waited < 10000 && engine.Root().OnlineMixerCount() < 2; waited += 100)
        engine.RunFor (100);
    ASSERT_EQ (engine.Root().OnlineMixerCount(), 2);

    auto& first = *engine.Root().MixerAt (0);
    const auto nameOfOutput = [&] (unsigned channel)
    {
        PropValue name;
        first.GetTopology()->GetDefaultASIOChannelInfo (&first, kZTK2Output, channel, kPropName, name);
        return name.GetString();
    };
    // With two units online, the name starts with a letter for the unit, and output 6 is named
    // after a cue instead of a jack.
    EXPECT_EQ (nameOfOutput (0), "A MON L");
    EXPECT_EQ (nameOfOutput (6), "A CUE1 L");
}

TEST (OnlineMixers, BringTheirOwnCueBusesToAFirstStart)
{
    constexpr int c16Black = 13, dsps = 4;
    constexpr unsigned currentFirmware = 9u << 24;
    RunningEngine engine;
    engine.driver.AddUnit (0x100003, c16Black, dsps).info.firmwareVersion = currentFirmware;
    // Set before the start and to a value that is no count, so the 4 found later on root and mixer
    // cannot come from the settings.
    GetGlobalSettings()->SetCueBusCount (-1); // nobody has chosen yet
    engine.StartWithUnits();

    ASSERT_TRUE (engine.Mixer().IsOnline());
    EXPECT_EQ (engine.Root().GetInt (kPropCueBusCount), 4);
    EXPECT_EQ (engine.Mixer().GetInt (kPropCueBusCount), 4);
}

TEST (OnlineMixers, TakeAUnitWithoutModifyingTheSession)
{
    constexpr int kelmoorOnThunderbolt = 18, dsps = 4;
    constexpr unsigned currentFirmware = 9u << 24;
    RunningEngine engine;
    engine.driver.AddUnit (0x100004, kelmoorOnThunderbolt, dsps).info.firmwareVersion = currentFirmware;
    engine.StartWithUnits();

    // Without this check the test could pass for the wrong reason: if no unit was taken over,
    // nothing would have had a chance to mark the session dirty.
    ASSERT_TRUE (engine.Mixer().IsOnline());
    EXPECT_FALSE (engine.Root().GetBool (kPropDirty));
}
