/*
 * Looks up the colour and switch records for a strip's sends in one table that inputs and auxes
 * share. An aux strip enters the table two places in, so its first send looks like an input's
 * third, and getCue shifts the other way by the same amount. Bus names can override the sign, and
 * a monitored cue the colour.
 */
#include "inserts/SendSkin.h"

#include "client/MxClnt_Mixer.h"

namespace
{
/** What an input's sends go to, in their order; those of an aux start at the third. Further sends look like the last. */
struct Target
{
    const char *sign, *swatch;
};
constexpr Target targets[] = { { "A1", "Aux1-Swatch" }, { "A2", "Aux2-Swatch" }, { "C1", "Cue1-Swatch" },
                               { "C2", "Cue2-Swatch" }, { "C3", "Cue3-Swatch" }, { "C4", "Cue4-Swatch" } };
constexpr int numTargets = static_cast<int> (std::size (targets)), firstCue = 2;

const Target& findTarget (EChannelArea strip, int send)
{
    // Send 1 of an aux gives 1 + 2 = 3, the entry C2; send 7 of an input is held at 5, C4.
    return targets[juce::jlimit (0, numTargets - 1, send + (strip == kAreaAux ? firstCue : 0))];
}
} // namespace

EChannelArea SendSkin::getArea (EChannelArea strip, int send)
{
    return strip == kAreaAux ? GetAuxSendArea (send) : GetInputSendArea (send);
}

int SendSkin::getCue (EChannelArea strip, int send)
{
    // Input sends 0 and 1 give -2 and -1, both raised to -1; input send 3 gives cue 1.
    return strip == kAreaAux ? send : juce::jmax (-1, send - firstCue);
}

juce::String SendSkin::getSwatch (MxClnt_Mixer& mixer, EChannelArea strip, int send)
{
    if (strip != kAreaInput && strip != kAreaAux)
        return {};
    if (const int cue = getCue (strip, send); cue >= 0 && mixer.IsCueSetToMonitor (cue))
        return "Disabled-Swatch";
    return findTarget (strip, send).swatch;
}

juce::String SendSkin::getSwitch (EChannelArea strip, int send, const juce::String& busName, bool isTalkback)
{
    const auto name = busName.toUpperCase();
    // HP is tested first, so a name with both words gets the HP sign.
    const juce::String sign = name.contains ("HP")     ? "HP"
                              : name.contains ("LINE") ? "Line-3-4"
                                                       : findTarget (strip, send).sign;
    return (isTalkback ? "Sends-Overview-On-" : "Sends-Overview-Mute-") + sign;
}
