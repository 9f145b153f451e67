/*
 * Reads and writes preset and bank files, either as parameter values or as a block of the
 * plug-in's own data. Load() reads a header of seven words and passes the rest to the reader for
 * its content; all of them share one Reader, whose flag says whether the data has been long enough
 * so far. They collect first and touch the plug-in last. Saving goes the other way: usesChunks()
 * chooses the form, and writeChunk() or writeProgram() puts the same header in front.
 */
#include "shared/ZTPresetFile.h"

#include "shared/ZTPlugInInstance.h"
#include "shared/ZTPresetTags.h"

using namespace ZTPresetTags;

namespace
{
constexpr int maxPrograms = 4096;
constexpr int bankReservedBytes = 128;

// Decides the form that is saved, and whether a chunk is accepted. Files with parameter values are
// loaded without asking this.
bool usesChunks (ZTPlugInInstance& plugIn)
{
    return (plugIn.getEffect()->flags & ZTVst2::effFlagsProgramChunks) != 0;
}

struct Program
{
    juce::String name;
    std::vector<float> values;
};

/** Reads big-endian words and remembers whether one was missing. */
class Reader
{
public:
    Reader (const void* data, size_t size) : stream (data, size, false) {}

    // Once a word is missing, this and all later calls give 0, so callers may read several fields
    // and check the flag once afterwards.
    int word()
    {
        complete = complete && remaining() >= 4;
        return complete ? stream.readIntBigEndian() : 0;
    }

    juce::String text (int bytes)
    {
        // One zeroed byte more than is read, so that a name that fills its whole field still ends.
        juce::HeapBlock<char> buffer ((size_t) bytes + 1, true);
        take (buffer, bytes);
        return juce::String::fromUTF8 (buffer);
    }

    void skip (int bytes)
    {
        complete = complete && remaining() >= bytes;
        stream.skipNextBytes (bytes);
    }

    // Points into the caller's data, without a copy and without moving on. A negative size from
    // the file clears the flag and gives null.
    const char* chunk (int bytes)
    {
        complete = complete && bytes >= 0 && remaining() >= bytes;
        return complete ? static_cast<const char*> (stream.getData()) + stream.getPosition() : nullptr;
    }

    juce::int64 remaining() { return stream.getNumBytesRemaining(); }

    // Callers must look at this before they use what they have read.
    bool complete = true;

private:
    void take (char* destination, int bytes)
    {
        complete = complete && remaining() >= bytes;
        if (complete)
            stream.read (destination, bytes);
    }

    juce::MemoryInputStream stream;
};

/** A program from its name onward. */
Program readProgram (Reader& reader, int count)
{
    Program program;
    program.name = reader.text (programNameBytes);
    // The count is measured against the bytes that are left before anything is stored: with 10
    // bytes left, 2 values pass and 3 are refused. An invented count thus can't make the list grow
    // beyond the data.
    reader.complete = reader.complete && count >= 0 && reader.remaining() / 4 >= count;
    for (int i = 0; reader.complete && i < count; ++i)
    {
        const int bits = reader.word();
        float value;
        std::memcpy (&value, &bits, sizeof (value));
        // The bits may form an infinity or no number at all, which becomes 0; 1.5 becomes 1.
        program.values.push_back (std::isfinite (value) ? juce::jlimit (0.0f, 1.0f, value) : 0.0f);
    }
    return program;
}

// Writes to the current program, so a caller that means another one must switch to it first.
void apply (ZTPlugInInstance& plugIn, const Program& program)
{
    plugIn.changeProgramName (plugIn.getCurrentProgram(), program.name);
    const auto& parameters = plugIn.getParameters();
    // When the counts differ, surplus values are dropped, and parameters without a value keep
    // theirs.
    for (int i = 0; i < juce::jmin (parameters.size(), (int) program.values.size()); ++i)
        parameters[i]->setValue (program.values[(size_t) i]);
}

// Reads every program into memory before it applies the first, so a bank that breaks off in its
// last program changes nothing.
bool loadBank (ZTPlugInInstance& plugIn, Reader& reader, int count)
{
    reader.skip (bankReservedBytes);
    reader.complete = reader.complete && count >= 0 && count <= maxPrograms;

    std::vector<Program> programs;
    for (int i = 0; reader.complete && i < count; ++i)
    {
        // May overwrite the flag, because the loop gets here only while it is true, and a missing
        // word reads as 0, which is not the tag.
        reader.complete = reader.word() == fileTag;
        reader.word();
        reader.complete = reader.complete && reader.word() == kProgram;
        reader.skip (12);
        const int values = reader.word();
        programs.push_back (readProgram (reader, values));
    }
    if (! reader.complete)
        return false;

    // A bank of one program goes into the program that is current, not into the first.
    if (programs.size() == 1)
    {
        apply (plugIn, programs.front());
        return true;
    }
    const int current = plugIn.getCurrentProgram();
    for (int i = 0; i < (int) programs.size() && i < plugIn.getNumPrograms(); ++i)
    {
        // apply() knows only the current program, so each one is made current in turn. Programs
        // beyond those the plug-in has are ignored.
        plugIn.setCurrentProgram (i);
        apply (plugIn, programs[(size_t) i]);
    }
    // The loop has left the last filled program selected; this returns to the one selected before.
    plugIn.setCurrentProgram (current);
    return true;
}

bool loadChunk (ZTPlugInInstance& plugIn, Reader& reader, bool isProgram)
{
    const auto name = isProgram ? reader.text (programNameBytes) : juce::String();
    if (! isProgram)
        reader.skip (bankReservedBytes);
    // The size stands after the 28 bytes of the header and either 28 bytes of name or 128 reserved
    // ones, so the data starts at byte 60 for a program and at byte 160 for a bank.
    const int size = reader.word();
    auto* chunk = reader.chunk (size);
    if (! reader.complete || size == 0 || ! usesChunks (plugIn))
        return false;

    plugIn.Dispatch (ZTVst2::effSetChunk, isProgram ? 1 : 0, size, const_cast<char*> (chunk));
    // Comes after the chunk, so that the name in the file is the one that stays if the chunk
    // brings its own.
    if (isProgram)
        plugIn.changeProgramName (plugIn.getCurrentProgram(), name);
    return true;
}

//======================================================================================================================
void writeHeader (juce::MemoryOutputStream& out, ZTPlugInInstance& plugIn, Content content, int count)
{
    // Seven words, 28 bytes. The second is written as 0, and Load() skips it.
    for (int word : { fileTag, 0, (int) content, formatVersion, (int) plugIn.getEffect()->uniqueID,
                      (int) plugIn.getEffect()->version, count })
        out.writeIntBigEndian (word);
}

void writeName (juce::MemoryOutputStream& out, ZTPlugInInstance& plugIn)
{
    char name[programNameBytes] = {};
    // The copy keeps room for the closing zero, so at most 27 bytes of a name are saved; the
    // zeroed array fills up the rest.
    plugIn.getProgramName (plugIn.getCurrentProgram()).copyToUTF8 (name, sizeof (name));
    out.write (name, sizeof (name));
}

/** False when the plug-in gives nothing. */
bool writeChunk (juce::MemoryOutputStream& out, ZTPlugInInstance& plugIn, bool isProgram)
{
    void* chunk = nullptr;
    // The plug-in sets the pointer and returns the size. If either is missing, the file is still
    // written, with a size of 0, which loadChunk() refuses.
    const auto size = plugIn.Dispatch (ZTVst2::effGetChunk, isProgram ? 1 : 0, 0, &chunk);
    const int bytes = chunk != nullptr && size > 0 ? (int) size : 0;
    writeHeader (out, plugIn, isProgram ? kProgramChunk : kBankChunk,
                 isProgram ? 1 : plugIn.getNumPrograms());
    if (isProgram)
        writeName (out, plugIn);
    else
        out.writeRepeatedByte (0, bankReservedBytes);
    out.writeIntBigEndian (bytes);
    if (bytes > 0)
        out.write (chunk, (size_t) bytes);
    return bytes > 0;
}

void writeProgram (juce::MemoryOutputStream& out, ZTPlugInInstance& plugIn)
{
    const auto& parameters = plugIn.getParameters();
    writeHeader (out, plugIn, kProgram, parameters.size());
    writeName (out, plugIn);
    for (auto* parameter : parameters)
        out.writeFloatBigEndian (parameter->getValue());
}
} // namespace

bool ZTPresetFile::Load (ZTPlugInInstance& plugIn, const void* data, size_t size)
{
    Reader reader (data, size);
    // The fields are read in file order and judged together below, since a missing one merely
    // reads as 0.
    const bool isPresetFile = reader.word() == fileTag;
    reader.word();
    const int content = reader.word();
    const int version = reader.word();
    reader.skip (8);
    const int count = reader.word();
    if (! reader.complete || ! isPresetFile || version > formatVersion)
        return false;

    switch (content)
    {
        case kBank:
            return loadBank (plugIn, reader, count);
        case kBankChunk:
            return loadChunk (plugIn, reader, false);
        case kProgramChunk:
            return loadChunk (plugIn, reader, true);
        case kProgram:
        {
            const auto program = readProgram (reader, count);
            if (reader.complete)
                apply (plugIn, program);
            return reader.complete;
        }
        default:
            return false;
    }
}

void ZTPresetFile::SaveState (ZTPlugInInstance& plugIn, juce::MemoryBlock& destination)
{
    // Replaces what the block held. The block gets its final size when the stream is destroyed, so
    // it is to be read only after the return.
    juce::MemoryOutputStream out (destination, false);
    // Without chunks only the current program is saved: to read the others means to switch to them in the
    // middle of a take.
    if (usesChunks (plugIn))
        writeChunk (out, plugIn, false);
    else
        writeProgram (out, plugIn);
}

bool ZTPresetFile::SaveProgram (ZTPlugInInstance& plugIn, juce::MemoryBlock& destination)
{
    juce::MemoryOutputStream out (destination, false);
    if (usesChunks (plugIn))
        return writeChunk (out, plugIn, true);

    writeProgram (out, plugIn);
    return true;
}
