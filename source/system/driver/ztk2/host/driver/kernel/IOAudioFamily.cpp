#include "driver/kernel/IOAudioFamily.h"

#include "driver/kernel/IOAudioEngine.h"
#include <algorithm>

// ---- device ----

bool IOAudioDevice::activateAudioEngine (const std::shared_ptr<IOAudioEngine>& engine)
{
    engine->setAudioDevice (this);
    if (! engine->initHardware (this))
        return false;
    const std::lock_guard<std::mutex> held (engineLock);
    engines.push_back (engine);
    return true;
}

void IOAudioDevice::deactivateAllAudioEngines()
{
    std::vector<std::shared_ptr<IOAudioEngine>> ended;
    {
        const std::lock_guard<std::mutex> held (engineLock);
        ended.swap (engines);
    }
    for (const auto& engine : ended)
        engine->terminate();
}

void IOAudioDevice::stop (IOService* provider)
{
    deactivateAllAudioEngines();
    IOService::stop (provider);
}

// ---- streams and controls ----

void IOAudioStream::setFormats (uint32_t numChannels, const std::vector<uint32_t>& sampleRates,
                                uint32_t currentRate)
{
    const std::lock_guard<std::mutex> held (lock);
    available.clear();
    for (const uint32_t rate : sampleRates)
        available.push_back ({ numChannels, rate });
    current = { numChannels, currentRate };
}

std::vector<IOAudioStream::Format> IOAudioStream::formats() const
{
    const std::lock_guard<std::mutex> held (lock);
    return available;
}

IOAudioStream::Format IOAudioStream::format() const
{
    const std::lock_guard<std::mutex> held (lock);
    return current;
}

void IOAudioSelectorControl::setSelections (std::vector<Selection> newSelections)
{
    const std::lock_guard<std::mutex> held (lock);
    available = std::move (newSelections);
}

std::vector<IOAudioSelectorControl::Selection> IOAudioSelectorControl::selections() const
{
    const std::lock_guard<std::mutex> held (lock);
    return available;
}

bool IOAudioSelectorControl::setValue (uint32_t newValue)
{
    const std::vector<Selection> choices = selections();
    if (std::none_of (choices.begin(), choices.end(),
                      [newValue] (const auto& choice) { return choice.value == newValue; }))
        return false;
    handler (currentValue.exchange (newValue), newValue);
    return true;
}
