#include "meter/firmware/FirmwareImage.h"

#include "platform/ZTFileOps.h"

namespace
{
constexpr juce::uint32 cards = 0x54554246;      // PCIe and laptop cards
constexpr juce::uint32 interfaces = 0x54554247; // and FireWire boxes
constexpr juce::uint32 boxes = 0x54554248;      // and the card with eight DSPs
constexpr juce::uint32 absent = 0xFFFFFFFF;

constexpr int anyProduct = -1;
constexpr int productC16 = 11, productVesk = 14;
constexpr int cardC16 = 13, cardVesk = 16;

/** Which units an image is for, by the product that it names. */
struct Row
{
    juce::uint32 family;
    int product;
    int firstCard, lastCard;
    bool dependsOnFireWire = false;
};

constexpr Row rows[] = {
    { cards, anyProduct, 1, 5 },
    { cards, 1, 1, 1 },
    { cards, 2, 3, 3 },
    { cards, 3, 4, 5 },
    { cards, 4, 2, 2 },

    { boxes, anyProduct, 12, 12 },
    { boxes, anyProduct, 17, 18 },
    { boxes, 10, 12, 12 },
    { boxes, 16, 17, 17 },
    { boxes, 17, 18, 18 },
    { boxes, 25, 26, 26 },
    { boxes, 26, 27, 27 },
    { boxes, 36, 37, 37 },
    { boxes, 37, 38, 38 },

    { interfaces, 6, 9, 9 },
    { interfaces, 7, 10, 10 },
    { interfaces, 8, 6, 6, true },
    { interfaces, 9, 7, 7, true },
    { interfaces, productC16, cardC16, cardC16, true },
    { interfaces, 12, 15, 15 },
    { interfaces, 13, 14, 14 },
    { interfaces, productVesk, cardVesk, cardVesk },
    { interfaces, 18, 20, 20 },
    { interfaces, 19, 19, 19 },
    { interfaces, 20, 21, 21 },
    { interfaces, 21, 23, 23 },
    { interfaces, 22, 22, 22 },
    { interfaces, 23, 24, 24 },
    { interfaces, 24, 25, 25 },
    { interfaces, 27, 28, 28 },
    { interfaces, 28, 29, 29 },
    { interfaces, 29, 30, 30 },
    { interfaces, 30, 31, 32 },
    { interfaces, 31, 42, 42 },
    { interfaces, 32, 33, 33 },
    { interfaces, 33, 34, 34 },
    { interfaces, 34, 35, 35 },
    { interfaces, 35, 36, 36 },
    { interfaces, 38, 39, 39 },
    { interfaces, 39, 40, 40 },
    { interfaces, 40, 41, 41 },
    { interfaces, 41, 43, 43 },
};

bool isBetween (int value, int first, int last) { return value >= first && value <= last; }

/** Products whose images run in all units of the newer kinds, and these units. */
bool isInterchangeable (int product)
{
    return isBetween (product, 18, 20) || product == 23 || isBetween (product, 31, 40);
}
bool takesInterchangeable (int cardType)
{
    return isBetween (cardType, 19, 24) || isBetween (cardType, 33, 42);
}

/** The two models that can be turned into one another. */
bool convert (int product, int cardType, int mode, FirmwareImage::Use& use)
{
    const bool isForC16 = product == productC16;
    const int intoThis = isForC16 ? FirmwareImage::convertVeskIntoC16 : FirmwareImage::convertC16IntoVesk;
    const int intoOther = isForC16 ? FirmwareImage::convertC16IntoVesk : FirmwareImage::convertVeskIntoC16;
    if ((mode & FirmwareImage::anyCompatibleDevice) != 0)
        use.applies = cardType == cardC16 || cardType == cardVesk;
    else if ((mode & intoThis) != 0)
        use.applies = cardType == (isForC16 ? cardVesk : cardC16);
    else if ((mode & intoOther) == 0)
        return false;

    use.isConversion = use.applies;
    use.dependsOnFireWire = isForC16;
    return true;
}
} // namespace

std::unique_ptr<FirmwareImage> FirmwareImage::Read (const juce::File& file)
{
    std::unique_ptr<FirmwareImage> image (new FirmwareImage);
    if (! ZTFileOps::readWhole (file.getFullPathName().toStdString(), maxSize, image->data)
        || image->data.size() <= sizeof (image->header))
        return nullptr;

    std::memcpy (&image->header, image->data.data(), sizeof (image->header));
    if (image->header.armVersion == 0)
        image->header.armVersion = absent;
    image->isForFireWire = file.getFileNameWithoutExtension().endsWith ("Firewire");
    return image;
}

bool FirmwareImage::isFamily (juce::uint32 magic)
{
    return magic == cards || magic == interfaces || magic == boxes;
}

int FirmwareImage::ProductOf (juce::uint32 hardwareWord)
{
    const bool isNewForm = (hardwareWord & 0x60) == 0x20;
    return (int) (isNewForm ? hardwareWord >> 24 & 0x7F : hardwareWord >> 28);
}

FirmwareImage::Use FirmwareImage::UseFor (int cardType, int mode) const
{
    const int product = header.fpgaVersion == absent ? anyProduct : ProductOf (header.fpgaVersion);
    Use use;
    if (header.magic == interfaces)
    {
        if ((product == productC16 || product == productVesk) && convert (product, cardType, mode, use))
            return use;
        if (isInterchangeable (product) && (mode & anyCompatibleDevice) != 0)
        {
            use.applies = use.isConversion = takesInterchangeable (cardType);
            return use;
        }
    }

    for (const auto& row : rows)
        if (row.family == header.magic && row.product == product
            && isBetween (cardType, row.firstCard, row.lastCard))
            return { true, false, row.dependsOnFireWire };
    return {};
}
