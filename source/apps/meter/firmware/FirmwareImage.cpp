#include "meter/firmware/FirmwareImage.h"

#include "interface/ZTK2Models.h"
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

/** Images for cards of the first generation, and those for whatever there is of a family. The others are made for the
    unit whose product they name. */
constexpr struct
{
    juce::uint32 family;
    int product;
    int firstCard, lastCard;
} rows[] = {
    { cards, anyProduct, 1, 5 }, { cards, 1, 1, 1 },
    { cards, 2, 3, 3 },          { cards, 3, 4, 5 },
    { cards, 4, 2, 2 },          { boxes, anyProduct, 12, 12 },
    { boxes, 10, 12, 12 },       { boxes, anyProduct, 17, 18 },
};

juce::uint32 familyOf (const ZTK2Model& model)
{
    return model.IsInterface() || model.bus == ZTK2Model::firewire ? interfaces : boxes;
}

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
            return { true };

    const auto* model = ZTK2Models::FindModelOfCard (cardType);
    if (product != anyProduct && model != nullptr && familyOf (*model) == header.magic
        && model->FindCardOfNumber (cardType)->firmware == (juce::uint32) product)
        return { true, false, ZTK2Models::IsMixedOn (cardType, ZTK2Model::firewire) };
    return {};
}
