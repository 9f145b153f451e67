#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <thread>
#include <vector>

/** A WAV file, whole in memory. */
struct CardSound
{
    uint32_t numChannels = 0;
    std::vector<int32_t> samples; // interleaved

    uint64_t numFrames() const { return samples.size() / numChannels; }

    /** From its start again after its end. */
    int32_t sample (uint64_t frame, uint32_t channel) const
    {
        return samples[size_t (frame % numFrames() * numChannels + channel)];
    }

    /** Of samples with 16, 24 or 32 bits, or floats. Null when the file holds none; `error` says why. */
    static std::shared_ptr<const CardSound> load (const std::string& path, std::string& error);
};

/** Writes samples to a WAV file with 32-bit samples. The file is whole after each second, and when this object goes. */
class CardRecorder
{
public:
    /** Null when the file cannot be written; `error` says why. */
    static std::shared_ptr<CardRecorder> create (const std::string& path, uint32_t sampleRate,
                                                 uint32_t numChannels, std::string& error);
    ~CardRecorder();

    /** From one thread, which never waits: what the disk is too slow for is left out. */
    void write (const int32_t* samples, uint32_t numFrames, uint32_t frameChannels);

    uint64_t numLostFrames() const { return lostFrames; }

private:
    static constexpr uint32_t kRingFrames = 1u << 17;

    CardRecorder (int descriptor, uint32_t rate, uint32_t channels);
    void run();
    void writeWaiting();
    bool writeHeader();

    const int file;
    const uint32_t sampleRate, numChannels;
    std::vector<int32_t> ring;
    std::atomic<uint64_t> written{ 0 }, saved{ 0 }, lostFrames{ 0 };
    std::atomic<bool> ending{ false };
    std::thread thread;
};
