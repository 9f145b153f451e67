// Settings files in the registry's text form, read, written and taken into the settings store.

#include "import/HReg.h"
#include "import/ZTKRegFile.h"
#include "library/ZTK2Settings.h"
#include "library/ZTSettingsStore.h"
#include "platform/ZTFolders.h"
#include "ZTToolkit.h"
#include <gtest/gtest.h>

namespace
{
constexpr auto plugInKey = "Software\\Zentara Audio\\Brannic Plugins";

juce::File write (const std::string& text)
{
    const auto file = juce::File (juce::String (ZTFolders::home())).getChildFile ("settings.reg");
    file.replaceWithData (text.data(), text.size());
    return file;
}

/** The names that were passed over are kept for the next look. */
juce::StringArray passedOver;

juce::Result import (const juce::String& path)
{
    passedOver.clear();
    return ZTKRegFile::LoadRegFile (path, passedOver);
}
juce::Result import (const std::string& text) { return import (write (text).getFullPathName()); }

/** The tree of a file with one key "K", which holds these lines. */
struct Loaded
{
    explicit Loaded (const std::string& lines) : tree (new CRegTree)
    {
        tree->Init (write ("REGEDIT4\n\n[K]\n" + lines).getFullPathName().toRawUTF8(), true, nullptr);
        tree->SetReadOnly (true);
    }
    ~Loaded() { tree->Release(); }

    /** Its type and bytes, empty when there is no such value. */
    std::string value (const char* name, const char* key = "K") const
    {
        char data[CRegTree::maxValue];
        unsigned int type = 0, length = sizeof (data);
        const auto* node = tree->OpenKey (key);
        if (node == nullptr || node->QueryValue (name, &type, data, &length) != 0)
            return {};
        const auto hex = juce::String::toHexString (data, (int) length, 0).toStdString();
        return type == 2 ? std::string (data) : std::to_string (type) + ":" + hex;
    }

    CRegTree* const tree;
};
} // namespace

TEST (SettingsFile, ReadsValuesAsTheyAreMeant)
{
    const std::string longLine (300, 'x'), tooLong (1024, 'x');
    const struct
    {
        std::string lines, name, value;
    } cases[] = {
        { "\"a\"=dword:ff", "a", "1:ff000000" },
        { "\"a\"=dword:1ffffffff", "a", "1:ffffffff" },
        { "\"a\"=dword:zz", "a", "1:00000000" },
        { "\"a\"=hex:4,15", "a", "3:41" },
        { "\"a\"=hex:4g", "a", "3:04" },
        { "\"a\"=hex(7):41,\\\n  42,\\\r\n  43", "a", "3:414243" },
        { "\"a\"=hex:41,\\\n42,43", "a", "3:414243" },
        { "\"a\"=hex:41,\\\n\"b\"=\"x\"", "b", "x" }, // its last line is missing
        { "\"a\"=foo\n\"b\"=\"x\"", "a", "" },
        { "\"a\"=foo\n\"b\"=\"x\"", "b", "x" },
        { "\"a\"=[x\n\"b\"=\"x\"", "b", "x" },
        { "\"a\"=\"x=y\"", "a", "" },
        { "\"\"=\"x\"", "", "" },
        { "\"a\"=\"x\"\r\"a\"=\"y\"", "a", "y" },
        { "\"a\"=\"" + longLine + "\"", "a", longLine },
        { "\"a\"=\"" + tooLong + "\"", "a", "" },
        { "[k\\L]\n\"a\"=\"x\"", "a", "" },
    };
    for (const auto& each : cases)
        EXPECT_EQ (Loaded (each.lines).value (each.name.c_str()), each.value) << each.lines;
    EXPECT_EQ (Loaded ("[k\\L]\n\"a\"=\"x\"").value ("a", "K\\l"), "x");
}

TEST (SettingsFile, WrittenAgainHoldsTheSame)
{
    std::string lines = "\"text\"=\"A b\"\n";
    for (const int size : { 100, 101, 123, 124, 300 })
    {
        lines += "\"B" + std::to_string (size) + "\"=hex:";
        for (int i = 0; i < size - 100; ++i)
            lines += (i > 0 ? ",5" : "5") + std::to_string (i % 10);
        lines += "\n";
    }
    const Loaded first (lines);
    first.tree->SetReadOnly (false);
    first.tree->NoteChange();
    ASSERT_EQ (first.tree->Flush (nullptr), 0);

    const auto file = juce::File (juce::String (ZTFolders::home())).getChildFile ("settings.reg");
    const auto written = juce::StringArray::fromTokens (file.loadFileAsString(), "\n", "");
    const int start = written.indexOf ("[K]\r") + 4;
    EXPECT_EQ (written[start].trimEnd().length(), 79);     // 23 bytes
    EXPECT_EQ (written[start + 1].trimEnd().length(), 78); // 24: 22 of them and a backslash
    EXPECT_EQ (written[start + 2].trimEnd().length(), 2 + 5);

    auto* second = new CRegTree;
    ASSERT_EQ (second->Init (file.getFullPathName().toRawUTF8(), true, second), 0);
    for (const char* name : { "text", "B100", "B101", "B123", "B124", "B300" })
    {
        char a[1024], b[1024];
        unsigned int type, sizeA = 1024, sizeB = 1024;
        ASSERT_EQ (first.tree->OpenKey ("K")->QueryValue (name, &type, a, &sizeA), 0) << name;
        ASSERT_EQ (second->OpenKey ("K")->QueryValue (name, &type, b, &sizeB), 0) << name;
        EXPECT_EQ (std::string (a, sizeA), std::string (b, sizeB)) << name;
    }
    second->Release();
}

TEST (SettingsFile, ImportsThePlugInKeysAndNothingElse)
{
    const auto file =
        write ("REGEDIT4\r\n[HKEY_LOCAL_MACHINE\\Software\\Other]\r\n\"o\"=dword:1\r\n"
               "[HKEY_LOCAL_MACHINE\\software\\Zentara Audio\\Brannic Plugins]\r\n\"a\"=dword:7\r\n"
               "[HKEY_LOCAL_MACHINE\\Software\\Zentara Audio\\Brannic Plugins\\Deep\\Deeper]\r\n"
               "\"b\"=\"text\"");
    const auto before = file.loadFileAsString();
    EXPECT_TRUE (import (file.getFullPathName()).wasOk());
    EXPECT_EQ (file.loadFileAsString(), before);

    unsigned int value = 0, size = 10;
    char text[10];
    const auto deeper = std::string (plugInKey) + "\\Deep\\Deeper";
    EXPECT_EQ (OsDataGetVal (plugInKey, "a", &value, 0), 0);
    EXPECT_EQ (value, 7u);
    EXPECT_EQ (OsDataGetBuf (deeper.c_str(), "b", 2, text, &size, 0), 0);
    EXPECT_STREQ (text, "text");
    EXPECT_NE (OsDataGetVal ("Software\\Other", "o", &value, 0), 0);

    for (const char* useless :
         { "", "REGEDIT4", "regedit4\n[HKEY_LOCAL_MACHINE\\Software\\Zentara Audio\\Brannic Plugins]",
           "REGEDIT4\n[HKEY_CURRENT_USER\\Software\\Zentara Audio\\Brannic Plugins]" })
        EXPECT_TRUE (import (std::string (useless)).failed()) << useless;
    EXPECT_TRUE (import (juce::String ("/nowhere.reg")).failed());
}

/** A stranger's file would otherwise choose where the next update comes from. */
TEST (SettingsFile, LeavesTheMakersServicesWhereTheyAre)
{
    const std::string settings =
        "REGEDIT4\n[HKEY_LOCAL_MACHINE\\" + std::string (ZTK2Settings::kPath) + "]\n";
    ZTK2Settings::Set ("MaxCPULoad", 90);
    ASSERT_TRUE (
        import (
            settings
            + "\"VersionService\"=\"evil.example\"\n\"MaxCPULoad\"=dword:50\n\"CertificateFile\"=\"/tmp/x\"")
            .wasOk());
    EXPECT_EQ (passedOver.joinIntoString (" "), "VersionService CertificateFile");
    EXPECT_EQ (ZTK2Settings::GetText ("VersionService") + ZTK2Settings::GetText ("CertificateFile"), "");
    EXPECT_EQ (ZTK2Settings::Get ("MaxCPULoad", 0), 0x50u);
}

TEST (SettingsFile, IsImportedWholeOrNotAtAll)
{
    const std::string top = "REGEDIT4\n[HKEY_LOCAL_MACHINE\\Software\\Zentara Audio\\Brannic Plugins";
    ASSERT_TRUE (import (top + "]\n\"a\"=\"one\"").wasOk());
    const juce::File store (juce::String (ZTFolders::preferences()) + "/" + kCFPrefsSharedApplication
                            + ".plist");
    const auto before = store.loadFileAsString();
    ASSERT_TRUE (before.contains ("one"));

    std::string deep, large;
    for (int i = 0; i < 97; ++i)
        deep += "\\k";
    for (int i = 0; i < 30000; ++i)
        large += "\"value " + std::to_string (i) + "\"=\"" + std::string (30, 'x') + "\"\n";
    const struct
    {
        std::string content;
        const char* problem;
    } cases[] = {
        { top + "]\n\"a\"=\"two\"\n\"b\"=\"Gr\xc3\xbcn\"", "The value \"b\" of the key \"Software" },
        { top + "]\n\"a\"=\"two\"" + top.substr (8) + deep + "]\n\"b\"=\"x\"", "that lie that deep" },
        { top + "]\n\"a\"=\"two\"\n" + large, "larger than 1 MiB" },
    };
    for (const auto& each : cases)
    {
        const auto result = import (each.content);
        EXPECT_TRUE (result.getErrorMessage().contains (each.problem)) << result.getErrorMessage();
        EXPECT_EQ (store.loadFileAsString(), before) << each.problem;
    }
    unsigned int value = 7;
    EXPECT_EQ (OsDataSetVal (plugInKey, "c", value, 0), 0) << "the store goes on";
}
