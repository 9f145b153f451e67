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
    void CreateViews();
    void DeleteViews();

    void changeListenerCallback (juce::ChangeBroadcaster*) override;
    void PropertyChangedCallback (DMixer::Property, const DMixer::PropValue&, void*) override;
    void mixerTreeWillGo() override { DeleteViews(); }
    void mixerTreeHasCome (bool) override { CreateViews(); }

    SnapshotJuceFilter& filter;
    const juce::Image background;
    juce::TooltipWindow tooltips{ this };
    std::unique_ptr<SnapshotMainView> mainView;
};
