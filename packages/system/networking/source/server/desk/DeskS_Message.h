#pragma once

#include "ZTToolkit.h"

/** The records that a mixing desk and the server exchange: 32-bit words, big-endian on the wire, the first of
    which tells the record. Texts and data follow as they are. */
namespace DeskS_Message
{
enum ID : juce::uint32
{
    cHelloRequest = 0,
    cHelloResponse = 1,
    cStatusRequest = 2,
    cStatusResponse = 3,
    cUploadRequest = 4,
    cUploadResponse = 5,
    cUploadData = 6,
    cUploadDataBlock = 7,
    cUploadEnd = 8,
    cUploadEndResponse = 9,
    cGoodbye = 10,
    cGoodbyeResponse = 11,
    cAbort = 12,
    cServerAbort = 13,
    cDownloadRequest = 14,
    cDownloadResponse = 15,
    cDownloadDataBlock = 16,
    cDownloadEnd = 18,
    cDownloadEndResponse = 19
};

/** The size of a record's words, the identifier included; what follows them is not counted. */
size_t getSize (juce::uint32 id);

/** A word of a record in this machine's order; 0 behind its end. */
juce::uint32 getWord (const juce::MemoryBlock& record, size_t index);

/** A record in this machine's order. */
juce::MemoryBlock create (ID id, std::initializer_list<juce::uint32> words = {});

/** Changes the record's words from this machine's order to the wire's, or back. */
void toWire (juce::MemoryBlock& record);
void fromWire (juce::MemoryBlock& record);

/** The record, given in this machine's order, for the trace. */
juce::String toString (const juce::MemoryBlock& record);
} // namespace DeskS_Message
