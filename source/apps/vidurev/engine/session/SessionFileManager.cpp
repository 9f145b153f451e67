#include "engine/session/SessionFileManager.h"

#include "engine/mixer/Mixers.h"
#include "engine/model/SessionUpgrade.h"
#include "engine/model/StLastUsedSession.h"
#include "engine/model/StMixerState.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/MixerFactory.h"
#include "engine/root/MixerSet.h"
#include "engine/root/SessionMixers.h"
#include "engine/root/SessionTree.h"
#include "engine/root/StHardwareCache.h"
#include "engine/services/DeviceList.h"
#include "engine/services/MixerPluginManager.h"
#include "engine/services/PluginWindow.h"
#include "engine/session/CommandInTurn.h"
#include "engine/session/EngineQuestions.h"
#include "engine/session/FolderCopy.h"
#include "engine/session/LastState.h"
#include "engine/session/MixPrint.h"
#include "engine/session/ModifiedSessionQuestion.h"
#include "engine/session/ModifiedSessions.h"
#include "engine/session/SessionAhead.h"
#include "engine/session/SessionDocument.h"
#include "engine/session/TakenMix.h"
#include "platform/app/ZTBackground.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "platform/ZTLeftovers.h"
#include "platform/ZTRunMark.h"
#include "shared/ZTNamedFile.h"
#include "shared/ZTPlugInFiles.h"
#include "shared/ZTSessionFolder.h"
#include "shared/ZTSnapshotUtils.h"

#include <algorithm>

SessionFileManager* gSessionFileManager = nullptr;
SessionFileManager* getSessionFileManager() { return gSessionFileManager; }

namespace
{
constexpr auto pattern = "*.ztkmix";
constexpr auto newSessionTitle = "New Vidurev Session Created";

/** Says with which state the program is starting, until it has, and at how many starts in a row. */
constexpr auto startMarkName = "LastUsedSession.starting";

/** The last state that the program got through its start with. */
constexpr auto stateOfLastStart = "LastUsedSession_Started.ztkmix";

/** The name under which the tree loader reports that a session was made for other units. */
constexpr auto replacedSessionName = "newDeviceSession";

constexpr auto projectAttribute = "origSessionProject", dirtyAttribute = "origSessionDirty";
juce::String sProject;

using Work = ZTFileOps::StDiskLater::Work;

/** A state that the disk refuses is no reason to say that a session wasn't saved. */
bool waitForDisk (const std::shared_future<Work>& state)
{
    if (const auto wait = state.get())
        wait();
    return true;
}

bool hasUnsavedChanges()
{
    auto* root = DMixer::GetRoot();
    return root != nullptr && root->GetBool (kPropDirty);
}

void setUnsavedChanges (bool dirty)
{
    if (auto* root = DMixer::GetRoot())
        root->SetBool (kPropDirty, dirty);
}

/** The session's path as the root has it: the session of a recording project has one too, but is no file
    of ours. */
juce::String currentPath()
{
    auto* root = DMixer::GetRoot();
    return root != nullptr ? root->GetString (kPropSessionGetName) : juce::String();
}

juce::File fileAt (const juce::String& path)
{
    return juce::File::isAbsolutePath (path) ? juce::File (path) : juce::File();
}

juce::File preferencesFile (const juce::String& name)
{
    return juce::File (ZTFolders::preferences()).getChildFile (name);
}

/** Says in a document which session its mix belongs to, and whether that has unsaved changes. */
void setOrigin (juce::XmlElement& document)
{
    auto* settings = SessionDocument::getSettings (document);
    settings->setAttribute ("origSessionPath", currentPath());
    settings->setAttribute (dirtyAttribute, hasUnsavedChanges() ? 1 : 0);
    settings->setAttribute (projectAttribute, sProject);
}

std::unique_ptr<juce::XmlElement> makeDocumentWithOrigin()
{
    auto document = SessionDocument::make();
    if (document != nullptr)
        setOrigin (*document);
    return document;
}

/** While another program has the mixer, the user's state from before is the one to keep. */
bool isMixerLent()
{
    auto* root = DMixer::GetRoot();
    return root != nullptr && root->GetString (kPropOverridingApp).isNotEmpty();
}

DMixer::Status toStatus (bool good) { return good ? DMixer::kStatusOk : DMixer::kStatusBadXml; }

/** What such a session can be called in a folder of ours: a first "~" would lead out of it. */
juce::String nameWithin (const juce::File& session)
{
    return session.getFileNameWithoutExtension().trimCharactersAtStart ("~");
}

/** Empty for a file that is no snapshot. */
juce::String snapshotNameOf (const juce::File& file)
{
    const auto folder = ZTSnapshotUtils::getSnapshotsFolder (false);
    return file.isAChildOf (folder) ? file.getRelativePathFrom (folder).upToLastOccurrenceOf (
               SessionFileManager::extension, false, false)
                                    : juce::String();
}
} // namespace

SessionFileManager::SessionFileManager()
    : lastState (std::make_shared<LastState> (GetLastUsedSessionFile (false))),
      modified (std::make_shared<ModifiedSessions>())
{
    sFileMgr = this;
}

SessionFileManager::~SessionFileManager()
{
    if (keptState.valid())
        waitForDisk (keptState);
}

/** Nobody is asked who could not answer: the replaced session's copy is kept in any case. */
void SessionFileManager::whenReplaceable (const juce::String& title, std::function<void()> replace)
{
    if (hasUnsavedChanges() && ZTDialogs::canAsk())
        AskAboutModifiedSession (*gSessionFileManager, title, std::move (replace));
    else
        replace();
}

//======================================================================================================================
void SessionFileManager::SetCurSession (const juce::File& file)
{
    curSession = std::make_shared<juce::File> (file);
    places.erase (std::remove_if (places.begin(), places.end(), [] (auto& place) { return place.expired(); }),
                  places.end());
    places.push_back (curSession);
    curSessionHasMoved();
}

void SessionFileManager::curSessionHasMoved()
{
    StateHasChanged();
    if (auto* root = DMixer::GetRoot())
        root->SetString (kPropSessionGetName, curSession->getFullPathName());
}

void SessionFileManager::FilesHaveMoved (const std::function<juce::File (const juce::File&)>& newPlaceOf)
{
    const auto before = *curSession;
    for (const auto& each : places)
        if (const auto place = each.lock())
            *place = newPlaceOf (*place);
    if (*curSession != before)
        curSessionHasMoved();
}

//======================================================================================================================
void SessionFileManager::New (int mixerType)
{
    whenReplaceable ("NEW SESSION",
                     [mixerType]
                     {
                         PluginWindow::closeAllCurrentlyOpenWindows (true);
                         DMixer::NewMixer (mixerType, 0, true);
                         gSessionFileManager->ClearCurSession();
                     });
}

void SessionFileManager::Open()
{
    whenReplaceable (
        "OPEN SESSION",
        []
        {
            EngineQuestions::chooseFile (
                { juce::translate ("Choose a session file to open:"), GetSessionsFolder(), pattern },
                [] (const juce::File& file) { gSessionFileManager->OpenFileFromUser (file, false); });
        });
}

void SessionFileManager::OpenFileFromUser (const juce::File& file, bool ask)
{
    DiskLine::join (SessionAhead::open (file,
                                        [=]
                                        {
                                            if (file.existsAsFile())
                                                gSessionFileManager->Open (file, ask);
                                        }));
}

DMixer::Status SessionFileManager::Open (const juce::File& file, bool ask)
{
    if (ask && hasUnsavedChanges() && ZTDialogs::canAsk())
    {
        AskAboutModifiedSession (*this, "OPEN SESSION",
                                 [file] { gSessionFileManager->OpenFileFromUser (file, false); });
        return DMixer::kStatusSilentlyRefused;
    }

    auto document = readSession (file);
    if (document != nullptr && IsFromNewerVersion (*document) && ZTDialogs::canAsk())
    {
        askAboutNewerVersion (file);
        return DMixer::kStatusSilentlyRefused;
    }
    return load (file, std::move (document));
}

void SessionFileManager::askAboutNewerVersion (const juce::File& file)
{
    ZTQuestion question;
    question.title = "Vidurev";
    question.text = "This session appears to have been saved in a newer version of the software.  You may "
                    "choose to load the session anyway, but it could result in unexpected behavior.\n\n"
                    "Click OK to load the session anyway, or Cancel to stop loading the session.";
    question.buttons = { "OK", "Cancel" };

    EngineQuestions::ask (question,
                          [file] (int answer)
                          {
                              constexpr int ok = 0;
                              if (answer != ok)
                                  return;

                              DMixer::SetDisplayDialogOnSessionVersionMismatch (false);
                              const auto snapshot = snapshotNameOf (file);
                              if (snapshot.isEmpty())
                                  gSessionFileManager->OpenFileFromUser (file, false);
                              else
                                  DiskLine::join (SessionAhead::open (
                                      file, [=] { DMixer::GetRoot()->SetString (kPropSnapshot, snapshot); }));
                          });
}

DMixer::Status SessionFileManager::load (const juce::File& file, std::unique_ptr<juce::XmlElement> document)
{
    const auto* saved = document != nullptr ? SessionDocument::getSettings (*document) : nullptr;
    const auto settings = saved != nullptr ? std::make_optional (*saved) : std::nullopt;
    if (document != nullptr)
        PluginWindow::closeAllCurrentlyOpenWindows (true);

    const auto pathBefore = currentPath();
    modified->open (file);

    DMixer::StHardwareCache hardware;
    hardware.initialize (DMixer::GetRoot());

    const auto status =
        document != nullptr ? DMixer::BuildMixerTreeFromXML (std::move (*document)) : DMixer::kStatusBadXml;
    if (status != DMixer::kStatusOk)
    {
        // What can't be loaded leaves the mixers as they are, so there is only something to replace without
        // any.
        const auto* root = DMixer::GetRoot();
        if (root == nullptr || root->ChildrenOfType (kMixer).isEmpty())
            SessionLoadFailed (true);
        else
            EngineQuestions::tell ("Vidurev", "The session \"" + file.getFileNameWithoutExtension()
                                                  + "\" could not be opened. The mixer stays as it is.");
        return status;
    }

    if (const auto path = currentPath(); path != pathBefore && path.contains (replacedSessionName))
    {
        ClearCurSession();
        EngineQuestions::tell (
            newSessionTitle,
            "The specified Vidurev session is incompatible with the active hardware configuration. "
            "A new Vidurev session was created instead.");
    }
    else
    {
        SetCurSession (file);
    }
    setUnsavedChanges (false);
    const auto lastUsed = GetLastUsedSessionFile (false);
    if (file == lastUsed)
        lastState->hasRead();

    if (settings.has_value() && isOwnCopy (file))
        restoreOriginalSession (*settings);
    if (settings.has_value() && file.getParentDirectory() == lastUsed.getParentDirectory()
        && file == GetLastUsedSessionFile (true)) // which looks at the disk
        sProject = settings->getStringAttribute (projectAttribute);

    // The session goes on under its old name. Until the next quit, nothing else holds it.
    if (file.getParentDirectory() == GetModifiedSessionsDir() && *curSession != file && ! isMixerLent())
    {
        keepState (SessionDocument::makeState());
        modified->removeOpened ([state = keptState] { return state.get() != nullptr; });
    }
    return DMixer::kStatusOk;
}

std::unique_ptr<juce::XmlElement> SessionFileManager::readSession (const juce::File& file) const
{
    if (auto held = modified->readHeld (file))
        return held;
    auto read = SessionAhead::take (file);
    return read.has_value() ? std::move (*read) : ZTSafeParser::parseXmlFile (file);
}

/** Whether the manager wrote the file itself: only then does it say which session the state belongs to. */
bool SessionFileManager::isOwnCopy (const juce::File& file) const
{
    const auto folder = file.getParentDirectory();
    return folder == GetModifiedSessionsDir()
           || folder == GetLastUsedSessionFile (false).getParentDirectory();
}

juce::String SessionFileManager::GetProject() { return sProject; }
void SessionFileManager::SetProject (const juce::String& project) { sProject = project; }

void SessionFileManager::restoreOriginalSession (const juce::XmlElement& settings)
{
    if (settings.hasAttribute ("origSessionPath"))
    {
        const auto original = fileAt (settings.getStringAttribute ("origSessionPath"));
        SetCurSession (original);

        if (const auto name = snapshotNameOf (original); name.isNotEmpty())
        {
            DMixer::GetRoot()->SetSnapshotName (name, true);
            DMixer::GetRoot()->SetPrimedSnapshotName (name, true);
        }
    }
    else if (settings.hasAttribute ("lastUsedSessionPath"))
    {
        SetCurSession (fileAt (settings.getStringAttribute ("lastUsedSessionPath")));
    }

    for (const auto* dirty : { dirtyAttribute, "lastUsedSessionDirty" })
        if (settings.hasAttribute (dirty))
            return setUnsavedChanges (settings.getBoolAttribute (dirty));
}

void SessionFileManager::SessionLoadFailed (bool showMessage)
{
    const auto& factory = MixerFactory::get();
    auto* devices = DMixer::GetDeviceList();

    for (int i = 0; i < devices->NumDeviceHwIds(); ++i)
    {
        const auto id = devices->GetDeviceHwId (i);
        DMixer::NewMixer (factory.GetMixerTypeIdForDevice ((unsigned) devices->GetDeviceType (id)), id,
                          false);
    }
    if (devices->NumDeviceHwIds() == 0)
        DMixer::NewMixer (factory.GetDefaultMixerType(), 0, false);

    ClearCurSession();
    if (showMessage)
        EngineQuestions::tell (
            newSessionTitle,
            "The specified Vidurev session is incompatible with the active Corvane software. "
            "A new Vidurev session was created instead.");
}

//======================================================================================================================
ObjectCommand::Rest SessionFileManager::BeginSave (std::function<juce::File (const juce::File&)> find)
{
    const auto mix = takeMix();
    return { [mix] (juce::var&) { return gSessionFileManager->hasWritten (*mix); },
             [mix, find = std::move (find)] { mix->write (find); } };
}

ObjectCommand::Rest SessionFileManager::BeginSave (std::function<void()> saved)
{
    const auto mix = takeMix();
    const auto findOwn = [] (const juce::File& own) { return own.existsAsFile() ? own : juce::File(); };
    return { [mix, saved = std::move (saved)] (juce::var&)
             {
                 if (mix->file == juce::File())
                     return toStatus (gSessionFileManager->SaveAs (saved));
                 const auto status = gSessionFileManager->hasWritten (*mix);
                 if (status == DMixer::kStatusOk && saved != nullptr)
                     saved();
                 return status;
             },
             [=] { mix->write (findOwn); } };
}

ObjectCommand::Rest SessionFileManager::BeginSaveAs (const juce::String& name)
{
    return BeginSave (
        [name] (const juce::File&)
        {
            return FindNamedFile (GetSessionsFolder(), name,
                                  name.endsWith (extension) ? juce::String() : extension);
        });
}

bool SessionFileManager::Save (const juce::File& file)
{
    const auto mix = takeMix();
    mix->write ([&] (auto&) { return file; });
    return hasWritten (*mix) == DMixer::kStatusOk;
}

std::shared_ptr<TakenMix> SessionFileManager::takeMix() const
{
    return std::make_shared<TakenMix> (curSession, numChanges);
}

DMixer::Status SessionFileManager::hasWritten (TakenMix& mix)
{
    if (! mix.isWritten)
        return DMixer::kStatusBadXml;

    *mix.session = mix.file;
    if (mix.session != curSession)
        return DMixer::kStatusOk; // the mixer has another one by now

    MixWasSaved ([print = mix.print] { return print; });
    curSessionHasMoved();
    const bool isPresent = mix.numChanges == numChanges;
    if (isPresent)
        setUnsavedChanges (false);

    // After a crash, the next start would take an older state for what this file holds.
    if (! isMixerLent())
    {
        startHasSucceeded();
        keepState (isPresent ? mix.takeState() : SessionDocument::makeState());
        ZTFileOps::StDiskLater::run ([state = keptState] { return waitForDisk (state); });
    }
    return DMixer::kStatusOk;
}

bool SessionFileManager::CanSave (const juce::File& file)
{
    constexpr size_t moreThanSessionsTake = 8 << 20;
    return ZTFileOps::canWrite (file.getFullPathName().toStdString(), moreThanSessionsTake);
}

bool SessionFileManager::SaveAs (std::function<void()> saved)
{
    if (! ZTDialogs::canAsk())
        return false;

    const auto name = nameWithin (*curSession);
    const auto proposed = GetSessionsFolder().getChildFile ((name.isEmpty() ? "Session" : name) + extension);
    const auto save = [saved] (const juce::File& chosen)
    {
        CommandInTurn::join (
            [chosen] { return gSessionFileManager->BeginSave ([chosen] (auto&) { return chosen; }); },
            saved != nullptr,
            [=] (bool isSaved)
            {
                if (! isSaved)
                    EngineQuestions::tell ("Vidurev",
                                           "The session could not be saved to " + chosen.getFullPathName()
                                               + ". The disk may be full, or its folder can't be written.");
                else if (saved != nullptr)
                    saved();
            });
    };
    EngineQuestions::chooseFile ({ juce::translate ("Save session file as:"), proposed, pattern, true }, save,
                                 saved == nullptr); // what follows is this client's own
    return true;
}

//======================================================================================================================
juce::File SessionFileManager::GetLastUsedSessionFile (bool lookForOlder) const
{
    auto newest = preferencesFile ("LastUsedSession.ztkmix");
    if (! lookForOlder || newest.existsAsFile())
        return newest;
    if (const auto before = preferencesFile (stateOfLastStart); before.existsAsFile())
        return before;

    // Of files of the same time the later one in this list wins.
    juce::Time time;
    for (const auto* name : { "LastUsedSession_Corvane.ztkmix", "LastUsedSession_Corvane16.ztkmix",
                              "LastUsedSession_CorvaneBrisa.ztkmix" })
    {
        const auto older = preferencesFile (name);
        if (older.existsAsFile() && older.getLastModificationTime() >= time)
        {
            newest = older;
            time = older.getLastModificationTime();
        }
    }
    return newest;
}

bool SessionFileManager::SaveLastUsedSession()
{
    if (isMixerLent())
        return false;
    awaitState(); // what follows replaces its file
    startHasSucceeded();
    modified->writeHeld();

    const StLastUsedSession lastUsed;
    isStateKept = true;
    const auto document = makeDocumentWithOrigin();
    stateWasWritten (document != nullptr && lastState->write (*document));
    return isStateKept;
}

ObjectCommand::Rest SessionFileManager::BeginSaveLastUsedSession()
{
    if (isMixerLent())
        return { [] (juce::var&) { return DMixer::kStatusBadXml; } };
    keepState (SessionDocument::makeState());
    const auto finish = [this, state = keptState] (juce::var&)
    {
        stateWasWritten (state.get() != nullptr);
        return toStatus (isStateKept);
    };
    return { finish, [state = keptState]
             {
                 if (const auto rest = state.get())
                     ZTFileOps::StDiskLater::run (rest);
             } };
}

/** Tells of the first failure; a full disk may have room again later. */
void SessionFileManager::stateWasWritten (bool success)
{
    isStateKept = isStateKept && success;
    if (std::exchange (hasToldOfState, ! success) || success)
        return;

    const auto folder = GetLastUsedSessionFile (false).getParentDirectory().getFullPathName();
    EngineQuestions::tell ("Vidurev",
                           "The mixer's state can't be saved in " + folder
                               + ". The disk may be full. After a restart the mixer goes on with the last "
                                 "state that was saved.");
}

void SessionFileManager::KeepChangedState()
{
    constexpr juce::uint32 interval = 2000, retryInterval = 10000;
    const auto now = juce::Time::getMillisecondCounter();
    const bool isWriting =
        isKeeping && keptState.wait_for (std::chrono::seconds (0)) != std::future_status::ready;
    if (std::exchange (isKeeping, isWriting) && ! isWriting)
        stateWasWritten (keptState.get() != nullptr);
    startHasSucceeded();
    if (now - lastRetry >= retryInterval)
    {
        lastRetry = now;
        modified->writeHeld();
    }

    auto* root = DMixer::GetRoot();
    const bool isEarly = ! isUrgent && now - lastKept < (hasToldOfState ? retryInterval : interval);
    if (isStateKept || isWriting || isEarly || root == nullptr
        || root->GetInt (kPropMixerState) != kMixerStateReady || isMixerLent())
        return;

    if (auto state = SessionDocument::makeState())
        keepState (std::move (state));
}

void SessionFileManager::keepState (std::shared_ptr<juce::XmlElement> state)
{
    lastKept = juce::Time::getMillisecondCounter();
    isUrgent = false;
    isStateKept = true;
    setOrigin (*state);

    // Whoever saves meanwhile waits until the file is written, not for the disk.
    const auto written = std::make_shared<std::promise<Work>>();
    const auto before = std::exchange (keptState, written->get_future().share());
    isKeeping = true;
    ZTBackground::run (
        [=, file = lastState]
        {
            if (before.valid())
                before.wait();
            ZTFileOps::StDiskLater disk;
            file->write (*state);
            const auto rest = disk.takeRest();
            written->set_value (rest);
            if (rest != nullptr)
                ZTBackground::wait (rest);
        });
}

void SessionFileManager::awaitState()
{
    if (std::exchange (isKeeping, false))
        keptState.wait();
}

/** Whoever ends the program once, or a plug-in that does, says nothing against the state. */
void SessionFileManager::setAsideStateThatEndedTheStart()
{
    constexpr int mostFailedStarts = 2;
    startMark.reset(); // where this program has started before
    startMark = std::make_unique<ZTRunMark> (ZTFolders::preferences(), startMarkName);
    const auto last = juce::String::fromUTF8 (startMark->getLast().c_str());
    const auto state = GetLastUsedSessionFile (true).getFullPathName();
    const bool isGuilty = last.fromFirstOccurrenceOf (" ", false, false) == state
                          && ! MixerPluginManager::getInstance().HasEndedLastStart();
    numFailedStarts = isGuilty ? last.getIntValue() : 0;
    startMark->write ({});
    if (numFailedStarts < mostFailedStarts)
        return;
    if (const auto kept = ZTFileOps::keepDamaged (state.toStdString()))
        LastState::offer (juce::File (*kept),
                          "The mixer ended twice while it started with its last mix. Now it has "
                          "started with the one before.");
    numFailedStarts = 0;
}

/** What the program has started with once it will start with again. */
void SessionFileManager::startHasSucceeded()
{
    MixerPluginManager::getInstance().StartHasSucceeded();
    if (! std::exchange (isStarting, false))
        return;

    startMark->write ({});
    if (const auto state = GetLastUsedSessionFile (false); state.existsAsFile())
        ZTFileOps::writeWhole (preferencesFile (stateOfLastStart).getFullPathName().toStdString(),
                               state.loadFileAsString().toStdString());
}

bool SessionFileManager::LoadLastUsedSession()
{
    awaitState();
    GetSessionsFolder(); // is made now, since nobody may wait for the disk later
    FolderCopy::clearLeftovers (ZTSnapshotUtils::getSnapshotsFolder (false));
    for (const auto& folder : { ZTFolders::preferences(), ZTFolders::documents(),
                                ZTPlugInFiles::Presets().getFullPathName().toStdString() })
        ZTLeftovers::mendFolder (folder);
    LastState::offerAgain();
    setAsideStateThatEndedTheStart();

    const auto file = GetLastUsedSessionFile (true);
    if (! file.existsAsFile())
    {
        SessionLoadFailed (false);
        return false;
    }

    isStarting = true;
    startMark->write ((juce::String (numFailedStarts + 1) + " " + file.getFullPathName()).toStdString());
    const StLastUsedSession lastUsed;
    const auto status = Open (file, true);

    // The state at the next quit would take its place. Those of earlier versions stay where they are.
    if (status != DMixer::kStatusOk && status != DMixer::kStatusSilentlyRefused
        && file == GetLastUsedSessionFile (false))
        ZTFileOps::keepDamaged (file.getFullPathName().toStdString());
    return status == DMixer::kStatusOk;
}

void SessionFileManager::LoadMixAgain()
{
    const bool dirty = hasUnsavedChanges();
    auto document = SessionDocument::makeState();
    if (document == nullptr)
        return;

    PluginWindow::closeAllCurrentlyOpenWindows (true);
    DMixer::StHardwareCache hardware;
    hardware.initialize (DMixer::GetRoot());
    DMixer::LoadOptions options;
    options.anew = true;
    options.keepCopy = false;
    DMixer::BuildMixerTreeFromXML (std::move (*document), options);
    setUnsavedChanges (dirty);
}

bool SessionFileManager::LastUsedSessionExists() const
{
    return GetLastUsedSessionFile (true).existsAsFile();
}

bool SessionFileManager::IsLastUsedSessionC1FW() const
{
    const auto document = ZTSafeParser::parseXmlFile (GetLastUsedSessionFile (true));
    return document != nullptr && DMixer::IsMixerTreeC1FW (*document);
}

bool SessionFileManager::SaveWithOrigPathAndState (const juce::File& file)
{
    const auto document = makeDocumentWithOrigin();
    return document != nullptr && SessionDocument::write (*document, file);
}

//======================================================================================================================
juce::File SessionFileManager::GetModifiedSessionsDir() const { return ModifiedSessions::getFolder(); }

bool SessionFileManager::CreateModifedSessionFile (juce::File& result) const
{
    const auto name = nameWithin (fileAt (currentPath()));
    result = GetModifiedSessionsDir().getChildFile ((name.isEmpty() ? ModifiedSessions::unnamed : name)
                                                    + extension);
    return true;
}

void SessionFileManager::SaveModifiedSession()
{
    const bool ofProject =
        fileAt (currentPath()).getFileNameWithoutExtension() == ModifiedSessions::ofProject;
    if (! ofProject && ! hasUnsavedChanges())
        return;

    juce::File copy;
    CreateModifedSessionFile (copy);
    const auto name = copy.getFileNameWithoutExtension();
    if (auto document = makeDocumentWithOrigin(); document != nullptr && hasUnsavedChanges())
        modified->keep (std::move (document), name, ModifiedSessions::Also::nobody, savedPrint);
    else if (document != nullptr)
        modified->replace (std::move (document), name);
}

void SessionFileManager::KeepMix (const CMxMixer& mixer, const juce::XmlElement& mix)
{
    const auto mixers = Mixers::all();
    const auto place =
        static_cast<size_t> (std::find (mixers.begin(), mixers.end(), &mixer) - mixers.begin());
    auto document = makeDocumentWithOrigin();
    auto* tree = document != nullptr ? document->getChildByName ("mixer_tree") : nullptr;
    const auto saved = tree != nullptr ? SessionMixers::list (*tree) : std::vector<SessionMixers::Info>();
    if (place >= saved.size())
        return;

    tree->getChildByName ("mixer_object")
        ->replaceChildElement (saved[place].element, new juce::XmlElement (mix));
    SessionDocument::getSettings (*document)->setAttribute (dirtyAttribute, 1); // no session's file has it
    juce::File copy;
    CreateModifedSessionFile (copy);
    modified->keep (std::move (document), copy.getFileNameWithoutExtension(),
                    ModifiedSessions::Also::withUnit);
}

void SessionFileManager::KeepProjectMix (const juce::String& mix, bool isInSong)
{
    auto tree = ZTSafeParser::parseXml (mix);
    if (tree == nullptr)
        return;
    auto document = std::make_unique<juce::XmlElement> ("ztk_mixer_session");
    auto* settings = document->createNewChildElement ("vidurev_settings");
    settings->setAttribute ("version", 1);
    settings->setAttribute ("origSessionPath",
                            preferencesFile (ModifiedSessions::ofProject).getFullPathName());
    settings->setAttribute (dirtyAttribute, 1);
    document->addChildElement (tree.release());
    modified->keep (std::move (document), ModifiedSessions::ofProject,
                    isInSong ? ModifiedSessions::Also::inFile : ModifiedSessions::Also::nobody);
}

void SessionFileManager::GetModifiedSessions (std::vector<juce::File>& copies) const
{
    copies = modified->list();
}

juce::Time SessionFileManager::GetModifiedSessionTime (const juce::File& file) const
{
    return modified->getTime (file);
}

DMixer::Status SessionFileManager::LoadModifiedSession (const juce::String& name)
{
    const auto file = modified->find (name);
    return file != juce::File() ? Open (file, true) : DMixer::kStatusUnknownProperty;
}
