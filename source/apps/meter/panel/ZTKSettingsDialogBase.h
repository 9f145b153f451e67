#pragma once

#include "meter/panel/ZTKSettingsTabbedComponent.h"

/** The window of a settings dialog with tabs. The close button and Escape hide it; it keeps its pages
    until it is destroyed. */
class ZTKSettingsDialogBase : public juce::DocumentWindow, public juce::KeyListener
{
public:
    ZTKSettingsDialogBase (const juce::String& title, int contentWidth, int contentHeight);
    ~ZTKSettingsDialogBase() override;

    /** Makes the content; until then there are no tabs. */
    virtual bool Initialize();

    /** Called whenever a page is shown. */
    virtual void Update() {}

    void SetTabIndex (int index);
    int GetTabIndex() const;
    void SetTabIndexAndShow (int index);
    ZTKSettingsPanelBase* GetCurrentContentComponent() const;

    /** Answers the index of the new tab, -1 without content. */
    int AddPanel (const juce::String& name, std::unique_ptr<ZTKSettingsPanelBase>);
    void SetPanelVisible (int index, bool visible);
    void CreateAreaToLeftOfButtons (int width);

    void closeButtonPressed() override;
    using juce::DocumentWindow::keyPressed;
    bool keyPressed (const juce::KeyPress&, juce::Component* originator) override;

private:
    ZTKSettingsTabbedComponent* tabs = nullptr; // owned by the window as its content
    int contentWidth, contentHeight;
};
