#include "meter/ZTKMeter.h"

#include "meter/MessageWindow.h"
#include "meter/ZTKMeterApp.h"

int DisplayMessage (const juce::String& title, const juce::String& message, bool okCancel)
{
    auto* const app = ZTKMeterApp::getInstance();
    return app != nullptr ? app->DisplayMessage ({}, title, message, okCancel) : 0;
}

void ShowWarning (const juce::String& title, const juce::String& message)
{
    MessageWindow::Warn (title, message);
}

juce::PropertiesFile* GetAppPropertiesFile()
{
    auto* const app = ZTKMeterApp::getInstance();
    return app != nullptr ? app->GetMeterSettings() : nullptr;
}

juce::String GetSwVersion()
{
    auto* const app = ZTKMeterApp::getInstance();
    return app != nullptr ? app->GetSoftwareVersion().text : juce::String();
}

juce::String GetSwVersionInfo()
{
    auto* const app = ZTKMeterApp::getInstance();
    return app != nullptr ? app->GetSoftwareVersion().description : juce::String();
}

bool IsSwUpdateAvailable()
{
    auto* const app = ZTKMeterApp::getInstance();
    return app != nullptr && app->IsSwUpdateAvailable();
}

void GenerateSystemProfile (bool askForFile)
{
    if (auto* const app = ZTKMeterApp::getInstance())
        app->GenerateSystemProfile (askForFile);
}

void DumpLoggingInfo()
{
    if (auto* const app = ZTKMeterApp::getInstance())
        app->DumpLoggingInfo();
}

juce::Result LoadZTFile (const juce::String& path)
{
    const auto job = std::make_shared<MeterJob> (juce::StringArray (path));
    if (auto* const app = ZTKMeterApp::getInstance())
        app->CarryOut (job);
    return job->getExitCode() == 0 ? juce::Result::ok() : juce::Result::fail ("unable to open " + path);
}

void AddDeviceChangeListener (juce::ChangeListener* listener)
{
    if (auto* const app = ZTKMeterApp::getInstance(); app != nullptr && app->GetDeviceChanges() != nullptr)
        app->GetDeviceChanges()->addChangeListener (listener);
}

void RemoveDeviceChangeListener (juce::ChangeListener* listener)
{
    if (auto* const app = ZTKMeterApp::getInstance(); app != nullptr && app->GetDeviceChanges() != nullptr)
        app->GetDeviceChanges()->removeChangeListener (listener);
}
