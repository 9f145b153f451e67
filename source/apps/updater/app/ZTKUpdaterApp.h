#pragma once

#include "app/ZTKUpdater.h"

/** The program ZTK Updater: carries out its command line and ends. It has no window and answers through its exit
    code and standard output, which other programs read: the texts run on where no line end is given. */
class ZTKUpdaterApp : public juce::JUCEApplication
{
public:
    const juce::String getApplicationName() override { return "ZTK Updater"; }
    const juce::String getApplicationVersion() override { return "1.0"; }

    /** The toolkit's own rule would have the second of two updaters do nothing. */
    bool moreThanOneInstanceAllowed() override { return true; }

    void initialise (const juce::String& commandLine) override;
    void shutdown() override { updater.Stop(); }

private:
    void HandleCommandLine (const juce::StringArray& tokens);
    void HandlePackagePath (const juce::String& token);
    juce::Result HandleFile (const juce::String& path);
    juce::Result HandleZTKFile (const juce::String& path, bool uninstall, bool validate);

    bool uninstallMode = false, validateMode = false;
    int returnCode = 0;
    ZTKUpdater updater;
};
