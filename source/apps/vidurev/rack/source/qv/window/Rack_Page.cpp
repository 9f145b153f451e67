/*
 * Makes pages by number from one constant table of numbers and factory functions. Create() and
 * Exists() search the same table, so a number exists exactly when there is a factory for it. The
 * navigator uses the same template but has no number, and so isn't in the table.
 */
#include "window/Rack_Page.h"

#include "inserts/Rack_ChannelPage.h"
#include "inserts/Rack_PageNavigator.h"
#include "inserts/Rack_VidurevPage.h"
#include "plugins/Rack_PlugInPage.h"
#include "settings/Rack_SettingsPage.h"

namespace
{
// Each instance has the same signature whatever the page's class, so that plain function pointers
// fit into the table.
template <typename Page>
std::unique_ptr<juce::Component> make (Rack_Window& window)
{
    return std::make_unique<Page> (window);
}

/** All pages that there are. */
constexpr struct
{
    EPage number;
    std::unique_ptr<juce::Component> (*make) (Rack_Window&);
} pages[] = { { kPageVidurev, make<Rack_VidurevPage> },
              { kPagePlugIn, make<Rack_PlugInPage> },
              { kPageChannel, make<Rack_ChannelPage> },
              { kPageSettings, make<Rack_SettingsPage> } };
} // namespace

std::unique_ptr<juce::Component> Rack_Page::Create (EPage number, Rack_Window& window)
{
    for (const auto& page : pages)
        if (page.number == number)
            return page.make (window);

    return nullptr;
}

bool Rack_Page::Exists (EPage number)
{
    return std::any_of (std::begin (pages), std::end (pages),
                        [=] (const auto& page) { return page.number == number; });
}

std::unique_ptr<juce::Component> Rack_Page::CreateNavigator (Rack_Window& window)
{
    return make<Rack_PageNavigator> (window);
}
