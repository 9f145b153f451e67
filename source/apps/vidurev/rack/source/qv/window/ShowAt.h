#pragma once

#include "ZTToolkit.h"

/** Gives a component its place, and shows it. The toolkit asks the window system once for each visible part that moves, so
    the component is hidden while its parts are laid out; it is painted once, as without that. Only what the user holds or
    types in stays visible all the time. */
void ShowAt (juce::Component&, juce::Rectangle<int>);
