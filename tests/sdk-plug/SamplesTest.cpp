// The plug-ins that makers of others start from, in a plain host.

#include "platform/ZTFolders.h"
#include "sdk-plug/PlugEffect.h"
#include "sdk-plug/Sample.h"
#include "support/DriverProcess.h"
#include "support/HiddenDisplay.h"
#include "support/PrivateHome.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace
{
/** Takes most of a DSP. */
struct HeavyEffect : PlugEffect
{
    // The answer is the same for every request, so equal instances can be piled up until one of
    // them no longer starts.
    int32_t ZTKLoad (int32_t) override { return 8700; }
};

/** What the editor shows above the plug-in bar. */
std::string pictureOf (const juce::File& file)
{
    // The picture is read from just this rectangle, as X refuses to read beyond the window.
    constexpr int width = 460, height = 150;
    auto* const display = ::XOpenDisplay (nullptr);
    const auto window =
        ::XCreateSimpleWindow (display, DefaultRootWindow (display), 0, 0, width, height, 0, 0, 0);
    ::XMapWindow (display, window);
    ::XSync (display, False);
    std::string picture;
    {
        // The sample lives in a block of its own, so that it is gone before the display is closed.
        Sample sample (file);
        sample.call (ZTVst2::effEditOpen, 0, reinterpret_cast<void*> (window));
        // One turn of idling lets the editor draw before its picture is taken.
        sample.call (ZTVst2::effEditIdle);
        // A null image leaves the picture empty, and the count of different bytes in the test
        // below then fails.
        if (auto* const image = ::XGetImage (display, window, 0, 0, width, height, AllPlanes, ZPixmap))
        {
            // The bytes have to be copied before XDestroyImage() frees them. A row may be padded,
            // so its length comes from the image: with 4 bytes for a pixel it is 460 * 4 = 1840,
            // and 150 rows make 276000.
            picture.assign (image->data, size_t (image->bytes_per_line * image->height));
            XDestroyImage (image);
        }
        sample.call (ZTVst2::effEditClose);
    }
    ::XCloseDisplay (display);
    return picture;
}
} // namespace

/** Their folder has the name of the installation's, which has the letters. */
TEST (Samples, LookTheSameAmongTheUsersOwnPlugIns)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "There is no hidden display here.";
    // The home is set up and both variables are removed before the support folder is asked for. By
    // convention XDG_DATA_HOME names a data folder that may lie outside this home.
    const PrivateHome home;
    ::unsetenv ("ZTK_INSTALL_SUPPORT");
    ::unsetenv ("XDG_DATA_HOME");
    const auto built = Sample::built ("ZTK Sample Strip.vst");
    const auto own = juce::File (juce::String (ZTFolders::support()))
                         .getChildFile ("Corvane/Plugins/" + built.getFileName());
    // This also makes the folders above it, which a new home may not have yet.
    own.getParentDirectory().createDirectory();
    ASSERT_TRUE (built.copyFileTo (own));
    const auto picture = pictureOf (built);
    // Two blank pictures would be equal too, so the first must hold more than ten different byte
    // values.
    EXPECT_GT (std::set<char> (picture.begin(), picture.end()).size(), 10u) << "something is there";
    EXPECT_TRUE (pictureOf (own) == picture);
}

/** It closes its windows in the wrong order, and ends with the first error that reaches it. */
TEST (Samples, DoNotEndTheirHostWithItsWindow)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "There is no hidden display here.";
    const PrivateHome home;
    auto* const display = ::XOpenDisplay (nullptr);
    ASSERT_NE (display, nullptr);
    // A handler without captures, as Xlib takes it, can only reach a variable that is static.
    // Xlib's own handler would end the process at the first error; this one counts, so that the
    // test can go on and tell.
    static int numErrors = 0;
    ::XSetErrorHandler ([] (::Display*, ::XErrorEvent*) { return ++numErrors; });
    Sample strip ("ZTK Sample Strip.vst");
    ASSERT_NE (strip.effect, nullptr);
    // The first round idles after the window is lost, the second goes straight to closing. Both
    // use the same instance, so it must also open again after such an end.
    for (const bool isIdleBetween : { true, false })
    {
        // The sync makes sure that the server has the window before the strip gets its number,
        // which it may use over another connection.
        const auto window =
            ::XCreateSimpleWindow (display, DefaultRootWindow (display), 0, 0, 800, 300, 0, 0, 0);
        ::XMapWindow (display, window);
        ::XSync (display, False);
        EXPECT_EQ (strip.call (ZTVst2::effEditOpen, 0, reinterpret_cast<void*> (window)), 1);
        strip.call (ZTVst2::effEditIdle);
        ::XDestroyWindow (display, window);
        ::XSync (display, False);
        // The window is gone by now, and the changed value gives the editor a reason to draw. 0.25
        // and then 0.75 make it a change in both rounds.
        strip.effect->setParameter (strip.effect, 0, isIdleBetween ? 0.25f : 0.75f);
        if (isIdleBetween)
            strip.call (ZTVst2::effEditIdle);
        strip.call (ZTVst2::effEditClose);
    }
    EXPECT_EQ (numErrors, 0);
    ::XCloseDisplay (display);
}

// The strip is switched off, the room is filled by others, and switching on must fail visibly: the
// parameter falls back to 0 and the host is told. Once the others are gone, the same call
// succeeds.
TEST (Samples, StayOffWhenThereIsNoRoomForThem)
{
    const PrivateHome home;
    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    Sample strip ("ZTK Sample Strip.vst");
    ASSERT_NE (strip.effect, nullptr);
    const int power = strip.effect->numParams - 1;
    // It is off before the mains go on, so that the others fill the room without it.
    strip.effect->setParameter (strip.effect, power, 0);
    strip.call (ZTVst2::effSetSampleRate, 0, nullptr, 48000);
    strip.call (ZTVst2::effSetBlockSize, 64);
    strip.call (ZTVst2::effMainsChanged, 1);

    // It is declared before the effects and so outlives them.
    PlugHost host;
    std::vector<std::unique_ptr<HeavyEffect>> others;
    // The effect that fails stays in the list with those that run. The limit of 20 ends the loop
    // if none fails.
    do
    {
        others.push_back (std::make_unique<HeavyEffect>());
        others.back()->start();
    } while (! others.back()->hasFailed && others.size() < 20);

    strip.effect->setParameter (strip.effect, power, 1);
    EXPECT_EQ (strip.effect->getParameter (strip.effect, power), 0);
    // Exactly one entry is expected, so switching it off by hand above must not have been reported
    // as automation.
    EXPECT_EQ (strip.automated, (std::vector<std::pair<int, float>>{ { power, 0.0f } }));

    others.clear();
    strip.effect->setParameter (strip.effect, power, 1);
    EXPECT_EQ (strip.effect->getParameter (strip.effect, power), 1);
}

/** Without a mixer around them, whose preamp would have done its share. */
TEST (Samples, AreHeardInAPlainHost)
{
    const PrivateHome home;
    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    Sample strip ("ZTK Sample Strip.vst"), preamp ("ZTK Sample Preamp.vst");
    // Rate and block size are set before the mains go on, and 64 is also the number of frames in
    // each block below.
    for (Sample* const sample : { &strip, &preamp })
    {
        ASSERT_NE (sample->effect, nullptr);
        sample->call (ZTVst2::effSetSampleRate, 0, nullptr, 44100);
        sample->call (ZTVst2::effSetBlockSize, 64);
        sample->call (ZTVst2::effMainsChanged, 1);
    }
    // Each effect keeps the settings of its earlier steps, so the order counts. The strip's 12 dB
    // make 0.1 * 3.98 = 0.398. In the preamp 21 - 10 = 11 dB make 0.1 * 3.55 = 0.355, the pad
    // divides that by ten, and 12 dB more make 0.0355 * 3.98 = 0.141.
    const struct
    {
        Sample& sample;
        int parameter;
        float value;
        float expected; // of a sound of 0.1
    } steps[] = {
        { strip, 0, 0.75f, 0.398f }, // +12 dB
        { strip, 3, 0.5f, 0.249f },  // half of it
        { preamp, 0, 0.2f, 0.355f }, // 21 dB, of which 10 are unity
        { preamp, 2, 1, 0.0355f },   // the pad
        { preamp, 1, 1, 0.141f },    // 12 dB at the output
        { preamp, 4, 1, -0.141f },   // turned round
    };
    for (const auto& step : steps)
    {
        auto* const effect = step.sample.effect;
        effect->setParameter (effect, step.parameter, step.value);
        // It stands outside the lambda, so that a failure can show what the last attempt gave.
        float heard[2] = {};
        const bool isRight = eventually (
            [&]
            {
                // Every attempt needs fresh input, since the effect writes its output over it.
                std::vector<float> left (64, 0.1f), right = left;
                float* channels[] = { left.data(), right.data() };
                effect->processReplacing (effect, channels, channels, 64);
                heard[0] = left.back();
                heard[1] = right.back();
                // The sign takes part in the comparison, as the last step differs from the one
                // before in nothing else.
                return std::abs (heard[0] - step.expected) < 0.001f
                       && std::abs (heard[1] - step.expected) < 0.001f;
            });
        EXPECT_TRUE (isRight) << heard[0] << " " << heard[1] << ", not " << step.expected;
    }
}

/** A song may have another rate than the interface, and some hosts set each song's while the effect runs. */
TEST (Samples, CutWhereTheySayAtTheirHostsRate)
{
    const PrivateHome home;
    DriverProcess driver; // its unit runs at 44.1 kHz
    ASSERT_TRUE (driver.start());
    constexpr float hertz = 100;
    Sample strip ("ZTK Sample Strip.vst");
    strip.effect->setParameter (strip.effect, 1, 1);
    strip.call (ZTVst2::effSetBlockSize, 64);
    // The second rate arrives while the effect runs, without switching it off and on. A filter
    // still reckoned for 96 kHz would then cut near 100 * 44100 / 96000 = 46 Hz, and the tone
    // would come out too loud.
    for (const float rate : { 96000.0f, 44100.0f })
    {
        strip.call (ZTVst2::effSetSampleRate, 0, nullptr, rate);
        if (rate == 96000)
            strip.call (ZTVst2::effMainsChanged, 1);
        float loudest = 0;
        for (int frame = 0; frame < rate; frame += 64)
        {
            float samples[2][64], *inPlace[] = { samples[0], samples[1] };
            // The phase is reckoned from the start of the second, so the tone has no jumps between
            // blocks.
            for (int i = 0; i < 64; ++i)
                samples[0][i] = samples[1][i] =
                    std::sin (2 * float (M_PI) * hertz * float (frame + i) / rate);
            strip.effect->processReplacing (strip.effect, inPlace, inPlace, 64);
            // Only the later half second is measured, when the filter has settled. The tone has a
            // peak of 1, so the loudest sample is the gain itself, about 0.707 for 3 dB down.
            if (frame > rate / 2)
                loudest = std::max (loudest, *std::max_element (samples[0], samples[0] + 64));
        }
        EXPECT_NEAR (loudest, std::sqrt (0.5f), 0.01f) << "3 dB down at " << rate;
    }
}
