/*
 * Lists input and output routes side by side, and lets a drag bind a run of routes to consecutive
 * channels of the units. An input's row is its route number, whereas outputs go through
 * listedOutputs, which leaves out the hidden type; GetRoute() and findRow() translate. A drag runs
 * through StartCascade(), HandleCascade() and EndCascade(): until the last of them, the cascade is
 * a mere plan that the rows paint, and only then is it written to the mixer. Callbacks from the
 * mixer rebuild the rows or drop the plan.
 */
#include "monitor/Rack_RoutesListBox.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "monitor/Rack_RoutesListBoxRow.h"
#include "paint/Rack_Background.h"
#include "paint/Rack_LookAndFeel.h"
#include "settings/Rack_CoreAudioPopover.h"

/** The type of the routes between engine and driver, which the computer never sees. */
static const char* const hiddenType = "LLMDisk";
static constexpr int scrollPauseMs = 100; ///< between two steps, while a cascade is drawn beyond what shows

Rack_RoutesListBox::Rack_RoutesListBox (Rack_Window& window)
    : juce::ListBox ({}, nullptr), Rack_Refs (window), Rack_MixerListener (window)
{
    setModel (this); // which exists only now
    setOutlineThickness (0);
    setColour (juce::ListBox::backgroundColourId, juce::Colours::transparentBlack);
    setColour (juce::ListBox::outlineColourId, juce::Colours::transparentBlack);
    setRowHeight (40);
    setLookAndFeel (GetRackLookAndFeel());
    // Fills listedOutputs, on which the number of rows depends.
    SelectionChanged();
}

Rack_RoutesListBox::~Rack_RoutesListBox()
{
    // Bases are destroyed in reverse order, the model before the ListBox, which therefore has to
    // let go of it here.
    setModel (nullptr);
    setLookAndFeel (nullptr);
}

void Rack_RoutesListBox::SelectionChanged()
{
    // If route 1 of outputs 0 to 3 is hidden, this becomes 0, 2, 3, and row 1 shows route 2.
    listedOutputs.clear();
    for (int i = 0; i < GetMixer()->GetNumRoutes (kAreaOutput); ++i)
        if (GetMixer()->GetRouteType (kAreaOutput, i) != hiddenType)
            listedOutputs.push_back (i);
    updateContent();
    repaint();
}

int Rack_RoutesListBox::GetRoute (EChannelArea area, int row) const
{
    if (area == kAreaOutput)
        return juce::isPositiveAndBelow (row, (int) listedOutputs.size()) ? listedOutputs[size_t (row)] : -1;
    // Inputs need no table, just a check of the range. The cast is there because GetMixer() isn't
    // const; nothing is changed through it.
    return juce::isPositiveAndBelow (row,
                                     const_cast<Rack_RoutesListBox*> (this)->GetMixer()->GetNumRoutes (area))
               ? row
               : -1;
}

int Rack_RoutesListBox::findRow (EChannelArea area, int route) const
{
    // An input route comes back unchecked, as its number is the row.
    if (area != kAreaOutput)
        return route;
    const auto found = std::find (listedOutputs.begin(), listedOutputs.end(), route);
    return found != listedOutputs.end() ? int (found - listedOutputs.begin()) : -1;
}

//======================================================================================================================

int Rack_RoutesListBox::getNumRows()
{
    // The longer side decides. With 8 inputs and 6 listed outputs there are 8 rows, and GetRoute()
    // gives -1 for the outputs of the last two.
    return juce::jmax (GetMixer()->GetNumRoutes (kAreaInput), (int) listedOutputs.size());
}

juce::Component* Rack_RoutesListBox::refreshComponentForRow (int row, bool selected,
                                                             juce::Component* existing)
{
    // JUCE leaves it to this method to delete a component that it doesn't return. Holding it here
    // covers each way out, also when a new row takes its place below.
    std::unique_ptr<juce::Component> component (existing);
    // A row that scrolls off may be the one where the mouse button is held.
    if (! juce::isPositiveAndBelow (row, getNumRows()) && (existing == nullptr || cascadeArea == kNoArea))
        return nullptr;
    if (auto* used = dynamic_cast<Rack_RoutesListBoxRow*> (existing))
        used->Update (row, selected);
    else
        component = std::make_unique<Rack_RoutesListBoxRow> (*GetWindow(), *this, row, selected);
    return component.release();
}

void Rack_RoutesListBox::paint (juce::Graphics& g) { PaintBackground (g, getLocalBounds()); }

void Rack_RoutesListBox::PaintBackground (juce::Graphics& g, juce::Rectangle<int> area)
{
    Rack_Background ("Device-Settings-Background").PaintBackground (g, area, 1.0f);
}

//======================================================================================================================

/** The rows keep their pictures: each has to be told. */
void Rack_RoutesListBox::repaintRows()
{
    // A row without a component has no picture to renew.
    for (int row = 0; row < getNumRows(); ++row)
        if (auto* shown = getComponentForRowNumber (row))
            shown->repaint();
}

void Rack_RoutesListBox::SetCascade (bool on)
{
    cascadeMode = on;
    // The mode shows in the numbers, which are lit while they wait for a drag.
    repaintRows();
}

void Rack_RoutesListBox::StartCascade (EChannelArea area, int row)
{
    if (GetRoute (area, row) < 0)
        return;
    cascadeArea = area;
    cascadeStart = row;
    cascade.clear();
    // Repeats the drag events even while the mouse stands still, so that the list goes on
    // scrolling when it is held below the edge.
    beginDragAutoRepeat (scrollPauseMs);
    repaintRows();
}

void Rack_RoutesListBox::HandleCascade (int y)
{
    // y counts from the top of what shows, so the scrolled part is added: y = 90 with 200 scrolled
    // away gives 290 / 40, which is row 7. Below the end, the last row counts.
    int last = juce::jmin ((y + getViewport()->getViewPositionY()) / getRowHeight(), getNumRows() - 1);
    if (cascadeArea == kNoArea || last <= cascadeStart)
        return;
    // Goes back over empty halves: with 6 listed outputs, a drag to row 7 ends at row 5.
    while (last > cascadeStart && GetRoute (cascadeArea, last) < 0)
        --last;
    // Planned anew from the first row each time, not added to. From row 2 to row 5 the count is 3,
    // for rows 3, 4 and 5.
    cascade = findFollowing (cascadeStart, last - cascadeStart);
    scrollToEnsureRowIsOnscreen (last);
    repaintRows();
}

// Walks through the channels of the units online, in order, until it meets the one that the row's
// route is bound to, and collects those behind it, on into the next unit. If the route has the
// last channel but one of a unit, a count of 3 gives the last one and the first two of the next
// unit. The result is shorter when the channels run out.
std::vector<Rack_RoutesListBox::DeviceRoute> Rack_RoutesListBox::findFollowing (int row, int count)
{
    auto& mixer = *GetMixer();
    const int start = GetRoute (cascadeArea, row);
    const auto startType = mixer.GetRouteType (cascadeArea, start);
    const auto startUnit = mixer.GetRouteHwID (cascadeArea, start);
    const int startIndex = mixer.GetRouteIndex (cascadeArea, start);

    std::vector<DeviceRoute> following;
    bool found = false;
    for (int device = 0; device < mixer.GetNumDevices(); ++device)
    {
        if (! mixer.IsDeviceOnline (device))
            continue;
        for (int i = 0; i < GetMixerPaths()->GetNumDeviceRoutes (device, cascadeArea); ++i)
        {
            const auto type = mixer.GetDeviceRouteType (device, cascadeArea, i);
            // These are skipped before the comparison as well, so a first route whose own channel
            // is inactive or unnamed gives an empty result.
            if (! mixer.GetDeviceRouteActive (device, cascadeArea, i) || type == hiddenType
                || mixer.GetDeviceRouteName (device, cascadeArea, i).isEmpty())
                continue;
            if ((int) following.size() >= count)
                return following;
            // The channel that matches stays with the first row and isn't collected.
            if (found)
                following.push_back ({ device, i });
            else
                found = mixer.GetDeviceHwID (device) == startUnit && type == startType
                        && mixer.GetDeviceRouteIndex (device, cascadeArea, i) == startIndex;
        }
    }
    return following;
}

void Rack_RoutesListBox::EndCascade()
{
    auto& mixer = *GetMixer();
    // The plan moves into locals before anything is written: a callback from the mixer meanwhile
    // can neither empty it under the loop nor find a drag still going on.
    const auto area = std::exchange (cascadeArea, kNoArea);
    const int start = std::exchange (cascadeStart, -1);
    const auto channels = std::exchange (cascade, {});
    // A mouse button released after a plain click comes here too, with nothing planned and so
    // nothing to write.
    if (! channels.empty())
    {
        // Lives through the whole loop, so that the drag is undone as one step and not value by
        // value.
        const MxClnt_StRecordUndo oneStep (mixer);
        for (size_t i = 0; i < channels.size(); ++i)
        {
            const auto [device, channel] = channels[i];
            // The first entry belongs to the row below the start: with a start of 2, i = 0 is row
            // 3.
            const int route = GetRoute (area, start + 1 + (int) i);
            if (route < 0)
                break;
            // Unit, type and index together are the binding, the same three that findFollowing()
            // compares. The name is copied along with them.
            mixer.SetRouteHwID (area, route, mixer.GetDeviceHwID (device));
            mixer.SetRouteType (area, route, mixer.GetDeviceRouteType (device, area, channel));
            mixer.SetRouteIndex (area, route, mixer.GetDeviceRouteIndex (device, area, channel));
            mixer.SetRouteName (area, route, mixer.GetDeviceRouteName (device, area, channel));
        }
    }
    repaintRows();
}

bool Rack_RoutesListBox::IsCascading (EChannelArea area, int row) const
{
    // Includes the first row, although that keeps its channel: a start of 2 with 3 channels
    // planned covers rows 2 to 5.
    return cascadeMode && area == cascadeArea && row >= cascadeStart
           && row <= cascadeStart + (int) cascade.size();
}

void Rack_RoutesListBox::GetCascadingRouteInfo (int row, int& device, juce::String& name) const
{
    // For a start of 2, row 3 has place 0, while row 2 gets -1 and so leaves both arguments alone.
    const int place = row - cascadeStart - 1;
    if (! juce::isPositiveAndBelow (place, (int) cascade.size()))
        return;
    device = cascade[size_t (place)].device;
    name = const_cast<Rack_RoutesListBox*> (this)->GetMixer()->GetDeviceRouteName (
        device, cascadeArea, cascade[size_t (place)].route);
}

//======================================================================================================================

void Rack_RoutesListBox::EditName (EChannelArea area, int row)
{
    if (GetRoute (area, row) < 0)
        return;
    // Only a row that shows has a component, so the list scrolls before it asks for one.
    scrollToEnsureRowIsOnscreen (row);
    if (auto* shown = dynamic_cast<Rack_RoutesListBoxRow*> (getComponentForRowNumber (row)))
        shown->EditName (area);
}

bool Rack_RoutesListBox::CanMovePopoverSelection (Rack_Popover* popover, EPopoverSelDir direction)
{
    // A null popover ends here too, since the cast then gives null.
    const auto* routes = dynamic_cast<Rack_CoreAudioPopover*> (popover);
    if (routes == nullptr)
        return false;
    const int row = findRow (routes->GetArea(), routes->GetRoute());
    // Left and right keep the row and change the area, up and down the other way round. Each needs
    // a route at its target.
    switch (direction)
    {
        case kPopoverSelectLeft:
            return routes->GetArea() == kAreaOutput && GetRoute (kAreaInput, row) >= 0;
        case kPopoverSelectRight:
            return routes->GetArea() == kAreaInput && GetRoute (kAreaOutput, row) >= 0;
        case kPopoverSelectUp:
            return GetRoute (routes->GetArea(), row - 1) >= 0;
        case kPopoverSelectDown:
            return GetRoute (routes->GetArea(), row + 1) >= 0;
    }
    return false;
}

void Rack_RoutesListBox::MovePopoverSelection (Rack_Popover* popover, EPopoverSelDir direction)
{
    // This also proves the type of the popover, without which the cast to a reference below would
    // throw.
    if (! CanMovePopoverSelection (popover, direction))
        return;

    auto& routes = dynamic_cast<Rack_CoreAudioPopover&> (*popover);
    // Found while the popover still has its old area, since the same number may stand in another
    // row there. With output 1 hidden, moving right from input 2 in row 2 leads to output 3.
    int row = findRow (routes.GetArea(), routes.GetRoute());
    row += direction == kPopoverSelectUp ? -1 : direction == kPopoverSelectDown ? 1 : 0;
    const auto area = direction == kPopoverSelectLeft    ? kAreaInput
                      : direction == kPopoverSelectRight ? kAreaOutput
                                                         : routes.GetArea();
    if (area != routes.GetArea())
        routes.SetChannelArea (area);
    if (GetRoute (area, row) != routes.GetRoute())
        routes.SetRoute (GetRoute (area, row));

    // Scrolls first, so that the row has a component, which then ties the popover to its own
    // anchor.
    scrollToEnsureRowIsOnscreen (row);
    if (auto* shown = dynamic_cast<Rack_RoutesListBoxRow*> (getComponentForRowNumber (row)))
        shown->SetPopover (popover);
}

//======================================================================================================================

void Rack_RoutesListBox::RegisterMixerCallbackMethods()
{
    // Just what can change the rows there are or the planned channels. The rows listen themselves
    // for names and the like.
    for (const auto selector :
         { kNumRoutesChanged, kRouteTypeChanged, kDeviceListChanged, kDeviceOnlineChanged })
        RegisterMixerCallback (selector);
}

void Rack_RoutesListBox::NumRoutesChanged (EChannelArea) { SelectionChanged(); }
// A new type can hide an output or bring it back.
void Rack_RoutesListBox::RouteTypeChanged (EChannelArea, int) { SelectionChanged(); }

/** What a drag was about to give may be another unit's now. */
void Rack_RoutesListBox::DeviceListChanged()
{
    // The drag itself goes on, and its next step plans anew.
    cascade.clear();
    repaintRows();
}

void Rack_RoutesListBox::DeviceOnlineChanged (int) { DeviceListChanged(); }
