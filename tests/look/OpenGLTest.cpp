/*
 * Compares what the graphics card puts on the screen with what the processor draws, and counts how
 * much is painted for it. Geometry comes first and needs no display. For the rest a window holds a
 * Root, which has the context, and this a Content, whose cached image keeps what was painted,
 * while changed meters are drawn through fastPaint. Tests wait with comesToRest, then read the
 * screen with photograph. Content is declared before Root and Root before Window, so that they end
 * in the reverse order.
 */
#include "look/SkinFolder.h"
#include "paint/Rack_FastPaintManager.h"
#include "paint/Rack_OpenGLCachedImageForRackContent.h"
#include "paint/Rack_OpenGLComponent.h"
#include "paint/Rack_OpenGLPainter.h"
#include "paint/Rack_OpenGLRenderer.h"
#include "paint/Rack_PaintHooks.h"
#include "support/HiddenDisplay.h"

#include <gtest/gtest.h>

// Its macros have names that the test framework uses.
#include "platform/app/ToolkitDisplay.h"

namespace
{
using Rack_OpenGLUtils::ClipImageRects;
using Rack_OpenGLUtils::TransformCoordinates;

TEST (OpenGLGeometry, PicturesAreCutWithTheirSource)
{
    float x = -10, y = 0, w = 100, h = 100, sx = 0, sy = 0, sw = 200, sh = 200;
    // All eight numbers are changed in place. 10 of 100 columns lie left of the area, and the
    // source has 2 pixels for each, so it loses 20 of its 200. The result tells whether something
    // was cut, hence false the second time.
    EXPECT_TRUE (ClipImageRects ({ 0, 0, 100, 100 }, x, y, w, h, sx, sy, sw, sh));
    EXPECT_EQ (std::tuple (x, y, w, h), std::tuple (0.0f, 0.0f, 90.0f, 100.0f));
    EXPECT_EQ (std::tuple (sx, sy, sw, sh), std::tuple (20.0f, 0.0f, 180.0f, 200.0f));
    EXPECT_FALSE (ClipImageRects ({ 0, 0, 100, 100 }, x, y, w, h, sx, sy, sw, sh));

    y = -25, h = 100, sy = 100, sh = -100; // upside down
    // A negative height walks up the source: 25 rows less move its start from 100 to 75 and leave
    // -75.
    EXPECT_TRUE (ClipImageRects ({ 0, 0, 100, 100 }, x, y, w, h, sx, sy, sw, sh));
    EXPECT_EQ (std::tuple (sy, sh), std::tuple (75.0f, -75.0f));
}

TEST (OpenGLGeometry, PointsLieWhereTheirComponentDoes)
{
    for (const float scale : { 1.0f, 2.0f })
    {
        const TransformCoordinates to ({ 1248, 824 }, scale, juce::AffineTransform::scale (scale));
        // OpenGL's coordinates go from -1 to 1 with y upwards, so the top left corner is (-1, 1).
        // The size is given unscaled: at scale 2 the middle, 624, becomes 1248 of 2496 and is
        // still 0.
        EXPECT_EQ (to.normalised (0, 0), juce::Point<float> (-1, 1));
        EXPECT_EQ (to.normalised (624, 412), juce::Point<float> (0, 0));
    }
}

TEST (OpenGLGeometry, LongLinesAreDrawnInStripsThatMeet)
{
    using Strips = std::vector<std::pair<size_t, size_t>>;
    // The second strip begins with the last point of the first, 4095, or there would be a gap
    // between them; 4095 + 905 = 5000. A single point makes no line.
    EXPECT_EQ (Rack_OpenGLLineProgram::strips (5000, 4096), (Strips{ { 0, 4096 }, { 4095, 905 } }));
    EXPECT_EQ (Rack_OpenGLLineProgram::strips (4096, 4096), (Strips{ { 0, 4096 } }));
    EXPECT_TRUE (Rack_OpenGLLineProgram::strips (1, 4096).empty());
}

TEST (OpenGLGeometry, SlicesKeepTheirCorners)
{
    using Grid = Rack_OpenGL9SliceProgram::Grid;
    // A small target gives each corner a third, 40 / 3 = 13.3, and this takes just as many of the
    // 90 source pixels, so the corner is cut and not squeezed.
    const Grid small ({ 40, 40 }, 90, 90, false, nullptr);
    EXPECT_NEAR (small.x[1], 40 / 3.0, 1e-4);
    EXPECT_NEAR (small.u[1], 40 / 90.0 / 3, 1e-5);
    // With `true` two source pixels go to one unit: a third of 90 is 30, drawn 15 wide. Given
    // borders replace the third: 4 of 40 and 6 of 30, drawn 2 and 3 wide.
    const Grid large ({ 300, 300 }, 90, 90, true, nullptr);
    EXPECT_FLOAT_EQ (large.x[1], 15);
    EXPECT_FLOAT_EQ (large.u[1], 1 / 3.0f);
    const juce::BorderSize<int> borders (6, 4, 6, 4);
    const Grid bordered ({ 100, 50 }, 40, 30, true, &borders);
    EXPECT_EQ (std::pair (bordered.x[1], bordered.y[1]), std::pair (2.0f, 3.0f));
    EXPECT_EQ (std::pair (bordered.u[1], bordered.v[1]), std::pair (0.1f, 0.2f));

    Rack_OpenGL9SliceProgram::Mesh mesh;
    const TransformCoordinates to ({ 400, 400 }, 1, {});
    // 4 x 4 points, and 9 fields of two triangles: 9 x 6 = 54 indices. The area of 10 x 10 lies
    // within the first corner and needs 4 points; the one from x = 350 misses the 300 wide picture
    // and adds no draw.
    mesh.add (large, { 0, 0, 400, 400 }, to);
    EXPECT_EQ (std::pair (mesh.vertices.count, mesh.indices.count), std::pair (size_t (16), size_t (54)));
    mesh.add (large, { 0, 0, 10, 10 }, to);
    EXPECT_EQ (mesh.draws.back().vertices, 4u) << "one corner is left";
    mesh.add (large, { 350, 0, 10, 10 }, to);
    EXPECT_EQ (mesh.draws.size(), 2u);
}

//======================================================================================================================
struct Meter : Rack_FastPaintComponent
{
    // Says yes once for each change, so that drawing ends when nothing moves any more.
    bool CacheFastPaintData() override { return std::exchange (changed, false); }

    void paint (juce::Graphics& g) override
    {
        draw (g, ground, 60, 3);
        draw (g, light, level, 4);
    }

    /** On the card the lower batch lies below, whatever comes first. */
    void FastPaint (juce::Graphics& g) override
    {
        draw (g, light, level, 4);
        draw (g, ground, 60, 3);
    }

    void draw (juce::Graphics& g, const juce::Image& image, int height, unsigned batch) const
    {
        // The name is chosen by address: a copy of `light` would pass as "ground". The single
        // pixel is stretched over 20 x `height`.
        Rack_Painter::Get().DrawImage (g, g.getClipBounds(), &image == &light ? "light" : "ground", image, 0,
                                       0, 20, height, 0, 0, 1, 1, 1.0f, false, batch);
    }

    static juce::Image plain (juce::Colour colour)
    {
        juce::Image image (juce::Image::ARGB, 1, 1, true);
        image.setPixelAt (0, 0, colour);
        return image;
    }

    const juce::Image light = plain (juce::Colours::lime), ground = plain (juce::Colours::darkred);
    int level = 20;
    bool changed = false;
};

/** A picture that the toolkit draws, in the colour that a component begins with. */
struct Sign : juce::Component
{
    void paint (juce::Graphics& g) override { g.drawImage (image, getLocalBounds().toFloat()); }
    juce::Image image;
};

struct Content : juce::Component
{
    // The picture is kept by reference and must outlive the content. The children take other ways
    // to the screen: a meter on the fast path, a picture drawn by the toolkit, and a key at half
    // transparency, for which the toolkit opens a layer.
    explicit Content (juce::Image& picture) : key (picture)
    {
        setOpaque (true);
        addAndMakeVisible (meter);
        meter.setBounds (200, 20, 20, 60);
        addAndMakeVisible (sign);
        sign.image = picture;
        sign.setBounds (10, 60, 40, 30);
        addAndMakeVisible (faded);
        faded.setAlpha (0.5f);
        faded.setBounds (120, 100, 60, 40);
        faded.owner = this;
    }

    void drawKey (juce::Graphics& g, int width, int height)
    {
        Rack_Painter::Get().Draw9SliceImage (g, "key.png", key, 0, 0, width, height, true);
    }

    void paint (juce::Graphics& g) override
    {
        ++paints;
        g.fillAll (juce::Colour (43, 42, 44));
        g.setColour (juce::Colours::orange);
        g.fillRect (10, 10, 30, 30);
        // All that follows is relative to this point, also for paintMore. The key covers (60, 20)
        // to (110, 60) and the white bar begins at (70, 35), so painter and toolkit must keep the
        // order of their calls.
        g.setOrigin (60, 20);
        drawKey (g, 50, 40);
        g.setColour (juce::Colours::white);
        g.fillRect (10, 15, 20, 5); // above the key
        if (paintMore != nullptr)
            paintMore (g);
    }

    struct Faded : juce::Component
    {
        void paint (juce::Graphics& g) override { owner->drawKey (g, getWidth(), getHeight()); }
        Content* owner = nullptr;
    };

    juce::Image& key;
    std::function<void (juce::Graphics&)> paintMore;
    Sign sign;
    Meter meter;
    Faded faded;
    int paints = 0;
};

struct Root : Rack_OpenGLComponent, Rack_PaintHooks
{
    explicit Root (Content& c) : content (c)
    {
        addAndMakeVisible (content);
        content.setCachedComponentImage (new Rack_OpenGLCachedImageForRackContent (content));
    }

    // The content owns the image but lives longer than this, so it is taken off here, before the
    // OpenGL base goes.
    ~Root() override { content.setCachedComponentImage (nullptr); }

    void resized() override { content.setBounds (getLocalBounds()); }
    bool wantsFastPaint() const override { return true; }
    bool fastPaint (juce::Graphics& g) override
    {
        ++frames;
        return kept().PaintInFastPaintContext (
            g,
            [this] (juce::Graphics& into) {
                // The manager works by window, so it gets the top level component and not the
                // content.
                return Rack_FastPaintManager::GetInstance()->FastPaintComponents (into,
                                                                                  getTopLevelComponent());
            });
    }
    void paintCachedOpenGLImage (juce::Graphics& g) override { kept().BlitImage (g, true); }

    Rack_OpenGLCachedImageForRackContent& kept()
    {
        return dynamic_cast<Rack_OpenGLCachedImageForRackContent&> (*content.getCachedComponentImage());
    }

    Content& content;
    // Atomic, so that a test may read it whichever thread draws.
    std::atomic<int> frames{ 0 };
};

struct Window : juce::DocumentWindow
{
    explicit Window (juce::Component& root) : juce::DocumentWindow ("Console", juce::Colours::black, 0)
    {
        setUsingNativeTitleBar (true);
        setContentNonOwned (&root, false);
        setBounds (20, 20, 300, 200);
        setVisible (true);
    }
};

void settle (int milliseconds = 400)
{
    juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds);
}

/** Until the window has a context, has drawn and is at rest. False when it has none. */
bool comesToRest (const Root& root)
{
    // Waits up to 300 x 100 ms for a frame later than those already drawn, unless there is no
    // context to draw one.
    const int before = root.frames;
    for (int i = 0; i < 300 && root.frames == before && root.GetOpenGLContext() != nullptr; ++i)
        settle (100);
    // At rest means 2 s without a new frame. The -1 makes sure of one round, which also gives a
    // window without a context time to be painted. While something keeps moving this doesn't end.
    for (int seen = -1; seen != root.frames;)
    {
        seen = root.frames;
        settle (2000);
    }
    return root.GetOpenGLContext() != nullptr;
}

/** What the screen shows of a component. */
juce::Image photograph (const juce::Component& component)
{
    // Read from the root window, so anything that covers the component is in the picture too.
    // XSync first lets the server finish what was asked of it. The area has to lie within the
    // screen, or XGetImage fails.
    const auto area = component.getScreenBounds();
    auto* display = ToolkitDisplay();
    ::XSync (display, False);
    juce::Image picture (juce::Image::RGB, area.getWidth(), area.getHeight(), true);
    auto* image = ::XGetImage (display, DefaultRootWindow (display), area.getX(), area.getY(),
                               static_cast<unsigned> (area.getWidth()),
                               static_cast<unsigned> (area.getHeight()), AllPlanes, ZPixmap);
    if (image == nullptr)
        return {};

    for (int y = 0; y < area.getHeight(); ++y)
        for (int x = 0; x < area.getWidth(); ++x)
            picture.setPixelAt (
                x, y, juce::Colour (static_cast<juce::uint32> (XGetPixel (image, x, y)) | 0xff000000u));
    XDestroyImage (image);
    return picture;
}

int differingPixels (const juce::Image& a, const juce::Image& b)
{
    int count = 0;
    for (int y = 0; y < a.getHeight(); ++y)
        for (int x = 0; x < a.getWidth(); ++x)
        {
            const auto p = a.getPixelAt (x, y), q = b.getPixelAt (x, y);
            count += std::abs (p.getRed() - q.getRed()) > 8 || std::abs (p.getGreen() - q.getGreen()) > 8
                     || std::abs (p.getBlue() - q.getBlue()) > 8;
        }
    return count;
}

// Set by the first test of the fixture, even a skipped one, and never cleared, as the leak check
// comes when the process ends.
bool cardWasUsed = false;
} // namespace

/** Drivers and the toolkit keep some memory when a context ends. */
extern "C" int __lsan_is_turned_off() { return cardWasUsed; }

namespace
{
class OpenGL : public testing::Test
{
protected:
    void SetUp() override
    {
        ::setenv ("ZT_NO_OPENGL", "0", 1);
        cardWasUsed = true;
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";

        Rack_Images::initialize();
        // Shared by the whole process: Rack_Painter::Get hands out this painter until TearDown.
        // Root uses the manager's instance without checking it, so that must exist before the
        // first frame.
        ZTSingleton<Rack_Painter>::SetInstance (std::make_shared<Rack_OpenGLPainter>());
        Rack_FastPaintManager::CreateInstance();
        key = juce::Image (juce::Image::ARGB, 80, 60, true);
        juce::Graphics g (key);
        g.setColour (juce::Colours::steelblue);
        g.fillRoundedRectangle (4, 4, 72, 52, 12);
    }

    void TearDown() override
    {
        // The windows of the test body are gone by now. This runs after a skipped test too.
        Rack_FastPaintManager::DeleteInstance();
        ZTSingleton<Rack_Painter>::DeleteInstance();
    }

    juce::Image key;
};

TEST_F (OpenGL, TheCardDrawsTheSamePictureAsTheProcessor)
{
    juce::Image pictures[2];
    for (const bool withCard : { false, true })
    {
        Content content (key);
        Root root (content);
        if (! withCard)
            root.DisableOpenGL();
        Window window (root);
        // comesToRest stands first, as the window without the card has to be waited for as well.
        if (! comesToRest (root) && withCard)
            GTEST_SKIP() << "no OpenGL here";
        EXPECT_EQ (root.frames > 0, withCard);
        pictures[withCard] = photograph (root);
        if (const char* folder = std::getenv ("ZT_PICTURES"))
        {
            const auto file = juce::File (folder).getChildFile (withCard ? "card.png" : "processor.png");
            // FileOutputStream would append to a file that is already there.
            file.deleteFile();
            juce::FileOutputStream stream (file);
            juce::PNGImageFormat().writeImageToStream (pictures[withCard], stream);
        }
    }
    EXPECT_EQ (pictures[0].getPixelAt (70, 30), juce::Colours::steelblue);
    EXPECT_LT (differingPixels (pictures[0], pictures[1]), 40) << "but for the edges of keys";
}

TEST_F (OpenGL, AMovingMeterPaintsNothingElseAndThenNothingRuns)
{
    Content content (key);
    Root root (content);
    Window window (root);
    if (! comesToRest (root))
        GTEST_SKIP() << "no OpenGL here";

    const int paints = content.paints;
    int frames = root.frames;
    content.meter.changed = true;
    // The light now covers rows 0 to 49. The pixel looked at below, y = 60, is row 40 of a meter
    // that begins at y = 20: dark at level 20, lit at 50.
    content.meter.level = 50;
    comesToRest (root);
    EXPECT_GT (root.frames, frames);
    EXPECT_LE (root.frames, frames + 4) << "a slow card may draw fewer";
    EXPECT_EQ (content.paints, paints);
    EXPECT_EQ (photograph (root).getPixelAt (210, 60), juce::Colours::lime);

    frames = root.frames;
    content.repaint();
    comesToRest (root);
    EXPECT_GT (root.frames, frames);
    EXPECT_LE (root.frames, frames + 4) << "a slow card may draw fewer";
    EXPECT_EQ (content.paints, paints + 1);
}

TEST_F (OpenGL, AWindowComesBackAsItWas)
{
    Content content (key);
    Root root (content);
    Window window (root);
    if (! comesToRest (root))
        GTEST_SKIP() << "no OpenGL here";
    const auto before = photograph (root);

    window.setVisible (false);
    settle();
    window.setVisible (true);
    comesToRest (root);
    EXPECT_LT (differingPixels (photograph (root), before), 5);

    window.setSize (340, 220);
    comesToRest (root);
    EXPECT_EQ (photograph (root).getPixelAt (20, 20), juce::Colours::orange);

    // A plug-in's page is drawn without it, and the page after that has it again.
    root.DisableOpenGL();
    settle();
    EXPECT_EQ (photograph (root).getPixelAt (20, 20), juce::Colours::orange);
    root.EnableOpenGL();
    comesToRest (root);
    EXPECT_EQ (photograph (root).getPixelAt (20, 20), juce::Colours::orange);
}
TEST_F (OpenGL, AWindowForWhichTheCardHasNoRoomIsDrawnWithoutIt)
{
    Content content (key), other (key);
    // `second` is never put into a window; it shows that the refusal concerns one component only.
    Root root (content), second (other);
    Window window (root);
    if (! comesToRest (root))
        GTEST_SKIP() << "no OpenGL here";

    Rack_OpenGLComponent::GetCurrentRenderer (root.GetOpenGLContext())->GiveUp();
    settle (1000);
    EXPECT_EQ (root.GetOpenGLContext(), nullptr);
    EXPECT_EQ (photograph (root).getPixelAt (20, 20), juce::Colours::orange);
    root.EnableOpenGL();
    EXPECT_EQ (root.GetOpenGLContext(), nullptr) << "it would only be refused again";
    EXPECT_NE (second.GetOpenGLContext(), nullptr) << "others have theirs";
}

/** One thread draws all windows, and waits for the message thread to paint them. */
TEST_F (OpenGL, AWindowClosesWhileAnotherOneMoves)
{
    Content moving (key);
    Root root (moving);
    Window window (root);
    if (! comesToRest (root))
        GTEST_SKIP() << "no OpenGL here";

    struct Motion : juce::Timer
    {
        explicit Motion (Meter& m) : meter (m) { startTimer (5); }
        // Keeps the first window drawing, so comesToRest can't be used from here on.
        void timerCallback() override { meter.changed = true; }
        Meter& meter;
    } motion (moving.meter);

    // Milliseconds until the second window closes, so that its end falls into different stages. 0
    // waits for its first frame, at most 30 s, and closes it about 1 ms later.
    for (const int life : { 1, 3, 10, 30, 100, 300, 1000, 0, 0, 0 })
    {
        Content content (key);
        Root second (content);
        Window secondWindow (second);
        for (int waited = 0; life == 0 && second.frames == 0 && waited < 300; ++waited)
            settle (100);
        EXPECT_TRUE (life > 0 || second.frames > 0);
        settle (juce::jmax (1, life));

        // As for a plug-in's page. The window's end lets go of the picture first, too.
        if (life == 100)
        {
            content.setCachedComponentImage (nullptr);
            second.DisableOpenGL();
        }
    }

    const int frames = root.frames;
    // If the end of a window had stopped the drawing, no frame would follow for this one; it has
    // 10 s to show one.
    for (int waited = 0; root.frames == frames && waited < 100; ++waited)
        settle (100);
    EXPECT_GT (root.frames, frames);
}

TEST_F (OpenGL, LineArtAndFineTextAreDrawn)
{
    Content content (key);
    content.paintMore = [] (juce::Graphics& g)
    {
        // Back from the key's origin at (60, 20) to the corner of the content, so that places here
        // equal those in the photograph.
        g.setOrigin (-60, -20);
        auto* context = juce::OpenGLContext::getCurrentContext();
        const auto* renderer = Rack_OpenGLComponent::GetCurrentRenderer (context);
        if (renderer == nullptr)
            return;

        auto& painter = Rack_Painter::Get();
        const auto clip = g.getClipBounds();
        const auto lime = juce::Colours::lime.getARGB();
        g.setColour (juce::Colours::white);
        // Points go in pairs; the third has no partner and draws nothing. The line is 4 wide and
        // covers y = 148 to 152.
        painter.DrawLineSegments (g, { { 10, 150 }, { 50, 150 }, { 10, 190 } }, 4);
        painter.DrawLine (g, clip, { { 10, 160 }, { 50, 160 }, { 50, 170 } }, 1);
        // 12 across, so 6 to each side. The corner of its square at (64, 144) is about 8.5 away
        // and stays free, as the point is round.
        painter.DrawPoints (g, clip, { { 70, 150 } }, 12);
        painter.DrawVLineSegments (g, { 90, 92 }, 140, 20, std::array{ lime, lime }.data());

        // Two heights for each of 20 columns, lower edge 170 and upper edge 150, make the 40
        // numbers of the segment that begins at x = 210.
        std::vector<float> band;
        for (int column = 0; column < 20; ++column)
            band.insert (band.end(), { 170, 150 });
        const overviews_t::Segment segment{ 210, 0, 40, lime };
        painter.DrawOverview (g, { band.data(), 40, &segment });

        renderer->programs.rects->FillFloatRects (g, clip, *context, { { 250, 150, 10, 10 } });

        if (auto text = renderer->programs.text)
        {
            // A mask three times as fine as its target: 30 x 30 goes to 10 x 10.
            juce::Image covered (juce::Image::ARGB, 30, 30, true);
            covered.clear (covered.getBounds(), juce::Colours::white);
            text->DrawImage (g, clip, *context, std::make_shared<Rack_OpenGLTextureForProgram> (covered),
                             { 270, 150, 10, 10 }, { 0, 0, 30, 30 });
        }
        g.fillRect (280, 180, 10, 10); // the toolkit goes on as before
    };

    Root root (content);
    Window window (root);
    if (! comesToRest (root))
        GTEST_SKIP() << "no OpenGL here";

    const auto picture = photograph (root);
    const juce::Colour ground (43, 42, 44), white = juce::Colours::white, lime = juce::Colours::lime;
    const struct
    {
        const char* what;
        int x, y;
        juce::Colour colour;
    } cases[] = { { "segment", 30, 151, white },
                  { "above it", 30, 145, ground },
                  { "a point alone", 10, 180, ground },
                  { "line", 30, 160, white },
                  { "point", 70, 150, white },
                  { "its corner", 64, 144, ground },
                  { "first upright line", 90, 150, lime },
                  { "beside it", 91, 150, ground },
                  { "band", 220, 160, lime },
                  { "above it", 220, 145, ground },
                  { "below it", 220, 175, ground },
                  { "rectangle", 255, 155, white },
                  { "text", 275, 155, white },
                  { "the toolkit's rectangle", 285, 185, white } };
    for (const auto& c : cases)
        EXPECT_EQ (picture.getPixelAt (c.x, c.y).toString(), c.colour.toString()) << c.what;
}
} // namespace
