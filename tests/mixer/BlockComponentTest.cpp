/*
 * Checks how a control writes properties to its mixer input: what becomes an undo step, what
 * happens when a write fails or one side is gone, and which flags the modifier keys give. Changes
 * made through the control are recorded in the shared undo manager, while those made directly at
 * the input only prepare a state.
 */
#include "mixer/TestUnits.h"

#include "shared/MixerBlockComponent.h"

using namespace DMixer;

class BlockComponents : public TestEngine
{
protected:
    BlockComponents() { MixerBlockComponent::setUndoManager (&history); }
    ~BlockComponents() override
    {
        // The undo manager and the modifier keys are static and outlive the fixture. Left alone,
        // the pointer would dangle once history is destroyed, and pressed keys would leak into the
        // next test.
        MixerBlockComponent::setUndoManager (nullptr);
        juce::ModifierKeys::currentModifiers = {};
    }

    PrivateHome home;
    juce::UndoManager history;
    CMxInput& input = Input (AddMixer (kMixerTypeKelmoor), 0);
    MixerBlockComponent control{ &input };
};

TEST_F (BlockComponents, ADragIsOneStepAndEachClickIsOne)
{
    input.SetFloat (kPropFaderLevelTapered, 0.2f);
    for (int i = 1; i <= 10; ++i)
        EXPECT_EQ (control.SetFloatProperty (kPropFaderLevelTapered, 0.2f + 0.05f * (float) i, true),
                   kStatusOk);
    // Ten changes from 0.25 to 0.7 were one drag, so a single undo goes back past all of them to
    // 0.2.
    history.undo();
    EXPECT_EQ (input.GetFloat (kPropFaderLevelTapered), 0.2f);
    EXPECT_FALSE (history.canUndo());

    control.SetFloatProperty (kPropFaderLevelTapered, 0.5f, true);
    history.undo();
    EXPECT_EQ (input.GetFloat (kPropFaderLevelTapered), 0.2f);

    control.SetBoolProperty (kPropMute, true, true);
    // Unlike the fader's moves, two changes of a switch must not merge: the first undo gives true
    // again, the second false.
    control.SetBoolProperty (kPropMute, false, true);
    history.undo();
    EXPECT_TRUE (input.GetBool (kPropMute));
    history.undo();
    EXPECT_FALSE (input.GetBool (kPropMute));
}

TEST_F (BlockComponents, FailuresAndLostControlsLeaveNoHarm)
{
    EXPECT_EQ (control.SetIntProperty (kPropGain, 3, true), kStatusWrongType);
    EXPECT_FALSE (history.canUndo());

    auto shortLived = std::make_unique<MixerBlockComponent> (&input);
    shortLived->SetBoolProperty (kPropMute, true, true);
    shortLived.reset();
    // The step outlived the control that made it. Undoing it must neither touch the dead control
    // nor change the input, which stays muted.
    history.undo();
    EXPECT_TRUE (input.GetBool (kPropMute));

    // The input goes with its mixer, so the reference input must not be used from here on. The
    // control has to notice the loss and return an error.
    Root().RemoveAllChildrenOfType (kMixer);
    EXPECT_EQ (control.SetBoolProperty (kPropMute, true, true), kStatusMissingArgument);
}

TEST_F (BlockComponents, KeysChooseTheFlags)
{
    using Keys = juce::ModifierKeys;
    // Command adds 0x01 and alt adds 0x06, of which shift takes 0x04 away again: all three
    // together give 0x01 | 0x02 = 0x03.
    const std::pair<int, unsigned> cases[] = {
        { 0, 0 },
        { Keys::commandModifier, 0x01 },
        { Keys::altModifier, 0x06 },
        { Keys::altModifier | Keys::shiftModifier, 0x02 },
        { Keys::commandModifier | Keys::altModifier, 0x07 },
        { Keys::commandModifier | Keys::altModifier | Keys::shiftModifier, 0x03 }
    };
    for (auto [keys, flags] : cases)
    {
        Keys::currentModifiers = Keys (keys);
        EXPECT_EQ (MixerBlockComponent::GetSetPropertyFlags(), flags) << keys;
    }
}
