/*
 * Decides whether a change to the audio interface may go ahead; a refusal returns false and queues
 * a message box. The Pro Tools test comes first and leaves the rest to the recording test, so a
 * call queues at most one box.
 */
#include "settings/MayInterruptAudio.h"

#include "client/MxClnt_Mixer.h"
#include "shared/OutsidePrograms.h"
#include "widgets/Rack_Question.h"
#include "window/Rack_Window.h"

namespace
{
void tell (Rack_WindowRef& asking, const juce::String& title, const juce::String& text)
{
    // The lambda runs later from the message loop, so it copies both texts and holds the window by
    // SafePointer; a window deleted meanwhile means no box.
    juce::MessageManager::callAsync (
        [window = juce::Component::SafePointer<juce::Component> (asking.GetWindow()), title, text]
        {
            const std::vector<juce::String> ok{ "OK" };
            if (window != nullptr)
                Rack_Question::ask (window, title, text, &ok);
        });
}
} // namespace

bool MayInterruptAudio (Rack_WindowRef& asking, const juce::String& title, const juce::String& what)
{
    if (! OutsidePrograms::IsProToolsRunning())
        return MayInterruptRecording (asking, title, what);
    tell (asking, title, "Changing the audio interface " + what + ".  Quit Pro Tools before proceeding.");
    return false;
}

bool MayInterruptRecording (Rack_WindowRef& asking, const juce::String& title, const juce::String& what)
{
    if (! asking.GetWindow()->GetMixer()->audioStreaming.Get())
        return true;
    tell (asking, title, "Changing the audio interface " + what + ".  Stop the recording before proceeding.");
    return false;
}
