/*
 * Plays gestures that move all channels with one, and reads back from the mixer where each has
 * gone. A gesture has a fixed order: the keys are held, the helper starts, the offsets of the
 * others are noted, the leader moves and the others follow, the helper ends. Mix wraps this for
 * faders in decibels and keeps one helper for all its drags, so a later drag can build on the
 * balance that an earlier one left. Changes made directly in the mixer play the part of other
 * users.
 */
#include "windows/Console.h"

#include "client/MxClnt_Client.h"
#include "strips/StripChannels.h"
#include "window/Rack_DoToAllHelper.h"

namespace
{
/** The keys that are held, as the toolkit sees them. */
struct HeldKeys
{
    // The keys count as held for as long as the object lives. Its end clears all of them instead
    // of restoring earlier ones, so two of these can't be nested.
    explicit HeldKeys (int keys) { juce::ModifierKeys::currentModifiers = juce::ModifierKeys (keys); }
    ~HeldKeys() { juce::ModifierKeys::currentModifiers = {}; }
};

constexpr int alt = juce::ModifierKeys::altModifier, ctrl = juce::ModifierKeys::ctrlModifier,
              shift = juce::ModifierKeys::shiftModifier;
} // namespace

TEST (DoToAll, ChannelsKeepTheirDistanceInDecibels)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    Console console;
    Rack_DoToAllHelper helper (*console.GetWindowMgr()->NewWindow());
    const Rack_FaderTaperConverter taper;

    /** Where a fader at -20 dB goes when one at -10 dB is moved to -5 dB. */
    const auto move = [&] (int keys)
    {
        const HeldKeys held (keys);
        helper.StartMouseGesture();
        EXPECT_TRUE (console.GetMixer()->GetUndoRecording());
        EXPECT_EQ (helper.IsDoToAll(), (keys & alt) != 0);
        EXPECT_EQ (helper.IsSetToDefault(), (keys & ctrl) != 0);

        // Channel 3 leads and channel 5 follows. The distance is 10 dB, from -10 to -20, so with
        // the leader at -5 the follower belongs at -15.
        helper.SetInitialValueForDoToAll (3, taper.GetTaperedValue (-10), kTaperFader);
        helper.CalculateDoToAllOffset (5, taper.GetTaperedValue (-20), kTaperFader);
        const auto value = helper.GetDoToAllValueWithOffset (5, taper.GetTaperedValue (-5));
        helper.EndMouseGesture();
        EXPECT_FALSE (console.GetMixer()->GetUndoRecording());
        return taper.GetRealValue (value);
    };

    EXPECT_NEAR (move (alt), -15.0f, 0.01);
    // Shift gives up the distance: the others take the leader's own value. With Ctrl alone, below,
    // nothing is offset and the value comes back as it went in.
    EXPECT_NEAR (move (alt | shift), -5.0f, 0.01);
    EXPECT_NEAR (move (ctrl), -5.0f, 0.01);

    // the mixer's setting changes what the keys do
    console.GetMixer()->useAlternateResetKey.Set (true, false);
    // Now Ctrl does what Alt did above, and no longer resets to the default.
    const HeldKeys held (ctrl);
    helper.StartMouseGesture();
    EXPECT_TRUE (helper.IsDoToAll() && ! helper.IsSetToDefault());
    helper.EndMouseGesture();
}

namespace
{
/** Four faders in dB; -144 is closed. */
struct Mix : Console
{
    using Levels = std::vector<float>;

    explicit Mix (const Levels& levels)
    {
        setInputs ((int) levels.size());
        for (size_t i = 0; i < levels.size(); ++i)
            put ((int) i, levels[i]);
    }

    // Goes past the helper, straight to the mixer. So it sets up the levels, moves the leader, and
    // also serves as the hand of somebody else.
    void put (int channel, float dB)
    {
        GetMixer()->SetGain (kAreaInput, channel, taper.GetTaperedValue (dB));
    }

    std::vector<int> getOthers (int leader)
    {
        std::vector<int> others;
        for (int i = 0; i < GetMixer()->GetNumInputs(); ++i)
            if (i != leader)
                others.push_back (i);
        return others;
    }

    void noteOffsets (int leader)
    {
        StripChannels::noteOffsets (helper, kAreaInput, leader, getOthers (leader), kTaperInputFader,
                                    [this] (int channel)
                                    { return GetMixer()->GetGain (kAreaInput, channel); });
    }

    // The leader goes first, because the others are worked out from the gain that the mixer then
    // has for it.
    void move (int leader, float dB)
    {
        put (leader, dB);
        helper.MoveFollowers (getOthers (leader), GetMixer()->GetGain (kAreaInput, leader),
                              [this] (int channel, float value)
                              { GetMixer()->SetGain (kAreaInput, channel, value); });
    }

    /** A drag with Alt that passes some places. Others work meanwhile. */
    void drag (
        int leader, const Levels& places, const std::function<void()>& meanwhile = [] {})
    {
        // Held before the gesture starts, as the start decides by the keys whether all channels
        // move, and kept until it has ended.
        const HeldKeys held (alt);
        helper.StartMouseGesture();
        noteOffsets (leader);
        for (const auto dB : places)
        {
            move (leader, dB);
            meanwhile();
        }
        helper.EndMouseGesture();
    }

    // Compares in decibels with some tolerance, since each level has been through the taper and
    // back.
    void expect (const Levels& levels, const char* what)
    {
        for (size_t i = 0; i < levels.size(); ++i)
            EXPECT_NEAR (levels[i], taper.GetRealValue (GetMixer()->GetGain (kAreaInput, (int) i)), 0.1)
                << what << ", channel " << i;
    }

    // Both members are ready before the constructor's body runs, which needs the taper in put().
    // The helper can ask for a window because the console, as the base, is complete by then.
    const Rack_FaderTaperConverter taper;
    Rack_DoToAllHelper helper{ *GetWindowMgr()->NewWindow() };
};
} // namespace

TEST (DoToAll, AClosedChannelKeepsNoDistance)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    Mix mix ({ -144, -20, -144, -20 });
    // The leader and channel 2 are both closed, so they open together to -40. Channels 1 and 3 are
    // open and have no distance to a closed leader that could be kept.
    mix.drag (0, { -100, -40 });
    mix.expect ({ -40, -20, -40, -20 }, "closed ones move with a closed one, open ones stay");

    mix.put (2, -144);
    // The leader goes up by 5 dB, from -20 to -15. Channel 0 follows from -40 to -35 and channel 3
    // from -20 to -15.
    mix.drag (1, { -15 });
    mix.expect ({ -35, -15, -144, -15 }, "what is closed stays closed");
}

TEST (DoToAll, WhatSomebodyElseMovesMeanwhileGoesOnFromThere)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    Mix mix ({ 0, -12, -12, -12 });
    int moves = 0;
    mix.drag (0, { -5, -10, -20 },
              [&]
              {
                  // Strikes after the second place, when the leader is at -10 and the others are
                  // at -22. The last step of -10 dB then takes channel 1 from -40 to -50 and
                  // channel 3 to -32, while channel 2 stays closed.
                  if (++moves != 2)
                      return;
                  mix.put (1, -40);
                  mix.put (2, -144);
              });
    mix.expect ({ -20, -50, -144, -32 }, "a drag of 20 dB");
    mix.drag (0, { -144 });
    // Channel 1 is now 30 dB below the leader and channel 3 still 12 dB, which gives -40 and -22.
    mix.drag (0, { -10 });
    mix.expect ({ -10, -40, -144, -22 }, "the new balance comes back");
}

/** Asked twice, it would go on from where the first request has left it. */
TEST (DoToAll, APairIsMovedOnce)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    Mix mix ({ 0, 0, 0, 0, 0, 0 });
    auto& window = *mix.GetWindowMgr()->NewWindow();
    for (const int pair : { 0, 4 })
        mix.GetMixer()->SetStereo (kAreaInput, pair, true, false);
    // Channels 0 and 1 are a pair, and so are 4 and 5. The leader's partner is left out, and of
    // the other pair only the first channel is named.
    EXPECT_EQ (StripChannels::others (window, kAreaInput, 0), (std::vector{ 2, 3, 4 }));
    EXPECT_EQ (StripChannels::others (window, kAreaInputSend, 3), (std::vector{ 0, 2, 4 }));
}

TEST (DoToAll, SoDoPansAndGains)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    Console console;
    console.setInputs (3);
    auto& mixer = *console.GetMixer();
    Rack_DoToAllHelper helper (*console.GetWindowMgr()->NewWindow());

    const auto drag = [&] (ETaperKind kind, auto read, auto set)
    {
        const HeldKeys held (alt);
        helper.StartMouseGesture();
        StripChannels::noteOffsets (helper, kAreaInput, 0, { 1, 2 }, kind, read);
        // The leader's value is only told to the helper. The others start level with it and come
        // to 0.2. Somebody then puts channel 1 at 0.6, which is 0.4 above, so at 0.3 it belongs at
        // 0.7 and channel 2 at 0.3.
        helper.MoveFollowers ({ 1, 2 }, 0.2f, set);
        set (1, 0.6f); // somebody else
        helper.MoveFollowers ({ 1, 2 }, 0.3f, set);
        helper.EndMouseGesture();
        EXPECT_NEAR (read (1), 0.7f, 0.02) << "kind " << kind;
        EXPECT_NEAR (read (2), 0.3f, 0.02) << "kind " << kind;
    };
    drag (
        kTaperPan, [&] (int channel) { return mixer.GetPan (kAreaInput, channel, 0); },
        [&] (int channel, float pan) { mixer.SetPan (kAreaInput, channel, 0, pan); });
    drag (
        kTaperPreampGain, [&] (int channel) { return mixer.GetPreampGain (channel); },
        [&] (int channel, float gain) { mixer.SetPreampGain (channel, gain); });
}

TEST (DoToAll, APressAfterTheWheelFindsAllChannelsWhereTheWheelHasLeftThem)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    juce::StreamingSocket busyMixer; // it never says that it has caught up
    // Port 0 lets the system choose a free one. It also completes the connection by itself, though
    // nobody accepts it here or ever answers.
    ASSERT_TRUE (busyMixer.createListener (0, "127.0.0.1"));
    Mix mix ({ 0, -12 });
    auto& client = *mix.GetMixerClient();
    client.SetServerInfo ({ {}, "_ztmixer._tcp.", {}, {}, "127.0.0.1", busyMixer.getBoundPort() });
    bool haveMetersFallen = false;
    juce::Timer::callAfterDelay (50,
                                 [&] { haveMetersFallen = true; }); // which the toolkit would leave behind
    ASSERT_TRUE (runUntil ([&] { return client.IsConnected() && haveMetersFallen; }));

    {
        const HeldKeys held (alt);
        mix.helper.MouseWheelGesture (false);
        mix.noteOffsets (0);
        mix.move (0, -5);
        // The distance is 12 dB, so the first step has sent channel 1 to -17. The second would
        // make it -22 but is held back, while the leader, set directly, is at -10 already.
        mix.move (0, -10);
        mix.expect ({ -10, -17 }, "one round is under way, the next one waits");
    }
    // The start of a gesture first carries out what is waiting. Otherwise the press would find a
    // distance of 7 dB instead of 12.
    mix.helper.StartMouseGesture();
    mix.expect ({ -10, -22 }, "at the press");
    mix.helper.EndMouseGesture();
}

TEST (DoToAll, TheBalanceComesBackAfterAFadeToEitherEnd)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    Mix mix ({ 0, -12, -144, 6 });
    mix.drag (0, { -50, -144 });
    mix.expect ({ -144, -144, -144, -144 }, "faded out");
    // The leader is another one this time. Its way back to 6 restores 0 and -12 as well, but
    // channel 2 was closed before the fade and stays so.
    mix.drag (3, { -60, 6 });
    mix.expect ({ 0, -12, -144, 6 }, "another one brings them back");

    // A rise of 24 dB would take channels 0 and 3 to 24 and 30, so both stop at 12.
    mix.drag (1, { 12 });
    mix.expect ({ 12, 12, -144, 12 }, "the upper end");
    // On the way down they return to 0 and 6. Counted from the upper end, both would land at -12.
    mix.drag (1, { 6, -12 });
    mix.expect ({ 0, -12, -144, 6 }, "and back");

    mix.drag (0, { -144 });
    // Opening and closing channel 1 by hand wipes out its place in the balance. From here on it is
    // a plain closed channel like number 2, and moves with it.
    mix.put (1, -30);
    mix.put (1, -144); // somebody has closed it on purpose
    mix.drag (2, { -10 });
    mix.expect ({ -144, -10, -10, -144 }, "closed ones move together, those that were faded out wait");
    // Channel 3 returns to 6, as it was faded out together with this leader. Channels 1 and 2 are
    // open by now and stay at -10.
    mix.drag (0, { 0 });
    mix.expect ({ 0, -10, -10, 6 }, "and still know their balance");

    mix.drag (0, { -144 });
    // A change of session drops the remembered balance. All four then count as simply closed and
    // open together with the leader.
    mix.GetMixer()->ValueChanged (kValueSession);
    mix.drag (3, { 0 });
    mix.expect ({ 0, 0, 0, 0 }, "another session has another balance");
}
