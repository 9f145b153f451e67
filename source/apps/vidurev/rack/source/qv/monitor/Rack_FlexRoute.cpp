/*
 * Shows the current route of a strip's channel and opens a popover to choose another. While the
 * popover is open, it can move to a neighbouring channel: findNeighbour() picks the channel,
 * MovePopoverSelection() finds the strip that shows it, and that strip takes over with
 * SetPopoverSelection(). The set of all strips, shared by all windows, makes that search possible,
 * which is why strips enter it when made and leave it when destroyed.
 */
#include "monitor/Rack_FlexRoute.h"
#include "client/MxClnt_Mixer.h"
#include "monitor/Rack_FlexRoutePopover.h"
#include "window/AddOwned.h"
#include "window/Rack_Utils.h"
#include "window/Rack_Window.h"

/** All there are: an open popover walks from one to the next. */
static std::set<Rack_FlexRoute*> sFlexRoutes;

Rack_FlexRoute::Rack_FlexRoute (Rack_Window& window)
    : Rack_ChannelStripSection (window), background (AddOwned<Rack_Background> (*this, "Flex-Background")),
      label (AddOwned<Rack_StaticText> (*this, "OUTPUT")), route (AddOwned<Rack_StaticText> (*this, "")),
      clickArea (AddOwned<Rack_TextButton> (*this, "", nullptr))
{
    label.SetFontInfoID ("Silk-Screen");
    route.SetFontInfoID ("Small-Label-Font");
    clickArea.SetBackgrounds (-1, -1, -1, -1);
    clickArea.addListener (this);
    sFlexRoutes.insert (this);
}

// A strip left in the set would be read by the next MovePopoverSelection() after it is gone.
Rack_FlexRoute::~Rack_FlexRoute() { sFlexRoutes.erase (this); }

// 40 for the background and 4 for the gap below it, which resized() leaves free. The height is the
// same when the channel has no route to show, since UpdateGUI() only hides the parts.
void Rack_FlexRoute::GetHeights (std::vector<int>& heights) { heights.push_back (44); }

void Rack_FlexRoute::resized()
{
    UpdateGUI();
    background.setBounds (0, 0, getWidth(), getHeight() - 4);
    label.setBounds (0, 5, getWidth(), 16);
    route.setBounds (0, getHeight() - 25, getWidth(), 16);
    // Lies over the label and the route, so a click anywhere in the section opens the popover.
    clickArea.setBounds (getLocalBounds());
}

void Rack_FlexRoute::updateChannel() { UpdateGUI(); }

void Rack_FlexRoute::UpdateGUI()
{
    auto& mixer = *GetMixer();
    route.SetButtonText (Rack_FlexRouteChoice::getCurrentText (mixer, GetChannelArea(), GetChannel()));
    const bool isShown = mixer.SupportsFlexRouting (GetChannelArea(), GetChannel())
                         && mixer.IsFlexRouteEnabled (GetChannelArea(), GetChannel());
    for (juce::Component* part :
         std::initializer_list<juce::Component*>{ &background, &label, &route, &clickArea })
        part->setVisible (isShown);
}

void Rack_FlexRoute::buttonClicked (juce::Button*)
{
    if (! GetMixer()->SupportsFlexRouting (GetChannelArea(), GetChannel()))
        return;
    Rack_FlexRoutePopover::show (*GetWindow(), this, GetChannelArea(), GetChannel(), this);
    background.SetShowOutline (true);
}

//======================================================================================================================

void Rack_FlexRoute::PopoverClosed (Rack_Popover*) { background.SetShowOutline (false); }

int Rack_FlexRoute::findNeighbour (EPopoverSelDir direction)
{
    // Channels lie side by side, so up and down have no neighbour.
    if (direction != kPopoverSelectLeft && direction != kPopoverSelectRight)
        return -1;

    const auto area = GetChannelArea();
    const int step = direction == kPopoverSelectLeft ? -1 : 1;
    // Skips what can't be chosen and stops at either end without wrapping round. To the right of
    // channel 3, with 4 not showing and 5 the talkback, the result is 6 if that supports flex
    // routing.
    for (int i = GetChannel() + step; juce::isPositiveAndBelow (i, GetMixer()->GetNumChannels (area));
         i += step)
        if (GetWindow()->IsShowing (area, i) && ! IsTalkbackChannel (area, i)
            && GetMixer()->SupportsFlexRouting (area, i))
            return i;
    return -1;
}

bool Rack_FlexRoute::CanMovePopoverSelection (Rack_Popover*, EPopoverSelDir direction)
{
    return findNeighbour (direction) >= 0;
}

void Rack_FlexRoute::MovePopoverSelection (Rack_Popover* popover, EPopoverSelDir direction)
{
    const int channel = findNeighbour (direction);
    // More than one strip in a window may show the channel. The one with the smallest common
    // parent depth is taken; among equals, the first in the set stays.
    Rack_FlexRoute* nearest = nullptr;
    int nearestDepth = 0;
    for (auto* candidate : sFlexRoutes)
    {
        // The set also holds strips of other windows and areas, where the same channel number
        // means something else.
        if (candidate->GetWindow() != GetWindow() || candidate->GetChannelArea() != GetChannelArea()
            || candidate->GetChannel() != channel)
            continue;
        const int depth = Rack_Utils::GetCommonParentDepth (this, candidate);
        if (nearest == nullptr || depth < nearestDepth)
        {
            nearest = candidate;
            nearestDepth = depth;
        }
    }
    if (nearest != nullptr)
        nearest->SetPopoverSelection (popover);
}

void Rack_FlexRoute::SetPopoverSelection (Rack_Popover* popover)
{
    auto* flexRoutes = dynamic_cast<Rack_FlexRoutePopover*> (popover);
    if (flexRoutes == nullptr)
        return;
    // Scrolls first, so that the click area is in view by the time the popover is attached to it.
    GetWindow()->ScrollChannelIntoView (GetChannel());
    // Names the base class to reach the version that takes a component and a listener. With this
    // strip as the listener, the next move starts from its channel.
    flexRoutes->Rack_Popover::SetPopoverSelection (&clickArea, this);
    flexRoutes->SetChannel (GetChannel());
    background.SetShowOutline (true);
    repaint();
}

//======================================================================================================================

void Rack_FlexRoute::RegisterMixerCallbackMethods()
{
    for (const auto selector :
         { kFlexRouteChanged, kSupportsFlexRoutingChanged, kTalkbackInPhysicalCRChanged })
        RegisterMixerCallback (selector);
}

void Rack_FlexRoute::FlexRouteChanged (EChannelArea area, int channel)
{
    if (area == GetChannelArea() && channel == GetChannel())
        UpdateGUI();
}

void Rack_FlexRoute::SupportsFlexRoutingChanged (EChannelArea area, int channel)
{
    // Support decides whether the parts are visible, and UpdateGUI() checks that along with the
    // route's text.
    FlexRouteChanged (area, channel);
}

// Comes without a channel, so each strip refreshes: for the talkback, the setting changes whether
// "MONITOR" is shown as "NONE".
void Rack_FlexRoute::TalkbackInPhysicalCRChanged() { UpdateGUI(); }
