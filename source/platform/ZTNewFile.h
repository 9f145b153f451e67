#pragma once

#include "platform/ZTHiddenFiles.h"

#include <memory>
#include <string>

/** The next text of a file, until the disk has it.

    It lies beside the file under a hidden name, with the purpose "new". Most disks can give it a second name: then it takes
    the file's place at once. As long as it keeps the hidden name, no other file can be taken for it. What was there before is
    kept, too, with the purpose "before", or "first" notes that there was nothing. Behind that stands a sum of the new text:
    after a power cut the file may be shorter, or have its size and nothing but zeros.

    Its maker holds a lock on it. Destruction removes what is hidden, so only a killed program leaves something.
*/
class ZTNewFile
{
public:
    using Path = std::filesystem::path;

    ~ZTNewFile();
    ZTNewFile (const ZTNewFile&) = delete;
    ZTNewFile& operator= (const ZTNewFile&) = delete;

    /** Null when none can be made, with the reason in errno. */
    static std::unique_ptr<ZTNewFile> make (const Path& file);

    /** Leaves what adopt() takes, those with a way back first. */
    static void sortOut (std::vector<ZTHiddenFile>&);

    /** One that a killed program has left; null while its maker is at work. */
    static std::unique_ptr<ZTNewFile> adopt (const ZTHiddenFile&);

    bool write (const std::string& text);

    /** Whether the disk has room for a text of that size. */
    bool hasRoomFor (size_t size) const;

    /** Takes the file's place before the disk has the text. False where the disk can't do that; reachDisk() then does it. */
    bool takePlace();
    bool hasPlace() const { return ! before.empty(); }

    /** Whether this is what others find in the file's place. */
    bool isPresent() const;

    /** The same, and a power cut has not left what was written. */
    bool isCutOff() const;

    /** Puts back what was there before takePlace(), if the file is still this one. */
    void giveBack();

    /** Waits until the disk has the text in the file's place. */
    bool reachDisk();

    /** The same, wherever the text is. */
    bool syncText() const;

    /** Until then, a power cut takes back what has changed in the folder. Some network drives can't. */
    static bool keepChangesOf (const Path& folder);

    const Path file;

    /** Where the text can be read. */
    const Path path;

private:
    ZTNewFile (const Path& file, const std::string& tag, int handle);

    const std::string tag;
    const int handle;
    uint64_t sum = 0; ///< of the text
    Path before;      ///< or the note that there was nothing; empty until it has taken its place
    bool hadFile = false;
};
