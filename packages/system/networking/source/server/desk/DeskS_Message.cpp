/*
 * Builds, measures, converts and prints desk records from one table that gives the name and words
 * of each identifier. Byte swapping stops at the words the table lists, so text or data behind
 * them passes unchanged. Order matters to callers: toString() needs machine order, so a record is
 * printed after fromWire() or before toWire().
 */
#include "server/desk/DeskS_Message.h"

#include <cstring>

namespace
{
constexpr size_t cWordBytes = sizeof (juce::uint32);

// Words that a row doesn't give are null, which is how countWords() tells them from real ones.
struct Kind
{
    const char* name;
    const char* words[3]; ///< behind the identifier
};

// The identifier is the index, so rows must stay in the order of the ID enum. 17 has no
// enumerator; its "Unknown" row keeps 18 and 19 in their places.
constexpr Kind cKinds[] = { { "HelloRequest", { "mVersion", "mDeskType" } },
                            { "HelloResponse", { "mVersion" } },
                            { "StatusRequest", {} },
                            { "StatusResponse", { "mStatus", "mSize" } },
                            { "UploadRequest", { "mSelector" } },
                            { "UploadResponse", { "mSize", "mChecksum" } },
                            { "UploadData", { "mSelector" } },
                            { "DataBlock", {} },
                            { "UploadEnd", { "mSelector", "mStatus" } },
                            { "UploadEndResponse", { "mSelector" } },
                            { "Goodbye", {} },
                            { "GoodbyeResponse", {} },
                            { "Abort", { "mStatus" } },
                            { "ServerAbort", { "mStatus" } },
                            { "DownloadRequest", { "mSelector", "mSize", "mChecksum" } },
                            { "DownloadResponse", {} },
                            { "DataBlock", {} },
                            { "Unknown", {} },
                            { "DownloadEnd", { "mSelector" } },
                            { "DownloadEndResponse", { "mSelector", "mStatus" } } };

constexpr Kind cUnknown{ "Unknown", {} };

// Identifiers from 20 up get cUnknown, whose size is the identifier alone.
const Kind& getKind (juce::uint32 id) { return id < std::size (cKinds) ? cKinds[id] : cUnknown; }

size_t countWords (const Kind& kind)
{
    return static_cast<size_t> (std::count_if (std::begin (kind.words), std::end (kind.words),
                                               [] (const char* word) { return word != nullptr; }));
}

// The identifier comes as an argument because the record's first word may be in either order at
// this point.
void swapWords (juce::MemoryBlock& record, juce::uint32 id)
{
    // A short record has only its complete words swapped: 6 bytes of an UploadResponse, which
    // should have 12, give 6 / 4 = 1 word.
    const auto numWords = juce::jmin (DeskS_Message::getSize (id), record.getSize()) / cWordBytes;

    for (size_t i = 0; i < numWords; ++i)
    {
        const auto word = juce::ByteOrder::swapIfLittleEndian (DeskS_Message::getWord (record, i));
        record.copyFrom (&word, static_cast<int> (i * cWordBytes), cWordBytes);
    }
}

/** The text behind a status, as far as it has arrived. */
juce::String getText (const juce::MemoryBlock& record)
{
    // A StatusResponse has 12 bytes of words. A shorter record puts the start at its end, which
    // gives an empty text; strnlen() keeps a text without a final zero inside the record.
    const auto start = juce::jmin (record.getSize(), DeskS_Message::getSize (DeskS_Message::cStatusResponse));
    const auto* text = record.begin() + start;
    return juce::String::createStringFromData (text,
                                               static_cast<int> (strnlen (text, record.getSize() - start)));
}
} // namespace

// The 1 is the identifier: a DownloadRequest with three words has (1 + 3) * 4 = 16 bytes.
size_t DeskS_Message::getSize (juce::uint32 id) { return (1 + countWords (getKind (id))) * cWordBytes; }

juce::uint32 DeskS_Message::getWord (const juce::MemoryBlock& record, size_t index)
{
    juce::uint32 word = 0;

    // A word that is only partly there counts as missing: index 2 needs 12 bytes, so a record of
    // 10 gives 0.
    if ((index + 1) * cWordBytes <= record.getSize())
        std::memcpy (&word, record.begin() + index * cWordBytes, cWordBytes);

    return word;
}

juce::MemoryBlock DeskS_Message::create (ID id, std::initializer_list<juce::uint32> words)
{
    const juce::uint32 first = id;
    juce::MemoryBlock record (&first, cWordBytes);

    // Words are appended as given, so callers must follow the table's number and order.
    for (const auto word : words)
        record.append (&word, cWordBytes);

    return record;
}

void DeskS_Message::toWire (juce::MemoryBlock& record) { swapWords (record, getWord (record, 0)); }

void DeskS_Message::fromWire (juce::MemoryBlock& record)
{
    // The identifier is still in the wire's order here and must be swapped by itself before the
    // table can be asked.
    swapWords (record, juce::ByteOrder::swapIfLittleEndian (getWord (record, 0)));
}

juce::String DeskS_Message::toString (const juce::MemoryBlock& record)
{
    const auto id = getWord (record, 0);
    const auto& kind = getKind (id);
    juce::String text (kind.name);

    for (size_t i = 0; i < countWords (kind); ++i)
    {
        const auto word = getWord (record, i + 1);
        // Checksums are shown in hexadecimal without leading zeros, so 171 becomes 0xAB; other
        // words are decimal.
        const auto isChecksum = std::strcmp (kind.words[i], "mChecksum") == 0;
        text << (i == 0 ? ": " : ", ") << kind.words[i] << " = "
             << (isChecksum ? "0x" + juce::String::toHexString (word).toUpperCase() : juce::String (word));
    }

    return id == cStatusResponse ? text + ", mUTF8 = " + getText (record).quoted() : text;
}
