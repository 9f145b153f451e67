#include "presets/ZTKPresetFile.h"

#include "shared/ZTPresetTags.h"

using namespace ZTPresetTags;

namespace
{
constexpr int headerBytes = 7 * 4 + programNameBytes;

struct VSTPresetHeader
{
    int magic, byteSize, format, version, effectID, effectVersion, numParameters;
    char name[programNameBytes + 1] = {};
};

std::optional<VSTPresetHeader> ReadVSTPresetHeader (juce::InputStream& in)
{
    VSTPresetHeader header;
    for (int* word : { &header.magic, &header.byteSize, &header.format, &header.version, &header.effectID,
                       &header.effectVersion, &header.numParameters })
        *word = in.readIntBigEndian();
    const bool isWhole = in.read (header.name, programNameBytes) == programNameBytes;
    const bool isPreset =
        header.magic == fileTag && (header.format == kProgram || header.format == kProgramChunk);
    return isWhole && isPreset ? std::make_optional (header) : std::nullopt;
}

void setupVSTPresetHeader (juce::OutputStream& out, const ZTKPreset& preset)
{
    for (const int word : { fileTag, 0, (int) (preset.isChunk ? kProgramChunk : kProgram), formatVersion,
                            preset.effectID, 1, preset.numParameters })
        out.writeIntBigEndian (word);
    char name[programNameBytes] = {};
    preset.name.copyToUTF8 (name, sizeof (name));
    out.write (name, sizeof (name));
}
} // namespace

juce::MemoryBlock ZTKPreset::toFile() const
{
    juce::MemoryOutputStream out;
    setupVSTPresetHeader (out, *this);
    for (const float value : values)
        out.writeFloatBigEndian (value);
    if (isChunk)
    {
        if (chunk.isEmpty() || chunk.getSize() >= chunkLimit)
            return {};
        out.writeIntBigEndian ((int) chunk.getSize());
        out << chunk;
    }
    return out.getMemoryBlock();
}

std::optional<ZTKPreset> ZTKPreset::fromFile (const juce::MemoryBlock& data)
{
    juce::MemoryInputStream in (data, false);
    const auto header = ReadVSTPresetHeader (in);
    if (! header)
        return {};

    ZTKPreset preset;
    preset.effectID = header->effectID;
    preset.numParameters = header->numParameters;
    preset.name = juce::String::fromUTF8 (header->name);
    preset.isChunk = header->format == kProgramChunk;
    if (preset.isChunk)
    {
        const int size = in.readIntBigEndian();
        if (size <= 0 || size >= (int) chunkLimit || size > in.getNumBytesRemaining())
            return {};
        in.readIntoMemoryBlock (preset.chunk, size);
        return preset;
    }

    if (header->numParameters < 0 || header->numParameters > in.getNumBytesRemaining() / 4)
        return {};
    for (int i = 0; i < header->numParameters; ++i)
        preset.values.push_back (in.readFloatBigEndian());
    const bool isSound = std::all_of (preset.values.begin(), preset.values.end(),
                                      [] (float value) { return std::isfinite (value); });
    return isSound ? std::make_optional (preset) : std::nullopt;
}

std::optional<int> ZTKPreset::effectOf (const juce::File& file)
{
    juce::FileInputStream in (file);
    if (! in.openedOk() || in.getTotalLength() < headerBytes)
        return {};
    const auto header = ReadVSTPresetHeader (in);
    return header ? std::make_optional (header->effectID) : std::nullopt;
}
