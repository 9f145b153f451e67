#include "platform/app/ZTDesktopScale.h"

#include "platform/app/ToolkitDisplay.h"

namespace
{
/** A desktop of old calls this 100 %. */
constexpr double usualDpi = 96, parts = 1024;

/** Nobody has chosen a size on a plain window manager. Then a very fine screen shows things as large as an ordinary one does,
    and as much of them. */
double scaleOfScreen (double dpi, int lines)
{
    constexpr double ordinaryDpi = 110, ordinaryLines = 1080;
    constexpr double finest = 400; // televisions and projectors report proportions in place of their size
    return dpi > finest ? 1 : juce::jmin (dpi / ordinaryDpi, lines / ordinaryLines);
}

ZTDesktopScale::Settings read (::Display* display)
{
    ZTDesktopScale::Settings settings;
    if (const auto* desktop = juce::XWindowSystem::getInstance()->getXSettings())
    {
        const auto number = [desktop] (const char* name)
        {
            const auto setting = desktop->getSetting (name);
            return setting.isValid() ? setting.integerValue : 0;
        };
        settings.windowFactor = number ("Gdk/WindowScalingFactor");
        settings.unscaledDpi = number ("Gdk/UnscaledDPI");
        settings.fontDpi = number ("Xft/DPI");
    }
    if (const auto* dpi = ::XGetDefault (display, "Xft", "dpi"))
        settings.resourcesDpi = juce::String::fromUTF8 (dpi).getDoubleValue();
    return settings;
}
} // namespace

double ZTDesktopScale::choose (const Settings& desktop, int linesOfScreen, int neededHeight)
{
    double scale = 1;
    if (desktop.windowFactor > 0)
        scale = desktop.windowFactor * (desktop.unscaledDpi > 0 ? desktop.unscaledDpi / parts / usualDpi : 1);
    else if (desktop.fontDpi > 0)
        scale = desktop.fontDpi / parts / usualDpi;
    else if (desktop.resourcesDpi > 0)
        scale = desktop.resourcesDpi / usualDpi;
    else
        scale = scaleOfScreen (desktop.screenDpi, linesOfScreen);

    constexpr double steps = 4;
    const double largest = std::floor (linesOfScreen * steps / neededHeight) / steps;
    return juce::jlimit (1.0, juce::jlimit (1.0, 4.0, largest),
                         std::round (juce::jmin (scale, 4.0) * steps) / steps);
}

void ZTDesktopScale::apply (int neededHeight)
{
    auto* const display = ToolkitDisplay();
    const auto* monitor = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay();
    if (display == nullptr || monitor == nullptr)
        return;

    // The toolkit knows the whole factor, and monitors that have a scale of their own.
    auto& desktop = juce::Desktop::getInstance();
    auto settings = read (display);
    settings.screenDpi = monitor->dpi;
    const int lines = juce::roundToInt (monitor->userArea.getHeight() * monitor->scale);
    const double toolkits = monitor->scale / desktop.getGlobalScaleFactor();
    if (settings.windowFactor > 0 || toolkits == 1.0)
        desktop.setGlobalScaleFactor (static_cast<float> (choose (settings, lines, neededHeight) / toolkits));
}
