#pragma once

#include "meter/ZTKMeter.h"

/** A row of the list of units. One with more than four DSPs has two. */
struct SysInfoRowData
{
    static constexpr int maxDSPs = 8, dspsPerRow = 4;

    enum Kind
    {
        filler,      ///< no unit, only the background
        unitRow,     ///< the card and the first four DSPs
        continuation ///< the others of the unit in the row above
    };

    struct DSP
    {
        float allocatedLoad = 0, measuredLoad = 0, memoryLoad = 0, programLoad = 0; ///< in percent
        int plugins = 0;
    };

    bool continuesBelow() const { return kind == unitRow && numDSPs > dspsPerRow; }

    Kind kind = filler;
    int unit = 0, cardType = 0, numDSPs = 0;
    juce::Image background;

    // Only in a unit's first row:
    juce::String status;
    int plugins = 0;
    bool enabled = false;
    std::array<DSP, maxDSPs> dsps;
};

/** The units with the figures of their DSPs, and at least eight rows. */
class ZTKSysInfoListModel : public juce::TableListBoxModel
{
public:
    /** Makes the rows anew from the units that are there. */
    void Initialize();

    /** Reads the figures of all units again. */
    void UpdateCardInfo();

    /** Those that say something of a unit. */
    int getNumUsedRows() const;

    /** Rows without a unit fill a list that would else end above its frame. One that scrolls ends with the last unit. */
    void ShowFillers (bool shouldShow) { showsFillers = shouldShow; }

    int getNumRows() override { return showsFillers ? (int) rows.size() : getNumUsedRows(); }
    void paintRowBackground (juce::Graphics&, int row, int width, int height, bool isSelected) override;
    void paintCell (juce::Graphics&, int row, int column, int width, int height, bool isSelected) override;
    juce::Component* refreshComponentForCell (int row, int column, bool isSelected,
                                              juce::Component* existing) override;

private:
    bool hasRow (int row) const { return juce::isPositiveAndBelow (row, (int) rows.size()); }

    std::vector<std::shared_ptr<SysInfoRowData>> rows; ///< shared with the cards
    bool showsFillers = true;
};

class ZTKSysInfoList : public juce::TableListBox, private juce::ChangeListener
{
public:
    explicit ZTKSysInfoList (const juce::String& name);
    ~ZTKSysInfoList() override;

    /** Shows what the units say now. */
    void UpdateCardInfo();

    void paintOverChildren (juce::Graphics&) override;
    void resized() override;

private:
    void showBarIfNeeded();
    void changeListenerCallback (juce::ChangeBroadcaster*) override;

    ZTKSysInfoListModel rows;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ZTKSysInfoList)
};
