#pragma once

#include "client/MxClnt_Types.h"
#include "widgets/Rack_ListBox.h"
#include "widgets/Rack_Popover.h"
#include "window/Rack_MixerListener.h"

class Rack_StaticText;

/** The units to which a route of the computer's sound device can lead, drawn as in the list of units. */
class Rack_CoreAudioDeviceList : public Rack_ListBox
{
public:
    /** The row's unit stands at its place in the second list; -1 for "NONE". */
    Rack_CoreAudioDeviceList (Rack_Window&, Rack_ListOwner&, std::vector<juce::String>& names,
                              const std::vector<int>& units);

    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool selected) override;

private:
    const std::vector<int>& units;
};

/** Binds one input or output of the computer's sound device to one of a unit: first the unit, then the kind of
    connector, then the connector. */
class Rack_CoreAudioPopover : public Rack_Popover, public Rack_MixerListener, public Rack_ListOwner
{
public:
    static Rack_CoreAudioPopover* show (Rack_Window&, juce::Component* source, EChannelArea, int route,
                                        Rack_PopoverListener*);

    Rack_CoreAudioPopover (Rack_Window&, EChannelArea, int route, Rack_PopoverListener*);
    ~Rack_CoreAudioPopover() override;

    void SetChannelArea (EChannelArea);
    EChannelArea GetArea() const { return area; }
    void SetRoute (int);
    int GetRoute() const { return route; }

    /** What a kind of connector is called. Some cue outputs are line outputs on some types of units. */
    static juce::String GetIOTypeDisplayString (const juce::String& rawType, const juce::String& deviceType,
                                                const juce::String& routeName);

    void resized() override;
    void UpdateGUI() override;
    void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) override;
    void selectedRowTaken (Rack_ListBox* list) override { selectedRowsChanged (list, false); }
    bool listKeyPressed (Rack_ListBox*, const juce::KeyPress&) override;
    bool shouldShowRevealIcon (Rack_ListBox*, int row) override;

    void RegisterMixerCallbackMethods() override;
    void RouteNameChanged (EChannelArea, int) override;
    void RouteNameChangedIndirectly (EChannelArea, int) override;
    void RouteTypeChanged (EChannelArea, int) override;
    void RouteHwIDChanged (EChannelArea, int) override;
    void RouteIndexChanged (EChannelArea, int) override;
    void DeviceListChanged() override;
    void DeviceOnlineChanged (int) override;

private:
    struct Binding
    {
        long long hwID;
        juce::String type;
        int index;

        bool operator== (const Binding& o) const
        {
            return hwID == o.hwID && type == o.type && index == o.index;
        }
    };

    Rack_StaticText* addTitle (const juce::String& text, bool isColumn);
    Binding getBinding();
    Binding getDeviceBinding (int deviceRoute);
    juce::String getDeviceRouteType (int deviceRoute);
    void findSelection();
    void updateDevices();
    void updateTypes();
    void updateRoutes();
    void chooseRoute (const Binding&);
    void routeChanged (int changedRoute);

    EChannelArea area;
    int route;
    int selectedUnit = -1;
    juce::String chosenType;
    bool updating = false;

    std::vector<juce::String> deviceNames, types, routeNames;
    std::vector<int> units;
    std::vector<Binding> bindings;
    std::map<std::pair<EChannelArea, int>, juce::String> indirectRenames;

    Rack_Background* listsBackground;
    Rack_StaticText *title, *deviceTitle, *typeTitle, *routeTitle;
    Rack_Background *divider, *typeDivider, *routeDivider;
    Rack_ListBox *deviceList, *typeList, *routeList;
};
