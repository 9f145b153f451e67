#pragma once

#include "look/ZTShade.h"
#include "shared/ZTAudioPluginInstanceRegistry.h"
#include "ZTToolkit.h"

/** Editors of plug-ins one below the other, with scroll bars when they need more room than there is.

    A plug-in has one editor in the whole process. Wherever else it is shown, a placeholder says so, and takes over when
    the editor goes. No editor outlives its plug-in. Message thread only.
*/
class PlugInsViewport : public juce::Component,
                        private ZTAudioPluginInstanceRegistry::Listener,
                        private juce::ScrollBar::Listener,
                        private juce::Slider::Listener,
                        private ZTShade::Listener
{
public:
    PlugInsViewport();
    ~PlugInsViewport() override;

    /** Nothing is shown before. */
    void createViews();

    /** Opens the editor below the others. Does nothing for a plug-in that doesn't live any more, or has no editor. */
    void addEditor (juce::AudioPluginInstance*, bool mayZoom);
    void clear();
    static void closeAllCurrentlyOpenWindows();

    /** The room that all editors need; 0 without any. */
    void GetPlugInDimmensions (int& width, int& height) const;
    /** The slider zooms the first editor. Null for none; it must outlive the viewport. */
    void setScaleSlider (juce::Slider*);
    /** Also where nothing has to be scrolled. */
    void setShowScrollBars (bool);
    /** Writes a picture of the first editor to "Plug-In Icons" in the user's documents, and shows that folder. */
    void CapturePlugInImage();

    /** The zoom that each plug-in had last. */
    static void loadProperties (juce::PropertiesFile&);
    static void saveProperties (juce::PropertiesFile&);

    /** Called when somebody else has closed editors of this viewport. */
    std::function<void()> onEditorsClosed;
    /** Called when an editor has changed its size by itself. */
    std::function<void()> onSizeChanged;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    class EditorInfo;
    class PlugInScrollArea;

    void layoutPlugIns();
    void updateScrollBars();
    void editorResized();
    void openWhatWasElsewhere();
    EditorInfo* getActiveEditor() const;
    juce::Rectangle<int> getRoom() const;

    void registerInstance (juce::AudioPluginInstance*) override {}
    void unregisterInstance (juce::AudioPluginInstance*) override;
    void shadesChanged() override;
    void scrollBarMoved (juce::ScrollBar*, double newStart) override;
    void sliderValueChanged (juce::Slider*) override;

    std::unique_ptr<PlugInScrollArea> scrollArea;
    std::vector<std::unique_ptr<EditorInfo>> editors;
    juce::ScrollBar verticalScrollBar{ true }, horizontalScrollBar{ false };
    juce::Component::SafePointer<juce::Slider> scaleSlider;
    juce::Point<int> offset; ///< 0 or negative: how far the editors are scrolled
    bool showScrollBars = true, isAddingEditor = false;

    JUCE_DECLARE_NON_COPYABLE (PlugInsViewport)
};
