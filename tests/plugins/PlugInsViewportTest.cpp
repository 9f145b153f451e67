/*
 * Loads small test plug-ins and puts their editors into two viewports, to check who holds an
 * editor, when it closes, how it is drawn and how it scrolls. A plug-in has a single editor, so
 * the viewport that asks second gets a placeholder until the first gives the editor up. The tests
 * read the outcome from the room a viewport reports, from the plug-in's log and from the X display
 * itself. Many changes arrive through the message loop, which is why the tests run it before they
 * look.
 */
#include "plugins/PlugInsViewport.h"
#include "shared/ZTForeignEditor.h"
#include "support/Hand.h"
#include "support/HiddenDisplay.h"
#include "support/InstalledPlugIns.h"
#include "support/ToolkitLoop.h"

#include <gtest/gtest.h>
#include <malloc.h>

#include "platform/app/ToolkitDisplay.h" // its macros are common words

// Being weak, the symbol has a null address in a build without the sanitizer, and the memory
// measurement then asks malloc instead.
extern "C" __attribute__ ((weak)) size_t __sanitizer_get_current_allocated_bytes();

namespace
{
class PlugInsViewportTest : public testing::Test
{
protected:
    void SetUp() override
    {
        if (! display.isRunning())
            GTEST_SKIP() << "no display here";
        for (auto* viewport : { &first, &second })
        {
            viewport->setSize (600, 400);
            viewport->addToDesktop (0);
            viewport->createViews();
        }
    }

    std::unique_ptr<ZTPlugInInstance> load (const char* name)
    {
        juce::String error;
        return ZTPlugInInstance::Create (installed.folder().getChildFile (name).withFileExtension ("vst"),
                                         48000, 512, error);
    }

    static juce::Point<int> roomOf (const PlugInsViewport& viewport)
    {
        int width, height;
        viewport.GetPlugInDimmensions (width, height);
        return { width, height };
    }

    HiddenDisplay& display = HiddenDisplay::get(); ///< before the first component looks for one
    // Declared before the viewports, so the installed folder outlives them.
    const InstalledPlugIns installed{ { "ZTK Editor", "ZTK Editor 2", "ZTK Editor 3", "ZTK Bare" } };
    PlugInsViewport first, second;
};

/** As if a plug-in had painted it all white. */
void whiten (::Window window)
{
    auto* display = ToolkitDisplay();
    ::Window root, parent, *children = nullptr;
    unsigned count = 0;
    ::XQueryTree (display, window, &root, &parent, &children, &count);
    // A new background colour shows only once the window is cleared. The window passed in is left
    // as it is; only the windows inside it are painted.
    for (unsigned i = 0; i < count; ++i)
    {
        ::XSetWindowBackground (display, children[i], 0xffffff);
        ::XClearWindow (display, children[i]);
        // Editors nest windows in windows, so each level is painted after its parent.
        whiten (children[i]);
    }
    // Xlib allocates the list of children, and it stays null when there are none.
    if (children != nullptr)
        ::XFree (children);
}

constexpr juce::Point<int> none, ownEditor{ 300, 200 }, placeholder{ 500, 30 };
} // namespace

TEST_F (PlugInsViewportTest, APlugInHasOneEditorWhichMovesOn)
{
    const auto plugIn = load ("ZTK Editor");
    first.addEditor (plugIn.get(), true);
    second.addEditor (plugIn.get(), true);
    EXPECT_EQ (roomOf (first), ownEditor);
    EXPECT_EQ (roomOf (second), placeholder);

    second.clear();
    EXPECT_TRUE (installed.logOf (*plugIn).editorOpen) << "a placeholder closes nothing";

    // The clear above took the placeholder away, so the second viewport has to ask again before it
    // can inherit the editor.
    second.addEditor (plugIn.get(), true);
    first.clear();
    // The editor moves on from the message loop, not within clear(), so the loop has to run until
    // the room has changed.
    EXPECT_TRUE (runUntil ([&] { return roomOf (second) == ownEditor; }));
    EXPECT_TRUE (installed.logOf (*plugIn).editorOpen);
}

TEST_F (PlugInsViewportTest, EditorsGoBeforeTheirPlugIn)
{
    const auto stays = load ("ZTK Editor 2"), bare = load ("ZTK Bare");
    auto goes = load ("ZTK Editor");
    for (auto* plugIn : { goes.get(), stays.get(), bare.get() })
        for (auto* viewport : { &first, &second })
            viewport->addEditor (plugIn, true);
    // Two editors of 200 stand one above the other, which makes 400. The third plug-in adds no
    // room.
    EXPECT_EQ (roomOf (first), juce::Point<int> (300, 400));

    // The address is kept past the plug-in's end to show that adding it again brings nothing back:
    // the first viewport is left with one editor of 200 and the second with one placeholder.
    auto* address = goes.get();
    goes.reset();
    first.addEditor (address, true);
    runFor (50);
    EXPECT_EQ (roomOf (first), ownEditor);
    EXPECT_EQ (roomOf (second), placeholder);

    int told = 0;
    second.onEditorsClosed = [&] { ++told; };
    PlugInsViewport::closeAllCurrentlyOpenWindows();
    EXPECT_EQ (roomOf (first), none);
    EXPECT_EQ (roomOf (second), none);
    // The second viewport still held entries for two plug-ins, but it reports the closing once for
    // them all.
    EXPECT_EQ (told, 1);
}

TEST_F (PlugInsViewportTest, NothingLightIsSeenBesideAnEditorThatEndsBetweenPixels)
{
    const auto plugIn = load ("ZTK Editor");
    ZTForeignEditor editor (*plugIn);
    editor.setSize (40, 30);
    // The last pixel in the bottom right corner is where a size that does not come out in whole
    // pixels would let a light background through.
    EXPECT_EQ (editor.createComponentSnapshot (editor.getLocalBounds()).getPixelAt (39, 29),
               juce::Colours::black);
}

/** Some window managers keep for themselves what is ever shown there, and it stays black. */
TEST_F (PlugInsViewportTest, AnEditorIsNeverShownOnTheBareDesktop)
{
    const auto plugIn = load ("ZTK Editor");
    // The viewport's own window is mapped and settled before the watching begins, so it is not
    // counted below.
    first.setVisible (true);
    runFor (100);

    // A connection of its own receives the events without taking any from the toolkit. The mask on
    // the root window reports only windows that are mapped directly on the desktop. The sync makes
    // sure that the server knows of the request before the editor opens.
    auto* const display = ::XOpenDisplay (nullptr);
    ::XSelectInput (display, DefaultRootWindow (display), SubstructureNotifyMask);
    ::XSync (display, False);
    first.addEditor (plugIn.get(), true);
    runFor (100);
    ::XSync (display, False);
    ::XEvent event;
    // The check does not wait, so the sync before it has to bring in all pending events first.
    EXPECT_EQ (::XCheckTypedEvent (display, MapNotify, &event), 0);
    ::XCloseDisplay (display);
}

TEST_F (PlugInsViewportTest, EditorsAreDimmedWithTheWindowAroundThem)
{
    const auto plugIn = load ("ZTK Editor");
    first.setVisible (true);
    first.addEditor (plugIn.get(), true);

    const ScreenHand screen;
    const auto middle = first.getScreenPosition() + juce::Point (first.getWidth() / 2, ownEditor.y / 2);
    // The top byte is masked off, and a grey has three equal bytes: 0x7f7f7f / 0x10101 is 0x7f.
    const auto isGrey = [&] (unsigned level) {
        return (screen.look ({ middle.x, middle.y, 1, 1 })[0] & 0xffffff) / 0x10101 == level;
    };
    ASSERT_TRUE (runUntil (
        [&]
        {
            // Painting is repeated at each try, because the editor's windows may appear only while
            // the loop runs.
            whiten ((::Window) first.getWindowHandle());
            return isGrey (0xff);
        }));
    {
        // The shade lasts as long as this block. Half of 255 is 127.5, so either rounding is
        // accepted, and full white must return once the block ends.
        const ZTShade shade (first);
        EXPECT_TRUE (runUntil ([&] { return isGrey (0x7f) || isGrey (0x80); }));
    }
    EXPECT_TRUE (runUntil ([&] { return isGrey (0xff); }));
}

TEST_F (PlugInsViewportTest, ZoomFactorsOutOfRangeAreOne)
{
    juce::PropertiesFile file (installed.folder().getChildFile ("console.ini"), {});
    juce::XmlElement stored ("PlugIns_Viewport_Session_Data");
    for (const auto* scale : { "2.5", "0", "-1", "9", "x" })
    {
        // The scale's text also serves as the plug-in's name, so each saved entry still tells
        // which factor it was stored with.
        auto* entry = stored.createNewChildElement ("PlugIn_Scale");
        entry->setAttribute ("plugin", scale);
        entry->setAttribute ("scale", scale);
    }
    file.setValue ("PlugIns_Viewport_Session_Data", &stored);

    PlugInsViewport::loadProperties (file);
    PlugInsViewport::saveProperties (file);
    // What was loaded under the session's key is expected under the mixer's key after saving. Only
    // 2.5 survives; the other four come back as 1.
    const auto saved = file.getXmlValue ("PlugIns_Viewport_Mixer_Data");
    ASSERT_EQ (saved->getNumChildElements(), 5);
    for (const auto* entry : saved->getChildIterator())
        EXPECT_EQ (entry->getDoubleAttribute ("scale"),
                   entry->getStringAttribute ("plugin") == "2.5" ? 2.5 : 1.0);
}

TEST_F (PlugInsViewportTest, ReplacingPlugInsUsesNothingUp)
{
    struct Use
    {
        int windows;
        long threads;
        size_t bytes;
    };
    const Hand hand;
    const auto measure = [&]
    {
        runFor (50); // what is still on its way
        // Each thread of the process has one entry in /proc/self/task, so counting the entries
        // counts the threads.
        return Use{ hand.countWindows(),
                    std::distance (std::filesystem::directory_iterator ("/proc/self/task"),
                                   std::filesystem::directory_iterator()),
                    __sanitizer_get_current_allocated_bytes != nullptr
                        ? __sanitizer_get_current_allocated_bytes()
                        : mallinfo2().uordblks };
    };

    Use before{};
    for (int round = 0; round < 200; ++round)
    {
        // The first 20 rounds fill caches and pools that stay allocated, so the comparison starts
        // after them.
        if (round == 20)
            before = measure();
        // The plug-in dies at the end of each round and must take its editor along, or the next
        // round would find room for two.
        const auto plugIn = load (round % 2 != 0 ? "ZTK Editor" : "ZTK Editor 2");
        first.addEditor (plugIn.get(), true);
        runFor (1);
        EXPECT_EQ (roomOf (first), ownEditor);
    }
    const auto after = measure();
    EXPECT_EQ (after.windows, before.windows);
    EXPECT_EQ (after.threads, before.threads);
    // Spread over the 180 measured rounds this allows about 555 bytes each, so a loss of 1000
    // bytes a round would fail.
    EXPECT_LT (after.bytes, before.bytes + 100000);
}

TEST_F (PlugInsViewportTest, WheelAndDragScroll)
{
    Hand hand;
    // Two editors of 200 fill the viewport's 400 pixels exactly, and the third leaves something to
    // scroll.
    const auto upper = load ("ZTK Editor"), middle = load ("ZTK Editor 2"), lower = load ("ZTK Editor 3");
    for (auto* plugIn : { upper.get(), middle.get(), lower.get() })
        first.addEditor (plugIn, true);
    first.setVisible (true);

    auto& editor = *upper->getActiveEditor();
    // This is 0 when nothing is scrolled and falls below 0 as the content moves up.
    const auto top = [&] { return first.getLocalPoint (&editor, juce::Point<int>()).y; };
    auto& area = *editor.getParentComponent()->getParentComponent();
    EXPECT_EQ (top(), 0);
    hand.moveTo (area, { 20, 100 });
    // X11 reports the wheel as buttons, and button 5 is one notch down.
    hand.press (5);
    hand.release (5);
    EXPECT_TRUE (runUntil ([&] { return top() < 0; }));
    hand.drag (area, { 20, 300 }, { 0, -290 });
    EXPECT_TRUE (runUntil ([&] { return top() < -100; }));
    // Each drag pulls the content down by up to 300, and the list must stop at its top instead of
    // following the hand further.
    hand.drag (area, { 20, 20 }, { 0, 300 });
    hand.drag (area, { 20, 20 }, { 0, 300 });
    EXPECT_TRUE (runUntil ([&] { return top() == 0; }));
}
