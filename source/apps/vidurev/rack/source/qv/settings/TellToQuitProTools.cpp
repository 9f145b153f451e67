#include "settings/TellToQuitProTools.h"

#include "widgets/Rack_Question.h"
#include "window/Rack_Window.h"

void TellToQuitProTools (Rack_WindowRef& asking, const juce::String& title, const juce::String& what)
{
    juce::MessageManager::callAsync (
        [window = juce::Component::SafePointer<juce::Component> (asking.GetWindow()), title, what]
        {
            const std::vector<juce::String> ok{ "OK" };
            if (window != nullptr)
                Rack_Question::ask (
                    window, title,
                    "Changing the audio interface " + what + ".  Quit Pro Tools before proceeding.", &ok);
        });
}
