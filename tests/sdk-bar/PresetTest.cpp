/*
 * Tests how settings are copied and pasted through a clipboard file, and how plug-in bundles are
 * found and loaded. Copying writes the effect's values or its chunk as a preset file; pasting
 * checks that file and either applies it or leaves the effect untouched. Most cases send
 * vendor-specific calls to a test effect and then compare its state or the bytes on the clipboard.
 * The last test fills the plug-in folder itself and follows a bundle from the search through
 * loading and closing to unloading.
 */
#include "presets/ZTKPresetFile.h"

#include "presets/ZTKHostServices.h"
#include "sdk-bar/BarEffect.h"
#include "shared/ZTPlugInFiles.h"
#include "support/BinFolder.h"

#include <gtest/gtest.h>

namespace
{
juce::MemoryBlock clipboard()
{
    juce::MemoryBlock data;
    ZTPlugInFiles::Clipboard().loadFileAsData (data);
    return data;
}

juce::MemoryBlock bytes (const char* hex, size_t size)
{
    juce::MemoryBlock block;
    block.loadFromHexString (hex);
    // Bytes beyond the hex text are filled with zeros, so a long padded field needn't be written
    // out: 32 given bytes and a size of 56 add 24 zeros.
    block.setSize (size, true);
    return block;
}

/** Whether an effect like the one given takes a file with these bytes; if not, it must be as it was. */
bool takes (const juce::MemoryBlock& file, bool usesChunks)
{
    BarEffect effect (usesChunks);
    // The tuple holds copies, so it keeps the state from before the paste.
    const auto before = std::make_tuple (effect.values, effect.chunk, effect.programName, effect.log);
    ZTPlugInFiles::Clipboard().replaceWithData (file.getData(), file.getSize());
    effect.call (ZTVst2::effVendorSpecific, kZTKPasteSettings);
    const bool isChanged =
        before != std::make_tuple (effect.values, effect.chunk, effect.programName, effect.log);
    // A paste that changes something must leave exactly this log, and one that is refused must not
    // leave it. A half-applied file would break this rule.
    EXPECT_EQ (isChanged, effect.log == "[]");
    return isChanged;
}
} // namespace

TEST (PresetsOfDSPPlugIns, HaveTheStandardsForm)
{
    BarEffect effect (true);
    effect.call (ZTVst2::effVendorSpecific, kZTKCopySettings);
    auto expected =
        bytes ("4363 6e4b 0000 0000 4650 4368 0000 0001 5a54 3032 0000 0001 0000 0002 5761 726d", 56);
    // The length is given because the text contains zero bytes, which would otherwise end it.
    expected.append ("\x00\x00\x00\x03\x01\x02\x03", 7);
    EXPECT_EQ (clipboard(), expected);
}

TEST (PresetsOfDSPPlugIns, CarrySettingsFromOneToAnother)
{
    for (const bool usesChunks : { false, true })
    {
        BarEffect from (usesChunks), to (usesChunks);
        from.values = { 0.75f, 1.0f };
        from.chunk = "other settings";
        from.programName = "A name that is longer than a preset has room for";
        from.call (ZTVst2::effVendorSpecific, kZTKCopySettings);

        // Starts as 0 and is 1 by the time of the second question, so both answers have to be
        // written by the effect.
        int canPaste = 0;
        to.call (ZTVst2::effVendorSpecific, kZTKCanPasteSettings, 0, &canPaste);
        EXPECT_EQ (canPaste, 1);
        to.call (ZTVst2::effVendorSpecific, kZTKPasteSettings);
        EXPECT_EQ (usesChunks ? to.chunk == from.chunk : to.values == from.values, true);
        // 27 characters survive, the last of them a space.
        EXPECT_EQ (to.programName, "A name that is longer than ");
        EXPECT_EQ (to.log, "[]");

        to.effect.uniqueID = 1; // another effect
        to.call (ZTVst2::effVendorSpecific, kZTKCanPasteSettings, 0, &canPaste);
        EXPECT_EQ (canPaste, 0);
    }
}

TEST (PresetsOfDSPPlugIns, AreRefusedWholeWhenTheyAreDamaged)
{
    ZTKPreset list;
    // A preset is only taken by the effect whose identifier it carries.
    list.effectID = 0x5A543032;
    list.numParameters = 2;
    list.values = { 1.0f, 0.0f };
    auto chunk = list;
    chunk.values.clear();
    chunk.isChunk = true;
    // One byte below the limit is the largest chunk that can be written; at the limit itself
    // toFile gives an empty block.
    chunk.chunk.setSize (ZTKPreset::chunkLimit - 1, true);

    EXPECT_TRUE (takes (list.toFile(), false));
    EXPECT_TRUE (takes (chunk.toFile(), true));
    EXPECT_FALSE (takes (chunk.toFile(), false)); // an effect that has no such data

    auto cut = list.toFile();
    // A single missing byte at the end is enough to refuse the file, for a list of values as well
    // as for a chunk.
    cut.setSize (cut.getSize() - 1);
    EXPECT_FALSE (takes (cut, false));
    cut = chunk.toFile();
    cut.setSize (cut.getSize() - 1);
    EXPECT_FALSE (takes (cut, true));
    EXPECT_FALSE (takes (bytes ("4363 6e4b", 4), false));

    auto more = list; // than the effect has
    more.numParameters = 3;
    more.values.push_back (1.0f);
    EXPECT_TRUE (takes (more.toFile(), false));
    // The effect has only two values and would ignore the third, yet a third that is not a number
    // still spoils the whole file.
    more.values[2] = std::numeric_limits<float>::quiet_NaN();
    EXPECT_FALSE (takes (more.toFile(), false));

    chunk.chunk.setSize (ZTKPreset::chunkLimit);
    EXPECT_TRUE (chunk.toFile().isEmpty());
}

TEST (PresetsOfDSPPlugIns, AreKeptWhenNewOnesCannotBeWritten)
{
    BarEffect effect (true);
    effect.call (ZTVst2::effVendorSpecific, kZTKCopySettings);
    const auto before = clipboard();
    // A chunk of this size can't be written, and the failed copy must leave the earlier clipboard
    // in place.
    effect.chunk.assign (ZTKPreset::chunkLimit, 'x');
    effect.call (ZTVst2::effVendorSpecific, kZTKCopySettings);
    EXPECT_EQ (clipboard(), before);
}

TEST (MakersPlugIns, AreToldFromOthersBeforeTheyAreLoaded)
{
    FSRef folder;
    ASSERT_EQ (GetZTK2PluginsFolderRef (&folder), 0);
    const juce::File installed (folder.path);
    juce::File (BinFolder())
        .getChildFile ("test-plugin.vst")
        .copyFileTo (installed.getChildFile ("Other.vst"));
    installed.getChildFile ("Text.vst").replaceWithText ("no plug-in");
    // The same plug-in under a second name, by which it is found further down.
    installed.getChildFile ("Other.vst").createSymbolicLink (installed.getChildFile ("Link.vst"), true);

    ZTKBundle* bundle = nullptr;
    FSRef samples;
    juce::String (BinFolder() + "/../share/Zentara Audio/Corvane/Plugins")
        .copyToUTF8 (samples.path, sizeof (samples.path));
    ASSERT_EQ (FindMachOPlugin ("ZTK Sample Strip", &samples, &bundle, 0, 0), 1);
    UnloadMachOPlugin (bundle, 0);
    // The last argument decides: with 0 a plug-in from another maker is not found, with 1 it is,
    // as the link shows. A file that is no plug-in is refused either way.
    EXPECT_EQ (FindMachOPlugin ("Other", &folder, &bundle, 0, 0), 0);
    EXPECT_EQ (FindMachOPlugin ("Text", &folder, &bundle, 0, 1), 0);
    // This path leads out of the folder and back to a plug-in that exists, but a name must not
    // work as a path.
    EXPECT_EQ (
        FindMachOPlugin (("../" + installed.getFileName() + "/Other").toRawUTF8(), &folder, &bundle, 0, 1),
        0);

    ASSERT_EQ (FindMachOPlugin ("Link", &folder, &bundle, 0, 1), 1);
    // Not zero, so that the 0 expected below must have been written by the loading.
    int resources = 5;
    auto* const effect = LoadMachOPlugin ([] (ZTVst2::AEffect*, int, int, ZTVst2::VstIntPtr, void* const,
                                              float) -> ZTVst2::VstIntPtr { return 0; },
                                          bundle, &resources);
    ASSERT_NE (effect, nullptr);
    EXPECT_EQ (resources, 0);
    // The effect's code lies in the bundle, so the effect has to be closed before the bundle is
    // unloaded.
    effect->dispatcher (effect, ZTVst2::effClose, 0, 0, nullptr, 0);
    UnloadMachOPlugin (bundle, resources);

    EXPECT_NE (GetPluginPresetFolderRef ("../x", &folder), 0);
    EXPECT_NE (OsOpenUrl ("javascript:x"), 0);
}
