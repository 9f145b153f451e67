#pragma once

#include "look/Filmstrip.h"

namespace juce
{
/** A button whose looks are the first four frames of a film strip: off, pressed while off, pressed while on, on. */
class ImageStripButton : public ImageButton
{
public:
    explicit ImageStripButton (const String& name) : ImageButton (name) {}

    void SetButtonStatesFilmstrip (Filmstrip::Ptr);

    /** Lets the strip go; the button keeps the frames that it has. */
    void CleanUp();

    void paintButton (Graphics&, bool isMouseOver, bool isButtonDown) override;

protected:
    virtual void SetUpImages (bool isMouseOver, bool isPressed);

private:
    /** Which pictures are set: 2, 4 and 6 for off, on and pressed while on, 1 less while enabled. */
    int lookCode = 0;
    std::array<Image, 4> frames;
    Filmstrip::Ptr strip;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ImageStripButton)
};
} // namespace juce
