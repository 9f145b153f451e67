#include "engine/mixer/UnitPanel.h"

#include "device-info/CZTK2Info.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/model/StSuspendHardwareUpdates.h"
#include "engine/root/DMixer.h"
#include "engine/services/DeviceList.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "interface/ZTK2MixerWords.h"

using namespace DMixer;

namespace
{
constexpr std::uint32_t kInvalidWord = 0xFFFFFFFF;
constexpr int kSettleTicks = 10;           ///< before knobs count again after a unit was sent everything
constexpr int kReportTicks = 4;            ///< after which no report is from before what the unit has taken
constexpr int kFocusCue = 2;               ///< sync out of the headphones that the monitor knob can control
constexpr std::uint32_t kKnobUnused = 254; ///< and 255, one that the preamp doesn't have

constexpr bool bit (std::uint32_t word, int index) { return (word >> index & 1) != 0; }

constexpr std::uint32_t field (std::uint32_t word, int firstBit, int bits)
{
    return word >> firstBit & ((1u << bits) - 1);
}

/** Front-panel words come in two: one for hardware inputs 0 to 3 and one for 4 to 7. */
constexpr size_t wordFor (int channel, size_t firstFour, size_t nextFour)
{
    return channel < 4 ? firstFour : nextFour;
}

/** Preamp switches in the order in which they are applied; six bits for each input. */
struct PanelSwitch
{
    int bit;
    Property property;
    unsigned code; ///< with which it is sent
};
constexpr PanelSwitch preampSwitches[] = {
    { 0, kPropIOType, kZTK2InputIsLine }, { 2, kPropStereo, kZTK2InputLink },
    { 1, kPropPad, kZTK2InputPad },       { 3, kProp48VEnable, kZTK2Input48V },
    { 4, kPropLowCut, kZTK2InputLowCut }, { 5, kPropPhaseInvert, kZTK2InputScale }
};

/** What hands at the unit can change. */
constexpr ZTK2ReadbackWord switchWords[] = { kZTK2ReadSwitches, kZTK2ReadSwitches2 };
constexpr ZTK2ReadbackWord panelWords[] = { kZTK2ReadSwitches, kZTK2ReadMonitor, kZTK2ReadGains,
                                            kZTK2ReadSwitches2, kZTK2ReadGains2 };

/** Whether the unit was away between two reports. No hand clears several of its words at once. */
bool hasStartedAnew (const UnitPanel::Report& last, const UnitPanel::Report& now)
{
    return UnitPanel::HasJustCome (now)
           && std::count_if (std::begin (panelWords), std::end (panelWords),
                             [&last] (auto word) { return last[word] != 0; })
                  > 1;
}

/** Gain knobs: 0, then 10 to 65 dB. */
float gainOfStep (std::uint32_t step)
{
    return step == 0 ? 0.0f : std::min (static_cast<float> (step) + 9, 65.0f);
}
} // namespace

bool UnitPanel::HasJustCome (const Report& report)
{
    return std::all_of (std::begin (panelWords), std::end (panelWords),
                        [&report] (auto word) { return report[word] == 0; });
}

bool UnitPanel::Ask (CMxMixer& mixer, Report& report)
{
    auto* info = GetZTK2Info();
    if (info == nullptr)
        return false;

    const auto status = info->GetMixerReadback (mixer.GetDeviceHwID(),
                                                static_cast<std::uint32_t> (report.size()), 0, report.data());
    if (status == kZTK2ErrInvalidDevice) // it may be back before anybody looks at the list
        GetDeviceList()->ForgetUnit (mixer.GetDeviceHwID());
    return status == 0 && report[kZTK2ReadCheck] != kInvalidWord
           && report[kZTK2ReadCheckInverse] != kInvalidWord;
}

bool UnitPanel::Read (Report& report)
{
    const bool isThere = Ask (mixer, report);
    if (! isThere)
        isFirst = true; // the driver may have died: what a new one reports is nobody's hand on the panel
    return isThere;
}

void UnitPanel::PushBegins() { ticksToSettle = std::numeric_limits<int>::max(); }

void UnitPanel::PushHasEnded()
{
    ticksToSettle = kSettleTicks;
    isFirst = true; // the next one can still be from before the push
}

void UnitPanel::SwitchSent()
{
    switchLag.Begin();
    isNextOld = true;
}

void UnitPanel::PreampSwitchSent (int channel, unsigned code, int value)
{
    SwitchSent();
    const auto known = std::find_if (std::begin (preampSwitches), std::end (preampSwitches),
                                     [code] (const auto& panel) { return panel.code == code; });
    if (known == std::end (preampSwitches) || ! juce::isPositiveAndBelow (channel, 8))
        return;

    auto& switches = sent[static_cast<size_t> (channel / 4)];
    const auto mask = 1u << (6 * (channel % 4) + known->bit);
    const bool isOn =
        code == kZTK2InputScale ? value < 0 : value != 0; // that of an inverted phase is below 0
    switches.bits |= mask;
    switches.values = isOn ? switches.values | mask : switches.values & ~mask;
    switches.reported &= ~mask;
    switchesSent = MixOnItsWay::get()->markSent (mixer.GetDeviceHwID());
    ticksWithAll = 0;
}

void UnitPanel::NoteSentSwitches (const Report& report)
{
    for (size_t four = 0; four < sent.size(); ++four)
        sent[four].reported |= sent[four].bits & ~(report[switchWords[four]] ^ sent[four].values);
    if (HasUnitSwitches())
        for (auto& switches : sent)
            switches.reported = switches.bits;
}

/** The unit is asked only about switches that it doesn't report as they were sent. */
bool UnitPanel::HasUnitSwitches()
{
    if (std::all_of (sent.begin(), sent.end(),
                     [] (const auto& switches) { return switches.reported == switches.bits; }))
        return false;
    return MixOnItsWay::get()->hasReached (mixer.GetDeviceHwID(), switchesSent)
           && ++ticksWithAll > kReportTicks;
}

void UnitPanel::NoteSentUnitSwitches (const Report& report)
{
    const auto& settings = *GetGlobalSettings();
    const struct
    {
        size_t word;
        int bit;
        bool isOn;
    } switches[] = {
        { kZTK2ReadUnit, 8, CMxMixerTree::get().GetRoot()->GetBool (kPropTalkbackOn) != 0 },
        { kZTK2ReadMonitor, 16, settings.GetControlRoomMonitorMute() != 0 },
        { kZTK2ReadMonitor, 31, settings.GetControlRoomDimOn() != 0 },
    };
    for (const auto& sentSwitch : switches)
        if (bit (report[sentSwitch.word], sentSwitch.bit) == sentSwitch.isOn)
        {
            const auto mask = 1u << sentSwitch.bit;
            last[sentSwitch.word] = (last[sentSwitch.word] & ~mask) | (report[sentSwitch.word] & mask);
        }
}

std::uint32_t UnitPanel::TakeChanges (const Report& report, size_t word)
{
    return report[word] ^ std::exchange (last[word], report[word]);
}

std::uint32_t UnitPanel::TakeSwitchChanges (const Report& report, size_t four)
{
    const auto word = switchWords[four];
    auto& switches = sent[four];
    const auto reported = std::exchange (switches.reported, 0);
    const auto changes =
        (TakeChanges (report, word) & ~reported) | ((report[word] ^ switches.values) & reported);
    switches.bits &= ~(reported | changes);
    return changes;
}

void UnitPanel::Follow (const Report& report)
{
    const bool isOld = std::exchange (isNextOld, false);
    if (! isOld)
        NoteSentSwitches (report);
    bool isTold = true;
    ForEachPanelInput ([&isTold] (CMxInput& input, int) { isTold = isTold && ! input.StateWaits(); });
    if (! isTold)
        return;

    if (! isFirst && hasStartedAnew (last, report))
    {
        GetDeviceList()->ForgetUnit (mixer.GetDeviceHwID());
        isFirst = true;
    }
    if (std::exchange (isFirst, false))
    {
        last = report; // what a unit reports before it has been sent everything is nobody's hand
        const bool focused = initHeadphoneMonitorFocus (report);
        initFrontPanelSelectedChannel (report, focused);
        return;
    }

    // Its changes are taken afterwards. Taken at once, the old position of a link that was undone would link the
    // pair again, and the right channel would lose its settings.
    const bool isBehind = MixOnItsWay::get()->isAheadOf (mixer.GetDeviceHwID());
    const bool panelLags = isOld || isBehind || switchLag.IsOn();
    if (panelLags)
        NoteSentUnitSwitches (report);
    const bool focusEnded = ! panelLags && applySettings1 (report);
    if (! panelLags)
        applyControlRoomSettings (report);
    if (ticksToSettle == 0 && ! isBehind)
    {
        applyInputGainSettings (report, focusEnded);
        if (! knobLag.IsOn())
        {
            applyCustomPreampKnobs (report, kZTK2ReadGainKnobs, kPropGainTapered);
            applyCustomPreampKnobs (report, kZTK2ReadOutputKnobs, kPropPreampOutputLevelTapered);
            applyCustomPreampKnobs (report, kZTK2ReadCleanOutputKnobs, kPropPreampCleanOutputLevelTapered);
        }
        applyCustomPreampEx8 (report, focusEnded);
    }
    applySettings14 (report, panelLags);
    if (ticksToSettle > 0)
        --ticksToSettle;
}

//======================================================================================================================
void UnitPanel::ForEachPanelInput (const std::function<void (CMxInput&, int)>& function)
{
    auto* topology = mixer.GetTopology();
    int left = topology != nullptr ? topology->PreampCount() : 0;
    for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
    {
        if (left == 0)
            return;
        if (! input->SupportsPreamp() || ! juce::isPositiveAndBelow (input->GetHardwareChannel(), 8))
            continue;
        --left;
        function (*input, input->GetHardwareChannel());
    }
}

bool UnitPanel::HasMonitorFocus() const
{
    auto* topology = mixer.GetTopology();
    return topology != nullptr && (topology->SupportsMonPreampSwitch() || topology->SupportsMonHPSwitch());
}

void UnitPanel::ShowMonitorFocus (bool onMonitor, bool onHeadphones)
{
    for (auto* output : TypedChildren<CMxOutput> (mixer, kOutput))
    {
        if (output->GetIOType() == kIOMonitor)
            output->SetBool (kPropSelectedOnFrontPanel, onMonitor);
        else if (output->GetIOType() == kIOCue && output->GetSynchOut() == kFocusCue)
            output->SetBool (kPropSelectedOnFrontPanel, onHeadphones);
    }
}

bool UnitPanel::initHeadphoneMonitorFocus (const Report& report)
{
    if (! HasMonitorFocus() || ! bit (report[kZTK2ReadSwitches], 27))
        return false;
    ShowMonitorFocus (! bit (report[kZTK2ReadSwitches], 26), bit (report[kZTK2ReadSwitches], 26));
    return true;
}

void UnitPanel::initFrontPanelSelectedChannel (const Report& report, bool focusOnMonitor)
{
    ForEachPanelInput (
        [&] (CMxInput& input, int channel)
        {
            if (! focusOnMonitor)
                input.SetAtUnit (kPropSelectedOnFrontPanel,
                                 static_cast<int> (field (report[kZTK2ReadGains], 28, 3)) == channel);
            if (input.SupportsHiZ() && channel < 2)
                input.SetAtUnit (kPropHiZ, bit (report[kZTK2ReadSwitches], 24 + channel));
        });
}

bool UnitPanel::applySettings1 (const Report& report)
{
    const std::uint32_t changes[] = { TakeSwitchChanges (report, 0), TakeSwitchChanges (report, 1) };
    bool focusEnded = false;

    if (changes[0] != 0 || changes[1] != 0)
        ForEachPanelInput (
            [&] (CMxInput& input, int channel)
            {
                const int first = 6 * (channel % 4);
                const auto word = report[wordFor (channel, kZTK2ReadSwitches, kZTK2ReadSwitches2)];
                const int link = first / 12 * 12 + 2; // that of the pair
                const bool isLinked = bit (changes[channel / 4], link) && bit (word, link);
                for (const auto& panel : preampSwitches)
                    if (const bool isOn = bit (word, first + panel.bit);
                        bit (changes[channel / 4], first + panel.bit)
                        && ! (panel.property == kProp48VEnable && isOn
                              && isLinked)) // that one gives nobody power
                        input.SetAtUnit (panel.property, isOn, panel.property == kPropStereo);
                if (channel < 2 && bit (changes[0], 24 + channel))
                    input.SetAtUnit (kPropHiZ, bit (report[kZTK2ReadSwitches], 24 + channel));
            });

    if (HasMonitorFocus() && field (changes[0], 26, 2) != 0)
    {
        const bool focused = bit (report[kZTK2ReadSwitches], 27);
        ShowMonitorFocus (focused && ! bit (report[kZTK2ReadSwitches], 26),
                          focused && bit (report[kZTK2ReadSwitches], 26));
        if (focused)
            ForEachPanelInput (
                [] (CMxInput& input, int)
                {
                    const StSuspendHardwareUpdates nothingSentBack (input);
                    input.SetBool (kPropSelectedOnFrontPanel, false);
                    input.SetInt (kPropPreampSelectedParam, 0);
                });
        focusEnded = ! focused;
    }

    // An instrument input cannot be linked.
    if (field (report[kZTK2ReadSwitches], 24, 2) != 0 && bit (report[kZTK2ReadSwitches], 2))
        for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
            if (input->GetHardwareChannel() == 0)
            {
                input->SetBool (kPropStereo, false);
                break;
            }
    return focusEnded;
}

void UnitPanel::applyControlRoomSettings (const Report& report)
{
    const auto word = report[kZTK2ReadMonitor];
    const auto changes = TakeChanges (report, kZTK2ReadMonitor);
    if (changes == 0)
        return;
    if (auto* topology = mixer.GetTopology();
        bit (changes, 30) && topology != nullptr && topology->ReportsLinkBoardMod())
        mixer.SetBool (kPropLowNoisePreamps, bit (word, 30));

    for (auto* output : TypedChildren<CMxOutput> (mixer, kOutput))
    {
        if (output->GetIOType() != kIOMonitor)
            continue;
        const StSuspendHardwareUpdates nothingSentBack (*output);
        if (bit (changes, 16))
            output->SetBool (kPropMute, bit (word, 16));
        if (bit (changes, 17))
            output->SetBool (kPropMixToMono, bit (word, 17));
        if (bit (changes, 31))
            output->SetBool (kPropDimOn, bit (word, 31));
        if (field (changes, 0, 8) != 0)
            output->SetCRMonitorLevelFromHardware (static_cast<float> (field (word, 0, 8)) / 2 - 96);
    }
}

void UnitPanel::applyInputGainSettings (const Report& report, bool all)
{
    constexpr int firstBits[] = { 0, 6, 16, 22 };
    const std::uint32_t changes[] = { TakeChanges (report, kZTK2ReadGains),
                                      TakeChanges (report, kZTK2ReadGains2) };
    if (changes[0] == 0 && changes[1] == 0 && ! all)
        return;

    ForEachPanelInput (
        [&] (CMxInput& input, int channel)
        {
            const int first = firstBits[channel % 4];
            if (field (changes[channel / 4], first, 6) != 0 && ! input.HasCustomPreamp (true))
                input.SetGainSettingFromHardware (gainOfStep (
                    field (report[wordFor (channel, kZTK2ReadGains, kZTK2ReadGains2)], first, 6)));
            if (all || field (changes[0], 28, 3) != 0)
                input.SetAtUnit (kPropSelectedOnFrontPanel,
                                 static_cast<int> (field (report[kZTK2ReadGains], 28, 3)) == channel);
        });
}

void UnitPanel::applyCustomPreampKnobs (const Report& report, size_t firstWord, Property property)
{
    const std::uint32_t changes[] = { TakeChanges (report, firstWord),
                                      TakeChanges (report, firstWord + kZTK2KnobWordsOfNextInputs) };
    if (changes[0] == 0 && changes[1] == 0)
        return;
    ForEachPanelInput (
        [&] (CMxInput& input, int channel)
        {
            const int first = 8 * (channel % 4);
            const auto knob = field (
                report[wordFor (channel, firstWord, firstWord + kZTK2KnobWordsOfNextInputs)], first, 8);
            if (field (changes[channel / 4], first, 8) == 0 || knob >= kKnobUnused
                || ! input.HasCustomPreamp (false))
                return;
            const int step = static_cast<int> (knob);
            if (step == input.ConvertNormToHWKnob (input.GetFloat (property)))
                return; // the unit only shows what it was sent, in its coarser steps
            input.SetInTimerCallbackForProperty (property, true);
            input.SetFloat (property, input.ConvertHWKnobToNorm (step));
            input.SetInTimerCallbackForProperty (property, false);
        });
}

void UnitPanel::applyCustomPreampEx8 (const Report& report, bool all)
{
    const std::uint32_t changes[] = { TakeChanges (report, kZTK2ReadSelectedKnobs),
                                      TakeChanges (report, kZTK2ReadSelectedKnobs2) };
    if (changes[0] == 0 && changes[1] == 0 && ! all)
        return;
    ForEachPanelInput (
        [&] (CMxInput& input, int channel)
        {
            const int first = 16 + 2 * (channel % 4);
            if (all || field (changes[channel / 4], first, 2) != 0)
                input.SetAtUnit (
                    kPropPreampSelectedParam,
                    static_cast<int> (
                        field (report[wordFor (channel, kZTK2ReadSelectedKnobs, kZTK2ReadSelectedKnobs2)],
                               first, 2)),
                    true);
        });
}

void UnitPanel::applySettings14 (const Report& report, bool panelLags)
{
    auto* root = CMxMixerTree::get().GetRoot();
    const auto word = report[kZTK2ReadUnit];
    const auto changes = panelLags || ticksToSettle != 0 ? 0 : TakeChanges (report, kZTK2ReadUnit);
    const bool isMaster = mixer.GetMultiUnitOrder() == 0;

    if (auto* topology = mixer.GetTopology(); changes != 0 && topology != nullptr)
    {
        const bool isRemote = mixer.GetRemoteMonitorController();
        if (field (changes, 28, 2) != 0 && topology->SupportsAltMonSwitch() && (isMaster || isRemote))
            mixer.SetAltMonSelectionFromHardware (field (word, 28, 2), isRemote);
        if (bit (changes, 8) && topology->SupportsTalkbackSwitch())
            root->SetBool (kPropTalkbackOn, bit (word, 8));
    }
    if (isMaster && bit (word, 30))
        root->SetBool (kPropClockLocked, bit (word, 31));
}
