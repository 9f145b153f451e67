#pragma once

#include "widgets/Rack_Popover.h"

/** The window's menu bar, shown beside the button MENU. */
class Rack_MenuPopover : public Rack_Popover, public juce::MenuBarModel::Listener
{
public:
    static Rack_MenuPopover* show (Rack_Window&, juce::Component* source, EAnchor, Rack_PopoverListener*);

    Rack_MenuPopover (Rack_Window&, Rack_PopoverListener*);
    ~Rack_MenuPopover() override;

    void paint (juce::Graphics&) override;
    void resized() override;
    bool keyPressed (const juce::KeyPress&) override;
    void PopoverNowVisible() override;

    void menuBarItemsChanged (juce::MenuBarModel*) override;
    void menuCommandInvoked (juce::MenuBarModel*,
                             const juce::ApplicationCommandTarget::InvocationInfo&) override;
    void menuBarActivated (juce::MenuBarModel*, bool isActive) override;

private:
    juce::MenuBarComponent menuBar;
    bool firstShowPending = true;
};
