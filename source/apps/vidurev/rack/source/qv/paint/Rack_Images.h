#pragma once

#include "paint/Rack_Resources.h"
#include "ZTToolkit.h"

/** The console's pictures: those that are built in (Rack_Resources) and those of the skin's folder.

    Everything answers null, or draws nothing, before initialize() and for a picture that isn't there. Pictures at full
    opacity stay, so their pointers may be kept until the program shuts down; paler copies and stretched slides are for
    use at once.
*/
class Rack_Images : public juce::DeletedAtShutdown
{
public:
    /** Later calls do nothing. */
    static void initialize();

    ~Rack_Images() override;

    /** Pictures that are built in. */
    static juce::Drawable* getDrawable (const void* resource);
    static juce::Image* getImage (const void* resource, float opacity);

    /** One of `count` equal slides that lie side by side, or one above the other in a picture that is taller than
        wide. */
    static juce::Image* getSlide (const void* resource, int count, int index);
    static juce::Image* getStretchedSlide (const void* resource, int count, int index, int width, int height);

    /** The length of a resource in bytes; 0 for a pointer that is none. */
    static int getSize (const void* resource);

    /** A picture of the skin by its path in the skin's folder. */
    static juce::Image* GetNamedImage (const juce::String& name, float opacity);

    /** Has another thread read a picture that will soon be painted. A film takes as long as painting a window. */
    static void PrepareNamedImage (const juce::String& name);

    /** One frame of a film in the skin's folder. */
    static juce::Image* GetFilmImage (const juce::String& name, int index, int frameHeight);

    /** The name under which the painter knows a picture at an opacity. */
    static std::string GetPaintedName (const juce::String& name, float opacity);

    static void DrawImage (juce::Graphics&, const juce::Image&, int x, int y, int width, int height,
                           int sourceX, int sourceY, int sourceWidth, int sourceHeight);
    static void DrawImageWithin (juce::Graphics&, const juce::Image&, int x, int y, int width, int height,
                                 juce::RectanglePlacement);

    /** Draws one frame of a film through the painter: straight from the film, or from a picture of its own. */
    static void DrawFilmImage (juce::Graphics&, const juce::String& name, juce::Image* film,
                               bool fromWholeFilm, int index, int frameHeight, int x, int y, int width,
                               int height, unsigned batch);

    /** Stretches a picture so that its corners keep their size. */
    static void Draw9SliceImage (juce::Graphics&, const juce::Image&, int x, int y, int width, int height,
                                 bool retina, const juce::BorderSize<int>* insets = nullptr);

    /** The same, but the result is kept for the next time. */
    static void DrawCached9SliceImage (juce::Graphics&, const juce::String& id, const juce::Image&, int x,
                                       int y, int width, int height, bool retina, float opacity);
    static void DrawCached9SliceImageWithID (juce::Graphics&, const juce::String& name, int x, int y,
                                             int width, int height, bool retina, float opacity);

    /** What the painter draws in software: the pixels of Draw9SliceImage(), without its cost for a size that has been
        drawn before. */
    static void DrawFinished9SliceImage (juce::Graphics&, const std::string& name, const juce::Image&,
                                         juce::Rectangle<int> area, bool retina,
                                         const juce::BorderSize<int>* insets);

    /** The number that stands for a picture's name in caches. */
    static juce::uint64 GetNameHash (const juce::String& name);

private:
    struct Store;

    Rack_Images();

    std::unique_ptr<Store> store;

    static Rack_Images* sRackImages;

    JUCE_DECLARE_NON_COPYABLE (Rack_Images)
};
