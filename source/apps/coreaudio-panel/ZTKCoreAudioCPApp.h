#pragma once

#include "ZTToolkit.h"

/** ZT CoreAudio Control Panel: has the mixer engine show its settings, and ends. The engine is started if need
    be. Exits with 1 when no engine could be reached. */
class ZTKCoreAudioCPApp : public juce::JUCEApplication
{
public:
    const juce::String getApplicationName() override { return "ZT CoreAudio Control Panel"; }
    const juce::String getApplicationVersion() override { return "9.13.1"; }

    /** The toolkit would lock a file in a folder that all users share. */
    bool moreThanOneInstanceAllowed() override { return true; }

    void initialise (const juce::String& commandLine) override;
    void shutdown() override;

private:
    /** False when there is no engine, or it didn't take the command. */
    bool showSettings();
};
