/*
 * Puts a header of fixed height above the view with the editors and passes the page's calls on to
 * that view. The header also supplies the zoom controls, which the view shows, hides and hands to
 * its viewport.
 */
#include "plugins/Rack_PlugInPage.h"

#include "plugins/Rack_PlugInHeader.h"
#include "plugins/Rack_PlugInsView.h"
#include "window/AddOwned.h"

namespace
{
constexpr int headerHeight = 40, widthWithoutEditors = 320;
}

Rack_PlugInPage::Rack_PlugInPage (Rack_Window& window)
    : Rack_Section (window), header (AddOwned<Rack_PlugInHeader> (*this, window)),
      view (AddOwned<Rack_PlugInsView> (*this, window))
{
}

void Rack_PlugInPage::createViews()
{
    view.createViews();
    // Has to follow view.createViews(), since the slider is passed on only to a viewport that
    // exists.
    view.setScaleViews (header.GetZoomSlider(), header.GetZoomLabel());
    header.SelectionChanged();
    view.SelectionChanged();
}

void Rack_PlugInPage::GetPlugInDimmensions (int& width, int& height)
{
    view.GetPlugInDimmensions (width, height);
    // One missing dimension is enough: 500 by 0 becomes 320 by 0.
    if (width == 0 || height == 0)
    {
        width = widthWithoutEditors;
        height = 0;
    }
}

void Rack_PlugInPage::RemovePlugInViews() { view.RemovePlugInViews(); }
void Rack_PlugInPage::CapturePlugInImage() { view.CapturePlugInImage(); }

void Rack_PlugInPage::resized()
{
    auto area = getLocalBounds();
    header.setBounds (area.removeFromTop (headerHeight));
    view.setBounds (area);
}
