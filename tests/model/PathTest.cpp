/*
 * Checks the translation between path texts and objects in both directions. The fixture builds a
 * root with one mixer, eight inputs and one aux bus, and Resolve sends a path to an object and
 * back to text, together with whatever part was not used up. The later tests cover unit numbers, a
 * tree without a root, and the containers that stand for a list such as "inputs".
 */
#include "TestNode.h"

#include "engine/model/CMxContainer.h"
#include "engine/model/CMxPathConverter.h"

#include <gtest/gtest.h>

using namespace DMixer;

namespace
{

struct Paths : testing::Test
{
    Paths()
    {
        for (int i = 0; i < 8; ++i)
            TestNode::AddTo (mixer, kInput);
        TestNode::AddTo (mixer, kAuxBus);
        // Gives the mixer entries for the two properties that a later test sets to change its
        // number in the path.
        mixer.values[kPropMultiUnitOrder];
        mixer.values[kPropMixerTypeId];
    }

    juce::String Resolve (const juce::String& path)
    {
        // The "-" survives only if the converter writes no remainder, which tells a path used up
        // completely from one with a rest.
        juce::String remainder ("-");
        auto* object = CMxPathConverter::PathToObject (path, &remainder);
        return (object != nullptr ? CMxPathConverter::ObjectToPath (object) : "none") + " " + remainder;
    }

    // Declared before the mixer because members are built in this order and the mixer is added to
    // the root.
    TestNode& root = TestNode::NewTree();
    TestNode& mixer = TestNode::AddTo (root, kMixer);
};

} // namespace

TEST_F (Paths, NameObjectsAndLeaveTheRest)
{
    // The walk stops at the last object it can name and hands back the rest. Inputs run from 0 to
    // 7, so "/devices/0/inputs/99/Mute" gives the mixer and "inputs/99/Mute". A place written "00"
    // is not taken for 0, and a trailing slash also leaves the list unresolved.
    const std::pair<const char*, const char*> cases[] = {
        { "/", "/ -" },
        { "", "/ -" },
        { "devices", "none -" },
        { "/devices/0", "/devices/0 -" },
        { "/devices/0/inputs/3", "/devices/0/inputs/3 -" },
        { "/devices/0/inputs/3/FaderLevelTapered/value", "/devices/0/inputs/3 FaderLevelTapered/value" },
        { "/devices/0/inputs/99/Mute", "/devices/0 inputs/99/Mute" },
        { "/devices/0/inputs/00/Mute", "/devices/0 inputs/00/Mute" },
        { "/devices/0/inputs/", "/devices/0 inputs/" },
        { "/devices/0/inputs", "/devices/0/inputs -" },
        { "/devices", "/devices -" },
        { "/devices/x", "/ devices/x" },
        { "/auxes/0", "/ auxes/0" },
        { "/devices/0/auxs/0", "/devices/0/auxs/0 -" },
        { "/devices/-1/Name", "/ devices/-1/Name" },
    };
    for (const auto& [path, result] : cases)
        EXPECT_EQ (Resolve (path), result) << path;

    // Without a variable for the remainder, a path that is only partly used up gives no object.
    EXPECT_EQ (CMxPathConverter::PathToObject ("/devices/0/Name"), nullptr) << "nobody takes the rest";
    EXPECT_EQ (CMxPathConverter::ObjectToPath (nullptr), "");
}

TEST_F (Paths, CallUnitsByTheirPlaceInTheSystem)
{
    mixer.values[kPropMultiUnitOrder].SetInt (2);
    EXPECT_EQ (CMxPathConverter::ObjectToPath (&mixer), "/devices/2");
    // The order is still 2 from above, but with this type the mixer is called 0 regardless.
    mixer.values[kPropMixerTypeId].SetInt (3);
    EXPECT_EQ (CMxPathConverter::ObjectToPath (&mixer), "/devices/0");
}

TEST_F (Paths, WithoutARootNameNothing)
{
    CMxMixerTree::get().Cleanup();
    EXPECT_EQ (CMxPathConverter::PathToObject ("/"), nullptr);
}

TEST_F (Paths, ContainersAnswerForTheirOwnerAndGoWithIt)
{
    auto* container = CMxPathConverter::PathToObject ("/devices/0/inputs");
    EXPECT_EQ (CMxPathConverter::PathToObject ("/devices/0/inputs"), container);
    EXPECT_EQ (container->NumChildrenOfType (kInput), 8);
    // The container was reached through "inputs", yet it also counts the aux bus, as it passes on
    // its owner's children of whatever type is asked for.
    EXPECT_EQ (container->NumChildrenOfType (kAuxBus), 1);

    const juce::WeakReference<CMxBase> watched (container);
    root.RemoveChild (kMixer, 0);
    EXPECT_EQ (watched, nullptr);
}
