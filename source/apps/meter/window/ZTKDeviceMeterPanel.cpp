/*
 * Lays out a panel with rows of gauges, a logo button at the left and a help button at the right
 * if there is an address for it. AddMeter() takes a gauge and its label, wraps them into one row
 * and sets the panel's height to fit. CallZTK2Updates() later hands the driver's information to
 * the gauges that take it. Positions are set in resized(), so the methods that add a button call
 * it themselves, because the panel's size doesn't change then.
 */
#include "meter/window/ZTKDeviceMeterPanel.h"

#include "look/ZTKLookAndFeel.h"
#include "meter/window/ZTKGauge.h"
#include "platform/app/ZTOutside.h"

namespace
{
constexpr int margin = 5;
constexpr int rowWidth = 288, rowHeight = ZTKGaugeMeter::height, rowStep = rowHeight + 2;
// Both are distances from a right edge. A row starts 283 + 5 = 288 before the panel's right edge,
// which is just its width, and the gauge starts at 288 - 258 = 30 within the row, leaving that
// space to the label.
constexpr int rowFromRight = 283, gaugeFromRight = 258;
constexpr int buttonHeight = 34, logoWidth = 45, helpWidth = 80;

ZTKLookAndFeel* lookOf (const juce::Component& component)
{
    // Null when the component has another kind of look, so callers test the result and then keep
    // the font they have.
    return dynamic_cast<ZTKLookAndFeel*> (&component.getLookAndFeel());
}
} // namespace

ZTKLogoButton::ZTKLogoButton (const juce::String& text) : juce::TextButton (text)
{
    setColour (textColourOnId, findColour (ZTKLookAndFeel::accentColourId));
    if (auto* const commands = getCommandManager())
        commands->addListener (this);
}

ZTKLogoButton::~ZTKLogoButton()
{
    // The manager keeps a plain pointer to its listeners and would go on calling a button that is
    // gone.
    if (auto* const commands = getCommandManager())
        commands->removeListener (this);
}

void ZTKLogoButton::paint (juce::Graphics& g)
{
    // A button tied to a command takes its toggle state from that command, which can switch it
    // off. It is put back before drawing, without a notification, so that no click is reported.
    if (! getToggleState())
        setToggleState (true, juce::dontSendNotification);
    // The font is set on the look and not on the button, so it has to be set right before each
    // drawing.
    if (auto* const look = lookOf (*this))
        look->setTextButtonFont (look->getLogoFont (0));
    juce::TextButton::paint (g);
}

void ZTKLogoButton::applicationCommandListChanged()
{
    setToggleState (true, juce::dontSendNotification);
    repaint();
}

//======================================================================================================================
class ZTKDeviceMeterPanel::ZTKDeviceMeter : public juce::Component
{
public:
    ZTKDeviceMeter (std::unique_ptr<juce::Component> gaugeToOwn, std::unique_ptr<juce::Label> labelToOwn)
        : juce::Component ("DeviceMeter"), gauge (std::move (gaugeToOwn)), label (std::move (labelToOwn))
    {
        addAndMakeVisible (*gauge);
        addAndMakeVisible (*label);
        // Setting the size calls resized(), which uses the gauge, so this can be done only once
        // the members are filled.
        setBounds (0, 0, rowWidth, rowHeight);
    }

    void resized() override { gauge->setTopLeftPosition (getWidth() - gaugeFromRight, 0); }

    // Members are destroyed in reverse order: the label, which is attached to the gauge, goes
    // before it.
    const std::unique_ptr<juce::Component> gauge;
    const std::unique_ptr<juce::Label> label;
};

ZTKDeviceMeterPanel::ZTKDeviceMeterPanel (const juce::String& text, int width, int height)
    : juce::Component (text), title (text)
{
    setBounds (0, 0, width, height);
}

// Defined here because destroying the rows needs the complete ZTKDeviceMeter, which the header
// only declares.
ZTKDeviceMeterPanel::~ZTKDeviceMeterPanel() = default;

void ZTKDeviceMeterPanel::AddMeter (std::unique_ptr<juce::Component> gauge,
                                    std::unique_ptr<juce::Label> label)
{
    gauge->setSize (ZTKGaugeMeter::width, rowHeight);
    if (const auto* const look = lookOf (*this))
        label->setFont (look->getDefaultListFont (0));
    label->setSize (32, rowHeight);
    label->setJustificationType (juce::Justification::centredRight);
    label->setColour (juce::Label::textColourId, findColour (ZTKLookAndFeel::textColourId));
    // An attached label follows its gauge, so resized() of the row needs to move the gauge alone.
    label->attachToComponent (gauge.get(), true);

    // Both pointers are empty after this line; all that is set on gauge and label has to come
    // before it.
    meters.push_back (std::make_unique<ZTKDeviceMeter> (std::move (gauge), std::move (label)));
    addAndMakeVisible (*meters.back());
    // The height follows from the number of rows and replaces the one given to the constructor.
    // Three rows take 3 * rowStep + 10.
    setSize (getWidth(), rowStep * (int) meters.size() + 2 * margin);
}

void ZTKDeviceMeterPanel::CreatePowerButton (const juce::String& text, juce::CommandID command)
{
    logoButton = std::make_unique<ZTKLogoButton> (text);
    addAndMakeVisible (*logoButton);
    // The last argument keeps the button from making a tooltip out of the command.
    logoButton->setCommandToTrigger (getCommandManager(), command, false);
    resized();
}

void ZTKDeviceMeterPanel::SetHelpURL (const juce::String& address)
{
    // The old button goes first, so an empty address takes it away and a new one never leaves two.
    helpButton.reset();
    if (address.isEmpty())
        return;
    helpButton = std::make_unique<ZTKTextButton> ("Get Help");
    // The address is captured by value because the button outlives this call.
    helpButton->onClick = [address] { ZTOutside::open (address); };
    addAndMakeVisible (*helpButton);
    resized();
}

void ZTKDeviceMeterPanel::CallZTK2Updates (CZTK2Info* info)
{
    // Gauges come in as plain components; one that doesn't implement the callback is passed over.
    for (const auto& meter : meters)
        if (auto* const gauge = dynamic_cast<ZTK2DeviceUpdateCallback*> (meter->gauge.get()))
            gauge->Update (info);
}

void ZTKDeviceMeterPanel::resized()
{
    // Both buttons are centred in the height: a panel of 100 puts them at (100 - 34) / 2 = 33.
    const int buttonTop = (getHeight() - buttonHeight) / 2;
    int y = margin;
    for (const auto& meter : meters)
    {
        meter->setTopLeftPosition (getWidth() - margin - rowFromRight, y);
        y += rowStep;
    }
    if (logoButton != nullptr)
        logoButton->setBounds (margin, buttonTop, logoWidth, buttonHeight);
    if (helpButton != nullptr)
        helpButton->setBounds (getWidth() - helpWidth - 10, buttonTop, helpWidth, buttonHeight);
}

void ZTKDeviceMeterPanel::paint (juce::Graphics& g)
{
    juce::LookAndFeel_V2::drawBevel (g, 0, 0, getWidth(), getHeight(), 1,
                                     findColour (ZTKLookAndFeel::lightEdgeColourId),
                                     findColour (ZTKLookAndFeel::darkEdgeColourId), true, true);
    if (! meters.empty())
        return;

    g.setColour (juce::Colour (255, 104, 92)); // a red that can be read on this ground
    // The title is the message. It gives up the help button's width on the right so that the two
    // don't overlap much.
    g.drawFittedText (title, 0, 0, getWidth() - (helpButton != nullptr ? helpButton->getWidth() : 0),
                      getHeight(), juce::Justification::centred, 1);
}
