#pragma once

#include "client/MxClnt_File.h"

/** Files in one level of folders, as lists and dialogs show them. Names are compared exactly; positions and names
    that aren't there give empty answers. */
class MxClnt_FileList
{
public:
    using String = juce::String;

    struct CTopInfo : MxClnt_File
    {
        using MxClnt_File::MxClnt_File;

        std::vector<MxClnt_File> files; ///< those inside, when this is a folder
    };

    virtual ~MxClnt_FileList() = default;

    /** What the top level is called. */
    const String& getRootName() const { return rootName; }
    void setRootName (const String& name) { rootName = name; }

    /** Takes a flat list over. The files of a folder come together, wherever they stand in it. */
    void setFiles (const std::vector<MxClnt_File>& files);
    void clear() { topEntries.clear(); }
    /** Adds an empty folder in its place among the others; nothing when there is one of that name. */
    void newFolder (const String& name);

    const std::vector<CTopInfo>& getTopEntries() const { return topEntries; }
    bool hasFolders() const { return containsFolders; }
    String getName (int index) const;
    bool isFolder (int index) const;
    bool isLocked (int index) const;
    int getNumFolders() const;
    void getTopFolder (std::vector<String>& names, std::vector<bool>& locked) const;
    void getFolderFiles (int index, std::vector<String>& names, std::vector<bool>& locked) const;
    /** Every path, with a "/" behind those of folders. */
    void getPaths (std::vector<String>& paths) const;

    bool getFolderIndex (const String& name, int& index) const;
    bool getFileIndex (const String& name, int& index) const;
    bool getFolderFileIndex (const String& folder, const String& file, int& index) const;
    /** A file that isn't there is as locked as its folder. */
    bool IsFileLocked (const String& folder, const String& file) const;

    // numbers in front of names, as in "003 - Chorus"
    int getNextFolderIndex() const;
    int getNextFileIndex (int index) const;
    bool getFolderWithIndex (int number, String& name) const;
    bool getFileWithIndex (const String& folder, int number, String& name) const;

    /** Compares the paths. */
    bool operator!= (const MxClnt_FileList&) const;
    static bool FilesAndFoldersAreEqual (const std::vector<MxClnt_File>&, const std::vector<MxClnt_File>&);

    /** Appends what the mixer sends as a tree: each folder, and after it what is inside. */
    static void ParseFilesAndFolders (const juce::var& list, const String& parent,
                                      std::vector<MxClnt_File>& out);

private:
    const CTopInfo* getEntry (int index) const;
    int findTop (const String& name, bool isFolder) const;

    String rootName;
    bool containsFolders = false;
    std::vector<CTopInfo> topEntries;
};
