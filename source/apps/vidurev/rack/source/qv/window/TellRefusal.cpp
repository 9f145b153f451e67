/*
 * Turns a refused file command into a message for the user. The command path is looked up in a
 * fixed table, which supplies the title, the first sentence and a likely reason; a path that isn't
 * in the table shows nothing.
 */
#include "window/TellRefusal.h"

#include "platform/app/ZTDialogs.h"
#include "widgets/Rack_Popover.h"

namespace
{
// The usual reasons, where the mixer has no words of its own.
constexpr auto disk = "The name may be too long, the disk full, or its folder can't be written.";
constexpr auto gone = "It may be gone already, or its folder can't be written.";

// One row per command. Paths are compared whole, so "/SaveSession" doesn't catch "/SaveSessionAs",
// and as none occurs twice, at most one message appears.
constexpr struct
{
    const char *command, *title, *text, *reason;
} refusals[] = {
    { "/SaveSession", "SAVE SESSION", "The session was not saved.", disk },
    { "/SaveSessionAs", "SAVE SESSION", "The session was not saved.", disk },
    { "/SaveAsPreset", "SAVE PRESET", "The preset was not saved.", disk },
    { "/MovePreset", "MOVE PRESET", "The preset was not moved.", gone },
    { "/DeletePreset", "DELETE PRESET", "The preset was not deleted.", gone },
    { "/NewFolder", "NEW FOLDER", "The folder was not made.", disk },
    { "/DeleteFolder", "DELETE FOLDER", "The folder was not deleted.", gone },
    { "/SaveIOMapPreset", "I/O PRESETS", "The preset was not saved.", disk },
    { "/RenameIOMapPreset", "I/O PRESETS", "The preset was not renamed.", gone },
    { "/DeleteIOMapPreset", "I/O PRESETS", "The preset was not deleted.", gone },
    { "/Import", "I/O PRESETS", "The preset file was not opened.", "It may be damaged." },
    { "/Export", "I/O PRESETS", "The preset file was not saved.", disk },
};
} // namespace

void TellRefusal (const juce::String& commandPath, const juce::String& error)
{
    // An error that contains "Status = " gives way to the row's reason: for "/DeletePreset" the
    // second line then reads "It may be gone already, or its folder can't be written." Other
    // errors are shown in their own words, without trailing blanks.
    for (const auto& [command, title, text, reason] : refusals)
        if (commandPath == command)
        {
            Rack_Popover::CloseAll (nullptr); // one would cover the message
            ZTDialogs::tell (title,
                             juce::String (text) + "\n"
                                 + (error.contains ("Status = ") ? juce::String (reason) : error.trimEnd()));
        }
}
