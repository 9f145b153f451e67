#pragma once

#include "window/Rack_Page.h"
#include "window/Rack_Section.h"

class Rack_PlugInHeader;
class Rack_PlugInsView;

/** The page with the editor of one insert, or of all inserts of a channel. */
class Rack_PlugInPage : public Rack_Section, public Rack_Page
{
public:
    explicit Rack_PlugInPage (Rack_Window&);

    void createViews() override;
    /** A width of 320 and no height when there is no editor. */
    void GetPlugInDimmensions (int& width, int& height) override;
    void RemovePlugInViews() override;
    void CapturePlugInImage() override;

    void resized() override;

private:
    Rack_PlugInHeader& header;
    Rack_PlugInsView& view;
};
