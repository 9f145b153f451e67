/*
 * Turns the mixer's routes into choices and shows them as a list. Each choice pairs the mixer's
 * own name for a route, which is what gets written back, with the text to show, which can differ
 * for the talkback. A selection is checked against the current routes and sent to the mixer; the
 * rows are then made anew when the mixer reports the change.
 */
#include "monitor/Rack_FlexRouteListBox.h"
#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "platform/app/ZTCapitals.h"
#include "strips/StripChannels.h"

static const char* const monitorRoute = "MONITOR";
static const char* const noRoute = "NONE";

/** Whether the channel's way to the monitors is closed, because it is the talkback and the control room doesn't hear
    it. */
static bool isHiddenTalkback (MxClnt_Mixer& mixer, EChannelArea area, int channel)
{
    // Only an input can be the talkback, so for other areas the first test already ends the
    // question.
    return area == kAreaInput && mixer.GetTalkbackEnabled (channel) && ! mixer.talkbackInPhysicalCR.Get();
}

// The comparison ignores case, so the mixer's spelling of the route doesn't matter. All that isn't
// renamed goes through ZTCapitals().
static juce::String getText (const juce::String& route, bool hiddenTalkback)
{
    return hiddenTalkback && route.equalsIgnoreCase (monitorRoute) ? juce::String (noRoute)
                                                                   : ZTCapitals (route);
}

std::vector<Rack_FlexRouteChoice> Rack_FlexRouteChoice::getAll (MxClnt_Mixer& mixer, EChannelArea area,
                                                                int channel)
{
    std::vector<Rack_FlexRouteChoice> choices;
    // Null when the mixer has no routes for the channel; the list is then empty.
    if (const auto* routes = mixer.GetFlexRoutes (area, channel))
    {
        const bool hidden = isHiddenTalkback (mixer, area, channel);
        for (const auto& route : *routes)
            if (mixer.GetFlexRouteValueEnabled (area, channel, route)
                && ! (hidden && route.equalsIgnoreCase (noRoute))) // the talkback's "MONITOR" bears that name
                choices.push_back ({ route, getText (route, hidden) });
    }
    return choices;
}

juce::String Rack_FlexRouteChoice::getCurrentText (MxClnt_Mixer& mixer, EChannelArea area, int channel)
{
    return getText (mixer.GetFlexRoute (area, channel), isHiddenTalkback (mixer, area, channel));
}

//======================================================================================================================

Rack_FlexRouteListBox::Rack_FlexRouteListBox (Rack_Window& window, EChannelArea a, int c)
    : Rack_ListBox (window, *this, texts), Rack_ApplicationRef (window), Rack_MixerListener (window),
      Rack_DoToAllHelper (window), area (a), channel (-1)
{
    SetUpperCase (true);
    SetChannel (c);
}

void Rack_FlexRouteListBox::SetChannel (int newChannel)
{
    // A negative channel means none: the rows stay as they are, and UpdateGUI() does nothing until
    // a channel is set.
    channel = newChannel;
    if (channel < 0)
        return;
    // The rows are filled at once with what the mixer knows now, and again in FlexRouteChanged()
    // when it reports a change.
    GetMixerClient()->GetFlexRouteValues (area, channel);
    UpdateGUI();
}

void Rack_FlexRouteListBox::UpdateGUI()
{
    if (channel < 0)
        return;

    // Both lists are filled in the same order, so a row's number is an index into either.
    // selectedRowsChanged() relies on this to get from the row to the route.
    choices = Rack_FlexRouteChoice::getAll (*GetMixer(), area, channel);
    texts.clear();
    for (const auto& choice : choices)
        texts.push_back (choice.text);

    const auto current = Rack_FlexRouteChoice::getCurrentText (*GetMixer(), area, channel);
    const auto found = std::find (texts.begin(), texts.end(), current);
    // -1 when the current route isn't among the choices, for instance because its value isn't
    // enabled.
    ShowRows (found != texts.end() ? int (found - texts.begin()) : -1);
}

void Rack_FlexRouteListBox::selectedRowsChanged (Rack_ListBox*, bool byKeyboard)
{
    const int row = getSelectedRow();
    // Moving through the rows by keyboard doesn't set a route.
    if (! byKeyboard && juce::isPositiveAndBelow (row, (int) choices.size()))
        choose (juce::String (choices[size_t (row)].route)); // the list is made anew when the mixer has it
}

void Rack_FlexRouteListBox::choose (const juce::String& route)
{
    auto& mixer = *GetMixer();
    const auto* routes = mixer.GetFlexRoutes (area, channel);
    if (routes == nullptr || std::find (routes->begin(), routes->end(), route) == routes->end())
        return; // the engine has withdrawn it meanwhile

    StartMouseGesture();
    mixer.SetFlexRoute (area, channel, route);
    // Only "MONITOR" is passed on to the other channels; any other route is set for this one
    // alone.
    if (IsDoToAll() && route.equalsIgnoreCase (monitorRoute))
        for (const int other : StripChannels::others (*GetWindow(), area, channel))
            mixer.SetFlexRoute (area, other, route);
    EndMouseGesture();
}

void Rack_FlexRouteListBox::RegisterMixerCallbackMethods() { RegisterMixerCallback (kFlexRouteChanged); }

void Rack_FlexRouteListBox::FlexRouteChanged (EChannelArea changedArea, int changedChannel)
{
    // The box's own choice comes back this way too, as choose() doesn't touch the rows itself.
    if (changedArea == area && changedChannel == channel)
        UpdateGUI();
}
