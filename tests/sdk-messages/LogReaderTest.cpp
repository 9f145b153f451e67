/*
 * Tests reading log entries from a driver or a file, and turning them into text with a catalogue
 * of formats. DriverLog imitates the driver's ring, in which new entries replace the oldest, and
 * can let it grow in the middle of a read. The reader keeps its place between calls and has to
 * find a new one when its entries are gone. The catalogue tests write small temporary files and
 * compare the printed text, including what happens with odd formats and damaged lines.
 */
#include "messages/log/DriverLogReader.h"
#include "messages/log/FileLogReader.h"
#include "messages/log/MessageCatalog.h"
#include "support/PrivateHome.h"
#include "support/ScriptedDriver.h"

#include <gtest/gtest.h>

namespace
{
/** A log ring: the entry with running number n has the message number n. */
class DriverLog : public ScriptedDriver
{
public:
    DriverLog (uint32_t size, uint32_t numWritten) : written (numWritten)
    {
        answer (kZTK2SelLogGetSize, Words{ size });
        answer (kZTK2SelLogGetFacilityLevels, Bytes (32, 4));
        answer (kZTK2SelLogGetIndex, [this] (const Call&) { return bytesOf (Words{ written }); });
        answer (kZTK2SelLogReadEntries,
                [this, size] (const Call& call)
                {
                    const uint32_t count = call.words()[2], first = call.words()[3];
                    longestRead = std::max (longestRead.load(), count);
                    // Takes effect once: the exchange sets it back to 0, so the reader's next
                    // attempt meets a ring that stands still.
                    written += writtenMeanwhile.exchange (0);
                    // An empty answer means that the first entry is no longer there. The
                    // subtraction is unsigned, so a place ahead of the newest entry also gives a
                    // huge distance and is refused.
                    if (written - first > size)
                        return Bytes();
                    std::vector<ZTLogEntry> entries (count);
                    for (uint32_t i = 0; i < count; ++i)
                        entries[i].code = first + i;
                    const auto* start = reinterpret_cast<const uint8_t*> (entries.data());
                    return Bytes (start, start + count * sizeof (ZTLogEntry));
                });
    }

    std::atomic<uint32_t> written, writtenMeanwhile{ 0 }, longestRead{ 0 };
};

std::string Formatted (const MessageCatalog& catalog, const ZTLogEntry& entry)
{
    std::string text;
    catalog.Format (entry, text);
    return text;
}

/** What a catalogue with this format prints for four arguments, without the time. */
std::string Printed (const std::string& format)
{
    juce::TemporaryFile file;
    file.getFile().replaceWithText ("0x2a " + juce::String (format) + "\n", false, false, nullptr);
    const MessageCatalog catalog (file.getFile().getFullPathName().toRawUTF8());
    uint64_t real;
    const double value = 2.5;
    // Arguments are plain 64-bit numbers, so a real number travels as its bits: 2.5 becomes
    // 4004000000000000 in hex.
    std::memcpy (&real, &value, sizeof (real));
    return Formatted (catalog, { 0x2a, 0, 0, 0, 0, { 31, real, uint64_t (-3), 4 } }).substr (17);
}
} // namespace

TEST (DriverLogReader, BeginsAnEighthAfterTheOldestEntryAndGoesOnWhereItStopped)
{
    DriverLog log (32768, 100000);
    DriverLogReader reader;
    std::vector<ZTLogEntry> entries (300);

    ASSERT_EQ (reader.Read (entries.data(), 50), 50u);
    // The oldest entry is 100000 - 32768 = 67232, and an eighth of the ring is 4096, which gives
    // 71328. The distance keeps new entries from overtaking the reader at once.
    EXPECT_EQ (entries[0].code, 71328u);
    ASSERT_EQ (reader.Read (entries.data(), 300), 300u);
    EXPECT_EQ (entries[0].code, 71378u);
    EXPECT_EQ (entries[299].code, 71677u);
    // Larger requests are split: 300 entries take three reads of 84 and one of 48.
    EXPECT_EQ (log.longestRead, 84u);
}

TEST (DriverLogReader, FindsItsWayWhenItsPlaceIsGone)
{
    DriverLog log (800, 1000);
    DriverLogReader reader;
    ZTLogEntry entry;

    // The reader picks 1000 - 800 + 100 = 300, but by then 6000 entries are written and 300 is
    // gone. It starts anew at 6000 - 800 + 100 = 5300.
    log.writtenMeanwhile = 5000; // between the look at the log and the reading
    ASSERT_EQ (reader.Read (&entry, 1), 1u);
    EXPECT_EQ (entry.code, 5300u);

    log.written = 20000; // long before
    ASSERT_EQ (reader.Read (&entry, 1), 1u);
    EXPECT_EQ (entry.code, 19300u);

    // The ring isn't full now, so nothing is about to be replaced and reading begins with entry 0.
    log.written = 3; // somebody has emptied it
    ASSERT_EQ (reader.Read (&entry, 1), 1u);
    EXPECT_EQ (entry.code, 0u);

    log.refuse (kZTK2SelLogGetIndex);
    EXPECT_EQ (reader.Read (&entry, 1), 0u);
}

TEST (DriverLogReader, SetsLevelsByPattern)
{
    DriverLog log (800, 0);
    DriverLogReader reader;
    EXPECT_EQ (reader.CurrentLoggingLevel(), 2);
    // Empties the record of calls, so that what follows sees only the calls that set levels.
    log.takeCalls();

    ASSERT_TRUE (reader.SetFacilityLevel ("PCIE_*", "info"));
    auto expected = ScriptedDriver::Bytes (32, 4);
    // The pattern matches these four facilities; the other levels must be sent back unchanged as
    // 4.
    for (const int facility : { 1, 2, 3, 16 })
        expected[size_t (facility)] = 3;
    EXPECT_EQ (log.takeCalls().back().input, expected);

    EXPECT_FALSE (reader.SetFacilityLevel ("*", "abc"));
    // There are 32 facilities, so 31 is the last valid number. Wrong input is turned down before
    // the driver is called.
    EXPECT_EQ (reader.SetFacilityLevel (uint8_t (32), uint8_t (1)), kZTK2ErrInvalidParameter);
    EXPECT_EQ (reader.SetFacilityDPFLevel (uint8_t (255), uint8_t (1)), kZTK2ErrInvalidParameter);
    EXPECT_TRUE (log.takeCalls().empty());
}

TEST (DriverLogReader, SaysThatThereIsNoDriver)
{
    ::setenv ("ZTK2_SOCKET", "/nowhere", 1);
    EXPECT_THROW (DriverLogReader(), std::runtime_error);
}

TEST (LogReader, TakesNamesAndNumbersForLevels)
{
    const std::pair<const char*, int> cases[] = {
        { "info", 3 }, { "t", 4 }, { "5", 5 }, { "0x06", 6 }, { "", 0 }
    };
    for (const auto& [text, expected] : cases)
    {
        uint8_t level;
        // The level is compared only after the parsing has succeeded, since it has no value
        // before.
        EXPECT_TRUE (LogReader::parseLevelString (text, level) && level == expected) << text;
    }
}

TEST (MessageCatalog, WritesWhatAFileReaderReads)
{
    const ZTLogEntry entries[] = { { 0x2a, 7, 9, 3, 0x362d417c188, { 1, 2, 3, 255 } },
                                   { 1, 2, 3, 4, 5, {} } };
    const MessageCatalog raw (nullptr);
    EXPECT_EQ (Formatted (raw, entries[0]), "362d417c188 7 9 3 2a 1 2 3 ff");

    juce::TemporaryFile written;
    const auto path = written.getFile().getFullPathName();
    auto* file = std::fopen (path.toRawUTF8(), "w");
    std::fputs ("#  For people\n#\n", file);
    // Only entries whose line contains the given text are written; the second entry has no "ff" in
    // it.
    EXPECT_EQ (raw.Write (file, entries, 2, "ff"), 1u);
    std::fputs ("# More\n1 2 3\n1 2 3 4 5 6 7 8 9\n", file);
    std::fclose (file);

    FileLogReader reader (path.toRawUTF8());
    ZTLogEntry read[5];
    ASSERT_EQ (reader.Read (read, 5), 2u);
    EXPECT_EQ (std::memcmp (read, entries, sizeof (entries)), 0);
    EXPECT_THROW (FileLogReader ("/nowhere"), std::runtime_error);
}

TEST (MessageCatalog, PrintsWithItsOwnFormatsOnly)
{
    // The arguments are 31, the bits of 2.5, -3 and 4. %s prints a number in hex instead of
    // following it as a pointer, and %n is printed as text and uses up no argument. With only four
    // arguments, further conversions stay in the text.
    const std::pair<const char*, const char*> cases[] = {
        { "Value %s is %5.2f, %d%%", "Value 1f is  2.50, -3%" },
        { "%04hu|%-4lx|%+lld", "0031|4004000000000000|-3" },
        { "%p %x %x %x %x %x", "1f 4004000000000000 fffffffffffffffd 4 %llx %llx" },
        { "%n%d", "%lln31" },
        { "lonely %", "Format parse error, ordinal 2a (1f, 4004000000000000, fffffffffffffffd, 4)" },
    };
    for (const auto& [format, expected] : cases)
        EXPECT_EQ (Printed (format), expected);
    // A huge width can't make the message longer than 2047 characters.
    EXPECT_EQ (Printed ("%999999999d").size(), 2047u);
}

TEST (MessageCatalog, RefusesADamagedFileWhole)
{
    const auto load = [] (const juce::String& text)
    {
        juce::TemporaryFile file;
        file.getFile().replaceWithText (text, false, false, nullptr);
        try
        {
            MessageCatalog catalog (file.getFile().getFullPathName().toRawUTF8());
            // The time counts nanoseconds: 3723 seconds and 5 microseconds print as
            // 01:02:03.000005.
            return Formatted (catalog, { 12, 0, 0, 0, 3723000005000, { 7 } });
        }
        catch (const file_parse_error& error)
        {
            return "line " + std::to_string (error.line);
        }
    };
    // The later line for the same number wins, and spaces before it don't matter.
    EXPECT_EQ (load ("12 old\n\n  12 new %d\n"), "01:02:03.000005  new 7");
    EXPECT_EQ (load ("13 other\n"), "01:02:03.000005  Unknown ordinal 0xc (7, 0, 0, 0)");
    EXPECT_EQ (load ("12 good\n\n0 bad\n"), "line 3");
    EXPECT_EQ (load ("12 good\nwords\n"), "line 2");
    EXPECT_THROW (MessageCatalog ("/nowhere"), file_access_error);
}
