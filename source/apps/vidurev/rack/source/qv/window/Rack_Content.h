#pragma once

#include "paint/Rack_OpenGLComponent.h"
#include "paint/Rack_PaintHooks.h"
#include "window/Rack_LayoutManager.h"
#include "window/Rack_MixerListener.h"

/** All that a window shows below its title. */
class Rack_Content : public juce::Component,
                     public Rack_PaintHooks,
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
    bool wantsFastPaint() const override { return true; }
    bool fastPaint (juce::Graphics&) override;

    /** Null while the window is drawn in software. */
    juce::OpenGLContext* GetOpenGLContext();

    /** False for the second half of a double click in another window. */
    bool hitTest (int x, int y) override;

    void RegisterMixerCallbackMethods() override;
    void HasMonitorSectionChanged() override;

private:
    /** Plug-in editors draw natively, so their windows do without the graphics card. */
    void updateOpenGL (EPage);

    Rack_LayoutManager layout;
};

/** The window's content component, which gives the content all its room. */
class Rack_ContentRoot : public Rack_OpenGLComponent, public Rack_PaintHooks
{
public:
    Rack_ContentRoot();
    ~Rack_ContentRoot() override { deleteAllChildren(); }

    Rack_Content* GetRackContent() const;
    void resized() override;

    bool wantsFastPaint() const override;
    bool fastPaint (juce::Graphics&) override;
    void paintCachedOpenGLImage (juce::Graphics&) override;
};
