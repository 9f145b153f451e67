/*
 * Turns a three-button question into a yes or no for the caller. Cancelling gives false, and so
 * does a save that fails, so the changes are not lost.
 */
#include "shell/ModifiedSessionQuestion.h"

#include "engine/session/SessionFileManager.h"
#include "platform/app/ZTDialogs.h"

bool AskAboutModifiedSession (const juce::String& title)
{
    auto* sessions = getSessionFileManager();
    const auto name = sessions->GetCurSession().getFileNameWithoutExtension();
    const auto message = name.isEmpty() ? juce::String ("The Vidurev session has been modified.")
                                        : "Vidurev session \"" + name + "\" has been modified.";
    // In the order of the buttons below, because the answer is compared with these numbers.
    enum
    {
        dontSave,
        cancel,
        save
    };
    const int answer =
        ZTDialogs::ask (title, message, { "DON'T SAVE", "CANCEL", name.isEmpty() ? "SAVE AS..." : "SAVE" });
    return answer == save ? sessions->Save() : answer == dontSave;
}
