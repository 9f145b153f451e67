#pragma once

#include "plugins/Rack_OrderedView.h"
#include "window/Rack_PathListener.h"

class Rack_OrderedDeviceOwner
{
public:
    virtual ~Rack_OrderedDeviceOwner() = default;

    virtual bool IsSelectedDevice (int index) = 0;
    virtual void SelectDevice (int index) = 0;

    /** The mixer has been told to change its units, and loads anew. The unit with that identifier is to be selected
        afterwards, wherever it is then; 0 for none. */
    virtual void ChangingDeviceOrder (long long hwIDToSelect) = 0;
};

/** A row of the list of units: dragged to change their order, double-clicked to rename one. The row behind the last unit
    adds another. */
class Rack_OrderedDevice : public Rack_OrderedView, public Rack_PathListener
{
public:
    Rack_OrderedDevice (Rack_Window&, Rack_OrderedDeviceOwner&, int index);

    /** Draws a unit as it looks in every list: its letter, colour, name and picture. An index without a unit has only
        the text. */
    static void PaintDevice (MxClnt_Mixer&, juce::Graphics&, juce::Rectangle<int>, int index, bool selected,
                             const juce::String& text);

    juce::String getText() override;
    bool isSelected() override;
    void select() override;
    bool canMoveOff() override { return false; }
    bool canReorder() override;
    bool moveOffToRight() override { return false; }
    void removeFromOrder() override;
    void moveOrder (int newPosition) override;
    void mouseUpOnOrder (const juce::MouseEvent&) override;
    void doubleClickOrder() override;
    bool shouldUseItalics() override;
    int getInsetAmount() override { return 0; }

    void paint (juce::Graphics&) override;

private:
    bool isAddRow();

    Rack_OrderedDeviceOwner& owner;
};
