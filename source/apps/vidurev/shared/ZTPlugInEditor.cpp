#include "shared/ZTPlugInEditor.h"

#include "shared/ZTPlugInInstance.h"

namespace
{
constexpr int idleInterval = 50;

constexpr int fourLetters (char a, char b, char c, char d) { return (a << 24) + (b << 16) + (c << 8) + d; }
constexpr int scaleRequest = fourLetters ('P', 'r', 'e', 'S'), scaleValue = fourLetters ('A', 'e', 'C', 's');
} // namespace

ZTPlugInEditor::ZTPlugInEditor (ZTPlugInInstance& plugIn) : ZTForeignEditor (plugIn), m_plugIn (plugIn)
{
    fitToPlugIn();
    m_plugIn.Dispatch (ZTVst2::effEditOpen, 0, 0, reinterpret_cast<void*> (getWindowID()));
    fitToPlugIn(); // some know their size only once they are open
    startTimer (idleInterval);
}

ZTPlugInEditor::~ZTPlugInEditor()
{
    stopTimer();
    m_plugIn.Dispatch (ZTVst2::effEditClose);
    m_plugIn.EndEdits();
    m_plugIn.editorBeingDeleted (this);
}

void ZTPlugInEditor::fitToPlugIn()
{
    ZTVst2::ERect* size = nullptr;
    m_plugIn.Dispatch (ZTVst2::effEditGetRect, 0, 0, &size);
    if (size != nullptr)
        setSize (juce::jmax (1, size->right - size->left), juce::jmax (1, size->bottom - size->top));
}

void ZTPlugInEditor::setScaleFactor (float scale)
{
    if (std::exchange (m_scale, scale) == scale
        || m_plugIn.Dispatch (ZTVst2::effCanDo, 0, 0, const_cast<char*> ("supportsViewDpiScaling")) <= 0)
        return;

    m_plugIn.vendorSpecific (scaleRequest, scaleValue, nullptr, scale);
    fitToPlugIn();
}

void ZTPlugInEditor::resize (ZTPlugInInstance& plugIn, int width, int height)
{
    if (auto* editor = plugIn.getActiveEditor(); editor != nullptr && width > 0 && height > 0)
        editor->setSize (width, height);
}

void ZTPlugInEditor::timerCallback() { m_plugIn.Dispatch (ZTVst2::effEditIdle); }
