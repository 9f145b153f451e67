/*
 * Checks how a plug-in's stored state is read, kept and written back, and how a mixer session is
 * told apart by type and owner. Small builders put together the XML and wrap it in JUCE's binary
 * form. Most tests read such a block into a ProjectState, look at the result, then write it again
 * and compare. The order matters there: a written session replaces what was read, while an empty
 * one lets the earlier content go back out.
 */
#include "state/ProjectState.h"
#include "remote/DMixerRemote.h"
#include "state/PresentMixer.h"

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
    // An empty type leaves the whole property out, so the mixer has no type at all rather than an
    // empty one.
    const auto id = type.empty() ? type : "<property id=\"kPropMixerTypeId\">" + type + "</property>";
    return "<mixer_object type=\"kMixer\" name=\"" + name + "\">" + id + "</mixer_object>";
}

juce::MemoryBlock project (const std::string& attributes, const std::string& content)
{
    // Stays empty when the attributes or the content don't make well-formed XML, since parseXML
    // then gives null.
    juce::MemoryBlock data;
    if (const auto xml = juce::parseXML ("<recall_plugin_settings " + attributes + ">" + content
                                         + "</recall_plugin_settings>"))
        juce::AudioProcessor::copyXmlToBinary (*xml, data);
    return data;
}

// Without a session there is nothing newer to store, so the result shows what the state kept from
// its last reading.
std::unique_ptr<juce::XmlElement> written (ProjectState& state, const std::string& session = {})
{
    const auto data = state.write ({}, session);
    return juce::AudioProcessor::getXmlFromBinary (data.getData(), (int) data.getSize());
}

ProjectState::Result read (ProjectState& state, const juce::MemoryBlock& data)
{
    return state.read (data.getData(), data.getSize());
}

// Joins each mixer's name and index, as in "x0 c1 g2". A missing index adds nothing, and a null
// session gives an empty string. Any other session needs a root object, which isn't checked.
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
    // The mixers are spread over the main tree and two alternate ones, next to an element that is
    // no tree and has to be passed over.
    const auto old = project ("version=\"1\" load_mixer_tree=\"1\"",
                              tree (mixer ("g", "7")) + "<alternate_mixer_trees>" + tree (mixer ("c", "3"))
                                  + tree (mixer ("x", "")) + "<other/></alternate_mixer_trees>");
    ASSERT_EQ (read (state, old), ProjectState::Result::recalled);
    // One session comes out of three: the mixer without a type first, then type 3, then type 7,
    // with indices counted through all of them.
    EXPECT_EQ (mixerNames (juce::parseXML (state.getSessionToLoad()).get()), "x0 c1 g2");

    // Writing changes the state too: the session to load is the new one from here on.
    const auto saved = written (state, tree (mixer ("now", "7")));
    EXPECT_EQ (mixerNames (juce::parseXML (state.getSessionToLoad()).get()), "now");
    ASSERT_NE (saved, nullptr);
    EXPECT_EQ (saved->getIntAttribute ("version"), 2);
    // The main tree holds only the mixer without a type. The complete new session stands under
    // "mmu_mixer_trees".
    EXPECT_EQ (mixerNames (saved->getChildByName ("mixer_tree")), "x");
    EXPECT_EQ (saved->getChildByName ("alternate_mixer_trees")->getNumChildElements(), 2);
    EXPECT_EQ (mixerNames (saved->getChildByName ("mmu_mixer_trees")->getChildByName ("mixer_tree")), "now");
}

TEST (ProjectState, WhatIsNotRecalledGoesBackUntilThereIsSomethingNewer)
{
    const auto content = "<mmu_mixer_trees>" + tree (mixer ("theirs", "7")) + "</mmu_mixer_trees>";
    // Needs a written state that has "mmu_mixer_trees", as the result is used without a check for
    // null.
    const auto current = [] (ProjectState& state, const std::string& session)
    {
        return mixerNames (
            written (state, session)->getChildByName ("mmu_mixer_trees")->getChildByName ("mixer_tree"));
    };

    ProjectState state;
    EXPECT_EQ (read (state, project ("version=\"2\" load_mixer_tree=\"0\"", content)),
               ProjectState::Result::notRecalled);
    EXPECT_EQ (current (state, {}), "theirs");

    // Version 3 is above the 2 that is written here, so it isn't recalled although
    // "load_mixer_tree" is 1.
    const auto later = project ("version=\"3\" load_mixer_tree=\"1\"", content);
    EXPECT_EQ (read (state, later), ProjectState::Result::tooNew);
    EXPECT_EQ (state.getUntouched(), later);
    // This ends only the offer of the untouched data. The same block still goes back to the host
    // unchanged until a session is there to replace it.
    state.decide();
    EXPECT_TRUE (state.getUntouched().isEmpty());
    EXPECT_EQ (state.write ({}, {}), later);
    EXPECT_EQ (current (state, tree (mixer ("ours", "7"))), "ours");
}

TEST (ProjectState, NamesComeBackAndHugeOnesStaySmall)
{
    const StateOrigin names{ StateOrigin::newName(), StateOrigin::newName(), StateOrigin::newName() };
    ProjectState state;
    ASSERT_EQ (read (state, state.write (names, tree (mixer ("a", "7")))), ProjectState::Result::notRecalled);
    EXPECT_EQ (state.getOrigin().project, names.project);
    EXPECT_EQ (state.getOrigin().instance, names.instance);
    EXPECT_EQ (state.getOrigin().save, names.save);

    // Once parsed, the name starts with a less-than sign and a quotation mark, which have to be
    // escaped again on writing, followed by a million letters.
    const auto huge = "&lt;&quot;" + juce::String::repeatedString ("x", 1000000);
    const auto attributes = "version=\"2\" project=\"" + huge + "\" instance=\"" + huge + "\" save=\"x y\"";
    ASSERT_EQ (read (state, project (attributes.toStdString(), {})), ProjectState::Result::notRecalled);
    EXPECT_TRUE (state.getOrigin().isKnown());
    const auto saved = state.write (state.getOrigin(), {});
    // The limit is for the whole state with all its names, so overlong ones can't be written back
    // in full.
    EXPECT_LT (saved.getSize(), 400u);
    EXPECT_EQ (read (state, saved), ProjectState::Result::notRecalled);
}

TEST (PresentMixer, KnowsWhoseItIs)
{
    const auto session = tree (mixer ("a", "7"));
    // Empty and cut-off texts give neither session nor owner. The XML declaration and the space
    // around a session are left out. In the last case the root tag is replaced by one that names
    // project "b": the owner is then "b", and the session is the same as without that attribute.
    const struct
    {
        std::string text, session;
        juce::String owner;
    } cases[] = { { {}, {}, {} },
                  { "<mixer_tree", {}, {} },
                  { "<?xml version=\"1.0\" encoding=\"UTF-8\"?> " + session + "\n", session, {} },
                  { "<mixer_tree version=\"3\" project=\"b\">" + session.substr (session.find ('>') + 1),
                    session, "b" } };
    for (const auto& row : cases)
    {
        const PresentMixer present (juce::MemoryBlock (row.text.data(), row.text.size()));
        EXPECT_EQ (present.session, row.session);
        EXPECT_EQ (present.owner, row.owner);
    }
}

TEST (ProjectState, DamagedStatesChangeNothing)
{
    const auto good = project ("version=\"2\" load_mixer_tree=\"1\"", tree (mixer ("a", "7")));
    ProjectState state;
    ASSERT_EQ (read (state, good), ProjectState::Result::recalled);
    // Taken after a good state was read, so the comparison below also notices when a damaged one
    // clears it.
    const auto before = state.write ({}, {});

    // Puts a magic number and a length before the text, as JUCE's binary form does. The length
    // claims far more than what follows.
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
    // Well-formed, but 300 levels deep, which has to be refused as well.
    for (int i = 0; i < 300; ++i)
    {
        deep += "<a>";
        end = "</a>" + end;
    }
    auto cut = good;
    cut.setSize (good.getSize() / 2);
    auto otherMagic = good;
    otherMagic[0] = 0;

    // From top to bottom: nothing, a head alone, half a state, a wrong first byte, deep nesting, a
    // document type with an entity, a byte that is not valid UTF-8, and a foreign root element.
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
        EXPECT_EQ (state.write ({}, {}), before);
    }
}

TEST (ProjectState, TheFirstMixerWithATypeGivesTheSessionsType)
{
    const auto both = tree (mixer ("a", "") + mixer ("b", "5"));
    // A mixer without a type is skipped: "a" without one and "b" with 5 give 5, and that isn't
    // mixed. Types 5 and 7 give the first, and are mixed. Without a session the type is -1, while
    // a type that isn't a number gives 0.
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
