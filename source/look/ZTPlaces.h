#pragma once

#include "ZTToolkit.h"

/** Folders that are one click away: the one where a search begins, the home folder, and each disk that is plugged in, as long as
    it is. */
class ZTPlaces : public juce::ListBox, private juce::ListBoxModel, private juce::Timer
{
public:
    ZTPlaces (const juce::File& start, std::function<void (const juce::File&)> chosen);
    ~ZTPlaces() override;

    /** Marks the place that this folder belongs to. */
    void show (const juce::File& folder);

    void focusGained (FocusChangeType) override { repaint(); }
    void focusLost (FocusChangeType) override { repaint(); }

private:
    void timerCallback() override;
    int getNumRows() override { return (int) places.size(); }
    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool isSelected) override;
    void listBoxItemClicked (int row, const juce::MouseEvent&) override { returnKeyPressed (row); }
    void returnKeyPressed (int row) override;

    struct Place
    {
        juce::String name;
        juce::File folder;

        friend bool operator== (const Place& a, const Place& b)
        {
            return a.name == b.name && a.folder == b.folder;
        }
    };

    const juce::File start;
    const std::function<void (const juce::File&)> chosen;
    std::vector<Place> places;
    juce::File shown;

    JUCE_DECLARE_NON_COPYABLE (ZTPlaces)
};
