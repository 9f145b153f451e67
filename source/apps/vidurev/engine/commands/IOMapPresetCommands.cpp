#include "engine/commands/CMxChangeIOMap.h"
#include "engine/commands/CMxSaveIOMapPreset.h"
#include "engine/commands/CMxUndoManager.h"
#include "engine/commands/PostCommandFamilies.h"
#include "engine/model/StDisableUndo.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/session/FileMoves.h"
#include "engine/settings/GlobalSettings.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "shared/ZTNamedFile.h"

namespace
{
constexpr auto failed = DMixer::kStatusNotFound;
constexpr auto documentTag = "kPropDriverIOMap";

/** The preset becomes the current one, here and for the next start. */
void setCurrentPreset (const juce::String& name, const juce::String& nameForNextStart)
{
    CMxSaveIOMapPreset::s_currentIOPreset = name;
    DMixer::GetGlobalSettings()->SetIOMapPresetFile (nameForNextStart);
}
} // namespace

CMxSaveIOMapPreset::CMxSaveIOMapPreset()
    : CMxPostCommand ("SaveIOMapPreset", { { "ioPresetName", "<iomap>" } })
{
}

DMixer::Status CMxSaveIOMapPreset::execute (juce::var& in, juce::var& out)
{
    if (! isObject (in))
        return failed;

    const auto name = in["ioPresetName"].toString();
    if (name.isEmpty())
        return SetErrorMessage ("The name of the preset to save was empty.", out);

    const auto file = getPresetFile (name);
    if (file == juce::File() || ! writeMap (file))
        return failed;

    auto* root = DMixer::GetRoot();
    setCurrentPreset (name, name);
    root->SetBool (kPropIOMapUsingDefault, false);
    root->DoPropertyChangeCallbacks (kPropIOMapPreset);
    root->SetBool (kPropIOMapPresetDirty, false);
    return DMixer::kStatusOk;
}

//======================================================================================================================
juce::File CMxSaveIOMapPreset::getIOPresetsFolder (bool create)
{
    const auto folder = juce::File (ZTFolders::documents()).getChildFile ("IOPresets");
    if (create)
        folder.createDirectory();
    return folder;
}

juce::File CMxSaveIOMapPreset::getPresetFile (const juce::String& name)
{
    return FindNamedFile (getIOPresetsFolder (false), name, extension);
}

std::unique_ptr<juce::XmlElement> CMxSaveIOMapPreset::SaveGlobalIOMapToXml()
{
    const auto* settings = DMixer::GetGlobalSettings();
    auto inputs = settings->GetIOMapXML (1);
    auto outputs = settings->GetIOMapXML (0);
    if (inputs == nullptr || outputs == nullptr)
        return nullptr;

    auto document = std::make_unique<juce::XmlElement> (documentTag);
    document->setAttribute ("version", 1);
    if (auto surround = settings->GetSurroundMonitorModeForIOMapXML())
        document->addChildElement (surround.release());
    document->addChildElement (inputs.release());
    document->addChildElement (outputs.release());
    return document;
}

void CMxSaveIOMapPreset::ApplyMap (const juce::XmlElement& document)
{
    auto* root = DMixer::GetRoot();
    DMixer::GetGlobalSettings()->SetIOMapFromXml (&document);
    root->PopulateSavedIORoutesMap (false);
    root->UpdateIORoutesActiveStates();
}

/** False when a direction has no routes, or the file can't be written. */
bool CMxSaveIOMapPreset::writeMap (const juce::File& file)
{
    const auto document = SaveGlobalIOMapToXml();
    return document != nullptr
           && ZTFileOps::writeWhole (file.getFullPathName().toStdString(),
                                     document->toString().toStdString());
}

/** Makes the file's map the current one. False, with nothing changed, when there is none in it. */
bool CMxSaveIOMapPreset::readMap (const juce::File& file, const std::function<void()>& announce)
{
    const auto document = ZTSafeParser::parseXmlFile (file);
    if (document == nullptr || ! document->hasTagName (documentTag)
        || document->getIntAttribute ("version", 1) != 1)
        return false;

    const StDisableUndo recordedAsAWhole;
    ApplyMap (*document);
    announce();
    DMixer::GetRoot()->SetBool (kPropIOMapPresetDirty, false);
    return true;
}

DMixer::Status CMxSaveIOMapPreset::RestoreIOMapPreset (const DMixer::PropValue& value)
{
    const auto name = value.GetString();
    if (name.isEmpty())
        return DMixer::kStatusOk;

    return readMap (getPresetFile (name), [&] { setCurrentPreset (name, name); }) ? DMixer::kStatusOk
                                                                                  : failed;
}

DMixer::Status CMxSaveIOMapPreset::GetIOMapPresetInfo (DMixer::PropValue& value)
{
    auto* slot = value.GetInfoSlot();
    if (slot == nullptr)
        return failed;

    juce::var presets{ juce::Array<juce::var>() };
    CMxBase::GetDirectoryInfo (getIOPresetsFolder (false).getFullPathName(), extension, presets, 0);

    auto* info = new juce::DynamicObject;
    info->setProperty ("type", "string");
    info->setProperty ("values", presets);
    *slot = info;
    return DMixer::kStatusOk;
}

bool CMxSaveIOMapPreset::Export (const juce::File& file)
{
    if (! writeMap (file))
        return false;

    auto* root = DMixer::GetRoot();
    s_currentIOPreset = file.getFileNameWithoutExtension();
    root->SetBool (kPropIOMapUsingDefault, false);
    root->DoPropertyChangeCallbacks (kPropIOMapPreset);
    return true;
}

bool CMxSaveIOMapPreset::Import (const juce::File& file)
{
    auto change = std::make_unique<CMxChangeIOMap>();
    const auto announce = [&]
    {
        // The file stays where it is, so the next start can't recall it by name: the settings keep the routes.
        auto* root = DMixer::GetRoot();
        setCurrentPreset (file.getFileNameWithoutExtension(), {});
        root->SetBool (kPropIOMapUsingDefault, false);
        root->DoPropertyChangeCallbacks (kPropIOMapPreset);
    };
    if (! readMap (file, announce))
        return false;

    if (auto* undo = DMixer::GetUndoManager())
        undo->AddUndoableAction (std::move (change));
    return true;
}

//======================================================================================================================
namespace
{
/** Renames the preset wherever it is the current one; an empty name forgets it. */
void followPreset (const juce::String& from, const juce::String& to)
{
    if (CMxSaveIOMapPreset::s_currentIOPreset == from)
        CMxSaveIOMapPreset::s_currentIOPreset = to;

    auto* settings = DMixer::GetGlobalSettings();
    if (settings->GetIOMapPresetFile() == from)
        settings->SetIOMapPresetFile (to);
}

class CMxRenameIOMapPreset : public CMxPostCommand
{
public:
    CMxRenameIOMapPreset()
        : CMxPostCommand ("RenameIOMapPreset",
                          { { "origPreset", "<orig name>" }, { "newPreset", "<new name>" } })
    {
    }

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        if (! isObject (in))
            return failed;

        const auto from = in["origPreset"].toString();
        const auto to = in["newPreset"].toString();
        const auto source = CMxSaveIOMapPreset::getPresetFile (from);
        const auto target = CMxSaveIOMapPreset::getPresetFile (to);
        if (! source.existsAsFile())
            return SetErrorMessage ("The preset file does not exist for renaming.", out);
        if (target.exists() && ! FileMoves::isSame (source, target))
            return SetErrorMessage ("The renamed preset file already exists.", out);
        if (target == juce::File()
            || ! ZTFileOps::rename (source.getFullPathName().toStdString(),
                                    target.getFullPathName().toStdString()))
            return SetErrorMessage ("Unable to rename the preset file.", out);

        const bool isCurrent = CMxSaveIOMapPreset::s_currentIOPreset == from;
        followPreset (from, to);
        if (isCurrent)
            DMixer::GetRoot()->DoPropertyChangeCallbacks (kPropIOMapPreset);
        return DMixer::kStatusOk;
    }
};

class CMxDeleteIOMapPreset : public CMxPostCommand
{
public:
    CMxDeleteIOMapPreset() : CMxPostCommand ("DeleteIOMapPreset", { { "ioPresetName", "<iomap>" } }) {}

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        if (! isObject (in))
            return failed;

        const auto name = in["ioPresetName"].toString();
        const auto file = CMxSaveIOMapPreset::getPresetFile (name);
        if (! file.existsAsFile())
            return SetErrorMessage ("The preset file does not exist.", out);
        if (! ZTFileOps::moveToTrash (file.getFullPathName().toStdString()))
            return SetErrorMessage ("Unable to move the preset file to the trash.", out);

        followPreset (name, {});
        DMixer::GetRoot()->DoPropertyChangeCallbacks (kPropIOMapPreset);
        return DMixer::kStatusOk;
    }
};
} // namespace

void PostCommands::addIOMapPresetCommands (List& list)
{
    add<CMxSaveIOMapPreset, CMxRenameIOMapPreset, CMxDeleteIOMapPreset> (list);
}
