/*
 * Builds the paths of plug-ins and their files from the folders that ZTFolders names, and cuts
 * plug-in names down. The order of plugInFolders is a ranking: PlugIns() and AllFolders() both put
 * the first entry before the second, and FindInstalled() relies on it when two folders hold a file
 * of the same name.
 */
#include "shared/ZTPlugInFiles.h"

#include "platform/ZTFolders.h"

namespace
{
constexpr const char* plugInFolders[] = { "Corvane/Plugins", "ZTK-2 Brannic Plug-Ins" };

juce::File inSupport (const juce::String& path)
{
    return juce::File (ZTFolders::support()).getChildFile (path);
}
} // namespace

juce::File ZTPlugInFiles::PlugIns()
{
    const auto own = inSupport (plugInFolders[0]);
    // The second folder is returned without a test, so the result may not exist.
    return own.isDirectory() ? own : inSupport (plugInFolders[1]);
}

juce::Array<juce::File> ZTPlugInFiles::FindInstalled()
{
    juce::Array<juce::File> found;
    juce::StringArray names;
    for (const auto& folder : AllFolders())
    {
        auto files = folder.findChildFiles (juce::File::findFiles, false, "*.vst");
        // A directory lists its files in no fixed order; sorting makes the result repeatable
        // within each folder.
        files.sort();
        for (const auto& file : files)
            if (! names.contains (file.getFileName()))
            {
                names.add (file.getFileName());
                found.add (file);
            }
    }
    return found;
}

juce::Array<juce::File> ZTPlugInFiles::AllFolders()
{
    juce::Array<juce::File> folders;
    // The folder name is the outer loop, so the installation's copy of the first folder still goes
    // before the user's second one.
    for (auto* folder : plugInFolders)
        for (const auto& support : { ZTFolders::support(), ZTFolders::installedSupport() })
            folders.add (juce::File (support).getChildFile (folder));
    return folders;
}

juce::File ZTPlugInFiles::Presets() { return inSupport ("Presets"); }
juce::File ZTPlugInFiles::RemoteGUIs() { return inSupport ("Remote GUIs"); }

juce::File ZTPlugInFiles::UnfinishedUpdate() { return inSupport ("Dist/.unfinished"); }

juce::File ZTPlugInFiles::Clipboard()
{
    const auto folder = ZTFolders::made (ZTFolders::caches() + "/Cleanup At Startup");
    return juce::File (juce::String (folder)).getChildFile ("ZTKClipboard.fxp");
}

juce::String ZTPlugInFiles::RemoveDebugFromPluginName (const juce::String& name)
{
    return name.replace ("Debug ", "");
}

juce::String ZTPlugInFiles::TruncatePluginName (const juce::String& name)
{
    // "Debug ZTK Comp" becomes "ZTK Comp" and then "Comp".
    return RemoveDebugFromPluginName (name).replace ("ZTK ", "");
}

juce::String ZTPlugInFiles::AdjustPluginName (const juce::String& name, int maxLength)
{
    constexpr bool (*expendable[]) (char) = {
        [] (char c) { return std::isspace ((unsigned char) c) != 0; },
        [] (char c) { return std::isalnum ((unsigned char) c) == 0; },
        [] (char c) { return c != 0 && std::strchr ("aeiouy", c) != nullptr; },
        [] (char c) { return std::islower ((unsigned char) c) != 0; },
    };
    if (maxLength <= 0)
        return name;

    auto shortened = name;
    // Going backwards, a removal shifts only characters already looked at. "Room Verb 2" at 6
    // loses both blanks ("RoomVerb2"), then the vowels e, o and o, and ends as "RmVrb2".
    for (const auto isExpendable : expendable)
        for (int i = shortened.length(); --i >= 0 && shortened.length() > maxLength;)
            if (isExpendable ((char) shortened[i]))
                shortened = shortened.replaceSection (i, 1, {});
    // Capitals and digits survive all passes, so "ABCDEFG" at 4 is cut here to "ABCD".
    return shortened.substring (0, maxLength);
}
