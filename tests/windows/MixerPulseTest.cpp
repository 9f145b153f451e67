/*
 * Leaves a MixerPulse without beats on the toolkit's loop and checks that the silence and the beat
 * that ends it are each told once, so two changes in all.
 */
#include "window/MixerPulse.h"
#include "support/ToolkitLoop.h"

#include <gtest/gtest.h>

TEST (MixerPulse, AMixerThatHangsIsNoticedAndWelcomedBack)
{
    int changes = 0;
    MixerPulse pulse ([&] { ++changes; });
    runFor (100);
    EXPECT_FALSE (pulse.hasStopped()) << "none is expected yet";

    pulse.setExpected (true);
    runFor (1000);
    pulse.beat();
    runFor (2500);
    EXPECT_FALSE (pulse.hasStopped());
    EXPECT_TRUE (runUntil ([&] { return pulse.hasStopped(); }));
    pulse.beat();
    EXPECT_FALSE (pulse.hasStopped());
    EXPECT_EQ (changes, 2);
}
