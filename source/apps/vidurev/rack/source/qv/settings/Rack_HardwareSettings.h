#pragma once

#include "settings/Rack_OrderedDevice.h"
#include "widgets/Rack_PopoverListener.h"
#include "window/Rack_SettingsBase.h"

#include <map>

class Rack_CalibratePopover;
class Rack_DeviceList;
class Rack_DeviceOptions;

/** The settings' tab of the hardware: lists for what the whole mixer has once, each shown only when the units offer it;
    below them the units, and the options of the chosen one. */
class Rack_HardwareSettings : public Rack_SettingsBase,
                              public Rack_PopoverListener,
                              public Rack_OrderedDeviceOwner
{
public:
    /** While the monitors are calibrated, the header of the page is dimmed too. */
    Rack_HardwareSettings (Rack_Window&, juce::Component& header);
    ~Rack_HardwareSettings() override;

    void ClientConnected();
    void ClientLoaded();

    void resized() override;
    void handleCommandMessage (int) override;
    void SelectionChanged() override;
    void buttonClicked (juce::Button*) override;
    void preferenceChanged (ERackPreference) override;
    void comboBoxChanged (juce::ComboBox*) override;
    void PopoverClosed (Rack_Popover*) override {}

    bool IsSelectedDevice (int index) override { return index == selectedDevice; }
    void SelectDevice (int index) override;
    void ChangingDeviceOrder (long long hwIDToSelect) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void OnlineMixerChanged() override { updateAll(); }
    void SampleRateChanged() override { updateAll(); }
    void SampleRateListChanged() override { updateAll(); }
    void ClockSourceChanged() override { updateAll(); }
    void ClockSourceListChanged() override { updateAll(); }
    void AudioStreamingChanged() override { updateAll(); }
    void DeviceConnectionModeChanged() override { updateAll(); }
    void PTModeChanged() override { updateAll(); }
    void DelayCompChanged() override { updateAll(); }
    void MADIBaseIndexChanged() override { updateAll(); }
    void MonitorMirrorsToDigitalChanged() override { updateAll(); }
    void DigitalMirrorAvailableChanged() override { updateAll(); }
    void AltMonTrimChanged (int) override { updateAll(); }
    void AltMonEnabledChanged (int) override { updateAll(); }
    void DeviceOnlineChanged (int) override { updateAll(); }
    void DeviceNameChanged (int) override { repaint(); }
    void FuncSwitchModeChanged (int) override { updateAll(); }
    void ControlRoomPGABypassChanged (int) override { updateAll(); }
    void CueBusCountChanged() override { updateAll(); }
    void Enable24dBModeChanged() override { updateAll(); }
    void SurroundMonitorModeChanged() override { updateAll(); }
    void TalkbackMasterDeviceChanged() override {}

private:
    struct Control;

    /** The lists in the order in which they are laid out. */
    enum EList
    {
        sampleRate,
        clockSource,
        digitalMirror,
        delayCompensation,
        ptMode,
        cueBusCount,
        altCount,
        functionSwitch,
        headroom,
        monitorMode,
        madiChannels,
        numLists
    };

    struct List
    {
        Rack_SilkScreen* label;
        Rack_ComboBox* box;
    };

    /** Shows what the mixer has now in every list, and lays out. A list that is as it was stays untouched. */
    void updateAll();
    bool isOffered (EList);
    void place (EList, int x, int y);
    bool hasThirdRow();
    void showCalibration (bool);

    static const Control controls[numLists];

    List lists[numLists];
    Rack_TextButton& calibrate;
    Rack_Background &titles, &tableBack, &divider;
    Rack_StaticText &devicesTitle, &optionsTitle;
    Rack_DeviceList& devices;
    Rack_DeviceOptions& options;
    juce::Viewport& optionsView;
    juce::Component &loadingMessage, &dimmer;
    juce::Component::SafePointer<juce::Component> headerDimmer;
    Rack_CalibratePopover* calibration = nullptr;
    int selectedDevice = 0;
    long long selectedHwID = 0; ///< which unit that is, also after units have changed places
};
