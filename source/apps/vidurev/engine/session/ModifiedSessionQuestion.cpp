#include "engine/session/ModifiedSessionQuestion.h"

#include "engine/session/SessionFileManager.h"
#include "platform/app/ZTDialogs.h"

bool AskAboutModifiedSession (SessionFileManager& sessions, const juce::String& title)
{
    const auto name = sessions.GetCurSession().getFileNameWithoutExtension();
    const auto text = name.isEmpty() ? juce::String ("The Vidurev session has been modified.")
                                     : "Vidurev session " + name.quoted() + " has been modified.";

    enum
    {
        dontSave,
        cancel,
        save
    };

    switch (ZTDialogs::ask (title, text, { "DON'T SAVE", "CANCEL", name.isEmpty() ? "SAVE AS..." : "SAVE" },
                            save))
    {
        case save:
        {
            const auto result = sessions.TrySave();
            if (result == SessionFileManager::SaveResult::failed)
                ZTDialogs::tell (title,
                                 "The session could not be saved, so it stays open. The disk may be full, or "
                                 "its folder can't be written.");
            return result == SessionFileManager::SaveResult::saved;
        }
        case dontSave:
            return true;
        default:
            return false;
    }
}
