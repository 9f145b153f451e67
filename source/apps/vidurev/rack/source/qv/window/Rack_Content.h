#pragma once

#include "window/Rack_LayoutManager.h"
#include "window/Rack_MixerListener.h"

/** All that a window shows below its title. */
class Rack_Content : public juce::Component,
                     public Rack_Refs,
                     public Rack_MixerListener
{
public:
    Rack_Content (Rack_Window&, juce::LookAndFeel*);
    ~Rack_Content() override;

    void createViews() { layout.createViews(); }
    void SetPage (EPage);

    void ClientConnected() { layout.ClientConnected(); }
    void ClientLoaded() { layout.ClientLoaded(); }
    void AdjustToFitPlugIns() { layout.AdjustToFitPlugIns(); }
    void AdjustToFitChannel() { layout.AdjustToFitChannel(); }
    int GetChannelsPerGroup() { return layout.GetChannelsPerGroup(); }
    bool ShowInsertOperations() { return layout.ShowInsertOperations(); }
    void RemovePlugInViews() { layout.RemovePlugInViews(); }
    void CapturePlugInImage() { layout.CapturePlugInImage(); }
    Rack_LayoutManager& GetLayout() { return layout; }

    void paint (juce::Graphics&) override;
    void resized() override { layout.resized(); }

    void RegisterMixerCallbackMethods() override;
    void HasMonitorSectionChanged() override;

private:
    Rack_LayoutManager layout;
};

/** The window's content component, which gives the content all its room. */
class Rack_ContentRoot : public juce::Component
{
public:
    Rack_ContentRoot();
    ~Rack_ContentRoot() override { deleteAllChildren(); }

    Rack_Content* GetRackContent() const;
    void resized() override;
};
