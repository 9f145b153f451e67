/*
 * Shows three lists that depend on each other from left to right, and writes the choice to the
 * mixer as a binding of hardware ID, type and index. UpdateGUI() reads the route's binding back,
 * derives unit and type from it and refills the lists in that order. Choosing a unit or type
 * refills the lists to its right; choosing a connector goes through chooseRoute(). The flag
 * updating keeps selections made by code, and mixer callbacks during a change, from starting
 * another round.
 */
#include "settings/Rack_CoreAudioPopover.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "platform/app/ZTCapitals.h"
#include "settings/DeviceTypes.h"
#include "settings/Rack_OrderedDevice.h"
#include "widgets/Rack_CalloutBoxHeader.h"
#include "window/Rack_Window.h"
#include "window/ZTKeys.h"

namespace
{
constexpr int panelWidth = 522, panelHeight = 360, deviceRowHeight = 60;

/** A unit's colour, the same in every view. */
juce::String getListBackground (int unit)
{
    // Four colours repeat: units 0 and 4 both get "Device-A-Settings-Background", unit 5 gets B.
    return unit < 0 ? "No-Device-Settings-Background"
                    : "Device-" + juce::String::charToString ((juce::juce_wchar) ('A' + unit % 4))
                          + "-Settings-Background";
}

// Gives -1 when nothing matches, which the callers pass on as the row to select.
template <typename T>
int indexOf (const std::vector<T>& all, const T& one)
{
    const auto found = std::find (all.begin(), all.end(), one);
    return found == all.end() ? -1 : (int) (found - all.begin());
}
} // namespace

// The list keeps a reference to units, so the owner's vector must outlive it and stay as long as
// the names.
Rack_CoreAudioDeviceList::Rack_CoreAudioDeviceList (Rack_Window& window, Rack_ListOwner& owner,
                                                    std::vector<juce::String>& names,
                                                    const std::vector<int>& u)
    : Rack_ListBox (window, owner, names), units (u)
{
    setRowHeight (deviceRowHeight);
    SetListBackgroundID ("Blank-Background");
}

void Rack_CoreAudioDeviceList::paintListBoxItem (int row, juce::Graphics& g, int width, int height,
                                                 bool selected)
{
    // The row is checked against the number of rows before it indexes units.
    if (row < getNumRows())
        Rack_OrderedDevice::PaintDevice (*Rack_ApplicationRef (*GetWindow()).GetMixer(), g, { width, height },
                                         units[(size_t) row], selected, GetDisplayedText (row));
}

//======================================================================================================================
Rack_CoreAudioPopover* Rack_CoreAudioPopover::show (Rack_Window& window, juce::Component* source,
                                                    EChannelArea area, int route,
                                                    Rack_PopoverListener* listener)
{
    auto* popover = new Rack_CoreAudioPopover (window, area, route, listener);
    // Fills the lists before the popover is shown.
    popover->UpdateGUI();
    popover->_show (source, kAnchorBottom);
    return popover;
}

Rack_CoreAudioPopover::Rack_CoreAudioPopover (Rack_Window& window, EChannelArea a, int r,
                                              Rack_PopoverListener* l)
    : Rack_Popover (window, l), Rack_MixerListener (window), area (a), route (r)
{
    const auto addPlate = [this] (const char* record)
    {
        auto* plate = new Rack_Background (record);
        addAndMakeVisible (plate);
        return plate;
    };
    const auto addList = [this] (Rack_ListBox* list)
    {
        addAndMakeVisible (list);
        return list;
    };

    // Added first, so that it lies behind the lists added later.
    listsBackground = addPlate ("Device-Settings-Background");
    title = addTitle ({}, false);
    divider = addPlate ("Horizontal-Divider");
    AddLeftButton();
    AddRightButton();
    AddUpButton();
    AddDownButton();
    AddCloseButton();
    deviceTitle = addTitle ("DEVICE", true);
    typeTitle = addTitle ("TYPE", true);
    routeTitle = addTitle ({}, true);
    typeDivider = addPlate ("Vertical-Divider");
    routeDivider = addPlate ("Vertical-Divider");
    // The lists receive this object's vectors by reference; the update methods change those
    // vectors in place and then call ShowRows().
    deviceList = addList (new Rack_CoreAudioDeviceList (window, *this, deviceNames, units));
    typeList = addList (new Rack_ListBox (window, *this, types));
    routeList = addList (new Rack_ListBox (window, *this, routeNames));
    focusTarget = routeList;
    setSize (panelWidth, panelHeight);
}

// Done in the destructor's body because the members, the vectors among them, are destroyed before
// the base classes.
Rack_CoreAudioPopover::~Rack_CoreAudioPopover() { deleteAllChildren(); } // the lists show this object's texts

Rack_StaticText* Rack_CoreAudioPopover::addTitle (const juce::String& text, bool isColumn)
{
    auto* header = new Rack_CalloutBoxHeader (text);
    header->SetButtonInfoID ("Blank");
    header->SetFontInfoID (isColumn ? "Popover-List-Header" : "Dialog-Header-Font");
    addAndMakeVisible (header);
    return header;
}

void Rack_CoreAudioPopover::SetChannelArea (EChannelArea newArea)
{
    area = newArea;
    UpdateGUI();
    // The noted names belong to the last choice for the previous route; if kept, the next
    // chooseRoute() would put them back.
    indirectRenames.clear();
}

void Rack_CoreAudioPopover::SetRoute (int newRoute)
{
    route = newRoute;
    UpdateGUI();
    indirectRenames.clear();
}

//======================================================================================================================
juce::String Rack_CoreAudioPopover::GetIOTypeDisplayString (const juce::String& rawType,
                                                            const juce::String& deviceType,
                                                            const juce::String& routeName)
{
    // Several raw types share one label: routes of "MicLine" and "Line" both appear under
    // "ANALOG".
    static const std::map<juce::String, juce::String> names{
        { "MicLineHiZ", "ANALOG" }, { "MicLine", "ANALOG" },   { "Line", "ANALOG" }, { "SPDIF", "DIGITAL" },
        { "AESEBU", "DIGITAL" },    { "CtrlRoom", "MONITOR" }, { "Aux", "MONITOR" },
    };
    // Cue outputs depend on unit and name: one whose name contains "line", in any capitals, is
    // "ANALOG" on a type with line cues, and "MONITOR" elsewhere.
    if (rawType == "Cue")
        return DeviceTypes::hasLineCues (DeviceTypes::find (deviceType))
                       && routeName.toUpperCase().contains ("LINE")
                   ? "ANALOG"
                   : "MONITOR";

    // A type that isn't in the table is shown by its own name, passed through ZTCapitals().
    const auto found = names.find (rawType);
    return found != names.end() ? found->second : ZTCapitals (rawType);
}

Rack_CoreAudioPopover::Binding Rack_CoreAudioPopover::getBinding()
{
    const auto& mixer = *GetMixer();
    return { mixer.GetRouteHwID (area, route), mixer.GetRouteType (area, route),
             mixer.GetRouteIndex (area, route) };
}

// Needs a selected unit; the loops that call it don't run while selectedUnit is -1.
Rack_CoreAudioPopover::Binding Rack_CoreAudioPopover::getDeviceBinding (int deviceRoute)
{
    const auto& mixer = *GetMixer();
    return { mixer.GetDeviceHwID (selectedUnit), mixer.GetDeviceRouteType (selectedUnit, area, deviceRoute),
             mixer.GetDeviceRouteIndex (selectedUnit, area, deviceRoute) };
}

juce::String Rack_CoreAudioPopover::getDeviceRouteType (int deviceRoute)
{
    const auto& mixer = *GetMixer();
    return GetIOTypeDisplayString (mixer.GetDeviceRouteType (selectedUnit, area, deviceRoute),
                                   mixer.GetDeviceType (selectedUnit),
                                   mixer.GetDeviceRouteName (selectedUnit, area, deviceRoute));
}

void Rack_CoreAudioPopover::findSelection()
{
    auto& mixer = *GetMixer();
    const auto binding = getBinding();

    // Only units online are compared, so a route bound to an offline unit leaves -1 and shows as
    // "NONE".
    selectedUnit = -1;
    for (int unit = 0; unit < mixer.GetNumDevices(); ++unit)
        if (mixer.IsDeviceOnline (unit) && mixer.GetDeviceHwID (unit) == binding.hwID)
            selectedUnit = unit;

    // Finds which of the unit's routes has the same ID, type and index. Without a match chosenType
    // keeps its previous value, and updateTypes() looks for that.
    for (int i = 0; selectedUnit >= 0 && i < GetMixerPaths()->GetNumDeviceRoutes (selectedUnit, area); ++i)
        if (getDeviceBinding (i) == binding)
        {
            // This is the displayed label, not the raw type; updateTypes() and updateRoutes()
            // compare labels too.
            chosenType = getDeviceRouteType (i);
            return;
        }
}

void Rack_CoreAudioPopover::UpdateGUI()
{
    // Restores the former value on leaving, so selections set while filling are ignored by
    // selectedRowsChanged().
    const juce::ScopedValueSetter<bool> scope (updating, true);
    const juce::String direction = area == kAreaInput ? "INPUT" : "OUTPUT";
    routeTitle->SetButtonText (direction);
    // Routes count from 0 but are shown from 1: input route 0 is titled "INPUT 1".
    title->SetButtonText (direction + " " + juce::String (route + 1));

    // Has to come first, since the three updates read the selectedUnit and chosenType that it
    // sets.
    findSelection();
    updateDevices();
    updateTypes();
    updateRoutes();
    Rack_Popover::UpdateGUI();
    repaint();
}

void Rack_CoreAudioPopover::updateDevices()
{
    auto& mixer = *GetMixer();
    deviceNames = { "NONE" };
    // Row 0 stands for no unit. Offline units are left out, so rows and unit numbers differ: if
    // only unit 2 is online, row 1 is unit 2.
    units = { -1 };
    for (int unit = 0; unit < mixer.GetNumDevices(); ++unit)
        if (mixer.IsDeviceOnline (unit))
        {
            deviceNames.push_back (mixer.GetDeviceName (unit));
            units.push_back (unit);
        }
    deviceList->ShowRows (std::max (0, indexOf (units, selectedUnit)));
}

void Rack_CoreAudioPopover::updateTypes()
{
    // What nobody can plug anything into.
    const juce::StringArray hidden{ "LLMDISK", "NONE" };

    types.clear();
    // Without a unit the loop ends at once and the list stays empty. Labels keep the order in
    // which they first occur, and repeated ones are dropped.
    for (int i = 0; selectedUnit >= 0 && i < GetMixerPaths()->GetNumDeviceRoutes (selectedUnit, area); ++i)
        if (const auto type = getDeviceRouteType (i); ! hidden.contains (type) && indexOf (types, type) < 0)
            types.push_back (type);

    typeList->SetListBackgroundID (getListBackground (selectedUnit));
    typeList->ShowRows (indexOf (types, chosenType));
}

void Rack_CoreAudioPopover::updateRoutes()
{
    // Names and bindings are filled side by side, so that a chosen row leads straight to its
    // binding.
    routeNames.clear();
    bindings.clear();
    for (int i = 0; selectedUnit >= 0 && i < GetMixerPaths()->GetNumDeviceRoutes (selectedUnit, area); ++i)
        if (getDeviceRouteType (i) == chosenType)
        {
            routeNames.push_back (GetMixer()->GetDeviceRouteName (selectedUnit, area, i));
            bindings.push_back (getDeviceBinding (i));
        }

    routeList->SetListBackgroundID (getListBackground (selectedUnit));
    // The current route is marked only if it is among those listed; under another unit or type the
    // index is -1.
    routeList->ShowRows (indexOf (bindings, getBinding()));
}

//======================================================================================================================
void Rack_CoreAudioPopover::selectedRowsChanged (Rack_ListBox* list, bool byKeyboard)
{
    const int row = list->getSelectedRow();
    // Ignores selections made by code and the loss of a selection.
    if (updating || row < 0)
        return;

    if (list == routeList)
    {
        // Passes a copy, because chooseRoute() ends in UpdateGUI(), which clears bindings. Moving
        // through the connectors by keyboard binds nothing until selectedRowTaken() calls here
        // with false.
        if (! byKeyboard)
            chooseRoute (Binding (bindings[(size_t) row]));
        return;
    }

    {
        const juce::ScopedValueSetter<bool> scope (updating, true);
        if (list == deviceList)
        {
            selectedUnit = units[(size_t) row];
            // Runs before updateRoutes() and leaves chosenType alone, so the kind of connector
            // carries over to a new unit that has it; otherwise no routes are listed until a type
            // is chosen.
            updateTypes();
        }
        else
        {
            chosenType = types[(size_t) row];
        }
        updateRoutes();
    }
    // "NONE" is the one choice outside the connector list that changes the mixer. The guard above
    // has ended by now, so callbacks from this change can refresh the lists.
    if (selectedUnit < 0 && ! byKeyboard)
        GetMixer()->ClearRoute (area, route);
}

void Rack_CoreAudioPopover::chooseRoute (const Binding& binding)
{
    auto& mixer = *GetMixer();
    {
        // Each of these changes is told at once, and would fill the lists anew.
        const juce::ScopedValueSetter<bool> scope (updating, true);
        // Lives until the block ends, so it spans the restored names as well as the four changes
        // below.
        const MxClnt_StRecordUndo oneStep (mixer);

        // What the last choice has renamed gets its name back.
        for (const auto& [place, name] : std::exchange (indirectRenames, {}))
            mixer.MxClnt_SystemData::SetRouteName (place.first, place.second, name);

        // The map was emptied by std::exchange before the loop, and RouteNameChangedIndirectly()
        // isn't held back by updating, so renames reported from here on are noted for the next
        // choice.
        mixer.SetRouteHwID (area, route, binding.hwID);
        mixer.SetRouteType (area, route, binding.type);
        mixer.SetRouteIndex (area, route, binding.index);
        mixer.SetRouteName (area, route, {});
    }
    // Callbacks were ignored above, so this one refresh shows the result of all the changes.
    UpdateGUI();
}

bool Rack_CoreAudioPopover::listKeyPressed (Rack_ListBox* list, const juce::KeyPress& key)
{
    const bool isLeft = key.isKeyCode (juce::KeyPress::leftKey),
               isRight = key.isKeyCode (juce::KeyPress::rightKey);
    // Equal flags mean that neither arrow was pressed; such keys are left to others.
    if (! ZTKeys::isNone (key.getModifiers()) || isLeft == isRight)
        return false;

    Rack_ListBox* const columns[] = { deviceList, typeList, routeList };
    // From the type list, column 1, right gives 2 and left gives 0. Left from the units gives -1
    // and is refused below, so the focus doesn't wrap round.
    const int column = (int) (std::find (columns, columns + 3, list) - columns) + (isRight ? 1 : -1);
    if (column < 0 || column > 2)
        return false;

    columns[column]->grabKeyboardFocus();
    return true;
}

bool Rack_CoreAudioPopover::shouldShowRevealIcon (Rack_ListBox* list, int) { return list == typeList; }

//======================================================================================================================
void Rack_CoreAudioPopover::RegisterMixerCallbackMethods()
{
    for (const auto selector :
         { kRouteNameChanged, kRouteNameChangedIndirectly, kRouteTypeChanged, kRouteHwIDChanged,
           kRouteIndexChanged, kDeviceListChanged, kDeviceOnlineChanged })
        RegisterMixerCallback (selector);
}

void Rack_CoreAudioPopover::routeChanged (int changedRoute)
{
    // The area isn't compared, so a change to the same route number in the other area refreshes as
    // well. During chooseRoute() updating is set, and its final UpdateGUI() does the work instead.
    if (changedRoute == route && ! updating)
        UpdateGUI();
}

void Rack_CoreAudioPopover::RouteNameChanged (EChannelArea, int r) { routeChanged (r); }
void Rack_CoreAudioPopover::RouteTypeChanged (EChannelArea, int r) { routeChanged (r); }
void Rack_CoreAudioPopover::RouteHwIDChanged (EChannelArea, int r) { routeChanged (r); }
void Rack_CoreAudioPopover::RouteIndexChanged (EChannelArea, int r) { routeChanged (r); }

/** Nothing can be chosen of a unit that has gone. */
void Rack_CoreAudioPopover::DeviceListChanged() { routeChanged (route); }
// Passing the popover's own route makes the test in routeChanged() pass for whichever unit
// changed.
void Rack_CoreAudioPopover::DeviceOnlineChanged (int) { routeChanged (route); }

void Rack_CoreAudioPopover::RouteNameChangedIndirectly (EChannelArea changedArea, int changedRoute)
{
    // Keyed by area and route, so a second report for the same route replaces the first.
    indirectRenames[{ changedArea, changedRoute }] = GetMixer()->GetRouteName (changedArea, changedRoute);
}

void Rack_CoreAudioPopover::resized()
{
    Rack_Popover::resized();

    // The unit column is fixed and the other two share the rest: at a width of 522, b is 159.
    const int width = getWidth(), height = getHeight(), b = (width - 204) / 2;
    title->setBounds (160, 0, width - 200, 40);
    divider->setBounds (0, 39, width, 2);
    deviceTitle->setBounds (4, 40, 200, 25);
    deviceList->setBounds (4, 65, 200, height - 69);
    typeDivider->setBounds (203, 40, 2, 25);
    typeTitle->setBounds (204, 40, b, 25);
    typeList->setBounds (204, 65, b + 1, height - 69);
    routeDivider->setBounds (b + 204, 40, 2, 25);
    routeTitle->setBounds (b + 206, 40, b, 25);
    routeList->setBounds (b + 206, 65, b - 6, height - 69);
    // Comes last, as it takes its bounds from the lists: at 522 by 360 it runs from 4 to 518
    // across and from 65 to 356 down, covering the gaps between columns.
    listsBackground->setBounds (deviceList->getBounds().getUnion (routeList->getBounds()));
}
