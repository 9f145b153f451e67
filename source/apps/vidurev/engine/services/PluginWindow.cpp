#include "engine/services/PluginWindow.h"

#include "engine/model/CMxMixerTree.h"
#include "engine/root/DMixer.h"
#include "shared/StPluginBarDisabled.h"

namespace
{
constexpr int pluginTitleBarHeight = 24;
constexpr int noPosition = -1024;

constexpr const char* xPosition = "PluginWindowXPosition";
constexpr const char* yPosition = "PluginWindowYPosition";
constexpr const char* alwaysOnTopKey = "PluginWindowsAlwaysOnTop";

PluginWindow::Program program;

/** Oldest first, in the order in which they were last used. */
std::vector<PluginWindow*> activePluginWindows;

/** Set while several windows change at once: becoming active then says nothing about the user. */
bool s_bulkOperation = false;

/** A copy: closing a window takes it out of the list. */
std::vector<PluginWindow*> openWindows() { return activePluginWindows; }

bool getFlag (const char* key, bool fallback)
{
    return program.properties != nullptr ? program.properties->getBoolValue (key, fallback) : fallback;
}

int getNumber (const char* key, int fallback)
{
    return program.properties != nullptr ? program.properties->getIntValue (key, fallback) : fallback;
}

bool hasDisplay() { return juce::Desktop::getInstance().getDisplays().getPrimaryDisplay() != nullptr; }

/** The plug-in's own editor, or plain controls when it has none or the user asks for them. */
std::unique_ptr<juce::Component> createUIComponent (juce::AudioProcessor& processor)
{
    const bool controlsView = getFlag ("EnablePluginControlsView", false);
    const bool askedFor = juce::ModifierKeys::getCurrentModifiers().isAltDown();
    if (controlsView && (askedFor || ! processor.hasEditor()))
        return std::make_unique<juce::GenericAudioProcessorEditor> (processor);
    return std::unique_ptr<juce::Component> (processor.createEditorIfNeeded());
}

/** Holds the editors, one below the other, and deletes them. */
struct PluginEditorContainer : juce::Component
{
    ~PluginEditorContainer() override { deleteAllChildren(); }

    void add (std::unique_ptr<juce::Component> editor)
    {
        editor->setTopLeftPosition (0, getHeight());
        setSize (juce::jmax (getWidth(), editor->getWidth()), getHeight() + editor->getHeight());
        addAndMakeVisible (editor.release());
        for (auto* child : getChildren())
            child->setTopLeftPosition ((getWidth() - child->getWidth()) / 2, child->getY());
    }
};
} // namespace

//======================================================================================================================
void PluginWindow::Initialize (const Program& lent) { program = lent; }

void PluginWindow::Cleanup()
{
    closeAllCurrentlyOpenWindows (false);
    program = {};
}

PluginWindow::PluginWindow (const juce::String& title, int x, int y)
    : DocumentWindow (title, juce::Colours::black, minimiseButton | closeButton),
      m_tracksPosition (getFlag ("UsePluginWindowPositionSavedInPrefs", true))
{
    setTitleBarHeight (pluginTitleBarHeight);
    setTitleBarButtonsRequired (minimiseButton | closeButton, true);
    setDropShadowEnabled (true);
    if (getFlag ("PluginWindowsAreTransparent", true))
    {
        const auto opacity = program.properties != nullptr
                                 ? program.properties->getDoubleValue ("PluginWindowOpacity", 0.4)
                                 : 0.4;
        setBackgroundColour (juce::Colours::black.withAlpha ((float) opacity));
        setOpaque (false);
    }
    setContentOwned (new PluginEditorContainer(), true);
    if (program.commands != nullptr)
        addKeyListener (program.commands->getKeyMappings());
    activePluginWindows.push_back (this);
    Place (x, y);
}

PluginWindow::~PluginWindow()
{
    if (m_tracksPosition && program.properties != nullptr)
        program.properties->saveIfNeeded();
    activePluginWindows.erase (std::remove (activePluginWindows.begin(), activePluginWindows.end(), this),
                               activePluginWindows.end());
    if (program.commands != nullptr)
        removeKeyListener (program.commands->getKeyMappings());
    clearContentComponent();
}

void PluginWindow::Place (int x, int y)
{
    const juce::Point<int> saved (getNumber (xPosition, noPosition), getNumber (yPosition, noPosition));
    if (m_tracksPosition && saved.x != noPosition && saved.y != noPosition)
    {
        const bool besideOthers = activePluginWindows.size() >= 2 && ! targetSinglePluginWindow();
        setTopLeftPosition (besideOthers ? saved.translated (getNumber ("PluginWindowXOffset", 20),
                                                             getNumber ("PluginWindowYOffset", 20))
                                         : saved);
    }
    else
    {
        setTopLeftPosition (x, y);
    }
    m_positionReady = true;
}

void PluginWindow::SavePosition()
{
    if (! m_tracksPosition || ! m_positionReady || program.properties == nullptr)
        return;
    program.properties->setValue (xPosition, getX());
    program.properties->setValue (yPosition, getY());
}

void PluginWindow::AddEditor (juce::AudioProcessor& processor, std::unique_ptr<juce::Component> editor)
{
    static_cast<PluginEditorContainer*> (getContentComponent())->add (std::move (editor));
    m_processors.push_back (&processor);
    setBoundsConstrained (getBounds());
}

//======================================================================================================================
PluginWindow* PluginWindow::getWindowFor (juce::AudioProcessor& processor, int x, int y, bool& alreadyOpen)
{
    auto* open = getWindowIfAlreadyOpenFor (processor);
    alreadyOpen = open != nullptr;
    if (alreadyOpen || program.properties == nullptr || ! hasDisplay())
        return open;

    const StPluginBarDisabled pluginBar;
    auto editor = createUIComponent (processor);
    if (editor == nullptr)
        return nullptr;
    if (targetSinglePluginWindow() && ! activePluginWindows.empty())
    {
        activePluginWindows.back()->SavePosition();
        delete activePluginWindows.back();
    }

    auto* window = new PluginWindow (processor.getName(), x, y);
    window->AddEditor (processor, std::move (editor));
    window->setAlwaysOnTop (getFlag (alwaysOnTopKey, false));
    window->setVisible (true);
    window->SavePosition();
    return window;
}

PluginWindow* PluginWindow::getWindowIfAlreadyOpenFor (const juce::AudioProcessor& processor)
{
    for (auto* window : activePluginWindows)
        for (auto* shown : window->m_processors)
            if (shown == &processor)
                return window;
    return nullptr;
}

void PluginWindow::addToWindow (juce::AudioProcessor& processor, PluginWindow& window)
{
    const StPluginBarDisabled pluginBar;
    if (auto editor = createUIComponent (processor))
        window.AddEditor (processor, std::move (editor));
}

bool PluginWindow::targetSinglePluginWindow()
{
    return getFlag ("SinglePluginWindow", false) != juce::ModifierKeys::getCurrentModifiers().isShiftDown();
}

//======================================================================================================================
void PluginWindow::closeCurrentlyOpenWindowsFor (const juce::AudioProcessor& processor)
{
    const juce::ScopedValueSetter<bool> bulk (s_bulkOperation, true);
    while (auto* window = getWindowIfAlreadyOpenFor (processor))
        delete window;
}

void PluginWindow::closeAllCurrentlyOpenWindows (bool notify)
{
    const juce::ScopedValueSetter<bool> bulk (s_bulkOperation, true);
    while (! activePluginWindows.empty())
        delete activePluginWindows.back();
    if (program.closeAllConsoleEditors)
        program.closeAllConsoleEditors();

    if (auto* root = CMxMixerTree::get().GetRoot(); notify && root != nullptr)
    {
        auto* which = new juce::DynamicObject;
        juce::var arguments (which), result;
        which->setProperty ("type", "Plug-In");
        which->setProperty ("all", true);
        root->ExecuteCommand ("CloseWindow", arguments, result);
    }
}

void PluginWindow::showAllCurrentlyOpenWindows()
{
    const juce::ScopedValueSetter<bool> bulk (s_bulkOperation, true);
    for (auto* window : openWindows())
        window->setVisible (true);
}

void PluginWindow::hideAllCurrentlyOpenWindows()
{
    const juce::ScopedValueSetter<bool> bulk (s_bulkOperation, true);
    for (auto* window : openWindows())
        window->setVisible (false);
}

void PluginWindow::bringAllCurrentlyOpenWindowsToFront()
{
    const juce::ScopedValueSetter<bool> bulk (s_bulkOperation, true);
    for (auto* window : openWindows())
        window->toFront (false);
}

void PluginWindow::setWindowsAlwaysOnTop (bool onTop, bool temporary)
{
    const juce::ScopedValueSetter<bool> bulk (s_bulkOperation, true);
    if (! temporary && program.properties != nullptr)
        program.properties->setValue (alwaysOnTopKey, onTop);
    for (auto* window : openWindows())
        window->setAlwaysOnTop (onTop);
}

//======================================================================================================================
void PluginWindow::closeButtonPressed()
{
    if (! isAlwaysOnTop() && activePluginWindows.size() >= 2)
        activePluginWindows[activePluginWindows.size() - 2]->SavePosition();
    delete this;
}

void PluginWindow::moved() { SavePosition(); }

void PluginWindow::activeWindowStatusChanged()
{
    DocumentWindow::activeWindowStatusChanged();
    if (! s_bulkOperation && isActiveWindow())
        if (const auto place = std::find (activePluginWindows.begin(), activePluginWindows.end(), this);
            place != activePluginWindows.end())
            std::rotate (place, place + 1, activePluginWindows.end());
    SavePosition();
}

bool PluginWindow::keyPressed (const juce::KeyPress& key)
{
    if (! program.sendKeyToDAW || ! getFlag ("EnableKeystrokePassingToDAW", true))
        return DocumentWindow::keyPressed (key);
    program.sendKeyToDAW (key);
    return true;
}
