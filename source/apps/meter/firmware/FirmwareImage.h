#pragma once

#include "device-info/CZTK2Info.h"
#include "ZTToolkit.h"

/** A firmware file, read once: what is decided by its header is what the unit gets. */
class FirmwareImage
{
public:
    /** What the user has switched for units that the image isn't made for. */
    enum Mode
    {
        convertC16IntoVesk = 1,
        convertVeskIntoC16 = 2,
        explicitRequest = 4,
        anyCompatibleDevice = 8
    };

    /** No unit takes more. */
    static constexpr size_t maxSize = 16000000;

    /** Nothing for a file that can't be read, holds no more than its header, or is too large. */
    static std::unique_ptr<FirmwareImage> Read (const juce::File&);

    /** Whether a file that begins with this word is firmware. */
    static bool isFamily (juce::uint32 magic);

    /** The product that a hardware word names. */
    static int ProductOf (juce::uint32 hardwareWord);

    struct Use
    {
        bool applies = false;
        bool isConversion = false;      ///< the unit becomes another model
        bool dependsOnFireWire = false; ///< there is another image for units on FireWire
    };
    Use UseFor (int cardType, int mode) const;

    const FWFirmwareUpdatePlainHeader& GetHeader() const { return header; }
    const std::string& GetData() const { return data; }

    /** Made for units that are connected by FireWire. */
    bool IsForFireWire() const { return isForFireWire; }

private:
    FirmwareImage() = default;

    std::string data;
    FWFirmwareUpdatePlainHeader header{};
    bool isForFireWire = false;
};
