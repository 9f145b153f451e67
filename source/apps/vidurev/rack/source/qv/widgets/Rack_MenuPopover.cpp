#include "widgets/Rack_MenuPopover.h"

#include "paint/Rack_LookAndFeel.h"
#include "widgets/Rack_MenuBarModel.h"
#include "window/Rack_Window.h"

namespace
{
constexpr int barHeight = 40;
}

Rack_MenuPopover* Rack_MenuPopover::show (Rack_Window& window, juce::Component* source, EAnchor anchor,
                                          Rack_PopoverListener* listener)
{
    auto* popover = new Rack_MenuPopover (window, listener);
    popover->_show (source, anchor);
    return popover;
}

Rack_MenuPopover::Rack_MenuPopover (Rack_Window& window, Rack_PopoverListener* l) : Rack_Popover (window, l)
{
    auto* model = GetMenuBarModel();
    auto* look = GetRackLookAndFeel();

    model->SetActive (true);
    model->addListener (this);
    menuBar.setLookAndFeel (look);
    menuBar.setModel (model);
    menuBar.setSize (2000, barHeight);
    addAndMakeVisible (menuBar);

    const auto names = model->getMenuBarNames();
    int width = 0;
    for (int i = 0; i < names.size(); ++i)
        width += look->getMenuBarItemWidth (menuBar, i, names[i]);
    setSize (width, barHeight);
}

Rack_MenuPopover::~Rack_MenuPopover()
{
    auto* model = GetMenuBarModel();
    juce::PopupMenu::dismissAllActiveMenus();
    menuBar.setModel (nullptr);
    menuBar.setLookAndFeel (nullptr);
    model->removeListener (this);
    model->SetActive (false);
}

void Rack_MenuPopover::paint (juce::Graphics& g)
{
    auto* look = GetRackLookAndFeel();
    g.fillAll (look->getColor (RackColor::plate));
    g.setColour (look->getColor (46));
    g.drawLine (1.0f, 0.0f, 1.0f, (float) getHeight(), 1.75f);
}

void Rack_MenuPopover::resized() { menuBar.setBounds (0, 1, getWidth(), getHeight()); }

/** An open menu takes the keys itself, so this one was struck right after it has closed. */
bool Rack_MenuPopover::keyPressed (const juce::KeyPress& key)
{
    if (key.isKeyCode (juce::KeyPress::escapeKey))
        return false;

    ClosePopover();
    return GetWindow()->keyPressed (key);
}

void Rack_MenuPopover::PopoverNowVisible()
{
    if (getParentComponent()->isCurrentlyModal (false) && std::exchange (firstShowPending, false))
        menuBar.showMenu (0);
}

void Rack_MenuPopover::menuBarItemsChanged (juce::MenuBarModel*) { ClosePopover(); }

void Rack_MenuPopover::menuCommandInvoked (juce::MenuBarModel*,
                                           const juce::ApplicationCommandTarget::InvocationInfo&)
{
    ClosePopover();
}

void Rack_MenuPopover::menuBarActivated (juce::MenuBarModel*, bool isActive)
{
    if (! isActive && ! isMouseOver (true))
        ClosePopover();
}
