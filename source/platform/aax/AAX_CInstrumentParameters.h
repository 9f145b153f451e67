#pragma once

#include "platform/aax/AAX_CParameterManager.h"
#include "platform/aax/AAX_ICollection.h"
#include "platform/aax/AAX_IController.h"

/** The base of an effect instance: its parameters, its settings and its sound.

    A host calls Initialize(), then anything else, and Uninitialize() at the end.
*/
class AAX_CInstrumentParameters
{
public:
    virtual ~AAX_CInstrumentParameters() = default;

    static AAX_Result StaticDescribe (AAX_IEffectDescriptor*, const AAX_SInstrumentSetupInfo&);

    /** Keeps the controller and calls EffectInit(). */
    virtual AAX_Result Initialize (AAX_IController*);
    virtual AAX_Result Uninitialize();
    virtual AAX_Result EffectInit() { return AAX_SUCCESS; }

    //==================================================================================================================
    /** Takes a parameter's new value over. */
    virtual AAX_Result UpdateParameterNormalizedValue (AAX_CParamID, double, AAX_EUpdateSource);

    /** Asks the host for a new value, so that it can record it. */
    AAX_Result SetParameterNormalizedValue (AAX_CParamID, double);
    AAX_Result GetParameterNormalizedValue (AAX_CParamID, double&) const;

    virtual AAX_Result GetParameterValueString (AAX_CParamID, std::string&, std::int32_t maxLength) const;
    virtual AAX_Result GetParameterStringFromValue (AAX_CParamID, double, std::string&,
                                                    std::int32_t maxLength) const;
    virtual AAX_Result GetParameterValueFromString (AAX_CParamID, double&, const std::string&) const;

    //==================================================================================================================
    virtual void RenderAudio (const AAX_SInstrumentRenderInfo&) {}

    virtual AAX_Result GetNumberOfChunks (std::int32_t& count) const;
    virtual AAX_Result GetChunkIDFromIndex (std::int32_t index, AAX_CTypeID&) const;
    virtual AAX_Result GetChunkSize (AAX_CTypeID, std::uint32_t& size) const;
    virtual AAX_Result GetChunk (AAX_CTypeID, AAX_SPlugInChunk&) const;
    virtual AAX_Result SetChunk (AAX_CTypeID, const AAX_SPlugInChunk&);
    virtual AAX_Result CompareActiveChunk (const AAX_SPlugInChunk&, bool& isEqual) const;

    /** Memory of the instance starts anew. */
    virtual AAX_Result ResetFieldData (std::int32_t field, void* data, std::uint32_t size) const;
    virtual AAX_Result NotificationReceived (AAX_CTypeID, const void*, std::uint32_t) { return AAX_SUCCESS; }

    const AAX_CParameterManager& GetParameterManager() const { return mParameterManager; }

    /** Grows with every change of a parameter or of the settings. */
    std::int32_t GetNumberOfChanges() const { return mNumPlugInChanges; }

protected:
    AAX_IController* Controller() const { return controller; }

    AAX_CParameterManager mParameterManager;
    std::atomic<std::int32_t> mNumPlugInChanges{ 0 };

private:
    AAX_IController* controller = nullptr;
};
