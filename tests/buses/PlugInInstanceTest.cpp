/*
 * Loads test plug-ins from files, saves and restores their settings, and checks what the manager
 * hands out when one of them ends the process. Three tests play a program that starts three times:
 * two starts die in child processes made by EXPECT_EXIT, and the third happens in the test itself.
 * Memory of the children is lost, so the third start can know whom to pass over only from what
 * they left outside it.
 */
#include "engine/services/MixerPluginManager.h"
#include "shared/ZTPlugInFiles.h"
#include "shared/ZTPlugInInstance.h"
#include "support/InstalledPlugIns.h"

#include <gtest/gtest.h>

namespace
{
std::unique_ptr<ZTPlugInInstance> create (const char* name)
{
    juce::String error;
    auto instance =
        ZTPlugInInstance::Create (ZTPlugInFiles::PlugIns().getChildFile (name), 48000, 256, error);
    // A function that returns a value can't use ASSERT, so a failed load is recorded here and the
    // caller still gets the null pointer.
    EXPECT_NE (instance, nullptr) << error;
    return instance;
}

juce::MemoryBlock stateOf (ZTPlugInInstance& plugIn)
{
    juce::MemoryBlock state;
    plugIn.getStateInformation (state);
    return state;
}
} // namespace

class PlugInInstanceTest : public testing::Test
{
protected:
    InstalledPlugIns installed{ { "ZTK Alpha", "ZTK Beta" } };
};

TEST_F (PlugInInstanceTest, KeepsItsSettingsAndRefusesDamagedOnes)
{
    auto original = create ("ZTK Alpha.vst");
    original->getParameters()[2]->setValue (0.25f);
    const auto state = stateOf (*original);

    auto copy = create ("ZTK Alpha.vst");
    copy->setStateInformation (state.getData(), (int) state.getSize());
    EXPECT_FLOAT_EQ (copy->getParameters()[2]->getValue(), 0.25f);
    // Differs from the 0.25 in the saved state, so a damaged copy that was applied after all would
    // show in the last check.
    copy->getParameters()[2]->setValue (0.5f);

    // Every shorter piece of the file, and sizes in it that do not hold, leave the plug-in alone.
    for (size_t size = 0; size < state.getSize(); ++size)
        EXPECT_FALSE (copy->LoadPreset (state.getData(), size));
    constexpr size_t chunkSizeAt = 156;
    // Two negative sizes, one far beyond the data, and a small one that doesn't fit the chunk
    // either.
    for (int claimed : { -1, -2147483647, 2000000000, 17 })
    {
        juce::MemoryBlock damaged (state);
        // The file stores this size with the high byte first, so a claim of 17 has to be written
        // as 00 00 00 11.
        const int bigEndian = (int) juce::ByteOrder::swapIfLittleEndian ((juce::uint32) claimed);
        damaged.copyFrom (&bigEndian, (int) chunkSizeAt, sizeof (bigEndian));
        EXPECT_FALSE (copy->LoadPreset (damaged.getData(), damaged.getSize())) << claimed;
    }
    EXPECT_FLOAT_EQ (copy->getParameters()[2]->getValue(), 0.5f);
}

TEST_F (PlugInInstanceTest, IsKnownByANumberUntilItIsGivenBack)
{
    auto plugIn = create ("ZTK Alpha.vst");
    const auto number = plugIn->GetNumber();
    EXPECT_EQ (ZTPlugInInstance::FromNumber (number), plugIn.get());
    EXPECT_EQ (ZTPlugInInstance::FromPointer (plugIn.get()), plugIn.get());
    // No object lives at this address, so the answer has to come from comparing pointers and not
    // from reading through them.
    EXPECT_EQ (ZTPlugInInstance::FromPointer (reinterpret_cast<void*> (0x1234)), nullptr);

    auto* given = plugIn.release();
    MixerPluginManager::getInstance().DestroyPlugin (given);
    EXPECT_EQ (ZTPlugInInstance::FromNumber (number), nullptr);
    EXPECT_EQ (ZTPlugInInstance::FromPointer (given), nullptr);
}

TEST_F (PlugInInstanceTest, ScanPassesOverAPlugInThatBringsTheProgramDown)
{
    installed.install ("ZTK Crash");
    for (int start = 0; start < 2; ++start)
        EXPECT_EXIT (MixerPluginManager::getInstance(), testing::ExitedWithCode (7), "");

    auto& manager = MixerPluginManager::getInstance(); // the third
    EXPECT_NE (std::unique_ptr<ZTPlugInInstance> (manager.CreatePluginFromName ("Beta")), nullptr);
    EXPECT_EQ (manager.CreatePluginFromName ("Crash"), nullptr);
}

TEST_F (PlugInInstanceTest, AKnownPlugInThatBringsTheProgramDownIsPassedOverToo)
{
    // The manager starts undisturbed and the variable is set after that, so the exit comes from
    // creating a plug-in and not from the scan. It is set in the child only: in the third start
    // Alpha could load, and null means that it was passed over.
    const auto failLater = []
    {
        auto& manager = MixerPluginManager::getInstance();
        ::setenv ("ZT_TEST_PLUG_INS_FAIL", "on loading", 1);
        manager.CreatePluginFromName ("Alpha");
    };
    for (int start = 0; start < 2; ++start)
        EXPECT_EXIT (failLater(), testing::ExitedWithCode (7), "");

    auto& manager = MixerPluginManager::getInstance(); // the third
    EXPECT_EQ (manager.CreatePluginFromName ("Alpha"), nullptr);
    EXPECT_NE (std::unique_ptr<ZTPlugInInstance> (manager.CreatePluginFromName ("Beta")), nullptr);
}

TEST_F (PlugInInstanceTest, SettingsThatBringTheProgramDownArePassedOverToo)
{
    juce::MemoryBlock state;
    create ("ZTK Alpha.vst")->getStateInformation (state);
    // Unlike failLater above, this also runs in the test's own process, where applying the
    // settings would end the whole test program. That the third call returns is the proof, and the
    // variable has to be unset afterwards.
    const auto restore = [&]
    {
        ::setenv ("ZT_TEST_PLUG_INS_FAIL", "on settings", 1);
        auto& manager = MixerPluginManager::getInstance();
        const std::unique_ptr<ZTPlugInInstance> plugIn (manager.CreatePluginFromName ("Alpha"));
        manager.RestorePluginState (*plugIn, state);
    };
    for (int start = 0; start < 2; ++start)
        EXPECT_EXIT (restore(), testing::ExitedWithCode (7), "");
    restore(); // the third
    ::unsetenv ("ZT_TEST_PLUG_INS_FAIL");
}

TEST_F (PlugInInstanceTest, OnlyKnownFilesAreLoaded)
{
    // A working plug-in just beside the folder, so a refusal is about its place and not its
    // content.
    const auto outside = installed.folder().getParentDirectory().getChildFile ("ZTK Outside.vst");
    ASSERT_TRUE (InstalledPlugIns::original().copyFileTo (outside));
    auto& manager = MixerPluginManager::getInstance();

    juce::PluginDescription foreign;
    foreign.fileOrIdentifier = outside.getFullPathName();
    foreign.uniqueId = 12345;
    EXPECT_EQ (manager.CreatePluginFromForeignDesc (foreign), nullptr);
    EXPECT_EQ (manager.CreatePluginFromName ("../ZTK Outside"), nullptr);

    // A path from elsewhere is matched by its file name to the installed plug-in.
    foreign.fileOrIdentifier = "/somewhere/else/ZTK Beta.vst";
    std::unique_ptr<ZTPlugInInstance> found (manager.CreatePluginFromForeignDesc (foreign));
    ASSERT_NE (found, nullptr);
    EXPECT_EQ (found->getName(), "ZTK Beta");
}
