#include "window/Rack_Content.h"

#include "paint/Rack_FastPaintManager.h"
#include "paint/Rack_OpenGLCachedImageForRackContent.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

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
    updateOpenGL (page);
    GetSelection()->SetPage (page);
    layout.start();
    resized();
    repaint();
}

void Rack_Content::updateOpenGL (EPage page)
{
    auto* root = findParentComponentOfClass<Rack_ContentRoot>();
    if (root == nullptr)
        return;

    if (page == kPagePlugIn)
    {
        setCachedComponentImage (nullptr);
        root->DisableOpenGL();
        return;
    }

    root->EnableOpenGL();
    if (getCachedComponentImage() == nullptr)
        setCachedComponentImage (new Rack_OpenGLCachedImageForRackContent (*this));
}

juce::OpenGLContext* Rack_Content::GetOpenGLContext()
{
    const auto* root = findParentComponentOfClass<Rack_OpenGLComponent>();
    return root != nullptr ? root->GetOpenGLContext() : nullptr;
}

bool Rack_Content::fastPaint (juce::Graphics& g)
{
    auto* manager = Rack_FastPaintManager::GetInstance();
    return manager != nullptr && manager->FastPaintComponents (g, getTopLevelComponent());
}

void Rack_Content::paint (juce::Graphics& g)
{
    if (GetPreferences()->GetDisplayEmulation() != kDisplayEmulationOff)
        g.fillAll (juce::Colours::midnightblue.darker (0.5f));
}

bool Rack_Content::hitTest (int, int) { return ! GetWindowMgr()->GetLastPress().goesOnElsewhere (*this); }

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

namespace
{
Rack_OpenGLCachedImageForRackContent* getKeptImage (const Rack_Content* content)
{
    return content != nullptr
               ? dynamic_cast<Rack_OpenGLCachedImageForRackContent*> (content->getCachedComponentImage())
               : nullptr;
}
} // namespace

bool Rack_ContentRoot::wantsFastPaint() const
{
    const auto* content = GetRackContent();
    return content != nullptr && content->wantsFastPaint();
}

bool Rack_ContentRoot::fastPaint (juce::Graphics& g)
{
    auto* content = GetRackContent();
    auto* image = getKeptImage (content);
    return image != nullptr
           && image->PaintInFastPaintContext (g, [content] (juce::Graphics& inner)
                                              { return content->fastPaint (inner); });
}

void Rack_ContentRoot::paintCachedOpenGLImage (juce::Graphics& g)
{
    const auto* content = GetRackContent();
    if (auto* image = getKeptImage (content))
    {
        const juce::Graphics::ScopedSaveState saved (g);
        g.setOrigin (content->getPosition());
        image->BlitImage (g, true);
    }
}
