#include "window/Rack_DataReporter.h"

#include "client/MxClnt_Mixer.h"

Rack_DataReporter* Rack_DataReporter::instance = nullptr;

void Rack_DataReporter::createInstance (Rack_Application& application)
{
    if (instance == nullptr)
        instance = new Rack_DataReporter (application);
}

void Rack_DataReporter::deleteInstance() { delete instance; }

Rack_DataReporter::Rack_DataReporter (Rack_Application& application) : Rack_ApplicationRef (application) {}
Rack_DataReporter::~Rack_DataReporter() { instance = nullptr; }

void Rack_DataReporter::UpdateLastSpans (int unit)
{
    if (! GetMixer()->IsDeviceOnline (unit))
        return;

    lastMaxSpans[unit] = GetMixer()->GetMaxSpans (unit);
    lastActivePairs[unit] = GetMixer()->GetActiveSpans (unit) / 2;
}

juce::String Rack_DataReporter::gatherDeviceData (int unit)
{
    juce::String text;
    text << "ztk_metric_name:" << GetMixer()->GetDeviceName (unit)
         << "ztk_metric_dev_id:" << juce::String (GetMixer()->GetDeviceHwID (unit))
         << "ztk_metric_active:" << GetMixer()->GetActiveSpans (unit) / 2 << "ztk_metric_index:" << unit;
    return text;
}
