// What the program asks of this folder and doesn't get yet: each reports a failure.

#include "meter/requests/ServerRequest.h"
#include "meter/requests/ZTKSystemLogger.h"
#include "meter/ZTKMeterApp.h"

bool ServerRequestVerInfo::StartRequest (bool, bool, juce::CommandID) { return false; }
void ServerRequestVerInfo::StopRequest() {}

juce::String ZTKSystemLogger::Log (const juce::String&, CZTK2Info*, juce::var&) { return {}; }
void ZTKSystemLogger::LogConnectEventProfile (CZTK2Info*, juce::var&) {}

bool ZTKMeterApp::IsSwUpdateAvailable() { return false; }
void ZTKMeterApp::PerformUpdateAvailable() {}
void ZTKMeterApp::HandleVersionInfo() {}
void ZTKMeterApp::PerformSoftwareUpdate() {}
void ZTKMeterApp::LaunchSwUpdateDialog (bool, bool) {}
juce::Result ZTKMeterApp::InvokeInstallUpdaterCommand (const juce::File&)
{
    return juce::Result::fail ("Updater command failed to execute");
}

bool ZTKMeterApp::GenerateSystemProfile (bool) { return false; }
void ZTKMeterApp::DumpLoggingInfo() {}
