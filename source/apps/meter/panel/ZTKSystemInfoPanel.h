#pragma once

#include "look/ZTKTextButton.h"
#include "meter/panel/ZTKControlGroup.h"
#include "meter/panel/ZTKSettingsTabbedComponent.h"
#include "meter/ZTKMeter.h"

class ZTKSysInfoList;

/** Asks for newer software. It stays lit while there is some. */
class ZTKUpdateButton : public ZTKTextButton, private juce::ApplicationCommandManagerListener
{
public:
    ZTKUpdateButton();
    ~ZTKUpdateButton() override;

private:
    void applicationCommandInvoked (const juce::ApplicationCommandTarget::InvocationInfo&) override {}
    void applicationCommandListChanged() override;
};

/** The page with the installed software, the latency of the plug-ins and all units. */
class ZTKSystemInfoPanel : public ZTKSettingsPanelBase, public ZTKSettingsDeviceUpdateCallback
{
public:
    ZTKSystemInfoPanel();
    ~ZTKSystemInfoPanel() override;

    bool Initialize() override;
    bool UpdateControlsFromDevices (CZTK2Info*) override;
    void UpdatePluginLatencyInfo (CZTK2Info*);
    void resized() override;

private:
    class VersionGroup;
    class LatencyGroup;

    // The groups own the controls.
    std::unique_ptr<VersionGroup> versionGroup;
    std::unique_ptr<LatencyGroup> latencyGroup;
    std::unique_ptr<ZTKControlGroup> hardwareGroup;
    ZTKUpdateButton* updateButton = nullptr;
    ZTKSysInfoList* list = nullptr;
    ZTKTextButton* saveButton = nullptr;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ZTKSystemInfoPanel)
};
