#pragma once

#include "widgets/Rack_PopoverListener.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Refs.h"

/** What the computer gets on its inputs and outputs: each row is an input route, and the output route beside it.

    In cascade mode a drag down the numbers gives the routes that it passes the unit channels that follow that of the
    first one.
*/
class Rack_RoutesListBox : public juce::ListBox,
                           public juce::ListBoxModel,
                           public Rack_Refs,
                           public Rack_MixerListener
{
public:
    explicit Rack_RoutesListBox (Rack_Window&);
    ~Rack_RoutesListBox() override;

    /** Reads anew which routes there are. */
    void SelectionChanged();
    /** The route that a row shows in an area, -1 for an empty half. */
    int GetRoute (EChannelArea, int row) const;

    //==================================================================================================================
    void SetCascade (bool);
    bool IsCascadeMode() const { return cascadeMode; }
    /** kNoArea unless the user is dragging. */
    EChannelArea GetCascadeArea() const { return cascadeArea; }
    /** Does nothing from an empty half. */
    void StartCascade (EChannelArea, int row);
    /** Down to the row at y within the list, which scrolls along. */
    void HandleCascade (int y);
    void EndCascade();
    bool IsCascading (EChannelArea, int row) const;
    /** What the row will get; both stay as they are for a row that keeps its own. */
    void GetCascadingRouteInfo (int row, int& device, juce::String& name) const;

    /** Opens it for typing; nothing happens at an end of the list. */
    void EditName (EChannelArea, int row);

    bool CanMovePopoverSelection (Rack_Popover*, EPopoverSelDir);
    void MovePopoverSelection (Rack_Popover*, EPopoverSelDir);

    //==================================================================================================================
    int getNumRows() override;
    juce::Component* refreshComponentForRow (int row, bool selected, juce::Component* existing) override;
    void paintListBoxItem (int, juce::Graphics&, int, int, bool) override {}
    void paint (juce::Graphics&) override;
    /** What is behind the rows. */
    static void PaintBackground (juce::Graphics&, juce::Rectangle<int> area);

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void NumRoutesChanged (EChannelArea) override;
    void RouteTypeChanged (EChannelArea, int) override;
    void DeviceListChanged() override;
    void DeviceOnlineChanged (int) override;

private:
    /** A channel of a unit, to which a route can be bound. */
    struct DeviceRoute
    {
        int device, route;
    };

    /** The channels behind the one that the row has, through all units that are online. */
    std::vector<DeviceRoute> findFollowing (int row, int count);

    /** The row that shows a route, -1 for none. */
    int findRow (EChannelArea, int route) const;
    void repaintRows();

    std::vector<int> listedOutputs; ///< those that the computer sees
    bool cascadeMode = false;
    EChannelArea cascadeArea = kNoArea;
    int cascadeStart = -1;            ///< rows
    std::vector<DeviceRoute> cascade; ///< what the rows behind the first will get
};
