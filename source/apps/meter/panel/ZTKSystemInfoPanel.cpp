#include "meter/panel/ZTKSystemInfoPanel.h"

#include "meter/panel/ZTKPanelPainting.h"
#include "meter/panel/ZTKSysInfoList.h"

namespace
{
constexpr int buttonHeight = 34, headHeight = 14;

juce::String updateText() { return IsSwUpdateAvailable() ? "Update Available" : "Check for Updates"; }

/** Of the units that answer. */
bool doPluginsRun (CZTK2Info& info)
{
    for (int unit = 0, end = info.NumUnits(); unit < end; ++unit)
        if (info.NumPluginsRunning (unit, true) > 0)
            return true;
    return false;
}
} // namespace

ZTKUpdateButton::ZTKUpdateButton() : ZTKTextButton (updateText())
{
    setSize (10, buttonHeight);
    changeWidthToFitText();
    if (auto* commands = getCommandManager())
    {
        setCommandToTrigger (commands, kCommandUpdateAvailable, false);
        commands->addListener (this);
    }
}

ZTKUpdateButton::~ZTKUpdateButton()
{
    if (auto* commands = getCommandManager())
        commands->removeListener (this);
}

void ZTKUpdateButton::applicationCommandListChanged() { setButtonText (updateText()); }

//======================================================================================================================
class ZTKSystemInfoPanel::VersionGroup : public ZTKControlGroup
{
public:
    VersionGroup() : ZTKControlGroup ("SOFTWARE"), version (GetSwVersionInfo()) {}

    void paint (juce::Graphics& g) override
    {
        ZTKControlGroup::paint (g);
        const auto* look = ZTKLookAndFeel::getDefaultLookAndFeel();
        if (look == nullptr)
            return;

        const auto font = look->getBoldFont (0);
        g.setColour (findColour (ZTKLookAndFeel::textColourId));
        ZTKPanelPainting::drawLabelledValue (
            g, font, "ZTK Brannic Plug-Ins: ", look->getDefaultFont (0), version, 13,
            font.getAscent() * 0.5f + (float) ((getHeight() + headHeight) / 2) - 3);
    }

private:
    const juce::String version;
};

class ZTKSystemInfoPanel::LatencyGroup : public ZTKControlGroup
{
public:
    LatencyGroup() : ZTKControlGroup ("PLUG-IN LATENCY") {}

    void show (const juce::String& text)
    {
        latency = text;
        repaint();
    }

    void paint (juce::Graphics& g) override
    {
        ZTKControlGroup::paint (g);
        const auto* look = ZTKLookAndFeel::getDefaultLookAndFeel();
        if (look == nullptr || latency.isEmpty())
            return;

        const auto font = look->getLogoFont (0);
        g.setColour (findColour (ZTKLookAndFeel::textColourId));
        ZTKPanelPainting::drawLabelledValue (g, font, "ZTK-2: ", look->getDefaultFont (0), latency, 13,
                                             font.getHeight() + headHeight + 3, 13);
    }

private:
    juce::String latency;
};

//======================================================================================================================
ZTKSystemInfoPanel::ZTKSystemInfoPanel() = default;
ZTKSystemInfoPanel::~ZTKSystemInfoPanel() = default;

bool ZTKSystemInfoPanel::Initialize()
{
    versionGroup = std::make_unique<VersionGroup>();
    latencyGroup = std::make_unique<LatencyGroup>();
    hardwareGroup = std::make_unique<ZTKControlGroup> ("HARDWARE");
    for (auto* group : std::initializer_list<juce::Component*>{ versionGroup.get(), latencyGroup.get(),
                                                                hardwareGroup.get() })
        addAndMakeVisible (group);

    updateButton = &versionGroup->add<ZTKUpdateButton>();
    list = &hardwareGroup->add<ZTKSysInfoList> ("SysInfoList");
    saveButton = &hardwareGroup->add<ZTKTextButton> ("Save Detailed System Profile");
    saveButton->onClick = [] { GenerateSystemProfile (true); };

    UpdatePluginLatencyInfo (ZTK2InfoRef().get());
    return true;
}

bool ZTKSystemInfoPanel::UpdateControlsFromDevices (CZTK2Info* info)
{
    UpdatePluginLatencyInfo (info);
    list->UpdateCardInfo();
    return true;
}

void ZTKSystemInfoPanel::UpdatePluginLatencyInfo (CZTK2Info* info)
{
    if (info->NumUnits() == 0)
        latencyGroup->show ({});
    else if (! doPluginsRun (*info))
        latencyGroup->show ("(plug-ins must be running)");
    else
        latencyGroup->show (juce::String::formatted ("%d Samples (%.2f msec at %d Hz sample rate)",
                                                     (int) info->BufferSize(), info->BufferPeriod(),
                                                     (int) info->SampleRate()));
}

void ZTKSystemInfoPanel::resized()
{
    const int width = getWidth(), height = getHeight();
    versionGroup->setBounds (0, 8, width, 60);
    updateButton->setTopRightPosition (width - 8,
                                       (versionGroup->getHeight() + headHeight) / 2 - buttonHeight / 2);

    int y = versionGroup->getHeight() + 16;
    latencyGroup->setBounds (0, y, width, 65);
    y += latencyGroup->getHeight() + 8;

    hardwareGroup->setBounds (0, y, width, height - y);
    list->setBounds (10, 20, width - 20, hardwareGroup->getHeight() - 74);
    saveButton->setBounds (10, hardwareGroup->getHeight() - 44, 10, buttonHeight);
    saveButton->changeWidthToFitText();
}
