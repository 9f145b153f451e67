#pragma once

#include "platform/aax/AAX_CEffectGUI_Cocoa.h"

class ZT_AAXParameters;

/** Shows the editor of the VST2 effect inside the host's window. */
class ZT_AAXGUI : public AAX_CEffectGUI_Cocoa
{
public:
    static AAX_CEffectGUI_Cocoa* Create() { return new ZT_AAXGUI; }
    ~ZT_AAXGUI() override;

    AAX_Result GetViewSize (AAX_Point&) const override;
    AAX_Result TimerWakeup() override;

private:
    /** Null when the instance is of another kind. */
    ZT_AAXParameters* GetZTParameters() const;

    void CreateViewContainer() override;
    void DeleteViewContainer() override;
};
