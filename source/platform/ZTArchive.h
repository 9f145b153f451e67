#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

/** A zip archive from outside.

    Its whole table of contents is looked through before anything is written. An archive is refused when a name or
    a link would lead out of the folder that it is unpacked into, when a name comes twice or is both file and
    folder, and when it holds more than the limits or the disk allow. One that holds more than it says is read no
    further than that.
*/
class ZTArchive
{
public:
    struct Limits
    {
        size_t entries = SIZE_MAX;
        uint64_t bytes = UINT64_MAX;
    };

    enum class Kind
    {
        file,
        folder,
        link
    };

    struct Entry
    {
        std::string name; ///< relative, with "/" between its parts and none at the end
        Kind kind;
        uint64_t size;
        bool isProgram;
        std::string target;       ///< of a link
        uint64_t fingerprint = 0; ///< of a file that was examined

        /** Whether a link leads to something inside a folder of the archive; "" is the archive itself. */
        bool linkStaysIn (const std::string& folder) const;
    };

    explicit ZTArchive (const std::string& path) : ZTArchive (path, Limits()) {}
    ZTArchive (const std::string& path, Limits limits);

    /** Why the archive can't be used or unpacked; empty while all is well. */
    std::string failure() const { return problem.empty() ? problem : path + ": " + problem; }

    /** The same without the archive's path. */
    const std::string& reason() const { return problem; }

    /** True when it failed because of the disk that it was unpacked to. */
    bool hasNoRoom() const { return isDiskAtFault; }

    const std::vector<Entry>& entries() const { return contents; }
    const Entry* find (const std::string& name) const;

    /** The content of one file. False when there is none of that name, or it is damaged or longer than allowed. */
    bool read (const std::string& name, uint64_t maxBytes, std::string& content);

    /** Reads files without keeping them, all when null: false when one is damaged. It takes their fingerprints,
        by which a file on the disk is known again. */
    bool examine (const std::function<bool (const Entry&)>& isWanted);
    static uint64_t fingerprintOf (const std::string& file);

    /** Unpacks everything below an existing folder. Each file replaces one of its name whole, or not at all; the
        first that can't be written or is damaged ends it with false. */
    bool unpack (const std::string& folder);

private:
    bool fail (const std::string& what);
    bool failToWrite (const std::string& what);
    bool list (Limits limits);
    bool checkNames();

    const std::string path;
    std::string problem;
    bool isDiskAtFault = false;
    std::vector<Entry> contents;
};
