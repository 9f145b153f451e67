/*
 * Connects the program to JUCE's application life cycle. Startup only decides whether dialogs stay
 * silent, several instances may run side by side, and a quit request from the system is followed
 * without a question.
 */
#include "shell/MixerEngineApplication.h"

#include "platform/app/ZTDialogs.h"

const juce::String MixerEngineApplication::getApplicationName() { return "ZT Mixer Engine"; }
const juce::String MixerEngineApplication::getApplicationVersion() { return "1.0.0"; }
bool MixerEngineApplication::moreThanOneInstanceAllowed() { return true; }

void MixerEngineApplication::initialise (const juce::String& commandLine)
{
    ZTDialogs::setSilent (commandLine.contains ("-silent"));
}

void MixerEngineApplication::shutdown() {}
void MixerEngineApplication::systemRequestedQuit() { quit(); }
