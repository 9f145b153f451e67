#pragma once

#include "look/ZTKTextButton.h"

/** A page of a settings dialog. */
class ZTKSettingsPanelBase : public juce::Component
{
public:
    /** Called once, when the panel has become part of the dialog. */
    virtual bool Initialize() { return true; }
};

/** Settings pages behind a row of tab buttons; one page is shown at a time. */
class ZTKSettingsTabbedComponent : public juce::Component
{
public:
    ZTKSettingsTabbedComponent();

    /** Answers the index of the new tab. */
    int AddPanel (const juce::String& title, std::unique_ptr<ZTKSettingsPanelBase>);

    /** Also selects a tab whose button is hidden. An index that does not exist changes nothing. */
    void SetCurrentTabIndex (int index);
    int GetCurrentTabIndex() const { return currentTab; }
    ZTKSettingsPanelBase* GetCurrentContentComponent() const;

    /** Shows or hides a tab's button. Where the current one goes, a neighbour is selected. */
    void SetPanelVisible (int index, bool visible);

    /** Keeps that much room free before the first button. */
    void CreateAreaToLeftOfButtons (int width);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    struct Tab
    {
        std::unique_ptr<ZTKTextButton> button;
        std::unique_ptr<ZTKSettingsPanelBase> panel;
    };

    int FindNeighbour (int index) const;

    int currentTab = 0;
    int areaToLeft = 0;
    std::vector<Tab> tabs;

    JUCE_DECLARE_NON_COPYABLE (ZTKSettingsTabbedComponent)
};
