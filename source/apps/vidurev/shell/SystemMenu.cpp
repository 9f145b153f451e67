#include "shell/SystemMenu.h"

#include "shared/ProgramGlobals.h"
#include "shell/ApplicationCommands.h"

namespace
{
/** There is no picture file so far: three faders tell the mixer from its neighbours. */
juce::Image DrawIcon()
{
    constexpr int size = 18;
    juce::Image icon (juce::Image::ARGB, size, size, true);
    juce::Graphics g (icon);
    g.setColour (juce::Colours::lightgrey);
    for (int fader = 0; fader < 3; ++fader)
    {
        g.fillRect (3 + fader * 6, 1, 1, size - 2);
        g.fillRect (1 + fader * 6, 4 + (fader * 5) % 9, 5, 3);
    }
    return icon;
}
} // namespace

SystemMenu::SystemMenu (bool withQuitItem) : hasQuitItem (withQuitItem)
{
    const auto icon = DrawIcon();
    setIconImage (icon, icon);
    setIconTooltip ("ZT Mixer Engine");
}

void SystemMenu::mouseDown (const juce::MouseEvent&)
{
    using namespace ApplicationCommands;
    juce::PopupMenu menu;
    menu.addItem (kShowRackWindows, "Vidurev");
    menu.addItem (kShowRackSettings, "Vidurev Settings");
    menu.addItem (kLaunchMeter, "ZTK Meter & Control Panel");
    menu.addSeparator();
    menu.addItem (kNewRackWindow, "New Vidurev Window");
    if (hasQuitItem)
    {
        menu.addSeparator();
        menu.addItem (kQuit, "Quit Mixer Server");
    }

    menu.showMenuAsync (juce::PopupMenu::Options(),
                        [] (int chosen)
                        {
                            if (auto* commands = getCommandManager(); chosen != 0 && commands != nullptr)
                                commands->invokeDirectly (chosen, true);
                        });
}
