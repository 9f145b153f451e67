#pragma once

#include "ZTToolkit.h"

#include <filesystem>
#include <fstream>
#include <set>

/** Changes to installed files that happen all, or not at all, also when the power is cut.

    New files are laid beside their places first, on whatever disk those are, and what they replace is only
    renamed until commit(). A journal tells the next run what a killed one was about; each step is on the disk before the
    next one begins. One program at a time may make changes.
*/
class FileChanges
{
public:
    explicit FileChanges (const juce::File& journal);
    ~FileChanges();

    enum class Source
    {
        moved,
        copied
    };

    /** Prepares a new file or folder. A failure is that of the disk; the changes are the same as before then. */
    juce::Result put (const juce::File& source, const juce::File& target, Source = Source::moved);

    /** Whatever is there goes with apply(). */
    void remove (const juce::File& target);
    bool isRemoved (const juce::File& target) const { return removed.count (pathOf (target)) > 0; }

    /** Makes the changes. When one can't be made, there are none. */
    juce::Result apply();

    /** The changes stay, unless this answers false. Without it they are undone at the end. */
    bool commit();

    /** Takes back what a killed program has begun, or ends what it had committed. */
    static void recover (const juce::File& journal);

    /** Deletes what no journal knows any more. Nobody may be making changes. */
    static void sweep (const juce::File& folder, bool withFoldersInside);

private:
    using Path = std::filesystem::path;

    struct Change
    {
        Path target;
        bool existed;

        Path former, next; ///< beside the target
    };

    FileChanges (const Path& journal, const std::string& run) : journal (journal), run (run) {}

    static Path pathOf (const juce::File& file) { return file.getFullPathName().toStdString(); }
    Change makeChange (const Path& target, bool existed) const;
    bool write (const std::string& line);
    bool flush() const;
    bool note (const Path& target);
    void undo();
    void finish();

    const Path journal;
    std::string run; ///< in the hidden names, so that no other run's files are taken for this one's
    std::ofstream notes;
    std::vector<Change> changes;
    std::set<Path> removed;
    bool isNoted = true, isApplied = false, isCommitted = false;

    JUCE_DECLARE_NON_COPYABLE (FileChanges)
};
