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

    /** False while the unit doesn't answer. */
    bool Read (Report&);
    /** Takes over what hands have changed since the last report. */
    void Follow (const Report&);

    // What the unit is sent: its next reports can still be from before.
    void PushBegins(); ///< of everything
    void PushHasEnded();
    void SwitchSent();
    void KnobSent() { knobLag.Begin(); } ///< of a custom preamp

private:
    /** The bits of a word that differ from the last report, which then holds the new word. */
    std::uint32_t TakeChanges (const Report&, size_t word);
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
};
