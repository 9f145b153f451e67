#include "licence-pane/LicenceAssistant.h"

#include "licence-pane/LicenceLook.h"
#include "paint/ZTPaint.h"

using ZTPalette::colour;

namespace
{
constexpr int keysHeight = 64;
} // namespace

LicenceAssistant::LicenceAssistant (const juce::File& folder, std::function<void()> whenDone)
    : pane (folder), close (std::move (whenDone))
{
    addAndMakeVisible (pane);
    for (auto* label : { &closingTitle, &closingText })
    {
        addChildComponent (label);
        label->setJustificationType (juce::Justification::centred);
        label->setFont (ZTKLookAndFeel::getDefaultLookAndFeel()->getBoldFont (0).withHeight (
            label == &closingTitle ? 20.0f : 15.0f));
    }
    closingText.setComponentID ("closingText");
    closingText.setColour (juce::Label::textColourId, colour (ZTRole::text));

    const auto addKey = [this] (juce::TextButton& key, const char* id, void (LicenceAssistant::*pressed)())
    {
        key.setComponentID (id);
        key.setWantsKeyboardFocus (false);
        key.onClick = [this, pressed] { (this->*pressed)(); };
        addAndMakeVisible (key);
    };
    addKey (PreviousButton, "PreviousButton", &LicenceAssistant::goBack);
    addKey (NextButton, "NextButton", &LicenceAssistant::goOn);
    NextButton.getProperties().set (LicenceLook::isDefaultKey, true);

    pane.gotoNextPane = [this] { showPage (true); };
    pane.labelsChanged = [this] { updateLabels(); };
    setWantsKeyboardFocus (true);
    showPage (false);
    setSize (560, 494);
}

void LicenceAssistant::goBack()
{
    if (isOnLastPage || pane.shouldExitPane (EULA_PluginPane::Direction::previous))
        showPage (false);
}

void LicenceAssistant::goOn()
{
    if (isOnLastPage)
        close();
    else if (pane.shouldExitPane (EULA_PluginPane::Direction::next))
        showPage (true);
}

void LicenceAssistant::showPage (bool isLast)
{
    isOnLastPage = isLast;
    pane.setVisible (! isLast);
    closingTitle.setVisible (isLast);
    closingText.setVisible (isLast);
    PreviousButton.setEnabled (isLast);
    updateLabels();
    repaint();
}

void LicenceAssistant::updateLabels()
{
    PreviousButton.setButtonText (pane.label ("Go Back"));
    NextButton.setButtonText (pane.label (isOnLastPage ? "Close" : "Continue"));
    closingTitle.setText (pane.label ("Closing Title"), juce::dontSendNotification);
    closingText.setText (pane.label (! pane.isConsentStored() ? "Consent Not Stored"
                                     : pane.sendsMetrics()    ? "Consent Given"
                                                              : "Consent Refused"),
                         juce::dontSendNotification);
}

juce::Rectangle<int> LicenceAssistant::pageArea() const
{
    return getLocalBounds().withTrimmedBottom (keysHeight);
}

void LicenceAssistant::paint (juce::Graphics& g)
{
    const auto area = getLocalBounds().toFloat();
    g.fillAll (colour (ZTRole::strip));
    g.setColour (colour (ZTRole::column));
    g.fillRect (area.withTop (area.getBottom() - keysHeight));
    ZTPaint::grooveAcross (g, area.withTop (area.getBottom() - keysHeight).withHeight (2));
    if (isOnLastPage)
        ZTPaint::tray (g, pageArea().reduced (16).toFloat());
}

void LicenceAssistant::resized()
{
    pane.setBounds (pageArea());
    auto text = pageArea().reduced (60, 40);
    closingTitle.setBounds (text.removeFromTop (text.getHeight() / 3).removeFromBottom (40));
    closingText.setBounds (text.removeFromTop (120));

    auto keys = getLocalBounds().removeFromBottom (keysHeight).reduced (14, 15);
    NextButton.setBounds (keys.removeFromRight (109));
    keys.removeFromRight (5);
    PreviousButton.setBounds (keys.removeFromRight (109));
}

bool LicenceAssistant::keyPressed (const juce::KeyPress& key)
{
    if (auto* button = dynamic_cast<juce::Button*> (getCurrentlyFocusedComponent());
        button != nullptr && key.isKeyCode (juce::KeyPress::spaceKey))
    {
        button->triggerClick();
        return true;
    }
    if (! key.isKeyCode (juce::KeyPress::returnKey))
        return pane.keyPressed (key);
    goOn();
    return true;
}
