/*
 * Provides the window around the tabs and forwards tab calls to them. The tabs exist only after
 * Initialize; before that, the forwarding methods do nothing or answer with a default. Closing
 * merely hides the window, so pages and their state last until it is destroyed.
 */
#include "meter/panel/ZTKSettingsDialogBase.h"

#include "shared/ProgramGlobals.h"

ZTKSettingsDialogBase::ZTKSettingsDialogBase (const juce::String& title, int width, int height)
    : juce::DocumentWindow (title, juce::Colours::black, minimiseButton | closeButton, true),
      contentWidth (width), contentHeight (height)
{
    setOpaque (true);
    setVisible (false);
    setTitleBarHeight (24);
    setDropShadowEnabled (true);
    // The command manager may be absent. With it, the program's shortcuts also work while this
    // window has the focus.
    if (auto* commands = getCommandManager())
        addKeyListener (commands->getKeyMappings());
    addKeyListener (this);
    lookAndFeelChanged();
}

ZTKSettingsDialogBase::~ZTKSettingsDialogBase()
{
    if (auto* commands = getCommandManager())
        removeKeyListener (commands->getKeyMappings());
    removeKeyListener (this);
}

bool ZTKSettingsDialogBase::Initialize()
{
    tabs = new ZTKSettingsTabbedComponent;
    tabs->setLookAndFeel (&getLookAndFeel());
    tabs->setSize (contentWidth, contentHeight);
    // The window takes ownership, so tabs must not be deleted here. True makes the window follow
    // the content's size, which is why that is set first.
    setContentOwned (tabs, true);
    return true;
}

void ZTKSettingsDialogBase::SetTabIndex (int index)
{
    if (tabs != nullptr)
        tabs->SetCurrentTabIndex (index);
}

int ZTKSettingsDialogBase::GetTabIndex() const { return tabs != nullptr ? tabs->GetCurrentTabIndex() : 0; }

ZTKSettingsPanelBase* ZTKSettingsDialogBase::GetCurrentContentComponent() const
{
    return tabs != nullptr ? tabs->GetCurrentContentComponent() : nullptr;
}

void ZTKSettingsDialogBase::SetTabIndexAndShow (int index)
{
    SetTabIndex (index);
    setVisible (true);
    toFront (true);
    // Comes last so that the page just selected is the one refreshed.
    Update();
}

int ZTKSettingsDialogBase::AddPanel (const juce::String& name, std::unique_ptr<ZTKSettingsPanelBase> panel)
{
    return tabs != nullptr ? tabs->AddPanel (name, std::move (panel)) : -1;
}

void ZTKSettingsDialogBase::SetPanelVisible (int index, bool visible)
{
    if (tabs != nullptr)
        tabs->SetPanelVisible (index, visible);
}

void ZTKSettingsDialogBase::CreateAreaToLeftOfButtons (int width)
{
    if (tabs != nullptr)
        tabs->CreateAreaToLeftOfButtons (width);
}

void ZTKSettingsDialogBase::closeButtonPressed() { setVisible (false); }

bool ZTKSettingsDialogBase::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    // The comparison includes modifiers, so Shift+Escape is passed on like any other key.
    if (key != juce::KeyPress (juce::KeyPress::escapeKey))
        return false;
    setVisible (false);
    return true;
}
