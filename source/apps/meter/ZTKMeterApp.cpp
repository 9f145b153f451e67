#include "meter/ZTKMeterApp.h"

#include "device-info/DriverAccess.h"
#include "platform/app/ZTDialogs.h"

ZTKMeterApp::ZTKMeterApp() { DriverAccess::SetClientName ("ZTK Meter"); }
ZTKMeterApp::~ZTKMeterApp() = default;

ZTKMeterApp* ZTKMeterApp::getInstance()
{
    return dynamic_cast<ZTKMeterApp*> (juce::JUCEApplicationBase::getInstance());
}

void ZTKMeterApp::initialise (const juce::String&)
{
    setApplicationReturnValue (1);
    quit();
}
void ZTKMeterApp::shutdown() {}
void ZTKMeterApp::getAllCommands (juce::Array<juce::CommandID>& commands)
{
    JUCEApplication::getAllCommands (commands);
}
void ZTKMeterApp::getCommandInfo (juce::CommandID id, juce::ApplicationCommandInfo& info)
{
    JUCEApplication::getCommandInfo (id, info);
}
bool ZTKMeterApp::perform (const InvocationInfo& info) { return JUCEApplication::perform (info); }
void ZTKMeterApp::timerCallback (int) {}

int ZTKMeterApp::DisplayMessage (const juce::String& title, const juce::String& message, bool okCancel)
{
    return ZTDialogs::ask (title, message,
                           okCancel ? juce::StringArray{ "OK", "Cancel" } : juce::StringArray{ "OK" })
           == 0;
}
int ZTKMeterApp::DisplayMessage (const juce::String& title, const juce::String& message,
                                 const juce::String& detail)
{
    return DisplayMessage (title, message + "\r\r" + detail);
}
bool ZTKMeterApp::IsMainWindowAlwaysOnTop() const { return false; }
void ZTKMeterApp::SetAppWindowsAlwaysOnTop (bool) {}
void ZTKMeterApp::ShowSettingsPage (int) {}
bool ZTKMeterApp::HandleCommandLine (const juce::StringArray&) { return false; }
juce::Result ZTKMeterApp::HandleFile (const juce::String&) { return juce::Result::fail ("not opened"); }
