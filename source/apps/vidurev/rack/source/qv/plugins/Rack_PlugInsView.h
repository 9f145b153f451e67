#pragma once

#include "plugins/PlugInsViewport.h"
#include "plugins/Rack_RemoteInstance.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

/** Shows the editors of the selected insert, or of all inserts of the selected channel.

    For plug-ins of an engine elsewhere a copy that runs here stands in, or their web page, or the grid of their
    parameters. That grid also shows those without an editor of their own.
*/
class Rack_PlugInsView : public Rack_Section, public Rack_MixerListener, private juce::ComponentListener
{
public:
    explicit Rack_PlugInsView (Rack_Window&);
    ~Rack_PlugInsView() override;

    void createViews();
    /** Neither is owned; both may be null. */
    void setScaleViews (juce::Slider*, juce::Label*);

    void GetPlugInDimmensions (int& width, int& height) const;
    void CapturePlugInImage();
    /** Closes every editor, until the next update. */
    void RemovePlugInViews();

    void SelectionChanged() override;
    void ChannelDisplayChanged() override { SelectionChanged(); }
    void resetPaths() override;
    void updatePath (const juce::String& path, const juce::var& value, const juce::var& parameters) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void InsertChanged (EChannelArea, int channel, int insert) override;
    void InstanceChanged (EChannelArea, int channel, int insert) override;
    void PlugInRemoteGUIChanged (juce::String plugIn) override;

    void visibilityChanged() override;
    void componentVisibilityChanged (juce::Component& window) override;
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    /** Plug-ins are told apart by their number, since an address can come back with another one, and by their name, since
        an engine elsewhere that starts again counts from 1. */
    struct Shown
    {
        EChannelArea area;
        int channel, insert;
        long long number;
        juce::String name;

        bool operator== (const Shown&) const;
        bool operator<(const Shown&) const;
    };

    std::vector<Shown> getPlugInInstances();
    void openEditor (const Shown&);
    Rack_RemoteInstance& getRemotePlugInInstance (const Shown&);
    void showGridInstead (const Shown&);
    void updatePlugInViewPort();
    void updateScrollBars();
    void updateScaleViews();
    void update();

    std::map<Shown, std::unique_ptr<Rack_RemoteInstance>> remoteInstances; ///< of what is shown
    std::unique_ptr<PlugInsViewport> viewport;
    std::vector<Shown> shown;
    bool isWindowClosed = false; ///< not before its first appearance: it gets the size of its editors first
    juce::Component::SafePointer<juce::Slider> scaleSlider;
    juce::Component::SafePointer<juce::Label> scaleLabel;
};
