#include "shared/ZTKFilePaths.h"

#include "platform/ZTFolders.h"
#include "shared/ZTPlugInFiles.h"
#include "shared/ZTSessionFolder.h"

namespace
{
juce::String Support (const char* below) { return juce::String (ZTFolders::support()) + below; }

juce::String ProgramFolder()
{
    return juce::File::getSpecialLocation (juce::File::currentExecutableFile)
        .getParentDirectory()
        .getFullPathName();
}

/** By number; null where there is nothing. */
using Path = juce::String (*)();
constexpr Path paths[] = {
    [] { return ProgramFolder(); },
    [] { return GetAppResourceDirPath ("Documentation", false); },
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
    nullptr,
    nullptr,
    nullptr,
    [] { return ZTPlugInFiles::Presets().getFullPathName(); },
    nullptr,
    nullptr,
    [] { return Support ("/ZTK-2 Brannic Plug-Ins"); },
    [] { return Support ("/Dist"); },
    [] { return Support ("/Dist/install_manifest.json"); },
};
static_assert (std::size (paths) == kPathInstallManifest + 1);
} // namespace

juce::String GetZTKFilePath (int kind)
{
    const bool known = juce::isPositiveAndBelow (kind, (int) std::size (paths)) && paths[kind] != nullptr;
    return known ? paths[kind]() : juce::String();
}

juce::String GetAppResourceDirPath (const juce::String& name, bool allowSupport)
{
    const auto own = juce::File (juce::String (ZTFolders::support())).getChildFile (name);
    if (allowSupport && own.isDirectory())
        return own.getFullPathName();
    return juce::File (juce::String (ZTFolders::installedSupport())).getChildFile (name).getFullPathName();
}
