#pragma once

#include "look/ZTShade.h"
#include "window/Rack_Refs.h"

#include "ZTToolkit.h"

#include <array>

class Rack_Page;

/** The pages of one window: makes each when it is first shown, and covers them until the mixer's values are there. */
class Rack_LayoutManager : public Rack_Refs, public juce::Button::Listener
{
public:
    Rack_LayoutManager (Rack_Window&, Rack_Content&);
    ~Rack_LayoutManager() override;

    void createViews();
    /** From now on the selection's page is shown. */
    void start() { hasStarted = true; }
    void resized();

    /** Null for a page that there isn't. */
    juce::Component* CreatePageComponent (EPage);
    /** Null for a page that hasn't been shown yet. */
    juce::Component* GetPageComponent (EPage) const;

    /** Covers the page while the mixer is being read. */
    void ShowLoadingCover();

    /** Dims the page while the mixer can't be reached, and keeps mouse and keys from it. */
    void ShowReachOfMixer();
    bool IsDimmed() const { return shade != nullptr; }

    void AdjustTitleBar();
    void ClientConnected();
    void ClientLoaded();

    /** Give a devoted window the size of what it shows. */
    void AdjustToFitPlugIns();
    void AdjustToFitChannel();

    int GetChannelsPerGroup();
    bool ShowInsertOperations();
    void RemovePlugInViews();
    void CapturePlugInImage();
    void deleteAllChildren();

    void buttonClicked (juce::Button*) override;

private:
    void ResizeMain();
    void ShowRotate();
    Rack_Page* getPage (EPage) const;

    Rack_Content& content;
    std::unique_ptr<juce::Component> main, navigator;
    std::unique_ptr<juce::Button> loadingCover, rotateButton;
    std::unique_ptr<ZTShade> shade;
    bool hasStarted = false;
    std::array<std::unique_ptr<juce::Component>, kPageLast> pages;
};
