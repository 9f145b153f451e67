/*
 * Packs changed parameter words into messages for the DSP. addWord() extends the open message
 * while the next word lies ahead within its window, and otherwise opens a new one; arrays go into
 * messages of their own. `used` always leaves room for the 0 that end() writes.
 */
#include "library/ParameterArea.h"

namespace
{
constexpr uint32_t kSparseHeader = 0x00140004; // with one value; then the address, the words left out, values
constexpr uint32_t kSparseWindow = 32;
constexpr uint32_t kArrayHeader = 0x00070002; // without values; then the address, values
constexpr uint32_t kArrayHeaderWords = 2;
} // namespace

bool ParameterArea::addWord (ZTK2MemSpec spec, uint32_t value)
{
    // After a message for address 100, address 103 gives position 2: bits 0 and 1 mark 101 and 102
    // as left out, and `covered` becomes 3. An address at or before 100 wraps to a huge number and
    // so opens a new message.
    const uint32_t position = open != nullptr ? spec - open[1] - 1 : kSparseWindow;
    if (position >= covered && position < kSparseWindow)
    {
        if (! hasRoomFor (1))
            return false;
        for (; covered < position; ++covered)
            open[2] |= 1u << covered;
        ++covered;
        ++open[0];
        words[used++] = value;
        return true;
    }

    constexpr uint32_t length = 4;
    if (! hasRoomFor (length))
        return false;
    const uint32_t message[length] = { kSparseHeader, spec, 0, value };
    open = std::copy (message, message + length, words + used) - length;
    covered = 0;
    used += length;
    return true;
}

uint32_t ParameterArea::roomForArray() const
{
    // With 8 words and none used, 5 values fit beside the two header words and the closing 0.
    return hasRoomFor (kArrayHeaderWords + 1) ? capacity - 1 - used - kArrayHeaderWords : 0;
}

uint32_t* ParameterArea::beginArray (ZTK2MemSpec spec, uint32_t count)
{
    uint32_t* const message = words + used;
    message[0] = kArrayHeader + count;
    message[1] = spec;
    used += kArrayHeaderWords + count;
    // The next single word would land behind this array, so it cannot extend an older message.
    open = nullptr;
    return message + kArrayHeaderWords;
}
