#include "licence-pane/AgreementSheet.h"

#include "licence-pane/LicenceLook.h"
#include "paint/ZTPaint.h"

using ZTPalette::colour;

namespace
{
constexpr int width = 400, titleHeight = 40, messageHeight = 80, keysHeight = 46;
} // namespace

AgreementSheet::AgreementSheet (const Texts& texts, std::function<void (Answer)> whenAnswered)
    : answered (std::move (whenAnswered))
{
    const auto add = [this] (juce::Component& part, const char* id)
    {
        part.setComponentID (id);
        addAndMakeVisible (part);
    };
    add (IBalertTitle_, "IBalertTitle_");
    add (IBalertMessage_, "IBalertMessage_");
    IBalertTitle_.setText (texts.title.toUpperCase(), juce::dontSendNotification);
    IBalertMessage_.setText (texts.message, juce::dontSendNotification);

    const auto* look = ZTKLookAndFeel::getDefaultLookAndFeel();
    for (auto* label : { &IBalertTitle_, &IBalertMessage_ })
    {
        label->setFont (look->getBoldFont (0).withHeight (label == &IBalertTitle_ ? 17.0f : 15.0f));
        label->setJustificationType (juce::Justification::centred);
        label->setMinimumHorizontalScale (1); // a long line is broken, not squeezed
        label->setInterceptsMouseClicks (false, false);
    }

    const auto addKey = [&] (juce::TextButton& key, const char* id, const juce::String& text, Answer meaning)
    {
        add (key, id);
        key.setButtonText (text);
        key.setWantsKeyboardFocus (false);
        key.onClick = [this, meaning] { answer (meaning); };
    };
    addKey (IBalertReadLicenseButton_, "IBalertReadLicenseButton_", texts.readLicense, readLicense);
    addKey (IBalertDisagreeButton_, "IBalertDisagreeButton_", texts.disagree, disagree);
    addKey (IBalertAgreeButton_, "IBalertAgreeButton_", texts.agree, agree);
    IBalertAgreeButton_.getProperties().set (LicenceLook::isDefaultKey, true);
    setWantsKeyboardFocus (true);
}

void AgreementSheet::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colours::black.withAlpha (0.55f));
    const auto area = box.toFloat();
    ZTPaint::plate (g, area, colour (ZTRole::strip), ZTPaint::popoverCorner, ZTPaint::Height::raised);
    g.setColour (colour (ZTRole::column));
    g.fillRect (area.withHeight (titleHeight).reduced (2));
    ZTPaint::grooveAcross (g, area.withTrimmedTop (titleHeight).withHeight (2).reduced (1, 0));
    ZTPaint::tray (g, area.withTrimmedTop (titleHeight + 6).withHeight (messageHeight - 8).reduced (6, 0));
    g.setColour (colour (ZTRole::brightKey));
    g.drawRoundedRectangle (area, ZTPaint::popoverCorner, 1);
}

void AgreementSheet::resized()
{
    box = juce::Rectangle<int> (width, titleHeight + messageHeight + keysHeight)
              .withCentre (getLocalBounds().getCentre());
    auto inside = box;
    IBalertTitle_.setBounds (inside.removeFromTop (titleHeight));
    IBalertMessage_.setBounds (inside.removeFromTop (messageHeight).reduced (30, 8));

    inside = inside.reduced (6, 5);
    const int keyWidth = (inside.getWidth() - 12) / 3;
    for (auto* key : { &IBalertAgreeButton_, &IBalertDisagreeButton_, &IBalertReadLicenseButton_ })
    {
        key->setBounds (inside.removeFromRight (keyWidth));
        inside.removeFromRight (6);
    }
}

bool AgreementSheet::keyPressed (const juce::KeyPress& key)
{
    if (key.isKeyCode (juce::KeyPress::returnKey))
        answer (agree);
    else if (key.isKeyCode (juce::KeyPress::escapeKey))
        answer (readLicense);
    return true; // the window below waits
}

/** Whoever hears of it takes this sheet away, so it comes last. */
void AgreementSheet::answer (Answer given)
{
    juce::MessageManager::callAsync ([answered = answered, given] { answered (given); });
}
