/*
 * Builds a skin on disk that lasts as long as the object. The constructor makes the folder below
 * HOME, points ZTK_INSTALL_SUPPORT at its parent and writes the records; pictures are added beside
 * them, and the destructor unsets the variable. That variable belongs to the whole process, so two
 * of these must not live at once.
 */
#pragma once

#include "support/PrivateHome.h"
#include "ZTToolkit.h"

/** A skin of the test's own, in the folder where the programs look for the installed one. */
class SkinFolder
{
public:
    explicit SkinFolder (const juce::String& text = "{}")
    {
        folder.createDirectory();
        ::setenv ("ZTK_INSTALL_SUPPORT", folder.getParentDirectory().getFullPathName().toRawUTF8(), 1);
        folder.getChildFile ("LookAndFeel.txt").replaceWithText (text);
    }

    ~SkinFolder() { ::unsetenv ("ZTK_INSTALL_SUPPORT"); }

    /** A picture whose pixels tell where they were. */
    juce::Image addPicture (const juce::String& name, int width, int height,
                            juce::Image::PixelFormat format = juce::Image::ARGB) const
    {
        juce::Image image (format, width, height, true);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                image.setPixelAt (x, y, colourAt (x, y));
        add (name, image);
        return image;
    }

    void add (const juce::String& name, const juce::Image& image) const
    {
        const auto file = folder.getChildFile (name);
        /* This also makes missing parent folders, as "more/key.png" needs. The stream below
           appends to what a file holds, so a name should be added once. */
        file.create();
        juce::FileOutputStream stream (file);
        juce::PNGImageFormat().writeImageToStream (image, stream);
    }

    static juce::Colour colourAt (int x, int y)
    {
        /* The casts wrap at 256, so places are distinct within 256 by 256. At 4, 23 the colour is
           4, 23, 251. */
        return { static_cast<juce::uint8> (x), static_cast<juce::uint8> (y),
                 static_cast<juce::uint8> (255 - x) };
    }

private:
    /* Must stay declared before folder: members are made in that order, and folder reads HOME when
       it is made. */
    const PrivateHome home;

public:
    const juce::File folder =
        juce::File (juce::String (std::getenv ("HOME"))).getChildFile ("install/LookAndFeel");
};
