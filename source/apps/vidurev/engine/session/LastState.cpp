/*
 * Writes the mixer's last state, but first sets aside a file that this run has neither read nor
 * written. The user is then asked whether to open the one set aside. A note beside it holds the
 * reason until there is an answer, and offerAgain() goes by these notes to ask once more.
 */
#include "engine/session/LastState.h"

#include "engine/session/QuestionForLater.h"
#include "engine/session/SessionDocument.h"
#include "engine/session/SessionFileManager.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"

namespace
{
constexpr auto noteSuffix = ".offered";

/** Lies beside a state that is kept and says why, until the user has answered. */
juce::File noteOf (const juce::File& kept) { return juce::File (kept.getFullPathName() + noteSuffix); }

void ask (const juce::File& kept, const juce::String& why)
{
    ZTQuestion question;
    question.title = "Vidurev";
    question.text = why + "\n\nIt is kept in " + kept.getFullPathName() + ". Do you want to open it?";
    question.buttons = { "Open", "Not Now" };
    question.defaultButton = question.escapeButton = 1;
    QuestionForLater::ask (question,
                           [kept] (int answer)
                           {
                               constexpr int open = 0;
                               // Either answer ends the matter, so the note goes, while the kept
                               // file stays where it is.
                               noteOf (kept).deleteFile();
                               if (answer == open && gSessionFileManager != nullptr)
                                   gSessionFileManager->OpenFileFromUser (kept, true);
                           });
}
} // namespace

bool LastState::write (const juce::XmlElement& document)
{
    // An empty or missing file has nothing worth keeping. The flag comes last in the condition, so
    // it is used up only when an unknown state really lies there.
    if (const Seen there (file); there.size > 0 && ! (there == known) && ! std::exchange (hasSetAside, true))
        if (const auto kept = ZTFileOps::keepDamaged (file.getFullPathName().toStdString()))
            offer (juce::File (*kept),
                   "The folder with the mixer's settings has come after its start. There is a last "
                   "mix that it had not seen.");
    const bool isWritten = SessionDocument::write (document, file);
    // What was just written counts as known, or else the next call would take it for somebody
    // else's.
    hasRead();
    return isWritten;
}

/** The note outlives a run that nobody has watched, or that ends here. */
void LastState::offer (const juce::File& kept, const juce::String& why)
{
    noteOf (kept).replaceWithText (why);
    // The question is left to the message thread, as this may be called on another one.
    juce::MessageManager::callAsync ([=] { ask (kept, why); });
}

void LastState::offerAgain()
{
    const juce::File folder (ZTFolders::preferences());
    // The note's name is that of the kept file plus the suffix, so taking off the last extension
    // leads back to it. Notes whose file has gone are passed over.
    for (const auto& note :
         folder.findChildFiles (juce::File::findFiles, false, "*" + juce::String (noteSuffix)))
        if (const auto kept = note.getSiblingFile (note.getFileNameWithoutExtension()); kept.existsAsFile())
            ask (kept, note.loadFileAsString());
}
