#pragma once

#include "library/ZTK2Settings.h"
#include "platform/ZTFolders.h"
#include "sdk-messages/HttpsServer.h"
#include "support/ScriptedDriver.h"
#include "usage/DataReporterHelpers.h"
#include "ZTToolkit.h"

#include <atomic>
#include <gtest/gtest.h>

/** The maker's two services on one server, and a driver with one unit. The user has agreed to reports. */
class UsageTest : public testing::Test
{
protected:
    static constexpr uint64_t hardwareID = 0x1122334455667788;

    UsageTest()
    {
        ZTK2SystemInfo system{};
        system.numDevices = 1;
        driver.answer (kZTK2SelGetSystemInfo, ScriptedDriver::bytesOfRecord (system));
        ZTK2DeviceInfoReply unit{};
        unit.info.type = 5;
        unit.info.numDSPs = 4;
        unit.info.hardwareID = hardwareID;
        unit.info.driverVersion = 0x090D0001;
        driver.answer (kZTK2SelGetDeviceInfo, ScriptedDriver::bytesOfRecord (unit));
        driver.answer (kZTK2SelGetDeviceInfoForHwID, ScriptedDriver::bytesOfRecord (unit));

        setConsent (true);
        setText ("VersionInfoHost", server.getAddress());
    }

    static void setConsent (bool agreed)
    {
        ZT::OsDataSetVal ("Software\\Zentara Audio\\SendUserMetrics", "SendUserMetrics", agreed ? 1 : 0);
    }
    static void setText (const char* name, const std::string& text)
    {
        OsDataSetBuf (ZTK2Settings::kPath, name, kXRegString, text.c_str(), int (text.size() + 1), 0);
    }

    /** What the version service says. */
    std::string getInfo() const
    {
        return "<ztkparams><segment><writekey>A@b</writekey><base_url>HTTPS://" + server.getAddress()
               + "/v1</base_url><context>{\"k\": [1]}</context><user_id>" + userID
               + "</user_id></segment></ztkparams>";
    }

    HttpsServer::Answer answer (const HttpsServer::Request& request)
    {
        if (isHanging)
            hung.wait (20000);
        if (request.isFor ("/verinfo"))
            return { 200, info.empty() ? getInfo() : info };
        return { refuses && refuses (request) ? 503 : 200, {} };
    }

    static juce::File cacheFile()
    {
        return juce::File (juce::String (ZTFolders::preferences())).getChildFile (".ZTK-user-metrics-cache");
    }

    ScriptedDriver driver;
    std::string userID = "u1", info;
    std::function<bool (const HttpsServer::Request&)> refuses;
    std::atomic<bool> isHanging{ false };
    juce::WaitableEvent hung{ true };
    HttpsServer server{ [this] (const HttpsServer::Request& request) { return answer (request); } };
};
