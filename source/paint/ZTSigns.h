#pragma once

#include "ZTToolkit.h"

/** The signs on keys, in lists and in menus. Each is drawn on a square of 24 by 24. */
enum class ZTSign
{
    power,
    cross,
    sheets,
    clipboard,
    isolate,
    lowCut,
    pad,
    window,
    channelStrip,
    list,
    chevronLeft,
    chevronRight,
    chevronUp,
    chevronDown,
    arrowLeft,
    arrowRight,
    arrowUp,
    arrowDown,
    backwards,
    forwards,
    line,
    frame,
    menu,
    microphone,
    plug,
    plugPastAmplifier,
    jack,
    plus,
    loudspeaker,
    disc,
    ring,
    ringUp,
    ringDown,
    ringPlus,
    ringMinus,
    ringCross,
    corner,
    camera,
    lock,
    folder,
    newFolder,
    file,
    moveInto,
    save,
    trash,
    document,
    gear,
    gain,
    soundCheck,
    delays,
    insert,
    tick,
    bolt,
    threeWays,
    trident
};

namespace ZTSigns
{
/** The whole sign as one shape to be filled, scaled into the area. */
juce::Path shape (ZTSign, juce::Rectangle<float> area);

/** The sign as a drawing of plain shapes and fills, this large and in this colour. */
juce::String asSVG (ZTSign, int width, int height, juce::Colour);
} // namespace ZTSigns
