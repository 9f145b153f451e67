/*
 * Supplies pictures from the built-in resources and the skin's folders, and draws them plain, as
 * film frames or as nine slices. The Store keeps what was read and what was made from it: paler
 * copies, slides, frames and stretched pictures, so that each is found again by its key. The
 * pictures that the getters return belong to the Store. Built-in resources are guarded by its
 * lock, while skin pictures rely on the message manager's lock. Until initialize has been called,
 * the getters return null.
 */
#include "paint/Rack_Images.h"

#include "look/ZTPixels.h"
#include "paint/FinishedPicture.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"
#include "paint/ZTLRUCache.h"
#include "platform/app/ZTBackground.h"
#include "platform/app/ZTPng.h"
#include "platform/ZTSafeName.h"

namespace
{
using Size = std::pair<int, int>;

constexpr size_t keptCopies = 256;
constexpr size_t keptSizes = 5;
// 64 << 20 is 67,108,864 bytes, or 64 MiB. This limit goes with the weights of FinishedPictures,
// while keptCopies is given to caches that don't override how entries count.
constexpr size_t keptBytes = 64 << 20;

/** Up to this many pixels a finished picture is kept at once, and up to a strip's when a second one is drawn. A larger one is
    kept when its size has lasted: while a window is sized, each lasts for one frame. */
constexpr int smallPicture = 160 * 80, stripPicture = 96 * 1080;
// A larger size must have been known for longer than this before it is kept.
constexpr juce::uint32 lastingMilliseconds = 500;

/** A finished picture of nine slices. */
struct FinishedKey
{
    std::string name;
    int width, height, scale;
    bool retina;
    // The left and top insets, both 0 without insets: the same picture drawn with other corners is
    // another finished picture.
    std::array<int, 2> corner;

    bool operator<(const FinishedKey& other) const
    {
        // Every field takes part, or two different pictures would share an entry. The name comes
        // last, so strings are compared just when all the numbers agree.
        return std::tie (width, height, scale, retina, corner, name)
               < std::tie (other.width, other.height, other.scale, other.retina, other.corner, other.name);
    }
};

/** Weighs pictures by their bytes. */
class FinishedPictures : public ZTLRUCache<FinishedKey, FinishedPicture>
{
public:
    using ZTLRUCache::ZTLRUCache;

    void ValueAdded (const FinishedKey&, const FinishedPicture& picture) override
    {
        // Adds bytes where the limit is in bytes. ValueRemoved must take off the same amount, so a
        // picture's size must not change while it is kept.
        count += picture.getBytes();
    }
    void ValueRemoved (const FinishedKey&, const FinishedPicture& picture) override
    {
        count -= picture.getBytes();
    }
};

/** A picture of the skin's folders, read by the first thread that asks for it. */
class SkinPicture
{
public:
    // Name and folders are copied here, on the thread that makes the object, so that get() needs
    // nothing from Rack_LookAndFeelMgr on another thread.
    explicit SkinPicture (const juce::String& n)
        : name (n.toStdString()), folders{ Rack_LookAndFeelMgr::GetLookAndFeelDir().toStdString(),
                                           Rack_LookAndFeelMgr::GetInstalledDir().toStdString() }
    {
    }

    juce::Image get()
    {
        // A second caller waits here until the first has finished reading. After that the image no
        // longer changes, so it can be returned without a lock.
        std::call_once (wasRead,
                        [this]
                        {
                            // Stops at the first folder that yields a picture. A file that can't
                            // be read leaves the image null, so the next folder gets its turn; so
                            // does an empty path.
                            for (auto folder = folders.begin(); folder != folders.end() && image.isNull();
                                 ++folder)
                                if (const auto path = ZTSafeName::resolve (*folder, name); ! path.empty())
                                    image = ZTPng::load (juce::File (juce::String (path)));
                        });
        return image;
    }

private:
    const std::string name;
    const std::array<std::string, 2> folders; ///< the user's goes before the installed one
    std::once_flag wasRead;
    juce::Image image;
};

/** The sizes of one picture that were drawn, the first one first. */
struct SizedPictures
{
    std::map<Size, juce::Image> pictures;
    // Holds the keys of pictures. The front is the next to go when there are too many.
    std::deque<Size> order;
};

/** Every picture has an alpha, or paler copies of it would look like itself. */
juce::Image withAlpha (const juce::Image& image) { return image.convertedToFormat (juce::Image::ARGB); }

/** Draws something into a new picture. */
template <typename Draw>
juce::Image pictureOf (int width, int height, Draw&& draw)
{
    // Starts out cleared, so whatever draw doesn't cover stays transparent.
    juce::Image picture (juce::Image::ARGB, width, height, true);
    juce::Graphics g (picture);
    draw (g);
    return picture;
}

std::vector<juce::Image> cutIntoSlides (const juce::Image& strip, int count)
{
    std::vector<juce::Image> slides;
    // The longer side tells how the slides lie: 40 by 400 with a count of 10 gives ten of 40 by 40
    // from top to bottom, and 400 by 40 gives them from left to right. A square counts as lying
    // side by side.
    const bool stacked = strip.getHeight() > strip.getWidth();
    // jmax avoids a division by zero. Pixels left over by the division belong to no slide: 403 /
    // 10 gives 40, and the last 3 are not used.
    const int width = stacked ? strip.getWidth() : strip.getWidth() / juce::jmax (1, count);
    const int height = stacked ? strip.getHeight() / juce::jmax (1, count) : strip.getHeight();
    // The clipped images share the strip's pixels, so cutting copies nothing.
    for (int i = 0; i < count; ++i)
        slides.push_back (
            strip.getClippedImage ({ stacked ? 0 : i * width, stacked ? i * height : 0, width, height }));
    return slides;
}
} // namespace

struct Rack_Images::Store
{
    /** A paler copy of a picture that is kept. */
    juce::Image* atOpacity (juce::Image& image, float opacity)
    {
        // Full opacity hands back the kept picture itself, without a copy or a lock.
        if (opacity == 1.0f)
            return &image;

        // The lock can be taken twice by one thread, which getImage relies on: it already holds it
        // when it comes here.
        const juce::ScopedLock guard (lock);
        // The address stands for the picture, so the reference must be to an element of one of the
        // Store's maps, which stays in its place. A local copy would bring a new address each
        // time.
        const std::pair key (&image, opacity);
        auto copy = palerCopies.Find (key);
        if (copy == nullptr)
        {
            // Images share their pixels when they are assigned. Without createCopy the original
            // would turn pale as well.
            copy = std::make_shared<juce::Image> (image.createCopy());
            copy->multiplyAllAlphas (opacity);
            palerCopies.Add (key, copy);
        }
        return copy.get();
    }

    juce::Image decode (const void* resource) const
    {
        const int size = getSize (resource);
        // getSize gives 0 for an address that isn't a built-in resource, which ends in a null
        // image.
        return size > 0 ? withAlpha (juce::ImageCache::getFromMemory (resource, size)) : juce::Image();
    }

    /** Null, told once, when there is no such picture. */
    juce::Image* load (const juce::String& name)
    {
        // Takes the picture out of the waiting ones, since namedImages keeps it from here on. If
        // the background thread is still reading it, get() waits for that instead of reading it a
        // second time.
        const auto known = prepared.extract (name);
        const auto image = known.empty() ? SkinPicture (name).get() : known.mapped()->get();
        if (image.isValid())
            return &(namedImages[name] = image);

        // insert tells whether the name is new, so the message appears once for each name.
        if (missing.insert (name).second)
            std::fprintf (stderr, "The skin has no picture \"%s\" that can be read.\n", name.toRawUTF8());
        return nullptr;
    }

    juce::CriticalSection lock; ///< guards what is built in, and the paler copies

    std::map<const void*, juce::Image> resourceImages;
    std::map<const void*, std::unique_ptr<juce::Drawable>> drawables;
    std::map<const void*, std::vector<juce::Image>> slides;
    ZTLRUCache<std::pair<const juce::Image*, float>, juce::Image> palerCopies{ keptCopies };

    // Elements of this map stay where they are when it grows, so pointers to them remain valid.
    std::unordered_map<juce::String, juce::Image> namedImages;
    std::unordered_map<juce::String, std::shared_ptr<SkinPicture>>
        prepared;                   ///< nobody has asked for them yet
    std::set<juce::String> missing; ///< those that have been told
    std::map<std::pair<juce::String, int>, juce::Image> filmFrames;
    ZTLRUCache<std::tuple<const void*, int, int, int>, juce::Image> stretchedSlides{ keptCopies };
    std::map<std::tuple<juce::uint64, bool, float>, SizedPictures> nineSlices;
    FinishedPictures finished{ keptBytes };
    ZTLRUCache<FinishedKey, juce::uint32> largeSizes{ keptCopies }; ///< when each was first drawn

    bool isWorthKeeping (const FinishedKey& key)
    {
        // The size counts as drawn, before the screen's scale: 160 * 80 is 12,800 and 96 * 1080 is
        // 103,680.
        if (key.width * key.height <= smallPicture)
            return true;

        const auto now = juce::Time::getMillisecondCounter();
        const auto first = largeSizes.Find (key);
        // The first drawing of a larger size is just noted. 96 by 1000 is then kept at the second
        // drawing, while 800 by 600, first drawn at 1000 ms, is still drawn directly at 1400 and
        // kept from 1501 on.
        if (first == nullptr)
            largeSizes.Add (key, std::make_shared<juce::uint32> (now));
        return first != nullptr
               && (key.width * key.height <= stripPicture || now - *first > lastingMilliseconds);
    }
};

//======================================================================================================================
Rack_Images* Rack_Images::sRackImages = nullptr;

Rack_Images::Rack_Images() : store (std::make_unique<Store>()) {}
// Clearing the pointer makes later calls return null instead of using a deleted Store.
Rack_Images::~Rack_Images() { sRackImages = nullptr; }

void Rack_Images::initialize()
{
    // Further calls change nothing.
    if (sRackImages == nullptr)
        sRackImages = new Rack_Images();
}

int Rack_Images::getSize (const void* resource)
{
    // Built once, at the first call. The key is the address of the data, so callers must pass the
    // very pointer that Rack_Resources gives out and not a copy of the data.
    static const auto sizes = []
    {
        std::unordered_map<const void*, int> known;
        for (int i = 0; i < Rack_Resources::namedResourceListSize; ++i)
        {
            int size = 0;
            if (const auto* data =
                    Rack_Resources::getNamedResource (Rack_Resources::namedResourceList[i], size))
                known[data] = size;
        }
        return known;
    }();

    const auto found = sizes.find (resource);
    return found != sizes.end() ? found->second : 0;
}

juce::Drawable* Rack_Images::getDrawable (const void* resource)
{
    const int size = getSize (resource);
    if (sRackImages == nullptr || size == 0)
        return nullptr;

    auto& store = *sRackImages->store;
    const juce::ScopedLock guard (store.lock);
    // The reference is to the map's own element, so a new drawable is kept by the assignment
    // below. One that couldn't be made stays null and is tried again at the next call.
    auto& drawable = store.drawables[resource];
    if (drawable == nullptr)
        drawable = juce::Drawable::createFromImageData (resource, static_cast<size_t> (size));
    return drawable.get();
}

juce::Image* Rack_Images::getImage (const void* resource, float opacity)
{
    if (sRackImages == nullptr)
        return nullptr;

    auto& store = *sRackImages->store;
    const juce::ScopedLock guard (store.lock);
    // Makes a null image at the first call, which is then filled in place. Its fixed address is
    // what atOpacity uses as a key.
    auto& image = store.resourceImages[resource];
    if (image.isNull())
        image = store.decode (resource);
    return image.isValid() ? store.atOpacity (image, opacity) : nullptr;
}

juce::Image* Rack_Images::getSlide (const void* resource, int count, int index)
{
    if (sRackImages == nullptr)
        return nullptr;

    auto& store = *sRackImages->store;
    const juce::ScopedLock guard (store.lock);
    // The strip is cut at the first call, with the count given then; later calls find the finished
    // slides. A resource must therefore be asked for with the same count each time.
    auto found = store.slides.find (resource);
    if (found == store.slides.end())
    {
        const auto strip = store.decode (resource);
        if (strip.isNull())
            return nullptr;

        found = store.slides.emplace (resource, cutIntoSlides (strip, count)).first;
    }

    auto& slides = found->second;
    // An index below 0 or past the last slide gives null.
    return juce::isPositiveAndBelow (index, static_cast<int> (slides.size()))
               ? &slides[static_cast<size_t> (index)]
               : nullptr;
}

juce::Image* Rack_Images::getStretchedSlide (const void* resource, int count, int index, int width,
                                             int height)
{
    if (sRackImages == nullptr || width <= 0 || height <= 0)
        return nullptr;

    auto& stretched = sRackImages->store->stretchedSlides;
    // The size is part of the key, so a control drawn at two sizes has two pictures.
    const std::tuple key (resource, index, width, height);
    auto picture = stretched.Find (key);
    if (picture == nullptr)
    {
        const auto* slide = getSlide (resource, count, index);
        if (slide == nullptr)
            return nullptr;

        // Drawn as nine slices, so the corners keep their shape when the slide is made larger. The
        // Graphics here counts in the picture's own pixels, hence no retina.
        picture = std::make_shared<juce::Image> (
            pictureOf (width, height,
                       [&] (juce::Graphics& g) { Draw9SliceImage (g, *slide, 0, 0, width, height, false); }));
        stretched.Add (key, picture);
    }
    return picture.get();
}

juce::Image* Rack_Images::GetNamedImage (const juce::String& name, float opacity)
{
    if (sRackImages == nullptr || name.isEmpty())
        return nullptr;

    JUCE_ASSERT_MESSAGE_MANAGER_IS_LOCKED
    auto& store = *sRackImages->store;
    const auto found = store.namedImages.find (name);
    // Goes to the folders just when the name isn't kept yet, and always for the full picture; the
    // paler copy is made from that.
    auto* image = found != store.namedImages.end() ? &found->second : store.load (name);
    return image != nullptr ? store.atOpacity (*image, opacity) : nullptr;
}

void Rack_Images::PrepareNamedImage (const juce::String& name)
{
    if (sRackImages == nullptr || name.isEmpty())
        return;

    JUCE_ASSERT_MESSAGE_MANAGER_IS_LOCKED
    auto& store = *sRackImages->store;
    // Nothing is left to prepare for a picture that is already kept or that is known to be
    // missing.
    if (store.namedImages.count (name) > 0 || store.missing.count (name) > 0)
        return;

    auto& picture = store.prepared[name];
    // An entry means that the reading has been started, so a second call starts no other.
    if (picture == nullptr)
    {
        picture = std::make_shared<SkinPicture> (name);
        // The task holds its own share of the picture, which therefore lives on when load takes it
        // out of prepared or nobody ever asks for it.
        ZTBackground::run ([picture] { picture->get(); });
    }
}

juce::Image* Rack_Images::GetFilmImage (const juce::String& name, int index, int frameHeight)
{
    // Also null before initialize, so sRackImages can be used below without another test.
    const auto* film = GetNamedImage (name, 1.0f);
    if (film == nullptr || frameHeight <= 0)
        return nullptr;

    auto& frame = sRackImages->store->filmFrames[{ name, index }];
    if (frame.isNull())
        frame = pictureOf (film->getWidth(), frameHeight,
                           [&] (juce::Graphics& g) { g.drawImageAt (*film, 0, -index * frameHeight); });
    return &frame;
}

std::string Rack_Images::GetPaintedName (const juce::String& name, float opacity)
{
    auto painted = name.toStdString();
    if (opacity != 1.0f)
        painted += "@" + std::to_string (opacity);
    return painted;
}

juce::uint64 Rack_Images::GetNameHash (const juce::String& name)
{
    // The sign matters beyond ASCII: byte 0xC3 is -61 and widens to 0xFFFFFFFFFFFFFFC3, so it also
    // flips the upper 56 bits. Read as unsigned, such names would get other hashes.
    juce::uint64 hash = 0xcbf29ce484222325;
    for (const auto* byte = name.toRawUTF8(); *byte != 0; ++byte)
    {
        // Bytes count with their sign.
        hash ^= static_cast<juce::uint64> (static_cast<signed char> (*byte));
        // The product wraps at 64 bits, which is well defined for an unsigned type.
        hash *= 0x100000001b3;
    }
    return hash;
}

//======================================================================================================================
void Rack_Images::DrawImage (juce::Graphics& g, const juce::Image& image, int x, int y, int width, int height,
                             int sourceX, int sourceY, int sourceWidth, int sourceHeight)
{
    if (width <= 0 || height <= 0 || sourceWidth <= 0 || sourceHeight <= 0)
        return;

    const juce::Graphics::ScopedSaveState state (g);
    // The toolkit draws images with the opacity of the current colour, so a pale colour set
    // earlier would fade the picture. The saved state gives the caller its own setting back.
    g.setOpacity (1.0f);
    g.drawImage (image, x, y, width, height, sourceX, sourceY, sourceWidth, sourceHeight);
}

void Rack_Images::DrawImageWithin (juce::Graphics& g, const juce::Image& image, int x, int y, int width,
                                   int height, juce::RectanglePlacement placement)
{
    const juce::Graphics::ScopedSaveState state (g);
    g.setOpacity (1.0f);
    g.drawImageWithin (image, x, y, width, height, placement);
}

void Rack_Images::DrawFilmImage (juce::Graphics& g, const juce::String& name, juce::Image* film,
                                 bool fromWholeFilm, int index, int frameHeight, int x, int y, int width,
                                 int height, unsigned batch)
{
    if (film == nullptr)
        return;

    // Either the frame is picked out of the whole film by its source rows, under the film's name
    // and with the batch number, or it is cut out first and drawn under a name of its own: "knob"
    // with index 3 becomes "knob3".
    if (fromWholeFilm)
        Rack_Painter::Get().DrawImage (g, g.getClipBounds(), name.toStdString(), *film, x, y, width, height,
                                       0, index * frameHeight, film->getWidth(), frameHeight, 1.0f, false,
                                       batch);
    else if (const auto* frame = GetFilmImage (name, index, frameHeight))
        Rack_Painter::Get().DrawImage (g, g.getClipBounds(), (name + juce::String (index)).toStdString(),
                                       *frame, x, y, width, height, 0, 0, frame->getWidth(),
                                       frame->getHeight());
}

//======================================================================================================================
namespace
{
/** Corners of a picture in its own pixels, and as they are drawn. */
struct Corners
{
    int sourceWidth, sourceHeight, width, height;
};

Corners cornersOf (const juce::Image& image, int width, int height, bool retina,
                   const juce::BorderSize<int>* insets)
{
    // Given insets count just when left and top are both set, and they are the same in the picture
    // and as drawn. Right and bottom aren't looked at: opposite corners have the same size.
    if (insets != nullptr && insets->getLeft() != 0 && insets->getTop() != 0)
        return { insets->getLeft(), insets->getTop(), insets->getLeft(), insets->getTop() };

    const int scale = retina ? 2 : 1;
    // A third of the picture, or of the drawn length if that is shorter. For 90 pixels with
    // retina, 60 drawn gives 120, which isn't below 90, so 30 pixels are drawn as 15; 30 drawn
    // gives 60, so 30 / 3 * 2 = 20 pixels are drawn as 10.
    const auto corner = [scale] (int drawn, int pixels)
    { return drawn * scale < pixels ? drawn / 3 * scale : pixels / 3; };
    const int sourceWidth = corner (width, image.getWidth());
    const int sourceHeight = corner (height, image.getHeight());
    return { sourceWidth, sourceHeight, sourceWidth / scale, sourceHeight / scale };
}

/** The colour that a filled area gets this pixel from. Some pale pixels have none, since the toolkit rounds. */
std::optional<juce::Colour> getFillFor (juce::PixelARGB pixel)
{
    // The pixel's channels are already multiplied by its alpha, while a Colour takes them
    // unmultiplied. So this goes backwards and then checks the result.
    const auto alpha = pixel.getAlpha();
    const auto find = [alpha] (int wanted)
    {
        // The division rounds down, so this is a start from below: 64 at an alpha of 128 begins at
        // 127. The loop then counts up until the toolkit's own multiplication reaches the wanted
        // value. jmax covers an alpha of 0.
        int value = wanted * 255 / juce::jmax<int> (1, alpha);
        const auto filled = [&]
        { return juce::Colour::fromRGBA ((juce::uint8) value, 0, 0, alpha).getPixelARGB().getRed(); };
        while (value < 255 && filled() < wanted)
            ++value;
        return static_cast<juce::uint8> (value);
    };
    const auto colour = juce::Colour::fromRGBA (find (pixel.getRed()), find (pixel.getGreen()),
                                                find (pixel.getBlue()), alpha);
    // The search can overshoot, so all four channels are compared once more.
    return colour.getPixelARGB().getNativeARGB() == pixel.getNativeARGB() ? std::optional (colour)
                                                                          : std::nullopt;
}

juce::PixelARGB pixelAt (const juce::Image::BitmapData& pixels, int x, int y)
{
    // Reads four bytes as one ARGB pixel, so the image must have that format; drawSlice tests for
    // it.
    return *reinterpret_cast<const juce::PixelARGB*> (pixels.getPixelPointer (x, y));
}

/** Whether all pixels are like their neighbours to the left, or above. */
bool isEven (const juce::Image::BitmapData& pixels, int left, int up)
{
    // Starts far enough in for the neighbour to exist. With left 1 each row is tested for one
    // colour, with up 1 each column; a single row or column passes by itself.
    for (int y = up; y < pixels.height; ++y)
        for (int x = left; x < pixels.width; ++x)
            if (pixelAt (pixels, x, y).getNativeARGB() != pixelAt (pixels, x - left, y - up).getNativeARGB())
                return false;
    return true;
}

struct Fill
{
    juce::Rectangle<float> area;
    juce::Colour colour;
};

/** What gives an area the pixels of a scaled slice whose lines are of one colour each, as those of edges and the middle
    mostly are. Nothing when they aren't, or when there are no such colours. */
std::vector<Fill> getFills (const juce::Image& slice, juce::Rectangle<float> area, float scale)
{
    const juce::Image::BitmapData pixels (slice, juce::Image::BitmapData::readOnly);
    // Rows like those above them, together with the test for even rows in the next line, mean that
    // the whole slice has one colour.
    const bool isPlain = isEven (pixels, 0, 1);
    // A plain slice can be filled at any scale. One whose rows differ needs a stripe for each
    // screen pixel, which is done at scales 1 and 2.
    if (! isEven (pixels, 1, 0) || (! isPlain && scale != 1.0f && scale != 2.0f))
        return {};

    // The toolkit may draw the outer pixels of a line a little darker, so the colours are those between them.
    const int lines = isPlain ? 1 : juce::roundToInt (area.getHeight() * scale);
    // All columns are alike, so the first one stands for the slice, and for a plain slice its
    // first pixel is enough.
    const auto column = slice.getClippedImage ({ 1, isPlain ? 1 : slice.getHeight() });
    const auto scaled = pictureOf (3, lines,
                                   [&] (juce::Graphics& g) {
                                       ZTPixels::draw (g, column, { 3, lines });
                                   });

    const juce::Image::BitmapData colours (scaled, juce::Image::BitmapData::readOnly);
    // The height of one stripe: an area 10 high at scale 2 has 20 lines of 0.5 each.
    const auto height = area.getHeight() / (float) lines;
    std::vector<Fill> fills;
    for (int line = 0; line < lines; ++line)
    {
        const auto colour = getFillFor (pixelAt (colours, 1, line));
        // One line without a matching colour gives up the fills altogether, so a slice is either
        // filled or scaled as a whole.
        if (! colour)
            return {};
        const auto stripe = area.removeFromTop (height);
        // Neighbouring stripes of one colour become a single rectangle, which saves calls to
        // fillRect.
        if (! fills.empty() && fills.back().colour == *colour)
            fills.back().area = fills.back().area.getUnion (stripe);
        else
            fills.push_back ({ stripe, *colour });
    }
    return fills;
}

/** Filling is many times faster than scaling. */
void drawSlice (juce::Graphics& g, const juce::Image& image, juce::Rectangle<int> area,
                juce::Rectangle<int> source)
{
    // Bands can have no length, such as the middle one when the corners take up everything.
    if (area.isEmpty() || source.isEmpty())
        return;

    const juce::Graphics::ScopedSaveState state (g);
    const auto slice = image.getClippedImage (source);
    // The pixels are read as ARGB, so a picture in another format gets no fills and is scaled.
    const auto fills =
        slice.getFormat() == juce::Image::ARGB
            ? getFills (slice, ZTPixels::snap (g, area), g.getInternalContext().getPhysicalPixelScaleFactor())
            : std::vector<Fill>();
    for (const auto& fill : fills)
    {
        g.setColour (fill.colour);
        g.fillRect (fill.area);
    }
    // No fills means that the slice has to be scaled. The opacity is set since it would otherwise
    // be that of the caller's colour.
    if (fills.empty())
    {
        g.setOpacity (1.0f);
        ZTPixels::draw (g, slice, area);
    }
}
} // namespace

void Rack_Images::Draw9SliceImage (juce::Graphics& g, const juce::Image& image, int x, int y, int width,
                                   int height, bool retina, const juce::BorderSize<int>* insets)
{
    if (width <= 0 || height <= 0)
        return;

    const auto corners = cornersOf (image, width, height, retina, insets);

    // Where the three columns and rows begin, and how long they are: drawn, and in the picture.
    struct Band
    {
        int start, length, sourceStart, sourceLength;
    };
    const auto bandsOf = [] (int start, int length, int corner, int sourceLength, int sourceCorner)
    {
        // Corners keep their length and the middle takes the rest. For a width of 100 and a
        // picture 30 wide with corners of 10, columns 0-10, 10-90 and 90-100 come from pixels
        // 0-10, 10-20 and 20-30.
        return std::array<Band, 3>{
            Band{ start, corner, 0, sourceCorner },
            Band{ start + corner, length - 2 * corner, sourceCorner, sourceLength - 2 * sourceCorner },
            Band{ start + length - corner, corner, sourceLength - sourceCorner, sourceCorner },
        };
    };
    const auto columns = bandsOf (x, width, corners.width, image.getWidth(), corners.sourceWidth);
    const auto rows = bandsOf (y, height, corners.height, image.getHeight(), corners.sourceHeight);

    for (const auto& row : rows)
        for (const auto& column : columns)
            drawSlice (g, image, { column.start, row.start, column.length, row.length },
                       { column.sourceStart, row.sourceStart, column.sourceLength, row.sourceLength });
}

void Rack_Images::DrawCached9SliceImage (juce::Graphics& g, const juce::String& id, const juce::Image& image,
                                         int x, int y, int width, int height, bool retina, float opacity)
{
    if (sRackImages == nullptr || width <= 0 || height <= 0)
        return;

    // The image itself isn't part of the key, so an id must stand for the same picture each time.
    // The opacity just tells the entries apart: the image must already have it.
    auto& [pictures, order] = sRackImages->store->nineSlices[{ GetNameHash (id), retina, opacity }];
    const Size size (width, height);
    auto& picture = pictures[size];
    if (picture.isNull())
    {
        // The sixth size pushes out the one that was drawn first, even if it was used a moment
        // ago. The new size isn't in order yet, so it can't be the one erased, and the map keeps
        // the reference to its picture valid.
        if (order.size() == keptSizes)
        {
            pictures.erase (order.front());
            order.pop_front();
        }

        const int scale = retina ? 2 : 1;
        // With retina, 50 by 20 becomes a picture of 100 by 40 pixels. Its coordinates are then
        // the picture's own pixels, so the slices are drawn without retina, and the line at the
        // end brings the result back to 50 by 20.
        picture = pictureOf (width * scale, height * scale,
                             [&] (juce::Graphics& into)
                             { Draw9SliceImage (into, image, 0, 0, width * scale, height * scale, false); });
        order.push_back (size);
    }

    DrawImageWithin (g, picture, x, y, width, height, juce::RectanglePlacement::stretchToFit);
}

void Rack_Images::DrawCached9SliceImageWithID (juce::Graphics& g, const juce::String& name, int x, int y,
                                               int width, int height, bool retina, float opacity)
{
    // The lookup already applies the opacity; passing it on keeps the paler result apart from the
    // full one.
    if (const auto* image = GetNamedImage (name, opacity))
        DrawCached9SliceImage (g, name, *image, x, y, width, height, retina, opacity);
}

void Rack_Images::DrawFinished9SliceImage (juce::Graphics& g, const std::string& name,
                                           const juce::Image& image, juce::Rectangle<int> area, bool retina,
                                           const juce::BorderSize<int>* insets)
{
    // Outside the clip nothing would be seen, so no picture is made and no size is noted.
    if (! g.clipRegionIntersects (area))
        return;

    const int width = area.getWidth(), height = area.getHeight();
    const auto exactScale = g.getInternalContext().getPhysicalPixelScaleFactor();
    // At 1.5 this gives 2, and the difference of 0.5 leads to direct drawing below; at 2 the
    // picture gets twice the pixels in each direction.
    const int scale = juce::roundToInt (exactScale);

    // On a screen scale between two whole numbers a finished picture would be drawn blurred.
    if (sRackImages == nullptr || name.empty() || std::abs (exactScale - static_cast<float> (scale)) > 0.001f)
    {
        Draw9SliceImage (g, image, area.getX(), area.getY(), width, height, retina, insets);
        return;
    }

    auto& store = *sRackImages->store;
    // Left and top are enough for the key, since cornersOf uses no other insets.
    const std::array corner{ insets != nullptr ? insets->getLeft() : 0,
                             insets != nullptr ? insets->getTop() : 0 };
    const FinishedKey key{ name, width, height, scale, retina, corner };
    auto picture = store.finished.Find (key);
    if (picture == nullptr)
    {
        // Until the size is worth a picture, the slices are drawn straight to the target.
        if (! store.isWorthKeeping (key))
        {
            Draw9SliceImage (g, image, area.getX(), area.getY(), width, height, retina, insets);
            return;
        }

        picture = std::make_shared<FinishedPicture> (
            pictureOf (width * scale, height * scale,
                       [&] (juce::Graphics& into)
                       {
                           // The transform lets the slices be laid out in the same units as in
                           // direct drawing, so the corners come out alike, but with the screen's
                           // pixels.
                           into.addTransform (juce::AffineTransform::scale (static_cast<float> (scale)));
                           Draw9SliceImage (into, image, 0, 0, width, height, retina, insets);
                       }),
            scale);
        store.finished.Add (key, picture);
    }
    // The shared pointer keeps the picture alive for this drawing, whatever the cache does with
    // its entry.
    picture->draw (g, area.getPosition());
}
