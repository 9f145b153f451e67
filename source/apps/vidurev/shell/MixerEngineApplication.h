#pragma once

#include "ZTToolkit.h"

/** The program ZT Mixer Engine: owns the engine's life, its servers and the shell around them. */
class MixerEngineApplication : public juce::JUCEApplication
{
public:
    const juce::String getApplicationName() override;
    const juce::String getApplicationVersion() override;
    bool moreThanOneInstanceAllowed() override;

    void initialise (const juce::String& commandLine) override;
    void shutdown() override;
    void systemRequestedQuit() override;
};
