#pragma once

#include "monitor/Rack_CueRoute.h"
#include "widgets/Rack_CalloutBoxHeader.h"
#include "widgets/Rack_Popover.h"

/** The table of the cue outputs. */
class Rack_CuesPopover : public Rack_Popover, public Rack_MixerListener, private juce::AsyncUpdater
{
public:
    Rack_CuesPopover (Rack_Window&, Rack_PopoverListener*);

    static Rack_CuesPopover* show (Rack_Window&, juce::Component* source, Rack_PopoverListener*, EAnchor);

    void UpdateCueRoutes();
    void ClearCueRoutes();
    void resized() override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void SupportsMixInSourceChanged (int) override;
    void IOTypeChanged (EChannelArea, int) override;
    void CueBusCountChanged() override;
    void ActiveChannelChanged (EChannelArea, int) override;
    void DeviceListChanged() override;

private:
    /** Rows are made anew once for many changes, and never while one of them is at work. */
    void handleAsyncUpdate() override { UpdateCueRoutes(); }

    Rack_CalloutBoxHeader& title;
    std::vector<std::unique_ptr<Rack_CueRoute>> rows; ///< the titles first
};
