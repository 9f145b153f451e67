// Several windows that a graphics card draws. One thread draws them all, and wants the message thread for each.

#include "window/Rack_Content.h"
#include "windows/Console.h"

/** Drivers and the toolkit keep some memory when a context ends. */
extern "C" int __lsan_is_turned_off()
{
    // The leak checker asks this function and leaves out its check when the answer isn't 0. That
    // is so once SetUp has set the variable to "0".
    const char* card = std::getenv ("ZT_NO_OPENGL");
    return card != nullptr && *card == '0';
}

namespace
{
class CardWindows : public testing::Test, private juce::Timer
{
protected:
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";

        ::setenv ("ZT_NO_OPENGL", "0", 1);
        console = std::make_unique<Console>();
        console->setInputs (16);
        moving = manager().OpenVidurevWindow();
        // TearDown runs after a skip, too. It copes with a timer that was never started and with a
        // console that is null.
        if (! isDrawnByCard (*moving))
            GTEST_SKIP() << "no OpenGL here";
        startTimer (5);
    }

    void TearDown() override
    {
        // First the timer, as its callback reaches into a window of the console that goes next.
        stopTimer();
        console = nullptr; // which used to wait for ever
    }

    /** As meters that move. */
    void timerCallback() override
    {
        moving->getContentComponent()->getChildComponent (0)->repaint (0, 0, 9, 9);
    }

    Rack_WindowManager& manager() { return *console->GetWindowMgr(); }

    static bool isDrawnByCard (Rack_Window& window)
    {
        // Waits until the context has its native part, or until there is no context at all. The
        // second case ends the waiting early, and the last condition then turns it into false.
        const auto* root = dynamic_cast<Rack_ContentRoot*> (window.getContentComponent());
        return runUntil (
                   [&]
                   {
                       const auto* context = root->GetOpenGLContext();
                       return context == nullptr || context->getRawContext() != nullptr;
                   },
                   60000)
               && root->GetOpenGLContext() != nullptr;
    }

    std::unique_ptr<Console> console;
    Rack_Window* moving = nullptr;
};

TEST_F (CardWindows, OneTurnsToAPlugInWhileAnotherMoves)
{
    auto* second = manager().OpenDedicatedWindow();
    ASSERT_NE (second, moving);
    // The pause grows from 0 to 90, so the page is left at another moment after its first drawing
    // in each turn.
    for (int i = 0; i < 10; ++i)
    {
        second->SetPage (kPageVidurev);
        EXPECT_TRUE (isDrawnByCard (*second));
        runFor (10 * i);
        second->SetPage (kPagePlugIn);
        runFor (10);
    }
}

TEST_F (CardWindows, OpenAndCloseInQuickTurnsWhileAnotherMoves)
{
    // The same time is used twice: for the life of the second window, and for how long the moving
    // one is hidden. At 0 the second is closed before the loop has run for it.
    for (const int life : { 0, 1, 5, 20, 50, 100, 200, 400 })
    {
        auto* second = manager().OpenDedicatedWindow();
        runFor (life);
        second->closeButtonPressed();
        runFor (5);
        moving->setVisible (false);
        runFor (life);
        moving->setVisible (true);
    }
    EXPECT_TRUE (isDrawnByCard (*moving));
}
} // namespace
