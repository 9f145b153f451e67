#include "presets/ZTKHostServices.h"

#include "platform/ZTFolders.h"
#include "platform/ZTPrograms.h"
#include "platform/ZTSafeName.h"
#include "shared/ZTKFilePaths.h"
#include "shared/ZTPlugInFiles.h"

namespace
{
constexpr int notFound = -43;

int makeFolder (const juce::File& folder, FSRef* ref)
{
    const auto path = folder.getFullPathName();
    if (path.getNumBytesAsUTF8() >= sizeof (ref->path) || (ZTFolders::answer() && ! folder.createDirectory()))
        return notFound;

    path.copyToUTF8 (ref->path, sizeof (ref->path));
    return 0;
}
} // namespace

int GetZTAppSupportSubfolderRef (FSRef* ref) { return makeFolder (juce::String (ZTFolders::support()), ref); }
int GetZTPresetsFolderRef (FSRef* ref) { return makeFolder (ZTPlugInFiles::Presets(), ref); }
int GetZTK2PluginsFolderRef (FSRef* ref) { return makeFolder (GetZTKFilePath (kPathZTK2Plugins), ref); }

int GetPluginPresetFolderRef (const char* name, FSRef* ref)
{
    if (! ZTSafeName::isSafePart (name))
        return notFound;
    return makeFolder (ZTPlugInFiles::Presets().getChildFile (juce::String::fromUTF8 (name)), ref);
}

int OsOpenUrl (const char* url)
{
    const std::string text = url, filePrefix = "file://";
    const bool isFile = text.compare (0, filePrefix.size(), filePrefix) == 0;
    return ZTPrograms::openOutside (isFile ? text.substr (filePrefix.size()) : text) ? 0 : 1;
}
