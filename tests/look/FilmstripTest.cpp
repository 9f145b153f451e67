/*
 * Checks how a strip of pictures is divided into frames, drawn, and handed to a button. The test
 * picture takes the colour of each pixel from its position, so a colour found later tells which
 * place of the strip it came from.
 */
#include "look/Filmstrip.h"
#include "look/ImageStripButton.h"
#include "look/SkinFolder.h"

#include <gtest/gtest.h>

namespace
{
juce::Image picture (int width, int height)
{
    juce::Image image (juce::Image::ARGB, width, height, true);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.setPixelAt (x, y, SkinFolder::colourAt (x, y));
    return image;
}

TEST (Filmstrip, FindsItsFrames)
{
    const struct
    {
        int width, height, frameWidth, frameHeight, frames;
    } cases[] = {
        { 40, 160, 40, 40, 4 }, { 160, 40, 40, 40, 4 }, { 40, 160, 40, 0, 1 }, { 40, 40, 100, 40, 1 }
    };
    for (const auto& c : cases)
    {
        // Frames are counted along the longer side: 160 / 40 = 4 either way. No frame height, or a
        // frame wider than the picture, gives one.
        juce::Filmstrip strip;
        strip.setFilmStripImage (picture (c.width, c.height), juce::Filmstrip::stacked, 0);
        strip.setSize (c.frameWidth, c.frameHeight);
        EXPECT_EQ (strip.getNumFrames(), c.frames) << c.width << " x " << c.height;
    }
}

TEST (Filmstrip, DrawsFramesUnscaledInTheMiddle)
{
    juce::Filmstrip strip;
    strip.setFilmStripImage (picture (40, 160), juce::Filmstrip::stacked, 0);
    strip.setSize (40, 40);

    juce::Image canvas (juce::Image::ARGB, 60, 60, true);
    juce::Graphics g (canvas);
    // The -1 asks for the middle, (60 - 40) / 2 = 10, so columns 10 to 49 are filled; y = 0 is
    // taken as it is. Frame 2 begins at row 80 of the strip.
    strip.drawFrameAt (g, 2, -1, 0, 60, 60);
    EXPECT_EQ (canvas.getPixelAt (9, 5).getAlpha(), 0);
    EXPECT_EQ (canvas.getPixelAt (10, 0), SkinFolder::colourAt (0, 80));
    EXPECT_EQ (canvas.getPixelAt (49, 39), SkinFolder::colourAt (39, 119));
    EXPECT_EQ (canvas.getPixelAt (50, 5).getAlpha(), 0);
}

TEST (Filmstrip, AButtonMayGetItsStripAgain)
{
    const juce::Filmstrip::Ptr strip = new juce::Filmstrip();
    strip->setFilmStripImage (picture (40, 160), juce::Filmstrip::stacked, 4);
    strip->setSize (40, 40);

    juce::ImageStripButton button ("TALK");
    button.SetButtonStatesFilmstrip (strip);
    button.SetButtonStatesFilmstrip (strip);
    EXPECT_EQ (button.getNormalImage().getPixelAt (3, 4), SkinFolder::colourAt (3, 4));
    EXPECT_EQ (button.getDownImage().getPixelAt (3, 4), SkinFolder::colourAt (3, 124)) << "it doesn't toggle";

    button.setClickingTogglesState (true);
    button.CleanUp();
    button.SetButtonStatesFilmstrip (strip);
    // A toggling button takes frame 1, from row 40, for its pressed state; before, it was frame 3,
    // from row 120.
    EXPECT_EQ (button.getDownImage().getPixelAt (3, 4), SkinFolder::colourAt (3, 44));
    EXPECT_EQ (strip->getReferenceCount(), 2);
}
} // namespace
