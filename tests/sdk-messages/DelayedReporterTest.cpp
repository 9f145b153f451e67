/*
 * Tests that reports on loaded plug-ins are held back for about a second, so that single plug-ins
 * are reported and a whole song is not. Events are posted to a reporter, and the fixture's local
 * server shows what arrived and when.
 */
#include "plug/CZTKPlug.h"
#include "sdk-messages/UsageFixture.h"
#include "support/ChildProgram.h"
#include "usage/DelayedDataReporter.h"

namespace
{
juce::String EventOf (const std::string& body)
{
    return juce::JSON::parse (juce::String::fromUTF8 (body.c_str()))["event"].toString();
}
void Wait (int milliseconds) { std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds)); }
} // namespace

TEST_F (UsageTest, OnePlugInIsReportedAfterASecondAndWhatItLacksToo)
{
    DelayedDataReporter reporter;
    {
        const CZTKPlug plug;
        reporter.postLoadedPluginMessage (&plug, true);
        reporter.postOutOfDSPMessage();
    } // reports don't need it any more
    // Well within the second of delay, so nothing may have been sent yet.
    Wait (700);
    EXPECT_TRUE (server.getRequests().empty());
    ASSERT_TRUE (eventually ([&] { return server.getBodies ("/v1/track").size() == 2; }));
    EXPECT_EQ (EventOf (server.getBodies ("/v1/track")[0]), "Loaded Plugin");
    EXPECT_EQ (EventOf (server.getBodies ("/v1/track")[1]), "Exceeded Resource Limit");
}

TEST_F (UsageTest, ASongThatLoadsFiftyPlugInsIsNoReport)
{
    DelayedDataReporter reporter;
    const CZTKPlug plugs[50];
    // Gaps of 10 ms are far shorter than the delay, so the fifty loads form one burst of at least
    // half a second.
    for (const auto& plug : plugs)
    {
        reporter.postLoadedPluginMessage (&plug, true);
        Wait (10);
    }
    reporter.postOutOfDSPMessage();
    Wait (3300);
    EXPECT_TRUE (server.getRequests().empty());

    // From then on a single one counts again, but not when it goes at once.
    reporter.postLoadedPluginMessage (&plugs[0], true);
    reporter.postLoadedPluginMessage (&plugs[0], false);
    // Longer than the delay: a report that the removal hadn't cancelled would have arrived by now.
    Wait (1300);
    EXPECT_TRUE (server.getRequests().empty());
    reporter.postLoadedPluginMessage (&plugs[0], true);
    EXPECT_TRUE (eventually ([&] { return server.getBodies ("/v1/track").size() == 1; }));
}
