#include "look/ZTKPictures.h"

#include "look/ZTCompletedTypeface.h"
#include "look/ZTPixels.h"

#include "ZTKLookAndFeelResources.h"

namespace
{
/** By the name, and by the picture itself. */
class Store : private juce::DeletedAtShutdown
{
public:
    ~Store() override { instance = nullptr; }

    static Store& get()
    {
        if (instance == nullptr)
            instance = new Store;
        return *instance;
    }

    juce::Image find (const juce::String& name)
    {
        const auto [found, isNew] = pictures.try_emplace (name);
        if (isNew)
        {
            found->second = read (name);
            jassert (found->second.isValid());
            if (const auto large = read (name + "_large"); large.isValid())
                largeOnes.emplace (found->second.getPixelData(), large);
        }
        return found->second;
    }

    juce::Image findLarge (const juce::Image& picture) const
    {
        const auto found = largeOnes.find (picture.getPixelData());
        return found != largeOnes.end() ? found->second : picture;
    }

private:
    static juce::Image read (const juce::String& name)
    {
        int size = 0;
        const auto* data = ZTKLookAndFeelResources::getNamedResource ((name + "_png").toRawUTF8(), size);
        return data != nullptr ? juce::ImageFileFormat::loadFrom (data, (size_t) size) : juce::Image();
    }

    std::map<juce::String, juce::Image> pictures;
    std::map<const void*, juce::Image> largeOnes;

    static inline Store* instance = nullptr;
};
} // namespace

namespace ZTKPictures
{
State stateOf (bool isMouseOver, bool isButtonDown)
{
    if (! isMouseOver)
        return normal;

    return isButtonDown ? clicked : hover;
}

juce::Image image (const juce::String& name) { return Store::get().find (name); }

juce::Image image (const juce::String& name, State state)
{
    static constexpr const char* states[] = { "_default", "_hover", "_clicked" };
    return image (name + states[state]);
}

juce::Image forScreen (juce::Graphics& g, const juce::Image& picture)
{
    return g.getInternalContext().getPhysicalPixelScaleFactor() > 1 ? Store::get().findLarge (picture)
                                                                    : picture;
}

void draw (juce::Graphics& g, const juce::Image& picture, juce::Point<int> place, juce::Rectangle<int> part)
{
    part = part.getIntersection (picture.getBounds());
    if (part.isEmpty())
        return;

    const auto sharp = forScreen (g, picture);
    ZTPixels::draw (g, sharp.getClippedImage (part * (sharp.getWidth() / picture.getWidth())),
                    part.withPosition (place));
}

/** Put together first: between pixels of the screen, seams would show. */
void drawBetweenEnds (juce::Graphics& g, const juce::Image& picture, juce::Rectangle<int> area, int cap,
                      bool isUpright)
{
    const auto sharp = forScreen (g, picture);
    const int detail = sharp.getWidth() / picture.getWidth();
    const int width = area.getWidth() * detail, height = area.getHeight() * detail, end = cap * detail;
    const int length = isUpright ? height : width,
              sourceLength = isUpright ? sharp.getHeight() : sharp.getWidth();
    if (length <= 2 * end || width <= 0 || height <= 0)
        return;

    const juce::Image whole (juce::Image::ARGB, width, height, true);
    {
        juce::Graphics on (whole);
        const auto add = [&] (int start, int size, int sourceStart, int sourceSize)
        {
            if (isUpright)
                on.drawImage (sharp, 0, start, width, size, 0, sourceStart, sharp.getWidth(), sourceSize);
            else
                on.drawImage (sharp, start, 0, size, height, sourceStart, 0, sourceSize, sharp.getHeight());
        };
        add (0, end, 0, end);
        add (end, length - 2 * end, end, sourceLength - 2 * end);
        add (length - end, end, sourceLength - end, end);
    }
    ZTPixels::draw (g, whole, area);
}

juce::Typeface::Ptr typeface (const char* name)
{
    int size = 0;
    const auto* data = ZTKLookAndFeelResources::getNamedResource (name, size);
    juce::MemoryInputStream stream (data, static_cast<size_t> (size), false);
    return ZTCompletedTypeface::ofBuiltIn (new juce::CustomTypeface (stream));
}

void tile (juce::Graphics& g, const juce::Image& picture, juce::Rectangle<int> area)
{
    if (area.isEmpty() || picture.isNull())
        return;

    g.setTiledImageFill (picture, area.getX(), area.getY(), 1.0f);
    g.fillRect (ZTPixels::snap (g, area));
}
} // namespace ZTKPictures
