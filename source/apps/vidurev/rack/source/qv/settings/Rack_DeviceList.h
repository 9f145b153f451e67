#pragma once

#include "settings/Rack_OrderedDevice.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

/** The units of the mixer in their order, and a row to add one where that is possible. */
class Rack_DeviceList : public Rack_Section, public Rack_MixerListener
{
public:
    Rack_DeviceList (Rack_Window&, Rack_OrderedDeviceOwner&);

    void UpdateGUI();
    int GetMaxUserAddableDevices();

    void paint (juce::Graphics&) override {}
    void resized() override;
    void SelectionChanged() override { UpdateGUI(); }

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void OnlineMixerChanged() override { UpdateGUI(); }
    void DeviceOnlineChanged (int) override { UpdateGUI(); }
    void DeviceConnectionModeChanged() override { UpdateGUI(); }

private:
    bool canAddDevices();
    void SetupDeviceButton (int index);

    Rack_OrderedDeviceOwner& owner;
    juce::Component& rowsView;
    std::vector<std::unique_ptr<Rack_OrderedDevice>> rows;
};
