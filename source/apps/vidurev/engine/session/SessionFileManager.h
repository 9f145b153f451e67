#pragma once

#include "engine/model/ObjectCommand.h"
#include "engine/session/CMxFileMgr.h"

#include <functional>
#include <future>
#include <memory>
#include <vector>

class CMxMixer;
class LastState;
class ModifiedSessions;
class TakenMix;
class ZTRunMark;

/** Keeps the mixer's state in files: the user's sessions, the last state, and copies of sessions
    that were replaced while they had unsaved changes (ModifiedSessions).

    A file is replaced as a whole or not at all. Message thread only.
*/
class SessionFileManager : public DMixer::CMxFileMgr
{
public:
    SessionFileManager();
    ~SessionFileManager() override;

    static constexpr const char* extension = ".ztkmix";

    //==================================================================================================================
    /** The file that the mixer's state belongs to, or File(). */
    juce::File GetCurSession() const { return *curSession; }
    void SetCurSession (const juce::File&);
    void ClearCurSession() { SetCurSession ({}); }

    /** Files have got other names. So have those of mixes that are still to be saved. */
    void FilesHaveMoved (const std::function<juce::File (const juce::File&)>& newPlaceOf);

    /** The recording project whose mix the mixer has. The mixer's state keeps it. */
    static juce::String GetProject();
    static void SetProject (const juce::String&);

    /** A file that the application opens when it is ready. */
    juce::File GetAsynchOpenFile() const { return asynchOpenFile; }
    void SetAsynchOpenFile (const juce::File& file) { asynchOpenFile = file; }

    //==================================================================================================================
    /** Factory settings for a mixer type, or for the units that are there with -1. */
    void New (int mixerType);

    /** Has the user choose a session. */
    void Open();

    /** When the user has to be asked first, the answer is kStatusSilentlyRefused, and the file is opened if he agrees. With
        `ask` that is so for unsaved changes, and always for a file of a newer version. */
    DMixer::Status Open (const juce::File&, bool ask) override;

    /** Does nothing when the file doesn't exist. */
    void OpenFileFromUser (const juce::File&, bool ask);

    bool SessionMatchesHardware (const juce::XmlElement*) const { return true; }

    /** Puts factory settings in the place of a session that couldn't be loaded. */
    void SessionLoadFailed (bool showMessage);

    //==================================================================================================================
    /** Takes the mix as it is now. The rest writes it to a file, which its session has from then on; kStatusBadXml when it
        couldn't be written. */
    ObjectCommand::Rest BeginSave (std::function<juce::File (const juce::File& own)> find);

    /** The same for the session's own file, or for one that the user chooses. Calls back once it is saved. */
    ObjectCommand::Rest BeginSave (std::function<void()> saved = {});

    /** Below the sessions folder. */
    ObjectCommand::Rest BeginSaveAs (const juce::String& name);

    /** Has the user choose a file, and saves the mix of that moment. False when nobody can be asked. */
    bool SaveAs (std::function<void()> saved = {});

    /** At once. */
    bool Save (const juce::File&);

    /** Whether the file can be written and the disk has room. To be asked before a mix is given up for one that is to be
        saved there. */
    static bool CanSave (const juce::File&);

    //==================================================================================================================
    /** The mixer's last state. With `lookForOlder`, the newest one of earlier versions when there is
        no other. */
    juce::File GetLastUsedSessionFile (bool lookForOlder) const;
    bool SaveLastUsedSession();

    /** The same in two halves. */
    ObjectCommand::Rest BeginSaveLastUsedSession();

    /** A state with which the program did not get through two starts in a row is kept as ".bad", and offered to the user. Then
        the one of the start before is loaded, or factory settings. */
    bool LoadLastUsedSession();

    /** Makes the mix that is there anew, for plug-ins that can be loaded now. */
    void LoadMixAgain();

    /** Called every second. Saves a state that has changed, so that a crash costs two seconds and not the mix. The file is
        written in the background. */
    void KeepChangedState();
    void StateHasChanged() { isStateKept = false; }

    /** In a way that a crash must not undo: it is saved at the next look. */
    void StateIsUrgent()
    {
        isUrgent = true;
        StateHasChanged();
    }

    /** The user's session has, too. */
    void MixHasChanged()
    {
        ++numChanges;
        StateHasChanged();
    }

    bool LastUsedSessionExists() const;

    /** Whether it was made with the first generation of units, on FireWire. */
    bool IsLastUsedSessionC1FW() const;

    /** Writes the state with the current session's path and whether it has unsaved changes, which both
        stay as they are. */
    bool SaveWithOrigPathAndState (const juce::File&);

    //==================================================================================================================
    juce::File GetModifiedSessionsDir() const;
    bool CreateModifedSessionFile (juce::File& result) const;

    /** Keeps a copy of a session with unsaved changes, each time in a new file. Whoever replaces the tree calls it first. */
    void SaveModifiedSession();

    /** The same with another mix in the place of a mixer's, which its unit had and doesn't get back. */
    void KeepMix (const CMxMixer&, const juce::XmlElement& mix);

    /** The same for a recording project's mix that isn't in the mixer: a `mixer_tree` as text. Its song may have it, too. */
    void KeepProjectMix (const juce::String&, bool isInSong);

    /** A song or a file was given a mix with that print (getMixPrint). A copy of it needn't stay as long as others. Another
        thread asks for the number, if somebody needs it. */
    void MixWasSaved (std::function<juce::int64()> print) { savedPrint = std::move (print); }

    /** Newest first, also those that only memory has yet. */
    void GetModifiedSessions (std::vector<juce::File>&) const;
    juce::Time GetModifiedSessionTime (const juce::File&) const;

    /** Opens a copy, which then is gone; -1 when there is none of that name. */
    DMixer::Status LoadModifiedSession (const juce::String& name);

private:
    static void whenReplaceable (const juce::String& title, std::function<void()> replace);
    static void askAboutNewerVersion (const juce::File&);
    DMixer::Status load (const juce::File&, std::unique_ptr<juce::XmlElement> document);
    bool isOwnCopy (const juce::File&) const;
    void restoreOriginalSession (const juce::XmlElement& settings);

    void setAsideStateThatEndedTheStart();
    void startHasSucceeded();
    bool isStarting = false;
    int numFailedStarts = 0; ///< in a row, with the state that is there
    std::unique_ptr<ZTRunMark> startMark;
    const std::shared_ptr<LastState> lastState; ///< shared with who writes it

    std::unique_ptr<juce::XmlElement> readSession (const juce::File&) const;
    const std::shared_ptr<ModifiedSessions> modified;

    /** Writes a state of the mix in the background, after those before it. */
    void keepState (std::shared_ptr<juce::XmlElement>);
    /** Returns when the last of them can be read. */
    void awaitState();
    void stateWasWritten (bool success);
    bool isStateKept = true, isUrgent = false;
    bool hasToldOfState = false; ///< that it can't be written
    juce::uint32 lastKept = 0, lastRetry = 0;

    /** The last state: a function that waits for its disk, or null when it couldn't be written. */
    std::shared_future<std::function<bool()>> keptState;
    bool isKeeping = false; ///< until somebody has looked whether it was written

    std::function<juce::int64()> savedPrint;

    std::shared_ptr<TakenMix> takeMix() const;
    DMixer::Status hasWritten (TakenMix&);
    void curSessionHasMoved();

    std::shared_ptr<juce::File> curSession = std::make_shared<juce::File>();
    std::vector<std::weak_ptr<juce::File>> places{ curSession }; ///< of all mixes that may still be saved
    int numChanges = 0;
    juce::File asynchOpenFile;

    JUCE_DECLARE_NON_COPYABLE (SessionFileManager)
};

/** The program's one manager, created and deleted by the application object. */
extern SessionFileManager* gSessionFileManager;

/** Null until the application object has created it. */
SessionFileManager* getSessionFileManager();
