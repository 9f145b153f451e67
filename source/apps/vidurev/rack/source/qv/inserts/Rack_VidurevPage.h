#pragma once

#include "window/Rack_MixerListener.h"
#include "window/Rack_Page.h"
#include "window/Rack_Section.h"

class Rack_AuxSection;
class Rack_ControlRoom;
class Rack_InfoSection;
class Rack_MainMeterBridge;
class Rack_MonitorSection;
class Rack_TalkbackSection;
class Rack_Vidurev;
class Rack_VidurevNavigator;

/** The console itself: the navigator at the left, the channel strips below their meter bridge, then auxes, talkback,
    control room and monitors, and the information bridge along the bottom. */
class Rack_VidurevPage : public Rack_Section, public Rack_MixerListener, public Rack_Page
{
public:
    explicit Rack_VidurevPage (Rack_Window&);

    /** How many channel strips are in view. */
    int GetChannelsPerGroup() override;
    /** Whether the navigator's modifiers work on the inserts that the strips show. */
    bool ShowInsertOperations() override;

    std::vector<juce::Component*> ReachOfMixerChanged() override;

    void paint (juce::Graphics&) override {}
    void resized() override;

    void SelectionChanged() override;
    void ShowAuxSectionChanged() override;
    void ShowControlRoomChanged() override;
    void preferenceChanged (ERackPreference) override;
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void HasTalkbackChanged() override;
    void HasMonitorSectionChanged() override;
    void ActiveChannelChanged (EChannelArea, int channel) override;

private:
    void layOutRightHandSide (juce::Rectangle<int>& area);
    int countShownAuxes();

    Rack_VidurevNavigator& navigator;
    Rack_MainMeterBridge& meterBridge;
    Rack_Vidurev& strips;
    Rack_AuxSection& auxSection;
    Rack_TalkbackSection& talkbackSection;
    Rack_ControlRoom& controlRoom;
    Rack_MonitorSection& monitorSection;
    Rack_InfoSection& infoSection;
};
