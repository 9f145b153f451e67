// What a unit reports on every fast tick: its levels and the state of its front panel.

#include "device-info/CZTK2Info.h"
#include "engine/buses/CMxAuxBus.h"
#include "engine/buses/CMxMeter.h"
#include "engine/buses/CMxOutput.h"
#include "engine/buses/StMetersWanted.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/EngineServers.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StMixerState.h"
#include "engine/model/StSuspendHardwareUpdates.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/services/DeviceList.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "interface/ZTK2MixerWords.h"
#include "shared/ZTMillisecondsSinceBoot.h"

using namespace DMixer;

namespace
{
constexpr std::uint32_t kInvalidWord = 0xFFFFFFFF;
constexpr int kFocusCue = 2;               ///< sync out of the headphones that the monitor knob can control
constexpr std::uint32_t kKnobUnused = 254; ///< and 255, one that the preamp doesn't have

// The shift binds tighter than the mask, so bit `index` is moved down to position 0 and then
// tested. The index must stay within 0 to 31.
constexpr bool bit (std::uint32_t word, int index) { return (word >> index & 1) != 0; }

constexpr std::uint32_t field (std::uint32_t word, int firstBit, int bits)
{
    // Gives the field moved down to bit 0. For example, first bit 28 and 3 bits yield bits 28 to
    // 30 as a number from 0 to 7. The width must be below 32, or the shift that builds the mask is
    // undefined.
    return word >> firstBit & ((1u << bits) - 1);
}

/** Front-panel words come in two: one for hardware inputs 0 to 3 and one for 4 to 7. */
constexpr size_t wordFor (int channel, size_t firstFour, size_t nextFour)
{
    // There is no range check here. Callers get their channel from ForEachPanelInput, which hands
    // out only 0 to 7.
    return channel < 4 ? firstFour : nextFour;
}

/** Preamp switches in the order in which they are applied; six bits for each input. */
struct PreampSwitch
{
    int bit;
    Property property;
};
// The bit numbers are offsets into an input's six bits. The array order matters and differs from
// the bit order: type and link are set before pad, phantom power, low cut and phase.
constexpr PreampSwitch preampSwitches[] = {
    { 0, kPropIOType },    { 2, kPropStereo }, { 1, kPropPad },
    { 3, kProp48VEnable }, { 4, kPropLowCut }, { 5, kPropPhaseInvert }
};

/** What hands at the unit can change. */
constexpr ZTK2ReadbackWord panelWords[] = { kZTK2ReadSwitches, kZTK2ReadMonitor, kZTK2ReadGains,
                                            kZTK2ReadSwitches2, kZTK2ReadGains2 };

/** Whether the unit was away between two records. One that has just come reports no setting at all, and no hand does
    that at once. */
template <typename Record>
bool hasStartedAnew (const Record& last, const Record& now)
{
    // All panel words must now be zero and at least two must have been non-zero before. A single
    // word falling to zero is not enough, since switching off the last lit switch by hand does
    // just that.
    int numCleared = 0;
    for (const auto word : panelWords)
    {
        if (now[word] != 0)
            return false;
        numCleared += last[word] != 0 ? 1 : 0;
    }
    return numCleared > 1;
}

/** Gain knobs: 0, then 10 to 65 dB. */
float gainOfStep (std::uint32_t step)
{
    // Step 1 gives 10 dB and step 56 gives 65 dB. The six-bit field can hold up to 63, so higher
    // steps are capped at 65.
    return step == 0 ? 0.0f : std::min (static_cast<float> (step) + 9, 65.0f);
}

/** Sets what the front panel shows without sending it back. A custom preamp's own values still go out,
    since its plug-in derives them from this one. */
void setFromPanel (CMxInput& input, Property property, int value, bool onlyThisProperty = false)
{
    // With a custom preamp, or when the caller asks for it, only this one property is marked as
    // coming from the timer. Otherwise hardware updates are suspended for the whole input.
    onlyThisProperty = onlyThisProperty || input.HasCustomPreamp (false);
    // Being optional, the suspension starts only in the branch that needs it, yet lasts until the
    // end of the function and so covers the Set and the note below.
    std::optional<StSuspendHardwareUpdates> nothingSentBack;
    if (onlyThisProperty)
        input.SetInTimerCallbackForProperty (property, true);
    else
        nothingSentBack.emplace (input);
    input.Set (property, PropValue::FromInt (value));
    input.SetInTimerCallbackForProperty (property, false);
    input.NoteUnitHas (property);
}
} // namespace

// False means that the record must not be used: there is no driver interface, the call failed, or
// one of the two check words reads all ones. Callers drop the record in that case.
bool CMxMixer::ReadRecord (ReadbackRecord& record)
{
    auto* info = GetZTK2Info();
    if (info == nullptr)
        return false;

    const auto status = info->GetMixerReadback (GetDeviceHwID(), static_cast<std::uint32_t> (record.size()),
                                                0, record.data());
    if (status == kZTK2ErrInvalidDevice)
        GetDeviceList()->ForgetUnit (GetDeviceHwID()); // it may be back before anybody looks at the list
    return status == 0 && record[kZTK2ReadCheck] != kInvalidWord
           && record[kZTK2ReadCheckInverse] != kInvalidWord;
}

bool CMxMixer::UnitAnswers()
{
    // The record is thrown away and m_lastRecord stays untouched, so asking this loses no panel
    // change that the next tick should see.
    ReadbackRecord record;
    return ReadRecord (record);
}

std::uint32_t CMxMixer::TakeChanges (const ReadbackRecord& record, size_t word)
{
    // Returns the bits that differ from the last record and stores the new word in the same step.
    // If the last word was 0101 and the new one is 0110, the result is 0011. A second call for the
    // same word and record returns 0, so each word has one taker per tick, and a word that is not
    // taken keeps its difference for a later tick.
    return record[word] ^ std::exchange (m_lastRecord[word], record[word]);
}

void CMxMixer::TimerCallback (MixerTimerPriority priority)
{
    // Work is done only on the high-priority tick and once the root reports the ready state. The
    // functions called from here use the root without checking it again.
    auto* root = GetRoot();
    if (priority != MixerTimerPriority::high || root == nullptr
        || root->GetInt (kPropMixerState) != kMixerStateReady)
        return;

    // Lives for the rest of the tick, so neither meter values nor panel changes end up in the undo
    // history.
    const StDisableUndo noUndo;
    auto* server = EngineServers::Get();
    const bool metersWanted = StMetersWanted::isAny() || (server != nullptr && server->AreMetersWanted());
    if (! IsOnline())
    {
        if (metersWanted)
            doOfflineMeters();
        return;
    }

    // The record is read even when nobody wants meters, because the front panel has to be followed
    // anyway.
    ReadbackRecord record;
    if (! ReadRecord (record))
    {
        // The driver may have died: what a new one reports is nobody's hand on the panel.
        m_firstRecord = true;
        return;
    }
    // The flag is cleared only after a successful read, so a failed read does not use it up.
    // Meters ignore it; it only holds back panel changes.
    const bool isOld = std::exchange (m_nextReportIsOld, false);
    if (metersWanted)
        MeterTimerCallback (record);
    FollowPanel (record, isOld);
}

void CMxMixer::FollowPanel (const ReadbackRecord& record, bool isOld)
{
    // While any panel input still has state waiting, nothing is taken from the record. The
    // differences to m_lastRecord stay in place and are seen once the waiting is over.
    bool isTold = true;
    ForEachPanelInput ([&isTold] (CMxInput& input, int) { isTold = isTold && ! input.StateWaits(); });
    if (! isTold)
        return;

    // Tested before the baseline is replaced, since it needs the last record. Setting
    // m_firstRecord makes the block below treat this very record as a new start, so its zeros are
    // not applied as switches turned off.
    if (! m_firstRecord && hasStartedAnew (m_lastRecord, record))
    {
        GetDeviceList()->ForgetUnit (GetDeviceHwID());
        m_firstRecord = true;
    }
    // The first record becomes the baseline for later comparisons. Only monitor focus, the
    // selected input and the instrument switches are taken over from it; other differences between
    // panel and mixer are left alone.
    if (std::exchange (m_firstRecord, false))
    {
        m_lastRecord = record; // what a unit reports before it has been sent everything is nobody's hand
        const bool focused = initHeadphoneMonitorFocus (record);
        initFrontPanelSelectedChannel (record, focused);
        return;
    }

    // Its changes are taken afterwards. Taken at once, the old position of a link that was undone would link the
    // pair again, and the right channel would lose its settings.
    const bool panelLags = isOld || m_panelLag.IsOn();
    // While the panel lags, the switch words are not taken, so a real change is still found later.
    // The result says that the focus has just returned to the inputs, which makes the two calls
    // below refresh the selection even if their words are unchanged.
    const bool focusEnded = ! panelLags && applySettings1 (record);
    if (! panelLags)
        applyControlRoomSettings (record);
    // Gains and knobs wait until the countdown, which drops by one per followed record, reaches 0.
    // Their words are not taken meanwhile, so the first pass afterwards compares with the state
    // from before the wait.
    if (m_readbackCountdown == 0)
    {
        applyInputGainSettings (record, focusEnded);
        // The knob lag holds back only the three knob positions. Which knob is selected is still
        // followed.
        if (! m_knobLag.IsOn())
        {
            applyCustomPreampKnobs (record, kZTK2ReadGainKnobs, kPropGainTapered);
            applyCustomPreampKnobs (record, kZTK2ReadOutputKnobs, kPropPreampOutputLevelTapered);
            applyCustomPreampKnobs (record, kZTK2ReadCleanOutputKnobs, kPropPreampCleanOutputLevelTapered);
        }
        applyCustomPreampEx8 (record, focusEnded);
    }
    // Called even when the panel lags, because the clock state in the same word is not something a
    // hand can change.
    applySettings14 (record, panelLags);
    if (m_readbackCountdown > 0)
        --m_readbackCountdown;
}

//======================================================================================================================
void CMxMixer::ForEachPanelInput (const std::function<void (CMxInput&, int)>& function)
{
    // Visits at most as many inputs as the unit has preamps, and none without a topology. Only
    // inputs that support a preamp and sit on hardware channels 0 to 7 count towards that limit.
    // The callback gets the hardware channel, which selects the bits in the panel words, not the
    // position among the children.
    int left = m_topology != nullptr ? m_topology->PreampCount() : 0;
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
    {
        if (left == 0)
            return;
        if (! input->SupportsPreamp() || ! juce::isPositiveAndBelow (input->GetHardwareChannel(), 8))
            continue;
        --left;
        function (*input, input->GetHardwareChannel());
    }
}

bool CMxMixer::HasMonitorFocus() const
{
    return m_topology != nullptr
           && (m_topology->SupportsMonPreampSwitch() || m_topology->SupportsMonHPSwitch());
}

// Passing false twice clears the focus from both. Among cue outputs only the one with the matching
// sync out is touched.
void CMxMixer::ShowMonitorFocus (bool onMonitor, bool onHeadphones)
{
    for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
    {
        if (output->GetIOType() == kIOMonitor)
            output->SetBool (kPropSelectedOnFrontPanel, onMonitor);
        else if (output->GetIOType() == kIOCue && output->GetSynchOut() == kFocusCue)
            output->SetBool (kPropSelectedOnFrontPanel, onHeadphones);
    }
}

bool CMxMixer::initHeadphoneMonitorFocus (const ReadbackRecord& record)
{
    // Bit 27 says that the monitor section has the focus, and bit 26 which part of it: set for the
    // headphones, clear for the monitor. Bit 26 means nothing while bit 27 is clear.
    if (! HasMonitorFocus() || ! bit (record[kZTK2ReadSwitches], 27))
        return false;
    ShowMonitorFocus (! bit (record[kZTK2ReadSwitches], 26), bit (record[kZTK2ReadSwitches], 26));
    return true;
}

void CMxMixer::initFrontPanelSelectedChannel (const ReadbackRecord& record, bool focusOnMonitor)
{
    ForEachPanelInput (
        [&] (CMxInput& input, int channel)
        {
            // With the focus on the monitor section no input is selected, so the number in bits 28
            // to 30 is not used.
            if (! focusOnMonitor)
                setFromPanel (input, kPropSelectedOnFrontPanel,
                              static_cast<int> (field (record[kZTK2ReadGains], 28, 3)) == channel);
            // Only the first two hardware inputs have an instrument switch here, in bits 24 and
            // 25.
            if (input.SupportsHiZ() && channel < 2)
                setFromPanel (input, kPropHiZ, bit (record[kZTK2ReadSwitches], 24 + channel));
        });
}

bool CMxMixer::applySettings1 (const ReadbackRecord& record)
{
    // Both words are taken up front, whatever is done with them below, so each change is handled
    // once.
    const std::uint32_t changes[] = { TakeChanges (record, kZTK2ReadSwitches),
                                      TakeChanges (record, kZTK2ReadSwitches2) };
    bool focusEnded = false;

    if (changes[0] != 0 || changes[1] != 0)
        ForEachPanelInput (
            [&] (CMxInput& input, int channel)
            {
                // Input 5, for example, is the second of its group: its bits start at 6 in the
                // second word, so its pad is bit 7 there.
                const int first = 6 * (channel % 4);
                const auto word = record[wordFor (channel, kZTK2ReadSwitches, kZTK2ReadSwitches2)];
                // Only switches whose bit changed are set, so a setting made in the mixer is not
                // overwritten by an unchanged panel. Linking goes through the single-property
                // route, which leaves hardware updates for the input's other properties running.
                for (const auto& panel : preampSwitches)
                    if (bit (changes[channel / 4], first + panel.bit))
                        setFromPanel (input, panel.property, bit (word, first + panel.bit),
                                      panel.property == kPropStereo);
                if (channel < 2 && bit (changes[0], 24 + channel))
                    setFromPanel (input, kPropHiZ, bit (record[kZTK2ReadSwitches], 24 + channel));
            });

    // Either bit counts, so moving between monitor and headphones also lands here with the focus
    // still on.
    if (HasMonitorFocus() && field (changes[0], 26, 2) != 0)
    {
        const bool focused = bit (record[kZTK2ReadSwitches], 27);
        ShowMonitorFocus (focused && ! bit (record[kZTK2ReadSwitches], 26),
                          focused && bit (record[kZTK2ReadSwitches], 26));
        if (focused)
            ForEachPanelInput (
                [] (CMxInput& input, int)
                {
                    // Once the monitor section has the focus, no input may stay selected. The
                    // selection is restored from the record when the focus ends, through the `all`
                    // argument of the gain and knob functions.
                    const StSuspendHardwareUpdates nothingSentBack (input);
                    input.SetBool (kPropSelectedOnFrontPanel, false);
                    input.SetInt (kPropPreampSelectedParam, 0);
                });
        // True only on the tick in which one of the focus bits changed and the focus is now off.
        focusEnded = ! focused;
    }

    // An instrument input cannot be linked.
    if (field (record[kZTK2ReadSwitches], 24, 2) != 0 && bit (record[kZTK2ReadSwitches], 2))
        for (auto* input : TypedChildren<CMxInput> (*this, kInput))
            if (input->GetHardwareChannel() == 0)
            {
                // This looks at the current record, not at changes, so it is repeated as long as
                // the unit reports both states. Hardware updates are not suspended here, unlike
                // for the changes above, since the unit itself still shows the link.
                input->SetBool (kPropStereo, false);
                break;
            }
    return focusEnded;
}

void CMxMixer::applyControlRoomSettings (const ReadbackRecord& record)
{
    // One word carries the mute, mono, dim and level of the monitor as well as a preamp setting of
    // the mixer. It is taken once, and each part is applied only if its own bits changed.
    const auto word = record[kZTK2ReadMonitor];
    const auto changes = TakeChanges (record, kZTK2ReadMonitor);
    if (changes == 0)
        return;
    if (bit (changes, 30) && m_topology != nullptr && m_topology->ReportsLinkBoardMod())
        SetBool (kPropLowNoisePreamps, bit (word, 30));

    for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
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
        // The level comes in half steps from -96: 0 gives -96, 191 gives -0.5 and 192 gives 0.
        if (field (changes, 0, 8) != 0)
            output->SetCRMonitorLevelFromHardware (static_cast<float> (field (word, 0, 8)) / 2 - 96);
    }
}

void CMxMixer::applyInputGainSettings (const ReadbackRecord& record, bool all)
{
    // The six-bit gains are not evenly spaced: bits 12 to 15 lie between the second and third.
    // Input 6 is the third of its group, so its gain starts at bit 16 of the second word.
    constexpr int firstBits[] = { 0, 6, 16, 22 };
    const std::uint32_t changes[] = { TakeChanges (record, kZTK2ReadGains),
                                      TakeChanges (record, kZTK2ReadGains2) };
    if (changes[0] == 0 && changes[1] == 0 && ! all)
        return;

    ForEachPanelInput (
        [&] (CMxInput& input, int channel)
        {
            const int first = firstBits[channel % 4];
            const StSuspendHardwareUpdates nothingSentBack (input);
            // Gains of inputs with a custom preamp are skipped here; their knobs are followed in
            // applyCustomPreampKnobs.
            if (field (changes[channel / 4], first, 6) != 0 && ! input.HasCustomPreamp (true))
                input.SetGainSettingFromHardware (gainOfStep (
                    field (record[wordFor (channel, kZTK2ReadGains, kZTK2ReadGains2)], first, 6)));
            // The number of the selected input is in the first gain word for all eight inputs,
            // hence changes[0] even for inputs 4 to 7. Every input is set, which also deselects
            // the previous one.
            if (all || field (changes[0], 28, 3) != 0)
                input.SetBool (kPropSelectedOnFrontPanel,
                               static_cast<int> (field (record[kZTK2ReadGains], 28, 3)) == channel);
        });
}

void CMxMixer::applyCustomPreampKnobs (const ReadbackRecord& record, size_t firstWord, Property property)
{
    // Serves one kind of knob per call: four inputs to a word, eight bits each, with inputs 4 to 7
    // a fixed distance further on. Different first words keep the calls from taking each other's
    // changes.
    const std::uint32_t changes[] = { TakeChanges (record, firstWord),
                                      TakeChanges (record, firstWord + kZTK2KnobWordsOfNextInputs) };
    if (changes[0] == 0 && changes[1] == 0)
        return;
    ForEachPanelInput (
        [&] (CMxInput& input, int channel)
        {
            const int first = 8 * (channel % 4);
            const auto knob = field (
                record[wordFor (channel, firstWord, firstWord + kZTK2KnobWordsOfNextInputs)], first, 8);
            // Values 254 and 255 are no positions and must not reach the conversion below.
            if (field (changes[channel / 4], first, 8) == 0 || knob >= kKnobUnused
                || ! input.HasCustomPreamp (false))
                return;
            const int step = static_cast<int> (knob);
            if (step == input.ConvertNormToHWKnob (input.GetFloat (property)))
                return; // the unit only shows what it was sent, in its coarser steps
            // Marks just this property while it is set, so the position is not sent back to the
            // unit that reported it. The mark must be removed again, or later changes from the
            // mixer would be taken for panel changes.
            input.SetInTimerCallbackForProperty (property, true);
            input.SetFloat (property, input.ConvertHWKnobToNorm (step));
            input.SetInTimerCallbackForProperty (property, false);
        });
}

void CMxMixer::applyCustomPreampEx8 (const ReadbackRecord& record, bool all)
{
    const std::uint32_t changes[] = { TakeChanges (record, kZTK2ReadSelectedKnobs),
                                      TakeChanges (record, kZTK2ReadSelectedKnobs2) };
    if (changes[0] == 0 && changes[1] == 0 && ! all)
        return;
    ForEachPanelInput (
        [&] (CMxInput& input, int channel)
        {
            // Two bits for each input from bit 16 on: input 7, the fourth of its group, uses bits
            // 22 and 23 of the second word.
            const int first = 16 + 2 * (channel % 4);
            // `all` is set when the focus has left the monitor section. The parameter was reset to
            // 0 when the focus arrived there, so it has to be read again even if the word did not
            // change.
            if (all || field (changes[channel / 4], first, 2) != 0)
                setFromPanel (input, kPropPreampSelectedParam,
                              static_cast<int> (field (
                                  record[wordFor (channel, kZTK2ReadSelectedKnobs, kZTK2ReadSelectedKnobs2)],
                                  first, 2)),
                              true);
        });
}

void CMxMixer::applySettings14 (const ReadbackRecord& record, bool panelLags)
{
    auto* root = GetRoot();
    const auto word = record[kZTK2ReadUnit];
    // A lagging panel yields no changes and leaves the stored word alone, so they turn up on a
    // later tick.
    const auto changes = panelLags ? 0 : TakeChanges (record, kZTK2ReadUnit);
    const bool isMaster = GetMultiUnitOrder() == 0;

    if (changes != 0 && m_topology != nullptr && m_readbackCountdown == 0)
    {
        const bool isRemote = GetRemoteMonitorController();
        // The root's alternate monitor choice is shared by the units, so only the first unit or a
        // remote monitor controller may change it.
        if (field (changes, 28, 2) != 0 && m_topology->SupportsAltMonSwitch() && (isMaster || isRemote))
            SetAltMonSelectionFromHardware (field (word, 28, 2), isRemote);
        if (bit (changes, 8) && m_topology->SupportsTalkbackSwitch())
            root->SetBool (kPropTalkbackOn, bit (word, 8));
    }
    // Read from the word itself rather than from changes, so it is refreshed on every call, even
    // while the panel lags. Bit 31 counts only while bit 30 is set, and only the first unit speaks
    // for the clock.
    if (isMaster && bit (word, 30))
        root->SetBool (kPropClockLocked, bit (word, 31));
}

//======================================================================================================================
namespace
{
/** One meter tick: when it is, and how long peaks and clips are held. */
struct Tick
{
    // Time and hold durations are fetched once, so all meters of a tick are judged by the same
    // moment.
    explicit Tick (const CMxRoot& root)
        : now (ZTMillisecondsSinceBoot()), peakHold (root.PeakHoldDurationMs()),
          clipHold (root.ClipHoldDurationMs())
    {
    }

    void Update (CMxMeter* meter, float dB, bool clipping) const
    {
        // Accepts a null meter, so callers can pass on the result of a lookup unchecked.
        if (meter != nullptr)
            meter->Update (dB, now, clipping, peakHold, clipHold);
    }

    juce::uint32 now;
    int peakHold, clipHold;
};

/** Levels of buses and outputs: 16 bits on the left, 12 on the right. */
std::uint32_t busLevel (std::uint32_t word, bool right) { return right ? word & 0xFFF : word >> 16; }

float busLeveldB (std::uint32_t level)
{
    // Zero has no logarithm and gets the meter floor instead. Full scale gives 0 dB and half of it
    // about -6 dB.
    return level == 0 ? ChannelMath::kMeterFloorDB
                      : 20 * std::log10 (static_cast<float> (level) / kZTK2BusFullScale);
}

float inputLevel (std::uint32_t word, bool right)
{
    // Gives a linear amplitude, not dB. Unlike bus levels, both halves have 16 bits.
    return static_cast<float> (right ? word & 0xFFFF : word >> 16) / kZTK2InputFullScale;
}
} // namespace

void CMxMixer::MeterTimerCallback (const ReadbackRecord& record)
{
    if (m_topology != nullptr && m_topology->SupportsUnprocessedInputMeters())
        MeterTimerCallback_Vesk (record);
    else
        MeterTimerCallback_Base (record);
    // The temperature sits in bits 8 to 15. It is refreshed only along with the meters, so it
    // stands still while nobody wants them.
    SetFloat (kPropTemperature, static_cast<float> (field (record[kZTK2ReadTemperature], 8, 8)));
}

void CMxMixer::MeterTimerCallback_Base (const ReadbackRecord& record)
{
    const Tick tick (*GetRoot());
    auto* settings = GetGlobalSettings();

    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
    {
        const int channel = input->GetHardwareChannel();
        // The left input of a linked pair shows both levels through DoMetersStereo, so the right
        // one is skipped.
        if (! juce::isPositiveAndBelow (channel, 32) || input->IsLinkedRightChannel())
            continue;
        const auto word = record[ZTK2InputLevelWord (static_cast<std::uint32_t> (channel))];
        if (input->IsStereo())
            input->DoMetersStereo (inputLevel (word, false), inputLevel (word, true), tick.now, tick.peakHold,
                                   tick.clipHold);
        else
            input->DoMetersMono (inputLevel (word, channel % 2 != 0), tick.now, tick.peakHold, tick.clipHold);
    }

    if (auto* monitor = FindOutput (kIOMonitor))
    {
        const auto update = [&tick] (CMxMeter* meter, std::uint32_t word, bool right)
        {
            const auto level = busLevel (word, right);
            tick.Update (meter, busLeveldB (level), level == kZTK2BusFullScale);
        };
        // The same word serves both passes, with the left level in its upper and the right in its
        // lower bits.
        for (bool right : { false, true })
            update (monitor->GetMeter (right), record[kZTK2ReadMonitorLevel], right);
        // Left and right were done above, hence two channels fewer. The count is made signed
        // before the subtraction, so a count below 2 ends the loop at once instead of wrapping
        // round. Surround channel 3, for example, is the right half of the second surround word.
        if (monitor->SupportsSurroundMetering())
            for (int channel = 0;
                 channel < static_cast<int> (settings->GetSurroundMonitorModeChannelCount()) - 2; ++channel)
                update (monitor->GetSurroundMeter (channel),
                        record[static_cast<size_t> (kZTK2ReadSurroundLevels + channel / 2)],
                        channel % 2 != 0);
    }

    for (auto* aux : TypedChildren<CMxAuxBus> (*this, kAuxBus))
    {
        // The sync input decides which level belongs to the bus: 16 means the first aux level, and
        // anything else the second.
        const auto word =
            record[aux->GetInt (kPropFWSynchIn) == 16 ? kZTK2ReadAux1Level : kZTK2ReadAux2Level];
        const auto left = busLevel (word, false), right = busLevel (word, true);
        aux->DoMeters (busLeveldB (left), busLeveldB (right), tick.now, left == kZTK2BusFullScale,
                       right == kZTK2BusFullScale, tick.peakHold, tick.clipHold,
                       settings->GetPostFaderMetering());
    }
}

void CMxMixer::MeterTimerCallback_Vesk (const ReadbackRecord& record)
{
    // Where the unprocessed level of each input pair lies. The words are not consecutive, as 17
    // and 21 are left out, so a table is needed.
    constexpr size_t rawWords[] = { 16, 18, 19, 20, 22, 23, 24, 25 };
    const Tick tick (*GetRoot());
    const auto update = [&tick] (CMxBase& input, unsigned meter, float amplitude)
    {
        const float dB = ChannelMath::meterLevel (amplitude);
        // A meter that does not exist comes back as null and is skipped by Update.
        tick.Update (static_cast<CMxMeter*> (input.FindChild (kMeter, meter)), dB,
                     ChannelMath::isClipping (dB));
    };

    // Steps through pairs by child index, not by hardware channel as the other meter function
    // does.
    for (unsigned index = 0; index < static_cast<unsigned> (NumChildrenOfType (kInput)); index += 2)
    {
        const auto pair = index / 2;
        // Pairs beyond the table read as 0, so their meters show silence and neither array is read
        // out of bounds.
        const auto processed = pair < std::size (rawWords) ? record[kZTK2ReadInputLevels + pair] : 0;
        const auto raw = pair < std::size (rawWords) ? record[rawWords[pair]] : 0;
        auto& left = static_cast<CMxInput&> (*FindChild (kInput, index));
        // Null for a stereo input, and also when the last input has no partner. In both cases the
        // right-hand levels go to the left input.
        auto* next = left.IsStereo() ? nullptr : FindChild (kInput, index + 1);

        // Meter 0 is the processed and meter 2 the unprocessed level. A stereo input also holds
        // its right side, in meters 1 and 3, while the right input of an unlinked pair uses its
        // own 0 and 2.
        update (left, 0, inputLevel (processed, false));
        update (left, 2, inputLevel (raw, false));
        update (next != nullptr ? *next : left, next != nullptr ? 0 : 1, inputLevel (processed, true));
        update (next != nullptr ? *next : left, next != nullptr ? 2 : 3, inputLevel (raw, true));
    }
}

void CMxMixer::doOfflineMeters()
{
    // Meters are still updated without a unit, so that levels fall and held peaks and clips can
    // run out. Buses and outputs take dB and get the floor; inputs take an amplitude and get 0.
    constexpr float silence = ChannelMath::kMeterFloorDB;
    const Tick tick (*GetRoot());
    auto* settings = GetGlobalSettings();

    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
        if (input->IsStereo())
            input->DoMetersStereo (0, 0, tick.now, tick.peakHold, tick.clipHold);
        else
            input->DoMetersMono (0, tick.now, tick.peakHold, tick.clipHold);
    if (auto* monitor = FindOutput (kIOMonitor))
    {
        for (bool right : { false, true })
            tick.Update (monitor->GetMeter (right), silence, false);
        // Goes through the largest possible number of surround channels rather than the current
        // mode's, so no meter keeps an old level after a change to fewer channels.
        for (int channel = 0; channel < static_cast<int> (kMaxSurroundChannels) - 2; ++channel)
            tick.Update (monitor->GetSurroundMeter (channel), silence, false);
    }
    for (auto* aux : TypedChildren<CMxAuxBus> (*this, kAuxBus))
        aux->DoMeters (silence, silence, tick.now, false, false, tick.peakHold, tick.clipHold,
                       settings->GetPostFaderMetering());
}
