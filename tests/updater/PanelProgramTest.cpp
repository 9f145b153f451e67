// The menu entry for the audio settings, where there is no engine that could show them.

#include "platform/ZTFolders.h"
#include "platform/ZTTurn.h"
#include "support/ChildProgram.h"
#include <gtest/gtest.h>

TEST (PanelProgram, GivesUpAtOnceWithoutAnEngine)
{
    ::setenv ("ZT_MIXER_ENGINE", "/nowhere", 1);
    ChildProgram panel;
    panel.start ("zt-coreaudio-panel", {});
    EXPECT_FALSE (panel.endsWell());
    EXPECT_FALSE (panel.isRunning());
}

TEST (PanelProgram, ASecondStartLeavesItToTheFirst)
{
    ::setenv ("ZT_MIXER_ENGINE", "/nowhere", 1);
    const ZTTurn first (ZTFolders::caches(), "audio-settings.lock");
    ChildProgram panel;
    panel.start ("zt-coreaudio-panel", {});
    EXPECT_TRUE (panel.endsWell());
}
