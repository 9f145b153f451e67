/*
 * Checks how a tree of nodes keeps its children in step: places close up after a removal, lookups
 * go by type and place, and notices reach listeners. The tests build a small tree, attach an
 * ObjectListener to a node, change the tree and compare the counts. The last two tests hold
 * notices back with StCollectChildChanges and look at the counts only after its scope has closed.
 */
#include "TestNode.h"

#include "engine/model/StCollectChildChanges.h"

#include <gtest/gtest.h>

using namespace DMixer;

namespace
{

/** Hears that an object's children change or that it goes. */
struct ObjectListener
{
    // Registers its own address as the callback context, so the listener has to stay where it was
    // built for as long as it is registered.
    explicit ObjectListener (CMxBase& o) : object (&o)
    {
        o.SetObjectChangeCallback (
            [] (CMxObject*, ObjectChangeCallbackReason reason, void* context)
            {
                auto& self = *static_cast<ObjectListener*> (context);
                ++(reason == kObjectRemoved ? self.removed : self.changed);
                if (self.react != nullptr)
                    self.react();
                return kStatusOk;
            },
            this, id);
    }

    // Some tests destroy the object while its listener lives. The weak reference is null by then,
    // and there is nothing left to unregister from.
    ~ObjectListener()
    {
        if (object != nullptr)
            object->RemoveObjectChangeCallback (id);
    }

    int changed = 0, removed = 0;
    std::function<void()> react;

private:
    const juce::WeakReference<CMxBase> object;
    std::uint64_t id = 0;
};

} // namespace

TEST (Children, CloseUpWhenOneIsRemoved)
{
    auto& root = TestNode::NewTree();
    auto& mixer = TestNode::AddTo (root, kMixer);
    auto& first = TestNode::AddTo (mixer, kInput);
    auto& second = TestNode::AddTo (mixer, kInput);
    auto& third = TestNode::AddTo (mixer, kInput);
    // Read before the removal, because the reference to the second node is dead afterwards and
    // only its number can still be looked up.
    const auto secondID = second.GetObjectID();
    EXPECT_EQ (FindObject (secondID), &second);

    ObjectListener parent (mixer), child (second);
    // Takes place 1 out of 0, 1, 2: the third node moves from 2 to 1 and the first stays at 0.
    mixer.RemoveChild (kInput, 1);
    EXPECT_EQ (parent.changed, 0) << "only the child says that it goes";
    EXPECT_EQ (child.removed, 1);
    EXPECT_EQ (FindObject (secondID), nullptr);
    EXPECT_EQ (mixer.FindChild (kInput, 1), &third);
    EXPECT_EQ (third.GetInt (kPropParentRelativeIndex), 1);
    EXPECT_EQ (first.GetRelativeIndex(), 0);

    mixer.RemoveAllChildren();
    EXPECT_EQ (parent.changed, 1);
}

TEST (Children, AreFoundByTypeAndPlaceOnly)
{
    auto& root = TestNode::NewTree();
    auto& mixer = TestNode::AddTo (root, kMixer);
    EXPECT_EQ (root.FindChild (kMixer, 0), &mixer);
    EXPECT_EQ (root.FindChild (kMixer, 1), nullptr);
    EXPECT_EQ (root.FindChild (kMixer, 0xffffffffu), nullptr);
    EXPECT_EQ (root.FindChild (static_cast<ObjectType> (-1), 0), nullptr);
    EXPECT_EQ (root.NumChildrenOfType (static_cast<ObjectType> (16)), 0);
    EXPECT_EQ (root.AddChild (nullptr), kStatusMissingArgument);
}

TEST (Children, GetTheirIdentifierBeforeTheirParent)
{
    TestNode parent (kRoot);
    const auto& child = TestNode::AddTo (parent, kMixer);
    // The parent is built first yet ends up with the higher number, so building a node on its own
    // does not number it.
    EXPECT_EQ (child.GetObjectID(), 1u);
    EXPECT_EQ (parent.GetObjectID(), 2u);
}

TEST (Children, FindWhatIsAboveThem)
{
    auto& root = TestNode::NewTree();
    auto& mixer = TestNode::AddTo (root, kMixer);
    auto& effect = TestNode::AddTo (TestNode::AddTo (mixer, kInput), kEffect);
    EXPECT_EQ (effect.ParentOfType (kMixer), &mixer);
    EXPECT_EQ (effect.ParentOfType (kRoot), &root);
    EXPECT_EQ (effect.ParentOfType (kEffect), nullptr) << "an object is not above itself";
    EXPECT_EQ (effect.GetNumInserts(), 4);

    std::uint64_t id = 5;
    EXPECT_EQ (effect.GetDeviceHwID (&id), kStatusMissingArgument);
    // A failed call leaves the caller's variable as it was.
    EXPECT_EQ (id, 5u);
}

TEST (CollectedChanges, ComeOnceAtTheEnd)
{
    auto& root = TestNode::NewTree();
    auto& mixer = TestNode::AddTo (root, kMixer);
    ObjectListener listener (mixer);
    {
        const StCollectChildChanges outer;
        {
            // The end of the inner scope must not report while the outer one is open, so five
            // additions give one notice.
            const StCollectChildChanges inner;
            for (int i = 0; i < 5; ++i)
                TestNode::AddTo (mixer, kInput);
        }
        EXPECT_EQ (listener.changed, 0);
    }
    EXPECT_EQ (listener.changed, 1);
}

TEST (CollectedChanges, SurviveListenersThatChangeTheTree)
{
    auto& root = TestNode::NewTree();
    auto& first = TestNode::AddTo (root, kMixer);
    auto& second = TestNode::AddTo (root, kMixer);
    ObjectListener one (first), two (second);
    auto isDone = false;
    one.react = two.react = [&]
    {
        // Removing a mixer runs a listener's react as well. The flag is set before the removal
        // starts, so the nested calls do nothing.
        if (! std::exchange (isDone, true))
            root.RemoveAllChildrenOfType (kMixer);
    };
    {
        const StCollectChildChanges collect;
        TestNode::AddTo (first, kInput);
        TestNode::AddTo (second, kInput);
    }
    // Both mixers have a notice waiting. Whichever is told first removes the two of them, so the
    // sum is 1 without the test fixing the order.
    EXPECT_EQ (one.changed + two.changed, 1) << "the notice of a destroyed object is dropped";
    EXPECT_EQ (one.removed + two.removed, 2);
}
