#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

/** Files that lie hidden beside another one as long as somebody is at work with it: ".NAME.PURPOSE-TAG". Who has been killed
    leaves his there. */
struct ZTHiddenFile
{
    using Path = std::filesystem::path;

    /** The end of a name that nobody has had before. */
    static std::string makeTag();

    /** When it was made, since 1970. */
    static std::chrono::seconds timeOf (const std::string& tag);

    /** A name that is too long for a purpose and a tag loses its end. */
    static Path nameOf (const Path& file, const std::string& purpose, const std::string& tag);

    /** Whether nameOf() leaves the name whole. */
    static bool hasRoomFor (const Path& file, const std::string& purpose, const std::string& tag);

    /** The beginning of a name that leaves room for an addition: a name may have 255 bytes. */
    static std::string shortened (std::string name, size_t addition);

    /** What such a name says; nothing for all others. */
    static std::optional<ZTHiddenFile> parse (const Path&);

    /** All of one file, or of a folder with those below it. */
    static std::vector<ZTHiddenFile> findOf (const Path& file);
    static std::vector<ZTHiddenFile> findBelow (const Path& folder);

    /** The one of the same work with another purpose. */
    Path twin (const std::string& otherPurpose) const { return nameOf (file, otherPurpose, tag); }

    Path path, file; ///< where it lies, and whose it is
    std::string purpose;
    uint64_t number = 0; ///< behind the purpose
    std::string tag;
};
