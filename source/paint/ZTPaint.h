#pragma once

#include "paint/ZTCanvas.h"
#include "paint/ZTPalette.h"
#include "paint/ZTSigns.h"

/** The hand in which every window of the product is drawn.

    One light falls from above. Things are raised, level or sunken; nothing shines and nothing has a texture.
    Callers say what a thing is for, and these functions decide how it looks: whoever wants another edge or
    another light changes it here, for all of them.
*/
namespace ZTPaint
{
using Area = juce::Rectangle<float>;

enum class Height
{
    sunken,
    level,
    raised
};

constexpr float keyCorner = 3, wellCorner = 2, popoverCorner = 5;

/** The air that belongs to a key's picture, since layouts put keys edge to edge. */
constexpr float keyAir = 2;

/** More of it, for keys that stand at the edge of a panel. */
constexpr float panelKeyAir = 1.5f;

/** Any flat thing with its edges; a raised one with its shadow. */
void plate (juce::Graphics&, Area, juce::Colour, float corner, Height);

/** The key in its state, without text. The area includes its air. */
void key (juce::Graphics&, Area, ZTRole lit, ZTKeyState, ZTRole atRest = ZTRole::key);

/** The colour of texts and signs on such a key. */
juce::Colour onKey (ZTRole lit, ZTKeyState);

void well (juce::Graphics&, Area, ZTRole ground = ZTRole::well);

/** The shallow ground round things that belong together. */
void tray (juce::Graphics&, Area, float corner = popoverCorner);

/** How far trays stay off the sides of a strip: those round keys, and the cells that hold a part of the channel. */
constexpr float silkScreenSides = 6, cellSides = 3;

/** A place for a plug-in, as wide as its strip, with a mark at its left end. */
void slot (juce::Graphics&, Area strip, juce::Colour, Height, const ZTRole* mark);

void sign (juce::Graphics&, ZTSign, Area, juce::Colour);

/** Round, with a dark rim; unlit without a role. */
void light (juce::Graphics&, Area, const ZTRole* lit);

/** One line of capitals in the middle of the area. */
void lettering (juce::Graphics&, Area, const juce::String&, float size, juce::Colour,
                juce::Justification = juce::Justification::centred);

/** From where a knob's arc starts. */
enum class Arc
{
    left,
    top
};

/** A knob at this place (0 to 1): a matt cap with one pointer, and round it the value as an arc of light. */
void knob (juce::Graphics&, juce::Point<float> middle, float radius, float place, Arc, juce::Colour lit);

/** A fader's cap, its line across the middle. */
void faderCap (juce::Graphics&, Area, juce::Colour);

void grooveAcross (juce::Graphics&, Area);
void grooveDown (juce::Graphics&, Area);

/** A unit from its front. */
void device (juce::Graphics&, Area, bool standsOnDesk, int knobs, bool black = false);
} // namespace ZTPaint
