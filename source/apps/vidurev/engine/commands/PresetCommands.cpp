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

//======================================================================================================================
class CMxSaveAsPreset : public CMxDiskCommand
{
public:
    CMxSaveAsPreset()
        : CMxDiskCommand ("SaveAsPreset", { { "pluginName", pluginNames },
                                            { "path", "<effectPath>|<channelPath>" },
                                            { "presetName", presetName } })
    {
    }

protected:
    Rest take (const juce::var& in) override
    {
        if (! isObject (in))
            return refusal();

        const auto name = in["presetName"].toString();
        if (name.isEmpty())
            return { [] (juce::var& out)
                     { return SetErrorMessage ("The name of the preset to save was empty.", out); } };

        const auto plugin = in["pluginName"].toString();
        auto* object = findChannel (in["path"].toString());
        const auto content = object == nullptr        ? std::string()
                             : plugin == channelStrip ? takeChannel (*object)
                                                      : takePlugIn (*object, plugin);
        if (content.empty())
            return refusal();

        struct File
        {
            bool isWritten = false;
            juce::String error;
        };
        const auto file = std::make_shared<File>();
        const auto write = [=]
        {
            const auto place = presetOf (plugin, name);
            const bool isNew = plugin != channelStrip && place != juce::File() && ! place.exists()
                               && place.getParentDirectory().createDirectory().wasOk();
            file->isWritten = place != juce::File()
                              && ZTFileOps::writeWhole (place.getFullPathName().toStdString(), content);
            if (isNew && ! file->isWritten)
                file->error = std::strerror (errno);
        };
        const auto finish = [=, id = object->GetObjectID()] (juce::var& out)
        {
            if (! file->isWritten)
                return file->error.isNotEmpty() ? SetErrorMessage (file->error, out) : failed;
            if (auto* insert = dynamic_cast<CMxEffect*> (DMixer::FindObject (id)))
                namePreset (*insert, plugin, name);
            return DMixer::kStatusOk;
        };
        return { finish, write };
    }

private:
    /** Empty for what has no such preset. */
    static std::string takeChannel (CMxBase& object)
    {
        const bool isChannel =
            dynamic_cast<CMxInput*> (&object) != nullptr || dynamic_cast<CMxAuxBus*> (&object) != nullptr;
        auto channel = isChannel ? object.ToXml() : nullptr;
        if (channel == nullptr)
            return {};

        juce::XmlElement document ("channel_strip");
        document.setAttribute ("version", 1);
        document.addChildElement (channel.release());
        return document.toString().toStdString();
    }

    static std::string takePlugIn (CMxBase& object, const juce::String& plugin)
    {
        auto* instance = findPlugIn (dynamic_cast<CMxEffect*> (&object), plugin);
        juce::MemoryBlock program;
        return instance != nullptr && ZTPresetFile::SaveProgram (*instance, program)
                   ? std::string (program.begin(), program.end())
                   : std::string();
    }

    static ZTPlugInInstance* findPlugIn (CMxEffect* insert, const juce::String& name)
    {
        auto* instance = insert != nullptr ? insert->getAudioPluginInstance() : nullptr;
        return instance != nullptr && instance->getName() == name ? instance : nullptr;
    }

    /** It isn't loaded: the plug-in had these settings, and may have been turned since. */
    static void namePreset (CMxEffect& insert, const juce::String& plugin, const juce::String& name)
    {
        if (findPlugIn (&insert, plugin) == nullptr)
            return;
        insert.NamePreset (name);
        insert.DoPropertyChangeCallbacks (kPropPreset);
    }
};

//======================================================================================================================
class CMxMovePreset : public CMxFileCommand
{
public:
    CMxMovePreset()
        : CMxFileCommand ("MovePreset", { { "pluginName", pluginNames },
                                          { "origPresetName", presetName },
                                          { "newPresetName", presetName } })
    {
    }

protected:
    DMixer::Status change (const juce::var& in, juce::var& out) override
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
class CMxDeletePreset : public CMxFileCommand
{
public:
    CMxDeletePreset()
        : CMxFileCommand ("DeletePreset", { { "pluginName", pluginNames }, { "presetName", presetName } })
    {
    }

protected:
    DMixer::Status change (const juce::var& in, juce::var& out) override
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
class CMxNewFolder : public CMxFileCommand
{
public:
    explicit CMxNewFolder (const juce::String& name = "NewFolder")
        : CMxFileCommand (name, { { "path", "<property path>" }, { "folder", "<folder>" } })
    {
    }

protected:
    Rest take (const juce::var& in) override
    {
        const auto fail = [] (const char* why)
        { return Rest{ [why] (juce::var& out) { return SetErrorMessage (why, out); } }; };
        if (! isObject (in))
            return fail ("inData is not a dynamic object.\n");

        juce::String propertyName;
        auto* object = CMxPathConverter::PathToObject (in["path"].toString(), &propertyName);
        const auto property = DMixer::GetPropertyOfPathName (propertyName);
        if (object == nullptr || ! DMixer::IsProperty (property))
            return fail ("Unable to determine the object and property.\n");
        if (in["folder"].toString().isEmpty())
            return fail ("The folder name is empty.\n");
        if (property != kPropPreset || (object->GetType() != kPlugIn && object->GetType() != kInput))
            return refusal();

        const juce::var found (new juce::DynamicObject);
        found.getDynamicObject()->setProperty ("plugin", object->GetType() == kPlugIn
                                                             ? object->GetString (kPropName)
                                                             : juce::String (channelStrip));
        found.getDynamicObject()->setProperty ("folder", in["folder"]);
        return CMxFileCommand::take (found);
    }

    DMixer::Status change (const juce::var& found, juce::var& out) final
    {
        return HandlePlugInFolder (found["plugin"].toString(), found["folder"].toString(), out);
    }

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
