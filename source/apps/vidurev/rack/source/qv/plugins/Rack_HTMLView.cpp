/*
 * Runs a separate program with the page's address and this view's window ID while the view is
 * showing, and polls it by timer.
 */
#include "plugins/Rack_HTMLView.h"

namespace
{
constexpr int checkInterval = 250;
}

Rack_HTMLView::Rack_HTMLView (Rack_RemoteInstance& i, const juce::String& a, int width, int height)
    : ZTForeignEditor (i), instance (i), address (a)
{
    setSize (width, height);
}

void Rack_HTMLView::showingChanged (bool isShowing)
{
    if (isShowing == (browser != nullptr))
        return;

    browser.reset();
    stopTimer();
    if (! isShowing)
        return;

    browser = std::make_unique<ZTPrograms::Companion> (
        ZTPrograms::find (ZTPrograms::webView),
        std::vector<std::string>{ address.toStdString(), std::to_string (getWindowID()) });
    startTimer (checkInterval);
}

void Rack_HTMLView::timerCallback()
{
    if (browser->isRunning())
        return;

    // Stopped first, so one ended program leads to one GiveUp.
    stopTimer();
    instance.GiveUp();
}
