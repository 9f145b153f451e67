#pragma once

#include "ZTToolkit.h"

#include <map>
#include <memory>
#include <mutex>
#include <vector>

/** Copies of mixes that were replaced, and that may be in no other file.

    Nobody waits for one: it is written in its turn, on another thread (DiskLine). What can't be written, as on a full disk, is
    kept in memory and tried again.
*/
class ModifiedSessions : public std::enable_shared_from_this<ModifiedSessions>
{
public:
    static juce::File getFolder();

    /** A session that a recording project has loaded is called so. The copy with just this name is the last one that was
        replaced without changes. */
    static constexpr const char* ofProject = "extAppSyncSession";

    /** The copy of a mix that never had a file. */
    static constexpr const char* unnamed = "newSession";

    /** Who has a copy's mix as well. When there are too many copies, those that come first here go first. */
    enum class Also
    {
        inFile,   ///< its song, or a file, was given it last
        withUnit, ///< it was put aside with its unit
        nobody
    };

    /** Adds a copy as "Show", "Show (2)" and so on. Who has no name of his own, or was put aside with his unit, is looked for by
        his mix: that one lies there once. `printInFile` tells which mix a file was given last (getMixPrint). */
    void keep (std::unique_ptr<juce::XmlElement> session, const juce::String& name, Also = Also::nobody,
               std::function<juce::int64()> printInFile = nullptr);

    /** Writes it in the place of the copy with that name. */
    void replace (std::unique_ptr<juce::XmlElement> session, const juce::String& name);

    /** Writes what memory has, where that is possible by now. */
    void writeHeld();

    /** Newest first, also those that only memory has yet. */
    std::vector<juce::File> list() const;
    juce::Time getTime (const juce::File&) const;

    /** The copy that a client names, or File(). */
    juce::File find (const juce::String& name) const;

    /** Null for a copy that memory doesn't have. */
    std::unique_ptr<juce::XmlElement> readHeld (const juce::File&) const;

    /** A session is being opened, which may be one of the copies. What it replaces doesn't push it out. */
    void open (const juce::File&);

    /** The opened copy goes when its mix is elsewhere, unless what it has replaced was kept in its place. */
    void removeOpened (std::function<bool()> isElsewhere);

private:
    struct Held
    {
        std::unique_ptr<juce::XmlElement> session;
        juce::Time time;
    };

    /** What a copy says of itself. */
    struct Facts
    {
        juce::int64 print = 0;
        Also also = Also::nobody;
    };

    Facts getFacts (const juce::File&);
    bool isHeld (const juce::File&) const;
    juce::File findUnused (const juce::String& name) const;
    juce::File findPlace (const juce::String& name, Facts&);
    void write (std::unique_ptr<juce::XmlElement>, const Facts&, const juce::File&);
    void dateEarlierOnes() const;
    void reduce();
    void remove (const juce::File&);

    /** Nobody holds it while he is at the disk. */
    mutable std::mutex lock;
    std::map<juce::String, Held> held;   ///< by the path of the file that they belong into
    std::map<juce::String, Facts> facts; ///< by the same, of those that somebody has asked for
    juce::File opened;
};
