#pragma once

#include "engine/model/ReadbackLag.h"
#include "vocabulary/CMxObject.h"

#include <array>
#include <functional>

class CMxInput;
class CMxMixer;

/** Hands at a unit's front panel.

    A unit reports on every fast tick what it is set to. That is a hand's doing only when the unit has been sent
    everything, and reports something else than before which it wasn't sent from here.
*/
class UnitPanel
{
public:
    /** Levels, front panel, temperature. */
    using Report = std::array<std::uint32_t, 40>;

    explicit UnitPanel (CMxMixer& m) : mixer (m) {}

    /** True for a unit that nobody has told anything since it was switched on. */
    static bool HasJustCome (const Report&);

    /** What a unit reports now. False while it doesn't answer. */
    static bool Ask (CMxMixer&, Report&);

    /** The same, for the panel. */
    bool Read (Report&);
    /** Takes over what hands have changed since the last report. */
    void Follow (const Report&);

    // What the unit is sent: its next reports can still be from before.
    void PushBegins(); ///< of everything
    void PushHasEnded();
    void SwitchSent();
    void PreampSwitchSent (int channel, unsigned code, int value);
    void KnobSent() { knobLag.Begin(); } ///< of a custom preamp

private:
    /** What the unit reports as it was sent can be a hand's from then on, also while the panel lags. */
    void NoteSentUnitSwitches (const Report&);
    /** The bits of a word that differ from the last report, which then holds the new word. */
    std::uint32_t TakeChanges (const Report&, size_t word);
    std::uint32_t TakeSwitchChanges (const Report&, size_t four);
    void NoteSentSwitches (const Report&);
    bool HasUnitSwitches();
    void ForEachPanelInput (const std::function<void (CMxInput&, int channel)>&);
    bool HasMonitorFocus() const;
    void ShowMonitorFocus (bool onMonitor, bool onHeadphones);

    bool initHeadphoneMonitorFocus (const Report&);
    void initFrontPanelSelectedChannel (const Report&, bool focusOnMonitor);
    bool applySettings1 (const Report&);
    void applyControlRoomSettings (const Report&);
    void applyInputGainSettings (const Report&, bool all);
    void applyCustomPreampKnobs (const Report&, size_t firstWord, DMixer::Property);
    void applyCustomPreampEx8 (const Report&, bool all);
    void applySettings14 (const Report&, bool panelLags);

    CMxMixer& mixer;
    Report last{};
    bool isFirst = true;
    int ticksToSettle = 0;
    ReadbackLag switchLag, knobLag;
    bool isNextOld = false; ///< the unit keeps its report until somebody reads it

    /** Preamps' switches that were sent. Once the unit has reported one as it was sent, a hand is what changes it. A hand may
        be faster than the first report; then it is known when the unit has had all for a while. */
    struct SentSwitches
    {
        std::uint32_t bits = 0, values = 0, reported = 0;
    };
    std::array<SentSwitches, 2> sent; ///< of inputs 0 to 3 and 4 to 7
    std::int64_t switchesSent = 0;    ///< a mark behind the last one
    int ticksWithAll = 0;             ///< since the unit has reached that
};
