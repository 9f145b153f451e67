// How long a name in a new script holds up the console: with its typeface still unread, and afterwards.

#include "Figures.h"
#include "look/ZTKLookAndFeel.h"

namespace
{
/** Paints a name as a strip does. */
void paint (const char* name)
{
    juce::Image image (juce::Image::RGB, 96, 40, false);
    juce::Graphics g (image);
    g.setFont ({ "Helvetica Neue", 13.0f, juce::Font::bold });
    g.drawText (juce::String::fromUTF8 (name), image.getBounds(), juce::Justification::centred);
}
} // namespace

int main()
{
    // The look and the first paint come before the median, so what the program does only once for
    // a Western name is not part of the usual figure.
    const juce::ScopedJuceInitialiser_GUI toolkit;
    ZTKLookAndFeel look;
    look.install();
    paint ("Lead Vocal");
    const double usual = medianOf (100, [] { paint ("Lead Vocal"); });
    // One picture at 60 a second, about 16.7 ms.
    const double frame = 1000.0 / 60;

    const struct
    {
        const char *script, *first, *second;
    } names[] = {
        { "Hebrew", "\u05d2\u05d9\u05d8\u05e8\u05d4", "\u05e7\u05d5\u05dc \u05e8\u05d0\u05e9\u05d9" },
        { "Arabic", "\u063a\u064a\u062a\u0627\u0631", "\u0635\u0648\u062a \u0631\u0626\u064a\u0633\u064a" },
        { "Thai", "\u0e01\u0e35\u0e15\u0e32\u0e23\u0e4c",
          "\u0e40\u0e2a\u0e35\u0e22\u0e07\u0e23\u0e49\u0e2d\u0e07" },
        { "Korean", "\uae30\ud0c0", "\ubcf4\uceec \ub9ac\ub4dc" },
        { "Japanese", "\u30ae\u30bf\u30fc", "\u30dc\u30fc\u30ab\u30eb" },
        { "a drum", "\U0001f941", "\U0001f3b8" },
    };
    for (const auto& name : names)
    {
        // Timed on its own rather than as a median: a script can meet its unread typeface only
        // once in a run. The rows therefore depend on their order, and no earlier step may paint
        // in these scripts.
        report (std::string ("first name, ") + name.script, timeOf ([&] { paint (name.first); }), "ms",
                "frame", frame, "its typeface is read");
        // A different name in the same script, so the typeface is known but the text itself is
        // new.
        report (std::string ("next name, ") + name.script, timeOf ([&] { paint (name.second); }), "ms",
                "frame", frame, "below 1");
    }
    report ("Western name", usual, "ms", "frame", frame, "far below 1");
    // The toolkit must let go of the look before it is destroyed at the end of main, ahead of the
    // toolkit.
    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
}
