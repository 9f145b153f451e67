#pragma once

#include "client/MxClnt_Application.h"
#include "client/MxClnt_FileList.h"
#include "client/ZTBroadcaster.h"
#include "client/ZTClnt_PathListener.h"

/** The snapshots and sessions that the mixer keeps.

    Snapshots lie in folders, "001 - Live/002 - Chorus". Folders and snapshots are numbered; a folder's number is its
    MIDI bank, a snapshot's its program. Each operation changes the list here and has the mixer do the same; the
    mixer's next list holds.
*/
class MxClnt_Snapshots : public ZTClnt_PathListener, public ZTBroadcaster, public MxClnt_ApplicationRef
{
public:
    using String = juce::String;

    MxClnt_Snapshots (ZTClnt_Application&, MxClnt_Application&);

    void ParseSnapshotInfo (const juce::var& data);
    void setSnapshots (const std::vector<MxClnt_File>& files);
    void getSnapshots (MxClnt_FileList& list) const;
    bool snapshotExists (const String& path) const;

    void ParseSessionInfo (const juce::var& data);
    void SetSessions (const std::vector<MxClnt_File>& files);
    void GetSessions (MxClnt_FileList& list) const;
    /** Whether the mixer has answered since it was last asked for them: its disk may not. */
    bool knowsSessions() const { return ! awaitsSessions; }
    void awaitSessions() { awaitsSessions = true; }

    void saveAsSnapshot (const String& path);
    void newSnapshot (const String& path);
    void deleteSnapshot (const String& path);
    /** What has the new number already moves when shuffling, else it is replaced. */
    void renameSnapshot (const String& from, const String& to, bool shuffle);
    void renameFolder (const String& from, const String& to, bool shuffle);
    void deleteFolder (const String& folder);
    void exportSnapshots (const String& volume, const String& folder);
    void importSnapshots (const String& volume, const String& folder, bool append);

    /** Number anew from 1, here only. */
    void cleanUpSnapshots (const String& folder);
    void cleanUpFolders();

    /** Adds the snapshot of each bank and program. */
    void getMIDIMap (std::map<std::pair<int, int>, String>& map) const;
    void setMSBBank (int number);
    void setLSBBank (int number);
    void setProgramChange (int program);
    void updateBankFromSnapshot (const String& path);

private:
    void addSnapshot (const String& path) { snapshots.try_emplace (path, path, false, false); }
    String findSnapshot (const String& folder, int index) const;
    String findFolder (int index) const;
    std::vector<String> getSnapshotFilesForFolder (const String& folder) const;
    void moveSnapshot (const String& path, const String& folder, int index);
    bool moveSnapshotBefore (const String& folder, int index);
    void moveSnapshotAfter (const String& folder, int index);
    void _renameFolder (const String& from, const String& to);
    bool moveFoldersBefore (int index);
    void moveFoldersAfter (int index);

    int midiBank = 0;
    std::map<String, MxClnt_File> snapshots; ///< by path
    /** Ordered without regard to upper and lower case, in which they may still differ. */
    MxClnt_FileList sessions;
    bool awaitsSessions = true;
};
