#pragma once

#include "interface/ZTK2PluginRecords.h"
#include "support/ScriptedDriver.h"

/** A scripted driver with one unit that takes plug-in instances: their rings lie in this process. */
class FakeDriver : public ScriptedDriver
{
public:
    static constexpr uint32_t kRingWords = 1280;

    /** A request to process, with the parameters that went along: one row of words for each sub-plug-in. */
    struct Processed
    {
        Words request;
        std::vector<Words> parameters;
    };

    FakeDriver()
    {
        ZTK2DeviceInfoReply unit{};
        unit.info.type = 5;
        unit.info.numDSPs = 4;
        unit.info.driverVersion = kZTK2DriverVersionWord;
        answer (kZTK2SelGetSystemInfo, bytesOfRecord (ZTK2SystemInfo{ 32, 1 }));
        answer (kZTK2SelGetDeviceInfo, bytesOfRecord (unit));
        answer (kZTK2SelGetDeviceInfoForHwID, bytesOfRecord (unit));
        answer (kZTK2SelGetMixerParam, Words{ 0, 0x7F });
        answer (kZTK2SelAllocateChain, Words{ 6 });
        for (const uint32_t selector :
             { kZTK2SelFreePlugin, kZTK2SelAdjustPluginLoad, kZTK2SelPluginEnableSynchProcessing })
            answer (selector, Words (6));
        answer (kZTK2SelAddSubPluginToChain,
                [this] (const Call& call)
                {
                    addRecord (call);
                    return Bytes (4);
                });
        answer (kZTK2SelAllocatePlugin, [this] (const Call& call) { return allocate (call); });
        answer (kZTK2SelProcessPlugin, [this] (const Call& call) { return process (call); });
        answer (kZTK2SelReadPluginMessage,
                [this] (const Call&)
                {
                    const auto* const start = reinterpret_cast<const uint8_t*> (messages.data());
                    return Bytes (start, start + messages.size() * sizeof (ZTK2Message));
                });
    }

    uint32_t* input (uint32_t channel) { return memory.data() + channel * kRingWords; }
    uint32_t* output (uint32_t channel) { return memory.data() + (32 + channel) * kRingWords; }
    uint32_t* parameters() { return memory.data() + 64 * kRingWords; }
    uint32_t* readback() { return memory.data() + 128 * kRingWords; }

    /** How often the selector was called since the last question. */
    int count (uint32_t selector)
    {
        const auto taken = takeCalls();
        return int (std::count_if (taken.begin(), taken.end(),
                                   [selector] (const Call& call) { return call.selector == selector; }));
    }

    std::vector<ZTK2PluginAllocInfo> records; // of the members of a chain, then of the instance
    std::vector<Processed> processed;
    std::deque<ZTK2Status> statuses; // of the next requests to process; then 0
    uint32_t tickHeader[4] = { 0x80020044, 0, 0, 0 };
    std::vector<ZTK2Message> messages;
    ZTK2Status allocationStatus = 0;
    uint32_t allocationReplySize = sizeof (ZTK2AllocatePluginReply64);

private:
    void addRecord (const Call& call)
    {
        std::memcpy (&records.emplace_back(), call.input.data(), call.input.size());
    }

    Bytes allocate (const Call& call)
    {
        addRecord (call);
        const auto address = [] (uint32_t* words) { return reinterpret_cast<uint64_t> (words); };
        ZTK2AllocatePluginReply64 reply{ 9, allocationStatus, kRingWords, kRingWords };
        reply.parameters = address (parameters());
        reply.readback = address (readback());
        for (uint32_t i = 0; i < kZTK2MaxInputs; ++i)
            reply.inputs[i] = address (input (i));
        for (uint32_t i = 0; i < kZTK2MaxOutputs; ++i)
            reply.outputs[i] = address (output (i));
        Bytes bytes = bytesOfRecord (reply);
        bytes.resize (allocationReplySize);
        return bytes;
    }

    /** Every tick is done at once. */
    Bytes process (const Call& call)
    {
        Processed& entry = processed.emplace_back();
        entry.request = call.words();
        ZTK2PluginRequest request;
        std::memcpy (&request, call.input.data(), sizeof (request));
        const PluginProcessParams& what = request.process;
        if ((what.flags & kPluginProcessParameters) != 0)
            for (size_t sub = 0; sub < records.size(); ++sub)
            {
                const uint32_t* const area = parameters() + what.parameterOffset + 1024 * sub;
                entry.parameters.emplace_back (area, area + 1024);
            }
        for (uint32_t tick = 0; tick < what.numTicks; ++tick)
            for (uint32_t channel = 0; channel < kZTK2MaxOutputs; ++channel)
            {
                uint32_t* const words = output (channel) + (what.outputOffset + 128 * tick) % kRingWords;
                std::copy (std::begin (tickHeader), std::end (tickHeader), words);
                words[2] += channel;
            }
        ZTK2PluginReply reply{ 0, what.numTicks };
        if (! statuses.empty())
        {
            reply.status = statuses.front();
            statuses.pop_front();
        }
        return bytesOfRecord (reply);
    }

    Words memory = Words (256 * kRingWords);
};
