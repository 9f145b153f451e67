/*
 * Follows a value through a set call: it is checked for type and range, compared with the old one,
 * stored, pushed to the unit and told to the listeners. The tests set values on a TestNode, then
 * read back the status, the stored value, the list of pushed properties and what each
 * PropertyListener heard. The last tests change the registrations, or destroy the object, while
 * listeners are being called.
 */
#include "TestNode.h"

#include <gtest/gtest.h>

using namespace DMixer;

namespace
{

struct SetPipeline : testing::Test
{
    SetPipeline()
    {
        // A property exists on the node only once it has an entry here. Others, such as kPropSolo,
        // are answered with kStatusUnknownProperty.
        node.values[kPropGain];
        node.values[kPropMute];
        node.values[kPropMaxSpans];
        node.values[kPropSessionGetName];
    }

    TestNode node{ kInput };
};

} // namespace

TEST_F (SetPipeline, KeepsNumbersInRange)
{
    // Values outside -144 to 65 are moved to the nearer bound and still answer kStatusOk: 80 is
    // stored as 65.
    const std::pair<float, float> gains[] = { { 80, 65 }, { -200, -144 }, { 3.5f, 3.5f } };
    for (const auto& [given, stored] : gains)
    {
        EXPECT_EQ (node.SetFloat (kPropGain, given), kStatusOk);
        EXPECT_EQ (node.GetFloat (kPropGain), stored);
    }
    node.SetInt (kPropMaxSpans, 9);
    EXPECT_EQ (node.GetInt (kPropMaxSpans), 8);

    // Infinity is refused, not moved to the upper bound, and the 3.5 from the last round stays
    // stored.
    for (const auto broken : { std::nanf (""), std::numeric_limits<float>::infinity() })
        EXPECT_EQ (node.SetFloat (kPropGain, broken), kStatusRefused);
    EXPECT_EQ (node.GetFloat (kPropGain), 3.5f);
}

TEST_F (SetPipeline, LargestIntPassesItsBound)
{
    node.values[kPropUndoRedo];
    // A float cannot hold this number and rounds it up to 2147483648, one more than an int can
    // take. A bound check that went through float and back would not return it intact.
    node.SetInt (kPropUndoRedo, std::numeric_limits<int>::max());
    EXPECT_EQ (node.GetInt (kPropUndoRedo), std::numeric_limits<int>::max());
}

TEST_F (SetPipeline, RefusesWrongTypesAndUnknownProperties)
{
    EXPECT_EQ (node.SetInt (kPropGain, 1), kStatusWrongType);
    EXPECT_EQ (node.SetInt (kPropertyCount, 1), kStatusUnknownProperty);
    EXPECT_EQ (node.Set (static_cast<Property> (-1), {}), kStatusUnknownProperty);
    EXPECT_EQ (node.SetBool (kPropSolo, 1), kStatusUnknownProperty) << "not a property of this object";
    EXPECT_EQ (node.GetInt (kPropObjectID), 0) << "identifiers are no ints";
    // None of the refused calls may reach the unit.
    EXPECT_TRUE (node.pushed.empty());
}

TEST_F (SetPipeline, SkipsUnchangedValuesUnlessTold)
{
    PropertyListener gain (node, kPropGain), name (node, kPropSessionGetName);
    node.SetFloat (kPropGain, 2);
    node.SetFloat (kPropGain, 2);
    EXPECT_EQ (gain.heard.size(), 1u);

    // Three ways around the comparison, each with the same value 2: two flags, then the comparison
    // switched off for the node. Each adds one call to the first, which makes four.
    node.SetFloat (kPropGain, 2, kSetUnchanged);
    node.SetFloat (kPropGain, 2, kSetOthersToo);
    node.SetCompareBeforeSet (false);
    node.SetFloat (kPropGain, 2);
    EXPECT_EQ (gain.heard.size(), 4u);

    node.SetCompareBeforeSet (true);
    node.SetString (kPropSessionGetName, "a");
    node.SetString (kPropSessionGetName, "a");
    EXPECT_EQ (name.heard.size(), 2u) << "texts always run";
}

TEST_F (SetPipeline, TakesTheDefaultWhereThereIsOne)
{
    // The flag alone changes nothing here: 100 is used as given and limited to 65. Once a default
    // of 10 exists, it replaces the 100.
    node.SetFloat (kPropGain, 100, kSetDefault);
    EXPECT_EQ (node.GetFloat (kPropGain), 65) << "without a default, the given value counts";

    node.defaults[kPropGain] = PropValue::FromFloat (10);
    node.SetFloat (kPropGain, 100, kSetDefault);
    EXPECT_EQ (node.GetFloat (kPropGain), 10);
}

TEST_F (SetPipeline, StatusDecidesWhatHappens)
{
    // One run through the pipeline: what storing and pushing report, what the caller gets back,
    // whether a push takes place, and the value the listener hears, empty if it is not called.
    struct Case
    {
        Status store, push, answer;
        bool pushes;
        std::optional<float> heard;
    };
    // Each row sets 5. Storing decides whether the run goes on: a silent refusal stops it but
    // answers kStatusOk, while kStatusOutOfRange stops it and is passed on. A refused push is
    // passed on too, yet the listener is still called and hears 7, not the 5 that was asked for.
    const Case cases[] = {
        { kStatusOk, kStatusOk, kStatusOk, true, 5.0f },
        { kStatusStoredDifferently, kStatusOk, kStatusOk, true, 7.0f },
        { kStatusSilentlyRefused, kStatusOk, kStatusOk, false, {} },
        { kStatusOutOfRange, kStatusOk, kStatusOutOfRange, false, {} },
        { kStatusOk, kStatusRefused, kStatusRefused, true, 7.0f },
    };
    for (const auto& c : cases)
    {
        TestNode fresh (kInput);
        fresh.values[kPropGain];
        fresh.storeStatus = c.store;
        fresh.pushStatus = c.push;
        // An empty optional is unequal to 7, so only the rows that expect 7 get a replacement
        // value.
        if (c.heard == 7.0f)
            fresh.storedInstead = PropValue::FromFloat (7);

        PropertyListener listener (fresh, kPropGain);
        EXPECT_EQ (fresh.SetFloat (kPropGain, 5), c.answer);
        EXPECT_EQ (fresh.pushed.size(), c.pushes ? 1u : 0u);
        // Has to end the test on a wrong count, because the first entry is read next.
        ASSERT_EQ (listener.heard.size(), c.heard.has_value() ? 1u : 0u);
        if (c.heard.has_value())
        {
            EXPECT_EQ (listener.heard[0].GetFloat(), c.heard);
        }
    }
}

TEST_F (SetPipeline, ValuesReadFromTheUnitAreNotSentBack)
{
    PropertyListener mute (node, kPropMute);
    node.SetInTimerCallbackForProperty (kPropMute, true);
    node.SetBool (kPropMute, 1);
    // Ends the mark for another property, which must leave the one for mute in place: the next
    // write is heard but not pushed.
    node.SetInTimerCallbackForProperty (kPropGain, false);
    node.SetBool (kPropMute, 0);
    EXPECT_TRUE (node.pushed.empty());
    EXPECT_EQ (mute.heard.size(), 2u);

    node.SetInTimerCallbackForProperty (kPropMute, false);
    node.SetBool (kPropMute, 1);
    // Only the write after the mark was taken off is in the list.
    EXPECT_EQ (node.pushed, std::vector{ kPropMute });
}

//======================================================================================================================
TEST_F (SetPipeline, NewestListenerHearsFirstAndMayLeaveMeanwhile)
{
    juce::String order;
    // The order of registration matters: third is the newest and is called first.
    PropertyListener first (node, kPropGain), second (node, kPropGain), third (node, kPropGain);
    std::unique_ptr<PropertyListener> late;
    first.react = [&]
    {
        order << "1";
        return kStatusOk;
    };
    second.react = [&]
    {
        order << "2";
        // Asks through its return value to be removed, whereas the third listener below removes
        // itself during its own call.
        return kStatusRemoveCallback;
    };
    third.react = [&]
    {
        order << "3";
        third.Remove();
        // Registered while the round is running, so it has to wait for the next one.
        late = std::make_unique<PropertyListener> (node, kPropGain);
        return kStatusOk;
    };

    node.SetFloat (kPropGain, 1);
    EXPECT_EQ (order, "321");
    EXPECT_TRUE (late->heard.empty());
    // The second and third have gone, which leaves the first and the late one.
    EXPECT_EQ (node.GetNumberOfPropertyChangeCallbacks(), 2);

    node.SetFloat (kPropGain, 2);
    // Only the first adds to the text in this round. The late one has no reaction and shows in its
    // own count.
    EXPECT_EQ (order, "3211");
    EXPECT_EQ (late->heard.size(), 1u);
}

TEST_F (SetPipeline, ListenerThatRemovesAnOlderOneCausesNoSecondCall)
{
    // The newest is called first and takes out one that is still waiting. The round must neither
    // call the newest again nor skip the middle one.
    PropertyListener older (node, kPropGain), middle (node, kPropGain), newest (node, kPropGain);
    newest.react = [&]
    {
        older.Remove();
        return kStatusOk;
    };
    node.SetFloat (kPropGain, 1);
    EXPECT_EQ (newest.heard.size(), 1u);
    EXPECT_EQ (middle.heard.size(), 1u);
    EXPECT_TRUE (older.heard.empty());
}

TEST_F (SetPipeline, ListenerMayDestroyTheObject)
{
    auto& root = TestNode::NewTree();
    auto& mixer = TestNode::AddTo (root, kMixer);
    mixer.values[kPropMixMerge];
    // The destroyer is registered last so that it runs first. The other listener is still waiting
    // when the mixer goes and must not be called.
    PropertyListener never (mixer, kPropMixMerge), destroyer (mixer, kPropMixMerge);
    destroyer.react = [&]
    {
        root.RemoveChild (kMixer, 0);
        return kStatusOk;
    };

    // The mixer is gone when this returns, so the test reads nothing from it afterwards. Both
    // listeners outlive their object and must cope with that when they are destroyed.
    EXPECT_EQ (mixer.SetBool (kPropMixMerge, 1), kStatusOk);
    EXPECT_TRUE (never.heard.empty());
}

TEST_F (SetPipeline, RegistrationsNeedAFunctionAndAnIdentifier)
{
    std::uint64_t id = 0;
    TestNode root (kRoot);
    // The root gets the same missing function as the node but answers kStatusNotSupported, so it
    // turns registrations down before it looks at the arguments.
    EXPECT_EQ (root.SetPropertyChangeCallback (kPropName, nullptr, nullptr, id), kStatusNotSupported);
    EXPECT_EQ (node.SetPropertyChangeCallback (kPropName, nullptr, nullptr, id), kStatusMissingArgument);
    EXPECT_EQ (node.RemovePropertyChangeCallback (kPropName, 0), kStatusMissingArgument);
    // Removing an identifier that was never given out counts as done; only 0 is an error.
    EXPECT_EQ (node.RemovePropertyChangeCallback (kPropName, 12345), kStatusOk);
    // A failed registration does not write an identifier.
    EXPECT_EQ (id, 0u);
}
