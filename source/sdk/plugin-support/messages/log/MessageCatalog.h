#pragma once

#include "interface/ZTK2Records.h"

#include <cstdio>
#include <stdexcept>
#include <string>
#include <unordered_map>

/** A file that can't be opened; what() names it. */
class file_access_error : public std::runtime_error
{
public:
    explicit file_access_error (const std::string& path);
    const char* what() const noexcept override { return message.c_str(); }

    const std::string path;

protected:
    std::string message;
};

class file_parse_error : public file_access_error
{
public:
    file_parse_error (const std::string& path, int line);

    const int line;
};

/** Turns entries of the driver log into text. Each carries the number of its message and four arguments; a catalogue
    file holds a format for each number. Without a file the text is the entry itself, for a FileLogReader. */
class MessageCatalog
{
public:
    /** Throws one of the two above for a file that can't be used; null does without. */
    explicit MessageCatalog (const char* path);

    void Format (const ZTLogEntry&, std::string& text) const;

    /** Writes a line for each entry, if there is a file, and counts those that contain the filter's text. */
    uint32_t Write (FILE*, const ZTLogEntry* entries, uint32_t count, const char* filter) const;

    /** Makes every conversion of a format take 64 bits; text and pointers become base-16 numbers. */
    static void translate (const char* format, std::string& translated);

private:
    void load (const char* path);

    const bool isRaw;
    std::unordered_map<uint32_t, std::string> formats;
};
