#include "engine/topology/MixerTypeBase.h"

#include "engine/buses/CMxOutput.h"
#include "engine/channels/CMxInput.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/CMxStrings.h"

#include <algorithm>
#include <limits>

using namespace DMixer;

namespace
{

/** Levels of the monitor knob by position. The last one is full level. */
constexpr float kLevels48Steps[] = { -96.0f, -95.5f, -75.0f, -60.0f, -55.0f, -52.0f, -49.0f, -46.0f, -43.0f,
                                     -40.0f, -37.0f, -35.5f, -33.0f, -30.5f, -28.0f, -26.0f, -24.0f, -22.0f,
                                     -20.0f, -18.0f, -16.0f, -15.0f, -14.0f, -13.0f, -12.0f, -11.5f, -11.0f,
                                     -10.5f, -10.0f, -9.5f,  -9.0f,  -8.5f,  -8.0f,  -7.5f,  -7.0f,  -6.5f,
                                     -6.0f,  -5.5f,  -5.0f,  -4.5f,  -4.0f,  -3.5f,  -3.0f,  -2.5f,  -2.0f,
                                     -1.5f,  -1.0f,  -0.5f,  0.0f };
constexpr float kLevels54Steps[] = { -96.0f, -95.5f, -75.0f, -60.0f, -55.0f, -52.0f, -49.0f, -46.0f,
                                     -43.0f, -40.0f, -37.0f, -35.5f, -33.0f, -30.5f, -28.0f, -26.0f,
                                     -24.0f, -22.0f, -20.0f, -18.0f, -17.0f, -16.5f, -16.0f, -15.5f,
                                     -15.0f, -14.5f, -14.0f, -13.5f, -13.0f, -12.5f, -12.0f, -11.5f,
                                     -11.0f, -10.5f, -10.0f, -9.5f,  -9.0f,  -8.5f,  -8.0f,  -7.5f,
                                     -7.0f,  -6.5f,  -6.0f,  -5.5f,  -5.0f,  -4.5f,  -4.0f,  -3.5f,
                                     -3.0f,  -2.5f,  -2.0f,  -1.5f,  -1.0f,  -0.5f,  0.0f };
static_assert (std::size (kLevels48Steps) == 48 + 1 && std::size (kLevels54Steps) == 54 + 1);

CMxObject* rootOf (CMxMixer* mixer) { return mixer != nullptr ? mixer->ParentOfType (kRoot) : nullptr; }

int hardwareInput (CMxInput* input)
{
    return input != nullptr ? input->GetInt (kPropFWSynchIn) : std::numeric_limits<int>::max();
}

/** The first sync-out of the pair an output stands on. */
int syncOutPair (CMxOutput& output) { return output.GetInt (kPropSynchOut) & ~1; }

/** Whether the first output that is an alternate monitor is switched on as one. */
bool isAltMonitorInUse (CMxMixer& mixer)
{
    for (int i = 0; i < mixer.NumChildrenOfType (kOutput); ++i)
    {
        auto* output = dynamic_cast<CMxOutput*> (mixer.FindChild (kOutput, static_cast<unsigned> (i)));
        if (output != nullptr && output->SupportsAltMon (true) != 0)
            return output->GetBool (kPropAltMonEnabled);
    }
    return false;
}

int countAtRate (int count, const std::vector<ChannelRule::Step>& steps, unsigned rate)
{
    for (const auto& step : steps)
        if (rate >= step.rate)
            count = step.count;

    return count;
}

std::vector<MixerTypeBase::IORouteInfo> expandRuns (const std::vector<RouteRun>& runs, size_t table)
{
    std::vector<MixerTypeBase::IORouteInfo> rows;
    for (const auto& run : runs)
    {
        const char flag = table < std::strlen (run.tables) ? run.tables[table] : '-';
        for (int i = 0; flag != '-' && i < run.count; ++i)
            rows.push_back (
                { ChannelNameInRun (run.firstName, i), run.type, run.firstIndex + i, flag == '1' });
    }
    return rows;
}

/** Both outputs of a pair carry the pair's name when they are used in stereo. */
void registerOutputNames (eMixerTypeId typeId, int firstSyncOut, int count, const juce::String& longName,
                          const juce::String& shortName)
{
    for (int i = 0; i < count; ++i)
    {
        const int odd = (i & ~1) + 1;
        const auto pair = juce::String (odd) + "-" + juce::String (odd + 1);
        const auto number = juce::String (i + 1);
        CMxStrings::addSynchOutName (typeId, true, firstSyncOut + i, (longName + " " + pair).toRawUTF8(),
                                     (shortName + pair).toRawUTF8());
        CMxStrings::addSynchOutName (typeId, false, firstSyncOut + i, (longName + " " + number).toRawUTF8(),
                                     (shortName + number).toRawUTF8());
    }
}

void registerOutputNames (eMixerTypeId typeId, const MixerModel& model)
{
    if (model.outputNames.lines == 0)
        return;

    registerOutputNames (typeId, kSyncOutLine, model.outputNames.lines, "Line", "L");
    if (model.outputNames.adat)
        registerOutputNames (typeId, kSyncOutAdat, 8, "ADAT", "A");

    const juce::String digital (model.aesebu ? "AES/EBU" : "S/PDIF");
    for (const bool stereo : { true, false })
    {
        CMxStrings::addSynchOutName (typeId, stereo, kSyncOutMonitorPair, "Monitor", "Mon");
        for (int i = 0; i < 2; ++i)
        {
            const auto name = stereo ? digital : digital + (i == 0 ? " L" : " R");
            CMxStrings::addSynchOutName (typeId, stereo, kSyncOutDigital + i, name.toRawUTF8(),
                                         name.toRawUTF8());
        }
    }
}

} // namespace

//======================================================================================================================
MixerTypeBase::MixerTypeBase (eMixerTypeId typeId) : m_typeId (typeId) {}

juce::String MixerTypeBase::GetMixerName() const { return ZTK2Models::FindMixer (m_typeId)->name; }

void MixerTypeBase::Describe (MixerModel model)
{
    // The places of the tables in a run's letters
    static constexpr size_t letters[kRouteTableCount] = { 0, 2, 1, 3, 0, 2, 1, 3, 4, 5 };

    m_model = std::move (model);
    for (size_t i = 0; i < kRouteTableCount; ++i)
        m_routeTables[i] =
            expandRuns (i < kOutputHiMaster ? m_model.inputRoutes : m_model.outputRoutes, letters[i]);

    registerOutputNames (m_typeId, m_model);
}

bool MixerTypeBase::SupportsDevice (int card) const { return ZTK2Models::MixerTypeOfCard (card) == m_typeId; }

std::vector<const char*> MixerTypeBase::CueSockets() const
{
    std::vector<const char*> names{ "HP", "LINE 3/4" };
    names.resize (std::min (names.size(), m_model.cueJacks.size()));
    return names;
}

bool MixerTypeBase::IsTalkbackMaster (CMxMixer* mixer)
{
    return mixer != nullptr && mixer->GetInt (kPropTalkbackMaster) == mixer->GetInt (kPropMultiUnitOrder);
}

juce::String MixerTypeBase::GetFactoryDefaultXml() const { return WriteFactorySession (m_model, m_typeId); }

bool MixerTypeBase::IsInFirewireMode() { return Mixers::useFirewire(); }
int MixerTypeBase::CountOnlineUnits() { return Mixers::countOnline(); }

unsigned MixerTypeBase::GetSampleRate (CMxMixer* mixer)
{
    auto* root = rootOf (mixer);
    return root != nullptr ? static_cast<unsigned> (root->GetInt (kPropSampleRate)) : 0;
}

//======================================================================================================================
int MixerTypeBase::ChannelCount (CMxMixer* mixer, unsigned objectType, unsigned ioType) const
{
    if (rootOf (mixer) == nullptr)
        return 0;

    const bool isOutput = objectType != kInput;
    const auto& rules = isOutput ? m_model.outputs : m_model.inputs;
    const auto rule =
        std::find_if (rules.begin(), rules.end(),
                      [ioType] (const ChannelRule& r) { return static_cast<unsigned> (r.type) == ioType; });
    if (rule == rules.end())
        return 0;

    const int count = countAtRate (rule->count, rule->steps, GetSampleRate (mixer));
    switch (rule->condition)
    {
        case ChannelRule::always:
            return count;
        case ChannelRule::opticalSPDIF:
            return GetOpticalMode (mixer, isOutput) == kOpticalSPDIF ? count : 0;
        case ChannelRule::opticalADAT:
            return GetOpticalMode (mixer, isOutput) == kOpticalADAT ? count : 0;
        case ChannelRule::cueBuses:
            return CountCueOutputs (*mixer, count);
        case ChannelRule::talkback:
            return IsTalkbackMaster (mixer) ? count : 0;
    }
    return 0;
}

int MixerTypeBase::CountCueOutputs (CMxMixer& mixer, int available) const
{
    const int count = std::min (mixer.GetInt (kPropCueBusCount), available);
    if (m_model.cueOutputsOfFirstUnit == 0)
        return count;

    auto* firstUnit = rootOf (&mixer)->FindChild (kMixer, 0);
    if (firstUnit == nullptr)
        return m_model.cuesNeedFirstUnit ? 0 : std::min (count, m_model.cueOutputsOfFirstUnit);
    if (firstUnit != &mixer)
        return count;

    // The alternate monitor, when in use, takes the outputs of the last cue. The others keep theirs.
    return std::min (count, m_model.cueOutputsOfFirstUnit - (isAltMonitorInUse (mixer) ? 1 : 0));
}

//======================================================================================================================
// Inputs

int MixerTypeBase::LEDSteps() const { return ZTK2Models::KnobSteps (m_typeId); }
bool MixerTypeBase::SPDIFIsAESEBU() const { return m_model.aesebu; }
int MixerTypeBase::DefaultDelayCompGroup() const { return 0; }
bool MixerTypeBase::InputPadsArePaired (CMxInput*) const { return false; }
int MixerTypeBase::PreampCount() const { return m_model.preamps; }
int MixerTypeBase::MaxInsertCount() const { return 4; }
int MixerTypeBase::DefaultHiZImpedance() const { return 1000000; }
bool MixerTypeBase::SupportsUnprocessedInputMeters() const { return false; }

void MixerTypeBase::InputAddedToParent (CMxInput* input) const
{
    const char* const names[kNumChannelSends] = {
        "AUX 1", "AUX 2", m_model.cue1SendName, m_model.cue2SendName, "CUE 3", "CUE 4"
    };
    static constexpr const char* identifiers[kNumChannelSends] = { "aux1", "aux2", "cue1",
                                                                   "cue2", "cue3", "cue4" };

    input->AddChildMeter (kInputMeterMainA);
    input->AddChildMeter (kInputMeterMainB);

    for (int i = 0; i < kNumChannelSends; ++i)
    {
        const auto& send = kChannelSends[i];
        const auto left = static_cast<EMxInputMeter> (kInputMeterAux1A + 2 * i);
        const auto right = static_cast<EMxInputMeter> (left + 1);
        input->AddSend (names[i], identifiers[i], left, right, send.bypass, send.level, send.tapered,
                        send.pan, send.postFaderOverride);
    }
}

bool MixerTypeBase::InputSupportsPreamp (CMxInput* input) const
{
    return hardwareInput (input) < m_model.preamps;
}

bool MixerTypeBase::InputSupportsHiZ (CMxInput* input) const
{
    return hardwareInput (input) < m_model.instrumentInputs;
}

bool MixerTypeBase::InputSupportsHiZImpedance (CMxInput* input) const
{
    return m_model.instrumentImpedance && InputSupportsHiZ (input);
}

bool MixerTypeBase::InputSupportsLineReferenceLevel (CMxInput* input) const
{
    const int number = hardwareInput (input) - m_model.firstReferenceLevelInput;
    return number >= 0 && number < m_model.referenceLevelInputs;
}

bool MixerTypeBase::SupportsLinePGADisable (CMxInput* input) const
{
    return m_model.bypassesPreampForLine && input != nullptr && input->SupportsPreamp();
}

int MixerTypeBase::ConvertImpedanceToHWCode (int impedance) const
{
    struct Band
    {
        int below; ///< ohms
        int code;
    };
    static constexpr Band wide[] = { { 225, 15 }, { 450, 7 }, { 1500, 3 }, { 5800, 1 } };
    static constexpr Band standard[] = { { 450, 7 }, { 900, 3 }, { 1800, 8 }, { 5800, 1 } };
    static constexpr int choices[] = { 7, 7, 3, 1, 0 };

    if (impedance >= 0 && impedance < static_cast<int> (std::size (choices)))
        return impedance == 0 && m_model.wideImpedanceRange ? 15 : choices[impedance];

    for (const auto& band : m_model.wideImpedanceRange ? wide : standard)
        if (impedance < band.below)
            return band.code;

    return 0;
}

//======================================================================================================================
// Outputs and monitoring

bool MixerTypeBase::SupportsOutputsAttenuate() const { return m_model.attenuatesOutputs; }
int MixerTypeBase::SupportsDirectOutput() const { return m_model.directOutputs ? 1 : 0; }
bool MixerTypeBase::SupportsAuxDirectOutput() const { return false; }
bool MixerTypeBase::SupportsMixInSource() const { return true; }
bool MixerTypeBase::SupportsPhysicalHPMixInSource() const { return true; }
bool MixerTypeBase::SupportsCRPGARelay() const { return m_model.monitorRelay; }
bool MixerTypeBase::SupportsMonPreampSwitch() const { return m_model.monitorFocusSwitch; }
bool MixerTypeBase::SupportsMonHPSwitch() const { return m_model.monitorFocusSwitch; }
bool MixerTypeBase::SupportsAltMonSwitch() const { return m_model.altMonitorSwitch; }
bool MixerTypeBase::NeedsDelayForAltMonSelectionReadback() const { return m_model.delaysAltMonitorReadback; }
int MixerTypeBase::SupportsRemoteMonitorController() const { return m_model.remoteController ? 1 : 0; }
bool MixerTypeBase::SupportsSoftFuncSwitch() const { return m_model.functionSwitchModes > 0; }
bool MixerTypeBase::Supports24dBMode() const { return m_model.has24dBMode; }
bool MixerTypeBase::ReportsLinkBoardMod() const { return false; }
bool MixerTypeBase::SupportsOutputObjects() const { return ! IsInFirewireMode(); }
bool MixerTypeBase::SupportsDim() const { return ! IsInFirewireMode(); }

bool MixerTypeBase::OutputSupportsPad (CMxOutput* output) const
{
    if (output == nullptr)
        return false;

    const int type = output->GetInt (kPropIOType);
    switch (m_model.outputPads)
    {
        case MixerModel::noPads:
            return false;
        case MixerModel::linePads:
            return type == kIOLine;
        case MixerModel::lineAndMonitorPads:
            return type == kIOLine || type == kIOMonitor;
        case MixerModel::monitorAndLine34Pads:
            return type == kIOMonitor || (type == kIOHeadphone && syncOutPair (*output) == kSyncOutLine34);
    }
    return false;
}

int MixerTypeBase::SupportsAltMon (CMxOutput* output) const
{
    switch (m_model.altMonitors)
    {
        case MixerModel::noAltMonitors:
            return 0;
        case MixerModel::line34:
            return output == nullptr || syncOutPair (*output) == kSyncOutLine34 ? 1 : 0;
        case MixerModel::linePairs:
            break;
    }

    if (IsInFirewireMode())
        return 0;
    if (output == nullptr)
        return 1;

    const int pair = syncOutPair (*output);
    return pair == kSyncOutLine ? 1 : pair == kSyncOutLine + 2 ? 2 : 0;
}

int MixerTypeBase::SupportsAltMonEnabled (CMxOutput* output) const { return SupportsAltMon (output); }

int MixerTypeBase::GetCRPGATaperTodBTable (const float** table) const
{
    const bool fine = LEDSteps() == 54;
    *table = fine ? kLevels54Steps : kLevels48Steps;
    return static_cast<int> (fine ? std::size (kLevels54Steps) : std::size (kLevels48Steps)) - 1;
}

bool MixerTypeBase::SupportsFuncSwitchMode (int mode) const { return mode < m_model.functionSwitchModes; }

bool MixerTypeBase::SupportsHPMonitorLevel (CMxOutput* output) const
{
    return m_model.headphoneLevels == MixerModel::allHeadphoneLevels
           || (m_model.headphoneLevels == MixerModel::firstHeadphoneLevel && output != nullptr
               && syncOutPair (*output) == kSyncOutHeadphone);
}

//======================================================================================================================
// Talkback

bool MixerTypeBase::SupportsTalkback() const { return m_model.talkback; }
bool MixerTypeBase::SupportsTalkbackSwitch() const { return m_model.talkback; }
bool MixerTypeBase::InputSupportsTalkback (CMxInput*) const { return m_model.talkback; }
int MixerTypeBase::GetTalkbackSynchInChannel() const { return m_model.talkbackInput; }
bool MixerTypeBase::SupportsRemoteTalkbackMaster() const { return m_model.remoteTalkbackMaster; }

//======================================================================================================================
// Cue and aux buses

int MixerTypeBase::DefaultCueBusCount() const { return m_model.defaultCueBuses; }
int MixerTypeBase::MaxCueBusCountAsMaster() const { return m_model.maxCueBuses; }
bool MixerTypeBase::SupportsSettableCueBusCount() const { return ! IsInFirewireMode(); }
bool MixerTypeBase::SupportsCueOutputDestination() const { return m_model.cueDestinations; }

bool MixerTypeBase::SupportsSettableBusToPhysicalOutputMappingWhenMixMaster() const
{
    return m_model.cueOutputsOfFirstUnit == 0;
}

int MixerTypeBase::AuxAvailable (unsigned rate, int* aux1, int* aux2) const
{
    *aux1 = 1;
    *aux2 = rate <= 100000 ? 1 : 0;
    return *aux2;
}

//======================================================================================================================
// Digital ports and clock

bool MixerTypeBase::SupportsSettableTOSLinkInputType() const
{
    return m_model.opticalPort != MixerModel::noOpticalPort;
}
int MixerTypeBase::DefaultTOSLinkInputType() const { return m_model.defaultOpticalInput; }
int MixerTypeBase::DefaultTOSLinkOutputType() const { return m_model.defaultOpticalOutput; }
bool MixerTypeBase::SupportsSampleRate (unsigned) const { return true; }

bool MixerTypeBase::SupportsSettableTOSLinkOutputType() const
{
    return m_model.opticalPort == MixerModel::opticalModePerDirection;
}

int MixerTypeBase::GetOpticalMode (CMxMixer* mixer, bool isOutput) const
{
    if (mixer == nullptr)
        return kOpticalADAT;

    const bool hasOutputMode = m_model.opticalPort == MixerModel::opticalModePerDirection;
    return mixer->GetInt (isOutput && hasOutputMode ? kPropTOSLINKOutputType : kPropTOSLINKType);
}

int MixerTypeBase::ADATCountForSampleRate (unsigned rate) const
{
    return countAtRate (0, m_model.adatCounts, rate);
}

bool MixerTypeBase::SupportsClockSource (int source, CMxMixer* mixer) const
{
    enum
    {
        adatClock = 2,
        spdifClock = 3
    };

    if (m_model.opticalPort == MixerModel::noOpticalPort)
        return m_model.digitalClocks || (source != adatClock && source != spdifClock);

    return source != (GetOpticalMode (mixer, false) == kOpticalSPDIF ? adatClock : spdifClock);
}

bool MixerTypeBase::DigitalMirrorAvailable (CMxMixer* mixer) const
{
    return m_model.digitalMirror
           && (m_model.opticalPort == MixerModel::noOpticalPort
               || GetOpticalMode (mixer, true) != kOpticalADAT);
}

//======================================================================================================================
// The unit among others

bool MixerTypeBase::SupportsSingleUnitFlexSort() const { return false; }
bool MixerTypeBase::AsioOrderAndMultiUnitOrderAreDecoupled() const { return false; }
bool MixerTypeBase::SupportsMADIChannelBlockIndex() const { return false; }

bool MixerTypeBase::CanBeConvertedTo (int typeId) const
{
    const auto& types = m_model.convertibleTo;
    return std::find (types.begin(), types.end(), typeId) != types.end();
}

//======================================================================================================================
// DSP

int MixerTypeBase::SpanLatency() const { return m_model.spanLatency; }
int MixerTypeBase::DefaultDSPSpans() const { return m_model.dspSpans; }
int MixerTypeBase::SupportsDSPSpanning() const { return m_model.spansDSPs ? 1 : 0; }
int MixerTypeBase::GetLLMDiskChannelCount() const { return static_cast<int> (m_model.diskPorts.size()); }

int MixerTypeBase::GetDSPSportIOForLLMDiskChannelNumber (unsigned channel) const
{
    return channel < m_model.diskPorts.size() ? m_model.diskPorts[channel] : -1;
}

int MixerTypeBase::GetAsioLatencyForDelayComp (unsigned delayComp, unsigned rate, int* inputLatency,
                                               int* outputLatency) const
{
    const size_t band = rate < 50000 ? 0 : rate < 100000 ? 1 : rate < 150000 ? 2 : 3;
    const auto& settings = *GetGlobalSettings();
    *inputLatency =
        static_cast<int> (delayComp) + settings.GetExtraInputLatencySamples() + m_model.inputLatency[band];
    *outputLatency = settings.GetExtraOutputLatencySamples() + m_model.outputLatency[band];
    return *outputLatency;
}

//======================================================================================================================
// Surround monitoring, which few models have

bool MixerTypeBase::SupportsSurroundMonitorMode (int) const { return false; }
bool MixerTypeBase::IOIsInUseBySurround (CMxMixer*, ZTK2AudioDirection, IOType, unsigned) const
{
    return false;
}
void MixerTypeBase::SurroundModeChanged (CMxMixer*, int, bool) {}
bool MixerTypeBase::OutputSupportsSurround (CMxOutput*) const { return false; }
bool MixerTypeBase::OutputSupportsSurroundMetering (CMxOutput*) const { return false; }
bool MixerTypeBase::OutputSupportsSurroundFoldDown (CMxOutput*) const { return false; }
int MixerTypeBase::GetSurroundChannelIndex (CMxOutput*) const { return 0; }
