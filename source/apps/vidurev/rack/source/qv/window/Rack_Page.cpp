#include "window/Rack_Page.h"

namespace
{
template <typename Component>
std::unique_ptr<juce::Component> make (Rack_Window& window)
{
    return std::make_unique<Component> (window);
}

struct PageOf
{
    EPage number;
    std::unique_ptr<juce::Component> (*make) (Rack_Window&);
};

/** All pages that there are. */
const std::vector<PageOf> pages{};
} // namespace

std::unique_ptr<juce::Component> Rack_Page::Create (EPage number, Rack_Window& window)
{
    for (const auto& page : pages)
        if (page.number == number)
            return page.make (window);

    return nullptr;
}

std::unique_ptr<juce::Component> Rack_Page::CreateNavigator (Rack_Window&) { return nullptr; }
