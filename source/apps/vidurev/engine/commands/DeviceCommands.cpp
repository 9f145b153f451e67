#include "engine/buses/CMxMeter.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/St48VPower.h"
#include "engine/commands/CMxClearClips.h"
#include "engine/commands/CMxSaveIOMapPreset.h"
#include "engine/commands/MixerTypeArgument.h"
#include "engine/commands/PostCommandFamilies.h"
#include "engine/commands/StRecordWhole.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/plugins/StEffectLoader.h"
#include "engine/plugins/StSuspendResume.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/MixerSet.h"
#include "engine/session/CommandInTurn.h"
#include "engine/session/EngineQuestions.h"
#include "platform/app/ZTSafeParser.h"

namespace
{
constexpr auto failed = DMixer::kStatusNotFound;

//======================================================================================================================
class CMxAddDevice : public CMxPostCommand
{
public:
    CMxAddDevice() : CMxPostCommand ("AddDevice") {}

    void getCommandInfo (juce::var& info) const override
    {
        info.getDynamicObject()->setProperty ("type", MixerTypeArgument::description());
    }

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        // More than any studio has. Each makes everything that concerns all of them slower.
        constexpr int mostDevices = 16;

        // One past the last type: adds a mixer of the default type.
        constexpr int defaultType = kMixerTypeCount;

        if (! isObject (in))
            return failed;

        if (DMixer::GetRoot()->NumChildrenOfType (kMixer) >= mostDevices)
            return SetErrorMessage ("There are " + juce::String (mostDevices) + " devices already", out);

        const StDisableUndo noRecords; // all that a new unit brings with it
        const int type = MixerTypeArgument::read (in["type"], defaultType);
        if (type >= 0 && type <= defaultType)
            DMixer::AddMixer (type);
        return DMixer::kStatusOk;
    }
};

class CMxRemoveDevice : public CMxPostCommand
{
public:
    CMxRemoveDevice() : CMxPostCommand ("RemoveDevice", { { "path", "<path>" } }) {}

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        auto* mixer = findObject (in, "path");
        if (mixer == nullptr || mixer->GetBool (kPropDeviceOnline))
            return failed;

        DMixer::DeleteMixer (mixer);
        DMixer::MixerTreeHasBeenModified (true);
        return DMixer::kStatusOk;
    }
};

class CMxIdentify : public CMxPostCommand
{
public:
    CMxIdentify() : CMxPostCommand ("Identify", { { "path", "<path>" } }) {}

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        auto* mixer = isObject (in) ? dynamic_cast<CMxMixer*> (findObject (in, "path")) : nullptr;
        if (mixer == nullptr || ! mixer->GetBool (kPropDeviceOnline))
            return failed;

        DMixer::VisuallyIdentifyDevice (mixer->GetInt64 (kPropDeviceHwID));
        return DMixer::kStatusOk;
    }
};

class CMxClearSolos : public CMxPostCommand
{
public:
    CMxClearSolos() : CMxPostCommand ("ClearSolos") {}

    DMixer::Status execute (juce::var&, juce::var&) override
    {
        if (auto* root = DMixer::GetRoot())
            root->SoloClear();
        return DMixer::kStatusOk;
    }
};

//======================================================================================================================
/** Passes one of the plug-in bar's requests to an insert. */
template <void (CMxEffect::*request)()>
class PluginBarCommand : public CMxDiskCommand
{
public:
    PluginBarCommand (const juce::String& name, Disk disk)
        : CMxDiskCommand (name, { { "effectPath", "<path>" } }, disk)
    {
    }

protected:
    /** Units may change places before the disk answers. */
    Rest take (const juce::var& in) override
    {
        auto* meant = isObject (in) ? findObject (in, "effectPath") : nullptr;
        return { [id = meant != nullptr ? meant->GetObjectID() : 0] (juce::var&)
                 {
                     auto* insert = dynamic_cast<CMxEffect*> (DMixer::FindObject (id));
                     if (insert == nullptr)
                         return failed;
                     (insert->*request)();
                     return DMixer::kStatusOk;
                 } };
    }
};

class CMxPluginBarCopySettings : public PluginBarCommand<&CMxEffect::PluginBarCopySettings>
{
public:
    CMxPluginBarCopySettings() : PluginBarCommand ("PluginBarCopySettings", Disk::needed) {}
};

class CMxPluginBarPasteSettings : public PluginBarCommand<&CMxEffect::PluginBarPasteSettings>
{
public:
    CMxPluginBarPasteSettings() : PluginBarCommand ("PluginBarPasteSettings", Disk::changesMix) {}
};

//======================================================================================================================
constexpr auto ioMapPreset = "IOMapPreset";
const juce::String ioMapPattern = "*" + juce::String (CMxSaveIOMapPreset::extension);

/** Does something with a file that the user chooses. Nobody there to choose one is a failure. */
DMixer::Status withChosenFile (const char* title, bool isSaving,
                               ObjectCommand::Rest (*begin) (const juce::File&))
{
    if (! ZTDialogs::canAsk())
        return failed;

    const auto carryOut = [=] (const juce::File& chosen)
    {
        CommandInTurn::join ([=] { return begin (chosen); }, ! isSaving,
                             [=] (bool isDone)
                             {
                                 if (! isDone)
                                     EngineQuestions::tell ("Vidurev",
                                                            "The I/O routes in " + chosen.getFullPathName()
                                                                + " could not be read or written.");
                             });
    };
    EngineQuestions::chooseFile ({ juce::translate (title), CMxSaveIOMapPreset::getIOPresetsFolder (isSaving),
                                   ioMapPattern, isSaving },
                                 carryOut);
    return DMixer::kStatusOk;
}

class CMxExport : public CMxPostCommand
{
public:
    CMxExport() : CMxPostCommand ("Export", { { "type", ioMapPreset } }, Disk::needed) {}

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        if (! isObject (in))
            return failed;
        if (in["type"].toString() != ioMapPreset)
            return SetErrorMessage ("The emport type is not supported: '" + in["type"].toString() + "'", out);

        return withChosenFile ("Choose a location to save the current I/O routes:", true,
                               CMxSaveIOMapPreset::Export);
    }
};

class CMxImport : public CMxPostCommand
{
public:
    CMxImport()
        : CMxPostCommand ("Import", { { "type", "<" + juce::String (ioMapPreset) + ">" } }, Disk::needed)
    {
    }

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        if (! isObject (in))
            return failed;
        if (in["type"].toString() != ioMapPreset)
            return SetErrorMessage ("The import type is not supported: '" + in["type"].toString() + "'", out);
        if (const auto why = DMixer::GetRoot()->WhyNotWhileRecording (kPropIOMapPreset); why.isNotEmpty())
            return SetErrorMessage (why, out);

        return withChosenFile ("Choose a I/O routes file to open:", false,
                               [] (const juce::File& file) -> Rest
                               {
                                   return { [file] (juce::var&) {
                                       return CMxSaveIOMapPreset::Import (file) ? DMixer::kStatusOk : failed;
                                   } };
                               });
    }
};

//======================================================================================================================
class CMxToXML : public CMxPostCommand
{
public:
    CMxToXML() : CMxPostCommand ("ToXML", { { "path", "<path>" } }) {}

    DMixer::Status execute (juce::var& in, juce::var& out) override
    {
        const StPellaneXMLMode fragment;
        auto* object = findObject (in, "path");
        const auto state = object != nullptr ? object->ToXml() : nullptr;
        if (state == nullptr)
            return failed;

        if (auto* results = out.getDynamicObject())
            results->setProperty ("xml", state->toString());
        return DMixer::kStatusOk;
    }
};

class CMxFromXML : public CMxPostCommand
{
public:
    CMxFromXML() : CMxPostCommand ("FromXML", { { "path", "<path>" }, { "xml", "<xml>" } }) {}

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        auto* object = findObject (in, "path");
        const auto state =
            object != nullptr ? ZTSafeParser::parseXml (in["xml"].toString(), moreThanUnitsNeed) : nullptr;
        if (state == nullptr)
            return failed;

        const StRecordWhole step (*object);
        const St48VPower phantomPower;
        const StSuspendResume wireOnce;
        const StEffectLoader plugInsLast (true);
        const StPellaneXMLMode fragment;

        // An input without a preamp takes the inserts and sends alone.
        auto* input = dynamic_cast<CMxInput*> (object);
        if (input != nullptr && ! input->SupportsPreamp())
            for (const auto* tag : { "property", "preamp_effect" })
                state->deleteAllChildElementsWithTagName (tag);

        object->FromXml (*state, false, 0);
        return DMixer::kStatusOk;
    }

protected:
    /** The states of plug-ins may be long. */
    size_t getMostBytes() const override { return 16u << 20; }

private:
    static constexpr ZTSafeParser::Limits moreThanUnitsNeed{ 4096, 256, 250000 };
};

//======================================================================================================================
class CMxGetMidiBuffers : public CMxPostCommand
{
public:
    CMxGetMidiBuffers() : CMxPostCommand ("GetMidiBuffers") {}

    /** The answer is a list instead of an object. */
    DMixer::Status execute (juce::var&, juce::var& out) override
    {
        const auto* root = DMixer::GetRoot();
        if (root == nullptr)
            return failed;

        juce::Array<juce::var> blocks;
        for (const auto& [time, midi] : root->GetRecentMidi())
        {
            const juce::MemoryBlock bytes (midi.data.begin(), (size_t) midi.data.size());
            auto* block = new juce::DynamicObject;
            block->setProperty ("time_stamp", (juce::int64) time);
            block->setProperty ("midi_buffer", bytes.toBase64Encoding());
            blocks.add (block);
        }
        out = blocks;
        return DMixer::kStatusOk;
    }
};

class CMxDumpChains : public CMxPostCommand
{
public:
    CMxDumpChains() : CMxPostCommand ("DumpChains", { { "path", "<path>" } }, Disk::needed) {}

    DMixer::Status execute (juce::var& in, juce::var&) override
    {
        auto* root = DMixer::GetRoot();
        if (! isObject (in) || root == nullptr)
            return DMixer::kStatusUnknownProperty;

        root->DumpChains (in["path"].toString());
        return DMixer::kStatusOk;
    }
};
} // namespace

//======================================================================================================================
CMxClearClips::CMxClearClips()
    : CMxPostCommand ("ClearClips", { { "path", "[path]" }, { "reset", "true|false" } })
{
}

DMixer::Status CMxClearClips::execute (juce::var& in, juce::var&)
{
    ClearClips (in.hasProperty ("path") ? findObject (in, "path") : DMixer::GetRoot(), in["reset"]);
    return DMixer::kStatusOk;
}

void CMxClearClips::ClearClips (CMxBase* object, bool reset)
{
    if (object == nullptr)
        return;

    for (int type = kRoot; type < DMixer::kObjectTypeCount; ++type)
    {
        for (auto* child : object->ChildrenOfType ((DMixer::ObjectType) type))
        {
            if (auto* meter = dynamic_cast<CMxMeter*> (child))
                meter->ClearClips (reset);
            else
                ClearClips (child, reset);
        }
    }
}

void PostCommands::addDeviceCommands (List& list)
{
    add<CMxAddDevice, CMxRemoveDevice, CMxIdentify, CMxClearSolos, CMxClearClips, CMxPluginBarCopySettings,
        CMxPluginBarPasteSettings, CMxExport, CMxImport, CMxToXML, CMxFromXML, CMxGetMidiBuffers,
        CMxDumpChains> (list);
}
