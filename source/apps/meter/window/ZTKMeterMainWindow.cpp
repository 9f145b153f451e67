/*
 * Forms the frame around the meter content: a low title bar with three buttons of its own, a
 * border, a menu and a target for dropped files. The content settles its size first, the window
 * fits itself around it, and that size becomes the lower limit for resizing. lookAndFeelChanged
 * makes the buttons, resized places them, and their clicks come back to methods of the window. The
 * menu is put together anew each time it opens.
 */
#include "meter/window/ZTKMeterMainWindow.h"

#include "look/ZTKLookAndFeel.h"

namespace
{
constexpr int titleHeight = 15;
constexpr int largest = 2000;
constexpr int menuWidth = 27, buttonHeight = 18;
} // namespace

ZTKMeterMainWindow::ZTKMeterMainWindow() : juce::DocumentWindow ("ZTK Meter", juce::Colours::black, 0, true)
{
    setTitleBarHeight (titleHeight);
    setDropShadowEnabled (true);
    toFront (true);

    content = new ZTKMeterContentComp;
    // The content needs its size before it is handed over, since the window then fits itself to
    // it.
    content->Initialize();
    setContentOwned (content, true);
    if (auto* const commands = getCommandManager())
        addKeyListener (commands->getKeyMappings());
    setResizeLimits (getWidth(), getHeight(), largest, largest);
    lookAndFeelChanged();
}

ZTKMeterMainWindow::~ZTKMeterMainWindow()
{
    if (auto* const commands = getCommandManager())
        removeKeyListener (commands->getKeyMappings());
}

void ZTKMeterMainWindow::lookAndFeelChanged()
{
    // The first element is a reference, so that the reset in the loop changes the window's own
    // member.
    const std::tuple<std::unique_ptr<juce::Button>&, int, std::function<void()>> buttons[] = {
        { menuButton, ZTKLookAndFeel::meterMenuButton, [this] { menuButtonPressed(); } },
        { closeButton, ZTKLookAndFeel::meterCloseButton, [this] { closeButtonPressed(); } },
        { minimiseButton, ZTKLookAndFeel::meterMinimiseButton, [this] { minimiseButtonPressed(); } },
    };
    for (const auto& [button, kind, clicked] : buttons)
    {
        // With the system's title bar the buttons are dropped, and the other methods must cope
        // with null pointers.
        button.reset (isUsingNativeTitleBar() ? nullptr : getLookAndFeel().createDocumentWindowButton (kind));
        if (button == nullptr)
            continue;
        button->onClick = clicked;
        button->setWantsKeyboardFocus (false);
        button->setTriggeredOnMouseDown (true);
        // Named with its class because a juce::ResizableWindow expects children to go into its
        // content, and objects to a plain call in debug builds.
        Component::addAndMakeVisible (*button);
    }
    // Comes last because the base class lays the window out again, which places the buttons just
    // made.
    juce::DocumentWindow::lookAndFeelChanged();
}

void ZTKMeterMainWindow::visibilityChanged()
{
    // The toolkit would give it the keyboard, whoever has opened it.
}

void ZTKMeterMainWindow::resized()
{
    juce::DocumentWindow::resized();
    const int border = getBorderThickness().getTop();
    getLookAndFeel().positionDocumentWindowButtons (*this, border, border, getWidth() - 2 * border,
                                                    titleHeight, minimiseButton.get(), nullptr,
                                                    closeButton.get(), true);
    // With a border of 1 and a width of 344 the button starts at x = 344 - 1 - 27 = 316. It is
    // higher than the bar, so y is (15 - 18) / 2 = -1 in whole numbers.
    if (menuButton != nullptr)
        menuButton->setBounds (getWidth() - border - menuWidth, (titleHeight - buttonHeight) / 2, menuWidth,
                               buttonHeight);
}

void ZTKMeterMainWindow::paint (juce::Graphics& g)
{
    // Passes over the painting of DocumentWindow, as the title bar is drawn below.
    juce::ResizableWindow::paint (g);
    g.setColour (getBackgroundColour().overlaidWith (juce::Colours::black.withAlpha ((juce::uint8) 128)));
    g.drawRect (getLocalBounds());

    const int border = getBorderThickness().getTop();
    const int width = getWidth() - 2 * border;
    // Moves the origin inside the border and clips to the bar. This must follow the frame, which
    // is drawn in the coordinates of the whole window.
    g.setOrigin (border, border);
    g.reduceClipRegion (0, 0, width, titleHeight);
    if (auto* const look = dynamic_cast<ZTKLookAndFeel*> (&getLookAndFeel()))
        look->drawMeterWindowTitleBar (*this, g, width, titleHeight, 6, juce::jmax (getWidth() - 12, 1),
                                       nullptr, true);
}

void ZTKMeterMainWindow::closeButtonPressed()
{
    juce::JUCEApplicationBase::getInstance()->systemRequestedQuit();
}

// Of several files only the first is loaded.
void ZTKMeterMainWindow::filesDropped (const juce::StringArray& files, int, int) { LoadZTFile (files[0]); }

//======================================================================================================================
juce::PopupMenu ZTKMeterMainWindow::MakeMenu() const
{
    // Asked afresh for each menu, so the two FireWire entries follow the devices that are there at
    // that moment.
    const ZTK2InfoRef info;
    const auto* const settings = GetAppPropertiesFile();
    const std::pair<ZTKMeterCommand, bool> items[] = {
        { kCommandSystemInfo, true },
        { kCommandConfiguration, true },
        { kCommandFireWire, info->FirewireDevicePresent() },
        { kCommandHelp, true },
        { kCommandAlwaysOnTop, true },
        { kCommandRevertToFireWire, info->IsFWCapableAudioDevicePresentOnTB() },
        { kCommandSendReporterCache,
          settings != nullptr && settings->getBoolValue ("EnableSendDataReporterCacheShortcut", false) },
    };

    juce::PopupMenu menu;
    for (const auto& [command, isThere] : items)
        if (isThere)
            menu.addCommandItem (getCommandManager(), command);
    return menu;
}

void ZTKMeterMainWindow::menuButtonPressed()
{
    MakeMenu().showMenuAsync (juce::PopupMenu::Options().withTargetComponent (menuButton.get()));
}
