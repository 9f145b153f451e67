#pragma once

#include "ZTToolkit.h"

namespace juce
{
/** One picture that holds equal frames, side by side or one above the other. */
class Filmstrip : public ReferenceCountedObject
{
public:
    using Ptr = ReferenceCountedObjectPtr<Filmstrip>;

    enum FilmStripOrientation
    {
        sideBySide,
        stacked
    };

    Filmstrip() = default;

    /** The data must outlive the strip. */
    Filmstrip (const void* data, int size, int frameWidth, int frameHeight);

    virtual void releaseImage() {}

    /** Each finds the picture; one that can't be found leaves the earlier one. */
    void setImageBuf (const void* data, int size);
    void setImageFileName (const String&);
    void setImageResourceID (int);

    /** The size of a frame, from which layout and number of the frames follow. */
    void setSize (int frameWidth, int frameHeight);

    /** Takes the layout as it is given. */
    void setFilmStripImage (const Image&, FilmStripOrientation, int numFrames);

    int getNumFrames() const { return numFrames; }
    const Image& getImage() const { return image; }

    /** A picture of its own. */
    Image getFrame (int index) const;

    /** Draws a frame unscaled at (x, y); -1 centres it. Without a picture it draws a placeholder with the file's name. */
    void drawFrameAt (Graphics&, int index, int x, int y, int width, int height) const;

private:
    void autoSetup();
    void autoCalcFrames();
    Rectangle<int> frameArea (int index) const;
    void drawPlaceholder (Graphics&, int width, int height) const;

    String fileName;
    int resourceId = 0;
    const void* imageData = nullptr;
    int imageDataSize = 0;
    Image image;
    FilmStripOrientation orientation = sideBySide;
    int numFrames = 0, frameWidth = 0, frameHeight = 0;

    JUCE_DECLARE_NON_COPYABLE (Filmstrip)
};
} // namespace juce
