#pragma once

#include "SnapshotJuceFilter.h"

class SnapshotMainView;

/** The plug-in's window: a panel that shows the console's monitor while there is a link, and its background otherwise. */
class SnapshotEditorComponent : public juce::AudioProcessorEditor,
                                private juce::ChangeListener,
                                private PropertyChangeListener,
                                private DMixerRemote::TreeListener
{
public:
    static constexpr int width = 461, height = 110;

    explicit SnapshotEditorComponent (SnapshotJuceFilter&);
    ~SnapshotEditorComponent() override;

    void paint (juce::Graphics&) override;

private:
    /** Hosts keep the keyboard to themselves, and the toolkit then believes that nobody looks at the window. */
    struct ToolTips : juce::TooltipWindow
    {
        using TooltipWindow::TooltipWindow;
        juce::String getTipFor (juce::Component&) override;
    };

    void CreateViews();
    void DeleteViews();

    void changeListenerCallback (juce::ChangeBroadcaster*) override;
    void PropertyChangedCallback (DMixer::Property, const DMixer::PropValue&, void*) override;
    void mixerTreeWillGo() override { DeleteViews(); }
    void mixerTreeHasCome (bool) override { CreateViews(); }

    SnapshotJuceFilter& filter;
    const juce::Image background;
    ToolTips toolTips{ this };
    std::unique_ptr<SnapshotMainView> mainView;
};
