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

/** What left the sockets of a card for a while. */
class CardRecording
{
public:
    explicit CardRecording (const std::string& file)
    {
        constexpr int headerSize = 68;
        std::ifstream stream (file, std::ios::binary | std::ios::ate);
        const auto size = std::max<std::streamoff> (stream.tellg() - std::streamoff (headerSize), 0);
        samples.resize (size_t (size) / sizeof (int32_t) / numCardOutputs * numCardOutputs);
        stream.seekg (headerSize);
        stream.read (reinterpret_cast<char*> (samples.data()),
                     std::streamsize (samples.size() * sizeof (int32_t)));
    }

    size_t numFrames() const { return samples.size() / numCardOutputs; }
    double at (size_t frame, int output) const
    {
        return samples[frame * numCardOutputs + size_t (output)] / 2147483648.0;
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
    bool feed (const std::vector<float>& constants) const
    {
        constexpr uint32_t numFrames = 64, sampleRate = 44100;
        constexpr uint16_t isFloat = 3;
        const auto frameSize = uint32_t (constants.size() * sizeof (float)), dataSize = numFrames * frameSize;
        {
            std::ofstream file (fileIn(), std::ios::binary);
            const auto write = [&file] (auto value)
            { file.write (reinterpret_cast<const char*> (&value), sizeof (value)); };
            file << "RIFF";
            write (dataSize + 36);
            file << "WAVEfmt ";
            write (uint32_t (16));
            write (isFloat);
            write (uint16_t (constants.size()));
            write (sampleRate);
            write (sampleRate * frameSize);
            write (uint16_t (frameSize));
            write (uint16_t (8 * sizeof (float)));
            file << "data";
            write (dataSize);
            for (uint32_t frame = 0; frame < numFrames; ++frame)
                file.write (reinterpret_cast<const char*> (constants.data()), frameSize);
        }
        return feedFile (fileIn());
    }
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
    bool asks (const std::string& command, const std::string& argument) const
    {
        return driver.control (command + " " + card + " " + argument) == "\n.\n";
    }
    std::string fileIn() const { return path + "-in.wav"; }
    std::string fileOut() const { return path + "-out.wav"; }

    const DriverProcess& driver;
    const std::string card, path;
};
