/*
 * Keeps a list of folders up to date by looking once a second, and marks the one that holds the
 * folder shown at the moment. A look that finds a change replaces the rows and marks again,
 * because rows may have moved. A click or Return hands the row's folder to the callback, which is
 * free to call show() in turn.
 */
#include "look/ZTPlaces.h"

#include "look/ZTFileRow.h"
#include "platform/ZTFolders.h"
#include "platform/ZTVolumes.h"

ZTPlaces::ZTPlaces (const juce::File& s, std::function<void (const juce::File&)> c)
    : start (s), chosen (std::move (c)), shown (s)
{
    constexpr int lookEveryMs = 1000;
    setModel (this);
    setRowHeight (ZTFileRow::height);
    setColour (backgroundColourId, juce::Colours::transparentBlack);
    // Fills the list now; the timer's first look comes a second later.
    timerCallback();
    startTimer (lookEveryMs);
}

// The model is a part of this object that is destroyed before the list box, so the list must let
// go of it first.
ZTPlaces::~ZTPlaces() { setModel (nullptr); }

void ZTPlaces::timerCallback()
{
    const juce::File home{ juce::String (ZTFolders::home()) };
    std::vector<Place> now;
    if (start != home)
        now.push_back ({ start.getFileName(), start });
    now.push_back ({ "Home", home });
    const auto volumes = ZTVolumes::list();
    // Beginning at 1 also does for an empty list, where nothing is added.
    for (size_t i = 1; i < volumes.size(); ++i) // the first is the home folder's
        now.push_back ({ juce::String (volumes[i].name), juce::String (volumes[i].path) });
    // Without this the rows would be built and painted anew every second.
    if (now == places)
        return;

    places = std::move (now);
    updateContent();
    show (shown);
    repaint();
}

void ZTPlaces::show (const juce::File& folder)
{
    shown = folder;
    int nearest = -1;
    for (int row = 0; row < getNumRows(); ++row)
    {
        const auto& place = places[(size_t) row].folder;
        const bool holdsIt = folder == place || folder.isAChildOf (place);
        // Of several places that hold the folder the innermost wins. For /home/a/music/x, a place
        // /home/a/music beats /home/a, whichever comes first.
        if (holdsIt && (nearest < 0 || place.isAChildOf (places[(size_t) nearest].folder)))
            nearest = row;
    }
    if (nearest >= 0)
        selectRow (nearest);
    else
        deselectAllRows();
}

void ZTPlaces::returnKeyPressed (int row)
{
    if (juce::isPositiveAndBelow (row, getNumRows()))
        chosen (places[(size_t) row].folder);
}

void ZTPlaces::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool isSelected)
{
    using Mark = ZTFileRow::Mark;
    // Depends on the keyboard focus, which is why gaining and losing it repaints the list.
    const auto chosenMark = hasKeyboardFocus (true) ? Mark::chosen : Mark::quiet;
    if (juce::isPositiveAndBelow (row, getNumRows()))
        ZTFileRow::paint (g, { width, height }, places[(size_t) row].name,
                          isSelected ? chosenMark : Mark::none, false);
}
