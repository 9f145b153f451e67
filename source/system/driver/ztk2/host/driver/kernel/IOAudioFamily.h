#pragma once

#include "driver/common/macosx/CMacDMABuffer.h"
#include "driver/kernel/IOService.h"
#include "driver/kernel/IOWorkLoop.h"
#include <atomic>
#include <functional>

class IOAudioEngine;

/** The operating system's view of an audio device: names, and the engines that carry its audio. */
class IOAudioDevice : public IOService
{
public:
    /** Describes the device. Called by start(). */
    virtual bool initHardware (IOService* provider) { return true; }

    bool start (IOService* provider) override
    {
        return IOService::start (provider) && initHardware (provider);
    }
    void stop (IOService* provider) override;

    /** Sets the engine up and keeps it; false when it cannot be set up. */
    bool activateAudioEngine (const std::shared_ptr<IOAudioEngine>& engine);
    void deactivateAllAudioEngines();

protected:
    void setDeviceName (const char* name) { setProperty ("IOAudioDeviceName", name); }
    void setDeviceShortName (const char* name) { setProperty ("IOAudioDeviceShortName", name); }
    void setManufacturerName (const char* name) { setProperty ("IOAudioDeviceManufacturerName", name); }

private:
    std::mutex engineLock;
    std::vector<std::shared_ptr<IOAudioEngine>> engines;
};

/** One direction of an engine, and the formats that it can have. */
class IOAudioStream
{
public:
    struct Format
    {
        uint32_t numChannels;
        uint32_t sampleRate;
    };

    explicit IOAudioStream (uint32_t streamDirection) : direction (streamDirection) {}
    virtual ~IOAudioStream() = default;

    const uint32_t direction; // ZTK2AudioDirection

    void setFormats (uint32_t numChannels, const std::vector<uint32_t>& sampleRates, uint32_t currentRate);
    std::vector<Format> formats() const;
    Format format() const;

private:
    mutable std::mutex lock;
    std::vector<Format> available;
    Format current{ 0, 0 };
};

/** A menu among the engine's controls. */
class IOAudioSelectorControl
{
public:
    struct Selection
    {
        uint32_t value;
        std::string name;
    };
    using ChangeHandler = std::function<void (uint32_t oldValue, uint32_t newValue)>;

    explicit IOAudioSelectorControl (ChangeHandler changeHandler) : handler (std::move (changeHandler)) {}

    void setSelections (std::vector<Selection> newSelections);
    std::vector<Selection> selections() const;
    uint32_t value() const { return currentValue; }

    /** What the hardware says. */
    void hardwareValueChanged (uint32_t newValue) { currentValue = newValue; }

    /** What a person chooses. False for a value that is not in the menu. */
    bool setValue (uint32_t newValue);

private:
    const ChangeHandler handler;
    mutable std::mutex lock;
    std::vector<Selection> available;
    std::atomic<uint32_t> currentValue{ 0 };
};
