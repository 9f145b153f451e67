#pragma once

#include "platform/aax/AAX_CInstrumentParameters.h"

/** The base of an instance's editor: a window of its own inside the one that the host provides. The name comes with the
    interface; windows are those of X11. */
class AAX_CEffectGUI_Cocoa
{
public:
    using NativeView = unsigned long;

    virtual ~AAX_CEffectGUI_Cocoa();

    void Initialize (AAX_CInstrumentParameters* effect) { parameters = effect; }

    /** The host shows the editor in this window, or takes it away with 0. */
    AAX_Result SetViewContainer (NativeView hostWindow);

    virtual AAX_Result GetViewSize (AAX_Point&) const { return AAX_SUCCESS; }
    virtual AAX_Result Draw (const AAX_Point*) { return AAX_SUCCESS; }
    virtual AAX_Result TimerWakeup() { return AAX_SUCCESS; }

protected:
    AAX_CInstrumentParameters* GetEffectParameters() const { return parameters; }
    NativeView GetNativeView() const { return view; }
    void SetNativeViewSize (const AAX_Point&);

    virtual void CreateViewContents() {}
    virtual void CreateViewContainer();
    virtual void DeleteViewContainer();

private:
    AAX_CInstrumentParameters* parameters = nullptr;
    void* display = nullptr;
    NativeView host = 0, view = 0;
};
