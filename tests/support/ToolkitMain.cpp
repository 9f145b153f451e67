#include "support/PrivateHome.h"
#include "ZTToolkit.h"
#include <gtest/gtest.h>

// Test binaries run with the toolkit's message loop on the main thread, and without a display if there is
// none.
namespace
{
struct TestApplication : juce::JUCEApplicationBase
{
    const juce::String getApplicationName() override { return "ZT tests"; }
    const juce::String getApplicationVersion() override { return "1.0"; }
    bool moreThanOneInstanceAllowed() override { return true; }
    void initialise (const juce::String&) override {}
    void shutdown() override {}
    void anotherInstanceStarted (const juce::String&) override {}
    void systemRequestedQuit() override {}
    void suspended() override {}
    void resumed() override {}
    void unhandledException (const std::exception*, const juce::String&, int) override {}
};
} // namespace

int main (int argc, char** argv)
{
    testing::InitGoogleTest (&argc, argv);
    // The driver that a machine without a graphics card has leaves memory behind when it is unloaded.
    ::setenv ("ZT_NO_OPENGL", "1", 0);
    const PrivateHome home;
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase*
    { return new TestApplication; };
    juce::ScopedJuceInitialiser_GUI toolkit;
    return RUN_ALL_TESTS();
}
