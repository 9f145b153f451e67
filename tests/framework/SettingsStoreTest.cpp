#include "library/ZTSettingsStore.h"
#include "platform/ZTFolders.h"
#include "support/Eventually.h"
#include "support/PrivateHome.h"

#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace
{
constexpr const char* kKey = "Software\\Zentara Audio\\Test";

class SettingsStore : public testing::Test
{
protected:
    static std::string file()
    {
        return ZTFolders::preferences() + "/" + kCFPrefsSharedApplication + ".plist";
    }

    static std::string content()
    {
        std::ostringstream text;
        text << std::ifstream (file()).rdbuf();
        return text.str();
    }

    static void write (const std::string& text) { std::ofstream (file()) << text; }

    static long long open (const char* path)
    {
        long long key = 0;
        return XRegOpenKeyEx (CURRENT_USER_Domain, path, 0, 0, &key) == kXRegSuccess ? key : 0;
    }

    static unsigned int number (const char* path, const char* name)
    {
        unsigned int value = 0xDEAD;
        return OsDataGetVal (path, name, &value, 0) == 0 ? value : 0xBAD;
    }

    PrivateHome home;
};
} // namespace

TEST_F (SettingsStore, QueriesMeasureCutAndRefuse)
{
    const char bytes[10] = { 1, 2, 3, 4, 5, 6, 7, 8, 9, 10 };
    OsDataSetVal (kKey, "i", 0xFFFFFFFE, 0);
    OsDataSetBuf (kKey, "s", 2, "abcdef", 6, 0);
    OsDataSetBuf (kKey, "b", 3, bytes, sizeof (bytes), 0);
    const long long key = open (kKey);
    ASSERT_NE (key, 0);

    constexpr unsigned int x = 0x78787878;
    const struct
    {
        const char* name;
        bool withBuffer;
        unsigned int capacity;
        long result;
        unsigned int size;
        std::string buffer;
    } cases[] = { { "s", true, 4, 101, 7, std::string ("abc\0xxxx", 8) },
                  { "s", true, 7, 0, 7, std::string ("abcdef\0x", 8) },
                  { "s", false, 0, 101, 7, "xxxxxxxx" },
                  { "s", false, 7, 0, 7, "xxxxxxxx" },
                  { "i", true, 4, 0, 4, "\xFE\xFF\xFF\xFFxxxx" },
                  { "i", true, 2, 1, 4, "xxxxxxxx" },
                  { "i", false, 2, 101, 4, "xxxxxxxx" },
                  { "b", true, 8, 1, 10, "xxxxxxxx" },
                  { "none", true, 8, 1, 8, "xxxxxxxx" } };
    for (const auto& c : cases)
    {
        std::string buffer (8, char (x));
        unsigned int size = c.capacity;
        EXPECT_EQ (
            XRegQueryValueEx (key, c.name, nullptr, nullptr, c.withBuffer ? buffer.data() : nullptr, &size),
            c.result)
            << c.name << c.capacity;
        EXPECT_EQ (size, c.size) << c.name << c.capacity;
        EXPECT_EQ (buffer, c.buffer) << c.name << c.capacity;
    }
    EXPECT_EQ (XRegCloseKey (key), 0);
    EXPECT_EQ (XRegCloseKey (key), 1);
    EXPECT_EQ (XRegDeleteValue (key, "s"), 1);
}

TEST_F (SettingsStore, KeysAreNamedByTheirParts)
{
    long long key = 0;
    unsigned int disposition = 0;
    EXPECT_EQ (open ("A\\B//C/"), 0);
    for (const auto* path : { "A/B/C", "A\\B//C/" })
        EXPECT_EQ (XRegCreateKeyEx (CURRENT_USER_Domain, path, 0, "", 0, 3, nullptr, &key, &disposition), 0);
    EXPECT_EQ (disposition, 2u);
    OsDataSetVal ("/A/B/C", "v", 7, 0);
    EXPECT_EQ (number ("A\\B//C/", "v"), 7u);

    // The caller's text may go while the key is open.
    std::string path = "A/B/C";
    EXPECT_EQ (XRegOpenKeyEx (LOCAL_MACHINE_Domain, path.c_str(), 0, 0, &key), 0);
    path.assign (path.size(), '?');
    unsigned int value = 0, size = sizeof (value);
    EXPECT_EQ (XRegQueryValueEx (key, "v", nullptr, nullptr, &value, &size), 0);

    EXPECT_EQ (XRegOpenKeyEx (2, "A", 0, 0, &key), 1);
    for (const auto* wrong : { "", "//", "A/B/C/v/D" })
        EXPECT_EQ (OsDataSetVal (wrong, "v", 1, 0), 1) << wrong;
    EXPECT_EQ (number ("A/B/C", "v"), 7u);
}

TEST_F (SettingsStore, NumbersAreNotMadeOfTexts)
{
    OsDataSetBuf (kKey, "text", 2, "abc", 3, 0);
    OsDataSetBuf (kKey, "four", 3, "\1\0\0\0", 4, 0);
    OsDataSetBuf (kKey, "three", 3, "\1\0\0", 3, 0);
    EXPECT_EQ (number (kKey, "text"), 0xBADu);
    EXPECT_EQ (number (kKey, "four"), 1u);
    EXPECT_EQ (number (kKey, "three"), 0xBADu);
    for (const int index : { -1, 0, 4, 1000000 })
        EXPECT_EQ (OsDataSetBuf (kKey, "x", index, "abcd", 4, 0), 1) << index;

    unsigned int value = 0;
    EXPECT_EQ (OsDataLoadVal (kKey, "new", &value, 42, 0), 0);
    EXPECT_EQ (value, 42u);
    EXPECT_EQ (number (kKey, "new"), 42u);
    EXPECT_EQ (OsDataDelVal (kKey, "new", 0), 0);
    EXPECT_EQ (number (kKey, "new"), 0xBADu);
}

TEST_F (SettingsStore, ValuesOfOneTypeAreCountedAndListed)
{
    OsDataSetVal (kKey, "one", 1, 0);
    OsDataSetBuf (kKey, "text", 2, "hello", 5, 0);
    OsDataSetVal ((std::string (kKey) + "\\Inner").c_str(), "deep", 9, 0);
    OsDataSetVal (kKey, "two", 2, 0);

    unsigned int count = 0, keys = 0, values = 0;
    EXPECT_EQ (OsDataGetItemCount (kKey, 1, &count, 0), 0);
    EXPECT_EQ (count, 2u);
    XRegQueryInfoKey (open (kKey), nullptr, nullptr, nullptr, &keys, nullptr, nullptr, &values, nullptr,
                      nullptr, nullptr, nullptr);
    EXPECT_EQ (keys, 1u);
    EXPECT_EQ (values, 3u);

    int position = 0, length = 0;
    char name[8];
    unsigned int value = 0;
    std::string found;
    while (OsDataScanItems (kKey, 1, &position, name, sizeof (name), &value, sizeof (value), &length, 0) == 0)
        found += std::string (name) + "=" + std::to_string (value) + " ";
    EXPECT_EQ (found, "one=1 two=2 ");
    EXPECT_EQ (position, 0);
    EXPECT_STREQ (name, "");

    // A name that does not fit ends the list.
    EXPECT_EQ (OsDataScanItems (kKey, 1, &position, name, 2, &value, sizeof (value), &length, 0), 1);
}

TEST_F (SettingsStore, PathsLeadToObjects)
{
    const char* const app = "com.zentra.test";
    const char* const user = kCFPrefsCurrentUser;
    const char* const host = kCFPrefsAnyHost;
    const auto set = [&] (const char* name, const char* text, const char* path)
    { return CFPrefsSetString (name, text, path, app, user, host); };
    unsigned char created = 9;
    EXPECT_EQ (CFPrefsMakeDictionaryFromPath ("Top/Inner", app, user, host, &created), 1);
    EXPECT_EQ (created, 1);
    EXPECT_EQ (CFPrefsMakeDictionaryFromPath ("Top\\Inner", app, user, host, &created), 1);
    EXPECT_EQ (created, 0);
    EXPECT_EQ (set ("text", "hello", "Top"), 1);
    EXPECT_EQ (set ("text", "caf\xC3\xA9", "Top"), 0); // 7 bits only
    EXPECT_EQ (CFPrefsSetInt ("number", 0x80000001, "Top", app, user, host), 1);
    EXPECT_EQ (CFPrefsSetString ("text", "hello", "Top", "../escape", user, host), 0);

    CFPrefsRef top = nullptr;
    ASSERT_EQ (CFPrefsCreateBaseDictionary ("Top", &top, app, user, host), 1);
    long all = 0, dictionaries = 0, others = 0;
    CFPrefsGetDictCounts (top, &all, &dictionaries, nullptr, &others);
    EXPECT_EQ (all * 100 + dictionaries * 10 + others, 312);
    EXPECT_EQ (CFPrefsSetBaseProperty ("Copy", top, app, user, host), 1);
    CFPrefsRelease (top);

    unsigned int number = 0;
    long size = sizeof (number);
    EXPECT_EQ (CFPrefsGetInt ("number", &number, &size, "Copy", app, user, host), 1);
    EXPECT_EQ (number, 0x80000001u);
    EXPECT_EQ (CFPrefsGetInt ("text", &number, &size, "Copy", app, user, host), 0);
    EXPECT_EQ (CFPrefsCreateBaseDictionary ("None", &top, app, user, host), 0);
    EXPECT_NE (top, nullptr);
    CFPrefsRelease (top);

    // Other domains are other files.
    EXPECT_EQ (CFPrefsContainsDictionary ("Top", kCFPrefsSharedApplication, user, host), 0);
}

TEST_F (SettingsStore, ProgramsThatWriteAtTheSameTimeLoseNothing)
{
    constexpr int numPrograms = 2, numThreads = 2, numValues = 100;
    pid_t programs[numPrograms];
    std::fflush (nullptr);
    for (int program = 0; program < numPrograms; ++program)
    {
        programs[program] = ::fork();
        if (programs[program] != 0)
            continue;
        std::thread threads[numThreads];
        for (int t = 0; t < numThreads; ++t)
            threads[t] = std::thread (
                [program, t]
                {
                    const auto key = "Software/Program" + std::to_string (program) + "/" + std::to_string (t);
                    for (int i = 0; i < numValues; ++i)
                        if (OsDataSetVal (key.c_str(), std::to_string (i).c_str(), unsigned (i), 0) != 0)
                            ::_exit (1);
                });
        for (auto& thread : threads)
            thread.join();
        ::_exit (0);
    }
    for (const pid_t program : programs)
    {
        int status = -1;
        ::waitpid (program, &status, 0);
        EXPECT_EQ (status, 0);
    }
    for (int program = 0; program < numPrograms; ++program)
        for (int t = 0; t < numThreads; ++t)
        {
            unsigned int count = 0;
            const auto key = "Software/Program" + std::to_string (program) + "/" + std::to_string (t);
            OsDataGetItemCount (key.c_str(), 1, &count, 0);
            EXPECT_EQ (count, unsigned (numValues)) << key;
        }
}

TEST_F (SettingsStore, AProgramThatHangsWithTheFileStopsNobody)
{
    ASSERT_EQ (OsDataSetVal (kKey, "old", 1, 0), 0);
    const int lock = ::open ((file() + ".lock").c_str(), O_RDWR);
    ASSERT_EQ (::flock (lock, LOCK_EX), 0);

    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ (OsDataSetVal (kKey, "new", 2, 0), 0);
    EXPECT_EQ (OsDataSetVal (kKey, "old", 3, 0), 0);
    EXPECT_LT (std::chrono::steady_clock::now() - start, std::chrono::seconds (1));
    EXPECT_EQ (number (kKey, "new"), 2u);
    EXPECT_EQ (number (kKey, "old"), 3u);
    EXPECT_EQ (content().find ("<key>new</key>"), std::string::npos);

    write ("<plist version=\"1.0\"><dict><key>Other</key><integer>4</integer></dict></plist>");
    ::close (lock);
    EXPECT_TRUE (eventually ([] { return content().find ("<key>new</key>") != std::string::npos; }));
    EXPECT_EQ (number (kKey, "old"), 3u);
    EXPECT_NE (content().find ("<key>Other</key>"), std::string::npos) << "what others wrote meanwhile stays";
}

TEST_F (SettingsStore, WhatOtherProgramsWroteStays)
{
    const std::string foreign = "<array><string>a &amp; b</string><dict><key>k</key><true/></dict></array>";
    write ("<?xml version=\"1.0\"?><!DOCTYPE plist><plist version=\"1.0\"><!-- note --><dict>"
           "<key>Software</key><dict><key>When</key><date>2020-01-02T03:04:05Z</date>"
           "<key>List</key>"
           + foreign
           + "<key>On</key><true/><key>Half</key><real>0.5</real><key>Huge</key>"
             "<integer>99999999999999999999</integer>"
             "<key>a&lt;b</key><string>x &#65;&#x20AC; <![CDATA[<raw>]]></string>"
             "<key>Bytes</key><data>\n\tAQID\n\tBA==\n</data></dict></dict></plist>");
    EXPECT_EQ (OsDataSetVal ("Software", "New", 1, 0), 0);

    const auto now = content();
    for (const auto& part :
         { foreign, std::string ("<date>2020-01-02T03:04:05Z</date>"), std::string ("<true/>"),
           std::string ("<real>0.5</real>"), std::string ("<integer>99999999999999999999</integer>"),
           std::string ("<key>a&lt;b</key>"), std::string ("x A\xE2\x82\xAC &lt;raw&gt;") })
        EXPECT_NE (now.find (part), std::string::npos) << part;
    EXPECT_EQ (number ("Software", "Bytes"), 0x04030201u);

    char text[16];
    unsigned int size = sizeof (text), type = 99;
    EXPECT_EQ (XRegQueryValueEx (open ("Software"), "On", nullptr, &type, text, &size), 1);
}

TEST_F (SettingsStore, ADamagedFileIsKept)
{
    for (const std::string damaged : { "not a list", "<plist><dict><key>a</key>",
                                       "<plist><dict><key>a</key><integer>1</integer></dict>" })
    {
        write (damaged);
        EXPECT_EQ (number ("Software", "a"), 0xBADu);
        EXPECT_EQ (content(), damaged); // reading leaves it alone
    }
    EXPECT_EQ (OsDataSetVal ("Software", "b", 2, 0), 0);
    EXPECT_EQ (number ("Software", "b"), 2u);
    EXPECT_TRUE (std::ifstream (file() + ".bad").good());

    write ("<plist><dict>" + std::string (100000, '<'));
    EXPECT_EQ (number ("Software", "a"), 0xBADu);
    std::string deep = "<plist><dict>";
    for (int i = 0; i < 100000; ++i)
        deep += "<key>a</key><dict>";
    write (deep);
    EXPECT_EQ (number ("Software", "a"), 0xBADu);
}

TEST_F (SettingsStore, AFailedWriteIsToldWhenAsked)
{
    OsDataSetVal (kKey, "v", 1, 0);
    std::signal (SIGXFSZ, SIG_IGN);
    rlimit limit{};
    ::getrlimit (RLIMIT_FSIZE, &limit);
    const rlimit full{ 0, limit.rlim_max };
    ::setrlimit (RLIMIT_FSIZE, &full);
    const int silent = OsDataSetVal (kKey, "v", 2, 0);
    XRegSetWritabilityCheck (1);
    const int told = OsDataSetVal (kKey, "v", 2, 0);
    ::setrlimit (RLIMIT_FSIZE, &limit);
    EXPECT_EQ (silent, 0);
    EXPECT_EQ (told, 1);
    EXPECT_EQ (number (kKey, "v"), 1u);
}
