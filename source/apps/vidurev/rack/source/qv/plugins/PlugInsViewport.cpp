/*
 * Stacks plug-in editors in a scroll area and shares the one real editor of a plug-in among
 * viewports. Adding, closing or resizing an editor leads to resized(), which measures the room,
 * places the editors by the scroll offset and then sets the bars; a moved bar changes the offset
 * and places the editors again. When a real editor closes, a posted message lets the viewports
 * replace their placeholders for it. Zoom factors are kept by plug-in name in one map for all
 * viewports, which is loaded from and saved to a properties file.
 */
#include "plugins/PlugInsViewport.h"

#include "paint/ZTPalette.h"
#include "platform/app/ZTOutside.h"
#include "platform/ZTSafeName.h"
#include "plugins/BlankAudioProcessorEditor.h"
#include "shared/ZTForeignEditor.h"

#include <map>

namespace
{
// The old key is only read, and only when the new one is absent; saving writes the new one.
constexpr const char *scalesKey = "PlugIns_Viewport_Mixer_Data",
                     *oldScalesKey = "PlugIns_Viewport_Session_Data";
constexpr double largestScale = 4.0;
constexpr int dragThreshold = 10, stepsPerView = 40;

// Each viewport from its constructor to its destructor, so that an editor closing in one can be
// opened in another.
std::vector<PlugInsViewport*> viewports;
// Keyed by name, so two instances of the same plug-in share one zoom. The map outlives the
// viewports.
std::map<juce::String, double> scales;

double getPlugInScale (const juce::String& plugIn)
{
    const auto found = scales.find (plugIn);
    return found != scales.end() ? found->second : 1.0;
}

/** The plug-in's own editor, or a placeholder when that is open elsewhere; null when it has none. */
std::unique_ptr<juce::AudioProcessorEditor> openEditor (juce::AudioPluginInstance& plugIn)
{
    // createEditorIfNeeded() would hand out the active editor again, and it would then have two
    // owners. The placeholder is made directly, so the plug-in never takes it for its active
    // editor.
    if (plugIn.getActiveEditor() != nullptr)
        return std::make_unique<BlankAudioProcessorEditor> (plugIn);

    return std::unique_ptr<juce::AudioProcessorEditor> (plugIn.createEditorIfNeeded());
}
} // namespace

//======================================================================================================================
/** Holds an editor, and is as large as that is on the screen. */
class PlugInsViewport::EditorInfo : public juce::Component
{
public:
    EditorInfo (PlugInsViewport& v, juce::AudioPluginInstance& p,
                std::unique_ptr<juce::AudioProcessorEditor> e, bool zoom)
        : plugIn (p), mayZoom (zoom), viewport (v)
    {
        setEditor (std::move (e));
    }

    ~EditorInfo() override { closeEditor(); }

    bool isPlaceholder() const { return dynamic_cast<BlankAudioProcessorEditor*> (editor.get()) != nullptr; }

    void setEditor (std::unique_ptr<juce::AudioProcessorEditor> newEditor)
    {
        closeEditor();
        editor = std::move (newEditor);
        addAndMakeVisible (*editor);
        setScale (getPlugInScale (plugIn.getName()));
        // The editor usually got its size before it became a child, so that size has not been
        // reported here yet.
        childBoundsChanged (editor.get());
        updateShade();
    }

    void setScale (double scale)
    {
        // A placeholder keeps its size; the editor that replaces it gets the stored zoom in
        // setEditor().
        if (mayZoom && ! isPlaceholder())
            editor->setScaleFactor ((float) scale);
    }

    void showOnly (juce::Rectangle<int> visible)
    {
        if (auto* hosted = dynamic_cast<ZTForeignEditor*> (editor.get()))
            hosted->clipTo (visible.getIntersection (getLocalBounds()));
    }

    void updateShade()
    {
        if (auto* hosted = dynamic_cast<ZTForeignEditor*> (editor.get()))
            hosted->showAsPicture (ZTShade::liesOver (*this));
    }

    juce::Image getPicture() const
    {
        auto* hosted = dynamic_cast<ZTForeignEditor*> (editor.get());
        return hosted != nullptr ? hosted->getPicture()
                                 : editor->createComponentSnapshot (editor->getLocalBounds());
    }

    void childBoundsChanged (juce::Component* child) override
    {
        if (child == nullptr || child != editor.get())
            return;

        // Bounds in the parent include the editor's transform, its local size doesn't: 400 x 300
        // zoomed by a transform of 1.5 takes 600 x 450 here.
        const auto size = editor->getBoundsInParent();
        // Mere moves end here, so that only a new size causes a layout and a call of
        // onSizeChanged.
        if (size.getWidth() == getWidth() && size.getHeight() == getHeight())
            return;

        setSize (size.getWidth(), size.getHeight());
        viewport.editorResized();
    }

    juce::AudioPluginInstance& plugIn;
    const bool mayZoom;

private:
    void closeEditor()
    {
        if (editor == nullptr)
            return;

        // The window with the input focus must not vanish: the keys would go nowhere.
        if (auto* peer = getPeer(); peer != nullptr && peer->isFocused())
            peer->grabFocus();

        // False for a placeholder, so replacing one posts no further message and leaves the
        // plug-in's real editor alone.
        if (plugIn.getActiveEditor() == editor.get())
        {
            // Must come before the reset below: the plug-in would otherwise keep a pointer to a
            // destroyed editor, and openEditor() would go on making placeholders.
            plugIn.editorBeingDeleted (editor.get());
            // Posted, so that no viewport asks for a new editor before the old one is destroyed.
            // The lambda captures nothing and can run after this viewport has gone.
            juce::MessageManager::callAsync (
                []
                {
                    for (auto* other : std::vector<PlugInsViewport*> (viewports))
                        other->openWhatWasElsewhere();
                });
        }
        editor.reset();
    }

    PlugInsViewport& viewport;
    std::unique_ptr<juce::AudioProcessorEditor> editor;
};

//======================================================================================================================
/** What the editors lie on. Dragging it scrolls along the axis in which the drag began. */
class PlugInsViewport::PlugInScrollArea : public juce::Component
{
public:
    explicit PlugInScrollArea (PlugInsViewport& v) : viewport (v) { setOpaque (true); }

    void paint (juce::Graphics& g) override { g.fillAll (ZTPalette::colour (ZTRole::strip)); }

    void mouseDown (const juce::MouseEvent& event) override
    {
        last = event.getPosition();
        bar = nullptr;
    }

    void mouseDrag (const juce::MouseEvent& event) override
    {
        // The scroll area stays where it is while the editors move on it, so positions of
        // successive events can be subtracted. The last position is kept up to date below the
        // threshold too, which avoids a jump when scrolling begins.
        const auto delta = event.getPosition() - std::exchange (last, event.getPosition());
        const auto way = event.getOffsetFromDragStart();
        const int x = std::abs (way.x), y = std::abs (way.y);
        // The axis is chosen once per drag: 12 across and 5 down picks the horizontal bar, which
        // then stays until the next press.
        if (bar == nullptr && juce::jmax (x, y) > dragThreshold)
            bar = y > x ? &viewport.verticalScrollBar : &viewport.horizontalScrollBar;

        // The start moves against the mouse, so the content follows the hand. The synchronous
        // notification runs scrollBarMoved() at once.
        if (bar != nullptr && bar->isVisible())
            bar->setCurrentRangeStart (bar->getCurrentRangeStart() - (bar->isVertical() ? delta.y : delta.x),
                                       juce::sendNotificationSync);
    }

    void mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel) override
    {
        if (viewport.verticalScrollBar.isVisible())
            viewport.verticalScrollBar.mouseWheelMove (event, wheel);
    }

private:
    PlugInsViewport& viewport;
    juce::Point<int> last;
    juce::ScrollBar* bar = nullptr;
};

//======================================================================================================================
PlugInsViewport::PlugInsViewport()
{
    viewports.push_back (this);
    ZTShade::addListener (this);
    for (auto* bar : { &verticalScrollBar, &horizontalScrollBar })
    {
        bar->setAutoHide (false);
        bar->addListener (this);
        addAndMakeVisible (bar);
    }
}

PlugInsViewport::~PlugInsViewport()
{
    // Closing the editors below posts a message that goes through this list later; it must not
    // find this viewport there.
    viewports.erase (std::find (viewports.begin(), viewports.end(), this));
    ZTShade::removeListener (this);
    setScaleSlider (nullptr);
    clear();
}

void PlugInsViewport::createViews()
{
    if (scrollArea != nullptr)
        return;

    scrollArea = std::make_unique<PlugInScrollArea> (*this);
    addAndMakeVisible (*scrollArea);
    resized();
}

void PlugInsViewport::addEditor (juce::AudioPluginInstance* plugIn, bool mayZoom)
{
    if (scrollArea == nullptr || plugIn == nullptr)
        return;

    // The pointer may be stale, so it is looked up before anything is called on it. For the same
    // reason the message prints just the address.
    if (! ZTAudioPluginInstanceRegistry::get().isRegisteredInstance (plugIn))
    {
        std::printf ("ERROR: PlugInsViewport::addEditor() - NOT REGISTERED %p\n",
                     static_cast<void*> (plugIn));
        return;
    }

    // The constructor of EditorInfo already reports a size through editorResized(), while the new
    // editor is not in the list yet. The flag keeps that from causing a layout or a call of
    // onSizeChanged; resized() follows at the end.
    const juce::ScopedValueSetter<bool> adding (isAddingEditor, true);
    auto editor = openEditor (*plugIn);
    if (editor == nullptr)
        return;

    editors.push_back (std::make_unique<EditorInfo> (*this, *plugIn, std::move (editor), mayZoom));
    scrollArea->addAndMakeVisible (*editors.back());
    editors.back()->updateShade();
    // The slider belongs to the first editor. A notification would run sliderValueChanged() and
    // could store a zoom that the user never chose.
    if (scaleSlider != nullptr && editors.size() == 1)
        scaleSlider->setValue (getPlugInScale (plugIn->getName()), juce::dontSendNotification);
    resized();
}

void PlugInsViewport::unregisterInstance (juce::AudioPluginInstance* plugIn)
{
    const auto found = std::find_if (editors.begin(), editors.end(),
                                     [&] (const auto& info) { return &info->plugIn == plugIn; });
    if (found == editors.end())
        return;

    // Leaves the list first and is destroyed on return, after the layout without it. The plug-in
    // must still be alive then, because closeEditor() calls it.
    const auto closing = std::move (*found);
    editors.erase (found);
    resized();
}

void PlugInsViewport::shadesChanged()
{
    for (auto& info : editors)
        info->updateShade();
}

// The list is already empty when the editors are destroyed, so code that runs during their closing
// finds none of them here.
void PlugInsViewport::clear() { std::exchange (editors, {}).clear(); }

void PlugInsViewport::openWhatWasElsewhere()
{
    // The first placeholder to get here receives the real editor. After that getActiveEditor() is
    // no longer null, and the other placeholders for the same plug-in stay.
    for (auto& info : editors)
        if (info->isPlaceholder() && info->plugIn.getActiveEditor() == nullptr)
            if (auto editor = openEditor (info->plugIn))
                info->setEditor (std::move (editor));
}

void PlugInsViewport::closeAllCurrentlyOpenWindows()
{
    for (auto* viewport : std::vector<PlugInsViewport*> (viewports))
    {
        // Emptied before the callback, so that GetPlugInDimmensions() already gives 0 for this
        // viewport there.
        viewport->clear();
        if (viewport->onEditorsClosed)
            viewport->onEditorsClosed();
    }
}

//======================================================================================================================
PlugInsViewport::EditorInfo* PlugInsViewport::getActiveEditor() const
{
    return editors.empty() ? nullptr : editors.front().get();
}

/** Where the editors are seen: less than everything where bars are wanted, or needed. */
juce::Rectangle<int> PlugInsViewport::getRoom() const
{
    int width, height;
    GetPlugInDimmensions (width, height);
    const int bar = getLookAndFeel().getDefaultScrollbarWidth();
    auto room = getLocalBounds();
    // Each bar takes room from the other axis. Without forced bars, 790 x 620 in a viewport of 800
    // x 600 with bars of 18 needs the vertical one for its height; that leaves 782 across, so the
    // horizontal one is needed too.
    const bool scrollsDown = showScrollBars || height > room.getHeight();
    const bool scrollsAcross = showScrollBars || width > room.getWidth() - (scrollsDown ? bar : 0);
    if (scrollsAcross)
        room.removeFromBottom (bar);
    // Asked again, since the horizontal bar may have taken the height that was enough before: 590
    // fits in 600, but not in 582.
    if (scrollsDown || height > room.getHeight())
        room.removeFromRight (bar);
    return room;
}

void PlugInsViewport::paint (juce::Graphics& g) { g.fillAll (ZTPalette::colour (ZTRole::strip)); }

void PlugInsViewport::GetPlugInDimmensions (int& width, int& height) const
{
    width = height = 0;
    for (const auto& info : editors)
    {
        width = juce::jmax (width, info->getWidth());
        height += info->getHeight();
    }
}

void PlugInsViewport::editorResized()
{
    if (isAddingEditor)
        return;

    resized();
    if (onSizeChanged)
        onSizeChanged();
}

void PlugInsViewport::resized()
{
    if (scrollArea == nullptr)
        return;

    // The order matters: the layout reads the size of the scroll area and limits the offset, and
    // the bars then show that offset.
    scrollArea->setBounds (getRoom());
    layoutPlugIns();
    updateScrollBars();
}

void PlugInsViewport::layoutPlugIns()
{
    int width, height;
    GetPlugInDimmensions (width, height);
    const auto room = scrollArea->getLocalBounds();
    // A stack of 800 in a room of 600 allows offsets from -200 to 0; one that fits allows just 0.
    // This also pulls the editors back when the room grows or one of them closes.
    offset = { juce::jlimit (juce::jmin (0, room.getWidth() - width), 0, offset.x),
               juce::jlimit (juce::jmin (0, room.getHeight() - height), 0, offset.y) };

    int y = offset.y;
    for (auto& info : editors)
    {
        // An editor narrower than the room stays centred, even while a wider one is scrolled
        // sideways.
        const int free = room.getWidth() - info->getWidth();
        info->setTopLeftPosition (free < 0 ? offset.x : free / 2, y);
        // Turns the room into the editor's own coordinates: at y -50, a room of 600 shows its rows
        // from 50 to 650, which showOnly() cuts to its size.
        info->showOnly (room - info->getPosition());
        y += info->getHeight();
    }
}

void PlugInsViewport::updateScrollBars()
{
    int width, height;
    GetPlugInDimmensions (width, height);
    const auto room = scrollArea->getLocalBounds();
    // The bars get exactly what getRoom() left over, and nothing where it reserved no bar.
    verticalScrollBar.setBounds (room.getWidth(), 0, getWidth() - room.getWidth(), room.getHeight());
    horizontalScrollBar.setBounds (0, room.getHeight(), room.getWidth(), getHeight() - room.getHeight());

    const auto update = [] (juce::ScrollBar& bar, int total, int visible, int start)
    {
        // Empty bounds mean that no bar was reserved. The limits are set before the range, because
        // the bar keeps its range within them. Nothing is notified: the offset is the source here,
        // and scrollBarMoved() would only start another layout.
        bar.setVisible (! bar.getBounds().isEmpty());
        bar.setRangeLimits (0.0, total, juce::dontSendNotification);
        bar.setCurrentRange (start, visible, juce::dontSendNotification);
        // A view of 400 moves by 10 for a single step.
        bar.setSingleStepSize ((double) visible / stepsPerView);
    };
    update (verticalScrollBar, height, room.getHeight(), -offset.y);
    update (horizontalScrollBar, width, room.getWidth(), -offset.x);
}

void PlugInsViewport::setShowScrollBars (bool show)
{
    if (std::exchange (showScrollBars, show) == show)
        return;

    offset = {};
    resized();
}

void PlugInsViewport::scrollBarMoved (juce::ScrollBar* bar, double newStart)
{
    (bar->isVertical() ? offset.y : offset.x) = -juce::roundToInt (newStart);
    // The bar already shows the new position, so only the editors have to follow.
    layoutPlugIns();
}

//======================================================================================================================
void PlugInsViewport::setScaleSlider (juce::Slider* slider)
{
    if (scaleSlider != nullptr)
        scaleSlider->removeListener (this);

    scaleSlider = slider;
    if (slider == nullptr)
        return;

    slider->setRange (1.0, largestScale);
    slider->setValue (1.0, juce::dontSendNotification);
    slider->setDoubleClickReturnValue (true, 1.0, juce::ModifierKeys::altModifier);
    // Added last, so that preparing the slider can't be taken for a zoom by the user.
    slider->addListener (this);
}

void PlugInsViewport::sliderValueChanged (juce::Slider* slider)
{
    auto* info = getActiveEditor();
    if (info == nullptr || ! info->mayZoom)
        return;

    // Stored even while the first editor is a placeholder, so that the real one starts with it.
    // Other open editors of the same plug-in keep their zoom until they are opened again.
    scales[info->plugIn.getName()] = slider->getValue();
    info->setScale (slider->getValue());
}

void PlugInsViewport::loadProperties (juce::PropertiesFile& file)
{
    auto stored = file.getXmlValue (scalesKey);
    if (stored == nullptr)
        stored = file.getXmlValue (oldScalesKey);
    if (stored == nullptr)
        return;

    // Reached only with stored data, so a file without any leaves the present zooms alone.
    scales.clear();
    for (const auto* entry : stored->getChildWithTagNameIterator ("PlugIn_Scale"))
        if (const auto name = entry->getStringAttribute ("plugin"); name.isNotEmpty())
        {
            const auto scale = entry->getDoubleAttribute ("scale", 1.0);
            // A value out of range becomes 1.0 and not the nearest limit: 5.0 gives 1.0.
            scales[name] = scale >= 1.0 && scale <= largestScale ? scale : 1.0;
        }
}

void PlugInsViewport::saveProperties (juce::PropertiesFile& file)
{
    juce::XmlElement stored (scalesKey);
    for (const auto& [name, scale] : scales)
    {
        auto* entry = stored.createNewChildElement ("PlugIn_Scale");
        entry->setAttribute ("plugin", name);
        entry->setAttribute ("scale", scale);
    }
    file.setValue (scalesKey, &stored);
}

void PlugInsViewport::CapturePlugInImage()
{
    auto* info = getActiveEditor();
    if (info == nullptr)
        return;

    const auto name = info->plugIn.getName();
    const auto picture = info->getPicture();
    const auto folder =
        juce::File::getSpecialLocation (juce::File::userDocumentsDirectory).getChildFile ("Plug-In Icons");
    // The name becomes a file name, so it is checked before the folder is created.
    if (! picture.isValid() || ! ZTSafeName::isSafePart (name.toStdString()) || ! folder.createDirectory())
        return;

    // Encoded in memory first, so that a failure there leaves an earlier picture as it was.
    juce::MemoryOutputStream bytes;
    if (juce::PNGImageFormat().writeImageToStream (picture, bytes)
        && folder.getChildFile (name + ".png").replaceWithData (bytes.getData(), bytes.getDataSize()))
        ZTOutside::open (folder.getFullPathName());
}
