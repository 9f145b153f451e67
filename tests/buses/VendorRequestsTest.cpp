#include "engine/plugins/VendorRequests.h"
#include "engine/services/MixerPluginManager.h"
#include "server/tree/ZTSrv_Parameters.h"
#include "support/InstalledPlugIns.h"

#include <gtest/gtest.h>

TEST (VendorRequestsTest, AnswersQueriesOfClients)
{
    const InstalledPlugIns installed ({ "ZTK Alpha" });
    const std::unique_ptr<ZTPlugInInstance> plugIn (
        MixerPluginManager::getInstance().CreatePluginFromName ("Alpha"));
    ASSERT_NE (plugIn, nullptr);

    // The test plug-in answers ten times the index, or half of it, and arrays that count up from "p0".
    const std::pair<const char*, const char*> cases[] = {
        { "floats=3,8", "3fc00000,40800000" },
        { "floats=&ints=3", "30" },
        { "ints=1,2,x", "10,20,0" },
        { "opcode=516&p0=4", "40" },
        { "opcode=517&p0=1", "3f000000" },
        { "opcode=518&p0=5&p1=2&p2=2", "[5, 6, 7, 8]" },
        { "opcode=529", "0" },
        { "opcode=1", "Unhandled vendor-specific opcode" },
        // Sizes that no client may ask for, and a plug-in that claims more entries than there is room for.
        { "opcode=518&p0=5&p1=-1&p2=2", "[]" },
        { "opcode=518&p0=5&p1=65536&p2=65536", "[]" },
        { "opcode=518&p0=5&p1=2147483647&p2=2147483647", "[]" },
    };
    for (const auto& [query, answer] : cases)
    {
        ZTSrv_Parameters parameters (juce::URL (juce::String ("http://mixer/?") + query));
        EXPECT_EQ (VendorRequests::Answer (plugIn.get(), parameters, {}).toString(), answer) << query;
    }

    ZTSrv_Parameters nonsense (juce::URL ("http://mixer/?opcode=518&p0=-5&p1=2&p2=1"));
    const auto entries = juce::JSON::parse (VendorRequests::Answer (plugIn.get(), nonsense, {}).toString());
    EXPECT_LT (entries.size(), 100);

    ZTSrv_Parameters floats (juce::URL ("http://mixer/?floats=1"));
    EXPECT_EQ (VendorRequests::Answer (nullptr, floats, "old").toString(), "");
    ZTSrv_Parameters opcode (juce::URL ("http://mixer/?opcode=516&p0=4"));
    EXPECT_EQ (VendorRequests::Answer (nullptr, opcode, "old").toString(), "old");
}
