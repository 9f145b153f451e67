#pragma once

#include "widgets/Rack_PopoverListener.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

/** The bar over the editors: which insert they belong to, its power, its presets, and the settings of its plug-in bar. */
class Rack_PlugInHeader : public Rack_Section,
                          public Rack_MixerListener,
                          public Rack_PopoverListener,
                          public Rack_ButtonOwner
{
public:
    explicit Rack_PlugInHeader (Rack_Window&);

    /** Why what the window shows isn't heard; of a strip, which inserts. */
    static juce::String GetStatus (Rack_Window&);
    /** Whether that fits beside the keys; else the window's title says it. */
    static bool HasRoomForStatus (Rack_Window&);

    juce::Slider* GetZoomSlider() { return &zoomSlider; }
    juce::Label* GetZoomLabel() { return &zoomLabel; }

    void resized() override;
    void SelectionChanged() override;
    void ChannelDisplayChanged() override;
    void preferenceChanged (ERackPreference) override;

    void buttonClicked (juce::Button*) override;
    void PopoverClosed (Rack_Popover*) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void InsertChanged (EChannelArea, int channel, int insert) override;
    void InstanceChanged (EChannelArea, int channel, int insert) override;
    void PowerChanged (EChannelArea, int channel, int insert) override;
    void StatusChanged (EChannelArea, int channel, int insert) override;
    void DeviceOnlineChanged (int device) override;
    void CanPastePluginBarSettingsChanged (EChannelArea, int channel, int insert) override;

private:
    bool showsStrip() const;
    bool isEmptyInsert();
    bool CondenseIcons() const;
    bool isSelected (EChannelArea, int channel, int insert) const;

    void UpdatePowerButton();
    void UpdatePresetsButton();
    void UpdateChannelStripButton();
    void UpdateNavigationButton();
    void UpdatePluginBarPasteSettingsButton();

    void HandleNavigation();
    void chooseInsert (int insert);
    void showPopover (juce::Button&, int mode);
    void toggleChannelStrip();
    void postPluginBarCommand (const char* command);

    Rack_TextButton power{ {}, nullptr };
    Rack_Button channelStrip{ {}, nullptr };
    Rack_TextButton name{ {}, nullptr }, presets{ "PRESETS", nullptr }, copy{ "COPY", nullptr },
        paste{ "PASTE", nullptr };
    juce::Label zoomLabel{ {}, "ZOOM" }, status;
    juce::Slider zoomSlider{ juce::Slider::LinearHorizontal, juce::Slider::NoTextBox };
};
