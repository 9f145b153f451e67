#include "paint/sheet/ZTContactSheet.h"

#include "paint/builtin/ZTBuiltIn.h"
#include "paint/skin/ZTSkin.h"
#include "paint/ZTFiles.h"
#include "paint/ZTTypefaces.h"

namespace
{
constexpr int sheetWidth = 1800, gap = 14, labelHeight = 14;

struct Shown
{
    juce::String name;
    std::vector<juce::Image> pictures; ///< at twice their drawn size
    int width = 0, height = 0;
};

/** Long strips of frames are shown by a few of them. */
std::vector<juce::Image> framesOf (const ZTSkinRecord& record, const juce::Image& film)
{
    const int high = record.get ("frame-height"), count = film.getHeight() / juce::jmax (1, high);
    std::vector<juce::Image> frames;
    for (const float place : { 0.0f, 0.2f, 0.5f, 0.75f, 1.0f })
        frames.push_back (film.getClippedImage (
            { 0, high * juce::roundToInt (place * (float) (count - 1)), film.getWidth(), high }));
    return frames;
}

juce::Colour colourOf (const ZTSkinRecord& record, const char* key)
{
    const auto parts = juce::StringArray::fromTokens (record.get (key).toString(), ",", {});
    const auto channel = [&] (int i) { return (juce::uint8) parts[i].getIntValue(); };
    return { channel (0), channel (1), channel (2) };
}

/** A word in the record's own size and colour. */
void addText (const ZTSkinRecord& record, ZTCanvas& canvas, bool on)
{
    const float size = record.get ("font-size");
    if (size > 0 && canvas.area.getWidth() > size * 2.6f)
        ZTPaint::lettering (canvas.g, canvas.area, "TEXT", size,
                            colourOf (record, on ? "font-color-on" : "font-color-off"));
}

Shown shown (const ZTSkinRecord& record)
{
    Shown result{ record.name, {}, 0, 0 };
    for (const auto& picture : record.pictures)
    {
        ZTCanvas canvas (picture.size.width, picture.size.height);
        picture.paint (canvas);
        if (picture.key == "img-film")
        {
            for (const auto& frame : framesOf (record, canvas.image()))
                result.pictures.push_back (frame);
            continue;
        }
        if (picture.key == "img" || picture.key.startsWith ("img-o"))
            addText (record, canvas, picture.key.startsWith ("img-on"));
        result.pictures.push_back (canvas.image());
    }

    if (record.pictures.empty())
    {
        ZTCanvas canvas (60, 26);
        addText (record, canvas, false);
        if (record.get ("font-size").isVoid() && ! record.get ("color-outline").isVoid())
        {
            canvas.g.setColour (colourOf (record, "color-outline"));
            canvas.g.drawRoundedRectangle (canvas.area.reduced (2), record.get ("outline-corner"),
                                           record.get ("outline-thickness"));
        }
        result.pictures.push_back (canvas.image());
    }

    for (const auto& picture : result.pictures)
    {
        result.width += picture.getWidth() / 2 + 4;
        result.height = juce::jmax (result.height, picture.getHeight() / 2);
    }
    return result;
}

/** Puts the records beside and below one another; with graphics, paints them. Answers the height. */
int layOut (const std::vector<Shown>& all, juce::Graphics* g)
{
    const auto font = ZTTypefaces::regular (11);
    int x = gap, y = gap, rowHeight = 0;
    for (const auto& each : all)
    {
        const int width = juce::jmax (each.width, font.getStringWidth (each.name) + 4);
        if (x + width > sheetWidth - gap)
        {
            x = gap;
            y += rowHeight + gap;
            rowHeight = 0;
        }
        if (g != nullptr)
        {
            g->setFont (font);
            g->setColour (ZTPalette::colour (ZTRole::text));
            g->drawSingleLineText (each.name, x, y + 10);
            int left = x;
            for (const auto& picture : each.pictures)
            {
                g->drawImage (picture, left, y + labelHeight, picture.getWidth() / 2, picture.getHeight() / 2,
                              0, 0, picture.getWidth(), picture.getHeight());
                left += picture.getWidth() / 2 + 4;
            }
        }
        x += width + gap;
        rowHeight = juce::jmax (rowHeight, each.height + labelHeight);
    }
    return y + rowHeight + gap;
}

/** What is compiled in, in the pixels of its files. */
std::vector<Shown> shown (const ZTBuiltIn::Files& files)
{
    std::vector<Shown> all;
    for (const auto& file : files)
        if (const auto drawable =
                juce::Drawable::createFromImageData (file.data.getData(), file.data.getSize()))
        {
            const auto size = drawable->getDrawableBounds().getSmallestIntegerContainer();
            ZTCanvas canvas ((float) juce::jmin (size.getRight(), 700),
                             (float) juce::jmin (size.getBottom(), 180));
            drawable->draw (canvas.g, 1);
            all.push_back ({ file.name,
                             { canvas.image() },
                             canvas.image().getWidth() / 2,
                             canvas.image().getHeight() / 2 });
        }
    return all;
}

bool writeSheet (const juce::File& folder, const juce::String& name, const std::vector<Shown>& all)
{
    ZTCanvas sheet (sheetWidth, (float) layOut (all, nullptr), 1);
    sheet.g.fillAll (ZTPalette::colour (ZTRole::strip));
    sheet.g.setImageResamplingQuality (juce::Graphics::highResamplingQuality);
    layOut (all, &sheet.g);

    const auto& image = sheet.image();
    auto grey = image.createCopy();
    grey.desaturate();
    return ZTFiles::writePicture (folder.getChildFile (name + ".png"), image)
           && ZTFiles::writePicture (folder.getChildFile (name + "-grey.png"), grey)
           && ZTFiles::writePicture (folder.getChildFile (name + "-half.png"),
                                     image.rescaled (image.getWidth() / 2, image.getHeight() / 2));
}
} // namespace

bool ZTContactSheet::write (const juce::File& folder)
{
    std::vector<Shown> all;
    for (const auto& section : ZTSkin::sections)
        for (const auto& record : section.records())
            all.push_back (shown (record));
    bool good = writeSheet (folder, "Skin", all);

    constexpr std::pair<const char*, ZTBuiltIn::Files (*)()> builtIn[] = {
        { "Console", ZTBuiltIn::console },
        { "Toolkit", ZTBuiltIn::toolkit },
        { "RecallPlugIn", ZTBuiltIn::recallPlugIn },
        { "PlugInBar", ZTBuiltIn::plugInBar }
    };
    for (const auto& [name, files] : builtIn)
        good = writeSheet (folder, name, shown (files())) && good;
    return good;
}
