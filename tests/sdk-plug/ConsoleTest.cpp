// A plug-in that comes with the programs, in the console's own host.

#include "plug/CZTKPlug.h"
#include "shared/ZTPlugInInstance.h"
#include "support/DriverProcess.h"
#include "support/PrivateHome.h"

#include <gtest/gtest.h>

TEST (PlugInConsoleTest, AMonoChannelHasOneSide)
{
    const PrivateHome home;
    DriverProcess driver;
    ASSERT_TRUE (driver.start());

    const auto share = juce::File (BinFolder()).getSiblingFile ("share");
    const auto file = share.getChildFile ("Zentara Audio/Corvane/Plugins/ZTK Sample Strip.vst");
    juce::String error;
    const auto plugIn = ZTPlugInInstance::Create (file, 48000, 64, error);
    ASSERT_NE (plugIn, nullptr) << error;

    IZTKPlug* plug = nullptr;
    ASSERT_EQ (plugIn->vendorSpecific (kZTKGetPlug, 0, &plug), 1);
    for (const int channels : { 1, 2 })
    {
        plugIn->SetChannelCount (channels);
        plugIn->prepareToPlay (48000, 64);
        plugIn->chainChanged (channels);
        EXPECT_EQ (plug->GetNumInputs(), channels);
        EXPECT_EQ (plug->GetNumOutputs(), channels);
        EXPECT_FALSE (plug->isErrorDisabled());
    }
}
