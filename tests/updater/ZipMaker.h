#pragma once

#include "ZTToolkit.h"

#include <fstream>
#include <string>
#include <sys/stat.h>
#include <vector>
#include <zlib.h>

/** Writes zip archives of any content, also those that no honest program would write. */
class ZipMaker
{
public:
    ZipMaker& file (const std::string& name, const std::string& content, unsigned int mode = S_IFREG | 0644)
    {
        entries.push_back ({ name, content, mode, 0, (unsigned int) content.size() });
        return *this;
    }
    ZipMaker& folder (const std::string& name) { return file (name + "/", "", S_IFDIR | 0755); }
    ZipMaker& link (const std::string& name, const std::string& target)
    {
        return file (name, target, S_IFLNK | 0777);
    }

    /** Of the last entry. */
    ZipMaker& withWrongChecksum()
    {
        entries.back().checksumError = 1;
        return *this;
    }
    ZipMaker& withLength (unsigned int claimed)
    {
        entries.back().claimedSize = claimed;
        return *this;
    }

    juce::File write (const juce::File& target) const
    {
        std::string all, directory;
        for (const auto& e : entries)
        {
            const auto checksum =
                (unsigned int) ::crc32 (0, (const Bytef*) e.content.data(), (unsigned int) e.content.size())
                + e.checksumError;
            const auto offset = (unsigned int) all.size();
            const auto common = number (20, 2) + number (1 << 11, 2) + number (0, 2) + number (0x58210000, 4)
                                + number (checksum, 4) + number ((unsigned int) e.content.size(), 4)
                                + number (e.claimedSize, 4) + number ((unsigned int) e.name.size(), 2)
                                + number (0, 2);
            all += "PK\3\4" + common + e.name + e.content;
            directory += "PK\1\2" + number (3 << 8 | 20, 2) + common + number (0, 2) + number (0, 2)
                         + number (0, 2) + number (e.mode << 16, 4) + number (offset, 4) + e.name;
        }
        const auto count = number ((unsigned int) entries.size(), 2);
        all += directory + "PK\5\6" + number (0, 4) + count + count
               + number ((unsigned int) directory.size(), 4) + number ((unsigned int) all.size(), 4)
               + number (0, 2);
        std::ofstream (target.getFullPathName().toStdString(), std::ios::binary) << all;
        return target;
    }

private:
    struct Entry
    {
        std::string name, content;
        unsigned int mode, checksumError, claimedSize;
    };

    static std::string number (unsigned int value, int bytes)
    {
        std::string text;
        for (; bytes > 0; --bytes, value >>= 8)
            text += (char) (value & 0xff);
        return text;
    }

    std::vector<Entry> entries;
};
