/*
 * Checks which server domain a ZTKCloud takes from a configuration file and which parameters are
 * added to a server address for the units that are present. Both depend on a living ZTKCloud, so
 * each test also asks before there is one.
 */
#include "meter/MeterDriver.h"
#include "meter/ZTKCloud.h"
#include "meter/ZTKMeter.h"
#include "platform/ZTFolders.h"

#include <gtest/gtest.h>

namespace
{
TEST (Cloud, AFileChoosesTheEnvironment)
{
    EXPECT_EQ (GetZentraDomain(), "") << "nobody runs";
    const auto file = juce::File (juce::String (ZTFolders::support())).getChildFile ("ZTXtraconfig.xml");
    // Of several xtraconfig elements the last counts, but within one element the first altServer
    // does. Another root element or XML that breaks off leaves the plain domain.
    const struct
    {
        const char* text;
        const char* domain;
    } cases[] = {
        { "", "zentara.example" },
        { "<ztkparams><xtraconfig><altServer>prod</altServer></xtraconfig></ztkparams>",
          "prod.zentara.example" },
        { "<ztkparams><xtraconfig><altServer>dev</altServer></xtraconfig><xtraconfig><altServer>stage2</"
          "altServer>"
          "</xtraconfig></ztkparams>",
          "stage2.zentara.example" },
        { "<ztkparams><xtraconfig><altServer>dev</altServer><altServer>Stage</altServer></xtraconfig></"
          "ztkparams>",
          "dev.zentara.example" },
        { "<other><xtraconfig><altServer>dev</altServer></xtraconfig></other>", "zentara.example" },
        { "<ztkparams><xtraconfig>", "zentara.example" },
    };
    for (const auto& c : cases)
    {
        file.replaceWithText (c.text);
        // The cloud is made after the file is written and ends with the round, so no case sees the
        // text of the one before.
        const ZTKCloud cloud;
        EXPECT_EQ (GetZentraDomain(), c.domain) << c.text;
    }
    file.deleteFile();
    EXPECT_EQ (ZTKCloud().GetZentraDomain(), "zentara.example");
}

TEST (Cloud, TheServerChoosesByTheUnits)
{
    MeterDriver driver;
    driver.AddUnit (1, 7, 4);
    driver.AddUnit (2, 12, 4);
    const ZTK2InfoRef info;
    juce::URL address ("https://zentara.example/page?m=1");
    EXPECT_FALSE (CreateLegacyServerURL (info.get(), address, "9.13.1")) << "nobody runs";
    // The failed call must leave the address as it was.
    EXPECT_EQ (address.getParameterNames(), juce::StringArray ("m"));

    const ZTKCloud cloud;
    EXPECT_TRUE (CreateLegacyServerURL (info.get(), address, "9.13.1"));
    EXPECT_EQ (address.getParameterNames(),
               juce::StringArray ("m", "sw", "hwID[0]", "tbopt[0]", "hwID[1]", "tbopt[1]"));
    // Value 3 belongs to tbopt[0], the unit of type 7, and value 5 to tbopt[1], the unit of type
    // 12.
    EXPECT_EQ (address.getParameterValues()[3], "yes");
    EXPECT_EQ (address.getParameterValues()[5], "no");
}
} // namespace
