// A band plays, and a program records it. Its user names the tracks meanwhile, while others have the mixer ask one thing after
// the other, for $ZT_TAKE_SECONDS from $ZT_WALK_SEED on.

#include "road/Take.h"
#include "road/MixRecord.h"
#include "road/RandomAsker.h"
#include "road/RunningSystem.h"
#include "road/Typist.h"
#include "support/NumberFrom.h"

#include <optional>
#include <random>

#include "support/WindowManager.h" // its words are macros

namespace
{
// Sets up a mix, a second start of the mixer program, a band that plays and a take that records.
// The member roll serves both the asker and the typist, so one seed decides what each of them
// does.
class TakeBesideQuestions : public RunningSystem
{
protected:
    void SetUp() override
    {
        if (! manager.start())
            GTEST_SKIP() << "no display or no window manager here";

        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        RunningSystem::SetUp();
        asker.prepare();
        engineer.emplace (engine.getPort());
        for (int channel = 0; channel < 8; ++channel)
        {
            const auto strip = "/devices/0/inputs/" + std::to_string (channel);
            engineer->set (strip + "/effects/0/EffectName", "\"ZTK Sample Strip\"");
            // The faders go down in steps from -3.0 to -10.0, so strips that got mixed up would
            // show in the comparison.
            engineer->set (strip + "/FaderLevel", std::to_string (-3 - channel) + ".0");
        }
        ChildProgram console;
        console.start ("zt-mixer-engine", {});
        ASSERT_TRUE (console.endsWell());

        // The list ends with numberedChannel, the one that findGap() reads later.
        ASSERT_TRUE (band.feedNumbered (std::vector<float> (size_t (numberedChannel) + 1, 0.1f)));
        ASSERT_TRUE (take.start());
    }

    const unsigned seed = (unsigned) numberFrom ("ZT_WALK_SEED", 1);
    std::mt19937 random{ seed };
    // Draws from the member random, which is declared above and so exists before the asker gets
    // this.
    const std::function<int (int)> roll = [this] (int sides)
    { return std::uniform_int_distribution (0, sides - 1) (random); };
    const int numberedChannel = firstModel.digitalInput + 1;
    WindowManager manager;
    std::optional<MixerClient> engineer;
    RandomAsker asker{ engine.getPort(), roll };
    const CardCables band{ driver, card };
    Take take;
};
} // namespace

TEST_F (TakeBesideQuestions, HasNoGapAndTheTextAndTheMixAreWhole)
{
    std::printf ("seed %u\n", seed);
    Typist typist (roll);
    ASSERT_TRUE (typist.begin());
    // The measure for the end: neither typing nor questions may change the mix.
    const auto mix = MixRecord::whenAtRest (*engineer);
    ASSERT_TRUE (mix.has_value());

    std::string story;
    size_t numFrames = 0;
    // Drops what was recorded while the typist and the mix got ready, so the first next() begins
    // here.
    take.forget();
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds (numberFrom ("ZT_TAKE_SECONDS", 10));
    while (std::chrono::steady_clock::now() < end && ! HasFailure())
    {
        // About one act in ten is a question, the others are typing. The story grows before the
        // checks, so a failure also names the act that led to it.
        story += (roll (10) == 0 ? asker.act() : typist.act()) + "\n";
        EXPECT_EQ (typist.findLoss(), "") << story;
        const auto taken = take.next();
        numFrames += taken.numFrames();
        // The check looks inside one piece at a time. Frames between two pieces are not compared,
        // since next() drops the older ones after a long act.
        EXPECT_EQ (Take::findGap (taken, numberedChannel), "") << story;
        EXPECT_TRUE (take.runs()) << story;
    }
    const auto after = MixRecord::whenAtRest (*engineer);
    ASSERT_TRUE (after.has_value()) << story;
    const auto differences = mix->findDifferences (*after);
    // The message is put together only when the check fails, and then there is a first difference
    // to show.
    EXPECT_TRUE (differences.empty()) << differences.size() << " differences, as " << differences[0] << "\n"
                                      << story;
    std::printf ("%zu frames\n", numFrames);
}
