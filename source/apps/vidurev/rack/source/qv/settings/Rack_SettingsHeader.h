#pragma once

#include "widgets/Rack_Tabs.h"
#include "window/Rack_MixerListener.h"

/** The tabs of the settings that this mixer and these preferences offer. */
class Rack_SettingsHeader : public Rack_Tabs, public Rack_MixerListener
{
public:
    explicit Rack_SettingsHeader (Rack_Window&);

    /** Unless it is the first time, a view that has lost its place gives way to the hardware. */
    void UpdateGUI (bool initial);

    void SelectionChanged() override { repaint(); }
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    /** The first mode that is heard of belongs to the beginning: until then there seemed to be none. */
    void DeviceConnectionModeChanged() override { UpdateGUI (! std::exchange (knowsMode, true)); }

protected:
    bool IsSelectedTab (int id) override;
    void SelectedTab (int id) override;
    void PaintTabsBackground (juce::Graphics&, juce::Rectangle<int>) override;
    void PaintRemainingTab (juce::Graphics&, int) override {}
    int PaintTab (juce::Graphics&, int x, const juce::String& name, bool selected) override;
    void PaintPopup (juce::Graphics&) override;
    int GetTabWidth() override { return 124; }

private:
    bool IsCurrentSettingsDisplaySupported();
    void paintDivider (juce::Graphics&);

    bool knowsMode = false;
};
