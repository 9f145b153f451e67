/*
 * Checks what the skin's pictures look like once loaded and painted: which names are found, how
 * opacity and slicing turn out, where background plates land and how film frames are cut. Painting
 * tests draw into an off-screen image through drawn() and then read single pixels, or compare two
 * results with differingPixels(). Tests that load by name first make a SkinFolder, which writes
 * the files and says where they are, and then call Rack_Images::initialize(), before which lookups
 * give null. The plates also need Rack_LookAndFeelMgr, initialised after the pictures.
 */
#include "look/SkinFolder.h"
#include "paint/Rack_Background.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"

#include <gtest/gtest.h>

namespace
{
// The image starts out fully transparent, so the alpha of a pixel tells afterwards whether
// anything was painted there. Returning it is cheap, as a juce::Image is a counted handle to its
// pixels.
template <typename Draw>
juce::Image drawn (int width, int height, Draw&& draw)
{
    juce::Image image (juce::Image::ARGB, width, height, true);
    juce::Graphics g (image);
    draw (g);
    return image;
}

/** The toolkit's edges vary a little with their place. */
int differingPixels (const juce::Image& a, const juce::Image& b, int tolerance = 2)
{
    // Both bytes are promoted to int before the subtraction, so 3 - 5 gives -2 and not 254.
    const auto differ = [tolerance] (juce::uint8 x, juce::uint8 y) { return std::abs (x - y) > tolerance; };
    int count = 0;
    // The size of the first picture rules: what the second has beyond it is not looked at.
    for (int y = 0; y < a.getHeight(); ++y)
        for (int x = 0; x < a.getWidth(); ++x)
        {
            const auto p = a.getPixelAt (x, y), q = b.getPixelAt (x, y);
            // The whole condition adds 0 or 1, so a pixel counts once however many of its channels
            // differ.
            count += differ (p.getAlpha(), q.getAlpha()) || differ (p.getRed(), q.getRed())
                     || differ (p.getGreen(), q.getGreen()) || differ (p.getBlue(), q.getBlue());
        }
    return count;
}

TEST (Pictures, NamesOfTheSkinStayInItsFolder)
{
    const SkinFolder skin;
    skin.addPicture ("key.png", 4, 4);
    skin.addPicture ("more/key.png", 4, 4);
    // This file really exists, beside the skin's folder, so a null for it below means that the
    // name was refused and not that nothing was there.
    skin.addPicture ("../outside.png", 4, 4);
    skin.folder.getChildFile ("broken.png").replaceWithText ("\x89PNG");
    skin.addPicture ("half.png", 90, 90);
    juce::MemoryBlock half;
    skin.folder.getChildFile ("half.png").loadFileAsData (half);
    // The cut leaves the PNG header whole, so the failure shows only when the pixel data run out.
    skin.folder.getChildFile ("half.png").replaceWithData (half.getData(), half.getSize() / 2);
    EXPECT_EQ (Rack_Images::GetNamedImage ("key.png", 1.0f), nullptr) << "nothing has begun";
    Rack_Images::initialize();

    const auto outside = skin.folder.getSiblingFile ("outside.png").getFullPathName();
    // Besides the three spoilt or missing files, these are an empty name, three ways out of the
    // folder (relative, absolute, and through a subfolder that exists) and the name of a folder.
    for (const auto& name :
         { juce::String(), juce::String ("../outside.png"), outside, juce::String ("more/../../outside.png"),
           juce::String ("broken.png"), juce::String ("half.png"), juce::String ("missing.png"),
           juce::String ("more") })
    {
        EXPECT_EQ (Rack_Images::GetNamedImage (name, 1.0f), nullptr) << name;
        // Asking again after preparing shows that preparation opens no way round the checks of the
        // lookup.
        Rack_Images::PrepareNamedImage (name);
        EXPECT_EQ (Rack_Images::GetNamedImage (name, 1.0f), nullptr) << name;
    }
    // The loop has already asked for this name in vain; that failure must not be remembered.
    skin.addPicture ("missing.png", 4, 4);
    EXPECT_NE (Rack_Images::GetNamedImage ("missing.png", 1.0f), nullptr)
        << "a missing file is looked for again";

    Rack_Images::PrepareNamedImage ("more/key.png");
    const auto* key = Rack_Images::GetNamedImage ("more/key.png", 1.0f);
    EXPECT_NE (key, nullptr);
    skin.folder.getChildFile ("more/key.png").deleteFile();
    // The pointers are compared, not the pixels: with its file gone, the picture can come only
    // from what was kept, and callers may hold on to the same object.
    EXPECT_EQ (Rack_Images::GetNamedImage ("more/key.png", 1.0f), key) << "one that is loaded is not";
}

TEST (Pictures, DisabledControlsLookDisabled)
{
    const SkinFolder skin;
    // An RGB picture has no alpha channel of its own, so the dimmed one needs a format that has.
    skin.addPicture ("opaque.png", 4, 4, juce::Image::RGB);
    Rack_Images::initialize();

    // 0.2 of 255 is 51.
    EXPECT_EQ (Rack_Images::GetNamedImage ("opaque.png", 0.2f)->getPixelAt (1, 1).getAlpha(), 51);
    EXPECT_EQ (Rack_Images::GetNamedImage ("opaque.png", 1.0f)->getPixelAt (1, 1).getAlpha(), 255);
    // Anything kept under the painted name would otherwise mix up the dimmed picture and the full
    // one.
    EXPECT_NE (Rack_Images::GetPaintedName ("opaque.png", 0.2f),
               Rack_Images::GetPaintedName ("opaque.png", 1.0f));
}

// The numbers are fixed here so that a change to the hash cannot go unnoticed. The second name is
// a single character beyond ASCII, which pins down how such text is hashed.
TEST (Pictures, CachesKnowNamesByTheirNumber)
{
    EXPECT_EQ (Rack_Images::GetNameHash ("Fader.png"), 0xF56465977327C512u);
    EXPECT_EQ (Rack_Images::GetNameHash (juce::String::fromUTF8 ("\xc3\xa9")), 0x080D7307B4CC3001u);
}

/** The corners are told by the size of the flat parts at the upper left: each quarter of the picture has a colour. */
TEST (Pictures, CornersKeepTheirSize)
{
    // BorderSize takes top, left, bottom, right: the first has a corner 5 wide and 7 high, the
    // second has a left border but no top.
    const juce::BorderSize<int> borders (7, 5, 3, 3), halfBorders (0, 6, 0, 0);
    const struct
    {
        const char* what;
        // The source is measured in its own pixels, the drawn size and the expected corner in
        // units of the target; at double resolution two source pixels make one unit.
        int width, height, drawnWidth, drawnHeight;
        bool retina;
        const juce::BorderSize<int>* borders;
        // Without borders, a corner is a third of the picture or of the drawn area, whichever is
        // smaller. 90 by 30 at double resolution offers 15 by 5, but an area of 30 by 12 has room
        // for 10 by 4 only, so 20 by 8 source pixels are used.
        int cornerWidth, cornerHeight;
    } cases[] = {
        { "thirds", 90, 30, 300, 40, false, nullptr, 30, 10 },
        { "larger than needed, at double resolution", 90, 30, 30, 12, true, nullptr, 10, 4 },
        { "the same", 160, 80, 60, 40, true, nullptr, 20, 13 },
        { "wider than needed", 192, 100, 96, 18, true, nullptr, 32, 6 },
        { "borders", 90, 30, 300, 40, false, &borders, 5, 7 },
        { "borders without a top count for nothing", 90, 30, 300, 40, false, &halfBorders, 30, 10 },
    };
    for (const auto& c : cases)
    {
        // What lies in the middle third is transparent, so an opaque corner ends where its slice does.
        const int scale = c.retina ? 2 : 1;
        juce::Image source (juce::Image::ARGB, c.width, c.height, true);
        source.clear ({ c.cornerWidth * scale, c.cornerHeight * scale }, juce::Colours::white);

        const auto result = drawn (c.drawnWidth, c.drawnHeight,
                                   [&] (juce::Graphics& g) {
                                       Rack_Images::Draw9SliceImage (g, source, 0, 0, c.drawnWidth,
                                                                     c.drawnHeight, c.retina, c.borders);
                                   });
        int width = 0, height = 0;
        // Pixels outside an image read as transparent, so both walks end even if a whole edge is
        // opaque.
        while (result.getPixelAt (width, 0).getAlpha() == 255)
            ++width;
        while (result.getPixelAt (0, height).getAlpha() == 255)
            ++height;
        EXPECT_EQ (width, c.cornerWidth) << c.what;
        EXPECT_EQ (height, c.cornerHeight) << c.what;
    }
}

// A part of one colour may be filled instead of scaled, and must then blend exactly as the
// toolkit's own scaling does. The low alphas are where rounding would show first.
TEST (Pictures, PlainPartsAreFilledWithTheirOwnPixels)
{
    for (const juce::uint32 colour :
         { 0xff102030u, 0xcc3f7fb1u, 0x80ffffffu, 0x33010203u, 0x01ff0000u, 0x00000000u })
    {
        juce::Image source (juce::Image::ARGB, 9, 9, true);
        source.clear (source.getBounds(), juce::Colour (colour));
        const auto onGrey = [] (auto&& draw)
        {
            return drawn (40, 30,
                          [&] (juce::Graphics& g)
                          {
                              g.fillAll (juce::Colours::grey);
                              // Pictures are drawn with the opacity of the context, so it is set
                              // to full for both ways.
                              g.setOpacity (1.0f);
                              draw (g);
                          });
        };
        const auto filled = onGrey ([&] (auto&g)
                                    { Rack_Images::Draw9SliceImage (g, source, 0, 0, 40, 30, false); }),
                   scaled = onGrey ([&] (auto&g) { g.drawImage (source, 0, 0, 40, 30, 0, 0, 9, 9); });
        // The first point lies in the upper left corner slice, which is 3 by 3, the second in the
        // stretched middle.
        for (const auto place : { juce::Point<int> (1, 1), juce::Point<int> (20, 15) })
            EXPECT_EQ (filled.getPixelAt (place.x, place.y), scaled.getPixelAt (place.x, place.y))
                << std::hex << colour;
    }
}

TEST (Pictures, StripesAreFilledWithThePixelsOfAScaledPicture)
{
    // Each row has one grey, so slices are plain from left to right but not from top to bottom.
    juce::Image source (juce::Image::ARGB, 30, 30, true);
    for (int y = 0; y < 30; ++y)
        source.clear ({ 0, y, 30, 1 }, juce::Colour::greyLevel ((float) y / 30.0f));

    for (const float scale : { 1.0f, 1.5f, 2.0f })
    {
        const auto draw = [scale] (const juce::Image& picture)
        {
            return drawn (400, 320,
                          [&] (juce::Graphics& g)
                          {
                              // At 1.5 the origin 3, 5 falls on 4.5, 7.5, so edges between pixels
                              // are covered too. At 2 the drawing ends at 366 by 300, still inside
                              // the image.
                              g.addTransform (juce::AffineTransform::scale (scale));
                              Rack_Images::Draw9SliceImage (g, picture, 3, 5, 180, 145, false);
                          });
        };
        const auto scaled = draw (source.convertedToFormat (juce::Image::RGB)); // which is never filled
        EXPECT_EQ (differingPixels (draw (source), scaled, 1), 0) << scale;
    }
}

TEST (Pictures, WhatThePainterKeepsHasTheSamePixels)
{
    const SkinFolder skin;
    // The file is written before the two changes below, so key.png and this image differ. Both
    // drawings are given the image, and its pixels are the ones that must appear.
    auto source = skin.addPicture ("key.png", 80, 60);
    source.clear ({ 0, 0, 80, 4 }, juce::Colour (0x40808080)); // a pale edge, and a corner that is none
    source.clear ({ 76, 56, 4, 4 });
    Rack_Images::initialize();

    for (const float scale : { 1.0f, 1.5f, 2.0f })
        for (int time = 0; time < 2; ++time)
        {
            const auto draw = [&] (auto&& drawKey)
            {
                return drawn (200, 200,
                              [&] (juce::Graphics& g)
                              {
                                  g.addTransform (juce::AffineTransform::scale (scale));
                                  g.setOrigin (3, 5);
                                  drawKey (g);
                              });
            };
            const auto direct = draw ([&] (juce::Graphics& g)
                                      { Rack_Images::Draw9SliceImage (g, source, 2, 4, 70, 50, true); });
            const auto painted =
                draw ([&] (juce::Graphics& g)
                      { Rack_Painter::Get().Draw9SliceImage (g, "key.png", source, 2, 4, 70, 50, true); });
            EXPECT_EQ (differingPixels (direct, painted), 0) << scale << ", time " << time;
        }
}

TEST (Pictures, PlatesLieInTheMiddleOrFillTheirArea)
{
    const SkinFolder skin (R"({ "Backgrounds": {
        "Fixed": { "width": 100, "height": 40, "img": "plate.png" },
        "Stretched": { "width": 100, "height": 40, "img": "plate.png", "stretch": true },
        "Low": { "width": 100, "img": "plate.png" } } })");
    // The plate is half as large as its records say, so a covered area of 100 by 40 shows that the
    // record's size counts.
    juce::Image plate (juce::Image::RGB, 50, 20, false);
    plate.clear (plate.getBounds(), juce::Colours::white);
    skin.add ("plate.png", plate);
    Rack_Images::initialize();
    Rack_LookAndFeelMgr::Get()->Initialize();

    // The odd sizes make the centring round down: (301 - 100) / 2 gives 100 and (61 - 40) / 2
    // gives 10.
    const juce::Rectangle<int> area (301, 61);
    const struct
    {
        const char* record;
        // A record without a height fills the area as a stretched one does; an unknown or empty
        // name paints nothing, which leaves empty bounds.
        juce::Rectangle<int> covered;
    } cases[] = { { "Fixed", { 100, 10, 100, 40 } },
                  { "Stretched", area },
                  { "Low", area },
                  { "Unknown", {} },
                  { "", {} } };
    for (const auto& c : cases)
    {
        const auto result =
            drawn (area.getWidth(), area.getHeight(),
                   [&] (juce::Graphics& g) { Rack_Background (c.record).PaintBackground (g, area, 1.0f); });
        juce::RectangleList<int> covered;
        // Only pixels more than half opaque count, so a soft edge does not widen the result.
        for (int y = 0; y < area.getHeight(); ++y)
            for (int x = 0; x < area.getWidth(); ++x)
                if (result.getPixelAt (x, y).getAlpha() > 127)
                    covered.addWithoutMerging ({ x, y, 1, 1 });
        EXPECT_EQ (covered.getBounds(), c.covered) << c.record;
    }
}

TEST (Pictures, FramesAreCutFromTheirFilm)
{
    const SkinFolder skin;
    skin.addPicture ("film.png", 10, 40);
    Rack_Images::initialize();

    // Frames count from 0 and lie one below the other: number 2 at height 10 takes rows 20 to 29,
    // so its pixel 4, 3 is the film's 4, 23.
    const auto* third = Rack_Images::GetFilmImage ("film.png", 2, 10);
    ASSERT_NE (third, nullptr);
    EXPECT_EQ (third->getBounds(), juce::Rectangle<int> (10, 10));
    EXPECT_EQ (third->getPixelAt (4, 3), SkinFolder::colourAt (4, 23));
    // A frame height of zero gives null, as a missing film does.
    EXPECT_EQ (Rack_Images::GetFilmImage ("film.png", 2, 0), nullptr);
    EXPECT_EQ (Rack_Images::GetFilmImage ("none.png", 2, 10), nullptr);
}
} // namespace
