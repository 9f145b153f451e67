/*
 * Writes small firmware images for tests: a header of eight 32-bit words and a body of zeros. The
 * fields are set in their order of declaration, so moving one changes each FirmwareFile{ ... } in
 * the tests.
 */
#pragma once

#include "meter/firmware/FirmwareImage.h"
#include "platform/ZTFolders.h"

/** A firmware image on disk for a product of the interfaces' family. Versions that are 0 count as absent. */
struct FirmwareFile
{
    int product = 9;
    juce::uint32 firmwareVersion = 0x02000000;
    juce::uint32 magic = 0x54554247;
    size_t bodySize = 100;

    static juce::File folder()
    {
        return juce::File (juce::String (ZTFolders::support())).getChildFile ("Firmware/ZTK-2");
    }

    juce::File writeTo (const juce::File& file) const
    {
        /* Products below 16 sit in the top four bits, so 9 becomes 0x90000000. Larger ones fill
           the top byte and need the mark 0x20: 30 becomes 0x1E000020. A negative product sets all
           bits. */
        const juce::uint32 hardware = product < 0    ? 0xFFFFFFFF
                                      : product < 16 ? (juce::uint32) product << 28
                                                     : (juce::uint32) product << 24 | 0x20;
        FWFirmwareUpdatePlainHeader header{ magic, {}, hardware, firmwareVersion, 0xFFFFFFFF, 0, 0 };
        juce::MemoryBlock data (&header, sizeof (header));
        /* The new bytes are cleared. With the usual body the file has 32 + 100 = 132 bytes. */
        data.setSize (data.getSize() + bodySize, true);
        /* Also makes the folders above the file, which a test may have deleted. */
        file.create();
        file.replaceWithData (data.getData(), data.getSize());
        return file;
    }

    juce::File write (const juce::String& name) const { return writeTo (folder().getChildFile (name)); }
};
