#include "driver/card/CardSound.h"

#include "driver/card/CardSamples.h"
#include <algorithm>
#include <chrono>
#include <cstddef>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
constexpr uint64_t kMaxFileSize = 0xFFFFFFF0; // what a WAV file's own numbers can say
constexpr uint16_t kExtensible = 0xFFFE, kPCM = 1, kFloat = 3;

struct WavFormat
{
    uint16_t tag, numChannels;
    uint32_t sampleRate, bytesPerSecond;
    uint16_t bytesPerFrame, bitsPerSample;
};

struct WavHeader
{
    char riff[4] = { 'R', 'I', 'F', 'F' };
    uint32_t riffSize = 0;
    char wave[8] = { 'W', 'A', 'V', 'E', 'f', 'm', 't', ' ' };
    uint32_t formatSize = 40;
    WavFormat format{};
    uint16_t extensionSize = 22, validBits = 32;
    uint16_t channelMask[2] = {}; // two halves, for want of room to align it
    uint8_t subFormat[16] = { kPCM, 0, 0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71 };
    char data[4] = { 'd', 'a', 't', 'a' };
    uint32_t dataSize = 0;
};
static_assert (sizeof (WavHeader) == 68);

/** What the "fmt " chunk of a file says, as far as the file has it. */
struct SampleFormat
{
    WavFormat format{};
    uint16_t extension[4] = {}; ///< its size, the valid bits, the channels' places
    uint16_t subFormat = 0;

    bool isFloat() const { return tag() == kFloat; }
    bool isUsable() const
    {
        const uint16_t bits = format.bitsPerSample;
        return format.numChannels > 0 && format.bytesPerFrame == format.numChannels * bits / 8
               && (isFloat() ? bits == 32 : tag() == kPCM && (bits == 16 || bits == 24 || bits == 32));
    }

    /** From the lowest byte on. */
    int32_t read (const uint8_t* bytes) const
    {
        uint32_t word = 0;
        const uint32_t numBytes = format.bitsPerSample / 8u;
        for (uint32_t i = 0; i < numBytes; ++i)
            word |= uint32_t (bytes[i]) << 8 * (4 - numBytes + i);
        if (! isFloat())
            return int32_t (word);
        float sample;
        std::memcpy (&sample, &word, sizeof (sample));
        return CardSample::fromFloat (sample);
    }

private:
    uint16_t tag() const { return format.tag == kExtensible ? subFormat : format.tag; }
};
static_assert (offsetof (SampleFormat, subFormat) == 24);
} // namespace

std::shared_ptr<const CardSound> CardSound::load (const std::string& path, std::string& error)
{
    constexpr uint64_t maxSamples = 1u << 28;
    const auto fail = [&] (const char* reason)
    {
        error = "cannot use '" + path + "': " + reason;
        return nullptr;
    };
    struct stat status
    {
    };
    if (::stat (path.c_str(), &status) != 0 || ! S_ISREG (status.st_mode))
        return fail ("there is no such file");
    std::ifstream file (path, std::ios::binary);
    char header[12] = {};
    file.read (header, sizeof (header));
    if (std::memcmp (header, "RIFF", 4) != 0 || std::memcmp (header + 8, "WAVE", 4) != 0)
        return fail ("it is no WAV file");

    SampleFormat format;
    struct
    {
        char name[4];
        uint32_t size;
    } chunk{};
    while (file.read (reinterpret_cast<char*> (&chunk), sizeof (chunk)))
    {
        const std::streamoff start = file.tellg();
        if (std::memcmp (chunk.name, "fmt ", 4) == 0)
            file.read (reinterpret_cast<char*> (&format),
                       std::streamoff (std::min<size_t> (chunk.size, sizeof (format))));
        if (std::memcmp (chunk.name, "data", 4) == 0)
        {
            if (! format.isUsable())
                return fail ("its samples have neither 16, 24 nor 32 bits");
            const uint32_t numChannels = format.format.numChannels,
                           sampleSize = format.format.bitsPerSample / 8;
            const uint64_t size = std::min<uint64_t> (chunk.size, uint64_t (status.st_size - start));
            const uint64_t numSamples = std::min (size / sampleSize, maxSamples) / numChannels * numChannels;
            std::vector<uint8_t> bytes (numSamples * sampleSize);
            file.read (reinterpret_cast<char*> (bytes.data()), std::streamsize (bytes.size()));
            if (bytes.empty() || ! file)
                return fail ("it has no samples");
            auto sound = std::make_shared<CardSound>();
            sound->numChannels = numChannels;
            sound->samples.resize (size_t (numSamples));
            for (size_t i = 0; i < sound->samples.size(); ++i)
                sound->samples[i] = format.read (&bytes[i * sampleSize]);
            return sound;
        }
        file.seekg (start + std::streamoff (chunk.size) + (chunk.size & 1));
    }
    return fail ("it has no samples");
}

// ---- recording ----

std::shared_ptr<CardRecorder> CardRecorder::create (const std::string& path, uint32_t sampleRate,
                                                    uint32_t numChannels, std::string& error)
{
    const int file = ::open (path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC | O_NONBLOCK, 0666);
    std::shared_ptr<CardRecorder> recorder;
    if (file >= 0)
        recorder.reset (new CardRecorder (file, sampleRate, numChannels));
    if (recorder == nullptr || ! recorder->writeHeader())
    {
        error = "cannot write '" + path + "': " + std::strerror (errno);
        return nullptr;
    }
    return recorder;
}

CardRecorder::CardRecorder (int descriptor, uint32_t rate, uint32_t channels)
    : file (descriptor), sampleRate (rate), numChannels (channels), ring (size_t (kRingFrames) * channels)
{
    thread = std::thread ([this] { run(); });
}

CardRecorder::~CardRecorder()
{
    ending = true;
    thread.join();
    ::close (file);
}

void CardRecorder::write (const int32_t* samples, uint32_t numFrames, uint32_t frameChannels)
{
    const uint64_t first = written;
    if (first + numFrames - saved > kRingFrames)
    {
        lostFrames += numFrames;
        return;
    }
    for (uint32_t i = 0; i < numFrames; ++i)
        std::copy_n (samples + size_t (i) * frameChannels, std::min (frameChannels, numChannels),
                     &ring[size_t ((first + i) % kRingFrames) * numChannels]);
    written = first + numFrames;
}

void CardRecorder::run()
{
    bool last = false;
    while (! last)
    {
        last = ending;
        writeWaiting();
        writeHeader();
        for (int i = 0; i < 20 && ! ending; ++i)
            std::this_thread::sleep_for (std::chrono::milliseconds (10));
    }
}

void CardRecorder::writeWaiting()
{
    const uint64_t end = written, frameSize = 4u * numChannels;
    while (saved < end)
    {
        const uint64_t first = saved % kRingFrames;
        const uint64_t count = std::min (end - saved, kRingFrames - first);
        const uint64_t offset = sizeof (WavHeader) + saved * frameSize;
        const bool fits = offset + count * frameSize <= kMaxFileSize;
        if (! fits
            || ::pwrite (file, &ring[size_t (first * numChannels)], count * frameSize, off_t (offset))
                   != ssize_t (count * frameSize))
            lostFrames += count;
        saved += count;
    }
}

bool CardRecorder::writeHeader()
{
    const uint32_t frameSize = 4u * numChannels;
    WavHeader header;
    header.format = { kExtensible,          uint16_t (numChannels),
                      sampleRate,           sampleRate * frameSize,
                      uint16_t (frameSize), 32 };
    const uint64_t size =
        std::min<uint64_t> (saved * frameSize, (kMaxFileSize - sizeof (header)) / frameSize * frameSize);
    header.dataSize = uint32_t (size);
    header.riffSize = uint32_t (size + sizeof (header) - 8);
    return ::pwrite (file, &header, sizeof (header), 0) == ssize_t (sizeof (header));
}
