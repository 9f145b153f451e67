#include "engine/buses/CMxOutput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/mixer/MixerXmlUpgrade.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/plugins/StEffectLoader.h"
#include "engine/root/CMxMixerManager.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"

using namespace DMixer;

namespace
{
/** So that the monitors are quiet before a session changes. */
constexpr int kMuteBeforeLoadMs = 200;

/** Then the settings, which know places by units, can't tell this mixer's at the next start. */
bool HasNeighborWithoutUnit()
{
    const auto mixers = Mixers::all();
    return mixers.size() > 1
           && std::any_of (mixers.begin(), mixers.end(),
                           [] (CMxMixer* m) { return TypeOfDeviceHwID (m->GetStoredDeviceHwID()) != 2; });
}
} // namespace

Status CMxMixer::SaveStateToXml (juce::XmlElement* element)
{
    element->setAttribute (changedAttribute, m_changed ? 1 : 0);
    const auto status = CMxBase::SaveStateToXml (element);
    if (! ZTK2Models::IsRackSystem (m_mixerTypeId))
    {
        const auto id = GetDeviceHwID();
        AddPropertyXmlElement (
            element, kPropDeviceHwID,
            HardwareIds::toDecimal (TypeOfDeviceHwID (id) == 1 ? 0 : HardwareIds::withoutOfflineBit (id)));
    }
    AddPropertyXmlElement (element, kPropMixerTypeId, juce::String (m_mixerTypeId));
    if (m_xmlDeviceVersion > 0)
        AddPropertyXmlElement (element, kPropMixerXmlDevVersion, juce::String (m_xmlDeviceVersion));
    for (auto property : { kPropAux1SendPostFader, kPropAux2SendPostFader, kPropHP1SendPostFader,
                           kPropHP2SendPostFader, kPropHP3SendPostFader, kPropHP4SendPostFader })
        AddPropertyXmlElement (element, property, juce::String (GetBool (property)));
    AddPropertyXmlElement (element, kPropMaxSpans, juce::String (m_maxSpans));
    if (HasNeighborWithoutUnit())
        AddPropertyXmlElement (element, kPropMultiUnitOrder, juce::String (GetMultiUnitOrder()));
    if (HardwareIds::isMakeshift (m_deviceHwID))
        element->addChildElement (GetGlobalSettings()->Units().toXml (m_deviceHwID).release());
    return status;
}

void CMxMixer::TakeSavedSettings (const juce::XmlElement& saved)
{
    auto& units = GetGlobalSettings()->Units();
    const bool hasUnit = ! HardwareIds::isMakeshift (GetDeviceHwID());
    if (! hasUnit)
    {
        const auto savedId = UnitSettings::savedId (saved);
        if (HardwareIds::isMakeshift (savedId) && ! CMxMixerManager::get()->isHeldByOther (savedId, *this))
            SetDeviceHwID (savedId);
        units.forget (m_deviceHwID);
    }
    units.fromXml (saved, m_deviceHwID, hasUnit ? UnitCopy::keepsOwn : UnitCopy::replacesOwn);
    TellUnitSettings();
}

/** These values are read where they are kept, so nobody has heard yet that they are others. */
void CMxMixer::TellUnitSettings()
{
    const auto tell = [] (CMxBase& object, std::initializer_list<Property> properties)
    {
        for (const auto property : properties)
            if (PropValue value; object.Get (property, value) == kStatusOk)
                object.CallPropertyChangeCallbacks (property, value);
    };
    tell (*this, { kPropTOSLINKType, kPropTOSLINKOutputType });
    for (const auto type : { kInput, kOutput })
        for (auto* channel : TypedChildren<CMxBase> (*this, type))
            tell (*channel, { kPropPad, kPropPGADisabledInLineMode, kPropMixInSource });
}

Status CMxMixer::FromOwnXml (juce::XmlElement& element, bool createNew, std::uint64_t hardwareId)
{
    const auto status = CMxBase::FromOwnXml (element, createNew, hardwareId);
    SetChanged (element.getBoolAttribute (changedAttribute, true));
    return status;
}

Status CMxMixer::RestoreStateFromXml (const juce::XmlElement& element)
{
    auto* monitor = FindOutput (kIOMonitor);
    if (monitor != nullptr && GetGlobalSettings()->GetMuteControlRoomOnSessionLoad())
    {
        monitor->SetBool (kPropMute, true);
        juce::Thread::sleep (kMuteBeforeLoadMs);
    }
    m_restoringWithoutVersion = FindPropertyElement (element, kPropMixerXmlDevVersion) == nullptr;
    if (! StEffectLoader::isActive())
        PluginDeallocateAll (false);
    const auto status = CMxBase::RestoreStateFromXml (element);
    if (const auto* saved = element.getChildByName (UnitSettings::tag);
        saved != nullptr && ! StPellaneXMLMode::Active())
        TakeSavedSettings (*saved);
    m_restoringWithoutVersion = false;
    return status;
}

Status CMxMixer::UpdateXml (juce::XmlElement& element)
{
    UpgradeMixerXml (element);
    return kStatusOk;
}

bool CMxMixer::ShouldLoadPropertyOnRestoreState (Property property, juce::String& text)
{
    switch (property)
    {
        case kPropASIOSendPreInsert:
        case kPropClipHold:
        case kPropPeakHold:
        case kPropPostFaderMetering:
        case kPropTOSLINKType:
        case kPropTOSLINKOutputType:
            return false;
        case kPropMultiUnitOrder: // the session's mixers take their places together, when all are there
            return text.getIntValue() < 0;
        // Two mixers never share a unit. The second one of a session that says so starts without any.
        case kPropDeviceHwID:
            if (CMxMixerManager::get()->isHeldByOther (HardwareIds::fromDecimal (text), *this))
                text = "0";
            return ! StPellaneXMLMode::Active();
        // Whoever takes another unit's mix stays the unit and the model that he is.
        case kPropDeviceIndex:
            return ! StPellaneXMLMode::Active();
        // Saved by a mixer that had no type yet. The bounds of the property would make it the first one.
        case kPropMixerTypeId:
            return text.getIntValue() != kMixerTypeNone && ! StPellaneXMLMode::Active();
        default:
            return true;
    }
}
