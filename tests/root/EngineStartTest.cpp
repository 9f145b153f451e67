#include "RunningEngine.h"

#include "engine/root/MixerServerUpdateTimer.h"
#include "interface/ZTK2Models.h"

#include <gtest/gtest.h>

TEST (EngineStart, WithoutUnitsThereIsOneMixerOfTheDefaultModel)
{
    RunningEngine engine;
    engine.Start();

    auto& root = engine.Root();
    ASSERT_EQ (root.NumChildrenOfType (kMixer), 1);
    EXPECT_EQ (engine.Mixer().GetInt (kPropMixerTypeId), kMixerTypeKelmoor);
    EXPECT_GT (engine.Mixer().NumChildrenOfType (kInput), 0);
    EXPECT_EQ (root.GetInt (kPropMixerState), 1);
    EXPECT_EQ (root.GetBool (kPropDirty), 0);
    EXPECT_FALSE (engine.undo->canUndo());
    EXPECT_EQ (DMixer::FindObject (0), &root);
    EXPECT_TRUE (MixerServerUpdateTimer::sInstance->areTimersRunning());

    engine.Stop();
    EXPECT_EQ (DMixer::GetRoot(), nullptr);
    DMixer::Cleanup(); // harmless
}
