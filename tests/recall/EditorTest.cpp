/*
 * Tests the plug-in's window from both sides: what the engine holds must appear in it, and what is
 * clicked or turned in it must reach the engine. The fixture changes and reads the engine through
 * clients of its own, so the window has to learn of a change by itself, and runUntil() keeps
 * events flowing until it has. Widgets are looked up by name, as the window may be built again.
 * Two tests stop the engine's process with a signal and have to let it go on before anything needs
 * its answer. The meter tests need no engine at all.
 */
#include "editor/FilmStripKnob.h"
#include "editor/SnapshotEditorComponent.h"
#include "editor/ZTKRackStyleMeter.h"
#include "PlugInHost.h"
#include "road/RunningSystem.h"
#include "support/Picture.h"
#include "support/ToolkitLoop.h"

namespace
{
// Searches depth first and compares a child before its descendants; the parent itself is not
// compared. A child with the right name but another type gives null, and nothing below it is
// searched.
template <typename Type>
Type* findNamed (juce::Component& parent, const juce::String& name)
{
    for (auto* child : parent.getChildren())
    {
        if (child->getName() == name)
            return dynamic_cast<Type*> (child);
        if (auto* found = findNamed<Type> (*child, name))
            return found;
    }
    return nullptr;
}

class RecallEditor : public RunningSystem
{
protected:
    void set (const std::string& property, const std::string& value)
    {
        MixerClient (engine.getPort()).set (monitor + "/" + property, value);
    }

    std::string get (const std::string& property)
    {
        return MixerClient (engine.getPort()).get (monitor + "/" + property);
    }
};
} // namespace

// Eleven segments share 53 dB of travel, 4.818 each. So -3 lies one segment below the top, at
// -4.818, and -24 lies seven and a half below it, at -36.136. Levels outside the range stay at its
// ends: -60 becomes -53, and 2 becomes 0.
TEST (LevelMeter, HasElevenSegmentsOfTheSameHeight)
{
    const ZTKRackStyleAudioMeterLevelWarper scale (-53, 0);
    constexpr struct
    {
        float level, place;
    } cases[] = { { -60, -53 },      { -53, -53 },      { -52.9f, -52.931f },
                  { -41, -45.773f }, { -24, -36.136f }, { -3, -4.81818f },
                  { 0, 0 },          { 2, 0 } };
    for (const auto& row : cases)
        EXPECT_NEAR (scale.WarpLevel (row.level), row.place, 0.001f) << row.level;
}

TEST (LevelMeter, LightsItsStripFromBelow)
{
    constexpr int stripEnd = 73;
    ZTKRackStyleMeter meter ("", nullptr, -53, 0);
    meter.setSize (16, 76);
    // Both levels lie below the scale's lower end, which gives a picture with nothing lit to
    // compare with.
    meter.SetPeakLevel (-77);
    meter.SetLevel (-77);
    const auto dark = takePicture (meter, "meter-dark");
    // A segment is six rows high: 0 dB lights all eleven, 66 rows, and -3 dB ten of them, 60 rows.
    // At -24 dB three and a half remain, 21 rows.
    for (const auto& [level, rows] : { std::pair (-24.0f, 21), std::pair (-3.0f, 60), std::pair (0.0f, 66) })
    {
        meter.SetLevel (level);
        const auto lit = takePicture (meter, "meter");
        int top = 0;
        // Goes down one column to the first pixel that differs from the dark picture. If none
        // does, it stops at the strip's end and the count is zero.
        while (top < stripEnd && lit.getPixelAt (8, top) == dark.getPixelAt (8, top))
            ++top;
        EXPECT_EQ (stripEnd - top, rows) << level;
    }
}

TEST_F (RecallEditor, ShowsTheConsolesMonitorAndSetsIt)
{
    set ("Mute", "false");
    SnapshotJuceFilter filter;
    const std::unique_ptr<juce::AudioProcessorEditor> editor (filter.createEditor());
    takePicture (*editor, "recall-without-link");
    juce::Button* mute = nullptr;
    // The controls appear some time after the window, once the link to the engine is there.
    ASSERT_TRUE (runUntil ([&] { return (mute = findNamed<juce::Button> (*editor, "Mute")) != nullptr; }));
    takePicture (*editor, "recall");
    EXPECT_FALSE (mute->getToggleState());

    // Levels come although no console is there.
    const auto level = [] { return DMixerRemote::GetMonitorOutput()->GetFloat (kPropMeterLevel); };
    driver.control ("level " + card + " 0 -6");
    EXPECT_TRUE (runUntil ([&] { return level() > -30; })) << level();
    driver.control ("level " + card + " 0 off");
    EXPECT_TRUE (runUntil ([&] { return level() < -60; })) << level();

    set ("Mute", "true");
    EXPECT_TRUE (runUntil ([&] { return mute->getToggleState(); }));
    EXPECT_TRUE (findNamed<juce::Component> (*editor, "muted gain slider")->isVisible());
    takePicture (*editor, "recall-muted");

    // The toolkit delivers this click later through its event loop, hence the wait for the
    // engine's value.
    mute->triggerClick();
    EXPECT_TRUE (runUntil ([&] { return get ("Mute") == "false"; }));
    auto* knob = findNamed<juce::Slider> (*editor, "normal gain slider");
    EXPECT_TRUE (knob->isVisible());
    // The target is at least a quarter of the range away from the present value, so the knob
    // really moves: 0.8 goes to 0.25, and 0.5 goes to 0.75.
    knob->setValue (knob->getValue() > 0.5 ? 0.25 : 0.75, juce::sendNotificationSync);
    auto* label = findNamed<juce::Label> (*editor, "gain label");
    const auto shown = [&] { return label->getText() == juce::String (get ("CRMonitorLevel")) + " dB"; };
    EXPECT_TRUE (runUntil (shown)) << label->getText() << " " << get ("CRMonitorLevel");
    takePicture (*editor, "recall-level");

    // A frozen engine holds the window up for a moment only, and afterwards everything shows again. A project that is saved
    // meanwhile waits longer, since a busy engine answers at last.
    MixerClient (engine.getPort()).set (input + "/Name", "\"before the freeze\"");
    ::kill (engine.id(), SIGSTOP);
    DMixerRemote::RebuildMixerTree(); // somebody else waits already
    runFor (100);
    const auto start = juce::Time::getMillisecondCounterHiRes();
    knob->setValue (0.5, juce::sendNotificationSync);
    knob->setValue (0.4, juce::sendNotificationSync);
    EXPECT_LT (juce::Time::getMillisecondCounterHiRes() - start, 2000);
    juce::MemoryBlock project;
    // The save waits for the frozen engine, so it gets a thread of its own while this one keeps
    // the window alive. The engine must go on before the join, or the join would wait for an
    // answer that can't come.
    std::thread saver ([&] { filter.getStateInformation (project); });
    runFor (7000);
    ::kill (engine.id(), SIGCONT);
    saver.join();
    EXPECT_TRUE (std::string (project.begin(), project.getSize()).find ("before the freeze")
                 != std::string::npos);
    set ("Mute", "true");
    EXPECT_TRUE (runUntil (
        [&]
        {
            // Looked up anew in each pass, because the button found earlier may have been deleted
            // with the old controls.
            mute = findNamed<juce::Button> (*editor, "Mute");
            return mute != nullptr && mute->getToggleState();
        }));

    // The window may be built once more after a freeze, and a click is gone with its button.
    juce::Component::SafePointer<juce::Button> sync;
    EXPECT_TRUE (runUntil (
        [&]
        {
            // The pointer turns null when its button is deleted, and then the new button is
            // clicked. While the button lives it gets one click, since a second one would switch
            // it back.
            if (sync == nullptr && (sync = findNamed<juce::Button> (*editor, "Sync")) != nullptr)
                sync->triggerClick();
            return filter.GetSynchVidurevOnLoad();
        }));
    EXPECT_EQ (filter.getParameters()[0]->getCurrentValueAsText(), "0.0100");
}

/** As who closes a song with the plug-in's window open. */
TEST_F (RecallEditor, ClosesAtOnceWhileTheMixerHangs)
{
    SnapshotJuceFilter filter;
    std::unique_ptr<juce::AudioProcessorEditor> editor (filter.createEditor());
    // Waits for the controls, so that the window closes with a link in use and not before there
    // was one.
    ASSERT_TRUE (runUntil ([&] { return findNamed<juce::Button> (*editor, "Mute") != nullptr; }));
    ::kill (engine.id(), SIGSTOP);
    runFor (200); // what came before is shown
    const auto start = juce::Time::getMillisecondCounterHiRes();
    editor = nullptr;
    EXPECT_LT (juce::Time::getMillisecondCounterHiRes() - start, 500);
    ::kill (engine.id(), SIGCONT);
}

/** And gives it back with a click. */
TEST_F (RecallEditor, SaysWhenAnotherSongHasTheMixer)
{
    const auto name = [this] { return MixerClient (engine.getPort()).get (input + "/Name"); };
    const auto mixed = [&] (const char* mix)
    {
        MixerClient (engine.getPort()).set (input + "/Name", mix);
        return PlugInHost::withSync (PlugInHost().save());
    };
    // Made one after the other, so the engine holds "theirs" when both are saved.
    const auto song = mixed ("\"ours\""), other = mixed ("\"theirs\"");
    SnapshotJuceFilter filter;
    filter.setStateInformation (song.getData(), (int) song.getSize());
    PlugInHost second;
    // The second instance opens its song last and takes the mixer over from the filter.
    second.open (other);

    const std::unique_ptr<juce::AudioProcessorEditor> editor (filter.createEditor());
    const auto findSync = [&] { return findNamed<juce::ImageButton> (*editor, "Sync"); };
    // The tooltip is the sign here: it has text while another song has the mixer and is empty
    // otherwise.
    const auto isHalfLit = [&] { return findSync() != nullptr && findSync()->getTooltip().isNotEmpty(); };
    ASSERT_TRUE (runUntil (isHalfLit));
    takePicture (*editor, "recall-half-lit");
    findSync()->triggerClick();
    EXPECT_TRUE (runUntil ([&] { return name() == "\"ours\"" && ! isHalfLit(); }));
    EXPECT_TRUE (findSync()->getToggleState());
    EXPECT_TRUE (filter.GetSynchVidurevOnLoad());
}
