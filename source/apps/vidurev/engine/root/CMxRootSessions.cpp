// The names of the current session, snapshot and modified session, which load files when clients set them.

#include "engine/root/CMxRoot.h"

#include "engine/session/SessionFileManager.h"
#include "shared/ZTNamedFile.h"
#include "shared/ZTSessionFolder.h"
#include "shared/ZTSnapshotUtils.h"

using DMixer::PropValue, DMixer::Status;

namespace
{
/** The session file that a client names below a folder, or no file when the name leads out of it. */
juce::File ResolveSession (const juce::File& folder, const juce::String& name)
{
    return FindNamedFile (folder, name, SessionFileManager::extension);
}
} // namespace

juce::String CMxRoot::GetCurrentSessionRelativeName() const
{
    if (sessionFileName.isEmpty())
        return {};

    const juce::File file (sessionFileName);
    const auto folder = GetSessionsFolder().getFullPathName() + "/";
    const auto relative = sessionFileName.startsWith (folder) ? sessionFileName.substring (folder.length())
                                                              : file.getFileName();
    return relative.containsIgnoreCase (SessionFileManager::extension)
               ? relative.upToLastOccurrenceOf (SessionFileManager::extension, false, true)
               : relative;
}

Status CMxRoot::OpenSessionFile (const juce::String& relativeName)
{
    auto* manager = DMixer::CMxFileMgr::sFileMgr;
    auto file = ResolveSession (GetSessionsFolder(), relativeName);
    // A client may set the value that it has just read, also for a session outside the folder.
    if (relativeName.isNotEmpty() && relativeName == GetCurrentSessionRelativeName() && ! file.existsAsFile())
        file = juce::File (sessionFileName);
    return manager != nullptr && file != juce::File() ? manager->Open (file, true)
                                                      : DMixer::kStatusUnknownProperty;
}

Status CMxRoot::LoadModifiedSession (const juce::String& name)
{
    auto* manager = getSessionFileManager();
    const auto status =
        manager != nullptr ? manager->LoadModifiedSession (name) : DMixer::kStatusUnknownProperty;
    // The session that made room may have been kept, and is then the one to offer.
    return status == DMixer::kStatusOk ? DMixer::kStatusStoredDifferently : status;
}

void CMxRoot::SetModifiedSession (const juce::String& name)
{
    modifiedSessionName = name;
    CallPropertyChangeCallbacks (kPropModifiedSessions, PropValue::FromString (name));
}

//======================================================================================================================
Status CMxRoot::setSnapshot (const juce::String& name)
{
    const auto file = ResolveSession (ZTSnapshotUtils::getSnapshotsFolder (false), name);
    if (file == juce::File())
        return DMixer::kStatusUnknownProperty;

    auto* manager = DMixer::CMxFileMgr::sFileMgr;
    if (manager == nullptr || ! file.existsAsFile() || manager->Open (file, false) != DMixer::kStatusOk)
        return DMixer::kStatusStoredDifferently; // clients hear the name that still holds

    snapshotName = name;
    SetBool (kPropDirty, false);
    return DMixer::kStatusOk;
}

void CMxRoot::SetSnapshotName (const juce::String& name, bool notify)
{
    snapshotName = name;
    if (notify)
        CallPropertyChangeCallbacks (kPropSnapshot, PropValue::FromString (name));
}

void CMxRoot::SetPrimedSnapshotName (const juce::String& name, bool notify)
{
    primedSnapshotName = name;
    if (notify)
        CallPropertyChangeCallbacks (kPropPrimedSnapshot, PropValue::FromString (name));
}

void CMxRoot::ValidateSnapshot (DMixer::Property property)
{
    const bool primed = property == kPropPrimedSnapshot;
    if (! primed && property != kPropSnapshot)
        return;

    const auto file = ResolveSession (ZTSnapshotUtils::getSnapshotsFolder (false),
                                      primed ? primedSnapshotName : snapshotName);
    if (file.existsAsFile())
        return;

    if (primed)
        SetPrimedSnapshotName ({}, true);
    else
        SetSnapshotName ({}, true);
}
