/*
 * Keeps track of the one gesture under way through a static pointer, which the static queries
 * read. A Watch enters itself there, turns undo recording on, and listens to its control and to
 * the mixer connection. Whatever finishes the gesture leads to Watch::end(), which withdraws the
 * pointer, calls back and turns recording off.
 */
#include "window/StGesture.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "window/Rack_Application.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Window.h"

class StGesture::Watch : private juce::ComponentMovementWatcher, private Rack_MixerListener
{
public:
    Watch (Rack_Window& window, juce::Component& controlToHold, std::function<void()> ended,
           std::function<void()> moved)
        : juce::ComponentMovementWatcher (&controlToHold), Rack_MixerListener (window),
          application (window.GetApplication()), control (&controlToHold), onEnd (std::move (ended))
    {
        // Has to come first: the end of the earlier gesture clears current and onHistoryMoved and
        // stops recording, which would wipe out what the next lines set.
        endCurrent();
        current = this;
        application.GetMixer()->onHistoryMoved = std::move (moved);
        application.GetMixer()->SetUndoRecording (true);
    }

    void end()
    {
        // A null control marks the end, so a later call, such as the one from the destructor after
        // the control was hidden, does nothing.
        if (control == nullptr)
            return;

        // Cleared before the callback, so that an end() from within it returns at once, and
        // SetShown no longer takes the control for held.
        control = nullptr;
        current = nullptr;
        auto& mixer = *application.GetMixer(); // the callback may delete this
        mixer.onHistoryMoved = nullptr;
        if (const auto callback = std::exchange (onEnd, nullptr))
            callback();
        // Comes after the callback so that its changes are still recorded, and uses the local
        // reference because the members may be gone.
        mixer.SetUndoRecording (false);
    }

    bool holds (const juce::Component& c) const { return control == &c; }
    // A component isn't within itself; holds() answers for the control.
    bool isWithin (const juce::Component& parent) const { return parent.isParentOf (control); }
    bool hasEnded() const { return control == nullptr; }

    static inline Watch* current = nullptr;

private:
    void componentMovedOrResized (bool, bool) override {}
    void componentPeerChanged() override {}
    void componentVisibilityChanged() override
    {
        // Also covers a hidden parent, for which isShowing() is false too.
        if (control != nullptr && ! control->isShowing())
            end();
    }
    /** Whose release no longer arrives. */
    void componentEnablementChanged (juce::Component& c) override
    {
        if (holds (c) && ! c.isEnabled())
            end();
    }
    void componentBeingDeleted (juce::Component& c) override
    {
        // The watcher listens to the parents as well, so the component reported here needn't be
        // the control.
        if (holds (c))
            end();
        juce::ComponentMovementWatcher::componentBeingDeleted (c);
    }

    void RegisterMixerCallbackMethods() override { RegisterMixerCallback (kServerConnectionChanged); }
    void ServerConnectionChanged() override
    {
        if (! application.GetMixerClient()->IsConnected())
            end();
    }

    using juce::ComponentMovementWatcher::componentMovedOrResized;
    using juce::ComponentMovementWatcher::componentVisibilityChanged;

    Rack_Application& application;
    const juce::Component* control;
    std::function<void()> onEnd;
};

StGesture::StGesture (Rack_Window& window, juce::Component& control, std::function<void()> ended,
                      std::function<void()> moved)
    : watch (std::make_unique<Watch> (window, control, std::move (ended), std::move (moved)))
{
}

// Watch has no destructor that ends it. Without this call current would dangle and recording stay
// on.
StGesture::~StGesture() { end(); }

void StGesture::end() { watch->end(); }
bool StGesture::hasEnded() const { return watch->hasEnded(); }
bool StGesture::holds (const juce::Component& control)
{
    return Watch::current != nullptr && Watch::current->holds (control);
}

bool StGesture::isWithin (const juce::Component& parent)
{
    return Watch::current != nullptr && Watch::current->isWithin (parent);
}

void StGesture::endCurrent()
{
    if (auto* gesture = Watch::current)
        gesture->end();
}
