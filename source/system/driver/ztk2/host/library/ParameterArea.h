#pragma once

#include "library/IZTK2PlugIn.h"
#include <algorithm>

/** Writes parameter messages into the words that one request may carry. The DSP reads up to a word of 0. */
class ParameterArea
{
public:
    /** `limit` counts the closing 0. */
    ParameterArea (uint32_t* firstWord, uint32_t limit) : words (firstWord), capacity (limit) {}

    /** Adds a changed word, if possible to the last message, which leaves out up to 32 words in between.
        False when there is no room.
    */
    bool addWord (ZTK2MemSpec spec, uint32_t value);

    /** Adds as many neighbouring words as there is room for, and returns their number. */
    template <class Values>
    uint32_t addArray (ZTK2MemSpec spec, Values values, uint32_t count)
    {
        count = std::min (count, roomForArray());
        if (count > 0)
            std::copy_n (values, count, beginArray (spec, count));
        return count;
    }

    void end() { words[used] = 0; }
    bool isEmpty() const { return used == 0; }

private:
    bool hasRoomFor (uint32_t count) const { return used + count < capacity; }
    uint32_t roomForArray() const;
    uint32_t* beginArray (ZTK2MemSpec spec, uint32_t count);

    uint32_t* words;
    uint32_t capacity;
    uint32_t used = 0;
    uint32_t* open = nullptr; // the message that addWord() extends
    uint32_t covered = 0;     // words behind its first one that it speaks of
};
