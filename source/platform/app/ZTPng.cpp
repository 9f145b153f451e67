#include "platform/app/ZTPng.h"

#include <png.h>

namespace
{
constexpr juce::int64 mostPixels = 1 << 26;

juce::Image toImage (const std::vector<juce::uint8>& bgra, int width, int height)
{
    juce::Image image (juce::Image::ARGB, width, height, false);
    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);
    const auto* source = bgra.data();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x, source += 4)
        {
            juce::PixelARGB pixel (source[3], source[2], source[1], source[0]);
            pixel.premultiply();
            *reinterpret_cast<juce::PixelARGB*> (pixels.getPixelPointer (x, y)) = pixel;
        }
    return image;
}
} // namespace

juce::Image ZTPng::decode (const void* data, size_t size)
{
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    const std::unique_ptr<png_image, decltype (&png_image_free)> freed (&png, png_image_free);

    if (png_image_begin_read_from_memory (&png, data, size) == 0
        || static_cast<juce::int64> (png.width) * png.height > mostPixels)
        return {};

    png.format = PNG_FORMAT_BGRA;
    std::vector<juce::uint8> pixels (PNG_IMAGE_SIZE (png));
    if (png_image_finish_read (&png, nullptr, pixels.data(), 0, nullptr) == 0)
        return {};

    return toImage (pixels, static_cast<int> (png.width), static_cast<int> (png.height));
}

juce::Image ZTPng::load (const juce::File& file)
{
    juce::MemoryBlock bytes;
    return file.existsAsFile() && file.loadFileAsData (bytes) ? decode (bytes.getData(), bytes.getSize())
                                                              : juce::Image();
}
