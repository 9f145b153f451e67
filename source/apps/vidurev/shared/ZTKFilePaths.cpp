#include "shared/ZTKFilePaths.h"

#include "platform/ZTFolders.h"
#include "shared/ZTPlugInFiles.h"
#include "shared/ZTSessionFolder.h"

namespace
{
juce::String Support (const char* below) { return juce::String (ZTFolders::support()) + below; }

juce::String ProgramFolder()
{
    return juce::File::getSpecialLocation (juce::File::hostApplicationPath)
        .getParentDirectory()
        .getFullPathName();
}

/** By number. */
using Path = juce::String (*)();
constexpr Path paths[] = {
    [] { return ProgramFolder(); },
    [] { return GetAppResourceDirPath ("Documentation", true); },
    [] { return Support (""); },
    [] { return Support ("/Corvane"); },
    [] { return Support ("/ZTK-2 Brannic Plug-Ins"); },
    [] { return Support ("/ZTK-3 Brannic Plug-Ins"); },
    [] { return Support ("/Corvane/Plugins"); },
    [] { return ZTPlugInFiles::PlugIns().getFullPathName(); },
    [] { return GetSessionsFolder().getFullPathName(); },
    [] { return ZTPlugInFiles::Clipboard().getFullPathName(); },
    [] { return GetAppResourceDirPath ("LookAndFeel", true); },
    [] { return GetAppResourceDirPath ("Fonts", false); },
    [] { return GetAppResourceDirPath ("Localization", false); },
    [] { return GetAppResourceDirPath ("Plug-In Icons", true); },
    [] { return Support ("/ZTK-2 Brannic Plug-Ins"); },
    [] { return Support ("/ZTK-2 Brannic Plug-Ins"); },
    [] { return juce::String (ZTFolders::home()) + "/.vst/Brannic Plug-Ins"; },
    [] { return juce::String (ZTFolders::home()) + "/.vst/Brannic Plug-Ins/Mono"; },
    [] { return Support ("/Other Formats/AU"); },
    [] { return Support ("/Other Formats/AAX"); },
    [] { return Support ("/Other Formats/RTAS"); },
    [] { return ZTPlugInFiles::Presets().getFullPathName(); },
    [] { return Support ("/Other Formats/AAX Presets"); },
    [] { return Support ("/Other Formats/RTAS Presets"); },
    [] { return Support ("/ZTK-2 Brannic Plug-Ins"); },
    [] { return Support ("/Dist"); },
    [] { return Support ("/Dist/install_manifest.json"); },
};
static_assert (std::size (paths) == kPathInstallManifest + 1);
} // namespace

juce::String GetZTKFilePath (int kind, bool ofUser)
{
    if (! juce::isPositiveAndBelow (kind, (int) std::size (paths)))
        return {};
    return paths[kind]() + (ofUser && kind == kPathRTASPresets ? " (User)" : "");
}

juce::String GetAppResourceDirPath (const juce::String& name, bool allowSupport)
{
    if (allowSupport && ZTFolders::answer())
        if (const auto own = juce::File (juce::String (ZTFolders::support())).getChildFile (name);
            own.isDirectory())
            return own.getFullPathName();
    return juce::File (juce::String (ZTFolders::installedSupport())).getChildFile (name).getFullPathName();
}
