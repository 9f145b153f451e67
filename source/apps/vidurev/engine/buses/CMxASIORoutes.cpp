#include "engine/buses/CMxASIORoutes.h"

#include "engine/buses/ChoiceRecord.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
const Choices inputChoices = { { kIOMicLineHiZ, "MicLineHiZ" },
                               { kIOMic, "MicLine" },
                               { kIOLine, "Line" },
                               { kIODigital, "SPDIF" },
                               { kIOAdat, "ADAT" },
                               { kIOVirtual, "Virtual" },
                               { kIOMadi, "MADI" },
                               { kIOMonitor, "CtrlRoom" },
                               { kIOAux, "Aux" },
                               { kIOAesEbu, "AESEBU" },
                               { kIOUnassigned, "NONE" },
                               { kIOTalkbackMic, "Talkback" },
                               { kIODisk, "LLMDisk" } };
const Choices outputChoices = { { kIOLine, "Line" },
                                { kIODigital, "SPDIF" },
                                { kIOAdat, "ADAT" },
                                { kIOVirtual, "Virtual" },
                                { kIOMadi, "MADI" },
                                { kIOMonitor, "CtrlRoom" },
                                { kIOCue, "Cue" },
                                { kIOAesEbu, "AESEBU" },
                                { kIOHeadphone, "HP" },
                                { kIOUnassigned, "NONE" },
                                { kIOTalkbackMic, "Talkback" },
                                { kIODisk, "LLMDisk" } };
} // namespace

CMxASIORoutes::CMxASIORoutes (ObjectType type, const juce::String& routeName, ZTK2AudioDirection direction)
    : CMxBase (type, routeName), m_direction (direction)
{
}

CMxASIORoutesInputs::CMxASIORoutesInputs() : CMxASIORoutes (kIORoutesInputs, "IORoutesInput", kZTK2Input) {}
CMxASIORoutesOutputs::CMxASIORoutesOutputs() : CMxASIORoutes (kIORoutesOutputs, "IORoutesOutput", kZTK2Output)
{
}

/** The model says what a channel is, whatever it was set to. */
bool CMxASIORoutes::IsOfModel (Property property)
{
    return std::find (std::begin (ofModel), std::end (ofModel), property) != std::end (ofModel);
}

Status CMxASIORoutes::SetProperty (Property property, const PropValue& value, unsigned flags)
{
    return IsOfModel (property) ? kStatusStoredDifferently : CMxBase::SetProperty (property, value, flags);
}

Status CMxASIORoutes::GetProperty (Property property, PropValue& value)
{
    if (! IsOfModel (property))
        return CMxBase::GetProperty (property, value);

    auto* mixer = static_cast<CMxMixer*> (ParentOfType (kMixer));
    auto* topology = mixer != nullptr ? mixer->GetTopology() : nullptr;
    if (topology == nullptr)
        return kStatusStopRestoring;
    return property == kPropDeviceHwID
               ? mixer->Get (property, value)
               : topology->GetDefaultASIOChannelInfo (mixer, m_direction, (unsigned) GetRelativeIndex(),
                                                      property, value);
}

void CMxASIORoutes::UpdatePropertyStates()
{
    if (GetNumberOfPropertyChangeCallbacks() == 0)
    {
        std::fill (std::begin (told), std::end (told),
                   juce::String()); // the next listener reads what is then
        return;
    }

    for (size_t i = 0; i < std::size (ofModel); ++i)
    {
        PropValue value;
        Get (ofModel[i], value);
        const auto text =
            ofModel[i] == kPropName ? value.GetString() : juce::String ((juce::int64) value.GetInt64());
        if (std::exchange (told[i], text) != text)
            CallPropertyChangeCallbacks (ofModel[i], value);
    }
}

bool CMxASIORoutes::ShowInCurrentMode (CMxMixer* mixer)
{
    auto* topology = mixer != nullptr ? mixer->GetTopology() : nullptr;
    return topology != nullptr
           && topology->IsChannelShownForIORoute (mixer, (IOType) GetInt (kPropIOType),
                                                  (unsigned) GetInt (kPropDriverRouteChanIndex),
                                                  m_direction == kZTK2Output, true);
}

Status CMxASIORoutes::GetPropertyInfo (Property property, PropValue& value)
{
    if (property == kPropDeviceHwID)
    {
        auto* mixer = ParentOfType (kMixer);
        return mixer != nullptr ? mixer->GetInfo (property, value) : kStatusMissingArgument;
    }
    if (property != kPropIOType)
        return CMxBase::GetPropertyInfo (property, value);

    return writeVarToValue (makeChoiceRecord (m_direction == kZTK2Input ? inputChoices : outputChoices),
                            value);
}

bool CMxASIORoutes::ExportedAsString (Property property)
{
    return property == kPropIOType || CMxBase::ExportedAsString (property);
}
