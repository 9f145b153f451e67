// What looking around on the console page costs with 100 inputs, beside a full repaint of the same page. It wants a
// display; without one it says so.

#include "ConsoleOnScreen.h"
#include "inserts/Rack_VidurevPage.h"

namespace
{
juce::Component* findPage (juce::Component& parent)
{
    for (auto* child : parent.getChildren())
    {
        if (dynamic_cast<Rack_VidurevPage*> (child) != nullptr)
            return child;
        if (auto* below = findPage (*child))
            return below;
    }
    return nullptr;
}
} // namespace

int main()
{
    return runWithConsole (
        100,
        [] (Rack_Application&, Rack_Window& window)
        {
            window.setBounds (0, 0, 1568, 850);
            window.RefreshPage();
            auto& page = *findPage (window);
            page.addToDesktop (juce::ComponentPeer::windowIsTemporary);
            page.setVisible (true);
            juce::MessageManager::getInstance()->runDispatchLoopUntil (1000); // it appears
            auto& selection = window.GetObjects().selection;

            const auto whole = measure (page, 15, [&] (int) { page.repaint(); });
            const auto view = measure (
                page, 16,
                [&] (int round) { selection.SetVidurevDisplay (static_cast<EVidurevDisplay> (round % 4)); });
            report ("a change of view", view, "a full repaint", whole, "aim: 2");

            selection.SetVidurevDisplay (kVidurevDisplayOverview);
            const auto drag =
                measure (page, 30, [&] (int round) { selection.SetScrollOffset (0.3f * (float) round); });
            report ("a step on the meter bridge", drag, "a full repaint", whole, "aim: 2");
        });
}
