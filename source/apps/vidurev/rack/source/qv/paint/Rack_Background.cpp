/*
 * Paints a component's plate from a record that is looked up by its ID on first use and then kept.
 * The plate goes below the children and the outline above them, and the plate is left out where an
 * opaque component in front covers all that is to be repainted. Without a record nothing is
 * painted and the getters return neutral values, so callers need no check of their own except for
 * GetImage(), which can return null.
 */
#include "paint/Rack_Background.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"

namespace
{
/** Scales a whole picture to this size, in the middle of the area. */
void drawCentred (juce::Graphics& g, const juce::String& name, float opacity, const juce::Image& image,
                  juce::Rectangle<int> area, int width, int height)
{
    // Both sizes are halved before subtracting: an area 101 wide and a picture 41 wide give an
    // offset of 50 - 20 = 30. A picture larger than the area gets a negative offset and juts out
    // on both sides.
    Rack_Painter::Get().DrawImage (g, g.getClipBounds(), Rack_Images::GetPaintedName (name, opacity), image,
                                   area.getX() + area.getWidth() / 2 - width / 2,
                                   area.getY() + area.getHeight() / 2 - height / 2, width, height, 0, 0,
                                   image.getWidth(), image.getHeight());
}
/** Whether an opaque component in there hides the whole area. */
bool isHiddenBy (const juce::Component& component, juce::Rectangle<int> area)
{
    // False is the cautious answer, since it merely costs some painting. The area is in the
    // coordinates of the component's parent, as its bounds are, and a transform would make those
    // bounds the wrong thing to compare.
    if (! component.isVisible() || component.isTransformed() || component.getAlpha() < 1.0f
        || ! component.getBounds().contains (area))
        return false;
    if (component.isOpaque())
        return true;

    // Children are placed relative to this component, so the area moves along: x = 30 in a
    // component at 20 becomes 10. One child has to cover all of it; two that do so together don't
    // count.
    const auto inside = area - component.getPosition();
    const auto& children = component.getChildren();
    return std::any_of (children.begin(), children.end(),
                        [&] (const auto* child) { return isHiddenBy (*child, inside); });
}

/** The toolkit finds out for opaque neighbours, but not for what lies inside of others: a strip's plate would be painted
    under each meter that moves. */
bool isHiddenByNeighbours (const juce::Component& plate, juce::Rectangle<int> area)
{
    const auto* parent = plate.getParentComponent();
    if (parent == nullptr)
        return false;

    const auto inParent = area + plate.getPosition();
    // Later children lie in front. The loop runs from the frontmost one down and stops at the
    // plate, since what lies behind cannot hide it.
    for (int i = parent->getNumChildComponents(); --i >= 0 && parent->getChildComponent (i) != &plate;)
        if (isHiddenBy (*parent->getChildComponent (i), inParent))
            return true;
    return false;
}
} // namespace

Rack_Background::Rack_Background (const juce::String& recordId) : infoId (recordId) {}

// Children that are still attached are deleted here, so they have to come from new. A child that
// is a member of a derived class has detached itself by now.
Rack_Background::~Rack_Background() { deleteAllChildren(); }

void Rack_Background::SetBackgroundInfoID (const juce::String& newId)
{
    if (infoId == newId)
        return;

    infoId = newId;
    // Makes the next GetBackgroundInfo() look up the new ID; otherwise the old record would stay
    // in use.
    info = nullptr;
    repaint();
}

Rack_BackgroundInfo* Rack_Background::GetBackgroundInfo() const
{
    // Only a record that was found is kept: after a null the next call asks again. An empty ID is
    // not looked up.
    if (info == nullptr && infoId.isNotEmpty())
        info = Rack_LookAndFeelMgr::Get()->GetBackgroundInfo (infoId);

    return info;
}

void Rack_Background::SetShowOutline (bool shouldShow)
{
    if (std::exchange (showOutline, shouldShow) != shouldShow)
        repaint();
}

void Rack_Background::paint (juce::Graphics& g)
{
    // Tests only the part to be repainted, so a plate that is visible elsewhere can still be
    // skipped here.
    if (! isHiddenByNeighbours (*this, g.getClipBounds()))
        PaintBackground (g, getLocalBounds(), 1.0f);
}

void Rack_Background::paintOverChildren (juce::Graphics& g)
{
    if (showOutline)
        PaintOutline (g, getLocalBounds());
}

void Rack_Background::PaintBackground (juce::Graphics& g, juce::Rectangle<int> area, float opacity)
{
    const auto* record = GetBackgroundInfo();
    if (record == nullptr)
        return;

    if (auto* image = record->GetImage (opacity))
    {
        // A fixed size needs both dimensions. A record of 40 by 40 without stretch stands at an
        // offset of 30, 10 in an area of 100 by 60; if either dimension is 0, or with stretch, the
        // picture fills the 100 by 60 in nine slices.
        if (! record->stretch && record->width != 0 && record->height != 0)
            drawCentred (g, record->img, opacity, *image, area, record->width, record->height);
        else if (! area.isEmpty())
            Rack_Painter::Get().Draw9SliceImage (g, Rack_Images::GetPaintedName (record->img, opacity),
                                                 *image, area.getX(), area.getY(), area.getWidth(),
                                                 area.getHeight(), record->retna);
    }

    // Comes second to lie on top, keeps its own size even when the plate stretches, and is drawn
    // even if there is no main image.
    if (const auto* overlay = record->GetOverlayImage (opacity))
        drawCentred (g, record->imgOverlay, opacity, *overlay, area, record->widthOverlay,
                     record->heightOverlay);
}

void Rack_Background::PaintOutline (juce::Graphics& g, juce::Rectangle<int> area)
{
    if (const auto* record = GetBackgroundInfo())
        record->PaintOutline (g, area);
}

void Rack_Background::FillOutline (juce::Graphics& g, juce::Rectangle<int> area, juce::Colour colour)
{
    if (const auto* record = GetBackgroundInfo())
        record->FillOutline (g, area, colour);
}

int Rack_Background::GetInfoWidth() const
{
    const auto* record = GetBackgroundInfo();
    return record != nullptr ? record->width : 0;
}

int Rack_Background::GetInfoHeight() const
{
    const auto* record = GetBackgroundInfo();
    return record != nullptr ? record->height : 0;
}

juce::Image* Rack_Background::GetImage() const
{
    const auto* record = GetBackgroundInfo();
    return record != nullptr ? record->GetImage (1.0f) : nullptr;
}

// Without a record this is JUCE's default colour, transparent black.
juce::Colour Rack_Background::GetOutlineColor() const
{
    const auto* record = GetBackgroundInfo();
    return record != nullptr ? record->colorOutline : juce::Colour();
}

juce::BorderSize<int> Rack_Background::GetBackgroundInset() const
{
    const auto* record = GetBackgroundInfo();
    return record != nullptr ? record->insetBackground : juce::BorderSize<int>();
}

juce::BorderSize<int> Rack_Background::GetOutlineInset() const
{
    const auto* record = GetBackgroundInfo();
    return record != nullptr ? record->insetOutline : juce::BorderSize<int>();
}

float Rack_Background::GetOutlineCorner() const
{
    const auto* record = GetBackgroundInfo();
    return record != nullptr ? record->outlineCorner : 0.0f;
}

float Rack_Background::GetOutlineThickness() const
{
    const auto* record = GetBackgroundInfo();
    return record != nullptr ? record->outlineThickness : 0.0f;
}
