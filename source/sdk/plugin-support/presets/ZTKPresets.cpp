#include "presets/ZTKPresets.h"

#include "gui/ZTGuiSupport.h"
#include "gui/ZTKHostThread.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "platform/ZTSafeName.h"
#include "plug/CZTKPlug.h"
#include "presets/ZTKHostServices.h"
#include "presets/ZTKPresetFile.h"
#include "shared/ZTPlugInFiles.h"

#include <atomic>
#include <mutex>

namespace
{
constexpr const char* extension = ".fxp";
constexpr const char* pattern = "*.fxp";

void warnLater (const char* title, const juce::String& text)
{
    ZTGuiSupport::call ([=] { ZTDialogs::tell (title, text); });
}
} // namespace

/** What an open dialog keeps of the plug-in, which may be gone when the user answers. */
struct ZTKPresets::Link
{
    std::mutex mutex; ///< guards these three
    ZTKPresets* presets;
    bool isAsking = false;
    int question = 0; ///< whose answer counts

    ZTOpenDialog dialog; ///< on the toolkit's thread
};

ZTKPresets::ZTKPresets (CZTKPlug& p) : plug (p), link (std::make_shared<Link>()) { link->presets = this; }

ZTKPresets::~ZTKPresets()
{
    stopAsking();
    const std::lock_guard lock (link->mutex);
    link->presets = nullptr;
}

void ZTKPresets::stopAsking()
{
    const std::lock_guard lock (link->mutex);
    ++link->question;
    if (std::exchange (link->isAsking, false))
        ZTGuiSupport::call ([link = link] { link->dialog.close(); });
}

//======================================================================================================================
juce::File ZTKPresets::getPresetFolderPath()
{
    FSRef folder;
    if (GetPluginPresetFolderRef (plug.GetName(), &folder) != 0)
        return {};

    constexpr int pathSize = 1023;
    folder.path[pathSize] = 0;
    plug.GetHandler()->AdjustPresetFolderPath (folder.path, pathSize);
    return juce::String::fromUTF8 (folder.path);
}

juce::String ZTKPresets::getCurrentProgramName()
{
    char name[256] = {}; // effects are known to write more than the interface allows them
    plug.getProgramName (name);
    return juce::String::fromUTF8 (name);
}

juce::File ZTKPresets::getProposedFile()
{
    // A preset can name the program as it likes.
    auto name = juce::File::createLegalFileName (getCurrentProgramName());
    if (! ZTSafeName::isSafePart (name.toStdString()))
        name = "Preset";
    return getPresetFolderPath().getChildFile (name + extension);
}

ZTKPreset ZTKPresets::getCurrentProgram (const juce::String& name)
{
    ZTKPreset preset;
    preset.effectID = plug.getVstUniqueID();
    preset.numParameters = plug.getNumParameters();
    preset.name = name.isNotEmpty() ? name : getCurrentProgramName();
    preset.isChunk = (plug.getVstFlags() & ZTVst2::effFlagsProgramChunks) != 0;
    if (preset.isChunk)
    {
        void* data = nullptr;
        const auto size = plug.pluginGetChunk (&data, true);
        if (data != nullptr && size > 0)
            preset.chunk.append (data, (size_t) size);
        return preset;
    }
    for (int i = 0; i < preset.numParameters; ++i)
        preset.values.push_back (plug.getParameterValue (i));
    return preset;
}

bool ZTKPresets::checkHeaderForFile (const juce::File& file)
{
    const auto effectID = ZTKPreset::effectOf (file);
    return effectID && plug.GetHandler() != nullptr && plug.GetHandler()->AcceptsPresetID (*effectID) != 0;
}

bool ZTKPresets::saveVSTPresetToFile (const juce::File& file, const juce::String& name)
{
    const auto data = getCurrentProgram (name).toFile();
    return ! data.isEmpty()
           && ZTFileOps::writeWhole (file.getFullPathName().toStdString(),
                                     { static_cast<const char*> (data.getData()), data.getSize() });
}

bool ZTKPresets::loadVSTPresetFromFile (const juce::File& file)
{
    juce::MemoryBlock data;
    if (! checkHeaderForFile (file) || ! file.loadFileAsData (data))
        return false;
    const auto preset = ZTKPreset::fromFile (data);
    const bool takesChunks = (plug.getVstFlags() & ZTVst2::effFlagsProgramChunks) != 0;
    if (! preset || (preset->isChunk && ! takesChunks))
        return false;

    plug.sendEvent (kZTKPlugVendorSpecific_LoadingPreset, 1);
    plug.setProgramName (preset->name.toRawUTF8());
    const int numValues = juce::jmin ((int) preset->values.size(), plug.getNumParameters());
    for (int i = 0; i < numValues; ++i)
        plug.setParameterValue (i, juce::jlimit (0.0f, 1.0f, preset->values[(size_t) i]));
    if (preset->isChunk)
        plug.pluginSetChunk (preset->chunk.getData(), (int) preset->chunk.getSize(), true);
    plug.sendEvent (kZTKPlugVendorSpecific_LoadingPreset, 0);
    plug.updateDisplay();
    return true;
}

//======================================================================================================================
bool ZTKPresets::copyVSTPreset() { return saveVSTPresetToFile (ZTPlugInFiles::Clipboard()); }
bool ZTKPresets::pasteVSTPreset() { return loadVSTPresetFromFile (ZTPlugInFiles::Clipboard()); }

bool ZTKPresets::isClipboardPasteAvailable()
{
    static std::atomic<bool> lastSeen{ false };
    if (ZTFolders::answer())
        lastSeen = checkHeaderForFile (ZTPlugInFiles::Clipboard());
    return lastSeen;
}

//======================================================================================================================
void ZTKPresets::choose (Ask ask, void (ZTKPresets::*use) (const juce::File&))
{
    int question;
    {
        const std::lock_guard lock (link->mutex);
        if (std::exchange (link->isAsking, true))
            return;
        question = ++link->question;
    }
    const auto take = [link = link, question, use] (const juce::File& chosen)
    {
        const std::lock_guard lock (link->mutex);
        if (link->question != question)
            return;
        link->isAsking = false;
        if (chosen != juce::File())
            link->presets->plug.GetHostThread().call ([presets = link->presets, use, chosen]
                                                      { (presets->*use) (chosen); });
    };
    ZTGuiSupport::call ([link = link, proposed = getProposedFile(), ask, take]
                        { link->dialog = ask (proposed, take); });
}

void ZTKPresets::loadVSTPreset()
{
    choose (
        [] (const juce::File& proposed, ZTDialogs::Chosen chosen)
        {
            return ZTDialogs::chooseFileToOpenLater ("Please select preset to load", proposed, pattern,
                                                     std::move (chosen));
        },
        &ZTKPresets::loadChosen);
}

void ZTKPresets::loadChosen (const juce::File& chosen)
{
    const auto file = chosen.getFileExtension().isEmpty() ? chosen.withFileExtension (extension) : chosen;
    if (! loadVSTPresetFromFile (file))
        warnLater ("Cannot load preset",
                   file.getFullPathName()
                       + " is missing or corrupt, or cannot be loaded due to incompatible data type.");
}

void ZTKPresets::saveVSTPreset()
{
    choose (
        [] (const juce::File& proposed, ZTDialogs::Chosen chosen)
        {
            return ZTDialogs::chooseFileToSaveLater ("Please select preset to save", proposed, pattern,
                                                     std::move (chosen));
        },
        &ZTKPresets::saveChosen);
}

void ZTKPresets::saveChosen (const juce::File& file)
{
    if (! saveVSTPresetToFile (file, file.getFileNameWithoutExtension()))
        warnLater (
            "Cannot write file",
            file.getFullPathName()
                + " cannot be written.  Please check that the disk is not full or write protected, and that "
                  "the file is not open in another program.");
}
