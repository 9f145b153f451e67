#include "paint/skin/ZTPlugInIcons.h"

#include "paint/ZTFiles.h"
#include "paint/ZTPaint.h"

using ZTPalette::colour;

/** A small panel with three knobs. */
bool ZTPlugInIcons::write (const juce::File& folder)
{
    constexpr float places[] = { 0.3f, 0.5f, 0.7f };
    ZTCanvas canvas (72, 30);
    const auto panel = canvas.area.withSizeKeepingCentre (48, 22);
    ZTPaint::plate (canvas.g, panel, colour (ZTRole::readout), ZTPaint::wellCorner, ZTPaint::Height::level);
    for (int i = 0; i < 3; ++i)
    {
        const juce::Point<float> middle (panel.getCentreX() + 14.0f * (float) (i - 1), panel.getCentreY());
        canvas.g.setColour (colour (ZTRole::text));
        canvas.g.fillEllipse (juce::Rectangle<float> (10, 10).withCentre (middle));
        // Starts straight up and turns by the distance from 0.5: 0.3 gives -0.92 radians, to the
        // left, and 0.7 the same to the right. Its length of 4.4 stays within the knob's radius of
        // 5.
        const auto pointer = juce::Point<float> (0, -4.4f).rotatedAboutOrigin ((places[i] - 0.5f) * 4.6f);
        canvas.g.setColour (colour (ZTRole::readout));
        canvas.g.drawLine ({ middle, middle + pointer }, 1.5f);
    }
    return ZTFiles::writePicture (folder.getChildFile ("MissingImage.png"), canvas.image());
}
