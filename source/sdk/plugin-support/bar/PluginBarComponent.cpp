#include "bar/PluginBarComponent.h"

#include "gui/ZTGuiSupport.h"
#include "plug/CZTKPlug.h"

namespace
{
constexpr int cardTypeX = 38, settingsX = 76, buttonY = 2, separatorY = 4;
constexpr int updateIntervalMs = 100;
} // namespace

PluginBarComponent::PluginBarComponent (std::shared_ptr<PluginBarLink> link, int featureBits)
    : juce::Component ("PluginBar"), plugIn (std::move (link)), features (featureBits),
      background ("plugbar_panel_usesettingsmenu"), rightBorder ("plugbar_panel_rightborder"),
      separator ("plugbar_panel_separator"), cardType ("plugbar_cardtype"),
      settingsStrip ("plugbar_settingsmenu"), zeroLatencyStrip ("plugbar_zerolatency"),
      helpStrip ("plugbar_helpmenu"), settingsLook (PluginBarMenuLookAndFeel::settingsMenu),
      helpLook (PluginBarMenuLookAndFeel::helpMenu)
{
    const PluginBarPicture* const pictures[] = { &background,    &rightBorder,      &separator, &cardType,
                                                 &settingsStrip, &zeroLatencyStrip, &helpStrip };
    isDecoded =
        std::all_of (std::begin (pictures), std::end (pictures), [] (auto* p) { return p->isValid(); });
    if (isDecoded)
    {
        initializePluginBarButton (settingsButton, settingsStrip);
        initializePluginBarButton (zeroLatencyButton, zeroLatencyStrip);
        initializePluginBarButton (helpButton, helpStrip);
        updateButtonPictures();
    }
    setWantsKeyboardFocus (shouldPassKeypressesToHost());
}

PluginBarComponent::~PluginBarComponent()
{
    detectedLossOfFocus (false); // an open menu is drawn with this bar's look
}

void PluginBarComponent::initializePluginBarButton (juce::ImageButton& button, const PluginBarPicture& strip)
{
    button.setSize (strip.getWidth(), strip.getHeight() / 3);
    button.setTriggeredOnMouseDown (true);
    button.setWantsKeyboardFocus (false);
    button.addListener (this);
    addAndMakeVisible (button);
}

void PluginBarComponent::updateButtonPictures()
{
    for (const auto& [button, strip] :
         { std::pair (&settingsButton, &settingsStrip), std::pair (&zeroLatencyButton, &zeroLatencyStrip),
           std::pair (&helpButton, &helpStrip) })
    {
        // Frames one above the other: at rest, under the pointer, pressed or on.
        const auto frame = button->getLocalBounds();
        const auto rest = strip->getPart (frame, scale);
        const auto down = strip->getPart (frame.translated (0, frame.getHeight() * 2), scale);
        const juce::Colour none;
        button->setImages (false, true, false, rest, 1.0f, none, rest, 1.0f, none, down, 1.0f, none);
    }
}

//======================================================================================================================
void PluginBarComponent::makeNativeWindow (void* window)
{
    setOpaque (true);
    const auto view = ZTGuiSupport::zt_getNSViewRect (window);
    lastPosition = { 0, view.getHeight() - height, view.getWidth(), height };
    setBounds (lastPosition);
    ZTGuiSupport::zt_attachComponentToWindowRef (*this, window);
    repaint();
}

void PluginBarComponent::removeNativeWindow()
{
    stopTimer();
    removeFromDesktop();
}

bool PluginBarComponent::setWindowPosition (juce::Rectangle<int> position)
{
    if (position == lastPosition)
        return false;

    detectedLossOfFocus (true); // an open menu doesn't move along
    auto& properties = getProperties();
    const auto moved = position.getPosition() - std::exchange (lastPosition, position).getPosition();
    setScaleFor (position.getHeight());
    if (isOnDesktop())
    {
        setSize (juce::roundToInt ((float) position.getWidth() / scale),
                 juce::roundToInt ((float) position.getHeight() / scale));
        properties.set ("deltaX", (int) properties["deltaX"] + moved.x);
        properties.set ("deltaY", (int) properties["deltaY"] + moved.y);
        ZTGuiSupport::zt_updateComponentPos (*this);
        return true;
    }
    properties.set ("deltaX", 0);
    properties.set ("deltaY", 0);
    setBounds (position);
    return true;
}

void PluginBarComponent::setScaleFor (int pixelHeight)
{
    // Hosts of one kind give the whole view's height.
    constexpr float smallest = 1.2f, largest = 4;
    const float wanted = (float) pixelHeight / height;
    const float next = wanted >= smallest && wanted <= largest && ! isAAX() ? wanted : 1.0f;
    ZTGuiSupport::setScale (next);
    if (std::exchange (scale, next) == next)
        return;

    if (isDecoded)
        updateButtonPictures();
    if (auto* peer = getPeer())
        peer->updateBounds(); // the size in units may stay as it is
}

bool PluginBarComponent::isAAX()
{
    return plugIn->ask ([] (auto& host)
                        { return host.getPlug() != nullptr && host.getPlug()->GetHost().IsAAXPlugin(); });
}

bool PluginBarComponent::shouldPassKeypressesToHost()
{
    return plugIn->ask ([] (auto& host) { return host.isRTASAdaptorHost() || host.isAbletonLiveHost(); });
}

bool PluginBarComponent::keyPressed (const juce::KeyPress& key)
{
    if (! shouldPassKeypressesToHost() || ! getProperties()["carbonParent"])
        return false;

    ZTGuiSupport::zt_forwardCurrentKeyEventToHost (*this, key);
    return true;
}

//======================================================================================================================
void PluginBarComponent::visibilityChanged()
{
    if (! isVisible())
        return stopTimer();

    updateDynamicControls();
    startTimer (updateIntervalMs);
}

void PluginBarComponent::timerCallback()
{
    if (std::exchange (hasLostFocus, false))
        detectedLossOfFocus (false);
    updateDynamicControls();
    ZTGuiSupport::zt_checkWindowVisibility (*this);
}

bool PluginBarComponent::detectedLossOfFocus (bool deferred)
{
    if (! isMenuShowing)
        return false;

    hasLostFocus = deferred;
    if (! deferred)
    {
        isMenuShowing = false;
        juce::PopupMenu::dismissAllActiveMenus();
    }
    return true;
}

int PluginBarComponent::getParameter (InternalPluginBarParams parameter)
{
    return plugIn->ask ([=] (auto& host) { return host.getPluginBarParameter (parameter); });
}

void PluginBarComponent::updateDynamicControls()
{
    if (! isDecoded)
        return;

    zeroLatencyButton.setToggleState (getParameter (kBarZeroLatency) != 0, juce::dontSendNotification);
    const bool offers = getParameter (kBarOffersZeroLatency) != 0;
    if (std::exchange (offersZeroLatency, offers) != offers)
    {
        resized();
        repaint();
    }
}

void PluginBarComponent::resized()
{
    if (! isDecoded)
        return;

    // That form's hosts give the whole view's height.
    const int lastHeight = lastPosition.getHeight();
    if (lastHeight != 0 && lastHeight != height && getBounds() != lastPosition && isAAX())
        return setBounds (lastPosition);

    offersZeroLatency = getParameter (kBarOffersZeroLatency) != 0;
    zeroLatencyButton.setVisible ((features & hasZeroLatency) != 0 && offersZeroLatency);
    settingsButton.setTopLeftPosition (settingsX, buttonY);
    zeroLatencyButton.setTopLeftPosition (settingsButton.getRight() + 4, buttonY);
    helpButton.setTopLeftPosition (getWidth() - rightBorder.getWidth() - helpButton.getWidth() - 1, buttonY);
}

void PluginBarComponent::paint (juce::Graphics& g)
{
    if (! isDecoded)
        return;

    const int borderX = getWidth() - rightBorder.getWidth(), barHeight = getHeight();
    const auto fill = [&] (int x, int right, int pictureRight) {
        background.draw (g, { x, 0, right - x, barHeight },
                         { x, 0, pictureRight - x, background.getHeight() });
    };
    fill (0, cardTypeX, cardTypeX); // the maker's mark keeps its shape
    fill (cardTypeX, borderX, background.getWidth());
    rightBorder.draw (g, { borderX, 0, rightBorder.getWidth(), barHeight },
                      { rightBorder.getWidth(), rightBorder.getHeight() });
    cardType.draw (g, { cardTypeX, 0, cardType.getWidth(), barHeight },
                   { 0, barHeight, cardType.getWidth(), barHeight });

    const auto separate = [&] (int x)
    {
        separator.draw (g, { x, separatorY, separator.getWidth(), separator.getHeight() },
                        { separator.getWidth(), separator.getHeight() });
    };
    separate (cardTypeX + cardType.getWidth() + 2);
    separate (settingsButton.getRight() + 2);
    if (zeroLatencyButton.isVisible())
        separate (zeroLatencyButton.getRight() + 1);
    separate (helpButton.getX() - separator.getWidth() - 2);
}

//======================================================================================================================
void PluginBarComponent::buttonClicked (juce::Button* button)
{
    if (button == &settingsButton)
        showSettingsPopupMenu();
    else if (button == &helpButton)
        showHelpPopupMenu();
    else
    {
        plugIn->tell (
            [] (auto& host) {
                host.setPluginBarParameter (kBarZeroLatency, ! host.getPluginBarParameter (kBarZeroLatency));
            });
        updateDynamicControls();
    }
}

void PluginBarComponent::showMenu (juce::PopupMenu& menu, juce::LookAndFeel& look, juce::Button& button,
                                   std::function<void (int)> chosen)
{
    menu.setLookAndFeel (&look);
    isMenuShowing = true;
    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (button),
                        [bar = SafePointer<PluginBarComponent> (this), chosen] (int item)
                        {
                            if (bar == nullptr)
                                return;
                            bar->isMenuShowing = false;
                            if (item != 0)
                                chosen (item);
                        });
}

void PluginBarComponent::showSettingsPopupMenu()
{
    using Host = PluginBarHostInternal;
    static constexpr struct
    {
        const char* text;
        Features feature; ///< the item's number too
        void (Host::*command)();
    } items[] = { { "Load Preset", canLoadPreset, &Host::loadVSTPreset },
                  { "Save Preset", canSavePreset, &Host::saveVSTPreset },
                  { "Copy Settings", canCopySettings, &Host::copyVSTPreset },
                  { "Paste Settings", canPasteSettings, &Host::pasteVSTPreset } };

    const bool canPaste = plugIn->ask ([] (Host& host) { return host.isClipboardPasteAvailable(); });
    juce::PopupMenu menu;
    for (const auto& item : items)
        if (item.feature == canPasteSettings && ! canPaste)
            menu.addItem (item.feature, "(Cannot Paste Settings)", false);
        else
            menu.addItem (item.feature, item.text, (features & item.feature) != 0);

    showMenu (menu, settingsLook, settingsButton,
              [this] (int chosen)
              {
                  for (const auto& item : items)
                      if (item.feature == chosen)
                          plugIn->tell ([command = item.command] (Host& host) { (host.*command)(); });
              });
}

void PluginBarComponent::showHelpPopupMenu()
{
    juce::PopupMenu menu;
    menu.addItem (1, "Manual");
    menu.addItem (2, "Web Info");
    showMenu (menu, helpLook, helpButton,
              [this] (int chosen) {
                  plugIn->tell ([=] (auto& host) { host.setPluginBarParameter (kBarDocumentation, chosen); });
              });
}
