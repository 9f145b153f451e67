// How the console draws windows: their title bars, buttons and borders, and call-out boxes.

#include "look/ZTReadingOrder.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_Window.h"

namespace
{
// Compared for equality, so a bar of 21 or 23 pixels gets the larger font and the normal button
// records.
constexpr int smallTitleBar = 22;

bool showsConsolePage (juce::DocumentWindow& window)
{
    const auto* ours = dynamic_cast<Rack_Window*> (&window);
    return ours != nullptr && ours->GetPage() == kPageVidurev;
}
} // namespace

// Paints the background, then the icon and the title as one block, which is centred in the whole
// bar or starts at the left of the title's room. The plain fill is used only without a record; a
// record whose picture is missing paints nothing.
void Rack_LookAndFeel::drawDocumentWindowTitleBar (juce::DocumentWindow& window, juce::Graphics& g, int width,
                                                   int height, int titleSpaceX, int titleSpaceWidth,
                                                   const juce::Image* icon, bool drawTitleTextOnLeft)
{
    if (const auto* record = Rack_LookAndFeelMgr::Get()->GetBackgroundInfo ("Title-Bar"))
    {
        if (auto* image = record->GetImage (1.0f))
            Rack_Painter::Get().Draw9SliceImage (g, record->img.toStdString(), *image, 0, 0, width, height,
                                                 record->retna);
    }
    else
    {
        g.fillAll (getColor (14));
    }

    const auto title = window.getName();
    const auto font = getFont (height == smallTitleBar ? 4 : 5, 1);

    // The icon keeps its proportions and gets 8 pixels of air. In a bar of 22 pixels it is 18
    // high, so a square icon takes 18 + 8 = 26 across. Windows that don't show the console's page
    // get no icon.
    const int iconHeight = height - 4;
    const int iconWidth = icon != nullptr && icon->isValid() && showsConsolePage (window)
                              ? iconHeight * icon->getWidth() / icon->getHeight() + 8
                              : 0;
    int textWidth = juce::jmin (titleSpaceWidth, font.getStringWidth (title) + iconWidth);
    int x = drawTitleTextOnLeft ? titleSpaceX : juce::jmax (titleSpaceX, (width - textWidth) / 2);
    // Centring ignores the buttons, so the block is pushed back into its room. With a bar of 400,
    // a block of 126 and room from 10 to 210, the centred 137 becomes 84. The block is never wider
    // than the room, so this can't move it left of titleSpaceX.
    x = juce::jmin (x, titleSpaceX + titleSpaceWidth - textWidth);

    if (iconWidth > 0)
    {
        Rack_Images::DrawImageWithin (g, *icon, x, (height - iconHeight) / 2, iconWidth, iconHeight,
                                      juce::RectanglePlacement::centred);
        x += iconWidth;
        textWidth -= iconWidth;
    }

    if (title.isEmpty())
        return;

    g.setFont (font);
    g.setColour (getColor (38));
    g.drawText (ZTReadingOrder::cutToFit (title, font, (float) textWidth), x, 0, textWidth, height,
                juce::Justification::centredLeft, true);
}

// The window that asks for the button takes ownership of it. The record set here is provisional,
// since positionDocumentWindowButtons picks another by the height of the bar.
juce::Button* Rack_LookAndFeel::createDocumentWindowButton (int buttonType)
{
    auto* button = new Rack_TextButton ({}, nullptr);
    for (const auto& [type, record] :
         { std::pair (juce::DocumentWindow::minimiseButton, "Window-Min-Button"),
           std::pair (juce::DocumentWindow::maximiseButton, "Window-Max-Button"),
           std::pair (juce::DocumentWindow::closeButton, "Window-Close-Button") })
        if (buttonType == type)
            button->SetButtonInfoID (record);
    return button;
}

// Places the buttons one by one from the outer edge inwards, with each record's x as the gap
// before its button. On the right of a bar of 400, an x of 4 and a width of 20 give 400 - 4 - 20 =
// 376, and the next button is measured from there.
void Rack_LookAndFeel::positionDocumentWindowButtons (juce::DocumentWindow&, int titleBarX, int,
                                                      int titleBarWidth, int titleBarHeight,
                                                      juce::Button* minimise, juce::Button* maximise,
                                                      juce::Button* close, bool onLeft)
{
    const juce::String prefix = titleBarHeight == smallTitleBar ? "Small-Window-Button-" : "Window-Button-";
    int edge = onLeft ? titleBarX : titleBarX + titleBarWidth;

    const auto place = [&] (juce::Button* button, const char* kind)
    {
        // Also leaves here for null, which stands for a button that the window doesn't have.
        auto* ours = dynamic_cast<Rack_Button*> (button);
        if (ours == nullptr)
            return;

        ours->SetButtonInfoID (prefix + kind);
        const auto* record = ours->GetButtonInfo();
        if (record == nullptr || ! ours->isVisible())
        {
            // The toolkit ends the title's room at the last button, also at one that can't be seen.
            ours->setBounds (onLeft ? titleBarX : titleBarX + titleBarWidth, 0, 0, 0);
            return;
        }

        const auto& place = record->boundsBackground;
        const int x = onLeft ? edge + place.getX() : edge - place.getX() - place.getWidth();
        ours->setBounds (place.withX (x));
        // Moves only for a button that was placed, so a hidden one leaves no gap.
        edge = onLeft ? ours->getRight() : x;
    };

    // Close is outermost on both sides. From left to right this gives close, min, max on the left,
    // but min, max, close on the right.
    place (close, "Close");
    if (onLeft)
        place (minimise, "Min");
    place (maximise, "Max");
    if (! onLeft)
        place (minimise, "Min");
}

// This and the next two overrides are empty so that no default grip, background or border is
// painted.
void Rack_LookAndFeel::drawCornerResizer (juce::Graphics&, int, int, bool, bool) {}
void Rack_LookAndFeel::fillResizableWindowBackground (juce::Graphics&, int, int, const juce::BorderSize<int>&,
                                                      juce::ResizableWindow&)
{
}
void Rack_LookAndFeel::drawResizableWindowBorder (juce::Graphics&, int, int, const juce::BorderSize<int>&,
                                                  juce::ResizableWindow&)
{
}

// Ignores the outline it is given, and with it the arrow, and draws a plain rounded box. A box of
// 200 by 100 gets a panel of 168 by 68.
void Rack_LookAndFeel::drawCallOutBoxBackground (juce::CallOutBox& box, juce::Graphics& g, const juce::Path&,
                                                 juce::Image&)
{
    const auto area = box.getLocalBounds().reduced (16).toFloat();
    g.setColour (juce::Colour::greyLevel (0.23f).withAlpha (0.9f));
    g.fillRoundedRectangle (area, 8.0f);
    g.setColour (juce::Colours::white.withAlpha (0.8f));
    g.drawRoundedRectangle (area, 8.0f, 2.0f);
}
