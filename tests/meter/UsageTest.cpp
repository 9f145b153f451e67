/*
 * Lets a running meter see two units come, the first without the user's consent and the second
 * with it, and counts the reports that reach a local HTTPS server. The settings lead the program
 * to that server, whose answer names the server itself as the place for reports.
 */
#include "library/ZTK2Settings.h"
#include "library/ZTSettingsStore.h"
#include "meter/RunningMeter.h"
#include "sdk-messages/HttpsServer.h"
#include "support/DriverProcess.h"

#include <gtest/gtest.h>

namespace
{
TEST (MeterUsage, AUnitThatComesIsOneReportWithTheUsersConsentAndNoneWithout)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    std::string address;
    HttpsServer server (
        [&] (const HttpsServer::Request& request) -> HttpsServer::Answer
        {
            if (! request.isFor ("/verinfo"))
                return {};
            return { 200, "<ztkparams><segment><writekey>A</writekey><base_url>https://" + address
                              + "/v1</base_url><user_id>u1</user_id></segment></ztkparams>" };
        });
    // The handler holds address by reference, so it can be filled in once the server has one. This
    // and the setting have to be done before the meter starts.
    address = server.getAddress();
    OsDataSetBuf (ZTK2Settings::kPath, "VersionInfoHost", kXRegString, address.c_str(),
                  (int) address.size() + 1, 0);
    const auto consent = [] (uint32_t agreed)
    { ZT::OsDataSetVal ("Software\\Zentara Audio\\SendUserMetrics", "SendUserMetrics", agreed, 0); };
    const auto numReports = [&] { return server.getBodies ("/v1/track").size(); };

    DriverProcess driver (0);
    ASSERT_TRUE (driver.start());
    const RunningMeter meter;
    consent (0);
    driver.control ("plug corvane A1B2C3");
    EXPECT_TRUE (runUntil ([&] { return meter.findShown ("ZTK2CPUSLIDER") != nullptr; }));
    // The unit is already on show, so a report would have had time to arrive by the end of this
    // wait.
    runFor (1500);
    EXPECT_EQ (numReports(), 0u);

    consent (1);
    driver.control ("plug corvane A1B2C4");
    ASSERT_TRUE (runUntil ([&] { return numReports() > 0; }));
    // Leaves time for a surplus report, be it a repeated one or a late one for the first unit.
    runFor (2500);
    EXPECT_EQ (numReports(), 1u);
    EXPECT_NE (server.getBodies ("/v1/track")[0].find ("hardware_ids"), std::string::npos);
}
} // namespace
