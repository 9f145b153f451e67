#include "engine/buses/CMxIORoutes.h"

#include "device-info/CZTK2Info.h"
#include "engine/buses/ChoiceRecord.h"
#include "engine/buses/CMxASIORoutes.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/GivenName.h"
#include "engine/model/StCaptureForUndo.h"
#include "engine/model/StDisableUndo.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "server/tree/ZTSrv_Server.h"
#include "vocabulary/HardwareIds.h"

using namespace DMixer;

namespace
{
constexpr unsigned noChannel = 255;
constexpr Status noSuchRoute = -16;
constexpr Status noModel = -6;

constexpr std::pair<ZTChanType, const char*> channelNames[] = {
    { kChanMicLineHiZ, "MicLineHiZ" },
    { kChanMicLine, "MicLine" },
    { kChanAux, "Aux" },
    { kChanLine, "Line" },
    { kChanADAT, "ADAT" },
    { kChanSPDIF, "SPDIF" },
    { kChanAESEBU, "AESEBU" },
    { kChanVirtual, "Virtual" },
    { kChanMADI, "MADI" },
    { kChanMon, "Mon" },
    { kChanCue, "Cue" },
    { kChanUnknown, "Unknown" },
    { kChanTalkback, "Talkback" },
    { kChanLLMDisk, "LLMDisk" },
};

/** By I/O type. Headphones are cue channels to the driver. */
constexpr ZTChanType typeOfIOType[] = { kChanMicLine, kChanLine,       kChanSPDIF,   kChanADAT,
                                        kChanCue,     kChanCue,        kChanMon,     kChanVirtual,
                                        kChanMADI,    kChanMicLineHiZ, kChanAux,     kChanAESEBU,
                                        kChanUnknown, kChanTalkback,   kChanUnknown, kChanLLMDisk };

/** By channel type. */
constexpr IOType ioTypeOfType[] = { kIOMicLineHiZ, kIOMic,         kIOAux,     kIOLine, kIOAdat,
                                    kIODigital,    kIOAesEbu,      kIOVirtual, kIOMadi, kIOMonitor,
                                    kIOCue,        kIOTalkbackMic, kIODisk };

const Choices inputChoices = { { kIOMicLineHiZ, "MicLineHiZ" },
                               { kIOMic, "MicLine" },
                               { kIOLine, "Line" },
                               { kIODigital, "SPDIF" },
                               { kIOAdat, "ADAT" },
                               { kIOAesEbu, "AESEBU" },
                               { kIOVirtual, "Virtual" },
                               { kIOMadi, "MADI" },
                               { kIOMonitor, "CtrlRoom" },
                               { kIOAux, "Aux" },
                               { kIOUnassigned, "None" },
                               { kIOTalkbackMic, "Talkback" },
                               { kIODisk, "LLMDisk" } };
const Choices outputChoices = { { kIOLine, "Line" },        { kIODigital, "SPDIF" },
                                { kIOAdat, "ADAT" },        { kIOAesEbu, "AESEBU" },
                                { kIOVirtual, "Virtual" },  { kIOMadi, "MADI" },
                                { kIOMonitor, "CtrlRoom" }, { kIOCue, "Cue" },
                                { kIOUnassigned, "None" },  { kIOTalkbackMic, "Talkback" },
                                { kIODisk, "LLMDisk" } };

/** The tables of a bulk transfer, by direction. */
std::array<std::array<ZTK2DriverIoRouting, CMxIORoutes::kMaxRoutes>, kZTK2NumDirections> bulkTables{};

/** Copies of the driver's tables, by direction. */
std::array<std::optional<std::vector<ZTK2DriverIoRouting>>, kZTK2NumDirections> tableCopies;
int numReadingTogether = 0;

void forgetTableCopies() { tableCopies = {}; }

/** Null when the driver doesn't answer. */
const std::vector<ZTK2DriverIoRouting>* copyOfTable (ZTK2AudioDirection direction)
{
    auto& table = tableCopies[direction];
    auto* info = GetZTK2Info();
    if (! table && info != nullptr)
    {
        std::vector<ZTK2DriverIoRouting> records (CMxIORoutes::kMaxRoutes);
        unsigned count = CMxIORoutes::kMaxRoutes;
        if (info->GetDriverIoRoutings (direction, 0, records.data(), &count) == kStatusOk)
        {
            records.resize (count);
            table = std::move (records);
        }
    }
    return table ? &*table : nullptr;
}

constexpr unsigned typeOf (const ZTK2DriverIoRouting& record) { return record.channelID >> 8 & 0xff; }
constexpr unsigned indexOf (const ZTK2DriverIoRouting& record) { return record.channelID & 0xff; }
constexpr unsigned channelWord (unsigned type, unsigned index) { return type << 8 | index; }

IOType ioTypeOf (const ZTK2DriverIoRouting& record)
{
    return record.channelID == noChannel ? kIOUnassigned : CMxIORoutes::ChannelTypeIndex (typeOf (record));
}

juce::String nameOf (const ZTK2DriverIoRouting& record)
{
    return juce::String::fromUTF8 (record.name, (int) strnlen (record.name, sizeof (record.name)));
}

void setName (ZTK2DriverIoRouting& record, const juce::String& name)
{
    std::fill (std::begin (record.name), std::end (record.name), 0);
    name.copyToUTF8 (record.name, sizeof (record.name));
}

CMxMixer* mixerOf (const ZTK2DriverIoRouting& record)
{
    auto* root = GetRoot();
    return root != nullptr ? root->GetMixerObjectFromDeviceHwId (record.hardwareID) : nullptr;
}
} // namespace

unsigned CMxIORoutes::mInputRoutesCount = 0;
unsigned CMxIORoutes::mOutputRoutesCount = 0;
bool CMxIORoutes::s_BulkTransferMode = false;

//======================================================================================================================
juce::String CMxIORoutes::ChannelTypeName (unsigned channelType)
{
    for (const auto& [type, name] : channelNames)
        if (type == channelType)
            return name;
    return "None";
}

IOType CMxIORoutes::ChannelTypeIndex (unsigned channelType)
{
    return channelType < std::size (ioTypeOfType) ? ioTypeOfType[channelType] : kIOUnassigned;
}

ZTChanType CMxIORoutes::ZTChanTypeFromIOType (int ioType)
{
    return juce::isPositiveAndBelow (ioType, (int) std::size (typeOfIOType)) ? typeOfIOType[ioType]
                                                                             : kChanUnknown;
}

ZTChanType CMxIORoutes::ConvertStringToChannelType (const juce::String& text)
{
    for (const auto& [type, name] : channelNames)
        if (text.equalsIgnoreCase (name))
            return type;
    return kChanUnknown;
}

juce::String CMxIORoutes::GetChanTypeAsString (int ioType)
{
    return ChannelTypeName (ZTChanTypeFromIOType (ioType));
}

//======================================================================================================================
int CMxIORoutes::SetInputRoutesCount (unsigned count, bool send)
{
    mInputRoutesCount = count;
    forgetTableCopies();
    auto* info = GetZTK2Info();
    return send && info != nullptr ? info->SetDriverIoRoutingCount (kZTK2Input, count) : 0;
}

int CMxIORoutes::SetOutputRoutesCount (unsigned count, bool send)
{
    mOutputRoutesCount = count;
    forgetTableCopies();
    auto* info = GetZTK2Info();
    return send && info != nullptr ? info->SetDriverIoRoutingCount (kZTK2Output, count) : 0;
}

void CMxIORoutes::FinishBulkIOSettings()
{
    s_BulkTransferMode = false;
    forgetTableCopies();
    auto* info = GetZTK2Info();
    if (info == nullptr)
        return;
    for (const auto& [direction, count] :
         { std::pair{ kZTK2Input, mInputRoutesCount }, std::pair{ kZTK2Output, mOutputRoutesCount } })
        if (count > 0)
            info->SetDriverIoRoutings (direction, 0, bulkTables[direction].data(),
                                       std::min (count, kMaxRoutes));
}

//======================================================================================================================
CMxIORoutes::StReadTogether::StReadTogether() { ++numReadingTogether; }

CMxIORoutes::StReadTogether::~StReadTogether()
{
    if (--numReadingTogether == 0)
        forgetTableCopies();
}

//======================================================================================================================
CMxIORoutes::CMxIORoutes (ObjectType type, const juce::String& routeName, ZTK2AudioDirection direction)
    : CMxBase (type, routeName), m_direction (direction)
{
}

CMxIORoutesDriverInputs::CMxIORoutesDriverInputs() : CMxIORoutes (kInputRoute, "IORoutesInputs", kZTK2Input)
{
}
CMxIORoutesDriverOutputs::CMxIORoutesDriverOutputs()
    : CMxIORoutes (kOutputRoute, "IORoutesOutputs", kZTK2Output)
{
}

bool CMxIORoutes::Read (ZTK2DriverIoRouting& record, bool fromDriver, Status& status) const
{
    const auto number = (unsigned) GetRelativeIndex();
    status = kStatusOk;
    if (! fromDriver && s_BulkTransferMode)
    {
        if (number < kMaxRoutes)
            record = bulkTables[m_direction][number];
        return number < kMaxRoutes;
    }
    if (const auto* table = numReadingTogether > 0 ? copyOfTable (m_direction) : nullptr)
    {
        if (number < table->size())
            record = (*table)[number];
        return number < table->size();
    }
    auto* info = GetZTK2Info();
    unsigned count = 1;
    status = info != nullptr ? info->GetDriverIoRoutings (m_direction, number, &record, &count)
                             : kStatusUnknownProperty;
    return status == kStatusOk && count > 0;
}

bool CMxIORoutes::Write (const ZTK2DriverIoRouting& record)
{
    const auto number = (unsigned) GetRelativeIndex();
    if (number >= kMaxRoutes)
        return false;
    if (! s_BulkTransferMode)
        forgetTableCopies();
    auto& bulk = bulkTables[m_direction][number];
    bulk = record;
    bulk.flags = kZTK2RoutingSetChannel | kZTK2RoutingSetName;
    auto* info = GetZTK2Info();
    return s_BulkTransferMode
           || (info != nullptr && info->SetDriverIoRoutings (m_direction, number, &record, 1) == kStatusOk);
}

//======================================================================================================================
Status CMxIORoutes::GetProperty (Property property, PropValue& value)
{
    if (property != kPropName && property != kPropIOType && property != kPropDeviceHwID
        && property != kPropDriverRouteChanIndex)
        return CMxBase::GetProperty (property, value);

    ZTK2DriverIoRouting record{};
    Status status;
    const bool exists = Read (record, false, status);
    if (! exists)
        record.channelID = noChannel;
    switch (property)
    {
        case kPropName:
            value.SetString (exists ? nameOf (record) : "Not Available");
            break;
        case kPropIOType:
            value.SetInt (ioTypeOf (record));
            break;
        case kPropDeviceHwID:
            value.SetInt64 (record.hardwareID);
            break;
        default:
            value.SetInt (exists ? (int) indexOf (record) : 0);
            break;
    }
    return status == kStatusOk ? kStatusOk : kStatusUnknownProperty;
}

Status CMxIORoutes::SetProperty (Property property, const PropValue& value, unsigned flags)
{
    if (property != kPropName && property != kPropIOType && property != kPropDeviceHwID
        && property != kPropDriverRouteChanIndex)
        return CMxBase::SetProperty (property, value, flags);

    ZTK2DriverIoRouting record{};
    Status status;
    if (! Read (record, false, status))
        return kStatusNotFound;
    record.flags = property == kPropName ? kZTK2RoutingSetName : kZTK2RoutingSetChannel;
    switch (property)
    {
        case kPropName:
            setName (record, GivenName (value));
            break;
        case kPropIOType:
            record.channelID = channelWord (ZTChanTypeFromIOType (value.GetInt()), indexOf (record));
            break;
        case kPropDeviceHwID:
            record.hardwareID = value.GetInt64();
            break;
        default:
            if (value.GetInt() < 0 || value.GetInt() > 0xff)
                return kStatusOutOfRange;
            record.channelID = channelWord (typeOf (record), (unsigned) value.GetInt());
            break;
    }

    // Default routes are not saved, and made anew whenever a unit comes or goes.
    if (! s_BulkTransferMode && ! StDisableUndo::Active() && ZTSrv_Server::StInSet::sSocket != nullptr)
        LeaveDefault();
    if (! Write (record))
        return kStatusUnknownProperty;
    if (! s_BulkTransferMode)
    {
        if (record.hardwareID == 0)
            SetBool (kPropActive, false);
        else if (ioTypeOf (record) != kIOUnassigned && indexOf (record) != 0)
            UpdatePropertyStates();
    }

    LeavePreset();
    // Long names are cut and two I/O types share a code: listeners hear what the record holds.
    return SendRoutingToIOMap (record) == kStatusOk ? kStatusStoredDifferently : kStatusUnknownProperty;
}

/** The step that changes this route brings the default back. */
void CMxIORoutes::LeaveDefault()
{
    auto* root = GetRoot();
    if (root == nullptr || ! root->GetBool (kPropIOMapUsingDefault))
        return;
    StCaptureForUndo::AddFollower (*root, kPropIOMapUsingDefault, PropValue::FromBool (false));
    root->LeaveDefaultIORoutes();
}

void CMxIORoutes::LeavePreset()
{
    auto& settings = *GetGlobalSettings();
    if (settings.GetIOMapPresetFile().isEmpty())
        return;

    if (auto* root = GetRoot())
        root->SetBool (kPropIOMapPresetDirty, true);
    settings.SetIOMapPresetFile ({});
}

Status CMxIORoutes::SendRoutingToIOMap (const ZTK2DriverIoRouting& record)
{
    SIOMapEntry entry;
    if (auto* mixer = mixerOf (record))
    {
        if (mixer->GetTopology() == nullptr)
            return noModel;
        entry.hwType = mixer->GetTopology()->GetMixerName();
    }
    auto* root = GetRoot();
    entry.hwID = HardwareIds::toDecimal (root != nullptr ? root->GetUnitForSavedIOMap (record.hardwareID)
                                                         : record.hardwareID);
    entry.name = nameOf (record);
    entry.channelType = GetChanTypeAsString (ChannelTypeIndex (typeOf (record)));
    entry.channel = (int) indexOf (record);
    GetGlobalSettings()->SetIOMapEntry ((unsigned) GetRelativeIndex(), (int) m_direction, entry);
    return kStatusOk;
}

//======================================================================================================================
void CMxIORoutes::AnnounceRecord (const ZTK2DriverIoRouting& record)
{
    CallPropertyChangeCallbacks (kPropDeviceHwID, PropValue::FromInt64 (record.hardwareID));
    CallPropertyChangeCallbacks (kPropName, PropValue::FromString (nameOf (record)));
    CallPropertyChangeCallbacks (kPropIOType, PropValue::FromInt (ChannelTypeIndex (typeOf (record))));
    CallPropertyChangeCallbacks (kPropDriverRouteChanIndex, PropValue::FromInt ((int) indexOf (record)));
}

Status CMxIORoutes::SetFromSavedIOMap (const SIOMapEntry* entry)
{
    ZTK2DriverIoRouting record{};
    Status status;
    if (! Read (record, true, status))
        return noSuchRoute;
    if (entry == nullptr)
        return kStatusOk;
    if (entry->channel < 0 || entry->channel > 0xff)
        return kStatusOutOfRange;

    record.flags = kZTK2RoutingSetChannel | kZTK2RoutingSetName;
    record.hardwareID = HardwareIds::fromDecimal (entry->hwID);
    record.channelID =
        channelWord (ConvertStringToChannelType (entry->channelType), (unsigned) entry->channel);
    setName (record, entry->name);
    if (! Write (record))
        return noSuchRoute;
    AnnounceRecord (record);
    return kStatusOk;
}

//======================================================================================================================
void CMxIORoutes::UpdatePropertyStates()
{
    ZTK2DriverIoRouting record{};
    Status status;
    auto* mixer = Read (record, false, status) ? mixerOf (record) : nullptr;
    if (mixer == nullptr)
        SetBool (kPropActive, false);
    else if (auto* topology = mixer->GetTopology())
        SetBool (kPropActive, topology->GetIOIsActive (mixer, m_direction, ChannelTypeIndex (typeOf (record)),
                                                       indexOf (record)));
}

Status CMxIORoutes::GetPropertyInfo (Property property, PropValue& value)
{
    if (property != kPropIOType)
        return CMxBase::GetPropertyInfo (property, value);
    return writeVarToValue (makeChoiceRecord (m_direction == kZTK2Input ? inputChoices : outputChoices),
                            value);
}

bool CMxIORoutes::ExportedAsString (Property property)
{
    return property == kPropIOType || CMxBase::ExportedAsString (property);
}

bool CMxIORoutes::CanUndo (Property property)
{
    return property == kPropIOType || property == kPropDeviceHwID || CMxBase::CanUndo (property);
}
