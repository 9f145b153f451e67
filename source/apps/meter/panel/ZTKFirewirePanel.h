#pragma once

#include "meter/panel/ZTKBezeledLabel.h"
#include "meter/panel/ZTKComboBox.h"
#include "meter/panel/ZTKControlGroup.h"
#include "meter/panel/ZTKInfoGroup.h"
#include "meter/panel/ZTKSettingsTabbedComponent.h"
#include "meter/panel/ZTKSpinner.h"
#include "meter/ZTKMeter.h"

class ZTK2BusBandwidthMeterComp;

/** The page for units on FireWire: how fast the link is and how much of it plug-ins may have, what fits into that, and
    who uses it now. While a host is open, its settings can't be changed and the page shows what the host has got. */
class ZTKFirewirePanel : public ZTKSettingsPanelBase,
                         public ZTKSettingsDeviceUpdateCallback,
                         private juce::ChangeListener
{
public:
    ZTKFirewirePanel();
    ~ZTKFirewirePanel() override;

    bool Initialize() override;
    bool UpdateControlsFromDevices (CZTK2Info*) override;
    void resized() override;

private:
    ZTKBezeledLabel& addReadout (ZTKControlGroup&, const char* name, const char* captionName,
                                 const char* captionText, const char* help);
    ZTK2BusBandwidthMeterComp& addBusMeter (int bus);
    void createFirewireControls();
    void createCalculatorControls();
    void createMeters();

    /** Leaves a box alone whose new choice is still on its way to its handler. */
    void select (juce::ComboBox&, int id);
    void onChoice (juce::ComboBox&, std::function<void()> apply);

    void showNoBus();
    void setEditable (bool);
    void DisplayBandwidthMeters();

    void changeBandwidth();
    void changeTargetSpeed();

    /** Warns when the target speed is one that the controller of a bus can't run at. */
    void CheckForShittyFirewireController();
    void changeListenerCallback (juce::ChangeBroadcaster*) override { CheckForShittyFirewireController(); }

    // The groups own the controls.
    ZTKInfoGroup infoGroup{ "INFO" };
    ZTKControlGroup firewireGroup{ "FIREWIRE SYSTEM" }, calculatorGroup{ "PLUG-IN CALCULATOR" },
        meteringGroup{ "BANDWIDTH METERING" };
    ZTKBezeledLabel *linkSpeedLabel = nullptr, *maxPluginsLabel = nullptr, *usedByPluginsLabel = nullptr,
                    *usedByOthersLabel = nullptr;
    ZTKComboBox *targetSpeedCombo = nullptr, *bufferingCombo = nullptr, *sampleRateCombo = nullptr;
    ZTKSpinner* bandwidthSpinner = nullptr;
    ZTK2BusBandwidthMeterComp *bus1Meter = nullptr, *bus2Meter = nullptr;

    std::map<const juce::ComboBox*, int> shown; ///< what each box was last told to show
    int meterCount = 1;
    int calculatorSampleRate = 44100;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ZTKFirewirePanel)
};
