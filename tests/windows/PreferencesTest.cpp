/*
 * Checks what the program makes of its settings file, what it leaves in it, and how taps become a
 * tempo. Where a Console reads the settings, the file is written before it starts and is mostly
 * looked at again through a ZTSettingsFile of the test's own, so a value counts only once it is on
 * the disk. The tap tests hand in times or MIDI messages directly and look at the mixer's tempo or
 * at IsTapping().
 */
#include "windows/Console.h"

#include "platform/app/ZTSettingsFile.h"

namespace
{
juce::File writePreferences (const std::map<juce::String, juce::String>& values)
{
    // The first Console lives only to tell the path. It has to be gone before the file is deleted,
    // or what it still saves could land among the test's values. Nothing here saves explicitly:
    // the values reach the disk when file goes out of scope.
    juce::File path;
    {
        Console console;
        path = console.GetRackPreferenceFile();
    }
    path.deleteFile();
    ZTSettingsFile file (path);
    for (const auto& [key, value] : values)
        file.setValue (key, value);
    return path;
}
} // namespace

TEST (Preferences, AreBoundedAndKeepWhatUsersWriteByHand)
{
    const auto path = writePreferences ({ { "MIDI Input Channel", "17" },
                                          { "MIDI Tap Tempo Value", "-5" },
                                          { "Timeout Seconds", "0" },
                                          { "Safe Mode", "1" },
                                          { "Network Settings Enabled", "yes" },
                                          { "EnableFWMultiunitCorvane", "off" } });
    {
        Console console;
        const auto& preferences = *console.GetPreferences();
        // Numbers out of range go to the nearest bound: 17 becomes channel 16, -5 becomes 0 and a
        // timeout of 0 becomes 1.
        EXPECT_EQ (preferences.GetMIDIInputChannel(), 16);
        EXPECT_EQ (preferences.GetMIDITapTempoValue(), 0);
        EXPECT_EQ (preferences.GetTimeoutSeconds(), 1);
        // Safe Mode is the exception: the file says 1, and it reads as off.
        EXPECT_FALSE (preferences.GetSafeMode());
        EXPECT_TRUE (preferences.NetworkSettingsEnabled());
        EXPECT_FALSE (preferences.GetEnableFWMultiunitCorvane());

        // changes are saved without an end of the program, also the one that is made while the last is written
        console.GetPreferences()->SetTimeoutSeconds (8);
        console.GetPreferences()->SetTimeoutSeconds (9);
        // A new ZTSettingsFile each time reads the disk and not the Console's memory. The Console
        // is still alive, so its end can't be what saved the 9.
        EXPECT_TRUE (runUntil ([&] { return ZTSettingsFile (path).getIntValue ("Timeout Seconds") == 9; }));
    }

    ZTSettingsFile file (path);
    // It was read as true, but the user's own word stays and isn't rewritten as 1.
    EXPECT_EQ (file.getValue ("Network Settings Enabled"), "yes");
    // The default is true, so an entry that had merely been dropped would fail here too.
    EXPECT_FALSE (file.getBoolValue ("Safe Mode", true));
}

TEST (Preferences, WhatTheBackgroundCantWriteIsWrittenLater)
{
    const juce::ScopedJuceInitialiser_GUI toolkit;
    const auto folder = juce::File (juce::String (std::getenv ("HOME"))).getChildFile ("away");
    const auto path = folder.getChildFile ("settings.ini");
    // A plain file stands where the folder should be, so settings.ini can't be created below it.
    folder.replaceWithText ("a server that isn't there yet");
    ZTSettingsFile file (path);
    file.setValue ("rate", 44100);
    file.saveInBackgroundIfNeeded();
    file.setValue ("rate", 48000);
    // The failure has to be reported, and 48000 has to stay pending for the next try.
    EXPECT_FALSE (file.saveIfNeeded());

    folder.deleteFile();
    file.saveInBackgroundIfNeeded();
    EXPECT_TRUE (file.saveIfNeeded());
    EXPECT_EQ (ZTSettingsFile (path).getIntValue ("rate"), 48000);
}

TEST (Preferences, ADamagedFileIsKept)
{
    const auto path = writePreferences ({});
    path.replaceWithText ("<PROPERTIES><VALUE name=");
    {
        Console console;
        EXPECT_EQ (console.GetPreferences()->GetTimeoutSeconds(), 6);
    }
    // The settings fall back to their defaults, as the timeout of 6 shows, while the broken text
    // is kept unchanged beside the file.
    EXPECT_EQ (path.getSiblingFile (path.getFileName() + ".bad").loadFileAsString(),
               "<PROPERTIES><VALUE name=");
}

TEST (Preferences, WindowsStaySavedWhenNoneIsEverShown)
{
    const auto path = writePreferences ({ { "Windows", "[{\"bounds\": \"10 10 800 850\"}]" } });
    {
        Console console;
        // Forces a save although no window was ever opened; an empty list of windows must not
        // replace the saved one.
        console.GetPreferences()->SetTimeoutSeconds (9);
    }
    EXPECT_EQ (ZTSettingsFile (path).getValue ("Windows"), "[{\"bounds\": \"10 10 800 850\"}]");
}

TEST (TapTempo, TakesTheLastFourTapsOfOneSource)
{
    Console console;
    auto& midi = *console.GetMIDI();
    const auto tap = [&] (double seconds, Rack_MIDI::ETapSource source = Rack_MIDI::kTapMIDI)
    {
        midi.TapTempo (source, seconds);
        return console.GetMixer()->tempo.Get();
    };

    const auto before = console.GetMixer()->tempo.Get();
    EXPECT_EQ (tap (10.0), before);
    EXPECT_EQ (tap (10.4), before);
    EXPECT_EQ (tap (10.9), before);
    // Four taps span three gaps: 1.2 s / 3 = 0.4 s, so 150 per minute. The fifth tap pushes out
    // the first: 11.8 - 10.4 = 1.4 s, a third of it is 0.467 s, so 128.57.
    EXPECT_NEAR (tap (11.2), 150.0f, 0.01);
    EXPECT_NEAR (tap (11.8), 128.57f, 0.01);

    // the other source begins anew
    for (const auto seconds : { 500.0, 500.5, 501.0 })
        EXPECT_NEAR (tap (seconds, Rack_MIDI::kTapButton), 128.57f, 0.01);
    EXPECT_NEAR (tap (501.5, Rack_MIDI::kTapButton), 120.0f, 0.01);

    // four at once are no tempo
    for (int i = 0; i < 4; ++i)
        EXPECT_NEAR (tap (600.0), 120.0f, 0.01);
}

TEST (TapTempo, OnlyTheChosenEventTaps)
{
    Console console;
    console.GetPreferences()->SetMIDIInputChannel (2);
    console.GetPreferences()->SetMIDITapTempoValue (64);

    const auto taps = [&] (EMIDITapTempoSource source, const juce::MidiMessage& message)
    {
        console.GetPreferences()->SetMIDITapTempoSource (source);
        console.GetMIDI()->handleIncomingMidiMessage (nullptr, message);
        runFor (20);
        return console.GetMIDI()->IsTapping();
    };

    using Message = juce::MidiMessage;
    // Each refused message differs in one thing: the channel, the note, a velocity of 0 that makes
    // it a note off, the kind of event, or a controller value below 127. The accepted one comes
    // last, so that its tapping can't be mistaken for an answer to another.
    EXPECT_FALSE (taps (kTapTempoSourceNote, Message::noteOn (1, 64, (juce::uint8) 90)));
    EXPECT_FALSE (taps (kTapTempoSourceNote, Message::noteOn (2, 65, (juce::uint8) 90)));
    EXPECT_FALSE (taps (kTapTempoSourceNote, Message::noteOn (2, 64, (juce::uint8) 0)));
    EXPECT_FALSE (taps (kTapTempoSourceNote, Message::controllerEvent (2, 64, 127)));
    EXPECT_FALSE (taps (kTapTempoSourceController, Message::controllerEvent (2, 64, 126)));
    EXPECT_TRUE (taps (kTapTempoSourceController, Message::controllerEvent (2, 64, 127)));
}
