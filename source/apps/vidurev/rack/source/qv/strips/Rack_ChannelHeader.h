#pragma once

#include "widgets/Rack_PopoverListener.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

/** The head of the channel page: the channel's name, and its presets. */
class Rack_ChannelHeader : public Rack_Section,
                           public Rack_MixerListener,
                           public Rack_PopoverListener,
                           public juce::Button::Listener
{
public:
    explicit Rack_ChannelHeader (Rack_Window&);

    void UpdateGUI();

    void resized() override;
    void SelectionChanged() override { UpdateGUI(); }
    void ChannelDisplayChanged() override { UpdateGUI(); }

    void buttonClicked (juce::Button*) override;
    void PopoverClosed (Rack_Popover*) override;

    void RegisterMixerCallbackMethods() override;
    void ChannelNameChanged (EChannelArea, int) override;

private:
    Rack_TextButton backdrop{ {}, nullptr }, name{ {}, nullptr }, presets{ "Presets", nullptr };
};
