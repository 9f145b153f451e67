#include "engine/mixer/CMxMixer.h"

#include "engine/buses/CMxASIORoutes.h"
#include "engine/buses/CMxAuxBus.h"
#include "engine/buses/CMxOutput.h"
#include "engine/buses/StMetersWanted.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/Mixers.h"
#include "engine/mixer/UnitMeters.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/model/EngineServers.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StMixerState.h"
#include "engine/root/CMxMixerManager.h"
#include "engine/root/DMixer.h"
#include "engine/root/MixerFactory.h"
#include "engine/services/DeviceList.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
constexpr int kDefaultOpticalMode = 2;
constexpr unsigned kNoStoredOpticalMode = 12;

bool isOpticalMode (unsigned type) { return type == 2 || type == 3; }
} // namespace

bool CMxMixer::s_altMonSelectionChangeCameFromRemote = false;

CMxMixer::CMxMixer() : CMxBase (kMixer, "Mixer"), m_panel (std::make_unique<UnitPanel> (*this))
{
    CMxMixerManager::get()->invalidateMultiUnitOrders (false);
}

CMxMixer::~CMxMixer()
{
    CMxMixerManager::get()->deleteSoftwareDeviceHwID (m_deviceHwID);
    CMxMixerManager::get()->invalidateMultiUnitOrders (true);
}

//======================================================================================================================
std::uint64_t CMxMixer::GetDeviceHwID()
{
    if (ZTK2Models::IsRackSystem (m_mixerTypeId))
    {
        // These units have fixed places; the mixer follows the place.
        HardwareIds::Set ids;
        CMxMixerManager::get()->getHwIDSet (ids);
        SetDeviceHwID (GetGlobalSettings()->GetHardwareIDAtIndex (ids, GetRelativeIndex()));
    }

    if (m_topology == nullptr)
        return m_deviceHwID; // nobody can say yet which units it fits

    const int unitType = MixerFactory::get().GetMixerTypeIdForDevice (
        static_cast<unsigned> (GetDeviceList()->GetDeviceType (m_deviceHwID)));
    if (m_mixerTypeId == kMixerTypeFennick && unitType == kMixerTypeCorvaneDovra)
    {
        SetInt (kPropMixerTypeId, kMixerTypeCorvaneDovra);
        SetString (kPropDeviceName, "Corvane Dovra");
    }
    else if (m_mixerTypeId != unitType)
    {
        SetDeviceHwID (0);
    }
    return m_deviceHwID;
}

Status CMxMixer::GetDeviceHwID (std::uint64_t* id)
{
    *id = GetDeviceHwID();
    return kStatusOk;
}

int CMxMixer::GetNumInserts()
{
    return m_topology != nullptr ? m_topology->MaxInsertCount() : CMxBase::GetNumInserts();
}

void CMxMixer::SetDeviceHwID (std::uint64_t id)
{
    auto* manager = CMxMixerManager::get();
    if (id != 0)
    {
        manager->invalidateMultiUnitOrders (false);
        HandSettingsOn (id);
        m_deviceHwID = id;
    }
    else if (m_deviceHwID == 0)
    {
        manager->invalidateMultiUnitOrders (false);
        m_deviceHwID = manager->createSoftwareDeviceHwID (this);
    }
    else if (TypeOfDeviceHwID (m_deviceHwID) == 2 && (m_deviceHwID & HardwareIds::offlineBit) == 0)
    {
        manager->invalidateMultiUnitOrders (false);
        m_deviceHwID |= HardwareIds::offlineBit;
        DoPropertyChangeCallbacks (kPropDeviceHwID);
    }
}

/** To the identifier that takes the place of the present one. */
void CMxMixer::HandSettingsOn (std::uint64_t id)
{
    auto& units = GetGlobalSettings()->Units();
    const auto from = HardwareIds::withoutOfflineBit (m_deviceHwID), to = HardwareIds::withoutOfflineBit (id);
    if (from == 0 || from == to)
        return;

    if (HardwareIds::isMakeshift (from))
    {
        units.move (from, to);
        CMxMixerManager::get()->deleteSoftwareDeviceHwID (from);
    }
    else if (! ZTK2Models::IsRackSystem (m_mixerTypeId) && IsForUnit (to))
    {
        units.takeOver (from, to);
    }
}

bool CMxMixer::IsForUnit (std::uint64_t id) const
{
    return m_mixerTypeId
           == MixerFactory::get().GetMixerTypeIdForDevice (
               static_cast<unsigned> (GetDeviceList()->GetDeviceType (id)));
}

void CMxMixer::SetChanged (bool changed)
{
    if (std::exchange (m_changed, changed) != changed)
        DoPropertyChangeCallbacks (kPropDirty);
}

int CMxMixer::GetMultiUnitOrder()
{
    CMxMixerManager::get()->updateMultiUnitOrders();
    return m_multiUnitOrder;
}

CMxMixer* CMxMixer::GetMaster()
{
    auto* master = Mixers::at (0);
    return master != nullptr && GetMultiUnitOrder() != 0 ? master : this;
}

CMxOutput* CMxMixer::FindOutput (IOType type)
{
    for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
        if (output->GetIOType() == type)
            return output;
    return nullptr;
}

//======================================================================================================================
unsigned CMxMixer::GetTOSLINKInputType()
{
    const auto stored = GetGlobalSettings()->GetTOSLINKInputType (GetUnit());
    if (stored != kNoStoredOpticalMode)
        return stored;
    return static_cast<unsigned> (m_topology != nullptr ? m_topology->DefaultTOSLinkInputType()
                                                        : kDefaultOpticalMode);
}

unsigned CMxMixer::GetTOSLINKOutputType()
{
    const auto stored = GetGlobalSettings()->GetTOSLINKOutputType (GetUnit());
    if (stored != kNoStoredOpticalMode)
        return stored;
    return static_cast<unsigned> (m_topology != nullptr ? m_topology->DefaultTOSLinkOutputType()
                                                        : kDefaultOpticalMode);
}

Status CMxMixer::SetTOSLINKInputType (unsigned type)
{
    if (m_topology == nullptr || ! m_topology->SupportsSettableTOSLinkInputType())
        return kStatusUnknownProperty;
    if (! isOpticalMode (type))
        return kStatusOutOfRange;
    GetGlobalSettings()->SetTOSLINKInputType (GetUnit(), type);
    _disableInactiveChannels (true);
    OpticalModeChanged();
    return kStatusOk;
}

Status CMxMixer::SetTOSLINKOutputType (unsigned type)
{
    if (m_topology == nullptr || ! m_topology->SupportsSettableTOSLinkOutputType())
        return kStatusUnknownProperty;
    if (! isOpticalMode (type))
        return kStatusOutOfRange;
    GetGlobalSettings()->SetTOSLINKOutputType (GetUnit(), type);
    OpticalModeChanged();
    return kStatusOk;
}

void CMxMixer::OpticalModeChanged()
{
    UpdateActiveStates();
    ReapplyDefaultIOMap();
}

void CMxMixer::ReapplyDefaultIOMap()
{
    if (auto* root = CMxMixerTree::get().GetRoot(); root != nullptr && root->GetBool (kPropIOMapUsingDefault))
        root->SetBool (kPropIOMapUsingDefault, true, kSetUnchanged);
}

void CMxMixer::refreshCustomPreampGainText()
{
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
        if (input->HasCustomPreamp (false))
            input->DoPropertyChangeCallbacks (kPropPreampGainCustomDisplayText);
}

void CMxMixer::CreateDefaultIORoutesObjects()
{
    unsigned inputs = 0, outputs = 0;
    MaxASIOChannelCount (&inputs, &outputs);

    const auto recreate = [this] (ObjectType type, unsigned count, auto&& create)
    {
        if (NumChildrenOfType (type) == static_cast<int> (count))
            return;
        RemoveAllChildrenOfType (type);
        for (unsigned i = 0; i < count; ++i)
            AddChild (create());
    };
    recreate (kIORoutesInputs, inputs, [] { return std::make_unique<CMxASIORoutesInputs>(); });
    recreate (kIORoutesOutputs, outputs, [] { return std::make_unique<CMxASIORoutesOutputs>(); });
}

//======================================================================================================================
void CMxMixer::CallPropertyChangeCallbacks (Property property, const PropValue& value)
{
    CMxBase::CallPropertyChangeCallbacks (property, value);

    // The buses show these switches as their own.
    switch (property)
    {
        case kPropAux1SendPostFader:
        case kPropAux2SendPostFader:
            for (auto* aux : TypedChildren<CMxAuxBus> (*this, kAuxBus))
                if (aux->AnnounceMixerChange (property, value))
                    return;
            return;
        case kPropHP1SendPostFader:
        case kPropHP2SendPostFader:
        case kPropHP3SendPostFader:
        case kPropHP4SendPostFader:
            for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
                if (output->GetIOType() == kIOCue && output->AnnounceMixerChange (property, value))
                    return;
            return;
        default:
            return;
    }
}

//======================================================================================================================
void CMxMixer::PanelSwitchSent() { m_panel->SwitchSent(); }
void CMxMixer::PreampSwitchSent (int channel, unsigned code, int value)
{
    m_panel->PreampSwitchSent (channel, code, value);
}
void CMxMixer::PanelKnobSent() { m_panel->KnobSent(); }

bool CMxMixer::UnitAnswers()
{
    UnitPanel::Report report;
    return m_panel->Read (report);
}

void CMxMixer::TimerCallback (MixerTimerPriority priority)
{
    auto* root = CMxMixerTree::get().GetRoot();
    if (priority != MixerTimerPriority::high || root == nullptr
        || root->GetInt (kPropMixerState) != kMixerStateReady)
        return;

    const StDisableUndo noUndo;
    auto* server = EngineServers::Get();
    const bool metersWanted = StMetersWanted::isAny() || (server != nullptr && server->AreMetersWanted());
    if (! IsOnline())
    {
        if (metersWanted)
            UnitMeters::doOfflineMeters (*this);
        return;
    }

    UnitPanel::Report report;
    if (! m_panel->Read (report))
        return;
    if (metersWanted)
        UnitMeters::MeterTimerCallback (*this, report);
    m_panel->Follow (report);
}
