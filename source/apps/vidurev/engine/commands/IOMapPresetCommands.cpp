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
    : CMxDiskCommand ("SaveIOMapPreset", { { "ioPresetName", "<iomap>" } })
{
}

ObjectCommand::Rest CMxSaveIOMapPreset::take (const juce::var& in)
{
    if (! isObject (in))
        return refusal();

    const auto name = in["ioPresetName"].toString();
    if (name.isEmpty())
        return { [] (juce::var& out)
                 { return SetErrorMessage ("The name of the preset to save was empty.", out); } };

    const std::shared_ptr<juce::XmlElement> map = SaveGlobalIOMapToXml();
    const auto rest = saveMap (
        map, [name] { return getPresetFile (name); }, [name] { setCurrentPreset (name, name); });
    return { [=] (juce::var& out)
             {
                 const auto status = rest.finish (out);
                 if (status == DMixer::kStatusOk)
                     DMixer::GetRoot()->SetBool (kPropIOMapPresetDirty,
                                                 ! map->isEquivalentTo (SaveGlobalIOMapToXml().get(), false));
                 return status;
             },
             rest.write };
}

/** Without a map, which a direction without routes doesn't have, it fails. */
ObjectCommand::Rest CMxSaveIOMapPreset::saveMap (const std::shared_ptr<juce::XmlElement>& map,
                                                 std::function<juce::File()> find, std::function<void()> name)
{
    const auto isWritten = std::make_shared<bool> (false);
    const auto write = [=]
    {
        const auto file = map != nullptr ? find() : juce::File();
        *isWritten =
            file != juce::File()
            && ZTFileOps::writeWhole (file.getFullPathName().toStdString(), map->toString().toStdString());
    };
    const auto finish = [=] (juce::var&)
    {
        if (! *isWritten)
            return failed;
        name();
        auto* root = DMixer::GetRoot();
        root->SetBool (kPropIOMapUsingDefault, false);
        root->DoPropertyChangeCallbacks (kPropIOMapPreset);
        return DMixer::kStatusOk;
    };
    return { finish, write };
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

ObjectCommand::Rest CMxSaveIOMapPreset::Export (const juce::File& file)
{
    return saveMap (
        SaveGlobalIOMapToXml(), [file] { return file; },
        [file] { s_currentIOPreset = file.getFileNameWithoutExtension(); });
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

class CMxRenameIOMapPreset : public CMxFileCommand
{
public:
    CMxRenameIOMapPreset()
        : CMxFileCommand ("RenameIOMapPreset",
                          { { "origPreset", "<orig name>" }, { "newPreset", "<new name>" } })
    {
    }

protected:
    DMixer::Status change (const juce::var& in, juce::var& out) override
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
        return DMixer::kStatusOk;
    }

    void hasChanged (const juce::var& in) override
    {
        const auto from = in["origPreset"].toString();
        const bool isCurrent = CMxSaveIOMapPreset::s_currentIOPreset == from;
        followPreset (from, in["newPreset"].toString());
        if (isCurrent)
            DMixer::GetRoot()->DoPropertyChangeCallbacks (kPropIOMapPreset);
    }
};

class CMxDeleteIOMapPreset : public CMxFileCommand
{
public:
    CMxDeleteIOMapPreset() : CMxFileCommand ("DeleteIOMapPreset", { { "ioPresetName", "<iomap>" } }) {}

protected:
    DMixer::Status change (const juce::var& in, juce::var& out) override
    {
        if (! isObject (in))
            return failed;

        const auto name = in["ioPresetName"].toString();
        const auto file = CMxSaveIOMapPreset::getPresetFile (name);
        if (! file.existsAsFile())
            return SetErrorMessage ("The preset file does not exist.", out);
        if (! ZTFileOps::moveToTrash (file.getFullPathName().toStdString()))
            return SetErrorMessage ("Unable to move the preset file to the trash.", out);
        return DMixer::kStatusOk;
    }

    void hasChanged (const juce::var& in) override
    {
        followPreset (in["ioPresetName"].toString(), {});
        DMixer::GetRoot()->DoPropertyChangeCallbacks (kPropIOMapPreset);
    }
};
} // namespace

void PostCommands::addIOMapPresetCommands (List& list)
{
    add<CMxSaveIOMapPreset, CMxRenameIOMapPreset, CMxDeleteIOMapPreset> (list);
}
