#include "look/ImageStripButton.h"

namespace juce
{
void ImageStripButton::SetButtonStatesFilmstrip (Filmstrip::Ptr newStrip)
{
    strip = std::move (newStrip);
    lookCode = 0;
    for (size_t i = 0; i < frames.size(); ++i)
        frames[i] = strip != nullptr ? strip->getFrame (static_cast<int> (i)) : Image();

    SetUpImages (isOver(), getToggleState());
}

void ImageStripButton::CleanUp()
{
    strip = nullptr;
    lookCode = 0;
}

void ImageStripButton::paintButton (Graphics& g, bool isMouseOver, bool isButtonDown)
{
    SetUpImages (isMouseOver, isButtonDown);
    ImageButton::paintButton (g, isMouseOver, isButtonDown);
}

void ImageStripButton::SetUpImages (bool, bool isPressed)
{
    const int state = ! getToggleState() ? 2 : isPressed ? 6 : 4;
    const int code = isEnabled() ? state - 1 : state;
    if (std::exchange (lookCode, code) == code)
        return;

    // The toolkit shows the "down" picture while the button is on, too.
    const size_t down = state == 6 ? 2 : state == 2 && getClickingTogglesState() ? 1 : 3;
    const auto shade =
        isEnabled() ? Colours::transparentBlack : Colours::black.withAlpha (static_cast<uint8> (96));
    setImages (false, false, true, frames[0], 1.0f, shade, {}, 0.78f, shade, frames[down], 1.0f, shade, 0.0f);
}
} // namespace juce
