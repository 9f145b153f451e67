#pragma once

#include "ZTToolkit.h"

/** The edge of popovers, questions, menus, lists and plug-in windows: light and equally wide on all sides. */
namespace ZTFrame
{
/** What the content keeps off each side. */
constexpr int width = 2;

/** Painted last, so that no list and no button covers it. */
void paint (juce::Graphics&, juce::Rectangle<int> window, bool hasRoundCorners = true);

/** Has the window system cut the corners of a window, which stays opaque. To be called after each change of its size. */
void cutCorners (juce::Component& window);
} // namespace ZTFrame
