#include "window/Rack_Content.h"

#include "window/Rack_Preferences.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"

Rack_Content::Rack_Content (Rack_Window& window, juce::LookAndFeel* lookAndFeel)
    : Rack_Refs (window), Rack_MixerListener (window), layout (window, *this)
{
    setLookAndFeel (lookAndFeel);
    setComponentID ("Content");
}

Rack_Content::~Rack_Content()
{
    layout.deleteAllChildren();
    setLookAndFeel (nullptr);
}

void Rack_Content::SetPage (EPage page)
{
    GetSelection()->SetPage (page);
    resized();
    repaint();
}

void Rack_Content::paint (juce::Graphics& g)
{
    if (GetPreferences()->GetDisplayEmulation() != kDisplayEmulationOff)
        g.fillAll (juce::Colours::midnightblue.darker (0.5f));
}

void Rack_Content::RegisterMixerCallbackMethods() { RegisterMixerCallback (kHasMonitorSectionChanged); }
void Rack_Content::HasMonitorSectionChanged() { GetWindow()->RefreshPage(); }

//======================================================================================================================
Rack_ContentRoot::Rack_ContentRoot() { setComponentID ("root"); }

Rack_Content* Rack_ContentRoot::GetRackContent() const
{
    for (auto* child : getChildren())
        if (auto* content = dynamic_cast<Rack_Content*> (child))
            return content;

    return nullptr;
}

void Rack_ContentRoot::resized()
{
    if (auto* content = GetRackContent())
        content->setBounds (getLocalBounds());
}
