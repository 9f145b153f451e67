#include "licence-pane/AgreementSheet.h"

#include "look/ZTFrame.h"
#include "look/ZTPanel.h"
#include "paint/ZTPaint.h"

namespace
{
constexpr int width = 400, messageHeight = 80;
constexpr int height = ZTPanel::headerHeight + messageHeight + ZTPanel::keyHeight + 2 * ZTPanel::gap;
} // namespace

AgreementSheet::AgreementSheet (const Texts& texts, std::function<void (Answer)> whenAnswered)
    : IBalertTitle_ (texts.title), IBalertReadLicenseButton_ (texts.readLicense, false),
      IBalertDisagreeButton_ (texts.disagree, false), IBalertAgreeButton_ (texts.agree, true),
      answered (std::move (whenAnswered))
{
    const auto add = [this] (juce::Component& part, const char* id)
    {
        part.setComponentID (id);
        addAndMakeVisible (part);
    };
    add (IBalertMessage_, "IBalertMessage_");
    IBalertMessage_.setText (texts.message, juce::dontSendNotification);
    IBalertMessage_.setFont (ZTPanel::getFont (15));
    IBalertMessage_.setJustificationType (juce::Justification::centred);
    IBalertMessage_.setMinimumHorizontalScale (1); // a long line is broken, not squeezed
    IBalertMessage_.setInterceptsMouseClicks (false, false);

    const auto addKey = [&] (juce::Button& key, const char* id, Answer meaning)
    {
        add (key, id);
        key.onClick = [this, meaning] { answer (meaning); };
    };
    addKey (IBalertReadLicenseButton_, "IBalertReadLicenseButton_", readLicense);
    addKey (IBalertDisagreeButton_, "IBalertDisagreeButton_", disagree);
    addKey (IBalertAgreeButton_, "IBalertAgreeButton_", agree);
    setWantsKeyboardFocus (true);
}

void AgreementSheet::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colours::black.withAlpha (0.5f));
    juce::Path shape;
    shape.addRoundedRectangle (box, ZTPaint::popoverCorner);
    const juce::Graphics::ScopedSaveState state (g);
    g.reduceClipRegion (shape);
    ZTPanel::paintGround (g, box);
    ZTPanel::paintTitle (g, box.withHeight (ZTPanel::headerHeight), IBalertTitle_);
}

void AgreementSheet::paintOverChildren (juce::Graphics& g)
{
    ZTFrame::paint (g, box, ZTFrame::Corners::round);
}

void AgreementSheet::resized()
{
    box = juce::Rectangle<int> (width, height).withCentre (getLocalBounds().getCentre());
    auto inside = box.withTrimmedTop (ZTPanel::headerHeight);
    auto row = inside.removeFromBottom (ZTPanel::keyHeight);
    IBalertMessage_.setBounds (inside.reduced (30, 8));
    for (auto* key : { &IBalertAgreeButton_, &IBalertDisagreeButton_, &IBalertReadLicenseButton_ })
        key->setBounds (row.removeFromRight (width / 3));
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
