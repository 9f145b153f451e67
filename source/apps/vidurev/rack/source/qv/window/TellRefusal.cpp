#include "window/TellRefusal.h"

#include "platform/app/ZTDialogs.h"

void TellRefusal (const juce::String& commandPath, const juce::String& error)
{
    static constexpr struct
    {
        const char *command, *title, *text;
    } refusals[] = {
        { "/SaveSession", "SAVE SESSION", "The session was not saved." },
        { "/SaveSessionAs", "SAVE SESSION", "The session was not saved." },
        { "/SaveAsPreset", "SAVE PRESET", "The preset was not saved." },
        { "/MovePreset", "MOVE PRESET", "The preset was not moved." },
        { "/DeletePreset", "DELETE PRESET", "The preset was not deleted." },
        { "/NewFolder", "NEW FOLDER", "The folder was not made." },
        { "/DeleteFolder", "DELETE FOLDER", "The folder was not deleted." },
        { "/SaveIOMapPreset", "I/O PRESETS", "The preset was not saved." },
        { "/RenameIOMapPreset", "I/O PRESETS", "The preset was not renamed." },
        { "/DeleteIOMapPreset", "I/O PRESETS", "The preset was not deleted." },
        { "/Import", "I/O PRESETS", "The preset file was not opened." },
        { "/Export", "I/O PRESETS", "The preset file was not saved." },
    };

    // Where the mixer has no words of its own, these are the usual reasons.
    const auto reason = error.contains ("Status = ")
                            ? juce::String ("The disk may be full, or its folder can't be written.")
                            : error.trimEnd();
    for (const auto& [command, title, text] : refusals)
        if (commandPath == command)
            ZTDialogs::tell (title, juce::String (text) + "\n" + reason);
}
