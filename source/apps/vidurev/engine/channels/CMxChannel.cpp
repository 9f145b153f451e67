#include "engine/channels/CMxChannel.h"

#include "engine/channels/MixOnItsWay.h"
#include "engine/commands/CMxAssignPreset.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/plugins/CMxPlugIn.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/ZTSafeName.h"

using namespace DMixer;

namespace
{
constexpr auto kChannelStrip = "Channel Strip";
constexpr auto kChannelStripExtension = ".ztkchannel";
} // namespace

/** A preset that can't be loaded leaves the name of the one before; an empty name only forgets it. */
Status CMxChannel::SetChannelStripPreset (const PropValue& preset)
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

    const MixOnItsWay::StTogether fallFirst;
    NamePreset (name);
    LoadChannelStripEffects (channel);
    if (ContainsPreampInfo (channel))
    {
        LoadChannelStripPreampEffect (channel);
        LoadChannelStripPreampProperties (channel);
    }
    return kStatusOk;
}

void CMxChannel::LoadChannelStripEffects (const juce::XmlElement* channel)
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

Status CMxChannel::GetChannelStripPresetInfo (PropValue& value)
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

std::unique_ptr<juce::UndoableAction> CMxChannel::CreateUndoableAction (Property property,
                                                                        const PropValue& newValue)
{
    if (property != kPropPreset)
        return CMxBase::CreateUndoableAction (property, newValue);
    return std::make_unique<CMxAssignPreset> (CMxPathConverter::ObjectToPath (this), newValue.GetString());
}

//======================================================================================================================
bool CMxChannel::GetPad (bool isOutput, bool hint)
{
    return ParentOfType (kMixer) != nullptr
           && GetGlobalSettings()->GetPad (GetUnit(), isOutput, GetRelativeIndex(), hint);
}

void CMxChannel::SetPad (bool isOutput, bool on)
{
    if (ParentOfType (kMixer) != nullptr)
        GetGlobalSettings()->SetPad (GetUnit(), isOutput, GetRelativeIndex(), on);
}

void CMxChannel::SetCounterpart (Property property, float value, unsigned flags)
{
    if (m_converting)
        return;
    const juce::ScopedValueSetter<bool> converting (m_converting, true);
    SetFloat (property, value, flags);
}
