#include "windows/Console.h"

#include "window/Rack_DoToAllHelper.h"

namespace
{
/** The keys that are held, as the toolkit sees them. */
struct HeldKeys
{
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

        helper.SetInitialValueForDoToAll (3, taper.GetTaperedValue (-10), kTaperFader);
        helper.CalculateDoToAllOffset (5, taper.GetTaperedValue (-20), kTaperFader);
        const auto value = helper.GetDoToAllValueWithOffset (5, taper.GetTaperedValue (-5));
        helper.EndMouseGesture();
        EXPECT_FALSE (console.GetMixer()->GetUndoRecording());
        return taper.GetRealValue (value);
    };

    EXPECT_NEAR (move (alt), -15.0f, 0.01);
    EXPECT_NEAR (move (alt | shift), -5.0f, 0.01);
    EXPECT_NEAR (move (ctrl), -5.0f, 0.01);

    // the mixer's setting changes what the keys do
    console.GetMixer()->useAlternateResetKey.Set (true, false);
    const HeldKeys held (ctrl);
    helper.StartMouseGesture();
    EXPECT_TRUE (helper.IsDoToAll() && ! helper.IsSetToDefault());
    helper.EndMouseGesture();
}
