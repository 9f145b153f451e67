/*
 * Keeps the list of packages as a map in memory and as JSON on disk. Each Update changes one entry
 * and writes the whole file from the map. Initialize must therefore come first, or the entries
 * already in the file would be lost with the next write.
 */
#include "app/ZTKUpdaterInstallManifest.h"

#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFileOps.h"

using juce::Result;

bool ZTKUpdaterInstallManifest::Initialize()
{
    if (manifestFile.existsAsFile() && ! Parse (manifestFile.loadFileAsString()))
    {
        std::fprintf (stderr, "%s can't be read. It is kept under another name.\n",
                      manifestFile.getFullPathName().toRawUTF8());
        ZTFileOps::keepDamaged (manifestFile.getFullPathName().toStdString());
    }
    // Once a damaged file has been put aside there is none under this name, so an empty one is
    // made as on the first run.
    return manifestFile.existsAsFile() || Create().wasOk();
}

Result ZTKUpdaterInstallManifest::Create()
{
    installedByName.clear();
    const auto folder = manifestFile.getParentDirectory();
    if (const auto made = folder.createDirectory(); made.failed())
        return Result::fail ("ERROR: creating dist directory " + folder.getFullPathName()
                             + " failed: " + made.getErrorMessage());
    return Write();
}

/** Elements of any other shape are passed over. False when the text makes no sense at all. */
bool ZTKUpdaterInstallManifest::Parse (const juce::String& text)
{
    installedByName.clear();
    const auto manifest = ZTSafeParser::parseJson (text);
    // Of two elements with the same name the later one counts.
    if (const auto* plugins = manifest["plugins"].getArray())
        for (const auto& each : *plugins)
            if (each["name"].isString() && each["installed"].isBool())
                installedByName[each["name"].toString()] = each["installed"];
    // An object without "plugins" is readable and gives an empty list; text whose outermost part
    // is an array is not.
    return manifest.getDynamicObject() != nullptr;
}

Result ZTKUpdaterInstallManifest::Update (const juce::String& packageName, bool installed)
{
    // Create also empties the map, so if the file has gone, the list begins again with this
    // package alone.
    if (! manifestFile.existsAsFile())
        if (const auto created = Create(); created.failed())
        {
            std::printf ("error: create install manifest file failed");
            return created;
        }
    installedByName[packageName] = installed;
    return Write();
}

Result ZTKUpdaterInstallManifest::Write() const
{
    juce::Array<juce::var> plugins;
    // The map is sorted by name, so the same entries give the same file.
    for (const auto& [name, installed] : installedByName)
    {
        // The object counts its references, and the var that wraps it in the list keeps it alive;
        // nothing here deletes it.
        auto* element = new juce::DynamicObject;
        element->setProperty ("name", name);
        element->setProperty ("installed", installed);
        plugins.add (element);
    }
    auto* top = new juce::DynamicObject;
    top->setProperty ("plugins", plugins);

    const auto path = manifestFile.getFullPathName();
    return ZTFileOps::writeWhole (path.toStdString(), juce::JSON::toString (juce::var (top)).toStdString())
               ? Result::ok()
               : Result::fail ("the install manifest " + path + " can't be written");
}
