#pragma once

#include "server/transport/Ntwk_LogText.h"

/** What the network has to tell, on the settings page. */
class Rack_Logs : public juce::Component
{
public:
    Rack_Logs()
    {
        text.setLookAndFeel (&lookAndFeel);
        addAndMakeVisible (text);
    }
    ~Rack_Logs() override { text.setLookAndFeel (nullptr); }

    void resized() override { text.setBounds (10, 10, getWidth() - 20, getHeight() - 20); }

private:
    juce::LookAndFeel_V3 lookAndFeel;
    Ntwk_LogText text;
};
