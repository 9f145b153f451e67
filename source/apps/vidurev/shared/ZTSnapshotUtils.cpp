/*
 * Takes snapshot names apart, puts them together and finds the folders for them. The name
 * functions all rest on stripIndexString(), which cuts at the first separator, so later ones stay
 * part of the text. The path functions compare disks to choose between the documents folder and a
 * folder on another volume.
 */
#include "shared/ZTSnapshotUtils.h"

#include "platform/ZTFolders.h"
#include "platform/ZTSafeName.h"
#include "platform/ZTVolumes.h"

namespace
{
constexpr auto separator = " - ";
}

namespace ZTSnapshotUtils
{
bool stripIndexString (const juce::String& name, juce::String& index, juce::String& rest, bool keepSeparator)
{
    if (! name.contains (separator))
    {
        rest = name;
        return false;
    }

    const auto prefix = name.upToFirstOccurrenceOf (separator, false, false);
    // getIntValue() gives 0 for "Live" as well as for "000"; only the second is a position.
    if (prefix.getIntValue() == 0 && ! prefix.containsOnly ("0"))
        return false;

    const auto text = name.fromFirstOccurrenceOf (separator, false, false);
    index = keepSeparator ? prefix + separator : prefix;
    rest = text;
    return true;
}

juce::String withoutIndex (const juce::String& name)
{
    // Starts as the whole name, because stripIndexString() leaves it alone when the prefix is no
    // position.
    juce::String index, rest = name;
    stripIndexString (name, index, rest);
    return rest;
}

int getIndex (const juce::String& name)
{
    juce::String index, rest;
    return stripIndexString (name, index, rest) ? index.getIntValue() : -1;
}

juce::String createIndexedString (int index, const juce::String& text)
{
    // Pads to three digits: 42 gets one zero and becomes "042", while 100 and above get none.
    return juce::String (index < 100 ? "0" : "") + (index < 10 ? "0" : "") + juce::String (index) + separator
           + text;
}

bool getFolderAndFile (const juce::String& name, juce::String& folder, juce::String& file)
{
    const int separator = name.indexOfChar ('/');
    if (separator < 0 || name.indexOfChar (separator + 1, '/') >= 0)
        return false;

    folder = name.substring (0, separator);
    file = name.substring (separator + 1);
    return true;
}

juce::File getSnapshotsFolder (bool create)
{
    const auto folder = juce::File (ZTFolders::documents()).getChildFile ("Snapshots");
    if (create)
        folder.createDirectory();
    return folder;
}

bool isUserVolume (const juce::String& path)
{
    return ZTVolumes::onSameDisk (path.toStdString(), ZTFolders::documents());
}

juce::String getExportPath (const juce::String& volume, const juce::String& folder)
{
    // The folder becomes part of a path, so it is checked before any volume is looked up.
    if (folder.isNotEmpty() && ! ZTSafeName::isSafePart (folder.toStdString()))
        return {};

    for (const auto& candidate : ZTVolumes::list())
    {
        if (candidate.name != volume.toStdString())
            continue;

        const auto base = isUserVolume (candidate.path) ? juce::String (ZTFolders::documents())
                                                        : juce::String (candidate.path) + "/Zentara Audio";
        return base + "/Exported Snapshots" + (folder.isNotEmpty() ? "/" + folder : juce::String());
    }
    return {};
}

bool isPathLocked (const juce::String& path)
{
    // juce::File expects an absolute path, so a relative one is answered here, as not locked.
    if (! juce::File::isAbsolutePath (path))
        return false;

    juce::File existing (path);
    // Climbs to the nearest folder that exists, since that is where the missing ones would have to
    // be made.
    while (! existing.exists() && ! existing.isRoot())
        existing = existing.getParentDirectory();
    return ! existing.hasWriteAccess();
}
} // namespace ZTSnapshotUtils
