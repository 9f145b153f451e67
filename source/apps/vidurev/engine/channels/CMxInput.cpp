#include "engine/channels/CMxInput.h"

#include "engine/buses/CMxMeter.h"
#include "engine/buses/CMxSend.h"
#include "engine/channels/PreampModel.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/plugins/CMxPreamp.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
constexpr int kObjectVersion = 3;
constexpr int kDiskSlot = 9;
constexpr int kFirstVirtualChannel = 24;
constexpr int kMaxDirectOutputs = 8;

/** Mic and line are two states of one analog input. */
bool isSameFamily (int a, int b) { return a == b || (a <= kIOLine && b <= kIOLine); }
} // namespace

CMxInput::CMxInput()
    : CMxChannel (kInput, "Input", kObjectVersion), CMxPluginHelper (kDiskSlot),
      m_preampModel (std::make_unique<PreampModel> (*this))
{
    m_diskTrimTapered = ChannelMath::dBToMainFaderTaper (*this, 0);
    CreateMeters();

    for (auto property : { kPropIOType, kPropStereo, kProp48VEnable, kPropPad, kPropOutputDestination })
        SetPropertyState (property, true);
}

CMxInput::~CMxInput()
{
    if (m_diskEnabled != 0)
        _releaseLLMDiskChannel();

    // The nodes below look at plug-ins, so they go first.
    RemoveAllChildrenOfType (kEffect);
    RemoveAllChildrenOfType (kPreamp);

    if (auto* model = m_preampModel->getPlugIn(); model != PluginInSlot (0))
        PluginDestroy (model);
    PluginReleaseAll();
}

//======================================================================================================================
void CMxInput::AddChildMeter (EMxInputMeter index, const char* newName)
{
    if (m_ownedMeters[index] == nullptr)
        return;
    if (newName != nullptr)
        m_ownedMeters[index]->SetString (kPropName, newName, kSetUntracked);
    AddChild (std::move (m_ownedMeters[index]));
}

void CMxInput::AddSend (const juce::String& sendName, const juce::String& identifier, EMxInputMeter left,
                        EMxInputMeter right, Property bypass, Property gain, Property gainTapered,
                        Property pan, Property postFaderOverride)
{
    if (m_ownedMeters[left] == nullptr || m_ownedMeters[right] == nullptr)
        return;

    auto send =
        std::make_unique<CMxSend> (sendName, identifier, *this,
                                   CMxSend::Properties{ bypass, gain, gainTapered, pan, postFaderOverride });
    auto& added = *send;
    AddChild (std::move (send));
    added.AddChild (std::move (m_ownedMeters[left]));
    added.AddChild (std::move (m_ownedMeters[right]));
}

void CMxInput::AddedToParent()
{
    auto* topology = GetTopology();
    if (topology == nullptr)
        return;
    topology->InputAddedToParent (this);
    PluginSetDelayCompGroup (topology->DefaultDelayCompGroup(), true);
    m_hiZImpedance = topology->DefaultHiZImpedance();
}

Status CMxInput::RemoveAllChildren()
{
    for (size_t i = 0; i < m_meters.size(); ++i)
        m_meters[i] = m_ownedMeters[i].get();
    return CMxChannel::RemoveAllChildren();
}

void CMxInput::updatePreampObject()
{
    if (! SupportsPreamp())
        RemoveAllChildrenOfType (kPreamp);
    else if (NumChildrenOfType (kPreamp) == 0)
        AddChild (std::make_unique<CMxPreamp> (*this));
}

CMxPreampEffect* CMxInput::GetPreampEffect()
{
    auto* preamp = FindChild (kPreamp, 0);
    return preamp != nullptr ? static_cast<CMxPreampEffect*> (preamp->FindChild (kEffect, 0)) : nullptr;
}

//======================================================================================================================
CMxMixer* CMxInput::GetMixer() { return static_cast<CMxMixer*> (ParentOfType (kMixer)); }

MixerTypeBase* CMxInput::GetTopology()
{
    auto* mixer = GetMixer();
    return mixer != nullptr ? mixer->GetTopology() : nullptr;
}

bool CMxInput::IsOnline()
{
    auto* mixer = GetMixer();
    return mixer != nullptr && mixer->IsOnline();
}

juce::uint64 CMxInput::GetHwId() { return IsOnline() ? GetMixer()->GetDeviceHwID() : 0; }

bool CMxInput::HasLineGain() const
{
    return m_ioType == kIOLine || m_ioType == kIOMadi || m_ioType == kIOTalkbackMic;
}

bool CMxInput::HasGain() const { return m_ioType == kIOMic || HasLineGain(); }

bool CMxInput::SupportsPreamp()
{
    auto* topology = GetTopology();
    return m_ioType == kIOMic || (topology != nullptr && topology->InputSupportsPreamp (this));
}

bool CMxInput::SupportsHiZ()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->InputSupportsHiZ (this);
}

bool CMxInput::SupportsHiZImpedance()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->InputSupportsHiZImpedance (this);
}

bool CMxInput::SupportsTalkback()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->InputSupportsTalkback (this);
}

bool CMxInput::SupportsLinePGADisable()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->SupportsLinePGADisable (this);
}

bool CMxInput::SupportsReferenceLevel()
{
    auto* topology = GetTopology();
    return m_ioType == kIOLine && topology != nullptr && topology->InputSupportsLineReferenceLevel (this);
}

bool CMxInput::SupportsOutputDestination()
{
    auto* mixer = GetMixer();
    return mixer != nullptr && mixer->SupportsOutputDestination();
}

bool CMxInput::SupportsChannelOnHW()
{
    if (m_ioType != kIOVirtual || ! Mixers::useFirewire())
        return true;
    auto* topology = GetTopology();
    return topology != nullptr
           && juce::isPositiveAndBelow (m_hardwareChannel - kFirstVirtualChannel,
                                        topology->ChannelCount (GetMixer(), kInput, kIOVirtual));
}

void CMxInput::NamePreampPreset (const juce::String& name) { m_preampModel->getShown().preset = name; }

bool CMxInput::HasCustomPreamp (bool askPartner)
{
    if (askPartner && IsLinkedRightChannel())
        return GetStereoPartner()->HasCustomPreamp (false);
    return m_preampModel->isOn() && SupportsPreamp();
}

bool CMxInput::GetPad()
{
    if (auto* left = GetLeftThatHas (kPropPad))
        return left->GetPad();
    auto* topology = GetTopology();
    return CMxChannel::GetPad (false, topology != nullptr && topology->InputSupportsPreamp (this));
}

bool CMxInput::GetFixedLineMode()
{
    auto* mixer = GetMixer();
    return mixer != nullptr && GetGlobalSettings()->GetFixedLineMode (mixer->GetUnit(), GetRelativeIndex());
}

void CMxInput::SetFixedLineMode (bool on)
{
    if (auto* mixer = GetMixer())
        GetGlobalSettings()->SetFixedLineMode (mixer->GetUnit(), GetRelativeIndex(), on);
}

//======================================================================================================================
CMxInput* CMxInput::GetStereoPartner (bool* isRight)
{
    if (isRight != nullptr)
        *isRight = (m_hardwareChannel & 1) != 0;
    if (auto* mixer = GetMixer())
        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
            if (input->m_hardwareChannel == (m_hardwareChannel ^ 1))
                return input;
    return nullptr;
}

CMxInput* CMxInput::GetLinkedRightChannel()
{
    return IsStereo() && (m_hardwareChannel & 1) == 0 ? GetStereoPartner() : nullptr;
}

bool CMxInput::IsLinkedRightChannel()
{
    return IsStereo() && (m_hardwareChannel & 1) != 0 && GetStereoPartner() != nullptr;
}

void CMxInput::GetIOTypeIndexAndCount (int& index, int& count)
{
    index = count = 0;
    auto* mixer = GetMixer();
    if (mixer == nullptr)
        return;
    for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
    {
        if (input == this)
            index = count;
        if (isSameFamily (input->m_ioType, m_ioType))
            ++count;
    }
}

//======================================================================================================================
juce::String CMxInput::GetChannelNameForDevice (bool stereo)
{
    auto* mixer = GetMixer();
    return mixer != nullptr
               ? GetGlobalSettings()->GetChannelNameForDevice (mixer->GetUnit(), GetRelativeIndex(), stereo)
               : juce::String();
}

juce::String CMxInput::GetChannelName (bool stereo)
{
    const auto users = GetChannelNameForDevice (stereo);
    return users.isNotEmpty() ? users : GetDefaultChannelName (stereo);
}

Status CMxInput::SetChannelName (const juce::String& newName, bool stereo)
{
    if (newName.isEmpty())
        return kStatusRefused;

    auto* mixer = GetMixer();
    if (mixer != nullptr && newName != GetChannelNameForDevice (stereo))
        GetGlobalSettings()->SetChannelNameForDevice (mixer->GetUnit(), GetRelativeIndex(), stereo, newName);
    if (GetGlobalSettings()->GetEnableSessionChannelNames())
        (stereo ? secondName : name) = newName;
    return kStatusOk;
}

juce::String CMxInput::GetDefaultChannelBaseName()
{
    auto* topology = GetTopology();
    switch (m_ioType)
    {
        case kIOMic:
        case kIOLine:
            return "ANALOG";
        case kIODigital:
            return topology != nullptr && topology->SPDIFIsAESEBU() ? "AES/EBU" : "S/PDIF";
        case kIOAdat:
            return "ADAT";
        case kIOVirtual:
            return "VIRTUAL";
        case kIOMadi:
            return "MADI";
        case kIOTalkbackMic:
            return "TALKBACK";
        default:
            return "N/A";
    }
}

juce::String CMxInput::GetDefaultChannelName (bool stereo)
{
    const auto baseName = GetDefaultChannelBaseName();
    int index, count;
    GetIOTypeIndexAndCount (index, count);

    if (m_ioType == kIOTalkbackMic && index == 0)
        return baseName;
    if (m_ioType == kIODigital)
    {
        const juce::String side = stereo ? "" : index % 2 == 0 ? "L" : "R";
        if (count >= 4)
            return baseName + " " + juce::String (index / 2 + 1) + side;
        return stereo ? baseName : baseName + " " + side;
    }
    const auto numbered = baseName + " " + juce::String (index + 1);
    return stereo && index % 2 == 0 ? numbered + "/" + juce::String (index + 2) : numbered;
}

//======================================================================================================================
int CMxInput::GetNumRoutesUsed()
{
    int used = 0;
    for (auto* mixer : Mixers::all())
        for (auto* input : TypedChildren<CMxInput> (*mixer, kInput))
            used += input->m_outputDestination != -1;
    return used;
}

juce::String CMxInput::GetRoutesAvailableStr()
{
    const int used = std::min (GetNumRoutesUsed(), kMaxDirectOutputs);
    return juce::String (kMaxDirectOutputs - used) + " Mono or "
           + juce::String (kMaxDirectOutputs / 2 - (used + 1) / 2) + " Stereo";
}

//======================================================================================================================
// The gain knob has steps of 1 dB from 10 dB up to a point that depends on the unit's LED ring, and of 2 dB
// above it.

int CMxInput::LedSteps()
{
    auto* topology = GetTopology();
    if (m_ledSteps == 0 && topology != nullptr)
        m_ledSteps = topology->LEDSteps();
    return m_ledSteps;
}

float CMxInput::dBToInputPGATaper (float dB)
{
    const int steps = LedSteps();
    if (steps == 0)
        return 0;
    const int lastFineStep = steps == 54 ? 54 : 42;
    const int level = std::max (1, static_cast<int> (dB - 9 + 0.5f));
    const int step = level > 56             ? steps
                     : level > lastFineStep ? lastFineStep + (level - lastFineStep) / 2 - 1
                                            : level - 1;
    return static_cast<float> (step) / static_cast<float> (steps);
}

float CMxInput::inputPGATaperTodB (float position)
{
    const int steps = LedSteps();
    const int lastFineStep = steps == 54 ? 53 : 41;
    const int step =
        std::min (steps, static_cast<int> (static_cast<float> (steps) * std::max (0.0f, position) + 0.5f));
    return static_cast<float> (step > lastFineStep ? lastFineStep + 2 * (step - lastFineStep) + 10
                                                   : step + 10);
}

int CMxInput::ConvertNormToHWKnob (float position)
{
    return static_cast<int> (juce::jlimit (0.0f, 1.0f, position) * static_cast<float> (LedSteps()) + 0.5f);
}

float CMxInput::ConvertHWKnobToNorm (int step)
{
    const int steps = LedSteps();
    return steps == 0 ? 0 : static_cast<float> (step) / static_cast<float> (steps);
}
