#pragma once

#include "vocabulary/PreampCallbacks.h"

#include <memory>
#include <optional>
#include <vector>

class CMxInput;
class StAwaitedPlugIn;
class ZTPlugInInstance;

/** A plug-in that models a preamp, at an input. It takes the place of the unit's own stage, and turns its gain.

    The unit needs a moment for either, which PreampSwitch knows of each microphone. A pair has one model, at its left channel.
*/
class PreampModel
{
public:
    enum class Phase
    {
        off,     ///< the unit's own stage is heard
        awaited, ///< switched on; the unit takes its gain back first. Can be set, isn't heard
        inPlace, ///< in front of the inserts
        leaving  ///< out of the chain; the channel's gain comes back when the DSP has switched
    };

    explicit PreampModel (CMxInput&);
    ~PreampModel();

    Phase getPhase() const { return phase; }
    /** Why it is off though nobody has switched it; sessions keep it on. */
    const juce::String& whyGivenUp() const { return reason; }
    /** The one that was chosen, in whatever phase. */
    ZTPlugInInstance* getPlugIn() const { return plugIn; }
    /** Chosen and switched on: from then on the gain is its own. */
    bool isOn() const { return plugIn != nullptr && shown.power != 0; }

    //==================================================================================================================
    // Clients, sessions, undo.

    /** What they read of it. */
    struct Shown
    {
        juce::String name, preset;
        int power = 0, exists = 0;
    };
    Shown& getShown() { return shown; }

    /** Takes the plug-in over, switched off; null for none. */
    DMixer::Status choose (ZTPlugInInstance*);
    /** The same by its name, and switches it on. */
    DMixer::Status setName (const juce::String&);
    DMixer::Status setPreset (const juce::String&);
    DMixer::Status setPower (int);

    void toXml (juce::XmlElement& channel) const;
    void fromXml (const juce::XmlElement& channel);
    /** From a channel strip's preset, which leaves no trace of one that isn't installed. */
    void fromPreset (const juce::XmlElement& channel);

    //==================================================================================================================
    // The plug-in, from within its own calls.

    /** The next tick does it. */
    void askForPower (bool);
    /** Tells it about changes of the input's property, until it is gone. */
    DMixer::Status addListener (DMixer::Property, PreampCallbacks::Changed, void* refcon, std::uint64_t& id);
    DMixer::Status removeListener (DMixer::Property, std::uint64_t id);

    //==================================================================================================================
    // The input.

    bool mayTakePlace(); ///< false: it comes by itself, once the gain is down
    void hasTakenPlace();
    void hasLeft(); ///< or the gain has fallen for nothing
    void foundNoPlace();
    void becomesRight(); ///< from now on the left channel's counts
    void tick();

private:
    struct Listener
    {
        DMixer::Property property;
        PreampCallbacks::Changed changed;
        void* refcon;
        std::uint64_t id;
    };

    void setPhase (Phase);
    void takePlaceOnceGainIsDown();
    void followPlugIn();
    void switchTo (int power);
    void giveUp();
    void restore (const juce::XmlElement& saved);

    CMxInput& input;
    Phase phase = Phase::off;
    std::unique_ptr<StAwaitedPlugIn> levelsWait; ///< while it is awaited
    int ticksForGain = 0;

    ZTPlugInInstance* plugIn = nullptr;
    Shown shown;
    std::vector<std::unique_ptr<Listener>> listeners;
    /** The settings of one that is not installed, saved again until another one is chosen. */
    std::unique_ptr<juce::XmlElement> missing;

    // Until the next tick. A lack of room counts whatever the plug-in says of its power meanwhile.
    std::optional<bool> askedPower;
    bool lacksPlace = false;

    juce::String reason;
};
