// Installing, updating and removing plug-in packages: whole or not at all, and never at the cost of the user's
// presets.

#include "updater/TestPackage.h"

#include "app/ZTKUpdater.h"
#include "package/ZTKUpdaterZip.h"
#include "platform/app/FileChanges.h"
#include <gtest/gtest.h>
#include <sys/wait.h>

namespace
{
/** The path of a package in a folder of its own. */
juce::String write (const ZipMaker& package)
{
    inHome ("packages").createDirectory();
    return package.write (inHome ("packages/some.ztk")).getFullPathName();
}

/** Every file below home and support folder with its text, but for the packages themselves. */
juce::StringArray everything()
{
    juce::StringArray all;
    for (const auto& top : { inHome (".vst"), inHome ("outside"), inSupport ({}) })
        for (const auto& each : top.findChildFiles (juce::File::findFilesAndDirectories, true))
            if (! each.hasFileExtension ("ztk") || each.isDirectory())
                all.add (each.getFullPathName() + (each.isDirectory() ? "" : "=" + each.loadFileAsString()));
    all.sort (false);
    return all;
}

const char* const plugIns[] = { "ZTK-2 Brannic Plug-Ins/ZTK Tube.vst",
                                "Other Formats/AU/Tube.component/Current/code",
                                "Other Formats/AAX/Tube.aaxplugin",
                                "Other Formats/RTAS/Tube.dpm",
                                "Documentation/Tube.txt",
                                "Plug-In Icons/Tube.png",
                                "ZTK-2 Brannic Plug-Ins/Tube.ztk/version/dsp.bin" };
} // namespace

TEST (Package, GoesToItsFoldersAndAwayAgain)
{
    ZTKUpdater updater;
    const auto path = write (makePackage ("one"));
    ASSERT_TRUE (updater.InstallPackage (path).wasOk());
    for (const char* file : plugIns)
        EXPECT_EQ (inSupport (file).loadFileAsString(), "one") << file;
    EXPECT_EQ (inHome (".vst/Brannic Plug-Ins/Tube 1.vst").loadFileAsString(), "one");
    EXPECT_EQ (inHome (".vst/Brannic Plug-Ins/Mono/Tube Mono.vst").loadFileAsString(), "one");
    for (const char* presets : { "AAX Presets", "RTAS Presets", "RTAS Presets (User)" })
        EXPECT_TRUE (
            inSupport ("Other Formats").getChildFile (presets).getChildFile ("Tube/Warm.tfx").exists())
            << presets;
    EXPECT_FALSE (inSupport ("Plug-In Icons/._Tube.png").exists());
    EXPECT_TRUE (ZTKUpdaterZip::ValidateUpdaterZip (path, false).wasOk());
    EXPECT_TRUE (ZTKUpdaterZip::ValidateUpdaterZip (path, true).failed());

    ASSERT_TRUE (updater.UninstallPackage (path).wasOk());
    for (const char* file : plugIns)
        EXPECT_FALSE (inSupport (file).exists()) << file;
    EXPECT_FALSE (inSupport ("Presets/Tube").exists());
    EXPECT_TRUE (ZTKUpdaterZip::ValidateUpdaterZip (path, true).wasOk());
    EXPECT_TRUE (ZTKUpdaterZip::ValidateUpdaterZip (path, false).failed());
}

TEST (Package, UpdateTakesNothingThatTheUserMade)
{
    ZTKUpdater updater;
    ASSERT_TRUE (updater.InstallPackage (write (makePackage ("one").file ("docs/Old.txt", "one"))).wasOk());
    const auto presets = inSupport ("Presets/Tube");
    presets.getChildFile ("Mine.fxp").replaceWithText ("mine");
    presets.getChildFile ("Cold.fxp").replaceWithText ("changed");

    const auto next = write (makePackage ("two"));
    ASSERT_TRUE (updater.InstallPackage (next).wasOk());
    for (const char* file : plugIns)
        EXPECT_EQ (inSupport (file).loadFileAsString(), "two") << file;
    EXPECT_EQ (presets.getChildFile ("Warm.fxp").loadFileAsString(), "two");
    EXPECT_EQ (presets.getChildFile ("Cold.fxp").loadFileAsString(), "changed");
    EXPECT_EQ (presets.getChildFile ("Mine.fxp").loadFileAsString(), "mine");
    EXPECT_FALSE (inSupport ("Documentation/Old.txt").exists()) << "only the old version had it";

    ASSERT_TRUE (updater.UninstallPackage (next).wasOk());
    EXPECT_FALSE (presets.getChildFile ("Warm.fxp").exists());
    EXPECT_EQ (presets.getChildFile ("Cold.fxp").loadFileAsString(), "changed");
    EXPECT_EQ (presets.getChildFile ("Mine.fxp").loadFileAsString(), "mine");
}

TEST (Package, WhatTwoProductsBringStaysUntilBothAreGone)
{
    const auto make = [] (const std::string& version, const std::string& product)
    {
        return makePackage (version, product)
            .file ("docs/Manual.txt", version)
            .file ("bin/Release-VST/Common.vst", version)
            .file ("presets/VST/Common/Warm.fxp", "same");
    };
    const juce::File shared[] = { inSupport ("Documentation/Manual.txt"),
                                  inSupport ("ZTK-2 Brannic Plug-Ins/Common.vst"),
                                  inSupport ("Presets/Common/Warm.fxp") };
    const auto areThere = [&]
    {
        return std::all_of (std::begin (shared), std::end (shared),
                            [] (const auto& file) { return file.exists(); });
    };

    ZTKUpdater updater;
    ASSERT_TRUE (updater.InstallPackage (write (make ("one", "Tube"))).wasOk());
    ASSERT_TRUE (updater.InstallPackage (write (make ("one", "Tape"))).wasOk());
    ASSERT_TRUE (updater.InstallPackage (write (makePackage ("two", "Tube"))).wasOk());
    EXPECT_TRUE (areThere()) << "the new version doesn't bring them any more";

    ASSERT_TRUE (updater.InstallPackage (write (make ("three", "Tube"))).wasOk());
    const auto removed = write (make ("three", "Tube"));
    ASSERT_TRUE (updater.UninstallPackage (removed).wasOk());
    EXPECT_TRUE (areThere());
    EXPECT_TRUE (ZTKUpdaterZip::ValidateUpdaterZip (removed, true).wasOk());

    ASSERT_TRUE (updater.UninstallPackage (write (make ("one", "Tape"))).wasOk());
    for (const auto& file : shared)
        EXPECT_FALSE (file.exists()) << file.getFullPathName();
}

TEST (Package, HiddenFilesOfEarlierRunsNeitherStayNorComeBack)
{
    ZTKUpdater updater;
    ASSERT_TRUE (updater.InstallPackage (write (makePackage ("one"))).wasOk());
    const auto before = everything();
    for (const char* folder : { "ZTK-2 Brannic Plug-Ins", "Documentation", "Presets/Tube", "Dist" })
        for (int i = 0; i < 20; ++i)
            inSupport (folder).getChildFile (".zt-former-" + juce::String (i)).replaceWithText ("old");
    inSupport ("Dist/.install_manifest.json.new-999999999-1").replaceWithText ("half");

    EXPECT_TRUE (updater.InstallPackage (write (makePackage ("bad").withWrongChecksum())).failed());
    for (const char* file : plugIns)
        EXPECT_EQ (inSupport (file).loadFileAsString(), "one") << file;
    ZTKUpdaterZip::MendLeftovers();
    EXPECT_EQ (everything(), before);
}

TEST (Package, BadOnesChangeNothing)
{
    ZTKUpdater updater;
    ASSERT_TRUE (updater.InstallPackage (write (makePackage ("one"))).wasOk());
    inHome ("outside").createDirectory();
    const auto before = everything();

    const auto incomplete =
        ZipMaker().file ("manifest.json", "{ \"name\": \"Tube\" }").file ("bin/Release-VST/x.vst", "bad");
    auto tooMany = makePackage ("bad");
    for (int i = 0; i < 20000; ++i)
        tooMany.file ("images/" + std::to_string (i), "");

    const struct
    {
        const char* what;
        ZipMaker package;
    } cases[] = {
        { "a wrong checksum", makePackage ("bad").withWrongChecksum() },
        { "a wrong length", makePackage ("bad").withLength (9) },
        { "a required folder is missing", incomplete },
        { "a name that leads out", makePackage ("bad").file ("docs/../../../outside/x", "bad") },
        { "a name of which the toolkit leaves \"..\"", makePackage ("bad").file ("docs/#../outside", "bad") },
        { "a name of which the toolkit leaves nothing", makePackage ("bad").file ("images/##", "bad") },
        { "a link out of its plug-in",
          makePackage ("bad").link ("bin/Release-VST/x.vst/l", "../../../outside") },
        { "a link as a plug-in", makePackage ("bad").link ("bin/Release-VST/l", "ZTK Tube.vst") },
        { "a link anywhere else", makePackage ("bad").link ("l", "docs") },
        { "a product's name that is a path", makePackage ("bad", "../../outside/x") },
        { "a name twice", makePackage ("bad").file ("docs/Tube.txt", "bad") },
        { "4 GiB", makePackage ("bad").withLength (0xfffffffe) },
        { "20,000 files", tooMany },
    };
    for (const auto& each : cases)
    {
        EXPECT_TRUE (updater.InstallPackage (write (each.package)).failed()) << each.what;
        EXPECT_EQ (everything(), before) << each.what;
    }
    EXPECT_EQ (juce::File (ZTFolders::caches()).getNumberOfChildFiles (juce::File::findDirectories), 0);
}

TEST (Package, WhatCantBeRecordedIsNotInstalled)
{
    ZTKUpdater updater;
    ASSERT_TRUE (updater.InstallPackage (write (makePackage ("one"))).wasOk());
    const auto manifest = inSupport ("Dist/install_manifest.json");
    manifest.deleteFile();
    manifest.getChildFile ("in the way").create();
    EXPECT_TRUE (updater.InstallPackage (write (makePackage ("two"))).failed());
    for (const char* file : plugIns)
        EXPECT_EQ (inSupport (file).loadFileAsString(), "one") << file;
}

TEST (Package, KeptCopyInstallsAgain)
{
    ZTKUpdater updater;
    ASSERT_TRUE (updater.InstallPackage (write (makePackage ("one"))).wasOk());
    const auto kept = inSupport ("Dist/Tube.ztk");
    ASSERT_TRUE (updater.UninstallPackage (kept.getFullPathName()).wasOk());
    ASSERT_TRUE (updater.InstallPackage (kept.getFullPathName()).wasOk());
    EXPECT_TRUE (kept.existsAsFile());
    EXPECT_EQ (inSupport (plugIns[0]).loadFileAsString(), "one");
}

TEST (Package, RemovingAllKeepsTheRecords)
{
    const auto manifest = inSupport ("Dist/install_manifest.json");
    {
        ZTKUpdater updater;
        ASSERT_TRUE (updater.InstallPackage (write (makePackage ("one", "Tube"))).wasOk());
        ASSERT_TRUE (updater.InstallPackage (write (makePackage ("one", "Tape"))).wasOk());
    }
    inSupport ("Dist/Tape.ztk").deleteFile();

    ZTKUpdater updater;
    EXPECT_TRUE (updater.Uninstall().wasOk());
    const auto plugins = juce::JSON::parse (manifest)["plugins"];
    ASSERT_EQ (plugins.size(), 2);
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ ((bool) plugins[i]["installed"], plugins[i]["name"] == "Tape.ztk");

    manifest.replaceWithText ("{ \"plugins\": [");
    EXPECT_TRUE (updater.Initialize().wasOk());
    EXPECT_TRUE (manifest.getSiblingFile ("install_manifest.json.bad").existsAsFile());
}

TEST (Package, ChangesOfAKilledUpdaterAreTakenBack)
{
    const auto folder = inHome ("changes");
    folder.createDirectory();
    const auto old = folder.getChildFile ("old"), fresh = folder.getChildFile ("new"),
               gone = folder.getChildFile ("gone");
    const auto journal = inHome ("journal");
    old.replaceWithText ("1");
    gone.replaceWithText ("1");

    for (const bool isApplied : { false, true })
    {
        const auto process = ::fork();
        if (process == 0)
        {
            inHome ("source").replaceWithText ("2");
            FileChanges changes (journal);
            changes.remove (gone);
            changes.put (inHome ("source"), old, FileChanges::Source::copied);
            changes.put (inHome ("source"), fresh);
            if (isApplied)
                changes.apply();
            ::_exit (old.loadFileAsString() == "2" && fresh.exists() && ! gone.exists());
        }
        int status = 0;
        ::waitpid (process, &status, 0);
        EXPECT_EQ (WEXITSTATUS (status), isApplied);

        FileChanges::recover (journal);
        EXPECT_EQ (old.loadFileAsString(), "1");
        EXPECT_EQ (gone.loadFileAsString(), "1");
        EXPECT_EQ (folder.getNumberOfChildFiles (juce::File::findFilesAndDirectories), 2);
        EXPECT_FALSE (journal.exists());
    }
}
