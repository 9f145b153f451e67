/*
 * Draws one row of the routes list, an input half and an output half, and takes the clicks, drags
 * and typing on them. It stores its row number but no route: whenever it paints or updates, it
 * looks up the route and asks the mixer for the rest, so the same component can serve another row
 * after Update(). Drags on the numbers go to the list, which holds the cascade, and other clicks
 * open a popover for their half. Changes in the mixer come in as callbacks, which refresh the row
 * if they concern it.
 */
#include "monitor/Rack_RoutesListBoxRow.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "paint/Rack_ButtonInfo.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"
#include "settings/Rack_CoreAudioPopover.h"
#include "widgets/Rack_ComboBox.h"
#include "window/SetShown.h"

// From the left of a half, the number takes 0 to 40, the unit 40 to 135, the channel 135 to 212,
// and the name the rest.
static constexpr int numberWidth = 40, channelLeft = 135, nameLeft = 212;

Rack_RoutesListBoxRow::Rack_RoutesListBoxRow (Rack_Window& window, Rack_RoutesListBox& l, int r, bool s)
    : Rack_Refs (window), Rack_MixerListener (window), list (l), row (r), selected (s)
{
    setBufferedToImage (true); // scrolling moves it, and draws nothing anew
    setOpaque (true);          // which makes moving it a plain copy
    for (auto& half : halves)
    {
        half.name.AddListener (static_cast<Rack_EditTextListener*> (this));
        // Stays invisible until updateHalf() finds a route for it.
        addChildComponent (half.name);
        // Clicks have to pass through to the row, whose mouseDown() opens the popover.
        half.anchor.setInterceptsMouseClicks (false, false);
        addAndMakeVisible (half.anchor); // a popover opens beside what shows
    }
    UpdateGUI();
}

Rack_RoutesListBoxRow::~Rack_RoutesListBoxRow()
{
    // The list may delete a row while somebody types in it; the text is stored, not lost.
    for (auto& half : halves)
        finishEditing (half);
}

void Rack_RoutesListBoxRow::Update (int newRow, bool isSelected)
{
    // Without a change there is nothing to draw, and the buffered picture can stay.
    if (newRow == row && isSelected == selected)
        return;
    // Has to happen before row changes, since commit() finds the route through it and would
    // otherwise rename the wrong one.
    if (newRow != row)
        for (auto& half : halves)
            finishEditing (half);
    row = newRow;
    selected = isSelected;
    UpdateGUI();
}

void Rack_RoutesListBoxRow::UpdateGUI()
{
    for (auto& half : halves)
        updateHalf (half);
    repaint();
}

void Rack_RoutesListBoxRow::updateHalf (Half& half)
{
    const int route = GetRoute (half);
    half.name.setVisible (route >= 0);
    // An empty half has no name field, and nothing to ask the mixer for.
    if (route < 0)
        return;
    const int device = findDevice (half.area, route);
    // Four looks take turns: units 0 to 3 get A to D, and unit 4 gets A again. Without a known
    // unit the ID is empty.
    half.name.SetButtonInfoID (device < 0
                                   ? juce::String()
                                   : "Core-Audio-Text-Edit-Field-"
                                         + juce::String::charToString (juce::juce_wchar ('A' + device % 4)));
    SetShown (half.name, GetMixer()->GetRouteName (half.area, route));
}

void Rack_RoutesListBoxRow::resized()
{
    // An odd width leaves its spare pixel to the output name: at 801 the halves begin at 0 and
    // 400, and that name runs on to 801.
    const int width = getWidth() / 2;
    for (auto& half : halves)
    {
        half.left = half.area == kAreaInput ? 0 : width;
        const int right = half.area == kAreaInput ? width : getWidth();
        // Covers the half except for its number.
        half.anchor.setBounds (half.left + numberWidth, 0, width - numberWidth, getHeight());
        half.name.setBounds (half.left + nameLeft, 0, right - half.left - nameLeft, getHeight());
    }
}

//======================================================================================================================

int Rack_RoutesListBoxRow::findDevice (EChannelArea area, int route)
{
    // The callers take a result below 0 as a unit that isn't there.
    return GetMixer()->GetDeviceIndexFromHwID (GetMixer()->GetRouteHwID (area, route));
}

juce::String Rack_RoutesListBoxRow::findChannelName (EChannelArea area, int route, int device)
{
    auto& mixer = *GetMixer();
    // Index and type have to match together, as a channel is bound by both. A device below 0 ends
    // the loop before the mixer is asked, and the name stays empty.
    for (int i = 0; device >= 0 && i < GetMixerPaths()->GetNumDeviceRoutes (device, area); ++i)
        if (mixer.GetDeviceRouteIndex (device, area, i) == mixer.GetRouteIndex (area, route)
            && mixer.GetDeviceRouteType (device, area, i) == mixer.GetRouteType (area, route))
            return mixer.GetDeviceRouteName (device, area, i);
    return {};
}

void Rack_RoutesListBoxRow::paint (juce::Graphics& g)
{
    // Has to fill the whole row, which has promised to be opaque. An empty half shows nothing
    // else.
    list.PaintBackground (g, getLocalBounds());
    for (const auto& half : halves)
        if (GetRoute (half) >= 0)
            paintHalf (g, half);
}

void Rack_RoutesListBoxRow::paintHalf (juce::Graphics& g, const Half& half)
{
    const int route = GetRoute (half), height = getHeight();
    const bool isCascading = list.IsCascading (half.area, row), hasPopover = popoverArea == half.area;
    const bool lit = hasPopover || isCascading;
    // A route that is about to get a channel is drawn as one in use, whatever its present state.
    const bool active = isCascading || GetMixer()->GetRouteActive (half.area, route);

    int device = findDevice (half.area, route);
    auto channel = findChannelName (half.area, route, device);
    // Replaces unit and channel by those that the drag would give. The row where it began keeps
    // the two found above.
    if (isCascading)
        list.GetCascadingRouteInfo (row, device, channel);

    // As long as a cascade can begin at every number, all of them are lit.
    const bool awaitsCascade = list.IsCascadeMode() && list.GetCascadeArea() == kNoArea;
    auto& skin = *Rack_LookAndFeelMgr::Get();
    // An entry that the skin lacks leaves its part of the row undrawn.
    if (auto* info = skin.GetButtonInfo ("Core-Audio-Channel"))
    {
        const juce::Rectangle<int> cell (half.left, 0, numberWidth, height);
        paintBackground (g, *info, cell, lit || awaitsCascade);
        // Routes count from 0, but the user sees 1 for the first. The number is drawn as active
        // even when its route isn't.
        paintText (g, *info, juce::String (route + 1), cell, lit || awaitsCascade, true);
    }

    static const char* const devices[] = { "Core-Audio-Device-A", "Core-Audio-Device-B",
                                           "Core-Audio-Device-C", "Core-Audio-Device-D" };
    // The same round of four as in updateHalf(), so that the cells match the name field.
    if (auto* info = skin.GetButtonInfo (device < 0 ? "Core-Audio-Device-Offline" : devices[device % 4]))
    {
        // The background runs from 40 to 212, beneath the channel as well, while the unit's name
        // is kept to the part before 135.
        const juce::Rectangle<int> cell (half.left + numberWidth, 0, nameLeft - numberWidth, height);
        const auto name = GetMixer()->GetDeviceName (device);
        paintBackground (g, *info, cell, lit);
        paintText (g, *info, name.isEmpty() ? "OFFLINE" : name,
                   cell.withWidth (channelLeft - numberWidth).reduced (6, 0), lit, active);
    }
    // The channel's text takes its style from the first entry whatever the unit; the unit's own
    // colour already lies beneath it.
    if (auto* info = skin.GetButtonInfo (devices[0]))
    {
        const juce::Rectangle<int> cell (half.left + channelLeft, 0, nameLeft - channelLeft, height);
        paintText (g, *info, channel, cell.reduced (3, 0), lit, active);
        Rack_ComboBox::PaintArrowIcon (g, info, half.left + channelLeft + 81, height + 5);
    }
}

void Rack_RoutesListBoxRow::paintBackground (juce::Graphics& g, const Rack_ButtonInfo& info,
                                             juce::Rectangle<int> cell, bool lit)
{
    // The name goes with the picture into the painter, so both have to be chosen by the same
    // state.
    const auto& name = lit ? info.imgOn : info.imgOff;
    if (auto* image = lit ? info.GetImgOn() : info.GetImgOff())
        Rack_Painter::Get().Draw9SliceImage (g, Rack_Images::GetPaintedName (name, 1.0f), *image, cell.getX(),
                                             cell.getY(), cell.getWidth(), cell.getHeight(),
                                             info.background.retna);
}

/** Routes out of use are paler, in italics. */
void Rack_RoutesListBoxRow::paintText (juce::Graphics& g, const Rack_ButtonInfo& info,
                                       const juce::String& text, juce::Rectangle<int> cell, bool lit,
                                       bool active)
{
    auto font = info.font.GetFont (GetLocalizationMgr()->GetLanguage());
    auto colour = lit ? info.font.colorOn : info.font.colorOff;
    if (! active)
    {
        font.setItalic (true);
        // Replaces the alpha of the colour, and doesn't multiply it.
        colour = colour.withAlpha (info.disabledOpacity);
    }
    g.setFont (font);
    g.setColour (colour);
    GetRackLookAndFeel()->drawText (g, text, cell.getX(), cell.getY(), cell.getWidth(), cell.getHeight(),
                                    juce::Justification::centred, 1);
}

//======================================================================================================================

/** The half where x lies among the numbers, when they are what a drag is about. */
Rack_RoutesListBoxRow::Half* Rack_RoutesListBoxRow::findNumber (int x)
{
    // With halves at 0 and 400, x from 0 to 39 or from 400 to 439 is on a number. The height plays
    // no part, so this still works when a drag has left the row.
    for (auto& half : halves)
        if (x >= half.left && x < half.left + numberWidth)
            return &half;
    return nullptr;
}

void Rack_RoutesListBoxRow::mouseDown (const juce::MouseEvent& e)
{
    // Outside cascade mode a click on a number opens the popover, like one anywhere else in the
    // half. In an empty half neither does anything.
    if (const auto* half = findNumber (e.x); half != nullptr && list.IsCascadeMode())
        list.StartCascade (half->area, row);
    else
        showPopover (halves[e.x < getWidth() / 2 ? 0 : 1]);
}

void Rack_RoutesListBoxRow::mouseDrag (const juce::MouseEvent& e)
{
    // Off the numbers the plan stays as it was until the mouse comes back. If no cascade has
    // begun, HandleCascade() changes nothing.
    if (findNumber (e.x) != nullptr)
        list.HandleCascade (e.getEventRelativeTo (&list).y); // this row may be another one by now
}

void Rack_RoutesListBoxRow::mouseUp (const juce::MouseEvent&) { list.EndCascade(); }

void Rack_RoutesListBoxRow::showPopover (Half& half)
{
    const int route = GetRoute (half);
    if (route < 0)
        return;
    // The row is the listener too: it hears of the closing, which turns the light off, and of
    // moves, which it passes on to the list.
    Rack_CoreAudioPopover::show (*GetWindow(), &half.anchor, half.area, route, this);
    popoverArea = half.area;
    repaint();
}

void Rack_RoutesListBoxRow::SetPopover (Rack_Popover* popover)
{
    // MovePopoverSelection() of the list has set the new area before it calls this, so the popover
    // itself tells which half to light.
    const auto* routes = dynamic_cast<Rack_CoreAudioPopover*> (popover);
    popoverArea = routes != nullptr ? routes->GetArea() : kNoArea;
    repaint();
    for (auto& half : halves)
        if (half.area == popoverArea)
            popover->SetPopoverSelection (&half.anchor, this);
}

void Rack_RoutesListBoxRow::PopoverClosed (Rack_Popover*)
{
    popoverArea = kNoArea;
    repaint();
}

bool Rack_RoutesListBoxRow::CanMovePopoverSelection (Rack_Popover* popover, EPopoverSelDir direction)
{
    // A move may lead to another row, which only the list can find.
    return list.CanMovePopoverSelection (popover, direction);
}

void Rack_RoutesListBoxRow::MovePopoverSelection (Rack_Popover* popover, EPopoverSelDir direction)
{
    list.MovePopoverSelection (popover, direction);
}

//======================================================================================================================

void Rack_RoutesListBoxRow::commit (Half& half, const juce::String& text)
{
    // The route may have gone while somebody was typing; the text is then dropped.
    if (const int route = GetRoute (half); route >= 0)
    {
        const MxClnt_StRecordUndo oneStep (*GetMixer()); // with leaving the default map
        GetMixer()->SetRouteName (half.area, route, text);
        // Shows the name that the mixer has now, which need not be the text as typed.
        half.name.SetText (GetMixer()->GetRouteName (half.area, route));
    }
}

/** What is being typed belongs to the route that the half has shown so far. */
void Rack_RoutesListBoxRow::finishEditing (Half& half)
{
    const auto* editor = half.name.GetCurrentTextEditor();
    if (editor == nullptr)
        return;
    // Copied first, since the editor is gone after the next two steps.
    const auto text = editor->getText();
    half.name.setEnabled (false); // closes the editor
    half.name.setEnabled (true);
    // Opening a field without changing it writes nothing to the mixer and leaves no step to undo.
    if (text != half.name.GetText())
        commit (half, text);
}

void Rack_RoutesListBoxRow::TextWasEdited (Rack_EditText* field)
{
    for (auto& half : halves)
        if (field == &half.name)
            commit (half, field->GetText());
}

bool Rack_RoutesListBoxRow::TabKeyPressed (Rack_EditText* field, bool shift)
{
    // Tab goes one row down and Shift with Tab one up, within the same area.
    for (const auto& half : halves)
        if (field == &half.name)
            list.EditName (half.area, row + (shift ? -1 : 1));
    return true;
}

void Rack_RoutesListBoxRow::EditName (EChannelArea area)
{
    for (auto& half : halves)
        if (half.area == area)
            half.name.GoOnHere (0);
}

//======================================================================================================================

void Rack_RoutesListBoxRow::RegisterMixerCallbackMethods()
{
    // Covers the route, the unit's channel behind it and the unit itself, since a half draws
    // something of each. Every selector here has its method below.
    for (const auto selector :
         { kRouteNameChanged, kRouteTypeChanged, kRouteHwIDChanged, kRouteIndexChanged, kRouteActiveChanged,
           kDeviceRouteNameChanged, kDeviceRouteTypeChanged, kDeviceRouteIndexChanged,
           kDeviceRouteActiveChanged, kDeviceOnlineChanged, kDeviceListChanged, kDeviceHwIDChanged,
           kDeviceNameChanged, kSurroundOutputEnabledChanged, kSurroundMonitorModeChanged })
        RegisterMixerCallback (selector);
}

void Rack_RoutesListBoxRow::RouteNameChanged (EChannelArea area, int route)
{
    // An empty half gives -1, which must not count as a match for a route of -1.
    if (route >= 0 && list.GetRoute (area, row) == route)
        UpdateGUI();
}

void Rack_RoutesListBoxRow::DeviceRouteNameChanged (int device, EChannelArea area, int deviceRoute)
{
    auto& mixer = *GetMixer();
    const int route = list.GetRoute (area, row);
    // A channel of a unit concerns this row only if the route here is bound to it, by unit, type
    // and index alike. The name alone would not do.
    if (route >= 0 && mixer.GetDeviceHwID (device) == mixer.GetRouteHwID (area, route)
        && mixer.GetDeviceRouteType (device, area, deviceRoute) == mixer.GetRouteType (area, route)
        && mixer.GetDeviceRouteIndex (device, area, deviceRoute) == mixer.GetRouteIndex (area, route))
        UpdateGUI();
}

// Like the three below, this is news of a single route, so the test for the name serves for it as
// well.
void Rack_RoutesListBoxRow::RouteTypeChanged (EChannelArea area, int route)
{
    RouteNameChanged (area, route);
}
void Rack_RoutesListBoxRow::RouteHwIDChanged (EChannelArea area, int route)
{
    RouteNameChanged (area, route);
}
void Rack_RoutesListBoxRow::RouteIndexChanged (EChannelArea area, int route)
{
    RouteNameChanged (area, route);
}
void Rack_RoutesListBoxRow::RouteActiveChanged (EChannelArea area, int route)
{
    RouteNameChanged (area, route);
}
// This one and the next two are about a single channel of a unit, and share the test for its name.
void Rack_RoutesListBoxRow::DeviceRouteTypeChanged (int d, EChannelArea a, int r)
{
    DeviceRouteNameChanged (d, a, r);
}
void Rack_RoutesListBoxRow::DeviceRouteIndexChanged (int d, EChannelArea a, int r)
{
    DeviceRouteNameChanged (d, a, r);
}
void Rack_RoutesListBoxRow::DeviceRouteActiveChanged (int d, EChannelArea a, int r)
{
    DeviceRouteNameChanged (d, a, r);
}
// From here on the news names no route, so the row refreshes both halves without a test.
void Rack_RoutesListBoxRow::DeviceOnlineChanged (int) { UpdateGUI(); }
void Rack_RoutesListBoxRow::DeviceListChanged() { UpdateGUI(); }
void Rack_RoutesListBoxRow::DeviceHwIDChanged (int) { UpdateGUI(); }
void Rack_RoutesListBoxRow::DeviceNameChanged (int) { UpdateGUI(); }
void Rack_RoutesListBoxRow::SurroundOutputEnabledChanged() { UpdateGUI(); }
void Rack_RoutesListBoxRow::SurroundMonitorModeChanged() { UpdateGUI(); }
