// An input in session XML, older versions included, and the preamp part of channel-strip presets.

#include "engine/channels/CMxInput.h"
#include "engine/channels/PreampModel.h"
#include "engine/channels/RestoredProperties.h"
#include "engine/channels/St48VPower.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StPellaneXMLMode.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"

using namespace DMixer;

namespace
{
constexpr int kInsertsOfOlderInputs = 4;

/** Removes the children that a test picks. The test may change those that it leaves. */
template <typename Test>
void removeIf (juce::XmlElement& element, Test&& test)
{
    for (auto* child = element.getFirstChildElement(); child != nullptr;)
    {
        auto* next = child->getNextElement();
        if (test (*child))
            element.removeChildElement (child, true);
        child = next;
    }
}

/** Version 1 of the first four inputs had the preamp plug-in as insert 0. */
void removePreampInsert (juce::XmlElement& element)
{
    removeIf (element,
              [] (juce::XmlElement& child)
              {
                  const int index = child.getIntAttribute ("index");
                  if (child.hasTagName ("insert_effect") && index != 0)
                      child.setAttribute ("index", index - 1);
                  return (child.hasTagName ("insert_effect") && index == 0)
                         || IsPropertyElement (child, kPropEffect1Power);
              });
}

void renumberInsertPowers (juce::XmlElement& element)
{
    constexpr Property powers[] = { kPropEffect1Power, kPropEffect2Power, kPropEffect3Power,
                                    kPropEffect4Power, kPropEffect5Power };
    for (auto* child : element.getChildIterator())
        for (size_t i = 1; i < std::size (powers); ++i)
            if (IsPropertyElement (*child, powers[i]))
            {
                child->setAttribute ("id", PropertyToCStr (powers[i - 1]));
                break;
            }
}

/** Values that the input takes only once it has others: its preamp's plug-in for the power, and its own place in the
    mix for the solo. */
void moveDependentValuesToEnd (juce::XmlElement& element)
{
    for (const auto property : { kPropCustomIntegratedPreampPower, kPropSolo })
        if (auto* saved = FindPropertyElement (element, property))
        {
            element.removeChildElement (saved, false);
            element.addChildElement (saved);
        }
}
} // namespace

//======================================================================================================================
Status CMxInput::SaveStateToXml (juce::XmlElement* element)
{
    if (GetGlobalSettings()->GetEnableSessionChannelNames())
        name = GetChannelName (false);
    const auto status = CMxChannel::SaveStateToXml (element);

    const auto write = [this, element] (std::initializer_list<Property> properties)
    {
        for (auto property : properties)
            AddPropertyXmlElement (element, property, GetAsText (property));
    };
    const bool isAnalog = m_ioType == kIOMic || m_ioType == kIOLine;
    const bool hasPreamp = SupportsPreamp();

    write ({ kPropStereoName, kPropChannelHidden });
    if (isAnalog)
        m_preampModel->toXml (*element);
    write ({ kPropIOType, kPropFWSynchIn, kPropStereo, kPropPhaseInvert, kPropMute, kPropSolo,
             kPropFaderLevel, kPropEnabledByUser, kPropASIOSendPreInsert });

    auto* mixer = GetMixer();
    if (mixer == nullptr || ! ZTK2Models::IsRackSystem (mixer->GetMixerTypeId()))
    {
        write ({ kPropCRPanPosition,  kPropCRPanPosition2, kPropHP1PanPosition,  kPropHP2PanPosition,
                 kPropHP3PanPosition, kPropHP4PanPosition, kPropAux1PanPosition, kPropAux2PanPosition,
                 kPropAux1Bypass,     kPropAux2Bypass,     kPropAux1SendLevel,   kPropAux2SendLevel,
                 kPropHP1SendLevel,   kPropHP2SendLevel,   kPropHP3SendLevel,    kPropHP4SendLevel,
                 kPropHP1Bypass,      kPropHP2Bypass,      kPropHP3Bypass,       kPropHP4Bypass });
        for (const auto& send : kChannelSends)
            write ({ send.postFaderOverride });
        if (SupportsOutputDestination())
            write ({ kPropOutputDestination, kPropDirectOutputMonitorMixEnable });
    }
    if (HasGain())
        write ({ kPropGain });
    if (hasPreamp)
    {
        write ({ kProp48VEnable, kPropImpedance, kPropLowCut, kPropPad });
        St48VPower::writeUnanswered (*this, *FindPropertyElement (*element, kProp48VEnable));
    }
    if (SupportsHiZImpedance())
        write ({ kPropHiZImpedance });
    if (SupportsSRConvert())
        write ({ kPropSRCActive });
    return status;
}

juce::String CMxInput::GetAsText (Property property)
{
    return property == kPropPad ? juce::String (static_cast<int> (GetPad()))
                                : CMxChannel::GetAsText (property);
}

//======================================================================================================================
Status CMxInput::FromOwnXml (juce::XmlElement& element, bool createNew, std::uint64_t hardwareId)
{
    if (StPellaneXMLMode::Active() && ! CanLoadPellaneXML (element))
        return kStatusOk;
    auto* power = FindPropertyElement (element, kProp48VEnable);
    const bool mustAsk = power != nullptr && St48VPower::takeUnanswered (*power);
    KeepSides (element);
    if (element.hasAttribute (copiedPair))
        FitCopy (element);
    const auto status = CMxChannel::FromOwnXml (element, createNew, hardwareId);
    if (mustAsk)
        St48VPower::set48VPowerLater (*this);
    if (! StPellaneXMLMode::Active() && GetBool (kPropIsolate) == 0)
        ClearInsertsAfter (element);
    if (NumChildrenOfType (kEffect) == kInsertsOfOlderInputs)
        for (int i = 0; i < kInsertsOfOlderInputs; ++i)
            AddChild (std::make_unique<CMxEffect> (false));
    return status;
}

/** A session links nobody with an isolated neighbour or an instrument, and a copied mix links nobody at all. Then the pans
    of a pair mean nothing to a single channel, nor does its own to a pair. */
void CMxInput::KeepSides (juce::XmlElement& element)
{
    auto* link = FindPropertyElement (element, kPropStereo);
    const bool isPair = link != nullptr ? link->getAllSubText().getIntValue() != 0
                                        : element.getBoolAttribute (copiedPair, IsStereo());
    auto* partner = GetStereoPartner();
    const bool partnerTakesPart =
        partner == nullptr || partner->GetBool (kPropIsolate) == 0 || StPellaneXMLMode::Active();
    const bool mayFollow = link != nullptr && partnerTakesPart && (! isPair || CanBeLinked());
    if (isPair == IsStereo() || mayFollow)
        return;
    for (const auto property : { kPropStereo, kPropCRPanPosition, kPropCRPanPosition2 })
        element.removeChildElement (FindPropertyElement (element, property), true);
}

/** A copied mix brings no inverted phase where there is no switch for it. An output carries one channel, so it brings none
    that another one has, as that from which it comes. */
void CMxInput::FitCopy (juce::XmlElement& element)
{
    if (! SupportsPreamp())
        element.removeChildElement (FindPropertyElement (element, kPropPhaseInvert), true);

    auto* mixer = GetMixer();
    const auto* saved = FindPropertyElement (element, kPropOutputDestination);
    const int output = saved != nullptr ? saved->getAllSubText().getIntValue() : -1;
    const auto isFree = [&] (int side)
    { return mixer->IsSyncOutEnabled (side, m_outputDestination, IsStereo(), true, this); };
    if (mixer == nullptr || output == -1
        || (mixer->IsSyncOutSupported (output, IsStereo()) && isFree (output)
            && (! IsStereo() || output == m_outputDestination || isFree (output + 1))))
        return;
    for (const auto property : { kPropOutputDestination, kPropDirectOutputMonitorMixEnable })
        element.removeChildElement (FindPropertyElement (element, property), true);
}

/** An insert that a session says nothing of was empty when it was saved. */
void CMxInput::ClearInsertsAfter (const juce::XmlElement& element)
{
    if (IsLinkedRightChannel())
        return;
    const StDisableUndo noUndo;
    int saved = 0;
    for (auto* child : element.getChildWithTagNameIterator ("mixer_object"))
        saved += child->getStringAttribute ("type") == ObjectTypeToCStr (kEffect);
    for (int i = juce::jmax (saved, kInsertsOfOlderInputs); i < NumChildrenOfType (kEffect); ++i)
        FindChild (kEffect, static_cast<unsigned> (i))->SetString (kPropEffectName, {});
}

bool CMxInput::CanLoadPellaneXML (const juce::XmlElement& element)
{
    const auto isAnalog = [] (int type)
    { return type == kIOMic || type == kIOLine || type == kIOMicLineHiZ; };
    auto* saved = FindPropertyElement (element, kPropIOType);
    const int type = saved != nullptr ? saved->getAllSubText().getIntValue() : m_ioType;
    return type == m_ioType || (isAnalog (type) && isAnalog (m_ioType));
}

Status CMxInput::RestoreStateFromXml (const juce::XmlElement& element)
{
    if (! IsLinkedRightChannel()) // the left one's state is the pair's
        m_preampModel->fromXml (element);
    const auto status = CMxChannel::RestoreStateFromXml (element);
    if (IsLinkedRightChannel())
    {
        CheckPowerOfOlderPair (element);
        return status;
    }

    // What is derived from these values follows them again.
    SetFloat (kPropFaderLevel, m_fader, kSetUnchanged);
    if (HasGain())
        SetFloat (kPropGain, m_gain, kSetUnchanged);
    if (! StPellaneXMLMode::Active())
        SetBool (kPropSoloSafe, false);
    return status;
}

/** Older sessions have a value for each microphone. The one of the program's start says what the unit had. */
void CMxInput::CheckPowerOfOlderPair (const juce::XmlElement& element)
{
    const auto* power = FindPropertyElement (element, kProp48VEnable);
    if (GetHaveLoadedSession() || power == nullptr || power->getAllSubText().getIntValue() != 0
        || GetBool (kProp48VEnable) == 0)
        return;
    SetBool (kProp48VEnable, false);
    St48VPower::set48VPowerLater (*GetStereoPartner());
}

Status CMxInput::RestoreIsolatedStateFromXml (const juce::XmlElement& element)
{
    const auto status = RestoreStateFromXml (element);
    unsigned insert = 0;
    for (auto* child : element.getChildWithTagNameIterator ("mixer_object"))
        if (child->getStringAttribute ("type") == ObjectTypeToCStr (kEffect))
            if (auto* effect = static_cast<CMxEffect*> (FindChild (kEffect, insert++)))
                effect->RestoreIsolatedStateFromXml (*child);
    return status;
}

bool IsRestoredWithInput (CMxInput& input, Property property)
{
    if (property == kPropName || property == kPropStereoName)
    {
        auto* root = CMxMixerTree::get().GetRoot();
        return root != nullptr && root->GetBool (kPropChannelNamesInSession);
    }
    return property != kPropPad || input.SupportsPreamp();
}

bool CMxInput::ShouldLoadPropertyOnRestoreState (Property property, juce::String&)
{
    if (property == kPropFWSynchIn && StPellaneXMLMode::Active())
        return false; // a channel stays at its socket, whoever's state it takes
    const bool isOfPair =
        IsProperty (property) && FindField (property).whose != Field::ofEach && IsLinkedRightChannel();
    return ! isOfPair && IsRestoredWithInput (*this, property);
}

Status CMxInput::UpdateXml (juce::XmlElement& element)
{
    const int version = element.getIntAttribute ("version");
    if (version == 1)
    {
        auto* channel = FindPropertyElement (element, kPropFWSynchIn);
        if (channel != nullptr && channel->getAllSubText().getIntValue() < 4)
            removePreampInsert (element);
        renumberInsertPowers (element);
    }
    if (version == 1 || version == 2)
        translateEffectsInXML (element, false);
    moveDependentValuesToEnd (element);
    return kStatusOk;
}

//======================================================================================================================
bool CMxInput::ContainsPreampInfo (const juce::XmlElement* element)
{
    return element != nullptr && SupportsPreamp()
           && FindPropertyElement (*element, kPropCustomIntegratedPreampPower) != nullptr;
}

void CMxInput::LoadChannelStripPreampEffect (const juce::XmlElement* element)
{
    if (element != nullptr && SupportsPreamp())
        m_preampModel->fromPreset (*element);
}

void CMxInput::LoadChannelStripPreampProperties (const juce::XmlElement* element)
{
    if (element == nullptr || ! SupportsPreamp())
        return;
    constexpr Property ofThePreamp[] = { kPropIOType,
                                         kPropGain,
                                         kPropPad,
                                         kPropLowCut,
                                         kPropPhaseInvert,
                                         kPropGainTapered,
                                         kPropCustomIntegratedPreampPower };
    for (auto* saved : element->getChildWithTagNameIterator ("property"))
        for (auto property : ofThePreamp)
        {
            PropValue current;
            if (! IsPropertyElement (*saved, property) || Get (property, current) != kStatusOk)
                continue;
            const auto text = saved->getAllSubText();
            if (g_PropertyDescriptions[static_cast<size_t> (property)].type == kPTFloat)
                SetFloat (property, text.getFloatValue());
            else
                Set (property, PropValue::FromInt (text.getIntValue()));
        }
}
