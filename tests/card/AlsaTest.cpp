/*
 * Runs a simulated card and ordinary ALSA programs against each other and compares the samples
 * that come through. The AlsaTest group starts a server on a socket, points ALSA at a
 * configuration that names the module, and then opens the card like any sound card; it also covers
 * recording to and feeding from files. The SoundServerTest group turns this round: CardSoundDevice
 * plays to and records from a pretended sound server, whose state the test reads and changes while
 * sound is running. Both groups have to set the environment before ALSA opens a device.
 */
#include "driver/card/CardControl.h"
#include "driver/card/CardSoundDevice.h"
#include "driver/DriverFixture.h"
#include "driver/kernel/UserClientServer.h"
#include "LocalStream.h"
#include "support/BinFolder.h"
#include "support/DyingSoundServer.h"
#include "support/Eventually.h"
#include <alsa/asoundlib.h>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>

namespace
{
constexpr unsigned int kOutputs = 46, kInputs = 32;
constexpr unsigned int kVirtualOutput = 20, kVirtualInput = 18; // comes back
constexpr unsigned int kLine1 = 2;                              // leaves as it is
// About 0.27 seconds at 44100, which is less than the 0.4 seconds of buffer asked for below, so a
// whole write fits before anything plays.
constexpr snd_pcm_uframes_t kFrames = 12000;

// Each frame has its own value, and none is 0, so silence can be told from sound. Frame 0 gives
// 4096 and frame 11999 gives 49152000. The low twelve bits are empty and at most fourteen are in
// use above them, so a float carries the value exactly.
int32_t sampleFor (size_t frame) { return int32_t (frame + 1) << 12; }
} // namespace

/** Programs that know the interface as a sound card only. The module is loaded by ALSA, as in any program. */
class AlsaTest : public CorvaneTest
{
protected:
    void SetUp() override
    {
        CorvaneTest::SetUp();
        // The process number keeps test programs that run at the same time from sharing a socket.
        const std::string path = "/tmp/zt-card-" + std::to_string (::getpid()) + ".sock";
        std::string error;
        ASSERT_TRUE (server.start (path, error)) << error;
        ::setenv ("ZTK2_SOCKET", path.c_str(), 1);
        // The folder of the build may have a blank in its name, which ends a path there.
        std::filesystem::create_symlink (ZTK2_ALSA_CONFIGURATION, configuration);
        ::setenv ("ALSA_CONFIG_PATH", configuration.c_str(), 1);
    }
    void TearDown() override
    {
        server.stop();
        // ALSA keeps the configuration it has read in memory; without this the next test could go
        // on with the old one.
        snd_config_update_free_global();
        std::filesystem::remove (configuration);
        CorvaneTest::TearDown();
    }

    static snd_pcm_t* open (const char* name, snd_pcm_stream_t direction)
    {
        // Stays null when opening fails, which is recorded as a failure but doesn't stop the
        // caller.
        snd_pcm_t* pcm = nullptr;
        EXPECT_EQ (snd_pcm_open (&pcm, name, direction, 0), 0);
        return pcm;
    }

    const std::string configuration = "/tmp/zt-card-" + std::to_string (::getpid()) + ".conf";
    UserClientServer server;
};

/** Whichever way a program hands its samples over, they come back as they were. */
TEST_F (AlsaTest, EveryAccessAndFormatCarriesTheSamplesUnchanged)
{
    for (const snd_pcm_access_t access :
         { SND_PCM_ACCESS_RW_INTERLEAVED, SND_PCM_ACCESS_RW_NONINTERLEAVED, SND_PCM_ACCESS_MMAP_INTERLEAVED,
           SND_PCM_ACCESS_MMAP_NONINTERLEAVED })
        for (const snd_pcm_format_t format : { SND_PCM_FORMAT_S32_LE, SND_PCM_FORMAT_FLOAT_LE })
        {
            SCOPED_TRACE (snd_pcm_access_name (access) + std::string (" ") + snd_pcm_format_name (format));
            const bool isFloat = format == SND_PCM_FORMAT_FLOAT_LE;
            const bool isInterleaved =
                access == SND_PCM_ACCESS_RW_INTERLEAVED || access == SND_PCM_ACCESS_MMAP_INTERLEAVED;
            const bool isMapped =
                access == SND_PCM_ACCESS_MMAP_INTERLEAVED || access == SND_PCM_ACCESS_MMAP_NONINTERLEAVED;

            // All channels of each direction, in a buffer that lies as the access wants it.
            const auto index = [&] (size_t frame, size_t channel, size_t numChannels)
            { return isInterleaved ? frame * numChannels + channel : channel * kFrames + frame; };
            // Frame 2 of output 20 is word 2 * 46 + 20 = 112 when interleaved, and word 20 * 12000
            // + 2 = 240002 when each channel lies by itself. Both buffers start as zeros, so the
            // other channels are silent.
            std::vector<int32_t> played (kFrames * kOutputs), recorded (kFrames * kInputs);
            for (size_t frame = 0; frame < kFrames; ++frame)
            {
                const int32_t whole = sampleFor (frame);
                const float sample = float (whole) / 2147483648.0f;
                // The buffer holds four-byte words for both formats; a float is copied in bit by
                // bit and not converted.
                std::memcpy (&played[index (frame, kVirtualOutput, kOutputs)],
                             isFloat ? static_cast<const void*> (&sample) : &whole, 4);
            }
            const auto pointers = [] (std::vector<int32_t>& buffer)
            {
                // One pointer to the start of each channel, kFrames words apart. They are passed
                // on only when the channels lie apart.
                std::vector<void*> channels;
                for (size_t start = 0; start < buffer.size(); start += kFrames)
                    channels.push_back (&buffer[start]);
                return channels;
            };

            snd_pcm_t* const player = open ("corvane_hw", SND_PCM_STREAM_PLAYBACK);
            snd_pcm_t* const recorder = open ("corvane_hw", SND_PCM_STREAM_CAPTURE);
            ASSERT_EQ (snd_pcm_set_params (player, format, access, kOutputs, 44100, 0, 400000), 0);
            ASSERT_EQ (snd_pcm_set_params (recorder, format, access, kInputs, 44100, 0, 400000), 0);
            auto outputs = pointers (played), inputs = pointers (recorded);
            const auto written =
                isInterleaved
                    ? (isMapped ? snd_pcm_mmap_writei : snd_pcm_writei) (player, played.data(), kFrames)
                    : (isMapped ? snd_pcm_mmap_writen : snd_pcm_writen) (player, outputs.data(), kFrames);
            EXPECT_EQ (written, snd_pcm_sframes_t (kFrames));
            // With these parameters ALSA starts playback by itself when the buffer is full, and
            // 12000 frames don't fill it. Without this start the player would stay silent and the
            // recorder would hear nothing.
            if (snd_pcm_state (player) == SND_PCM_STATE_PREPARED)
                EXPECT_EQ (snd_pcm_start (player), 0);
            const auto read =
                isInterleaved
                    ? (isMapped ? snd_pcm_mmap_readi : snd_pcm_readi) (recorder, recorded.data(), kFrames)
                    : (isMapped ? snd_pcm_mmap_readn : snd_pcm_readn) (recorder, inputs.data(), kFrames);
            EXPECT_EQ (read, snd_pcm_sframes_t (kFrames));
            snd_pcm_close (player);
            snd_pcm_close (recorder);

            // In the very frame; a machine that stands still may cost some.
            size_t numWrong = 0, numSilent = 0;
            for (size_t frame = 0; frame < kFrames; ++frame)
            {
                // The value tells in which frame it was played, so a sample that arrives whole but
                // in another place counts as wrong too. Silence is counted apart: up to a tenth
                // may be missing, but nothing may be altered.
                const int32_t& word = recorded[index (frame, kVirtualInput, kInputs)];
                float sample;
                std::memcpy (&sample, &word, 4);
                const auto value = isFloat ? int32_t (sample * 2147483648.0f) : word;
                numSilent += value == 0 ? 1 : 0;
                numWrong += value != 0 && value != sampleFor (frame) ? 1 : 0;
            }
            EXPECT_EQ (numWrong, 0u);
            EXPECT_LT (numSilent, kFrames / 10);
        }
}

/** The mixer's rate changes under a program that plays on: it starts again and is heard at its own pitch. */
TEST_F (AlsaTest, ProgramsGoOnAtAnotherRateAndEndWithTheirCard)
{
    snd_pcm_t* const player = open ("corvane_hw", SND_PCM_STREAM_PLAYBACK);
    ASSERT_EQ (snd_pcm_set_params (player, SND_PCM_FORMAT_S32_LE, SND_PCM_ACCESS_RW_INTERLEAVED, 2, 44100, 0,
                                   200000),
               0);
    // A constant level, so the card's output can be compared at any moment without knowing which
    // frame it is at.
    const std::vector<int32_t> level (2 * 4410, 1 << 28); // a tenth of a second
    // Writes pieces until the condition accepts the last result, for at most 200 pieces or 20
    // seconds of sound. After -EPIPE the stream is prepared again before the condition sees the
    // result, so a later call can go on writing at once.
    const auto playUntil = [&] (auto condition)
    {
        snd_pcm_sframes_t result = 0;
        for (int i = 0; i < 200 && ! condition (result); ++i)
        {
            result = snd_pcm_writei (player, level.data(), 4410);
            if (result == -EPIPE)
                snd_pcm_prepare (player);
        }
        return condition (result);
    };
    // The result starts as 0, so at least one write has to succeed before this can hold.
    const auto isHeard = [&] (snd_pcm_sframes_t result)
    { return result > 0 && std::abs (card->audioSide().lastOutputSample (0) - (1 << 28)) < 1 << 12; };
    EXPECT_TRUE (playUntil (isHeard));

    Program program;
    EXPECT_EQ (program.status (kZTK2SelSetAudioSampleRate, { 4 }), 0);
    // The change of rate reaches the program as -EPIPE, the error for a stream that ran dry, which
    // players know how to recover from.
    EXPECT_TRUE (playUntil ([] (snd_pcm_sframes_t result) { return result == -EPIPE; }));
    EXPECT_TRUE (playUntil (isHeard));

    // Unplugging has to end in -ENODEV and not in -EPIPE, or the program would keep preparing a
    // stream that can't come back. It must also come soon, and not leave a write waiting.
    ASSERT_TRUE (host.unplug (kCorvaneID));
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE (playUntil ([] (snd_pcm_sframes_t result) { return result == -ENODEV; }));
    EXPECT_LT (std::chrono::steady_clock::now() - start, std::chrono::seconds (1));
    snd_pcm_close (player);

    snd_pcm_t* gone = nullptr;
    EXPECT_EQ (snd_pcm_open (&gone, "corvane", SND_PCM_STREAM_PLAYBACK, 0), -ENODEV);
    // Opening by name works again as soon as a card is plugged in; the fixture goes on with the
    // new one.
    card = host.plug (CardModel::corvane(), kCorvaneID);
    ASSERT_EQ (snd_pcm_open (&gone, "corvane", SND_PCM_STREAM_PLAYBACK, 0), 0);
    snd_pcm_close (gone);
}

/** What lies on the card's inputs, and what leaves its outputs, as files. */
TEST_F (AlsaTest, TheCardPlaysAndRecordsFiles)
{
    CardControl control (host);
    // The blanks around the number separate it from the command before it and the path or "off"
    // after it.
    const std::string folder = "/tmp/zt-card-" + std::to_string (::getpid()), id = " A1B2C3 ";
    const auto run = [&] (const std::string& command) { return control.run (command); };
    EXPECT_EQ (run ("record" + id + folder + ".wav"), "");
    const auto player = startLocalStream (ProgramStream::kPlay, kOutputs);
    for (uint64_t frame = 0; frame < 8000; ++frame)
    {
        // One frame at a time: the sample is put in place first, and moving the end makes it
        // available to the card.
        uint32_t count = 1;
        player->frames (frame, count)[kLine1] = float (sampleFor (frame)) / 2147483648.0f;
        player->setEnd (frame + 1);
    }
    // Waits until all 8000 frames have been taken, since stopping the recording earlier would cut
    // off the end.
    while (player->position() < 8000 && player->state() != ProgramStream::kGone)
        std::this_thread::sleep_for (std::chrono::milliseconds (1));
    EXPECT_EQ (run ("record" + id + "off"), "");

    std::string error;
    const auto sound = CardSound::load (folder + ".wav", error);
    ASSERT_NE (sound, nullptr) << error;
    EXPECT_EQ (sound->numChannels, 24u);
    // Finds the next frame at or after the given one that isn't silent, or the number of frames
    // when there is none.
    const auto findSound = [&] (size_t frame)
    {
        while (frame < sound->numFrames() && sound->sample (frame, kLine1) == 0)
            ++frame;
        return frame;
    };
    constexpr size_t fadeIn = 1000;
    // The first thousand frames after the sound sets in are skipped, as their level is still
    // rising and would not match sampleFor.
    const size_t first = findSound (findSound (0) + fadeIn);
    ASSERT_LT (first, sound->numFrames());
    // Turns sampleFor round to learn which played frame this is: a sample of 1001 << 12 gives
    // 1000.
    const int32_t offset = (sound->sample (first, kLine1) >> 12) - 1; // some may have been written too late
    // Ends when the played frame reaches 7000, well before the last of the 8000. With first at
    // 5000 and an offset of 1000, the last frame compared is 10999, which is played frame 6999.
    for (size_t frame = first; frame + offset < 7000 + first; ++frame)
    {
        const int32_t sample = sound->sample (frame, kLine1);
        ASSERT_TRUE (sample == 0 || sample == sampleFor (frame - first + size_t (offset))) << frame;
    }

    EXPECT_EQ (run ("feed" + id + folder + ".wav"), "");
    EXPECT_EQ (run ("feed" + id + "off"), "");

    // Other programs write files with fewer bits, and say it in two ways.
    const auto write =
        [&] (uint16_t tag, uint16_t bits, const std::string& extension, const std::string& samples)
    {
        // Takes the lowest bytes of the value as they lie in memory, which on a little-endian
        // machine is the order that WAV files use.
        const auto number = [] (uint64_t value, size_t size)
        { return std::string (reinterpret_cast<const char*> (&value), size); };
        // Two channels of whole bytes: 4 for 16 bits, 6 for 24 and 8 for 32.
        const uint32_t frameSize = 2 * bits / 8;
        // The stream is a temporary, so the file is closed and complete before it is loaded. The
        // length after "RIFF" is written as 0, so loading must not depend on it.
        std::ofstream (folder + ".wav", std::ios::binary)
            << "RIFF" << number (0, 4) << "WAVEfmt " << number (16 + extension.size(), 4) << number (tag, 2)
            << number (2, 2) << number (44100, 4) << number (44100 * frameSize, 4) << number (frameSize, 2)
            << number (bits, 2) << extension << "data" << number (samples.size(), 4) << samples;
        return CardSound::load (folder + ".wav", error);
    };
    // The length is given because the text contains zero bytes, which would otherwise end it
    // early.
    const std::string isFloat ("\x16\0\x20\0\0\0\0\0\x03\0\0\0\0\0\x10\0\x80\0\0\xAA\0\x38\x9B\x71", 24);
    const std::tuple<uint16_t, uint16_t, std::string, std::string> files[] = {
        { 1, 16, "", std::string ("\0\x40\0\xC0", 4) },
        { 1, 24, "", std::string ("\0\0\x40\0\0\xC0", 6) },
        { 0xFFFE, 32, isFloat, std::string ("\0\0\0\x3F\0\0\0\xBF", 8) }
    };
    for (const auto& [tag, bits, extension, samples] : files)
    {
        const auto read = write (tag, bits, extension, samples);
        ASSERT_NE (read, nullptr) << bits << error;
        // The three files hold the same two samples, plus and minus half of full scale, so they
        // have to give the same words whatever their width.
        EXPECT_EQ (read->samples, (std::vector<int32_t>{ 1 << 30, -(1 << 30) })) << bits;
    }
    // Widths that aren't supported and files without any samples give no sound at all.
    EXPECT_EQ (write (1, 8, "", "\x40\x40"), nullptr);
    EXPECT_EQ (write (1, 16, "", ""), nullptr);

    std::ofstream (folder + ".wav") << "no sound";
    // Searching backwards from position 0 can only match at the very start, so this asks whether
    // the answer begins with "error: ".
    EXPECT_EQ (run ("feed" + id + folder + ".wav").rfind ("error: ", 0), 0u);
    EXPECT_EQ (run ("feed" + id + "/nowhere").rfind ("error: ", 0), 0u);
    EXPECT_EQ (run ("record" + id + "/nowhere/x").rfind ("error: ", 0), 0u);
    ::unlink ((folder + ".wav").c_str());
}

/** Another card, whose loudspeakers and microphone this one is, as a sound card of the computer would be. */
TEST_F (AlsaTest, ACardIsHeardThroughASoundCardAndHearsIt)
{
    constexpr uint32_t numFrames = 128, rate = 44100;
    // A tone at -6 dB has a peak of 10 to the power of -0.3, or 0.501, which is what the
    // microphone is compared with at the end.
    card->setTestTone (0, -6);
    CardSoundDevice speakers (CardSoundDevice::kSpeakers, "corvane"),
        microphone (CardSoundDevice::kMicrophone, "corvane"),
        missing (CardSoundDevice::kMicrophone, "nowhere"), timeless (CardSoundDevice::kSpeakers, "null");
    const std::vector<float> quarter (numFrames, 0.25f);
    std::vector<float> left (numFrames), right (numFrames);
    float loudest = 0;
    bool isHeard = false;
    auto next = std::chrono::steady_clock::now();
    // Stops as soon as both directions work. 3000 steps of 128 frames are close to nine seconds,
    // the longest this may take.
    for (int step = 0; step < 3000 && (loudest < 0.49f || ! isHeard); ++step)
    {
        speakers.play (quarter.data(), quarter.data(), numFrames, rate);
        timeless.play (quarter.data(), quarter.data(), numFrames, rate);
        // The buffers still hold what the microphone heard in the step before, so the check for
        // zeros shows that a missing device writes silence over them.
        missing.record (left.data(), right.data(), numFrames, rate);
        EXPECT_EQ (left, std::vector<float> (numFrames));
        microphone.record (left.data(), right.data(), numFrames, rate);
        loudest = std::max (loudest, *std::max_element (left.begin(), left.end()));
        // A quarter of full scale is 1 << 29 in the card's 32-bit samples.
        isHeard |= std::abs (card->audioSide().lastOutputSample (0) - (1 << 29)) < 1 << 16;
        // Steps follow a fixed schedule, so time lost in one of them is made up and doesn't add
        // up.
        std::this_thread::sleep_until (next +=
                                       std::chrono::nanoseconds (uint64_t (numFrames) * 1000000000 / rate));
    }
    EXPECT_TRUE (isHeard);
    EXPECT_NEAR (loudest, 0.501, 0.01);
}

/** The computer's loudspeakers and its microphone, which a sound server has. */
class SoundServerTest : public testing::Test
{
protected:
    static constexpr uint32_t kFramesPerStep = 128, kRate = 44100;

    SoundServerTest()
    {
        const auto module = BinFolder() + "/dying-sound-server.so";
        std::ofstream (configuration)
            << "pcm.dying { type dying }\npcm_type.dying { lib \"" << module << "\" }\n";
        ::setenv ("ALSA_CONFIG_PATH", configuration.c_str(), 1);
        // Loading a library a second time gives the same one, so the server returned here is the
        // one that ALSA's module works with. It is never unloaded, and its state outlives a test;
        // that is why the fields are reset below.
        void* const library = ::dlopen (module.c_str(), RTLD_NOW);
        EXPECT_NE (library, nullptr) << ::dlerror();
        server = reinterpret_cast<DyingSoundServer* (*) ()> (::dlsym (library, "dyingSoundServer"))();
        server->pieceTime = 0;
        server->isStandingStill = false;
        listenAnew();
    }
    ~SoundServerTest() override { std::filesystem::remove (configuration); }

    void listenAnew() { server->framesHeard = server->framesOfSilence = 0; }

    /** One step of a card, as long as it takes. */
    void waitForStep()
    {
        // Steps keep their average pace, and up to 20 ms of delay, about seven steps, are caught
        // up. Anything beyond that is dropped, so a long stall isn't followed by a long burst.
        const auto now = std::chrono::steady_clock::now();
        next = std::max (next, now - std::chrono::milliseconds (20))
               + std::chrono::nanoseconds (uint64_t (kFramesPerStep) * 1000000000 / kRate);
        std::this_thread::sleep_until (next);
    }

    void play (CardSoundDevice& speakers, double seconds)
    {
        for (double time = 0; time < seconds; time += double (kFramesPerStep) / kRate)
        {
            speakers.play (sound.data(), sound.data(), kFramesPerStep, kRate);
            waitForStep();
        }
    }

    DyingSoundServer* server = nullptr;
    const std::vector<float> sound = std::vector<float> (kFramesPerStep, 0.25f);

private:
    const std::string configuration = "/tmp/zt-card-" + std::to_string (::getpid()) + ".conf";
    std::chrono::steady_clock::time_point next = std::chrono::steady_clock::now();
};

/** What was open at the one before can be prepared for ever. */
TEST_F (SoundServerTest, IsHeardAgainAfterItsRestart)
{
    // One device for all restarts: it has to notice by itself that the server is another one and
    // open it anew.
    CardSoundDevice speakers (CardSoundDevice::kSpeakers, "dying");
    for (int restart = 0; restart < 3; ++restart)
    {
        listenAnew();
        EXPECT_TRUE (eventually (
            [&]
            {
                play (speakers, 0.01);
                // A quarter of a second has to be heard from each server, so a short rest of old
                // sound isn't enough.
                return server->framesHeard > kRate / 4;
            }))
            << "restart " << restart;
        ++server->number;
    }
}

TEST_F (SoundServerTest, LoudspeakersHaveNoHolesHoweverLargeItsPiecesAre)
{
    for (const int pieceTime : { 0, 21, 50 })
    {
        server->pieceTime = pieceTime;
        listenAnew();
        // A new device for each size, so nothing it has learned from smaller pieces helps it with
        // larger ones.
        CardSoundDevice speakers (CardSoundDevice::kSpeakers, "dying");
        play (speakers, 1.5);
        EXPECT_GT (server->framesHeard, kRate / 2) << pieceTime;
        EXPECT_EQ (server->framesOfSilence, 0) << pieceTime;
    }
}

TEST_F (SoundServerTest, LoudspeakersAreAsNearAsBeforeWhenItHasStoodStillAndGoOnWithLargerPieces)
{
    server->pieceTime = 21;
    CardSoundDevice speakers (CardSoundDevice::kSpeakers, "dying");
    play (speakers, 1);
    // The delay in normal running, as the number of frames that the server still has to play.
    const int before = server->framesWaiting;
    server->isStandingStill = true;
    play (speakers, 1);
    server->isStandingStill = false;
    play (speakers, 1);
    // Up to a second of sound piled up while the server stood still. It has to be dropped until
    // the delay is within 882 frames of what it was.
    EXPECT_NEAR (server->framesWaiting, before, 0.02 * kRate);

    server->pieceTime = 50;
    play (speakers, 1.5);
    // Counting starts after the device has had time to adapt, so holes during the change itself
    // are allowed.
    listenAnew();
    play (speakers, 1);
    EXPECT_GT (server->framesHeard, kRate / 2);
    EXPECT_EQ (server->framesOfSilence, 0);
}

/** It keeps what nobody reads. */
TEST_F (SoundServerTest, TheMicrophoneIsAsNearAsBeforeWhenTheCardHasStoodStill)
{
    server->pieceTime = 21;
    CardSoundDevice microphone (CardSoundDevice::kMicrophone, "dying");
    std::vector<float> left (kFramesPerStep), right (kFramesPerStep);
    const auto start = std::chrono::steady_clock::now();
    const auto listen = [&] (double seconds)
    {
        double latest = 0;
        for (double time = 0; time < seconds; time += double (kFramesPerStep) / kRate)
        {
            microphone.record (left.data(), right.data(), kFramesPerStep, kRate);
            // The samples of this server carry the time at which they were heard, in seconds. At
            // 0.50 seconds, a sample of 0.46 is 0.04 late.
            latest =
                std::chrono::duration<double> (std::chrono::steady_clock::now() - start).count() - left[0];
            waitForStep();
        }
        return latest; // by how much what it hears is late
    };
    const double before = listen (0.7);
    for (int i = 0; i < 2; ++i)
    {
        // Nobody reads meanwhile, so the server holds 300 ms more. If that were played out in
        // order, all later sound would be late by as much, while only 20 ms are allowed. The
        // second round shows that small rests don't add up.
        std::this_thread::sleep_for (std::chrono::milliseconds (300));
        EXPECT_NEAR (listen (0.7), before, 0.02) << i;
    }
    EXPECT_LT (before, 0.1);
}
