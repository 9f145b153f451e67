#include "shared/ZTPlugInEditor.h"

#include "shared/ZTPlugInInstance.h"

namespace
{
constexpr int idleInterval = 50;
} // namespace

ZTPlugInEditor::ZTPlugInEditor (ZTPlugInInstance& plugIn)
    : AudioProcessorEditor (plugIn), m_plugIn (plugIn), m_window (true, false)
{
    setOpaque (true);
    addAndMakeVisible (m_window);

    ZTVst2::ERect* size = nullptr;
    m_plugIn.Dispatch (ZTVst2::effEditGetRect, 0, 0, &size);
    m_plugIn.Dispatch (ZTVst2::effEditOpen, 0, 0, reinterpret_cast<void*> (m_window.getHostWindowID()));
    m_plugIn.Dispatch (ZTVst2::effEditGetRect, 0, 0, &size); // some know their size only once they are open
    if (size != nullptr)
        setSize (juce::jmax (1, size->right - size->left), juce::jmax (1, size->bottom - size->top));
    startTimer (idleInterval);
}

ZTPlugInEditor::~ZTPlugInEditor()
{
    stopTimer();
    m_plugIn.Dispatch (ZTVst2::effEditClose);
    m_plugIn.editorBeingDeleted (this);
}

void ZTPlugInEditor::resize (ZTPlugInInstance& plugIn, int width, int height)
{
    if (auto* editor = plugIn.getActiveEditor(); editor != nullptr && width > 0 && height > 0)
        editor->setSize (width, height);
}

void ZTPlugInEditor::paint (juce::Graphics& g) { g.fillAll (juce::Colours::black); }
void ZTPlugInEditor::resized() { m_window.setBounds (getLocalBounds()); }
void ZTPlugInEditor::timerCallback() { m_plugIn.Dispatch (ZTVst2::effEditIdle); }
