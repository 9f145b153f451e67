#include "platform/app/ZTFramePace.h"

#include "platform/app/ToolkitDisplay.h"

namespace
{
constexpr juce::uint32 msUntilRest = 500;
constexpr int restingFramesPerSecond = 4;

/** The toolkit takes a window's pace from its screen, and only when the window system seems to have moved the window. */
void takePaceFromScreen (juce::ComponentPeer& peer)
{
    ::XEvent event{};
    event.type = GravityNotify;
    // It has no other kind of peer here, and that one's class is known to the toolkit alone.
    juce::XWindowSystem::getInstance()->handleWindowMessage (
        reinterpret_cast<juce::LinuxComponentPeer*> (&peer), event);
}

void takeRestingPace (juce::ComponentPeer& peer)
{
    auto& screens = const_cast<juce::Displays&> (juce::Desktop::getInstance().getDisplays()).displays;
    auto slow = screens;
    for (auto& screen : slow)
        screen.verticalFrequencyHz = restingFramesPerSecond;

    const juce::ScopedValueSetter<juce::Array<juce::Displays::Display>> meanwhile (screens, slow);
    takePaceFromScreen (peer);
}
} // namespace

/** Hears of all that is to be painted anew, and leaves the painting as it is. */
class ZTFramePace::ChangeWatch : public juce::CachedComponentImage
{
public:
    explicit ChangeWatch (ZTFramePace& p) : pace (p) {}

    void paint (juce::Graphics& g) override { pace.window.paintEntireComponent (g, false); }
    bool invalidateAll() override { return invalidate ({}); }
    bool invalidate (const juce::Rectangle<int>&) override
    {
        pace.windowChanged();
        return true;
    }
    void releaseResources() override {}

private:
    ZTFramePace& pace;
};

ZTFramePace::ZTFramePace (juce::Component& w) : window (w), frames (&w, [this] { frameShown(); })
{
    window.setCachedComponentImage (new ChangeWatch (*this));
}

ZTFramePace::~ZTFramePace() { window.setCachedComponentImage (nullptr); }

void ZTFramePace::frameShown()
{
    const auto now = juce::Time::getMillisecondCounter();
    const auto isUsualPace = now - std::exchange (lastFrame, now) < 500 / restingFramesPerSecond;

    if (std::exchange (hasChanged, false))
        lastChange = now;
    else if (isUsualPace && now - lastChange > msUntilRest)
    {
        // Also when it rests already: the window may have been moved since.
        isResting = true;
        triggerAsyncUpdate();
    }
}

void ZTFramePace::windowChanged()
{
    hasChanged = true;
    if (std::exchange (isResting, false))
        triggerAsyncUpdate();
}

void ZTFramePace::handleAsyncUpdate()
{
    auto* peer = window.getPeer();
    if (peer == nullptr || ToolkitDisplay() == nullptr)
        return;

    if (isResting)
        takeRestingPace (*peer);
    else
        takePaceFromScreen (*peer);
}
