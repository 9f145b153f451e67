#include "state/ProjectState.h"
#include "remote/DMixerRemote.h"

#include <gtest/gtest.h>

namespace
{
std::string tree (const std::string& mixers)
{
    return "<mixer_tree version=\"3\"><mixer_object type=\"kRoot\">" + mixers
           + "</mixer_object></mixer_tree>";
}

std::string mixer (const std::string& name, const std::string& type)
{
    const auto id = type.empty() ? type : "<property id=\"kPropMixerTypeId\">" + type + "</property>";
    return "<mixer_object type=\"kMixer\" name=\"" + name + "\">" + id + "</mixer_object>";
}

juce::MemoryBlock project (const std::string& attributes, const std::string& content)
{
    juce::MemoryBlock data;
    if (const auto xml = juce::parseXML ("<recall_plugin_settings " + attributes + ">" + content
                                         + "</recall_plugin_settings>"))
        juce::AudioProcessor::copyXmlToBinary (*xml, data);
    return data;
}

std::unique_ptr<juce::XmlElement> written (const ProjectState& state)
{
    const auto data = state.write();
    return juce::AudioProcessor::getXmlFromBinary (data.getData(), (int) data.getSize());
}

ProjectState::Result read (ProjectState& state, const juce::MemoryBlock& data)
{
    return state.read (data.getData(), data.getSize());
}

juce::MemoryBlock session (const std::string& text) { return { text.data(), text.size() }; }

juce::String mixerNames (const juce::XmlElement* session)
{
    juce::StringArray names;
    if (session != nullptr)
        for (const auto* object : session->getChildByName ("mixer_object")->getChildIterator())
            names.add (object->getStringAttribute ("name") + object->getStringAttribute ("relative_index"));
    return names.joinIntoString (" ");
}
} // namespace

TEST (ProjectState, SessionsOfSingleTypesAreLoadedTogetherAndKept)
{
    ProjectState state;
    const auto old = project ("version=\"1\" load_mixer_tree=\"1\"",
                              tree (mixer ("g", "7")) + "<alternate_mixer_trees>" + tree (mixer ("c", "3"))
                                  + tree (mixer ("x", "")) + "<other/></alternate_mixer_trees>");
    ASSERT_EQ (read (state, old), ProjectState::Result::recalled);
    EXPECT_EQ (mixerNames (state.getSessionToLoad().get()), "x0 c1 g2");
    state.setSent ({}, true);

    ASSERT_TRUE (state.setCurrentSession (
        session ("<?xml version=\"1.0\" encoding=\"UTF-8\"?> " + tree (mixer ("now", "7")))));
    EXPECT_EQ (mixerNames (state.getSessionToLoad().get()), "now");

    const auto saved = written (state);
    ASSERT_NE (saved, nullptr);
    EXPECT_EQ (saved->getIntAttribute ("version"), 2);
    EXPECT_EQ (mixerNames (saved->getChildByName ("mixer_tree")), "x");
    EXPECT_EQ (saved->getChildByName ("alternate_mixer_trees")->getNumChildElements(), 2);
    EXPECT_EQ (mixerNames (saved->getChildByName ("mmu_mixer_trees")->getChildByName ("mixer_tree")), "now");
}

TEST (ProjectState, WhatIsNotRecalledGoesBackUntilThereIsSomethingNewer)
{
    const auto content = "<mmu_mixer_trees>" + tree (mixer ("theirs", "7")) + "</mmu_mixer_trees>";
    const auto current = [] (const ProjectState& state) {
        return mixerNames (
            written (state)->getChildByName ("mmu_mixer_trees")->getChildByName ("mixer_tree"));
    };

    ProjectState state;
    EXPECT_EQ (read (state, project ("version=\"2\" load_mixer_tree=\"0\"", content)),
               ProjectState::Result::notRecalled);
    EXPECT_EQ (state.getSessionToLoad(), nullptr);
    EXPECT_EQ (current (state), "theirs");

    const auto later = project ("version=\"3\" load_mixer_tree=\"1\"", content);
    EXPECT_EQ (read (state, later), ProjectState::Result::tooNew);
    EXPECT_EQ (state.write(), later);

    EXPECT_FALSE (state.setCurrentSession ({}));
    EXPECT_FALSE (state.setCurrentSession (session (tree (mixer ("ours", "7")))));
    EXPECT_EQ (state.write(), later);
    state.takePresentMixer();
    EXPECT_EQ (state.write(), later);
    EXPECT_TRUE (state.setCurrentSession (session (tree (mixer ("ours", "7")))));
    EXPECT_EQ (current (state), "ours");
}

TEST (ProjectState, AMixerIsOwedUntilTheEngineHasTakenIt)
{
    const auto now = [] (const std::string& name, const std::string& whose)
    {
        auto text = tree (mixer (name, "7"));
        return session (text.insert (text.find ('>'), whose.empty() ? "" : " project=\"" + whose + "\""));
    };
    const auto before = project ("version=\"2\" load_mixer_tree=\"1\"", tree (mixer ("theirs", "7")));
    ProjectState state;
    ASSERT_EQ (read (state, before), ProjectState::Result::recalled);
    state.setSent ({}, false);
    EXPECT_FALSE (state.wantsCurrentSession());
    EXPECT_EQ (state.write(), before);

    // Nobody has answered in time; it was taken all the same, or another one took its place.
    state.setSent ("a", false);
    EXPECT_FALSE (state.setCurrentSession (now ("others", "b")));
    EXPECT_FALSE (state.setCurrentSession (now ("consoles", "")));
    EXPECT_EQ (state.write(), before);
    EXPECT_TRUE (state.setCurrentSession (now ("ours", "a")));
    const auto saved = state.write();
    EXPECT_EQ (saved.toString().contains ("project="), false);

    // From now on only another project's is refused.
    EXPECT_FALSE (state.setCurrentSession (now ("others", "b")));
    EXPECT_EQ (state.write(), saved);
    EXPECT_TRUE (state.setCurrentSession (now ("consoles", "")));
    EXPECT_NE (state.write(), saved);
}

TEST (ProjectState, DamagedStatesChangeNothing)
{
    const auto good = project ("version=\"2\" load_mixer_tree=\"1\"", tree (mixer ("a", "7")));
    ProjectState state;
    ASSERT_EQ (read (state, good), ProjectState::Result::recalled);
    const auto before = state.write();

    const auto wrapped = [] (const std::string& text)
    {
        juce::MemoryOutputStream data;
        data.writeInt (0x21324356);
        data.writeInt (0x7fffffff);
        data.write (text.data(), text.size());
        return data.getMemoryBlock();
    };
    std::string deep = "<recall_plugin_settings version=\"2\" load_mixer_tree=\"1\">",
                end = "</recall_plugin_settings>";
    for (int i = 0; i < 300; ++i)
    {
        deep += "<a>";
        end = "</a>" + end;
    }
    auto cut = good;
    cut.setSize (good.getSize() / 2);
    auto otherMagic = good;
    otherMagic[0] = 0;

    const juce::MemoryBlock damaged[] = {
        {},
        { "VC2!", 4 },
        cut,
        otherMagic,
        wrapped (deep + end),
        wrapped ("<!DOCTYPE a [<!ENTITY b \"c\">]><recall_plugin_settings version=\"2\"/>"),
        wrapped ("<recall_plugin_settings version=\"2\" a=\"\xff\"/>"),
        wrapped ("<other version=\"2\"/>")
    };
    for (const auto& data : damaged)
    {
        EXPECT_EQ (read (state, data), ProjectState::Result::damaged) << data.toString().substring (0, 60);
        EXPECT_EQ (state.write(), before);
    }
}

TEST (ProjectState, TheFirstMixerWithATypeGivesTheSessionsType)
{
    const auto both = tree (mixer ("a", "") + mixer ("b", "5"));
    const struct
    {
        std::string text;
        int type;
        bool isMixed;
    } cases[] = { { both, 5, false },
                  { "<ztk_mixer_session>" + both + "</ztk_mixer_session>", 5, false },
                  { "<ztk_mixer_session/>", -1, false },
                  { "<other>" + both + "</other>", -1, false },
                  { tree (mixer ("a", "5") + mixer ("b", "7")), 5, true },
                  { tree (mixer ("a", "x")), 0, false } };
    for (const auto& row : cases)
    {
        const auto xml = juce::parseXML (row.text);
        EXPECT_EQ (DMixerRemote::GetXmlMixerType (xml.get()), row.type) << row.text;
        EXPECT_EQ (DMixerRemote::IsMixedMultiUnitXml (xml.get()), row.isMixed) << row.text;
    }
    EXPECT_EQ (DMixerRemote::GetXmlMixerType (nullptr), -1);
}
