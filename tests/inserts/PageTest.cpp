/*
 * Opens the console page in a window on a hidden display and checks its layout, its meter bridge
 * and its navigator. A test makes a mixer, then calls open(), which gives the page an exact size,
 * as many expected numbers depend on it. Mouse events are built by hand and passed straight to the
 * component, and the blinking of the navigator is called directly, so no test here waits for a
 * clock.
 */
#include "inserts/Rack_InsertsOverview.h"
#include "inserts/Rack_MainMeterBridge.h"
#include "inserts/Rack_VidurevNavigator.h"
#include "inserts/Rack_VidurevPage.h"
#include "paint/Rack_SilkScreen.h"
#include "support/ConsoleFixture.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_Preferences.h"

namespace
{
/** The console page in a window that nobody sees. */
class PageTest : public ConsoleFixture
{
protected:
    void SetUp() override
    {
        // A skip in SetUp() keeps the body of the test from running, so no window is made without
        // a display.
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";
    }

    void open (int width, int height)
    {
        window = std::make_unique<Rack_Window> (console);
        window->RefreshPage();
        page = &find<Rack_VidurevPage> (*window);
        // The window grows by what the page lacks: if the page is 900 wide and 1000 are wanted,
        // the window gets 100 more. This holds while the frame around the page keeps its size.
        window->setSize (window->getWidth() + width - page->getWidth(),
                         window->getHeight() + height - page->getHeight());
        ASSERT_EQ (page->getBounds().withZeroOrigin(), juce::Rectangle<int> (width, height));
    }

    // Looks at the direct children only. A missing ID throws, and GoogleTest reports that as a
    // failure with the ID in it.
    juce::Component& findId (const char* id)
    {
        for (auto* child : page->getChildren())
            if (child->getComponentID() == id)
                return *child;
        throw std::runtime_error (id);
    }

    // A single left click that has not been dragged: the place and time of the press equal those
    // of the event.
    static juce::MouseEvent mouseAt (juce::Component& component, int x, int y = 10)
    {
        const auto now = juce::Time::getCurrentTime();
        const juce::Point<float> position ((float) x, (float) y);
        return { juce::Desktop::getInstance().getMainMouseSource(),
                 position,
                 juce::ModifierKeys::leftButtonModifier,
                 1.0f,
                 0.0f,
                 0.0f,
                 0.0f,
                 0.0f,
                 &component,
                 &component,
                 now,
                 position,
                 now,
                 1,
                 false };
    }

    std::unique_ptr<Rack_Window> window;
    // Belongs to the window and dangles once that is gone.
    Rack_VidurevPage* page = nullptr;
};

TEST_F (PageTest, TheStripsTakeWhatTheSectionsAtTheirRightLeave)
{
    // Of 1400 pixels, 96 at the left are taken, which leaves 1304. The numbers fit 100 for the
    // monitor section, 96 each for talkback and control room, and 192 for the auxes: 1304 - 484 =
    // 820 with all of them. Without a monitor section the others take nothing either.
    const struct
    {
        bool monitor, talkback, controlRoom, auxes;
        int stripsWidth;
    } cases[] = {
        { true, true, true, true, 820 },   { true, false, true, false, 1108 },
        { true, true, true, false, 1012 }, { true, false, false, true, 1012 },
        { false, true, true, true, 1304 },
    };

    makeMixer (16);
    for (int send = 0; send < 2; ++send)
        mixer.channelID.Set ({ GetInputSendArea (send), 0 }, "aux" + juce::String (send + 1), false);
    open (1400, 800);

    for (const auto& test : cases)
    {
        mixer.SetHasMonitorSection (test.monitor);
        mixer.SetHasTalkback (test.talkback);
        window->GetObjects().selection.SetShowControlRoom (test.controlRoom);
        window->GetObjects().selection.SetShowAuxSection (test.auxes);
        // The page keeps its size from case to case, so its layout is asked for by hand.
        page->resized();
        EXPECT_EQ (findId ("Vidurev").getBounds(), juce::Rectangle<int> (96, 45, test.stripsWidth, 715));
    }
}

TEST_F (PageTest, AClosedWindowTakesItsPageWithIt)
{
    makeMixer (2);
    open (1000, 800);
    // A SafePointer becomes null when its component is deleted, so it may still be asked after the
    // window has gone.
    const juce::Component::SafePointer<juce::Component> remembered (page);
    window.reset();
    EXPECT_EQ (remembered, nullptr);
}

TEST_F (PageTest, AClickOnTheMeterBridgeBringsAChannelIntoView)
{
    makeMixer (25);
    mixer.SetChannelIsShown (kAreaInput, 15, false);
    open (96 + 498, 800);
    auto& selection = window->GetObjects().selection;
    auto& bridge = find<Rack_MainMeterBridge> (*page);
    // The x of the click below is right for this width only.
    ASSERT_EQ (bridge.getWidth(), 498);
    selection.SetLeftDisplayChannel (10);

    bridge.mouseDown (mouseAt (bridge, 352));
    bridge.mouseUp (mouseAt (bridge, 352));
    // Channel 15 is hidden, so 18 is the eighteenth channel shown, not the nineteenth. Seen from
    // 13 it is the fifth strip: 13, 14, 16, 17, 18.
    EXPECT_EQ (selection.GetChannel(), 18);
    EXPECT_EQ (selection.GetLeftDisplayChannel(), 13);
}

TEST_F (PageTest, TheMeterBridgeHasArrowsOnceItsChannelsAreTooThin)
{
    makeMixer (25);
    open (1400, 800);
    auto& bridge = find<Rack_MainMeterBridge> (*page);
    const auto hasArrows = [&]
    { return dynamic_cast<Rack_Button*> (bridge.getComponentAt (20, 20)) != nullptr; };

    EXPECT_FALSE (hasArrows());
    // The bridge is 96 narrower than the page, as above, so 25 channels share 96 pixels, less than
    // four each.
    page->setSize (96 + 96, 800);
    EXPECT_TRUE (hasArrows());
}

TEST_F (PageTest, NoKeyOfTheNavigatorLiesOnAnotherAndDefaultIsThereOnALowScreen)
{
    makeMixer (8, 4, 6);
    open (1000, 800);
    auto& selection = window->GetObjects().selection;
    auto& navigator = find<Rack_VidurevNavigator> (*page);
    for (const auto display :
         { kVidurevDisplayOverview, kVidurevDisplayInputs, kVidurevDisplayInserts, kVidurevDisplaySends })
    {
        selection.SetVidurevDisplay (display);
        for (int height = 470; height < 800; ++height) // of a screen of 1024 x 600, with panels
        {
            navigator.setSize (navigator.getWidth(), height);
            bool hasDefault = false;
            std::vector<juce::Component*> keys;
            // Hidden keys don't count, nor do silk screens, although they are text buttons too.
            for (auto* child : navigator.getChildren())
                if (auto* key = dynamic_cast<Rack_TextButton*> (child);
                    key != nullptr && key->isVisible() && dynamic_cast<Rack_SilkScreen*> (key) == nullptr)
                {
                    hasDefault |= key->getComponentID() == "Vidurev Default";
                    for (auto* other : keys)
                        EXPECT_FALSE (key->getBounds().intersects (other->getBounds()))
                            << key->getButtonText() << " and "
                            << dynamic_cast<Rack_TextButton*> (other)->getButtonText() << " at " << height;
                    // A key joins the list after its own comparison, so each pair is compared once
                    // and no key with itself.
                    keys.push_back (key);
                }
            // The default key may be missing below a height of 540, or of 600 in the view of the
            // sends.
            EXPECT_TRUE (hasDefault || height < (display == kVidurevDisplaySends ? 600 : 540))
                << "view " << display << " at " << height;
        }
    }
}

TEST_F (PageTest, AnArmedModifierEndsByItselfButNotWhileTheUserLooksAround)
{
    makeMixer (8);
    open (1000, 800);
    auto& selection = window->GetObjects().selection;
    auto& navigator = find<Rack_VidurevNavigator> (*page);
    auto& bridge = find<Rack_MainMeterBridge> (*page);
    console.GetPreferences()->SetTimeoutSeconds (1);

    selection.SetVidurevOperation (kVidurevOperationPower);
    // A click on the bridge scrolls, and must neither use up nor end the armed operation.
    bridge.mouseDown (mouseAt (bridge, 200));
    bridge.mouseUp (mouseAt (bridge, 200));
    EXPECT_EQ (selection.GetVidurevOperation(), kVidurevOperationPower);

    navigator.blink();
    navigator.blink();
    EXPECT_EQ (selection.GetVidurevOperation(), kVidurevOperationPower);
    // With a timeout of one second the third blink after the click is the one that ends it.
    navigator.blink();
    EXPECT_EQ (selection.GetVidurevOperation(), kVidurevOperationNone);
}
} // namespace
