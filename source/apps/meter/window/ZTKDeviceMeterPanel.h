#pragma once

#include "look/ZTKTextButton.h"
#include "meter/ZTKMeter.h"

/** The button with the product's name. It is always lit. */
class ZTKLogoButton : public juce::TextButton, private juce::ApplicationCommandManagerListener
{
public:
    explicit ZTKLogoButton (const juce::String& text);
    ~ZTKLogoButton() override;

    void paint (juce::Graphics&) override;

private:
    void applicationCommandInvoked (const juce::ApplicationCommandTarget::InvocationInfo&) override {}
    void applicationCommandListChanged() override;
};

/** A bevelled panel of the meter window: gauges in rows with their labels, or a message in red when there are none. */
class ZTKDeviceMeterPanel : public juce::Component
{
public:
    ZTKDeviceMeterPanel (const juce::String& title, int width, int height);
    ~ZTKDeviceMeterPanel() override;

    /** The panel grows by a row. A gauge that is a ZTK2DeviceUpdateCallback is told of the units. */
    void AddMeter (std::unique_ptr<juce::Component> gauge, std::unique_ptr<juce::Label>);

    /** A command of 0 makes a button that does nothing. */
    void CreatePowerButton (const juce::String& text, juce::CommandID);

    /** Where the button "Get Help" leads; without an address there is none. */
    void SetHelpURL (const juce::String& address);

    void CallZTK2Updates (CZTK2Info*);

    void resized() override;
    void paint (juce::Graphics&) override;

private:
    class ZTKDeviceMeter;

    std::vector<std::unique_ptr<ZTKDeviceMeter>> meters;
    std::unique_ptr<ZTKLogoButton> logoButton;
    std::unique_ptr<ZTKTextButton> helpButton;
    const juce::String title;

    JUCE_DECLARE_NON_COPYABLE (ZTKDeviceMeterPanel)
};
