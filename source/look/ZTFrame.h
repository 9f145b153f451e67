#pragma once

#include "ZTToolkit.h"

/** The edge of popovers, questions, menus, lists and plug-in windows: light and equally wide on all sides. */
namespace ZTFrame
{
/** What the content keeps off each side. */
constexpr int width = 2;

enum class Corners
{
    cut, ///< by the window system, so they are filled whole
    round,
    square
};

/** Painted last, so that no list and no button covers it. */
void paint (juce::Graphics&, juce::Rectangle<int> window, Corners = Corners::cut);

/** From now on the window system cuts the corners of a window, whatever size it has. The window stays opaque. */
void cutCorners (juce::Component& window);

/** Gives it its corners back. */
void keepCorners (juce::Component& window);
} // namespace ZTFrame
