#pragma once

#include "ZTToolkit.h"

/** What a colour is for. Everything that paints names a role, so that one changed colour changes every window. */
enum class ZTRole
{
    strip,
    column,
    tinted, ///< the lower part of auxes, talkback and control room
    tray,
    well,
    wellInTray,
    readout,
    key,
    brightKey, ///< the answer that Return gives
    edge,
    inputPlate,
    auxPlate,
    talkbackPlate,
    text,
    value,
    engaged,
    alarm,
    signal,
    chosen,
    alternate,
    third, ///< the fourth send
    violet,
    away ///< a unit or a send that isn't there
};

namespace ZTPalette
{
juce::Colour colour (ZTRole);

/** What can be read on a plate that is lit in this role. */
juce::Colour textOn (ZTRole lit);

/** The colour as a small light or an outline, and as text, on dark grounds. */
juce::Colour asLight (ZTRole);
juce::Colour asText (ZTRole);

/** Each channel higher by this much of 255, lower when it is negative. */
juce::Colour raised (juce::Colour, int by);

juce::Colour mixed (juce::Colour, juce::Colour other, float amountOfOther);
juce::Colour dimmed (juce::Colour, float factor);

/** The units A to D, and the sends in their order: aux 1 and 2, cue 1 to 4. */
constexpr ZTRole units[] = { ZTRole::chosen, ZTRole::engaged, ZTRole::signal, ZTRole::violet };
constexpr ZTRole sends[] = { ZTRole::engaged, ZTRole::alternate, ZTRole::chosen,
                             ZTRole::third,   ZTRole::signal,    ZTRole::violet };

/** As the skin file writes it. */
juce::String asSkinText (juce::Colour);
} // namespace ZTPalette
