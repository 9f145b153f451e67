// What channels share: commands, channel-strip presets, folder listings, the settings kept per channel,
// tapers.

#include "engine/model/CMxBase.h"

#include "engine/commands/CMxPostCommand.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/plugins/CMxPlugIn.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/settings/HardwareIds.h"
#include "engine/topology/MixerTypeBase.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/ZTSafeName.h"

using namespace DMixer;

namespace
{

constexpr auto kChannelStrip = "Channel Strip";
constexpr auto kChannelStripExtension = ".ztkchannel";
constexpr int kDefaultInsertCount = 4;

/** Decibels at evenly spaced fader positions. */
struct TaperTable
{
    TaperTable (const float* table, unsigned count)
    {
        static constexpr std::array<float, 8> standard{ -144, -60, -38, -20, -15, -10, -5, 0 };
        const auto isGiven = table != nullptr && count > 0;
        values = isGiven ? table : standard.data();
        segments = static_cast<int> (isGiven ? count : standard.size()) - 1;
    }

    const float* values;
    int segments;
};

void ListEntry (const juce::File& entry, const juce::String& extension, juce::var& list, int depth,
                bool& hasLocked)
{
    const auto isFolder = entry.isDirectory();
    if (! entry.exists() || (isFolder ? depth == 0 : entry.getFileExtension() != extension))
        return;

    const auto isWritable = entry.hasWriteAccess();
    hasLocked = hasLocked || ! isWritable;

    auto* record = new juce::DynamicObject();
    const juce::var owner (record);
    record->setProperty ("value", isFolder ? entry.getFileName() : entry.getFileNameWithoutExtension());
    record->setProperty ("type", isFolder ? "folder" : "file");
    record->setProperty ("locked", ! isWritable || ! entry.getParentDirectory().hasWriteAccess());

    // A link may lead back up, which would never end.
    if (isFolder && ! entry.isSymbolicLink())
    {
        juce::var children{ juce::Array<juce::var>() };
        if (CMxBase::GetDirectoryInfo (entry.getFullPathName(), extension, children,
                                       depth < 0 ? depth : depth - 1))
        {
            record->setProperty ("locked", true);
            hasLocked = true;
        }
        record->setProperty ("children", children);
    }
    list.append (owner);
}

} // namespace

//==========================================================================================================
void CMxBase::InsertCommand (std::unique_ptr<CMxPostCommand> command)
{
    if (command != nullptr)
    {
        const auto commandName = command->getName();
        commands.emplace (commandName, std::move (command));
    }
}

bool CMxBase::IsValidCommand (const juce::String& commandName) { return commands.count (commandName) != 0; }

Status CMxBase::ExecuteCommand (const juce::String& commandName, juce::var& arguments, juce::var& result)
{
    const auto command = commands.find (commandName);
    return command != commands.end() ? command->second->Post (arguments, result) : kStatusNotFound;
}

Status CMxBase::getCommandInfo (PropValue& value)
{
    auto* descriptions = new juce::DynamicObject();
    auto* record = new juce::DynamicObject();
    const juce::var info (record);
    record->setProperty ("commands", descriptions);

    for (const auto& [commandName, command] : commands)
    {
        juce::var description (new juce::DynamicObject());
        command->getCommandInfo (description);
        descriptions->setProperty (commandName, description);
    }
    return writeVarToValue (info, value);
}

//==========================================================================================================
/** A preset that can't be loaded leaves the name of the one before; an empty name only forgets it. */
Status CMxBase::SetChannelStripPreset (const PropValue& preset)
{
    const auto name = preset.GetString();
    if (name.isEmpty())
    {
        NamePreset ({});
        return kStatusOk;
    }

    const auto folder = CMxPlugIn::GetPresetFolderBasePath (kChannelStrip);
    const auto path =
        ZTSafeName::resolve (folder.toStdString(), (name + kChannelStripExtension).toStdString());
    if (path.empty())
        return kStatusStoredDifferently;

    const auto document = ZTSafeParser::parseXmlFile (juce::File (juce::String::fromUTF8 (path.c_str())));
    const auto* channel = document != nullptr && document->hasTagName ("channel_strip")
                              ? document->getChildByName ("mixer_object")
                              : nullptr;
    if (channel == nullptr)
        return kStatusStoredDifferently;

    NamePreset (name);
    LoadChannelStripEffects (channel);
    if (ContainsPreampInfo (channel))
    {
        LoadChannelStripPreampEffect (channel);
        LoadChannelStripPreampProperties (channel);
    }
    return kStatusOk;
}

void CMxBase::LoadChannelStripEffects (const juce::XmlElement* channel)
{
    if (channel == nullptr)
        return;

    const auto numEffects = NumChildrenOfType (kEffect);
    const auto start = juce::jlimit (0, numEffects, channel->getIntAttribute ("start_effect", 0));
    const auto stop = juce::jlimit (0, numEffects, channel->getIntAttribute ("stop_effect", numEffects));
    for (int i = start; i < stop; ++i)
        if (auto* effect = FindChild (kEffect, static_cast<unsigned> (i)))
            effect->SetString (kPropEffectName, {});

    for (const auto* element : channel->getChildWithTagNameIterator ("mixer_object"))
        if (GetObjectTypeMap().getIntValue (element->getStringAttribute ("type"), -1) == kEffect)
            if (auto* effect = FindChild (
                    kEffect, static_cast<unsigned> (element->getIntAttribute ("relative_index", -1))))
                effect->FromXml (*element, false, 0);
}

Status CMxBase::GetChannelStripPresetInfo (PropValue& value)
{
    const auto folder = CMxPlugIn::GetPresetFolderBasePath (kChannelStrip);
    if (folder.isEmpty())
        return kStatusOk;

    juce::var presets{ juce::Array<juce::var>() };
    GetDirectoryInfo (folder, kChannelStripExtension, presets, -1);

    auto* record = new juce::DynamicObject();
    const juce::var info (record);
    record->setProperty ("plugin", kChannelStrip);
    record->setProperty ("type", "string");
    record->setProperty ("values", presets);
    return writeVarToValue (info, value);
}

//==========================================================================================================
bool CMxBase::GetDirectoryInfo (const juce::String& folder, const juce::String& extension, juce::var& list,
                                int depth)
{
    if (! juce::File::isAbsolutePath (folder))
        return false;

    auto entries = juce::File (folder).findChildFiles (juce::File::findFilesAndDirectories, false);
    std::sort (entries.begin(), entries.end(),
               [] (const juce::File& a, const juce::File& b)
               {
                   const auto order = a.getFullPathName().compareNatural (b.getFullPathName(), false);
                   return order != 0 ? order < 0 : a.getFullPathName() < b.getFullPathName();
               });

    auto hasLocked = false;
    for (const auto& entry : entries)
        ListEntry (entry, extension, list, depth, hasLocked);
    return hasLocked;
}

//==========================================================================================================
int CMxBase::GetNumInserts()
{
    auto* mixer = dynamic_cast<CMxMixer*> (ParentOfType (kMixer));
    auto* topology = mixer != nullptr ? mixer->GetTopology() : nullptr;
    return topology != nullptr ? topology->MaxInsertCount() : kDefaultInsertCount;
}

bool CMxBase::GetPad (bool isOutput, bool hint)
{
    auto* mixer = ParentOfType (kMixer);
    return mixer != nullptr
           && GetGlobalSettings()->GetPad (HardwareIds::withoutOfflineBit (mixer->GetInt64 (kPropDeviceHwID)),
                                           isOutput, relativeIndex, hint);
}

void CMxBase::SetPad (bool isOutput, bool on)
{
    if (auto* mixer = ParentOfType (kMixer))
        GetGlobalSettings()->SetPad (HardwareIds::withoutOfflineBit (mixer->GetInt64 (kPropDeviceHwID)),
                                     isOutput, relativeIndex, on);
}

//==========================================================================================================
float CMxBase::taperTodB (float taper, const float* table, unsigned count)
{
    const TaperTable t (table, count);
    const auto segments = static_cast<float> (t.segments);
    if (! (taper >= 0.0f)) // also when it is not a number
        return t.values[0];

    for (int i = 0; i < t.segments; ++i)
        if (static_cast<float> (i + 1) / segments > taper)
            return t.values[i]
                   + (taper - static_cast<float> (i) / segments) * (t.values[i + 1] - t.values[i]) * segments;
    return t.values[t.segments];
}

float CMxBase::dBToTaper (float dB, const float* table, unsigned count)
{
    const TaperTable t (table, count);
    const auto segments = static_cast<float> (t.segments);
    if (! (dB >= t.values[0])) // also when it is not a number
        return 0.0f;

    for (int i = 0; i < t.segments; ++i)
        if (t.values[i + 1] > dB)
            return static_cast<float> (i) / segments
                   + (dB - t.values[i]) / segments / (t.values[i + 1] - t.values[i]);
    return 1.0f;
}
