#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "widgets/Rack_PopoverListener.h"
#include "widgets/Rack_StaticText.h"

/** Where the strip's channel goes besides the mix; a click opens the choice. */
class Rack_FlexRoute : public Rack_ChannelStripSection,
                       public Rack_PopoverListener,
                       private juce::Button::Listener
{
public:
    explicit Rack_FlexRoute (Rack_Window&);
    ~Rack_FlexRoute() override;

    void resized() override;
    void GetHeights (std::vector<int>&) override;
    void updateChannel() override;
    void UpdateGUI();

    void PopoverClosed (Rack_Popover*) override;
    bool CanMovePopoverSelection (Rack_Popover*, EPopoverSelDir) override;
    void MovePopoverSelection (Rack_Popover*, EPopoverSelDir) override;
    /** Takes over a popover that another strip has opened. */
    void SetPopoverSelection (Rack_Popover*);

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void FlexRouteChanged (EChannelArea, int) override;
    void SupportsFlexRoutingChanged (EChannelArea, int) override;
    void TalkbackInPhysicalCRChanged() override;

private:
    void buttonClicked (juce::Button*) override;
    /** The next channel there whose route can be chosen; -1 without one. */
    int findNeighbour (EPopoverSelDir);

    Rack_Background& background;
    Rack_StaticText& label;
    Rack_StaticText& route;
    Rack_TextButton& clickArea;
};
