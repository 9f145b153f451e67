#pragma once

#include "ZTToolkit.h"

/** The floating windows that show the editors of hosted plug-ins.

    Nothing is shown before the program has called Initialize, without a display, or for a plug-in that has
    no editor. A window goes with its plug-in. Message thread only.
*/
class PluginWindow : public juce::DocumentWindow
{
public:
    /** What the program lends to its plug-in windows. */
    struct Program
    {
        juce::PropertiesFile* properties = nullptr;
        juce::ApplicationCommandManager* commands = nullptr;
        std::function<void (const juce::KeyPress&)> sendKeyToDAW;
        /** Closes the editors that the console shows. */
        std::function<void()> closeAllConsoleEditors;
    };

    static void Initialize (const Program&);
    /** Closes what is open. */
    static void Cleanup();

    /** The window that shows a plug-in, opened at a place when there is none yet; null when it can't be
        shown. */
    static PluginWindow* getWindowFor (juce::AudioProcessor&, int x, int y, bool& alreadyOpen);
    static PluginWindow* getWindowIfAlreadyOpenFor (const juce::AudioProcessor&);
    /** Puts the editor of a further plug-in below those that a window shows. */
    static void addToWindow (juce::AudioProcessor&, PluginWindow&);

    static void closeCurrentlyOpenWindowsFor (const juce::AudioProcessor&);
    /** @param notify whether clients are told to close theirs too */
    static void closeAllCurrentlyOpenWindows (bool notify);
    static void showAllCurrentlyOpenWindows();
    static void hideAllCurrentlyOpenWindows();
    static void bringAllCurrentlyOpenWindowsToFront();
    static void setWindowsAlwaysOnTop (bool onTop, bool temporary);
    /** Whether a new window takes the place of the last one; shift turns the user's choice round. */
    static bool targetSinglePluginWindow();

    ~PluginWindow() override;

    void closeButtonPressed() override;
    void moved() override;
    void activeWindowStatusChanged() override;
    bool keyPressed (const juce::KeyPress&) override;

private:
    PluginWindow (const juce::String& title, int x, int y);

    void AddEditor (juce::AudioProcessor&, std::unique_ptr<juce::Component> editor);
    void Place (int x, int y);
    void SavePosition();

    std::vector<const juce::AudioProcessor*> m_processors;
    bool m_tracksPosition;
    bool m_positionReady = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PluginWindow)
};
