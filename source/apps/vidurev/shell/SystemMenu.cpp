#include "shell/SystemMenu.h"

#include "platform/app/ZTStatusArea.h"
#include "shared/ApplicationCommands.h"
#include "shared/ProgramGlobals.h"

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

class SystemMenu::Icon : private juce::SystemTrayIconComponent
{
public:
    explicit Icon (bool withQuitItem) : hasQuitItem (withQuitItem)
    {
        const auto picture = DrawIcon();
        setIconImage (picture, picture);
        setIconTooltip ("ZT Mixer Engine");
    }

private:
    void mouseDown (const juce::MouseEvent&) override;

    const bool hasQuitItem;
};

void SystemMenu::Icon::mouseDown (const juce::MouseEvent&)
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

//======================================================================================================================
SystemMenu::SystemMenu (bool withQuitItem) : hasQuitItem (withQuitItem)
{
    timerCallback();
    startTimer (1000);
}

SystemMenu::~SystemMenu() = default;

void SystemMenu::timerCallback()
{
    const auto now = ZTStatusArea::find();
    if (std::exchange (area, now) == now)
        return;
    icon.reset();
    if (now != 0)
        icon = std::make_unique<Icon> (hasQuitItem);
}
