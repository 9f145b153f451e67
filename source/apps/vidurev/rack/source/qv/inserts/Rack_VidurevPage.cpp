/*
 * Lays out the console by cutting one rectangle into strips of space for its child sections, and
 * lays it out again when something that decides a section's size or visibility changes. The
 * callbacks for selection, preferences and mixer state hold no layout logic of their own: they
 * call resized(), which reads the current state afresh. The number of strips in view follows from
 * the width that this layout leaves, so it is meaningful only once resized() has run.
 */
#include "inserts/Rack_VidurevPage.h"

#include "client/MxClnt_Mixer.h"
#include "inserts/Rack_InfoSection.h"
#include "inserts/Rack_MainMeterBridge.h"
#include "inserts/Rack_VidurevNavigator.h"
#include "monitor/Rack_ControlRoom.h"
#include "monitor/Rack_MonitorSection.h"
#include "strips/Rack_AuxSection.h"
#include "strips/Rack_TalkbackSection.h"
#include "window/AddOwned.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Vidurev.h"
#include "window/Rack_Window.h"

namespace
{
constexpr int kColumnWidth = 96;
constexpr int kInfoHeight = 40;
constexpr int kBridgeHeight = 45, kBridgeHeightWithNames = 57;

/** Between the strips and what stands at their right. */
constexpr int kGap = 4;
} // namespace

Rack_VidurevPage::Rack_VidurevPage (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window),
      navigator (AddOwned<Rack_VidurevNavigator> (*this, window)),
      meterBridge (AddOwned<Rack_MainMeterBridge> (*this, window)),
      strips (AddOwned<Rack_Vidurev> (*this, window)), auxSection (AddOwned<Rack_AuxSection> (*this, window)),
      talkbackSection (AddOwned<Rack_TalkbackSection> (*this, window)),
      controlRoom (AddOwned<Rack_ControlRoom> (*this, window)),
      monitorSection (AddOwned<Rack_MonitorSection> (*this, window)),
      infoSection (AddOwned<Rack_InfoSection> (*this, window))
{
    strips.setComponentID ("Vidurev");
}

int Rack_VidurevPage::GetChannelsPerGroup()
{
    // The division rounds down, so a partly visible strip doesn't count: a width of 764 gives 768
    // / 96 = 8, while 763 gives 7. Below 92 the result is 0, since the lower limit of 1 applies to
    // the displayed channels only.
    const int displayed = juce::jmax (1, GetWindow()->GetTotalDisplayChannels());
    constexpr int gap = 4; // at the right of each strip: the last one is whole without it
    return juce::jmin (displayed, (strips.getWidth() + gap) / kColumnWidth);
}

bool Rack_VidurevPage::ShowInsertOperations() { return strips.ShowInsertOperations(); }

//======================================================================================================================
std::vector<juce::Component*> Rack_VidurevPage::ReachOfMixerChanged()
{
    infoSection.ServerConnectionChanged();
    return { &infoSection, &navigator.GetSettingsButton() };
}

void Rack_VidurevPage::resized()
{
    auto area = getLocalBounds();
    // Each cut shrinks what is left for the next, so the order decides the corners: the
    // information section spans the full width, and the navigator ends above it.
    infoSection.setBounds (area.removeFromBottom (kInfoHeight));
    navigator.setBounds (area.removeFromLeft (kColumnWidth));
    layOutRightHandSide (area);

    const bool showsNames = GetPreferences()->GetMeterBridgeShows() == kMeterBridgeShowDeviceNames;
    const auto bridgeArea = area.removeFromTop (showsNames ? kBridgeHeightWithNames : kBridgeHeight);
    strips.setBounds (area);
    meterBridge.setBounds (bridgeArea); // asks how many strips there is room for
}

void Rack_VidurevPage::layOutRightHandSide (juce::Rectangle<int>& area)
{
    auto* mixer = GetMixer();
    const bool hasMonitor = mixer->hasMonitorSection.Get();
    const bool showControlRoom = hasMonitor && GetSelection()->ShowControlRoom();
    // Talkback depends on the control room, which depends on the monitor section; without a
    // monitor section nothing is placed at the right.
    const bool showTalkback = showControlRoom && mixer->hasTalkback.Get();
    const bool showAux = hasMonitor && GetSelection()->ShowAuxSection();

    const auto place = [&area] (juce::Component& section, bool shown, int width)
    {
        // A hidden section takes no width and keeps its old bounds.
        section.setVisible (shown);
        if (shown)
            section.setBounds (area.removeFromRight (width));
    };

    // Sections are placed from the right edge inwards. Of the last three, the leftmost one shown
    // carries the gap to the strips: control room and talkback without auxes take 96 + 100, and
    // three auxes take 3 * 96 + 4 = 292.
    place (monitorSection, hasMonitor, kColumnWidth);
    place (controlRoom, showControlRoom, kColumnWidth + (showTalkback || showAux ? 0 : kGap));
    place (talkbackSection, showTalkback, kColumnWidth + (showAux ? 0 : kGap));
    place (auxSection, showAux, kColumnWidth * countShownAuxes() + kGap);
}

int Rack_VidurevPage::countShownAuxes()
{
    int count = 0;
    // Auxes that are active but not showing in the window add no width.
    for (int aux = 0; aux < GetMixer()->GetNumActiveAuxSends (kAreaInput, 0); ++aux)
        count += GetWindow()->IsShowing (kAreaAux, aux);
    return count;
}

//======================================================================================================================
void Rack_VidurevPage::SelectionChanged() { resized(); }
void Rack_VidurevPage::ShowAuxSectionChanged() { resized(); }
void Rack_VidurevPage::ShowControlRoomChanged() { resized(); }

void Rack_VidurevPage::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefMeterBridgeShows)
        resized();
}

void Rack_VidurevPage::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kHasTalkbackChanged);
    RegisterMixerCallback (kActiveChannelChanged);
    RegisterMixerCallback (kHasMonitorSectionChanged);
}

void Rack_VidurevPage::VerifyMixerCallbacks()
{
    // The static makes the check run once, however many pages are created.
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_VidurevPage::HasTalkbackChanged() { resized(); }
void Rack_VidurevPage::HasMonitorSectionChanged() { resized(); }

void Rack_VidurevPage::ActiveChannelChanged (EChannelArea area, int)
{
    // Of the channel areas, only the auxes affect the layout, through the width of their section.
    if (area == kAreaAux)
        resized();
}
