#pragma once

#include "meter/panel/ZTKControlGroup.h"
#include "meter/panel/ZTKInfoGroup.h"
#include "meter/panel/ZTKSettingsTabbedComponent.h"
#include "meter/panel/ZTKSettingToggle.h"
#include "meter/panel/ZTKSpinner.h"

/** The page with the settings of the DSP plug-ins. A change holds at once. The page is made anew whenever units come or
    go, and follows the changes that others make. */
class ZTKConfigurationPanel : public ZTKSettingsPanelBase, private juce::ChangeListener, private juce::Timer
{
public:
    ZTKConfigurationPanel();
    ~ZTKConfigurationPanel() override;

    bool Initialize() override;
    void resized() override;

private:
    void DeleteChildren();
    void CreateHostCompatibilityControls();
    void CreateZTK2ComponentControls();
    void CreateDSPToggles();
    void CreateUserInterfaceControls();

    void ShowControlsMode();
    void ChangeControlsModeSetting();
    void ShowLoadLimit();
    void ChangeZTK2LimitDSPLoadSettings();

    struct Toggle;
    void addRow (ZTKControlGroup&, const Toggle&);
    /** One that resized() puts beside another control. */
    ZTKSettingToggle* addBeside (ZTKControlGroup&, const Toggle&);

    void changeListenerCallback (juce::ChangeBroadcaster*) override;
    void timerCallback() override;
    void visibilityChanged() override { timerCallback(); }

    // The groups own the controls.
    std::unique_ptr<ZTKControlGroup> dspGroup, hostGroup, uiGroup; ///< the first only while there are units
    std::unique_ptr<ZTKInfoGroup> infoGroup;

    ZTKSpinner* dspLimitSpinner = nullptr;
    std::vector<juce::Component*> dspToggles;
    ZTKSettingToggle *loadLockToggle = nullptr, *extraBufferingToggle = nullptr;
    ZTKSettingToggle* useHostToggle = nullptr;
    juce::ComboBox *controlsModeCombo = nullptr, *modifierCombo = nullptr;
    std::array<int, 3> shownControlsMode{}; ///< mode, host's setting, alternate key as they were stored

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ZTKConfigurationPanel)
};
