/*
 * Holds a row of keys along the lower edge, paints the header, and lets the panel be moved by it.
 * A derived panel adds its keys in order, can ask for their total width to choose its own, and
 * calls placeKeys() once it has its size. Pushing needs a press in the header first, which
 * mouseDrag() then relies on.
 */
#include "look/ZTPanelWithKeys.h"

#include "look/ZTFrame.h"
#include "look/ZTPanel.h"
#include "look/ZTPanelKey.h"
#include "paint/ZTPalette.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTWindowLayer.h"

ZTPanelWithKeys::ZTPanelWithKeys (const juce::String& title, bool pushed, const juce::String& remark)
    : canBePushed (pushed)
{
    auto* const program = juce::JUCEApplicationBase::getInstance();
    // Stays empty otherwise, and paintHeader() then leaves out the line above the title.
    if (program != nullptr && (canBePushed || ZTWindowLayer::isUserElsewhere()))
        whose = program->getApplicationName() + remark;
    setName (title); // also of the native window
    setTitle (title);
    setOpaque (true);
    setWantsKeyboardFocus (true);
}

// Stands here because the array deletes its keys, and the header only declares their class.
ZTPanelWithKeys::~ZTPanelWithKeys() = default;

void ZTPanelWithKeys::addKey (const juce::String& text, bool isBright, std::function<void()> pressed)
{
    // The array owns the key; the panel only shows it.
    auto* const key = keys.add (new ZTPanelKey (text, isBright));
    key->onClick = std::move (pressed);
    addAndMakeVisible (key);
}

int ZTPanelWithKeys::getWidthOfKeys() const
{
    int width = 0;
    for (const auto* key : keys)
        width += key->getIdealWidth();
    return width;
}

void ZTPanelWithKeys::placeKeys()
{
    auto row = getLocalBounds().removeFromBottom (ZTPanel::keyHeight);
    // From the right, so the last one added gets the corner. In a panel 300 wide, keys of 91 and
    // 80 lie at 129 and 220.
    for (int i = keys.size(); --i >= 0;)
        keys[i]->setBounds (row.removeFromRight (keys[i]->getIdealWidth()));
}

void ZTPanelWithKeys::paintHeader (juce::Graphics& g, juce::Rectangle<int> header, bool isWarning) const
{
    if (whose.isNotEmpty())
    {
        g.setColour (ZTPalette::colour (ZTRole::text));
        g.setFont (ZTPanel::getFont (12));
        // Takes its 16 pixels off the header, so the title is centred in what is left: 24 of 40.
        g.drawFittedText (whose, header.removeFromTop (16).withTrimmedTop (4), juce::Justification::centred,
                          1);
    }
    ZTPanel::paintTitle (g, header, getTitle(), isWarning);
}

void ZTPanelWithKeys::paintOverChildren (juce::Graphics& g)
{
    if (isOnDesktop())
        ZTFrame::paint (g, getLocalBounds());
}

/** A click beside it shows where it is, without a sound. */
void ZTPanelWithKeys::inputAttemptWhenModal()
{
    juce::ModalComponentManager::getInstance()->bringModalComponentsToFront();
    ZTDialogs::turnTo (*this);
}

void ZTPanelWithKeys::mouseDown (const juce::MouseEvent& e)
{
    // Decided at the press, so a drag that begins lower down never moves the window, even if it
    // passes the header.
    isPushed = canBePushed && isOnDesktop() && e.y < ZTPanel::headerHeight;
    if (isPushed)
        dragger.startDraggingComponent (this, e);
}

void ZTPanelWithKeys::mouseDrag (const juce::MouseEvent& e)
{
    if (! isPushed)
        return;

    dragger.dragComponent (this, e, nullptr);
    ZTWindowLayer::keepPlace (*this);
}
