/*
 * Runs the engine's settings through the preferences file and checks what survives. In a round
 * trip a test starts a GlobalSettings, changes values, calls WriteAllSettings, and then starts a
 * second GlobalSettings or reads the raw XML through stored(). Other tests begin from the file, by
 * writing a damaged or older one and looking at what a start makes of it. A further group leaves
 * the file out and works directly on the route map, the order of units, the surround trims and the
 * values kept for units.
 */
#include "engine/settings/GlobalSettings.h"
#include "platform/ZTFolders.h"
#include "support/PrivateHome.h"

#include <gtest/gtest.h>

namespace
{
class SettingsTest : public testing::Test
{
protected:
    static juce::File file()
    {
        return juce::File (ZTFolders::preferences()).getChildFile ("ZT Mixer Engine.ini");
    }

    static void write (const juce::String& values)
    {
        file().replaceWithText ("<PROPERTIES>" + values + "</PROPERTIES>");
    }

    /** What the file holds under a key; empty when it doesn't. */
    static juce::String stored (const juce::String& key)
    {
        // The file is parsed anew at each call, past GlobalSettings, so this shows what is on the
        // disk. A file that can't be parsed, a missing key and an empty value give the same empty
        // string.
        const auto document = juce::parseXML (file());
        const auto* value = document != nullptr ? document->getChildByAttribute ("name", key) : nullptr;
        if (value == nullptr)
            return {};
        const auto* element = value->getFirstChildElement();
        // A value that is XML itself stands as a child element and wins over val. On one line and
        // without a header it can be compared as plain text.
        return element != nullptr
                   ? element->toString (juce::XmlElement::TextFormat().singleLine().withoutHeader())
                   : value->getStringAttribute ("val");
    }

    /** The settings as the next start finds them. */
    static std::unique_ptr<GlobalSettings> start()
    {
        auto settings = std::make_unique<GlobalSettings>();
        settings->Init();
        return settings;
    }

    static SIOMapEntry route (const juce::String& name) { return { "4660", "Corvane", name, "Line", 3 }; }

private:
    PrivateHome home;
};

TEST_F (SettingsTest, ValuesComeBackAtTheNextStart)
{
    {
        auto settings = start();
        EXPECT_EQ (settings->GetSampleRate(), 44100);
        EXPECT_EQ (settings->GetDeviceConnectionMode(), 2);
        EXPECT_EQ (settings->GetCueBusCount(), -1);

        settings->SetSampleRate (96000);
        // The top bit is set, so the id is larger than a signed 64-bit integer can hold.
        settings->SetClockMasterHwId (0xfedcba9876543210u);
        settings->SetControlRoomMonitorLevel (-12.5);
        settings->SetMidiInputDevice (juce::CharPointer_UTF8 ("Kläng & Söhne <1>"));
        settings->SetCueOutputDestination (2, 12);
        settings->SetCueMixToMono (0, true);
        settings->SetHpDeviceMixInSource (0x91234, 2, 5);
        settings->SetPad (0x7000000000000001u, true, 3, true);
        settings->SetTOSLINKOutputType (0x91234, 3);
        settings->SetTOSLINKOutputType (100, 3);
        // The name is set under an id with the top bit and read below under 0x91234 alone, so both
        // have to lead to the same name.
        settings->SetChannelNameForDevice (0x8000000000091234u, 4, false, "VOCAL \"A\"");
        settings->WriteAllSettings (false);
    }

    auto settings = start();
    EXPECT_EQ (settings->GetSampleRate(), 96000);
    EXPECT_EQ (settings->GetClockMasterHwId(), 0xfedcba9876543210u);
    EXPECT_EQ (settings->GetControlRoomMonitorLevel(), -12.5);
    EXPECT_EQ (settings->GetMidiInputDevice(), juce::String (juce::CharPointer_UTF8 ("Kläng & Söhne <1>")));
    EXPECT_EQ (settings->GetCueOutputDestination (2), 12);
    EXPECT_EQ (settings->GetCueOutputDestination (1), -1);
    EXPECT_TRUE (settings->GetCueMixToMono (0));
    EXPECT_EQ (settings->GetHpDeviceMixInSource (0x91234, 2), 5);
    // Where no source was set, the answer is the index itself: 1 gives 1, and 2 gives 2 at the
    // other unit.
    EXPECT_EQ (settings->GetHpDeviceMixInSource (0x91234, 1), 1);
    EXPECT_EQ (settings->GetHpDeviceMixInSource (0x99999, 2), 2);
    EXPECT_TRUE (settings->GetPad (0x7000000000000001u, true, 3, false));
    EXPECT_EQ (settings->GetTOSLINKOutputType (0x91234), 3u);
    EXPECT_EQ (settings->GetTOSLINKInputType (0x91234), 12u);
    EXPECT_EQ (settings->GetChannelNameForDevice (0x91234, 4, false), "VOCAL \"A\"");
}

TEST_F (SettingsTest, NothingIsWrittenWhileNothingChanges)
{
    auto settings = start();
    settings->ioMapUsingDefault = false;
    settings->SetIOMapPresetFile ("Stage");
    settings->WriteAllSettings (false);

    // juce counts months from 0, so this is 1 February 2020. A write would move the file's time to
    // the present, so finding this time again proves that there was none.
    const juce::Time longAgo (2020, 1, 1, 0, 0);
    for (const bool usingDefault : { false, true })
    {
        settings->ioMapUsingDefault = usingDefault;
        // This write brings the changed flag to the disk, so that the second one finds nothing
        // new.
        settings->WriteAllSettings (false);
        file().setLastModificationTime (longAgo);
        settings->WriteAllSettings (false);
        EXPECT_EQ (file().getLastModificationTime(), longAgo) << usingDefault;
    }
}

TEST_F (SettingsTest, DamagedFileIsKept)
{
    file().replaceWithText ("<PROPERTIES><VALUE name=\"kPropSampleRate\" val=\"960");
    EXPECT_EQ (start()->GetSampleRate(), 44100);
    EXPECT_TRUE (file().getSiblingFile (file().getFileName() + ".bad").loadFileAsString().contains ("960"));
    // The test doesn't write after the damage, so the new file with the default comes from those
    // settings themselves.
    EXPECT_EQ (stored ("kPropSampleRate"), "44100");
}

TEST_F (SettingsTest, AnyTextFromOutsideComesBack)
{
    const auto nested =
        juce::String::repeatedString ("<a>", 250) + juce::String::repeatedString ("</a>", 250);
    juce::MemoryOutputStream names;
    for (int i = 0; i < 4000; ++i)
        names << "<n" << i << "/>";

    // Text that looks like XML is still text. It must come back character by character, and not as
    // a document that was parsed and printed again.
    for (const auto& text : { juce::String ("<a>x<b><c/></b></a>"), juce::String ("<a b='1'/>"), nested,
                              "<a>" + names.toString() + "</a>" })
    {
        auto settings = start();
        settings->SetMidiInputDevice (text);
        settings->WriteAllSettings (false);
        EXPECT_EQ (start()->GetMidiInputDevice(), text);
    }

    // Now the first text stands in the file as real elements, not as a value that was set. A start
    // puts such a file aside.
    write ("<VALUE name=\"kPropMIDIInputDevice\"><a>x<b><c/></b></a></VALUE>");
    start();
    EXPECT_TRUE (file().getSiblingFile (file().getFileName() + ".bad").existsAsFile());
}

//======================================================================================================================
TEST_F (SettingsTest, RoutesSurviveAKillDuringTheStart)
{
    {
        auto settings = start();
        settings->ioMapUsingDefault = false;
        // The first number is the route and the second the list. Emptying list 1 below empties
        // kPropDriverIOMapInput, so 1 holds the inputs and 0 the outputs.
        settings->SetIOMapEntry (1, 1, route ("GTR"));
        settings->SetIOMapEntry (0, 0, route ("OUT"));
        settings->WriteAllSettings (false);
    }

    // If a start took the lists out of the file until the next write, the following start would
    // find none.
    start(); // and no write after it
    auto settings = start();
    ASSERT_NE (settings->GetIOMapEntry (1, 1), nullptr);
    EXPECT_EQ (settings->GetIOMapEntry (1, 1)->name, "GTR");
    EXPECT_EQ (settings->GetIOMapEntry (1, 1)->channel, 3);
    EXPECT_EQ (settings->GetIOMapEntry (2, 1), nullptr);

    settings->SetIOMapSize (1, 0);
    settings->WriteAllSettings (false);
    EXPECT_EQ (stored ("kPropDriverIOMapInput"), "") << "cleared routes must not come back";
    EXPECT_NE (stored ("kPropDriverIOMapOutput"), "");

    // With the default routes in use the file holds no lists, but the settings keep them in
    // memory, and the next write without the flag brings them back.
    settings->ioMapUsingDefault = true;
    settings->WriteAllSettings (false);
    EXPECT_EQ (stored ("kPropDriverIOMapOutput"), "");
    settings->ioMapUsingDefault = false;
    settings->WriteAllSettings (false);
    EXPECT_NE (stored ("kPropDriverIOMapOutput"), "") << "the lists outlive the default routes";
}

TEST_F (SettingsTest, ARecalledMapIsForgottenWhenItsRoutesChange)
{
    auto settings = start();
    settings->ioMapUsingDefault = false;
    settings->SetIOMapPresetFile ("Stage");
    settings->WriteAllSettings (false);
    EXPECT_EQ (stored ("kPropIOMapPreset"), "Stage");

    // The name has to be cleared in the file as well, where Stage still stands from the write
    // before.
    settings->SetIOMapPresetFile ({});
    settings->WriteAllSettings (false);
    EXPECT_EQ (start()->GetIOMapPresetFile(), "")
        << "the next start would put the preset over the user's routes";
}

TEST_F (SettingsTest, IOMapHas192Routes)
{
    // Valid routes are 0 to 191. Setting 192 does nothing, a size of 200 keeps the last route, and
    // a size of 4 leaves 0 to 3, so that asking for 4 gives null.
    IOMap map;
    map.setEntry (191, 1, route ("LAST"));
    map.setEntry (192, 1, route ("NONE"));
    EXPECT_EQ (map.getEntry (191, 1)->name, "LAST");
    EXPECT_EQ (map.getEntry (192, 1), nullptr);
    map.setSize (1, 200);
    EXPECT_NE (map.getEntry (191, 1), nullptr);
    map.setSize (1, 4);
    EXPECT_EQ (map.getEntry (4, 1), nullptr);
}

//======================================================================================================================
TEST_F (SettingsTest, FilesOfTheFirstGenerationAreConverted)
{
    // XML values stand escaped there, and the unit orders in decimal.
    write (
        "<VALUE name=\"kPropInterfaceSettings\" val=\"&lt;kPropInterfaceSettings&gt;&lt;MultiUnitOrderMap&gt;"
        "&lt;f001f_f0020&gt;&lt;983072/&gt;&lt;983071/&gt;&lt;/f001f_f0020&gt;&lt;/MultiUnitOrderMap&gt;"
        "&lt;IOPads&gt;&lt;Pad HardwareID=&quot;983071&quot; IsOutput=&quot;0&quot; Index=&quot;0&quot; "
        "Value=&quot;1&quot;/&gt;"
        "&lt;Pad HardwareID=&quot;983071&quot; IsOutput=&quot;1&quot; Index=&quot;0&quot; "
        "Value=&quot;1&quot;/&gt;"
        "&lt;/IOPads&gt;&lt;/kPropInterfaceSettings&gt;\"/>");

    // The set stands in hex in the element's name and its order in decimal below: 983072 is
    // 0xf0020 and comes first, 983071 is 0xf001f and comes second. The first start converts the
    // file. If a later one did so again, the input pad would be turned round once more and read
    // true.
    for (int starts = 0; starts < 3; ++starts)
    {
        auto settings = start();
        EXPECT_EQ (settings->GetMultiUnitOrder ({ 0xf001f, 0xf0020 }, 0xf0020), 0) << starts;
        EXPECT_EQ (settings->GetMultiUnitOrder ({ 0xf001f, 0xf0020 }, 0xf001f), 1) << starts;
        EXPECT_FALSE (settings->GetPad (0xf001f, false, 0, false)) << "an older input pad says the opposite";
        EXPECT_TRUE (settings->GetPad (0xf001f, true, 0, false));
    }
}

TEST (MultiUnitOrdersTest, UnitsKeepTheirOrder)
{
    constexpr std::uint64_t a = 0xa, b = 0xb, c = 0xc, offline = HardwareIds::offlineBit;
    MultiUnitOrders orders;
    // A set that still waits for a unit must not be remembered. If this question left a, b, c
    // behind, the set of three below could follow that instead of b, a.
    orders.getPosition ({ a, b, c, HardwareIds::noUnitYet }, a); // while the third unit comes
    const auto orderOf = [&] (const HardwareIds::Set& set)
    {
        std::vector<std::uint64_t> order;
        for (int i = 0; i < (int) set.size(); ++i)
            order.push_back (orders.getIdAt (set, i));
        return order;
    };
    using Order = std::vector<std::uint64_t>;

    orders.setPosition ({ a, b }, b, 0);
    EXPECT_EQ (orderOf ({ a, b }), (Order{ b, a }));
    EXPECT_EQ (orderOf ({ a, b, c }), (Order{ b, a, c })) << "a new set follows the most similar one";
    EXPECT_EQ (orderOf ({ a, b | offline }), (Order{ b | offline, a }))
        << "a unit that went away keeps its place";

    orders.setPosition ({ a, b, c }, a, 0);
    EXPECT_EQ (orderOf ({ a, b, c }), (Order{ a, b, c }));
    orders.setPosition ({ a, b, c }, a, 2);
    EXPECT_EQ (orderOf ({ a, b, c }), (Order{ b, c, a }));
    // 17 is beyond the end and counts as the last place: b leaves the front of b, c, a, and the
    // others move up.
    orders.setPosition ({ a, b, c }, b, 17);
    EXPECT_EQ (orderOf ({ a, b, c }), (Order{ c, a, b })) << "no unit gets lost";

    EXPECT_EQ (orderOf ({ 1, a, b, c }), (Order{ c, a, b, 1 }));
    EXPECT_EQ (orders.getPosition ({ a }, a), 0);
    EXPECT_EQ (orders.getIdAt ({ a }, 0), a);
    EXPECT_EQ (orders.getIdAt ({ a }, 1), 0u);
    EXPECT_EQ (orders.getIdAt ({ a, b, c }, 3), 0u);
}

//======================================================================================================================
TEST (SurroundSettingsTest, EachUnitKeepsItsOwnTrims)
{
    // storeTrims copies the trims in use under a unit and a mode. So 7 gets -2.5 in channel 3,
    // while 8 and 9 get the 4.0 that is set after the reset.
    SurroundSettings surround;
    surround.setDeviceMode (7, kSurround51);
    surround.setTrim (3, -2.5f);
    surround.storeTrims (7, kSurround51);
    surround.resetTrims();
    surround.setTrim (3, 4.0f);
    surround.storeTrims (8, kSurround51);
    surround.storeTrims (9 | HardwareIds::offlineBit, kSurround51);

    for (const bool perDevice : { true, false })
    {
        juce::XmlElement file ("kPropInterfaceSettings");
        surround.write (file, 8, perDevice);

        SurroundSettings read;
        read.read (file, kSurround51, perDevice);
        EXPECT_EQ (read.getTrim (3), 4.0f) << "the trims in use are those of the master, or the last ones";
        read.loadTrims (7, kSurround51);
        EXPECT_EQ (read.getTrim (3), -2.5f) << perDevice;
        read.loadTrims (8, kSurround51);
        EXPECT_EQ (read.getTrim (3), 4.0f) << perDevice;
        EXPECT_EQ (read.getLargestTrim (kSurround51), 4.0f);
        // Nothing was stored for 7 in this mode, so loading gives 0 and doesn't leave the 4.0 from
        // before.
        read.loadTrims (7, kSurroundQuad);
        EXPECT_EQ (read.getTrim (3), 0.0f);
    }
}

TEST (SurroundSettingsTest, TrimsOfSeveralUnitsWithoutModesStayApart)
{
    // The modes stand at the single trims here, where 5 is read as kSurround51. The entries with
    // channel 99 and mode 77 must leave the -3.0 of unit 8 alone.
    const auto file =
        juce::parseXML ("<kPropInterfaceSettings><SurroundTrimLevels>"
                        "<TrimLevel hwID=\"7\" SurroundMode=\"5\" TrimChannel=\"0\" TrimLevel=\"1.5\"/>"
                        "<TrimLevel hwID=\"8\" SurroundMode=\"5\" TrimChannel=\"0\" TrimLevel=\"-3.0\"/>"
                        "<TrimLevel hwID=\"8\" SurroundMode=\"5\" TrimChannel=\"99\" TrimLevel=\"1.0\"/>"
                        "<TrimLevel hwID=\"8\" SurroundMode=\"77\" TrimChannel=\"0\" TrimLevel=\"1.0\"/>"
                        "</SurroundTrimLevels></kPropInterfaceSettings>");
    SurroundSettings surround;
    surround.read (*file, kSurroundStereo, true);
    surround.loadTrims (7, kSurround51);
    EXPECT_EQ (surround.getTrim (0), 1.5f);
    surround.loadTrims (8, kSurround51);
    EXPECT_EQ (surround.getTrim (0), -3.0f);
    EXPECT_EQ (surround.getDeviceMode (7), kSurround51) << "the mode that the older file was made in";
}

//======================================================================================================================
TEST (DeviceSettingsTest, OnlyFullSectionsArePruned)
{
    DeviceSettings devices;
    for (std::uint64_t id = 1; id <= 12; ++id)
        devices.setPad (id, true, 0, true);
    for (std::uint64_t id = 1; id <= 10; ++id)
        devices.setOpticalInput (id, 3);
    // The limit of 10 holds for each section by itself. The pads know 12 units, so 5 goes, while 4
    // stays because it is listed. The optical inputs know 10, which isn't too many, so 5 keeps its
    // value there.
    devices.prune (10, { 4 });

    EXPECT_TRUE (devices.getPad (4, true, 0, false));
    EXPECT_FALSE (devices.getPad (5, true, 0, false));
    EXPECT_EQ (devices.getOpticalInput (5), 3u);
}
} // namespace
