#pragma once

/** How large the desktop wants its windows, for programs that have windows of their own: in a recording program the scale is
    the host's. */
namespace ZTDesktopScale
{
/** What a desktop says; 0 where it says nothing. */
struct Settings
{
    int windowFactor = 0;    ///< "Gdk/WindowScalingFactor"
    int unscaledDpi = 0;     ///< "Gdk/UnscaledDPI", in 1024ths
    int fontDpi = 0;         ///< "Xft/DPI", in 1024ths
    double resourcesDpi = 0; ///< "Xft.dpi" of the X resources
    double screenDpi = 0;    ///< how fine the screen is; counts only where nothing else is said
};

/** From 1 to 4, in quarters. No larger than a screen with so many lines of pixels has room for that height. */
double choose (const Settings&, int linesOfScreen, int neededHeight);

/** To be called before the first window, with the height that the program can't do without. */
void apply (int neededHeight);
} // namespace ZTDesktopScale
