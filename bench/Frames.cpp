// How long a window on a graphics card keeps the program waiting for a frame: when meters move, and when all is painted.
// The processor plays the card, on a display that nobody sees.

#include "paint/Rack_FastPaintManager.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_OpenGLCachedImageForRackContent.h"
#include "paint/Rack_OpenGLComponent.h"
#include "paint/Rack_OpenGLPainter.h"
#include "paint/Rack_PaintHooks.h"
#include "support/HiddenDisplay.h"

namespace
{
// 400 keys in 25 columns make 16 rows of 40 pixels, which end at 640, just where the meters begin.
constexpr int keys = 400, meters = 64, columns = 25, keySize = 50;

void drawStretched (juce::Graphics& g, const char* name, juce::Image* image, juce::Rectangle<int> area,
                    unsigned batch)
{
    if (image != nullptr)
        Rack_Painter::Get().Draw9SliceImage (g, name, *image, area.getX(), area.getY(), area.getWidth(),
                                             area.getHeight(), true, 1.0f, nullptr, false, batch);
}

struct Meter : Rack_FastPaintComponent
{
    // Tells whether the meter has something new to paint. While moving, the level goes on by 7 and
    // wraps within the height of 150: 147 is followed by 4.
    bool CacheFastPaintData() override
    {
        level = (level + 7) % 150;
        return isMoving;
    }

    void paint (juce::Graphics& g) override
    {
        const auto* record = Rack_LookAndFeelMgr::Get()->GetMeterInfo ("Mono-Input-Meter");
        drawStretched (g, "ground", record->GetBackgroundImage(), getLocalBounds(), 3);
        // Moves only the upper edge, so the bar stands on the bottom: level 0 fills the meter, 149
        // leaves one pixel.
        drawStretched (g, "content", record->GetContentImage(), getLocalBounds().withTop (level), 4);
    }

    int level = 0;
    // Shared by all meters, so that main starts them together once the window has settled.
    static inline bool isMoving = false;
};

struct Content : juce::Component
{
    Content()
    {
        setOpaque (true);
        for (int i = 0; i < meters; ++i)
        {
            addAndMakeVisible (all[static_cast<size_t> (i)]);
            all[static_cast<size_t> (i)].setBounds (i * 19, 640, 12, 150);
        }
    }

    void paint (juce::Graphics& g) override
    {
        // Root takes this mark back after the frame and sorts its time by it.
        wasPainted = true;
        g.fillAll (juce::Colours::black);
        auto* image = Rack_LookAndFeelMgr::Get()->GetButtonInfo ("Switch")->GetImgOff();
        // Fills row by row: key 27 is in column 2 of row 1, at 100, 40.
        for (int i = 0; i < keys; ++i)
            drawStretched (g, "key", image, { i % columns * keySize, i / columns * 40, keySize, 40 }, 0);
    }

    std::array<Meter, meters> all;
    bool wasPainted = false;
};

/** Notes when a frame begins: the content is the first thing that it paints. */
struct Kept : Rack_OpenGLCachedImageForRackContent
{
    using Rack_OpenGLCachedImageForRackContent::Rack_OpenGLCachedImageForRackContent;

    void paint (juce::Graphics& g) override
    {
        // Noted before the base paints, so that its work counts as part of the frame.
        begun = juce::Time::getMillisecondCounterHiRes();
        Rack_OpenGLCachedImageForRackContent::paint (g);
    }

    double begun = 0;
};

struct Root : Rack_OpenGLComponent, Rack_PaintHooks
{
    Root()
    {
        addAndMakeVisible (content);
        // The content owns the image from here on, and kept() relies on its being this type.
        content.setCachedComponentImage (new Kept (content));
        // Comes after the content was added, so that resized() gives it the whole area of 1250 by
        // 800.
        setSize (columns * keySize, 800);
    }

    void resized() override { content.setBounds (getLocalBounds()); }
    bool wantsFastPaint() const override { return true; }

    bool fastPaint (juce::Graphics& g) override
    {
        // Paints the components that report a change into the kept image, without a full paint of
        // the content.
        return kept().PaintInFastPaintContext (
            g,
            [this] (juce::Graphics& into) {
                return Rack_FastPaintManager::GetInstance()->FastPaintComponents (into,
                                                                                  getTopLevelComponent());
            });
    }

    void paintCachedOpenGLImage (juce::Graphics& g) override
    {
        kept().BlitImage (g, true);
        // The clock is read after the image has been blitted, so the time covers painting and
        // blitting. The mark is the index, 0 for meters only and 1 for a painted content, and is
        // cleared for the next frame.
        times[std::exchange (content.wasPainted, false)].push_back (juce::Time::getMillisecondCounterHiRes()
                                                                    - kept().begun);
    }

    Kept& kept() { return dynamic_cast<Kept&> (*content.getCachedComponentImage()); }

    Content content;
    std::vector<double>
        times[2]; ///< while the message manager's lock was held, by whether the content was painted
};

void run (int milliseconds) { juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds); }

double median (std::vector<double> times)
{
    if (times.empty())
        return 0;

    std::nth_element (times.begin(), times.begin() + static_cast<int> (times.size() / 2), times.end());
    return times[times.size() / 2];
}
} // namespace

int main()
{
    // Only programs of their own forgive the display its complaints.
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    juce::ScopedJuceInitialiser_GUI toolkit;
    ::setenv ("ZT_NO_OPENGL", "0", 1);
    if (! HiddenDisplay::get().isRunning())
    {
        std::printf ("There is no display here.\n");
        return 0;
    }

    Rack_Images::initialize();
    Rack_LookAndFeelMgr::Get()->Initialize();
    // The painter and the manager must exist before the window is made, as its painting uses both.
    ZTSingleton<Rack_Painter>::SetInstance (std::make_shared<Rack_OpenGLPainter>());
    Rack_FastPaintManager::CreateInstance();
    {
        // Declared before the window, which shows it without owning it, so the window is destroyed
        // first. The braces end both before the manager and the painter are deleted.
        Root root;
        juce::DocumentWindow window ("Frames", juce::Colours::black, 0);
        window.setUsingNativeTitleBar (true);
        window.setContentNonOwned (&root, true);
        window.setVisible (true);
        // Gives the window time to appear and to get its OpenGL context, which is checked next.
        run (3000);
        if (root.GetOpenGLContext() == nullptr)
        {
            std::printf ("no OpenGL here\n");
            return 1;
        }

        Meter::isMoving = true;
        // Asks for a full paint every 50 ms, for three seconds in all; frames in between, with
        // only the meters moving, go to the other list.
        for (int i = 0; i < 60; ++i)
        {
            run (50);
            root.content.repaint();
        }

        const auto moving = median (root.times[false]), whole = median (root.times[true]);
        std::printf ("64 meters move   %6.2f ms\nall is painted   %6.2f ms\nmeters / all     %6.3f\n", moving,
                     whole, moving / whole);
    }
    Rack_FastPaintManager::DeleteInstance();
    ZTSingleton<Rack_Painter>::DeleteInstance();
    return 0;
}
