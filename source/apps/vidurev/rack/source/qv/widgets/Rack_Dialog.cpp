#include "widgets/Rack_Dialog.h"

#include "look/ZTFrame.h"
#include "look/ZTPanel.h"
#include "paint/Rack_LookAndFeel.h"
#include "platform/app/ZTCapitals.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTWindowLayer.h"
#include "widgets/Rack_StaticText.h"
#include "window/Rack_Window.h"
#include "window/ZTKeys.h"

namespace
{
constexpr int headerHeight = ZTPanel::headerHeight, gap = ZTPanel::gap;
}

void Rack_DialogContent::paint (juce::Graphics& g) { ZTPanel::paintGround (g, getLocalBounds()); }

//======================================================================================================================
Rack_Dialog::Rack_Dialog (juce::Component* sourceComponent, const juce::String& title)
    : juce::DialogWindow ({}, GetRackLookAndFeel()->getColor (RackColor::plate), true, false),
      source (sourceComponent), content (new Rack_DialogContent)
{
    // Automation, and the log of what nobody could see, know a window without a title bar by this.
    setTitle (title);
    setLookAndFeel (GetRackLookAndFeel());
    setUsingNativeTitleBar (false);
    setTitleBarHeight (0);
    setTitleBarButtonsRequired (0, false);
    setResizable (false, false);
    setContentOwned (content, false);
    setAlwaysOnTop (true); // before the window exists, or it would be made twice

    if (title.isNotEmpty())
    {
        header = add (new Rack_StaticText (ZTCapitals (title)));
        header->SetButtonInfoID ("Blank");
        header->SetFontInfoID ("Dialog-Header-Font");
    }
}

Rack_Dialog::~Rack_Dialog()
{
    clearContentComponent();
    setLookAndFeel (nullptr);
    if (source != nullptr)
        source->repaint();
}

Rack_Window* Rack_Dialog::GetSrcRackWindow() const
{
    return dynamic_cast<Rack_Window*> (source.getComponent());
}

Rack_TextButton* Rack_Dialog::addButton (const juce::String& text, bool isDefault,
                                         juce::Button::Listener& listener)
{
    auto* button = add (new Rack_TextButton (text, nullptr));
    button->SetButtonInfoID (isDefault ? "Dialog-Default-Text-Button" : "Popover-Text-Button");
    button->addListener (&listener);
    return button;
}

//======================================================================================================================
int Rack_Dialog::resizeHeader()
{
    if (header == nullptr)
        return 0;

    header->setBounds (0, 0, content->getWidth(), headerHeight);
    return headerHeight + gap;
}

void Rack_Dialog::centerDialogContent()
{
    const auto& displays = juce::Desktop::getInstance().getDisplays();
    const auto* display = source != nullptr ? displays.getDisplayForRect (source->getScreenBounds())
                                            : displays.getPrimaryDisplay();
    const auto area = display != nullptr ? display->userArea : juce::Rectangle<int>();

    setBounds (content->getLocalBounds().withCentre (area.getCentre()));
    resized();
}

int Rack_Dialog::doModalLoop()
{
    createViews();
    centerDialogContent();
    if (ZTDialogs::canAsk())
        addToDesktop();

    const int result = ZTDialogs::run (*this);
    setVisible (false);
    return result == ZTDialogs::cancelled ? 0 : result;
}

void Rack_Dialog::exitWithResult (int result)
{
    juce::MessageManager::callAsync (
        [dialog = SafePointer<Rack_Dialog> (this), result]
        {
            if (dialog != nullptr)
                dialog->exitModalState (result);
        });
}

void Rack_Dialog::visibilityChanged()
{
    juce::DialogWindow::visibilityChanged();
    if (isVisible())
        ZTWindowLayer::takeKeyboard (*this);
}

void Rack_Dialog::paintOverChildren (juce::Graphics& g) { ZTFrame::paint (g, getLocalBounds()); }

void Rack_Dialog::closeButtonPressed() { exitModalState (ZTDialogs::cancelled); }

bool Rack_Dialog::keyPressed (const juce::KeyPress& key)
{
    if (ZTKeys::isOnlyCommand (key.getModifiers()))
        for (auto* part : content->getChildren())
            if (auto* button = dynamic_cast<Rack_TextButton*> (part);
                button != nullptr && button->isEnabled()
                && ZTCapitals (button->getButtonText())
                       .startsWithChar (
                           juce::CharacterFunctions::toUpperCase ((juce::juce_wchar) key.getKeyCode())))
            {
                button->triggerClick();
                return true;
            }
    return juce::DialogWindow::keyPressed (key);
}

bool Rack_Dialog::escapeKeyPressed()
{
    closeButtonPressed();
    return true;
}
