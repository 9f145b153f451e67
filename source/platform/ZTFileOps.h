#pragma once

#include <string>

/** File operations that never leave half a file and never delete what a user may want back.

    All answer whether they did what they say; on failure nothing has changed.
*/
namespace ZTFileOps
{
/** Writes a temporary sibling, then renames it: whoever reads sees the old file or the new one. */
bool writeWhole (const std::string& path, const std::string& content);

/** Reads a file that may have come from anywhere. It must be a regular one, which a pipe or a device is not, and hold
    no more than `maxBytes`; errno says what was wrong. */
bool readWhole (const std::string& path, size_t maxBytes, std::string& content);

/** Copies a file, or a folder with all that is in it; links are copied as links. errno says what was wrong. */
bool copy (const std::string& from, const std::string& to);

/** Moves a file or folder into the desktop's trash, made if there is none. One that was set aside goes there
    under its `original` path. */
bool moveToTrash (const std::string& path, const std::string& original = {});

/** Puts a copy of a file into the trash, for a file that is about to be replaced. */
bool copyToTrash (const std::string& path);

/** Renames a file or folder to a hidden sibling and returns the new path, empty on failure. Renaming it back
    is the way to undo. */
std::string setAside (const std::string& path);

/** Renames a file that cannot be read to a name with the suffix ".bad", so that nothing is written over it.
    An older ".bad" file is kept under a numbered name. */
bool keepDamaged (const std::string& path);
/** Puts right what killed programs left in a folder and those below it: half-written files go, and what was set
    aside gets its name back, or a numbered one when that is taken. */
void mendLeftovers (const std::string& folder);
} // namespace ZTFileOps
