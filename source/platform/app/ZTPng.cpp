#include "platform/app/ZTPng.h"

#include <png.h>

namespace
{
constexpr juce::int64 mostPixels = 1 << 26;

/** The toolkit's pictures have their alpha multiplied in. */
void premultiply (const juce::Image::BitmapData& pixels)
{
    for (int y = 0; y < pixels.height; ++y)
    {
        auto* const line = reinterpret_cast<juce::PixelARGB*> (pixels.getLinePointer (y));
        std::for_each (line, line + pixels.width, [] (auto& pixel) { pixel.premultiply(); });
    }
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
    juce::Image image (juce::Image::ARGB, static_cast<int> (png.width), static_cast<int> (png.height), false);
    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);
    if (png_image_finish_read (&png, nullptr, pixels.data, pixels.lineStride, nullptr) == 0)
        return {};

    premultiply (pixels);
    return image;
}

juce::Image ZTPng::load (const juce::File& file)
{
    juce::MemoryBlock bytes;
    return file.existsAsFile() && file.loadFileAsData (bytes) ? decode (bytes.getData(), bytes.getSize())
                                                              : juce::Image();
}
