#pragma once

#include "monitor/Rack_RoutesListBox.h"
#include "widgets/Rack_EditText.h"

class Rack_ButtonInfo;

/** An input route and the output route beside it: number, unit, the unit's channel, and a name to type. A click opens
    the choice of the channel. */
class Rack_RoutesListBoxRow : public juce::Component,
                              public Rack_Refs,
                              public Rack_MixerListener,
                              public Rack_PopoverListener,
                              public Rack_EditTextListener
{
public:
    Rack_RoutesListBoxRow (Rack_Window&, Rack_RoutesListBox&, int row, bool selected);
    ~Rack_RoutesListBoxRow() override;

    /** The list uses a row for other routes when it scrolls. */
    void Update (int row, bool selected);
    void UpdateGUI();
    void EditName (EChannelArea);
    /** Takes over a popover that moves here. */
    void SetPopover (Rack_Popover*);

    void resized() override;
    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

    void PopoverClosed (Rack_Popover*) override;
    bool CanMovePopoverSelection (Rack_Popover*, EPopoverSelDir) override;
    void MovePopoverSelection (Rack_Popover*, EPopoverSelDir) override;
    void TextWasEdited (Rack_EditText*) override;
    /** Down the names, and up with Shift. */
    bool TabKeyPressed (Rack_EditText*, bool shift) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void RouteNameChanged (EChannelArea, int) override;
    void RouteTypeChanged (EChannelArea, int) override;
    void RouteHwIDChanged (EChannelArea, int) override;
    void RouteIndexChanged (EChannelArea, int) override;
    void RouteActiveChanged (EChannelArea, int) override;
    void DeviceRouteNameChanged (int, EChannelArea, int) override;
    void DeviceRouteTypeChanged (int, EChannelArea, int) override;
    void DeviceRouteIndexChanged (int, EChannelArea, int) override;
    void DeviceRouteActiveChanged (int, EChannelArea, int) override;
    void DeviceOnlineChanged (int) override;
    void DeviceListChanged() override;
    void DeviceHwIDChanged (int) override;
    void DeviceNameChanged (int) override;
    void SurroundOutputEnabledChanged() override;
    void SurroundMonitorModeChanged() override;

private:
    /** The input or the output of the row. */
    struct Half
    {
        explicit Half (EChannelArea a) : area (a) {}

        const EChannelArea area;
        Rack_EditText name{ "" };
        juce::Component anchor; ///< where popovers open
        int left = 0;
    };

    int GetRoute (const Half& half) const { return list.GetRoute (half.area, row); }
    Half* findNumber (int x);
    int findDevice (EChannelArea, int route);
    juce::String findChannelName (EChannelArea, int route, int device);
    void updateHalf (Half&);
    void finishEditing (Half&);
    void commit (Half&, const juce::String& text);
    void showPopover (Half&);
    void paintHalf (juce::Graphics&, const Half&);
    void paintBackground (juce::Graphics&, const Rack_ButtonInfo&, juce::Rectangle<int> cell, bool lit);
    void paintText (juce::Graphics&, const Rack_ButtonInfo&, const juce::String&, juce::Rectangle<int> cell,
                    bool lit, bool active);

    Rack_RoutesListBox& list;
    int row;
    bool selected;
    EChannelArea popoverArea = kNoArea; ///< of the half whose popover is open
    std::array<Half, 2> halves{ Half (kAreaInput), Half (kAreaOutput) };
};
