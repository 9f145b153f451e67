#pragma once

#include "client/ZTListener.h"

class Rack_Window;

/** Hears of everything that changes what its window shows. */
class Rack_SelectionListener : public ZTListener
{
public:
    explicit Rack_SelectionListener (Rack_Window&);

    virtual void SelectionChanged() {}
    virtual void VidurevOperationChanged() {}
    virtual void VidurevSelectionChanged() {}
    virtual void InfoSelectionChanged() {}
    virtual void DisplayedDelayGroupChanged() {}
    virtual void GainsDisplayChanged() {}
    virtual void ChannelDisplayChanged() {}
    virtual void ShowAuxSectionChanged() {}
    virtual void ShowControlRoomChanged() {}
    virtual void ShowSendChanged() {}
    virtual void ShowMainWithSendsChanged() {}
    virtual void ScrollOffsetChanged() {}
    virtual void EnteredShowHideInputs() {}
};
