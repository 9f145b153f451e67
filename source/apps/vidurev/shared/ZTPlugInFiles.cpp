#include "shared/ZTPlugInFiles.h"

#include "platform/ZTFolders.h"

namespace
{
juce::File inSupport (const juce::String& path)
{
    return juce::File (ZTFolders::support()).getChildFile (path);
}
} // namespace

juce::File ZTPlugInFiles::PlugIns()
{
    constexpr const char* fallback = "ZTK-2 Brannic Plug-Ins";
    for (auto* folder : { "Corvane/Plugins", fallback })
        for (const auto& support : { ZTFolders::support(), ZTFolders::installedSupport() })
            if (const auto found = juce::File (support).getChildFile (folder); found.isDirectory())
                return found;
    return inSupport (fallback);
}

juce::File ZTPlugInFiles::Presets() { return inSupport ("Presets"); }
juce::File ZTPlugInFiles::RemoteGUIs() { return inSupport ("Remote GUIs"); }

juce::File ZTPlugInFiles::Clipboard()
{
    const auto folder = juce::File (ZTFolders::caches()).getChildFile ("Cleanup At Startup");
    folder.createDirectory();
    return folder.getChildFile ("ZTKClipboard.fxp");
}

juce::String ZTPlugInFiles::RemoveDebugFromPluginName (const juce::String& name)
{
    return name.replace ("Debug ", "");
}

juce::String ZTPlugInFiles::TruncatePluginName (const juce::String& name)
{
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
    for (const auto isExpendable : expendable)
        for (int i = shortened.length(); --i >= 0 && shortened.length() > maxLength;)
            if (isExpendable ((char) shortened[i]))
                shortened = shortened.replaceSection (i, 1, {});
    return shortened.substring (0, maxLength);
}
