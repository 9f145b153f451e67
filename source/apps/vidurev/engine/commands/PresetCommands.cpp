#include "engine/buses/CMxAuxBus.h"
#include "engine/channels/CMxInput.h"
#include "engine/commands/PostCommandFamilies.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/plugins/CMxPlugIn.h"
#include "engine/session/FileMoves.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTSafeName.h"
#include "shared/ZTNamedFile.h"
#include "shared/ZTPresetFile.h"

namespace
{
constexpr auto failed = DMixer::kStatusNotFound;

/** The presets of channels lie beside those of the plug-ins, as if this were one. */
constexpr auto channelStrip = "Channel Strip";

constexpr auto presetName = "[folder/]<preset>";
const juce::String pluginNames = "<plugInName>|" + juce::String (channelStrip);

/** The preset folder that a client names, or File(). */
juce::File folderOf (const juce::String& pluginName)
{
    return ZTSafeName::isSafePart (pluginName.toStdString())
               ? juce::File (CMxPlugIn::GetPresetFolderBasePath (pluginName))
               : juce::File();
}

juce::File itemOf (const juce::String& pluginName, const juce::String& name)
{
    return FindNamedFile (folderOf (pluginName), name);
}

juce::File presetOf (const juce::String& pluginName, const juce::String& name)
{
    return FindNamedFile (folderOf (pluginName), name, pluginName == channelStrip ? ".ztkchannel" : ".fxp");
}

bool write (const juce::File& file, const std::string& content)
{
    return ZTFileOps::writeWhole (file.getFullPathName().toStdString(), content);
}

//======================================================================================================================
class CMxSaveAsPreset : public CMxPostCommand
{
public:
    CMxSaveAsPreset()
        : CMxPostCommand ("SaveAsPreset", { { "pluginName", pluginNames },
                                            { "path", "<effectPath>|<channelPath>" },
                                            { "presetName", presetName } })
    {
    }

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        if (! isObject (in))
            return failed;

        const auto name = in["presetName"].toString();
        if (name.isEmpty())
            return SetErrorMessage ("The name of the preset to save was empty.", out);

        const auto plugin = in["pluginName"].toString();
        const auto file = presetOf (plugin, name);
        auto* object = findChannel (in["path"].toString());
        if (file == juce::File() || object == nullptr)
            return failed;
        return plugin == channelStrip ? saveChannel (*object, file)
                                      : savePlugIn (*object, plugin, name, file, out);
    }

private:
    static DMixer::Status saveChannel (CMxBase& object, const juce::File& file)
    {
        const bool isChannel =
            dynamic_cast<CMxInput*> (&object) != nullptr || dynamic_cast<CMxAuxBus*> (&object) != nullptr;
        auto channel = isChannel ? object.ToXml() : nullptr;
        if (channel == nullptr)
            return failed;

        juce::XmlElement document ("channel_strip");
        document.setAttribute ("version", 1);
        document.addChildElement (channel.release());
        return write (file, document.toString().toStdString()) ? DMixer::kStatusOk : failed;
    }

    static DMixer::Status savePlugIn (CMxBase& object, const juce::String& plugin, const juce::String& name,
                                      const juce::File& file, juce::var& out)
    {
        auto* insert = dynamic_cast<CMxEffect*> (&object);
        auto* instance = insert != nullptr ? insert->getAudioPluginInstance() : nullptr;
        if (instance == nullptr || instance->getName() != plugin)
            return failed;

        juce::MemoryBlock program;
        if (! ZTPresetFile::SaveProgram (*instance, program))
            return failed;

        const bool isNew = ! file.exists() && file.getParentDirectory().createDirectory().wasOk();
        if (! write (file, { program.begin(), program.end() }))
            return isNew ? SetErrorMessage (std::strerror (errno), out) : failed;

        // Loads the file just written, so it must not happen after a failure: the old preset would take over.
        insert->SetString (kPropPreset, name);
        return DMixer::kStatusOk;
    }
};

//======================================================================================================================
class CMxMovePreset : public CMxPostCommand
{
public:
    CMxMovePreset()
        : CMxPostCommand ("MovePreset", { { "pluginName", pluginNames },
                                          { "origPresetName", presetName },
                                          { "newPresetName", presetName } })
    {
    }

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        if (! isObject (in))
            return SetErrorMessage ("Not a dynamic object", out);

        const auto plugin = in["pluginName"].toString();
        const auto from = in["origPresetName"].toString();
        const auto to = in["newPresetName"].toString();

        const auto preset = presetOf (plugin, from);
        const auto folder = itemOf (plugin, from);
        if (preset.existsAsFile())
            return movePreset (preset, presetOf (plugin, to), out);
        if (folder.isDirectory())
            return moveFolder (folder, itemOf (plugin, to), out);
        return SetErrorMessage ("Original Preset file doesn't exist: "
                                    + (preset != juce::File() ? preset.getFullPathName() : from),
                                out);
    }

private:
    /** Takes the place of a preset that has the name already. */
    static DMixer::Status movePreset (const juce::File& from, const juce::File& to, juce::var& out)
    {
        if (to != juce::File() && to.getParentDirectory().createDirectory().wasOk() && rename (from, to))
            return DMixer::kStatusOk;
        return SetErrorMessage ("Unable to move the original file: " + from.getFullPathName(), out);
    }

    static DMixer::Status moveFolder (const juce::File& from, const juce::File& to, juce::var& out)
    {
        if (to.exists() && ! FileMoves::isSame (from, to))
            return SetErrorMessage ("Preset folder already exists: " + to.getFullPathName(), out);
        if (to == juce::File() || ! rename (from, to))
            return SetErrorMessage ("Unable to rename the folder.", out);
        return DMixer::kStatusOk;
    }

    static bool rename (const juce::File& from, const juce::File& to)
    {
        return ZTFileOps::rename (from.getFullPathName().toStdString(), to.getFullPathName().toStdString());
    }
};

//======================================================================================================================
class CMxDeletePreset : public CMxPostCommand
{
public:
    CMxDeletePreset()
        : CMxPostCommand ("DeletePreset", { { "pluginName", pluginNames }, { "presetName", presetName } })
    {
    }

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        if (! isObject (in))
            return failed;

        const auto name = in["presetName"].toString();
        if (name.isEmpty())
            return SetErrorMessage ("The name of the preset to delete was empty.", out);

        const auto file = presetOf (in["pluginName"].toString(), name);
        return file.existsAsFile() && file.deleteFile() ? DMixer::kStatusOk : failed;
    }
};

//======================================================================================================================
class CMxNewFolder : public CMxPostCommand
{
public:
    explicit CMxNewFolder (const juce::String& name = "NewFolder")
        : CMxPostCommand (name, { { "path", "<property path>" }, { "folder", "<folder>" } })
    {
    }

    DMixer::Status execute (juce::var& in, juce::var& out) final
    {
        if (! isObject (in))
            return SetErrorMessage ("inData is not a dynamic object.\n", out);

        juce::String propertyName;
        auto* object = CMxPathConverter::PathToObject (in["path"].toString(), &propertyName);
        const auto property = DMixer::GetPropertyOfPathName (propertyName);
        if (object == nullptr || ! DMixer::IsProperty (property))
            return SetErrorMessage ("Unable to determine the object and property.\n", out);

        const auto folder = in["folder"].toString();
        if (folder.isEmpty())
            return SetErrorMessage ("The folder name is empty.\n", out);

        if (property == kPropPreset && object->GetType() == kPlugIn)
            return HandlePlugInFolder (object->GetString (kPropName), folder, out);
        if (property == kPropPreset && object->GetType() == kInput)
            return HandlePlugInFolder (channelStrip, folder, out);
        return failed;
    }

protected:
    virtual DMixer::Status HandlePlugInFolder (const juce::String& plugin, const juce::String& name,
                                               juce::var& out)
    {
        const auto folder = itemOf (plugin, name);
        if (folder == juce::File())
            return SetErrorMessage ("The folder name is empty.\n", out);
        if (folder.exists())
            return SetErrorMessage ("Folder Exists", out);

        const auto result = folder.createDirectory();
        return result.wasOk() ? DMixer::kStatusOk : SetErrorMessage (result.getErrorMessage(), out);
    }
};

class CMxDeleteFolder : public CMxNewFolder
{
public:
    CMxDeleteFolder() : CMxNewFolder ("DeleteFolder") {}

protected:
    DMixer::Status HandlePlugInFolder (const juce::String& plugin, const juce::String& name,
                                       juce::var& out) override
    {
        if (! folderOf (plugin).isDirectory())
            return SetErrorMessage ("Plug-In Presets folder doesn't exist", out);

        const auto folder = itemOf (plugin, name);
        const auto path = (folder != juce::File() ? folder.getFullPathName() : name).quoted ('\'');
        if (! folder.isDirectory())
            return SetErrorMessage ("The plug-in preset folder doesn't exist: " + path + ".", out);
        if (! folder.deleteRecursively())
            return SetErrorMessage ("Unable to remove the plug-in preset folder: " + path + ".", out);
        return DMixer::kStatusOk;
    }
};
} // namespace

void PostCommands::addPresetCommands (List& list)
{
    add<CMxSaveAsPreset, CMxMovePreset, CMxDeletePreset, CMxNewFolder, CMxDeleteFolder> (list);
}
