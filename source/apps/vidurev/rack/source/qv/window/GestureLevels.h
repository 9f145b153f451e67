#pragma once

#include "window/Rack_MixerListener.h"

#include <map>
#include <optional>

/** Where gestures on many channels have left them, as levels that may lie beyond the ends of the scale.

    A fade-out that ends with all faders at the lower end keeps the balance of the mix here, for the next gesture. What
    one gesture has moved together is a balance. A channel leaves it once it stands elsewhere, and all are forgotten with
    another session, another snapshot or other units.
*/
class GestureLevels : private Rack_MixerListener
{
public:
    explicit GestureLevels (Rack_Application&);

    struct Level
    {
        float position, dB;
        int balance;
    };

    /** The number of a new balance. */
    int startBalance() { return ++lastBalance; }

    void keep (EChannelArea area, int channel, Level level) { levels[{ area, channel }] = level; }
    std::optional<Level> find (EChannelArea, int channel) const;

private:
    void forgetAll() { levels.clear(); }

    void RegisterMixerCallbackMethods() override;
    void GainChanged (EChannelArea, int channel) override;
    void OnlineMixerChanged() override { forgetAll(); }
    void SessionChanged() override { forgetAll(); }
    void SnapshotChanged() override { forgetAll(); }
    void DeviceHwIDChanged (int) override { forgetAll(); }

    Rack_Application& application;
    std::map<std::pair<EChannelArea, int>, Level> levels;
    int lastBalance = 0;
};
