// The browser for sessions: what LOAD would load, and what it looks like.

#include "support/ConsoleOnScreen.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Snapshots.h"
#include "settings/DeviceTypes.h"
#include "settings/Rack_CoreAudioPopover.h"
#include "settings/Rack_SessionsListBox.h"
#include "settings/Rack_SessionsPopover.h"

namespace
{
// Looks at direct children only and gives the first that fits, or null.
template <typename T>
T* findChild (juce::Component& parent)
{
    for (auto* child : parent.getChildren())
        if (auto* found = dynamic_cast<T*> (child))
            return found;
    return nullptr;
}

using Sessions = ConsoleOnScreen;

TEST_F (Sessions, AreLoadedFromTheFolderThatIsSeen)
{
    std::vector<MxClnt_File> files;
    // The slash parts folder and session. "One" is in two folders, so a session is only known by
    // its whole path, and "Demo" is in none.
    for (const auto* path : { "Album/One", "Album/Two", "Demo", "Live/One" })
        files.emplace_back (path, false, false);
    console.GetMixerSnapshots()->SetSessions (files);
    // It is set before the popover is made, which therefore opens at the folder "Album".
    mixer.session.Set ("Album/Two", false);
    mixer.dirty.Set (true, false);

    Rack_SessionsPopover popover (*window, nullptr);
    show (popover, 480, 400);
    auto& top = *findChild<Rack_SessionsListBox> (popover);
    auto& sub = *findChild<Rack_SessionsSubListBox> (popover);
    EXPECT_EQ (top.getSelectedString(), "Album");
    // The mixer's own session is "Album/Two", but LOAD goes by what is selected in the lists.
    EXPECT_EQ (popover.GetSelectedSession(), "") << "a folder alone can't be loaded";

    sub.selectRow (0);
    EXPECT_EQ (popover.GetSelectedSession(), "Album/One");
    takePicture (popover, "sessions");

    // Another client loads one: both lists go there.
    mixer.session.Set ("Live/One", false);
    runFor (20);
    EXPECT_EQ (top.getSelectedString(), "Live");
    EXPECT_EQ (sub.GetFolder(), "Live");
    // The row chosen in "Album" must not carry over to the new folder, where it would mean another
    // session.
    EXPECT_EQ (popover.GetSelectedSession(), "");

    // A session without a folder stands in the upper list and can be loaded from there, with
    // nothing below it.
    top.selectRow (1);
    EXPECT_EQ (popover.GetSelectedSession(), "Demo");
    EXPECT_EQ (sub.getNumRows(), 0);
}

TEST_F (Sessions, ThatCouldNotBeSavedAreTold)
{
    // The refusal is handed to the client's callback directly, and the message opens once the loop
    // runs.
    console.GetMixerClient()->onRefusal ("/SaveSession", "Unable to execute command.  Status = -5");
    runFor (50);

    auto* message = juce::Component::getCurrentlyModalComponent();
    ASSERT_NE (message, nullptr);
    EXPECT_EQ (message->getName(), "SAVE SESSION");
    // Left open, the modal message would block input in the tests that follow. The loop has to run
    // again for it to close.
    message->exitModalState (0);
    runFor (50);
}

TEST (Units, ThatCanBeAddedDependOnThoseThatAreThere)
{
    // Turns the excluded types into those that remain, in rising order.
    const auto offered = [] (const std::vector<juce::String>& present, bool byFireWire)
    {
        std::vector<int> types;
        const auto excluded = DeviceTypes::getExcluded (present, byFireWire);
        for (int type = 0; type < DeviceTypes::count; ++type)
            if (excluded.count (type) == 0)
                types.push_back (type);
        return types;
    };
    // Types 2, 3, 7 and 8 are missing here. By FireWire a single type remains in each case, and
    // which one depends on the unit that is present.
    EXPECT_EQ (offered ({ "Corvane Brisa" }, false), (std::vector<int>{ 0, 1, 4, 5, 6, 9, 10, 11, 12 }));
    EXPECT_EQ (offered ({ "Corvane 16" }, true), std::vector<int>{ 1 });
    EXPECT_EQ (offered ({ "Corvane" }, true), std::vector<int>{ 0 });
}

TEST (DriverRoutes, AreCalledByTheirConnector)
{
    const auto name = Rack_CoreAudioPopover::GetIOTypeDisplayString;
    EXPECT_EQ (name ("Cue", "Kestrix", "Line 3 L"), "ANALOG");
    EXPECT_EQ (name ("Cue", "Corvane", "LINE 3 L"), "MONITOR");
    EXPECT_EQ (name ("MicLineHiZ", {}, {}), "ANALOG");
    EXPECT_EQ (name ("Virtual", {}, {}), "VIRTUAL");
}
} // namespace
