#pragma once

#include "ZTToolkit.h"

/** Where the labelled fields of a view go: side by side, and on in another row where the view ends. */
class SettingsRows
{
public:
    static constexpr int columnWidth = 164, rowHeight = 70, margin = 10;

    explicit SettingsRows (int viewWidth) : width (viewWidth) {}

    /** A field that doesn't show takes no place. */
    juce::Point<int> add (bool isShown = true, int itsWidth = columnWidth)
    {
        if (isShown && place.x > margin && place.x + columnWidth > width)
            startRow();
        const auto result = place;
        place.x += isShown ? itsWidth : 0;
        return result;
    }

    void startRow() { place = { margin, place.y + rowHeight }; }
    int getBottom() const { return place.y + rowHeight; }

private:
    const int width;
    juce::Point<int> place{ margin, margin };
};
