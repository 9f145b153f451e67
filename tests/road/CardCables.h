#pragma once

#include "support/DriverProcess.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <functional>
#include <vector>

/** The sockets of a Corvane that most tests listen to. */
enum CardOutput
{
    monitorLeft,
    monitorRight,
    line1,
    phonesLeft = 20,
    phonesRight,
    numCardOutputs = 24
};

/** What left the sockets of a card for a while, or a program got of its inputs. */
class CardRecording
{
public:
    CardRecording (std::vector<int32_t> interleaved, int channels)
        : samples (std::move (interleaved)), numChannels (size_t (channels))
    {
    }
    explicit CardRecording (const std::string& file)
    {
        constexpr int headerSize = 68, placeOfChannels = 22;
        std::ifstream stream (file, std::ios::binary | std::ios::ate);
        const auto size = std::max<std::streamoff> (stream.tellg() - std::streamoff (headerSize), 0);
        uint16_t channels = 0;
        stream.seekg (placeOfChannels);
        stream.read (reinterpret_cast<char*> (&channels), sizeof (channels));
        numChannels = std::max<size_t> (channels, 1);
        samples.resize (size_t (size) / sizeof (int32_t) / numChannels * numChannels);
        stream.seekg (headerSize);
        stream.read (reinterpret_cast<char*> (samples.data()),
                     std::streamsize (samples.size() * sizeof (int32_t)));
    }

    size_t numFrames() const { return samples.size() / numChannels; }
    double at (size_t frame, int channel) const
    {
        return samples[frame * numChannels + size_t (channel)] / 2147483648.0;
    }

    /** The largest sample from a frame on, 1 at full scale. */
    double peak (int output, size_t firstFrame = 0) const
    {
        double highest = 0;
        for (size_t frame = firstFrame; frame < numFrames(); ++frame)
            highest = std::max (highest, std::abs (at (frame, output)));
        return highest;
    }

    static double toDecibels (double peak) { return peak > 1e-7 ? 20 * std::log10 (peak) : -140; }

private:
    std::vector<int32_t> samples;
    size_t numChannels = numCardOutputs;
};

/** The cables at the sockets of a virtual card. With constants on its inputs, each sample that leaves it is the gain of the
    way at that moment. */
class CardCables
{
public:
    CardCables (const DriverProcess& driverProcess, std::string hardwareID)
        : driver (driverProcess), card (std::move (hardwareID)),
          path ("/tmp/zt-cables-" + std::to_string (::getpid()) + "-" + card)
    {
    }
    ~CardCables()
    {
        ::unlink (fileIn().c_str());
        ::unlink (fileOut().c_str());
    }
    CardCables (const CardCables&) = delete;

    /** One value for each socket, from the first input on, 1 at full scale. False when there is no such card. */
    bool feed (const std::vector<float>& constants) const { return feedFrames (constants, false); }

    /** The last socket numbers the frames: each sample is larger than the one before by the same step. */
    bool feedNumbered (const std::vector<float>& constants) const { return feedFrames (constants, true); }
    static constexpr uint32_t numberedFrames = 9973; ///< then it begins anew
    static constexpr float numberStep = 1.0f / 16384;

    /** Any WAV file. */
    bool feedFile (const std::string& file) const { return asks ("feed", file); }

    CardRecording record (const std::function<void()>& meanwhile) const
    {
        ::unlink (fileOut().c_str());
        asks ("record", fileOut());
        meanwhile();
        asks ("record", "off");
        return CardRecording (fileOut());
    }

private:
    bool feedFrames (std::vector<float> frame, bool isNumbered) const
    {
        constexpr uint32_t sampleRate = 44100;
        constexpr uint16_t isFloat = 3;
        const uint32_t numFrames = isNumbered ? numberedFrames : 64;
        const auto frameSize = uint32_t (frame.size() * sizeof (float)), dataSize = numFrames * frameSize;
        {
            std::ofstream file (fileIn(), std::ios::binary);
            const auto write = [&file] (auto value)
            { file.write (reinterpret_cast<const char*> (&value), sizeof (value)); };
            file << "RIFF";
            write (dataSize + 36);
            file << "WAVEfmt ";
            write (uint32_t (16));
            write (isFloat);
            write (uint16_t (frame.size()));
            write (sampleRate);
            write (sampleRate * frameSize);
            write (uint16_t (frameSize));
            write (uint16_t (8 * sizeof (float)));
            file << "data";
            write (dataSize);
            for (uint32_t i = 0; i < numFrames; ++i)
            {
                if (isNumbered)
                    frame.back() = float (i + 1) * numberStep;
                file.write (reinterpret_cast<const char*> (frame.data()), frameSize);
            }
        }
        return feedFile (fileIn());
    }

    bool asks (const std::string& command, const std::string& argument) const
    {
        return driver.control (command + " " + card + " " + argument) == "\n.\n";
    }
    std::string fileIn() const { return path + "-in.wav"; }
    std::string fileOut() const { return path + "-out.wav"; }

    const DriverProcess& driver;
    const std::string card, path;
};
