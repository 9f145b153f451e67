/*
 * Opens a plug-in's editor in the native window of this component and keeps the component as large
 * as the plug-in says. The scale is told first, so that a plug-in that follows it can already open
 * at the right size. Afterwards a timer gives the editor its idle time, and a new scale or window
 * leads to telling and measuring again.
 */
#include "shared/ZTPlugInEditor.h"

#include "platform/app/ZTVst2Scale.h"
#include "shared/ZTPlugInInstance.h"

namespace
{
constexpr int idleInterval = 50;
} // namespace

ZTPlugInEditor::ZTPlugInEditor (ZTPlugInInstance& plugIn) : ZTForeignEditor (plugIn), m_plugIn (plugIn)
{
    tellScale();
    fitToPlugIn();
    m_plugIn.Dispatch (ZTVst2::effEditOpen, 0, 0, reinterpret_cast<void*> (getWindowID()));
    fitToPlugIn(); // some know their size only once they are open
    startTimer (idleInterval);
}

ZTPlugInEditor::~ZTPlugInEditor()
{
    // The timer goes first, so that no idle call reaches a closed editor. Gestures still open are
    // ended here, since no editor is left to end them.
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
        setSizeInPixels (size->right - size->left, size->bottom - size->top);
}

void ZTPlugInEditor::setSizeInPixels (int width, int height)
{
    // Rounds up so that no pixel is cut off: 301 pixels at a scale of 2 become 151 units.
    const auto units = [scale = getPixelScale()] (int pixels)
    { return juce::jmax (1, static_cast<int> (std::ceil (pixels / scale))); };
    setSize (units (width), units (height));
}

void ZTPlugInEditor::setScaleFactor (float scale)
{
    if (std::exchange (m_scale, scale) == scale)
        return;

    tellScale();
    fitToPlugIn();
}

void ZTPlugInEditor::windowChanged()
{
    tellScale(); // the monitor may have one of its own
    fitToPlugIn();
}

void ZTPlugInEditor::tellScale()
{
    const auto scale = m_scale * static_cast<float> (getPixelScale());
    // The told scale starts at 0, so the first real one counts as new; the same one again costs no
    // call.
    if (std::exchange (m_toldScale, scale) != scale
        && m_plugIn.Dispatch (ZTVst2::effCanDo, 0, 0, const_cast<char*> (ZTVst2Scale::canDo)) > 0)
        m_plugIn.vendorSpecific (ZTVst2Scale::request, ZTVst2Scale::value, nullptr, scale);
}

void ZTPlugInEditor::resize (ZTPlugInInstance& plugIn, int width, int height)
{
    auto* editor = plugIn.getActiveEditor();
    if (auto* ours = dynamic_cast<ZTPlugInEditor*> (editor); ours != nullptr && width > 0 && height > 0)
        ours->setSizeInPixels (width, height);
}

void ZTPlugInEditor::timerCallback() { m_plugIn.Dispatch (ZTVst2::effEditIdle); }
