#pragma once

#include "platform/aax/AAX_CEffectGUI_Cocoa.h"

/** Describes what this shared object offers. */
AAX_Result GetEffectDescriptions (AAX_ICollection*);

// What the shared object exports. A host calls ACFStartup() first and ACFShutdown() last; while ACFCanUnloadNow() answers
// 0 something of it is still in use.
extern "C"
{
    using ACFStartupProc = AAX_Result (*) (void* host);
    using ACFRegisterPluginProc = AAX_Result (*) (AAX_ICollection*);

    /** Gives the number and the identifier of an effect; an index past the last is an error. */
    using ACFRegisterComponentProc = AAX_Result (*) (std::uint32_t index, const char** identifier);

    /** Gives the function that makes objects of that kind for an effect. */
    using ACFGetClassFactoryProc = AAX_Result (*) (const char* identifier, AAX_EProcType, void** create);
    using ACFCanUnloadNowProc = AAX_Result (*)();
    using ACFGetSDKVersionProc = AAX_Result (*) (std::uint64_t* version);
}
