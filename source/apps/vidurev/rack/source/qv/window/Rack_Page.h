#pragma once

#include "window/Rack_ViewState.h"

#include "ZTToolkit.h"

class Rack_Window;

/** What a window asks the component that is one of its pages. A page overrides what concerns it. */
class Rack_Page
{
public:
    virtual ~Rack_Page() = default;

    /** Called once after the construction, when the page has its place in the window. */
    virtual void createViews() {}

    virtual void ClientConnected() {}
    virtual void ClientLoaded() {}

    /** The mixer can't be reached any more, or again. Answers what stays bright and can be used. */
    virtual std::vector<juce::Component*> ReachOfMixerChanged() { return {}; }

    /** The console page: how many strips fit, and whether it shows what the insert keys work on. */
    virtual int GetChannelsPerGroup() { return 1; }
    virtual bool ShowInsertOperations() { return false; }

    /** The plug-in page: the room that its views need. */
    virtual void GetPlugInDimmensions (int& width, int& height) {}
    virtual void RemovePlugInViews() {}
    virtual void CapturePlugInImage() {}

    /** Makes a page for a window; null for numbers that have none.

        Each page is one line in the table in Rack_Page.cpp: its number and its class, which derives from
        juce::Component and from Rack_Page and is constructed with its Rack_Window&. Pages are made when they are first
        shown, and live as long as their window. */
    static std::unique_ptr<juce::Component> Create (EPage, Rack_Window&);
    static bool Exists (EPage);
    /** The bar with which a window that is the only one changes its pages. */
    static std::unique_ptr<juce::Component> CreateNavigator (Rack_Window&);
};
