#include "package/ZTKUpdaterZip.h"

#include "package/PlainReason.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "platform/ZTLeftovers.h"
#include "platform/ZTSafeName.h"
#include "shared/ZTKFilePaths.h"
#include "shared/ZTPlugInFiles.h"

using namespace PackageAssets;
using juce::Result;

namespace
{
constexpr ZTArchive::Limits limits = { 20000, 4ull << 30 };
constexpr juce::uint64 longestManifest = 1 << 20;
constexpr const char* manifestName = "manifest.json";
constexpr const char* privateFolder = "package-";

std::string pathOf (const juce::File& file) { return file.getFullPathName().toStdString(); }

/** The archive's problem as a result, and in plain words. */
Result refuse (const ZTArchive& archive)
{
    const juce::String why (archive.reason());
    PlainReason::note (archive.hasNoRoom() ? why : "it is damaged, or no plug-in package (" + why + ")");
    return Result::fail (archive.failure());
}

juce::String productNameIn (ZTArchive& archive)
{
    std::string text;
    if (archive.find (manifestName) == nullptr)
    {
        PlainReason::note ("it is no plug-in package: it has no " + juce::String (manifestName));
        return {};
    }
    if (! archive.read (manifestName, longestManifest, text))
    {
        PlainReason::note ("its " + juce::String (manifestName) + " is damaged or too long");
        return {};
    }

    const auto manifest = ZTSafeParser::parseJson (juce::String::fromUTF8 (text.data(), (int) text.size()));
    if (manifest.isVoid())
        std::printf ("GetUpdaterZipPluginProductName(): JSON parse error: it is no valid object");

    const auto name = manifest["name"].isString() ? manifest["name"].toString() : juce::String();
    if (name.isEmpty())
        PlainReason::note ("it doesn't say which product it is");
    if (name.isEmpty() || ZTSafeName::isSafePart (name.toStdString()))
        return name;
    PlainReason::note ("its product's name can't name a folder: " + name);
    return {};
}

/** What some systems put beside each file, to hold what their archives can't. */
bool isShadow (const juce::String& name) { return name.startsWith ("._"); }
} // namespace

ZTKUpdaterZip::ZTKUpdaterZip (const juce::File& package, Use use)
    : packageFile (package), state (Result::ok())
{
    const auto before = PlainReason::take();
    state = UnpackAndScan (use);
    const auto own = PlainReason::take();
    PlainReason::note (before);
    if (use == Use::install || use == Use::look) // what is wrong with a kept one keeps nobody from anything
        PlainReason::note (own);
    if (state.failed())
        assetList.clear();
}

ZTKUpdaterZip::~ZTKUpdaterZip() { Cleanup(); }

void ZTKUpdaterZip::Cleanup() { unpackFolder.deleteRecursively(); }

void ZTKUpdaterZip::MendLeftovers()
{
    const auto journal = ZTPlugInFiles::UnfinishedUpdate(), kept = journal.getParentDirectory();
    FileChanges::recover (journal);
    FileChanges::sweep (kept, false);
    ZTLeftovers::mendFolder (kept.getFullPathName().toStdString());
    FileChanges::sweep (juce::File (GetZTKFilePath (kPathZTK2Plugins)), false);
    for (int type = kVST; type < kDSPVersion; ++type)
        for (const auto& folder : GetDestinations (type))
            FileChanges::sweep (folder, IsPreset (type));
    for (const auto& folder :
         juce::File (ZTFolders::caches())
             .findChildFiles (juce::File::findDirectories, false, juce::String (privateFolder) + "*"))
        folder.deleteRecursively();
}

juce::String ZTKUpdaterZip::GetUpdaterZipPluginProductName (const juce::String& packagePath)
{
    ZTArchive archive (packagePath.toStdString(), limits);
    if (archive.failure().empty())
        return productNameIn (archive);
    refuse (archive);
    return {};
}

juce::String ZTKUpdaterZip::GetPackageName (const juce::String& packagePath)
{
    const auto name = GetUpdaterZipPluginProductName (packagePath);
    return name.isEmpty() ? name : name + ".ztk";
}

juce::File ZTKUpdaterZip::GetInstallFolder() const
{
    return juce::File (GetZTKFilePath (kPathZTK2Plugins)).getChildFile (productName + ".ztk");
}

//======================================================================================================================
Result ZTKUpdaterZip::UnpackAndScan (Use use)
{
    const auto tell = [use] (const char* text) // of the package that was asked for, not of one that was kept
    {
        if (use == Use::install || use == Use::look)
            std::printf ("%s", text);
    };

    if (const auto read = use == Use::install ? UnpackToTempFolder() : Read (use); read.failed())
    {
        tell ("errorerror"); // one from each of the two steps, as callers know it
        return read;
    }
    if (FindLastAssetOfType (kManifest) < 0)
    {
        tell ("manifest file does not exist");
        return Result::fail ("it has no " + juce::String (manifestName));
    }
    return Result::ok();
}

/** Nobody else can put anything into the folder, nor change the package once it has been looked through. */
Result ZTKUpdaterZip::UnpackToTempFolder()
{
    auto path = ZTFolders::caches() + "/" + privateFolder + "XXXXXX";
    if (::mkdtemp (path.data()) == nullptr)
    {
        PlainReason::note (juce::String (ZTFolders::caches()) + ": " + juce::String (std::strerror (errno)));
        return Result::fail ("no folder can be made in " + juce::String (ZTFolders::caches()));
    }
    unpackFolder = juce::File (juce::String (path));

    const auto copy = GetCopy();
    if (! ZTFileOps::copy (pathOf (packageFile), pathOf (copy)))
    {
        const juce::String why = std::strerror (errno);
        PlainReason::note ("it can't be copied to " + juce::String (ZTFolders::caches()) + ": " + why);
        return Result::fail (packageFile.getFullPathName() + " can't be copied: " + why);
    }
    copy.setReadOnly (false);

    ZTArchive archive (pathOf (copy), limits);
    if (const auto scanned = Scan (archive); scanned.failed())
        return scanned;
    GetContents().createDirectory();
    return archive.unpack (pathOf (GetContents())) ? Result::ok() : refuse (archive);
}

Result ZTKUpdaterZip::Read (Use use)
{
    const auto isPreset = [] (const ZTArchive::Entry& entry)
    {
        return PackageAssets::IsPreset (
            GetAssetType (FindAssetFolder (juce::String::fromUTF8 (entry.name.c_str()))));
    };

    ZTArchive archive (pathOf (packageFile), limits);
    const bool isGood = use == Use::names  ? archive.reason().empty()
                        : use == Use::kept ? archive.examine (isPreset)
                                           : archive.examine (nullptr);
    return isGood ? Scan (archive) : refuse (archive);
}

/** Lists the assets, sorted by their folders: of what comes in two configurations, the release build is installed
    last. */
Result ZTKUpdaterZip::Scan (ZTArchive& archive)
{
    if (! archive.failure().empty())
        return refuse (archive);

    const auto contents = GetContents();
    productName = productNameIn (archive);
    if (const auto* manifest = archive.find (manifestName);
        manifest != nullptr && manifest->kind == ZTArchive::Kind::file)
        assetList.push_back ({ kManifest,
                               kNoFormat,
                               contents.getChildFile (manifestName).getFullPathName(),
                               manifestName,
                               {},
                               {} });

    std::map<juce::String, PackageAsset> folders;
    for (const auto& entry : archive.entries())
    {
        const auto name = juce::String::fromUTF8 (entry.name.c_str());
        const auto folder = FindAssetFolder (name);
        const auto inside = name.substring (folder.length() + 1);
        const auto child = inside.upToFirstOccurrenceOf ("/", false, false);
        if (entry.kind == ZTArchive::Kind::link
            && (child.isEmpty() || ! entry.linkStaysIn ((folder + "/" + child).toStdString())))
            return Result::fail ("the link " + name + " leads out of its plug-in");
        if (folder.isEmpty() || (inside.isEmpty() && entry.kind != ZTArchive::Kind::folder))
            continue;

        const int type = GetAssetType (folder);
        const auto source = contents.getChildFile (folder);
        auto& asset =
            folders
                .try_emplace (
                    folder,
                    PackageAsset{
                        type, GetHostFormat (type), source.getFullPathName(), source.getFileName(), {}, {} })
                .first->second;
        if (child.isEmpty() || isShadow (child))
            continue;
        if (! ZTSafeName::isSafePart (PackageAssets::GetInstalledName (child).toStdString()))
            return Result::fail (name + " can't be installed under any name");
        asset.children.insert (child);
        if (IsPreset (type) && entry.kind != ZTArchive::Kind::folder)
            asset.presets[inside] = entry.fingerprint;
    }
    for (auto& [folder, asset] : folders)
        assetList.push_back (std::move (asset));
    return Result::ok();
}
