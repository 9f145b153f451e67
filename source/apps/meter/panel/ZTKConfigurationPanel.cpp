#include "meter/panel/ZTKConfigurationPanel.h"

#include "library/ZTK2PluginSupport.h"
#include "meter/panel/CZTKSystemSettings.h"
#include "meter/panel/ZTKCaption.h"
#include "meter/panel/ZTKConfigurationHelp.h"
#include "meter/ZTKMeter.h"

namespace Help = ZTKConfigurationHelp;

namespace
{
constexpr int dspTogglesPerRow = 4, dspToggleRowHeight = 30;
constexpr int smallestLimit = 75, largestLimit = 100;
constexpr int alternateKeyId = 2;

std::array<int, 3> storedControlsMode()
{
    return { CZTKSystemSettings::ControlsMode(), CZTKSystemSettings::UseHostControlsModeSetting(),
             CZTKSystemSettings::UseAlternateResetKey() };
}

/** The order of the list; the box's ids are one more than the mode. */
constexpr std::pair<const char*, CZTKSystemSettings::ControlsMode_t> controlsModes[] = {
    { "Linear", CZTKSystemSettings::kLinear },
    { "Circular", CZTKSystemSettings::kCircular },
    { "Relative Circular", CZTKSystemSettings::kRelativeCircular },
};

/** A yes or no in the settings store; "no" when nothing is stored yet. */
struct StoredFlag
{
    const char* key;
    juce::String name;
    int scope;

    bool isSet() const
    {
        unsigned value = 0;
        OsDataLoadVal (key, name.toRawUTF8(), &value, 0, scope);
        return value != 0;
    }
    void set (bool on) const { OsDataSetVal (key, name.toRawUTF8(), on, scope); }
};

constexpr auto pluginSettings = "Software\\Zentara Audio\\Brannic Plugins\\ZTK-2 Settings";
const StoredFlag sendsMetrics{ "Software\\Zentara Audio\\SendUserMetrics", "SendUserMetrics", 1 };
const StoredFlag processesDisableKeys{ pluginSettings, "ProcessDSPDisableKeys", 0 };

StoredFlag isDisabled (int dsp)
{
    return { pluginSettings, juce::String::formatted ("DisableDSP%02i", dsp), 0 };
}

/** A unit that doesn't answer may well run some. */
bool mayPluginsRun (CZTK2Info& info)
{
    for (int unit = 0, end = info.NumUnits(); unit < end; ++unit)
        if (info.NumPluginsRunning (unit, true) != 0)
            return true;
    return false;
}

void setExtraBuffering (bool on)
{
    const ZTK2InfoRef info;
    if (mayPluginsRun (*info.get()))
        DisplayMessage ("Cannot perform this operation",
                        "The Extra Buffering setting cannot be changed while ZTK plug-ins are running.  "
                        "Please save and close the session and try again.",
                        false);
    else
        info->SetStrictVSTCompatibilityMode (on);
}
} // namespace

struct ZTKConfigurationPanel::Toggle
{
    const char *name, *text, *help;
    std::function<bool()> read;
    std::function<void (bool)> write;
};

ZTKConfigurationPanel::ZTKConfigurationPanel() { AddDeviceChangeListener (this); }

ZTKConfigurationPanel::~ZTKConfigurationPanel()
{
    RemoveDeviceChangeListener (this);
    DeleteChildren();
}

void ZTKConfigurationPanel::DeleteChildren()
{
    dspToggles.clear();
    for (auto* group : { &dspGroup, &hostGroup, &uiGroup })
        group->reset();
    infoGroup.reset();
}

bool ZTKConfigurationPanel::Initialize()
{
    DeleteChildren();
    infoGroup = std::make_unique<ZTKInfoGroup> ("INFO");
    addAndMakeVisible (*infoGroup);

    CreateHostCompatibilityControls();
    if (ZTK2InfoRef()->NumUnits() != 0)
        CreateZTK2ComponentControls();
    CreateUserInterfaceControls();

    startTimer (1000);
    return true;
}

void ZTKConfigurationPanel::addRow (ZTKControlGroup& group, const Toggle& row)
{
    infoGroup->SetInfoTextForControl (
        group.addRow<ZTKSettingToggle> (row.name, row.text, row.read, row.write), row.help);
}

ZTKSettingToggle* ZTKConfigurationPanel::addBeside (ZTKControlGroup& group, const Toggle& row)
{
    auto& toggle = group.add<ZTKSettingToggle> (row.name, row.text, row.read, row.write);
    infoGroup->SetInfoTextForControl (toggle, row.help);
    return &toggle;
}

void ZTKConfigurationPanel::CreateHostCompatibilityControls()
{
    hostGroup = std::make_unique<ZTKControlGroup> ("HOST COMPATIBILITY");
    addAndMakeVisible (*hostGroup);

    addRow (*hostGroup, { "AU Dealloc Toggle", "Release all ZTK DSP resources on AU bypass", Help::auBypass,
                          [] { return CZTKSystemSettings::ReleaseDSPOnAUBypass() == 1; },
                          [] (bool on) { CZTKSystemSettings::SetReleaseDSPOnAUBypass (on); } });
    addRow (*hostGroup,
            { "Force Logic Toggle", "Force use of Logic Pro's live mode on tracks containing ZTK plug-ins",
              Help::logicLiveMode, [] { return CZTKSystemSettings::ForceLogicLiveOnlyMode() == 1; },
              [] (bool on) { CZTKSystemSettings::SetForceLogicLiveOnlyMode (on); } });
}

void ZTKConfigurationPanel::CreateZTK2ComponentControls()
{
    dspGroup = std::make_unique<ZTKControlGroup> ("ZTK-2 DSP");
    addAndMakeVisible (*dspGroup);
    if (processesDisableKeys.isSet())
        CreateDSPToggles();

    dspLimitSpinner = &dspGroup->add<ZTKSpinner> ("ZTK-2 DSP Limit combo");
    dspLimitSpinner->setEditableText (true);
    dspLimitSpinner->setJustificationType (juce::Justification::centred);
    for (int percent = smallestLimit; percent <= largestLimit; ++percent)
        dspLimitSpinner->addItem (juce::String (percent) + "%", percent);
    ShowLoadLimit();
    dspLimitSpinner->onChange = [this] { ChangeZTK2LimitDSPLoadSettings(); };

    auto& caption =
        dspGroup->add<ZTKCaption> ("ZTK-2 DSP Limit Combo Label", "Limit DSP load to:", *dspLimitSpinner);
    infoGroup->SetInfoTextForControl (*dspLimitSpinner, Help::loadLimit);
    infoGroup->SetInfoTextForControl (caption, Help::loadLimit);

    extraBufferingToggle = addBeside (
        *dspGroup, { "ZTK-2 DSP Extra buffering toggle", "Extra Buffering", Help::extraBuffering,
                     [] { return ZTK2InfoRef()->StrictVSTCompatibilityModeEnabled(); }, setExtraBuffering });
    loadLockToggle = addBeside (*dspGroup, { "ZTK-2 DSP LoadLock toggle", "DSP LoadLock", Help::loadLock,
                                             [] { return ZTK2InfoRef()->MaxLoadModeEnabled(); },
                                             [] (bool on) { ZTK2InfoRef()->SetMaxLoadMode (on); } });
}

void ZTKConfigurationPanel::CreateDSPToggles()
{
    const ZTK2InfoRef info;
    for (int unit = 0, units = info->NumUnits(); unit < units; ++unit)
        for (int dsp = 0, dsps = info->NumDSPs (unit); dsp < dsps; ++dsp)
        {
            const auto number = (int) dspToggles.size();
            const auto disabled = isDisabled (number);
            auto& toggle = dspGroup->add<ZTKSettingToggle> (
                "EnableDSP" + juce::String (number),
                "Unit" + juce::String (unit) + " DSP" + juce::String (dsp),
                [disabled] { return ! disabled.isSet(); }, [disabled] (bool on) { disabled.set (! on); });
            infoGroup->SetInfoTextForControl (toggle, "Enables DSP " + juce::String (dsp) + " on device "
                                                          + juce::String (unit));
            dspToggles.push_back (&toggle);
        }
}

void ZTKConfigurationPanel::CreateUserInterfaceControls()
{
    uiGroup = std::make_unique<ZTKControlGroup> ("USER INTERFACE");
    addAndMakeVisible (*uiGroup);

    const auto addBox = [this] (const char* name, const char* help, const char* captionName,
                                const char* captionText, const char* captionHelp)
    {
        auto& box = uiGroup->add<juce::ComboBox> (name);
        box.setJustificationType (juce::Justification::centred);
        box.onChange = [this] { ChangeControlsModeSetting(); };
        infoGroup->SetInfoTextForControl (box, help);
        infoGroup->SetInfoTextForControl (uiGroup->add<ZTKCaption> (captionName, captionText, box),
                                          captionHelp);
        return &box;
    };

    controlsModeCombo = addBox ("ControlsModeCombo", Help::controlsMode, "ControlsModeLabel", "Controls Mode",
                                Help::controlsModeCaption);
    for (const auto& [text, mode] : controlsModes)
        controlsModeCombo->addItem (text, mode + 1);

    modifierCombo = addBox ("ModiferCombo", Help::resetModifier, "InitialValueLabel",
                            "Toggle initial value modifier", Help::resetModifier);
    modifierCombo->addItem ("Command", alternateKeyId - 1);
    modifierCombo->addItem ("Option", alternateKeyId);

    useHostToggle =
        addBeside (*uiGroup, { "UseHostSettingToggle", "Use host setting", Help::useHostSetting,
                               [] { return CZTKSystemSettings::UseHostControlsModeSetting() == 1; },
                               [this] (bool) { ChangeControlsModeSetting(); } });
    addRow (*uiGroup, { "SendUserMetricsSettingToggle",
                        "Automatically send usage statistics to Zentara Audio", Help::usageStatistics,
                        [] { return sendsMetrics.isSet(); }, [] (bool on) { sendsMetrics.set (on); } });
    ShowControlsMode();
}

//======================================================================================================================
void ZTKConfigurationPanel::ShowControlsMode()
{
    shownControlsMode = storedControlsMode();
    const auto [mode, usesHost, usesAlternateKey] = shownControlsMode;
    if (mode <= CZTKSystemSettings::kLinear)
        controlsModeCombo->setSelectedId (mode + 1, juce::dontSendNotification);
    controlsModeCombo->setEnabled (! usesHost);
    useHostToggle->setToggleState (usesHost, juce::dontSendNotification);
    modifierCombo->setSelectedId (usesAlternateKey ? alternateKeyId : alternateKeyId - 1,
                                  juce::dontSendNotification);
}

void ZTKConfigurationPanel::ChangeControlsModeSetting()
{
    const int selected = controlsModeCombo->getSelectedId();
    const auto mode =
        selected == 0 ? CZTKSystemSettings::kCircular : (CZTKSystemSettings::ControlsMode_t) (selected - 1);
    CZTKSystemSettings::SetControlsMode (mode, useHostToggle->getToggleState(),
                                         modifierCombo->getSelectedId() == alternateKeyId);
    ShowControlsMode();
}

void ZTKConfigurationPanel::ShowLoadLimit()
{
    int percent = 0, unused = 0;
    ZTK2InfoRef()->CPULoadLimit (percent, unused);
    dspLimitSpinner->setSelectedId (percent, juce::dontSendNotification);
}

void ZTKConfigurationPanel::ChangeZTK2LimitDSPLoadSettings()
{
    int percent = dspLimitSpinner->getSelectedId();
    if (percent == 0)
        percent = juce::jlimit (smallestLimit, largestLimit, dspLimitSpinner->getText().getIntValue());
    ZTK2InfoRef()->SetCPULoadLimit (percent, true);
    ShowLoadLimit();
}

//======================================================================================================================
void ZTKConfigurationPanel::changeListenerCallback (juce::ChangeBroadcaster*)
{
    Initialize();
    resized();
}

void ZTKConfigurationPanel::timerCallback()
{
    if (! isVisible())
        return;

    // Only what others have changed: a choice that was just made is still on its way.
    if (storedControlsMode() != shownControlsMode)
        ShowControlsMode();
    for (auto* group : getChildren())
        for (auto* control : group->getChildren())
            if (auto* toggle = dynamic_cast<ZTKSettingToggle*> (control))
                toggle->refresh();
}

void ZTKConfigurationPanel::resized()
{
    const int width = getWidth();
    int y = 8;
    if (dspGroup != nullptr)
    {
        const int count = (int) dspToggles.size(), rows = (count + dspTogglesPerRow - 1) / dspTogglesPerRow;
        dspGroup->setBounds (0, y, width, rows * dspToggleRowHeight + 65);
        for (int i = 0; i < count; ++i)
            dspToggles[(size_t) i]->setTopLeftPosition (
                20 + (width - 40) / dspTogglesPerRow * (i % dspTogglesPerRow),
                65 + dspToggleRowHeight * (i / dspTogglesPerRow));
        dspLimitSpinner->setBounds (139, 20, 90, 33);
        loadLockToggle->setTopLeftPosition (dspLimitSpinner->getRight() + 8, 26);
        extraBufferingToggle->setTopLeftPosition (loadLockToggle->getRight() + 8, 26);
        y = dspGroup->getHeight() + 16;
    }

    hostGroup->setBounds (0, y, width, 0);
    hostGroup->layOutRows (22, 55);
    y += hostGroup->getHeight() + 8;

    uiGroup->setBounds (0, y, width, 0);
    uiGroup->layOutRows (93, 125);
    controlsModeCombo->setBounds (240, 19, 150, 33);
    useHostToggle->setTopLeftPosition (controlsModeCombo->getRight() - 5, 23);
    modifierCombo->setBounds (240, 60, 150, 33);
    y += uiGroup->getHeight() + 8;

    infoGroup->setBounds (0, y, width, getHeight() - y);
}
