/*
 * Turns network queries into vendorSpecific calls on a plug-in and answers with text, numbers or
 * JSON. Answer looks for floats first, then for ints, and only then at the opcode, so a query gets
 * one kind of answer. The plug-in writes its results into memory that is provided here, which is
 * why each variable and block is filled before the call.
 */
#include "engine/plugins/VendorRequests.h"

#include "server/transport/Ntwk_Utils.h"
#include "server/tree/ZTSrv_Parameters.h"
#include "shared/ZTPlugInInstance.h"

namespace
{
enum Request : int
{
    kReadInt = 516,
    kReadFloat = 517,
    kReadIntArray = 518,
    kReadFloatArray = 519,
    kCopySettings = 520,
    kPasteSettings = 521,
    kCanPasteSettings = 522,
    kPing = 529
};

constexpr juce::int64 maxArrayEntries = 65536;
constexpr size_t arrayHeaderWords = 2;
constexpr size_t arraySpareWords = 25; // plug-ins expect room behind the entries

juce::String hexOf (float value) { return Ntwk_Utils::FloatToHex (value); }

int readInt (ZTPlugInInstance& plugIn, int index)
{
    // Remains 0 if the plug-in writes nothing.
    int value = 0;
    plugIn.vendorSpecific (kReadInt, index, &value);
    return value;
}

float readFloat (ZTPlugInInstance& plugIn, int index)
{
    float value = 0;
    plugIn.vendorSpecific (kReadFloat, index, &value);
    return value;
}

juce::String readList (ZTPlugInInstance* plugIn, const juce::String& indices, bool floats)
{
    juce::StringArray answers;
    // The answers keep the order of the indices. An entry that isn't a number reads as 0 and so
    // asks for index 0. Without a plug-in the list is empty.
    if (plugIn != nullptr)
        for (const auto& index : juce::StringArray::fromTokens (indices, ",", ""))
            answers.add (floats ? hexOf (readFloat (*plugIn, index.getIntValue()))
                                : juce::String (readInt (*plugIn, index.getIntValue())));
    return answers.joinIntoString (",");
}

/** The entries as JSON. The plug-in says how many it wrote; nothing is read that the block does not hold. */
juce::String readArray (ZTPlugInInstance& plugIn, int opcode, int index, int count, int stride)
{
    juce::Array<juce::var> entries;
    // Multiplied in 64 bits, since the product may not fit an int: 70000 times 70000 is
    // 4900000000. That is above the limit, and the answer is then an empty array, as for a
    // negative count or stride.
    const auto wanted = (juce::int64) count * stride;
    if (count >= 0 && stride >= 0 && wanted <= maxArrayEntries)
    {
        // Header, entries and spare words: a count of 4 and a stride of 2 want 8 entries and make
        // a block of 35 words.
        std::vector<juce::int32> block (arrayHeaderWords + (size_t) wanted + arraySpareWords);
        block[0] = count;
        block[1] = stride;
        plugIn.vendorSpecific (opcode, index, block.data());

        // The plug-in puts its number of entries over the count in the first word. Of 35 words at
        // most the 33 behind the header are read, whatever it says.
        const auto written = juce::jlimit (0, (int) (block.size() - arrayHeaderWords), block[0]);
        for (auto* entry = block.data() + arrayHeaderWords; entries.size() < written; ++entry)
        {
            // The same 32 bits are an integer or a float, depending on the opcode; memcpy reads
            // them as a float without breaking the aliasing rules.
            float value;
            std::memcpy (&value, entry, sizeof (value));
            entries.add (opcode == kReadFloatArray ? juce::var (hexOf (value)) : juce::var (*entry));
        }
    }
    return juce::JSON::toString (entries, true);
}
} // namespace

juce::var VendorRequests::Answer (ZTPlugInInstance* plugIn, const ZTSrv_Parameters& parameters,
                                  const juce::var& unchanged)
{
    if (const auto floats = parameters.getParameter ("floats"); floats.isNotEmpty())
        return readList (plugIn, floats, true);
    if (const auto ints = parameters.getParameter ("ints"); ints.isNotEmpty())
        return readList (plugIn, ints, false);
    // Lists have been answered by now, with an empty string if there is no plug-in.
    if (plugIn == nullptr)
        return unchanged;

    const int opcode = parameters.getParameter ("opcode").getIntValue();
    const int index = parameters.getParameter ("p0").getIntValue();
    // A missing opcode reads as 0 and ends in the default branch. So do the codes for copy and
    // paste, which a query can't reach.
    switch (opcode)
    {
        case kReadInt:
            return readInt (*plugIn, index);
        case kReadFloat:
            return hexOf (readFloat (*plugIn, index));
        case kReadIntArray:
        case kReadFloatArray:
            return readArray (*plugIn, opcode, index, parameters.getParameter ("p1").getIntValue(),
                              parameters.getParameter ("p2").getIntValue());
        case kPing:
            plugIn->vendorSpecific (kPing, 0, nullptr);
            return 0;
        default:
            return "Unhandled vendor-specific opcode";
    }
}

void VendorRequests::CopySettings (ZTPlugInInstance& plugIn)
{
    plugIn.vendorSpecific (kCopySettings, 0, nullptr);
}
void VendorRequests::PasteSettings (ZTPlugInInstance& plugIn)
{
    plugIn.SettingsHaveBeenSet();
    plugIn.vendorSpecific (kPasteSettings, 0, nullptr);
}

bool VendorRequests::CanPasteSettings (ZTPlugInInstance& plugIn)
{
    int canPaste = 0;
    // The call has to return something other than 0 and the plug-in has to write 1. If it writes
    // nothing, the answer is false.
    return plugIn.vendorSpecific (kCanPasteSettings, 0, &canPaste) != 0 && canPaste == 1;
}
