#pragma once

#include "strips/SectionStack.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

/** A cell of a channel strip, and every column that stacks such cells.

    A cell shows one channel and offers the heights that it can take. A column names its cells from top to bottom, and
    the order in which they may grow; the last one lies on its lower edge. Cells that it doesn't name it hides itself.
*/
class Rack_ChannelStripSection : public Rack_Section, public Rack_MixerListener
{
public:
    explicit Rack_ChannelStripSection (Rack_Window&);

    /** The only way in which a cell learns its channel. Calls updateChannel() when that, or its stereo link, has
        changed. */
    void SetChannelInfo (EChannelArea, int channel);

    /** The cell's own channel, not the one that its window has selected; -1 before SetChannelInfo(). */
    EChannelArea GetChannelArea() const { return channelArea; }
    int GetChannel() const { return channelIndex; }
    bool IsOwnChannel (EChannelArea area, int channel) const
    {
        return area == channelArea && channel == channelIndex;
    }

    /** Whether the input with this cell's number is stereo, whatever the cell's area. */
    bool IsStereo();
    bool IsTalkback() { return IsTalkbackChannel (channelArea, channelIndex); }

    /** Appends the heights that the cell can take, the least first: that one it always gets. */
    virtual void GetHeights (std::vector<int>&);
    /** Whether it shares what is left over, or missing. */
    virtual bool HasFlexibleHeight() { return false; }
    /** Whether it may be made lower when no cell of the column is flexible. */
    virtual bool CanFlexSmaller() { return false; }

    /** Reads everything that it shows of its channel anew. */
    virtual void updateChannel() = 0;

    /** For columns: names the cells with AddChannelStripSection(), then their growth with AddChannelStripPriority(). */
    virtual void GetChannelStripSections() {}
    virtual void GetChannelStripPriorities() {}

    /** A height that the owner asks for, 0 for none. The main part of a strip and its fader read it. */
    void SetFixedHeight (int height) { fixedHeight = height; }
    int GetFixedHeight() const { return fixedHeight; }

    void VidurevSelectionChanged() override { resized(); }

    /** Stacks the cells. */
    void resized() override;
    /** The wheel scrolls the row, whatever cell it is turned over. */
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

protected:
    void AddChannelStripSection (Rack_ChannelStripSection*);
    void AddChannelStripPriority (Rack_ChannelStripSection*);

    /** What the stacked cells take together. */
    int GetChannelStripHeight() const { return stack.total(); }
    void ComputeChannelStripHeights();
    void ResizeChannelStripSections();

    int reservedHeight = 0; ///< stays free above the cells

private:
    EChannelArea channelArea = kNoArea;
    int channelIndex = -1;
    bool wasStereo = false;
    int fixedHeight = 0;

    std::vector<Rack_ChannelStripSection*> sections, priorities;
    SectionStack stack;
};
