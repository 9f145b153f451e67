#include "platform/HardwareIdText.h"
#include "sdk-messages/UsageFixture.h"
#include "support/ChildProgram.h"
#include "usage/DataReporter.h"
#include "usage/https/ZTHttps.h"

namespace
{
const std::string profile = "{\"model\": \"a { b\", \"hardware_ids\": [\"A\", \"B\"]}";

juce::var Parsed (const std::string& text)
{
    return juce::JSON::parse (juce::String::fromUTF8 (text.c_str()));
}

/** A record as the file has it: `size` characters long. */
std::string Record (const std::string& name, size_t size = 0)
{
    auto record = "{\"userId\": \"__unknown__user_id__\", \"name\": \"" + name + " }{\\\"\", \"fill\": \"";
    record.resize (std::max (record.size() + 2, size) - 2, 'x');
    return record + "\"}";
}

void WriteCache (const juce::File& file, const std::vector<std::string>& records)
{
    juce::MemoryBlock content;
    for (const auto& record : records)
        content.append (record.c_str(), record.size() + 1), content.append ("\n", 1);
    file.replaceWithData (content.getData(), content.getSize());
}

std::string ReadCache (const juce::File& file)
{
    juce::MemoryBlock content;
    file.loadFileAsData (content);
    return content.toString().isEmpty()
               ? std::string()
               : std::string (static_cast<const char*> (content.getData()), content.getSize());
}

bool Ends (const DataReporter& reporter)
{
    return eventually ([&] { return ! reporter.isRunning(); });
}
} // namespace

TEST_F (UsageTest, WithoutConsentNothingLeavesTheComputer)
{
    OsDataDelVal ("Software\\Zentara Audio\\SendUserMetrics", "SendUserMetrics", 0);
    WriteCache (cacheFile(), { Record ("old") });
    DataReporter reporter;
    const ReportedPlugIn plug{ "Comp" };
    reporter.sendLoadedPluginMessage (&plug, true);
    reporter.sendOutOfDSPMessage();
    reporter.sendConnectEventMessage (profile);
    reporter.sendCachedData();
    ASSERT_TRUE (Ends (reporter));

    EXPECT_TRUE (server.getRequests().empty());
    EXPECT_EQ (ReadCache (cacheFile()).size(), Record ("old").size() + 2);

    setConsent (true); // counts from the next event on
    reporter.sendLoadedPluginMessage (&plug, true);
    ASSERT_TRUE (Ends (reporter));
    EXPECT_EQ (server.getBodies ("/v1/track").size(), 1u);
}

TEST_F (UsageTest, AReportSaysWhatWasLoadedWhere)
{
    DataReporter reporter;
    const ReportedPlugIn plug{ "\"Comp\" \\ 2", "vst" };
    EXPECT_EQ (reporter.sendLoadedPluginMessage (nullptr, true), kZTK2ErrNullPointer);
    reporter.sendLoadedPluginMessage (&plug, false);
    reporter.sendLoadedPluginMessage (&plug, true);
    ASSERT_TRUE (Ends (reporter));

    const auto requests = server.getRequests();
    ASSERT_EQ (requests.size(), 2u);
    char uuid[128];
    FormatHardwareIdText (hardwareID, uuid);
    EXPECT_EQ (requests[0].line, "GET /verinfo?hwID[]=" + std::string (uuid) + " HTTP/1.1");
    EXPECT_NE (requests[0].headers.find ("User-Agent: ZTK Software/"), std::string::npos);
    EXPECT_NE (requests[1].headers.find ("Authorization: Basic QUBiOg=="), std::string::npos);
    EXPECT_NE (requests[1].headers.find ("Content-Type: application/json"), std::string::npos);

    const auto report = Parsed (requests[1].body);
    EXPECT_EQ (report["userId"], "u1");
    EXPECT_EQ (report["context"]["k"][0], juce::var (1));
    EXPECT_EQ (report["event"], "Loaded Plugin");
    EXPECT_EQ (report["properties"]["name"], "\"Comp\" \\ 2");
    EXPECT_EQ (report["properties"]["_tracking_id"], "1");
    EXPECT_EQ (report["properties"]["plugin"]["devices"][0]["device_id"], juce::var (uuid));
    EXPECT_EQ (report["properties"]["plugin"]["devices"][0]["connection"], "thunderbolt");
}

TEST_F (UsageTest, WhatCannotBeSentIsSentLater)
{
    refuses = [] (auto&) { return true; };
    DataReporter reporter;
    reporter.addDSPSpanInfo (
        DataReporter::e_spanInfoCountChanged, 4,
        "ztk_metric_name:Corvane 1ztk_metric_dev_id:x-yztk_metric_active:2ztk_metric_index:3"
        "ztk_metric_change:more");
    ASSERT_TRUE (Ends (reporter));
    const auto kept = ReadCache (cacheFile());
    ASSERT_FALSE (kept.empty());
    EXPECT_EQ (kept.substr (kept.size() - 3), std::string ("}\0\n", 3));

    refuses = nullptr;
    reporter.sendCachedData();
    ASSERT_TRUE (eventually ([&] { return server.getBodies ("/v1/batch").size() == 1; }));
    ASSERT_TRUE (Ends (reporter));
    const auto record = Parsed (server.getBodies ("/v1/batch")[0])["batch"][0];
    EXPECT_EQ (record["type"], "track");
    EXPECT_EQ (record["properties"]["spanCount"], "4");
    EXPECT_EQ (record["properties"]["spansChanged"], "more");
    EXPECT_EQ (record["properties"]["deviceName"], "Corvane 1");
    EXPECT_FALSE (cacheFile().exists());
}

TEST_F (UsageTest, ABatchThatFailsGoesBackIntoTheFile)
{
    WriteCache (cacheFile(), { Record ("1", 200000), Record ("2", 200000), Record ("3", 200000) });
    refuses = [] (const HttpsServer::Request& request)
    {
        if (request.body.find ("\"name\": \"3") == std::string::npos)
            return false;
        UsageCache().append ({ Record ("meanwhile") });
        return true;
    };
    DataReporter reporter;
    reporter.sendCachedData();
    ASSERT_TRUE (eventually ([&] { return server.getBodies ("/v1/batch").size() == 2; }));
    ASSERT_TRUE (Ends (reporter));

    const auto batches = server.getBodies ("/v1/batch");
    EXPECT_EQ (Parsed (batches[0])["batch"].size(), 2);
    EXPECT_EQ (Parsed (batches[1])["batch"].size(), 1);
    const std::string end ("\0\n", 2);
    EXPECT_EQ (ReadCache (cacheFile()), Record ("meanwhile") + end + Record ("3", 200000) + end);
}

TEST_F (UsageTest, DamagedFilesAndAnswersAreRefusedWhole)
{
    WriteCache (cacheFile(), { Record ("good"), "{\"name\": " });
    DataReporter reporter;
    reporter.sendCachedData();
    ASSERT_TRUE (Ends (reporter));
    EXPECT_TRUE (server.getRequests().empty());
    EXPECT_TRUE (cacheFile().getSiblingFile (".ZTK-user-metrics-cache.bad").existsAsFile());

    const auto good = getInfo();
    for (const auto& damaged :
         { good.substr (0, good.size() / 2),
           std::string ("<ztkparams><segment><context>{\"a\"</context><user_id>u2</user_id>"
                        "</segment></ztkparams>"),
           std::string (2 << 20, ' ') })
    {
        info = damaged;
        reporter.sendExceededResourceLimitMessage ("memory");
        ASSERT_TRUE (Ends (reporter));
    }
    EXPECT_TRUE (server.getBodies ("/v1").empty());
    const auto kept = ReadCache (cacheFile());
    EXPECT_EQ (std::count (kept.begin(), kept.end(), '\0'), 3);
    EXPECT_EQ (kept.find ("u2"), std::string::npos);
}

TEST_F (UsageTest, AHangingServerKeepsNobody)
{
    isHanging = true;
    const auto start = juce::Time::getMillisecondCounter();
    {
        DataReporter reporter;
        reporter.sendConnectEventMessage (profile);
        reporter.sendExceededResourceLimitMessage ("memory");
        EXPECT_LT (juce::Time::getMillisecondCounter() - start, 1000u);
        ASSERT_TRUE (eventually ([&] { return ! server.getRequests().empty(); }));
    }
    EXPECT_LT (juce::Time::getMillisecondCounter() - start, 5000u);
    hung.signal();
    const auto kept = ReadCache (cacheFile());
    EXPECT_EQ (std::count (kept.begin(), kept.end(), '\0'), 2);
}

TEST_F (UsageTest, UnitsTellTheUser)
{
    DeviceDatabase::getInstance().addEntry ("A", "known");
    DataReporter reporter;
    reporter.sendConnectEventMessage (profile);
    EXPECT_EQ (reporter.sendConnectEventMessage ("{\"hardware_ids\": null}"), kZTK2OK);
    EXPECT_EQ (reporter.sendConnectEventMessage ("{\"hardware_ids\": [\"A\"]"), kZTK2ErrInvalidArgument);
    ASSERT_TRUE (Ends (reporter));

    EXPECT_EQ (server.getRequests()[0].line, "GET /verinfo?hwID[]=B HTTP/1.1");
    EXPECT_EQ (DeviceDatabase::getInstance().getUserIDForDeviceUUID ("B"), "u1");
    const juce::File database{ juce::String (DeviceDatabase::getFullPath()) };
    EXPECT_TRUE (database.loadFileAsString().contains ("<device hwIdStr=\"B\" userIdStr=\"u1\"/>"));

    const auto events = server.getBodies ("/v1/track");
    ASSERT_EQ (events.size(), 1u);
    EXPECT_EQ (Parsed (events[0])["properties"]["model"], "a { b");
    EXPECT_EQ (Parsed (events[0])["properties"]["_tracking_id"], "1");

    // What other programs have learnt meanwhile stays.
    database.replaceWithText (database.loadFileAsString().replace ("\"B\"", "\"C\""));
    DeviceDatabase::getInstance().addEntry ("D", "u4");
    EXPECT_EQ (DeviceDatabase::getInstance().writeToFile(), kZTK2OK);
    for (const auto* unit : { "A", "B", "C", "D" })
        EXPECT_TRUE (database.loadFileAsString().contains ("hwIdStr=\"" + juce::String (unit))) << unit;
}

TEST_F (UsageTest, OnlyTheRightServerGetsAnything)
{
    const auto ask = [] (const std::string& url)
    {
        ZTHttps::Request request;
        request.url = url;
        return ZTHttps::send (request).status;
    };
    EXPECT_EQ (ask ("https://" + server.getAddress() + "/verinfo"), 200);
    EXPECT_EQ (ask ("http://" + server.getAddress() + "/verinfo"), 0);
    setText ("CertificateFile", "");
    EXPECT_EQ (ask ("https://" + server.getAddress() + "/verinfo"), 0);
    EXPECT_EQ (server.getRequests().size(), 1u);
}

TEST (UsageCache, TakesOnlySettingsThatMakeSense)
{
    const juce::File file (juce::String (ZTFolders::support()) + "/ZTxtraconfig.xml");
    const auto load = [&] (const juce::String& values)
    {
        file.replaceWithText ("<ztkparams><xtraconfig><userMetrics>" + values
                              + "</userMetrics></xtraconfig></ztkparams>");
        UsageCache cache;
        EXPECT_TRUE (cache.loadXtraConfigFile());
        return cache.getSettings();
    };
    EXPECT_EQ (load ("<cacheFileName>../x</cacheFileName>").cacheFileName, ".ZTK-user-metrics-cache");
    EXPECT_EQ (load ("<cacheFileName>x</cacheFileName>").cacheFileName, "x");
    EXPECT_EQ (load ("<cacheFileMaxSize>-5</cacheFileMaxSize>").cacheFileMaxSize, 4 << 20);
    EXPECT_EQ (load ("<cacheFilePurgeSize>5000000</cacheFilePurgeSize>").cacheFilePurgeSize, 1 << 20);
    EXPECT_FALSE (load ("<cacheSendAsBatch>0</cacheSendAsBatch>").cacheSendAsBatch);
}

TEST (UsageCache, DropsTheOldestRecordsWhole)
{
    UsageCache cache;
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ (cache.append ({ Record (std::to_string (i), 1000000) }), kZTK2OK);
    const auto records = cache.beginPass();
    ASSERT_EQ (records.size(), 3u);
    EXPECT_EQ (records.front(), Record ("2", 1000000));
}

TEST (UsageCache, KeepsWhatAProgramThatDiedWasSending)
{
    UsageCache other;
    other.append ({ Record ("1") });
    {
        UsageCache dying;
        EXPECT_EQ (dying.beginPass().size(), 1u);
        other.append ({ Record ("2") });
        EXPECT_TRUE (other.beginPass().empty()); // it is still at it
    }
    EXPECT_EQ (other.beginPass(), (UsageCache::Records{ Record ("1"), Record ("2") }));
    EXPECT_EQ (other.endPass ({}), kZTK2OK);
    EXPECT_TRUE (other.beginPass().empty());
}

TEST (DataReporterHelpers, ReadAndChangeJsonText)
{
    using namespace DataReporterHelpers;
    const std::string json =
        "{\"a\" : 1, \"n\": null, \"t\": \"x \\\" y\", \"l\": [\"]\", \"b\"],\n\"open\": \"z";
    const std::pair<const char*, const char*> cases[] = { { "a", "" },       { "n", "null" },
                                                          { "t", "x\\\"y" }, { "l", "[\"]\",\"b\"]" },
                                                          { "open", "" },    { "none", "" } };
    for (const auto& [key, value] : cases)
        EXPECT_EQ (jsonGetValueForKey (json, key), value) << key;

    std::string record = "{\"userId\": \"__unknown__user_id__\", \"k\": 1}";
    jsonUpdateValueForKey (record, "userId", "u1");
    EXPECT_EQ (record, "{\"userId\": \"u1\", \"k\": 1}");
    EXPECT_EQ (jsonToStringArray ("[ \" x\", \"y\", \"z"), (std::vector<std::string>{ "x", "y" }));
    EXPECT_EQ (jsonGetDeviceUuid ("{\"hardware_ids\": [\"A\", \"B\"]}"), "A");
}

TEST (HardwareIdText, ReadsAsItDidEverywhere)
{
    char text[128];
    FormatScrambledIdText (0x0123456789ABCDEF, text);
    EXPECT_STREQ (text, "01234-56789-abcde-f9c24");
}
