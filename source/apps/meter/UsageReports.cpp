#include "meter/UsageReports.h"

#include "usage/ZTKUsageReporter.h"

UsageReports::UsageReports() : reporter (ZTK_CreateUsageReporter ("ZTK Meter")) {}

UsageReports::~UsageReports()
{
    constexpr int patienceMs = 5000, stepMs = 100;
    for (int waited = 0; waited < patienceMs && ZTK_IsUsageReporterRunning (reporter) != 0; waited += stepMs)
        juce::Thread::sleep (stepMs);
    ZTK_DestroyUsageReporter (reporter);
}

void UsageReports::SendConnectEvent (const juce::String& profile)
{
    ZTK_SendConnectEvent (reporter, profile.toRawUTF8());
}

void UsageReports::SendCachedData() { ZTK_SendCachedUsageData (reporter); }
