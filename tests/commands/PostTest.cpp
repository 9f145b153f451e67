#include "commands/CommandsTest.h"
#include "engine/commands/CMxClearClips.h"

namespace
{
class PostTest : public CommandsTest
{
protected:
    /** The first input or output with that hardware channel. */
    CMxBase* find (DMixer::ObjectType type, int channel)
    {
        for (auto* object : mixer->ChildrenOfType (type))
            if (object->GetInt (type == kInput ? kPropFWSynchIn : kPropSynchOut) == channel)
                return object;
        return nullptr;
    }

    DMixer::Status test (const juce::String& command, Arguments arguments)
    {
        arguments["path"] = pathOf (*mixer);
        return post (command, arguments);
    }
};

TEST_F (PostTest, EveryCommandIsDescribed)
{
    juce::var info;
    DMixer::PropValue slot (info);
    ASSERT_EQ (Root().GetInfo (kPropCommands, slot), DMixer::kStatusOk);
    const auto& commands = info["commands"].getDynamicObject()->getProperties();

    for (int i = 1; i < commands.size(); ++i)
        EXPECT_LT (commands.getName (i - 1).toString(), commands.getName (i).toString())
            << "clients list them as they come";
    EXPECT_TRUE (commands.contains ("AddDevice") && commands.contains ("ToXML"));
    EXPECT_EQ (commands["MoveInsert"]["copy"].toString(), "<true|false>");
    EXPECT_EQ (commands["PasteInsert"]["effectPaths"].size(), 4);
    EXPECT_TRUE (commands["NewSession"]["type"].toString().startsWith (
        "<" + MixerFactory::get().GetMixerNameFromTypeId (0) + "|"));
    EXPECT_EQ (commands["CloseModalDialog"].getDynamicObject()->getProperties().size(), 0);

    EXPECT_EQ (post ("ledtest"), -4) << "names are matched with their case";
}

TEST_F (PostTest, NoCommandNeedsArgumentsToSurvive)
{
    for (auto& command : CreatePostCommands())
    {
        if (command->getName() == "NewSession")
            continue;
        for (juce::var in : { juce::var(), juce::var ("text"), juce::var (new juce::DynamicObject) })
        {
            juce::var out;
            command->Post (in, out);
        }
    }
    for (const auto* needsOne : { "CopyChannel", "CopyToSends", "RemoveDevice" })
        EXPECT_EQ (post (needsOne, {}), -4) << needsOne;
}

TEST_F (PostTest, ObjectsTravelAsXml)
{
    auto& a = Input (*mixer, 0);
    a.SetFloat (kPropFaderLevel, -7);
    EXPECT_EQ (post ("ToXML", { { "path", pathOf (a) } }), 0);
    const auto xml = result["xml"].toString();
    a.SetFloat (kPropFaderLevel, 0);
    EXPECT_EQ (post ("FromXML", { { "path", pathOf (a) }, { "xml", xml } }), 0);
    EXPECT_EQ (a.GetFloat (kPropFaderLevel), a.SupportsPreamp() ? -7 : 0);

    auto& other = AddMixer (kMixerTypeTalvik8);
    EXPECT_EQ (post ("ToXML", { { "path", pathOf (*mixer) } }), 0);
    EXPECT_EQ (post ("FromXML", { { "path", pathOf (other) }, { "xml", result["xml"] } }), 0);
    EXPECT_EQ (other.GetMixerTypeId(), kMixerTypeTalvik8) << "its unit would fall silent";

    EXPECT_EQ (post ("ToXML", { { "path", "" } }), -4);
    EXPECT_EQ (post ("FromXML", { { "path", pathOf (a) }, { "xml", "<mixer_object><property" } }), -4);
}

TEST_F (PostTest, WhatIsLongerThanACommandCanNeedIsRefused)
{
    const auto path = pathOf (Input (*mixer, 0));
    const auto repeat = [] (const char* text, int count)
    { return juce::String::repeatedString (text, count); };
    const auto name = repeat ("x", 70000);
    EXPECT_NE (post ("SaveAsPreset",
                     { { "pluginName", "Channel Strip" }, { "path", path }, { "presetName", name } }),
               0);
    EXPECT_TRUE (error.contains ("SaveAsPreset")) << error;
    EXPECT_EQ (post ("FromXML", { { "path", path }, { "xml", "<mixer_object a=\"" + name + "\"/>" } }), 0)
        << "a plug-in may need that";
    EXPECT_NE (post ("FromXML", { { "path", path }, { "xml", "<a>" + repeat ("<a/>", 300000) + "</a>" } }),
               0);
}

TEST_F (PostTest, DevicesComeAndGo)
{
    const auto count = [] { return Root().NumChildrenOfType (kMixer); };
    const int before = count();
    EXPECT_EQ (post ("AddDevice", { { "type", kMixerTypeCount + 1 } }), 0);
    EXPECT_EQ (count(), before);
    EXPECT_EQ (post ("AddDevice", { { "type", MixerFactory::get().GetMixerNameFromTypeId (kMixerTypeC16) } }),
               0);
    ASSERT_EQ (count(), before + 1);

    auto* added = Root().ChildrenOfType (kMixer).getLast();
    EXPECT_EQ (added->GetInt (kPropMixerTypeId), kMixerTypeC16);
    EXPECT_EQ (post ("Identify", { { "path", pathOf (*added) } }), -4) << "it has no unit";
    EXPECT_EQ (post ("RemoveDevice", { { "path", pathOf (*added) } }), 0);
    EXPECT_EQ (count(), before);
    EXPECT_EQ (post ("RemoveDevice", { { "path", pathOf (Input (*mixer, 0)) } }), 0);
    EXPECT_EQ (count(), before);
}

TEST_F (PostTest, DevicesAreLimited)
{
    constexpr int most = 16;
    const auto count = [] { return Root().NumChildrenOfType (kMixer); };
    while (count() < most)
        ASSERT_EQ (post ("AddDevice", { { "type", kMixerTypeFennick } }), 0);
    EXPECT_NE (post ("AddDevice", { { "type", kMixerTypeFennick } }), 0);
    EXPECT_EQ (count(), most);
}

//======================================================================================================================
TEST_F (PostTest, AnInputPairIsConnectedToTheDigitalOutput)
{
    EXPECT_EQ (test ("Connecttospdiftest", { { "input", "in2" } }), -1);
    EXPECT_EQ (test ("Connecttospdiftest", { { "input", "IN3" } }), 0);
    for (auto* input : mixer->ChildrenOfType (kInput))
    {
        const int channel = input->GetInt (kPropFWSynchIn);
        EXPECT_EQ (input->GetBool (kPropMute), channel != 2 && channel != 3) << channel;
    }
    EXPECT_EQ (find (kInput, 2)->GetFloat (kPropCRPanPosition), -1);
    EXPECT_EQ (find (kInput, 3)->GetFloat (kPropCRPanPosition), 1);
}

TEST_F (PostTest, ATestedDigitalInputIsHeard)
{
    const auto expectToHearOnly = [this] (int left, const char* command)
    {
        for (auto* input : mixer->ChildrenOfType (kInput))
        {
            const int channel = input->GetInt (kPropFWSynchIn);
            EXPECT_EQ (input->GetBool (kPropMute), channel != left && channel != left + 1)
                << command << ", " << channel;
        }
    };
    constexpr int digital = 8, returned = 12;
    for (const auto* command : { "Connectfromspdiftest", "Connectfromaestest" })
    {
        EXPECT_EQ (test (command, { { "output", "HP1" } }), 0);
        expectToHearOnly (digital, command);
        EXPECT_EQ (find (kInput, digital)->GetFloat (kPropHP1SendLevel), 0) << command;
    }
    EXPECT_EQ (test ("Connectfromandtospdiftest", { { "input", "adat1" } }), 0);
    expectToHearOnly (returned, "Connectfromandtospdiftest");
    EXPECT_EQ (find (kInput, digital)->GetFloat (kPropAux1SendLevel), 0);
}

TEST_F (PostTest, SingleSettingsAreNamedByWords)
{
    const auto set = [this] (const char* param, const char* value) {
        return test ("Setparamtest", { { "param", param }, { "value", value } });
    };

    EXPECT_EQ (set ("gain3", "12.5"), 0);
    EXPECT_EQ (find (kInput, 2)->GetFloat (kPropGain), 12.5f);
    EXPECT_EQ (set ("impedance2", "1200"), -1);
    EXPECT_EQ (set ("lowcut2", "on"), 0);
    EXPECT_TRUE (find (kInput, 1)->GetBool (kPropLowCut));
    EXPECT_EQ (set ("nothing", "on"), -1);
    EXPECT_EQ (set ("out", "on"), -1);
}
} // namespace
